/*
 * Reverses one direction of a patch or exchanges U and V without changing the positions of its
 * control points. Each operation gives movePoints a rule for the new numbers, adapts the settings
 * that depend on the direction, and then has the surface recomputed.
 */
#include <utility>
#include <vector>

#include "core/geometry/patch/patch_grid.h"

// Moves control points with their flags. target(u, v) returns the new place of the point at (u, v).
template <class Target>
static void movePoints(VN_Patch *patch, int *map, Target target)
{
    if (!patch->points)
        return;

    const int count = patch->uNbPoints * patch->vNbPoints;
    // Copied first, since a target may be the place of a point that hasn't been moved yet.
    const std::vector<VN_Hvector> points(patch->points, patch->points + count);
    std::vector<uint16_t> flags;
    if (patch->pointFlags)
        flags.assign(patch->pointFlags, patch->pointFlags + count);

    for (int from = 0; from < count; ++from) {
        const int to = target(from / patch->vNbPoints, from % patch->vNbPoints);
        patch->points[to] = points[from];
        if (patch->pointFlags)
            patch->pointFlags[to] = flags[from];
        // Points that stay put write nothing, so a caller that needs every entry must fill the map
        // with its own indices beforehand.
        if (map && to != from)
            map[from] = to;
    }
}

// Returns the new number of a point. In a closed bezier direction the first point stays first, so that segments still
// end at every third point.
static int reversed(int index, const vn_PatchDirection &direction)
{
    // With 6 points, 0 stays 0, 1 becomes 5 and 3 stays 3. Without the modulo, point 0 would get
    // number 6, past the end.
    if (direction.closed && direction.type == VN_SPLINETYPE_BEZIER)
        return (direction.count - index) % direction.count;
    return direction.count - 1 - index;
}

static void reverseU(VN_Patch *patch, int *map)
{
    const vn_PatchDirection u = patchDirection(patch, VN_PATCH_ALONG_U);
    std::swap(patch->capUStart, patch->capUEnd);
    movePoints(patch, map, [&](int row, int column) { return reversed(row, u) * u.stride + column; });
    // VN_patchComputesSubdivision returns at once while this is set and would keep the old
    // samples.
    patch->subdivDone = 0;
    VN_patchComputeSurface(patch);
}

void vn_patchInverse(VN_Patch *patch, int *map)
{
    const vn_PatchDirection v = patchDirection(patch, VN_PATCH_ALONG_V);
    std::swap(patch->capVStart, patch->capVEnd);
    movePoints(patch, map, [&](int row, int column) { return row * v.count + reversed(column, v); });
    patch->subdivDone = 0;
    VN_patchComputeSurface(patch);
}

static void exchangeUV(VN_Patch *patch, int *map)
{
    // Must come before the swaps, as both movePoints and the target read the old counts. In a grid
    // of 2 by 3, point (0, 2) goes from number 2 to 2 * 2 + 0 = 4.
    movePoints(patch, map, [&](int row, int column) { return column * patch->uNbPoints + row; });

    std::swap(patch->uType, patch->vType);
    std::swap(patch->uNbPoints, patch->vNbPoints);
    std::swap(patch->uClosed, patch->vClosed);
    std::swap(patch->uTension, patch->vTension);
    std::swap(patch->uStep, patch->vStep);
    std::swap(patch->uCurve, patch->vCurve);
    std::swap(patch->capUStart, patch->capVStart);
    std::swap(patch->capUEnd, patch->capVEnd);
    VN_patchUpdateMatrix(patch);
    VN_patchUpdateSurface(patch);
}

void VN_patchPerformControls(VN_Patch *patch, int operation, int *map)
{
    if (operation == VN_PATCH_REVERSE_U)
        reverseU(patch, map);
    else if (operation == VN_PATCH_REVERSE_V)
        vn_patchInverse(patch, map);
    else
        exchangeUV(patch, map);
}
