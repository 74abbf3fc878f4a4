// Makes the faces on both sides of a cut share its vertices, where a face was cut along the plane of other faces.

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/geometry/boolean/tree.h"
#include "core/system/vector_operators.h"

namespace
{
// A vertex at which an edge is split, and its position on the edge, from 0 to 1
struct Stop {
    double fraction;
    VN_BoolVertex *vertex;
    bool operator<(const Stop &other) const { return fraction < other.fraction; }
};
} // namespace

// Returns where on the edge the vertex lies, from 0 to 1, or NaN if it isn't on the edge's line
static double parameterOn(const VN_BoolEdge *edge, const VN_BoolVertex *vertex)
{
    const VN_Dvector from = vn_vertexPosition(edge->vertex[0]),
                     along = vn_vertexPosition(edge->vertex[1]) - from, to = vn_vertexPosition(vertex) - from;
    const double fraction = dot(to, along) / dot(along, along);
    return length(to - along * fraction) < vn_cutDistance ? fraction : NAN;
}

// Adds a vertex that splits the edge, if both halves become shorter than the edge. Otherwise three vertices close
// together could split each other's edges for ever.
static void addStop(std::vector<Stop> &stops, const VN_BoolEdge *edge, VN_BoolVertex *vertex)
{
    const VN_Dvector from = vn_vertexPosition(edge->vertex[0]), to = vn_vertexPosition(edge->vertex[1]),
                     position = vn_vertexPosition(vertex);
    const double fraction = parameterOn(edge, vertex), total = length(to - from);
    const auto hasVertex = [&](const Stop &stop) { return stop.vertex == vertex; };
    if (!std::isnan(fraction) && length(position - from) < total && length(position - to) < total &&
        std::none_of(stops.begin(), stops.end(), hasVertex))
        stops.push_back({fraction, vertex});
}

static std::vector<VN_BoolEdge *> splitAt(VN_BoolEdge *edge, std::vector<Stop> &stops)
{
    std::sort(stops.begin(), stops.end());
    std::vector<VN_BoolEdge *> pieces = {edge};
    for (const Stop &stop : stops)
        pieces.push_back(vn_splitEdge(pieces.back(), stop.vertex));
    return pieces;
}

void vn_conformCut(const bsp_tree *node, VN_BoolEdge *cut)
{
    std::vector<Stop> stops;
    std::vector<VN_BoolEdge *> overlapping; // edges of the coplanar faces that overlap the cut
    for (const csg_face *face = node->coplanar; face; face = face->next)
        if (vn_isNear(face, cut->vertex[0]->position, cut->vertex[1]->position))
            vn_eachNode(face, [&](const edge_list *edgeNode) {
                const double start = parameterOn(cut, vn_startOf(edgeNode)),
                             end = parameterOn(cut, vn_endOf(edgeNode));
                addStop(stops, cut, vn_startOf(edgeNode));
                if (std::max(start, end) > 0 && std::min(start, end) < 1 && !std::isnan(start + end) &&
                    std::find(overlapping.begin(), overlapping.end(), edgeNode->edge) == overlapping.end())
                    overlapping.push_back(edgeNode->edge);
            });
    if (stops.empty() && overlapping.empty())
        return;

    const std::vector<VN_BoolEdge *> pieces = splitAt(cut, stops);
    for (VN_BoolEdge *edge : overlapping) {
        stops.clear();
        for (const VN_BoolEdge *piece : pieces)
            addStop(stops, edge, piece->vertex[0]);
        addStop(stops, edge, pieces.back()->vertex[1]);
        for (VN_BoolEdge *part : splitAt(edge, stops))
            for (VN_BoolEdge *piece : pieces)
                if (std::minmax(piece->vertex[0], piece->vertex[1]) ==
                    std::minmax(part->vertex[0], part->vertex[1]))
                    vn_joinSiblings(piece, part);
    }
}
