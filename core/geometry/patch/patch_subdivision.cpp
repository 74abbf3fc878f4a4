/*
 * Samples each pair of a U and a V segment into its own part of two arrays, which lets the pairs
 * be computed in parallel. For each pair, walkGrid runs three times over the same control points:
 * once for the positions and twice for the slopes that normalAt turns into normals.
 * VN_patchComputesSubdivision keeps the result in the patch and reuses it until subdivDone is
 * cleared.
 */
#include <algorithm>
#include <cmath>
#include <stdlib.h>
#include <vector>

#include "core/geometry/patch/patch_grid.h"
#include "core/system/alloc.h"
#include "core/system/matrix.h"
#include "core/system/parallel.h"
#include "core/system/vector_operators.h"

// Makes the points and normals of a patch for rendering. Each pair of segments is sampled by forward differences of the
// surface and of its two derivatives.

namespace
{
struct Differences {
    float value[4][4], slope[4][4];
};
} // namespace

static Differences differencesOf(const vn_PatchDirection &direction, int steps)
{
    Differences d;
    vn_patchDifferences(direction, steps, VN_matrixPrecision, d.value);
    vn_patchDifferences(direction, steps, VN_matrixDerivativePrecision, d.slope);
    return d;
}

static Differences transposed(const Differences &d)
{
    Differences t;
    VN_matrixTranspose(d.value, t.value);
    VN_matrixTranspose(d.slope, t.slope);
    return t;
}

static void walkGrid(vn_SurfaceDifferences surface, int rows, int columns, VN_Vector *out)
{
    for (int row = 0; row < rows; ++row, surface.advance()) {
        // Each row is walked on a copy, so that the surface still stands at the start of the row
        // when it advances to the next one.
        vn_CurveDifferences line = surface.row[3];
        for (int column = 0; column < columns; ++column, line.advance())
            *out++ = toVector(line.value());
    }
}

// Returns the largest coordinate of the control points
static float reachOf(const vn_Lanes block[4][4])
{
    float reach = 0;
    for (int i = 0; i < 16; ++i) {
        const VN_Vector point = toVector(block[i / 4][i % 4]);
        reach = std::max({reach, std::fabs(point.x), std::fabs(point.y), std::fabs(point.z)});
    }
    return reach;
}

// If a derivative vanishes, as along a capped border, or if both are parallel, uses the derivative of a neighbouring
// sample. Derivatives shorter than `least` are only rounding.
static VN_Vector normalAt(const VN_Vector *slopesU, const VN_Vector *slopesV, int row, int column,
                          int columns, float least)
{
    const int index = row * columns + column;
    // The first column and row look ahead and the others look back. This needs at least 2 of each,
    // which vn_patchSubdivide ensures by refusing less than 1 step.
    const int inRow = column == 0 ? index + 1 : index - 1,
              inColumn = row == 0 ? index + columns : index - columns;
    const auto vanishes = [=](const VN_Vector &v) { return length(v) <= least; };

    VN_Vector alongU = slopesU[index], alongV = slopesV[index];
    VN_Dvector normal = cross(toDouble(alongV), toDouble(alongU));
    constexpr double LEAST_SINE = 1e-3;
    // The length of the cross product is the product of both lengths and the sine of their angle,
    // so slopes less than about 0.06 degrees apart count as parallel.
    if (vanishes(alongU) || vanishes(alongV) ||
        length(normal) < LEAST_SINE * length(toDouble(alongU)) * length(toDouble(alongV))) {
        // If a whole row shrinks to one point, alongV vanishes at the neighbour in that row too,
        // so the row beside it must supply the slope.
        if (vanishes(alongV))
            alongV = vanishes(slopesV[inRow]) ? slopesV[inColumn] : slopesV[inRow];
        else
            alongU = vanishes(slopesU[inColumn]) ? slopesU[inRow] : slopesU[inColumn];
        normal = cross(toDouble(alongV), toDouble(alongU));
    }
    // A zero normal stays zero, since dividing by its length would give NaN.
    const double size = length(normal);
    return toFloat(size > 0 ? normal * (1 / size) : normal);
}

bool vn_patchSubdivide(const VN_Patch *patch, int uSteps, int vSteps, VN_Vector **points, VN_Vector **normals)
{
    *points = *normals = nullptr;
    const vn_PatchDirection u = patchDirection(patch, VN_PATCH_ALONG_U),
                            v = patchDirection(patch, VN_PATCH_ALONG_V);
    const int rows = uSteps + 1, columns = vSteps + 1;
    const int64_t samples = int64_t(rows) * columns, pairs = int64_t(u.segments) * v.segments;
    // Dividing the limit avoids an overflow of samples * pairs. The test of pairs must come first,
    // or this could divide by zero.
    if (uSteps < 1 || vSteps < 1 || pairs < 1 || samples > mostPatchSamples / pairs)
        return false;

    *points = static_cast<VN_Vector *>(VN_malloc(samples * pairs * sizeof(VN_Vector)));
    *normals = static_cast<VN_Vector *>(VN_malloc(samples * pairs * sizeof(VN_Vector)));
    if (!*points || !*normals) {
        free(*points);
        free(*normals);
        *points = *normals = nullptr;
        return false;
    }

    const Differences inU = differencesOf(u, uSteps), inV = transposed(differencesOf(v, vSteps));
    // Small grids are grouped: with 10 by 10 steps, a pair has 121 samples and a batch 5000 / 121
    // = 41 pairs.
    VN_parallelFor(pairs, std::max<int64_t>(1, 5000 / samples), [&](int64_t first, int64_t last) {
        // Allocated once per batch, so that threads don't share them and pairs can reuse them.
        std::vector<VN_Vector> slopesU(samples), slopesV(samples);
        for (int64_t pair = first; pair < last; ++pair) {
            // With 3 segments in V, pair 7 is segment 2 of U and segment 1 of V.
            vn_Lanes block[4][4];
            patchBlock(patch, u, int(pair / v.segments), v, int(pair % v.segments), block);
            walkGrid(surfaceDifferences(inU.value, block, inV.value), rows, columns,
                     *points + pair * samples);
            walkGrid(surfaceDifferences(inU.slope, block, inV.value), rows, columns, slopesU.data());
            walkGrid(surfaceDifferences(inU.value, block, inV.slope), rows, columns, slopesV.data());

            constexpr float ROUNDING = 4e-6f;
            // The limit grows with the coordinates, as float rounding does: a reach of 100 gives
            // 0.0004.
            const float least = ROUNDING * reachOf(block);
            VN_Vector *normal = *normals + pair * samples;
            for (int row = 0; row < rows; ++row)
                for (int column = 0; column < columns; ++column)
                    *normal++ = normalAt(slopesU.data(), slopesV.data(), row, column, columns, least);
        }
    });
    return true;
}

void VN_patchComputesSubdivision(VN_Patch *patch)
{
    if (patch->subdivDone)
        return;

    // Freed here because vn_patchSubdivide overwrites both pointers. If it fails, they are null
    // and subdivDone stays 0, so the next call tries again.
    free(patch->subdivPoints);
    free(patch->subdivNormals);
    patch->subdivDone =
        vn_patchSubdivide(patch, patch->uStep, patch->vStep, &patch->subdivPoints, &patch->subdivNormals);
}
