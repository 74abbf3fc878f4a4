// Cleans up after cuts: joins the pieces of each polygon, and removes vertices on straight edges, short edges and
// slivers.

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "core/geometry/boolean/boxes.h"
#include "core/geometry/boolean/tree.h"
#include "core/system/long_work.h"
#include "core/system/vector_operators.h"

static bool hasNode(edge_list *ring, const edge_list *node)
{
    bool isInRing = false;
    vn_eachNode(ring, [&](const edge_list *other) { isInRing |= other == node; });
    return isInRing;
}

// The last contour is returned without a search, so the node must be in one of the face's
// contours.
static VN_BoolContour *contourOf(csg_face *face, const edge_list *node)
{
    VN_BoolContour *contour = face->contours;
    while (contour && contour->next && !hasNode(contour->edges, node))
        contour = contour->next;
    return contour;
}

static void removeContour(csg_face *face, VN_BoolContour *removed)
{
    for (VN_BoolContour **link = &face->contours; *link; link = &(*link)->next)
        if (*link == removed) {
            *link = removed->next;
            return;
        }
}

// ---- Faces

static bool mayBeJoined(const csg_face *a, const csg_face *b)
{
    // The signs count, so two faces in one plane that look in opposite directions don't match.
    const auto isSame = [&](int k) { return std::fabs(a->plane[k] - b->plane[k]) < 5e-7; };
    if (a->operand == b->operand && a->id == b->id)
        return true;
    return vn_bool.facesCleanup && a->material == b->material &&
           (a->operand == b->operand || vn_bool.joinsOperands) && isSame(0) && isSame(1) && isSame(2) &&
           std::fabs(a->plane[3] - b->plane[3]) < 5e-5;
}

// Removes an edge between two nodes. If both were in one ring, the ring splits in two; if not, their rings become one
static void removeEdge(edge_list *node, edge_list *other)
{
    // Both neighbours are read first because the next lines overwrite links. With p, node, q in
    // one ring and r, other, s in another, p now leads to s and r to q, which makes one ring.
    // Within one ring the same links give two. If the two nodes follow each other, the rest of the
    // ring closes without them.
    edge_list *const before = node->prev, *const after = node->next;
    before->next = other->next;
    other->next->prev = before;
    other->prev->next = after;
    after->prev = other->prev;
    for (int side : {0, 1}) {
        node->edge->face[side] = nullptr;
        node->edge->node[side] = nullptr;
    }
}

static void absorb(csg_face *face, csg_face *other, csg_face *&list)
{
    VN_BoolContour *last = face->contours;
    while (last->next)
        last = last->next;
    // Appended contours come after the one that joinAround is walking, so its loop still reaches
    // them.
    last->next = other->contours;
    for (const VN_BoolContour *contour = other->contours; contour; contour = contour->next)
        vn_eachNode(contour->edges, [&](edge_list *node) { vn_setEdgeFace(node, face); });
    other->contours = nullptr;
    vn_unlinkFace(list, other);
}

// Takes in neighbours across removable edges until the face has none left. Edges with `face` on
// both sides go too, as happens after a neighbour that shared several edges was absorbed. `next`
// is the caller's place in the list.
static void joinAround(csg_face *face, csg_face *&list, csg_face *&next)
{
    for (VN_BoolContour *contour = face->contours; contour; contour = contour->next) {
        // The walk ends at the first node that has this stamp. If the ring of an earlier contour
        // merges into this one, its nodes have an older stamp and are walked again.
        const uint32_t stamp = ++vn_bool.stamp;
        for (edge_list *node = contour->edges; node && node->stamp != stamp;) {
            node->stamp = stamp;
            VN_BoolEdge *edge = node->edge;
            edge_list *other = edge->node[1 - node->side];
            edge_list *after = node->next;
            if (!other || !(edge->onCut || vn_bool.facesCleanup)) {
                node = after;
                continue;
            }
            csg_face *neighbour = edge->face[1 - node->side];
            if (neighbour != face) {
                if (!mayBeJoined(face, neighbour)) {
                    node = after;
                    continue;
                }
                // The neighbour leaves the list, so the caller must not go on with it.
                if (next == neighbour)
                    next = next->next;
                absorb(face, neighbour, list);
            }
            // The walk resumes at the place where the ring has changed.
            VN_BoolContour *const otherContour =
                hasNode(contour->edges, other) ? contour : contourOf(face, other);
            edge_list *const before = node->prev;
            // Partners that follow each other form a slit, and no second ring arises: a, node,
            // other, b becomes a, b. If the pair was the whole ring, the contour becomes empty and
            // vn_cleanUpFaces unlinks it.
            const bool isSlit = after == other || before == other;
            edge_list *const resumed = before == other ? other->prev : before;
            const bool isGone = after == other && before == other;
            removeEdge(node, other);
            if (otherContour != contour) {
                removeContour(face, otherContour);
            } else if (!isSlit) {
                // The ring a, node, b, other falls apart into a and b. This contour keeps the part
                // with a, and the part with b comes next in the list, so the loop walks it too.
                VN_BoolContour *made = vn_createContour(after);
                made->next = contour->next;
                contour->next = made;
            }
            contour->edges = isGone ? nullptr : resumed;
            // This node may have been passed already, and its stamp would end the walk before the
            // new neighbours are seen.
            resumed->stamp = 0;
            node = contour->edges ? resumed : nullptr;
        }
    }
}

void vn_cleanUpFaces(csg_face **faces)
{
    for (csg_face *face = *faces, *next; face; face = next) {
        vn_throwIfStopped();
        next = face->next;
        joinAround(face, *faces, next);
        for (VN_BoolContour **link = &face->contours; *link;)
            if (!(*link)->edges)
                *link = (*link)->next;
            else
                link = &(*link)->next;
        if (!face->contours) {
            vn_unlinkFace(*faces, face);
            continue;
        }
        // Joining and splitting rings can leave a hole in first place. The bounding box is taken
        // from the first contour alone, and vn_cleanUpEdges drops the whole face when that contour
        // vanishes, so the ring with the largest area goes there.
        VN_BoolContour *outer = face->contours;
        for (VN_BoolContour *contour = outer->next; contour; contour = contour->next)
            if (vn_areaOf(face, contour->edges) > vn_areaOf(face, outer->edges))
                outer = contour;
        std::swap(outer->edges, face->contours->edges);
        vn_contourBox(face->contours->edges, face->bbMin, face->bbMax);
    }
}

// ---- Edges

static VN_BoolVertex *finalVertex(VN_BoolVertex *vertex)
{
    // Collapses can follow each other: if 7 became 5 and 5 became 3, then 7 leads to 3. The chain
    // has no loop, because collapse links two different vertices that are both final.
    while (vertex->becomes)
        vertex = vertex->becomes;
    return vertex;
}

static void useFinalVertices(VN_BoolEdge *edge)
{
    for (VN_BoolVertex *&vertex : edge->vertex)
        vertex = finalVertex(vertex);
}

// Moves the node to the free side of `edge`.
static void moveNode(VN_BoolEdge *edge, edge_list *node)
{
    // What is start and end depends on the edge and side, so all this is read before they change.
    // `edge` must join the same two vertices, and the side that the node needs must be free.
    const VN_BoolCorner start = vn_cornerAtStart(node), end = vn_cornerAtEnd(node);
    csg_face *face = node->edge->face[node->side];
    const VN_BoolVertex *from = vn_startOf(node);
    node->edge->face[node->side] = nullptr;
    node->edge->node[node->side] = nullptr;
    // Side 0 runs from vertex 0 to vertex 1, so the node keeps its direction.
    node->side = from == edge->vertex[0] ? 0 : 1;
    node->edge = edge;
    vn_setEdgeFace(node, face);
    vn_cornerAtStart(node) = start;
    vn_cornerAtEnd(node) = end;
}

static bool isOpen(const edge_list *node)
{
    return !node->edge->node[1 - node->side];
}

static std::vector<edge_list *> openNodes(csg_face *faces)
{
    std::vector<edge_list *> nodes;
    for (csg_face *face = faces; face; face = face->next) {
        vn_throwIfStopped();
        for (const VN_BoolContour *contour = face->contours; contour; contour = contour->next)
            vn_eachNode(contour->edges, [&](edge_list *node) {
                if (isOpen(node) && vn_startOf(node) != vn_endOf(node))
                    nodes.push_back(node);
            });
    }
    return nodes;
}

// Stricter than vn_hasBorders: two siblings with a face on one side each still count as open here,
// until they are joined into one edge.
bool vn_hasOpenEdges(csg_face *faces)
{
    return !openNodes(faces).empty();
}

// Siblings run in the same direction, so a closed surface has as many faces on one side of them as on the other.
bool vn_hasBorders(const csg_face *faces)
{
    bool hasBorder = false;
    for (const csg_face *face = faces; face && !hasBorder; face = face->next)
        vn_eachNode(face, [&](const edge_list *node) {
            int surplus = 0;
            const VN_BoolEdge *edge = node->edge;
            do {
                // A face on both sides adds 0. Two siblings, one with a face only on side 0 and
                // the other only on side 1, add 1 - 1 = 0 and are closed. A lone face leaves 1 or
                // -1, a border.
                surplus += (edge->node[0] ? 1 : 0) - (edge->node[1] ? 1 : 0);
                edge = edge->sibling;
            } while (edge != node->edge);
            hasBorder |= surplus != 0 && vn_startOf(node) != vn_endOf(node);
        });
    return hasBorder;
}

// Joins edges in the same place that have a face on only one side.
static void joinOpenSides(csg_face *faces)
{
    std::vector<edge_list *> nodes = openNodes(faces);
    using Ends = std::pair<int32_t, int32_t>;
    const auto endsOf = [](const edge_list *node) {
        return Ends(vn_startOf(node)->number, vn_endOf(node)->number);
    };
    std::stable_sort(nodes.begin(), nodes.end(),
                     [&](const edge_list *a, const edge_list *b) { return endsOf(a) < endsOf(b); });
    for (edge_list *node : nodes) {
        if (!isOpen(node))
            continue;
        // Neighbours run in opposite directions, so a node from 4 to 9 looks for one from 9 to 4.
        // The binary search stays valid during the loop, because moveNode changes neither the
        // start nor the end of a node.
        const Ends wanted(vn_endOf(node)->number, vn_startOf(node)->number);
        for (auto match = std::partition_point(
                 nodes.begin(), nodes.end(), [&](const edge_list *other) { return endsOf(other) < wanted; });
             match != nodes.end() && endsOf(*match) == wanted; ++match)
            if (isOpen(*match) && (*match)->edge != node->edge) {
                moveNode(node->edge, *match);
                // One partner is enough. A second node from 9 to 4 stays open for another one from
                // 4 to 9.
                break;
            }
    }
}

// Splits open edges at vertices that lie on them, since an edge of one face may lie along several edges of others.
static void cutOpenSides(csg_face *faces)
{
    const std::vector<edge_list *> nodes = openNodes(faces);
    std::vector<vn_BoolBox> extents;
    for (const edge_list *node : nodes) {
        // The box is a single point, the start of an open edge. The end of an open edge is
        // therefore found only if another open edge starts there.
        const double(&start)[3] = vn_startOf(node)->position;
        extents.push_back({{start[0], start[1], start[2]}, {start[0], start[1], start[2]}});
    }
    const vn_BoolBoxes boxes(extents);
    struct Stop {
        double fraction; // of the edge's length
        VN_BoolVertex *vertex;
    };
    std::vector<Stop> stops;
    for (edge_list *node : nodes) {
        vn_throwIfStopped();
        VN_BoolEdge *edge = node->edge;
        const double(&a)[3] = edge->vertex[0]->position, (&b)[3] = edge->vertex[1]->position;
        const VN_Dvector from = {a[0], a[1], a[2]}, along = VN_Dvector{b[0], b[1], b[2]} - from;
        vn_BoolBox around = {from, from};
        around.add({from + along, from + along});
        around.widen(vn_cutDistance);
        stops.clear();
        boxes.eachMeeting(around, [&](int32_t number) {
            VN_BoolVertex *vertex = vn_startOf(nodes[size_t(number)]);
            if (vertex == edge->vertex[0] || vertex == edge->vertex[1])
                return;
            const VN_Dvector to = extents[size_t(number)].low - from;
            // The place along the edge: 0 at vertex 0, 1 at vertex 1. If both vertices have the
            // same position, the division by zero gives no value between 0 and 1, and the edge
            // stays whole.
            const double fraction = dot(to, along) / dot(along, along);
            if (fraction > 0 && fraction < 1 && length(to - along * fraction) < vn_cutDistance)
                stops.push_back({fraction, vertex});
        });
        std::sort(stops.begin(), stops.end(),
                  [](const Stop &x, const Stop &y) { return x.fraction < y.fraction; });
        // Several open edges may start at one vertex, which is then listed repeatedly with the
        // same fraction. The order matters too, since each split continues with the edge that the
        // previous one returned.
        for (size_t i = 0; i < stops.size(); ++i)
            if (i == 0 || stops[i].vertex != stops[i - 1].vertex)
                edge = vn_splitEdge(edge, stops[i].vertex);
    }
}

// An edge from 1 to 3 may face two edges, 3 to 2 and 2 to 1. The first pass finds no partner for
// it. The cut at 2 makes 1 to 2 and 2 to 3, and the second pass joins both.
void vn_closeSeams(csg_face *faces)
{
    joinOpenSides(faces);
    cutOpenSides(faces);
    joinOpenSides(faces);
}

static int countNodes(edge_list *ring)
{
    int count = 0;
    vn_eachNode(ring, [&](const edge_list *) { ++count; });
    return count;
}

static void removeNode(edge_list *node)
{
    csg_face *face = node->edge->face[node->side];
    // A contour must not start at a node that is gone. If the node was alone in its ring, the
    // contour becomes empty, and vn_cleanUpEdges removes it later.
    if (face)
        for (VN_BoolContour *contour = face->contours; contour; contour = contour->next)
            if (contour->edges == node)
                contour->edges = node->next == node ? nullptr : node->next;
    node->prev->next = node->next;
    node->next->prev = node->prev;
    node->edge->face[node->side] = nullptr;
    node->edge->node[node->side] = nullptr;
}

static bool isShort(const VN_BoolEdge *edge)
{
    constexpr double least = 0.001;
    // Each axis is compared by itself, so a diagonal edge of up to about 0.0017 still counts as
    // short.
    for (int k = 0; k < 3; ++k)
        if (std::fabs(edge->vertex[0]->position[k] - edge->vertex[1]->position[k]) > least)
            return false;
    return true;
}

static bool isStraight(const VN_BoolVertex *a, const VN_BoolVertex *middle, const VN_BoolVertex *b)
{
    double across = 0, along = 0, size = 0;
    for (int k = 0; k < 3; ++k) {
        const int i = (k + 1) % 3, j = (k + 2) % 3;
        const double component = (middle->position[i] - a->position[i]) * (b->position[j] - a->position[j]) -
                                 (middle->position[j] - a->position[j]) * (b->position[i] - a->position[i]);
        across += component * component;
        size += (b->position[k] - a->position[k]) * (b->position[k] - a->position[k]);
        along += (middle->position[k] - a->position[k]) * (b->position[k] - middle->position[k]);
    }
    // `across` / `size` is the squared distance of the middle from the line, here without a
    // division, so coinciding ends give 0 < 0 and fail. For (0, 0, 0), (1, 0.00001, 0), (2, 0, 0)
    // it is 4e-10 against 1e-8: straight. With the middle at (3, 0, 0), `along` is -3, and the
    // spike stays.
    return along > 0 && across < 5e-5 * 5e-5 * size;
}

// Removes the vertex between a node and the next one, if only two faces meet there and the edges are collinear
static bool removeVertex(edge_list *node)
{
    edge_list *next = node->next;
    useFinalVertices(node->edge);
    useFinalVertices(next->edge);
    const VN_BoolVertex *middle = vn_endOf(node);
    if (!(middle->onCut || vn_bool.edgesCleanup) ||
        node->edge->face[1 - node->side] != next->edge->face[1 - next->side] ||
        !isStraight(vn_startOf(node), middle, vn_endOf(next)))
        return false;
    // The face beyond passes the same edges in reverse, first `before` and then `beside`. If they
    // don't follow each other there, more faces meet at the vertex. A ring of three would be left
    // with two edges; cleanContour checks that for this side.
    edge_list *beside = node->edge->node[1 - node->side], *before = next->edge->node[1 - next->side];
    if (beside && (before->next != beside || countNodes(beside) <= 3))
        return false;
    const VN_BoolCorner end = vn_cornerAtEnd(next);
    VN_BoolVertex *last = vn_endOf(next);
    if (beside) {
        // `beside` will start at `last`, where `before` starts now, so it takes over that corner.
        // The corners are copied before the nodes that hold them are removed.
        const VN_BoolCorner start = vn_cornerAtStart(before);
        removeNode(before);
        vn_cornerAtStart(beside) = start;
    }
    removeNode(next);
    vn_cornerAtEnd(node) = end;
    node->edge->vertex[1 - node->side] = last;
    // The removed vertex may have separated two sheets that touch along the edge.
    vn_startOf(node)->isShared = last->isShared = true;
    return true;
}

// Draws the edge together into its vertex number `end`. Its siblings join the same vertices, so
// their nodes go too. Other edges still point to the dropped vertex until useFinalVertices is
// called for them.
static void collapse(VN_BoolEdge *edge, int end)
{
    useFinalVertices(edge);
    VN_BoolVertex *const kept = edge->vertex[end], *const dropped = edge->vertex[1 - end];
    VN_BoolEdge *each = edge;
    do {
        for (edge_list *node : {each->node[0], each->node[1]})
            if (node)
                removeNode(node);
        each = each->sibling;
    } while (each != edge);
    if (kept != dropped) {
        dropped->becomes = kept;
        kept->isShared = true;
    }
}

// Makes one change at most and then returns true, because `ring` itself may have been removed. The
// caller starts again from the contour's current first node. Rings of two are left for the caller
// to close.
static bool cleanContour(edge_list *ring)
{
    edge_list *node = ring;
    int count = countNodes(ring);
    do {
        useFinalVertices(node->edge);
        if (count > 2 && isShort(node->edge)) {
            collapse(node->edge, /*end=*/0);
            return true;
        }
        if (count > 3 && removeVertex(node))
            return true;
        node = node->next;
    } while (node != ring);
    return false;
}

static void useFinalVerticesOfAll(csg_face *faces)
{
    for (const csg_face *face = faces; face; face = face->next)
        vn_eachNode(face, [](const edge_list *node) { useFinalVertices(node->edge); });
}

// The open edges around a hole in the surface, in order
using Gap = std::vector<edge_list *>;

// Finds gaps that neither operand had
static std::vector<Gap> findGaps(csg_face *faces, size_t mostEdges)
{
    std::vector<edge_list *> nodes = openNodes(faces);
    std::stable_sort(nodes.begin(), nodes.end(), [](const edge_list *a, const edge_list *b) {
        return vn_startOf(a)->number < vn_startOf(b)->number;
    });
    // A stamped node is used up, so it can belong to one gap at most.
    const uint32_t seen = ++vn_bool.stamp;
    std::vector<Gap> gaps;
    for (edge_list *first : nodes) {
        Gap gap;
        // Follows the open edges from end to start: 2 to 5, 5 to 8 and 8 to 2 make a gap of three.
        // With a limit of 12 the walk stops at 13 edges, which the size test below rejects.
        for (edge_list *node = first; node && node->stamp != seen && gap.size() <= mostEdges;) {
            node->stamp = seen;
            gap.push_back(node);
            const int32_t end = vn_endOf(node)->number;
            auto next = std::partition_point(nodes.begin(), nodes.end(), [&](const edge_list *other) {
                return vn_startOf(other)->number < end;
            });
            // Several gaps may touch at one vertex, so used nodes are skipped, except the first
            // one, which closes the ring.
            while (next != nodes.end() && vn_startOf(*next)->number == end && (*next)->stamp == seen &&
                   *next != first)
                ++next;
            node = next != nodes.end() && vn_startOf(*next)->number == end ? *next : nullptr;
        }
        if (gap.size() > 2 && gap.size() <= mostEdges && vn_endOf(gap.back()) == vn_startOf(first) &&
            std::none_of(gap.begin(), gap.end(), [](const edge_list *node) { return node->edge->isBorder; }))
            gaps.push_back(std::move(gap));
    }
    return gaps;
}

static double lengthOf(const edge_list *node)
{
    return length(vn_vertexPosition(vn_endOf(node)) - vn_vertexPosition(vn_startOf(node)));
}

// A part thinner than the tolerances may be missing where the surfaces cut each other, and a corner of the other
// surface then sticks out. This closes the gap by collapsing short edges.
static void closeGap(Gap &gap)
{
    const auto operandOf = [](const edge_list *node) { return node->edge->face[node->side]->operand; };
    const auto isStillInRing = [](const edge_list *node) { return node->edge->node[node->side] == node; };
    // An edge of this gap may have been removed with another gap
    while (gap.size() > 2 && std::all_of(gap.begin(), gap.end(), isStillInRing)) {
        constexpr double farthest = 0.5;
        size_t best = gap.size();
        double least = farthest;
        for (size_t i = 0; i < gap.size(); ++i) {
            const edge_list *before = gap[i > 0 ? i - 1 : gap.size() - 1];
            // Where the two edges at this corner come from different operands, the length counts
            // four times. So 0.3 between edges of one operand goes before 0.1 between two
            // operands, which counts as 0.4, and the latter collapse only below 0.125.
            const bool isCorner = operandOf(before) == operandOf(gap[i]);
            // Corners that stick out collapse first.
            if (const double distance = lengthOf(gap[i]) * (isCorner ? 1 : 4); distance < least) {
                best = i;
                least = distance;
            }
        }
        if (best == gap.size())
            return;
        // The end vertex is kept and the start, which is the corner itself, moves onto it. When
        // two edges are left, they run in opposite directions between the same vertices, and
        // joinOpenSides can pair them.
        collapse(gap[best]->edge, 1 - gap[best]->side);
        gap.erase(gap.begin() + ptrdiff_t(best));
        for (const edge_list *node : gap)
            useFinalVertices(node->edge);
    }
}

static void closeGaps(csg_face *faces)
{
    constexpr size_t mostEdges = 12;
    std::vector<Gap> gaps = findGaps(faces, mostEdges);
    if (gaps.empty())
        return;
    for (Gap &gap : gaps)
        closeGap(gap);
    // joinOpenSides compares vertex numbers, so edges outside the gaps must also have their final
    // vertices by now.
    useFinalVerticesOfAll(faces);
    joinOpenSides(faces);
}

// Whether the gap is narrow, or a small, flat face would fit into it. Larger gaps may be those of a lost part, and stay
static bool canBeFilled(const Gap &gap)
{
    constexpr double narrow = 0.02, largest = 4, mostBent = 0.02;
    VN_Dvector normal = {0, 0, 0};
    const VN_Dvector origin = vn_vertexPosition(vn_startOf(gap[0]));
    double around = 0;
    for (const edge_list *node : gap) {
        const VN_Dvector from = vn_vertexPosition(vn_startOf(node)) - origin,
                         to = vn_vertexPosition(vn_endOf(node)) - origin;
        normal += cross(from, to);
        around += length(to - from);
    }
    // `normal` is twice the area, so for a long strip the quotient is about its width. A strip of
    // 10 by 0.01 gives 0.2 against 0.02 * 20.02 = 0.4 and is narrow. Otherwise each vertex must be
    // near the first one and at most 0.02 off the plane through it.
    return length(normal) < narrow * around ||
           std::all_of(gap.begin(), gap.end(), [&](const edge_list *node) {
               const VN_Dvector offset = vn_vertexPosition(vn_startOf(node)) - origin;
               return length(offset) < largest && std::fabs(dot(normal, offset)) <= mostBent * length(normal);
           });
}

// The new face looks like its neighbour at the longest edge.
static void fillGap(csg_face *&faces, const Gap &gap)
{
    const edge_list *longest =
        *std::max_element(gap.begin(), gap.end(),
                          [](const edge_list *a, const edge_list *b) { return lengthOf(a) < lengthOf(b); });
    csg_face *face = vn_createBoolFace(longest->edge->face[longest->side]);
    edge_list *last = nullptr;
    // The nodes of the gap belong to the neighbours, so the new face runs backwards on the free
    // sides: 2 to 5, 5 to 8, 8 to 2 is filled by 2 to 8, 8 to 5, 5 to 2. Start and end corners
    // change places accordingly.
    for (size_t i = gap.size(); i-- > 0;) {
        edge_list *node = vn_createEdgeNode(gap[i]->edge, 1 - gap[i]->side);
        vn_setEdgeFace(node, face);
        vn_cornerAtStart(node) = vn_cornerAtEnd(gap[i]);
        vn_cornerAtEnd(node) = vn_cornerAtStart(gap[i]);
        if (last) {
            node->prev = last;
            node->next = last->next;
            last->next->prev = node;
            last->next = node;
        }
        last = node;
    }
    face->contours = vn_createContour(last);
    vn_pushFace(faces, face);
}

// Where both surfaces nearly coincide, a piece may be missing from both. The edges of its neighbours show its outline.
static void fillGaps(csg_face *&faces)
{
    // The gaps are all found before the first is filled. They share no nodes, so a new face can't
    // take a side that another gap needs.
    for (const Gap &gap : findGaps(faces, SIZE_MAX))
        if (canBeFilled(gap))
            fillGap(faces, gap);
}

void vn_cleanUpEdges(csg_face **faces)
{
    closeGaps(*faces);
    // A change in one ring can shorten the rings of neighbours already passed, so the faces are
    // gone through until a whole round changes nothing.
    for (bool isChanged = true; isChanged;) {
        isChanged = false;
        for (csg_face *face = *faces, *next; face; face = next) {
            vn_throwIfStopped();
            next = face->next;
            for (VN_BoolContour **link = &face->contours; *link;) {
                while ((*link)->edges && cleanContour((*link)->edges))
                    isChanged = true;
                edge_list *ring = (*link)->edges;
                const int count = ring ? countNodes(ring) : 0;
                if (count > 2) {
                    link = &(*link)->next;
                    continue;
                }
                if (count == 2)
                    vn_closeSliver(ring, ring->next);
                else if (count == 1)
                    removeNode(ring);
                isChanged = true;
                // An inner contour can vanish alone, as a hole that has closed. If the first one
                // vanishes, the face has lost its outline and goes with its holes.
                if (link != &face->contours) {
                    *link = (*link)->next;
                    continue;
                }
                face->contours = face->contours->next;
                vn_discardFace(face);
                vn_unlinkFace(*faces, face);
                break;
            }
        }
    }
    useFinalVerticesOfAll(*faces);
    // Seams and gaps are matched by vertex numbers, which is why the final vertices are set first.
    // Seams are closed before gaps are filled, so that edges which merely lack their partner don't
    // get a new face.
    if (vn_bool.cutHasGaps) {
        vn_closeSeams(*faces);
        fillGaps(*faces);
    }
}
