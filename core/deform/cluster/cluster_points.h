#pragma once

#include <compare>
#include <functional>

#include "core/deform/cluster.h"
#include "core/deform/key_blend.h"

// The points of a cluster in the geometry of its model, and as keys hold them.

// The places that all cluster keys of a model hold go through what is done to a shape of it.
void vn_clusterChangeKeys(__VN_Model *model, const std::function<void(void *shape)> &change);

// Clusters are in this order.
struct vn_ClusterPoint {
    int contour, point; // contour: of a face, the outer spline is -1; else 0

    auto operator<=>(const vn_ClusterPoint &) const = default;
};

inline vn_ClusterPoint vn_clusterPoint(const kluster *cluster, VN_ModelType type, int i)
{
    const int32_t *index = cluster->indexes;
    return type == VN_MODELTYPE_FACE ? vn_ClusterPoint{index[2 * i], index[2 * i + 1]}
                                     : vn_ClusterPoint{0, index[i]};
}

// Of a run (control_points.h) as clusters have it
inline int vn_clusterContour(VN_ModelType type, const vn_PointRun &points, int run)
{
    return type == VN_MODELTYPE_FACE && !points.rational ? run - 1 : run;
}

// The number in the whole geometry of a cluster's point; -1 it has no such point
int vn_clusterPointNumber(const kluster *cluster, VN_ModelType type, void *geometry, int i);

// The entry of a key for one point of the geometry, and the values to blend of such an entry
void vn_clusterEntryOf(const vn_BlendPoints &points, VN_ModelType type, int i, float *entry);
void vn_clusterEntryValues(const float *entry, VN_ModelType type, const vn_BlendPoints &points,
                           double *values);

// All entries in turn, with the run (control_points.h) that their point is in: visit(run, point, entry). What the geometry
// lacks is left out
template <class Visit>
void vn_eachClusterPoint(const kluster *cluster, VN_ModelType type, void *geometry, Visit visit)
{
    vn_PointRun points;
    int entry = 0;
    for (int run = 0; vn_pointRun(geometry, type, run, &points); ++run) {
        const int contour = vn_clusterContour(type, points, run);
        for (; entry < cluster->nbPoints; ++entry) {
            const vn_ClusterPoint at = vn_clusterPoint(cluster, type, entry);
            if (at.contour > contour)
                break;
            if (at.contour == contour && at.point >= 0 && at.point < points.count)
                visit(run, at.point, entry);
        }
    }
}
