#include "object_layer/catalogue/job_attachment.h"

namespace ODM {

JobAttachmentC::JobAttachmentC(const ObjectIdC& id, KindT kind, const wchar_t* identifier,
                               const char* filePath, std::unique_ptr<GenericResultC> genericResult)
    : kind_(kind),
      identifier_(checkedText<MAX_IDENTIFIER_SIZE>(identifier)),
      filePath_(cutText(filePath, MAX_FILE_PATH_SIZE)),
      genericResult_(*this, std::move(genericResult)) {
  becomeStored(id);
}

void JobAttachmentC::setGenericResult(GenericResultC* result) {
  if (result != genericResult_.peek()) {
    genericResult_.set(result);
  }
}

void JobAttachmentC::listParts(PartsC& parts) {
  parts.add(genericResult_);
}

}  // namespace ODM
