#pragma once

#include <stdint.h>

enum VN_AlgoType : int32_t;
struct __VN_Model;
struct light;
struct VN_Vector;

// Icons for objects without a shape of their own, drawn with the present matrix and colour.

// ---- Marks

void VN_drawCenter(); // axes at the origin
void VN_drawPolyCenter();
void VN_drawNullObj(int withCentre);
void VN_drawBox(const VN_Vector *min, const VN_Vector *max);

// ---- Lights

void VN_drawInfLight(light *light);
void VN_drawSun(light *light);
void vn_drawLightArea(light *light); // the outline of an area light's area; keeps the present colour

// ---- Dynamics

void VN_dynaCdmDraw(__VN_Model *model);       // a mark at the centre of mass
void VN_dynaConstraintDraw(__VN_Model *icon); // an icon for gravity, wind, a nail...

// The bounding box of the icon before the model's scaling; unchanged if the model has no such icon
void VN_dynaConstraintBounding(__VN_Model *icon, VN_Vector *min, VN_Vector *max);

// ---- Skeletons

void VN_skeJointDraw(__VN_Model *joint, int drawCentre); // in the joint's frame
void VN_envJntAreaLimDraw(__VN_Model *joint);            // rings at both ends of the bone's rigid part

// Adds a volume to the joint's bone, which limits the points of an envelope that the joint can move
void VN_envJntAssBoundCreate(__VN_Model *joint, VN_AlgoType kind, int recursive); // as long as the bone
void VN_envJntAssBoundDraw(__VN_Model *bound);
