/*
 * Computes a bounding box in parallel: batches of 16384 vertices grow boxes of their own, so that
 * threads share none, and the boxes are joined at the end.
 */
#include "core/render/bounds.h"

#include <vector>

#include "core/matter/render/rendertri.h"
#include "core/model/model.h"
#include "core/system/parallel.h"

VN_Bound vn_renderBox(const __VN_Model *model)
{
    constexpr int64_t batchSize = 16384;
    std::vector<VN_Bound> boxes(size_t(model->nbRenVrt / batchSize) + 1, vn_emptyBound);
    VN_parallelFor(model->nbRenVrt, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            vn_include(&boxes[size_t(first / batchSize)], model->renVrt[i].position);
    });
    VN_Bound all = vn_emptyBound;
    // A box that got no vertices is still empty, and its corners must not be joined.
    for (const VN_Bound &box : boxes)
        if (box.xMin <= box.xMax)
            for (const int corner : {0, 7}) // opposite ones
                vn_include(&all, vn_cornerOf(box, corner));
    return all;
}
