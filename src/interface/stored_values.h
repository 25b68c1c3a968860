// What the accessors are made of: values that a result keeps under fixed keys. One constant tells
// the key, the type and the quantity, which are part of the files, and what is read without a
// value.
//
//   constexpr Distance horizDist{"_HorizDist"};
//   read(*this, horizDist), write(*this, horizDist, 12.5), writeDefaults(*this, horizDist, ...)
#pragma once

#include <surveyjob/generic_result.h>
#include <surveyjob/technical_point.h>

#include "interface/templates.h"
#include "object_layer/core/generic_result.h"
#include "object_layer/core/variant.h"

namespace ODM::stored {

/// A number under its key: how a variant gives and takes it, its quantity, and what is read without
/// it.
template <auto get, auto set, VariantTypes::PhysicalQuantityKindT quantity = VariantTypes::PQ_None>
struct StoredNumber {
  const char* key;
  int absent = 0;
};
struct Point {
  const char* key;
};
struct Text {
  const char* key;
};
using Kind = StoredNumber<&VariantC::getUCharVal, &VariantC::setUCharVal>;
using Count = StoredNumber<&VariantC::getShortVal, &VariantC::setShortVal>;
using Choice = StoredNumber<&VariantC::getLongVal, &VariantC::setLongVal>;
using UnsignedChoice = StoredNumber<&VariantC::getULongVal, &VariantC::setULongVal>;
using Number = StoredNumber<&VariantC::getDoubleVal, &VariantC::setDoubleVal>;
using Distance =
    StoredNumber<&VariantC::getDoubleVal, &VariantC::setDoubleVal, VariantTypes::PQ_Distance>;
using Angle =
    StoredNumber<&VariantC::getDoubleVal, &VariantC::setDoubleVal, VariantTypes::PQ_Angle>;

inline GenericResultC& resultOf(const DbGenericResultAccessorC& accessor) {
  return requiredObject(valueOf(accessor).getAttached());
}

template <auto get, auto set, auto quantity>
auto read(const DbGenericResultAccessorC& accessor,
          const StoredNumber<get, set, quantity>& number) {
  VariantC value;
  (value.*set)(number.absent);
  resultOf(accessor).getVariant(number.key, value);
  return (value.*get)();
}
inline DbTechnicalPointRefC read(const DbGenericResultAccessorC& accessor, const Point& point) {
  VariantC value(VariantTypes::VT_TechPointRef, VariantTypes::PQ_None);
  resultOf(accessor).getVariant(point.key, value);
  return copyIn<DbTechnicalPointRefC>(value.getTechPointRefVal());
}
/// The buffer has 33 characters.
inline void readText(const DbGenericResultAccessorC& accessor, const Text& text, wchar_t* buffer) {
  VariantC value(VariantTypes::VT_WString, VariantTypes::PQ_None);
  resultOf(accessor).getVariant(text.key, value);
  wstrcpy(buffer, WStringC<32>(value.getWStringVal()).wcstr());
}

template <auto get, auto set, auto quantity>
void write(const DbGenericResultAccessorC& accessor, const StoredNumber<get, set, quantity>& number,
           auto given) {
  VariantC value;
  (value.*set)(static_cast<decltype((value.*get)())>(given));
  value.setPhysicalQuantity(quantity);
  resultOf(accessor).setVariantIntern(number.key, value);
}
inline void write(const DbGenericResultAccessorC& accessor, const Point& point,
                  const DbTechnicalPointRefC& given) {
  resultOf(accessor).setVariantIntern(point.key, {VariantTypes::VT_TechPointRef, valueOf(given)});
}
inline void write(const DbGenericResultAccessorC& accessor, const Text& text,
                  const wchar_t* given) {
  resultOf(accessor).setVariantIntern(text.key,
                                      {VariantTypes::VT_WString, given, VariantC::wholeText});
}

template <class... Values>
void writeDefaults(const DbGenericResultAccessorC& accessor, const Values&... values) {
  const auto writeDefault = [&](const auto& value) {
    if constexpr (requires { value.absent; }) {
      write(accessor, value, value.absent);
    } else {
      write(accessor, value, {});
    }
  };
  (writeDefault(values), ...);
}

}  // namespace ODM::stored
