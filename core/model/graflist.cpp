/*
 * Manages the lists of nodes by which a scene holds its objects. A list is a doubly linked chain
 * plus `byData`, an index from an object to its nodes, and both must be changed together. A
 * hierarchy lies in the chain as its root followed by the sub-models, each branch directly behind
 * its top, and `nbSub` counts the nodes below a node; finding parents and walking branches rest on
 * that order. VN_graflistAddData makes a node, then addObject enters the object in the scene
 * according to its type and may add further nodes. Nodes that were dropped wait in `left` until
 * they are freed together.
 */
#include "core/model/graflist.h"

#include <cstdlib>
#include <cstring>
#include <iterator>
#include <unordered_set>
#include <vector>

#include "core/anim/dopesheet.h"
#include "core/anim/fcurve.h"
#include "core/construction/curve_users.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/wave.h"
#include "core/geometry/patch.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/colour.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/named_selection.h"
#include "core/model/schematic.h"
#include "core/system/alloc.h"
#include "core/system/check.h"
#include "core/system/memory_refusals.h"

// A deque, so that pointers to a list stay valid when another one is appended.
std::deque<VN_GrafList> VN_grafLists;
int32_t VN_nbGrafLists = 0;
VN_GrafList *VN_scngl;
int32_t VN_uniqueNameFlag = 1;
int32_t vn_schematicNoRefreshFlag = 0;
int32_t VN_schemSlideItem = 1;

static std::vector<bool> liveLists; // one entry for each list of VN_grafLists

// ---- The table of lists

int VN_grafListAdd()
{
    // Both containers must grow, or neither. VN_nbGrafLists still has the old count if memory runs
    // out, so a larger size shows that the list was appended before the failure and has to go
    // again.
    try {
        VN_grafLists.emplace_back();
        liveLists.resize(VN_grafLists.size());
    } catch (const std::bad_alloc &) {
        if (VN_grafLists.size() > size_t(VN_nbGrafLists))
            VN_grafLists.pop_back();
        return -1;
    }

    liveLists.back() = true;
    return VN_nbGrafLists++;
}

// Makes the first list and turns to it. If there is a list already, or none can be made, grafIndex
// stays as it is.
void VN_grafListCreate()
{
    if (VN_nbGrafLists > 0 || VN_grafListAdd() < 0)
        return;

    VN_procData->grafIndex = 0;
}

// The new list isn't entered in VN_grafLists, so it has no index and belongs to the caller.
VN_GrafList *VN_grafListAllocate()
{
    return new (std::nothrow) VN_GrafList;
}

int VN_grafListExists(int index)
{
    return index >= 0 && index < VN_nbGrafLists && liveLists[index];
}

// The place of a removed list stays, empty and marked as not live, because erasing it would shift
// the indices behind it. The current list is refused. Removing a list twice does no harm and
// returns 1.
int VN_grafListRemove(int index)
{
    if (index < 0 || index >= VN_nbGrafLists || index == VN_procData->grafIndex)
        return 0;

    if (liveLists[index]) {
        VN_graflistClear(&VN_grafLists[index]);
        VN_grafLists[index] = VN_GrafList(); // also frees the memory of its tables
        liveLists[index] = false;
    }
    return 1;
}

// Elements point to their nodes, and would draw them again.
static void forgetNodes(const std::unordered_set<__VN_GrafNode *> &nodes)
{
    // One pass over the dictionaries serves the whole set, however many nodes it has.
    for (int i = 0; VN_elemDicts && i < VN_nbElemDicts; ++i) {
        VN_ElemDict *dict = VN_elemDicts[i];
        for (int chapter = 0; dict && chapter < dict->nbChapters; ++chapter) {
            const VN_ElemList &list = dict->chapters[chapter];
            for (int elem = 0; elem < list.nbElems; ++elem)
                if (list.elems[elem] && nodes.count(list.elems[elem]->grafNode))
                    list.elems[elem]->grafNode = nullptr;
        }
    }
}

// Frees the nodes but not the objects they show.
void vn_graflistFreeDropped(VN_GrafList *list)
{
    if (list->left.empty())
        return;

    // Must come before the nodes are freed, or elements would be left with pointers to freed
    // memory.
    forgetNodes(list->left);
    for (__VN_GrafNode *node : list->left)
        free(node);
    list->left.clear();
}

void VN_graflistClear(VN_GrafList *list)
{
    if (!list)
        return;

    // The nodes are just noted here, since freeing them at once would cut the chain that the loop
    // follows. They go together with those dropped earlier.
    for (__VN_GrafNode *node : vn_nodes(list))
        list->left.insert(node);
    vn_graflistFreeDropped(list);
    list->first = nullptr;
    list->lastSelected = nullptr;
    list->byData.clear();
}

// ---- Nodes in a list

static void addToIndex(VN_GrafList *list, __VN_GrafNode *node)
{
    list->byData.emplace(node->data, node);
    if (__VN_Model *model = vn_modelOf(node))
        vn_curveNoteShown(model);
}

// One object can have several nodes, as a camera and its interest do, so the entry is chosen by
// node and not erased by key. node->data must still be the value under which the node was entered.
static void dropFromIndex(VN_GrafList *list, __VN_GrafNode *node)
{
    const auto [first, last] = list->byData.equal_range(node->data);
    for (auto entry = first; entry != last; ++entry)
        if (entry->second == node) {
            list->byData.erase(entry);
            return;
        }
}

// Inserts a node behind `after`, or at the head of the list if `after` is null.
static __VN_GrafNode *insertNode(VN_GrafList *list, __VN_GrafNode *after, void *data, VN_GrafType type,
                                 int colour)
{
    auto *node = static_cast<__VN_GrafNode *>(VN_calloc(1, sizeof(__VN_GrafNode)));
    if (!node)
        return nullptr;

    node->type = type;
    node->data = data;
    node->display = VN_SHOW_VISIBLE;
    node->colour = colour;
    // The index is filled before the chain is touched, so a failure leaves no half-linked node.
    // The exception may come before or after the entry was made; dropFromIndex copes with both, as
    // it does nothing when there is no entry.
    try {
        addToIndex(list, node);
    } catch (const std::bad_alloc &) {
        vn_noteMemoryRefusal();
        dropFromIndex(list, node);
        free(node);
        return nullptr;
    }

    // Between A and C, with `after` = A: the node gets A as prev and C as next, then A's next and
    // C's prev turn to the node. With a null `after`, the old head takes the place of C.
    node->prev = after;
    node->next = after ? after->next : list->first;
    (after ? after->next : list->first) = node;
    if (node->next)
        node->next->prev = node;

    return node;
}

static void unlinkNode(VN_GrafList *list, __VN_GrafNode *node)
{
    VN_CHECK((node->prev ? node->prev->next : list->first) == node);
    dropFromIndex(list, node);
    // replaceSingleSelection would otherwise unselect a node that has left the list and may be
    // freed.
    if (list->lastSelected == node)
        list->lastSelected = nullptr;

    (node->prev ? node->prev->next : list->first) = node->next;
    if (node->next)
        node->next->prev = node->prev;
    node->prev = nullptr; // `next` stays valid, since loops delete the node at which they are
}

// Relies on unlinkNode clearing `prev`; `next` tells nothing, since it is kept. The node must
// belong to this list or to none.
static bool isLinked(const VN_GrafList *list, const __VN_GrafNode *node)
{
    return node->prev || list->first == node;
}

// Takes out this single node and marks its element as deleted. The memory stays with the caller,
// and the `nbSub` of nodes above isn't changed. A node that is already out is left alone.
void VN_graflistRemoveGrafnode(VN_GrafList *list, __VN_GrafNode *node)
{
    if (!list || !node || !isLinked(list, node))
        return;

    unlinkNode(list, node);
    VN_edGrafNodeSetDeleteFlag(node, /*del=*/1);
}

// From here on the list owns the node, until vn_graflistFreeDropped frees it or VN_grafnodeDispose
// takes it back. A node that was removed before is accepted too, and one dropped twice is still
// held once.
void vn_graflistDropGrafnode(VN_GrafList *list, __VN_GrafNode *node)
{
    if (!list || !node)
        return;

    VN_graflistRemoveGrafnode(list, node);
    list->left.insert(node);
}

// The index is keyed by the data, so the entry must be taken out under the old value and made
// again under the new one. Writing node->data directly would make the node impossible to find.
void VN_grafnodeSetData(VN_GrafList *list, __VN_GrafNode *node, void *data)
{
    if (!list || !node)
        return;

    const bool wasLinked = isLinked(list, node);
    if (wasLinked)
        dropFromIndex(list, node);
    node->data = data;
    if (wasLinked)
        addToIndex(list, node);
}

// Start with a null *node. At the end it is null again, so a further call would begin anew. The
// current node may be removed during the loop, but not freed before the next call, which reads its
// `next`.
int VN_nextGrafnode(VN_GrafList *list, __VN_GrafNode **node)
{
    if (!list || !node)
        return 0;

    *node = *node ? (*node)->next : list->first;
    return *node != nullptr;
}

// The node that comes first in the list. It searches from both nodes in turn, since an interest and its camera are
// neighbours.
static __VN_GrafNode *earlier(__VN_GrafNode *a, __VN_GrafNode *b)
{
    __VN_GrafNode *behindA = a, *behindB = b;
    // Both nodes must be in the same list. If b directly follows a, the second round already finds
    // it, however long the list is.
    while (behindA && behindB) {
        if (behindA == b)
            return a;
        if (behindB == a)
            return b;
        behindA = behindA->next;
        behindB = behindB->next;
    }
    // One of the walks has reached the end. If it was that of a, b wasn't behind it and comes
    // first; otherwise the walk from a goes on until it meets b.
    while (behindA && behindA != b)
        behindA = behindA->next;

    return behindA ? a : b;
}

// The index has no order of its own, so among several matches the one nearest the head is chosen.
// For a camera, VN_GRAF_ANY thus gives its interest, which lies in front, and VN_GRAF_CAMERA the
// camera itself. Model types match one another, so a root and a sub-model needn't be told apart.
__VN_GrafNode *VN_findGlData(VN_GrafList *list, void *data, VN_GrafType type)
{
    if (!list)
        return nullptr;

    __VN_GrafNode *result = nullptr;
    const auto [first, last] = list->byData.equal_range(data);
    for (auto entry = first; entry != last; ++entry) {
        __VN_GrafNode *node = entry->second;
        if (type == VN_GRAF_ANY || node->type == type ||
            (vn_graftypeIsModel(node->type) && vn_graftypeIsModel(type)))
            result = result ? earlier(result, node) : node;
    }
    return result;
}

int VN_stateGlData(VN_GrafList *list, void *data)
{
    const __VN_GrafNode *node = VN_findGlData(list, data, VN_GRAF_ANY);
    return node ? node->selected : VN_SELECTED_NOT;
}

int VN_graflistSelectData(VN_GrafList *list, void *data, VN_SelectMode mode)
{
    __VN_GrafNode *node = VN_findGlData(list, data, VN_GRAF_ANY);
    if (node)
        VN_selectGrafnode(list, node, mode);

    return node != nullptr;
}

// Goes back until a node's branch is long enough to reach the start. Take a root with 2 sub-models
// A and B: from B, A is 1 away but counts 0, then the root is 2 away and counts 2, so it is the
// parent. The result is null for a node at the top.
__VN_GrafNode *vn_graflistFindParent(__VN_GrafNode *node)
{
    if (!node)
        return nullptr;

    __VN_GrafNode *candidate = node->prev;
    for (int distance = 1; candidate && candidate->nbSub < distance; ++distance)
        candidate = candidate->prev;

    return candidate;
}

// No other root lies between a sub-model and its own, so the first VN_GRAF_MODEL on the way back
// is the right one. Other nodes are returned as they are.
__VN_GrafNode *VN_graflistFindRoot(__VN_GrafNode *node)
{
    if (!node || node->type != VN_GRAF_SUBMODEL)
        return node;

    while (node && node->type != VN_GRAF_MODEL)
        node = node->prev;

    return node;
}

// Checks that each branch lies behind its top, whatever the order of brothers is.
static const char *hierarchyFault(const __VN_GrafNode *root)
{
    struct OpenBranch {
        const __VN_GrafNode *node;
        int end;
    };
    // `end` is the index just behind a branch. For a root with A, A1 below A, and B: the root ends
    // at 3, A and A1 at 2. At index 2 both are closed, so B must have the root as its father. The
    // root itself is never closed, since the index stays below its end.
    std::vector<OpenBranch> open{{root, root->nbSub}};
    const __VN_GrafNode *node = root->next;
    for (int index = 0; index < root->nbSub; ++index, node = node->next) {
        while (index >= open.back().end)
            open.pop_back();
        if (!node || node->type != VN_GRAF_SUBMODEL || vn_modelOf(node)->father != open.back().node->data)
            return "the nodes of a hierarchy don't follow its models";
        if (index + 1 + node->nbSub > open.back().end)
            return "a node counts more sub-models than its father";
        open.push_back({node, index + 1 + node->nbSub});
    }

    // The nodes may fit each other and still lack a model, so the models are counted as well.
    int nbDescendants = 0;
    __VN_Model *model = vn_modelOf(root);
    for (__VN_Model *son = VN_modelNextSon(model, nullptr); son; son = VN_modelNextSon(model, son))
        ++nbDescendants;
    return nbDescendants == root->nbSub ? nullptr : "a root counts another number of sub-models than it has";
}

// Returns null for a sound list, else a text that names the first fault. The order of the checks
// matters: the first loop is bounded by the size of the index and so ends even in a circle, and
// the later ones follow `next` without such a bound.
const char *VN_graflistFault(const VN_GrafList *list)
{
    if (!list)
        return nullptr;

    size_t count = 0;
    const __VN_GrafNode *previous = nullptr;
    for (const __VN_GrafNode *node = list->first; node; previous = node, node = node->next) {
        if (node->prev != previous)
            return "a node names another predecessor";
        if (++count > list->byData.size())
            return "more nodes than were added, or a circle";
    }
    if (count != list->byData.size())
        return "fewer nodes than were added";
    for (const auto &[data, node] : list->byData)
        if (node->data != data)
            return "a node's data was changed behind the list's back";

    const __VN_GrafNode *node = list->first;
    while (node) {
        if (node->type == VN_GRAF_SUBMODEL)
            return "a sub-model without its root";
        if (node->type != VN_GRAF_MODEL) {
            node = node->next;
            continue;
        }
        if (const char *fault = hierarchyFault(node))
            return fault;
        // Makes nbSub + 1 steps, over the root and its sub-models. hierarchyFault has already
        // shown that these nodes exist.
        for (int left = node->nbSub; left >= 0; --left)
            node = node->next;
    }
    return nullptr;
}

// ---- Adding an object

int VN_grafnodeDefColor()
{
    return VN_color1 + VN_select7WM;
}

void VN_schematicNoRefresh(int on)
{
    vn_schematicNoRefreshFlag = on;
}

// Goes backwards and reads `prev` before the removal clears it. Both ends are included, so `first`
// is freed too.
static void removeNewNodes(VN_GrafList *list, __VN_GrafNode *first, __VN_GrafNode *last)
{
    while (last) {
        __VN_GrafNode *previous = last == first ? nullptr : last->prev;
        VN_graflistRemoveGrafnode(list, last);
        free(last);
        last = previous;
    }
}

// Makes a node for each model below the root, in the order of the hierarchy. The number of a model's descendants is
// known when the loop leaves its branch, so one pass is enough.
static bool addSubModels(VN_GrafList *list, __VN_GrafNode *root, bool select)
{
    struct OpenBranch {
        __VN_GrafNode *node;
        int index;
    };
    // Each open branch remembers its own index, and its count is the difference when it closes.
    // With root 0, A 1, A1 2 and B 3: at B, A1 closes with 2 - 2 = 0 and A with 2 - 1 = 1; at the
    // end the root gets 3 - 0 = 3.
    std::vector<OpenBranch> open{{root, 0}};
    __VN_Model *rootModel = vn_modelOf(root);
    __VN_GrafNode *last = root;
    int index = 0;

    auto close = [&open, &index] {
        open.back().node->nbSub = index - open.back().index;
        open.pop_back();
    };

    for (__VN_Model *model = VN_modelNextSon(rootModel, nullptr); model;
         model = VN_modelNextSon(rootModel, model)) {
        __VN_GrafNode *node = insertNode(list, last, model, VN_GRAF_SUBMODEL, root->colour);
        if (!node) {
            // The root goes as well, so callers must not touch it after a failure.
            removeNewNodes(list, root, last);
            return false;
        }
        last = node;
        if (select)
            node->selected = VN_SELECTED_MEMBER;

        // Closes branches until the father of the new model is on top. The root stays open, as
        // models without a nearer father belong to it.
        while (open.size() > 1 && open.back().node->data != model->father)
            close();
        open.push_back({node, ++index});
        VN_edAddModel(model, node, VN_uniqueNameFlag);
    }

    while (!open.empty())
        close();
    return true;
}

static bool addModel(VN_GrafList *list, __VN_GrafNode *node, bool select)
{
    __VN_Model *model = vn_modelOf(node);
    VN_edAddModel(model, node, VN_uniqueNameFlag);
    if (!addSubModels(list, node, select))
        return false;

    // `nbSub` is known only after addSubModels. A model without sub-models keeps the
    // VN_SELECTED_NODE that it got before.
    if (select && node->nbSub > 0)
        node->selected = VN_SELECTED_HEAD;
    // A new element is its own root until it gets a father. A load counts the roots of its whole chapter at the end.
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *root = dict && node->nbSub > 0 && VN_addInDictionary ? vn_elementOf(model) : nullptr;
    if (root)
        vn_elemdictUpdateRoots(dict, chapters::models, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK, {root});
    return true;
}

// Turns the node into the interest, and adds a second node behind it for the camera or light itself.
static __VN_GrafNode *splitInterest(VN_GrafList *list, __VN_GrafNode *node, VN_GrafType interest)
{
    // The new node must take over the type before `node` becomes the interest. Both then share the
    // same data, and an `nbSub` of 1 makes the pair a small branch.
    __VN_GrafNode *object = insertNode(list, node, node->data, node->type, node->colour);
    if (!object) {
        removeNewNodes(list, node, node);
        return nullptr;
    }

    node->type = interest;
    node->nbSub = 1;
    return object;
}

static void replaceSingleSelection(VN_GrafList *list, __VN_GrafNode *node)
{
    if (list->multiSelect)
        return;

    if (list->lastSelected && list->lastSelected != node)
        VN_unselectGrafnode(list, list->lastSelected);
    list->lastSelected = node;
}

// Adds the object of a new node to the scene. Returns false if the object was refused and its node was freed.
static bool addObject(VN_GrafList *list, __VN_GrafNode *node, bool select)
{
    bool isAccepted = true;
    switch (node->type) {
    case VN_GRAF_MODEL:
        return addModel(list, node, select);

    case VN_GRAF_CAMERA: {
        __VN_GrafNode *camera = splitInterest(list, node, VN_GRAF_CAMERA_INTEREST);
        if (camera)
            VN_edAddCamera(camera, node, VN_uniqueNameFlag);
        return camera != nullptr;
    }
    case VN_GRAF_SPOT: {
        __VN_GrafNode *spot = splitInterest(list, node, VN_GRAF_SPOT_INTEREST);
        if (!spot)
            return false;
        VN_edAddLight(spot, node);
        // The selection is settled here because VN_graflistAddData leaves out the interest of a
        // spot. With single selection the spot itself is selected and its interest isn't.
        if (select) {
            node->selected = list->multiSelect ? VN_SELECTED_NODE : VN_SELECTED_NOT;
            spot->selected = VN_SELECTED_NODE;
            replaceSingleSelection(list, spot);
        }
        return true;
    }
    case VN_GRAF_POINT:
    case VN_GRAF_INFINITE:
    case VN_GRAF_SUN:
        VN_edAddLight(node, /*interest=*/nullptr);
        return true;

    case VN_GRAF_MATERIAL:
        isAccepted = VN_edAddMaterial(node, VN_uniqueNameFlag, vn_materialOf(node));
        break;
    case VN_GRAF_TEXTURE2D:
        isAccepted = VN_edAddTexture2D(node, VN_uniqueNameFlag, vn_texture2DOf(node));
        break;
    case VN_GRAF_TEXTURE3D:
        isAccepted = VN_edAddTexture3D(node, VN_uniqueNameFlag);
        break;
    case VN_GRAF_WAVE:
        VN_edAddWave(node, /*wave=*/nullptr);
        break;
    default:
        break;
    }

    if (!isAccepted) {
        // The element of the object already has another node, so it must not be marked as deleted.
        unlinkNode(list, node);
        free(node);
    }
    return isAccepted;
}

// The node goes to the head of the list. For a camera or spot the result is the interest, and the
// object's own node comes next. If memory runs out or the object is refused, the result is null
// and its new nodes are gone from the list.
__VN_GrafNode *VN_graflistAddData(VN_GrafList *list, void *data, VN_GrafType type, int select)
{
    if (!list || (!data && vn_graftypeIsModel(type)))
        return nullptr;

    __VN_GrafNode *node = insertNode(list, /*after=*/nullptr, data, type, VN_grafnodeDefColor());
    if (!node)
        return nullptr;

    if (VN_glbSchem.useDefColours && !VN_glbSchem.loading && !vn_schematicNoRefreshFlag)
        VN_schemSetDefaultColor(node);
    if (select)
        node->selected = VN_SELECTED_NODE;
    if (!addObject(list, node, select))
        return nullptr;

    // addObject may have changed the type, so this tests what the node is now, not the `type` that
    // was passed.
    if (!vn_schematicNoRefreshFlag && node->type != VN_GRAF_CAMERA_INTEREST)
        VN_schematicAdjustNewNode(list, node);
    if (select && node->type != VN_GRAF_SPOT_INTEREST)
        replaceSingleSelection(list, node);

    VN_adjustGnFunc(node);
    vn_dopeRequest(VN_DOPE_NEW_SELECTION);
    if (list == vn_currentGrafList())
        vn_historyNoteNew(node);
    return node;
}

// A spot light has two elements: its own remains after that of its interest is freed.
static void freeLightElements(void *light)
{
    VN_ElemDict *dict = vn_currentDict();
    int index;
    // The search starts anew after each element, and the loop ends when none refers to the light
    // any more.
    while (dict && VN_addInDictionary &&
           (index = VN_elemdictFindElemByDelData(dict, chapters::lights, light)) >= 0)
        vn_elemdictFreeElement(dict, chapters::lights, index);
}

// Frees the node together with its model, curve, wave or light. The node must be out of its chain
// before, since its neighbours aren't changed here.
void VN_grafnodeDispose(__VN_GrafNode **node)
{
    if (!node || !*node)
        return;

    __VN_GrafNode *gone = *node;
    // A dropped node is still in the `left` of its list, which would free it a second time.
    for (VN_GrafList &list : VN_grafLists)
        list.left.erase(gone);
    VN_edGrafNodeSetDeleteFlag(gone, /*del=*/1, /*other=*/nullptr, /*freeSlot=*/1);

    if (__VN_Model *model = vn_modelOf(gone)) {
        VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    } else if (fcurve *curve = vn_curveOf(gone)) {
        VN_fcurveRemove(&curve);
    } else if (wave_list_struct *wave = vn_waveOf(gone)) {
        VN_waveDispose(&wave);
    } else if (light *lamp = vn_lightOf(gone)) {
        // The elements are found by the address of the light, so they go first.
        freeLightElements(lamp);
        VN_lightDispose(lamp);
    }

    free(gone);
    *node = nullptr;
}

// ---- Names

const char *VN_grafnodeGetName(__VN_GrafNode *node)
{
    // The result is the object's own string, not a copy: it must not be freed, nor kept beyond a
    // change of name. It is null for types that have no case here.
    if (!node || !node->data)
        return nullptr;
    if (vn_graftypeIsModel(node->type))
        return vn_modelOf(node)->name;
    if (vn_kindOfNode(node->type) == VN_CHAP_LIGHTS)
        return vn_lightOf(node)->name;

    switch (node->type) {
    case VN_GRAF_CAMERA:
    case VN_GRAF_CAMERA_INTEREST:
        return vn_cameraOf(node)->name;
    case VN_GRAF_WAVE:
        return vn_waveOf(node)->name;
    case VN_GRAF_SELECTION:
        return vn_selectionOf(node)->name;
    case VN_GRAF_MATERIAL:
        return vn_materialOf(node)->name;
    case VN_GRAF_TEXTURE2D:
        return vn_texture2DOf(node)->name;
    case VN_GRAF_TEXTURE3D:
        return vn_texture3DOf(node)->name;
    default:
        return nullptr;
    }
}

// Takes over `name` and frees it in each case, even if the node is null or of a type that isn't
// renamed here. It must therefore come from malloc or strdup.
void VN_grafnodeChangeName(__VN_GrafNode *node, char *name)
{
    char **owned = nullptr;
    if (node && node->data && name) {
        if (vn_graftypeIsModel(node->type))
            VN_modelChangeName(vn_modelOf(node), name);
        else if (node->type == VN_GRAF_CAMERA)
            owned = &vn_cameraOf(node)->name;
        else if (node->type == VN_GRAF_WAVE)
            owned = &vn_waveOf(node)->name;
        else if (node->type == VN_GRAF_SELECTION)
            owned = &vn_selectionOf(node)->name;
    }

    // The old name is freed before the new one is copied, so `name` must not be the object's
    // current string.
    if (owned) {
        free(*owned);
        *owned = strdup(name);
    }
    free(name);
}

// The cast holds for patch models alone, which VN_updateGnFunc tests before.
static void updatePatches(__VN_Model *model)
{
    int iterator = 0;
    while (void *patch = VN_modelNextDefGet(model, &iterator))
        VN_patchUpdateSurface(static_cast<VN_Patch *>(patch));
}

void VN_updateGnFunc(__VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    if (model && model->type == VN_MODELTYPE_PATCH)
        updatePatches(model);
}

// Covers the node and its whole branch: with an `nbSub` of 2, i runs from 0 to 2. The count is
// read once, since `node` moves on. A null node gives -1 and no round.
void VN_adjustGnFunc(__VN_GrafNode *node)
{
    const int last = node ? node->nbSub : -1;
    for (int i = 0; node && i <= last; ++i, node = node->next)
        VN_updateGnFunc(node);
}
