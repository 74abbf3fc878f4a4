#include "core/deform/cluster/cluster_points.h"

#include <algorithm>

#include "core/geometry/nurbs.h"

// The entry of a NURBS point in a key is x, y, z and w as in VN_NurbsPoint: the position is multiplied by the weight. In
// a NURBS face, the entry has the form of a spline key instead: the position three times, without the weight.

static constexpr double SMALLEST_WEIGHT = 0.00001;

void vn_clusterWriteEntry(const vn_BlendPoints &points, VN_ModelType type, int i, float *entry)
{
    const int floats = vn_clusterKeyFloats(type);
    if (!points.isNurbs()) {
        std::copy_n(reinterpret_cast<const float *>(points.at(i)), floats, entry);
        return;
    }

    double values[vn_BlendPoints::MOST];
    points.read(i, values);
    if (type == VN_MODELTYPE_FACE) {
        for (int n = 0; n < floats; ++n)
            entry[n] = float(values[n % 3]);
    } else {
        const auto *point = reinterpret_cast<const VN_NurbsPoint *>(points.at(i));
        const float stored[] = {float(point->x), float(point->y), float(point->z), float(point->w)};
        std::copy_n(stored, floats, entry);
    }
}

void vn_clusterReadEntry(const float *entry, VN_ModelType type, const vn_BlendPoints &points, double *values)
{
    if (!points.isNurbs()) {
        std::copy_n(entry, points.width(), values);
    } else if (type == VN_MODELTYPE_FACE) {
        std::copy_n(entry, 3, values);
        values[3] = 1;
    } else {
        const double w = entry[3] != 0 ? entry[3] : 1.0;
        for (int n = 0; n < 3; ++n)
            values[n] = entry[n] / w;
        values[3] = std::max(double(entry[3]), SMALLEST_WEIGHT);
    }
}

int vn_clusterPointNumber(const kluster *cluster, VN_ModelType type, void *geometry, int i)
{
    const vn_ClusterPoint clusterPoint = vn_clusterPoint(cluster, type, i);
    int before = 0; // points in earlier runs
    vn_PointRun run;
    for (int runIndex = 0; vn_pointRun(geometry, type, runIndex, &run); ++runIndex) {
        if (vn_clusterContour(type, run, runIndex) == clusterPoint.contour)
            return clusterPoint.point >= 0 && clusterPoint.point < run.count ? before + clusterPoint.point
                                                                             : -1;
        before += run.count;
    }
    return -1;
}
