// One typed value with the physical quantity that it measures: what generic results and code
// attributes hold. Stored form:
//
//   u8 type | u8 quantity | value
//
//   type   value
//   0      none
//   1, 2   i8, u8
//   3, 4   i16, u16
//   5, 6   i32, u32
//   7, 8   f32, f64
//   9      wide text: u16 count | 16-bit units
//   10     narrow text: u16 length | bytes
//   11     boolean: '1' or '0'
//   12-14  u32 unique id of a technical point, a vector, a feature
//
// A type above 14 has no value; type and quantity are kept.
#pragma once

#include <surveyjob/types.h>
#include <surveyjob/values.h>

#include <cstring>
#include <string>
#include <variant>

#include "object_layer/core/object.h"
#include "object_layer/core/stream.h"

namespace ODM {

class VariantC : public API::ImplObjectC, public VariantTypes {
public:
  static constexpr std::uint32_t wholeText = 0xFFFFFFFF;

  VariantC() = default;
  /// The caller passes the type that matches the value.
  template <StreamNumber Number>
  VariantC(ValueTypeT type, Number value, PhysicalQuantityKindT quantity) : quantity_(quantity) {
    setType(type);
    if (isReference()) {
      setReference({}, static_cast<std::uint32_t>(bitsOf(value)));
    } else {
      storeBits(value);
    }
  }
  template <std::same_as<bool> Boolean>
  VariantC(ValueTypeT type, Boolean value) {
    setType(type);
    storeBits(value);
  }
  VariantC(ValueTypeT type, const char* text, std::uint32_t length);
  VariantC(ValueTypeT type, const wchar_t* text, std::uint32_t length);
  VariantC(ValueTypeT type, const d_Ref_AnyC& reference);
  /// A zero value of the type; ERR_Value_Does_Not_Fit_Type for a type above 14.
  VariantC(ValueTypeT type, PhysicalQuantityKindT quantity);
  API::BaseC* GetApiBase() const override;

  ValueTypeT getValueType() const { return type_; }
  PhysicalQuantityKindT getPhysicalQuantity() const { return quantity_; }
  void setPhysicalQuantity(PhysicalQuantityKindT quantity) { quantity_ = quantity; }
  /// Another type than the present one gets its zero value.
  void setType(ValueTypeT type);
  /// ERR_Other_Value_Type unless the variant holds the type.
  void checkType(ValueTypeT type) const;

  void setCharVal(signed char value) { setNumber(VT_Char, value); }
  void setUCharVal(unsigned char value) { setNumber(VT_UChar, value); }
  void setShortVal(short value) { setNumber(VT_Short, value); }
  void setUShortVal(unsigned short value) { setNumber(VT_UShort, value); }
  void setLongVal(std::int32_t value) { setNumber(VT_Long, value); }
  void setULongVal(std::uint32_t value) { setNumber(VT_ULong, value); }
  void setFloatVal(float value) { setNumber(VT_Float, value); }
  void setDoubleVal(double value) { setNumber(VT_Double, value); }
  void setBooleanVal(bool value) { setNumber(VT_Boolean, value); }
  signed char getCharVal() const { return getNumber<signed char>(VT_Char); }
  unsigned char getUCharVal() const { return getNumber<unsigned char>(VT_UChar); }
  short getShortVal() const { return getNumber<short>(VT_Short); }
  unsigned short getUShortVal() const { return getNumber<unsigned short>(VT_UShort); }
  std::int32_t getLongVal() const { return getNumber<std::int32_t>(VT_Long); }
  std::uint32_t getULongVal() const { return getNumber<std::uint32_t>(VT_ULong); }
  float getFloatVal() const { return getNumber<float>(VT_Float); }
  double getDoubleVal() const { return getNumber<double>(VT_Double); }
  bool getBooleanVal() const { return getNumber<std::uint8_t>(VT_Boolean) != 0; }

  /// At most `length` characters, ending at a terminator. ERR_Buffer_Too_Long for a length above
  /// 255 and for a text of more than 255 16-bit units. Null is the empty text.
  void setWStringVal(const wchar_t* text, std::uint32_t length = wholeText);
  void setASCIIStringVal(const char* text, std::uint32_t length = wholeText);
  /// Terminated when the buffer is larger than the text; size becomes the text's full length.
  void copyWStringVal(wchar_t* buffer, std::uint32_t& size) const;
  void copyASCIIStringVal(char* buffer, std::uint32_t& size) const;
  /// Valid until the variant changes. Lengths of wide texts are measured in 16-bit units.
  const wchar_t* getWStringVal(std::uint32_t* length = nullptr) const;
  const char* getASCIIStringVal(std::uint32_t* length = nullptr) const;

  /// Of a reference only the unique id is stored.
  void setTechPointRefVal(const d_RefC<TechnicalPointC>& reference);
  void setVectorRefVal(const d_RefC<VectorC>& reference);
  void setFeatureRefVal(const d_RefC<FeatureC>& reference);
  d_RefC<TechnicalPointC> getTechPointRefVal() const;
  d_RefC<VectorC> getVectorRefVal() const;
  d_RefC<FeatureC> getFeatureRefVal() const;
  bool isReference() const { return type_ >= VT_TechPointRef && type_ <= VT_FeatureRef; }
  /// Whatever it refers to; null for a value that is no reference.
  const d_Ref_AnyC& getReference() const;
  const DatabaseRegistryHandleC& getDatabase() const {
    return getReference().getObjectId().getDatabase();
  }
  /// The stored form names no database: whoever reads a reference supplies it.
  void setDatabase(const DatabaseRegistryHandleC& database);
  /// Before the owner is written: a reference learns the number that its object has got meanwhile,
  /// which is the result; one into another database becomes null. One that names no database is in
  /// the owner's.
  bool resolveReference(const d_ObjectC::ObjectIdC& owner);

  /// The size of the stored form in bytes.
  std::uint32_t getPayloadSize() const;
  void serialize(OutStreamC& stream) const;
  void deserialize(InStreamC& stream);

  /// Both are false for different types or quantities and for type 0. References compare by unique
  /// id alone, and as long as neither has one by the object itself.
  bool operator==(const VariantC& other) const;
  bool operator<=(const VariantC& other) const;

private:
  template <class Number>
  static std::uint64_t bitsOf(Number value) {
    std::uint64_t bits = 0;
    std::memcpy(&bits, &value, sizeof value);
    return bits;
  }
  /// A type that is neither a number nor a boolean keeps its zero value.
  template <class Number>
  void storeBits(Number value) {
    if (auto* const bits = std::get_if<std::uint64_t>(&value_)) {
      *bits = bitsOf(value);
    }
  }
  template <class Number>
  Number bitsAs() const {
    Number value;
    std::memcpy(&value, &std::get<std::uint64_t>(value_), sizeof value);
    return value;
  }
  template <class Number>
  void setNumber(ValueTypeT type, Number value) {
    setType(type);
    storeBits(value);
  }
  template <class Number>
  Number getNumber(ValueTypeT type) const {
    checkType(type);
    return bitsAs<Number>();
  }
  void setReference(ValueTypeT type, const d_Ref_AnyC& reference);
  void setReference(const DatabaseRegistryHandleC& database, std::uint32_t uniqueId);
  std::uint32_t getUniqueId() const { return getReference().getObjectId().getUniqueId(); }
  template <class Compare>
  bool compare(const VariantC& other, Compare holds) const;

  ValueTypeT type_ = 0;
  PhysicalQuantityKindT quantity_ = 0;
  /// What belongs to the type; bits for numbers and booleans, and for types without a value.
  std::variant<std::uint64_t, std::string, std::wstring, d_Ref_AnyC> value_;
};

/// Compares relative to the larger magnitude: 0 when the numbers are equal within epsilon, else 1
/// or -1 for a greater or a smaller a.
std::int32_t compareApprox(double a, double b, double epsilon);
std::int32_t compareApprox(float a, float b, float epsilon);

}  // namespace ODM
