#pragma once

#include <string>
#include <vector>

struct __VN_GrafNode;

// Returns the selections with which a command is tested: the objects that it is made for, if the walked scene contains
// them.
using Selections = std::vector<std::vector<std::string>>;
Selections meantFor(const std::string &command);
bool isMeantForOtherScene(const std::string &command); // there are such objects, but none in this scene

// Returns one object for each combination of type and relations in the current scene, after an empty selection.
Selections oneOfEachKind();
std::string kindOf(__VN_GrafNode *node);
std::string nameOfIcon(__VN_GrafNode *node); // "14/no_name-paint"; also for materials, textures, animation
