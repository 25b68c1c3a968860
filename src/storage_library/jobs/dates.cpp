// The exported conversions of dates.
#include <surveyjob/storage.h>

#include "platform/calendar.h"

using surveyjob::platform::DateTime;

// The fields go over by position, down to hundredths, so their order must be that of DateTime. The
// result is 0 for any date.
short KV7_DTtoMJD(const _IDX_DATIME& date, double& modifiedJulianDate) {
  modifiedJulianDate = surveyjob::platform::toModifiedJulianDate(DateTime{
      date.year, date.month, date.day, date.hour, date.minute, date.second, date.hundredths});
  return 0;
}

// Fills the whole structure by position; reordering its members would mix up the fields.
short KV7_MJDtoDT(double modifiedJulianDate, _IDX_DATIME& date) {
  const DateTime converted = surveyjob::platform::toDateTime(modifiedJulianDate);
  date = {converted.year,   converted.month,  converted.day,       converted.hour,
          converted.minute, converted.second, converted.hundredths};
  return 0;
}

// Hands the tm over unconverted, with its years since 1900 and months from 0.
short KV7_TmToMJD(const std::tm& date, double& modifiedJulianDate) {
  modifiedJulianDate = surveyjob::platform::toModifiedJulianDate(date);
  return 0;
}

double KV7_CurrentTimeMJD() {
  return surveyjob::platform::currentModifiedJulianDate();
}
