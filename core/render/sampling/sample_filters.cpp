#include "core/render/sampling/sample_filters.h"

#include <math.h>

#include <algorithm>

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
            for (int i = 0; i < size; ++i) { // from the top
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

// A blur of radius r weighs a sample at distance d by (r2 - d2) / r2, with r2 a little more than r x r.
float vn_FocusBlur::reach(int radius) const
{
    return (float(radius) * float(radius) + 0.5f) / float(apart * apart);
}

// Every third one does: blurs are wide and soft.
vn_FocusBlur::vn_FocusBlur() : radius(VN_database.dofRadius), apart(VN_database.dofApart)
{
    const float r2 = reach(radius);
    const int end = radius / apart, step = apart == 1 ? 3 : 1;
    for (int row = -end; row <= end; row += step)
        for (int column = -end; column <= end; column += step) {
            const float weight = (r2 - float(row * row + column * column)) / r2;
            if (weight > 0.5f)
                near.push_back({column, row, weight});
        }
}

// Something blurred in front spreads over what is sharper behind it: above 0 then.
float vn_FocusBlur::blurOf(const vn_SampleRows &samples, int column, int row) const
{
    const float own = samples.at(column, row)->o;
    if (fabsf(own) >= -VN_database.camera.blurDepth) // nothing has more
        return own;

    float most = 0;
    for (const Neighbour &neighbour : near)
        most =
            std::max(most, neighbour.weight * samples.at(column + neighbour.column, row + neighbour.row)->o);
    return most > fabsf(own) ? most : own;
}

float vn_FocusBlur::leftOf(int radius)
{
    const auto gaps = float(radius) / float(VN_database.dofApart);
    return VN_database.dofApart > 1 && gaps < 1.5f ? gaps : 0;
}

void vn_FocusBlur::blur(const vn_SampleRows &samples, const vn_SampleRows &blurred, int low, int high) const
{
    using Quad = float __attribute__((vector_size(16)));
    const VN_FrameState &frame = VN_database;
    const auto radiusOf = [&](float blur) {
        return blur == vn_noDistance
                   ? frame.dofQuarter
                   : int(std::min(fabsf(blur) / -frame.camera.blurDepth, 1.0f) * float(radius));
    };
    for (int row = high; row >= low; --row)
        for (int column = blurred.left; column <= blurred.right; ++column) {
            const VN_RGBAZO &own = *samples.at(column, row);
            VN_RGBAZO &result = *blurred.at(column, row);
            const int r = radiusOf(blurOf(samples, column, row));
            result = own;
            result.o = leftOf(r);
            if (r < 1 || result.o > 0)
                continue;

            // What has no distance doesn't come forward with its neighbours, beyond the sample's own blur.
            const float r2 = reach(r), own2 = reach(radiusOf(own.o));
            float weights = 1 / float(apart * apart);
            Quad sum = weights * Quad{own.r, own.g, own.b, own.a};
            for (int y = -r / apart; y <= r / apart; ++y) {
                const int half = int(sqrtf(r2 - float(y * y)));
                const VN_RGBAZO *sample = samples.at(column - half, row + y);
                for (int x = -half; x <= half; ++x, ++sample) {
                    if (sample->o == vn_noDistance && float(x * x + y * y) > own2)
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
}
