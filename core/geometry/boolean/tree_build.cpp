// Converts meshes to faces, and faces to binary space partition trees.

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <vector>

#include "core/geometry/boolean/tree.h"
#include "core/geometry/flat_polygon.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"

// ---- Faces of a mesh

// Returns false if the face has no area. Its plane is then one of those that contain it
static bool setPlane(csg_face *face)
{
    // Gathered in one pass over the edges: twice the area vector of all contours, the sum of the
    // first contour's start vertices, and the longest edge for faces without area.
    VN_Dvector normal = {0, 0, 0}, middle = {0, 0, 0}, longest = {0, 0, 0};
    const auto positionOf = [](const VN_BoolVertex *vertex) {
        return VN_Dvector{vertex->position[0], vertex->position[1], vertex->position[2]};
    };
    // Taking positions relative to a vertex of the face keeps the products below small, so that
    // less precision is lost far from the origin.
    const VN_Dvector origin = positionOf(vn_startOf(face->contours->edges));
    int count = 0;
    for (const VN_BoolContour *contour = face->contours; contour; contour = contour->next)
        vn_eachNode(contour->edges, [&](const edge_list *node) {
            const VN_Dvector from = positionOf(vn_startOf(node)) - origin,
                             to = positionOf(vn_endOf(node)) - origin;
            // A unit square in the xy plane that starts at its corner gives 0 + 1 + 1 + 0 along z.
            // The length of the sum is twice the area.
            normal += cross(from, to);
            if (dot(to - from, to - from) > dot(longest, longest))
                longest = to - from;
            if (contour == face->contours) {
                middle += from;
                ++count;
            }
        });
    // The limit grows with the square of the longest edge, so it doesn't depend on the size of the
    // face. With a longest edge of 2 it is 4e-9. If all vertices coincide, 0 > 0 is false and the
    // face has no area.
    const bool hasArea = length(normal) > 1e-9 * dot(longest, longest);
    // The axis is the one of x and y along which the edge extends less, so the product can't
    // vanish for a real edge. An edge (0, 0, 1) is crossed with y and gives (-1, 0, 0).
    if (!hasArea)
        normal = cross(longest, std::fabs(longest.x) < std::fabs(longest.y) ? VN_Dvector{1, 0, 0}
                                                                            : VN_Dvector{0, 1, 0});
    // The lower bound avoids a division by zero. A zero normal stays zero.
    normal = normal * (1 / std::max(length(normal), 1e-300));
    face->plane[0] = normal.x;
    face->plane[1] = normal.y;
    face->plane[2] = normal.z;
    // The plane passes through the mean of the first contour's vertices, which spreads the error
    // if the vertices don't quite lie in one plane.
    face->plane[3] = -dot(normal, origin + middle * (1.0 / count));
    return hasArea;
}

static bool isFlat(const csg_face *face)
{
    // The plane must have been set before. Vertices of all contours are measured, not only those
    // of the first.
    bool flat = true;
    for (const VN_BoolContour *contour = face->contours; contour; contour = contour->next)
        vn_eachNode(contour->edges, [&](const edge_list *node) {
            flat &= std::fabs(vn_distance(face->plane, vn_startOf(node)->position)) < 2e-5;
        });
    return flat;
}

static VN_BoolCorner cornerOf(const VN_Node &node)
{
    return {{node.normal.x, node.normal.y, node.normal.z}, node.u, node.v, node.color};
}

// Finds or makes the record for each edge of a mesh, also where corners have no valid edge
class MeshEdges
{
  public:
    // Entry 0 stays unused because 0 means "no edge" in a node. Without an edge array the size is
    // 1, so that at() treats every edge number as invalid. The records are held by reference and
    // must outlive this object.
    MeshEdges(const VN_Mesh *mesh, const std::vector<VN_BoolVertex *> &records)
        : mesh(mesh), vertices(records), edges(mesh->edges ? size_t(mesh->nbEdges) + 1 : 1)
    {
    }

    // Returns the edge, and the side on which the polygon runs along it
    std::pair<VN_BoolEdge *, int> at(const VN_Node &from, const VN_Node &to)
    {
        // Both nodes need a vertex with a record. A node with vertex -1 would become a huge index
        // here.
        VN_BoolVertex *const start = vertices[size_t(from.vertex)], *const end = vertices[size_t(to.vertex)];
        if (!from.edge || size_t(abs(from.edge)) >= edges.size())
            return {add(start, end, /*flags=*/0), 0};
        VN_BoolEdge *&edge = edges[size_t(abs(from.edge))];
        if (!edge) {
            const VN_Edge &own = vn_meshEdge(mesh, from.edge);
            // An edge with a polygon missing on one side goes through add(), where it can meet
            // other open edges in the same place. One with two polygons needs no such search.
            edge = own.polygon1 == -1 || own.polygon2 == -1 ? add(start, end, own.flags)
                                                            : vn_newBoolEdge(start, end);
            edge->flags = int16_t(own.flags);
        }
        // The polygon that runs from vertex[0] to vertex[1] has side 0, its neighbour in the
        // opposite direction side 1. For an edge made from 5 to 8, a polygon running from 8 to 5
        // gets side 1.
        const int side = edge->vertex[0] == start ? 0 : 1;
        // A side can be used once. If it is taken, or if the ends don't match the record, the
        // polygon gets an open edge of its own with the same flags.
        if (edge->node[side] || edge->vertex[side] != start || edge->vertex[1 - side] != end)
            return {add(start, end, uint16_t(edge->flags)), 0};
        return {edge, side};
    }

    VN_BoolVertex *vertexOf(const VN_Node &node) const { return vertices[size_t(node.vertex)]; }

  private:
    // Open edges may lie in the same place. They become siblings, so that they are split together.
    VN_BoolEdge *add(VN_BoolVertex *from, VN_BoolVertex *to, uint16_t flags)
    {
        VN_BoolEdge *made = vn_newBoolEdge(from, to);
        made->flags = int16_t(flags);
        // The smaller number goes into the upper half of the key, so the direction doesn't matter:
        // 3 to 7 and 7 to 3 both give 3 << 32 | 7.
        const auto [entry, isNew] = open.try_emplace(uint64_t(std::min(from->number, to->number)) << 32 |
                                                         uint64_t(std::max(from->number, to->number)),
                                                     made);
        // An edge counts as border until a second one turns up between the same vertices. Then
        // neither of them does. Later ones are joined to the first, which stays in the map.
        made->isBorder = isNew;
        if (!isNew && from != to) {
            entry->second->isBorder = false;
            vn_joinSiblings(made, entry->second);
        }
        return made;
    }

    const VN_Mesh *mesh;
    const std::vector<VN_BoolVertex *> &vertices;
    std::vector<VN_BoolEdge *> edges;
    std::unordered_map<uint64_t, VN_BoolEdge *> open;
};

// Builds the list of faces for one operand. The edge records last for the whole mesh, so that
// neighbouring polygons meet at the same record, while corners, next and diagonals are only valid
// for one polygon.
class FaceMaker
{
  public:
    FaceMaker(const VN_Mesh *mesh, int operand, const std::vector<VN_BoolVertex *> &vertices)
        : mesh(mesh), operand(operand), edges(mesh, vertices)
    {
    }

    // Adds a polygon. If it isn't flat, it is added as triangles with the polygon's id, so that they can be joined
    // again.
    void add(const VN_Polygon &polygon)
    {
        csg_face *face = newFace(polygon);
        VN_BoolContour **contour = &face->contours;
        // Holds for each node the node that follows it in its loop, for a single loop of four 1,
        // 2, 3, 0. edgeBetween() uses it to tell sides of the polygon from diagonals.
        next.assign(size_t(polygon.nbNodes), -1);
        const bool isWhole = vn_eachLoop(polygon, [&](int start, int end) {
            corners.clear();
            for (int i = start; i <= end; ++i) {
                corners.push_back(i);
                next[size_t(i)] = i < end ? i + 1 : start;
            }
            // A loop that has collapsed leaves no contour. The others are linked in the order of
            // the polygon's loops.
            if (edge_list *ring = makeRing(polygon, face)) {
                *contour = vn_createContour(ring);
                contour = &(*contour)->next;
            }
            // False while the face has no contour, that is if the first loop has collapsed.
            return face->contours != nullptr;
        });
        if (!isWhole || !face->contours)
            return;
        face->isThin = !setPlane(face);
        // The polygon is only cut if it has an area and isn't flat. If it can't be cut, it stays
        // whole in spite of this.
        if (face->isThin || isFlat(face) || !cutter.cut(mesh, polygon))
            return append(face);

        if (vn_bool.isDelaunay)
            vn_makeDelaunay(mesh, polygon, cutter.triangles);
        // This comes before the triangles are made because they use the records of the polygon's
        // sides again, and at() hands out a side only while it has no node.
        vn_discardFace(face);
        // Diagonals are found by node index, which means something else in the next polygon.
        diagonals.clear();
        for (const VN_Itriangle &triangle : cutter.triangles) {
            csg_face *piece = newFace(polygon);
            corners = {triangle.a, triangle.b, triangle.c};
            if (edge_list *ring = makeRing(polygon, piece)) {
                piece->contours = vn_createContour(ring);
                piece->isThin = !setPlane(piece);
                append(piece);
            }
        }
    }

    csg_face *first = nullptr;

  private:
    csg_face *newFace(const VN_Polygon &polygon)
    {
        csg_face *face = vn_createBoolFace(nullptr);
        // The polygon must be an element of mesh->polygons, since its index is taken from its
        // address. Bit 30 separates the operands: polygon 4 gets 5 in the first and 1073741829 in
        // the second.
        face->id = int32_t(&polygon - mesh->polygons) + 1 + (operand ? 1 << 30 : 0);
        face->flags = polygon.flags;
        face->material = polygon.material;
        face->operand = int8_t(operand);
        face->status = VN_UNCLASSIFIED;
        return face;
    }

    void append(csg_face *face)
    {
        // The box is that of the first contour alone.
        vn_contourBox(face->contours->edges, face->bbMin, face->bbMax);
        face->prev = last;
        (last ? last->next : first) = face;
        last = face;
    }

    std::pair<VN_BoolEdge *, int> edgeBetween(const VN_Polygon &polygon, int from, int to)
    {
        if (next[size_t(from)] == to)
            return edges.at(polygon.nodes[from], polygon.nodes[to]);
        VN_BoolVertex *start = edges.vertexOf(polygon.nodes[from]);
        VN_BoolVertex *end = edges.vertexOf(polygon.nodes[to]);
        // Two triangles run along a diagonal in opposite directions. If a square is cut into 0, 1,
        // 2 and 0, 2, 3, the first triangle makes the diagonal from 2 to 0, and the second finds
        // it when it asks for 0 to 2.
        for (const Diagonal &diagonal : diagonals)
            if (const int side = diagonal.edge->vertex[0] == start ? 0 : 1;
                diagonal.from == to && diagonal.to == from && !diagonal.edge->node[side])
                return {diagonal.edge, side};
        VN_BoolEdge *edge = vn_newBoolEdge(start, end);
        edge->onCut = true;
        diagonals.push_back({from, to, edge});
        return {edge, 0};
    }

    // Returns null if fewer than three sides are left because vertices coincide
    edge_list *makeRing(const VN_Polygon &polygon, csg_face *face)
    {
        edge_list *ring = nullptr;
        int count = 0;
        for (size_t i = 0; i < corners.size(); ++i) {
            const int from = corners[i], to = corners[i + 1 < corners.size() ? i + 1 : 0];
            const auto [edge, side] = edgeBetween(polygon, from, to);
            // Different mesh vertices can have the same record if they lie in the same place. A
            // side between them has no length and is left out.
            if (edge->vertex[0] == edge->vertex[1])
                continue;
            edge_list *node = vn_createEdgeNode(edge, side);
            vn_setEdgeFace(node, face);
            vn_cornerAtStart(node) = cornerOf(polygon.nodes[from]);
            vn_cornerAtEnd(node) = cornerOf(polygon.nodes[to]);
            ++count;
            // The first node must come linked to itself, because ring->prev is used for the second
            // one. Each further node is put before the first, which is the end of the ring.
            if (!ring) {
                ring = node;
                continue;
            }
            node->prev = ring->prev;
            node->next = ring;
            ring->prev->next = node;
            ring->prev = node;
        }
        if (count > 2)
            return ring;
        // The two sides left run there and back between the same vertices. A single side can't
        // remain, as the loop returns to where it started.
        if (count == 2)
            vn_closeSliver(ring, ring->next);
        return nullptr;
    }

    struct Diagonal {
        int from, to;
        VN_BoolEdge *edge;
    };

    const VN_Mesh *mesh;
    int operand;
    MeshEdges edges;
    VN_PolygonCutter cutter;
    std::vector<int> corners, next;
    std::vector<Diagonal> diagonals;
    csg_face *last = nullptr;
};

csg_face *vn_generateFaceList(VN_Mesh *mesh, int operand, const float matrix[4][4],
                              const float normalMatrix[4][4])
{
    vn_meshNeedLinks(mesh);
    // The second operand is transformed in place, so the caller's mesh changes. A matrix that
    // mirrors, such as a scale of -1 along x, has a negative determinant and would turn the faces
    // inside out without the inversion.
    if (operand == 1 && matrix) {
        VN_meshTransform(mesh, matrix, normalMatrix);
        if (VN_matrixDeterminant3(matrix) < 0)
            vn_meshInverse(mesh);
    }

    constexpr double farthest = 129; // vertices farther away are dropped: see vn_largestCoordinate
    std::vector<VN_BoolVertex *> vertices(size_t(mesh->nbVertices));
    for (int i = 0; i < mesh->nbVertices; ++i) {
        const VN_Vector &position = mesh->vertices[i].position;
        const double scaled[3] = {position.x * vn_bool.scale, position.y * vn_bool.scale,
                                  position.z * vn_bool.scale};
        // The comparison is negated so that NaN fails it. std::max may still pass over a NaN in y
        // or z, since comparisons with it are false, but then the sum isn't finite either.
        if (!(std::max({std::fabs(scaled[0]), std::fabs(scaled[1]), std::fabs(scaled[2])}) < farthest) ||
            !std::isfinite(scaled[0] + scaled[1] + scaled[2]))
            continue;
        // An entry stays null if its vertex was rejected. Vertices for which a record is found
        // share it, so that edges can compare vertices by pointer.
        VN_BoolVertex *&vertex = vertices[size_t(i)];
        vertex = vn_findBoolVertex(scaled);
        if (vertex)
            vertex->isShared = true;
        else
            vertex = vn_newBoolVertex(scaled);
    }

    FaceMaker maker(mesh, operand, vertices);
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        // One rejected vertex drops the whole polygon. The index is checked before it is used, and
        // nodes with vertex -1 pass because they refer to no vertex.
        if (std::all_of(polygon.nodes, polygon.nodes + polygon.nbNodes, [&](const VN_Node &node) {
                return node.vertex == -1 ||
                       (vn_meshHasVertex(mesh, node.vertex) && vertices[size_t(node.vertex)]);
            }))
            maker.add(polygon);
    }
    return maker.first;
}

void vn_markSeams(csg_face *faces, VN_EdgeFlag flag)
{
    for (const csg_face *face = faces; face; face = face->next)
        vn_eachNode(face, [flag](const edge_list *node) {
            // An edge without siblings points to itself.
            if (node->edge->sibling != node->edge)
                node->edge->flags |= flag;
        });
}

void vn_computeFaceGroupSize(VN_FaceGroup *group)
{
    // The boxes of the faces must be up to date. For an empty group the box keeps its old values.
    const csg_face *face = group->faces;
    if (!face)
        return;
    std::copy(face->bbMin, face->bbMin + 3, group->bbMin);
    std::copy(face->bbMax, face->bbMax + 3, group->bbMax);
    while ((face = face->next))
        for (int k = 0; k < 3; ++k) {
            group->bbMin[k] = std::min(group->bbMin[k], face->bbMin[k]);
            group->bbMax[k] = std::max(group->bbMax[k], face->bbMax[k]);
        }
}

// ---- Trees

// Adds an entry to the list of the faces around a region.
static void addToRegion(VN_FaceListEntry *entry, bsp_tree *leaf)
{
    // The entry must not be in another list that is still needed, as its links are overwritten.
    // Adding C to A, B gives A, C, B.
    entry->leaf = leaf;
    entry->prev = entry->next = nullptr;
    VN_FaceListEntry *first = leaf->faces; // the face that has made the region stays first
    if (first) {
        entry->prev = first;
        entry->next = first->next;
        if (first->next)
            first->next->prev = entry;
        first->next = entry;
    } else {
        leaf->faces = entry;
    }
}

VN_FaceListEntry *vn_enterRegion(bsp_tree *leaf, csg_face *face, bsp_tree *node)
{
    // The caller must store the result as the face's frontEntry or backEntry. distribute() relies
    // on this to tell which side of the face touches the region.
    auto *entry = vn_newRecord<VN_FaceListEntry>();
    entry->face = face;
    entry->node = node;
    addToRegion(entry, leaf);
    return entry;
}

static void leaveRegion(VN_FaceListEntry *entry)
{
    if (entry->prev)
        entry->prev->next = entry->next;
    else
        entry->leaf->faces = entry->next;
    if (entry->next)
        entry->next->prev = entry->prev;
}

static csg_face *chooseSplitter(csg_face *faces)
{
    // Thin faces are passed over since their plane is only one of many. If all faces are thin, the
    // first one is used, so that each round of vn_buildBsp() uses up a face.
    csg_face *chosen = faces;
    double best = 0;
    for (csg_face *face = faces; face; face = face->next)
        for (int k = 0; k < 3 && !face->isThin; ++k)
            if (face->bbMax[k] - face->bbMin[k] > best) {
                best = face->bbMax[k] - face->bbMin[k];
                chosen = face;
                break;
            }
    return chosen;
}

static bsp_tree *makeNode(csg_face *face, int status)
{
    auto *node = vn_newRecord<bsp_tree>();
    std::copy(face->plane, face->plane + 4, node->plane);
    // The region that a face's normal points to is outside, the one behind it inside. The face
    // must have been unlinked before, as it starts the node's own list.
    node->front = vn_createRegBspNode(VN_REGION_OUTSIDE);
    node->back = vn_createRegBspNode(VN_REGION_INSIDE);
    node->coplanar = face;
    face->status = int8_t(status);
    face->frontEntry = vn_enterRegion(node->front, face, node);
    face->backEntry = vn_enterRegion(node->back, face, node);
    return node;
}

static void addCoplanar(bsp_tree *node, csg_face *face, int status)
{
    csg_face *first = node->coplanar;
    face->status = int8_t(status);
    face->frontEntry = face->backEntry = nullptr;
    if (!first)
        return vn_pushFace(node->coplanar, face);
    face->prev = first;
    face->next = first->next;
    if (first->next)
        first->next->prev = face;
    first->next = face;
    // If the normals are opposite, the region in front of the first face is behind this one, so
    // the entries are exchanged. The first face's entries tell which regions these are.
    const bool isTurned = vn_cosineOf(face->plane, first->plane) < 0;
    bsp_tree *const front = first->frontEntry ? first->frontEntry->leaf : nullptr,
                    *const back = first->backEntry ? first->backEntry->leaf : nullptr;
    if (front)
        (isTurned ? face->backEntry : face->frontEntry) = vn_enterRegion(front, face, node);
    if (back)
        (isTurned ? face->frontEntry : face->backEntry) = vn_enterRegion(back, face, node);
}

// After a region was split, moves the faces around it to its halves. Faces that the plane crosses are split.
static void distribute(VN_FaceListEntry *entries, bsp_tree *node)
{
    for (VN_FaceListEntry *entry = entries, *next; entry; entry = next) {
        // Read first, because addToRegion() overwrites the links of the entry.
        next = entry->next;
        csg_face *face = entry->face;
        VN_FaceListEntry *csg_face::*const thisSide =
            face->frontEntry == entry ? &csg_face::frontEntry : &csg_face::backEntry;
        VN_FaceListEntry *csg_face::*const otherSide =
            thisSide == &csg_face::frontEntry ? &csg_face::backEntry : &csg_face::frontEntry;
        const int side = vn_whichSide(face, node);
        if (side == VN_IN_FRONT || side == VN_BEHIND) {
            addToRegion(entry, side == VN_IN_FRONT ? node->front : node->back);
        } else if (side == VN_SPANNING) {
            // Only the region on this side was split. The region beyond the face is still whole,
            // so all pieces enter it, and the old entry leaves it once its leaf is no longer
            // needed.
            VN_FaceListEntry *const beyond = face->*otherSide;
            csg_face *pieces[2];
            csg_face *&list = entry->node->coplanar;
            // The pieces take the place of the face between these neighbours, in the list of the
            // node whose plane contains them.
            csg_face *const before = face->prev, *const after = face->next;
            vn_unlinkFace(list, face);
            vn_splitFace(node, face, &pieces[0], &pieces[1]);
            csg_face *last = before;
            for (int half : {0, 1})
                for (csg_face *piece = pieces[half], *following; piece; piece = following) {
                    following = piece->next;
                    piece->prev = last;
                    (last ? last->next : list) = piece;
                    last = piece;
                    piece->*thisSide =
                        vn_enterRegion(half == 0 ? node->front : node->back, piece, entry->node);
                    piece->*otherSide = beyond ? vn_enterRegion(beyond->leaf, piece, entry->node) : nullptr;
                }
            (last ? last->next : list) = after;
            if (after)
                after->prev = last;
            if (beyond)
                leaveRegion(beyond);
        } else {
            // The face lies in the plane. Its front or back, whichever faced the old region, now faces one of the
            // halves.
            const bool looksAlong = vn_cosineOf(face->plane, node->plane) > 0;
            // A face with the node's direction goes to the front half if its front touched the
            // region, otherwise to the back half. For a turned face it is the other way round.
            addToRegion(entry, looksAlong == (thisSide == &csg_face::frontEntry) ? node->front : node->back);
        }
    }
}

bsp_tree *vn_buildBsp(bsp_tree *tree, VN_FaceGroup *group, int status)
{
    if (!group || !group->faces)
        return nullptr;

    // Holds the address of the pointer to a node, not the node, so that a leaf can be replaced by
    // the node that splits it.
    struct Task {
        bsp_tree **where;
        csg_face *faces;
    };
    std::vector<Task> tasks = {{&tree, group->faces}};
    // The tree takes over the faces. The group is left empty.
    group->faces = nullptr;
    while (!tasks.empty()) {
        Task task = tasks.back();
        tasks.pop_back();
        bsp_tree *node = *task.where;
        VN_FaceListEntry *regionFaces = nullptr;
        if (!node || node->isLeaf) {
            // The faces around the region must be fetched before the leaf is replaced. They are
            // null if an existing node is only passed through, and distribute() then does nothing.
            regionFaces = node ? node->faces : nullptr;
            csg_face *splitter = chooseSplitter(task.faces);
            vn_unlinkFace(task.faces, splitter);
            *task.where = node = makeNode(splitter, status);
        }

        csg_face *front = nullptr, *back = nullptr;
        while (csg_face *face = task.faces) {
            vn_unlinkFace(task.faces, face);
            const int side = vn_whichSide(face, node);
            if (side == VN_ON_PLANE) {
                addCoplanar(node, face, status);
            } else if (side == VN_IN_FRONT) {
                vn_pushFace(front, face);
            } else if (side == VN_BEHIND) {
                vn_pushFace(back, face);
            } else if (side == VN_SPANNING) {
                vn_eachPiece(node, face, [&](csg_face *piece, bool isInFront) {
                    vn_pushFace(isInFront ? front : back, piece);
                });
            } else {
                vn_dropFace(face);
            }
        }
        distribute(regionFaces, node);
        // A side without faces gets no task, so its leaf remains a region.
        if (back)
            tasks.push_back({&node->back, back});
        if (front)
            tasks.push_back({&node->front, front});
    }
    return tree;
}
