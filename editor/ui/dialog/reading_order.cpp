// Finds the order in which the user reads the items of a dialog. Positions decide, since item numbers aren't in this
// order

#include <algorithm>
#include <unordered_map>
#include <utility>

#include "core/dialog/dialog.h"
#include "core/system/hardware.h"
#include "editor/ui/dialog/event.h"

struct PlacedItem {
    int item, left, right, top, bottom; // top and bottom increase downwards
    bool isLabel;

    bool operator==(const PlacedItem &) const = default;
};

using Items = std::vector<PlacedItem>;

// Splits items at gaps that run straight through all of them, across or down, and are wider than `gap` pixels
static std::vector<Items> cut(Items items, int PlacedItem::*begin, int PlacedItem::*end, int gap = 0)
{
    std::stable_sort(items.begin(), items.end(),
                     [begin](const PlacedItem &a, const PlacedItem &b) { return a.*begin < b.*begin; });
    std::vector<Items> parts;
    int reached = 0;
    for (const PlacedItem &item : items) {
        if (parts.empty() || item.*begin > reached + gap) {
            parts.emplace_back();
            reached = item.*end;
        }
        parts.back().push_back(item);
        reached = std::max(reached, item.*end);
    }
    return parts;
}

// Splits items into blocks that stand side by side. The gaps between blocks are wider than those inside a row. Labels
// stay with the items that follow them.
static std::vector<Items> cutIntoBlocks(const Items &items)
{
    constexpr int BETWEEN_BLOCKS = 22;
    std::vector<Items> blocks;
    for (const Items &part : cut(items, &PlacedItem::left, &PlacedItem::right, BETWEEN_BLOCKS))
        if (!blocks.empty() && std::ranges::all_of(blocks.back(), &PlacedItem::isLabel))
            blocks.back().insert(blocks.back().end(), part.begin(), part.end());
        else
            blocks.push_back(part);
    return blocks;
}

// Recursive X-Y cut: each block is read completely before the next one, even if their rows are at the same height.
static void appendInOrder(const Items &items, std::vector<int> *order)
{
    const int betweenGroups = VN_screenRes == VN_SCREEN_SMALL ? 10 : 13;
    std::vector<Items> parts = cutIntoBlocks(items);
    for (const int gap : {betweenGroups, 0})
        if (parts.size() == 1)
            parts = cut(items, &PlacedItem::top, &PlacedItem::bottom, gap);
    if (parts.size() == 1)
        parts = cut(items, &PlacedItem::left, &PlacedItem::right);
    if (parts.size() > 1) {
        for (const Items &part : parts)
            appendInOrder(part, order);
        return;
    }
    for (const Items &part : parts) // the items overlap, so they can't be split further
        for (const PlacedItem &item : part)
            order->push_back(item.item);
}

std::vector<int> vn_dialogReadingOrder(const __VN_Dialog *dialog)
{
    Items items;
    for (int i = 0; i < dialog->nitems; ++i) {
        const VN_Scroll &item = dialog->items[i];
        const auto [left, right] = std::minmax(item.x1, item.x2);
        const auto [bottom, top] = std::minmax(item.y1, item.y2);
        if (item.visible && item.type != VN_ITEM_PLACEHOLDER)
            items.push_back({i + 1, left, right, -top, -bottom, item.type == VN_ITEM_LABEL});
    }

    // The order is needed whenever the program looks for items that have changed, even at each step of a slider, so
    // it is kept until an item moves.
    struct CachedOrder {
        Items items;
        std::vector<int> order;
    };
    static std::unordered_map<const __VN_Dialog *, CachedOrder> cache;
    CachedOrder &cached = cache[dialog];
    if (items != cached.items) {
        cached = {std::move(items), {}};
        appendInOrder(cached.items, &cached.order);
    }
    return cached.order;
}
