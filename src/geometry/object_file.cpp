/*
 * Keeps objects in one file of 64-byte units, in places of 2^k units, each beginning with a head.
 * An object's id is the unit number of its first place and stays the same for life; when new
 * content cannot safely overwrite the old, it goes to another place and the head at the id becomes
 * a link. Free places form one chained list per size class, starting in the header in unit 0.
 * Changes run from begin through take and writePlace to finish, with takeBack undoing them on
 * failure. Checksums show which heads, links and contents can be believed after a power cut.
 */
#include "geometry/object_file.h"

#include <algorithm>
#include <bit>

#include "geometry/access.h"
#include "geometry/checksum.h"
#include "platform/bytes.h"

namespace surveyjob::geometry {

using platform::ByteReader;
using platform::ByteWriter;

using GMP::Failed;
using GMP::ResultT;
using platform::FileError;

namespace {

constexpr std::uint32_t fileMark = 0x46424F47;  // "GOBF"
constexpr std::uint8_t fileVersion = 1;
constexpr std::size_t headerSize = 64;
constexpr std::uint64_t unit = 64;
constexpr std::uint64_t sector = 512;         // what a disk writes wholly or not at all
constexpr std::size_t firstRead = 2048;       // most objects are not larger
constexpr std::size_t largestPlace = 16'384;  // 64 x 2^8

ResultT result(FileError error) {
  return error == FileError::none ? 0 : Failed;
}

}  // namespace

// The smallest k for which 2^k units hold head and object. With the 16 bytes that Head::store
// writes, 48 bytes fill one unit exactly and give k = 0, 49 bytes need two units and give k = 1,
// and 113 bytes need three and get four, k = 2.
unsigned ObjectFile::sizeClass(std::size_t objectSize) {
  const std::size_t units = (objectSize + headSize + unit - 1) / unit;
  return static_cast<unsigned>(std::bit_width(units - 1));
}

// What value and checksum mean depends on the state. For an object they are its size and the
// checksum of its content, begun with its id; for a free place or a link, value is another place
// and the checksum covers that number.
struct ObjectFile::Head {
  enum State : std::uint8_t { free = 1, object = 2, elsewhere = 3 };

  std::uint8_t state = 0;
  std::uint8_t k = 0;
  std::uint32_t value = 0;  // size, next free place or the place elsewhere
  std::uint32_t checksum = 0;

  static Head load(std::span<const std::byte> bytes) {
    ByteReader reader(bytes);
    Head head;
    head.state = reader.take<std::uint8_t>();
    head.k = reader.take<std::uint8_t>();
    reader.take<std::uint16_t>();
    head.value = reader.take<std::uint32_t>();
    head.checksum = reader.take<std::uint32_t>();
    return head;
  }
  void store(std::byte* to) const {
    ByteWriter writer(to);
    writer.put<std::uint8_t>(state);
    writer.put<std::uint8_t>(k);
    writer.put<std::uint16_t>(0);
    writer.put<std::uint32_t>(value);
    writer.put<std::uint32_t>(checksum);
    writer.put<std::uint32_t>(0);
  }
  // Begun with the place where the link stands, so that a link found at any other place does not
  // pass.
  std::uint32_t checksumOfLink(std::uint32_t place) const {
    return geometry::checksum(std::as_bytes(std::span(&value, 1)), place);
  }
  bool isLink(State as, std::uint32_t place) const {
    return state == as && checksum == checksumOfLink(place);
  }
};

ResultT ObjectFile::create(const std::string& path) {
  if (isOpen() || platform::fileExists(path)) {
    return Failed;
  }
  // The file gets its name when it is complete.
  const std::string unfinished = path + "~";
  // A leftover from an attempt that broke off may be replaced; a finished file under the real name
  // may not.
  if (file_.create(unfinished, platform::Share::none, platform::Existing::replace) !=
      FileError::none) {
    return Failed;
  }
  header_ = Header{};
  // Makes writeHeader write even if the new header happens to equal the one written last.
  isUncertain_ = true;
  const ResultT made = guarded([&] {
    const bool isNamed = writeHeader() == 0 && flush() == 0 &&
                         file_.rename(path, platform::Existing::refuse) == FileError::none;
    return isNamed ? 0 : Failed;
  });
  if (made == 0) {
    // Not being able to flush the directory is no reason to take the file away again.
    static_cast<void>(platform::flushDirectory(platform::directoryOf(path)));
    return 0;
  }
  close();
  static_cast<void>(platform::removeFile(unfinished));
  return made;
}

ResultT ObjectFile::open(const std::string& path) {
  if (isOpen()) {
    return Failed;
  }
  FileError error = file_.open(path, platform::Access::readWrite, platform::Share::none);
  if (error == FileError::accessDenied || error == FileError::readOnlyMedium) {
    // A file that cannot be written can still be read; changes to it fail later, when they write.
    error = file_.open(path, platform::Access::read, platform::Share::none);
  }
  std::array<std::byte, headerSize> bytes;
  std::uint64_t size = 0;
  if (error != FileError::none || file_.read(0, bytes.data(), bytes.size()) != FileError::none ||
      file_.size(size) != FileError::none) {
    close();
    return Failed;
  }
  ByteReader reader(bytes);
  const bool isOurs =
      reader.take<std::uint32_t>() == fileMark && reader.take<std::uint8_t>() == fileVersion;
  header_.marked = reader.take<std::uint8_t>() != 0;
  reader.take<std::uint16_t>();
  header_.end = reader.take<std::uint32_t>();
  for (std::uint32_t& place : header_.free) {
    place = reader.take<std::uint32_t>();
  }
  if (!isOurs) {
    close();
    return Failed;
  }
  // Taken before header_ is corrected below, so that the next writeHeader sees the difference and
  // writes the correction.
  written_ = header_;
  isUncertain_ = ByteReader(std::span(bytes).last(4)).take<std::uint32_t>() !=
                 checksum(std::span(bytes).first(60));
  if (isUncertain_) {  // damaged: that costs the free room, but no object
    header_ = Header{};
    header_.marked = true;
  }
  // Objects behind the end: a power cut has kept them and lost the header that knew them.
  std::uint64_t units = (size + unit - 1) / unit;
  // Usually the file stops at or before header_.end, as the last place is written only as far as
  // its object reaches. A file of 1000 bytes has 16 units; with an end of 10, six of them are
  // unknown to the header, and new places must not be laid over them.
  if (units > header_.end) {
    units += 1u << (sizeClasses - 1);  // the last place may be longer than its object
  }
  if (units > UINT32_MAX) {
    close();
    return Failed;
  }
  // At least 1, because unit 0 is the header and place 0 stands for none.
  header_.end = std::max({header_.end, static_cast<std::uint32_t>(units), std::uint32_t{1}});
  return 0;
}

void ObjectFile::close() {
  file_.close();
  ++session_;
  // An end of 0 puts every place out of range until a file is opened or created again.
  header_ = Header{};
  taken_.clear();
}

ResultT ObjectFile::writeHeader(bool flushed) {
  if (header_ == written_ && !isUncertain_ && !flushed) {
    return 0;
  }
  std::array<std::byte, headerSize> bytes{};
  ByteWriter writer(bytes.data());
  writer.put<std::uint32_t>(fileMark);
  writer.put<std::uint8_t>(fileVersion);
  writer.put<std::uint8_t>(header_.marked);
  writer.put<std::uint16_t>(0);
  writer.put<std::uint32_t>(header_.end);
  for (const std::uint32_t place : header_.free) {
    writer.put<std::uint32_t>(place);
  }
  ByteWriter(&bytes[60]).put<std::uint32_t>(checksum(std::span(bytes).first(60)));
  // Set before the write: if that fails halfway, header_ may still equal written_, yet the next
  // call must write again.
  isUncertain_ = true;
  const FileError error = flushed ? file_.writeFlushed(0, bytes.data(), bytes.size())
                                  : file_.write(0, bytes.data(), bytes.size());
  if (error == FileError::none) {
    written_ = header_;
    isUncertain_ = false;
  }
  return result(error);
}

ResultT ObjectFile::setMark(bool marked) {
  if (!isOpen()) {
    return Failed;
  }
  if (header_.marked == marked) {
    return 0;
  }
  // Taking the mark away says that everything before it is on the disk.
  if (!marked && flush() != 0) {
    return Failed;
  }
  header_.marked = marked;
  // Written through to the disk at once, so that the mark is there before any change that follows
  // it. On failure the old value returns and the caller can try again.
  if (writeHeader(true) != 0) {
    header_.marked = !marked;
    return Failed;
  }
  return 0;
}

// Success does not mean that there is a usable head: a place behind the last byte or a damaged
// link gives state 0, so callers must look at the state. Place 0 and places from the end on fail.
ResultT ObjectFile::readHead(std::uint32_t place, Head& head) {
  std::array<std::byte, headSize> bytes;
  if (place == 0 || place >= header_.end) {
    return Failed;
  }
  const FileError error = file_.read(place * unit, bytes.data(), bytes.size());
  // A place that was taken but never written may lie behind the last byte.
  head = error == FileError::none ? Head::load(bytes) : Head{};
  if (head.state == Head::elsewhere && !head.isLink(Head::elsewhere, place)) {
    head = Head{};  // damaged: who follows it meets a stranger's object
  }
  return error == FileError::shortRead ? 0 : result(error);
}

// Overwrites the head alone and fills in the checksum for this place; the caller need not set it.
ResultT ObjectFile::writeLink(std::uint32_t place, Head head) {
  std::array<std::byte, headSize> bytes;
  head.checksum = head.checksumOfLink(place);
  head.store(bytes.data());
  return result(file_.write(place * unit, bytes.data(), bytes.size()));
}

// The content is a view into buffer_ and holds until the next read or writePlace. Its checksum
// begins with the id, not with the place, so a stranger's object reached through an outdated link
// is refused.
ResultT ObjectFile::read(std::uint32_t id, std::span<const std::byte>& content,
                         std::uint32_t* checksum) {
  if (!isOpen()) {
    return Failed;
  }
  buffer_.resize(largestPlace);
  std::uint32_t place = id;
  // Two steps are enough: the place of the id, and the one it links to. replace links only to a
  // place that it has written as an object, so a second link means damage and fails.
  for (int step = 0; step < 2 && place != 0 && place < header_.end; ++step) {
    std::size_t have = 0;
    FileError error = file_.read(place * unit, buffer_.data(), firstRead, &have);
    if ((error != FileError::none && error != FileError::shortRead) || have < headSize) {
      return Failed;
    }
    const Head head = Head::load(buffer_);
    if (head.isLink(Head::elsewhere, place)) {
      place = head.value;
      continue;
    }
    if (head.state != Head::object || head.value > maxObjectSize) {
      return Failed;
    }
    const std::size_t need = headSize + head.value;
    // Having less than firstRead means that the file ended there, so there is no rest to fetch. An
    // object of 5000 bytes needs 5016 with its head: 2048 come with the first read, 2968 with the
    // second.
    if (need > have && (have < firstRead || file_.read(place * unit + have, buffer_.data() + have,
                                                       need - have) != FileError::none)) {
      return Failed;
    }
    content = std::span(buffer_).subspan(headSize, head.value);
    if (geometry::checksum(content, id) != head.checksum) {
      return Failed;
    }
    if (checksum) {
      *checksum = head.checksum;
    }
    return 0;
  }
  return Failed;
}

// Takes the first free place of exactly this class, or else new room at the end; larger places are
// not split. The change to the header is in memory until writeHeader.
ResultT ObjectFile::take(unsigned k, std::uint32_t& place) {
  while (const std::uint32_t first = header_.free[k]) {
    Head head;
    if (first < header_.end && readHead(first, head) != 0) {
      return Failed;
    }
    // After a power cut an old header may name a place that holds an object by now. Taking it
    // without this test would overwrite that object.
    if (head.isLink(Head::free, first) && head.k == k) {
      // Noted for takeBack. Room from the end needs no note, as takeBack resets the end.
      taken_.push_back({first, head.k});
      header_.free[k] = head.value;
      place = first;
      return 0;
    }
    header_.free[k] = 0;  // after a power cut: what follows is lost room
  }
  const std::uint32_t units = 1u << k;
  if (header_.end > UINT32_MAX - units) {
    return Failed;
  }
  place = header_.end;
  header_.end += units;
  return 0;
}

ResultT ObjectFile::setFree(std::uint32_t place, std::uint8_t k) {
  // The place is written with the former first place as its successor before the list starts at
  // it. If the write fails, the list is unchanged.
  const ResultT status = writeLink(place, {Head::free, k, header_.free[k]});
  if (status == 0) {
    header_.free[k] = place;
  }
  return status;
}

// Must come before the first take of a change, as takeBack returns to the state noted here.
void ObjectFile::begin() {
  formerEnd_ = header_.end;
  taken_.clear();
}

// Puts the places taken since begin back on their lists and cuts off what the file gained at its
// end.
void ObjectFile::takeBack() {
  header_.end = formerEnd_;
  for (const auto& [place, k] : taken_) {
    static_cast<void>(setFree(place, k));  // if it fails, its room is lost
  }
  taken_.clear();
  std::uint64_t size = 0;
  if (file_.size(size) == FileError::none && size > header_.end * unit) {
    static_cast<void>(file_.setSize(header_.end * unit));
  }
  static_cast<void>(writeHeader());  // if it fails, the next change writes it
}

ResultT ObjectFile::writePlace(std::uint32_t place, unsigned k, std::uint32_t id,
                               std::span<const std::byte> content, std::uint32_t* checksum) {
  buffer_.resize(largestPlace);
  // The class is that of the place, which may be larger than the content needs; giveBack later
  // trusts it to choose the list.
  const Head head{Head::object, static_cast<std::uint8_t>(k),
                  static_cast<std::uint32_t>(content.size()), geometry::checksum(content, id)};
  head.store(buffer_.data());
  std::copy(content.begin(), content.end(), buffer_.begin() + headSize);
  if (checksum) {
    *checksum = head.checksum;
  }
  return result(file_.write(place * unit, buffer_.data(), headSize + content.size()));
}

ResultT ObjectFile::write(std::uint32_t id, std::span<const std::byte> content,
                          std::uint32_t* checksum) {
  // The header goes first, so that the end and the free lists in the file already account for the
  // place when the object arrives. The id must name a place of the class that the content needs.
  const ResultT status = writeHeader();
  return status != 0 ? status : writePlace(id, sizeClass(content.size()), id, content, checksum);
}

// Leaves the header and the flush to the caller, so that several objects can share one finish.
// Undoing it takes a begin beforehand.
ResultT ObjectFile::add(std::span<const std::byte> content, std::uint32_t& id,
                        std::uint32_t* checksum) {
  if (!isOpen() || content.size() > maxObjectSize) {
    return Failed;
  }
  const unsigned k = sizeClass(content.size());
  std::uint32_t place = 0;
  if (take(k, place) != 0 || writePlace(place, k, place, content, checksum) != 0) {
    return Failed;
  }
  id = place;
  return 0;
}

ResultT ObjectFile::giveBack(std::span<const std::uint32_t> ids) {
  for (const std::uint32_t place : ids) {
    Head head;
    if (readHead(place, head) != 0) {
      return Failed;
    }
    // A place that is already free is passed over, so giving an id back twice does not chain it
    // into the list twice.
    if ((head.state != Head::object && head.state != Head::elsewhere) ||
        head.k >= header_.free.size()) {
      continue;
    }
    // A link owns the place it points to, so both are freed. A link to 0 or to itself has no
    // second place.
    const bool hasOther = head.state == Head::elsewhere && head.value != 0 && head.value != place;
    if (setFree(place, head.k) != 0 || (hasOther && giveBack(std::span(&head.value, 1)) != 0)) {
      return Failed;
    }
  }
  return writeHeader();
}

ResultT ObjectFile::flush() {
  if (file_.flush() == FileError::none) {
    return 0;
  }
  isUncertain_ = true;  // the system may have given up what it could not write
  return Failed;
}

ResultT ObjectFile::finish(std::uint32_t level) {
  const ResultT status = writeHeader();
  // The stricter of the two levels counts: from 2 on the change is flushed, below that the header
  // is just handed to the system.
  return status == 0 && std::max(level, securityLevel_) >= 2 ? flush() : status;
}

ResultT ObjectFile::store(std::uint32_t& id, std::span<const std::byte> content) {
  if (!isOpen() || content.size() > maxObjectSize) {
    return Failed;
  }
  if (id != 0) {
    return replace(id, content);
  }
  begin();
  std::uint32_t place = 0;
  if (add(content, place) != 0 || finish() != 0) {
    takeBack();
    return Failed;
  }
  // Set only after finish, so a failed store leaves the caller's id at 0.
  id = place;
  return 0;
}

ResultT ObjectFile::replace(std::uint32_t id, std::span<const std::byte> content) {
  Head head;
  if (readHead(id, head) != 0 || (head.state != Head::object && head.state != Head::elsewhere)) {
    return Failed;
  }
  const std::uint32_t old = head.state == Head::elsewhere ? head.value : 0;
  const std::uint64_t first = id * unit;
  const std::uint64_t last = first + headSize + content.size() - 1;
  const unsigned k = sizeClass(content.size());
  // In place only if the bytes fit and lie within one sector, which reaches the disk whole or not
  // at all. For id 7 the place starts at byte 448: 40 bytes of content end at 503, in the same
  // sector; 60 bytes end at 523, in the next one, and go elsewhere.
  if (k <= head.k && first / sector == last / sector) {
    // Writing here also replaces a link, if the id had one; its old target is freed below.
    if (writePlace(id, head.k, id, content) != 0) {
      return Failed;
    }
  } else {
    // Longer than what reaches the disk in one piece: first the bytes, then the link to them.
    begin();
    std::uint32_t place = 0;
    // The header must be on the disk before the link, or an old free list could offer the new
    // place again. Until the link is written, the id still leads to the old content, so everything
    // so far can be taken back.
    if (take(k, place) != 0 || writePlace(place, k, id, content) != 0 || writeHeader() != 0 ||
        flush() != 0) {
      takeBack();
      return Failed;
    }
    // Keeps head.k, because the place at the id retains its size though it now holds only a link.
    if (writeLink(id, {Head::elsewhere, head.k, place}) != 0) {
      return Failed;  // which of the two contents it has is not known: both stay
    }
  }
  if (old == 0) {
    return finish();
  }
  // What the old bytes took is free when nothing on the disk names it any more.
  const ResultT status = flush();
  return status != 0 ? status : giveBack(std::span(&old, 1));
}

ResultT ObjectFile::remove(std::uint32_t id) {
  if (!isOpen()) {
    return Failed;
  }
  // There is nothing to remove for such an id, and that counts as success.
  if (id == 0 || id >= header_.end) {
    return 0;
  }
  const ResultT status = giveBack(std::span(&id, 1));
  return status != 0 ? status : finish();
}

}  // namespace surveyjob::geometry
