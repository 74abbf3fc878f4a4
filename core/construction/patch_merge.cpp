#include <algorithm>
#include <cmath>
#include <stdlib.h>

#include "core/construction/patch_merge.h"
#include "core/deform/point_remap.h"
#include "core/geometry/patch/patch_grid.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/matrix.h"
#include "core/system/status.h"

namespace
{
// A patch and the border at which it is joined. Its rows run along this border; row 0 is the border itself.
struct PatchBorder {
    __VN_Model *model;
    VN_Patch *patch; // a copy, in the world
    bool alongV;     // the direction away from the border
    bool atEnd;
    bool isTurned = false; // points count backwards along the border
    int *map = nullptr;    // by point: its number in the merged patch

    // Takes the border closest to the picked line.
    PatchBorder(__VN_Model *model, int direction, int line)
        : model(model), patch(VN_patchCopy(static_cast<VN_Patch *>(model->definition))),
          alongV(direction == 0)
    {
        if (patch)
            atEnd = alongV ? line >= patch->nbULines / 2 : line - patch->nbULines >= patch->nbVLines / 2;
    }
    PatchBorder(const PatchBorder &) = delete;
    ~PatchBorder()
    {
        VN_patchDispose(&patch);
        VN_indexModifFree(&map);
    }

    vn_PatchDirection across() const { return patchDirection(patch, alongV); }
    vn_PatchDirection along() const { return patchDirection(patch, !alongV); }
    int index(int row, int k) const
    {
        const vn_PatchDirection inwards = across(), border = along();
        if (isTurned) // a closed border keeps its first point
            k = border.closed ? (border.count - k) % border.count : border.count - 1 - k;
        return (atEnd ? inwards.count - 1 - row : row) * inwards.stride + k * border.stride;
    }
    vn_PatchPoint point(int row, int k) const { return patchPoint(patch, index(row, k)); }

    int16_t farCap() const
    {
        if (alongV)
            return atEnd ? patch->capVStart : patch->capVEnd;
        return atEnd ? patch->capUStart : patch->capUEnd;
    }
};
} // namespace

static void dropBorder(PatchBorder &side, const char *refusal)
{
    int *map = VN_indexModifAllocate(side.model, VN_IMODIF_IDENTITY);
    if (VN_patchDeleteRow(side.patch, side.index(/*row=*/0, 0),
                          side.alongV ? VN_PATCH_ALONG_U : VN_PATCH_ALONG_V, map))
        return vn_renumberOnlyClusters(side.model, &map);
    VN_indexModifFree(&map);
    VN_statusDisplayMessage(refusal, VN_SEVERITY_WARNING);
}

static void moveIntoWorld(PatchBorder &side)
{
    VN_hvectorMultiplyMatrix(side.patch->points, side.model->latdep->gmat, side.patch->points,
                             side.patch->uNbPoints * side.patch->vNbPoints);
    side.map = VN_indexModifAllocate(side.model, VN_IMODIF_REMOVED);
}

// Returns the sum of the distances between opposite points of the borders. Closed borders: the smallest sum for any
// first point.
static double distanceBetween(const PatchBorder &a, const PatchBorder &b)
{
    const int count = a.along().count, starts = a.along().closed && b.along().closed ? count : 1;
    double least = HUGE_VAL;
    for (int start = 0; start < starts; ++start) {
        double sum = 0;
        for (int k = 0; k < count; ++k) {
            const VN_Hvector from = a.point(/*row=*/0, k).position,
                             to = b.point(/*row=*/0, (k + start) % count).position;
            sum += std::hypot(to.x - from.x, to.y - from.y, to.z - from.z);
        }
        least = std::min(least, sum);
    }
    return least;
}

// Reverses the second border if the two run in opposite directions; the surface between them would cross itself.
static void turnToFit(const PatchBorder &a, PatchBorder &b)
{
    // If both directions are about equally good, nothing is reversed.
    constexpr double clearlyShorter = 0.9999;
    const double before = distanceBetween(a, b);
    b.isTurned = true;
    b.isTurned = distanceBetween(a, b) < clearlyShorter * before;
}

// Joins the rows of the first patch up to its border, `bridge` new rows, and the rows of the second patch from
// `overlap` on.
static VN_Patch *join(const PatchBorder &a, const PatchBorder &b, int bridge, int overlap, float weight)
{
    VN_Patch *merged = VN_patchCopy(a.patch);
    if (!merged)
        return nullptr;

    const int fromA = a.across().count, fromB = b.across().count - overlap, nbAlong = a.along().count;
    const int rows = fromA + bridge + fromB;
    const auto pointAt = [&](int row, int k) {
        if (row >= fromA + bridge)
            return b.point(row - fromA - bridge + overlap, k);
        if (row >= fromA) // thirds with four digits, as in patches merged by older versions
            return vn_patchPointBetween(a.point(/*row=*/0, k), b.point(/*row=*/0, k),
                                        row == fromA ? 0.3333f : 0.6666f);

        vn_PatchPoint point = a.point(fromA - 1 - row, k);
        if (row >= fromA - overlap && weight > 1e-4f) {
            const VN_Hvector blended =
                vn_patchPointBetween(point, b.point(row - fromA + overlap, k), weight).position;
            point.position = {blended.x, blended.y, blended.z, point.position.w};
        }
        return point;
    };
    if (!vn_patchRegrid(merged, a.alongV ? nbAlong : rows, a.alongV ? rows : nbAlong,
                        [&](int u, int v) { return a.alongV ? pointAt(v, u) : pointAt(u, v); })) {
        VN_patchDispose(&merged);
        return nullptr;
    }
    (a.alongV ? merged->capVStart : merged->capUStart) = a.farCap();
    (a.alongV ? merged->capVEnd : merged->capUEnd) = b.farCap();

    const auto noteNumber = [&](const PatchBorder &side, int row, int k, int mergedRow) {
        if (side.map)
            side.map[side.index(row, k)] = a.alongV ? k * rows + mergedRow : mergedRow * nbAlong + k;
    };
    for (int k = 0; k < nbAlong; ++k) {
        for (int row = 0; row < fromA; ++row)
            noteNumber(a, row, k, fromA - 1 - row);
        for (int row = overlap; row < fromB + overlap; ++row)
            noteNumber(b, row, k, fromA + bridge + row - overlap);
    }
    VN_patchUpdateSurface(merged);
    return merged;
}

VN_Patch *VN_mergeTwoPatchs(__VN_Model **models, int direction1, int line1, int direction2, int line2,
                            int dropBorders, int overlap, float weight)
{
    PatchBorder a(models[0], direction1, line1), b(models[1], direction2, line2);
    if (!a.patch || !b.patch || !a.patch->points || !b.patch->points || a.across().closed ||
        b.across().closed || a.across().type != b.across().type || a.along().count != b.along().count)
        return nullptr;

    if (dropBorders) {
        dropBorder(a, "Cannot do it with the first patch");
        dropBorder(b, "Cannot do it with the second patch");
    }
    moveIntoWorld(a);
    moveIntoWorld(b);
    turnToFit(a, b);

    const VN_SplineType type = a.across().type;
    const bool hasOuterRows = type == VN_SPLINETYPE_BSPLINE || type == VN_SPLINETYPE_CARDINAL;
    const int most = std::min(a.across().count, b.across().count);
    VN_Patch *merged = join(a, b, type == VN_SPLINETYPE_BEZIER ? 2 : 0,
                            hasOuterRows ? std::clamp(overlap, 0, most) : 0, std::clamp(weight, 0.0f, 1.0f));
    if (merged) {
        vn_renumberOnlyClusters(a.model, &a.map);
        vn_renumberOnlyClusters(b.model, &b.map);
    }
    return merged;
}
