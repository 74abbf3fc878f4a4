#pragma once

#include <stdint.h>

// The modules of the program, one of which runs at a time.

enum VN_ModuleKind : int32_t {
    VN_MODULE_MODEL,
    VN_MODULE_MOTION,
    VN_MODULE_ACTOR,
    VN_MODULE_MATTER,
    VN_MODULE_TOOLS,
    VN_MODULE_COUNT
};
extern int32_t VN_active; // the module that runs; while one is left, the module that comes next
