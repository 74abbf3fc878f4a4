/*
 * Deforms the points of a model by its motion. Stretch turns the four motions into forces once, in
 * the axes of the reference, and then gives each point a displacement, the sum of the effects of
 * these forces. findMatrices leads from the model's axes to those of the reference in its world
 * size, in which the radius is measured, too, and back. vn_stretchCarry finds how the model's
 * origin is shifted and turned, and vn_stretchPoints applies such a carry together with the
 * displacements.
 */
#include "core/qstretch/stretch_deform.h"

#include <math.h>

#include <algorithm>
#include <vector>

#include "core/deform/move_points.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"

// Lengths below this count as zero, so that nothing is divided by them. It is also the smallest
// scaling that findMatrices uses.
static constexpr float SMALLEST = 0.0001f;

namespace
{
// A motion with its effects, in the axes of the reference. size: the size of the motion, up to the limit of the effect.
// pull: the motion with this size.
struct Force {
    struct Effect {
        // Points into the settings given to the constructor, so these must outlive the Stretch.
        const VN_QSEffect *settings = nullptr; // null: off
        VN_Vector pull = {};
        float size = 0;
    };

    bool isAngular;
    VN_Vector axis; // of length 1
    Effect flexing, stretching, yielding;
};

// The place of a point relative to the axis of a motion
struct AxisPoint {
    VN_Vector point, outwards; // outwards: unit vector away from the axis, or 0 on it
    float distance;
};

// The constructor does all the work that is the same for every point; after that the object is
// only read. Points are given in the axes of the reference, relative to its origin and in world
// size.
class Stretch
{
  public:
    Stretch(const __VN_Model *model, __VN_Model *reference, const VN_RelQSData &settings,
            const vn_StretchMotion &motion);

    bool isIdle() const { return forces.empty(); }
    VN_Vector displacement(const VN_Vector &point) const;
    void turnAlong(const VN_Vector &point, float turn[4][4]) const;

  private:
    void flex(const Force &force, const AxisPoint &axisPoint, VN_Vector *sum) const;
    void stretch(const Force &force, const AxisPoint &axisPoint, VN_Vector *sum) const;
    void yield(const Force &force, const AxisPoint &axisPoint, VN_Vector *sum) const;
    float flexAngle(const Force &force, const AxisPoint &axisPoint) const;

    std::vector<Force> forces;
    // Stays 0 if there are no forces.
    float radius = 0; // of the reference: the largest distance of a point from its centre
};
} // namespace

// Locks apply to the axes of the reference and to one effect at a time: another effect can still
// move the point along an axis that is locked here.
static void addUnlocked(const VN_QSEffect &settings, const VN_Vector &moved, VN_Vector *sum)
{
    sum->x += settings.constraint[0] ? 0 : moved.x;
    sum->y += settings.constraint[1] ? 0 : moved.y;
    sum->z += settings.constraint[2] ? 0 : moved.z;
}

// --- computed once for all points

static float radiusOf(__VN_Model *reference)
{
    void *shape = reference->nbdef > 0 ? reference->data[reference->curdef] : nullptr;
    float radius = 0;
    vn_PointRun run;
    for (int i = 0; vn_pointRun(shape, reference->type, i, &run); ++i) {
        constexpr int PIECE = 8192;
        // Each piece writes its own slot, so no lock is needed. 20000 points give 3 slots, for the
        // pieces from 0, 8192 and 16384. With exactly 8192 points the second slot stays 0, which
        // does no harm to the maximum.
        std::vector<float> largest(run.count / PIECE + 1);
        VN_parallelFor(run.count, PIECE, [&](int64_t first, int64_t last) {
            float largestOfPiece = 0;
            for (int index = int(first); index < last; ++index) {
                VN_Vector point = vn_readPosition(run, index);
                VN_vectorMultiplyMatrix(&point, reference->gmat, &point, 1);
                // gmat includes the scaling, and without the translation the distance is from the
                // model's origin, in world size.
                point -= reference->gtrs;
                largestOfPiece = std::max(largestOfPiece, dot(point, point));
            }
            largest[first / PIECE] = largestOfPiece;
        });
        radius = std::max(radius, *std::max_element(largest.begin(), largest.end()));
    }
    // Squares were compared so far, so one root at the end is enough.
    return sqrtf(radius);
}

// The control adds its length but not its direction, unless the motion is almost zero; then the
// control replaces it. Motion (3, 4, 0) with a control of length 5 is doubled to (6, 8, 0).
static VN_Vector lengthened(const VN_Vector &motion, const VN_Vector &control)
{
    const float size = length(motion);
    return std::max({fabsf(motion.x), fabsf(motion.y), fabsf(motion.z)}) >= SMALLEST
               ? motion * ((size + length(control)) / size)
               : control;
}

static bool isKnownOption(const VN_QSEffect &settings, int motion, int kind)
{
    if (settings.option == 0 || settings.option == 1)
        return true;

    static const char *const motions[] = {"linear velocity", "linear acceleration", "angular velocity",
                                          "angular acceleration"};
    static const char *const kinds[] = {"flexing", "stretching", "yielding"};
    vn_printMessage(VN_SEVERITY_WARNING, "unknown %s %s option", motions[motion], kinds[kind]);
    return false;
}

Stretch::Stretch(const __VN_Model *model, __VN_Model *reference, const VN_RelQSData &settings,
                 const vn_StretchMotion &motion)
{
    VN_Vector moves[4];
    std::copy_n(motion.byMotion, 4, moves);
    // Angular motions come in the axes of the model and are turned to world axes here. The
    // controls are added afterwards, so they are not turned.
    for (const int angular : {VN_QS_ANGULAR_VELOCITY, VN_QS_ANGULAR_ACCEL})
        VN_vectorMultiplyMatrix(&moves[angular], model->grot, &moves[angular], 1);
    moves[VN_QS_LINEAR_VELOCITY] = lengthened(moves[VN_QS_LINEAR_VELOCITY], motion.linearControl);
    moves[VN_QS_ANGULAR_VELOCITY] = lengthened(moves[VN_QS_ANGULAR_VELOCITY], motion.angularControl);

    for (int i = 0; i < 4; ++i) {
        const float speed = length(moves[i]);
        // Written as a negation so that NaN is skipped, too. A zero or infinite speed would spoil
        // the unit axis below, and with it every point.
        if (!(speed > 0) || !isfinite(speed))
            continue;

        const float(&axes)[4][4] = reference->grot;
        // The rows of grot are the axes of the reference, so these dot products undo its rotation
        // and give the motion in its axes.
        const auto component = [&](int row) {
            return axes[row][0] * moves[i].x + axes[row][1] * moves[i].y + axes[row][2] * moves[i].z;
        };
        const VN_Vector move = {component(0), component(1), component(2)};
        Force force = {i >= VN_QS_ANGULAR_VELOCITY, move * (1.0f / speed), {}, {}, {}};
        Force::Effect *const effects[] = {&force.flexing, &force.stretching, &force.yielding};
        bool isActive = false;
        for (int kind = 0; kind < 3; ++kind) {
            const VN_QSEffect &effect = settings.effect[vn_qsEffect(i, kind)];
            if (!effect.mode || effect.sensitivity == 0 || !isKnownOption(effect, i, kind))
                continue;
            // With a limit of 100, a speed of 250 gives size 100 and a speed of 30 stays 30. A
            // negative limit counts as 0.
            const float size = std::min(speed, std::max(effect.maxDeform, 0.0f));
            *effects[kind] = {&effect, force.axis * size, size};
            isActive = true;
        }
        if (isActive)
            forces.push_back(force);
    }
    // Goes through all points of the reference, so it is done only if an effect needs it.
    if (!forces.empty())
        radius = radiusOf(reference);
}

// --- the effects

static AxisPoint axisPointOf(const Force &force, const VN_Vector &point)
{
    const VN_Vector offset = point - dot(point, force.axis) * force.axis;
    const float distance = length(offset);
    return distance >= SMALLEST ? AxisPoint{point, offset * (1.0f / distance), distance}
                                : AxisPoint{point, {}, 0};
}

// Angle in radians; needs flexing settings that are not null. It grows with the square of the
// distance, from the origin for option 0 and from the axis for option 1. At a distance of one
// radius, sensitivity 0.005 and size 100 give -pi * 0.5, a quarter turn.
float Stretch::flexAngle(const Force &force, const AxisPoint &axisPoint) const
{
    if (!(radius * radius > SMALLEST))
        return 0;
    const VN_QSEffect &settings = *force.flexing.settings;
    const float square = settings.option == 0 ? dot(axisPoint.point, axisPoint.point)
                                              : axisPoint.distance * axisPoint.distance;
    return float(-M_PI * settings.sensitivity * force.flexing.size * square / (radius * radius));
}

// Rodrigues' rotation formula; the axis must have length 1.
static VN_Vector turned(const VN_Vector &point, const VN_Vector &axis, float angle)
{
    const float c = cosf(angle), s = sinf(angle);
    return c * point + s * cross(axis, point) + (1 - c) * dot(axis, point) * axis;
}

// Linear motions bend the model back, the more the farther a point is from the axis; angular ones twist it.
void Stretch::flex(const Force &force, const AxisPoint &axisPoint, VN_Vector *sum) const
{
    const Force::Effect &effect = force.flexing;
    if (force.isAngular)
        return addUnlocked(*effect.settings,
                           turned(axisPoint.point, force.axis, flexAngle(force, axisPoint)) - axisPoint.point,
                           sum);

    const float a = effect.settings->sensitivity, d = axisPoint.distance;
    constexpr float perAxis = 0.5773f; // 1 / sqrt(3)
    const VN_Vector &n = axisPoint.outwards;
    // The absolute components of a unit vector add up to at most sqrt(3), so the factor with
    // perAxis is at most about 1. This option grows linearly with d and doesn't need the radius.
    if (effect.settings->option == 1)
        addUnlocked(*effect.settings,
                    effect.pull * -((fabsf(n.x) + fabsf(n.y) + fabsf(n.z)) * perAxis * d * a), sum);
    else if (radius > SMALLEST)
        addUnlocked(*effect.settings, effect.pull * -(d * d * a / radius), sum);
}

// Option 0 keeps the volume: a longer model gets thinner. Angular motions have the opposite effect: they flatten the
// model.
void Stretch::stretch(const Force &force, const AxisPoint &axisPoint, VN_Vector *sum) const
{
    const Force::Effect &effect = force.stretching;
    const float a = force.isAngular ? -effect.settings->sensitivity : effect.settings->sensitivity;
    const float amount = fabsf(a) * effect.size, d = axisPoint.distance;
    const bool keepsVolume = effect.settings->option == 0;
    const float along = dot(axisPoint.point, force.axis);

    float longer = 0, wider = 0;
    // Amount 0.5 makes the model 1.5 times as long and 1 / sqrt(1.5) = 0.816 times as wide; 1.5 *
    // 0.816 * 0.816 is 1 again. Option 1 changes only the length.
    if (a > 0) {
        longer = effect.size > SMALLEST ? amount : 0;
        wider = keepsVolume ? 1 / sqrtf(amount + 1) - 1 : 0;
    } else {
        // The reverse case: amount 0.5 makes the model 1.5 times as wide and 1 / 2.25 = 0.444
        // times as long. Option 1 changes only the width.
        const float square = (amount + 1) * (amount + 1);
        longer = keepsVolume && effect.size * effect.size > SMALLEST ? 1 / square - 1 : 0;
        wider = amount;
    }
    addUnlocked(*effect.settings, force.axis * (along * longer) + axisPoint.outwards * (d * wider), sum);
}

void Stretch::yield(const Force &force, const AxisPoint &axisPoint, VN_Vector *sum) const
{
    const Force::Effect &effect = force.yielding;
    const float a = effect.settings->sensitivity, d = axisPoint.distance;
    // Uses pull, not the unit axis, so this is the position along the axis times the size of the
    // motion.
    const float along = dot(axisPoint.point, effect.pull);
    const bool isFirstFormula = effect.settings->option == 0;

    if (force.isAngular) {
        // Option 0 has no effect on angular motions. Option 1 scales along the axis, depending on
        // d: with sensitivity 0.005 and size 100, the height is halved on the axis, unchanged at
        // half the radius and 1.5 times as large at the full radius.
        const float reach = effect.size * radius;
        if (!isFirstFormula && reach > SMALLEST)
            addUnlocked(*effect.settings, effect.pull * (along * (2 * d - radius) * a / reach), sum);
        return;
    }
    // Narrows the model ahead of the origin and widens it behind, in proportion to the position
    // along the axis.
    if (isFirstFormula) {
        if (radius > SMALLEST)
            addUnlocked(*effect.settings, axisPoint.outwards * -(d * along * a / radius), sum);
        return;
    }
    // along / reach is the cosine of the angle between the point and the motion. The bracket is 1
    // straight ahead, about -0.08 at the side and -0.53 straight behind, so the front narrows and
    // the back widens. fabsf keeps the root valid if rounding lifts the cosine above 1.
    const float reach = length(axisPoint.point) * effect.size;
    if (reach > SMALLEST)
        addUnlocked(
            *effect.settings,
            axisPoint.outwards * -((1 - sqrtf(1.17f * fabsf(1 - along / reach))) * d * effect.size * a), sum);
}

// Every effect starts from the same undeformed point, and the results are added, so no effect sees
// the outcome of another.
VN_Vector Stretch::displacement(const VN_Vector &point) const
{
    VN_Vector sum = {};
    for (const Force &force : forces) {
        const AxisPoint axisPoint = axisPointOf(force, point);
        if (force.flexing.settings)
            flex(force, axisPoint, &sum);
        if (force.stretching.settings)
            stretch(force, axisPoint, &sum);
        if (force.yielding.settings)
            yield(force, axisPoint, &sum);
    }
    return sum;
}

// Multiplies the rotations onto turn, which must hold a valid matrix already. Only the flexing of
// angular motions turns; the other effects just shift.
void Stretch::turnAlong(const VN_Vector &point, float turn[4][4]) const
{
    for (const Force &force : forces)
        if (force.isAngular && force.flexing.settings) {
            float rotation[4][4];
            VN_matrixAxisRotation(flexAngle(force, axisPointOf(force, point)), &force.axis, rotation);
            VN_matrixMultiply(turn, rotation, turn);
        }
}

// --- from the model's axes to those of the reference in its true size, and back

static float nonZeroScaling(float scaling)
{
    // Keeps the sign, so a mirrored reference stays mirrored: -0.00002 becomes -0.0001, and 0
    // becomes 0.0001.
    return fabsf(scaling) >= SMALLEST ? scaling : scaling >= 0 ? SMALLEST : -SMALLEST;
}

// Returns false if one of the two is scaled to zero.
static bool findMatrices(const __VN_Model *model, const __VN_Model *reference, float there[4][4],
                         float back[4][4])
{
    const VN_Vector size = {nonZeroScaling(reference->gscl.x), nonZeroScaling(reference->gscl.y),
                            nonZeroScaling(reference->gscl.z)};
    const VN_Vector inverseSize = {1 / size.x, 1 / size.y, 1 / size.z};
    VN_matrixScaling(&size, there);
    VN_matrixScaling(&inverseSize, back);
    // The way to the world and back would cancel out, so the scaling is enough and no inverse is
    // needed.
    if (model == reference)
        return true;

    float referenceInverse[4][4], modelInverse[4][4];
    if (!vn_placementInverse(reference->gmat, referenceInverse) ||
        !vn_placementInverse(model->gmat, modelInverse))
        return false;
    // The left factor acts first, so there is built from its end: model to world, world to
    // reference, then the scaling. back runs through the same steps in reverse.
    VN_matrixMultiply(referenceInverse, there, there);
    VN_matrixMultiply(model->gmat, there, there);
    VN_matrixMultiply(back, reference->gmat, back);
    VN_matrixMultiply(back, modelInverse, back);
    return true;
}

static VN_Vector transformed(const VN_Vector &point, const float matrix[4][4])
{
    VN_Vector out;
    VN_vectorMultiplyMatrix(&point, matrix, &out, 1);
    return out;
}

vn_StretchCarry vn_stretchCarry(__VN_Model *model, __VN_Model *reference, const VN_RelQSData &settings,
                                const vn_StretchMotion &motion)
{
    vn_StretchCarry carry;
    const Stretch stretch(model, reference, settings, motion);
    float there[4][4], back[4][4];
    // there and back are filled only if the stretch is not idle. Otherwise the carry is returned
    // as it was constructed.
    if (stretch.isIdle() || !findMatrices(model, reference, there, back))
        return carry;

    const VN_Vector centre = transformed({}, there);
    // The model's origin is zero in its own axes, so its displaced place, brought back to these
    // axes, is the shift itself.
    carry.shift = transformed(centre + stretch.displacement(centre), back);

    // The rotation is about the axes of the reference, so convert it to those of the model.
    float toReference[4][4], toModel[4][4];
    VN_matrixTranspose(reference->grot, toReference);
    VN_matrixMultiplySub3(model->grot, toReference, toReference);
    VN_matrixTranspose(toReference, toModel);
    stretch.turnAlong(centre, carry.turn);
    // To the axes of the reference, the turn there, and back to those of the model.
    VN_matrixMultiply(toReference, carry.turn, carry.turn);
    VN_matrixMultiply(carry.turn, toModel, carry.turn);
    return carry;
}

void vn_stretchPoints(__VN_Model *model, __VN_Model *reference, const VN_RelQSData &settings,
                      const vn_StretchMotion &motion, bool taggedOnly, const vn_StretchCarry &carry)
{
    const Stretch stretch(model, reference, settings, motion);
    // A carry that neither shifts nor turns is ignored, so an idle stretch then leaves the
    // geometry untouched.
    const bool isCarried = dot(carry.shift, carry.shift) > 0 || !VN_matrixEqual(carry.turn, VN_identite);
    float there[4][4], back[4][4];
    if (!model->definition || (stretch.isIdle() && !isCarried) ||
        !findMatrices(model, reference, there, back))
        return;

    // The turn acts after the change to the reference's axes, in world size, and before the
    // displacement, which therefore sees points that are turned already.
    VN_matrixMultiply(there, carry.turn, there);
    vn_moveEachPoint(model->type, model->definition,
                     [&](const vn_PointRun &run, int i, const VN_Vector &point) {
                         const bool stays = taggedOnly && !vn_isTagged(run, i);
                         // Untagged points still follow the carry, so that the model stays in one
                         // piece with its moved origin. Without a carry, they are returned
                         // exactly, with no rounding from the two matrices.
                         if (stays && !isCarried)
                             return point;
                         VN_Vector moved = transformed(point, there);
                         if (!stays)
                             moved += stretch.displacement(moved);
                         // The shift is in the axes of the model, so it is added after the way
                         // back.
                         return transformed(moved, back) + carry.shift;
                     });
    vn_finishMove(model->type, model->definition);
}
