#pragma once

struct QLN_Elem;
struct QLN_Scene;

// Lights. A spot light stands for two elements, the light and its interest, and all functions take either.
// light_properties.h has what they are like.

// VN_LightType; 76 no such type. Names are light1, spot1, inf_light1 and sun1. Of a spot light the handle is the
// interest's
int QLN_lightCreate(const QLN_Scene *scene, int type, QLN_Elem *element);
int QLN_lightGetType(const QLN_Scene *scene, const QLN_Elem *element, int *type);

// 73 another kind, if lights are checked
int qln_lightVerify(const QLN_Scene *scene, const QLN_Elem *element);
int qln_spotLightVerify(const QLN_Scene *scene, const QLN_Elem *element);
int qln_sunLightVerify(const QLN_Scene *scene, const QLN_Elem *element);

// --- The light, or its interest, follows a curve: a spline or a NURBS curve. QLN_relationCreate makes it do so, by
// these two, and QLN_relationDestroy ends it

int qln_lightRelationCreateLigPath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *light);
int qln_lightRelationCreateLigIntPath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *light);

// When it is at the start and at the end of the curve, in seconds. 4: it doesn't follow this one
int QLN_lightRelationGetLigPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                      float *startTime, float *endTime);
int QLN_lightRelationSetLigPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                      float startTime, float endTime);
int QLN_lightRelationGetLigIntPathTiming(const QLN_Scene *scene, const QLN_Elem *path,
                                         const QLN_Elem *passive, float *startTime, float *endTime);
int QLN_lightRelationSetLigIntPathTiming(const QLN_Scene *scene, const QLN_Elem *path,
                                         const QLN_Elem *passive, float startTime, float endTime);
