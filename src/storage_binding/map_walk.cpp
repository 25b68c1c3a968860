#include "storage_binding/map_walk.h"

#include "storage_library/jobs/job.h"
#include "storage_library/records/spatial_searches.h"

namespace ODM {

namespace {

constexpr std::uint32_t scanAllowance = 100;
constexpr std::size_t numbersBetweenPauses = 1000;

// One that is gone, or does not pass the filter any more, is passed over.
short readNumber(const StoredClassT& stored, short handle, std::uint32_t number,
                 RecordPtr& record) {
  std::shared_ptr<RecordC> found;
  const short status = stored.find(handle, number, found);
  if (status == KV7_OK) {
    record = found;
  }
  return status;
}

}  // namespace

short MapWalkC::read(const StoredClassT& stored, short handle, KV7_SEQUENCE sequence,
                     RecordPtr& record) {
  if (const short status = begin(stored, handle); status != KV7_OK) {
    return status;
  }
  switch (sequence) {
    case KV7_SEQUENCE::First:
      return readForwards(stored, handle, 0, record);
    case KV7_SEQUENCE::Next:
      return readForwards(stored, handle, next_, record);
    case KV7_SEQUENCE::Previous:
      return readBackwards(stored, handle, next_ == behindAll || next_ == 0 ? next_ : next_ - 1,
                           record);
    case KV7_SEQUENCE::Last:
      return readBackwards(stored, handle, behindAll, record);
    default:
      return KV7_OK;
  }
}

short MapWalkC::begin(const StoredClassT& stored, short handle) {
  if (found_) {
    return KV7_OK;
  }
  const auto found = std::make_shared<FoundT>();
  RecordC any(stored.record);
  const short status = stored.record.find(handle, any.data(), found->search, KV7_KEYTYPE::Spatial,
                                          KV7_COMPTYPE::Equal, 0);
  if (status != KV7_OK && status != KV7_NOT_FOUND) {
    return status;
  }
  found->isComplete = status == KV7_NOT_FOUND;
  found_ = found;
  return found->isComplete ? short{KV7_OK}
                           : surveyjob::storage::onJob(handle, [&](surveyjob::storage::Job& job) {
                               surveyjob::storage::searchOf(job, found->search, 0)->keeper = found;
                               return surveyjob::storage::Status::ok;
                             });
}

short MapWalkC::findNext(const StoredClassT& stored, short handle, RecordPtr& record) {
  FoundT& found = *found_;
  if (found.isComplete) {
    return KV7_NO_MORE_RECORDS;
  }
  const auto next = std::make_shared<RecordC>(stored.record);
  const short status =
      stored.record.read(handle, next->data(), found.search, KV7_SEQUENCE::Next, scanAllowance);
  if (status == KV7_OK) {
    found.numbers.push_back(next->number());
  }
  if (status == KV7_OK || status == KV7_SCAN_ALLOWANCE_USED) {
    record = next;
  }
  found.isComplete = status == KV7_NO_MORE_RECORDS;
  return status;
}

short MapWalkC::readForwards(const StoredClassT& stored, short handle, std::size_t next,
                             RecordPtr& record) {
  const std::vector<std::uint32_t>& numbers = found_->numbers;
  for (; next < numbers.size(); ++next) {
    const short status = readNumber(stored, handle, numbers[next], record);
    if (status != KV7_NOT_FOUND) {
      next_ = status == KV7_OK ? next + 1 : next_;
      return status;
    }
  }
  const short status = findNext(stored, handle, record);
  if (status == KV7_NO_MORE_RECORDS) {
    record = nullptr;
  }
  next_ = numbers.size();
  return status;
}

short MapWalkC::readBackwards(const StoredClassT& stored, short handle, std::size_t before,
                              RecordPtr& record) {
  const std::vector<std::uint32_t>& numbers = found_->numbers;
  if (before == behindAll) {
    next_ = behindAll;
    while (!found_->isComplete) {
      const short status = findNext(stored, handle, record);
      if (status == KV7_OK && numbers.size() % numbersBetweenPauses == 0) {
        return KV7_SCAN_ALLOWANCE_USED;
      }
      if (status != KV7_OK && status != KV7_NO_MORE_RECORDS) {
        return status;
      }
    }
    before = numbers.size();
  }
  for (; before > 0; --before) {
    const short status = readNumber(stored, handle, numbers[before - 1], record);
    if (status != KV7_NOT_FOUND) {
      next_ = status == KV7_OK ? before : next_;
      return status;
    }
  }
  next_ = 0;
  record = nullptr;
  return KV7_NO_MORE_RECORDS;
}

}  // namespace ODM
