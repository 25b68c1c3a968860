// The project control file, which makes a job known: directory + file name + ".XCF". Little-endian,
// without gaps:
//
//   0   u32       0x0A0B0C0D
//   4   4 x u8    the release that wrote it: format 4, 0, semantics 1, 0
//   8   u32       the mark of the X25 that belongs to the job's files, else 0
//   12  u8 1, u8 0
//   14  u16       L, the length of the body
//   16  the body  texts with their NUL, as long as they are:
//         name; u16 status flags, sub kind, kind
//         creator; client; street; map reference
//         u16 transformation set; f64 creation time
//         field party; comment
//         f32 time zone; i8 leap seconds; u8 averaging mode; u8 datum for averaging
//         f32 limits of averaging: position, height; f32 x 6 absolute differences
//         f64 intersection circle; u32 sorting, template id, reserved
//         name of the code list
//         3 rectangles: u8 datum, system, height kind; 2 x (f64 x 3, f32, u8)
//         tail at L - 80: f64 last modification; u32 x 5 headers of the spatial index; u8 x 50
//           states of the files
//         u16 0
//
// The name of the files is that of the control file. A whole control file is written beside its
// place and renamed over it; only the tail is written in place.
#pragma once

#include <surveyjob/records.h>

#include <string>
#include <vector>

#include "platform/file.h"
#include "storage_library/schema/status.h"

namespace surveyjob::storage {

std::vector<std::byte> controlFileBytes(const KV7_PROJECT& project);

/// Writes times, file states and headers of the spatial index, unless they are stored already. A
/// file that is no control file of this release is left alone (formatVersion).
Status writeControlFileTail(const std::string& path, const KV7_PROJECT& project);

// While a job has joint changes in its X25, both carry the same mark. Files that were copied back
// from a backup after a crash don't, and must not get what the others had changed.

/// False when there is no control file to tell the mark.
bool readCommitMark(const std::string& path, std::uint32_t& mark);
/// False when the mark is not on the disk.
bool writeCommitMark(const std::string& path, std::uint32_t mark);
/// Gives a new control file the mark of the one whose place it takes. False when that can't be read
/// just now, or is missing, as when the medium is away: without its mark the job would lose what
/// only its file of joint changes has.
bool keepCommitMark(const std::string& path, std::vector<std::byte>& bytes);

}  // namespace surveyjob::storage

/// controlFilePath, controlFileDenied, diskFull, cannotWriteFile, also when there is none to be
/// replaced; projectExists when there is one and it must not be. The mark of an X25 stays.
surveyjob::storage::Status KV7_WriteControlFile(
    const std::string& path, const KV7_PROJECT& project,
    surveyjob::platform::Existing existing = surveyjob::platform::Existing::replace);
/// formatVersion when it is missing or no control file. Number and file name stay empty. A
/// file of another release is read, too; the failure flags tell in what that differs.
surveyjob::storage::Status KV7_ReadControlFile(const std::string& path, KV7_PROJECT& project);
