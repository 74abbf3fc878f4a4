#pragma once

#include <stdint.h>

// Settings of the previews in the editors of materials and textures

enum VN_PreviewRenderer : int32_t { VN_PREVIEW_BUILT_IN = 1, VN_PREVIEW_RAY_TRACER };
extern int32_t vn_prevRenderer;
// For VN_mentalPreview
enum VN_RayTracerPreview : int { VN_PREVIEW_VISIBLE_MODELS = 1, VN_PREVIEW_SELECTED_MODELS };

void vn_mtrPreviewSetupDialog();
