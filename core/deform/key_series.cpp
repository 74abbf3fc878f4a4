/*
 * Keeps the animation curves of a series of shape or cluster keys in step with the list of keys. A
 * constant table for each of the two kinds supplies the ids, so the other functions work for both.
 * To add a key, vn_newKeyAt or vn_newKeyNow first decides its number and the curve values that
 * have to rise, and vn_seriesInsert then applies this to the curves. To remove one,
 * vn_seriesRemoveWeight drops its weight curve and vn_seriesRemove closes the gap in the values of
 * the position curve.
 */
#include "core/deform/key_series.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>

#include "core/anim/edited_curves.h"
#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/key_types.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/system/question.h"

// What differs between shapes and clusters. Curves are found by group and id but created by type,
// so an id and its type must belong together. `replace` is a printf format that takes the number
// of the key.
struct vn_KeySeriesKind {
    VN_ChapKind chapter;
    int group, positions, weights; // groups and ids of relations
    int positionType, weightType;  // types of the curves
    const char *exists, *replace;  // lines of the question to the user
};

static constexpr vn_KeySeriesKind ofShapes = {VN_CHAP_SHAPES,
                                              VN_RELGR_PARAM,
                                              VN_ATTR_SHAPE_INTERPOLATION,
                                              VN_ATTR_SHAPE_WEIGHTS,
                                              VN_FCV_SHAPE_INTERPOLATION,
                                              VN_FCV_SHAPE_WEIGHTS,
                                              "A shape key exists for the current frame.",
                                              "Replace shape #%d"};
static constexpr vn_KeySeriesKind ofClusters = {VN_CHAP_CLUSTERS,
                                                VN_RELGR_GEOM,
                                                VN_ATTR_CLUSTER_INTERPOLATION,
                                                VN_ATTR_CLUSTER_WEIGHTS,
                                                VN_FCV_CLUSTER_INTERPOLATION,
                                                VN_FCV_CLUSTER_WEIGHTS,
                                                "A cluster key exists for the current frame.",
                                                "Replace cluster shape #%d"};

vn_KeySeries vn_shapeSeries(__VN_Model *model)
{
    // The series only points to the model and the element and owns neither. A null model or a
    // missing element leaves elem null, which makes the series false.
    vn_KeySeries series = {&ofShapes, model, nullptr, -1};
    series.elem = model ? VN_edGetElemFromShape(model, nullptr) : nullptr;
    series.index = vn_indexOf(series.elem);
    return series;
}

vn_KeySeries vn_clusterSeries(kluster *cluster)
{
    vn_KeySeries series = {&ofClusters, cluster, nullptr, -1};
    series.elem = cluster ? vn_elementOf(cluster) : nullptr;
    series.index = vn_indexOf(series.elem);
    return series;
}

// ---- Curves

static fcurve *newCurve(const vn_KeySeries &series, int type, int index)
{
    // The index tells the curves of an element apart: 0 is the position curve, and the weight
    // curve of key k has k + 1, as keys are numbered from 0 but weight curves from 1.
    fcurve *fcv = VN_fcurveAllocate(type, series.owner);
    if (fcv && VN_edFcvInsert(fcv, series.elem, VN_cid.id[series.kind->chapter], series.index, index) < 0)
        VN_fcurveDispose(&fcv);
    return fcv;
}

static void addKey(fcurve *fcv, float time, float value, int slopeFlags)
{
    VN_fcurveAddKeyAfter(fcv, VN_fkeyCreate(time, value, /*slope=*/0, slopeFlags, fcv->interp));
}

fcurve *vn_seriesCurve(const vn_KeySeries &series)
{
    return series ? VN_edFindFcv(series.elem, series.kind->group, series.kind->positions) : nullptr;
}

fcurve *vn_seriesMakeCurve(const vn_KeySeries &series)
{
    fcurve *fcv = vn_seriesCurve(series);
    // A curve made here has no keys yet. The result is null for a series without an element.
    return fcv || !series ? fcv : newCurve(series, series.kind->positionType, /*index=*/0);
}

fcurve *vn_seriesFirstWeightCurve(const vn_KeySeries &series)
{
    return VN_edFindFcv(series.elem, series.kind->group, series.kind->weights);
}

fcurve *vn_seriesNextWeightCurve(const vn_KeySeries &series)
{
    // The call gets no cursor, so it goes on from a place that is kept outside the series. Walks
    // over the weight curves must therefore not be nested.
    return VN_edFindNextFcv(series.elem, series.kind->group, series.kind->weights);
}

void vn_nameWeight(const __VN_Elem *elem, fcurve *weight, int number)
{
    // An attribute "Weight" with number 3 gives "Weight3". If the series element has no name, the
    // curve gets the attribute without the number, cut to the size of its name field.
    const char *attribute = VN_fcvGetName(weight);
    const std::string name = (attribute ? attribute : "") + std::to_string(number);
    if (const __VN_Elem *weightElem = vn_elementOf(weight))
        vn_dbListNodeSetName(weightElem->listNode, name.c_str());

    if (elem->listNode && elem->listNode->name)
        vn_fcurveSetDname(weight, elem->listNode->name, name.c_str());
    else
        snprintf(weight->name, sizeof weight->name, "%s", attribute ? attribute : "");
}

void vn_seriesMakeWeights(const vn_KeySeries &series, int count)
{
    // Existing weights are kept as they are, so this can be called before each insertion.
    if (vn_seriesFirstWeightCurve(series))
        return;
    for (int index = 1; index <= count; ++index)
        if (fcurve *fcv = newCurve(series, series.kind->weightType, index))
            addKey(fcv, /*time=*/0, 1, VN_SLOPE_SET_BY_USER);
    VN_updateWeightFcvNames(series.elem, series.kind->group, series.kind->weights);
}

void vn_seriesRemoveWeight(const vn_KeySeries &series, int key)
{
    // Key 2 is reached by two steps from the first curve. If there are fewer curves, nothing is
    // removed.
    fcurve *fcv = vn_seriesFirstWeightCurve(series);
    for (int i = 0; fcv && i < key; ++i)
        fcv = vn_seriesNextWeightCurve(series);
    if (!fcv)
        return;

    // Needs the index of the curve, key + 1, and comes before the curve itself is removed.
    VN_edFcvFilterDispose(series.owner, VN_cid.id[series.kind->chapter], series.kind->group,
                          series.kind->weights, series.kind->weightType, key + 1);
    VN_fcurveRemove(&fcv);
    VN_updateWeightFcvNames(series.elem, series.kind->group, series.kind->weights);
}

void vn_seriesRemoveCurves(const vn_KeySeries &series, bool weightsOnly)
{
    // With weightsOnly both ids are the one of the weights, which spares the position curve.
    if (series)
        vn_edFcvRemove(series.owner, VN_cid.id[series.kind->chapter], series.kind->group,
                       weightsOnly ? series.kind->weights : series.kind->positions, series.kind->weights);
}

// ---- Keys

// The number of the key at a time; -1: the curve has no key there
static int keyAt(const fcurve *fcv, float time)
{
    // Times are compared in frames, because the tolerance is in frames. The value is rounded to
    // the nearest key, so 1.6 means key 2, and negative values count as key 0. The caller has to
    // check that a key with this number exists.
    for (int i = 0; i < fcv->nbKeys; ++i)
        if (std::fabs(VN_secAsFrame(fcv->keys[i].time) - VN_secAsFrame(time)) < VN_glbAnim.keyTolerance)
            return int(std::max(fcv->keys[i].value, 0.0f) + 0.5f);
    return -1;
}

static bool userReplacesOrCancels(const vn_KeySeriesKind &kind, int key, vn_NewKey *newKey)
{
    char line[64];
    snprintf(line, sizeof line, kind.replace, key);
    const int answer =
        VN_dialogRequest3(kind.exists, line, "with new shape or add anyway?", "Replace", "Add", "Cancel");
    // Only "Add" returns false. The caller then has to look for a place, since a result for
    // replacing has no useful `above`.
    newKey->action = answer == 0 ? vn_NewKey::REPLACE : answer == 1 ? vn_NewKey::INSERT : vn_NewKey::CANCEL;
    return newKey->action != vn_NewKey::INSERT;
}

// The place of a new key between the existing ones
static vn_NewKey placeOfNewKey(fcurve *fcv, int nbKeys, float time)
{
    if (!fcv || fcv->nbKeys == 0 || time < fcv->keys[0].time)
        return // -0.0001: the value 0 is above it, too
            {vn_NewKey::INSERT, 0, -0.0001f, time};
    // The numbers of existing keys end at nbKeys - 1, so none of them is above nbKeys and none is
    // raised.
    if (time > fcv->keys[fcv->nbKeys - 1].time)
        return {vn_NewKey::INSERT, nbKeys, float(nbKeys), time};

    // After the last key that the curve has passed
    const float value = std::clamp(VN_fcurveValue(fcv, time, VN_READ_ANY_TIME), 0.0f, float(nbKeys));
    // With 4 keys and value 1.4, the new key gets number 2, and the values 2 and 3 rise to 3 and 4
    // while 1 stays. The value is clamped before, as a curve can overshoot its keys.
    const int key = std::min(int(value) + 1, nbKeys);
    return {vn_NewKey::INSERT, key, value, time};
}

vn_NewKey vn_newKeyAt(const vn_KeySeries &series, int nbKeys, float time)
{
    fcurve *fcv = vn_seriesCurve(series);
    // A curve value may lead to a number that no key has, such as 5 with 3 keys. This counts as a
    // new key, not as a replacement.
    const int former = fcv ? keyAt(fcv, time) : -1;
    return former >= 0 && former < nbKeys ? vn_NewKey{vn_NewKey::REPLACE, former, 0, time}
                                          : placeOfNewKey(fcv, nbKeys, time);
}

vn_NewKey vn_newKeyNow(const vn_KeySeries &series, int nbKeys, bool ask)
{
    // Snaps before the search, so that keys shown at this frame are compared by the same time as
    // the new one. The snapped keys stay moved even if the user cancels.
    if (fcurve *positions = vn_seriesCurve(series))
        vn_fcurveSnapKey(positions, VN_frameCurrent);
    for (fcurve *weight = vn_seriesFirstWeightCurve(series); weight;
         weight = vn_seriesNextWeightCurve(series))
        vn_fcurveSnapKey(weight, VN_frameCurrent);
    const float now = VN_frameToSec(VN_frameCurrent);
    vn_NewKey newKey = vn_newKeyAt(series, nbKeys, now);
    // If the user adds at the time of an existing key, the new one goes behind it: at value 2 it
    // becomes key 3.
    if (newKey.action == vn_NewKey::REPLACE && ask &&
        !userReplacesOrCancels(*series.kind, newKey.key, &newKey))
        return placeOfNewKey(vn_seriesCurve(series), nbKeys, now);
    return newKey;
}

// Whether the curve is 0 at this time because it ends at 0 earlier, or starts at 0 later
static bool isZeroAt(const fcurve *fcv, float time, float tolerance)
{
    if (fcv->nbKeys == 0)
        return false;
    const VN_Fcvkey &first = fcv->keys[0], &last = fcv->keys[fcv->nbKeys - 1];
    return (first.time > time + tolerance && first.value == 0) ||
           (last.time < time - tolerance && last.value == 0);
}

// The weight of the new key is 1 at its time and 0 at the nearest keys of other weights. Those become 0 at its time.
static void insertWeight(const vn_KeySeries &series, int key, float now)
{
    // Converts the tolerance from frames to seconds, the unit of the key times.
    const float tolerance = VN_glbAnim.keyTolerance / VN_frameRate;
    float before = -INFINITY, after = INFINITY;
    int nbOthers = 0;
    for (fcurve *fcv = vn_seriesFirstWeightCurve(series); fcv; fcv = vn_seriesNextWeightCurve(series)) {
        ++nbOthers;
        if (!isZeroAt(fcv, now, tolerance))
            addKey(fcv, now, 0, VN_SLOPE_SET_BY_USER);
        // If the others have keys at 0, 2 and 5 seconds and the new time is 3, this finds 2 and 5.
        // The key just added at `now` is within the tolerance and is skipped.
        for (int i = 0; i < fcv->nbKeys; ++i) {
            const float time = fcv->keys[i].time;
            if (time < now - tolerance)
                before = std::max(before, time);
            else if (time > now + tolerance)
                after = std::min(after, time);
        }
    }

    // Created after the loop, since otherwise the new curve would be counted among the others and
    // get a 0 at its own time.
    fcurve *fcv = newCurve(series, series.kind->weightType, key + 1);
    if (!fcv)
        return;
    if (key < nbOthers)
        VN_updateWeightFcvNames(series.elem, series.kind->group, series.kind->weights);
    else // usually keys are added in order of time, so no other key gets a new number
        vn_nameWeight(series.elem, fcv, key);
    addKey(fcv, now, 1, VN_SLOPE_SET_BY_USER);
    // A side without other keys is still infinite and gets no key, so the weight stays 1 in that
    // direction.
    for (float time : {before, after})
        if (std::isfinite(time))
            addKey(fcv, time, 0, VN_SLOPE_SET_BY_USER);
}

void vn_seriesInsert(const vn_KeySeries &series, const vn_NewKey &newKey, int nbKeys)
{
    // The existing keys need their weight curves first, or the new curve wouldn't be at the place
    // that its number demands.
    vn_seriesMakeWeights(series, nbKeys);
    insertWeight(series, newKey.key, newKey.time);

    if (fcurve *fcv = vn_seriesMakeCurve(series)) {
        // Raises the old values before the new key is added. In the other order, a new key 2 with
        // `above` 1.4 would be raised to 3 itself.
        vn_fcurveIncValueAbove(fcv, newKey.above, /*amount=*/1);
        addKey(fcv, newKey.time, float(newKey.key), /*slopeFlags=*/0);
    }
}

void vn_seriesRemove(const vn_KeySeries &series, int key, int nbKeys)
{
    if (nbKeys == 0) {
        vn_seriesRemoveCurves(series, VN_ALL_SERIES_CURVES);
        return;
    }
    fcurve *fcv = vn_seriesCurve(series);
    // The last key of the curve is kept, so that the curve doesn't become empty while the series
    // still has keys.
    if (fcv && fcv->nbKeys > 1)
        vn_fcurveRemoveKeyBetween(fcv, float(key), float(key + 1));
    // After key 1 is removed, the values 2 and 3 become 1 and 2. This has to follow the removal,
    // since the old key 2 would otherwise take the number that is being removed.
    vn_fcurveIncValueAbove(fcv, float(key), /*amount=*/-1);
}
