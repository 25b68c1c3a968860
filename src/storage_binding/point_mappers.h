// Points are written in another way than other objects: an abstract point shares the record of its
// first technical point.
#pragma once

#include "storage_binding/mapper.h"

namespace ODM {

class KV7AbstractPointMapperC : public KV7ClassMapperC {
public:
  using KV7ClassMapperC::KV7ClassMapperC;

  /// Into a record of its own, unless a new position has brought it along.
  void insertObject(d_ObjectC* object) override;
  void updateObject(d_ObjectC* object) override;
  ExtentImplI* createExtentImpl() override { return nullptr; }

protected:
  RecordPtr readRecord(const d_ObjectC::ObjectIdC& id) const override;
  std::string describeSearch(std::uint32_t number) const override;
};

class KV7TechPointMapperC : public KV7ClassMapperC {
public:
  using KV7ClassMapperC::KV7ClassMapperC;

  /// Together with its abstract point, if that is new.
  void insertObject(d_ObjectC* object) override;
  void updateObject(d_ObjectC* object) override;
  /// The abstract point stays.
  void deleteObject(const d_ObjectC::ObjectIdC& id) override;

protected:
  /// Positions exchange their classes, or their points.
  void makeWay(std::uint32_t number) const override;
  RecordPtr readRecord(const d_ObjectC::ObjectIdC& id) const override;
};

}  // namespace ODM
