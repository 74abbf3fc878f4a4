// The order in which a person reads a dialog, from where its items stand: their numbers don't tell it

#include <algorithm>

#include "core/dialog/dialog.h"
#include "editor/ui/dialog/event.h"

struct Placed {
    int item, left, right, top, bottom; // top and bottom grow downwards
};

using Items = std::vector<Placed>;

// Where a straight gap runs through all of them, from above or from the left
static std::vector<Items> cut(Items items, int Placed::*begin, int Placed::*end)
{
    std::stable_sort(items.begin(), items.end(),
                     [begin](const Placed &a, const Placed &b) { return a.*begin < b.*begin; });
    std::vector<Items> parts;
    int reached = 0;
    for (const Placed &item : items) {
        if (parts.empty() || item.*begin > reached) {
            parts.emplace_back();
            reached = item.*end;
        }
        parts.back().push_back(item);
        reached = std::max(reached, item.*end);
    }
    return parts;
}

// Recursive X-Y cut: a block is read to its end before the one beside it, though their rows don't meet.
static void read(const Items &items, std::vector<int> *order)
{
    std::vector<Items> parts = cut(items, &Placed::top, &Placed::bottom);
    if (parts.size() == 1)
        parts = cut(items, &Placed::left, &Placed::right);
    if (parts.size() > 1) {
        for (const Items &part : parts)
            read(part, order);
        return;
    }
    for (const Items &part : parts) // they overlap
        for (const Placed &item : part)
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
            items.push_back({i + 1, left, right, -top, -bottom});
    }
    std::vector<int> order;
    read(items, &order);
    return order;
}
