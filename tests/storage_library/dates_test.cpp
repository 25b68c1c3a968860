/*
 * Checks the exported conversions between calendar dates and modified Julian dates, there and
 * back.
 */
#include <gtest/gtest.h>
#include <surveyjob/storage.h>

namespace {

TEST(Dates, ExportedConversionsCarryEveryField) {
  const _IDX_DATIME date{2016, 2, 29, 13, 14, 15, 16};
  double days = 0;
  EXPECT_EQ(KV7_DTtoMJD(date, days), 0);
  // Day 57447 is 29 February 2016; the fraction is the time in hundredths of a second over the
  // 8.64e6 in a day.
  EXPECT_NEAR(days, 57447 + (13 * 360000 + 14 * 6000 + 15 * 100 + 16) / 8.64e6, 1e-10);
  _IDX_DATIME back{1, 1, 1, 1, 1, 1, 1};
  EXPECT_EQ(KV7_MJDtoDT(days, back), 0);
  EXPECT_EQ(back.year, 2016);
  EXPECT_EQ(back.month, 2);
  EXPECT_EQ(back.day, 29);
  EXPECT_EQ(back.hour, 13);
  EXPECT_EQ(back.minute, 14);
  EXPECT_EQ(back.second, 15);
  EXPECT_EQ(back.hundredths, 16);

  std::tm local{};
  // tm_year counts from 1900 and tm_mon from 0, so this is 1 January 2000.
  local.tm_year = 100;
  local.tm_mday = 1;
  EXPECT_EQ(KV7_TmToMJD(local, days), 0);
  EXPECT_EQ(days, 51544.0);
  EXPECT_GT(KV7_CurrentTimeMJD(), 60000.0);
}

}  // namespace
