// Between a path with its curve of percents and explicit curves of the position.

#include "core/anim/path.h"

#include <algorithm>
#include <cmath>

#include "core/anim/edited_curves.h"
#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve/frame_keys.h"
#include "core/anim/path/path_item.h"
#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/geometry/spline.h"
#include "core/kinematics/constraint.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/status.h"

// --- explicit curves

VN_PathAxes vn_pathAxes(const VN_PathItem &item)
{
    VN_PathAxes axes = {};
    if (!item)
        return axes;
    VN_getFcvTriplet(item.elem, &axes.x, &axes.y, &axes.z, VN_RELGR_TRANSFO, item.kind->translation);
    axes.own = *item.position;
    return axes;
}

VN_Vector VN_PathAxes::at(int frame) const
{
    return {x ? VN_fcurveFrameValue(x, frame) : own.x, y ? VN_fcurveFrameValue(y, frame) : own.y,
            z ? VN_fcurveFrameValue(z, frame) : own.z};
}

int vn_pathSetAxes(const VN_PathItem &item, int firstFrame, const std::vector<VN_Vector> &points)
{
    const int lastFrame = firstFrame + int(points.size()) - 1;
    int axis = 0;
    for (float VN_Vector::*field : {&VN_Vector::x, &VN_Vector::y, &VN_Vector::z}) {
        fcurve *fcv = points.empty() ? nullptr : vn_pathItemAddCurve(item, item.kind->firstAxis + axis++);
        const auto value = [&](int frame) { return points[size_t(frame - firstFrame)].*field; };
        if (!fcv || !vn_fcurveTakeKeys(
                        fcv, vn_frameKeys(firstFrame, lastFrame, VN_KEY_FREE, VN_INTERP_LINEAR, value))) {
            vn_pathItemRemoveCurves(item, item.kind->translation);
            return 0;
        }
    }
    return 1;
}

// From the first to the last key of the curves that exist. 0 there is none
static int frameRange(const VN_PathAxes &axes, int *first, int *last)
{
    int found = 0;
    for (const fcurve *fcv : {axes.x, axes.y, axes.z}) {
        if (!fcv || fcv->nbKeys <= 0)
            continue;
        const int start = VN_fkeyFrame(fcv->keys), end = VN_fkeyFrame(fcv->keys + fcv->nbKeys - 1);
        *first = found ? std::min(*first, start) : start;
        *last = found ? std::max(*last, end) : end;
        found = 1;
    }
    return found;
}

static void showInEditor(const VN_PathItem &item, std::initializer_list<fcurve *> curves)
{
    const VN_DbListNode *names = item.elem->listNode;
    int first = 1;
    for (fcurve *fcv : curves) {
        VN_fcvScnglAdd(fcv, names && names->name ? names->name : "", first);
        first = 0;
    }
}

// --- from the path to explicit curves

// An extrapolation that moves the item counts as far as the scene goes.
static bool goesOn(int extrapolation, float slope)
{
    return extrapolation == VN_EXTRAP_CYCLE ||
           (extrapolation == VN_EXTRAP_LINEAR && std::fabs(slope) > 1e-5f);
}

static std::vector<VN_Vector> samplePath(const VN_PathItem &item, fcurve *percents, int *firstFrame)
{
    const VN_Fcvkey &first = percents->keys[0], &last = *vn_fcurveLastKey(percents);
    int start = VN_fkeyFrame(&first), end = VN_fkeyFrame(&last);
    if (goesOn(percents->preExtrap, first.rightSlope))
        start = std::min(start, VN_frameStart);
    if (goesOn(percents->postExtrap, last.leftSlope))
        end = std::max(end, VN_frameEnd);

    __VN_Model *path = *item.path;
    std::vector<VN_Vector> points;
    for (int frame = start; frame <= end; ++frame) {
        VN_Vector point;
        float distance;
        if (!vn_pathPointAt(path, VN_fcurveFrameValue(percents, frame), &distance, &point))
            return {};
        if (item.model)
            vn_modelComputePathTranslation(item.model, path, &point);
        else
            VN_vectorMultiplyMatrix(&point, path->gmat, &point, 1);
        points.push_back(point);
    }
    *firstFrame = start;
    return points;
}

// The path stays in the scene, but no longer in the hierarchy of what it moved.
static void cutPath(const VN_PathItem &item, __VN_Model *path)
{
    VN_GrafList *list = vn_currentGrafList();
    if (list && path->father && item.model && item.model->father && !vn_modelIsEffector(item.model))
        VN_modelCut(VN_findGlData(list, path, VN_GRAF_MODEL), nullptr);
}

static void pathToCurves(__VN_GrafNode *node)
{
    const VN_PathItem item = vn_pathItem(node->data, node->type);
    fcurve *percents = vn_pathItemCurve(item, item.kind->path);
    __VN_Model *path = *item.path;
    const bool hasAxes = vn_pathAxes(item).any();
    if (!percents) {
        if (item.kind->path == VN_REL_MODEL_PATH)
            vn_explPathToExplPosFcv(item.model);
    } else if (path && !hasAxes && percents->nbKeys > 0) {
        int firstFrame = 0;
        const std::vector<VN_Vector> points = samplePath(item, percents, &firstFrame);
        vn_elementSaveHistoryCurves(item.elem, item.chapter);
        vn_itemSaveHistoryPath(node->data, node->type);
        if (points.empty() || !vn_pathSetAxes(item, firstFrame, points))
            return;

        const VN_PathAxes axes = vn_pathAxes(item);
        showInEditor(item, {axes.x, axes.y, axes.z});
        cutPath(item, path);
        vn_itemResetPath(node);
        *item.path = nullptr;
    }
    if (item.kind->path == VN_REL_MODEL_PATH)
        vn_tanConstrUpdTanData(item.elem);
}

void vn_motionPathToExplicit()
{
    for (__VN_GrafNode *node : vn_selectedPathItems())
        pathToCurves(node);
}

// --- and back

// False: there is nothing that could become a path
static bool curvesToPath(const __VN_GrafNode *node)
{
    const VN_PathItem item = vn_pathItem(node->data, node->type);
    const VN_PathAxes axes = vn_pathAxes(item);
    int first = 0, last = 0;
    if (vn_pathItemCurve(item, item.kind->path) || !frameRange(axes, &first, &last) || last <= first)
        return false;

    std::vector<VN_Vector> points;
    for (int frame = first; frame <= last; ++frame)
        points.push_back(axes.at(frame));
    __VN_Model *path = vn_pathOfPoints(item.model, points);
    if (!path)
        return true;

    vn_elementSaveHistoryCurves(item.elem, item.chapter);
    vn_itemSetPath(item.record, node->type, path);
    fcurve *percents = vn_pathItemAddCurve(item, item.kind->percents);
    if (!percents)
        return true;
    vn_pathItemRemoveCurves(item, item.kind->translation);

    VN_Spline *spline = vn_pathSpline(path);
    const double total = VN_splineLength(spline);
    const auto percent = [=](int frame) {
        const double distance = VN_splineFactorToDistance(spline, float(frame - first));
        return total > 0.0 ? float(distance / total * 100.0) : 0.0f;
    };
    vn_fcurveTakeKeys(percents, vn_frameKeys(first, last, VN_KEY_FREE, VN_INTERP_LINEAR, percent));
    showInEditor(item, {percents});
    return true;
}

void vn_motionExplicitToPath()
{
    bool isAny = false;
    for (const __VN_GrafNode *node : vn_selectedPathItems())
        isAny |= curvesToPath(node);
    if (!isAny)
        VN_displayStatusError("A path needs translation keys at several frames.");
}
