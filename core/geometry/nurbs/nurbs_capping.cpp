#include "core/geometry/nurbs.h"

// Collapses the open ends of a surface: all control points of a border row or column move to one place.

struct Border {
    int first, count, step;
};

static Border borderOf(const VN_NurbsSrf *srf, int side)
{
    const int u = srf->uDir.noPoints, v = srf->vDir.noPoints;
    // In the order of VN_CappedBorder
    const Border borders[] = {{0, u, 1}, {u * (v - 1), u, 1}, {0, v, u}, {u - 1, v, u}};
    return borders[side];
}

void VN_nurbsSrfForceCapping(VN_NurbsSrf *srf, int side, int average)
{
    if (side < 0 || side > 3 || srf->noPoints < 1)
        return;

    // In single precision, so that the points are the same as in files.
    const Border border = borderOf(srf, side);
    const int used = average ? border.count : 1;
    float x = 0, y = 0, z = 0;
    for (int i = 0; i < used; ++i) {
        const VN_NurbsPoint &point = srf->points[border.first + i * border.step];
        x += float(point.x / point.w);
        y += float(point.y / point.w);
        z += float(point.z / point.w);
    }

    for (int i = 0; i < border.count; ++i) {
        const int index = border.first + i * border.step;
        VN_nurbsSrfMovePointNoCap(srf, index, x / used, y / used, z / used, srf->points[index].w);
    }
}

void VN_nurbsCapping(VN_NurbsSrf *srf)
{
    const int16_t capped[] = {srf->vStartCap, srf->vEndCap, srf->uStartCap, srf->uEndCap};
    for (int side = 0; side < 4; ++side)
        if (capped[side] && !(side < 2 ? srf->vDir : srf->uDir).closed)
            VN_nurbsSrfForceCapping(srf, side, VN_CAP_AT_FIRST_POINT);
}
