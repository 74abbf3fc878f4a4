/*
 * Splits the vertices at which several sheets of a surface touch, so that each sheet gets vertices
 * of its own. BodySeparator first spreads the marks in `isShared` along crowded edges, then groups
 * the marked corners across the edges where two polygons belong together, and gives each group one
 * vertex. Edges that remain crowded after that get a separate midpoint for each further pair of
 * polygons. gather() rebuilds `sides` for eachEdge() and eachPair(), and the node pointers in
 * `sides` and `corners` hold only until insert() replaces node arrays, so that step comes last.
 */
#include <algorithm>
#include <cmath>

#include "core/geometry/boolean/made_surface.h"
#include "core/system/groups.h"
#include "core/system/long_work.h"
#include "core/system/vector_operators.h"

class BodySeparator
{
  public:
    BodySeparator(vn_MadeSurface &made) : made(made), polygons(made.polygons) {}

    // `where` needs an entry for each vertex of the surface, since it is indexed by vertex number.
    void separate(std::vector<bool> where)
    {
        isShared = std::move(where);
        // Marks travel one edge per pass, because gather() only finds edges with a marked end. If
        // edges 1-2, 2-3 and 3-4 are crowded and only 1 is marked, three passes mark 2, 3 and 4,
        // and a fourth finds nothing new.
        do
            gather([&](int32_t a, int32_t b) { return isShared[size_t(a)] || isShared[size_t(b)]; });
        while (shareCrowdedEdges());

        // Numbers the corners at these vertices. The numbers are kept in the corners' edge fields, which aren't used
        // yet.
        for (VN_Polygon &polygon : polygons)
            for (int i = 0; i < polygon.nbNodes; ++i)
                if (VN_Node &node = polygon.nodes[i]; node.vertex != -1 && isShared[size_t(node.vertex)]) {
                    node.edge = int32_t(corners.size());
                    corners.push_back(&node);
                }
        groups = vn_Groups(corners.size());
        eachEdge([&](size_t first, size_t last) {
            eachPair(first, last, [&](const Side &a, const Side &b) {
                // Partners run in opposite directions, so one starts at the vertex where the other
                // ends.
                join(a.from, b.to);
                join(a.to, b.from);
            });
        });
        assignVertices();

        // The vertex numbers have changed, so the sides must be collected again. Both ends of a
        // crowded edge were marked above, and vertices split from them count as marked too, so
        // asking for both ends misses none.
        gather([&](int32_t a, int32_t b) { return isShared[size_t(a)] && isShared[size_t(b)]; });
        std::vector<Insertion> middles;
        eachEdge([&](size_t first, size_t last) {
            int pairs = 0;
            if (last - first > 2)
                eachPair(first, last, [&](const Side &a, const Side &b) {
                    // The first pair keeps the straight edge. With four sides there are two pairs,
                    // so one midpoint is made, and both polygons of the second pair get it. Their
                    // edges then no longer coincide by vertex numbers with those of the first
                    // pair.
                    if (pairs++ == 0)
                        return;
                    const int32_t middle = made.addVertex(
                        (made.positions[size_t(a.low)] + made.positions[size_t(a.high)]) * 0.5);
                    for (const Side *side : {&a, &b})
                        middles.push_back(
                            {side->polygon, int32_t(side->from - polygons[size_t(side->polygon)].nodes),
                             int32_t(side->to - polygons[size_t(side->polygon)].nodes), middle});
                });
        });
        insert(std::move(middles));
    }

  private:
    struct Side {
        int32_t low, high;
        bool isForward; // the polygon runs from low to high
        int32_t polygon;
        VN_Node *from, *to;
        double angle = 0;
        bool hasPartner = false;
    };
    struct Insertion {
        int32_t polygon, from, to; // `from` and `to` are corners
        int32_t vertex;
    };

    template <class Wanted>
    void gather(Wanted wanted)
    {
        sides.clear();
        for (size_t i = 0; i < polygons.size(); ++i) {
            vn_throwIfStopped();
            vn_eachLoop(polygons[i], [&](int first, int last) {
                for (int k = first; k <= last; ++k) {
                    VN_Node *from = &polygons[i].nodes[k], *to = &polygons[i].nodes[k < last ? k + 1 : first];
                    if (wanted(from->vertex, to->vertex))
                        sides.push_back({std::min(from->vertex, to->vertex),
                                         std::max(from->vertex, to->vertex), from->vertex < to->vertex,
                                         int32_t(i), from, to});
                }
                return true;
            });
        }
        // eachEdge() needs the sides of an edge next to each other. The stable sort also keeps
        // them in polygon order, so the side from which eachPair() measures its angles doesn't
        // depend on the sorting algorithm.
        std::stable_sort(sides.begin(), sides.end(), [](const Side &a, const Side &b) {
            return std::make_pair(a.low, a.high) < std::make_pair(b.low, b.high);
        });
    }

    template <class Visit>
    void eachEdge(Visit visit)
    {
        for (size_t first = 0, last; first < sides.size(); first = last) {
            for (last = first; last < sides.size() && sides[last].low == sides[first].low &&
                               sides[last].high == sides[first].high;)
                ++last;
            visit(first, last);
        }
    }

    // Marks the ends of edges with more than two polygons. Sheets that a vertex separated in an operand may now meet at
    // a vertex that only one of them had before. Returns whether new vertices were marked
    bool shareCrowdedEdges()
    {
        bool isNew = false;
        eachEdge([&](size_t first, size_t last) {
            if (last - first > 2)
                for (const int32_t vertex : {sides[first].low, sides[first].high}) {
                    isNew |= !isShared[size_t(vertex)];
                    isShared[size_t(vertex)] = true;
                }
        });
        return isNew;
    }

    void join(const VN_Node *a, const VN_Node *b)
    {
        // An edge is gathered when just one end is marked. Corners at the other end have no number
        // in their edge field, so they must not reach the groups.
        if (isShared[size_t(a->vertex)])
            groups.join(a->edge, b->edge);
    }

    // Pairs the polygons around an edge: one that runs forward belongs with the next one that closes the same body.
    template <class Use>
    void eachPair(size_t first, size_t last, Use use)
    {
        // With two sides no angles are needed. If both run the same way they don't fit together,
        // and stay unconnected.
        if (last - first == 2) {
            if (sides[first].isForward != sides[first + 1].isForward)
                use(sides[first], sides[first + 1]);
            return;
        }

        const VN_Dvector along =
            made.positions[size_t(sides[first].high)] - made.positions[size_t(sides[first].low)];
        VN_Dvector start = {0, 0, 0};
        for (size_t i = first; i < last; ++i) {
            // This vector lies in the polygon's plane, at right angles to the edge, and points
            // from the edge into the polygon.
            const VN_Dvector into = cross(normalOf(sides[i].polygon), sides[i].isForward ? along : -along);
            if (i == first)
                start = into;
            // The angle around the edge, counted from the first side, between -pi and pi. Both
            // arguments carry the same factor, the squared edge length, so it cancels out. The
            // lower limit avoids a division by zero for an edge without length.
            sides[i].angle = std::atan2(dot(along, cross(start, into)) / std::max(length(along), 1e-300),
                                        dot(start, into));
        }
        std::sort(sides.begin() + first, sides.begin() + last,
                  [](const Side &a, const Side &b) { return a.angle < b.angle; });

        std::vector<Side *> open; // a second round pairs the sides that the first one left open
        for (int round = 0; round < 2; ++round)
            for (size_t i = first; i < last; ++i) {
                Side &side = sides[i];
                // With normals pointing outwards, a body fills the angles from a backward side up
                // to the next forward one. Say two bodies fill 0 to 90 and 170 to 260 degrees: the
                // sorted order is forward -100, backward 0, forward 90, backward 170. The first
                // round pairs 90 with 0 and leaves 170 open; the second pairs it with -100, across
                // the jump from 180 to -180.
                if (!side.isForward && round == 0) {
                    open.push_back(&side);
                } else if (side.isForward && !side.hasPartner && !open.empty()) {
                    use(side, *open.back());
                    open.pop_back();
                    side.hasPartner = true;
                }
            }
    }

    VN_Dvector normalOf(int32_t polygon) const
    {
        VN_Dvector sum = {0, 0, 0};
        vn_eachLoop(polygons[size_t(polygon)], [&](int first, int last) {
            const VN_Node *nodes = polygons[size_t(polygon)].nodes;
            const VN_Dvector start = made.positions[size_t(nodes[first].vertex)];
            // A fan of triangles from the loop's first corner. Triangles that turn the other way
            // at a concave corner subtract, so the sum still has the right direction.
            for (int i = first + 1; i < last; ++i)
                sum += cross(made.positions[size_t(nodes[i].vertex)] - start,
                             made.positions[size_t(nodes[i + 1].vertex)] - start);
            return true;
        });
        // A polygon without area gives a null vector here instead of a division by zero.
        return sum * (1 / std::max(length(sum), 1e-300));
    }

    // Each group of connected corners gets a vertex of its own; the first group keeps the old one.
    void assignVertices()
    {
        std::vector<int32_t> vertexOf(corners.size(), -1);
        std::vector<bool> taken(isShared.size());
        for (size_t i = 0; i < corners.size(); ++i) {
            // If corners 0 to 5 are all at vertex 7 and form the groups 0-2 and 3-5, corner 0
            // claims vertex 7 for its group, and corner 3 finds it taken and gets a copy at the
            // same position.
            int32_t &own = vertexOf[size_t(groups.leader(int32_t(i)))];
            if (own < 0) {
                own = corners[i]->vertex;
                if (taken[size_t(own)])
                    own = made.addVertex(made.positions[size_t(own)]);
                else
                    taken[size_t(own)] = true;
            }
            corners[i]->vertex = own;
        }
        for (VN_Node *corner : corners)
            corner->edge = 0;
        // The copies have numbers beyond the old end, and the next gather() looks them up.
        isShared.resize(made.positions.size(), true);
    }

    void insert(std::vector<Insertion> insertions)
    {
        if (insertions.empty())
            return;
        // Goes from the last corner to the first, so that the numbers of the earlier corners stay valid.
        std::sort(insertions.begin(), insertions.end(), [](const Insertion &a, const Insertion &b) {
            return std::make_pair(a.polygon, a.from) > std::make_pair(b.polygon, b.from);
        });
        std::vector<size_t> firstEdge;
        size_t count = 0;
        for (const VN_Polygon &polygon : polygons) {
            // `sources` has one entry per node, polygon after polygon. With 4, 4 and 3 nodes the
            // polygons start at 0, 4 and 8, so node 2 of the second one has entry 6.
            firstEdge.push_back(count);
            count += size_t(polygon.nbNodes);
        }
        for (const Insertion &insertion : insertions) {
            VN_Polygon &polygon = polygons[size_t(insertion.polygon)];
            VN_Node *nodes = VN_polygonNodeAllocate(polygon.nbNodes + 1);
            if (!nodes)
                throw std::bad_alloc();
            // `to` is the next corner, or the loop's first one when the edge closes the loop.
            // Earlier insertions in this polygon went in behind a later corner, so neither index
            // has moved. Both references end with the old array, so they are read before it is
            // freed.
            const VN_Node &from = polygon.nodes[insertion.from], &to = polygon.nodes[insertion.to];
            VN_Node middle = from;
            middle.vertex = insertion.vertex;
            middle.normal += to.normal;
            VN_vectorNormalize(&middle.normal);
            middle.u = (from.u + to.u) / 2;
            middle.v = (from.v + to.v) / 2;
            VN_Node *next = std::copy_n(polygon.nodes, insertion.from + 1, nodes);
            *next++ = middle;
            std::copy(polygon.nodes + insertion.from + 1, polygon.nodes + polygon.nbNodes, next);
            free(polygon.nodes);
            polygon.nodes = nodes;
            ++polygon.nbNodes;
            // Both halves of the divided edge keep its source.
            const auto edge =
                made.sources.begin() + ptrdiff_t(firstEdge[size_t(insertion.polygon)]) + insertion.from;
            made.sources.insert(edge, int32_t(*edge));
        }
    }

    vn_MadeSurface &made;
    std::vector<VN_Polygon> &polygons;
    std::vector<bool> isShared;
    std::vector<Side> sides;
    vn_Groups groups{0}; // of connected corners
    std::vector<VN_Node *> corners;
};

void vn_separateTouchingBodies(vn_MadeSurface &made, std::vector<bool> where)
{
    BodySeparator(made).separate(std::move(where));
}
