#pragma once

#include <stdio.h>

struct __VN_Model;

// Prints the contents of models, for debugging.

void VN_modelDump(FILE *file, __VN_Model *model); // and all below: links, transformations, definitions
void VN_modelDumpTextures(FILE *file, __VN_Model *model, const char *title); // also those of its materials

enum vn_DumpKind { VN_DUMP_NURBS, VN_DUMP_MESH, VN_DUMP_MESH_FAULTS };
void nurbsDump(int kind); // for the selected model; vn_DumpKind
