// Makes a scene with a walking figure: its hips follow a path, its legs reach for goals, its knees have limits, and its
// head looks at a ball.
//
//     walking_figure DATABASE
//
// If the scene exists, a new version is saved.

#include <math.h>

#include <string>
#include <vector>

#include "core/anim/path.h"
#include "core/anim/updlist.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/parenting.h"
#include "samples/scene_maker.h"

// Builds a figure from bars, balls and chains of joints, and computes its walk from a few
// constants. The hips carry the trunk and the legs, and the trunk carries arms and head, so moving
// the hips along their path moves the whole body. The feet get their own keys from the same stride
// and cycle as the path; these must agree, or the feet would drift away from the body. The ball is
// made first because the head's constraint refers to it.
constexpr int frames = 96, cycle = 24; // a cycle has two steps
constexpr double stride = 3.6;         // distance of a cycle
// Above 0.5, so that both feet stand for a tenth of a cycle at each change of legs.
constexpr double stance = 0.6;         // part of a cycle in which a foot stands
// The walk covers 4 cycles of 3.6, from x = -7.2 to 7.2, with its middle at the origin.
constexpr double start = -0.5 * stride * frames / cycle;
// The leg must be able to reach the foot: thigh and shin give 4.2, while the highest hips, at
// 4.44, are 4.09 above the ankle. With less reserve the legs would be pulled straight.
constexpr double thigh = 2.1, shin = 2.1, hipHeight = 4.35, ankle = 0.35;
constexpr float degrees = float(M_PI / 180);

// ---- Bodies

static __VN_Model *place(__VN_Model *model, VN_Vector position, VN_Vector angles = {})
{
    // Callers give angles in degrees; the state takes radians.
    const VN_Vector scaling = {1, 1, 1}, rotation = angles * degrees;
    VN_modelSetState(model, &scaling, &rotation, &position);
    return model;
}

// Adds a model to a hierarchy that is already in the scene.
static __VN_Model *hang(__VN_Model *model, __VN_Model *father, VN_Vector position)
{
    VN_GrafList *list = vn_currentGrafList();
    VN_modelCreateParent(VN_findGlData(list, father, VN_GRAF_MODEL),
                         VN_findGlData(list, model, VN_GRAF_MODEL), VN_KEEP_SELECTION);
    // Comes after the parenting, since the position is meant relative to the father.
    return place(model, position);
}

// Makes a round bar along X, from 0 to its length.
static VN_Mesh *roundBar(double length, double from, double to)
{
    return meshOver(20, 16, true, [=](double round, double up) {
        const double angle = M_PI * up, bulge = sin(angle), radius = from + (to - from) * up;
        // The first half of the rows forms the cap around 0, the second half the cap around the
        // length, so the bar sticks out by its radius at both ends. A single band of faces between
        // the two halves makes the straight side.
        const double along = up < 0.5 ? -from * cos(angle) : length - to * cos(angle);
        // The power 0.6 makes the caps blunter. At the poles it is left out, because sin(M_PI) is
        // not exactly 0 in floating point: the power would raise 1.2e-16 to about 3e-10.
        const double thick = radius * pow(bulge, up == 0 || up == 1 ? 1 : 0.6);
        return vector(along, -thick * cos(2 * M_PI * round), -thick * sin(2 * M_PI * round));
    });
}

static __VN_Model *addBar(const char *name, __VN_Model *father, double length, double from, double to,
                          __VN_Material *material)
{
    // show comes first: hang looks up both models in the list of the scene.
    return hang(show(newModel(name, VN_MODELTYPE_MESH, roundBar(length, from, to), {}), material), father,
                {});
}

static VN_Mesh *ball(double radius)
{
    return meshOver(32, 16, true, [=](double round, double up) { return onSphere(round, up, radius); });
}

static void constrain(__VN_Model *model, __VN_Model *reference, int relation)
{
    VN_itemSetConstraint(model, VN_GRAF_MODEL, reference, VN_GRAF_MODEL, relation);
}

// ---- Legs

// Adds a hanging limb with two bones. The angle rotates its first joint. Returns the effector.
static __VN_Model *addLimb(__VN_Model *father, VN_Vector position, double upper, double lower, float bend,
                           __VN_Material *material)
{
    __VN_Model *root = VN_chainCreate({}, {});
    // Bones run along the X axis of their joint, so -90 degrees makes the limb hang down. This
    // turn has to be in the joint, because hang resets the rotation of the root.
    __VN_Model *end = VN_chainAddJoint(root, /*is3D=*/0, VN_BONE_BY_ANGLES, {0, 0, -90 * degrees},
                                       float(upper), VN_IKCNS_NONE);
    end = VN_chainAddJoint(end, /*is3D=*/0, VN_BONE_BY_ANGLES, {0, 0, bend * degrees}, float(lower),
                           VN_IKCNS_NONE);
    if (!end)
        throw std::runtime_error("a limb can't be made");
    VN_skeChainRename(root, /*newChain=*/1);
    hang(root, father, position);

    // Both bars have the same radius where they meet: for a leg, 0.336 at the hip, 0.252 at the
    // knee and 0.168 at the ankle.
    const double thickness = 0.16 * upper;
    addBar("upper", root->son, upper, thickness, 0.75 * thickness, material);
    addBar("lower", end->father, lower, 0.75 * thickness, 0.5 * thickness, material);
    return end;
}

static void limitKnee(__VN_Model *knee)
{
    // constrain has no parameter for the limits, so they are written to the shared defaults before
    // it is called. They stay there afterwards: a later limit of this kind has to set its own
    // values.
    VN_RelRotLimData &limits = vn_rotlimDefaults;
    limits.minActive[2] = limits.maxActive[2] = 1;
    limits.minLimit[2] = -140;
    // Negative angles bend the shin backwards. The upper limit stays below 0, so the knee never
    // gets quite straight or bends forwards; the -20 degrees from addLeg lie within the range.
    limits.maxLimit[2] = -4;
    vn_rotlimUpdateRadians(&limits);
    constrain(knee, knee, VN_REL_ROTATION_LIMIT);
}

// The foot stands while the hips pass over it, then swings forward.
static void animateFoot(__VN_Model *foot, double side, double phase)
{
    std::vector<Key> x, y, turn;
    for (int frame = 1; frame <= frames + 1; ++frame) {
        // step counts the finished cycles of this foot and fraction tells how far it is in the
        // current one, with 0 where it lands.
        const double time = double(frame - 1) / cycle + phase, step = floor(time), fraction = time - step;
        const double swing = fraction < stance ? 0 : (fraction - stance) / (1 - stance);
        const double eased = swing * swing * (3 - 2 * swing);
        // While the foot stands, x is constant. It lands stance / 2 of a stride ahead of the hips
        // and leaves the ground as far behind them: with phase 0 at frame 1, the foot is at -7.2 +
        // 3.6 * 0.3 = -6.12 and the hips are at -7.2. The swing then adds one whole stride, which
        // joins the next step without a jump.
        x.push_back({frame, float(start + stride * (step - phase + stance / 2 + eased))});
        // The heel begins to rise at 0.4, before the swing starts at 0.6, is highest at 0.7 and is
        // down again at 1. The divisor is 1 - 0.4, not stance.
        const double heel = fraction > 0.4 ? sin(M_PI * (fraction - 0.4) / 0.6) : 0;
        y.push_back({frame, float(ankle + 0.55 * sin(M_PI * swing) + 0.25 * heel)});
        // Tips the toes down while the heel is up, about -33 degrees at the start of the swing,
        // and lifts them late in the swing. Both parts are 0 on landing, so the foot stands flat.
        turn.push_back({frame, float(-38 * heel * (1 - swing) + 14 * sin(M_PI * swing) * swing)});
    }
    animate(foot, VN_FCV_MODEL_TRANSLATION_X, VN_INTERP_LINEAR, x);
    animate(foot, VN_FCV_MODEL_TRANSLATION_Y, VN_INTERP_LINEAR, y);
    animate(foot, VN_FCV_MODEL_TRANSLATION_Z, VN_INTERP_LINEAR, {{1, float(side)}});
    animate(foot, VN_FCV_MODEL_ROTATION_Z, VN_INTERP_LINEAR, turn);
}

static void addLeg(__VN_Model *hips, double side, double phase, __VN_Material *cloth, __VN_Material *leather)
{
    __VN_Model *foot = addLimb(hips, vector(0, 0, side), thigh, shin, -20, cloth);
    VN_effectorSetRotationCns(foot, /*on=*/1); // rotates independently of the leg
    // The father of the effector is the second joint, the knee.
    limitKnee(foot->father);

    Faces shoe;
    addBox(shoe, vector(0.3, -0.17, 0), vector(0.62, 0.16, 0.24));
    hang(show(newModel("shoe", VN_MODELTYPE_MESH, meshOfFaces(shoe), {}), leather), foot, {});
    animateFoot(foot, side, phase);
}

// ---- The rest of the figure

static void addArm(__VN_Model *trunk, double side, double phase, __VN_Material *cloth, __VN_Material *skin)
{
    // The positive bend turns the forearm forwards, opposite to a knee.
    __VN_Model *hand = addLimb(trunk, vector(0, 2.5, side), 1.5, 1.4, 25, cloth);
    hang(show(newModel("hand", VN_MODELTYPE_MESH, ball(0.24), {}), skin), hand, {});

    std::vector<Key> shoulder, elbow;
    for (int frame = 1; frame <= frames + 1; frame += 2) {
        // addFigure passes the phase of the leg on this side plus 0.75. At frame 1 the left foot,
        // with phase 0, lands in front, while swing is sin(270 degrees) = -1 and the arm points
        // back at -120 degrees: arm and leg of a side move against each other.
        const double swing = sin(2 * M_PI * (double(frame - 1) / cycle + phase));
        shoulder.push_back({frame, float(-92 + 28 * swing)});
        // The elbow is bent most, 44 degrees, when the arm is in front, and least, 12, when it is
        // behind.
        elbow.push_back({frame, float(28 + 16 * swing)});
    }
    animate(hand->father->father, VN_FCV_MODEL_ROTATION_Z, VN_INTERP_LINEAR, shoulder);
    animate(hand->father, VN_FCV_MODEL_ROTATION_Z, VN_INTERP_LINEAR, elbow);
}

// X is the direction of view.
static void addHead(__VN_Model *trunk, __VN_Model *seen, __VN_Material *skin, __VN_Material *dark)
{
    __VN_Model *head =
        hang(show(newModel("head", VN_MODELTYPE_MESH, ball(0.72), {}), skin), trunk, vector(0.1, 3.75, 0));
    hang(show(newModel("nose", VN_MODELTYPE_MESH, ball(0.16), {}), skin), head, vector(0.75, -0.05, 0));
    for (const double side : {-0.27, 0.27})
        hang(show(newModel("eye", VN_MODELTYPE_MESH, ball(0.1), {}), dark), head, vector(0.62, 0.18, side));
    hang(show(newModel("neck", VN_MODELTYPE_MESH, ball(0.3), {}), skin), trunk, vector(0.03, 3, 0));
    // Nose and eyes hang on the head and turn with it; the neck hangs on the trunk and doesn't.
    constrain(head, seen, VN_REL_DIRECTION_CONSTRAINT);
}

// The hips go down with each step.
static void followWay(__VN_Model *hips)
{
    std::vector<VN_Vector> points;
    // Eight points a cycle, four for each bob: the hips are lowest, 4.26, at i = 0, 4, 8 and so
    // on, where a foot lands, and highest, 4.44, halfway between.
    for (int i = 0; i <= 8 * frames / cycle; ++i)
        points.push_back(vector(start + stride * i / 8, hipHeight - 0.09 * cos(M_PI * i / 2), 0));
    __VN_Model *path = show(newModel("way", VN_MODELTYPE_SPLINE, splineThrough(points), {}));
    VN_modelSetPath(hips, path);
    VN_pathElementSet(hips, VN_GRAF_MODEL, path);
    // Linear keys from 0 to 100 percent over the same 96 frames as the keys of the feet keep both
    // in step.
    animate(hips, VN_FCV_MODEL_PATH, VN_INTERP_LINEAR, {{1, 0}, {frames + 1, 100}});
}

static void addFigure(__VN_Model *seen)
{
    __VN_Material *shirt = newMaterial("shirt", vector(0.8, 0.25, 0.2), 0.1f);
    __VN_Material *trousers = newMaterial("trousers", vector(0.2, 0.3, 0.5), 0.1f);
    __VN_Material *skin = newMaterial("skin", vector(0.85, 0.62, 0.48), 0.2f);
    __VN_Material *dark = newMaterial("dark", vector(0.12, 0.09, 0.08), 0.6f);

    __VN_Model *hips =
        show(newModel("hips", VN_MODELTYPE_MESH, ball(0.62), vector(start, hipHeight, 0)), trousers);
    const auto trunkAt = [](double round, double up) {
        // The sine runs from 0.04 to 0.96 of a half turn, not from 0 to 1, so the trunk keeps some
        // width at its top and bottom.
        const VN_Vector p =
            turned(round, (0.5 + 0.35 * up) * pow(sin(M_PI * (0.04 + 0.92 * up)), 0.5), 3 * up);
        // X points forwards, so this makes the chest flatter than it is wide.
        return vector(0.75 * p.x, p.y, p.z);
    };
    __VN_Model *trunk = hang(
        show(newModel("trunk", VN_MODELTYPE_MESH, meshOver(32, 20, true, trunkAt), {}), shirt), hips, {});

    for (const int side : {-1, 1}) {
        // Half a cycle apart, so that one foot swings while the other stands.
        const double phase = side < 0 ? 0 : 0.5;
        addLeg(hips, 0.38 * side, phase, trousers, dark);
        addArm(trunk, 0.95 * side, phase + 0.75, shirt, skin);
    }
    addHead(trunk, seen, skin, dark);
    followWay(hips);
}

// ---- The scene

// The ball jumps beside the figure, from far ahead to far behind.
static __VN_Model *addBall()
{
    __VN_Model *model = show(newModel("ball", VN_MODELTYPE_MESH, ball(0.55), vector(9, 2, 4)),
                             newMaterial("rubber", vector(0.95, 0.75, 0.15), 0.7f));
    std::vector<Key> height;
    for (int frame = 1; frame <= frames + 1; frame += 2) {
        const double fraction = (frame - 1) % cycle / double(cycle);
        // 0.55 is the radius, so the ball just touches the ground at each multiple of the cycle;
        // halfway it is at 0.55 + 26 * 0.25 = 7.05. As the cycle is even, the steps of 2 frames
        // hit every landing.
        height.push_back({frame, float(0.55 + 26 * fraction * (1 - fraction))});
    }
    animate(model, VN_FCV_MODEL_TRANSLATION_X, VN_INTERP_LINEAR, {{1, 6}, {frames + 1, -2}});
    animate(model, VN_FCV_MODEL_TRANSLATION_Y, VN_INTERP_LINEAR, height);
    return model;
}

static void makeScene(int database)
{
    const QLN_Scene scene = newScene();
    setFrames(frames);
    setSize(960, 540);

    // Reaches from z = 30, behind the camera at z = 25, far into the distance.
    const auto ground = [](double x, double y) { return vector(400 * x - 200, 0, 30 - 400 * y); };
    show(newModel("ground", VN_MODELTYPE_MESH, meshOver(1, 1, false, ground), {}),
         newMaterial("sand", vector(0.62, 0.58, 0.48), /*shine=*/0));
    addFigure(addBall());

    addLight("sky", VN_LIGHT_INFINITE, vector(0.2, 0.7, 0.7), vector(0.35, 0.37, 0.42), /*shadow=*/false);
    addLight("sun", VN_LIGHT_INFINITE, vector(-0.35, 0.75, 0.6), vector(0.75, 0.7, 0.6), /*shadow=*/true);
    aim(vector(1, 6.5, 25), vector(0, 3.9, 0));
    VN_sceneFrameUpdate(VN_frameCurrent); // so that the state of this frame is saved
    save(database, scene, "walking_figure");
}

int main(int count, char **arguments)
{
    return makeScenes(count, arguments,
                      "walking_figure DATABASE\nMakes a database with a scene whose figure walks.",
                      [](int database, const fs::path &) {
                          // Set before the models are made, as several share a name: "upper" and
                          // "lower" occur four times, "eye" twice.
                          VN_uniqueNameFlag = 1;
                          makeScene(database);
                      });
}
