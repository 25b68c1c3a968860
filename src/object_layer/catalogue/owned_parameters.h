// The parameters of a projection or a transformation. Each kind has a class of its own, which holds
// the converter's plain structure for that kind.
#pragma once

#include <surveyjob/values.h>

#include <cstdint>
#include <memory>
#include <variant>

#include "object_layer/core/handles.h"

namespace ODM {

/// The base of the parameter classes of one family.
class ParametersC : public API::ImplObjectC {
public:
  std::uint32_t getKind() const { return kind_; }
  /// A new copy, which the caller owns.
  virtual ParametersC* clone() const = 0;

protected:
  explicit ParametersC(std::uint32_t kind) : kind_(kind) {}

private:
  std::uint32_t kind_;
};

/// The kind of a structure is its place in the converter's variant.
template <class Values, class... All>
constexpr std::uint32_t kindIn(const std::variant<All...>*) {
  std::uint32_t kind = 0;
  ((std::is_same_v<Values, All> ? false : (++kind, true)) && ...);
  return kind;
}

/// Class is the parameter class itself, Values its structure, which callers read and write
/// directly.
template <class Class, class Base, class Values, HandleRole role>
class ParametersOfC : public Base {
public:
  static constexpr std::uint32_t kind =
      kindIn<Values>(static_cast<const typename Base::AnyValues*>(nullptr));

  API::BaseC* GetApiBase() const override { return apiHandle(*this, role, kind); }
  Base* clone() const override { return new Class(static_cast<const Class&>(*this)); }

  Values values{};

protected:
  ParametersOfC() : Base(kind) {}
};

/// The parameters that an object has, never null: without any they are Undefined.
template <class Base, class Undefined>
class OwnedParametersC {
public:
  explicit OwnedParametersC(const Base* parameters = nullptr) { set(parameters); }
  OwnedParametersC(const OwnedParametersC& other) : OwnedParametersC(other.get()) {}
  OwnedParametersC& operator=(const OwnedParametersC& other) {
    set(other.get());
    return *this;
  }

  Base* get() const { return parameters_.get(); }
  /// Takes a copy; the object's own ones may be given too.
  void set(const Base* parameters) {
    parameters_.reset(parameters ? static_cast<Base*>(parameters->clone()) : new Undefined);
  }

private:
  std::unique_ptr<Base> parameters_;
};

}  // namespace ODM
