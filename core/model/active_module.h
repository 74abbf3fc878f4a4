#pragma once

#include <stdint.h>

// The second text line and header2, header3 have no reader.

enum VN_ModuleKind : int32_t {
    VN_MODULE_MODEL,
    VN_MODULE_MOTION,
    VN_MODULE_ACTOR,
    VN_MODULE_MATTER,
    VN_MODULE_TOOLS,
    VN_MODULE_COUNT
};
extern int32_t VN_active;          // running module; after a leave the next one
