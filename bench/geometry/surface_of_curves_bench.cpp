/*
 * Times surfaces that are spanned between splines: a patch inside four curves and a skin over 1001
 * closed rings. lineOf wraps each spline in a model node, and the makers take arrays of such
 * nodes. The node of the result starts as null and is handed in again in each iteration, so one
 * disposal at the end is enough.
 */
#include <benchmark/benchmark.h>

#include <math.h>
#include <stdlib.h>

#include "core/construction/four_sided.h"
#include "core/construction/skinning.h"
#include "core/geometry/mesh.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "samples/shapes.h"

// An open line runs evenly between the two ends and rises as an arch, z = sin(pi * t), so the z of
// both ends is ignored. A closed one is a wavy ring that uses only from.y. It divides by keys and
// not by keys - 1, so that the last key doesn't repeat the first. An open line needs at least two
// keys, or t becomes 0 / 0.
static __VN_Model *lineOf(int keys, VN_Vector from, VN_Vector to, bool closed = false)
{
    VN_Spline *spline = VN_splineAllocate();
    spline->closed = closed;
    spline->keys = VN_splineKeyAllocate(keys);
    spline->nbKey = keys;
    for (int i = 0; i < keys; ++i) {
        const double t = double(i) / (keys - 1);
        spline->keys[i].position =
            closed ? turned(double(i) / keys, 5 + sin(30.0 * i / keys), from.y)
                   : vector(from.x + t * (to.x - from.x), from.y + t * (to.y - from.y), sin(M_PI * t));
    }
    return VN_modelGetNode(spline, VN_MODELTYPE_SPLINE, "line");
}

// Makes the patch anew, as in each frame in which one of its curves moves
static void fourSidedPatch(benchmark::State &state)
{
    const int keys = int(state.range(0));
    const VN_Vector corners[] = {{0, 0, 0}, {5, 0, 0}, {5, 4, 0}, {0, 4, 0}};
    __VN_Model *curves[4], *surface = nullptr;
    for (int i = 0; i < 4; ++i)
        curves[i] = lineOf(keys, corners[i], corners[(i + 1) % 4]);

    char message[67];
    for (auto _ : state) {
        // Changes the input a little each time. Key 1 is not an end of the line, so the curves
        // still meet at the corners.
        static_cast<VN_Spline *>(curves[0]->definition)->keys[1].position.z += 0.001f;
        vn_createFourSidedPatch(curves, &surface, message);
    }
    for (__VN_Model *curve : curves)
        VN_modelDispose(&curve, VN_WITHOUT_BROTHERS);
    VN_modelDispose(&surface, VN_WITHOUT_BROTHERS);
}
BENCHMARK(fourSidedPatch)->Arg(10)->Arg(100)->Unit(benchmark::kMillisecond);

// Makes a skin of a million polygons, or for comparison only links its mesh
static void skinnedMesh(benchmark::State &state, bool linkOnly)
{
    constexpr int side = 1000;
    std::vector<__VN_Model *> sections;
    for (int i = 0; i <= side; ++i)
        sections.push_back(lineOf(side, vector(0, 0.01 * i, 0), {}, /*closed=*/true));
    __VN_SkinningData *data = VN_skinningDataAllocate();
    data->NB_SPLINE = side + 1;

    __VN_Model *skin = nullptr;
    // Made before the timing starts, so that the link variant has a mesh to work on.
    vn_createSkinFromSpline(sections.data(), &skin, data);
    for (auto _ : state)
        if (linkOnly)
            VN_meshUpdate(static_cast<VN_Mesh *>(skin->definition));
        else
            vn_createSkinFromSpline(sections.data(), &skin, data);
    free(data);
    VN_modelDispose(&skin, VN_WITHOUT_BROTHERS);
    for (__VN_Model *section : sections)
        VN_modelDispose(&section, VN_WITHOUT_BROTHERS);
}
BENCHMARK_CAPTURE(skinnedMesh, build, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(skinnedMesh, link, true)->Unit(benchmark::kMillisecond);
