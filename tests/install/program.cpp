// What a program outside this tree does: include the public headers, link the package, call it.
// Headers of window systems, serial ports, databases and CAD that come first leave these behind.
#define B0 0
#define Bool int
#define CR_OK -1
#define Handle(Class) Class*
#define None 0L
#define Status int
#define Success 0
#define emit
#define signals public
#define slots
#define max(a, b) (((a) > (b)) ? (a) : (b))
#define min(a, b) (((a) < (b)) ? (a) : (b))
#include <surveyjob/surveyjob.h>

#include <cstdio>

static_assert(B0 == 0 && CR_OK == -1, "a program has lost what other headers gave it");

int main() {
  double day = 0;
  KV7_DTtoMJD({2000, 1, 1, 12, 0, 0, 0}, day);

  CVT::EllipsoidC ellipsoid;
  ellipsoid.SetSemiMajorAxis(6377397.155);
  CVT::TransformationSetC set;
  set.SetReferenceEllipsoid(ellipsoid);
  CVT::ConverterC converter;
  converter.SetTransformationSet(set);
  SDI::PositionC position;
  converter.Convert2(position, SDI::CoordinateReferenceSystemC(), position);

  GMP::Polyline2DC line;
  GMP::LineC segment;
  segment.Create(GMP::Point3DC(0, 0, 0), GMP::Point3DC(3, 4, 0));
  line.AddSegment(segment);

  std::printf("%.1f, %u segment\n", day, line.GetSegmentCount());
  return day == 51544.5 && line.GetSegmentCount() == 1 ? 0 : 1;
}
