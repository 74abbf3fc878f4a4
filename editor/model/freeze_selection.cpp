// The commands that move the transformations of the selected models into their points, and that forget their
// construction.

#include <math.h>

#include <algorithm>
#include <array>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/anim/element_anim/element_relations.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/follow_points.h"
#include "core/dialog/dialog.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint/limit.h"
#include "core/matter/material.h"
#include "core/matter/own_looks.h"
#include "core/model/bare_model.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/history.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/model/scaling.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "core/system/errors.h"
#include "core/system/long_work.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/question.h"
#include "core/system/scaling_method.h"
#include "core/system/status.h"
#include "dialogs/freeze_construction.h"
#include "editor/anim/plot_commands.h"
#include "editor/model/commands.h"
#include "editor/ui/dialog.h"
#include "editor/ui/module.h"

// ---- Transformations

static bool hasTextures(const __VN_Model *model)
{
    for (int i = 0; i < model->nbMtrl; ++i)
        if (model->mtrl[i] && model->mtrl[i]->texture2D)
            return true;
    return model->txt != nullptr;
}

// Returns whether freezing the rotation would skew the model's textures: it is rotated and scaled non-uniformly, and
// textures can't be skewed. Meshes have texture coordinates and aren't affected.
static bool skewsTextures(const __VN_Model *model)
{
    if (model->type == VN_MODELTYPE_MESH)
        return false;
    const VN_Vector &size = model->gscl;
    const bool uniform = fabsf(size.x - size.y) < 1e-6f && fabsf(size.x - size.z) < 1e-6f;
    return !uniform && !VN_matrixEqual(model->grot, VN_identite) && hasTextures(model);
}

static bool userAgrees(const std::vector<__VN_GrafNode *> &models)
{
    for (const __VN_GrafNode *node : models)
        if (skewsTextures(vn_modelOf(node)))
            return VN_systemWarning("This may lead to a bad texture support. To avoid that,",
                                    "the non-uniform scaling should be frozen first.",
                                    "Continue the Freeze Rotation? ");
    return true;
}

// Returns the instances of these models.
static std::vector<__VN_GrafNode *> instancesOf(const std::vector<__VN_GrafNode *> &models)
{
    std::vector<__VN_GrafNode *> instances;
    for (__VN_GrafNode *node : vn_nodes(vn_currentGrafList())) {
        __VN_Model *model = vn_modelOf(node);
        const __VN_Model *master = model ? VN_modelMasterFromInstance(model) : nullptr;
        if (master && std::any_of(models.begin(), models.end(),
                                  [=](const __VN_GrafNode *frozen) { return vn_modelOf(frozen) == master; }))
            instances.push_back(node);
    }
    return instances;
}

// Returns whether keys or formulas drive any of the model's attributes from `first` to `last`. The attributes are
// numbered in the order in which they act on points: scaling, rotation, translation.
static bool isDriven(const __VN_Model *model, int first, int last)
{
    const __VN_Elem *elem = vn_elementOf(model);
    const auto isInRange = [=](const __VN_Elem *, const VN_ARelation &rel, int group) {
        return group == VN_RELGR_TRANSFO && rel.id >= first && rel.id <= last;
    };
    return elem && (vn_anyRelated(vn_currentDict(), elem, chapters::animation, isInRange) ||
                    vn_isDrivenByFormula(elem, first, last));
}

static bool isPlacedByCurves(const __VN_GrafNode *node)
{
    return isDriven(vn_modelOf(node), VN_ATTR_MODEL_SCALING, VN_ATTR_MODEL_TRANSLATION);
}

namespace
{
// The range of attributes that a freeze resets: the first and the last one
struct AttributeRange {
    int first = VN_ATTR_MODEL_TRANSLATION, last = 0;

    bool any() const { return first <= last; }
    void add(int attribute)
    {
        first = std::min(first, attribute);
        last = std::max(last, attribute);
    }
};
} // namespace

static bool differsFrom(const VN_Vector &value, float none)
{
    return value.x != none || value.y != none || value.z != none;
}

static AttributeRange frozenOf(const __VN_Model *model, int kind)
{
    const bool isBone = vn_modelIsSkeletonPart(model);
    const auto takes = [=](int one) { return kind == VN_FREEZE_ALL ? !isBone : kind == one; };
    AttributeRange frozen;
    if ((kind == VN_FREEZE_ALL || kind == VN_FREEZE_SCALING) && differsFrom(model->scal, 1))
        frozen.add(VN_ATTR_MODEL_SCALING);
    if (takes(VN_FREEZE_ROTATION) && differsFrom(model->vrot, 0))
        frozen.add(VN_ATTR_MODEL_ROTATION);
    if (takes(VN_FREEZE_TRANSLATION) && differsFrom(model->trans, 0))
        frozen.add(VN_ATTR_MODEL_TRANSLATION);
    return frozen;
}

// Returns a son of `father` whose animation would change, or null. Sons take over what is frozen of the model into
// their own transformations, but their keys stay as they are. `father` is the model or an instance of it.
static const __VN_Model *sonMovedOtherwise(const __VN_Model *father, const __VN_Model *model, int kind)
{
    const AttributeRange frozen = frozenOf(model, kind);
    if (!frozen.any())
        return nullptr;
    // A uniform scaling doesn't affect the sons' rotations.
    const VN_Vector &size = model->scal;
    const bool onlySize = frozen.last == VN_ATTR_MODEL_SCALING && size.x == size.y && size.x == size.z;
    for (const __VN_Model *son = father->son; son; son = son->brother)
        if (onlySize ? isDriven(son, VN_ATTR_MODEL_SCALING, VN_ATTR_MODEL_SCALING) ||
                           isDriven(son, VN_ATTR_MODEL_ROTATION + 1, VN_ATTR_MODEL_TRANSLATION)
                     : isDriven(son, frozen.first, VN_ATTR_MODEL_TRANSLATION))
            return son;
    return nullptr;
}

// Returns whether the scaling is animated differently along the axes. Keys that all hold the same value don't count.
static bool isSquashed(const __VN_Model *model)
{
    if (!isDriven(model, VN_ATTR_MODEL_SCALING, VN_ATTR_MODEL_SCALING))
        return false;
    const __VN_Elem *elem = vn_elementOf(model);
    const auto changes = [](const fcurve *curve) {
        return std::any_of(curve->keys, curve->keys + curve->nbKeys,
                           [=](const VN_Fcvkey &key) { return key.value != curve->keys[0].value; });
    };
    std::vector<const fcurve *> curves;
    vn_anyCurve(vn_currentDict(), elem, [&](const fcurve *curve) {
        if (VN_fcvCheckTypeRange(curve, VN_FCV_MODEL_SCALING_X, VN_FCV_MODEL_SCALING_Z) && changes(curve))
            curves.push_back(curve);
        return false;
    });
    if (curves.empty())
        return vn_isDrivenByFormula(elem, VN_ATTR_MODEL_SCALING, VN_ATTR_MODEL_SCALING);
    return curves.size() < 3 || !VN_fcvEqual(curves[0], curves[1]) || !VN_fcvEqual(curves[0], curves[2]);
}

// Returns whether an ancestor's animated scaling would deform the model differently after the freeze: the scaling acts
// along the ancestor's axes, and a frozen rotation changes how the points lie in the model's own axes.
static bool isSquashedOtherwise(const __VN_Model *model, const AttributeRange &frozen)
{
    if (frozen.last <= VN_ATTR_MODEL_SCALING || !differsFrom(model->vrot, 0) ||
        VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL)
        return false;
    const __VN_Model *father = model->father;
    while (father && !isSquashed(father))
        father = father->father;
    return father != nullptr;
}

// Returns the model, or the son, whose animation would look different after the freeze. Null: none
static const __VN_Model *movedOtherwise(const __VN_Model *model, int kind)
{
    const AttributeRange frozen = frozenOf(model, kind);
    return frozen.any() &&
                   (isDriven(model, VN_ATTR_MODEL_SCALING, frozen.last) || isSquashedOtherwise(model, frozen))
               ? model
               : sonMovedOtherwise(model, model, kind);
}

static bool userAgreesToJumps(int kind, const std::vector<__VN_GrafNode *> &models,
                              const std::vector<__VN_GrafNode *> &instances)
{
    const __VN_Model *moved = nullptr;
    for (size_t i = 0; !moved && i < models.size(); ++i)
        moved = movedOtherwise(vn_modelOf(models[i]), kind);
    for (size_t i = 0; !moved && i < instances.size(); ++i) {
        __VN_Model *instance = vn_modelOf(instances[i]);
        moved = sonMovedOtherwise(instance, VN_modelMasterFromInstance(instance), kind);
    }
    if (moved)
        return VN_systemWarning(("\"" + std::string(moved->name) + "\" is animated,").c_str(),
                                "and will move otherwise.", "Continue the Freeze? ");
    return std::none_of(instances.begin(), instances.end(), isPlacedByCurves) ||
           VN_systemWarning("An instance of a selected model is animated,", "and will jump when it moves.",
                            "Continue the Freeze? ");
}

static void tellOfShear()
{
    displayStatusWarning("An instance changes its form: it can't be sheared.");
}

static bool isSheared(const float wanted[4][4], const float reached[4][4])
{
    float largest = 0, difference = 0;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) {
            largest = std::max(largest, fabsf(wanted[i][j]));
            difference = std::max(difference, fabsf(wanted[i][j] - reached[i][j]));
        }
    return difference > 0.001f * largest;
}

static VN_Vector signsOf(const VN_Vector &size)
{
    return {copysignf(1, size.x), copysignf(1, size.y), copysignf(1, size.z)};
}

// Compensates in an instance's transformation for what a freeze has moved into the points of its master. `former` is
// the master before the freeze. The signs of the instance's scaling stay, as the master's descendants are mirrored by
// them. They can't stay if the master's rotation was frozen: then only descendants that aren't rotated themselves keep
// their look.
static void holdInstance(__VN_GrafNode *node, const __VN_Model *master, const __VN_Model &former)
{
    if (std::equal(&former.gmat[0][0], &former.gmat[0][0] + 16, &master->gmat[0][0]))
        return;
    __VN_Model *instance = vn_modelOf(node);
    VN_Vector signs = signsOf(master->gscl);
    if (VN_matrixEqual(former.grot, master->grot))
        signs = signsOf(vn_scaleTimes(vn_scaleTimes(signs, former.gscl), instance->gscl));
    float back[4][4], matrix[4][4], upright[4][4];
    VN_matrixInverse(former.gmat, back);
    VN_matrixMultiply(master->gmat, back, matrix);
    VN_matrixMultiply(matrix, instance->gmat, matrix);
    VN_matrixScaling(&signs, upright);
    VN_matrixMultiply(upright, matrix, upright);
    VN_modelSaveHistoryTransform(node, VN_SONS_STAY, VN_POINTS_STAY, VN_TRSFTARGET_MODEL);
    VN_modelTransformationMatrix(instance, upright, VN_IN_WORLD, VN_ONLY_NODE, VN_POINTS_FOLLOW,
                                 VN_REPLACE_PLACEMENT);
    const VN_Vector size = vn_scaleTimes(instance->scal, signs);
    VN_modelSetScaling(instance, &size, VN_ONLY_NODE, VN_POINTS_FOLLOW);
    if (isSheared(matrix, instance->gmat))
        tellOfShear();
}

// Refuses instances, and models with a deformer that can't follow the points: the model would change its shape.
static bool mayFreeze(__VN_Model *model, int kind, void (*freeze)(__VN_Model *))
{
    if (model->role == VN_ALGO_INSTANCE && frozenOf(model, kind).any()) {
        vn_printMessage(VN_SEVERITY_ERROR, "\"%s\" is an instance: it has no points to move.", model->name);
        return false;
    }
    const std::string blockers = vn_cantFollowFreeze(model, freeze);
    if (!blockers.empty())
        vn_printMessage(VN_SEVERITY_ERROR, "Freeze %s first: it can't follow the points.", blockers.c_str());
    return blockers.empty();
}

static bool isElsewhere(const float before[4][4], const float after[4][4])
{
    float largest = 1, difference = 0;
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j) {
            largest = std::max(largest, fabsf(before[i][j]));
            difference = std::max(difference, fabsf(before[i][j] - after[i][j]));
        }
    return difference > 0.001f * largest;
}

// Returns the part of `master` with the transformation in which `instance` shows it.
static __VN_Model shownIn(const __VN_Model *instance, const __VN_Model *master, const __VN_Model *part)
{
    if (part == master)
        return vn_bareModel(*instance);
    __VN_Model father = shownIn(instance, master, part->father), shown = vn_bareModel(*part);
    VN_modelUpdateSonState(&father, &shown, VN_MODEL_ALONE);
    return shown;
}

// For each pair of axes, the instance of a group whose scaling differs most between them. If any instance causes shear,
// one of these does.
using Stretched = std::array<const __VN_Model *, 3>;

static Stretched mostStretched(__VN_Model *group)
{
    Stretched result = {};
    std::array<float, 3> most = {};
    for (const __VN_Elem *elem : vn_relationSources(vn_currentDict(), vn_elementOf(group), VN_RELGR_CUSTOM,
                                                    VN_REL_INSTANCE_MASTER, chapters::models)) {
        const __VN_Model *instance = vn_modelOf(elem);
        const VN_Vector size = vn_scaleOver(instance->gscl, group->gscl, 1e-4f);
        const float differences[] = {fabsf(size.x - size.y), fabsf(size.x - size.z), fabsf(size.y - size.z)};
        const float largest = std::max({1.0f, fabsf(size.x), fabsf(size.y), fabsf(size.z)});
        for (size_t i = 0; i < result.size(); ++i)
            if (differences[i] > most[i] * largest) {
                most[i] = differences[i] / largest;
                result[i] = instance;
            }
    }
    return result;
}

// Returns whether a freeze shears the model in an instance of one of its ancestors: such instances can be scaled
// differently along their axes. `former`: the model before the freeze; `stretched`: the result for each ancestor, as
// many models can share one
static bool shearsInInstances(const __VN_Model &former, const __VN_Model *model,
                              std::unordered_map<const __VN_Model *, Stretched> *stretched)
{
    float back[4][4], wanted[4][4];
    if (!differsFrom(former.vrot, 0) || VN_matrixEqual(former.gmat, model->gmat) ||
        !VN_matrixInverse(former.gmat, back))
        return false;
    VN_matrixMultiply(model->gmat, back, back);
    for (__VN_Model *group = model->father; group; group = group->father) {
        const auto [known, isNew] = stretched->try_emplace(group);
        if (isNew)
            known->second = mostStretched(group);
        for (const __VN_Model *instance : known->second) {
            if (!instance)
                continue;
            VN_matrixMultiply(back, shownIn(instance, group, &former).gmat, wanted);
            if (isElsewhere(wanted, shownIn(instance, group, model).gmat))
                return true;
        }
    }
    return false;
}

// Gives the transformation of an object of the scene. Cameras, lights and their interests only have a position.
static void matrixOf(const __VN_GrafNode *node, float matrix[4][4])
{
    const __VN_Model *model = vn_modelOf(node);
    const VN_Vector *position = model ? nullptr : vn_placeOfNode(node->data, node->type);
    VN_matrixCopy(model ? model->gmat : VN_identite, matrix);
    for (int axis = 0; position && axis < 3; ++axis)
        matrix[3][axis] = (&position->x)[axis];
}

// Updates the scene and warns if an object jumps: keys and constraints set the transformation of a frozen model again,
// and objects that follow the model move with its axes.
static void refreshAndTellWhatJumps()
{
    struct NodeMatrix {
        __VN_GrafNode *node;
        float matrix[4][4];
    };
    std::vector<NodeMatrix> matrices;
    for (__VN_GrafNode *node : vn_nodes(vn_currentGrafList())) {
        matrices.push_back({node, {}});
        matrixOf(node, matrices.back().matrix);
    }
    VN_sceneRefresh();
    for (const NodeMatrix &before : matrices) {
        float after[4][4];
        matrixOf(before.node, after);
        __VN_Model *model = vn_modelOf(before.node);
        const bool isMadeAnew = model && VN_modelHasRegenModellingRel(model); // its points stay in place
        if (isElsewhere(before.matrix, after) && !isMadeAnew)
            return vn_printMessage(VN_SEVERITY_WARNING, "\"%s\" jumps: keys or constraints place it.",
                                   VN_grafnodeGetName(before.node));
    }
}

// Returns whether a constraint scales or turns the model before what is frozen acts on its points. The model then moves
// otherwise as soon as the reference does.
static bool followsOtherwise(__VN_Model *model, const AttributeRange &frozen)
{
    return (frozen.last > VN_ATTR_MODEL_SCALING && vn_constraintOf(model, VN_REL_SCALING_CONSTRAINT)) ||
           (frozen.last > VN_ATTR_MODEL_ROTATION && vn_constraintOf(model, VN_REL_ORIENTATION_CONSTRAINT));
}

// Returns false if no model could be frozen.
static bool freezeTransformation(int kind, const std::vector<__VN_GrafNode *> &models)
{
    // In the order of VN_FreezeKind
    void (*const functions[])(__VN_Model *) = {VN_modelFreeze,
                                               [](__VN_Model *model) { VN_modelFreezeScaling(model); },
                                               VN_modelFreezeRotation, VN_modelFreezeTranslation};
    const auto freeze = functions[kind];
    for (const __VN_GrafNode *node : models)
        if (!mayFreeze(vn_modelOf(node), kind, freeze))
            return false;
    const std::vector<__VN_GrafNode *> instances = instancesOf(models);
    if (!userAgreesToJumps(kind, models, instances))
        return false;

    const vn_ScopedLookSharing shared;
    std::unordered_map<const __VN_Model *, Stretched> stretched;
    bool isShearedInGroup = false;
    const __VN_Model *follower = nullptr;
    for (__VN_GrafNode *node : models) {
        if (vn_isWorkStopped())
            break;
        __VN_Model *model = vn_modelOf(node);
        if (!mayFreeze(model, kind, freeze)) // may have changed since its father was frozen
            continue;
        VN_modelSaveHistoryTransform(node, VN_SONS_STAY, VN_POINTS_STAY, VN_TRSFTARGET_MODEL);
        const __VN_Model former = vn_bareModel(*model);
        if (!follower && followsOtherwise(model, frozenOf(model, kind)))
            follower = model;
        freeze(model);
        for (__VN_GrafNode *instance : instances)
            if (VN_modelMasterFromInstance(vn_modelOf(instance)) == model)
                holdInstance(instance, model, former);
        isShearedInGroup = isShearedInGroup || shearsInInstances(former, model, &stretched);
    }
    if (follower)
        vn_printMessage(VN_SEVERITY_WARNING, "Constrained \"%s\" may differ in other frames.",
                        follower->name);
    if (isShearedInGroup)
        tellOfShear();
    refreshAndTellWhatJumps(); // objects that follow the models are updated, too
    return true;
}

bool vn_freezeTransformation(__VN_GrafNode *node)
{
    return freezeTransformation(VN_FREEZE_ALL, {node});
}

// ---- Constructions

using enum dialogs::freeze_construction::Item;

static int deletesGenerators = 0; // the user's last choice

static bool askForConstruction()
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return false;

    int chosen = deletesGenerators, item = 0;
    VN_setStateItem(dialog, DELETE_GENERATORS, chosen);
    VN_dialogDraw(dialog);
    while (item != OK && item != CANCEL) {
        item = VN_dialogGetEvent(dialog);
        if (item == DELETE_GENERATORS) {
            VN_setStateItem(dialog, DELETE_GENERATORS, chosen = !chosen);
        } else if (item == PLOT_SHAPES) {
            VN_scenePlotShapeFromAnim();
            VN_dialogDraw(dialog);
        }
    }
    VN_dialogClose(dialog);
    if (item == OK)
        deletesGenerators = chosen;
    return item == OK;
}

static void freezeConstruction(const std::vector<__VN_GrafNode *> &models)
{
    // Deleting the first generator can delete other selected ones.
    std::vector<__VN_Model *> constructed;
    for (const __VN_GrafNode *node : models)
        constructed.push_back(vn_modelOf(node));

    bool shapesChanged = false;
    for (__VN_Model *model : constructed) {
        if (!VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL))
            continue;
        for (const int id : vn_madeFromOthers)
            VN_edFreezeConstructFromModel(model, id, deletesGenerators);
        VN_edFreezeConstructFromModel(model, VN_REL_INVERTED_MODEL, /*deleteGenerators=*/0);
        VN_edFreezeConstructFromModel(model, VN_REL_SURFACE_ZIP, /*deleteGenerators=*/0);
        shapesChanged |= VN_modelValidateShape(model) != 0;
    }
    if (shapesChanged)
        VN_sceneFrameUpdate(VN_frameCurrent);
}

void vn_freezeSelection(int kind)
{
    if (kind < VN_FREEZE_ALL || kind > VN_FREEZE_CONSTRUCTION)
        return;

    const std::vector<__VN_GrafNode *> models = vn_selectedModels(VN_WALK_ALL);
    if (kind == VN_FREEZE_CONSTRUCTION) {
        bool isConstructed = false;
        for (const __VN_GrafNode *node : models)
            isConstructed |=
                VN_modelHasModellingRel(vn_modelOf(node)) || VN_modelHasSelfModellingRel(vn_modelOf(node));
        if (!isConstructed)
            return VN_statusDisplayMessage("An object with a modelling relation must be selected.",
                                           VN_SEVERITY_ERROR);
        if (!askForConstruction())
            return;
    }
    if (models.empty())
        return VN_statusDisplayMessage("An object must be selected.", VN_SEVERITY_ERROR);
    if (kind == VN_FREEZE_ROTATION && !userAgrees(models))
        return;

    const vn_LongWork work("Freezing the selection");
    const int opened = VN_historyOpenCluster();
    if (kind == VN_FREEZE_CONSTRUCTION)
        freezeConstruction(models);
    else
        freezeTransformation(kind, models);
    if (opened)
        VN_historyCloseCluster();
    vn_checkScene();
    VN_mdlStatusMessages();
}
