// The parameters of materials. Views show each change at once.

#include "core/anim/attribute_value/curve_target.h"
#include "core/matter/material.h"
#include "core/model/model_types.h"

// Both blur amounts and the scale can be read but not set: vn_Fixed makes vn_paramSet return 0,
// and VN_materialSetParam then marks nothing as changed. A colour is one row for three types, red,
// green and blue.
static constexpr vn_Param<__VN_Material> materialParams[] = {
    {VN_FCV_MATERIAL_AMBIENT_RED, VN_FIELD(__VN_Material, ambient)},
    {VN_FCV_MATERIAL_DIFFUSE_RED, VN_FIELD(__VN_Material, diffuse)},
    {VN_FCV_MATERIAL_SPECULAR_RED, VN_FIELD(__VN_Material, specular)},
    {VN_FCV_MATERIAL_EXPONENT, VN_FIELD(__VN_Material, exponent), VN_CURVE_FROM_0},
    {VN_FCV_MATERIAL_REFLECTION, VN_FIELD(__VN_Material, reflect), VN_CURVE_FROM_0},
    {VN_FCV_MATERIAL_REFLECTION_BLUR, VN_FIELD(__VN_Material, reflectBlur.amount), VN_FORM_FLOAT, vn_Fixed(),
     VN_CURVE_FROM_0},
    {VN_FCV_MATERIAL_TRANSPARENCY, VN_FIELD(__VN_Material, transp), VN_CURVE_FROM_0},
    {VN_FCV_MATERIAL_TRANSPARENCY_BLUR, VN_FIELD(__VN_Material, transpBlur.amount), VN_FORM_FLOAT, vn_Fixed(),
     VN_CURVE_FROM_0},
    {VN_FCV_MATERIAL_REFRACTION, VN_FIELD(__VN_Material, refraction), VN_CURVE_FROM_0},
    {VN_FCV_MATERIAL_STATIC_BLUR, VN_FIELD(__VN_Material, staticBlur), VN_FORM_SWITCH},
    {VN_FCV_MATERIAL_BLUR_WIDTH, VN_FIELD(__VN_Material, blurWidth), VN_FORM_FLOAT,
     VN_validMaterialBlurWidth},
    {VN_FCV_MATERIAL_BLUR_DECAY, VN_FIELD(__VN_Material, blurDecay), VN_FORM_FLOAT,
     VN_validMaterialBlurDecay},
    {VN_FCV_MATERIAL_SCALE, VN_FIELD(__VN_Material, scale), VN_FORM_FLOAT, vn_Fixed()},
    {VN_FCV_MATERIAL_SHADING, VN_FIELD(__VN_Material, shadingModel), VN_FORM_CHOICE},
};
static const vn_CurveRows drivenMaterial(materialParams);

// The curve isn't needed, since each of these parameters has a member in the material.
int VN_materialGetParam(int fcvType, __VN_Material *material, fcurve *, VN_AttributeValue *value)
{
    vn_valueReset(value);
    // Width and decay exist for readers only while the static blur is on. A null material skips
    // this test and gets its 0 from vn_paramGet.
    const bool blur = fcvType == VN_FCV_MATERIAL_BLUR_WIDTH || fcvType == VN_FCV_MATERIAL_BLUR_DECAY;
    if (blur && material && !material->staticBlur)
        return 0;

    return vn_paramGet(materialParams, fcvType, material, value);
}

// Doesn't ask for staticBlur, so width and decay can be set before the blur is turned on.
int VN_materialSetParam(int fcvType, __VN_Material *material, VN_AttributeValue *value)
{
    // Also leaves if the material is null or the value was refused, so only a material that took a
    // value is marked.
    if (!vn_paramSet(materialParams, fcvType, material, value))
        return 0;

    VN_materialSetDirty(material, VN_CHANGED_MATERIALS);
    return 1;
}
