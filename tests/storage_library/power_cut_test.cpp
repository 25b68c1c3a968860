// The life of a job, cut by a power failure after each file call: whatever of the files and of
// their names had reached the disk by then, the job is there with all that was acknowledged.
#include <map>

#include "storage_library/job_support.h"
#include "storage_library/jobs/project_list.h"
#include "storage_library/map_support.h"
#include "support/directory_image.h"

namespace surveyjob::test {
namespace {

using storage::Status;

// `live` runs one job and notes after each step what had been promised and how many disk events
// had happened by then. The test then replays those events into an image, cuts the power at each
// count, and `check` compares what the library finds with the note that holds at that count.
class PowerCutTest : public JobTest {
protected:
  /// What was acknowledged when the disk had seen so many events: the job's name and points. `next`
  /// is the name that it is about to get; empty: there is none.
  struct Acknowledged {
    std::size_t events;
    std::string name;
    std::uint32_t points;
    std::string next;
  };

  void live(TestDisk& disk) {
    std::uint32_t points = 0;
    std::string name;
    const auto expect = [&](short status, const char* now, const char* next) {
      EXPECT_EQ(status, KV7_OK);
      name = now;
      // Noted only after the call has returned, so the count covers the events of that call. From
      // this count on, a cut must show at least this state.
      acknowledged_.push_back({disk.events().size(), name, points, next});
    };
    const auto add = [&](short handle, const char* next) {
      const short status = addToMap(handle, points);
      ++points;
      expect(status, name.c_str(), next);
    };
    KV7_PROJECT project = named("J");
    expect(KV7_OK, "", "J");
    expect(KV7_Create(project), "J", "J");
    short handle = open("J");
    add(handle, "J");
    // "K" is already allowed here: the events of the rename below come after this note and before
    // the next one, so a cut between them may show either name.
    add(handle, "K");
    EXPECT_EQ(KV7_GetPrjParam(handle, &project), KV7_OK);
    std::strcpy(project.name, "K");
    expect(KV7_Update(project), "K", "K");
    add(handle, "K");
    expect(KV7_Close(handle), "K", "K");
    handle = open("K");
    add(handle, "K");
    expect(KV7_Close(handle), "K", "K");
    std::strcpy(project.description, "text");
    expect(KV7_Update(project), "K", "");
    expect(KV7_Remove(project, 0), "", "");
  }

  void clean() {
    std::vector<std::string> names;
    EXPECT_EQ(platform::listFiles(directory, names), platform::FileError::none);
    for (const std::string& name : names) {
      EXPECT_EQ(platform::removeFile(directory + name), platform::FileError::none) << name;
    }
  }

  void check(const std::map<std::string, Bytes>& files, const Acknowledged& expected) {
    clean();
    for (const auto& [path, bytes] : files) {
      putFile(path, bytes);
    }
    // The files have just been exchanged without a call of the library, so a project list from the
    // round before would be out of date.
    KV7_ForceProjectListRefresh(true);
    storage::ProjectList* list = nullptr;
    ASSERT_EQ(KV7_GetProjectList(list), Status::ok);
    // The project may be missing before its creation is acknowledged (`name` is empty) and while
    // it is being removed (`next` is empty).
    const bool mayBeMissing = expected.name.empty() || expected.next.empty();
    ASSERT_TRUE(list->projects.size() == 1 || (list->projects.empty() && mayBeMissing));
    if (!list->projects.empty()) {
      const std::string name = list->projects[0].name;
      ASSERT_TRUE(name == expected.name || name == expected.next) << name;
      const short handle = open(name.c_str());
      std::uint32_t points = 0;
      (void)KV7_GetNumRec(handle, KV7_RECTYPE::Point, points);
      // One point more is right as well: an addition may have reached the disk before it was
      // acknowledged. One point fewer would be a loss.
      ASSERT_TRUE(points == expected.points || points == expected.points + 1) << points;
      ASSERT_EQ(pointsOnMap(handle), points);
      ASSERT_EQ(KV7_Close(handle), KV7_OK);
    }
    clean();
  }

  std::vector<Acknowledged> acknowledged_;
};

TEST_F(PowerCutTest, KeepsWhatWasAcknowledged) {
  std::vector<DiskEvent> events;
  {
    TestDisk disk;
    live(disk);
    events = disk.events();
  }
  clean();
  Random random(1);
  DirectoryImage image;
  auto expected = acknowledged_.begin();
  for (std::size_t count = 0; count <= events.size(); ++count) {
    // Moves to the last note with no more than `count` events. Notes can share a count: with 0, 5,
    // 5 and 9, count 5 takes the third.
    while (expected + 1 != acknowledged_.end() && (expected + 1)->events <= count) {
      ++expected;
    }
    // Each cut draws anew from `random`, so one count is tried with several outcomes.
    for (int cut = 0; cut < 4; ++cut) {
      SCOPED_TRACE("after event " + std::to_string(count) + " of the job " + expected->name);
      check(image.afterPowerCut(random), *expected);
      // A failed ASSERT leaves only `check`, so the loop has to be ended here.
      ASSERT_FALSE(HasFatalFailure());
    }
    // Applied after the check, so that at `count` the image holds the events before that one.
    // Paths outside the work directory are left out.
    if (count < events.size() && events[count].path.rfind(directory, 0) == 0) {
      image.apply(events[count]);
    }
  }
}

}  // namespace
}  // namespace surveyjob::test
