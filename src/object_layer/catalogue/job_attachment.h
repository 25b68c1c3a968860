// A file, or something else, that belongs to a job.
#pragma once

#include <memory>
#include <string>

#include "object_layer/core/persistent.h"

namespace ODM {

class JobAttachmentC : public PersistentC<JobAttachmentC> {
public:
  using KindT = JobAttachmentTypes::KindT;
  static constexpr std::uint32_t MAX_IDENTIFIER_SIZE = 16;
  static constexpr std::size_t MAX_FILE_PATH_SIZE = 240;

  JobAttachmentC() = default;
  /// From storage.
  JobAttachmentC(const ObjectIdC& id, KindT kind, const wchar_t* identifier, const char* filePath,
                 std::unique_ptr<GenericResultC> genericResult);
  JobAttachmentC(const JobAttachmentC& other) : JobAttachmentC() { *this = other; }
  JobAttachmentC& operator=(const JobAttachmentC&) = default;

  KindT getKind() const { return kind_; }
  void setKind(KindT kind) { set(kind_, kind); }
  const wchar_t* getIdentifier() const { return identifier_.wcstr(); }
  void setIdentifier(const wchar_t* identifier) { setText(identifier_, identifier); }
  const char* getFilePath() const { return filePath_.c_str(); }
  void setFilePath(const char* path) { setText(filePath_, path, MAX_FILE_PATH_SIZE); }

  GenericResultC* getGenericResult(const char* resultType) {
    return genericResult_.get(resultType);
  }
  GenericResultC* peekGenericResult() const { return genericResult_.peek(); }
  /// The result that it has already changes and marks nothing.
  void setGenericResult(GenericResultC* result);

  void listParts(PartsC& parts) override;

private:
  KindT kind_ = 0;
  WStringC<MAX_IDENTIFIER_SIZE> identifier_;
  std::string filePath_;
  OwnedResultC genericResult_{*this};
};

}  // namespace ODM
