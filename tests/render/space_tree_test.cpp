/*
 * Checks how triangles are sorted into the cells of a binary space tree. One test samples points
 * on random triangles and looks up the cell of each point, which must list the triangle. Another
 * builds trees from prepared links and compares the first cut, and the last one measures how deep
 * a tree gets. Frame supplies the scene, which has to be prepared before it is binned.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/ray/space_tree.h"
#include "core/system/vector_operators.h"
#include "tests/render/frame.h"

// Walks the list of the cell and compares addresses, so an equal triangle elsewhere doesn't count.
// An empty cell holds nothing.
static bool holds(const tree *cell, const tn *triangle)
{
    for (const struct link *link = cell->links; link; link = link->next)
        if (link->triangle == triangle)
            return true;
    return false;
}

// In each cell, a ray tests only the triangles of that cell. So each cell must contain all triangles that cross it.
TEST(Cells, HoldEveryTriangleThatCrossesThem)
{
    Frame frame;
    __VN_Material &material = frame.material(VN_SHADING_CONSTANT);
    std::mt19937 random(3);
    std::uniform_real_distribution<float> uniform(0, 1);
    const auto inside = [&] {
        return VN_Vector{uniform(random) * 40, uniform(random) * 30, uniform(random) * 20};
    };
    for (int i = 0; i < 400; ++i) {
        const VN_Vector corner = inside();
        frame.triangle(corner, corner + inside() * 0.3f, corner + inside() * 0.3f, material);
    }
    frame.prepare();
    vn_binInCells();

    int cells = 0;
    const tree *last = nullptr;
    for (tn &triangle : frame.triangles)
        for (int i = 0; i < 50; ++i) {
            // Scaling v by 1 - u keeps u + v at 1 or less, so that the point lies on the triangle.
            // With u = 0.6 a random 0.5 becomes 0.2.
            const float u = uniform(random), v = uniform(random) * (1 - u);
            const VN_Vector &p = triangle.vertex[0]->camPosition;
            const VN_Vector point =
                p + u * (triangle.vertex[1]->camPosition - p) + v * (triangle.vertex[2]->camPosition - p);
            const tree *cell = vn_search(point, VN_database.bspRoot);
            ASSERT_TRUE(holds(cell, &triangle));
            // Counts changes from one sample to the next, not different cells. There are 400 * 50
            // = 20000 samples.
            cells += cell != last;
            last = cell;
        }
    EXPECT_GT(cells, 1000); // the space was really divided
}

struct Cut {
    const char *what;
    VN_Bound box;
    VN_Bound content;
    // 0 is a cell without a cut; 1, 2 and 3 cut across x, y and z.
    int kind;
    float split;
};

// A large empty side is cut off 0.0001 away from the content, so that the content stays whole on
// the other side. An empty tenth isn't worth it, and the box is halved at 5. In these cases the
// lower side and the earlier axis win a tie.
TEST(Cells, CutAwayTheLargestEmptySideElseTheMiddle)
{
    const Cut cuts[] = {
        {"empty on the left", {0, 10, 0, 10, 0, 10}, {5, 10, 0, 10, 0, 10}, 1, 5 - 0.0001f},
        {"empty above", {0, 10, 0, 10, 0, 10}, {0, 10, 0, 7, 0, 10}, 2, 7 + 0.0001f},
        {"equally empty on two sides", {0, 10, 0, 10, 0, 10}, {0, 10, 3, 7, 0, 10}, 2, 3 - 0.0001f},
        {"hardly empty, all sides equal", {0, 10, 0, 10, 0, 10}, {1, 10, 0, 10, 0, 10}, 1, 5},
        {"deep", {0, 10, 0, 10, 0, 30}, {0, 10, 0, 10, 0, 30}, 3, 15},
        {"as high as deep", {0, 10, 0, 30, 0, 30}, {0, 10, 0, 30, 0, 30}, 2, 15},
        {"too small to cut", {0, 0.2f, 0, 0.2f, 0, 0.2f}, {0, 0.2f, 0, 0.2f, 0, 0.2f}, 0, 0},
    };
    for (const Cut &cut : cuts) {
        Frame frame;
        const VN_Bound &b = cut.content;
        __VN_Material &material = frame.material(VN_SHADING_CONSTANT);
        for (int i = 0; i < 10; ++i)
            frame.triangle({b.xMin, b.yMin, b.zMin}, {b.xMax, b.yMax, b.zMin}, {b.xMin, b.yMax, b.zMax},
                           material);
        frame.prepare();
        vn_binInCells();
        struct link links[10];
        // The links are chained by hand, each with the bounds of the whole content; the last one
        // ends the list.
        for (int i = 0; i < 10; ++i)
            links[i] = {cut.content, &frame.triangles[i], i < 9 ? &links[i + 1] : nullptr};
        const tree &root = *vn_bsptree(links, 10, &cut.box, vn_initAncestry(), 2);
        EXPECT_EQ(cut.kind, root.kind) << cut.what;
        EXPECT_FLOAT_EQ(cut.split, root.split) << cut.what;
        EXPECT_EQ(3, root.level) << cut.what;
    }
}

// Levels are compared only at the leaves. A node with a cut must have both children.
static int deepest(const tree *node)
{
    return node->kind == 0 ? node->level : std::max(deepest(node->low), deepest(node->high));
}

TEST(Cells, EndAtTheGivenDepth)
{
    Frame frame;
    __VN_Material &material = frame.material(VN_SHADING_CONSTANT);
    for (int i = 0; i < 20; ++i) // all on the diagonal: no cut can separate them
        frame.triangle({0, 0, 0}, {100, 100, 100}, {0, 100, 0}, material);
    VN_ren.maxtd = 8;
    frame.prepare();
    vn_binInCells();
    // The level isn't counted like maxtd: a limit of 8 ends at level 10.
    EXPECT_EQ(10, deepest(VN_database.bspRoot));
}
