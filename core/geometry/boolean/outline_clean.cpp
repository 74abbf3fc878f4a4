// What cutting leaves behind: vertices that nearly coincide, polygons without width, vertices that nothing needs.

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "core/geometry/boolean/boxes.h"
#include "core/geometry/boolean/outline_sides.h"
#include "core/system/groups.h"
#include "core/system/vector_operators.h"

// Gives both directions of an edge one key, with the lower vertex in the upper half: 7→3 and 3→7
// both become 3 << 32 | 7. Vertices must not be negative, or the sign would fill the upper half.
static int64_t edgeKey(int32_t a, int32_t b)
{
    return int64_t(std::min(a, b)) << 32 | std::max(a, b);
}

// Fewer than three sides enclose nothing. Whole faces have an empty list by nature and must be
// spared. The faces behind a removed one move up, so indices into the list don't outlive this
// call.
static void dropEmptyFaces(std::vector<vn_CutFace> &faces)
{
    std::erase_if(faces, [](const vn_CutFace &face) { return !face.whole && face.sides.size() < 3; });
}

// ---- Vertices that nearly coincide

void vn_CutShape::joinVertices(double distance)
{
    // Only vertices of opened faces take part, each once. The distance must be above zero, because
    // places are divided by it to find their cell.
    std::vector<int32_t> cut;
    for (const vn_CutFace &face : faces)
        if (!face.whole)
            for (const vn_CutSide &side : face.sides)
                cut.push_back(side.from);
    std::sort(cut.begin(), cut.end());
    cut.erase(std::unique(cut.begin(), cut.end()), cut.end());

    // Cells as wide as the distance: what is near lies in one of 27.
    const auto cellOf = [&](double part) { return int64_t(std::floor(part / distance)) & 0x1fffff; };
    // Each part keeps 21 bits and wraps round, so cell -1 is 0x1fffff and its right neighbour is
    // 0, as it should be. Distant cells may share a key, which costs time but joins nothing, since
    // the true distance is tested below.
    const auto keyOf = [](int64_t x, int64_t y, int64_t z) {
        return (x & 0x1fffff) << 42 | (y & 0x1fffff) << 21 | (z & 0x1fffff);
    };
    std::unordered_multimap<int64_t, int32_t> cells;
    // Vertices below firstNew never search, so they stay what they are. A vertex that joins
    // another isn't entered in the cells, so nothing joins it in turn: with distance 1 and new
    // vertices at 0, 0.8 and 1.6, the second joins the first, but the third is 1.6 away from that
    // one and stays.
    for (const int32_t vertex : cut) { // in rising order: the sources' own first
        const VN_Dvector &place = places[size_t(vertex)];
        const int64_t x = cellOf(place.x), y = cellOf(place.y), z = cellOf(place.z);
        int32_t nearest = -1;
        double least = distance * distance;
        // i counts through three digits to the base 3, each less 1: 0 is the cell at (-1, -1, -1),
        // 13 the vertex's own, 26 the one at (1, 1, 1).
        for (int i = 0; vertex >= firstNew && i < 27; ++i) {
            const auto [from, to] = cells.equal_range(keyOf(x + i % 3 - 1, y + i / 3 % 3 - 1, z + i / 9 - 1));
            for (auto other = from; other != to; ++other) {
                const VN_Dvector off = places[size_t(other->second)] - place;
                if (const double d = dot(off, off); d < least || (d == least && other->second < nearest)) {
                    nearest = other->second;
                    least = d;
                }
            }
        }
        if (nearest < 0)
            cells.emplace(keyOf(x, y, z), vertex);
        else
            standsFor[size_t(vertex)] = nearest;
    }

    // Whole faces need no change here, since the vertices of the sources kept their numbers. Sides
    // whose ends are now one vertex vanish in cancelling.
    for (vn_CutFace &face : faces)
        if (!face.whole) {
            for (vn_CutSide &side : face.sides) {
                side.from = standsFor[size_t(side.from)];
                side.to = standsFor[size_t(side.to)];
            }
            vn_cancelSides(face.sides);
        }
    dropEmptyFaces(faces);
}

// ---- Parts of polygons without width

using Splits = std::unordered_map<int64_t, std::vector<int32_t>>; // vertices on each edge

// Notes for each side of a face the other vertices of the face that lie on it
static void findTouches(const std::vector<vn_CutSide> &sides, const std::vector<VN_Dvector> &places,
                        double distance, Splits &splits)
{
    // Both tests work without root or division: place / size is the fraction of the way along the
    // side, and dot(away, away) is the squared distance times size. For a side from (0, 0, 0) to
    // (4, 0, 0) and a vertex at (1, 0.5, 0), place is 4 of 16 and away squared is 4, so it touches
    // from distance 0.5 on.
    const auto look = [&](const vn_CutSide &side, int32_t vertex) {
        if (vertex == side.from || vertex == side.to)
            return;
        const VN_Dvector start = places[size_t(side.from)];
        const VN_Dvector along = places[size_t(side.to)] - start, off = places[size_t(vertex)] - start;
        const double place = dot(off, along), size = dot(along, along);
        if (place <= 0 || place >= size)
            return;
        const VN_Dvector away = cross(along, off);
        if (dot(away, away) <= distance * distance * size)
            splits[edgeKey(side.from, side.to)].push_back(vertex);
    };

    constexpr size_t few = 40;
    if (sides.size() <= few) {
        for (const vn_CutSide &side : sides)
            for (const vn_CutSide &other : sides)
                look(side, other.from);
        return;
    }
    // For many sides, boxes spare the test of each vertex against each side. They are widened by
    // the distance, or a vertex just beside a side that runs along an axis would be missed.
    std::vector<vn_BoolBox> around;
    for (const vn_CutSide &side : sides) {
        vn_BoolBox box = {places[size_t(side.from)], places[size_t(side.from)]};
        box.add({places[size_t(side.to)], places[size_t(side.to)]});
        box.widen(distance);
        around.push_back(box);
    }
    const vn_BoolBoxes boxes(std::move(around));
    for (const vn_CutSide &other : sides)
        boxes.eachMeeting({places[size_t(other.from)], places[size_t(other.from)]},
                          [&](int32_t side) { look(sides[size_t(side)], other.from); });
}

// The lists run from the lower vertex to the higher, so a side that runs down takes its list
// reversed. With 5 and 7 on edge 3-9, 3→9 becomes 3→5, 5→7, 7→9 and 9→3 becomes 9→7, 7→5, 5→3.
// Each piece keeps the source, polygon and edge of the whole side.
static void splitSides(std::vector<vn_CutSide> &sides, const Splits &splits)
{
    std::vector<vn_CutSide> pieces;
    for (vn_CutSide side : sides) {
        const auto found = splits.find(edgeKey(side.from, side.to));
        if (found != splits.end()) {
            std::vector<int32_t> between = found->second;
            if (side.from > side.to)
                std::reverse(between.begin(), between.end());
            const int32_t end = side.to;
            for (const int32_t vertex : between) {
                side.to = vertex;
                pieces.push_back(side);
                side.from = vertex;
            }
            side.to = end;
        }
        pieces.push_back(side);
    }
    sides = std::move(pieces);
    vn_cancelSides(sides);
}

// A sliver goes by being split until its sides cancel. If 3 lies on side 1→2 of the triangle 1, 2,
// 3, that side becomes 1→3, 3→2, which cancels with 2→3 and 3→1, and the empty face is dropped.
// The neighbour's 2→1 becomes 2→3, 3→1, which closes the gap.
void vn_CutShape::dropSlivers(double distance)
{
    // A side that was split may lie on further vertices; few do.
    for (int round = 0; round < 10; ++round) {
        Splits splits;
        for (const vn_CutFace &face : faces)
            if (!face.whole)
                findTouches(face.sides, places, distance, splits);
        if (splits.empty())
            return;

        // A cheap test that spares most sides the search in the hash table.
        std::vector<bool> isEnd(places.size());
        for (auto &[key, between] : splits) {
            const auto from = int32_t(key >> 32), to = int32_t(key & 0x7fffffff);
            isEnd[size_t(from)] = isEnd[size_t(to)] = true;
            const VN_Dvector along = places[size_t(to)] - places[size_t(from)];
            // Ordered from the lower end to the higher, as splitSides expects. Vertices at equal
            // places are ordered by number, so that repeats of one vertex stand together and
            // unique finds them.
            std::sort(between.begin(), between.end(), [&](int32_t a, int32_t b) {
                const double placeA = dot(along, places[size_t(a)]), placeB = dot(along, places[size_t(b)]);
                return placeA < placeB || (placeA == placeB && a < b);
            });
            between.erase(std::unique(between.begin(), between.end()), between.end());
        }
        // The splits come from opened faces but apply to all, whole ones too. Both polygons at an
        // edge must get the same vertices, or their sides would no longer be counterparts.
        for (vn_CutFace &face : faces) {
            bool concerned = false;
            eachSide(face, [&](const vn_CutSide &side) {
                concerned |= isEnd[size_t(side.from)] && isEnd[size_t(side.to)] &&
                             splits.contains(edgeKey(side.from, side.to));
            });
            if (!concerned)
                continue;
            openSides(face);
            splitSides(face.sides, splits);
        }
        dropEmptyFaces(faces);
    }
}

// ---- Polygons in one plane

void vn_CutShape::joinFaces(double distance)
{
    constexpr size_t mostSides = 60000; // files count corners in 16 bits
    struct Plane {
        VN_Dvector normal;
        double offset;
        int material;
    };
    std::vector<Plane> planes;
    vn_Groups groups(faces.size());
    std::vector<size_t> nbSides(faces.size());
    // The first face met at each edge; later faces at that edge are compared with it.
    std::unordered_map<int64_t, int32_t> firstFace;

    for (size_t i = 0; i < faces.size(); ++i) {
        const vn_CutSource &source = sources[size_t(faces[i].source)];
        planes.push_back({faceNormal(faces[i]), 0,
                          source.mesh->polygons[faces[i].polygon].material + source.materialOffset});
        bool isFirst = true;
        eachSide(faces[i], [&](const vn_CutSide &side) {
            ++nbSides[i];
            if (isFirst)
                planes[i].offset = dot(planes[i].normal, places[size_t(side.from)]);
            isFirst = false;

            const auto [other, isNew] = firstFace.try_emplace(edgeKey(side.from, side.to), int32_t(i));
            if (isNew)
                return;
            const Plane &a = planes[i], &b = planes[size_t(other->second)];
            const int32_t one = groups.leader(int32_t(i)), two = groups.leader(other->second);
            // For unit normals the length of the difference is nearly the angle in radians. Faces
            // back to back differ by 2 and so never join, even in the same plane.
            if (one == two || a.material != b.material || length(a.normal - b.normal) > 2e-6 ||
                std::fabs(a.offset - b.offset) > distance ||
                nbSides[size_t(one)] + nbSides[size_t(two)] > mostSides)
                return;
            groups.join(one, two);
            nbSides[size_t(std::min(one, two))] += nbSides[size_t(std::max(one, two))];
        });
    }

    std::vector<bool> joined(faces.size());
    for (size_t i = 0; i < faces.size(); ++i) {
        const auto first = size_t(groups.leader(int32_t(i)));
        if (first == i)
            continue;
        // The leader takes over the sides of its group, and its own source and polygon go on to
        // give material and normal. Emptied faces stay in the list until the end, so that the
        // indices of the groups hold. Shared edges run both ways in the collected sides and cancel
        // afterwards.
        openSides(faces[first]);
        openSides(faces[i]);
        faces[first].sides.insert(faces[first].sides.end(), faces[i].sides.begin(), faces[i].sides.end());
        faces[i].sides.clear();
        joined[first] = true;
    }
    for (size_t i = 0; i < faces.size(); ++i)
        if (joined[i])
            vn_cancelSides(faces[i].sides);
    dropEmptyFaces(faces);
}

// ---- Vertices on straight lines

void vn_CutShape::dropStraightVertices(double distance, bool all)
{
    // A vertex that nothing needs has two neighbours, however many polygons name it.
    struct Neighbours {
        int32_t a = -1, b = -1;
        bool more = false;

        // Takes the same neighbour any number of times. If one polygon runs 4→5→6 and the next
        // 6→5→4, vertex 5 has just 4 and 6; a further side 5→9 sets more, and the vertex must
        // stay.
        void add(int32_t vertex)
        {
            if (a < 0 || a == vertex)
                a = vertex;
            else if (b < 0 || b == vertex)
                b = vertex;
            else
                more = true;
        }
    };
    // The table begins at this vertex, so its indices are shifted by first against places.
    const size_t first = all ? 0 : size_t(firstNew);
    std::vector<Neighbours> neighbours(places.size() - first);
    for (const vn_CutFace &face : faces)
        if (all || !face.whole)
            eachSide(face, [&](const vn_CutSide &side) {
                if (size_t(side.from) >= first)
                    neighbours[size_t(side.from) - first].add(side.to);
                if (size_t(side.to) >= first)
                    neighbours[size_t(side.to) - first].add(side.from);
            });

    std::vector<bool> isStraight(places.size());
    bool some = false;
    for (size_t i = 0; i < neighbours.size(); ++i) {
        const Neighbours &beside = neighbours[i];
        if (beside.b < 0 || beside.more)
            continue;
        const VN_Dvector before = places[i + first] - places[size_t(beside.a)];
        const VN_Dvector after = places[size_t(beside.b)] - places[i + first];
        // The cross product divided by this length is the vertex's distance from the line between
        // its neighbours. With neighbours at (0, 0, 0) and (4, 0, 0) and the vertex at (1, 0.5, 0)
        // that is 2 / 4 = 0.5. The dot product rules out a line that turns back on itself.
        const double whole = length(before + after);
        if (dot(before, after) > 0 && length(cross(before, after)) <= distance * whole)
            some = isStraight[i + first] = true;
    }
    if (!some)
        return;

    for (vn_CutFace &face : faces) {
        bool concerned = false;
        eachSide(face, [&](const vn_CutSide &side) { concerned |= isStraight[size_t(side.from)]; });
        if (!concerned)
            continue;
        openSides(face);

        std::unordered_map<int32_t, int32_t> next;
        for (const vn_CutSide &side : face.sides)
            if (isStraight[size_t(side.from)])
                next[side.from] = side.to;
        // Leads each side past all straight vertices in a row: with 5 and 6 straight, 4→5, 5→6,
        // 6→7 leaves 4→7, with the corner data of 4→5. The step count ends the search where a loop
        // has only straight vertices. Each straight vertex that a side leads to must also begin a
        // side of the face, or it has no entry in next.
        for (vn_CutSide &side : face.sides)
            for (size_t steps = next.size(); steps > 0 && isStraight[size_t(side.to)]; --steps)
                side.to = next[side.to];
        std::erase_if(face.sides, [&](const vn_CutSide &side) { return isStraight[size_t(side.from)]; });
        vn_cancelSides(face.sides);
    }
    dropEmptyFaces(faces);
}
