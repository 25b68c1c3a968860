// A record of the storage library, of any structure, with the memory of its parts.
//
//   RecordC record(stored.record);
//   record.setNumber(7);
//   short status = stored.record.find(handle, record.data(), state, key, KV7_COMPTYPE::Equal, 0);
#pragma once

#include <surveyjob/storage.h>

#include <cstdint>
#include <memory>
#include <new>

#include "storage_library/schema/record_class.h"

namespace ODM {

/// The functions that storage.h has for one structure, each with the structure behind a pointer.
struct RecordFunctionsT {
  KV7_RECTYPE type;
  short (*reserveNumber)(short handle, void* record);
  short (*add)(short handle, void* record);
  short (*update)(short handle, void* record);
  short (*remove)(short handle, void* record);
  short (*find)(short handle, void* record, KV7_ITERATORSTATE& state, KV7_KEYTYPE key,
                KV7_COMPTYPE comparison, std::uint32_t scanAllowance);
  short (*read)(short handle, void* record, KV7_ITERATORSTATE& state, KV7_SEQUENCE sequence,
                std::uint32_t scanAllowance);
  void (*construct)(void* place);
  void (*destroy)(void* record);
};

// Features are written with the number of a task, which nobody uses. What points need besides,
// their mapper knows.
template <class Structure>
short addRecord(short handle, Structure& record) {
  return KV7_Add(handle, record);
}
template <class Structure>
short updateRecord(short handle, Structure& record) {
  return KV7_Update(handle, record);
}
template <class Structure>
short removeRecord(short handle, Structure& record) {
  return KV7_DelByKey(handle, record);
}
inline short addRecord(short handle, KV7_FEATURE& feature) {
  return KV7_Add(handle, feature, 0);
}
inline short updateRecord(short handle, KV7_FEATURE& feature) {
  return KV7_Update(handle, feature, 0);
}
inline short removeRecord(short handle, KV7_FEATURE& feature) {
  return KV7_DelByKey(handle, feature, 0);
}
inline short addRecord(short handle, KV7_PNTCOORD& point) {
  return KV7_Add(handle, point, nullptr, nullptr);
}
inline short updateRecord(short, KV7_PNTCOORD&) {
  return KV7_NOT_OFFERED;
}

template <class Structure>
constexpr RecordFunctionsT recordFunctions(KV7_RECTYPE type) {
  static_assert(sizeof(Structure) <= sizeof(surveyjob::storage::RecordBuffer));
  return {.type = type,
          .reserveNumber = [](short handle, void* record) -> short {
            return KV7_GetPrimaryKey(handle, *static_cast<Structure*>(record));
          },
          .add = [](short handle, void* record) -> short {
            return addRecord(handle, *static_cast<Structure*>(record));
          },
          .update = [](short handle, void* record) -> short {
            return updateRecord(handle, *static_cast<Structure*>(record));
          },
          .remove = [](short handle, void* record) -> short {
            return removeRecord(handle, *static_cast<Structure*>(record));
          },
          .find = [](short handle, void* record, KV7_ITERATORSTATE& state, KV7_KEYTYPE key,
                     KV7_COMPTYPE comparison, std::uint32_t scanAllowance) -> short {
            return KV7_Find(handle, *static_cast<Structure*>(record), state, key, comparison,
                            scanAllowance);
          },
          .read = [](short handle, void* record, KV7_ITERATORSTATE& state, KV7_SEQUENCE sequence,
                     std::uint32_t scanAllowance) -> short {
            return KV7_Read(handle, *static_cast<Structure*>(record), state, sequence,
                            scanAllowance);
          },
          .construct = [](void* place) { new (place) Structure(); },
          .destroy = [](void* record) { static_cast<Structure*>(record)->~Structure(); }};
}

class RecordC {
public:
  /// An empty one.
  explicit RecordC(const RecordFunctionsT& functions);
  RecordC(const RecordC&) = delete;
  RecordC& operator=(const RecordC&) = delete;
  /// Frees the parts, whoever has allocated them; needs neither an open database nor a lock.
  ~RecordC();

  void* data() { return buffer_.bytes; }
  const void* data() const { return buffer_.bytes; }
  template <class Structure>
  Structure& as() {
    return *static_cast<Structure*>(data());
  }
  template <class Structure>
  const Structure& as() const {
    return *static_cast<const Structure*>(data());
  }

  std::uint32_t number() const { return class_.number(data()); }
  void setNumber(std::uint32_t number) { class_.setNumber(data(), number); }
  /// Everything but the parts: from such a record a read goes on.
  void takePlain(const RecordC& other);

private:
  const RecordFunctionsT& functions_;
  const surveyjob::storage::RecordClass& class_;
  surveyjob::storage::RecordBuffer buffer_{surveyjob::storage::RecordBuffer::Unfilled::yes};
};

/// Records that were read are never changed: iterators, the cache and whoever makes an object share
/// them.
using RecordPtr = std::shared_ptr<const RecordC>;

}  // namespace ODM
