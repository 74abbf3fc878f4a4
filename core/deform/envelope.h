#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/model/model_types.h"
#include "core/system/vector.h"

enum VN_AssMthd : int32_t;
enum VN_EnvBndMdlType : int32_t;
enum VN_EnvRole : int32_t;
struct VN_ElemDict;
struct VN_Event;
struct VN_Vector;
struct __VN_EnvSkelJnt;
struct __VN_Model;
struct envdefcrv;
struct envlist;
struct envsrt;
struct envvert;
struct vn_Renumbering;
struct vn_SkinGrips;

// Envelopes (skinning): a skin follows a skeleton. Each joint holds the points of the skins that it moves, with
// weights; a point that several joints move goes where their weights bring it. The skin keeps its rest geometry, from
// which each pose starts.

// envRole
enum VN_EnvRole : int32_t {
    VN_ENV_NONE,
    VN_ENV_PARENT,   // a joint that got a child by parenting
    VN_ENV_TUBE = 3, // chain root with a tube; copies drop it
    VN_ENV_ROOT_CHAIN,
    VN_ENV_SKEL = 9,
    VN_ENV_ROOT_GLOBAL,
    VN_ENV_ROOT_LOCAL, // skeleton
    VN_ENV_LOCAL = 5,
    VN_ENV_GLOBAL,
    VN_ENV_RIGID,
    VN_ENV_FLEXIBLE // point tables are kept for 5 and 6
};

struct envdefcrv {
    int32_t mode;  // 0 none, 1 rise and fall, 2 cosine bump
    float *points; // owned, 100 pairs (x, y), x rising from 0 to 1
    float prm1;    // start on the bone
    float prm2;    // = 1; end
    float prm3;    // amplitude
    float prm4;    // = 1; factor
};

// The working geometry of a skin is that of its last pose: until either changes there is nothing to do. Whoever touches
// the geometry clears it. (The bit belongs to the roots of skeletons, which have no skin themselves.)
constexpr VN_ModelMark VN_MARK_SKIN_POSED = VN_MARK_SKELETON_MATRICES;

// a model of an envelope skeleton. VN_envelopInfoAllocate, readers; freed with the model by
// VN_envelopInfoDispose. File codes: 1 level, 5 areaLimit, 4 7 8 9 11 17 crvA, 12 to 16 and 18
// crvB, 20 21 lists
struct __VN_EnvSkelJnt {
    int32_t level;                             // = -1; depth below the skeleton root
    envlist *lists;                            // owned; null = nothing assigned
    VN_Vector savedScal, savedRot, savedTrans; // kept while the skeleton stands at rest
    float areaLimit;                           // fraction of the bone
    envdefcrv crvA;                            // inner
    envdefcrv crvB;                            // outer
};

// one skin that a joint drives
struct envlist {
    __VN_Model *model; // not owned; null after reading or copying until VN_envelopRebuild
    envvert *verts;    // owned
    envlist *prev;
    envlist *next;
    vn_SkinGrips *grips; // owned; the points of all joints in the order of the skin, made when it first moves
};

// (VN_envelopVertAllocate): one point of it; file codes 1, 3, 4, 6
struct envvert {
    int32_t vertex; // -1 = the whole model (role 7)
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

enum VN_AssMthd : int32_t { VN_ASSMTHD_CANCELLED, VN_ASSMTHD_NEAREST, VN_ASSMTHD_WEIGHTED };
enum VN_EnvBndMdlType : int32_t { VN_ENVBND_FORCING, VN_ENVBND_LIMITING, VN_ENVBND_EXCLUDING };

// Point colour: bits 8 to 11 of a control point's flags, 1 to 7 for VN_select1WM to VN_select7WM, 0
// none.

extern int32_t VN_AssgnJntsDefNb; // = 2; joints that share a point at most
extern const char *const vn_envelopMsg[34];

// Skins keep a table of what moves each of their points, and their last pose. The functions of this header renew them;
// whoever writes into envvert records or deformation curves himself, after the skin has moved, says so
void vn_envelopPointsChanged();

__VN_EnvSkelJnt *VN_envelopInfoAllocate();               // new
void VN_envelopInfoDispose(__VN_EnvSkelJnt **record);    // clears
envlist *VN_envelopListAllocate(__VN_Model *model);      // new
__VN_EnvSkelJnt *VN_oEnvelopReadBinaryChunk(FILE *file); // new; old files
int VN_envelopLevel(__VN_Model *model);                  // -1 without a record
int VN_envelopActive(__VN_Model *model);                 // roles 5, 6, 8
int VN_mainGlobEnv(__VN_Model *model);
__VN_Model *VN_envelopSkelRoot(__VN_Model *envelope); // null: none

// root null: looked up; keepRelation 1 leaves VN_REL_MODEL_ENVELOPE: for models that go; a frozen one needs
// 0
void VN_envelopRelax(__VN_Model *envelope, __VN_Model *root, int keepRelation, int recursive);
void VN_envelopCut(__VN_Model *model); // before a model leaves its father

// father of the copy or null
void VN_envelopCopy(__VN_Model *source, __VN_Model *father, __VN_Model *copy);

// makes definition a copy of shape 0; it never writes shape 0, which has the rest geometry of skins
void VN_envelopCopyDef(__VN_Model *model, int updateSurface);
void VN_envelopDispDef(__VN_Model *model); // drops that copy
// its points have other numbers; siblings: of the skeleton's root, for a global envelope
void VN_envelopRenum(__VN_Model *envelope, __VN_Model *skeleton, const vn_Renumbering &numbers, int siblings);
void VN_envelopCompensate(__VN_Model *model, VN_Vector offset);      // offset: the model's move turned round
void VN_envelopSkelSet(__VN_Model *model, int colour, int siblings); // colour: VN_select3WM ...
void VN_envelopSkelReset(__VN_Model *model, int siblings);
void VN_envelopNewVertAssign(__VN_Model *envelope); // after a change of its points
void VN_envelopAddNewParts(__VN_Model *envelope, __VN_Model *part);
void VN_envelopAddNewSkelParts(__VN_Model *father, __VN_Model *child); // asks the user
int VN_envelopVrtColGet(__VN_Model *model, int point);                 // VN_select1WM to 7WM
void VN_envJntAssBoundDraw(__VN_Model *bound);
void VN_envJntAreaLimDraw(__VN_Model *joint);
void VN_envelopRebuild(__VN_Model *model, int afterLoad, int oldFormat); // null ignored
void VN_envelopRelationSet(VN_ElemDict *dict);                           // elements of this load
void VN_envSkelSetFlag(__VN_Model *envelope, __VN_Model *root); // marks what moved since the last evaluation
int VN_envelopNeedUpdate(__VN_Model *envelope, __VN_Model *root); // 1: so that points of the envelope moved
void VN_envSkelResetFlag(VN_ElemDict *dict);                      // after each evaluation
void VN_envelopCompUpdate(__VN_Model *model);                     // one skin
void VN_envelopHierUpdate(__VN_Model *model); // all skins of the skeleton that model belongs to

// edited points: tagged, VN_mdlPnt, and those of proportional edits
void VN_envelopUpdateInitDef(__VN_Model *model);

// ---- Commands ----

void vn_envelopeAttach(VN_Event *event);
void vn_chainAttach(VN_Event *event, int global);
void vn_autoEnvelopSet(VN_Event *event);
void vn_envelopReassignAuto();
void vn_envelopReassignMan(VN_Event *event);
void vn_envelopSkelColour(int set);
void vn_envelopJntColour(VN_Event *event);
void vn_envJntAssBound(VN_Event *event, VN_EnvBndMdlType type);
void vn_dialogEnvJntArea();
void vn_envelopReset(); // rest position
void vn_dialogEnvWeight();
void vn_envelopDefCrvPrm(int inner);
void vn_envelopGetDefCrv(VN_Event *event, int inner);
envvert *VN_envelopVertAllocate(); // defaults, weight 100; null without memory
