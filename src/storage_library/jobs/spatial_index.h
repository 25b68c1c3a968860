// The job's map: points and features by their place, in three quad trees in the object file X22.
//
// The index is derived from the records, and no record depends on it. Its trees live in memory and
// reach the file when the job is closed. Before the first change a mark reaches the file; a clean
// close takes it away last, after the control file names the trees. An X22 that is missing, marked
// or damaged is built anew from all objects at its first use.
//
// Each tree in use has a header object of 9 bytes in X22, and the control file holds its id:
//
//   0  u32  id of the tree     6  u8  datum kind: 0, 1, 2 for the trees 0, 1, 2
//   4  u8   4, the format      7  u8  coordinate-system kind: 2, 3, 3
//   5  u8   0                  8  u8  0
#pragma once

#include <surveyjob/geometry.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <memory>

#include "storage_library/schema/status.h"

struct KV7_COORD;

/// The tree of a coordinate, or of a geometry's coordinate-system and datum kind: 0, 1, 2, or
/// noTree.
int KV7_PointQuadTree(const KV7_COORD& point);
int KV7_CrsQuadTree(std::uint32_t systemKind, std::uint32_t datumKind);
/// How many rectangles go into a node of the trees that are loaded afterwards; 0: the usual number.
void KV7_SetQuadTreeNodeCapacity(std::uint32_t capacity);

namespace surveyjob::storage {

class Job;

/// For an object that is in no tree.
inline constexpr int noTree = 5;

/// Takes an object while the index is built. A status other than ok ends the building.
using SpatialSink = std::function<Status(int tree, const GMP::QuadTreeObjectC& object)>;
/// Gives all objects of a kind of records to the sink. Records that cannot be read are passed over.
using SpatialSource = Status (*)(Job& job, const SpatialSink& sink);

/// Who gives the objects: points and features. Filled at the start of the library.
struct SpatialSources {
  SpatialSource points = nullptr;
  SpatialSource features = nullptr;
};
extern SpatialSources spatialSources;

class SpatialIndex {
public:
  explicit SpatialIndex(Job& job) : job_(job) {}

  /// With the switch off no tree is touched; changes then leave the index marked, to be built anew.
  bool isOn = true;

  // Changes are taken back when the exported call fails; if that fails too, the index is built anew
  // at the next chance. With noTree nothing happens. An object that is there already is moved, one
  // that is not there counts as removed.
  //
  // The first use may read all points and features: files then stand where they stood, but their
  // iterations do not.

  /// spatialIndexRefused: a coordinate is not finite; invalidData: any other failure.
  Status add(int tree, const GMP::QuadTreeObjectC& object);
  Status remove(int tree, const GMP::QuadTreeObjectC& object);
  /// Also from one tree to another.
  Status update(int oldTree, const GMP::QuadTreeObjectC& old, int newTree,
                const GMP::QuadTreeObjectC& updated);
  /// For a change that cannot be told, since the old object is not known.
  Status leaveMarked();
  /// Something is missing from what is being built. When the job is opened next, it may be readable
  /// again, so the index is then built once more. A record file that could not even be opened is
  /// missed only until it is open.
  void leaveGap(int missingFile = 0) {
    hasGap_ = true;
    missingFile_ = std::max(missingFile_, missingFile);
  }
  /// Another number after each change.
  std::uint64_t changeMark() const { return changeMark_; }

  /// As GMP::QuadTreeC::QueryObjects. notFound: the query failed.
  Status query(int tree, std::uint32_t types, const GMP::EnvelopeC& envelope,
               GMP::QuadTreeIteratorC& iterator);
  /// As GMP::QuadTreeC::GetClosestObjects.
  Status closest(int tree, std::uint32_t types, const GMP::EnvelopeC& envelope,
                 const GMP::Point3DC& point, GMP::QuadTreeIteratorC& iterator);

  /// The next object of such a search. It goes on when the index was built anew meanwhile, or has
  /// to be now. noMoreRecords: that was all.
  Status next(int tree, GMP::QuadTreeIteratorC& iterator, GMP::QuadTreeObjectC& object);

  /// Makes a tree ready for use: loads it, makes it, or builds the whole index; only to search it
  /// also where the disk takes no file. invalidData: there is no such tree.
  Status prepare(int tree, bool toChange = false);

  // For the job. At its end the trees are stored, the control file names them, and then the mark is
  // taken away.

  Status store();
  Status close(bool isStored);
  void setSecurityLevel(std::uint32_t level);  // in the geometry library's numbers

private:
  static constexpr int treeCount = 3;
  using Action = std::function<GMP::ResultT(GMP::QuadTreeC&)>;

  bool load();
  bool loadTree(int number, std::uint32_t headerId);
  void adopt(int number, std::unique_ptr<GMP::QuadTreeC> tree);
  void forget();
  Status build();
  Status fill(GMP::DataFileC* file);
  GMP::ResultT storeTree(GMP::DataFileC& file, int number, std::uint32_t& headerId);
  Status mark();
  void buildAfterFailure();
  Status change(int tree, const Action& action, Action undo);
  Status search(int tree, const Action& action);

  Job& job_;
  GMP::RefCountPtrC<GMP::DataFileC> file_;
  std::array<std::unique_ptr<GMP::QuadTreeC>, treeCount> trees_;
  std::uint32_t level_ = 2;
  std::uint64_t changeMark_ = 0;
  bool isMarked_ = false;       // by this process since the job was opened
  bool needsBuilding_ = false;  // what the file has is of no use any more
  bool hasGap_ = false;
  int missingFile_ = 0;
  std::uint32_t damagedIn_ = 0;  // the call that met a damaged node
};

}  // namespace surveyjob::storage
