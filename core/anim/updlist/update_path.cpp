// Moves items along paths, by a percentage of the length or from point to point with each frame.

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "core/anim/element_anim.h"
#include "core/anim/path.h"
#include "core/anim/path/path_item.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/wave.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/model/placement.h"
#include "core/model/scaling.h"
#include "core/system/vector_operators.h"

// --- models on a path

static bool hasSameFather(const __VN_Model *model, const __VN_Model *path)
{
    // Under a common father the point can be converted without the father's matrix. Models that
    // move by a goal are excluded, because their goal is given in world space.
    return model->father && model->father == path->father && !vn_movesByGoal(model);
}

// Models don't shear: a father's scaling, `hscl`, stretches a path along the path's own axes, but moves the model along
// those of the father.
void vn_modelComputePathTranslation(__VN_Model *model, __VN_Model *path, VN_Vector *point)
{
    // Works in the father's space. For a path scaling of 1, an hscl of (2, 1, 1), a translation of
    // zero and a quarter turn from x to y, the point (1, 0, 0) is stretched to (2, 0, 0), turned
    // to (0, 2, 0), and divided by hscl, which leaves (0, 2, 0). The stretch has followed the
    // path's axis, not the father's.
    if (hasSameFather(model, path)) {
        *point = vn_scaleTimes(vn_scaleTimes(*point, path->scal), path->hscl);
        VN_vectorMultiplyMatrix(point, path->mrot, point, 1);
        *point = vn_scaleOver(*point, path->hscl, FLT_MIN) + path->trans;
        return;
    }

    // The general case goes through world space. The point stays there for models without a father
    // and for those that move by a goal; for others it is taken on into the father's space.
    VN_vectorMultiplyMatrix(point, path->gmat, point, 1);
    if (!model->father || vn_movesByGoal(model))
        return;

    float inverse[4][4];
    vn_worldToPlacement(model->father->gmat, inverse);
    VN_vectorMultiplyMatrix(point, inverse, point, 1);
}

// The inverse of vn_modelComputePathTranslation: it gives the model's position in the path's own
// space. Both functions have to choose the same branch and undo the same steps in reverse, so a
// change to one needs the matching change in the other.
VN_Vector vn_modelPositionOnPath(const __VN_Model *model, const __VN_Model *path)
{
    float back[4][4];
    VN_Vector point;
    if (hasSameFather(model, path)) {
        const VN_Vector from = vn_scaleTimes(model->trans - path->trans, path->hscl);
        // For a pure rotation the transposed matrix is the inverse, so no real inversion is
        // needed. The scalings are divided out separately afterwards.
        VN_matrixTranspose(path->mrot, back);
        VN_vectorMultiplyMatrix(&from, back, &point, 1);
        return vn_scaleOver(vn_scaleOver(point, path->hscl, FLT_MIN), path->scal, FLT_MIN);
    }

    // Not from the model's matrices, which may contain what formulas add while keys get the user's values
    VN_Vector position = vn_movesByGoal(model) ? model->gtrs : model->trans;
    // gtrs is already in world space, while trans is relative to the father and has to pass
    // through the father's matrix first.
    if (model->father && !vn_movesByGoal(model))
        VN_vectorMultiplyMatrix(&position, model->father->gmat, &position, 1);
    vn_worldToPlacement(path->gmat, back);
    VN_vectorMultiplyMatrix(&position, back, &point, 1);
    return point;
}

// The point comes by value in the path's space and is converted in this copy. The caller's point
// stays as it was, and placeAtPercentage relies on that when it passes it to the tangent
// constraint afterwards.
static void placeModel(__VN_Model *model, __VN_Model *path, VN_Vector point)
{
    vn_modelComputePathTranslation(model, path, &point);
    if (vn_movesByGoal(model))
        VN_invKinSetGoal(model, point);
    else
        model->trans = point;
}

static VN_ARelation *tangentConstraint(__VN_Elem *elem)
{
    return elem ? VN_elemdictGetRelation(vn_currentDict(), elem, VN_REL_TANGENT_CONSTRAINT, chapters::models,
                                         /*n=*/0)
                : nullptr;
}

// Without a path, the constraint has to find the nearest point itself again.
void vn_tanConstrUpdTanData(__VN_Elem *elem)
{
    const VN_ARelation *rel = tangentConstraint(elem);
    if (!rel || !rel->data)
        return;
    auto *data = static_cast<tangent_data *>(rel->data);
    // Clears just the two flags and keeps the record, which tellTangentConstraint fills again when
    // the model is next placed on a path.
    data->pathMode = data->samePath = 0;
}

// Passes the position to a tangent constraint, which needn't search for the nearest point if it uses the same curve.
static void tellTangentConstraint(__VN_Elem *elem, const __VN_Model *path, float percentage, float distance,
                                  const VN_Vector &point)
{
    VN_ARelation *rel = tangentConstraint(elem);
    if (!rel)
        return;
    // The record is created when it is first needed and stays with the relation, so later calls
    // overwrite it instead of allocating another.
    if (!rel->data)
        rel->data = vn_tanConstrCreateData();

    const __VN_Elem *curve = VN_elemdictGetElem(vn_currentDict(), chapters::models, rel->elem);
    // The second field tells whether the constraint uses the very path that the model moves on. If
    // it uses another curve, the position on this path is no nearest point on that curve.
    if (auto *data = static_cast<tangent_data *>(rel->data))
        *data = {/*pathMode=*/1, curve && curve->data.object == path, percentage, distance, point};
}

static void placeAtPercentage(int relation, __VN_Elem *elem, __VN_Model *path, float percentage)
{
    __VN_Model *model = relation == VN_REL_MODEL_PATH  ? vn_modelOf(elem)
                        : relation == VN_REL_WAVE_PATH ? VN_waveGetIconModel(vn_waveOf(elem))
                                                       : nullptr;
    float distance;
    VN_Vector point;
    if (!elem || !elem->data || !vn_pathPointAt(path, model, percentage, &distance, &point))
        return;

    VN_Vector world;
    // Cameras and lights store world positions, so they take this one. Models and waves pass the
    // point in the path's space to placeModel, which does its own conversion.
    VN_vectorMultiplyMatrix(&point, path->gmat, &world, 1);
    switch (relation) {
    case VN_REL_MODEL_PATH:
    case VN_REL_WAVE_PATH:
        if (!model)
            return;
        placeModel(model, path, point);
        tellTangentConstraint(elem, path, percentage, distance, point);
        return;
    case VN_REL_CAMERA_PATH:
        vn_cameraOf(elem)->position = world;
        return;
    case VN_REL_INTEREST_PATH:
        vn_cameraOf(elem)->interest = world;
        return;
    case VN_REL_LIGHT_PATH:
        vn_lightOf(elem)->position = world;
        return;
    case VN_REL_LIGHT_INTEREST_PATH:
        vn_lightOf(elem)->interest = world;
        return;
    }
}

// --- update nodes

bool vn_leavesPath(const __VN_Model *model, const fcurve *translation, float time)
{
    if (!translation || !model)
        return false;
    // Dynamics takes a simulated model off the path, whatever the time, unless the position of its
    // chain is locked.
    if (vn_isSimulated(model))
        return !model->chnVars || !model->chnVars->posLock;

    // Translation keys win over the path from the first to the last, both included. With keys at 2
    // and 5, the model leaves the path at time 5 and is back on it at 5.1.
    return model->path && translation->nbKeys > 0 && translation->keys[0].time <= time &&
           time <= translation->keys[translation->nbKeys - 1].time;
}

void vn_animPathUpdate(VN_UpdNode *node, float time)
{
    if (!node->object)
        return;

    __VN_Model *path = nullptr;
    fcurve *percentage = nullptr;
    // The inputs are told apart by chapter, not by position: the first model is the path, and the
    // last curve is the percentage.
    for (int i = 0; i < node->nbInputs; ++i) {
        const VN_UpdElem &input = node->inputs[i];
        if (!path && input.chapter == chapters::models)
            path = vn_modelOf(input);
        if (input.chapter == chapters::animation)
            percentage = vn_curveOf(input);
    }
    if (!path || !vn_hasCurveValue(percentage))
        return;

    __VN_Elem *elem = vn_elementAt(vn_currentDict(), *node);
    if (node->relation == VN_REL_MODEL_PATH || node->relation == VN_REL_WAVE_PATH) {
        const __VN_Model *model =
            node->relation == VN_REL_MODEL_PATH ? vn_modelOf(node) : VN_waveGetIconModel(vn_waveOf(node));
        const int translation =
            node->relation == VN_REL_WAVE_PATH ? VN_ATTR_WAVE_TRANSLATION : VN_ATTR_MODEL_TRANSLATION;
        // Translation curves are looked up for models and waves alone; cameras, lights and their
        // interests stay on their path.
        if (vn_leavesPath(model, elem ? VN_edFindFcv(elem, node->group, translation) : nullptr, time))
            return;
    }
    placeAtPercentage(node->relation, elem, path, VN_fcurveValue(percentage, time, VN_READ_ACTIVE_RANGE));
    // A held position has to come after the placement on the path, because it replaces the result.
    if (const vn_HeldPosition *held = percentage->heldPosition)
        vn_placeAt(held->item, held->position);
}

void vn_animExplPathUpdate(VN_UpdNode *node, float time)
{
    __VN_Model *model = vn_modelOf(node);
    __VN_Model *path = node->nbInputs > 0 ? vn_modelOf(node->inputs[0]) : nullptr;
    if (!model || !path)
        return;

    // The frame at which the motion starts is stored with the node, or else it is the start of the
    // scene's frame range. At frame 15 with a start at 10, the model is at point position 5 along
    // the path.
    const int firstFrame = node->data ? *static_cast<const int32_t *>(node->data) : VN_frameStart;
    VN_Vector point;
    if (!vn_pathPointAtFrame(path, model, VN_secAsFrame(time) - float(firstFrame), &point))
        return;

    placeModel(model, path, point);
    // placeModel just writes the translation or sets a goal, so the change has to be announced
    // here.
    vn_modelMarkChanged(model, VN_CHANGED_TRANSLATION);
}

void VN_setPathTranslation(int relation, int chapter, void *item, fcurve *pathFcv)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !item || !pathFcv)
        return;

    __VN_Elem *elem = vn_elementOf(item, chapter);
    const __VN_Elem *path = VN_elemdictFindRelatedElem(dict, elem, VN_FORWARD, VN_RELGR_TRANSFO, relation,
                                                       chapters::models, nullptr, nullptr);
    // Uses the value last stored in the curve instead of reading the curve at a time, so a caller
    // must have lastValue up to date. Without a related path nothing moves.
    if (path && path->data)
        placeAtPercentage(relation, elem, vn_modelOf(path), pathFcv->lastValue);
}
