#pragma once

struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;

// Shape animation: a model has several geometries with the same points, and goes from one to the next over time. Shapes
// count from 1, in the order of their times; those behind a new one move up. Points are those of vertices.h.

int QLN_modelGetNbShapes(const QLN_Scene *scene, const QLN_Elem *element, int *count);

// A new shape that the model has at a time in seconds. 4 there is one at that time; 75 the model has more or fewer points,
// and the new shape has the others where the model has them now
int QLN_modelAddShape(const QLN_Scene *scene, const QLN_Elem *element, float time, int count,
                      const QLN_DVector *vertices, int *shape);
int QLN_modelRemoveShape(const QLN_Scene *scene, const QLN_Elem *element, int shape);

// --- How the model goes from shape to shape. 122: it has no shapes but its own

// VN_ShapeInterpolation
int QLN_modelGetShapeInterpolation(const QLN_Scene *scene, const QLN_Elem *element, int *interpolation);
int QLN_modelSetShapeInterpolation(const QLN_Scene *scene, const QLN_Elem *element, int interpolation);

// Weights 0: in proportion to each other, 1: as they are
int QLN_modelGetShapeAnimMode(const QLN_Scene *scene, const QLN_Elem *element, int *mode);
int QLN_modelSetShapeAnimMode(const QLN_Scene *scene, const QLN_Elem *element, int mode);

// The curve that leads from shape to shape, `elemid` -1 for none: its value 0 is shape 1. And those of the weights
int QLN_modelFcurveGetShapeInterpolation(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_modelFcurveGetShapeWeights(const QLN_Scene *scene, const QLN_Elem *element, int count,
                                   QLN_Elem *fcurves);
