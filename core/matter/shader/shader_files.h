#pragma once

#include <string>
#include <vector>

struct VN_CustomShader;

// A shader library is a folder. It holds descriptions, with a suffix for each kind, and in src, obj and lib the files
// that the shaders are built from.

int vn_shaderReadFile(VN_CustomShader *shader);    // reads the description; 0 with a message or a trace
void vn_shaderDropDialog(VN_CustomShader *shader); // frees the dialog with all values

// The folder of a library; without a name, the one from the environment. "" = none
std::string vn_shaderFolder(const char *library);

std::vector<VN_CustomShader *> vn_activeShaders();
