// Keys of shape animation. They form a series (key_series.h), in which shape k is key k - 1.

#include <utility>

#include "core/anim/fcurve.h"
#include "core/database/sceneelem.h"
#include "core/deform/key_blend.h"
#include "core/deform/key_series.h"
#include "core/deform/move_points.h"
#include "core/deform/shape.h"
#include "core/geometry/folded_mesh.h"
#include "core/matter/own_looks.h"
#include "core/model/control_points.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"

// ---- Weights

void VN_checkShapeWeightFcurve(__VN_Model *model, int count)
{
    if (const vn_KeySeries series = vn_shapeSeries(model))
        vn_seriesMakeWeights(series, count);
}

void VN_removeShapeWeightFcurve(__VN_Model *model, int shape)
{
    // The shape must still be in the model, because the range check and the number of keys come
    // from nbdef.
    const vn_KeySeries series = vn_shapeSeries(model);
    if (!series || shape < 1 || shape >= model->nbdef)
        return;
    vn_modelSaveHistoryShapes(model);
    // Makes sure that the weight curves exist before one is taken out, so that the remaining keys
    // have theirs.
    vn_seriesMakeWeights(series, model->nbdef - 1);
    vn_seriesRemoveWeight(series, shape - 1);
}

void vn_resetShapeWeightFcurve(__VN_Model *model)
{
    const vn_KeySeries series = vn_shapeSeries(model);
    if (!series)
        return;

    vn_modelSaveHistoryShapes(model);
    vn_seriesMakeWeights(series, model->nbdef - 1);
    for (fcurve *fcv = vn_seriesFirstWeightCurve(series); fcv; fcv = vn_seriesNextWeightCurve(series)) {
        // The curve is emptied first, so that the key at frame 0 is its only one and the weight is
        // 0 at all times. The interpolation of the curve is kept.
        VN_fcurveRemoveAllKeys(fcv);
        VN_fcurveAddKeyAfter(
            fcv, VN_fkeyFrameCreate(/*frame=*/0, 0, /*slope=*/0, VN_SLOPE_SET_BY_USER, fcv->interp));
    }
}

void vn_shapeWeightFcurveDispose(__VN_Model *model)
{
    // Saves no history, unlike the two functions above; a caller that wants undo must do it.
    vn_seriesRemoveCurves(vn_shapeSeries(model), VN_ONLY_WEIGHT_CURVES);
}

// ---- Shapes

// Copies a geometry for a key. Keys of a mesh share the data that is equal in all of them.
static void *copyForKey(const __VN_Model *model, void *geometry)
{
    if (model->type != VN_MODELTYPE_MESH)
        return vn_geometryKind(model->type)->copy(geometry);
    const VN_Mesh *foldedKey = nullptr;
    // Looks from the last key down to shape 1 for a folded mesh to share data with. Shape 0 is
    // left out. If no key is folded, the copy is made without a partner.
    for (int i = model->nbdef; --i >= 1 && !foldedKey;)
        if (const auto *key = static_cast<const VN_Mesh *>(model->data[i]); vn_meshIsFolded(key))
            foldedKey = key;
    return vn_meshFoldedCopy(static_cast<VN_Mesh *>(geometry), foldedKey);
}

// Puts a copy of geometry into the model as a new key. The copy belongs to the model once it has
// been added; until then it must be disposed of here.
static bool insertShape(__VN_Model *model, const vn_KeySeries &series, const vn_NewKey &newKey,
                        void *geometry)
{
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    // Taken before the new geometry is added, so it is the number of keys without the new one.
    const int nbKeys = model->nbdef - 1;
    void *copy = copyForKey(model, geometry);
    if (!copy)
        return false;
    if (!VN_modelAddIDefinition(model, newKey.key + 1, model->type, copy)) {
        kind->dispose(copy);
        return false;
    }
    // Comes last, so that a failed copy or insertion leaves the curves as they were.
    vn_seriesInsert(series, newKey, nbKeys);
    return true;
}

static void replaceShape(__VN_Model *model, int key, void *geometry)
{
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    void *shape = model->data[key + 1];
    kind->transferPoints(geometry, shape);
    if (model->type != VN_MODELTYPE_MESH)
        return;
    // Folds the mesh again after its points have changed. Swapping the contents keeps the address
    // in model->data valid, and dispose then frees the former contents. If the copy fails, the
    // shape simply stays as it is.
    if (void *folded = copyForKey(model, shape)) {
        std::swap(*static_cast<VN_Mesh *>(shape), *static_cast<VN_Mesh *>(folded));
        kind->dispose(folded);
    }
}

// The series of a model's shapes. Creates its element and curve, and saves the rest geometry before the first key.
static vn_KeySeries startSeries(__VN_Model *model)
{
    // Has to come before the element, the curve and the rest geometry are made, so that undo goes
    // back to the state without them.
    vn_modelSaveHistoryShapes(model);
    if (!vn_shapeSeries(model))
        VN_edAddShape(model);
    const vn_KeySeries series = vn_shapeSeries(model);
    const fcurve *fcv = vn_seriesMakeCurve(series);
    // A curve without keys means that the first key is about to be made. Shape 0 is copied now,
    // before any blend overwrites it.
    if (fcv && fcv->nbKeys == 0)
        VN_modelCopyOrgDef(model, model->data[0]);
    return fcv ? series : vn_KeySeries();
}

int vn_shapeInsertKey(__VN_Model *model, float time)
{
    if (!model || model->nbdef < 1 || !vn_geometryKind(model->type))
        return -1;
    const vn_KeySeries series = startSeries(model);
    if (!series)
        return -1;

    const vn_NewKey newKey = vn_newKeyAt(series, model->nbdef - 1, time);
    if (newKey.action != vn_NewKey::INSERT)
        return -2;
    // The key number becomes a shape number: key 0 is shape 1.
    return insertShape(model, series, newKey, model->data[model->curdef]) ? newKey.key + 1 : -1;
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
    // Compares with the last shape, which is shape 0 while there are no keys. This comes before
    // startSeries, so a refused geometry creates no element or curve.
    if (!vn_canBlendPoints(model->type, geometry, model->data[model->nbdef - 1])) {
        VN_statusDisplayMessage("Number of points not compatible. Shape not saved.", VN_SEVERITY_WARNING);
        return;
    }

    const vn_KeySeries series = startSeries(model);
    if (!series)
        return;

    const vn_NewKey newKey = vn_newKeyNow(series, model->nbdef - 1, ask != 0);
    // Any other action leaves the keys alone. A replaced key takes its points from shape 0, not
    // from the shape at curdef, unless the working geometry was asked for.
    if (newKey.action == vn_NewKey::INSERT)
        insertShape(model, series, newKey, geometry);
    else if (newKey.action == vn_NewKey::REPLACE)
        replaceShape(model, newKey.key, fromDefinition ? geometry : model->data[0]);
}

static bool haveSamePositions(VN_ModelType type, void *a, void *b)
{
    vn_PointRun one, other;
    for (int runIndex = 0; vn_pointRun(a, type, runIndex, &one); ++runIndex) {
        if (!vn_pointRun(b, type, runIndex, &other) || one.count != other.count)
            return false;
        // The comparison is exact: the smallest difference in one position counts as a change.
        for (int i = 0; i < one.count; ++i)
            if (length(vn_readPosition(one, i) - vn_readPosition(other, i)) > 0)
                return false;
    }
    return true;
}

void vn_dropUnusedRestGeometry(__VN_Model *model)
{
    // Keys and clusters both still need the rest geometry, so it stays while the model has either.
    if (!model->orgdef || model->nbdef > 1 || model->klusters)
        return;
    vn_modelSaveHistoryShapes(model);
    // The looks have to be carried over only if the points have moved away from the rest, and this
    // must happen while orgdef still exists.
    if (!haveSamePositions(model->type, model->orgdef, model->data[0]))
        vn_carryLooks(model, /*change=*/nullptr);
    // The pointer is cleared before the geometry is freed, so the model never refers to freed
    // memory.
    vn_geometryKind(model->type)->dispose(std::exchange(model->orgdef, nullptr));
}

void VN_shapeRemoveKey(__VN_Model *model, int shape)
{
    const vn_KeySeries series = vn_shapeSeries(model);
    if (!vn_seriesCurve(series) || shape < 1)
        return;
    vn_modelSaveHistoryShapes(model);
    if (!VN_modelDeleteIDefinition(model, shape))
        return;
    // Runs only after the geometry is gone, so a failed deletion leaves the curves alone. Shape 3
    // is key 2 in the series.
    vn_seriesRemove(series, shape - 1, model->nbdef - 1);
    if (model->nbdef > 1)
        return;
    vn_finishMove(model->type, model->data[0]); // computes normals again: they were blended from the keys
    vn_dropUnusedRestGeometry(model);
}

void vn_itemSetShapeKey(__VN_Model *model, VN_GrafType type, __VN_Model *shape)
{
    if (!vn_graftypeIsModel(type))
        return;
    const vn_GeometryKind *kind = model ? vn_geometryKind(model->type) : nullptr;
    if (!kind || !model->definition || model->nbdef < 1) {
        VN_statusDisplayMessage("Original model is not valid", VN_SEVERITY_ERROR);
        return;
    }

    vn_modelSaveHistoryShapes(model);
    // The last condition does the work: transferPoints overwrites the current shape with the
    // points of the other model. The history must therefore be saved before it.
    if (!shape || shape->type != model->type || shape->nbdef < 1 ||
        !kind->transferPoints(shape->data[shape->curdef], model->data[model->curdef])) {
        VN_statusDisplayMessage("Selected shape is not valid", VN_SEVERITY_ERROR);
        return;
    }
    // VN_KEY_FROM_SHAPE reads the shape at curdef, which has just been filled.
    VN_shapeAddKey(model, VN_ASK_TO_REPLACE_KEY, VN_KEY_FROM_SHAPE);
}

int VN_shapeanimCheckTopoValidity(__VN_Model *model)
{
    // A model with shape 0 alone has nothing to compare and counts as valid.
    for (int i = 1; i < model->nbdef; ++i)
        if (!vn_canBlendPoints(model->type, model->data[i], model->data[0]))
            return 0;
    return 1;
}
