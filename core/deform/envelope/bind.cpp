// Binds skins to skeletons: joints get their records, and points are assigned to joints.

#include "core/deform/envelope/bind.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>
#include <vector>

#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/deform/envelope/bone_motion.h"
#include "core/deform/envelope/bounds.h"
#include "core/deform/envelope/pose.h"
#include "core/deform/envelope/records.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/control_points.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/history/skin_colours.h"
#include "core/model/transform.h"
#include "core/system/errors.h"
#include "core/system/parallel.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"

// As the number of levels in a Binding, it lets bind descend to the end of the branch.
static constexpr int ALL_LEVELS = std::numeric_limits<int>::max();
// This is the size of the blocks in assignPoints and also the divisor that finds the result of a
// block, so both uses need the same value.
static constexpr int POINTS_AT_ONCE = 2048;

int32_t VN_AssgnJntsDefNb = 2;

// ---- Colours that distinguish the joints

// Colours a model, and returns the colour for its children
static int paint(__VN_Model *model, int colour)
{
    // Chain roots and effectors keep their colour and hand the given one on, so the first joint of
    // a chain gets the colour that its root was called with.
    if (vn_modelIsChainRoot(model) || vn_modelIsEffector(model))
        return colour;
    if (__VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL))
        node->colour = (node->colour & VN_unselectWM) | colour;
    // Children get the next colour, and VN_select6WM is followed by VN_select3WM again.
    // VN_select7WM stays out of this cycle, because it marks points without a dominant joint.
    return colour == VN_select6WM ? VN_select3WM : colour + VN_selectStep;
}

int vn_jointColour(__VN_Model *joint)
{
    const __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), joint, VN_GRAF_MODEL);
    return node ? node->colour & VN_select7WM : VN_select7WM;
}

// ---- A skeleton without skins

static bool isFree(const __VN_Model *model)
{
    // Models that bound the assignment lie below a joint but don't become joints themselves.
    return (model->envRole == VN_ENV_NONE || model->envRole == VN_ENV_PARENT) && !vn_isAssignmentBound(model);
}

void VN_envelopSkelSet(__VN_Model *model, int colour, int siblings)
{
    for (; model; model = siblings ? model->brother : nullptr) {
        // A model that isn't free is skipped together with its branch, since the recursion starts
        // from models that are accepted here.
        if (!isFree(model))
            continue;

        model->envRole = VN_ENV_SKEL;
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
        if (!model->envInfo)
            model->envInfo = VN_envelopInfoAllocate();
        vn_saveRestPose(model);
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
        const int next = paint(model, colour);
        VN_envelopSkelSet(model->son, next, VN_WITH_SIBLINGS);
    }
}

void VN_envelopSkelReset(__VN_Model *model, int siblings)
{
    for (; model; model = siblings ? model->brother : nullptr) {
        // Joints with lists still move skins, so they stay as they are, and so does the branch
        // below them.
        if (model->envRole != VN_ENV_SKEL || (model->envInfo && model->envInfo->lists))
            continue;

        model->envRole = VN_ENV_NONE;
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
        // This sets envInfo to null, after which VN_envelopLevel gives -1 and the model can be
        // bound again.
        VN_envelopInfoDispose(&model->envInfo);
        free(model->envRest);
        model->envRest = nullptr;
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
        paint(model, VN_select7WM);
        VN_envelopSkelReset(model->son, VN_WITH_SIBLINGS);
    }
}

// ---- Roles and lists of the joints

static void saveRestPoseOfBounds(__VN_Model *bone)
{
    for (__VN_Model *son = bone->son; son; son = son->brother)
        if (vn_isAssignmentBound(son))
            vn_saveRestPose(son);
}

// Gives a model its role when it joins a skeleton. `local` matters at level 0 alone.
static void setRole(__VN_Model *model, int level, bool local)
{
    if (level > 0) {
        // The first joint of a local chain got its role when the root was handled at level 0, and
        // it isn't free any more, so it keeps VN_ENV_ROOT_CHAIN.
        if (isFree(model))
            model->envRole = VN_ENV_SKEL;
    } else if (!vn_modelIsChainRoot(model)) {
        model->envRole = local ? VN_ENV_ROOT_LOCAL : VN_ENV_ROOT_GLOBAL;
    } else if (!local) {
        model->envRole = VN_ENV_ROOT_CHAIN;
    } else {
        // VN_envelopSkelRoot climbs from a local skin to the first joint and expects the root to
        // be its father. That is why the joint gets the role of a chain's root here, and the root
        // an ordinary one.
        model->envRole = VN_ENV_SKEL;
        if (model->son)
            model->son->envRole = VN_ENV_ROOT_CHAIN;
    }
}

namespace
{
struct Binding {
    std::vector<__VN_Model *> skins; // in the order of the lists in each joint
    // Levels from 0 to levels - 1 are bound: with 2, the roots and their children.
    int levels;
    bool local;
};
} // namespace

// Makes a branch part of a skeleton, parents first. It creates missing records, sets the levels
// and takes the present pose as the rest pose, but it leaves the lists of points empty: assign
// fills them. `siblings` applies to the first call, while deeper calls include the brothers.
static void bind(const Binding &binding, __VN_Model *model, int level, int colour, bool siblings)
{
    for (; model && level < binding.levels; model = siblings ? model->brother : nullptr) {
        const bool takesPart =
            (isFree(model) || vn_isEnvelopeSkeleton(model)) && !vn_isAssignmentBound(model);
        const int placed = VN_envelopLevel(model);
        // A model that was placed at another depth isn't moved. If it has level 2 and is reached
        // at level 1, it is skipped with its branch.
        if (!takesPart || (placed >= 0 && placed != level))
            continue;

        if (placed < 0)
            setRole(model, level, binding.local);
        // A model that has a record already isn't painted again, and its children are offered the
        // same colour that it was offered.
        int next = colour;
        if (!model->envInfo) {
            model->envInfo = VN_envelopInfoAllocate();
            next = paint(model, colour);
        }
        if (!model->envInfo)
            return;

        model->envInfo->level = level;
        // Points from an earlier binding are dropped, but the lists themselves stay, so their
        // order is kept. New lists are appended just for a joint that has none.
        for (envlist *list = model->envInfo->lists; list; list = list->next)
            vn_envelopVertListDispose(&list->verts);
        if (!model->envInfo->lists)
            for (__VN_Model *skin : binding.skins)
                vn_envelopListAppend(model->envInfo, skin);
        vn_saveRestPose(model);
        // The bounding models were skipped above, but they need a rest pose that matches the one
        // of their joint.
        saveRestPoseOfBounds(model);
        bind(binding, model->son, level + 1, next, VN_WITH_SIBLINGS);
    }
}

// A model with a record belongs to a skeleton and can't be a skin as well. Rigid skins move as a
// whole, without access to their points, so their type doesn't matter.
bool vn_canBeSkin(const __VN_Model *model, int role)
{
    if (model->role != VN_ALGO_NONE || model->envInfo)
        return false;
    switch (model->type) {
    case VN_MODELTYPE_NULL:
    case VN_MODELTYPE_PATCH:
    case VN_MODELTYPE_MESH:
    case VN_MODELTYPE_SPLINE:
    case VN_MODELTYPE_NURBS_CURVE:
    case VN_MODELTYPE_NURBS_SURFACE:
        return true;
    default:
        return role == VN_ENV_RIGID;
    }
}

// Collects the models of a branch that become skins together with the envelope above them, parents first
static void collectSkins(std::vector<__VN_Model *> &skins, __VN_Model *model, const __VN_Model *skeleton,
                         int role, bool siblings)
{
    // A flexible envelope consists of one skin, so nothing is collected for it.
    for (; model && role != VN_ENV_FLEXIBLE; model = siblings ? model->brother : nullptr) {
        // Rejected models hide their branches: those with a different role, the skeleton, and the
        // top of another global envelope.
        if ((model->envRole != VN_ENV_NONE && model->envRole != role) || model == skeleton ||
            VN_mainGlobEnv(model) || !vn_canBeSkin(model, role))
            continue;

        // The role is set while collecting, so the caller has to go on and give these skins their
        // points.
        model->envRole = role;
        if (role == VN_ENV_RIGID)
            vn_saveWorldRest(model);
        skins.push_back(model);
        collectSkins(skins, model->son, skeleton, role, VN_WITH_SIBLINGS);
    }
}

// ---- Assigning points

float vn_envelopBoneDist(const VN_Vector &point, const VN_Vector &start, const VN_Vector &end,
                         float *distance)
{
    // The distance is measured to the nearest place on the bone, but the result is the position
    // along its unlimited line. For a bone from (0, 0, 0) to (2, 0, 0) and the point (3, 0, 0),
    // `along` is 6 / 4 = 1.5, the nearest place is the end, the distance is 1, and 1.5 is
    // returned.
    const VN_Vector bone = end - start, to = point - start;
    const double length2 = double(bone.x) * bone.x + double(bone.y) * bone.y + double(bone.z) * bone.z;
    // Bones shorter than 0.0001 are treated as a point, which avoids a division by almost zero.
    if (length2 < 1e-8) {
        *distance = VN_vectorDistance(&point, &start);
        return 0.0f;
    }

    const float along =
        float((double(to.x) * bone.x + double(to.y) * bone.y + double(to.z) * bone.z) / length2);
    const VN_Vector nearest = start + bone * std::clamp(along, 0.0f, 1.0f);
    *distance = VN_vectorDistance(&point, &nearest);
    return along;
}

namespace
{

// A joint that can get points of a skin
struct CandidateJoint {
    envlist *list; // null: the joint has no list for this skin, so its points belong to no joint
    // These are compared with points that skin->gmat has transformed, so both must be in the same
    // space.
    VN_Vector start, end;
    int colour;
    vn_JointBounds bounds;
};

// What one joint gets of a point. `candidate` is an index into the vector of candidates, so it is
// valid with that vector only.
struct Share {
    int candidate;
    float along, distance, weight;
};

} // namespace

// In reverse order, so that the last joint wins if several are equally near.
static std::vector<CandidateJoint> candidatesOf(const __VN_Model *skin, const std::vector<vn_Bone> &bones)
{
    std::vector<CandidateJoint> candidates;
    for (auto bone = bones.rbegin(); bone != bones.rend(); ++bone) {
        __VN_Model *joint = bone->model;
        // These models get no points, but their descendants can still be candidates of their own.
        if (!vn_modelIsChainRoot(joint) && !vn_modelIsEffector(joint) && joint->envRole != VN_ENV_ROOT_LOCAL)
            candidates.push_back({vn_bonePoints(joint, skin), joint->gtrs, vn_boneEnd(joint)->gtrs,
                                  vn_jointColour(joint), vn_JointBounds(joint)});
    }
    return candidates;
}

static double closeness(const Share &share)
{
    // The influence falls with the fourth power of the distance. Distances of 1 and 2 give 1 and
    // 1/16, which computeShares turns into weights of about 94.1 and 5.9. The distance must not be
    // 0.
    const double squared = double(share.distance) * share.distance;
    return 1 / (squared * squared);
}

static void insertNearest(std::vector<Share> &shares, const Share &share, size_t most)
{
    // upper_bound places a share behind those with the same distance, so the candidate that came
    // first stays ahead and survives when the list is cut.
    const auto farther =
        std::upper_bound(shares.begin(), shares.end(), share,
                         [](const Share &a, const Share &b) { return a.distance < b.distance; });
    shares.insert(farther, share);
    if (shares.size() > most)
        shares.pop_back();
}

// Computes the joints that share a point, with weights that add up to 100. `shares` is the result; callers reuse its
// memory
static void computeShares(const VN_Vector &point, const std::vector<CandidateJoint> &candidates,
                          VN_AssMthd method, std::vector<Share> &shares)
{
    const bool weighted = method == VN_ASSMTHD_WEIGHTED;
    // The nearest method takes one joint and ignores the bounds. A negative number of joints
    // counts as 0, and then just forcing joints can get the point.
    const size_t most = weighted ? std::max(0, int(VN_AssgnJntsDefNb)) : 1;
    bool forced = false;
    shares.clear();
    for (size_t i = 0; i < candidates.size(); ++i) {
        const CandidateJoint &candidate = candidates[i];
        Share share = {int(i), 0, 0, 100};
        share.along = vn_envelopBoneDist(point, candidate.start, candidate.end, &share.distance);
        // A point on the bone would otherwise lead to a division by zero in closeness.
        share.distance = std::max(share.distance, 0.0001f);

        const vn_JointBounds::Answer answer = weighted ? candidate.bounds.test(point) : vn_JointBounds::FREE;
        if (answer == vn_JointBounds::FORCED) {
            // The first forcing joint discards what nearness has collected so far, and from then
            // on other joints are ignored. Several forcing joints share the point, even if they
            // are more than `most`.
            if (!forced)
                shares.clear();
            forced = true;
            // A forcing joint without a list still keeps the others away, so the point can end up
            // with no joint.
            if (candidate.list)
                shares.push_back(share);
        } else if (!forced && answer == vn_JointBounds::FREE && most > 0) {
            insertNearest(shares, share, most);
        }
    }

    // The sum is taken after the list was cut, so the weights of the joints that remain add up to
    // 100. If there are none, neither loop runs and nothing is divided.
    double sum = 0;
    for (const Share &share : shares)
        sum += closeness(share);
    for (Share &share : shares)
        share.weight = float(100 * closeness(share) / sum);
}

static void addWeight(envlist *list, int point, const Share &share)
{
    // Without a list the share is lost. It isn't spread over the other joints, so the stored
    // weights of a point can add up to less than 100.
    envvert *vertex = list ? VN_envelopVertAllocate() : nullptr;
    if (!vertex)
        return;
    *vertex = {point, share.along, share.distance, share.weight, list->verts};
    // The new record already points to the old head, so points are put in front and the list runs
    // in reverse order.
    list->verts = vertex;
}

static void assignPoints(__VN_Model *skin, const std::vector<CandidateJoint> &candidates, VN_AssMthd method)
{
    vn_PointRun run;
    if (skin->nbdef == 0 || skin->type == VN_MODELTYPE_FACE ||
        !vn_pointRun(skin->data[0], skin->type, /*runIndex=*/0, &run))
        return;

    struct AssignedPoint {
        int point;
        Share share;
    };
    // Rounded up, so that the rest gets a piece, too: 5000 points give 7047 / 2048 = 3 pieces.
    std::vector<std::vector<AssignedPoint>> pieces((run.count + POINTS_AT_ONCE - 1) / POINTS_AT_ONCE);
    // Each block writes to its own piece, so no lock is needed. The index relies on blocks that
    // start at multiples of POINTS_AT_ONCE. Records and colours are left to the loops below, which
    // run on one thread and in the order of the points.
    VN_parallelFor(run.count, POINTS_AT_ONCE, [&](int64_t first, int64_t last) {
        std::vector<Share> shares;
        for (int64_t i = first; i < last; ++i) {
            computeShares(vn_transformPoint(skin->gmat, vn_readPosition(run, int(i))), candidates, method,
                          shares);
            for (const Share &share : shares)
                pieces[first / POINTS_AT_ONCE].push_back({int(i), share});
        }
    });

    // The old colours must be saved before the next loop overwrites them.
    vn_envelopeSaveHistoryColours(skin);
    // Points that have no dominant joint now would otherwise keep the colour of an earlier
    // assignment.
    for (int i = 0; i < run.count; ++i)
        vn_envelopVrtColSet(skin, i, VN_select7WM);
    for (const std::vector<AssignedPoint> &piece : pieces)
        for (const AssignedPoint &given : piece) {
            const CandidateJoint &candidate = candidates[given.share.candidate];
            addWeight(candidate.list, given.point, given.share);
            // At most one joint can have more than half, so no colour is overwritten by another
            // joint. A point that two joints share equally keeps VN_select7WM.
            if (given.share.weight > 50 && candidate.list)
                vn_envelopVrtColSet(skin, given.point, candidate.colour);
        }
}

static void relateToItself(__VN_Model *skin)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementOf(skin);
    // An existing relation is kept, including its active state, and isn't added twice.
    if (elem && !VN_elemdictGetRelationFromIds(dict, elem, VN_REL_MODEL_ENVELOPE, chapters::models,
                                               elem->index, /*serial=*/-1))
        VN_elemdictAddRelation(dict, &VN_RD, elem->index, elem->index, VN_REL_MODEL_ENVELOPE, /*rule=*/1,
                               /*position=*/-1);
}

void vn_skinBegins(__VN_Model *skin)
{
    // A role that isn't a skin's gets the opposite treatment, so callers can use this function
    // after any change of role.
    if (!vn_modelIsSkin(skin))
        return vn_skinEnds(skin);
    relateToItself(skin);
    // The previous working copy goes first, so the new one is made from the rest geometry and not
    // from an old pose.
    VN_envelopDispDef(skin);
    VN_envelopCopyDef(skin, /*updateSurface=*/1);
}

static void assign(__VN_Model *skin, const std::vector<vn_Bone> &bones, VN_AssMthd method)
{
    // Without this, assigning again would add a second record for the same point to a joint.
    for (const vn_Bone &bone : bones)
        if (envlist *list = vn_bonePoints(bone.model, skin))
            vn_envelopVertListDispose(&list->verts);

    const std::vector<CandidateJoint> candidates = candidatesOf(skin, bones);
    // A rigid skin is assigned by the position of its centre, as one record with the number -1. It
    // isn't deformed, so it needs no working copy and returns before vn_skinBegins.
    if (skin->envRole == VN_ENV_RIGID) {
        std::vector<Share> shares;
        computeShares(skin->gtrs, candidates, method, shares);
        for (const Share &share : shares)
            addWeight(candidates[share.candidate].list, /*point=*/-1, share);
        return;
    }

    assignPoints(skin, candidates, method);
    vn_skinBegins(skin);
}

// ---- Operations

void VN_envelopSkelAssign(__VN_Model *envelope, __VN_Model *skeleton, int levels, VN_AssMthd method)
{
    // The role of the envelope decides between a local and a global binding, so it must be set
    // before the call.
    if (!envelope || !skeleton || (!vn_isLocalEnvelope(envelope) && !vn_isGlobalEnvelope(envelope)))
        return;

    Binding binding = {{}, levels, vn_isLocalEnvelope(envelope)};
    // A rigid envelope isn't in the list of skins itself: the joints move the models below it.
    if (envelope->envRole == VN_ENV_RIGID)
        vn_saveWorldRest(envelope);
    else
        binding.skins.push_back(envelope);
    collectSkins(binding.skins, envelope->son, skeleton, envelope->envRole, VN_WITH_SIBLINGS);
    // So that the envelope itself is last in each joint's lists
    std::reverse(binding.skins.begin(), binding.skins.end());

    if (binding.local)
        bind(binding, skeleton, /*level=*/0, VN_select3WM, VN_WITHOUT_SIBLINGS);
    // A global skeleton can have several roots side by side. The loop starts at the given one and
    // goes on to its later brothers, so this should be the first of them.
    for (__VN_Model *root = binding.local ? nullptr : skeleton; root; root = root->brother)
        if (!vn_isLocalRoot(root))
            bind(binding, root, /*level=*/0, VN_select3WM, VN_WITHOUT_SIBLINGS);

    // This has to follow the binding, which creates the lists that assign looks up for every bone.
    const std::vector<vn_Bone> bones = vn_bonesOf(envelope, skeleton);
    for (__VN_Model *skin : binding.skins)
        assign(skin, bones, method);
}

int vn_skeletonDepth(__VN_Model *root)
{
    int deepest = 0;
    const int level = VN_envelopLevel(root);
    // In a bound skeleton a son counts if it is exactly one level deeper; in an unbound branch, if
    // it has no level either. A root at level 0 with a son at 1 and a grandson at 2 gives 3.
    for (__VN_Model *son = root->son; son; son = son->brother)
        if (VN_envelopLevel(son) == (level < 0 ? -1 : level + 1))
            deepest = std::max(deepest, vn_skeletonDepth(son));
    return deepest + 1;
}

// Binds with the chain stretched out, since a tube is built around the straight chain.
static void bindStraight(__VN_Model *envelope, __VN_Model *root, int levels, VN_AssMthd method)
{
    std::vector<std::pair<__VN_Model *, VN_Vector>> turns;
    // The rotations are remembered before the chain is stretched, from the first joint down to the
    // effector.
    for (__VN_Model *joint = root->son; joint && !vn_modelIsEffector(joint); joint = joint->son)
        turns.emplace_back(joint, joint->vrot);
    vn_skeChainReset(root);
    VN_envelopSkelAssign(envelope, root, levels, method);
    for (const auto &[joint, turn] : turns) {
        joint->vrot = turn;
        // The binding stored the stretched chain as the rest pose, so its rotation is replaced
        // along with the current one.
        if (joint->envRest)
            joint->envRest->rotation = turn;
    }
    // The matrices below the root still belong to the stretched chain.
    vn_modelUpdateBranch(root->father, root);
}

void vn_envelopeBind(__VN_Model *envelope, VN_EnvRole role, __VN_Model *skeleton, int levels,
                     VN_AssMthd method)
{
    {
        // Other skeletons of the skin are bound again, too, which must happen in their rest pose.
        const vn_SkeletonAtRest others(envelope);
        // This must be asked before the role changes, since the answer depends on it.
        const bool wasSkin = vn_modelIsSkin(envelope);
        envelope->envRole = role;
        if (wasSkin && !vn_modelIsSkin(envelope))
            vn_skinEnds(envelope);
        if (role == VN_ENV_FLEXIBLE)
            bindStraight(envelope, skeleton, levels, method);
        else
            VN_envelopSkelAssign(envelope, skeleton, levels, method);
    }
    // This stands outside the block, so that the skins are computed after `others` has been
    // destroyed.
    VN_envelopHierUpdate(skeleton);
}

void vn_envelopReassign(__VN_Model *envelope, bool selected, VN_AssMthd method)
{
    __VN_Model *root = VN_envelopSkelRoot(envelope);
    if (!root || method == VN_ASSMTHD_CANCELLED)
        return;

    {
        const vn_SkeletonAtRest meanwhile(envelope);
        const std::vector<vn_Bone> bones = vn_bonesOf(envelope, root);
        if (!selected)
            assign(envelope, bones, method);
        // The lists of the root name the skins of the skeleton. The envelope that was passed in
        // gets new points just if it is selected, too.
        for (const envlist *list = selected && root->envInfo ? root->envInfo->lists : nullptr; list;
             list = list->next)
            if (list->model && VN_stateGlData(vn_currentGrafList(), list->model) != VN_SELECTED_NOT)
                assign(list->model, bones, method);
    }

    if (selected)
        VN_envelopHierUpdate(root);
    else
        VN_envelopCompUpdate(envelope);
}

// Puts a joint's lists into the order of `skins`, since files identify skins only by this order.
static void listInOrder(__VN_EnvSkelJnt *record, const std::vector<__VN_Model *> &skins)
{
    // Collects the lists in the new order first and links them afterwards. With lists for B and A,
    // and skins A, C and B, the result is A, a new empty list for C, and B.
    std::vector<envlist *> lists;
    for (__VN_Model *skin : skins) {
        envlist *list = record->lists;
        while (list && list->model != skin)
            list = list->next;
        lists.push_back(list ? list : vn_envelopListAppend(record, skin));
    }
    // Lists whose model isn't among the skins go to the end. Leaving them out would lose their
    // memory, since the record is the owner.
    for (envlist *list = record->lists; list; list = list->next)
        if (std::find(lists.begin(), lists.end(), list) == lists.end())
            lists.push_back(list);

    // An append that ran out of memory gave null.
    std::erase(lists, nullptr);
    record->lists = lists.empty() ? nullptr : lists.front();
    // Both links of every list are written again, since the old ones still show the former order.
    for (size_t i = 0; i < lists.size(); ++i) {
        lists[i]->prev = i > 0 ? lists[i - 1] : nullptr;
        lists[i]->next = i + 1 < lists.size() ? lists[i + 1] : nullptr;
    }
}

// More than a query: collectSkins gives the models it finds their role, so the result should be
// passed to vn_envelopeAddSkins. It is empty if the part isn't below the envelope or there is no
// skeleton.
std::vector<__VN_Model *> vn_newSkins(__VN_Model *envelope, __VN_Model *part)
{
    __VN_Model *root = VN_envelopSkelRoot(envelope);
    std::vector<__VN_Model *> added;
    if (root && part && VN_modelIsFather(envelope, part))
        collectSkins(added, part, root, envelope->envRole, VN_WITHOUT_SIBLINGS);
    return added;
}

void vn_envelopeAddSkins(__VN_Model *envelope, const std::vector<__VN_Model *> &added, VN_AssMthd method)
{
    __VN_Model *root = VN_envelopSkelRoot(envelope);
    {
        const vn_SkeletonAtRest meanwhile(envelope);
        const std::vector<__VN_Model *> skins = vn_skinsOfSkeleton(root);
        const std::vector<vn_Bone> bones = vn_bonesOf(envelope, root);
        // The joints need a list for the new skins before assign runs, because shares of a joint
        // without a list are dropped.
        for (const vn_Bone &bone : bones)
            listInOrder(bone.model->envInfo, skins);
        for (__VN_Model *skin : added)
            assign(skin, bones, method);
    }
    for (__VN_Model *skin : added)
        VN_envelopCompUpdate(skin);
}

static bool userWants(const char *situation, const char *offer)
{
    // The child changes only if the answer is 1; other results leave it as it is.
    return VN_dialogRequest2(situation, "Do you want the selected child to become", offer, "No", "Yes") == 1;
}

static std::vector<__VN_Model *> skinsOf(const __VN_Model *bone)
{
    std::vector<__VN_Model *> skins;
    // Keeps the order of the lists, so that a new joint gets its lists in the same order as the
    // joint it is copied from.
    for (const envlist *list = vn_firstSkin(bone->envInfo); list; list = list->next)
        skins.push_back(list->model);
    return skins;
}

void VN_envelopAddNewSkelParts(__VN_Model *father, __VN_Model *child)
{
    if (!father || !child || (child->envRole != VN_ENV_NONE && child->envRole != VN_ENV_SKEL) ||
        vn_isLocalRoot(child))
        return;

    if (VN_mainGlobEnv(father)) {
        // The child becomes one more root at level 0, beside the existing ones, whose first
        // provides the skins. VN_mainGlobEnv has just made sure that such a root exists.
        if (userWants("The parent model is a global envelope.", "part of its skeleton?"))
            bind({skinsOf(VN_envelopSkelRoot(father)), ALL_LEVELS, false}, child, /*level=*/0, VN_select3WM,
                 VN_WITHOUT_SIBLINGS);
        return;
    }
    if (!father->envInfo || !vn_isEnvelopeSkeleton(father) ||
        !userWants("The parent model is part of a skeleton.", "part of this skeleton?"))
        return;

    const int level = father->envInfo->level;
    // The father belongs to a skeleton without skins, so there are no lists to create, and the
    // child's branch is just marked as skeleton.
    if (level < 0) {
        VN_envelopSkelSet(child, VN_select3WM, VN_WITHOUT_SIBLINGS);
        return;
    }
    const __VN_Model *root = vn_skeletonRoot(father);
    // The child goes one level below its father: under a father at level 2 it gets 3, and its
    // children get 4. The new joints have empty lists, so they move no points until some are
    // assigned.
    bind({skinsOf(father), ALL_LEVELS, root && vn_isLocalRoot(root)}, child, level + 1, VN_select3WM,
         /*siblings=*/false);
}
