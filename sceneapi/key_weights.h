#pragma once

struct QLN_Elem;
struct QLN_Scene;
struct fcurve;
struct vn_KeySeries;

// Shapes and clusters have a curve for the weight of each key.

// A curve's handle, with `elemid` -1 for null. The scene is current
void qln_fcurveHandle(const QLN_Scene *scene, fcurve *curve, QLN_Elem *handle);

// Handles for as many as fit. 75 there are more or fewer keys than `count`; 4 a key has no curve, and the rest of the
// handles is empty. `function` complains, with the "():"
int qln_weightFcurves(const char *function, const QLN_Scene *scene, const vn_KeySeries &series, int nbKeys,
                      int count, QLN_Elem *handles);
