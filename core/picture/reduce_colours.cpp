/*
 * Reduces pictures to a palette. vn_ColourCount gathers the colours, with fewer bits per channel
 * once there are too many, and its palette method divides them by median cut into at most as many
 * groups as there are entries. vn_keepLockedEntries can then carry over entries from a former
 * palette, and vn_mapToPalette turns pixels into entry numbers, with error diffusion on request.
 * Counts and palette entries have channels of `bits` bits but pixels have 8, so colours must be
 * rescaled on the way.
 */
#include "core/picture/reduce_colours.h"

#include <algorithm>
#include <limits>
#include <queue>
#include <unordered_set>
#include <utility>

#include "core/picture/picture.h"

// Channel 0 is the lowest byte: 0xff332211 becomes 0x11, 0x22, 0x33, 0xff. packed does the
// reverse.
static vn_Channels channelsOf(uint32_t colour)
{
    return {uint8_t(colour), uint8_t(colour >> 8), uint8_t(colour >> 16), uint8_t(colour >> 24)};
}

static uint32_t packed(const vn_Channels &channels)
{
    // Without the casts, a channel of 255 shifted by 24 would overflow an int.
    return uint32_t(channels[0]) | uint32_t(channels[1]) << 8 | uint32_t(channels[2]) << 16 |
           uint32_t(channels[3]) << 24;
}

static uint32_t rescaled(uint32_t colour, int from, int to)
{
    vn_Channels channels = channelsOf(colour);
    for (uint8_t &channel : channels)
        channel = uint8_t(vn_rescaled(channel, from, to));
    return packed(channels);
}

// ---- Counting

// Without alpha all pixels are opaque.
bool vn_ColourCount::add(const VN_PictureRGBA &picture, const vn_Progress &progress)
{
    // Limits the memory for pictures with many different colours. Four channels of 4 bits have
    // just 65536 combinations, so the precision doesn't fall below 4 bits.
    constexpr size_t mostColours = 65536;
    const uint32_t opaque = hasAlpha ? 0 : 0xff000000;
    for (int y = 0; y < picture.height; ++y) {
        // After a cancellation, `counts` still contains the rows added so far.
        if (progress && !progress(100 * y / picture.height))
            return false;
        const uint32_t *row = picture.pixels + int64_t(y) * picture.width;
        for (int x = 0; x < picture.width; ++x) {
            ++counts[rescaled(row[x] | opaque, 8, bits)];
            while (counts.size() > mostColours)
                coarsen();
        }
    }
    return true;
}

// Removes one bit from each channel. Colours that become equal are merged and their counts added,
// so the total number of pixels is kept.
void vn_ColourCount::coarsen()
{
    std::unordered_map<uint32_t, int64_t> fewer;
    for (const auto &[colour, count] : counts)
        fewer[rescaled(colour, bits, bits - 1)] += count;
    counts = std::move(fewer);
    --bits;
}

int vn_colourCountOf(const VN_PictureRGBA &picture, bool usesAlpha)
{
    // Without alpha, pixels that differ only in the top byte count as one colour.
    const uint32_t mask = usesAlpha ? 0xffffffff : 0xffffff;
    std::unordered_set<uint32_t> colours;
    for (int64_t i = 0; i < int64_t(picture.width) * picture.height; ++i)
        colours.insert(picture.pixels[i] & mask);
    return int(colours.size());
}

// ---- Palette. The group with most colours is split at the median of its pixels, until there are enough groups

namespace
{
struct WeightedColour {
    vn_Channels channels;
    int64_t count;
};

// A range in Division::all, without `end`. The groups of a division cover that array without gaps
// or overlaps.
struct Group {
    size_t first, end;
    size_t size() const { return end - first; }
};

// A split reorders `all` only within the range of the group concerned, so the ranges of other
// groups stay valid. There must be at least one colour.
class Division
{
  public:
    explicit Division(std::vector<WeightedColour> colours) : all(std::move(colours)) {}

    std::vector<Group> divide(size_t most)
    {
        std::vector<Group> groups = {{0, all.size()}};
        const auto isSmaller = [&](size_t a, size_t b) {
            return std::pair(groups[a].size(), b) < std::pair(groups[b].size(), a); // the first of equal ones
        };
        std::priority_queue<size_t, std::vector<size_t>, decltype(isSmaller)> queue(isSmaller);
        queue.push(0);
        // If the largest group has a single colour, so do all others, and the result has fewer
        // groups than requested.
        while (groups.size() < most && groups[queue.top()].size() > 1) {
            const size_t index = queue.top();
            // The queue compares indices by the sizes in `groups`, so an index must be out of the
            // queue while its group changes.
            queue.pop();
            // A copy, because groups[index] is overwritten before group.end is used.
            const Group group = groups[index];
            const size_t middle = cut(group);
            groups[index] = {group.first, middle};
            groups.push_back({middle, group.end});
            queue.push(index);
            queue.push(groups.size() - 1);
        }
        return groups;
    }

    // Take levels 10, 20 and 60 with 3, 1 and 1 pixels. The centre is (10 + 60) / 2 = 35, the
    // average pixel (30 + 20 + 60) / 5 = 22, and the remaining kind weights each colour equally:
    // 90 / 3 = 30.
    vn_Channels colourOf(const Group &group, vn_GroupColour kind) const
    {
        vn_Channels colour;
        for (size_t c = 0; c < 4; ++c) {
            int64_t sum = 0, weights = 0;
            if (kind == VN_CENTRE) {
                const auto [low, high] = range(group, c);
                sum = low + high;
                weights = 2;
            } else {
                for (size_t i = group.first; i < group.end; ++i) {
                    const int64_t weight = kind == VN_AVERAGE_PIXEL ? all[i].count : 1;
                    sum += weight * all[i].channels[c];
                    weights += weight;
                }
            }
            colour[c] = uint8_t(sum / weights);
        }
        return colour;
    }

  private:
    // Returns the lowest and highest level. The group must not be empty, since both iterators are
    // dereferenced.
    std::pair<int, int> range(const Group &group, size_t channel) const
    {
        const auto value = [=](const WeightedColour &one) { return one.channels[channel]; };
        const auto [low, high] = std::ranges::minmax_element(all.begin() + long(group.first),
                                                             all.begin() + long(group.end), {}, value);
        return {value(*low), value(*high)};
    }

    // Splits a group along its widest channel, and returns the start of the second part
    size_t cut(const Group &group)
    {
        size_t widest = 0;
        int width = -1;
        for (size_t c = 0; c < 4; ++c)
            if (const auto [low, high] = range(group, c); high - low > width) {
                width = high - low;
                widest = c;
            }
        // Stable, so that colours with equal levels keep their order and the result can be
        // repeated.
        std::ranges::stable_sort(all.begin() + long(group.first), all.begin() + long(group.end), {},
                                 [=](const WeightedColour &one) { return one.channels[widest]; });

        // Moves `middle` until the lower part has at least half of the pixels. It stays between
        // first + 1 and end - 1, so neither part is empty; this needs a group of two or more
        // colours.
        int64_t half = 0, lower = all[group.first].count;
        for (size_t i = group.first; i < group.end; ++i)
            half += all[i].count;
        half /= 2;
        size_t middle = group.first + 1;
        while (middle < group.end - 1 && lower < half)
            lower += all[middle++].count;
        const int64_t last = all[middle - 1].count;
        // Steps back if the split before the last colour is nearer to the half. Counts 5, 6, 1
        // have the half 6: the loop stops at 11, which is 5 too many, while 5 is only 1 too few,
        // so the first colour stands alone.
        if (middle > group.first + 1 && half - lower + last < lower - half)
            --middle;
        return middle;
    }

    std::vector<WeightedColour> all;
};
} // namespace

// Entries are black if there are fewer colours than entries.
vn_Palette vn_ColourCount::palette(int size, vn_GroupColour kind) const
{
    std::vector<WeightedColour> colours;
    for (const auto &[colour, count] : counts)
        colours.push_back({channelsOf(colour), count});
    // The order in `counts` differs between machines.
    std::ranges::sort(colours, {}, &WeightedColour::channels);

    vn_Palette made;
    made.bits = bits;
    made.entries.resize(size_t(size), {{0, 0, 0, uint8_t(made.top())}});
    // Entry 1, or entry 0 if the palette has just one.
    made.background = std::min(size - 1, 1);
    // An empty group would make colourOf divide by zero.
    if (colours.empty())
        return made;
    Division division(std::move(colours));
    const std::vector<Group> groups = division.divide(size_t(size));
    for (size_t i = 0; i < groups.size(); ++i)
        made.entries[i].channels = division.colourOf(groups[i], kind);
    return made;
}

// The squared distance ranks colours like the true one and needs no root. With 8 bits it is at
// most 4 * 255 * 255 = 260100. Passing 3 channels ignores alpha.
static int distance(const vn_Channels &a, const vn_Channels &b, size_t channels = 4)
{
    int sum = 0;
    for (size_t c = 0; c < channels; ++c)
        sum += (a[c] - b[c]) * (a[c] - b[c]);
    return sum;
}

// Each locked entry replaces the new colour most similar to it, and keeps its number if the new
// palette is large enough. If more entries are locked than fit, `made` stays as it is.
void vn_keepLockedEntries(vn_Palette *made, const vn_Palette &former)
{
    const size_t size = made->entries.size();
    if (std::ranges::count_if(former.entries, &vn_PaletteEntry::isLocked) > int64_t(size))
        return;

    std::vector<vn_PaletteEntry> others = made->entries, displaced;
    // The number of the locked entry that keeps its place here; -1: a new entry
    std::vector<int> lockedEntries(size, -1);
    for (size_t i = 0; i < former.entries.size(); ++i) {
        vn_PaletteEntry locked = former.entries[i];
        if (!locked.isLocked)
            continue;
        locked.isSelected = false; // the selection belongs to the former palette
        for (uint8_t &channel : locked.channels)
            channel = uint8_t(vn_rescaled(channel, former.bits, made->bits));
        others.erase(std::ranges::min_element(
            others, {}, [&](const vn_PaletteEntry &one) { return distance(one.channels, locked.channels); }));
        if (i < size) {
            lockedEntries[i] = int(i);
            made->entries[i] = locked;
        } else {
            displaced.push_back(locked);
        }
    }
    // The colours left always match the free places. With 4 entries and a former palette locked at
    // 1 and 5, two new colours remain, and former entry 5 joins them to fill places 0, 2 and 3.
    others.insert(others.end(), displaced.begin(), displaced.end());
    for (size_t i = 0, next = 0; i < size; ++i)
        if (lockedEntries[i] < 0)
            made->entries[i] = others[next++];
}

// ---- Pixels

namespace
{
class NearestColour
{
  public:
    NearestColour(const vn_Palette &palette, bool usesAlpha) : nbChannels(usesAlpha ? 4 : 3)
    {
        const bool hasSelection = palette.selectedCount() > 0;
        for (int i = 0; i < palette.size(); ++i) {
            colours.push_back(channelsOf(palette.shown(i)));
            // A selection restricts the mapping to the selected entries. The numbers still refer
            // to the whole palette.
            if (!hasSelection || palette.entries[size_t(i)].isSelected)
                allowed.push_back(uint16_t(i));
        }
    }

    uint16_t find(const vn_Channels &colour)
    {
        // The palette is searched once per distinct colour; repeated ones are looked up in
        // `known`. Of equally near entries the first wins.
        const auto [entry, isNew] = known.try_emplace(packed(colour), uint16_t(0));
        if (isNew)
            entry->second = *std::ranges::min_element(
                allowed, {}, [&](uint16_t i) { return distance(colours[i], colour, nbChannels); });
        return entry->second;
    }

    const vn_Channels &colour(uint16_t entry) const { return colours[entry]; }
    const size_t nbChannels;

  private:
    std::vector<vn_Channels> colours; // 8 bits per channel
    std::vector<uint16_t> allowed;
    std::unordered_map<uint32_t, uint16_t> known;
};

// Rounding errors in 1/1024 of a level. Rows alternate in direction
class Dithering
{
  public:
    explicit Dithering(int width) : now(size_t(width) + 2), next(size_t(width) + 2) {}

    // Must precede each row: the errors collected in `next` become those of the current row, and
    // the other buffer is cleared for the row after it.
    void beginRow()
    {
        std::swap(now, next);
        std::ranges::fill(next, Errors{});
    }

    vn_Channels adjusted(vn_Channels colour, int x) const
    {
        // Only whole levels are added: an error of 4480 raises the channel by 4.
        for (size_t c = 0; c < 4; ++c)
            colour[c] = uint8_t(std::clamp(colour[c] + now[size_t(x) + 1][c] / step, 0, 255));
        return colour;
    }

    void spread(const vn_Channels &wanted, const vn_Channels &shown, int x, int direction, size_t nbChannels)
    {
        // A direction of -1 wraps around as size_t, and the sum wraps back: here + size_t(-1) is
        // here - 1. The extra pixels keep both neighbours in range at the ends of a row.
        const auto here = size_t(x) + 1, ahead = here + size_t(direction), behind = here - size_t(direction);
        for (size_t c = 0; c < nbChannels; ++c) {
            // Multiples of 1024 can be divided by 16 exactly, so nothing is lost in sharing. An
            // error of 10 levels is 10240, split into 4480, 1920, 3200 and 640.
            const int error = (wanted[c] - shown[c]) * step;
            now[ahead][c] += error * 7 / 16;
            next[behind][c] += error * 3 / 16;
            next[here][c] += error * 5 / 16;
            next[ahead][c] += error / 16;
        }
    }

  private:
    static constexpr int step = 1024;
    using Errors = std::array<int, 4>;
    std::vector<Errors> now, next; // this row and the next one, with an extra pixel on each side
};
} // namespace

// `mapped` is assigned only after the last row, so it stays unchanged if `progress` cancels by
// returning false.
bool vn_mapToPalette(const VN_PictureRGBA &picture, const vn_Palette &palette, bool dithers, bool usesAlpha,
                     vn_IndexedPicture *mapped, const vn_Progress &progress)
{
    const int width = picture.width, height = picture.height;
    vn_IndexedPicture made = {width, height, std::vector<uint16_t>(size_t(width) * size_t(height))};
    NearestColour nearest(palette, usesAlpha);
    Dithering errors(width);
    for (int y = 0; y < height; ++y) {
        if (progress && !progress(100 * y / height))
            return false;
        errors.beginRow();
        // Odd rows run from right to left when dithering, so that errors aren't always pushed to
        // the same side.
        const int direction = dithers && y % 2 ? -1 : 1;
        for (int i = 0; i < width; ++i) {
            const int x = direction > 0 ? i : width - 1 - i;
            const size_t index = size_t(y) * size_t(width) + size_t(x);
            vn_Channels wanted = channelsOf(picture.pixels[index]);
            if (dithers)
                wanted = errors.adjusted(wanted, x);
            made.pixels[index] = nearest.find(wanted);
            if (dithers)
                errors.spread(wanted, nearest.colour(made.pixels[index]), x, direction, nearest.nbChannels);
        }
    }
    *mapped = std::move(made);
    return true;
}
