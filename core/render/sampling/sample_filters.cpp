#include "core/render/sampling/sample_filters.h"

#include <math.h>

#include <algorithm>
#include <numeric>

#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"

// ---- Samples to pixels

void vn_joinSamples(const vn_SampleRows &samples, const vn_SampleRows &pixels, int low, int high)
{
    const VN_FrameState &frame = VN_database;
    const int step = VN_ren.sampling, size = frame.filterSize;
    for (int line = low; line <= high; ++line)
        for (int column = pixels.left; column <= pixels.right; ++column) {
            VN_RGBAZO sum = frame.clear;
            for (int i = 0; i < size; ++i) { // from the top down
                const VN_RGBAZO *sample = samples.at(column * step, line * step + size - 1 - i);
                for (int k = 0; k < size; ++k, ++sample) {
                    const float weight = frame.filter[i][k];
                    sum.r += weight * sample->r;
                    sum.g += weight * sample->g;
                    sum.b += weight * sample->b;
                    sum.a += weight * sample->a;
                    sum.z = std::max(sum.z, sample->z);
                }
            }
            *pixels.at(column, line) = sum;
        }
}

// ---- Depth of field

using Quad = float __attribute__((vector_size(16)));

// The squared radius of a blur, in samples of this moment. A sample at distance d has the weight (r2 - d2) / r2; r2 is
// slightly larger than r x r.
float vn_FocusBlur::squaredReach(int radius) const
{
    return (float(radius) * float(radius) + 0.5f) / float(apart * apart);
}

// `near` contains only every third sample in each direction: blurs are wide and soft.
vn_FocusBlur::vn_FocusBlur()
    : radius(VN_database.dofRadius), apart(VN_database.dofApart), around(std::max(radius / apart, 1)),
      rest(apart > 1 ? 1 : 0)
{
    const float r2 = squaredReach(radius);
    const int end = radius / apart, step = apart == 1 ? 3 : 1;
    for (int row = -end; row <= end; row += step)
        for (int column = -end; column <= end; column += step) {
            const float weight = (r2 - float(row * row + column * column)) / r2;
            if (weight > 0.5f)
                near.push_back({column, row, weight});
        }
}

// The blur of a sample. A blurred object in front spreads over sharper ones behind it; the result is above 0 then.
float vn_FocusBlur::blurOf(const vn_SampleRows &samples, int column, int row) const
{
    const float own = samples.at(column, row)->o;
    if (fabsf(own) >= -VN_database.camera.blurDepth) // this is the largest blur
        return own;

    float largest = 0;
    for (const Neighbour &neighbour : near)
        largest = std::max(largest,
                           neighbour.weight * samples.at(column + neighbour.column, row + neighbour.row)->o);
    return largest > fabsf(own) ? largest : own;
}

float vn_FocusBlur::radiusForLater(int radius)
{
    const auto gaps = float(radius) / float(VN_database.dofApart);
    return VN_database.dofApart > 1 && gaps < 1.5f ? gaps : 0;
}

int vn_FocusBlur::radiusOf(float blur) const
{
    return int(std::min(fabsf(blur) / -VN_database.camera.blurDepth, 1.0f) * float(radius));
}

// Spreads objects that are out of focus over the background beside them. The background itself has no blur, and sharp
// objects end exactly there.
void vn_FocusBlur::spreadOver(const vn_SampleRows &samples, const std::vector<Run> *soft, int column, int row,
                              VN_RGBAZO &ground) const
{
    const float own = 1 / float(apart * apart);
    Quad sum = {};
    float covered = 0;
    for (int y = -around; y <= around; ++y) {
        const int half = int(sqrtf(std::max(squaredReach(radius), 2.0f) - float(y * y)));
        const std::vector<Run> &runs = soft[y];
        auto run = std::lower_bound(runs.begin(), runs.end(), column - half,
                                    [](const Run &candidate, int first) { return candidate.last < first; });
        for (; run != runs.end() && run->first <= column + half; ++run) {
            const int first = std::max(run->first - column, -half), last = std::min(run->last - column, half);
            const float laterRadius = radiusForLater(run->radius), r2 = squaredReach(run->radius) - rest;
            const float sumOfWeights = own + r2 * float(M_PI / 2); // sum of the weights of a sample
            const VN_RGBAZO *sample = samples.at(column + first, row + y);
            for (int x = first; x <= last; ++x, ++sample) {
                const auto d2 = float(x * x + y * y);
                if (laterRadius > 0) { // this blur reaches only adjacent samples
                    if (d2 <= 2)
                        ground.o = std::max(ground.o, laterRadius);
                    continue;
                }
                if (d2 >= r2)
                    continue;
                const float weight = (r2 - d2) / r2 / sumOfWeights;
                sum += weight * Quad{sample->r, sample->g, sample->b, sample->a};
                covered += weight;
                ground.z = std::max(ground.z, sample->z);
                ground.o = std::max(ground.o, rest);
            }
        }
    }
    sum = (sum + std::max(1 - covered, 0.0f) * Quad{ground.r, ground.g, ground.b, ground.a}) /
          std::max(covered, 1.0f);
    ground.r = sum[0];
    ground.g = sum[1];
    ground.b = sum[2];
    ground.a = sum[3];
}

// The samples of a row that are out of focus
std::vector<vn_FocusBlur::Run> vn_FocusBlur::softRuns(const vn_SampleRows &samples, int row, int left,
                                                      int right) const
{
    std::vector<Run> runs;
    const VN_RGBAZO *sample = samples.at(left, row);
    for (int column = left; column <= right; ++column, ++sample) {
        const int r = sample->o == vn_noDistance ? 0 : radiusOf(sample->o);
        if (r < 1)
            continue;
        if (runs.empty() || runs.back().last < column - 1 || runs.back().radius != r)
            runs.push_back({column, column, r});
        runs.back().last = column;
    }
    return runs;
}

// Gives the weighted mean of the samples in a circle. Background beyond the sample's own blur is left out, even if the
// blur of neighbours, and with it the circle, is wider.
void vn_FocusBlur::blurSample(const vn_SampleRows &samples, int column, int row, int width,
                              VN_RGBAZO &result) const
{
    const VN_RGBAZO &own = *samples.at(column, row);
    const float r2 = squaredReach(width) - rest, own2 = squaredReach(radiusOf(own.o));
    const int end = int(sqrtf(r2));
    float weights = 1 / float(apart * apart);
    Quad sum = weights * Quad{own.r, own.g, own.b, own.a};
    result.o = rest;
    for (int y = -end; y <= end; ++y) {
        const int half = int(sqrtf(r2 - float(y * y)));
        const VN_RGBAZO *sample = samples.at(column - half, row + y);
        for (int x = -half; x <= half; ++x, ++sample) {
            if (own2 < r2 && sample->o == vn_noDistance && float(x * x + y * y) > own2)
                continue;
            const float weight = (r2 - float(x * x + y * y)) / r2;
            sum += weight * Quad{sample->r, sample->g, sample->b, sample->a};
            weights += weight;
            result.z = std::max(result.z, sample->z);
        }
    }
    sum /= weights;
    result.r = sum[0];
    result.g = sum[1];
    result.b = sum[2];
    result.a = sum[3];
}

void vn_FocusBlur::blur(const vn_SampleRows &samples, const vn_SampleRows &blurred, int low, int high) const
{
    const int left = blurred.left - around, right = blurred.right + around;
    std::vector<std::vector<Run>> runs(size_t(high - low) + 2 * around + 1);
    const auto runsOf = [&](int row) { return &runs[size_t(row - low + around)]; };
    for (int row = low - around; row <= high + around; ++row)
        *runsOf(row) = softRuns(samples, row, left, right);

    // The number of samples out of focus in each column, in the rows that reach the current one
    std::vector<int> soft(size_t(right - left) + 1);
    const auto count = [&](int row, int change) {
        for (const Run &run : *runsOf(row))
            for (int column = run.first; column <= run.last; ++column)
                soft[size_t(column - left)] += change;
    };
    for (int row = high - around + 1; row <= high + around; ++row)
        count(row, 1);

    for (int row = high; row >= low; --row) {
        count(row - around, 1);
        int nbSoft = std::accumulate(soft.begin(), soft.begin() + 2 * around, 0);
        for (int column = blurred.left; column <= blurred.right; ++column) {
            const VN_RGBAZO &own = *samples.at(column, row);
            VN_RGBAZO &result = *blurred.at(column, row);
            result = own;
            nbSoft += soft[size_t(column + around - left)];
            const bool isAlone = nbSoft == 0;
            nbSoft -= soft[size_t(column - around - left)];
            if (own.o == vn_noDistance) {
                result.o = 0;
                if (!isAlone)
                    spreadOver(samples, runsOf(row), column, row, result);
                continue;
            }

            const int r = radiusOf(blurOf(samples, column, row));
            result.o = radiusForLater(r);
            if (r >= 1 && result.o <= 0)
                blurSample(samples, column, row, r, result);
        }
        count(row + around, -1);
    }
}
