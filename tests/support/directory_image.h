// What a power cut leaves of a whole directory.
#pragma once

#include <cstddef>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "support/disk.h"

namespace surveyjob::test {

/// A directory and what of it is safe. The names of its files reach the disk in the order in which
/// they were changed, at the latest when the directory is flushed.
class DirectoryImage {
public:
  void apply(const DiskEvent& event);
  /// The files by their paths; another combination each time.
  std::map<std::string, Bytes> afterPowerCut(Random& random) const;

private:
  using Image = std::shared_ptr<DiskImage>;
  struct Change {
    std::string removed;
    std::string added;
    Image image;

    void applyTo(std::map<std::string, Image>& names) const;
  };
  void change(const Change& change);

  std::map<std::string, Image> now_;
  std::vector<Change> changes_;
  std::size_t safe_ = 0;
};

}  // namespace surveyjob::test
