#pragma once

#include <stdint.h>
#include <stdio.h>

#include <vector>

#include "core/system/vector.h"

enum VN_GrafType : int32_t;
enum VN_IKCnsType : int32_t;
enum VN_SelectState : int32_t;
struct __VN_Grafport;
struct __VN_Model;
struct VN_Spline;
struct VN_Vector;

// Skeletons and inverse kinematics.
//
// A chain is a line of models, each the first child of the one before: a root, joints, and an effector at the end.
//
//               type                 role
//     root      VN_MODELTYPE_NULL    VN_ALGO_CHAIN
//     joint     VN_MODELTYPE_JOINT   VN_ALGO_CHAIN
//     effector  VN_MODELTYPE_NULL    VN_ALGO_EFFECTOR
//
// Dynamic chains have the dynamic roles, and are not solved here. A bone lies along the X axis of its joint, from the
// joint to the next model, whose translation is the length of the bone.
//
// To move an effector, set its goal. The next evaluation turns the joints until the effector is there, or as near as
// possible, within 0.0008 times the length of the chain. A constraint on a joint does the same for that joint: the
// chain then consists of sub-chains, each with its own goal.
//
// A chain with an up vector or a preferred axis is called held. It is solved in each evaluation, so that its end keeps
// its place in the world while animation moves the root. If the user moves the root, or a constraint is set on it, the
// end moves with it.

// IK data of a part of a chain; the fields have different meanings for different roles. VN_invKinAllocate creates it,
// for the chain tools, VN_invKinSetGoal and the reader of files; VN_invKinDispose frees it with the model. Files store
// 20 bytes: chainType, nbJoints, prot
struct VN_InvKin {
    // Root: VN_ChainType. Parent of an effector: 1 means vn_effectorTurnsByItself
    int32_t chainType;
    int32_t nbJoints;            // only for the root
    VN_Vector goal;              // for an effector or a constrained joint: position in the world
    int32_t goalState;           // VN_IKGoalState
    VN_Vector prot;              // for a joint: preferred rotation in radians; |z| is at least 0.05
    VN_IKCnsType cnsType;        // for the first joint of a sub-chain; valid during a single solve
    VN_Vector cnsPosition;       // position of the holding item in the world
    VN_Vector rolledUpVectorDir; // up vector in the world for its icon, including the joint's roll
    VN_Vector upVectorDir;       // the same without the roll
};

enum VN_IKGoalState : int32_t { VN_IKGOAL_NONE, VN_IKGOAL_SET, VN_IKGOAL_SOLVED };

// What defines the plane in which a chain bends: an axis perpendicular to it, or a direction within it. Set by the
// relations VN_REL_PREFERRED_AXIS and VN_REL_UP_VECTOR_CONSTRAINT; also used in VN_glbAnim.ikCnsType
enum VN_IKCnsType : int32_t { VN_IKCNS_NONE, VN_IKCNS_PREFERRED_AXIS, VN_IKCNS_UP_VECTOR };

// ---- The record

VN_InvKin *VN_invKinAllocate();                                        // null: out of memory
void VN_invKinRootAllocate(VN_InvKin *record, int nbJoints, int is3D); // sets the fields for a root
VN_InvKin *VN_invKinCopy(VN_InvKin *source);                           // a copy without a goal; null for null
void VN_invKinDispose(VN_InvKin **record);                             // sets *record to null
VN_InvKin *VN_invKinReadBinaryChunk(FILE *file);                       // a new record

// ---- Building chains. Angles are in radians

// Adds a null model to the scene, at which a chain can begin
__VN_Model *VN_chainCreate(VN_Vector translation, VN_Vector rotation);

// Adds a joint to such a model, or at the end of the model's chain. Returns the new effector, or null. v: position in
// the world (byPosition 1), or a rotation, used with `length`. constraint: for a new chain, set by a null model beside
// its first joint
enum { VN_IN_PLANE, VN_IN_SPACE };               // is3D
enum { VN_BONE_BY_ANGLES, VN_BONE_TO_POSITION }; // byPosition
__VN_Model *VN_chainAddJoint(__VN_Model *model, int is3D, int byPosition, VN_Vector v, float length,
                             VN_IKCnsType constraint);
void VN_skeChainRename(__VN_Model *root, int newChain);            // newChain 0: keeps the name of the root
void VN_modelRename(__VN_Model *model, int recurse, int newChain); // recurse 1: renames all chains below

// ---- Questions

// Returns the model itself if it isn't in a chain, so check the role of the result
__VN_Model *VN_skeChainRoot(__VN_Model *model);
int vn_skeJointNumber(__VN_Model *root); // 0 if the model isn't the root of a chain

// True: the effector's rotation is relative to the world, and doesn't follow its chain
bool vn_effectorTurnsByItself(const __VN_Model *father, const __VN_Model *effector);

// Which constraints count in the functions below
enum { VN_ALL_CONSTRAINTS, VN_ACTIVE_CONSTRAINTS };

// 1: a constraint splits the chain at this joint
int VN_invKinIsBreakJnt(__VN_Model *joint, int checkActive, float time);

// Return the ends of the model's sub-chain, and the number of steps to them; null: the model isn't in a chain. For a
// joint that splits the chain, they return the joint itself; pass its first child to get the sub-chain below
__VN_Model *VN_invKinGetSubChainFirstJnt(__VN_Model *model, int checkActive, float time, int *steps);
__VN_Model *VN_invKinGetSubChainEffector(__VN_Model *model, int checkActive, float time, int *steps);

// 0: the item is part of a chain, and the reference is the root of the same chain. A root may refer to itself, as
// limits do
int VN_ikValidConstraint(void *item, VN_GrafType type, void *reference, VN_GrafType referenceType);
int VN_skeValidateCopyDelete(__VN_Model *model, VN_SelectState state); // 0: refused

// ---- Goals

void VN_invKinSetGoal(__VN_Model *model, VN_Vector goal); // in the world; the next evaluation moves the chain
void VN_invKinGoalInvalidate(__VN_Model *model);          // drops solved goals below the model, not its own

// The same, also for everything that follows the model by constraints or formulas. Call it after the model gets a
// constraint that moves it. Does nothing if the constraint would form a cycle, since it is refused then
void vn_invKinInvalidateFollowers(__VN_Model *model);

// Sets goals for the ends of held chains below a model, so that the next evaluation doesn't move them. For loading,
// since not every scene contains the goals
void vn_invKinHoldEnds(__VN_Model *top, float time);

// Exists during an edit in which evaluations set no goals. Afterwards the end of each chain that was moved as a whole
// has its new position as its goal, so that it stays there when the time changes. Goals out of reach are moved, too
class vn_GoalsFollowEdit
{
  public:
    vn_GoalsFollowEdit();
    ~vn_GoalsFollowEdit();
    vn_GoalsFollowEdit(const vn_GoalsFollowEdit &) = delete;

  private:
    struct End {
        __VN_Model *model;
        VN_Vector position, goal;
        float root[4][4]; // of the chain
    };
    std::vector<End> ends;
};

// The end of the held chain that begins with this joint, if only the user places it, and no constraint or animation;
// else null
__VN_Model *vn_invKinUsersEnd(__VN_Model *joint);

// The axes, bits 0 to 2, in which only the user moves the goal of a chain's end, and not animation. 0: there are none,
// or evaluations set no goal for it, since the end follows the rotations of the joints
int vn_invKinUsersAxes(__VN_Model *end);

// `joint` must be the first joint of a sub-chain
void VN_invKinSetCnsPosition(__VN_Model *joint, VN_IKCnsType type, VN_Vector position, float time);

// For the evaluation, which then sets goalState to VN_IKGOAL_SOLVED
void VN_modelSolveInvKin(__VN_Model *model, VN_Vector goal, float time);

// Sets the preferred pose of a joint, which is the last one that the user gave it. Returns 1 if it was set; axis:
// VN_GroupType, 0: all
int VN_invKinResetPrefAngle(__VN_Model *joint, int axis, VN_Vector angles);
void vn_jntRotlimClampPrefRot(__VN_Model *joint); // call it after the joint got new limits

// Updates only `son`. parent null: as if the parent were at the origin, but with its scaling
void VN_modelSpecialUpdateSonState(__VN_Model *parent, __VN_Model *son);

// ---- Chains moved by the user

// fromPosition 1: the first step of a drag, starting at the effector's position; 0: adds to the present goal
void VN_skeEffectorTrans(__VN_Model *effector, VN_Vector v, int absolute, int fromPosition);
void VN_skeJointRotate(__VN_Grafport *view, __VN_Model *model, const VN_Vector *angles, int absolute);
int VN_effectorSetRotationCns(__VN_Model *effector, int on); // switches vn_effectorTurnsByItself; 0: refused
void vn_skeChainReset(__VN_Model *root);                     // sets the rotations of all joints to 0

// Commands on the selection
void vn_effectorRotationConstraint();
void vn_convert2D3DChain();

// ---- Shapes

// Returns a tube along X, which has the length of the chain once it is a child of the first joint. It isn't in the
// scene yet. profile null: a circle
__VN_Model *vn_skeAutoEnvelope(__VN_Model *root, __VN_Model *profile, int spansPerJoint, int cap1, int cap2,
                               int nurbs);

// For roots with the role VN_ENV_TUBE: creates or updates root->tubing, a mesh around the chain in the world
void skeTubingUpdate(__VN_Model *root);

// Adds a chain to the scene, with joints at the keys of a curve. Skips keys that are too near for a bone. Null: no bone
// is left
__VN_Model *skeSplineToChain(VN_Spline *spline);
