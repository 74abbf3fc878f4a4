#pragma once

#include <vector>

struct VN_MetaSystem;
struct VN_Metaball;
struct __VN_Model;

// With their records, not in the scene yet; null without memory
__VN_Model *vn_newMetaSystemModel();
__VN_Model *vn_newMetaballModel();

// The balls below the system's model, parents before children. Below another system they are that one's: whoever
// frees a ball looks for it in one group.
std::vector<VN_Metaball *> vn_metaBallsOf(const VN_MetaSystem *system);
