/*
 * Times how the GL layer draws and shows a view, by single calls per corner, by vertex arrays, as
 * lines, and as a bare clear of the whole display. The first three share the spheres of makeStrips
 * and the window, light and texture that openView sets up. Each iteration clears, loads the
 * matrices, draws and swaps the buffers. Every benchmark closes its window with gexit, and the
 * setup calls it as well, so that each run begins without a window.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "platform/gl/detail.h"
#include "platform/gl/gl.h"
#include "platform/gl/point_arrays.h"
#include "platform/gl/screen_size.h"

using namespace gl;

// A view in the editor: 200,000 triangles, lit, textured and tested for depth, on a screen of 1280 x 1024 and on a
// large one of 3840 x 2160. The aim: 30 pictures a second for vertex arrays, which views use, and for lines; 10 for
// single calls.

namespace
{

// Plain float arrays can be handed to n3f, t2f and v3f as they are, and drawWire steps over whole
// corners to read only the positions.
struct Corner {
    float normal[3], texture[2], position[3];
};

// Spheres in a grid; each ring of a sphere is one strip.
std::vector<std::vector<Corner>> makeStrips(int spheresAcross, int rings, int around)
{
    std::vector<std::vector<Corner>> strips;
    // The grid spans -0.9 to 0.9. Ten spheres across give cells of 0.18 and radii of 0.6 * 0.18 =
    // 0.108, more than half a cell, so neighbours overlap.
    const float size = 1.8f / static_cast<float>(spheresAcross);
    for (int s = 0; s < spheresAcross * spheresAcross; s++) {
        const float x = (static_cast<float>(s % spheresAcross) + 0.5f) * size - 0.9f;
        const float y = (static_cast<float>(s / spheresAcross) + 0.5f) * size - 0.9f;
        for (int r = 0; r < rings; r++) {
            std::vector<Corner> strip;
            // The last step repeats the first angle to close the ring. With 50 steps a strip has 2
            // * 51 = 102 corners and thus 100 triangles.
            for (int i = 0; i <= around; i++)
                for (int up = 0; up < 2; up++) {
                    const float a = 6.2831853f * static_cast<float>(i) / static_cast<float>(around);
                    const float b = 3.1415927f * static_cast<float>(r + up) / static_cast<float>(rings);
                    const float n[] = {std::sin(b) * std::cos(a), std::cos(b), std::sin(b) * std::sin(a)};
                    strip.push_back({{n[0], n[1], n[2]},
                                     {4 * a / 6.2831853f, 2 * b / 3.1415927f},
                                     {x + n[0] * size * 0.6f, y + n[1] * size * 0.6f, n[2] * size * 0.6f}});
                }
            strips.push_back(std::move(strip));
        }
    }
    return strips;
}

void openView(bool isLarge)
{
    gexit();
    isLarge ? canvas(3840, 2160) : canvas(1280, 1024);
    RGBmode();
    doublebuffer();
    gconfig();
    // In this mode the projection and the viewing matrix are kept apart. Otherwise perspective()
    // would overwrite what loadmatrix() has just set.
    mmode(MVIEWING);
    zbuffer(1);

    const float material[] = {DIFFUSE, 0.8f, 0.8f, 0.8f, SPECULAR, 0.5f, 0.5f, 0.5f, SHININESS, 30, LMNULL};
    const float light[] = {LCOLOR, 1, 1, 1, POSITION, 1, 1, 2, 0, LMNULL};
    const float model[] = {AMBIENT, 0.3f, 0.3f, 0.3f, LOCALVIEWER, 1, LMNULL};
    // The counts cover all floats, including names and the closing LMNULL: 4 + 4 + 2 + 1 = 11
    // here, 10 for the light and 7 for the model.
    lmdef(DEFMATERIAL, 1, 11, material);
    lmdef(DEFLIGHT, 1, 10, light);
    lmdef(DEFLMODEL, 1, 7, model);
    lmbind(MATERIAL, 1);
    lmbind(LIGHT0, 1);
    lmbind(LMODEL, 1);

    std::vector<uint32_t> checks(64 * 64);
    // Squares of 8 x 8 pixels. i / 8 is 8 * row + column / 8, so its parity depends on the column
    // alone, and i / 512 is row / 8. Pixel 8 gives 1 + 0, white; pixel 520 gives 65 + 1, the other
    // colour.
    for (size_t i = 0; i < checks.size(); i++)
        checks[i] = (i / 8 + i / 512) % 2 ? 0xffffffff : 0xff4080ff;
    const float filters[] = {TX_MINFILTER, TX_BILINEAR, TX_MAGFILTER, TX_BILINEAR, 0};
    texdef2d(1, 4, 64, 64, checks.data(), 0, filters);
}

void drawScene(benchmark::State &state)
{
    openView(state.range(2));
    // Texture 1 is the one that openView defines; 0 turns texturing off.
    texbind(/*unused=*/0, static_cast<int>(state.range(1)));
    const auto strips = makeStrips(static_cast<int>(state.range(0)), 20, 50);
    size_t triangles = 0;
    for (const auto &strip : strips)
        triangles += strip.size() - 2;

    for (auto _ : state) {
        czclear(0xff302010, Z_FAR);
        loadmatrix((const float[4][4]){{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, -3, 1}});
        // The angle is in tenths of a degree. At the distance of 3 set by the matrix, 40 degrees
        // show a height of 2 * 3 * tan(20°) = 2.18, enough for the grid of 1.8.
        perspective(400, 1.25f, 1, 10);
        for (const auto &strip : strips) {
            bgntmesh();
            for (const Corner &corner : strip) {
                // Normal and texture must come before the position, because v3f issues the corner
                // with the values current at that moment.
                n3f(corner.normal);
                t2f(corner.texture);
                v3f(corner.position);
            }
            endtmesh();
        }
        swapbuffers();
    }
    state.counters["triangles"] = static_cast<double>(triangles);
    state.counters["redraws/s"] =
        benchmark::Counter(static_cast<double>(state.iterations()), benchmark::Counter::kIsRate);
    gexit();
}

// Ten spheres across are 200,000 triangles; one sphere fills the screen.
BENCHMARK(drawScene)
    ->ArgNames({"spheres", "textured", "large"})
    ->Args({10, 1, 0})
    ->Args({10, 0, 0})
    ->Args({1, 1, 0})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();

// The scene of drawScene as vertex arrays, also with a million triangles
void drawArrays(benchmark::State &state)
{
    openView(state.range(2));
    texbind(/*unused=*/0, static_cast<int>(state.range(1)));
    std::vector<Arrays::Vertex> vertices;
    std::vector<uint32_t> corners;
    for (const auto &strip : makeStrips(static_cast<int>(state.range(0)), 20, 50))
        for (const Corner &c : strip) {
            const auto number = static_cast<uint32_t>(vertices.size());
            vertices.push_back({{c.position[0], c.position[1], c.position[2]},
                                {c.normal[0], c.normal[1], c.normal[2]},
                                {c.texture[0], c.texture[1]},
                                0});
            // From the third corner on, each corner closes a triangle with the two before it: 0 1
            // 2, then 1 2 3. The first two corners of a strip add none, so no triangle joins two
            // strips.
            if (&c >= &strip[2])
                corners.insert(corners.end(), {number - 2, number - 1, number});
        }
    // Both vectors are moved from here, so the triangle count below is read from the arrays.
    const std::shared_ptr<const Arrays> arrays = keepArrays(std::move(vertices), std::move(corners));

    for (auto _ : state) {
        czclear(0xff302010, Z_FAR);
        loadmatrix((const float[4][4]){{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, -3, 1}});
        perspective(400, 1.25f, 1, 10);
        drawarrays(arrays, ARRAY_LIT);
        swapbuffers();
        // Waits until the drawing is done, so that its cost falls into this iteration.
        finish();
    }
    state.counters["triangles"] = static_cast<double>(arrays->corners.size() / 3);
    gexit();
}
// 23 spheres across are 529 * 2000 = 1,058,000 triangles.
BENCHMARK(drawArrays)
    ->ArgNames({"spheres", "textured", "large"})
    ->Args({10, 1, 0})
    ->Args({10, 0, 0})
    ->Args({1, 1, 0})
    ->Args({10, 0, 1})
    ->Args({23, 0, 0})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();

void drawWire(benchmark::State &state)
{
    openView(state.range(0));
    RGBcolor(255, 255, 255);
    // Without a lighting model the colour set by RGBcolor applies.
    lmbind(LMODEL, 0);
    zbuffer(0);
    const auto strips = makeStrips(10, 20, 50);
    for (auto _ : state) {
        czclear(0, Z_FAR);
        loadmatrix((const float[4][4]){{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, -3, 1}});
        perspective(400, 1.25f, 1, 10);
        {
            // The block ends the batch before the buffers are swapped.
            const PointBatch together; // views draw lines in such a batch, too
            for (const auto &strip : strips)
                drawline({strip[0].position, strip.size(), sizeof strip[0]});
        }
        swapbuffers();
    }
    gexit();
}
BENCHMARK(drawWire)
    ->ArgName("large")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();

// What it costs to show a window over the whole display when all of its pixels change
void showOnDisplay(benchmark::State &state)
{
    gexit();
    if (!filldisplay(nullptr))
        return state.SkipWithError("there is no display");
    // Position and missing border are requests for the next window, so they must precede winopen.
    // The bounds are inclusive, hence the - 1.
    prefposition(0, getgdesc(GD_XPMAX) - 1, 0, getgdesc(GD_YPMAX) - 1);
    noborder();
    winopen("");
    finepixels();
    RGBmode();
    doublebuffer();
    gconfig();
    uint32_t colour = 0;
    for (auto _ : state) {
        // A new colour each time makes every pixel change. The unsigned sum may wrap round.
        czclear(colour += 0x10203, Z_FAR);
        swapbuffers();
    }
    gexit();
}
BENCHMARK(showOnDisplay)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();

} // namespace
