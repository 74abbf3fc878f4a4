// Computes the global values of models from their local ones, and local values that keep a model's place in the world.

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <optional>
#include <vector>

#include "core/anim/expression.h"
#include "core/anim/updlist/resting.h"
#include "core/construction/surface_frame.h"
#include "core/database/settings.h"
#include "core/deform/cluster.h"
#include "core/deform/fitting.h"
#include "core/deform/follow_points.h"
#include "core/deform/metaball.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/classic_scaling.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/scaling.h"
#include "core/model/transform.h"
#include "core/model/transform/turn_back.h"
#include "core/system/matrix.h"
#include "core/system/process.h"
#include "core/system/scaling_method.h"

// Computes in two directions. Downwards, a model's rotation, scaling, position and matrix in the
// world follow from its local values and its father's world values, so fathers are placed before
// their sons. Backwards, new local values are derived that keep sons, points or the model itself
// in place when the model or its father changes. An edit changes local values while the old world
// values are still stored, compensates by comparing old and new, and only then updates the branch.
// Marks in the flags tell models further down what moves above them.
static constexpr float SMALLEST_SCALING = 1e-5f;

static bool classicScaling()
{
    return VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL;
}

// The rows of the rotation, each multiplied by the scaling of its axis, with the position below them.
static void makePlacementMatrix(const VN_Vector &scaling, const float rotation[4][4],
                                const VN_Vector &position, float out[4][4])
{
    const float factors[3] = {scaling.x, scaling.y, scaling.z};
    for (int row = 0; row < 3; ++row) {
        // Vectors are rows and stand on the left, so the factor of a row stretches the model's own
        // axis before it is turned. A scaling of (2, 1, 1) doubles only the first row.
        for (int column = 0; column < 3; ++column)
            out[row][column] = rotation[row][column] * factors[row];
        out[row][3] = 0.0f;
    }

    out[3][0] = position.x;
    out[3][1] = position.y;
    out[3][2] = position.z;
    out[3][3] = 1.0f;
}

// Leaves out the father, so gmat then holds the local placement. The rotation is read from mrot,
// which has to match vrot beforehand.
void VN_modelUpdateMatrix(__VN_Model *model)
{
    makePlacementMatrix(model->scal, model->mrot, model->trans, model->gmat);
}

// ---- Down the hierarchy

static void inherit(const __VN_Model *father, __VN_Model *model)
{
    model->hscl = {1.0f, 1.0f, 1.0f};
    model->htrs = {0.0f, 0.0f, 0.0f};
    if (father) {
        // With classic scaling hscl stays 1, since the father's scaling arrives through the
        // product with his whole matrix.
        if (!classicScaling())
            model->hscl = father->gscl;
        model->htrs = father->gtrs;
    }
    VN_matrixCopy(father ? father->grot : VN_identite, model->hrot);
}

// Whether the scaling has changed more along one axis than along another. Models don't shear, so rotated sons are then
// scaled along their own axes, and move against their father's space.
static bool stretches(const VN_Vector &before, const VN_Vector &after)
{
    // Compares ratios without dividing, so zeros do no harm. From (1, 1, 1) to (2, 2, 2) the
    // products are equal; to (2, 1, 1) they are 1 and 2, which is a stretch.
    return before.x * after.y != before.y * after.x || before.x * after.z != before.z * after.x;
}

static void placeWithDefaultScaling(const __VN_Model *father, __VN_Model *model)
{
    const VN_Vector before = model->gscl;
    model->gscl = vn_scaleTimes(model->hscl, model->scal);
    // Tells geometryStaysBehind that models below may shift within this one's space although they
    // move with it.
    if (stretches(before, model->gscl))
        model->flags |= VN_MARK_INSIDE_MOVED;

    // An effector that turns by itself takes its local rotation as the one in the world, but still
    // inherits scaling and position.
    if (vn_effectorTurnsByItself(father, model))
        VN_matrixCopy(model->mrot, model->grot);
    else
        VN_matrixMultiplySub3(model->mrot, model->hrot, model->grot);

    // The position goes through the father's full matrix: (1, 0, 0) under an unturned father at
    // (10, 0, 0) with scaling 2 lands at (12, 0, 0). For a root it is the translation itself.
    model->gtrs = model->trans;
    if (father)
        VN_vectorMultiplyMatrix(&model->trans, father->gmat, &model->gtrs, 1);

    makePlacementMatrix(model->gscl, model->grot, model->gtrs, model->gmat);
}

static void placeWithClassicScaling(__VN_Model *father, __VN_Model *model)
{
    // grot stays a pure rotation while gmat becomes the full product with the father's matrix, so
    // the two need not agree if he is scaled unevenly.
    VN_matrixMultiplySub3(model->mrot, model->hrot, model->grot);

    makePlacementMatrix(model->scal, model->mrot, model->trans, model->gmat);
    if (father)
        VN_matrixMultiply(model->gmat, father->gmat, model->gmat);
    model->gtrs = {model->gmat[3][0], model->gmat[3][1], model->gmat[3][2]};

    if (father && !vn_modelIsSkeletonPart(father) && !vn_modelIsSkeletonPart(model) &&
        (model->flags & VN_MARK_COMPENSATED))
        VN_modelCompensateLocalCoord(father, model);

    // The matrix may shear, but instances, copies and parenting still need a scaling.
    VN_matrixExtractScaling(model->gmat, &model->gscl);
    // Comes after the extraction, because the matrix of such an effector is rebuilt from gscl
    // without the inherited rotation.
    if (vn_effectorTurnsByItself(father, model)) {
        VN_matrixCopy(model->mrot, model->grot);
        makePlacementMatrix(model->gscl, model->grot, model->gtrs, model->gmat);
    }
}

static void touchMetaSystem(__VN_Model *model)
{
    if (model->flags & VN_MARK_SHARES_GEOMETRY)
        return; // the metaball belongs to the master and hasn't moved

    auto *ball = static_cast<VN_Metaball *>(model->definition);
    __VN_Model *system = ball ? VN_metaballGetParentSystem(ball) : nullptr;
    // A system that is still marked moves along with this ball, so the arrangement of its balls
    // stays as it was.
    if (system && !(system->flags & VN_MARK_UPDATING))
        VN_metaballTouch(ball, /*system=*/nullptr);
}

// Whether a curve or surface deformation holds the geometry, which then doesn't follow the model.
static bool liesOnAnother(const __VN_Model *model)
{
    const auto acts = [](const auto *fitting) { return fitting && fitting->active; };
    bool lies = acts(model->nodeSplFit) || acts(model->nodePtchFit);
    // Branch deformers count from the model up to and including latdep, as the loop ends only
    // after testing it. Node deformers count only on the model itself.
    for (const __VN_Model *node = model; node && !lies; node = node->father) {
        lies = acts(node->branchSplFit) || acts(node->branchPtchFit);
        if (node == model->latdep)
            break;
    }
    return lies;
}

// Whether the geometry has to be deformed again because it doesn't follow the model. If a branch deformer of an
// ancestor keeps it in the ancestor's space, it is only still right if the ancestor moves with all its descendants.
static bool geometryStaysBehind(const __VN_Model *model)
{
    if (model->role == VN_ALGO_RESTORING || !model->latdep)
        return false;
    // The comparison holds only if latdep is being updated and nothing inside it has shifted. With
    // both marks set, or without VN_MARK_UPDATING, the geometry has to be deformed again.
    if (!liesOnAnother(model) &&
        (model->latdep == model ||
         (model->latdep->flags & (VN_MARK_UPDATING | VN_MARK_INSIDE_MOVED)) == VN_MARK_UPDATING))
        return false;

    return !(VN_glbAnim.evaluating && vn_modelIsSkin(model));
}

// fatherInverse: inverse of the father's gmat, or null for a root
static void updateOne(__VN_Model *father, __VN_Model *model, const float (*fatherInverse)[4])
{
    model->flags |= VN_MARK_UPDATING;
    if (model->type == VN_MODELTYPE_METABALL)
        touchMetaSystem(model);

    inherit(father, model);
    VN_matrixXyzRotation(&model->vrot, model->mrot);
    // A scaling of 0 would make the matrix singular, and sons could no longer be converted into
    // this model's space. The corrected value is stored in the model, so later divisions can rely
    // on it too.
    for (float *scaling : {&model->scal.x, &model->scal.y, &model->scal.z})
        *scaling = vn_keepFromZero(*scaling, SMALLEST_SCALING);

    if (classicScaling()) {
        VN_modelUpdateCScalingInfo(father, model, /*recurse=*/0);
        placeWithClassicScaling(father, model);
    } else {
        placeWithDefaultScaling(father, model);
    }

    // Computed back from the world matrices and not from the local values, so that it also holds
    // for an effector that turns by itself.
    if (!(VN_viewerUpdOpt & VN_UPDOPT_WITHOUT_LMAT)) {
        if (fatherInverse)
            VN_matrixMultiply(model->gmat, fatherInverse, model->lmat);
        else
            VN_matrixCopy(model->gmat, model->lmat);
    }

    if (geometryStaysBehind(model))
        VN_modelReadjustDefinition(model);
}

// Updates a model and, if `withBrothers` is set, its later brothers, which share the inverse of their father's
// matrix.
static void updateBrothers(__VN_Model *father, __VN_Model *model, bool withBrothers)
{
    float inverse[4][4];
    VN_matrixCopy(VN_identite, inverse);
    // Without lmat nobody reads the inverse, so its cost is spared.
    if (father && !(VN_viewerUpdOpt & VN_UPDOPT_WITHOUT_LMAT))
        vn_placementInverse(father->gmat, inverse);

    for (; model; model = withBrothers ? model->brother : nullptr)
        updateOne(father, model, father ? inverse : nullptr);
}

// recurse: also updates all models below
static void updateAll(__VN_Model *father, __VN_Model *model, bool recurse, bool withBrothers)
{
    updateBrothers(father, model, withBrothers);

    // A model keeps its marks until its branch is updated, so that the models below know that it moves too.
    const uint32_t marks = recurse ? VN_MARK_UPDATING | VN_MARK_INSIDE_MOVED : VN_MARK_UPDATING;
    // Counts the steps below the starting model. If A has the sons B and C, both are placed
    // together at level 1; the walk then visits B, goes on to its brother C and climbs back to A,
    // where level is 0 again.
    int level = 0;
    while (model) {
        if (recurse && model->son) {
            updateBrothers(model, model->son, /*withBrothers=*/true);
            model = model->son;
            ++level;
            continue;
        }

        __VN_Model *next = nullptr;
        while (!next) {
            // Reached only when the models below are done, both for a leaf and while climbing.
            model->flags &= ~marks;
            if (level > 0 || withBrothers)
                next = model->brother;
            // At level 0 the climb has to stop, since the father of the starting model isn't part
            // of this update.
            if (next || level == 0)
                break;
            model = model->father;
            --level;
        }
        model = next;
    }
}

void VN_modelUpdateSonState(__VN_Model *father, __VN_Model *model, int recurse)
{
    // Without the option, the later brothers are updated as well: some callers change several and update only the
    // first.
    const bool withBrothers = recurse && !(VN_viewerUpdOpt & VN_UPDOPT_OWN_SUBTREE);
    updateAll(father, model, recurse != 0, withBrothers);
}

// Leaves the brothers alone whatever VN_viewerUpdOpt says, unlike VN_modelUpdateSonState.
void vn_modelUpdateBranch(__VN_Model *father, __VN_Model *model)
{
    updateAll(father, model, /*recurse=*/true, /*withBrothers=*/false);
}

// ---- Keeping children and points in place

static void compensateSonClassic(__VN_Model *father, __VN_Model *son, const float inverse[4][4])
{
    float under[4][4];
    // The son's gmat is still the one from before the change, while the inverse belongs to the
    // father's new place. Their product is therefore the local placement that leaves the son where
    // it was.
    VN_matrixMultiply(son->gmat, inverse, under);

    VN_Vector scaling, angles = son->vrot, translation;
    VN_matrixExtractTransformations(under, &scaling, &angles, &translation);
    son->scal = scaling;
    if (!vn_effectorTurnsByItself(father, son)) {
        son->vrot = angles;
        VN_matrixXyzRotation(&son->vrot, son->mrot);
    }
    // With hierarchyManip the translation is kept, so the son's origin goes along with its father
    // while scaling and rotation are still compensated.
    if (!VN_glbManip.hierarchyManip)
        son->trans = translation;

    if (!vn_modelIsSkeletonPart(father) && !vn_modelIsSkeletonPart(son))
        VN_modelCompensateAngle(under, son);
}

static void compensateSonDefault(__VN_Model *father, __VN_Model *son, const float inverse[4][4])
{
    // The son's gscl is the old one, the father's already the new one. A son of world scaling 6
    // under a father who now has 3 gets 2.
    son->scal = vn_scaleOver(son->gscl, father->gscl, 1e-4f);

    if (!vn_effectorTurnsByItself(father, son)) {
        float back[4][4];
        VN_matrixCopy(VN_identite, back);
        VN_matrixInverse(father->grot, back);
        VN_matrixMultiplySub3(son->grot, back, son->mrot);
        VN_matrixExtractXyzRotation(son->mrot, &son->vrot);
    }

    if (!VN_glbManip.hierarchyManip)
        VN_vectorMultiplyMatrix(&son->gtrs, inverse, &son->trans, 1);
}

// Possible only during a manipulation of the hierarchy, and only for a son that is found in the
// current list and selected as a single node. Others are compensated.
bool vn_followsFather(__VN_Model *son)
{
    if (!VN_glbManip.hierarchyManip)
        return false;

    const __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), son, VN_GRAF_MODEL);
    return node && node->selected == VN_SELECTED_NODE;
}

// Keeps the sons in place. Selected sons that follow their father go into `followers`, since their own sons have to
// stay.
static void compensateSons(__VN_Model *model, const float inverse[4][4], std::vector<__VN_Model *> &followers)
{
    model->flags |= VN_MARK_INSIDE_MOVED;
    for (__VN_Model *son = model->son; son; son = son->brother)
        son->flags |= VN_MARK_COMPENSATED;
    // Needs a pass of its own, because a path can be a brother that comes later and would be
    // marked again. A son that serves as a path loses the mark, keeps its local values and so
    // moves with the father.
    for (__VN_Model *son = model->son; son; son = son->brother)
        if (son->path)
            son->path->flags &= ~uint32_t(VN_MARK_COMPENSATED);

    for (__VN_Model *son = model->son; son; son = son->brother) {
        if (vn_followsFather(son))
            followers.push_back(son);
        else if (!(son->flags & VN_MARK_COMPENSATED))
            continue;
        else if (classicScaling())
            compensateSonClassic(model, son, inverse);
        else
            compensateSonDefault(model, son, inverse);
    }
}

// The space of the model's points and sons: two matrices and a vector
static std::array<float, 35> placeInWorld(const __VN_Model *model)
{
    // 16 + 16 + 3 floats. The matrix alone wouldn't do, since sons also depend on grot and gscl: a
    // half turn about z and a scaling of (-1, -1, 1) give the same gmat.
    std::array<float, 35> placement;
    float *end = std::copy_n(&model->gmat[0][0], 16, placement.begin());
    end = std::copy_n(&model->grot[0][0], 16, end);
    std::copy_n(&model->gscl.x, 3, end);
    return placement;
}

static void compensateOne(__VN_Model *model, VN_SelectMode mode, int compensate,
                          std::vector<__VN_Model *> &followers)
{
    float before[4][4], inverse[4][4];
    VN_matrixCopy(model->gmat, before);
    const auto former = placeInWorld(model);
    std::optional<vn_KeepSurfaceFrames> frames;
    // A deque builds its elements in place and doesn't move them when it grows at the end. They
    // live until the function returns, after the sons have been compensated.
    std::deque<vn_ShownPlacement> sons;
    if (mode == VN_ONLY_NODE) {
        frames.emplace(model, vn_KeepSurfaceFrames::STAY);
        for (__VN_Model *son = model->son; son; son = son->brother)
            sons.emplace_back(son);
    }
    // Only this model may be updated here. The sons have to keep their old world values, from
    // which compensateSons computes their new local ones.
    VN_modelUpdateSonState(model->father, model, VN_MODEL_ALONE);
    if (placeInWorld(model) == former)
        return; // nothing has moved, and computing would only add rounding errors
    vn_worldToPlacement(model->gmat, inverse);

    if (compensate) {
        float change[4][4];
        // Takes points from the old local space to the new one through the world. If the model
        // goes from x = 2 to x = 5, the change is -3: a point at 1, in the world at 3, becomes -2,
        // which is again at 3.
        VN_matrixMultiply(before, inverse, change);
        vn_followPoints(model, change);
        VN_modelMultiplyDefinition(model, change);
        if (model->klusters)
            VN_clustersApplyTransformation(model, change);
        // A negative determinant means that the points were mirrored, which turns the surface
        // inside out.
        if (VN_matrixDeterminant3(change) < 0)
            vn_modelTurnOutwards(model);
        VN_modelComputeBounding(model);
    }

    if (mode == VN_ONLY_NODE)
        compensateSons(model, inverse, followers);
}

void VN_modelCompensateMatrix(__VN_Model *model, VN_SelectMode mode, int compensate)
{
    // A whole branch without compensation simply moves, and nothing has to be kept in place.
    if (!model || (mode != VN_ONLY_NODE && !compensate))
        return;

    std::vector<__VN_Model *> followers;
    compensateOne(model, mode, compensate, followers);
    // Goes by index because compensateOne can append to the list while the loop runs, which would
    // invalidate iterators. A follower is appended only after its father has been updated, so the
    // father's world values are ready for it.
    for (size_t i = 0; i < followers.size(); ++i) {
        __VN_Model *follower = followers[i];
        compensateOne(follower, VN_ONLY_NODE, compensate, followers);
    }
}

void vn_modelEndEdit(__VN_Model *model, VN_SelectMode mode, int compensate, bool isFollowed)
{
    if (mode == VN_ONLY_NODE || compensate)
        vn_exprShowEdited(model);
    // If isFollowed is set, sons and points go along and only the update below is needed.
    if (!isFollowed)
        VN_modelCompensateMatrix(model, mode, compensate);
    // Has to come last, because compensation needs the world values that the sons had before the
    // edit.
    vn_modelUpdateBranch(model->father, model);
}

// ---- Changing the father

void VN_modelCompensateParentingMatrix(__VN_Model *model, __VN_Model *father)
{
    // The model's local values are taken as its placement in the world, as for a root, and
    // rewritten relative to the new father. Changing the link between the two is left to the
    // caller.
    const vn_ShownPlacement shown(model, father);
    VN_Vector scaling = father->gscl, angles = father->vrot, translation;
    float turn[4][4], back[4][4];
    // With classic scaling the father's matrix can shear, so scaling and rotation are both
    // extracted from it to fit together.
    if (classicScaling()) {
        VN_matrixExtractTransformations(father->gmat, &scaling, &angles, &translation);
        VN_matrixXyzRotation(&angles, turn);
    } else {
        VN_matrixCopy(father->grot, turn);
    }

    // Not zero, since each scaling is kept above a floor.
    model->scal = {model->scal.x / scaling.x, model->scal.y / scaling.y, model->scal.z / scaling.z};

    VN_matrixCopy(VN_identite, back);
    VN_matrixInverse(turn, back);
    VN_matrixMultiplySub3(model->mrot, back, model->mrot);
    VN_matrixExtractXyzRotation(model->mrot, &model->vrot);

    // Reverses the way a position is placed: 12 under an unturned father at 10 with scaling 2
    // becomes 1.
    vn_worldToPlacement(father->gmat, back);
    const VN_Vector former = model->trans;
    VN_vectorMultiplyMatrix(&model->trans, back, &model->trans, 1);
    vn_restChangeFather(model, former, back);
}

void VN_modelCompensateCuttingMatrix(__VN_Model *model, __VN_Model *father)
{
    const vn_ShownPlacement shown(model, /*newFather=*/nullptr);
    const VN_Vector former = model->trans;
    // The classic way reads the model's own gmat, which has to be up to date. The other combines
    // the local values with the world values of the father that the model leaves.
    if (classicScaling()) {
        VN_matrixExtractTransformations(model->gmat, &model->scal, &model->vrot, &model->trans);
        VN_matrixXyzRotation(&model->vrot, model->mrot);
    } else {
        model->scal = vn_scaleTimes(model->scal, father->gscl);
        VN_matrixMultiplySub3(model->mrot, father->grot, model->mrot);
        VN_matrixExtractXyzRotation(model->mrot, &model->vrot);
        VN_vectorMultiplyMatrix(&model->trans, father->gmat, &model->trans, 1);
    }
    // The father's matrix leads from his space into the world; for parenting, the inverse is
    // passed instead.
    vn_restChangeFather(model, former, father->gmat);
}

// ---- Setting all local values from a matrix

static bool hasMoved(const VN_Vector &before, const VN_Vector &after)
{
    // Written as a negation so that a NaN counts as moved, since comparisons with it are false.
    return !(std::fabs(after.x - before.x) <= 1e-4f && std::fabs(after.y - before.y) <= 1e-4f &&
             std::fabs(after.z - before.z) <= 1e-4f);
}

VN_Vector vn_classicScalingUnder(const __VN_Model *father, const VN_Vector &scaling)
{
    float size[4][4], inverse[4][4];
    VN_matrixScaling(&scaling, size);
    vn_worldToPlacement(father->gmat, inverse);
    // The father's rotation takes part, so a division axis by axis wouldn't be enough. Under an
    // unturned father with scaling 2, a scaling of 6 gives 3.
    VN_matrixMultiply(size, inverse, size);

    VN_Vector result;
    VN_matrixExtractScaling(size, &result);
    return result;
}

static VN_Vector scalingUnder(const __VN_Model *father, const VN_Vector &scaling, bool relative)
{
    if (!classicScaling())
        return vn_scaleOver(scaling, father->gscl, SMALLEST_SCALING);

    // A relative scaling is already local here: hscl is 1 with classic scaling, so the caller's
    // product holds nothing of the father.
    return relative ? scaling : vn_classicScalingUnder(father, scaling);
}

void VN_modelTransformationMatrix(__VN_Model *model, const float matrix[4][4], int local, VN_SelectMode mode,
                                  int compensate, int relative)
{
    if (!model)
        return;

    const VN_Vector oldScaling = model->scal, oldRotation = model->vrot, oldTranslation = model->trans;
    VN_Vector scaling, position;
    float rotation[4][4];
    VN_matrixExtractTransformations2(matrix, &scaling, rotation, &position);

    // Adds the change to the present placement in the world.
    if (relative) {
        // With default scaling this gives the scaling in the world, and the father's share is
        // divided out again below. A factor of 2 on a local 1.5 under a father with 4 is 12, and
        // 12 / 4 sets 3.
        scaling = vn_scaleTimes(vn_scaleTimes(scaling, model->scal), model->hscl);
        if (local) {
            VN_matrixMultiply(rotation, model->grot, rotation);
            VN_vectorMultiplyMatrix(&position, rotation, &position, 1);
        } else {
            VN_matrixMultiply(model->grot, rotation, rotation);
        }
        position = {position.x + model->gtrs.x, position.y + model->gtrs.y, position.z + model->gtrs.z};
        // From here on the values are in the world, even if the change was given in local space,
        // so they must be converted for the father.
        local = 0;
    }

    const bool isEffector = model->role == VN_ALGO_EFFECTOR;
    VN_Vector translation = position;
    if (!local && model->father) {
        const __VN_Model *father = model->father;
        scaling = scalingUnder(father, scaling, relative);

        float back[4][4];
        VN_matrixTranspose(father->grot, back);
        VN_matrixMultiplySub3(rotation, back, rotation);

        vn_worldToPlacement(father->gmat, back);
        VN_vectorMultiplyMatrix(&position, back, &translation, 1);
    }

    model->scal = scaling;
    // Starting from zeros makes the angles depend on the matrix alone and not on the former ones.
    model->vrot = {0.0f, 0.0f, 0.0f};
    VN_matrixExtractXyzRotation(rotation, &model->vrot);
    if (!isEffector) {
        model->trans = translation;
    } else if (model->invKin) {
        // The chain moves its effector to the goal at the next evaluation.
        if (local)
            position = {position.x + model->htrs.x, position.y + model->htrs.y, position.z + model->htrs.z};
        model->invKin->goal = position;
        model->invKin->goalState = VN_IKGOAL_SET;
    }

    // Only a difference above 1e-4 on some axis counts, so rounding from extracting the values
    // again doesn't mark a component as changed.
    if (hasMoved(oldScaling, model->scal))
        vn_modelMarkChanged(model, VN_CHANGED_SCALING);
    if (hasMoved(oldRotation, model->vrot))
        vn_modelMarkChanged(model, VN_CHANGED_ROTATION);
    if (hasMoved(oldTranslation, model->trans))
        vn_modelMarkChanged(model, VN_CHANGED_TRANSLATION);

    // A joint skips compensation, so its sons and points follow it even in VN_ONLY_NODE mode.
    vn_modelEndEdit(model, mode, compensate, model->type == VN_MODELTYPE_JOINT);
}

void VN_updateScalingMethod(int)
{
    const VN_GrafList *list = vn_currentGrafList();
    // The stored world values depend on the scaling method, so whole trees are computed again.
    // Each model in the list is treated as a root, hence the null father.
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (node->type == VN_GRAF_MODEL && node->data)
            VN_modelUpdateSonState(nullptr, vn_modelOf(node), VN_WITH_SUBTREE);
}
