/*
 * Carries texts, references, small structures and serialized parts from objects into the storage
 * library's records and back. Generic results and variants take the way through a byte stream:
 * putResult() and putValue() serialize, then leave the size check and the allocation to putPart().
 * getResult() and getValue() read such bytes again and supply the database of the id they are
 * given. The last two functions build texts for dumps.
 */
#include "storage_binding/conversions.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <new>

#include "object_layer/core/stream.h"
#include "object_layer/core/variant.h"

namespace ODM {

namespace {

constexpr std::uint32_t longestPart = 65535;
constexpr std::uint32_t longestText = 255;

}  // namespace

void putText(char* field, std::size_t size, const wchar_t* text) {
  const WStringC<longestText> whole(text);
  // A result equal to the size is refused too, because the terminator needs a byte: a field of 32
  // takes at most 31 bytes of UTF-8.
  if (whole.convertToUtf8(field, static_cast<std::uint32_t>(size)) >= size) {
    raise(ERR_Text_Too_Long);
  }
}

std::uint32_t numberOf(const d_Ref_AnyC& reference) {
  // Its object may have been stored since the reference was made; a copy knows.
  return reference.hasUniqueId() ? reference.getObjectId().getUniqueId()
                                 : d_Ref_AnyC(reference).getObjectId().getUniqueId();
}

KV7_QUALITY toRecord(const CoordinateQualityC& quality) {
  const QMatrixC& q = quality.cofactors;
  // The cofactors are the upper triangle, row by row: q11, q12, q13, then q22, q23, then q33.
  // toQuality() hands them back in this sequence, so a change here has to be made there too.
  return {quality.flags, quality.standardDeviation, {q.q11, q.q12, q.q13, q.q22, q.q23, q.q33}};
}

CoordinateQualityC toQuality(const KV7_QUALITY& record) {
  const float* const q = record.cofactors;
  return {record.scale, {q[0], q[1], q[2], q[3], q[4], q[5]}, record.flags};
}

KV7_DISPLAYATTRIBUTES toRecord(const DisplayAttributesC& attributes) {
  KV7_DISPLAYATTRIBUTES record;
  record.first = attributes.colour;
  std::ranges::copy(attributes.values, record.middle);
  record.last = attributes.last;
  return record;
}

DisplayAttributesC toAttributes(const KV7_DISPLAYATTRIBUTES& record) {
  DisplayAttributesC attributes;
  attributes.colour = record.first;
  std::ranges::copy(record.middle, attributes.values);
  attributes.last = record.last;
  return attributes;
}

void putRectangle(KV7_RECTANGLE& record, const RectangleC& rectangle) {
  putSystem(record, rectangle.system);
  putPoint(record.first, rectangle.minimum);
  putPoint(record.second, rectangle.maximum);
}

RectangleC getRectangle(const KV7_RECTANGLE& record) {
  return {getSystem(record), getPoint(record.first), getPoint(record.second)};
}

void putPart(std::uint16_t& size, void*& part, const OutStreamC& stream) {
  // The size is kept in 16 bits; 65,536 would be stored as 0 and the part would look empty.
  if (stream.position() > longestPart) {
    raise(ERR_Result_Full);
  }
  // Size and pointer stay as they are for an empty stream, and a pointer already there is
  // overwritten below without being freed. So both have to be empty on entry.
  if (stream.position() == 0) {
    return;
  }
  part = std::malloc(stream.position());
  if (!part) {
    throw std::bad_alloc();
  }
  std::memcpy(part, stream.buffer(), stream.position());
  size = static_cast<std::uint16_t>(stream.position());
}

void putResult(std::uint16_t& size, void*& part, const GenericResultC* result) {
  if (result) {
    OutStreamC stream;
    result->serialize(stream);
    putPart(size, part, stream);
  }
}

void putValue(std::uint16_t& size, void*& part, const VariantC& value) {
  if (value.getValueType() != VariantC::VT_Undefined) {
    OutStreamC stream;
    value.serialize(stream);
    putPart(size, part, stream);
  }
}

std::unique_ptr<GenericResultC> getResult(const d_ObjectC::ObjectIdC& id, std::uint16_t size,
                                          const void* part) {
  if (size == 0 || !part) {
    return nullptr;
  }
  // One that was given more room can still be changed.
  auto result = std::make_unique<GenericResultC>(
      nullptr, std::max<std::uint32_t>(GenericResultC::defaultCapacity, size));
  result->setDatabase(id.getDatabase());
  InStreamC stream(static_cast<const char*>(part), size);
  result->deserialize(stream);
  return result;
}

VariantC getValue(const d_ObjectC::ObjectIdC& id, std::uint16_t size, const void* part) {
  VariantC value;
  if (size != 0 && part) {
    InStreamC stream(static_cast<const char*>(part), size);
    value.deserialize(stream);
    // Whether it is a reference is known after reading, so the database comes last here, while
    // getResult() sets it before.
    if (value.isReference()) {
      value.setDatabase(id.getDatabase());
    }
  }
  return value;
}

std::string flagLetters(std::uint32_t bits, const char* letters) {
  std::string text;
  // The letters decide how many bits are looked at; higher ones are ignored. Bits 5 with "abc"
  // give "a.c".
  for (; *letters; ++letters, bits >>= 1) {
    text += (bits & 1) != 0 ? *letters : '.';
  }
  return text;
}

std::string format(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  std::va_list again;
  // The first vsnprintf() uses up its argument list while it measures, so the second needs a copy
  // of its own.
  va_copy(again, arguments);
  const int length = std::vsnprintf(nullptr, 0, format, arguments);
  va_end(arguments);
  std::string text(length > 0 ? static_cast<std::size_t>(length) : 0, '\0');
  // The extra byte is for the terminator, which lands on the string's own. A negative length from
  // the first call leaves an empty text.
  std::vsnprintf(text.data(), text.size() + 1, format, again);
  va_end(again);
  return text;
}

}  // namespace ODM
