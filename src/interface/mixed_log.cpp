/*
 * Lets a caller walk technical points, free codes and features in one sequence. DbMixedLogC is
 * made for a database and fills an iterator that the caller owns, either for the whole log or for
 * one application. The iterator then reports the type of its current item and hands out a
 * reference of the matching class. Both handles copy by copying the implementation object.
 */
#include <surveyjob/application.h>
#include <surveyjob/feature.h>
#include <surveyjob/free_code.h>
#include <surveyjob/mixed_log.h>
#include <surveyjob/technical_point.h>

#include "interface/templates.h"
#include "object_layer/survey/mixed_log.h"

namespace ODM {

// The base gets noObject so that hold can supply the MixedLogIteratorC; the base alone would not
// know which class is needed.
DbMixedLogIteratorC::DbMixedLogIteratorC() : DbIterator_Ref_BaseC(noObject) {
  hold<MixedLogIteratorC>(*this);
}
// Neither base is copied from the other handle. The copy gets its own MixedLogIteratorC built from
// the other's.
DbMixedLogIteratorC::DbMixedLogIteratorC(const DbMixedLogIteratorC& other)
    : DbIterator_Ref_BaseC(noObject), MixedLogIteratorTypes() {
  hold<MixedLogIteratorC>(*this, valueOf(other));
}
DbMixedLogIteratorC& DbMixedLogIteratorC::operator=(const DbMixedLogIteratorC& other) {
  *GetImpl() = valueOf(other);
  return *this;
}
DbMixedLogIteratorC::~DbMixedLogIteratorC() = default;
DbApplicationRefC DbMixedLogIteratorC::GetCreatorApplication() const {
  return copyIn<DbApplicationRefC>(GetImpl()->getCreatorApplication());
}
bool DbMixedLogIteratorC::GetReturnFreeCodesLast() const {
  return GetImpl()->getReturnFreeCodesLast();
}
bool DbMixedLogIteratorC::GetIncludeLogDeletedPoints() const {
  return GetImpl()->getIncludeLogDeletedPoints();
}
SortorderEnumT DbMixedLogIteratorC::GetSortOrder() const { return GetImpl()->getSortOrder(); }
// The three getters below return different reference types, so a caller needs this value to choose
// between them.
auto DbMixedLogIteratorC::GetTypeOfCurrentItem() const -> ItemTypeEnumT {
  return GetImpl()->getTypeOfCurrentItem();
}
DbTechnicalPointRefC DbMixedLogIteratorC::GetCurrentTechPoint() const {
  return copyIn<DbTechnicalPointRefC>(GetImpl()->getCurrentTechPoint());
}
DbFreeCodeRefC DbMixedLogIteratorC::GetCurrentFreeCode() const {
  return copyIn<DbFreeCodeRefC>(GetImpl()->getCurrentFreeCode());
}
DbFeatureRefC DbMixedLogIteratorC::GetCurrentFeature() const {
  return copyIn<DbFeatureRefC>(GetImpl()->getCurrentFeature());
}
// Gives the exact class instead of the general one of the base, which the getters above need to
// reach the mixed log's own methods.
MixedLogIteratorC* DbMixedLogIteratorC::GetImpl() const { return implOf<MixedLogIteratorC>(*this); }

DbMixedLogC::DbMixedLogC(const DbDatabaseC* database) {
  hold<MixedLogC>(*this, valueOrNull(database));
}
DbMixedLogC::DbMixedLogC(const DbMixedLogC& other) : API::BaseC() {
  hold<MixedLogC>(*this, valueOf(other));
}
DbMixedLogC& DbMixedLogC::operator=(const DbMixedLogC& other) {
  *GetImpl() = valueOf(other);
  return *this;
}
DbMixedLogC::~DbMixedLogC() = default;
// Const because the log itself stays as it is; the result goes into the iterator. The tester is no
// handle and is passed on as the caller's pointer.
void DbMixedLogC::SetupIterator(DbMixedLogIteratorC& iterator, bool returnFreeCodesLast,
                                SortorderEnumT sortOrder, bool includeLogDeletedPoints,
                                DbAbortTesterI* tester) const {
  GetImpl()->setupIterator(valueOf(iterator), returnFreeCodesLast, sortOrder,
                           includeLogDeletedPoints, tester);
}
// Here the application comes first and the iterator second. The two bool arguments stand on either
// side of the sort order, and the compiler does not notice if they are exchanged.
void DbMixedLogC::SelectByApplication(const DbApplicationRefC& application,
                                      DbMixedLogIteratorC& iterator, bool returnFreeCodesLast,
                                      SortorderEnumT sortOrder, bool includeLogDeletedPoints,
                                      DbAbortTesterI* tester) const {
  GetImpl()->selectByApplication(valueOf(application), valueOf(iterator), returnFreeCodesLast,
                                 sortOrder, includeLogDeletedPoints, tester);
}
MixedLogC* DbMixedLogC::GetImpl() const { return implOf<MixedLogC>(*this); }

}  // namespace ODM
