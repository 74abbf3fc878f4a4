// Attaches waves to models. The icon of an attached wave is placed in the model's axes, and moves with the model.

#include <math.h>
#include <stdlib.h>
#include <string.h>

#include <string>

#include "core/anim/fcurve.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/deform/deform_order.h"
#include "core/deform/wave.h"
#include "core/deform/wave/wave_ripple.h"
#include "core/matter/own_looks.h"
#include "core/model/current_scene.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/matrix.h"
#include "core/system/status.h"

// --- the icon's axes

// Avoids a scaling of 0, since the size of the wave couldn't be restored from it.
static float nonZero(float scaling)
{
    // Keeps the sign, so that mirrored axes stay mirrored: -0.000001 becomes -0.00001, and 0
    // becomes 0.00001.
    constexpr float SMALLEST = 0.00001f;
    return fabsf(scaling) >= SMALLEST ? scaling : copysignf(SMALLEST, scaling);
}

// Replaces scaling, angles and position together. Callers work out all three beforehand, since
// they derive them from the state that is replaced here.
static void setPlacement(__VN_Model *icon, VN_Vector scaling, const float rotation[4][4], VN_Vector position)
{
    VN_Vector angles = icon->vrot;
    VN_matrixExtractXyzRotation(rotation, &angles);
    VN_modelSetState(icon, &scaling, &angles, &position);
}

// Changes the icon's placement from world axes to those of the model, so that it looks the same as
// before. bringIntoWorld reverses this.
static void bringIntoModel(__VN_Model *icon, const __VN_Model *model)
{
    float turn[4][4], intoModel[4][4];
    // The transpose of a rotation is its inverse, so this takes the model's rotation out of the
    // icon's.
    VN_matrixTranspose(model->grot, turn);
    VN_matrixMultiplySub3(icon->mrot, turn, turn);

    VN_Vector position = icon->trans;
    // Without an inverse, the position keeps its world coordinates.
    if (vn_placementInverse(model->gmat, intoModel))
        VN_vectorMultiplyMatrix(&position, intoModel, &position, /*count=*/1);
    // Both directions use nonZero on the model's size, so they cancel out. An icon scaling of 4 in
    // a model of size 2 becomes 2, and later 4 again; with size 0 it becomes 400000, and returns
    // to 4 as well.
    const VN_Vector size = model->gscl, iconScaling = icon->scal;
    setPlacement(
        icon,
        {iconScaling.x / nonZero(size.x), iconScaling.y / nonZero(size.y), iconScaling.z / nonZero(size.z)},
        turn, position);
}

static void bringIntoWorld(__VN_Model *icon, const __VN_Model *model)
{
    float turn[4][4];
    VN_matrixMultiplySub3(icon->mrot, model->grot, turn);

    VN_Vector position;
    VN_vectorMultiplyMatrix(&icon->trans, model->gmat, &position, /*count=*/1);
    const VN_Vector size = model->gscl, iconScaling = icon->scal;
    setPlacement(
        icon,
        {iconScaling.x * nonZero(size.x), iconScaling.y * nonZero(size.y), iconScaling.z * nonZero(size.z)},
        turn, position);
}

// --- attaching and detaching

void VN_waveAddMdl(wave_list_struct *wave, __VN_Model *model, int branch, int fromFile)
{
    // A wave has at most one model. To move it to another one, detach it first.
    if (!wave || !model || wave->model)
        return;
    // Allocated before anything changes, so that a failure leaves wave and model as they were.
    auto *cell = static_cast<VN_WaveLink *>(VN_calloc(1, sizeof(VN_WaveLink)));
    if (!cell)
        return;

    // Gives exactly 0 or 1, which are also the values of VN_WaveKind, so it serves as the kind of
    // the link below.
    wave->isBranch = branch != 0;
    wave->model = model;
    *cell = {wave, wave->isBranch, nullptr};
    // Goes to the end, since the order of the list matters: deformerBefore takes earlier links as
    // acting first.
    VN_WaveLink **end = &model->waves;
    while (*end)
        end = &(*end)->next;
    *end = cell;

    VN_edModelLinkWave(model, wave);
    // The icon is already in the model's axes here; converting it again would misplace it. This
    // path doesn't update the model's dependents either.
    if (fromFile) {
        VN_modelCheckCreateDefinition(model);
        return;
    }
    if (wave->icon)
        bringIntoModel(wave->icon, model);
    VN_modelUpdateDependency(VN_modelRoot(model), nullptr);
}

void VN_waveAttachByName(const char *name, const char *modelName, int branch)
{
    wave_list_struct *wave = VN_getWaveByName(name);
    if (!wave || !modelName)
        return;
    // The first model with this name gets the wave. If there is none, nothing happens.
    for (__VN_GrafNode *node : vn_nodes(vn_currentGrafList())) {
        __VN_Model *model = vn_modelOf(node);
        if (model && model->name && strcmp(model->name, modelName) == 0)
            return VN_waveAddMdl(wave, model, branch, /*fromFile=*/1);
    }
}

static void removeCell(__VN_Model *model, const wave_list_struct *wave)
{
    // `link` points to the pointer that leads to the cell, so the first cell needs no special
    // case. A wave that isn't in the list changes nothing.
    VN_WaveLink **link = &model->waves;
    while (*link && (*link)->wave != wave)
        link = &(*link)->next;
    if (VN_WaveLink *cell = *link) {
        *link = cell->next;
        free(cell);
    }
}

void VN_waveDetachMdl(wave_list_struct *wave, __VN_Model *model, int update)
{
    if (!wave || !model)
        return;
    if (wave->model != model)
        return VN_displayStatus("Wave does not belong to that model.");

    wave->model = nullptr;
    VN_edModelUnlinkWave(model, wave);
    removeCell(model, wave);
    // Uses the model's present placement, so the icon stays where the user sees it.
    if (wave->icon)
        bringIntoWorld(wave->icon, model);
    // Comes after the link is gone, so that the model is evaluated without this wave.
    if (update)
        VN_modelUpdateDependency(model, nullptr);
}

void VN_modelUnlinkAllWaves(__VN_Model *model)
{
    while (model && model->waves) {
        wave_list_struct *wave = model->waves->wave;
        // Each turn relies on VN_waveDetachMdl to remove the first link. It refuses a wave that
        // names another model, so without this check the loop would never end.
        if (wave->model != model)
            return VN_displayStatus("That's VERY strange.");
        VN_waveDetachMdl(wave, model);
    }
}

// The deformer that changes the model's points before this wave, or an empty text
static std::string deformerBefore(__VN_Model *model, const wave_list_struct *wave)
{
    // Stops at the wave itself, since later links act after it. Branch waves are passed over; if
    // no earlier link counts, other kinds of deformers are asked for.
    for (const VN_WaveLink *link = model->waves; link && link->wave != wave; link = link->next)
        if (link->kind == VN_WAVE_FOR_MODEL)
            return std::string("the wave \"") + (link->wave->name ? link->wave->name : "") + "\"";
    return vn_deformedBefore(model, VN_DEFORM_WAVE);
}

// Applies the wave to the shape itself, which doesn't include the effect of other deformers. These are applied again
// later.
void vn_waveFreezeWave(wave_list_struct *wave)
{
    __VN_Model *model = wave ? wave->model : nullptr;
    if (!model)
        return;
    if (wave->isBranch)
        return VN_displayStatusError("Freezing branch waves is not supported.");
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    if (!kind || model->nbdef < 1)
        return VN_displayStatusError("Freezing this type of model is not supported.");
    // The ripple will be applied to data[0], which lacks the effect of earlier deformers. If there
    // were one, the wave would meet the points in other places than it does now, and the frozen
    // shape would differ from what is shown.
    if (const std::string before = deformerBefore(model, wave); !before.empty())
        return vn_printMessage(VN_SEVERITY_ERROR, "Not frozen: %s acts on the model before this wave.",
                               before.c_str());

    // Has to save the shapes before the points move.
    vn_modelSaveHistoryShapes(model);
    vn_carryLooks(model, /*change=*/nullptr); // textures will move along with the points
    // Built while the wave is still attached, since its icon is then in the model's axes, as are
    // the points. If the ripple doesn't run at this time, the shape stays as it is, but the wave
    // is detached all the same.
    const vn_Ripple ripple(wave, VN_frameToSec(VN_frameCurrent), model->type);
    if (ripple.runs())
        vn_waveMoveGeometry(ripple, model->type, model->data[0]);
    // Passes the new points on to the current definition. With curdef 1 and nbdef 2, data[0] is
    // copied to data[1]; with curdef 0, there is nothing to copy.
    if (model->curdef > 0 && model->curdef < model->nbdef)
        kind->transferPoints(model->data[0], model->data[model->curdef]);
    vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    VN_waveDetachMdl(wave, model);
}

// --- finding waves of a model

__VN_Model *VN_waveGetNextAttachedModel(wave_list_struct *wave, __VN_Model *previous)
{
    // Made for loops that pass in the last result to get the next one. As there is at most one
    // model, any `previous` ends the loop.
    return wave && !previous ? wave->model : nullptr;
}

// Returns all waves of the model if any of them has this kind, else null
static VN_WaveLink *wavesIfOneIs(__VN_Model *model, int kind)
{
    // The result is the head of the list, not the link that matched. If a branch wave comes before
    // a model wave, both kinds give the branch link, so callers have to check the kind of each
    // link.
    const VN_WaveLink *link = model ? model->waves : nullptr;
    while (link && link->kind != kind)
        link = link->next;
    return link ? model->waves : nullptr;
}

VN_WaveLink *VN_modelWave(__VN_Model *model, int *branch)
{
    // `branch` may be null. Without a model, it is set to 0.
    if (branch)
        *branch = wavesIfOneIs(model, VN_WAVE_FOR_BRANCH) != nullptr;
    return model ? model->waves : nullptr;
}

VN_WaveLink *VN_modelNodeWave(__VN_Model *model)
{
    return wavesIfOneIs(model, VN_WAVE_FOR_MODEL);
}

VN_WaveLink *VN_modelBranchWave(__VN_Model *model)
{
    return wavesIfOneIs(model, VN_WAVE_FOR_BRANCH);
}
