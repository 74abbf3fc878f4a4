#pragma once

#include <stdio.h>

struct __VN_Model;

// What a model holds, as text, for debugging.

void VN_modelDump(FILE *file,
                  __VN_Model *model); // and every model below it: links, transformations, definitions
void VN_modelDumpTextures(FILE *file, __VN_Model *model, const char *title); // with its materials and theirs
void nurbsDump(int what); // the NURBS geometry of the selected model
