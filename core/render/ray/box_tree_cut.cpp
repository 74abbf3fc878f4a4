/*
 * Divides a range of box items into two, either at the cheapest border between bins or in equal
 * halves by count. A cut is first scaled to the range, then each item is counted in the bins, and
 * two sweeps over these compare the costs of all borders. The items are rearranged in place, so
 * both results point into the caller's array, low part first. The caller passes in empty results,
 * since items are added to them one by one.
 */
#include "core/render/ray/box_tree_cut.h"

#include <utility>

// Scales the middles of the items to bins, by a little less than the number of bins, so that the largest falls into the
// last one
vn_BoxCut::vn_BoxCut(const vn_BoxItems &range)
    : nbBins(int(std::min<int64_t>(vn_mostBoxBins, 4 + range.count / 4))), origin(range.middles.low)
{
    // With 14 bins and middles that span 7, the scale is 1.9998, so the farthest middle lands at
    // 13.9986, in bin 13. An axis without extent gets 0, which makes choose() skip it.
    const vn_Quad size = range.middles.high - origin;
    for (int i = 0; i < 4; ++i)
        scale[i] = i < 3 && size[i] > 0 ? std::min(0.9999f * float(nbBins) / size[i], 1e30f) : 0;
}

// Both sets must have been filled with the same cut, or equal indexes would mean different places.
void vn_BoxBins::add(const vn_BoxBins &other)
{
    for (int direction = 0; direction < 3; ++direction)
        for (int i = 0; i < vn_mostBoxBins; ++i) {
            box[direction][i].add(other.box[direction][i]);
            items[direction][i] += other.items[direction][i];
            triangles[direction][i] += other.triangles[direction][i];
        }
}

// Triangles are tested in blocks of eight, so a ray pays for full blocks.
static float costOf(const vn_Box &part, int64_t triangles)
{
    // Nine triangles cost as much as sixteen: two blocks.
    return part.surface() * float((triangles + 7) / 8);
}

void vn_BoxBins::choose(vn_BoxCut &cut) const
{
    float best = std::numeric_limits<float>::infinity();
    for (int direction = 0; direction < 3; ++direction) {
        if (cut.scale[direction] == 0)
            continue;

        float above[vn_mostBoxBins]; // cost of all bins from this one on
        vn_Box part;
        int64_t count = 0;
        for (int i = cut.nbBins - 1; i > 0; --i) {
            part.add(box[direction][i]);
            count += triangles[direction][i];
            // The mark -1 means that no triangles lie above, so the second sweep rejects this
            // border.
            above[i] = count ? costOf(part, count) : -1;
        }

        part = {};
        count = 0;
        for (int i = 1; i < cut.nbBins; ++i) {
            part.add(box[direction][i - 1]);
            count += triangles[direction][i - 1];
            if (count == 0 || above[i] < 0)
                continue;
            if (const float cost = costOf(part, count) + above[i]; cost < best) {
                best = cost;
                cut.direction = direction;
                cut.bin = i;
            }
        }
    }
}

int64_t vn_BoxBins::nbLow(const vn_BoxCut &cut) const
{
    // The cut must have a direction by now, as it serves as an index.
    int64_t sum = 0;
    for (int i = 0; i < cut.bin; ++i)
        sum += items[cut.direction][i];
    return sum;
}

static int longest(const vn_Box &box)
{
    const vn_Quad size = box.high - box.low;
    return size[0] >= size[1] && size[0] >= size[2] ? 0 : size[1] >= size[2] ? 1 : 2;
}

// Splits by the number of items. Also used if all middles coincide, and if cuts would make the tree too deep
static void halve(const vn_BoxItems &range, vn_BoxItems &low, vn_BoxItems &high)
{
    const int direction = longest(range.middles);
    low.items = range.items;
    low.count = range.count / 2;
    high.items = range.items + low.count;
    high.count = range.count - low.count;
    // Equal middles are ordered by triangle number, so the halves don't depend on the order of the
    // input.
    std::nth_element(range.items, high.items, range.items + range.count,
                     [direction](const vn_BoxItem &a, const vn_BoxItem &b) {
                         const float x = a.middle()[direction], y = b.middle()[direction];
                         return x < y || (x == y && a.firstTriangle() < b.firstTriangle());
                     });
    for (int64_t i = 0; i < range.count; ++i)
        (i < low.count ? low : high).place(range.items[i]);
}

void vn_divideBoxItems(const vn_BoxItems &range, bool byCount, vn_BoxItems &low, vn_BoxItems &high)
{
    vn_BoxCut cut(range);
    if (!byCount) {
        vn_BoxBins bins;
        for (int64_t i = 0; i < range.count; ++i)
            bins.add(range.items[i], cut);
        bins.choose(cut);
    }
    // Still negative if the search was skipped or no border had triangles on both sides.
    if (cut.direction < 0)
        return halve(range, low, high);

    vn_BoxItem *first = range.items, *last = range.items + range.count;
    for (;;) {
        for (; first < last && cut.isLow(*first); ++first)
            low.place(*first);
        for (; first < last && !cut.isLow(last[-1]); --last)
            high.place(last[-1]);
        if (first >= last)
            break;
        // Both items are on the wrong side here. After the swap, the next round places them, so
        // each is added once.
        std::swap(*first, last[-1]);
    }
    low.items = range.items;
    low.count = first - range.items;
    high.items = first;
    high.count = range.count - low.count;
}
