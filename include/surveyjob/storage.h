// The procedural interface: free functions over plain records, with status codes.
#pragma once

#include <cstdint>
#include <ctime>

#pragma GCC visibility push(default)

/// A date and time as a program reads it. Records store times as Modified Julian Dates: days since
/// 1858-11-17 00:00 local time, the fraction being the time of day.
struct _IDX_DATIME {
  std::int16_t year;
  std::int16_t month;  // 1 to 12
  std::int16_t day;    // 1 to 31
  std::int16_t hour;
  std::int16_t minute;
  std::int16_t second;
  std::int16_t hundredths;
};

/// The result of the conversions is always 0.
short KV7_DTtoMJD(const _IDX_DATIME& date, double& modifiedJulianDate);
/// To the nearest hundredth of a second; all fields are 0 for a time that is not above 0.
short KV7_MJDtoDT(double modifiedJulianDate, _IDX_DATIME& date);
short KV7_TmToMJD(const std::tm& date, double& modifiedJulianDate);
/// The local time now, to the second.
double KV7_CurrentTimeMJD();

#pragma GCC visibility pop
