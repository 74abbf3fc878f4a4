#pragma once

struct QLN_Elem;
struct QLN_Scene;
struct fcurve;
struct vn_KeySeries;

// The curves of the weights of shapes and cluster keys

// The handle of a curve, with `elemid` -1 if `curve` is null. The scene is current
void qln_fcurveHandle(const QLN_Scene *scene, fcurve *curve, QLN_Elem *handle);

// Fills handles for as many curves as fit. QLN_ERR_COUNT: there are more or fewer keys than `count`. VN_ERR_ERROR: a
// key has no curve, and the handles from there on stay empty. `function` begins the messages and ends in "():"
int qln_weightFcurves(const char *function, const QLN_Scene *scene, const vn_KeySeries &series, int nbKeys,
                      int count, QLN_Elem *handles);
