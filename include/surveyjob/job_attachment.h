// A file, or something else, that belongs to a job.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

// Declares the handles through which a job's attachments are created, referred to and walked. What
// they can do comes mainly from the handle templates, instantiated for one family; the object
// handle adds two ways to create an attachment, from a database alone or with a prototype.
class DbJobAttachmentC : public ObjectHandleC<JobAttachmentFamily>, public JobAttachmentTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbJobAttachmentC() override;
  static DbJobAttachmentC* CreateJobAttachment(DbDatabaseC* database);
  static DbJobAttachmentC* CreateJobAttachment(DbDatabaseC* database,
                                               const DbJobAttachmentC* prototype);
};

// Naming the base's assignment operators keeps them usable: the copy assignment that the compiler
// declares for this class would otherwise hide them.
class DbJobAttachmentRefC : public ReferenceHandleC<JobAttachmentFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbJobAttachmentRefC() override;
};

class DbJobAttachmentIteratorC : public IteratorHandleC<JobAttachmentFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbJobAttachmentIteratorC() override;
};

class DbJobAttachmentSortCriterionC : public SortCriterionHandleC<JobAttachmentFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbJobAttachmentSortCriterionC() override;
};

class DbJobAttachmentExtentC : public ExtentHandleC<JobAttachmentFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbJobAttachmentExtentC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
