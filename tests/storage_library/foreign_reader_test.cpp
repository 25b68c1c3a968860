// Whoever reads docs/file-format.md can read a job: this reader was written from that page and uses
// nothing of the library. It lists the points of jobs that the library has written.
#include <algorithm>
#include <cstdint>
#include <cstring>
#include <map>
#include <string>
#include <vector>

namespace foreign {

// Reads the points straight from the bytes of a job file, so that tests can compare them with what
// the library was given. RecordFile looks for change lists behind the pages and lays their page
// images over the file; records() then walks an index tree to its leaves and joins the pieces of
// each record, and pointsIn() decodes the fields. The fixture keeps every point it stores in a
// map, which must equal the decoded one after a close, a power cut and a kill.
template <class Number>
Number get(const std::string& bytes, std::size_t at) {
  Number number{};
  std::memcpy(&number, bytes.substr(at, sizeof number).c_str(), sizeof number);
  return number;
}

class RecordFile {
public:
  explicit RecordFile(const std::string& file) : file_(file), header_(file.substr(0, 1024)) {
    const auto counted = get<std::uint32_t>(header_, 0);
    const std::uint64_t end = 1024 * (get<std::uint32_t>(header_, 52) + std::uint64_t{1});
    // The lists begin at the next multiple of 256 KiB behind the pages: with 300 pages end is
    // 308,224 and first is 524,288.
    const std::uint64_t first = (end + 262'143) / 262'144 * 262'144;
    std::map<std::int32_t, std::string> lists;  // by how many operations they are ahead
    for (std::uint64_t at = first; at < first + 8 * 32'768; at += 32'768) {
      if (at >= file_.size() || file_.compare(at, 8, "SJ list\n") != 0) {
        continue;
      }
      const auto size =
          imagesIn(file_, at) + 1024 * std::uint64_t{get<std::uint32_t>(file_, at + 16)};
      std::string list = file_.substr(at, std::min<std::uint64_t>(size, 32'768));
      // A head of 1,024 bytes and 31 images fill a slot exactly. With 32 images the last 1,024
      // bytes lie behind the eight slots, in a place that all slots share.
      if (size > 32'768 && file_.size() > first + 8 * 32'768) {
        list += file_.substr(first + 8 * 32'768, size - 32'768);
      }
      if (list.size() == size && isWhole(list)) {
        // The signed difference orders the lists even when the counter wraps: 2 is 3 ahead of
        // 0xFFFFFFFF, and an older list gets a negative key.
        lists[static_cast<std::int32_t>(get<std::uint32_t>(list, 24) - counted)] = list;
      }
    }
    if (lists.empty() || lists.rbegin()->first < 0) {
      return;
    }
    header_ = lists.rbegin()->second.substr(24, 496);
    // Goes from the newest list back to older ones and stops at the first gap. As try_emplace
    // keeps what is there, the newest image of a page wins.
    for (std::int32_t ahead = lists.rbegin()->first; lists.count(ahead) != 0; --ahead) {
      const std::string& list = lists[ahead];
      for (std::uint32_t i = 0; i < get<std::uint32_t>(list, 16); ++i) {
        newest_.try_emplace(get<std::uint32_t>(list, 520 + 4 * i),
                            list.substr(imagesIn(list, 0) + 1024 * i, 1024));
      }
    }
  }

  /// All records by their numbers.
  std::map<std::uint32_t, std::string> records() const {
    constexpr std::uint8_t recordIndex = 19;
    const std::size_t tree = get<std::uint8_t>(header_, 363 + recordIndex);
    std::string page = pageAt(get<std::uint32_t>(header_, tree == 0 ? 12 : 404 + 4 * tree));
    // The number at 12 is 0 in a leaf. Until then the first child leads down to the leftmost one.
    while (get<std::uint16_t>(page, 12) != 0) {
      page = pageAt(get<std::uint32_t>(page, 0));
    }
    std::map<std::uint32_t, std::string> found;
    for (;; page = pageAt(get<std::uint32_t>(page, 4))) {
      std::size_t at = 18;
      for (int i = 0; i < get<std::int16_t>(page, 14); ++i) {
        // The first byte counts what follows it: 20 stands for an entry of 21 bytes, of which the
        // 13 from offset 8 on are data.
        const std::size_t size = get<std::uint8_t>(page, at) + std::size_t{1};
        if (get<std::uint8_t>(page, at + 1) == recordIndex) {
          // A long record is spread over several entries, so its pieces must be met in their order
          // along the leaves.
          found[get<std::uint32_t>(page, at + 3)] += page.substr(at + 8, size - 8);
        }
        at += size;
      }
      if (get<std::int32_t>(page, 4) == -1) {
        return found;
      }
    }
  }

private:
  static std::uint64_t imagesIn(const std::string& bytes, std::size_t list) {
    // 126 page numbers just fit into a head of 1,024 bytes; 127 need 1,028, which is rounded up to
    // 2,048.
    return (520 + 4 * std::uint64_t{get<std::uint32_t>(bytes, list + 16)} + 1023) / 1024 * 1024;
  }
  static bool isWhole(std::string list) {
    const auto sum = get<std::uint64_t>(list, 8);
    // The sum was made with zeros in its own place. The list comes by value, so the caller's copy
    // keeps its sum.
    std::fill_n(list.begin() + 8, 8, '\0');
    std::uint64_t sums[] = {1, 2, 3, 4};
    for (std::size_t i = 0; i < list.size(); i += 8) {
      std::uint64_t& s = sums[i / 8 % 4];
      s = (s ^ get<std::uint64_t>(list, i)) * 0x9E3779B97F4A7C15;
      s ^= s >> 32;
    }
    std::uint64_t result = list.size();
    for (const std::uint64_t s : sums) {
      result = (result ^ s) * 0xD6E8FEB86659FD93;
      result ^= result >> 29;
    }
    return result == sum;
  }
  std::string pageAt(std::uint32_t number) const {
    const auto newest = newest_.find(number);
    return newest != newest_.end() ? newest->second
                                   : file_.substr(1024 * (number + std::size_t{1}), 1024);
  }

  const std::string file_;
  std::string header_;
  std::map<std::uint32_t, std::string> newest_;
};

struct Point {
  std::string id;
  double x = 0, y = 0, z = 0;
  bool operator==(const Point&) const = default;
};

/// The points of a file X01.
std::map<std::uint32_t, Point> pointsIn(const std::string& file) {
  const std::string letters = "SUPUPUUDPNNNNNNNNDDDFNNFFFFFFFNNPSNDDDBXB";
  std::map<std::uint32_t, Point> points;
  for (const auto& [number, record] : RecordFile(file).records()) {
    Point& point = points[number];
    std::size_t at = 5;
    for (;;) {
      const auto field = get<std::uint16_t>(record, at);
      at += 2;
      if (field == 0xFFFF) {
        break;
      }
      if (field == 0) {
        // Only the part before the line feed is the name; the case S below skips the rest up to
        // the zero.
        point.id = record.substr(at, record.find('\n', at) - at);
      } else if (field >= 17 && field <= 19) {
        (field == 17 ? point.x : field == 18 ? point.y : point.z) = get<double>(record, at);
      }
      // The letter gives the width of the value, so fields that are not wanted can be skipped too.
      // X fits no case and takes no bytes; a number beyond the letters makes at() throw.
      switch (letters.at(field)) {
        case 'N':
          at += 1;
          break;
        case 'U':
          at += 2;
          break;
        case 'P':
        case 'F':
          at += 4;
          break;
        case 'D':
          at += 8;
          break;
        case 'S':
          at = record.find('\0', at) + 1;
          break;
        case 'B':
          at += 2 + get<std::uint16_t>(record, at);
          break;
      }
    }
  }
  return points;
}

}  // namespace foreign

// ---- The jobs that it reads. Only from here on the library is known.

#include "storage_library/record_support.h"
#include "support/disk.h"

namespace surveyjob::test {
namespace {

class ForeignReader : public RecordTest {
protected:
  const std::string file = directory + "Job.X01";
  std::map<std::uint32_t, foreign::Point> stored;  // what the reader must find

  void store(int i) {
    // Every 40th point has a blob of 9,000 bytes, more than a page of 1,024 can hold, so its
    // record has to be joined from pieces.
    std::vector<char> blob(i % 40 == 0 ? 9'000 : 0, 'b');
    KV7_PNTCOORD point;
    // As 10,007 is prime, no number comes twice in 3,000 points, and they come out of order: 1
    // gives P7919, 2 gives 5831.
    setText(point.info.PointID, (i % 2 == 0 ? "Höhe " : "P") + std::to_string(i * 7919 % 10'007));
    point.coord.CSysK = 3;
    point.coord.DatmK = 1;
    point.coord.X = i * 0.1;
    point.coord.Y = i % 3 == 0 ? 0 : -i;
    point.coord.Z = 1e9 / (i + 1);
    point.coord.blobSize = static_cast<std::uint16_t>(blob.size());
    point.coord.blob = blob.data();
    ASSERT_EQ(KV7_Add(job, point, nullptr, nullptr), KV7_OK);
    stored[point.info.APntNum] = {point.info.PointID, point.coord.X, point.coord.Y, point.coord.Z};
  }
  static std::string text(const Bytes& bytes) { return {bytes.begin(), bytes.end()}; }
};

TEST_F(ForeignReader, ListsThePointsOfAJob) {
  for (int i = 0; i < 3'000; ++i) {
    store(i);
  }
  for (std::uint32_t number = 1; number < 3'000; number += 5) {
    KV7_COORD coordinate;
    coordinate.PntNum = number;
    ASSERT_EQ(KV7_DelByKey(job, coordinate), KV7_OK);
    KV7_PNTINFO point;
    point.APntNum = number;
    ASSERT_EQ(KV7_DelByKey(job, point), KV7_OK);
    stored.erase(number);
  }
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  EXPECT_TRUE(foreign::pointsIn(text(getFile(file))) == stored);
}

TEST_F(ForeignReader, ListsWhatWasAcknowledgedBeforeAPowerCut) {
  store(0);
  ASSERT_EQ(KV7_CloseAllPrjFiles(job), KV7_OK);
  DiskImage image(file);
  TestDisk disk;
  Random random(1);
  for (int i = 1; i < 300; ++i) {
    store(i);
    for (const DiskEvent& event : disk.events()) {
      image.apply(event);
    }
    // The image keeps what was applied, so each event may reach it only once.
    disk.clearEvents();
    ASSERT_TRUE(foreign::pointsIn(text(image.afterPowerCut(random))) == stored) << i;
    ASSERT_TRUE(foreign::pointsIn(text(image.afterKill())) == stored) << i;
  }
}

}  // namespace
}  // namespace surveyjob::test
