#pragma once

#include "sceneapi/types.h"

struct QLN_Elem;
struct QLN_Scene;

// Skeletons: a chain is a root, joints and an effector, each the first child of the one before. When the effector gets
// a goal, the joints turn until it is there. core/kinematics/inverse_kinematics.h tells how chains are made.
//
//     const QLN_Vector arm[] = {{0, 0, 0}, {4, 1, 0}, {8, 0, 0}}; // two bones
//     QLN_chainCreateByPosition(&scene, 0, &noTurn, 3, arm, &root);
//
// Angles are degrees.

// kind 0: the joints bend in one plane, else freely. VN_ERR_ERROR: a bone is shorter than 0.2; the bones before it
// stay in the scene as a chain
int QLN_chainCreateByPosition(const QLN_Scene *scene, int kind, const QLN_Vector *rootRotation, int count,
                              const QLN_Vector *positions, QLN_Elem *root);

// The first rotation is that of the root. Each further one belongs to a joint, and comes with the length of its bone
int QLN_chainCreateByRotation(const QLN_Scene *scene, int kind, const QLN_Vector *rootTranslation, int count,
                              const QLN_Vector *rotations, const float *lengths, QLN_Elem *root);

// ---- From limb to limb. VN_ERR_CHAIN_ROOT and VN_ERR_EFFECTOR are answers, not failures: no limb comes before the
// root, and none after the effector

int QLN_chainGetNextLimb(const QLN_Scene *scene, const QLN_Elem *limb, QLN_Elem *next);
int QLN_chainGetPrevLimb(const QLN_Scene *scene, const QLN_Elem *limb, QLN_Elem *previous);

// A constraint on a joint splits the chain at the current frame: the part that ends there has the joint as its
// effector. This gives the effector of the part that `limb` is in, and the number of joints between the two
int QLN_chainGetNextPseudoEffector(const QLN_Scene *scene, const QLN_Elem *limb, QLN_Elem *effector,
                                   int *nbJoints);
int QLN_chainGetPrevPseudoFirstJnt(const QLN_Scene *scene, const QLN_Elem *limb, QLN_Elem *first,
                                   int *nbJoints);

// ---- Settings

// The goal of an effector, in world coordinates. The chain follows at the next update. VN_ERR_NO_GOAL: there is no
// goal
int QLN_chainGetGoal(const QLN_Scene *scene, const QLN_Elem *effector, float *x, float *y, float *z);
int QLN_chainSetGoal(const QLN_Scene *scene, const QLN_Elem *effector, float x, float y, float z);

// ---- Settings of joints
int QLN_chainGetType(const QLN_Scene *scene, const QLN_Elem *joint, int *type); // VN_ChainType
int QLN_chainGetPreferredRotation(const QLN_Scene *scene, const QLN_Elem *joint, float *x, float *y,
                                  float *z);
int QLN_chainSetPreferredRotation(const QLN_Scene *scene, const QLN_Elem *joint, float x, float y, float z);

// 1: the effector keeps its rotation in the world, whatever the chain does
int QLN_effectorGetRotationFlag(const QLN_Scene *scene, const QLN_Elem *effector, int *flag);
int QLN_effectorSetRotationFlag(const QLN_Scene *scene, const QLN_Elem *effector, int flag);

// ---- Inside the scene API

// QLN_ERR_ELEMENT_KIND: no joint, if models are checked
int qln_chainVerify(const QLN_Scene *scene, const QLN_Elem *element);
int qln_effectorVerify(const QLN_Scene *scene, const QLN_Elem *element); // QLN_ERR_ELEMENT_KIND: no effector
