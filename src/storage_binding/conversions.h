// What the conversions between objects and records are made of, each with its way back:
//
//   putText(record.ApplID, application.getApplId());
//   getText<32>(record.ApplID)
//
//   record.Inf = numberOf(application.getInstrumentInfo());
//   referenceTo<InstrumentInfoC>(id, record.Inf)
//
//   putResult(record.resultSize, record.result, application.peekGenericResult());
//   getResult(id, record.resultSize, record.result)
#pragma once

#include <surveyjob/records.h>
#include <surveyjob/values.h>

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

#include "object_layer/core/generic_result.h"
#include "object_layer/core/object.h"
#include "object_layer/core/raise.h"

namespace ODM {

class VariantC;

// ---- Texts

/// UTF-8, ended within the field. ERR_Text_Too_Long for a text without room.
void putText(char* field, std::size_t size, const wchar_t* text);
template <std::size_t size>
void putText(char (&field)[size], const wchar_t* text) {
  putText(field, size, text);
}
/// The same for an id that ends with a line feed in its index: ERR_Corrupt_Text for one that has a
/// line feed itself, since the rest would be lost.
template <std::size_t size>
void putId(char (&field)[size], const wchar_t* id) {
  putText(field, id);
  if (std::char_traits<char>::find(field, std::char_traits<char>::length(field), '\n')) {
    raise(ERR_Corrupt_Text);
  }
}
/// Bytes stay as they are.
template <std::size_t size>
void putBytes(char (&field)[size], const char* text) {
  if (text && std::char_traits<char>::length(text) >= size) {
    raise(ERR_Text_Too_Long);
  }
  std::char_traits<char>::copy(field, text ? text : "",
                               text ? std::char_traits<char>::length(text) + 1 : 1);
}

/// The field's own; ERR_Text_Too_Long for one without an end.
template <std::size_t size>
const char* getBytes(const char (&field)[size]) {
  if (strnlen(field, size) == size) {
    raise(ERR_Text_Too_Long);
  }
  return field;
}

/// ERR_Text_Too_Long for a stored text of more than N units, ERR_Invalid_Utf8 for one that is not
/// UTF-8.
template <std::uint32_t N, std::size_t size>
WStringC<N> getText(const char (&field)[size]) {
  WStringC<N> text;
  std::uint32_t length = static_cast<std::uint32_t>(strnlen(field, size));
  if (const int failure = text.assignFromUtf8(field, length); failure != 0) {
    raise(failure == -1 ? ERR_Text_Too_Long : ERR_Invalid_Utf8);
  }
  return text;
}

// ---- References

/// The number that the object has by now; 0 for null.
std::uint32_t numberOf(const d_Ref_AnyC& reference);
/// To another object of the same database; null for 0.
template <class T>
d_RefC<T> referenceTo(const d_ObjectC::ObjectIdC& id, std::uint32_t number) {
  return number == 0 ? d_RefC<T>() : d_RefC<T>(id.getDatabase(), number);
}

// ---- Places

/// Into any structure that has the three kinds of a system.
template <class Structure>
void putSystem(Structure& record, const CoordinateReferenceSystemC& system) {
  record.DatmK = static_cast<std::uint8_t>(system.datumKind);
  record.CSysK = static_cast<std::uint8_t>(system.systemKind);
  record.HghtK = static_cast<std::uint8_t>(system.heightKind);
}
template <class Structure>
CoordinateReferenceSystemC getSystem(const Structure& record) {
  return {record.CSysK, record.DatmK, record.HghtK};
}
/// The same for the ordinates.
template <class Structure>
void putPoint(Structure& record, const CoordinatePointC& point) {
  record.X = point.x;
  record.Y = point.y;
  record.Z = point.z;
}
template <class Structure>
CoordinatePointC getPoint(const Structure& record) {
  return {record.X, record.Y, record.Z};
}
KV7_QUALITY toRecord(const CoordinateQualityC& quality);
CoordinateQualityC toQuality(const KV7_QUALITY& record);
KV7_DISPLAYATTRIBUTES toRecord(const DisplayAttributesC& attributes);
DisplayAttributesC toAttributes(const KV7_DISPLAYATTRIBUTES& record);
void putRectangle(KV7_RECTANGLE& record, const RectangleC& rectangle);
RectangleC getRectangle(const KV7_RECTANGLE& record);

// ---- Parts. A record has a size and a pointer for each; it frees them itself.

/// ERR_Result_Full for more than 65,535 bytes.
void putPart(std::uint16_t& size, void*& part, const OutStreamC& stream);
/// Null, and an undefined value, leave the part empty.
void putResult(std::uint16_t& size, void*& part, const GenericResultC* result);
void putValue(std::uint16_t& size, void*& part, const VariantC& value);
/// Null for an empty part.
std::unique_ptr<GenericResultC> getResult(const d_ObjectC::ObjectIdC& id, std::uint16_t size,
                                          const void* part);
/// An undefined value for an empty part.
VariantC getValue(const d_ObjectC::ObjectIdC& id, std::uint16_t size, const void* part);

// ---- Dumps

/// As printf, into a text of any length.
[[gnu::format(printf, 1, 2)]] std::string format(const char* format, ...);

/// A letter for each bit that is set, the lowest one first; a dot for the others.
std::string flagLetters(std::uint32_t bits, const char* letters);

}  // namespace ODM
