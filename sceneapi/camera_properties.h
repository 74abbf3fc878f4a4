/*
 * Declares the functions through which clients read, set and animate the properties of a scene's
 * camera. They all take the scene and an element first, then the values or the curve handles, and
 * return a status. Getters write through pointers, and properties with several parts pass all
 * parts in one call. The curve functions come in pairs, one that creates and one that looks up,
 * with a handle for each component. The definitions come from the rows of macros in
 * camera_properties.cpp, so a property added here needs a row there with the same name and value
 * type.
 */
#pragma once

// Declarations are enough, as the functions take these types by pointer only.
struct QLN_Elem;
struct QLN_Scene;

// The properties of a camera, one by one; angles are degrees. Functions with FcurveCreate give the handle of a new
// curve, on which those of fcurve.h work; VN_ERR_ERROR: the property has a curve. Functions with FcurveGet give a
// handle with `elemid` -1 if there is no curve. The element of the camera's interest serves as well as the camera's,
// but each has its own visibility.

// Whether the views show its icon
int QLN_cameraGetVisible(const QLN_Scene *scene, const QLN_Elem *element, short *value);
// Hiding both icons takes two calls, one with the camera's element and one with the interest's.
int QLN_cameraSetVisible(const QLN_Scene *scene, const QLN_Elem *element, short value);
int QLN_cameraGetPosition(const QLN_Scene *scene, const QLN_Elem *element, float *x, float *y, float *z);
// Sets all three coordinates. To move the camera along one axis, get the position first and pass
// the other two back.
int QLN_cameraSetPosition(const QLN_Scene *scene, const QLN_Elem *element, float x, float y, float z);
int QLN_cameraGetInterest(const QLN_Scene *scene, const QLN_Elem *element, float *x, float *y, float *z);
// Works with the camera's element as well, so a client needn't look up the interest's element to
// move it.
int QLN_cameraSetInterest(const QLN_Scene *scene, const QLN_Elem *element, float x, float y, float z);
int QLN_cameraGetRoll(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_cameraSetRoll(const QLN_Scene *scene, const QLN_Elem *element, float value);

// Changing the field of view also changes the distance of the projection plane, and the other way round: the height of
// the plane stays
int QLN_cameraGetFieldOfView(const QLN_Scene *scene, const QLN_Elem *element, float *value);
// If both this and the distance of the projection plane are set, the later call decides, since
// each adjusts the other. A wider field of view brings the plane closer.
int QLN_cameraSetFieldOfView(const QLN_Scene *scene, const QLN_Elem *element, float value);

// The near and far clipping planes
int QLN_cameraGetNear(const QLN_Scene *scene, const QLN_Elem *element, float *value);
// The two clipping planes are set by separate calls, so moving both goes through a state in which
// only one has changed.
int QLN_cameraSetNear(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_cameraGetFar(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_cameraSetFar(const QLN_Scene *scene, const QLN_Elem *element, float value);

// Depth of field
int QLN_cameraGetFocalLength(const QLN_Scene *scene, const QLN_Elem *element, float *value);
// The values of this group are independent floats with a curve each; the kind of depth of field is
// chosen separately with QLN_cameraSetDepthOfFieldType.
int QLN_cameraSetFocalLength(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_cameraGetFStop(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_cameraSetFStop(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_cameraGetNearFocus(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_cameraSetNearFocus(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_cameraGetFarFocus(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_cameraSetFarFocus(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_cameraGetOutOfFocus(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_cameraSetOutOfFocus(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_cameraGetCoc(const QLN_Scene *scene, const QLN_Elem *element, float *value);
int QLN_cameraSetCoc(const QLN_Scene *scene, const QLN_Elem *element, float value);

// The projection plane
int QLN_cameraGetProjPlaneDistance(const QLN_Scene *scene, const QLN_Elem *element, float *value);
// Changes the field of view too, so read that again afterwards instead of relying on a value kept
// from before.
int QLN_cameraSetProjPlaneDistance(const QLN_Scene *scene, const QLN_Elem *element, float value);
int QLN_cameraGetProjPlaneSize(const QLN_Scene *scene, const QLN_Elem *element, float *width, float *height);
// Width and height are set together here but have separate curves, so either can be animated
// alone.
int QLN_cameraSetProjPlaneSize(const QLN_Scene *scene, const QLN_Elem *element, float width, float height);
int QLN_cameraGetProjPlaneOffset(const QLN_Scene *scene, const QLN_Elem *element, float *x, float *y);
int QLN_cameraSetProjPlaneOffset(const QLN_Scene *scene, const QLN_Elem *element, float x, float y);
int QLN_cameraGetProjPlaneActive(const QLN_Scene *scene, const QLN_Elem *element, short *value);
// A short used as a switch, like the visibility; unlike the automatic field of view below, it can
// have a curve.
int QLN_cameraSetProjPlaneActive(const QLN_Scene *scene, const QLN_Elem *element, short value);
int QLN_cameraGetAutoFieldOfView(const QLN_Scene *scene, const QLN_Elem *element, short *value);
// Has no curve functions, as its row in the table is a VALUE. It holds one setting for the whole
// animation.
int QLN_cameraSetAutoFieldOfView(const QLN_Scene *scene, const QLN_Elem *element, short value);
int QLN_cameraGetDepthOfFieldType(const QLN_Scene *scene, const QLN_Elem *element, int *value);
// Also without curves, and the one property here that is an int; the others are float or short.
int QLN_cameraSetDepthOfFieldType(const QLN_Scene *scene, const QLN_Elem *element, int value);

// ---- Curves

int QLN_cameraFcurveCreateVisible(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
// A missing curve shows in the handle, not in the status, so check `elemid` before using the
// handle.
int QLN_cameraFcurveGetVisible(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
// Gives three handles, one per axis, and each curve is then edited on its own.
int QLN_cameraFcurveCreatePosition(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x, QLN_Elem *y,
                                   QLN_Elem *z);
int QLN_cameraFcurveGetPosition(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x, QLN_Elem *y,
                                QLN_Elem *z);
// These curves belong to the interest's coordinates, whichever of the two elements is passed.
int QLN_cameraFcurveCreateInterest(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x, QLN_Elem *y,
                                   QLN_Elem *z);
int QLN_cameraFcurveGetInterest(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x, QLN_Elem *y,
                                QLN_Elem *z);
int QLN_cameraFcurveCreateRoll(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveGetRoll(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
// Use the lookup function below first if a curve may exist already, as creating a second one
// fails.
int QLN_cameraFcurveCreateFieldOfView(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveGetFieldOfView(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveCreateNear(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveGetNear(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveCreateFar(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveGetFar(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveCreateFocalLength(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveGetFocalLength(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveCreateFStop(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveGetFStop(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveCreateNearFocus(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveGetNearFocus(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveCreateFarFocus(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveGetFarFocus(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveCreateOutOfFocus(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveGetOutOfFocus(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveCreateCoc(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveGetCoc(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveCreateProjPlaneDistance(const QLN_Scene *scene, const QLN_Elem *element,
                                            QLN_Elem *fcurve);
int QLN_cameraFcurveGetProjPlaneDistance(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
// Two handles, in the same order as the values of QLN_cameraSetProjPlaneSize.
int QLN_cameraFcurveCreateProjPlaneSize(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *width,
                                        QLN_Elem *height);
int QLN_cameraFcurveGetProjPlaneSize(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *width,
                                     QLN_Elem *height);
int QLN_cameraFcurveCreateProjPlaneOffset(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x,
                                          QLN_Elem *y);
int QLN_cameraFcurveGetProjPlaneOffset(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *x,
                                       QLN_Elem *y);
// A curve for a switch; its value type is short, as with the visibility, while the other curves
// here belong to floats.
int QLN_cameraFcurveCreateProjPlaneActive(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
int QLN_cameraFcurveGetProjPlaneActive(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve);
