// The working list of the averaging: one entry for each technical point of a point id.
#pragma once

#include <surveyjob/values.h>

#include <list>
#include <memory>
#include <vector>

#include "object_layer/core/object.h"

namespace ODM {

class AveragePointListEntryC : public API::ImplObjectC {
public:
  /// Of both averaging statuses.
  static constexpr std::uint32_t excluded = 0x1, forced = 0x2;  // never, always averaged
  /// Of the result state.
  static constexpr std::uint32_t beyondHorizontalLimit = 0x2, beyondVerticalLimit = 0x4;
  /// Of the internal state; each keeps the entry out of a calculation. The point is refused by the
  /// constraints; it can't be converted into the target system, or to where distances are measured.
  static constexpr std::uint32_t outsideConstraints = 0x2, notConverted = 0x4, notComparable = 0x8;

  AveragePointListEntryC() = default;
  /// Null gives a default entry.
  explicit AveragePointListEntryC(const TechnicalPointC* point);
  API::BaseC* GetApiBase() const override;

  bool differsTempStatusFromOrigStatus() const { return tempStatus != pointStatus; }

  d_RefC<TechnicalPointC> technicalPoint;
  std::uint32_t pointStatus = 0;  // the point's averaging status
  std::uint32_t tempStatus = 0;   // what the caller makes of it
  PositionC pointPosition;
  PositionC homogenisedPosition;  // in the target system
  PositionC cachePosition;        // the last conversion
  double timeStamp = 0;
  double diffOrd[3] = {};  // the mean minus this entry, by ordinate
  double diffPos = 0;      // horizontal distance from the mean
  double diffHgt = 0;      // the mean height minus this one
  std::uint32_t resultState = 0;
  std::uint32_t internalState = 0;
  /// The cache position is in the local projection of a calculation, whatever its system says.
  bool isCacheLocal = false;

private:
  friend class SimpleAveragePointListC;

  /// Stays with its entry.
  struct ListedFlag {
    ListedFlag() = default;
    ListedFlag(const ListedFlag&) {}
    ListedFlag& operator=(const ListedFlag&) { return *this; }
    bool isSet = false;
  };
  ListedFlag isListed_;
};

/// A sequence of entries with one cursor, which stands on an entry or past the end. What returns an
/// entry gives null past the end.
class AveragePointListI : public API::ImplObjectC {
public:
  /// Appends the entry, which belongs to the list from now on. Null is ignored.
  virtual void addEntry(AveragePointListEntryC* entry) = 0;
  virtual AveragePointListEntryC* getFirstEntry() = 0;
  virtual AveragePointListEntryC* getCurrentEntry() = 0;
  virtual AveragePointListEntryC* getNextEntry() = 0;
  virtual AveragePointListEntryC* getPreviousEntry() = 0;  // stays on the first one
  virtual bool isAtBegin() = 0;
  /// Whether the cursor is on the last entry; from past the end it goes there first.
  virtual bool isAtEnd() = 0;
  /// Deletes the entry and returns the following one.
  virtual AveragePointListEntryC* removeCurrentEntry() = 0;
  virtual void removeAll() = 0;
  virtual std::uint32_t getSize() = 0;
};

/// All entries in their order; the cursor ends up past the end. ERR_Null_Pointer for null.
std::vector<AveragePointListEntryC*> entriesOf(AveragePointListI* list);
/// The same for a list that is needed: ERR_No_Input when it is empty.
std::vector<AveragePointListEntryC*> requiredEntries(AveragePointListI* list);

class SimpleAveragePointListC : public AveragePointListI {
public:
  SimpleAveragePointListC() = default;
  SimpleAveragePointListC(const SimpleAveragePointListC&) = delete;
  API::BaseC* GetApiBase() const override;

  /// An entry of a list stays there: a copy is appended.
  void addEntry(AveragePointListEntryC* entry) override;
  AveragePointListEntryC* getFirstEntry() override;
  AveragePointListEntryC* getCurrentEntry() override;
  AveragePointListEntryC* getNextEntry() override;
  AveragePointListEntryC* getPreviousEntry() override;
  bool isAtBegin() override { return cursor_ == entries_.begin(); }
  bool isAtEnd() override;
  AveragePointListEntryC* removeCurrentEntry() override;
  void removeAll() override;
  std::uint32_t getSize() override { return static_cast<std::uint32_t>(entries_.size()); }

private:
  using Entries = std::list<std::unique_ptr<AveragePointListEntryC>>;

  Entries entries_;
  Entries::iterator cursor_ = entries_.end();
};

}  // namespace ODM
