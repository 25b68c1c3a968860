/*
 * Replays disk events on the names of a directory and works out what a power cut could leave. Name
 * changes go both into the present names and into a log; a power cut replays the log from its
 * start, at least up to the last directory flush. Events that touch contents go on to the image of
 * their file.
 */
#include "support/directory_image.h"

namespace surveyjob::test {

void DirectoryImage::apply(const DiskEvent& event) {
  using platform::FileCall;
  const auto found = now_.find(event.path);
  const Image image = found != now_.end() ? found->second : nullptr;
  switch (event.call) {
    case FileCall::create:
      change({"", event.path, std::make_shared<DiskImage>(event.path)});
      break;
    case FileCall::rename:
      change({event.path, event.target, image});
      break;
    case FileCall::link:
      change({"", event.target, image});
      break;
    case FileCall::remove:
      change({event.path, "", nullptr});
      break;
    case FileCall::flushDirectory:
      safe_ = changes_.size();
      break;
    default:
      if (image) {
        // Renames don't reach the image, and it ignores events of other paths.
        DiskEvent ofFile = event;
        ofFile.path = image->path();  // its first name
        image->apply(ofFile);
      }
  }
}

std::map<std::string, Bytes> DirectoryImage::afterPowerCut(Random& random) const {
  std::map<std::string, Image> names;
  // With 2 of 5 changes safe, 2 to 5 are kept.
  const std::size_t kept = safe_ + random() % (changes_.size() - safe_ + 1);
  for (std::size_t i = 0; i < kept; ++i) {
    changes_[i].applyTo(names);
  }
  std::map<Image, Bytes> contents;
  std::map<std::string, Bytes> files;
  for (const auto& [path, image] : names) {
    // Linked names share one image and must get the same outcome.
    if (contents.count(image) == 0) {
      contents[image] = image->afterPowerCut(random);
    }
    files[path] = contents[image];
  }
  return files;
}

void DirectoryImage::Change::applyTo(std::map<std::string, Image>& names) const {
  names.erase(removed);
  if (!added.empty()) {
    names[added] = image;
  }
}

void DirectoryImage::change(const Change& change) {
  change.applyTo(now_);
  changes_.push_back(change);
}

}  // namespace surveyjob::test
