/*
 * Computes how much each key of a shape or cluster counts at a given time, and gives access to the
 * points of a geometry so that they can be blended with these factors. The factors come from a
 * position among the keys, linear or cardinal, or from the weight curves. vn_BlendPoints turns the
 * points of a geometry into rows of doubles and writes such rows back. vn_canBlendPoints tells
 * beforehand whether two geometries match, and vn_pointsMoved brings dependent data up to date
 * after the last write.
 */
#include "core/deform/key_blend.h"

#include <algorithm>
#include <cmath>

#include "core/anim/updlist/update_node.h"
#include "core/deform/key_series.h"
#include "core/deform/shape.h"
#include "core/geometry/face.h"
#include "core/geometry/folded_mesh.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/system/parallel.h"

static constexpr double SMALLEST = 0.00001; // for weights of keys and of NURBS points

// ---- Factors of the keys

void vn_getCardinalCoeff(float t, float *t2, float *t3, float *c0, float *c1, float *c2, float *c3)
{
    *t2 = t * t;
    *t3 = *t2 * t;
    *c0 = -0.5f * *t3 + *t2 - 0.5f * t;
    *c1 = 1.5f * *t3 - 2.5f * *t2 + 1.0f;
    *c2 = -1.5f * *t3 + 2.0f * *t2 + 0.5f * t;
    *c3 = 0.5f * *t3 - 0.5f * *t2;
}

// Points that are equal in all keys must not move by rounding, so the second factor is 1 minus the others.
static vn_KeyBlend cardinalBlend(int from, int to, int last, float t)
{
    // With only two keys, both ends are imaginary and the result is linear: at t 0.5, c0 and c3
    // are -0.0625 and c2 is 0.5625, so both keys get 0.5625 - 0.0625 = 0.5. A blend can thus name
    // the same key twice, and its factors have to be added up.
    float t2, t3, c0, c1, c2, c3;
    vn_getCardinalCoeff(t, &t2, &t3, &c0, &c1, &c2, &c3);
    const int before = std::max(from - 1, 0), after = std::min(to + 1, last);

    // Beyond an end, the spline continues to an imaginary key: 2 from - 2 to + after, or 2 to - 2 from + before.
    double first = c0, third = c2, fourth = c3;
    if (before == from)
        first = 0, third -= 2.0 * c0, fourth += c0;
    // Subtracts instead of setting 0, because with two keys the fourth factor already holds c0
    // from the other end.
    if (after == to)
        fourth -= c3, third += 2.0 * c3, first += c3;

    return {{before, first}, {from, 1.0 - first - third - fourth}, {to, third}, {after, fourth}};
}

vn_KeyBlend vn_blendAt(float position, int nbKeys, bool cardinal)
{
    if (nbKeys < 1 || !std::isfinite(position))
        return {};

    // Rounds towards 0, so that positions between -1 and 0 extrapolate the first two keys.
    const float truncated = std::trunc(position), t = position - truncated, last = float(nbKeys - 1);
    // Clamps before the conversion to int, which is undefined for values out of range. With 3
    // keys, position -0.5 gives keys 0 and 1 with t -0.5, so the linear factors are 1.5 and -0.5.
    // Position 2.5 gives key 2 twice, and the linear blend stays at that key.
    const int from = int(std::clamp(truncated, 0.0f, last)), to = int(std::clamp(truncated + 1, 0.0f, last));
    if (cardinal)
        return cardinalBlend(from, to, nbKeys - 1, t);
    if (from == to || t == 0)
        return {{from, 1.0}};
    return {{from, 1.0 - t}, {to, t}};
}

vn_KeyBlend vn_blendByWeights(const vn_KeySeries &series, int nbKeys, float time, bool relative)
{
    vn_KeyBlend blend;
    double sum = 0;
    fcurve *fcv = vn_seriesFirstWeightCurve(series);
    for (int key = 0; fcv && key < nbKeys; ++key, fcv = vn_seriesNextWeightCurve(series)) {
        const double weight = vn_drivenValue(fcv, time);
        // A NaN weight fails both comparisons, so its key is left out like one with a weight near
        // 0.
        if (weight > SMALLEST || (relative && weight < -SMALLEST)) {
            blend.push_back({key, weight});
            sum += weight;
        }
    }

    if (!std::isfinite(sum))
        return {};
    // Weights 1 and 3 become 0.25 and 0.75. The sum can't be 0 here, since each weight that was
    // kept is above SMALLEST.
    if (!relative)
        for (vn_KeyFactor &each : blend)
            each.factor /= sum;
    return blend;
}

// ---- Points

bool vn_canBlendPoints(VN_ModelType type, void *a, void *b)
{
    // For meshes only the counts are compared, not which vertices each polygon uses.
    if (a && b && type == VN_MODELTYPE_MESH) {
        const auto *one = static_cast<const VN_Mesh *>(a), *other = static_cast<const VN_Mesh *>(b);
        return one->nbVertices == other->nbVertices && one->nbPolygons == other->nbPolygons;
    }

    vn_PointRun one, other;
    int runIndex = 0;
    for (; vn_pointRun(a, type, runIndex, &one); ++runIndex)
        if (!vn_pointRun(b, type, runIndex, &other) || one.count != other.count ||
            one.rational != other.rational)
            return false;
    // Both must run out of runs at the same index, and a geometry without runs can't be blended.
    if (runIndex == 0 || vn_pointRun(b, type, runIndex, &other))
        return false;

    // Patches of 3 by 4 and 4 by 3 points have equal counts, but their rows don't correspond.
    return type != VN_MODELTYPE_PATCH ||
           static_cast<VN_Patch *>(a)->uNbPoints == static_cast<VN_Patch *>(b)->uNbPoints;
}

void vn_pointsMoved(VN_ModelType type, void *geometry, bool newKnots)
{
    switch (type) {
    case VN_MODELTYPE_MESH:
        vn_meshChanged(static_cast<VN_Mesh *>(geometry));
        break;
    case VN_MODELTYPE_PATCH:
        VN_patchComputeSurface(static_cast<VN_Patch *>(geometry));
        break;
    case VN_MODELTYPE_SPLINE:
        VN_splineTouch(static_cast<VN_Spline *>(geometry));
        break;
    case VN_MODELTYPE_NURBS_CURVE:
        if (newKnots)
            VN_knotsCrvReparametrization(static_cast<__VN_NurbsCrv *>(geometry));
        break;
    case VN_MODELTYPE_NURBS_SURFACE:
        VN_nurbsCapping(static_cast<VN_NurbsSrf *>(geometry));
        if (newKnots)
            VN_knotsSrfReparametrization(static_cast<VN_NurbsSrf *>(geometry));
        break;
    default:
        break;
    }
}

vn_BlendPoints::vn_BlendPoints(void *geometry, VN_ModelType type, int runIndex)
{
    auto *mesh = type == VN_MODELTYPE_MESH ? static_cast<VN_Mesh *>(geometry) : nullptr;
    if (mesh && vn_meshIsFolded(mesh)) {
        points.first = const_cast<char *>(reinterpret_cast<const char *>(vn_foldedPoints(mesh)));
        points.stride = sizeof(VN_Vector);
        points.count = mesh->nbVertices;
        nbValues = 3;
        return;
    }
    // The width stays 0 if there is nothing to blend.
    if (!vn_pointRun(geometry, type, runIndex, &points) || points.count == 0)
        return;

    if (points.rational) {
        nbValues = 4;
        if (type == VN_MODELTYPE_NURBS_SURFACE)
            surface = static_cast<VN_NurbsSrf *>(geometry);
        else
            curve = type == VN_MODELTYPE_FACE ? &static_cast<VN_Face *>(geometry)->nurbsCurves[runIndex]
                                              : static_cast<__VN_NurbsCrv *>(geometry);
    } else if (type == VN_MODELTYPE_SPLINE || type == VN_MODELTYPE_FACE) {
        nbValues = 9;
        // From here on, at(i) is the in-handle, and nine floats from there reach to the end of the
        // out-handle.
        points.first -= sizeof(VN_Vector); // the in-handle is stored before the position
    } else {
        nbValues = 3;
    }
}

void vn_BlendPoints::read(int i, double *values) const
{
    if (points.rational) {
        const auto &point = *reinterpret_cast<const VN_NurbsPoint *>(at(i));
        // The position is stored multiplied by the weight: x 6 with weight 2 is read as 3. Weight
        // 0 would divide by 0, so 1 is used instead.
        const double w = point.w != 0 ? point.w : 1.0;
        values[0] = point.x / w;
        values[1] = point.y / w;
        values[2] = point.z / w;
        values[3] = std::max(point.w, SMALLEST);
    } else {
        std::copy_n(reinterpret_cast<const float *>(at(i)), nbValues, values);
    }
}

void vn_BlendPoints::write(int i, const double *values) const
{
    if (curve) {
        // The move call below takes only a position, so the weight is stored separately, and
        // first.
        curve->points[i].w = std::max(values[3], SMALLEST);
        VN_nurbsCrvMovePoint(curve, i, values[0], values[1], values[2]);
    } else if (surface) {
        VN_nurbsSrfMovePointNoCap(surface, i, values[0], values[1], values[2], std::max(values[3], SMALLEST));
    } else {
        std::transform(values, values + nbValues, reinterpret_cast<float *>(at(i)),
                       [](double value) { return float(value); });
    }
}

void vn_BlendPoints::inPieces(const std::function<void(int first, int last)> &work) const
{
    constexpr int PIECE = 8192;
    // Pieces can run at the same time, so `work` must not share buffers between its calls.
    if (points.rational)
        work(0, count());
    else
        VN_parallelFor(count(), PIECE, [&](int64_t first, int64_t last) { work(int(first), int(last)); });
}
