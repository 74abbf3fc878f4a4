// Evaluates one node of an update list by the handler of its relation, unless it is switched off.

#include "core/anim/updlist/update_node.h"

#include <algorithm>
#include <iterator>

#include "core/anim/dopesheet.h"
#include "core/anim/expression.h"
#include "core/anim/plot.h"
#include "core/construction/extrusion.h"
#include "core/construction/four_sided.h"
#include "core/construction/live_trim.h"
#include "core/construction/revolution.h"
#include "core/construction/skinning.h"
#include "core/construction/surface_frame.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/geometry/trim/trim.h"
#include "core/kinematics/constraint.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/current_scene.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/long_work.h"

// --- what acts

static bool isOneOf(int number, std::initializer_list<int> list)
{
    return std::find(list.begin(), list.end(), number) != list.end();
}

// An interest comes before its camera or spot light in the graph list, and has the same data.
static bool isSelected(const VN_UpdNode *node)
{
    const __VN_GrafNode *grafNode = VN_findGlData(vn_currentGrafList(), node->object, VN_GRAF_ANY);
    const light *lit = vn_lightOf(node);
    // The relations listed belong to the interest, which the search finds first. A camera's
    // VN_REL_CAMERA_PATH therefore moves on to the next list node, while VN_REL_INTEREST_PATH
    // stays on the one found. Lights that aren't spots have no interest in front of them and also
    // stay.
    const bool behindInterest =
        (node->chapter == chapters::cameras &&
         !isOneOf(node->relation,
                  {VN_REL_INTEREST_PATH, VN_ATTR_CAMERA_INTEREST, VN_REL_INTEREST_CONSTRAINT})) ||
        (lit && lit->type == VN_LIGHT_SPOT &&
         !isOneOf(node->relation,
                  {VN_REL_LIGHT_INTEREST_PATH, VN_ATTR_LIGHT_INTEREST, VN_REL_LIGHT_INTEREST_CONSTRAINT}));
    if (grafNode && behindInterest)
        grafNode = grafNode->next;

    // An object without a node in the graph list can't be selected by the user, so it counts as
    // selected and is still evaluated when the update is limited to the selection.
    return !grafNode || grafNode->selected != VN_SELECTED_NOT;
}

// Models that are evaluated even if they are hidden: skeletons move their skins, and effects read models.
static bool worksHidden(const __VN_Model *model)
{
    const bool movesSkin = model->envInfo && isOneOf(model->envRole, {VN_ENV_ROOT_CHAIN, VN_ENV_SKEL,
                                                                      VN_ENV_ROOT_GLOBAL, VN_ENV_ROOT_LOCAL});
    return model->dependMark || vn_modelIsSkeletonPart(model) || movesSkin;
}

// Commands plot, key and show the places of selected models, also of hidden ones.
static bool isHiddenAndUnused(const VN_UpdNode *node)
{
    // The visibility relations must run for hidden models too, or a curve could never show them
    // again. Expressions are exempt as well, and so are nodes marked as wanted.
    if (node->chapter != chapters::models || !node->object || node->isWanted ||
        isOneOf(node->relation, {VN_ATTR_NODE_VISIBLE, VN_ATTR_BRANCH_VISIBLE, VN_REL_EXPRESSION_LINK}))
        return false;

    __VN_Elem *elem = vn_elementAt(vn_currentDict(), *node);
    // The element's own link to the graph list saves a search. Without an element or a link, the
    // list is searched for the object.
    const __VN_GrafNode *grafNode = elem && elem->grafNode
                                        ? elem->grafNode
                                        : VN_findGlData(vn_currentGrafList(), node->object, VN_GRAF_ANY);
    // A node is skipped if its model is hidden, not selected, of no use to skins or effects, and
    // not used by other elements. The question to the dictionary comes last, so it is asked just
    // for models that pass the other tests.
    return grafNode && grafNode->display == VN_SHOW_HIDDEN && grafNode->selected == VN_SELECTED_NOT &&
           !worksHidden(vn_modelOf(node)) &&
           !VN_elemdictIsElemUsed(elem, node->relation == VN_REL_MODEL_ENVELOPE);
}

// VN_checkActiveTime lets these relations through without looking at their inputs, and hands them
// the unchanged time. A relation added here therefore needs a handler that tests the inputs
// itself, for example with vn_inputIsOn.
bool vn_checksItsInputs(int relation)
{
    return isOneOf(relation,
                   {VN_REL_POSITION_LIMIT, VN_REL_ROTATION_LIMIT, VN_REL_POSITION_CONSTRAINT,
                    VN_REL_ORIENTATION_CONSTRAINT, VN_REL_SCALING_CONSTRAINT, VN_REL_DIRECTION_CONSTRAINT,
                    VN_REL_BOUND_PLANE, VN_REL_PIVOT_PLANE, VN_REL_CLUSTER_CONSTRAINT,
                    VN_REL_CAMERA_CONSTRAINT, VN_REL_INTEREST_CONSTRAINT, VN_REL_LIGHT_CONSTRAINT,
                    VN_REL_LIGHT_INTEREST_CONSTRAINT, VN_REL_EXPRESSION_LINK});
}

bool vn_isLeftOut(const VN_UpdNode &node)
{
    return (VN_dopeSh.zoneShown && !VN_dopeIsElemActive(node.chapter, node.element)) ||
           (VN_updateSelection && !isSelected(&node));
}

// Returns nonzero if the node is to be evaluated, and sets *localTime to the time at which to do
// so. That is the given time, or an earlier one if an input has been switched off since, which
// freezes the object in the state it had then.
int VN_checkActiveTime(VN_UpdNode *node, float time, float *localTime)
{
    *localTime = time;
    if (vn_isLeftOut(*node) || isHiddenAndUnused(node) || !node->active)
        return 0;
    if (vn_checksItsInputs(node->relation))
        return 1;

    // Two kinds of "off" are kept apart here: inputs whose active flag is clear are counted and
    // can stop the node, while inputs switched off by an activation curve just move the time back.
    int inactive = 0;
    for (int i = 0; i < node->nbInputs; ++i) {
        const VN_UpdElem &input = node->inputs[i];
        inactive += !input.active;
        // With several inputs switched off, the earliest switch wins: at time 5, with switches at
        // 3 and 4, the node is evaluated at 3.
        if (input.activation &&
            VN_fcurveIntegerValue(input.activation, time, VN_READ_ANY_TIME, VN_AS_SWITCH) < 1) {
            float switchTime;
            VN_activationFcvCheckTime(input.activation, time, &switchTime);
            *localTime = std::min(*localTime, switchTime);
        }
    }

    // A node without inactive inputs runs, also one without inputs. Otherwise at least one input
    // must be active and the inactive ones must stay below the relation's limit: with three inputs
    // and a limit of 2, one inactive input is accepted, but two stop the node.
    return inactive == 0 ||
           (inactive < node->nbInputs && inactive < VN_reldictNbRelForDeactCount(&VN_RD, node->relation));
}

// Returns whether the activation curve is on at this time, and gives in *switchTime the time of
// the key that decides it. A missing curve or one without keys returns 0 and leaves *switchTime at
// the given time.
int VN_activationFcvCheckTime(fcurve *fcv, float time, float *switchTime, int)
{
    *switchTime = time;
    if (!fcv || fcv->nbKeys <= 0)
        return 0;

    const VN_Fcvkey *first = fcv->keys, *end = first + fcv->nbKeys;
    const VN_Fcvkey *key = end - 1;
    // Before the first key, that key decides, so *switchTime may lie after the given time: for
    // time 2 and a first key at 5 it is 5. VN_checkActiveTime takes the minimum and so stays at 2.
    if (time <= first->time) {
        key = first;
    } else if (time < key->time) {
        // Finds the last key at or before the time. With keys at 0, 10 and 20 and time 12,
        // upper_bound stops at 20 and the step back gives 10. The branches around it ensure that
        // the time lies after the first key and before the last, so the step back stays within the
        // array.
        key = std::upper_bound(first, end, time, [](float t, const VN_Fcvkey &k) { return t < k.time; }) - 1;
        // Repeated keys with the same "off" value don't switch anything, so the search goes back
        // to the first of them. With values 1, 0, 0, 1 at 0, 10, 20 and 30, time 25 starts at the
        // key at 20 and ends at 10, where the curve was switched off.
        while (key->value < 1.0f && key != first && key[-1].value == key->value)
            --key;
    }

    *switchTime = key->time;
    return key->value > 0.0001f;
}

// --- what is to be done

namespace
{
// One line of a handler table: a range of relations and the function that evaluates them. The
// tables are constexpr and hold plain function pointers, so handlers with other parameters need
// one of the wrappers below.
struct Handler {
    using UpdateFunction = void (*)(VN_UpdNode *node, float time, VN_UpdPostInfo *post);

    constexpr Handler(int relation, UpdateFunction handler) : Handler(relation, relation, handler) {}
    constexpr Handler(int from, int to, UpdateFunction handler) : first(from), last(to), run(handler) {}

    // Both ends belong to the range, and a single relation is a range with equal ends.
    int first, last; // range of relations
    UpdateFunction run;
};
} // namespace

// These three make handlers of functions with fewer parameters.
template <void (*Update)(VN_UpdNode *, float)>
static void atTime(VN_UpdNode *node, float time, VN_UpdPostInfo *)
{
    Update(node, time);
}

template <void (*Update)(VN_UpdNode *, float)>
static void withSourcesInFrame(VN_UpdNode *node, float time, VN_UpdPostInfo *)
{
    // The object needs a name: it has to live until Update has returned, and an unnamed temporary
    // would be destroyed at the end of its own statement.
    const vn_SourcesInFrame sources(node);
    Update(node, time);
}

template <void (*Update)(VN_UpdNode *, VN_UpdPostInfo *)>
static void withPostInfo(VN_UpdNode *node, float, VN_UpdPostInfo *post)
{
    Update(node, post);
}

static void expression(VN_UpdNode *node, float time, VN_UpdPostInfo *)
{
    // Sets the flag in VN_viewerUpdOpt for the duration of this evaluation; the destructor puts
    // the former options back on return, so nodes evaluated later aren't affected.
    const vn_OwnSubtreeOnly ownSubtree;
    VN_animExpressionEvaluate(node, time);
}

// Stricter than isSelected, which accepts any state but VN_SELECTED_NOT: here the object's state
// must be VN_SELECTED_NODE or VN_SELECTED_HEAD.
static bool isSelectedItself(const VN_UpdNode *node)
{
    return isOneOf(VN_stateGlData(vn_currentGrafList(), node->object), {VN_SELECTED_NODE, VN_SELECTED_HEAD});
}

static void pictureList(VN_UpdNode *node, float time, VN_UpdPostInfo *)
{
    __VN_LclMap *texture = vn_texture2DOf(node);
    // The update returns 1 while the frame still shows the same picture. The flags are set just
    // when it changes, which spares the texture a needless reload on the other frames.
    if (texture && texture->anim == VN_T2D_SCRIPT &&
        !vn_texture2DPictureListUpdate(texture, VN_secToFrame(time)))
        texture->glUpdate |= VN_UPDATE_PICTURE | VN_UPDATE_DEFINITION;
}

static void constraint(VN_UpdNode *node, float time, VN_UpdPostInfo *)
{
    vn_animModelConstraintUpdate(node, time, /*mode=*/-1);
}

static void symmetry(VN_UpdNode *node, float time, VN_UpdPostInfo *)
{
    vn_animModelSymConstrUpdate(node, time, /*mode=*/-1);
}

static void plane(VN_UpdNode *node, float time, VN_UpdPostInfo *)
{
    vn_animModelPlaneConstrUpdate(node, time);
}

// A pivot only acts on models that the user moves or plots.
static void pivot(VN_UpdNode *node, float time, VN_UpdPostInfo *post)
{
    if ((VN_glbAnim.plotMode != VN_PLOT_NONE || VN_glbAnim.constraintUpdating) && isSelectedItself(node))
        plane(node, time, post);
}

static void ikGoal(VN_UpdNode *node, float time, VN_UpdPostInfo *)
{
    // The goal is solved first, before the algorithm's curve may switch the chain to or from the
    // simulation.
    vn_animIkGoalUpdate(node, time);
    vn_animAlgorithmUpdate(node, time);
}

// An up vector turns the camera while the camera's matrix is computed.
static void cameraRoll(VN_UpdNode *node, float, VN_UpdPostInfo *)
{
    float matrix[4][4];
    // The matrix itself is thrown away, since the call is made for its effect on the camera.
    if (node->object)
        VN_camMat(vn_cameraOf(node), matrix);
}

// The stretching isn't done here: *post asks the caller for it. When velocities are plotted, a
// model that is selected itself returns early and leaves *post as it was. During a simulation the
// kinematic state isn't refreshed.
static void quickStretch(VN_UpdNode *node, float, VN_UpdPostInfo *post)
{
    if (VN_glbAnim.plotMode == VN_PLOT_VELOCITY && isSelectedItself(node))
        return;
    if (!VN_glbAnim.simulating)
        VN_updnKineStateUpdate(node);
    *post = VN_UPDPOST_QUICK_STRETCH;
}

// Has nothing to evaluate and just reports to the caller through *post, which vn_updNodeUpdate
// guarantees isn't null.
static void clusterCentre(VN_UpdNode *, float, VN_UpdPostInfo *post)
{
    *post = VN_UPDPOST_CLUSTER_CENTRE;
}

// Sorted by relation
static constexpr Handler paramHandlers[] = {
    {VN_REL_PICTURE_SCRIPT, pictureList},
    {VN_ATTR_NODE_VISIBLE, atTime<vn_animModelVisibleUpdate>},
    {VN_ATTR_MODEL_ALGORITHM, atTime<vn_animAlgorithmUpdate>},
    {VN_ATTR_BRANCH_VISIBLE, atTime<vn_animModelVisibleUpdate>},
    {VN_ATTR_WAVE_DECAY, VN_ATTR_WAVE_SPREAD, atTime<vn_animWaveParamUpdate>},
    {VN_ATTR_CAMERA_VISIBLE, atTime<vn_animCamVisibleUpdate>},
    {VN_ATTR_LIGHT_VISIBLE, atTime<vn_animLigVisibleUpdate>},
    {VN_ATTR_AREA_ROTATION, atTime<vn_animAreaRotationUpdate>},
    {VN_ATTR_AREA_SCALING, atTime<vn_animAreaScalingUpdate>},
    {VN_ATTR_FADE_START, VN_ATTR_FADE_COLOUR, atTime<vn_animSettingsUpdate>},
    {VN_ATTR_FOG_START, VN_ATTR_FOG_THICKNESS, atTime<vn_animSettingsUpdate>},
    {VN_REL_CUSTOM_EFFECT, atTime<VN_cusUpdateEffect>},
    {VN_REL_EXPRESSION_LINK, expression},
};

// The order of the lines serves the binary search in find and has nothing to do with the order of
// evaluation. A new line must go where its relation number belongs, and ranges mustn't overlap.
// Models, waves, cameras and lights share handlers such as vn_animPathUpdate, which tells them
// apart by the node's relation.
static constexpr Handler transfoHandlers[] = {
    {VN_UPD_WAVE_MATRICES, VN_UPD_MODEL_MATRICES, atTime<VN_animTransfoUpdate>},
    {VN_ATTR_MODEL_SCALING, atTime<vn_animScalingUpdate>},
    {VN_ATTR_MODEL_ROTATION, atTime<vn_animRotationUpdate>},
    {VN_REL_POSITION_LIMIT, VN_REL_ROTATION_LIMIT, constraint},
    {VN_REL_POSITION_CONSTRAINT, constraint},
    {VN_REL_MODEL_PATH, atTime<vn_animPathUpdate>},
    {VN_ATTR_MODEL_TRANSLATION, atTime<vn_animTranslationUpdate>},
    {VN_REL_ORIENTATION_CONSTRAINT, VN_REL_DIRECTION_CONSTRAINT, constraint},
    {VN_REL_BOUND_PLANE, plane},
    {VN_REL_PIVOT_PLANE, pivot},
    {VN_REL_THREE_POINT_CONSTRAINT, atTime<vn_anim3PtsConstrUpdate>},
    {VN_REL_IK_GOAL, ikGoal},
    {VN_REL_TANGENT_CONSTRAINT, VN_REL_NORMAL_CONSTRAINT, constraint},
    {VN_REL_CLUSTER_CONSTRAINT, atTime<vn_animClusterCenterConstrUpdate>},
    {VN_REL_TWO_POINT_CONSTRAINT, atTime<vn_anim2PtsConstrUpdate>},
    {VN_REL_UP_VECTOR_CONSTRAINT, VN_REL_PREFERRED_AXIS, constraint},
    {VN_REL_SYMMETRY_CONSTRAINT, symmetry},
    {VN_REL_EXPLICIT_PATH, atTime<vn_animExplPathUpdate>},
    {VN_REL_GLOBAL_ENVELOPE, atTime<vn_animEnvelopeUpdate>},
    {VN_REL_VELOCITY_CONTROL, constraint},
    {VN_ATTR_WAVE_SCALING, atTime<vn_animScalingUpdate>},
    {VN_ATTR_WAVE_ROTATION, atTime<vn_animRotationUpdate>},
    {VN_REL_WAVE_PATH, atTime<vn_animPathUpdate>},
    {VN_ATTR_WAVE_TRANSLATION, atTime<vn_animTranslationUpdate>},
    {VN_REL_MODEL_DYNAMICS, atTime<vn_animDynamicsUpdate>},
    {VN_REL_NAIL_CONSTRAINT, constraint},
    {VN_REL_CAMERA_CONSTRAINT, atTime<vn_animCamConstrUpdate>},
    {VN_REL_CAMERA_PATH, atTime<vn_animPathUpdate>},
    {VN_REL_INTEREST_PATH, atTime<vn_animPathUpdate>},
    {VN_REL_INTEREST_CONSTRAINT, atTime<vn_animCamConstrUpdate>},
    {VN_REL_CAMERA_UP_VECTOR, cameraRoll},
    {VN_REL_LIGHT_CONSTRAINT, atTime<vn_animLigConstrUpdate>},
    {VN_REL_LIGHT_PATH, atTime<vn_animPathUpdate>},
    {VN_REL_LIGHT_INTEREST_PATH, atTime<vn_animPathUpdate>},
    {VN_REL_LIGHT_INTEREST_CONSTRAINT, atTime<vn_animLigConstrUpdate>},
    {VN_ATTR_SUN_TIME, atTime<vn_animSunUpdate>},
    {VN_REL_CUSTOM_EFFECT, atTime<VN_cusUpdateEffect>},
    {VN_REL_EXPRESSION_LINK, expression},
};

// Sorted like the tables above. The wrapper depends on what a handler needs: withSourcesInFrame
// for surfaces and curves built from other models, withPostInfo for those that report to the
// caller. The two fitting handlers take all three parameters and need no wrapper.
static constexpr Handler geomHandlers[] = {
    {VN_UPD_END_OF_GEOMETRY, withPostInfo<vn_animPostGeomUpdate>},
    {VN_REL_SHAPE_ANIMATION, atTime<animShapeUpdate>},
    {VN_REL_MODEL_ENVELOPE, atTime<vn_animEnvelopeUpdate>},
    {VN_REL_NODE_LATTICE, withPostInfo<vn_animLatticeUpdate>},
    {VN_REL_BRANCH_LATTICE, withPostInfo<vn_animLatticeUpdate>},
    {VN_REL_NODE_CURVE_FITTING, VN_REL_BRANCH_CURVE_FITTING, vn_animSplFittingUpdate},
    {VN_REL_NODE_SURFACE_FITTING, VN_REL_BRANCH_SURFACE_FITTING, vn_animPtchFittingUpdate},
    {VN_REL_QUICK_STRETCH, quickStretch},
    {VN_REL_ANIMATED_BOOLEAN, atTime<VN_animBooleanUpdate>},
    {VN_REL_CLUSTER_CENTRE, clusterCentre},
    {VN_REL_CLUSTER_CENTRE_MATRIX, clusterCentre},
    {VN_REL_EXTRUDED_SURFACE, withSourcesInFrame<VN_extrusionUpdate>},
    {VN_REL_REVOLVED_SURFACE, withSourcesInFrame<VN_revolutionUpdate>},
    {VN_REL_SKINNED_SURFACE, withSourcesInFrame<VN_skinningUpdate>},
    {VN_REL_FOUR_SIDED_SURFACE, withSourcesInFrame<VN_fourSidedUpdate>},
    {VN_REL_SURFACE_ZIP, atTime<VN_zipUpdate>},
    {VN_REL_EXTRACTED_CURVE, withSourcesInFrame<VN_extractionUpdate>},
    {VN_REL_TRIM_OR_PROJECTION, atTime<VN_trimUpdate>},
    {VN_REL_INVERTED_MODEL, atTime<VN_inverseUpdate>},
    {VN_REL_NODE_WAVE, VN_REL_BRANCH_WAVE, withPostInfo<vn_animWaveDeformUpdate>},
    {VN_REL_MODEL_CLUSTER, atTime<vn_animClusterUpdate>},
    {VN_REL_CUSTOM_EFFECT, atTime<VN_cusUpdateEffect>},
    {VN_REL_EXPRESSION_LINK, expression},
};

static constexpr Handler otherHandlers[] = {{VN_REL_EXPRESSION_LINK, expression}};

// This handler is returned by find when a table has no match, so its relation number is never
// compared with anything.
static constexpr Handler curvesHandler = {/*relation=*/0, atTime<vn_animCurvesUpdate>};

// Returns the handler of a relation. Without one, curves write the parameters that the tables describe.
template <size_t N>
static const Handler *find(const Handler (&handlers)[N], int relation)
{
    // Finds the first range that doesn't end before the relation, which needs ranges in ascending
    // order. With ranges 10 to 12 and 15 to 15, relation 11 gives the first one, and relation 13
    // gives the second.
    const Handler *handler = std::partition_point(std::begin(handlers), std::end(handlers),
                                                  [=](const Handler &h) { return h.last < relation; });
    // The range found may still begin after the relation, as 15 does for relation 13. That is a
    // gap in the table, and the curves handler takes it, as it does for relations beyond the last
    // range.
    return handler != std::end(handlers) && handler->first <= relation ? handler : &curvesHandler;
}

// Relations of rendering never become nodes, and those of the group CUSTOM only connect objects.
static const Handler *handlerOf(const VN_UpdNode *node)
{
    switch (node->group) {
    case VN_RELGR_PARAM:
        return find(paramHandlers, node->relation);
    case VN_RELGR_TRANSFO:
        return find(transfoHandlers, node->relation);
    case VN_RELGR_GEOM:
        return find(geomHandlers, node->relation);
    case VN_RELGR_OTHER:
        return find(otherHandlers, node->relation);
    default:
        // Nodes of other groups have no handler at all, not even the one for curves, and
        // vn_updNodeUpdate then runs nothing for them.
        return nullptr;
    }
}

void vn_updNodeUpdate(VN_UpdNode *node, float time, VN_UpdPostInfo *post)
{
    float localTime;
    if (!VN_checkActiveTime(node, time, &localTime)) {
        // A model whose own matrices aren't evaluated must still follow its father, or it would
        // stay behind when the father moves.
        if (node->relation == VN_UPD_MODEL_MATRICES)
            vn_animFollowFather(node);
        return;
    }

    // Lives until the function returns, so it covers the handler as well as the placing of the
    // area light.
    const vn_UnstoppableWork unstoppableWork;
    // Callers may pass null if they don't care about later work. The handlers write to *post
    // without a test, so they get this variable instead.
    VN_UpdPostInfo unusedPost = VN_UPDPOST_NONE;
    // Handlers get localTime, not time, which is how a relation that was switched off keeps its
    // object as it was at the switch.
    if (const Handler *handler = handlerOf(node))
        handler->run(node, localTime, post ? post : &unusedPost);
    // Any node of this group may have moved or turned the light, whichever handler ran, so the
    // outline is brought up to date here once instead of in each handler.
    if (node->group == VN_RELGR_TRANSFO && node->chapter == chapters::lights)
        vn_placeArea(vn_lightOf(node));
}
