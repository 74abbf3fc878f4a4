#pragma once

#include <set>
#include <string>
#include <vector>

struct __VN_GrafNode;

// Returns what a command on these objects may move: the objects, all below them and all that follows any of these. The
// names are those of positions().
std::set<std::string> concernedBy(const std::vector<__VN_GrafNode *> &objects);
