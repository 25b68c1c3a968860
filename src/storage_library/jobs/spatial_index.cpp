/*
 * Keeps three quad trees in step with a job's records and answers searches by place. Searches and
 * changes get their tree from prepare, which uses what is in memory, loads the index file, or
 * fills new trees from the registered sources. A change marks the file, registers its undo with
 * the job and then touches the tree. Damage met on the way sets needsBuilding_, which makes a
 * later prepare start anew from the records. At the end store must run before the control file is
 * written, since it settles the header ids, and close after it, since it takes the mark away.
 */
#include "storage_library/jobs/spatial_index.h"

#include <surveyjob/storage.h>

#include <algorithm>
#include <new>

#include "geometry/access.h"
#include "platform/bytes.h"
#include "platform/file.h"
#include "storage_library/jobs/call.h"
#include "storage_library/jobs/file_attempts.h"
#include "storage_library/jobs/job.h"
#include "storage_library/jobs/release.h"
#include "storage_library/schema/record_values.h"

namespace surveyjob::storage {

namespace {

using GMP::ResultT;

constexpr std::uint32_t rectangles = 30;  // every type of them

// One value for the process. It is read when a tree is adopted, so trees already in use keep their
// number; 0 leaves the tree's own default.
std::uint32_t nodeCapacity = 0;

struct TreeKind {
  std::uint8_t datum;
  std::uint8_t system;
};
// The position in this table is the tree's number, and also its place in quadTreeHeaders. Another
// order would give the trees of existing files to the wrong kinds of coordinates.
constexpr TreeKind treeKinds[] = {{0, 2}, {1, 3}, {2, 3}};

constexpr std::size_t headerSize = 9;
using TreeHeader = std::array<std::byte, headerSize>;

// The puts fill all 9 bytes, 4 for the id and 5 single ones, so the array needs no clearing. Tree
// 1 with id 7 ends in the bytes 1, 3, 0.
TreeHeader treeHeader(int tree, std::uint32_t id) {
  TreeHeader header;
  platform::ByteWriter writer(header.data());
  writer.put<std::uint32_t>(id);
  writer.put<std::uint8_t>(jobRelease.format);
  writer.put<std::uint8_t>(jobRelease.secondFormat);
  writer.put<std::uint8_t>(treeKinds[tree].datum);
  writer.put<std::uint8_t>(treeKinds[tree].system);
  writer.put<std::uint8_t>(0);
  return header;
}

// A positive result also becomes invalidData here; next therefore handles the end of a search
// before it asks this function.
Status statusOf(ResultT result) {
  return result == 0                  ? Status::ok
         : result == GMP::OutOfMemory ? Status::noMemory
         : result == GMP::NotFinite   ? Status::spatialIndexRefused
                                      : Status::invalidData;
}

// While all objects are read, the record files stand elsewhere.
class KeepPositions {
public:
  explicit KeepPositions(Job& job) : job_(job) {
    for (int number = 0; number < fileCount; ++number) {
      records_[number] = job.file(number).currentRecord;
      types_[number] = job.file(number).recordType;
    }
  }
  // Done in the destructor, so that the positions come back also when a source fails or throws.
  ~KeepPositions() {
    for (int number = 0; number < fileCount; ++number) {
      job_.file(number).currentRecord = records_[number];
      job_.file(number).recordType = types_[number];
    }
  }
  KeepPositions(const KeepPositions&) = delete;
  KeepPositions& operator=(const KeepPositions&) = delete;

private:
  Job& job_;
  std::array<std::uint32_t, fileCount> records_;
  std::array<std::uint8_t, fileCount> types_;
};

}  // namespace

SpatialSources spatialSources;

// ---- The file

// Opens X22 and loads its trees, as far as it can be trusted.
bool SpatialIndex::load() {
  file_ = new GMP::DataFileC;
  if (!file_) {
    // Thrown, not returned as false: false would tell prepare that the file is of no use and start
    // a building.
    throw std::bad_alloc();
  }
  const std::string path = job_.path(spatialIndexFile);
  if (withHandles(path, [&] { return file_->Open(path.c_str()); }) != 0) {
    return false;
  }
  (void)file_->SetSecurityLevel(level_);
  // A mark that is still there means that the last changes were not closed properly, so the trees
  // may lag behind the records.
  if (file_->IsMarked()) {
    return false;
  }
  for (int number = 0; number < treeCount; ++number) {
    // An id of 0 means that no such tree was stored. It stays null here, and prepare makes an
    // empty one when it is asked for.
    const std::uint32_t id = job_.project.quadTreeHeaders[number];
    if (id != 0 && !loadTree(number, id)) {
      return false;
    }
  }
  return true;
}

bool SpatialIndex::loadTree(int number, std::uint32_t headerId) {
  GMP::DataObjectC object;
  TreeHeader stored;
  // The size is checked before reading, so a shorter object counts as damage.
  if (file_->GetObjectByID(headerId, object) < 0 || object.GetSize() < headerSize ||
      object.Read(stored.data(), headerSize) < 0) {
    return false;
  }
  platform::ByteReader reader(stored);
  const std::uint32_t id = reader.take<std::uint32_t>();
  const bool hasOtherFormat = reader.take<std::uint8_t>() != jobRelease.format;
  const bool hasOtherSecondFormat = reader.take<std::uint8_t>() != jobRelease.secondFormat;
  // One matching format byte is enough. With 4 and 0 expected, a header with 4 and 1 is accepted
  // and one with 3 and 1 is refused.
  if (hasOtherFormat && hasOtherSecondFormat) {
    return false;
  }
  auto tree = std::make_unique<GMP::QuadTreeC>();
  if (tree->Load(id, file_.get()) != 0) {
    return false;
  }
  adopt(number, std::move(tree));
  return true;
}

// Takes over the tree, in place of any former one under that number, and gives it the settings
// that must hold before objects are added.
void SpatialIndex::adopt(int number, std::unique_ptr<GMP::QuadTreeC> tree) {
  tree->SetSecurityLevel(level_);
  if (nodeCapacity != 0) {
    tree->SetNumObjectsPerNode(rectangles, nodeCapacity);
  }
  trees_[number] = std::move(tree);
}

void SpatialIndex::forget() {
  // The trees go before the file they belong to is closed. What they had not stored is lost, but a
  // mark in the file stays, so a later load refuses it and the index is built anew.
  for (auto& tree : trees_) {
    tree.reset();
  }
  if (file_) {
    (void)file_->Close();
  }
  file_ = nullptr;
  isMarked_ = false;
}

Status SpatialIndex::prepare(int number, bool toChange) {
  if (number < 0 || number >= treeCount) {
    return Status::invalidData;
  }
  // A record file that was missing during the last building is open now, so its objects can be
  // brought in. fill resets missingFile_, which keeps this from repeating without a new gap.
  needsBuilding_ |= missingFile_ != 0 && job_.state(missingFile_) == FileState::open;
  // Trees without a file will do for a search. A change needs the file, since the mark must reach
  // it first. Asking for tree 0 is enough, because fill makes all three.
  const bool isReady = file_ || (trees_[0] && !toChange);  // built where the disk takes no file
  if (!isReady || needsBuilding_) {
    forget();
    try {
      // When a building is due, the old file is not even loaded. Otherwise a failed load leads
      // here, and what it left behind is dropped before the file is replaced.
      if (needsBuilding_ || !load()) {
        forget();
        Status status = build();
        // A search can do with trees in memory alone. They are accepted if no record file was
        // missing while they were filled; otherwise the search gets cannotWriteFile.
        if (status == Status::cannotWriteFile && !toChange) {
          forget();
          const Status filled = fill(nullptr);
          status = filled == Status::ok && missingFile_ != 0 ? status : filled;
        }
        if (status != Status::ok) {
          forget();
          return status;
        }
        needsBuilding_ = false;
      }
    } catch (...) {
      forget();  // a tree that is missing would pass for an empty one
      throw;
    }
    if (file_) {
      job_.setState(spatialIndexFile, FileState::open);
    }
  }
  if (!trees_[number]) {  // a sound index without such objects
    // Its header id is 0, so storeTree makes a header when the job is closed.
    adopt(number, std::make_unique<GMP::QuadTreeC>(file_.get()));
  }
  return Status::ok;
}

// The new index is made beside the old one and takes its place when it is complete. It is marked
// until the control file names its trees.
Status SpatialIndex::build() {
  const std::string path = job_.path(spatialIndexFile);
  const std::string draft = path + "~";
  (void)platform::removeFile(draft);
  GMP::RefCountPtrC<GMP::DataFileC> file = new GMP::DataFileC;
  if (!file) {
    return Status::noMemory;
  }
  // This status is what lets prepare fall back to trees in memory.
  if (withHandles(draft, [&] { return file->Create(draft.c_str()); }) != 0) {
    return Status::cannotWriteFile;
  }
  (void)file->SetSecurityLevel(0);  // one flush at the end is enough
  // The trees go first, then the file is closed, and then the draft can be removed.
  struct Attempt {                  // leaves nothing behind when it fails or memory runs out
    SpatialIndex& index;
    GMP::DataFileC& file;
    const std::string& draft;
    bool isComplete = false;
    ~Attempt() {
      if (!isComplete) {
        for (auto& tree : index.trees_) {
          tree.reset();
        }
        (void)file.Close();
        (void)platform::removeFile(draft);
      }
    }
  } attempt{*this, *file, draft};

  if (const Status status = fill(file.get()); status != Status::ok) {
    return status;
  }
  // Zeros make storeTree create new headers. The ids are kept here until the new file is in place,
  // so a failure before that leaves those of the project alone.
  std::array<std::uint32_t, treeCount> headers = {};
  for (int number = 0; number < treeCount; ++number) {
    if (const ResultT result = storeTree(*file, number, headers[number]); result < 0) {
      return result == GMP::OutOfMemory ? Status::noMemory : Status::cannotWriteFile;
    }
  }
  (void)file->SetSecurityLevel(level_);
  // Set before the file gets its real name: if the process ends after the renaming, the control
  // file still has the old ids, and the mark keeps load from following them into the new file.
  if (file->SetMark(true) < 0) {
    return Status::cannotWriteFile;
  }
  // The trees belong to the object that has the file open: it is opened anew under its name.
  for (auto& tree : trees_) {
    tree.reset();
  }
  if (file->Close() < 0 || patiently([&] {
                             return renameFile(draft, path, platform::Existing::replace);
                           }) != platform::FileError::none ||
      file->Open(path.c_str()) != 0) {
    return Status::cannotWriteFile;
  }
  // From here on the guard must not act: it would close the file that is now in use.
  attempt.isComplete = true;
  (void)platform::flushDirectory(job_.directory);
  file_ = file;
  (void)file_->SetSecurityLevel(level_);
  // Tells mark that nothing needs writing, and close that there is a mark to take away.
  isMarked_ = true;
  needsBuilding_ = false;
  for (int number = 0; number < treeCount; ++number) {
    // The ids reach the project here and the control file later. The trees are read back, since
    // the ones that were filled have been dropped.
    job_.project.quadTreeHeaders[number] = headers[number];
    if (!loadTree(number, headers[number])) {
      needsBuilding_ = true;
      return Status::cannotWriteFile;
    }
  }
  return Status::ok;
}

// New trees with all objects.
Status SpatialIndex::fill(GMP::DataFileC* file) {
  // Declared first, so that the record files are put back on each way out.
  const KeepPositions positions(job_);
  // Reset before the sources run, because gaps are reported through leaveGap while they read.
  hasGap_ = false;
  missingFile_ = 0;
  for (int number = 0; number < treeCount; ++number) {
    adopt(number, std::make_unique<GMP::QuadTreeC>(file));
  }
  const SpatialSink sink = [&](int tree, const GMP::QuadTreeObjectC& object) {
    // noTree is 5 and falls outside 0 to 2: such an object is passed over and the building goes
    // on.
    if (tree < 0 || tree >= treeCount) {
      return Status::ok;
    }
    const ResultT result = trees_[tree]->AddObject(object);
    // An object without a finite place is left out, so one such record doesn't keep the whole
    // index from being built. In change the same result refuses the record.
    return result == GMP::NotFinite ? Status::ok : statusOf(result);
  };
  // A source that is not set is skipped. The first failure ends the filling, and the caller drops
  // the trees.
  for (SpatialSource source : {spatialSources.points, spatialSources.features}) {
    if (source) {
      if (Status status = source(job_, sink); status != Status::ok) {
        return status;
      }
    }
  }
  return Status::ok;
}

// With its header, which is made when its id is 0.
ResultT SpatialIndex::storeTree(GMP::DataFileC& file, int number, std::uint32_t& headerId) {
  GMP::DataObjectC object;
  // The tree is stored before its header, which needs the tree's id.
  ResultT result = trees_[number]->Store();
  if (result >= 0) {
    // An existing header is written over under its old id, so the reference in the control file
    // stays good. A new one first has to be tied to the file.
    result = headerId != 0 ? file.GetObjectByID(headerId, object) : object.SetDataFile(&file);
  }
  if (result >= 0) {
    const TreeHeader header = treeHeader(number, trees_[number]->GetID());
    result = object.Write(header.data(), header.size());
  }
  if (result >= 0) {
    result = object.Store();
  }
  if (result >= 0) {
    // Handed out after all steps have succeeded; until then the caller's id is unchanged.
    headerId = object.GetID();
  }
  return result;
}

Status SpatialIndex::mark() {
  // The mark is written once for an open file; later changes stop here. Callers must have file_
  // set.
  if (isMarked_) {
    return Status::ok;
  }
  if (file_->SetMark(true) < 0) {
    return Status::cannotWriteFile;
  }
  isMarked_ = true;
  return Status::ok;
}

// ---- Changes

// For a change that no action takes back: if the index is built anew before the call fails, it has
// that change.
void SpatialIndex::buildAfterFailure() {
  job_.onFailure([this] { needsBuilding_ = true; });
}

Status SpatialIndex::leaveMarked() {
  // Counted before the outcome is known, so a change that fails also gives another number.
  ++changeMark_;
  // Needed besides the flag below: the index may be built during this call, which clears the flag,
  // and the call may then fail and take the records back.
  buildAfterFailure();
  needsBuilding_ = true;
  if (file_) {
    return mark();
  }
  // Not in use so far: without a file the next use builds the index anyway.
  const std::string path = job_.path(spatialIndexFile);
  // needsBuilding_ ends with this object. If the process ends early, the mark in the file is what
  // tells the next opening, so an existing file has to get one.
  if (isMarked_ || !platform::fileExists(path)) {
    return Status::ok;
  }
  GMP::RefCountPtrC<GMP::DataFileC> file = new GMP::DataFileC;
  if (!file) {
    return Status::noMemory;
  }
  if (withHandles(path, [&] { return file->Open(path.c_str()); }) != 0) {  // damaged
    // Removing it serves the same end as a mark, since a missing index is built from the records
    // too.
    return platform::removeFile(path) == platform::FileError::none ? Status::ok
                                                                   : Status::cannotWriteFile;
  }
  const ResultT result = file->SetMark(true);
  (void)file->Close();
  // Remembered although the file is closed again, so further calls return early. close leaves this
  // mark alone while file_ is null.
  isMarked_ = result >= 0;
  return isMarked_ ? Status::ok : Status::cannotWriteFile;
}

Status SpatialIndex::change(int tree, const Action& action, Action undo) {
  if (tree == noTree) {
    return Status::ok;
  }
  ++changeMark_;
  if (!isOn) {
    return leaveMarked();
  }
  // The tree was found damaged earlier in the same call. Building now would read records that the
  // call may still change, so it is put off, and a failure asks for it again.
  if (needsBuilding_ && damagedIn_ == Call::current()) {
    buildAfterFailure();
    return Status::ok;
  }
  // Asks for a tree with a file behind it; one that is in memory alone is replaced.
  Status status = prepare(tree, true);
  if (status == Status::ok && mark() != Status::ok) {
    forget();  // it may have been opened before the disk took writes
    status = prepare(tree, true);
    if (status == Status::ok) {
      status = mark();
    }
  }
  if (status != Status::ok) {
    return status;
  }
  // First, since there may be no memory for it. Nothing happens where nothing was changed.
  job_.onFailure([this, tree, undo = std::move(undo)] {
    // If it is in doubt what the record files hold, undoing the change could part the tree from
    // them, so the index is built from what is really there. The tree is looked up by number,
    // since it may have been replaced since the change.
    const bool isInDoubt = job_.isInDoubt(pointFile) || job_.isInDoubt(featureFile);
    if (isInDoubt || !trees_[tree] || undo(*trees_[tree]) != 0) {
      needsBuilding_ = true;
    }
  });
  status = statusOf(action(*trees_[tree]));
  if (status == Status::invalidData) {
    // A damaged node is no reason to refuse a record. When this call is over, the records tell all
    // that it changes.
    needsBuilding_ = true;
    damagedIn_ = Call::current();
    return Status::ok;
  }
  // Lack of memory or a refused coordinate goes back to the caller; the undo registered above runs
  // if the call then fails.
  return status;
}

// The undo holds a copy of the object, because it may run long after this function has returned.
// The action runs inside change and can do with a reference.
Status SpatialIndex::add(int tree, const GMP::QuadTreeObjectC& object) {
  return change(
      tree, [&](GMP::QuadTreeC& in) { return in.AddObject(object); },
      [object](GMP::QuadTreeC& in) { return in.RemoveObject(object); });
}

Status SpatialIndex::remove(int tree, const GMP::QuadTreeObjectC& object) {
  return change(
      tree, [&](GMP::QuadTreeC& in) { return in.RemoveObject(object); },
      [object](GMP::QuadTreeC& in) { return in.AddObject(object); });
}

Status SpatialIndex::update(int oldTree, const GMP::QuadTreeObjectC& old, int newTree,
                            const GMP::QuadTreeObjectC& updated) {
  // Within one tree a single step moves the object, and its undo swaps the two. If both are
  // noTree, change returns at once.
  if (oldTree == newTree) {
    return change(
        newTree, [&](GMP::QuadTreeC& in) { return in.UpdateObject(old, updated); },
        [old, updated](GMP::QuadTreeC& in) { return in.UpdateObject(updated, old); });
  }
  // Added first: only that can be refused.
  const Status status = add(newTree, updated);
  // From tree 0 to 2 the object goes into 2 and then out of 0. If either side is noTree, that half
  // does nothing. If the removal fails, the undo of the adding is already registered.
  return status == Status::ok ? remove(oldTree, old) : status;
}

// ---- Searches

Status SpatialIndex::search(int tree, const Action& action) {
  Status status = prepare(tree);
  if (status != Status::ok) {
    return status;
  }
  const ResultT result = action(*trees_[tree]);
  // Lack of memory says nothing about the tree, so it must not set off a building.
  if (result == 0 || result == GMP::OutOfMemory) {
    return statusOf(result);
  }
  if (result == GMP::NotFinite) {  // nothing is near to no place
    return Status::notFound;
  }
  needsBuilding_ = true;  // a damaged node: build the index and ask once more
  status = prepare(tree);
  if (status != Status::ok) {
    return status;
  }
  // A second failure ends the search with notFound, so a query that can't succeed doesn't build
  // the index over and over.
  return action(*trees_[tree]) == 0 ? Status::ok : Status::notFound;
}

Status SpatialIndex::query(int tree, std::uint32_t types, const GMP::EnvelopeC& envelope,
                           GMP::QuadTreeIteratorC& iterator) {
  return search(tree,
                [&](GMP::QuadTreeC& in) { return in.QueryObjects(types, envelope, iterator); });
}

Status SpatialIndex::closest(int tree, std::uint32_t types, const GMP::EnvelopeC& envelope,
                             const GMP::Point3DC& point, GMP::QuadTreeIteratorC& iterator) {
  return search(tree, [&](GMP::QuadTreeC& in) {
    return in.GetClosestObjects(types, envelope, point, iterator);
  });
}

Status SpatialIndex::next(int tree, GMP::QuadTreeIteratorC& iterator,
                          GMP::QuadTreeObjectC& object) {
  // Two rounds at most: the second comes after a damaged node and has the index built first.
  for (bool isAgain = false;; isAgain = true) {
    // With the switch off, changes keep needsBuilding_ set. Building for each object fetched would
    // be wasted then, so the search goes on in the trees at hand.
    if (!trees_[tree] || (needsBuilding_ && isOn) || isAgain) {
      if (Status status = prepare(tree); status != Status::ok) {
        return status;
      }
    }
    // The tree may have been replaced since the last object, so the iterator is tied to the
    // present one before it moves.
    ResultT result = geometry::Access::goOn(iterator, *trees_[tree]);
    if (result >= 0) {
      result = iterator.Next(object);
    }
    if (result >= 0 || result == GMP::OutOfMemory || isAgain) {
      // A result above 0 is the regular end of the search and no failure.
      return result > 0 ? Status::noMoreRecords : statusOf(result);
    }
    needsBuilding_ = true;  // a damaged node
  }
}

// ---- The end

Status SpatialIndex::store() {
  // Without a mark no change has touched the trees. With a building due, storing them would keep
  // what is known to be wrong.
  if (!file_ || !isMarked_ || needsBuilding_) {
    return Status::ok;  // nothing has changed, or nothing of it is of use
  }
  for (int number = 0; number < treeCount; ++number) {
    if (!trees_[number]) {
      continue;
    }
    // The id is passed by reference, so a tree stored for the first time enters its new header
    // into the project, from where the control file takes it.
    const ResultT result = storeTree(*file_, number, job_.project.quadTreeHeaders[number]);
    if (result < 0) {
      return result == GMP::OutOfMemory ? Status::noMemory : Status::cannotClose;
    }
  }
  return Status::ok;
}

Status SpatialIndex::close(bool isStored) {
  Status status = Status::ok;
  // If any of these fails, the mark stays and the next opening builds the index. A gap counts too,
  // since the records that were missed may be readable by then.
  const bool isSound = isStored && !needsBuilding_ && !hasGap_;
  if (file_ && isMarked_ && isSound && file_->SetMark(false) < 0) {
    status = Status::cannotClose;
  }
  // Trees and file are let go even if the mark could not be taken away.
  forget();
  return status;
}

void SpatialIndex::setSecurityLevel(std::uint32_t level) {
  // Kept for files and trees that are opened later, then passed on to those in use.
  level_ = level;
  if (file_) {
    (void)file_->SetSecurityLevel(level);
  }
  for (auto& tree : trees_) {
    if (tree) {
      tree->SetSecurityLevel(level);
    }
  }
}

}  // namespace surveyjob::storage

using surveyjob::storage::noTree;

int KV7_CrsQuadTree(std::uint32_t systemKind, std::uint32_t datumKind) {
  for (int number = 0; number < 3; ++number) {
    // Both kinds must match the same row: system 3 with datum 2 gives tree 2, while system 2 with
    // datum 1 matches none and gives noTree.
    if (surveyjob::storage::treeKinds[number].system == systemKind &&
        surveyjob::storage::treeKinds[number].datum == datumKind) {
      return number;
    }
  }
  return noTree;
}

int KV7_PointQuadTree(const KV7_COORD& point) {
  // Asked first, so a point without a place stays out of the trees even if its two kinds name one.
  return point.coordinateClass == surveyjob::storage::classWithoutPlace
             ? noTree
             : KV7_CrsQuadTree(point.CSysK, point.DatmK);
}

void KV7_SetQuadTreeNodeCapacity(std::uint32_t capacity) {
  surveyjob::storage::nodeCapacity = capacity;
}
