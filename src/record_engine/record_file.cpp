/*
 * Turns the calls on an IDX_FILE into work on the OpenFile behind it. `with` finds that object,
 * answers notOpen when there is none, and runs the work under `guarded`, so that what the engine
 * throws becomes a Status. Values of the header go through `writing` or `reading` of the OpenFile.
 * A bracket enters the write or read state once and must leave it once, so it remembers whether it
 * got in. The page cache at the end is shared by the files of the process.
 */
#include "record_engine/record_file.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "record_engine/open_file.h"
#include "record_engine/page_cache.h"

using surveyjob::engine::guarded;
using surveyjob::engine::Header;
using surveyjob::engine::KeySource;
using surveyjob::engine::OpenFile;
using surveyjob::engine::PageCache;
using surveyjob::engine::Status;

namespace {

// Does something with an open file.
template <class Body>
Status with(IDX_FILE& face, Body body) {
  OpenFile* file = OpenFile::of(face);
  return file ? guarded([&] { return body(*file); }) : Status::notOpen;
}

// No page needs to change for this: at the end of the operation the header is compared with that
// in the file and written if it differs.
template <class Body>
Status changeHeader(IDX_FILE& face, Body body) {
  return with(face, [&](OpenFile& file) {
    return file.writing([&] {
      body(file.pages().header);
      return Status::ok;
    });
  });
}

// Within `reading`, since the header in memory may be behind what another process has written.
template <class Body>
Status readHeader(IDX_FILE& face, Body body) {
  return with(face, [&](OpenFile& file) {
    return file.reading([&] { return body(file.pages().header); });
  });
}

}  // namespace

// ---- IDX_FILE

IDX_FILE::IDX_FILE() = default;

// Runs for a file that was never opened too. A destructor cannot tell a failure; who needs to know
// of lost changes calls IDX_Close.
IDX_FILE::~IDX_FILE() {
  (void)IDX_Close(*this);
}

char IDX_FILE::mode() const {
  return open_ ? open_->mode() : '\0';
}

bool IDX_FILE::readOnly() const {
  return open_ && open_->readOnly();
}

void IDX_FILE::forbidChanges() {
  if (open_) {
    open_->forbidChanges();
  }
}

// ---- Files

Status IDX_Create(IDX_FILE& file, const std::string& path, char mode, int variant,
                  std::span<const IDX_KEYDEF> keys, std::span<const IDX_INDEXTREE> trees,
                  std::span<const std::uint8_t> customBlock) {
  return guarded(
      [&] { return OpenFile::create(file, path, mode, variant, keys, trees, customBlock); });
}

Status IDX_Open(IDX_FILE& file, const std::string& path, char mode, int access,
                std::span<const IDX_KEYDEF> keys) {
  return guarded([&] { return OpenFile::open(file, path, mode, access, keys); });
}

Status IDX_Close(IDX_FILE& file) {
  return OpenFile::close(file);
}

Status IDX_Flush(IDX_FILE& file) {
  return with(file, [](OpenFile& open) { return open.flush(); });
}

bool IDX_HasWaiting(const IDX_FILE& file) {
  OpenFile* open = OpenFile::of(file);
  return open && open->pages().hasWaiting();
}

// Drops all pages and takes the header from the file, so waiting header values go too. The change
// mark moves on, and what callers remembered with it no longer holds.
void IDX_DropWaiting(IDX_FILE& file) {
  if (OpenFile* open = OpenFile::of(file)) {
    open->pages().reload();
  }
}

bool IDX_IsKnown(const IDX_FILE& file) {
  const OpenFile* open = OpenFile::of(file);
  return !open || open->isKnown();
}

Status IDX_SetSecurityLevel(IDX_FILE& file, int level) {
  return with(file, [&](OpenFile& open) { return open.setSecurityLevel(level); });
}

Status IDX_SetIndexAttribute(IDX_FILE& file, int index, int tree) {
  return with(file, [&](OpenFile& open) { return open.setIndexTree(index, tree); });
}

Status IDX_CopyFile(IDX_FILE& source, IDX_FILE& destination) {
  return with(source, [&](OpenFile& from) {
    return with(destination, [&](OpenFile& to) { return from.copyTo(to, destination.path()); });
  });
}

// ---- Brackets

IDX_BRACKET::IDX_BRACKET(IDX_FILE& file)
    : file_(&file), status_(with(file, [](OpenFile& open) { return open.enterWrite(); })) {
  // Without a file, `keep` and the destructor leave alone a state that was not entered.
  if (status_ != Status::ok) {
    file_ = nullptr;
  }
}

IDX_BRACKET::~IDX_BRACKET() {
  takeBack();
}

// file_ is cleared before the end is tried, so a failure is not followed by a second leaving from
// the destructor. Called again, it answers the same status.
Status IDX_BRACKET::keep() {
  if (IDX_FILE* file = std::exchange(file_, nullptr); file != nullptr) {
    status_ = with(*file, [](OpenFile& open) { return open.leaveWrite(Status::ok); });
  }
  return status_;
}

bool IDX_BRACKET::canWait() const {
  return file_ && file().pages().canWait();
}

OpenFile& IDX_BRACKET::file() const {
  return *OpenFile::of(*file_);
}

// For a bracket that still has its file. By now the list is safe and nothing may fail, so there is
// no status to pass on; clearing file_ keeps the destructor from taking back.
void IDX_BRACKET::complete(bool hasList) noexcept {
  OpenFile::of(*std::exchange(file_, nullptr))->completeEnd(hasList);
  status_ = Status::ok;
}

// notFound stands for any failure here: leaving with something other than ok drops the changes.
// status_ stays as it was.
void IDX_BRACKET::takeBack() {
  if (IDX_FILE* file = std::exchange(file_, nullptr); file != nullptr) {
    (void)with(*file, [](OpenFile& open) { return open.leaveWrite(Status::notFound); });
  }
}

IDX_READBRACKET::IDX_READBRACKET(IDX_FILE& file)
    : file_(&file), status_(with(file, [](OpenFile& open) { return open.enterRead(); })) {}

IDX_READBRACKET::~IDX_READBRACKET() {
  // file_ stays set in this class, so the status tells whether there is something to leave.
  if (status_ == Status::ok) {
    (void)with(*file_, [](OpenFile& open) { return open.leaveRead(Status::ok); });
  }
}

// ---- Records

Status IDX_Insert(IDX_FILE& file, IDX_TEMPLATE fields, const void* record) {
  return with(file, [&](OpenFile& open) { return open.insert(fields, record); });
}

Status IDX_Read(IDX_FILE& file, IDX_TEMPLATE fields, void* record) {
  return with(file, [&](OpenFile& open) { return open.read(fields, record); });
}

Status IDX_ReadRecordHeader(IDX_FILE& file) {
  return with(file, [](OpenFile& open) { return open.readRecordHeader(); });
}

Status IDX_Rewrite(IDX_FILE& file, IDX_TEMPLATE fields, const void* record) {
  return with(file, [&](OpenFile& open) { return open.rewrite(fields, record); });
}

Status IDX_Delete(IDX_FILE& file, IDX_TEMPLATE fields) {
  return with(file, [&](OpenFile& open) { return open.erase(fields); });
}

Status IDX_LockRecord(IDX_FILE& file) {
  return with(file, [](OpenFile& open) { return open.lockRecord(); });
}

Status IDX_UnlockRecord(IDX_FILE& file) {
  return with(file, [](OpenFile& open) { return open.unlockRecord(); });
}

Status IDX_RecordLockState(IDX_FILE& file) {
  return with(file, [](OpenFile& open) { return open.recordLockState(); });
}

// ---- Searching

Status IDX_GetField(IDX_FILE& file, int keyNo, IDX_TEMPLATE fields, const void* record,
                    int position, IDX_KEY& key) {
  return with(file,
              [&](OpenFile& open) { return open.getField(keyNo, fields, record, position, key); });
}

Status IDX_Find(IDX_FILE& file, int index, const void* key, int keyType, IDX_COMPARE compare) {
  return with(file, [&](OpenFile& open) { return open.find(index, key, keyType, compare); });
}

Status IDX_Step(IDX_FILE& file, int index, IDX_MOVE move) {
  return with(file, [&](OpenFile& open) { return open.step(index, move); });
}

// The null leaves the record out of the comparison; IDX_StandsOnRecord leaves out the key in the
// same way.
bool IDX_StandsOnKey(IDX_FILE& file, int index, const void* key) {
  OpenFile* open = OpenFile::of(file);
  return open && open->standsOn(index, key, nullptr);
}

bool IDX_StandsOnRecord(IDX_FILE& file, int index, std::uint32_t record) {
  OpenFile* open = OpenFile::of(file);
  return open && open->standsOn(index, nullptr, &record);
}

Status IDX_SetPosition(IDX_FILE& file, int index, const void* key, std::uint32_t record) {
  return with(file, [&](OpenFile& open) { return open.setPosition(index, key, record); });
}

// Stamps begin at 1, so 0 cannot be the mark of an open file.
std::uint64_t IDX_GetChangeMark(IDX_FILE& file) {
  OpenFile* open = OpenFile::of(file);
  return open ? open->pages().stamp() : 0;
}

const IDX_KEY& IDX_CurrentKey(IDX_FILE& file, int index) {
  // Lives on after the call, so a reference to it can be given for a closed file or an index
  // outside 1 to indexCount.
  static const IDX_KEY none;
  OpenFile* open = OpenFile::of(file);
  return open && index >= 1 && index <= surveyjob::engine::indexCount ? open->currentKey(index)
                                                                      : none;
}

// ---- Values of the header

Status IDX_NextSerial(IDX_FILE& file, std::uint32_t& number) {
  return with(file, [&](OpenFile& open) {
    return open.writing([&] {
      // Set before the operation has ended: the number counts when the answer is ok. If a bracket
      // around it is taken back, the header goes back and the number may come again.
      number = open.takeSerial();
      return Status::ok;
    });
  });
}

Status IDX_GetNumbers(IDX_FILE& file, std::uint32_t& next, std::uint32_t& freed) {
  return readHeader(file, [&](const Header& header) {
    next = header[Header::nextSerial];
    freed = header[Header::freedCount];
    return Status::ok;
  });
}

Status IDX_SetNextSerial(IDX_FILE& file, std::uint32_t number) {
  return changeHeader(file, [&](Header& header) { header.set(Header::nextSerial, number); });
}

Status IDX_GetRecordCount(IDX_FILE& file, std::uint32_t& count) {
  return readHeader(file, [&](const Header& header) {
    count = header[Header::recordCount];
    return Status::ok;
  });
}

Status IDX_SetRecordCount(IDX_FILE& file, std::uint32_t count) {
  return changeHeader(file, [&](Header& header) { header.set(Header::recordCount, count); });
}

Status IDX_GetCustomHeader(IDX_FILE& file, void* buffer, std::size_t size, std::size_t& length) {
  return readHeader(file, [&](const Header& header) {
    length = header.customLength();
    // With 100 bytes of room for a block of 243, 100 are copied, `length` is 243 and the answer
    // bufferTooSmall. Size 0 asks for the length, and the buffer may be null then.
    if (const std::size_t copied = std::min(size, length); copied != 0) {
      std::memcpy(buffer, header.customBlock(), copied);
    }
    return size < length ? Status::bufferTooSmall : Status::ok;
  });
}

Status IDX_SetCustomHeader(IDX_FILE& file, const void* data, std::size_t length) {
  return with(file, [&](OpenFile& open) {
    if (open.readOnly()) {
      return Status::readOnly;
    }
    if (length > Header::customCapacity) {
      return Status::outOfRange;
    }
    return open.writing([&] {
      open.pages().header.setCustomBlock(data, length);
      return Status::ok;
    });
  });
}

Status IDX_GetFileLength(IDX_FILE& file, std::uint64_t& length) {
  return readHeader(file, [&](const Header& header) {
    // Pages are numbered from 0, so the offset of the page behind the last one is the length. It
    // counts pages that still wait in memory.
    length = surveyjob::engine::pageOffset(header[Header::pageCount]);
    return Status::ok;
  });
}

// ---- The page cache

std::uint32_t IDX_GetCacheSettings() {
  return PageCache::instance().size;
}

void IDX_SetCacheSettings(std::uint32_t count) {
  PageCache::instance().size = count;
}

void IDX_ResetCacheSettings() {
  PageCache::instance().size = PageCache::defaultSize();
  PageCache::instance().freeMemory();
}

Status IDX_SetCacheSize(std::uint32_t count) {
  // Emptied first; if that is refused, the old size stays.
  const Status status = IDX_FreeCache();
  if (status == Status::ok) {
    PageCache::instance().size = count;
  }
  return status;
}

Status IDX_FreeCache() {
  PageCache& cache = PageCache::instance();
  // Open files hold pointers to these pages, so their memory must stay.
  if (cache.inUse() != 0) {
    return Status::notFound;
  }
  cache.freeMemory();
  return Status::ok;
}
