// A key is a geometry among the model's shapes, a key of the curve that says when it is reached, and a curve of its own for
// its weight. The curve's values are places among the shapes, so they follow when a shape comes or goes.

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve_types.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/shape.h"
#include "core/deform/shape/shape_blend.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/settings.h"
#include "core/ui/dialog.h"
#include "core/ui/status.h"

static fcurve *newCurve(__VN_Model *model, __VN_Elem *elem, int index, int type, int place)
{
    fcurve *fcv = VN_fcurveAllocate(type, model);
    if (fcv && VN_edFcvInsert(fcv, elem, VN_cid.id[VN_CHAP_SHAPES], index, place) < 0)
        VN_fcurveDispose(&fcv);
    return fcv;
}

static void addKey(fcurve *fcv, int frame, float value, int slopeFlags)
{
    VN_fcurveAddKeyAfter(fcv, VN_fkeyFrameCreate(frame, value, 0, slopeFlags, fcv->interp), 0, 0, 1);
}

// ---- Weights

static fcurve *firstWeight(__VN_Elem *elem)
{
    return VN_edFindFcv(elem, VN_RELGR_PARAM, VN_ATTR_SHAPE_WEIGHTS);
}

static fcurve *nextWeight(__VN_Elem *elem)
{
    return VN_edFindNextFcv(elem, VN_RELGR_PARAM, VN_ATTR_SHAPE_WEIGHTS);
}

void VN_checkShapeWeightFcurve(__VN_Model *model, int count)
{
    int index;
    __VN_Elem *elem = VN_edGetElemFromShape(model, &index);
    if (!elem || firstWeight(elem))
        return;

    for (int place = 1; place <= count; ++place)
        if (fcurve *fcv = newCurve(model, elem, index, VN_FCV_SHAPE_WEIGHTS, place))
            addKey(fcv, 0, 1, VN_SLOPE_SET_BY_USER);
}

// 1: the curve has come to 0 before, or leaves it only later
static bool isZeroAt(const fcurve *fcv, float time, float tolerance)
{
    if (fcv->nbKeys == 0)
        return false;
    const VN_Fcvkey &first = fcv->keys[0], &last = fcv->keys[fcv->nbKeys - 1];
    return (first.time > time + tolerance && first.value == 0) ||
           (last.time < time - tolerance && last.value == 0);
}

// The new weight rises from 0, at the nearest keys of the others, to 1 at the current frame, where all others are 0. place:
// from 1
static void addWeight(__VN_Model *model, __VN_Elem *elem, int index, int place)
{
    const float now = VN_frameToSec(VN_frameCurrent), tolerance = VN_glbAnim.keyTolerance / VN_frameRate;
    float before = -INFINITY, after = INFINITY;
    for (fcurve *fcv = firstWeight(elem); fcv; fcv = nextWeight(elem)) {
        if (!isZeroAt(fcv, now, tolerance))
            addKey(fcv, VN_frameCurrent, 0, VN_SLOPE_SET_BY_USER);
        for (int i = 0; i < fcv->nbKeys; ++i) {
            const float time = fcv->keys[i].time;
            if (time < now - tolerance)
                before = std::max(before, time);
            else if (time > now + tolerance)
                after = std::min(after, time);
        }
    }

    fcurve *fcv = newCurve(model, elem, index, VN_FCV_SHAPE_WEIGHTS, place);
    if (!fcv)
        return;
    VN_updateWeightFcvNames(elem, VN_RELGR_PARAM, VN_ATTR_SHAPE_WEIGHTS);
    addKey(fcv, VN_frameCurrent, 1, VN_SLOPE_SET_BY_USER);
    for (float time : {before, after})
        if (std::isfinite(time))
            VN_fcurveAddKeyAfter(fcv, VN_fkeyCreate(time, 0, 0, VN_SLOPE_SET_BY_USER, fcv->interp), 0, 0, 1);
}

void VN_removeShapeWeightFcurve(__VN_Model *model, int shape)
{
    __VN_Elem *elem = VN_edGetElemFromShape(model, nullptr);
    if (!elem || shape < 1 || shape >= model->nbdef)
        return;

    VN_checkShapeWeightFcurve(model, model->nbdef - 1);
    fcurve *fcv = firstWeight(elem);
    for (int i = 1; fcv && i < shape; ++i)
        fcv = nextWeight(elem);
    if (!fcv)
        return;
    VN_edFcvFilterDispose(model, VN_cid.id[VN_CHAP_SHAPES], VN_RELGR_PARAM, VN_ATTR_SHAPE_WEIGHTS,
                          VN_FCV_SHAPE_WEIGHTS, shape);
    VN_fcurveRemove(&fcv);
}

void vn_resetShapeWeightFcurve(__VN_Model *model)
{
    __VN_Elem *elem = VN_edGetElemFromShape(model, nullptr);
    if (!elem)
        return;

    VN_checkShapeWeightFcurve(model, model->nbdef - 1);
    for (fcurve *fcv = firstWeight(elem); fcv; fcv = nextWeight(elem)) {
        VN_fcurveRemoveAllKeys(fcv);
        addKey(fcv, 0, 0, VN_SLOPE_SET_BY_USER);
    }
}

void vn_shapeWeightFcurveDispose(__VN_Model *model)
{
    vn_edFcvRemove(model, VN_cid.id[VN_CHAP_SHAPES], VN_RELGR_PARAM, VN_ATTR_SHAPE_WEIGHTS,
                   VN_ATTR_SHAPE_WEIGHTS);
}

// ---- Keys

namespace
{
enum Answer { REPLACE, ADD, CANCEL };

// Where a new key goes: among the shapes, from 0, and above which values those behind it move up
struct Place {
    int key;
    float above;
};
} // namespace

// The place of the key at the current frame; -1: there is none
static int keyNow(const fcurve *fcv)
{
    for (int i = 0; i < fcv->nbKeys; ++i)
        if (std::fabs(VN_secAsFrame(fcv->keys[i].time) - VN_frameCurrent) < VN_glbAnim.keyTolerance)
            return int(std::max(fcv->keys[i].value, 0.0f) + 0.5f);
    return -1;
}

static int askToReplace(int key)
{
    char line[64];
    snprintf(line, sizeof line, "Replace shape #%d", key);
    const int answer = VN_dialogRequest3("A shape key exists for the current frame.", line,
                                         "with new shape or add anyway?", "Replace", "Add", "Cancel");
    return answer == REPLACE || answer == ADD ? answer : CANCEL;
}

static Place placeNow(fcurve *fcv, int nbKeys)
{
    const auto frame = [fcv](int i) { return VN_secAsFrame(fcv->keys[i].time); };
    if (VN_frameCurrent < frame(0))
        return {0, -0.0001f};
    if (VN_frameCurrent > frame(fcv->nbKeys - 1))
        return {nbKeys, float(nbKeys)};

    const float value = VN_fcurveFrameValue(fcv, VN_frameCurrent);
    return {int(std::clamp(value + 1, 0.0f, float(nbKeys))), value};
}

static fcurve *findOrMakeCurve(__VN_Model *model, __VN_Elem *elem, int index)
{
    fcurve *fcv = VN_edFindFcv(elem, VN_RELGR_PARAM, VN_ATTR_SHAPE_INTERPOLATION);
    return fcv ? fcv : newCurve(model, elem, index, VN_FCV_SHAPE_INTERPOLATION, 0);
}

static void insertKey(__VN_Model *model, __VN_Elem *elem, int index, fcurve *fcv, void *geometry, Place place)
{
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    void *copy = kind->copy(geometry);
    VN_checkShapeWeightFcurve(model, model->nbdef - 1);
    if (!copy || !VN_modelAddIDefinition(model, place.key + 1, model->type, copy)) {
        kind->dispose(copy);
        return;
    }

    addWeight(model, elem, index, place.key + 1);
    vn_fcurveIncValueAbove(fcv, place.above, 1);
    addKey(fcv, VN_frameCurrent, float(place.key), 0);
}

void VN_shapeAddKey(__VN_Model *model, int ask, int fromDefinition)
{
    if (!model || model->nbdef < 1)
        return;
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    if (!kind) {
        VN_statusDisplayMessage("Invalid key type", VN_SEVERITY_ERROR);
        return;
    }
    void *geometry = fromDefinition ? model->definition : model->data[model->curdef];
    if (!vn_shapeFits(model, geometry, model->nbdef - 1)) {
        VN_statusDisplayMessage("Number of points not compatible. Shape not saved.", VN_SEVERITY_WARNING);
        return;
    }

    int index;
    if (!VN_edGetElemFromShape(model, nullptr))
        VN_edAddShape(model);
    __VN_Elem *elem = VN_edGetElemFromShape(model, &index);
    fcurve *fcv = elem ? findOrMakeCurve(model, elem, index) : nullptr;
    if (!fcv)
        return;

    if (fcv->nbKeys == 0) {
        VN_modelCopyOrgDef(model, model->data[0]);
        insertKey(model, elem, index, fcv, geometry, {0, -0.0001f});
        return;
    }

    const int former = keyNow(fcv);
    const int answer = former < 0 ? ADD : ask ? askToReplace(former) : REPLACE;
    if (answer == REPLACE && former + 1 < model->nbdef)
        kind->transferPoints(fromDefinition ? geometry : model->data[0], model->data[former + 1]);
    if (answer == ADD)
        insertKey(model, elem, index, fcv, geometry, placeNow(fcv, model->nbdef - 1));
}

void VN_shapeRemoveKey(__VN_Model *model, int shape)
{
    __VN_Elem *elem = VN_edGetElemFromShape(model, nullptr);
    fcurve *fcv = elem ? VN_edFindFcv(elem, VN_RELGR_PARAM, VN_ATTR_SHAPE_INTERPOLATION) : nullptr;
    if (!fcv || shape < 1 || shape >= model->nbdef || !VN_modelDeleteIDefinition(model, shape))
        return;

    const float value = float(shape - 1);
    if (fcv->nbKeys > 1)
        vn_fcurveRemoveKeyBetween(fcv, value, value + 1);
    vn_fcurveIncValueAbove(fcv, value, -1);
    if (model->nbdef == 1)
        vn_edFcvRemove(model, VN_cid.id[VN_CHAP_SHAPES], VN_RELGR_PARAM, VN_ATTR_SHAPE_INTERPOLATION,
                       VN_ATTR_SHAPE_WEIGHTS);
}

void vn_itemSetShapeKey(__VN_Model *model, VN_GrafType type, __VN_Model *shape)
{
    if (type != VN_GRAF_MODEL && type != VN_GRAF_SUBMODEL)
        return;
    if (!model || !model->definition || model->nbdef < 1) {
        VN_statusDisplayMessage("Original model is not valid", VN_SEVERITY_ERROR);
        return;
    }

    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    if (!kind || !shape || shape->type != model->type || shape->nbdef < 1 ||
        !kind->transferPoints(shape->data[shape->curdef], model->data[model->curdef])) {
        VN_statusDisplayMessage("Selected shape is not valid", VN_SEVERITY_ERROR);
        return;
    }
    VN_shapeAddKey(model, 1, 0);
}

int VN_shapeanimCheckTopoValidity(__VN_Model *model)
{
    const __VN_Elem *elem = VN_edGetElemFromModel(model, nullptr);
    for (int i = 1; elem && i < model->nbdef; ++i)
        if (vn_nbControlPoints(model->data[i], model->type) != vn_nbControlPoints(model->data[0], model->type))
            return 0;
    return 1;
}
