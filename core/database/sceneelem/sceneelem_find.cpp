// Finds the element of an object or of its graph node.

#include "core/database/sceneelem.h"

#include "core/anim/path/path_item.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/deform/cluster.h"
#include "core/matter/udf.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/model.h"

// Translates between objects, graph nodes, chapters and element indices by searching the current
// dictionary. Many lookups go through findObject, which compares the object's address within one
// chapter. Models are found through the index stored in model->elem, which is renewed when it no
// longer fits. A camera or light shares its object with its interest, so these lookups prefer the
// interest, and VN_elemdictFindTrueElemFromGrafNode steps back to the owner where the node asks
// for it.
int VN_dbGrafType2Chapter(VN_GrafType type)
{
    const VN_ChapKind kind = vn_kindOfNode(type);
    return VN_cid.id[kind == VN_NO_KIND ? VN_CHAP_MODELS : kind];
}

VN_GrafType VN_dbChapter2GrafType(int chapter, int index)
{
    // An element that is missing or has no node gives VN_GRAF_ANY, so this value doesn't tell the
    // two cases apart.
    const __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), chapter, index);
    return elem && elem->grafNode ? elem->grafNode->type : VN_GRAF_ANY;
}

int VN_relGetConsRelFromGrafType(VN_GrafType type)
{
    // Types without a path kind give -1, as waves do.
    const VN_PathKind *kind = type == VN_GRAF_WAVE ? nullptr : vn_pathKind(type); // a wave isn't constrained
    return kind ? kind->constraint : -1;
}

static __VN_Elem *findObject(VN_ChapKind kind, void *object, int *index)
{
    return VN_elemdictGetElemFromData(vn_currentDict(), VN_cid.id[kind], object, index);
}

// Whether the index that a model stores may still be valid. Its slot may have been given to another model. Models in an
// expanded instance use the elements of their masters.
static bool keepsIndex(VN_ElemDict *dict, const __VN_Model *model)
{
    if (model->elem < 0)
        return false;
    const __VN_Elem *elem = VN_elemdictGetElem(dict, chapters::models, model->elem);
    // If a model stores 7 and slot 7 now holds another model, the index is rejected and searched
    // again. It is kept if the slot is empty or the model shares geometry, since its element then
    // rightly has another object.
    return !elem || !elem->data || elem->data.object == model || (model->flags & VN_MARK_SHARES_GEOMETRY);
}

// Has a side effect: a new search result is stored in the model. Without a model or dictionary,
// index isn't written.
__VN_Elem *VN_edGetElemFromModel(__VN_Model *model, int *index)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!model || !dict)
        return nullptr;

    if (!keepsIndex(dict, model))
        model->elem = VN_elemdictFindElemByData(dict, chapters::models, model);
    if (index)
        *index = model->elem;
    return VN_elemdictGetElem(dict, chapters::models, model->elem);
}

int vn_edModelIndex(__VN_Model *model)
{
    // Starts at -1 because the lookup may return without writing it. The lookup can also report a
    // stored index whose slot is empty, so the element decides whether the index counts.
    int index = -1;
    return VN_edGetElemFromModel(model, &index) ? index : -1;
}

// Returns the interest's element if there is one, whichever of the two comes first in the chapter.
static __VN_Elem *findPair(VN_ChapKind kind, int relation, void *object, int *index)
{
    // index first receives the element found by address, and the search for the interest may then
    // replace it. If that element is the interest already, no further one follows and it is
    // returned itself.
    __VN_Elem *elem = findObject(kind, object, index);
    __VN_Elem *interest = VN_elemdictFindRelatedElem(vn_currentDict(), elem, VN_FORWARD, VN_RELGR_TRANSFO,
                                                     relation, VN_cid.id[kind], nullptr, index);
    return interest ? interest : elem;
}

__VN_Elem *VN_edGetElemFromCamera(VN_Camera *camera, int *index)
{
    return findPair(VN_CHAP_CAMERAS, VN_REL_CAMERA_PAIR, camera, index);
}

__VN_Elem *VN_edGetElemFromLight(light *lig, int *index)
{
    return findPair(VN_CHAP_LIGHTS, VN_REL_LIGHT_PAIR, lig, index);
}

__VN_Elem *VN_edGetElemFromMaterial(__VN_Material *material, int *index)
{
    return findObject(VN_CHAP_MATERIALS, material, index);
}

__VN_Elem *VN_edGetElemFromTexture2D(__VN_LclMap *texture, int *index)
{
    return findObject(VN_CHAP_TEXTURES2D, texture, index);
}

__VN_Elem *VN_edGetElemFromTexture3D(__VN_Texture3D *texture, int *index)
{
    return findObject(VN_CHAP_TEXTURES3D, texture, index);
}

__VN_Elem *VN_edGetElemFromWave(wave_list_struct *wave, int *index)
{
    return findObject(VN_CHAP_WAVES, wave, index);
}

__VN_Elem *VN_edGetElemFromShape(__VN_Model *model, int *index)
{
    return findObject(VN_CHAP_SHAPES, model, index);
}

__VN_Elem *VN_edGetElemFromCluster(kluster *cluster, int *index)
{
    return findObject(VN_CHAP_CLUSTERS, cluster, index);
}

__VN_Elem *VN_edGetElemFromNSelection(VN_NamedSelection *selection, int *index)
{
    return findObject(VN_CHAP_NSELECTIONS, selection, index);
}

__VN_Elem *VN_edGetElemFromAnimFile(void *data, int *index)
{
    return findObject(VN_CHAP_ANIMATION, data, index);
}

__VN_Elem *VN_edGetElemFromUDF(__VN_UDF *shader, int *index)
{
    // Shaders are spread over several chapters, so the shader's own chapterId says where to
    // search.
    return shader ? VN_elemdictGetElemFromData(vn_currentDict(), shader->chapterId, shader, index) : nullptr;
}

__VN_Elem *VN_edGetElemFromLattice(__VN_Model *model, int branch, int *index)
{
    if (!model)
        return nullptr;

    // A nonzero branch selects the branch lattices, zero the node lattices. The first lattice
    // identifies the set, so an empty set has no element and index isn't written.
    VN_Lattice **lattices = branch ? model->branchLat : model->nodeLat;
    const int count = branch ? model->nbBranchLat : model->nbNodeLat;
    return lattices && count > 0 ? findObject(VN_CHAP_LATTICES, lattices[0], index) : nullptr;
}

__VN_Elem *vn_elementOf(void *object, int chapter)
{
    // These three chapters need the typed lookups, which handle stored indices and interests. The
    // casts rely on the object really being of the chapter's type.
    if (chapter == chapters::models)
        return vn_elementOf(static_cast<__VN_Model *>(object));
    if (chapter == chapters::cameras)
        return vn_elementOf(static_cast<VN_Camera *>(object));
    if (chapter == chapters::lights)
        return vn_elementOf(static_cast<light *>(object));
    return VN_elemdictGetElemFromData(vn_currentDict(), chapter, object, nullptr);
}

__VN_Elem *VN_edGetElemFromScene(int *index)
{
    return VN_elemdictGetElemFromScene(vn_currentDict(), index);
}

__VN_Elem *VN_elemdictFindElemFromGrafNode(__VN_GrafNode *node, int *chapter, int *index)
{
    if (!node)
        return nullptr;

    // The scene's element is fetched without using the node's data, so its node type is handled
    // apart from the others.
    VN_ChapKind kind = node->type == VN_GRAF_SCENE ? VN_CHAP_SCENES : vn_kindOfNode(node->type);
    if (kind == VN_CHAP_PICTURES)
        kind = VN_NO_KIND; // pictures and curves are found in other ways
    const int chapterIndex = kind == VN_NO_KIND ? -1 : VN_cid.id[kind];
    __VN_Elem *elem = kind == VN_CHAP_SCENES ? VN_edGetElemFromScene(nullptr)
                      : kind != VN_NO_KIND   ? vn_elementOf(node->data, chapterIndex)
                                             : nullptr;

    // The chapter is reported even if no element is found in it. Both outputs stay untouched only
    // when the node is null.
    if (chapter)
        *chapter = chapterIndex;
    if (index)
        *index = vn_indexOf(elem);
    return elem;
}

// Tells a camera or light from its interest, which the plain lookup doesn't. Say a camera has
// element 4 and its interest 5: the plain lookup gives 5 for both nodes, and here the camera's
// node is turned back to 4 while the interest's node keeps 5.
__VN_Elem *VN_elemdictFindTrueElemFromGrafNode(__VN_GrafNode *node, int *chapter, int *index)
{
    // Local variables are needed because the caller may pass null for either output.
    int chapterIndex = -1, elemIndex = -1;
    __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapterIndex, &elemIndex);
    if (elem && node->type == VN_GRAF_CAMERA)
        elemIndex = VN_edGetCamFromCamInt(elemIndex);
    else if (elem && node->type == VN_GRAF_SPOT)
        elemIndex = VN_edGetLigFromLigInt(elemIndex);

    if (node && chapter)
        *chapter = chapterIndex;
    if (node && index)
        *index = elemIndex;
    return elem ? VN_elemdictGetElem(vn_currentDict(), chapterIndex, elemIndex) : nullptr;
}

// The index of the camera or light to which this interest belongs.
static int ownerOfInterest(VN_ChapKind kind, int relation, int index)
{
    VN_ElemDict *dict = vn_currentDict();
    const int chapter = VN_cid.id[kind];
    // index is read to get the interest before the search can overwrite it with the owner's. If no
    // owner is found, the given index is the result, so passing a camera or light itself does no
    // harm.
    VN_elemdictFindRelatedElem(dict, VN_elemdictGetElem(dict, chapter, index), VN_BACKWARD, VN_RELGR_TRANSFO,
                               relation, chapter, nullptr, &index);
    return index;
}

int VN_edGetCamFromCamInt(int index)
{
    return ownerOfInterest(VN_CHAP_CAMERAS, VN_REL_CAMERA_PAIR, index);
}

int VN_edGetLigFromLigInt(int index)
{
    return ownerOfInterest(VN_CHAP_LIGHTS, VN_REL_LIGHT_PAIR, index);
}

int VN_edGetMdlFromLat(int index)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *lattice = VN_elemdictGetElem(dict, chapters::lattices, index);
    int model = -1;
    // A lattice hangs on its model by one of two relations. The first that leads to a model ends
    // the search, and -1 remains if neither does.
    for (const int relation : {VN_REL_NODE_LATTICE, VN_REL_BRANCH_LATTICE})
        if (VN_elemdictFindRelatedElem(dict, lattice, VN_BACKWARD, VN_RELGR_PARAM, relation, chapters::models,
                                       nullptr, &model))
            break;

    return model;
}

kluster *VN_edGetClusterFromModel(__VN_Elem *modelElem, int clusterIndex)
{
    const __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), chapters::clusters, clusterIndex);
    const __VN_Model *model = vn_modelOf(modelElem);
    if (!elem || elem->deleteState != VN_ELEM_LIVE || !model)
        return nullptr;

    // The cluster must be in this model's own list. A live cluster of another model gives null, as
    // does one whose element is deleted.
    kluster *cluster = model->klusters;
    while (cluster && elem->data.object != cluster)
        cluster = cluster->next;

    return cluster;
}

__VN_Elem *VN_edFindSon(__VN_Elem *elem)
{
    return VN_elemdictFindSon(vn_currentDict(), elem);
}

__VN_Elem *VN_edFindNextSon(__VN_Elem *elem)
{
    return VN_elemdictFindNextSon(vn_currentDict(), elem);
}

void VN_elemdictUpdateModelHierarchy(VN_ElemDict *dict)
{
    if (!dict)
        return;

    // The hierarchy is read anew from the parent links before sorting, which would otherwise work
    // with the old structure.
    VN_elemdictUpdateHierInfo(dict, chapters::models, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK);
    VN_elemdictSortHierElements(dict, chapters::models);
}
