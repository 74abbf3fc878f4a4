#pragma once

#include "core/deform/envelope.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/parenting.h"
#include "samples/scene_maker.h"

// Functions for scenes with skins that follow a skeleton

inline __VN_Model *hang(__VN_Model *model, __VN_Model *father)
{
    VN_GrafList *list = vn_currentGrafList();
    VN_modelCreateParent(VN_findGlData(list, father, VN_GRAF_MODEL),
                         VN_findGlData(list, model, VN_GRAF_MODEL), VN_KEEP_SELECTION);
    const VN_Vector scaling = {1, 1, 1}, none = {};
    VN_modelSetState(model, &scaling, &none, &none);
    return model;
}

// Makes a chain with bones of this length along X. Returns its root.
inline __VN_Model *addChain(VN_Vector position, VN_Vector angles, int bones, float length)
{
    const VN_Vector rotation = angles * float(M_PI / 180);
    __VN_Model *root = VN_chainCreate(position, rotation), *end = root;
    for (int i = 0; i < bones; ++i)
        end = VN_chainAddJoint(end, /*is3D=*/1, VN_BONE_BY_ANGLES, {}, length, VN_IKCNS_NONE);
    if (!end)
        throw std::runtime_error("a chain can't be made");
    return root;
}

// Attaches the skin to the chain: each point follows the nearest joints.
inline void bind(__VN_Model *skin, __VN_Model *chain, float softness)
{
    hang(skin, chain->son);
    skin->envRole = VN_ENV_LOCAL;
    skin->renderMode = 2; // motion blur follows each point
    VN_envelopSkelAssign(skin, chain, 100, VN_ASSMTHD_NEAREST);
    for (__VN_Model *joint = chain->son; joint->type == VN_MODELTYPE_JOINT; joint = joint->son)
        joint->envInfo->areaLimit = softness;
}
