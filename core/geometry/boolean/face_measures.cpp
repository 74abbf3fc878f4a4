// Lists of faces, and measures of a face: bounding box, area, and a point on it.

#include <algorithm>

#include "core/geometry/boolean/tree.h"
#include "core/system/vector_operators.h"

void vn_pushFace(csg_face *&list, csg_face *face)
{
    // The face must have left any other list before, since its old links are overwritten and its
    // former neighbours would still point to it.
    face->prev = nullptr;
    face->next = list;
    if (list)
        list->prev = face;
    list = face;
}

void vn_unlinkFace(csg_face *&list, csg_face *face)
{
    // A face without prev is taken for the head, so it has to be in the list given; otherwise that
    // list would be replaced by whatever follows the face.
    if (face->prev)
        face->prev->next = face->next;
    else
        list = face->next;
    if (face->next)
        face->next->prev = face->prev;
    face->prev = face->next = nullptr;
}

void vn_contourBox(edge_list *ring, double (&low)[3], double (&high)[3])
{
    std::copy(vn_startOf(ring)->position, vn_startOf(ring)->position + 3, low);
    std::copy(low, low + 3, high);
    vn_eachNode(ring, [&](const edge_list *node) {
        const double(&start)[3] = vn_startOf(node)->position;
        for (int k = 0; k < 3; ++k) {
            low[k] = std::min(low[k], start[k]);
            high[k] = std::max(high[k], start[k]);
        }
    });
}

csg_face *vn_joinLists(csg_face *first, csg_face *second)
{
    if (!first || !second)
        return first ? first : second;
    // The first list is walked to its end, so the shorter one is better put first. The second has
    // to be given by its head, as its prev is overwritten.
    csg_face *last = first;
    while (last->next)
        last = last->next;
    last->next = second;
    second->prev = last;
    return first;
}

void vn_discardFace(csg_face *face)
{
    face->status = VN_DISCARDED;
    vn_eachNode(face, [&](const edge_list *node) {
        // The edge may name another node on this side, and that entry has to stay.
        if (node->edge->node[node->side] == node) {
            node->edge->face[node->side] = nullptr;
            node->edge->node[node->side] = nullptr;
        }
    });
}

void vn_dropFace(csg_face *face)
{
    // Unlink the face first, because pushing overwrites its links. Unlike vn_discardFace, this
    // leaves the entries in its edges alone.
    face->status = VN_DISCARDED;
    vn_pushFace(vn_bool.dropped, face);
}

// ---- Measures

double vn_areaOf(const csg_face *face, edge_list *ring)
{
    double area = 0;
    const VN_Dvector origin = vn_vertexPosition(vn_startOf(ring)),
                     normal = {face->plane[0], face->plane[1], face->plane[2]};
    vn_eachNode(ring, [&](const edge_list *node) {
        // Adds twice the signed area of a fan of triangles around the first vertex. For a unit
        // square the four edges give 0, 1, 1 and 0, and half of that is 1. The plane's normal must
        // have length 1.
        area += dot(normal, cross(vn_vertexPosition(vn_startOf(node)) - origin,
                                  vn_vertexPosition(vn_endOf(node)) - origin));
    });
    return area / 2;
}

double vn_areaOf(const csg_face *face)
{
    double area = 0;
    // A contour that runs clockwise around the normal counts as negative, so holes that run this
    // way are taken off.
    for (const VN_BoolContour *contour = face->contours; contour; contour = contour->next)
        area += vn_areaOf(face, contour->edges);
    return area;
}

// Positive if c lies to the left of the line from a to b; twice the area of the triangle
static double turnAt(const csg_face *face, const VN_BoolVertex *a, const VN_BoolVertex *b,
                     const VN_BoolVertex *c)
{
    return dot(
        VN_Dvector{face->plane[0], face->plane[1], face->plane[2]},
        cross(vn_vertexPosition(b) - vn_vertexPosition(a), vn_vertexPosition(c) - vn_vertexPosition(a)));
}

// The mean of the corners may lie outside a face that is concave or has holes. Then the point is taken from the best
// ear of the contour, between its tip and the vertex that reaches farthest into it.
void vn_findPointInside(const csg_face *face, double (&point)[3])
{
    int count = 0;
    bool isConvex = !face->contours->next;
    VN_Dvector middle = {0, 0, 0};
    vn_eachNode(face->contours->edges, [&](const edge_list *node) {
        middle += vn_vertexPosition(vn_startOf(node));
        ++count;
        // The small allowance lets corners on a straight run pass as convex in spite of rounding.
        isConvex &= turnAt(face, vn_startOf(node), vn_endOf(node), vn_endOf(node->next)) > -1e-9;
    });
    middle = middle * (1.0 / count);

    double largest = 0;
    if (!isConvex)
        vn_eachNode(face->contours->edges, [&](const edge_list *node) {
            const VN_BoolVertex *a = vn_startOf(node->prev), *tip = vn_startOf(node), *b = vn_endOf(node);
            const double ear = turnAt(face, a, tip, b);
            // Skips corners that turn inwards, as `largest` starts at 0, and ears that couldn't
            // win even if nothing reached into them.
            if (ear <= largest)
                return;
            const VN_BoolVertex *deepest = nullptr;
            double deep = 0;
            vn_eachNode(face, [&](const edge_list *other) {
                const VN_BoolVertex *vertex = vn_startOf(other);
                if (vertex == a || vertex == tip || vertex == b)
                    return;
                // Measured from the base b to a, in the same unit as `ear`, so the two can be
                // subtracted. Vertices of holes are looked at too.
                const double height = turnAt(face, b, a, vertex);
                if (height > deep && turnAt(face, a, tip, vertex) >= 0 && turnAt(face, tip, b, vertex) >= 0) {
                    deep = height;
                    deepest = vertex;
                }
            });
            // An ear of 8 with a vertex 5 deep scores 3 and loses to an empty ear of 4.
            if (ear - deep <= largest)
                return;
            largest = ear - deep;
            middle = deepest
                         ? (vn_vertexPosition(tip) + vn_vertexPosition(deepest)) * 0.5
                         : (vn_vertexPosition(a) + vn_vertexPosition(tip) + vn_vertexPosition(b)) * (1.0 / 3);
        });
    point[0] = middle.x;
    point[1] = middle.y;
    point[2] = middle.z;
}
