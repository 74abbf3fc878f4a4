// The parameters of materials and textures. Each write is seen in the views at once.

#include "core/anim/attribute_value/parameter.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/model_types.h"

// --- materials

static constexpr vn_Param<__VN_Material> materialParams[] = {
    {45, VN_FIELD(__VN_Material, ambient)},
    {48, VN_FIELD(__VN_Material, diffuse)},
    {51, VN_FIELD(__VN_Material, specular)},
    {54, VN_FIELD(__VN_Material, exponent)},
    {55, VN_FIELD(__VN_Material, reflect)},
    {56, VN_FIELD(__VN_Material, reflectBlur.amount), VN_FORM_FLOAT, vn_Fixed()},
    {57, VN_FIELD(__VN_Material, transp)},
    {58, VN_FIELD(__VN_Material, transpBlur.amount), VN_FORM_FLOAT, vn_Fixed()},
    {59, VN_FIELD(__VN_Material, refraction)},
    {391, VN_FIELD(__VN_Material, staticBlur), VN_FORM_SWITCH},
    {257, VN_FIELD(__VN_Material, blurWidth), VN_FORM_FLOAT, VN_validMaterialBlurWidth},
    {258, VN_FIELD(__VN_Material, blurDecay), VN_FORM_FLOAT, VN_validMaterialBlurDecay},
    {390, VN_FIELD(__VN_Material, scale), VN_FORM_FLOAT, vn_Fixed()},
    {392, VN_FIELD(__VN_Material, shadingModel), VN_FORM_CHOICE},
};
enum { BLUR_WIDTH = 257, BLUR_DECAY = 258 };

int VN_materialGetParam(int fcvType, __VN_Material *material, fcurve *, VN_AttributeValue *value)
{
    vn_valueReset(value);
    const bool blur = fcvType == BLUR_WIDTH || fcvType == BLUR_DECAY;
    if (blur && material && !material->staticBlur)
        return 0;

    return vn_paramGet(materialParams, fcvType, material, value);
}

int VN_materialSetParam(int fcvType, __VN_Material *material, VN_AttributeValue *value)
{
    if (!vn_paramSet(materialParams, fcvType, material, value))
        return 0;

    VN_materialSetDirty(material, VN_CHANGED_MATERIALS);
    return 1;
}

// --- 2D textures

static void effectsChanged(__VN_LclMap *texture)
{
    VN_updTxt2dEffects(texture);
    VN_texture2DSetDirty(texture);
}

static void scaleChanged(__VN_LclMap *texture)
{
    VN_txt2dSetScale(texture);
    VN_texture2DSetDirty(texture);
}

static void displayChanged(__VN_LclMap *texture)
{
    texture->glUpdate = 7;
    VN_texture2DSetDirty(texture);
}

static constexpr vn_Param<__VN_LclMap> texture2dParams[] = {
    {536, VN_FIELD(__VN_LclMap, picName), VN_FORM_TEXT, vn_Fixed()},
    {407, VN_FIELD(__VN_LclMap, anim), VN_FORM_CHOICE, VN_texture2DSetDirty},
    {394, VN_FIELD(__VN_LclMap, interpolate), VN_FORM_SWITCH, VN_texture2DSetDirty},
    {396, VN_FIELD(__VN_LclMap, cropU), VN_FORM_INTEGER, VN_validTxt2dCropU},

    {393, VN_FIELD(__VN_LclMap, method), VN_FORM_CHOICE, VN_validTxt2dMethod},
    {33, VN_FIELD(__VN_LclMap, uScale), VN_FORM_FLOAT, scaleChanged},
    {34, VN_FIELD(__VN_LclMap, vScale), VN_FORM_FLOAT, scaleChanged},
    {35, VN_FIELD(__VN_LclMap, uOffset), VN_FORM_FLOAT, VN_texture2DSetDirty},
    {36, VN_FIELD(__VN_LclMap, vOffset), VN_FORM_FLOAT, VN_texture2DSetDirty},
    {44, VN_FIELD(__VN_LclMap, rotation), VN_FORM_DEGREES, VN_texture2DSetDirty},
    {400, VN_FIELD(__VN_LclMap, uRepeat), VN_FORM_INTEGER, VN_validTxt2dURepeat},
    {401, VN_FIELD(__VN_LclMap, vRepeat), VN_FORM_INTEGER, VN_validTxt2dVRepeat},
    {402, VN_FIELD(__VN_LclMap, uvSwap), VN_FORM_SWITCH, VN_texture2DSetDirty},
    {403, VN_FIELD(__VN_LclMap, uAlternate), VN_FORM_SWITCH, VN_texture2DSetDirty},
    {404, VN_FIELD(__VN_LclMap, vAlternate), VN_FORM_SWITCH, VN_texture2DSetDirty},
    {206, VN_FIELD(__VN_LclMap, rot), VN_FORM_DEGREES, VN_texture2DSetDirty},
    {209, VN_FIELD(__VN_LclMap, scal), VN_FORM_FLOAT, VN_validTxt2dWindowScal},
    {212, VN_FIELD(__VN_LclMap, trans), VN_FORM_FLOAT, VN_validTxt2dWindowTrans},

    {161, VN_FIELD(__VN_LclMap, blending), VN_FORM_FLOAT, VN_texture2DSetDirty},
    {37, VN_FIELD(__VN_LclMap, ambient), VN_FORM_FLOAT, effectsChanged},
    {38, VN_FIELD(__VN_LclMap, diffuse), VN_FORM_FLOAT, effectsChanged},
    {39, VN_FIELD(__VN_LclMap, specular), VN_FORM_FLOAT, effectsChanged},
    {162, VN_FIELD(__VN_LclMap, reflection), VN_FORM_FLOAT, effectsChanged},
    {41, VN_FIELD(__VN_LclMap, transparency), VN_FORM_FLOAT, effectsChanged},
    {43, VN_FIELD(__VN_LclMap, roughness), VN_FORM_FLOAT, effectsChanged},
    {40, VN_FIELD(__VN_LclMap, refMap), VN_FORM_FLOAT, VN_texture2DSetDirty},

    {534, VN_FIELD(__VN_LclMap, glFlagA), VN_FORM_SWITCH, displayChanged},
    {535, VN_FIELD(__VN_LclMap, glFlagB), VN_FORM_SWITCH, displayChanged},
    {544, VN_FIELD(__VN_LclMap, flag544), VN_FORM_SWITCH, displayChanged},
};

// The rows of the picture count from its top, these from below. So the least of them is the last row.
enum { CROP_V_MIN = 398, CROP_V_MAX = 399 };

static bool isCropV(int type)
{
    return type == CROP_V_MIN || type == CROP_V_MAX;
}

static int getCropV(int type, const __VN_LclMap *texture, VN_AttributeValue *value)
{
    int height;
    if (vn_txt2dPictureSize(texture, nullptr, &height) != 0)
        return 0;

    value->type = VN_TYP_INTEGER;
    value->value.i = height - 1 - texture->cropV[type == CROP_V_MIN];
    return 1;
}

int VN_text2dGetParam(int fcvType, __VN_LclMap *texture, fcurve *, VN_AttributeValue *value)
{
    vn_valueReset(value);
    return texture && isCropV(fcvType) ? getCropV(fcvType, texture, value)
                                       : vn_paramGet(texture2dParams, fcvType, texture, value);
}

int VN_text2dSetParam(int fcvType, __VN_LclMap *texture, VN_AttributeValue *value)
{
    if (!texture || !isCropV(fcvType))
        return vn_paramSet(texture2dParams, fcvType, texture, value);

    const int row = vn_valueWhole(value, VN_FORM_INTEGER);
    return VN_validTxt2dCropV(texture, row, fcvType == CROP_V_MIN) == 0;
}

// --- solid textures

static constexpr vn_Param<__VN_Texture3D> texture3dParams[] = {
    {69, VN_FIELD(__VN_Texture3D, frequency)},
    {72, VN_FIELD(__VN_Texture3D, angle), VN_FORM_DEGREES},
    {68, VN_FIELD(__VN_Texture3D, turbulence)},
    {405, VN_FIELD(__VN_Texture3D, nbIter), VN_FORM_INTEGER, VN_validTxt3dNbIter},
    {70, VN_FIELD(__VN_Texture3D, exponent)},
    {406, VN_FIELD(__VN_Texture3D, alphaMapping), VN_FORM_CHOICE},
    {155, VN_FIELD(__VN_Texture3D, blending)},

    {76, VN_FIELD(__VN_Texture3D, colors[0])},
    {79, VN_FIELD(__VN_Texture3D, colors[1])},
    {82, VN_FIELD(__VN_Texture3D, colors[2])},
    {85, VN_FIELD(__VN_Texture3D, colors[3])},
    {88, VN_FIELD(__VN_Texture3D, colors[4])},
    {156, VN_FIELD(__VN_Texture3D, colors[0].alpha)},
    {157, VN_FIELD(__VN_Texture3D, colors[1].alpha)},
    {158, VN_FIELD(__VN_Texture3D, colors[2].alpha)},
    {159, VN_FIELD(__VN_Texture3D, colors[3].alpha)},
    {160, VN_FIELD(__VN_Texture3D, colors[4].alpha)},
    {73, VN_FIELD(__VN_Texture3D, fct1), VN_FORM_FLOAT, VN_validTxt3dFct1},
    {74, VN_FIELD(__VN_Texture3D, fct2), VN_FORM_FLOAT, VN_validTxt3dFct2},
    {75, VN_FIELD(__VN_Texture3D, fct3), VN_FORM_FLOAT, VN_validTxt3dFct3},

    {91, VN_FIELD(__VN_Texture3D, scale)},
    {94, VN_FIELD(__VN_Texture3D, rotation), VN_FORM_DEGREES},
    {97, VN_FIELD(__VN_Texture3D, translation)},

    {100, VN_FIELD(__VN_Texture3D, ambient)},
    {101, VN_FIELD(__VN_Texture3D, diffuse)},
    {102, VN_FIELD(__VN_Texture3D, specular)},
    {103, VN_FIELD(__VN_Texture3D, reflection)},
    {104, VN_FIELD(__VN_Texture3D, transparency)},
    {106, VN_FIELD(__VN_Texture3D, roughness)},
};

int VN_text3dGetParam(int fcvType, __VN_Texture3D *texture, fcurve *, VN_AttributeValue *value)
{
    vn_valueReset(value);
    return vn_paramGet(texture3dParams, fcvType, texture, value);
}

int VN_text3dSetParam(int fcvType, __VN_Texture3D *texture, VN_AttributeValue *value)
{
    if (!vn_paramSet(texture3dParams, fcvType, texture, value))
        return 0;

    VN_texture3DSetDirty(texture);
    VN_updTxt3dTurb(texture);
    return 1;
}
