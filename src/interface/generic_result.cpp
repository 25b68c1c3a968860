#include <surveyjob/application.h>
#include <surveyjob/feature.h>
#include <surveyjob/generic_result.h>
#include <surveyjob/point_result.h>
#include <surveyjob/technical_point.h>
#include <surveyjob/vector.h>
#include <surveyjob/znt_measurement.h>

#include "interface/templates.h"
#include "object_layer/core/generic_result.h"
#include "object_layer/core/variant.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/point_result.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/znt_measurement.h"

namespace ODM {

// ---- One value

DbVariantC::DbVariantC() { hold<VariantC>(*this); }
DbVariantC::DbVariantC(ValueTypeT type, signed char value, PhysicalQuantityKindT quantity) {
  hold<VariantC>(*this, type, value, quantity);
}
DbVariantC::DbVariantC(ValueTypeT type, unsigned char value, PhysicalQuantityKindT quantity) {
  hold<VariantC>(*this, type, value, quantity);
}
DbVariantC::DbVariantC(ValueTypeT type, short value, PhysicalQuantityKindT quantity) {
  hold<VariantC>(*this, type, value, quantity);
}
DbVariantC::DbVariantC(ValueTypeT type, unsigned short value, PhysicalQuantityKindT quantity) {
  hold<VariantC>(*this, type, value, quantity);
}
DbVariantC::DbVariantC(ValueTypeT type, std::int32_t value, PhysicalQuantityKindT quantity) {
  hold<VariantC>(*this, type, value, quantity);
}
DbVariantC::DbVariantC(ValueTypeT type, std::uint32_t value, PhysicalQuantityKindT quantity) {
  hold<VariantC>(*this, type, value, quantity);
}
DbVariantC::DbVariantC(ValueTypeT type, float value, PhysicalQuantityKindT quantity) {
  hold<VariantC>(*this, type, value, quantity);
}
DbVariantC::DbVariantC(ValueTypeT type, double value, PhysicalQuantityKindT quantity) {
  hold<VariantC>(*this, type, value, quantity);
}
DbVariantC::DbVariantC(ValueTypeT type, bool value) { hold<VariantC>(*this, type, value); }
DbVariantC::DbVariantC(ValueTypeT type, const char* text, std::uint32_t length) {
  hold<VariantC>(*this, type, text, length);
}
DbVariantC::DbVariantC(ValueTypeT type, const wchar_t* text, std::uint32_t length) {
  hold<VariantC>(*this, type, text, length);
}
DbVariantC::DbVariantC(ValueTypeT type, const DbTechnicalPointRefC& reference) {
  hold<VariantC>(*this, type, valueOf(reference));
}
DbVariantC::DbVariantC(ValueTypeT type, const DbVectorRefC& reference) {
  hold<VariantC>(*this, type, valueOf(reference));
}
DbVariantC::DbVariantC(ValueTypeT type, const DbFeatureRefC& reference) {
  hold<VariantC>(*this, type, valueOf(reference));
}
DbVariantC::DbVariantC(ValueTypeT type, PhysicalQuantityKindT quantity) {
  hold<VariantC>(*this, type, quantity);
}
DbVariantC::DbVariantC(const DbVariantC& other) : API::BaseC(), VariantTypes() {
  hold<VariantC>(*this, valueOf(other));
}
DbVariantC& DbVariantC::operator=(const DbVariantC& other) {
  *GetImpl() = valueOf(other);
  return *this;
}
DbVariantC::~DbVariantC() = default;
bool DbVariantC::operator==(const DbVariantC& other) const { return *GetImpl() == valueOf(other); }

auto DbVariantC::GetValueType() const -> ValueTypeT { return GetImpl()->getValueType(); }
auto DbVariantC::GetPhysicalQuantity() const -> PhysicalQuantityKindT {
  return GetImpl()->getPhysicalQuantity();
}
void DbVariantC::SetPhysicalQuantity(PhysicalQuantityKindT quantity) {
  GetImpl()->setPhysicalQuantity(quantity);
}
signed char DbVariantC::GetCharVal() const { return GetImpl()->getCharVal(); }
void DbVariantC::SetCharVal(signed char value) { GetImpl()->setCharVal(value); }
unsigned char DbVariantC::GetUCharVal() const { return GetImpl()->getUCharVal(); }
void DbVariantC::SetUCharVal(unsigned char value) { GetImpl()->setUCharVal(value); }
short DbVariantC::GetShortVal() const { return GetImpl()->getShortVal(); }
void DbVariantC::SetShortVal(short value) { GetImpl()->setShortVal(value); }
unsigned short DbVariantC::GetUShortVal() const { return GetImpl()->getUShortVal(); }
void DbVariantC::SetUShortVal(unsigned short value) { GetImpl()->setUShortVal(value); }
std::int32_t DbVariantC::GetLongVal() const { return GetImpl()->getLongVal(); }
void DbVariantC::SetLongVal(std::int32_t value) { GetImpl()->setLongVal(value); }
std::uint32_t DbVariantC::GetULongVal() const { return GetImpl()->getULongVal(); }
void DbVariantC::SetULongVal(std::uint32_t value) { GetImpl()->setULongVal(value); }
float DbVariantC::GetFloatVal() const { return GetImpl()->getFloatVal(); }
void DbVariantC::SetFloatVal(float value) { GetImpl()->setFloatVal(value); }
double DbVariantC::GetDoubleVal() const { return GetImpl()->getDoubleVal(); }
void DbVariantC::SetDoubleVal(double value) { GetImpl()->setDoubleVal(value); }
bool DbVariantC::GetBooleanVal() const { return GetImpl()->getBooleanVal(); }
void DbVariantC::SetBooleanVal(bool value) { GetImpl()->setBooleanVal(value); }

void DbVariantC::SetWStringVal(const wchar_t* text, std::uint32_t count) {
  GetImpl()->setWStringVal(text, count);
}
void DbVariantC::SetASCIIStringVal(const char* text, std::uint32_t length) {
  GetImpl()->setASCIIStringVal(text, length);
}
void DbVariantC::CopyWStringVal(wchar_t* buffer, std::uint32_t& count) const {
  GetImpl()->copyWStringVal(buffer, count);
}
void DbVariantC::CopyASCIIStringVal(char* buffer, std::uint32_t& length) const {
  GetImpl()->copyASCIIStringVal(buffer, length);
}
const wchar_t* DbVariantC::GetWStringVal(std::uint32_t* length) const {
  return GetImpl()->getWStringVal(length);
}
const char* DbVariantC::GetASCIIStringVal(std::uint32_t* length) const {
  return GetImpl()->getASCIIStringVal(length);
}

DbTechnicalPointRefC DbVariantC::GetTechPointRefVal() const {
  return copyIn<DbTechnicalPointRefC>(GetImpl()->getTechPointRefVal());
}
void DbVariantC::SetTechPointRefVal(const DbTechnicalPointRefC& reference) {
  GetImpl()->setTechPointRefVal(valueOf(reference));
}
DbVectorRefC DbVariantC::GetVectorRefVal() const {
  return copyIn<DbVectorRefC>(GetImpl()->getVectorRefVal());
}
void DbVariantC::SetVectorRefVal(const DbVectorRefC& reference) {
  GetImpl()->setVectorRefVal(valueOf(reference));
}
DbFeatureRefC DbVariantC::GetFeatureRefVal() const {
  return copyIn<DbFeatureRefC>(GetImpl()->getFeatureRefVal());
}
void DbVariantC::SetFeatureRefVal(const DbFeatureRefC& reference) {
  GetImpl()->setFeatureRefVal(valueOf(reference));
}

std::uint32_t DbVariantC::GetPayloadSize() const { return GetImpl()->getPayloadSize(); }
VariantC* DbVariantC::GetImpl() const { return implOf<VariantC>(*this); }

// ---- Results

DbGenericResultC::DbGenericResultC(const char* resultType, std::uint32_t capacity) {
  hold<GenericResultC>(*this, resultType, capacity);
}
DbGenericResultC::DbGenericResultC(const DbGenericResultC& other) : API::BaseC() {
  hold<GenericResultC>(*this, valueOf(other));
}
DbGenericResultC& DbGenericResultC::operator=(const DbGenericResultC& other) {
  *GetImpl() = valueOf(other);
  return *this;
}
DbGenericResultC::~DbGenericResultC() = default;
const char* DbGenericResultC::GetResultType() const { return GetImpl()->getResultType(); }
void DbGenericResultC::FW_setVariantIntern(const char* key, const DbVariantC& value) {
  GetImpl()->setVariantIntern(key, valueOf(value));
}
void DbGenericResultC::Serialize(OutStreamC& stream) const { GetImpl()->serialize(stream); }
void DbGenericResultC::Deserialize(InStreamC& stream) { GetImpl()->deserialize(stream); }
GenericResultC* DbGenericResultC::GetImpl() const { return implOf<GenericResultC>(*this); }
void DbGenericResultC::SetVariant(const char* key, const DbVariantC& value) {
  GetImpl()->setVariant(key, valueOf(value));
}
bool DbGenericResultC::GetVariant(const char* key, DbVariantC& value) const {
  return GetImpl()->getVariant(key, valueOf(value));
}
bool DbGenericResultC::GetFirstVariant(char* key, DbVariantC& value) {
  return GetImpl()->getFirstVariant(key, valueOf(value));
}
bool DbGenericResultC::GetNextVariant(char* key, DbVariantC& value) {
  return GetImpl()->getNextVariant(key, valueOf(value));
}
std::uint32_t DbGenericResultC::GetPayLoadSize() const { return GetImpl()->getPayloadSize(); }
std::uint32_t DbGenericResultC::GetCapacity() const { return GetImpl()->getCapacity(); }
std::uint32_t DbGenericResultC::GetSizeOfPair(const char* key, const DbVariantC& value) const {
  return GetImpl()->getSizeOfPair(key, valueOf(value));
}

// ---- Accessors

DbGenericResultAccessorC::DbGenericResultAccessorC(DbGenericResultC* result) {
  hold<GenericResultAccessorC>(*this, valueOrNull(result));
}
DbGenericResultAccessorC::DbGenericResultAccessorC(const DbGenericResultAccessorC& other)
    : API::BaseC() {
  hold<GenericResultAccessorC>(*this, valueOf(other));
}
DbGenericResultAccessorC& DbGenericResultAccessorC::operator=(
    const DbGenericResultAccessorC& other) {
  *GetImpl() = valueOf(other);
  return *this;
}
DbGenericResultAccessorC::~DbGenericResultAccessorC() = default;
const char* DbGenericResultAccessorC::GetAccessorName() const { return ""; }
void DbGenericResultAccessorC::InitDefaults() {}
void DbGenericResultAccessorC::Create() { GetImpl()->create(); }
void DbGenericResultAccessorC::Attach(DbGenericResultC* result) {
  GenericResultAccessorC& accessor = *GetImpl();
  if (result) {
    accessor.attach(&valueOf(*result));
  }
}
void DbGenericResultAccessorC::AttachApplSettings(DbApplicationC* application) {
  GetImpl()->attachApplSettings(valueOrNull(application), GetAccessorName());
}
void DbGenericResultAccessorC::AttachApplResult(DbApplicationC* application) {
  GetImpl()->attachApplResult(valueOrNull(application), GetAccessorName());
}
void DbGenericResultAccessorC::AttachTechPointGenResult(DbTechnicalPointC* point) {
  GetImpl()->attachTechPointGenResult(valueOrNull(point), GetAccessorName());
}
void DbGenericResultAccessorC::AttachPointResult(DbPointResultC* result) {
  GetImpl()->attachPointResult(valueOrNull(result), GetAccessorName());
}
void DbGenericResultAccessorC::AttachZNTMeasResult(DbZNTMeasurementC* measurement) {
  GetImpl()->attachZNTMeasResult(valueOrNull(measurement), GetAccessorName());
}
DbGenericResultC* DbGenericResultAccessorC::Detach() {
  return ownHandle<DbGenericResultC>(GetImpl()->detach());
}
void DbGenericResultAccessorC::SetVariant(const char* key, const DbVariantC& value) {
  GetImpl()->setVariant(key, valueOf(value));
}
bool DbGenericResultAccessorC::GetVariant(const char* key, DbVariantC& value) const {
  return GetImpl()->getVariant(key, valueOf(value));
}
bool DbGenericResultAccessorC::GetFirstVariant(char* key, DbVariantC& value) {
  return GetImpl()->getFirstVariant(key, valueOf(value));
}
bool DbGenericResultAccessorC::GetNextVariant(char* key, DbVariantC& value) {
  return GetImpl()->getNextVariant(key, valueOf(value));
}
std::uint32_t DbGenericResultAccessorC::GetPayLoadSize() const {
  return GetImpl()->getPayloadSize();
}
std::uint32_t DbGenericResultAccessorC::GetCapacity() const { return GetImpl()->getCapacity(); }
std::uint32_t DbGenericResultAccessorC::GetSizeOfPair(const char* key,
                                                      const DbVariantC& value) const {
  return GetImpl()->getSizeOfPair(key, valueOf(value));
}
DbGenericResultC* DbGenericResultAccessorC::GetGenericResult() const {
  return ownHandle<DbGenericResultC>(GetImpl()->getAttached());
}
void DbGenericResultAccessorC::AssertPointer(const char*) const {
  if (!GetImpl()->getAttached()) {
    raise(20003);
  }
}
GenericResultAccessorC* DbGenericResultAccessorC::GetImpl() const {
  return implOf<GenericResultAccessorC>(*this);
}

}  // namespace ODM
