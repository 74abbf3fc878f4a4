// Makes a scene of skins that follow their skeletons: an arm whose muscle swells as it bends, and a tentacle.
//
//     skinned_limbs DATABASE
//
// If the scene exists, a new version is saved.

#include "core/anim/updlist.h"
#include "samples/skins.h"

// Builds two chains of joints, wraps a rounded mesh around each and binds it, then puts rotation
// keys on the joints so that the skins deform. One limb shape serves both: it gets its
// cross-section from a function of x, measured along the chain from the first joint. makeScene
// opens the scene before it adds models and saves it last. The motions have the same pose at
// frames 1 and 97, so the 96 frames can repeat without a jump.
constexpr int frames = 96;

// Makes a limb around the X axis with rounded ends. radii(x) returns half of its height and depth.
template <class Radii>
static VN_Mesh *limb(int columns, int rows, double from, double to, Radii radii)
{
    return meshOver(columns, rows, true, [=](double round, double up) {
        const double x = from + (to - from) * (1 - cos(M_PI * up)) / 2; // rows are closer at the ends
        // Rounds the last half unit at both ends like a quarter ellipse: 0.25 from an end, end is
        // 0.5 and cap is sqrt(0.5 * 1.5) = 0.87. At the end itself cap is 0, which closes the mesh
        // in a point.
        const double end = std::min(1.0, 2 * std::min(x - from, to - x)), cap = sqrt(end * (2 - end));
        const auto [height, depth] = radii(x);
        return vector(x, -cap * height * cos(2 * M_PI * round), -cap * depth * sin(2 * M_PI * round));
    });
}

static void addArm()
{
    __VN_Model *chain = addChain(vector(-5.5, 2.6, 0), {}, 3, 3);
    const auto radii = [](double x) {
        // The elbow is at x = 3 and the wrist at x = 6, so the bumps at 1.4, 4 and 7 lie on upper
        // arm, forearm and hand.
        const double muscles = 0.1 * exp(-pow(x - 1.4, 2)) + 0.16 * exp(-1.5 * pow(x - 4, 2));
        const double fist = 0.28 * exp(-3 * pow(x - 7, 2)), thick = 0.58 - 0.045 * x + muscles + fist;
        return std::pair(thick, thick * (1 + 0.6 * fist));
    };
    __VN_Model *skin = show(newModel("arm", VN_MODELTYPE_MESH, limb(48, 160, -0.4, 7.6, radii), {}),
                            newMaterial("skin", vector(0.85, 0.6, 0.46), 0.2f));
    bind(skin, chain, 0.35f);

    // Must be a reference: a copy would leave the joint's own swelling unchanged.
    envdefcrv &biceps = chain->son->envInfo->innerSwelling;
    biceps.mode = VN_SWELLING_COSINE;
    biceps.swellStart = 0.1f; // start, end and height of the swelling
    biceps.swellEnd = 0.85f;
    biceps.swellAmplitude = 0.6f;

    __VN_Model *elbow = chain->son->son, *wrist = elbow->son;
    animate(elbow, VN_FCV_MODEL_ROTATION_Z, VN_INTERP_SPLINE,
            {{1, 0}, {40, 112}, {56, 112}, {frames + 1, 0}});
    animate(wrist, VN_FCV_MODEL_ROTATION_Z, VN_INTERP_SPLINE,
            {{1, -20}, {40, 35}, {56, 35}, {frames + 1, -20}});
}

static void addTentacle()
{
    constexpr int bones = 8;
    __VN_Model *chain = addChain(vector(5, 0, 0), {0, 0, 90}, bones, 0.9f);
    const auto radii = [](double x) {
        // The extra 0.2 keeps the base of pow above zero at the tip, x = 7.2, where the radius is
        // still about 0.04.
        const double radius = 0.75 * pow(1 - x / (0.9 * bones + 0.2), 0.8);
        return std::pair(radius, radius);
    };
    __VN_Model *skin = show(newModel("tentacle", VN_MODELTYPE_MESH, limb(32, 160, 0, 0.9 * bones, radii), {}),
                            newMaterial("wet", vector(0.35, 0.2, 0.5), 0.8f));
    bind(skin, chain, 0.5f);

    int i = 0;
    // Starts at the second joint, so the one that carries the skin stays still, and stops at the
    // effector, which is no joint.
    for (__VN_Model *joint = chain->son->son; joint->type == VN_MODELTYPE_JOINT; joint = joint->son, ++i) {
        std::vector<Key> sideways, forwards;
        for (int frame = 1; frame <= frames + 1; frame += 4) {
            // Each joint lags 0.13 of a cycle behind its father, which makes a wave run to the
            // tip. The swing grows too: 12 degrees sideways at i = 0, 36 at i = 6.
            const double phase = 2 * M_PI * (double(frame - 1) / frames - 0.13 * i);
            sideways.push_back({frame, float((12 + 4 * i) * sin(phase))});
            forwards.push_back({frame, float((8 + 4 * i) * cos(phase))});
        }
        animate(joint, VN_FCV_MODEL_ROTATION_Z, VN_INTERP_SPLINE, sideways);
        animate(joint, VN_FCV_MODEL_ROTATION_Y, VN_INTERP_SPLINE, forwards);
    }
}

static void makeScene(int database)
{
    const QLN_Scene scene = newScene();
    setFrames(frames);
    setSize(960, 540);

    const auto ground = [](double x, double y) { return vector(400 * x - 200, 0, 30 - 400 * y); };
    show(newModel("ground", VN_MODELTYPE_MESH, meshOver(1, 1, false, ground), {}),
         newMaterial("stone", vector(0.55, 0.57, 0.6), /*shine=*/0));
    addArm();
    addTentacle();

    addLight("sky", VN_LIGHT_INFINITE, vector(0.2, 0.7, 0.7), vector(0.35, 0.37, 0.42), /*shadow=*/false);
    addLight("sun", VN_LIGHT_POINT, vector(-8, 18, 16), vector(0.8, 0.76, 0.66), /*shadow=*/true);
    aim(vector(0, 5.5, 21), vector(0.4, 3.7, 0));
    VN_sceneFrameUpdate(VN_frameCurrent); // so that the state of this frame is saved
    save(database, scene, "skinned_limbs");
}

int main(int count, char **arguments)
{
    return makeScenes(count, arguments, "skinned_limbs DATABASE",
                      [](int database, const fs::path &) { makeScene(database); });
}
