// Removes objects from the scene: their users lose them, and their elements are deleted.

#include "core/database/sceneelem.h"

#include <stdlib.h>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"

// Takes objects out of the current element dictionary in two ways. The VN_edDispose functions look
// up the users of a material or texture through relations, detach them, then delete shaders,
// element and record. The release functions, reached from vn_edModelReleaseAppearance, delete the
// elements and shaders but leave the records with the deleted model. The two ways meet in
// deletedUsers: while a released model still counts on a material, VN_edDisposeMaterial takes it
// off the scene without freeing it.
static std::vector<__VN_Elem *> usersOf(__VN_Elem *elem, int relation, VN_ChapKind kind)
{
    return vn_relationSources(vn_currentDict(), elem, VN_RELGR_PARAM, relation, VN_cid.id[kind]);
}

// Deletes an element and its node.
static void removeElement(VN_ChapKind kind, __VN_Elem *elem)
{
    // The node goes first, because it is reached through the element that is freed below.
    if (__VN_GrafNode *node = elem->grafNode) {
        VN_grafnodeCutConnections(node);
        vn_graflistDropGrafnode(vn_currentGrafList(), node);
    }
    vn_elemdictFreeElement(vn_currentDict(), VN_cid.id[kind], elem->index);
}

// Finds the element by its object and deletes no node, unlike removeElement.
static void removeElementOf(VN_ChapKind kind, void *object)
{
    VN_ElemDict *dict = vn_currentDict();
    vn_elemdictFreeElement(dict, VN_cid.id[kind], VN_elemdictFindElemByData(dict, VN_cid.id[kind], object));
}

static void disposeMaterialShaders(const __VN_Material *material)
{
    VN_edDisposeUDF(material->materialShader, chapters::materialShaders);
    VN_edDisposeUDF(material->volumeShader, chapters::volumeShaders);
    VN_edDisposeUDF(material->shadowShader, chapters::shadowShaders);
}

// The shader of a reflection map is in the chapter of environment shaders.
static void disposeTextureShader(__VN_UDF *shader)
{
    VN_edDisposeUDF(shader, chapters::texture2DShaders);
    VN_edDisposeUDF(shader, chapters::environShaders);
}

// Flags the elements as deleted instead of freeing them, and leaves the light's own record alone.
// The result is 1 even if there is nothing to do.
int VN_edDisposeLight(light *lig)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !lig)
        return 1;

    // The light and its interest have two elements with the same object. Each pass finds the one that isn't deleted
    // yet.
    for (int i = 0; i < 2; ++i) {
        const int index = VN_elemdictFindElemByData(dict, chapters::lights, lig);
        VN_edElementSetDeleteFlag(VN_elemdictGetElem(dict, chapters::lights, index), chapters::lights, index,
                                  /*del=*/1);
    }
    VN_edDisposeUDF(lig->shader, chapters::lightShaders);

    return 1;
}

static void vn_edLeaveMaterial(__VN_Material *material);

// Returns 1 if the material had an element and was taken off the scene, and 0 if it is null, had
// no element or stays with a model. freeIt matters only when no deleted model needs the record.
int VN_edDisposeMaterial(__VN_Material *material, int freeIt)
{
    if (!material)
        return 0;

    __VN_Elem *elem = vn_elementOf(material);
    __VN_Model *lastUser = nullptr;
    bool stays = false;
    // usersOf returns a separate list, so relations can be removed while the loop runs.
    for (__VN_Elem *user : usersOf(elem, VN_REL_MODEL_MATERIAL, VN_CHAP_MODELS)) {
        __VN_Model *model = vn_modelOf(user);
        if (!model)
            continue;
        // With materials A and B in a model, disposing of A keeps it there (nbMtrl is 2 and
        // mtrl[0] is A), while disposing of B detaches it. If A is the model's single material,
        // nbMtrl is 1 and it is detached.
        lastUser = model;
        // The first of several materials stays, since polygons without a material of their own use it.
        if (model->nbMtrl >= 2 && model->mtrl && model->mtrl[0] == material)
            stays = true;
        else
            VN_materialDisassociate(model, material, /*relax=*/0, /*askReset=*/1);
    }
    // One model that keeps the material is enough to keep its element, shaders and record. Models
    // in which it wasn't the first of several have already lost it.
    if (stays)
        return 0;
    if (material->deletedUsers > 0) { // undo may restore a model that uses it
        vn_edLeaveMaterial(material);
        // elem was looked up before the removal and may be freed by now, so it is compared with
        // null but not read.
        return elem != nullptr;
    }

    if (elem) {
        disposeMaterialShaders(material);
        removeElement(VN_CHAP_MATERIALS, elem);
    }
    if (freeIt) {
        // VN_materialDispose gets the address of the pointer and may change it, so the original
        // address is kept for free().
        __VN_Material *record = material;
        VN_materialDispose(lastUser, &material);
        // Without an element, other models that use it can't be found.
        if (elem)
            free(record);
    }
    return elem != nullptr;
}

// Returns 0 only for a texture without an element. Null counts as done and gives 1.
int VN_edDisposeTexture2D(__VN_LclMap *texture)
{
    if (!texture)
        return 1;
    __VN_Elem *elem = vn_elementOf(texture);
    if (!elem)
        return 0;
    // If this takes over the deletion, the function ends before users, shader or element are
    // touched.
    if (vn_textureSaveHistoryDelete(texture))
        return 1;

    // Users must be found and detached while the element exists, since their relations lead to it.
    // Models use the texture globally, materials locally or as a reflection map.
    for (__VN_Elem *user : usersOf(elem, VN_REL_GLOBAL_TEXTURE2D, VN_CHAP_MODELS))
        VN_texture2Dgdisassociate(vn_modelOf(user), texture, VN_ACCEPT_MISSING);
    for (const int relation : {VN_REL_LOCAL_TEXTURE2D, VN_REL_REFLECTION_TEXTURE})
        for (__VN_Elem *user : usersOf(elem, relation, VN_CHAP_MATERIALS))
            VN_texture2Dldisassociate(vn_materialOf(user), texture, VN_ACCEPT_MISSING);

    // This reads the shader and the map entry from the record, so it has to come before the record
    // is disposed of.
    vn_edTexture2DRemoveElem(texture);
    VN_txt2dDispose(nullptr, &texture);
    return 1;
}

void vn_edTexture2DRemoveElem(__VN_LclMap *texture)
{
    VN_global2dMapRemove(&texture->mapEntry);
    disposeTextureShader(texture->shader);
    if (__VN_Elem *elem = vn_elementOf(texture))
        removeElement(VN_CHAP_TEXTURES2D, elem);
}

int VN_edDisposeTexture3D(__VN_Texture3D *texture)
{
    if (!texture)
        return 1;
    __VN_Elem *elem = vn_elementOf(texture);
    // A texture without an element is accepted only if leftAlone is set, the mark that
    // vn_edReleaseTexture3D gives to textures kept by a deleted model. Nobody has to be detached
    // from it, so it is freed directly.
    if (!elem && !texture->leftAlone)
        return 0;
    if (!elem) {
        VN_txt3dFree(nullptr, texture);
        return 1;
    }
    if (vn_textureSaveHistoryDelete(texture))
        return 1;

    for (__VN_Elem *user : usersOf(elem, VN_REL_GLOBAL_TEXTURE3D, VN_CHAP_MODELS))
        VN_texture3Dgdisassociate(vn_modelOf(user), texture, VN_KEEP_RELATION);
    for (__VN_Elem *user : usersOf(elem, VN_REL_LOCAL_TEXTURE3D, VN_CHAP_MATERIALS))
        VN_texture3Dldisassociate(vn_materialOf(user), texture, VN_KEEP_RELATION);

    vn_edTexture3DRemoveElem(texture);
    VN_txt3dFree(nullptr, texture);
    return 1;
}

void vn_edTexture3DRemoveElem(__VN_Texture3D *texture)
{
    VN_edDisposeUDF(texture->udf, chapters::texture3DShaders);
    if (__VN_Elem *elem = vn_elementOf(texture))
        removeElement(VN_CHAP_TEXTURES3D, elem);
}

void VN_edDisposeWave(wave_list_struct *wave)
{
    if (!vn_elementOf(wave))
        return;

    // The curves go before the element to which they belong.
    VN_edFcvDispose(wave, chapters::waves, VN_RELGR_PARAM, VN_ATTR_WAVE_DECAY, VN_ATTR_WAVE_SPREAD);
    removeElementOf(VN_CHAP_WAVES, wave);
}

void VN_edDisposeCluster(__VN_Model *, kluster *cluster)
{
    // Removes the constraint of a model that is held by the cluster.
    const std::vector<__VN_Elem *> held =
        usersOf(vn_elementOf(cluster), VN_REL_CLUSTER_CONSTRAINT, VN_CHAP_MODELS);
    // The relation starts at the held model, so it is removed by that model's index.
    if (!held.empty())
        VN_elemdictRemoveRelationId(vn_currentDict(), &VN_RD, held.front()->index, VN_REL_CLUSTER_CONSTRAINT);

    removeElementOf(VN_CHAP_CLUSTERS, cluster);
}

void VN_edDisposeShape(__VN_Model *model)
{
    // The object of a shape element is the model itself, so the model's address is looked up in
    // the chapter of shapes.
    removeElementOf(VN_CHAP_SHAPES, model);
}

void VN_edDisposeLattice(__VN_Model *model, int branch)
{
    // One element stands for the whole set of node or branch lattices. Its object is the first
    // lattice of the set.
    if (__VN_Elem *elem = VN_edGetElemFromLattice(model, branch, nullptr)) {
        vn_edRemoveSwitchCurves(elem, chapters::lattices);
        removeElementOf(VN_CHAP_LATTICES, elem->data);
    }
}

// Releases the appearance of a deleted model. Materials and textures stay with the model, but lose their shaders.

static void releaseShader(__VN_UDF *&shader)
{
    // The pointer is passed by reference, so the owner's field becomes null and a restored model
    // can't reach the disposed shader.
    VN_udfDispose(shader);
    shader = nullptr;
}

static void vn_edReleaseTexture2D(__VN_LclMap *texture)
{
    VN_global2dMapRemove(&texture->mapEntry);
    if (__VN_Elem *elem = vn_elementOf(texture))
        removeElement(VN_CHAP_TEXTURES2D, elem);
    // The shader's element is looked up by the shader's address, so this must come before
    // releaseShader clears the field.
    disposeTextureShader(texture->shader);
    releaseShader(texture->shader);
}

// Returns the texture for the owner, whose relation was removed. If others use the texture, the owner gets a copy.
static __VN_Texture3D *vn_edReleaseTexture3D(__VN_Texture3D *texture)
{
    // The owner's relation is already gone, so a remaining use belongs to somebody else, who keeps
    // the original.
    if (VN_texture3DStillUsed(texture)) {
        if (__VN_Texture3D *copy = VN_texture3DCopy(texture)) {
            releaseShader(copy->udf);
            copy->leftAlone = 1;
            return copy;
        }
        // Without a copy the owner ends up with no solid texture, because the caller stores this
        // null.
        return nullptr;
    }

    if (__VN_Elem *elem = vn_elementOf(texture)) {
        removeElement(VN_CHAP_TEXTURES3D, elem);
        // Lets VN_edDisposeTexture3D free the texture later, although it has no element any more.
        texture->leftAlone = 1;
    }
    VN_edDisposeUDF(texture->udf, chapters::texture3DShaders);
    releaseShader(texture->udf);
    return texture;
}

// Removes a material with its textures and shaders from the scene.
static void vn_edLeaveMaterial(__VN_Material *material)
{
    // Releasing a texture keeps its record, so its next pointer can still be read afterwards.
    for (__VN_LclMap *texture = material->texture2D; texture; texture = texture->next) {
        VN_edModelRelaxLTexture2D(material, texture);
        vn_edReleaseTexture2D(texture);
    }
    if (material->texture3D) {
        VN_edModelRelaxLTexture3D(material, material->texture3D);
        // The result may be the same texture, a copy or null, so the field must be set again.
        material->texture3D = vn_edReleaseTexture3D(material->texture3D);
    }
    disposeMaterialShaders(material);
    releaseShader(material->materialShader);
    releaseShader(material->volumeShader);
    releaseShader(material->shadowShader);
    if (__VN_Elem *elem = vn_elementOf(material))
        removeElement(VN_CHAP_MATERIALS, elem);
}

static void vn_edReleaseMaterial(__VN_Model *model, __VN_Material *material)
{
    // The model's own relation must go first, or the material would still count as used by it.
    VN_edModelRelaxMaterial(model, material);
    if (!VN_materialStillUsed(material))
        vn_edLeaveMaterial(material);
}

void vn_edModelReleaseAppearance(__VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    if (!model || (model->flags & VN_MARK_RELEASED))
        return;

    // The mark keeps a second call from raising the counts again.
    model->flags |= VN_MARK_RELEASED;
    for (int i = 0; model->mtrl && i < model->nbMtrl; ++i)
        if (__VN_Material *material = model->mtrl[i]) {
            // Counted once per slot, also when live models still use the material. A material in
            // two slots of one model gets 2 here and loses 2 in vn_edModelRestoreAppearance.
            ++material->deletedUsers;
            vn_edReleaseMaterial(model, material);
        }
    for (__VN_LclMap *texture = model->txt; texture; texture = texture->next)
        vn_edReleaseTexture2D(texture);
    if (model->txt3D) {
        VN_edModelRelaxGTexture3D(model, model->txt3D);
        model->txt3D = vn_edReleaseTexture3D(model->txt3D);
    }
}

// Undoes the mark and the counts, but doesn't bring back elements or shaders. The material slots
// must be the same as at the release, or the counts no longer match.
void vn_edModelRestoreAppearance(__VN_Model *model)
{
    if (!(model->flags & VN_MARK_RELEASED))
        return;

    model->flags &= ~uint32_t(VN_MARK_RELEASED);
    for (int i = 0; model->mtrl && i < model->nbMtrl; ++i)
        if (model->mtrl[i])
            --model->mtrl[i]->deletedUsers;
}
