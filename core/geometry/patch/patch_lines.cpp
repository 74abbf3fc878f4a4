#include <algorithm>
#include <stdlib.h>
#include <vector>

#include "core/geometry/patch/patch_grid.h"
#include "core/graphic/pick_piece.h"
#include "core/system/alloc.h"
#include "core/system/parallel.h"
#include "core/system/settings.h"
#include "core/system/vector_operators.h"
#include "platform/gl/gl.h"

// The net of lines that shows a patch in the views. V lines cross U and run along V; U lines the other way round.
struct LineFamily {
    vn_PatchDirection across, along;
    const float (*acrossDiff)[4], (*alongDiffT)[4];
    VN_Vector *&samples;
    uint16_t *&flags;
    int32_t &nbLines, &linePoints;

    int64_t countLines() const { return int64_t(across.segments) * across.lines + !across.closed; }
    int64_t countPoints() const { return int64_t(along.segments) * along.steps + 1; }
    bool fits() const { return samples && nbLines == countLines() && linePoints == countPoints(); }
};

static LineFamily lineFamily(VN_Patch *patch, bool alongV)
{
    const vn_PatchDirection u = patchDirection(patch, false), v = patchDirection(patch, true);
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

static void allocateLines(const LineFamily &family)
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

    allocateLines(lineFamily(patch, false));
    allocateLines(lineFamily(patch, true));

    // Made again when it is asked for
    free(patch->subdivPoints);
    free(patch->subdivNormals);
    patch->subdivPoints = patch->subdivNormals = nullptr;
    patch->subdivDone = 0;

    VN_patchComputeSurface(patch, 0);
}

// ---- Sampling

// Lines of a segment pair to compute, last excluded
struct LineRange {
    int first, last;
};

// A segment's start doesn't depend on its last control point, nor its end on the first: lines there stay when only
// these have moved.
static LineRange movedLines(const VN_Patch *patch, int mode, const LineFamily &family, int i, int j, int last)
{
    const int rows = family.across.type == VN_SPLINETYPE_LINEAR ? 2 : 4;
    const int columns = family.along.type == VN_SPLINETYPE_LINEAR ? 2 : 4;

    int lowest = rows, highest = -1;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            const int point = family.across.at(i, row) + family.along.at(j, column);
            if (mode == 1 ? point != patch->curPoint : !(patch->pointFlags && patch->pointFlags[point] & 0x1))
                continue;
            lowest = std::min(lowest, row);
            highest = row;
        }

    if (highest < 0)
        return {0, 0};
    return {lowest == rows - 1, highest == 0 ? std::min(last, family.across.lines) : last};
}

static void sampleSegment(const VN_Patch *patch, int mode, const LineFamily &family, int i, int j)
{
    // The last segment of an open direction ends with a line of its own.
    const vn_PatchDirection &across = family.across, &along = family.along;
    LineRange lines = {0, across.lines + (!across.closed && i == across.segments - 1)};
    if (mode != 0)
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
        if (mode != 0)
            std::fill_n(family.flags + start, along.steps + 1, uint16_t(1));
    }
}

static void sampleLines(const VN_Patch *patch, int mode, const LineFamily &family)
{
    if (!family.fits())
        return;
    if (mode != 0)
        std::fill_n(family.flags, size_t(family.nbLines) * family.linePoints, uint16_t(0));

    // The lines of different segments across are different ones.
    const int64_t piece = std::max<int64_t>(1, 30000 / (int64_t(family.across.lines) * family.linePoints));
    VN_parallelFor(family.across.segments, piece, [&](int64_t first, int64_t last) {
        for (int i = int(first); i < last; ++i)
            for (int j = 0; j < family.along.segments; ++j)
                sampleSegment(patch, mode, family, i, j);
    });
}

void VN_patchComputeSurface(VN_Patch *patch, int mode)
{
    if (patch->surfFlags & 0x1)
        return;
    patch->subdivDone = 0;

    const int16_t capped[] = {patch->capVStart, patch->capVEnd, patch->capUStart, patch->capUEnd};
    for (int side = 0; side < 4; ++side) {
        if (!capped[side])
            continue;
        if (!(side < 2 ? patch->vClosed : patch->uClosed))
            VN_patchForceCapping(patch, side, 0);
        mode = 0; // a cap moves more than the point that was moved
    }

    patch->partialUpdate = mode != 0;
    sampleLines(patch, mode, lineFamily(patch, true));
    sampleLines(patch, mode, lineFamily(patch, false));
}

// ---- Display

static void drawLine(const VN_Vector *points, int count)
{
    gl::bgnline();
    for (int i = 0; i < count; ++i)
        gl::v3f(&points[i].x);
    gl::endline();
}

// Calls draw(line, samples, flags) for every line, U lines first.
template <class Draw>
static void eachLine(VN_Patch *patch, Draw draw)
{
    int number = 0;
    for (const bool alongV : {false, true}) {
        const LineFamily family = lineFamily(patch, alongV);
        for (int line = 0; line < family.nbLines; ++line) {
            const size_t start = size_t(line) * family.linePoints;
            draw(number++, family.samples + start, family.flags + start, family.linePoints);
        }
    }
}

void VN_patchDraw(VN_Patch *patch)
{
    eachLine(patch,
             [](int, const VN_Vector *samples, const uint16_t *, int count) { drawLine(samples, count); });
}

void VN_patchDrawModif(VN_Patch *patch)
{
    eachLine(patch, [](int, const VN_Vector *samples, const uint16_t *flags, int count) {
        for (int i = 0; i < count; ++i) {
            const int first = i;
            while (i < count && flags[i])
                ++i;
            if (i > first)
                drawLine(samples + first, i - first);
        }
    });
}

void VN_patchDrawControlMesh(VN_Patch *patch)
{
    for (const bool alongV : {false, true}) {
        const vn_PatchDirection along = patchDirection(patch, alongV),
                                across = patchDirection(patch, !alongV);
        for (int line = 0; patch->points && line < across.count; ++line) {
            gl::bgnline();
            for (int i = 0; i < along.count + (along.closed != 0); ++i)
                gl::v3f(&patch->points[line * across.stride + i % along.count * along.stride].x);
            gl::endline();
        }
    }
}

void VN_patchDrawNormal(VN_Patch *patch)
{
    const vn_PatchDirection u = patchDirection(patch, false), v = patchDirection(patch, true);
    for (int i = 0; i < u.segments; ++i)
        for (int j = 0; j < v.segments; ++j) {
            VN_Vector ends[2], normal;
            VN_patchValueAndNormal(patch, float(i) + 0.5f, float(j) + 0.5f, &ends[0], &normal);
            ends[1] = VN_rightHand ? ends[0] + normal : ends[0] - normal;
            drawLine(ends, 2);
        }
}

void VN_patchHit(VN_Patch *patch)
{
    eachLine(patch, [](int number, const VN_Vector *samples, const uint16_t *, int count) {
        gl::loadname(short(number));
        drawLine(samples, count);
    });
}

int VN_patchHitAll(__VN_Grafport *view, VN_Patch *patch, const float matrix[4][4], int *hit)
{
    int before = 0, found = 0;
    eachLine(patch, [&](int, const VN_Vector *samples, const uint16_t *, int count) {
        if (found)
            return;
        const int piece =
            vn_pickPiece(view, matrix, count - 1, [&](int piece) { drawLine(samples + piece, 2); });
        if (piece >= 0) {
            *hit = before + piece + 1;
            found = 1;
        }
        before += count;
    });
    return found;
}
