/*
 * Works out how the bones of a skeleton carry the points of a skin from the rest pose to the
 * present pose. vn_boneMotions and vn_worldMotions differ in the space of the points and share
 * motionsIn. That function first rebuilds the rest pose from parent to child, then gives each bone
 * a rigid matrix and, for joints of a skin that isn't rigid, bending frames and swelling curves.
 * Callers then ask a motion for a grip, which depends on the place along the bone, and pass it to
 * move with the rest point. Points are row vectors, so the left matrix of a product acts first.
 */
#include "core/deform/envelope/bone_motion.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/model/placement.h"
#include "core/model/scaling.h"
#include "core/system/matrix.h"
#include "core/system/scaling_method.h"
#include "core/system/vector_operators.h"

// Zones, swelling amplitudes and bends below this count as none.
static constexpr float SMALL = 0.0001f;
static constexpr float PI = std::numbers::pi_v<float>;

namespace
{

// In double precision, since the products below cancel out at rest: a skin far from the origin would tremble otherwise.
struct Matrix {
    double m[4][4];

    Matrix() = default;
    explicit Matrix(const float from[4][4])
    {
        for (int row = 0; row < 4; ++row)
            std::copy_n(from[row], 4, m[row]);
    }

    // Narrow to float after the last product, or the precision gained by the doubles is lost.
    void store(float to[4][4]) const
    {
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column)
                to[row][column] = float(m[row][column]);
    }

    void setPosition(const VN_Vector &position)
    {
        m[3][0] = position.x;
        m[3][1] = position.y;
        m[3][2] = position.z;
    }
};

Matrix operator*(const Matrix &first, const Matrix &second)
{
    Matrix product;
    VN_hvectorMultiplyMatrixDouble(first.m, second.m, product.m, 4);
    return product;
}

Matrix rotationOf(const VN_Vector &angles)
{
    float rotation[4][4];
    VN_matrixXyzRotation(&angles, rotation);
    return Matrix(rotation);
}

// Multiplies the first three rows, so the scaling acts along the local axes before the rotation.
// The position in the last row stays as it is. With a scaling of (2, 1, 1), the point (1, 0, 0)
// lands twice as far along the turned x axis.
Matrix stretched(const VN_Vector &scaling, Matrix matrix)
{
    const float factors[3] = {scaling.x, scaling.y, scaling.z};
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            matrix.m[row][column] *= factors[row];
    return matrix;
}

bool scalesClassically()
{
    return VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL;
}

// A place in the world, computed from that of the parent in the same way as for models
struct WorldPose {
    VN_Vector scaling;
    // The rotation is kept free of scaling, because inside() may have to rebuild the matrix from
    // it.
    Matrix rotation, matrix;

    static WorldPose of(const __VN_Model *model)
    {
        return {model->gscl, Matrix(model->grot), Matrix(model->gmat)};
    }

    WorldPose inside(const envsrt &local) const
    {
        WorldPose pose;
        pose.scaling = vn_scaleTimes(scaling, local.scaling);
        pose.rotation = rotationOf(local.rotation) * rotation;

        Matrix localMatrix = stretched(local.scaling, rotationOf(local.rotation));
        localMatrix.setPosition(local.translation);
        pose.matrix = localMatrix * matrix;
        // Here the product supplies just the position. The axes are rebuilt from the accumulated
        // scaling and the pure rotation, so that a parent's uneven scaling can't shear a turned
        // child. With a parent scaled (2, 1, 1) and a child turned 90 degrees about z, the product
        // would stretch the child's y axis; the rebuilt matrix stretches its x axis.
        if (!scalesClassically()) {
            const VN_Vector position = {float(pose.matrix.m[3][0]), float(pose.matrix.m[3][1]),
                                        float(pose.matrix.m[3][2])};
            pose.matrix = stretched(pose.scaling, pose.rotation);
            pose.matrix.setPosition(position);
        }
        return pose;
    }
};

constexpr envsrt NOT_MOVED = {{1, 1, 1}, {}, {}};

// ---- The skeleton at rest

// straight: true for a flexible skin, which was built around the straight chain
envsrt localRest(const __VN_Model *bone, bool straight)
{
    const envsrt present = {bone->scal, bone->vrot, bone->trans};
    // A bone without a stored rest pose counts as being at rest now.
    envsrt rest = bone->envRest ? *bone->envRest : present;
    if (bone->type != VN_MODELTYPE_JOINT && !vn_modelIsEffector(bone))
        return rest;

    // Joints keep their present length, since chains can be resized after binding.
    rest.scaling = {1, 1, 1};
    rest.translation = bone->trans;
    // Effectors keep their stored rotation even for a flexible skin.
    if (straight && bone->type == VN_MODELTYPE_JOINT)
        rest.rotation = {};
    return rest;
}

// A rigid skin moves itself, so its present place isn't the rest place; its stored rest is used as
// a world placement, without a parent. Other parents count where they are now, and no parent means
// the world origin.
WorldPose poseOfEnvelope(const __VN_Model *envelope)
{
    if (!envelope)
        return {NOT_MOVED.scaling, Matrix(VN_identite), Matrix(VN_identite)};
    if (envelope->envRole != VN_ENV_RIGID || !envelope->envRest)
        return WorldPose::of(envelope);
    return WorldPose{NOT_MOVED.scaling, Matrix(VN_identite), Matrix(VN_identite)}.inside(*envelope->envRest);
}

std::vector<WorldPose> placesAtRest(const __VN_Model *skin, const std::vector<vn_Bone> &bones)
{
    const bool local = vn_isLocalEnvelope(skin), flexible = skin->envRole == VN_ENV_FLEXIBLE;
    std::vector<WorldPose> poses;
    // Needs each father to come before its children in `bones`, as poses[father] must exist
    // already. A negative father means that the parent isn't in the list.
    for (size_t i = 0; i < bones.size(); ++i) {
        const auto [bone, father] = bones[i];
        // A local skin is a child of the root or of the chain's first joint. These never move relative to the skin.
        const bool carriesSkin = local && (father < 0 || bone->envRole == VN_ENV_ROOT_CHAIN);
        if (carriesSkin)
            poses.push_back(WorldPose::of(bone));
        else
            poses.push_back((father < 0 ? poseOfEnvelope(bone->father) : poses[father])
                                .inside(localRest(bone, flexible)));
    }
    return poses;
}

// ---- Bending

// The axis and angle of a rotation. Uses its quaternion, which is exact for half turns, too
void findTurn(const Matrix &rotation, VN_Vector &axis, float &angle)
{
    const auto &m = rotation.m;
    double q[4] = {1 + m[0][0] + m[1][1] + m[2][2], 1 + m[0][0] - m[1][1] - m[2][2],
                   1 - m[0][0] + m[1][1] - m[2][2], 1 - m[0][0] - m[1][1] + m[2][2]}; // 4w², 4x², 4y², 4z²
    const double xy = m[0][1] + m[1][0], yz = m[1][2] + m[2][1], zx = m[2][0] + m[0][2];
    const double x = m[1][2] - m[2][1], y = m[2][0] - m[0][2], z = m[0][1] - m[1][0];
    // Each row is the quaternion times four times one of its components. Taking the row with the
    // largest diagonal value avoids dividing by nearly 0. A half turn about z gives q = {0, 0, 0,
    // 4}; its row {0, 0, 0, 4} yields the angle pi and the axis (0, 0, 1).
    const double rows[4][4] = {{q[0], x, y, z}, {x, q[1], xy, zx}, {y, xy, q[2], yz}, {z, zx, yz, q[3]}};
    const double *best = rows[std::max_element(q, q + 4) - q];

    // Flipping the sign where w is negative keeps the angle between 0 and pi; the direction of the
    // turn is then in the axis.
    const double sign = best[0] < 0 ? -1 : 1, length = std::hypot(best[1], best[2], best[3]);
    angle = float(2 * std::atan2(length, sign * best[0]));
    // Without a rotation there is no axis to find. Any unit vector will do, as the angle is 0.
    axis = length > 0 ? VN_Vector{float(sign * best[1] / length), float(sign * best[2] / length),
                                  float(sign * best[3] / length)}
                      : VN_Vector{0, 0, 1};
}

float withinHalfTurn(float angle)
{
    // Takes the shorter way round: 340 degrees becomes -20.
    return std::remainder(angle, 2 * PI);
}

float zoneSize(const __VN_Model *joint)
{
    // At most half a bone, so that the zones at its two ends can't overlap. Tiny zones become 0,
    // which grip() tests before depth() divides by the size.
    const float size = joint->envInfo ? std::clamp(joint->envInfo->areaLimit, 0.0f, 0.5f) : 0.0f;
    return size > SMALL ? size : 0.0f;
}

// Transposes the upper 3x3 part, which is the inverse for a pure rotation without scaling or
// position.
Matrix inverseRotation(Matrix rotation)
{
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < row; ++column)
            std::swap(rotation.m[row][column], rotation.m[column][row]);
    return rotation;
}

// The rotation of a joint since the rest pose
Matrix turnOf(const __VN_Model *joint, bool straight)
{
    // Followed by the rest rotation, this gives the present rotation. The turn is therefore
    // expressed in the joint's own axes, where move() undoes part of it.
    return rotationOf(joint->vrot) * inverseRotation(rotationOf(localRest(joint, straight).rotation));
}

vn_BoneMotion::Frame frameOf(const Matrix &skin, const Matrix &skinInverse, const Matrix &restInverse,
                             const __VN_Model *joint, bool straight)
{
    vn_BoneMotion::Frame frame = {};
    (skin * restInverse).store(frame.in);

    Matrix pose(joint->gmat);
    frame.scaling = {1, 1, 1};
    // Scaling has to act before the partial turn in move(), so it is kept out of `out` and handed
    // over separately. In the classical method it stays inside gmat.
    if (!scalesClassically()) {
        pose = Matrix(joint->grot);
        pose.setPosition(joint->gtrs);
        frame.scaling = joint->gscl;
    }
    (pose * skinInverse).store(frame.out);

    findTurn(turnOf(joint, straight), frame.axis, frame.angle);
    return frame;
}

// At the start of the next joint's zone, points must be stretched as by this bone alone, or the skin would break there.
void setStretchBefore(vn_BoneMotion::Frame &frame, const WorldPose &boneAtRest, const __VN_Model *bone,
                      const WorldPose &nextAtRest, const __VN_Model *next, bool straight)
{
    Matrix before;
    if (scalesClassically()) { // `out` contains the joint's own scaling, after the rotation
        const Matrix turn = turnOf(next, straight);
        // At the start of the zone, move() turns back by the full angle. That leaves the
        // reciprocal scaling directly before `out`, where it cancels the joint's own scaling, and
        // the rest rotation under the present bone remains.
        before = inverseRotation(turn) * stretched(vn_scaleOver({1, 1, 1}, next->scal, SMALL), turn);
    } else {
        const Matrix atRest = rotationOf(localRest(next, straight).rotation);
        // The inverse rest matrix has divided by the joint's rest scaling, so this first restores
        // it. It then goes over to the axes of the bone, applies the bone's change of scaling
        // since rest, and goes back. A bone that went from 1 to 2 along x thus stretches by 2
        // along its own x, whatever the rest angle of the next joint.
        before = stretched(nextAtRest.scaling, atRest) *
                 stretched(vn_scaleOver(bone->gscl, boneAtRest.scaling, SMALL), inverseRotation(atRest));
    }
    before.store(frame.before);
}

float bendOf(const __VN_Model *joint, bool straight)
{
    // Signed and about z alone, unlike the frame's angle, since the bulge needs to know which side
    // is the inner one.
    return withinHalfTurn(joint->vrot.z - localRest(joint, straight).rotation.z);
}

bool hasCurve(const envdefcrv &curve)
{
    // Drawn points count even if the mode is none. The range must not be empty, because
    // swellingAt() divides by its length.
    return (curve.mode != VN_SWELLING_NONE || curve.points) && curve.swellAmplitude > SMALL &&
           curve.swellEnd > curve.swellStart;
}

// The bend at the next joint decides, with a small part from this joint. The last bone has only its own joint.
void setBulge(vn_BoneMotion &motion, const __VN_EnvSkelJnt &joint, float bend, float nextBend, bool last)
{
    if (last) {
        nextBend = bend;
        bend = 0.0f;
    }
    // Leaves inner and outer null, so a straight joint doesn't swell.
    if (std::max(std::abs(bend), std::abs(nextBend)) < SMALL)
        return;

    const auto share = [](float angle) { return std::min(1.0f, std::abs(angle) / (PI / 2)); };
    // A quarter turn or more counts as 1. With 45 degrees at the next joint and 90 at this one:
    // 0.5 + 0.5 * 1 * 0.15 = 0.575. The sum can't exceed 1.
    motion.bulge = share(nextBend) + (1 - share(nextBend)) * share(bend) * 0.15f;
    motion.bendSide = std::sin(nextBend) < 0 ? -1.0f : 1.0f;
    motion.inner = hasCurve(joint.innerSwelling) ? &joint.innerSwelling : nullptr;
    motion.outer = hasCurve(joint.outerSwelling) ? &joint.outerSwelling : nullptr;
}

// Returns 0 for a base of 0 or less, where the power may be undefined
float power(float base, float exponent)
{
    return base <= 0 ? 0.0f : exponent <= 0 ? 1.0f : std::pow(base, exponent);
}

// The y value of the nearest sample; the later one if two are equally near
float drawnCurve(const float *points, float t)
{
    struct Sample {
        float x, y;
    };
    // Expects 100 pairs of x and y, sorted by rising x for the binary search.
    const auto *first = reinterpret_cast<const Sample *>(points), *end = first + 100;
    // The search leaves out the last sample, so a t beyond it gets that sample instead of the end
    // pointer.
    const Sample *sample =
        std::lower_bound(first, end - 1, t, [](const Sample &s, float x) { return s.x < x; });
    return sample != first && t - sample[-1].x < sample->x - t ? sample[-1].y : sample->y;
}

float curveValue(const envdefcrv &curve, float t, float bulge)
{
    if (curve.points)
        return drawnCurve(curve.points, t);
    // Peaks at 1 for t = 0.6. A stronger bulge rises faster and falls later: at t = 0.8 the value
    // is 0.5 for a bulge of 0, but about 0.999 for a bulge of 1.
    if (curve.mode == VN_SWELLING_RISE_AND_FALL)
        return t <= 0.6f ? power(t / 0.6f, 1 - 0.5f * bulge) : 1 - power((t - 0.6f) / 0.4f, 9 * bulge + 1);
    if (curve.mode == VN_SWELLING_COSINE)
        return std::cos(std::abs(t - 0.5f) * PI);
    return 0.0f;
}

} // namespace

float vn_BoneMotion::swellingAt(float along, const VN_Vector &p) const
{
    const envdefcrv *curve = (p.y < 0) == (bendSide < 0) ? inner : outer;
    // A y of 0 has no side to swell to, and would give 0 / 0 below if z were 0 as well.
    if (!curve || along < curve->swellStart || along > curve->swellEnd || p.y == 0)
        return 0.0f;

    const float t = (along - curve->swellStart) / (curve->swellEnd - curve->swellStart);
    // The cosine of the angle to the y axis, so the swelling fades towards the sides of the limb.
    // For y = 3 and z = 4 it is 0.6.
    const float upright = std::abs(p.y) / std::hypot(p.y, p.z);
    return p.y * curveValue(*curve, t, bulge) * upright * curve->swellAmplitude * bulge * curve->swellFactor;
}

// Rises from 0 at the start of a zone to 1 at the joint. It is level at both ends, so that the skin gets no edge.
static float depth(float fromJoint, float zoneSize)
{
    // Points beyond the joint have a negative distance; the limit keeps them at full depth.
    const float s = std::min(1.0f, 1 - fromJoint / zoneSize);
    return s * s * (3 - 2 * s);
}

vn_BoneMotion::Grip vn_BoneMotion::grip(float along, const VN_Vector &rest) const
{
    if (!bends)
        return {};

    // Half of a joint's rotation is undone on its own bone; the other half already begins on the bone before.
    const Frame *frame = &joint;
    float turn = 0.0f, ownShare = 0.0f;
    if (jointZone > 0 && along <= jointZone) {
        // A stiff zone still takes this branch, so its points can swell but don't turn.
        if (!jointStiff)
            turn = -0.5f * depth(along, jointZone);
    } else if (nextZone > 0 && along >= 1 - nextZone) {
        frame = &next;
        // With a zone of 0.4, a point at 0.8 has a depth of 0.5, an ownShare of 0.5 and a turn of
        // -0.75. At 0.6 the turn is -1, which undoes the joint's whole rotation and joins the
        // rigid part of this bone. At the joint it is -0.5, the same as on the other side.
        ownShare = 1 - depth(1 - along, nextZone);
        turn = -0.5f * (1 + ownShare);
    }

    const bool swells = (inner || outer) && along > 0 && along < 1;
    const float up = swells ? swellingAt(along, vn_transformPoint(frame->in, rest)) : 0.0f;
    // `turn` is a share, not an angle. It is at least a half in the next joint's zone, so points
    // there keep their frame and get the blended stretching even if that joint hasn't rotated.
    if (turn == 0 && up == 0)
        return {};
    return {frame, std::cos(turn * frame->angle), std::sin(turn * frame->angle), up, ownShare};
}

VN_Vector vn_BoneMotion::move(const Grip &grip, const VN_Vector &rest) const
{
    if (!grip.frame)
        return vn_transformPoint(whole, rest);

    const Frame &frame = *grip.frame;
    VN_Vector p = vn_transformPoint(frame.in, rest);
    // Lifted before scaling, so that the swelling is stretched together with the bone.
    p.y += grip.lift;
    const VN_Vector scaled = vn_scaleTimes(p, frame.scaling);
    // `before` replaces the frame's scaling instead of adding to it, hence both start from the
    // unscaled p.
    p = grip.ownShare > 0 ? scaled + (vn_transformPoint(frame.before, p) - scaled) * grip.ownShare : scaled;

    const VN_Vector &a = frame.axis;
    // Rotates p about the axis by the cross product and the part along the axis. This needs the
    // unit length that findTurn() gives.
    const VN_Vector across = {a.y * p.z - a.z * p.y, a.z * p.x - a.x * p.z, a.x * p.y - a.y * p.x};
    const float alongAxis = (a.x * p.x + a.y * p.y + a.z * p.z) * (1 - grip.cosine);
    return vn_transformPoint(frame.out, p * grip.cosine + across * grip.sine + a * alongAxis);
}

// ---- All bones

// toWorld, fromWorld: matrices for the space of the points
static std::vector<vn_BoneMotion> motionsIn(const Matrix &toWorld, const Matrix &fromWorld, __VN_Model *skin,
                                            const std::vector<vn_Bone> &bones)
{
    const std::vector<WorldPose> rest = placesAtRest(skin, bones);
    std::vector<Matrix> inverse(bones.size());
    // A single rest matrix without an inverse empties the whole result, so callers must be ready
    // for fewer motions than bones.
    for (size_t i = 0; i < bones.size(); ++i)
        if (!vn_placementInverse(rest[i].matrix.m, inverse[i].m))
            return {};

    // The elements start zeroed: `bends` is false and the curves are null until set below.
    std::vector<vn_BoneMotion> motions(bones.size());
    for (size_t i = 0; i < bones.size(); ++i) {
        __VN_Model *bone = bones[i].model;
        // `whole` goes from the points' space to the world, into the bone's rest frame, out to its
        // present place and back. If the bone is at rest, the middle two cancel out.
        vn_BoneMotion &motion = motions[i];
        (toWorld * inverse[i] * Matrix(bone->gmat) * fromWorld).store(motion.whole);
        if (bone->type != VN_MODELTYPE_JOINT || skin->envRole == VN_ENV_RIGID)
            continue;

        const __VN_Model *next = vn_boneEnd(bone);
        // Starts behind this bone, since children follow their fathers in the list.
        const auto nextBone = std::find_if(bones.begin() + i + 1, bones.end(),
                                           [next](const vn_Bone &each) { return each.model == next; });
        const bool last = nextBone == bones.end() || vn_modelIsEffector(next);
        const bool afterRoot = bone->father && vn_modelIsChainRoot(bone->father);
        const bool carriesSkin = afterRoot && bone->envRole == VN_ENV_ROOT_CHAIN;
        const bool straight = skin->envRole == VN_ENV_FLEXIBLE;

        motion.jointZone = zoneSize(bone);
        motion.nextZone = last ? 0.0f : zoneSize(next);
        // The first joint of a chain bends its zone only if the setting allows it, the joint
        // doesn't carry the skin and scaling isn't classical.
        motion.jointStiff = afterRoot && (!VN_glbAnim.envFirstJoint || carriesSkin || scalesClassically());
        // A joint that carries the skin doesn't move relative to it, so its own bend counts as 0.
        setBulge(motion, *bone->envInfo, carriesSkin ? 0.0f : bendOf(bone, straight),
                 last ? 0.0f : bendOf(next, straight), last);

        motion.joint = frameOf(toWorld, fromWorld, inverse[i], bone, straight);
        if (!last) {
            const size_t n = nextBone - bones.begin();
            motion.next = frameOf(toWorld, fromWorld, inverse[n], next, straight);
            setStretchBefore(motion.next, rest[i], bone, rest[n], next, straight);
        }
        // Comes last, as it relies on the zones and on the curves chosen by setBulge(). If nothing
        // applies, grip() returns at once and `whole` moves the points.
        motion.bends = motion.inner || motion.outer || (motion.jointZone > 0 && !motion.jointStiff) ||
                       motion.nextZone > 0;
    }
    return motions;
}

std::vector<vn_BoneMotion> vn_boneMotions(__VN_Model *skin, const std::vector<vn_Bone> &bones)
{
    const Matrix toWorld(skin->gmat);
    Matrix fromWorld;
    return vn_placementInverse(toWorld.m, fromWorld.m) ? motionsIn(toWorld, fromWorld, skin, bones)
                                                       : std::vector<vn_BoneMotion>();
}

std::vector<vn_BoneMotion> vn_worldMotions(__VN_Model *skin, const std::vector<vn_Bone> &bones)
{
    // The points are in world space already, so both conversions are the identity and the skin's
    // own matrix needs no inverse here.
    const Matrix world(VN_identite);
    return motionsIn(world, world, skin, bones);
}
