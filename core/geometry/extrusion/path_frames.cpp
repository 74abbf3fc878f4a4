#include "core/geometry/extrusion/path_frames.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/geometry/curve_frames.h"
#include "core/geometry/extrusion/extrude.h"
#include "core/geometry/spline.h"
#include "core/system/vector_operators.h"

static VN_Vector unit(VN_Vector v)
{
    VN_vectorNormalize(&v);
    return v;
}

static bool isUnit(const VN_Vector &v)
{
    return dot(v, v) > 0.5f;
}

// ---- Corners

// Scales along the line of the mitre, which is `direction` rotated by `angle` about the corner's axis
void VN_createMatrixZScalingForExtrusion(float result[4][4], VN_Vector axis, VN_Vector direction, float angle,
                                         float maxScale)
{
    constexpr double nearZero = 0.0001;
    VN_matrixCopy(VN_identite, result);
    if (!(dot(axis, axis) > nearZero))
        return;

    float scale = 1;
    if (const double sine = std::sin(double(angle)); sine > nearZero)
        scale = std::min(float(1 / sine), maxScale);

    float turn[4][4], base[4][4], toBase[4][4], stretch[4][4];
    VN_Vector line;
    VN_matrixAxisRotation(angle, &axis, turn);
    VN_vectorMultiplyMatrix(&direction, turn, &line, 1);
    const VN_Vector rows[] = {cross(line, axis), axis, line}, scaling = {1, 1, scale};
    VN_matrixCopy(VN_identite, base);
    for (int i = 0; i < 3; ++i) {
        base[i][0] = rows[i].x;
        base[i][1] = rows[i].y;
        base[i][2] = rows[i].z;
    }
    VN_matrixTranspose(base, toBase);
    VN_matrixScaling(&scaling, stretch);
    VN_matrixMultiply(toBase, stretch, result);
    VN_matrixMultiply(result, base, result);
}

// The scaling is limited by the length of the shorter piece, so that sharp corners don't reach far out. But at a right
// angle, the sweep keeps its width however short the pieces are.
static void mitre(const VN_Vector &before, const VN_Vector &corner, const VN_Vector &next, float matrix[4][4])
{
    constexpr float atRightAngle = std::numbers::sqrt2_v<float>;
    const VN_Vector in = corner - before, out = next - corner;
    VN_createMatrixZScalingForExtrusion(matrix, unit(cross(unit(in), unit(out))), unit(out),
                                        VN_pointsAngle(&before, &corner, &next) / 2,
                                        std::max(std::min(length(in), length(out)), atRightAngle));
}

// ---- The path

void vn_SweepPath::startAlong(VN_Vector towards, VN_Vector beyond)
{
    direction = unit(towards - points[0]);
    reference = unit(beyond - points[0]);
    if (closed) {
        reference = direction;
        direction = unit(unit(points[0] - points.back()) + direction);
    }
}

static VN_Vector directionAt(const vn_SweepPath &path, int i)
{
    const int last = int(path.points.size()) - 1;
    const VN_Vector &here = path.points[i];
    if (i == 0)
        return path.direction;
    const VN_Vector in = unit(here - path.points[i - 1]);
    if (i == last && !path.closed)
        return in;
    return unit(in + unit(path.points[i < last ? i + 1 : 0] - here));
}

// Returns the axes of the first section. The yAxis of the result is `direction`, the Z axis of the profile
static VN_Coordsys firstFrame(const VN_Vector &direction, const VN_Vector &reference, bool *mirrored)
{
    const VN_Vector side = unit(cross(direction, reference));
    *mirrored = isUnit(side);
    if (*mirrored)
        return {cross(direction, side), direction, side};

    float align[4][4];
    VN_matrixZAlign(&direction, align);
    const VN_Vector x = {align[0][0], align[1][0], align[2][0]};
    return {unit(x - dot(x, direction) * direction), direction, {}};
}

// On a mitred path, the frames are carried from a corner to the middle of the next piece and on to the next corner, so
// that each piece is a straight bar with mitred ends. *step is the distance in the result between the frames of two
// points
static std::vector<VN_Coordsys> transportedAxes(const vn_SweepPath &path, int *step, bool *mirrored)
{
    // A closed path gets its first point once more at the end, where the frames have to match.
    const int count = int(path.points.size()), last = path.closed ? count : count - 1;
    *step = path.mitred ? 2 : 1;
    std::vector<VN_Coordsys> axes(size_t(last) * size_t(*step) + 1);
    for (int i = 0; i <= last; ++i) {
        axes[size_t(i) * *step].yAxis = i < count ? directionAt(path, i) : path.direction;
        if (path.mitred && i < last)
            axes[size_t(i) * 2 + 1].yAxis = unit(path.points[(i + 1) % count] - path.points[i]);
    }
    vn_framesMendTangents(axes.data(), last * *step);
    axes[0] = firstFrame(axes[0].yAxis, path.reference, mirrored);
    vn_transportFrames(axes.data(), last * *step, path.closed);
    return axes;
}

std::vector<vn_PathFrame> vn_pathFrames(const vn_SweepPath &path, bool *mirrored)
{
    const int count = int(path.points.size());
    if (count < 2)
        return {};

    int step;
    const std::vector<VN_Coordsys> carried = transportedAxes(path, &step, mirrored);
    std::vector<vn_PathFrame> frames(count);
    for (int i = 0; i < count; ++i) {
        const VN_Vector &position = path.points[i];
        const VN_Coordsys &axes = carried[size_t(i) * step];
        const VN_Vector rows[] = {axes.xAxis, *mirrored ? axes.zAxis : -axes.zAxis, axes.yAxis};
        float(&matrix)[4][4] = frames[i].matrix;
        VN_matrixCopy(VN_identite, matrix);
        for (int k = 0; k < 3; ++k) {
            matrix[k][0] = rows[k].x;
            matrix[k][1] = rows[k].y;
            matrix[k][2] = rows[k].z;
        }
        if (path.mitred && (path.closed || (i > 0 && i < count - 1))) {
            float stretch[4][4];
            mitre(path.points[(i + count - 1) % count], position, path.points[(i + 1) % count], stretch);
            VN_matrixMultiply(matrix, stretch, matrix);
        }
        matrix[3][0] = position.x;
        matrix[3][1] = position.y;
        matrix[3][2] = position.z;
    }
    return frames;
}
