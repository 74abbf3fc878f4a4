/*
 * Moves objects along paths with a curve that runs from 0 % at a start frame to 100 % at an end
 * frame. The dialog function first checks that the object can take a path, then asks for the
 * frames, starting from those of the present curve. It hands them to vn_itemFollowPath, which
 * assigns the path, makes sure there is a curve and then either keys it anew or scales its keys.
 * An object may instead have a trajectory, whose timing is just a first frame. That one is either
 * retimed on its own or dropped once the curve is in place.
 */
#include <math.h>

#include "core/anim/fcurve.h"
#include "core/anim/path.h"
#include "core/anim/path/path_item.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "editor/anim/dialogs.h"
#include "editor/motion/paths.h"

// --- timing

void vn_pathFcurveFrameRange(const fcurve *pathFcv, int *start, int *end)
{
    // A single key spans no range, so it is treated like a missing curve.
    const bool isTimed = pathFcv && pathFcv->nbKeys >= 2;
    *start = isTimed ? VN_fkeyFrame(pathFcv->keys) : VN_frameStart;
    *end = isTimed ? VN_fkeyFrame(pathFcv->keys + pathFcv->nbKeys - 1) : VN_frameEnd;
}

static void keyFromStartToEnd(fcurve *fcv, int start, int end)
{
    // The former keys go first, so that none is left between or outside the two new ones. The
    // interpolation of the curve is kept.
    VN_fcurveRemoveAllKeys(fcv);
    VN_fcurveAddKey(fcv, vn_newFrameKey(start, /*value=*/0, fcv->interp));
    VN_fcurveAddKey(fcv, vn_newFrameKey(end, /*value=*/100, fcv->interp));
}

static void stretch(fcurve *fcv, int start, int end)
{
    // With keys at 1, 2 and 3 s and a new range from 5 to 9 s, the offset is 5 - 1 = 4 and the
    // scale (9 - 5) / (3 - 1) = 2. The middle key lands at 7 s.
    const float first = fcv->keys[0].time, last = vn_fcurveLastKey(fcv)->time, to = VN_frameToSec(start);
    // Keys that all share one time would give a division by zero below, so they are replaced by a
    // new pair.
    if (!(last > first)) {
        keyFromStartToEnd(fcv, start, end);
        return;
    }
    // HUGE_VALF: the last key is included.
    vn_fcurveOffsetAndScale(fcv, first, first, HUGE_VALF, to - first,
                            (VN_frameToSec(end) - to) / (last - first));
}

void vn_itemPutOnPath(void *record, VN_GrafType type, __VN_Model *path)
{
    vn_itemSetPath(record, type, path);
    if (__VN_Model *model = vn_modelOf(record, type))
        vn_invKinInvalidateFollowers(model);
}

bool vn_itemFollowPath(void *record, VN_GrafType type, __VN_Model *path, int start, int end, bool newTiming)
{
    const VN_PathItem item = vn_pathItem(record, type);
    // Checked before anything is changed. Without a new path the object must already have one, and
    // equal frames would put 0 % and 100 % at the same time.
    if (!item || (!path && !*item.path) || start == end)
        return false;

    fcurve *fcv = vn_pathItemCurve(item, item.kind->path);
    // Assigning the path the object already has counts as no change, so its linked keys stay
    // linked.
    const bool changes = path && path != *item.path;
    if (fcv && changes)
        vn_fcurveSetKeyType(fcv, VN_KEY_FREE); // linked keys refer to points of the former path
    if (changes)
        vn_itemPutOnPath(record, type, path);

    // A curve is added only along with a path. A request for new times on an object without a
    // curve ends with false below.
    if (!fcv && path)
        fcv = vn_pathItemAddCurve(item, item.kind->curveType);
    if (!fcv)
        return false;
    // A new curve has no range to scale, so it gets its two keys here even if newTiming is false.
    if (newTiming || fcv->nbKeys < 2)
        keyFromStartToEnd(fcv, start, end);
    else
        stretch(fcv, start, end);
    return true;
}

// --- by dialog

// Returns whether the object can follow a path, and tells the user if not. Translation curves would override the path,
// and a constraint overrides both.
static bool mayFollow(const VN_PathItem &item)
{
    if (vn_pathItemCurve(item, item.kind->translation)) {
        VN_displayStatusError("The selected item already has explicit translation");
        return false;
    }

    void *constrained = item.model ? item.model : item.record;
    const int chapter = item.model ? chapters::models : item.chapter;
    // The question is put only if a constraint is found. Answer 0 is "Ok", the first button.
    return !VN_edIsItemConstrained(vn_currentDict(), constrained, chapter, item.kind->constraint,
                                   /*atTime=*/1, VN_frameToSec(VN_frameCurrent)) ||
           VN_dialogRequest2("The selected item is already constrained to ",
                             "some item. Constraint will override path",
                             "unless deactivated. Put on path anyway?", "Ok", "Cancel") == 0;
}

void vn_itemSetPathTiming(void *record, VN_GrafType type, __VN_Model *path, int putOn)
{
    if (!record)
        return;
    if (!vn_pathKind(type)) {
        VN_displayStatusError("The selected item cannot be assigned to a path.");
        return;
    }
    const VN_PathItem item = vn_pathItem(record, type);
    if (!item || !mayFollow(item))
        return;

    VN_ARelation *explicitPath = vn_explicitPathRelation(item.elem);
    // A trajectory has a point for each frame, so its first frame is all that can be retimed. It
    // is stored in the data of the relation, and only if the dialog returns 1.
    if (explicitPath && !putOn) {
        int frame = vn_getExplPathFirstFrameFromRelation(explicitPath);
        if (vn_setExplicitPathTiming(&frame) == 1)
            *static_cast<int32_t *>(explicitPath->data) = frame;
        return;
    }
    if (!putOn && !*item.path) {
        VN_displayStatusError("No path translation exists for the selected item.");
        return;
    }

    int start, end, newTiming = 0;
    fcurve *fcv = vn_pathItemCurve(item, item.kind->path);
    vn_pathFcurveFrameRange(fcv, &start, &end);
    // Nothing has been changed up to here, so cancelling leaves the object as it was.
    if (vn_pathTimeDialogBox(&start, &end, &newTiming, fcv == nullptr) != 1)
        return;
    if (start == end) {
        VN_displayStatusError("The motion along a path needs more than one frame.");
        return;
    }
    // The trajectory is removed only after the path curve is in place. If vn_itemFollowPath
    // returns false, the relation stays.
    if (vn_itemFollowPath(record, type, putOn ? path : nullptr, start, end, newTiming) && explicitPath)
        VN_elemdictRemoveRelationId(vn_currentDict(), &VN_RD, item.index, VN_REL_EXPLICIT_PATH);
}
