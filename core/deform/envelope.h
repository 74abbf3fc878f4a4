#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/model/model_types.h"
#include "core/system/vector.h"

struct __VN_Model;
struct envlist;
struct envvert;
struct VN_ElemDict;
struct vn_Renumbering;
struct vn_SkinGrips;
struct VN_Vector;

// Envelopes (skinning): a skin follows a skeleton. Each joint has lists of the points that it moves, with weights; a
// point that several joints move goes to the weighted mean. Shape 0 of the skin is its rest geometry, from which each
// pose is computed; the working copy holds the result.
//
//     VN_modelCreateParentship(chain->son, skin);    // a local envelope is a child of its chain's first joint
//     skin->envRole = VN_ENV_LOCAL;
//     VN_envelopSkelAssign(skin, chain, 100, VN_ASSMTHD_WEIGHTED);
//     chain->son->envInfo->areaLimit = 0.3f;         // size of the zone that bends at the joint
//     ...                                            // move the chain, then, unless the scene is evaluated anyway:
//     VN_envelopCompUpdate(skin);

// The role of a model in an envelope (envRole). Local skins are children of their skeleton. Global skins, which include
// rigid ones, are parents of it: the skeleton hangs on the topmost skin
enum VN_EnvRole : int32_t {
    VN_ENV_NONE,
    VN_ENV_PARENT,     // a joint that got a child by a parenting command
    VN_ENV_TUBE = 3,   // root of a chain with a tube; copies lose this role
    VN_ENV_ROOT_CHAIN, // root of the chain in a global envelope; first joint in a local one
    VN_ENV_LOCAL,
    VN_ENV_GLOBAL,
    VN_ENV_RIGID,    // its models move as a whole, without deformation
    VN_ENV_FLEXIBLE, // a local skin that was built around the straight chain
    VN_ENV_SKEL,     // other models of a skeleton
    VN_ENV_ROOT_GLOBAL,
    VN_ENV_ROOT_LOCAL // ROOT_GLOBAL, ROOT_LOCAL: roots that aren't chains
};

// How a bone swells along its length when the joints at its ends bend
enum VN_SwellingMode : int32_t { VN_SWELLING_NONE, VN_SWELLING_RISE_AND_FALL, VN_SWELLING_COSINE };
struct envdefcrv {
    int32_t mode;         // VN_SwellingMode
    float *points;        // owned; 100 pairs (x, y) of a drawn curve, x rising from 0 to 1
    float swellStart;     // start of the swelling on the bone
    float swellEnd;       // initially 1
    float swellAmplitude;
    float swellFactor;    // initially 1
};

// Data of a model in a skeleton. VN_envelopInfoAllocate or a reader creates it, VN_envelopInfoDispose frees it with the
// model. Codes in files: 1 level, 5 areaLimit, 4 7 8 9 11 17 innerSwelling, 12 to 16 and 18 outerSwelling, 20 21 lists
struct __VN_EnvSkelJnt {
    int32_t level;   // depth below the root of the skeleton; -1: not in a skeleton
    envlist *lists;  // owned; null: no skin is assigned
    float areaLimit; // part of this bone, and of the one before, that bends with the joint; at most 0.5
    envdefcrv innerSwelling; // swelling on the inner side of the bend
    envdefcrv outerSwelling; // swelling on the outer side
};

// A skin that a joint moves. Files don't contain its name, so a joint's lists must have the order of vn_skinsOfSkeleton
struct envlist {
    __VN_Model *model; // not owned; null after reading or copying, until VN_envelopRebuild
    envvert *verts;    // owned
    envlist *prev;
    envlist *next;
    vn_SkinGrips *grips; // owned; the joints of each point, created when the skin first moves
};

// The first skin that a joint moves. Null: none, or the joint has no record
inline envlist *vn_firstSkin(const __VN_EnvSkelJnt *joint)
{
    return joint ? joint->lists : nullptr;
}

// A point of the skin that the joint moves. VN_envelopVertAllocate creates it; codes in files: 1, 3, 4, 6
struct envvert {
    int32_t vertex; // number of the point; -1: the whole model, in a rigid envelope
    float param;    // position along the bone, 0 to 1
    float dist;
    float weight; // percent, initially 100
    envvert *next;
};

// Type of the model's envRest and envWork. To mirror envRest, negate rotation.x and .y, and for models outside a chain
// also translation.z
struct envsrt {
    VN_Vector scaling;
    VN_Vector rotation; // radians
    VN_Vector translation;
};

// The working geometry of the skin shows its last pose, so there is nothing to do until the pose changes. Code that
// changes the geometry clears this mark. (The bit is named after its use on roots of skeletons, which have no skin of
// their own.)
constexpr VN_ModelMark VN_MARK_SKIN_POSED = VN_MARK_SKELETON_MATRICES;

__VN_EnvSkelJnt *VN_envelopInfoAllocate();                                        // new
void VN_envelopInfoDispose(__VN_EnvSkelJnt **record);                             // sets *record to null
envlist *VN_envelopListAllocate(__VN_Model *model);                               // new
envvert *VN_envelopVertAllocate();                                                // new
__VN_EnvSkelJnt *VN_oEnvelopReadBinaryChunk(FILE *file, VN_Vector *restRotation); // new; for old files

// Call this after writing directly into envvert records or deformation curves of a skin that has already moved: skins
// cache the joints of each point. The functions of this header do it themselves
void vn_envelopRecordsChanged();

int VN_envelopLevel(__VN_Model *model);  // -1: not in a skeleton
int VN_envelopActive(__VN_Model *model); // 1: a skin that its skeleton deforms; 0 for rigid ones
int VN_mainGlobEnv(__VN_Model *model);   // 1: the topmost skin of a global envelope, with the skeleton below
__VN_Model *VN_envelopSkelRoot(__VN_Model *envelope); // null: none

// ---- Assigning points to joints

enum VN_AssMthd : int32_t {
    VN_ASSMTHD_CANCELLED,
    VN_ASSMTHD_NEAREST, // each point belongs to the nearest joint
    VN_ASSMTHD_WEIGHTED // each point is shared by the nearest joints whose VN_EnvBndMdlType models allow it
};
extern int32_t VN_AssgnJntsDefNb; // number of joints that share a point, initially 2

// Binds a skeleton to an envelope, and assigns the points of the envelope and of the models below it to joints. levels:
// depth of the skeleton that is used; 1: only the roots
void VN_envelopSkelAssign(__VN_Model *envelope, __VN_Model *skeleton, int levels, VN_AssMthd method);

// Assigns the points again, with the skeleton in its rest pose. selected true: for all selected skins of the skeleton
void vn_envelopReassign(__VN_Model *envelope, bool selected, VN_AssMthd method);

// After `child` was put below `father`: if the father belongs to a skeleton, asks the user whether the child becomes a
// part of it, too
void VN_envelopAddNewSkelParts(__VN_Model *father, __VN_Model *child);

// Turn models into a skeleton without a skin, and back into ordinary models. colour: VN_select3WM and so on; siblings:
// a VN_Siblings
enum VN_Siblings : int32_t { VN_WITHOUT_SIBLINGS, VN_WITH_SIBLINGS };
void VN_envelopSkelSet(__VN_Model *model, int colour, int siblings);
void VN_envelopSkelReset(__VN_Model *model, int siblings);

// Models under a joint that limit which points it gets: it always gets points inside a forcing model, none outside all
// limiting models, and none inside an excluding model
enum VN_EnvBndMdlType : int32_t { VN_ENVBND_FORCING, VN_ENVBND_LIMITING, VN_ENVBND_EXCLUDING };

// ---- Weights

enum VN_WeightEdit : int32_t {
    VN_WEIGHT_SET,
    VN_WEIGHT_ADD,
    VN_WEIGHT_SCALE // changes the weight by a percentage
};

// Makes weights fall with a point's distance from the bone: they are multiplied by factor * (distance - that distance)
struct vn_WeightReach {
    float distance, factor;
};

// Changes the weight of a joint for a point, in percent, clamped to 0 to 100; the weights of other joints are reduced
// if necessary. joint null: removes the point from all joints. reach null: the distance doesn't matter
void VN_envelopVertWeightUpdate(__VN_Model *envelope, __VN_Model *root, __VN_Model *joint, int point,
                                float weight, VN_WeightEdit edit, const vn_WeightReach *reach);

// The same for a whole rigid envelope
void VN_envelopWeightUpdate(__VN_Model *envelope, __VN_Model *root, __VN_Model *joint, float weight,
                            VN_WeightEdit edit);

// Extends the range from *min to *max to include the point's distance from the joint's bone
void VN_envelopVertDistMinMaxCompute(__VN_Model *envelope, __VN_Model *joint, int point, float *min,
                                     float *max);

// The colour of the joint that has more than half of a point's weight: VN_select1WM to 7WM; VN_objectWM: no such joint.
// Bits 8 to 11 of a control point's flags store it as 1 to 7; 0: none
int VN_envelopVrtColGet(__VN_Model *model, int point);

// ---- Deformation

void VN_envelopCompUpdate(__VN_Model *model); // updates one skin
void VN_envelopHierUpdate(__VN_Model *model); // updates all skins of the skeleton that the model belongs to

// After edits on the posed skin: gives the edited points a rest position from which the pose moves them to their
// present place. Edited points are those that are tagged, marked as moved, or VN_mdlPnt
void VN_envelopUpdateInitDef(__VN_Model *model);
void vn_envelopMarkMoved(__VN_Model *skin, int point); // marks it for VN_envelopUpdateInitDef; skins only

// Makes the model's definition a copy of shape 0, so that deforming it doesn't change the shape
void VN_envelopCopyDef(__VN_Model *model, int updateSurface);
void VN_envelopDispDef(__VN_Model *model); // frees this copy

// These functions are for VN_glbAnim.envOptim: an evaluation then updates only the skins whose skeleton moved
void VN_envSkelSetFlag(__VN_Model *envelope, __VN_Model *root);   // marks bones moved since the last update
int VN_envelopNeedUpdate(__VN_Model *envelope, __VN_Model *root); // 1: a marked bone moves its points
void VN_envSkelResetFlag(VN_ElemDict *dict);                      // clears the marks after an evaluation

// ---- Changes of the hierarchy

// Detaches a skin from its skeleton. root null: finds the skeleton. keepRelation 1: keeps VN_REL_MODEL_ENVELOPE, for
// models that are deleted; frozen models need 0
void VN_envelopRelax(__VN_Model *envelope, __VN_Model *root, int keepRelation, int recursive);
void VN_envelopCut(__VN_Model *model); // call it before a model leaves its parent

// father: the parent of the copy, or null
void VN_envelopCopy(__VN_Model *source, __VN_Model *father, __VN_Model *copy);
void VN_envelopRebuild(__VN_Model *model, int afterLoad, int oldFormat); // after a copy or a load
// Gives VN_REL_MODEL_ENVELOPE to each skin of the current load, and takes it from models that are none
void VN_envelopRelationSet(VN_ElemDict *dict);

// After points got new numbers. siblings: a VN_Siblings; global envelopes have roots beside `skeleton`
void VN_envelopRenum(__VN_Model *envelope, __VN_Model *skeleton, const vn_Renumbering &numbers, int siblings);

// The same for a skin of any kind. New points get weights from their neighbours
void vn_skinRenumber(__VN_Model *skin, const vn_Renumbering &numbers);

// After the model's centre has moved: moves the rest pose of skeletons below it back. offset: the centre's translation,
// negated
void VN_envelopCompensate(__VN_Model *model, VN_Vector offset);
