// The way into job databases: a connection to a work directory, the databases found there, and the
// transactions in which their objects are read and changed.
//
//   DbConnectionC connection;
//   connection.SelectStorageType(nullptr);
//   connection.Connect("/DATA/");
//   DbDatabaseC database;
//   database.UseConnection(&connection);
//   database.Open("BRIDGE", AS_Read_Write);
//   DbTransactionC transaction;
//   transaction.Begin();
//   ...
//   transaction.Commit();
#pragma once

#include <surveyjob/errors.h>
#include <surveyjob/handles.h>
#include <surveyjob/types.h>

#include <concepts>
#include <cstdint>

namespace ODM {

class ConnectionC;
class d_DatabaseC;
class d_TransactionC;
class DatabaseInfoC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

/// What the library as a whole offers.
class OOMosdaC {
public:
  OOMosdaC() = delete;

  /// Makes the storage available to new connections; needed after a clean-up only.
  static void init();
  /// Lets go of the storages that connections can choose, and forgets which task has which
  /// transaction.
  static void cleanUp();
  static std::uint32_t getVersion();
};

/// What is known of a database that need not be open. Texts that are too long are cut.
class DbDatabaseInfoC : public API::BaseC {
public:
  DbDatabaseInfoC();
  explicit DbDatabaseInfoC(std::same_as<API::ImplObjectC> auto* info) : API::BaseC(info) {}
  /// Copies and assignments leave the RS-232 flags as they are.
  DbDatabaseInfoC(const DbDatabaseInfoC& other);
  DbDatabaseInfoC& operator=(const DbDatabaseInfoC& other);
  ~DbDatabaseInfoC() override;

  const char* GetDatabaseName() const;
  void SetDatabaseName(const char* name);  // 64 bytes
  const wchar_t* GetJobName() const;
  void SetJobName(const wchar_t* name);  // 32 characters
  const wchar_t* GetCreator() const;
  void SetCreator(const wchar_t* creator);  // 32 characters
  const wchar_t* GetDescription() const;
  void SetDescription(const wchar_t* description);  // 64 characters
  double GetCreationTime() const;
  void SetCreationTime(double time);
  JobTypes::KindT GetKind() const;
  void SetKind(JobTypes::KindT kind);
  JobTypes::SubKindT GetSubKind() const;
  void SetSubKind(JobTypes::SubKindT kind);
  /// How this process has the database open; 0 when it has not.
  AccessStatusEnumT GetMaxAccessStatus() const;
  void SetMaxAccessStatus(AccessStatusEnumT status);
  /// The database was written by a library whose format, or whose rules, this one does not know.
  bool GetVersionFailureFlag() const;
  void SetVersionFailureFlag(bool flag);
  bool GetSemanticFailureFlag() const;
  void SetSemanticFailureFlag(bool flag);
  /// Kinds and access status stay.
  void Clear();

  /// The caller's own mark, which a database takes over when it is opened with this information.
  void SetRS232Flag() { rs232_ = true; }
  bool IsRS232() const { return rs232_; }
  DatabaseInfoC* GetImpl() const;

private:
  bool rs232_ = false;
};

/// Serves one database at a time. Nearly every operation raises ERR_Not_Connected without a
/// connected storage.
class DbConnectionC : public API::BaseC {
public:
  static const char* const c_szKV7STORAGE_FACTORY_NAME;

  DbConnectionC();
  explicit DbConnectionC(std::same_as<API::ImplObjectC> auto* connection)
      : API::BaseC(connection) {}
  DbConnectionC(const DbConnectionC&) = default;  // empty
  DbConnectionC& operator=(const DbConnectionC&) = default;
  /// Closes the database that uses the connection.
  ~DbConnectionC() override;

  /// Null or empty for the one kind of storage that the library has. False for an unknown name.
  bool SelectStorageType(const char* factoryName);
  /// The address is the full path of a directory, which is made when it is missing.
  /// ERR_Storage_Not_Initialised without a kind of storage, ERR_Already_Connected when there is a
  /// connection.
  void Connect(const char* address);
  void Disconnect();
  bool IsConnected() const;
  const char* GetAddress() const;  // null when not connected
  void GetStorageVersion(std::uint32_t& version) const;

  /// Lists the databases of the directory. With `create`, an empty directory gets the database
  /// "Default". Where a text of a database can't be read, as another program may have written it,
  /// the error comes with the database's name, and the list goes on with the next call.
  bool GetFirstDatabaseInfo(DbDatabaseInfoC& info, bool create);
  bool GetNextDatabaseInfo(DbDatabaseInfoC& info);
  /// The directory is read once. This has it read again, with the flag at once: only then does the
  /// list follow what other programs have created and removed.
  void forceDatabaseInfoRefresh(bool flag);
  /// Writes a new name into the buffer, which has 65 bytes and may hold the beginning of the name.
  void ProduceUniqueDatabaseName(char* buffer);
  /// Names have up to 64 bytes, none of them a control character or one of / \ : * ? " < > |
  void CreateDatabase(const char* name);
  void CreateDatabase(const DbDatabaseInfoC& info);
  void RemoveDatabase(const char* name);
  void RemoveDatabase(const DbDatabaseInfoC& info);
  /// Replaces the code list of one closed database by that of another. Codes at points and features
  /// keep their numbers: where these belong to other codes in the new list, or to none yet, take
  /// DbJobC::ImportCodeDescriptors instead.
  void CopyCodelist(const char* targetName, const char* targetDirectory, const char* sourceName,
                    const char* sourceDirectory);
  /// Copies a closed database, or the shared coordinate systems, into another directory, without
  /// the room that deleted codes, or systems, have left. No database may be open on the connection.
  /// The information's kind must be 1: ERR_Invalid_Database_Name.
  void CompactDatabase(const DbDatabaseInfoC& info, const char* directory);
  void CompactGlobalTrafoSet(const char* directory);  // ERR_Cannot_Create_Database without any

  bool IsDatabaseOpen(const char* name) const;  // in this process
  std::uint32_t GetSize(const char* name) const;
  std::uint32_t GetSizeOfLocalCodelist(const char* name) const;
  /// Whether the closed database has at most one file.
  bool IsEmpty(const char* name) const;
  /// The name under which the shared database of coordinate systems is opened. It has no job, and
  /// need not be created.
  const char* GetGlobalTrafoSetName() const;
  bool IsAlreadyUsedByDatabase() const;

  /// Takes away the functions of SDI::VyxMdbInterface: no satellite measurement can be read then.
  void ActivateStdMDBConnection();
  void SetNumRectObjectsPerQuadTreeNode(std::uint32_t count);
  ConnectionC* GetImpl() const;
};

class DbDatabaseC : public API::BaseC {
public:
  DbDatabaseC();
  explicit DbDatabaseC(const char* name);
  explicit DbDatabaseC(std::same_as<API::ImplObjectC> auto* database) : API::BaseC(database) {}
  DbDatabaseC(const DbDatabaseC&) = delete;
  /// Closes this database; it becomes a second name for the other one, as long as that lives and
  /// opens nothing else.
  DbDatabaseC& operator=(const DbDatabaseC& other);
  /// Closes the database and tells its observers.
  ~DbDatabaseC() override;

  static void GetOOLayerVersion(std::uint32_t& version);

  /// Null is ignored; ERR_Connection_In_Use for a connection that serves a database already, also
  /// this one: after Close it needs no new one.
  void UseConnection(DbConnectionC* connection);
  const DbConnectionC* GetConnection() const;
  /// ERR_Not_Connected without a connected storage, ERR_Database_Open for a job that another
  /// process has open, ERR_No_Memory also when the user's programs have 100 jobs open. References
  /// into another job that was open before count as foreign ones.
  void Open(const char* name, AccessStatusEnumT access);
  void Open(const DbDatabaseInfoC& info, AccessStatusEnumT access);
  /// These raise ERR_Not_Connected when the database is not open. Close waits as Begin does.
  void Close();
  /// Closes the files, which open again when they are needed: so the database goes on after its
  /// medium was out for a moment. Then the first call may raise an error.
  void FlushOutWriteBuffersToFiles();
  DbJobRefC GetJobObject() const;  // null for the shared coordinate systems
  std::uint32_t GetSize() const;
  std::uint32_t GetSizeOfTransformationSet(const DbTransformationSetRefC& set) const;
  /// There is one parameter: "SecurityLevel", which is L"HIGH", L"MEDIUM" (after each opening) or
  /// L"LOW".
  void SetSpecificParameter(const char* name, const wchar_t* value);
  const wchar_t* GetSpecificParameter(const char* name) const;

  const char* GetDBName() const;              // null when it is not open
  AccessStatusEnumT GetAccessStatus() const;  // 0 when it is not open

  /// Observers stay the caller's, who deregisters them before they go. False for null, and for one
  /// that is registered already, or not.
  bool RegisterObserver(DatabaseObserverI* observer);
  bool DeregisterObserver(DatabaseObserverI* observer);
  std::uint32_t GetNumberOfObservers() const;
  bool RetrieveObserver(std::uint32_t index, DatabaseObserverI** observer) const;

  [[noreturn]] void set_object_name(const DbRefAnyC& reference,
                                    const char* name);  // ERR_Not_Implemented

  /// The caller's own mark.
  void SetRS232Flag() { rs232_ = true; }
  bool IsRS232() const { return rs232_; }
  d_DatabaseC* GetImpl() const;

private:
  bool rs232_ = false;
};

/// What an observer is told. The pointers are good during the notification only, also those of a
/// copy.
class DbDatabaseEventC : public API::BaseC, public DatabaseEventTypes {
public:
  DbDatabaseEventC();
  explicit DbDatabaseEventC(std::same_as<API::ImplObjectC> auto* event) : API::BaseC(event) {}
  /// Looks at the event that DatabaseObserverI::notify got.
  explicit DbDatabaseEventC(const DatabaseEventC* event);
  DbDatabaseEventC(const DbDatabaseEventC& other);
  DbDatabaseEventC& operator=(const DbDatabaseEventC& other);
  ~DbDatabaseEventC() override;

  EventKindT GetEventKind() const;
  std::uint32_t GetEventFlags() const;
  DomainClassIDEnumT GetClassId() const;
  std::uint32_t GetUniqueId() const;
  DbDatabaseC* GetDatabase() const;
  DbObjectC* GetObjectA() const;         // created or modified; null for a deleted one
  DbObjectC* GetOriginalObject() const;  // as it was before; null for a new one
  const TransactionInfoC* GetTransactionInfo() const;
  DatabaseEventC* GetImpl() const;
};

/// Belongs to the task that begins it, which has one at a time. ERR_Transaction_Active when one is
/// active already, ERR_No_Transaction when this one is not.
class DbTransactionC : public API::BaseC {
public:
  DbTransactionC();
  explicit DbTransactionC(std::same_as<API::ImplObjectC> auto* transaction)
      : API::BaseC(transaction) {}
  DbTransactionC(const DbTransactionC&) = default;  // empty
  DbTransactionC& operator=(const DbTransactionC&) = default;
  /// Aborts an active transaction.
  ~DbTransactionC() override;

  /// Waits for the transactions of all other tasks and processes, ERR_Lock_Timeout after 30 s. A
  /// dirty read-only one begins at once and must not change anything (ERR_Transaction_Read_Only
  /// from Commit). Each of its queries, and each look at what a reference names, waits in the same
  /// way instead; in between the others commit. Former values of changed objects are kept for
  /// observers that register later, and to tell which deleted object is still needed.
  void Begin(bool keepBeforeImages = true, bool AllowDirtyReadOnly = false);
  void Commit();
  /// Commits and goes on.
  void Checkpoint();
  void Abort();
  bool Is_active() const;
  bool GetAllowDirtyReadOnly() const;

  /// The calling task's last transaction, also when it has ended; null when there is none. Waits
  /// for the transaction of another task. It is another handle than the caller's own.
  static DbTransactionC* Current();
  d_TransactionC* GetImpl() const;
};

}  // namespace ODM

#pragma GCC visibility pop
