/*
 * Defines the functions of light_properties.h from a table with one row for each property. A row
 * gives the prefix and the name that go into the function names, the id of the property and a
 * label; the macro decides whether there are functions for curves too.
 */
#include "sceneapi/light_properties.h"

#include "sceneapi/light.h"
#include "sceneapi/property_table.h"

// This row stands for QLN_lightGetVisible(), QLN_lightSetVisible(), QLN_lightFcurveCreateVisible()
// and QLN_lightFcurveGetVisible(). A VALUE row, such as AreaFlag, has no curve functions. A vector
// row names the id of its first component only.
ANIMATED(light, Visible, short, VN_FCV_LIGHT_VISIBLE, "ligvis")
ANIMATED_VECTOR(light, Position, VN_FCV_LIGHT_POSITION_X, "lgetn", "x", "y", "z")
ANIMATED_VECTOR(light, Color, VN_FCV_LIGHT_COLOUR_RED, "lg", "r", "g", "b")
ANIMATED(light, Start, float, VN_FCV_LIGHT_START, "lgstrt")
ANIMATED(light, End, float, VN_FCV_LIGHT_END, "lgend")
ANIMATED(light, Shadow, float, VN_FCV_LIGHT_UMBRA, "lgumbr")
VALUE(light, AreaFlag, short, VN_FCV_AREA_LIGHT, "lgarea")
VALUE(light, AreaType, int, VN_FCV_AREA_KIND, "lgatyp")
VALUE_PAIR(light, AreaSample, int, VN_FCV_AREA_SAMPLES_U, "lgsmpu", VN_FCV_AREA_SAMPLES_V, "lgsmpv")
VALUE(light, AreaRelative, short, VN_FCV_AREA_RELATIVE, "lgarel")
ANIMATED_VECTOR(light, AreaRotation, VN_FCV_AREA_ROTATION_X, "larot", "x", "y", "z")
ANIMATED_VECTOR(light, AreaScaling, VN_FCV_AREA_SCALING_X, "lascl", "x", "y", "z")
VALUE(light, Selective, short, VN_FCV_SELECTIVE_LIGHT, "lgslct")
VALUE(light, Include, short, VN_FCV_SELECTIVE_INCLUDE, "lgincl")
VALUE(light, ShadowType, int, VN_FCV_LIGHT_SHADOW, "lgsdwtyp")

ANIMATED_VECTOR(spotLight, Interest, VN_FCV_LIGHT_INTEREST_X, "lgiet", "x", "y", "z")
ANIMATED(spotLight, Cone, float, VN_FCV_SPOT_CONE, "lgcone")
ANIMATED(spotLight, Spread, float, VN_FCV_SPOT_SPREAD, "lgsprd")
VALUE(spotLight, Penumbra, float, VN_FCV_SPOT_PENUMBRA, "lgpenumb")
VALUE(spotLight, MapResolution, int, VN_FCV_SHADOW_MAP_SIZE, "lgmapres")
VALUE(spotLight, FilterSize, int, VN_FCV_SHADOW_FILTER_SIZE, "lgfltrsz")
VALUE(spotLight, FilterStep, int, VN_FCV_SHADOW_FILTER_STEP, "lgfltrsp")

ANIMATED(sunLight, Time, float, VN_FCV_SUN_TIME, "suntim")
