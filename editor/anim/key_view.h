#pragma once

struct __VN_GrafNode;
struct light;
struct VN_Camera;
struct VN_Vector;

// Saves keys of cameras and lights at the current frame, with their present values. Keys of a whole camera or light
// include the visibility of its node.

void VN_savekeyCamera(VN_Camera *camera, __VN_GrafNode *node);
void vn_savekeyLight(light *lit, __VN_GrafNode *node);
void VN_savekeyLightMatter(light *lit); // only its shading, without position and visibility

// Key one parameter. link: as for VN_savekeyModel(), for keys on paths. Ignored if this kind of light has no such
// parameter
void VN_savekeySingleCam(VN_Camera *camera, int fcvType, float value, int link);
void VN_savekeyLit(light *lit, int fcvType, float value, int link);
void vn_savekeyTripleLit(light *lit, int firstType, VN_Vector value); // position, interest or colour
