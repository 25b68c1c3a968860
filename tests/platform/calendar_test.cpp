/*
 * Checks the conversion between modified Julian dates, which count days from 17 November 1858, and
 * calendar dates with a time in hundredths of a second. Fixed pairs are converted both ways, then
 * the rounding is tried around midnight and the limits with values that are no date. The last
 * tests compare the current time with the system's clock, one of them after changing the time zone
 * of the process.
 */
#include "platform/calendar.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <limits>
#include <string>

#include "platform/process.h"

namespace surveyjob::platform {
namespace {

TEST(Calendar, ConvertsBothWays) {
  // A day has 8.64e6 hundredths. 1234567 of them are 12345.67 seconds, which is 3:25:45.67. The
  // pairs around the end of February show that 2016 has a leap day and 1900 has none.
  const struct {
    double days;
    DateTime date;
  } cases[] = {
      {51544.0, {2000, 1, 1}},
      {51544.5, {2000, 1, 1, 12}},
      {57447.0, {2016, 2, 29}},
      {57448.0, {2016, 3, 1}},
      {15078.0, {1900, 2, 28}},
      {15079.0, {1900, 3, 1}},
      {1.25, {1858, 11, 18, 6}},
      {51544.0 + 8639999 / 8.64e6, {2000, 1, 1, 23, 59, 59, 99}},
      {51909.0 + 1234567 / 8.64e6, {2000, 12, 31, 3, 25, 45, 67}},
      {11289324.0, {32767, 12, 31}},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(toDateTime(c.days), c.date) << c.days;
    EXPECT_DOUBLE_EQ(toModifiedJulianDate(c.date), c.days);
  }
  // Checked in one direction, because toDateTime() treats day 0 as no date and gives zeros.
  EXPECT_EQ(toModifiedJulianDate(DateTime{1858, 11, 17}), 0.0);
}

TEST(Calendar, RoundsToTheNearestHundredth) {
  // 0.000000058 days are about 0.501 hundredths and round up; 0.0000000463 are about 0.4 and round
  // down.
  EXPECT_EQ(toDateTime(51544.000000058), (DateTime{2000, 1, 1, 0, 0, 0, 1}));
  EXPECT_EQ(toDateTime(51544.0000000463), (DateTime{2000, 1, 1}));
  // Around the last half hundredth of each day the date and the time change together.
  for (int day = 51544; day < 52544; ++day) {
    // Starts eight representable values below the point where rounding reaches midnight and then
    // takes sixteen steps upwards across it.
    double time = day + 1 - 0.5 / 8.64e6;
    for (int i = 0; i < 8; ++i) {
      time = std::nextafter(time, 0.0);
    }
    for (int i = 0; i < 16; ++i) {
      const DateTime date = toDateTime(time);
      const double back = toModifiedJulianDate(date);
      // Rounding alone may be off by 0.5; the rest is room for inexact doubles. If the time rolled
      // over without the date, the error would be almost a day.
      ASSERT_LT(std::abs(back - time), 0.6 / 8.64e6) << day;
      time = std::nextafter(time, 1e9);
    }
  }
}

TEST(Calendar, GivesZerosForWhatIsNoDate) {
  const double infinity = std::numeric_limits<double>::infinity();
  // The last valid day is 11289324. The value just below 11289325 would round up to a day past the
  // range, so it gives zeros too.
  for (double days : {0.0, -0.0, -1.0, 11289325.0, std::nextafter(11289325.0, 0.0), 1e300, infinity,
                      -infinity, std::nan("")}) {
    EXPECT_EQ(toDateTime(days), DateTime{}) << days;
  }
}

TEST(Calendar, TellsTheLocalTime) {
  std::tm local{};
  const double now = currentModifiedJulianDate(&local);
  const std::time_t seconds = std::mktime(&local);
  EXPECT_LE(std::abs(std::difftime(std::time(nullptr), seconds)), 5.0);
  const DateTime date = toDateTime(now);
  EXPECT_EQ(date.year, local.tm_year + 1900);
  EXPECT_EQ(date.month, local.tm_mon + 1);
  EXPECT_EQ(date.minute, local.tm_min);
  EXPECT_EQ(date.hundredths, 0);
  EXPECT_EQ(toModifiedJulianDate(local), now);
}

// A device that travels, or is set right, while a program runs.
TEST(Calendar, FollowsTheTimeZone) {
  (void)currentModifiedJulianDate();
  const char* const zone = std::getenv("TZ");
  // Copied because setenv() may invalidate the text that getenv() returned.
  const std::string former = zone ? zone : "";
  ::setenv("TZ", "EAST-9:30", 1);
  // Waits for the clock to reach another second, by which time the new zone has to be in effect.
  const std::time_t changed = std::time(nullptr);
  while (std::time(nullptr) == changed) {
    sleepMilliseconds(10);
  }
  // In TZ the sign is reversed, so "EAST-9:30" lies 9.5 hours ahead of UTC. Day 40587 is 1 January
  // 1970, where std::time starts.
  const double days = (static_cast<double>(std::time(nullptr)) + 9.5 * 3600) / 86400;
  EXPECT_NEAR(currentModifiedJulianDate(), 40587 + days, 5.0 / 86400);
  zone ? ::setenv("TZ", former.c_str(), 1) : ::unsetenv("TZ");
  ::tzset();
}

}  // namespace
}  // namespace surveyjob::platform
