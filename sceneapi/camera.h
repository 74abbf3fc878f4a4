#pragma once

struct QLN_Elem;
struct QLN_Scene;

// Each scene has one camera, which two elements stand for: the camera and its interest. All functions take either.

int qln_cameraCreate(const QLN_Scene *scene); // the scene's own camera, hidden, for a new scene

// Copies the scene's camera into VN_procData and into the last view, if there are views
void qln_cameraSetCurrent(const QLN_Scene *scene);

// QLN_ERR_ELEMENT_KIND: no camera, if cameras are checked
int qln_cameraVerify(const QLN_Scene *scene, const QLN_Elem *element);
int QLN_cameraVerify(const QLN_Scene *scene, const QLN_Elem *element); // the same for clients

// width / height
int QLN_cameraGetAspectRatio(const QLN_Scene *scene, const QLN_Elem *element, float *aspect);

// Also changes the custom picture format, which all cameras share
int QLN_cameraSetAspectRatio(const QLN_Scene *scene, const QLN_Elem *element, float aspect);

// ---- The camera or its interest follows a curve, either a spline or a NURBS curve. QLN_relationCreate calls these two
// functions to start it, and QLN_relationDestroy ends it

int qln_cameraRelationCreateCamPath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *camera);
int qln_cameraRelationCreateCamIntPath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *camera);

// The times, in seconds, at which the camera is at the start and at the end of the curve. VN_ERR_ERROR: it follows
// another curve
int QLN_cameraRelationGetCamPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                       float *startTime, float *endTime);
int QLN_cameraRelationSetCamPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                       float startTime, float endTime);
int QLN_cameraRelationGetCamIntPathTiming(const QLN_Scene *scene, const QLN_Elem *path,
                                          const QLN_Elem *passive, float *startTime, float *endTime);
int QLN_cameraRelationSetCamIntPathTiming(const QLN_Scene *scene, const QLN_Elem *path,
                                          const QLN_Elem *passive, float startTime, float endTime);
