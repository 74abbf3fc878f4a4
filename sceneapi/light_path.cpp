// Paths of lights and their interests

#include "core/anim/fcurve_types.h"
#include "core/database/relation_types.h"
#include "sceneapi/light.h"
#include "sceneapi/object_path.h"

// All that tells the two kinds of path apart. Both rows take a handle of a light and check it with
// qln_lightVerify(); they differ in the attribute that follows the curve, in the two relations and
// in the function curve. The functions below only choose a row and pass it on with their own name
// for messages, so a new kind of path needs a row and three such functions.
static constexpr qln_ObjectPath ofLight = {qln_lightVerify,         "light:",          VN_ATTR_LIGHT_POSITION,
                                           VN_REL_LIGHT_CONSTRAINT, VN_REL_LIGHT_PATH, VN_FCV_LIGHT_PATH},
                                ofInterest = {qln_lightVerify,
                                              "light:",
                                              VN_ATTR_LIGHT_INTEREST,
                                              VN_REL_LIGHT_INTEREST_CONSTRAINT,
                                              VN_REL_LIGHT_INTEREST_PATH,
                                              VN_FCV_LIGHT_INTEREST_PATH};

// Uses the ofLight row, so the light's position follows the curve and its interest has no part in
// this relation.
int qln_lightRelationCreateLigPath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *light)
{
    return qln_objectPathCreate("qln_lightRelationCreateLigPath", ofLight, scene, path, light);
}

// Takes the same kind of handle as the function above; only the ofInterest row makes the interest
// follow the curve instead of the position.
int qln_lightRelationCreateLigIntPath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *light)
{
    return qln_objectPathCreate("qln_lightRelationCreateLigIntPath", ofInterest, scene, path, light);
}

int QLN_lightRelationGetLigPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                      float *startTime, float *endTime)
{
    return qln_objectPathGetTiming("QLN_lightRelationGetLigPathTiming", ofLight, scene, path, passive,
                                   startTime, endTime);
}

// `passive` is the light, which follows, and `path` the curve that leads it, in the same order as
// in the create functions.
int QLN_lightRelationSetLigPathTiming(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *passive,
                                      float startTime, float endTime)
{
    return qln_objectPathSetTiming("QLN_lightRelationSetLigPathTiming", ofLight, scene, path, passive,
                                   startTime, endTime);
}

// The ofInterest row names relations of its own, so these times are kept apart from those of the
// light's position.
int QLN_lightRelationGetLigIntPathTiming(const QLN_Scene *scene, const QLN_Elem *path,
                                         const QLN_Elem *passive, float *startTime, float *endTime)
{
    return qln_objectPathGetTiming("QLN_lightRelationGetLigIntPathTiming", ofInterest, scene, path, passive,
                                   startTime, endTime);
}

int QLN_lightRelationSetLigIntPathTiming(const QLN_Scene *scene, const QLN_Elem *path,
                                         const QLN_Elem *passive, float startTime, float endTime)
{
    return qln_objectPathSetTiming("QLN_lightRelationSetLigIntPathTiming", ofInterest, scene, path, passive,
                                   startTime, endTime);
}
