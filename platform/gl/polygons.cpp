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
        const int32_t dx = high.x - low.x, dy = high.y - low.y;
        if (dy <= 0)
            return;
        const int64_t along = int64_t{row} * 256 + 128 - low.y;
        const int64_t numerator = int64_t{low.x - 128} * dy + along * dx;
        size = int64_t{256} * dy;

        // The quotient of doubles is at most one off, and the rest tells.
        column = static_cast<int>(static_cast<double>(numerator) / static_cast<double>(size));
        short_ = column * size - numerator;
        while (short_ < 0) {
            short_ += size;
            column++;
        }
        while (short_ >= size) {
            short_ -= size;
            column--;
        }
        step = dx >= 0 ? dx / dy : -((dy - 1 - dx) / dy);
        part = 256 * (dx - int64_t{step} * dy);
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
    Filler(const Waiting &waiting, const Triangle &triangle)
        : to(waiting.targets[static_cast<size_t>(triangle.target)]), a(waiting.corners[triangle.corners[0]]),
          b(waiting.corners[triangle.corners[1]]), c(waiting.corners[triangle.corners[2]])
    {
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
        flat = to.rgb ? pack(a.colour) : triangle.index;
        simple = to.simple();
    }

    void rows(int from, int end) const
    {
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

    void shade(int x, int y, int count) const
    {
        const double dx = x + 0.5 - a.x / 256.0, dy = y + 0.5 - a.y / 256.0;

        const Colours colour(*this, dx, dy);
        const double z0 = to.depth ? depth.value(dx, dy) : 0;
        const auto zAt = [&](int i) {
            return static_cast<int32_t>(std::clamp(z0 + depth.dx * i, 0.0, double(Z_FAR)));
        };
        if (simple) {
            const size_t at = static_cast<size_t>(y) * to.stride + x;
            int32_t *there = to.depth + at;
            uint32_t *pixels = to.pixels[0] + at;
            for (int i = 0; i < count; i++) {
                const int32_t z = zAt(i);
                if (z <= there[i]) {
                    there[i] = z;
                    pixels[i] = colour.at(i);
                }
            }
            return;
        }

        int32_t z[PART];
        uint32_t row[PART];
        for (int i = 0; i < count; i++) {
            z[i] = to.depth ? zAt(i) : 0;
            row[i] = colour.at(i);
        }
        span(to, x, y, count, row, 1, z, 1);
    }

    // The colours of a row from one place on.
    class Colours
    {
      public:
        Colours(const Filler &filler, double dx, double dy) : f(filler)
        {
            if (!f.even)
                colour = f.colours.value(dx, dy);
            if (f.to.texture || f.to.fog)
                inverse = f.inverses.value(dx, dy);
        }

        uint32_t at(int i) const
        {
            uint32_t word = f.even ? f.flat : pack(colour + f.colours.dx * float(i));
            if (!f.to.texture && !f.to.fog)
                return word;
            const Four there = inverse + f.inverses.dx * float(i);
            const float w = 1 / there[2];
            if (f.to.texture)
                word = f.textured(word, there[0] * w, there[1] * w);
            return f.to.fog ? f.fogged(word, there[3] * w) : word;
        }

      private:
        const Filler &f;
        Four colour = {}, inverse = {};
    };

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

    // Rounds down; the plain conversion rounds towards 0.
    static int floorOf(float value)
    {
        const int whole = int(value);
        return whole - (static_cast<float>(whole) > value);
    }

    uint32_t textured(uint32_t colour, float s, float t) const
    {
        const Texture &texture = *to.texture;
        const float half = texture.bilinear ? 128 : 0;
        const float u = s * texture.width * 256 - half, v = t * texture.height * 256 - half;
        constexpr float LIMIT = 1 << 30;
        if (!(u > -LIMIT && u < LIMIT && v > -LIMIT && v < LIMIT))
            return colour;

        const int column = floorOf(u), row = floorOf(v);
        const int x0 = inside(column >> 8, texture.width, texture.repeat);
        const int y0 = inside(row >> 8, texture.height, texture.repeat);
        const uint32_t *low = texture.pixels.data() + static_cast<size_t>(y0) * texture.width;
        uint32_t texel = low[x0];
        if (texture.bilinear) {
            const int x1 = inside((column >> 8) + 1, texture.width, texture.repeat);
            const int y1 = inside((row >> 8) + 1, texture.height, texture.repeat);
            const uint32_t *high = texture.pixels.data() + static_cast<size_t>(y1) * texture.width;
            const uint32_t across = column & 255, up = row & 255;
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

    const Target &to;
    const Corner &a, &b, &c;
    double area;
    Plane<double> depth;
    Plane<Four> colours, inverses;
    bool even, simple;
    uint32_t flat;
};

} // namespace

// Below this much work, threads cost more than they bring.
static constexpr int64_t WORTH_SHARING = 1 << 14;
static constexpr int BAND = 32; // rows

using Bands = std::vector<std::vector<uint32_t>>; // the triangles of each, in their order

static void fillBands(const Waiting &waiting, const Bands &bands, std::atomic<size_t> &next)
{
    for (size_t band = next++; band < bands.size(); band = next++) {
        const int bottom = static_cast<int>(band) * BAND;
        for (uint32_t number : bands[band]) {
            const Triangle &triangle = waiting.triangles[number];
            Filler(waiting, triangle)
                .rows(std::max(triangle.from, bottom), std::min(triangle.end, bottom + BAND));
        }
    }
}

void drawWaiting(Window &window)
{
    Waiting &waiting = *window.waiting;
    if (waiting.triangles.empty())
        return;

    Bands bands(static_cast<size_t>(window.height + BAND - 1) / BAND);
    int64_t work = 0;
    for (uint32_t i = 0; i < waiting.triangles.size(); i++) {
        const Triangle &triangle = waiting.triangles[i];
        work += triangle.end - triangle.from + 8;
        for (int band = triangle.from / BAND; band <= (triangle.end - 1) / BAND; band++)
            bands[static_cast<size_t>(band)].push_back(i);
    }

    std::atomic<size_t> next = 0;
    std::vector<std::jthread> helpers;
    const unsigned processors = work < WORTH_SHARING ? 1 : std::min(std::thread::hardware_concurrency(), 16u);
    try {
        for (unsigned i = 1; i < processors; i++)
            helpers.emplace_back([&] { fillBands(waiting, bands, next); });
    } catch (const std::system_error &) {
        // No more threads to be had: those that run, and this one, do it all.
    }
    fillBands(waiting, bands, next);
    helpers.clear();

    waiting.corners.clear();
    waiting.triangles.clear();
    waiting.targets.clear();
    window.stale = true;
    screen().changed = true;
}

// ---- Collecting ----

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

using Triples = std::vector<std::array<size_t, 3>>;

static void drawTriangles(Window &window, const std::vector<Vertex> &corners, const Triples &triples)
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
    if (corners.size() == 3 || outline.convex())
        return drawFan(window, corners);

    // Cuts off one corner after the other that has nothing of the outline in it. A crossed outline may have
    // none left; any corner will do then.
    Triples triples;
    std::vector<size_t> left(corners.size());
    for (size_t i = 0; i < left.size(); i++)
        left[i] = i;
    while (left.size() > 2) {
        size_t at = 0;
        while (at < left.size() && !outline.ear(left, at))
            at++;
        at = at == left.size() ? 0 : at;
        const size_t n = left.size();
        triples.push_back({left[(at + n - 1) % n], left[at], left[(at + 1) % n]});
        left.erase(left.begin() + static_cast<ptrdiff_t>(at));
    }
    drawTriangles(window, corners, triples);
}

} // namespace gl
