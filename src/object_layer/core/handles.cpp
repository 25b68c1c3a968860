#include "object_layer/core/handles.h"

#include <array>
#include <atomic>
#include <mutex>

#include "object_layer/core/object.h"

namespace ODM {

namespace {

std::array<std::atomic<HandleMaker>, static_cast<std::size_t>(HandleRole::count)> makers;

// Reaches what derived classes may do with their own handle.
struct Keeper : API::ImplObjectC {
  static API::BaseC* keep(const API::ImplObjectC& object, API::BaseC* handle) {
    return (object.*(&Keeper::keepApiBase))(handle);
  }
};

struct ClassRow {
  DomainClassIDEnumT id;
  std::int32_t sortCriteria;
  std::int32_t filterBase;
  const std::type_info* reference;
};

const ClassRow* findClass(DomainClassIDEnumT classId) {
#define SURVEYJOB_CLASS_ROW(ID, NAME, CRITERIA, FILTERS) \
  {ID, CRITERIA, FILTERS, &typeid(d_RefC<NAME##C>)},
  static const ClassRow rows[] = {SURVEYJOB_PERSISTENT_CLASSES(SURVEYJOB_CLASS_ROW)};
#undef SURVEYJOB_CLASS_ROW
  return classId >= 1 && classId <= numberOfClasses ? &rows[classId - 1] : nullptr;
}

API::BaseC* makeForExtent(HandleRole role, DomainClassIDEnumT classId, API::ImplObjectC* object) {
  const ClassRow* const row = findClass(classId);
  return row && row->sortCriteria > 0 ? makeHandle(role, classId, object) : nullptr;
}

}  // namespace

void setHandleMaker(HandleRole role, HandleMaker maker) {
  makers[static_cast<std::size_t>(role)] = maker;
}

API::BaseC* makeHandle(HandleRole role, std::uint32_t number, API::ImplObjectC* object) {
  const HandleMaker maker = makers[static_cast<std::size_t>(role)];
  return maker ? maker(number, object) : nullptr;
}

API::BaseC* apiHandle(const API::ImplObjectC& object, HandleRole role, std::uint32_t number) {
  // Tasks share databases and their connections; every other object belongs to one task.
  static std::mutex guard;
  std::unique_lock lock(guard, std::defer_lock);
  if (role == HandleRole::database || role == HandleRole::connection) {
    lock.lock();
  }
  if (API::BaseC* const handle = object.ImplObjectC::GetApiBase()) {
    return handle;
  }
  API::BaseC* const made = makeHandle(role, number, const_cast<API::ImplObjectC*>(&object));
  return made ? Keeper::keep(object, made) : nullptr;
}

API::BaseC* createApiRef(DomainClassIDEnumT classId, API::ImplObjectC* object) {
  return findClass(classId) ? makeHandle(HandleRole::reference, classId, object) : nullptr;
}

API::BaseC* createApiRefForType(const std::type_info& type, API::ImplObjectC* object) {
  for (DomainClassIDEnumT id = 1; id <= numberOfClasses; ++id) {
    if (*findClass(id)->reference == type) {
      return createApiRef(id, object);
    }
  }
  return nullptr;
}

API::BaseC* createApiExtent(DomainClassIDEnumT classId, API::ImplObjectC* object) {
  return makeForExtent(HandleRole::extent, classId, object);
}

API::BaseC* createApiIterator(DomainClassIDEnumT classId, API::ImplObjectC* object) {
  return makeForExtent(HandleRole::iterator, classId, object);
}

API::BaseC* createApiSortCriterion(DomainClassIDEnumT classId, API::ImplObjectC* object) {
  return makeForExtent(HandleRole::sortCriterion, classId, object);
}

API::BaseC* createApiFilterList(DomainClassIDEnumT classId, API::ImplObjectC* object) {
  const ClassRow* const row = findClass(classId);
  return row && row->filterBase >= 0 ? makeHandle(HandleRole::filterList, classId, object)
                                     : nullptr;
}

}  // namespace ODM
