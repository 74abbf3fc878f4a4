#pragma once

#include <atomic>
#include <stdint.h>
#include <stdio.h>

#include "core/system/alloc.h"

enum VN_miDefParmType : int32_t;
struct VN_memtrackParms;
struct vn_MiText;

// The text of a scene for the external ray tracer: where it goes, and the function by which all writers add to it.

// state of the writers, one translation at a time
struct vn_MiText {

    // The writer's, set by VN_mrpipeSet
    int32_t outputFd;               // = -1
    std::atomic<int32_t> *stopFlag; // the run's
    char **bufferSlot;              // the run's buffer field; the run frees it
    int32_t count;                  // bytes waiting, at most 16383

    int32_t verbose_flag, debug_flag;
    const char *progname;              // "mental ray"
    const char *vant_prefix;           // "vant"
    const char *model_name;            // model being written, for messages
    FILE *out;                         // standard output; used while outputFd is -1
    int32_t first_frame;               // 1 until the first frame is written
    const char *extension;             // picture suffix during the view block
    VN_memtrackParms vn_MemParams;     // all tracked blocks of a translation
    int32_t optimizeDefeat, localMaps; // VN_MI_OPTIMIZE_DEFEAT, VN_MI_LCL_MAPS are set; read at start-up
};
extern vn_MiText vn_miText;

// 5 a 2D texture map
enum VN_miDefParmType : int32_t {
    VN_MIPARM_MATERIAL,
    VN_MIPARM_LIGHT,
    VN_MIPARM_LENS,
    VN_MIPARM_VOLUME,
    VN_MIPARM_TEXTURE_LIST,
    VN_MIPARM_TEXTURE2D,
    VN_MIPARM_TEXTURE3D,
    VN_MIPARM_DISPLACEMENT_LIST
};

// appends to the scene text; leaves the translation when the run was stopped (a thread's end
void VN_mrpipeFPRINTF(const char *format, ...);
