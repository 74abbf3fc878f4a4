/*
 * Turns models into pen movements and lines for the drawing pipeline. vn_softrefresh goes through
 * a scene list, lets vn_eachShownPart resolve instances, and has each part drawn under its own
 * matrix as a box, a glyph or the lines of its geometry. The pipeline's current matrix and pen
 * position are shared by all these functions, so matrices are pushed and popped in pairs and each
 * polyline begins with a move. Output, camera and viewport must be set up beforehand.
 */
#include <cfloat>
#include <cmath>

#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"
#include "core/deform/metaball/surface_lines.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/graflist.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/render/hiddenline/shown_parts.h"
#include "core/render/hiddenline/soft_pipeline.h"

// Draws models as wireframe through the pipeline.

// ---- Glyphs, in the model's own coordinates ----

struct Stroke {
    // True lifts the pen to the point; false draws a line to it from the previous one.
    bool moves;
    float x, y, z;
};

template <size_t N>
static void drawStrokes(const Stroke (&strokes)[N])
{
    for (const Stroke &s : strokes)
        (s.moves ? VN_softmove : VN_softdraw)(s.x, s.y, s.z);
}

static void drawBox(const VN_Vector &a, const VN_Vector &b)
{
    // The first ten points draw the four edges at a.y, one connection and the four edges at b.y in
    // one go. Three separate strokes add the other connections, so each of the 12 edges is drawn
    // once.
    const Stroke strokes[] = {
        {true, a.x, a.y, a.z},  {false, b.x, a.y, a.z}, {false, b.x, a.y, b.z}, {false, a.x, a.y, b.z},
        {false, a.x, a.y, a.z}, {false, a.x, b.y, a.z}, {false, b.x, b.y, a.z}, {false, b.x, b.y, b.z},
        {false, a.x, b.y, b.z}, {false, a.x, b.y, a.z}, {true, b.x, a.y, a.z},  {false, b.x, b.y, a.z},
        {true, b.x, a.y, b.z},  {false, b.x, b.y, b.z}, {true, a.x, a.y, b.z},  {false, a.x, b.y, b.z},
    };
    drawStrokes(strokes);
}

static void drawNull()
{
    static const Stroke strokes[] = {{true, -1, 0, 0}, {false, 1, 0, 0}, {true, 0, -1, 0},
                                     {false, 0, 1, 0}, {true, 0, 0, -1}, {false, 0, 0, 1}};
    drawStrokes(strokes);
}

// Draws a bone along x, from this joint to the next one of the chain. It ends just before the glyph of that joint.
static void drawJoint(const __VN_Model *model)
{
    const float s = model->gscl.x;
    // Without a next joint, the bone starts from a length of 0.
    float end = model->son ? model->son->trans.x : 0;
    // Dividing by the scale makes the gap 0.25 after scaling: with s = 2 and the next joint at 4,
    // the bone ends at 3.875. Scales near 0 would make the quotient explode, so they get no gap.
    if (std::fabs(s) > 0.0001f)
        end -= 0.25f / s;
    // The short end points away from the bone's usual direction, and changes sides with a negative
    // scale.
    const float back = s > 0 ? -0.25f : 0.25f;
    const Stroke strokes[] = {
        {true, end, 0, 0},      {false, 0, 0.25f, 0},   {false, back, 0, 0},   {false, 0, -0.25f, 0},
        {false, end, 0, 0},     {false, 0, 0, -0.125f}, {false, back, 0, 0},   {false, 0, 0, 0.125f},
        {false, 0.25f, 0, 0},   {true, 0, 0.25f, 0},    {false, 0, 0, 0.125f}, {false, 0, -0.25f, 0},
        {false, 0, 0, -0.125f}, {false, 0, 0.25f, 0},
    };
    drawStrokes(strokes);
}

// ---- Geometry ----

static void drawMesh(const VN_Mesh *mesh)
{
    // This has to come before the edges are read, and they may still be null afterwards.
    vn_meshNeedLinks(mesh);
    if (!mesh->edges || !mesh->vertices)
        return;
    // vn_softline takes vertex indexes, so the points have to be handed over first. The step is a
    // whole VN_Vertex because the positions are embedded in the vertices.
    vn_softpoints(&mesh->vertices->position, mesh->nbVertices, sizeof(VN_Vertex));
    // Edges are numbered from 1 to nbEdges inclusive and stored in pages, hence the division and
    // the remainder.
    for (int e = 1; e <= mesh->nbEdges; e++) {
        const VN_Edge &edge = mesh->edges[e / VN_EDGES_PER_PAGE][e % VN_EDGES_PER_PAGE];
        vn_softline(edge.vertex1, edge.vertex2);
    }
}

static void drawPolyline(const VN_Vector *points, int count)
{
    for (int i = 0; i < count; i++)
        (i ? VN_softdraw : VN_softmove)(points[i].x, points[i].y, points[i].z);
}

static void drawPatch(const VN_Patch *patch)
{
    // The lines lie one after another in a single array, uLinePoints points each. The wider type
    // keeps the offset from overflowing an int.
    for (int i = 0; patch->uLines && i < patch->nbULines; i++)
        drawPolyline(patch->uLines + static_cast<ptrdiff_t>(i) * patch->uLinePoints, patch->uLinePoints);
    for (int i = 0; patch->vLines && i < patch->nbVLines; i++)
        drawPolyline(patch->vLines + static_cast<ptrdiff_t>(i) * patch->vLinePoints, patch->vLinePoints);
}

static void drawSpline(VN_Spline *spline)
{
    // The result is a separate spline that has to be disposed of below; if the conversion fails,
    // nothing is drawn.
    VN_Spline *line = VN_splineConvertToLinear(spline, VN_LINEAR_BY_STEPS, spline->step);
    if (!line)
        return;
    for (int i = 0; i < line->nbKey; i++) {
        const VN_Vector &p = line->keys[i].position;
        (i ? VN_softdraw : VN_softmove)(p.x, p.y, p.z);
    }
    // Closing needs one more line back to the first key, and whether to close is read from the
    // original spline.
    if (spline->closed && line->nbKey > 0) {
        const VN_Vector &p = line->keys[0].position;
        VN_softdraw(p.x, p.y, p.z);
    }
    VN_splineDispose(&line);
}

static void drawNurbsCurve(__VN_NurbsCrv *curve)
{
    __VN_NurbsCrv *line = VN_nurbsCrvFlatten(curve);
    const int count = line ? line->dir.noPoints : 0;
    // A closed curve takes one extra step, and the remainder leads it back to the start: with 4
    // points, i = 4 draws to point 0.
    for (int i = 0; i < count + (line && line->dir.closed); i++) {
        const VN_NurbsPoint &p = line->points[i % count];
        (i ? VN_softdraw : VN_softmove)(static_cast<float>(p.x), static_cast<float>(p.y),
                                        static_cast<float>(p.z));
    }
    VN_nurbsCrvDispose(&line);
}

static void drawFace(VN_Face *face)
{
    // Here nbHoles is the number of all NURBS curves, and there is no separate contour to draw.
    if (!face->isSpline) {
        for (int i = 0; face->nurbsCurves && i < face->nbHoles; i++)
            drawNurbsCurve(&face->nurbsCurves[i]);
        return;
    }
    drawSpline(&face->contour);
    for (int i = 0; face->holes && i < face->nbHoles; i++)
        drawSpline(&face->holes[i]);
}

static void drawNurbsSurface(VN_NurbsSrf *surface)
{
    // Lines are rebuilt when absent or stale. They can be null even after that, so the loop checks
    // again.
    if (!surface->lines || surface->flags & VN_NURBS_STALE)
        VN_nurbSrfUpdateLines(surface);
    for (int i = 0; surface->lines && i < surface->noLines; i++) {
        const VN_NurbsLine &line = surface->lines[i];
        for (int k = 0; line.points && k < line.noPoints; k++) {
            const VN_NurbsLinePoint &p = line.points[k];
            (k ? VN_softdraw : VN_softmove)(static_cast<float>(p.x), static_cast<float>(p.y),
                                            static_cast<float>(p.z));
        }
    }
}

// ---- Models ----

static void drawGeometry(__VN_Model *model)
{
    void *geometry = model->definition;
    if (!vn_modelShowsLines(model))
        return;
    // Nulls and joints are glyphs that need no geometry, so they come before the test for a
    // missing definition.
    if (model->type == VN_MODELTYPE_NULL)
        return drawNull();
    if (model->type == VN_MODELTYPE_JOINT)
        return drawJoint(model);
    if (!geometry)
        return;

    switch (model->type) {
    case VN_MODELTYPE_MESH:
        return drawMesh(static_cast<VN_Mesh *>(geometry));
    case VN_MODELTYPE_PATCH:
        return drawPatch(static_cast<VN_Patch *>(geometry));
    case VN_MODELTYPE_FACE:
        return drawFace(static_cast<VN_Face *>(geometry));
    case VN_MODELTYPE_SPLINE:
        return drawSpline(static_cast<VN_Spline *>(geometry));
    case VN_MODELTYPE_NURBS_CURVE:
        return drawNurbsCurve(static_cast<__VN_NurbsCrv *>(geometry));
    case VN_MODELTYPE_NURBS_SURFACE:
        return drawNurbsSurface(static_cast<VN_NurbsSrf *>(geometry));
    case VN_MODELTYPE_META_SYSTEM: {
        VN_MetaSystem *system = static_cast<VN_MetaSystem *>(geometry);
        if (system->shown)
            VN_softMetaSystemDraw(system);
        break;
    }
    case VN_MODELTYPE_METABALL: {
        VN_Metaball *ball = static_cast<VN_Metaball *>(geometry);
        const __VN_Model *above = VN_metaballGetParentSystem(ball);
        const VN_MetaSystem *system = above ? static_cast<const VN_MetaSystem *>(above->definition) : nullptr;
        // A shown system draws the contour lines for its balls, so a ball draws its own outlines
        // only without such a system.
        if (!system || !system->shown)
            VN_softMetaballDraw(ball);
        break;
    }
    default:
        break;
    }
}

static void drawPart(__VN_Model *model)
{
    // Glyphs are in the model's own coordinates, but geometry below a deformer is in the space of
    // the model that latdep points to, so that one's matrix applies.
    const bool hasOwnPlacement =
        model->type == VN_MODELTYPE_NULL || model->type == VN_MODELTYPE_JOINT || !model->latdep;
    VN_softpushmatrix();
    VN_softmultmatrix(hasOwnPlacement ? model->gmat : model->latdep->gmat);
    if (model->bboxDisp)
        drawBox(model->bmin, model->bmax);
    else
        drawGeometry(model);
    VN_softpopmatrix();
}

void vn_softdrawmodel(__VN_Model *model)
{
    // An instance's master is only in place during the call, so drawPart has to read the matrices
    // and draw at once.
    vn_eachShownPart(model, drawPart);
}

void vn_softrefresh(VN_GrafList *list)
{
    for (const __VN_GrafNode *node : vn_nodes(list)) {
        // Only the node's own state counts here; for the parts of an instance, vn_eachShownPart
        // decides what is shown.
        if (node->display == VN_SHOW_HIDDEN || !node->data)
            continue;
        if (vn_graftypeIsModel(node->type))
            vn_softdrawmodel(vn_modelOf(node));
        else if (node->type == VN_GRAF_SPLINE)
            drawSpline(static_cast<VN_Spline *>(node->data));
    }
}

void VN_softMetaSystemDraw(VN_MetaSystem *system)
{
    // The surface is requested before the contour lines are taken from the same system. These
    // arrive as single segments, so each needs its own move.
    VN_metaSysGetSurface(system, VN_rgbActive, VN_META_NORMAL_STEP);
    vn_metaEachContourLine(system, [](const VN_Vector &from, const VN_Vector &to) {
        VN_softmove(from.x, from.y, from.z);
        VN_softdraw(to.x, to.y, to.z);
    });
}

// Balls that make no surface would be dashed in views. Prints have no dashes, so these balls are left out.
void VN_softMetaballDraw(VN_Metaball *ball)
{
    if (ball->weight <= 1.0)
        return;

    VN_softpushmatrix();
    // The ball's matrix is applied on top of the model's matrix that drawPart has already set.
    VN_softmultmatrix(ball->matrix);
    for (const auto &outline : vn_metaOutlines(ball, float(ball->ratio))) {
        // Starting at the last point closes the outline: with 4 points, the pen moves to the
        // fourth and then draws 4 lines, ending where it began. An outline needs at least one
        // point for this.
        VN_softmove(outline.back().x, outline.back().y, outline.back().z);
        for (const VN_Vector &point : outline)
            VN_softdraw(point.x, point.y, point.z);
    }
    VN_softpopmatrix();
}
