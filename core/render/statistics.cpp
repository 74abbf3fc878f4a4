/*
 * Writes a text report on a render: the time its phases take, the shape of the space tree and the
 * memory behind the counts in VN_stats. VN_ren.statfile is the state that the functions share:
 * opening sets it, closing clears it, and each writer does without output while it is null. The
 * writers don't look at the three switches themselves, so a caller that wants only one kind of
 * statistics has to test its switch. Each report is flushed at once, so that it can be read while
 * the render goes on.
 */
#include "core/render/statistics.h"

#include <inttypes.h>
#include <stdio.h>
#include <sys/times.h>
#include <time.h>
#include <unistd.h>

#include <map>
#include <string>
#include <vector>

#include "core/geometry/render_triangle.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/render/ray/scanlines.h"
#include "core/render/ray/space_tree.h"
#include "core/system/errors.h"
#include "core/system/plain_numbers.h"
#include "core/system/status.h"

void vn_openStatistics()
{
    if (!VN_ren.timestat && !VN_ren.treestat && !VN_ren.memstat)
        return;

    const std::string prefix = VN_ren.rleprefx ? VN_ren.rleprefx : "";
    // A prefix that starts with a slash is a full path; others are put below the picture path.
    // With the path "out" and the prefix "shot" the file is "out/shot.stats".
    const std::string folder =
        prefix.starts_with('/') || !VN_picturePath ? "" : std::string(VN_picturePath) + "/";
    VN_ren.statfile = fopen((folder + prefix + ".stats").c_str(), "w");
    if (VN_ren.statfile)
        return;
    vn_printMessage(VN_SEVERITY_WARNING, "can not open statistics file");
    VN_ren.timestat = VN_ren.treestat = VN_ren.memstat = 0;
}

void vn_closeStatistics()
{
    if (VN_ren.statfile)
        fclose(VN_ren.statfile);
    // Without this, later writers would use a closed file, and a second call would close it twice.
    VN_ren.statfile = nullptr;
}

// ---- Time

void VN_dtime(const char *label)
{
    // Both start at 0, so a call with null has to come before the first label; otherwise the real
    // time would count from the epoch.
    static time_t before;
    static clock_t usedBefore;

    tms usage;
    times(&usage);
    const time_t now = time(nullptr);
    if (label && VN_ren.statfile) {
        const PlainNumbers plain;
        // User time of the whole process, summed over its threads but without system time. Eight
        // threads that are busy for 2 seconds give about 16, so it can exceed the real time, which
        // has whole seconds only.
        const double seconds = double(usage.tms_utime - usedBefore) / double(sysconf(_SC_CLK_TCK));
        fprintf(VN_ren.statfile, "frame %d, %s: real %ld sec  CPU %1.2f sec\n", VN_ren.rcurfrm, label,
                long(now - before), seconds);
        fflush(VN_ren.statfile);
    }
    // The clock restarts even if nothing was written, so each label covers just the time since the
    // previous call.
    before = now;
    usedBefore = usage.tms_utime;
}

// ---- Cells

static double volume(const VN_Bound &box)
{
    return double(box.xMax - box.xMin) * double(box.yMax - box.yMin) * double(box.zMax - box.zMin);
}

// Both maps hold numbers of leaves, by triangles per leaf and by level. Being sorted, they give
// report lines in ascending order.
struct TreeCounts {
    std::map<int, int> leavesByTriangles, leavesByDepth;
    double emptyVolume = 0;
};

static void countLeaf(const tree &leaf, const VN_Bound &box, TreeCounts *counts)
{
    int triangles = 0;
    for (const struct link *link = leaf.links; link; link = link->next)
        ++triangles;
    ++counts->leavesByTriangles[triangles];
    ++counts->leavesByDepth[leaf.level];
    if (triangles == 0)
        counts->emptyVolume += volume(box);
}

// Walks the tree with its own stack instead of recursion. Nodes store only the split position, so
// each box is derived from its parent's, beginning with the scene's. A null node adds to no count.
static TreeCounts countTree(const tree *root, const VN_Bound &scene)
{
    struct Node {
        const tree *node;
        VN_Bound box;
    };
    TreeCounts counts;
    std::vector<Node> open = {{root, scene}};
    while (!open.empty()) {
        const auto [node, box] = open.back();
        open.pop_back();
        if (!node)
            continue;
        // Relies on the three split kinds being consecutive values; any kind outside that range is
        // taken for a leaf.
        if (node->kind < VN_TREE_SPLIT_X || node->kind > VN_TREE_SPLIT_Z) {
            countLeaf(*node, box, &counts);
            continue;
        }
        // Both halves start as the parent's box and differ on the split axis only: x from 0 to 10,
        // split at 4, gives 0 to 4 and 4 to 10.
        VN_Bound low = box, high = box;
        (node->kind == VN_TREE_SPLIT_X   ? low.xMax
         : node->kind == VN_TREE_SPLIT_Y ? low.yMax
                                         : low.zMax) = node->split;
        (node->kind == VN_TREE_SPLIT_X   ? high.xMin
         : node->kind == VN_TREE_SPLIT_Y ? high.yMin
                                         : high.zMin) = node->split;
        open.push_back({node->high, high});
        open.push_back({node->low, low});
    }
    return counts;
}

void vn_treestatus()
{
    FILE *file = VN_ren.statfile;
    if (!file || !VN_database.bspRoot)
        return;

    const VN_Bound &scene = VN_database.tracedBound;
    const TreeCounts counts = countTree(VN_database.bspRoot, scene);
    const double totalVolume = volume(scene);

    const PlainNumbers plain;
    fprintf(file, "\ntree statisics\n");
    for (auto [triangles, leaves] : counts.leavesByTriangles)
        fprintf(file, "%d triangles in %d leaves\n", triangles, leaves);
    // A flat scene has volume 0, which would make the division invalid; it is reported as 0.
    fprintf(file, "\nempty leaves %f of total volume\n\n",
            totalVolume > 0 ? counts.emptyVolume / totalVolume : 0);
    for (auto [depth, leaves] : counts.leavesByDepth)
        fprintf(file, "depth %d: %d leaves\n", depth, leaves);
    fprintf(file, "\n");
    fflush(file);
}

// ---- Memory

void vn_reportMemory()
{
    FILE *file = VN_ren.statfile;
    if (!file)
        return;

    // A row of the report. With size 0 it is a heading, which prints its text alone and adds
    // nothing to the total; isCounted also puts the count before the text.
    struct Entry {
        const char *text;
        int64_t count;
        size_t size;
        bool isCounted;
    };
    const VN_RenderStats &s = VN_stats;
    const Entry entries[] = {
        {"\nAllocated from system memory:\n", 0, 0, false},
        {" vertices:         ", s.vertices, sizeof(VN_RVertex), true},
        {" triangles:        ", s.triangles, sizeof(tn), true},
        {"               texture maps:     ", s.texels, 5, false},
        {"\nAllocated from program stack:\n    Buffers:\n", 0, 0, false},
        {"               scanline:           ", s.samples, sizeof(VN_RGBAZO), false},
        {"               output:             ", s.outputBytes, 1, false},
        {"               frame buffer null:  ", s.fbBytes, 1, false},
        {"               shadow depth buffer:", s.shadowWords, 4, false},
        {"               depth of field:     ", s.dofBytes, 1, false},
        {"    Scanline:\n", 0, 0, false},
        {"               bins:             ", s.bins, sizeof(vn_SpanRun), false},
        {" texture vertices: ", s.tcoords, sizeof(__VN_Tcoord), true},
        {" edgepairs:        ", s.slices, sizeof(vn_SampleSpan), true},
        {"    Tracing:\n", 0, 0, false},
        {" triangle links:   ", s.links, sizeof(struct link), true},
        {" bsp leaves:       ", s.leaves, sizeof(tree), true},
        {" internal nodes:   ", s.nodes, sizeof(tree), true},
    };

    int64_t total = 0;
    for (const Entry &entry : entries) {
        // Computed from counts rather than measured: 1000 texels of 5 bytes give 5000. The 64-bit
        // product keeps large counts from overflowing.
        const int64_t bytes = entry.count * int64_t(entry.size);
        total += bytes;
        if (entry.isCounted)
            fprintf(file, "    %10" PRId64, entry.count);
        fputs(entry.text, file);
        if (entry.size)
            fprintf(file, "%10" PRId64 " bytes\n", bytes);
    }
    fprintf(file, "\nTotal                            %10" PRId64 " bytes\n\n", total);
    fflush(file);
}
