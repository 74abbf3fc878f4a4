// The parameters of lights. Some kinds of lights don't have all of them.

#include "core/anim/attribute_value/curve_target.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/udf.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"

// Offered for every kind of light. The other tables are asked with a record that ifArea, ifSpot or
// ifSun may turn into null, except shadowParams, which VN_lightGetParam tests by itself.
static constexpr vn_Param<light> params[] = {
    {VN_FCV_LIGHT_POSITION_X, VN_FIELD(light, position)},
    {VN_FCV_LIGHT_COLOUR_RED, VN_FIELD(light, colour)},
    {VN_FCV_LIGHT_START, VN_FIELD(light, start)},
    {VN_FCV_LIGHT_END, VN_FIELD(light, end)},
    {VN_FCV_LIGHT_UMBRA, VN_FIELD(light, umbra)},
    {VN_FCV_LIGHT_SHADOW, VN_FIELD(light, shadowType), VN_FORM_CHOICE, VN_validLightShadowType},
    {VN_FCV_SELECTIVE_LIGHT, VN_FIELD(light, selective), VN_FORM_SWITCH, VN_lightValidateSelective},
    {VN_FCV_SELECTIVE_INCLUDE, VN_FIELD(light, include), VN_FORM_SWITCH},
};

// For lights that can have an area
static constexpr vn_Param<light> areaParams[] = {
    {VN_FCV_AREA_LIGHT, VN_FIELD(light, area), VN_FORM_SWITCH, VN_lightValidateAreaLight},
    {VN_FCV_AREA_KIND, VN_FIELD(light, areaType), VN_FORM_CHOICE, VN_validLightAreaType},
    {VN_FCV_AREA_SAMPLES_U, VN_FIELD(light, areaSamplesU), VN_FORM_INTEGER},
    {VN_FCV_AREA_SAMPLES_V, VN_FIELD(light, areaSamplesV), VN_FORM_INTEGER},
    {VN_FCV_AREA_RELATIVE, VN_FIELD(light, areaRelative), VN_FORM_SWITCH},
    {VN_FCV_AREA_ROTATION_X, VN_FIELD(light, areaRotation), VN_FORM_DEGREES, VN_lightValidateAreaRotation,
     VN_CURVE_RADIANS},
    {VN_FCV_AREA_SCALING_X, VN_FIELD(light, areaScaling), VN_FORM_FLOAT, VN_lightValidateAreaScaling},
};

// Both angles are radians in the record: a cone of 0.7854 is read as 45.
static constexpr vn_Param<light> spotParams[] = {
    {VN_FCV_LIGHT_INTEREST_X, VN_FIELD(light, interest)},
    {VN_FCV_SPOT_CONE, VN_FIELD(light, cone), VN_FORM_DEGREES},
    {VN_FCV_SPOT_SPREAD, VN_FIELD(light, spread), VN_FORM_DEGREES},
};

// Other lights than spots can store these too, but give 0.
static constexpr vn_Param<light> shadowParams[] = {
    {VN_FCV_SPOT_PENUMBRA, VN_FIELD(light, penumbra)},
    {VN_FCV_SHADOW_MAP_SIZE, VN_FIELD(light, mapResolution), VN_FORM_INTEGER, VN_validLightMapRes},
    {VN_FCV_SHADOW_FILTER_SIZE, VN_FIELD(light, filterSize), VN_FORM_INTEGER},
    {VN_FCV_SHADOW_FILTER_STEP, VN_FIELD(light, filterStep), VN_FORM_INTEGER, VN_validLightFilterStep},
};

// Only the time can be set. vn_Fixed makes vn_paramSet return 0 for longitude and latitude, though
// both can be read.
static constexpr vn_Param<VN_SunData> sunParams[] = {
    {VN_FCV_SUN_TIME, VN_FIELD(VN_SunData, time)},
    {VN_FCV_SUN_LONGITUDE, VN_FIELD(VN_SunData, longitude), VN_FORM_FLOAT, vn_Fixed()},
    {VN_FCV_SUN_LATITUDE, VN_FIELD(VN_SunData, latitude), VN_FORM_FLOAT, vn_Fixed()},
};

// Unlike ifSun, this doesn't look at the kind of light, so curves reach the sun data whatever the
// light is at the moment.
static VN_SunData *sunOfAnyLight(light *lit)
{
    return lit->sun;
}

// Curves also write parameters that the kind of light doesn't use, since the kind may be changed.
static const vn_CurveRows driven(params), drivenArea(areaParams), drivenSpot(spotParams);
// The rows describe a record apart from the light, so the curves need a function that leads from
// one to the other.
static const vn_CurveRows drivenSun(sunParams, sunOfAnyLight);

// Null makes vn_paramGet and vn_paramSet answer 0, and the chain of tables goes on to the next
// one.
static light *ifSpot(light *lit)
{
    return lit->type == VN_LIGHT_SPOT ? lit : nullptr;
}

// While the area is off, its parameters don't exist. The switch itself is excepted, or it could
// not be turned on again through this table.
static light *ifArea(light *lit, int type)
{
    return vn_lightHasPosition(lit) && (lit->area || type == VN_FCV_AREA_LIGHT) ? lit : nullptr;
}

static VN_SunData *ifSun(light *lit)
{
    return lit->type == VN_LIGHT_SUN ? lit->sun : nullptr;
}

// The graf type depends on the kind of light, so it is asked for at each search.
static __VN_GrafNode *nodeOf(light *lit)
{
    return VN_findGlData(vn_currentGrafList(), lit, VN_lightGetGrafType(lit));
}

static bool getVisible(light *lit, VN_AttributeValue *value)
{
    if (const __VN_GrafNode *node = nodeOf(lit)) {
        value->type = VN_TYP_BOOLEAN;
        value->value.h = node->display == VN_SHOW_VISIBLE;
    }
    return true;
}

// Without a shader the value stays a FLOAT 0 instead of a null string, so callers have to look at
// the type before they use value.s. The name still belongs to the shader.
static bool getShader(const light *lit, VN_AttributeValue *value)
{
    if (lit->shader) {
        value->type = VN_TYP_STRING;
        value->value.s = lit->shader->name;
    }
    return true;
}

// Types that no table holds are answered first, then those that this kind of light lacks; the
// tables come last. The first table with a row and a record fills the value, and || skips the
// rest.
int VN_lightGetParam(int fcvType, light *lit, fcurve *fcv, VN_AttributeValue *value)
{
    vn_valueReset(value);
    vn_curveDropSetValue(fcv);
    if (!lit)
        return 0;

    switch (fcvType) {
    case VN_FCV_LIGHT_VISIBLE:
        return getVisible(lit, value);
    case VN_FCV_LIGHT_SHADER:
        return getShader(lit, value);
    // Known but without a value: it succeeds and leaves FLOAT 0. Setting it gives 0, as no table
    // has a row for it.
    case VN_FCV_LIGHT_UNUSED:
        return 1;
    case VN_FCV_LIGHT_PATH:
    case VN_FCV_LIGHT_INTEREST_PATH:
        return vn_curveParamGet(fcv, value);
    }
    // Has to stand before the tables: shadowParams is asked there without ifSpot and would give
    // the stored number.
    if (vn_findParam(shadowParams, fcvType) && !ifSpot(lit))
        return 1;
    if (fcvType == VN_FCV_AREA_RELATIVE && !ifSpot(lit)) // relative to its direction: only spots have one
        return 0;

    return vn_paramGet(params, fcvType, lit, value) ||
           vn_paramGet(areaParams, fcvType, ifArea(lit, fcvType), value) ||
           vn_paramGet(spotParams, fcvType, ifSpot(lit), value) ||
           vn_paramGet(shadowParams, fcvType, lit, value) ||
           vn_paramGet(sunParams, fcvType, ifSun(lit), value);
}

static bool setVisible(light *lit, const VN_AttributeValue *value)
{
    if (__VN_GrafNode *node = nodeOf(lit)) {
        // Any number but 0 shows the light. The mark in the light and the display of its node
        // change together; without a node both stay as they are, and the call still returns true.
        lit->visible = vn_valueNumber(value, VN_FORM_SWITCH) != 0;
        node->display = lit->visible ? VN_SHOW_VISIBLE : VN_SHOW_HIDDEN;
    }
    return true;
}

// Accepts more than can be read back: shadow parameters are stored for every kind of light, and
// VN_FCV_AREA_RELATIVE for every light whose area is on, while reading gives these numbers only
// for spots.
int VN_lightSetParam(int fcvType, light *lit, fcurve *fcv, VN_AttributeValue *value)
{
    if (!lit)
        return 0;

    switch (fcvType) {
    case VN_FCV_LIGHT_VISIBLE:
        return setVisible(lit, value);
    case VN_FCV_LIGHT_PATH:
    case VN_FCV_LIGHT_INTEREST_PATH:
        return vn_pathParamSet(fcvType, VN_CHAP_LIGHTS, lit, fcv, value);
    }

    // The sun goes first because its time is checked after it was stored, and the outcome of that
    // check is the result. Longitude and latitude give 0 here and find no row in the tables below.
    if (vn_paramSet(sunParams, fcvType, ifSun(lit), value))
        return VN_lightSunValidateDateTime(lit) == 0;

    // A number that a row's function refuses also gives 0. The remaining tables are then asked,
    // but have no row for that type.
    return vn_paramSet(params, fcvType, lit, value) ||
           vn_paramSet(areaParams, fcvType, ifArea(lit, fcvType), value) ||
           vn_paramSet(spotParams, fcvType, ifSpot(lit), value) ||
           vn_paramSet(shadowParams, fcvType, lit, value);
}
