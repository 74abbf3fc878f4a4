#pragma once

struct QLN_Elem;
struct QLN_Scene;

// Lights. A spot light has two elements, the light and its interest, and all functions take either. light_properties.h
// has the properties of lights.

// Creates a light of a VN_LightType, named light1, spot1, inf_light1 or sun1. For a spot light the handle is that of
// its interest. QLN_ERR_LIGHT_TYPE: no such type
int QLN_lightCreate(const QLN_Scene *scene, int type, QLN_Elem *element);
int QLN_lightGetType(const QLN_Scene *scene, const QLN_Elem *element, int *type);

// QLN_ERR_ELEMENT_KIND: the element isn't a light, or not one of this kind, if lights are checked
int qln_lightVerify(const QLN_Scene *scene, const QLN_Elem *element);
int qln_spotLightVerify(const QLN_Scene *scene, const QLN_Elem *element);
int qln_sunLightVerify(const QLN_Scene *scene, const QLN_Elem *element);

// --- The light or its interest follows a curve, either a spline or a NURBS curve. QLN_relationCreate calls the next
// two functions to start it, and QLN_relationDestroy ends it

int qln_lightRelationCreateLigPath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *light);
int qln_lightRelationCreateLigIntPath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *light);

// The times, in seconds, at which the light is at the start and at the end of the curve. VN_ERR_ERROR: it follows
// another curve
int QLN_lightRelationGetLigPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                      float *startTime, float *endTime);
int QLN_lightRelationSetLigPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                      float startTime, float endTime);
int QLN_lightRelationGetLigIntPathTiming(const QLN_Scene *scene, const QLN_Elem *path,
                                         const QLN_Elem *passive, float *startTime, float *endTime);
int QLN_lightRelationSetLigIntPathTiming(const QLN_Scene *scene, const QLN_Elem *path,
                                         const QLN_Elem *passive, float startTime, float endTime);
