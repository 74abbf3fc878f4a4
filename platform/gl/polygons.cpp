/*
 * Passes triangles and convex polygons on as a fan and cuts the others into triples of corner
 * numbers. Outline drops one coordinate and fixes the sign of its turns once, so the tests for
 * convexity and for ears work alike for either direction of the outline. It keeps a reference to
 * the corners, which must outlive it.
 */
#include <cmath>
#include <cstring>

#include "platform/gl/raster.h"

// Splits polygons into triangles.
namespace gl
{

namespace
{

// The outline of a polygon, seen along the axis in which it is flattest.
class Outline
{
  public:
    explicit Outline(const std::vector<Vertex> &vertices) : corners(vertices)
    {
        // Each component adds up to twice the signed area of the outline seen along that axis. The
        // square (0,0), (1,0), (1,1), (0,1) gives 2 for z, and -2 in reverse order.
        double normal[3] = {};
        for (size_t i = 0; i < corners.size(); i++) {
            const float *p = corners[i].position, *q = corners[(i + 1) % corners.size()].position;
            for (int k = 0; k < 3; k++) {
                const int u = (k + 1) % 3, v = (k + 2) % 3;
                normal[k] += (double(p[u]) - q[u]) * (double(p[v]) + q[v]);
            }
        }
        int flat = 2;
        for (int k = 0; k < 3; k++)
            if (std::fabs(normal[k]) > std::fabs(normal[flat]))
                flat = k;
        u = (flat + 1) % 3;
        v = (flat + 2) % 3;
        sign = normal[flat] < 0 ? -1 : 1;
    }

    // Positive if the corner at b is convex.
    double turn(size_t a, size_t b, size_t c) const
    {
        const float *p = corners[a].position, *q = corners[b].position, *r = corners[c].position;
        return sign * ((double(q[u]) - p[u]) * (double(r[v]) - p[v]) -
                       (double(r[u]) - p[u]) * (double(q[v]) - p[v]));
    }

    bool isConvex() const
    {
        const size_t n = corners.size();
        // Corners in a straight line give 0 and don't count against convexity.
        for (size_t i = 0; i < n; i++)
            if (turn(i, (i + 1) % n, (i + 2) % n) < 0)
                return false;
        return true;
    }

    bool isEar(const std::vector<size_t> &remaining, size_t at) const
    {
        const size_t n = remaining.size();
        const size_t a = remaining[(at + n - 1) % n], b = remaining[at], c = remaining[(at + 1) % n];
        if (turn(a, b, c) <= 0)
            return false;
        // A corner on the edge of the triangle blocks it too, but not one at the same position as
        // a, b or c, as where an outline touches itself.
        for (size_t i : remaining)
            if (i != a && i != b && i != c && turn(a, b, i) >= 0 && turn(b, c, i) >= 0 &&
                turn(c, a, i) >= 0 && !same(i, a) && !same(i, b) && !same(i, c))
                return false;
        return true;
    }

  private:
    bool same(size_t i, size_t k) const
    {
        return std::memcmp(corners[i].position, corners[k].position, sizeof corners[i].position) == 0;
    }

    const std::vector<Vertex> &corners;
    int u, v;
    double sign;
};

} // namespace

void drawPolygon(Window &window, const std::vector<Vertex> &given)
{
    if (given.size() < 3)
        return;
    std::vector<Vertex> corners = given;
    // The last corner's index goes to all, so it stays the same across the triangles.
    for (Vertex &corner : corners)
        corner.index = given.back().index;

    const Outline outline(corners);
    if (corners.size() == 3 || outline.isConvex())
        return drawFan(window, corners);

    // Ear clipping: cuts off one corner after the other whose triangle contains no other corner. A self-intersecting
    // outline may have no such corner; then any corner is cut off.
    Triples triples;
    std::vector<size_t> remaining(corners.size());
    for (size_t i = 0; i < remaining.size(); i++)
        remaining[i] = i;
    // Each round removes one corner, so n corners give n - 2 triples. For (0,0), (4,0), (4,4),
    // (3,1), corner 0 is an ear and gives 3, 0, 1; the rest gives 3, 1, 2.
    while (remaining.size() > 2) {
        size_t at = 0;
        while (at < remaining.size() && !outline.isEar(remaining, at))
            at++;
        at = at == remaining.size() ? 0 : at;
        const size_t n = remaining.size();
        triples.push_back({remaining[(at + n - 1) % n], remaining[at], remaining[(at + 1) % n]});
        remaining.erase(remaining.begin() + static_cast<ptrdiff_t>(at));
    }
    drawTriangles(window, corners, triples);
}

} // namespace gl
