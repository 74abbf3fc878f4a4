#pragma once

#include <stdint.h>

#include "core/system/vector.h"

enum VN_AssMthd : int32_t;
enum VN_EnvRole : int32_t;
struct __VN_Model;

// Where the foot of a point lies on a bone: 0 at its start, 1 at its end, beyond them below 0 or above 1. *distance: to
// the nearest point of the bone
float vn_envelopBoneDist(const VN_Vector &point, const VN_Vector &start, const VN_Vector &end,
                         float *distance);

// Colour of a control point; any that is none of VN_select1WM to 7WM: none
void vn_envelopVrtColSet(__VN_Model *model, int point, int colour);
int vn_jointColour(__VN_Model *joint); // of its graph node, VN_select1WM to 7WM

// Both forget the pose. A rigid skin only moves as a whole, so its points don't follow either
void vn_skinFollows(__VN_Model *skin); // from its rest geometry on
void vn_skinEnds(__VN_Model *former);  // it shows its own geometry again

int vn_canBeSkin(const __VN_Model *model, int role); // VN_EnvRole that it would get

// A skeleton's depth: how many levels of models belong to it, or would, as long as it has no skin
int vn_skeletonDepth(__VN_Model *root);

// Binds a skeleton to a skin that hangs on it, or on which it hangs already. What other skeletons the skin has stay bound
void vn_envelopeBind(__VN_Model *envelope, VN_EnvRole role, __VN_Model *skeleton, int levels,
                     VN_AssMthd method);
