/*
 * Lets display line code handle both directions of a patch alike. vn_patchLines selects the fields
 * that belong to V lines or U lines. The view holds references, so writing its samples, flags or
 * counts changes the patch, which must outlive it.
 */
#pragma once

#include <stdint.h>

#include "core/geometry/patch/patch_grid.h"

// The display lines of a patch. V lines run along V and cross U; U lines run along U and cross V.
struct vn_PatchLines {
    vn_PatchDirection across, along;
    const float (*acrossDiff)[4], (*alongDiffT)[4];
    VN_Vector *&samples;
    uint16_t *&flags;
    int32_t &nbLines, &linePoints;

    // With 3 segments of 4 lines, an open direction has 3 * 4 + 1 = 13 lines. A closed one has 12,
    // since the last would repeat the first.
    int64_t countLines() const { return int64_t(across.segments) * across.lines + !across.closed; }
    int64_t countPoints() const { return int64_t(along.segments) * along.steps + 1; }
    bool fits() const { return samples && nbLines == countLines() && linePoints == countPoints(); }
};

inline vn_PatchLines vn_patchLines(VN_Patch *patch, bool alongV)
{
    const vn_PatchDirection u = patchDirection(patch, VN_PATCH_ALONG_U),
                            v = patchDirection(patch, VN_PATCH_ALONG_V);
    if (alongV)
        return {u,
                v,
                patch->vLinesUDiff,
                patch->vLinesVDiffT,
                patch->vLines,
                patch->vLineFlags,
                patch->nbVLines,
                patch->vLinePoints};
    return {v,
            u,
            patch->uLinesVDiff,
            patch->uLinesUDiffT,
            patch->uLines,
            patch->uLineFlags,
            patch->nbULines,
            patch->uLinePoints};
}
