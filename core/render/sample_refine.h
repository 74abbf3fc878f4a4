#pragma once

#include "core/render/eye_triangle.h"
#include "core/render/sample_rows.h"

// Adaptive sampling: pixels whose corners differ much are divided, and their parts again, until `maxlevel` cells make up
// a side. Makes rows of pixels from `corners`, a row of samples for each pixel edge
void vn_refinePixels(const vn_SliceIndex &slices, const vn_SampleRows &corners, const vn_SampleRows &pixels,
                     int low, int high);
