#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/path/path_item.h"
#include "core/database/attdict.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/history.h"
#include "editor/anim/dialogs.h"
#include "editor/motion/paths.h"

// --- in place of curves, and back

static void resetTranslation(const VN_PathItem &item)
{
    VN_fcvTableSet(0);
    for (int type :
         {item.kind->percents, item.kind->firstAxis, item.kind->firstAxis + 1, item.kind->firstAxis + 2})
        VN_attdictSetFcurveFlag(&VN_ATD, type, 1);
    VN_elemdictResetElemAnim(vn_currentDict(), item.elem, item.chapter, item.index, 1);
    VN_fcvTableSet(0);
}

void vn_replaceAnyTranslationByExplPath(__VN_Model *model, __VN_Model *path, int ask)
{
    const VN_PathItem item = vn_pathItem(model, VN_GRAF_MODEL);
    int firstFrame = VN_frameStart;
    if (!item || !path || (ask && vn_setExplicitPathTiming(&firstFrame) != 1))
        return;

    vn_elementSaveHistoryCurves(item.elem, item.chapter);
    vn_itemSaveHistoryPath(model, VN_GRAF_MODEL);
    vn_explicitPathTie(model, path, firstFrame);
    if (ask) // else it is there already
        vn_invKinTakeAlong(model);
    resetTranslation(item);
}

VN_Spline *vn_explPosFcvConvertToExplPath(__VN_Model *model)
{
    const VN_PathItem item = vn_pathItem(model, VN_GRAF_MODEL);
    const VN_PathAxes axes = vn_pathAxes(item);
    if (!axes.any() || VN_frameEnd < VN_frameStart)
        return nullptr;

    std::vector<VN_Vector> points;
    for (int frame = VN_frameStart; frame <= VN_frameEnd; ++frame)
        points.push_back(axes.at(frame));
    __VN_Model *path = vn_pathOfPoints(model, points);
    if (!path)
        return nullptr;
    vn_replaceAnyTranslationByExplPath(model, path, 0);
    return vn_pathSpline(path);
}
