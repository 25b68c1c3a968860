// One record of every class as it stands in its file, byte by byte:
//
//   u16 signature of the template, u16 checksum, record-type code, fields, 0xFFFF
//   a field: u16 number, for variable-length parts u16 length, value
#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>

#include "record_engine/record_file.h"
#include "storage_library/schema/record_class.h"
#include "support/process.h"

namespace surveyjob::storage {
namespace {

using enum KV7_RECTYPE;
using EngineStatus = engine::Status;

// Two hex digits make one byte, the first digit being the high one: "48d2" becomes 0x48, 0xD2. The
// literals of a long image are joined by the language before they arrive here, so a line may break
// in the middle of a field. Digits have to come in pairs, as a single last digit would be taken
// for a byte of its own.
std::string bytesOf(std::string_view hex) {
  std::string bytes;
  for (std::size_t i = 0; i < hex.size(); i += 2) {
    bytes += static_cast<char>(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
  }
  return bytes;
}

/// A new record file with one record.
class OneRecordFile {
public:
  // The file number picks the keys, while the path is the same for every object. A second object
  // may therefore be made only once holds() has closed the file of the first: the constructor
  // removes whatever lies at the path and creates it anew. Failures are reported by EXPECT because
  // ASSERT returns from its function, which a constructor does not permit.
  OneRecordFile(int file, int typeCode, IDX_TEMPLATE fields, const void* record) {
    std::remove(path_.c_str());
    EXPECT_EQ(IDX_Create(file_, path_, 'E', 2, keysOfFile(file)), EngineStatus::ok);
    // IDX_Insert has no argument for the type code, so the code has to be in the file handle
    // before the insert. It is the fifth byte of an image, 0x2e for a CodeInstance.
    file_.recordType = static_cast<std::uint8_t>(typeCode);
    EXPECT_EQ(IDX_Insert(file_, fields, record), EngineStatus::ok);
  }
  ~OneRecordFile() { std::remove(path_.c_str()); }

  // Must come before holds(), which closes the file. Variable-length parts need their buffers in
  // the record beforehand, see giveRoom().
  void read(IDX_TEMPLATE fields, void* record) {
    EXPECT_EQ(IDX_Read(file_, fields, record), EngineStatus::ok);
  }

  // Closes the file first, so that what was inserted can be read back as plain bytes through a
  // stream. The image is searched for anywhere in the content, which keeps the test independent of
  // where the engine places the record among its own pages and headers.
  bool holds(std::string_view image) {
    EXPECT_EQ(IDX_Close(file_), EngineStatus::ok);
    std::ifstream stream(path_, std::ios::binary);
    const std::string content(std::istreambuf_iterator<char>(stream), {});
    const std::string expected = bytesOf(image);
    for (std::size_t at = 0; at < expected.size(); at += pieceLength) {
      // The pieces are looked up one by one since they need not lie next to each other in the
      // file. The 254 bytes of the ControlPointPair image, for example, are searched as 243 and
      // then 11 bytes.
      if (content.find(expected.substr(at, pieceLength)) == std::string::npos) {
        return false;
      }
    }
    return true;
  }

private:
  static constexpr std::size_t pieceLength = 243;  // a longer record is stored in pieces

  std::string path_ = test::testDirectory() + "ONE.X00";
  IDX_FILE file_;
};

// Given with size 2, so the terminating zero stays out and the images show 0200 6162: the length,
// then "ab".
char part[] = "ab";
char geometryStream[] = "xyz";

// Turns a caller's structure into the record form on construction and keeps it with the bytes
// expected for it.
struct Case {
  template <class Structure>
  Case(KV7_RECTYPE id, const Structure& structure, std::string_view image)
      : row(*recordClass(id)), image(image) {
    // Guards the table of classes against the public header: take() gets an untyped pointer and
    // has to rely on the size in the row.
    EXPECT_EQ(row.structureSize, sizeof structure);
    row.take(&structure, record);
    // The geometry stream is a part of the record that KV7_FEATUREDATA does not carry, so it is
    // put in by hand after take(). It appears at the end of the Feature image as 0300 78797a.
    if (id == Feature) {
      record.as<FeatureRecord>().geometry = {3, geometryStream};
    }
  }

  const RecordClass& row;
  RecordBuffer record;
  std::string_view image;
};

/// Room for the parts that are read: each 3 bytes.
void giveRoom(const RecordClass& row, RecordBuffer& record, char (&room)[4][3]) {
  // Counts the parts met so far, not the fields. With four rows in the room, a class may have up
  // to four parts; Feature and Application use two.
  int next = 0;
  for (const IDX_FIELD& field : row.fields) {
    if (RecordClass::isPart(field)) {
      const std::uint16_t size = 3;
      void* data = room[next++];
      // A part consists of two places in the record, a 16-bit length and a pointer. Before a read
      // the length states the capacity of the buffer. Three bytes are enough for "ab" and exactly
      // enough for "xyz"; a longer test part needs a larger room. Both places are written with
      // memcpy because the record is addressed as raw bytes by offset.
      std::memcpy(record.bytes + field.lengthOffset, &size, sizeof size);
      std::memcpy(record.bytes + field.offset, &data, sizeof data);
    }
  }
}

// Every field has a value of its own.
TEST(StoredImage, EveryClass) {
  // The numbers keep rising from member to member, so two fields that were exchanged or read from
  // the wrong place would change the image.
  const KV7_QUALITY quality{120, 124, {128, 132, 136, 140, 144, 148}};
  KV7_COORD coord{0,  4,  8,  12, 16, "LIN", 24, 28, 35, 30, 32,  34,  35,      36, 2, 41,
                  42, 44, 48, 56, 64, 72,    80, 84, 88, 96, 104, 112, quality, 0,  2, part};
  // A literal of four letters would not fit, as its terminating zero needs a place too. Hence
  // three come from "LIN" and the last is set here; the image shows 4c494e4b without a zero behind
  // it.
  coord.mdbLink[3] = 'K';  // all four are used
  // The values of the two control points go on from each other, from "t16" up to 132 and from
  // "t136" up to 252, so that a field taken from the wrong point shows.
  const KV7_QUALITY sourceQuality{104, 108, {112, 116, 120, 124, 128, 132}};
  const KV7_QUALITY destQuality{224, 228, {232, 236, 240, 244, 248, 252}};
  const KV7_CONTROLPOINT source{"t16", 65, 66, 67, 68, 72, 80, 88, 96, 100, sourceQuality};
  const KV7_CONTROLPOINT dest{"t136", 185, 186, 187, 188, 192, 200, 208, 216, 220, destQuality};
  // Numbers are stored with the low byte first. In CodeInstance the value 8 of field 2 reads 0200
  // 08000000, and the double 16 of field 4 reads 0400 0000000000003040. Its field 5 is a number
  // with no value behind it. The leading 0 of the structure, the record's own number, has no field
  // in the image. Fixed texts keep their terminating zero: "t117" is 7431313700.
  Case cases[] = {
      {Session, KV7_SESSIONINFO{0, 8, 16, "t20", "t117", "t214"},
       "781b02fe14000074313137000100743230000200743231340003000000000000002040040000008041ffff"},
      {Feature,
       KV7_FEATUREDATA{
           0, "t4", 56, 60, 64, 72, 80, 81, {84, {88, 90, 92, 94, 96, 98}, 100}, 104, 2, part},
       "48e2da1132000074340001003800000002003c00000003000000000000005040040000000000000052400500"
       "060050070051080054000000090058000a005a000b005c000c005e000d0060000e0062000f00640000001000"
       "6800000011001200020061621300030078797affff"},
      {FeatureRelation, KV7_FEATURERELATION{0, 4, 8, 12, 16, 2, part},
       "48ee9a0e3300000400000001000800000002000c0000000300040010000000050002006162ffff"},
      {FeatureResult, KV7_FEATURE_RESULTS{0, 4, 8, 12, 16, 24, "t32", 2, part},
       "289d9aad3400000400000001000800000002000c000000030010000400743332000500060000000000000038"
       "400700080002006162ffff"},
      {CodeGroup, KV7_CODEGROUP{0, "t4", 101}, "48d2422703000033743400010065ffff"},
      {CodeDescriptor,
       KV7_CODE_DESCRIPTOR{
           0, 4, 8, 16, 24, 3, 34, "t36", "t85", {184, {188, 190, 192, 194, 196, 198}, 200}},
       "48bf1a9604010004000000020008000000030000000000000030400400000000000000384005007438350007"
       "00347433360a3433000800b80000000900bc000a00be000b00c0000c00c2000d00c4000e00c6000f00c80000"
       "0010002200ffff"},
      {AttributeDescriptor, KV7_ATTRIB_DESCRIPTOR{0, 4, "t8", 106, 2, part},
       "489c9ad40500000400000001003574380002006a00030002006162ffff"},
      {TransformationSet,
       KV7_TRFSET{0, "t4", 104, 112, 113, 114, 116, 120, 124, 128, 132, 136, 140, 144},
       "48d8da2e1000007400000001007800000002007c00000003008c00000004000000000000005a400500720600"
       "7007007108007434000900800000000a00900000000b00840000000c000100000d0088ffff"},
      {Transformation,
       KV7_TRANSFORM{
           0, 8, 6, 17, "t18", {{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17}}},
       "0847022311000000000000000020400100060200743138000300790001000000000000004000000000000008"
       "400000000000001040000000000000144000000000000018400000000000001c400000000000002040000000"
       "00000022400000000000002440000000000000264000000000000028400000000000002a400000000000002c"
       "400000000000002e401000000011000000040011ffff"},
      {MapProjection, KV7_MAPPRJ{0, 8, 12, 17, "t18", {{1, 2, 3, 4, 5, 6, 7, 8, 9, 10}}},
       "08470223120000000000000000204001000c02007431380003005000000000000000f03f0000000000000040"
       "0000000000000840000000000000104000000000000014400000000000001840000000000000224000000000"
       "00001c4000000000000020400000000000002440040011ffff"},
      {Ellipsoid, KV7_REFELLIPS{0, 8, 16, "t17", 120, 128},
       "088ffaa01300000000000000005e400100743137000200000000000000604003000000000000002040040010"
       "ffff"},
      {Point, KV7_PNTCOORD{{0, "t4", 58}, coord},
       "48bd9a8d00000074340a33350a320001003a0002000400000004000800000005000c0006002c000700000000"
       "000000484008001800000009001c0a00230b00200c00240d00220e00020f002910002a11000000000000004c"
       "40120000000000000050401300000000000000524014000000a04215005416007817000000f8421800000000"
       "431900000004431a00000008431b0000000c431c00000010431d00000014431e001e1f002320001000000021"
       "004c494e4b002200582300000000000000584024000000000000005a4025000000000000005c402700280002"
       "006162ffff"},
      {GeoidModel, KV7_GEOIDMODEL{0, 8, 16, 17, 18, "t19", "t116"},
       "487e1a831900001001001102001203007431390004007431313600050000000000000020400600010000ffff"},
      {FreeCode, KV7_FREECODE{0, 4, 8},
       "5491aa041a0000040000000100000000000000204002000100000300ffff"},
      {ControlPointPair, KV7_TRF_CONTROL{0, 4, 8, source, dest, 256, 264, 272},
       "4810d2181e000034000100080200743136000300410400420500430600440700000000000000524008000000"
       "000000005440090000000000000056400a000000c0420b00640c0074313336000d00b90e00ba0f00bb1000bc"
       "110000000000000068401200000000000000694013000000000000006a401400000058431500dc1600000000"
       "0000007040170000000000008070401800000000000000714019000100001a00681b000000d8421c000000e0"
       "421d000000e8421e000000f0421f000000f8422000000000432100000004432200e023000000644324000000"
       "6843250000006c43260000007043270000007443280000007843290000007c43ffff"},
      {LocalGridModel, KV7_LOCG{0, 8, "t16", "t113", "t354", 83},
       "489d9a96240000743136000100743131330002000000000000002040030053040074333534000500010000ff"
       "ff"},
      {PointResult, KV7_PNT_RESULTS{0, 4, 8, 12, 16, 24, "t32", 2, part},
       "48da9aad2800000400000001000800000002000c000000030010000400743332000500060000000000000038"
       "400700080002006162ffff"},
      {Application,
       KV7_APPLICATION{0, 4, 8, "t12", 112, 116, 120, 124, 128, 136, 144, 2, part, 2, part},
       "48cc9afc0000007431320001007000000002007403007800000004007c000000050080000000060000000000"
       "00006140070000000000000062400800040000000900080000000a00020061620b0002006162ffff"},
      {Vector,
       KV7_VECTOR{0, "t4", 53, 56, 64, 68, 72, 80, 88, 96, 104, 112, 116, 120, 128, 132, 136, 144},
       "68101a6827000074340001003502000000000000004c40030040000000040044050048000000060050070000"
       "0000000000564008006009000000000000005a400a00700b000000e8420c000000000000005e400d00000000"
       "430e00000004430f000000084310000000000000006240ffff"},
      {ZntCorrection, KV7_ZNT_CORRECTION{0, 4, 8, 16, 24, 32, 40, 48, 56, 64, 72, 80, 84, 88, 92},
       "48108a4e29000004000100000000000000204002000000000000003040030000000000000038400400000000"
       "0000004040050000000000000044400600000000000000484007000000000000004c40080000000000000050"
       "40090000000000000052400a000000a0420b000000a8420c000000b0420d000000b842ffff"},
      {InstrumentInfo,
       KV7_INSTRUMENT_INFO{0, 4, 8, "t9", "t58", "t75", "t92", 112, "t116", 136, 140, 144, 148},
       "48bafa6f2a000004000000010008743900020074390003007435380004007437350005007439320006007000"
       "00000700743131360008000000084309008c0000000a00900000000b0094000000ffff"},
      {InstrumentSetup,
       KV7_INSTRUMENT_SETUP{0, 4, 8, 12, 16, 20, 21, 24, 32, 40, 48, 56, 64, 72, 80, 88, 92, 96,
                            100},
       "48f81a3d2b000004000000010008000000020015030000000000000038400400000000000000404005000000"
       "0000000044400600300700000000000000544008000000b04209005c0a000000c0420b000000c8420c000c00"
       "00000d00100000000e00140f000000000000004c4010000000000000005240110040ffff"},
      {ZntCalibration, KV7_ZNT_CALIBRATION{0, 4, 8, 16, 24, 32, 40, 48, 56, 64},
       "48eefa862c000004000000010000000000000020400200000000000000304003000000000000003840040000"
       "00000000004040050000000000000044400600000000000000484007000000000000004c4008000000000000"
       "005040ffff"},
      {ZntMeasurement,
       KV7_ZNT_MEASUREMENT{0,   4,   8,   12,  16,     20,  24,  32,  40,  48,  56,  64,  72,
                           80,  88,  96,  104, 108,    112, 120, 128, 136, 144, 152, 160, 168,
                           172, 176, 180, 184, "t185", 234, 235, 236, 237, 238, 240, 2,   part},
       "480c9ae40000000400000001000800000002000c000000030010000000040014000000050018000000060000"
       "00000000004040070008000000000000004440090000000000000048400a0000000000000050400b00480c00"
       "0000d0420d006c0e000000e0420f000000000000005e40100000000000000060401100000000000000614012"
       "009013000000000000006340140000000000000064401500000030431600000034431700b818007431383500"
       "1900ea1a00eb1b00ec1c00ed1d0000000000000054401e0000000000000058401f00582000382100ee002200"
       "00007043230000002843240000002c43250002006162ffff"},
      {CodeInstance, KV7_CODE_INSTANCE{0, 4, 5, 8, 12, 16},
       "b4194a142e00000401000502000800000003000c000000040000000000000030400500ffff"},
      {AttributeInstance, KV7_ATTRIB_INSTANCE{0, 4, 8, 2, part},
       "48cc9acb2f000004000000010008000000020002006162ffff"},
      {RoadStationing, KV7_ROAD_STATIONING{0, 4, 8, 12, 16, 20, 24},
       "4882fa743000000400000001000800000002000c0000000300100004001400000005000600070018000000ff"
       "ff"},
      {RoadStationEquation, KV7_ROAD_STATION_EQUATION{0, 4, 8, 12, 16},
       "e866fa46310000040000000100080002000c000000030010000000ffff"},
      {GpsReferenceStation,
       KV7_GPS_REFERENCESTATION{0, 4, 8, 10, 12, 14, 15, 16, 24, 32, 40, 48, 52, 56, "t60", 151,
                                152},
       "48000a973500000400000001000a02000c0003000e04000f0500100600000050420700000000000000384008"
       "000000000000004040090000000000000044400a00300b00743630000c00970d00980e0008000f0000006042"
       "ffff"},
      {Attachment, KV7_ATTACHMENT{0, "t4", "t245", 38, 2, part},
       "483d9a3c1d000074323435000100260200743400030002006162ffff"},
      {RoadSuperelevation, KV7_ROAD_SUPERELEVATION{0, 4, 8, 16, 24, 32},
       "48eefa5536000004000000010000000000000020400200030000000000000030400400000000000000384005"
       "000000000000004040ffff"},
      {RoadPathStation, KV7_ROAD_PATHSTATION{0, 4, 8, 16, 24},
       "486e7a453700000400000001000800000002000300000000000000304004000000000000003840ffff"},
  };
  for (Case& stored : cases) {
    const RecordClass& row = stored.row;
    // Names the class in the message of a failure, since all of them run through the same lines.
    SCOPED_TRACE(static_cast<int>(row.id));
    // complete() has to run between take() and the insert. ASSERT ends the test here, as storing a
    // record that could not be completed would only produce follow-up failures.
    ASSERT_EQ(row.complete(stored.record), Status::ok);
    OneRecordFile file(row.file, row.typeCode, row.fields, stored.record.bytes);

    RecordBuffer record;
    char room[4][3] = {};
    giveRoom(row, record, room);
    // Read first, compare afterwards: holds() closes the file.
    file.read(row.fields, record.bytes);
    EXPECT_TRUE(file.holds(stored.image));

    // What the caller gets is stored like what he gave.
    ASSERT_EQ(row.resolve(record), Status::ok);
    // The way back and forth is read, resolve, give, take, complete and insert. If one of these
    // steps loses or alters a field, the second image differs from the first.
    RecordBuffer structure;
    row.give(record, structure.bytes);
    RecordBuffer again;
    // The caller's structure has no place for the geometry, so it would be lost on the way through
    // give() and take(). Starting from the record that was read keeps it; its pointer leads into
    // room, which must live until the second insert.
    if (row.id == Feature) {
      again = record;
    }
    row.take(structure.bytes, again);
    ASSERT_EQ(row.complete(again), Status::ok);
    // Uses the same path as the object above, whose file holds() has closed by now. When that
    // object goes at the end of the pass, it finds nothing left to remove, which does no harm.
    EXPECT_TRUE(OneRecordFile(row.file, row.typeCode, row.fields, again.bytes).holds(stored.image));
  }
}

// Fields 0 to 2 of the empty record vanish from the image. Field 3 stays as four zero bytes, field
// 4 as eight, and field 5 as its bare number 0500.
TEST(StoredImage, EmptyFieldsAreLeftOutUnlessTheyFeedAKey) {
  const RecordClass& row = *recordClass(CodeInstance);
  const RecordBuffer record;
  EXPECT_TRUE(OneRecordFile(row.file, row.typeCode, row.fields, record.bytes)
                  .holds("b4194a002e030000000000040000000000000000000500ffff"));
}

// These records do not come from a caller's structure, so they go to the file without take() and
// complete().
TEST(StoredImage, ListsOfTheLibrary) {
  KeyReservationRecord reservation;
  reservation.recordClass = 48;
  reservation.format = 4;
  // The type code is 0 here, and the fifth byte of the image is 00. Record class 48 follows as
  // 30000000, format 4 as a single byte.
  EXPECT_TRUE(OneRecordFile(keyReservationFile, 0, keyReservationFields, &reservation)
                  .holds("48983a6000000030000000010004ffff"));
  const DirectoryRecord directory{"/JOBS/"};
  // Directories and project names share one file and are told apart by the type code, 0x22 here
  // and 0x23 below.
  EXPECT_TRUE(OneRecordFile(nameListFile, directory.typeCode, directoryFields, &directory)
                  .holds("86064a0d2200002f4a4f42532f00ffff"));
  // The 10000 is 0x2710 and appears as 1027 in field 2; the numbers of this record take two bytes.
  const ProjectNameRecord project{"PRJ0001", 1, 10000, 1};
  EXPECT_TRUE(OneRecordFile(nameListFile, project.typeCode, projectNameFields, &project)
                  .holds("788e4a7c23000050524a3030303100010001000200102703000100ffff"));
}

}  // namespace
}  // namespace surveyjob::storage
