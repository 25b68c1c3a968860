// Named values that objects carry, the values themselves, and the base of the classes that give
// certain names and values a meaning.
#pragma once

#include <surveyjob/handles.h>

#include <concepts>
#include <cstdint>

namespace ODM {

class GenericResultAccessorC;
class GenericResultC;
class InStreamC;
class OutStreamC;
class VariantC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

/// One typed value. Getters of another type than the present one raise ERR_Other_Value_Type,
/// setters change the type. Lengths of wide texts are measured in 16-bit units.
class DbVariantC : public API::BaseC, public VariantTypes {
public:
  DbVariantC();
  /// The caller passes the type that matches the value.
  DbVariantC(ValueTypeT type, signed char value, PhysicalQuantityKindT quantity);
  DbVariantC(ValueTypeT type, unsigned char value, PhysicalQuantityKindT quantity);
  DbVariantC(ValueTypeT type, short value, PhysicalQuantityKindT quantity);
  DbVariantC(ValueTypeT type, unsigned short value, PhysicalQuantityKindT quantity);
  DbVariantC(ValueTypeT type, std::int32_t value, PhysicalQuantityKindT quantity);
  DbVariantC(ValueTypeT type, std::uint32_t value, PhysicalQuantityKindT quantity);
  DbVariantC(ValueTypeT type, float value, PhysicalQuantityKindT quantity);
  DbVariantC(ValueTypeT type, double value, PhysicalQuantityKindT quantity);
  DbVariantC(ValueTypeT type, bool value);
  DbVariantC(ValueTypeT type, const char* text, std::uint32_t length);
  DbVariantC(ValueTypeT type, const wchar_t* text, std::uint32_t length);
  DbVariantC(ValueTypeT type, const DbTechnicalPointRefC& reference);
  DbVariantC(ValueTypeT type, const DbVectorRefC& reference);
  DbVariantC(ValueTypeT type, const DbFeatureRefC& reference);
  /// A zero value of the type; ERR_Value_Does_Not_Fit_Type for a type above 14.
  DbVariantC(ValueTypeT type, PhysicalQuantityKindT quantity);
  DbVariantC(ValueTypeT type, int quantity)
      : DbVariantC(type, static_cast<PhysicalQuantityKindT>(quantity)) {}
  explicit DbVariantC(std::same_as<API::ImplObjectC> auto* variant) : API::BaseC(variant) {}
  DbVariantC(const DbVariantC& other);
  DbVariantC& operator=(const DbVariantC& other);
  ~DbVariantC() override;
  /// False for different types or quantities and for two values without type. References compare
  /// by unique id.
  bool operator==(const DbVariantC& other) const;

  ValueTypeT GetValueType() const;
  PhysicalQuantityKindT GetPhysicalQuantity() const;
  void SetPhysicalQuantity(PhysicalQuantityKindT quantity);

  signed char GetCharVal() const;
  void SetCharVal(signed char value);
  unsigned char GetUCharVal() const;
  void SetUCharVal(unsigned char value);
  short GetShortVal() const;
  void SetShortVal(short value);
  unsigned short GetUShortVal() const;
  void SetUShortVal(unsigned short value);
  std::int32_t GetLongVal() const;
  void SetLongVal(std::int32_t value);
  std::uint32_t GetULongVal() const;
  void SetULongVal(std::uint32_t value);
  float GetFloatVal() const;
  void SetFloatVal(float value);
  double GetDoubleVal() const;
  void SetDoubleVal(double value);
  bool GetBooleanVal() const;
  void SetBooleanVal(bool value);

  /// The first characters of a text, or all of it without a length. At most 255:
  /// ERR_Buffer_Too_Long.
  void SetWStringVal(const wchar_t* text, std::uint32_t count = 0xFFFFFFFF);
  void SetASCIIStringVal(const char* text, std::uint32_t length = 0xFFFFFFFF);
  /// The length says how much fits into the buffer, and then how long the text is. There is no
  /// terminator when the text fills the buffer.
  void CopyWStringVal(wchar_t* buffer, std::uint32_t& count) const;
  void CopyASCIIStringVal(char* buffer, std::uint32_t& length) const;
  /// The text itself, valid until the value changes. The length may be null.
  const wchar_t* GetWStringVal(std::uint32_t* length = nullptr) const;
  const char* GetASCIIStringVal(std::uint32_t* length = nullptr) const;

  DbTechnicalPointRefC GetTechPointRefVal() const;
  void SetTechPointRefVal(const DbTechnicalPointRefC& reference);
  DbVectorRefC GetVectorRefVal() const;
  void SetVectorRefVal(const DbVectorRefC& reference);
  DbFeatureRefC GetFeatureRefVal() const;
  void SetFeatureRefVal(const DbFeatureRefC& reference);

  /// The size of the stored form in bytes.
  std::uint32_t GetPayloadSize() const;
  VariantC* GetImpl() const;
};

/// Values under keys of 1 to 16 characters. Given to an object (SetGenericResult and the like), it
/// belongs to that object, and this handle goes on looking at it; what belongs to an object already
/// is copied.
class DbGenericResultC : public API::BaseC {
public:
  explicit DbGenericResultC(const char* resultType = nullptr, std::uint32_t capacity = 15000);
  explicit DbGenericResultC(std::same_as<API::ImplObjectC> auto* result) : API::BaseC(result) {}
  DbGenericResultC(const DbGenericResultC& other);
  /// An object whose result changes so is marked as modified.
  DbGenericResultC& operator=(const DbGenericResultC& other);
  ~DbGenericResultC() override;

  const char* GetResultType() const;
  /// ERR_Empty_Key without a key, ERR_Text_Too_Long for a longer one, ERR_Invalid_Key for one that
  /// begins with '_': these are the accessors' own. ERR_Result_Full when the result would grow
  /// beyond its capacity, ERR_Foreign_Variant for a reference into another database.
  void SetVariant(const char* key, const DbVariantC& value);
  void FW_setVariantIntern(const char* key, const DbVariantC& value);  // any key
  /// False, with the value untouched, when there is no such key.
  bool GetVariant(const char* key, DbVariantC& value) const;
  /// The values in ascending order of their keys. The buffer for the key has 17 bytes.
  bool GetFirstVariant(char* key, DbVariantC& value);
  bool GetNextVariant(char* key, DbVariantC& value);

  /// Bytes of the stored form: what it has, what it may have, and what a value needs.
  std::uint32_t GetPayLoadSize() const;
  std::uint32_t GetCapacity() const;
  std::uint32_t GetSizeOfPair(const char* key, const DbVariantC& value) const;

  /// With streams of the library's own.
  void Serialize(OutStreamC& stream) const;
  void Deserialize(InStreamC& stream);
  GenericResultC* GetImpl() const;
};

/// Works on a result that somebody else owns. Classes derived from it name the type of result that
/// they are for and have the values that belong to it. Every access raises ERR_Null_Pointer as long
/// as no result is attached.
class DbGenericResultAccessorC : public API::BaseC {
public:
  DbGenericResultAccessorC(DbGenericResultC* result = nullptr);
  explicit DbGenericResultAccessorC(std::same_as<API::ImplObjectC> auto* accessor)
      : API::BaseC(accessor) {}
  /// A copy is attached to the same result.
  DbGenericResultAccessorC(const DbGenericResultAccessorC& other);
  DbGenericResultAccessorC& operator=(const DbGenericResultAccessorC& other);
  ~DbGenericResultAccessorC() override;

  virtual const char* GetAccessorName() const;  // the type of result
  virtual void InitDefaults();

  /// Attaches a new result without type. It belongs to the accessor until Detach hands it out or an
  /// object takes it.
  void Create();
  void Attach(DbGenericResultC* result);  // null is ignored
  /// To the object's result, which gets the accessor's type if the object has none yet.
  void AttachApplSettings(DbApplicationC* application);
  void AttachApplResult(DbApplicationC* application);
  void AttachTechPointGenResult(DbTechnicalPointC* point);
  void AttachPointResult(DbPointResultC* result);
  void AttachZNTMeasResult(DbZNTMeasurementC* measurement);
  /// A result that Create has made goes with this handle: who deletes the handle deletes it.
  DbGenericResultC* Detach();

  /// As those of the result.
  void SetVariant(const char* key, const DbVariantC& value);
  bool GetVariant(const char* key, DbVariantC& value) const;
  bool GetFirstVariant(char* key, DbVariantC& value);
  bool GetNextVariant(char* key, DbVariantC& value);
  std::uint32_t GetPayLoadSize() const;
  std::uint32_t GetCapacity() const;
  std::uint32_t GetSizeOfPair(const char* key, const DbVariantC& value) const;
  GenericResultAccessorC* GetImpl() const;

protected:
  DbGenericResultC* GetGenericResult() const;  // null when nothing is attached
  void AssertPointer(const char* text) const;  // ERR_Null_Pointer then; the text is not used
};

}  // namespace ODM

#pragma GCC visibility pop
