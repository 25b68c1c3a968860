// A program that records and deletes all day needs no more memory in the evening.
#include <malloc.h>
#include <pthread.h>

#include <deque>

#include "record_engine/record_file.h"
#include "storage_library/feature_support.h"

namespace surveyjob::test {
namespace {

#ifndef __SANITIZE_ADDRESS__  // which looks for leaks itself, and has its own memory
// Adds and deletes points and features in rounds, to show that neither heap nor stack grows with
// the work done. One round of work() adds, reads everything back, deletes the oldest until 200
// points and 4 features are left, and closes the files. One test compares the heap in use after
// early and after later rounds, the other runs work() in a thread with a small stack. The two
// deques must name exactly what the job holds, since the counts are checked against them.
class Growth : public FeatureTest {
protected:
  void work() {
    for (int i = 0; i < 50; ++i) {
      KV7_PNTCOORD point;
      setText(point.info.PointID, std::to_string(++added_ * 7'919 % 1'000'003));
      char blob[200] = {};
      point.coord.CSysK = 3;
      point.coord.DatmK = 1;
      point.coord.X = added_ % 1'000;
      point.coord.blob = blob;
      point.coord.blobSize = sizeof blob;
      ASSERT_EQ(KV7_Add(job, point, nullptr, nullptr), KV7_OK);
      points_.push_back(point.info.APntNum);
    }
    features_.push_back(addFeature(std::to_string(added_), longLine(5, 1).get()));

    KV7_PNTCOORD found;
    KV7_ITERATORSTATE state = {.index = 1};
    std::size_t walked = 0;
    for (auto next = KV7_SEQUENCE::First; KV7_Read(job, found, state, next, 0) == KV7_OK;
         next = KV7_SEQUENCE::Next, ++walked) {
      // A blob that came with the record is given back here, or it would count as growth.
      ASSERT_EQ(KV7_FreeBlobMemory(job, found), KV7_OK);
    }
    EXPECT_EQ(walked, points_.size());
    EXPECT_EQ(onMap(job, area(-1, -1, 10, 10)).size(), features_.size());
    geometryOf(read(features_.back()));

    // After four rounds 200 points are left each time, so later rounds all start with the same
    // number.
    while (points_.size() > 200) {
      KV7_COORD coordinate;
      KV7_PNTINFO point;
      coordinate.PntNum = point.APntNum = points_.front();
      ASSERT_EQ(KV7_DelByKey(job, coordinate), KV7_OK);
      ASSERT_EQ(KV7_DelByKey(job, point), KV7_OK);
      points_.pop_front();
    }
    while (features_.size() > 4) {
      KV7_FEATURE feature;
      feature.key = features_.front();
      ASSERT_EQ(KV7_DelByKey(job, feature, 0), KV7_OK);
      features_.pop_front();
    }
    ASSERT_EQ(KV7_CloseAllPrjFiles(job), KV7_OK);
  }
  static void* workTwice(void* test) {
    static_cast<Growth*>(test)->work();
    static_cast<Growth*>(test)->work();
    return nullptr;
  }

private:
  std::uint64_t added_ = 0;
  std::deque<std::uint32_t> points_, features_;
};

TEST_F(Growth, StopsWhenAsMuchIsDeletedAsAdded) {
  ASSERT_EQ(KV7_SetSecurityLevel(job, KV7_SECLEVEL::Low), KV7_OK);
  IDX_SetCacheSettings(100);
  const auto memoryAfter = [&](int rounds) {
    for (int i = 0; i < rounds; ++i) {
      work();
    }
    return mallinfo2().uordblks;
  };
  // The first 30 rounds fill the job, so that the comparison sees only what the next 100 leave
  // behind.
  const std::size_t early = memoryAfter(30);
  EXPECT_LT(memoryAfter(100), early + 50'000);  // ten bytes for each point
  IDX_ResetCacheSettings();
}

TEST_F(Growth, StaysInASmallStack) {
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  pthread_attr_setstacksize(&attributes, 64 << 10);
  pthread_attr_setguardsize(&attributes, 1 << 20);  // nothing can reach beyond
  pthread_t thread;
  ASSERT_EQ(pthread_create(&thread, &attributes, workTwice, this), 0);
  // The thread works on this fixture, so it must end before the fixture does.
  pthread_join(thread, nullptr);
  pthread_attr_destroy(&attributes);
}
#endif

}  // namespace
}  // namespace surveyjob::test
