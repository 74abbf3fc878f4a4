#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum VN_GrafType : int32_t;
enum VN_IKCnsType : int32_t;
enum VN_SelectState : int32_t;
struct __VN_Grafport;
struct __VN_Model;
struct VN_Event;
struct VN_Spline;
struct VN_Vector;

// Skeletons and inverse kinematics.
//
// A chain is a line of models, each the first son of the one before: a root, joints, and an effector at the end.
//
//               type                 role
//     root      VN_MODELTYPE_NULL    VN_ALGO_CHAIN
//     joint     VN_MODELTYPE_JOINT   VN_ALGO_CHAIN
//     effector  VN_MODELTYPE_NULL    VN_ALGO_EFFECTOR
//
// Dynamic chains have the dynamic roles, and are not solved here. A bone lies along its joint's X axis, from the joint to
// the next model, whose translation is its length.
//
// Who moves an effector gives it a goal, and the next evaluation turns the joints until the effector is there, or as near
// as it can get: within 0.0008 times the chain's length. A constraint on a joint does the same for that joint: the chain
// then consists of sub-chains, each with its own goal.
//
// A chain that is held, by an up vector or a preferred axis, is solved in each evaluation: its end stays in its place in the
// world while animation moves the root. Who moves the root by hand, or ties it to something, takes the end along.

// IK data of a chain element; what a field means depends on its role. Made by VN_invKinAllocate
// (chain tools, VN_invKinSetGoal, chunk reader), freed with the model by VN_invKinDispose. File
// chunk, 20 bytes: chainType, nbJoints, prot
struct VN_InvKin {
    // root: VN_ChainType. Father of an effector: 1 = vn_effectorTurnsByItself
    int32_t chainType;
    int32_t nbJoints;            // root
    VN_Vector goal;              // effector or held joint; world position
    int32_t goalState;           // VN_IKGoalState
    VN_Vector prot;              // joint; preferred rotation, radians; |z| never below 0.05
    VN_IKCnsType cnsType;        // first joint of a sub-chain; lives for one solve
    VN_Vector cnsPosition;       // world
    VN_Vector rolledUpVectorDir; // world; for the icon, with the joint's roll
    VN_Vector upVectorDir;       // and without
};

enum VN_IKGoalState : int32_t { VN_IKGOAL_NONE, VN_IKGOAL_SET, VN_IKGOAL_SOLVED };

// What decides about the plane in which a chain bends: an axis square to it, or a direction in it. As the relations
// VN_REL_PREFERRED_AXIS and VN_REL_UP_VECTOR_CONSTRAINT; also ikCnsType of VN_glbAnim
enum VN_IKCnsType : int32_t { VN_IKCNS_NONE, VN_IKCNS_PREFERRED_AXIS, VN_IKCNS_UP_VECTOR };

// ---- The record

VN_InvKin *VN_invKinAllocate();                                        // new; null without memory
void VN_invKinRootAllocate(VN_InvKin *record, int nbJoints, int is3D); // makes it a root's
VN_InvKin *VN_invKinCopy(VN_InvKin *source);                           // new, without goal; null for null
void VN_invKinDispose(VN_InvKin **record);                             // clears
VN_InvKin *VN_invKinReadBinaryChunk(FILE *file);                       // new

// ---- Building chains. Angles are radians

// a null model, in the scene
__VN_Model *VN_chainCreate(VN_Vector translation, VN_Vector rotation);

// to such a null, or at the end of the chain that the model belongs to. The new effector or null; v: world position, or
// rotation in radians with length. constraint: of a new chain, by a null beside its first joint
__VN_Model *VN_chainAddJoint(__VN_Model *model, int is3D, int byPosition, VN_Vector v, float length,
                             VN_IKCnsType constraint);
void VN_skeChainRename(__VN_Model *root, int newChain);            // 0 keeps the root's name
void VN_modelRename(__VN_Model *model, int recurse, int newChain); // every chain below

// ---- Questions

// any model outside a chain is answered itself: test its role
__VN_Model *VN_skeChainRoot(__VN_Model *model);
int vn_skeJointNumber(__VN_Model *root); // 0 when it is no root

// 1: the effector's rotation is that in the world, whatever its chain does
int vn_effectorTurnsByItself(const __VN_Model *father, const __VN_Model *effector);

// 1: a constraint splits the chain here. checkActive 0: or would, were it switched on
int VN_invKinIsBreakJnt(__VN_Model *joint, int checkActive, float time);

// the ends of the model's sub-chain, and how many steps away they are; null outside a chain. A joint that splits the chain
// is answered itself: pass its first son for the sub-chain below
__VN_Model *VN_invKinGetSubChainFirstJnt(__VN_Model *model, int checkActive, float time, int *steps);
__VN_Model *VN_invKinGetSubChainEffector(__VN_Model *model, int checkActive, float time, int *steps);

// 0: a chain part tied to its own root
int VN_ikValidConstraint(void *item, VN_GrafType type, void *reference, VN_GrafType referenceType);
int VN_skeValidateCopyDelete(__VN_Model *model, VN_SelectState state); // 0 refused

// ---- Goals

void VN_invKinSetGoal(__VN_Model *model, VN_Vector goal); // world; the chain moves at the next evaluation
void VN_invKinGoalInvalidate(__VN_Model *model);          // solved goals below the model, not its own

// The same below all that follows the model, by constraints and formulas: for what ties it to something, which has it
// elsewhere from then on. Nothing where that closes a circle, since it will be refused
void vn_invKinTakeAlong(__VN_Model *model);

// Ends of held chains below the model stay where they are now, whatever the next evaluation moves above them: for loads, as
// goals are in no file
void vn_invKinHoldEnds(__VN_Model *top, float time);

// The end of the held chain that begins with this joint, if nothing but the user places it: its goal is his. Null: none
__VN_Model *vn_invKinOwnEnd(__VN_Model *joint);

// first joint of a sub-chain only
void VN_invKinSetCnsPosition(__VN_Model *joint, VN_IKCnsType type, VN_Vector position, float time);

// by the evaluation, which then sets goalState to VN_IKGOAL_SOLVED
void VN_modelSolveInvKin(__VN_Model *model, VN_Vector goal, float time);

// The pose that a chain prefers is the last one that the user gave it. 1 done; axis: VN_GroupType, 0 all
int VN_invKinResetPrefAngle(__VN_Model *joint, int axis, VN_Vector angles);
void vn_jntRotlimClampPrefRot(__VN_Model *joint); // into the limits that the joint was just given

// son only; parent null: at the origin, inherited scaling kept
void VN_modelSpecialUpdateSonState(__VN_Model *parent, __VN_Model *son);

// ---- Chains moved by the user

// fromPosition: first pass of a drag; else it adds to the pending goal
void VN_skeEffectorTrans(__VN_Model *effector, VN_Vector v, int absolute, int fromPosition);
void VN_skeJointRotate(__VN_Grafport *view, __VN_Model *model, const VN_Vector *angles, int absolute);
int VN_effectorSetRotationCns(__VN_Model *effector, int on); // vn_effectorTurnsByItself; 0 refused
void vn_skeChainReset(__VN_Model *root);                     // joint rotations 0

// On the selection
void vn_effectorRotationConstraint();
void vn_convert2D3DChain();

void vn_envelopSkeletonSet(VN_Event *event);

// ---- Shapes

// a tube along X, as long as the chain once it hangs on the first joint; new model, not in the scene; profile null: a circle
__VN_Model *vn_skeAutoEnvelope(__VN_Model *root, __VN_Model *profile, int spansPerJoint, int cap1, int cap2,
                               int nurbs);

// The mesh of a root of role VN_ENV_TUBE, round the chain as it stands in the world: makes root->tubing or renews it
void skeTubingUpdate(__VN_Model *root);

// a chain whose joints stand at the curve's keys, in the scene; keys too near for a bone are left out. Null: all are
__VN_Model *skeSplineToChain(VN_Spline *spline);
