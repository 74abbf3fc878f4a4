#include "core/render/ray/box_tree_kept.h"

#include "core/matter/render/rendertri.h"
#include "core/render/arena.h"
#include "core/render/kept_frame.h"
#include "core/render/ray/box_tree.h"
#include "core/render/ray/space_tree.h"
#include "core/render/render_flags.h"
#include "core/system/alloc.h"
#include "core/system/parallel.h"

static constexpr int lanes = 8;

vn_BoxTree vn_KeptBoxTree::allocate(int32_t nbNodes, int32_t nbBlocks)
{
    // Blocks right behind the nodes: memory comes in larger pages when there is much of it, which rays feel.
    constexpr int64_t alignment = alignof(vn_BoxNode);
    const int64_t size = nbNodes * int64_t(sizeof(vn_BoxNode)) + nbBlocks * int64_t(sizeof(vn_TriangleBlock));
    if (size + alignment > room || size < room / 2) {
        memory.reset();
        memory.reset(static_cast<char *>(VN_malloc(size_t(size + alignment))));
        room = memory ? size + alignment : 0;
        if (!memory)
            vn_fatal(" ", "SYSALLOC failed, not enough system memory", 6);
    }
    const auto start = reinterpret_cast<uintptr_t>(memory.get());
    auto *nodes = reinterpret_cast<vn_BoxNode *>((start + alignment - 1) / alignment * alignment);
    return {0, nodes, reinterpret_cast<vn_TriangleBlock *>(nodes + nbNodes), nullptr};
}

// ---- Triangles in their boxes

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

void vn_fitLane(const vn_BoxTree &boxes, vn_TriangleBlock &block, int lane, int32_t number)
{
    const tn &triangle = *boxes.triangle(number);
    const bool isLine = triangle.renderFlags & VN_RENDER_DEGENERATE; // no ray hits what has no normal
    for (int k = 0; k < 3; ++k) {
        const VN_Vector p = isLine ? VN_Vector{} : triangle.vertex[k]->camPosition;
        block.corners[0][k][lane] = p.x;
        block.corners[1][k][lane] = p.y;
        block.corners[2][k][lane] = p.z;
    }
    block.members[lane] = {number, (triangle.renderFlags & VN_RENDER_HIDDEN_FROM_RAYS) != 0,
                           (triangle.renderFlags & VN_RENDER_SEE_THROUGH) != 0};
}

static vn_Box fitBlock(const vn_BoxTree &boxes, vn_TriangleBlock &block)
{
    vn_Box box;
    for (const vn_BlockMember member : block.members)
        if (member.isThere())
            for (const VN_RVertex *vertex : boxes.triangle(member.number())->vertex)
                __builtin_prefetch(&vertex->camPosition);
    for (int lane = 0; lane < lanes; ++lane)
        if (const vn_BlockMember member = block.members[lane]; member.isThere()) {
            vn_fitLane(boxes, block, lane, member.number());
            box.add(vn_boxOf(*boxes.triangle(member.number())));
        }
    return box;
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
    for (int i = 0; i < lanes; ++i)
        if (node.child[i] != vn_noChild)
            box.add(boxOf(node, i));
    return box;
}

// ---- The tree

// The nodes from..to - 1, from below
static void fitNodes(const vn_KeptBoxTree &tree, int32_t from, int32_t to)
{
    const vn_BoxTree &boxes = tree.boxes;
    for (int32_t number = to - 1; number >= from; --number) {
        vn_BoxNode &node = boxes.nodes[number];
        for (int i = 0; i < lanes; ++i) {
            const int32_t child = node.child[i];
            if (child == vn_noChild)
                continue;
            const vn_Box box = child < 0 ? fitBlock(boxes, boxes.blocks[~child]) : boxOf(boxes.nodes[child]);
            for (int direction = 0; direction < 3; ++direction) {
                node.bounds[2 * direction][i] = box.low[direction];
                node.bounds[2 * direction + 1][i] = box.high[direction];
            }
        }
    }
}

static void fit(const vn_KeptBoxTree &tree)
{
    if (tree.boxes.root < 0) { // a single block
        fitBlock(tree.boxes, tree.boxes.blocks[~tree.boxes.root]);
        return;
    }
    const std::vector<int32_t> &first = tree.firstNode;
    const size_t above = first.size() - 2;
    VN_parallelFor(int64_t(above), 1, [&](int64_t i, int64_t) { fitNodes(tree, first[i], first[i + 1]); });
    fitNodes(tree, first[above], first[above + 1]);
}

// How many boxes a ray meets that meets the whole: the sum of their surfaces
static float costOf(const vn_KeptBoxTree &tree)
{
    if (tree.boxes.root < 0)
        return 1;

    const int32_t count = tree.firstNode.back();
    constexpr int64_t piece = 4096;
    std::vector<double> sums(size_t((count - 1) / piece + 1));
    VN_parallelFor(count, piece, [&](int64_t from, int64_t to) {
        for (int64_t number = from; number < to; ++number)
            for (int i = 0; i < lanes; ++i)
                if (tree.boxes.nodes[number].child[i] != vn_noChild)
                    sums[size_t(from / piece)] += boxOf(tree.boxes.nodes[number], i).surface();
    });
    double sum = 0;
    for (const double part : sums)
        sum += part;
    return float(sum / boxOf(tree.boxes.nodes[tree.boxes.root]).surface());
}

static const vn_TrianglePage *makePages(const vn_TriangleRun *runs, int64_t *count)
{
    *count = 0;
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

    // Beyond this it takes less time to build a tree than to go on with one that has become loose.
    constexpr float loosest = 1.5f;
    vn_KeptBoxTree *const kept = &vn_keptFrame().boxes;
    if (kept->boxes.nodes && !hasStrays && counts == kept->counts) {
        kept->boxes.pages = pages;
        fit(*kept);
        if (costOf(*kept) <= loosest * kept->cost)
            return &kept->boxes;
    }

    kept->boxes = {};
    vn_boxTreeBuild(pages, nbPages, !hasStrays, *kept);
    if (!kept->boxes.nodes)
        return nullptr;
    kept->cost = costOf(*kept);
    kept->counts = hasStrays ? std::vector<int64_t>() : std::move(counts);
    return &kept->boxes;
}
