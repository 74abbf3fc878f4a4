/*
 * Draws a patch's display lines, control mesh and normals, and finds the piece of a line under the
 * pointer. Display, changed parts and both ways of picking walk the same samples through
 * forEachLine, so their line order agrees. The control mesh and the normals instead work from the
 * patch's two directions.
 */
#include <vector>

#include "core/database/settings.h"
#include "core/geometry/patch/patch_grid.h"
#include "core/geometry/patch/patch_net.h"
#include "core/system/vector_operators.h"
#include "draw/geometry.h"
#include "draw/pick_piece.h"
#include "platform/gl/gl.h"
#include "platform/gl/point_arrays.h"

// ---- Display

static void drawLine(const VN_Vector *points, int count)
{
    // An empty run draws nothing, which VN_patchHitAll needs for its null entries.
    if (count > 0)
        gl::drawline({&points->x, size_t(count), sizeof *points});
}

// Calls draw(line, samples, flags) for every line, U lines first.
template <class Draw>
static void forEachLine(VN_Patch *patch, Draw draw)
{
    int number = 0;
    for (const bool alongV : {false, true}) {
        const vn_PatchLines family = vn_patchLines(patch, alongV);
        for (int line = 0; line < family.nbLines; ++line) {
            const size_t start = size_t(line) * family.linePoints;
            draw(number++, family.samples + start, family.flags + start, family.linePoints);
        }
    }
}

void VN_patchDraw(VN_Patch *patch)
{
    forEachLine(patch,
                [](int, const VN_Vector *samples, const uint16_t *, int count) { drawLine(samples, count); });
}

void VN_patchDrawModif(VN_Patch *patch)
{
    forEachLine(patch, [](int, const VN_Vector *samples, const uint16_t *flags, int count) {
        for (int i = 0; i < count; ++i) {
            const int first = i;
            // Gathers a run of flagged samples; the outer loop then steps over the one that ended
            // it. Flags 0 1 1 0 1 give a line through samples 1 and 2, and a run of sample 4
            // alone.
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
            // A closed direction returns to its first point: 4 points are visited as 0, 1, 2, 3,
            // 0.
            for (int i = 0; i < along.count + (along.closed != 0); ++i)
                gl::v3f(&patch->points[line * across.stride + i % along.count * along.stride].x);
            gl::endline();
        }
    }
}

void VN_patchDrawNormal(VN_Patch *patch)
{
    const vn_PatchDirection u = patchDirection(patch, VN_PATCH_ALONG_U),
                            v = patchDirection(patch, VN_PATCH_ALONG_V);
    for (int i = 0; i < u.segments; ++i)
        for (int j = 0; j < v.segments; ++j) {
            VN_Vector ends[2], normal;
            VN_patchValueAndNormal(patch, float(i) + 0.5f, float(j) + 0.5f, &ends[0], &normal);
            // The normal is turned round for a left-handed system.
            ends[1] = VN_rightHand ? ends[0] + normal : ends[0] - normal;
            drawLine(ends, 2);
        }
}

void VN_patchHit(VN_Patch *patch)
{
    forEachLine(patch, [](int number, const VN_Vector *samples, const uint16_t *, int count) {
        gl::loadname(short(number));
        drawLine(samples, count);
    });
}

int VN_patchHitAll(__VN_Grafport *view, VN_Patch *patch, const float matrix[4][4], int *hit)
{
    std::vector<const VN_Vector *> pieces; // their first samples; null after the end of a line
    forEachLine(patch, [&](int, const VN_Vector *samples, const uint16_t *, int count) {
        // A line of n samples adds n entries, the last one null, so that an entry's index equals
        // its sample's number over all lines. Without the null, later lines would be numbered too
        // low.
        for (int i = 1; i <= count; ++i)
            pieces.push_back(i < count ? samples + i - 1 : nullptr);
    });
    const int piece = vn_pickPiece(view, matrix, int(pieces.size()), [&](int piece) {
        drawLine(pieces[size_t(piece)], pieces[size_t(piece)] ? 2 : 0);
    });
    // The hit is the sample where the piece ends. With lines of 4 samples, piece 4 is the first of
    // the second line and gives 5.
    if (piece >= 0)
        *hit = piece + 1;
    return piece >= 0;
}
