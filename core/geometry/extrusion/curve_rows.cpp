/*
 * Builds surfaces from one curve in two stages. First, vn_nurbsForRows or vn_patchForRows
 * allocates the surface and sets its counts, types and knots. Then vn_placeRows or
 * vn_placeRowsByStep fills the points with transformed copies, and must get the curve that the
 * surface was made for. Rows lie one after another in a single array, so a row begins at its
 * number times the curve's point count.
 */
#include "core/geometry/extrusion/curve_rows.h"

#include "core/system/alloc.h"
#include "core/system/check.h"

VN_NurbsSrf *vn_nurbsForRows(const __VN_NurbsCrv &curve, const VN_NurbsDir &across, int steps)
{
    if (curve.dir.noPoints > VN_MOST_ROWS || across.noPoints > VN_MOST_ROWS)
        return nullptr;
    VN_NurbsSrf *srf = VN_nurbsSrfAllocate();
    if (!srf)
        return nullptr;

    // Both factors were limited above, so the product is at most 32767 * 32767 = 1073676289 and
    // fits an int.
    const int count = curve.dir.noPoints * across.noPoints;
    srf->points = VN_nurbsPointsAllocate(count);
    const bool copied = vn_nurbsDirCopy(curve.dir, &srf->uDir) && vn_nurbsDirCopy(across, &srf->vDir);
    // A direction may come with only an order and a point count, as VN_nurbsExtrudeToNurbs passes
    // it. It gets its knots here.
    if (copied && !across.knots)
        vn_nurbsMakeUniformKnots(srf->vDir);
    // Failures are collected up to here, so one disposal handles a surface in whatever state it
    // is. The knots are tested because making them reports no result.
    if (!srf->points || !copied || !srf->vDir.knots) {
        VN_nurbsSrfDispose(&srf);
        return nullptr;
    }

    srf->noPoints = count;
    // This considers the curve alone. vn_sweepToNurbs sets it again, as the knots of its path
    // count too.
    srf->uniformity = curve.uniformity;
    srf->uNoStep = curve.noStep;
    srf->vNoStep = steps;
    return srf;
}

VN_Patch *vn_patchForRows(const VN_Spline &curve, VN_SplineType type, int rows, bool closed, int steps)
{
    constexpr float cardinalTension = 0.5f;
    if (curve.nbKey > VN_MOST_ROWS || rows > VN_MOST_ROWS)
        return nullptr;
    VN_Patch *patch = VN_patchAllocate();
    if (!patch)
        return nullptr;

    const size_t count = size_t(rows) * curve.nbKey;
    patch->points = static_cast<VN_Hvector *>(VN_calloc(count, sizeof(VN_Hvector)));
    patch->pointFlags = static_cast<uint16_t *>(VN_calloc(count, sizeof(uint16_t)));
    if (!patch->points || !patch->pointFlags) {
        VN_patchDispose(&patch);
        return nullptr;
    }

    patch->uType = type;
    patch->uNbPoints = rows;
    patch->uClosed = closed;
    patch->uStep = steps;
    // The parameters carry no tension for the rows, so cardinal ones get a fixed value. The
    // curve's own tension goes to V.
    if (type == VN_SPLINETYPE_CARDINAL)
        patch->uTension = cardinalTension;
    patch->vType = curve.type;
    patch->vNbPoints = curve.nbKey;
    patch->vClosed = curve.closed;
    patch->vTension = curve.tension;
    patch->vStep = curve.step;
    VN_patchUpdateMatrix(patch);
    return patch;
}

void vn_placeRows(VN_NurbsSrf *srf, const __VN_NurbsCrv &curve, const std::vector<vn_PathFrame> &frames)
{
    const int count = srf->uDir.noPoints;
    // One row is written for each frame, so more frames than rows would write past the end of the
    // points.
    VN_CHECK(int(frames.size()) == srf->vDir.noPoints);
    VN_NurbsPoint *row = srf->points;
    for (const vn_PathFrame &frame : frames) {
        VN_nrbPtsMultiplyMatrix(curve.points, frame.matrix, row, count);
        row += count;
    }
}

void vn_placeRowsByStep(VN_NurbsSrf *srf, const __VN_NurbsCrv &curve, const float start[4][4],
                        const float step[4][4])
{
    const int count = srf->uDir.noPoints;
    VN_nrbPtsMultiplyMatrix(curve.points, start, srf->points, count);
    for (int row = 1; row < srf->vDir.noPoints; ++row) {
        // Row 0 must be in place before the loop, since each pass reads the row just written. With
        // 4 points in a row, pass 2 reads points 4 to 7 and writes 8 to 11. Rounding errors add up
        // from row to row.
        VN_NurbsPoint *before = srf->points + size_t(row - 1) * count;
        VN_nrbPtsMultiplyMatrix(before, step, before + count, count);
    }
}

static void placeRow(const VN_Spline &curve, const float matrix[4][4], VN_Hvector *row)
{
    for (int i = 0; i < curve.nbKey; ++i) {
        const VN_Vector &position = curve.keys[i].position;
        // The fourth coordinate is 1 so that the translation in the matrix takes effect. The row
        // is then transformed in place.
        row[i] = {position.x, position.y, position.z, 1.0f};
    }
    VN_hvectorMultiplyMatrix(row, matrix, row, curve.nbKey);
}

void vn_placeRows(VN_Patch *patch, const VN_Spline &curve, const std::vector<vn_PathFrame> &frames)
{
    VN_CHECK(int(frames.size()) == patch->uNbPoints);
    VN_Hvector *row = patch->points;
    for (const vn_PathFrame &frame : frames) {
        placeRow(curve, frame.matrix, row);
        row += curve.nbKey;
    }
    VN_patchUpdateSurface(patch);
}

void vn_placeRowsByStep(VN_Patch *patch, const VN_Spline &curve, const float start[4][4],
                        const float step[4][4])
{
    // placeRow writes curve.nbKey points while the loop advances by this count, so the two must be
    // equal.
    const int count = patch->vNbPoints;
    placeRow(curve, start, patch->points);
    for (int row = 1; row < patch->uNbPoints; ++row) {
        VN_Hvector *before = patch->points + size_t(row - 1) * count;
        VN_hvectorMultiplyMatrix(before, step, before + count, count);
    }
    VN_patchUpdateSurface(patch);
}
