/*
 * Exchanges measurements with the database through function pointers of Interface, each of which
 * takes a Block. Every call fills a fresh block with what it needs, such as the link and the job
 * path, and only then looks up its pointer; a null pointer ends like a refusal. What the database
 * has already been told is corrected after a failure by a further report, which is left with
 * job.onFailure.
 */
#include "storage_library/points/measurement_link.h"

#include <cstring>
#include <memory>
#include <string>

#include "storage_library/schema/key_text.h"

namespace surveyjob::storage {

namespace {

using Interface = SDI::VyxMdbInterface;
using Block = Interface::SDI_ADDITIONAL_POINTDATA;

void setJobPath(Block& block, const Job& job) {
  const std::string path = job.directory + job.project.name;
  copyText(block.jobPath, path.c_str(), path.size());
  const std::size_t length = std::strlen(block.jobPath);
  // The path goes without a final dot: directory "jobs/" and name "A." give "jobs/A". An empty
  // path has no last character to look at.
  if (length != 0 && block.jobPath[length - 1] == '.') {
    block.jobPath[length - 1] = 0;
  }
}

Block blockFor(std::uint32_t number, const char* pointId) {
  Block block;
  block.recordNumber = number;
  copyText(block.pointId, pointId, KV7_firstLineLength(pointId));
  return block;
}

Status readMeasurement(const Job& job, const KV7_MDB_RECNUM& link, SDI::GPSMeasDataImplC* data) {
  Block block;
  copyText(block.linkText, link.link, sizeof link.link);
  block.linkNumber = link.number;
  setJobPath(block, job);
  const auto read = Interface::getVyxMdbInterface()->get_pfReadMdbPointRecord();
  return read && read(data, block) == 0 ? Status::ok : Status::noMoreRecords;
}

}  // namespace

Status reportLink(const Job& job, std::uint32_t number, const char* pointId, const KV7_COORD& coord,
                  bool isDeleted, const SDI::GPSMeasDataImplC* data) {
  Block block = blockFor(number, pointId);
  std::memcpy(block.linkText, coord.mdbLink, sizeof coord.mdbLink);
  block.linkNumber = coord.MdbRecNum;
  block.flags = isDeleted ? 1 : 0;
  setJobPath(block, job);
  const auto report = Interface::getVyxMdbInterface()->get_pfUpdateMdbPointRecord();
  return report && report(data, block) == 0 ? Status::ok : Status::invalidData;
}

void tellAgainOnFailure(Job& job, std::uint32_t number, const char* pointId,
                        const KV7_COORD& former, bool losesData) {
  if (!isLinked(former)) {
    return;
  }
  // The measurement is read now, while the former link still leads to it. If that fails, the later
  // report goes out with null data rather than not at all.
  std::shared_ptr<SDI::GPSMeasDataImplC> data;
  if (losesData) {
    KV7_MDB_RECNUM link{.number = former.MdbRecNum};
    std::memcpy(link.link, former.mdbLink, sizeof former.mdbLink);
    data = std::make_shared<SDI::GPSMeasDataImplC>();
    if (readMeasurement(job, link, data.get()) != Status::ok) {
      data = nullptr;
    }
  }
  // The caller's id may be gone when this runs, so text, coordinate and data are held as copies or
  // shared. The job is held by reference and must outlive the closure.
  job.onFailure([&job, number, former, data, id = std::string(pointId)] {
    (void)reportLink(job, number, id.c_str(), former, (former.status & 1) != 0, data.get());
  });
}

Status saveMeasurement(Job& job, std::uint32_t number, const char* pointId, KV7_COORD& coord,
                       const Measurement& measurement, bool isNewPoint) {
  Block block = blockFor(number, pointId);
  if (isNewPoint) {
    block.source = keepsLink(coord) ? 5 : 0;
  } else {
    block.flags = static_cast<std::uint8_t>(coord.status & 1);
    setJobPath(block, job);
  }
  const auto save = Interface::getVyxMdbInterface()->get_pfSaveMdbPointRecord();
  if (!save || save(measurement.position, measurement.data, block) != 0) {
    return Status::invalidData;
  }
  // The link is taken from the block after the save. It must stand in coord before the closure
  // copies that, or the report of a deletion would carry the old link.
  if (!keepsLink(coord)) {
    std::memcpy(coord.mdbLink, block.linkText, sizeof coord.mdbLink);
    coord.MdbRecNum = block.linkNumber;
    job.onFailure([&job, number, coord, id = std::string(pointId)] {
      (void)reportLink(job, number, id.c_str(), coord, true);
    });
  }
  return Status::ok;
}

}  // namespace surveyjob::storage

using namespace surveyjob::storage;

short KV7_ReadMDBRecord(short handle, const KV7_MDB_RECNUM& link, SDI::GPSMeasDataImplC* data) {
  return onJob(handle, [&](Job& job) { return readMeasurement(job, link, data); });
}
