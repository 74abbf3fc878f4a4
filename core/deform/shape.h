#pragma once

#include <stdint.h>

enum VN_GrafType : int32_t;
struct VN_ElemDict;
struct __VN_Model;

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

// ---- Of the evaluation: the keys are blended into shape 0, in place. 0: nothing can be said, it stays as it was

int vn_shapesBlendAt(__VN_Model *model,
                     float position); // by shapeInterp; 0 is shape 1, 0.5 halfway to shape 2
int vn_shapesBlendByWeights(__VN_Model *model, float time);

// The factors of four points in a row, for a place between the second and the third
void vn_getCardinalCoeff(float t, float *t2, float *t3, float *c0, float *c1, float *c2, float *c3);
