// A code that was recorded for itself, at no point and no feature.
#pragma once

#include <surveyjob/handles.h>

namespace ODM {

class FreeCodeApplicationFilterC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

class DbFreeCodeC : public ObjectHandleC<FreeCodeFamily>, public FreeCodeTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbFreeCodeC() override;
  static DbFreeCodeC* CreateFreeCode(DbDatabaseC* database);
  static DbFreeCodeC* CreateFreeCode(DbDatabaseC* database, const DbFreeCodeC* prototype);

  double GetTimeStamp() const;
  void SetTimeStamp(double time);
  DbApplicationRefC GetCreatorApplication() const;
  /// ERR_Foreign_Reference for an application of another database.
  void SetCreatorApplication(const DbApplicationRefC& application);
  /// The code, or several, with their values. The set belongs to the free code.
  const DbCodeInstanceSetC* GetCodeInstanceSet() const;
};

class DbFreeCodeRefC : public ReferenceHandleC<FreeCodeFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbFreeCodeRefC() override;
};

class DbFreeCodeIteratorC : public IteratorHandleC<FreeCodeFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbFreeCodeIteratorC() override;
};

class DbFreeCodeSortCriterionC : public SortCriterionHandleC<FreeCodeFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbFreeCodeSortCriterionC() override;
};

class DbFreeCodeExtentC : public ExtentHandleC<FreeCodeFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbFreeCodeExtentC() override;
};

class DbFreeCodeFilterC : public FilterHandleC<FreeCodeFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbFreeCodeFilterC() override;
};

class DbFreeCodeFilterListC : public FilterListHandleC<FreeCodeFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbFreeCodeFilterListC() override;
};

struct FreeCodeApplicationFilterKind {
  using Base = DbFreeCodeFilterC;
  using Class = FreeCodeApplicationFilterC;
};

/// The free codes of one application. Only the library makes such filters, for its walks; programs
/// meet them in lists and can copy them.
class DbFreeCodeApplicationFilterC : public KindHandleC<FreeCodeApplicationFilterKind> {
public:
  using KindHandleC::KindHandleC;
  ~DbFreeCodeApplicationFilterC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
