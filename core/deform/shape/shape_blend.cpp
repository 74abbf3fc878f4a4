// Blends keys into shape 0, in place.

#include <algorithm>
#include <atomic>

#include "core/deform/key_blend.h"
#include "core/deform/key_series.h"
#include "core/deform/shape.h"
#include "core/geometry/face.h"
#include "core/geometry/folded_mesh.h"
#include "core/geometry/nurbs.h"
#include "core/model/model.h"
#include "core/system/parallel.h"

namespace
{
// A geometry and its factors: one for the positions and normals, one for the weights of NURBS points
struct BlendedShape {
    void *geometry;
    double factor, weight;
};
} // namespace

// Blends one run of points into result. The sources are opened with the same runIndex, so point i
// must mean the same point in all parts; collectKeys has checked the keys for that.
static void blendRun(VN_ModelType type, const std::vector<BlendedShape> &parts, int runIndex,
                     const vn_BlendPoints &result)
{
    std::vector<vn_BlendPoints> sources;
    for (const BlendedShape &part : parts)
        sources.emplace_back(part.geometry, type, runIndex);

    // For NURBS, the first three coordinates use factor and the one after them uses weight. Other
    // types use factor for the full width.
    const int width = result.width(), nbCoordinates = result.isNurbs() ? 3 : width;
    result.inPieces([&](int first, int last) {
        for (int i = first; i < last; ++i) {
            double sum[vn_BlendPoints::MOST] = {}, point[vn_BlendPoints::MOST];
            for (size_t k = 0; k < parts.size(); ++k) {
                sources[k].read(i, point);
                for (int n = 0; n < nbCoordinates; ++n)
                    sum[n] += parts[k].factor * point[n];
                if (nbCoordinates < width)
                    sum[nbCoordinates] += parts[k].weight * point[nbCoordinates];
            }
            result.write(i, sum);
        }
    });
}

// Curves of a face are blended as they are stored, with coordinates times weight.
static void blendFaceCurve(const std::vector<BlendedShape> &parts, int runIndex, __VN_NurbsCrv *result)
{
    // The loop trusts the point count of the result, so each part needs at least as many points in
    // this curve.
    for (int i = 0; i < result->dir.noPoints; ++i) {
        VN_NurbsPoint sum = {};
        for (const BlendedShape &part : parts) {
            const VN_NurbsPoint &point =
                static_cast<VN_Face *>(part.geometry)->nurbsCurves[runIndex].points[i];
            sum.x += part.factor * point.x;
            sum.y += part.factor * point.y;
            sum.z += part.factor * point.z;
            sum.w += part.factor * point.w;
        }
        // The sums are coordinates times weight and must be divided by the blended weight. With
        // factors 0.5, x 2 at weight 1 and x 6 at weight 3 give 4 / 2 = 2. The lower limit
        // prevents a division by zero.
        const double w = std::max(sum.w, 0.00001);
        result->points[i].w = w;
        VN_nurbsCrvMovePoint(result, i, sum.x / w, sum.y / w, sum.z / w);
    }
}

namespace
{
struct NormalsPart {
    vn_CornerNormals normals;
    double factor;
};
} // namespace

// The number of polygons before the first one whose number of corners differs
static int nbLikePolygons(const std::vector<NormalsPart> &parts, const VN_Mesh *result)
{
    // Starts at the full count and is only ever lowered, to the smallest index found in any piece.
    std::atomic<int64_t> end = result->nbPolygons;
    VN_parallelFor(result->nbPolygons, 1 << 15, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            for (const NormalsPart &part : parts)
                if (part.normals.nbCorners(int(i)) != result->polygons[i].nbNodes) {
                    // An atomic minimum: a failed exchange loads the present value into former,
                    // and the loop ends once i is no longer smaller. If pieces find 70000 and
                    // 40000, the result is 40000 in either order.
                    for (int64_t former = end; i < former && !end.compare_exchange_weak(former, i);) {
                    }
                    // Later polygons of this piece have higher indices and can't lower the
                    // minimum.
                    return;
                }
    });
    return int(end);
}

static void blendNormals(const std::vector<BlendedShape> &keys, VN_Mesh *result)
{
    // The result needs normals of its own at each corner before the loop below can write to them.
    vn_meshNeedCornerNormals(result);
    std::vector<NormalsPart> parts;
    for (const BlendedShape &key : keys)
        parts.push_back({vn_CornerNormals(static_cast<VN_Mesh *>(key.geometry)), key.factor});
    // Stops before the first polygon whose corners differ, because at(i, n) needs corner n in
    // every part. The polygons from there on keep the normals they have.
    VN_parallelFor(nbLikePolygons(parts, result), 4096, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            for (int n = 0; n < result->polygons[i].nbNodes; ++n) {
                // Summed in double and rounded to float once. The sum is stored without being
                // scaled to length 1: half of (1, 0, 0) and half of (0, 1, 0) give (0.5, 0.5, 0).
                double x = 0, y = 0, z = 0;
                for (const NormalsPart &part : parts) {
                    const VN_Vector &normal = part.normals.at(int(i), n);
                    x += part.factor * normal.x;
                    y += part.factor * normal.y;
                    z += part.factor * normal.z;
                }
                result->polygons[i].nodes[n].normal = {float(x), float(y), float(z)};
            }
    });
}

// Writes the blend into shape 0 run by run until vn_pointRun finds no more. Callers must have
// checked all parts before, since nothing is undone here.
static bool blend(const __VN_Model *model, const std::vector<BlendedShape> &parts)
{
    void *result = model->data[0];
    vn_PointRun points;
    // Rational curves of a face are blended only with linear interpolation; in the other modes
    // they stay as they are.
    for (int runIndex = 0; vn_pointRun(result, model->type, runIndex, &points); ++runIndex)
        if (model->type != VN_MODELTYPE_FACE || !points.rational)
            blendRun(model->type, parts, runIndex, vn_BlendPoints(result, model->type, runIndex));
        else if (model->shapeInterp == VN_SHAPES_LINEAR)
            blendFaceCurve(parts, runIndex, &static_cast<VN_Face *>(result)->nurbsCurves[runIndex]);
    if (model->type == VN_MODELTYPE_MESH)
        blendNormals(parts, static_cast<VN_Mesh *>(result));

    // Must come after all runs are written, as it takes the finished geometry.
    vn_pointsMoved(model->type, result,
                   model->shapeInterp == VN_SHAPES_CARDINAL ? VN_KEEP_KNOTS : VN_UPDATE_KNOTS);
    return true;
}

// False: the points of a key don't match shape 0
static bool collectKeys(const __VN_Model *model, const vn_KeyBlend &keys, std::vector<BlendedShape> *parts)
{
    // Keys count from 0, but data[0] is the visible shape, so key 2 is data[3]. On a mismatch,
    // parts may already hold some keys, and the caller must not use it.
    for (auto [key, factor] : keys) {
        void *geometry = model->data[key + 1];
        if (!vn_canBlendPoints(model->type, geometry, model->data[0]))
            return false;
        parts->push_back({geometry, factor, factor});
    }
    return !keys.empty();
}

bool vn_shapesBlendAt(__VN_Model *model, float position)
{
    const bool cardinal = model->shapeInterp == VN_SHAPES_CARDINAL;
    std::vector<BlendedShape> parts;
    // Blending starts only after all keys have been checked, which keeps shape 0 unchanged on
    // failure.
    return collectKeys(model, vn_blendAt(position, model->nbdef - 1, cardinal), &parts) &&
           blend(model, parts);
}

bool vn_shapesBlendByWeights(__VN_Model *model, float time)
{
    const vn_KeySeries series = vn_shapeSeries(model);
    // The rest geometry has to match shape 0 even if the weights are not relative.
    if (!series || model->nbdef < 2 || !vn_canBlendPoints(model->type, model->orgdef, model->data[0]))
        return false;

    const bool relative = model->shapeWeight != 0;
    const vn_KeyBlend keys = vn_blendByWeights(series, model->nbdef - 1, time, relative);
    std::vector<BlendedShape> parts;
    // collectKeys also returns false for an empty blend. With relative weights that is valid: no
    // key contributes, and shape 0 goes back to the rest geometry.
    if (!collectKeys(model, keys, &parts) && !(relative && keys.empty()))
        return false;

    // With relative weights, each key adds its offset from the rest geometry. But the weights of NURBS points are added
    // in full.
    if (relative) {
        // Offsets from the rest are turned into one weighted sum. Factors 0.3 and 0.5 leave 0.2
        // for the rest, and 0.2 R + 0.3 A + 0.5 B equals R + 0.3 (A - R) + 0.5 (B - R). If the
        // factors exceed 1 in total, the rest gets a negative factor.
        double rest = 1;
        for (const BlendedShape &part : parts)
            rest -= part.factor;
        parts.push_back({model->orgdef, rest, 1});
    }
    return blend(model, parts);
}
