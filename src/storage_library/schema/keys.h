// The keys of each record file, and the trees in which a new file keeps its indexes. Index numbers,
// key types, segments and trees are part of the file format, also of indexes that nothing feeds.
#pragma once

#include "record_engine/field.h"
#include "record_engine/record_file.h"

namespace surveyjob::storage {

// Key types: 0 text, 5 i32, 7 f64, 8 compound, 10 u16, 22 u8. Segments: type, field number.

constexpr IDX_KEYDEF sessionKeys[] = {{1, 0}};  // X00

constexpr IDX_KEYSEG pointByApplication[] = {{5, 4}, {7, 7}};
constexpr IDX_KEYDEF pointKeys[] = {{1, 0}, {2, 0}, {3, 7}, {4, 8, pointByApplication}};  // X01

constexpr IDX_KEYDEF attachmentKeys[] = {{1, 0}};  // X02

constexpr IDX_KEYSEG freeCodeByApplication[] = {{5, 0}, {7, 1}};
constexpr IDX_KEYDEF freeCodeKeys[] = {{3, 7}, {2, 8, freeCodeByApplication}};  // X03

constexpr IDX_KEYDEF codeListKeys[] = {{1, 0}, {2, 5}, {4, 0}, {5, 7}, {6, 5}};  // X06

constexpr IDX_KEYDEF applicationKeys[] = {{1, 5}, {2, 7}};  // X08

constexpr IDX_KEYDEF vectorKeys[] = {{1, 0}};  // X09

constexpr IDX_KEYSEG resultByRole[] = {{5, 0}, {0, 4}, {5, 2}};
constexpr IDX_KEYSEG resultByTime[] = {{5, 0}, {7, 6}};
constexpr IDX_KEYDEF resultKeys[] = {{1, 5}, {2, 8, resultByRole}, {3, 8, resultByTime}};  // X10

constexpr IDX_KEYDEF instrumentKeys[] = {{1, 10}};  // X12

constexpr IDX_KEYSEG measurementByApplication[] = {{5, 0}, {7, 6}};
constexpr IDX_KEYDEF measurementKeys[] = {{1, 5}, {2, 8, measurementByApplication}};  // X13

constexpr IDX_KEYSEG codeByOwner[] = {{22, 0}, {5, 2}};
constexpr IDX_KEYDEF codeKeys[] = {{1, 5}, {2, 8, codeByOwner}, {3, 7}};  // X14

constexpr IDX_KEYSEG stationingByStation[] = {{5, 1}, {10, 3}, {5, 4}};
constexpr IDX_KEYSEG stationingBySegment[] = {{5, 1}, {10, 2}};  // its low 16 bits
constexpr IDX_KEYDEF stationingKeys[] = {
    {1, 8, stationingByStation}, {2, 8, stationingBySegment}, {3, 5}};  // X15

constexpr IDX_KEYSEG featureByApplication[] = {{5, 2}, {7, 3}};
constexpr IDX_KEYSEG relationByParent[] = {{5, 0}, {5, 2}};
constexpr IDX_KEYSEG featureByType[] = {{5, 16}, {22, 6}, {0, 0}};
constexpr IDX_KEYDEF featureKeys[] = {{1, 0},
                                      {2, 7},
                                      {3, 7},
                                      {4, 8, featureByApplication},
                                      {5, 5},
                                      {6, 8, relationByParent},
                                      {7, 8, featureByType}};  // X16

constexpr IDX_KEYDEF coordinateSystemKeys[] = {{1, 0}};  // X18, TRFSET.DAT

constexpr IDX_KEYSEG superelevationByStation[] = {{5, 0}, {7, 1}};
constexpr IDX_KEYSEG pathStationByPath[] = {{5, 0}, {5, 1}};
constexpr IDX_KEYDEF roadKeys[] = {
    {1, 8, superelevationByStation}, {2, 0}, {3, 0}, {4, 5}, {5, 5}, {6, 7}, {7, 7},
    {8, 8, pathStationByPath}};  // X20

constexpr IDX_KEYDEF nameListKeys[] = {{1, 0}, {2, 0}, {3, 10}};  // DBM.LST

constexpr IDX_KEYDEF keyReservationKeys[] = {{1, 5}};  // X23

// Index, tree. Most files have a tree for each index; those without any keep all in tree 0.
constexpr IDX_INDEXTREE ownTrees[] = {{1, 1}, {2, 2}, {3, 3}, {4, 4},
                                      {5, 5}, {6, 6}, {7, 7}, {8, 8}};
constexpr IDX_INDEXTREE pointTrees[] = {{1, 1}, {3, 3}, {4, 4}};
constexpr IDX_INDEXTREE codeListTrees[] = {{1, 1}, {2, 2}, {4, 4}, {5, 5}, {6, 6}};
constexpr IDX_INDEXTREE codeTrees[] = {{1, 1}, {2, 2}, {3, 2}};

}  // namespace surveyjob::storage
