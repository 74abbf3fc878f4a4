#pragma once

#include <math.h>
#include <stdint.h>

#include <vector>

#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/model/control_points.h"
#include "core/system/parallel.h"

// For deformers that move each control point by itself, on geometry of any kind and on all cores.

struct __VN_Model;
struct VN_Mesh;

// While this object exists, deformers only move the points of one shape of a model, whatever changes they report. So
// its other shapes count as unchanged, and the triangles of this shape can be updated instead of built again
class vn_PointsMove
{
  public:
    explicit vn_PointsMove(__VN_Model *model, const void *shape = nullptr); // null: the working copy
    ~vn_PointsMove();
    vn_PointsMove(const vn_PointsMove &) = delete;
    vn_PointsMove &operator=(const vn_PointsMove &) = delete;

  private:
    struct Before {
        const VN_Mesh *mesh;
        uint64_t state, stateWithoutPoints;
    };
    __VN_Model *const model;
    const void *const moved;
    std::vector<Before> shapes;
};

// Updates what depends on the points: normals, lines, capped borders
void vn_finishMove(VN_ModelType type, void *geometry);

// Moves each point to move(run, index in the run, position). Handles of spline keys are moved in the same way. Points
// stay if the result isn't finite
template <class Move>
void vn_moveEachPoint(VN_ModelType type, void *geometry, const Move &move)
{
    constexpr int PIECE = 4096;
    const auto isFinite = [](const VN_Vector &v) { return isfinite(v.x + v.y + v.z); };

    vn_PointRun run;
    for (int i = 0; vn_pointRun(geometry, type, i, &run); ++i) {
        const bool hasHandles = type == VN_MODELTYPE_SPLINE || (type == VN_MODELTYPE_FACE && !run.rational);
        VN_parallelFor(run.count, PIECE, [&](int64_t first, int64_t last) {
            for (int index = int(first); index < last; ++index) {
                if (run.rational) {
                    auto &point = *reinterpret_cast<VN_NurbsPoint *>(vn_pointAt(run, index));
                    const double w = point.w != 0 ? point.w : 1.0;
                    const VN_Vector from = {float(point.x / w), float(point.y / w), float(point.z / w)};
                    const VN_Vector to = move(run, index, from);
                    if (isFinite(to)) {
                        point.x += (double(to.x) - from.x) * w;
                        point.y += (double(to.y) - from.y) * w;
                        point.z += (double(to.z) - from.z) * w;
                    }
                    continue;
                }

                auto *position = reinterpret_cast<VN_Vector *>(vn_pointAt(run, index));
                for (int handle = hasHandles ? -1 : 0; handle <= (hasHandles ? 1 : 0); ++handle) {
                    const VN_Vector to = move(run, index, position[handle]);
                    if (isFinite(to))
                        position[handle] = to;
                }
            }
        });
    }
}
