#pragma once

#include <stdint.h>

enum VN_GrafType : int32_t;
struct VN_ElemDict;
struct __VN_Model;

// Shape animation (morphing): a model has several geometries with the same points. Shape 0 is what is seen; the others
// are keys, blended into it in each frame. Their curves hang on an element in SHAPES: one leads from key to key, its value
// 0 is shape 1, and each key has one for its weight. Before the first key is made, shape 0 is kept as the rest geometry,
// the model's orgdef.

// How a model goes from shape to shape: its shapeInterp
enum VN_ShapeInterpolation : int32_t { VN_SHAPES_LINEAR, VN_SHAPES_CARDINAL, VN_SHAPES_WEIGHTED };

// ---- Keys

// The current shape, or with fromDefinition 1 the working geometry, becomes a key at the current frame. One that is there
// already is replaced; ask: as the user says
void VN_shapeAddKey(__VN_Model *model, int ask, int fromDefinition);

// A copy of the current shape becomes one of its own at a time in seconds: its number, from 1. -1 failed, -2 there is one
int vn_shapeInsertKey(__VN_Model *model, float time);
void vn_itemSetShapeKey(__VN_Model *model, VN_GrafType type, __VN_Model *shape); // the shape of another model

// Shape from 1. Both are called, the weight first
void VN_removeShapeWeightFcurve(__VN_Model *model, int shape);
void VN_shapeRemoveKey(__VN_Model *model, int shape);

void VN_shapeCleanAll(
    VN_ElemDict *dict); // after loading: shapes without curves go, and curves without shapes
int VN_shapeanimCheckTopoValidity(__VN_Model *model); // 0: shapes differ in their number of points

// ---- Weights

void VN_checkShapeWeightFcurve(__VN_Model *model, int count); // makes so many when there is none
void vn_resetShapeWeightFcurve(__VN_Model *model);            // each to one key 0
void vn_shapeWeightFcurveDispose(__VN_Model *model);

// ---- Of the evaluation: the keys are blended into shape 0, in place. 0: nothing can be said, it stays as it was

int vn_shapesBlendAt(__VN_Model *model,
                     float position); // by shapeInterp; 0 is shape 1, 0.5 halfway to shape 2
int vn_shapesBlendByWeights(__VN_Model *model, float time);

// The factors of four points in a row, for a place between the second and the third
void vn_getCardinalCoeff(float t, float *t2, float *t3, float *c0, float *c1, float *c2, float *c3);
