// The filters on technical points. Only three of them test a point in memory; the others are the
// storage's, as is the meaning of their values.
#pragma once

#include <vector>

#include "object_layer/core/persistent.h"
#include "object_layer/survey/technical_point.h"

namespace ODM {

/// By the id of the abstract point, which may be a pattern.
class TechPointIdFilterC : public KindOfFilterC<TechPointIdFilterC, TechnicalPointC, 1> {
public:
  TechPointIdFilterC() = default;
  /// ERR_Text_Too_Long for more than 16 characters.
  TechPointIdFilterC(const wchar_t* comparison, bool useWildcards)
      : comparison_(checkedText<16>(comparison)), useWildcards_(useWildcards) {}

  const wchar_t* getComparisonString() const { return comparison_.wcstr(); }
  // The length is checked before the assignment, so a text that is refused leaves the old one in
  // place. The wildcard flag doesn't change with the text.
  void setComparisonString(const wchar_t* text) { comparison_ = checkedText<16>(text); }
  bool getUseWildcardsFlag() const { return useWildcards_; }
  void setUseWildcardsFlag(bool flag) { useWildcards_ = flag; }

private:
  // The two defaults belong together: the asterisk is a pattern only while the flag is true.
  // Turning the flag off without setting another text leaves a search for a literal asterisk.
  WStringC<16> comparison_{L"*"};
  bool useWildcards_ = true;
};

/// Without another one a query leaves out the points that were deleted from the log.
class TechPointStatusFilterC : public MaskFilterC<TechPointStatusFilterC, TechnicalPointC, 2> {
public:
  // Without arguments the masks are 0 and 0x1. A caller who also wants the points deleted from the
  // log passes 0 as the second mask, since any value given there replaces logDeleted instead of
  // adding to it.
  explicit TechPointStatusFilterC(std::uint32_t positiveMask = 0,
                                  std::uint32_t negativeMask = TechnicalPointC::logDeleted)
      : MaskFilterC(positiveMask, negativeMask) {}
};

/// A mask of classes: 0x01 class 50, 0x02 15, 0x04 20, 0x08 25, 0x10 30, 0x20 35, 0x40 40, 0x80 45.
class TechPointCoordinateClassFilterC
    : public KindOfFilterC<TechPointCoordinateClassFilterC, TechnicalPointC, 3> {
public:
  // The names stand for class 30 and class 35, so averages | toBeAveraged is 0x30 and covers both.
  // From 0x02 on, bit n stands for class 10 + 5n: bit 4, which is 0x10, gives 30. Class 50 doesn't
  // follow this and has the lowest bit.
  static constexpr std::uint32_t averages = 0x10, toBeAveraged = 0x20, all = 0xFF;

  // The default mask names no class; pass all to name the eight of them.
  explicit TechPointCoordinateClassFilterC(std::uint32_t classes = 0) : classes_(classes) {}

  std::uint32_t getCoordinateClass() const { return classes_; }
  void setCoordinateClass(std::uint32_t classes) { classes_ = classes; }

private:
  std::uint32_t classes_;
};

/// The main position of each point.
class TechPointMainPointFilterC
    : public KindOfFilterC<TechPointMainPointFilterC, TechnicalPointC, 4> {};

// Holds a first and a last id as text. The number at the end of the base's arguments differs for
// each filter class here; 1 to 13 are taken.
class TechPointIdRangeFilterC : public KindOfFilterC<TechPointIdRangeFilterC, TechnicalPointC, 5> {
public:
  /// Every id.
  TechPointIdRangeFilterC() = default;
  /// ERR_Text_Too_Long for more than 16 characters.
  TechPointIdRangeFilterC(const wchar_t* start, const wchar_t* end)
      : start_(checkedText<16>(start)), end_(checkedText<16>(end)) {}

  const wchar_t* getStartPointId() const { return start_.wcstr(); }
  // Each bound is replaced on its own, and nothing checks that the start comes before the end.
  void setStartPointId(const wchar_t* id) { start_ = checkedText<16>(id); }
  const wchar_t* getEndPointId() const { return end_.wcstr(); }
  void setEndPointId(const wchar_t* id) { end_ = checkedText<16>(id); }

private:
  // The defaults are single characters at the two ends of the 16-bit code range, leaving out only
  // the terminating zero. Compared by character code, ordinary ids lie between them, so setting
  // just one bound gives a range that is open on the other side.
  WStringC<16> start_{L'\x1'};
  WStringC<16> end_{L'\xFFFF'};
};

/// Tests in memory.
class TechPointCoordinateSystemFilterC
    : public KindOfFilterC<TechPointCoordinateSystemFilterC, TechnicalPointC, 6> {
public:
  TechPointCoordinateSystemFilterC() = default;
  TechPointCoordinateSystemFilterC(const CoordinateReferenceSystemC& system, bool ignoreHeightKind,
                                   bool ignoreDatumKind, bool ignoreSystemKind)
      : system_(system),
        ignoreHeightKind_(ignoreHeightKind),
        ignoreDatumKind_(ignoreDatumKind),
        ignoreSystemKind_(ignoreSystemKind) {}

  using KindOfFilterC::meets_condition;
  // The using-declaration above keeps the inherited overloads of this name callable; the override
  // alone would hide them.
  bool meets_condition(const TechnicalPointC* point) const override;

  const CoordinateReferenceSystemC& getCoordinateReferenceSystem() const { return system_; }
  void setCoordinateReferenceSystem(const CoordinateReferenceSystemC& system) { system_ = system; }
  bool getIgnoreHeightKindFlag() const { return ignoreHeightKind_; }
  void setIgnoreHeightKindFlag(bool flag) { ignoreHeightKind_ = flag; }
  bool getIgnoreDatumKindFlag() const { return ignoreDatumKind_; }
  void setIgnoreDatumKindFlag(bool flag) { ignoreDatumKind_ = flag; }
  bool getIgnoreSystemKindFlag() const { return ignoreSystemKind_; }
  void setIgnoreSystemKindFlag(bool flag) { ignoreSystemKind_ = flag; }

private:
  CoordinateReferenceSystemC system_;
  // True takes that kind out of the comparison. With only ignoreHeightKind_ set, points that
  // differ from system_ in height kind still pass, but datum and system kind must match; with all
  // three set, system_ has no influence and each point passes.
  bool ignoreHeightKind_ = false;
  bool ignoreDatumKind_ = false;
  bool ignoreSystemKind_ = false;
};

// Holds the two ends of a time span in the same double form as the time stamp of a point. The
// bounds are stored as given and aren't swapped when the start is the later one.
class TechPointTimeRangeFilterC
    : public KindOfFilterC<TechPointTimeRangeFilterC, TechnicalPointC, 7> {
public:
  /// Every time from 0 on.
  TechPointTimeRangeFilterC() = default;
  TechPointTimeRangeFilterC(double start, double end) : start_(start), end_(end) {}

  double getStartDateTime() const { return start_; }
  void setStartDateTime(double time) { start_ = time; }
  double getEndDateTime() const { return end_; }
  void setEndDateTime(double time) { end_ = time; }

private:
  double start_ = 0;
  // Close to the largest finite double, so the range has practically no upper end until one is
  // set.
  double end_ = 1.7e308;
};

// Adds nothing to its base but the point type and its number; the constructors are inherited as
// well.
class TechPointApplicationFilterC
    : public CreatorFilterC<TechPointApplicationFilterC, TechnicalPointC, 8> {
public:
  using CreatorFilterC::CreatorFilterC;
};

// Collects code groups in the order in which they are appended. Duplicates are kept and counted,
// so appending one group twice makes getCount() return 2.
class TechPointCodeGroupFilterC
    : public KindOfFilterC<TechPointCodeGroupFilterC, TechnicalPointC, 9> {
public:
  TechPointCodeGroupFilterC() = default;
  // Starts the list with this one group; later calls of appendCodeGroup add to it and don't
  // replace it.
  explicit TechPointCodeGroupFilterC(const d_RefC<CodeGroupC>& group) : groups_{group} {}

  void appendCodeGroup(const d_RefC<CodeGroupC>& group) { groups_.push_back(group); }
  std::uint32_t getCount() const { return static_cast<std::uint32_t>(groups_.size()); }
  // Indexes run from 0 to getCount() - 1. The result is a reference to an element of the vector,
  // so copy it before appending or clearing, either of which can invalidate it.
  const d_RefC<CodeGroupC>& getCodeGroupAt(std::uint32_t index) const {
    return valueAt(groups_, index);
  }
  void clearCodeGroups() { groups_.clear(); }

private:
  std::vector<d_RefC<CodeGroupC>> groups_;
};

// Works like the filter by code group, with a list of single code descriptors that keeps order and
// duplicates.
class TechPointCodeDescriptorFilterC
    : public KindOfFilterC<TechPointCodeDescriptorFilterC, TechnicalPointC, 10> {
public:
  TechPointCodeDescriptorFilterC() = default;
  explicit TechPointCodeDescriptorFilterC(const d_RefC<CodeDescriptorC>& descriptor)
      : descriptors_{descriptor} {}

  void appendCodeDescriptor(const d_RefC<CodeDescriptorC>& descriptor) {
    descriptors_.push_back(descriptor);
  }
  std::uint32_t getCount() const { return static_cast<std::uint32_t>(descriptors_.size()); }
  // The same limits hold as for getCodeGroupAt: a valid index is below getCount(), and the
  // reference doesn't outlast a change of the list.
  const d_RefC<CodeDescriptorC>& getCodeDescriptorAt(std::uint32_t index) const {
    return valueAt(descriptors_, index);
  }
  void clearCodeDescriptors() { descriptors_.clear(); }

private:
  std::vector<d_RefC<CodeDescriptorC>> descriptors_;
};

/// The points in one of the appended rectangles; without any, those in the main one. Edges belong
/// to a rectangle, points of class 50 are in none. Tests in memory.
class TechPointRectangleFilterC
    : public KindOfFilterC<TechPointRectangleFilterC, TechnicalPointC, 11>,
      public TechPointPlaceFilterTypes {
public:
  TechPointRectangleFilterC() = default;
  explicit TechPointRectangleFilterC(const RectangleC& rectangle) : main_(rectangle) {}

  using KindOfFilterC::meets_condition;
  bool meets_condition(const TechnicalPointC* point) const override;
  bool allowsSpatialSort() const override { return true; }

  const RectangleC& getRectangle() const { return main_; }
  // Has no effect on the test while appended rectangles exist; the new main rectangle counts once
  // clearRectangles has been called.
  void setRectangle(const RectangleC& rectangle) { main_ = rectangle; }
  ReturnCodeT appendRectangle(const RectangleC& rectangle);  // at most three
  std::uint32_t getNumOfRectangles() const { return count_; }
  // Reports a null output pointer before it looks at the index, and never returns the main
  // rectangle, which getRectangle gives.
  ReturnCodeT getRectangleAt(std::uint32_t index, RectangleC* rectangle) const;
  // Only the count is reset. The old values stay in appended_ until they are overwritten, and the
  // main rectangle decides again.
  void clearRectangles() { count_ = 0; }
  /// Of the rectangles that count.
  CheckResultT checkConsistency() const;

private:
  // Both the size of the array and the limit in appendRectangle, so the two can't drift apart.
  static constexpr std::uint32_t most = 3;

  RectangleC main_;
  RectangleC appended_[most];
  // Only the first count_ elements of appended_ are valid; it stays between 0 and most.
  std::uint32_t count_ = 0;
};

/// Orders the points by their distance from a place.
class TechPointDistanceSortFilterC
    : public KindOfFilterC<TechPointDistanceSortFilterC, TechnicalPointC, 12>,
      public TechPointPlaceFilterTypes {
public:
  // The reference point is given in the ordinates of the system, so change both together when
  // moving to another system.
  explicit TechPointDistanceSortFilterC(const CoordinateReferenceSystemC& system = {},
                                        const CoordinatePointC& referencePoint = {})
      : system_(system), referencePoint_(referencePoint) {}

  bool allowsSpatialSort() const override { return true; }

  const CoordinateReferenceSystemC& getCRS() const { return system_; }
  void setCRS(const CoordinateReferenceSystemC& system) { system_ = system; }
  const CoordinatePointC& getReferencePoint() const { return referencePoint_; }
  void setReferencePoint(const CoordinatePointC& point) { referencePoint_ = point; }
  // Looks at the system alone: it must be set and must not be one of heights only. The reference
  // point isn't examined.
  CheckResultT checkConsistency() const;

private:
  CoordinateReferenceSystemC system_;
  CoordinatePointC referencePoint_;
};

// Holds a list of instrument groups and one flag that decides whether the list names the groups to
// keep or those to leave out.
class TechPointInstrumentGroupFilterC
    : public KindOfFilterC<TechPointInstrumentGroupFilterC, TechnicalPointC, 13> {
public:
  using InstrumentGroupKindT = PositionC::InstrumentGroupKindT;

  TechPointInstrumentGroupFilterC() = default;
  // One group with exclusionMode true asks for the points of all other groups; groups appended
  // later fall under the same mode.
  TechPointInstrumentGroupFilterC(InstrumentGroupKindT group, bool exclusionMode)
      : groups_{group}, exclusionMode_(exclusionMode) {}

  void appendInstrumentGroup(InstrumentGroupKindT group) { groups_.push_back(group); }
  std::uint32_t getCount() const { return static_cast<std::uint32_t>(groups_.size()); }
  // Returns a copy, which stays valid when the list changes, unlike the references from the two
  // code filters.
  InstrumentGroupKindT getInstrumentGroupAt(std::uint32_t index) const {
    return valueAt(groups_, index);
  }
  // Leaves the exclusion mode as it is, so a filter that is filled again keeps excluding if it did
  // before.
  void clearInstrumentGroups() { groups_.clear(); }
  /// All groups but these.
  bool getExclusionMode() const { return exclusionMode_; }
  void setExclusionMode(bool flag) { exclusionMode_ = flag; }

private:
  std::vector<InstrumentGroupKindT> groups_;
  bool exclusionMode_ = false;
};

}  // namespace ODM
