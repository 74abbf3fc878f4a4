// A stand-in for the external ray tracer: reads its scenes as strictly as possible, and draws each object in the plain
// colour of its material, brighter where it faces the camera. Surfaces are drawn as the nets of their control points.
//
//     VN_MI_TRACER=/path/to/flat_tracer
//
// Commands, code and libraries in a scene are never run.

#include <fcntl.h>
#include <signal.h>
#include <stdint.h>
#include <stdlib.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "core/picture/picture.h"
#include "core/system/vector_operators.h"
#include "samples/scene_text_reader.h"
#include "samples/usage.h"

// Rasterizes polygons into a colour buffer with a depth buffer, then sends the result as tiles and
// writes it to files. main hands the object to a SceneReader, which drives it through the
// TracedPicture interface. For a picture, begin has to come first, since it sets the view and
// sizes both buffers; draw then clips, projects and shades a polygon and leaves the depth test to
// fillRow, and end delivers the pixels. Coordinates are the camera's, which looks along negative
// z, and rows count from the bottom.
class FlatPicture : public TracedPicture
{
  public:
    explicit FlatPicture(int tilePipe) : tiles(tilePipe) {}

    void begin(const TracedView &chosen) override
    {
        view = chosen;
        const int fullWindow[4] = {0, 0, view.width, view.height};
        if (view.window[2] <= view.window[0] || view.window[3] <= view.window[1])
            std::copy(fullWindow, fullWindow + 4, view.window);
        // Entries 0 and 2 are limited by the width, 1 and 3 by the height. The drawing loops rely
        // on this to stay inside the buffers, as they check no index themselves.
        for (int i = 0; i < 4; ++i)
            view.window[i] = std::clamp(view.window[i], 0, fullWindow[2 + i % 2]);
        // Pixels that nothing covers stay 0 in all four bytes, alpha included. The largest depth
        // lets the first surface win.
        pixels.assign(size_t(view.width) * size_t(view.height), 0);
        depths.assign(pixels.size(), std::numeric_limits<float>::max());
    }

    // Fills the polygon row by row between its edges.
    void draw(const Polygon &polygon, VN_Vector colour) override
    {
        std::vector<std::vector<Point>> loops;
        // The limits start crossed over, so a polygon with no corner left after clipping gets an
        // empty range of rows.
        double low = view.window[3], high = view.window[1];
        for (const std::vector<VN_Vector> &loop : polygon) {
            loops.emplace_back();
            for (const VN_Vector &corner : inFront(loop)) {
                loops.back().push_back(project(corner));
                low = std::min(low, loops.back().back().y);
                high = std::max(high, loops.back().back().y);
            }
        }

        // The sum of the cross products around the outer loop is a normal twice as long as the
        // area: 2 for a unit square. Unlike a normal from three corners, it copes with corners in
        // a line and with concave outlines. Holes don't matter for the plane.
        VN_Vector normal = {};
        for (size_t i = 0, last = polygon[0].size() - 1; i < polygon[0].size(); last = i++)
            normal = normal + cross(polygon[0][last], polygon[0][i]);
        const double size = length(normal);
        // Written this way, the test also drops a polygon whose size is NaN.
        if (!(size > 0))
            return;
        const Plane plane = {normal, dot(normal, polygon[0][0])};
        // The absolute value makes both sides of a surface equally bright.
        const uint32_t word = shaded(colour, std::abs(normal.z) / size);

        // A row counts if its centre lies from low up to, but not including, high: 2.2 to 5.5
        // gives rows 2, 3 and 4. Polygons that share an edge thus neither overlap nor leave a gap.
        const int first = int(std::ceil(std::max<double>(low, view.window[1]) - 0.5));
        const int end = int(std::ceil(std::min<double>(high, view.window[3]) - 0.5));
        for (int row = first; row < end; ++row)
            fillRow(loops, row, plane, word);
    }

    void end(int frame, int nbObjects, int64_t nbPolygons) override
    {
        sendTiles();
        for (const TracedView::Output &output : view.outputs)
            write(output.file);
        printf("Frame %d: %d objects, %lld polygons\n", frame, nbObjects, static_cast<long long>(nbPolygons));
        fflush(stdout);
    }

  private:
    struct Point {
        double x, y;
    };
    struct Plane {
        VN_Vector normal;
        double distance;
    };

    // Clips a polygon at the near plane.
    std::vector<VN_Vector> inFront(const std::vector<VN_Vector> &loop) const
    {
        if (view.focal == 0)
            return loop;
        // The lower limit keeps project from dividing by a depth of zero, even if the view's near
        // distance is 0. Parallel rays need no clipping, as their scale doesn't depend on depth.
        const float nearest = -std::max(float(view.near), 1e-4f);
        std::vector<VN_Vector> kept;
        for (size_t i = 0, last = loop.size() - 1; i < loop.size(); last = i++) {
            const VN_Vector &a = loop[last], &b = loop[i];
            // The cut goes in before the corner b, which keeps the order around the loop. With the
            // plane at -1, an edge from z = 1 to z = -3 is cut at (-1 - 1) / (-3 - 1) = 0.5.
            if ((a.z <= nearest) != (b.z <= nearest))
                kept.push_back(a + (b - a) * ((nearest - a.z) / (b.z - a.z)));
            if (b.z <= nearest)
                kept.push_back(b);
        }
        return kept;
    }

    // Returns half of the visible width: at distance 1 or, for parallel rays, at any distance.
    double halfWidth() const { return view.aperture / 2 / (view.focal > 0 ? view.focal : 1); }

    Point project(VN_Vector v) const
    {
        // Gives pixels per unit at the point's depth. With width 640 and aperture and focal 1, a
        // point at z = -2 has scale 320, so x = 1 lands at 320 + 320 = 640, the right edge.
        const double scale = view.width / 2.0 / halfWidth() / (view.focal > 0 ? -double(v.z) : 1);
        const double upright = view.aspect * view.height / view.width; // pixel aspect
        return {view.width / 2.0 + v.x * scale, view.height / 2.0 + v.y * scale * upright};
    }

    static uint32_t shaded(VN_Vector colour, double facing)
    {
        uint32_t word = 0xff000000;
        for (int i = 0; i < 3; ++i) {
            // A surface seen edge-on keeps 35 percent of its colour, so that it doesn't turn
            // black.
            const double brightness = (&colour.x)[i] * (0.35 + 0.65 * std::min(facing, 1.0));
            word |= uint32_t(std::lround(255 * std::clamp(brightness, 0.0, 1.0))) << (8 * i);
        }
        return word;
    }

    void fillRow(const std::vector<std::vector<Point>> &loops, int row, const Plane &plane, uint32_t word)
    {
        // Finds where the edges cross the middle of the row and fills between pairs of crossings.
        // With an outline at 10 and 50 and a hole at 20 and 30, it fills 10 to 20 and 30 to 50.
        const double y = row + 0.5;
        crossings.clear();
        for (const std::vector<Point> &loop : loops)
            for (size_t i = 0, last = loop.size() - 1; i < loop.size(); last = i++) {
                const Point &a = loop[last], &b = loop[i];
                // For a level edge this divides by zero, but both ends are then on the same side
                // of y and x isn't used.
                const double x = a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y);
                // Counting y itself as below makes a corner on the line count once where the
                // outline passes through, and twice or not at all at a tip, so the pairs stay
                // right. Crossings outside the window are clamped, not dropped, for the same
                // reason.
                if ((a.y <= y) != (b.y <= y) && !std::isnan(x)) // NaN: a corner is infinitely far away
                    crossings.push_back(std::clamp<double>(x, view.window[0], view.window[2]));
            }
        std::sort(crossings.begin(), crossings.end());

        for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
            const int first = int(std::ceil(crossings[i] - 0.5)), end = int(std::ceil(crossings[i + 1] - 0.5));
            for (int x = first; x < end; ++x) {
                const float depth = depthAt(plane, x + 0.5, y);
                const size_t index = size_t(row) * size_t(view.width) + size_t(x);
                // Depths that aren't positive are behind the eye or mark a plane without a usable
                // depth. At equal depth, the surface drawn first stays.
                if (depth > 0 && depth < depths[index]) {
                    depths[index] = depth;
                    pixels[index] = word;
                }
            }
        }
    }

    // Returns the depth of a plane at a point of the picture, along the line of sight.
    float depthAt(const Plane &plane, double x, double y) const
    {
        const double across = (2 * x / view.width - 1) * halfWidth();
        const double up = (2 * y / view.height - 1) * halfWidth() / view.aspect;
        const VN_Vector &n = plane.normal;
        // Inverts project: the point (across * depth, up * depth, -depth), or (across, up, -depth)
        // for parallel rays, is put into the plane's equation, which is solved for depth.
        const double depth = view.focal > 0 ? plane.distance / (n.x * across + n.y * up - n.z)
                                            : (n.x * across + n.y * up - plane.distance) / n.z;
        // A plane seen exactly edge-on divides by zero; -1 makes fillRow skip the pixel.
        return std::isfinite(depth) ? float(depth) : -1;
    }

    void write(const std::string &file) const
    {
        std::vector<uint8_t> planes[4];
        // The rows are stored from the bottom up, so they are read backwards to put the top row
        // first in the planes.
        for (int y = view.height; y-- > 0;)
            for (int x = 0; x < view.width; ++x)
                for (int i = 0; i < 4; ++i)
                    planes[i].push_back(uint8_t(pixels[size_t(y) * size_t(view.width) + size_t(x)] >> (8 * i)));
        VN_Picture picture = {int16_t(view.width),
                              int16_t(view.height),
                              1,
                              3,
                              0,
                              planes[0].data(),
                              planes[1].data(),
                              planes[2].data(),
                              planes[3].data()};
        if (!VN_pictureWrite(file.c_str(), &picture, nullptr))
            throw std::runtime_error("the picture " + file + " can't be written");
    }

    void send(const void *bytes, size_t size)
    {
        for (const char *next = static_cast<const char *>(bytes); size > 0;) {
            // A pipe may take only part of the bytes, so the rest is sent in further rounds.
            const ssize_t put = TEMP_FAILURE_RETRY(::write(tiles, next, size));
            if (put < 0)
                throw std::runtime_error("nobody looks at the pictures any more");
            next += put;
            size -= size_t(put);
        }
    }

    // Sends the picture in tiles to a window that shows the progress.
    void sendTiles()
    {
        constexpr int side = 64, RECTANGLE = 2, END_OF_PICTURE = 4;
        for (int y = view.window[1]; tiles >= 0 && y < view.window[3]; y += side)
            for (int x = view.window[0]; x < view.window[2]; x += side) {
                const int endX = std::min(x + side, view.window[2]), endY = std::min(y + side, view.window[3]);
                // The ends are inclusive: a window 100 pixels wide from 0 gives tiles from 0 to 63
                // and from 64 to 99. The pixels follow row by row, from the bottom.
                const int32_t header[] = {RECTANGLE, x, endX - 1, y, endY - 1};
                send(header, sizeof header);
                for (int row = y; row < endY; ++row)
                    send(&pixels[size_t(row) * size_t(view.width) + size_t(x)], size_t(endX - x) * sizeof pixels[0]);
            }
        // Has the same five numbers as a tile's header, so a reader can take both in the same way.
        const int32_t done[] = {END_OF_PICTURE, 0, 0, 0, 0};
        if (tiles >= 0)
            send(done, sizeof done);
    }

    int tiles; // descriptor for the tiles; -1: none
    TracedView view;
    std::vector<uint32_t> pixels; // red in the low byte, from the bottom row up
    // Distances along the viewing direction, not along the slanted ray; same index as pixels.
    std::vector<float> depths;
    // Only used within fillRow; kept here so that its memory is reused from row to row.
    std::vector<double> crossings;
};

int main(int count, char **arguments)
{
    if (const auto status = tellUsage(count, arguments, 0, 100,
                                      "flat_tracer [-imgpipe DESCRIPTOR] [SCENE.mi]\n"
                                      "Draws the frames of a scene text, which comes from the file or standard input."))
        return *status;

    int tiles = -1, input = STDIN_FILENO;
    std::string file = "scene";
    for (int i = 1; i < count; ++i) {
        const std::string word = arguments[i];
        if (word == "-imgpipe" && i + 1 < count) {
            tiles = atoi(arguments[++i]);
        } else if (word == "-c_compiler" || word == "-c_flags" || word == "-ld_flags") {
            break; // options for compiling shaders, which are always last
        } else if (word.starts_with('-')) {
            ++i; // skips options of the real tracer; all have a value
        } else {
            file = word;
            input = open(arguments[i], O_RDONLY | O_CLOEXEC);
        }
    }
    // Without this, a closed tile pipe would end the process at once; now the write fails and send
    // throws, which leads to the message and status 1 below.
    signal(SIGPIPE, SIG_IGN);

    try {
        if (input < 0)
            throw std::runtime_error("The scene " + file + " can't be read");
        FlatPicture picture(tiles);
        SceneReader(input, file, &picture).read();
        return 0;
    } catch (const std::exception &failure) {
        fprintf(stderr, "%s\n", failure.what());
        return 1;
    }
}
