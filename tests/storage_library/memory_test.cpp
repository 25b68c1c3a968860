// Memory that runs out: each allocation of a call fails once.
#include <cstring>
#include <filesystem>
#include <functional>
#include <map>

#include "storage_library/feature_support.h"
#include "storage_library/jobs/call.h"
#include "support/disk.h"

#ifndef __SANITIZE_ADDRESS__  // which has its own operators

#include "support/failing_memory.h"

namespace surveyjob::test {
namespace {

class MemoryRunsOut : public FeatureTest {
protected:
  /// Calls `work` until no allocation of it has failed; gives how often it ran out of memory.
  static int failEach(const std::function<short()>& work, const std::function<void(short)>& check) {
    int failures = 0;
    bool isDone = false;
    for (std::uint64_t allocation = 1; !isDone; ++allocation) {
      SCOPED_TRACE(allocation);
      short status = KV7_OK;
      isDone = !failingAt(allocation, [&] { status = work(); });
      EXPECT_TRUE(status == KV7_OK || status == KV7_NO_MEMORY) << status;
      failures += status == KV7_OK ? 0 : 1;
      check(status);
    }
    return failures;
  }
};

// A part of a line that there was no memory to read is not a part that it does not have.
TEST_F(MemoryRunsOut, LockedLinesStayWhole) {
  addPoints();
  const std::string drawing = "A-B B(C)D D{EF}G G[Z]H H<>A";
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  const GMP::RefCountPtrC<GMP::Area2DC> area = new GMP::Area2DC(referenceOf(3, 1).get());
  draw(*line, drawing);
  draw(*area, drawing);
  const std::uint32_t numbers[] = {addFeature("line", line.get(), 4),
                                   addFeature("area", area.get(), 4)};
  for (const char* letter = letters; *letter != 0; ++letter) {
    setPoint(*letter, 7);
  }
  for (const std::uint32_t number : numbers) {
    KV7_FEATURE found;
    Geometry geometry;
    const int failures = failEach(
        [&] {
          {
            const EnoughMemory enough;
            found = read(number);
            geometry = nullptr;
          }
          return found.GetGeometry(geometry);
        },
        [&](short status) {
          if (status != KV7_OK) {
            EXPECT_TRUE(found.GetData()->stream);
          } else if (const auto* path = dynamic_cast<const GMP::Polyline2DC*>(geometry.get())) {
            EXPECT_EQ(textOf(*path, 7), drawing);
          } else {
            EXPECT_EQ(textOf(dynamic_cast<const GMP::Area2DC&>(*geometry), 7), drawing);
          }
        });
    EXPECT_GT(failures, 50);
  }
}

TEST_F(MemoryRunsOut, AFailedChangeLeavesFeatureAndMap) {
  const std::uint32_t number = addFeature("line", longLine(largeLine, 1).get());
  const KV7_FILTERRECTANGLE before = area(0, 1, 1, 1);
  ASSERT_EQ(onMap(job, before).size(), 1U);
  const auto next = longLine(largeLine, 2);
  KV7_FEATURE changed = read(number);
  const int failures = failEach(
      [&] {
        changed.SetGeometry(next.get());
        return KV7_Update(job, changed, 0);
      },
      [&](short status) {
        const Geometry geometry = geometryOf(read(number));
        const auto& line = dynamic_cast<const GMP::Polyline2DC&>(*geometry);
        EXPECT_EQ(line.GetSegmentCount(), largeLine - 1U);
        const bool isOld = line.GetToPoint()->GetVertex().GetY() == 1;
        EXPECT_TRUE(status == KV7_OK ? !isOld : isOld);
        EXPECT_EQ(onMap(job, before).size(), isOld ? 1U : 0U);
        if (!isOld) {  // an allocation that is not needed: go on from the same place
          KV7_FEATURE back = read(number);
          back.SetGeometry(longLine(largeLine, 1).get());
          ASSERT_EQ(KV7_Update(job, back, 0), KV7_OK);
        }
      });
  EXPECT_GT(failures, 20);
}

// What could not be searched for is not taken for missing: no duplicate is added, and nothing that
// is in use is deleted.
TEST_F(MemoryRunsOut, NothingCountsAsMissing) {
  const std::uint32_t application = addApplication();
  add(KV7_FREECODE{0, application, 1});
  KV7_CODEGROUP group;
  setText(group.CGrpName, "trees");
  add(group);
  const auto closeFiles = [](short = KV7_OK) {  // so that all must be read again
    while (KV7_FreeOneFileHandle() == storage::Status::ok) {
    }
  };
  const auto isRefused = [](short status, short expected) -> short {
    EXPECT_NE(status, KV7_OK);
    return status == expected ? short{KV7_OK} : status;
  };
  closeFiles();
  int failures = failEach(
      [&] {
        KV7_CODEGROUP again = group;
        return isRefused(KV7_Add(job, again), KV7_DUPLICATE_KEY);
      },
      closeFiles);
  EXPECT_GT(failures, 5);
  failures = failEach(
      [&] {
        KV7_APPLICATION used{application};
        return isRefused(KV7_DelByKey(job, used), KV7_REFERENCE_VIOLATED);
      },
      closeFiles);
  EXPECT_GT(failures, 5);
  addPoints();
  closeFiles();
  failures = failEach(
      [&] {
        KV7_PNTCOORD again;
        setText(again.info.PointID, "A");
        again.coord = coordinateOf('B', 0);
        return isRefused(KV7_Add(job, again, nullptr, nullptr), KV7_DUPLICATE_KEY);
      },
      closeFiles);
  EXPECT_GT(failures, 5);
  KV7_PNTFILTER filter;
  filter.rectangles[0] = everywhere;
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  for (const KV7_KEYTYPE key : {KV7_KEYTYPE::PointId, KV7_KEYTYPE::Spatial}) {
    failures = failEach(
        [&] {
          KV7_PNTCOORD point;
          KV7_ITERATORSTATE state;
          short status = KV7_Find(job, point, state, key, KV7_COMPTYPE::GreaterOrEqual, 0);
          std::size_t found = 0;
          for (auto next = KV7_SEQUENCE::First; status == KV7_OK; next = KV7_SEQUENCE::Next) {
            status = KV7_Read(job, point, state, next, 0);
            found += status == KV7_OK ? 1 : 0;
          }
          if (state.search != 0) {
            const EnoughMemory enough;
            EXPECT_EQ(KV7_FinalizeIteration(job, KV7_RECTYPE::Point, state), KV7_OK);
          }
          return found == std::strlen(letters) ? short{KV7_OK} : status;
        },
        closeFiles);
    EXPECT_GT(failures, 5);
  }
}

// The first measurement of a point takes its record along when it goes to another one.
TEST_F(MemoryRunsOut, APointThatGetsAnotherRecordKeepsCodeAndCorners) {
  addPoints();
  KV7_COORD again = coordinateOf('A', 7);
  again.APntNum = number('A');
  ASSERT_EQ(KV7_Add(job, again, nullptr, nullptr), KV7_OK);
  add(KV7_CODE_INSTANCE{0, 1, 0, number('A'), addCodeDescriptor("code"), 0});
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  draw(*line, "B-A");
  const std::uint32_t feature = addFeature("line", line.get(), 4);
  const auto move = [&](std::uint32_t position, std::uint32_t point) {
    KV7_COORD coord = coordinateOf('A', position == again.PntNum ? 7 : 0);
    coord.PntNum = position;
    coord.APntNum = point;
    return KV7_Update(job, coord, nullptr, nullptr);
  };
  std::uint32_t home = number('A');
  const int failures = failEach(
      [&] {
        {
          const EnoughMemory enough;
          EXPECT_EQ(KV7_CloseAllPrjFiles(job), KV7_OK);
        }
        return move(home, number('Z'));
      },
      [&](short status) {
        KV7_CODE_INSTANCE code;
        KV7_ITERATORSTATE state = {.index = 19};
        EXPECT_EQ(KV7_Read(job, code, state, KV7_SEQUENCE::First, 0), KV7_OK);
        const std::uint32_t left = std::exchange(home, code.CInstONum);
        EXPECT_EQ(home == left, status != KV7_OK);
        KV7_PNTCOORD main;
        EXPECT_EQ(KV7_GetMain(job, "A", main), KV7_OK);
        const Geometry geometry = geometryOf(read(feature));
        const auto end = dynamic_cast<const GMP::Polyline2DC&>(*geometry).GetToPoint();
        EXPECT_EQ(end->GetVertex().GetX(), main.coord.Y);
        if (status == KV7_OK) {  // an allocation that is not needed: the other one is the first now
          EXPECT_EQ(move(left, home), KV7_OK);
        }
      });
  EXPECT_GT(failures, 50);
}

// A map that is built while memory is short has everything, or there is none.
TEST_F(MemoryRunsOut, NoMapIsMadeOfSomeRecordsOnly) {
  const Numbers features = {addFeature("a", longLine(3, 1).get()),
                            addFeature("b", longLine(largeLine, 2).get())};
  KV7_FEATUREFILTER filter;
  filter.rectangles[0] = everywhere;
  const int failures = failEach(
      [&] {
        {
          const EnoughMemory enough;
          EXPECT_EQ(KV7_CloseAllPrjFiles(job), KV7_OK);
          (void)platform::removeFile(directory + "Job.X22");  // the last map may have had none
          EXPECT_EQ(KV7_SetFilter(job, filter), KV7_OK);
        }
        KV7_FEATURE found;
        KV7_ITERATORSTATE state;
        return KV7_Find(job, found, state, KV7_KEYTYPE::Spatial, KV7_COMPTYPE::Equal, 0);
      },
      [&](short) { EXPECT_EQ(onMap(job, everywhere), features); });
  EXPECT_GT(failures, 50);
}

// Its files have one name only once the jobs are listed, and the open job knows which.
TEST_F(MemoryRunsOut, AJobHasItsOldNameOrTheNewOne) {
  addPoint("P");
  KV7_PROJECT project;
  ASSERT_EQ(KV7_GetPrjParam(job, &project), KV7_OK);
  std::string name = "Job";
  std::string other = "New";
  const auto handles = [] {
    return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
  };
  const auto before = handles();
  const int failures = failEach(
      [&] {
        std::strcpy(project.name, other.c_str());
        const short status = KV7_Update(project);  // invalidData: its files could not be closed
        return status == KV7_OK ? status : short{KV7_NO_MEMORY};
      },
      [&](short status) {
        if (status == KV7_OK) {
          std::swap(name, other);
        }
        KV7_ForceProjectListRefresh(true);
        EXPECT_TRUE(exists(name + ".XCF"));
        EXPECT_FALSE(exists(other + ".X01"));
        EXPECT_EQ(count(KV7_RECTYPE::Point), 1U);
      });
  EXPECT_GT(failures, 10);
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  EXPECT_LE(handles(), before);
  EXPECT_EQ(KV7_Close(open(name.c_str())), KV7_OK);
}

// Taking back begins when there is no memory.
TEST_F(MemoryRunsOut, AChangedDescriptorIsTakenBack) {
  const short handle = newJob("A job with a long name");
  storage::Job* open = nullptr;
  ASSERT_EQ(KV7_SelectDatabase(handle, open), storage::Status::ok);
  KV7_PROJECT project;
  ASSERT_EQ(KV7_GetPrjParam(handle, &project), KV7_OK);
  setText(project.description, "changed");
  storage::Call call(*open);
  ASSERT_EQ(KV7_Update(project), KV7_OK);
  failingAt(1, [&] { EXPECT_EQ(call.end(storage::Status::noMemory), storage::Status::noMemory); });
  ASSERT_EQ(KV7_Find(project, KV7_KEYTYPE::ProjectFileName, KV7_COMPTYPE::Equal, 0), KV7_OK);
  EXPECT_STREQ(project.description, "");
}

// The files of a new job are made by the first record that needs them.
TEST_F(MemoryRunsOut, AFileThatWasNotMadeIsMadeLater) {
  short handle = 0;
  int jobs = 0;
  const int failures = failEach(
      [&] {
        KV7_FEATURE first;
        {
          const EnoughMemory enough;
          EXPECT_TRUE(handle == 0 || KV7_Close(handle) == KV7_OK);
          handle = newJob(("N" + std::to_string(++jobs)).c_str());
          first = feature("first", longLine(3, 1).get());
        }
        const short status = KV7_Add(handle, first, 0);
        return status == KV7_OK ? status : short{KV7_NO_MEMORY};  // that of a file not made
      },
      [&](short status) {
        if (status != KV7_OK) {
          addFeature("first", longLine(3, 1).get(), 0, handle);
        }
      });
  EXPECT_GT(failures, 20);
}

// On a full disk a job only shows what a crash has left. When there is room, that goes to its
// places before anything else.
TEST_F(MemoryRunsOut, WhatACrashHasLeftStays) {
  std::map<std::string, Bytes> left;
  const auto keep = [&](const std::string& name) { left[name] = getFile(directory + name); };
  add(KV7_FREECODE{});
  addPoint("A");
  keep("Job.X01");
  addPoint("B");
  keep("Job.X25");
  keep("Job.XCF");
  short handle = job;
  const int failures = failEach(
      [&] {
        KV7_PNTINFO point;
        setText(point.PointID, "C");
        {
          const EnoughMemory enough;
          EXPECT_EQ(KV7_Close(handle), KV7_OK);
          for (const auto& [name, bytes] : left) {
            putFile(directory + name, bytes);
          }
          TestDisk disk(false);
          disk.failAt(1, platform::FileError::diskFull, 0, true);
          handle = open("Job");
          EXPECT_EQ(count(KV7_RECTYPE::Point, handle), 2U);
        }
        const short status = KV7_Add(handle, point);
        return status == KV7_OK ? status : short{KV7_NO_MEMORY};  // or that of a full disk
      },
      [&](short status) {
        EXPECT_EQ(count(KV7_RECTYPE::Point, handle), status == KV7_OK ? 3U : 2U);
      });
  EXPECT_GT(failures, 50);
}

}  // namespace
}  // namespace surveyjob::test

#endif
