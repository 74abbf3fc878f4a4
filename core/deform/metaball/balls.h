#pragma once

#include <vector>

struct VN_MetaSystem;
struct VN_Metaball;

// The balls below the system's model, parents before children. Below another system they are that one's: whoever
// frees a ball looks for it in one group.
std::vector<VN_Metaball *> vn_metaBallsOf(const VN_MetaSystem *system);
