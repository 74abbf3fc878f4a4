#include "core/geometry/trim/bands.h"

#include <algorithm>
#include <cmath>
#include <tuple>

// The loops are cut where they meet a line. The part between two cuts is a chain: it runs inside one band, from line to
// line, with the region on its left. From its end, the border of the region follows the line to the start of the next
// chain.

namespace
{
// A corner of a loop, or a place where it crosses a line. Level 2i is line i, and level 2i + 1 the band above it.
struct Node {
    double u, v;
    int level;
    int placeIndex;
};

struct Chain {
    int first, last; // indexes of nodes
    int band;
    int next = 0;      // the chain that follows in the polygon
    bool isUsed = false; // already belongs to a polygon
};

// An end of a chain, described in relation to its line
struct ChainEnd {
    int line;
    bool above; // the chain is in the band above the line, else in the one below
    int placeIndex;
    double slope; // change of u for each unit of distance from the line
    int chain;
    bool opens; // along the line, the region is on the right of this place, else on the left

    bool coincidesWith(const ChainEnd &other) const
    {
        return placeIndex == other.placeIndex && slope == other.slope;
    }
};

class Cutter
{
  public:
    Cutter(vn_Bands &out, const std::vector<double> &lines, const std::vector<double> &columns)
        : out(out), lines(lines), columns(columns)
    {
    }

    void addLoop(const VN_Dpoint2D *points, int count);
    void numberPlaces();
    void closePolygons();

  private:
    vn_Bands &out;
    const std::vector<double> &lines, &columns;
    std::vector<Node> nodes;
    std::vector<Chain> chains;
    std::vector<double> placeU;
    std::vector<Node> ring; // the loop that is being added
    size_t first = 0;       // first corner of the polygon that is being made

    Node nodeAt(const VN_Dpoint2D &point) const;
    void addCrossings(const Node &from, const Node &to);
    void addChains(int from);
    std::vector<ChainEnd> sortedEnds() const;
    void linkEnds(const ChainEnd &opening, const ChainEnd &closing);
    void linkLine(ChainEnd *begin, ChainEnd *end);
    void addCorner(const vn_Bands::Corner &corner);
    void followLine(const Node &from, const Node &to, bool above);
    void finishPolygon(int band);
};
} // namespace

// --- from loops to chains

Node Cutter::nodeAt(const VN_Dpoint2D &point) const
{
    const int last = int(lines.size()) - 1;
    const int line = std::min(
        int(std::lower_bound(lines.begin(), lines.end(), point.v - TRIM_SAME) - lines.begin()), last);
    if (std::fabs(lines[line] - point.v) <= TRIM_SAME)
        return {point.u, lines[line], 2 * line, /*placeIndex=*/-1};
    return {point.u, point.v, std::max(2 * line - 1, 1), /*placeIndex=*/-1};
}

void Cutter::addCrossings(const Node &from, const Node &to)
{
    // Always computed from the lower end, so that two loops with a common edge cross the line in the same place.
    const bool up = from.level < to.level;
    const Node &low = up ? from : to, &high = up ? to : from;
    const int first = low.level / 2 + 1, last = (high.level - 1) / 2;
    for (int i = first; i <= last; ++i) {
        const int line = up ? i : first + last - i;
        const double fraction = (lines[line] - low.v) / (high.v - low.v);
        ring.push_back({low.u + (high.u - low.u) * fraction, lines[line], 2 * line, /*placeIndex=*/-1});
    }
}

void Cutter::addLoop(const VN_Dpoint2D *points, int count)
{
    ring.clear();
    for (int i = 0; i < count; ++i) {
        const Node node = nodeAt(points[i]);
        if (i > 0)
            addCrossings(Node(ring.back()), node);
        ring.push_back(node);
    }
    addCrossings(Node(ring.back()), Node(ring.front()));

    const auto start = std::find_if(ring.begin(), ring.end(), [](const Node &n) { return n.level % 2 == 0; });
    if (start == ring.end()) {
        // The loop meets no line, so it is a polygon of its own.
        first = out.corners.size();
        for (const Node &node : ring)
            out.corners.push_back({node.u, node.v, /*placeIndex=*/-1});
        finishPolygon(ring.front().level / 2);
        return;
    }

    std::rotate(ring.begin(), start, ring.end());
    ring.push_back(Node(ring.front()));
    const int from = int(nodes.size());
    nodes.insert(nodes.end(), ring.begin(), ring.end());
    addChains(from);
}

void Cutter::addChains(int from)
{
    for (int i = from + 1; i < int(nodes.size()); ++i) {
        const int start = nodes[from].level, end = nodes[i].level;
        if (end % 2 != 0)
            continue;
        // A part that runs along a line isn't a chain, since polygons follow the line there anyway.
        const bool inside = i > from + 1;
        if (inside || start != end)
            chains.push_back({from, i, inside ? nodes[from + 1].level / 2 : std::min(start, end) / 2});
        from = i;
    }
}

// --- places on the lines

void Cutter::numberPlaces()
{
    std::vector<int> onLines;
    for (int i = 0; i < int(nodes.size()); ++i)
        if (nodes[i].level % 2 == 0)
            onLines.push_back(i);
    std::sort(onLines.begin(), onLines.end(), [&](int a, int b) {
        return std::pair(nodes[a].level, nodes[a].u) < std::pair(nodes[b].level, nodes[b].u);
    });

    out.firstPlace.reserve(lines.size() + 1);
    placeU.reserve(lines.size() * columns.size() + onLines.size());
    auto next = onLines.begin();
    for (int line = 0; line < int(lines.size()); ++line) {
        out.firstPlace.push_back(int(placeU.size()));
        size_t column = 0;
        while (next != onLines.end() && nodes[*next].level == 2 * line) {
            Node &node = nodes[*next++];
            while (column < columns.size() && columns[column] <= node.u + TRIM_SAME)
                placeU.push_back(columns[column++]);
            if (int(placeU.size()) == out.firstPlace.back() || node.u - placeU.back() > TRIM_SAME)
                placeU.push_back(node.u);
            node.placeIndex = int(placeU.size()) - 1;
            node.u = placeU.back();
        }
        placeU.insert(placeU.end(), columns.begin() + column, columns.end());
    }
    out.firstPlace.push_back(int(placeU.size()));
}

// --- polygons

// Sorts the ends by line. For each line, those of chains below it come before those above it, and then from left to
// right
std::vector<ChainEnd> Cutter::sortedEnds() const
{
    std::vector<ChainEnd> ends;
    ends.reserve(2 * chains.size());
    const auto add = [&](int chain, const Node &endNode, const Node &beside, bool starts) {
        const int line = endNode.level / 2;
        const bool above = chains[chain].band == line;
        const double slope = (beside.u - endNode.u) / std::fabs(beside.v - endNode.v);
        ends.push_back({line, above, endNode.placeIndex, slope, chain, starts != above});
    };
    for (int i = 0; i < int(chains.size()); ++i) {
        const Node *start = &nodes[chains[i].first], *end = &nodes[chains[i].last];
        add(i, start[0], start[1], /*starts=*/true);
        add(i, end[0], end[-1], /*starts=*/false);
    }
    std::sort(ends.begin(), ends.end(), [](const ChainEnd &a, const ChainEnd &b) {
        return std::tie(a.line, a.above, a.placeIndex, a.slope, a.chain) <
               std::tie(b.line, b.above, b.placeIndex, b.slope, b.chain);
    });
    return ends;
}

// Polygons have the region on their left. So they follow the line below them to the right, and the line above them to
// the left.
void Cutter::linkEnds(const ChainEnd &opening, const ChainEnd &closing)
{
    if (opening.above)
        chains[opening.chain].next = closing.chain;
    else
        chains[closing.chain].next = opening.chain;
}

// Links the ends on one side of a line. From left to right, the region begins at one end and stops at the next. If
// loops overlap slightly, as sampled curves that touch each other may do, an end may have no partner on its right. Such
// ends are linked in their order, so that all polygons close.
void Cutter::linkLine(ChainEnd *begin, ChainEnd *end)
{
    std::vector<const ChainEnd *> open, unmatched;
    for (ChainEnd *here = begin; here != end; ++here) {
        // Of two ends with the same place and slope, the one that fits comes first.
        for (ChainEnd *other = here + 1; other != end && here->coincidesWith(*other); ++other)
            if (here->opens != open.empty() && other->opens == open.empty())
                std::swap(*here, *other);

        if (here->opens) {
            open.push_back(here);
        } else if (open.empty()) {
            unmatched.push_back(here);
        } else {
            linkEnds(*open.back(), *here);
            open.pop_back();
        }
    }
    for (size_t i = 0; i < open.size() && i < unmatched.size(); ++i)
        linkEnds(*open[i], *unmatched[i]);
}

void Cutter::addCorner(const vn_Bands::Corner &corner)
{
    auto &corners = out.corners;
    if (corner.placeIndex >= 0) {
        // Removes a spike that leads back to the same place: it is thinner than the tolerance.
        if (corners.size() >= first + 2 && corners[corners.size() - 2].placeIndex == corner.placeIndex)
            corners.pop_back();
        if (corners.size() > first && corners.back().placeIndex == corner.placeIndex)
            return;
    }
    corners.push_back(corner);
}

void Cutter::followLine(const Node &from, const Node &to, bool above)
{
    const int step = above ? 1 : -1;
    for (int placeIndex = from.placeIndex + step; (to.placeIndex - placeIndex) * step > 0; placeIndex += step)
        addCorner({placeU[placeIndex], from.v, placeIndex});
}

// Rotates the polygon so that it begins at its leftmost corner; of two, at the upper one.
void Cutter::finishPolygon(int band)
{
    auto &corners = out.corners;
    if (corners.size() > first + 1 && corners.back().placeIndex >= 0 &&
        corners.back().placeIndex == corners[first].placeIndex)
        corners.pop_back();
    if (corners.size() < first + 3) {
        corners.resize(first);
        return;
    }

    const auto begin = corners.begin() + int64_t(first);
    std::rotate(begin,
                std::min_element(begin, corners.end(),
                                 [](const vn_Bands::Corner &a, const vn_Bands::Corner &b) {
                                     return a.u < b.u || (a.u == b.u && a.v > b.v);
                                 }),
                corners.end());
    out.polygons.push_back({band, int(first), int(corners.size())});
}

void Cutter::closePolygons()
{
    // An estimate: most places are corners of two polygons.
    out.corners.reserve(out.corners.size() + 2 * placeU.size() + nodes.size());

    std::vector<ChainEnd> ends = sortedEnds();
    ChainEnd *const last = ends.data() + ends.size();
    for (ChainEnd *begin = ends.data(), *end = begin; begin != last; begin = end) {
        while (end != last && end->line == begin->line && end->above == begin->above)
            ++end;
        linkLine(begin, end);
    }

    for (size_t start = 0; start < chains.size(); ++start) {
        if (chains[start].isUsed)
            continue;
        first = out.corners.size();
        for (int i = int(start); !chains[i].isUsed;) {
            Chain &chain = chains[i];
            chain.isUsed = true;
            for (int node = chain.first; node <= chain.last; ++node)
                addCorner({nodes[node].u, nodes[node].v, nodes[node].placeIndex});
            const Node &from = nodes[chain.last], &to = nodes[chains[chain.next].first];
            followLine(from, to, chain.band == from.level / 2);
            i = chain.next;
        }
        finishPolygon(chains[start].band);
    }

    std::sort(out.polygons.begin(), out.polygons.end(),
              [&](const vn_Bands::Polygon &a, const vn_Bands::Polygon &b) {
                  return std::tuple(a.band, out.corners[a.first].u, a.first) <
                         std::tuple(b.band, out.corners[b.first].u, b.first);
              });
}

vn_Bands::vn_Bands(const vn_Loops &loops, const std::vector<double> &lines,
                   const std::vector<double> &columns)
{
    Cutter cutter(*this, lines, columns);
    for (int i = 0; i < loops.count(); ++i)
        if (loops.ends[i] > loops.begin(i))
            cutter.addLoop(&loops.points[loops.begin(i)], loops.ends[i] - loops.begin(i));
    cutter.numberPlaces();
    cutter.closePolygons();
}
