// Materials, solid textures and render settings take their values from curves.

#include "core/anim/updlist/update_node.h"
#include "core/matter/material.h"
#include "core/matter/texture3d.h"
#include "core/render/rencontrol.h"

// Colours whose curves follow each other as red, green, blue: a curve of any colour fits each of them.
static void setColour(const VN_UpdNode *node, float time, int firstType, int lastType, vn_CurveLimit limit,
                      VN_RGBA *colour)
{
    VN_Vector rgb = {colour->red, colour->green, colour->blue};
    vn_eachCurve(node, [&](fcurve *fcv) {
        if (fcv->type >= firstType && fcv->type <= lastType)
            vn_setComponent(&rgb, (fcv->type - firstType) % 3, 0,
                            vn_limited(VN_fcurveValue(fcv, time, 1), limit));
    });
    *colour = {rgb.x, rgb.y, rgb.z, colour->alpha};
}

// --- materials

static constexpr vn_AnimatedField<__VN_Material> materialFields[] = {
    {304, &__VN_Material::exponent, VN_LIMIT_FROM_0}, {305, &__VN_Material::reflect, VN_LIMIT_FROM_0},
    {307, &__VN_Material::transp, VN_LIMIT_FROM_0},   {310, &__VN_Material::refraction, VN_LIMIT_FROM_0},
    {311, &__VN_Material::blurWidth, VN_LIMIT_NONE},  {312, &__VN_Material::blurDecay, VN_LIMIT_NONE},
};
static constexpr int REFLECTION_BLUR = 306, TRANSPARENCY_BLUR = 308;

void vn_animMatParamUpdate(VN_UpdNode *node, float time)
{
    auto *material = static_cast<__VN_Material *>(node->object);
    if (!material)
        return;

    VN_RGBA *const colours[] = {&material->ambient, &material->diffuse, &material->specular};
    fcurve *fcv = vn_firstCurve(node);
    if (node->relation <= 303)
        setColour(node, time, 45, 53, VN_LIMIT_NONE, colours[node->relation - 301]);
    else if (node->relation == REFLECTION_BLUR && fcv)
        material->reflectBlur.amount = vn_limited(VN_fcurveValue(fcv, time, 1), VN_LIMIT_FROM_0);
    else if (node->relation == TRANSPARENCY_BLUR && fcv)
        material->transpBlur.amount = vn_limited(VN_fcurveValue(fcv, time, 1), VN_LIMIT_FROM_0);
    else
        vn_animateField(materialFields, node, time);
}

// --- solid textures

static constexpr vn_AnimatedField<__VN_Texture3D> textureFields[] = {
    {511, &__VN_Texture3D::frequency, VN_LIMIT_NONE},
    {512, &__VN_Texture3D::angle, VN_LIMIT_DEGREES},
    {513, &__VN_Texture3D::turbulence, VN_LIMIT_NONE},
    {514, &__VN_Texture3D::exponent, VN_LIMIT_NONE},
    {515, &__VN_Texture3D::blending, VN_LIMIT_NONE},
    {521, &__VN_Texture3D::fct1, VN_LIMIT_0_TO_1},
    {522, &__VN_Texture3D::fct2, VN_LIMIT_0_TO_1},
    {523, &__VN_Texture3D::fct3, VN_LIMIT_0_TO_1},
    {527, &__VN_Texture3D::ambient, VN_LIMIT_FROM_0},
    {528, &__VN_Texture3D::diffuse, VN_LIMIT_FROM_0},
    {529, &__VN_Texture3D::specular, VN_LIMIT_FROM_0},
    {530, &__VN_Texture3D::transparency, VN_LIMIT_FROM_MINUS_1},
    {531, &__VN_Texture3D::reflection, VN_LIMIT_FROM_MINUS_1},
    {532, &__VN_Texture3D::roughness, VN_LIMIT_NONE},
};

static void animTex3dColorUpdate(const VN_UpdNode *node, float time, VN_RGBA *colour)
{
    setColour(node, time, 76, 90, VN_LIMIT_FROM_0, colour);
    vn_eachCurve(node, [=](fcurve *fcv) {
        if (fcv->type >= 156 && fcv->type <= 160)
            colour->alpha = vn_limited(VN_fcurveValue(fcv, time, 1), VN_LIMIT_FROM_0);
    });
}

static void animTex3dVecUpdate(const VN_UpdNode *node, float time, __VN_Texture3D *texture)
{
    vn_eachCurve(node, [=](fcurve *fcv) {
        const float value = VN_fcurveValue(fcv, time, 1);
        vn_setComponent(&texture->scale, fcv->type, 91, vn_scalingValue(fcv, time));
        vn_setComponent(&texture->rotation, fcv->type, 94, vn_radians(value));
        vn_setComponent(&texture->translation, fcv->type, 97, value);
    });
}

void vn_animTex3dParamUpdate(VN_UpdNode *node, float time)
{
    auto *texture = static_cast<__VN_Texture3D *>(node->object);
    if (!texture)
        return;

    if (node->relation >= 516 && node->relation <= 520)
        animTex3dColorUpdate(node, time, &texture->colors[node->relation - 516]);
    else if (node->relation >= 524 && node->relation <= 526)
        animTex3dVecUpdate(node, time, texture);
    else
        vn_animateField(textureFields, node, time);
    VN_updTxt3dTurb(texture);
}

// --- render settings

template <class Record>
struct SettingField {
    int curveType;
    float Record::*field;
};

static constexpr SettingField<VN_Fade> fadeFields[] = {
    {60, &VN_Fade::fdstrt},  {61, &VN_Fade::fdstop}, {62, &VN_Fade::fdred},
    {63, &VN_Fade::fdgreen}, {64, &VN_Fade::fdblue}, {65, &VN_Fade::fdtransp},
};
static constexpr SettingField<VN_Fog> fogFields[] = {
    {198, &VN_Fog::fostrt}, {199, &VN_Fog::fostop}, {200, &VN_Fog::fored},  {201, &VN_Fog::fogreen},
    {202, &VN_Fog::foblue}, {203, &VN_Fog::fodens}, {204, &VN_Fog::fobase}, {205, &VN_Fog::fothick},
};

// A render under way works on a copy of the scene's settings, which then changes as well.
template <class Record, size_t N>
static void animateSettings(const SettingField<Record> (&fields)[N], const VN_UpdNode *node, float time,
                            Record VN_RenControl::*part)
{
    auto *control = static_cast<VN_RenControl *>(node->object);
    if (!control)
        return;

    vn_eachCurve(node, [&](fcurve *fcv) {
        for (const SettingField<Record> &field : fields) {
            if (field.curveType != fcv->type)
                continue;
            const float value = VN_fcurveValue(fcv, time, 1);
            control->*part.*field.field = value;
            if (vn_renderPass && control == &VN_defaultControl)
                VN_ren.*part.*field.field = value;
        }
    });
}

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
    if (node->object)
        VN_fcurveValue(vn_firstCurve(node), time, 1);
}
