// Paths of models

#include "core/anim/fcurve_types.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/model.h"
#include "sceneapi/constraint.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/model/with_model.h"
#include "sceneapi/relation.h"

// Puts models on paths and gives access to the timing and the animation curve of that motion.
// Creation resolves both handles to models, refuses combinations that can't work, and leaves
// building the relation to code shared through qln_relationCreatePath. The timing functions
// resolve only the passive model and hand the path on as a handle. All of them name the same
// relation or curve type, VN_REL_MODEL_PATH or VN_FCV_MODEL_PATH, which is how the later calls
// refer to what creation made.
int qln_modelRelationCreatePath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *model)
{
    if (const int status = qln_refuseNull("qln_modelRelationCreatePath(): ",
                                          {{scene, "scene:"}, {path, "path:"}, {model, "model:"}}))
        return status;

    return qln_withModel(scene, path, [&](__VN_Elem *, __VN_Model *curve) {
        return qln_withModel(scene, model, [&](__VN_Elem *elem, __VN_Model *follower) {
            // Compares the resolved models rather than the handles, so two different handles to
            // one model are caught as well.
            if (curve == follower)
                return VN_error(VN_ERR_ERROR,
                                "qln_modelRelationCreatePath(): A model cannot be its own path");
            // Only the existence of a trajectory matters, so both result pointers are null. The
            // search starts from the follower, as the path itself may have a trajectory of its
            // own.
            if (VN_elemdictFindRelatedElem(vn_currentDict(), elem, VN_FORWARD, VN_RELGR_TRANSFO,
                                           VN_REL_EXPLICIT_PATH, chapters::models, nullptr, nullptr))
                return VN_error(VN_ERR_ERROR,
                                "qln_modelRelationCreatePath(): Model already has Trajectory constraint, "
                                "destroy that constraint before creating Path constraint");
            // The address of follower->path is passed, not its value, so that the shared code can
            // work on the field itself.
            const int status =
                qln_relationCreatePath(path, curve, model, elem, &follower->path, VN_ATTR_MODEL_TRANSLATION,
                                       VN_REL_POSITION_CONSTRAINT, VN_REL_MODEL_PATH, VN_FCV_MODEL_PATH);
            // Done only after success: a refused creation hasn't moved the follower.
            if (!status)
                vn_invKinInvalidateFollowers(follower); // chains that the model holds move with it
            return status;
        });
    });
}

int QLN_modelRelationGetPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                   float *startTime, float *endTime)
{
    // The two receivers are checked along with the handles, before any scene lookup.
    if (const int status = qln_refuseNull("QLN_modelRelationGetPathTiming(): ", {{scene, "scene:"},
                                                                                 {path, "path:"},
                                                                                 {passive, "passive:"},
                                                                                 {startTime, "startTime:"},
                                                                                 {endTime, "endTime:"}}))
        return status;

    return qln_withModel(scene, passive, [&](__VN_Elem *elem, __VN_Model *) {
        // The relation type must be the one used at creation, or the timing of a model path won't
        // be found.
        return qln_relationGetPathTiming(path, passive, elem, VN_REL_MODEL_PATH, startTime, endTime);
    });
}

int QLN_modelRelationSetPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                   float startTime, float endTime)
{
    if (const int status = qln_refuseNull("QLN_modelRelationSetPathTiming(): ",
                                          {{scene, "scene:"}, {path, "path:"}, {passive, "passive:"}}))
        return status;

    // Null checks are the only tests made here; the two times go on unchanged, in the caller's
    // order.
    return qln_withModel(scene, passive, [&](__VN_Elem *elem, __VN_Model *) {
        return qln_relationSetPathTiming(path, passive, elem, VN_REL_MODEL_PATH, startTime, endTime);
    });
}

int QLN_modelFcurveGetPathPercentage(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *fcurve)
{
    // The list pairs a curve type with the handle that receives it and the label for that handle.
    // A path has a single such curve, so there is one entry.
    return qln_attributesFcurves({"QLN_modelFcurveGetPathPercentage(): ", qln_modelCheck, scene, element},
                                 QLN_fcurveGet, {{VN_FCV_MODEL_PATH, fcurve, "trans:"}});
}
