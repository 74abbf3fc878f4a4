#pragma once

#include <functional>

#include "core/geometry/cubic.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"

// A patch with more samples is damaged, and gets none.
constexpr int64_t mostPatchSamples = 1 << 24;

// One direction of a patch, so that the same code works for U and V
struct vn_PatchDirection {
    VN_SplineType type;
    float tension;
    int count, stride; // number of control points, and the distance between two of them in `points`
    int closed;
    int segments, keyStep; // keyStep: from the first control point of a segment to that of the next one
    int steps;             // samples in each segment
    int lines;             // display lines across this direction, in each segment

    // Returns control point `offset`, 0 to 3, of a segment; a closed direction wraps
    int at(int segment, int offset) const
    {
        return int((int64_t(segment) * keyStep + offset) % count) * stride;
    }
};

inline vn_PatchDirection patchDirection(const VN_Patch *patch, bool alongV)
{
    vn_PatchDirection d;
    if (alongV)
        d = {patch->vType,   patch->vTension, patch->vNbPoints, /*stride=*/1, patch->vClosed,
             /*segments=*/0, /*keyStep=*/0,   patch->vStep,     patch->uCurve};
    else
        d = {patch->uType,   patch->uTension, patch->uNbPoints, patch->vNbPoints, patch->uClosed,
             /*segments=*/0, /*keyStep=*/0,   patch->uStep,     patch->vCurve};
    VN_splineNbSegmentStep(d.type, d.count, d.closed, &d.segments, &d.keyStep);
    if (!patch->points)
        d.segments = 0;
    return d;
}

// Gets the 16 control points of a segment in U and a segment in V
inline void patchBlock(const VN_Patch *patch, const vn_PatchDirection &rows, int row,
                       const vn_PatchDirection &columns, int column, vn_Lanes block[4][4])
{
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            block[i][j] = toLanes(patch->points[rows.at(row, i) + columns.at(column, j)]);
}

struct vn_PatchPoint {
    VN_Hvector position;
    uint16_t flags;
};

inline vn_PatchPoint patchPoint(const VN_Patch *patch, int index)
{
    return {patch->points[index], patch->pointFlags ? patch->pointFlags[index] : uint16_t(0)};
}

// Returns the interpolated point at `fraction` of the way from a to b
vn_PatchPoint vn_patchPointBetween(const vn_PatchPoint &a, const vn_PatchPoint &b, float fraction);

// Replaces the grid of control points. point(u, v) returns each new point, and may read the old ones. False: no memory,
// nothing changed
bool vn_patchRegrid(VN_Patch *patch, int uCount, int vCount,
                    const std::function<vn_PatchPoint(int u, int v)> &point);

// Computes precision x basis of a direction
void vn_patchDifferences(const vn_PatchDirection &direction, int steps, void (*precision)(float[4][4], int),
                         float matrix[4][4]);

// Like VN_patchSurface and VN_patchComputesSubdivision, but for any number of samples, and without changing the patch.
// Return new arrays, or null if there are no segments or no memory
VN_Vector *vn_patchSamples(const VN_Patch *patch, int uSteps, int vSteps, int *nU, int *nV);
bool vn_patchSubdivide(const VN_Patch *patch, int uSteps, int vSteps, VN_Vector **points,
                       VN_Vector **normals);
