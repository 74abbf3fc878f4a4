/*
 * Lays out the trees of the schematic, either in full or just for the selected elements. A walk
 * over the scene yields the trees, each a list of nodes with the root first; every tree is laid
 * out on its own and gets its bounding box. A full sort then orders the trees by these boxes or by
 * their old positions and places them in rows or columns within the view, while a partial one
 * leaves them where they are. The box of the whole scene comes last, as it depends on the final
 * positions. Settings and results are shared through VN_glbSchem and the elements.
 */
#include <algorithm>
#include <math.h>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/matter/camera.h"
#include "core/model/schematic.h"
#include "core/model/schematic/tree.h"
#include "core/model/view.h"
#include "editor/schematic.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// ---- Sorting and placing trees

enum SortType { KEEP_ORDER, HIGHEST_FIRST, WIDEST_FIRST };

static void sortTrees(std::vector<vn_SchematicTree> &trees)
{
    // Needs the boxes from vn_schematicBoxTree, in the order left, bottom, right, top. The second
    // value decides between equal first ones.
    const auto size = [](const vn_SchematicTree &tree) {
        const float *box = tree[0].elem->schemBox;
        const float width = box[2] - box[0], height = box[3] - box[1];
        return VN_glbSchem.sortType == HIGHEST_FIRST ? std::pair(height, width) : std::pair(width, height);
    };
    const auto positionOf = [](const vn_SchematicTree &tree) {
        // Columns are filled downwards, so y is negated to put the highest tree first. Positions
        // that aren't finite count as 0, because a NaN would break the ordering that the sort
        // requires.
        const float position = VN_glbSchem.growsRight ? -tree[0].elem->schemY : tree[0].elem->schemX;
        return isfinite(position) ? position : 0;
    };
    const auto isModel = [](const vn_SchematicTree &tree) { return tree[0].chapter == chapters::models; };

    // Sorts each run of trees with the same chapter by itself, so the order of the chapters is
    // kept.
    for (auto first = trees.begin(); first != trees.end();) {
        const auto last = std::find_if(
            first, trees.end(), [&](const auto &tree) { return tree[0].chapter != (*first)[0].chapter; });
        // With wrapped rows, x alone doesn't tell the order of trees from different rows, so the
        // order of the walk is kept.
        if (VN_glbSchem.sortType == KEEP_ORDER && !VN_glbSchem.wrapsRows)
            std::stable_sort(first, last,
                             [&](const auto &a, const auto &b) { return positionOf(a) < positionOf(b); });
        else if (VN_glbSchem.sortType != KEEP_ORDER && isModel(*first))
            std::stable_sort(first, last, [&](const auto &a, const auto &b) { return size(a) > size(b); });
        first = last;
    }
}

// Places the trees from the upper left corner of the visible area, with room for the signs above the first row.
static void arrange(const std::vector<vn_SchematicTree> &trees, __VN_Grafport *view)
{
    VN_Vector across = {}, up = {};
    VN_windowLimitsHoriz(view, &across);
    VN_windowLimitsVert(view, &up);
    const bool inColumns = VN_glbSchem.growsRight != 0, wraps = VN_glbSchem.wrapsRows != 0;
    // Rounded towards zero to tenths, then moved inwards: a left limit of -12.34 gives -12.3 + 0.5
    // = -11.8.
    const float left = truncf(across.x * 10) / 10 + 0.5f, top = truncf(up.y * 10) / 10 - 1;
    float x = left, y = top, rowBottom = top, columnRight = left;

    for (const vn_SchematicTree &tree : trees) {
        const __VN_Elem *root = tree[0].elem;
        const float *box = root->schemBox, width = box[2] - box[0], height = box[3] - box[1];
        if (inColumns) {
            // Starts a new column if the tree would go below the visible area, beside the widest
            // tree so far.
            if (wraps && y - height < up.x) {
                x = columnRight + 0.5f;
                y = top;
            }
            vn_schematicMoveTree(tree, x - box[0], y - box[3]);
            columnRight = std::max(columnRight, box[2]);
            y -= height + 1.5f;
        } else {
            if (wraps && x + width > across.y) {
                x = left;
                y = rowBottom - 1.5f;
            }
            const float lower = tree[0].chapter == chapters::selections ? 0.5f : 0;
            // Rows are aligned by their roots, not by the tops of the boxes as in columns.
            vn_schematicMoveTree(tree, x - box[0], y - lower - root->schemY);
            rowBottom = std::min(rowBottom, box[1]);
            x += width + 0.5f;
        }
    }
}

void VN_schematicSort(__VN_Grafport *view, VN_ElemDict *dict, int selectedOnly)
{
    if (!view || !view->camera || !dict)
        return;

    vn_schematicUpdate();
    VN_glbSchem.fullLayout = !selectedOnly;
    VN_glbSchem.dispFlags = view->camera->schematicFlags;
    const bool forgetsUserPlaces = gl::getbutton(gl::RIGHTSHIFTKEY) != 0;
    if (selectedOnly)
        VN_edGetSelectedElements(dict);

    std::vector<vn_SchematicTree> trees = vn_SchematicWalk(dict).allTrees();
    for (const vn_SchematicTree &tree : trees) {
        if (forgetsUserPlaces)
            for (const vn_SchematicNode &node : tree)
                node.elem->schemFlags &= ~VN_SCHEM_USER_PLACED;
        // In a full sort arrange moves the roots anyway, so their mark is dropped. Nodes below
        // keep theirs.
        if (!selectedOnly)
            tree[0].elem->schemFlags &= ~VN_SCHEM_USER_PLACED;
        // The box depends on the layout, and sorting and arranging depend on the box, so this
        // order is fixed.
        vn_schematicLayTree(tree, selectedOnly != 0);
        vn_schematicBoxTree(tree);
    }
    if (!selectedOnly) {
        sortTrees(trees);
        arrange(trees, view);
    }
    vn_schematicBoxScene(dict, trees);
}
