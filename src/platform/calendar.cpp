/*
 * Converts between calendar dates and day numbers whose fraction is the time of day, and reads the
 * clock in that form. Both directions shift the start of the year to March, so that a leap day is
 * the last day of a year and needs no case of its own. The clock goes through the same conversion
 * as stored dates, so the two can be compared.
 */
#include "platform/calendar.h"

#include <atomic>
#include <cmath>

namespace surveyjob::platform {

namespace {

// 24 * 60 * 60 * 100 = 8640000.
constexpr double hundredthsOfDay = 8.64e6;
// A DateTime keeps its year in 16 bits with a sign, so 32767 is the last one that fits.
constexpr std::int32_t firstDayOfYear32768 = 11289325;

double toDays(int year, int month, int day, int hour, int minute, int second, int hundredths) {
  const double days =
      day + hour / 24.0 + minute / 1440.0 + second / 86400.0 + hundredths / hundredthsOfDay;
  // January and February count as months 13 and 14 of the year before. For 2000-01-01 that is year
  // 1999, month 13: 730134 - 679006 + 428 + 1 - 13 = 51544.
  if (month == 1 || month == 2) {
    year -= 1;
    month += 12;
  }
  const int century = year / 100;
  const int gregorian = 2 - century + century / 4;
  return std::trunc(365.25 * year) - 679006.0 + std::trunc(30.6001 * (month + 1)) + days +
         gregorian;
}

}  // namespace

double toModifiedJulianDate(const DateTime& date) {
  return toDays(date.year, date.month, date.day, date.hour, date.minute, date.second,
                date.hundredths);
}

double toModifiedJulianDate(const std::tm& date) {
  // A std::tm counts years from 1900 and months from 0.
  return toDays(date.tm_year + 1900, date.tm_mon + 1, date.tm_mday, date.tm_hour, date.tm_min,
                date.tm_sec, 0);
}

DateTime toDateTime(double modifiedJulianDate) {
  // Written as a negated range because every comparison with a NaN is false: it ends up here, too.
  if (!(modifiedJulianDate > 0.0 && modifiedJulianDate < firstDayOfYear32768)) {
    return {};
  }
  // Whole hundredths first: a time that is rounded up to midnight belongs to the next day.
  auto wholeDay = static_cast<std::int32_t>(modifiedJulianDate);
  auto time = static_cast<std::int32_t>((modifiedJulianDate - wholeDay) * hundredthsOfDay + 0.5);
  // 23:59:59.996 is 8639999.6 hundredths and rounds to 8640000, which becomes 0 on the next day.
  // That day may be the first one out of range, so the limit is tested again.
  if (time >= 8640000) {
    time -= 8640000;
    ++wholeDay;
    if (wholeDay == firstDayOfYear32768) {
      return {};
    }
  }

  // Undoes toDays. For 51544: century 15, shifted 730563, year 1999, dayOfYear 429, month 14; that
  // gives day 429 - 428 = 1, month 1 and year 2000.
  const double julianDay = wholeDay + 2400001.0;
  const auto century = static_cast<int>((julianDay - 1867216.25) / 36524.25);
  const double shifted = julianDay - 1720995.0 + 1.0 + century - century / 4;
  const auto year = static_cast<int>((shifted - 122.1) / 365.25);
  const double dayOfYear = shifted - std::trunc(365.25 * year);
  const auto month = static_cast<int>(dayOfYear / 30.6001);

  DateTime date;
  date.day = static_cast<std::int16_t>(dayOfYear - std::trunc(month * 30.6001));
  date.month = static_cast<std::int16_t>(month - 1 > 12 ? month - 13 : month - 1);
  date.year = static_cast<std::int16_t>(date.month <= 2 ? year + 1 : year);
  date.hour = static_cast<std::int16_t>(time / 360000);
  date.minute = static_cast<std::int16_t>(time / 6000 % 60);
  date.second = static_cast<std::int16_t>(time / 100 % 60);
  date.hundredths = static_cast<std::int16_t>(time % 100);
  return date;
}

double currentModifiedJulianDate(std::tm* date) {
  const std::time_t now = std::time(nullptr);
  // localtime_r keeps the time zone that the device had at first. Every change of a record asks for
  // the time, so another zone is looked for once a second.
  static constinit std::atomic<std::time_t> lastLook{0};
  if (lastLook.exchange(now, std::memory_order_relaxed) != now) {
    ::tzset();
  }
  std::tm local{};
  localtime_r(&now, &local);
  if (date) {
    *date = local;
  }
  return toModifiedJulianDate(local);
}

}  // namespace surveyjob::platform
