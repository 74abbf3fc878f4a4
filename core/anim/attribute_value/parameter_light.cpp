// The parameters of lights. Not every kind of light has them all.

#include "core/anim/attribute_value/parameter.h"
#include "core/graphic/graflist.h"
#include "core/matter/light.h"
#include "core/matter/udf.h"
#include "core/model/current_scene.h"

static constexpr vn_Param<light> params[] = {
    {148, VN_FIELD(light, position)},
    {22, VN_FIELD(light, colour)},
    {28, VN_FIELD(light, start)},
    {29, VN_FIELD(light, end)},
    {30, VN_FIELD(light, umbra)},
    {546, VN_FIELD(light, shadowType), VN_FORM_CHOICE, VN_validLightShadowType},
    {386, VN_FIELD(light, selective), VN_FORM_SWITCH, VN_lightValidateSelective},
    {387, VN_FIELD(light, include), VN_FORM_SWITCH},
};

// Lights that may have an area
static constexpr vn_Param<light> areaParams[] = {
    {381, VN_FIELD(light, area), VN_FORM_SWITCH, VN_lightValidateAreaLight},
    {382, VN_FIELD(light, areaType), VN_FORM_CHOICE, VN_lightValidateAreaType},
    {383, VN_FIELD(light, areaSamplesU), VN_FORM_INTEGER},
    {384, VN_FIELD(light, areaSamplesV), VN_FORM_INTEGER},
    {385, VN_FIELD(light, areaRelative), VN_FORM_SWITCH},
    {215, VN_FIELD(light, areaRotation), VN_FORM_DEGREES, VN_lightValidateAreaRotation},
    {218, VN_FIELD(light, areaScaling), VN_FORM_FLOAT, VN_lightValidateAreaScaling},
};
enum { AREA = 381, AREA_RELATIVE = 385 };

static constexpr vn_Param<light> spotParams[] = {
    {151, VN_FIELD(light, interest)},
    {25, VN_FIELD(light, cone), VN_FORM_DEGREES},
    {26, VN_FIELD(light, spread), VN_FORM_DEGREES},
};

// Other lights take these too, and give 0.
static constexpr vn_Param<light> shadowParams[] = {
    {547, VN_FIELD(light, penumbra)},
    {548, VN_FIELD(light, mapResolution), VN_FORM_INTEGER, VN_validLightMapRes},
    {549, VN_FIELD(light, filterSize), VN_FORM_INTEGER},
    {550, VN_FIELD(light, filterStep), VN_FORM_INTEGER, VN_validLightFilterStep},
};

static constexpr vn_Param<VN_SunData> sunParams[] = {
    {189, VN_FIELD(VN_SunData, time)},
    {379, VN_FIELD(VN_SunData, longitude), VN_FORM_FLOAT, vn_Fixed()},
    {380, VN_FIELD(VN_SunData, latitude), VN_FORM_FLOAT, vn_Fixed()},
};

enum { VISIBLE = 176, POSITION_ON_PATH = 31, INTEREST_ON_PATH = 32, SHADER = 388, NOTHING = 389 };

static light *ifSpot(light *lit)
{
    return lit->type == VN_LIGHT_SPOT ? lit : nullptr;
}

static light *ifArea(light *lit, int type)
{
    const bool mayHaveArea = lit->type == VN_LIGHT_POINT || lit->type == VN_LIGHT_SPOT;
    return mayHaveArea && (lit->area || type == AREA) ? lit : nullptr;
}

static VN_SunData *sunOf(light *lit)
{
    return lit->type == VN_LIGHT_SUN ? lit->sun : nullptr;
}

static __VN_GrafNode *nodeOf(light *lit)
{
    return VN_findGlData(vn_currentGrafList(), lit, VN_lightGetGrafType(lit));
}

static int getVisible(light *lit, VN_AttributeValue *value)
{
    if (const __VN_GrafNode *node = nodeOf(lit)) {
        value->type = VN_TYP_BOOLEAN;
        value->value.h = node->display == VN_SHOW_VISIBLE;
    }
    return 1;
}

static int getShader(const light *lit, VN_AttributeValue *value)
{
    if (lit->shader) {
        value->type = VN_TYP_STRING;
        value->value.s = lit->shader->name;
    }
    return 1;
}

int VN_lightGetParam(int fcvType, light *lit, fcurve *fcv, VN_AttributeValue *value)
{
    vn_valueReset(value);
    vn_curveLetGo(fcv);
    if (!lit)
        return 0;

    switch (fcvType) {
    case VISIBLE:
        return getVisible(lit, value);
    case SHADER:
        return getShader(lit, value);
    case NOTHING:
        return 1;
    case POSITION_ON_PATH:
    case INTEREST_ON_PATH:
        return vn_curveParamGet(fcv, value);
    }
    if (vn_findParam(shadowParams, fcvType) && !ifSpot(lit))
        return 1;
    if (fcvType == AREA_RELATIVE && !ifSpot(lit)) // relative to an icon that only spot lights turn
        return 0;

    return vn_paramGet(params, fcvType, lit, value) ||
           vn_paramGet(areaParams, fcvType, ifArea(lit, fcvType), value) ||
           vn_paramGet(spotParams, fcvType, ifSpot(lit), value) ||
           vn_paramGet(shadowParams, fcvType, lit, value) ||
           vn_paramGet(sunParams, fcvType, sunOf(lit), value);
}

static int setVisible(light *lit, const VN_AttributeValue *value)
{
    if (__VN_GrafNode *node = nodeOf(lit)) {
        lit->visible = vn_valueNumber(value, VN_FORM_SWITCH) != 0;
        node->display = lit->visible ? VN_SHOW_VISIBLE : VN_SHOW_HIDDEN;
    }
    return 1;
}

int VN_lightSetParam(int fcvType, light *lit, fcurve *fcv, VN_AttributeValue *value)
{
    if (!lit)
        return 0;

    switch (fcvType) {
    case VISIBLE:
        return setVisible(lit, value);
    case POSITION_ON_PATH:
    case INTEREST_ON_PATH:
        return vn_pathParamSet(fcvType, VN_CHAP_LIGHTS, lit, fcv, value);
    }

    if (vn_paramSet(sunParams, fcvType, sunOf(lit), value))
        return VN_lightSunValidateDateTime(lit) == 0;

    return vn_paramSet(params, fcvType, lit, value) ||
           vn_paramSet(areaParams, fcvType, ifArea(lit, fcvType), value) ||
           vn_paramSet(spotParams, fcvType, ifSpot(lit), value) ||
           vn_paramSet(shadowParams, fcvType, lit, value);
}
