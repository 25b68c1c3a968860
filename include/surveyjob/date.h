// Times as the database has them, days since 1858-11-17 00:00 (modified Julian dates), and as
// people read them. KV7_CurrentTimeMJD gives the present one, KV7_TmToMJD that of a std::tm, which
// std::get_time reads; both are in storage.h.
#pragma once

#include <cstdint>

#pragma GCC visibility push(default)

namespace ODM {

class DbYmdhmsC;

class DbModjulC {
public:
  DbModjulC(double date) : modifiedJulianDate(date) {}
  /// The weekday is not read.
  DbModjulC(const DbYmdhmsC& date);
  DbModjulC& operator=(double date) { return *this = DbModjulC(date); }
  DbModjulC& operator=(const DbYmdhmsC& date) { return *this = DbModjulC(date); }

  double modifiedJulianDate;
};

/// Rounded to the hundredth of a second. What has no date (0, less, no number, too far) leaves the
/// members as they are, which is 0 in a new one.
class DbYmdhmsC {
public:
  DbYmdhmsC(double date) { *this = date; }
  DbYmdhmsC(const DbModjulC& date) { *this = date; }
  DbYmdhmsC& operator=(double date);
  DbYmdhmsC& operator=(const DbModjulC& date) { return *this = date.modifiedJulianDate; }

  std::uint16_t year = 0;
  std::uint8_t month = 0;  // 1 to 12
  std::uint8_t day = 0;    // 1 to 31
  std::uint8_t hour = 0;
  std::uint8_t minute = 0;
  std::uint8_t second = 0;
  std::uint8_t hundredths = 0;
  std::uint8_t weekday = 0;  // 0 Sunday, 1 Monday ... 6 Saturday
};

}  // namespace ODM

#pragma GCC visibility pop
