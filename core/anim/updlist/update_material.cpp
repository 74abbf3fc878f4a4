// Materials, solid textures and render settings take their values from curves.

#include "core/anim/fcurve_types.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/relation_types.h"
#include "core/matter/material.h"
#include "core/matter/texture3d.h"
#include "core/render/rencontrol.h"

// Colours whose curves follow each other as red, green, blue: a curve of any colour fits each of them.
static void setColour(const VN_UpdNode *node, float time, int firstType, int lastType, vn_CurveLimit limit,
                      VN_RGBA *colour)
{
    // Starts from the current colour, so a component without a curve keeps its value. Alpha is
    // carried over unchanged.
    VN_Vector rgb = {colour->red, colour->green, colour->blue};
    vn_eachCurve(node, [&](fcurve *fcv) {
        // The remainder picks the component, whichever colour the curve belongs to: firstType + 4
        // gives 4 % 3 = 1, which is green. Types outside the range are skipped, so a node may
        // carry other curves too.
        if (fcv->type >= firstType && fcv->type <= lastType)
            vn_setComponent(&rgb, (fcv->type - firstType) % 3, 0,
                            vn_limited(VN_fcurveValue(fcv, time, 1), limit));
    });
    *colour = {rgb.x, rgb.y, rgb.z, colour->alpha};
}

// --- materials

static constexpr vn_AnimatedField<__VN_Material> materialFields[] = {
    {VN_ATTR_MATERIAL_EXPONENT, &__VN_Material::exponent, VN_LIMIT_FROM_0},
    {VN_ATTR_MATERIAL_REFLECTION, &__VN_Material::reflect, VN_LIMIT_FROM_0},
    {VN_ATTR_MATERIAL_TRANSPARENCY, &__VN_Material::transp, VN_LIMIT_FROM_0},
    {VN_ATTR_MATERIAL_REFRACTION, &__VN_Material::refraction, VN_LIMIT_FROM_0},
    {VN_ATTR_MATERIAL_BLUR_WIDTH, &__VN_Material::blurWidth, VN_LIMIT_NONE},
    {VN_ATTR_MATERIAL_BLUR_DECAY, &__VN_Material::blurDecay, VN_LIMIT_NONE},
};

void vn_animMatParamUpdate(VN_UpdNode *node, float time)
{
    auto *material = static_cast<__VN_Material *>(node->object);
    if (!material)
        return;

    // The order must follow that of the relations, since the relation minus
    // VN_ATTR_MATERIAL_AMBIENT is the index: VN_ATTR_MATERIAL_SPECULAR has to give 2.
    VN_RGBA *const colours[] = {&material->ambient, &material->diffuse, &material->specular};
    fcurve *fcv = vn_firstCurve(node);
    if (node->relation <= VN_ATTR_MATERIAL_SPECULAR)
        setColour(node, time, VN_FCV_MATERIAL_AMBIENT_RED, VN_FCV_MATERIAL_SPECULAR_BLUE, VN_LIMIT_NONE,
                  colours[node->relation - VN_ATTR_MATERIAL_AMBIENT]);
    else if (node->relation == VN_ATTR_MATERIAL_REFLECTION_BLUR && fcv)
        material->reflectBlur.amount = vn_limited(VN_fcurveValue(fcv, time, 1), VN_LIMIT_FROM_0);
    else if (node->relation == VN_ATTR_MATERIAL_TRANSPARENCY_BLUR && fcv)
        material->transpBlur.amount = vn_limited(VN_fcurveValue(fcv, time, 1), VN_LIMIT_FROM_0);
    else
        vn_animateField(materialFields, node, time);
}

// --- solid textures

static constexpr vn_AnimatedField<__VN_Texture3D> textureFields[] = {
    {VN_ATTR_TEXTURE3D_FREQUENCY, &__VN_Texture3D::frequency, VN_LIMIT_NONE},
    {VN_ATTR_TEXTURE3D_ANGLE, &__VN_Texture3D::angle, VN_LIMIT_DEGREES},
    {VN_ATTR_TEXTURE3D_TURBULENCE, &__VN_Texture3D::turbulence, VN_LIMIT_NONE},
    {VN_ATTR_TEXTURE3D_EXPONENT, &__VN_Texture3D::exponent, VN_LIMIT_NONE},
    {VN_ATTR_TEXTURE3D_BLENDING, &__VN_Texture3D::blending, VN_LIMIT_NONE},
    {VN_ATTR_TEXTURE3D_RAMP1, &__VN_Texture3D::fct1, VN_LIMIT_0_TO_1},
    {VN_ATTR_TEXTURE3D_RAMP2, &__VN_Texture3D::fct2, VN_LIMIT_0_TO_1},
    {VN_ATTR_TEXTURE3D_RAMP3, &__VN_Texture3D::fct3, VN_LIMIT_0_TO_1},
    {VN_ATTR_TEXTURE3D_AMBIENT, &__VN_Texture3D::ambient, VN_LIMIT_FROM_0},
    {VN_ATTR_TEXTURE3D_DIFFUSE, &__VN_Texture3D::diffuse, VN_LIMIT_FROM_0},
    {VN_ATTR_TEXTURE3D_SPECULAR, &__VN_Texture3D::specular, VN_LIMIT_FROM_0},
    {VN_ATTR_TEXTURE3D_TRANSPARENCY, &__VN_Texture3D::transparency, VN_LIMIT_FROM_MINUS_1},
    {VN_ATTR_TEXTURE3D_REFLECTION, &__VN_Texture3D::reflection, VN_LIMIT_FROM_MINUS_1},
    {VN_ATTR_TEXTURE3D_ROUGHNESS, &__VN_Texture3D::roughness, VN_LIMIT_NONE},
};

static void animTex3dColorUpdate(const VN_UpdNode *node, float time, VN_RGBA *colour)
{
    setColour(node, time, VN_FCV_TEXTURE3D_COLOUR1_RED, VN_FCV_TEXTURE3D_COLOUR5_BLUE, VN_LIMIT_FROM_0,
              colour);
    // A second pass is needed because setColour puts back the alpha it found. The node's relation
    // has already chosen the colour, so an alpha curve of any of the five is written to this one.
    vn_eachCurve(node, [=](fcurve *fcv) {
        if (fcv->type >= VN_FCV_TEXTURE3D_COLOUR1_ALPHA && fcv->type <= VN_FCV_TEXTURE3D_COLOUR5_ALPHA)
            colour->alpha = vn_limited(VN_fcurveValue(fcv, time, 1), VN_LIMIT_FROM_0);
    });
}

static void animTex3dVecUpdate(const VN_UpdNode *node, float time, __VN_Texture3D *texture)
{
    vn_eachCurve(node, [=](fcurve *fcv) {
        const float value = VN_fcurveValue(fcv, time, 1);
        // All three calls run for each curve. This relies on vn_setComponent leaving the vector
        // alone unless the type is one of the three that start at the given X type.
        vn_setComponent(&texture->scale, fcv->type, VN_FCV_TEXTURE3D_SCALING_X, vn_scalingValue(fcv, time));
        // The curve holds degrees and the texture radians: 90 becomes about 1.571.
        vn_setComponent(&texture->rotation, fcv->type, VN_FCV_TEXTURE3D_ROTATION_X, vn_radians(value));
        vn_setComponent(&texture->translation, fcv->type, VN_FCV_TEXTURE3D_TRANSLATION_X, value);
    });
}

void vn_animTex3dParamUpdate(VN_UpdNode *node, float time)
{
    auto *texture = static_cast<__VN_Texture3D *>(node->object);
    if (!texture)
        return;

    // The relation chooses the colour as well as the branch: VN_ATTR_TEXTURE3D_COLOUR1 gives index
    // 0, and VN_ATTR_TEXTURE3D_COLOUR5 has to give 4.
    if (node->relation >= VN_ATTR_TEXTURE3D_COLOUR1 && node->relation <= VN_ATTR_TEXTURE3D_COLOUR5)
        animTex3dColorUpdate(node, time, &texture->colors[node->relation - VN_ATTR_TEXTURE3D_COLOUR1]);
    else if (node->relation >= VN_ATTR_TEXTURE3D_SCALING && node->relation <= VN_ATTR_TEXTURE3D_TRANSLATION)
        animTex3dVecUpdate(node, time, texture);
    else
        vn_animateField(textureFields, node, time);
    // Comes after all the branches, so that it works with the new values whichever parameter the
    // node drives.
    VN_updTxt3dTurb(texture);
}

// --- render settings

template <class Record>
struct SettingField {
    // Compared with the type of each curve to find the float it drives. A further fade or fog
    // value needs just a row in its table.
    int curveType;
    float Record::*field;
};

static constexpr SettingField<VN_Fade> fadeFields[] = {
    {VN_FCV_FADE_START, &VN_Fade::fdstrt},       {VN_FCV_FADE_STOP, &VN_Fade::fdstop},
    {VN_FCV_FADE_COLOUR_RED, &VN_Fade::fdred},   {VN_FCV_FADE_COLOUR_GREEN, &VN_Fade::fdgreen},
    {VN_FCV_FADE_COLOUR_BLUE, &VN_Fade::fdblue}, {VN_FCV_FADE_TRANSPARENCY, &VN_Fade::fdtransp},
};
static constexpr SettingField<VN_Fog> fogFields[] = {
    {VN_FCV_FOG_START, &VN_Fog::fostrt},       {VN_FCV_FOG_STOP, &VN_Fog::fostop},
    {VN_FCV_FOG_COLOUR_RED, &VN_Fog::fored},   {VN_FCV_FOG_COLOUR_GREEN, &VN_Fog::fogreen},
    {VN_FCV_FOG_COLOUR_BLUE, &VN_Fog::foblue}, {VN_FCV_FOG_DENSITY, &VN_Fog::fodens},
    {VN_FCV_FOG_BASE, &VN_Fog::fobase},        {VN_FCV_FOG_THICKNESS, &VN_Fog::fothick},
};

// A render under way works on a copy of the scene's settings, which then changes as well.
template <class Record, size_t N>
static void animateSettings(const SettingField<Record> (&fields)[N], const VN_UpdNode *node, float time,
                            Record VN_RenControl::*part)
{
    auto *control = static_cast<VN_RenControl *>(node->object);
    if (!control)
        return;

    // The curve's own type decides, not the node's relation, so one node can drive several
    // settings. A curve whose type has no row is not even evaluated.
    vn_eachCurve(node, [&](fcurve *fcv) {
        for (const SettingField<Record> &field : fields) {
            if (field.curveType != fcv->type)
                continue;
            const float value = VN_fcurveValue(fcv, time, 1);
            // Reads as (control->*part).*(field.field): first the fade or fog record inside the
            // settings, then the float inside that record.
            control->*part.*field.field = value;
            // Only the default settings are mirrored into VN_ren, and only while vn_renderPass is
            // set; other settings change alone. Without this the pass would go on with the value
            // its copy had before.
            if (vn_renderPass && control == &VN_defaultControl)
                VN_ren.*part.*field.field = value;
        }
    });
}

// Record is deduced from both the table and the member pointer, so pairing the fade table with the
// fog record would not compile.
void vn_animFadeUpdate(VN_UpdNode *node, float time)
{
    animateSettings(fadeFields, node, time, &VN_RenControl::fade);
}

void vn_animFogUpdate(VN_UpdNode *node, float time)
{
    animateSettings(fogFields, node, time, &VN_RenControl::fog);
}

// Waves read the value that this leaves in the curve.
void vn_animWaveParamUpdate(VN_UpdNode *node, float time)
{
    // The result is dropped because the call is made for what it stores in the curve. The object
    // is only tested, not written.
    if (node->object)
        VN_fcurveValue(vn_firstCurve(node), time, 1);
}
