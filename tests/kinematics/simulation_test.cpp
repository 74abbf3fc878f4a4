#include "core/anim/element_anim.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/kinematics/inverse_kinematics.h"
#include "tests/kinematics/dynamics_scene.h"

// Bodies that are simulated by the commands, and then played like any animation
class Simulation : public DynamicsScene
{
  protected:
    void SetUp() override
    {
        DynamicsScene::SetUp();
        VN_frameStart = 1;
        VN_frameRate = 30;
    }

    // All chains of the scene, from frame 5 on
    void simulate(int frames)
    {
        VN_frameEnd = 5 + frames;
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            node->selected = VN_SELECTED_NODE;
        VN_frameCurrent = 5;
        vn_simulateSaveKey();
        vn_simulateSegmentLaunch(1);
    }

    // frames after the start
    static void at(int frames) { VN_sceneUpdate(VN_frameToSec(5 + frames)); }

    static __VN_DynaConstrInfo *stopBy(__VN_Model *body, __VN_Model *obstacle, int kind)
    {
        __VN_DynaConstrInfo *entry = VN_conslistConstrAllocate(VN_DYNCONS_OBSTACLE, -1, obstacle);
        entry->surfContact->obstacleKind = kind;
        VN_conslistAddConstraint(body, entry, 0);
        return entry;
    }

    __VN_Model *floor(float angle = 0)
    {
        __VN_Model *model = solid("floor", VN_MODELTYPE_MESH, VN_meshGrid(1, 1, 100, 100), {});
        model->vrot = {0, 0, angle};
        VN_modelUpdateSonState(nullptr, model, 0);
        return model;
    }

    __VN_Model *ball(const char *name, float radius, VN_Vector place)
    {
        __VN_Model *model = body(solid(name, VN_MODELTYPE_MESH, VN_meshSphere(radius, 24, 24), place));
        model->phyProps->contactKind = VN_CONTACTKIND_SPHERE;
        return model;
    }

    // It hangs from its root, with bones of that length that stand out at the angle. friction: of its joints
    __VN_Model *chain(VN_Vector place, int bones, float length, float angle, float friction)
    {
        __VN_Model *root = VN_chainCreate(place, {}), *end = root;
        for (int i = 0; i < bones; ++i)
            end = VN_chainAddJoint(end, 1, 0, {0, 0, i == 0 ? angle : 0}, length, VN_IKCNS_NONE);
        root->chnVars = VN_dynachnvarAllocate(1);
        root->chnVars->friction = {friction, friction, friction};
        VN_dynachnSetChnListPtrs(root);
        VN_dynaLinkRootToGravity(root);
        return root;
    }

    const float gravity = 910;
};

TEST_F(Simulation, ThingsFall)
{
    __VN_Model *box = body(cube("box", {1, 2, 3}, {1, 2, 3}));
    simulate(30);
    for (const int frame : {0, 10, 30}) {
        at(frame);
        const float time = float(frame) / 30, way = gravity * time * time / 2;
        EXPECT_TRUE(near({1, 2 - way, 3}, box->gtrs, 0.01f + way * 0.002f)) << frame;
    }
}

TEST_F(Simulation, ABallBouncesToTheHeightOfItsElasticity)
{
    __VN_Model *ground = floor();
    const struct {
        float elasticity, height;
    } cases[] = {{1, 20}, {0.5f, 5}, {0, 0}};
    std::vector<__VN_Model *> balls;
    for (const auto &[elasticity, height] : cases) {
        balls.push_back(ball("ball", 1, {float(5 * balls.size()), 21, 0}));
        balls.back()->phyProps->elast = elasticity;
        stopBy(balls.back(), ground, VN_OBSTACLE_PLANE);
    }

    simulate(60);
    for (size_t i = 0; i < balls.size(); ++i) {
        float highest = 0;
        // It falls for 6.3 frames, and reaches the top after as many at the most.
        for (int frame = 7; frame < 18; ++frame) {
            at(frame);
            highest = std::max(highest, balls[i]->gtrs.y - 1);
        }
        EXPECT_NEAR(cases[i].height, highest, 0.8f) << cases[i].elasticity;
        if (cases[i].elasticity == 0) {
            at(60);
            EXPECT_NEAR(0, balls[i]->gtrs.y - 1, 0.01f);
        }
    }
}

TEST_F(Simulation, ABoxHoldsOnASlopeOrSlidesByItsFriction)
{
    const float slope = 0.5f; // tangent 0.546
    __VN_Model *ground = floor(slope);
    const auto place = [=](float along, float across) {
        return VN_Vector{along * std::cos(slope) - std::sin(slope), along * std::sin(slope) + std::cos(slope),
                         across};
    };
    std::vector<__VN_Model *> boxes;
    for (const float stick : {0.6f, 0.5f}) {
        __VN_Model *box = cube("box", {4, 2, 4}, place(30, float(10 * boxes.size())));
        box->vrot = {0, 0, slope};
        VN_modelUpdateSonState(nullptr, box, 0);
        boxes.push_back(body(box));
        box->phyProps->mu_s = stick;
        box->phyProps->mu_k = 0.3f;
        stopBy(box, ground, VN_OBSTACLE_PLANE);
    }

    simulate(20);
    at(20);
    EXPECT_TRUE(near(place(30, 0), boxes[0]->gtrs, 0.05f));
    const float time = 20 / 30.0f,
                way = gravity * (std::sin(slope) - 0.3f * std::cos(slope)) * time * time / 2;
    EXPECT_TRUE(near(place(30 - way, 10), boxes[1]->gtrs, way * 0.03f));
}

TEST_F(Simulation, APileOfBoxesStandsStill)
{
    __VN_Model *ground = floor();
    std::vector<__VN_Model *> boxes;
    for (int i = 0; i < 5; ++i)
        boxes.push_back(body(cube("box", {2, 2, 2}, {0.1f * float(i % 2), 1 + 2 * float(i), 0})));
    for (__VN_Model *box : boxes) {
        stopBy(box, ground, VN_OBSTACLE_PLANE);
        for (__VN_Model *other : boxes)
            if (other != box)
                stopBy(box, other, VN_OBSTACLE_BOX);
    }

    simulate(90);
    at(90);
    for (int i = 0; i < 5; ++i)
        EXPECT_TRUE(near({0.1f * float(i % 2), 1 + 2 * float(i), 0}, boxes[i]->gtrs, 0.05f)) << i;
}

TEST_F(Simulation, APendulumSwingsInItsTimeAndComesBackAsHigh)
{
    const float length = 20, down = float(-M_PI / 2);
    __VN_Model *root = chain({0, 50, 0}, 1, length, down + 0.2f, 0);

    // Of a bone 1 thick about its end
    const float period =
        2 * float(M_PI) * std::sqrt((length * length / 3 + 1 / 12.0f) / (gravity * length / 2));
    simulate(200);
    float before = 0.2f, highest = 0;
    int swings = 0;
    float last = 0;
    for (int frame = 0; frame <= 200; ++frame) {
        at(frame);
        const float angle = root->son->vrot.z - down;
        if (before > 0 && angle <= 0) { // it passes the middle
            ++swings;
            last = float(frame) - angle / (angle - before);
        }
        if (frame > 150)
            highest = std::max(highest, angle);
        before = angle;
    }
    EXPECT_NEAR(period, last / 30 / (float(swings) - 0.75f), period * 0.01f);
    EXPECT_NEAR(0.2f, highest, 0.005f);
}

TEST_F(Simulation, AChainFallsIntoItsHangAndRestsThere)
{
    __VN_Model *root = chain({0, 50, 0}, 4, 5, 0, 1);
    simulate(300);
    at(10);
    EXPECT_GT(length(root->son->nextJnt->gtrs - root->son->gtrs), 4.99f);
    at(300);
    EXPECT_TRUE(near({0, 35, 0}, root->lastJnt->gtrs, 0.5f));
    EXPECT_TRUE(near({0, 50, 0}, root->gtrs, 1e-4f));
}

// Without gravity
TEST_F(Simulation, BodiesThatMeetKeepTheirMomentum)
{
    __VN_Model *heavy = ball("heavy", 2, {}), *light = ball("light", 1, {15, 0.8f, 0.9f});
    for (__VN_Model *each : {heavy, light}) {
        each->chnVars->gravityActive = 0;
        each->phyProps->elast = 1;
    }
    stopBy(heavy, light, VN_OBSTACLE_SPHERE);
    stopBy(light, heavy, VN_OBSTACLE_SPHERE);
    animate(heavy, VN_FCV_MODEL_TRANSLATION_X, 20); // from 0, in a second

    simulate(40);
    const auto speedAt = [&](const __VN_Model *model, int frame) {
        at(frame);
        const VN_Vector before = model->gtrs;
        at(frame + 1);
        return (model->gtrs - before) * 30;
    };
    const float a = heavy->chnVars->mass, b = light->chnVars->mass;
    const VN_Vector first = speedAt(heavy, 0), heavyAfter = speedAt(heavy, 38),
                    lightAfter = speedAt(light, 38);
    EXPECT_TRUE(near(first * a, heavyAfter * a + lightAfter * b, length(first) * a * 0.01f));
    EXPECT_GT(length(lightAfter), length(first));
    EXPECT_GT(lightAfter.z, 1);
    const auto energy = [](float mass, VN_Vector speed) { return mass * dot(speed, speed); };
    EXPECT_LE(energy(a, heavyAfter) + energy(b, lightAfter), energy(a, first) * 1.01f);
}
