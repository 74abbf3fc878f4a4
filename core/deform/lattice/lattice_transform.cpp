// Deforms the points of a geometry by a lattice

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/deform/lattice.h"
#include "core/deform/warp.h"
#include "core/system/vector_operators.h"

// Returns a control point. Beyond the grid, points are extrapolated linearly along each axis.
static VN_Vector controlPoint(const VN_Lattice &lattice, int i, int j, int k)
{
    const int64_t strides[] = {int64_t(lattice.ny) * lattice.nz, lattice.nz, 1};
    const int counts[] = {lattice.nx, lattice.ny, lattice.nz}, wanted[] = {i, j, k};

    const VN_Vector *point = lattice.points;
    for (int axis = 0; axis < 3; ++axis)
        point += std::clamp(wanted[axis], 0, counts[axis] - 1) * strides[axis];

    VN_Vector position = *point;
    for (int axis = 0; axis < 3; ++axis) {
        const int below = -wanted[axis], above = wanted[axis] - counts[axis] + 1;
        if (below > 0)
            position += float(below) * (*point - point[strides[axis]]);
        else if (above > 0)
            position += float(above) * (*point - point[-strides[axis]]);
    }
    return position;
}

namespace
{

// A vector of four floats, so that x, y and z are computed at once. The fourth isn't used
using Float4 = float __attribute__((vector_size(16)));

Float4 positionOf(const VN_Vector &v)
{
    return Float4{v.x, v.y, v.z, 0};
}

VN_Vector vectorOf(const Float4 &position)
{
    return {position[0], position[1], position[2]};
}

// For one axis: the control points that influence a place, their weights, and the derivatives of the weights
struct AxisWeights {
    int first, count;
    float weights[4], slopes[4];
};

struct AxisGrid {
    float lower, cell;
    bool smooth;

    AxisWeights at(float coordinate) const
    {
        constexpr float FAR = 1e8f; // limit in cells, which keeps the index valid; NaN is treated as -FAR
        const float position = (coordinate - lower) / cell;
        const int index = position > -FAR ? int(std::floor(std::min(position, FAR))) : -int(FAR);
        const float t = position - float(index);
        if (!smooth)
            return {index, 2, {1 - t, t}, {-1, 1}};

        // Uniform cubic B-spline
        const float t2 = t * t, t3 = t2 * t;
        return {index - 1,
                4,
                {(1 - 3 * t + 3 * t2 - t3) / 6, (4 - 6 * t2 + 3 * t3) / 6, (1 + 3 * t + 3 * t2 - 3 * t3) / 6,
                 t3 / 6},
                {(-1 + 2 * t - t2) / 2, (-4 * t + 3 * t2) / 2, (1 + 2 * t - 3 * t2) / 2, t2 / 2}};
    }
};

// The control points, extended beyond the grid for places in the outer cells. Built once for each geometry
class Cage
{
  public:
    explicit Cage(const VN_Lattice &lattice)
        : lattice(lattice), axes{{lattice.boxMin.x, lattice.cell.x, lattice.interpX != VN_LATINTERP_LINEAR},
                                 {lattice.boxMin.y, lattice.cell.y, lattice.interpY != VN_LATINTERP_LINEAR},
                                 {lattice.boxMin.z, lattice.cell.z, lattice.interpZ != VN_LATINTERP_LINEAR}},
          counts{lattice.nx + 1 + AFTER, lattice.ny + 1 + AFTER, lattice.nz + 1 + AFTER}
    {
        points.reserve(size_t(counts[0]) * counts[1] * counts[2]);
        for (int i = 0; i < counts[0]; ++i)
            for (int j = 0; j < counts[1]; ++j)
                for (int k = 0; k < counts[2]; ++k)
                    points.push_back(positionOf(controlPoint(lattice, i - 1, j - 1, k - 1)));
    }

    VN_Vector warp(const VN_Vector &point, VN_Vector *derivatives) const
    {
        const AxisWeights x = axes[0].at(point.x), y = axes[1].at(point.y), z = axes[2].at(point.z);
        if (holds(x, /*axis=*/0) && holds(y, /*axis=*/1) && holds(z, /*axis=*/2)) {
            const Float4 *corner =
                &points[(size_t(x.first + 1) * counts[1] + (y.first + 1)) * counts[2] + (z.first + 1)];
            return mix(x, y, z, derivatives, [&](int i, int j, int k) {
                return corner[(int64_t(i) * counts[1] + j) * counts[2] + k];
            });
        }
        return mix(x, y, z, derivatives, [&](int i, int j, int k) {
            return positionOf(controlPoint(lattice, x.first + i, y.first + j, z.first + k));
        });
    }

  private:
    static constexpr int AFTER = 2; // additional points after the grid; there is one before it

    bool holds(const AxisWeights &axisWeights, int axis) const
    {
        return axisWeights.first >= -1 && axisWeights.first + 1 + axisWeights.count <= counts[axis];
    }

    template <class PointAt>
    VN_Vector mix(const AxisWeights &x, const AxisWeights &y, const AxisWeights &z, VN_Vector *derivatives,
                  const PointAt &pointAt) const
    {
        Float4 position = {}, alongX = {}, alongY = {}, alongZ = {};
        for (int i = 0; i < x.count; ++i) {
            Float4 sheet = {}, sheetY = {}, sheetZ = {};
            for (int j = 0; j < y.count; ++j) {
                Float4 line = {}, lineZ = {};
                for (int k = 0; k < z.count; ++k) {
                    const Float4 point = pointAt(i, j, k);
                    line += z.weights[k] * point;
                    if (derivatives)
                        lineZ += z.slopes[k] * point;
                }
                sheet += y.weights[j] * line;
                if (derivatives) {
                    sheetY += y.slopes[j] * line;
                    sheetZ += y.weights[j] * lineZ;
                }
            }
            position += x.weights[i] * sheet;
            if (derivatives) {
                alongX += x.slopes[i] * sheet;
                alongY += x.weights[i] * sheetY;
                alongZ += x.weights[i] * sheetZ;
            }
        }
        if (derivatives) {
            derivatives[0] = vectorOf(alongX * (1 / axes[0].cell));
            derivatives[1] = vectorOf(alongY * (1 / axes[1].cell));
            derivatives[2] = vectorOf(alongZ * (1 / axes[2].cell));
        }
        return vectorOf(position);
    }

    const VN_Lattice &lattice;
    const AxisGrid axes[3];
    const int counts[3];
    std::vector<Float4> points;
};

} // namespace

void VN_latticeTransform(VN_Lattice *lattice, VN_ModelType type, void *source, void *target)
{
    // Damaged files can contain a grid without cells, which can't deform anything.
    if (!lattice || !lattice->points || lattice->nx < 2 || lattice->ny < 2 || lattice->nz < 2)
        return;
    for (const float cell : {lattice->cell.x, lattice->cell.y, lattice->cell.z})
        if (!(std::abs(cell) > 0))
            return;

    const Cage cage(*lattice);
    vn_warpGeometry(
        type, source, target,
        [&](const VN_Vector &point, VN_Vector *derivatives) { return cage.warp(point, derivatives); },
        vn_WarpedWeights::Kept);
}
