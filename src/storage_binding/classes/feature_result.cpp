// Results of applications at features as records.
#include "object_layer/catalogue/feature_result.h"

#include "object_layer/catalogue/feature.h"
#include "object_layer/survey/application.h"
#include "storage_binding/classes/result_filters.h"

namespace ODM {

namespace {

struct FeatureResults {
  using Object = FeatureResultC;
  using Structure = KV7_FEATURE_RESULTS;
  using Filter = KV7_FEATURE_RESULT_FILTER;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::FeatureResult;
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::FeatureResultNumber),
      orderBy<&Structure::ApplNr, &Structure::Role, &Structure::Sequence>(
          KV7_KEYTYPE::FeatureResultRole),
      orderBy<&Structure::ApplNr, &Structure::Time>(KV7_KEYTYPE::ApplicationAndTime),
      orderBy<&Structure::FeatNr>(KV7_KEYTYPE::FeatureResultFeature)};
  static constexpr DumpT dump = {
      ">>>>>> STORED FEATURE_RESULTs >>>>>\n\n",
      "FeReNr | FeatNr | ApplNr  | Flag   |   Role     |   Sequence  | Time   \n", 74};

  static void write(const Object& result, Structure& record) {
    record.ApplNr = numberOf(result.getApplication());
    record.FeatNr = numberOf(result.getFeature());
    record.Sequence = result.getSequenceNumber();
    record.Flag = static_cast<std::uint16_t>(result.getFeatureResultFlag());
    record.Time = result.getTimeStamp();
    putBytes(record.Role, result.getRoleName());
  }

  static void writeParts(const Object& result, Structure& record) {
    putResult(record.blobSize, record.blob, result.peekGenericFeatureResData());
  }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(id, getBytes(record.Role), record.Sequence,
                                    getResult(id, record.blobSize, record.blob), record.Flag,
                                    referenceTo<FeatureC>(id, record.FeatNr),
                                    referenceTo<ApplicationC>(id, record.ApplNr), record.Time);
  }

  static bool select(const AnyFilterC& filter, SelectionC& selection) {
    return selectWith(filter, selection, selectRole<Filter, FeatureResRolenameFilterC>,
                      selectFlags<Filter, FeatureResStatusFilterC>,
                      selectNaming<&Structure::ApplNr, FeatureResParentFilterC>);
  }

  static std::string describe(const Structure& record) {
    return format("  %2u   |   %2u   |   %2u    |   %2u   | %10s |    %2u      |  %4.4f \n",
                  record.FeReNr, record.FeatNr, record.ApplNr, record.Flag, record.Role,
                  record.Sequence, record.Time);
  }
};

}  // namespace

extern constinit const StoredClassT storedFeatureResult = storedClass<FeatureResults>();

}  // namespace ODM
