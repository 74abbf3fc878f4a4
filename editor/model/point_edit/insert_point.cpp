// Inserts a point into the selected model where the user clicks. The point then follows the pointer until the button is
// released.

#include "core/database/shown_parts.h"
#include "core/deform/point_remap.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/view.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/event.h"
#include "core/system/matrix.h"
#include "core/system/question.h"
#include "core/system/vector_operators.h"
#include "editor/geometry/mesh_command.h"
#include "editor/geometry/nurbs_command.h"
#include "editor/model/point_edit.h"
#include "editor/model/point_edit/picked_point.h"
#include "editor/ui/canvas.h"
#include "editor/ui/module.h"
#include "editor/view/pick.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

extern int32_t vn_dragInPolygonPlane; // drag_point.cpp

namespace
{
struct Click {
    VN_Event *event;
    __VN_Grafport *view;
    __VN_GrafNode *node;
    __VN_Model *model;
    VN_Vector position; // in the model's space
};

enum Where { BEFORE, BETWEEN, AFTER };
} // namespace

// A closed curve has no ends, so points are always inserted between others.
static Where whereOf(const Click &click, bool isClosed)
{
    return isClosed || click.event->code == gl::MIDDLEMOUSE ? BETWEEN
           : click.event->code == gl::RIGHTMOUSE            ? BEFORE
                                                            : AFTER;
}

static bool pickNumber(const Click &click, int *number)
{
    return VN_graflistHitSelectionOnGrafNode(click.view, number, click.node);
}

// Shapes other than the current one have no position for a new point, so only models with a single shape can get one.
static bool hasOneShape(const Click &click, const char *line1, const char *line2)
{
    if (click.model->nbdef <= 1)
        return true;
    VN_dialogRequest(line1, line2, "", "Ok");
    return false;
}

// ---- Depth ----

// Moves a place along the line of sight until it is as deep in the world as the neighbouring point, whichever way the
// model is turned. axis: the world axis that the view can't show
static VN_Vector asDeepAs(const VN_Vector &neighbour, const VN_Vector &position, const __VN_Model *model,
                          int axis)
{
    float toModel[4][4];
    vn_worldToPlacement(model->gmat, toModel);
    const VN_Dvector sight = {toModel[axis][0], toModel[axis][1], toModel[axis][2]},
                     depth = {model->gmat[0][axis], model->gmat[1][axis], model->gmat[2][axis]};
    const double perStep = dot(sight, depth); // 0: the model is flat
    const VN_Dvector offset = toDouble(neighbour) - toDouble(position);
    return perStep != 0 ? toFloat(toDouble(position) + sight * (dot(offset, depth) / perStep)) : neighbour;
}

// Front, top and right views can't show how deep a new point lies: it gets the depth of the neighbouring points. A
// point between two others lies between them in a perspective view, too.
static VN_Vector withDepth(const Click &click, const VN_Vector &position, const VN_Vector &neighbour,
                           bool isBetween)
{
    if (click.view->ctrlCam && click.view->ctrlCam->angle != 0)
        return position; // in a rotated view no axis is hidden
    switch (click.view->camera->viewType) {
    case VN_VIEW_FRONT:
        return asDeepAs(neighbour, position, click.model, /*axis=*/2);
    case VN_VIEW_TOP:
        return asDeepAs(neighbour, position, click.model, /*axis=*/1);
    case VN_VIEW_RIGHT:
        return asDeepAs(neighbour, position, click.model, /*axis=*/0);
    case VN_VIEW_PERSPECTIVE:
        return isBetween ? neighbour : position;
    default:
        return position;
    }
}

// before, after: the neighbours in the order of the curve; null at its ends
static VN_Vector depthOf(const Click &click, Where where, const VN_Vector *before, const VN_Vector *after)
{
    if (where == BETWEEN && before && after)
        return withDepth(click, click.position, 0.5f * (*before + *after), /*isBetween=*/true);
    const VN_Vector *next = where == BEFORE ? after : before;
    return next ? withDepth(click, click.position, *next, /*isBetween=*/false) : click.position;
}

// ---- Curves ----

static void insertKey(const Click &click)
{
    auto *spline = static_cast<VN_Spline *>(click.model->definition);
    if (!hasOneShape(click, "You have defined shape keys for this curve.",
                     "Because of that,  you can't add a point."))
        return;
    const Where where = whereOf(click, spline->closed);
    // Phantom keys stay outermost: they only shape the ends
    const int ends = spline->phantom && spline->nbKey > 1 ? 1 : 0;
    int key = where == BEFORE ? ends : spline->nbKey - ends;
    if (where == BETWEEN && !pickNumber(click, &key))
        return;
    const int count = spline->nbKey;
    const auto keyAt = [&](int i) {
        return count > 0 ? &spline->keys[(i + count) % count].position : nullptr;
    };
    const VN_Vector position = count > 1 ? depthOf(click, where, keyAt(key - 1), keyAt(key)) : click.position;
    vn_changeDefinitions(click.node, [&](void *geometry) {
        VN_splineAddPoint(static_cast<VN_Spline *>(geometry), key, &position);
    });
    // Dragging a new Bezier key pulls out its handle.
    const int handle = spline->type != VN_SPLINETYPE_BEZIER ? 1 : where == BETWEEN ? 0 : 2;
    VN_dragPoint(click.event, click.node, 3 * key + handle);
}

static void insertControlPoint(const Click &click)
{
    auto *curve = static_cast<__VN_NurbsCrv *>(click.model->definition);
    if (!hasOneShape(click, "You have defined shape keys for this curve.",
                     "Because of that,  you can't add a point."))
        return;
    const Where where = whereOf(click, curve->dir.closed);
    const int count = curve->dir.noPoints;
    int index = where == BEFORE ? 0 : count;
    double u = 0;
    if (where == BETWEEN) {
        if (!pickNumber(click, &index))
            return;
        if (curve->dir.order < 3) {
            ++index;
        } else if (!VN_nurbsCrvIndexHit(curve, &index, &u, VN_HIT_BY_SAMPLE)) {
            vn_warnUser("Nothing inserted: the curve would stay as it is.");
            return;
        }
    }
    const auto pointAt = [&](int i) {
        const VN_NurbsPoint &p = curve->points[(i + count) % count];
        return VN_Vector{float(p.x / p.w), float(p.y / p.w), float(p.z / p.w)};
    };
    VN_Vector position = click.position;
    if (count > 1) {
        const VN_Vector before = pointAt(index - 1), after = pointAt(index);
        position = depthOf(click, where, &before, &after);
    }
    vn_changeDefinitions(click.node, [&](void *geometry) {
        VN_nurbsCrvAddPoint(static_cast<__VN_NurbsCrv *>(geometry), index, u, position.x, position.y,
                            position.z, /*w=*/1);
    });
    VN_dragPoint(click.event, click.node, index);
}

static void insertIntoFace(const Click &click)
{
    int segment = 0;
    if (!pickNumber(click, &segment) || !hasOneShape(click, "You have defined shape keys for this face.",
                                                     "Because of that, you can't add a point."))
        return;
    const VN_Hvector position = {click.position.x, click.position.y, click.position.z, 1};
    int index = segment;
    vn_changeDefinitions(click.node, [&](void *geometry) {
        int newIndex = segment;
        VN_faceAddPoint(static_cast<VN_Face *>(geometry), &newIndex, &position);
        index = newIndex;
    });
    auto *face = static_cast<VN_Face *>(click.model->definition);
    VN_dragPoint(click.event, click.node, face->isSpline ? VN_faceSegmentToPoint(face, index) : index);
}

// ---- Surfaces ----

static void insertRow(const Click &click)
{
    int pick = 0;
    if (!pickNumber(click, &pick))
        return;
    vn_warnOfClusters(click.model);
    if (click.model->type == VN_MODELTYPE_NURBS_SURFACE) {
        VN_modelSaveHistoryGeometry(click.node, VN_GEOTARGET_WITH_CLUSTERS);
        VN_nurbsSrfAddRowCol(click.model, pick, /*atPick=*/1);
    } else {
        const auto *patch = static_cast<const VN_Patch *>(click.model->definition);
        const int direction = pick >= patch->uLinePoints * patch->nbULines;
        vn_changeDefinitions(click.node, [&](void *geometry) {
            VN_patchAddRow(static_cast<VN_Patch *>(geometry), pick, direction, VN_gblIndex);
        });
    }
    VN_modelTouchGeometry(click.model);
}

// Returns an edge of the last polygon that no other polygon shares. 0: none
static int borderEdge(const VN_Mesh *mesh)
{
    if (!mesh->nbPolygons)
        return 0;
    const VN_Polygon &last = mesh->polygons[mesh->nbPolygons - 1];
    for (int i = last.nbNodes - 1; i >= 0; --i)
        if (const int edge = abs(last.nodes[i].edge); edge && last.nodes[i].vertex >= 0) {
            const VN_Edge &sides = vn_meshEdge(mesh, edge);
            if (sides.polygon1 < 0 || sides.polygon2 < 0)
                return edge;
        }
    return 0;
}

static void insertVertex(const Click &click)
{
    auto *mesh = static_cast<VN_Mesh *>(click.model->definition);
    if (click.event->code == gl::RIGHTMOUSE ||
        !hasOneShape(click, "You have defined shape keys for this Mesh.",
                     "Because of that, you can't add a point."))
        return;
    const int count = mesh->nbVertices;
    const bool isBetween = click.event->code == gl::MIDDLEMOUSE;
    if (isBetween && count < 3) {
        vn_warnUser("You need a polygon to insert a middle point.");
        return;
    }
    const int edge = count < 3 ? 0 : borderEdge(mesh);
    VN_Vector position = click.position;
    if (edge) { // a flat polygon stays flat
        const VN_Polygon &last = mesh->polygons[mesh->nbPolygons - 1];
        position = vn_seenInPlane(click.view, click.event->x, click.event->y, click.model, position,
                                  mesh->vertices[last.nodes[0].vertex].position, last.normal);
    }
    if (isBetween || (count >= 3 && !edge)) // a closed mesh can only get points on its edges
        VN_addVrtToMesh(click.view, click.event->x, click.event->y, /*middle=*/0);
    else
        vn_changeDefinitions(click.node, [&](void *geometry) {
            VN_addVertexToMesh(static_cast<VN_Mesh *>(geometry), position, edge ? edge : -1);
        });
    mesh = static_cast<VN_Mesh *>(click.model->definition);
    if (mesh->nbVertices <= count)
        return;
    vn_dragInPolygonPlane = mesh->nbVertices > 3;
    VN_dragPoint(click.event, click.node, mesh->nbVertices - 1);
    vn_dragInPolygonPlane = 0;
}

// ---- The commands ----

void vn_insertPoint(VN_Event *event)
{
    auto *view = static_cast<__VN_Grafport *>(event->data);
    const VN_GrafList *list = vn_currentGrafList();
    if (!view->camera || view->camera->viewType == VN_VIEW_SCHEMATIC || !list)
        return;
    if (list->multiSelect) {
        VN_systemNotice("To insert a point on selection,", "you must be in single selection mode.", "");
        return;
    }
    __VN_Model *model = vn_modelOf(list->lastSelected);
    if (!model || !model->definition)
        return;
    if (vn_modelHasDeformer(model) || VN_quickStretchActive(model)) {
        VN_dialogRequest("You can't change the geometry", "of an object", "that has a deformation.", "Ok");
        return;
    }

    Click click = {event, view, list->lastSelected, model, view->camera->interest};
    VN_getVisiblePlane(view->camera, &click.position);
    if (VN_screenToWorld(view, event->x, event->y, &click.position) != 0)
        return;
    float toModel[4][4];
    vn_worldToPlacement(model->gmat, toModel);
    VN_vectorMultiplyMatrix(&click.position, toModel, &click.position, /*count=*/1);

    switch (model->type) {
    case VN_MODELTYPE_PATCH:
    case VN_MODELTYPE_NURBS_SURFACE:
        insertRow(click);
        break;
    case VN_MODELTYPE_FACE:
        insertIntoFace(click);
        break;
    case VN_MODELTYPE_MESH:
        insertVertex(click);
        break;
    case VN_MODELTYPE_NURBS_CURVE:
        insertControlPoint(click);
        break;
    case VN_MODELTYPE_SPLINE:
        insertKey(click);
        break;
    default:
        return;
    }
    VN_mdlStatusMessages();
}

void vn_addMesh()
{
    VN_superModeOff(/*refresh=*/1);
    vn_unselectAll();
    __VN_Model *model = VN_modelAllocate("poly");
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshAllocate());
    VN_graflistAddData(vn_currentGrafList(), model, VN_GRAF_MODEL, VN_ADD_SELECTED);
    vn_setPartShown(VN_SHOWN_POINTS, /*on=*/1); // without polygons, only the points are visible
}
