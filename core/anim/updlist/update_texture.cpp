// Picture textures take their values from curves, and their picture from a list.

#include <fstream>
#include <string.h>
#include <string>

#include "core/anim/fcurve_types.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/relation_types.h"
#include "core/matter/texture2d.h"
#include "core/system/process.h"
#include "core/system/text.h"

static constexpr vn_AnimatedField<__VN_LclMap> fields[] = {
    {VN_ATTR_TEXTURE2D_U_SCALE, &__VN_LclMap::uScale, VN_LIMIT_NONE},
    {VN_ATTR_TEXTURE2D_V_SCALE, &__VN_LclMap::vScale, VN_LIMIT_NONE},
    {VN_ATTR_TEXTURE2D_U_OFFSET, &__VN_LclMap::uOffset, VN_LIMIT_NONE},
    {VN_ATTR_TEXTURE2D_V_OFFSET, &__VN_LclMap::vOffset, VN_LIMIT_NONE},
    {VN_ATTR_TEXTURE2D_BLENDING, &__VN_LclMap::blending, VN_LIMIT_NONE},
    {VN_ATTR_TEXTURE2D_AMBIENT, &__VN_LclMap::ambient, VN_LIMIT_FROM_0},
    {VN_ATTR_TEXTURE2D_DIFFUSE, &__VN_LclMap::diffuse, VN_LIMIT_FROM_0},
    {VN_ATTR_TEXTURE2D_SPECULAR, &__VN_LclMap::specular, VN_LIMIT_FROM_0},
    {VN_ATTR_TEXTURE2D_TRANSPARENCY, &__VN_LclMap::transparency, VN_LIMIT_NONE},
    {VN_ATTR_TEXTURE2D_REFLECTION, &__VN_LclMap::reflection, VN_LIMIT_NONE},
    {VN_ATTR_TEXTURE2D_ROUGHNESS, &__VN_LclMap::roughness, VN_LIMIT_NONE},
    {VN_ATTR_TEXTURE2D_REFLECT_MAP, &__VN_LclMap::refMap, VN_LIMIT_FROM_0},
    {VN_ATTR_TEXTURE2D_ROTATION, &__VN_LclMap::rotation, VN_LIMIT_DEGREES},
};

// The support on which the picture lies
static void animTex2dVecUpdate(const VN_UpdNode *node, float time, __VN_LclMap *texture)
{
    vn_eachCurve(node, [=](fcurve *fcv) {
        const float value = VN_fcurveValue(fcv, time, 1);
        vn_setComponent(&texture->rot, fcv->type, VN_FCV_TEXTURE2D_SUPPORT_ROTATION_X, vn_radians(value));
        vn_setComponent(&texture->scal, fcv->type, VN_FCV_TEXTURE2D_SUPPORT_SCALING_X,
                        vn_scalingValue(fcv, time));
        vn_setComponent(&texture->trans, fcv->type, VN_FCV_TEXTURE2D_SUPPORT_TRANSLATION_X, value);
    });
}

void vn_animTex2dParamUpdate(VN_UpdNode *node, float time)
{
    auto *texture = static_cast<__VN_LclMap *>(node->object);
    if (!texture)
        return;

    if (node->relation >= VN_ATTR_TEXTURE2D_SUPPORT_ROTATION)
        animTex2dVecUpdate(node, time, texture);
    else
        vn_animateField(fields, node, time);
    VN_texture2DSetDirty(texture);
    texture->glUpdate |= 2;
    VN_updTxt2dEffects(texture);
}

// --- pictures from a list: a text file with one name a line, the first for frame 1

static int vn_texture2DSetFramePicture(__VN_LclMap *texture, const char *name)
{
    if (!texture || !name || (texture->frameName && strcmp(texture->frameName, name) == 0))
        return 1;

    VN_strSet(&texture->frameName, name);
    return 0;
}

// The name in that line, without blanks around it and ".pic"; false when there is no such line.
static bool readLine(const char *path, int number, std::string *name)
{
    std::ifstream file(path ? path : "");
    for (int line = 0; line < number; ++line)
        if (!std::getline(file, *name))
            return false;

    const char *stripped = VN_stripPicExtension(name->data());
    *name = std::string(stripped ? stripped : "");
    return true;
}

int vn_texture2DPictureListUpdate(__VN_LclMap *texture, int frame)
{
    if (!texture)
        return 1;

    std::string name;
    if (frame < 1 || !texture->anim || !readLine(texture->picName, frame, &name))
        name = std::string(VN_resdir ? VN_resdir : "") + "/noIcon";
    return name.empty() || vn_texture2DSetFramePicture(texture, name.c_str());
}
