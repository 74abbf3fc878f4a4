#pragma once

#include "core/render/sampling/sample_rows.h"
#include "core/render/sampling/sample_spans.h"
#include "core/system/object_pool.h"

// Adaptive sampling: pixels whose corners differ much are divided, and so are their parts, until a side consists of
// `maxlevel` cells.
class vn_PixelRefiner
{
  public:
    explicit vn_PixelRefiner(const vn_SpanIndex &spans);

    // Computes rows of pixels from `corners`, which has a row of samples for each edge between pixels. Any thread may
    // call it
    void refine(vn_RowWork &work, const vn_SampleRows &corners, const vn_SampleRows &pixels, int low,
                int high);

  private:
    struct Memory;

    const vn_SpanIndex &spans;
    static VN_ObjectPool<Memory> spares;
};
