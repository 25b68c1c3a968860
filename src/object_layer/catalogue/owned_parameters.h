// What projections and transformations share: a name, a time, a status, and the parameters. Each
// kind of parameters has a class of its own, which holds the converter's plain structure for it.
#pragma once

#include <surveyjob/values.h>

#include <cstdint>
#include <memory>
#include <variant>

#include "object_layer/core/handles.h"
#include "object_layer/core/persistent.h"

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

/// The base of the persistent class T.
template <class T, class Parameters, class Undefined>
class WithParametersC : public PersistentC<T> {
public:
  static constexpr std::uint32_t MAX_NAME_LENGTH = 32;

  const wchar_t* getName() const { return name_.wcstr(); }
  void setName(const wchar_t* name) { this->setText(name_, name); }
  double getModificationTime() const { return modificationTime_; }
  void setModificationTime(double time) { this->set(modificationTime_, time); }
  std::uint32_t getStatus() const { return status_; }
  void modifyStatus(std::uint32_t set, std::uint32_t clear) {
    this->modifyFlags(status_, set, clear);
  }

protected:
  WithParametersC() = default;
  /// Parameters are always copied; null makes undefined ones.
  WithParametersC(const wchar_t* name, double modificationTime, std::uint32_t status,
                  const Parameters* parameters)
      : name_(checkedText<MAX_NAME_LENGTH>(name)),
        modificationTime_(modificationTime),
        status_(status),
        parameters_(parameters) {}

  /// The object's own: who changes them sets them again.
  Parameters* getParameters() const { return parameters_.get(); }
  void setParameters(const Parameters* parameters) {
    this->mark_modified();
    parameters_.set(parameters);
  }
  void completeImage(d_ObjectC& image) const override {
    this->takeStored(image, &WithParametersC::parameters_);
  }

private:
  WStringC<MAX_NAME_LENGTH> name_;
  double modificationTime_ = 0;
  std::uint32_t status_ = 0;
  OwnedParametersC<Parameters, Undefined> parameters_;
};

/// Passes the objects that have all bits of the positive mask.
template <class Filter, class T, FilterTypeEnumT kind>
class StatusFilterC : public MaskFilterC<Filter, T, kind> {
public:
  explicit StatusFilterC(std::uint32_t positiveMask = 0, std::uint32_t negativeMask = 0)
      : MaskFilterC<Filter, T, kind>(positiveMask, negativeMask) {}

  using MaskFilterC<Filter, T, kind>::meets_condition;
  bool meets_condition(const T* object) const override {
    return this->hasAll(requiredObject(object).getStatus());
  }
};

}  // namespace ODM
