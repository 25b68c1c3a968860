// Finding and stepping on the indexes of an open file.
#include <cstring>

#include "record_engine/open_file.h"

namespace surveyjob::engine {

// Copies key and value out of the page, so that the cursor can find its entry again after pages
// have changed. Page, place and stamp are only a shortcut for locate.
void OpenFile::set(Cursor& cursor, Spot spot) {
  const Entry entry = spot.entry();
  cursor.state = Cursor::on;
  cursor.key.length = static_cast<std::size_t>(
      rules_.length(entry.index(), entry.key(), static_cast<std::size_t>(entry.size())));
  // Most keys are short, and copying a constant length is faster. There is room behind a page.
  constexpr std::size_t mostly = 32;
  if (cursor.key.length <= mostly) {
    std::memcpy(cursor.key.bytes, entry.key(), mostly);
  } else {
    std::memcpy(cursor.key.bytes, entry.key(), cursor.key.length);
  }
  cursor.value = entry.value();
  cursor.stamp = pages_.stamp();
  cursor.page = spot.page->number;
  cursor.at = spot.at;
}

// Puts the cursor on a key and value that need not be in the tree. Page and place are left stale,
// so the stamp becomes 0 to make locate search; this counts on pages_.stamp() not being 0.
void OpenFile::set(Cursor& cursor, const IDX_KEY& key, std::uint32_t value) {
  cursor.state = Cursor::on;
  cursor.key.length = key.length;
  std::memcpy(cursor.key.bytes, key.bytes, key.length);
  cursor.value = value;
  cursor.stamp = 0;
}

Spot OpenFile::locate(int index) {
  Cursor& cursor = cursors_[index];
  // While the stamp is still the current one, the remembered page and place hold and no search is
  // needed.
  if (cursor.stamp == pages_.stamp()) {
    return {&pages_.at(cursor.page), cursor.at};
  }
  const Spot spot = tree_.find(index, cursor.key.bytes, cursor.value);
  // The cursor keeps its key and value even though the entry is gone, so step can still go on to a
  // neighbour.
  if (!spot) {
    return {};
  }
  cursor.stamp = pages_.stamp();
  cursor.page = spot.page->number;
  cursor.at = spot.at;
  return spot;
}

// From any piece of a value back to its first one.
Spot OpenFile::firstPiece(Spot spot, int index) {
  for (int pieces = 1; spot.isOf(index) && spot.entry().piece() != 0; ++pieces) {
    // Piece numbers have seven bits, so even piece 127 is only 127 steps from piece 0. A longer
    // walk means that the numbers do not lead down to 0.
    require(pieces < 128, Status::brokenPieces);
    spot = tree_.previous(spot);
  }
  return spot;
}

// Indexes can share a tree, so a neighbouring entry may belong to another index. That, like an
// empty spot, counts as the end of this one, and the cursor takes the state given in otherwise.
Status OpenFile::arrive(int index, Spot spot, Cursor::State otherwise) {
  Cursor& cursor = cursors_[index];
  if (!spot.isOf(index)) {
    cursor.state = otherwise;
    cursor.key.length = 0;
    face_.currentRecord = IDX_NONE;
    return Status::notFound;
  }
  set(cursor, spot);
  face_.currentRecord = cursor.value;
  return Status::ok;
}

// The pages of a damaged file may lead in a circle, and their entries be out of order: then
// stepping has to end some time.
void OpenFile::checkProgress(int index, Spot spot, bool forwards) {
  // This has to run before arrive, because it compares the new spot with the key and place the
  // cursor still holds.
  Cursor& cursor = cursors_[index];
  auto& walk = cursor.walk;
  if (walk.isByKey && spot.isOf(index)) {  // who comes back by a key each time must get beyond it
    const Bound::Where edge = forwards ? Bound::behindValue : Bound::at;
    require(tree_.isBefore(spot.entry(), {index, edge, cursor.key.bytes, cursor.value}) !=
            forwards);
  }
  if (walk.forwards != forwards) {
    walk.forwards = forwards;
    walk.crossings = 0;
  }
  // A page may even be its own neighbour.
  const auto crossed = [&] {
    // Within one page a step must raise the place going forwards and lower it going backwards;
    // anything else counts as a crossing too.
    return spot.page->number != cursor.page ||
           (forwards ? spot.at <= cursor.at : spot.at >= cursor.at);
  };
  if (spot && cursor.stamp == pages_.stamp() && crossed()) {
    // The limit is looked up only when the count is a power of two: 64 & 63 is 0, 65 & 64 is not.
    // With mostPages() at 100 the limit is 164, and a circle ends at crossing 256.
    const std::uint64_t passed = ++walk.crossings;
    require((passed & (passed - 1)) != 0 || passed <= pages_.mostPages() + 64);
  }
}

Status OpenFile::step(int index, IDX_MOVE move) {
  if (index < 1 || index > indexCount || move < IDX_MOVE::next || move > IDX_MOVE::last) {
    return Status::outOfRange;
  }
  // The lock goes before the cursor moves, so a failed release leaves the cursor where it was.
  if (index == recordIndex && releaseLock() != Status::ok) {
    return Status::releaseFailed;
  }
  const Status status = reading([&] {
    Cursor& cursor = cursors_[index];
    if (move == IDX_MOVE::next &&
        (cursor.state == Cursor::unset || cursor.state == Cursor::beforeFirst)) {
      move = IDX_MOVE::first;
    } else if (move == IDX_MOVE::previous && cursor.state == Cursor::behindLast) {
      move = IDX_MOVE::last;
    }
    Spot spot;
    switch (move) {
      case IDX_MOVE::first:
        cursor.walk = {};
        return arrive(index, tree_.behind({index, Bound::beforeIndex}), Cursor::beforeFirst);
      case IDX_MOVE::last:
        cursor.walk = {};
        return arrive(index, firstPiece(tree_.before({index, Bound::behindIndex}), index),
                      Cursor::behindLast);
      case IDX_MOVE::next:
        if (cursor.state == Cursor::behindLast) {
          return arrive(index, {}, Cursor::behindLast);
        }
        spot = locate(index);
        if (!spot) {
          // The entry is no longer there; the first one behind its old place is the next.
          spot = tree_.behind({index, Bound::behindValue, cursor.key.bytes, cursor.value});
        } else {
          // Over the other pieces of the same value.
          for (int piece = -1; spot.isOf(index) && spot.entry().piece() > piece;) {
            // The last piece sets the mark to 0x7F, which no piece number exceeds. With pieces 0,
            // 1 and 2 the mark goes 0, 1, 0x7F, and the loop stops at piece 0 of the following
            // value.
            piece = spot.entry().last() ? 0x7F : spot.entry().piece();
            spot = tree_.next(spot);
          }
        }
        checkProgress(index, spot, true);
        return arrive(index, spot, Cursor::behindLast);
      default:
        // Nothing lies further back from unset or beforeFirst, so the state stays as it is.
        if (cursor.state != Cursor::on) {
          return arrive(index, {}, cursor.state);
        }
        spot = locate(index);
        // Going back reaches the last piece of the value before, hence the call of firstPiece.
        spot = spot ? tree_.previous(spot)
                    : tree_.before({index, Bound::at, cursor.key.bytes, cursor.value});
        spot = firstPiece(spot, index);
        checkProgress(index, spot, false);
        return arrive(index, spot, Cursor::beforeFirst);
    }
  });
  // A formless answer still comes with a valid position, so the current record is kept.
  if (status != Status::ok && status != Status::formless) {
    face_.currentRecord = IDX_NONE;
  }
  return status;
}

Status OpenFile::find(int index, const void* key, int keyType, IDX_COMPARE compare) {
  if (index < 1 || index > indexCount || compare < IDX_COMPARE::equal ||
      compare > IDX_COMPARE::lessOrEqual) {
    return Status::outOfRange;
  }
  const int type = rules_.type(index);
  if (keyType != type && keyType != 'N' && keyType != 'E' && !(keyType == 'S' && type == 0)) {
    return Status::keyTypeDiffers;
  }
  const auto* const wanted = static_cast<const std::uint8_t*>(key);
  Status status = rules_.length(index, wanted, maxKeyLength) < 0 ? Status::textTooLong : Status::ok;
  if (status == Status::ok && index == recordIndex && releaseLock() != Status::ok) {
    status = Status::releaseFailed;
  }
  if (status == Status::ok) {
    status = reading([&] {
      cursors_[index].walk = {};
      const auto place = [&](Bound::Where where) { return Bound{index, where, wanted}; };
      // With keys B and D and C wanted, greater arrives at D, less and lessOrEqual at B. The bound
      // behindKey passes all entries with an equal key, whatever their values.
      if (compare == IDX_COMPARE::greater) {
        return arrive(index, tree_.behind(place(Bound::behindKey)), Cursor::behindLast);
      }
      if (compare == IDX_COMPARE::less) {
        return arrive(index, firstPiece(tree_.before(place(Bound::beforeKey)), index),
                      Cursor::beforeFirst);
      }
      const Spot spot = tree_.behind(place(Bound::beforeKey));
      const bool same = spot.isOf(index) && rules_.compare(index, spot.entry().key(), wanted) == 0;
      if (!same && compare == IDX_COMPARE::lessOrEqual) {
        return arrive(index, firstPiece(tree_.before(place(Bound::beforeKey)), index),
                      Cursor::beforeFirst);
      }
      // If equal finds no match, the cursor still moves to the next larger key, but the answer is
      // notFound and the current record is cleared below.
      const Status arrived = arrive(index, spot, Cursor::behindLast);
      return same || compare != IDX_COMPARE::equal ? arrived : Status::notFound;
    });
  }
  if (status != Status::ok && status != Status::formless) {
    face_.currentRecord = IDX_NONE;
  }
  return status;
}

Status OpenFile::setPosition(int index, const void* key, std::uint32_t record) {
  if (index < 1 || index > indexCount) {
    return Status::outOfRange;
  }
  IDX_KEY wanted;
  Status status = rules_.copy(index, key, wanted);
  if (status == Status::ok && index == recordIndex && releaseLock(record) != Status::ok) {
    status = Status::releaseFailed;
  }
  if (status == Status::ok) {
    status = reading([&] {
      // A cursor already on this entry keeps its page and place, which saves locate a search.
      if (!standsOn(index, wanted.bytes, &record)) {
        set(cursors_[index], wanted, record);
      }
      // Marks the position as set by key, so that checkProgress demands that the next step gets
      // beyond it.
      cursors_[index].walk = {.isByKey = true};
      return locate(index) ? Status::ok : Status::notFound;
    });
  }
  face_.currentRecord = status == Status::ok ? record : IDX_NONE;
  return status;
}

// A null key or a null record leaves that part unchecked.
bool OpenFile::standsOn(int index, const void* key, const std::uint32_t* record) {
  if (index < 1 || index > indexCount) {
    return false;
  }
  const Cursor& cursor = cursors_[index];
  if (cursor.state != Cursor::on || (record && cursor.value != *record)) {
    return false;
  }
  if (const auto* const wanted = static_cast<const std::uint8_t*>(key);
      wanted && (rules_.length(index, wanted, maxKeyLength) < 0 ||
                 rules_.compare(index, cursor.key.bytes, wanted) != 0)) {
    return false;
  }
  // In a shared file the stamp proves something only inside a read bracket; outside one, reading
  // has to refresh the pages before locate compares stamps.
  if (cursor.stamp == pages_.stamp() && (!shared() || readDepth_ != 0)) {
    return true;  // nothing can have changed since
  }
  return reading([&] { return locate(index) ? Status::ok : Status::notFound; }) == Status::ok;
}

}  // namespace surveyjob::engine
