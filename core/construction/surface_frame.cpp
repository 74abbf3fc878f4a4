/*
 * Computes the matrix between the world and the coordinate system in which a dependent surface or
 * curve is built, and keeps it fitting while models move, are regrouped or become animated. Two
 * functions are counterparts and must change together: setFrame stores such a matrix as `home`,
 * relative to the common ancestor, and matrixIntoFrame derives it again from `home` and the
 * ancestor's present matrix. During a rebuild, the sources' matrices are multiplied by it and then
 * restored. The other two classes record matrices or poses before a change and set the frames from
 * them afterwards, so world matrices must be up to date at both moments.
 */
#include "core/construction/surface_frame.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/anim/expression.h"
#include "core/anim/updlist.h"
#include "core/construction/extrusion.h"
#include "core/construction/four_sided.h"
#include "core/construction/live_surface.h"
#include "core/construction/revolution.h"
#include "core/construction/skinning.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/scaling_method.h"
#include "core/system/vector_operators.h"

// Each relation listed here needs its own case in frameOf, except the extracted curve, which is
// the default there. A relation added only here would have its data cast to the wrong type.
static constexpr VN_RelationType relationsWithFrame[] = {VN_REL_EXTRUDED_SURFACE, VN_REL_REVOLVED_SURFACE,
                                                         VN_REL_SKINNED_SURFACE, VN_REL_FOUR_SIDED_SURFACE,
                                                         VN_REL_EXTRACTED_CURVE};

static bool hasFrame(int relation)
{
    return std::find(std::begin(relationsWithFrame), std::end(relationsWithFrame), relation) !=
           std::end(relationsWithFrame);
}

static vn_SurfaceFrame *frameOf(const __VN_Elem *surface, int relation)
{
    // The number of groups is checked first because vn_surfaceData is only asked about elements
    // that have a geometry group. Null results are passed on, so callers must expect a surface
    // without a frame.
    void *data = surface && hasFrame(relation) && surface->forward.nbGroups > VN_RELGR_GEOM
                     ? vn_surfaceData(surface, relation)
                     : nullptr;
    if (!data)
        return nullptr;
    switch (relation) {
    case VN_REL_EXTRUDED_SURFACE:
        return &static_cast<__VN_ExtrusionData *>(data)->frame;
    case VN_REL_REVOLVED_SURFACE:
        return &static_cast<__VN_RevolutionData *>(data)->frame;
    case VN_REL_SKINNED_SURFACE:
        return &static_cast<__VN_SkinningData *>(data)->frame;
    case VN_REL_FOUR_SIDED_SURFACE:
        return &static_cast<__VN_FourSidedData *>(data)->frame;
    default:
        return &static_cast<__VN_ExtractData *>(data)->frame;
    }
}

// Returns the surface first, then its sources.
static std::vector<__VN_Model *> modelsOf(const __VN_Elem *surface, int relation)
{
    // Callers take models[0] as the surface and begin at 1 for its sources. A source that is
    // linked twice, or is the surface itself, isn't entered again.
    std::vector<__VN_Model *> models = {vn_modelOf(surface)};
    for (const __VN_Elem *elem :
         vn_relationTargets(vn_currentDict(), surface, VN_RELGR_GEOM, relation, chapters::models))
        if (__VN_Model *source = vn_modelOf(elem);
            source && std::find(models.begin(), models.end(), source) == models.end())
            models.push_back(source);
    return models;
}

// Returns the nearest common ancestor. Null: there is none.
static __VN_Model *groupOf(const std::vector<__VN_Model *> &models)
{
    __VN_Model *group = models[0];
    for (__VN_Model *model : models)
        group = VN_modelCommonAncestor(group, model);
    return group;
}

static __VN_Model *groupOf(const __VN_Elem *surface, int relation)
{
    return groupOf(modelsOf(surface, relation));
}

// Visits a frame once per relation, not once per source: a surface with three sources has three
// entries with the same id, and `last` skips the second and third. This relies on equal ids being
// adjacent.
template <class Visit>
static void eachFrame(const __VN_Elem *surface, Visit visit)
{
    int last = 0;
    if (surface && surface->data && surface->forward.nbGroups > VN_RELGR_GEOM)
        for (const VN_ARelation &one : vn_relations(surface->forward.groups[VN_RELGR_GEOM]))
            if (const int relation = one.id; relation != last && hasFrame(relation)) {
                last = relation;
                if (vn_SurfaceFrame *frame = frameOf(surface, relation))
                    visit(frame, relation);
            }
}

template <class Visit>
static void eachFrameOfScene(Visit visit)
{
    for (const __VN_Elem *elem : vn_liveElements(vn_elemdictChapter(vn_currentDict(), chapters::models)))
        eachFrame(elem, [&](vn_SurfaceFrame *frame, int relation) { visit(elem, frame, relation); });
}

// ---- The place of the frame

static bool isEqual(const float a[4][4], const float b[4][4])
{
    // Exact on purpose: a group that hasn't moved must be recognized without tolerance, so that
    // matrixIntoFrame can skip the inversion and its rounding errors.
    return std::equal(&a[0][0], &a[0][0] + 16, &b[0][0]);
}

// Whether the factors differ by more than the rounding of matrix products.
static bool isUneven(const VN_Vector &scaling)
{
    // The limit is relative to the x factor: with (2, 2, 2.1) it is 0.00002, and the difference of
    // 0.1 counts as uneven.
    const float least = 1e-5f * std::fabs(scaling.x);
    return std::fabs(scaling.x - scaling.y) > least || std::fabs(scaling.x - scaling.z) > least;
}

// Computes the matrix relative to the parent.
static void ownMatrix(const __VN_Model *model, float out[4][4])
{
    VN_matrixCopy(model->mrot, out);
    for (int axis = 0; axis < 3; ++axis)
        for (int i = 0; i < 3; ++i) {
            // The translation is in the last row, so matrices are multiplied with the child on the
            // left and its parent on the right. A scaling of (2, 1, 1) therefore doubles the first
            // row only.
            out[axis][i] *= (&model->scal.x)[axis];
            out[3][i] = (&model->trans.x)[i];
        }
}

// Models below a non-uniformly scaled one aren't sheared: a rotated surface is stretched along its own axes, and so is
// each of its curves. Computes the matrix by which the surface's shape must be changed to fit the curves. Returns false
// if it needn't be.
static bool compensation(const __VN_Model *surface, const __VN_Model *group, float out[4][4])
{
    // Considers the scaling of all ancestors up to and including the group, but not that of the
    // surface itself. Without a group the loop doesn't run and the result is false, which also
    // keeps the second loop below from climbing past the root.
    bool isStretched = false;
    for (const __VN_Model *each = surface; group && each != group; each = each->father)
        isStretched |= isUneven(each->father->gscl);
    float sheared[4][4], back[4][4];
    if (!isStretched || VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL ||
        !VN_matrixInverse(surface->gmat, back))
        return false;
    // `sheared` becomes the world matrix the surface would have if each matrix were simply
    // multiplied by its parent's. Multiplied by the inverse of the actual world matrix, it leaves
    // just the difference between the two ways of scaling.
    VN_matrixCopy(VN_identite, sheared);
    for (const __VN_Model *each = surface; each != group; each = each->father) {
        float own[4][4];
        ownMatrix(each, own);
        VN_matrixMultiply(sheared, own, sheared);
    }
    VN_matrixMultiply(sheared, group->gmat, sheared);
    VN_matrixMultiply(sheared, back, out);
    return true;
}

// Computes the matrix from the world into the frame, without rounding errors if the group hasn't moved. Returns false
// if the frame is the world.
static bool matrixIntoFrame(const vn_SurfaceFrame &frame, const __VN_Model *surface, const __VN_Model *group,
                            float into[4][4])
{
    VN_matrixCopy(VN_identite, into);
    if (!frame.isSet)
        return false;
    // Without an ancestor to relate to, `home` is itself the matrix from the world into the frame,
    // just as setFrame stores it when the group is null.
    if (frame.isLoose || !group) {
        VN_matrixCopy(frame.home, into);
        return true;
    }
    float correction[4][4];
    const bool isMoved = !isEqual(group->gmat, frame.home),
               isCompensated = compensation(surface, group, correction);
    // Takes the group's motion out of the sources. If the group was at x = 0 when the frame was
    // set and is now at 5, the matrix shifts by -5: a source at 7 is at 2 in the frame, as before
    // the move.
    if (isMoved && !vn_matrixDifference(frame.home, group->gmat, into))
        return false;
    if (isCompensated)
        VN_matrixMultiply(into, correction, into);
    return isMoved || isCompensated;
}

// Stores `into` so that matrixIntoFrame returns it as long as the group stays where it is. The
// frame counts as attached afterwards; a caller that wants it loose must set isLoose after this
// call.
static void setFrame(vn_SurfaceFrame *frame, const __VN_Model *surface, const __VN_Model *group,
                     const float into[4][4])
{
    float correction[4][4], inverseCorrection[4][4];
    VN_matrixMultiply(group ? group->gmat : VN_identite, into, frame->home);
    // matrixIntoFrame multiplies by the correction at the end, so its inverse is put into `home`
    // here. Otherwise the correction would change the surface as soon as the frame is set.
    if (compensation(surface, group, correction) && VN_matrixInverse(correction, inverseCorrection))
        VN_matrixMultiply(frame->home, inverseCorrection, frame->home);
    // With a group the frame is set even if it coincides with the world, because it has to follow
    // the group later. Without one, an identity matrix means the world itself.
    frame->isSet = group || !VN_matrixEqual(into, VN_identite);
    frame->isLoose = 0;
}

// The sources are found through the relations, so these must exist before the call; otherwise the
// common ancestor would be computed from too few models.
void vn_surfaceFrameBegin(const __VN_Elem *surface, int relation)
{
    if (vn_SurfaceFrame *frame = frameOf(surface, relation))
        setFrame(frame, vn_modelOf(surface), groupOf(surface, relation), VN_identite);
}

static bool isAnyEvaluated(const __VN_Model *chainRoot)
{
    // Follows the chain down to the first part that is evaluated or is an effector, and this part
    // decides. An effector that isn't evaluated thus ends the search with false, whatever comes
    // below it.
    for (const __VN_Model *part = chainRoot; part; part = part->son)
        if (vn_modelIsEvaluated(part) || vn_modelIsEffector(part))
            return vn_modelIsEvaluated(part);
    return false;
}

// Whether nothing animates the model or its ancestors, by the last sorting of the scene's relations.
static bool isAtRest(__VN_Model *model)
{
    // For a part of a skeleton, the whole chain is asked, since the part can be moved without
    // being evaluated itself. The answer is only as recent as the last sorting; a null model is at
    // rest.
    for (; model; model = model->father)
        if (vn_modelIsEvaluated(model) || vn_cusEffectOn(model) ||
            (vn_modelIsSkeletonPart(model) && isAnyEvaluated(VN_skeChainRoot(model))))
            return false;
    return true;
}

static bool isUnattached(const vn_SurfaceFrame &frame)
{
    return !frame.isSet || frame.isLoose;
}

void vn_surfaceFrameNote(const __VN_Elem *surface, int relation)
{
    vn_SurfaceFrame *frame = frameOf(surface, relation);
    if (!frame)
        return;
    const bool isSorted = !vn_currentDict()->updList.dirty; // after a cycle, all models seem to be at rest
    __VN_Model *group = isSorted && isUnattached(*frame) ? groupOf(surface, relation) : nullptr;
    // Also clears the note for attached frames, for animated ancestors and after a failed sorting,
    // so that vn_surfaceFrameAttach never uses one from an earlier evaluation.
    frame->resting = group && isAtRest(group) ? group : nullptr;
    if (!frame->resting)
        return;
    // Computes the future `home` now, because the ancestor's matrix at rest can't be found once it
    // is animated. For a frame that is the world and an ancestor at x = 5, `rest` holds 5. If
    // animation then takes the ancestor to 8, the sources are shifted by -3, and the surface keeps
    // its shape.
    float into[4][4];
    vn_SurfaceFrame attached = {};
    matrixIntoFrame(*frame, vn_modelOf(surface), group, into);
    setFrame(&attached, vn_modelOf(surface), group, into);
    VN_matrixCopy(attached.home, frame->rest);
}

bool vn_surfaceFrameAttach(const __VN_Elem *surface, int relation)
{
    vn_SurfaceFrame *frame = frameOf(surface, relation);
    if (!frame || !frame->resting || !isUnattached(*frame))
        return true;
    __VN_Model *group = groupOf(surface, relation);
    // If the hierarchy has changed since the note, `rest` refers to another ancestor and can't be
    // used. The noted pointer is only compared, not followed.
    if (group != frame->resting)
        return true;
    VN_ElemDict *dict = vn_currentDict();
    // The command may have changed which models are animated.
    if (!VN_elemdictTopoSort(&VN_RD, dict, &dict->updList, VN_MAKE_LIST, VN_SORT_SCENE))
        return false;
    if (isAtRest(group))
        return true;
    // Uses the noted matrix, not the ancestor's present one, which the command may already have
    // changed.
    VN_matrixCopy(frame->rest, frame->home);
    frame->isSet = 1;
    frame->isLoose = 0;
    return true;
}

// ---- The sources

vn_SourcesInFrame::vn_SourcesInFrame(const VN_UpdNode *node)
{
    const __VN_Elem *surface = vn_elementAt(vn_currentDict(), *node);
    const vn_SurfaceFrame *frame = frameOf(surface, node->relation);
    if (!frame || !frame->isSet)
        return;
    const std::vector<__VN_Model *> models = modelsOf(surface, node->relation);
    float into[4][4];
    // If the frame is the world, `former` stays empty and the destructor has nothing to restore.
    if (!matrixIntoFrame(*frame, models[0], groupOf(models), into))
        return;

    // Several sources may share one placing model. Without the check, its matrix would be
    // multiplied twice, and the second entry would save the changed matrix, which the destructor
    // would then restore last.
    for (size_t i = 1; i < models.size(); ++i) {
        __VN_Model *placing = models[i]->latdep;
        if (std::any_of(former.begin(), former.end(),
                        [=](const FormerMatrix &each) { return each.model == placing; }))
            continue;
        former.push_back({placing, {}});
        VN_matrixCopy(placing->gmat, former.back().matrix);
        VN_matrixMultiply(placing->gmat, into, placing->gmat);
    }
}

vn_SourcesInFrame::~vn_SourcesInFrame()
{
    for (const FormerMatrix &each : former)
        VN_matrixCopy(each.matrix, each.model->gmat);
}

// ---- Changes of the hierarchy

vn_KeepSurfaceFrames::vn_KeepSurfaceFrames(__VN_Model *branch, Members members)
    : topThatMoves(members == STAY ? branch : nullptr)
{
    // `before` is only filled, and only read, if the descendants stay.
    if (topThatMoves)
        VN_matrixCopy(topThatMoves->gmat, before);
    // Notes each surface and relation once: a surface in the branch is found by its own relations,
    // and again through each source that is in the branch, too.
    const auto add = [this](const __VN_Elem *surface, int relation) {
        const vn_SurfaceFrame *frame = frameOf(surface, relation);
        if (!frame || std::any_of(frames.begin(), frames.end(), [=](const KeptFrame &each) {
                return each.surface == surface && each.relation == relation;
            }))
            return;
        frames.push_back({surface, relation, groupOf(surface, relation), {}});
        matrixIntoFrame(*frame, vn_modelOf(surface), frames.back().group, frames.back().into);
    };
    // Looks in both directions. A surface outside the branch can depend on a model inside it, and
    // its common ancestor may change as well when the branch is moved to another parent.
    for (__VN_Model *model = branch; model; model = VN_modelNextSon(branch, model)) {
        const __VN_Elem *elem = vn_elementOf(model);
        if (!elem)
            continue;
        for (const VN_ARelation &relation : vn_relations(elem->forward))
            if (hasFrame(relation.id))
                add(elem, relation.id);
        for (const VN_ARelation &relation : vn_relations(elem->backward))
            if (hasFrame(relation.id))
                add(vn_elementAt(vn_currentDict(), relation), relation.id);
    }
}

vn_KeepSurfaceFrames::~vn_KeepSurfaceFrames()
{
    // Runs after the change, so groups are computed anew, and relations that are gone are skipped.
    // With a new group, the same `into` is stored relative to that group: for a group at x = 8
    // instead of 5, `home` changes from 5 to 8, and the frame stays in place. The same is needed
    // if the group remains but was itself moved without its descendants.
    const bool hasTopMoved = topThatMoves && !isEqual(topThatMoves->gmat, before);
    for (const KeptFrame &each : frames)
        if (vn_SurfaceFrame *frame = frameOf(each.surface, each.relation))
            if (const __VN_Model *group = groupOf(each.surface, each.relation);
                group != each.group ||
                (group && group == topThatMoves && !isUnattached(*frame) && hasTopMoved))
                setFrame(frame, vn_modelOf(each.surface), group, each.into);
}

// ---- Surfaces moved together with their sources

static constexpr int attributes[] = {VN_ATTR_MODEL_SCALING, VN_ATTR_MODEL_ROTATION,
                                     VN_ATTR_MODEL_TRANSLATION};

// The order of the values must match `attributes`, the index in isChanged and the assignments in
// putBack.
vn_MoveSurfaceFrames::ModelPose vn_MoveSurfaceFrames::poseOf(__VN_Model *model)
{
    ModelPose pose = {model, {model->scal, model->vrot, model->trans}, {}};
    VN_matrixCopy(model->gmat, pose.world);
    return pose;
}

vn_MoveSurfaceFrames::vn_MoveSurfaceFrames(Keys ofObjects) : keys(ofObjects)
{
    eachFrameOfScene([this](const __VN_Elem *surface, const vn_SurfaceFrame *frame, int relation) {
        const std::vector<__VN_Model *> models = modelsOf(surface, relation);
        if (models.size() < 2)
            return;
        // A frame that isn't attached is measured from the world, so `group` is null for it. It
        // will be attached to the nearest ancestor when it moves along, but only if that one is at
        // rest; under an animated one it stays loose.
        __VN_Model *nearest = groupOf(models);
        const bool isLoose = nearest && isUnattached(*frame);
        const __VN_Model *group = isLoose ? nullptr : nearest;
        const __VN_Model *next = isLoose && isAtRest(nearest) ? nearest : group;
        Frame noted = {surface, relation, *frame, group, next, isLoose && !next, /*hasFollowed=*/false,
                       {},      {},       {},     {}};
        matrixIntoFrame(*frame, models[0], group, noted.into);
        // Collects everything whose motion can separate the models from the frame: each model and
        // its ancestors below the group, or up to the root if there is none. Shared ancestors
        // occur repeatedly, which doesn't matter, as the list is only searched.
        for (__VN_Model *model : models) {
            noted.made.push_back(poseOf(model));
            for (; model != group; model = model->father)
                noted.below.push_back(poseOf(model));
        }
        for (__VN_Model *part = models[0]; part; part = VN_modelNextSon(models[0], part))
            noted.branch.push_back(poseOf(part));
        frames.push_back(std::move(noted));
    });
}

bool vn_MoveSurfaceFrames::isChanged(const ModelPose &before, int value)
{
    const __VN_Model &model = *before.model;
    const VN_Vector &now = value == 0   ? model.scal
                           : value == 1 ? model.vrot
                                        : model.trans,
                    &then = before.values[value];
    return now.x != then.x || now.y != then.y || now.z != then.z;
}

bool vn_MoveSurfaceFrames::isMoved(const ModelPose &before)
{
    return isChanged(before, 0) || isChanged(before, 1) || isChanged(before, 2);
}

// Whether the next evaluation restores the old place. If keys have moved, paths and constraints have moved with them.
bool vn_MoveSurfaceFrames::willBeRestored(const ModelPose &before) const
{
    const __VN_Elem *elem = isMoved(before) ? vn_elementOf(before.model) : nullptr;
    if (!elem)
        return false;
    for (const VN_ARelation &relation : vn_relations(elem->forward)) {
        // 0 to 2 for scaling, rotation and translation, else 3. With STAY, a relation for the
        // translation restores a model that was shifted, but not one that was only rotated.
        const int value =
            int(std::find(std::begin(attributes), std::end(attributes), relation.id) - attributes);
        const bool isHeld = relation.id >= VN_REL_POSITION_LIMIT && relation.id <= VN_REL_EXPLICIT_PATH &&
                            relation.id != VN_REL_PARENT_LINK;
        // The order of the cases matters: formulas and custom effects restore the old place even
        // if the keys move along, so they are tested before MOVE rules out all others.
        if (relation.id == VN_REL_EXPRESSION_LINK
                ? vn_isDrivenByFormula(elem, VN_ATTR_MODEL_SCALING, VN_ATTR_MODEL_TRANSLATION)
            : relation.id == VN_REL_CUSTOM_EFFECT ? true
            : keys == MOVE                        ? false
            : value < 3                           ? isChanged(before, value)
                                                  : isHeld)
            return true;
    }
    return false;
}

// Whether the matrices are equal, apart from the rounding of products.
static bool isSame(const float a[4][4], const float b[4][4])
{
    constexpr float rounding = 1e-5f;
    // Starting at 1 gives matrices with small elements a tolerance of 0.00001. It grows with the
    // largest element: for a translation of 2000 it is 0.02.
    float largest = 1, difference = 0;
    for (int i = 0; i < 16; ++i) {
        const float one = a[i / 4][i % 4], other = b[i / 4][i % 4];
        largest = std::max({largest, std::fabs(one), std::fabs(other)});
        difference = std::max(difference, std::fabs(one - other));
    }
    return difference <= rounding * largest;
}

// Whether all have moved in the same way. back: from the new places to the old ones
bool vn_MoveSurfaceFrames::haveMovedAlike(const Frame &frame, float back[4][4])
{
    const ModelPose &surface = frame.made[0];
    if (!vn_matrixDifference(surface.world, surface.model->gmat, back))
        return false;
    // The surface's way back must lead each source to its old place, too. If the surface went from
    // 0 to 3, `back` shifts by -3: a source now at 13 that was at 10 passes, while one that stayed
    // at 10 would end at 7 and fails.
    return std::all_of(frame.made.begin() + 1, frame.made.end(), [=](const ModelPose &source) {
        float former[4][4];
        VN_matrixMultiply(source.model->gmat, back, former);
        return isSame(former, source.world);
    });
}

// Descendants are put back as well, since the command may have moved them individually. The values
// relative to the parents come first, then the matrices of the branch are updated from them.
void vn_MoveSurfaceFrames::putBack(const Frame &frame)
{
    for (const ModelPose &each : frame.branch) {
        each.model->scal = each.values[0];
        each.model->vrot = each.values[1];
        each.model->trans = each.values[2];
    }
    __VN_Model *surface = frame.made[0].model;
    vn_modelUpdateBranch(surface->father, surface);
}

void vn_MoveSurfaceFrames::follow()
{
    for (Frame &each : frames) {
        vn_SurfaceFrame *frame = frameOf(each.surface, each.relation);
        if (!frame)
            continue;
        // Each call starts from the poses and the frame noted at the beginning, not from the
        // previous step. If an object is dragged to 1 and then to 3, the frame is shifted by 3 in
        // all, not by 4; dragged back to the start, it has its old frame again.
        if (std::exchange(each.hasFollowed, false)) // vn_KeepSurfaceFrames may have placed it since
            *frame = each.before;
        if (std::none_of(each.below.begin(), each.below.end(), isMoved))
            continue;

        float back[4][4], into[4][4];
        const bool haveAllMovedAlike = haveMovedAlike(each, back);
        const bool isPermanent =
            std::none_of(each.below.begin(), each.below.end(),
                         [this](const ModelPose &before) { return willBeRestored(before); });
        if (haveAllMovedAlike && isPermanent) {
            // Leads from the new places to the old ones and from there into the old frame, so the
            // sources have the same coordinates in the frame as before and the surface keeps its
            // shape.
            VN_matrixMultiply(back, each.into, into);
            setFrame(frame, each.made[0].model, each.next, into);
            frame->isLoose = each.isLoose;
            each.hasFollowed = true;
        } else if (keys == STAY && isMoved(each.made[0]) &&
                   std::none_of(each.made.begin(), each.made.end(), [](const ModelPose &before) {
                       return isSame(before.model->gmat, before.world);
                   })) {
            // Here the motion was alike but isn't permanent, as the branch above would have been
            // taken otherwise. If several surfaces are affected, the last one is kept for
            // leftBehind.
            if (haveAllMovedAlike)
                leftSurface = each.made[0].model;
            putBack(each);
        }
    }
}
