/*
 * Collects the polygons of one solid that lie inside or outside the other, and adds them to a
 * shared shape. Untouched polygons are taken whole; the others become loose directed sides, made
 * from the lines where the solids cut each other and from the kept pieces of their own edges.
 * Which pieces are kept follows from how deep each vertex lies in the other solid, plus the
 * pierces along the edge. The crossing has to be found beforehand, and the shape's sources and
 * vertex numbers must be filled in.
 */
#include "core/geometry/boolean/kept_polygons.h"

#include <algorithm>

#include "core/geometry/boolean/crossing.h"
#include "core/geometry/boolean/outline.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/groups.h"

// Tells for each vertex of a solid whether the other one is around it
class Insides
{
  public:
    // isCut takes its size from depths, so depths has to stay declared before it.
    Insides(const vn_Crossing &how, const vn_BoolSolid (&both)[2], int whose)
        : crossing(how), solids(both), side(whose), groups(both[whose].places.size()),
          depths(both[whose].places.size(), unknown), isCut(depths.size())
    {
        // Has to come before the loop below: piercesOf reads these marks, and without them it
        // would find no pierces and join vertices across the other solid's surface.
        for (const vn_Pierce &pierce : crossing.pierces[side])
            isCut[size_t(pierce.from)] = isCut[size_t(pierce.to)] = true;

        // Nothing changes along an edge that meets nothing.
        for (const vn_BoolTriangle &triangle : solids[side].triangles)
            for (int k = 0; k < 3; ++k) {
                const int32_t a = triangle.vertex[k], b = triangle.vertex[(k + 1) % 3];
                if (piercesOf(a, b).empty())
                    groups.join(a, b);
            }
    }

    struct Range {
        const vn_Pierce *first, *last;
        const vn_Pierce *begin() const { return first; }
        const vn_Pierce *end() const { return last; }
        bool empty() const { return first == last; }
    };
    Range piercesOf(int32_t a, int32_t b) const
    {
        // A quick way out that saves the search. Two marked ends don't prove that this edge is
        // pierced, so the search may still find nothing.
        if (!isCut[size_t(a)] || !isCut[size_t(b)])
            return {nullptr, nullptr};
        const std::vector<vn_Pierce> &pierces = crossing.pierces[side];
        // Pierces are stored with the lower vertex first, so asking for 5, 2 looks for 2, 5. The
        // range keeps the stored order, from the lower vertex to the higher, and who walks the
        // edge the other way has to reverse it.
        const auto key = std::minmax(a, b);
        const auto isLess = [](const vn_Pierce &pierce, const std::pair<int32_t, int32_t> &edge) {
            return std::make_pair(pierce.from, pierce.to) < edge;
        };
        const auto first =
            std::lower_bound(pierces.begin(), pierces.end(), std::pair<int32_t, int32_t>(key), isLess);
        auto last = first;
        while (last != pierces.end() && last->from == key.first && last->to == key.second)
            ++last;
        return {pierces.data() + (first - pierces.begin()), pierces.data() + (last - pierces.begin())};
    }

    // 1 inside, 0 outside; others where the other solid overlaps itself
    int operator[](int32_t vertex)
    {
        // The answer is kept at the group's leader, so the first vertex asked decides for its
        // whole group and the other solid is queried once for it.
        int &depth = depths[size_t(groups.leader(vertex))];
        const vn_BoolSolid &other = solids[1 - side];
        if (depth == unknown && other.closed)
            depth = crossing.depth(side, vertex) + other.insideOut;
        else if (depth == unknown)
            depth = other.isBehind(solids[side].turned[size_t(vertex)]);
        return depth;
    }

  private:
    static constexpr int unknown = 1 << 30;

    const vn_Crossing &crossing;
    const vn_BoolSolid (&solids)[2];
    int side;
    vn_Groups groups; // of vertices that hang together
    std::vector<int> depths;
    std::vector<bool> isCut;
};

// The polygons of one solid that are kept, whole or cut
class KeptPolygons
{
  public:
    KeptPolygons(vn_CutShape &to, const vn_Crossing &how, const vn_BoolSolid (&both)[2], int whose,
                 bool keepInside, bool reverse)
        : shape(to), crossing(how), solid(both[whose]), side(whose), inside(keepInside), reversed(reverse),
          insides(how, both, whose)
    {
    }

    void add()
    {
        const VN_Mesh *mesh = solid.mesh;
        std::vector<int32_t> faceOf(size_t(mesh->nbPolygons), -1);
        // The lines come first because they open faces. A polygon cut only in its middle has no
        // pierced edge, and the loop below would otherwise take it as whole.
        for (const vn_CutLine &line : crossing.lines) {
            const int32_t polygon = line.polygon[side];
            const int32_t face = openFace(faceOf, polygon);
            // The kept part has to be on the left of the side. The lines have the outside on their
            // left for the first solid, so they run forward there when the outside is kept and
            // backward when the inside is.
            const bool forward = (side == 0) != inside;
            addSide(face, forward ? line.from : line.to, forward ? line.to : line.from, 0);
        }

        for (int i = 0; i < mesh->nbPolygons; ++i) {
            const uint32_t first = solid.firstTriangle[size_t(i)];
            if (first == solid.firstTriangle[size_t(i) + 1])
                continue;
            // With no line and no pierced edge the polygon lies on one side of the other solid, so
            // one vertex answers for all of it.
            if (faceOf[size_t(i)] < 0 && !isPierced(mesh->polygons[i])) {
                if (keeps(solid.triangles[first].vertex[0]) > 0)
                    shape.faces.push_back({side, i, true, {}});
                continue;
            }
            const int32_t face = openFace(faceOf, i);
            eachEdge(mesh->polygons[i],
                     [&](int32_t a, int32_t b, int32_t edge) { addEdge(face, a, b, edge); });
            vn_cancelSides(shape.faces[size_t(face)].sides);
        }
        // Fewer than three sides enclose nothing. This waits until the end because faceOf holds
        // places in shape.faces, which erasing shifts.
        std::erase_if(shape.faces,
                      [](const vn_CutFace &face) { return !face.whole && face.sides.size() < 3; });
    }

  private:
    // How many times the surface at this vertex is kept. Where the other solid overlaps itself
    // this can leave 0 and 1: at depth 2 the outside gives 1 - 2 = -1.
    int keeps(int32_t vertex) { return inside ? insides[vertex] : 1 - insides[vertex]; }

    int32_t openFace(std::vector<int32_t> &faceOf, int32_t polygon)
    {
        int32_t &face = faceOf[size_t(polygon)];
        if (face < 0) {
            face = int32_t(shape.faces.size());
            shape.faces.push_back({side, polygon, false, {}});
        }
        // Callers get a number rather than a reference, since adding further faces may move the
        // list.
        return face;
    }

    void addSide(int32_t face, int32_t from, int32_t to, int32_t edge)
    {
        // With its sides turned round, the outline runs the other way and so the piece faces the
        // other way.
        if (reversed)
            std::swap(from, to);
        vn_CutFace &cut = shape.faces[size_t(face)];
        cut.sides.push_back({from, to, side, cut.polygon, edge});
    }

    // As the solid's triangles run them
    template <class Visit>
    void eachEdge(const VN_Polygon &polygon, Visit visit) const
    {
        vn_eachLoop(polygon, [&](int first, int last) {
            for (int i = first; i <= last; ++i) {
                const int32_t a = solid.standsFor[size_t(polygon.nodes[i].vertex)];
                const int32_t b = solid.standsFor[size_t(polygon.nodes[i < last ? i + 1 : first].vertex)];
                visit(solid.mirrored ? b : a, solid.mirrored ? a : b, polygon.nodes[i].edge);
            }
            return true;
        });
    }

    bool isPierced(const VN_Polygon &polygon) const
    {
        bool pierced = false;
        eachEdge(polygon,
                 [&](int32_t a, int32_t b, int32_t) { pierced |= !insides.piercesOf(a, b).empty(); });
        return pierced;
    }

    // The kept pieces of an edge: as many starts as ends, each with the next one
    void addEdge(int32_t face, int32_t a, int32_t b, int32_t edge)
    {
        // Both nodes stand for the same vertex, so the edge has no length.
        if (a == b)
            return;
        const vn_CutSource &source = shape.sources[size_t(side)];
        std::vector<int32_t> starts, ends;
        const auto put = [](std::vector<int32_t> &list, int32_t vertex, int times) {
            for (; times > 0; --times)
                list.push_back(vertex);
        };
        const int atStart = keeps(a), atEnd = keeps(b);
        // The solid's own numbers are moved to its place in the shape and then replaced by the
        // vertex they stand for. Pierces already carry a number of the shape.
        const int32_t from = shape.standsFor[size_t(source.firstVertex + a)];
        const int32_t to = shape.standsFor[size_t(source.firstVertex + b)];
        // A count of 0 or less adds nothing, so at most one of these two calls has an effect.
        put(starts, from, atStart);
        put(ends, from, -atStart);
        const auto pass = [&](const vn_Pierce &pierce) {
            // The turn is stored for the way from the lower to the higher vertex, so it changes
            // sign when the edge runs down.
            const int enters = a < b ? pierce.turn : -pierce.turn;
            put(starts, pierce.vertex, inside ? enters : -enters);
            put(ends, pierce.vertex, inside ? -enters : enters);
        };
        const Insides::Range pierces = insides.piercesOf(a, b);
        if (a < b)
            std::for_each(pierces.begin(), pierces.end(), pass);
        else
            std::for_each(std::make_reverse_iterator(pierces.end()),
                          std::make_reverse_iterator(pierces.begin()), pass);
        // The signs are swapped here: a kept end closes a piece instead of opening one.
        put(ends, to, atEnd);
        put(starts, to, -atEnd);
        // If an edge from a to b enters at p and leaves at q and the outside is kept, the starts
        // are a, q and the ends p, b, which gives a to p and q to b. Negative counts give sides
        // that run backward: from depth 2 to depth 1 at p, the side is p to a.
        for (size_t i = 0; i < std::min(starts.size(), ends.size()); ++i)
            addSide(face, starts[i], ends[i], edge);
    }

    vn_CutShape &shape;
    const vn_Crossing &crossing;
    const vn_BoolSolid &solid;
    int side;
    bool inside, reversed;
    Insides insides;
};

// Adds to what the shape already holds, so it can be called for one solid after the other.
void vn_keepPolygons(vn_CutShape &shape, const vn_Crossing &crossing, const vn_BoolSolid (&solids)[2],
                     int side, bool inside, bool reversed)
{
    KeptPolygons(shape, crossing, solids, side, inside, reversed).add();
}
