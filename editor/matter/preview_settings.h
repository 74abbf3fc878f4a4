#pragma once

#include <stdint.h>

// How the editors of looks render their previews

extern int32_t vn_prevRenderer; // = 1 built-in, 2 tracer
void vn_mtrPreviewSetupDialog();
