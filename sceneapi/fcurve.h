#pragma once

struct QLN_Elem;
struct QLN_Scene;
struct __VN_Elem;
struct fcurve;

// Function curves, which animate the attributes of elements. Clients know them as element handles: those of ordinary
// attributes are elements of ANIMATION. Custom effects and shaders hold theirs themselves: for a value of an effect the
// handle has chapter 200, the element of the effect's icon, and as `groupid` the attribute's index in VN_ATD; for a
// parameter of a shader the shader's chapter + 180, its element, and 4 x the place of the value + the component of a
// colour. Times are seconds.

// 87 no such attribute, 4 exists already
int QLN_fcurveCreate(const QLN_Scene *scene, const QLN_Elem *element, int attribute, QLN_Elem *fcurve);

// 0 with `elemid` -1 when not animated
int QLN_fcurveGet(const QLN_Scene *scene, const QLN_Elem *element, int attribute, QLN_Elem *fcurve);

// Resets the handle to -1. 86 for VN_FCV_MODEL_PATH and VN_FCV_SHAPE_INTERPOLATION; with the curve of a camera's or
// light's path the path goes
int QLN_fcurveDestroy(const QLN_Scene *scene, QLN_Elem *fcurve);

// --- What a curve is like. VN_Interpolation is that of new keys, and setting it changes all there are; the
// extrapolations are 0 constant, 1 linear, 2 cycle. The setters take any number

int QLN_fcurveGetNbKeys(const QLN_Scene *scene, const QLN_Elem *fcurve, int *nbKeys);
int QLN_fcurveGetInterpolation(const QLN_Scene *scene, const QLN_Elem *fcurve, int *interpolation);
int QLN_fcurveSetInterpolation(const QLN_Scene *scene, const QLN_Elem *fcurve, short interpolation);
int QLN_fcurveGetPreExtrapolation(const QLN_Scene *scene, const QLN_Elem *fcurve, int *extrapolation);
int QLN_fcurveSetPreExtrapolation(const QLN_Scene *scene, const QLN_Elem *fcurve, short extrapolation);
int QLN_fcurveGetPostExtrapolation(const QLN_Scene *scene, const QLN_Elem *fcurve, int *extrapolation);
int QLN_fcurveSetPostExtrapolation(const QLN_Scene *scene, const QLN_Elem *fcurve, short extrapolation);
int QLN_fcurveEval(const QLN_Scene *scene, const QLN_Elem *fcurve, float time, float *value);

// 8 for those of effects and shaders
int QLN_fcurveGetActive(const QLN_Scene *scene, const QLN_Elem *fcurve, short *active);
int QLN_fcurveSetActive(const QLN_Scene *scene, const QLN_Elem *fcurve, short active);

// The curve that switches another one on and off over time. Both fill the handle, with `elemid` -1 for none; 87 exists
int QLN_fcurveCreateActivation(const QLN_Scene *scene, const QLN_Elem *fcurve, QLN_Elem *activation);
int QLN_fcurveGetActivation(const QLN_Scene *scene, const QLN_Elem *fcurve, QLN_Elem *activation);

// --- Inside the scene API, with the scene current

struct VN_ARelation;

int qln_fcurveVerify(const QLN_Scene *scene, const QLN_Elem *fcurve); // 73 no curve, if curves are checked
bool qln_isHeldFcurve(const QLN_Elem *fcurve); // of an effect or a shader, so no element of its own

// The record of any curve, with the element that holds it: its own, an icon's or a shader's. 13 there is none
int fcurveQLN2VN(const QLN_Elem *fcurve, __VN_Elem **element, ::fcurve **record);

// After a change: the scene's update follows curves that switch relations, and effects want to know
void qln_fcurveNoteChange(::fcurve *record);

// Takes an element of ANIMATION out of the current scene and frees its curve
void qln_fcurveFree(__VN_Elem *curve);

// The element that such an element animates, or null; *relation: how. Both may be null
__VN_Elem *qln_fcurveOwner(const __VN_Elem *curve, int *chapter, int *relation);

// For a relation that element `index` of `chapter` holds as its source
int qln_activationCreate(const QLN_Scene *scene, VN_ARelation *relation, int chapter, int index);
