/*
 * Builds a binary tree over the boxes by halving the list until six or fewer remain in a node. The
 * boxes stay where they are and only the numbers in `order` move, so a leaf is a range of `order`
 * and callers get their own numbering back.
 */
#include "core/geometry/boolean/boxes.h"

#include <numeric>

#include "core/system/vector_operators.h"

static constexpr int FEWEST = 6; // nodes with so few boxes are not split

vn_BoolBoxes::vn_BoolBoxes(std::vector<vn_BoolBox> boxes) : items(std::move(boxes)), order(items.size())
{
    if (items.empty())
        return;
    std::iota(order.begin(), order.end(), 0);
    nodes.reserve(items.size());
    nodes.resize(1);
    fill(/*node=*/0, /*first=*/0, int32_t(items.size()));
}

// Splits the node in two along the longest side of its box.
void vn_BoolBoxes::fill(int32_t node, int32_t first, int32_t count)
{
    vn_BoolBox box = items[size_t(order[size_t(first)])];
    for (int32_t i = first + 1; i < first + count; ++i)
        box.add(items[size_t(order[size_t(i)])]);
    nodes[size_t(node)] = {box, first, count};
    if (count <= FEWEST)
        return;

    const VN_Dvector size = box.high - box.low;
    double VN_Dvector::*const axis = size.x > size.y ? (size.x > size.z ? &VN_Dvector::x : &VN_Dvector::z)
                                                     : (size.y > size.z ? &VN_Dvector::y : &VN_Dvector::z);
    // Halving by count, such as 7 boxes into 3 and 4, keeps the tree shallow even where centres
    // coincide. The fixed stack in eachMeeting depends on that.
    const int32_t half = count / 2;
    const auto from = order.begin() + first;
    std::nth_element(from, from + half, from + count, [&](int32_t a, int32_t b) {
        const vn_BoolBox &one = items[size_t(a)], &other = items[size_t(b)];
        // The sums are twice the centres, which sort the same.
        return one.low.*axis + one.high.*axis < other.low.*axis + other.high.*axis;
    });

    const auto firstChild = int32_t(nodes.size());
    nodes.resize(nodes.size() + 2);
    nodes[size_t(node)].first = firstChild;
    nodes[size_t(node)].count = 0;
    fill(firstChild, first, half);
    fill(firstChild + 1, first + half, count - half);
}
