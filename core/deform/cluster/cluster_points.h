#pragma once

#include <compare>
#include <functional>

#include "core/deform/cluster.h"
#include "core/deform/key_blend.h"

// Access to a cluster's points in the geometry of its model, and in keys.

// Applies a change of a shape to the positions in all cluster keys of a model.
void vn_clusterChangeKeys(__VN_Model *model, const std::function<void(void *shape)> &change);

// Clusters are sorted in this order.
struct vn_ClusterPoint {
    int contour, point; // contour: 0, but in a face the number of the contour, with -1 for the outer spline

    auto operator<=>(const vn_ClusterPoint &) const = default;
};

inline vn_ClusterPoint vn_clusterPoint(const kluster *cluster, VN_ModelType type, int i)
{
    const int32_t *index = cluster->indexes;
    return type == VN_MODELTYPE_FACE ? vn_ClusterPoint{index[2 * i], index[2 * i + 1]}
                                     : vn_ClusterPoint{0, index[i]};
}

// The contour number in clusters for a run of control_points.h
inline int vn_clusterContour(VN_ModelType type, const vn_PointRun &points, int runIndex)
{
    return type == VN_MODELTYPE_FACE && !points.rational ? runIndex - 1 : runIndex;
}

// The number of a cluster's i-th point in the whole geometry; -1: no such point
int vn_clusterPointNumber(const kluster *cluster, VN_ModelType type, void *geometry, int i);

// Make the entry of a key for a point of the geometry, and get the values to blend from an entry
void vn_clusterWriteEntry(const vn_BlendPoints &points, VN_ModelType type, int i, float *entry);
void vn_clusterReadEntry(const float *entry, VN_ModelType type, const vn_BlendPoints &points, double *values);

// Calls visit(run, point, entry) for each entry of a cluster; run: see control_points.h. Skips points that don't exist
// in the geometry
template <class Visit>
void vn_eachClusterPoint(const kluster *cluster, VN_ModelType type, void *geometry, Visit visit)
{
    vn_PointRun points;
    int entry = 0;
    for (int runIndex = 0; vn_pointRun(geometry, type, runIndex, &points); ++runIndex) {
        const int contour = vn_clusterContour(type, points, runIndex);
        for (; entry < cluster->nbPoints; ++entry) {
            const vn_ClusterPoint clusterPoint = vn_clusterPoint(cluster, type, entry);
            if (clusterPoint.contour > contour)
                break;
            if (clusterPoint.contour == contour && clusterPoint.point >= 0 &&
                clusterPoint.point < points.count)
                visit(runIndex, clusterPoint.point, entry);
        }
    }
}
