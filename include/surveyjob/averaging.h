// The mean of a point that was measured several times. The manager collects the positions of the
// point in a list, brings them into one coordinate system, and computes their weighted mean:
//
//   DbSimpleAveragePointListC list;
//   DbTechnicalPointC prototype;
//   DbAverageManagerC manager;
//   manager.SetDatabase(&database);
//   manager.SetAveragePointList(&list);
//   manager.SetAveragePointPrototype(&prototype);
//   manager.SetConverter(&converter);
//   const DbTechnicalPointRefC average = manager.MaintainAveragePoint(point);
//
// Who wants to look at the positions before, and to leave some out, takes the steps one by one:
// BuildAvrgPointList, AutoDetermineTargetCRS, HomogenizeAvrgPointList, CalculateAveragePosition,
// and TransferTempStatusToTechPoints.
#pragma once

#include <surveyjob/handles.h>

#include <concepts>
#include <cstdint>

namespace CVT {

class ConverterC;

}  // namespace CVT

namespace ODM {

class AverageManagerC;
class AveragePointListEntryC;
class AveragePointListI;
class SimpleAveragePointListC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

class DbTechPointCoordinateSystemFilterC;

/// One position of the point.
class DbAveragePointListEntryC : public API::BaseC {
public:
  DbAveragePointListEntryC();
  /// With what the technical point has; null gives an empty entry.
  explicit DbAveragePointListEntryC(const DbTechnicalPointC* point);
  explicit DbAveragePointListEntryC(std::same_as<API::ImplObjectC> auto* entry)
      : API::BaseC(entry) {}
  DbAveragePointListEntryC(const DbAveragePointListEntryC& other);
  /// Copies nothing: the entry keeps what it has.
  DbAveragePointListEntryC& operator=(const DbAveragePointListEntryC& other) = default;
  ~DbAveragePointListEntryC() override;

  DbTechnicalPointRefC GetTechPoint() const;
  void SetTechPoint(const DbTechnicalPointRefC& point);
  /// The averaging status that the point has, and the one that it is to get. Bit 0x1: never
  /// averaged; 0x2: always.
  std::uint16_t GetOrigAveragingStatus() const;
  void SetOrigAveragingStatus(std::uint16_t status);
  std::uint16_t GetTempAveragingStatus() const;
  void SetTempAveragingStatus(std::uint16_t status);
  bool DiffersTempStatusFromOrigStatus() const;

  /// As it was measured; in the target system; the last conversion.
  SDI::PositionC GetOrigPosistion() const;
  void SetOrigPosistion(const SDI::PositionC& position);
  SDI::PositionC GetHomoPosistion() const;
  void SetHomoPosistion(const SDI::PositionC& position);
  SDI::PositionC GetCachePosistion() const;
  double GetTimeStamp() const;
  void SetTimeStamp(double time) const;  // modified Julian date

  /// The mean minus this position: by ordinate, as horizontal distance, and in height.
  double GetDiffOrd1() const;
  void SetDiffOrd1(double difference) const;
  double GetDiffOrd2() const;
  void SetDiffOrd2(double difference) const;
  double GetDiffOrd3() const;
  void SetDiffOrd3(double difference) const;
  double GetDiffPos() const;
  void SetDiffPos(double difference) const;
  double GetDiffHgt() const;
  void SetDiffHgt(double difference) const;
  /// Bit 0x2: farther from the mean than the horizontal limit; 0x4: than the vertical one.
  std::uint32_t GetAveragingResultState() const;
  void SetAveragingResultState(std::uint32_t state);
  /// Why the entry takes no part. Bit 0x2: the constraints; 0x4: it can't be converted into the
  /// target system; 0x8: nor to where distances are measured.
  std::uint32_t GetAveragingInternalState() const;
  void SetAveragingInternalState(std::uint32_t state);
  AveragePointListEntryC* GetImpl() const;
};

/// A sequence of entries with one cursor, which stands on an entry or past the end. What returns an
/// entry gives null past the end.
///
/// The manager works on the library's own list, which GetImplVirtual names. A list of a program's
/// own has none: it keeps its entries in a DbSimpleAveragePointListC, and answers with that one's.
///
///   class OwnListC : public DbAveragePointListI {
///   public:
///     void AddEntry(DbAveragePointListEntryC* entry) override {  // the manager does not call it
///       entries_.AddEntry(entry);
///     }
///     DbAveragePointListEntryC* GetFirstEntry() override { return entries_.GetFirstEntry(); }
///     ...
///     AveragePointListI* GetImplVirtual() const override { return entries_.GetImplVirtual(); }
///
///   private:
///     DbSimpleAveragePointListC entries_;
///   };
class DbAveragePointListI : public API::BaseC {
public:
  DbAveragePointListI(const DbAveragePointListI& other) = default;
  DbAveragePointListI& operator=(const DbAveragePointListI& other) = default;
  ~DbAveragePointListI() override;

  /// Appends the entry, which belongs to the list from now on; the caller's handle goes on looking
  /// at it. What is in a list already is copied, null is ignored.
  virtual void AddEntry(DbAveragePointListEntryC* entry) = 0;
  virtual DbAveragePointListEntryC* GetFirstEntry() = 0;
  virtual DbAveragePointListEntryC* GetCurrentEntry() = 0;
  virtual DbAveragePointListEntryC* GetNextEntry() = 0;
  virtual DbAveragePointListEntryC* GetPreviousEntry() = 0;  // stays on the first one
  virtual bool IsAtBegin() = 0;
  /// Whether the cursor is on the last entry; from past the end it goes there first.
  virtual bool IsAtEnd() = 0;
  /// Deletes the entry and returns the following one.
  virtual DbAveragePointListEntryC* RemoveCurrentEntry() = 0;
  virtual void RemoveAll() = 0;
  virtual std::uint32_t GetSize() const = 0;
  virtual AveragePointListI* GetImplVirtual() const = 0;

protected:
  DbAveragePointListI() = default;
  explicit DbAveragePointListI(std::same_as<API::ImplObjectC> auto* list) : API::BaseC(list) {}
};

/// The library's list. It deletes its entries when it goes.
class DbSimpleAveragePointListC : public DbAveragePointListI {
public:
  DbSimpleAveragePointListC();
  explicit DbSimpleAveragePointListC(std::same_as<API::ImplObjectC> auto* list)
      : DbAveragePointListI(list) {}
  DbSimpleAveragePointListC(const DbSimpleAveragePointListC&) = delete;
  ~DbSimpleAveragePointListC() override;

  void AddEntry(DbAveragePointListEntryC* entry) override;
  DbAveragePointListEntryC* GetFirstEntry() override;
  DbAveragePointListEntryC* GetCurrentEntry() override;
  DbAveragePointListEntryC* GetNextEntry() override;
  DbAveragePointListEntryC* GetPreviousEntry() override;
  bool IsAtBegin() override;
  bool IsAtEnd() override;
  DbAveragePointListEntryC* RemoveCurrentEntry() override;
  void RemoveAll() override;
  std::uint32_t GetSize() const override;
  AveragePointListI* GetImplVirtual() const override;
  SimpleAveragePointListC* GetImpl() const;
};

/// Whatever it is given by pointer must outlive its use: the manager looks at the objects behind
/// the handles, and its getters return the objects' own handles.
class DbAverageManagerC : public API::BaseC, public AverageManagerTypes {
public:
  using GeodeticDatumKindT = SDI::CoordinateReferenceSystemC::GeodeticDatumKindT;

  DbAverageManagerC();
  explicit DbAverageManagerC(std::same_as<API::ImplObjectC> auto* manager) : API::BaseC(manager) {}
  /// Managers are not copied: a copy is a handle without one, and an assignment changes nothing.
  DbAverageManagerC(const DbAverageManagerC& other) = default;
  DbAverageManagerC& operator=(const DbAverageManagerC& other) = default;
  ~DbAverageManagerC() override;

  /// Chooses between target systems that are equally good. A datum that has no order of preference
  /// (above 2) leaves the present order.
  GeodeticDatumKindT GetPreferredDatum() const;
  void SetPreferredDatum(GeodeticDatumKindT datum);
  /// The target system is the one of the point, and only positions in it are averaged unless there
  /// are constraints.
  bool GetDoHomogenousAveraging() const;
  void SetDoHomogenousAveraging(bool flag);
  /// Every position counts the same, whatever its quality.
  bool GetUseFixedWeights() const;
  void SetUseFixedWeights(bool flag);
  /// How far a position may be from the mean, in metres; the limits that the job keeps are not
  /// read. What is farther takes no part: of two that lie far apart the surer one is the mean, or
  /// else the newer one.
  double GetAvgLimitHorDist() const;
  void SetAvgLimitHorDist(double limit);
  double GetAvgLimitVertDist() const;
  void SetAvgLimitVertDist(double limit);
  CVT::ConverterC* GetConverter() const;
  void SetConverter(CVT::ConverterC* converter);
  const DbDatabaseC* GetDatabase() const;
  void SetDatabase(const DbDatabaseC* database);
  /// What new average points are copied from.
  const DbTechnicalPointC* GetAveragePointPrototype() const;
  void SetAveragePointPrototype(const DbTechnicalPointC* prototype);
  /// Which systems may be the target, and which positions may be averaged.
  DbTechPointCoordinateSystemFilterC* GetTargetCrsConstraints() const;
  void SetTargetCRSConstraints(DbTechPointCoordinateSystemFilterC* constraints);
  /// The working list of MaintainAveragePoint and RecalcAveragePosition, which leave it empty. For
  /// a list of the program's own comes back the one in which it keeps its entries.
  DbAveragePointListI* GetAveragePointList() const;
  void SetAveragePointList(DbAveragePointListI* list);

  /// Stores the mean as the average point of the point's id, in transactions of its own, and
  /// returns that one. Where there is nothing to average, it returns the present one, or null: when
  /// all positions of a point are deleted, its average stays until the program deletes it, too.
  /// ERR_Transaction_Active within a transaction.
  DbTechnicalPointRefC MaintainAveragePoint(DbTechnicalPointRefC point);
  /// The same mean in the caller's transaction; nothing is stored. Where there is nothing to
  /// average, result and information stay untouched.
  void RecalcAveragePosition(const DbTechnicalPointC& point, SDI::PositionC* result,
                             CalcInfoT* information);

  /// The stored average point, or null. With homogeneous averaging only one in the given system
  /// counts.
  DbTechnicalPointRefC GetAveragePoint(const DbDatabaseC* database,
                                       const DbTechnicalPointC* point) const;
  DbTechnicalPointRefC GetAveragePoint(const DbDatabaseC* database, const wchar_t* pointId,
                                       const SDI::CoordinateReferenceSystemC& system) const;
  /// Appends the positions of the point that are to be averaged, newest first, and returns the size
  /// of the list. The flags: also those with the averaging status "never"; also those outside the
  /// constraints, which are marked then.
  std::uint32_t BuildAvrgPointList(const DbDatabaseC* database, const DbTechnicalPointC* point,
                                   DbAveragePointListI* list, bool includeExcluded,
                                   const DbTechPointCoordinateSystemFilterC* constraints,
                                   bool markOutside) const;
  /// The system into which most entries can be converted.
  SDI::CoordinateReferenceSystemC AutoDetermineTargetCRS(
      DbAveragePointListI* list, const DbTechPointCoordinateSystemFilterC* constraints) const;
  /// Brings every entry into the target system. Returns how many can't be converted.
  std::uint32_t HomogenizeAvrgPointList(DbAveragePointListI* list,
                                        const SDI::CoordinateReferenceSystemC& target) const;
  /// The mean of the homogenised positions; tells each entry how far it is from it. False, with the
  /// result untouched, when there is no mean in their system. The information may be null.
  bool CalculateAveragePosition(DbAveragePointListI* list, SDI::PositionC* result,
                                CalcInfoT* information) const;
  std::uint32_t CountEntriesWithModifiedStatus(DbAveragePointListI* list) const;
  /// Gives the points the statuses that the caller has set in the list; returns how many changed.
  std::uint32_t TransferTempStatusToTechPoints(DbAveragePointListI* list) const;
  AverageManagerC* GetImpl() const;
};

}  // namespace ODM

#pragma GCC visibility pop
