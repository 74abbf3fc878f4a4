// Gives every loaded object its node in the scene's graph list.

#include "core/model/graflist.h"

#include <stdio.h>
#include <string>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/model_internals.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"

namespace
{
// Built once per call of VN_graflistBuildFromElemDict and passed by const reference, so the
// helpers work on the same dictionary, graph list and index table. ids->id[kind] gives the chapter
// number that a kind has in this dictionary.
struct Load {
    VN_ElemDict *dict;
    VN_RelDict *rd;
    const VN_ChapIds *ids;
    VN_GrafList *list;
    bool isDescribed; // by a whole scene, which contains the display of nodes and all elements
};
} // namespace

// Accepts a null node, so callers can pass on the result of a search or an addition unchecked; the
// element then keeps the grafNode it had. Display state goes one way here, from the element to the
// node.
static void vn_graflistLinkElem(__VN_GrafNode *node, __VN_Elem *elem, bool copyDisplay)
{
    if (!node)
        return;

    elem->grafNode = node;
    if (copyDisplay) {
        node->colour = elem->colour;
        node->selected = static_cast<VN_SelectState>(elem->selState);
        node->display = elem->dispState;
    }
}

// The result can be null, so a caller that needs the node must check it. Without a whole scene,
// the node keeps the display state it was created with, because the element has none to offer.
static __VN_GrafNode *addNode(const Load &load, __VN_Elem *elem, VN_GrafType type, bool select = false)
{
    __VN_GrafNode *node = VN_graflistAddData(load.list, elem->data, type, select);
    vn_graflistLinkElem(node, elem, load.isDescribed);
    return node;
}

// Adds the missing elements of a model file that was loaded alone, since then only its root has an element.
static void vn_graflistAddModelBranch(const Load &load, __VN_GrafNode *root, int rootIndex)
{
    // Relies on the branch lying directly behind its root in the list. The bound is inclusive
    // because the root is counted too: with nbSub 2, three nodes are visited. The root fails the
    // father test, so it doesn't get a second element.
    __VN_GrafNode *node = root;
    for (int i = 0; i <= root->nbSub && node; ++i, node = node->next)
        if (__VN_Model *model = vn_modelOf(node); model && model->father)
            VN_edAddModel(model, node, /*rename=*/0);

    const int models = load.ids->id[VN_CHAP_MODELS];
    // The new elements must be in the hierarchy info before the prefix and the share state are
    // passed down from the root.
    VN_elemdictUpdateHierInfo(load.dict, models, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK);
    const __VN_Elem *elem = VN_elemdictGetElem(load.dict, models, rootIndex);
    // A copy, so that the text doesn't depend on the root's list node while the prefixes of the
    // branch are being set. A missing prefix and an empty one are both passed on as null.
    const std::string prefix = elem && elem->listNode && elem->listNode->prefix ? elem->listNode->prefix : "";
    VN_elemdictPropagatePrfxAndShare(load.dict, models, rootIndex, prefix.empty() ? nullptr : prefix.c_str(),
                                     elem ? elem->shared : 0);
    VN_dbConvertModelInternals2DB(vn_modelOf(root), /*force=*/0);
}

static void addModel(const Load &load, __VN_Elem *elem)
{
    // Only roots get a node here. A model with a father is left to the second loop of
    // VN_graflistBuildFromElemDict, which runs when the nodes of all roots exist.
    __VN_Model *model = vn_modelOf(elem);
    if (!model || model->father)
        return;

    __VN_GrafNode *node = addNode(load, elem, VN_GRAF_MODEL, /*select=*/VN_cusReadingAnimModel());
    VN_modelUpdateDependency(model, nullptr);
    if (node && !load.isDescribed) {
        // Scoped to this block, so that the setting covers just the adding of the branch's
        // elements.
        const TemporaryValue addsElements(VN_addInDictionary, 1);
        vn_graflistAddModelBranch(load, node, elem->index);
    }
}

// Adds the element of a camera or light whose interest was loaded alone.
static void addCompanion(const Load &load, VN_ChapKind kind, const __VN_Elem *interest, __VN_GrafNode *node,
                         const char *name, int relation)
{
    // A null node means that there is no object to describe, so no list node is allocated and
    // nothing is added.
    VN_DbListNode *listNode = node ? VN_dbListNodeAllocate() : nullptr;
    if (!listNode)
        return;

    const int chapter = load.ids->id[kind];
    // The copied information comes from the interest, so the companion's own name has to be set
    // after it.
    VN_dbListNodeCopyInfo(interest->listNode, listNode);
    vn_dbListNodeSetName(listNode, name);
    const int index =
        VN_elemdictAddElem(load.dict, chapter, listNode, node->data, node, /*sceneId=*/0, /*dscId=*/0);
    // The relation leads from the new element to the interest, which makes the interest the
    // parent. The hierarchy info is updated afterwards, as it is derived from this relation.
    VN_elemdictAddRelation(load.dict, load.rd, index, interest->index, relation);
    VN_elemdictUpdateHierInfo(load.dict, chapter, VN_RELGR_TRANSFO, relation);
}

// The scene's own camera has nodes already. Other cameras get one here.
static void linkCamera(const Load &load, __VN_Elem *elem)
{
    // A camera and its interest are two elements with the same camera as data. The interest is the
    // parent, so level 0 identifies it, and the node type tells their nodes apart.
    const bool isInterest = elem->hierLevel == 0;
    // An element that was read without data stands for the scene's own camera.
    if (!elem->data)
        elem->data = VN_procData->camera;
    VN_Camera *camera = vn_cameraOf(elem);
    // The search comes first so that the second element of a pair doesn't add the same camera
    // again.
    if (camera && !VN_findGlData(load.list, camera, VN_GRAF_CAMERA))
        VN_graflistAddData(load.list, camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    if (!elem->grafNode)
        vn_graflistLinkElem(
            VN_findGlData(load.list, camera, isInterest ? VN_GRAF_CAMERA_INTEREST : VN_GRAF_CAMERA), elem,
            load.isDescribed);
    // An interest that came without a scene has no camera element beside it, so one is made from
    // the camera's node.
    if (isInterest && !load.isDescribed)
        addCompanion(load, VN_CHAP_CAMERAS, elem, VN_findGlData(load.list, camera, VN_GRAF_CAMERA), "Camera",
                     VN_REL_CAMERA_PAIR);
}

// Lights were added to the graph list when they were read.
static void linkLight(const Load &load, __VN_Elem *elem)
{
    light *lig = vn_lightOf(elem);
    if (!lig)
        return;

    // Both elements of a spot share one light, whose type is the spot's. The type is changed for
    // the element at level 0, so that the search below finds the interest's node instead of the
    // spot's.
    VN_GrafType type = VN_lightGetGrafType(lig);
    if (type == VN_GRAF_SPOT && elem->hierLevel == 0)
        type = VN_GRAF_SPOT_INTEREST;
    else if (type == VN_GRAF_SPOT && load.isDescribed)
        snprintf(lig->name, sizeof lig->name, "%s", elem->listNode->name ? elem->listNode->name : "");
    // The light has room for one index. The interest must not write it, or it would replace that
    // of the spot, depending on which element comes later.
    if (type != VN_GRAF_SPOT_INTEREST)
        lig->elemIndex = elem->index;

    __VN_GrafNode *node = VN_findGlData(load.list, lig, type);
    vn_graflistLinkElem(node, elem, load.isDescribed);
    if (node && type == VN_GRAF_SPOT_INTEREST && !load.isDescribed)
        addCompanion(load, VN_CHAP_LIGHTS, elem, VN_findGlData(load.list, lig, VN_GRAF_SPOT), "Spot",
                     VN_REL_LIGHT_PAIR);
}

static void addMaterial(const Load &load, __VN_Elem *elem)
{
    addNode(load, elem, VN_GRAF_MATERIAL);
    if (__VN_Material *material = vn_materialOf(elem)) {
        // The element's index serves as the id, so it differs between the materials of the
        // chapter.
        material->dirty = 1;
        material->glId = elem->index;
    }
}

static void addTexture(const Load &load, __VN_Elem *elem)
{
    addNode(load, elem, VN_GRAF_TEXTURE2D);
    if (__VN_LclMap *texture = vn_texture2DOf(elem)) {
        // A name that was read with the texture has priority; the description only fills a gap.
        if (!texture->name)
            VN_strSet(&texture->name, elem->listNode->name);
        constexpr uint16_t readPicture = 1, updateCoordinates = 2, define = 4;
        // All three bits are set, which gives 7, so a newly loaded texture requests every one of
        // these steps.
        texture->glUpdate = readPicture | updateCoordinates | define;
        texture->glTexId = elem->index;
    }
}

static void addObject(const Load &load, VN_ChapKind kind, __VN_Elem *elem)
{
    // Kinds without a case need no node and are ignored, including the last kind, which the caller
    // also uses for chapters it can't identify.
    switch (kind) {
    case VN_CHAP_MODELS:
        return addModel(load, elem);
    case VN_CHAP_CAMERAS:
        return linkCamera(load, elem);
    case VN_CHAP_LIGHTS:
        return linkLight(load, elem);
    case VN_CHAP_MATERIALS:
        return addMaterial(load, elem);
    case VN_CHAP_TEXTURES2D:
        return addTexture(load, elem);
    case VN_CHAP_SCENES:
        if (elem->index == 0) // other scenes are removed later by VN_elemdictRemoveAllSubScenes
            addNode(load, elem, VN_GRAF_SCENE);
        break;
    case VN_CHAP_NSELECTIONS:
        addNode(load, elem, VN_GRAF_SELECTION);
        break;
    case VN_CHAP_TEXTURES3D:
        addNode(load, elem, VN_GRAF_TEXTURE3D);
        break;
    case VN_CHAP_ANIMATION:
        addNode(load, elem, VN_GRAF_ANIMATION);
        break;
    case VN_CHAP_WAVES:
        // Waves are only looked up, not added. The search goes by the data pointer, so an element
        // without data can't be matched.
        if (elem->data)
            vn_graflistLinkElem(VN_findGlData(load.list, elem->data, VN_GRAF_WAVE), elem, load.isDescribed);
        break;
    default:
        break;
    }
}

// Works in two passes: the first gives nodes to independent objects and root models, the second
// links the sub-models to nodes that came with their roots. The list is created if there is none
// yet.
void VN_graflistBuildFromElemDict(VN_ElemDict *dict, VN_RelDict *rd, const VN_ChapIds *ids, int wholeScene)
{
    if (VN_nbGrafLists == 0)
        VN_grafListCreate();
    const Load load = {dict, rd, ids, vn_currentGrafList(), wholeScene != 0};
    if (!dict || !load.list)
        return;

    for (int chapter = 0; chapter < dict->nbChapters; ++chapter) {
        // Inverts the index table. If no earlier kind has this chapter, the search stops at the
        // last kind instead of reading past the table.
        int kind = 0;
        while (kind < VN_CHAP_SPREADSHEET_SETUP && ids->id[kind] != chapter) // the last kind
            ++kind;
        // Elements that were in the dictionary before this load have their nodes already and are
        // left alone.
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter]))
            if (elem->isNew == VN_ELEM_LOADING)
                addObject(load, static_cast<VN_ChapKind>(kind), elem);
    }

    // The nodes of sub-models were added with their root.
    constexpr bool copyDisplay = true;
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[ids->id[VN_CHAP_MODELS]])) {
        __VN_Model *model = vn_modelOf(elem);
        // The model pointer alone identifies the node, so any node type is accepted. Here the
        // display state is copied even without a whole scene.
        if (elem->isNew == VN_ELEM_LOADING && model && model->father)
            vn_graflistLinkElem(VN_findGlData(load.list, model, VN_GRAF_ANY), elem, copyDisplay);
    }
}
