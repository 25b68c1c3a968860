// What features can be selected by.
#pragma once

#include <vector>

#include "object_layer/catalogue/feature.h"

namespace ODM {

class FeatureStatusFilterC : public MaskFilterC<FeatureStatusFilterC, FeatureC, 1201> {
public:
  explicit FeatureStatusFilterC(std::uint32_t positiveMask = 0, std::uint32_t negativeMask = 0)
      : MaskFilterC(positiveMask, negativeMask) {}
};

/// A mask of geometry types.
class FeatureGeometryTypeFilterC
    : public KindOfFilterC<FeatureGeometryTypeFilterC, FeatureC, 1202> {
public:
  FeatureGeometryTypeFilterC(std::uint32_t type, bool exclusionMode)
      : type_(type), exclusionMode_(exclusionMode) {}

  std::uint32_t getGeometryType() const { return type_; }
  void setGeometryType(std::uint32_t type) { type_ = type; }
  /// All types but these.
  bool getExclusionMode() const { return exclusionMode_; }
  void setExclusionMode(bool flag) { exclusionMode_ = flag; }

private:
  std::uint32_t type_;
  bool exclusionMode_;
};

class FeatureTypeFilterC : public KindOfFilterC<FeatureTypeFilterC, FeatureC, 1203> {
public:
  FeatureTypeFilterC() = default;
  FeatureTypeFilterC(std::uint32_t type, bool exclusionMode)
      : types_{type}, exclusionMode_(exclusionMode) {}

  void appendFeatureType(std::uint32_t type) { types_.push_back(type); }
  void clearFeatureTypes() { types_.clear(); }
  std::uint32_t getCount() const { return static_cast<std::uint32_t>(types_.size()); }
  std::uint32_t getFeatureTypeAt(std::uint32_t index) const { return valueAt(types_, index); }
  /// All types but these.
  bool getExclusionMode() const { return exclusionMode_; }
  void setExclusionMode(bool flag) { exclusionMode_ = flag; }

private:
  std::vector<std::uint32_t> types_;
  bool exclusionMode_ = false;
};

class FeatureRectangleFilterC : public KindOfFilterC<FeatureRectangleFilterC, FeatureC, 1204>,
                                public FeatureRectangleFilterTypes {
public:
  FeatureRectangleFilterC() = default;
  explicit FeatureRectangleFilterC(const RectangleC& rectangle) : rectangle_(rectangle) {}
  bool allowsSpatialSort() const override { return true; }

  const RectangleC& getRectangle() const { return rectangle_; }
  void setRectangle(const RectangleC& rectangle) { rectangle_ = rectangle; }
  CheckResultT checkConsistency() const;

private:
  RectangleC rectangle_;
};

class FeatureCodeGroupFilterC : public KindOfFilterC<FeatureCodeGroupFilterC, FeatureC, 1205> {
public:
  FeatureCodeGroupFilterC() = default;
  explicit FeatureCodeGroupFilterC(const d_RefC<CodeGroupC>& group) : groups_{group} {}

  void appendCodeGroup(const d_RefC<CodeGroupC>& group) { groups_.push_back(group); }
  void clearCodeGroups() { groups_.clear(); }
  std::uint32_t getCount() const { return static_cast<std::uint32_t>(groups_.size()); }
  const d_RefC<CodeGroupC>& getCodeGroupAt(std::uint32_t index) const {
    return valueAt(groups_, index);
  }

private:
  std::vector<d_RefC<CodeGroupC>> groups_;
};

class FeatureCodeDescriptorFilterC
    : public KindOfFilterC<FeatureCodeDescriptorFilterC, FeatureC, 1206> {
public:
  FeatureCodeDescriptorFilterC() = default;
  explicit FeatureCodeDescriptorFilterC(const d_RefC<CodeDescriptorC>& descriptor)
      : descriptors_{descriptor} {}

  void appendCodeDescriptor(const d_RefC<CodeDescriptorC>& d) { descriptors_.push_back(d); }
  void clearCodeDescriptors() { descriptors_.clear(); }
  std::uint32_t getCount() const { return static_cast<std::uint32_t>(descriptors_.size()); }
  const d_RefC<CodeDescriptorC>& getCodeDescriptorAt(std::uint32_t index) const {
    return valueAt(descriptors_, index);
  }

private:
  std::vector<d_RefC<CodeDescriptorC>> descriptors_;
};

class FeatureDistanceSortFilterC
    : public KindOfFilterC<FeatureDistanceSortFilterC, FeatureC, 1207> {
public:
  /// ERR_Not_Implemented: features are not sorted by their distance yet.
  FeatureDistanceSortFilterC(const CoordinateReferenceSystemC& system,
                             const CoordinatePointC& referencePoint);
  bool allowsSpatialSort() const override { return true; }

  const CoordinateReferenceSystemC& getCRS() const { return system_; }

private:
  CoordinateReferenceSystemC system_;
  CoordinatePointC referencePoint_;
};

class FeatureApplicationFilterC : public CreatorFilterC<FeatureApplicationFilterC, FeatureC, 1208> {
public:
  using CreatorFilterC::CreatorFilterC;
};

}  // namespace ODM
