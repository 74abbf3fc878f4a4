// The commands that flag edges of a mesh as selected, visible, hidden, or hard (not smoothed).

#include <stdio.h>
#include <stdlib.h>

#include <utility>
#include <vector>

#include "core/geometry/mesh.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/model/view/pick.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "editor/model/commands.h"
#include "editor/view/pick.h"
#include "editor/view/view.h"
#include "platform/gl/devices.h"

// The left button sets the flag, the middle one clears it and the right one toggles it. Edge
// numbers begin at 1.
static void markEdge(VN_Mesh *mesh, int number, int flag, int button)
{
    VN_Edge &edge = vn_meshEdge(mesh, number);
    if (button == gl::LEFTMOUSE)
        edge.flags |= uint16_t(flag);
    else if (button == gl::MIDDLEMOUSE)
        edge.flags &= uint16_t(~flag);
    else if (button == gl::RIGHTMOUSE)
        edge.flags ^= uint16_t(flag);
    // Hidden and visible exclude each other, so the opposite flag goes whichever button is used.
    // Clearing "hidden" with the middle button thus leaves an edge with neither flag.
    if (flag == VN_EDGE_HIDDEN || flag == VN_EDGE_VISIBLE)
        edge.flags &= uint16_t(~(flag == VN_EDGE_HIDDEN ? VN_EDGE_VISIBLE : VN_EDGE_HIDDEN));
}

// Marks the ends of the edges, computes the normals of marked vertices only, and removes the marks
// again so that they don't leak into a later computation. Vertices shared by several edges are
// simply marked twice.
static void renewNormals(VN_Mesh *mesh, const std::vector<int> &edges)
{
    const auto eachVertex = [&](auto visit) {
        for (const int edge : edges)
            for (const int vertex : {vn_meshEdge(mesh, edge).vertex1, vn_meshEdge(mesh, edge).vertex2})
                if (vertex >= 0)
                    visit(mesh->vertices[vertex]);
    };
    eachVertex([](VN_Vertex &vertex) { vertex.flags |= VN_VERTEX_MARKED; });
    VN_meshComputesVertexNormal(mesh, VN_MESH_MARKED);
    eachVertex([](VN_Vertex &vertex) { vertex.flags &= uint16_t(~VN_VERTEX_MARKED); });
}

static void markEdges(__VN_GrafNode *node, const std::vector<int> &edges, int flag, int button)
{
    __VN_Model *model = vn_modelOf(node);
    // Selecting edges changes no geometry and isn't saved in the history; the other flags are.
    if (flag != VN_EDGE_SELECTED)
        VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);

    // The edges of shapes get the same flags: they are saved, and the deformed mesh is made from them.
    const int nbEdges = static_cast<const VN_Mesh *>(model->definition)->nbEdges;
    int next = 0;
    while (void *geometry = VN_modelNextDefGet(model, &next)) {
        auto *mesh = static_cast<VN_Mesh *>(geometry);
        // Edge numbers only mean the same edges in shapes with equally many edges, so others are
        // left alone.
        if (mesh->nbEdges != nbEdges)
            continue;
        for (const int edge : edges)
            markEdge(mesh, edge, flag, button);
        vn_meshChanged(mesh);
        if (flag == VN_EDGE_HARD_BY_HAND)
            renewNormals(mesh, edges);
    }
    vn_modelMarkChanged(model, VN_CHANGED_TAGS);
    // Hard edges change the normals and therefore how the surface looks. For the other flags, the
    // changed tags are enough.
    if (flag == VN_EDGE_HARD_BY_HAND)
        VN_modelTouchGeometry(model);
}

// Returns null so that a caller can report the reason and give up in one expression.
static __VN_Model *refuse(const char *reason)
{
    VN_statusDisplayMessage(reason, VN_SEVERITY_ERROR);
    return nullptr;
}

static __VN_Model *requireMeshModel(const __VN_GrafNode *node)
{
    if (!node || !node->selected)
        return refuse("An object must be selected.");
    __VN_Model *model = vn_modelOf(node);
    return model && model->type == VN_MODELTYPE_MESH && model->definition
               ? model
               : refuse("The model must be a polygon mesh.");
}

// Flags the one edge under the cursor. Without an event, a view or a picked node it returns
// silently; the event's code is the button that decides between setting, clearing and toggling.
void VN_mtrEdge(VN_Event *event, int edgeFlag)
{
    auto *view = event ? static_cast<__VN_Grafport *>(event->data) : nullptr;
    __VN_GrafNode *node = view ? vn_pickSelectedFirst(view) : nullptr;
    __VN_Model *model = node ? requireMeshModel(node) : nullptr;
    if (!model)
        return;

    int edge = 0;
    if (!VN_graflistHitSelectionOnGrafNode(view, &edge, node) || edge < 1 ||
        edge > static_cast<const VN_Mesh *>(model->definition)->nbEdges)
        return VN_statusDisplayMessage("An edge must be selected.", VN_SEVERITY_WARNING);

    markEdges(node, {edge}, edgeFlag, event->code);
    char text[64];
    snprintf(text, sizeof text, "Edge # %d has been selected.", edge);
    VN_statusDisplayMessage(text, VN_SEVERITY_STATUS);
}

// Flags the edges that have both ends in the rectangle. With a box from 10 to 50 on both axes, an
// edge from (20, 20) to (60, 20) is left out, although it crosses the box.
void VN_mtrRectEdge(VN_Event *event, int edgeFlag)
{
    auto *view = event ? static_cast<__VN_Grafport *>(event->data) : nullptr;
    if (!view)
        return;
    int left, right, bottom, top;
    VN_screenRectangleGet(view, &left, &right, &bottom, &top);
    const VN_GrafList *list = vn_viewGrafList(view);
    if (!list || list->multiSelect) {
        refuse("A box selects edges in single selection mode only.");
        return;
    }
    __VN_Model *model = requireMeshModel(list->lastSelected);
    if (!model || !VN_grafnodeInitProjection(view, list->lastSelected, /*unused=*/0, /*selectedOnly=*/0,
                                             /*checkFitting=*/1))
        return;

    const auto *mesh = static_cast<const VN_Mesh *>(model->definition);
    // Vertices that have no entry in the projection stay outside, and so do their edges.
    std::vector<bool> inside(mesh->nbVertices);
    for (int i = 0; i < view->pickProjection->count; ++i) {
        const VN_PickPoint &point = view->pickProjection->entries[i];
        if (point.index >= 0 && point.index < mesh->nbVertices)
            inside[point.index] = point.x >= left && point.x <= right && point.y >= bottom && point.y <= top;
    }
    // The entries are reached through the projection and have to be freed first. Both pointers
    // become null, so the view keeps none to freed memory.
    free(std::exchange(view->pickProjection->entries, nullptr));
    free(std::exchange(view->pickProjection, nullptr));

    std::vector<int> edges;
    // Counts from 1 to `nbEdges` inclusive, as edges are numbered that way. Edges with a negative
    // vertex are skipped before `inside` is read.
    for (int number = 1; number <= mesh->nbEdges; ++number) {
        const VN_Edge &edge = vn_meshEdge(mesh, number);
        if (edge.vertex1 >= 0 && edge.vertex2 >= 0 && inside[edge.vertex1] && inside[edge.vertex2])
            edges.push_back(number);
    }
    markEdges(list->lastSelected, edges, edgeFlag, event->code);
}
