#pragma once

#include <stdint.h>

enum VN_AssMthd : int32_t;
enum VN_EnvBndMdlType : int32_t;
struct __VN_Model;
struct VN_Event;

// Commands on envelopes: they bind skins to skeletons, and set how the skins follow

void vn_envelopeAttach(VN_Event *event);
void vn_chainAttach(VN_Event *event, int global);
void vn_autoEnvelopSet(VN_Event *event);
void vn_envelopReset(); // returns the skeleton to its rest position

// ---- Which points go with which joints

// Asks how the points of an envelope are assigned to joints; this may change VN_AssgnJntsDefNb. *levels: the depth of
// the skeleton, which the user may change; null if the model is bound already
VN_AssMthd vn_askAssignment(int *levels);

void VN_envelopNewVertAssign(__VN_Model *envelope); // after its points changed; asks the user first
void VN_envelopAddNewParts(__VN_Model *envelope, __VN_Model *part); // after `part` became a child of a skin

void vn_envelopReassignAuto();
void vn_envelopReassignMan(VN_Event *event);
void vn_dialogEnvWeight();  // dialog: weights of the tagged points
void vn_dialogEnvJntArea(); // dialog: the part of the bones that bends with a joint
void vn_envJntAssBound(VN_Event *event, VN_EnvBndMdlType type); // adds solids that select points

// The left button makes the selected model a part of the skeleton, the middle one takes it out
void vn_envelopSkeletonSet(VN_Event *event);
void vn_envelopSkelColour(int set); // 1: colours the bones of the skeleton; 0: resets their colour
void vn_envelopJntColour(VN_Event *event);

// ---- How bones swell as their joints bend. inner 1: on the inner side

void vn_envelopDefCrvPrm(int inner);
void vn_envelopGetDefCrv(VN_Event *event, int inner); // the user picks a spline as the profile
