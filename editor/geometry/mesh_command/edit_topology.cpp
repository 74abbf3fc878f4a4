// Adds and removes vertices, edges and polygons in the views.

#include <algorithm>
#include <cmath>
#include <functional>

#include "core/deform/point_remap.h"
#include "core/geometry/mesh/mesh_topology.h"
#include "core/matter/camera.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/placement.h"
#include "core/model/view.h"
#include "core/model/view/pick.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"
#include "draw/view_projection.h"
#include "editor/geometry/mesh_command.h"
#include "editor/geometry/mesh_command/shown_meshes.h"
#include "editor/model/point_edit.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

static constexpr float leastLength = 0.0001f; // lengths below this count as 0
static constexpr int withMarks = VN_REFRESH_CLEAR | VN_REFRESH_GHOSTED | VN_REFRESH_BOTH | VN_REFRESH_SWAP;

static void refresh()
{
    VN_refreshSystem(/*view=*/nullptr, /*list=*/nullptr, withMarks);
}

// Returns false so that a caller can show the reason and fail in one statement.
static bool refuse(const char *text)
{
    VN_displayStatusError(text);
    return false;
}

// Returns whether the mesh can be edited, and tells the user if not. Deformed meshes can't, as the user must see what
// is changed.
static bool mayEdit(const __VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    if (!vn_modelIsMesh(model))
        return refuse("The model must be a polygon mesh.");
    // An active quick stretch counts as a deformation too, even when the model has no deformer.
    if (!vn_modelHasDeformer(model) && !VN_quickStretchActive(model))
        return true;
    VN_dialogRequest("You can't change the geometry", "of an object", "that has a deformation.", "Ok");
    return false;
}

// The change gets one definition at a time and may be called for several. It should look up edge
// numbers in the mesh it is given, as the callers here do by the end vertices. Vertex numbers are
// used unchanged, so the definitions have to number their vertices alike. The views are drawn
// once, after the last change.
static void changeAll(__VN_GrafNode *node, const std::function<void(VN_Mesh *mesh)> &change)
{
    vn_changeDefinitions(node, [&](void *mesh) { change(static_cast<VN_Mesh *>(mesh)); });
    refresh();
}

static VN_Mesh *shownMesh(const __VN_GrafNode *node)
{
    return static_cast<VN_Mesh *>(vn_modelOf(node)->definition);
}

// ---- Edits

bool vn_modelSplitEdge(__VN_GrafNode *node, int edge, const VN_Vector *position)
{
    if (!mayEdit(node))
        return false;

    const VN_Mesh *shown = shownMesh(node);
    // A copy, as the ends are still needed while the edges of the mesh are being changed.
    const VN_Edge ends = vn_meshEdge(shown, edge);
    const VN_Vector a = shown->vertices[ends.vertex1].position, b = shown->vertices[ends.vertex2].position;
    const float edgeLength = length(b - a);
    float fraction = 0.5f;
    if (position) {
        // The two distances add up to the length of the edge only for a point between its ends. On
        // an edge from (0,0,0) to (10,0,0), the point (4,0,0) gives 4 + 6 = 10 and the fraction
        // 0.4, while (12,0,0) gives 12 + 2 = 14 and is turned down without a message.
        const float before = length(*position - a), behind = length(b - *position);
        // With both ends about 1000 from the origin this allows 0.002, which is twenty times
        // leastLength.
        const float rounding = 1e-6f * (length(a) + length(b)); // in large models, and far from the origin
        if (std::fabs(before + behind - edgeLength) > leastLength + rounding)
            return false; // not on the edge
        // A place too close to either end becomes 0, which the next test refuses together with
        // edges that have no length.
        fraction = std::min(before, behind) < leastLength ? 0 : before / edgeLength;
    }
    if (edgeLength < leastLength || fraction == 0)
        return refuse("You can not have two vertices at the same position.");

    changeAll(node, [&](VN_Mesh *mesh) {
        // The fraction is applied to the mesh's own positions, so the vertex lies on the edge even
        // where another definition has a different shape. The edge number found is negative when
        // the edge is stored in the other direction, hence the abs.
        const VN_Vector &from = mesh->vertices[ends.vertex1].position,
                        &to = mesh->vertices[ends.vertex2].position;
        VN_addVertexToMesh(mesh, from + fraction * (to - from),
                           abs(vn_meshFindEdge(mesh, ends.vertex1, ends.vertex2)));
    });
    return true;
}

bool vn_modelRemoveVertex(__VN_GrafNode *node, int vertex)
{
    if (!mayEdit(node))
        return false;
    // The test comes before the change, so a refusal leaves all definitions as they were.
    if (!vn_mayRemoveVertex(shownMesh(node), vertex))
        return refuse("Can not remove it: a polygon would cross itself.");
    vn_printMessage(VN_SEVERITY_MESSAGE, "Removing point #%d", vertex);
    changeAll(node, [=](VN_Mesh *mesh) { vn_removeVertexFromMesh(mesh, vertex); });
    return true;
}

bool vn_modelAddEdge(__VN_GrafNode *node, int a, int b)
{
    if (!mayEdit(node))
        return false;

    // The cut is worked out once, on the shown mesh, and then applied to each definition. It is
    // only used in the default case, when none of the refusals applies.
    vn_PolygonCut cut;
    switch (vn_findPolygonCut(shownMesh(node), a, b, &cut)) {
    case VN_EDGE_EXISTS:
        return refuse("This edge already exists. Can not create a duplicate.");
    case VN_EDGE_APART:
        return refuse("The vertices do not belong to the same polygon.");
    case VN_EDGE_CROSSES:
        return refuse("Can not create an edge that intersects existing edges.");
    case VN_EDGE_OUTSIDE:
        return refuse("This edge is outside the polygon's boundary");
    default:
        vn_printMessage(VN_SEVERITY_MESSAGE, "Creating edge between vertices #%d and #%d", a, b);
        changeAll(node, [&](VN_Mesh *mesh) { vn_cutPolygon(mesh, cut); });
        return true;
    }
}

bool vn_modelRemoveEdge(__VN_GrafNode *node, int edge)
{
    if (!mayEdit(node))
        return false;
    if (!vn_mayRemoveEdge(shownMesh(node), edge))
        return refuse("Can not remove it: a hole would leave its polygon.");
    vn_printMessage(VN_SEVERITY_MESSAGE, "Removing edge #%d", edge);
    // The number belongs to the shown mesh, so the ends are kept to find the same edge in each
    // definition. They are copied because removing the edge changes the records.
    const VN_Edge ends = vn_meshEdge(shownMesh(node), edge);
    changeAll(node, [&](VN_Mesh *mesh) {
        vn_removeEdgeFromMesh(mesh, vn_meshFindEdge(mesh, ends.vertex1, ends.vertex2));
    });
    return true;
}

bool vn_modelAddPolygon(__VN_GrafNode *node, std::vector<int> vertices, const VN_Vector *lone)
{
    if (!mayEdit(node))
        return false;

    const VN_Mesh *shown = shownMesh(node);
    // -1 holds the place of the new vertex during the check, as that vertex doesn't exist yet. It
    // comes last in the polygon, between the last and the first picked vertex.
    if (lone)
        vertices.push_back(-1);
    const int refusal = vn_checkNewPolygon(shown, vertices);
    if (refusal == VN_POLYGON_CLOSED)
        return refuse("Some vertices are complete: no polygon fits there.");
    if (refusal == VN_POLYGON_TWO_LOOPS)
        return refuse("Vertices belong to different cycle (outside/holes)");
    if (refusal == VN_POLYGON_WRONG_WAY)
        return refuse("Ordering of vertices is incorrect");

    // The new vertex is appended, so its number is the present count: with 8 vertices, {2, 5, -1}
    // becomes {2, 5, 8}. This must be read before the change, which raises the count.
    if (lone)
        vertices.back() = shown->nbVertices;
    changeAll(node, [&](VN_Mesh *mesh) {
        // The vertex must exist before the polygon that refers to it is added.
        if (lone)
            VN_addVertexToMesh(mesh, *lone, /*edge=*/-1);
        vn_addPolygonToMesh(mesh, vertices);
    });
    VN_displayStatusMessage("The polygon has been added to the mesh.");
    return true;
}

// ---- Picking

// Gets the place on the line through an edge that is nearest to the line of sight through a pixel. Returns false if the
// two are parallel.
static bool positionUnderPointer(__VN_Grafport *view, const __VN_Model *model, int x, int y,
                                 const VN_Vector &a, const VN_Vector &b, VN_Vector *position)
{
    VN_Vector near, far;
    // The viewport and the projection are recorded in a temporary object, because mapw needs them
    // in that form to turn the pixel into two points on the line of sight.
    const int sight = gl::genobj();
    gl::makeobj(sight);
    gl::viewport(view->viewport.xmin, view->viewport.xmax, view->viewport.ymin, view->viewport.ymax);
    VN_setProjectionMatrix(view);
    gl::closeobj();
    gl::mapw(sight, x, y, &near.x, &near.y, &near.z, &far.x, &far.y, &far.z);
    gl::delobj(sight);

    float inverse[4][4];
    // The ends of the edge are in the model's own space, so the line of sight is brought there
    // too. A placement without an inverse gives no position.
    if (!vn_placementInverse(model->gmat, inverse))
        return false;
    VN_vectorMultiplyMatrix(&near, inverse, &near, 1);
    VN_vectorMultiplyMatrix(&far, inverse, &far, 1);

    // Finds the place s on a + s * along that is nearest to near + t * ray, in doubles as the
    // products lose many digits. For an edge from (0,0,0) to (10,0,0) and a sight line from
    // (4,5,-5) to (4,5,5), d = f = 100, e = 0 and det = 10000, so s = 40 * 100 / 10000 = 0.4 and
    // the position is (4,0,0). s isn't limited to the edge; vn_modelSplitEdge turns down places
    // beyond its ends.
    const VN_Dvector along = toDouble(b) - toDouble(a), ray = toDouble(far) - toDouble(near);
    const VN_Dvector offset = toDouble(near) - toDouble(a);
    // det shrinks to 0 as the lines become parallel. Comparing it with d * f makes the limit
    // independent of the lengths, and the negated test also refuses an edge of length 0 and values
    // that aren't numbers.
    const double d = dot(along, along), e = dot(along, ray), f = dot(ray, ray), det = d * f - e * e;
    if (!(det > 1e-12 * d * f))
        return false;
    *position = toFloat(toDouble(a) + along * ((dot(along, offset) * f - dot(ray, offset) * e) / det));
    return true;
}

// Returns the selected node with the edge under the pointer, or null.
static __VN_GrafNode *pickEdge(__VN_Grafport *view, int *edge)
{
    __VN_GrafNode *node = VN_gLSelectSelected(view, /*onlySelected=*/1);
    return node && VN_graflistHitSelectionOnGrafNode(view, edge, node) ? node : nullptr;
}

// Returns the vertex under the pointer, or -1.
static int pickVertex(__VN_Grafport *view, int x, int y, __VN_GrafNode **node)
{
    constexpr int reach = 100;
    *node = vn_pickSelectedFirst(view);
    // The projection of the node must be ready before VN_hitProjDst can search it. The node may be
    // set even when -1 is returned, so callers must test the vertex first.
    if (!*node || !mayEdit(*node) ||
        !VN_grafnodeInitProjection(view, *node, /*unused=*/0, /*selectedOnly=*/0, /*checkFitting=*/1))
        return -1;

    int former, distance = 0;
    // The hit size is a shared setting. It is widened for this one search and put back at once, so
    // that other picking keeps its own reach.
    VN_getHitSize(&former);
    VN_setHitSize(reach);
    const int vertex = VN_hitProjDst(view, x, y, &distance);
    VN_setHitSize(former);
    return vertex < 0 ? -1 : vertex;
}

void VN_addVrtToMesh(__VN_Grafport *view, int x, int y, int middle)
{
    int edge;
    __VN_GrafNode *node = pickEdge(view, &edge);
    if (!node || !mayEdit(node))
        return;
    // Without a position the edge is split in the middle, wherever on it the pointer was.
    if (middle) {
        vn_modelSplitEdge(node, edge, /*position=*/nullptr);
        return;
    }

    const VN_Mesh *mesh = shownMesh(node);
    const VN_Edge &ends = vn_meshEdge(mesh, edge);
    VN_Vector position;
    if (positionUnderPointer(view, vn_modelOf(node), x, y, mesh->vertices[ends.vertex1].position,
                             mesh->vertices[ends.vertex2].position, &position))
        vn_modelSplitEdge(node, edge, &position);
}

void VN_rmvVrtFromMesh(__VN_Grafport *view, int x, int y)
{
    __VN_GrafNode *node;
    if (const int vertex = pickVertex(view, x, y, &node); vertex >= 0)
        vn_modelRemoveVertex(node, vertex);
}

// ---- Clicks

// Returns the view if the event is a press for this command, or null.
static __VN_Grafport *pressedView(VN_Event *event)
{
    if (event->type != VN_EVENT_VIEW || VN_checkSupra(event, /*allowed=*/-1))
        return nullptr;
    auto *view = static_cast<__VN_Grafport *>(event->data);
    // The list number is checked because a view may have none that is valid.
    return view && view->grafList >= 0 && view->grafList < VN_nbGrafLists ? view : nullptr;
}

// Draws a square on each picked vertex, and lines between them.
static void markPicked(__VN_GrafNode *node, const std::vector<int> &vertices)
{
    // Clears and draws the views without a swap; the marks then go straight into the front buffer,
    // on top of the picture.
    VN_refreshSystem(/*view=*/nullptr, /*list=*/nullptr, VN_REFRESH_CLEAR | VN_REFRESH_GHOSTED);
    gl::frontbuffer(1);
    // The write mask and the colour are kept so that later drawing isn't limited to the planes of
    // the marks.
    const int formerPlanes = gl::getwritemask(), formerColour = gl::getcolor();
    gl::writemask(VN_select7WM); // these planes are cleared before the selection is drawn again
    gl::color(VN_select1WM);
    __VN_Grafport *view = nullptr;
    while (VN_windowGetNextActive(&view)) {
        const int type = view->camera->viewType;
        if ((type > VN_VIEW_PERSPECTIVE && type != VN_VIEW_ORTHOGRAPHIC) ||
            !VN_grafnodeInitProjection(view, node, /*unused=*/0, /*selectedOnly=*/0, /*checkFitting=*/1) ||
            !view->pickProjection)
            continue;

        std::vector<VN_PickPoint> points;
        const VN_PickPoint *first = view->pickProjection->entries, *end = first + view->pickProjection->count;
        // Collects the projected points in the order of picking, as the lines follow that order. A
        // vertex without an entry in this view is left out, and the line joins its neighbours
        // directly.
        for (const int vertex : vertices) {
            const auto isVertex = [=](const VN_PickPoint &point) { return point.index == vertex; };
            if (const VN_PickPoint *point = std::find_if(first, end, isVertex); point != end)
                points.push_back(*point);
        }
        gl::pushviewport();
        gl::pushmatrix();
        const VN_Irect &area = view->viewport;
        gl::viewport(area.xmin, area.xmax, area.ymin, area.ymax);
        // Half a unit more on each side puts whole coordinates at pixel centres: pixels 0 to 99
        // span -0.5 to 99.5, which is 100 units for 100 pixels.
        gl::ortho2(float(area.xmin) - 0.5f, float(area.xmax) + 0.5f, float(area.ymin) - 0.5f,
                   float(area.ymax) + 0.5f);
        for (const VN_PickPoint &point : points)
            gl::rectf(float(point.x - 4), float(point.y - 4), float(point.x + 4), float(point.y + 4));
        gl::bgnclosedline();
        // Passes the address of x as an array of two, so y must directly follow x in VN_PickPoint.
        for (const VN_PickPoint &point : points)
            gl::v2i(&point.x);
        gl::endclosedline();
        gl::popmatrix();
        gl::popviewport();
    }
    gl::writemask(formerPlanes);
    gl::color(formerColour);
    gl::frontbuffer(0);
}

namespace
{
// Marks the picked vertices over the views. The marks are removed however the command ends.
struct PickMarks {
    PickMarks() = default;
    // A copy would draw the views a second time when it is destroyed.
    PickMarks(const PickMarks &) = delete;
    ~PickMarks()
    {
        if (areShown)
            refresh();
    }
    void show(__VN_GrafNode *node, const std::vector<int> &vertices)
    {
        areShown = true;
        markPicked(node, vertices);
    }

  private:
    bool areShown = false;
};
} // namespace

// Waits for the next event. Returns false if it isn't a press in a view; the event is then left to the caller.
static bool waitForPress(VN_Event **event)
{
    // Empty events are skipped. A null event ends the wait like any other event that isn't for a
    // view.
    do
        *event = VN_getEvent();
    while (*event && (*event)->type == VN_EVENT_NONE);
    if (*event && (*event)->type == VN_EVENT_VIEW)
        return true;
    VN_gotcha = 1;
    return false;
}

void VN_doAddVrtToMesh(VN_Event **event)
{
    __VN_Grafport *view = pressedView(*event);
    if (!view)
        return;
    // The right button removes the vertex under the pointer, the middle one halves the edge, and
    // any other adds a vertex where the pointer is.
    if ((*event)->code == VN_buttonRight)
        VN_rmvVrtFromMesh(view, (*event)->x, (*event)->y);
    else
        VN_addVrtToMesh(view, (*event)->x, (*event)->y, (*event)->code == VN_buttonMiddle);
}

// The left button makes a single edge. With the middle button, the next edge continues from its end.
void VN_doAddEdgToMesh(VN_Event **event)
{
    PickMarks marks;
    __VN_GrafNode *node = nullptr;
    int first = -1;
    do {
        __VN_Grafport *view = pressedView(*event);
        // In this kind of loop, continue goes on to the condition, so it waits for the next event
        // and doesn't handle the same one again.
        if (!view)
            continue;
        const int button = (*event)->code;
        if (button == VN_buttonRight) {
            int edge;
            if (__VN_GrafNode *picked = pickEdge(view, &edge))
                vn_modelRemoveEdge(picked, edge);
            continue;
        }

        __VN_GrafNode *picked;
        const int vertex = pickVertex(view, (*event)->x, (*event)->y, &picked);
        // A click that hits no vertex, or a mesh that can't be edited, ends the command; the
        // destructor of marks then cleans the views.
        if (vertex < 0)
            return;
        // The first press only sets the start, whichever button it was. Middle presses on 3, 7 and
        // 9 make the edges 3-7 and 7-9, and a left press on 12 then makes 9-12 and ends the
        // command.
        if (first >= 0) {
            if (picked != node)
                refuse("The vertices must be on the same model.");
            else if (vertex == first)
                refuse("The same vertex can NOT be selected twice.");
            else
                vn_modelAddEdge(node, first, vertex);
            if (button == VN_buttonLeft)
                return;
        }
        // The new vertex becomes the start even if the edge was refused, so the user can go on
        // from there.
        node = picked;
        first = vertex;
        marks.show(node, {first});
    } while (waitForPress(event));
}

// Returns whether there is a polygon that already uses this edge in this direction.
static bool isTaken(const VN_Mesh *mesh, int from, int to)
{
    // The sign tells the direction and 0 means no such edge. If edge 5 runs from vertex 2 to 7,
    // asking for 2 to 7 gives 5 and looks at polygon1, while 7 to 2 gives -5 and looks at
    // polygon2.
    const int edge = vn_meshFindEdge(mesh, from, to);
    if (!edge)
        return false;
    const VN_Edge &record = vn_meshEdge(mesh, edge);
    return (edge > 0 ? record.polygon1 : record.polygon2) != -1;
}

static void addPicked(const __VN_GrafNode *node, int vertex, std::vector<int> &vertices)
{
    const VN_Mesh *mesh = shownMesh(node);
    if (std::find(vertices.begin(), vertices.end(), vertex) != vertices.end()) {
        refuse("This vertex has already been selected.");
    } else if (!vertices.empty() && (isTaken(mesh, vertices.back(), vertex) ||
                                     (vertices.size() >= 2 && isTaken(mesh, vertex, vertices.front())))) {
        refuse("Bad edge orientation");
    } else {
        vertices.push_back(vertex);
        // Names the vertex to pick next: after the first one it asks for #2.
        vn_printMessage(VN_SEVERITY_MESSAGE, "Select vertex #%d of the polygon", int(vertices.size()) + 1);
    }
}

// Closes the polygon with a new vertex under the pointer, at the distance of the camera's interest. The user can drag
// it at once.
static bool closeWithVertex(VN_Event *event, __VN_Grafport *view, __VN_GrafNode *node,
                            const std::vector<int> &vertices)
{
    // A pixel alone has no depth, so the interest supplies it before VN_screenToWorld replaces the
    // position with the point under the pointer.
    VN_Vector position = view->camera->interest;
    float inverse[4][4];
    VN_screenToWorld(view, event->x, event->y, &position);
    if (vn_placementInverse(vn_modelOf(node)->gmat, inverse))
        VN_vectorMultiplyMatrix(&position, inverse, &position, 1);
    if (!vn_modelAddPolygon(node, vertices, &position))
        return false;
    // The added vertex is the last one, so this number is only right after the polygon was
    // accepted.
    VN_dragPoint(event, node, shownMesh(node)->nbVertices - 1);
    return true;
}

// Left presses collect vertices, the middle button closes the polygon and the right one gives up.
// The result is 1 only when the polygon was closed with a new vertex; closing it with the middle
// button returns 0.
int VN_insertMeshPolygon(VN_Event *event)
{
    VN_displayStatusMessage("Select first vertex of the polygon.");
    PickMarks marks;
    std::vector<int> vertices;
    __VN_GrafNode *node = nullptr;
    do {
        __VN_Grafport *view = pressedView(event);
        if (view && event->code == VN_buttonRight) {
            VN_displayStatusMessage("Polygon creation aborted !!!");
            return 0;
        }
        if (view && event->code == VN_buttonMiddle) {
            if (vertices.size() >= 3) {
                vn_modelAddPolygon(node, vertices, /*lone=*/nullptr);
                return 0;
            }
            refuse("A polygon must have at least three vertices.");
        } else if (view) {
            __VN_GrafNode *picked;
            const int vertex = pickVertex(view, event->x, event->y, &picked);
            // Two picked vertices and the new one make the smallest polygon, a triangle. With
            // fewer, a miss is only reported and picking goes on.
            if (vertex < 0 && vertices.size() >= 2)
                return closeWithVertex(event, view, node, vertices);
            if (vertex < 0) {
                refuse("No mesh vertex was selected.");
            } else if (node && picked != node) {
                refuse("This vertex does not belong to the same mesh.");
            } else {
                // The first vertex hit decides the mesh, and the later ones must be on the same
                // node.
                node = picked;
                addPicked(node, vertex, vertices);
            }
        }
        if (!vertices.empty())
            marks.show(node, vertices);
    } while (waitForPress(&event));
    return 0;
}
