#include "core/deform/follow_points.h"

#include <math.h>
#include <stdlib.h>

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <vector>

#include "core/anim/element_anim/element_relations.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/wave.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/model/bare_model.h"
#include "core/model/current_scene.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/placement_matrix.h"
#include "core/model/scaling.h"
#include "core/model/transform.h"
#include "core/opensyst/scene_hooks.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"

// ---- Matrices and curves

namespace
{
using Matrix = vn_PlacementMatrix;

// One f-curve of an element for each component. change() replaces each value v by factor * v + offset
struct Curves {
    fcurve *of[3] = {};

    Curves(const __VN_Elem *elem, int firstType, int count = 3)
    {
        if (VN_ElemDict *dict = elem ? vn_currentDict() : nullptr)
            vn_anyCurve(dict, elem, [&](fcurve *fcv) {
                if (fcv->type >= firstType && fcv->type < firstType + count && fcv->nbKeys > 0)
                    of[fcv->type - firstType] = fcv;
                return false;
            });
    }
    bool hasAny() const { return of[0] || of[1] || of[2]; }

    void change(VN_Vector factor, VN_Vector offset) const
    {
        for (int i = 0; i < 3; ++i) {
            if (!of[i])
                continue;
            const float scale = (&factor.x)[i];
            for (VN_Fcvkey *key = of[i]->keys; key < of[i]->keys + of[i]->nbKeys; ++key) {
                key->value = scale * key->value + (&offset.x)[i];
                key->rightSlope *= scale;
                key->leftSlope *= scale;
            }
            VN_fcvMinMaxValue(of[i]);
            of[i]->lastTime = -100000; // its value has to be computed again
            vn_fcurveSetChanged(of[i]);
        }
    }
};
} // namespace

// Such parameters can't follow, since their formula would overwrite a new value.
static bool isSetByFormula(const __VN_Elem *elem, int firstType, int count)
{
    return elem && vn_anyRelated(vn_currentDict(), elem, chapters::expressions,
                                 [=](const __VN_Elem *, const VN_ARelation &rel, int) {
                                     const auto *driven = rel.id == VN_REL_EXPRESSION_LINK
                                                              ? static_cast<VN_ExprRelData *>(rel.data)
                                                              : nullptr;
                                     return driven && driven->fcvType >= firstType &&
                                            driven->fcvType < firstType + count;
                                 });
}

static VN_Vector diagonal(const Matrix &matrix)
{
    return {matrix.m[0][0], matrix.m[1][1], matrix.m[2][2]};
}

// ---- Lattices: their grid lies along the axes

static bool latticesFollow(__VN_Model *model, bool branch, const Matrix &change, bool apply)
{
    VN_Lattice **lattices = branch ? model->branchLat : model->nodeLat;
    const int count = branch ? model->nbBranchLat : model->nbNodeLat;
    if (count < 1)
        return true;
    if (!change.isAlongAxes())
        return false;
    for (int i = 0; apply && i < count; ++i)
        vn_latticeScale(lattices[i], diagonal(change), change.row(3));
    if (apply)
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    return true;
}

// ---- Waves run through a space that must stay the same in all directions

static bool hasSplines(const wave_list_struct *wave)
{
    bool hasSpline = wave->model->type == VN_MODELTYPE_SPLINE;
    for (__VN_Model *below = nullptr; wave->isBranch && (below = VN_modelNextSon(wave->model, below));)
        hasSpline |= below->type == VN_MODELTYPE_SPLINE;
    return hasSpline;
}

static bool waveFollows(wave_list_struct *wave, const Matrix &change, bool apply)
{
    __VN_Model *icon = wave->icon;
    const float size = change.uniformSize();
    if (!icon || !(size > 0))
        return !icon;

    // The icon doesn't scale the length of spherical ripples and of those through splines; only their profile does.
    const bool isResized = fabsf(size - 1) > Matrix::NEARLY;
    const bool isSphere = wave->type == VN_WAVE_SPHERICAL, hasSpline = hasSplines(wave);
    if (isResized && hasSpline && wave->isBranch && !isSphere)
        return false; // the branch may contain models that need the old profile
    if (change.mirrors() && wave->displacement == VN_WAVE_MOVES_OUT)
        return false;

    const __VN_Elem *elem = vn_elementOf(wave);
    const Curves scaling(elem, VN_FCV_WAVE_SCALING_X), rotation(elem, VN_FCV_WAVE_ROTATION_X),
        translation(elem, VN_FCV_WAVE_TRANSLATION_X);
    const bool turns = !change.isAlongAxes() || change.mirrors() || change.m[0][0] < 0 || change.m[1][1] < 0;
    const int nbPlaceTypes = VN_FCV_WAVE_TRANSLATION_Z + 1 - VN_FCV_WAVE_SCALING_X;
    if (icon->path || (turns && (rotation.hasAny() || translation.hasAny())) ||
        isSetByFormula(elem, VN_FCV_WAVE_SCALING_X, nbPlaceTypes))
        return false;
    if (!apply)
        return true;

    // If the change mirrors, the third axis points the other way now, but ripples look the same from both sides.
    Matrix turn, axes(icon->mrot);
    for (int i = 0; i < 2; ++i) {
        VN_Vector axis = axes.row(i);
        VN_vectorMultiplyMatrix(&axis, change.m, &axis, 1);
        turn.setRow(i, (axis - change.row(3)) * (1 / size));
    }
    turn.setRow(2, cross(turn.row(0), turn.row(1)));
    VN_Vector angles = icon->vrot, position;
    VN_matrixExtractXyzRotation(turn.m, &angles);
    VN_vectorMultiplyMatrix(&icon->trans, change.m, &position, 1);
    const VN_Vector scaled = icon->scal * size, factor = {size, size, size};
    VN_modelSetState(icon, &scaled, &angles, &position);
    scaling.change(factor, {});
    translation.change(factor, change.row(3));

    for (float *distance : {&wave->velocity, &wave->acceleration, &wave->falloff_start, &wave->falloff_end})
        *distance *= size;
    if (isSphere || hasSpline) {
        for (int i = 0; i < wave->amplitude.nbPoints; ++i)
            wave->amplitude.points[2 * i] *= size;
        wave->amplitude.minX *= size;
        wave->amplitude.maxX *= size;
    }
    return true;
}

// ---- The place of models on curves and surfaces

namespace
{
// The place of a model on its curve or surface
struct FollowerPose {
    __VN_Model *model;
    VN_Vector scaling, angles, translation;
    int firstType; // type of the first of its f-curves: scaling, angles, translation
    int nbAngles;  // 1: only about Y

    Matrix matrix() const
    {
        Matrix result;
        VN_matrixScalRotTrans(&scaling, &angles, &translation, result.m);
        return result;
    }
};
} // namespace

// The angles of a matrix once the scaling is taken out. None if the rest isn't a rotation that `pose` can represent
static std::optional<VN_Vector> anglesWithout(const Matrix &matrix, VN_Vector scaling,
                                              const FollowerPose &pose)
{
    Matrix turn;
    for (int i = 0; i < 3; ++i) {
        if (!(fabsf((&scaling.x)[i]) > 1e-9f))
            return std::nullopt;
        turn.setRow(i, matrix.row(i) * (1 / (&scaling.x)[i]));
    }
    VN_Vector angles = pose.angles;
    if (pose.nbAngles == 1)
        angles = {0, atan2f(-turn.m[0][2], turn.m[0][0]), 0};
    else
        VN_matrixExtractXyzRotation(turn.m, &angles);
    Matrix rebuilt;
    VN_matrixXyzRotation(&angles, rebuilt.m);
    return rebuilt.isNear(turn) ? std::optional(angles) : std::nullopt;
}

// Splits a matrix into scaling, angles and translation. Keeps the signs of the scaling if possible. False: it can't be
// split
static bool findPose(const Matrix &matrix, FollowerPose *pose)
{
    for (int flipped = 0; flipped < 8; ++flipped) {
        VN_Vector scaling;
        for (int i = 0; i < 3; ++i)
            (&scaling.x)[i] =
                copysignf(length(matrix.row(i)), (&pose->scaling.x)[i]) * (flipped >> i & 1 ? -1.0f : 1.0f);
        if (const auto angles = anglesWithout(matrix, scaling, *pose)) {
            pose->scaling = scaling;
            pose->angles = *angles;
            pose->translation = matrix.row(3);
            return true;
        }
    }
    return false;
}

// before: a transform of the model's points before they are placed; after: a transform on the curve or surface
static bool poseFollows(FollowerPose *pose, const Matrix &before, const Matrix &after, bool apply)
{
    const __VN_Elem *elem = vn_elementOf(pose->model);
    const Curves scaling(elem, pose->firstType), rotation(elem, pose->firstType + 3, pose->nbAngles),
        translation(elem, pose->firstType + 3 + pose->nbAngles);
    if (isSetByFormula(elem, pose->firstType, 6 + pose->nbAngles) && !(before.isNear({}) && after.isNear({})))
        return false;

    const FollowerPose former = *pose;
    VN_Vector factor = {1, 1, 1}, offset = {};
    if (scaling.hasAny() || rotation.hasAny()) {
        // Animated values are changed one by one, so the transforms must not mix them
        const bool isUpright = !rotation.hasAny() && length(pose->angles) < Matrix::NEARLY;
        if (!before.isAlongAxes() || before.moves() || !after.isAlongAxes() ||
            !(isUpright || after.uniformSize() > 0))
            return false;
        factor = vn_scaleTimes(diagonal(before), diagonal(after));
        pose->scaling = vn_scaleTimes(pose->scaling, factor);
        pose->translation = vn_scaleTimes(pose->translation, diagonal(after));
    } else {
        const bool isTurned = !after.isAlongAxes(); // about Y, the direction along a curve
        if (!findPose(before * former.matrix() * after, pose) ||
            (isTurned && (translation.of[0] || translation.of[2])))
            return false;
        offset = pose->translation - vn_scaleTimes(former.translation, diagonal(after));
    }
    if (apply) {
        scaling.change(factor, {});
        translation.change(diagonal(after), offset);
    }
    return true;
}

static bool fittingFollows(__VN_Model *model, int branch, VN_SplFitting *fitting, const Matrix &before,
                           const Matrix &after, bool apply)
{
    if (!fitting)
        return true;
    FollowerPose pose = {model,
                         fitting->scaling,
                         {0, fitting->rotation, 0},
                         fitting->translation,
                         branch ? VN_FCV_BRANCH_CURVE_FITTING_SCALING_X : VN_FCV_NODE_CURVE_FITTING_SCALING_X,
                         1};
    if (!poseFollows(&pose, before, after, apply))
        return false;
    if (apply) {
        fitting->scaling = pose.scaling;
        fitting->rotation = pose.angles.y;
        fitting->translation = pose.translation;
        VN_fittingUpdateMatrix(fitting);
    }
    return true;
}

static bool fittingFollows(__VN_Model *model, int branch, VN_PtchFitting *fitting, const Matrix &before,
                           const Matrix &after, bool apply)
{
    if (!fitting)
        return true;
    FollowerPose pose = {model,
                         fitting->scaling,
                         fitting->rotation,
                         fitting->translation,
                         branch ? VN_FCV_BRANCH_SURFACE_FITTING_SCALING_X
                                : VN_FCV_NODE_SURFACE_FITTING_SCALING_X,
                         3};
    if (!poseFollows(&pose, before, after, apply))
        return false;
    if (apply) {
        fitting->scaling = pose.scaling;
        fitting->rotation = pose.angles;
        fitting->translation = pose.translation;
        VN_pfittingUpdateMatrix(fitting);
    }
    return true;
}

// ---- Models that lie on the points keep their distance and their side

static VN_Coordsys firstFrame(const __VN_Model *curve, void *definition)
{
    VN_Vector position;
    VN_Coordsys frame = {VN_xAxis, VN_yAxis, VN_zAxis}, *frames = nullptr;
    int count = 0;
    if (curve->type == VN_MODELTYPE_SPLINE)
        VN_splineDistanceToValueFrenet(static_cast<VN_Spline *>(definition), /*distance=*/0, &position,
                                       &frames, &frame);
    else
        VN_nurbsDistanceToValueFrenet(static_cast<__VN_NurbsCrv *>(definition), /*distance=*/0, &position,
                                      &frames, &count, &frame);
    free(frames);
    return frame;
}

// How directions across a curve change. The curve's frames depend on its own axes, so a turn within these axes changes
// them.
static Matrix changeOfSides(const __VN_Model *curve, const Matrix &change, float size)
{
    Matrix result;
    const vn_GeometryKind *kind = vn_geometryKind(curve->type);
    void *moved = kind && curve->definition ? kind->copy(curve->definition) : nullptr;
    if (!moved)
        return result;
    VN_modelMultiplyDef(change.m, curve->type, moved);
    if (curve->type == VN_MODELTYPE_SPLINE)
        VN_splineTouch(static_cast<VN_Spline *>(moved));
    else
        static_cast<__VN_NurbsCrv *>(moved)->flags |= VN_NURBS_CHANGED;
    const VN_Coordsys before = firstFrame(curve, curve->definition), after = firstFrame(curve, moved);
    kind->dispose(moved);

    const auto carried = [&](VN_Vector side) {
        VN_vectorMultiplyMatrix(&side, change.m, &side, 1);
        side -= change.row(3);
        return VN_Vector{dot(side, after.xAxis), 0, dot(side, after.zAxis)};
    };
    result.setRow(0, carried(before.xAxis));
    result.setRow(1, {0, size, 0});
    result.setRow(2, carried(before.zAxis));
    return result;
}

// Whether other models can lie on this model or below it. Below a branch deformer, geometry is in the deformer's space.
static bool mayCarry(const __VN_Model *model)
{
    return model->latdep == model &&
           (model->son || model->type == VN_MODELTYPE_SPLINE || model->type == VN_MODELTYPE_NURBS_CURVE ||
            model->type == VN_MODELTYPE_PATCH || model->type == VN_MODELTYPE_NURBS_SURFACE);
}

// Only branch deformers have a space that contains more than one model.
static std::vector<__VN_Model *> modelsIn(__VN_Model *space)
{
    std::vector<__VN_Model *> models = {space};
    for (size_t i = 0; i < models.size(); ++i)
        for (__VN_Model *son = models[i]->son; son; son = son->brother)
            if (son->latdep == space)
                models.push_back(son);
    return models;
}

// Calls visit(model, branch, fitting, carrier) for each model that lies on a curve or surface in the space of this
// model
template <class Visit>
static void eachFollower(__VN_Model *space, const Visit &visit)
{
    VN_ElemDict *dict = vn_currentDict();
    std::map<int, __VN_Model *> followers; // by element, since a model can have several relations
    for (__VN_Model *carrier : modelsIn(space))
        if (const __VN_Elem *elem = vn_elementOf(carrier))
            for (const VN_ARelation &rel : vn_relations(elem->backward))
                if (rel.id >= VN_REL_NODE_CURVE_FITTING && rel.id <= VN_REL_BRANCH_SURFACE_FITTING)
                    if (const __VN_Elem *follower = vn_elemdictLiveElem(dict, rel.chapter, rel.elem))
                        followers[rel.elem] = vn_modelOf(follower);

    const auto isInSpace = [=](const __VN_Model *carrier) { return carrier && carrier->latdep == space; };
    for (const auto &[index, model] : followers)
        for (const int branch : {0, 1}) {
            if (VN_SplFitting *fitting = branch ? model->branchSplFit : model->nodeSplFit;
                fitting && isInSpace(fitting->curve))
                visit(model, branch, fitting, fitting->curve);
            if (VN_PtchFitting *fitting = branch ? model->branchPtchFit : model->nodePtchFit;
                fitting && isInSpace(fitting->surface))
                visit(model, branch, fitting, fitting->surface);
        }
}

static Matrix changeOn(const __VN_Model *carrier, const VN_SplFitting *, const Matrix &change, float size)
{
    return changeOfSides(carrier, change, size);
}

static Matrix changeOn(const __VN_Model *, const VN_PtchFitting *, const Matrix &change, float size)
{
    Matrix result;
    result.m[1][1] = change.mirrors() ? -size : size; // the other axes are parameters of the surface
    return result;
}

// ---- Clusters of this model that others hold, and clusters of others that this model holds

// Calls visit(holder, matrix) for each model that holds the centre of a cluster of `held`
template <class Visit>
static void eachHold(const __VN_Elem *held, const Visit &visit)
{
    vn_anyRelated(vn_currentDict(), held, chapters::models,
                  [&](const __VN_Elem *holder, const VN_ARelation &rel, int) {
                      if (rel.id == VN_REL_CLUSTER_CENTRE_MATRIX && rel.data)
                          visit(holder, static_cast<VN_ClusCtrData *>(rel.data)->matrix);
                      return false;
                  });
}

static void heldClustersFollow(__VN_Model *model, const Matrix &change)
{
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem = vn_elementOf(model);
    if (!elem)
        return;

    eachHold(elem, [&](const __VN_Elem *, float(&matrix)[4][4]) {
        VN_matrixCopy((change.inverse() * Matrix(matrix)).m, matrix);
    });
    std::set<const __VN_Elem *> others;
    for (const VN_ARelation &rel : vn_relations(elem->backward))
        if (rel.id == VN_REL_CLUSTER_CENTRE_MATRIX && rel.chapter == chapters::models)
            others.insert(vn_elementAt(dict, rel));
    for (const __VN_Elem *other : others)
        if (other)
            eachHold(other, [&](const __VN_Elem *holder, float(&matrix)[4][4]) {
                if (holder == elem)
                    VN_matrixCopy((Matrix(matrix) * change).m, matrix);
            });
}

// ---- Skeletons that are children of their skin, with their rest pose

static bool skeletonFollows(__VN_Model *skin, const Matrix &change, bool apply)
{
    if (skin->envRole != VN_ENV_GLOBAL || !VN_mainGlobEnv(skin))
        return true;
    const float size = change.uniformSize();
    if (!(size > 0) || change.mirrors())
        return false;
    for (__VN_Model *root = apply ? skin->son : nullptr; root; root = root->brother) {
        if ((root->envRole != VN_ENV_ROOT_CHAIN && root->envRole != VN_ENV_ROOT_GLOBAL) || !root->envRest)
            continue;
        envsrt &rest = *root->envRest;
        Matrix turn;
        VN_matrixXyzRotation(&rest.rotation, turn.m);
        for (int i = 0; i < 3; ++i) {
            VN_Vector axis = turn.row(i);
            VN_vectorMultiplyMatrix(&axis, change.m, &axis, 1);
            turn.setRow(i, (axis - change.row(3)) * (1 / size));
        }
        VN_matrixExtractXyzRotation(turn.m, &rest.rotation);
        VN_vectorMultiplyMatrix(&rest.translation, change.m, &rest.translation, 1);
        rest.scaling = rest.scaling * size;
    }
    return true;
}

// ---- Live trims have the points of their source, but their own axes

static const __VN_Model *liveTrimOf(__VN_Model *source)
{
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem =
        dict && source->type == VN_MODELTYPE_NURBS_SURFACE ? vn_elementOf(source) : nullptr;
    if (elem)
        for (const VN_ARelation &rel : vn_relations(elem->backward)) {
            const __VN_Elem *trimmed =
                rel.id == VN_REL_TRIM_OR_PROJECTION ? vn_elementAt(dict, rel) : nullptr;
            if (trimmed)
                return vn_modelOf(trimmed);
        }
    return nullptr;
}

// ---- Everything together

static std::string ofModel(const std::string &what, const __VN_Model *model)
{
    return what + " of \"" + (model->name ? model->name : "") + "\"";
}

// Transforms all followers if `apply` is set. Returns the first that can't follow, or an empty text
static std::string follow(__VN_Model *model, const Matrix &change, bool apply)
{
    std::string cantFollow;
    const auto check = [&](bool follows, const auto &name) {
        if (!follows && cantFollow.empty())
            cantFollow = name();
    };
    const Matrix back = change.inverse();
    for (const int branch : {0, 1}) {
        check(latticesFollow(model, branch, change, apply), [=] { return ofModel("the lattice", model); });
        check(
            fittingFollows(model, branch, branch ? model->branchSplFit : model->nodeSplFit, back, {}, apply),
            [=] { return ofModel("the curve deformation", model); });
        check(fittingFollows(model, branch, branch ? model->branchPtchFit : model->nodePtchFit, back, {},
                             apply),
              [=] { return ofModel("the surface deformation", model); });
    }
    for (const VN_WaveLink *link = model->waves; link; link = link->next)
        check(waveFollows(link->wave, change, apply),
              [=] { return std::string("the wave \"") + (link->wave->name ? link->wave->name : "") + "\""; });

    check(skeletonFollows(model, change, apply), [=] { return ofModel("the envelope", model); });
    const __VN_Model *trimmed = liveTrimOf(model);
    check(!trimmed, [=] { return ofModel("the construction", trimmed); });

    if (const float size = change.uniformSize(); mayCarry(model))
        eachFollower(model, [&](__VN_Model *follower, int branch, auto *fitting, const __VN_Model *carrier) {
            check(size > 0 && fittingFollows(follower, branch, fitting, {},
                                             changeOn(carrier, fitting, change, size), apply),
                  [=] { return ofModel("the deformation", follower); });
        });
    if (apply)
        heldClustersFollow(model, change);
    return cantFollow;
}

static std::string whatCantFollow(__VN_Model *model, const Matrix &change)
{
    return change.isNear({}) ? "" : follow(model, change, /*apply=*/false);
}

void vn_followPoints(__VN_Model *model, const float change[4][4])
{
    follow(model, Matrix(change), /*apply=*/true);
}

void vn_saveFollowers(__VN_GrafNode *node)
{
    VN_GrafList *list = vn_currentGrafList();
    __VN_Model *model = vn_modelOf(node);
    if (model->nodeLat || model->branchLat || model->nodeSplFit || model->branchSplFit ||
        model->nodePtchFit || model->branchPtchFit)
        vn_modelSaveHistoryDeformers(node);
    for (const VN_WaveLink *link = model->waves; link; link = link->next)
        vn_waveSaveHistory(VN_findGlData(list, link->wave, VN_GRAF_WAVE));
    if (mayCarry(model))
        eachFollower(model, [=](__VN_Model *follower, int, const auto *, const __VN_Model *) {
            vn_modelSaveHistoryDeformers(VN_findGlData(list, follower, VN_GRAF_MODEL));
        });
}

// The transform of the points in a freeze. It is found by freezing a bare copy of the model's record.
static Matrix changeBy(void (*freeze)(__VN_Model *), const __VN_Model *model)
{
    __VN_Model alone = vn_bareModel(*model);
    alone.latdep = &alone;
    freeze(&alone);
    return Matrix(model->gmat) * Matrix(alone.gmat).inverse();
}

std::string vn_cantFollowFreeze(__VN_Model *model, void (*freeze)(__VN_Model *))
{
    const Matrix change = changeBy(freeze, model);
    if (change.isNear({}))
        return "";
    if (const __VN_Model *icon = vn_cusEffectOn(model))
        return std::string("the effect \"") + (icon->name ? icon->name : "") + "\"";
    if (VN_quickStretchActive(model) && (change.moves() || !change.isAlongAxes()))
        return ofModel("the stretch", model);
    return whatCantFollow(model, change);
}

// Tests a general transform of each kind: odd angles, or a different scale for each axis
std::string vn_cantFollowCentre(__VN_Model *model, int attribute)
{
    Matrix change;
    if (attribute == VN_ATTR_MODEL_SCALING) {
        for (int i = 0; i < 3; ++i)
            change.m[i][i] = 1.1f + 0.1f * float(i);
    } else if (attribute == VN_ATTR_MODEL_ROTATION) {
        const VN_Vector angles = {0.3f, 0.5f, 0.7f};
        Matrix turn, size;
        VN_matrixXyzRotation(&angles, turn.m);
        VN_matrixScaling(&model->gscl, size.m);
        change = size * turn * size.inverse();
    } else {
        change.setRow(3, {1, 2, 3});
    }
    return whatCantFollow(model, change);
}
