// Creates the elements of new objects, with name, object, graph node, and the relation to the owner.

#include "core/database/sceneelem.h"

#include <algorithm>
#include <stdlib.h>
#include <string.h>
#include <string>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/settings.h"
#include "core/deform/cluster.h"
#include "core/deform/wave.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/schematic.h"
#include "core/system/text.h"
#include "core/system/thread.h"

// While this is 0, the functions that add objects leave the dictionary alone. VN_elemdictAddModel
// then still looks up the model's element, and VN_elemdictReplaceModel doesn't depend on this
// switch.
int32_t VN_addInDictionary = 1;

// The thread's dictionary, or null if nothing is to be added.
static VN_ElemDict *dictionaryToFill()
{
    return VN_addInDictionary ? vn_currentDict() : nullptr;
}

// Returns the index of the new element, which callers store in the object or use for relations.
// The name is used as given, so it has to be made unique before.
static int addElement(VN_ElemDict *dict, VN_ChapKind kind, const char *prefix, const char *name, void *object,
                      __VN_GrafNode *node)
{
    return VN_elemdictAddElem(dict, VN_cid.id[kind], vn_dbListNodeNamed(prefix, name), object, node,
                              /*sceneId=*/0,
                              /*dscId=*/0);
}

// The direction depends on the type. A model is the source and its father the destination, and a
// camera or light is the source for its interest. For clusters, shapes and lattices the model is
// the source.
static void relate(VN_ElemDict *dict, int source, int dest, int id)
{
    VN_elemdictAddRelation(dict, &VN_RD, source, dest, id);
}

// Gives an object a name that is free in its chapter. The object owns its name.
static void makeUnique(VN_ElemDict *dict, VN_ChapKind kind, char **name, const char *base)
{
    // The base may be the object's present name, since the new name is worked out before the old
    // one is replaced.
    VN_strSet(name, VN_elemdictGetNewName(dict, VN_cid.id[kind], base));
}

// The same for a name of fixed size, which may be cut. The returned name isn't cut, and is used for the element.
template <size_t size>
static std::string makeUnique(VN_ElemDict *dict, VN_ChapKind kind, char (&name)[size])
{
    const std::string uniqueName = VN_elemdictGetNewName(dict, VN_cid.id[kind], name);
    // At most size - 1 characters fit before the final zero. With a size of 8, "Material12"
    // becomes "Materia" in the object, while the element keeps the full name. Two objects can thus
    // have the same cut name although their elements differ.
    snprintf(name, size, "%s", uniqueName.c_str());
    return uniqueName;
}

// Models

int VN_elemdictAddModel(VN_ElemDict *dict, __VN_Model *model, __VN_GrafNode *node, int rename)
{
    if (!dict || !model)
        return -1;

    // The model may have an element from before, so its index is refreshed by a search instead of
    // being left stale.
    if (!VN_addInDictionary)
        return model->elem = VN_elemdictFindElemByData(dict, chapters::models, model);

    // Comes before the element is added, because the element takes its name from the model.
    if (rename)
        VN_modelChangeName(model, VN_elemdictGetNewName(dict, chapters::models, model->name));
    model->elem = addElement(dict, VN_CHAP_MODELS, /*prefix=*/nullptr, model->name, model, node);
    // The father is searched for in the same dictionary, so fathers have to be added before their
    // sons.
    if (model->father)
        relate(dict, model->elem, VN_elemdictFindElemByData(dict, chapters::models, model->father),
               VN_REL_PARENT_LINK);

    return model->elem;
}

void VN_edAddModel(__VN_Model *model, __VN_GrafNode *node, int rename)
{
    VN_elemdictAddModel(vn_currentDict(), model, node, rename);
}

void VN_elemdictReplaceModel(VN_ElemDict *dict, int index, __VN_Model *model, int rename)
{
    __VN_Elem *elem = VN_elemdictGetElem(dict, chapters::models, index);
    if (!elem || !model)
        return;

    if (rename)
        VN_modelChangeName(model, VN_elemdictGetNewName(dict, chapters::models, model->name));
    // The element keeps its index, so relations that refer to it by index now apply to the new
    // model. Its name, the model's index and the data pointer have to change together. The
    // replaced model is not freed here.
    vn_dbListNodeSetName(elem->listNode, model->name);
    model->elem = index;
    elem->data = model;
}

// Cameras and lights

// Gives the interest an element of its own, which is the parent of the pair.
static int addInterest(VN_ElemDict *dict, VN_ChapKind kind, const char *base, __VN_GrafNode *interest,
                       int object, int relation)
{
    const int chapter = VN_cid.id[kind];
    // The base is made free in the chapter of the camera or light itself, since both elements of a
    // pair are in the same chapter.
    const int index = addElement(dict, kind, /*prefix=*/nullptr, VN_elemdictGetNewName(dict, chapter, base),
                                 interest->data, interest);
    relate(dict, object, index, relation);
    // Has to follow the new relation, because the hierarchy is derived from relations of this
    // type.
    VN_elemdictUpdateHierInfo(dict, chapter, VN_RELGR_TRANSFO, relation);

    return index;
}

void VN_edAddCamera(__VN_GrafNode *node, __VN_GrafNode *interest, int rename)
{
    VN_ElemDict *dict = dictionaryToFill();
    VN_Camera *camera = vn_cameraOf(node);
    // Only the current camera of the thread is added, and only together with an interest. A light
    // can do without one.
    if (!dict || !interest || !camera || camera != VN_procData->camera)
        return;

    // The new name is built from "Camera", whatever the camera was called before.
    if (rename)
        makeUnique(dict, VN_CHAP_CAMERAS, &camera->name, "Camera");
    const int index = addElement(dict, VN_CHAP_CAMERAS, /*prefix=*/nullptr, camera->name, camera, node);
    const int interestIndex =
        addInterest(dict, VN_CHAP_CAMERAS, "cam_int", interest, index, VN_REL_CAMERA_PAIR);

    // The schematic view shows the camera below its interest or to the right of it.
    __VN_Elem *elem = VN_elemdictGetElem(dict, chapters::cameras, index);
    __VN_Elem *interestElem = VN_elemdictGetElem(dict, chapters::cameras, interestIndex);
    if (elem && interestElem) {
        const bool isVertical = VN_glbSchem.growsRight == 0;
        // The interest is the origin of the pair. The camera is placed 2 below it if the view
        // grows downwards, or 3.5 to the right if it grows sideways.
        interestElem->schemX = interestElem->schemY = 0;
        elem->schemX = isVertical ? 0 : 3.5f;
        elem->schemY = isVertical ? -2.0f : 0;
    }
    if (!vn_schematicNoRefreshFlag)
        VN_schemComputeHierarchiesBBox(dict);
}

void VN_edAddLight(__VN_GrafNode *node, __VN_GrafNode *interest, int)
{
    VN_ElemDict *dict = dictionaryToFill();
    light *lig = vn_lightOf(node);
    if (!dict || !lig)
        return;

    // Lights get a free name in all cases, so the last parameter has no effect. The returned name
    // goes to the element, because the one in the light may be cut.
    const std::string name = makeUnique(dict, VN_CHAP_LIGHTS, lig->name);
    lig->elemIndex = addElement(dict, VN_CHAP_LIGHTS, /*prefix=*/nullptr, name.c_str(), lig, node);
    // The name of the interest starts with the light's own name, so "Spot" gives "Spot_int" as the
    // base for a free name.
    if (interest)
        addInterest(dict, VN_CHAP_LIGHTS, (std::string(lig->name) + "_int").c_str(), interest, lig->elemIndex,
                    VN_REL_LIGHT_PAIR);
}

// Materials and textures

int VN_edAddMaterial(__VN_GrafNode *node, int rename, __VN_Material *material)
{
    VN_ElemDict *dict = dictionaryToFill();
    if (!dict || !material)
        return 1;
    // Returning 0 means that the material already had an element and nothing changed. The result 1
    // doesn't prove that one was added, since it also comes back for a null material or while
    // adding is switched off.
    if (vn_elementOf(material))
        return 0;

    const std::string name = rename ? makeUnique(dict, VN_CHAP_MATERIALS, material->name) : material->name;
    material->glId = addElement(dict, VN_CHAP_MATERIALS, /*prefix=*/nullptr, name.c_str(), material, node);
    material->dirty = 1; // a material that undo restores may have another number now
    return 1;
}

int VN_edAddTexture2D(__VN_GrafNode *node, int rename, __VN_LclMap *texture)
{
    VN_ElemDict *dict = dictionaryToFill();
    if (!dict || !texture)
        return 1;
    if (vn_elementOf(texture))
        return 0;

    // A texture without a name gets one even if no renaming is asked for. A name that exists is
    // changed only on request.
    if (!texture->name || !*texture->name)
        makeUnique(dict, VN_CHAP_TEXTURES2D, &texture->name, "t2d");
    else if (rename)
        makeUnique(dict, VN_CHAP_TEXTURES2D, &texture->name, texture->name);
    texture->glTexId = addElement(dict, VN_CHAP_TEXTURES2D, /*prefix=*/nullptr, texture->name, texture, node);
    texture->glUpdate = VN_UPDATE_ALL;

    __VN_Elem *elem = VN_elemdictGetElem(dict, chapters::textures2D, texture->glTexId);
    // Works on the element, so it comes after the texture was added and its index stored.
    VN_texture2DVerifyPicturePath(&VN_dbdir, VN_pDbiin, dict, elem, /*recursing=*/0, /*copyMode=*/0);
    return 1;
}

int VN_edAddTexture3D(__VN_GrafNode *node, int rename)
{
    VN_ElemDict *dict = dictionaryToFill();
    __VN_Texture3D *texture = vn_texture3DOf(node);
    if (!dict || !texture)
        return 1;
    if (vn_elementOf(texture))
        return 0;

    if (rename)
        makeUnique(dict, VN_CHAP_TEXTURES3D, &texture->name, texture->name);
    // The index isn't stored in the texture, unlike for materials and 2D textures.
    addElement(dict, VN_CHAP_TEXTURES3D, /*prefix=*/nullptr, texture->name, texture, node);
    texture->leftAlone = 0;
    return 1;
}

// Deformations

void VN_edAddWave(__VN_GrafNode *node, wave_list_struct *wave)
{
    VN_ElemDict *dict = dictionaryToFill();
    if (!dict)
        return;

    // A wave and its graph node can come in separate calls. The call with the wave creates the
    // element without a node. A later call with a null wave finds that element through the node's
    // wave and sets the node, and it does nothing if there is no such element.
    if (wave)
        addElement(dict, VN_CHAP_WAVES, /*prefix=*/nullptr, wave->name, wave, /*node=*/nullptr);
    else if (__VN_Elem *elem = node ? vn_elementOf(vn_waveOf(node)) : nullptr)
        elem->grafNode = node;
}

// Adds an element named after the model, with its prefix and a relation from the model.
static void addPart(__VN_Model *model, VN_ChapKind kind, const std::string &ending, void *object,
                    int relation)
{
    VN_ElemDict *dict = dictionaryToFill();
    const __VN_Elem *owner = dict ? vn_elementOf(model) : nullptr;
    // The model needs an element with a list node first, since the part takes its prefix and the
    // start of its name from there.
    if (!owner || !owner->listNode || !object)
        return;

    // A model "Cube" and the ending "Shp" give "CubeShp". A missing model name counts as empty.
    // The result isn't checked here for being free in the chapter.
    const std::string name = (owner->listNode->name ? owner->listNode->name : "") + ending;
    relate(dict, owner->index,
           addElement(dict, kind, owner->listNode->prefix, name.c_str(), object, /*node=*/nullptr), relation);
}

void VN_edAddCluster(__VN_Model *model, kluster *cluster)
{
    if (cluster)
        addPart(model, VN_CHAP_CLUSTERS, cluster->name ? cluster->name : "", cluster, VN_REL_MODEL_CLUSTER);
}

void VN_edAddShape(__VN_Model *model)
{
    // A shape has no object of its own, so the data of its element is the model.
    addPart(model, VN_CHAP_SHAPES, "Shp", model, VN_REL_SHAPE_ANIMATION);
}

void VN_edAddLattice(__VN_Model *model, int branch)
{
    if (!model)
        return;

    VN_Lattice **lattices = branch ? model->branchLat : model->nodeLat;
    const int count = branch ? model->nbBranchLat : model->nbNodeLat;
    // The element holds the first lattice of the array, so an empty array adds nothing. Branch and
    // node lattices share a chapter and differ in the ending of the name and in the relation type.
    if (lattices && count > 0)
        addPart(model, VN_CHAP_LATTICES, branch ? "BLat" : "NLat", lattices[0],
                branch ? VN_REL_BRANCH_LATTICE : VN_REL_NODE_LATTICE);
}
