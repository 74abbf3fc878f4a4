/*
 * Finds where the surfaces of two solids cut each other: the points where edges of one go through
 * triangles of the other, and the lines that join these points. find() pairs triangles whose boxes
 * meet, tests their edges, numbers the points and then joins them. The questions build on each
 * other from isBefore() up to pierce(), and depth() uses the same ones. Ties and contacts within
 * the tolerance are decided as if the first solid had grown or shrunk a little. Both solids are
 * kept by pointer and must outlive the object.
 */
#include "core/geometry/boolean/crossing.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "core/system/parallel.h"
#include "core/system/vector_operators.h"

// The solids are seen from above: x runs to the right, y up the page, z towards the eye. `side` is the solid of the
// first thing in each question; the second belongs to the other solid.

vn_Crossing::vn_Crossing(const vn_BoolSolid &first, const vn_BoolSolid &second, bool firstGrows, double reach)
    : solids{&first, &second}, growth(firstGrows ? 1 : -1), tolerance(reach)
{
}

// Positive if b points to the left of a as seen from above, negative if to the right. For (4, 0)
// and (1, 2) it is 4 * 2 - 0 * 1 = 8.
static double cross2(const VN_Dvector &a, const VN_Dvector &b)
{
    return a.x * b.y - a.y * b.x;
}

// ---- Questions

bool vn_Crossing::isBefore(int side, int32_t vertex, int32_t other) const
{
    // Whichever side asks, the first solid's vertex is compared in the same way. So exactly one of
    // two vertices is before the other, and the sums built on span() stay consistent.
    const int32_t first = side == 0 ? vertex : other, second = side == 0 ? other : vertex;
    const double a = solids[0]->turned[size_t(first)].x, b = solids[1]->turned[size_t(second)].x;
    // At equal x, the first solid's vertex counts as moved along its outward direction, or against
    // it if the solid shrinks.
    const bool isFirstBefore = a < b || (a == b && growth * solids[0]->outwards[size_t(first)].x < 0);
    return isFirstBefore == (side == 0);
}

// 1: the edge goes to the right past the vertex, -1 to the left, 0 not past it
int vn_Crossing::span(int side, int32_t vertex, Edge edge) const
{
    // For a vertex at x = 2, an edge from x = 0 to 5 gives 1 - 0 = 1, and one from 3 to 5 gives 1
    // - 1 = 0.
    return isBefore(side, vertex, edge.to) - isBefore(side, vertex, edge.from);
}

// Whether the vertex is farther up the page than the edge's line. The line is taken as endless, so
// callers first check with span() that the edge goes past the vertex.
bool vn_Crossing::isHigher(int side, int32_t vertex, Edge edge) const
{
    const vn_BoolSolid &own = *solids[side], &other = *solids[1 - side];
    const VN_Dvector &p = own.turned[size_t(vertex)];
    const VN_Dvector *from = &other.turned[size_t(edge.from)], *to = &other.turned[size_t(edge.to)];
    // From left to right, so that a positive `off` means up the page for either direction of the
    // edge.
    if (from->x > to->x)
        std::swap(from, to);

    const VN_Dvector along = *to - *from;
    const double off = cross2(along, p - *from);
    const double size = std::hypot(along.x, along.y);
    // `off` is the distance seen from above, times `size`. Multiplying the tolerance avoids a
    // division by 0 for an upright edge.
    if (std::fabs(off) > tolerance * size)
        return off > 0;
    // Things that look close from above can be far apart in height. Only a contact in space is
    // left to the movement below.
    const VN_Dvector away = cross(along, p - *from);
    if (dot(away, away) > tolerance * tolerance * dot(along, along))
        return off > 0;

    // It touches the edge.
    const VN_Dvector move = side == 0
                                ? own.outwards[size_t(vertex)]
                                : -(other.outwards[size_t(edge.from)] + other.outwards[size_t(edge.to)]);
    // What counts is the vertex's movement relative to the edge. If the edge belongs to the first
    // solid, it is the edge that moves, hence the minus sign above.
    return growth * cross2(along, move) > 0;
}

// 1: the vertex stands over or under a triangle that looks up, -1 one that looks down, 0 beside it
int vn_Crossing::covers(int side, int32_t vertex, const vn_BoolTriangle &triangle) const
{
    // For the triangle (0, 0), (4, 0), (0, 4) and a vertex at (1, 1), the first border gives 1 *
    // 1, the second -1 * 0 and the third isn't passed: 1. At (1, 5) the second gives -1 * 1, so
    // the sum is 0.
    int sum = 0;
    for (int k = 0; k < 3; ++k) {
        const Edge edge = {triangle.vertex[k], triangle.vertex[(k + 1) % 3]};
        // The smaller number goes first, so that both triangles at a border ask exactly the same
        // question and can't disagree about it.
        if (const int way = span(side, vertex, edge))
            sum += way * isHigher(side, vertex, {std::min(edge.from, edge.to), std::max(edge.from, edge.to)});
    }
    return sum;
}

// Looks only at the triangle's plane, so callers ask covers() first.
bool vn_Crossing::isUnder(int side, int32_t vertex, int32_t number) const
{
    const vn_BoolSolid &own = *solids[side], &other = *solids[1 - side];
    const VN_Dvector &normal = other.normals[size_t(number)];
    const VN_Dvector &corner = other.turned[size_t(other.triangles[size_t(number)].vertex[0])];
    double height = dot(normal, own.turned[size_t(vertex)] - corner);
    if (std::fabs(height) <= tolerance)
        height = side == 0 ? growth * dot(own.outwards[size_t(vertex)], normal) : -growth;
    // Behind a triangle that looks up is under it, and so is in front of one that looks down: -2 *
    // 1 and 2 * -1 are both negative.
    return height * normal.z < 0;
}

// 1: the edge goes over or under the other one from its right to its left, -1 from left to right
int vn_Crossing::crosses(int side, Edge edge, Edge other) const
{
    // Compares whether `edge` is higher on the page at both ends of the stretch of x that the
    // edges share. Vertices outside this stretch give 0. For an edge from (1, -1) to (3, 1) and
    // another from (0, 0) to (4, 0), only the first one's ends count: 1 * 1 - 1 * 0 = 1.
    int sum = 0;
    if (const int way = span(side, edge.to, other))
        sum += way * isHigher(side, edge.to, other);
    if (const int way = span(side, edge.from, other))
        sum -= way * isHigher(side, edge.from, other);
    // Here the other edge's vertex is asked, so the answer is negated to mean again that `edge` is
    // higher.
    if (const int way = span(1 - side, other.to, edge))
        sum += way * !isHigher(1 - side, other.to, edge);
    if (const int way = span(1 - side, other.from, edge))
        sum -= way * !isHigher(1 - side, other.from, edge);
    return sum;
}

// Expects the first solid's edge first. A caller that asks for the second solid's edge must swap
// the arguments and negate the result.
bool vn_Crossing::isSecondAbove(Edge first, Edge second) const
{
    const VN_Dvector &a = solids[0]->turned[size_t(first.from)], &b = solids[1]->turned[size_t(second.from)];
    const VN_Dvector alongA = solids[0]->turned[size_t(first.to)] - a;
    const VN_Dvector alongB = solids[1]->turned[size_t(second.to)] - b;
    VN_Dvector up = cross(alongA, alongB);
    const double sizes = dot(alongA, alongA) * dot(alongB, alongB);

    // Parallel edges: what is square to them and points up. The farther ends are as good as any.
    if (dot(up, up) <= 1e-20 * sizes)
        up = cross(alongA, cross({0, 0, 1}, alongA));
    const double size = length(up);
    // The first edge is upright or has no length, so nothing square to it points up.
    if (size == 0)
        return b.z > a.z;
    up *= (up.z < 0 ? -1 : 1) / size;

    double height = dot(up, b - a);
    // In contact, the second edge is above if the first one moves down, hence the minus sign.
    if (std::fabs(height) <= tolerance)
        height = -growth *
                 dot(up, solids[0]->outwards[size_t(first.from)] + solids[0]->outwards[size_t(first.to)]);
    return height > 0;
}

// How often the other solid, which must be closed, encloses the vertex. Inside a box only the top
// is overhead, which gives 1. Below the box, top and bottom give 1 - 1 = 0.
int vn_Crossing::depth(int side, int32_t vertex) const
{
    const vn_BoolSolid &other = *solids[1 - side];
    const VN_Dvector &place = solids[side]->turned[size_t(vertex)];
    const vn_BoolBox column = {{place.x, place.y, -INFINITY}, {place.x, place.y, INFINITY}};
    int sum = 0;
    other.boxes->eachMeeting(column, [&](int32_t number) {
        if (const int way = covers(side, vertex, other.triangles[size_t(number)]))
            sum += way * isUnder(side, vertex, number);
    });
    return sum;
}

// ---- Edges and triangles

// On the edge, 0 to 1
double vn_Crossing::crossingPlace(int side, Edge edge, Edge other) const
{
    const VN_Dvector &from = solids[side]->turned[size_t(edge.from)];
    const VN_Dvector &start = solids[1 - side]->turned[size_t(other.from)];
    const VN_Dvector along = solids[side]->turned[size_t(edge.to)] - from;
    const VN_Dvector across = solids[1 - side]->turned[size_t(other.to)] - start;
    const double sine = cross2(along, across);
    // An edge from (0, 0) to (4, 0) and another from (1, -1) to (1, 1) give 2 / 8 = 0.25. If they
    // look parallel from above, the middle is used. crosses() decides without this quotient, so
    // the result may need clamping.
    const double place = sine != 0 ? cross2(start - from, across) / sine : 0.5;
    return std::clamp(place, 0.0, 1.0);
}

// What is over the edge changes at its ends, where it comes over or under the triangle's borders, and where it goes
// through it. The sum is 0.
bool vn_Crossing::pierce(int side, Edge edge, int32_t number, vn_Pierce &found) const
{
    const vn_BoolSolid &own = *solids[side], &other = *solids[1 - side];
    const vn_BoolTriangle &triangle = other.triangles[size_t(number)];
    double low = 1, high = 0; // the part of the edge that is over or under the triangle
    const auto reach = [&](double place) {
        low = std::min(low, place);
        high = std::max(high, place);
    };

    // Adds up the changes at ends and borders; what remains comes from going through the triangle.
    // 1 means that the edge enters the other solid, -1 that it leaves it. Starting under a
    // triangle that looks up and ending over it gives 0 - 1 = -1.
    int turn = 0;
    if (const int way = covers(side, edge.to, triangle)) {
        turn += way * isUnder(side, edge.to, number);
        reach(1);
    }
    if (const int way = covers(side, edge.from, triangle)) {
        turn -= way * isUnder(side, edge.from, number);
        reach(0);
    }
    for (int k = 0; k < 3; ++k) {
        const int32_t a = triangle.vertex[k], b = triangle.vertex[(k + 1) % 3];
        const Edge border = {std::min(a, b), std::max(a, b)};
        const int way = crosses(side, edge, border);
        if (!way)
            continue;
        const bool above = side == 0 ? isSecondAbove(edge, border) : !isSecondAbove(border, edge);
        // `way` is for the border from its smaller to its larger number. The sign converts it to
        // the triangle's own direction, so that two triangles running along a border in opposite
        // directions cancel out.
        turn -= (a < b ? way : -way) * above;
        reach(crossingPlace(side, edge, border));
    }
    if (!turn)
        return false;

    const VN_Dvector &corner = other.turned[size_t(triangle.vertex[0])],
                     &normal = other.normals[size_t(number)];
    const double start = dot(normal, own.turned[size_t(edge.from)] - corner);
    const double end = dot(normal, own.turned[size_t(edge.to)] - corner);
    // Distances of 3 at the start and -1 at the end give 3 / 4 = 0.75.
    double place = start != end ? start / (start - end) : low;
    // If the whole edge lies in the plane within the tolerance, the quotient means little, so the
    // nearer end is taken.
    if (std::fabs(start) <= tolerance && std::fabs(end) <= tolerance)
        place = std::fabs(start) < std::fabs(end) ? 0 : 1;
    found = {edge.from, edge.to, number, turn, std::clamp(place, low, std::max(low, high)), -1};
    return true;
}

// Pairs hold a triangle of each solid, the first one's in the upper half.
static int32_t triangleOf(int64_t pair, int side)
{
    // A pair of 5 << 32 | 7 gives 5 for side 0 and 7 for side 1.
    return int32_t(side == 0 ? pair >> 32 : pair & 0x7fffffff);
}

void vn_Crossing::findPierces(int side, const std::vector<int64_t> &pairs)
{
    struct Candidate {
        int32_t from, to, triangle;
        auto operator<=>(const Candidate &) const = default;
    };
    std::vector<Candidate> candidates;
    candidates.reserve(pairs.size() * 3);
    for (const int64_t pair : pairs) {
        const vn_BoolTriangle &triangle = solids[side]->triangles[size_t(triangleOf(pair, side))];
        for (int k = 0; k < 3; ++k) {
            // Stored from the smaller to the larger number, an edge shared by two triangles gives
            // equal candidates. Without their removal below, one point would get several vertices.
            const int32_t a = triangle.vertex[k], b = triangle.vertex[(k + 1) % 3];
            if (a != b)
                candidates.push_back({std::min(a, b), std::max(a, b), triangleOf(pair, 1 - side)});
        }
    }
    // findPierce() searches by this order, which the steps below preserve.
    std::sort(candidates.begin(), candidates.end());
    candidates.erase(std::unique(candidates.begin(), candidates.end()), candidates.end());

    std::vector<vn_Pierce> found(candidates.size());
    VN_parallelFor(int64_t(candidates.size()), 256, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i) {
            const Candidate &candidate = candidates[size_t(i)];
            // Each candidate has its own slot, so threads need no lock and the order doesn't
            // depend on them.
            if (!pierce(side, {candidate.from, candidate.to}, candidate.triangle, found[size_t(i)]))
                found[size_t(i)].turn = 0;
        }
    });
    std::erase_if(found, [](const vn_Pierce &pierce) { return pierce.turn == 0; });
    pierces[side] = std::move(found);
}

static const vn_Pierce *findPierce(const std::vector<vn_Pierce> &pierces, int32_t from, int32_t to,
                                   int32_t triangle)
{
    const auto key = std::make_tuple(from, to, triangle);
    const auto keyOf = [](const vn_Pierce &p) { return std::make_tuple(p.from, p.to, p.triangle); };
    const auto found = std::partition_point(pierces.begin(), pierces.end(),
                                            [&](const vn_Pierce &p) { return keyOf(p) < key; });
    return found != pierces.end() && keyOf(*found) == key ? &*found : nullptr;
}

// Each piece has an end where an edge of one triangle goes through the other one, and as many starts as ends.
void vn_Crossing::findLines(const std::vector<int64_t> &pairs)
{
    struct End {
        double place;
        int32_t vertex;
    };
    std::vector<End> starts, ends;
    for (const int64_t pair : pairs) {
        const int32_t number[2] = {triangleOf(pair, 0), triangleOf(pair, 1)};
        // The direction in which the two planes meet. Swapping the normals would swap starts and
        // ends.
        const VN_Dvector along =
            cross(solids[1]->normals[size_t(number[1])], solids[0]->normals[size_t(number[0])]);
        starts.clear();
        ends.clear();
        for (int side = 0; side < 2; ++side) {
            const vn_BoolTriangle &triangle = solids[side]->triangles[size_t(number[side])];
            for (int k = 0; k < 3; ++k) {
                const int32_t a = triangle.vertex[k], b = triangle.vertex[(k + 1) % 3];
                const vn_Pierce *pierce =
                    findPierce(pierces[side], std::min(a, b), std::max(a, b), number[1 - side]);
                if (!pierce)
                    continue;
                const VN_Dvector &from = solids[side]->turned[size_t(pierce->from)];
                const VN_Dvector place =
                    from + (solids[side]->turned[size_t(pierce->to)] - from) * pierce->at;
                // `turn` is for the edge from its smaller to its larger number, so it is reversed
                // if the triangle runs along it the other way. Along the line, the first solid's
                // triangle starts where its border enters the other solid, the second's where it
                // leaves.
                const bool enters = (a < b) == (pierce->turn > 0);
                for (int i = std::abs(pierce->turn); i > 0; --i)
                    (enters == (side == 0) ? starts : ends).push_back({dot(along, place), pierce->vertex});
            }
        }

        const auto isFirst = [](const End &a, const End &b) { return a.place < b.place; };
        std::sort(starts.begin(), starts.end(), isFirst);
        std::sort(ends.begin(), ends.end(), isFirst);
        // Starts at 1 and 5 with ends at 3 and 8 give the pieces 1 to 3 and 5 to 8.
        for (size_t i = 0; i < std::min(starts.size(), ends.size()); ++i)
            lines.push_back({{solids[0]->triangles[size_t(number[0])].polygon,
                              solids[1]->triangles[size_t(number[1])].polygon},
                             starts[i].vertex,
                             ends[i].vertex});
    }
}

void vn_Crossing::find(int32_t firstNewVertex)
{
    constexpr int64_t piece = 1024;
    const auto count = int64_t(solids[0]->triangles.size());
    // One list for each range of triangles, so 2500 triangles need 3. Joining them in order makes
    // the pairs independent of the threads' timing.
    std::vector<std::vector<int64_t>> found(size_t((count + piece - 1) / piece));
    VN_parallelFor(count, piece, [&](int64_t first, int64_t last) {
        std::vector<int64_t> &pairs = found[size_t(first / piece)];
        for (int64_t i = first; i < last; ++i) {
            const vn_BoolTriangle &triangle = solids[0]->triangles[size_t(i)];
            const VN_Dvector &a = solids[0]->turned[size_t(triangle.vertex[0])];
            vn_BoolBox box = {a, a};
            for (int k = 1; k < 3; ++k) {
                const VN_Dvector &corner = solids[0]->turned[size_t(triangle.vertex[k])];
                box.add({corner, corner});
            }
            box.widen(tolerance);
            solids[1]->boxes->eachMeeting(box, [&](int32_t other) { pairs.push_back(i << 32 | other); });
        }
    });
    std::vector<int64_t> pairs;
    for (const std::vector<int64_t> &some : found)
        pairs.insert(pairs.end(), some.begin(), some.end());

    for (int side = 0; side < 2; ++side) {
        findPierces(side, pairs);
        for (vn_Pierce &pierce : pierces[side])
            pierce.vertex = firstNewVertex++;
    }
    // Copies the vertex numbers, so it must follow the numbering. It must also precede the sorting
    // below, which breaks the order that findPierce() needs.
    findLines(pairs);

    // Puts the points on each edge in order from its smaller to its larger vertex, with the vertex
    // number deciding between equal places.
    for (std::vector<vn_Pierce> &some : pierces)
        std::sort(some.begin(), some.end(), [](const vn_Pierce &a, const vn_Pierce &b) {
            return std::tie(a.from, a.to, a.at, a.vertex) < std::tie(b.from, b.to, b.at, b.vertex);
        });
}
