#include "object_layer/core/registry.h"

#include <mutex>
#include <utility>

namespace ODM {

// Places are never destroyed: there may be handles until the very end of the process.
struct DatabaseRegistryHandleC::PlacesT {
  std::mutex guard;
  PlaceT* firstFree = nullptr;

  static PlacesT& all() {
    static PlacesT& places = *new PlacesT;
    return places;
  }
};

DatabaseRegistryHandleC::DatabaseRegistryHandleC(d_DatabaseC& database) {
  PlacesT& places = PlacesT::all();
  const std::lock_guard lock(places.guard);
  place_ =
      places.firstFree ? std::exchange(places.firstFree, places.firstFree->nextFree) : new PlaceT;
  place_->database = &database;
  user_ = place_->user;
}

void DatabaseRegistryHandleC::giveBack() noexcept {
  PlacesT& places = PlacesT::all();
  const std::lock_guard lock(places.guard);
  ++place_->user;  // first: nobody takes what follows for the former user's
  place_->database = nullptr;
  place_->isOpen = false;
  place_->nextFree = std::exchange(places.firstFree, place_);
  release();
}

void DatabaseRegistryHandleC::setOpen(std::string name) const noexcept {
  if (place_->openName != name) {
    place_->openName = std::move(name);
    ++place_->contents;
  }
  ++place_->openings;
  place_->isOpen = true;
}

void DatabaseRegistryHandleC::setClosed() const {
  place_->isOpen = false;
}

}  // namespace ODM
