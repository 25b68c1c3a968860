/*
 * Lists the files of a job database through an enumerator that fills a DbFileInfoC supplied by the
 * caller. QueryFirstFile takes the database name and flags and starts the walk; QueryNextFile
 * takes neither and relies on what the enumerator remembers.
 */
#include <surveyjob/job_files.h>

#include "interface/templates.h"
#include "object_layer/catalogue/job_file_enumerator.h"

namespace ODM {

DbFileInfoC::DbFileInfoC() { hold<FileInfoC>(*this); }
DbFileInfoC::DbFileInfoC(const DbFileInfoC& other) : API::BaseC() {
  hold<FileInfoC>(*this, *implOf<FileInfoC>(other));
}
DbFileInfoC& DbFileInfoC::operator=(const DbFileInfoC& other) {
  *implOf<FileInfoC>(*this) = *implOf<FileInfoC>(other);
  return *this;
}
DbFileInfoC::~DbFileInfoC() = default;
// The pointer comes from the info's own implementation object. Copy the text before handing the
// same info to QueryNextFile, which may overwrite it.
const char* DbFileInfoC::GetFileName() const { return implOf<FileInfoC>(*this)->name; }
std::uint8_t DbFileInfoC::GetFileGroup() const { return implOf<FileInfoC>(*this)->group; }

DbJobFileEnumeratorC::DbJobFileEnumeratorC() { hold<JobFileEnumeratorC>(*this); }
DbJobFileEnumeratorC::~DbJobFileEnumeratorC() = default;
void DbJobFileEnumeratorC::UseConnection(DbConnectionC* connection) {
  GetImpl()->useConnection(valueOrNull(connection));
}
bool DbJobFileEnumeratorC::QueryFirstFile(DbFileInfoC& info, const char* databaseName,
                                          std::uint8_t queryFlags) {
  return GetImpl()->first(*implOf<FileInfoC>(info), databaseName, queryFlags);
}
// Pass the same info again or a fresh one; the position is kept in the enumerator.
bool DbJobFileEnumeratorC::QueryNextFile(DbFileInfoC& info) {
  return GetImpl()->next(*implOf<FileInfoC>(info));
}
std::uint8_t DbJobFileEnumeratorC::GetQueryFlags() const { return GetImpl()->getQueryFlags(); }
JobFileEnumeratorC* DbJobFileEnumeratorC::GetImpl() const {
  return implOf<JobFileEnumeratorC>(*this);
}

}  // namespace ODM
