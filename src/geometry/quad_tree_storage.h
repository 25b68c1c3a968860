// How the parts of a quad tree come from the object file and go back there.
//
// A part (a node, a page of a table) is never written over: storing a tree writes what has changed
// to new places, then the root, and only then are the old places free. So a process killed at any
// moment leaves the tree as it was stored last. Who names a part keeps the checksum of its bytes
// too, so that a power cut that has kept the name but not the part is noticed.
//
// Some free places are kept at hand for the next time and given back to the file in the end. Thus
// storing a single change writes just its parts and the root.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "geometry/object_file.h"
#include "surveyjob/geometry.h"

namespace surveyjob::geometry {

/// Thrown inside a tree and caught at its border.
struct TreeFailure {
  GMP::ResultT result = GMP::Failed;
};

/// Where a part stands in the file. Place 0: there is none.
struct PartLink {
  std::uint32_t place = 0;
  std::uint32_t checksum = 0;
};

struct TreePart {
  std::uint32_t place = 0;  // as the tree was stored last, 0 for a new part
  std::uint16_t size = 0;   // of the bytes there
  bool isChanged = false;
};

class TreeStorage {
public:
  explicit TreeStorage(GMP::DataFileC* file) : file_(file) {}
  ~TreeStorage();
  TreeStorage(const TreeStorage&) = delete;
  TreeStorage& operator=(const TreeStorage&) = delete;

  /// The bytes of the root, and those of a part, stay until the next call.
  std::span<const std::byte> readRoot(std::uint32_t root);
  std::span<const std::byte> read(PartLink link);

  /// Makes sure that so many parts can be dropped without asking for memory.
  void expectDrops(std::size_t count);
  /// The tree does without this part from now on.
  void drop(const TreePart& part) noexcept;

  /// Storing: write all changed parts, those that name others after these, then the root.
  void begin();
  PartLink write(TreePart& part, std::span<const std::byte> content);
  /// Writes the root, whose number is 0 before the first time, and flushes when `level` asks for
  /// it: from then on the file has the new tree.
  void finish(std::uint32_t& root, std::span<const std::byte> content, std::uint32_t level);
  /// After a failure before `finish`: the parts stay changed and have their old places.
  void cancel() noexcept;

private:
  struct Written {
    TreePart* part;
    std::uint32_t place;
    std::uint16_t size;
  };
  struct Place {
    std::uint32_t id;
    unsigned sizeClass;
  };
  struct Spares {  // free places of one size
    std::vector<std::uint32_t> ids;
    std::size_t taken = 0;  // from their end, for the parts that are being written
  };
  static constexpr std::size_t mostSpares = 64;

  ObjectFile& objects();
  void endWriting(bool spareAgain) noexcept;

  GMP::RefCountPtrC<GMP::DataFileC> file_;
  std::uint32_t session_ = 0;     // of the file; 0: not used yet
  std::vector<Written> written_;  // since `begin`
  std::vector<Place> dropped_;    // that the stored tree still names
  std::array<Spares, ObjectFile::sizeClasses> spares_;
};

}  // namespace surveyjob::geometry
