#pragma once

#include "core/deform/envelope.h"

struct VN_Event;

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
