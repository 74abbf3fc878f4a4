#pragma once

struct QLN_Elem;
struct QLN_Scene;

// The properties of a model, except its place and its geometry. Functions with FcurveCreate give the handle of a new
// curve, on which those of fcurve.h work; VN_ERR_ERROR: the property has a curve. Functions with FcurveGet give a
// handle with `elemid` -1 if there is no curve.

int QLN_modelGetType(const QLN_Scene *scene, const QLN_Elem *element, int *type);           // VN_ModelType
int QLN_modelGetAlgorithm(const QLN_Scene *scene, const QLN_Elem *element, int *algorithm); // VN_AlgoType
int QLN_modelGetNbVertices(const QLN_Scene *scene, const QLN_Elem *element, int *count);

// In the model's own axes, before its scaling
int QLN_modelGetBoundingBox(const QLN_Scene *scene, const QLN_Elem *element, float *minX, float *minY,
                            float *minZ, float *maxX, float *maxY, float *maxZ);

// --- Visibility, and the matte, which is the model's opacity in shaded views, but not in renders: of the model alone,
// or with all below it

int QLN_modelGetNodeVisibility(const QLN_Scene *scene, const QLN_Elem *element, int *visible);
int QLN_modelSetNodeVisibility(const QLN_Scene *scene, const QLN_Elem *element, int visible);
int QLN_modelGetBranchVisibility(const QLN_Scene *scene, const QLN_Elem *element, int *visible);
int QLN_modelSetBranchVisibility(const QLN_Scene *scene, const QLN_Elem *element, int visible);
int QLN_modelGetNodeMatte(const QLN_Scene *scene, const QLN_Elem *element, float *matte);
int QLN_modelSetNodeMatte(const QLN_Scene *scene, const QLN_Elem *element, float matte);
int QLN_modelGetBranchMatte(const QLN_Scene *scene, const QLN_Elem *element, float *matte);
int QLN_modelSetBranchMatte(const QLN_Scene *scene, const QLN_Elem *element, float matte);

// --- Physical properties, of models that the simulation moves or that it treats as obstacles. VN_ERR_ERROR: another
// model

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

// Whether the root of a dynamic chain is fixed in its place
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
