// No class loses a field on the way from a record to an object and back.
#include <gtest/gtest.h>

#include <cstring>
#include <map>

#include "storage_binding/stored_class.h"

using namespace ODM;
using surveyjob::storage::RecordBuffer;
using surveyjob::storage::RecordClass;
using surveyjob::storage::recordClass;

namespace {

std::size_t widthOf(const IDX_FIELD& field) {
  switch (field.type) {
    case 'C':
    case 'N':
      return 1;
    case 'H':
    case 'U':
      return 2;
    case 'D':
      return 8;
    case 'F':
    case 'I':
    case 'L':
    case 'P':
      return 4;
    default:
      return 0;  // texts are looked at apart, parts have tests of their own
  }
}

/// Calls with each field that stands in the structure: its place and its width, 0 for a text.
template <class Visit>
void forEachField(const RecordClass& row, Visit visit) {
  for (const IDX_FIELD& field : row.fields) {
    const bool isText = field.type == 'S';
    if ((widthOf(field) != 0 || isText) && field.offset >= row.structureOffset &&
        field.offset < row.structureOffset + row.structureSize) {
      visit(field.offset - row.structureOffset, widthOf(field));
    }
  }
}

}  // namespace

TEST(ConversionsTest, KeepEveryField) {
  // Fields of records that no object has, or that only take some values.
  const std::map<KV7_RECTYPE, std::map<std::size_t, std::uint8_t>> fixed = {
      {KV7_RECTYPE::AttributeDescriptor, {{offsetof(KV7_ATTRIB_DESCRIPTOR, Flags), 4}}},
      {KV7_RECTYPE::Vector,
       {{offsetof(KV7_VECTOR, hasHorizontalDistance), 1}, {offsetof(KV7_VECTOR, bearingFlag), 1}}},
      {KV7_RECTYPE::ZntMeasurement,
       {{offsetof(KV7_ZNT_MEASUREMENT, spareNumber), 0},
        {offsetof(KV7_ZNT_MEASUREMENT, spareValue), 0}}},
      {KV7_RECTYPE::GeoidModel, {{offsetof(KV7_GEOIDMODEL, kind), 2}}},
      {KV7_RECTYPE::ControlPointPair,
       {{offsetof(KV7_TRF_CONTROL, source.undulation), 0},
        {offsetof(KV7_TRF_CONTROL, source.undulationDatum), 0},
        {offsetof(KV7_TRF_CONTROL, dest.undulation), 0},
        {offsetof(KV7_TRF_CONTROL, dest.undulationDatum), 0}}},
  };
  for (DomainClassIDEnumT id = 1; id <= numberOfClasses; ++id) {
    const StoredClassT* const stored = storedClass(id);
    if (!stored || stored->makeMapper || id == ClassTraits<FeatureC>::id) {
      continue;
    }
    SCOPED_TRACE(stored->name);
    const RecordClass& row = *recordClass(stored->record.type);
    RecordC record(stored->record), back(stored->record);
    auto* const bytes = static_cast<std::byte*>(record.data());
    std::uint8_t value = 0;
    forEachField(row, [&](std::size_t offset, std::size_t width) {
      ++value;
      if (const auto own = fixed.find(row.id); own != fixed.end() && own->second.count(offset)) {
        bytes[offset] = std::byte{own->second.at(offset)};
      } else if (width == 8) {
        const double number = value + 0.5;
        std::memcpy(bytes + offset, &number, 8);
      } else {
        bytes[offset] = std::byte{width == 0 ? static_cast<std::uint8_t>('a' + value % 26) : value};
      }
    });
    const auto object = stored->read(record.data(), {{}, id, 7});
    stored->write(*object, back.data());
    const auto* const written = static_cast<const std::byte*>(back.data());
    forEachField(row, [&](std::size_t offset, std::size_t width) {
      EXPECT_EQ(std::memcmp(bytes + offset, written + offset, width == 0 ? 2 : width), 0)
          << "at " << offset;
    });
  }
}
