// The point as such: its id, its status and its codes. Its positions are technical points that
// refer to it: DbTechPointIdFilterC finds them.
#pragma once

#include <surveyjob/handles.h>

#include <cstdint>

namespace ODM {

class QualityClassFilterC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

/// It is stored with its first position, and stays, with its id taken, when the last one is deleted
/// or goes to another point: who wants the point gone deletes it, too. No query finds it then.
class DbAbstractPointC : public ObjectHandleC<AbstractPointFamily> {
public:
  explicit DbAbstractPointC(const wchar_t* pointId);
  using ObjectHandleC::ObjectHandleC;
  ~DbAbstractPointC() override;
  static DbAbstractPointC* CreateAbstractPoint(DbDatabaseC* database);
  static DbAbstractPointC* CreateAbstractPoint(DbDatabaseC* database,
                                               const DbAbstractPointC* prototype);

  const wchar_t* GetPointId() const;
  void SetPointId(const wchar_t* id);  // 16 characters
  std::uint16_t GetStatus() const;
  void ModifyStatus(std::uint16_t set, std::uint16_t clear);
  /// The codes at the point. The set belongs to it.
  const DbCodeInstanceSetC* GetCodeInstanceSet() const;

  /// No position is chosen as the main one: always a null reference.
  DbTechnicalPointRefC GetCurrentMainPoint(const QualityClassFilterC* filter) const;
  DbTechnicalPointRefC GetCurrentMainPoint(
      SDI::CoordinateReferenceSystemC::GeodeticDatumKindT datum,
      const QualityClassFilterC* filter) const;

  bool IsEqual(const DbAbstractPointC& other) const;
};

/// Good until the next commit or checkpoint. Who keeps a point for longer keeps one of its
/// positions: when a position moves to another point, the one that it leaves may get another
/// number, and an older reference finds it no more.
class DbAbstractPointRefC : public ReferenceHandleC<AbstractPointFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbAbstractPointRefC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
