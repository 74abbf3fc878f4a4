#pragma once

#include <stdint.h>

#include <vector>

#include "core/model/model.h"

struct envlist;

// How the envelope code walks a skeleton. Its models are placed in levels: the root has 0, what hangs on it 1. A
// global envelope may have several roots, which are brothers; one among them that carries a skin of its own is left
// out with all below it.

// A model of a skeleton, and where in the list its father is: -1 a root
struct vn_Bone {
    __VN_Model *model;
    int father;
};

// Those that drive the envelope, in the order in which they act: fathers first, brother after brother
std::vector<vn_Bone> vn_bonesOf(const __VN_Model *envelope, __VN_Model *root);

int vn_isLocalEnvelope(const __VN_Model *model);    // hangs on its skeleton
int vn_isGlobalEnvelope(const __VN_Model *model);   // its skeleton hangs on it
int vn_isEnvelopeSkeleton(const __VN_Model *model); // has the role of a skeleton's model
int vn_isLocalRoot(const __VN_Model *model);        // of a skeleton that carries its skin
int vn_isAssignmentBound(const __VN_Model *model);

// Where the joint's bone ends: at the next part of its chain. Of other models, and without one, at the model itself
const __VN_Model *vn_boneEnd(const __VN_Model *bone);

__VN_Model *vn_skeletonRoot(__VN_Model *bone);          // null: it belongs to no skeleton
__VN_Model *vn_localEnvelopeOf(const __VN_Model *root); // null: none hangs on it

// All skins that a skeleton drives, in the order of its joints' lists: the envelope itself last, before it the models
// below it, the last one first
std::vector<__VN_Model *> vn_skinsOfSkeleton(__VN_Model *root);
envlist *vn_skinOfBone(const __VN_Model *bone,
                       const __VN_Model *envelope); // null: it doesn't know the envelope

// Takes the model's own place as its place at rest
void vn_takeRest(__VN_Model *model);
void vn_takeWorldRest(__VN_Model *model); // its place in the world, for rigid envelopes
