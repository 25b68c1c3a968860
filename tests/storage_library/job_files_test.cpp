// Removing, renaming, copying and measuring whole jobs.
#include <filesystem>
#include <set>
#include <thread>

#include "storage_library/job_support.h"
#include "storage_library/jobs/control_file.h"
#include "storage_library/jobs/counters.h"
#include "storage_library/jobs/library.h"
#include "storage_library/jobs/project_list.h"
#include "support/disk.h"

namespace surveyjob::test {
namespace {

using storage::Status;

// Runs whole-job operations against real files in the test directory and compares the names left
// on disk with an exact expected set, so a lost file and a leftover one both fail. The fixture's
// helpers make a job through the library and close it, because removing, measuring and copying are
// refused or limited while a job is open. Failures come from files held open, from hooks that see
// file calls, or from a folder that is moved away. Several tests repeat an operation with the
// failure one call later each time, until the operation ends before the failure is reached. A
// forced refresh of the project list is what finishes or takes back work that was interrupted.
class JobFilesTest : public JobTest {
protected:
  // With the default of one free code the job consists of two files, NAME.X03 for the codes and
  // NAME.XCF as control file; most expected sets rely on this pair. A failed ASSERT leaves only
  // this helper, and the calling test goes on.
  void closedJob(const char* name, int codes = 1) {
    const short handle = newJob(name);
    for (int i = 0; i < codes; ++i) {
      ASSERT_NE(insert(handle, KV7_RECTYPE::FreeCode, KV7_FREECODE{0, 0, 1.0 + i}), 0U);
    }
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
  }
  // The record is stored whether or not the file exists, so tests can attach missing or forbidden
  // paths. Kind 1 takes part in sizes, lists and removal; the attachment test uses kind 2 for a
  // file that must stay out of them.
  void attach(short handle, const char* file, std::uint8_t kind = 1) {
    KV7_ATTACHMENT attachment;
    std::strcpy(attachment.attachedFile, file);
    attachment.Kind = kind;
    ASSERT_NE(insert(handle, KV7_RECTYPE::Attachment, attachment), 0U);
  }
  // Gives bare file names without folders or what lies in them, so "pictures" and its content
  // never show up here and need a check of their own. The set makes the comparison independent of
  // the order on disk.
  std::set<std::string> names() const {
    std::vector<std::string> all;
    EXPECT_EQ(platform::listFiles(directory, all), platform::FileError::none);
    return {all.begin(), all.end()};
  }
  // Reading by key and deleting happen within one onJob call, as the deletion works on the row
  // that the read has just found. A failed read is returned as it is and nothing is deleted.
  void deleteRecord(short handle, KV7_RECTYPE id, std::uint32_t number) {
    EXPECT_EQ(storage::onJob(handle,
                             [&](storage::Job& job) {
                               storage::StoredRecord record;
                               const Status status = KV7_ReadByKey(job, id, number, record);
                               return status == Status::ok ? KV7_DeleteCurrent(job, *record.row)
                                                           : status;
                             }),
              KV7_OK);
  }
};

TEST_F(JobFilesTest, RemovesOnlyWhatBelongsToTheJob) {
  // The four names differ from "A" by a suffix after a dot, by case, or by one more letter. A
  // removal that matched by prefix or ignored case would take files of the other three.
  closedJob("A");
  closedJob("A.B");
  closedJob("a");
  closedJob("AB");
  KV7_PROJECT project = named("A");
  EXPECT_EQ(KV7_Remove(project, 0), KV7_OK);
  EXPECT_EQ(names(),
            (std::set<std::string>{"A.B.X03", "A.B.XCF", "AB.X03", "AB.XCF", "a.X03", "a.XCF"}));
  // The second removal finds no job, and the name is free for a new one at once.
  EXPECT_EQ(KV7_Remove(project, 0), KV7_NO_FILE);
  EXPECT_EQ(KV7_Create(project), KV7_OK);
}

TEST_F(JobFilesTest, AJobWithAFileInUseKeepsAllItsNames) {
  closedJob("A");
  const std::set<std::string> before = names();
  KV7_PROJECT project = named("A");
  // The lookup fills the descriptor from the stored job, which the rename below needs; setting
  // only a name is enough for KV7_Remove.
  ASSERT_EQ(KV7_Find(project, KV7_KEYTYPE::ProjectFileName, KV7_COMPTYPE::Equal, 0), KV7_OK);
  KV7_PROJECT renamed = project;
  std::strcpy(renamed.name, "B");
  {
    platform::File reader;
    // The reader shares the file for reading only, so A.X03 can be neither deleted nor renamed
    // while it is open. A.XCF could be, which is why both operations must notice the obstacle and
    // put back what they have begun.
    ASSERT_EQ(reader.open(directory + "A.X03", platform::Access::read, platform::Share::read),
              platform::FileError::none);
    EXPECT_EQ(KV7_Remove(project, 0), KV7_INVALID_DATA);
    EXPECT_EQ(KV7_UpdateProject(renamed), Status::invalidData);
  }
  // A refresh would finish a removal or rename that had left its traces, so the names are compared
  // after it: the refused operations must have left nothing to go on with.
  KV7_ForceProjectListRefresh(true);
  EXPECT_EQ(names(), before);
  EXPECT_EQ(KV7_Remove(project, 0), KV7_OK);
}

TEST_F(JobFilesTest, SharedCoordinateSystemsBelongToNoJob) {
  // Job number 0 stands for the shared coordinate systems, whose file is TRFSET.DAT. A job called
  // TRFSET therefore has the same stem as a file that is not its own.
  ASSERT_EQ(KV7_Create(short{0}), KV7_OK);
  ASSERT_EQ(KV7_Close(0), KV7_OK);
  closedJob("TRFSET");
  storage::ProjectList* list = nullptr;
  ASSERT_EQ(KV7_GetProjectList(list), Status::ok);
  KV7_PROJECT project = list->projects[0];
  std::strcpy(project.name, "A");
  ASSERT_EQ(KV7_UpdateProject(project), Status::ok);
  // The rename moves the .X03 and .XCF of TRFSET but leaves TRFSET.DAT, and the removal further
  // down has to make the same distinction.
  EXPECT_EQ(names(), (std::set<std::string>{"A.X03", "A.XCF", "TRFSET.DAT"}));
  closedJob("TRFSET");
  project = named("TRFSET");
  EXPECT_EQ(KV7_Remove(project, 0), KV7_OK);
  EXPECT_EQ(names(), (std::set<std::string>{"A.X03", "A.XCF", "TRFSET.DAT"}));
}

TEST_F(JobFilesTest, RecordFilesWithoutControlFileAreNobodys) {
  closedJob("PRJ0001");
  // Without its control file the job is no longer a job, but its records may still be worth
  // something.
  ASSERT_EQ(platform::removeFile(directory + "PRJ0001.XCF"), platform::FileError::none);
  KV7_PROJECT project = named("PRJ0001");
  // A given name is refused when record files would be mixed with foreign ones. An empty name lets
  // the library choose, and it skips PRJ0001 for the same reason and takes PRJ0002.
  EXPECT_EQ(KV7_Create(project), KV7_PROJECT_EXISTS);
  project = {};
  EXPECT_EQ(KV7_Create(project), KV7_OK);
  EXPECT_STREQ(project.name, "PRJ0002");
  EXPECT_TRUE(exists("PRJ0001.X03"));
}

TEST_F(JobFilesTest, AttachmentsGoAlongButNothingOutside) {
  const std::string outside = testDirectory() + "outside.jpg";
  putFile(outside, Bytes(10));
  ASSERT_EQ(platform::makeDirectories(directory + "pictures"), platform::FileError::none);
  for (const char* name : {"one.jpg", "two.jpg", "pictures/three.jpg", "kept.jpg", "note.txt"}) {
    putFile(directory + name, Bytes(100));
  }
  closedJob("B");
  const short handle = newJob("A");
  // These attachments name files of job B, once by way of "./". Removing A with its attachments
  // must not take them, however the path is written.
  for (const char* name : {"B.XCF", "B.X03", "./B.X03"}) {  // what another job needs
    attach(handle, name);
  }
  attach(handle, "one.jpg");
  attach(handle, "two.jpg");
  // A backslash separates folders here as a slash does: the list further down gives this file as
  // pictures/three.jpg.
  attach(handle, "pictures\\three.jpg");
  // A missing file is still listed, with nothing added to the size.
  attach(handle, "gone.jpg");
  attach(handle, "note.txt", 2);
  // A folder can be named in a record but is not a file to be measured, listed or removed.
  attach(handle, "pictures");
  // Paths with ".." are left out even where they lead back into the job directory, as
  // pictures/../kept.jpg does. The empty name must not be taken for the directory itself.
  for (const char* name : {"../outside.jpg", "..\\outside.jpg", "pictures/../kept.jpg", ""}) {
    attach(handle, name);
  }
  attach(handle, outside.c_str());
  // Records are numbered from 1. The three names of job B took 1 to 3, so number 4 is one.jpg,
  // which from now on belongs to nobody and has to survive the removal.
  deleteRecord(handle, KV7_RECTYPE::Attachment, 4);

  std::uint32_t withFiles = 0;
  std::uint32_t without = 0;
  EXPECT_EQ(KV7_GetSizeOfOpenProject(handle, withFiles, 1), KV7_OK);
  EXPECT_EQ(KV7_GetSizeOfOpenProject(handle, without, 0), KV7_OK);
  // Of all attachments only two.jpg and pictures/three.jpg count, with 100 bytes each. gone.jpg
  // adds 0, one.jpg has lost its record, and the others are of the wrong kind or not allowed.
  EXPECT_EQ(withFiles, without + 200);
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  KV7_PROJECT project = named("A");
  std::uint32_t closed = 0;
  EXPECT_EQ(KV7_GetSizeOfProject(project, closed, 1), KV7_OK);
  EXPECT_EQ(closed, withFiles);

  std::set<std::string> listed;
  KV7_FILEINFO info;
  std::uint32_t sum = 0;
  short status = KV7_GetFirstFileOfProject("A", info, 1);
  // The first call begins the walk and the next ones continue it, so name and flag stay the same
  // throughout. With attachments the walk ends in KV7_NOT_FOUND, without them in KV7_INVALID_DATA.
  for (; status == KV7_OK; status = KV7_GetNextFileOfProject("A", info, 1)) {
    listed.insert(info.path);
    sum += info.size;
  }
  EXPECT_EQ(status, KV7_NOT_FOUND);
  // The sizes told one by one must add up to the total for the closed job, which in turn equals
  // that of the open one.
  EXPECT_EQ(sum, closed);
  EXPECT_EQ(listed,
            (std::set<std::string>{directory + "A.X02", directory + "A.XCF", directory + "gone.jpg",
                                   directory + "two.jpg", directory + "pictures/three.jpg"}));

  EXPECT_EQ(KV7_Remove(project, 1), KV7_OK);
  EXPECT_EQ(names(), (std::set<std::string>{"B.X03", "B.XCF", "kept.jpg", "note.txt", "one.jpg"}));
  EXPECT_FALSE(exists("pictures/three.jpg"));
  EXPECT_TRUE(platform::fileExists(outside));
}

// Another program may ask for the same just now.
TEST_F(JobFilesTest, AttachmentsAreListedThoughSomebodyElseReadsTheirRecords) {
  const short handle = newJob("A");
  putFile(directory + "one.jpg", Bytes(100));
  attach(handle, "one.jpg");
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  KV7_PROJECT project = named("A");
  std::uint32_t without = 0;
  ASSERT_EQ(KV7_GetSizeOfProject(project, without, 0), KV7_OK);
  platform::File other;
  // With Share::none nobody else can open the attachment records until the thread closes the file
  // about 20 milliseconds later. The size call has to wait for that instead of leaving out the
  // attachments.
  ASSERT_EQ(other.open(directory + "A.X02", platform::Access::read, platform::Share::none),
            platform::FileError::none);
  std::thread program([&] {
    platform::sleepMilliseconds(20);
    other.close();
  });
  std::uint32_t withFiles = 0;
  // These checks are EXPECT and not ASSERT, since returning before join() would destroy a running
  // thread and end the whole test program.
  EXPECT_EQ(KV7_GetSizeOfProject(project, withFiles, 1), KV7_OK);
  EXPECT_EQ(withFiles, without + 100);
  program.join();
}

TEST_F(JobFilesTest, ABadSectorInTheListOfAttachmentsKeepsNoJob) {
  const short handle = newJob("A");
  attach(handle, "one.jpg");
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  // Reading fails for A.X02 alone, while opening and removing it still work. The hook is installed
  // for as long as the object lives, so it also covers the call to names().
  struct BadSector : platform::FileHook {
    BadSector() { platform::setFileHook(this); }
    ~BadSector() override { platform::setFileHook(nullptr); }
    Verdict before(const platform::FileEvent& event) override {
      const bool isBad = event.call == platform::FileCall::read && event.path.ends_with("A.X02");
      return {isBad ? platform::FileError::failed : platform::FileError::none};
    }
  } const bad;
  KV7_PROJECT project = named("A");
  // The attachments cannot be known, yet the job itself must go. Otherwise a damaged record file
  // would make it impossible to get rid of the job.
  EXPECT_EQ(KV7_Remove(project, 1), KV7_OK);
  EXPECT_EQ(names(), std::set<std::string>{});
}

TEST_F(JobFilesTest, AttachmentsGoTogetherOrStay) {
  const short handle = newJob("A");
  for (const char* name : {"one.jpg", "two.jpg", "three.jpg"}) {
    putFile(directory + name, Bytes(10));
    attach(handle, name);
  }
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  const std::set<std::string> before = names();
  KV7_PROJECT project = named("A");
  {
    platform::File viewer;
    // The file in use is the second of three, so others may already have been set aside when the
    // removal meets it. All names have to be back afterwards.
    ASSERT_EQ(viewer.open(directory + "two.jpg", platform::Access::read, platform::Share::read),
              platform::FileError::none);
    EXPECT_EQ(KV7_Remove(project, 1), KV7_INVALID_DATA);
  }
  EXPECT_EQ(names(), before);

  // A process has died on the way: whoever lists jobs goes on.
  for (const auto& [from, to] : {std::pair{"A.XCF", "A.DEL"}, {"one.jpg", "one.jpg.DEL~"}}) {
    ASSERT_EQ(renameFile(directory + from, directory + to, platform::Existing::refuse),
              platform::FileError::none);
  }
  KV7_ForceProjectListRefresh(true);
  // The job counts as removed once its control file has lost its name, hence KV7_NO_FILE. The
  // remaining files, two.jpg and three.jpg among them, are cleared away all the same.
  EXPECT_EQ(KV7_Remove(project, 1), KV7_NO_FILE);
  EXPECT_EQ(names(), std::set<std::string>());
}

TEST_F(JobFilesTest, AttachmentsOfMoreThanFourGigabytes) {
  platform::File film;
  ASSERT_EQ(film.create(directory + "film.mp4", platform::Share::none), platform::FileError::none);
  // 5 GiB do not fit into 32 bits. Cut off, the size would read as 1 GiB, so the largest value is
  // given instead.
  ASSERT_EQ(film.setSize(std::uint64_t{5} << 30), platform::FileError::none);
  std::uint32_t size = 0;
  EXPECT_EQ(KV7_GetSizeOfFile((directory + "film.mp4").c_str(), size), KV7_OK);
  EXPECT_EQ(size, 0xFFFFFFFF);
  const short handle = newJob("A");
  attach(handle, "film.mp4");
  EXPECT_EQ(KV7_GetSizeOfOpenProject(handle, size, 1), KV7_OK);
  // The total of the job stays at the largest value too; adding the job's own files to it must not
  // wrap round to a small number.
  EXPECT_EQ(size, 0xFFFFFFFF);
}

TEST_F(JobFilesTest, SizesAndListsOfClosedJobs) {
  closedJob("A");
  KV7_PROJECT project = named("A");
  std::uint32_t size = 0;
  // The job has free codes but no code list, and this is reported as an error and not as a size of
  // 0.
  EXPECT_EQ(KV7_GetSizeOfCodelist(project, size), KV7_INVALID_DATA);
  KV7_FILEINFO info;
  EXPECT_EQ(KV7_GetFirstFileOfProject("A", info, 0), KV7_OK);
  EXPECT_EQ(info.path, directory + "A.X03");
  EXPECT_EQ(KV7_GetNextFileOfProject("A", info, 0), KV7_OK);
  EXPECT_EQ(KV7_GetNextFileOfProject("A", info, 0), KV7_INVALID_DATA);
  EXPECT_EQ(KV7_GetFirstFileOfProject("B", info, 0), KV7_NO_FILE);
  {
    const std::string stranger = directory + "A." + std::string(250, 'B');
    putFile(stranger, Bytes(1));  // before the job's own files, and too long to be told
    // A path too long for the caller's structure is refused, not shortened, since a shortened path
    // would name a different file.
    EXPECT_EQ(KV7_GetFirstFileOfProject("A", info, 0), KV7_REFUSED_IMAGE);
    EXPECT_EQ(platform::removeFile(stranger), platform::FileError::none);
  }
  open("A");
  // Files of an open job may still grow, so walking and measuring by name are refused;
  // KV7_GetSizeOfOpenProject is the way for open jobs.
  EXPECT_EQ(KV7_GetFirstFileOfProject("A", info, 0), KV7_ALREADY_OPEN);
  EXPECT_EQ(KV7_GetSizeOfProject(project, size, 0), KV7_ALREADY_OPEN);
}

TEST_F(JobFilesTest, RenamesClosedAndOpenJobs) {
  closedJob("A");
  closedJob("B");
  KV7_PROJECT project = named("A");
  storage::ProjectList* list = nullptr;
  ASSERT_EQ(KV7_GetProjectList(list), Status::ok);
  project = list->projects[0];
  std::strcpy(project.name, "B");
  // The descriptor comes from the list and tells which job is meant, while its name field carries
  // the new name. The three refusals leave job A as it was, so the same descriptor can be used
  // again.
  EXPECT_EQ(KV7_UpdateProject(project), Status::projectExists);
  std::strcpy(project.name, "../C");
  EXPECT_EQ(KV7_UpdateProject(project), Status::invalidData);
  std::strcpy(project.name, "C");
  {
    platform::Claim other;  // somebody is copying a job to this name
    // A claim reserves the name before any file of it exists. Rename and creation must both
    // respect it, or two processes would fill the same job.
    ASSERT_EQ(other.take(directory, "C"), platform::FileError::none);
    EXPECT_EQ(KV7_UpdateProject(project), Status::alreadyOpen);
    EXPECT_EQ(KV7_Create(project), KV7_ALREADY_OPEN);
  }
  std::strcpy(project.description, "moved");
  EXPECT_EQ(KV7_UpdateProject(project), Status::ok);
  EXPECT_EQ(names(), (std::set<std::string>{"B.X03", "B.XCF", "C.X03", "C.XCF"}));

  const short handle = open("C");
  ASSERT_NE(insert(handle, KV7_RECTYPE::FreeCode, KV7_FREECODE{}), 0U);
  std::strcpy(project.name, "D");
  ASSERT_EQ(KV7_UpdateProject(project), Status::ok);
  // The job was renamed while open, and the old handle goes on with the same records: closedJob
  // wrote number 1, the insert before the rename number 2, and this one gets 3.
  EXPECT_EQ(insert(handle, KV7_RECTYPE::FreeCode, KV7_FREECODE{}), 3U);
  EXPECT_EQ(names(), (std::set<std::string>{"B.X03", "B.XCF", "D.X03", "D.XCF"}));
  KV7_PROJECT again = named("D");
  short other = 0;
  // The open job is known under its new name too, so a second, exclusive opening is refused until
  // the handle is closed.
  EXPECT_EQ(KV7_Open(again, other, KV7_OPENMODE::Exclusive), KV7_ALREADY_OPEN);
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  ASSERT_EQ(KV7_Open(again, other, KV7_OPENMODE::Exclusive), KV7_OK);
  EXPECT_EQ(KV7_GetPrjParam(other, &again), KV7_OK);
  EXPECT_STREQ(again.description, "moved");
}

// A list may be older than the job, and the caller's descriptor older still.
TEST_F(JobFilesTest, ANewDescriptorLeavesTheStateOfTheFilesAlone) {
  closedJob("A");
  storage::ProjectList* list = nullptr;
  ASSERT_EQ(KV7_GetProjectList(list), Status::ok);
  KV7_PROJECT project = list->projects[0];
  KV7_PROJECT newer = project;  // as another process has left it
  newer.quadTreeHeaders[1] = 77;
  newer.lastModificationTime += 1;
  // The file is now ahead of the descriptor in the list, which still has the old tree header and
  // time.
  ASSERT_EQ(storage::writeControlFileTail(directory + "A.XCF", newer), Status::ok);
  std::strcpy(project.description, "described");
  // Only what describes the job is taken from the caller. Writing the whole old descriptor would
  // put back a header that no longer fits the record files.
  ASSERT_EQ(KV7_UpdateProject(project), Status::ok);
  KV7_PROJECT stored;
  ASSERT_EQ(KV7_ReadControlFile(directory + "A.XCF", stored), Status::ok);
  EXPECT_STREQ(stored.description, "described");
  EXPECT_EQ(stored.quadTreeHeaders[1], 77U);
  EXPECT_EQ(stored.lastModificationTime, newer.lastModificationTime);
}

TEST_F(JobFilesTest, ARenameThatFailsChangesNothing) {
  closedJob("A");
  storage::ProjectList* list = nullptr;
  ASSERT_EQ(KV7_GetProjectList(list), Status::ok);
  KV7_PROJECT project = list->projects[0];
  std::strcpy(project.name, "C");
  std::strcpy(project.jobName, "new");
  const Bytes control = getFile(directory + "A.XCF");
  std::uint64_t calls = 0;
  {
    TestDisk disk(false);
    ASSERT_EQ(KV7_UpdateProject(project), Status::ok);
    // The number is taken before the way back, so it covers one rename from A to C, and the loop
    // below fails each of these calls once.
    calls = disk.calls();
    std::strcpy(project.name, "A");
    project.jobName[0] = 0;
    // Name and job name go back to what they were, so that the control file has the same bytes as
    // at the start; the comparison in the loop depends on it.
    ASSERT_EQ(KV7_UpdateProject(project), Status::ok);
  }
  ASSERT_GT(calls, 3U);
  int refused = 0;
  for (std::uint64_t call = 1; call <= calls; ++call) {
    std::strcpy(project.name, "C");
    std::strcpy(project.jobName, "new");
    Status status;
    {
      TestDisk disk(false);
      disk.failAt(call);
      status = KV7_UpdateProject(project);
    }
    // Some calls may fail without harm to the result. The rename then has to be complete, and it
    // is undone so that the next round starts from A again.
    if (status == Status::ok) {
      EXPECT_FALSE(exists("A.XCF"));
      std::strcpy(project.name, "A");
      project.jobName[0] = 0;
      ASSERT_EQ(KV7_UpdateProject(project), Status::ok) << call;
    } else {
      ++refused;
    }
    ASSERT_EQ(getFile(directory + "A.XCF"), control) << call;
    ASSERT_EQ(names().count("A.X03"), 1U) << call;
    ASSERT_FALSE(exists("C.XCF"));
  }
  // At least three failures must have been reported, or the loop would prove little about taking a
  // rename back.
  EXPECT_GT(refused, 2);
}

// The medium is away after one file call and back before another one, if any. The system leaves an
// empty folder in its place.
class Absence : public ScopedHook {
public:
  // The final slash is cut off so that " away" gives a folder beside the old one and not inside
  // it. Calls count from 1: with from 3 and to 4 the folder goes after the third call and is back
  // before the fourth. With to 0 it stays away until the object is destroyed.
  Absence(const std::string& directory, int from, int to)
      : directory_(directory.substr(0, directory.size() - 1)), from_(from), to_(to) {}
  ~Absence() override { comeBack(); }
  Verdict before(const platform::FileEvent&) override {
    // Counting comes first in the condition, so calls are counted even if to_ is 0.
    if (++calls_ >= to_ && to_ != 0) {
      comeBack();
    }
    return {};
  }
  void after(const platform::FileEvent&, platform::FileError, std::size_t) override {
    // The exchange is reached only once the count is high enough, and lets the folder leave a
    // single time. std::filesystem does not pass through the hook, so these steps are not counted
    // themselves.
    if (calls_ >= from_ && !std::exchange(hasLeft_, true)) {
      std::filesystem::rename(directory_, directory_ + " away");
      std::filesystem::create_directory(directory_);
      isAway_ = true;
    }
  }
  // False means that the operation was over before call number from, so the loops have tried every
  // call and can stop.
  bool hasBegun() const { return calls_ >= from_; }

private:
  // Whatever was written into the empty folder meanwhile is lost with it, as on a medium that was
  // not there. The flag makes a second call, from the destructor, do nothing.
  void comeBack() {
    if (std::exchange(isAway_, false)) {
      std::filesystem::remove_all(directory_);
      std::filesystem::rename(directory_ + " away", directory_);
    }
  }

  const std::string directory_;
  const int from_, to_;
  int calls_ = 0;
  bool hasLeft_ = false;  // calls can be nested, so it may be some calls later
  bool isAway_ = false;
};

TEST_F(JobFilesTest, StayTogetherWhenTheMediumIsAwayForAMoment) {
  closedJob("A");
  KV7_PROJECT project = named("A");
  ASSERT_EQ(KV7_Find(project, KV7_KEYTYPE::ProjectFileName, KV7_COMPTYPE::Equal, 0), KV7_OK);
  bool isAtEnd = false;
  // With 1 the folder is back before the next call; with 1000 it is missing for a long stretch, at
  // most until the end of the block.
  for (const int length : {1, 1000}) {
    isAtEnd = false;
    for (int call = 1; !isAtEnd; ++call) {
      // Each round renames to the other name, from A to B and then back, so no new job is needed.
      // If the first try fails, the second one uses the same target.
      std::strcpy(project.name, *project.name == 'A' ? "B" : "A");
      bool isRenamed = false;
      {
        const Absence absence(directory, call, call + length);
        isRenamed = KV7_Update(project) == KV7_OK;
        // This has to be read while the object still exists, and the folder only returns at the
        // end of the block, before the second try.
        isAtEnd = !absence.hasBegun();
      }
      if (!isRenamed) {
        ASSERT_EQ(KV7_Update(project), KV7_OK) << call;
      }
      KV7_ForceProjectListRefresh(true);
      const std::string now = project.name;
      ASSERT_EQ(names(), (std::set<std::string>{now + ".X03", now + ".XCF"})) << call;
    }
  }
  // What could not be removed then can be removed now.
  closedJob("C");
  isAtEnd = false;
  for (int call = 1; !isAtEnd; ++call) {
    {
      const Absence absence(directory, call, 0);
      (void)KV7_Remove(project, 0);
      isAtEnd = !absence.hasBegun();
    }
    (void)KV7_Remove(project, 0);
    KV7_ForceProjectListRefresh(true);
    ASSERT_EQ(names(), (std::set<std::string>{"C.X03", "C.XCF"})) << call;
    closedJob(project.name);
  }
}

// A rename that was interrupted is finished, or taken back, without anything that others have put
// there before or since. Where a power cut has taken the control file, nothing goes at all.
TEST_F(JobFilesTest, LeaveFilesAloneThatAreCalledLikeTheirNames) {
  bool isAtEnd = false;
  for (int call = 1; !isAtEnd; ++call) {
    closedJob("A");
    // B.txt is there before the rename and A.jpg comes after it. Both look like files of a job by
    // their names, but the rename has not moved either of them.
    putFile(directory + "B.txt", Bytes(1, 't'));
    KV7_PROJECT project = named("A");
    ASSERT_EQ(KV7_Find(project, KV7_KEYTYPE::ProjectFileName, KV7_COMPTYPE::Equal, 0), KV7_OK);
    std::strcpy(project.name, "B");
    {
      const Absence absence(directory, call, 0);
      (void)KV7_Update(project);
      isAtEnd = !absence.hasBegun();
    }
    putFile(directory + "A.jpg", Bytes(1, 'j'));
    for (const char* draft : {"A.XCF~", "B.REN~"}) {  // which are worth nothing
      (void)platform::removeFile(directory + draft);
    }
    // The control file decides which name the job has. It is then put aside under a name of no
    // job, and a refresh must not touch the record files without it.
    const std::string now = exists("A.XCF") ? "A" : "B";
    std::filesystem::rename(directory + now + ".XCF", directory + "kept");
    const std::set<std::string> before = names();
    KV7_ForceProjectListRefresh(true);
    ASSERT_EQ(names(), before) << call;
    std::filesystem::rename(directory + "kept", directory + now + ".XCF");
    KV7_ForceProjectListRefresh(true);
    // With the control file back, the refresh brings all record files under its name and clears
    // the marks of the rename.
    ASSERT_EQ(names(), (std::set<std::string>{"A.jpg", "B.txt", now + ".X03", now + ".XCF"}))
        << call;
    std::strcpy(project.name, now.c_str());
    ASSERT_EQ(KV7_Remove(project, 0), KV7_OK);
    (void)platform::removeFile(directory + "A.jpg");  // if it was not taken for the job's
  }
}

TEST_F(JobFilesTest, AreRenamedWhileSomebodyFinishesTheLastRename) {
  closedJob("A");
  KV7_PROJECT project = named("A");
  ASSERT_EQ(KV7_Find(project, KV7_KEYTYPE::ProjectFileName, KV7_COMPTYPE::Equal, 0), KV7_OK);
  platform::Claim finishing;
  // The name OLD is claimed as if another process were finishing the rename from OLD to A. A.REN
  // holds the old name, and the next rename must neither wait for the claim nor leave that file
  // behind.
  ASSERT_EQ(storage::library().openTable->claim({directory, {}, "OLD"}, finishing),
            storage::Status::ok);
  putFile(directory + "A.REN", {'O', 'L', 'D'});
  std::strcpy(project.name, "B");
  ASSERT_EQ(KV7_Update(project), KV7_OK);
  EXPECT_EQ(names(), (std::set<std::string>{"B.X03", "B.XCF"}));
  // The content has a slash and so cannot be a job name. The file is therefore taken for somebody
  // else's and stays, though it is called like a mark for job B.
  putFile(directory + "B.REN", {'a', '/', 'b'});  // of another program
  std::strcpy(project.name, "C");
  ASSERT_EQ(KV7_Update(project), KV7_OK);
  EXPECT_EQ(names(), (std::set<std::string>{"B.REN", "C.X03", "C.XCF"}));
}

TEST_F(JobFilesTest, CanBeMadeAfterTheMediumWasAway) {
  bool isAtEnd = false;
  for (int call = 1; !isAtEnd; ++call) {
    KV7_PROJECT project = named("B");
    KV7_ForceProjectListRefresh(false);
    bool isMade = false;
    {
      const Absence absence(directory, call, 0);
      isMade = KV7_Create(project) == KV7_OK;
      isAtEnd = !absence.hasBegun();
    }
    if (!isMade) {
      // Whatever the failed attempt has left must not make the name look taken once the folder is
      // back.
      ASSERT_EQ(KV7_Create(project), KV7_OK) << call;
    }
    (void)KV7_Remove(project, 0);
  }
}

TEST_F(JobFilesTest, AreCopiedWholeOrNotAtAllWhenTheMediumIsAway) {
  closedJob("A");
  // The target lies outside the folder that goes away, so only the source is lost and the copy can
  // still be written.
  const std::string office = testDirectory() + "office/";
  bool isAtEnd = false;
  for (int call = 1; !isAtEnd; ++call) {
    ASSERT_EQ(platform::makeDirectories(office), platform::FileError::none);
    short status = KV7_OK;
    {
      const Absence absence(directory, call, 0);
      status = KV7Compact(KV7_DBTYPE::CodeListByName, "A", office.c_str());
      isAtEnd = !absence.hasBegun();
    }
    std::vector<std::string> copied;
    ASSERT_EQ(platform::listFiles(office, copied), platform::FileError::none);
    // While the medium is away its folder looks empty, and a missing record file could pass for
    // one the job never had. Success must mean both files, and an error none at all.
    EXPECT_EQ(copied.size(), status == KV7_OK ? 2U : 0U) << call;
    std::filesystem::remove_all(office);
  }
}

// As on most memory cards. Another program looks into a file when its old name is to go.
struct DiskWithoutSecondNames : TestDisk {
  Verdict before(const platform::FileEvent& event) override {
    // The first removal of A.X03 reports a file in use, and later ones go through, so the rename
    // has to cope with an old name that does not vanish at once.
    if (event.call == platform::FileCall::remove && event.path.ends_with("/A.X03") && !wasInUse_) {
      wasInUse_ = true;
      return {platform::FileError::inUse};
    }
    // Refusing links makes the library find another way to the new name. All other calls go to
    // TestDisk, which still does its own work.
    return event.call == platform::FileCall::link ? Verdict{platform::FileError::accessDenied}
                                                  : TestDisk::before(event);
  }

private:
  bool wasInUse_ = false;
};

TEST_F(JobFilesTest, RenamesWhereFilesHaveOneName) {
  closedJob("A");
  const Bytes codes = getFile(directory + "A.X03");
  KV7_PROJECT project = named("A");
  ASSERT_EQ(KV7_Find(project, KV7_KEYTYPE::ProjectFileName, KV7_COMPTYPE::Equal, 0), KV7_OK);
  std::strcpy(project.name, "B");
  DiskWithoutSecondNames disk;
  EXPECT_EQ(KV7_Update(project), KV7_OK);
  EXPECT_EQ(names(), (std::set<std::string>{"B.X03", "B.XCF"}));
  // The new file must hold the same bytes, whichever way was taken, and not just have the right
  // name.
  EXPECT_EQ(getFile(directory + "B.X03"), codes);
}

TEST_F(JobFilesTest, CompactsACodeListWithItsJob) {
  const std::string target = directory + "out/";
  ASSERT_EQ(platform::makeDirectories(target), platform::FileError::none);
  EXPECT_EQ(KV7Compact(KV7_DBTYPE::CoordinateSystems, "A", target.c_str()), KV7_NOT_OFFERED);
  EXPECT_EQ(KV7Compact(KV7_DBTYPE::CodeListByName, "A", ""), KV7_CANNOT_WRITE_FILE);
  EXPECT_EQ(KV7Compact(KV7_DBTYPE::CodeListByName, "A", target.c_str()), KV7_NOT_INITIALISED);

  short handle = newJob("A");
  insert(handle, KV7_RECTYPE::FreeCode, KV7_FREECODE{});
  KV7_CODEGROUP group;
  for (int i = 0; i < 50; ++i) {
    std::strcpy(group.CGrpName, std::to_string(i).c_str());
    ASSERT_NE(insert(handle, KV7_RECTYPE::CodeGroup, group), 0U);
  }
  // Records 10 to 39 are 30 of the 50 code groups, which leaves the 20 that are counted in the
  // copy.
  for (std::uint32_t number = 10; number < 40; ++number) {
    deleteRecord(handle, KV7_RECTYPE::CodeGroup, number);
  }
  EXPECT_EQ(KV7Compact(KV7_DBTYPE::CodeListByName, "A", target.c_str()), KV7_ALREADY_OPEN);
  ASSERT_EQ(KV7_Close(handle), KV7_OK);

  const auto files = [&] {
    std::vector<std::string> all;
    EXPECT_EQ(platform::listFiles(target, all), platform::FileError::none);
    return all;
  };
  std::uint64_t calls = 0;
  {
    TestDisk disk(false);
    ASSERT_EQ(KV7Compact(KV7_DBTYPE::CodeListByName, "A", target.c_str()), KV7_OK);
    calls = disk.calls();
  }
  EXPECT_EQ(files(), (std::vector<std::string>{"A.X03", "A.X06", "A.XCF"}));
  // The target now holds a job of this name, and a second run does not replace it.
  EXPECT_EQ(KV7Compact(KV7_DBTYPE::CodeListByName, "A", target.c_str()), KV7_CANNOT_WRITE_FILE);
  ASSERT_EQ(KV7_SetWorkDB(target.c_str()), KV7_OK);
  handle = open("A");
  EXPECT_EQ(storage::onJob(
                handle,
                [](storage::Job& job) {
                  const Status status = job.open(storage::codeListFile);
                  EXPECT_EQ(recordCount(job, *storage::recordClass(KV7_RECTYPE::CodeGroup)), 20U);
                  return status;
                }),
            KV7_OK);
  // The handle on the copy was not closed by itself; the task is given up before files in the
  // target are taken away.
  KV7_UnregisterTask();

  // What may be left of another job is not written over, nor is a job that lacks a code list.
  ASSERT_EQ(KV7_SetWorkDB(directory.c_str()), KV7_OK);
  const Bytes mine(100, 'm');
  // The first round leaves a control file without a code list, the second removes the control file
  // as well. In both cases A.X03 might be somebody's only copy, so it must keep its bytes.
  for (const char* removed : {"A.X06", "A.XCF"}) {
    ASSERT_EQ(platform::removeFile(target + removed), platform::FileError::none);
    putFile(target + "A.X03", mine);
    putFile(target + "A.X06~", mine);  // as a killed process leaves it that made a code list
    EXPECT_EQ(KV7Compact(KV7_DBTYPE::CodeListByName, "A", target.c_str()), KV7_CANNOT_WRITE_FILE);
    EXPECT_EQ(getFile(target + "A.X03"), mine);
  }

  // Nor is a file of another program that is called like the draft of a copy.
  putFile(target + "A.NEW", mine);
  EXPECT_EQ(KV7Compact(KV7_DBTYPE::CodeListByName, "A", target.c_str()), KV7_CANNOT_WRITE_FILE);
  EXPECT_EQ(getFile(target + "A.X03"), mine);
  EXPECT_EQ(getFile(target + "A.NEW"), mine);

  // A full disk leaves nothing behind.
  for (std::uint64_t call = 1; call <= calls; call += 1 + calls / 40) {
    for (const std::string& name : files()) {
      ASSERT_EQ(platform::removeFile(target + name), platform::FileError::none);
    }
    short status = 0;
    {
      TestDisk disk(false);
      disk.failAt(call, platform::FileError::diskFull);
      status = KV7Compact(KV7_DBTYPE::CodeListByName, "A", target.c_str());
    }
    EXPECT_EQ(files().size(), status == KV7_OK ? 3U : 0U) << call << ' ' << files()[0];
  }

  // A file that the disk fails to look for is not left out.
  for (const std::string& name : files()) {
    ASSERT_EQ(platform::removeFile(target + name), platform::FileError::none);
  }
  const std::string codes = directory + "A.X03";
  std::filesystem::rename(codes, codes + "1");
  // A link that points to itself makes the lookup fail with an error other than "not found".
  // Treating that as a missing file would give a copy without its free codes that looks complete.
  std::filesystem::create_symlink(codes, codes);
  EXPECT_EQ(KV7Compact(KV7_DBTYPE::CodeListByName, "A", target.c_str()), KV7_CANNOT_WRITE_FILE);
  EXPECT_TRUE(files().empty());
}

TEST_F(JobFilesTest, CopiesACodeList) {
  const short source = newJob("A");
  KV7_CODEGROUP group;
  std::strcpy(group.CGrpName, "Roads");
  ASSERT_EQ(insert(source, KV7_RECTYPE::CodeGroup, group), 1U);
  short target = newJob("B");
  ASSERT_EQ(insert(target, KV7_RECTYPE::CodeGroup, group), 1U);
  // The same group is accepted twice, so B has two records and A one, and the two code lists can
  // be told apart.
  ASSERT_EQ(insert(target, KV7_RECTYPE::CodeGroup, group), 2U);
  const char* here = directory.c_str();
  // The target is named first, then the source. The target must be closed, while the source stays
  // open in this test up to the end.
  EXPECT_EQ(KV7_CopyCodelist("B", here, "A", here), KV7_ALREADY_OPEN);
  ASSERT_EQ(KV7_Close(target), KV7_OK);
  const Bytes before = getFile(directory + "B.X06");
  EXPECT_EQ(KV7_CopyCodelist("B", here, "Aa", here), KV7_NO_MORE_RECORDS);
  EXPECT_EQ(KV7_CopyCodelist("B", "/nowhere", "A", here), KV7_CANNOT_WRITE_FILE);
  {
    TestDisk disk(false);
    // The count starts from the calls made so far, so the second call of the copy fails.
    disk.failAt(disk.calls() + 2, platform::FileError::diskFull);
    EXPECT_EQ(KV7_CopyCodelist("B", here, "A", here), KV7_CANNOT_WRITE_FILE);
  }
  {
    platform::File user;  // another program that has the source open
    ASSERT_EQ(user.open(directory + "A.X06", platform::Access::readWrite, platform::Share::none),
              platform::FileError::none);
    EXPECT_EQ(KV7_CopyCodelist("B", here, "A", here), KV7_ALREADY_OPEN);
  }
  EXPECT_EQ(KV7_CopyCodelist("B", here, "B", here), KV7_OK);
  // Copying a code list onto itself changes nothing, and the same comparison shows that the
  // refused attempts before it have left B intact.
  EXPECT_EQ(getFile(directory + "B.X06"), before);
  EXPECT_EQ(KV7_CopyCodelist("B", here, "A", here), KV7_OK);
  EXPECT_EQ(getFile(directory + "B.X06"), getFile(directory + "A.X06"));
  // The copy did not disturb the open source: its handle still works and gives the number after
  // its single record.
  EXPECT_EQ(insert(source, KV7_RECTYPE::CodeGroup, group), 2U);
}

}  // namespace
}  // namespace surveyjob::test
