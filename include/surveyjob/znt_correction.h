// The atmospheric and geometric corrections that apply to distances of a total station.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

// Declares the handle types of ZNTCorrectionFamily on the same pattern of handle templates. The
// corrections travel as one SDI::ZNTCorrectionDataC value, with a modification time beside them,
// and no reference to an instrument is declared here.
class DbZNTCorrectionC : public ObjectHandleC<ZNTCorrectionFamily>, public InstrumentTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  // Defined outside the class, which under the usual GCC ABI puts the vtable in the source file
  // that holds the definition. An inline body would have it emitted wherever it is needed.
  ~DbZNTCorrectionC() override;
  static DbZNTCorrectionC* CreateZNTCorrection(DbDatabaseC* database);
  static DbZNTCorrectionC* CreateZNTCorrection(DbDatabaseC* database,
                                               const DbZNTCorrectionC* prototype);

  SDI::ZNTCorrectionDataC GetZNTCorrectionData() const;
  void SetZNTCorrectionData(const SDI::ZNTCorrectionDataC& data);
  double GetModificationTime() const;
  // The caller supplies the time. SetZNTCorrectionData has no argument for it, so passing new data
  // and a new time takes two calls.
  void SetModificationTime(double time);
};

class DbZNTCorrectionRefC : public ReferenceHandleC<ZNTCorrectionFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbZNTCorrectionRefC() override;
};

class DbZNTCorrectionIteratorC : public IteratorHandleC<ZNTCorrectionFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbZNTCorrectionIteratorC() override;
};

class DbZNTCorrectionSortCriterionC : public SortCriterionHandleC<ZNTCorrectionFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbZNTCorrectionSortCriterionC() override;
};

class DbZNTCorrectionExtentC : public ExtentHandleC<ZNTCorrectionFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbZNTCorrectionExtentC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
