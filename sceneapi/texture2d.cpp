// 2D textures: their pictures, and new ones

#include <string.h>

#include <algorithm>
#include <string>

#include "core/anim/fcurve_types.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/matter/own_picture.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/graflist.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/model.h"
#include "core/system/process.h"
#include "core/system/text.h"
#include "sceneapi/accessor.h"
#include "sceneapi/model/with_model.h"
#include "sceneapi/new_element.h"
#include "sceneapi/texture.h"
#include "sceneapi/types.h"

// Shared by qln_texture2DVerify and withTexture, so a handle of the wrong kind gives the same
// message on either path.
static constexpr char notATexture[] = "qln_texture2DVerify(): Element is not a 2D Texture";

int qln_texture2DVerify(const QLN_Scene *scene, const QLN_Elem *element)
{
    // Nulls are refused first because the check below reads scene->chapIds.
    if (const int status =
            qln_refuseNull("qln_texture2DVerify():", {{scene, "scene:"}, {element, "texture2D:"}}))
        return status;

    return qln_kindVerify(scene, element, QLN_VERIFY_TEXTURES2D, scene->chapIds.id[VN_CHAP_TEXTURES2D],
                          notATexture);
}

// Calls work(element, texture record) for a handle, with the scene made current.
template <class Work>
static int withTexture(const QLN_Scene *scene, const QLN_Elem *element, Work work)
{
    return qln_inScene(scene, [&] {
        __VN_Elem *elem;
        const int status = qln_elementOfKind(scene, element, VN_CHAP_TEXTURES2D, notATexture, &elem);
        // `work` runs only after status 0, and its result becomes the result of the API call, so
        // an early return in it ends the call with that error.
        return status ? status : work(elem, vn_texture2DOf(elem));
    });
}

// To be called after a change to the record. It marks both the record and the element that holds
// it.
static void setDirty(__VN_Elem *elem, __VN_LclMap *texture)
{
    texture->glUpdate = VN_UPDATE_ALL; // read the picture and make the coordinates and the texture anew
    VN_texture2DSetDirty(texture);
    elem->dirty = 1;
}

// ---- The picture's name

int QLN_texture2DGetPicNameLength(const QLN_Scene *scene, const QLN_Elem *element, int *length)
{
    return qln_attributeLength({"QLN_texture2DGetPicNameLength(): ", qln_texture2DVerify, scene, element},
                               VN_FCV_TEXTURE2D_PICTURE, length, "t2pnameLength:");
}

int QLN_texture2DGetPicName(const QLN_Scene *scene, const QLN_Elem *element, int size, char *buffer)
{
    // Reads the same attribute as QLN_texture2DGetPicNameLength, so that function can size the
    // buffer: "wood" has length 4 and needs a size of 5.
    return qln_attributeText({"QLN_texture2DGetPicName(): ", qln_texture2DVerify, scene, element},
                             VN_FCV_TEXTURE2D_PICTURE, size, buffer, "t2pname:");
}

// Shows the whole picture. A picture that can't be read has no size, and nothing of it is shown
static void resetCrop(__VN_LclMap *texture)
{
    // Start from zero because the result of the call isn't tested: if it sets no size, both
    // corners end at 0.
    int width = 0, height = 0;
    vn_txt2dPictureSize(texture, &width, &height);

    // Index of the last pixel along a side, kept within the 16-bit crop fields. A 640 by 480
    // picture gives 639 and 479; size 0 gives -1, raised to 0; 40000 gives 39999, lowered to
    // 32767.
    const auto last = [](int size) { return int16_t(std::clamp(size - 1, 0, int(INT16_MAX))); };
    texture->cropOn = 0;
    texture->cropU[0] = texture->cropV[0] = 0;
    texture->cropU[1] = last(width);
    texture->cropV[1] = last(height);
}

int QLN_texture2DSetPicName(const QLN_Scene *scene, const QLN_Elem *element, const char *name)
{
    if (const int status = qln_refuseNull("QLN_Texture2DSetPicName",
                                          {{scene, "():scn:"}, {element, "elem:"}, {name, "name:"}}))
        return status;

    // Both error returns below come before the record changes, so the texture then keeps its old
    // name and crop.
    return withTexture(scene, element, [&](__VN_Elem *elem, __VN_LclMap *texture) {
        // A script's name is taken as it stands. Other names go through vn_pictureInOwnFormat,
        // which is told whether the pictures are numbered and gets the database of the scene that
        // withTexture has made current.
        const std::string pictureName =
            texture->anim == VN_T2D_SCRIPT
                ? name
                : vn_pictureInOwnFormat(name, texture->anim == VN_T2D_NUMBERED, vn_currentDict()->db);
        // An empty result is a failure only if the caller gave a name; an empty name passes and is
        // stored.
        if (pictureName.empty() && *name)
            return VN_error(QLN_ERR_PICTURE, "QLN_texture2DSetPicName(): The picture can't be taken");

        // `name` may be the old name itself, so it is copied before that is freed.
        char *copy = stringCopy(pictureName.c_str());
        if (!copy)
            return VN_error(VN_ERR_MEMORY, "QLN_Texture2DSetPicName():");
        // One ending is cut, in lower case only: "wood.pic" has length 8 and becomes "wood", while
        // "wood.PIC" stays. The length test keeps the comparison from starting before the text.
        const size_t length = strlen(copy);
        if (length >= 4 && strcmp(copy + length - 4, ".pic") == 0)
            copy[length - 4] = 0;

        // Cached pictures are those of the old name.
        VN_globalMapListDelete();
        VN_deleteImageMapElems(vn_currentDict());

        free(texture->picName);
        texture->picName = copy;
        // The record must hold the new name before the file name is set for the current frame, and
        // both must be in place before resetCrop, which measures the picture that the record then
        // names.
        VN_setFileName(texture, VN_frameCurrent);
        setDirty(elem, texture);
        resetCrop(texture);

        return 0;
    });
}

// ---- On polygons

// The texture then only changes the colours of the surface.
static void resetAmounts(__VN_LclMap *texture)
{
    // Ambient and diffuse take the amounts of the default map, and the other terms go to 0.
    // VN_updTxt2dEffects comes last so that it sees the new amounts.
    texture->ambient = VN_defaultMap.ambient;
    texture->diffuse = VN_defaultMap.diffuse;
    texture->specular = texture->reflection = texture->transparency = 0;
    texture->roughness = texture->refMap = 0;
    VN_updTxt2dEffects(texture);
}

int qln_textureValidate(const QLN_Scene *scene, const QLN_Elem *texture, const QLN_Elem *model)
{
    const char *function = "qln_textureValidate:";
    if (const int status =
            qln_refuseNull(function, {{scene, "scene:"}, {texture, "texture:"}, {model, "model:"}}))
        return status;

    return withTexture(scene, texture, [&](__VN_Elem *elem, __VN_LclMap *record) {
        // Both handles are resolved before the record is touched, so a bad model handle leaves the
        // texture alone.
        return qln_withModel(scene, model, [&](__VN_Elem *, __VN_Model *owner) {
            // Only the named file counts: a search for moved pictures could find another one.
            int width, height;
            // The size serves only as a test that the picture can be read; resetCrop asks for it
            // again.
            if (vn_txt2dPictureSize(record, &width, &height) != 0 ||
                !VN_texture2DVerifyTexturePath(&VN_dbdir, vn_currentDict(), record))
                return VN_error(QLN_ERR_PICTURE, "Invalid Pic name");

            resetCrop(record); // before the picture is read, since pictures are shared by name and crop
            if (!vn_global2dMapUpdate(record, VN_frameCurrent))
                return VN_error(QLN_ERR_PICTURE, "Invalid Pic name");
            resetAmounts(record);
            VN_txt2dSetWrap(owner, record);
            setDirty(elem, record);

            VN_textureSetLocal();
            VN_removeTriangle(owner, VN_MODEL_ALONE);
            // Or-ed in, so that changes already noted for the model stay noted.
            owner->changedHw |= VN_CHANGED_TEXTURES | VN_CHANGED_GEOMETRY;
            return 0;
        });
    });
}

// ---- Creating a texture

static __VN_LclMap *newTexture()
{
    __VN_LclMap *texture = VN_textureAllocate();
    if (!texture)
        return nullptr;

    // VN_resdir may be null, and a std::string can't be built from a null pointer; the path is
    // then "/noIcon".
    const std::string none = std::string(VN_resdir ? VN_resdir : "") + "/noIcon";
    VN_strSet(&texture->picName, none.c_str());
    VN_strSet(&texture->fileName, none.c_str());
    resetCrop(texture);

    return texture;
}

int QLN_texture2DCreate(const QLN_Scene *scene, QLN_Elem *element)
{
    if (const int status = qln_refuseNull("QLN_texture2DCreate", {{scene, "():scn:"}, {element, "el:"}}))
        return status;

    return qln_inScene(scene, [&] {
        __VN_LclMap *texture = newTexture();
        if (!texture)
            return VN_error(VN_ERR_MEMORY, "Insufficient memory for Texture2D allocation");

        if (const int status = qln_addToScene(scene, texture, VN_GRAF_TEXTURE2D, "t2d", element))
            return status;
        VN_updTxt2dEffects(texture);
        return 0;
    });
}

// ---- Masking

int QLN_texture2DGetMasking(const QLN_Scene *scene, const QLN_Elem *element, int *masking)
{
    if (const int status = qln_refuseNull("QLN_texture2DGetMasking():",
                                          {{scene, "scn:"}, {element, "elem:"}, {masking, "masking:"}}))
        return status;

    // Reading marks nothing dirty, and *masking is written only if the handle is good.
    return withTexture(scene, element, [&](__VN_Elem *, const __VN_LclMap *texture) {
        *masking = texture->masking;
        return 0;
    });
}

int QLN_texture2DSetMasking(const QLN_Scene *scene, const QLN_Elem *element, int masking)
{
    if (const int status =
            qln_refuseNull("QLN_texture2DSetMasking():", {{scene, "scn:"}, {element, "elem:"}}))
        return status;

    return withTexture(scene, element, [&](__VN_Elem *elem, __VN_LclMap *texture) {
        // No value is refused: 5 is stored and read back as 5.
        texture->masking = int16_t(masking);
        setDirty(elem, texture);
        return 0;
    });
}
