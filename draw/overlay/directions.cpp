// Marks on a model's parts: special edges of meshes, the starts of curves and surfaces, and the changes of the last
// command.

#include <algorithm>
#include <stdlib.h>

#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/graflist/colour.h"
#include "core/model/model.h"
#include "draw/colours.h"
#include "draw/geometry.h"
#include "draw/overlay/parts.h"
#include "draw/overlay/segments.h"
#include "platform/gl/gl.h"

// Vertex numbers are used as indices without a test, so callers leave out edges with a negative
// one.
static void addEdge(vn_Segments *edges, const VN_Mesh &mesh, const VN_Edge &edge)
{
    edges->add(mesh.vertices[edge.vertex1].position, mesh.vertices[edge.vertex2].position);
}

static void drawMarkedEdges(const VN_Mesh &mesh)
{
    // An edge with several flags takes the colour of the first
    const struct {
        int flag, colour;
    } marks[] = {{VN_EDGE_SELECTED, VN_select6WM},
                 {VN_EDGE_HIDDEN, VN_select4WM},
                 {VN_EDGE_VISIBLE, VN_select5WM},
                 {VN_EDGE_HARD_BY_HAND, VN_select1WM},
                 {VN_EDGE_BORDER, VN_select3WM}};
    vn_Segments edges;
    // Starts at a value that is no colour, so the first marked edge sets one.
    int colour = -1;
    // Edges are numbered from 1 to nbEdges, both included. A mesh without an edge table draws
    // nothing.
    for (int e = 1; mesh.edges && e <= mesh.nbEdges; ++e) {
        const VN_Edge &edge = vn_meshEdge(&mesh, e);
        const auto *mark =
            std::ranges::find_if(marks, [&](const auto &each) { return edge.flags & each.flag; });
        if (mark == std::end(marks) || edge.vertex1 < 0 || edge.vertex2 < 0)
            continue;
        // Edges are gathered while the colour stays the same and drawn before it changes. Three
        // selected edges followed by a hidden one give one batch in VN_select6WM, then a new one
        // in VN_select4WM. The call after the loop draws the last batch.
        if (mark->colour != colour) {
            edges.draw();
            VN_winColour(colour = mark->colour);
        }
        addEdge(&edges, mesh, edge);
    }
    edges.draw();
}

// ---- Starts of parameters: the first line of each direction, and the first step of all lines that cross it

static void drawPolyline(const VN_Vector *points, int count)
{
    gl::bgnline();
    for (int i = 0; i < count; ++i)
        gl::v3f(&points[i].x);
    gl::endline();
}

static void drawPatchStarts(const VN_Patch &patch)
{
    if (!patch.uLines || !patch.vLines)
        return;

    VN_winColour(VN_select2WM);
    for (int i = 0; i < patch.nbULines; ++i)
        drawPolyline(patch.uLines + ptrdiff_t(i) * patch.uLinePoints, std::min(patch.uLinePoints, 2));
    drawPolyline(patch.vLines, patch.vLinePoints);
    VN_winColour(VN_select3WM);
    for (int i = 0; i < patch.nbVLines; ++i)
        drawPolyline(patch.vLines + ptrdiff_t(i) * patch.vLinePoints, std::min(patch.vLinePoints, 2));
    // Starts at point 1 because the step from point 0 to 1 was drawn in the other colour above and
    // should keep it.
    drawPolyline(patch.uLines + 1, patch.uLinePoints - 1);
}

static int firstKnot(const VN_NurbsDir &dir)
{
    // For an open direction of order 4 the usable range starts at knot 2, for order 2 at knot 0.
    return dir.closed ? 0 : dir.order - 2;
}

// The difference of the parameter between two samples of the first span
static double firstStep(const VN_NurbsDir &dir, int steps, int *samples = nullptr)
{
    double *counts = nullptr;
    int spans = 0;
    VN_samplesPerKnot(&dir, steps, &counts, &spans);
    // At least 1, so the division below can't be by zero, even if no counts came back.
    const int count = counts && spans > 0 ? std::max(int(counts[0]), 1) : 1;
    free(counts);
    if (samples)
        *samples = count;
    return (dir.knots[firstKnot(dir) + 1] - dir.start) / count;
}

static void drawSurfaceLine(const VN_NurbsSrf &surface, bool alongU, double at)
{
    // The extracted curve belongs to this function, which has to dispose of it after drawing. Null
    // means there is nothing to draw.
    if (__VN_NurbsCrv *line = VN_nurbsSrfExtractCurve(&surface, at, alongU)) {
        VN_nurbsCrvDraw(line);
        VN_nurbsCrvDispose(&line);
    }
}

static void drawSurfaceStarts(const VN_NurbsSrf &surface)
{
    // Both directions are checked before their knots are indexed.
    if (!vn_nurbsDirValid(&surface.uDir) || !vn_nurbsDirValid(&surface.vDir))
        return;

    for (const bool alongU : {true, false}) {
        const VN_NurbsDir &along = alongU ? surface.uDir : surface.vDir,
                          &across = alongU ? surface.vDir : surface.uDir;
        const double step = firstStep(across, alongU ? surface.vNoStep : surface.uNoStep);
        VN_winColour(alongU ? VN_select3WM : VN_select2WM);
        drawSurfaceLine(surface, alongU, across.knots[firstKnot(across)]);
        // With 10 knots and order 4 an open direction runs from knot 2 to knot 7, a closed one
        // from 0 to 9.
        for (int i = firstKnot(along); i <= along.noKnots - (along.closed ? 1 : along.order - 1); ++i) {
            gl::bgnline();
            for (const double other : {across.start, across.start + step}) {
                // VN_nurbsSrfValue takes u before v, so the two arguments change places with the
                // direction.
                const VN_Dvector point = alongU ? VN_nurbsSrfValue(&surface, along.knots[i], other)
                                                : VN_nurbsSrfValue(&surface, other, along.knots[i]);
                gl::v3d(&point.x);
            }
            gl::endline();
        }
    }
}

// Draws the first third of the first span, or the whole span if the curve is a polyline
static void drawCurveStart(const __VN_NurbsCrv &curve)
{
    if (!vn_nurbsDirValid(&curve.dir))
        return;

    int samples;
    const double step = firstStep(curve.dir, curve.noStep, &samples);
    // 12 samples give 4 steps; 4 samples give 2, since a single step would hide the bend.
    const int steps = curve.dir.order == 2 ? samples : std::max(samples / 3, 2);
    VN_winColour(VN_select2WM);
    gl::bgnline();
    for (int i = 0; i <= steps; ++i) {
        const VN_Dvector point = VN_nurbsCrvValue(&curve, curve.dir.start + i * step);
        gl::v3d(&point.x);
    }
    gl::endline();
}

// The casts need a definition that isn't null, which hasEditableShape in draw/overlay.cpp ensures
// for vn_drawOverlay. Faces and metaballs have no marks here.
void vn_drawDirections(__VN_Model *model)
{
    switch (model->type) {
    case VN_MODELTYPE_MESH:
        return drawMarkedEdges(*static_cast<VN_Mesh *>(model->definition));
    case VN_MODELTYPE_PATCH:
        return drawPatchStarts(*static_cast<VN_Patch *>(model->definition));
    case VN_MODELTYPE_SPLINE:
        VN_winColour(VN_select2WM);
        return VN_splineDrawStart(static_cast<VN_Spline *>(model->definition));
    case VN_MODELTYPE_NURBS_CURVE:
        return drawCurveStart(*static_cast<__VN_NurbsCrv *>(model->definition));
    case VN_MODELTYPE_NURBS_SURFACE:
        return drawSurfaceStarts(*static_cast<VN_NurbsSrf *>(model->definition));
    default:
        return;
    }
}

// ---- Changes

static void drawModifiedEdges(const VN_Mesh &mesh)
{
    vn_Segments edges;
    // Without VN_MESH_HAS_MODIFIED the loop ends before it reads an edge, so an unchanged mesh
    // costs next to nothing.
    for (int e = 1; mesh.flags & VN_MESH_HAS_MODIFIED && mesh.edges && e <= mesh.nbEdges; ++e)
        if (const VN_Edge &edge = vn_meshEdge(&mesh, e);
            edge.flags & VN_EDGE_MODIFIED && edge.vertex1 >= 0 && edge.vertex2 >= 0)
            addEdge(&edges, mesh, edge);
    edges.draw();
}

void vn_drawModifiedArea(__VN_Model *model)
{
    switch (model->type) {
    case VN_MODELTYPE_MESH:
        return drawModifiedEdges(*static_cast<VN_Mesh *>(model->definition));
    case VN_MODELTYPE_PATCH: {
        auto *patch = static_cast<VN_Patch *>(model->definition);
        // void() gives the conditional two branches of the same type; without partialUpdate
        // nothing is drawn.
        return patch->partialUpdate ? VN_patchDrawModif(patch) : void();
    }
    case VN_MODELTYPE_SPLINE:
        return VN_splineDrawModif(static_cast<VN_Spline *>(model->definition));
    case VN_MODELTYPE_FACE:
        return VN_faceDrawModif(static_cast<VN_Face *>(model->definition));
    default:
        return;
    }
}
