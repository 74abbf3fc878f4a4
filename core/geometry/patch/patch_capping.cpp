#include <vector>

#include "core/geometry/area_normal.h"
#include "core/geometry/patch/patch_grid.h"

// Collapses an open border to a pole, like that of a sphere. Linear and bezier patches pass through their border row,
// so that row moves to one point. B-spline and cardinal patches pass near the next inner row instead, so it is that row
// which is collapsed. The border row then only controls how smooth the pole is.

static void setPosition(VN_Hvector &point, const VN_Vector &position)
{
    point = {position.x, position.y, position.z, point.w};
}

static VN_Vector meanOf(const std::vector<VN_Vector> &points)
{
    VN_Vector sum{};
    for (const VN_Vector &point : points)
        sum += point;
    return 1.0f / points.size() * sum;
}

void VN_patchForceCapping(VN_Patch *patch, int side, int average)
{
    // VN_CappedBorder begins with the two borders of V.
    const bool inV = side < 2, atEnd = side % 2;
    const vn_PatchDirection across = patchDirection(patch, inV), along = patchDirection(patch, !inV);
    const bool hasOuterRow = across.type == VN_SPLINETYPE_BSPLINE || across.type == VN_SPLINETYPE_CARDINAL;
    if (!patch->points || along.count < 1 || across.count < (hasOuterRow ? 3 : 1))
        return;

    const int inwards = atEnd ? -1 : 1;
    const int capped = (atEnd ? across.count - 1 : 0) + (hasOuterRow ? inwards : 0);
    const auto point = [&](int row, int k) -> VN_Hvector & {
        return patch->points[row * across.stride + k * along.stride];
    };
    const auto rowOf = [&](int row) {
        std::vector<VN_Vector> points;
        for (int k = 0; k < along.count; ++k)
            points.push_back({point(row, k).x, point(row, k).y, point(row, k).z});
        return points;
    };

    const std::vector<VN_Vector> former = rowOf(capped);
    const VN_Vector pole = average ? meanOf(former) : former[0];
    for (int k = 0; k < along.count; ++k)
        setPosition(point(capped, k), pole);
    if (!hasOuterRow)
        return;

    const std::vector<VN_Vector> inner = rowOf(capped + inwards);
    if (across.type == VN_SPLINETYPE_BSPLINE) {
        const VN_Vector mean = meanOf(inner);
        for (int k = 0; k < along.count; ++k)
            setPosition(point(capped - inwards, k), 2 * mean - inner[k]);
        return;
    }

    // The outer row is the inner one rotated by half a turn about the axis through the pole, so that all tangents at
    // the pole lie in one plane. A collinear inner row has no axis.
    const VN_Vector axis = vn_areaNormal(inner);
    const float square = dot(axis, axis);
    if (square <= 1e-4)
        return;
    for (int k = 0; k < along.count; ++k) {
        const float height = dot(inner[k] - pole, axis) / square;
        setPosition(point(capped - inwards, k), 2 * (pole + height * axis) - inner[k]);
    }
}
