// Where objects get their handles from. The handle classes belong to the interface, which stands
// above this layer: it fills the table below, and as long as a place is empty there is no handle.
#pragma once

#include <surveyjob/types.h>
#include <surveyjob/values.h>

#include <typeinfo>

namespace ODM {

/// What a handle is for. The number that goes with it chooses the handle class within the role.
enum class HandleRole {
  object,         // class id
  reference,      // class id; 0 for the untyped reference
  extent,         // class id
  iterator,       // class id
  sortCriterion,  // class id; 0 for the untyped criterion
  filterList,     // class id; 0 for the untyped list
  filter,         // kind of the filter
  childSet,       // class id of the children
  connection,     // from here on mostly 0
  database,
  databaseInfo,
  databaseEvent,
  transaction,
  variant,
  genericResult,
  genericResultAccessor,
  fileInfo,
  fileEnumerator,
  jobImport,
  allIterator,
  mixedLog,
  mixedLogIterator,
  averageManager,
  averagePointList,
  averagePoint,
  projectionParameter,      // kind of the projection
  transformationParameter,  // kind of the transformation
  transformationControlPoint,
  count  // no role
};

/// Makes a new handle that looks at the object, or gives null.
using HandleMaker = API::BaseC* (*)(std::uint32_t number, API::ImplObjectC* object);

void setHandleMaker(HandleRole role, HandleMaker maker);
API::BaseC* makeHandle(HandleRole role, std::uint32_t number, API::ImplObjectC* object);

/// The object's own handle, made on the first call: the body of every GetApiBase.
API::BaseC* apiHandle(const API::ImplObjectC& object, HandleRole role, std::uint32_t number = 0);

/// New handles of the classes that have one of the kind; null for all others.
API::BaseC* createApiRef(DomainClassIDEnumT classId, API::ImplObjectC* object);
/// By the type of the reference: d_RefC of one of the persistent classes.
API::BaseC* createApiRefForType(const std::type_info& type, API::ImplObjectC* object);
API::BaseC* createApiExtent(DomainClassIDEnumT classId, API::ImplObjectC* object);
API::BaseC* createApiIterator(DomainClassIDEnumT classId, API::ImplObjectC* object);
API::BaseC* createApiSortCriterion(DomainClassIDEnumT classId, API::ImplObjectC* object);
API::BaseC* createApiFilterList(DomainClassIDEnumT classId, API::ImplObjectC* object);

}  // namespace ODM
