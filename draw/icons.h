#pragma once

#include <stdint.h>

enum VN_AlgoType : int32_t;
struct __VN_Model;
struct light;
struct VN_Vector;

// Signs that stand for what has no shape of its own, drawn in the present matrix and colour.

// ---- Marks

void VN_drawCenter(); // axes at the origin
void VN_drawPolyCenter();
void VN_drawNullObj(int withCentre);
void VN_drawBox(const VN_Vector *min, const VN_Vector *max);

// ---- Lights

void VN_drawInfLight(light *light);
void VN_drawSun(light *light);
void vn_drawLightArea(light *light); // the outline of its area, where it has one; the colour is kept

// ---- Dynamics

void VN_dynaCdmDraw(__VN_Model *model);       // centre of mass
void VN_dynaConstraintDraw(__VN_Model *icon); // gravity, wind, a nail...

// Its box before scaling; untouched for models that are no such icon
void VN_dynaConstraintBounding(__VN_Model *icon, VN_Vector *min, VN_Vector *max);

// ---- Skeletons

void VN_skeJointDraw(__VN_Model *joint, int drawCentre); // in the joint's frame
void VN_envJntAreaLimDraw(__VN_Model *joint);            // where its bone begins and ends to be stiff

// Models that say which points a joint may take
void VN_envJntAssBoundCreate(__VN_Model *joint, VN_AlgoType kind, int recursive); // as long as the bone
void VN_envJntAssBoundDraw(__VN_Model *bound);
