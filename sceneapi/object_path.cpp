/*
 * Ties cameras, lights and their interests to a path, and reads or sets the timing of that tie.
 * The three public functions differ only in their last step: each refuses null pointers, then
 * withPath checks both elements and passes the follower's element to a lambda that calls the
 * relation code. What depends on the sort of follower comes from qln_ObjectPath.
 */
#include "sceneapi/object_path.h"

#include <string>

#include "core/database/elemdict.h"
#include "sceneapi/accessor.h"
#include "sceneapi/model.h"
#include "sceneapi/relation.h"

// The element behind the handle of a follower, which has a record. `function` begins the messages
static int followerElement(const char *function, const QLN_Elem *follower, __VN_Elem **elem)
{
    *elem = nullptr;
    const int status = QLN_elemQLN2VANT(follower, elem);
    // A lookup that succeeds but yields no element, or one without data, is reported like an
    // unknown element. Other errors pass through unchanged.
    if (status == VN_ERR_ELEMENT || (status == 0 && (!*elem || !(*elem)->data)))
        return VN_error(VN_ERR_ELEMENT, (std::string(function) + "():").c_str());
    return status;
}

// Runs `work` inside the scene once the path has passed as a model and the follower has passed the
// check of its kind. The first failure is returned and `work` is then not called.
template <class Work>
static int withPath(const char *function, const qln_ObjectPath &kind, const QLN_Scene *scene,
                    const QLN_Elem *path, const QLN_Elem *follower, Work work)
{
    return qln_inScene(scene, [&] {
        if (const int status = qln_modelVerify(scene, path))
            return status;
        if (const int status = kind.verify(scene, follower))
            return status;

        // Looked up here rather than left to the checks, so `work` can count on an element with
        // data.
        __VN_Elem *elem;
        if (const int status = followerElement(function, follower, &elem))
            return status;
        return work(elem);
    });
}

int qln_objectPathCreate(const char *function, const qln_ObjectPath &kind, const QLN_Scene *scene,
                         const QLN_Elem *path, const QLN_Elem *follower)
{
    const std::string prefix = std::string(function) + "(): ";
    // `kind.argument` names the follower in the message, so a camera and a light can each be
    // reported under their own name.
    if (const int status =
            qln_refuseNull(prefix.c_str(), {{scene, "scene:"}, {path, "path:"}, {follower, kind.argument}}))
        return status;

    return withPath(function, kind, scene, path, follower, [&](__VN_Elem *elem) {
        __VN_Elem *pathElem;
        __VN_Model *model;
        // Only creation needs the model of the path, so it is fetched here and not in withPath.
        if (const int status = qln_elemGetModel(scene, path, &pathElem, &model))
            return status;

        // The slot is looked up on the follower with the same relation type that the timing
        // functions use later.
        return qln_relationCreatePath(path, model, follower, elem, qln_pathSlot(elem, kind.path),
                                      kind.translation, kind.constraint, kind.path, kind.curve);
    });
}

int qln_objectPathGetTiming(const char *function, const qln_ObjectPath &kind, const QLN_Scene *scene,
                            const QLN_Elem *path, const QLN_Elem *passive, float *start, float *end)
{
    const std::string prefix = std::string(function) + "(): ";
    // The two results are checked as well, since they are written through. Setting takes the times
    // by value and has no such check.
    if (const int status = qln_refuseNull(prefix.c_str(), {{scene, "scene:"},
                                                           {path, "path:"},
                                                           {passive, "passive:"},
                                                           {start, "startTime:"},
                                                           {end, "endTime:"}}))
        return status;

    return withPath(function, kind, scene, path, passive, [&](__VN_Elem *elem) {
        return qln_relationGetPathTiming(path, passive, elem, kind.path, start, end);
    });
}

int qln_objectPathSetTiming(const char *function, const qln_ObjectPath &kind, const QLN_Scene *scene,
                            const QLN_Elem *path, const QLN_Elem *passive, float start, float end)
{
    const std::string prefix = std::string(function) + "(): ";
    if (const int status =
            qln_refuseNull(prefix.c_str(), {{scene, "scene:"}, {path, "path:"}, {passive, "passive:"}}))
        return status;

    // `start` and `end` are passed on as given; their order isn't checked here.
    return withPath(function, kind, scene, path, passive, [&](__VN_Elem *elem) {
        return qln_relationSetPathTiming(path, passive, elem, kind.path, start, end);
    });
}
