#include "core/render/sampling/exposure.h"

#include <math.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <utility>

#include "core/matter/render/rencontrol.h"
#include "core/render/frame.h"
#include "core/render/sampling/sample_filters.h"
#include "core/render/sampling/sampling.h"
#include "core/render/shading/shading.h"
#include "core/system/parallel.h"

// ---- Pixels

template <class Colour>
static float changeOf(const Colour &from, const Colour &to)
{
    float most = 0;
    for (int i = 0; i < 4; ++i)
        most = std::max(most, fabsf(to[i] - from[i]));
    return most;
}

// Samples of a pixel that vary less than this aren't worth more samples: they would change it by a tenth of that.
static constexpr float leastVariety = 0.02f;

static float varietyOf(const VN_RGBAZO &sample)
{
    return 0.299f * sample.r + 0.587f * sample.g + 0.114f * sample.b + 2 * sample.a;
}

inline void vn_Exposure::Pixel::add(const VN_RGBAZO &sample, float weight)
{
    Colour colour;
    memcpy(&colour, &sample.r, sizeof colour);
    sum += weight * colour;
    z = std::max(z, sample.z);
    blur += weight * sample.o;
    const float variety = varietyOf(sample);
    least = std::min(least, variety);
    most = std::max(most, variety);
}

// ---- Blocks, whose borders don't depend on the part of the picture that is rendered

vn_Exposure::Blocks::Blocks(const vn_PictureArea &area)
    : left(area.left / blockSize), low(area.low / blockSize), width(area.right() / blockSize - left + 1),
      height(area.high() / blockSize - low + 1), has(size_t(width) * height)
{
}

void vn_Exposure::Blocks::set(int firstColumn, int lastColumn, int firstLine, int lastLine)
{
    const int from = std::max(firstColumn / blockSize - left, 0),
              to = std::min(lastColumn / blockSize - left, width - 1);
    for (int row = std::max(firstLine / blockSize - low, 0);
         row <= std::min(lastLine / blockSize - low, height - 1); ++row)
        for (int i = from; i <= to; ++i)
            has[size_t(row) * width + i] = true;
}

// ---- Samples

vn_Exposure::vn_Exposure() : area(vn_areaAround(margin)), moving(area), wanted(area)
{
    std::fill(wanted.has.begin(), wanted.has.end(), true);
}

// The pixel in which a sample lies; the sample also counts for the pixel before it
static int columnOf(int sample)
{
    return (sample * VN_database.moment.step + VN_database.moment.column) / VN_ren.sampling;
}

static int lineOf(int sample)
{
    return (sample * VN_database.moment.step + VN_database.moment.row) / VN_ren.sampling;
}

bool vn_Exposure::isWanted(const vn_PictureArea &tile) const
{
    const int around = VN_database.margin(); // the blur spreads samples by this distance
    const int first = std::max(columnOf(tile.left - around) - 1, area.left) / blockSize - wanted.left,
              last = std::min(columnOf(tile.right() + around), area.right()) / blockSize - wanted.left,
              high = std::min(lineOf(tile.high() + around), area.high());
    for (int line = std::max(lineOf(tile.low - around) - 1, area.low); line <= high;
         line = (line / blockSize + 1) * blockSize) {
        const char *row = wanted.rowOf(line);
        if (std::find(row + first, row + last + 1, true) <= row + last)
            return true;
    }
    return false;
}

void vn_Exposure::sample()
{
    const VN_FrameState &frame = VN_database;
    const vn_PictureArea grid = vn_sampledArea();
    VN_RGBAZO background = vn_background();
    background.o = 0;
    momentSamples.resize(size_t(grid.width) * grid.height);
    const auto rowOf = [&](int row) { return momentSamples.data() + size_t(row - grid.low) * grid.width; };

    const bool isEmpty = VN_stats.visible == 0 || frame.colMin > frame.colMax;
    for (int row = grid.low; row <= grid.high(); ++row)
        if (isEmpty || row < frame.lineMin || row > frame.lineMax)
            std::fill_n(rowOf(row), grid.width, background);
    if (isEmpty)
        return;
    vn_sampleMoment(
        tags, [this](const vn_PictureArea &tile) { return isWanted(tile); },
        [&](const VN_RGBAZO *samples, int row) {
            VN_RGBAZO *own = std::fill_n(rowOf(row), frame.colMin - grid.left, background);
            own = std::copy_n(samples, frame.colMax - frame.colMin + 1, own);
            std::fill_n(own, grid.right() - frame.colMax, background);
        });
}

void vn_Exposure::Bounds::add(int left, int right, int low, int high)
{
    this->left = std::min(this->left, left);
    this->right = std::max(this->right, right);
    this->low = std::min(this->low, low);
    this->high = std::max(this->high, high);
}

void vn_Exposure::add()
{
    pixels.resize(size_t(area.width) * area.height);
    sample();
    const VN_FrameState &frame = VN_database;
    shown.add(columnOf(frame.colMin) - 1, columnOf(frame.colMax), lineOf(frame.lineMin) - 1,
              lineOf(frame.lineMax));
    const vn_PictureArea grid = vn_sampledArea();
    apart = frame.moment.step / VN_ren.sampling;
    VN_parallelFor(area.height, /*batchSize=*/8, [&](int64_t from, int64_t to) {
        for (int line = area.low + int(from); line < area.low + int(to); ++line)
            addSamplesTo(line, grid);
    });
}

// The weight of a sample for a pixel; `index` is its distance from the pixel's first sample. The weights are those of
// vn_joinSamples, or those of an adaptive pixel that is divided completely
static int weightOf(int index)
{
    const int sampling = VN_ren.sampling;
    if (VN_database.moment.pixelParts > 1)
        return index > sampling ? 0 : index % sampling == 0 ? 1 : 2;
    return std::max(sampling - abs(index - sampling + 1), 0);
}

static float sumOfWeights()
{
    int sum = 0;
    for (int index = 0; index < 2 * VN_ren.sampling; ++index)
        sum += weightOf(index);
    return float(sum * sum);
}

// Adds the samples that count for the pixels of a line: those in each pixel, and those behind it as far as the filter
// reaches.
void vn_Exposure::addSamplesTo(int line, const vn_PictureArea &grid)
{
    const vn_Moment &moment = VN_database.moment;
    const int sampling = VN_ren.sampling, first = line * sampling, reach = 2 * sampling - 2;
    const int apart = moment.step / sampling, index = moment.column % sampling;
    Pixel *const pixels = &this->pixels[indexOf(area.left, line)] - area.left;
    const char *const isWanted = wanted.rowOf(line) - wanted.left;

    int row = std::max((first - moment.row + moment.step - 1) / moment.step, grid.low);
    for (; row <= grid.high() && row * moment.step + moment.row <= first + reach; ++row) {
        const int height = weightOf(row * moment.step + moment.row - first);
        const auto add = [&, sample = &momentSamples[size_t(row - grid.low) * grid.width]](int pixel,
                                                                                           int width) {
            const auto weight = float(height * width);
            if (weight == 0)
                return;
            const auto countTo = [=](int end) {
                return std::clamp((end - pixel + apart - 1) / apart, 0, grid.width);
            };
            const int nbSamples = countTo(area.right() + 1);
            for (int i = countTo(area.left), next; i < nbSamples; i = next) { // one block after the other
                const int block = (pixel + i * apart) / blockSize;
                next = std::min(countTo((block + 1) * blockSize), nbSamples);
                for (int k = i; isWanted[block] && k < next; ++k)
                    pixels[pixel + k * apart].add(sample[k], weight);
            }
        };
        add(columnOf(grid.left), weightOf(index));
        add(columnOf(grid.left) - 1, weightOf(index + sampling));
    }
}

// ---- Movement

bool vn_Exposure::findMovement()
{
    bool isAny = false;
    const auto before = std::move(momentSamples);
    sample();
    const vn_PictureArea grid = vn_sampledArea();
    const auto differs = [](float a, float b) { return fabsf(a - b) > 0.002f; };
    for (size_t i = 0; i < before.size(); ++i) {
        const VN_RGBAZO &a = before[i], &b = momentSamples[i];
        const int column = grid.left + int(i) % grid.width, row = grid.low + int(i) / grid.width;
        if (differs(a.r, b.r) || differs(a.g, b.g) || differs(a.b, b.b) || differs(a.a, b.a)) {
            moving.set(columnOf(column - 2), columnOf(column + 2), lineOf(row - 2), lineOf(row + 2));
            isAny = true;
        }
    }
    return isAny;
}

void vn_Exposure::setMovement(float left, float right, float low, float high)
{
    moving.set(columnOf(int(left) - 1), columnOf(int(right) + 2), lineOf(int(low) - 1),
               lineOf(int(high) + 2));
}

// The first samples may have missed objects that were there for a short time, so the neighbours of varying blocks get
// more samples, too. If objects move farther than a block between two moments, all moving blocks do.
bool vn_Exposure::restrictToVaryingPixels(float movement)
{
    Blocks varying(area);
    for (int line = area.low; line <= area.high(); ++line)
        for (int column = area.left; column <= area.right(); ++column) {
            const size_t index = indexOf(column, line);
            const Pixel &pixel = pixels[index];
            if (pixel.most - pixel.least <= leastVariety)
                continue;
            varying.set(column, column, line, line);
            // Fast objects may have been elsewhere at all times that were compared for movement.
            if (!still.empty() && changeOf(pixel.sum / sumOfWeights(), still[index]) > leastVariety / 2)
                moving.set(column - blockSize, column + blockSize, line - blockSize, line + blockSize);
        }

    std::fill(wanted.has.begin(), wanted.has.end(), false);
    for (int row = 0; row < varying.height; ++row)
        for (int i = 0; i < varying.width; ++i)
            if (varying.has[size_t(row) * varying.width + i]) {
                const int column = (varying.left + i) * blockSize, line = (varying.low + row) * blockSize;
                wanted.set(column - blockSize, column + blockSize, line - blockSize, line + blockSize);
            }
    const bool hasFixedSamples = VN_ren.sampling == 1; // then pixels vary only by movement
    const bool mayMiss = movement > blockSize;
    bool isAny = false;
    for (size_t i = 0; i < wanted.has.size(); ++i) {
        const bool varies = wanted.has[i];
        wanted.has[i] = (moving.has[i] && (varies || mayMiss)) || (varies && hasFixedSamples);
        isAny |= wanted.has[i];
    }
    return isAny;
}

// ---- The result

void vn_Exposure::beginMovement()
{
    still.resize(pixels.size());
    for (size_t i = 0; i < pixels.size(); ++i)
        still[i] = std::exchange(pixels[i], {}).sum / sumOfWeights();
}

void vn_Exposure::end(int firstRounds, int laterRounds)
{
    // Sums of integers, so that pixels that are always opaque get exactly 1.
    weights[0] = sumOfWeights() * float(firstRounds);
    weights[1] = sumOfWeights() * float(firstRounds + laterRounds);
    momentSamples = {};
}

void vn_Exposure::beginPicture()
{
    VN_FrameState &frame = VN_database;
    seen.add(frame.colMin, frame.colMax, frame.lineMin, frame.lineMax);
    shown.add(frame.colMin, frame.colMax, frame.lineMin, frame.lineMax);
    const vn_PictureArea sampled = vn_sampledArea();
    frame.colMin = std::max(shown.left, sampled.left);
    frame.colMax = std::min(shown.right, sampled.right());
    frame.lineMin = std::max(shown.low, sampled.low);
    frame.lineMax = std::min(shown.high, sampled.high());
}

vn_Exposure::Colour vn_Exposure::colourOf(int column, int line) const
{
    return pixels[indexOf(column, line)].sum / weightAt(column, line);
}

// The colour with the narrow blur that vn_FocusBlur has left to do. z gets the nearest depth of the pixels that it
// mixes
vn_Exposure::Colour vn_Exposure::softColourOf(int column, int line, float &z) const
{
    const float radius = pixels[indexOf(column, line)].blur / weightAt(column, line) * float(apart),
                r2 = radius * radius + 0.25f;
    const int reach = int(sqrtf(r2));
    Colour sum = {};
    float totalWeight = 0;
    for (int y = std::max(line - reach, area.low); y <= std::min(line + reach, area.high()); ++y)
        for (int x = std::max(column - reach, area.left); x <= std::min(column + reach, area.right()); ++x) {
            const int dx = x - column, dy = y - line;
            const float weight = std::max(1 - float(dx * dx + dy * dy) / r2, 0.0f);
            sum += weight * colourOf(x, y);
            totalWeight += weight;
            if (weight > 0)
                z = std::max(z, pixels[indexOf(x, y)].z);
        }
    return sum / totalWeight;
}

// The sharp picture is needed completely if its samples lie in other places, as with adaptive sampling and depth of
// field, or if dithering passes rounding errors on to the next pixels, or if samples mark tags.
bool vn_Exposure::isAllWanted() const
{
    return !still.empty() || VN_ren.dither || VN_ren.dotabs;
}

// If nothing moves, a pixel of the sharp picture has the same samples, only added in another order. So unless rounding
// could change a byte, the pixel is known already.
bool vn_Exposure::isKnown(int column, int line) const
{
    constexpr float rounding = 1e-3f;

    if (isAllWanted())
        return false;
    const Colour bytes = colourOf(column, line) * 255;
    for (int i = 0; i < 4; ++i) {
        const bool isBetween = bytes[i] > 0 && bytes[i] < 255;
        const float rest = isBetween ? bytes[i] - float(int(bytes[i])) : 0.5f;
        if (rest < rounding || rest > 1 - rounding)
            return false;
    }
    return true;
}

bool vn_Exposure::isSharpWanted(const vn_PictureArea &tile) const
{
    if (isAllWanted())
        return true;
    const int right = std::min(columnOf(tile.right()), area.right()),
              high = std::min(lineOf(tile.high()), area.high());
    for (int line = std::max(lineOf(tile.low) - 1, area.low); line <= high; ++line)
        for (int column = std::max(columnOf(tile.left) - 1, area.left); column <= right; ++column)
            if (!isKnown(column, line))
                return true;
    return false;
}

static constexpr float leastChange = 0.5f / 255; // larger than rounding errors
static constexpr float faint = 0.02f;

// The changes of a pixel and its neighbours since the shutter opened
vn_Exposure::Changes vn_Exposure::changesAround(int column, int line) const
{
    Changes changes = {0, 0};
    for (int y = std::max(line - 1, area.low); y <= std::min(line + 1, area.high()); ++y)
        for (int x = std::max(column - 1, area.left); x <= std::min(column + 1, area.right()); ++x) {
            const float change = changeOf(colourOf(x, y), still[indexOf(x, y)]);
            changes.largest = std::max(changes.largest, change);
            changes.count += change >= leastChange;
        }
    return changes;
}

void vn_Exposure::addMovement(VN_RGBAZO *samples, int line) const
{
    const VN_FrameState &frame = VN_database;
    const bool isSpread = frame.camera.dofType != VN_DOF_NONE;
    for (int column = frame.colMin; column <= frame.colMax; ++column, ++samples) {
        const size_t index = indexOf(column, line);
        Colour sharp;
        memcpy(&sharp, &samples->r, sizeof sharp);
        const Colour before = still.empty() ? sharp : still[index];
        float z = pixels[index].z;
        Colour blurred = isSpread && still.empty() ? softColourOf(column, line, z) : colourOf(column, line);
        bool hasMoved = isKnown(column, line) || changeOf(blurred, before) >= leastChange;
        if (!still.empty()) {
            const Changes around = changesAround(column, line);
            // In a fine moving pattern, the mean of a pixel may be unchanged by chance, but then all its neighbours
            // change. And out of focus, the sharp picture may show a movement in the next pixel.
            hasMoved |= around.count >= (isSpread ? 1 : 7);
            // A faint streak is added to the sharp picture, whose finer blur shows the edges behind it better.
            if (isSpread && hasMoved) {
                const float faintness = std::clamp(2 - around.largest / faint, 0.0f, 1.0f);
                blurred =
                    faintness * (blurred + sharp - before) + (1 - faintness) * softColourOf(column, line, z);
            }
        }
        if (hasMoved) {
            memcpy(&samples->r, &blurred, sizeof blurred);
            samples->z = z;
        } else if (column < seen.left || column > seen.right || line < seen.low || line > seen.high) {
            *samples = vn_background();
        }
    }
}
