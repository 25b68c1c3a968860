#include <surveyjob/date.h>

#include <cmath>

#include "platform/calendar.h"

namespace ODM {

using surveyjob::platform::DateTime;

DbModjulC::DbModjulC(const DbYmdhmsC& date)
    : modifiedJulianDate(surveyjob::platform::toModifiedJulianDate(
          DateTime{static_cast<std::int16_t>(date.year), date.month, date.day, date.hour,
                   date.minute, date.second, date.hundredths})) {}

DbYmdhmsC& DbYmdhmsC::operator=(double date) {
  const DateTime read = surveyjob::platform::toDateTime(date);
  if (read == DateTime()) {
    return *this;
  }
  year = static_cast<std::uint16_t>(read.year);
  month = static_cast<std::uint8_t>(read.month);
  day = static_cast<std::uint8_t>(read.day);
  hour = static_cast<std::uint8_t>(read.hour);
  minute = static_cast<std::uint8_t>(read.minute);
  second = static_cast<std::uint8_t>(read.second);
  hundredths = static_cast<std::uint8_t>(read.hundredths);
  // The rounding may have led into the next day.
  const double days = std::floor(surveyjob::platform::toModifiedJulianDate(read));
  weekday = static_cast<std::uint8_t>(std::fmod(days + 3, 7));
  return *this;
}

}  // namespace ODM
