#pragma once

#include <array>
#include <vector>

#include "core/system/vector.h"

struct VN_MetaSystem;
struct VN_Metaball;
struct __VN_Model;

// New models with their records, not in the scene yet; null: out of memory
__VN_Model *vn_newMetaSystemModel();
__VN_Model *vn_newMetaballModel();

// The balls below the system's model, parents before children. Leaves out balls below another system in the branch,
// since a ball must belong to only one system.
std::vector<VN_Metaball *> vn_metaBallsOf(const VN_MetaSystem *system);

// The outlines of a ball in the planes z = 0, x = 0 and y = 0 of its own space
using vn_MetaOutlines = std::array<std::array<VN_Vector, 24>, 3>;
vn_MetaOutlines vn_metaOutlines(const VN_Metaball *ball, float radius);

// The radius to draw. A ball that has no surface of its own is drawn with the radius of its field, 1.
float vn_metaShownRadius(const VN_Metaball *ball);
