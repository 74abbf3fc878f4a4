/*
 * Provides the box tree that rays search, and reuses the one of the former frame where it can. If
 * the runs of triangles have the same lengths as before, fit recomputes corners and boxes from the
 * blocks up to the root, with the subtrees in parallel. costOf then tells whether the changed
 * boxes are still good enough; otherwise vn_boxTreeBuild makes a new tree. Nodes and blocks share
 * one allocation, which is kept between frames.
 */
#include "core/render/ray/box_tree_kept.h"

#include <string.h>

#include "core/geometry/render_triangle.h"
#include "core/render/arena.h"
#include "core/render/kept_frame.h"
#include "core/render/ray/box_tree.h"
#include "core/render/ray/space_tree.h"
#include "core/render/ray/triangle_corners.h"
#include "core/render/render_flags.h"
#include "core/system/alloc.h"
#include "core/system/prefetch.h"
#include "core/system/parallel.h"

static constexpr int lanes = 8;

void vn_KeptBoxTree::makeRoom(int64_t size)
{
    // Frees the old memory first, so that both don't exist at once; what it held is lost.
    memory.reset();
    memory.reset(static_cast<char *>(VN_malloc(size_t(size))));
    room = memory ? size : 0;
    if (!memory)
        vn_fatal(" ", "SYSALLOC failed, not enough system memory", /*seconds=*/6);
}

void *vn_KeptBoxTree::allocateForBuild(int64_t size)
{
    if (size > room)
        makeRoom(size);
    return memory.get();
}

vn_BoxTree vn_KeptBoxTree::allocate(int32_t nbNodes, int32_t nbBlocks)
{
    // The blocks follow right after the nodes: a large allocation gets larger memory pages, which makes rays faster.
    constexpr int64_t alignment = alignof(vn_BoxNode);
    const int64_t size = nbNodes * int64_t(sizeof(vn_BoxNode)) + nbBlocks * int64_t(sizeof(vn_TriangleBlock));
    if (size + alignment > room) {
        makeRoom(size + alignment);
    } else if (void *shortened = realloc(memory.get(), size_t(size + alignment))) {
        (void)memory.release();
        // realloc has already taken over the old pointer: without the release above, reset would
        // free it again. If realloc fails, the old memory stays valid and is large enough.
        memory.reset(static_cast<char *>(shortened));
        room = size + alignment;
    }
    const auto start = reinterpret_cast<uintptr_t>(memory.get());
    // Rounds up: with an alignment of 64, address 1040 would become (1040 + 63) / 64 * 64 = 1088.
    // The pointer isn't null even if nbNodes is 0, and vn_boxTreeOf takes that as the sign of a
    // tree.
    auto *nodes = reinterpret_cast<vn_BoxNode *>((start + alignment - 1) / alignment * alignment);
    return {/*root=*/0, nodes, reinterpret_cast<vn_TriangleBlock *>(nodes + nbNodes), /*pages=*/nullptr};
}

// ---- Triangles and their boxes

vn_Box vn_boxOf(const tn &triangle)
{
    vn_Box box;
    for (const VN_RVertex *vertex : triangle.vertex) {
        const VN_Vector &p = vertex->camPosition;
        const vn_Quad quad = {p.x, p.y, p.z, 0};
        box.add(quad, quad);
    }
    return box;
}

VN_EIGHT_LANES void vn_fitBlock(const vn_BoxTree &boxes, vn_TriangleBlock &block, vn_Box &box)
{
    const tn *triangles[lanes];
    VN_Ints isShown;
    for (int lane = 0; lane < lanes; ++lane) {
        vn_BlockMember &member = block.members[lane];
        // An empty lane borrows the first triangle, so that it has corners to load and doesn't
        // enlarge the box. The first member must therefore be there.
        const tn &triangle = *boxes.triangle(block.members[member.isThere() ? lane : 0].number());
        triangles[lane] = &triangle;
        isShown[lane] = 0;
        if (!member.isThere())
            continue;
        if (!(triangle.renderFlags & VN_RENDER_DEGENERATE)) // rays can't hit a triangle without a normal
            isShown[lane] = -1;
        member = {member.number(), (triangle.renderFlags & VN_RENDER_HIDDEN_FROM_RAYS) != 0,
                  (triangle.renderFlags & VN_RENDER_SEE_THROUGH) != 0};
    }
    VN_Vectors p[3];
    vn_gatherCorners(triangles, p);
#pragma GCC unroll 3
    for (int k = 0; k < 3; ++k) {
        // Lanes that aren't shown get three equal corners, a triangle without area. The box is
        // computed from p, and still includes degenerate triangles.
        block.corners[0][k] = isShown ? p[k].x : 0.0f;
        block.corners[1][k] = isShown ? p[k].y : 0.0f;
        block.corners[2][k] = isShown ? p[k].z : 0.0f;
    }

    // A row for the box of each triangle: the minima, then the negated maxima, so that the same operation finds both
    const auto smallest = [](const VN_Floats &a, const VN_Floats &b, const VN_Floats &c) {
        return vn_smaller(vn_smaller(a, b), c);
    };
    VN_Floats rows[lanes] = {smallest(p[0].x, p[1].x, p[2].x),    smallest(p[0].y, p[1].y, p[2].y),
                             smallest(p[0].z, p[1].z, p[2].z),    {},
                             smallest(-p[0].x, -p[1].x, -p[2].x), smallest(-p[0].y, -p[1].y, -p[2].y),
                             smallest(-p[0].z, -p[1].z, -p[2].z)};
    // Before this, a row holds one bound of all eight triangles; afterwards, all bounds of one
    // triangle. If x ranges from 2 to 5 in the block, the minimum of the rows has 2 in lane 0 and
    // -5 in lane 4, which is negated below.
    vn_transposeLanes(rows);
    const VN_Floats all = smallest(smallest(rows[0], rows[1], rows[2]), smallest(rows[3], rows[4], rows[5]),
                                   vn_smaller(rows[6], rows[7]));
    box.low = __builtin_shufflevector(all, all, 0, 1, 2, 3);
    box.high = -__builtin_shufflevector(all, all, 4, 5, 6, 7);
}

static vn_Box boxOf(const vn_BoxNode &node, int child)
{
    vn_Box box;
    for (int direction = 0; direction < 3; ++direction) {
        box.low[direction] = node.bounds[2 * direction][child];
        box.high[direction] = node.bounds[2 * direction + 1][child];
    }
    return box;
}

static vn_Box boxOf(const vn_BoxNode &node)
{
    vn_Box box;
    // Unused children are skipped, since fitNodes doesn't write their bounds.
    for (int i = 0; i < lanes; ++i)
        if (node.child[i] != vn_noChild)
            box.add(boxOf(node, i));
    return box;
}

// ---- The tree

// Calls visit(triangle) for the triangles in the blocks of a node
template <class Visit>
static void forTriangles(const vn_BoxTree &boxes, const vn_BoxNode &node, const Visit &visit)
{
    // Blocks are stored as ~index: child -1 is block 0, child -3 is block 2.
    for (const int32_t child : node.child)
        if (child < 0)
            for (const vn_BlockMember member : boxes.blocks[~child].members)
                if (member.isThere())
                    visit(*boxes.triangle(member.number()));
}

// The data of a node are scattered in memory. They are loaded into the cache while earlier nodes are updated: in
// several steps, since each step finds the addresses for the next one.
static void fetchAhead(const vn_BoxTree &boxes, const vn_BoxNode *next, int32_t count)
{
    // While node 20 is updated, this loads node 15, the blocks of node 17, the triangles of node
    // 18 and the corners of node 19. `count` is the number of nodes before `next` in the range: it
    // keeps the later steps from reading beyond its start.
    vn_prefetchRecord(next - 5);
    if (count > 2)
        for (const int32_t child : next[-3].child)
            if (child < 0)
                vn_prefetchRecord(&boxes.blocks[~child]);
    if (count > 1)
        forTriangles(boxes, next[-2], [](const tn &triangle) { vn_prefetch(&triangle); });
    if (count > 0)
        forTriangles(boxes, next[-1], [](const tn &triangle) {
            for (const VN_RVertex *vertex : triangle.vertex)
                vn_prefetch(&vertex->camPosition);
        });
}

// Updates the boxes of the nodes from..to - 1, children first
static void fitNodes(const vn_KeptBoxTree &tree, int32_t from, int32_t to)
{
    const vn_BoxTree &boxes = tree.boxes;
    // Backwards, since boxOf reads the bounds of child nodes, which must be up to date. Children
    // have higher numbers than their parents, or lie in subtrees that are already done.
    for (int32_t number = to - 1; number >= from; --number) {
        vn_BoxNode &node = boxes.nodes[number];
        fetchAhead(boxes, &node, number - from);
        for (int i = 0; i < lanes; ++i) {
            const int32_t child = node.child[i];
            if (child == vn_noChild)
                continue;
            vn_Box box;
            if (child < 0)
                vn_fitBlock(boxes, boxes.blocks[~child], box);
            else
                box = boxOf(boxes.nodes[child]);
            for (int direction = 0; direction < 3; ++direction) {
                node.bounds[2 * direction][i] = box.low[direction];
                node.bounds[2 * direction + 1][i] = box.high[direction];
            }
        }
    }
}

static void fit(const vn_KeptBoxTree &tree)
{
    if (tree.boxes.root < 0) { // the tree is a single block
        vn_Box box;
        vn_fitBlock(tree.boxes, tree.boxes.blocks[~tree.boxes.root], box);
        return;
    }
    const std::vector<int32_t> &first = tree.firstNode;
    // With firstNode = {0, 40, 90, 95}, `above` is 2: nodes 0 to 39 and 40 to 89 are subtrees,
    // which share no nodes and can be updated at the same time. Nodes 90 to 94 lie above them.
    const size_t above = first.size() - 2;
    VN_parallelFor(int64_t(above), /*batchSize=*/1,
                   [&](int64_t i, int64_t) { fitNodes(tree, first[i], first[i + 1]); });
    // Must wait for all subtrees, since these nodes take their boxes from them.
    fitNodes(tree, first[above], first[above + 1]);
}

// The mean number of boxes that a ray through the whole scene hits: the sum of their surfaces, relative to the root's
static float costOf(const vn_KeptBoxTree &tree)
{
    if (tree.boxes.root < 0)
        return 1;

    const int32_t count = tree.firstNode.back();
    constexpr int64_t batchSize = 4096;
    // Each batch has its own sum, so that no locks are needed and the order of additions doesn't
    // depend on the threads. 10000 nodes give 9999 / 4096 + 1 = 3 sums.
    std::vector<double> sums(size_t((count - 1) / batchSize + 1));
    VN_parallelFor(count, batchSize, [&](int64_t from, int64_t to) {
        VN_Floats sum = {};
        for (int64_t number = from; number < to; ++number) {
            const vn_BoxNode &node = tree.boxes.nodes[number];
            VN_Ints child;
            memcpy(&child, node.child, sizeof child);
            const VN_Floats x = node.bounds[1] - node.bounds[0], y = node.bounds[3] - node.bounds[2],
                            z = node.bounds[5] - node.bounds[4];
            sum += child != vn_noChild ? x * y + y * z + z * x : 0.0f;
        }
        for (int i = 0; i < lanes; ++i)
            sums[size_t(from / batchSize)] += sum[i];
    });
    double sum = 0;
    for (const double partSum : sums)
        sum += partSum;
    return float(sum / boxOf(tree.boxes.nodes[tree.boxes.root]).surface());
}

static const vn_TrianglePage *makePages(const vn_TriangleRun *runs, int64_t *count)
{
    *count = 0;
    // Each run begins a new page. If a page had 100 triangles, a run of 250 would take (250 + 99)
    // / 100 = 3 pages, the last with 50.
    for (const vn_TriangleRun *run = runs; run; run = run->next)
        *count += (run->count + vn_pageSize - 1) / vn_pageSize;

    auto *pages = vn_fromArena<vn_TrianglePage>(*count), *page = pages;
    for (const vn_TriangleRun *run = runs; run; run = run->next)
        for (int64_t first = 0; first < run->count; first += vn_pageSize)
            *page++ = {run->triangles + first, int32_t(std::min<int64_t>(vn_pageSize, run->count - first))};
    return pages;
}

const vn_BoxTree *vn_boxTreeOf(const vn_TriangleRun *runs)
{
    if (!runs)
        return nullptr;

    std::vector<int64_t> counts;
    bool hasStrays = false;
    for (const vn_TriangleRun *run = runs; run; run = run->next) {
        counts.push_back(run->count);
        hasStrays |= run->hasStrays;
    }
    int64_t nbPages;
    const vn_TrianglePage *pages = makePages(runs, &nbPages);

    // If the cost has grown by this factor, building a new tree takes less time than using the old one.
    constexpr float loosest = 1.5f;
    vn_KeptBoxTree *const kept = &vn_keptFrame().boxes;
    // Equal counts in the same order give the same division into pages, so the numbers in the
    // blocks still refer to the same places in the runs. If other triangles are there now, the
    // boxes are fitted to them, and the cost shows whether the tree still suits them.
    if (kept->boxes.nodes && !hasStrays && counts == kept->counts) {
        kept->boxes.pages = pages;
        fit(*kept);
        // A tree built with cost 20 is kept up to 30. NaN fails the comparison and leads to a new
        // tree.
        if (costOf(*kept) <= loosest * kept->cost)
            return &kept->boxes;
    }

    kept->boxes = {};
    vn_boxTreeBuild(pages, nbPages, !hasStrays, *kept);
    if (!kept->boxes.nodes)
        return nullptr;
    // Later fits don't change this value, so slow movements add up until the limit is reached.
    kept->cost = costOf(*kept);
    // Empty counts never equal those of a later call, which has at least one run: a tree with
    // strays isn't reused.
    kept->counts = hasStrays ? std::vector<int64_t>() : std::move(counts);
    return &kept->boxes;
}
