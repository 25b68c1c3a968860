#include "object_layer/catalogue/job.h"

#include "object_layer/core/database.h"
#include "object_layer/core/raise.h"

namespace ODM {

JobC::JobC() {
  setObjectId(ObjectIdC());  // not even a class
}

JobC::JobC(const ObjectIdC& id, const HeaderT& header) : header_(header) {
  becomeStored(id);
}

void JobC::setName(const wchar_t* name) {
  if (!name || *name == L'\0') {
    raise(ERR_Invalid_Object_Name);
  }
  setText(header_.name, name);
}

std::uint32_t JobC::getSize() const {
  if (getObjectId().isNull()) {
    return 0;
  }
  d_DatabaseC* const database = getObjectId().getDatabase().getDatabase();
  if (!database) {
    raise(ERR_Database_Closed);
  }
  return database->getSize();
}

void JobC::enterDatabase(d_DatabaseC& database) {
  if (getObjectId().getClassId() != 0) {
    PersistentC::enterDatabase(database);
  }
}

}  // namespace ODM
