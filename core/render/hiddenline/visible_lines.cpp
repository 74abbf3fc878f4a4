#include "core/render/hiddenline/visible_lines.h"

#include <iterator>
#include <utility>

#include "core/render/hiddenline/screen_grid.h"
#include "core/system/parallel.h"

static constexpr int64_t batchSize = 1024; // edges that a thread takes at once

// Tolerance for surfaces that touch: they don't hide each other, so that an object on a floor keeps its lower edges.
// Coordinates in the scene have about 7 digits.
static constexpr double touchingDistance = 2e-6;
static constexpr double sideMargin = 1e-9; // a triangle also hides lines right behind its sides
static constexpr double shortest = 1e-6;   // shorter visible parts are gaps between triangles

static vn_LinePoint between(const vn_LinePoint &a, const vn_LinePoint &b, double fraction)
{
    return {a.x + (b.x - a.x) * fraction, a.y + (b.y - a.y) * fraction,
            a.near + (b.near - a.near) * fraction};
}

namespace
{
struct LineSection {
    double from = 0, to = 1; // as parts of a line, 0 to 1

    // Reduces the part to where a value is above 0; the value is linear, and given at both ends of the line
    void keepAbove0(double atStart, double atEnd)
    {
        if (atStart < 0 && atEnd < 0)
            to = -1;
        else if (atStart < 0)
            from = std::max(from, atStart / (atStart - atEnd));
        else if (atEnd < 0)
            to = std::min(to, atStart / (atStart - atEnd));
    }
    bool isEmpty() const { return !(from < to); }
    bool operator<(const LineSection &other) const { return from < other.from; }
};

using Crossing = std::pair<int32_t, int32_t>; // two triangles, the lower index first

// An edge of a surface that lies exactly in another surface, where the two intersect
struct Contact {
    vn_LinePoint from, to;
    std::array<int32_t, 2> side;
};

struct FoundLines {
    std::vector<vn_VisibleLine> lines;
    std::vector<Crossing> crossings;
    std::vector<Contact> contacts;
};

// How much nearer than the line the triangle's plane is, at both ends of the line
struct Lead {
    double atStart, atEnd;
    double least; // the smallest difference that counts

    Lead(const vn_Cover &cover, const vn_LinePoint &a, const vn_LinePoint &b, bool isPerspective)
        : atStart(cover.near.at(a) - a.near), atEnd(cover.near.at(b) - b.near),
          least(touchingDistance * ((isPerspective ? std::max(a.near, b.near) : 1) + cover.slope))
    {
    }
    bool changesSide() const
    {
        return (atStart > least && atEnd < -least) || (atStart < -least && atEnd > least);
    }
    bool isInPlane() const { return fabs(atStart) < least && fabs(atEnd) < least; }
    double crossesAt() const { return atStart / (atStart - atEnd); }
};

// Returns the part of a line inside a triangle. The sides of a triangle seen edge-on are parallel but for rounding, so
// only its corners limit the part.
LineSection sectionInside(const vn_LineScene &scene, const vn_Cover &cover, const vn_LinePoint &a,
                          const vn_LinePoint &b, LineSection section)
{
    for (const vn_LinearValue &side : cover.side) {
        section.keepAbove0(side.at(a) + sideMargin, side.at(b) + sideMargin);
        if (section.to < section.from)
            return section;
    }
    const auto corner = [&](int i) { return scene.points[size_t(cover.corner[i])]; };
    for (const auto axis : {&vn_LinePoint::x, &vn_LinePoint::y}) {
        const auto [low, high] = std::minmax({corner(0).*axis, corner(1).*axis, corner(2).*axis});
        section.keepAbove0(a.*axis - low + sideMargin, b.*axis - low + sideMargin);
        section.keepAbove0(high - a.*axis + sideMargin, high - b.*axis + sideMargin);
    }
    return section;
}

class EdgeHider
{
  public:
    EdgeHider(const vn_LineScene &from, const vn_ScreenGrid &cells) : scene(from), grid(cells) {}

    // Finds the visible parts of an edge, and with wantsCrossings also intersections with triangles
    void find(const vn_LineEdge &edge, bool wantsCrossings, FoundLines *foundLines)
    {
        vn_LinePoint a = scene.points[size_t(edge.from)], b = scene.points[size_t(edge.to)];
        if (!isfinite(a.x + a.y + a.near + b.x + b.y + b.near))
            return;
        LineSection shown;
        shown.keepAbove0(1 - a.x, 1 - b.x);
        shown.keepAbove0(1 + a.x, 1 + b.x);
        shown.keepAbove0(1 - a.y, 1 - b.y);
        shown.keepAbove0(1 + a.y, 1 + b.y);
        if (shown.isEmpty())
            return;
        const vn_LinePoint start = between(a, b, shown.from), end = between(a, b, shown.to);
        a = start;
        b = end;

        hidden.clear();
        contacts.clear();
        const bool wantsContacts = wantsCrossings && !edge.isDrawn;
        const double farthest = std::min(a.near, b.near) -
                                touchingDistance * (scene.isPerspective ? std::max(a.near, b.near) : 1);
        grid.walk(a, b, [&](const vn_Cover &cover, double from, double to) {
            if (cover.nearest <= farthest)
                return;
            const Lead lead(cover, a, b, scene.isPerspective);
            const bool hides = edge.isDrawn && (lead.atStart > lead.least || lead.atEnd > lead.least);
            const bool crosses = wantsCrossings && lead.changesSide();
            if (!hides && !crosses) {
                if (wantsContacts && lead.isInPlane() && !haveCommonPoint(edge, cover))
                    addContact(edge, cover, sectionInside(scene, cover, a, b, {from, to}));
                return;
            }
            LineSection behind = sectionInside(scene, cover, a, b, {from, to});
            if (behind.to < behind.from)
                return;
            if (crosses && behind.from <= lead.crossesAt() && lead.crossesAt() <= behind.to)
                addCrossings(edge, cover, &foundLines->crossings);
            behind.keepAbove0(lead.atStart - lead.least, lead.atEnd - lead.least);
            if (hides && !behind.isEmpty())
                hidden.push_back(behind);
        });
        if (edge.isDrawn)
            addVisible(a, b, &foundLines->lines);
        if (!contacts.empty())
            joinContacts(edge, a, b, &foundLines->contacts);
    }

  private:
    static bool haveCommonPoint(const vn_LineEdge &edge, const vn_Cover &cover)
    {
        return std::any_of(std::begin(cover.corner), std::end(cover.corner),
                           [&](int32_t corner) { return corner == edge.from || corner == edge.to; });
    }

    static void addCrossings(const vn_LineEdge &edge, const vn_Cover &cover, std::vector<Crossing> *crossings)
    {
        if (haveCommonPoint(edge, cover))
            return;
        for (const int32_t side : edge.side)
            if (side >= 0 && side != cover.triangle)
                crossings->push_back(std::minmax(side, cover.triangle));
    }

    // For an edge in the triangle's plane: whether the surface continues in front of the triangle on one side, and
    // behind it on the other
    bool goesThrough(const vn_LineEdge &edge, const vn_Cover &cover) const
    {
        bool isInFront = false, isBehind = false;
        for (const int32_t side : edge.side) {
            if (side < 0 || side == cover.triangle)
                return false;
            for (const int32_t corner : scene.triangles[size_t(side)].corner)
                if (corner != edge.from && corner != edge.to) {
                    const vn_LinePoint &p = scene.points[size_t(corner)];
                    const Lead lead(cover, p, p, scene.isPerspective);
                    isInFront |= lead.atStart < -lead.least;
                    isBehind |= lead.atStart > lead.least;
                }
        }
        return isInFront && isBehind;
    }

    void addContact(const vn_LineEdge &edge, const vn_Cover &cover, const LineSection &section)
    {
        if (!section.isEmpty() && goesThrough(edge, cover))
            contacts.push_back(section);
    }

    // The length of a gap, as a part of the line
    static double crackIn(const vn_LinePoint &a, const vn_LinePoint &b)
    {
        return shortest / std::max({fabs(b.x - a.x), fabs(b.y - a.y), shortest});
    }

    // Joins contacts that continue each other.
    void joinContacts(const vn_LineEdge &edge, const vn_LinePoint &a, const vn_LinePoint &b,
                      std::vector<Contact> *result)
    {
        const double crack = crackIn(a, b);
        std::sort(contacts.begin(), contacts.end());
        for (size_t i = 0, next; i < contacts.size(); i = next) {
            LineSection section = contacts[i];
            for (next = i + 1; next < contacts.size() && contacts[next].from <= section.to; ++next)
                section.to = std::max(section.to, contacts[next].to);
            if (section.to > section.from + crack) // else they only meet in a point
                result->push_back({between(a, b, section.from), between(a, b, section.to), edge.side});
        }
    }

    void addVisible(const vn_LinePoint &a, const vn_LinePoint &b, std::vector<vn_VisibleLine> *lines)
    {
        const auto add = [&](double from, double to) {
            const vn_LinePoint start = between(a, b, from), end = between(a, b, to);
            lines->push_back({{float(start.x), float(start.y)}, {float(end.x), float(end.y)}});
        };
        if (hidden.empty())
            return add(0, 1);

        const double crack = crackIn(a, b);
        std::sort(hidden.begin(), hidden.end());
        double reached = 0;
        for (const LineSection &section : hidden) {
            if (section.from > reached + crack)
                add(reached, section.from);
            reached = std::max(reached, section.to);
        }
        if (reached < 1 - crack)
            add(reached, 1);
    }

    const vn_LineScene &scene;
    const vn_ScreenGrid &grid;
    std::vector<LineSection> hidden, contacts;
};

// ---- Intersections of surfaces

// Adds the points where sides of `through` intersect the triangle `cover`. Returns false if a side lies in its plane,
// since that side is already an edge or a contact
bool addIntersections(const vn_LineScene &scene, const vn_Cover &through, const vn_Cover &cover,
                      std::vector<vn_LinePoint> *points)
{
    for (int i = 0; i < 3; ++i) {
        const vn_LinePoint &a = scene.points[size_t(through.corner[i])],
                           &b = scene.points[size_t(through.corner[(i + 1) % 3])];
        const Lead lead(cover, a, b, scene.isPerspective);
        if (lead.isInPlane())
            return false;
        if ((lead.atStart > 0) == (lead.atEnd > 0))
            continue;
        const double crossesAt = lead.crossesAt();
        const LineSection inside = sectionInside(scene, cover, a, b, {});
        if (inside.from <= crossesAt && crossesAt <= inside.to)
            points->push_back(between(a, b, crossesAt));
    }
    return true;
}

// Adds the line in which two triangles intersect as an edge of both.
void addCrossing(vn_LineScene *scene, const vn_ScreenGrid &grid, const Crossing &crossing)
{
    std::vector<vn_LinePoint> points;
    const vn_Cover &a = grid.coverOf(crossing.first), &b = grid.coverOf(crossing.second);
    if (!addIntersections(*scene, a, b, &points) || !addIntersections(*scene, b, a, &points) ||
        points.size() < 2)
        return;

    const auto isLeft = [](const vn_LinePoint &p, const vn_LinePoint &q) {
        return p.x != q.x ? p.x < q.x : p.y < q.y;
    };
    const auto [from, to] = std::minmax_element(points.begin(), points.end(), isLeft);
    const auto number = int32_t(scene->points.size());
    scene->points.push_back(*from);
    scene->points.push_back(*to);
    scene->edges.push_back({number, number + 1, {{crossing.first, crossing.second}}, /*isDrawn=*/true});
}
} // namespace

// ---- All edges

static FoundLines findVisibleFrom(const vn_LineScene &scene, const vn_ScreenGrid &grid, size_t firstEdge,
                                  bool wantsCrossings)
{
    const auto count = int64_t(scene.edges.size() - firstEdge);
    std::vector<FoundLines> pieces(size_t((count + batchSize - 1) / batchSize));
    VN_parallelFor(count, batchSize, [&](int64_t first, int64_t last) {
        EdgeHider hider(scene, grid);
        for (int64_t i = first; i < last; ++i)
            hider.find(scene.edges[firstEdge + size_t(i)], wantsCrossings,
                       &pieces[size_t(first / batchSize)]);
    });

    FoundLines found;
    for (const FoundLines &piece : pieces) {
        std::copy(piece.lines.begin(), piece.lines.end(), std::back_inserter(found.lines));
        std::copy(piece.crossings.begin(), piece.crossings.end(), std::back_inserter(found.crossings));
        std::copy(piece.contacts.begin(), piece.contacts.end(), std::back_inserter(found.contacts));
    }
    return found;
}

std::vector<vn_VisibleLine> vn_findVisibleLines(vn_LineScene *scene)
{
    const vn_ScreenGrid grid(*scene);
    FoundLines foundLines = findVisibleFrom(*scene, grid, /*firstEdge=*/0, /*wantsCrossings=*/true);

    std::vector<Crossing> &crossings = foundLines.crossings;
    std::sort(crossings.begin(), crossings.end());
    crossings.erase(std::unique(crossings.begin(), crossings.end()), crossings.end());
    const size_t firstNew = scene->edges.size();
    for (const Crossing &crossing : crossings)
        addCrossing(scene, grid, crossing);
    for (const Contact &contact : foundLines.contacts) {
        const auto number = int32_t(scene->points.size());
        scene->points.push_back(contact.from);
        scene->points.push_back(contact.to);
        scene->edges.push_back({number, number + 1, contact.side, /*isDrawn=*/true});
    }

    const FoundLines linesOfNewEdges = findVisibleFrom(*scene, grid, firstNew, /*wantsCrossings=*/false);
    foundLines.lines.insert(foundLines.lines.end(), linesOfNewEdges.lines.begin(),
                            linesOfNewEdges.lines.end());
    return std::move(foundLines.lines);
}
