#pragma once

#include <stdint.h>

struct VN_Jitter;
struct VN_PowEntry;

// blurred reflection, transparency, soft lights. Filled per frame by vn_initJitter
struct VN_Jitter {
    float amount;       // the only lasting field
    float (**table)[2]; // entries, each a block of (x, y) offsets; in the frame's arena
    int32_t index;      // read position
};

// A table has 200 of them, entry i for cosine i / 200
struct VN_PowEntry {
    float value, slope;
};
