// Projects of the work directory as records, and what the library tells about a whole job.
#include "storage_library/jobs/library.h"
#include "storage_library/record_support.h"
#include "storage_library/records/coordinate_systems.h"

namespace surveyjob::test {
namespace {

using enum KV7_RECTYPE;
using enum KV7_KEYTYPE;
using enum KV7_COMPTYPE;
using enum KV7_SEQUENCE;

// The library itself keeps a current project between calls. `read` moves from it and a successful
// `find` sets it, so the order of the calls in these tests matters. `stored` is a search as well
// and takes part in this.
class ProjectRecords : public JobTest {
protected:
  ProjectRecords() {
    // Created out of order, so that the expected A, B, D shows a sorted list and not the order of
    // creation.
    for (const char* name : {"B", "D", "A"}) {
      KV7_PROJECT project = named(name);
      setText(project.jobName, std::string("job ") + name);
      EXPECT_EQ(KV7_Create(project), KV7_OK);
    }
  }
  /// The file name of the project found, empty for none.
  static std::string find(const char* name, KV7_COMPTYPE comparison) {
    KV7_PROJECT project = named(name);
    const short status = KV7_Find(project, ProjectFileName, comparison, 0);
    EXPECT_TRUE(status == KV7_OK || status == KV7_NOT_FOUND);
    return status == KV7_OK ? project.name : "";
  }
  static std::string read(KV7_SEQUENCE sequence) {
    KV7_PROJECT project;
    const short status = KV7_Read(project, sequence, 0);
    EXPECT_TRUE(status == KV7_OK || status == KV7_NO_MORE_RECORDS);
    return status == KV7_OK ? project.name : "";
  }
  // Gives the whole record as it is stored, its number included. A test changes one field and
  // hands it to KV7_Update, which finds the project by that number.
  static KV7_PROJECT stored(const char* name) {
    KV7_PROJECT project = named(name);
    EXPECT_EQ(KV7_Find(project, ProjectFileName, Equal, 0), KV7_OK);
    return project;
  }
};

TEST_F(ProjectRecords, AreFoundAndRead) {
  // Nothing has been read yet, so there is no current project: Current and Next give nothing.
  EXPECT_EQ(read(Current), "");
  EXPECT_EQ(read(Next), "");
  EXPECT_EQ(read(Previous), "D");  // without a current one the last
  // Running off the end does not lose the place: D stays current, and so the next Previous gives
  // B. The same holds at the front, where Next after a failed Previous gives B.
  EXPECT_EQ(read(Next), "");
  EXPECT_EQ(read(Previous), "B");
  EXPECT_EQ(read(First), "A");
  EXPECT_EQ(read(Previous), "");
  EXPECT_EQ(read(Next), "B");
  EXPECT_EQ(find("C", Equal), "");
  EXPECT_EQ(read(Current), "B");  // a search that fails changes nothing
  EXPECT_EQ(find("B", Greater), "D");
  EXPECT_EQ(find("B", GreaterOrEqual), "B");
  EXPECT_EQ(find("C", GreaterOrEqual), "D");
  EXPECT_EQ(find("C", LessOrEqual), "A");  // the first one in the list
  EXPECT_EQ(find("A", Less), "");
  EXPECT_EQ(find("D", Equal), "D");
  EXPECT_EQ(read(Previous), "B");

  KV7_PROJECT byNumber;
  // Only the number is set. That the job name comes back filled shows that the whole record was
  // delivered.
  byNumber.projectNumber = stored("D").projectNumber;
  EXPECT_EQ(KV7_Find(byNumber, ProjectNumber, Equal, 0), KV7_OK);
  EXPECT_STREQ(byNumber.jobName, "job D");
  // The key belongs to another class of records, which is an error of its own and not a search
  // without a result.
  EXPECT_EQ(KV7_Find(byNumber, SessionName, Equal, 0), KV7_BAD_KEY_TYPE);
  std::uint32_t count = 0;
  // Handle 0 stands for no job here; the projects of the work directory are counted.
  EXPECT_EQ(KV7_GetNumRec(0, Project, count), KV7_OK);
  EXPECT_EQ(count, 3U);

  KV7_PROJECT next;
  // The name is only proposed. It stays free until a project is created with it, and then the next
  // call gives the following one.
  EXPECT_EQ(KV7_GetNextDBName(next), KV7_OK);
  EXPECT_STREQ(next.name, "PRJ0001");
  EXPECT_EQ(KV7_Create(next), KV7_OK);
  EXPECT_EQ(KV7_GetNextDBName(next), KV7_OK);
  EXPECT_STREQ(next.name, "PRJ0002");
}

TEST_F(ProjectRecords, AreReadOnFromWhereOneWasRemoved) {
  EXPECT_EQ(read(First), "A");
  // With A current, removing it leaves a gap in front of B: Current and Previous find nothing and
  // Next gives B. That makes B current, and removing it leads to D in the same way. The two
  // failing reads must not disturb the gap.
  for (const char* name : {"A", "B"}) {
    KV7_PROJECT project = named(name);
    ASSERT_EQ(KV7_Remove(project, 0), KV7_OK);
    EXPECT_EQ(read(Current), "");
    EXPECT_EQ(read(Previous), "");
    EXPECT_EQ(read(Next), name[0] == 'A' ? "B" : "D");
  }
}

TEST_F(ProjectRecords, AreReadOnAfterALookAtAnotherDirectory) {
  EXPECT_EQ(read(First), "A");
  const std::string other = directory + "other/";
  ASSERT_EQ(KV7_SetWorkDB(other.c_str()), KV7_OK);
  // The other directory has no projects yet, and the place in the first one does not count here.
  EXPECT_EQ(read(Next), "");
  KV7_PROJECT project = named("D");
  ASSERT_EQ(KV7_Create(project), KV7_OK);
  EXPECT_EQ(find("D", Equal), "D");
  ASSERT_EQ(KV7_SetWorkDB(directory.c_str()), KV7_OK);
  // Back in the first directory A is still the current one. Had the search for D been carried
  // over, Next would find nothing, as D is the last there.
  EXPECT_EQ(read(Next), "B");
}

TEST_F(ProjectRecords, AreChangedAndRenamed) {
  KV7_PROJECT project = stored("B");
  project.name[0] = 0;  // stands for that which it has
  setText(project.client, "somebody");
  ASSERT_EQ(KV7_Update(project), KV7_OK);
  EXPECT_STREQ(stored("B").client, "somebody");
  // A closed project can be opened and removed afterwards.
  const short job = open("B");
  // Gives the job some content, so that a read through the same handle can show below that the
  // renaming did not cut it off from its files.
  insert(job, FreeCode, KV7_FREECODE{0, 0, 1});
  KV7_CODEGROUP group;
  setText(group.CGrpName, "roads");
  EXPECT_EQ(KV7_Add(job, group), KV7_OK);

  project = stored("B");
  setText(project.jobName, "new name");
  ASSERT_EQ(KV7_Update(project), KV7_OK);  // while it is open
  storage::OpenTable& table = *storage::library().openTable;
  // The table of open jobs has to follow the new job name at once, although the job was opened
  // under the old one.
  EXPECT_TRUE(table.contains({directory, "new name", ""}));
  setText(project.name, "D");
  // The name D is taken. The refusal leaves the project as it was, since the same structure can be
  // renamed to C right after.
  EXPECT_EQ(KV7_Update(project), KV7_PROJECT_EXISTS);
  setText(project.name, "C");
  ASSERT_EQ(KV7_Update(project), KV7_OK);
  KV7_FREECODE code;
  KV7_ITERATORSTATE state;
  // The handle was given while the project was called B. It must go on reading the same records
  // after the files have been renamed.
  EXPECT_EQ(KV7_Read(job, code, state, First, 0), KV7_OK);
  EXPECT_EQ(code.Time, 1);
  EXPECT_EQ(KV7_Close(job), KV7_OK);
  EXPECT_TRUE(exists("C.X03"));
  EXPECT_FALSE(exists("B.X03"));
  EXPECT_EQ(find("B", Equal), "");

  project = stored("C");
  // Fills the field to its last byte, so that no terminating zero is left. Such a text is refused.
  std::memset(project.client, 'x', sizeof project.client);
  EXPECT_EQ(KV7_Update(project), KV7_INVALID_DATA);
  project = stored("C");
  // A project is known by its number: with an unknown one the update finds nothing, even though
  // the name E is free.
  project.projectNumber += 1000;
  setText(project.name, "E");
  EXPECT_EQ(KV7_Update(project), KV7_NOT_FOUND);
  project = stored("C");
  EXPECT_EQ(KV7_Remove(project, 0), KV7_OK);
}

TEST_F(ProjectRecords, NameATransformationSetOfTheirOwn) {
  const short job = open("A");
  KV7_TRFSET set{0, "set"};
  ASSERT_EQ(KV7_Add(job, set), KV7_OK);
  KV7_PROJECT project = stored("A");
  // The project holds the key of the set in 16 bits, while the set has a wider one, hence the
  // cast.
  project.transformationSet = static_cast<std::uint16_t>(set.key);
  EXPECT_EQ(KV7_Update(project), KV7_OK);
  KV7_PROJECT other = stored("B");
  other.transformationSet = project.transformationSet;
  // B has no set with this key. That A has one does not help: the reference is looked up in the
  // project's own job.
  EXPECT_EQ(KV7_Update(other), KV7_REFERENCE_VIOLATED);
  EXPECT_EQ(KV7_Close(job), KV7_OK);
  setText(project.client, "somebody");
  // The job is closed now, so the check of the reference has to work without an open handle. The
  // next update shows that it is still made: the key after the only one is refused, and the stored
  // value stays.
  EXPECT_EQ(KV7_Update(project), KV7_OK);
  project.transformationSet += 1;
  EXPECT_EQ(KV7_Update(project), KV7_REFERENCE_VIOLATED);
  EXPECT_EQ(stored("A").transformationSet, set.key);
  EXPECT_EQ(KV7_Close(open("A")), KV7_OK);
}

// Works on the open job "Job" that RecordTest creates; handle 0 in these tests leads to the shared
// records outside of it.
class WholeJob : public RecordTest {};

TEST_F(WholeJob, KnowsItsCoordinateSystems) {
  // Looks the job up by its handle on each call, so that a test sees the present state and not a
  // copy from before a change.
  const auto systemsOf = [](short handle) {
    return storage::coordinateSystemsOf(*storage::library().findJob(handle));
  };
  const auto ellipsoidOf = [&](short handle) {
    return std::string(systemsOf(handle).ellipsoid.name);
  };
  KV7_REFELLIPS bessel{0, 0, 0, "Bessel"};
  ASSERT_EQ(KV7_Add(job, bessel), KV7_OK);
  // An ellipsoid alone says nothing about the job. It counts only once a transformation set names
  // it by its key.
  EXPECT_EQ(ellipsoidOf(job), "");
  KV7_TRFSET set{0, "set", 0, 0, 0, 0, bessel.key, add(KV7_MAPPRJ{0, 0, 0, 0, "Gauss"})};
  set.geoidModel = add(KV7_GEOIDMODEL{0, 0, 0, 0, 0, "geoid"});
  ASSERT_EQ(KV7_Add(job, set), KV7_OK);
  EXPECT_EQ(ellipsoidOf(job), "Bessel");
  setText(bessel.name, "Clarke");
  // Only the ellipsoid is changed, not the set that names it. The new name must show without
  // touching the set again.
  ASSERT_EQ(KV7_Update(job, bessel), KV7_OK);
  EXPECT_EQ(ellipsoidOf(job), "Clarke");
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  // After reopening, the same answer has to come from the files and not from what was kept while
  // the job was open.
  const short again = open("Job");
  EXPECT_EQ(ellipsoidOf(again), "Clarke");
  EXPECT_STREQ(systemsOf(again).geoidModel.name, "geoid");
  ASSERT_EQ(KV7_DelByKey(again, set), KV7_OK);
  EXPECT_EQ(ellipsoidOf(again), "");
}

TEST_F(WholeJob, SizeOfATransformationSet) {
  // Starts at 1, so that the 0 below shows that the call has written it.
  std::uint32_t size = 1;
  EXPECT_EQ(KV7_GetSizeOfTrafoSet(job, size, 0, 0), KV7_OK);
  EXPECT_EQ(size, 0U);
  // Nothing has been added under handle 0 yet, so its file does not exist. The additions below
  // create it.
  EXPECT_EQ(KV7_GetSizeOfTrafoSet(0, size, 1, 0), KV7_NO_FILE);
  const std::uint32_t first = add(KV7_TRANSFORM{0, 0, 0, 0, "1"}, 0);
  KV7_TRFSET set{0, "set"};
  set.datumTransformation = first;
  set.localTransformation = add(KV7_TRANSFORM{0, 0, 0, 0, "2"}, 0);
  ASSERT_EQ(KV7_Add(0, set), KV7_OK);
  // Fills up to `pairs` and counts what is there already, so the calls build on each other: the
  // step from 20 to 21 adds a single pair.
  const auto sizeWith = [&](int pairs) {
    KV7_TRF_CONTROL pair;
    setText(pair.source.PointID, "P");
    setText(pair.dest.PointID, "Q");
    for (int i = static_cast<int>(count(ControlPointPair, 0)); i < pairs; ++i) {
      // Even places go to the datum transformation and odd ones to the local one. 20 pairs are
      // thus split 10 and 10, and the 21st makes it 11 and 10.
      pair.ulTrfNum = i % 2 == 0 ? first : set.localTransformation;
      add(pair, 0);
    }
    EXPECT_EQ(KV7_GetSizeOfTrafoSet(0, size, 0, set.key), KV7_OK);
    return size;
  };
  EXPECT_EQ(sizeWith(0), 11'264U);
  EXPECT_EQ(sizeWith(20), 21'000U);
  EXPECT_EQ(sizeWith(21), 31'000U);
  EXPECT_EQ(KV7_GetSizeOfTrafoSet(0, size, 0, 1000), KV7_NO_MORE_RECORDS);
  EXPECT_EQ(KV7_GetSizeOfTrafoSet(0, size, 1, 0), KV7_OK);
  // With 1 as the third argument the size comes in whole blocks of 1024 bytes.
  EXPECT_EQ(size % 1024, 0U);
  EXPECT_GT(size, 0U);
}

TEST_F(WholeJob, CountsAndVersions) {
  addPoint("P");
  EXPECT_EQ(count(PointInfo), 1U);
  EXPECT_EQ(count(Coordinate), 1U);
  std::uint32_t records = 0;
  // 1 lies within the range of the record types but cannot be counted; 0 and 81 lie outside of it.
  // The two cases have different errors.
  EXPECT_EQ(KV7_GetNumRec(job, KV7_RECTYPE(1), records), KV7_NOT_OFFERED);
  EXPECT_EQ(KV7_GetNumRec(job, KV7_RECTYPE(0), records), KV7_OUT_OF_RANGE);
  EXPECT_EQ(KV7_GetNumRec(job, KV7_RECTYPE(81), records), KV7_OUT_OF_RANGE);
  EXPECT_EQ(KV7_GetNumRec(99, FreeCode, records), KV7_NO_DATABASE);

  _KV7_RELEASE release;
  EXPECT_EQ(KV7_GetVersion(job, KV7_DBTYPE::JobFiles, release), KV7_OK);
  EXPECT_EQ(release.format, 4);
  EXPECT_STREQ(release.buildDate, "Apr  6 2016");
  EXPECT_EQ(KV7_GetVersion(job, KV7_DBTYPE::CodeList, release), KV7_NO_MORE_RECORDS);
  EXPECT_EQ(KV7_GetVersion(job, KV7_DBTYPE::ControlFile, release), KV7_OUT_OF_RANGE);
  // A shared record comes first, so that there is a file of shared coordinate systems whose
  // version can be asked for.
  add(KV7_REFELLIPS{0, 0, 0, "sphere"}, 0);
  EXPECT_EQ(KV7_GetVersion(0, KV7_DBTYPE::SharedCoordinateSystems, release), KV7_OK);
  EXPECT_EQ(KV7_GetDBMVersion(KV7_DBTYPE::CodeListByName, release), KV7_OK);
  EXPECT_EQ(KV7_GetDBMVersion(KV7_DBTYPE(3), release), KV7_OUT_OF_RANGE);
}

}  // namespace
}  // namespace surveyjob::test
