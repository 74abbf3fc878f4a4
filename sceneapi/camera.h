#pragma once

struct QLN_Elem;
struct QLN_Scene;

// Each scene has one camera, which two elements stand for: the camera and its interest. All functions take either.

int qln_cameraCreate(const QLN_Scene *scene); // the scene's own camera, hidden, for a new scene

// into VN_procData and the last view, if there are views
void qln_cameraSetCurrent(const QLN_Scene *scene);

int qln_cameraVerify(const QLN_Scene *scene, const QLN_Elem *element); // 73 no camera, if cameras are checked
int QLN_cameraVerify(const QLN_Scene *scene, const QLN_Elem *element); // for callers outside

// width / height
int QLN_cameraGetAspectRatio(const QLN_Scene *scene, const QLN_Elem *element, float *aspect);

// also changes the custom format for all cameras
int QLN_cameraSetAspectRatio(const QLN_Scene *scene, const QLN_Elem *element, float aspect);

// --- The camera, or its interest, follows a curve: a spline or a NURBS curve. QLN_relationCreate makes it do so, by
// these two, and QLN_relationDestroy ends it

int qln_cameraRelationCreateCamPath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *camera);
int qln_cameraRelationCreateCamIntPath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *camera);

// When it is at the start and at the end of the curve, in seconds. 4: it doesn't follow this one
int QLN_cameraRelationGetCamPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                       float *startTime, float *endTime);
int QLN_cameraRelationSetCamPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                       float startTime, float endTime);
int QLN_cameraRelationGetCamIntPathTiming(const QLN_Scene *scene, const QLN_Elem *path,
                                          const QLN_Elem *passive, float *startTime, float *endTime);
int QLN_cameraRelationSetCamIntPathTiming(const QLN_Scene *scene, const QLN_Elem *path,
                                          const QLN_Elem *passive, float startTime, float endTime);
