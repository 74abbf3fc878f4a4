/*
 * Changes the control points of NURBS curves and surfaces: one by one, by a matrix, by a callback,
 * or by copying them from another record. Positions are passed in cartesian form but stored
 * multiplied by their weight, so the callback functions divide and multiply again, while the
 * matrix works on the stored values. Functions that take a record flag it as changed. Capping
 * follows only after the points are moved, since it may change points itself.
 */
#include <algorithm>

#include "core/geometry/nurbs/nurbs_span.h"

// Moving control points. This runs for every point of an animated model in every frame, so nothing is allocated, and
// dependent data are only marked as out of date.

static void setPoint(VN_NurbsPoint &point, double x, double y, double z, double w)
{
    // The position (2, 0, 0) with weight 0.5 is stored as (1, 0, 0, 0.5).
    point.x = x * w;
    point.y = y * w;
    point.z = z * w;
    point.w = w;
    point.flags |= VN_NURBS_CHANGED;
}

static bool isSelected(const VN_NurbsPoint &point, int mask)
{
    // One common bit is enough, and a mask of 0 selects every point.
    return mask == 0 || (point.flags & uint32_t(mask));
}

// --- one point

void VN_nurbsCrvMovePoint(__VN_NurbsCrv *curve, int index, double x, double y, double z)
{
    VN_NurbsPoint &point = curve->points[index];
    setPoint(point, x, y, z, point.w);
    curve->flags |= VN_NURBS_CHANGED;
}

// Leaves the caps as they are, so that a caller moving many points can call VN_nurbsCapping once
// after the last one.
void VN_nurbsSrfMovePointNoCap(VN_NurbsSrf *srf, int index, double x, double y, double z, double w)
{
    setPoint(srf->points[index], x, y, z, w);
    srf->flags |= VN_NURBS_CHANGED;
    vn_nurbsSrfDropBezierPatches(srf);

    // A trimmed surface always gets all its lines anew.
    if (srf->noTrims == 0)
        markDirtyCcrvs(srf, index);
}

void VN_nurbsSrfMovePoint(VN_NurbsSrf *srf, int index, double x, double y, double z, double w)
{
    VN_nurbsSrfMovePointNoCap(srf, index, x, y, z, w);
    VN_nurbsCapping(srf);
}

// --- by a matrix

void VN_nrbPtsMultiplyMatrix(const VN_NurbsPoint *in, const float matrix[4][4], VN_NurbsPoint *out, int count)
{
    for (int i = 0; i < count; ++i) {
        // The copy lets `in` and `out` be the same array, as in the callers below; otherwise the
        // new x would enter the sum for y.
        const VN_NurbsPoint p = in[i];
        double *const result[] = {&out[i].x, &out[i].y, &out[i].z, &out[i].w};
        // The point is a row vector, so row 3 holds the translation and is scaled by the weight.
        // Moving (1, 0, 0, 0.5) by 4 in x gives 1 + 0.5 * 4 = 3, which is the position 6 = 2 + 4.
        for (int k = 0; k < 4; ++k)
            *result[k] = p.x * matrix[0][k] + p.y * matrix[1][k] + p.z * matrix[2][k] + p.w * matrix[3][k];
    }
}

void VN_nurbsCrvApplyMatrix(__VN_NurbsCrv *curve, const float matrix[4][4], int mask)
{
    for (int i = 0; i < curve->dir.noPoints; ++i)
        if (isSelected(curve->points[i], mask)) {
            VN_nrbPtsMultiplyMatrix(&curve->points[i], matrix, &curve->points[i], 1);
            curve->points[i].flags |= VN_NURBS_CHANGED;
        }
    curve->flags |= VN_NURBS_CHANGED;
}

void VN_nurbsSrfApplyMatrix(VN_NurbsSrf *srf, const float matrix[4][4], int mask)
{
    for (int i = 0; i < srf->noPoints; ++i)
        if (isSelected(srf->points[i], mask)) {
            VN_nrbPtsMultiplyMatrix(&srf->points[i], matrix, &srf->points[i], 1);
            srf->points[i].flags |= VN_NURBS_CHANGED;
            if (srf->noTrims == 0)
                markDirtyCcrvs(srf, i);
        }
    srf->flags |= VN_NURBS_CHANGED;
    vn_nurbsSrfDropBezierPatches(srf);
}

// --- by a function

void VN_nurbsCrvApplyFunc2Points(__VN_NurbsCrv *from, __VN_NurbsCrv *to, VN_NurbsPointFunc func, int mask)
{
    // The mask is tested against the points of `from`; surplus points of `to` stay unchanged.
    for (int i = 0; i < std::min(from->dir.noPoints, to->dir.noPoints); ++i)
        if (isSelected(from->points[i], mask)) {
            const VN_Dvector old = vn_cartesian(from->points[i]);
            // A coordinate that func doesn't write keeps its old value.
            VN_Dvector moved = old;
            func(old.x, old.y, old.z, &moved.x, &moved.y, &moved.z);
            VN_nurbsCrvMovePoint(to, i, moved.x, moved.y, moved.z);
        }
    to->flags |= VN_NURBS_CHANGED;
}

void VN_nurbsSrfApplyFunc2Points(VN_NurbsSrf *from, VN_NurbsSrf *to, VN_NurbsPointFunc func, int mask)
{
    // Capping is done once at the end. If `from` and `to` are the same, capping after the first point would change
    // points not yet read.
    for (int i = 0; i < std::min(from->noPoints, to->noPoints); ++i)
        if (isSelected(from->points[i], mask)) {
            const VN_Dvector old = vn_cartesian(from->points[i]);
            VN_Dvector moved = old;
            func(old.x, old.y, old.z, &moved.x, &moved.y, &moved.z);
            // Unlike for curves, the weight is taken from `from` too.
            VN_nurbsSrfMovePointNoCap(to, i, moved.x, moved.y, moved.z, from->points[i].w);
        }
    to->flags |= VN_NURBS_CHANGED;
    VN_nurbsCapping(to);
}

// --- from another record

void VN_nurbsCrvTransferPoints(const __VN_NurbsCrv *from, __VN_NurbsCrv *to)
{
    // Copies whole points, so weights and flags, including selection bits, are replaced as well.
    std::copy_n(from->points, std::min(from->dir.noPoints, to->dir.noPoints), to->points);
    to->flags |= VN_NURBS_CHANGED;
}

void VN_nurbsCrvTransferPointsKnots(const __VN_NurbsCrv *from, __VN_NurbsCrv *to)
{
    VN_nurbsCrvTransferPoints(from, to);
    VN_nurbsTransferDirKnots(&from->dir, &to->dir);
}

void VN_nurbsSrfTransferPoints(const VN_NurbsSrf *from, VN_NurbsSrf *to)
{
    // Points are matched by index alone, so both surfaces need the same number of columns: index 4
    // is column 0 of row 1 with four columns, but column 1 with three.
    std::copy_n(from->points, std::min(from->noPoints, to->noPoints), to->points);
    to->flags |= VN_NURBS_CHANGED | VN_NURBS_NEW_LINES;
    vn_nurbsSrfDropBezierPatches(to);
}

void VN_nurbsSrfTransferPointsKnots(const VN_NurbsSrf *from, VN_NurbsSrf *to)
{
    VN_nurbsSrfDisposeLines(to);
    VN_nurbsSrfTransferPoints(from, to);
    VN_nurbsTransferDirKnots(&from->uDir, &to->uDir);
    VN_nurbsTransferDirKnots(&from->vDir, &to->vDir);
}
