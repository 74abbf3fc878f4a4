// The settings of 2D textures: defaults, copies, comparison, limits.

#include "core/matter/texture2d.h"

#include <stdlib.h>
#include <string.h>

#include <algorithm>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/picture_path.h"
#include "core/matter/settings_list.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture_effects.h"
#include "core/matter/udf.h"
#include "core/model/duplicate.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/text.h"

// Fields that aren't set here are 0 or null. It is constexpr so that VN_defaultMap is ready before
// any code runs, even the initializers of other globals.
static constexpr __VN_LclMap newTexture(char *picName)
{
    __VN_LclMap texture{};
    texture.picName = picName;
    texture.method = VN_T2D_XY;
    texture.interpolate = 1;
    texture.uScale = texture.vScale = 1;
    texture.geo = texture.scal = {1, 1, 1};
    for (int i = 0; i < 4; ++i)
        texture.txtsup[i][i] = 1;
    texture.uRepeat = texture.vRepeat = 1;
    texture.masking = VN_MASK_NONE;
    texture.blending = 1;
    texture.effectChannel = VN_MASK_INTENSITY;
    texture.ambient = 0.75f;
    texture.diffuse = 1;
    texture.refMap = 1;
    texture.glTexId = -1;
    texture.glUpdate = VN_UPDATE_PICTURE | VN_UPDATE_COORDINATES;
    texture.boundMin = {-1, -1, -1};
    texture.boundMax = {1, 1, 1};
    texture.boundKey = -1;
    texture.cylRadius = texture.sphRadius = 1;
    texture.flag544 = 1;
    return texture;
}

static char noPicture[] = "NO_NAME"; // the text of vn_noPicture; not const, since `picName` isn't
// Its `picName` is the static array above, so this record must not go to VN_txt2dDispose, which
// would free it.
constinit __VN_LclMap VN_defaultMap = newTexture(noPicture);

void VN_t2dSetDefaultMethod(int method)
{
    VN_defaultMap.method = int16_t(method);
}

void VN_textureInitialize(__VN_LclMap *texture)
{
    if (!texture)
        return;

    *texture = newTexture(stringCopy(noPicture));
    // The method is the only value taken from VN_defaultMap. Other changes to that record don't
    // reach new textures.
    texture->method = VN_defaultMap.method;
}

__VN_LclMap *VN_textureAllocate()
{
    // The memory comes uninitialized, and VN_textureInitialize fills the whole record; it also
    // accepts the null of a failed allocation.
    auto *texture = static_cast<__VN_LclMap *>(VN_malloc(sizeof(__VN_LclMap)));
    VN_textureInitialize(texture);
    return texture;
}

void VN_updTxt2dEffects(__VN_LclMap *texture)
{
    // The call gets the whole array, so the entries that depend on a flag or on the method are set
    // after it.
    vn_setEffectSwitches(*texture, texture->effectOn);
    if (texture->forceTransparency)
        texture->effectOn[VN_EFFECT_TRANSPARENCY] = 1;
    texture->effectOn[VN_EFFECT_IS_REFLECTION_MAP] =
        texture->method == VN_T2D_TRACED_REFLECTION || texture->method == VN_T2D_REFLECTION;
}

// ---- Copies

// The user's settings apart from the names: the position of the picture on the surface, and its effect there
using T = __VN_LclMap;
// One list serves both copying and comparing: a member added here is copied by both copy functions
// and compared by vn_textureEqual. Measured values such as `geo` and `ctr` are left out, so that
// they don't make two textures differ.
static constexpr std::tuple settings{
    // The picture
    &T::anim, &T::method, &T::interpolate, &T::forceTransparency, &T::cropOn, &T::cropU, &T::cropV,
    &T::cropSpare,
    // Its placement
    &T::uScale, &T::vScale, &T::uOffset, &T::vOffset, &T::uRepeat, &T::vRepeat, &T::uvSwap, &T::uAlternate,
    &T::vAlternate, &T::uWrap, &T::vWrap, &T::rotation, &T::rot, &T::trans, &T::scal,
    // Its effect on the material
    &T::masking, vn_Exact{&T::blending}, &T::effectChannel, &T::ambient, &T::diffuse, &T::specular,
    &T::reflection, &T::transparency, &T::roughness, &T::spareAmount, &T::refMap, &T::dialogFlag70,
    &T::flag544};

static void copySettings(const __VN_LclMap &from, __VN_LclMap &to)
{
    vn_copySettings(settings, from, to);
    to.geo = from.geo; // the size of the model on which the support was measured
    to.ctr = from.ctr;
}

// These values belong together: `boundKey` tells for which model the others were measured, so
// copying only some of them would pass off wrong bounds as current.
static void copyProjectionCache(const __VN_LclMap &from, __VN_LclMap &to)
{
    to.boundMin = from.boundMin;
    to.boundMax = from.boundMax;
    to.boundKey = from.boundKey;
    to.cylRadius = from.cylRadius;
    to.sphRadius = from.sphRadius;
}

__VN_LclMap *VN_textureCopy(__VN_LclMap *source)
{
    __VN_LclMap *copy = source ? VN_textureAllocate() : nullptr;
    if (!copy)
        return nullptr;

    // The new record already has the text "NO_NAME", which stays if the source has no picture
    // name.
    if (source->picName)
        VN_strSet(&copy->picName, source->picName);
    VN_strSet(&copy->name, source->name);
    copySettings(*source, *copy);
    std::copy_n(&source->txtsup[0][0], 16, &copy->txtsup[0][0]);
    copyProjectionCache(*source, *copy);
    copy->glFlagA = source->glFlagA;
    copy->glFlagB = source->glFlagB;
    copy->shader = VN_udfCopy(source->shader);
    // Derived from the amounts and the method, so it comes after copySettings.
    VN_updTxt2dEffects(copy);
    VN_userDataCopyFromSetup(source->userData, &copy->userData);
    return copy;
}

void vn_shaderTransfer(__VN_UDF *source, __VN_UDF **slot, VN_ShaderCopyType copyType)
{
    switch (copyType) {
    // Sharing, like VN_SHADERCOPY_NONE below, overwrites the slot without disposing the instance
    // in it. A caller that still needs to free the old one must keep its pointer.
    case VN_SHADERCOPY_SHARE:
        *slot = source;
        break;
    case VN_SHADERCOPY_COPY: {
        __VN_UDF *copy = VN_udfCopy(source); // copied first, since the slot may hold the source itself
        VN_udfDispose(*slot);
        *slot = copy;
        break;
    }
    case VN_SHADERCOPY_NONE:
        *slot = nullptr;
        break;
    }
}

void VN_txt2dTransfer(__VN_LclMap *source, __VN_LclMap *destination, VN_ShaderCopyType copyType)
{
    // The destination must be a valid or a zeroed record, since its old texts and its shader are
    // replaced. Its picture entry, support matrix, measured bounds and `next` stay as they are.
    if (!source || !destination || source == destination)
        return;

    VN_strSet(&destination->picName, source->picName);
    // A source without a name gives the destination a new element name from the current
    // dictionary, so that it doesn't stay nameless.
    VN_strSet(&destination->name, source->name
                                      ? source->name
                                      : VN_elemdictGetNewName(vn_currentDict(), chapters::textures2D, "t2d"));
    VN_strSet(&destination->fileName, source->fileName);
    VN_strSet(&destination->frameName, source->frameName);

    copySettings(*source, *destination);
    destination->uWrapWindow = source->uWrapWindow;
    destination->vWrapWindow = source->vWrapWindow;
    destination->glTexId = source->glTexId;
    destination->glUpdate = source->glUpdate;
    vn_shaderTransfer(source->shader, &destination->shader, copyType);
    VN_updTxt2dEffects(destination);

    vn_userDataTransfer(source->userData, &destination->userData);
}

__VN_LclMap *VN_txt2dCopy(__VN_LclMap *source)
{
    // Zeroed memory suffices, since the transfer fills in the settings. It also makes the old
    // texts, shader and user data null, so there is nothing to release.
    auto *copy = source ? static_cast<__VN_LclMap *>(VN_calloc(1, sizeof(__VN_LclMap))) : nullptr;
    if (!copy)
        return nullptr;

    VN_txt2dTransfer(source, copy, VN_SHADERCOPY_COPY);
    // Set after the transfer, which copies the source's `glUpdate`. The zero in `boundKey` would
    // pass for an element index, so -1 makes the support be measured again.
    copy->glUpdate = VN_UPDATE_ALL;
    copy->boundKey = -1;
    return copy;
}

void VN_txt2dDispose(__VN_Model *model, __VN_LclMap **texture)
{
    // A null pointer or an already disposed texture is accepted. `next` isn't followed, so the
    // textures behind this one stay alive.
    __VN_LclMap *old = texture ? *texture : nullptr;
    if (!old)
        return;

    VN_global2dMapRemove(&old->mapEntry);
    VN_udfDispose(old->shader);
    VN_modelResetTexture(model, old);
    VN_userDataDispose(&old->userData);
    for (char *text : {old->picName, old->name, old->fileName, old->frameName})
        free(text);
    free(old);
    *texture = nullptr;
}

// ---- Comparison

int vn_textureEqual(const __VN_LclMap *a, const __VN_LclMap *b)
{
    // Walks both chains in step and stops early where they share the same record, since the rest
    // is then equal too.
    while (a && b && a != b) {
        // A shader on either side counts as a difference, even if all settings agree.
        if (a->shader || b->shader || !vn_equalSettings(settings, *a, *b))
            return 0;
        a = a->next;
        b = b->next;
    }
    // Both null: the chains ended together. If one has 2 textures and the other 3, one pointer is
    // null and the other isn't, which gives 0.
    return a == b;
}

// ---- Limits

static void limitScale(float *scale)
{
    *scale = std::clamp(*scale, -1.0f, 1.0f);
    // Keeps the sign of a tiny scale: 0.00003 becomes 0.0001, and -0.00003 becomes -0.0001.
    // Exactly 0 takes the negative branch.
    if (*scale > -0.0001f && *scale < 0.0001f)
        *scale = *scale > 0 ? 0.0001f : -0.0001f;
}

void VN_txt2dSetScale(__VN_LclMap *texture)
{
    const int method = texture->method;
    if (texture->uWrap)
        limitScale(&texture->uScale);
    // For these methods the v scale is limited even while `vWrap` is 0.
    if (texture->vWrap || method == VN_T2D_SPHERICAL || method == VN_T2D_TRACED_REFLECTION ||
        method == VN_T2D_REFLECTION)
        limitScale(&texture->vScale);
}

struct Wrap {
    int u, v;
};

// Whether the surface closes in its own coordinates. Geometry without such coordinates counts as a sphere.
static Wrap wrapOfSurface(const __VN_Model *model, __VN_LclMap *texture)
{
    if (!model)
        return {1, 1};

    switch (model->type) {
    case VN_MODELTYPE_PATCH:
        if (const auto *patch = static_cast<const VN_Patch *>(model->definition))
            return {patch->uClosed, patch->vClosed};
        break;
    case VN_MODELTYPE_NURBS_SURFACE:
        if (const auto *surface = static_cast<const VN_NurbsSrf *>(model->definition))
            return {surface->uDir.closed, surface->vDir.closed};
        break;
    case VN_MODELTYPE_MESH:
        return {0, 0};
    case VN_MODELTYPE_NULL: // no limit, since an instance may show a picture that is larger than the surface
        if (model->role == VN_ALGO_INSTANCE && (fabsf(texture->uScale) > 1 || fabsf(texture->vScale) > 1))
            return {0, 0};
        break;
    // These types keep the method VN_T2D_UV, unlike those under default, and count as closed in
    // both directions.
    case VN_MODELTYPE_JOINT:
    case VN_MODELTYPE_SPLINE:
    case VN_MODELTYPE_NURBS_CURVE:
        break;
    default:
        // Such a model has no coordinates of its own, so the texture itself is changed.
        // VN_txt2dSetWrap then no longer sees VN_T2D_UV and takes the flags of a sphere.
        if (texture->method == VN_T2D_UV)
            texture->method = VN_T2D_SPHERICAL;
    }
    return {1, 1};
}

void VN_txt2dSetWrap(__VN_Model *model, __VN_LclMap *texture)
{
    if (!texture)
        return;

    // Called for every method and before the tests below, since it may change the method that they
    // read.
    const Wrap surface = wrapOfSurface(model, texture);
    // Starts from the present flags, so a texture with an unknown method keeps them after the
    // message.
    Wrap wrap = {texture->uWrap, texture->vWrap};
    // The range tests rely on the order of the method constants; a new one must be placed
    // accordingly.
    if (texture->method >= VN_T2D_XY && texture->method <= VN_T2D_YZ)
        wrap = {0, 0};
    else if (texture->method == VN_T2D_UV)
        wrap = surface;
    else if (texture->method >= VN_T2D_CYLINDRICAL && texture->method <= VN_T2D_REFLECTION)
        wrap = {1, 0};
    else
        vn_printMessage(VN_SEVERITY_ERROR, "The texture %s is damaged: its mapping method is unknown",
                        vn_textureInWords(*texture));

    texture->uWrap = wrap.u;
    texture->vWrap = wrap.v;
    // Comes last, since it reads the new flags. On a cylinder, with flags 1 and 0, scales of 3 and
    // 3 become 1 and 3.
    VN_txt2dSetScale(texture);
}
