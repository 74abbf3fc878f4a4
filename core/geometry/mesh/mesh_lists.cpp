/*
 * Keeps linked lists of a mesh's selected polygons and of their vertices, and gives each listed
 * polygon a frame: a 4x4 matrix of three axes and a centre. VN_meshUpdatePolygonLists frees the
 * old lists, collects the selection and then has the frames computed. Selected polygons that are
 * connected through shared vertices form a group with one frame. The search for a group marks
 * polygons in their own flags, so old marks must be cleared before a new round of searches. The
 * lists own their nodes and sublists, but not the polygons and vertices that data points to.
 */
#include <math.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <vector>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"

// ---- Lists

__VN_MeshListNode *VN_meshAddList(__VN_MeshListNode **list, void *data)
{
    // The sublists aren't set here, so VN_meshFreeList relies on the node being zeroed.
    __VN_MeshListNode *node = static_cast<__VN_MeshListNode *>(VN_calloc(1, sizeof(__VN_MeshListNode)));
    if (!node)
        return nullptr;

    node->data = data;
    node->next = *list;
    // Nodes are added in front, so a list is in reverse order: adding A, B and C gives C, B, A.
    return *list = node;
}

// Walks along the next pointers themselves, so an empty list needs no special case. Afterwards the
// nodes of other belong to this list and must be freed only through it.
void VN_meshConcatList(__VN_MeshListNode **list, __VN_MeshListNode *other)
{
    if (!list)
        return;
    while (*list)
        list = &(*list)->next;
    *list = other;
}

// The head moves on before its node is freed, so *list is null at the end and can be used again.
// Recursion enters the sublists only, so its depth doesn't grow with the length of the list.
void VN_meshFreeList(__VN_MeshListNode **list)
{
    while (__VN_MeshListNode *node = *list) {
        *list = node->next;
        VN_meshFreeList(&node->vertexPolygons);
        VN_meshFreeList(&node->list2);
        free(node);
    }
}

__VN_MeshListNode *VN_meshFindList(__VN_MeshListNode **list, void *data)
{
    __VN_MeshListNode *node = *list;
    // Compares the pointers, not what they point to.
    while (node && node->data != data)
        node = node->next;
    return node;
}

int VN_meshCntList(__VN_MeshListNode **list)
{
    int count = 0;
    for (const __VN_MeshListNode *node = *list; node; node = node->next)
        ++count;
    return count;
}

void *VN_meshFindVertex(__VN_MeshListNode **list, int32_t key)
{
    // The key is compared with the first four bytes of what data points to, so this suits only
    // lists whose elements begin with such a number.
    for (const __VN_MeshListNode *node = *list; node; node = node->next)
        if (memcmp(node->data, &key, sizeof key) == 0)
            return node->data;
    return nullptr;
}

// ---- Connected polygons

void clearTagMark(__VN_MeshListNode *list)
{
    // Marks of polygons outside the list stay as they are.
    for (; list; list = list->next)
        static_cast<VN_Polygon *>(list->data)->flags &= uint16_t(~(VN_POLYGON_WALKED | VN_POLYGON_REACHED));
}

// Returns a new list, which the caller must free, of the unmarked polygons that share a vertex
// with this one.
__VN_MeshListNode *getPolygonNeighbors(VN_Mesh *mesh, VN_Polygon *polygon, int selectedOnly)
{
    vn_meshNeedLinks(mesh);
    __VN_MeshListNode *result = nullptr;
    for (int i = 0; i < polygon->nbNodes; ++i) {
        if (!vn_meshHasVertex(mesh, polygon->nodes[i].vertex))
            continue;
        const VN_Vertex &vertex = mesh->vertices[polygon->nodes[i].vertex];
        for (int k = 0; k < vertex.nbNeighbors; ++k) {
            if (vertex.neighbors[k].polygon == -1)
                continue;
            VN_Polygon &other = mesh->polygons[vertex.neighbors[k].polygon];
            if (other.flags & (VN_POLYGON_WALKED | VN_POLYGON_REACHED) ||
                (selectedOnly && !(other.flags & VN_POLYGON_SELECTED)))
                continue;
            // Marked at once, since a polygon that shares an edge is met again at the edge's other
            // vertex. It also keeps the polygon out of the lists of later calls.
            other.flags |= VN_POLYGON_REACHED;
            VN_meshAddList(&result, &other);
        }
    }
    return result;
}

// A depth-first search with its own stack, since recursion would be as deep as the selection is large.
void getConnectedPolygons(VN_Mesh *mesh, VN_Polygon *polygon, int selectedOnly, __VN_MeshListNode **group)
{
    std::vector<__VN_MeshListNode *> waiting; // the neighbours still to be visited, by level
    const auto visit = [&](VN_Polygon *next) {
        // If the first polygon was walked in an earlier search, the group stays empty.
        // VN_meshGetSelPolCoordSys relies on this to handle each group once.
        if (!next || next->flags & VN_POLYGON_WALKED)
            return;
        next->flags |= VN_POLYGON_WALKED;
        if (!selectedOnly || next->flags & VN_POLYGON_SELECTED)
            VN_meshAddList(group, next);
        // The list may be null. The loop below then just drops this level.
        waiting.push_back(getPolygonNeighbors(mesh, next, selectedOnly));
    };

    visit(polygon);
    while (!waiting.empty()) {
        __VN_MeshListNode *node = waiting.back();
        if (!node) {
            waiting.pop_back();
            continue;
        }
        // The level must move on before visit is called: visit pushes another level, after which
        // back() is a different entry.
        waiting.back() = node->next;
        VN_Polygon *next = static_cast<VN_Polygon *>(node->data);
        free(node);
        visit(next);
    }
}

// ---- Frames

static void setFrame(float frame[4][4], const VN_Vector &x, const VN_Vector &y, const VN_Vector &z,
                     const VN_Vector &centre)
{
    const VN_Vector rows[4] = {x, y, z, centre};
    // The axes and the centre are rows, and the last column is 0, 0, 0, 1, so a point is
    // multiplied as a row vector.
    for (int i = 0; i < 4; ++i) {
        frame[i][0] = rows[i].x;
        frame[i][1] = rows[i].y;
        frame[i][2] = rows[i].z;
        frame[i][3] = i == 3 ? 1.0f : 0.0f;
    }
}

static VN_Vector cornerPosition(const VN_Mesh *mesh, const VN_Polygon &polygon, int corner)
{
    const bool exists = corner < polygon.nbNodes && vn_meshHasVertex(mesh, polygon.nodes[corner].vertex);
    // A missing corner counts as the origin, for instance corner 2 of a polygon with two nodes.
    return exists ? mesh->vertices[polygon.nodes[corner].vertex].position : VN_Vector{0, 0, 0};
}

static VN_Vector betweenCorners(const VN_Mesh *mesh, const VN_Polygon &polygon, int from, int to)
{
    // The vector points towards the corner given as from: with corners at x = 1 and x = 4, it is
    // -3 along x.
    return cornerPosition(mesh, polygon, from) - cornerPosition(mesh, polygon, to);
}

static VN_Vector normalized(VN_Vector v)
{
    VN_vectorNormalize(&v);
    return v;
}

void getPolyCoordSystem(VN_Polygon *polygon, VN_Mesh *mesh, float frame[4][4])
{
    VN_Vector centre;
    // The number comes from the pointer's distance to the array's start, so the polygon must be an
    // element of mesh->polygons, not a copy.
    VN_meshPolygonCentroid(mesh, int(polygon - mesh->polygons), &centre);

    const VN_Vector x = normalized(betweenCorners(mesh, *polygon, /*from=*/0, /*to=*/1));
    setFrame(frame, x, polygon->normal, normalized(cross(x, polygon->normal)), centre);
}

// Returns false if v is perpendicular to the plane
static bool projectOnPlane(const VN_Vector &v, const VN_Vector &normal, VN_Vector *out)
{
    const float height = dot(v, normal);
    if (fabsf(height) <= 0.0001f) {
        *out = v;
        return dot(v, v) > 0;
    }
    *out = v - normal * height;
    // The bound shrinks with the vector, so short edges pass, too. For v = (0.001, 0.001, 0) and
    // the normal (0, 1, 0), the rest is (0.001, 0, 0): its square, 1e-6, is well above 0.0001 *
    // 2e-6.
    return dot(*out, *out) >= 0.0001f * std::min(1.0f, dot(v, v));
}

// Takes the plain mean of the normals and centroids, so a small polygon counts as much as a large
// one. For an empty group, frame isn't written at all.
void vn_meshGroupFrame(__VN_MeshListNode *group, VN_Mesh *mesh, float frame[4][4])
{
    VN_Vector normal = {0, 0, 0}, centre = {0, 0, 0};
    const VN_Polygon *last = nullptr;
    int count = 0;
    for (; group; group = group->next, ++count) {
        last = static_cast<VN_Polygon *>(group->data);
        VN_Vector middle;
        VN_meshPolygonCentroid(mesh, int(last - mesh->polygons), &middle);
        normal += last->normal;
        centre += middle;
    }
    if (!last)
        return;
    normal = normalized(normal * (1.0f / float(count)));
    centre *= 1.0f / float(count);

    // If opposite normals have cancelled each other out, the world's axes stay.
    VN_Vector x = VN_xAxis, y = VN_yAxis, z = VN_zAxis;
    if (dot(normal, normal) >= 0.0001f) {
        VN_Vector edge;
        // The x axis follows the last polygon's first edge, or the line between its corners 0 and
        // 2 if that edge is perpendicular to the mean normal. In a group from
        // getConnectedPolygons, the last node is the polygon where the search began.
        if (projectOnPlane(betweenCorners(mesh, *last, /*from=*/0, /*to=*/1), normal, &edge) ||
            projectOnPlane(betweenCorners(mesh, *last, /*from=*/0, /*to=*/2), normal, &edge)) {
            x = normalized(edge);
            y = normal;
            z = normalized(cross(x, y));
        } else {
            VN_statusDisplayMessage("Unable to project vector into polygon.", VN_SEVERITY_WARNING);
        }
    }
    setFrame(frame, x, y, z, centre);
}

void VN_meshGetSelPolCoordSys(__VN_MeshListNode **polygons, VN_Mesh *mesh)
{
    if (!mesh || !*polygons)
        return;

    float frame[4][4];
    // If the whole mesh is listed, it gets a single frame without a search, even if it consists of
    // separate parts.
    if (VN_meshCntList(polygons) == mesh->nbPolygons) {
        vn_meshGroupFrame(*polygons, mesh, frame);
        for (__VN_MeshListNode *node = *polygons; node; node = node->next)
            memcpy(node->frame, frame, sizeof frame);
        return;
    }

    // Groups have nodes of their own. This table leads from a polygon's number to its node in the
    // caller's list, where the frame belongs.
    std::vector<__VN_MeshListNode *> entry(size_t(mesh->nbPolygons), nullptr);
    const auto entryOf = [&](const __VN_MeshListNode *node) -> __VN_MeshListNode *& {
        return entry[size_t(static_cast<VN_Polygon *>(node->data) - mesh->polygons)];
    };
    for (__VN_MeshListNode *node = *polygons; node; node = node->next)
        entryOf(node) = node;

    // Marks left by an earlier search would make polygons look as if they belonged to a finished
    // group.
    clearTagMark(*polygons);
    for (__VN_MeshListNode *node = *polygons; node; node = node->next) {
        __VN_MeshListNode *group = nullptr;
        getConnectedPolygons(mesh, static_cast<VN_Polygon *>(node->data), /*selectedOnly=*/1, &group);
        if (!group)
            continue; // the polygon belongs to an earlier group
        vn_meshGroupFrame(group, mesh, frame);
        for (__VN_MeshListNode *member = group; member; member = member->next)
            if (entryOf(member))
                memcpy(entryOf(member)->frame, frame, sizeof frame);
        VN_meshFreeList(&group);
    }
}

// ---- The lists of a mesh

void VN_meshGetSelPolInfo(__VN_MeshListNode **polygons, __VN_MeshListNode **vertices, VN_Mesh *mesh)
{
    std::vector<__VN_MeshListNode *> entry; // by vertex; allocated only if something is selected
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        VN_Polygon &polygon = mesh->polygons[i];
        if (!(polygon.flags & VN_POLYGON_SELECTED))
            continue;

        entry.resize(size_t(mesh->nbVertices), nullptr);
        VN_meshAddList(polygons, &polygon);
        // Each vertex gets one node, whose vertexPolygons lists the selected polygons around it.
        // Two quadrilaterals that share an edge give six vertex nodes, two of them with two
        // polygons.
        for (int k = 0; k < polygon.nbNodes; ++k) {
            const int vertex = polygon.nodes[k].vertex;
            if (!vn_meshHasVertex(mesh, vertex))
                continue;
            if (!entry[size_t(vertex)])
                entry[size_t(vertex)] = VN_meshAddList(vertices, &mesh->vertices[vertex]);
            // Still null if the node couldn't be allocated.
            if (entry[size_t(vertex)])
                VN_meshAddList(&entry[size_t(vertex)]->vertexPolygons, &polygon);
        }
    }
}

void VN_meshUpdatePolygonLists(VN_Mesh *mesh)
{
    VN_meshFreeList(&mesh->polygonList);
    VN_meshFreeList(&mesh->vertexList);
    // This adds up flag values, not ones, so the total tells only whether anything is selected.
    const std::vector<size_t> selected = vn_sumByBatch(
        mesh->nbPolygons, 1 << 16, [=](int64_t i) { return mesh->polygons[i].flags & VN_POLYGON_SELECTED; });
    if (selected.back() == 0)
        return;
    VN_meshGetSelPolInfo(&mesh->polygonList, &mesh->vertexList, mesh);
    VN_meshGetSelPolCoordSys(&mesh->polygonList, mesh);
}

void VN_meshCopyPolygonLists(VN_Mesh *from, VN_Mesh *to)
{
    __VN_MeshListNode *old = from->polygonList, *oldVertices = from->vertexList;
    // Detaches the old lists, or the update below would free them before their frames are copied.
    if (from == to)
        from->polygonList = from->vertexList = nullptr;

    VN_meshUpdatePolygonLists(to);
    const __VN_MeshListNode *kept = old;
    // Frames are matched by position in the lists, so both meshes should have the same polygons
    // selected. If one list is longer, its other nodes are left alone.
    for (__VN_MeshListNode *node = to->polygonList; node && kept; node = node->next, kept = kept->next)
        memcpy(node->frame, kept->frame, sizeof node->frame);

    if (from == to) {
        VN_meshFreeList(&old);
        VN_meshFreeList(&oldVertices);
    }
}
