/*
 * Converts records between the form of the caller's structure and the form the file stores. A
 * complete function runs once the structure has been copied into the record and fills the stored
 * members from data; its resolve counterpart runs after a read and restores data from them before
 * the structure is copied out. The void pointer is cast unchecked, so a function must only be
 * given records of its own class. Changing one half of a pair without the other makes stored
 * records read back wrongly.
 */
#include "storage_library/schema/stored_forms.h"

#include "storage_library/schema/key_text.h"
#include "storage_library/schema/parameter_block.h"
#include "storage_library/schema/stored_records.h"

namespace surveyjob::storage {
namespace {

/// The name keys of the code list begin with the record-type code of their class.
constexpr char codeGroupDigit = '3';
// The digit leads the key, so a code group and an attribute descriptor with the same name still
// get different keys, one beginning with 3 and the other with 5.
constexpr char attributeDescriptorDigit = '5';

}  // namespace

Status completePoint(void* record) {
  auto& point = *static_cast<PointRecord*>(record);
  const KV7_COORD& coord = point.data.coord;
  copyText(point.idKey, point.data.info.PointID, sizeof point.data.info.PointID);
  copyText(point.mdbLink, coord.mdbLink, sizeof coord.mdbLink);
  // Works on the text already in idKey, so the point ID must have been copied there first.
  return KV7_BuildPointIdKey(point.idKey, coord.DatmK, coord.coordinateClass);
}

Status resolvePoint(void* record) {
  auto& point = *static_cast<PointRecord*>(record);
  KV7_COORD& coord = point.data.coord;
  // The point ID is only the first line of the key; whatever follows it must not get into PointID.
  copyText(point.data.info.PointID, point.idKey, KV7_firstLineLength(point.idKey));
  std::memcpy(coord.mdbLink, point.mdbLink, sizeof coord.mdbLink);
  coord.averagingStatus &= 0xFF;  // only this byte is stored
  return Status::ok;
}

Status completeCodeGroup(void* record) {
  auto& group = *static_cast<CodeGroupRecord*>(record);
  writeNameKey(group.nameKey, codeGroupDigit, group.data.CGrpName);
  return Status::ok;
}

Status resolveCodeGroup(void* record) {
  auto& group = *static_cast<CodeGroupRecord*>(record);
  readNameKey(group.nameKey, group.data.CGrpName);
  return Status::ok;
}

Status completeCodeDescriptor(void* record) {
  auto& descriptor = *static_cast<CodeDescriptorRecord*>(record);
  // The caller's structure has no value for this member, so it is set here.
  descriptor.spareKind = 0;
  return writeCodeDescriptorKey(descriptor.nameKey, descriptor.data);
}

Status resolveCodeDescriptor(void* record) {
  auto& descriptor = *static_cast<CodeDescriptorRecord*>(record);
  readCodeDescriptorKey(descriptor.nameKey, descriptor.data);
  return Status::ok;
}

Status completeAttributeDescriptor(void* record) {
  auto& descriptor = *static_cast<AttributeDescriptorRecord*>(record);
  writeNameKey(descriptor.nameKey, attributeDescriptorDigit, descriptor.data.ADeName);
  return Status::ok;
}

Status resolveAttributeDescriptor(void* record) {
  auto& descriptor = *static_cast<AttributeDescriptorRecord*>(record);
  readNameKey(descriptor.nameKey, descriptor.data.ADeName);
  return Status::ok;
}

Status completeControlPointPair(void* record) {
  auto& pair = *static_cast<ControlPointPairRecord*>(record);
  writeNumberKey(pair.transformationKey, pair.data.ulTrfNum);
  return Status::ok;
}

Status resolveControlPointPair(void* record) {
  auto& pair = *static_cast<ControlPointPairRecord*>(record);
  // The key decides: whatever number data held before is overwritten.
  pair.data.ulTrfNum = readNumberKey(pair.transformationKey);
  return Status::ok;
}

// A record of kind 0 has no parameters, and its part is empty.

Status completeTransformation(void* record) {
  auto& transformation = *static_cast<TransformationRecord*>(record);
  // Set before the kind is looked at, so that kind 0 stores an empty part and not a leftover size.
  transformation.packed.size = 0;
  const std::uint8_t kind = transformation.data.kind;
  return kind == 0 ? Status::ok
                   : KV7_PackTransformBlob(transformation.data.params, transformation.packed, kind);
}

Status resolveTransformation(void* record) {
  auto& transformation = *static_cast<TransformationRecord*>(record);
  // With an empty part nothing is unpacked, and the caller then gets zeroed parameters instead of
  // what the buffer held.
  transformation.data.params = {};
  return transformation.packed.size == 0
             ? Status::ok
             : KV7_UnpackTransformBlob(transformation.data.params, transformation.packed,
                                       transformation.data.kind);
}

Status completeMapProjection(void* record) {
  auto& projection = *static_cast<MapProjectionRecord*>(record);
  projection.packed.size = 0;
  const std::uint8_t kind = projection.data.ePrjType;
  return kind == 0 ? Status::ok
                   : KV7_PackMapPrjBlob(projection.data.params, projection.packed, kind);
}

Status resolveMapProjection(void* record) {
  auto& projection = *static_cast<MapProjectionRecord*>(record);
  projection.data.params = {};
  // The stored size decides here, not the kind, which only tells the unpacking how to read the
  // bytes.
  return projection.packed.size == 0
             ? Status::ok
             : KV7_UnpackMapPrjBlob(projection.data.params, projection.packed,
                                    projection.data.ePrjType);
}

}  // namespace surveyjob::storage
