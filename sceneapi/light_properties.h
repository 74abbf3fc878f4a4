#pragma once

struct QLN_Elem;
struct QLN_Scene;

// The properties of a light, one by one; angles are degrees, except in the curves of AreaRotation, which hold
// radians. Functions with FcurveCreate give the handle of a new curve, on which those of fcurve.h work; VN_ERR_ERROR:
// the property has a curve. Functions with FcurveGet give a handle with `elemid` -1 if there is no curve. The element
// of a spot light's interest serves as well as the light's, but each has its own visibility.

// QLN_lightCreate gives the interest of a spot light. The light itself, which shines until it is hidden, is found by
// its name: QLN_elemGet(interest.ed, interest.chapid, "spot1", &spot)
int QLN_lightGetVisible(const QLN_Scene *scene, const QLN_Elem *element, short *value);
int QLN_lightSetVisible(const QLN_Scene *scene, const QLN_Elem *element, short value);
int QLN_lightGetPosition(const QLN_Scene *scene, const QLN_Elem *element, float *x, float *y, float *z);
int QLN_lightSetPosition(const QLN_Scene *scene, const QLN_Elem *element, float x, float y, float z);
int QLN_lightGetColor(const QLN_Scene *scene, const QLN_Elem *element, float *red, float *green, float *blue);
int QLN_lightSetColor(const QLN_Scene *scene, const QLN_Elem *element, float red, float green, float blue);

// The distances at which its fall-off begins and ends; 10000: no fall-off
int QLN_lightGetStart(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_lightSetStart(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_lightGetEnd(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_lightSetEnd(const QLN_Scene *scene, const QLN_Elem *element, float value);
// How much of the light remains in its shadows
int QLN_lightGetShadow(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_lightSetShadow(const QLN_Scene *scene, const QLN_Elem *element, float value);

// Area lights: only point and spot lights can be such. While the flag is off, all functions but the first two refuse
// with VN_ERR_ERROR
int QLN_lightGetAreaFlag(const QLN_Scene *scene, const QLN_Elem *element, short *value);
int QLN_lightSetAreaFlag(const QLN_Scene *scene, const QLN_Elem *element, short value);
// VN_AreaType
int QLN_lightGetAreaType(const QLN_Scene *scene, const QLN_Elem *element, int *value);
int QLN_lightSetAreaType(const QLN_Scene *scene, const QLN_Elem *element, int value);
int QLN_lightGetAreaSample(const QLN_Scene *scene, const QLN_Elem *element, int *u, int *v);
int QLN_lightSetAreaSample(const QLN_Scene *scene, const QLN_Elem *element, int u, int v);
int QLN_lightGetAreaRelative(const QLN_Scene *scene, const QLN_Elem *element, short *value);
int QLN_lightSetAreaRelative(const QLN_Scene *scene, const QLN_Elem *element, short value);
int QLN_lightGetAreaRotation(const QLN_Scene *scene, const QLN_Elem *element, float *x, float *y, float *z);
int QLN_lightSetAreaRotation(const QLN_Scene *scene, const QLN_Elem *element, float x, float y, float z);
int QLN_lightGetAreaScaling(const QLN_Scene *scene, const QLN_Elem *element, float *x, float *y, float *z);
int QLN_lightSetAreaScaling(const QLN_Scene *scene, const QLN_Elem *element, float x, float y, float z);

// include 1: lights only the models of its list; 0: lights all others. QLN_relationCreate puts models on the list, with
// VN_REL_SELECTIVE_MODELS, the models active and the light passive
int QLN_lightGetSelective(const QLN_Scene *scene, const QLN_Elem *element, short *value);
int QLN_lightSetSelective(const QLN_Scene *scene, const QLN_Elem *element, short value);
int QLN_lightGetInclude(const QLN_Scene *scene, const QLN_Elem *element, short *value);
int QLN_lightSetInclude(const QLN_Scene *scene, const QLN_Elem *element, short value);

// VN_ShadowType. VN_ERR_ERROR: only spot lights can have shadow maps
int QLN_lightGetShadowType(const QLN_Scene *scene, const QLN_Elem *element, int *value);
int QLN_lightSetShadowType(const QLN_Scene *scene, const QLN_Elem *element, int value);

// --- Spot lights only. VN_ERR_ERROR: another kind of light
int QLN_spotLightGetInterest(const QLN_Scene *scene, const QLN_Elem *element, float *x, float *y, float *z);
int QLN_spotLightSetInterest(const QLN_Scene *scene, const QLN_Elem *element, float x, float y, float z);
int QLN_spotLightGetCone(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_spotLightSetCone(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_spotLightGetSpread(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_spotLightSetSpread(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_spotLightGetPenumbra(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_spotLightSetPenumbra(const QLN_Scene *scene, const QLN_Elem *element, float value);

// Shadow maps. Resolution and step are at least 1
int QLN_spotLightGetMapResolution(const QLN_Scene *scene, const QLN_Elem *element, int *value);
int QLN_spotLightSetMapResolution(const QLN_Scene *scene, const QLN_Elem *element, int value);
int QLN_spotLightGetFilterSize(const QLN_Scene *scene, const QLN_Elem *element, int *value);
int QLN_spotLightSetFilterSize(const QLN_Scene *scene, const QLN_Elem *element, int value);
int QLN_spotLightGetFilterStep(const QLN_Scene *scene, const QLN_Elem *element, int *value);
int QLN_spotLightSetFilterStep(const QLN_Scene *scene, const QLN_Elem *element, int value);

// --- Suns only: the time that decides where the sun stands, in seconds since 1970. A float holds present times only to
// the minute
int QLN_sunLightGetTime(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_sunLightSetTime(const QLN_Scene *scene, const QLN_Elem *element, float value);

// --- Curves

int QLN_lightFcurveCreateVisible(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_lightFcurveGetVisible(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_lightFcurveCreatePosition(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x, QLN_Elem *y,
                                  QLN_Elem *z);
int QLN_lightFcurveGetPosition(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x, QLN_Elem *y,
                               QLN_Elem *z);
int QLN_lightFcurveCreateColor(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *red,
                               QLN_Elem *green, QLN_Elem *blue);
int QLN_lightFcurveGetColor(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *red, QLN_Elem *green,
                            QLN_Elem *blue);
int QLN_lightFcurveCreateStart(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_lightFcurveGetStart(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_lightFcurveCreateEnd(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_lightFcurveGetEnd(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_lightFcurveCreateShadow(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_lightFcurveGetShadow(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_lightFcurveCreateAreaRotation(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x,
                                      QLN_Elem *y, QLN_Elem *z);
int QLN_lightFcurveGetAreaRotation(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x, QLN_Elem *y,
                                   QLN_Elem *z);
int QLN_lightFcurveCreateAreaScaling(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x,
                                     QLN_Elem *y, QLN_Elem *z);
int QLN_lightFcurveGetAreaScaling(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x, QLN_Elem *y,
                                  QLN_Elem *z);
int QLN_spotLightFcurveCreateInterest(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x,
                                      QLN_Elem *y, QLN_Elem *z);
int QLN_spotLightFcurveGetInterest(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x, QLN_Elem *y,
                                   QLN_Elem *z);
int QLN_spotLightFcurveCreateCone(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_spotLightFcurveGetCone(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_spotLightFcurveCreateSpread(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_spotLightFcurveGetSpread(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_sunLightFcurveCreateTime(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_sunLightFcurveGetTime(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
