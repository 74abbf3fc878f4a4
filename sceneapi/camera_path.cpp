// Cameras and their interests follow curves

#include <string>

#include "core/anim/fcurve_types.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/matter/camera.h"
#include "sceneapi/accessor.h"
#include "sceneapi/camera.h"
#include "sceneapi/model.h"
#include "sceneapi/relation.h"

namespace
{
struct Path {
    __VN_Model *VN_Camera::*slot;
    int translation, constraint, path; // relations
    int curve;                         // type of the curve that says how far it is
};
} // namespace

static constexpr Path ofCamera = {&VN_Camera::positionPath, VN_ATTR_CAMERA_POSITION, VN_REL_CAMERA_CONSTRAINT,
                                  VN_REL_CAMERA_PATH, VN_FCV_CAMERA_PATH},
                      ofInterest = {&VN_Camera::interestPath, VN_ATTR_CAMERA_INTEREST,
                                    VN_REL_INTEREST_CONSTRAINT, VN_REL_INTEREST_PATH, VN_FCV_INTEREST_PATH};

// The element of a camera handle, which has its record. `function` complains
static int cameraElement(const char *function, const QLN_Elem *camera, __VN_Elem **elem)
{
    *elem = nullptr;
    const int status = QLN_elemQLN2VANT(camera, elem);
    if (status == VN_ERR_ELEMENT || (status == 0 && (!*elem || !(*elem)->data)))
        return VN_error(VN_ERR_ELEMENT, (std::string(function) + "():").c_str());
    return status;
}

template <class Work>
static int withPath(const char *function, const QLN_Scene *scene, const QLN_Elem *path,
                    const QLN_Elem *camera, Work work)
{
    return qln_inScene(scene, [&] {
        if (const int status = qln_modelVerify(scene, path))
            return status;
        if (const int status = qln_cameraVerify(scene, camera))
            return status;

        __VN_Elem *elem;
        if (const int status = cameraElement(function, camera, &elem))
            return status;
        return work(elem);
    });
}

static int create(const char *function, const Path &kind, const QLN_Scene *scene, const QLN_Elem *path,
                  const QLN_Elem *camera)
{
    const std::string prefix = std::string(function) + "(): ";
    if (const int status =
            qln_refuseNull(prefix.c_str(), {{scene, "scene:"}, {path, "path:"}, {camera, "camera:"}}))
        return status;

    return withPath(function, scene, path, camera, [&](__VN_Elem *elem) {
        __VN_Elem *pathElem;
        __VN_Model *model;
        if (const int status = qln_elemGetModel(scene, path, &pathElem, &model))
            return status;

        auto *record = static_cast<VN_Camera *>(elem->data);
        return qln_relationCreatePath(path, model, camera, elem, &(record->*kind.slot), kind.translation,
                                      kind.constraint, kind.path, kind.curve);
    });
}

static int getTiming(const char *function, const Path &kind, const QLN_Scene *scene, const QLN_Elem *path,
                     const QLN_Elem *passive, float *start, float *end)
{
    const std::string prefix = std::string(function) + "(): ";
    if (const int status = qln_refuseNull(prefix.c_str(), {{scene, "scene:"},
                                                           {path, "path:"},
                                                           {passive, "passive:"},
                                                           {start, "startTime:"},
                                                           {end, "endTime:"}}))
        return status;

    return withPath(function, scene, path, passive, [&](__VN_Elem *elem) {
        return qln_relationGetPathTiming(path, passive, elem, kind.path, start, end);
    });
}

static int setTiming(const char *function, const Path &kind, const QLN_Scene *scene, const QLN_Elem *path,
                     const QLN_Elem *passive, float start, float end)
{
    const std::string prefix = std::string(function) + "(): ";
    if (const int status =
            qln_refuseNull(prefix.c_str(), {{scene, "scene:"}, {path, "path:"}, {passive, "passive:"}}))
        return status;

    return withPath(function, scene, path, passive, [&](__VN_Elem *elem) {
        return qln_relationSetPathTiming(path, passive, elem, kind.path, start, end);
    });
}

int qln_cameraRelationCreateCamPath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *camera)
{
    return create("qln_cameraRelationCreateCamPath", ofCamera, scene, path, camera);
}

int qln_cameraRelationCreateCamIntPath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *camera)
{
    return create("qln_cameraRelationCreateCamIntPath", ofInterest, scene, path, camera);
}

int QLN_cameraRelationGetCamPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                       float *startTime, float *endTime)
{
    return getTiming("QLN_cameraRelationGetCamPathTiming", ofCamera, scene, path, passive, startTime,
                     endTime);
}

int QLN_cameraRelationSetCamPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                       float startTime, float endTime)
{
    return setTiming("QLN_cameraRelationSetCamPathTiming", ofCamera, scene, path, passive, startTime,
                     endTime);
}

int QLN_cameraRelationGetCamIntPathTiming(const QLN_Scene *scene, const QLN_Elem *path,
                                          const QLN_Elem *passive, float *startTime, float *endTime)
{
    return getTiming("QLN_cameraRelationGetCamIntPathTiming", ofInterest, scene, path, passive, startTime,
                     endTime);
}

int QLN_cameraRelationSetCamIntPathTiming(const QLN_Scene *scene, const QLN_Elem *path,
                                          const QLN_Elem *passive, float startTime, float endTime)
{
    return setTiming("QLN_cameraRelationSetCamIntPathTiming", ofInterest, scene, path, passive, startTime,
                     endTime);
}
