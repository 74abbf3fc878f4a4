#pragma once

#include "core/anim/fcurve.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"

// The bodies of a chain, and conversions between the world and the axes of a model.

// Converts a vector into the axes that are the rows of a matrix
template <int N>
VN_Vector vn_turned(const float (*m)[N], VN_Vector v)
{
    return {m[0][0] * v.x + m[0][1] * v.y + m[0][2] * v.z, m[1][0] * v.x + m[1][1] * v.y + m[1][2] * v.z,
            m[2][0] * v.x + m[2][1] * v.y + m[2][2] * v.z};
}

// The inverse of vn_turned
template <int N>
VN_Vector vn_turnedBack(const float (*m)[N], VN_Vector v)
{
    return {m[0][0] * v.x + m[1][0] * v.y + m[2][0] * v.z, m[0][1] * v.x + m[1][1] * v.y + m[2][1] * v.z,
            m[0][2] * v.x + m[1][2] * v.y + m[2][2] * v.z};
}

// Conversions between the world and a model's axes, without its scaling. model null: no conversion
inline VN_Vector vn_directionToModel(const __VN_Model *model, VN_Vector world)
{
    return model ? vn_turned<4>(model->grot, world) : world;
}
inline VN_Vector vn_directionToWorld(const __VN_Model *model, VN_Vector v)
{
    return model ? vn_turnedBack<4>(model->grot, v) : v;
}
inline VN_Vector vn_pointToModel(const __VN_Model *model, VN_Vector world)
{
    return model ? vn_turned<4>(model->grot, world - model->gtrs) : world;
}
inline VN_Vector vn_pointToWorld(const __VN_Model *model, VN_Vector point)
{
    return model ? vn_turnedBack<4>(model->grot, point) + model->gtrs : point;
}

inline float vn_largest(VN_Vector scaling)
{
    return fmaxf(fabsf(scaling.x), fmaxf(fabsf(scaling.y), fabsf(scaling.z)));
}

// ---- Bodies

inline bool vn_isRootOfJoints(const __VN_Model *chain)
{
    return chain->type == VN_MODELTYPE_NULL;
}

// Null: the root has no joints
inline __VN_Model *vn_firstBody(const __VN_Model *chain)
{
    if (!vn_isRootOfJoints(chain))
        return const_cast<__VN_Model *>(chain);
    __VN_Model *first = chain->lastJnt;
    while (first && first->prevJnt)
        first = first->prevJnt;
    return first;
}

// Calls visit(body) for each body, parents first
template <class Visit>
void vn_eachBody(const __VN_Model *chain, Visit visit)
{
    for (__VN_Model *body = vn_firstBody(chain); body; body = body->nextJnt)
        visit(body);
}

// The model that gives a joint its shape and mass: the first sibling of the next part of the chain, without other
// chains that hang from the joint. Null: none
inline __VN_Model *vn_bodyOfJoint(const __VN_Model *joint)
{
    __VN_Model *body = joint->type == VN_MODELTYPE_JOINT && joint->son ? joint->son->brother : nullptr;
    while (body && vn_modelIsChainRoot(body))
        body = body->brother;
    return body;
}

bool vn_modelIsSolid(const __VN_Model *model); // a surface, mesh or metaball, which can have a mass

void vn_dynaPropertiesRemove(__VN_Model *model); // also from the other models of its body

// Makes `child` a part of the parent's body again, for undo; asks no questions
void vn_dynaBecomePartAgain(const __VN_Model *parent, __VN_Model *child);

// True: the body of a joint, or a skin, which moves with its skeleton. Such models aren't simulated by themselves
bool vn_isMovedByChain(const __VN_Model *model);

// Calls visit(model) for `start`, its later siblings, and all models below these, until it returns false. In a group,
// the next body ends the walk, also if it is deeper in the hierarchy
template <class Visit>
void vn_eachPartFrom(__VN_Model *start, Visit visit)
{
    const bool inGroup = start && start->father && start->father->type != VN_MODELTYPE_JOINT;
    for (__VN_Model *top = start; top; top = top->brother)
        for (__VN_Model *model = top; model; model = VN_modelNextSon(top, model))
            if ((inGroup && top != start && model->chnVars) || !visit(model))
                return;
}

// Calls visit(node, model) for all roots of joints and dynamic models in the current scene that can be simulated
template <class Visit>
void vn_eachChain(Visit visit)
{
    const VN_GrafList *list = vn_currentGrafList();
    for (__VN_GrafNode *node : vn_nodes(list))
        if (__VN_Model *model = vn_modelOf(node); model && model->chnVars && !vn_isMovedByChain(model))
            visit(node, model);
}

void vn_dynachnDeltatCompute(__VN_DynaChnVars *chain); // computes the steps from the frame rate
void VN_modelKineStateRecordState(__VN_Model *model);  // stores the present position, but no velocities

// The rotation vector from one rotation to another, in radians. It is the same in the axes of both. 0 for half a turn,
// whose direction isn't defined
VN_Vector vn_turnBetween(const float from[3][3], const float to[4][4]);

// Convert a speed between the world and the translation of a model in its parent, per second
VN_Vector vn_speedInFather(const __VN_Model *model, VN_Vector world);
VN_Vector vn_speedOutOfFather(const __VN_Model *model, VN_Vector speed);
