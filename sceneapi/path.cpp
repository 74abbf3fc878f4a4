// Paths: objects that follow curves

#include <string>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/model/model.h"
#include "sceneapi/accessor.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/relation.h"

static int internalError(int line)
{
    // The text is fixed, and only the line tells the places apart, so callers pass their own
    // __LINE__.
    return VN_error(VN_ERR_INTERNAL, "build/reldict", line);
}

// Tells whether `follower` follows just this path through `pathRel`. The search takes any element
// of the path's chapter, so what it finds must still be compared with `path`. One result is
// enough, because whyNoPath refuses a second path for the same relation.
static bool isPathOf(__VN_Elem *follower, const QLN_Elem *path, int pathRel)
{
    int chapter = -1, index = -1;
    return VN_elemdictFindRelatedElem(vn_currentDict(), follower, VN_FORWARD, VN_RELGR_TRANSFO, pathRel,
                                      path->chapid, &chapter, &index) &&
           chapter == path->chapid && index == path->elemid;
}

// --- creating paths

static const char *whyNoPath(const QLN_Elem *path, const __VN_Model *pathModel, const QLN_Elem *follower,
                             __VN_Elem *elem, int explicitRel, int constraintRel, int pathRel)
{
    if (pathModel->type != VN_MODELTYPE_SPLINE && pathModel->type != VN_MODELTYPE_NURBS_CURVE)
        return "qln_relationCreatePath(): Path must be Spline or NURBS Curve";
    // A path moves the object by a curve of its own, so curves that already animate the
    // translation (`explicitRel`) rule it out.
    if (VN_edFindFcv(elem, VN_RELGR_TRANSFO, explicitRel))
        return "qln_relationCreatePath(): Object's translation is animated, destroy those function curves "
               "before creating Path constraint";
    if (VN_edIsItemConstrained(vn_currentDict(), elem->data, follower->chapid, constraintRel, /*atTime=*/0,
                               /*time=*/0))
        return "qln_relationCreatePath(): Object is already constrained to some other object, destroy that "
               "constraint before creating Path constraint";
    // No place is given for the result: it matters only that some path is there, not which.
    if (VN_elemdictFindRelatedElem(vn_currentDict(), elem, VN_FORWARD, VN_RELGR_TRANSFO, pathRel,
                                   path->chapid, nullptr, nullptr))
        return "qln_relationCreatePath(): Object already has Path constraint, destroy that constraint before "
               "creating new one";
    return nullptr;
}

// Gives the curve its two keys: 0 % at the start, 100 % at the end
static bool addEnds(fcurve *curve, VN_Fcvkey *start, VN_Fcvkey *end)
{
    // addEnds takes over both keys, even when it fails. If only one could be made, that one is
    // freed here, and free() ignores the null one.
    if (!start || !end) {
        free(start);
        free(end);
        return false;
    }
    // The result is kept rather than tested at once, so that the end key is handed over too when
    // the start key was refused.
    const bool startIn = VN_fcurveAddKey(curve, start) != -1;
    return VN_fcurveAddKey(curve, end) != -1 && startIn;
}

// Makes the curve that says how far along the path the follower is at each time, and attaches it
// to the follower. Until VN_edFcvAdd has accepted it, the curve belongs to this function.
static bool addPathCurve(int type, const QLN_Elem *follower, __VN_Elem *elem)
{
    fcurve *curve = VN_fcurveAllocate(type, elem->data);
    if (!curve)
        return false;

    if (addEnds(curve, vn_newFrameKey(VN_frameStart, 0, curve->interp),
                vn_newFrameKey(VN_frameEnd, 100, curve->interp)) &&
        VN_edFcvAdd(curve, elem, follower->chapid, follower->elemid) >= 0)
        return true;

    // Reached when a key or the attaching failed. The curve isn't attached then, so it is disposed
    // of here and the caller has nothing to undo.
    VN_fcurveDispose(&curve);
    return false;
}

// Checks first, then adds the curve, the pointer in `slot` and the relations. `slot` must be the
// one that qln_pathSlot gives for `pathRel`, because the undoing after a cycle clears that one.
int qln_relationCreatePath(const QLN_Elem *path, __VN_Model *pathModel, const QLN_Elem *follower,
                           __VN_Elem *elem, __VN_Model **slot, int explicitRel, int constraintRel,
                           int pathRel, int fcurveType)
{
    if (const char *why = whyNoPath(path, pathModel, follower, elem, explicitRel, constraintRel, pathRel))
        return VN_error(VN_ERR_ERROR, why);
    if (!addPathCurve(fcurveType, follower, elem))
        return VN_error(VN_ERR_MEMORY, "qln_relationCreatePath()");

    *slot = pathModel;
    // The relation is entered under rules 1 and 2, and qln_relationReleasePath removes the same
    // two. A change here needs the same change there.
    for (int rule : {1, 2})
        VN_elemdictAddRelation(vn_currentDict(), &VN_RD, follower->elemid, path->elemid, pathRel, rule,
                               /*position=*/0);
    // The cycle shows only once the new relations are in the dictionary, so the test comes last
    // and a failure has to take everything back.
    if (!vn_elemdictClosesCycle(&VN_RD, vn_currentDict(), elem))
        return 0;

    qln_relationReleasePath(elem, pathRel);
    return VN_error(VN_ERR_ERROR, "qln_relationCreatePath(): Path constraint would cause a cycle, not set");
}

// --- removing paths

__VN_Model **qln_pathSlot(const __VN_Elem *follower, int pathRel)
{
    // Gives the address of the pointer within the follower's model, camera or light, so that
    // callers can clear it. The follower's kind isn't checked here: `pathRel` must fit it, and its
    // data must exist.
    switch (pathRel) {
    case VN_REL_MODEL_PATH:
        return &vn_modelOf(follower)->path;
    case VN_REL_CAMERA_PATH:
        return &vn_cameraOf(follower)->positionPath;
    case VN_REL_INTEREST_PATH:
        return &vn_cameraOf(follower)->interestPath;
    case VN_REL_LIGHT_PATH:
        return &vn_lightOf(follower)->positionPath;
    case VN_REL_LIGHT_INTEREST_PATH:
        return &vn_lightOf(follower)->interestPath;
    default:
        return nullptr;
    }
}

// Undoes all that qln_relationCreatePath sets up: curves, relations under both rules, and the
// pointer. It removes whatever path it finds for `pathRel`, so a caller who means a certain path
// must check that first.
void qln_relationReleasePath(__VN_Elem *follower, int pathRel)
{
    VN_ElemDict *dict = vn_currentDict();
    // The curves are collected before the first is freed, so the loop doesn't walk through
    // relations while they change.
    const std::vector<__VN_Elem *> curves =
        vn_relationTargets(dict, follower, VN_RELGR_TRANSFO, pathRel, chapters::animation);
    for (__VN_Elem *curve : curves)
        qln_fcurveFree(curve);

    for (const __VN_Elem *path :
         vn_relationTargets(dict, follower, VN_RELGR_TRANSFO, pathRel, chapters::models))
        for (int rule : {1, 2})
            VN_elemdictRemoveRelationPair(dict, &VN_RD, follower->index, path->index, pathRel, rule);

    // The slot lies within the follower's data, so without data there is none to clear. An unknown
    // `pathRel` gives null as well.
    if (__VN_Model **slot = follower->data ? qln_pathSlot(follower, pathRel) : nullptr)
        *slot = nullptr;
}

int qln_relationDestroyPath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *item, int pathRel,
                            int)
{
    if (const int status = qln_refuseNull("qln_relationDestroyPath(): ",
                                          {{scene, "scene:"}, {path, "path:"}, {item, "item:"}}))
        return status;

    return qln_inScene(scene, [&] {
        for (const QLN_Elem *element : {path, item})
            if (const int status = qln_elementVerify(scene, element))
                return status;

        __VN_Elem *follower = nullptr;
        const int status = QLN_elemQLN2VANT(item, &follower);
        // An element that can't be found, or that has no data, gives the same error. Other
        // failures are passed on as they are.
        if (status == VN_ERR_ELEMENT || (status == 0 && (!follower || !follower->data)))
            return VN_error(VN_ERR_ELEMENT, "qln_relationDestroyPath():");
        if (status)
            return status;

        // Must come before the release, which would otherwise remove the follower's path even if
        // the caller had named another one.
        if (!isPathOf(follower, path, pathRel))
            return VN_error(VN_ERR_ERROR, "qln_relationDestroyPath(): Given objects are not related through "
                                          "Path constraint.");
        qln_relationReleasePath(follower, pathRel);

        return 0;
    });
}

// --- times

int qln_relationGetPathTiming(const QLN_Elem *path, const QLN_Elem *, __VN_Elem *elem, int pathRel,
                              float *start, float *end)
{
    if (!isPathOf(elem, path, pathRel))
        return VN_error(VN_ERR_ERROR, "qln_relationGetPathTiming(): Given objects are not related through "
                                      "Path constraint.");

    const fcurve *curve = VN_edFindFcv(elem, VN_RELGR_TRANSFO, pathRel);
    // The relation exists but its curve doesn't have the two keys that addEnds gives, so there are
    // no times to tell. `start` and `end` stay untouched.
    if (!curve || curve->nbKeys < 2)
        return internalError(__LINE__);

    *start = curve->keys[0].time;
    *end = curve->keys[curve->nbKeys - 1].time;

    return 0;
}

// Moves the first key to `start` and the last to `end`. Keys between them are kept and stretched
// along, unless the curve has to be built anew.
int qln_relationSetPathTiming(const QLN_Elem *path, const QLN_Elem *, __VN_Elem *elem, int pathRel,
                              float start, float end)
{
    const float times[] = {start, end};
    if (const int status = qln_refuseInfinite("qln_relationSetPathTiming(): ", 2, times))
        return status;
    if (!isPathOf(elem, path, pathRel))
        return VN_error(VN_ERR_ERROR, "qln_relationSetPathTiming(): Given objects are not related through "
                                      "Path constraint.");
    fcurve *curve = VN_edFindFcv(elem, VN_RELGR_TRANSFO, pathRel);
    if (!curve)
        return internalError(__LINE__);

    // If all keys are at one time, they can't be stretched.
    const float first = curve->nbKeys > 0 ? curve->keys[0].time : 0;
    const float last = curve->nbKeys > 0 ? curve->keys[curve->nbKeys - 1].time : 0;
    // Guards the division below by last - first. Such a curve gets fresh keys, 0 at `start` and
    // 100 at `end`. Otherwise keys from 1 to 101 with a new range of 11 to 61 give an offset of 10
    // and a scale of 50 / 100 = 0.5.
    if (curve->nbKeys < 2 || first == last) {
        VN_fcurveRemoveAllKeys(curve);
        if (!addEnds(curve, vn_newKey(start, 0, curve->interp), vn_newKey(end, 100, curve->interp)))
            return VN_error(VN_ERR_MEMORY, "qln_relationSetPathTiming()");
    } else
        vn_fcurveOffsetAndScale(curve, first, first, last, start - first, (end - start) / (last - first));

    // Needed after both branches, since each changes the keys directly.
    qln_fcurveNoteChange(curve);

    return 0;
}
