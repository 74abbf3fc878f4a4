/*
 * Builds a tree of bounding boxes over a mesh's polygons, so that searches can skip distant ones.
 * The constructor gives every polygon its own box, and fill() divides them recursively, reordering
 * the items in place. The polygon numbers are copied out only afterwards, because the undivided
 * boxes refer to ranges of that final order.
 */
#include "core/kinematics/constraint/polygon_boxes.h"

#include <algorithm>
#include <cmath>

#include "core/geometry/mesh.h"
#include "core/kinematics/constraint/surroundings.h"
#include "core/system/vector_operators.h"

static constexpr int FEWEST = 8; // boxes with this many polygons or fewer aren't divided

struct vn_PolygonBoxes::Item {
    VN_Vector low, high;
    int32_t polygon;
};

static void widen(VN_Vector &low, VN_Vector &high, VN_Vector from, VN_Vector to)
{
    low = {std::min(low.x, from.x), std::min(low.y, from.y), std::min(low.z, from.z)};
    high = {std::max(high.x, to.x), std::max(high.y, to.y), std::max(high.z, to.z)};
}

// Together with its negative it forms an inverted box, which takes on the bounds of the first
// thing it is widened by.
static constexpr VN_Vector MOST = {INFINITY, INFINITY, INFINITY};

vn_PolygonBoxes::vn_PolygonBoxes(const VN_Mesh *mesh) : boxes(1)
{
    std::vector<Item> items(size_t(mesh->nbPolygons));
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        items[size_t(i)] = {MOST, -MOST, i};
        const VN_Polygon &polygon = mesh->polygons[i];
        for (int k = 0; k < polygon.nbNodes; ++k)
            if (const int vertex = polygon.nodes[k].vertex; vertex >= 0) {
                const VN_Vector corner = mesh->vertices[vertex].position;
                widen(items[size_t(i)].low, items[size_t(i)].high, corner, corner);
            }
    }
    fill(/*box=*/0, items.data(), /*first=*/0, mesh->nbPolygons);
    for (const Item &item : items)
        polygons.push_back(item.polygon);
}

// Divides the polygons into halves along the longest side of their box.
void vn_PolygonBoxes::fill(int32_t box, Item *items, int32_t first, int32_t count)
{
    VN_Vector low = MOST, high = -MOST;
    for (int32_t i = first; i < first + count; ++i)
        widen(low, high, items[i].low, items[i].high);
    boxes[size_t(box)] = {low, high, first, count};
    if (count <= FEWEST)
        return;

    const VN_Vector size = high - low;
    const int axis = size.x > size.y ? (size.x > size.z ? 0 : 2) : (size.y > size.z ? 1 : 2);
    // Halving by number and not by position ends the recursion even if all polygons coincide, and
    // keeps the tree shallow enough for the fixed stacks of eachNear and eachIn. Nine polygons
    // become 4 and 5.
    const int32_t half = count / 2;
    // Only the split matters, not the order within the halves, so a full sort isn't needed.
    std::nth_element(items + first, items + first + half, items + first + count,
                     [=](const Item &a, const Item &b) {
                         return vn_componentOf(a.low, axis) < vn_componentOf(b.low, axis);
                     });

    // The two inner boxes lie side by side, as the searches expect. Boxes are addressed by number
    // because resizing may move them.
    const auto inside = int32_t(boxes.size());
    boxes.resize(boxes.size() + 2);
    boxes[size_t(box)].first = inside;
    boxes[size_t(box)].count = DIVIDED;
    fill(inside, items, first, half);
    fill(inside + 1, items, first + half, count - half);
}
