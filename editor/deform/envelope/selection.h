#pragma once

#include <vector>

struct __VN_GrafNode;
struct __VN_Model;

// On what the commands of envelopes work

std::vector<int> vn_taggedPoints(const __VN_Model *model); // of its current shape, by number

// A joint, or all of a chain, that have an envelope. Empty: there are none, and the user knows
std::vector<__VN_Model *> vn_jointsToEdit(const __VN_GrafNode *node);
