// Copies states of objects to their elements before a save, a list or a render: whether they have changed, are
// selected, and how the views display them.

#include "core/database/sceneelem.h"

#include <string.h>

#include "core/anim/element_anim.h"
#include "core/anim/updlist/resting.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scenefile/load_steps.h"
#include "core/database/spreadsheet.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/udf.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"

// Carries state from models, graph nodes and spreadsheets to the elements of the dictionary.
// Change marks spread from a model to its materials and textures and are then gathered in the root
// of each hierarchy. vn_edResetDirtyFlags goes the other way: it clears the objects' marks where
// the element is no longer dirty, so the elements must have been reset before. Selection and
// display are copied from the nodes, and parts without a node take the selection of their model.
template <class Visit>
static void forEachModelNode(Visit visit)
{
    const VN_GrafList *list = vn_currentGrafList();
    for (__VN_GrafNode *node : vn_nodes(list))
        if (__VN_Model *model = vn_modelOf(node))
            visit(node, model);
}

// Dirty flags

static void markDirty(__VN_Elem *elem, uint32_t changes)
{
    // Marks are added to those already there. Objects without an element are skipped.
    if (elem)
        elem->dirty |= static_cast<int32_t>(changes);
}

static void markTextures(__VN_LclMap *first, __VN_Texture3D *solid, uint32_t changes)
{
    for (__VN_LclMap *texture = first; texture; texture = texture->next)
        markDirty(vn_elementOf(texture), changes);
    if (solid)
        markDirty(vn_elementOf(solid), changes);
}

// Some commands only mark the model when its appearance changes. The change may be in its materials or textures, so
// these are also written, and compared as after a load.
static void markModel(__VN_Model *model)
{
    // The model's own element gets the marks as they are, whatever they concern.
    markDirty(vn_elementOf(model), model->changed);

    // If only VN_CHANGED_MATERIALS is set, materials becomes vn_dirtySinceLoad and textures 0. The
    // material elements are then marked, while the calls for textures add nothing.
    const uint32_t materials = model->changed & VN_CHANGED_MATERIALS ? vn_dirtySinceLoad : 0;
    const uint32_t textures = model->changed & VN_CHANGED_TEXTURES ? vn_dirtySinceLoad : 0;
    if (!materials && !textures)
        return;

    markTextures(model->txt, model->txt3D, textures);
    for (int i = 0; i < model->nbMtrl; ++i)
        if (__VN_Material *material = model->mtrl[i]) {
            markDirty(vn_elementOf(material), materials);
            markTextures(material->texture2D, material->texture3D, textures);
        }
}

// A hierarchy is saved in the file of its root, so roots get the marks of their descendants.
static void markRoots(VN_ElemDict *dict)
{
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::models])) {
        // Level 0 means that the element has no parent. Elements further down keep their own
        // marks.
        if (elem->hierLevel != 0)
            continue;
        int32_t dirty = 0;
        for (const VN_TreeElem &node : vn_elemdictTree(dict, elem))
            dirty |= node.elem->dirty;
        // If the hierarchy has no marks beyond vn_dirtySinceLoad, the root keeps them, so it can
        // still be compared. A single other bit anywhere below makes the root plainly dirty with
        // 1, and the finer marks are dropped.
        elem->dirty = (dirty & ~vn_dirtySinceLoad) ? 1 : dirty;
    }
}

// Names the chapters whose elements vn_edGetDirtyFlags marks without looking for a change. A new
// chapter that nothing else marks as changed has to be added here.
bool vn_edIsAlwaysDirty(int chapter)
{
    for (const VN_ChapKind kind :
         {VN_CHAP_ANIMATION, VN_CHAP_CLUSTERS, VN_CHAP_SHAPES, VN_CHAP_LATTICES, VN_CHAP_CAMERAS,
          VN_CHAP_LIGHTS, VN_CHAP_SETUP_VANT, VN_CHAP_SETUP_CHANNELS, VN_CHAP_SETUP_FLOCK, VN_CHAP_WAVES,
          VN_CHAP_EXPRESSIONS})
        if (VN_cid.id[kind] == chapter)
            return true;
    return false;
}

void vn_edGetDirtyFlags(VN_ElemDict *dict)
{
    if (!dict)
        return;

    // The models must be marked before the roots, which collect what is on the elements at that
    // moment.
    forEachModelNode([](__VN_GrafNode *, __VN_Model *model) { markModel(model); });
    markRoots(dict);
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::spreadsheets])) {
        if (elem->data)
            elem->dirty |= vn_spreadsheetOf(elem)->modified;
    }

    // Goes through the slots by number instead of vn_liveElements, so the mark doesn't depend on
    // whether an element is live.
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        if (vn_edIsAlwaysDirty(chapter))
            for (int i = 0; i < dict->chapters[chapter].nbElems; ++i)
                dict->chapters[chapter].elems[i]->dirty = 1;
}

void vn_edResetDirtyFlags()
{
    forEachModelNode([](const __VN_GrafNode *, __VN_Model *model) {
        const __VN_Elem *elem = vn_elementOf(model);
        // A model whose element is still dirty keeps its changes, so they are found again the next
        // time. Without an element there is nothing to write, and the changes are dropped.
        if (!elem || !elem->dirty)
            model->changed = 0;
    });

    VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return;
    for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapters::spreadsheets])) {
        VN_SprdSetup *setup = vn_spreadsheetOf(elem);
        if (setup && !elem->dirty) {
            setup->modified = 0;
            setup->saved = 1;
        }
    }
}

// Selection

// Shapes, clusters and lattices have no node, so they are selected together with their model.
static __VN_Elem *selectedWith(VN_ElemDict *dict, int chapter, __VN_Elem *elem)
{
    // Lattices are listed twice because either of two relations may lead to their model.
    static const struct {
        VN_ChapKind kind;
        int relation;
    } parts[] = {{VN_CHAP_SHAPES, VN_REL_SHAPE_ANIMATION},
                 {VN_CHAP_CLUSTERS, VN_REL_MODEL_CLUSTER},
                 {VN_CHAP_LATTICES, VN_REL_NODE_LATTICE},
                 {VN_CHAP_LATTICES, VN_REL_BRANCH_LATTICE}};

    bool isPart = false;
    // The loop goes on after a match without an owner. A branch lattice finds nobody through
    // VN_REL_NODE_LATTICE in the third entry, then its model through VN_REL_BRANCH_LATTICE in the
    // fourth.
    for (const auto &part : parts)
        if (chapter == VN_cid.id[part.kind]) {
            isPart = true;
            const std::vector<__VN_Elem *> owners =
                vn_relationSources(dict, elem, VN_RELGR_PARAM, part.relation, chapters::models);
            if (!owners.empty())
                return owners.front();
        }
    // A part without a model gives null rather than itself, since it has no node that could be
    // selected.
    return isPart ? nullptr : elem;
}

void VN_edGetSelectedElements(VN_ElemDict *dict)
{
    for (int chapter = 0; dict && chapter < dict->nbChapters; ++chapter)
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter])) {
            // A part without a model keeps the value it had. An element without a node counts as
            // not selected.
            if (const __VN_Elem *shown = selectedWith(dict, chapter, elem))
                elem->selected = shown->grafNode ? shown->grafNode->selected : VN_SELECTED_NOT;
        }
}

// Reads the values stored by VN_edGetSelectedElements, so that must run first. Parts count one by
// one: two shapes of one selected model give 2.
int VN_edCountSelectedElemInChap(VN_ElemDict *dict, int chapter)
{
    int count = 0;
    if (dict && chapter >= 0 && chapter < dict->nbChapters)
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter])) {
            const __VN_Elem *shown = selectedWith(dict, chapter, elem);
            count += shown && shown->selected;
        }
    return count;
}

void VN_dictUnselectAllChapterElems(VN_ElemDict *dict, int chapter)
{
    if (dict && chapter >= 0 && chapter < dict->nbChapters)
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter])) {
            // Clears the state on the elements alone. The nodes keep their selection, so the next
            // VN_edGetElementsGrafNodeInfo brings it back.
            elem->selState = VN_SELECTED_NOT;
        }
}

// Display and placement

static void storePlacement(VN_ElemDict *dict, __VN_Elem *elem, __VN_Model *model)
{
    elem->hasSrt = 1;
    // The order is scale, rotation, translation, as three vectors in a row. They are copied as one
    // block, so the assertion stops the build if the sizes ever differ.
    const VN_Vector values[] = {model->scal, model->vrot, vn_usersTranslation(dict, model)};
    static_assert(sizeof values == sizeof elem->srt);
    memcpy(elem->srt, values, sizeof values);
}

void VN_edGetElementsGrafNodeInfo(VN_ElemDict *dict)
{
    for (int chapter = 0; dict && chapter < dict->nbChapters; ++chapter)
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter])) {
            // Elements without a node keep the states they had.
            if (const __VN_GrafNode *node = elem->grafNode) {
                elem->selState = node->selected;
                elem->dispState = node->display;
                elem->colour = node->colour;
            }
            if (chapter == chapters::models && elem->data && vn_isPlacedByScene(elem))
                storePlacement(dict, elem, vn_modelOf(elem));
        }
}

// Structure keys

void VN_edHierWorkFlagSet(VN_ElemDict *dict, int chapter, int root, float start, float end)
{
    // A bad chapter returns before the clearing below, so flags from an earlier call survive it.
    if (!dict || chapter < 0 || chapter >= dict->nbChapters)
        return;

    // Clears the flags in every chapter, not just the given one, so that afterwards they show the
    // result of this call alone.
    for (int i = 0; i < dict->nbChapters; ++i)
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[i])) {
            if (elem->grafNode)
                elem->workFlag = 0;
        }

    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter])) {
        // The cheap tests for node and root come first, so the curves are searched only for
        // members of this hierarchy.
        if (elem->grafNode && elem->hierRoot == root &&
            VN_elemdictActiveFcvOper(dict, elem, chapter, elem->index, VN_FCVOPER_HAS_STRUCTURE_KEY,
                                     /*function=*/nullptr, start, end))
            elem->workFlag = 1;
    }
}
