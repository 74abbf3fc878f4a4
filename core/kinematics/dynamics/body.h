#pragma once

#include "core/anim/fcurve.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"

// The bodies of a chain, and the way between the world and the axes of a model.

// Into the axes that are the rows of a matrix
template <int N>
VN_Vector vn_turned(const float (*m)[N], VN_Vector v)
{
    return {m[0][0] * v.x + m[0][1] * v.y + m[0][2] * v.z, m[1][0] * v.x + m[1][1] * v.y + m[1][2] * v.z,
            m[2][0] * v.x + m[2][1] * v.y + m[2][2] * v.z};
}

// and back
template <int N>
VN_Vector vn_turnedBack(const float (*m)[N], VN_Vector v)
{
    return {m[0][0] * v.x + m[1][0] * v.y + m[2][0] * v.z, m[0][1] * v.x + m[1][1] * v.y + m[2][1] * v.z,
            m[0][2] * v.x + m[1][2] * v.y + m[2][2] * v.z};
}

// Between the world and a model's axes, without its scaling; null: the world
inline VN_Vector vn_directionInto(const __VN_Model *model, VN_Vector world)
{
    return model ? vn_turned<4>(model->grot, world) : world;
}
inline VN_Vector vn_directionOutOf(const __VN_Model *model, VN_Vector v)
{
    return model ? vn_turnedBack<4>(model->grot, v) : v;
}
inline VN_Vector vn_pointInto(const __VN_Model *model, VN_Vector world)
{
    return model ? vn_turned<4>(model->grot, world - model->gtrs) : world;
}
inline VN_Vector vn_pointOutOf(const __VN_Model *model, VN_Vector point)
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

// null: a root without joints
inline __VN_Model *vn_firstBody(const __VN_Model *chain)
{
    if (!vn_isRootOfJoints(chain))
        return const_cast<__VN_Model *>(chain);
    __VN_Model *first = chain->lastJnt;
    while (first && first->prevJnt)
        first = first->prevJnt;
    return first;
}

// By the joint list, each behind its parent: visit(body)
template <class Visit>
void vn_eachBody(const __VN_Model *chain, Visit visit)
{
    for (__VN_Model *body = vn_firstBody(chain); body; body = body->nextJnt)
        visit(body);
}

// The model that gives a joint its shape and weight: attached to it beside the next part of the chain. Or null
inline __VN_Model *vn_bodyOfJoint(const __VN_Model *joint)
{
    return joint->type == VN_MODELTYPE_JOINT && joint->son ? joint->son->brother : nullptr;
}

int vn_modelIsSolid(const __VN_Model *model); // a surface, mesh or metaball: it can have a weight

void vn_dynaPropertiesRemove(__VN_Model *model); // with those of all that belongs to its body

// For undo, which joins them as they were: nobody is asked
void vn_dynaBecomePartAgain(const __VN_Model *parent, __VN_Model *child);

// A joint's body moves with the joint, a skin with its skeleton: neither is simulated by itself
int vn_isMovedByChain(const __VN_Model *model);

// Start, all below it, its later brothers and all below those: visit(model) answers false to end it
template <class Visit>
void vn_eachBeside(__VN_Model *start, Visit visit)
{
    for (__VN_Model *model = start; model && visit(model);) {
        if (model->son) {
            model = model->son;
            continue;
        }
        while (model && !model->brother)
            model = model->father == start->father ? nullptr : model->father;
        if (model)
            model = model->brother;
    }
}

// What can be simulated of the current scene, roots of joints and dynamic models: visit(node, model)
template <class Visit>
void vn_eachChain(Visit visit)
{
    const VN_GrafList *list = vn_currentGrafList();
    for (__VN_GrafNode *node : vn_nodes(list))
        if (__VN_Model *model = vn_grafnodeModel(node); model && model->chnVars && !vn_isMovedByChain(model))
            visit(node, model);
}

void vn_dynachnDeltatCompute(__VN_DynaChnVars *chain);   // length and number of steps, from the frame rate
void VN_modelKineStateRecordState(__VN_Model *model);    // where it is now; velocities stay
void vn_modelMeasureStep(__VN_Model *model, float step); // VN_modelKineStateCompute, whatever moves the model

// The turn from one rotation to another, in radians about the axes of either. Half a turn has no side, and counts as none
VN_Vector vn_turnBetween(const float from[3][3], const float to[4][4]);

// Between the world and the translation of a model in its father, by the second
VN_Vector vn_speedInFather(const __VN_Model *model, VN_Vector world);
VN_Vector vn_speedOutOfFather(const __VN_Model *model, VN_Vector speed);
