#pragma once

#include <stdint.h>

#include <vector>

#include "core/system/vector.h"

enum VN_AssMthd : int32_t;
enum VN_EnvRole : int32_t;
struct __VN_Model;

// Projects a point onto a bone. Returns 0 at the start of the bone, 1 at its end, and values below 0 or above 1 beyond.
// *distance: to the nearest point of the bone
float vn_envelopBoneDist(const VN_Vector &point, const VN_Vector &start, const VN_Vector &end,
                         float *distance);

// Sets the colour of a control point; any value but VN_select1WM to 7WM means no colour
void vn_envelopVrtColSet(__VN_Model *model, int point, int colour);
int vn_jointColour(__VN_Model *joint); // colour of its graph node, VN_select1WM to 7WM

// Call these when a model becomes a deformed skin, or no longer is one. Both drop the present pose. The first one makes
// a copy of the rest geometry, to deform it; rigid skins aren't deformed
void vn_skinBegins(__VN_Model *skin);
void vn_skinEnds(__VN_Model *former); // shows its own geometry again

bool vn_canBeSkin(const __VN_Model *model, int role); // role: the VN_EnvRole that it would get

// The number of levels in a skeleton. Without a skin: the levels that would belong to it
int vn_skeletonDepth(__VN_Model *root);

// Binds a skeleton to a skin; one of them must be a child of the other already. Other skeletons of the skin stay bound
void vn_envelopeBind(__VN_Model *envelope, VN_EnvRole role, __VN_Model *skeleton, int levels,
                     VN_AssMthd method);

// Returns the models that become skins because `part` became a child of a skin. They must then be added
std::vector<__VN_Model *> vn_newSkins(__VN_Model *envelope, __VN_Model *part);
void vn_envelopeAddSkins(__VN_Model *envelope, const std::vector<__VN_Model *> &added, VN_AssMthd method);
