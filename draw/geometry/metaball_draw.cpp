// Draws metaballs as wires: the surface of a system as cross-sections, a ball as outlines.

#include <cfloat>

#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"
#include "core/deform/metaball/surface_lines.h"
#include "core/model/view.h"
#include "draw/geometry.h"
#include "draw/pick_piece.h"
#include "platform/gl/gl.h"

void VN_metaballDrawContour(VN_MetaSystem *system)
{
    // Comes first, because the contour lines are then read from the system's surface.
    VN_metaSysGetSurface(system, VN_rgbActive, VN_META_NORMAL_STEP);
    vn_metaEachContourLine(system, [](const VN_Vector &from, const VN_Vector &to) {
        gl::bgnline();
        gl::v3f(&from.x);
        gl::v3f(&to.x);
        gl::endline();
    });
}

int VN_metaballHitContour(__VN_Grafport *view, VN_MetaSystem *system, const float matrix[4][4], int *polygon)
{
    // Has to precede the pick, which takes its number of pieces from the surface's polygons.
    // Normals are left out, as only corner positions are drawn.
    VN_metaSysGetSurface(system, VN_META_WITHOUT_NORMALS, VN_META_NORMAL_STEP);
    const int hit = vn_pickPiece(view, matrix, system->nbPolygons, [&](int piece) {
        gl::bgnclosedline();
        for (const int corner : {2, 1, 0}) {
            const VN_Vector position = vn_metaCorner(system, piece, corner);
            gl::v3f(&position.x);
        }
        gl::endclosedline();
    });
    // On a miss *polygon keeps its former value.
    if (hit < 0)
        return 0;

    *polygon = hit;
    return 1;
}

// ---- Balls

static void drawOutlines(VN_Metaball *ball, float radius, bool dashed)
{
    constexpr int DASHES = 3;
    // Read before any change, so that the last line can restore it whether or not the outlines are
    // dashed.
    const int style = gl::getlstyle();
    if (dashed) {
        gl::deflinestyle(DASHES, 0x00ff);
        gl::setlinestyle(DASHES);
    }

    gl::pushmatrix();
    // The outlines are in the ball's own coordinates; the push and pop keep its matrix from later
    // drawing.
    gl::multmatrix(ball->matrix);
    for (const auto &outline : vn_metaOutlines(ball, radius)) {
        gl::bgnclosedline();
        for (const VN_Vector &point : outline)
            gl::v3f(&point.x);
        gl::endclosedline();
    }
    gl::popmatrix();
    gl::setlinestyle(style);
}

void VN_metaballDraw(VN_Metaball *ball)
{
    // A weight of exactly 1 is still dashed; only heavier balls get solid outlines.
    drawOutlines(ball, vn_metaShownRadius(ball), ball->weight <= 1.0);
}

void VN_metaballDrawInfluence(VN_Metaball *ball)
{
    // The radius is 1 in the ball's own coordinates whatever its weight, so the ball's matrix
    // alone sets the size shown.
    drawOutlines(ball, 1.0f, /*dashed=*/true);
}
