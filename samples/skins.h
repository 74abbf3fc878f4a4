#pragma once

#include "core/deform/envelope.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/parenting.h"
#include "samples/scene_maker.h"

// Skins that follow a skeleton, for scenes that are made by programs

inline __VN_Model *hang(__VN_Model *model, __VN_Model *father)
{
    VN_GrafList *list = vn_currentGrafList();
    VN_modelCreateParent(VN_findGlData(list, father, VN_GRAF_MODEL),
                         VN_findGlData(list, model, VN_GRAF_MODEL), 0);
    const VN_Vector scaling = {1, 1, 1}, none = {};
    VN_modelSetState(model, &scaling, &none, &none);
    return model;
}

// Bones of this length along X. The root
inline __VN_Model *addChain(VN_Vector place, VN_Vector angles, int bones, float length)
{
    const VN_Vector rotation = angles * float(M_PI / 180);
    __VN_Model *root = VN_chainCreate(place, rotation), *end = root;
    for (int i = 0; i < bones; ++i)
        end = VN_chainAddJoint(end, 1, 0, {}, length, VN_IKCNS_NONE);
    if (!end)
        throw std::runtime_error("a chain can't be made");
    return root;
}

// The skin hangs on the first joint, and each of its points on the joints that are nearest.
inline void bind(__VN_Model *skin, __VN_Model *chain, float softness)
{
    hang(skin, chain->son);
    skin->envRole = VN_ENV_LOCAL;
    skin->renderMode = 2; // each point leaves its own trace when motion is blurred
    VN_envelopSkelAssign(skin, chain, 100, VN_ASSMTHD_NEAREST);
    for (__VN_Model *joint = chain->son; joint->type == VN_MODELTYPE_JOINT; joint = joint->son)
        joint->envInfo->areaLimit = softness;
}
