#pragma once

#include <string>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "sceneapi/accessor.h"
#include "sceneapi/types.h"

// For functions that put materials and textures on models, and textures on materials

struct __VN_LclMap;
struct __VN_Material;
struct __VN_Texture3D;

// A kind of element that can be put on another one
template <class Record>
struct qln_AttachmentKind {
    VN_ChapKind chapter;
    const char *argument, *name; // for messages
    const char *complaint;       // the message for an element of another kind
};
inline constexpr qln_AttachmentKind<__VN_Material> qln_materialKind = {
    VN_CHAP_MATERIALS, "material:", "material", "Element is not a Material"};
inline constexpr qln_AttachmentKind<__VN_LclMap> qln_texture2DKind = {
    VN_CHAP_TEXTURES2D, "texture2D:", "2D texture", "qln_texture2DVerify(): Element is not a 2D Texture"};
inline constexpr qln_AttachmentKind<__VN_Texture3D> qln_texture3DKind = {
    VN_CHAP_TEXTURES3D, "texture3D:", "3D texture", "qln_texture3DVerify(): Element is not a 3D Texture"};

struct qln_AttachmentCall {
    const char *function;
    const QLN_Scene *scene;
    const QLN_Elem *element, *attachment;

    int refuse(const char *why) const
    {
        return VN_error(VN_ERR_ERROR, (std::string(function) + ": " + why).c_str());
    }
};

// Calls work(owner's element, owner, material or texture) for two handles, with the scene made current. `argument` is
// the owner's name in messages
template <class Owner, class Record, class Work>
int qln_withAttachment(const qln_AttachmentCall &call,
                       int (*getOwner)(const QLN_Scene *, const QLN_Elem *, __VN_Elem **, Owner **),
                       const char *argument, const qln_AttachmentKind<Record> &kind, Work work)
{
    if (const int status = qln_refuseNull(
            call.function,
            {{call.scene, "scn:"}, {call.element, argument}, {call.attachment, kind.argument}}))
        return status;

    return qln_inScene(call.scene, [&] {
        __VN_Elem *elem, *attachmentElem;
        Owner *owner;
        if (const int status = getOwner(call.scene, call.element, &elem, &owner))
            return status;
        if (const int status = qln_elementCheck(call.scene, call.attachment))
            return status;
        if (call.attachment->chapid != call.scene->chapIds.id[kind.chapter])
            return VN_error(QLN_ERR_ELEMENT_KIND, kind.complaint);
        if (const int status = QLN_elemQLN2VANT(call.attachment, &attachmentElem))
            return status;

        auto *attachment = static_cast<Record *>(attachmentElem->data);
        if (!attachment || attachmentElem->deleteState != VN_ELEM_LIVE)
            return call.refuse((std::string("Error retrieving ") + kind.name).c_str());
        return work(elem, owner, attachment);
    });
}

bool qln_textureIsUsed(
    __VN_LclMap *texture); // whether a model or material has the texture; at most one can have it

// Gives the handles of a chain of textures. QLN_ERR_COUNT: there are more or fewer, and as many as fit are filled in
int qln_listTextures(const QLN_Scene *scene, const QLN_Elem *owner, __VN_LclMap *first, int count,
                     QLN_Elem *textures);
