// Finds out on which side of a plane vertices, boxes and faces lie, and splits faces by planes.

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/geometry/boolean/tree.h"

// Within this distance, a point counts as on a plane
static constexpr double onPlane = 5e-5;

using Position = double[3];

static double distance2(const Position &a, const Position &b)
{
    const double x = a[0] - b[0], y = a[1] - b[1], z = a[2] - b[2];
    return x * x + y * y + z * z;
}

// ---- Sides

static bool isOfCoplanarFace(const bsp_tree *node, const VN_BoolVertex *vertex)
{
    bool isCorner = false;
    for (const csg_face *face = node->coplanar; face && !isCorner; face = face->next)
        if (vn_isNear(face, vertex->position, vertex->position))
            vn_eachNode(face, [&](const edge_list *edgeNode) { isCorner |= vn_startOf(edgeNode) == vertex; });
    return isCorner;
}

// Remembers the answer in the vertex for one node at a time; asking about another node overwrites
// side and distance. crossing() reads the distances left here, and writes the same fields to put
// its vertex on the plane without measuring.
int vn_vertexSide(bsp_tree *node, VN_BoolVertex *vertex)
{
    if (vertex->lastNode == node)
        return vertex->side;
    double distance = vn_distance(node->plane, vertex->position);
    int side = distance > onPlane ? VN_IN_FRONT : distance < -onPlane ? VN_BEHIND : VN_ON_PLANE;
    // Vertices of coplanar faces count as on the plane, even if a cut has moved them; it moves them by no more than
    // this.
    if (side != VN_ON_PLANE && std::fabs(distance) < 2 * vn_cutDistance && isOfCoplanarFace(node, vertex))
        side = VN_ON_PLANE;
    vertex->lastNode = node;
    vertex->distance = side == VN_ON_PLANE ? 0 : distance;
    vertex->side = int8_t(side);
    return side;
}

// Takes the box corner lowest along the normal and the one highest. For the plane (1, 0, 0, -2)
// and x from 3 to 5 they give 1 and 3, so the box is in front. VN_SPANNING here means no more than
// undecided: a box that touches the plane gets it too.
int vn_boxSide(const double (&low)[3], const double (&high)[3], const double (&plane)[4])
{
    double nearest = plane[3], farthest = plane[3];
    for (int k = 0; k < 3; ++k) {
        const bool rises = plane[k] > 0;
        nearest += plane[k] * (rises ? low : high)[k];
        farthest += plane[k] * (rises ? high : low)[k];
    }
    return nearest >= onPlane ? VN_IN_FRONT : farthest <= -onPlane ? VN_BEHIND : VN_SPANNING;
}

// The box settles the cheap cases; otherwise the corners of the first contour decide, and holes
// aren't looked at.
int vn_whichSide(csg_face *face, bsp_tree *node)
{
    const int boxSide = vn_boxSide(face->bbMin, face->bbMax, node->plane);
    if (boxSide != VN_SPANNING)
        return boxSide;
    const edge_list *first = face->contours ? face->contours->edges : nullptr;
    if (!first)
        return VN_DEGENERATE;
    int side = VN_ON_PLANE;
    const edge_list *edgeNode = first;
    do {
        const int own = vn_vertexSide(node, vn_startOf(edgeNode));
        // Corners on the plane don't count: on, front, on gives front. Two corners on opposite
        // sides end the search.
        if (own != VN_ON_PLANE && side != VN_ON_PLANE && own != side)
            return VN_SPANNING;
        side = own != VN_ON_PLANE ? own : side;
        edgeNode = edgeNode->next;
    } while (edgeNode != first);
    return side;
}

// ---- Edges

void vn_setEdgeFace(edge_list *node, csg_face *face)
{
    node->edge->face[node->side] = face;
    node->edge->node[node->side] = node;
}

static VN_BoolCorner between(const VN_BoolCorner &a, const VN_BoolCorner &b, double fraction)
{
    const auto mix = [t = float(fraction)](float x, float y) { return x + t * (y - x); };
    VN_BoolCorner mixed = {{}, mix(a.u, b.u), mix(a.v, b.v), a.color};
    for (int k = 0; k < 3; ++k)
        mixed.normal[k] = mix(a.normal[k], b.normal[k]);
    // Colours are mixed byte by byte and rounded: 10 and 20 at a quarter give 12.5, stored as 13.
    if (a.color != b.color) {
        mixed.color = 0;
        for (int shift = 0; shift < 32; shift += 8)
            mixed.color |=
                uint32_t(mix(float(a.color >> shift & 0xff), float(b.color >> shift & 0xff)) + 0.5f) << shift;
    }
    return mixed;
}

static void insertAfter(edge_list *node, edge_list *made)
{
    made->prev = node;
    made->next = node->next;
    node->next->prev = made;
    node->next = made;
}

// Splits the edge and its siblings at the vertex, in place: an old edge keeps the part from
// vertex[0], and a new one takes the rest. Siblings run the same way, so one fraction serves the
// whole ring. Returns the new part of `edge`.
VN_BoolEdge *vn_splitEdge(VN_BoolEdge *edge, VN_BoolVertex *vertex)
{
    const double squaredDistance = distance2(edge->vertex[0]->position, vertex->position),
                 squaredLength = distance2(edge->vertex[0]->position, edge->vertex[1]->position);
    const double fraction = squaredLength > 0 ? std::min(std::sqrt(squaredDistance / squaredLength), 1.0) : 0;
    VN_BoolEdge *first = nullptr, *old = edge;
    vertex->isShared = true;
    do {
        VN_BoolEdge *made = vn_newBoolEdge(vertex, old->vertex[1]);
        made->flags = old->flags;
        made->onCut = old->onCut;
        made->isBorder = old->isBorder;
        made->isMet = old->isMet;
        old->vertex[1] = vertex;
        for (int side : {0, 1}) {
            const VN_BoolCorner middle = between(old->corner[side][0], old->corner[side][1], fraction);
            made->corner[side][0] = middle;
            made->corner[side][1] = old->corner[side][1];
            old->corner[side][1] = middle;
            edge_list *node = old->node[side];
            if (!node)
                continue;
            csg_face *face = old->face[side];
            // Side 1 runs from vertex[1] to vertex[0], so its ring meets the new part first. With
            // A-B split at M, side 0 reads A-M, M-B and side 1 reads B-M, M-A; in both, `node`
            // comes first and `second` after it.
            edge_list *second = vn_createEdgeNode(side == 0 ? made : old, side);
            node->edge = side == 0 ? old : made;
            insertAfter(node, second);
            vn_setEdgeFace(node, face);
            vn_setEdgeFace(second, face);
        }
        // The new parts form a sibling ring of their own; the old ones keep theirs, so the walk
        // can go on through `old`.
        if (first) {
            made->sibling = first->sibling;
            first->sibling = made;
        } else {
            first = made;
        }
        old = old->sibling;
    } while (old != edge);
    return first;
}

// Turns the direction of a whole sibling ring. Sides and ends swap at once, so a corner of side 0
// at vertex[0] becomes one of side 1 at vertex[1], and the nodes must learn their new side.
static void reverseSiblings(VN_BoolEdge *ring)
{
    VN_BoolEdge *edge = ring;
    do {
        std::swap(edge->vertex[0], edge->vertex[1]);
        std::swap(edge->face[0], edge->face[1]);
        std::swap(edge->node[0], edge->node[1]);
        std::swap(edge->corner[0][0], edge->corner[1][1]);
        std::swap(edge->corner[0][1], edge->corner[1][0]);
        for (int side : {0, 1})
            if (edge->node[side])
                edge->node[side]->side = uint8_t(side);
        edge = edge->sibling;
    } while (edge != ring);
}

void vn_joinSiblings(VN_BoolEdge *edge, VN_BoolEdge *other)
{
    // The swap of pointers below joins two separate rings, but would tear one ring in two, so
    // edges already together are left alone.
    for (const VN_BoolEdge *sibling = edge->sibling; sibling != edge; sibling = sibling->sibling)
        if (sibling == other)
            return;
    if (edge == other)
        return;
    // vn_splitEdge() expects siblings to run the same way.
    if (edge->vertex[0] != other->vertex[0])
        reverseSiblings(other);
    std::swap(edge->sibling, other->sibling);
}

// Removes a ring of two nodes, which encloses nothing. The face beyond the second edge is hung
// onto the first edge, in the place of the first node, so that the two neighbours then meet in one
// edge.
void vn_closeSliver(edge_list *first, edge_list *second)
{
    VN_BoolEdge *kept = first->edge, *dropped = second->edge;
    const int side = first->side;
    const int across = 1 - second->side;
    dropped->face[second->side] = nullptr;
    dropped->node[second->side] = nullptr;
    kept->face[side] = nullptr;
    kept->node[side] = nullptr;
    if (kept == dropped)
        return;
    if (edge_list *node = dropped->node[across]) {
        csg_face *face = dropped->face[across];
        // Corners are found through the node's edge and side, so they are read before these change
        // and written back after.
        const VN_BoolCorner start = vn_cornerAtStart(node), end = vn_cornerAtEnd(node);
        dropped->face[across] = nullptr;
        dropped->node[across] = nullptr;
        node->edge = kept;
        node->side = uint8_t(side);
        vn_setEdgeFace(node, face);
        vn_cornerAtStart(node) = start;
        vn_cornerAtEnd(node) = end;
    }
    // As siblings, a later split of one also reaches the other.
    vn_joinSiblings(kept, dropped);
}

// ---- Faces

namespace
{
// Splits a face by a plane. Its nodes are sorted into those in front of the plane and those behind it. New edges along
// the line of the cut belong to both parts, in opposite directions. At each vertex on the line, as many nodes of a part
// arrive as leave, so all rings close.
class FaceSplitter
{
  public:
    // The order counts. After cutEdges() no edge has ends on opposite sides, so a node fits into
    // one part; add() gathers the points between which joinPoints() lays new edges; linkNodes()
    // rewires the rings, so the walk over the old face must be over by then.
    void split(bsp_tree *cutNode, csg_face *cutFace, csg_face **front, csg_face **back)
    {
        node = cutNode;
        face = cutFace;
        for (int k = 0; k < 3; ++k) {
            const int a = (k + 1) % 3, b = (k + 2) % 3;
            // The cross product of both normals, the direction in which the front part runs along
            // the cut. With normals along x and z it is (0, -1, 0): the half with greater x,
            // turning left, passes the cut downwards.
            line[k] = node->plane[a] * face->plane[b] - node->plane[b] * face->plane[a];
        }
        points.clear();
        cuts.clear();
        for (FacePart &part : parts) {
            part.nodes.clear();
            part.arriving.clear();
            part.leaving.clear();
            part.loops.clear();
        }

        cutEdges();
        vn_eachNode(face, [&](edge_list *edgeNode) { assignToPart(edgeNode); });
        joinPoints();
        // pointOf() takes 0 for a vertex not met yet, so the next face needs the marks cleared.
        for (const Point &point : points)
            point.vertex->mark = 0;
        for (FacePart &part : parts) {
            linkNodes(part);
            findLoops(part);
        }
        makeFaces(parts[0], front);
        makeFaces(parts[1], back);
        // The nodes now belong to the pieces, so the discarded face must not hold them.
        face->contours = nullptr;
        vn_discardFace(face);
        if (vn_bool.classifying)
            for (VN_BoolEdge *cut : cuts)
                vn_conformCut(node, cut);
    }

  private:
    struct Point {
        VN_BoolVertex *vertex;
        double along;
        int surplus; // nodes of the front part that arrive here, minus those that leave
        VN_BoolCorner corner;
    };
    struct End {
        int32_t point;
        edge_list *node;
        bool operator<(const End &other) const { return point < other.point; }
    };
    // `area` is twice the signed area, positive for outer rings and negative for holes; `outer` is
    // the index of the ring around a hole, or -1.
    struct Loop {
        edge_list *ring;
        double area;
        int count;
        int outer;
    };
    struct FacePart {
        std::vector<edge_list *> nodes;
        std::vector<End> arriving, leaving;
        std::vector<Loop> loops;
    };

    VN_BoolVertex *crossing(VN_BoolVertex *a, VN_BoolVertex *b)
    {
        // Both distances must be those to this node, and of opposite sign. With 3 and -1 the cut
        // lies at 3 / 4 of the way.
        const double t = a->distance / (a->distance - b->distance);
        Position cut;
        for (int k = 0; k < 3; ++k)
            cut[k] = a->position[k] + t * (b->position[k] - a->position[k]);

        // The nearest corner of a coplanar face wins, then a vertex already there, and a new one
        // is the last resort. This lets the cut meet existing geometry in the same vertices.
        VN_BoolVertex *result = nullptr;
        if (node->coplanar) {
            double least = vn_cutDistance * vn_cutDistance;
            for (const csg_face *other = node->coplanar; other; other = other->next)
                if (vn_isNear(other, cut, cut))
                    vn_eachNode(other, [&](const edge_list *corner) {
                        const double squaredDistance = distance2(vn_startOf(corner)->position, cut);
                        if (squaredDistance < least) {
                            least = squaredDistance;
                            result = vn_startOf(corner);
                        }
                    });
        }
        if (!result)
            result = vn_findBoolVertex(cut);
        if (!result) {
            result = vn_newBoolVertex(cut);
            result->onCut = true;
        }
        result->isShared = true;
        // Overrides the measured side: a vertex taken over may lie slightly off the plane, but
        // must count as on it for the rest of the split.
        result->lastNode = node;
        result->side = VN_ON_PLANE;
        result->distance = 0;
        return result;
    }

    void cutEdges()
    {
        for (const VN_BoolContour *contour = face->contours; contour; contour = contour->next) {
            edge_list *edgeNode = contour->edges;
            do {
                VN_BoolVertex *a = vn_startOf(edgeNode), *b = vn_endOf(edgeNode);
                const int sides = vn_vertexSide(node, a) | vn_vertexSide(node, b) << 2;
                if (sides == (VN_BEHIND | VN_IN_FRONT << 2) || sides == (VN_IN_FRONT | VN_BEHIND << 2)) {
                    VN_BoolVertex *vertex = crossing(a, b);
                    // If the crossing falls on an end, the edge stays whole; that end now counts
                    // as on the plane.
                    if (vertex != a && vertex != b) {
                        vn_splitEdge(edgeNode->edge, vertex);
                        // Steps to the second half, which starts on the plane and needs no cut;
                        // the step below then leaves it.
                        edgeNode = edgeNode->next;
                    }
                }
                edgeNode = edgeNode->next;
            } while (edgeNode != contour->edges);
        }
    }

    int32_t pointOf(VN_BoolVertex *vertex, const VN_BoolCorner &corner)
    {
        // `mark` is the index of the point plus one, so 0 means none yet. The point keeps the
        // corner of the first node that touched it.
        if (!vertex->mark) {
            points.push_back({vertex,
                              line[0] * vertex->position[0] + line[1] * vertex->position[1] +
                                  line[2] * vertex->position[2],
                              0, corner});
            vertex->mark = int32_t(points.size());
        }
        return vertex->mark - 1;
    }

    void add(int side, edge_list *edgeNode)
    {
        FacePart &part = parts[side];
        part.nodes.push_back(edgeNode);
        if (vn_vertexSide(node, vn_startOf(edgeNode)) == VN_ON_PLANE) {
            part.leaving.push_back({pointOf(vn_startOf(edgeNode), vn_cornerAtStart(edgeNode)), edgeNode});
            points[size_t(part.leaving.back().point)].surplus -= side == 0;
        }
        if (vn_vertexSide(node, vn_endOf(edgeNode)) == VN_ON_PLANE) {
            part.arriving.push_back({pointOf(vn_endOf(edgeNode), vn_cornerAtEnd(edgeNode)), edgeNode});
            points[size_t(part.arriving.back().point)].surplus += side == 0;
        }
    }

    void assignToPart(edge_list *edgeNode)
    {
        const VN_BoolVertex *a = vn_startOf(edgeNode), *b = vn_endOf(edgeNode);
        const int from = vn_vertexSide(node, vn_startOf(edgeNode)),
                  to = vn_vertexSide(node, vn_endOf(edgeNode));
        if (from == VN_ON_PLANE && to == VN_ON_PLANE) {
            double along = 0;
            for (int k = 0; k < 3; ++k)
                along += line[k] * (b->position[k] - a->position[k]);
            // An edge in the plane follows the ring that runs its way: the front part goes along
            // `line`, the back part against it.
            add(along > 0 ? 0 : 1, edgeNode);
        } else {
            add(from == VN_IN_FRONT || to == VN_IN_FRONT ? 0 : 1, edgeNode);
        }
    }

    void joinPoints()
    {
        order.resize(points.size());
        for (size_t i = 0; i < order.size(); ++i)
            order[i] = int32_t(i);
        std::sort(order.begin(), order.end(), [&](int32_t a, int32_t b) {
            const double x = points[size_t(a)].along, y = points[size_t(b)].along;
            return x < y || (x == y && a < b);
        });
        int open = 0;
        for (size_t i = 0; i + 1 < order.size(); ++i) {
            const Point &low = points[size_t(order[i])], &high = points[size_t(order[i + 1])];
            // The running sum tells how many edges the gap to the next point needs. Surpluses 1,
            // -1, 1, -1, as in a U cut through both arms, give 1, 0, 1: an edge through each arm
            // and none between them.
            open += low.surplus;
            for (int k = 0; k < std::abs(open); ++k) {
                VN_BoolEdge *cut = vn_newBoolEdge(low.vertex, high.vertex);
                cut->onCut = true;
                for (int side : {0, 1}) {
                    cut->corner[side][0] = low.corner;
                    cut->corner[side][1] = high.corner;
                }
                cuts.push_back(cut);
                // A positive sum means that front nodes wait to go on, so the front part takes the
                // side from low to high and the back part the other. A negative sum exchanges
                // them.
                const int forwards = open > 0 ? 0 : 1;
                for (int side : {0, 1}) {
                    edge_list *made = vn_createEdgeNode(cut, side);
                    vn_setEdgeFace(made, face);
                    FacePart &part = parts[side == 0 ? forwards : 1 - forwards];
                    part.nodes.push_back(made);
                    part.leaving.push_back({order[i + size_t(side)], made});
                    part.arriving.push_back({order[i + 1 - size_t(side)], made});
                }
            }
        }
    }

    // The clockwise angle from the direction `from` to the direction `to`, seen from the tip of the normal
    double turn(const VN_BoolVertex *corner, const VN_BoolVertex *from, const VN_BoolVertex *to) const
    {
        Position a, b;
        for (int k = 0; k < 3; ++k) {
            a[k] = from->position[k] - corner->position[k];
            b[k] = to->position[k] - corner->position[k];
        }
        double sine = 0, cosine = 0;
        for (int k = 0; k < 3; ++k) {
            const int i = (k + 1) % 3, j = (k + 2) % 3;
            sine += face->plane[k] * (b[i] * a[j] - b[j] * a[i]);
            cosine += a[k] * b[k];
        }
        const double angle = std::atan2(sine, cosine);
        // Turning straight back would have the angle 0, the smallest; it becomes a full turn, the
        // last choice.
        return angle > 1e-9 ? angle : angle + 2 * M_PI;
    }

    // Links arriving to leaving nodes. If several meet in a vertex, those with the face between them belong together.
    void linkNodes(FacePart &part)
    {
        // Sorting by point lines up the two lists: where as many nodes arrive as leave, entry i of
        // both belongs to the same vertex.
        std::stable_sort(part.arriving.begin(), part.arriving.end());
        std::stable_sort(part.leaving.begin(), part.leaving.end());
        const size_t count = std::min(part.arriving.size(), part.leaving.size());
        for (size_t i = 0; i < count; ++i) {
            const End &in = part.arriving[i];
            size_t best = i;
            double least = 9; // more than a full turn
            const VN_BoolVertex *corner = points[size_t(in.point)].vertex;
            if (i + 1 < count && part.leaving[i + 1].point == in.point)
                for (size_t k = i; k < count && part.leaving[k].point == in.point; ++k) {
                    const double angle = turn(corner, vn_startOf(in.node), vn_endOf(part.leaving[k].node));
                    if (angle < least) {
                        least = angle;
                        best = k;
                    }
                }
            // The chosen node moves to place i, out of reach of the arrivals after it, so none is
            // linked twice.
            std::swap(part.leaving[i], part.leaving[best]);
            in.node->next = part.leaving[i].node;
            part.leaving[i].node->prev = in.node;
        }
    }

    void findLoops(FacePart &part)
    {
        const uint32_t stamp = ++vn_bool.stamp;
        for (edge_list *first : part.nodes) {
            if (first->stamp == stamp)
                continue;
            Loop loop = {first, 0, 0, -1};
            const double(&origin)[3] = vn_startOf(first)->position;
            vn_eachNode(first, [&](edge_list *edgeNode) {
                edgeNode->stamp = stamp;
                ++loop.count;
                const double(&a)[3] = vn_startOf(edgeNode)->position, (&b)[3] = vn_endOf(edgeNode)->position;
                for (int k = 0; k < 3; ++k) {
                    const int i = (k + 1) % 3, j = (k + 2) % 3;
                    loop.area += face->plane[k] * ((a[i] - origin[i]) * (b[j] - origin[j]) -
                                                   (a[j] - origin[j]) * (b[i] - origin[i]));
                }
            });
            if (loop.count == 2)
                vn_closeSliver(first, first->next);
            else if (loop.count > 2)
                part.loops.push_back(loop);
        }
    }

    bool isInside(const VN_BoolVertex *vertex, edge_list *ring) const
    {
        int axis = 0;
        for (int k : {1, 2})
            if (std::fabs(face->plane[k]) > std::fabs(face->plane[axis]))
                axis = k;
        const int x = (axis + 1) % 3, y = (axis + 2) % 3;
        bool inside = false;
        vn_eachNode(ring, [&](const edge_list *edgeNode) {
            const double(&a)[3] = vn_startOf(edgeNode)->position, (&b)[3] = vn_endOf(edgeNode)->position;
            // Counts crossings of a ray. Both ends use the same strict comparison, so a ring
            // passing through a corner at the ray's height counts once there, and a level edge not
            // at all, which also keeps the divisor from being zero.
            if ((a[y] > vertex->position[y]) != (b[y] > vertex->position[y]) &&
                vertex->position[x] < a[x] + (vertex->position[y] - a[y]) / (b[y] - a[y]) * (b[x] - a[x]))
                inside = !inside;
        });
        return inside;
    }

    void findOuterLoops(std::vector<Loop> &loops) const
    {
        const auto isOuter = [](const Loop &loop) { return loop.area > 0; };
        const ptrdiff_t outers = std::count_if(loops.begin(), loops.end(), isOuter);
        if (!outers || size_t(outers) == loops.size())
            return;
        // With one outer ring the hole is given to it untested. With several, the smallest around
        // it wins: of rings with areas 100 and 30 the one with 30.
        for (Loop &hole : loops) {
            if (isOuter(hole))
                continue;
            for (size_t i = 0; i < loops.size(); ++i)
                if (isOuter(loops[i]) && (outers == 1 || isInside(vn_startOf(hole.ring), loops[i].ring)) &&
                    (hole.outer < 0 || loops[i].area < loops[size_t(hole.outer)].area))
                    hole.outer = int(i);
        }
    }

    void makeFaces(FacePart &part, csg_face **list)
    {
        *list = nullptr;
        findOuterLoops(part.loops);
        for (size_t i = 0; i < part.loops.size(); ++i) {
            if (part.loops[i].outer >= 0)
                continue;
            csg_face *piece = vn_createBoolFace(face);
            piece->contours = vn_createContour(part.loops[i].ring);
            VN_BoolContour *last = piece->contours;
            for (const Loop &loop : part.loops)
                if (loop.outer == int(i))
                    last = last->next = vn_createContour(loop.ring);
            vn_eachNode(piece, [&](edge_list *edgeNode) { vn_setEdgeFace(edgeNode, piece); });
            // The outer ring gives the box, since holes lie within it.
            vn_contourBox(piece->contours->edges, piece->bbMin, piece->bbMax);
            vn_pushFace(*list, piece);
        }
    }

    bsp_tree *node;
    csg_face *face;
    double line[3];
    std::vector<Point> points;
    std::vector<int32_t> order;
    FacePart parts[2]; // in front of the plane and behind it
    std::vector<VN_BoolEdge *> cuts;
};
} // namespace

// `front` and `back` receive lists, since a face that isn't convex may fall into several pieces on
// one side, or null for a side without any. `face` is used up.
void vn_splitFace(bsp_tree *node, csg_face *face, csg_face **front, csg_face **back)
{
    // One splitter per thread is kept so that its arrays keep their memory between faces; split()
    // clears what the last face left.
    static thread_local FaceSplitter splitter;
    splitter.split(node, face, front, back);
}
