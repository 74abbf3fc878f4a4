#pragma once

struct QLN_Elem;
struct QLN_Scene;

// What a light is like, property by property; angles are degrees. FcurveCreate gives the handle of a new curve, which
// fcurve.h works on; 4: the property has one. FcurveGet gives a handle with `elemid` -1 when it has none. The element of a
// spot light's interest serves as well as the light's, but each is seen or hidden by itself.

int QLN_lightGetVisible(const QLN_Scene *scene, const QLN_Elem *element, short *value);
int QLN_lightSetVisible(const QLN_Scene *scene, const QLN_Elem *element, short value);
int QLN_lightGetPosition(const QLN_Scene *scene, const QLN_Elem *element, float *x, float *y, float *z);
int QLN_lightSetPosition(const QLN_Scene *scene, const QLN_Elem *element, float x, float y, float z);
int QLN_lightGetColor(const QLN_Scene *scene, const QLN_Elem *element, float *red, float *green, float *blue);
int QLN_lightSetColor(const QLN_Scene *scene, const QLN_Elem *element, float red, float green, float blue);

// Where its fall-off begins and ends; 10000: it has none
int QLN_lightGetStart(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_lightSetStart(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_lightGetEnd(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_lightSetEnd(const QLN_Scene *scene, const QLN_Elem *element, float value);
// How much of it is left in its shadows
int QLN_lightGetShadow(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_lightSetShadow(const QLN_Scene *scene, const QLN_Elem *element, float value);

// Lights with an extent: point and spot lights only, and all but the first pair refuse while it is off: 4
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

// Lights the models of its list only, or with `include` 0 all others.
// Its models are related to it: QLN_relationCreate with VN_REL_SELECTIVE_MODELS, the models active and the light passive
int QLN_lightGetSelective(const QLN_Scene *scene, const QLN_Elem *element, short *value);
int QLN_lightSetSelective(const QLN_Scene *scene, const QLN_Elem *element, short value);
int QLN_lightGetInclude(const QLN_Scene *scene, const QLN_Elem *element, short *value);
int QLN_lightSetInclude(const QLN_Scene *scene, const QLN_Elem *element, short value);

// VN_ShadowType; maps are for spot lights only: 4
int QLN_lightGetShadowType(const QLN_Scene *scene, const QLN_Elem *element, int *value);
int QLN_lightSetShadowType(const QLN_Scene *scene, const QLN_Elem *element, int value);

// --- Of spot lights; others refuse: 4
int QLN_spotLightGetInterest(const QLN_Scene *scene, const QLN_Elem *element, float *x, float *y, float *z);
int QLN_spotLightSetInterest(const QLN_Scene *scene, const QLN_Elem *element, float x, float y, float z);
int QLN_spotLightGetCone(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_spotLightSetCone(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_spotLightGetSpread(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_spotLightSetSpread(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_spotLightGetPenumbra(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_spotLightSetPenumbra(const QLN_Scene *scene, const QLN_Elem *element, float value);

// Shadow maps; the resolution and the step are at least 1
int QLN_spotLightGetMapResolution(const QLN_Scene *scene, const QLN_Elem *element, int *value);
int QLN_spotLightSetMapResolution(const QLN_Scene *scene, const QLN_Elem *element, int value);
int QLN_spotLightGetFilterSize(const QLN_Scene *scene, const QLN_Elem *element, int *value);
int QLN_spotLightSetFilterSize(const QLN_Scene *scene, const QLN_Elem *element, int value);
int QLN_spotLightGetFilterStep(const QLN_Scene *scene, const QLN_Elem *element, int *value);
int QLN_spotLightSetFilterStep(const QLN_Scene *scene, const QLN_Elem *element, int value);

// --- Of suns: seconds since 1970, which say where it stands. A float holds today only to the minute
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
