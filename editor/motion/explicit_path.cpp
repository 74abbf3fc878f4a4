#include <algorithm>

#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/path/path_item.h"
#include "core/anim/plot_run.h"
#include "core/database/attdict.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"
#include "editor/anim/dialogs.h"
#include "editor/motion/paths.h"

// --- replacing translation curves by a path with a point for each frame

static void resetTranslation(const VN_PathItem &item)
{
    VN_fcvTableSet(VN_NO_TYPES);
    for (int type :
         {item.kind->curveType, item.kind->firstAxis, item.kind->firstAxis + 1, item.kind->firstAxis + 2})
        VN_attdictSetFcurveFlag(&VN_ATD, type, /*flag=*/1);
    VN_elemdictResetElemAnim(vn_currentDict(), item.elem, item.chapter, item.index, VN_FREE_CURVES);
    VN_fcvTableSet(VN_NO_TYPES);
}

static void replaceTranslation(const VN_PathItem &item, __VN_Model *path, int firstFrame)
{
    vn_explicitPathConnect(item.model, path, firstFrame);
    resetTranslation(item);
}

void vn_replaceAnyTranslationByExplPath(__VN_Model *model, __VN_Model *path, int ask)
{
    const VN_PathItem item = vn_pathItem(model, VN_GRAF_MODEL);
    int firstFrame = VN_frameStart;
    if (!item || !path || (ask && vn_setExplicitPathTiming(&firstFrame) != 1))
        return;

    replaceTranslation(item, path, firstFrame);
    if (ask) // without the dialog, the model is already at its place on the path
        vn_invKinInvalidateFollowers(model);
}

// Returns the model's position on the plane in each frame. Plane constraints don't act on models that follow a path, so
// the path must contain the result of the constraint. Empty: the user has stopped the evaluation.
static std::vector<VN_Vector> placesOnPlane(const VN_PathItem &item, int first, int last)
{
    std::vector<VN_Vector> points;
    VN_PlotRun run(VN_PLOT_NONE, "Following the plane... Please wait");
    for (int frame = first; frame <= last; ++frame) {
        if (!run.evaluate(float(frame), float(first), float(last)))
            return {};
        points.push_back(item.model->trans - vn_exprAdded(item.elem, item.kind->firstAxis));
    }
    return points;
}

VN_Spline *vn_explPosFcvConvertToExplPath(__VN_Model *model)
{
    const VN_PathItem item = vn_pathItem(model, VN_GRAF_MODEL);
    const VN_PositionCurves axes = vn_positionCurves(item);
    if (!axes.any() || VN_frameEnd < VN_frameStart)
        return nullptr;

    const bool isOnPlane = VN_edIsItemConstrained(vn_currentDict(), model, item.chapter, VN_REL_BOUND_PLANE,
                                                  /*atTime=*/0, /*time=*/0);
    const vn_FilmFrames moving = isOnPlane ? vn_framesOf(std::vector<const __VN_Elem *>{item.elem})
                                           : vn_framesOf({axes.x, axes.y, axes.z});
    const int first = std::min(VN_frameStart, moving.first), last = std::max(VN_frameEnd, moving.last);
    std::vector<VN_Vector> points;
    if (isOnPlane)
        points = placesOnPlane(item, first, last);
    else
        for (int frame = first; frame <= last; ++frame)
            points.push_back(axes.at(frame));
    __VN_Model *path = points.empty() ? nullptr : vn_pathOfPoints(model, points);
    if (!path)
        return nullptr;
    replaceTranslation(item, path, first);
    return vn_pathSpline(path);
}
