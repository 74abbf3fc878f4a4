// Solid textures: defaults, copies, comparison, and the built pattern that the renderers read.

#include "core/matter/texture3d.h"

#include <stdlib.h>

#include <algorithm>
#include <iterator>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/matter/settings_list.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture_effects.h"
#include "core/matter/udf.h"
#include "core/model/duplicate.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/text.h"
#include "core/tt/txt3d.h"

// Keeps a solid texture's settings and what is derived from them in step. newTexture gives the
// defaults, and VN_updTxt3dTurb builds the pattern, the matrix and the effect switches from the
// settings, so it has to follow each change of them. Copies take over the fields in the list
// `settings` and then build a pattern of their own, since each record frees its own pattern. The
// comparison goes through the same list, so derived fields don't count in it.
static constexpr __VN_Texture3D newTexture(float spareFactorB)
{
    // Zeroes the rest, so all pointers start null. VN_updTxt3dTurb relies on this: it frees
    // `txt3d` before it builds a new one.
    __VN_Texture3D texture{};
    texture.frequency = texture.turbulence = texture.exponent = 1;
    texture.nbIter = 1;
    texture.alphaMapping = VN_MASK_NONE;
    texture.blending = 1;
    texture.effectMapping = VN_MASK_ALPHA;
    // Colour i is i/4 grey, 0.5 for the middle one, and the positions below are .25, .5 and .75,
    // so the default ramp is linear.
    for (int i = 0; i < 5; ++i) {
        const float grey = 0.25f * float(i);
        texture.colors[i] = {grey, grey, grey, 0};
    }
    texture.fct1 = 0.25f;
    texture.fct2 = 0.5f;
    texture.fct3 = 0.75f;
    texture.scale = {1, 1, 1};
    texture.ambient = 0.75f;
    texture.diffuse = 1;
    texture.spareFactorB = spareFactorB;
    return texture;
}

constinit __VN_Texture3D VN_defaultTxt3d = newTexture(0);

void VN_texture3DInitialize(__VN_Texture3D *texture)
{
    // The old contents are overwritten unread, so the record may be raw memory; one in use would
    // lose track of what it owns.
    if (texture)
        *texture = newTexture(1);
}

__VN_Texture3D *VN_texture3DAllocate()
{
    auto *texture = static_cast<__VN_Texture3D *>(VN_malloc(sizeof(__VN_Texture3D)));
    VN_texture3DInitialize(texture);
    return texture;
}

// ---- The built pattern

static VN_Txt3d *build(const __VN_Texture3D &t)
{
    const int octaves = std::clamp(t.nbIter, 1, 8);
    switch (t.kind) {
    case VN_SOLID_MARBLE:
        return VN_ttMakeMarble(t.frequency, t.angle, t.turbulence, octaves, t.exponent);
    case VN_SOLID_WOOD:
        return VN_ttMakeWood(t.frequency, t.angle, t.turbulence, t.exponent);
    case VN_SOLID_CLOUD:
        return VN_ttMakeCloud(octaves, t.exponent);
    }
    // An unknown kind has no pattern, and VN_updTxt3dTurb then skips the colours.
    return nullptr;
}

// Positions from files aren't checked when they are read. The comparison also turns NaN into the lower limit.
static float limit(float position, float lower)
{
    return position > lower ? std::min(position, 1.0f) : lower;
}

static void setPlacement(__VN_Texture3D *texture)
{
    VN_matrixXyzRotation(&texture->rotation, texture->tform);
    const float scale[3] = {texture->scale.x, texture->scale.y, texture->scale.z};
    // A point is scaled along the model's axes first, then turned, then moved by row 3, which
    // isn't scaled. Without rotation, x = 3 with scale 2 and translation 1 gives 7.
    for (int row = 0; row < 3; ++row)
        for (float &value : texture->tform[row])
            value *= scale[row];
    texture->tform[3][0] = texture->translation.x;
    texture->tform[3][1] = texture->translation.y;
    texture->tform[3][2] = texture->translation.z;
}

void VN_updTxt3dTurb(__VN_Texture3D *texture)
{
    free(texture->txt3d);
    texture->txt3d = build(*texture);
    setPlacement(texture);

    if (texture->txt3d) {
        const VN_RGBA *colors = texture->colors;
        // Each position is limited by the one before it, which keeps the ramp in order: .6, .4,
        // 1.2 become .6, .6, 1.
        const float first = limit(texture->fct1, /*lower=*/0), second = limit(texture->fct2, first);
        VN_ttSetColorMap(texture->txt3d, colors[0], colors[1], colors[2], colors[3], colors[4], first, second,
                         limit(texture->fct3, second));
        VN_ttSetTform(texture->txt3d, texture->tform);
    }
    vn_setEffectSwitches(*texture, texture->effectFlags);
}

// ---- Copies

using T = __VN_Texture3D;
// A new setting must be added here, or copies lose it and the comparison overlooks it. Pointers,
// derived fields and `renderFactors` stay out.
static constexpr std::tuple settings{
    &T::kind,         &T::frequency,    &T::angle,     &T::turbulence,    &T::nbIter,
    &T::exponent,     &T::alphaMapping, &T::blending,  &T::effectMapping, &T::colors,
    &T::fct1,         &T::fct2,         &T::fct3,      &T::scale,         &T::rotation,
    &T::translation,  &T::ambient,      &T::diffuse,   &T::specular,      &T::reflection,
    &T::transparency, &T::spareFactorA, &T::roughness, &T::spareFactorB,  &T::displacement};

__VN_Texture3D *VN_texture3DCopy(__VN_Texture3D *source)
{
    __VN_Texture3D *copy = source ? VN_texture3DAllocate() : nullptr;
    if (!copy)
        return nullptr;

    VN_strSet(&copy->name, source->name);
    vn_copySettings(settings, *source, *copy);
    // Null if the source's instance is internal, since VN_udfCopy doesn't copy those.
    copy->udf = VN_udfCopy(source->udf);
    VN_updTxt3dTurb(copy);
    VN_userDataCopyFromSetup(source->userData, &copy->userData);
    return copy;
}

void VN_txt3dTransfer(__VN_Texture3D *source, __VN_Texture3D *destination, VN_ShaderCopyType copyType)
{
    if (!source || !destination || source == destination)
        return;

    VN_strSet(&destination->name, source->name
                                      ? source->name
                                      : VN_elemdictGetNewName(vn_currentDict(), chapters::textures3D, "t3d"));
    vn_copySettings(settings, *source, *destination);
    vn_shaderTransfer(source->udf, &destination->udf, copyType);
    VN_updTxt3dTurb(destination);

    vn_userDataTransfer(source->userData, &destination->userData);
}

__VN_Texture3D *VN_txt3dCopy(__VN_Texture3D *source)
{
    auto *copy = source ? static_cast<__VN_Texture3D *>(VN_malloc(sizeof(__VN_Texture3D))) : nullptr;
    if (!copy)
        return nullptr;

    *copy = newTexture(0);
    // The transfer reads the destination's pointers and frees its old pattern, so the defaults
    // have to be in place before it.
    VN_txt3dTransfer(source, copy, VN_SHADERCOPY_COPY);
    return copy;
}

void VN_txt3dFree(__VN_Model *model, __VN_Texture3D *texture)
{
    if (!texture)
        return;

    VN_udfDispose(texture->udf);
    VN_modelResetTexture3D(model, texture);
    VN_userDataDispose(&texture->userData);
    free(texture->name);
    free(texture->txt3d);
    free(texture);
}

// ---- Comparison

int vn_texture3DEqual(const __VN_Texture3D *a, const __VN_Texture3D *b)
{
    if (a == b)
        return 1;
    // A shader on either side makes them different, even if all settings agree. Names aren't
    // compared.
    if (!a || !b || a->udf || b->udf)
        return 0;

    return vn_equalSettings(settings, *a, *b);
}
