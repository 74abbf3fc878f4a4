#pragma once

#include <stdio.h>

struct __VN_Model;

// Prints the contents of models, for debugging.

void VN_modelDump(FILE *file, __VN_Model *model); // and all below: links, transformations, definitions
void VN_modelDumpTextures(FILE *file, __VN_Model *model, const char *title); // also those of its materials
void nurbsDump(int what); // the NURBS geometry of the selected model
