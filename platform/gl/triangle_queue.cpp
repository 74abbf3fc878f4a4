#include <algorithm>

#include "platform/gl/raster.h"

// Triangles on their way from clip space to the queue: cut where they leave the view, placed on the window.
namespace gl
{

static int presentTarget(Window &window)
{
    std::vector<Target> &targets = window.waiting->targets;
    if (window.stale || targets.empty()) {
        Target to = target(window, FILLS);
        if (to.rgb) {
            const auto texture = window.textures.find(window.texture);
            if (window.texture && texture != window.textures.end() && !texture->second->pixels.empty())
                to.texture = texture->second;
            const auto environment = window.decals.find(window.environment);
            to.decal = environment != window.decals.end() && environment->second;
            to.fog = window.fog && window.viewing;
            to.fogColour = window.fogColour;
        }
        to.displace = window.displace;
        targets.push_back(std::move(to));
        window.stale = false;
    }
    return static_cast<int>(targets.size()) - 1;
}

namespace
{

// Puts the triangles between some vertices into the queue. Each vertex is placed once.
class Collector
{
  public:
    Collector(Window &w, const std::vector<Vertex> &v)
        : window(w), waiting(*w.waiting), vertices(v), target(presentTarget(w)), outside(v.size()),
          placed(v.size())
    {
        for (size_t i = 0; i < v.size(); i++) {
            for (int plane = 0; plane < CUTS; plane++)
                outside[i] |= static_cast<uint8_t>(!(cutDistance(v[i].at, plane) >= 0) << plane);
            if (!outside[i])
                placed[i] = placeCorner(v[i]);
        }
    }

    void triangle(size_t i, size_t j, size_t k)
    {
        if (outside[i] & outside[j] & outside[k])
            return;
        if (outside[i] | outside[j] | outside[k])
            cut(vertices[i], vertices[j], vertices[k]);
        else
            collect(placed[i], placed[j], placed[k], vertices[k].index);
    }

  private:
    static constexpr uint32_t NOWHERE = ~0u;

    uint32_t placeCorner(const Vertex &v)
    {
        Spot spot;
        if (!place(window, v.at, spot))
            return NOWHERE;
        const float inverse = 1 / v.at.w;
        waiting.corners.push_back(
            {spot.x, spot.y, spot.z, Four{v.colour[0], v.colour[1], v.colour[2], v.colour[3]},
             Four{v.texture[0] * inverse, v.texture[1] * inverse, inverse, v.fog * inverse}});
        return static_cast<uint32_t>(waiting.corners.size() - 1);
    }

    void collect(uint32_t a, uint32_t b, uint32_t c, uint32_t index)
    {
        if (a == NOWHERE || b == NOWHERE || c == NOWHERE)
            return;
        const auto height = [this](uint32_t corner) { return waiting.corners[corner].y; };
        if (height(b) < height(a))
            std::swap(a, b);
        if (height(c) < height(b))
            std::swap(b, c);
        if (height(b) < height(a))
            std::swap(a, b);

        const Box &box = waiting.targets.back().box;
        const int from = std::max(firstRow(height(a)), box.bottom),
                  end = std::min(firstRow(height(c)), box.top + 1);
        if (from < end && !box.empty())
            waiting.triangles.push_back({{a, b, c}, index, target, from, end});
    }

    // Each cut runs from the inner to the outer corner, so that two triangles that share an edge cut it at the
    // same place.
    void cut(const Vertex &a, const Vertex &b, const Vertex &c)
    {
        Vertex corners[2][3 + CUTS] = {{a, b, c}};
        int count = 3, now = 0;
        for (int plane = 0; plane < CUTS; plane++) {
            const Vertex *from = corners[now];
            Vertex *to = corners[1 - now];
            int kept = 0;
            for (int i = 0; i < count; i++) {
                const Vertex &p = from[i], &q = from[(i + 1) % count];
                const float dp = cutDistance(p.at, plane), dq = cutDistance(q.at, plane);
                if (dp >= 0)
                    to[kept++] = p;
                if (dp >= 0 && !(dq >= 0))
                    to[kept++] = between(p, q, dp / (dp - dq));
                else if (!(dp >= 0) && dq >= 0)
                    to[kept++] = between(q, p, dq / (dq - dp));
            }
            count = kept;
            now = 1 - now;
            if (count < 3)
                return;
        }

        uint32_t places[3 + CUTS];
        for (int i = 0; i < count; i++)
            places[i] = placeCorner(corners[now][i]);
        for (int i = 2; i < count; i++)
            collect(places[0], places[i - 1], places[i], c.index);
    }

    Window &window;
    Waiting &waiting;
    const std::vector<Vertex> &vertices;
    const int target;
    std::vector<uint8_t> outside;
    std::vector<uint32_t> placed;
};

} // namespace

void drawTriangles(Window &window, const std::vector<Vertex> &corners, const Triples &triples)
{
    const Picking &picking = thread().picking;
    if (picking.buffer) {
        // Also what is too thin to hold the centre of a pixel can be picked.
        for (const auto &[i, j, k] : triples)
            if (!picking.hit)
                drawLine(window, {corners[i], corners[j], corners[k]}, true);
        if (picking.hit)
            return;
    }

    Collector collector(window, corners);
    for (const auto &[i, j, k] : triples)
        collector.triangle(i, j, k);
    constexpr size_t ENOUGH = 1 << 18;
    if (picking.buffer || window.waiting->triangles.size() >= ENOUGH)
        drawWaiting(window);
}

void drawStrip(Window &window, const std::vector<Vertex> &corners)
{
    Triples triples;
    for (size_t i = 2; i < corners.size(); i++)
        triples.push_back({i - 2, i - 1, i});
    drawTriangles(window, corners, triples);
}

void drawFan(Window &window, const std::vector<Vertex> &corners)
{
    Triples triples;
    for (size_t i = 2; i < corners.size(); i++)
        triples.push_back({0, i - 1, i});
    drawTriangles(window, corners, triples);
}

} // namespace gl
