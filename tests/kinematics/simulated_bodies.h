#pragma once

#include "core/anim/element_anim.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/settings.h"
#include "core/geometry/mesh.h"
#include "core/kinematics/dynamics/segment.h"
#include "core/kinematics/dynamics/simulation.h"
#include "core/kinematics/inverse_kinematics.h"
#include "tests/kinematics/dynamics_scene.h"

// Bodies that are simulated by the editor's commands, and then played like any animation
class Simulation : public DynamicsScene
{
  protected:
    void SetUp() override
    {
        DynamicsScene::SetUp();
        VN_frameStart = 1;
        VN_frameRate = 30;
    }

    // Simulates all bodies of the scene, beginning at frame 5
    void simulate(int frames)
    {
        VN_frameEnd = 5 + frames;
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            node->selected = VN_SELECTED_NODE;
        VN_frameCurrent = 5;
        vn_simulateSaveKey();
        vn_simulateSegmentLaunch(/*fromStart=*/1);
    }

    // Evaluates the scene this number of frames after the start
    static void at(int frames) { VN_sceneUpdate(VN_frameToSec(5 + frames)); }

    static void stopBy(__VN_Model *body, __VN_Model *obstacle, int kind)
    {
        vn_dynaConstraintLink(body, VN_DYNCONS_OBSTACLE, obstacle, kind);
    }

    // Bodies that stop each other, and are stopped by the ground
    static void heap(const std::vector<__VN_Model *> &bodies, __VN_Model *ground, int groundKind)
    {
        for (__VN_Model *body : bodies) {
            stopBy(body, ground, groundKind);
            for (__VN_Model *other : bodies)
                if (other != body)
                    stopBy(body, other, VN_OBSTACLE_BOX);
        }
    }

    // Six cards above a wide ground, which fall into a heap
    std::vector<__VN_Model *> fallingCards()
    {
        __VN_Model *ground = cube("ground", {20000, 4, 2000}, {0, -2, 0});
        std::vector<__VN_Model *> cards;
        for (int i = 0; i < 6; ++i) {
            const float step = float(i + 5);
            __VN_Model *card =
                cube("card", {4, 3.6f, 0.8f}, {2 * sinf(2 * step), 4 + 5 * float(i), 2 * cosf(3 * step)});
            card->vrot = {sinf(step), step, cosf(2 * step)};
            VN_modelUpdateSonState(/*father=*/nullptr, card, VN_MODEL_ALONE);
            cards.push_back(body(card));
        }
        heap(cards, ground, VN_OBSTACLE_BOX);
        return cards;
    }

    __VN_Model *floor(float angle = 0)
    {
        __VN_Model *model = solid("floor", VN_MODELTYPE_MESH, VN_meshGrid(1, 1, 100, 100), {});
        model->vrot = {0, 0, angle};
        VN_modelUpdateSonState(/*father=*/nullptr, model, VN_MODEL_ALONE);
        return model;
    }

    __VN_Model *ball(const char *name, float radius, VN_Vector position)
    {
        __VN_Model *model = body(solid(name, VN_MODELTYPE_MESH, VN_meshSphere(radius, 24, 24), position));
        model->phyProps->contactKind = VN_CONTACTKIND_SPHERE;
        return model;
    }

    // Moves a model by `speed` in each frame, beginning suddenly at the start of the simulation
    void moveFromFrame5(__VN_Model *model, int type, float from, float speed)
    {
        fcurve *fcv = VN_fcurveAllocate(type, nullptr);
        for (const int frame : {1, 5, 45})
            VN_fcurveAddKey(fcv, VN_fkeyFrameCreate(frame, from + speed * float(std::max(frame - 5, 0)),
                                                    /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
        VN_edFcvAdd(fcv, vn_elementOf(model), chapter(VN_CHAP_MODELS), vn_elementOf(model)->index);
    }

    // Animates a model so that it has this value, and this speed per second, when the simulation starts
    void approach(__VN_Model *model, int type, float value, float speed)
    {
        fcurve *fcv = VN_fcurveAllocate(type, nullptr);
        for (const int frame : {1, 5})
            VN_fcurveAddKey(fcv, VN_fkeyFrameCreate(frame, value + speed / 30 * float(frame - 5), /*slope=*/0,
                                                    /*slopeFlags=*/0, VN_INTERP_LINEAR));
        VN_edFcvAdd(fcv, vn_elementOf(model), chapter(VN_CHAP_MODELS), vn_elementOf(model)->index);
    }

    // Turns gravity about Z between two frames
    void tiltGravity(int from, int to, float degrees)
    {
        __VN_Model *pull = VN_dynaConstraintGet(VN_DYNCONS_DEF_GRAVITY, /*select=*/0);
        fcurve *tilt = VN_fcurveAllocate(VN_FCV_MODEL_ROTATION_Z, nullptr);
        for (const int frame : {5, from, to})
            VN_fcurveAddKey(tilt, VN_fkeyFrameCreate(frame, frame == to ? degrees : 0, /*slope=*/0,
                                                     /*slopeFlags=*/0, VN_INTERP_LINEAR));
        VN_edFcvAdd(tilt, vn_elementOf(pull), chapter(VN_CHAP_MODELS), vn_elementOf(pull)->index);
    }

    // A chain that hangs from its root. Its bones have this length, and the first one this angle. friction: of its
    // joints
    __VN_Model *chain(VN_Vector position, int bones, float length, float angle, float friction)
    {
        __VN_Model *root = VN_chainCreate(position, {}), *end = root;
        for (int i = 0; i < bones; ++i)
            end = VN_chainAddJoint(end, VN_IN_SPACE, VN_BONE_BY_ANGLES, {0, 0, i == 0 ? angle : 0}, length,
                                   VN_IKCNS_NONE);
        root->chnVars = VN_dynachnvarAllocate(/*posLock=*/1);
        root->chnVars->friction = {friction, friction, friction};
        VN_dynachnSetChnListPtrs(root);
        VN_dynaLinkRootToGravity(root);
        return root;
    }

    const float gravity = 910;
};
