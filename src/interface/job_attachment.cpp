/*
 * Exposes an attachment's kind, identifier, file path and generic result by forwarding to the
 * implementation. The identifier is wide text, while the path is narrow.
 */
#include <surveyjob/generic_result.h>
#include <surveyjob/job_attachment.h>

#include "interface/templates.h"
#include "object_layer/catalogue/job_attachment.h"

namespace ODM {

auto DbJobAttachmentC::GetKind() const -> KindT { return GetImpl()->getKind(); }
void DbJobAttachmentC::SetKind(KindT kind) { GetImpl()->setKind(kind); }
const wchar_t* DbJobAttachmentC::GetIdentifier() const { return GetImpl()->getIdentifier(); }
void DbJobAttachmentC::SetIdentifier(const wchar_t* identifier) {
  GetImpl()->setIdentifier(identifier);
}
const char* DbJobAttachmentC::GetFilePath() const { return GetImpl()->getFilePath(); }
void DbJobAttachmentC::SetFilePath(const char* path) { GetImpl()->setFilePath(path); }
DbGenericResultC* DbJobAttachmentC::GetGenericResult(const char* resultType) {
  return ownHandle<DbGenericResultC>(GetImpl()->getGenericResult(resultType));
}
// Const and without a result type, unlike GetGenericResult, which passes the wanted type on and
// may change the attachment.
const DbGenericResultC* DbJobAttachmentC::PeekGenericResult() const {
  return ownHandle<DbGenericResultC>(GetImpl()->peekGenericResult());
}
// Null is passed on to the attachment, whereas DbPointResultC ignores a null result.
void DbJobAttachmentC::SetGenericResult(DbGenericResultC* result) {
  GetImpl()->setGenericResult(valueOrNull(result));
}

SURVEYJOB_FAMILY(JobAttachment)

}  // namespace ODM
