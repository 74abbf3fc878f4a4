// Graphs of waves: the height of the ripple along the wave, and its height by the distance to the side.

#include <math.h>
#include <stdlib.h>

#include <algorithm>
#include <functional>
#include <vector>

#include "core/deform/wave.h"
#include "core/deform/wave/wave_text.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/matrix.h"
#include "core/system/vector.h"

// Evaluates, builds, rescales and prints the graphs that shape a ripple. A graph is one block of
// floats in which x and y alternate, with its ranges stored beside it. Evaluation searches by
// halves, so x must ascend from point to point; a graph made from a spline is refused if it
// doesn't. New points go in through vn_waveSetGraph, which replaces the block and keeps the
// extrapolation.
static VN_Fcoor2D pointAt(const VN_WaveGraph &graph, int i)
{
    return {graph.points[2 * i], graph.points[2 * i + 1]};
}

float vn_waveFindGraphValue(const VN_WaveGraph *graph, float x)
{
    const int last = graph->points ? graph->nbPoints - 1 : 0;
    const float start = last > 0 ? graph->points[0] : 0, end = last > 0 ? graph->points[2 * last] : 0;
    // A missing graph, a single point or a range without width gives 0, and the comparison is
    // written to catch NaN too.
    if (!(end > start))
        return 0;

    // The end is exclusive, so a graph that repeats takes its start value there. A kind of
    // extrapolation other than the two below leaves x as it is, and the search then ends at the
    // first or last segment, whose line is continued.
    if (!(x >= start && x < end)) {
        if (graph->extrapolation == VN_WAVEGRAPH_ENDS || !isfinite(x))
            return 0;
        if (graph->extrapolation == VN_WAVEGRAPH_REPEATS) {
            // fmodf keeps the sign of its first argument, so a negative rest is moved up by one
            // length. For a graph from 2 to 6, x = -1 gives -3, then 1, and so x = 3.
            const float along = fmodf(x - start, end - start);
            x = start + (along < 0 ? along + (end - start) : along);
        }
    }

    // Within the graph, x stays at or after point low and before point high, until the two are
    // neighbours.
    int low = 0, high = last; // binary search for the segment that contains x
    while (high - low > 1) {
        const int middle = (low + high) / 2;
        (graph->points[2 * middle] <= x ? low : high) = middle;
    }
    const VN_Fcoor2D a = pointAt(*graph, low), b = pointAt(*graph, high);
    // Two points with the same x would divide by zero, so the value of the first is taken.
    return b.x > a.x ? a.y + (b.y - a.y) * (x - a.x) / (b.x - a.x) : a.y;
}

bool vn_waveSetGraph(VN_WaveGraph *graph, const std::vector<VN_Fcoor2D> &points)
{
    // The new block is allocated before the old one is freed, so a failure returns false and
    // leaves the graph as it was. No points is a valid request and gives an empty graph with a
    // null block.
    auto *pairs =
        static_cast<float *>(points.empty() ? nullptr : VN_malloc(sizeof(float[2]) * points.size()));
    if (!pairs && !points.empty())
        return false;

    free(graph->points);
    *graph = {int32_t(points.size()), graph->extrapolation, 0, 0, 0, 0, pairs};
    for (size_t i = 0; i < points.size(); ++i) {
        const auto [x, y] = points[i];
        pairs[2 * i] = x;
        pairs[2 * i + 1] = y;
        graph->minX = i ? std::min(graph->minX, x) : x;
        graph->maxX = i ? std::max(graph->maxX, x) : x;
        graph->minY = i ? std::min(graph->minY, y) : y;
        graph->maxY = i ? std::max(graph->maxY, y) : y;
    }
    return true;
}

// Samples a spline model as a graph. Returns the number of points, or 0 with the graph unchanged.
int vn_waveAmpCreate(VN_WaveGraph *graph, __VN_Model *model)
{
    if (!graph || !model || model->type != VN_MODELTYPE_SPLINE || model->nbdef < 1)
        return 0;
    auto *spline = static_cast<VN_Spline *>(model->data[0]);
    const int nbSegments = VN_splineNbSegment(spline);
    if (nbSegments < 1)
        return 0;

    float matrix[4][4];
    VN_matrixScalRotTrans(&model->scal, &model->vrot, &model->trans, matrix);
    const int count = 8 * nbSegments;
    std::vector<VN_Fcoor2D> points;
    for (int i = 0; i < count; ++i) {
        VN_Vector point;
        // Two segments give 16 samples, with the parameter i * 2 / 15. The last one is set to the
        // end itself, so that rounding can't go past it.
        VN_splineValue(spline,
                       i < count - 1 ? float(i) * float(nbSegments) / float(count - 1) : float(nbSegments),
                       &point);
        VN_vectorMultiplyMatrix(&point, matrix, &point, /*count=*/1);
        points.push_back({point.x, point.y});
    }

    // A spline drawn from right to left gives the same graph as one drawn from left to right.
    if (points.back().x < points.front().x)
        std::reverse(points.begin(), points.end());
    // Equal x values count as turning back, and so does NaN, because the search in the graph needs
    // x to rise strictly here.
    const auto turnsBack = [](VN_Fcoor2D a, VN_Fcoor2D b) { return !(a.x < b.x); };
    if (std::adjacent_find(points.begin(), points.end(), turnsBack) != points.end())
        return 0;
    return vn_waveSetGraph(graph, points) ? count : 0;
}

void vn_waveInitHorizProf(wave_list_struct *wave)
{
    if (wave->type != VN_WAVE_PLANAR)
        return;

    // Full height up to a distance of 1.6, then a smooth fall to 0 at 2. A point at 1.75 gets the
    // middle of 0.85 and 0.5, which is 0.675.
    vn_waveSetGraph(&wave->horizProfile,
                    {{0, 1}, {1.6f, 1}, {1.7f, 0.85f}, {1.8f, 0.5f}, {1.9f, 0.15f}, {2, 0}});
    wave->horizProfile.minX = -2; // the graph is symmetric
}

void waveResizeFunctionCurve(wave_list_struct *wave, VN_WaveGraph *graph)
{
    const int last = graph->points ? graph->nbPoints - 1 : 0;
    const float start = last > 0 ? graph->points[0] : 0, end = last > 0 ? graph->points[2 * last] : 0;
    if (!(end > start))
        return;

    // Maps the range of x to the frames of the wave. A graph from 0 to 4 and frames 10 to 30 give
    // a scale of 5, so x = 1 becomes 15. The frames become floats before the subtraction, which
    // therefore can't overflow an int.
    const float scale = (float(wave->frame_end) - float(wave->frame_start)) / (end - start);
    // start is a copy, so it still holds the old value after the first pass has overwritten point
    // 0.
    for (int i = 0; i <= last; ++i)
        graph->points[2 * i] = float(wave->frame_start) + (graph->points[2 * i] - start) * scale;
    graph->minX = graph->points[0];
    graph->maxX = graph->points[2 * last];
}

void wavePrintGraph(FILE *file, const VN_WaveGraph *graph)
{
    const int count = graph->points ? graph->nbPoints : 0;
    fprintf(file, "DATA \"GRAPH   2  %d\"\n", count);
    for (int i = 0; i < count; ++i) {
        const auto [x, y] = pointAt(*graph, i);
        fprintf(file, "  %s  %s\n", vn_waveNumber(x, 2).c_str(), vn_waveNumber(y, 2).c_str());
    }
}
