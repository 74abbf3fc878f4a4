#pragma once

struct QLN_Elem;
struct QLN_Scene;
struct __VN_Elem;
struct fcurve;

// Function curves, which animate the attributes of elements. Clients know them by handles. The curves of ordinary
// attributes are elements of ANIMATION. Custom effects and shaders keep their curves themselves. For a value of an
// effect the handle has the chapter 200, the element of the effect's icon, and as `groupid` the attribute's index in
// VN_ATD. For a parameter of a shader it has the shader's chapter + 180, the shader's element, and 4 x the place of the
// value + the component of a colour. Times are in seconds.

// VN_ERR_FCURVE_EXISTS, in spite of its name: no such attribute; VN_ERR_ERROR: the attribute has a curve
int QLN_fcurveCreate(const QLN_Scene *scene, const QLN_Elem *element, int attribute, QLN_Elem *fcurve);

// Gives a handle with `elemid` -1 if the attribute has no curve
int QLN_fcurveGet(const QLN_Scene *scene, const QLN_Elem *element, int attribute, QLN_Elem *fcurve);

// Resets the handle to -1. VN_ERR_DELETE_ELEMENT: curves of VN_FCV_MODEL_PATH and VN_FCV_SHAPE_INTERPOLATION can't be
// destroyed. The curve of a camera's or light's path takes the path with it
int QLN_fcurveDestroy(const QLN_Scene *scene, QLN_Elem *fcurve);

// --- Settings of a curve. VN_Interpolation applies to new keys, and setting it also changes all existing keys. The
// extrapolations are 0 constant, 1 linear, 2 cycle. The setters accept any number

int QLN_fcurveGetNbKeys(const QLN_Scene *scene, const QLN_Elem *fcurve, int *nbKeys);
int QLN_fcurveGetInterpolation(const QLN_Scene *scene, const QLN_Elem *fcurve, int *interpolation);
int QLN_fcurveSetInterpolation(const QLN_Scene *scene, const QLN_Elem *fcurve, short interpolation);
int QLN_fcurveGetPreExtrapolation(const QLN_Scene *scene, const QLN_Elem *fcurve, int *extrapolation);
int QLN_fcurveSetPreExtrapolation(const QLN_Scene *scene, const QLN_Elem *fcurve, short extrapolation);
int QLN_fcurveGetPostExtrapolation(const QLN_Scene *scene, const QLN_Elem *fcurve, int *extrapolation);
int QLN_fcurveSetPostExtrapolation(const QLN_Scene *scene, const QLN_Elem *fcurve, short extrapolation);
int QLN_fcurveEval(const QLN_Scene *scene, const QLN_Elem *fcurve, float time, float *value);

// VN_ERR_NOT_SUPPORTED: curves of effects and shaders can't be switched
int QLN_fcurveGetActive(const QLN_Scene *scene, const QLN_Elem *fcurve, short *active);
int QLN_fcurveSetActive(const QLN_Scene *scene, const QLN_Elem *fcurve, short active);

// The curve that switches another one on and off over time. Both functions fill the handle, with `elemid` -1 if there
// is no such curve. VN_ERR_FCURVE_EXISTS: there is one already
int QLN_fcurveCreateActivation(const QLN_Scene *scene, const QLN_Elem *fcurve, QLN_Elem *activation);
int QLN_fcurveGetActivation(const QLN_Scene *scene, const QLN_Elem *fcurve, QLN_Elem *activation);

// --- Inside the scene API, with the scene current

struct VN_ARelation;

// QLN_ERR_ELEMENT_KIND: no curve, if curves are checked
int qln_fcurveVerify(const QLN_Scene *scene, const QLN_Elem *fcurve);
bool qln_isHeldFcurve(const QLN_Elem *fcurve); // whether an effect or a shader keeps the curve, so that it is no element

// The record of any curve, and the element that holds it: the curve's own, an effect's icon or a shader.
// VN_ERR_ELEMENT: there is none
int fcurveQLN2VN(const QLN_Elem *fcurve, __VN_Elem **element, ::fcurve **record);

// Call this after a change: the scene has to follow curves that switch relations, and effects have callbacks for their
// values
void qln_fcurveNoteChange(::fcurve *record);

// Removes an element of ANIMATION from the current scene and frees its curve
void qln_fcurveFree(__VN_Elem *curve);

// The element that a curve's element animates, or null; *relation: by which relation. `chapter` and `relation` may be
// null
__VN_Elem *qln_fcurveOwner(const __VN_Elem *curve, int *chapter, int *relation);

// Creates the switching curve for a relation that starts at element `index` of `chapter`
int qln_activationCreate(const QLN_Scene *scene, VN_ARelation *relation, int chapter, int index);
