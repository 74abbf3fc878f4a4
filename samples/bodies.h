#pragma once

#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/segment.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/parenting.h"
#include "samples/scene_maker.h"

struct __VN_Model;
struct VN_GrafList;
struct VN_Vector;

// Functions for programs that simulate the dynamics of bodies

// Gives a solid or a chain default physical properties, which can be changed afterwards.
inline __VN_Model *makeBody(__VN_Model *model)
{
    if (!vn_dynaConfigurationCheck(model))
        throw std::runtime_error(std::string("no physical properties for ") + model->name);
    return model;
}

// Attaches a solid of the scene to a joint and makes it the joint's body.
inline __VN_Model *attach(__VN_Model *part, __VN_Model *joint, VN_Vector position, VN_Vector angles = {})
{
    VN_GrafList *list = vn_currentGrafList();
    VN_modelCreateParent(VN_findGlData(list, joint, VN_GRAF_MODEL), VN_findGlData(list, part, VN_GRAF_MODEL),
                         0);
    const VN_Vector scaling = {1, 1, 1}, rotation = angles * float(M_PI / 180);
    VN_modelSetState(part, &scaling, &rotation, &position);
    return makeBody(part);
}

// Makes a chain at an angle about Z, in degrees from X. Returns its joints, starting at the root.
inline std::vector<__VN_Model *> newChain(VN_Vector position, float angle, const std::vector<float> &lengths)
{
    std::vector<__VN_Model *> joints;
    __VN_Model *end = VN_chainCreate(position, {});
    for (const float length : lengths) {
        const VN_Vector turn = {0, 0, joints.empty() ? angle * float(M_PI / 180) : 0};
        end = VN_chainAddJoint(end, /*is3D=*/1, VN_BONE_BY_ANGLES, turn, length, VN_IKCNS_NONE);
        joints.push_back(end->father);
    }
    return joints;
}

// A moving body, and its solid and shape for collisions
struct Thing {
    __VN_Model *body, *solid;
    VN_ObstacleKind kind;
};

inline void letPushEachOther(const std::vector<Thing> &things)
{
    for (const Thing &thing : things)
        for (const Thing &other : things)
            if (other.body != thing.body)
                vn_dynaConstraintLink(thing.body, VN_DYNCONS_OBSTACLE, other.solid, other.kind);
}

// Simulates the models from this frame on. The simulation itself is run by `simulate`.
inline void simulateFrom(int frame, const std::vector<__VN_Model *> &models)
{
    for (__VN_Model *model : models)
        if (vn_dynaTransitionKey(model, frame) != VN_TRANSITION_START)
            throw std::runtime_error(std::string("no simulation for ") + model->name);
}

inline void simulate()
{
    VN_graflistUnselectAll(vn_currentGrafList());
    vn_simulateSegmentLaunch(/*fromStart=*/1);
    VN_frameCurrent = 1;
}
