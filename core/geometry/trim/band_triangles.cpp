#include "core/geometry/trim/bands.h"

#include <algorithm>
#include <stdlib.h>

// Triangulates a polygon of a band by a sweep from left to right; of two corners at the same u, the upper one comes
// first. Each corner is joined with all earlier ones that are visible from it and not cut off yet.

using Corner = vn_Bands::Corner;

// Positive if c is on the left of the line from a to b
static double turn(const Corner &a, const Corner &b, const Corner &c)
{
    return (b.u - a.u) * (c.v - b.v) - (c.u - b.u) * (b.v - a.v);
}

namespace
{
class Sweep
{
  public:
    Sweep(const Corner *corners, int count, std::vector<VN_Itriangle> &out)
        : corners(corners), count(count), out(out)
    {
    }

    void run();

  private:
    const Corner *corners;
    int count;
    std::vector<VN_Itriangle> &out;
    std::vector<int> open; // corners that later ones may still be joined with, from left to right
    bool areUpper = false; // whether these corners lie on the upper side of the polygon

    void add(int a, int b, int c, bool upper)
    {
        out.push_back(upper ? VN_Itriangle{c, b, a} : VN_Itriangle{a, b, c});
    }
    void joinOppositeSide(int corner);
    void joinSameSide(int corner);
};
} // namespace

// A corner on the other side sees all open ones.
void Sweep::joinOppositeSide(int corner)
{
    for (size_t i = 1; i < open.size(); ++i)
        add(open[i - 1], open[i], corner, areUpper);
    open = {open.back(), corner};
    areUpper = !areUpper;
}

void Sweep::joinSameSide(int corner)
{
    int last = open.back();
    open.pop_back();
    while (!open.empty()) {
        const double bend = turn(corners[open.back()], corners[last], corners[corner]);
        if (!(areUpper ? bend < 0.0 : bend > 0.0))
            break;
        add(open.back(), last, corner, areUpper);
        last = open.back();
        open.pop_back();
    }
    open.push_back(last);
    open.push_back(corner);
}

void Sweep::run()
{
    // The lower side leads from the first corner to the rightmost one, and the upper side leads back.
    const int right = int(std::max_element(corners, corners + count,
                                           [](const Corner &a, const Corner &b) {
                                               return a.u < b.u || (a.u == b.u && a.v > b.v);
                                           }) -
                          corners);
    open = {0};
    for (int lower = 1, upper = count - 1; lower < right || upper > right;) {
        const bool isUpper = upper > right && (lower >= right || corners[upper].u <= corners[lower].u);
        const int corner = isUpper ? upper-- : lower++;
        if (open.size() == 1) {
            open.push_back(corner);
            areUpper = isUpper;
        } else if (isUpper == areUpper) {
            joinSameSide(corner);
        } else {
            joinOppositeSide(corner);
        }
    }
    joinOppositeSide(right);
}

void vn_addBandTriangles(const vn_Bands &bands, const vn_Bands::Polygon &polygon,
                         std::vector<VN_Itriangle> *triangles)
{
    const size_t before = triangles->size();
    Sweep(&bands.corners[polygon.first], polygon.end - polygon.first, *triangles).run();

    size_t kept = before;
    for (size_t i = before; i < triangles->size(); ++i) {
        auto [a, b, c] = (*triangles)[i];
        a += polygon.first, b += polygon.first, c += polygon.first;
        if (turn(bands.corners[a], bands.corners[b], bands.corners[c]) > 0.0)
            (*triangles)[kept++] = {a, b, c};
    }
    triangles->resize(kept);
}
