#pragma once

#include <stdint.h>

struct QLN_Elem;
struct QLN_Scene;

// Models that are held, led or bent by others. Each of these is a relation from the model to its reference, and
// QLN_relationCreate (relation.h) makes it, by the creators at the end. Here is what can be set of them afterwards: the
// reference comes first, then the model. 18: the model has no such relation to the reference.

// --- Where a model may be: in a box, or within a radius. Measured from the world's origin (QLN_COORDSYS_GLOBAL) or from
// the reference. Of a new one no bound is active

int QLN_modelRelationGetCnsPosLimType(const QLN_Scene *scene, const QLN_Elem *reference,
                                      const QLN_Elem *model, int *type); // 1 box, 0 radius
int QLN_modelRelationSetCnsPosLimType(const QLN_Scene *scene, const QLN_Elem *reference,
                                      const QLN_Elem *model, int type);
int QLN_modelRelationGetCnsPosLimCoordSys(const QLN_Scene *scene, const QLN_Elem *reference,
                                          const QLN_Elem *model, int *coordSys);
int QLN_modelRelationSetCnsPosLimCoordSys(const QLN_Scene *scene, const QLN_Elem *reference,
                                          const QLN_Elem *model, int coordSys);

// 4: it has the other type
int QLN_modelRelationGetCnsPosLimRadius(const QLN_Scene *scene, const QLN_Elem *reference,
                                        const QLN_Elem *model, float *radius);
int QLN_modelRelationSetCnsPosLimRadius(const QLN_Scene *scene, const QLN_Elem *reference,
                                        const QLN_Elem *model, float radius);
int QLN_modelRelationGetCnsPosLimMin(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model,
                                     float *x, float *y, float *z);
int QLN_modelSetCnsPosLimMin(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model,
                             float x, float y, float z);
int QLN_modelRelationGetCnsPosLimMinActive(const QLN_Scene *scene, const QLN_Elem *reference,
                                           const QLN_Elem *model, int *x, int *y, int *z);
int QLN_modelRelationSetCnsPosLimMinActive(const QLN_Scene *scene, const QLN_Elem *reference,
                                           const QLN_Elem *model, int x, int y, int z);
int QLN_modelRelationGetCnsPosLimMax(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model,
                                     float *x, float *y, float *z);
int QLN_modelRelationSetCnsPosLimMax(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model,
                                     float x, float y, float z);
int QLN_modelRelationGetCnsPosLimMaxActive(const QLN_Scene *scene, const QLN_Elem *reference,
                                           const QLN_Elem *model, int *x, int *y, int *z);
int QLN_modelRelationSetCnsPosLimMaxActive(const QLN_Scene *scene, const QLN_Elem *reference,
                                           const QLN_Elem *model, int x, int y, int z);

// Before a bound there may be a band in which the model gets ever slower
int QLN_modelRelationGetCnsPosLimDamping(const QLN_Scene *scene, const QLN_Elem *reference,
                                         const QLN_Elem *model, float *width, float *strength);
int QLN_modelRelationSetCnsPosLimDamping(const QLN_Scene *scene, const QLN_Elem *reference,
                                         const QLN_Elem *model, float width, float strength);

// --- How far a model may turn, in degrees. The band is never wider than an active bound is away from 0

int QLN_modelRelationGetCnsRotLimMin(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model,
                                     float *x, float *y, float *z);
int QLN_modelSetCnsRotLimMin(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model,
                             float x, float y, float z);
int QLN_modelRelationGetCnsRotLimMinActive(const QLN_Scene *scene, const QLN_Elem *reference,
                                           const QLN_Elem *model, int *x, int *y, int *z);
int QLN_modelSetCnsRotLimMinActive(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model,
                                   int x, int y, int z);
int QLN_modelRelationGetCnsRotLimMax(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model,
                                     float *x, float *y, float *z);
int QLN_modelSetCnsRotLimMax(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model,
                             float x, float y, float z);
int QLN_modelRelationGetCnsRotLimMaxActive(const QLN_Scene *scene, const QLN_Elem *reference,
                                           const QLN_Elem *model, int *x, int *y, int *z);
int QLN_modelSetCnsRotLimMaxActive(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model,
                                   int x, int y, int z);
int QLN_modelRelationGetCnsRotLimDamping(const QLN_Scene *scene, const QLN_Elem *reference,
                                         const QLN_Elem *model, float *width, float *strength);
int QLN_modelSetCnsRotLimDamping(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model,
                                 float width, float strength);

// --- When a model is at the start and at the end of the curve that it follows, in seconds. 4: it follows another one

int QLN_modelRelationGetPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                   float *startTime, float *endTime);
int QLN_modelRelationSetPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                   float startTime, float endTime);

// The curve that tells how far it is, in percent; `elemid` -1 for none
int QLN_modelFcurveGetPathPercentage(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);

// --- Whether a boolean follows each of its operands, and the curves that switch it over time. FcurveCreate 87: there is
// one

int QLN_modelRelationGetBoolActive(const QLN_Scene *scene, const QLN_Elem *first, const QLN_Elem *second,
                                   const QLN_Elem *result, int *firstActive, int *secondActive);
int QLN_modelRelationSetBoolActive(const QLN_Scene *scene, const QLN_Elem *first, const QLN_Elem *second,
                                   const QLN_Elem *result, int firstActive, int secondActive);
int QLN_modelRelationFcurveCreateBoolActivation(const QLN_Scene *scene, const QLN_Elem *first,
                                                const QLN_Elem *second, const QLN_Elem *result,
                                                QLN_Elem *firstFcurve, QLN_Elem *secondFcurve);
int QLN_modelRelationFcurveGetBoolActivation(const QLN_Scene *scene, const QLN_Elem *first,
                                             const QLN_Elem *second, const QLN_Elem *result,
                                             QLN_Elem *firstFcurve, QLN_Elem *secondFcurve);

// --- What QLN_relationCreate does for types that need more than a relation; the type stands behind

int qln_modelRelationCreateCnsPosLim(const QLN_Scene *scene, const QLN_Elem *reference,
                                     const QLN_Elem *model); // VN_REL_POSITION_LIMIT; not for joints
int qln_modelRelationCreateCnsRotLim(const QLN_Scene *scene, const QLN_Elem *reference,
                                     const QLN_Elem *model); // VN_REL_ROTATION_LIMIT
int qln_modelRelationCreateCnsDir(const QLN_Scene *scene, const QLN_Elem *reference,
                                  const QLN_Elem *model); // VN_REL_DIRECTION_CONSTRAINT
int qln_modelRelationCreateCnsTang(const QLN_Scene *scene, const QLN_Elem *reference,
                                   const QLN_Elem *model); // VN_REL_TANGENT_CONSTRAINT; not for chains
int qln_modelRelationCreateClusterCtr(const QLN_Scene *scene, const QLN_Elem *reference,
                                      const QLN_Elem *cluster,
                                      const QLN_Elem *model); // VN_REL_CLUSTER_CENTRE_MATRIX
int qln_modelRelationCreatePath(const QLN_Scene *scene, const QLN_Elem *path,
                                const QLN_Elem *model); // VN_REL_MODEL_PATH

// branch 1: with the models below it. The model's height comes to lie along the first fifth of the curve, or on the
// surface
int qln_modelRelationCreateSplDeform(const QLN_Scene *scene, const QLN_Elem *curve, const QLN_Elem *model,
                                     int branch); // VN_REL_.._CURVE_FITTING
int qln_modelRelationCreatePtchDeform(const QLN_Scene *scene, const QLN_Elem *surface, const QLN_Elem *model,
                                      int branch); // VN_REL_.._SURFACE_FITTING
int qln_modelRelationDestroyDeform(const QLN_Scene *scene, const QLN_Elem *deformer, const QLN_Elem *model,
                                   int surface, int branch);
