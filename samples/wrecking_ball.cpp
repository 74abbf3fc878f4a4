// Makes a scene in which a ball on a chain swings into a wall of toy blocks. Nothing is animated by hand: the
// simulation writes all keys.
//
//     wrecking_ball DATABASE
//
// If the scene exists, a new version is saved.

#include "core/model/model_types.h"
#include "samples/bodies.h"

constexpr int frames = 120, swingStart = 6;

// Builds a wall of blocks, each on top of two blocks of the row below.
static std::vector<__VN_Model *> buildWall()
{
    constexpr VN_Vector half = {1.5f, 1.5f, 3};
    __VN_Material *paints[] = {newMaterial("red", vector(0.8, 0.12, 0.08), 0.5f),
                               newMaterial("yellow", vector(0.95, 0.7, 0.1), 0.5f),
                               newMaterial("blue", vector(0.1, 0.3, 0.75), 0.5f),
                               newMaterial("green", vector(0.15, 0.55, 0.2), 0.5f)};
    std::vector<__VN_Model *> blocks;
    for (int row = 0; row < 7; ++row)
        for (int i = 0; i < 5 - row % 2; ++i) {
            Faces faces;
            addBox(faces, {}, half);
            const VN_Vector position = vector(0, 1.5 + 3 * row, 6 * i - 12 + 3 * (row % 2));
            __VN_Model *block = newModel(("block" + std::to_string(blocks.size())).c_str(), VN_MODELTYPE_MESH,
                                         meshOfFaces(faces), position);
            show(block, paints[(row + 3 * i) % 4]);
            blocks.push_back(makeBody(block));
            block->phyProps->elast = 0.2f;
            block->phyProps->mu_s = block->phyProps->mu_k = 0.5f;
        }
    return blocks;
}

// Hangs the ball on a chain that is stretched out to the side. Returns the joint that carries the ball.
static __VN_Model *hangBall()
{
    constexpr float linkLength = 4.5f, radius = 4;
    __VN_Material *iron = newMaterial("iron", vector(0.25, 0.27, 0.3), 0.8f, 0.15f);
    const auto rod = [](double round, double up) { return turned(round, 0.25, linkLength * up); };
    const auto sphere = [](double round, double up) { return onSphere(round, up, radius); };

    const std::vector<__VN_Model *> joints = newChain(vector(-4, 31, 0), 189, std::vector(5, linkLength));
    for (__VN_Model *joint : joints) {
        const bool carries = joint == joints.back();
        __VN_Model *part =
            newModel(carries ? "ball" : "link", VN_MODELTYPE_MESH,
                     carries ? meshOver(48, 24, true, sphere) : meshOver(12, 1, true, rod), {});
        attach(show(part, iron), joint, vector(carries ? radius : 0, 0, 0), vector(0, 0, carries ? 0 : -90));
        part->phyProps->density = carries ? 2 : 0.5f;
        part->phyProps->contactKind = carries ? VN_CONTACTKIND_SPHERE : VN_CONTACTKIND_BOX;
    }
    makeBody(VN_modelRoot(joints[0]));
    for (const __VN_Model *joint : joints)
        std::fill_n(joint->jntInfo->friction, 3, 0.2f);
    return joints.back();
}

// Adds marbles that wait above the picture and fall one after the other.
static std::vector<__VN_Model *> addMarbles()
{
    std::vector<__VN_Model *> marbles;
    __VN_Material *glass = newMaterial("marble", vector(0.9, 0.9, 0.95), 0.9f, 0.2f);
    for (int i = 0; i < 6; ++i) {
        const auto sphere = [](double round, double up) { return onSphere(round, up, 1.6); };
        __VN_Model *marble =
            newModel(("marble" + std::to_string(i)).c_str(), VN_MODELTYPE_MESH,
                     meshOver(32, 16, true, sphere), vector(2 + 1.5 * (i % 3), 130, 4 * i - 10));
        marbles.push_back(makeBody(show(marble, glass)));
        marble->phyProps->contactKind = VN_CONTACTKIND_SPHERE;
        marble->phyProps->elast = 0.7f;
    }
    return marbles;
}

static void makeScene(int database, const fs::path &)
{
    const QLN_Scene scene = newScene();
    setFrames(frames);
    setSize(960, 540);

    const auto plane = [](double x, double y) { return vector(400 * x - 200, 0, 200 - 400 * y); };
    __VN_Model *ground = show(newModel("ground", VN_MODELTYPE_MESH, meshOver(1, 1, false, plane), {}),
                              newMaterial("ground", vector(0.75, 0.72, 0.66), 0.1f, 0.05f));
    const std::vector<__VN_Model *> blocks = buildWall(), marbles = addMarbles();
    __VN_Model *ballJoint = hangBall(), *ball = ballJoint->son->brother, *root = VN_modelRoot(ballJoint);

    std::vector<Thing> things = {{ballJoint, ball, VN_OBSTACLE_SPHERE}};
    for (__VN_Model *block : blocks)
        things.push_back({block, block, VN_OBSTACLE_BOX});
    for (__VN_Model *marble : marbles)
        things.push_back({marble, marble, VN_OBSTACLE_SPHERE});
    letPushEachOther(things);
    for (const Thing &thing : things)
        vn_dynaConstraintLink(thing.body, VN_DYNCONS_OBSTACLE, ground, VN_OBSTACLE_PLANE);

    // This gravity makes the blocks fall as slowly as if they were as large as a man.
    __VN_Model *gravity = VN_dynaConstraintGet(VN_DYNCONS_DEF_GRAVITY, /*select=*/0);
    const VN_Vector pull = {1, -200, 1};
    VN_modelSetScaling(gravity, &pull, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);

    simulateFrom(swingStart, blocks);
    simulateFrom(swingStart, {root});
    for (size_t i = 0; i < marbles.size(); ++i)
        simulateFrom(32 + 6 * int(i), {marbles[i]});
    simulate();

    addLight("sun", VN_LIGHT_INFINITE, vector(-0.4, 0.9, 0.5), vector(0.9, 0.86, 0.78), /*shadow=*/true);
    addLight("sky", VN_LIGHT_INFINITE, vector(0.5, 0.6, 0.4), vector(0.3, 0.33, 0.4), /*shadow=*/false);
    aim(vector(32, 26, 64), vector(1, 12.5, 0));
    save(database, scene, "wrecking_ball");
}

int main(int count, char **arguments)
{
    return makeScenes(
        count, arguments,
        "wrecking_ball DATABASE\nMakes a database with a scene that was simulated: a ball hits a wall.",
        makeScene);
}
