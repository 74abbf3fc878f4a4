#pragma once

struct QLN_Elem;
struct QLN_Scene;

// What a model is like beside its place and its geometry, property by property. FcurveCreate gives the handle of a new
// curve, which fcurve.h works on; 4: the property has one. FcurveGet gives a handle with `elemid` -1 when it has none.

int QLN_modelGetType(const QLN_Scene *scene, const QLN_Elem *element, int *type);           // VN_ModelType
int QLN_modelGetAlgorithm(const QLN_Scene *scene, const QLN_Elem *element, int *algorithm); // VN_AlgoType
int QLN_modelGetNbVertices(const QLN_Scene *scene, const QLN_Elem *element, int *count);

// In its own axes, without its scaling
int QLN_modelGetBoundingBox(const QLN_Scene *scene, const QLN_Elem *element, float *minX, float *minY,
                            float *minZ, float *maxX, float *maxY, float *maxZ);

// --- Seen or not, and the alpha that it leaves: the model alone, and all below it too

int QLN_modelGetNodeVisibility(const QLN_Scene *scene, const QLN_Elem *element, int *visible);
int QLN_modelSetNodeVisibility(const QLN_Scene *scene, const QLN_Elem *element, int visible);
int QLN_modelGetBranchVisibility(const QLN_Scene *scene, const QLN_Elem *element, int *visible);
int QLN_modelSetBranchVisibility(const QLN_Scene *scene, const QLN_Elem *element, int visible);
int QLN_modelGetNodeMatte(const QLN_Scene *scene, const QLN_Elem *element, float *matte);
int QLN_modelSetNodeMatte(const QLN_Scene *scene, const QLN_Elem *element, float matte);
int QLN_modelGetBranchMatte(const QLN_Scene *scene, const QLN_Elem *element, float *matte);
int QLN_modelSetBranchMatte(const QLN_Scene *scene, const QLN_Elem *element, float matte);

// --- Of models that the simulation moves or meets; others refuse: 4

int QLN_modelGetElasticity(const QLN_Scene *scene, const QLN_Elem *element, float *elasticity);
int QLN_modelSetElasticity(const QLN_Scene *scene, const QLN_Elem *element, float elasticity);
int QLN_modelGetStaticFriction(const QLN_Scene *scene, const QLN_Elem *element, float *friction);
int QLN_modelSetStaticFriction(const QLN_Scene *scene, const QLN_Elem *element, float friction);
int QLN_modelGetKineticFriction(const QLN_Scene *scene, const QLN_Elem *element, float *friction);
int QLN_modelSetKineticFriction(const QLN_Scene *scene, const QLN_Elem *element, float friction);
int QLN_modelGetDensity(const QLN_Scene *scene, const QLN_Elem *element, float *density);
int QLN_modelSetDensity(const QLN_Scene *scene, const QLN_Elem *element, float density);
int QLN_modelGetMass(const QLN_Scene *scene, const QLN_Elem *element, float *mass);
int QLN_modelGetVolume(const QLN_Scene *scene, const QLN_Elem *element, float *volume);
int QLN_modelGetCenterOfMass(const QLN_Scene *scene, const QLN_Elem *element, float *x, float *y, float *z);

// Whether the root of a dynamic chain hangs where it is
int QLN_modelGetRootAttachmentFlag(const QLN_Scene *scene, const QLN_Elem *element, int *attached);
int QLN_modelSetRootAttachmentFlag(const QLN_Scene *scene, const QLN_Elem *element, int attached);

// --- Curves

int QLN_modelFcurveCreateScaling(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x, QLN_Elem *y,
                                 QLN_Elem *z);
int QLN_modelFcurveGetScaling(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x, QLN_Elem *y,
                              QLN_Elem *z);
int QLN_modelFcurveCreateRotation(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x, QLN_Elem *y,
                                  QLN_Elem *z);
int QLN_modelFcurveGetRotation(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x, QLN_Elem *y,
                               QLN_Elem *z);
int QLN_modelFcurveCreateTranslation(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x,
                                     QLN_Elem *y, QLN_Elem *z);
int QLN_modelFcurveGetTranslation(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x, QLN_Elem *y,
                                  QLN_Elem *z);
int QLN_modelFcurveCreateNodeVisibility(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_modelFcurveGetNodeVisibility(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_modelFcurveCreateBranchVisibility(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_modelFcurveGetBranchVisibility(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_modelFcurveCreateAlgorithm(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_modelFcurveGetAlgorithm(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_modelFcurveCreateNodeMatte(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_modelFcurveGetNodeMatte(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_modelFcurveCreateBranchMatte(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_modelFcurveGetBranchMatte(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_modelFcurveCreateElasticity(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_modelFcurveGetElasticity(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_modelFcurveCreateStaticFriction(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_modelFcurveGetStaticFriction(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_modelFcurveCreateKineticFriction(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_modelFcurveGetKineticFriction(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_modelFcurveCreateRootAttachmentFlag(const QLN_Scene *scene, const QLN_Elem *element,
                                            QLN_Elem *fcurve);
int QLN_modelFcurveGetRootAttachmentFlag(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
