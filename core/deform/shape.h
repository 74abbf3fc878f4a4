#pragma once

#include <stdint.h>

enum VN_GrafType : int32_t;
struct VN_ElemDict;
struct __VN_Model;

// Shape animation (morphing): a model has several geometries with the same points. Shape 0 is the visible one; the
// others are keys, which are blended into shape 0 in each frame. The curves belong to an element in SHAPES. One curve
// leads from key to key, where value 0 means shape 1; each key also has a weight curve. When the first key is made,
// shape 0 is saved as the rest geometry, the model's orgdef.

// How shapes are interpolated (shapeInterp of the model)
enum VN_ShapeInterpolation : int32_t { VN_SHAPES_LINEAR, VN_SHAPES_CARDINAL, VN_SHAPES_WEIGHTED };

// ---- Keys

// Makes the current shape or the working geometry a key at the current frame. ask: a VN_KeyReplacement, for a key that
// is there already; fromDefinition: a VN_KeySource
enum VN_KeyReplacement : int32_t { VN_REPLACE_KEY, VN_ASK_TO_REPLACE_KEY };
enum VN_KeySource : int32_t { VN_KEY_FROM_SHAPE, VN_KEY_FROM_GEOMETRY };
void VN_shapeAddKey(__VN_Model *model, int ask, int fromDefinition);

// Makes a copy of the current shape a key at a time in seconds. Returns its shape number, from 1; -1: failed, -2: there
// is already a key
int vn_shapeInsertKey(__VN_Model *model, float time);
void vn_itemSetShapeKey(__VN_Model *model, VN_GrafType type, __VN_Model *shape); // the shape of another model

// `shape` counts from 1. To delete a key, call both functions, VN_removeShapeWeightFcurve first
void VN_removeShapeWeightFcurve(__VN_Model *model, int shape);
void VN_shapeRemoveKey(__VN_Model *model, int shape);

// Call it after a command has removed shapes or clusters. Textures are projected on the rest geometry, which is saved
// with them. Without any, it goes, too, and the textures stay where they are shown
void vn_dropUnusedRestGeometry(__VN_Model *model);

// After loading: removes shapes without curves, and curves without shapes
void VN_shapeCleanAll(VN_ElemDict *dict);
int VN_shapeanimCheckTopoValidity(__VN_Model *model); // 0: the shapes differ in their number of points

// ---- Weights

void VN_checkShapeWeightFcurve(__VN_Model *model, int count); // creates weight curves if there are none
void vn_resetShapeWeightFcurve(__VN_Model *model);            // gives each weight curve one key of value 0
void vn_shapeWeightFcurveDispose(__VN_Model *model);

// ---- Evaluation: blend the keys into shape 0, in place. False: not possible, and shape 0 is unchanged

// Uses shapeInterp; 0 is shape 1, 0.5 is halfway to shape 2
bool vn_shapesBlendAt(__VN_Model *model, float position);
bool vn_shapesBlendByWeights(__VN_Model *model, float time);

// The factors c0 to c3 of four consecutive points for a position between the second and the third, with t from 0 to 1.
// Also returns the square and the cube of t
void vn_getCardinalCoeff(float t, float *t2, float *t3, float *c0, float *c1, float *c2, float *c3);
