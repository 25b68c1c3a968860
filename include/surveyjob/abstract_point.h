// The point as such: its id, its status and its codes. Its positions are technical points that
// refer to it.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbAbstractPointC : public ObjectHandleC<AbstractPointFamily> {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbAbstractPointC() override;
  static DbAbstractPointC* CreateAbstractPoint(DbDatabaseC* database);
  static DbAbstractPointC* CreateAbstractPoint(DbDatabaseC* database,
                                               const DbAbstractPointC* prototype);
};

class DbAbstractPointRefC : public ReferenceHandleC<AbstractPointFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbAbstractPointRefC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
