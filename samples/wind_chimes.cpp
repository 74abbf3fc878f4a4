// Makes a scene with wind chimes: a gust of wind drives tubes on strings against the ball between them. The motion is
// simulated.
//
//     wind_chimes DATABASE
//
// If the scene exists, a new version is saved.

#include "samples/bodies.h"

// Hangs tubes in a ring around a ball, each on a chain of two joints, one for the string and one
// for the body, and lets a simulation move them. hang returns a Thing with the lower joint, the
// solid and its obstacle kind; the collisions, the wind and the simulation all work from that
// list. Bodies, collisions and wind have to be set up before simulate is called, and the scene is
// saved after it.
constexpr int frames = 144, tubes = 7;
constexpr double ring = 3.4, top = 22;

// Hangs a body on a string.
static Thing hang(const char *name, VN_Vector position, float string, VN_Mesh *mesh, float length,
                  __VN_Material *material, __VN_Material *thread)
{
    // The chain points down, with one bone as long as the string and one as long as the body.
    const std::vector<__VN_Model *> joints = newChain(position, -90, {string, length});
    const auto line = [=](double round, double up) { return turned(round, 0.05, -string * (1 - up)); };
    __VN_Model *cord = show(newModel("cord", VN_MODELTYPE_MESH, meshOver(6, 1, true, line), {}), thread);
    // The meshes hang along -Y, but the bones run along their X axis. Turning by 90 degrees maps
    // -Y to X and so lays the mesh along the bone.
    attach(cord, joints[0], {}, vector(0, 0, 90));
    __VN_Model *solid =
        attach(show(newModel(name, VN_MODELTYPE_MESH, mesh, {}), material), joints[1], {}, vector(0, 0, 90));
    solid->phyProps->elast = 0.8f;

    makeBody(VN_modelRoot(joints[0]));
    // Three values, one for each axis, on both joints, so that the string as well as the body is
    // damped.
    for (const __VN_Model *joint : joints)
        std::fill_n(joint->jntInfo->friction, 3, 0.8f);
    return {joints[1], solid, VN_OBSTACLE_BOX};
}

static std::vector<Thing> hangAll()
{
    __VN_Material *brass = newMaterial("brass", vector(0.75, 0.55, 0.2), 0.9f, 0.25f);
    __VN_Material *thread = newMaterial("thread", vector(0.8, 0.8, 0.75), 0.1f);
    std::vector<Thing> things;
    for (int i = 0; i < tubes; ++i) {
        const float length = float(7 + i);
        const auto tube = [=](double round, double up) { return turned(round, 0.45, -length * (1 - up)); };
        // The temporary string lives until the end of this statement, so its c_str() stays valid
        // during hang. The tubes begin at 22 - 2.5 = 19.5 and get longer from 7 to 13, so their
        // lower ends lie between 12.5 and 6.5.
        things.push_back(hang(("tube" + std::to_string(i)).c_str(), turned(double(i) / tubes, ring, top),
                              2.5f, meshOver(24, 1, true, tube), length, brass, thread));
    }

    // The ball in the middle
    const auto ball = [](double round, double up) { return onSphere(round, up, 1.3) - vector(0, 1.3, 0); };
    things.push_back(hang("ball", vector(0, top, 0), 5.5f, meshOver(32, 16, true, ball), 2.6f,
                          newMaterial("wood", vector(0.45, 0.22, 0.1), 0.3f), thread));
    // hang marks every body as a box, so the ball has to be changed here.
    things.back().kind = VN_OBSTACLE_SPHERE;
    return things;
}

static void letWindBlow(const std::vector<Thing> &things)
{
    __VN_Model *wind = VN_dynaConstraintGet(VN_DYNCONS_WIND, /*select=*/0);
    // Gusts peak at frames 24, 84 and 108, with a calm from 40 to 70 in which the chimes can swing
    // out.
    animate(wind, VN_FCV_MODEL_SCALING_Y, VN_INTERP_SPLINE,
            {{1, 1}, {12, 1}, {24, 28}, {40, 1}, {70, 1}, {84, 42}, {96, 10}, {108, 32}, {120, 1}});
    animate(wind, VN_FCV_MODEL_ROTATION_Y, VN_INTERP_SPLINE, {{1, 20}, {60, -30}, {frames, 40}});
    for (const Thing &thing : things)
        vn_dynaConstraintLink(VN_modelRoot(thing.body), VN_DYNCONS_WIND, wind, /*obstacleKind=*/0);
}

static void makeScene(int database, const fs::path &)
{
    const QLN_Scene scene = newScene();
    setFrames(frames);
    setSize(960, 540);

    const auto disc = [](double round, double up) {
        // The four rows are at 0, 1/3, 2/3 and 1: centre and rim of the underside, then rim and
        // centre of the upper side. The underside is at the height where the strings begin, and
        // 4.2 covers the ring with its tubes, 3.4 + 0.45.
        return turned(round, up == 0 || up == 1 ? 0 : 4.2, up < 0.5 ? top : top + 0.7);
    };
    show(newModel("disc", VN_MODELTYPE_MESH, meshOver(48, 3, true, disc), {}),
         newMaterial("oak", vector(0.5, 0.33, 0.18), 0.3f));
    const auto wall = [](double x, double y) { return vector(120 * x - 60, 70 * y - 25, -14); };
    show(newModel("wall", VN_MODELTYPE_MESH, meshOver(1, 1, false, wall), {}),
         newMaterial("plaster", vector(0.62, 0.72, 0.78), 0.05f));

    const std::vector<Thing> things = hangAll();
    letPushEachOther(things);
    letWindBlow(things);
    std::vector<__VN_Model *> roots;
    for (const Thing &thing : things)
        roots.push_back(VN_modelRoot(thing.body));
    // The simulation gets the roots of the chains, while a Thing holds the lower joint.
    simulateFrom(6, roots);
    simulate();

    addLight("sun", VN_LIGHT_INFINITE, vector(-0.5, 0.6, 0.8), vector(0.9, 0.86, 0.78), /*shadow=*/true);
    addLight("sky", VN_LIGHT_INFINITE, vector(0.6, 0.5, 0.6), vector(0.3, 0.33, 0.4), /*shadow=*/false);
    aim(vector(7, 15, 33), vector(1, 14.5, 0));
    save(database, scene, "wind_chimes");
}

int main(int count, char **arguments)
{
    return makeScenes(count, arguments,
                      "wind_chimes DATABASE\nMakes a database with wind chimes in the wind.", makeScene);
}
