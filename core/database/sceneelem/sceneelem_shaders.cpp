// Elements of shader instances, their relations with their owners, and with elements in their parameters.

#include "core/database/sceneelem.h"

#include <stdlib.h>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/text.h"

// Adds an element for a new instance, with a free name. Instances that undo restores keep their name.
static __VN_Elem *addInstance(VN_ElemDict *dict, __VN_UDF *shader)
{
    VN_DbListNode *node = vn_dbListNodeNamed(
        nullptr,
        VN_historyActive ? shader->name : VN_elemdictGetNewName(dict, shader->chapterId, shader->name));
    if (!node)
        return nullptr;

    // The dictionary may have chosen another name than the shader's, so the shader takes over that
    // of the node.
    VN_udfSetName(shader, node->name);
    // The shader remembers its slot, from which VN_getRelationList later gets the element without
    // a search.
    shader->elemIndex = VN_elemdictAddElem(dict, shader->chapterId, node, shader, /*grafNode=*/nullptr,
                                           /*sceneId=*/0, /*dscId=*/0);
    return VN_elemdictGetElem(dict, shader->chapterId, shader->elemIndex);
}

// Enters a shader in the dictionary and ties it to its owner. A shader that already has an element
// only gets the relation, so one instance can be added for several owners. The owner may be null
// only for the scenes chapter, where the scene itself is the owner.
void VN_edAddUDF(void *owner, int ownerChapter, __VN_UDF *shader)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !VN_addInDictionary || !shader || (!owner && ownerChapter != chapters::scenes))
        return;

    __VN_Elem *elem = vn_elementOf(shader);
    if (!elem)
        elem = addInstance(dict, shader);
    if (!elem)
        return;

    // Needs the element from above, since the shader is looked up in its chapter by its pointer.
    VN_edSetUDFRelation(owner, ownerChapter, shader, shader->chapterId);
    VN_udfAttachArrayElements(shader);
    VN_elemdictSetDirty(elem, shader->dirty);
}

void VN_edSetUDFRelation(void *owner, int ownerChapter, __VN_UDF *shader, int shaderChapter)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = !owner && ownerChapter == chapters::scenes ? VN_edGetElemFromScene(nullptr)
                                                                 : vn_elementOf(owner, ownerChapter);
    const int to = VN_elemdictFindElemByData(dict, shaderChapter, shader);

    // Calling this again for the same pair adds no second relation. An owner or shader without an
    // element is passed over silently.
    if (elem && to >= 0 &&
        !VN_elemdictGetRelationFromIds(dict, elem, VN_REL_SHADER_INSTANCE, shaderChapter, to))
        VN_elemdictAddUnCompleteRelation(dict, &VN_RD, ownerChapter, shaderChapter, elem->index, to,
                                         VN_REL_SHADER_INSTANCE);
}

// Frees only the element. The shader itself stays, and its caller must still dispose of it.
void VN_edDisposeUDF(__VN_UDF *shader, int chapter)
{
    VN_ElemDict *dict = vn_currentDict();
    if (shader)
        vn_elemdictFreeElement(dict, chapter, VN_elemdictFindElemByData(dict, chapter, shader));
}

// Puts a new shader into the element of the old one. The element keeps its slot, so relations that
// refer to it by index stay valid. The old shader is not disposed of here.
void VN_edReplaceUDF(__VN_UDF *old, __VN_UDF *shader, int chapter)
{
    __VN_Elem *elem = shader && vn_isShaderChapter(vn_chapterKind(chapter))
                          ? VN_elemdictGetElemFromData(vn_currentDict(), chapter, old, nullptr)
                          : nullptr;
    if (!elem)
        return;

    elem->data = shader;
    shader->elemIndex = elem->index;
    // Here the element takes the shader's name, the reverse of addInstance.
    vn_dbListNodeSetName(elem->listNode, shader->name);
    // Unsaved changes survive the exchange: if either shader was dirty, the new one and the
    // element are.
    shader->dirty |= old->dirty;
    VN_elemdictSetDirty(elem, shader->dirty);
    VN_udfAttachArrayElements(shader);
}

// Lists the elements that a shader's parameters refer to in one chapter, separated by spaces, such
// as "car-paint wood" for one element with a prefix and one without. Returns null if there are
// none. The text is newly built and kept nowhere here, so it belongs to the caller.
char *VN_getRelationList(__VN_UDF *shader, int chapter, int arrayId)
{
    VN_ElemDict *dict = vn_currentDict();
    int group;
    if (!dict || !shader || shader->elemIndex < 0 || chapter < 0 || chapter >= dict->nbChapters ||
        !VN_reldictGetRelAttributes(&VN_RD, VN_REL_SHADER_REFERENCE, /*rule=*/1, /*unused=*/0, nullptr,
                                    nullptr, &group, nullptr, nullptr, nullptr))
        return nullptr;

    char *names = nullptr;
    __VN_Elem *instance = VN_elemdictGetElem(dict, shader->chapterId, shader->elemIndex);
    // No cursor is passed to the next call, so the search keeps its position elsewhere. Don't
    // start another serial search inside this loop.
    for (__VN_Elem *elem = VN_elemdictFindRelatedElemSerial(
             dict, instance, VN_FORWARD, group, VN_REL_SHADER_REFERENCE, chapter, nullptr, nullptr, arrayId);
         elem; elem = VN_elemdictFindNextRelatedElemSerial(dict, instance, VN_FORWARD, group,
                                                           VN_REL_SHADER_REFERENCE, chapter, nullptr, nullptr,
                                                           arrayId)) {
        const VN_DbListNode *node = elem->listNode;
        if (!node || !node->name)
            continue;
        // Depends on the text so far and not on the position, so skipped elements leave no extra
        // space.
        if (names)
            VN_strAppend(&names, " ");
        if (node->prefix && *node->prefix) {
            VN_strAppend(&names, node->prefix);
            VN_strAppend(&names, "-");
        }
        VN_strAppend(&names, node->name);
    }
    return names;
}

// Removing shaders from their owners

static void removeShader(__VN_UDF *&shader, VN_ChapKind kind)
{
    // The element is found by the shader's pointer, so it has to go before the shader does.
    // `shader` is a reference to the owner's field, which is therefore null afterwards.
    VN_edDisposeUDF(shader, VN_cid.id[kind]);
    VN_udfDispose(shader);
    shader = nullptr;
}

void VN_edMaterialRemoveShader(__VN_Material *material)
{
    if (!material)
        return;

    removeShader(material->materialShader, VN_CHAP_MATERIAL_SHADERS);
    removeShader(material->volumeShader, VN_CHAP_VOLUME_SHADERS);
    removeShader(material->shadowShader, VN_CHAP_SHADOW_SHADERS);
}

void VN_edTexture2DRemoveShader(__VN_LclMap *texture)
{
    if (!texture)
        return;

    // The shader's element may be in either of two chapters, so both are tried. This one comes
    // first, since removeShader disposes of the shader and clears the field.
    VN_edDisposeUDF(texture->shader, chapters::environShaders); // of a reflection map
    removeShader(texture->shader, VN_CHAP_TEXTURE2D_SHADERS);
}

void VN_edTexture3DRemoveShader(__VN_Texture3D *texture)
{
    if (texture)
        removeShader(texture->udf, VN_CHAP_TEXTURE3D_SHADERS);
}

void VN_edLightRemoveShader(light *lig)
{
    if (lig)
        removeShader(lig->shader, VN_CHAP_LIGHT_SHADERS);
}

// Covers one model without its sons: the textures of its materials, the materials themselves, and
// the textures attached directly to the model.
static void removeModelShaders(__VN_Model *model)
{
    // The array may have empty places, which are skipped.
    for (int i = 0; model->mtrl && i < model->nbMtrl; ++i) {
        __VN_Material *material = model->mtrl[i];
        if (!material)
            continue;
        for (__VN_LclMap *texture = material->texture2D; texture; texture = texture->next)
            VN_edTexture2DRemoveShader(texture);
        VN_edTexture3DRemoveShader(material->texture3D);
        VN_edMaterialRemoveShader(material);
    }
    for (__VN_LclMap *texture = model->txt; texture; texture = texture->next)
        VN_edTexture2DRemoveShader(texture);
    VN_edTexture3DRemoveShader(model->txt3D);
}

// Goes through the model, its brothers and the sons of each, since removeModelShaders doesn't
// descend by itself.
void VN_edModelRemoveShader(__VN_Model *model)
{
    for (; model; model = model->brother) {
        removeModelShaders(model);
        for (__VN_Model *son = VN_modelNextSon(model, nullptr); son; son = VN_modelNextSon(model, son))
            removeModelShaders(son);
    }
}

// Removes the open scene's shaders, which are replaced by those that a load has added.
static void vn_edRemoveChapterShaders(VN_ElemDict *dict, int chapter)
{
    if (!dict)
        return;

    const VN_ElemList &list = dict->chapters[chapter];
    for (int i = 0; i < list.nbElems; ++i) {
        // Elements that the load has just added are still marked as loading, which is all that
        // tells them from the former ones. This must run before that mark is changed.
        if (list.elems[i]->isNew == VN_ELEM_LOADING)
            continue;
        VN_udfDispose(vn_shaderOf(list.elems[i]));
        VN_elemdictSetDeleteElem(dict, chapter, list.elems[i], i);
    }
}

// Both render controls share the array, which belongs to the default control.
static void clearSceneShaders(__VN_UDF **VN_MentalRay::*array, int32_t VN_MentalRay::*count)
{
    // Freed once, through the default control, and then cleared in both, or VN_ren would keep a
    // pointer to freed memory. Only the array is freed here, not the shaders it points to. The
    // member pointers let lens and output shaders use the same code.
    free(VN_defaultControl.tracer.*array);
    for (VN_RenControl *control : {&VN_defaultControl, &VN_ren}) {
        control->tracer.*array = nullptr;
        control->tracer.*count = 0;
    }
}

void VN_edCameraRemoveShader(VN_ElemDict *dict)
{
    // Disposes of the shaders through their elements. The array still points to them until the
    // next call clears it, so nothing may read it in between.
    vn_edRemoveChapterShaders(dict, chapters::cameraShaders);
    clearSceneShaders(&VN_MentalRay::mrlenshd, &VN_MentalRay::mrnlnshd);
}

void VN_edOutputRemoveShader(VN_ElemDict *dict)
{
    vn_edRemoveChapterShaders(dict, chapters::outputShaders);
    clearSceneShaders(&VN_MentalRay::mroutshd, &VN_MentalRay::mrnotshd);
}

// The atmosphere is a single shader in the chapter that also holds the volume shaders of
// materials. So only its own element is deleted, not the whole chapter as for cameras and outputs.
void VN_edAtmosphereRemoveShader(VN_ElemDict *dict)
{
    __VN_UDF *&shader = VN_defaultControl.tracer.mratmshd;
    int index;
    if (__VN_Elem *elem = VN_elemdictGetElemFromData(dict, chapters::volumeShaders, shader, &index))
        VN_elemdictSetDeleteElem(dict, chapters::volumeShaders, elem, index);

    VN_udfDispose(shader);
    shader = nullptr;
    // VN_ren has its own copy of the pointer, which the reference above doesn't reach.
    VN_ren.tracer.mratmshd = nullptr;
}
