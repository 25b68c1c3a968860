// Which storages of this process have which database open, and how: the library opens each job
// once.
#pragma once

#include <surveyjob/types.h>

#include <map>
#include <string>
#include <vector>

#include "object_layer/core/registry.h"

namespace ODM {

class KV7StorageC;

/// KV7_Close, which is KV7_OK also when a program has closed the job already with storage.h.
short closeJob(short handle);

/// Its operations take its mutex, inside that of the storages.
class KV7StorageRegistryC {
public:
  enum class Decision { open, refuse, share };

  static KV7StorageRegistryC& instance();

  /// An exclusive one stands alone; all others share the library's handle.
  Decision decideOpen(const std::string& databaseKey, AccessStatusEnumT access) const;
  bool isOpen(const std::string& databaseKey) const {
    return strongestAccessMode(databaseKey) != AS_Not_Open;
  }
  AccessStatusEnumT strongestAccessMode(const std::string& databaseKey) const;
  short handleOf(const std::string& databaseKey) const;  // -1 when it is not open
  bool isOpenInAnotherStorage(const KV7StorageC& storage) const;
  /// How the object layer knows the storage's database: once for each storage that has it open.
  std::vector<DatabaseRegistryHandleC> sharedDatabases(const KV7StorageC& storage) const;

  /// Replaces the storage's former entry.
  void registerStorage(const KV7StorageC& storage, const std::string& databaseKey,
                       AccessStatusEnumT access, short handle);
  void setHandle(const KV7StorageC& storage, short handle);
  bool unregisterStorage(const KV7StorageC& storage);

  /// The storage goes, but its database could not be closed: the disk may be full.
  void leaveOpen(const KV7StorageC& storage);
  /// Closes such a database before it is opened again. The status of the library.
  short closeLeftOpen(const std::string& databaseKey);

private:
  struct Entry {
    std::string databaseKey;
    AccessStatusEnumT access;
    short handle;
  };
  std::map<const KV7StorageC*, Entry> entries_;
  std::map<std::string, short> leftOpen_;  // handles by key
};

}  // namespace ODM
