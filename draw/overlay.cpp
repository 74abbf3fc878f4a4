/*
 * Draws the editing marks of one model over its lines, as far as the show flags ask for them.
 * vn_drawOverlay leaves early if the node has nothing to mark, draws a lattice that the model
 * owns, then pushes the matrix of the shape and passes on to drawSelected or drawUnselected. These
 * choose colours and planes and call the drawers of draw/overlay/parts.h, which rely on that
 * matrix and on a definition that isn't null. Planes are changed after a vn_KeepPlanes object has
 * been made in the same or the calling function. Relations between models are drawn separately, by
 * vn_drawRelations.
 */
#include "draw/overlay.h"

#include "core/database/settings.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/geometry/nurbs.h"
#include "core/kinematics/algo_type.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/model.h"
#include "draw/colours.h"
#include "draw/geometry.h"
#include "draw/icons.h"
#include "draw/overlay/parts.h"
#include "draw/planes.h"
#include "draw/scene_parts.h"
#include "platform/gl/gl.h"

// True also promises that the definition isn't null. drawSelected and drawUnselected cast and
// follow it without another test.
static bool hasEditableShape(const __VN_Model *model)
{
    if (model->bboxDisp)
        return false;
    switch (model->type) {
    case VN_MODELTYPE_PATCH:
    case VN_MODELTYPE_FACE:
    case VN_MODELTYPE_MESH:
    case VN_MODELTYPE_SPLINE:
    case VN_MODELTYPE_METABALL:
    case VN_MODELTYPE_NURBS_CURVE:
    case VN_MODELTYPE_NURBS_SURFACE:
        return model->definition != nullptr;
    default:
        return false;
    }
}

static void drawCentre(const __VN_Model *model)
{
    constexpr int POLYGONS = 4;
    if (model->type == VN_MODELTYPE_MESH && VN_glbManip.target == POLYGONS)
        vn_drawPolygonCentres(model);
    else
        VN_drawCenter();
}

static void drawInfluence(VN_Metaball *ball)
{
    VN_winColour(ball->weight > 0 ? VN_select7WM : VN_select4WM);
    VN_metaballDrawInfluence(ball);
}

static void drawMarkedLines(__VN_Model *model, int width)
{
    // The width is global state of the graphics library, so it is read first and put back at the
    // end. A width of 0 skips the change, and both kinds of marks use the present one.
    const int before = gl::getlwidth();
    if (width > 0)
        gl::linewidth(width);
    if (VN_shwEdg)
        vn_drawDirections(model);
    // Set after vn_drawDirections, which picks colours of its own and would leave its last one
    // behind.
    VN_winColour(VN_select5WM);
    if (VN_shwAer)
        vn_drawModifiedArea(model);
    gl::linewidth(before);
}

static void drawSelected(const __VN_GrafNode &node, __VN_Model *model, bool withPoints, int markWidth)
{
    const vn_KeepPlanes kept;
    vn_drawIntoPlanes(VN_select7WM);

    VN_winColour(VN_select1WM);
    if (VN_shwLin)
        vn_drawHull(model, /*selected=*/true);
    // The hull may have changed the colour: the handles of a Bezier spline are drawn in the colour
    // of their constraint.
    VN_winColour(VN_select1WM);
    if (VN_shwNrm)
        vn_drawNormals(model);
    if (VN_shwPol && model->type == VN_MODELTYPE_MESH)
        vn_drawSelectedPolygons(model);
    if (VN_shwInfl && model->type == VN_MODELTYPE_METABALL)
        drawInfluence(static_cast<VN_Metaball *>(model->definition));
    if (withPoints)
        drawMarkedLines(model, markWidth);

    if (model->type == VN_MODELTYPE_NURBS_CURVE) {
        VN_winColour(VN_select6WM);
        vn_drawPickedParameter(model);
    }
    if (model->type == VN_MODELTYPE_NURBS_SURFACE) {
        VN_winColour(VN_select6WM);
        vn_drawPickedLines(*static_cast<VN_NurbsSrf *>(model->definition));
        vn_drawCurvesOnSurface(*static_cast<VN_NurbsSrf *>(model->definition));
    }
    // Points follow the lines, so that a hull or a marked edge doesn't run across them.
    if (withPoints)
        vn_drawPoints(node, model);
    if (VN_shwCnt && withPoints)
        drawCentre(model);
}

// The arrows of a trim that the user is setting up
static void drawSegments(const VN_NurbsSegments &segments)
{
    for (int i = 0; i < segments.count; ++i) {
        gl::bgnline();
        gl::v3d(&segments.starts[i].x);
        gl::v3d(&segments.ends[i].x);
        gl::endline();
    }
}

static void drawUnselected(const __VN_GrafNode &node, __VN_Model *model, bool withPoints)
{
    // Points and hull come before the planes are switched, so they keep the caller's planes and
    // colour.
    if (withPoints)
        vn_drawPoints(node, model);
    if (VN_shwLinUns)
        vn_drawHull(model, /*selected=*/false);

    // Trims and picked lines count as parts of the visible shape, so they are drawn even if the node isn't selected.
    const bool isCurve = model->type == VN_MODELTYPE_NURBS_CURVE;
    const VN_NurbsSegments *segments =
        isCurve ? static_cast<const __VN_NurbsCrv *>(model->definition)->auxRef : nullptr;
    // A curve without segments ends here too; past this line the model is either a curve with
    // segments or a NURBS surface.
    if (!segments && model->type != VN_MODELTYPE_NURBS_SURFACE)
        return;

    const vn_KeepPlanes kept;
    vn_drawIntoPlanes(VN_select7WM);
    VN_winColour(segments ? VN_select4WM : VN_select6WM);
    if (segments)
        return drawSegments(*segments);
    const auto &surface = *static_cast<VN_NurbsSrf *>(model->definition);
    vn_drawPickedLines(surface);
    vn_drawCurvesOnSurface(surface);
}

// ---- Lattices

static void drawLatticePoints(const __VN_GrafNode &node, const VN_Lattice &lattice)
{
    if (!node.selected)
        return vn_drawPoints(node, lattice);

    // Needed again because drawLattice may have chosen the planes of VN_select5WM for the lines.
    // Its vn_KeepPlanes covers this change as well.
    vn_drawIntoPlanes(VN_select7WM);
    vn_drawPoints(node, lattice);
    if (VN_shwCnt)
        VN_drawCenter();
}

static void drawLattice(const __VN_GrafNode &node, const __VN_Model *model, VN_Lattice *lattice)
{
    const vn_KeepPlanes kept;
    gl::pushmatrix();
    gl::multmatrix(model->gmat);
    if (node.selected && VN_shwLat) {
        vn_drawIntoPlanes(VN_select5WM);
        VN_winColour(VN_select5WM);
        VN_latticeDraw(lattice);
    } else if (!node.selected && VN_shwLinUns) {
        VN_latticeDraw(lattice);
    }
    // A selected lattice with VN_shwLat off shows nothing, not even its centre. For an unselected
    // one vn_drawPoints tests the flags itself.
    if (!node.selected || VN_shwLat)
        drawLatticePoints(node, *lattice);
    gl::popmatrix();
}

// ---- The whole overlay

// Most nodes of a scene have no overlay, so this test has to be fast.
static bool hasOverlay(const __VN_GrafNode &node, const __VN_Model *model)
{
    // NURBS shapes pass with the flags off, since drawUnselected may still have trims or picked
    // lines to draw.
    return node.selected || VN_shwPntUns || VN_shwTagUns || VN_shwLinUns ||
           model->type == VN_MODELTYPE_NURBS_CURVE || model->type == VN_MODELTYPE_NURBS_SURFACE;
}

void vn_drawOverlay(const __VN_GrafNode &node, __VN_Model *model, int markWidth)
{
    if (!hasOverlay(node, model))
        return;
    VN_Lattice *lattice = model->latdep == model ? VN_modelLattice(model, nullptr) : nullptr;
    if (lattice)
        drawLattice(node, model, lattice);

    const bool hasShape = hasEditableShape(model);
    gl::pushmatrix();
    // A shape with a latdep is drawn under that model's matrix, as matrixOf in
    // draw/node_points.cpp has it.
    gl::multmatrix((hasShape && model->latdep ? model->latdep : model)->gmat);
    if (hasShape) {
        // The user edits a lattice's points, not the points of the mesh that it deforms.
        const bool withPoints = model->type != VN_MODELTYPE_MESH || !VN_isLatticeDeformed(model);
        if (node.selected)
            drawSelected(node, model, withPoints, markWidth);
        else
            drawUnselected(node, model, withPoints);
    } else if (node.selected && VN_shwCnt && vn_modelShowsLines(model)) {
        const vn_KeepPlanes kept;
        VN_drawCenter();
    }
    gl::popmatrix();
}

void vn_drawTaggedPolygons(const __VN_Model *model)
{
    if (!VN_shwPol || model->type != VN_MODELTYPE_MESH || !model->definition)
        return;
    const vn_KeepPlanes kept;
    vn_drawIntoPlanes(VN_select7WM);
    VN_winColour(VN_select1WM);
    gl::pushmatrix();
    gl::multmatrix(model->gmat);
    vn_drawSelectedPolygons(model);
    gl::popmatrix();
}

static void drawLinkToFather(const __VN_Model *model)
{
    if (!model->father)
        return;

    // Row 3 of gmat holds the position in the world, so the line is right only while no model's
    // matrix is pushed.
    gl::bgnline();
    gl::v3f(model->gmat[3]);
    gl::v3f(model->father->gmat[3]);
    gl::endline();
}

void vn_drawIcon(__VN_Model *model)
{
    // The same test of role and flag as in visitNull of draw/node_points.cpp; if they differ, a
    // view is framed on a symbol that isn't drawn, or misses one that is.
    if (VN_shwCtl && model->type == VN_MODELTYPE_NULL && model->role >= VN_ALGO_GRAVITY &&
        model->role <= VN_ALGO_ANG_CONTROL && model->role != VN_ALGO_INSTANCE)
        VN_dynaConstraintDraw(model);
}

void vn_drawRelations(const __VN_GrafNode &node, __VN_Model *model)
{
    if (VN_shwLnk)
        drawLinkToFather(model);
    if (VN_shwDircns)
        vn_drawDirectionGlyph(model);
    if (VN_shwSke && VN_shwCZone)
        vn_drawChainGlyph(model);
    vn_drawIcon(model);
    if (model->phyProps || model->chnVars)
        VN_dynaCdmDraw(model);
    if (VN_shwCtl && model->type == VN_MODELTYPE_JOINT && model->envInfo) {
        const vn_KeepPlanes kept;
        if (node.selected)
            VN_winColour(VN_select7WM);
        VN_envJntAreaLimDraw(model);
    }
}
