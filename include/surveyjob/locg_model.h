// The local-grid model of a coordinate system: a file of grid corrections.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

/// The files are only named here, and names and kinds are kept as they are given.
class DbLOCGModelC : public ObjectHandleC<LOCGModelFamily>, public LOCGModelTypes {
public:
  DbLOCGModelC() = default;
  DbLOCGModelC(const wchar_t* name, const char* fileName, const char* originalFileName,
               LOCGModelKindT modelKind, double lastModified);
  using ObjectHandleC::ObjectHandleC;
  ~DbLOCGModelC() override;
  static DbLOCGModelC* CreateLOCGModel(DbDatabaseC* database);
  static DbLOCGModelC* CreateLOCGModel(DbDatabaseC* database, const DbLOCGModelC* prototype);

  const wchar_t* GetName() const;
  void SetName(const wchar_t* name);  // 32 characters
  const char* GetFileName() const;
  void SetFileName(const char* name);  // 240 bytes; null is the empty name
  const char* GetOriginalFileName() const;
  void SetOriginalFileName(const char* name);  // the same
  LOCGModelKindT GetModelKind() const;
  void SetModelKind(LOCGModelKindT kind);
  double GetLastModified() const;
  void SetLastModified(double time);
};

class DbLOCGModelRefC : public ReferenceHandleC<LOCGModelFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbLOCGModelRefC() override;
};

class DbLOCGModelIteratorC : public IteratorHandleC<LOCGModelFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbLOCGModelIteratorC() override;
};

class DbLOCGModelSortCriterionC : public SortCriterionHandleC<LOCGModelFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbLOCGModelSortCriterionC() override;
};

class DbLOCGModelExtentC : public ExtentHandleC<LOCGModelFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbLOCGModelExtentC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
