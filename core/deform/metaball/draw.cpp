// Metaballs as wire: the surface of a system by its cross-sections, a ball by its outlines.

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"
#include "core/deform/metaball_engine.h"
#include "core/graphic/graflist.h"
#include "core/graphic/pick.h"
#include "core/graphic/pick_piece.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"
#include "core/view/soft_pipeline.h"
#include "core/view/view.h"
#include "platform/gl/gl.h"

// ---- The surface

static VN_Vector cornerOf(const VN_MetaSystem *system, int polygon, int corner)
{
    const double *position = system->vertices[system->polygons[polygon].vertices[corner]].position;
    return {float(position[0]), float(position[1]), float(position[2])};
}

// Calls line(from, to) for the edges that lie in a plane square to an axis: they are where the planes of the grid cut the
// surface. All others would only fill it.
template <class Line>
static void eachContourLine(const VN_MetaSystem *system, Line line)
{
    // An edge counts as lying in such a plane if it changes by less than this along at least one
    // axis. A way of (0.2, 0.003, 0.1) is drawn, (0.2, 0.05, 0.1) is not. The limit is absolute,
    // in the system's units.
    constexpr double FLAT = 0.01;
    for (int i = 0; i < system->nbPolygons; ++i)
        for (int corner = 0; corner < 3; ++corner) {
            // The remainder closes the triangle: corner 2 is joined to corner 0.
            const VN_Vector from = cornerOf(system, i, corner), to = cornerOf(system, i, (corner + 1) % 3);
            const VN_Dvector way = toDouble(to) - toDouble(from);
            if (std::min({std::fabs(way.x), std::fabs(way.y), std::fabs(way.z)}) < FLAT)
                line(from, to);
        }
}

void VN_metaballDrawContour(VN_MetaSystem *system)
{
    VN_metaSysGetSurface(system, VN_rgbActive, 0);
    eachContourLine(system, [](const VN_Vector &from, const VN_Vector &to) {
        gl::bgnline();
        gl::v3f(&from.x);
        gl::v3f(&to.x);
        gl::endline();
    });
}

void VN_softMetaSystemDraw(VN_MetaSystem *system)
{
    VN_metaSysGetSurface(system, VN_rgbActive, 0);
    eachContourLine(system, [](const VN_Vector &from, const VN_Vector &to) {
        VN_softmove(from.x, from.y, from.z);
        VN_softdraw(to.x, to.y, to.z);
    });
}

int VN_metaballHitContour(__VN_Grafport *view, VN_MetaSystem *system, const float matrix[4][4], int *polygon)
{
    VN_metaSysGetSurface(system, 0, 0);
    // Each triangle is one piece, so the number of the piece hit is the index of the polygon. All
    // three edges are drawn here, not just the contour lines, so that triangles without a contour
    // line can be picked too. `*polygon` is left alone on a miss.
    const int hit = vn_pickPiece(view, matrix, system->nbPolygons, [&](int piece) {
        gl::bgnclosedline();
        for (const int corner : {2, 1, 0}) {
            const VN_Vector place = cornerOf(system, piece, corner);
            gl::v3f(&place.x);
        }
        gl::endclosedline();
    });
    if (hit < 0)
        return 0;

    *polygon = hit;
    return 1;
}

// ---- Balls

static void drawOutlines(VN_Metaball *ball, float radius, bool dashed)
{
    constexpr int DASHES = 3;
    // The line style outlasts this function, so the caller's style is kept here and set again at
    // the end.
    const int style = gl::getlstyle();
    if (dashed) {
        // Eight set and eight clear bits make dashes and gaps equally long.
        gl::deflinestyle(DASHES, 0x00ff);
        gl::setlinestyle(DASHES);
    }

    gl::pushmatrix();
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
    // A field is strongest at the centre, where the falloff is 1 and the strength is the weight
    // itself. Dashes mark the balls whose weight doesn't exceed 1.
    drawOutlines(ball, vn_metaShownRadius(ball), ball->weight <= 1.0);
}

void VN_metaballDrawInfluence(VN_Metaball *ball)
{
    // The falloff reaches 0 at distance 1, so this radius shows how far the ball acts on others.
    drawOutlines(ball, 1.0f, true);
}

// Prints have no dashes: a ball that makes no surface is left out.
void VN_softMetaballDraw(VN_Metaball *ball)
{
    if (ball->weight <= 1.0)
        return;

    VN_softpushmatrix();
    VN_softmultmatrix(ball->matrix);
    for (const auto &outline : vn_metaOutlines(ball, float(ball->ratio))) {
        // Starting at the last point makes the first line close the outline, so 24 points give 24
        // lines.
        VN_softmove(outline.back().x, outline.back().y, outline.back().z);
        for (const VN_Vector &point : outline)
            VN_softdraw(point.x, point.y, point.z);
    }
    VN_softpopmatrix();
}

// ---- Picking: who clicks on the surface means the ball that made it.

__VN_GrafNode *VN_metaSelectSphere(__VN_Grafport *view, __VN_GrafNode *node)
{
    int polygon;
    if (!VN_graflistHitGrafnone(view, node, &polygon))
        return node;

    const __VN_Model *model = vn_grafnodeModel(node);
    const auto *system = static_cast<const VN_MetaSystem *>(model->definition);
    // The first corner of the triangle stands for the place clicked, so the place is only as exact
    // as the triangles are small.
    VN_Vector hit = cornerOf(system, polygon, 0);
    VN_vectorMultiplyMatrix(&hit, model->gmat, &hit, 1);

    const VN_Metaball *nearest = nullptr;
    float least = FLT_MAX;
    for (const VN_Metaball *ball : vn_metaBallsOf(system)) {
        // The last row of the matrix is the centre in the space of the ball's model. Each centre
        // goes through its own model's `gmat`, so that it can be compared with `hit`, which went
        // through the system's.
        VN_Vector centre = {ball->matrix[3][0], ball->matrix[3][1], ball->matrix[3][2]};
        VN_vectorMultiplyMatrix(&centre, ball->owner->gmat, &centre, 1);
        const float distance = length(centre - hit);
        // Distances are measured to centres, not to surfaces, so a small ball can win over a large
        // one whose surface is closer. At equal distances the earlier ball stays.
        if (distance < least) {
            least = distance;
            nearest = ball;
        }
    }
    __VN_GrafNode *found =
        nearest ? VN_findGlData(vn_currentGrafList(), nearest->owner, VN_GRAF_MODEL) : nullptr;
    // Without a ball, or if its model isn't in the current list, the system's node is the answer.
    return found ? found : node;
}
