#pragma once

#include <stdint.h>

#include <vector>

#include "core/model/model.h"

struct envlist;

// Traversal of skeletons. The root of a skeleton has level 0, its children level 1. A global envelope can have several
// roots, which are siblings. A root that has a local skin of its own is left out, with all models below it.

// A model of a skeleton, and the index of its parent in the list; -1: a root
struct vn_Bone {
    __VN_Model *model;
    int father;
};

// The models that move the envelope, in the order in which they act: parents first, then sibling after sibling
std::vector<vn_Bone> vn_bonesOf(const __VN_Model *envelope, __VN_Model *root);

bool vn_isLocalEnvelope(const __VN_Model *model);    // a skin that is a child of its skeleton
bool vn_isGlobalEnvelope(const __VN_Model *model);   // a skin that is a parent of its skeleton
bool vn_isEnvelopeSkeleton(const __VN_Model *model); // has one of the roles for models of a skeleton
bool vn_isLocalRoot(const __VN_Model *model);        // root of a skeleton with a local skin
bool vn_isAssignmentBound(const __VN_Model *model);  // a volume that limits which points a joint moves

// The model at the end of a bone: the next part of the chain; the model itself if it is no joint or the last part
const __VN_Model *vn_boneEnd(const __VN_Model *bone);
float vn_boneLength(const __VN_Model *bone); // in the world

__VN_Model *vn_skeletonRoot(__VN_Model *bone);          // null: the model belongs to no skeleton
__VN_Model *vn_localEnvelopeOf(const __VN_Model *root); // null: the skeleton has no local envelope

// All skins that a skeleton moves, in the order of the lists in its joints: first the models below the envelope in
// reverse order, and last the envelope itself
std::vector<__VN_Model *> vn_skinsOfSkeleton(__VN_Model *root);
// Null: the bone has no list for this envelope
envlist *vn_bonePoints(const __VN_Model *bone, const __VN_Model *envelope);

// Saves the model's present placement as its rest pose
void vn_saveRestPose(__VN_Model *model);
void vn_saveWorldRest(__VN_Model *model); // saves its placement in the world, for rigid envelopes
