// Results of applications at points as records.
#include "object_layer/survey/point_result.h"

#include "object_layer/survey/application.h"
#include "object_layer/survey/technical_point.h"
#include "storage_binding/classes/result_filters.h"

namespace ODM {

namespace {

// write handles the plain fields and writeParts the generic result, while read puts both together
// again. The application and the technical point are stored as bare numbers and become references
// once more through referenceTo, which needs the id of the object being read.
struct PointResults {
  using Object = PointResultC;
  using Structure = KV7_PNT_RESULTS;
  using Filter = KV7_PNTRESFILTER;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::PointResult;
  // The order by role sorts by application, then role, then sequence number, so the results of one
  // role within one application lie side by side in sequence. In the last order, times ascend only
  // within one application.
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::PointResultNumber),
      orderBy<&Structure::TPNum>(KV7_KEYTYPE::PointResultPoint),
      orderBy<&Structure::ApNum, &Structure::Role, &Structure::SqN>(KV7_KEYTYPE::PointResultRole),
      orderBy<&Structure::ApNum, &Structure::Time>(KV7_KEYTYPE::ApplicationAndTime)};
  static constexpr DumpT dump = {">>>>>> STORED POINT-RESULTS >>>>>\n\n",
                                 " PRNum | ApNum | TPNum |   Role     | SqN |  Time     | PRFlg \n",
                                 74};

  static void write(const Object& result, Structure& record) {
    record.ApNum = numberOf(result.getApplication());
    record.TPNum = numberOf(result.getTechnicalPoint());
    record.SqN = result.getSequenceNumber();
    record.PRFlg = static_cast<std::uint16_t>(result.getPointResultFlag());
    record.Time = result.getTimeStamp();
    putBytes(record.Role, result.getRoleName());
  }

  // The result is stored as a size and a blob; read passes the same pair to getResult, so the two
  // must stay in step.
  static void writeParts(const Object& result, Structure& record) {
    putResult(record.blobSize, record.blob, result.peekGenericPointResData());
  }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(id, getBytes(record.Role), record.SqN,
                                    getResult(id, record.blobSize, record.blob), record.PRFlg,
                                    referenceTo<TechnicalPointC>(id, record.TPNum),
                                    referenceTo<ApplicationC>(id, record.ApNum), record.Time);
  }

  // Each handler names the filter type that it takes. The parent of a result is its application,
  // hence the comparison with ApNum.
  static bool select(const AnyFilterC& filter, SelectionC& selection) {
    return selectWith(filter, selection, selectRole<Filter, PointResRolenameFilterC>,
                      selectFlags<Filter, PointResStatusFilterC>,
                      selectNaming<&Structure::ApNum, PointResParentFilterC>);
  }

  // The two lowest flag bits are shown as letters: a PRFlg of 1 prints "C.", 2 prints ".R" and 3
  // prints "CR".
  static std::string describe(const Structure& record) {
    return format("  %2u   |  %2u   |  %2u   | %10s | %3u | %4.4f | %c%c  \n", record.PRNum,
                  record.ApNum, record.TPNum, record.Role, record.SqN, record.Time,
                  (record.PRFlg & 1) != 0 ? 'C' : '.', (record.PRFlg & 2) != 0 ? 'R' : '.');
  }
};

}  // namespace

extern constinit const StoredClassT storedPointResult = storedClass<PointResults>();

}  // namespace ODM
