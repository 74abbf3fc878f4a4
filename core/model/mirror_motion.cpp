// The keys of a mirror image. Below the root all values are mirrored along Z (mirror.cpp). The root has no father, so
// its keys are those of the original in the world, mirrored at the plane. So are keys for the goals of chains.

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve/frame_keys.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/path.h"
#include "core/anim/path/path_item.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/mirror_motion.h"
#include "core/model/model.h"
#include "core/system/matrix.h"
#include "core/system/vector.h"
#include "core/system/vector_operators.h"

// Rotation curves hold degrees while vrot holds radians, so values are converted on the way in and
// out.
static constexpr float DEGREES = float(180 / M_PI);

namespace
{
// The curves of x, y and z, and the model's own values for axes without a curve
struct Curves {
    std::array<fcurve *, 3> axes;
    VN_Vector own;

    bool any() const { return axes[0] || axes[1] || axes[2]; }
    VN_Vector at(int frame) const
    {
        VN_Vector value = own;
        // An axis with a curve takes its value from there and the others keep own, so own must be
        // in the unit of the curves. The index relies on x, y and z lying next to each other.
        for (int i = 0; i < 3; ++i)
            if (axes[size_t(i)])
                (&value.x)[i] = VN_fcurveFrameValue(axes[size_t(i)], frame);
        return value;
    }
};

using Rule = vn_MirrorRule;
using Rules = std::array<Rule, 3>;

// A range of frames with both ends included. It starts out empty, with last below first, so a loop
// over it runs zero times when no curve has keys.
struct Frames {
    int first = 0, last = -1;

    void add(const fcurve *fcv)
    {
        if (!fcv || fcv->nbKeys < 1)
            return;
        const int start = VN_fkeyFrame(fcv->keys), end = VN_fkeyFrame(fcv->keys + fcv->nbKeys - 1);
        // While the range is empty, start replaces first, since the minimum would keep frame 0.
        // Keys from 10 to 50 give 10 to 50, and further keys from 5 to 30 widen this to 5 to 50.
        first = last < first ? start : std::min(first, start);
        last = std::max(last, end);
    }
};
using Placement = std::function<VN_Vector(int frame)>;
} // namespace

static Curves curvesOf(const __VN_Model *model, int relation, VN_Vector own)
{
    Curves curves = {{}, own};
    if (__VN_Elem *elem = vn_elementOf(model))
        VN_getFcvTriplet(elem, &curves.axes[0], &curves.axes[1], &curves.axes[2], VN_RELGR_TRANSFO, relation);
    return curves;
}

// Curves without a rule are left alone, as lines may be shorter than three. A slope takes only the
// factor, because an offset moves the whole curve without tilting it: with {-1, 180} a key of 30
// with slope 2 becomes 150 with slope -2.
static void changeKeys(const std::array<fcurve *, 3> &curves, std::span<const vn_MirrorRule> lines)
{
    for (size_t i = 0; i < lines.size(); ++i) {
        fcurve *fcv = curves[i];
        if (!fcv)
            continue;
        vn_eachKey(fcv, [&](VN_Fcvkey &key) {
            key.value = key.value * lines[i].factor + lines[i].offset;
            key.leftSlope *= lines[i].factor;
            key.rightSlope *= lines[i].factor;
        });
        VN_fcvMinMaxValue(fcv);
        vn_fcurveSetChanged(fcv);
    }
}

static void change(const Curves &curves, const Rules &lines)
{
    changeKeys(curves.axes, lines);
}

// The triplet is looked up by group and attribute, so the group has to be found first. An axis
// without a curve stays null, which changeKeys skips.
std::array<fcurve *, 3> vn_MirroredValues::curvesOf(__VN_Elem *elem) const
{
    std::array<fcurve *, 3> curves = {};
    int group = 0;
    VN_reldictGetRelChapGrp(&VN_RD, attribute, &group);
    VN_getFcvTriplet(elem, &curves[0], &curves[1], &curves[2], group, attribute);
    return curves;
}

// Changes the stored values in place and the keys by the same rules, so both still agree. A second
// call would apply the rules again.
void vn_MirroredValues::mirror(__VN_Elem *elem) const
{
    for (size_t i = 0; i < lines.size(); ++i)
        values[i] = imageOf(i);
    changeKeys(curvesOf(elem), lines);
}

// Sets a key at each frame, for values that depend on each other
static void sample(__VN_Model *image, Curves curves, int firstType, Frames frames,
                   const Placement &positionAt)
{
    // All values are worked out before any curve is touched. positionAt may read the very curves
    // that are replaced below, and a mirrored x can depend on the former x, y and z.
    std::vector<VN_Vector> values;
    for (int frame = frames.first; frame <= frames.last; ++frame)
        values.push_back(positionAt(frame));
    __VN_Elem *elem = vn_elementOf(image);
    for (int i = 0; i < 3 && elem && !values.empty(); ++i) {
        fcurve *fcv = curves.axes[size_t(i)];
        // An axis that stood still in the original can move in the image, so it needs a curve of
        // its own. The types for x, y and z have to follow each other from firstType.
        if (!fcv) {
            fcv = VN_fcurveAllocate(firstType + i, image);
            if (fcv && VN_edFcvAdd(fcv, elem, chapters::models, elem->index) < 0)
                VN_fcurveDispose(&fcv);
        }
        const auto value = [&](int frame) { return (&values[size_t(frame - frames.first)].x)[i]; };
        if (fcv)
            vn_fcurveReplaceKeys(
                fcv, vn_frameKeys(frames.first, frames.last, VN_KEY_FREE, VN_INTERP_LINEAR, value));
    }
}

// ---- Below the root

static const Rules TURN_ALONG_Z = {{{-1, 0}, {-1, 0}, {1, 0}}}, PLACE_ALONG_Z = {{{1, 0}, {1, 0}, {-1, 0}}};

// ---- The root

// The axis to which the plane is perpendicular, if the father has no rotation. Then each value of the image depends on
// a single value of the original. -1: there is no such axis
static int alignedAxis(const __VN_Model *father, const VN_Vector &normal)
{
    // The father may move and scale by positive factors, but a rotation or a negative scale rules
    // out the simple way. Without a father this test is skipped.
    for (int i = 0; father && i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            if ((i != j && std::fabs(father->gmat[i][j]) > 1e-5f) || (i == j && father->gmat[i][j] <= 0))
                return -1;
    // The normal must have length 1. The limit lets it lean about a quarter of a degree from the
    // axis, in either direction.
    for (int i = 0; i < 3; ++i)
        if (std::fabs((&normal.x)[i]) > 0.99999f)
            return i;
    return -1;
}

// The points are already mirrored along the model's own Z, so a plane across X or Y needs an extra
// half turn about Y or X, worked into the three angles. Angles of (10, 20, 30) degrees become
// (-10, 160, -30) for X, (170, 20, -30) for Y and (-10, -20, 30) for Z.
static Rules turnOfRoot(int axis)
{
    constexpr Rule half = {-1, 180};
    return axis == 0   ? Rules{{{-1, 0}, half, {-1, 0}}}
           : axis == 1 ? Rules{{half, {1, 0}, {-1, 0}}}
                       : TURN_ALONG_Z;
}

// Each line first takes a value to the world, and on the mirrored axis then to twice the distance
// minus that. With a father scaled by 2 and moved by 3, and the plane at 10, a key of 4 is at 11
// in the world and becomes -2 * 4 + 17 = 9.
static Rules linesOfRoot(const __VN_Model *father, int axis, float distance)
{
    Rules lines;
    for (int i = 0; i < 3; ++i) {
        Rule &line = lines[size_t(i)];
        if (father)
            line = {father->gmat[i][i], father->gmat[3][i]};
        if (i == axis)
            line = {-line.factor, 2 * distance - line.offset};
    }
    return lines;
}

// ---- All

// The position of an object on its path, in the space of its father
static Placement placementOnPath(__VN_Model *original, const fcurve *pathCurve)
{
    return [=](int frame) {
        VN_Vector point = original->trans;
        float distance;
        if (vn_pathPointAt(original->path, original,
                           VN_fcurveFrameValue(const_cast<fcurve *>(pathCurve), frame), &distance, &point))
            vn_modelComputePathTranslation(original, original->path, &point);
        return point;
    };
}

// father: null if the values of the original are in the world. plane null: the space of the father is mirrored itself
static void mirrorPositions(__VN_Model *original, __VN_Model *image, const __VN_Model *father,
                            const VN_Plane *plane)
{
    // The curves are the image's copies, still with the original's keys. The values for axes
    // without a curve come from the original, because image->trans was already mirrored.
    const Curves translations = curvesOf(image, VN_ATTR_MODEL_TRANSLATION,
                                         vn_movesByGoal(original) ? vn_goalOf(original) : original->trans);
    const VN_PathItem item = vn_pathItem(original, VN_GRAF_MODEL);
    const fcurve *pathCurve = image->path && item ? vn_pathItemCurve(item, item.kind->path) : nullptr;
    const VN_Vector normal = plane ? plane->normal * (1 / length(plane->normal)) : VN_Vector{};
    const int axis = plane ? alignedAxis(father, normal) : -1;

    // The image of an object on a path follows no path itself
    Frames frames;
    frames.add(pathCurve);
    Placement positionAt = [&](int frame) { return translations.at(frame); };
    if (pathCurve)
        positionAt = placementOnPath(original, pathCurve);
    else
        for (const fcurve *fcv : translations.axes)
            frames.add(fcv);
    // The point goes to the world before it is mirrored, as the plane is given there. With a plane
    // through (10, 0, 0) across X, (4, 2, 0) becomes (16, 2, 0).
    const Placement placementOfImage = [&](int frame) {
        VN_Vector point = positionAt(frame);
        if (!plane)
            return VN_Vector{point.x, point.y, -point.z};
        if (father)
            VN_vectorMultiplyMatrix(&point, father->gmat, &point, 1);
        return point - normal * (2 * dot(point - plane->point, normal));
    };
    // Changing keys in place keeps their frames and is possible only if each axis depends on
    // itself alone. A slanted plane, a rotated father or a path mixes the axes, so every frame
    // gets a key. Multiplying by the normal's component makes the distance the same whichever way
    // the normal points.
    if (!pathCurve && (!plane || axis >= 0))
        change(translations, plane ? linesOfRoot(father, axis, dot(plane->point, normal) * (&normal.x)[axis])
                                   : PLACE_ALONG_Z);
    else
        sample(image, translations, VN_FCV_MODEL_TRANSLATION_X, frames, placementOfImage);
    if (image->path) {
        VN_pathElementRelax(image, VN_GRAF_MODEL);
        image->path = nullptr;
    }
    // The changes above reach only curves, so the stored goal is mirrored separately, in the
    // world.
    if (plane && image->invKin && image->invKin->goalState != VN_IKGOAL_NONE)
        image->invKin->goal -= normal * (2 * dot(image->invKin->goal - plane->point, normal));
}

static void mirrorTurns(__VN_Model *original, __VN_Model *image, const __VN_Model *father,
                        const VN_Plane *plane)
{
    const Curves turns = curvesOf(image, VN_ATTR_MODEL_ROTATION, original->vrot * DEGREES);
    // Without curves nothing is left to do, since VN_modelSymmetry has already set the angles.
    if (!turns.any())
        return;
    const VN_Vector normal = plane ? plane->normal * (1 / length(plane->normal)) : VN_Vector{};
    const int axis = plane ? alignedAxis(father, normal) : -1;
    if (!plane || axis >= 0) {
        const Rules lines = plane ? turnOfRoot(axis) : TURN_ALONG_Z;
        change(turns, lines);
        // The same rotation can be written with different angles. The stored ones are derived
        // again by the rules of the keys, so that an axis without a curve fits the axes that have
        // one.
        for (int i = 0; i < 3; ++i)
            (&image->vrot.x)[i] =
                (&original->vrot.x)[i] * lines[size_t(i)].factor + lines[size_t(i)].offset / DEGREES;
        return;
    }
    Frames turning;
    for (const fcurve *fcv : turns.axes)
        turning.add(fcv);
    // Holds the angles of the frame before, starting with the image's own, and is handed to each
    // extraction. This counts on sample asking for the frames in rising order.
    VN_Vector former = image->vrot;
    sample(image, turns, VN_FCV_MODEL_ROTATION_X, turning, [&](int frame) {
        const VN_Vector angles = turns.at(frame) * (1 / DEGREES);
        float turn[4][4];
        VN_matrixXyzRotation(&angles, turn);
        // Uses the father's rotation without its scaling, so that turn is a pure rotation in the
        // world.
        if (father)
            VN_matrixMultiplySub3(turn, father->grot, turn);
        vn_mirroredAngles(turn, normal, &former);
        return former * DEGREES;
    });
}

void vn_mirrorMotion(__VN_Model *original, __VN_Model *image, const VN_Plane *plane, bool isRoot)
{
    const __VN_Model *father = original->father;
    // Goals are in the world, so the father is left out and the plane is used even below the root.
    if (vn_movesByGoal(original))
        mirrorPositions(original, image, /*father=*/nullptr, plane);
    else
        mirrorPositions(original, image, father, isRoot ? plane : nullptr);

    // The root of the image has lost its father, so its scaling keys take over the father's global
    // scaling: a key of 1.5 under a father scaled by 2 becomes 3.
    if (isRoot && father)
        change(curvesOf(image, VN_ATTR_MODEL_SCALING, original->scal),
               {{{father->gscl.x, 0}, {father->gscl.y, 0}, {father->gscl.z, 0}}});

    // VN_modelSymmetry makes the same choice for the models below the root, so keys and stored
    // angles are mirrored in the same space.
    if (vn_effectorTurnsByItself(father, original))
        mirrorTurns(original, image, /*father=*/nullptr, plane);
    else
        mirrorTurns(original, image, father, isRoot ? plane : nullptr);
}
