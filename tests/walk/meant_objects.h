#pragma once

#include <string>
#include <vector>

struct __VN_GrafNode;

// What is selected when a command is tried: objects that it is meant for, as far as the walked scene has them
using Selections = std::vector<std::vector<std::string>>;
Selections meantFor(const std::string &command);

// One object of each kind that the current scene has: what it is, and what ties it to others. First nothing at all
Selections oneOfEachKind();
std::string kindOf(__VN_GrafNode *node);
std::string
nameOfIcon(__VN_GrafNode *node); // "14/no_name-paint": also of materials, textures and animation files
