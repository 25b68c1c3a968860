// Codes that belong to a moment, not to a point or a line, as records.
#include "object_layer/survey/free_code.h"

#include "object_layer/survey/application.h"
#include "storage_binding/conversions.h"
#include "storage_binding/selection.h"

namespace ODM {

namespace {

struct FreeCodes {
  using Object = FreeCodeC;
  using Structure = KV7_FREECODE;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::FreeCode;
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::FreeCodeNumber), orderBy<&Structure::Time>(KV7_KEYTYPE::FreeCodeTime),
      orderBy<&Structure::AplNum, &Structure::Time>(KV7_KEYTYPE::FreeCodeApplicationTime)};
  static constexpr DumpT dump = {">>>>>> STORED FREE CODES >>>>>\n\n", " FCNum | AplNum  | Time \n",
                                 74};

  static void write(const Object& code, Structure& record) {
    record.AplNum = numberOf(code.getCreatorApplication());
    record.Time = code.getTimeStamp();
  }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(id, record.Time, referenceTo<ApplicationC>(id, record.AplNum));
  }

  static void selectApplication(const FreeCodeApplicationFilterC& filter, SelectionC& selection) {
    selection.parent<&Structure::AplNum>(numberOf(filter.getApplication()));
  }
  static bool select(const AnyFilterC& filter, SelectionC& selection) {
    return selectWith(filter, selection, selectApplication);
  }

  static std::string describe(const Structure& record) {
    return format("  %3u  |  %2u   | %4.4f  \n", record.FCNum, record.AplNum, record.Time);
  }
};

}  // namespace

extern constinit const StoredClassT storedFreeCode = storedClass<FreeCodes>();

}  // namespace ODM
