#pragma once

#include <stdint.h>

enum VN_GrafType : int32_t;
struct VN_ElemDict;
struct VN_Face;
struct VN_FcvAccessInfo;
struct VN_Mesh;
struct VN_NurbsSrf;
struct VN_Patch;
struct VN_Spline;
struct VN_UpdNode;
struct __VN_Model;
struct __VN_NurbsCrv;
struct fcurve;

// Shape animation (morphing): a model has several geometries with the same points. Shape 0 is what is seen; the others
// are keys, blended into it by a curve over time or each by a weight of its own.

// How a model goes from shape to shape: its shapeInterp
enum VN_ShapeInterpolation : int32_t { VN_SHAPES_LINEAR, VN_SHAPES_CARDINAL, VN_SHAPES_WEIGHTED };

// key at the current frame; fromDefinition 0: the current shape, else the working definition
void VN_shapeAddKey(__VN_Model *model, int ask, int fromDefinition);
void VN_shapeRemoveKey(__VN_Model *model, int shape);          // shape from 1
void VN_removeShapeWeightFcurve(__VN_Model *model, int shape); // before VN_shapeRemoveKey

// makes count weight curves when there is none
void VN_checkShapeWeightFcurve(__VN_Model *model, int count);
void vn_resetShapeWeightFcurve(__VN_Model *model); // each to one key 0
void vn_shapeWeightFcurveDispose(__VN_Model *model);
void VN_shapeCleanAll(VN_ElemDict *dict);             // after loading
int VN_shapeanimCheckTopoValidity(__VN_Model *model); // 0: shapes differ in their number of points

// copies shape's geometry into model and keys it
void vn_itemSetShapeKey(__VN_Model *model, VN_GrafType type, __VN_Model *shape);

// held value when own is among the driven ones, as VN_getExprFcurveUsed lists them
float vn_fcrvValWithExpr(fcurve *fcv, float time, int flag, int count, VN_FcvAccessInfo *driven,
                         VN_FcvAccessInfo *own);
void vn_getCardinalCoeff(float t, float *t2, float *t3, float *c0, float *c1, float *c2, float *c3);

// ---- Blends: of keys a and b, or cardinal ones of the four around the time. Null: the counts of points differ ----

VN_Mesh *vn_meshInterpolate(VN_Mesh *a, VN_Mesh *b, float t, VN_Mesh *result);
VN_Patch *vn_patchInterpolate(VN_Patch *a, VN_Patch *b, float t, VN_Patch *result);
VN_Face *vn_faceInterpolate(VN_Face *a, VN_Face *b, float t, VN_Face *result);
VN_Spline *vn_splineInterpolate(VN_Spline *a, VN_Spline *b, float t, VN_Spline *result);
__VN_NurbsCrv *vn_nurbsCrvInterpolate(__VN_NurbsCrv *a, __VN_NurbsCrv *b, float t, __VN_NurbsCrv *result);
VN_NurbsSrf *vn_nurbsSrfInterpolate(VN_NurbsSrf *a, VN_NurbsSrf *b, float t, VN_NurbsSrf *result);

// k0 = k1, k2 = k3 at the ends
VN_Mesh *vn_meshCardinalInterpolate(VN_Mesh *k0, VN_Mesh *k1, VN_Mesh *k2, VN_Mesh *k3, float t,
                                    VN_Mesh *result);
VN_Patch *vn_patchCardinalInterpolate(VN_Patch *k0, VN_Patch *k1, VN_Patch *k2, VN_Patch *k3, float t,
                                      VN_Patch *result);
VN_Face *vn_faceCardinalInterpolate(VN_Face *k0, VN_Face *k1, VN_Face *k2, VN_Face *k3, float t,
                                    VN_Face *result);
VN_Spline *vn_splineCardinalInterpolate(VN_Spline *k0, VN_Spline *k1, VN_Spline *k2, VN_Spline *k3, float t,
                                        VN_Spline *result);
__VN_NurbsCrv *vn_nurbsCrvCardinalInterpolate(__VN_NurbsCrv *k0, __VN_NurbsCrv *k1, __VN_NurbsCrv *k2,
                                              __VN_NurbsCrv *k3, float t, __VN_NurbsCrv *result);
VN_NurbsSrf *vn_nurbsSrfCardinalInterpolate(VN_NurbsSrf *k0, VN_NurbsSrf *k1, VN_NurbsSrf *k2,
                                            VN_NurbsSrf *k3, float t, VN_NurbsSrf *result);

// The blend of all keys by their weights, into shape 0
void vn_meshWeightInterpolate(__VN_Model *model, VN_UpdNode *node, float time);
void vn_patchWeightInterpolate(__VN_Model *model, VN_UpdNode *node, float time);
void vn_faceWeightInterpolate(__VN_Model *model, VN_UpdNode *node, float time);
void vn_splineWeightInterpolate(__VN_Model *model, VN_UpdNode *node, float time);
void vn_nurbsCrvWeightInterpolate(__VN_Model *model, VN_UpdNode *node, float time);
void vn_nurbsSrfWeightInterpolate(__VN_Model *model, VN_UpdNode *node, float time);
