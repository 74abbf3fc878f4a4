// Turns a limb towards a goal. For one joint, and for two in a plane, there is a closed formula. Longer limbs are
// solved in steps by damped least squares, using the Jacobian matrix, which describes how the end moves when joints
// turn.

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

#include "core/kinematics/inverse_kinematics/limb.h"
#include "core/system/manipulation.h"

using std::numbers::pi;

static constexpr VN_Dvector X = {1, 0, 0}, Z = {0, 0, 1};
static constexpr double SHORTEST = 0.0001; // shortest bone and shortest way to a goal, in scene units
static constexpr double SMALLEST_ROLL = 0.0001;
static constexpr double SMALLEST_BEND = 0.05; // a straight limb wouldn't know in which direction to bend

// ---- The frame in which a limb bends: X points to the goal, Z is the axis of the bends

static LimbAxes bendingAbout(VN_Dvector axis, VN_Dvector aim)
{
    const VN_Dvector x = aim * (1 / length(aim));
    for (const VN_Dvector candidate : {axis, Z, X}) {
        const VN_Dvector square = candidate - dot(candidate, x) * x;
        if (const double size = length(square); size > 1e-6 * length(candidate)) {
            const VN_Dvector z = square * (1 / size);
            return {x, cross(z, x), z};
        }
    }
    return {};
}

static bool isRolled(const LimbJoint &joint)
{
    return std::fabs(joint.preferred.x) > SMALLEST_ROLL;
}

// Stores the directions that the icon of an up vector shows, with and without the first joint's roll.
static void storeUpVectors(const Limb &limb, VN_Dvector up, VN_Dvector aim, bool rolled)
{
    VN_InvKin *record = limb.joints[0].record;
    if (!record)
        return;

    const bool old = VN_glbManip.oldJointRoll;
    const VN_Dvector along = aim * (1 / length(aim));
    if (old && rolled)
        up = limbTurn(limb.joints[0].preferred.x, X).out(up);
    VN_Dvector rolledUp = up;
    if (old && !limb.spatial && limb.joints.size() == 2 && isRolled(limb.joints[1]))
        rolledUp = limbTurn(limb.joints[1].preferred.x, along).out(up);
    else if (!old && rolled)
        rolledUp = limbTurn(limb.joints[0].preferred.x, along).out(up);

    record->upVectorDir = toFloat(limb.above.out(up));
    record->rolledUpVectorDir = toFloat(limb.above.out(rolledUp));
}

static LimbAxes aimFrame(const Limb &limb, VN_Dvector goal, bool withRoll = true)
{
    const double roll = limb.joints[0].preferred.x;
    const bool rolled = withRoll && isRolled(limb.joints[0]);
    const bool aboutParent = rolled && VN_glbManip.oldJointRoll;
    const LimbAxes parentRoll = aboutParent ? limbTurn(roll, X) : LimbAxes();
    const VN_Dvector aim = parentRoll.in(goal);

    const bool isFar = std::max({std::fabs(limb.planeGuide.x), std::fabs(limb.planeGuide.y),
                                 std::fabs(limb.planeGuide.z)}) >= SHORTEST;
    VN_Dvector up = Z, bendAxis = Z;
    if (limb.held == VN_IKCNS_UP_VECTOR) {
        up = limb.planeGuide;
        // If the limb points straight away from the up vector, rounding errors would decide about the plane.
        if (const VN_Dvector square = cross(aim, up); length(square) > 0.001 * length(aim) * length(up))
            bendAxis = square;
    } else if (limb.held == VN_IKCNS_PREFERRED_AXIS && isFar) {
        up = bendAxis = limb.planeGuide;
    }
    storeUpVectors(limb, up, goal, rolled);

    const LimbAxes frame = bendingAbout(bendAxis, aim);
    if (!rolled)
        return frame;
    return frame * (aboutParent ? parentRoll : limbTurn(roll, frame.x));
}

// ---- Angles of the models

// Adds whole turns to an angle, so that it is near the reference
static float nearestTurn(float reference, float angle)
{
    return float(angle + 2 * pi * std::round(reference / (2 * pi)));
}

static void wrapAngles(Limb &limb)
{
    for (LimbJoint &joint : limb.joints)
        for (float *angle : {&joint.angles.x, &joint.angles.y, &joint.angles.z})
            *angle = float(std::fmod(double(*angle), 2 * pi));
}

// Sets the angles from the first joint's turn and the other joints' bends. Rolls about bones add up along the chain,
// but the bends stay in their common plane.
static void setAnglesFromBends(Limb &limb)
{
    LimbJoint &first = limb.joints[0];
    first.angles = limbAngles(first.turn, first.angles);
    first.angles.z = nearestTurn(first.preferred.z, first.angles.z);

    double above = 0;
    for (LimbJoint &joint : limb.joints.subspan(1)) {
        const bool rolled = !VN_glbManip.oldJointRoll && isRolled(joint);
        const double roll = above + (rolled ? joint.preferred.x : 0);
        joint.turn = limbBend(joint.bend);
        joint.angles = {0, 0, float(joint.bend)};
        if (roll != 0 || above != 0) {
            joint.turn = limbTurn(roll, X) * joint.turn * limbTurn(-above, X);
            joint.angles = limbAngles(joint.turn, joint.angles);
        }
        above = roll;
    }
}

// The bend of a joint in a straight limb: half a turn if its bone has the opposite direction along X to the one before
static double straightBend(const Limb &limb, size_t joint)
{
    const bool wasOpposite = joint > 0 && limb.joints[joint - 1].bone.x < 0;
    return (limb.joints[joint].bone.x < 0) != wasOpposite ? pi : 0;
}

// ---- Closed formulas

static void solveOneJoint(Limb &limb, VN_Dvector goal)
{
    LimbJoint &joint = limb.joints[0];
    if (joint.length < SHORTEST || length(goal) < SHORTEST)
        return;

    joint.turn = limbBend(straightBend(limb, /*joint=*/0)) * aimFrame(limb, goal);
    setAnglesFromBends(limb);
}

// Computes the bends of two bones that reach from the origin to a point on the X axis
static void solveTriangle(double first, double second, double distance, bool positive, double *atRoot,
                          double *between)
{
    *atRoot = *between = 0;
    // Goals out of reach were moved to SHORTEST inside the full length. Half of that is a safe limit, so rounding can't
    // make the limb twitch.
    if (first + second < distance + 0.5 * SHORTEST)
        return;
    if (distance - SHORTEST < std::fabs(first - second)) {
        *between = pi;
        *atRoot = second > first ? pi : 0;
        return;
    }

    const double cosine =
        std::clamp((distance * distance - first * first - second * second) / (2 * first * second), -1.0, 1.0);
    const double sine = std::sqrt(1 - cosine * cosine) * (positive ? 1 : -1);
    *between = std::atan2(sine, cosine);
    *atRoot = -std::atan2(second * sine, first + second * cosine);
}

static void solveTwoJoints(Limb &limb, VN_Dvector goal)
{
    LimbJoint &first = limb.joints[0], &second = limb.joints[1];
    VN_Dvector target;
    if (first.length < SHORTEST || second.length < SHORTEST || limbReach(limb, goal, &target) == LIMB_AT_ROOT)
        return;

    const LimbAxes frame = aimFrame(limb, target);
    double atRoot, between;
    solveTriangle(first.length, second.length, length(target),
                  std::remainder(double(second.preferred.z), 2 * pi) > 0, &atRoot, &between);
    atRoot += straightBend(limb, /*joint=*/0);
    second.bend = between + straightBend(limb, /*joint=*/1);

    if (VN_glbManip.oldJointRoll && isRolled(second)) {
        const LimbAxes roll = limbTurn(second.preferred.x, X);
        first.turn = limbTurn(atRoot, roll.z) * frame;
        setAnglesFromBends(limb);
        second.turn = limbBend(second.bend) * roll;
        second.angles = limbAngles(second.turn, second.angles);
    } else {
        first.turn = limbBend(atRoot) * frame;
        setAnglesFromBends(limb);
    }
    second.angles.z = nearestTurn(second.preferred.z, second.angles.z);
}

// ---- Steps

namespace
{
// Moves the end of a limb from one place to the next. If a step is too long, it is divided into halves.
class Stepper
{
  public:
    Stepper(Limb &moved, double precision) : limb(moved), tolerance(precision) {}

    // Moves the end in stages. share: part of the remaining distance for each stage
    bool approach(VN_Dvector target, double nearEnough, double share);
    void finish(VN_Dvector target, double precision);

  private:
    bool moveTo(VN_Dvector target, double precision, int depth);
    double turnJoints(VN_Dvector offset); // returns the largest turn
    void undoTurns();

    Limb &limb;
    const double tolerance;
    int stepsLeft = 3000; // limits the time for a frame
};
} // namespace

double Stepper::turnJoints(VN_Dvector offset)
{
    LimbMovements movements;
    for (const LimbJoint &joint : limb.joints) {
        const VN_Dvector arm = limb.end - joint.position;
        if (limb.spatial) {
            // The sum for turns about X, Y and Z: |arm|^2 minus the products of the arm's coordinates
            const double square = dot(arm, arm);
            movements.add(arm, /*factor=*/-1);
            movements.x.x += square;
            movements.y.y += square;
            movements.z.z += square;
        } else {
            movements.add(cross(joint.axes.z, arm));
        }
    }
    const VN_Dvector pull = movements.pull(offset, /*damping=*/1e-6);

    double largest = 0;
    for (LimbJoint &joint : limb.joints) {
        joint.formerTurn = joint.turn;
        joint.formerBend = joint.bend;
        const VN_Dvector turn = joint.axes.in(cross(limb.end - joint.position, pull));
        largest = std::max(largest, limb.spatial ? length(turn) : std::fabs(turn.z));
        if (limb.spatial) {
            joint.turn = limbTurn(turn) * joint.turn;
        } else {
            joint.bend += turn.z;
            joint.turn = limbBend(joint.bend);
        }
    }
    limbPose(limb);
    return largest;
}

void Stepper::undoTurns()
{
    for (LimbJoint &joint : limb.joints) {
        joint.turn = joint.formerTurn;
        joint.bend = joint.formerBend;
    }
    limbPose(limb);
}

// A joint that turns farther in one step may meet the target by chance, and is bent to the other side then.
static constexpr double LARGEST_TURN = 0.5 * pi;

// False: there were too many steps
bool Stepper::moveTo(VN_Dvector target, double precision, int depth)
{
    if (depth > 20 || --stepsLeft < 0)
        return false;

    const VN_Dvector from = limb.end;
    const double turn = turnJoints(target - from);
    if (turn < LARGEST_TURN && length(target - limb.end) <= precision)
        return true;

    undoTurns();
    VN_Dvector middle;
    limbReach(limb, (from + target) * 0.5, &middle);
    // In a plane, intermediate places needn't be reached exactly.
    const bool halfway = moveTo(middle, limb.spatial ? precision : 2 * precision, depth + 1);
    return (halfway || !limb.spatial) && moveTo(target, precision, depth + 1);
}

bool Stepper::approach(VN_Dvector target, double nearEnough, double share)
{
    VN_Dvector position = limb.end;
    while (length(target - position) > nearEnough) {
        position = share == 1 ? target : position + (target - position) * share;
        if (!moveTo(position, tolerance, /*depth=*/0) && limb.spatial)
            return false;
    }
    return length(target - position) == 0 || moveTo(target, tolerance, /*depth=*/0);
}

// Moves the end exactly to the target. If it could stop anywhere within the tolerance, it would tremble while goal or
// root move.
void Stepper::finish(VN_Dvector target, double precision)
{
    double distance = length(target - limb.end);
    for (int i = 0; i < 8 && distance > precision; ++i) {
        turnJoints(target - limb.end);
        const double former = std::exchange(distance, length(target - limb.end));
        if (distance >= former)
            return undoTurns();
    }
}

// ---- Long limbs

static float keptBent(float angle)
{
    if (std::fabs(angle) >= SMALLEST_BEND)
        return angle;
    return float(angle > 0 ? SMALLEST_BEND : -SMALLEST_BEND);
}

// Starts with the end on the X axis, and with the preferred or the present bends
static void setStartPose(Limb &limb, bool preferred)
{
    for (LimbJoint &joint : limb.joints) {
        VN_Vector angles = preferred ? joint.preferred : joint.angles;
        angles.z = keptBent(angles.z);
        joint.bend = &joint == &limb.joints[0] ? 0 : angles.z;
        joint.turn = limb.spatial ? limbTurn(toDouble(angles)) : limbBend(joint.bend);
        if (limb.spatial && &joint != &limb.joints[0])
            joint.angles = angles;
    }
    limbPose(limb);

    LimbJoint &first = limb.joints[0];
    const VN_Dvector end = limb.end;
    const double azimuth = std::atan2(end.y, end.x);
    if (limb.spatial) {
        const double elevation = std::atan2(-end.z, std::hypot(end.x, end.y));
        first.turn = first.turn * limbBend(-azimuth) * limbTurn(-elevation, {0, 1, 0});
    } else {
        first.bend = -azimuth;
        first.turn = limbBend(first.bend);
    }
    limbPose(limb);
}

static void stretch(Limb &limb, VN_Dvector target)
{
    const LimbAxes frame = aimFrame(limb, target);
    for (size_t i = 0; i < limb.joints.size(); ++i) {
        LimbJoint &joint = limb.joints[i];
        joint.bend = straightBend(limb, i);
        joint.turn = limbBend(joint.bend);
        if (limb.spatial)
            joint.turn = limbTurn(joint.preferred.x, X) * joint.turn;
    }
    limb.joints[0].turn = limbBend(limb.joints[0].bend) * frame;
}

static void setAnglesFromTurns(Limb &limb)
{
    for (LimbJoint &joint : limb.joints)
        joint.angles = limbAngles(joint.turn, joint.angles);
}

static bool solveChain(Limb &limb, VN_Dvector goal, bool fromPreferred)
{
    const double total = limbLength(limb), tolerance = 0.0008 * total,
                 closest = 1e-6 * (total + length(limb.origin)); // precision of positions in the world
    const bool hasStub = std::any_of(limb.joints.begin(), limb.joints.end(),
                                     [](const LimbJoint &joint) { return joint.length < SHORTEST; });
    if (limb.held == VN_IKCNS_NONE && (hasStub || length(goal - limb.end) < closest))
        return true;

    VN_Dvector target;
    const LimbReach reach = limbReach(limb, goal, &target);
    if (reach == LIMB_AT_ROOT)
        return true;

    if (reach == LIMB_TOO_SHORT) {
        stretch(limb, target);
    } else {
        // From a straight pose, the end is moved in stages. If the solve starts from the preferred pose, which is bent,
        // the result doesn't depend on the frame shown before.
        const bool startsPreferred = fromPreferred && !limbIsLimited(limb.joints[0]);
        const bool straight = !startsPreferred && std::fabs(total - length(limb.end)) < 0.00001;
        const double nearEnough = (limb.spatial ? 0.001 : 0.0005) * (!straight      ? 1
                                                                     : limb.spatial ? 0.5
                                                                                    : 0.2);
        const double share = !straight ? 1 : limb.spatial ? 0.618 : 0.718;

        const LimbAxes frame = aimFrame(limb, target, !limb.spatial);
        setStartPose(limb, startsPreferred);
        Stepper stepper(limb, tolerance);
        const VN_Dvector position = {length(target), 0, 0};
        if (!stepper.approach(position, nearEnough, share) && limb.spatial)
            return false;
        stepper.finish(position, closest);
        limb.joints[0].turn = limb.joints[0].turn * frame;
    }

    if (limb.spatial)
        setAnglesFromTurns(limb);
    else
        setAnglesFromBends(limb);
    return true;
}

// ---- One solve

static bool solveFreely(Limb &limb, VN_Dvector goal, bool fromPreferred)
{
    const size_t count = limb.joints.size();
    if (count > 2 || (count == 2 && limb.spatial))
        return solveChain(limb, goal, fromPreferred);

    if (count == 2)
        solveTwoJoints(limb, goal);
    else
        solveOneJoint(limb, goal);
    return true;
}

bool limbSolve(Limb &limb, VN_Dvector goal, bool fromPreferred)
{
    std::vector<VN_Vector> formerAngles;
    for (const LimbJoint &joint : limb.joints)
        formerAngles.push_back(joint.angles);
    if (!solveFreely(limb, limb.fromWorld(goal), fromPreferred)) {
        for (size_t i = 0; i < formerAngles.size(); ++i)
            limb.joints[i].angles = formerAngles[i];
        limbPoseFromAngles(limb);
        return false;
    }

    wrapAngles(limb);
    size_t firstAtLimit = limb.joints.size();
    for (size_t i = limb.joints.size(); i-- > 0;)
        if (limbApplyLimits(limb.joints[i]) > 0)
            firstAtLimit = i;
    limbPoseFromAngles(limb);
    if (firstAtLimit + 1 >= limb.joints.size())
        return true;

    Limb below = limbBelow(limb, firstAtLimit);
    const bool isSolved =
        limbIsPulledOut(below, below.fromWorld(goal)) || limbSolve(below, goal, fromPreferred);
    limbPose(limb);
    return isSolved;
}
