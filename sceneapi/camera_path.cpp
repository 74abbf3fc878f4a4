// Paths of cameras and their interests

#include "core/anim/fcurve_types.h"
#include "core/database/relation_types.h"
#include "sceneapi/camera.h"
#include "sceneapi/object_path.h"

// The fields are filled by position, so their order must match qln_ObjectPath. Both entries verify
// with qln_cameraVerify, which takes the camera's element and the interest's alike. What moves is
// therefore decided by the entry that a function passes, not by the element.
static constexpr qln_ObjectPath ofCamera = {qln_cameraVerify,        "camera:",
                                            VN_ATTR_CAMERA_POSITION, VN_REL_CAMERA_CONSTRAINT,
                                            VN_REL_CAMERA_PATH,      VN_FCV_CAMERA_PATH},
                                ofInterest = {qln_cameraVerify,        "camera:",
                                              VN_ATTR_CAMERA_INTEREST, VN_REL_INTEREST_CONSTRAINT,
                                              VN_REL_INTEREST_PATH,    VN_FCV_INTEREST_PATH};

// Passes its own name along, as the functions below do, so the shared code can tell which one was
// called.
int qln_cameraRelationCreateCamPath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *camera)
{
    return qln_objectPathCreate("qln_cameraRelationCreateCamPath", ofCamera, scene, path, camera);
}

// Differs from the function above only in passing ofInterest, so the curve is tied to the
// interest's attribute and relations.
int qln_cameraRelationCreateCamIntPath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *camera)
{
    return qln_objectPathCreate("qln_cameraRelationCreateCamIntPath", ofInterest, scene, path, camera);
}

// `passive` is the element that follows the curve, as `camera` is at creation.
int QLN_cameraRelationGetCamPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                       float *startTime, float *endTime)
{
    return qln_objectPathGetTiming("QLN_cameraRelationGetCamPathTiming", ofCamera, scene, path, passive,
                                   startTime, endTime);
}

int QLN_cameraRelationSetCamPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                       float startTime, float endTime)
{
    return qln_objectPathSetTiming("QLN_cameraRelationSetCamPathTiming", ofCamera, scene, path, passive,
                                   startTime, endTime);
}

// Asks for the interest's relation; a path of the camera itself is reached through the CamPath
// functions instead.
int QLN_cameraRelationGetCamIntPathTiming(const QLN_Scene *scene, const QLN_Elem *path,
                                          const QLN_Elem *passive, float *startTime, float *endTime)
{
    return qln_objectPathGetTiming("QLN_cameraRelationGetCamIntPathTiming", ofInterest, scene, path, passive,
                                   startTime, endTime);
}

int QLN_cameraRelationSetCamIntPathTiming(const QLN_Scene *scene, const QLN_Elem *path,
                                          const QLN_Elem *passive, float startTime, float endTime)
{
    return qln_objectPathSetTiming("QLN_cameraRelationSetCamIntPathTiming", ofInterest, scene, path, passive,
                                   startTime, endTime);
}
