// No class loses a field on the way from a record to an object and back, nor through a commit.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <string>
#include <vector>

#include "object_layer/catalogue/transformation.h"
#include "object_layer/core/variant.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/technical_point.h"
#include "storage_binding/conversions.h"
#include "storage_binding/database_fixture.h"
#include "storage_binding/storage.h"
#include "storage_binding/stored_class.h"

using namespace ODM;
using namespace surveyjob::test;
using surveyjob::storage::Link;
using surveyjob::storage::linksFrom;
using surveyjob::storage::Need;
using surveyjob::storage::RecordBuffer;
using surveyjob::storage::RecordClass;
using surveyjob::storage::recordClass;

namespace {

// The bytes a field takes by its type letter. A width of 0 makes forEachField pass over the field.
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

/// Calls with each field of the structure: its place and its width, and with each text, whose room
/// comes last.
template <class Visit>
void forEachField(const RecordClass& row, Visit visit) {
  for (const IDX_FIELD& field : row.fields) {
    // Offsets of fields count from the start of the whole record, those given to visit from the
    // start of the structure. With a structure of 40 bytes at 8, a field at 12 is visited as 4,
    // and one at 50 is left out. Texts have offsets within the structure already.
    if (widthOf(field) != 0 && field.offset >= row.structureOffset &&
        field.offset < row.structureOffset + row.structureSize) {
      visit(field.offset - row.structureOffset, widthOf(field), std::size_t{0});
    }
  }
  for (const surveyjob::storage::TextLimit& text : row.texts) {
    visit(text.offset, std::size_t{0}, text.size);
  }
}

/// Calls with the size and the place of each variable-length part.
template <class Visit>
void forEachPart(const RecordClass& row, RecordC& record, Visit visit) {
  auto* const bytes = static_cast<std::byte*>(record.data());
  for (const IDX_FIELD& field : row.fields) {
    if (row.isPart(field) && row.carries(field)) {
      // Size and pointer are handed over by reference, so that fillParts can set them in the
      // record itself.
      visit(*reinterpret_cast<std::uint16_t*>(bytes + field.lengthOffset - row.structureOffset),
            *reinterpret_cast<void**>(bytes + field.offset - row.structureOffset));
    }
  }
}

// Fields of records that no object has, or that only take some values.
const std::map<KV7_RECTYPE, std::map<std::size_t, std::uint8_t>> fixed = {
    {KV7_RECTYPE::AttributeDescriptor, {{offsetof(KV7_ATTRIB_DESCRIPTOR, Flags), 4}}},
    {KV7_RECTYPE::CodeInstance, {{offsetof(KV7_CODE_INSTANCE, CInstOType), 2}}},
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
    {KV7_RECTYPE::Feature,
     {{offsetof(KV7_FEATUREDATA, geometryType), 0}, {offsetof(KV7_FEATUREDATA, status), 2}}},
};

/// A value of its own in each field, the longest text in each text.
void fill(RecordC& record, const RecordClass& row) {
  // The value goes up with each field, also with those that have a fixed one, so two neighbours
  // that were swapped on the way do not look alike.
  auto* const bytes = static_cast<char*>(record.data());
  std::uint8_t value = 0;
  forEachField(row, [&](std::size_t offset, std::size_t width, std::size_t room) {
    ++value;
    if (const auto own = fixed.find(row.id); own != fixed.end() && own->second.count(offset)) {
      bytes[offset] = static_cast<char>(own->second.at(offset));
    } else if (width == 8) {
      const double number = value + 0.5;
      std::memcpy(bytes + offset, &number, 8);
    } else if (width != 0) {
      // Only the first byte is set, even where the field has two or four.
      bytes[offset] = static_cast<char>(value);
    } else {
      // Each letter takes three bytes of UTF-8, and at least one byte is left for the final zero.
      // A room of 16 has letters at 0, 3, 6, 9 and 12, which makes 15 bytes; a room of 15 takes
      // only four letters.
      for (const std::size_t end = offset + room - 3; offset < end; offset += 3) {
        // The last byte lies between 0x80 and 0xBF, as it must in UTF-8, and follows the value, so
        // that texts differ from one another.
        const char letter[] = {'\xE2', '\x82', static_cast<char>(0x80 + value % 64)};
        std::memcpy(bytes + offset, letter, 3);
      }
    }
  });
}

/// A result in each variable-length part.
void fillParts(RecordC& record, const RecordClass& row) {
  OutStreamC stream;
  const VariantC value(VariantC::VT_Long, 5, 0);
  // An attribute instance holds a bare value in its part; the other classes get the same value
  // wrapped in a GenericResultC.
  if (row.id == KV7_RECTYPE::AttributeInstance) {
    value.serialize(stream);
  } else {
    GenericResultC result("CodeAttributeDescriptorC", 1000);
    result.setVariantIntern("_d", value);
    result.serialize(stream);
  }
  forEachPart(row, record, [&](std::uint16_t& size, void*& part) { putPart(size, part, stream); });
}

// Texts are compared up to their final zero, so leftovers behind it do not count; other fields
// must agree in each byte. Parts are compared by their contents, since the two records point to
// different memory.
void expectSame(const RecordClass& row, RecordC& record, RecordC& other) {
  const auto* const one = static_cast<const char*>(record.data());
  const auto* const two = static_cast<const char*>(other.data());
  forEachField(row, [&](std::size_t offset, std::size_t width, std::size_t) {
    EXPECT_TRUE(width == 0 ? std::strcmp(one + offset, two + offset) == 0
                           : std::memcmp(one + offset, two + offset, width) == 0)
        << "at " << offset;
  });
  std::vector<std::string> parts[2];
  for (RecordC* each : {&record, &other}) {
    forEachPart(row, *each, [&](std::uint16_t size, void* part) {
      // The comparison picks list 0 for record and 1 for other. The size is passed along because a
      // part may have zero bytes inside.
      parts[each == &other].emplace_back(static_cast<const char*>(part), size);
    });
  }
  EXPECT_EQ(parts[0], parts[1]);
}

}  // namespace

TEST(ConversionsTest, KeepEveryField) {
  for (DomainClassIDEnumT id = 1; id <= numberOfClasses; ++id) {
    const StoredClassT* const stored = storedClass(id);
    // Classes with a mapper of their own do not go through read and write alone, so they are
    // passed over.
    if (!stored || stored->makeMapper) {
      continue;
    }
    SCOPED_TRACE(stored->name);
    const RecordClass& row = *recordClass(stored->record.type);
    // The second record starts fresh and not as a copy, so a field that read or write forgets
    // shows up as a difference.
    RecordC record(stored->record), back(stored->record);
    fill(record, row);
    stored->write(*stored->read(record.data(), {{}, id, 7}), back.data());
    expectSame(row, record, back);
  }
}

namespace {

class StoredClassesTest : public DatabaseTest {
protected:
  StoredClassesTest() {
    inTransaction([&] {
      auto* point = createObject<AbstractPointC>(&job->database, L"P");
      auto* position = createObject<TechnicalPointC>(&job->database);
      position->setAbstractPoint(d_RefC<AbstractPointC>(point));
      d_TransactionC::current()->checkpoint();
      // This position is stored outside the loop of the test, so that records that must name a
      // coordinate find one from the start.
      numbers[KV7_RECTYPE::Coordinate] = position->getObjectId().getUniqueId();
    });
  }

  /// The record names what has been stored so far; nothing where it need not.
  void setLinks(RecordC& record, const RecordClass& row, bool alsoOptional) {
    // Must come after fill: it reads the selector bytes that fill has set, and replaces the
    // made-up numbers in the links, which name no record.
    auto* const bytes = static_cast<std::byte*>(record.data());
    for (const Link& link : linksFrom(row.id)) {
      // A selector value of 0 stands for a link that counts in each record; otherwise the selector
      // byte of this record must have that value.
      const bool counts =
          link.selectorValue == 0 || bytes[link.selectorOffset] == std::byte{link.selectorValue};
      if (counts && link.to != KV7_RECTYPE{}) {
        // A type that has not been stored yet gives 0, as the map makes up a missing entry.
        const std::uint32_t number =
            alsoOptional || link.need != Need::optional ? numbers[link.to] : 0;
        std::memcpy(bytes + link.offset, &number, link.width);
      }
    }
  }

  std::unique_ptr<OpenJob> job = newJob();
  std::map<KV7_RECTYPE, std::uint32_t> numbers;
};

}  // namespace

// Through a commit and into a new transaction, changed, and gone with all that name it.
TEST_F(StoredClassesTest, KeepEveryField) {
  const DatabaseRegistryHandleC& database = job->database.getRegistryHandle();
  StorageI& storage = *job->connection.getStorage();
  const StorageI::WriteOrder& order = storage.getClassWriteOrder();
  std::vector<const StoredClassT*> classes;
  for (DomainClassIDEnumT id = 1; id <= numberOfClasses; ++id) {
    if (const StoredClassT* const stored = storedClass(id); stored && !stored->makeMapper) {
      classes.push_back(stored);
    }
  }
  // In the order in which the storage writes classes, records that others refer to come first, so
  // setLinks finds their numbers.
  std::ranges::sort(classes, {}, [&](const StoredClassT* stored) { return order.at(stored->id); });
  // The first round fills only the links that are needed and no parts, the second all links and
  // the parts.
  for (const bool isFull : {false, true}) {
    std::vector<d_Ref_AnyC> objects;
    for (const StoredClassT* stored : classes) {
      SCOPED_TRACE(stored->name);
      const RecordClass& row = *recordClass(stored->record.type);
      RecordC record(stored->record);
      fill(record, row);
      setLinks(record, row, isFull);
      if (isFull) {
        fillParts(record, row);
      }
      d_Ref_AnyC reference;
      ASSERT_NO_THROW(inTransaction([&] {
        // The object that read makes only serves as a pattern. Its clone is entered into the
        // database, and release gives up the ownership here, so that it is not deleted twice.
        const auto like = stored->read(record.data(), {database, stored->id, 1});
        std::unique_ptr<d_ObjectC> object(like->clone());
        enterObject(*object, job->database);
        reference = object.release();
      }));
      objects.emplace_back(reference);  // with its number
      // Taken after the commit, for the links of the classes that follow.
      numbers[row.id] = objects.back().getObjectId().getUniqueId();
      // The first pass finds what the insertion wrote and marks the object as modified; the second
      // finds what the update wrote in its place.
      for (int i = 0; i < 2; ++i) {
        RecordC found(stored->record);
        inTransaction([&] {
          d_ObjectC& object = *objects.back().resolve();
          stored->write(object, found.data());
          if (stored->writeParts) {
            stored->writeParts(object, found.data());
          }
          object.mark_modified();
        });
        expectSame(row, record, found);
      }
    }
    ASSERT_NO_THROW(inTransaction([&] {
      for (d_Ref_AnyC& object : objects) {
        object.delete_object();
      }
    }));
    // The objects behind these numbers are deleted, and the second round must not link to them.
    // The position from the constructor is still there.
    std::erase_if(numbers, [](auto& each) { return each.first != KV7_RECTYPE::Coordinate; });
    inTransaction([&] {
      for (const StoredClassT* stored : classes) {
        const std::unique_ptr<ExtentImplI> extent(
            storage.getClassMapper(stored->id)->createExtentImpl());
        EXPECT_TRUE(extent->isEmpty()) << stored->name;
      }
    });
  }
}

TEST_F(StoredClassesTest, MayReferToThemselves) {
  d_RefC<TransformationC> whole;
  inTransaction([&] {
    whole = createObject<TransformationC>(&job->database);
    whole->setName(L"Whole");
    Hybrid3dTrfParamC parts;
    // The reference is set in the transaction that creates the object, before any commit has
    // stored it. The second transaction then has to find the same object through its own
    // parameters.
    parts.setHeightTransformation(whole);
    whole->setTransformationParameters(&parts);
  });
  inTransaction([&] {
    const auto& parts =
        dynamic_cast<const Hybrid3dTrfParamC&>(*whole->getTransformationParameters());
    EXPECT_TRUE(parts.getHeightTransformation() == whole);
  });
}
