// Copies objects from one open job into another, each with everything that it names. What belongs
// to a single class is told in copying.cpp; all else follows from the parts that objects list.
#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "object_layer/import/memento.h"

namespace ODM {

template <class T>
class ChildSetC;

/// Works within the transaction of the calling task, whose fate decides about the copies: they are
/// noted in the memento.
class CopyingC {
public:
  /// Counts up the objects that it makes.
  CopyingC(JobImportMementoC& memento, d_DatabaseC& destination, std::uint32_t& count)
      : memento_(memento), destination_(destination), count_(count) {}

  /// The counterpart that an object has in the destination; null when it has none.
  d_Ref_AnyC lookUp(const d_Ref_AnyC& source) const;
  /// Whether an object can have a copy: one that is gone has none, nor a measurement without point.
  static bool canCome(const d_Ref_AnyC& source);
  /// The counterpart of an object, which is copied unless it has one; null for an object that is
  /// gone.
  d_Ref_AnyC bring(const d_Ref_AnyC& source);
  /// Copies the object, also when it has a counterpart.
  void bringAnew(const d_Ref_AnyC& source);
  /// An application with its references, also those in its results. Who only names one brings it
  /// without them.
  void bringApplication(const d_Ref_AnyC& source);
  /// Applications that will be brought anyway. Whoever names one brings it, if it has not come yet.
  void announce(std::set<d_ObjectC::ObjectIdC> applications) { coming_ = std::move(applications); }
  /// While it is on, what a copy names is copied again when somebody has deleted its counterpart,
  /// and points are found that have got other numbers.
  void lookCloser(bool isOn) { looksCloser_ = isOn; }
  /// After an error: the copies that still lack something go with their transaction.
  void forgetOpen() noexcept { open_.clear(); }

private:
  struct Pair {
    d_ObjectC* original;
    d_ObjectC* copied;
  };

  bool isDeleted(const d_Ref_AnyC& counterpart) const;
  d_Ref_AnyC copy(const d_Ref_AnyC& source);
  d_Ref_AnyC make(const d_Ref_AnyC& source);
  d_Ref_AnyC findAverage(const d_ObjectC& original);
  d_Ref_AnyC findPoint(const d_Ref_AnyC& source);
  d_Ref_AnyC applicationOf(const d_Ref_AnyC& source);
  void fill(Pair pair);
  void fillOpen();
  void setResultReferences(const GenericResultC& from, GenericResultC& to);
  void copyChildren(const d_ObjectC& original);
  template <class T>
  void copyAll(const ChildSetC<T>& children);

  JobImportMementoC& memento_;
  d_DatabaseC& destination_;
  std::uint32_t& count_;
  std::vector<Pair> open_;  // copies that still lack their references
  std::set<d_ObjectC::ObjectIdC> coming_;
  bool looksCloser_ = false;
  std::optional<JobImportMementoC::OriginsT> origins_;  // when it has looked closer
};

}  // namespace ODM
