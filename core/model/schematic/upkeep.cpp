// Keeps the schematic up to date. Changes are collected until the positions of boxes are needed, and then handled all
// at once, since a command may change thousands of objects one by one.

#include <algorithm>
#include <cmath>
#include <map>
#include <string.h>
#include <unordered_set>
#include <utility>

#include "core/anim/path.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/model.h"
#include "core/model/schematic.h"
#include "core/model/schematic/tree.h"
#include "core/model/view.h"
#include "core/system/process.h"
#include "core/system/temporary_value.h"
#include "core/system/user.h"
#include "core/system/vector_operators.h"

using Trees = std::vector<vn_SchematicTree>;

namespace
{
// The part of a row or column that a tree covers. Rows go to the right, columns down
struct Strip {
    float start, end; // along the row
    float low, high;  // across

    explicit Strip(const float *box)
    {
        const bool isColumn = VN_glbSchem.growsRight != 0;
        start = isColumn ? -box[3] : box[0];
        end = isColumn ? -box[1] : box[2];
        low = box[isColumn ? 0 : 1];
        high = box[isColumn ? 2 : 3];
    }

    bool contains(const Strip &other) const
    {
        return start <= other.start && end >= other.end && low <= other.low && high >= other.high;
    }
};

// A change of a tree's size: all trees behind it in the same row move by `distance`.
struct Growth {
    const __VN_Elem *root; // of the tree that has grown or is removed
    Strip strip;
    float distance;
};

struct Pending {
    VN_ElemDict *dict = nullptr;                   // null: nothing to do
    std::unordered_set<const __VN_Elem *> changed; // elements whose trees are laid out again
    std::unordered_set<const __VN_Elem *> cut; // roots that were cut off, still placed below their fathers
    std::multimap<float, Growth> removed;      // removed trees, by the start of their strip
    double longest = 0;                        // longest strip in `removed`
};
} // namespace

static Pending pending;

static Pending &pendingOf(VN_ElemDict *dict)
{
    if (pending.dict != dict)
        vn_schematicUpdate();
    pending.dict = dict;
    return pending;
}

// Has the next update look at all trees, even if none of them is known to have changed
static void requestUpdate(VN_ElemDict *dict)
{
    pendingOf(dict);
}

void vn_schematicForget()
{
    pending = {};
}

static VN_Vector offsetAlong(float distance)
{
    return VN_glbSchem.growsRight ? VN_Vector{0, -distance, 0} : VN_Vector{distance, 0, 0};
}

// ---- Sliding

static __VN_Grafport *shownSchematic()
{
    for (__VN_Grafport *view = nullptr; VN_windowGetNextActive(&view);)
        if (view->camera && view->camera->viewType == VN_VIEW_SCHEMATIC)
            return view;
    return nullptr;
}

static int slideSteps(const __VN_Grafport *view, float distance)
{
    constexpr float PIXELS_A_STEP = 55;
    const float *seen = VN_glbSchem.area;
    const float shown = VN_glbSchem.growsRight ? seen[3] - seen[2] : seen[1] - seen[0];
    const VN_Irect &area = view->viewport;
    const int size = VN_glbSchem.growsRight ? area.ymax - area.ymin + 1 : area.xmax - area.xmin + 1;
    const float pixels = shown > 0 ? std::fabs(distance) * float(size) / shown : 0;
    return 1 + int(std::clamp(pixels / PIXELS_A_STEP, 0.0f, 2.0f));
}

// view: where the trees slide slowly, or null
static void moveTrees(const Trees &trees, const std::vector<float> &distances, __VN_Grafport *view)
{
    const float longest = *std::max_element(distances.begin(), distances.end(),
                                            [](float a, float b) { return std::fabs(a) < std::fabs(b); });
    const int steps = view ? slideSteps(view, longest) : 1;
    for (int step = 0; step < steps; ++step) {
        for (size_t i = 0; i < trees.size(); ++i)
            if (distances[i] != 0) {
                const VN_Vector offset = offsetAlong(distances[i] / float(steps));
                vn_schematicMoveTree(trees[i], offset.x, offset.y);
            }
        if (!view)
            continue;
        const TemporaryValue outlines(vn_schematicInOutlines, true);
        vn_user().showScene();
        VN_pause(0.01f);
    }
    if (view)
        vn_user().showScene();
}

// ---- Keeping a clicked box under the pointer

static struct {
    __VN_Grafport *view;
    const __VN_Elem *elem; // may be deleted by now
} clickedBox;
static VN_Vector followed; // how far views were moved in all to keep clicked boxes in place

void vn_schematicHold(__VN_Grafport *view, const __VN_Elem *elem)
{
    clickedBox = {view, elem};
}

void vn_schematicRelease(const __VN_Elem *elem)
{
    if (clickedBox.elem == elem)
        clickedBox.elem = nullptr;
}

bool vn_schematicHolds()
{
    return clickedBox.elem != nullptr;
}

void vn_schematicReleaseOutside(int x, int y)
{
    const VN_Irect *area = clickedBox.view ? &clickedBox.view->viewport : nullptr;
    if (!clickedBox.elem ||
        (area && x >= area->xmin && x <= area->xmax && y >= area->ymin && y <= area->ymax))
        return;
    vn_schematicUpdate(); // earlier changes still belong to that box
    clickedBox = {};
}

static void follow(float x, float y)
{
    if (!clickedBox.view || !clickedBox.view->camera ||
        clickedBox.view->camera->viewType != VN_VIEW_SCHEMATIC)
        return;
    for (VN_Vector *point : {&clickedBox.view->camera->position, &clickedBox.view->camera->interest}) {
        point->x += x;
        point->y += y;
    }
    followed += VN_Vector{x, y, 0};
}

VN_Vector vn_schematicFollowed()
{
    return followed;
}

void vn_schematicFollowBack(float x, float y)
{
    follow(x - followed.x, y - followed.y);
}

// ---- Handling all changes at once

// Lays out a tree again. Its first edge stays in place: the tree has to be moved by the result, and trees behind it by
// what `growths` gets.
static float layOutAgain(const vn_SchematicTree &tree, std::vector<Growth> *growths)
{
    const __VN_Elem *root = tree[0].elem;
    const float *box = root->schemBox;
    const bool hadBox =
        box[0] <= root->schemX && root->schemX < box[2] && box[1] <= root->schemY && root->schemY < box[3];
    const Strip former(box);
    vn_schematicLayTree(tree, /*onlySelected=*/false);
    vn_schematicBoxTree(tree);
    if (!hadBox)
        return 0;

    const Strip now(root->schemBox);
    Growth growth = {root, former, former.start - now.start + now.end - former.end};
    growth.strip.low = std::min(former.low, now.low);
    growth.strip.high = std::max(former.high, now.high);
    if (growth.distance != 0)
        growths->push_back(growth);
    return former.start - now.start;
}

// Places trees that were cut off beside all others.
static void placeCut(const Pending &work, Trees &trees)
{
    const auto firstCut = std::stable_partition(
        trees.begin(), trees.end(), [&](const auto &tree) { return !work.cut.count(tree[0].elem); });
    const Trees cut(std::make_move_iterator(firstCut), std::make_move_iterator(trees.end()));
    trees.erase(firstCut, trees.end());
    vn_schematicBoxScene(work.dict, trees);
    __VN_Elem *scene = cut.empty() ? nullptr : VN_elemdictGetElemFromScene(work.dict, nullptr);
    for (const vn_SchematicTree &tree : cut)
        if (scene && tree[0].elem->grafNode) {
            vn_schematicPlaceBeside(tree, scene);
            vn_schematicAddBox(scene, tree[0].elem);
        }
}

// slidesIn: the view where trees slide slowly, or null
static void updatePlaces(__VN_Grafport *slidesIn)
{
    if (!pending.dict)
        return;
    Pending work = std::exchange(pending, {});
    VN_ElemDict **const end = VN_elemDicts + VN_nbElemDicts;
    if (std::find(VN_elemDicts, end, work.dict) == end || !work.dict->live || !work.dict->chapters)
        return; // the scene was deleted or emptied

    Trees trees = vn_SchematicWalk(work.dict).allTrees();
    const auto isLoading = [](const auto &tree) { return tree[0].elem->isNew == VN_ELEM_LOADING; };
    // Loaded trees are placed later
    trees.erase(std::remove_if(trees.begin(), trees.end(), isLoading), trees.end());
    std::vector<Growth> growths;
    for (const auto &[start, tree] : work.removed)
        growths.push_back(tree);
    std::vector<Strip> strips;
    std::vector<float> distances;
    const __VN_Elem *clicked = nullptr;
    VN_Vector position = {}; // of the clicked box before the change
    for (const vn_SchematicTree &tree : trees) {
        vn_schematicHideFolded(tree);
        const auto has = [&](const auto &fits) { return std::any_of(tree.begin(), tree.end(), fits); };
        if (clickedBox.elem && !work.cut.count(tree[0].elem) &&
            has([](const vn_SchematicNode &node) { return node.elem == clickedBox.elem; })) {
            clicked = clickedBox.elem;
            position = {clicked->schemX, clicked->schemY, 0};
        }
        const Strip former(tree[0].elem->schemBox);
        const bool isChanged = !work.changed.empty() && has([&](const vn_SchematicNode &node) {
            return work.changed.count(node.elem) != 0;
        });
        distances.push_back(isChanged ? layOutAgain(tree, &growths) : 0);
        if (!isChanged)
            vn_schematicBoxTree(tree);
        strips.push_back(isChanged ? former : Strip(tree[0].elem->schemBox));
    }

    for (size_t i = 0; i < trees.size(); ++i)
        for (const Growth &growth : growths)
            if (strips[i].start >= growth.strip.start && strips[i].low < growth.strip.high &&
                strips[i].high > growth.strip.low && growth.root != trees[i][0].elem)
                distances[i] += growth.distance;
    if (std::any_of(distances.begin(), distances.end(), [](float distance) { return distance != 0; }))
        moveTrees(trees, distances, slidesIn);
    placeCut(work, trees);
    if (clicked && vn_schematicShows(clicked))
        follow(clicked->schemX - position.x, clicked->schemY - position.y);
}

void vn_schematicUpdate()
{
    updatePlaces(/*slidesIn=*/nullptr);
}

// ---- Collecting changes

void VN_schemComputeHierarchiesBBox(VN_ElemDict *dict)
{
    if (dict)
        requestUpdate(dict);
}

void vn_schematicShowKinds(VN_ElemDict *dict, int shownKinds)
{
    vn_schematicUpdate();
    const int former = std::exchange(VN_glbSchem.dispFlags, shownKinds);
    if (!dict)
        return;
    Pending &work = pendingOf(dict);
    constexpr int TAKE_ROOM = VN_SCHEM_SHOW_ANIMATION | VN_SCHEM_SHOW_MATTER;
    if (VN_glbSchem.recoverEmpties && (former ^ shownKinds) & TAKE_ROOM)
        for (const vn_SchematicTree &tree : vn_SchematicWalk(dict).allTrees())
            work.changed.insert(tree[0].elem);
}

static bool standsAlone(const __VN_Elem *elem)
{
    if (elem->hierLevel != 0)
        return false;
    for (VN_ARelation &relation : vn_relations(elem->backward))
        if (vn_schematicIsAttachment(relation.id))
            return false;
    return elem->forward.nbGroups == 0 ||
           vn_relCheck(&elem->forward, VN_RELGR_CUSTOM, VN_REL_INSTANCE_MASTER) < 0;
}

// Whether the tree was part of another one that was removed before
static bool wasPart(const Pending &work, const Strip &strip)
{
    for (auto next = work.removed.upper_bound(strip.start); next != work.removed.begin();) {
        const Strip &before = (--next)->second.strip;
        if (before.contains(strip))
            return true;
        if (before.start + work.longest < strip.end)
            return false; // trees that start even earlier don't reach that far
    }
    return false;
}

void vn_schematicCloseGap(__VN_Elem *root, bool slides)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!root || !dict || !VN_glbSchem.update || vn_schematicNoRefreshFlag || !standsAlone(root))
        return;

    root->schemFlags &= ~VN_SCHEM_USER_PLACED; // the user's place is of no use elsewhere
    if (pendingOf(dict).cut.erase(root))
        return; // it was cut off and not placed yet
    __VN_Grafport *view = slides && VN_schemSlideItem ? shownSchematic() : nullptr;
    if (view)
        vn_schematicUpdate();
    const Strip strip(root->schemBox);
    const float gap = VN_glbSchem.growsRight ? 1.5f : 0.5f;
    if (Pending &work = pendingOf(dict); !wasPart(work, strip)) {
        work.removed.insert({strip.start, {root, strip, strip.start - strip.end - gap}});
        work.longest = std::max(work.longest, double(strip.end) - strip.start);
    }
    if (view)
        updatePlaces(view);
}

static bool fold(__VN_Grafport *view, VN_ElemDict *dict, __VN_Elem *elem, int chapter, bool on)
{
    if (view)
        VN_glbSchem.dispFlags = view->camera->schematicFlags;
    vn_schematicUpdate();
    const bool isFolded = elem->schemFlags & VN_SCHEM_COLLAPSED;
    if (on ? elem->schemHidden || !vn_SchematicWalk(dict).tree(elem, chapter)[0].nbChildren : !isFolded)
        return false;
    elem->schemFlags ^= VN_SCHEM_COLLAPSED;
    pendingOf(dict).changed.insert(elem);
    vn_schematicHold(view, elem);
    updatePlaces(/*slidesIn=*/nullptr);
    return true;
}

int VN_schematicHierOperation(__VN_Grafport *view, VN_ElemDict *dict, __VN_Elem *elem, int chapter,
                              int operation)
{
    if (!dict || !elem || elem->deleteState != VN_ELEM_LIVE)
        return 0;
    switch (operation) {
    case VN_SCHEMATIC_COLLAPSE:
    case VN_SCHEMATIC_EXPAND:
        return fold(view, dict, elem, chapter, operation == VN_SCHEMATIC_COLLAPSE);
    case VN_SCHEMATIC_LINKED:
        if (VN_glbSchem.update)
            pendingOf(dict).changed.insert(elem);
        requestUpdate(dict);
        return 1;
    case VN_SCHEMATIC_CUT:
        if (Pending &work = pendingOf(dict); VN_glbSchem.update)
            work.cut.insert(elem);
        return 1;
    default:
        return 0;
    }
}

// ---- Colours

// Null: the object keeps its own colour
static const int32_t *defaultColour(const __VN_GrafNode *node)
{
    switch (vn_kindOfNode(node->type)) {
    case VN_CHAP_MODELS: {
        const __VN_Model *model = vn_modelOf(node);
        return vn_modelIsEffector(model)         ? &VN_color5
               : model->role == VN_ALGO_INSTANCE ? &VN_color6
                                                 : nullptr;
    }
    case VN_CHAP_MATERIALS:
        return &VN_color2;
    case VN_CHAP_TEXTURES2D:
    case VN_CHAP_TEXTURES3D:
        return &VN_color11;
    case VN_CHAP_LIGHTS:
        return &VN_color8;
    case VN_CHAP_WAVES:
    case VN_CHAP_ANIMATION:
        return &VN_color10;
    default:
        return nullptr;
    }
}

// The colour of a node also contains the one that it has while it is selected: VN_select7WM.
bool vn_hasDefaultColour(const __VN_GrafNode *node)
{
    const int32_t *colour = defaultColour(node);
    return colour && node->colour == *colour + VN_select7WM;
}

void VN_schemSetDefaultColor(__VN_GrafNode *node)
{
    const int32_t *colour = node && node->data ? defaultColour(node) : nullptr;
    if (colour)
        node->colour = *colour + VN_select7WM;
    if (!colour || !VN_glbSchem.useDefColours)
        return;

    const __VN_Elem *path =
        VN_findElementPath(VN_elemdictFindElemFromGrafNode(node, nullptr, nullptr), node->type);
    if (path && path->grafNode)
        path->grafNode->colour = node->colour;
}

bool vn_schematicInOutlines = false;
