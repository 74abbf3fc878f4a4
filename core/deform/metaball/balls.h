#pragma once

#include <array>
#include <vector>

#include "core/system/vector.h"

struct VN_MetaSystem;
struct VN_Metaball;
struct __VN_Model;

// With their records, not in the scene yet; null without memory
__VN_Model *vn_newMetaSystemModel();
__VN_Model *vn_newMetaballModel();

// The balls below the system's model, parents before children. Below another system they are that one's: whoever
// frees a ball looks for it in one group.
std::vector<VN_Metaball *> vn_metaBallsOf(const VN_MetaSystem *system);

// Where the planes of its axes, z = 0, x = 0 and y = 0, cut a ball, in the ball's own space
using vn_MetaOutlines = std::array<std::array<VN_Vector, 24>, 3>;
vn_MetaOutlines vn_metaOutlines(const VN_Metaball *ball, float radius);

// Without a surface of its own a ball shows how far its field goes: radius 1.
float vn_metaShownRadius(const VN_Metaball *ball);
