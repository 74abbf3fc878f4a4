#pragma once

#include <stddef.h>

#include "core/model/model_types.h"
#include "core/system/vector.h"

struct VN_CtrlVertex;
struct VN_Spline;

// The control points of any geometry: vertices of a mesh, keys of a spline, control points of patches and NURBS. They
// lie in runs: a face has one run for each contour, other geometry a single one. Points are numbered through all runs.
struct vn_PointRun {
    char *first;   // position of the first point: floats x, y, z, or with `rational` doubles x w, y w, z w, w
    size_t stride; // bytes from one point to the next
    int count;
    bool rational;
    char *flags; // flags of the first point: 16 bits, with `rational` 32. null: no flags
    size_t flagStride;
};

// Returns false if there is no such run, or if the kind has no points of its own
bool vn_pointRun(void *geometry, VN_ModelType type, int runIndex, vn_PointRun *out);
// Null: the points aren't spline keys
VN_Spline *vn_splineOfRun(void *geometry, VN_ModelType type, int runIndex);
int vn_nbControlPoints(void *geometry, VN_ModelType type);

// Finds the run that holds a point, and turns `index` into the point's place in this run. Returns -1 if there is no
// such point
int vn_findPointRun(void *geometry, VN_ModelType type, int *index, vn_PointRun *out);

char *vn_pointAt(const vn_PointRun &run, int index);
int vn_isTagged(const vn_PointRun &run, int index);
void vn_setTagged(const vn_PointRun &run, int index, bool tagged);
VN_CtrlVertex vn_readPoint(const vn_PointRun &run, int index);
VN_Vector vn_readPosition(const vn_PointRun &run, int index);
void vn_writePosition(const vn_PointRun &run, int index, const VN_Vector &position); // the weight stays
