// Finds the part of a model's geometry under the pointer: an edge, a segment, a sample of a line, a contour.

#include "core/deform/metaball.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "draw/geometry.h"
#include "draw/pick_piece.h"
#include "editor/view/pick.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

namespace
{
// Draws the view as wire into the given window until the end of the block
class WireView
{
  public:
    // The initialisers note the view's settings and the current window before the body changes any
    // of them, so that the destructor can put back what the caller had.
    WireView(__VN_Grafport *view, int window)
        : view(view), displayType(view->displayType), glWindow(view->glWindow), current(gl::winget())
    {
        view->displayType = VN_DISPLAY_WIRE;
        view->glWindow = -1;
        // The window becomes current before the pushes, because the destructor pops while this
        // window is still current.
        gl::winset(window);
        gl::pushviewport();
        gl::viewport(view->viewport.xmin, view->viewport.xmax, view->viewport.ymin, view->viewport.ymax);
        gl::pushmatrix();
    }
    WireView(const WireView &) = delete;
    ~WireView()
    {
        // Undoes the constructor in reverse: both pops come before the return to the previous
        // window.
        gl::popmatrix();
        gl::popviewport();
        gl::winset(current);
        view->displayType = displayType;
        view->glWindow = glWindow;
    }

  private:
    __VN_Grafport *view;
    VN_DisplayType displayType;
    int glWindow, current;
};
} // namespace

// Leaves out models without geometry too, so that callers may cast and read the definition without
// a check of their own.
static __VN_Model *modelOf(const __VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    return model && model->definition ? model : nullptr;
}

// Draws each edge as a piece of its own. The number is written only on a hit.
static bool hitMesh(__VN_Grafport *view, const VN_Mesh *mesh, const float matrix[4][4], int *number)
{
    // Without an edge table there are no pieces to draw, whatever nbEdges says.
    const int edges = mesh->edges ? mesh->nbEdges : 0;
    const int piece = vn_pickPiece(view, matrix, edges, [&](int piece) {
        const VN_Edge &edge = vn_meshEdge(mesh, piece + 1);
        gl::bgnline();
        gl::v3f(&mesh->vertices[edge.vertex1].position.x);
        gl::v3f(&mesh->vertices[edge.vertex2].position.x);
        gl::endline();
    });
    if (piece < 0)
        return false;

    *number = piece + 1;
    // Pieces count from 0 but edges from 1: a hit on piece 0, which drew edge 1, gives the number
    // 1.
    return true;
}

// The numbers of the parts run on from curve to curve.
static bool hitFace(__VN_Grafport *view, VN_Face *face, const float matrix[4][4], int *number)
{
    // Sum of the parts in the curves already tried. Only one of the two loops runs: a face of
    // splines starts at contour -1, which nbHoles doesn't count, a face of NURBS curves at index
    // 0.
    int before = 0;
    for (int curve = -1; face->isSpline && curve < face->nbHoles; ++curve) {
        VN_Spline *spline = vn_faceSpline(face, curve);
        if (VN_splineHit(view, spline, matrix, before, number))
            return true;
        // Splines advance by their keys: after contours with 4 and 6 keys, the next one gets 10 as
        // its base.
        before += spline->nbKey;
    }
    for (int i = 0; !face->isSpline && i < face->nbHoles; ++i) {
        __VN_NurbsCrv *curve = &face->nurbsCurves[i];
        if (VN_nurbsCrvHit(view, curve, matrix, number)) {
            *number += before;
            return true;
        }
        // NURBS curves advance by samples instead. Their hit function takes no base, so the sum is
        // added after a hit.
        before += vn_nurbsCrvNoSamples(curve);
    }
    return false;
}

// What the number means depends on the type of the model, for example an edge counted from 1 for a
// mesh. It stays untouched when the result is 0 for a schematic view, missing geometry or a type
// without a case.
int VN_graflistHitSelectionOnGrafNode(__VN_Grafport *view, int *number, __VN_GrafNode *node)
{
    __VN_Model *model = modelOf(node);
    if (!model || view->camera->viewType == VN_VIEW_SCHEMATIC)
        return 0;

    // Lives until the hit test in the return statement is done, then restores the view.
    const WireView wire(view, VN_sysid);
    void *geometry = model->definition;
    switch (model->type) {
    case VN_MODELTYPE_MESH:
        return hitMesh(view, static_cast<VN_Mesh *>(geometry), model->gmat, number);
    case VN_MODELTYPE_PATCH:
        return VN_patchHitAll(view, static_cast<VN_Patch *>(geometry), model->gmat, number);
    case VN_MODELTYPE_FACE:
        return hitFace(view, static_cast<VN_Face *>(geometry), model->gmat, number);
    case VN_MODELTYPE_SPLINE:
        return VN_splineHit(view, static_cast<VN_Spline *>(geometry), model->gmat, /*base=*/0, number);
    case VN_MODELTYPE_NURBS_CURVE:
        return VN_nurbsCrvHit(view, static_cast<__VN_NurbsCrv *>(geometry), model->gmat, number);
    case VN_MODELTYPE_NURBS_SURFACE:
        return VN_nurbsSrfHit(view, static_cast<VN_NurbsSrf *>(geometry), model->gmat, number);
    default:
        return 0;
    }
}

// Handles only meta systems; for other nodes it returns 0 and leaves polygon as it was.
int VN_graflistHitGrafnone(__VN_Grafport *view, __VN_GrafNode *node, int *polygon)
{
    const __VN_Model *model = modelOf(node);
    if (!model || model->type != VN_MODELTYPE_META_SYSTEM)
        return 0;

    const WireView wire(view, VN_sysid);
    return VN_metaballHitContour(view, static_cast<VN_MetaSystem *>(model->definition), model->gmat, polygon);
}

int VN_graflistHitSelection(__VN_Grafport *view, int *number)
{
    // The node is picked before the call, thus still in the view's own display type; only the
    // search for the part uses wire.
    return VN_graflistHitSelectionOnGrafNode(view, number, VN_gLSelect(view));
}

// Searches the last selected node, not the one under the pointer. Returns the index of a patch
// line or a face contour, or -1.
int VN_splineHitSub(__VN_Grafport *view)
{
    const VN_GrafList *list = vn_viewGrafList(view);
    const __VN_Model *model = modelOf(list ? list->lastSelected : nullptr);
    if (!model)
        return -1;

    const WireView wire(view, gl::winget());
    if (model->type == VN_MODELTYPE_PATCH) {
        auto *patch = static_cast<VN_Patch *>(model->definition);
        int sample;
        if (!VN_patchHitAll(view, patch, model->gmat, &sample))
            return -1;
        const int nbULineSamples = patch->uLinePoints * patch->nbULines;
        return sample < nbULineSamples ? sample / patch->uLinePoints
                                       : patch->nbULines + (sample - nbULineSamples) / patch->vLinePoints;
    }
    if (model->type != VN_MODELTYPE_FACE)
        return -1;

    auto *face = static_cast<VN_Face *>(model->definition);
    // A spline face with 2 holes has 3 pieces, which draw contours -1, 0 and 1, so hole 0 is
    // returned as 1. With NURBS curves, the result is the index in nurbsCurves.
    return vn_pickPiece(view, model->gmat, face->nbHoles + (face->isSpline ? 1 : 0), [&](int curve) {
        face->isSpline ? VN_splineDraw(vn_faceSpline(face, curve - 1))
                       : VN_nurbsCrvDraw(&face->nurbsCurves[curve]);
    });
}
