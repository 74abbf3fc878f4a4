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

// Envelopes (skinning): a skin follows a skeleton. Each joint holds the points of the skins that it moves, with
// weights; a point that several joints move goes where their weights bring it. Shape 0 of the skin is its rest geometry,
// from which each pose starts; the working copy is what the pose makes of it.
//
//     VN_modelCreateParentship(chain->son, skin);    // a local envelope hangs on the first joint of its chain
//     skin->envRole = VN_ENV_LOCAL;
//     VN_envelopSkelAssign(skin, chain, 100, VN_ASSMTHD_WEIGHTED);
//     chain->son->envInfo->areaLimit = 0.3f;         // it bends softly there
//     ...                                            // the chain moves, then, unless the scene is evaluated:
//     VN_envelopCompUpdate(skin);

// What a model is in an envelope, envRole. Local skins hang on their skeleton; the skeletons of global ones, rigid ones
// among them, hang on the topmost skin
enum VN_EnvRole : int32_t {
    VN_ENV_NONE,
    VN_ENV_PARENT,     // a joint that got a child by parenting
    VN_ENV_TUBE = 3,   // chain root with a tube; copies drop it
    VN_ENV_ROOT_CHAIN, // root of a global envelope's chain; first joint of a local one's
    VN_ENV_LOCAL,
    VN_ENV_GLOBAL,
    VN_ENV_RIGID,    // its models follow as a whole
    VN_ENV_FLEXIBLE, // local, made round the straight chain
    VN_ENV_SKEL,     // any other model of a skeleton
    VN_ENV_ROOT_GLOBAL,
    VN_ENV_ROOT_LOCAL // roots that are no chains
};

// How a bone swells along its length as the joints at its ends bend
struct envdefcrv {
    int32_t mode;  // 0 none, 1 rise and fall, 2 cosine bump
    float *points; // owned, 100 pairs (x, y), x rising from 0 to 1
    float prm1;    // start on the bone
    float prm2;    // = 1; end
    float prm3;    // amplitude
    float prm4;    // = 1; factor
};

// A model of a skeleton: VN_envelopInfoAllocate, readers; freed with the model by VN_envelopInfoDispose. File codes:
// 1 level, 5 areaLimit, 4 7 8 9 11 17 crvA, 12 to 16 and 18 crvB, 20 21 lists
struct __VN_EnvSkelJnt {
    int32_t level;   // = -1; depth below the skeleton root
    envlist *lists;  // owned; null = nothing assigned
    float areaLimit; // the part of its bone, and of the one before, that bends with the joint; at most 0.5
    envdefcrv crvA;  // on the side towards which it bends
    envdefcrv crvB;  // on the other
};

// One skin that a joint drives. Files don't name it: the lists of a joint are in the order of vn_skinsOfSkeleton
struct envlist {
    __VN_Model *model; // not owned; null after reading or copying until VN_envelopRebuild
    envvert *verts;    // owned
    envlist *prev;
    envlist *next;
    vn_SkinGrips *grips; // owned; what all joints hold, by point, made when the skin first moves
};

// One point of it: VN_envelopVertAllocate; file codes 1, 3, 4, 6
struct envvert {
    int32_t vertex; // -1 = the whole model, of a rigid envelope
    float param;    // place along the bone, 0 to 1
    float dist;
    float weight; // = 100; percent
    envvert *next;
};

// envRest and envWork of the model. To mirror the first, negate rotation.x and .y, off the chain
// also translation.z
struct envsrt {
    VN_Vector scaling;
    VN_Vector rotation; // radians
    VN_Vector translation;
};

// The working geometry of a skin is that of its last pose: until either changes there is nothing to do. Whoever touches
// the geometry clears it. (Roots of skeletons, for which the bit is named, have no skin themselves.)
constexpr VN_ModelMark VN_MARK_SKIN_POSED = VN_MARK_SKELETON_MATRICES;

__VN_EnvSkelJnt *VN_envelopInfoAllocate();                                        // new
void VN_envelopInfoDispose(__VN_EnvSkelJnt **record);                             // clears
envlist *VN_envelopListAllocate(__VN_Model *model);                               // new
envvert *VN_envelopVertAllocate();                                                // new
__VN_EnvSkelJnt *VN_oEnvelopReadBinaryChunk(FILE *file, VN_Vector *restRotation); // new; old files

// Skins keep a table of what moves each of their points. The functions of this header renew it; whoever writes into
// envvert records or deformation curves himself, after the skin has moved, says so
void vn_envelopPointsChanged();

int VN_envelopLevel(__VN_Model *model);  // -1: not placed in a skeleton
int VN_envelopActive(__VN_Model *model); // a skin that follows its skeleton; rigid ones don't count
int VN_mainGlobEnv(__VN_Model *model);   // 1: a global skeleton hangs on it
__VN_Model *VN_envelopSkelRoot(__VN_Model *envelope); // null: none

// ---- Binding

enum VN_AssMthd : int32_t {
    VN_ASSMTHD_CANCELLED,
    VN_ASSMTHD_NEAREST, // each point goes with one joint
    VN_ASSMTHD_WEIGHTED // the VN_AssgnJntsDefNb nearest share it, as the models that bound them let them
};
extern int32_t VN_AssgnJntsDefNb; // = 2

// Binds a skeleton to an envelope and gives each of its points, and those of the models below it, to joints. levels: how
// deep the skeleton goes, 1 the roots alone
void VN_envelopSkelAssign(__VN_Model *envelope, __VN_Model *skeleton, int levels, VN_AssMthd method);

// Gives the points away anew, as the skeleton was at rest. selected 1: of all skins on the skeleton that are selected
void vn_envelopReassign(__VN_Model *envelope, int selected, VN_AssMthd method);
void VN_envelopNewVertAssign(__VN_Model *envelope); // after a change of its points, if the user wants it

void VN_envelopAddNewParts(__VN_Model *envelope, __VN_Model *part);    // a model that was hung on a skin
void VN_envelopAddNewSkelParts(__VN_Model *father, __VN_Model *child); // on a skeleton; asks the user

// Makes models a skeleton that has no skin yet, and ordinary models again. colour: VN_select3WM ...
void VN_envelopSkelSet(__VN_Model *model, int colour, int siblings);
void VN_envelopSkelReset(__VN_Model *model, int siblings);

// Models under a joint that say which points it may take: forcing ones give it what is inside, limiting ones nothing that
// is outside of them all, excluding ones nothing that is inside
enum VN_EnvBndMdlType : int32_t { VN_ENVBND_FORCING, VN_ENVBND_LIMITING, VN_ENVBND_EXCLUDING };

// ---- Weights

enum VN_WeightEdit : int32_t {
    VN_WEIGHT_SET,
    VN_WEIGHT_ADD,
    VN_WEIGHT_SCALE // by so many percent more or less
};

// Weights that fall with the distance from the bone
struct vn_WeightReach {
    float distance, factor; // the weight is multiplied by what is left of the distance, and by the factor
};

// A joint's share of a point, in percent, kept between 0 and 100; the other joints give way. joint null: no joint holds
// the point any more. reach null: everywhere the same
void VN_envelopVertWeightUpdate(__VN_Model *envelope, __VN_Model *root, __VN_Model *joint, int point,
                                float weight, VN_WeightEdit edit, const vn_WeightReach *reach);

// of a whole rigid envelope
void VN_envelopWeightUpdate(__VN_Model *envelope, __VN_Model *root, __VN_Model *joint, float weight,
                            VN_WeightEdit edit);

// Widens a range by the point's distance from the joint's bone
void VN_envelopVertDistMinMaxCompute(__VN_Model *envelope, __VN_Model *joint, int point, float *min,
                                     float *max);

// Of the joint that has more than half of the point: VN_select1WM to 7WM, or VN_objectWM. Bits 8 to 11 of the flags of a
// control point hold it as 1 to 7, 0 none
int VN_envelopVrtColGet(__VN_Model *model, int point);

// ---- Moving

void VN_envelopCompUpdate(__VN_Model *model); // one skin
void VN_envelopHierUpdate(__VN_Model *model); // all skins of the skeleton that model belongs to

// Points edited on the posed skin, tagged or marked as moved or VN_mdlPnt, get a rest position that keeps them there
void VN_envelopUpdateInitDef(__VN_Model *model);
void vn_envelopMarkMoved(__VN_Model *skin, int point); // for it; nothing for other models

// makes definition a copy of shape 0, which it never writes
void VN_envelopCopyDef(__VN_Model *model, int updateSurface);
void VN_envelopDispDef(__VN_Model *model); // drops that copy

// With VN_glbAnim.envOptim an evaluation asks first whether the skeleton moved
void VN_envSkelSetFlag(__VN_Model *envelope, __VN_Model *root); // marks what moved since the last evaluation
int VN_envelopNeedUpdate(__VN_Model *envelope, __VN_Model *root); // 1: points of the envelope moved with it
void VN_envSkelResetFlag(VN_ElemDict *dict);                      // after each evaluation

// ---- With the hierarchy

// The skin goes free. root null: looked up; keepRelation 1 leaves VN_REL_MODEL_ENVELOPE: for models that go; a frozen
// one needs 0
void VN_envelopRelax(__VN_Model *envelope, __VN_Model *root, int keepRelation, int recursive);
void VN_envelopCut(__VN_Model *model); // before a model leaves its father

void VN_envelopCopy(__VN_Model *source, __VN_Model *father, __VN_Model *copy); // father of the copy or null
void VN_envelopRebuild(__VN_Model *model, int afterLoad,
                       int oldFormat);         // a hierarchy that was copied or read
void VN_envelopRelationSet(VN_ElemDict *dict); // elements of this load

// its points have other numbers; siblings: of the skeleton's root, for a global envelope
void VN_envelopRenum(__VN_Model *envelope, __VN_Model *skeleton, const vn_Renumbering &numbers, int siblings);

// The same for any skin, whose new points then get their weights from the points beside them
void vn_skinRenumber(__VN_Model *skin, const vn_Renumbering &numbers);
void VN_envelopCompensate(__VN_Model *model, VN_Vector offset); // offset: the model's move turned round
