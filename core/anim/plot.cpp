#include "core/anim/plot.h"
#include "core/database/dbdir/manager_messages.h"

#include <algorithm>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/path.h"
#include "core/anim/path/path_item.h"
#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"

// --- one point of a trajectory

void VN_modelAnimPlotTrajectory(__VN_Elem *elem, __VN_Model *model, int, float time)
{
    if (!elem || !model)
        return;

    const int frame = VN_secToFrame(time);
    VN_Vector position = {};
    VN_constrLocation(model, VN_GRAF_MODEL, &position);
    VN_ARelation *relation = vn_explicitPathRelation(elem);
    __VN_Model *path = vn_explicitPath(elem);
    VN_Spline *spline = vn_pathSpline(path);
    if (!spline || spline->nbKey < 1) {
        if ((path = vn_pathOfPoints(/*model=*/nullptr, {position})))
            vn_explicitPathConnect(model, path, frame);
        return;
    }

    // If the frame is earlier than the first one, it becomes the first, and all existing points move to earlier frames.
    const int first = std::min(frame, vn_getExplPathFirstFrameFromRelation(relation));
    if (relation->data)
        *static_cast<int32_t *>(relation->data) = first;
    VN_elemConvertPos(/*from=*/nullptr, path, &position, &position);
    while (spline->nbKey <= frame - first) // in frames that were left out, the model stays in its place
        VN_splineAddPoint(spline, spline->nbKey, &spline->keys[spline->nbKey - 1].position);
    VN_splineChangePoint(spline, frame - first, &position);
}

// --- objects that need plotting

int VN_warningIfPlottingRequired(VN_ElemDict *dict)
{
    const auto isPlotted = [](__VN_Elem *elem, int relid) {
        fcurve *x, *y, *z;
        VN_getFcvTriplet(elem, &x, &y, &z, VN_RELGR_TRANSFO, relid);
        return x || y || z;
    };
    for (__VN_Elem *elem : vn_liveElements(vn_elemdictChapter(dict, chapters::models)))
        if (!vn_relationTargets(dict, elem, VN_RELGR_GEOM, VN_REL_QUICK_STRETCH, chapters::models).empty() &&
            !isPlotted(elem, VN_ATTR_LINEAR_VELOCITY) && !isPlotted(elem, VN_ATTR_LINEAR_ACCEL))
            return VN_dbMRequest2(VN_DBM_ASK_GO_ON_UNPLOTTED) == 0;
    return 1;
}
