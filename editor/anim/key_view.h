#pragma once

struct __VN_GrafNode;
struct light;
struct VN_Camera;
struct VN_Vector;

// Keys of cameras and lights at the current frame, from what they are now. node: whether it is shown gets a key, too.

void VN_savekeyCamera(VN_Camera *camera, __VN_GrafNode *node);
void vn_savekeyLight(light *lit, __VN_GrafNode *node);
void VN_savekeyLightMatter(light *lit); // its shading alone: no place, no visibility

// One parameter. link: as for models, for the types of paths. Refused when lights of this kind don't have it
void VN_savekeySingleCam(VN_Camera *camera, int fcvType, float value, int link);
void VN_savekeyLit(light *lit, int fcvType, float value, int link);
void vn_savekeyTripleLit(light *lit, int firstType, VN_Vector value); // position, interest or colour
