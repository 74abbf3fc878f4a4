#pragma once

#include <functional>

#include "core/geometry/cubic.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"

// Beyond this a patch is damaged, not fine: it gets no samples.
constexpr int64_t mostPatchSamples = 1 << 24;

// One direction of a patch, so that what is done along U and along V is written once
struct vn_PatchDirection {
    VN_SplineType type;
    float tension;
    int count, stride; // control points, and the way from one to the next in `points`
    int closed;
    int segments, keyStep; // keyStep: control points from one segment's first to the next one's
    int steps;             // samples a segment
    int lines;             // display lines that cross this direction, a segment

    // control point `offset`, 0 to 3, of a segment; a closed direction goes on at its start
    int at(int segment, int offset) const
    {
        return int((int64_t(segment) * keyStep + offset) % count) * stride;
    }
};

inline vn_PatchDirection patchDirection(const VN_Patch *patch, bool alongV)
{
    vn_PatchDirection d;
    if (alongV)
        d = {patch->vType, patch->vTension, patch->vNbPoints, 1, patch->vClosed, 0, 0,
             patch->vStep, patch->uCurve};
    else
        d = {patch->uType, patch->uTension, patch->uNbPoints, patch->vNbPoints, patch->uClosed, 0, 0,
             patch->uStep, patch->vCurve};
    VN_splineNbSegmentStep(d.type, d.count, d.closed, &d.segments, &d.keyStep);
    if (!patch->points)
        d.segments = 0;
    return d;
}

// The control points of a segment pair
inline void patchBlock(const VN_Patch *patch, const vn_PatchDirection &rows, int row,
                       const vn_PatchDirection &columns, int column, vn_Lanes block[4][4])
{
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            block[i][j] = toLanes(patch->points[rows.at(row, i) + columns.at(column, j)]);
}

struct vn_PatchPoint {
    VN_Hvector place;
    uint16_t flags;
};

inline vn_PatchPoint patchPoint(const VN_Patch *patch, int index)
{
    return {patch->points[index], patch->pointFlags ? patch->pointFlags[index] : uint16_t(0)};
}

// Where rows are put between others: on the way from a to b
vn_PatchPoint vn_patchPointBetween(const vn_PatchPoint &a, const vn_PatchPoint &b, float part);

// Another grid of control points: point(u, v) gives each, from the old ones too. False: no memory, nothing changed
bool vn_patchRegrid(VN_Patch *patch, int uCount, int vCount,
                    const std::function<vn_PatchPoint(int u, int v)> &point);

// precision x basis of a direction
void vn_patchDifferences(const vn_PatchDirection &direction, int steps, void (*precision)(float[4][4], int),
                         float matrix[4][4]);

// As VN_patchSurface and VN_patchComputesSubdivision, with other numbers of samples; the patch is only read. New
// arrays, null without segments or memory
VN_Vector *vn_patchSamples(const VN_Patch *patch, int uSteps, int vSteps, int *nU, int *nV);
bool vn_patchSubdivide(const VN_Patch *patch, int uSteps, int vSteps, VN_Vector **points,
                       VN_Vector **normals);
