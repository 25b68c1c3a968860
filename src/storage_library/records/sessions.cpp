// Sessions are read from the one that was found, read or added last, not from an iteration of the
// caller.
#include "storage_library/records/iteration.h"
#include "storage_library/records/record_functions.h"

using namespace surveyjob::storage;

namespace {

const RecordClass& sessions() {
  return *recordClass(KV7_RECTYPE::Session);
}

struct LastSession : KV7_SESSIONINFO {};  // number 0: none

}  // namespace

short KV7_Add(short handle, KV7_SESSIONINFO& session) {
  return onJob(handle, [&](Job& job) {
    const Status status = addRecord(job, sessions(), &session);
    if (status == Status::ok) {
      auto& last = job.memory<LastSession>();
      // Registered with a copy of the former session before the new one is stored, so a failure
      // later on puts the old reading position back.
      job.onFailure([&last, before = last] { last = before; });
      last = {session};
    }
    return status;
  });
}

short DBM_Update(short handle, KV7_SESSIONINFO& session) {
  return onJob(handle, [&](Job& job) { return updateRecord(job, sessions(), &session); });
}

short KV7_DelByKey(short handle, KV7_SESSIONINFO& session) {
  return onJob(handle, [&](Job& job) { return deleteRecord(job, sessions(), &session); });
}

short KV7_Find(short handle, KV7_SESSIONINFO& session, KV7_KEYTYPE key, KV7_COMPTYPE comparison) {
  return onJob(handle, [&](Job& job) {
    KV7_ITERATORSTATE state;
    const Status status = findRecord(job, sessions(), &session, state, key, comparison, 0);
    // The state has not been filled in this case, so its index must not be used below.
    if (status == Status::badKeyType) {
      return status;
    }
    // Set even when nothing was found, because searchRecord puts the former index back then. The
    // next KV7_Read follows the index that was asked for last.
    setCurrentIndex(job, sessions(), state.index);
    if (status == Status::ok) {
      job.memory<LastSession>() = {session};
    }
    return status;
  });
}

short KV7_Read(short handle, KV7_SESSIONINFO& session, KV7_SEQUENCE sequence) {
  return onJob(handle, [&](Job& job) {
    const RecordClass& row = sessions();
    // Without a file there are no sessions, so the reading simply ends.
    if (Status status = job.open(row.file); status != Status::ok) {
      return status == Status::noFile ? Status::noMoreRecords : status;
    }
    auto& last = job.memory<LastSession>();
    const int index = currentIndex(job, row.id);
    // The name is the key on an index, and an empty one serves for reading by number. With no
    // session remembered, the reading starts where the file stands.
    if (last.number != 0) {  // points, which their session counts, have moved the file since
      IDX_FILE& file = job.file(row);
      (void)IDX_SetPosition(file, index, index == IDX_RECORDS ? "" : last.name, last.number);
      file.currentRecord = last.number;
    }
    StoredRecord record;
    const Status status = readOn(job, row, index, nullptr, nullptr, sequence, 0, record);
    // At the end or on a failure the remembered session stays, so a read in the other direction
    // starts from it.
    if (status == Status::ok) {
      record.giveTo(&session);
      last = {session};
    }
    return status;
  });
}
