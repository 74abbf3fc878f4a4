#pragma once

struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;

// Shape animation: a model has several geometries with the same points, and changes from one to the next over time.
// Shapes are numbered from 1 in the order of their times, so a new shape raises the numbers of later ones. Points have
// the numbers of vertices.h.

int QLN_modelGetNbShapes(const QLN_Scene *scene, const QLN_Elem *element, int *count);

// Adds a shape for a time in seconds. VN_ERR_ERROR: there is a shape at that time. QLN_ERR_COUNT: the model has more
// or fewer points than `count`; points that aren't given stay where the model has them now
int QLN_modelAddShape(const QLN_Scene *scene, const QLN_Elem *element, float time, int count,
                      const QLN_DVector *vertices, int *shape);
int QLN_modelRemoveShape(const QLN_Scene *scene, const QLN_Elem *element, int shape);

// ---- How the model changes from shape to shape. QLN_ERR_NO_SHAPES: it has no further shapes

// VN_ShapeInterpolation
int QLN_modelGetShapeInterpolation(const QLN_Scene *scene, const QLN_Elem *element, int *interpolation);
int QLN_modelSetShapeInterpolation(const QLN_Scene *scene, const QLN_Elem *element, int interpolation);

// 0: weights count in proportion to each other; 1: they count as they are
int QLN_modelGetShapeAnimMode(const QLN_Scene *scene, const QLN_Elem *element, int *mode);
int QLN_modelSetShapeAnimMode(const QLN_Scene *scene, const QLN_Elem *element, int mode);

// The curve that leads from shape to shape, where the value 0 is shape 1, and the curves of the shapes' weights;
// `elemid` -1: there is none
int QLN_modelFcurveGetShapeInterpolation(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_modelFcurveGetShapeWeights(const QLN_Scene *scene, const QLN_Elem *element, int count,
                                   QLN_Elem *fcurves);
