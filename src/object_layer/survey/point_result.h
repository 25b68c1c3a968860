// What an application found out about a technical point, with the point's role in that application;
// the results of one application, and their filters.
#pragma once

#include <memory>
#include <string>

#include "object_layer/core/persistent.h"

namespace ODM {

// Ties a technical point to an application by a role name and a sequence number, and owns the
// generic data found out for it. The filters below select by role, by flags or by application.
class PointResultC : public PersistentC<PointResultC> {
public:
  // Counted in characters; the storage constructor, setRoleName() and the role filter share this
  // limit.
  static constexpr std::size_t MAX_ROLE_ID_SIZE = 16;

  PointResultC() = default;
  /// From storage.
  PointResultC(const ObjectIdC& id, const char* roleName, std::uint32_t sequenceNumber,
               std::unique_ptr<GenericResultC> data, std::uint32_t flag,
               const d_RefC<TechnicalPointC>& technicalPoint,
               const d_RefC<ApplicationC>& application, double timeStamp);
  // Default construction first ties data_ to this object; the assignment then fills it from the
  // other one. A memberwise copy would bypass that.
  PointResultC(const PointResultC& other) : PointResultC() { *this = other; }
  /// Marks a result that has generic data. A stored one drops references into other databases.
  PointResultC& operator=(const PointResultC& other);

  // Points into roleName_, so it holds only until the name changes or the result is destroyed.
  const char* getRoleName() const { return roleName_.c_str(); }
  void setRoleName(const char* name) { setText(roleName_, name, MAX_ROLE_ID_SIZE); }
  std::uint32_t getSequenceNumber() const { return sequenceNumber_; }
  void setSequenceNumber(std::uint32_t number) { set(sequenceNumber_, number); }
  const d_RefC<TechnicalPointC>& getTechnicalPoint() const { return technicalPoint_; }
  void setTechnicalPoint(const d_RefC<TechnicalPointC>& p) { setReference(technicalPoint_, p); }
  const d_RefC<ApplicationC>& getApplication() const { return application_; }
  void setApplication(const d_RefC<ApplicationC>& a) { setReference(application_, a); }
  std::uint32_t getPointResultFlag() const { return flag_; }
  // The parameter set hides the method of that name, so the change goes through modifyFlags().
  void modifyPointResultFlag(std::uint32_t set, std::uint32_t clear) {
    modifyFlags(flag_, set, clear);
  }
  double getTimeStamp() const { return timeStamp_; }
  void setTimeStamp(double timeStamp) { set(timeStamp_, timeStamp); }

  // Asks for the data by the name of its type; peekGenericPointResData() needs no type and works
  // on a const result.
  GenericResultC* getGenericPointResData(const char* resultType) { return data_.get(resultType); }
  GenericResultC* peekGenericPointResData() const { return data_.peek(); }
  void setGenericPointResData(GenericResultC* result) { data_.set(result); }

  void listParts(PartsC& parts) override;

private:
  std::string roleName_;
  std::uint32_t sequenceNumber_ = 0;
  d_RefC<TechnicalPointC> technicalPoint_;
  d_RefC<ApplicationC> application_;
  // Gets this object as its owner in the storage constructor too.
  OwnedResultC data_{*this};
  std::uint32_t flag_ = 0;
  double timeStamp_ = 0;
};

class PointResRolenameFilterC : public KindOfFilterC<PointResRolenameFilterC, PointResultC, 201> {
public:
  /// ERR_Text_Too_Long for more than 16 characters.
  explicit PointResRolenameFilterC(const char* name) { setRolename(name); }

  const char* getRolename() const { return name_.c_str(); }
  // The text is checked before it is assigned, so after an error the filter still has its former
  // name.
  void setRolename(const char* name) { name_ = checkedText(name, PointResultC::MAX_ROLE_ID_SIZE); }

private:
  std::string name_;
};

// Selects by the flags of a result, with one positive and one negative mask. Both are 0 by default
// and then name no flag.
class PointResStatusFilterC : public MaskFilterC<PointResStatusFilterC, PointResultC, 202> {
public:
  explicit PointResStatusFilterC(std::uint32_t positiveMask = 0, std::uint32_t negativeMask = 0)
      : MaskFilterC(positiveMask, negativeMask) {}
};

// Selects the results that belong to one application; PointResultSetC below finds its members with
// it.
class PointResParentFilterC
    : public ParentFilterC<PointResParentFilterC, PointResultC, 203, ApplicationC> {
public:
  using ParentFilterC::ParentFilterC;
};

/// The point results of an application, in the order of their roles.
class PointResultSetC
    : public ChildrenC<PointResultC, PointResParentFilterC, PointResultTypes::SC_APPLICATION_ROLE> {
public:
  using ChildrenC::ChildrenC;
};

}  // namespace ODM
