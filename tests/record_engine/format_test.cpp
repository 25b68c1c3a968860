// The bytes of record files, and what becomes of damaged ones.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <numeric>

#include "record_engine/bytes.h"
#include "record_engine/change_list.h"
#include "record_engine/header.h"
#include "record_engine/items.h"
#include "support/disk.h"
#include "support/process.h"

namespace surveyjob::engine {
namespace {

using test::Bytes;
using test::getFile;
using test::putFile;
using test::testDirectory;

// Every caller gets the same name, so a call removes the file that an earlier call led to. The
// result is dropped because there may be nothing to remove.
std::string freshPath() {
  const std::string path = testDirectory() + "format";
  (void)platform::removeFile(path);
  return path;
}

// Builds the expected bytes of a file piece by piece.
struct Expected {
  // The header takes the first 1024 bytes, so page n begins at 1024 * (n + 1), and a file of 10
  // pages has 11,264 bytes.
  Bytes bytes;

  explicit Expected(std::size_t pages) : bytes(1024 * (pages + 1)) {}
  // The type of the value decides how many bytes are written: '\2' fills one, a plain 1 fills
  // four. Callers therefore cast wherever a field is narrower than an int. Copying bytes also
  // allows offsets that are not aligned, such as the value of an entry.
  template <class Number>
  void put(std::size_t offset, Number value) {
    std::memcpy(&bytes[offset], &value, sizeof value);
  }
  // Writes no zero behind the text; where the file has one, it must be part of the view.
  void text(std::size_t offset, std::string_view text) { text.copy(&bytes[offset], text.size()); }
  // What a new file has in common with later ones. Tests that expect something else, such as
  // another value at offset 8 or 28, put it after this call, or it would be overwritten again.
  void header(std::uint32_t updates, std::uint32_t fresh, std::uint32_t pages, std::uint32_t serial,
              std::uint32_t records) {
    put(0, updates);
    // Each letter takes four bytes, and the numbers put below lie in the gaps between them.
    const std::pair<int, char> letters[] = {{4, 'V'},  {16, 'A'}, {20, 'L'}, {24, 'I'},
                                            {32, 'D'}, {40, 'A'}, {48, 'T'}, {56, '1'}};
    for (const auto& [offset, letter] : letters) {
      put(static_cast<std::size_t>(offset), std::uint32_t{static_cast<std::uint8_t>(letter)});
    }
    put(8, 1);
    put(28, 1);
    put(36, fresh);
    put(44, serial);
    put(52, pages);
    // Offset 60 names the first free page, and -1 says that there is none.
    put(60, -1);
    put(68, records);
    put(355, '\2');
    put(488, -1);
    put(492, -1);
  }
  // Answers where the entries begin.
  std::size_t page(std::size_t number, std::uint32_t leftmost, int next, int previous, int level,
                   int count, int free) {
    // The head of a page has 18 bytes, which leaves 1,006 of the 1,024 for entries. That is the
    // free space expected of an empty page.
    const std::size_t at = 1024 * (number + 1);
    put(at, leftmost);
    put(at + 4, next);
    put(at + 8, previous);
    put(at + 12, static_cast<std::uint16_t>(level));
    put(at + 14, static_cast<std::int16_t>(count));
    put(at + 16, static_cast<std::int16_t>(free));
    return at + 18;
  }
  // The first byte counts what follows it: index, piece and value make six, then comes the rest.
  // With "one" and its zero that is 10, and the entry takes 11 bytes in all. Moves `at` behind the
  // entry, so that calls in a row lay entries side by side.
  void entry(std::size_t& at, int index, int piece, std::uint32_t value, std::string_view rest) {
    put(at, static_cast<std::uint8_t>(6 + rest.size()));
    put(at + 1, static_cast<std::uint8_t>(index));
    put(at + 2, static_cast<std::uint8_t>(piece));
    put(at + 3, value);
    text(at + 7, rest);
    at += 7 + rest.size();
  }
};

// The sizes are compared first, and a difference there ends only this function, not the calling
// test. Otherwise the first differing byte is reported; the message is built only on failure, when
// both iterators point at a byte.
void expectSame(const Bytes& found, const Expected& expected) {
  ASSERT_EQ(found.size(), expected.bytes.size());
  const auto [a, b] = std::ranges::mismatch(found, expected.bytes);
  EXPECT_TRUE(a == found.end()) << "at " << a - found.begin() << ": " << int{*a} << " for "
                                << int{*b};
}

TEST(Format, NewFile) {
  const std::string path = freshPath();
  IDX_FILE file;
  const std::string_view custom = "custom";
  ASSERT_EQ(IDX_Create(file, path, 'S', 1, {}, {},
                       {reinterpret_cast<const std::uint8_t*>(custom.data()), custom.size()}),
            Status::ok);
  ASSERT_EQ(IDX_Close(file), Status::ok);
  Expected expected(10);
  // One update and one used page out of ten, with 1 as the next record number and no records.
  expected.header(1, 1, 10, 1, 0);
  // The length of the custom header stands at offset 72, its bytes begin at 92.
  expected.put(72, 6);
  expected.text(92, custom);
  expected.page(0, 0, -1, -1, 0, 0, 1006);
  expectSame(getFile(path), expected);
}

// Trees take pages from the reserve; the eighth needs more of them.
TEST(Format, NewFileWithTrees) {
  const std::string path = freshPath();
  IDX_FILE file;
  std::vector<IDX_INDEXTREE> trees;
  for (std::uint8_t i = 1; i <= 8; ++i) {
    trees.push_back({i, i});
  }
  // Names index 1 a second time with the same tree. It must not cost another page: the header
  // below expects nine used pages, page 0 and one for each of the eight trees.
  trees.push_back({1, 1});
  ASSERT_EQ(IDX_Create(file, path, 'E', 2, {}, trees), Status::ok);
  ASSERT_EQ(IDX_Close(file), Status::ok);
  Expected expected(20);
  expected.header(1, 9, 20, 1, 0);
  // Replaces the 1 that header() has put there.
  expected.put(8, 0x01000000);
  expected.page(0, 0, -1, -1, 0, 0, 1006);
  for (std::uint8_t i = 1; i <= 8; ++i) {
    // Index i belongs to tree i, whose root is page i. For i = 1 the three places are 364, 386 and
    // 408; the first two are single bytes, the page number takes four.
    expected.put(363U + i, i);
    expected.put(385U + i, std::uint8_t{1});
    expected.put(404U + 4U * i, std::uint32_t{i});
    expected.page(i, 0, -1, -1, 0, 0, 1006);
  }
  expectSame(getFile(path), expected);
}

// Trees given one by one make the same file as those given with it.
TEST(Format, TreesGivenLater) {
  const std::string path = freshPath();
  // The indexes are out of order, and 1 and 19 share tree 3, so both ways must agree on shared
  // trees as well.
  const IDX_INDEXTREE trees[] = {{1, 3}, {2, 1}, {19, 3}, {3, 20}, {4, 5}, {5, 6}, {6, 7}, {7, 8}};
  IDX_FILE file;
  ASSERT_EQ(IDX_Create(file, path, 'E', 1, {}, trees), Status::ok);
  ASSERT_EQ(IDX_Close(file), Status::ok);
  Expected expected(0);
  // The file made in one go becomes the expectation, so no byte of it is spelled out here.
  expected.bytes = getFile(path);
  ASSERT_EQ(platform::removeFile(path), platform::FileError::none);
  ASSERT_EQ(IDX_Create(file, path, 'E', 1, {}), Status::ok);
  for (const auto [index, tree] : trees) {
    ASSERT_EQ(IDX_SetIndexAttribute(file, index, tree), Status::ok);
  }
  ASSERT_EQ(IDX_Close(file), Status::ok);
  // The number of updates is the one permitted difference: creating counts as one and each tree
  // given later as one more, here 1 + 8 = 9.
  expected.put(0, 1 + static_cast<std::uint32_t>(std::size(trees)));
  expectSame(getFile(path), expected);
}

struct Plain {
  char name[20];
  std::uint16_t code;
  std::uint16_t length;
  void* data;
};
// The positions in this list are the field numbers 0, 1 and 2 that imageOf() writes. Indexes and
// key types must agree with plainKeys, and the letters and types with the numbers that imageOf()
// folds into the signature.
constexpr IDX_FIELD plainTemplate[] = {
    keyed(textField(offsetof(Plain, name), 20), 1, 0),
    keyed(plainField('U', offsetof(Plain, code)), 2, 10, 'U'),
    partField(offsetof(Plain, length), offsetof(Plain, data)),
};
constexpr IDX_KEYDEF plainKeys[] = {{1, 0}, {2, 10}};

// Checksum and signature, as their definitions say, over everything.
std::string imageOf(const Plain& plain, std::uint8_t type) {
  // Room for two bytes of signature, two of checksum and one of type. They are filled in at the
  // end, since the checksum needs the complete image.
  std::string image(5, '\0');
  // Low byte first, whatever the machine.
  const auto put16 = [&](std::size_t value) {
    image += static_cast<char>(value & 0xFF);
    image += static_cast<char>(value >> 8);
  };
  put16(0);
  image += plain.name;
  image += '\0';
  put16(1);
  put16(plain.code);
  // A part without bytes leaves no trace, not even its field number. Otherwise its length stands
  // between the number and the data.
  if (plain.length != 0) {
    put16(2);
    put16(plain.length);
    image.append(static_cast<const char*>(plain.data), plain.length);
  }
  put16(0xFFFF);
  // Has to be set before the sum is taken, which begins at this byte.
  image[4] = static_cast<char>(type);
  std::uint16_t signature = 0;
  // Four numbers for each field of plainTemplate. Nothing of the record's values goes in, so both
  // records of the test share one signature. The first field gives 83, then 2 * 83 + 0 = 166, 2 *
  // 166 + 68 = 400, 2 * 400 + 1 = 801, and finally 1602, which is carried into the second field.
  for (const auto& field :
       {std::array{int{'S'}, 0, int{'D'}, 1}, std::array{int{'U'}, 10, int{'U'}, 2},
        std::array{int{'B'}, int{'N'}, int{'N'}, 0}}) {
    int v = field[0] + signature;
    v = 2 * v + field[1];
    v = 2 * v + field[2];
    v = 2 * v + field[3];
    signature = static_cast<std::uint16_t>(2 * v);
  }
  std::uint16_t sum = 0;
  // Leaves out the first four bytes, where signature and checksum themselves go. Bytes count as
  // signed, so 0xFF takes one away; the sum is cut to 16 bits at every step.
  for (std::size_t i = 4; i < image.size(); ++i) {
    sum = static_cast<std::uint16_t>(2 * (sum + static_cast<signed char>(image[i])));
  }
  std::memcpy(image.data(), &signature, 2);
  std::memcpy(image.data() + 2, &sum, 2);
  return image;
}

// A record with keys; then one with a value in several pieces, which splits the only leaf.
TEST(Format, RecordsPiecesAndSplit) {
  const std::string path = freshPath();
  IDX_FILE file;
  ASSERT_EQ(IDX_Create(file, path, 'E', 1, plainKeys), Status::ok);
  Plain first{"one", 7, 0, nullptr};
  file.recordType = 42;
  ASSERT_EQ(IDX_Insert(file, plainTemplate, &first), Status::ok);
  ASSERT_EQ(IDX_Close(file), Status::ok);
  const std::string firstImage = imageOf(first, 42);
  const std::string nul(1, '\0');
  {
    Expected expected(10);
    expected.header(2, 1, 10, 2, 1);
    expected.put(337, '\12');  // type of key 2
    // The three entries take 11, 9 and 8 + 17 bytes, 45 together, which leaves 961 free.
    const int used = 11 + 9 + 8 + static_cast<int>(firstImage.size());
    std::size_t at = expected.page(0, 0, -1, -1, 0, 3, 1006 - used);
    expected.entry(at, 1, 0x80, 1, "one" + nul);
    // The view needs its length, or it would end before the zero byte of the number 7.
    expected.entry(at, 2, 0x80, 1, std::string_view("\7\0", 2));
    // The record itself stands in index 19 under an empty key, which is the single zero byte. The
    // bit 0x80 marks the last piece of a value, here the only one.
    expected.entry(at, 19, 0x80, 1, nul + firstImage);
    expectSame(getFile(path), expected);
  }

  ASSERT_EQ(IDX_Open(file, path, 'E', 2, plainKeys), Status::ok);
  std::string data(955, 'd');
  // The data runs through all byte values again and again, so that the checksum meets negative
  // ones too.
  std::iota(data.begin(), data.end(), '\0');
  Plain second{"two", 5, static_cast<std::uint16_t>(data.size()), data.data()};
  file.recordType = 43;
  ASSERT_EQ(IDX_Insert(file, plainTemplate, &second), Status::ok);
  ASSERT_EQ(IDX_Close(file), Status::ok);
  const std::string image = imageOf(second, 43);
  // 976 is 4 * 243 + 4, so the image needs four full pieces and a fifth of four bytes.
  ASSERT_EQ(image.size(), 976U);
  Expected expected(10);
  expected.header(3, 3, 10, 3, 2);
  // The root is now page 2, above the leaves 0 and 1.
  expected.put(12, 2);
  expected.put(28, 2);
  expected.put(337, '\12');
  // The rightmost leaf keeps what stays below 1,006 bytes: all but the last two pieces.
  const int keys = 2 * 11 + 2 * 9 + 8 + static_cast<int>(firstImage.size());
  // The keys take 65 bytes and each full piece 7 + 1 + 243 = 251. Three pieces make 818 bytes and
  // leave 188 free; a fourth would need 1,069.
  std::size_t at = expected.page(0, 0, 1, -1, 0, 8, 1006 - keys - 3 * 251);
  expected.entry(at, 1, 0x80, 1, "one" + nul);
  expected.entry(at, 1, 0x80, 2, "two" + nul);
  // Entries are ordered by index, then key, then record number, then piece. Code 5 sorts before 7,
  // so here the second record precedes the first.
  expected.entry(at, 2, 0x80, 2, std::string_view("\5\0", 2));
  expected.entry(at, 2, 0x80, 1, std::string_view("\7\0", 2));
  expected.entry(at, 19, 0x80, 1, nul + firstImage);
  for (int piece = 0; piece < 3; ++piece) {
    expected.entry(at, 19, piece, 2,
                   nul + image.substr(static_cast<std::size_t>(piece) * 243, 243));
  }
  at = expected.page(1, 0, -1, 0, 0, 2, 1006 - 251 - 8 - 4);
  expected.entry(at, 19, 3, 2, nul + image.substr(3 * 243, 243));
  // Piece 4 with the mark of the last one. It takes 7 + 1 + 4 = 12 bytes.
  expected.entry(at, 19, 0x84, 2, nul + image.substr(4 * 243));
  // Page 0 is the leftmost child. The only entry repeats the last one of that leaf, piece 2 of
  // record 2, and carries the number of page 1, where everything greater is found.
  at = expected.page(2, 0, -1, -1, 1, 1, 1006 - 12);
  expected.entry(at, 19, 2, 2, nul + std::string("\1\0\0\0", 4));
  expectSame(getFile(path), expected);
}

// A free page of an older program is taken first.
TEST(Format, FreePagesAreUsed) {
  const std::string path = freshPath();
  IDX_FILE file;
  ASSERT_EQ(IDX_Create(file, path, 'E', 1, plainKeys), Status::ok);
  ASSERT_EQ(IDX_Close(file), Status::ok);
  Bytes bytes = getFile(path);
  const auto put = [&](std::size_t offset, std::int32_t value) {
    std::memcpy(&bytes[offset], &value, 4);
  };
  put(36, 4);  // pages 0 to 3 have been used, and 3 is free
  put(60, 3);
  // Page 3 starts at 1024 * 4. Its first four bytes hold -1, as no other free page follows it.
  put(1024 * 4, -1);
  put(1024 * 4 + 4, -1);
  put(1024 * 4 + 8, -1);
  // Written as four bytes, this gives the level 0xFFFF and a count of 0.
  put(1024 * 4 + 12, 0xFFFF);
  putFile(path, bytes);
  ASSERT_EQ(IDX_Open(file, path, 'E', 2, plainKeys), Status::ok);
  // More than one leaf can hold, so that the insertion has to take a new page.
  std::string data(1500, 'd');
  const Plain plain{"large", 5, static_cast<std::uint16_t>(data.size()), data.data()};
  ASSERT_EQ(IDX_Insert(file, plainTemplate, &plain), Status::ok);
  ASSERT_EQ(IDX_Close(file), Status::ok);
  bytes = getFile(path);
  // The list of free pages is empty again, and the right neighbour of page 0 is page 3, not the
  // fresh page 4.
  EXPECT_EQ(load<std::int32_t>(reinterpret_cast<const std::uint8_t*>(&bytes[60])), -1);
  EXPECT_EQ(load<std::int32_t>(reinterpret_cast<const std::uint8_t*>(&bytes[1024 + 4])), 3);
}

// ---- Damage

// Does everything with a file that may be damaged. It must end, and stay within its memory.
void use(const std::string& path, int access) {
  // Kept between calls, so that successive calls open in the modes S, D and E in turn. A failure
  // can thus depend on the calls before it.
  static int turn = 0;
  IDX_FILE file;
  // A refusal is as good a result as any; only what opens is used further.
  if (IDX_Open(file, path, "ESD"[++turn % 3], access, itemKeys) != Status::ok) {
    return;
  }
  file.lockNotRequired = true;
  std::string fault;
  // What could be read becomes the model from which the operations are chosen. The fault goes
  // unexamined, since damage may well cause one.
  State state = readAll(file, fault);
  if (access == 2) {
    // The seed is fixed, so differences between runs come from the damaged file and the mode. The
    // statuses are dropped: any of them will do.
    Random random(1);
    for (int i = 0; i < 6; ++i) {
      Operation operation = nextOperation(random, state);
      (void)apply(file, operation);
    }
  }
}

Bytes filledFile() {
  const std::string path = freshPath();
  State state;
  // EXPECT rather than ASSERT, which cannot be used in a function that returns a value.
  EXPECT_TRUE(makeFile(path, 260, 5, state));
  return getFile(path);
}

TEST(Damage, AnyByteEndsInAResultOrAStatus) {
  const Bytes good = filledFile();
  const std::string path = testDirectory() + "damaged";
  Random random(9);
  putFile(path, good);
  const auto damage = [&](std::size_t offset, char value) {
    // Starts from the undamaged bytes each time, because use() may have changed the file and
    // damages shall not add up.
    Bytes bytes = good;
    bytes[offset] = value;
    putFile(path, bytes);
    // Even offsets are only read, odd ones are changed as well.
    use(path, 1 + static_cast<int>(offset % 2));
  };
  for (std::size_t offset = 0; offset < Header::size; ++offset) {
    // Flipping one bit always makes a difference, which a random byte need not.
    damage(offset, static_cast<char>(good[offset] ^ (1 << random() % 8)));
    damage(offset, static_cast<char>(0xFF));
  }
  // Every byte of a leaf and of a root, and some of all others.
  for (const std::size_t page : {0U, 3U}) {
    for (std::size_t offset = 1024 * (page + 1); offset < 1024 * (page + 2); ++offset) {
      damage(offset, static_cast<char>(random()));
    }
  }
  for (int i = 0; i < 1500 * patience(); ++i) {
    damage(1024 + random() % (good.size() - 1024), static_cast<char>(random()));
  }
}

TEST(Damage, WrongNumberOfPagesCostsNoPage) {
  const std::string path = testDirectory() + "pages";
  State state;
  ASSERT_TRUE(makeFile(path, 20, 7, state));
  IDX_FILE file;
  Random random(2);
  ASSERT_EQ(IDX_Open(file, path, 'E', 2, itemKeys), Status::ok);
  // Forty records of 20,000 bytes need nearly 800 pages, so that of the page counts tried below 1
  // and 300 are too small and the last far too large.
  for (int i = 0; i < 40; ++i) {
    ASSERT_EQ(
        apply(file, addTo(state, {someText(random, 9, 9), 0, 0, "", std::string(20'000, 'x')})),
        Status::ok);
  }
  ASSERT_EQ(IDX_Close(file), Status::ok);
  const Bytes good = getFile(path);
  for (const std::uint32_t pages : {1U, 300U, 0x7FFF0000U}) {
    Bytes bytes = good;
    std::memcpy(&bytes[52], &pages, sizeof pages);
    putFile(path, bytes);
    std::string fault;
    // A copy, because the operations change it and the next page count starts from `state` again.
    State now = state;
    ASSERT_EQ(IDX_Open(file, path, 'E', 2, itemKeys), Status::ok);
    EXPECT_EQ(readAll(file, fault), now);
    for (int i = 0; i < 10; ++i) {
      ASSERT_EQ(apply(file, nextOperation(random, now)), Status::ok);
    }
    std::uint64_t size = 0;
    ASSERT_EQ(platform::fileSize(path, size), platform::FileError::none);
    // Had the largest count been believed, new pages would lie some two terabytes into the file.
    // One megabyte is ample for ten operations.
    EXPECT_LT(size, good.size() + (1 << 20));
    ASSERT_EQ(IDX_Close(file), Status::ok);
    // Opened once more to see that what was written under the wrong count is found again.
    ASSERT_EQ(IDX_Open(file, path, 'E', 2, itemKeys), Status::ok);
    EXPECT_EQ(readAll(file, fault), now);
    EXPECT_EQ(fault, "");
  }
}

// Growth may have reached the header, but not the length of the file, when the power failed.
// Whoever comes next looks for lists where the one before has put them.
TEST(Damage, WrongNumberOfPagesHidesNoList) {
  const std::string path = testDirectory() + "pages";
  State state;
  ASSERT_TRUE(makeFile(path, 20, 7, state));
  Bytes bytes = getFile(path);
  Header header;
  std::copy_n(bytes.begin(), Header::size, header.bytes);
  const auto pages =
      static_cast<std::uint32_t>(listPlace(header[Header::nextFreshPage], 0) / pageSize);
  std::memcpy(&bytes[52], &pages, sizeof pages);
  putFile(path, bytes);
  test::DiskImage image(path);
  std::vector<test::DiskEvent> events;
  IDX_FILE file;
  {
    // Closing happens after this block, so that the copied events end with the insertion.
    const test::TestDisk disk;
    Random random(1);
    ASSERT_EQ(IDX_Open(file, path, 'E', 2, itemKeys), Status::ok);
    // addTo() also enters the item into the model, so the record must be there after the kill.
    ASSERT_EQ(apply(file, addTo(state, someItem(random))), Status::ok);
    events = disk.events();
  }
  ASSERT_EQ(IDX_Close(file), Status::ok);
  bool listed = false;
  for (const test::DiskEvent& event : events) {  // dies when the list is safe
    image.apply(event);
    // Once a list has been seen this stays true, so the replay stops at the first event after it
    // that is not a write. That event is still applied; later ones never reach the image.
    listed |= std::string_view(event.data.data(), event.data.size()).starts_with("SJ list");
    if (listed && event.call != platform::FileCall::write) {
      break;
    }
  }
  putFile(path, image.afterKill());
  std::string fault;
  ASSERT_EQ(IDX_Open(file, path, 'E', 2, itemKeys), Status::ok);
  EXPECT_EQ(readAll(file, fault), state);
  EXPECT_EQ(fault, "");
}

// Lists that somebody else has made up, or that a disk has damaged.
TEST(Damage, ListsAreNotTrusted) {
  const std::string path = freshPath();
  putFile(path, filledFile());
  IDX_FILE file;
  ASSERT_EQ(IDX_Open(file, path, 'E', 2, itemKeys), Status::ok);
  // The two updates leave a list in the file while it is open, and the bytes are read before
  // closing.
  ASSERT_EQ(IDX_SetCustomHeader(file, "1", 1), Status::ok);
  ASSERT_EQ(IDX_SetCustomHeader(file, "2", 1), Status::ok);
  const Bytes good = getFile(path);  // as a kill would leave it
  ASSERT_EQ(IDX_Close(file), Status::ok);
  const std::string damaged = testDirectory() + "damaged";
  Random random(6);
  Header header;
  std::copy_n(good.begin(), Header::size, header.bytes);
  // The place follows from two numbers in the header, so it has to be worked out from the same
  // bytes that are damaged below.
  const std::uint64_t place = listPlace(header[Header::pageCount], header[Header::updateCount]);
  for (std::size_t offset = 0; offset < 600; ++offset) {
    Bytes bytes = good;
    bytes[place + offset] = static_cast<char>(random());
    putFile(damaged, bytes);
    use(damaged, 1 + static_cast<int>(offset % 2));
  }
  for (int i = 0; i < 1000 * patience(); ++i) {
    Header other = header;
    // Half of the lists carry a header with one changed byte. The first four bytes, the update
    // count, are left alone.
    if (random() % 2 == 0) {
      other.bytes[4 + random() % (Header::size - 4)] = static_cast<std::uint8_t>(random());
    }
    // Gets its size once and never grows, so the pointers in `listed` stay valid.
    std::vector<Page> pages(random() % 4);
    std::vector<Page*> listed;
    for (Page& page : pages) {
      // May be one more than the last used page.
      page.number = random() % (header[Header::nextFreshPage] + 1);
      // Half of the time the contents are those of the page itself, otherwise mostly those of
      // another.
      const std::uint64_t from = pageOffset(random() % 2 == 0 ? page.number : random() % 9);
      std::copy_n(good.begin() + static_cast<std::ptrdiff_t>(from), pageSize, page.bytes);
      // Hits the 18 bytes of the page's head or the first entries.
      page.bytes[random() % 64] = static_cast<std::uint8_t>(random());
      listed.push_back(&page);
    }
    std::vector<std::uint8_t> list;
    composeList(other, listed, list);
    Bytes bytes = good;
    // The file may become longer, never shorter, so that its pages stay whole.
    bytes.resize(std::max(bytes.size(), place + list.size()));
    std::ranges::copy(list, bytes.begin() + static_cast<std::ptrdiff_t>(place));
    putFile(damaged, bytes);
    use(damaged, 1 + i % 2);
  }
}

TEST(Damage, CutFilesAndLoopsEnd) {
  const Bytes good = filledFile();
  const std::string path = testDirectory() + "damaged";
  // The step is odd, so the cuts fall at changing places within the pages and the access
  // alternates.
  for (std::size_t length = 0; length < good.size(); length += 509) {
    std::remove(path.c_str());
    putFile(path, Bytes(good.begin(), good.begin() + static_cast<std::ptrdiff_t>(length)));
    use(path, 1 + static_cast<int>(length % 2));
  }
  // Each page names each other one as its neighbour.
  const std::size_t pages = good.size() / 1024 - 1;
  for (std::size_t page = 0; page < pages; ++page) {
    // Includes the page itself, which makes a loop of one. Odd numbers go into the next neighbour
    // at offset 4, even ones into the previous at 8.
    for (std::uint32_t other = 0; other < pages; ++other) {
      Bytes bytes = good;
      std::memcpy(&bytes[1024 * (page + 1) + (other % 2 != 0 ? 4 : 8)], &other, 4);
      putFile(path, bytes);
      use(path, 1 + static_cast<int>(other % 2));
    }
  }
}

}  // namespace
}  // namespace surveyjob::engine
