#include "core/geometry/trim/regions.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits.h>
#include <map>
#include <span>

// Snap rounding: all points lie on a grid. If a line passes through the grid cell around a point or around an
// intersection, it is bent to go through that grid point. Then lines meet only in grid points, and all tests are exact.

namespace
{
constexpr int GRID = 1 << 20;

struct GridPoint {
    int x, y;
    auto operator<=>(const GridPoint &) const = default;
    int at(bool inY) const { return inY ? y : x; }
};

enum Region : int { KEPT, CUT, NB_REGIONS, NO_REGION = NB_REGIONS };

// An edge between two places; `from` is the smaller index
struct Edge {
    int from, to;
    std::array<int, NB_REGIONS> times; // number of loops in this direction, minus those running back
    int source, partIndex;
};

constexpr int OUTSIDE = INT_MIN; // winding number outside of the square

// A side of a loop of the given region
struct Segment {
    GridPoint from, to;
    Region region;
    int source, partIndex;
};

// A grid of cells, to find items that are near to each other
class Cells
{
  public:
    explicit Cells(size_t items)
        : side(std::clamp(int(std::sqrt(double(items))), 1, 1024)), cells(size_t(side) * side)
    {
    }

    template <class Visit>
    void visit(const GridPoint &a, const GridPoint &b, const Visit &visitor)
    {
        const auto cellOf = [&](int coordinate) {
            return int(int64_t(std::clamp(coordinate, 0, GRID)) * (side - 1) / GRID);
        };
        for (int y = cellOf(std::min(a.y, b.y) - 1); y <= cellOf(std::max(a.y, b.y) + 1); ++y)
            for (int x = cellOf(std::min(a.x, b.x) - 1); x <= cellOf(std::max(a.x, b.x) + 1); ++x)
                visitor(cells[size_t(y) * side + x]);
    }

  private:
    int side;
    std::vector<std::vector<int>> cells;
};

class Arrangement
{
  public:
    void add(const std::vector<vn_Outline> &outlines, Region region);
    void build();

    // Returns the loops around everything inside, which have it on their left
    template <class IsInside>
    std::vector<vn_RegionLoop> trace(const IsInside &isInside) const;

    // Returns the winding number outside of the region; -1 if its loops surround only holes
    int outsideOf(Region region) const
    {
        constexpr double SMALL = 1e-6;
        return areas[region] < -SMALL ? -1 : 0;
    }
    double areaOf(Region region) const { return areas[region] - outsideOf(region); }

  private:
    struct WindingNumbers {
        std::array<int, NB_REGIONS> left, right; // winding numbers on both sides
    };

    void addLoop(const std::vector<VN_Dpoint2D> &loop, Region region, int source,
                 const std::vector<int> &parts = {});
    void findPoints();
    void bendSegments();
    void computeSides();
    WindingNumbers sidesOf(int edge) const;
    bool onBorder(const Edge &edge) const;
    std::array<int, NB_REGIONS> windingBelow(int edge, bool inY) const;

    std::vector<Segment> segments;
    std::array<double, NB_REGIONS> areas = {};
    std::vector<GridPoint> gridPoints;
    std::vector<Edge> edges;
    std::vector<WindingNumbers> sides;
    std::array<std::vector<std::vector<int>>, 2> bands; // for x and y: the edges that extend into each band
};
} // namespace

static int64_t crossProduct(const GridPoint &origin, const GridPoint &a, const GridPoint &b)
{
    return int64_t(a.x - origin.x) * (b.y - origin.y) - int64_t(a.y - origin.y) * (b.x - origin.x);
}

static GridPoint onGrid(const VN_Dpoint2D &point)
{
    const auto round = [](double coordinate) {
        return int(std::lround(std::clamp(coordinate, 0.0, 1.0) * GRID));
    };
    return {round(point.u), round(point.v)};
}

// --- lines that run from border to border

constexpr VN_Dpoint2D CORNERS[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};

// Returns the position along the border, counter-clockwise from the lower left corner; each side has length 1
static double alongBorder(const VN_Dpoint2D &p)
{
    const double away[] = {p.v, 1.0 - p.u, 1.0 - p.v, p.u}, along[] = {p.u, p.v, 1.0 - p.u, 1.0 - p.v};
    const int64_t side = std::min_element(away, away + 4) - away;
    return double(side) + std::clamp(along[side], 0.0, 1.0);
}

namespace
{
struct BorderSection {
    double from, to; // positions along the border; `to` is larger, by at most 4
};
} // namespace

static BorderSection sectionBehind(const vn_Outline &line)
{
    const double from = alongBorder(line.points.back()), to = alongBorder(line.points.front());
    return {from, to < from ? to + 4.0 : to};
}

// Each open line is closed along the border, counter-clockwise. Several such lines together may surround the whole
// square too often. Returns how often: the least number of closings at any place of the border.
static int roundsTooMany(const std::vector<BorderSection> &sections)
{
    std::vector<double> ends = {0.0, 4.0};
    for (const BorderSection &section : sections)
        for (const double end : {section.from, section.to})
            ends.push_back(std::fmod(end, 4.0));
    std::sort(ends.begin(), ends.end());

    int least = int(sections.size());
    for (size_t i = 1; i < ends.size(); ++i) {
        constexpr double SMALL = 1e-6;
        if (ends[i] - ends[i - 1] < SMALL)
            continue;
        const double middle = (ends[i - 1] + ends[i]) / 2;
        least = std::min(
            least, int(std::count_if(sections.begin(), sections.end(), [&](const BorderSection &section) {
                return (section.from < middle && middle < section.to) || middle + 4.0 < section.to;
            })));
    }
    return least;
}

void Arrangement::add(const std::vector<vn_Outline> &outlines, Region region)
{
    std::vector<BorderSection> sections;
    for (const vn_Outline &outline : outlines) {
        if (outline.points.empty())
            continue;
        std::vector<VN_Dpoint2D> loop = outline.points;
        if (outline.open) {
            sections.push_back(sectionBehind(outline));
            for (int corner = int(sections.back().from) + 1; corner < sections.back().to; ++corner)
                loop.push_back(CORNERS[corner % 4]);
        }
        addLoop(loop, region, outline.source, outline.parts);
    }
    for (int i = roundsTooMany(sections); i > 0; --i)
        addLoop({CORNERS[0], CORNERS[3], CORNERS[2], CORNERS[1]}, region, VN_REGION_BORDER);
}

void Arrangement::addLoop(const std::vector<VN_Dpoint2D> &loop, Region region, int source,
                          const std::vector<int> &parts)
{
    areas[region] += vn_areaOf(loop);
    for (size_t i = 0, before = loop.size() - 1; i < loop.size(); before = i++)
        if (const GridPoint from = onGrid(loop[before]), to = onGrid(loop[i]); from != to)
            segments.push_back({from, to, region, source, before < parts.size() ? parts[before] : -1});
}

// --- grid points and edges

void Arrangement::findPoints()
{
    Cells cells(segments.size());
    for (int i = 0; i < int(segments.size()); ++i) {
        const Segment &a = segments[i];
        gridPoints.push_back(a.from);
        cells.visit(a.from, a.to, [&](std::vector<int> &cell) {
            for (const int other : cell) {
                const Segment &b = segments[other];
                const double from = double(crossProduct(b.from, b.to, a.from)),
                             to = double(crossProduct(b.from, b.to, a.to));
                if (from * to < 0.0 &&
                    double(crossProduct(a.from, a.to, b.from)) * double(crossProduct(a.from, a.to, b.to)) <
                        0.0) {
                    const double fraction = from / (from - to);
                    gridPoints.push_back({int(std::lround(a.from.x + fraction * (a.to.x - a.from.x))),
                                          int(std::lround(a.from.y + fraction * (a.to.y - a.from.y)))});
                }
            }
            cell.push_back(i);
        });
    }
    std::sort(gridPoints.begin(), gridPoints.end());
    gridPoints.erase(std::unique(gridPoints.begin(), gridPoints.end()), gridPoints.end());
}

// Leads each segment through all grid points whose cell it crosses
void Arrangement::bendSegments()
{
    Cells cells(gridPoints.size());
    for (int i = 0; i < int(gridPoints.size()); ++i) {
        bool isFirst = true; // one cell is enough for each grid point
        cells.visit(gridPoints[i], gridPoints[i], [&](std::vector<int> &cell) {
            if (isFirst)
                cell.push_back(i);
            isFirst = false;
        });
    }

    std::vector<std::pair<int64_t, int>> stops;
    for (const Segment &segment : segments) {
        const GridPoint &a = segment.from, &b = segment.to;
        const int64_t dx = b.x - a.x, dy = b.y - a.y;
        stops.clear();
        cells.visit(a, b, [&](const std::vector<int> &cell) {
            for (const int i : cell) {
                const GridPoint &p = gridPoints[i];
                const bool beside = p.x < std::min(a.x, b.x) || p.x > std::max(a.x, b.x) ||
                                    p.y < std::min(a.y, b.y) || p.y > std::max(a.y, b.y);
                if (!beside && 2 * std::abs(crossProduct(a, b, p)) <= std::abs(dx) + std::abs(dy))
                    stops.push_back({(p.x - a.x) * dx + (p.y - a.y) * dy, i});
            }
        });
        std::sort(stops.begin(), stops.end());
        stops.erase(std::unique(stops.begin(), stops.end()), stops.end());
        for (size_t i = 1; i < stops.size(); ++i) {
            const int from = stops[i - 1].second, to = stops[i].second;
            Edge edge = {std::min(from, to), std::max(from, to), {}, segment.source, segment.partIndex};
            if (segment.region != NO_REGION)
                edge.times[segment.region] = from < to ? 1 : -1;
            edges.push_back(edge);
        }
    }
}

bool Arrangement::onBorder(const Edge &edge) const
{
    const GridPoint &a = gridPoints[edge.from], &b = gridPoints[edge.to];
    return (a.x == b.x && (a.x == 0 || a.x == GRID)) || (a.y == b.y && (a.y == 0 || a.y == GRID));
}

void Arrangement::build()
{
    // The border of the square is always added, since the result may need it where no loop runs.
    for (int i = 0; i < 4; ++i)
        segments.push_back(
            {onGrid(CORNERS[i]), onGrid(CORNERS[(i + 1) % 4]), NO_REGION, VN_REGION_BORDER, -1});
    findPoints();
    bendSegments();

    // Joins edges in the same place. The source is that of a kept loop, if there is one.
    std::sort(edges.begin(), edges.end(), [](const Edge &a, const Edge &b) {
        return a.from != b.from ? a.from < b.from
               : a.to != b.to   ? a.to < b.to
                                : unsigned(a.source) < unsigned(b.source);
    });
    size_t kept = 0;
    for (const Edge &edge : edges) {
        if (kept > 0 && edges[kept - 1].from == edge.from && edges[kept - 1].to == edge.to)
            for (int i = 0; i < NB_REGIONS; ++i)
                edges[kept - 1].times[i] += edge.times[i];
        else
            edges[kept++] = edge;
    }
    edges.resize(kept);
    computeSides();
}

// Returns the winding numbers just below the middle of the edge, or, with inY = false, to the left of it. They are
// counted by the edges that a line from there to the border of the square crosses.
std::array<int, NB_REGIONS> Arrangement::windingBelow(int index, bool inY) const
{
    const Edge &edge = edges[index];
    const GridPoint &a = gridPoints[edge.from], &b = gridPoints[edge.to];
    // Both are doubled, to stay whole numbers
    const int64_t along = int64_t(a.at(!inY)) + b.at(!inY), height = int64_t(a.at(inY)) + b.at(inY);

    std::array<int, NB_REGIONS> around = {};
    const auto &band = bands[!inY];
    for (const int other : band[size_t(along / 2 * int64_t(band.size()) / (GRID + 1))]) {
        const Edge &crossed = edges[other];
        const GridPoint &p = gridPoints[crossed.from], &q = gridPoints[crossed.to];
        const int64_t from = 2 * int64_t(p.at(!inY)), to = 2 * int64_t(q.at(!inY));
        if (other == index || (from <= along) == (to <= along))
            continue;
        // Tests whether the crossed edge is below: the cross product has the sign of its direction if the place is
        // above it
        const int64_t above = (height - 2 * int64_t(p.at(inY))) * (to - from) -
                              (along - from) * 2 * (int64_t(q.at(inY)) - p.at(inY));
        const bool rises = to > from;
        if ((above > 0) != rises || above == 0)
            continue;
        // Below a place, a loop around it runs to the right; on its left, the loop runs down.
        const int sign = rises == inY ? 1 : -1;
        for (int i = 0; i < NB_REGIONS; ++i)
            around[i] += sign * crossed.times[i];
    }
    return around;
}

void Arrangement::computeSides()
{
    for (const bool inY : {false, true}) {
        bands[inY].resize(std::clamp<size_t>(edges.size() / 2, 1, 4096));
        const int64_t count = int64_t(bands[inY].size());
        for (int i = 0; i < int(edges.size()); ++i) {
            const int a = gridPoints[edges[i].from].at(inY), b = gridPoints[edges[i].to].at(inY);
            for (int64_t band = std::min(a, b) * count / (GRID + 1);
                 band <= std::max(a, b) * count / (GRID + 1); ++band)
                bands[inY][band].push_back(i);
        }
    }

    struct Meeting {
        int count, edges[2];
    };
    std::vector<Meeting> meetings(gridPoints.size());
    for (int i = 0; i < int(edges.size()); ++i)
        for (const int point : {edges[i].from, edges[i].to}) {
            Meeting &meeting = meetings[point];
            if (meeting.count < 2)
                meeting.edges[meeting.count] = i;
            ++meeting.count;
        }

    // Where only two edges meet, both have the same winding numbers, so these are computed once for a whole chain.
    sides.resize(edges.size());
    std::vector<char> known(edges.size());
    for (int first = 0; first < int(edges.size()); ++first) {
        if (known[first])
            continue;
        known[first] = true;
        sides[first] = sidesOf(first);
        for (int point : {edges[first].from, edges[first].to})
            for (int edge = first; meetings[point].count == 2;) {
                const int next = meetings[point].edges[meetings[point].edges[0] == edge];
                if (known[next])
                    break;
                known[next] = true;
                const bool sameDirection = (edges[edge].to == point) == (edges[next].from == point);
                sides[next] =
                    sameDirection ? sides[edge] : WindingNumbers{sides[edge].right, sides[edge].left};
                point = edges[next].from == point ? edges[next].to : edges[next].from;
                edge = next;
            }
    }

    for (size_t i = 0; i < edges.size(); ++i) {
        if (!onBorder(edges[i]))
            continue;
        const GridPoint &a = gridPoints[edges[i].from], &b = gridPoints[edges[i].to];
        const bool turnsLeft = a.y == b.y ? (a.y == 0) == (b.x > a.x) : (a.x == 0) == (b.y < a.y);
        (turnsLeft ? sides[i].right : sides[i].left).fill(OUTSIDE);
    }
}

Arrangement::WindingNumbers Arrangement::sidesOf(int index) const
{
    const Edge &edge = edges[index];
    const GridPoint &a = gridPoints[edge.from], &b = gridPoints[edge.to];
    // The line for counting crosses the edge as steeply as possible
    const bool inY = std::abs(b.x - a.x) > std::abs(b.y - a.y), lowIsLeft = inY ? b.x < a.x : b.y > a.y;
    const std::array<int, NB_REGIONS> low = windingBelow(index, inY);
    WindingNumbers side = {low, low};
    std::array<int, NB_REGIONS> &high = lowIsLeft ? side.right : side.left;
    for (int k = 0; k < NB_REGIONS; ++k)
        high[k] += lowIsLeft ? -edge.times[k] : edge.times[k];
    return side;
}

double vn_areaOf(const std::vector<VN_Dpoint2D> &points)
{
    double sum = 0.0;
    for (size_t i = 0, before = points.size() - 1; i < points.size(); before = i++)
        sum += points[before].u * points[i].v - points[i].u * points[before].v;
    return sum / 2;
}

namespace
{
// An edge of the result, with the inside on its left
struct DirectedEdge {
    int from, to, source, partIndex;
    int other;   // another edge that starts at the same place, or -1
    bool isUsed; // already belongs to a loop
};

class Boundary
{
  public:
    explicit Boundary(const std::vector<GridPoint> &gridPoints)
        : gridPoints(gridPoints), firstFrom(gridPoints.size(), -1)
    {
    }
    void add(int from, int to, const Edge &edge)
    {
        edges.push_back({from, to, edge.source, edge.partIndex, firstFrom[from], false});
        firstFrom[from] = int(edges.size()) - 1;
    }
    // Divides the edges into simple loops and calls addLoop for each
    template <class AddLoop>
    void partIntoLoops(const AddLoop &addLoop);

  private:
    DirectedEdge *after(const DirectedEdge &edge);
    double angleOf(const DirectedEdge &edge) const
    {
        const GridPoint &a = gridPoints[edge.from], &b = gridPoints[edge.to];
        return std::atan2(double(b.y - a.y), double(b.x - a.x));
    }

    const std::vector<GridPoint> &gridPoints;
    std::vector<DirectedEdge> edges;
    std::vector<int> firstFrom; // by place: an edge that starts there, or -1
};
} // namespace

// Returns the edge that follows: the next one clockwise from the way back, with the region in between.
DirectedEdge *Boundary::after(const DirectedEdge &edge)
{
    const int first = firstFrom[edge.to];
    if (first < 0 || edges[first].other < 0)
        return first < 0 ? nullptr : &edges[first];
    const double back = angleOf(edge) + M_PI;
    DirectedEdge *next = nullptr;
    double least = HUGE_VAL;
    for (int i = first; i >= 0; i = edges[i].other) {
        double turn = std::fmod(back - angleOf(edges[i]), 2 * M_PI);
        turn += turn <= 1e-14 ? 2 * M_PI : 0.0;
        if (!edges[i].isUsed && turn < least) {
            least = turn;
            next = &edges[i];
        }
    }
    return next;
}

template <class AddLoop>
void Boundary::partIntoLoops(const AddLoop &addLoop)
{
    std::vector<const DirectedEdge *> path;
    std::vector<int> visited(gridPoints.size(), -1); // by place: its index in `path`
    for (DirectedEdge &start : edges) {
        path.clear();
        for (DirectedEdge *edge = &start; edge && !edge->isUsed; edge = after(*edge)) {
            edge->isUsed = true;
            visited[edge->from] = int(path.size());
            path.push_back(edge);

            // When the path returns to one of its places, the loop from there on is complete.
            if (const int first = visited[edge->to]; first >= 0) {
                addLoop(std::span(path).subspan(size_t(first)));
                for (size_t i = size_t(first); i < path.size(); ++i)
                    visited[path[i]->from] = -1;
                path.resize(size_t(first));
            }
        }
        for (const DirectedEdge *edge : path)
            visited[edge->from] = -1;
    }
}

template <class IsInside>
std::vector<vn_RegionLoop> Arrangement::trace(const IsInside &isInside) const
{
    Boundary boundary(gridPoints);
    std::map<int, size_t> lengths; // by source: number of its edges
    for (size_t i = 0; i < edges.size(); ++i) {
        const Edge &edge = edges[i];
        ++lengths[edge.source];
        const bool left = isInside(sides[i].left), right = isInside(sides[i].right);
        if (left != right)
            boundary.add(left ? edge.from : edge.to, left ? edge.to : edge.from, edge);
    }

    std::vector<vn_RegionLoop> loops;
    boundary.partIntoLoops([&](std::span<const DirectedEdge *const> path) {
        vn_RegionLoop loop;
        for (const DirectedEdge *edge : path) {
            const GridPoint &point = gridPoints[edge->from];
            loop.points.push_back({double(point.x) / GRID, double(point.y) / GRID});
            const bool isBorder = onBorder({edge->from, edge->to, {}, 0, 0});
            loop.sources.push_back(isBorder ? int(VN_REGION_BORDER) : edge->source);
            loop.parts.push_back(isBorder ? -1 : edge->partIndex);
        }
        loop.area = vn_areaOf(loop.points);
        const int source = path[0]->source;
        if (source >= 0 && lengths[source] == path.size() &&
            std::ranges::all_of(path, [&](const DirectedEdge *edge) { return edge->source == source; }))
            loop.wholeSource = source;
        loops.push_back(std::move(loop));
    });
    return loops;
}

// Sorts loops so that each outline is followed by its holes, and older ones come first.
static std::vector<vn_RegionLoop> inOrder(std::vector<vn_RegionLoop> loops)
{
    const auto newest = [](const vn_RegionLoop &loop) {
        return *std::max_element(loop.sources.begin(), loop.sources.end());
    };
    std::stable_sort(loops.begin(), loops.end(),
                     [&](const auto &a, const auto &b) { return newest(a) < newest(b); });
    const auto surrounds = [](const vn_RegionLoop &outer, const VN_Dpoint2D &point) {
        bool inside = false;
        for (size_t i = 0, before = outer.points.size() - 1; i < outer.points.size(); before = i++) {
            const VN_Dpoint2D &a = outer.points[before], &b = outer.points[i];
            if ((a.v > point.v) != (b.v > point.v) &&
                point.u < a.u + (point.v - a.v) / (b.v - a.v) * (b.u - a.u))
                inside = !inside;
        }
        return inside;
    };

    std::vector<vn_RegionLoop> ordered;
    std::vector<int> outlines(loops.size(), -1);
    for (size_t hole = 0; hole < loops.size(); ++hole) {
        if (loops[hole].area > 0.0)
            continue;
        // Tests the middle of a side, since a corner may lie on the outline.
        const VN_Dpoint2D &a = loops[hole].points[0], &b = loops[hole].points[1];
        const VN_Dpoint2D middle = {(a.u + b.u) / 2, (a.v + b.v) / 2};
        for (size_t i = 0; i < loops.size(); ++i)
            if (loops[i].area > -loops[hole].area &&
                (outlines[hole] < 0 || loops[i].area < loops[outlines[hole]].area) &&
                surrounds(loops[i], middle))
                outlines[hole] = int(i);
    }
    for (size_t i = 0; i < loops.size(); ++i) {
        if (loops[i].area <= 0.0)
            continue;
        ordered.push_back(std::move(loops[i]));
        for (size_t hole = 0; hole < loops.size(); ++hole)
            if (outlines[hole] == int(i))
                ordered.push_back(std::move(loops[hole]));
    }
    return ordered;
}

namespace
{
struct Box {
    VN_Dpoint2D low = {HUGE_VAL, HUGE_VAL}, high = {-HUGE_VAL, -HUGE_VAL};

    void include(const vn_Outline &outline)
    {
        for (const VN_Dpoint2D &p : outline.points) {
            low = {std::min(low.u, p.u), std::min(low.v, p.v)};
            high = {std::max(high.u, p.u), std::max(high.v, p.v)};
        }
    }
    bool meets(const Box &other) const
    {
        constexpr double NEAR = 1e-5;
        return low.u - NEAR < other.high.u && other.low.u - NEAR < high.u && low.v - NEAR < other.high.v &&
               other.low.v - NEAR < high.v;
    }
};
} // namespace

// Takes out loops that are far from the cut, and returns them unchanged. Surfaces may have hundreds of loops, and most
// cuts touch only a few.
static std::vector<vn_RegionLoop> removeFarLoops(std::vector<vn_Outline> *kept,
                                                 const std::vector<vn_Outline> &cut)
{
    const auto area = [](const std::vector<vn_Outline> &outlines) {
        double sum = 0.0;
        for (const vn_Outline &outline : outlines)
            sum += vn_areaOf(outline.points);
        return sum;
    };
    const bool open =
        std::any_of(cut.begin(), cut.end(), [](const vn_Outline &outline) { return outline.open; });
    // Regions with open outlines or without area may extend beyond the bounding boxes of their outlines.
    if (kept->size() < 2 || open || area(*kept) <= 0.0 || area(cut) <= 0.0)
        return {};

    Box cutBox;
    for (const vn_Outline &outline : cut)
        cutBox.include(outline);
    std::vector<vn_RegionLoop> farLoops;
    std::erase_if(*kept, [&](const vn_Outline &outline) {
        Box box;
        box.include(outline);
        if (outline.open || box.meets(cutBox))
            return false;
        farLoops.push_back({outline.points, std::vector<int>(outline.points.size(), outline.source),
                            vn_areaOf(outline.points), outline.source, outline.parts});
        return true;
    });
    return farLoops;
}

// Returns whether a loop is only the gap between two lines that are a few grid steps apart
static bool isSliver(const vn_RegionLoop &loop)
{
    constexpr double NARROW = 8.0 / GRID;
    double perimeter = 0.0;
    for (size_t i = 0, before = loop.points.size() - 1; i < loop.points.size(); before = i++)
        perimeter +=
            std::hypot(loop.points[i].u - loop.points[before].u, loop.points[i].v - loop.points[before].v);
    return std::fabs(loop.area) < vn_smallestRegion && std::fabs(loop.area) < NARROW * perimeter / 2;
}

std::vector<vn_RegionLoop> vn_combineRegions(std::vector<vn_Outline> kept, const std::vector<vn_Outline> &cut,
                                             trimOpType operation, double smallest)
{
    std::vector<vn_RegionLoop> farLoops = removeFarLoops(&kept, cut);
    Arrangement arrangement;
    arrangement.add(kept, KEPT);
    arrangement.add(cut, CUT);
    arrangement.build();
    std::vector<vn_RegionLoop> loops = arrangement.trace([&](const std::array<int, NB_REGIONS> &times) {
        const bool isKept = times[KEPT] > arrangement.outsideOf(KEPT),
                   isCut = times[CUT] > arrangement.outsideOf(CUT);
        return operation == trimOpHole           ? isKept && !isCut
               : operation == trimOpIntersection ? isKept && isCut
                                                 : isKept || isCut;
    });
    std::erase_if(loops, [=](const vn_RegionLoop &loop) {
        return loop.wholeSource < 0 && (std::fabs(loop.area) < smallest || isSliver(loop));
    });
    if (operation != trimOpIntersection)
        std::move(farLoops.begin(), farLoops.end(), std::back_inserter(loops));
    return inOrder(std::move(loops));
}

// Where the region is covered twice, the areas of its loops count twice, but the area of the combined region counts
// once.
double vn_crossedArea(const std::vector<vn_Outline> &outlines)
{
    Arrangement arrangement;
    arrangement.add(outlines, CUT);
    arrangement.build();
    double covered = 0.0;
    for (const vn_RegionLoop &loop :
         arrangement.trace([&](const auto &times) { return times[CUT] > arrangement.outsideOf(CUT); }))
        covered += loop.area;
    return std::fabs(arrangement.areaOf(CUT) - covered);
}
