#include <stdlib.h>

#include <algorithm>
#include <array>
#include <vector>

#include "core/picture/image.h"
#include "core/system/alloc.h"

VN_ImageCMAP::VN_ImageCMAP(int colours, int columns, int rows) : indexMax(colours - 1)
{
    samplesPerPixel = 1;
    photoMetric = VN_PHOTO_MAPPED;
    for (uint8_t **map : {&redMap, &greenMap, &blueMap})
        *map = static_cast<uint8_t *>(VN_calloc(std::max(colours, 1), 1));
    setSize(columns, rows);
}

VN_ImageCMAP::~VN_ImageCMAP()
{
    free(redMap);
    free(greenMap);
    free(blueMap);
    free(buffer);
}

int VN_ImageCMAP::getCPixel(int x, int y)
{
    return static_cast<uint16_t *>(buffer)[int64_t{y} * width + x];
}

void VN_ImageCMAP::setCPixel(int x, int y, int index)
{
    static_cast<uint16_t *>(buffer)[int64_t{y} * width + x] = uint16_t(index);
}

void VN_ImageCMAP::getColorIndexValue(int index, uint8_t *r, uint8_t *g, uint8_t *b)
{
    if (r)
        *r = redMap[index];
    if (g)
        *g = greenMap[index];
    if (b)
        *b = blueMap[index];
}

void VN_ImageCMAP::setColorIndexValue(int index, uint8_t r, uint8_t g, uint8_t b)
{
    redMap[index] = r;
    greenMap[index] = g;
    blueMap[index] = b;
}

int VN_ImageCMAP::getIndexMaxValue()
{
    return indexMax;
}

void VN_ImageCMAP::setIndexMaxValue(int n)
{
    indexMax = n;
}

void VN_ImageCMAP::copyColorMap(int first, int last, int toFirst, VN_ImageMem *to)
{
    last = std::min({last, indexMax - 1, first + to->getIndexMaxValue() - 1 - toFirst});
    for (int i = first; i <= last; ++i)
        to->setColorIndexValue(toFirst + i - first, redMap[i], greenMap[i], blueMap[i]);
}

// --- colours to indexes

void VN_ImageCMAP::getPixel(int x, int y, uint8_t *r, uint8_t *g, uint8_t *b, uint8_t *a)
{
    getColorIndexValue(getCPixel(x, y), r, g, b);
    if (a)
        *a = 255;
}

void VN_ImageCMAP::setPixel(int x, int y, uint8_t r, uint8_t g, uint8_t b, uint8_t)
{
    setCPixel(x, y, std::max(nearest(r, g, b, /*shift=*/8), 0));
}

// Divides by 257 where other images shift by 8 bits: 65280 becomes 254 here, and 255 there.
void VN_ImageCMAP::setPixel(int x, int y, uint16_t r, uint16_t g, uint16_t b, uint16_t)
{
    setPixel(x, y, uint8_t(r / 257), uint8_t(g / 257), uint8_t(b / 257), uint8_t(255));
}

// The first of the nearest entries, or -1. Considers only entries whose channels equal those of the colour after a
// shift to the right, so a shift of 8 allows all entries.
int VN_ImageCMAP::nearest(int r, int g, int b, int shift) const
{
    r &= 252;
    g &= 252;
    b &= 252;

    int best = -1, least = INT32_MAX;
    for (int i = 0; i < indexMax; ++i) {
        const int red = redMap[i], green = greenMap[i], blue = blueMap[i];
        if ((red ^ r) >> shift || (green ^ g) >> shift || (blue ^ b) >> shift)
            continue;
        const int distance = (r - red) * (r - red) + (g - green) * (g - green) + (b - blue) * (b - blue);
        if (distance < least) {
            best = i;
            least = distance;
        }
    }

    return best;
}

// A cell contains the colours that differ only in their two lowest bits. So each channel has 64 levels.
static constexpr int levels = 64, cells = levels * levels * levels;

static int cellOf(int r, int g, int b)
{
    return (r >> 2) * levels * levels + (g >> 2) * levels + (b >> 2);
}

int VN_ImageCMAP::writeTile(int x, int y, int w, int h, VN_ImageMem *from, int sx, int sy)
{
    const int columns = int(std::min<int64_t>(w, int64_t{width} - x));
    const int rows = int(std::min<int64_t>(h, int64_t{height} - y));

    // The index for each cell + 1, or 0 if it isn't known yet. All colours of a cell get the same index.
    std::vector<int32_t> known(cells);
    const int shift = !fastMatch ? 8 : indexMax > 256 ? 4 : indexMax > 128 ? 5 : 6;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            uint8_t r, g, b, a;
            from->getPixel(sx + column, sy + row, &r, &g, &b, &a);
            int32_t &index = known[cellOf(r, g, b)];
            if (!index) {
                const int near = nearest(r, g, b, shift);
                index = std::max(near < 0 ? nearest(r, g, b, /*shift=*/8) : near, 0) + 1;
            }
            setCPixel(x + column, y + row, index - 1);
        }

    return columns == w && rows == h;
}

// --- a map for an image: all its colours if they fit, else boxes of colours, which are split until there are enough

namespace
{
using Histogram = std::vector<uint32_t>; // number of pixels in each cell

struct ColourBox {
    std::array<uint8_t, 3> low, high; // red, green, blue level, both included
};

template <class Visit>
void forCells(const Histogram &counts, const ColourBox &box, Visit visit)
{
    for (int r = box.low[0]; r <= box.high[0]; ++r)
        for (int g = box.low[1]; g <= box.high[1]; ++g)
            for (int b = box.low[2]; b <= box.high[2]; ++b)
                if (const uint32_t count = counts[(r * levels + g) * levels + b])
                    visit(std::array{r, g, b}, count);
}

// The smallest box that contains the same colours.
ColourBox shrink(const Histogram &counts, const ColourBox &box)
{
    ColourBox small = {box.high, box.low};
    forCells(counts, box, [&](const std::array<int, 3> &cell, uint32_t) {
        for (int k = 0; k < 3; ++k) {
            small.low[k] = std::min(small.low[k], uint8_t(cell[k]));
            small.high[k] = std::max(small.high[k], uint8_t(cell[k]));
        }
    });

    return small;
}

// The mean of a box's cells, rounded down. weighted: by the number of pixels in each cell.
std::array<int, 3> centre(const Histogram &counts, const ColourBox &box, bool weighted)
{
    std::array<uint64_t, 3> sums{};
    uint64_t total = 0;
    forCells(counts, box, [&](const std::array<int, 3> &cell, uint32_t count) {
        const uint64_t weight = weighted ? count : 1;
        for (int k = 0; k < 3; ++k)
            sums[k] += weight * cell[k];
        total += weight;
    });

    return {int(sums[0] / total), int(sums[1] / total), int(sums[2] / total)};
}

// Splits a box at the mean of its cells, along the channel in which the mean lies farthest above the low corner. The
// plane of the mean belongs to both halves.
std::array<ColourBox, 2> split(const Histogram &counts, const ColourBox &box)
{
    const std::array<int, 3> middle = centre(counts, box, /*weighted=*/false);
    const int red = middle[0] - box.low[0], green = middle[1] - box.low[1], blue = middle[2] - box.low[2];
    const int axis = green < red && blue <= red ? 0 : red <= green && blue < green ? 1 : 2;

    ColourBox lower = box, upper = box;
    lower.high[axis] = upper.low[axis] = uint8_t(middle[axis]);

    return {shrink(counts, lower), shrink(counts, upper)};
}

// Splits each box once, and stops when there are enough.
std::vector<ColourBox> splitAll(const Histogram &counts, const std::vector<ColourBox> &boxes, size_t enough)
{
    std::vector<ColourBox> made;
    for (size_t i = 0; i < boxes.size(); ++i) {
        const ColourBox &box = boxes[i];
        const bool isFull = made.size() + boxes.size() - i >= enough;
        if (isFull || box.low == box.high) {
            made.push_back(box);
            continue;
        }
        for (const ColourBox &half : split(counts, box))
            made.push_back(half);
    }

    return made;
}
} // namespace

void VN_ImageCMAP::generateColorIndex(VN_ImageMem *from)
{
    Histogram counts(cells);
    for (int y = 0; y < from->height; ++y)
        for (int x = 0; x < from->width; ++x) {
            uint8_t r, g, b, a;
            from->getPixel(x, y, &r, &g, &b, &a);
            ++counts[cellOf(r, g, b)];
        }

    const ColourBox all = {{0, 0, 0}, {levels - 1, levels - 1, levels - 1}};
    const int64_t distinct = cells - std::count(counts.begin(), counts.end(), 0u);
    if (distinct == 0)
        return;
    int entry = 0;
    if (distinct < indexMax) {
        forCells(counts, all, [&](const std::array<int, 3> &cell, uint32_t) {
            setColorIndexValue(entry++, uint8_t(cell[0] * 4), uint8_t(cell[1] * 4), uint8_t(cell[2] * 4));
        });
        return;
    }

    const size_t enough = std::max(indexMax, 1);
    std::vector<ColourBox> boxes = {shrink(counts, all)};
    for (size_t before = 0; boxes.size() < enough && boxes.size() != before;) {
        before = boxes.size();
        boxes = splitAll(counts, boxes, enough);
    }

    // Large boxes get different lowest bits, so that equal means still give different entries.
    for (const ColourBox &box : boxes) {
        const std::array<int, 3> cell = centre(counts, box, /*weighted=*/true);
        const int mark = box.low == box.high ? 0 : entry % 4;
        setColorIndexValue(entry++, uint8_t(cell[0] * 4 + mark), uint8_t(cell[1] * 4 + mark),
                           uint8_t(cell[2] * 4 + mark));
    }
}
