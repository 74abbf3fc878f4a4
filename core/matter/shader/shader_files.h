#pragma once

#include <string>
#include <vector>

struct VN_CustomShader;

// Shader libraries are folders: descriptions with the suffixes of their kinds, and beside them what the shaders are built
// from, in src, obj and lib.

int vn_shaderReadFile(VN_CustomShader *shader);    // fills the record; 0 with a message or a trace
void vn_shaderDropDialog(VN_CustomShader *shader); // with all values

// Of a library, or of the one that the environment names. "" none
std::string vn_shaderFolder(const char *library);

std::vector<VN_CustomShader *> vn_activeShaders();
