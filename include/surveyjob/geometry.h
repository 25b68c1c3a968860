// Geometries of features and where they are kept: points, lines, areas and terrain models, their
// spatial references and streams, the object file and the spatial index.
//
// x points east (or is a longitude), y north (a latitude): metres or radians. Results of 0 or more
// are success. Nothing here throws, except that making or copying an object may raise
// std::bad_alloc.
#pragma once

#include <array>
#include <atomic>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <memory>
#include <span>
#include <type_traits>
#include <utility>
#include <vector>

namespace surveyjob::platform {
class ByteReader;
class ByteWriter;
}  // namespace surveyjob::platform
namespace surveyjob::geometry {  // what stands behind these classes
class ObjectFile;
class QuadTree;
class QuadTreeWalk;
struct Access;
struct StoredParts {  // content that is kept in several objects of an object file
  std::uint32_t first = 0, stamp = 0, size = 0;
};
}  // namespace surveyjob::geometry

#pragma GCC visibility push(default)

namespace CVT {
class EllipsoidC;
class GeoidModelC;
class LOCGModelC;
class ProjectionC;
class TransformationSetC;
}  // namespace CVT

namespace ODM {
class CoordinateReferenceSystemC;
}

namespace GMP {

class DataFileC;
class DataObjectC;
class Point3DC;
class SegmentsPartManagerC;

using ResultT = std::int32_t;
inline constexpr ResultT Failed = static_cast<ResultT>(0x80004005u);
inline constexpr ResultT OutOfMemory = static_cast<ResultT>(0x8007000Eu);
inline constexpr ResultT NoConversion = static_cast<ResultT>(0x80004001u);  // Point3DC::Project
inline constexpr ResultT NotFinite = static_cast<ResultT>(0x80140215u);     // QuadTreeC

double GetQuietNAN4Double();  // the value of a coordinate that is not known

// ---- Counted objects

class RefCountC {  // held by RefCountPtrC, on the stack if nobody shares it; copies count anew
public:
  static void* operator new(std::size_t size) noexcept;  // no memory: the new expression is null
  static void operator delete(void* object) noexcept;
  void AddRef() const noexcept;   // from 0, safe between threads
  void Release() const noexcept;  // the last one deletes the object

protected:
  RefCountC() noexcept = default;
  RefCountC(const RefCountC&) noexcept {}
  RefCountC& operator=(const RefCountC&) noexcept { return *this; }
  virtual ~RefCountC();

private:
  mutable std::atomic<std::uint32_t> count_{0};
};

template <class T>
class RefCountPtrC {
public:
  RefCountPtrC(T* object = nullptr) noexcept : object_(object) {
    if (object_) {
      object_->AddRef();
    }
  }
  RefCountPtrC(const RefCountPtrC& other) noexcept : RefCountPtrC(other.object_) {}
  RefCountPtrC(RefCountPtrC&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  template <class U>
    requires std::is_convertible_v<U*, T*>
  RefCountPtrC(const RefCountPtrC<U>& other) noexcept : RefCountPtrC(other.get()) {}
  template <class U>
    requires std::is_convertible_v<U*, T*>
  RefCountPtrC(RefCountPtrC<U>&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  ~RefCountPtrC() {
    if (object_) {
      object_->Release();
    }
  }
  RefCountPtrC& operator=(RefCountPtrC other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  T* get() const noexcept { return object_; }
  T* operator->() const noexcept { return object_; }
  T& operator*() const noexcept { return *object_; }
  explicit operator bool() const noexcept { return object_ != nullptr; }

private:
  template <class>
  friend class RefCountPtrC;
  T* object_;
};

// ---- Spatial references

class SpatialReferenceC : public RefCountC {  // keeps copies of what it is given
public:
  std::uint32_t GetSystemKind() const { return systemKind_; }
  std::uint32_t GetDatumKind() const { return datumKind_; }
  std::uint32_t GetHeightKind() const { return heightKind_; }
  void SetHeightKind(std::uint32_t kind) { heightKind_ = kind; }
  ODM::CoordinateReferenceSystemC GetCoordinateReferenceSystem() const;
  ResultT SetCoordinateReferenceSystem(const ODM::CoordinateReferenceSystemC& system);  // all three
  const CVT::EllipsoidC* GetReferenceEllipsoid() const;  // null without one
  ResultT SetReferenceEllipsoid(const CVT::EllipsoidC& ellipsoid);

protected:
  enum class ClassT : std::uint8_t { Missing, Geographic, Projected, Unknown };  // as it is stored
  SpatialReferenceC(ClassT type, std::uint32_t systemKind);
  ~SpatialReferenceC() override;
  const CVT::TransformationSetC& transformationSet() const;
  ResultT setTransformationSet(const CVT::TransformationSetC& set);

private:
  friend struct surveyjob::geometry::Access;
  struct ConversionT;
  ClassT class_;
  std::uint32_t systemKind_;
  std::uint32_t datumKind_ = 0;
  std::uint32_t heightKind_ = 0;
  std::shared_ptr<ConversionT> conversion_;  // null until something is set
};

class GeographicCoordinateSystemC : public SpatialReferenceC {
public:
  GeographicCoordinateSystemC();  // system, datum and height kind 2, 0, 0
};

class ProjectedCoordinateSystemC : public SpatialReferenceC {
public:
  ProjectedCoordinateSystemC();                   // 3, 0, 0
  const CVT::ProjectionC* GetProjection() const;  // null without one, and so below
  ResultT SetProjection(const CVT::ProjectionC& projection);
  const CVT::GeoidModelC* GetGeoidModel() const;
  ResultT SetGeoidModel(const CVT::GeoidModelC& model);
  const CVT::LOCGModelC* GetLOCGModel() const;
  ResultT SetLOCGModel(const CVT::LOCGModelC& model);
};

class UnknownCoordinateSystemC : public SpatialReferenceC {  // converts nothing
public:
  explicit UnknownCoordinateSystemC(std::uint32_t systemKind);  // systemKind, 0, 0
};

class GeoTransformationSetC {};  // the identity, the only one

class ActiveCoordSysDefC {
public:
  const GeoTransformationSetC& GetTransformationSet() const { return set_; }

private:
  GeoTransformationSetC set_;
};
const ActiveCoordSysDefC* GetActiveCoordSysDef();  // never null

// ---- Streams

class StreamC {  // over a block that stays the caller's
public:
  StreamC(void* block, std::uint32_t size);
  ResultT Clear();  // fills the block with zeros and goes to its start
  ResultT Write(const void* bytes, std::uint32_t count);  // all of it, or Failed and nothing
  ResultT Read(void* bytes, std::uint32_t count);

private:
  friend struct surveyjob::geometry::Access;
  std::byte* block_;
  std::uint32_t size_;
  std::uint32_t position_ = 0;
};

class PersistStreamC {
public:
  static std::uint32_t GetStreamHeaderSize();      // 8
  virtual std::int32_t GetStreamSize() const = 0;  // the bytes that Save writes, or a failure
  virtual ResultT Save(StreamC& stream) const = 0;
  virtual ResultT Load(StreamC& stream) = 0;  // after a failure the object is as it was

protected:
  virtual ~PersistStreamC();
};

// ---- Geometries. What they are given is copied, and getters give copies (null: not there, or no
// memory). Only spatial references are shared, and GetPath, GetRing and GetVerticalAlignment give
// the live part. Paths, rings and segments have the reference of the geometry that they are in.

class EnvelopeC {  // a value, empty at first; coordinates that are not known do not enter it
public:
  /// Two corners in any order. What an empty envelope gives back is not known.
  void GetXYCoords(double& x1, double& y1, double& x2, double& y2) const;
  void SetXYCoords(double x1, double y1, double x2, double y2);
  void Extend(double x, double y);
  bool IsEmpty() const { return !(x1_ <= x2_); }
  bool Overlaps(const EnvelopeC& other) const {  // touching is enough
    return x1_ <= other.x2_ && other.x1_ <= x2_ && y1_ <= other.y2_ && other.y1_ <= y2_;
  }
  double GetDeltaX() const;  // 0 when it is empty
  double GetDeltaY() const;
  Point3DC GetCenterPoint() const;

private:
  static constexpr double unknown = std::numeric_limits<double>::quiet_NaN();
  double x1_ = unknown, y1_ = unknown, x2_ = unknown, y2_ = unknown;
};

class GeometryBaseC : public RefCountC {
public:
  enum TypeT : std::int32_t {
    Unknown = 0,
    Point = 1,
    Multipoint = 2,
    Polyline2D = 4,
    Polyline3D = 5,
    Area2D = 6,
    Line = 8,
    CircularArc = 9,
    Path = 10,
    Ring = 11,
    MultipointCurve = 13,
    TerrainModel = 15
  };
  virtual TypeT GetGeometryType() const = 0;
  RefCountPtrC<SpatialReferenceC> GetSpatialReference() const { return reference_; }
  virtual ResultT SetSpatialReference(SpatialReferenceC* reference);  // null takes it away

protected:
  explicit GeometryBaseC(SpatialReferenceC* reference = nullptr) : reference_(reference) {}

private:
  RefCountPtrC<SpatialReferenceC> reference_;
};

class GeometryC : public GeometryBaseC, public PersistStreamC {
public:
  virtual ResultT GetEnvelope(EnvelopeC& envelope) const = 0;
  std::int32_t GetStreamSize() const override;
  ResultT Save(StreamC& stream) const override;
  ResultT Load(StreamC& stream) override;

protected:
  using GeometryBaseC::GeometryBaseC;

private:
  /// What follows the header that all geometries share. Reading changes nothing when it fails.
  virtual bool hasHeights() const;
  virtual void writeBody(surveyjob::platform::ByteWriter& writer, bool heights) const;
  virtual bool readBody(surveyjob::platform::ByteReader& reader, bool heights);
};

class VertexC {  // a value
public:
  VertexC() = default;
  VertexC(double x, double y, double z) : x_(x), y_(y), z_(z) {}
  std::int32_t GetID() const { return id_; }
  void SetID(std::int32_t id) {
    id_ = id;
    storedId_ = 0;
  }
  void SetCoords(double x, double y, double z) {
    x_ = x;
    y_ = y;
    z_ = z;
  }
  double GetX() const { return x_; }
  double GetY() const { return y_; }
  double GetZ() const { return z_; }

private:
  friend struct surveyjob::geometry::Access;
  static constexpr double unknown = std::numeric_limits<double>::quiet_NaN();
  double x_ = unknown, y_ = unknown, z_ = unknown;
  std::int32_t id_ = 0;
  std::int32_t storedId_ = 0;  // in its record, where id_ is that of the position at this point now
};

class Point3DC : public GeometryC {
public:
  Point3DC();  // id 0, no coordinate known
  Point3DC(double x, double y, double z);
  VertexC& GetVertex() { return vertex_; }
  const VertexC& GetVertex() const { return vertex_; }
  /// Coordinates only. Two are equal when they differ by at most 1e-12 times the larger of 1 and
  /// their magnitudes, or when neither is known.
  bool operator==(const Point3DC& other) const;
  /// Brings the point into the target's system and gives it that reference; id and height stay.
  /// With the same system and datum kind x and y stay too, otherwise they are converted. Failed: x
  /// or y is not known. NoConversion: there is no way between the two systems, or the height is
  /// known and the two height kinds differ, none of them 0. Both change nothing.
  ResultT Project(SpatialReferenceC* target, const GeoTransformationSetC& transformations);
  TypeT GetGeometryType() const override;
  ResultT GetEnvelope(EnvelopeC& envelope) const override;

private:
  bool hasHeights() const override;
  void writeBody(surveyjob::platform::ByteWriter& writer, bool heights) const override;
  bool readBody(surveyjob::platform::ByteReader& reader, bool heights) override;
  VertexC vertex_;
};

class MultipointC : public GeometryC {
public:
  std::uint32_t GetPointCount() const;
  RefCountPtrC<Point3DC> GetPoint(std::uint32_t index) const;
  ResultT AddPoints(std::span<const Point3DC> points);
  ResultT UpdatePoint(std::uint32_t index, const Point3DC& point);
  ResultT RemovePoints(std::uint32_t index, std::uint32_t count);
  TypeT GetGeometryType() const override;
  ResultT GetEnvelope(EnvelopeC& envelope) const override;

private:
  bool hasHeights() const override;
  void writeBody(surveyjob::platform::ByteWriter& writer, bool heights) const override;
  bool readBody(surveyjob::platform::ByteReader& reader, bool heights) override;
  std::vector<VertexC> points_;
};

class SegmentC : public GeometryBaseC {
public:
  RefCountPtrC<Point3DC> GetFromPoint() const;  // null while the segment is empty
  RefCountPtrC<Point3DC> GetToPoint() const;
  ResultT SetFromPoint(const Point3DC& point);
  ResultT SetToPoint(const Point3DC& point);
  virtual void SetEmpty();

protected:
  RefCountPtrC<Point3DC> pointOf(const VertexC& vertex) const;  // with the segment's reference
  void setEnds(const Point3DC& from, const Point3DC& to);
  virtual void extend(EnvelopeC& envelope) const;  // by what lies between the ends

private:
  friend struct surveyjob::geometry::Access;
  virtual SegmentC* clone() const = 0;  // null: no memory
  VertexC from_, to_;
  bool hasFrom_ = false, hasTo_ = false;
};

class LineC : public SegmentC {
public:
  ResultT Create(const Point3DC& from, const Point3DC& to);  // also from a point to itself
  TypeT GetGeometryType() const override;

private:
  SegmentC* clone() const override;
};

class CircularArcC : public SegmentC {  // clockwise as on a map, x to the east and y to the north
public:
  /// Three points on one line give a straight arc.
  ResultT Create(const Point3DC& from, const Point3DC& middle, const Point3DC& to);
  /// Failed when the distances of the centre differ by more than the tolerance. From a point to
  /// itself it is the full circle.
  ResultT Create(const Point3DC& from, const Point3DC& to, const Point3DC& centre, bool clockwise,
                 double tolerance);
  /// The shorter arc. Failed when the ends are one point, or farther apart than the diameter (by
  /// more than 1e-9 of it).
  ResultT Create(const Point3DC& from, const Point3DC& to, double radius, bool clockwise);
  std::int32_t GetOriginalFormat() const;         // 4 three points, 1 centre, 2 (also 3, 5) radius
  RefCountPtrC<Point3DC> GetMidPoint() const;     // format 4 only
  RefCountPtrC<Point3DC> GetCenterPoint() const;  // format 1 only
  double GetRadius() const;                       // 0 when it is straight
  bool IsClockwise() const;
  void SetEmpty() override;
  TypeT GetGeometryType() const override;

private:
  friend struct surveyjob::geometry::Access;
  struct CircleT;
  CircleT circle() const;
  SegmentC* clone() const override;
  void extend(EnvelopeC& envelope) const override;
  VertexC third_;  // the middle or the centre
  double radius_ = 0;
  std::uint8_t format_ = 4;
  bool clockwise_ = false;
};

class MultipointCurveC : public SegmentC {  // its points lie between from and to
public:
  std::uint32_t GetSubType() const;  // kept unchanged, without a meaning
  void SetSubType(std::uint32_t type);
  std::uint32_t GetPointCount() const;
  ResultT GetPoint(std::uint32_t index, Point3DC& point) const;
  ResultT AddPoints(std::span<const Point3DC> points);
  ResultT RemovePoints(std::uint32_t index, std::uint32_t count);
  void SetEmpty() override;
  TypeT GetGeometryType() const override;

private:
  friend struct surveyjob::geometry::Access;
  SegmentC* clone() const override;
  void extend(EnvelopeC& envelope) const override;
  std::uint32_t subType_ = 0;
  std::vector<VertexC> points_;
};

class PathC;

class SegmentCollectionC {  // of a geometry with several paths or rings: over all of them, in order
public:
  std::uint32_t GetSegmentCount() const;
  ResultT GetSegment(std::uint32_t index, RefCountPtrC<SegmentC>& segment) const;
  /// In lines and areas a segment that starts where the last path ends continues it, unless that is
  /// a closed ring; any other begins a new one.
  ResultT AddSegment(const SegmentC& segment);
  ResultT InsertSegment(std::uint32_t index, const SegmentC& segment);  // before the one at index
  ResultT UpdateSegment(std::uint32_t index, const SegmentC& segment);
  ResultT RemoveSegment(std::uint32_t index);
  void RemoveAllSegments();                       // in memory only; a ring keeps its inner rings
  std::int32_t GetStreamSizeForSegments() const;  // or a failure
  ResultT SaveSegments(StreamC& stream) const;    // inner rings included
  ResultT LoadSegments(StreamC& stream);          // after a failure all is as it was
  ResultT SaveSegments(SegmentsPartManagerC& manager) const;  // Failed when that has parts already
  /// An empty list takes the segments out of the manager's parts, all at once; another one stays as
  /// it is. So the geometry needs neither manager nor file afterwards.
  ResultT SetSegmentsPartManager(SegmentsPartManagerC* manager);

protected:
  SegmentCollectionC() = default;
  SegmentCollectionC(const SegmentCollectionC& other);
  SegmentCollectionC& operator=(const SegmentCollectionC& other);
  virtual ~SegmentCollectionC();
  std::uint32_t partCount() const;
  PathC* part(std::uint32_t index) const;  // null: not there
  ResultT addPart(const PathC& part);
  ResultT removePart(std::uint32_t index);
  void shareReference(SpatialReferenceC* reference);
  void extend(EnvelopeC& envelope) const;

private:
  friend struct surveyjob::geometry::Access;
  virtual const GeometryBaseC& geometry() const = 0;  // the one that has these segments
  bool isPath() const;                                // or a ring
  /// The path or ring that has the segment of this number; the number becomes the one within it.
  ResultT find(std::uint32_t& index, const SegmentCollectionC*& path) const;
  bool write(surveyjob::platform::ByteWriter& writer) const;
  struct HeldT {
    VertexC from, to;
    RefCountPtrC<const SegmentC> curve;  // shared by copies of the path; null for a line
  };
  std::vector<HeldT> segments_;             // of a path or ring
  std::vector<RefCountPtrC<PathC>> parts_;  // the paths of a line, the rings of an area or a ring
};

class PathC : public GeometryBaseC, public SegmentCollectionC {
public:
  PathC() = default;
  TypeT GetGeometryType() const override;
  ResultT SetSpatialReference(SpatialReferenceC* reference) override;

protected:
  explicit PathC(SpatialReferenceC* reference) : GeometryBaseC(reference) {}

private:
  const GeometryBaseC& geometry() const override { return *this; }
};

class RingC : public PathC {
public:
  explicit RingC(SpatialReferenceC* reference = nullptr);
  bool IsEmpty() const;                // no segments of its own
  std::uint32_t GetRingCount() const;  // inner rings
  RefCountPtrC<RingC> GetRing(std::uint32_t index) const;
  ResultT AddRing(const RingC& ring);
  ResultT RemoveRing(std::uint32_t index);
  TypeT GetGeometryType() const override;
};

class PolycurveC : public GeometryC {
protected:
  using GeometryC::GeometryC;
};

class Polyline2DC : public PolycurveC, public SegmentCollectionC {
public:
  explicit Polyline2DC(SpatialReferenceC* reference = nullptr);
  ResultT GetPath(std::uint32_t index, RefCountPtrC<PathC>& path) const;
  void RemoveAllPathes();
  RefCountPtrC<Point3DC> GetToPoint() const;  // the end of the last path
  TypeT GetGeometryType() const override;
  ResultT SetSpatialReference(SpatialReferenceC* reference) override;
  ResultT GetEnvelope(EnvelopeC& envelope) const override;

private:
  const GeometryBaseC& geometry() const override { return *this; }
};

class Polyline3DC : public Polyline2DC {
public:
  explicit Polyline3DC(SpatialReferenceC* reference = nullptr);
  Polyline3DC(const Polyline3DC& other);
  Polyline3DC& operator=(const Polyline3DC& other);
  ~Polyline3DC() override;
  RefCountPtrC<Polyline2DC> GetVerticalAlignment() const;  // always there, empty at first
  TypeT GetGeometryType() const override;
  ResultT SetSpatialReference(SpatialReferenceC* reference) override;

private:
  RefCountPtrC<Polyline2DC> verticalAlignment_;
};

class Area2DC : public PolycurveC, public SegmentCollectionC {
public:
  explicit Area2DC(SpatialReferenceC* reference = nullptr);
  std::uint32_t GetRingCount() const;  // outer rings
  RefCountPtrC<RingC> GetRing(std::uint32_t index) const;
  ResultT AddRing(const RingC& ring);
  ResultT RemoveRing(std::uint32_t index);
  TypeT GetGeometryType() const override;
  ResultT SetSpatialReference(SpatialReferenceC* reference) override;
  ResultT GetEnvelope(EnvelopeC& envelope) const override;

private:
  const GeometryBaseC& geometry() const override { return *this; }
};

class TerrainModelC : public GeometryC {
public:
  TerrainModelC();
  ~TerrainModelC() override;
  TerrainModelC(const TerrainModelC&);
  TerrainModelC& operator=(const TerrainModelC&);
  ResultT SetTriangles(std::span<const VertexC> points,
                       std::span<const std::array<std::uint32_t, 3>> corners);
  ResultT GetTriangles(std::vector<VertexC>& points,
                       std::vector<std::array<std::uint32_t, 3>>& corners) const;
  bool IsEmpty() const;
  RefCountPtrC<DataFileC> GetDataFile() const;
  ResultT SetDataFile(DataFileC* file);      // where its content is, or will be
  ResultT Store(DataFileC* file = nullptr);  // anew, in the given file or else in its own
  ResultT Delete();  // the stored content; what is gone already counts as deleted
  ResultT Save(StreamC& stream) const override;  // Failed while there is content that is not stored
  TypeT GetGeometryType() const override;
  ResultT GetEnvelope(EnvelopeC& envelope) const override;

private:
  friend struct surveyjob::geometry::Access;
  void writeBody(surveyjob::platform::ByteWriter& writer, bool heights) const override;
  bool readBody(surveyjob::platform::ByteReader& reader, bool heights) override;
  struct ContentT;
  ResultT content(std::shared_ptr<const ContentT>& found) const;
  std::shared_ptr<const ContentT> content_;  // null: none, or only in the file
  RefCountPtrC<DataFileC> file_;
  surveyjob::geometry::StoredParts parts_;
  EnvelopeC envelope_;
};

// ---- The object file

class DataFileC : public RefCountC {  // writes at once, so a killed process loses nothing stored
public:
  DataFileC();
  ~DataFileC() override;
  DataFileC(const DataFileC&) = delete;
  DataFileC& operator=(const DataFileC&) = delete;
  ResultT Create(const char* path);  // whole or not at all, and opens it; Failed when it exists
  ResultT Open(const char* path);    // also when this object has it open already
  ResultT Close();                   // for everybody who holds this object
  std::uint32_t GetSecurityLevel() const;
  ResultT SetSecurityLevel(std::uint32_t level);  // 2: what writes ends with one flush; 0, 1: none
  bool IsMarked() const;                          // a mark for the owner's use, kept in the file
  ResultT SetMark(bool marked);                   // on disk when it returns
  ResultT GetObjectByID(std::uint32_t id, DataObjectC& object);
  static std::uint32_t GetMaxObjectSize();  // 15,360

private:
  friend class surveyjob::geometry::ObjectFile;
  friend struct surveyjob::geometry::Access;
  std::unique_ptr<surveyjob::geometry::ObjectFile> file_;
};

class DataObjectC {
public:
  DataObjectC();
  ~DataObjectC();
  DataObjectC(const DataObjectC&) = delete;
  DataObjectC& operator=(const DataObjectC&) = delete;
  RefCountPtrC<DataFileC> GetDataFile() const;
  ResultT SetDataFile(DataFileC* file);
  ResultT Write(const void* bytes, std::uint32_t count);  // replaces the content, in memory
  ResultT Store();
  ResultT Delete();
  std::uint32_t GetID() const;  // 0 before it is stored
  std::uint32_t GetSize() const;
  ResultT Read(void* buffer, std::uint32_t size);

private:
  friend class DataFileC;
  RefCountPtrC<DataFileC> file_;
  std::uint32_t id_ = 0;
  std::vector<std::byte> content_;
};

/// Segments that are too many for a record, in parts of the object file.
class SegmentsPartManagerC : public RefCountC, public PersistStreamC {
public:
  SegmentsPartManagerC();
  ~SegmentsPartManagerC() override;
  void SetID(std::uint32_t id);  // the feature's number; not in the stored form, which comes first
  std::uint32_t GetID() const;
  RefCountPtrC<DataFileC> GetDataFile() const;
  ResultT SetDataFile(DataFileC* file);
  ResultT RemoveAllParts();  // nothing else removes any; what is gone already counts as removed
  std::int32_t GetStreamSize() const override;
  ResultT Save(StreamC& stream) const override;
  ResultT Load(StreamC& stream) override;

private:
  friend struct surveyjob::geometry::Access;
  RefCountPtrC<DataFileC> file_;
  std::uint32_t id_ = 0;
  surveyjob::geometry::StoredParts parts_;
};
using SegmentsPartManagerKV7C = SegmentsPartManagerC;

// ---- The spatial index. An object is known by its id and by being a point or a rectangle.

class QuadTreeObjectC {  // a value
public:
  enum TypeT : std::uint32_t { Undefined = 0, Point = 1, Multipoint = 2, Line = 4, Area = 8 };
  std::uint32_t GetObjectID() const { return id_; }
  void SetObjectID(std::uint32_t id) { id_ = id; }
  TypeT GetType() const { return type_; }

protected:
  friend class surveyjob::geometry::QuadTree;
  std::uint32_t id_ = 0;
  TypeT type_ = Undefined;
  bool isPoint_ = false;  // a rectangle may have type 1 too
  EnvelopeC envelope_;    // a point is one without extent
};

class QuadTreePointC : public QuadTreeObjectC {  // type 1
public:
  QuadTreePointC() {
    type_ = Point;
    isPoint_ = true;
  }
  void SetCoords(double x, double y) { envelope_.SetXYCoords(x, y, x, y); }
};

class QuadTreeRectC : public QuadTreeObjectC {  // type 0 unless told
public:
  void SetType(TypeT type) { type_ = type; }
  const EnvelopeC& GetEnvelope() const { return envelope_; }
  void SetEnvelope(const EnvelopeC& envelope) { envelope_ = envelope; }
};

/// Delivers once what the query meets and nobody touches meanwhile, never what has been removed. It
/// may outlive its tree and is then at its end.
class QuadTreeIteratorC {
public:
  QuadTreeIteratorC();
  ~QuadTreeIteratorC();
  QuadTreeIteratorC(const QuadTreeIteratorC&) = delete;
  QuadTreeIteratorC& operator=(const QuadTreeIteratorC&) = delete;
  ResultT Next(QuadTreeObjectC& object, double* distance = nullptr);  // 0 while objects remain
  void Reset();

private:
  friend class QuadTreeC;
  friend struct surveyjob::geometry::Access;
  std::unique_ptr<surveyjob::geometry::QuadTreeWalk> walk_;
};

class QuadTreeC {
public:
  explicit QuadTreeC(DataFileC* file = nullptr);
  ~QuadTreeC();
  QuadTreeC(const QuadTreeC&) = delete;
  QuadTreeC& operator=(const QuadTreeC&) = delete;
  ResultT Load(std::uint32_t id, DataFileC* file);  // the root; nodes follow when they are needed
  ResultT Store();                                  // what has changed
  std::uint32_t GetID() const;                      // after Load or Store
  std::uint32_t GetSecurityLevel() const;
  void SetSecurityLevel(std::uint32_t level);  // as for the file
  std::uint32_t GetNumObjectsPerNode(std::uint32_t types) const;
  void SetNumObjectsPerNode(std::uint32_t types, std::uint32_t count);  // when nodes are split
  /// By id, whatever the given coordinates. An object that is there already is moved, one that is
  /// not there counts as removed. NotFinite: a coordinate is infinite or not known.
  ResultT AddObject(const QuadTreeObjectC& object);
  ResultT RemoveObject(const QuadTreeObjectC& object);
  ResultT UpdateObject(const QuadTreeObjectC& old, const QuadTreeObjectC& updated);
  /// types: 1 the points, otherwise a mask of rectangle types (30: all but 0 and 1). Edges belong
  /// to the envelope, an empty one restricts nothing. The second delivers by rising distance.
  ResultT QueryObjects(std::uint32_t types, const EnvelopeC& envelope, QuadTreeIteratorC& iterator);
  ResultT GetClosestObjects(std::uint32_t types, const EnvelopeC& envelope, const Point3DC& point,
                            QuadTreeIteratorC& iterator);

private:
  friend struct surveyjob::geometry::Access;
  std::shared_ptr<surveyjob::geometry::QuadTree> tree_;
};

}  // namespace GMP

#pragma GCC visibility pop
