#pragma once

#include <set>
#include <string>
#include <vector>

struct __VN_GrafNode;

// Whom a command on these objects may move: them, what hangs below them and what follows any of these. By the names that
// positions() has
std::set<std::string> concernedBy(const std::vector<__VN_GrafNode *> &objects);
