#include <surveyjob/job_attachment.h>

#include "interface/templates.h"
#include "object_layer/catalogue/job_attachment.h"

namespace ODM {

DbJobAttachmentC* DbJobAttachmentC::CreateJobAttachment(DbDatabaseC* database) {
  return create(database);
}
DbJobAttachmentC* DbJobAttachmentC::CreateJobAttachment(DbDatabaseC* database,
                                                        const DbJobAttachmentC* prototype) {
  return create(database, prototype);
}

SURVEYJOB_FAMILY(JobAttachment)

}  // namespace ODM
