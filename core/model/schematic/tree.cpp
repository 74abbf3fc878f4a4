/*
 * Gathers elements into trees and gives their boxes sizes and positions. vn_SchematicWalk follows
 * relations from a root into one flat list, in which a parent comes before its children and the
 * children of a node lie side by side. So loops that run forward hand folds and positions down
 * from the parents, and loops that run backward collect widths and boxes from the children. Marks
 * in the elements keep each in a single tree per walk. After vn_schematicLayTree the boxes are
 * outdated until vn_schematicBoxTree runs, while vn_schematicMoveTree shifts positions and boxes
 * together.
 */
#include "core/model/schematic/tree.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/settings.h"
#include "core/kinematics/algo_type.h"
#include "core/model/model.h"

static bool isKind(int chapter, VN_ChapKind kind)
{
    return chapter == VN_cid.id[kind];
}

static bool isMatter(int chapter)
{
    return isKind(chapter, VN_CHAP_MATERIALS) || isKind(chapter, VN_CHAP_TEXTURES2D) ||
           isKind(chapter, VN_CHAP_TEXTURES3D);
}

vn_SchematicBox vn_schematicBoxOf(int chapter)
{
    return isKind(chapter, VN_CHAP_NSELECTIONS) ? vn_SchematicBox{4, 1} : vn_SchematicBox{2, 0.5f};
}

bool vn_schematicShows(const __VN_Elem *elem)
{
    // schemHidden counts the folded elements from the root down to this one, itself included. A
    // folded element under open ones has 1 and is still shown. Its open children also have 1 and
    // are hidden, and a folded one among them has 2.
    return elem->schemHidden <= 0 || (elem->schemHidden == 1 && (elem->schemFlags & VN_SCHEM_COLLAPSED));
}

bool vn_schematicShowsChapter(int chapter)
{
    if (isMatter(chapter))
        return (VN_glbSchem.dispFlags & VN_SCHEM_SHOW_MATTER) != 0;
    return !isKind(chapter, VN_CHAP_ANIMATION) || (VN_glbSchem.dispFlags & VN_SCHEM_SHOW_ANIMATION);
}

// ---- Structure of the trees

// Whether a relation that leads to the element comes from a child. An instance with a father hangs under the father,
// not under its master.
static bool isChild(int id, const __VN_Elem *elem)
{
    return id == VN_REL_PARENT_LINK || id == VN_REL_CAMERA_PAIR || id == VN_REL_LIGHT_PAIR ||
           (id == VN_REL_INSTANCE_MASTER && elem->hierLevel == 0);
}

bool vn_schematicIsAttachment(int id)
{
    switch (id) {
    case VN_REL_MODEL_MATERIAL:
    case VN_REL_GLOBAL_TEXTURE2D:
    case VN_REL_LOCAL_TEXTURE2D:
    case VN_REL_GLOBAL_TEXTURE3D:
    case VN_REL_LOCAL_TEXTURE3D:
    case VN_REL_MODEL_CLUSTER:
    case VN_REL_SHAPE_ANIMATION:
    case VN_REL_NODE_LATTICE:
    case VN_REL_BRANCH_LATTICE:
        return true;
    default:
        return vn_isAnimFileRelation(id);
    }
}

// Materials and textures may have several users, and hang under the first of them.
static bool hangsElsewhere(const vn_SchematicNode &user, int chapter, const __VN_Elem *elem)
{
    if (!isMatter(chapter) || !elem->backward.nbGroups)
        return false;
    const VN_RelList &users = elem->backward.groups[VN_RELGR_PARAM];
    // Indices are counted anew in each chapter, so both must match. With a single user there is
    // nothing to compare.
    return users.nbRels > 1 &&
           (users.rels[0]->chapter != user.chapter || users.rels[0]->elem != user.elem->index);
}

// Positions come from files, so they may be NaN, which would break the sort.
static float positionAmongSiblings(const vn_SchematicNode &node)
{
    const float position = VN_glbSchem.growsRight ? node.elem->schemY : node.elem->schemX;
    return std::isfinite(position) ? position : 0;
}

vn_SchematicWalk::vn_SchematicWalk(VN_ElemDict *dict) : dict(dict)
{
    // Each walk has a number of its own, so marks of earlier walks needn't be cleared. The marks
    // are stored in the elements, so a walk that starts before another has ended overwrites what
    // that one has noted.
    static std::atomic<int32_t> walks = 0;
    mark = ++walks;
}

void vn_SchematicWalk::addChildren(vn_SchematicTree &tree, int parent)
{
    // A copy, since push_back below may move the list and leave a reference dangling.
    const vn_SchematicNode above = tree[size_t(parent)];
    const auto first = tree.size();
    const auto add = [&](const VN_Relations &side, bool (*hangs)(int id, const __VN_Elem *elem)) {
        for (int group = 0; group < side.nbGroups; ++group) {
            const VN_RelList &list = side.groups[group];
            const auto firstOfGroup = std::ptrdiff_t(tree.size());
            for (const VN_ARelation &rel : vn_relations(list)) {
                __VN_Elem *elem = vn_elemdictLiveElem(dict, rel.chapter, rel.elem);
                if (!elem || elem->visitMark == mark || !hangs(rel.id, elem) ||
                    hangsElsewhere(above, rel.chapter, elem))
                    continue;
                // Marked as soon as it is found, so a second relation or a cycle can't add it
                // again.
                elem->visitMark = mark;
                tree.push_back({elem, rel.chapter, parent, /*firstChild=*/0, /*nbChildren=*/0});
            }
            // Sorts only this group of relations, so groups keep their order. Children at equal
            // positions, as in a scene without places, keep the order of their relations.
            std::stable_sort(tree.begin() + firstOfGroup, tree.end(), [](const auto &a, const auto &b) {
                return positionAmongSiblings(a) < positionAmongSiblings(b);
            });
        }
    };
    add(above.elem->backward, isChild);
    add(above.elem->forward, [](int id, const __VN_Elem *) { return vn_schematicIsAttachment(id); });
    tree[size_t(parent)].firstChild = int(first);
    tree[size_t(parent)].nbChildren = int(tree.size() - first);
}

vn_SchematicTree vn_SchematicWalk::tree(__VN_Elem *root, int chapter)
{
    vn_SchematicTree tree;
    if (!root || root->deleteState != VN_ELEM_LIVE || root->visitMark == mark)
        return tree;

    root->visitMark = mark;
    tree.push_back({root, chapter, /*parent=*/-1, /*firstChild=*/0, /*nbChildren=*/0});
    // The list grows while it is read: each node appends its children at the end, so it is walked
    // level by level and the size is asked for anew each time.
    for (size_t i = 0; i < tree.size(); ++i)
        addChildren(tree, int(i));
    return tree;
}

std::vector<vn_SchematicTree> vn_SchematicWalk::chapterTrees(int chapter)
{
    std::vector<vn_SchematicTree> trees;
    const VN_ElemList *list = vn_elemdictChapter(dict, chapter);
    if (!list)
        return trees;

    // Instances hang under their masters. They come last, so that only those without master become trees of their own.
    const auto isInstance = [&](const __VN_Elem *elem) {
        const __VN_Model *model = isKind(chapter, VN_CHAP_MODELS) ? vn_modelOf(elem) : nullptr;
        return model && model->role == VN_ALGO_INSTANCE;
    };
    for (const bool instances : {false, true})
        for (int i = 0; i < list->nbElems; ++i) {
            __VN_Elem *elem = list->elems[list->order ? list->order[i] : i];
            if (elem->deleteState != VN_ELEM_LIVE || elem->hierLevel != 0 || isInstance(elem) != instances)
                continue;
            vn_SchematicTree subtree = tree(elem, chapter);
            if (!subtree.empty())
                trees.push_back(std::move(subtree));
        }
    return trees;
}

std::vector<vn_SchematicTree> vn_SchematicWalk::allTrees()
{
    std::vector<vn_SchematicTree> trees;
    // Models come before materials and textures, so a material starts a tree only if none before
    // it has taken it in. The test below leaves out roots of hidden kinds; inside other trees such
    // elements remain.
    for (const VN_ChapKind kind :
         {VN_CHAP_CAMERAS, VN_CHAP_MODELS, VN_CHAP_LIGHTS, VN_CHAP_NSELECTIONS, VN_CHAP_MATERIALS,
          VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D, VN_CHAP_CLUSTERS, VN_CHAP_SHAPES, VN_CHAP_LATTICES,
          VN_CHAP_WAVES, VN_CHAP_ANIMATION})
        if (vn_schematicShowsChapter(VN_cid.id[kind]))
            for (vn_SchematicTree &tree : chapterTrees(VN_cid.id[kind]))
                trees.push_back(std::move(tree));
    return trees;
}

// ---- Collapsed branches

void vn_schematicHideFolded(const vn_SchematicTree &tree)
{
    for (const vn_SchematicNode &node : tree) {
        const bool folded = node.elem->schemFlags & VN_SCHEM_COLLAPSED;
        node.elem->schemHidden = folded + (node.parent < 0 ? 0 : tree[size_t(node.parent)].elem->schemHidden);
    }
}

void vn_schematicFindFolded(const vn_SchematicTree &tree)
{
    for (const vn_SchematicNode &node : tree) {
        // A count above that of the parent means that the element itself is folded. Stored counts
        // 0, 1, 1 down a branch mark the second as folded and the third as merely hidden.
        const int above = node.parent < 0 ? 0 : tree[size_t(node.parent)].elem->schemHidden;
        if (node.elem->isNew == VN_ELEM_LOADING && node.elem->schemHidden > above && node.nbChildren)
            node.elem->schemFlags |= VN_SCHEM_COLLAPSED;
    }
    // Only after the loop, since this overwrites the counts that are compared there.
    vn_schematicHideFolded(tree);
}

// ---- Positions

// Only elements with a node are drawn: clusters and shapes have none.
static bool takesRoom(const vn_SchematicNode &node)
{
    return node.elem->grafNode && (!VN_glbSchem.recoverEmpties || vn_schematicShowsChapter(node.chapter));
}

static void measureWidths(const vn_SchematicTree &tree, float gap)
{
    for (size_t i = tree.size(); i-- > 0;) {
        const vn_SchematicNode &node = tree[i];
        const vn_SchematicBox box = vn_schematicBoxOf(node.chapter);
        const float own = VN_glbSchem.growsRight ? box.height : box.width;
        // Cancels the gap after the last child: three children of width 2 with a gap of 0.5 need
        // -0.5 + 3 * 2.5 = 7. Without children it stays negative, and the own size wins below.
        float children = -gap;
        for (int c = node.firstChild; c < node.firstChild + node.nbChildren; ++c)
            if (takesRoom(tree[size_t(c)]))
                children += tree[size_t(c)].elem->schemWidth + gap;
        node.elem->schemWidth = node.elem->schemFlags & VN_SCHEM_COLLAPSED ? own : std::max(own, children);
    }
}

void vn_schematicLayTree(const vn_SchematicTree &tree, bool onlySelected)
{
    const bool toTheRight = VN_glbSchem.growsRight != 0;
    const float gap = toTheRight ? 1.5f : 0.5f, step = toTheRight ? 3.5f : -2.0f;
    float __VN_Elem::*const across = toTheRight ? &__VN_Elem::schemY : &__VN_Elem::schemX;
    float __VN_Elem::*const along = toTheRight ? &__VN_Elem::schemX : &__VN_Elem::schemY;

    struct Offset {
        float across, along;
    };
    // Taken before anything moves, since boxes that the user has placed keep their distance to the
    // parent, and the loop below overwrites its position.
    std::vector<Offset> offsets(tree.size());
    for (size_t i = 1; i < tree.size(); ++i) {
        const __VN_Elem *elem = tree[i].elem, *above = tree[size_t(tree[i].parent)].elem;
        offsets[i] = {elem->*across - above->*across, elem->*along - above->*along};
    }

    measureWidths(tree, gap);
    for (const vn_SchematicNode &node : tree) {
        // The row of children is centred on the parent. Around a parent at 0, three children of
        // width 2 with gaps of 0.5 start from -3.5 and go to -2.5, 0 and 2.5.
        float next = node.elem->*across - node.elem->schemWidth / 2;
        for (int c = node.firstChild; c < node.firstChild + node.nbChildren; ++c) {
            __VN_Elem *child = tree[size_t(c)].elem;
            const float half = child->schemWidth / 2;
            // Stays where it is, even if its parent has moved; the next selected one goes behind
            // it.
            if (onlySelected && !child->selected) {
                next = child->*across + half + gap;
                continue;
            }
            if (onlySelected)
                child->schemFlags &= ~VN_SCHEM_USER_PLACED;

            const bool isPlaced = (child->schemFlags & VN_SCHEM_USER_PLACED) != 0;
            child->*across = isPlaced ? node.elem->*across + offsets[size_t(c)].across : next + half;
            child->*along = node.elem->*along + (isPlaced ? offsets[size_t(c)].along : step);
            // A child without room gets a place too, but the next one starts from the same point.
            if (takesRoom(tree[size_t(c)]))
                next = child->*across + half + gap;
        }
    }
}

void vn_schematicMoveTree(const vn_SchematicTree &tree, float x, float y)
{
    for (const vn_SchematicNode &node : tree) {
        node.elem->schemX += x;
        node.elem->schemY += y;
        for (int i = 0; i < 4; ++i)
            node.elem->schemBox[i] += i % 2 ? y : x;
    }
}

static void addBox(float *to, const float *box)
{
    for (int i = 0; i < 2; ++i) {
        to[i] = std::min(to[i], box[i]);
        to[i + 2] = std::max(to[i + 2], box[i + 2]);
    }
}

void vn_schematicBoxTree(const vn_SchematicTree &tree)
{
    for (size_t i = tree.size(); i-- > 0;) {
        const vn_SchematicNode &node = tree[i];
        __VN_Elem *elem = node.elem;
        const vn_SchematicBox size = vn_schematicBoxOf(node.chapter);
        const float own[4] = {elem->schemX, elem->schemY, elem->schemX + size.width,
                              elem->schemY + size.height};
        // Starting from its own size lets a box shrink as well, as when a branch is folded. A box
        // of 2 by 0.5 at 0 0 with a shown child of that size at 0 -2 ends up as 0 -2 2 0.5.
        std::copy(own, own + 4, elem->schemBox);
        for (int c = node.firstChild; c < node.firstChild + node.nbChildren; ++c)
            if (vn_schematicShows(tree[size_t(c)].elem) && takesRoom(tree[size_t(c)]))
                addBox(elem->schemBox, tree[size_t(c)].elem->schemBox);
    }
}

void vn_schematicAddBox(__VN_Elem *scene, const __VN_Elem *root)
{
    // Only ever makes the scene's box larger; vn_schematicBoxScene starts it anew.
    addBox(scene->schemBox, root->schemBox);
}
