#pragma once

#include "core/render/sample_rows.h"
#include "core/render/sample_spans.h"

// Adaptive sampling: pixels whose corners differ much are divided, and their parts again, until `maxlevel` cells make up
// a side. Makes rows of pixels from `corners`, a row of samples for each pixel edge
void vn_refinePixels(const vn_SpanIndex &spans, const vn_SampleRows &corners, const vn_SampleRows &pixels,
                     int low, int high);
