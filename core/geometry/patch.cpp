/*
 * Makes, copies, frees and moves patches, and derives the matrices by which their control points
 * become samples. Moving points puts the render grid out of date, which subdivDone = 0 records,
 * while the line samples are copied, transformed or computed again, depending on the operation.
 * Step and line counts are corrected before the matrices are built from them, so that both agree
 * when the surface is sampled.
 */
#include "core/geometry/patch.h"

#include <algorithm>
#include <initializer_list>
#include <stdlib.h>

#include "core/geometry/jitter.h"
#include "core/geometry/patch/patch_grid.h"
#include "core/geometry/point_flag.h"
#include "core/system/alloc.h"
#include "core/system/matrix.h"

VN_Patch *VN_patchAllocate()
{
    VN_Patch *patch = static_cast<VN_Patch *>(VN_calloc(1, sizeof(VN_Patch)));
    if (!patch)
        return nullptr;

    patch->uStep = patch->vStep = 3;
    patch->uCurve = patch->vCurve = 1;

    for (auto *matrix : {patch->vLinesUDiff, patch->uLinesVDiff, patch->vLinesVDiffT, patch->uLinesUDiffT})
        VN_matrixCopy(VN_identite, matrix);

    patch->approxMethod = VN_APPROX_PARAMETRIC;
    patch->approxLength = 5.0f;
    patch->approxDistance = 0.1f;
    patch->approxAngle = 45.0f;
    patch->approxMin = 1;
    patch->approxMax = 10;
    return patch;
}

// A null source or a count of 0 is a success, since malloc may return null for 0 bytes. Only a
// failed allocation of real data gives false.
template <class T>
static bool copyRow(T *&to, const T *from, size_t count)
{
    to = from ? static_cast<T *>(VN_malloc(count * sizeof(T))) : nullptr;
    if (to)
        std::copy_n(from, count, to);
    return to || !from || count == 0;
}

VN_Patch *VN_patchCopy(VN_Patch *patch)
{
    VN_Patch *copy = patch ? VN_patchAllocate() : nullptr;
    if (!copy)
        return nullptr;

    *copy = *patch;
    // After the assignment these still point to the source's memory. VN_patchUpdateSurface frees
    // the old samples before it makes new ones, so without this the source would lose its own.
    copy->name = nullptr;
    copy->uLines = copy->vLines = copy->subdivPoints = copy->subdivNormals = nullptr;
    copy->uLineFlags = copy->vLineFlags = nullptr;
    copy->subdivDone = 0;

    const size_t count = size_t(patch->uNbPoints) * patch->vNbPoints;
    // Both rows are copied before either result is tested, so that no pointer to the source's
    // arrays is left when VN_patchDispose frees the copy.
    const bool hasPoints = copyRow(copy->points, patch->points, count);
    const bool hasFlags = copyRow(copy->pointFlags, patch->pointFlags, count);
    if (!hasPoints || !hasFlags) {
        VN_patchDispose(&copy);
        return nullptr;
    }

    VN_patchUpdateSurface(copy);
    return copy;
}

void VN_patchDispose(VN_Patch **slot)
{
    if (!slot || !*slot)
        return;

    VN_Patch *patch = *slot;
    free(patch->name);
    free(patch->points);
    free(patch->pointFlags);
    free(patch->uLines);
    free(patch->uLineFlags);
    free(patch->vLines);
    free(patch->vLineFlags);
    free(patch->subdivPoints);
    free(patch->subdivNormals);
    free(patch);
    *slot = nullptr;
}

// ---- Matrices

void vn_patchDifferences(const vn_PatchDirection &direction, int steps, void (*precision)(float[4][4], int),
                         float matrix[4][4])
{
    float basis[4][4] = {}, perStep[4][4];
    VN_splineBasisMatrix(direction.type, direction.tension, basis);
    precision(perStep, steps);
    VN_matrixMultiply(perStep, basis, matrix);
}

void VN_patchUpdateMatrix(VN_Patch *patch)
{
    for (int32_t *count : {&patch->uStep, &patch->vStep, &patch->uCurve, &patch->vCurve})
        *count = std::max(*count, 1);
    // A linear segment is straight, so one step from end to end is enough.
    if (patch->uType == VN_SPLINETYPE_LINEAR)
        patch->uStep = 1;
    if (patch->vType == VN_SPLINETYPE_LINEAR)
        patch->vStep = 1;

    // The directions copy the counts, so they are read only after the counts have been corrected.
    const vn_PatchDirection u = patchDirection(patch, VN_PATCH_ALONG_U),
                            v = patchDirection(patch, VN_PATCH_ALONG_V);
    float differences[4][4], vBasis[4][4];

    VN_splineBasisMatrix(u.type, u.tension, patch->uBasis);
    // In direction U, `lines` is vCurve and `steps` is uStep. With vCurve = 1 and uStep = 3, the
    // first matrix advances a whole segment from one V line to the next, the second a third of a
    // segment along a U line.
    vn_patchDifferences(u, u.lines, VN_matrixPrecision, patch->vLinesUDiff);
    vn_patchDifferences(u, u.steps, VN_matrixPrecision, differences);
    VN_matrixTranspose(differences, patch->uLinesUDiffT);

    VN_splineBasisMatrix(v.type, v.tension, vBasis);
    VN_matrixTranspose(vBasis, patch->vBasisT);
    vn_patchDifferences(v, v.lines, VN_matrixPrecision, patch->uLinesVDiff);
    vn_patchDifferences(v, v.steps, VN_matrixPrecision, differences);
    VN_matrixTranspose(differences, patch->vLinesVDiffT);
}

// ---- Control points

void VN_patchTransferPoints(VN_Patch *from, VN_Patch *to)
{
    const auto copy = [](const auto *source, auto *target, size_t count) {
        if (source && target)
            std::copy_n(source, count, target);
    };
    // The sizes come from `from` alone, so smaller arrays in `to` would be overrun. Point flags
    // stay as they are in `to`.
    copy(from->points, to->points, size_t(from->uNbPoints) * from->vNbPoints);
    copy(from->uLines, to->uLines, size_t(from->uLinePoints) * from->nbULines);
    copy(from->vLines, to->vLines, size_t(from->vLinePoints) * from->nbVLines);
    to->subdivDone = 0;
}

void VN_patchTransform(VN_Patch *patch, const float matrix[4][4])
{
    const size_t count = patch->points ? size_t(patch->uNbPoints) * patch->vNbPoints : 0;
    for (size_t i = 0; i < count; ++i) {
        VN_Hvector &point = patch->points[i];
        VN_Vector moved = {point.x, point.y, point.z};
        VN_vectorMultiplyMatrix(&moved, matrix, &moved, 1);
        point = {moved.x, moved.y, moved.z, point.w};
    }

    // An affine matrix moves the samples exactly as it moves the surface, so the lines needn't be
    // computed again.
    if (patch->uLines)
        VN_vectorMultiplyMatrix(patch->uLines, matrix, patch->uLines, patch->uLinePoints * patch->nbULines);
    if (patch->vLines)
        VN_vectorMultiplyMatrix(patch->vLines, matrix, patch->vLines, patch->vLinePoints * patch->nbVLines);
    patch->subdivDone = 0;
}

void VN_patchRandomize(VN_Patch *patch, const VN_Vector *amplitude, int passes, int taggedOnly)
{
    // Without points the index starts at -1 and nothing moves. Without flags no point counts as
    // tagged.
    for (int i = patch->points ? patch->uNbPoints * patch->vNbPoints - 1 : -1; i >= 0; --i)
        if (!taggedOnly || (patch->pointFlags && patch->pointFlags[i] & VN_POINT_TAGGED))
            vn_jitter(patch->points[i], *amplitude, passes);
    VN_patchComputeSurface(patch, taggedOnly ? VN_PATCH_TAGGED_POINTS : VN_PATCH_ALL);
}
