/*
 * Moves the points of a geometry by weighted shares of one translation, rotation or scaling, and
 * keeps the data that a drag needs for each model. A tag is allocated empty, filled with a copy of
 * the geometry and a record per point, and later freed with both. The apply functions hand a rule
 * for one position to a shared walk, which steps through points and records side by side, so both
 * must have the same points in the same order. Only translation treats splines with mirrored keys
 * separately. A sampled curve turns distances into weights.
 */
#include "core/deform/proportion.h"

#include <algorithm>
#include <cmath>
#include <stdlib.h>

#include "core/deform/envelope.h"
#include "core/geometry/face.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/spline.h"
#include "core/model/control_points.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"

VN_ProportionSettings vn_proportion = {.limit = 1,
                                       .profile = {0.333f, 0.666f, 0.666f, 0.333f, 1, 0},
                                       .connected = 0,
                                       .taggedOnly = 0,
                                       .inWorld = 1,
                                       .byRows = 0,
                                       .elliptic = 0,
                                       .nbU = 1,
                                       .nbV = 1};

// ---- The falloff

vn_ProportionProfile::vn_ProportionProfile(const VN_ProportionSettings &settings) : limit(settings.limit)
{
    // Distances are divided by the limit, so the curve runs from x = 0 to x = 1. Entry 4 isn't
    // read, since the end is fixed at 1. With the initial profile, the coefficients are about 0,
    // 1, 0, 0 for x and 1, -1, 0, 0 for y, so the weight falls almost in a straight line.
    const float *p = settings.profile;
    const float x1 = p[0] / limit, y1 = p[1], x2 = p[2] / limit, y2 = p[3], y3 = p[5];
    // The polynomials of the curve, from the constant term on
    const float y[4] = {1, 3 * y1 - 3, 3 - 6 * y1 + 3 * y2, 3 * y1 - 3 * y2 + y3 - 1};
    // For each hundredth of the limit, finds the curve parameter t where x has this value and
    // stores the y there. The slack around 0 to 1 keeps roots at the ends that rounding has pushed
    // outside. Without a usable root the entry stays 0; of several, the last one counts.
    for (int i = 0; i <= 100; ++i) {
        float x[4] = {0, 3 * x1, 3 * x2 - 6 * x1, 3 * x1 - 3 * x2 + 1}; // not const: the solver changes them
        float roots[3];
        const int count = VN_solveCubic(x, roots, float(i) / 100);
        table[i] = 0;
        for (int k = 0; k < count; ++k)
            if (const float t = roots[k]; t > -0.01f && t < 1.01f)
                table[i] = ((y[3] * t + y[2]) * t + y[1]) * t + y[0];
    }
}

float vn_ProportionProfile::weight(float distance) const
{
    // Distances beyond the limit get the last entry. The cap at 99 keeps before + 1 inside the
    // table even at 100 percent. With limit 2, distance 1.01 is 50.5 percent, the mean of entries
    // 50 and 51.
    const float percent = std::clamp(distance * 100 / limit, 0.0f, 100.0f);
    const int before = std::min(int(percent), 99);
    return table[before] + (table[before + 1] - table[before]) * (percent - float(before));
}

// ---- The models of a drag

VN_ProporTag *VN_propTagAllocate(int count)
{
    return count > 0 ? static_cast<VN_ProporTag *>(VN_calloc(size_t(count), sizeof(VN_ProporTag))) : nullptr;
}

static bool hasTaggedPoint(void *geometry, VN_ModelType type)
{
    vn_PointRun run;
    for (int i = 0; vn_pointRun(geometry, type, i, &run); ++i)
        for (int k = 0; k < run.count; ++k)
            if (vn_isTagged(run, k))
                return true;
    return false;
}

void VN_propTagInit(__VN_Model *model, VN_ProporTag *tags, int index)
{
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    // An early return leaves the entry as it was allocated, so vn_propTagsFree can still go over
    // it.
    if (!kind || !model->data)
        return;

    // The geometry that transforms edit
    const bool isSkin = model->type != VN_MODELTYPE_FACE && VN_envelopActive(model);
    void *geometry = isSkin ? model->definition : model->data[model->curdef];
    if (!hasTaggedPoint(geometry, model->type))
        return;
    // The members are evaluated from left to right, so the copy is made before
    // vn_proportionOfTagged marks points as moved in the model. The other way round, these marks
    // could get into the copy.
    tags[index] = {/*active=*/1, {0, 0, 0}, model->type, kind->copy(geometry), vn_proportionOfTagged(model)};
}

// The count must be the one used for the allocation. Each copy is disposed of by the type stored
// in its tag, so the models themselves aren't needed here. A null array is accepted.
void vn_propTagsFree(VN_ProporTag **tags, int count)
{
    for (int i = 0; *tags && i < count; ++i) {
        const VN_ProporTag &tag = (*tags)[i];
        if (tag.saved)
            vn_geometryKind(tag.type)->dispose(tag.saved);
        free(tag.proportion);
    }
    free(*tags);
    *tags = nullptr;
}

// ---- Moves

static VN_Vector &vectorAt(char *bytes)
{
    return *reinterpret_cast<VN_Vector *>(bytes);
}

static void setNurbsPoint(void *geometry, VN_ModelType type, int runIndex, int index, const VN_Vector &to)
{
    if (type == VN_MODELTYPE_NURBS_SURFACE) {
        auto *srf = static_cast<VN_NurbsSrf *>(geometry);
        // The caps are left alone here, because moveFollowers rebuilds them once after the last
        // point. The point's own w is passed on unchanged.
        VN_nurbsSrfMovePointNoCap(srf, index, to.x, to.y, to.z, srf->points[index].w);
        return;
    }
    auto *curve = type == VN_MODELTYPE_FACE ? &static_cast<VN_Face *>(geometry)->nurbsCurves[runIndex]
                                            : static_cast<__VN_NurbsCrv *>(geometry);
    VN_nurbsCrvMovePoint(curve, index, to.x, to.y, to.z);
}

// The curve that contains the keys of a run; null: the run has other points
static const VN_Spline *splineOf(void *geometry, VN_ModelType type, int runIndex)
{
    if (type == VN_MODELTYPE_SPLINE)
        return static_cast<VN_Spline *>(geometry);
    const auto *face = type == VN_MODELTYPE_FACE ? static_cast<VN_Face *>(geometry) : nullptr;
    if (!face || !face->isSpline)
        return nullptr;
    // Run 0 is the outer contour, so the hole of run n has index n - 1.
    return runIndex == 0 ? &face->contour : &face->holes[runIndex - 1];
}

// Calls position = move(record, position) for each point that follows. Also moves handles, if they shape the curve or
// `allHandles` is set
template <class Move>
static void moveFollowers(const VN_Proportion *records, VN_ModelType type, void *geometry, bool allHandles,
                          Move move)
{
    vn_PointRun points;
    for (int runIndex = 0; vn_pointRun(geometry, type, runIndex, &points);
         records += points.count, ++runIndex) {
        const VN_Spline *spline = splineOf(geometry, type, runIndex);
        // Scaling sets allHandles, so it changes the handles of other curve types too; moves and
        // rotations leave those where they are.
        const bool withHandles = spline && (allHandles || spline->type == VN_SPLINETYPE_BEZIER);
        for (int i = 0; i < points.count; ++i) {
            const VN_Proportion &record = records[i];
            if (!(record.flags & VN_PROPORTION_FOLLOWS))
                continue;
            // Rational points aren't changed in place: the position is read, moved and then stored
            // by the NURBS functions.
            if (points.rational) {
                setNurbsPoint(geometry, type, runIndex, i, move(record, vn_readPosition(points, i)));
                continue;
            }
            char *address = vn_pointAt(points, i);
            for (const int handle : {-1, 0, 1})
                if (handle == 0 || withHandles) {
                    // This relies on the layout of a key, with one handle directly before the
                    // position and the other directly after it. Handles use the record of their
                    // key, so all three get the same weight.
                    VN_Vector &moved = vectorAt(address + handle * int(sizeof(VN_Vector)));
                    moved = move(record, moved);
                }
        }
    }
    if (type == VN_MODELTYPE_NURBS_SURFACE)
        VN_nurbsCapping(static_cast<VN_NurbsSrf *>(geometry));
}

// For curves with mirrored keys: these keys move symmetrically, and each half cycle of the pattern moves the rest of
// the curve by one more step.
static void moveMirrored(const VN_Proportion *records, uint16_t plane, VN_Spline *spline,
                         const VN_Vector &offset)
{
    const auto moveKey = [&](VN_SplineKey &key, const VN_Vector &by) {
        key.position += by;
        if (spline->type == VN_SPLINETYPE_BEZIER) {
            key.inHandle += by;
            key.outHandle += by;
        }
    };

    int halfCycles = 0;
    float lastSide = 0;
    for (int i = 0; i < spline->nbKey; ++i) {
        VN_SplineKey &key = spline->keys[i];
        if (records[i].flags & VN_PROPORTION_FOLLOWS) {
            const float side = records[i].flags & VN_PROPORTION_ODD ? -1.0f : 1.0f;
            // A half cycle begins when a tagged or mirroring key lies on another side than the
            // last such key. As lastSide starts at 0, the first one always counts: sides 1, 1, -1,
            // -1, 1 give 1, 1, 2, 2, 3.
            if (key.flags & (VN_POINT_TAGGED | VN_POINT_MIRRORS) && side != lastSide) {
                lastSide = side;
                ++halfCycles;
            }
            // The key's own move leaves out the component along which the pattern advances, since
            // that is added below. For MIRROR_1 with offset (2, 1, 0) and weight 1, an odd key in
            // half cycle 2 moves by (0, -1, 0) and then by (4, 0, 0).
            const VN_Vector ownOffset = offset * records[i].weight;
            if (plane == VN_PROPORTION_MIRROR_0)
                moveKey(key, {0, ownOffset.y, side * ownOffset.z});
            else if (plane == VN_PROPORTION_MIRROR_1)
                moveKey(key, {0, side * ownOffset.y, ownOffset.z});
            else
                moveKey(key, {side * ownOffset.x, ownOffset.y, 0});
        }
        // This also applies to keys that don't follow; otherwise the curve would be torn apart
        // between the half cycles.
        if (plane == VN_PROPORTION_MIRROR_2)
            moveKey(key, {0, 0, float(halfCycles) * offset.z});
        else
            moveKey(key, {float(halfCycles) * offset.x, 0, 0});
    }
}

// The plane of the first mirrored key is used for the whole curve.
static uint16_t mirrorPlane(const VN_Proportion *records, int count)
{
    for (int i = 0; i < count; ++i)
        for (const uint16_t plane : {VN_PROPORTION_MIRROR_0, VN_PROPORTION_MIRROR_1, VN_PROPORTION_MIRROR_2})
            if (records[i].flags & plane)
                return plane;
    return 0;
}

void VN_applyProportion(VN_Proportion *records, VN_ModelType type, void *geometry, VN_Vector from,
                        VN_Vector to)
{
    const VN_Vector offset = to - from;
    // The cast comes before the type test, but the pointer is used only if the geometry is a
    // spline.
    if (auto *spline = static_cast<VN_Spline *>(geometry); type == VN_MODELTYPE_SPLINE)
        if (const uint16_t plane = mirrorPlane(records, spline->nbKey))
            return moveMirrored(records, plane, spline, offset);

    moveFollowers(records, type, geometry, /*allHandles=*/false,
                  [&](const VN_Proportion &record, const VN_Vector &position) {
                      return position + offset * record.weight;
                  });
}

void VN_applyProportionRot(__VN_Grafport *view, VN_Proportion *records, VN_ModelType type, void *geometry,
                           VN_Vector angles, const float matrix[4][4])
{
    // Keeps the last matrix, since tagged points often follow each other and have the same weight.
    float turn[4][4], weight = NAN;
    moveFollowers(records, type, geometry, /*allHandles=*/false,
                  [&](const VN_Proportion &record, VN_Vector position) {
                      // NAN differs from every number, so the first point always computes a
                      // matrix. The angles are weighted, not the matrix: at weight 0.5, a turn of
                      // 90 degrees becomes a true turn of 45.
                      if (record.weight != weight) {
                          weight = record.weight;
                          const VN_Vector ownAngles = angles * weight;
                          VN_matrixRotationReferTag(view, &ownAngles, matrix, turn);
                      }
                      VN_vectorMultiplyMatrix(&position, turn, &position, /*count=*/1);
                      return position;
                  });
}

void VN_applyProportionScl(VN_Proportion *records, VN_ModelType type, void *geometry, VN_Vector scale)
{
    moveFollowers(records, type, geometry, /*allHandles=*/true,
                  [&](const VN_Proportion &record, const VN_Vector &position) {
                      // Blends between 1 and the full scaling, so weight 0 leaves a point in
                      // place. With scaling 3 and weight 0.5 the factor is 2.
                      const auto factor = [&](float scaling) { return 1 + record.weight * (scaling - 1); };
                      return VN_Vector{position.x * factor(scale.x), position.y * factor(scale.y),
                                       position.z * factor(scale.z)};
                  });
}
