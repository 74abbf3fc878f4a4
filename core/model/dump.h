#pragma once

#include <stdio.h>

struct __VN_Model;

// Prints the contents of models, for debugging.

void VN_modelDump(FILE *file, __VN_Model *model); // and all below: links, transformations, definitions
void VN_modelDumpTextures(FILE *file, __VN_Model *model, const char *title); // also those of its materials
void nurbsDump(int what); // prints the selected model's NURBS geometry or mesh, or checks the mesh
