// Attachments of a job as records. Their paths are bytes.
#include "object_layer/catalogue/job_attachment.h"

#include "storage_binding/conversions.h"
#include "storage_binding/stored_class.h"

namespace ODM {

namespace {

struct Attachments {
  using Object = JobAttachmentC;
  using Structure = KV7_ATTACHMENT;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::Attachment;
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::AttachmentNumber),
      orderBy<&Structure::Identifier>(KV7_KEYTYPE::AttachmentIdentifier)};
  static constexpr auto nameOf = &Object::getIdentifier;
  static constexpr DumpT dump = {
      ">>>>>> STORED JOB ATTACHMENTS >>>>>\n\n",
      " RecNum | Kind | Identifier       | BLOB-size | Attached file   \n", 74};

  static constexpr bool hasPlainReadErrors = true;

  static void write(const Object& attachment, Structure& record) {
    putText(record.Identifier, attachment.getIdentifier());
    putBytes(record.attachedFile, attachment.getFilePath());
    record.Kind = static_cast<std::uint8_t>(attachment.getKind());
  }

  static void writeParts(const Object& attachment, Structure& record) {
    putResult(record.blobSize, record.blob, attachment.peekGenericResult());
  }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(
        id, record.Kind, getText<Object::MAX_IDENTIFIER_SIZE>(record.Identifier).wcstr(),
        getBytes(record.attachedFile), getResult(id, record.blobSize, record.blob));
  }

  static std::string describe(const Structure& record) {
    return format(" %6u | %3u  | %16s |   %5u   | %s \n", record.RecNum, record.Kind,
                  record.Identifier, record.blobSize, record.attachedFile);
  }
};

}  // namespace

extern constinit const StoredClassT storedJobAttachment = storedClass<Attachments>();

}  // namespace ODM
