/*
 * Evaluates a bicubic patch at one parameter pair or samples it on a regular grid. For a point,
 * each parameter is split into a segment number and a fraction, the segment's 4 x 4 control block
 * is fetched, and basis weights along U and V reduce it to a vector; tangents swap in derivative
 * weights on one side. The grid instead steps through each segment by forward differences, in
 * parallel over the segments along U.
 */
#include <algorithm>
#include <cmath>

#include "core/geometry/patch/patch_grid.h"
#include "core/system/alloc.h"
#include "core/system/parallel.h"
#include "core/system/vector_operators.h"

// ---- One point

namespace
{
struct SegmentPoint {
    int segment;
    float t;
    float beyond; // distance beyond an open border
};
} // namespace

// A parameter at a border belongs to the segment before it.
static SegmentPoint segmentAt(float u, float beyond)
{
    // For example, 2.3 gives segment 2 with t = 0.3, while 2 gives segment 1 with t = 1, so the
    // end of the last segment needs no segment after it. A negative u stays in segment 0 with a
    // negative t.
    const int segment = u > 1 ? int(std::ceil(u)) - 1 : 0;
    return {segment, u - float(segment), beyond};
}

static SegmentPoint pointIn(const vn_PatchDirection &direction, float u)
{
    if (direction.closed)
        return segmentAt(wrapParameter(u, float(direction.segments)), /*beyond=*/0);

    // Open directions clamp and keep the signed remainder: with 4 segments, 5.5 becomes segment 3,
    // t = 1, beyond = 1.5, and -0.5 becomes segment 0, t = 0, beyond = -0.5.
    const float inside = u > 0 ? std::min(u, float(direction.segments)) : 0;
    return segmentAt(inside, u - inside);
}

// Computes the weights of a segment's four control points: powers x basis
static void setWeights(const VN_Hvector &powers, const float basis[4][4], float weights[4])
{
    for (int k = 0; k < 4; ++k)
        weights[k] =
            powers.x * basis[0][k] + powers.y * basis[1][k] + powers.z * basis[2][k] + powers.w * basis[3][k];
}

// Gives the same weights as setWeights() from a basis stored transposed, hence the swapped
// indices.
static void setWeightsT(const VN_Hvector &powers, const float basisT[4][4], float weights[4])
{
    for (int k = 0; k < 4; ++k)
        weights[k] = powers.x * basisT[k][0] + powers.y * basisT[k][1] + powers.z * basisT[k][2] +
                     powers.w * basisT[k][3];
}

static VN_Hvector powersOf(float t)
{
    return {t * t * t, t * t, t, 1};
}

static VN_Hvector slopesOf(float t)
{
    return {3 * (t * t), 2 * t, 1, 0};
}

static VN_Vector weighted(const float u[4], const vn_Lanes block[4][4], const float v[4])
{
    vn_Lanes rows[4];
    // V is summed first, leaving one point per row of the block, then U combines those four.
    for (int i = 0; i < 4; ++i)
        rows[i] = weightedSum(v, block[i]);
    return toVector(weightedSum(u, rows));
}

int VN_patchValueAndTangent(VN_Patch *patch, float u, float v, VN_Vector *point, VN_Vector *tangentU,
                            VN_Vector *tangentV)
{
    const vn_PatchDirection inU = patchDirection(patch, VN_PATCH_ALONG_U),
                            inV = patchDirection(patch, VN_PATCH_ALONG_V);
    // The outputs are left untouched when this returns 0.
    if (inU.segments < 1 || inV.segments < 1)
        return 0;

    const SegmentPoint atU = pointIn(inU, u), atV = pointIn(inV, v);
    vn_Lanes block[4][4];
    patchBlock(patch, inU, atU.segment, inV, atV.segment, block);

    float weightsU[4], slopesU[4], weightsV[4], slopesV[4];
    setWeights(powersOf(atU.t), patch->uBasis, weightsU);
    setWeights(slopesOf(atU.t), patch->uBasis, slopesU);
    setWeightsT(powersOf(atV.t), patch->vBasisT, weightsV);
    setWeightsT(slopesOf(atV.t), patch->vBasisT, slopesV);

    *point = weighted(weightsU, block, weightsV);
    *tangentU = weighted(slopesU, block, weightsV);
    *tangentV = weighted(weightsU, block, slopesV);
    // Beyond an open border the surface continues in a straight line along the border's tangent,
    // which is taken per segment. Past a corner both terms are added.
    if (atU.beyond != 0)
        *point += atU.beyond * *tangentU;
    if (atV.beyond != 0)
        *point += atV.beyond * *tangentV;
    return 1;
}

int VN_patchValueAndNormal(VN_Patch *patch, float u, float v, VN_Vector *point, VN_Vector *normal)
{
    VN_Vector tangentU, tangentV;
    if (!VN_patchValueAndTangent(patch, u, v, point, &tangentU, &tangentV))
        return 0;

    *normal = cross(tangentV, tangentU);
    VN_vectorNormalize(normal);
    return 1;
}

// Unlike VN_patchValueAndTangent(), this neither clamps nor extends linearly: a negative parameter
// continues the cubic of segment 0. The limit of 1e9 keeps the conversion to int in range. With no
// segments the point stays zero.
void VN_patchValue(VN_Patch *patch, float u, float v, VN_Vector *point)
{
    *point = {};
    const vn_PatchDirection inU = patchDirection(patch, VN_PATCH_ALONG_U),
                            inV = patchDirection(patch, VN_PATCH_ALONG_V);
    if (inU.segments < 1 || inV.segments < 1)
        return;

    // Control points wrap, so there are enough of them for any segment number.
    const SegmentPoint atU = segmentAt(std::min(u, 1e9f), /*beyond=*/0),
                       atV = segmentAt(std::min(v, 1e9f), /*beyond=*/0);
    vn_Lanes block[4][4];
    patchBlock(patch, inU, atU.segment, inV, atV.segment, block);

    float weightsU[4], weightsV[4];
    setWeights(powersOf(atU.t), patch->uBasis, weightsU);
    setWeightsT(powersOf(atV.t), patch->vBasisT, weightsV);
    *point = weighted(weightsU, block, weightsV);
}

// ---- Samples of the whole surface

VN_Vector *vn_patchSamples(const VN_Patch *patch, int uSteps, int vSteps, int *nU, int *nV)
{
    const vn_PatchDirection u = patchDirection(patch, VN_PATCH_ALONG_U),
                            v = patchDirection(patch, VN_PATCH_ALONG_V);
    // An open direction has one more sample than steps: 3 segments of 4 steps give 13 rows if
    // open, 12 if closed.
    const int64_t rows = int64_t(u.segments) * uSteps + !u.closed,
                  columns = int64_t(v.segments) * vSteps + !v.closed;
    *nU = *nV = 0;
    if (rows > mostPatchSamples / std::max<int64_t>(columns, 1))
        return nullptr;

    *nU = int(rows);
    *nV = int(columns);
    // The counts are already stored here, so a caller must test the returned pointer rather than
    // the counts.
    if (u.segments < 1 || v.segments < 1 || uSteps < 1 || vSteps < 1)
        return nullptr;

    VN_Vector *samples = static_cast<VN_Vector *>(VN_calloc(rows * columns, sizeof(VN_Vector)));
    if (!samples) {
        *nU = *nV = 0;
        return nullptr;
    }

    float uDifferences[4][4], vDifferences[4][4], vDifferencesT[4][4];
    vn_patchDifferences(u, uSteps, VN_matrixPrecision, uDifferences);
    vn_patchDifferences(v, vSteps, VN_matrixPrecision, vDifferences);
    VN_matrixTranspose(vDifferences, vDifferencesT);

    const auto sampleSegment = [&](int i, int j) {
        vn_Lanes block[4][4];
        patchBlock(patch, u, i, v, j, block);
        vn_SurfaceDifferences surface = surfaceDifferences(uDifferences, block, vDifferencesT);

        // Only the last segment of an open direction has a row at its end; other ends are the starts of segments.
        const int lastRow = uSteps + (!u.closed && i == u.segments - 1);
        const int lastColumn = vSteps + (!v.closed && j == v.segments - 1);
        // With 3 open segments of 4 steps, the segments fill rows 0 to 3, 4 to 7 and 8 to 12. No
        // two segments write the same sample, so they can run in parallel without locks.
        for (int row = 0; row < lastRow; ++row, surface.advance()) {
            VN_Vector *out = samples + (int64_t(i) * uSteps + row) * columns + int64_t(j) * vSteps;
            vn_CurveDifferences line = surface.row[3];
            for (int column = 0; column < lastColumn; ++column, line.advance())
                out[column] = toVector(line.value());
        }
    };
    // The divisor is the number of samples in one strip along U and is at least 1 after the checks
    // above. The maximum keeps the quotient from becoming 0 when a strip has more than 30000
    // samples.
    VN_parallelFor(u.segments, std::max<int64_t>(1, 30000 / (uSteps * columns)),
                   [&](int64_t first, int64_t last) {
                       for (int i = int(first); i < last; ++i)
                           for (int j = 0; j < v.segments; ++j)
                               sampleSegment(i, j);
                   });
    return samples;
}

void VN_patchSurface(VN_Patch *patch, VN_Vector **points, int *nU, int *nV)
{
    *points = vn_patchSamples(patch, patch->uStep, patch->vStep, nU, nV);
}

// Counts two triangles per cell, so 12 x 10 cells give 240. Dividing the limit instead of
// multiplying avoids overflow, and too large a count is returned as INT32_MAX; rows > 0 guards the
// division.
int VN_patchNbTriangles(VN_Patch *patch)
{
    const vn_PatchDirection u = patchDirection(patch, VN_PATCH_ALONG_U),
                            v = patchDirection(patch, VN_PATCH_ALONG_V);
    const int64_t rows = int64_t(u.segments) * u.steps, columns = int64_t(v.segments) * v.steps;
    return rows > 0 && columns > INT32_MAX / 2 / rows ? INT32_MAX : int(2 * rows * columns);
}
