#pragma once

#include <stdint.h>

struct VN_Jitter;
struct VN_PowEntry;

// Offsets that spread rays for blurred reflection, transparency and soft lights. vn_initJitter fills it for each frame
struct VN_Jitter {
    float amount;       // the only field that outlives the frame
    float (**table)[2]; // one block of (x, y) offsets for each entry; in the frame's arena
    int32_t index;      // read position
};

// An entry of a table of powers: entry i of 200 belongs to cosine i / 200
struct VN_PowEntry {
    float value, slope;
};
