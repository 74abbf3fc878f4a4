/*
 * Builds skeleton chains in a scene, steps from limb to limb and reads or writes the goals and
 * settings of effectors and joints. The functions that create, walk or handle goals check their
 * arguments, then enter the scene or the model through qln_inScene() or qln_withModel() and do the
 * work in a lambda whose result becomes the status, 0 for success. On the way out setModelHandle()
 * turns a model back into a handle. What a walk or a goal may do with a limb depends on its kind,
 * which limbOf() derives from the model itself. The attribute functions at the end pass a verifier
 * and a table of attributes to shared getters and setters instead.
 */
#include "sceneapi/chain.h"

#include <string>

#include "core/anim/fcurve_types.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "sceneapi/model/with_model.h"
#include "sceneapi/model_properties.h"
#include "sceneapi/settings.h"

// ---- Making

static VN_Vector vector(const QLN_Vector &v)
{
    return {v.x, v.y, v.z};
}

// Callers give degrees while the core takes radians, so rotations pass through here and
// translations through vector(). 90 degrees become about 1.5708.
static VN_Vector radians(const QLN_Vector &v)
{
    constexpr double perDegree = 0.017453292519943295;
    // The products are doubles, and braces refuse to narrow a double to a float, hence the casts.
    return {float(v.x * perDegree), float(v.y * perDegree), float(v.z * perDegree)};
}

// Fills the handle and returns 0, or returns VN_ERR_INTERNAL and leaves the handle as it was.
// Callers may pass a null model, so the result of a search or of a link can go in untested.
static int setModelHandle(const QLN_Scene *scene, __VN_Model *model, QLN_Elem *handle)
{
    // A null model takes the same -1 as a model without an index, so one test refuses both.
    const int index = model ? vn_edModelIndex(model) : -1;
    if (index < 0)
        return VN_error(VN_ERR_INTERNAL, "build/chain", __LINE__);
    QLN_elemInit(handle, scene->dictIndex, scene->chapIds.id[VN_CHAP_MODELS], index, /*groupid=*/-1);
    return 0;
}

// Makes a root and the joints behind it: addJoint(end of the chain, number) adds one and returns it as the new end.
// Null means that its bone is too short. The chain then ends there and stays in the scene.
template <class AddJoint>
static int makeChain(const QLN_Scene *scene, const char *failure, VN_Vector translation, VN_Vector rotation,
                     int count, QLN_Elem *handle, AddJoint addJoint)
{
    // Everything from the root to the handle happens in one visit to the scene, and the lambda's
    // status is passed on.
    return qln_inScene(scene, [&] {
        // root stays at the start for the rename and the handle, while end moves along the chain.
        // If no root can be made, end is null too and the loop is skipped.
        __VN_Model *root = VN_chainCreate(translation, rotation), *end = root;
        // Starts at 1 because entry 0 of the caller's array went into the root: a count of 3 calls
        // addJoint with 1 and 2. The first null stops the loop.
        for (int i = 1; end && i < count; ++i)
            end = addJoint(end, i);
        // A non-null end proves that the root and each joint were made. Only then is the chain
        // renamed and the caller's handle written.
        if (end) {
            VN_skeChainRename(root, /*newChain=*/1);
            return setModelHandle(scene, root, handle);
        }
        return VN_error(VN_ERR_ERROR, failure);
    });
}

// The first position places the root, and each further one is where the next bone leads. Three
// positions thus give a root and two calls of VN_chainAddJoint(), made with positions[1] and
// positions[2].
int QLN_chainCreateByPosition(const QLN_Scene *scene, int kind, const QLN_Vector *rootRotation, int count,
                              const QLN_Vector *positions, QLN_Elem *root)
{
    if (const int status =
            qln_refuseNull("QLN_chainCreateByPosition(): ",
                           {{scene, "scene:"}, {rootRotation, "rootVrot:"}, {positions, "positions:"}}))
        return status;
    if (count < 2)
        return VN_error(VN_ERR_ERROR,
                        "QLN_chainCreateByPosition(): At least two positions must be supplied.");
    // Tested after the count, so a call that is wrong in both reports the count.
    if (!root)
        return VN_error(VN_ERR_BAD_ARGUMENT, "Output argument is");
    // One loop checks both arrays, each with its own length: a single rotation and count
    // positions. It comes before makeChain() so that a number that is not finite leaves no model
    // in the scene.
    for (const auto &[number, vectors] : {std::pair(1, rootRotation), std::pair(count, positions)})
        if (const int status = qln_refuseInfinite("QLN_chainCreateByPosition(): ", number, vectors))
            return status;

    return makeChain(scene, "QLN_chainCreateByPosition(): Unable to create chain.", vector(positions[0]),
                     radians(*rootRotation), count, root, [=](__VN_Model *end, int i) {
                         // Any kind other than 0 counts as 1. The length is passed as 0 because
                         // this form of the call gives a position instead.
                         return VN_chainAddJoint(end, kind != 0, VN_BONE_TO_POSITION, vector(positions[i]),
                                                 /*length=*/0, VN_IKCNS_NONE);
                     });
}

// Entry 0 of the rotations turns the root, which has no bone length. Joint i takes rotations[i]
// and lengths[i - 1], so lengths needs one entry fewer than rotations: with a count of 3,
// rotations 0 to 2 and lengths 0 and 1 are read.
int QLN_chainCreateByRotation(const QLN_Scene *scene, int kind, const QLN_Vector *rootTranslation, int count,
                              const QLN_Vector *rotations, const float *lengths, QLN_Elem *root)
{
    if (const int status = qln_refuseNull("QLN_chainCreateByRotation(): ", {{scene, "scene:"},
                                                                            {rootTranslation, "rootTrans:"},
                                                                            {rotations, "rotations:"},
                                                                            {lengths, "lengths:"}}))
        return status;
    if (count < 2)
        return VN_error(VN_ERR_ERROR,
                        "QLN_chainCreateByRotation(): At least two rotations must be supplied.");
    if (!root)
        return VN_error(VN_ERR_BAD_ARGUMENT, "Output argument is");
    for (const auto &[number, vectors] : {std::pair(1, rootTranslation), std::pair(count, rotations)})
        if (const int status = qln_refuseInfinite("QLN_chainCreateByRotation(): ", number, vectors))
            return status;
    // Only count - 1 lengths exist, and checking count of them would read past the caller's array.
    if (const int status = qln_refuseInfinite("QLN_chainCreateByRotation(): ", count - 1, lengths))
        return status;

    return makeChain(scene, "QLN_chainCreateByRotation(): Unable to create chain.", vector(*rootTranslation),
                     radians(rotations[0]), count, root, [=](__VN_Model *end, int i) {
                         return VN_chainAddJoint(end, kind != 0, VN_BONE_BY_ANGLES, radians(rotations[i]),
                                                 lengths[i - 1], VN_IKCNS_NONE);
                     });
}

// ---- Walking

namespace
{
// What limbOf() can answer. NONE stands for any model that is no limb, and the functions below
// turn it into an error.
enum Limb { ROOT, JOINT, EFFECTOR, NONE };
}

// A joint is known by its type alone. Roots and effectors are both null models, so their role
// tells them apart, and a null with another role is NONE.
static Limb limbOf(const __VN_Model *model)
{
    if (model->type == VN_MODELTYPE_JOINT)
        return JOINT;
    if (model->type != VN_MODELTYPE_NULL)
        return NONE;
    // The plain and the dynamic role count alike, so callers need not tell the two sorts of chain
    // apart.
    if (model->role == VN_ALGO_CHAIN || model->role == VN_ALGO_DYN_CHAIN)
        return ROOT;
    return model->role == VN_ALGO_EFFECTOR || model->role == VN_ALGO_DYN_EFFECTOR ? EFFECTOR : NONE;
}

static int notALimb(const char *function, const char *ending)
{
    // The joined string is a temporary that lives until the whole return expression is done, so
    // the pointer from c_str() is valid throughout the call.
    return VN_error(VN_ERR_ERROR,
                    (std::string(function) + "(): Element is not a chain limb" + ending).c_str());
}

// Follows the link to the first child, which is how a chain is strung together. The handle is
// written only when there is a next limb.
int QLN_chainGetNextLimb(const QLN_Scene *scene, const QLN_Elem *limb, QLN_Elem *next)
{
    if (const int status =
            qln_refuseNull("QLN_chainGetNextLimb", {{scene, "scene:"}, {limb, "limb:"}, {next, "nextLimb:"}}))
        return status;

    return qln_withModel(scene, limb, [&](__VN_Elem *, const __VN_Model *model) {
        const Limb kind = limbOf(model);
        // Asked before the son is looked at, since the effector ends the chain. The cast to int
        // gives each return of the lambda the same type, which its deduced result requires.
        if (kind == EFFECTOR)
            return int(VN_ERR_EFFECTOR);
        // A root or joint without a son ends as VN_ERR_INTERNAL from setModelHandle().
        return kind == NONE ? notALimb("QLN_chainGetNextLimb", ".") : setModelHandle(scene, model->son, next);
    });
}

// The mirror of QLN_chainGetNextLimb() along the father link. Here the root is the end that has
// its own answer, and an effector is an ordinary starting point.
int QLN_chainGetPrevLimb(const QLN_Scene *scene, const QLN_Elem *limb, QLN_Elem *previous)
{
    if (const int status = qln_refuseNull("QLN_chainGetPrevLimb",
                                          {{scene, "scene:"}, {limb, "limb:"}, {previous, "prevLimb:"}}))
        return status;

    return qln_withModel(scene, limb, [&](__VN_Elem *, const __VN_Model *model) {
        const Limb kind = limbOf(model);
        if (kind == ROOT)
            return int(VN_ERR_CHAIN_ROOT);
        return kind == NONE ? notALimb("QLN_chainGetPrevLimb", "")
                            : setModelHandle(scene, model->father, previous);
    });
}

// Converts the scene's current frame to seconds, the unit in which constraints are asked about.
// The frame is used only if reading it succeeded, and the first failing status is returned.
static int currentTime(const QLN_Scene *scene, float *seconds)
{
    int frame;
    const int status = QLN_sceneGetPlayCtrlCurrentFrame(scene, &frame);
    return status ? status : QLN_frame2Seconds(scene, frame, seconds);
}

int QLN_chainGetNextPseudoEffector(const QLN_Scene *scene, const QLN_Elem *limb, QLN_Elem *effector,
                                   int *nbJoints)
{
    if (const int status = qln_refuseNull(
            "QLN_chainGetNextPseudoEffector",
            {{scene, "scene:"}, {limb, "limb:"}, {effector, "effector:"}, {nbJoints, "nbJoints:"}}))
        return status;

    return qln_withModel(scene, limb, [&](__VN_Elem *, const __VN_Model *model) {
        float time;
        // Where the chain is split depends on the time, so the answer can differ from frame to
        // frame.
        if (const int status = currentTime(scene, &time))
            return status;
        const Limb kind = limbOf(model);
        if (kind == EFFECTOR)
            return int(VN_ERR_EFFECTOR);
        if (kind == NONE)
            return notALimb("QLN_chainGetNextPseudoEffector", "");

        int steps = 0;
        // The search starts at the son, so a joint that itself ends a part leads on into the part
        // behind it.
        __VN_Model *subEffector =
            VN_invKinGetSubChainEffector(model->son, VN_ACTIVE_CONSTRAINTS, time, &steps);
        const int status = setModelHandle(scene, subEffector, effector);
        // The search began behind the limb, so a joint adds itself to the count and a root adds
        // nothing: 2 steps give 3 from a joint and 2 from the root. The count is written only
        // along with a valid handle.
        if (status == 0)
            *nbJoints = steps + (kind == JOINT ? 1 : 0);
        return status;
    });
}

int QLN_chainGetPrevPseudoFirstJnt(const QLN_Scene *scene, const QLN_Elem *limb, QLN_Elem *first,
                                   int *nbJoints)
{
    if (const int status =
            qln_refuseNull("QLN_chainGetPrevPseudoFirstJnt",
                           {{scene, "scene:"}, {limb, "limb:"}, {first, "first:"}, {nbJoints, "nbJoints:"}}))
        return status;

    return qln_withModel(scene, limb, [&](__VN_Elem *, const __VN_Model *model) {
        float time;
        if (const int status = currentTime(scene, &time))
            return status;
        const Limb kind = limbOf(model);
        if (kind == NONE)
            return notALimb("QLN_chainGetPrevPseudoFirstJnt", "");
        // The root, and a limb directly behind it, have no earlier joint to give. The test for a
        // father must come before limbOf(), which reads the model it is given.
        if (kind == ROOT || !model->father || limbOf(model->father) == ROOT)
            return int(VN_ERR_CHAIN_ROOT);

        int steps = 0;
        // Starts at the father, as the search in the other direction starts at the son.
        __VN_Model *firstJoint =
            VN_invKinGetSubChainFirstJnt(model->father, VN_ACTIVE_CONSTRAINTS, time, &steps);
        const int status = setModelHandle(scene, firstJoint, first);
        // The one added does not depend on the kind of limb, unlike in
        // QLN_chainGetNextPseudoEffector(): 2 steps give 3 from a joint and from an effector.
        if (status == 0)
            *nbJoints = steps + 1;
        return status;
    });
}

// ---- Goals

// Calls work(model) for an effector, or for a joint that a constraint makes an effector at the current frame.
template <class Work>
static int withEffector(const char *function, const QLN_Scene *scene, const QLN_Elem *effector, Work work)
{
    return qln_withModel(scene, effector, [&](__VN_Elem *, __VN_Model *model) {
        float time;
        if (const int status = currentTime(scene, &time))
            return status;
        const Limb kind = limbOf(model);
        // The constraints are asked only about joints, and at the current time. The same joint can
        // therefore be accepted at one frame and refused at another.
        if (kind == EFFECTOR || (kind == JOINT && VN_invKinIsBreakJnt(model, VN_ACTIVE_CONSTRAINTS, time)))
            return work(model);
        return VN_error(VN_ERR_ERROR, (std::string(function) + "(): Element is not an effector").c_str());
    });
}

int QLN_chainGetGoal(const QLN_Scene *scene, const QLN_Elem *effector, float *x, float *y, float *z)
{
    if (const int status = qln_refuseNull(
            "QLN_chainGetGoal",
            {{scene, "scene:"}, {effector, "effector:"}, {x, "etrnx:"}, {y, "etrny:"}, {z, "etrnz:"}}))
        return status;

    return withEffector("QLN_chainGetGoal", scene, effector, [=](const __VN_Model *model) {
        // invKin can be null, so it is tested before its state is read. Without a goal the three
        // outputs keep their old values.
        if (!model->invKin || model->invKin->goalState != VN_IKGOAL_SET)
            return int(VN_ERR_NO_GOAL);
        *x = model->invKin->goal.x;
        *y = model->invKin->goal.y;
        *z = model->invKin->goal.z;
        return 0;
    });
}

int QLN_chainSetGoal(const QLN_Scene *scene, const QLN_Elem *effector, float x, float y, float z)
{
    if (const int status = qln_refuseNull("QLN_chainSetGoal", {{scene, "scene:"}, {effector, "effector:"}}))
        return status;
    // Gathers the numbers into one vector, so that a single check covers all three before the
    // model is touched and the lambda captures one value.
    const VN_Vector goal = {x, y, z};
    if (const int status = qln_refuseInfinite("QLN_chainSetGoal(): ", 3, &goal.x))
        return status;

    return withEffector("QLN_chainSetGoal", scene, effector, [=](__VN_Model *model) {
        VN_invKinSetGoal(model, goal);
        return 0;
    });
}

// ---- Attributes

int qln_chainVerify(const QLN_Scene *scene, const QLN_Elem *element)
{
    // With model checks switched off only qln_modelCheck() runs, and a model that is no joint is
    // not refused here for its kind.
    if (!qln_verifyFlagGet(QLN_VERIFY_MODELS))
        return qln_modelCheck(scene, element);
    int type = 0;
    if (const int status = QLN_modelGetType(scene, element, &type))
        return status;
    return type == VN_MODELTYPE_JOINT
               ? 0
               : VN_error(QLN_ERR_ELEMENT_KIND, "qln_chainVerify(): Model is not a joint");
}

// Follows the pattern of qln_chainVerify() but needs both type and role. It is narrower than
// limbOf(): only VN_ALGO_EFFECTOR passes, not VN_ALGO_DYN_EFFECTOR.
int qln_effectorVerify(const QLN_Scene *scene, const QLN_Elem *element)
{
    if (!qln_verifyFlagGet(QLN_VERIFY_MODELS))
        return qln_modelCheck(scene, element);
    int type = 0, role = 0;
    if (const int status = QLN_modelGetType(scene, element, &type))
        return status;
    // The role is asked for only when the type fits. If that call fails, the answer is
    // QLN_ERR_ELEMENT_KIND and not the status of the call.
    const bool isEffector = type == VN_MODELTYPE_NULL && QLN_modelGetAlgorithm(scene, element, &role) == 0 &&
                            role == VN_ALGO_EFFECTOR;
    return isEffector ? 0 : VN_error(QLN_ERR_ELEMENT_KIND, "qln_effectorVerify(): Model is not an effector");
}

int QLN_chainGetType(const QLN_Scene *scene, const QLN_Elem *joint, int *type)
{
    // The first braces say who asks, how the element is verified and where it is. The second list
    // has a row for each value, with its attribute, its output and the name for messages.
    return qln_attributesGet<int>({"QLN_chainGetType(): ", qln_chainVerify, scene, joint},
                                  {{VN_FCV_CHAIN_KIND, type, "chntyp:"}});
}

int QLN_chainGetPreferredRotation(const QLN_Scene *scene, const QLN_Elem *joint, float *x, float *y, float *z)
{
    return qln_attributesGet<float>({"QLN_chainGetPreferredRotation(): ", qln_chainVerify, scene, joint},
                                    {{VN_FCV_PREFERRED_ROTATION_X, x, "protx:"},
                                     {VN_FCV_PREFERRED_ROTATION_Y, y, "proty:"},
                                     {VN_FCV_PREFERRED_ROTATION_Z, z, "protz:"}});
}

int QLN_chainSetPreferredRotation(const QLN_Scene *scene, const QLN_Elem *joint, float x, float y, float z)
{
    // One call takes all three axes, in the same order as in the getter. Keep the two tables in
    // step.
    return qln_attributesSet<float>({"QLN_chainSetPreferredRotation(): ", qln_chainVerify, scene, joint},
                                    {{VN_FCV_PREFERRED_ROTATION_X, x},
                                     {VN_FCV_PREFERRED_ROTATION_Y, y},
                                     {VN_FCV_PREFERRED_ROTATION_Z, z}});
}

int QLN_effectorGetRotationFlag(const QLN_Scene *scene, const QLN_Elem *effector, int *flag)
{
    // Messages carry the name in this string, which differs from the function's own.
    return qln_attributesGet<int>(
        {"QLN_effectorGetDisinheritRotationFlag(): ", qln_effectorVerify, scene, effector},
        {{VN_FCV_EFFECTOR_ROTATION, flag, "effcns:"}});
}

int QLN_effectorSetRotationFlag(const QLN_Scene *scene, const QLN_Elem *effector, int flag)
{
    // Any value other than 0 is stored as 1, so a flag of 7 reads back as 1.
    return qln_attributesSet<int16_t>(
        {"QLN_effectorSetDisinheritRotationFlag(): ", qln_effectorVerify, scene, effector},
        {{VN_FCV_EFFECTOR_ROTATION, int16_t(flag != 0)}});
}
