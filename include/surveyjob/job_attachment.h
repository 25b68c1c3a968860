// A file, or something else, that belongs to a job.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbGenericResultC;

class DbJobAttachmentC : public ObjectHandleC<JobAttachmentFamily>, public JobAttachmentTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbJobAttachmentC() override;
  static DbJobAttachmentC* CreateJobAttachment(DbDatabaseC* database);
  static DbJobAttachmentC* CreateJobAttachment(DbDatabaseC* database,
                                               const DbJobAttachmentC* prototype);

  KindT GetKind() const;
  void SetKind(KindT kind);
  const wchar_t* GetIdentifier() const;
  void SetIdentifier(const wchar_t* identifier);  // 16 characters
  const char* GetFilePath() const;
  void SetFilePath(const char* path);  // 240 bytes; kept as it is
  /// Get... makes a result of the type when there is none yet, Peek... gives null then.
  DbGenericResultC* GetGenericResult(const char* resultType);
  const DbGenericResultC* PeekGenericResult() const;
  void SetGenericResult(DbGenericResultC* result);  // null removes it
};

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
