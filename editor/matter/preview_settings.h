#pragma once

#include <stdint.h>

// Settings of the previews in the editors of materials and textures

extern int32_t vn_prevRenderer; // 1: built-in renderer, 2: external ray tracer
void vn_mtrPreviewSetupDialog();
