#pragma once

struct __VN_GrafNode;
struct light;
struct VN_Camera;
struct VN_Vector;

// ---- Cameras and lights

// link: as for models, for the types of paths
void VN_savekeySingleCam(VN_Camera *camera, int fcvType, float value, int link);
void VN_savekeyCamera(VN_Camera *camera, __VN_GrafNode *node); // all; node: whether it is shown

// Refused when lights of this kind have no such parameter
void VN_savekeyLit(light *lit, int fcvType, float value, int link);
void vn_savekeyTripleLit(light *lit, int firstType, VN_Vector value); // position, interest or colour
void vn_savekeyLight(light *lit, __VN_GrafNode *node);                // all
void VN_savekeyLightMatter(light *lit);                               // shading: no place, no visibility
