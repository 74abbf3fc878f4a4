/*
 * Creates materials and ties 2D and 3D textures to them. The functions that tie or untie go
 * through withTexture(), which hands the material's element, its record and the texture's record
 * to a lambda that does the work. A tie is kept twice, in the fields of the material and as a
 * relation between elements, and both have to change together. 2D textures form a linked list and
 * belong to one owner, while a material has a single 3D texture that others may share.
 */
#include "sceneapi/material.h"

#include "core/database/chapters.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/graflist.h"
#include "sceneapi/new_element.h"
#include "sceneapi/types.h"
#include "sceneapi/attachment.h"

// Null arguments are refused even while materials aren't checked, because the chapter is read from
// the scene before qln_kindVerify() is called.
int qln_materialVerify(const QLN_Scene *scene, const QLN_Elem *element)
{
    if (const int status = qln_refuseNull("qln_materialVerify():", {{scene, "scn:"}, {element, "el:"}}))
        return status;

    return qln_kindVerify(scene, element, QLN_VERIFY_MATERIALS, scene->chapIds.id[VN_CHAP_MATERIALS],
                          "Element is not a Material");
}

int QLN_materialCreate(const QLN_Scene *scene, QLN_Elem *element)
{
    if (const int status = qln_refuseNull("QLN_materialCreate", {{scene, "scn:"}, {element, "el:"}}))
        return status;

    // The material is allocated and added with the scene current; the status of the lambda is what
    // the caller gets.
    return qln_inScene(scene, [&] {
        __VN_Material *material = VN_materialAllocate();
        if (!material)
            return VN_error(VN_ERR_MEMORY, "Insufficient memory for Material allocation");
        return qln_addToScene(scene, material, VN_GRAF_MATERIAL, "mat", element);
    });
}

// --- textures

bool qln_textureIsUsed(__VN_LclMap *texture)
{
    // Looks backward from the texture for an owner: a model that has it as a global texture, or a
    // material that has it as a local one. A texture without an element can have no relations and
    // counts as unused.
    __VN_Elem *elem = vn_elementOf(texture);
    return elem &&
           (VN_elemdictFindRelatedElem(vn_currentDict(), elem, VN_BACKWARD, VN_RELGR_PARAM,
                                       VN_REL_GLOBAL_TEXTURE2D, chapters::models, nullptr, nullptr) ||
            VN_elemdictFindRelatedElem(vn_currentDict(), elem, VN_BACKWARD, VN_RELGR_PARAM,
                                       VN_REL_LOCAL_TEXTURE2D, chapters::materials, nullptr, nullptr));
}

// Fills in handles for a list of textures that begins at `first`. The handles take the database of
// the owner and the chapter of 2D textures.
int qln_listTextures(const QLN_Scene *scene, const QLN_Elem *owner, __VN_LclMap *first, int count,
                     QLN_Elem *textures)
{
    int index = 0;
    // Runs to the end of the list even when the array is full, so that index ends as the true
    // number. With 3 textures and a count of 2, two handles are written, index reaches 3 and
    // QLN_ERR_COUNT is returned; with a count of 5, three are written and the result is the same
    // error.
    for (__VN_LclMap *texture = first; texture; texture = texture->next, ++index) {
        if (index >= count)
            continue;
        QLN_elemInit(&textures[index], owner->ed, scene->chapIds.id[VN_CHAP_TEXTURES2D],
                     vn_indexOf(vn_elementOf(texture)), /*groupid=*/-1);
    }
    return index == count ? 0 : VN_error(QLN_ERR_COUNT, "Incorrect texture count given");
}

int QLN_materialRelationGetT2DLocElements(const QLN_Scene *scene, const QLN_Elem *element, int count,
                                          QLN_Elem *textures)
{
    if (const int status = qln_refuseNull("QLN_materialRelationGetT2DLocElements",
                                          {{scene, "scn:"}, {element, "el:"}, {textures, "textures:"}}))
        return status;

    return qln_inScene(scene, [&] {
        __VN_Elem *elem;
        __VN_Material *material;
        if (const int status = qln_elemGetMaterial(scene, element, &elem, &material))
            return status;
        // An empty list is told apart first, so a material without textures gives
        // QLN_ERR_NO_TEXTURE even for a count of 0, which qln_listTextures() would accept.
        return material->texture2D ? qln_listTextures(scene, element, material->texture2D, count, textures)
                                   : VN_error(QLN_ERR_NO_TEXTURE, "Material has no textures");
    });
}

// Fixes the owner of an attachment as a material; the kind decides the type of the texture record
// that `work` receives.
template <class Record, class Work>
static int withTexture(const qln_AttachmentCall &call, const qln_AttachmentKind<Record> &kind, Work work)
{
    return qln_withAttachment<__VN_Material>(call, qln_elemGetMaterial, "material:", kind, work);
}

int QLN_materialRelationCreateT2DLoc(const QLN_Scene *scene, const QLN_Elem *material,
                                     const QLN_Elem *texture2D)
{
    const qln_AttachmentCall call = {"QLN_materialRelationCreateT2DLoc", scene, material, texture2D};
    return withTexture(
        call, qln_texture2DKind, [&](__VN_Elem *elem, __VN_Material *owner, __VN_LclMap *texture) {
            // A 2D texture is a link in its owner's list through its own `next`, so it can't be in
            // two lists. This also refuses one that this material already has.
            if (qln_textureIsUsed(texture))
                return call.refuse("2D Texture already in use");

            // Pictures are loaded again when they are needed.
            VN_globalMapListDelete();
            VN_deleteImageMapElems(vn_currentDict());
            // Null if the material has no textures yet; then the new one stays current. Otherwise
            // adding a texture leaves the current one as it was.
            __VN_LclMap *current = owner->lastTexture2D;
            vn_textureLink(&owner->texture2D, &owner->lastTexture2D, &owner->nbTexture2D, texture);
            if (current)
                owner->lastTexture2D = current; // vn_textureLink has made the new one current
            VN_edModelSetLTexture2D(owner, texture);
            // Marked after the material has the texture, so that the material can be found from
            // it.
            VN_texture2DSetDirty(texture);
            elem->dirty = 1;
            return 0;
        });
}

int QLN_materialRelationDestroyT2DLoc(const QLN_Scene *scene, const QLN_Elem *material,
                                      const QLN_Elem *texture2D)
{
    const qln_AttachmentCall call = {"QLN_materialRelationDestroyT2DLoc", scene, material, texture2D};
    return withTexture(call, qln_texture2DKind,
                       [&](__VN_Elem *elem, __VN_Material *owner, __VN_LclMap *texture) {
                           // Takes the texture out of the material; if that fails, the material
                           // isn't marked as changed.
                           if (!VN_texture2Dldisassociate(owner, texture, VN_ACCEPT_MISSING))
                               return VN_error(VN_ERR_REMOVE_RELATION_PAIR,
                                               "QLN_materialRelationDestroyT2DLoc:", VN_REL_LOCAL_TEXTURE2D);
                           elem->dirty = 1;
                           return 0;
                       });
}

// Unlike a 2D texture, this one isn't refused for being in use elsewhere, since it is held by a
// plain pointer and can be shared. The limit is one for each material, and an old one has to be
// removed first, even if it is the same.
int QLN_materialRelationCreateT3DLoc(const QLN_Scene *scene, const QLN_Elem *material,
                                     const QLN_Elem *texture3D)
{
    const qln_AttachmentCall call = {"QLN_materialRelationCreateT3DLoc", scene, material, texture3D};
    return withTexture(call, qln_texture3DKind,
                       [&](__VN_Elem *elem, __VN_Material *owner, __VN_Texture3D *texture) {
                           if (owner->texture3D)
                               return call.refuse("Material already has a 3D local texture");

                           owner->texture3D = texture;
                           VN_edModelSetLTexture3D(owner, texture);
                           VN_texture3DSetDirty(texture);
                           elem->dirty = 1;
                           return 0;
                       });
}

int QLN_materialRelationDestroyT3DLoc(const QLN_Scene *scene, const QLN_Elem *material,
                                      const QLN_Elem *texture3D)
{
    const qln_AttachmentCall call = {"QLN_materialRelationDestroyT3DLoc", scene, material, texture3D};
    return withTexture(call, qln_texture3DKind,
                       [&](__VN_Elem *elem, __VN_Material *owner, __VN_Texture3D *texture) {
                           // Also catches a material without a 3D texture, whose pointer is null
                           // and so differs from the one given.
                           if (owner->texture3D != texture)
                               return VN_error(VN_ERR_REMOVE_RELATION_PAIR,
                                               "QLN_materialRelationDestroyT3DLoc", VN_REL_LOCAL_TEXTURE3D);

                           VN_texture3DSetDirty(texture); // before the relation goes, by which the material is found
                           owner->texture3D = nullptr;
                           // Ends the relation for this material only; the texture itself stays,
                           // as do its ties to others.
                           VN_edModelRelaxLTexture3D(owner, texture);
                           elem->dirty = 1;
                           return 0;
                       });
}
