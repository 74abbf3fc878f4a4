#pragma once

#include <stdint.h>

enum VN_EnvBndMdlType : int32_t;
struct VN_Event;

// Envelopes: the user gives skeletons their skins, and says how these follow.

void vn_envelopeAttach(VN_Event *event);
void vn_chainAttach(VN_Event *event, int global);
void vn_autoEnvelopSet(VN_Event *event);
void vn_envelopReset(); // rest position

// ---- Which points go with which joints

void vn_envelopReassignAuto();
void vn_envelopReassignMan(VN_Event *event);
void vn_dialogEnvWeight();  // how much of each
void vn_dialogEnvJntArea(); // where joints begin to share
void vn_envJntAssBound(VN_Event *event, VN_EnvBndMdlType type); // by new solids round the bones

void vn_envelopSkelColour(int set); // the skeleton is seen beside others; 0 no more
void vn_envelopJntColour(VN_Event *event);

// ---- How bones swell as their joints bend. inner: at the inner side

void vn_envelopDefCrvPrm(int inner);
void vn_envelopGetDefCrv(VN_Event *event, int inner); // after a spline that the user picks
