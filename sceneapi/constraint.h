#pragma once

#include <stdint.h>

struct QLN_Elem;
struct QLN_Scene;

// Constraints on models: limits, paths, and fitting to curves and surfaces. Each is a relation from the model to its
// reference. QLN_relationCreate (relation.h) makes it by one of the functions at the end of this header. The others
// read and change its settings: they take the reference first, then the model. VN_ERR_RELATION_INDEX: the model has
// no such relation to the reference.

// ---- Position limits: a box or a radius, measured from the world's origin (QLN_COORDSYS_GLOBAL) or from the
// reference. A new limit has no active bounds

int QLN_modelRelationGetCnsPosLimType(const QLN_Scene *scene, const QLN_Elem *reference,
                                      const QLN_Elem *model, int *type); // 1 box, 0 radius
int QLN_modelRelationSetCnsPosLimType(const QLN_Scene *scene, const QLN_Elem *reference,
                                      const QLN_Elem *model, int type);
int QLN_modelRelationGetCnsPosLimCoordSys(const QLN_Scene *scene, const QLN_Elem *reference,
                                          const QLN_Elem *model, int *coordSys);
int QLN_modelRelationSetCnsPosLimCoordSys(const QLN_Scene *scene, const QLN_Elem *reference,
                                          const QLN_Elem *model, int coordSys);

// VN_ERR_ERROR: the limit has the other type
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

// In a damping band before a bound the model gets slower and slower
int QLN_modelRelationGetCnsPosLimDamping(const QLN_Scene *scene, const QLN_Elem *reference,
                                         const QLN_Elem *model, float *width, float *strength);
int QLN_modelRelationSetCnsPosLimDamping(const QLN_Scene *scene, const QLN_Elem *reference,
                                         const QLN_Elem *model, float width, float strength);

// ---- Rotation limits, in degrees. A damping band is never wider than the distance from 0 to the active bound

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

// ---- Path: the times, in seconds, at which the model is at the start and at the end. VN_ERR_ERROR: it follows
// another curve

int QLN_modelRelationGetPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                   float *startTime, float *endTime);
int QLN_modelRelationSetPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                   float startTime, float endTime);

// The curve of the model's progress along its path, in percent; `elemid` -1: there is none
int QLN_modelFcurveGetPathPercentage(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);

// ---- Booleans: whether a boolean follows each of its operands, and the curves that switch this over time.
// VN_ERR_FCURVE_EXISTS: the operand has such a curve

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

// ---- QLN_relationCreate calls these for types that need more than a relation; the type stands above each

// VN_REL_POSITION_LIMIT; not for joints
int qln_modelRelationCreateCnsPosLim(const QLN_Scene *scene, const QLN_Elem *reference,
                                     const QLN_Elem *model);
// VN_REL_ROTATION_LIMIT
int qln_modelRelationCreateCnsRotLim(const QLN_Scene *scene, const QLN_Elem *reference,
                                     const QLN_Elem *model);
// VN_REL_DIRECTION_CONSTRAINT
int qln_modelRelationCreateCnsDir(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model);
// VN_REL_TANGENT_CONSTRAINT; not for chains
int qln_modelRelationCreateCnsTang(const QLN_Scene *scene, const QLN_Elem *reference, const QLN_Elem *model);
// VN_REL_CLUSTER_CENTRE_MATRIX
int qln_modelRelationCreateClusterCtr(const QLN_Scene *scene, const QLN_Elem *reference,
                                      const QLN_Elem *cluster, const QLN_Elem *model);
// VN_REL_MODEL_PATH
int qln_modelRelationCreatePath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *model);

// VN_REL_.._CURVE_FITTING and VN_REL_.._SURFACE_FITTING. The model is laid with its height along the first fifth of the
// curve, or onto the surface. branch 1: together with the models below it
int qln_modelRelationCreateSplDeform(const QLN_Scene *scene, const QLN_Elem *curve, const QLN_Elem *model,
                                     int branch);
int qln_modelRelationCreatePtchDeform(const QLN_Scene *scene, const QLN_Elem *surface, const QLN_Elem *model,
                                      int branch);
int qln_modelRelationDestroyDeform(const QLN_Scene *scene, const QLN_Elem *deformer, const QLN_Elem *model,
                                   int surface, int branch);
