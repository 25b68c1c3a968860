// Sessions are read from where their file stands, not from an iteration of the caller.
#include "storage_library/records/record_functions.h"

using namespace surveyjob::storage;

namespace {

const RecordClass& sessions() {
  return *recordClass(KV7_RECTYPE::Session);
}

}  // namespace

short KV7_Add(short handle, KV7_SESSIONINFO& session) {
  return onJob(handle, [&](Job& job) { return addRecord(job, sessions(), &session); });
}

short DBM_Update(short handle, KV7_SESSIONINFO& session) {
  return onJob(handle, [&](Job& job) { return updateRecord(job, sessions(), &session); });
}

short KV7_DelByKey(short handle, KV7_SESSIONINFO& session) {
  return onJob(handle, [&](Job& job) { return deleteRecord(job, sessions(), &session); });
}

short KV7_Find(short handle, KV7_SESSIONINFO& session, KV7_KEYTYPE key, KV7_COMPTYPE comparison) {
  return onJob(handle, [&](Job& job) {
    const RecordClass& row = sessions();
    KV7_ITERATORSTATE state;
    const Status status = findRecord(job, sessions(), &session, state, key, comparison, 0);
    if (status == Status::badKeyType) {
      return status;
    }
    setCurrentIndex(job, sessions(), state.index);
    if (status == Status::ok && state.index == IDX_RECORDS) {
      (void)IDX_SetPosition(job.file(row), IDX_RECORDS, "", state.recordNumber);
    }
    return status;
  });
}

short KV7_Read(short handle, KV7_SESSIONINFO& session, KV7_SEQUENCE sequence) {
  return onJob(handle, [&](Job& job) {
    const RecordClass& row = sessions();
    if (Status status = job.open(row.file); status != Status::ok) {
      return status == Status::noFile ? Status::noMoreRecords : status;
    }
    IDX_FILE& file = job.file(row);
    const int index = job.currentIndex(row.id);
    const IDX_KEY key = IDX_CurrentKey(file, index);
    const std::uint32_t number = file.currentRecord;
    StoredRecord record;
    const Status status = readOn(job, sessions(), nullptr, nullptr, sequence, 0, record);
    if (status == Status::ok) {
      record.giveTo(&session);
    } else if (key.length != 0) {  // back to where it stood
      (void)IDX_SetPosition(file, index, key.bytes, number);
    }
    return status;
  });
}
