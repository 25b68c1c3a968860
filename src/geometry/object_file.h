// The object file: a file of objects of up to 15,360 bytes, known by number. Parts of large
// geometries (X24) and the nodes of spatial indexes (X22) are kept in such files.
//
//   header, 64 bytes:
//     0  u32  mark "GOBF"
//     4  u8   version, 1
//     5  u8   the owner's mark, 0 or 1
//     6  u16  0
//     8  u32  end of the file, in units of 64 bytes
//    12  9 x u32  first free place of each size
//    48  12 x u8  0
//    60  u32  checksum of the 60 bytes before
//
//   then places of 64 x 2^k bytes, k from 0 to 8:
//     0  u8   state: 1 free, 2 an object, 3 an object whose bytes are in another place
//     1  u8   k
//     2  u16  0
//     4  u32  the object's size; of a free place the next free one of its size, or 0; of an object
//             elsewhere that place
//     8  u32  checksum of the object's number and its bytes, or else of this place and the field
//             before
//    12  u32  0
//    16  the bytes
//
// An object's number is its place in units of 64 bytes, so there is no table and opening reads the
// header alone. It is written once for many places, after them and before anything names them: a
// killed process costs room, never an object. The header may then be older than the places, and
// after a power cut newer, too. So a place is taken only if its own state says that it is free, and
// what lies behind the header's end is left alone. A damaged header costs the free room, and counts
// as marked.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "platform/file.h"
#include "surveyjob/geometry.h"

namespace surveyjob::geometry {

class ObjectFile {
public:
  static constexpr std::uint32_t maxObjectSize = 15'360;
  static constexpr std::uint32_t headSize = 16;  // of a place
  static constexpr std::size_t sizeClasses = 9;

  /// The k of the place that an object of this size takes.
  static unsigned sizeClass(std::size_t objectSize);

  /// What stands behind the interface's file.
  static ObjectFile& of(GMP::DataFileC& file) { return *file.file_; }

  GMP::ResultT create(const std::string& path);
  GMP::ResultT open(const std::string& path);
  void close();
  bool isOpen() const { return file_.isOpen(); }
  const std::string& path() const { return file_.path(); }
  /// Differs after the file was closed and another one opened, or the same one again.
  std::uint32_t session() const { return session_; }

  std::uint32_t securityLevel() const { return securityLevel_; }
  void setSecurityLevel(std::uint32_t level) { securityLevel_ = level; }
  bool isMarked() const { return header_.marked; }
  GMP::ResultT setMark(bool marked);

  /// The object's bytes, which stay until the next call.
  GMP::ResultT read(std::uint32_t id, std::span<const std::byte>& content,
                    std::uint32_t* checksum = nullptr);
  /// Stores a new object, when `id` is 0, or another content of an old one. Whatever happens in
  /// between, the object has the old content or the new one.
  GMP::ResultT store(std::uint32_t& id, std::span<const std::byte> content);
  /// Success too when there is no such object.
  GMP::ResultT remove(std::uint32_t id);

  // Many objects in one go: add them, and when something names them, give back those that they
  // replace. What was added since `begin` can be taken back until `finish`.

  void begin();
  GMP::ResultT add(std::span<const std::byte> content, std::uint32_t& id,
                   std::uint32_t* checksum = nullptr);
  /// In a place of that size that is somebody's already.
  GMP::ResultT write(std::uint32_t id, std::span<const std::byte> content,
                     std::uint32_t* checksum = nullptr);
  GMP::ResultT giveBack(std::span<const std::uint32_t> ids);
  /// Writes the header, and flushes when this level, or the file's own, asks for it.
  GMP::ResultT finish(std::uint32_t level = 0);
  void takeBack();

private:
  struct Header {
    std::uint32_t end = 1;
    std::array<std::uint32_t, sizeClasses> free{};
    bool marked = false;
    bool operator==(const Header&) const = default;
  };
  struct Head;
  struct Taken {  // a place that was free
    std::uint32_t place;
    std::uint8_t k;
  };

  GMP::ResultT take(unsigned k, std::uint32_t& place);
  GMP::ResultT setFree(std::uint32_t place, std::uint8_t k);
  GMP::ResultT readHead(std::uint32_t place, Head& head);
  GMP::ResultT writeLink(std::uint32_t place, Head head);  // its checksum, too
  GMP::ResultT writePlace(std::uint32_t place, unsigned k, std::uint32_t id,
                          std::span<const std::byte> content, std::uint32_t* checksum = nullptr);
  GMP::ResultT replace(std::uint32_t id, std::span<const std::byte> content);
  GMP::ResultT writeHeader(bool flushed = false);
  GMP::ResultT flush();

  platform::File file_;
  Header header_;
  Header written_;  // as it is in the file, unless `isUncertain_`
  bool isUncertain_ = false;
  std::uint32_t securityLevel_ = 0;
  std::uint32_t session_ = 1;
  std::uint32_t formerEnd_ = 1;    // before `begin`
  std::vector<Taken> taken_;       // since then
  std::vector<std::byte> buffer_;  // one place
};

}  // namespace surveyjob::geometry
