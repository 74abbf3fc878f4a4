#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <system_error>
#include <thread>

#include "platform/gl/raster.h"

// Triangles and polygons. A pixel is taken when its centre lies inside; a centre on an edge belongs to the
// figure on the right of it, on a level edge to the one above. So neighbours neither overlap nor gape.
//
// Triangles are collected and filled together, the screen shared out in bands between the processors.
namespace gl
{

// ---- Filling ----

namespace
{

// Columns where an edge crosses the centres of rows, each found from the one below by additions.
class Edge
{
  public:
    Edge() = default;
    Edge(const Corner &low, const Corner &high, int row)
    {
        const int64_t dx = high.x - low.x, dy = high.y - low.y;
        if (dy <= 0)
            return;
        const int64_t along = int64_t{row} * 256 + 128 - low.y;
        const int64_t whole = 256 * dy, numerator = int64_t{low.x - 128} * dy + along * dx;
        column = static_cast<int>(divideUp(numerator, whole));
        short_ = column * whole - numerator;
        const int64_t down = dx >= 0 ? dx / dy : -((-dx + dy - 1) / dy);
        step = static_cast<int>(down);
        part = 256 * (dx - down * dy);
        size = whole;
    }

    void up()
    {
        column += step;
        short_ -= part;
        if (short_ < 0) {
            short_ += size;
            column++;
        }
    }

    int column = 0; // the first with its centre on the edge or to the right

  private:
    static int64_t divideUp(int64_t a, int64_t b) { return a >= 0 ? (a + b - 1) / b : -(-a / b); }

    int step = 0;
    int64_t short_ = 0, part = 0, size = 1;
};

// The first row whose centre is not below a height.
int firstRow(int32_t y)
{
    return (y + 127) >> 8;
}

template <class Value>
struct Plane {
    Value at, dx, dy; // at the lowest corner, and the change for one pixel

    Value value(double x, double y) const
    {
        using Number = std::conditional_t<std::is_same_v<Value, double>, double, float>;
        return at + dx * static_cast<Number>(x) + dy * static_cast<Number>(y);
    }
};

class Filler
{
  public:
    Filler(const Triangle &triangle, const Target &target) : t(triangle), to(target)
    {
        const Corner &a = t.corners[0], &b = t.corners[1], &c = t.corners[2];
        const double x1 = (b.x - a.x) / 256.0, y1 = (b.y - a.y) / 256.0;
        const double x2 = (c.x - a.x) / 256.0, y2 = (c.y - a.y) / 256.0;
        area = x1 * y2 - x2 * y1;
        if (area == 0)
            return;

        const double over = 1 / area;
        const double dzx = ((b.z - a.z) * y2 - (c.z - a.z) * y1) * over;
        const double dzy = ((c.z - a.z) * x1 - (b.z - a.z) * x2) * over;
        depth = {a.z, dzx, dzy};
        if (to.displace != 0)
            depth.at += to.displace * (std::fabs(dzx) + std::fabs(dzy) + 2);

        const Four xs = {float(y2 * over), float(y1 * over), float(x1 * over), float(x2 * over)};
        const auto slope = [&xs](Four from, Four first, Four second) {
            return Plane<Four>{from, (first - from) * xs[0] - (second - from) * xs[1],
                               (second - from) * xs[2] - (first - from) * xs[3]};
        };
        even = !to.rgb || (std::memcmp(&a.colour, &b.colour, sizeof a.colour) == 0 &&
                           std::memcmp(&a.colour, &c.colour, sizeof a.colour) == 0);
        if (!even)
            colours = slope(a.colour, b.colour, c.colour);
        if (to.texture || to.fog)
            inverses = slope(a.inverse, b.inverse, c.inverse);
        flat = to.rgb ? packed(a.colour) : t.index;
    }

    void rows(int from, int end) const
    {
        const Corner &a = t.corners[0], &b = t.corners[1], &c = t.corners[2];
        const int middle = std::clamp(firstRow(b.y), from, end);
        const bool longLeft = area > 0; // the middle corner lies to the right of the long edge
        if (area == 0 || from >= end)
            return;

        Edge whole(a, c, from);
        Edge half(a, b, from);
        for (int y = from; y < end; y++) {
            if (y == middle)
                half = Edge(b, c, y);
            const int left = std::max(longLeft ? whole.column : half.column, to.box.left);
            const int right = std::min((longLeft ? half.column : whole.column) - 1, to.box.right);
            for (int x = left; x <= right; x += PART)
                shade(x, y, std::min(right - x + 1, PART));
            whole.up();
            half.up();
        }
    }

  private:
    static constexpr int PART = 128;

    static uint32_t packed(Four colour)
    {
        const float values[4] = {colour[0], colour[1], colour[2], colour[3]};
        return pack(values);
    }

    void shade(int x, int y, int count) const
    {
        const double dx = x + 0.5 - t.corners[0].x / 256.0, dy = y + 0.5 - t.corners[0].y / 256.0;

        int32_t z[PART];
        if (to.depth) {
            const double start = depth.value(dx, dy);
            for (int i = 0; i < count; i++)
                z[i] = static_cast<int32_t>(std::clamp(start + depth.dx * i, 0.0, double(Z_FAR)));
            if (!to.depthAlways && !to.stencilled && !seen(x, y, count, z))
                return;
        }
        if (even && !to.texture && !to.fog)
            return span(to, x, y, count, &flat, 0, z, 1);

        uint32_t row[PART];
        std::fill_n(row, count, flat);
        if (!even) {
            const Four start = colours.value(dx, dy);
            for (int i = 0; i < count; i++)
                row[i] = packed(start + colours.dx * float(i));
        }
        if (to.texture || to.fog) {
            const Four start = inverses.value(dx, dy);
            for (int i = 0; i < count; i++) {
                const Four at = start + inverses.dx * float(i);
                const float w = 1 / at[2];
                if (to.texture)
                    row[i] = textured(row[i], at[0] * w, at[1] * w);
                if (to.fog)
                    row[i] = fogged(row[i], at[3] * w);
            }
        }
        span(to, x, y, count, row, 1, z, 1);
    }

    // Narrows nothing, but spares the shading of what lies behind.
    bool seen(int x, int y, int count, const int32_t *z) const
    {
        const int32_t *there = to.depth + static_cast<size_t>(y) * to.stride + x;
        for (int i = 0; i < count; i++)
            if (z[i] <= there[i])
                return true;
        return false;
    }

    // Four pixels at once in the even and odd bytes of words; weights of 0..256.
    static uint32_t mix(uint32_t a, uint32_t b, uint32_t part)
    {
        const uint32_t even = ((a & 0xff00ff) * (256 - part) + (b & 0xff00ff) * part) >> 8 & 0xff00ff;
        const uint32_t odd = (a >> 8 & 0xff00ff) * (256 - part) + (b >> 8 & 0xff00ff) * part;
        return even | (odd & 0xff00ff00);
    }

    static int inside(int at, int size, bool repeat)
    {
        if (at >= 0 && at < size)
            return at;
        if (!repeat)
            return at < 0 ? 0 : size - 1;
        at %= size;
        return at < 0 ? at + size : at;
    }

    uint32_t textured(uint32_t colour, float s, float t_) const
    {
        const Texture &texture = *to.texture;
        s = texture.repeat ? s - std::floor(s) : s;
        t_ = texture.repeat ? t_ - std::floor(t_) : t_;
        const float half = texture.bilinear ? 0.5f : 0;
        const float u = std::clamp(s * texture.width - half, -1.0f, float(texture.width));
        const float v = std::clamp(t_ * texture.height - half, -1.0f, float(texture.height));
        if (!(u >= -1 && v >= -1))
            return colour; // no number

        const float uf = std::floor(u), vf = std::floor(v);
        const int x0 = inside(int(uf), texture.width, texture.repeat);
        const int y0 = inside(int(vf), texture.height, texture.repeat);
        const uint32_t *low = texture.pixels.data() + static_cast<size_t>(y0) * texture.width;
        uint32_t texel = low[x0];
        if (texture.bilinear) {
            const int x1 = inside(int(uf) + 1, texture.width, texture.repeat);
            const int y1 = inside(int(vf) + 1, texture.height, texture.repeat);
            const uint32_t *high = texture.pixels.data() + static_cast<size_t>(y1) * texture.width;
            const uint32_t across = uint32_t((u - uf) * 256), up = uint32_t((v - vf) * 256);
            texel = mix(mix(low[x0], low[x1], across), mix(high[x0], high[x1], across), up);
        }
        if (colour == ~0u && !to.decal)
            return texel;
        return to.decal ? decal(colour, texel) : modulated(colour, texel);
    }

    static uint32_t times(uint32_t a, uint32_t b) { return (a * b * 257 + 32768) >> 16; }

    static uint32_t modulated(uint32_t a, uint32_t b)
    {
        return times(a & 0xff, b & 0xff) | times(a >> 8 & 0xff, b >> 8 & 0xff) << 8 |
               times(a >> 16 & 0xff, b >> 16 & 0xff) << 16 | times(a >> 24, b >> 24) << 24;
    }

    static uint32_t decal(uint32_t colour, uint32_t texel)
    {
        const uint32_t alpha = texel >> 24;
        return (mix(colour, texel, alpha + (alpha >> 7)) & 0xffffff) | (colour & 0xff000000);
    }

    uint32_t fogged(uint32_t colour, float clear) const
    {
        const uint32_t part = uint32_t(std::min(std::max(0.0f, clear), 1.0f) * 256);
        return (mix(to.fogColour, colour, part) & 0xffffff) | (colour & 0xff000000);
    }

    const Triangle &t;
    const Target &to;
    double area;
    Plane<double> depth;
    Plane<Four> colours, inverses;
    bool even;
    uint32_t flat;
};

struct Rows {
    int from, end;
};

Rows rowsOf(const Triangle &triangle, const Target &target)
{
    return {std::max(firstRow(triangle.corners[0].y), target.box.bottom),
            std::min(firstRow(triangle.corners[2].y), target.box.top + 1)};
}

} // namespace

// Below this many rows of spans, threads cost more than they bring.
static constexpr int64_t WORTH_SHARING = 1 << 14;
static constexpr int BAND = 32;

static void fillBands(const Window &window, const std::vector<Rows> &rows, std::atomic<int> &next)
{
    const int bands = (window.height + BAND - 1) / BAND;
    for (int band = next++; band < bands; band = next++) {
        const int bottom = band * BAND, top = bottom + BAND;
        for (size_t i = 0; i < rows.size(); i++) {
            const int from = std::max(rows[i].from, bottom), end = std::min(rows[i].end, top);
            if (from >= end)
                continue;
            const Triangle &triangle = window.waiting->triangles[i];
            Filler(triangle, window.waiting->targets[static_cast<size_t>(triangle.target)]).rows(from, end);
        }
    }
}

void drawWaiting(Window &window)
{
    if (window.waiting->triangles.empty())
        return;

    std::vector<Rows> rows;
    rows.reserve(window.waiting->triangles.size());
    int64_t work = 0;
    for (const Triangle &triangle : window.waiting->triangles) {
        rows.push_back(rowsOf(triangle, window.waiting->targets[static_cast<size_t>(triangle.target)]));
        work += std::max(rows.back().end - rows.back().from, 0) + 8;
    }

    std::atomic<int> next = 0;
    std::vector<std::jthread> helpers;
    const unsigned processors = work < WORTH_SHARING ? 1 : std::min(std::thread::hardware_concurrency(), 16u);
    try {
        for (unsigned i = 1; i < processors; i++)
            helpers.emplace_back([&] { fillBands(window, rows, next); });
    } catch (const std::system_error &) {
        // No more threads to be had: those that run, and this one, do it all.
    }
    fillBands(window, rows, next);
    helpers.clear();

    window.waiting->triangles.clear();
    window.waiting->targets.clear();
    window.stale = true;
    screen().changed = true;
}

// ---- Collecting ----

static int presentTarget(Window &window)
{
    if (window.stale || window.waiting->targets.empty()) {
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
        window.waiting->targets.push_back(std::move(to));
        window.stale = false;
    }
    return static_cast<int>(window.waiting->targets.size()) - 1;
}

static bool placeCorner(const Window &window, const Vertex &v, Corner &corner)
{
    Spot spot;
    if (!place(window, v.at, spot))
        return false;
    const float inverse = 1 / v.at.w;
    corner = {spot.x, spot.y, spot.z, Four{v.colour[0], v.colour[1], v.colour[2], v.colour[3]},
              Four{v.texture[0] * inverse, v.texture[1] * inverse, inverse, v.fog * inverse}};
    return true;
}

static void collect(Window &window, const Vertex &a, const Vertex &b, const Vertex &c, uint32_t index)
{
    Triangle triangle;
    if (!placeCorner(window, a, triangle.corners[0]) || !placeCorner(window, b, triangle.corners[1]) ||
        !placeCorner(window, c, triangle.corners[2]))
        return;

    Corner *corners = triangle.corners;
    if (corners[1].y < corners[0].y)
        std::swap(corners[0], corners[1]);
    if (corners[2].y < corners[1].y)
        std::swap(corners[1], corners[2]);
    if (corners[1].y < corners[0].y)
        std::swap(corners[0], corners[1]);

    triangle.index = index;
    triangle.target = presentTarget(window);
    const Target &to = window.waiting->targets.back();
    if (to.box.empty() || corners[2].y <= to.box.bottom * 256 || corners[0].y > to.box.top * 256 + 255)
        return;
    window.waiting->triangles.push_back(triangle);
    if (window.waiting->triangles.size() >= 1 << 14)
        drawWaiting(window);
}

// Cuts a triangle at the planes it crosses. Each cut runs from the inner to the outer corner, so that two
// triangles that share an edge cut it at the same place.
static void cut(Window &window, const Vertex &a, const Vertex &b, const Vertex &c)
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
    for (int i = 2; i < count; i++)
        collect(window, corners[now][0], corners[now][i - 1], corners[now][i], c.index);
}

void drawTriangle(Window &window, const Vertex &a, const Vertex &b, const Vertex &c)
{
    if (thread().picking.buffer) {
        if (thread().picking.hit)
            return;
        // Also what is too thin to hold the centre of a pixel can be picked.
        drawLine(window, {a, b, c}, true);
        if (thread().picking.hit)
            return;
    }

    bool crosses = false;
    for (int plane = 0; plane < CUTS; plane++) {
        const bool inA = cutDistance(a.at, plane) >= 0, inB = cutDistance(b.at, plane) >= 0,
                   inC = cutDistance(c.at, plane) >= 0;
        if (!inA && !inB && !inC)
            return;
        crosses |= !inA || !inB || !inC;
    }
    if (crosses)
        cut(window, a, b, c);
    else
        collect(window, a, b, c, c.index);
    if (thread().picking.buffer)
        drawWaiting(window);
}

// ---- Polygons ----

namespace
{

// A polygon seen along the axis in which it is flattest.
class Outline
{
  public:
    explicit Outline(const std::vector<Vertex> &vertices) : corners(vertices)
    {
        double normal[3] = {};
        for (size_t i = 0; i < corners.size(); i++) {
            const float *p = corners[i].place, *q = corners[(i + 1) % corners.size()].place;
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
        way = normal[flat] < 0 ? -1 : 1;
    }

    // Above 0 when the outline turns inwards at b.
    double turn(size_t a, size_t b, size_t c) const
    {
        const float *p = corners[a].place, *q = corners[b].place, *r = corners[c].place;
        return way * ((double(q[u]) - p[u]) * (double(r[v]) - p[v]) -
                      (double(r[u]) - p[u]) * (double(q[v]) - p[v]));
    }

    bool convex() const
    {
        const size_t n = corners.size();
        for (size_t i = 0; i < n; i++)
            if (turn(i, (i + 1) % n, (i + 2) % n) < 0)
                return false;
        return true;
    }

    bool ear(const std::vector<size_t> &left, size_t at) const
    {
        const size_t n = left.size();
        const size_t a = left[(at + n - 1) % n], b = left[at], c = left[(at + 1) % n];
        if (turn(a, b, c) <= 0)
            return false;
        for (size_t i : left)
            if (i != a && i != b && i != c && turn(a, b, i) >= 0 && turn(b, c, i) >= 0 &&
                turn(c, a, i) >= 0 && !same(i, a) && !same(i, b) && !same(i, c))
                return false;
        return true;
    }

  private:
    bool same(size_t i, size_t k) const
    {
        return std::memcmp(corners[i].place, corners[k].place, sizeof corners[i].place) == 0;
    }

    const std::vector<Vertex> &corners;
    int u, v;
    double way;
};

} // namespace

void drawPolygon(Window &window, const std::vector<Vertex> &given)
{
    if (given.size() < 3)
        return;
    std::vector<Vertex> corners = given;
    for (Vertex &corner : corners)
        corner.index = given.back().index;

    const Outline outline(corners);
    if (corners.size() == 3 || outline.convex()) {
        for (size_t i = 2; i < corners.size(); i++)
            drawTriangle(window, corners[0], corners[i - 1], corners[i]);
        return;
    }

    // Cuts off one corner after the other that has nothing of the outline in it. A crossed outline may have
    // none left; any corner will do then.
    std::vector<size_t> left(corners.size());
    for (size_t i = 0; i < left.size(); i++)
        left[i] = i;
    while (left.size() > 2) {
        size_t at = 0;
        while (at < left.size() && !outline.ear(left, at))
            at++;
        at = at == left.size() ? 0 : at;
        const size_t n = left.size();
        drawTriangle(window, corners[left[(at + n - 1) % n]], corners[left[at]], corners[left[(at + 1) % n]]);
        left.erase(left.begin() + static_cast<ptrdiff_t>(at));
    }
}

} // namespace gl
