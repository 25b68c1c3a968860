// How the parts of a quad tree come from the object file and go back there.
//
// A part (a node, a page of a table) is never written over: storing a tree writes what has changed
// to new places, then the root, and only then gives the old places back. So a process killed at
// any moment leaves the tree as it was stored last. Who names a part keeps the checksum of its
// bytes too, so that a power cut that has kept the name but not the part is noticed.
#pragma once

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
  std::uint32_t place = 0;     // as the tree was stored last, 0 for a new part
  std::uint32_t newPlace = 0;  // while the tree is being stored
  bool isChanged = false;
};

class TreeStorage {
public:
  explicit TreeStorage(GMP::DataFileC* file) : file_(file) {}

  GMP::DataFileC* file() const { return file_.get(); }
  /// The bytes of a part, which stay until the next call.
  std::span<const std::byte> read(PartLink link);

  /// Makes sure that so many parts can be dropped without asking for memory.
  void expectDrops(std::size_t count);
  /// The tree does without this part from now on.
  void drop(const TreePart& part) noexcept;

  // Storing: take places for all changed parts, write them, write the root, done.
  void begin();
  void take(TreePart& part, std::size_t size);
  PartLink write(const TreePart& part, std::span<const std::byte> content);
  /// Writes the root, whose number is 0 before the first time, and flushes when `level` asks for
  /// it: from then on the file has the new tree.
  void finish(std::uint32_t& root, std::span<const std::byte> content, std::uint32_t level);
  /// After a failure before `finish`: the parts stay changed and have their old places.
  void cancel() noexcept;

private:
  ObjectFile& objects() const;
  void forgetNewPlaces() noexcept;

  GMP::RefCountPtrC<GMP::DataFileC> file_;
  ObjectFile::Header before_;
  std::vector<TreePart*> taken_;
  std::vector<std::uint32_t> dropped_;  // places that the stored tree still names
};

}  // namespace surveyjob::geometry
