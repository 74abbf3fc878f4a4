#include <algorithm>
#include <stdlib.h>

#include "core/geometry/patch/patch_grid.h"
#include "core/geometry/patch/patch_net.h"
#include "core/geometry/point_flag.h"
#include "core/system/alloc.h"
#include "core/system/parallel.h"

static void allocateLines(const vn_PatchLines &family)
{
    free(family.samples);
    free(family.flags);
    family.samples = nullptr;
    family.flags = nullptr;
    family.nbLines = family.linePoints = 0;

    const int64_t lines = family.countLines(), points = family.countPoints();
    if (family.across.segments < 1 || family.along.segments < 1 || lines > mostPatchSamples / points)
        return;

    family.samples = static_cast<VN_Vector *>(VN_calloc(lines * points, sizeof(VN_Vector)));
    family.flags = static_cast<uint16_t *>(VN_calloc(lines * points, sizeof(uint16_t)));
    if (family.samples && family.flags) {
        family.nbLines = int32_t(lines);
        family.linePoints = int32_t(points);
    }
}

void VN_patchUpdateSurface(VN_Patch *patch)
{
    if (std::min({patch->uStep, patch->vStep, patch->uCurve, patch->vCurve}) < 1)
        VN_patchUpdateMatrix(patch);

    allocateLines(vn_patchLines(patch, VN_PATCH_ALONG_U));
    allocateLines(vn_patchLines(patch, VN_PATCH_ALONG_V));

    // The subdivision is made again when it is needed
    free(patch->subdivPoints);
    free(patch->subdivNormals);
    patch->subdivPoints = patch->subdivNormals = nullptr;
    patch->subdivDone = 0;

    VN_patchComputeSurface(patch);
}

// ---- Sampling

// The lines of a segment that have to be computed; `last` is excluded
struct LineRange {
    int first, last;
};

// The start of a segment doesn't depend on its last control point, and its end doesn't depend on the first. If only
// these have moved, the lines there stay.
static LineRange movedLines(const VN_Patch *patch, int mode, const vn_PatchLines &family, int i, int j, int last)
{
    const int rows = family.across.type == VN_SPLINETYPE_LINEAR ? 2 : 4;
    const int columns = family.along.type == VN_SPLINETYPE_LINEAR ? 2 : 4;

    int lowest = rows, highest = -1;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            const int point = family.across.at(i, row) + family.along.at(j, column);
            if (mode == VN_PATCH_CURRENT_POINT
                    ? point != patch->curPoint
                    : !(patch->pointFlags && patch->pointFlags[point] & VN_POINT_TAGGED))
                continue;
            lowest = std::min(lowest, row);
            highest = row;
        }

    if (highest < 0)
        return {0, 0};
    return {lowest == rows - 1, highest == 0 ? std::min(last, family.across.lines) : last};
}

static void sampleSegment(const VN_Patch *patch, int mode, const vn_PatchLines &family, int i, int j)
{
    // In an open direction, the last segment also has the line at its end.
    const vn_PatchDirection &across = family.across, &along = family.along;
    LineRange lines = {0, across.lines + (!across.closed && i == across.segments - 1)};
    if (mode != VN_PATCH_ALL)
        lines = movedLines(patch, mode, family, i, j, lines.last);
    if (lines.first >= lines.last)
        return;

    vn_Lanes block[4][4];
    patchBlock(patch, across, i, along, j, block);
    vn_SurfaceDifferences surface = surfaceDifferences(family.acrossDiff, block, family.alongDiffT);

    for (int k = 0; k < lines.last; ++k, surface.advance()) {
        if (k < lines.first)
            continue;

        const size_t start = (size_t(i) * across.lines + k) * family.linePoints + size_t(j) * along.steps;
        vn_CurveDifferences line = surface.row[3];
        for (int step = 0; step <= along.steps; ++step, line.advance())
            family.samples[start + step] = toVector(line.value());
        if (mode != VN_PATCH_ALL)
            std::fill_n(family.flags + start, along.steps + 1, uint16_t(1));
    }
}

static void sampleLines(const VN_Patch *patch, int mode, const vn_PatchLines &family)
{
    if (!family.fits())
        return;
    if (mode != VN_PATCH_ALL)
        std::fill_n(family.flags, size_t(family.nbLines) * family.linePoints, uint16_t(0));

    // Segments across the lines have no line in common, so they can be computed at the same time.
    const int64_t batchSize =
        std::max<int64_t>(1, 30000 / (int64_t(family.across.lines) * family.linePoints));
    VN_parallelFor(family.across.segments, batchSize, [&](int64_t first, int64_t last) {
        for (int i = int(first); i < last; ++i)
            for (int j = 0; j < family.along.segments; ++j)
                sampleSegment(patch, mode, family, i, j);
    });
}

void VN_patchComputeSurface(VN_Patch *patch, int mode)
{
    if (patch->surfFlags & VN_SURFACE_NOT_COMPUTED)
        return;
    patch->subdivDone = 0;

    // In the order of VN_CappedBorder
    const int16_t capped[] = {patch->capVStart, patch->capVEnd, patch->capUStart, patch->capUEnd};
    for (int side = 0; side < 4; ++side) {
        if (!capped[side])
            continue;
        if (!(side < 2 ? patch->vClosed : patch->uClosed))
            VN_patchForceCapping(patch, side, VN_CAP_AT_FIRST_POINT);
        mode = VN_PATCH_ALL; // capping may move more points than curPoint or the tagged ones
    }

    patch->partialUpdate = mode != VN_PATCH_ALL;
    sampleLines(patch, mode, vn_patchLines(patch, VN_PATCH_ALONG_V));
    sampleLines(patch, mode, vn_patchLines(patch, VN_PATCH_ALONG_U));
}
