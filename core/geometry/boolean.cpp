#include "core/geometry/boolean.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>
#include <unordered_map>

#include "core/database/reldata.h"
#include "core/geometry/boolean/bodies.h"
#include "core/geometry/boolean/crossing.h"
#include "core/geometry/boolean/outline.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/errors.h"
#include "core/system/vector_operators.h"

// Triangles of both solids that come near each other are searched for the lines in which they meet (crossing.h). These
// lines cut the polygons; of each piece either all or nothing is kept, by whether it lies inside the other solid. That
// is asked once for all vertices that hang together, so a solid costs little where the other one isn't.

static constexpr int FIRST = 0, SECOND = 1;

// Single precision at the farthest corner, after a few steps of arithmetic
static double touchDistance(const vn_BoolSolid (&solids)[2])
{
    double farthest = 0;
    for (const vn_BoolSolid &solid : solids)
        for (const VN_Dvector &place : solid.places)
            farthest = std::max({farthest, std::fabs(place.x), std::fabs(place.y), std::fabs(place.z)});
    return farthest * 2e-6;
}

// Vertices of the second solid that lie on one of the first move there. Gives for each the other one, or -1
static std::vector<int32_t> meetVertices(const vn_BoolSolid &first, vn_BoolSolid &second, double distance)
{
    std::vector<int32_t> met(second.places.size(), -1);
    if (first.places.empty() || second.places.empty())
        return met;
    vn_BoolBox around = {second.places[0], second.places[0]};
    for (const VN_Dvector &place : second.places)
        around.add({place, place});
    around.widen(distance);

    std::vector<vn_BoolBox> near;
    std::vector<int32_t> vertices;
    for (size_t i = 0; i < first.places.size(); ++i) {
        const vn_BoolBox place = {first.places[i], first.places[i]};
        if (!place.meets(around))
            continue;
        near.push_back(place);
        vertices.push_back(int32_t(i));
    }
    const vn_BoolBoxes boxes(std::move(near));
    for (size_t i = 0; i < met.size(); ++i) {
        vn_BoolBox reach = {second.places[i], second.places[i]};
        reach.widen(distance);
        double least = distance;
        boxes.eachMeeting(reach, [&](int32_t number) {
            const int32_t other = vertices[size_t(number)];
            const double away = length(first.places[size_t(other)] - second.places[i]);
            if (away < least || (away == least && (met[i] < 0 || other < met[i]))) {
                least = away;
                met[i] = other;
            }
        });
        if (met[i] >= 0)
            second.places[i] = first.places[size_t(met[i])];
    }
    return met;
}

// ---- What is kept

// Tells for each vertex of a solid whether the other one is around it
class Insides
{
  public:
    Insides(const vn_Crossing &how, const vn_BoolSolid (&both)[2], int whose)
        : crossing(how), solids(both), side(whose), group(both[whose].places.size()),
          depths(group.size(), unknown), isCut(group.size())
    {
        std::iota(group.begin(), group.end(), 0);
        for (const vn_Pierce &pierce : crossing.pierces[side])
            isCut[size_t(pierce.from)] = isCut[size_t(pierce.to)] = true;

        // Nothing changes along an edge that meets nothing.
        for (const vn_BoolTriangle &triangle : solids[side].triangles)
            for (int k = 0; k < 3; ++k) {
                const int32_t a = triangle.vertex[k], b = triangle.vertex[(k + 1) % 3];
                if (leader(a) != leader(b) &&
                    (!isCut[size_t(a)] || !isCut[size_t(b)] || piercesOf(a, b).empty()))
                    group[size_t(leader(a))] = leader(b);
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
        if (!isCut[size_t(a)] || !isCut[size_t(b)])
            return {nullptr, nullptr};
        const std::vector<vn_Pierce> &pierces = crossing.pierces[side];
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
        int &depth = depths[size_t(leader(vertex))];
        const vn_BoolSolid &other = solids[1 - side];
        if (depth == unknown && other.closed)
            depth = crossing.depth(side, vertex) + other.insideOut;
        else if (depth == unknown)
            depth = other.isBehind(solids[side].turned[size_t(vertex)]);
        return depth;
    }

  private:
    static constexpr int unknown = 1 << 30;

    int32_t leader(int32_t vertex)
    {
        while (group[size_t(vertex)] != vertex)
            vertex = group[size_t(vertex)] = group[size_t(group[size_t(vertex)])];
        return vertex;
    }

    const vn_Crossing &crossing;
    const vn_BoolSolid (&solids)[2];
    int side;
    std::vector<int32_t> group;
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
        for (const vn_CutLine &line : crossing.lines) {
            const int32_t polygon = line.polygon[side];
            const int32_t face = openFace(faceOf, polygon);
            const bool forward = (side == FIRST) != inside;
            addSide(face, forward ? line.from : line.to, forward ? line.to : line.from, 0);
        }

        for (int i = 0; i < mesh->nbPolygons; ++i) {
            const uint32_t first = solid.firstTriangle[size_t(i)];
            if (first == solid.firstTriangle[size_t(i) + 1])
                continue;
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
        std::erase_if(shape.faces,
                      [](const vn_CutFace &face) { return !face.whole && face.sides.size() < 3; });
    }

  private:
    int keeps(int32_t vertex) { return inside ? insides[vertex] : 1 - insides[vertex]; }

    int32_t openFace(std::vector<int32_t> &faceOf, int32_t polygon)
    {
        int32_t &face = faceOf[size_t(polygon)];
        if (face < 0) {
            face = int32_t(shape.faces.size());
            shape.faces.push_back({side, polygon, false, {}});
        }
        return face;
    }

    void addSide(int32_t face, int32_t from, int32_t to, int32_t edge)
    {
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
        if (a == b)
            return;
        const vn_CutSource &source = shape.sources[size_t(side)];
        std::vector<int32_t> starts, ends;
        const auto put = [](std::vector<int32_t> &list, int32_t vertex, int times) {
            for (; times > 0; --times)
                list.push_back(vertex);
        };
        const int atStart = keeps(a), atEnd = keeps(b);
        const int32_t from = shape.standsFor[size_t(source.firstVertex + a)];
        const int32_t to = shape.standsFor[size_t(source.firstVertex + b)];
        put(starts, from, atStart);
        put(ends, from, -atStart);
        const auto pass = [&](const vn_Pierce &pierce) {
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
        put(ends, to, atEnd);
        put(starts, to, -atEnd);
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

// ---- The results

static bool isWanted(const char *offSwitch)
{
    return getenv(offSwitch) == nullptr;
}

static VN_Mesh *finish(vn_CutShape &shape, const VN_BoolSetup &setup, double distance)
{
    if (setup.facesCleanup && isWanted("VN_BOOL_NO_FACES_CLEANUP"))
        shape.joinFaces(distance);
    if (isWanted("VN_BOOL_NO_EDGES_CLEANUP"))
        shape.dropStraightVertices(distance, setup.edgesCleanup);
    return shape.makeMesh(setup.materialLimit);
}

static VN_Mesh *finishOperand(const vn_CutShape &shape, int operand, const VN_BoolSetup &setup,
                              double distance)
{
    vn_CutShape part = shape;
    std::erase_if(part.faces, [&](const vn_CutFace &face) { return face.source != operand; });
    return finish(part, setup, distance);
}

static void compute(const VN_BoolSetup &setup, const VN_Mesh *first, const VN_Mesh *second, VN_Mesh **result,
                    VN_Mesh **result2)
{
    vn_BoolSolid solids[2];
    solids[FIRST].read(first, nullptr);
    solids[SECOND].read(second, setup.matrix);
    const double distance = touchDistance(solids);
    const std::vector<int32_t> met = meetVertices(solids[FIRST], solids[SECOND], distance);
    const VN_Dvector centre = solids[FIRST].places.empty() ? VN_Dvector{} : solids[FIRST].places[0];
    for (vn_BoolSolid &solid : solids)
        solid.prepare(centre, distance);

    const bool isUnion = setup.operation == VN_BOOLEAN_UNION,
               isDifference = setup.operation == VN_BOOLEAN_DIFFERENCE;
    vn_CutShape shape;
    for (int side : {FIRST, SECOND}) {
        vn_CutSource source = {solids[side].mesh};
        source.firstVertex = int32_t(shape.places.size());
        source.inwards = side == SECOND && isDifference;
        source.turned = solids[side].mirrored != source.inwards;
        if (side == SECOND) {
            source.normalMatrix = setup.normalMatrix;
            source.materialOffset = setup.materialOffset;
        }
        shape.sources.push_back(source);
        shape.places.insert(shape.places.end(), solids[side].places.begin(), solids[side].places.end());
        for (const int32_t vertex : solids[side].standsFor) {
            const bool isMet = side == SECOND && met[size_t(vertex)] >= 0;
            shape.standsFor.push_back(isMet ? shape.standsFor[size_t(met[size_t(vertex)])]
                                            : source.firstVertex + vertex);
        }
    }
    shape.firstNew = int32_t(shape.places.size());

    shape.faces.reserve(size_t(first->nbPolygons) + size_t(second->nbPolygons));

    // Where surfaces lie on each other, a union takes the first one's, and nothing thin is left over.
    vn_Crossing crossing(solids[FIRST], solids[SECOND], isUnion, distance);
    crossing.find(shape.firstNew);
    shape.places.resize(shape.places.size() + crossing.pierces[FIRST].size() +
                        crossing.pierces[SECOND].size());
    for (size_t i = shape.standsFor.size(); i < shape.places.size(); ++i)
        shape.standsFor.push_back(int32_t(i));
    for (int side : {FIRST, SECOND})
        for (const vn_Pierce &pierce : crossing.pierces[side]) {
            const std::vector<VN_Dvector> &places = solids[side].places;
            const VN_Dvector from = places[size_t(pierce.from)];
            shape.places[size_t(pierce.vertex)] = from + (places[size_t(pierce.to)] - from) * pierce.at;
        }

    KeptPolygons(shape, crossing, solids, FIRST, !isUnion && !isDifference, false).add();
    KeptPolygons(shape, crossing, solids, SECOND, !isUnion, isDifference).add();
    shape.joinVertices(2 * distance);
    shape.dropSlivers(2 * distance);

    if (setup.resultMode == VN_BOOLEAN_ONE_MESH) {
        *result = finish(shape, setup, distance);
        return;
    }
    *result =
        finishOperand(shape, setup.resultMode == VN_BOOLEAN_SECOND_ONLY ? SECOND : FIRST, setup, distance);
    if (setup.resultMode == VN_BOOLEAN_TWO_MESHES)
        *result2 = finishOperand(shape, SECOND, setup, distance);
}

VN_Mesh *vn_booleanOfBodies(int operation, VN_Mesh *first, VN_Mesh *second)
{
    VN_BoolSetup setup = {};
    setup.operation = operation;
    setup.materialLimit = INT16_MAX;
    for (int i = 0; i < 4; ++i)
        setup.matrix[i][i] = setup.normalMatrix[i][i] = 1;
    VN_Mesh *result = nullptr, *other = nullptr;
    compute(setup, first, second, &result, &other);
    return result;
}

int VN_computeBoolean(VN_BoolSetup *setup, VN_Mesh *first, VN_Mesh *second, VN_Mesh **result,
                      VN_Mesh **result2)
{
    if (result)
        *result = nullptr;
    if (result2)
        *result2 = nullptr;
    if (!setup || !first || !second || !result || !result2 || setup->operation < VN_BOOLEAN_UNION ||
        setup->operation > VN_BOOLEAN_DIFFERENCE)
        return -1;

    try {
        const vn_MeshPtr unitedFirst(vn_uniteBodies(first)), unitedSecond(vn_uniteBodies(second));
        compute(*setup, unitedFirst ? unitedFirst.get() : first, unitedSecond ? unitedSecond.get() : second,
                result, result2);
        return 0;
    } catch (const std::bad_alloc &) {
        VN_meshDispose(result);
        VN_meshDispose(result2);
        VN_error(VN_ERR_MEMORY, "VN_computeBoolean()");
        return -1;
    }
}
