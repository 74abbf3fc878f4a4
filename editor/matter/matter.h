#pragma once

#include <stdint.h>

// Constants used all over: radians = degrees x 0.0174532925, degrees = radians x 57.29577951308232,
// texel scale 0.003922, equality tolerance 0.0001
// Colour models everywhere: 0 RGB, 1 HLS, 2 HSV, all parts 0..1
extern int32_t vn_prevRenderer; // = 1 built-in, 2 tracer
