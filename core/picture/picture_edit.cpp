/*
 * Turns, mirrors and rescales pictures that keep each channel in its own byte plane, and packs the
 * planes into one word per pixel. Work that needs new planes goes through remake, where a callback
 * fills them from the old ones before they are swapped in; mirroring is done in place. For
 * scaling, Taps first works out for each axis which old pixels feed a new one and with what
 * weight, and resample then applies both tables, across before down.
 */
#include "core/picture/picture_edit.h"

#include <stdlib.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>
#include <vector>

#include "core/picture/picture.h"
#include "core/picture/picture_planes.h"
#include "core/system/parallel.h"

// Calls fill(old plane, new plane) for each plane
template <class Fill>
static bool remake(VN_Picture *picture, int width, int height, Fill fill)
{
    const vn_Planes made = vn_newPlanes(*picture, width, height);
    if (made == vn_Planes())
        return false;
    for (size_t i = 0; i < made.size(); ++i)
        if (made[i]) {
            fill(static_cast<const uint8_t *>(picture->*vn_pictureChannels[i]), made[i]);
            // Only here, after fill has read the old plane, may it be freed; the picture owns the
            // new one from now on.
            free(std::exchange(picture->*vn_pictureChannels[i], made[i]));
        }
    // The sizes must fit in 16 bits: canBecome checks this for scaling, and a turn only swaps two
    // stored sizes.
    picture->width = int16_t(width);
    picture->height = int16_t(height);
    return true;
}

// ---- Turning

void vn_pictureMirror(VN_Picture *picture)
{
    for (const auto plane : vn_pictureChannels)
        for (int y = 0; picture->*plane && y < picture->height; ++y) {
            uint8_t *row = picture->*plane + int64_t(y) * picture->width;
            std::reverse(row, row + picture->width);
        }
}

// Composes the turns from a transposition and flips. For one quarter, the old top right pixel goes
// to the bottom left by transposing and then to the top left by the flip. Two quarters need both
// flips and no new planes; three are a transposition and a mirroring.
bool vn_pictureTurn(VN_Picture *picture, int quarters)
{
    const int width = picture->width, height = picture->height;
    if (quarters % 2 == 1) {
        const bool isMade = remake(picture, height, width, [=](const uint8_t *from, uint8_t *to) {
            for (int x = 0; x < width; ++x)
                for (int y = 0; y < height; ++y)
                    *to++ = from[int64_t(y) * width + x];
        });
        if (!isMade)
            return false;
        // Width and height have changed places, so a ratio of 2 becomes 0.5.
        if (picture->ratio > 0)
            picture->ratio = 1 / picture->ratio;
    }
    if (quarters == 1 || quarters == 2)
        VN_pictureFlipY(picture);
    if (quarters == 2 || quarters == 3)
        vn_pictureMirror(picture);
    return true;
}

// ---- Scaling

namespace
{
// The weights of the old pixels in each new pixel, for rows or for columns.
class Taps
{
  public:
    // step: old pixels per new pixel
    Taps(int from, int to, double step, vn_PictureFilter filter, float blur) : size(from)
    {
        for (int i = 0; i < to; ++i) {
            // New pixel i covers the old range from low to high. From 3 pixels to 2, pixel 0
            // covers 0 to 1.5, so the last branch, used for BLOCKS and AREA, gives the overlaps 1
            // and 0.5, which add scales to 2/3 and 1/3. MITCHELL widens with the step when
            // reducing, but isn't narrowed when enlarging.
            const double low = i * step, high = (i + 1) * step, centre = (low + high) / 2;
            if (filter == VN_FILTER_LINEAR)
                add(centre, /*reach=*/1, [=](double x) { return 1 - std::abs(x - centre); });
            else if (filter == VN_FILTER_MITCHELL)
                add(centre, 2 * blur * std::max(step, 1.0),
                    [=](double x) { return mitchell((x - centre) / (blur * std::max(step, 1.0))); });
            else
                add(centre, step / 2 + 0.5,
                    [=](double x) { return std::min(x + 0.5, high) - std::max(x - 0.5, low); });
        }
    }

    int firstOf(int pixel) const { return pixels[size_t(pixel)].first; }
    int lastOf(int pixel) const { return firstOf(pixel) + pixels[size_t(pixel)].count - 1; }

    // Calls visit(old pixel, weight) for each old pixel that contributes to a new one
    template <class Visit>
    void forEachSource(int pixel, Visit visit) const
    {
        const Pixel &sources = pixels[size_t(pixel)];
        for (int i = 0; i < sources.count; ++i)
            visit(sources.first + i, weights[sources.start + size_t(i)]);
    }

  private:
    struct Pixel {
        int first, count;
        size_t start; // index of its first weight
    };

    // Old pixels have their centres at 0.5, 1.5 and so on. At the border, the weights of the existing pixels are scaled
    // to a sum of 1.
    template <class Weight>
    void add(double centre, double reach, Weight weight)
    {
        // The clamps keep both ends inside the picture and last no lower than first, so each new
        // pixel has at least one source. This needs a size of at least 1.
        const int first = int(std::clamp(std::ceil(centre - reach - 0.5), 0.0, size - 1.0));
        const int last = int(std::clamp(std::floor(centre + reach - 0.5), double(first), size - 1.0));
        pixels.push_back({first, last - first + 1, weights.size()});
        for (int i = first; i <= last; ++i)
            weights.push_back(float(weight(i + 0.5)));
        // Taken only after the loop, since push_back can invalidate iterators.
        const auto start = weights.end() - (last - first + 1);
        const float sum = std::accumulate(start, weights.end(), 0.0f);
        // With a small blur, the only pixel left by the clamps can have weight 0; equal shares
        // then avoid a division by 0.
        std::for_each(start, weights.end(),
                      [=, n = last - first + 1](float &w) { w = sum > 1e-6f ? w / sum : 1.0f / float(n); });
    }

    // The cubic of Mitchell and Netravali with B = C = 1/3
    static double mitchell(double x)
    {
        // Falls from 8/9 at 0 to 1/18 at 1, where the two pieces meet. Shortly before 2 it is
        // negative, so sums can leave the range of a byte and resample must clamp them.
        x = std::abs(x);
        return x < 1   ? (7 * x * x * x - 12 * x * x + 16.0 / 3) / 6
               : x < 2 ? (-7.0 / 3 * x * x * x + 12 * x * x - 20 * x + 32.0 / 3) / 6
                       : 0;
    }

    const int size;
    std::vector<Pixel> pixels;
    std::vector<float> weights;
};
} // namespace

static bool resample(VN_Picture *picture, int width, int height, const Taps &across, const Taps &down)
{
    const int formerWidth = picture->width;
    // Each block of new rows first scales the source rows it needs across, so that no whole intermediate picture is
    // stored.
    return remake(picture, width, height, [&](const uint8_t *from, uint8_t *to) {
        VN_parallelFor(height, /*batchSize=*/32, [&](int64_t first, int64_t end) {
            // Sources advance with the new rows, so these two bound what the block needs.
            // Neighbouring blocks may scale the same source row twice, but they share no buffers
            // and write different rows.
            const int top = down.firstOf(int(first)), bottom = down.lastOf(int(end) - 1);
            std::vector<float> wide, row;
            wide.reserve(size_t(bottom - top + 1) * size_t(width));
            for (int64_t y = top; y <= bottom; ++y)
                for (int x = 0; x < width; ++x) {
                    float sum = 0;
                    across.forEachSource(x, [&](int pixel, float fraction) {
                        sum += fraction * from[y * formerWidth + pixel];
                    });
                    wide.push_back(sum);
                }
            for (int64_t y = first; y < end; ++y) {
                // Starting at 0.5 makes the truncating cast below round: 99.6 becomes 100.1 and is
                // stored as 100.
                row.assign(size_t(width), 0.5f);
                down.forEachSource(int(y), [&](int pixel, float fraction) {
                    const float *taken = &wide[size_t(pixel - top) * size_t(width)];
                    for (int x = 0; x < width; ++x)
                        row[size_t(x)] += fraction * taken[x];
                });
                for (int x = 0; x < width; ++x)
                    to[y * width + x] = uint8_t(std::clamp(row[size_t(x)], 0.0f, 255.0f));
            }
        });
    });
}

// Callers test this before they build Taps, which can't handle an empty picture.
static bool canBecome(const VN_Picture &picture, int width, int height)
{
    return std::min({width, height, int(picture.width), int(picture.height)}) >= 1 &&
           std::max(width, height) <= INT16_MAX;
}

bool vn_pictureScale(VN_Picture *picture, int width, int height, vn_PictureFilter filter, float blur)
{
    const auto taps = [=](int from, int to) { return Taps(from, to, double(from) / to, filter, blur); };
    return canBecome(*picture, width, height) &&
           resample(picture, width, height, taps(picture->width, width), taps(picture->height, height));
}

bool vn_pictureReduce(VN_Picture *picture, int across, int down)
{
    // The step is the block size, not the old size divided by the new. With width 10 and across 3,
    // three new pixels cover columns 0 to 8 and column 9 has no weight. Blocks below 1 or larger
    // than the picture give size 0, which canBecome refuses.
    const int width = across < 1 ? 0 : picture->width / across,
              height = down < 1 ? 0 : picture->height / down;
    return canBecome(*picture, width, height) &&
           resample(picture, width, height, Taps(picture->width, width, across, VN_FILTER_AREA, /*blur=*/1),
                    Taps(picture->height, height, down, VN_FILTER_AREA, /*blur=*/1));
}

std::vector<uint32_t> vn_packedPixels(const VN_Picture &picture)
{
    // Absent planes count as 0. Red 1, green 2 and blue 3 give 0x030201.
    const auto byte = [](const uint8_t *plane, int64_t i) { return plane ? uint32_t(plane[i]) : 0; };
    std::vector<uint32_t> words;
    words.reserve(size_t(picture.width) * size_t(picture.height));
    for (int y = picture.height - 1; y >= 0; --y)
        for (int64_t i = int64_t(y) * picture.width, end = i + picture.width; i < end; ++i)
            words.push_back(byte(picture.red, i) | byte(picture.green, i) << 8 | byte(picture.blue, i) << 16);
    return words;
}
