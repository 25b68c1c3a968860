// Points on the map of a job, for tests that look whether it holds what the records do.
#pragma once

#include <gtest/gtest.h>
#include <surveyjob/storage.h>

#include <cstdint>
#include <cstdio>

namespace surveyjob::test {

/// Adds a point of its own to the job and its map: the status.
inline short addToMap(short job, std::uint32_t number, std::uint16_t session = 0) {
  KV7_PNTCOORD point;
  std::snprintf(point.info.PointID, sizeof point.info.PointID, "P%u", number);
  point.coord.CSysK = 3;
  point.coord.DatmK = 1;
  point.coord.X = number;
  point.coord.session = session;
  return KV7_Add(job, point, nullptr, nullptr);
}

/// How many such points the map delivers.
inline std::uint32_t pointsOnMap(short job) {
  KV7_PNTFILTER filter;
  filter.rectangles[0] = {
      .isSet = 1,
      .rectangle = {
          .DatmK = 1, .CSysK = 3, .first = {.X = -1, .Y = -1}, .second = {.X = 1e9, .Y = 1}}};
  EXPECT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  KV7_PNTCOORD point;
  KV7_ITERATORSTATE state;
  std::uint32_t count = 0;
  if (KV7_Find(job, point, state, KV7_KEYTYPE::Spatial, KV7_COMPTYPE::Equal, 0) == KV7_OK) {
    while (KV7_Read(job, point, state, KV7_SEQUENCE::Next, 0) == KV7_OK) {
      ++count;
      (void)KV7_FreeBlobMemory(job, point);  // most have none
    }
    EXPECT_EQ(KV7_FinalizeIteration(job, KV7_RECTYPE::Point, state), KV7_OK);
  }
  KV7_ClearFilter(job, KV7_RECTYPE::Point);
  return count;
}

}  // namespace surveyjob::test
