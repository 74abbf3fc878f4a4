#pragma once

#include <vector>

struct __VN_GrafNode;
struct __VN_Model;

// The points and joints on which the commands of envelopes work

std::vector<int> vn_taggedPoints(const __VN_Model *model); // their numbers in the current shape

// Returns the joint, or all joints of a chain, if they belong to an envelope. Empty: none do, and the user was told
std::vector<__VN_Model *> vn_jointsToEdit(const __VN_GrafNode *node);
