// Whatever fails on the way, an operation has changed nothing, says so, and succeeds when it is
// tried again: on a disk that is full or away, and without memory.
#include <surveyjob/surveyjob.h>

#include <filesystem>
#include <functional>
#include <sstream>

#include "interface/stored_job.h"
#include "support/disk.h"
#ifndef __SANITIZE_ADDRESS__  // which has its own operators
#include "support/failing_memory.h"
#endif

using namespace ODM;
using namespace surveyjob::test;

namespace {

// Points, lines and the rectangle that contentsOf asks for all name this one system, so the map
// queries are put in the system in which the objects were stored.
const CoordinateReferenceSystemC grid(3, 1, 2);

// North goes into x and east into y, so the point.x that contentsOf prints is the north that
// addPoint was given.
SDI::PositionC at(double north, double east) {
  SDI::PositionC position;
  position.GetImpl()->system = grid;
  position.GetImpl()->point = {north, east, 0};
  position.GetImpl()->coordinateClass = 35;
  return position;
}

DbTechnicalPointRefC addPoint(DbDatabaseC& database, const wchar_t* id, double north) {
  const DbAbstractPointRefC point = DbAbstractPointC::CreateAbstractPoint(&database);
  point->SetPointId(id);
  const DbTechnicalPointRefC position = DbTechnicalPointC::CreateTechnicalPoint(&database);
  position->SetAbstractPoint(point);
  position->SetPosition(at(north, 0));
  return position;
}

// Callers such as change() use the result without asking whether it is null, so the point has to
// exist; the model contains P1.
DbTechnicalPointRefC findPoint(const DbDatabaseC& database, const wchar_t* id) {
  const DbTechPointIdFilterC filter(id, false);
  return DbTechnicalPointExtentC(&database).SelectElement(&filter);
}

// A null pointer or a nonzero return code becomes std::bad_alloc, so that expectNothingChanged,
// which catches std::exception, sees a failure to build the line as a failed operation. The
// feature is created only when the line is complete.
void addLine(DbDatabaseC& database, const wchar_t* id, double length) {
  const GMP::RefCountPtrC<GMP::SpatialReferenceC> system = new GMP::ProjectedCoordinateSystemC;
  const GMP::RefCountPtrC<GMP::Polyline2DC> line =
      system ? new GMP::Polyline2DC(system.get()) : nullptr;
  GMP::LineC side;
  if (!line || side.Create({0, 0, 0}, {length, 0, 0}) != 0 || line->AddSegment(side) != 0) {
    throw std::bad_alloc();
  }
  system->SetCoordinateReferenceSystem(grid);
  const DbFeatureRefC feature = DbFeatureC::CreateFeature(&database);
  feature->SetFeatureId(id);
  feature->SetGeometry(line.get());
}

/// What is in a database, also on its map.
std::string contentsOf(DbDatabaseC& database) {
  // After change() on the model job the text holds 11 for the letters of "A. Surveyor", then the
  // norths 11, 20 and 30, two entries "line1", and "map 3 2".
  std::ostringstream text;
  commit([&] {
    // Only the length of the creator is recorded, so two names of equal length would look the same
    // here.
    text << WStringC<32>(database.GetJobObject()->GetCreator()).length() << ':';
    DbTechnicalPointIteratorC points;
    DbTechnicalPointExtentC(&database).SetupIterator(nullptr, points);
    for (DbTechnicalPointRefC each; points.Next(each);) {
      text << ' ' << each->GetPosition().GetImpl()->point.x;
    }
    DbFeatureIteratorC lines;
    DbFeatureExtentC(&database).SetupIterator(nullptr, lines);
    for (DbFeatureRefC each; lines.Next(each);) {
      const auto geometry = each->GetGeometry();
      // A cast from a null geometry gives null again, so a feature without a Polyline2DC is
      // written as "line0?" and does not stop the listing.
      const auto* const line = dynamic_cast<const GMP::Polyline2DC*>(geometry.get());
      const auto system = line ? line->GetSpatialReference() : nullptr;
      text << " line" << (line ? line->GetSegmentCount() : 0)
           << (system && system->GetReferenceEllipsoid() ? "" : "?");
    }
    // The rectangle is far larger than the coordinates in use, which lie between 0 and 30.
    // Counting the same objects again through it makes the text differ when the map and the
    // objects disagree.
    SDI::RectangleC everywhere;
    *everywhere.GetImpl() = {grid, {-1e4, -1e4, 0}, {1e4, 1e4, 0}};
    const DbTechPointRectangleFilterC pointsThere(everywhere);
    const DbFeatureRectangleFilterC linesThere(everywhere);
    text << " map " << DbTechnicalPointExtentC(&database).Count(&pointsThere) << ' '
         << DbFeatureExtentC(&database).Count(&linesThere);
  });
  return text.str();
}

struct Work {
  explicit Work(std::string in) : directory(std::move(in)) {
    connection.SelectStorageType(nullptr);
    connection.Connect(directory.c_str());
    database.UseConnection(&connection);
  }

  // A job that does not exist adds no line, so creating NEW or removing OTHER shows as a line more
  // or less.
  std::string contents() {
    std::string all;
    for (const char* const name : {"JOB", "NEW", "OTHER"}) {
      // Null is tested before the name is made a string, since a std::string must not be built
      // from a null pointer.
      const char* const open = database.GetDBName();
      if (open && std::string(open) == name) {
        // open() takes the job exclusively, so while it is open it is read through its own handle
        // and not opened a second time.
        all += std::string(name) + contentsOf(database) + '\n';
      } else if (std::filesystem::exists(directory + name + ".XCF")) {
        StoredJob closed(directory, name);
        all += std::string(name) + contentsOf(closed.database) + '\n';
      }
    }
    return all;
  }

  std::string directory;
  DbConnectionC connection;
  // Declared after the connection and therefore destroyed before it, because the database uses the
  // connection.
  DbDatabaseC database;
};

void open(Work& work) {
  work.database.Open("JOB", AS_Exclusive);
}
// One commit adds a point and a line, moves an existing point and changes the job itself, so a
// commit that was carried out in part would show in contentsOf.
void change(Work& work) {
  commit([&] {
    addPoint(work.database, L"P3", 30);
    addLine(work.database, L"L2", 20);
    findPoint(work.database, L"P1")->SetPosition(at(11, 0));
    work.database.GetJobObject()->SetCreator(L"A. Surveyor");
  });
}
void setLevel(Work& work, const wchar_t* level) {
  work.database.SetSpecificParameter("SecurityLevel", level);
}
// So that the changes of two files wait in memory.
void changeLater(Work& work) {
  open(work);
  // The level is set before the commit so that it already holds when the changes are made.
  // WriteWhatWaits starts from this state and sets another level.
  setLevel(work, L"LOW");
  commit([&] {
    const DbApplicationRefC application = DbApplicationC::CreateApplication(&work.database);
    application->SetApplId(L"Survey");
    addPoint(work.database, L"P3", 30)->SetCreatorApplication(application);
  });
}

// prepare runs undisturbed, run while something fails. After a failure run is called again on the
// same Work without another prepare, so it must be repeatable from the state a failed try leaves.
struct OperationT {
  const char* name;
  void (*prepare)(Work&);
  void (*run)(Work&);
};
const OperationT operations[] = {
    {"Open", [](Work&) {}, open},
    {"Commit", open, change},
    {"Close", [](Work& work) { open(work), change(work); },
     [](Work& work) { work.database.Close(); }},
    {"CloseWhatWaits", changeLater, [](Work& work) { work.database.Close(); }},
    {"WriteWhatWaits", changeLater, [](Work& work) { setLevel(work, L"HIGH"); }},
    {"Create", [](Work&) {}, [](Work& work) { work.connection.CreateDatabase("NEW"); }},
    {"Remove", [](Work&) {}, [](Work& work) { work.connection.RemoveDatabase("OTHER"); }},
};

class FailuresTest : public testing::TestWithParam<OperationT> {
protected:
  FailuresTest() {
    std::filesystem::remove_all(model);
    for (const char* const name : {"JOB", "OTHER"}) {
      // The job goes out of scope at the end of each round, so the model is closed before start()
      // copies its files.
      StoredJob job(model, name, Make::yes);
      commit([&] {
        const DbEllipsoidC prototype(L"WGS 84", 6378137, 1 / 298.257223563, 0, 0);
        const DbProjectionRefC projection = DbProjectionC::CreateProjection(&job.database);
        const DbUtmPrjParamC utm;
        projection->SetName(L"UTM");
        projection->SetProjectionParameters(&utm);
        const DbTransformationSetRefC set =
            DbTransformationSetC::CreateTransformationSet(&job.database);
        set->SetName(L"UTM");
        set->SetReferenceEllipsoid(DbEllipsoidC::CreateEllipsoid(&job.database, &prototype));
        set->SetProjection(projection);
        addPoint(job.database, L"P1", 10);
        addPoint(job.database, L"P2", 20);
        addLine(job.database, L"L1", 10);
      });
    }
  }

  std::unique_ptr<Work> start() {
    std::filesystem::remove_all(directory);
    std::filesystem::copy(model, directory);
    auto work = std::make_unique<Work>(directory);
    // The path is the same in each round, but the files behind it have just been replaced, so the
    // connection must not go by what it knew of them before.
    work->connection.forceDatabaseInfoRefresh(true);
    GetParam().prepare(*work);
    return work;
  }

  /// Runs the operation once while something fails and says whether it did.
  void expectNothingChanged(const std::function<bool(const std::function<void()>&)>& failing) {
    if (after.empty()) {
      // This Work ends with the statement and the next one with the block. No job is left open in
      // the directory when start() deletes and copies it again.
      before = start()->contents();
      const auto work = start();
      GetParam().run(*work);
      after = work->contents();
    }
    auto work = start();
    bool isDone = false;
    // The result says whether the failure was reached at all, not whether the operation failed.
    // The loops of the tests go on as long as it is true.
    hasFailed = failing([&] {
      try {
        GetParam().run(*work);
        isDone = true;
      } catch (const std::exception&) {
      }
    });
    // An operation may get over a failure and still finish; then the new contents are due,
    // otherwise exactly the old ones.
    EXPECT_EQ(work->contents(), isDone ? after : before);
    if (!isDone) {
      GetParam().run(*work);
    }
    // Closes everything first, so that the last comparison reads what has reached the files and
    // not what is still in memory.
    work = nullptr;
    EXPECT_EQ(Work(directory).contents(), after);
  }

  const std::string model = testDirectory() + "Failures/model/";
  const std::string directory = testDirectory() + "Failures/copy/";
  std::string before;
  // Empty until the first round has filled it. It cannot be empty afterwards, since JOB remains
  // under each operation and adds its line.
  std::string after;
  bool hasFailed = true;
};

TEST_P(FailuresTest, OfTheDiskChangeNothing) {
  for (const bool lasts : {false, true}) {
    hasFailed = true;
    // Moves the failure one call further each time. If an operation makes 12 calls, rounds 1 to 12
    // fail and round 13 runs undisturbed, which ends the loop.
    for (std::uint64_t call = 1; hasFailed && !HasFailure(); ++call) {
      SCOPED_TRACE(std::to_string(call) + (lasts ? " and all later ones" : ""));
      expectNothingChanged([&](const std::function<void()>& action) {
        // Lives only inside this function, so the comparison and the second try already have a
        // working disk.
        TestDisk disk(false);
        disk.failAt(call, surveyjob::platform::FileError::diskFull, 0, lasts);
        action();
        return disk.calls() >= call;
      });
    }
  }
}

#ifndef __SANITIZE_ADDRESS__
TEST_P(FailuresTest, OfMemoryChangeNothing) {
  // Up to 30 each allocation gets its turn, then the steps grow: 30 is followed by 32 and 60 by
  // 63. This keeps the number of rounds small for operations with many allocations.
  for (std::uint64_t allocation = 1; hasFailed && !HasFailure();
       allocation += 1 + allocation / 30) {
    SCOPED_TRACE(allocation);
    expectNothingChanged(
        [&](const std::function<void()>& action) { return failingAt(allocation, action); });
  }
}
#endif

using surveyjob::platform::FileCall;

/// Lets one kind of calls fail for files that end so.
class FailingFiles : public ScopedHook {
public:
  FailingFiles(FileCall call, std::string ending) : call_(call), ending_(std::move(ending)) {}

private:
  Verdict before(const surveyjob::platform::FileEvent& event) override {
    // The whole ending counts: a path that ends in ".XCF~" does not end in ".XCF", so a test hits
    // either the control file or the one beside it.
    return {event.call == call_ && event.path.ends_with(ending_)
                ? surveyjob::platform::FileError::failed
                : surveyjob::platform::FileError::none};
  }

  const FileCall call_;
  const std::string ending_;
};

// What a commit has changed in the control file stands beside it until it can be written.
struct ControlFileTest : StoredJobTest {
  void change(const wchar_t* creator) {
    commit([&] {
      DbApplicationC::CreateApplication(&job->database)->SetApplId(L"Survey");
      addPoint(job->database, creator, 10);
      job->database.GetJobObject()->SetCreator(creator);
    });
  }
  void expectCreator(DbDatabaseC& database, const wchar_t* creator) {
    commit([&] { EXPECT_STREQ(database.GetJobObject()->GetCreator(), creator); });
  }
};

TEST_F(ControlFileTest, IsMadeGoodAfterLaterCommits) {
  {
    const FailingFiles disk(FileCall::create, ".XCF~");
    change(L"A");
    // Flushed while the failure still lasts, so the change cannot reach the control file here and
    // has to be made up for later.
    job->database.FlushOutWriteBuffersToFiles();
  }
  // Leaves the creator alone; the "A" found after reopening can only come from the first commit.
  commit([&] {
    DbApplicationC::CreateApplication(&job->database)->SetApplId(L"Survey");
    addPoint(job->database, L"P", 20);
  });
  reopen();
  expectCreator(job->database, L"A");
}

TEST_F(ControlFileTest, IsMadeGoodAfterACrashWhenItCouldNotBeRead) {
  change(L"A");
  {
    const FailingFiles disk(FileCall::read, ".XCF");
    // Without reading the control file the commit is refused, so "B" must not turn up later.
    EXPECT_NE(errorOf([&] { change(L"B"); }), 0u);
  }
  {
    const FailingFiles disk(FileCall::create, ".XCF~");
    change(L"C");
  }
  const std::string left = directory + "left/";  // as the process leaves it when it dies now
  std::filesystem::create_directory(left);
  for (const auto& file : std::filesystem::directory_iterator(directory)) {
    // Skips the directory "left", which lies inside the one being copied.
    if (file.is_regular_file()) {
      std::filesystem::copy(file, left);
    }
  }
  StoredJob again(left);
  expectCreator(again.database, L"C");
}

INSTANTIATE_TEST_SUITE_P(Operations, FailuresTest, testing::ValuesIn(operations),
                         [](const auto& info) { return std::string(info.param.name); });

}  // namespace
