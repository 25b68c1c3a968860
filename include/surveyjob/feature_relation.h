// A feature's place among the parts of another one; the relations in which a feature is parent or
// child.
#pragma once

#include <surveyjob/handles.h>

#include <cstdint>

namespace ODM {

class FeatureRelationParentFilterC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

class DbGenericResultC;

class DbFeatureRelationC : public ObjectHandleC<FeatureRelationFamily>,
                           public FeatureRelationTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbFeatureRelationC() override;
  static DbFeatureRelationC* CreateFeatureRelation(DbDatabaseC* database);
  static DbFeatureRelationC* CreateFeatureRelation(DbDatabaseC* database,
                                                   const DbFeatureRelationC* prototype);

  /// ERR_Foreign_Reference for a feature of another database. A parent has a child only once
  /// (ERR_Duplicate_Key from the commit).
  DbFeatureRefC GetParentFeature() const;
  void SetParentFeature(const DbFeatureRefC& feature);
  DbFeatureRefC GetChildFeature() const;
  void SetChildFeature(const DbFeatureRefC& feature);
  /// The children of a feature are sorted by it; numbers from 2^31 on come first.
  std::uint32_t GetChildSequenceNumber() const;
  void SetChildSequenceNumber(std::uint32_t number);
  std::uint32_t GetRolesOfChildFlag() const;
  void ModifyRolesOfChildFlag(std::uint32_t set, std::uint32_t clear);

  /// Get... makes a result of the type when there is none yet, Peek... gives null then.
  DbGenericResultC* GetGenericResult(const char* resultType);
  const DbGenericResultC* PeekGenericResult() const;
  void SetGenericResult(DbGenericResultC* result);  // null is ignored
};

class DbFeatureRelationRefC : public ReferenceHandleC<FeatureRelationFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbFeatureRelationRefC() override;
};

class DbFeatureRelationIteratorC : public IteratorHandleC<FeatureRelationFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbFeatureRelationIteratorC() override;
};

class DbFeatureRelationSortCriterionC : public SortCriterionHandleC<FeatureRelationFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbFeatureRelationSortCriterionC() override;
};

class DbFeatureRelationExtentC : public ExtentHandleC<FeatureRelationFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbFeatureRelationExtentC() override;
};

class DbFeatureRelationFilterC : public FilterHandleC<FeatureRelationFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbFeatureRelationFilterC() override;
};

class DbFeatureRelationFilterListC : public FilterListHandleC<FeatureRelationFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbFeatureRelationFilterListC() override;
};

struct FeatureRelationParentFilterKind {
  using Base = DbFeatureRelationFilterC;
  using Class = FeatureRelationParentFilterC;
};

/// The relations in which a feature is the parent, or those in which it is the child.
class DbFeatureRelationParentFilterC : public KindHandleC<FeatureRelationParentFilterKind> {
public:
  DbFeatureRelationParentFilterC(const DbFeatureRefC& feature, bool useParentRelation);
  using KindHandleC::KindHandleC;
  ~DbFeatureRelationParentFilterC() override;

  DbFeatureRefC GetParent() const;
  void SetParent(const DbFeatureRefC& feature);
  bool GetUseParentRelation() const;
  void SetUseParentRelation(bool useParentRelation);
};

class DbFeatureRelationSetC : public ChildSetHandleC<FeatureRelationFamily> {
public:
  using ChildSetHandleC::ChildSetHandleC;
  ~DbFeatureRelationSetC() override;

  /// True for the relations in which the set's feature is the parent.
  bool GetUseParentRelation() const;
};

}  // namespace ODM

#pragma GCC visibility pop
