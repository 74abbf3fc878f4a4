// Branches fold and unfold, and scenes change. The tree concerned is laid out again where it stands, and those beside it
// make room or close up.

#include <algorithm>
#include <cmath>

#include "core/database/elemdict.h"
#include "core/editors/schematic.h"
#include "core/editors/schematic/draw.h"
#include "core/editors/schematic/tree.h"
#include "core/graphic/graflist.h"
#include "core/matter/camera.h"
#include "core/system/settings.h"
#include "core/view/view.h"

using Trees = std::vector<vn_SchematicTree>;

static bool growsToTheRight()
{
    return VN_glbSchem.organisation != 0;
}

// ---- Making room

// Trees stand in a row from left to right, or in a column from top to bottom.
static VN_Vector along(float way)
{
    return growsToTheRight() ? VN_Vector{0, -way, 0} : VN_Vector{way, 0, 0};
}

// Those of the same row or column that begin behind this tree. area: what it covers before the change and after it
static Trees followers(const Trees &trees, const __VN_Elem *root, const float *former, const float *area)
{
    const int side = growsToTheRight() ? 0 : 1; // of the box, across the row
    Trees found;
    for (const vn_SchematicTree &tree : trees) {
        const __VN_Elem *other = tree[0].elem;
        const float *box = other->schemBox;
        const bool isLater = growsToTheRight() ? box[3] <= former[3] : box[0] >= former[0];
        if (other != root && isLater && box[side] < area[side + 2] && box[side + 2] > area[side])
            found.push_back(tree);
    }
    return found;
}

static __VN_Grafport *shownSchematic()
{
    for (__VN_Grafport *view = nullptr; VN_windowGetNextVisible(&view);)
        if (view->active && view->camera && view->camera->viewType == VN_VIEW_SCHEMATIC)
            return view;
    return nullptr;
}

static int slideSteps(const __VN_Grafport *view, float way)
{
    constexpr float PIXELS_A_STEP = 55;
    const VN_Camera &camera = *view->camera;
    const float shown = growsToTheRight() ? camera.fov : camera.fov * camera.aspect;
    const VN_Irect &area = view->viewport;
    const int size = growsToTheRight() ? area.ymax - area.ymin + 1 : area.xmax - area.xmin + 1;
    const float pixels = shown > 0 ? std::fabs(way) * float(size) / shown : 0;
    return 1 + int(std::clamp(pixels / PIXELS_A_STEP, 0.0f, 2.0f));
}

static void redraw(__VN_Grafport *view)
{
    VN_refreshSystem(view, nullptr, VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED | VN_REFRESH_SWAP);
}

// slides: in a few steps that the user sees
static void moveTrees(const Trees &trees, float way, bool slides)
{
    if (trees.empty())
        return;

    __VN_Grafport *view = slides ? shownSchematic() : nullptr;
    const int steps = view ? slideSteps(view, way) : 1;
    const VN_Vector step = along(way / float(steps));
    vn_schematicInOutlines = view != nullptr;
    for (int i = 0; i < steps; ++i) {
        for (const vn_SchematicTree &tree : trees)
            vn_schematicMoveTree(tree, step.x, step.y);
        if (view)
            redraw(view);
    }
    vn_schematicInOutlines = false;
    if (view)
        redraw(view);
}

// What a tree takes of its row, with the distance to the next one
static float roomOf(const __VN_Elem *root)
{
    const float *box = root->schemBox;
    return growsToTheRight() ? box[3] - box[1] + 1.5f : box[2] - box[0] + 0.5f;
}

void vn_schematicLeave(__VN_Elem *elem, int slides)
{
    if (!elem || !VN_glbSchem.update || vn_schematicNoRefreshFlag)
        return;
    elem->schemFlags &= ~VN_SCHEM_USER_PLACED; // there, not where it goes
    const Trees trees = vn_SchematicWalk(vn_currentDict()).allTrees();
    const bool isRoot =
        std::any_of(trees.begin(), trees.end(), [=](const auto &tree) { return tree[0].elem == elem; });
    if (isRoot) // what hangs in a tree leaves no gap in the row
        moveTrees(followers(trees, elem, elem->schemBox, elem->schemBox), -roomOf(elem),
                  slides && VN_schemSlideItem);
}

// ---- One tree

// Its first edge stays where it is, and so does the gap behind the last one. Gives the way of the root.
static constexpr float NOTHING = 0.0001f;

static VN_Vector layOutAgain(const Trees &trees, const vn_SchematicTree &tree)
{
    __VN_Elem *root = tree[0].elem;
    float former[4], area[4];
    std::copy(root->schemBox, root->schemBox + 4, former);
    vn_schematicLayTree(tree, false);
    vn_schematicBoxTree(tree);

    const float *now = root->schemBox;
    const bool hadBox = former[0] <= root->schemX && root->schemX < former[2] && former[1] <= root->schemY &&
                        root->schemY < former[3];
    if (!hadBox)
        return {};
    for (int i = 0; i < 2; ++i) {
        area[i] = std::min(former[i], now[i]);
        area[i + 2] = std::max(former[i + 2], now[i + 2]);
    }
    const float before = growsToTheRight() ? now[3] - former[3] : former[0] - now[0],
                behind = growsToTheRight() ? former[1] - now[1] : now[2] - former[2];
    if (std::fabs(before + behind) >= NOTHING)
        moveTrees(followers(trees, root, former, area), before + behind, false);
    const VN_Vector way = along(before);
    vn_schematicMoveTree(tree, way.x, way.y);
    return way;
}

static const vn_SchematicNode *nodeOf(const vn_SchematicTree &tree, const __VN_Elem *elem)
{
    const auto node = std::find_if(tree.begin(), tree.end(), [=](const auto &n) { return n.elem == elem; });
    return node == tree.end() ? nullptr : &*node;
}

// What the user clicked at stays under the pointer.
static void follow(__VN_Grafport *view, const VN_Vector &way)
{
    if (!view || view->camera->viewType != VN_VIEW_SCHEMATIC)
        return;
    for (VN_Vector *point : {&view->camera->position, &view->camera->interest}) {
        point->x += way.x;
        point->y += way.y;
    }
}

int VN_schematicHierOperation(__VN_Grafport *view, VN_ElemDict *dict, __VN_Elem *elem, int, int operation)
{
    if (!dict || !elem || elem->deleteState != VN_ELEM_LIVE)
        return 0;
    if (view)
        VN_glbSchem.dispFlags = view->camera->schematicFlags;

    const Trees trees = vn_SchematicWalk(dict).allTrees();
    const auto tree = std::find_if(trees.begin(), trees.end(),
                                   [=](const auto &candidate) { return nodeOf(candidate, elem); });
    if (tree == trees.end())
        return 0;

    const bool isFolded = elem->schemFlags & VN_SCHEM_COLLAPSED;
    switch (operation) {
    case VN_SCHEMATIC_COLLAPSE:
        if (elem->schemHidden || !nodeOf(*tree, elem)->nbChildren)
            return 0;
        elem->schemFlags |= VN_SCHEM_COLLAPSED;
        break;
    case VN_SCHEMATIC_EXPAND:
        if (!isFolded)
            return 0;
        elem->schemFlags &= ~VN_SCHEM_COLLAPSED;
        break;
    case VN_SCHEMATIC_LINKED:
    case VN_SCHEMATIC_CUT:
        view = nullptr;
        break;
    default:
        return 0;
    }

    vn_schematicHideFolded(*tree);
    if (operation == VN_SCHEMATIC_CUT || (operation == VN_SCHEMATIC_LINKED && !VN_glbSchem.update))
        vn_schematicBoxTree(*tree);
    else
        follow(view, layOutAgain(trees, *tree));
    VN_schemComputeHierarchiesBBox(dict, 1);
    return 1;
}
