// A persistent class for tests: a text with a number, a reference to another one and a result.
#pragma once

#include "object_layer/core/persistent.h"
#include "object_layer/error_of.h"

namespace ODM {

class NoteC;

template <>
struct ClassTraits<NoteC> {
  static constexpr DomainClassIDEnumT id = 34;
  static constexpr std::int32_t sortCriteria = 2;
  static constexpr std::int32_t filterBase = 2000;
};

class NoteC : public PersistentC<NoteC> {
public:
  NoteC() = default;
  explicit NoteC(std::uint32_t number) : number_(number) {}
  // Written out so that result_ gets this object as its owner and takes just the contents from the
  // other note.
  NoteC(const NoteC& other)
      : PersistentC(other),
        text_(other.text_),
        number_(other.number_),
        next_(other.next_),
        result_(*this, other.result_) {}
  // The default will do here, since result_ already has its owner.
  NoteC& operator=(const NoteC&) = default;

  const wchar_t* getText() const { return text_.wcstr(); }
  // The base refuses a text of more than 16 characters before it marks the note.
  void setText(const wchar_t* text) { PersistentC::setText(text_, text); }
  std::uint32_t getNumber() const { return number_; }
  void setNumber(std::uint32_t number) { set(number_, number); }
  d_RefC<NoteC> getNext() const { return next_; }
  void setNext(const d_RefC<NoteC>& next) { setReference(next_, next); }

  OwnedResultC& result() { return result_; }

  // A member that refers to another object or owns a result belongs in this list; plain values
  // such as text_ and number_ do not.
  void listParts(PartsC& parts) override { parts.add(next_, result_); }

private:
  WStringC<16> text_;
  std::uint32_t number_ = 0;
  d_RefC<NoteC> next_;
  // Bound to the note, so that a change of the result marks the note as modified.
  OwnedResultC result_{*this};
};

}  // namespace ODM
