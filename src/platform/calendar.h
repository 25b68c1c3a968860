// Dates and the clock. Stored times are Modified Julian Dates in local time: days since
// 1858-11-17 00:00, the fraction being the time of day.
#pragma once

#include <cstdint>
#include <ctime>

namespace surveyjob::platform {

struct DateTime {
  std::int16_t year = 0;
  std::int16_t month = 0;  // 1 to 12
  std::int16_t day = 0;    // 1 to 31
  std::int16_t hour = 0;
  std::int16_t minute = 0;
  std::int16_t second = 0;
  std::int16_t hundredths = 0;

  bool operator==(const DateTime&) const = default;
};

/// The Gregorian calendar holds for all dates, also for those before it was introduced.
double toModifiedJulianDate(const DateTime& date);
double toModifiedJulianDate(const std::tm& date);

/// To the nearest hundredth of a second. All zeros for 0, for negative values, for what is not a
/// number and for years that a DateTime can't hold.
DateTime toDateTime(double modifiedJulianDate);

/// The local time now, to the second; also broken down, if `date` is given.
double currentModifiedJulianDate(std::tm* date = nullptr);

}  // namespace surveyjob::platform
