// What one node of an update list does at a time: nothing while it is switched off, else what its relation stands for.

#include "core/anim/updlist/update_node.h"

#include <algorithm>
#include <iterator>

#include "core/anim/expression.h"
#include "core/database/elemdict.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/deform/envelope.h"
#include "core/editors/dopesheet.h"
#include "core/geometry/extrusion.h"
#include "core/geometry/four_sided.h"
#include "core/geometry/revolution.h"
#include "core/geometry/skinning.h"
#include "core/geometry/trim/trim.h"
#include "core/kinematics/constraint.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/texture2d.h"
#include "core/model/current_scene.h"
#include "core/opensyst/custom_dso.h"
#include "core/render/rencontrol.h"
#include "core/system/settings.h"

// --- what acts

static bool isOneOf(int number, std::initializer_list<int> list)
{
    return std::find(list.begin(), list.end(), number) != list.end();
}

// The interest of a camera or spot light stands in front of it, with the same object.
static bool isSelected(const VN_UpdNode *node)
{
    const __VN_GrafNode *found = VN_findGlData(vn_currentGrafList(), node->object, VN_GRAF_ANY);
    const auto *lit =
        node->chapter == VN_cid.id[VN_CHAP_LIGHTS] ? static_cast<light *>(node->object) : nullptr;
    const bool behindInterest =
        (node->chapter == VN_cid.id[VN_CHAP_CAMERAS] && !isOneOf(node->relation, {1114, 1115, 1116})) ||
        (lit && lit->type == VN_LIGHT_SPOT && !isOneOf(node->relation, {2114, 2115, 2116}));
    if (found && behindInterest)
        found = found->next;

    return !found || found->selected != VN_SELECTED_NOT;
}

// Skeletons move their skins, and effects read models, whether they are shown or not.
static bool worksHidden(const __VN_Model *model)
{
    const bool movesSkin = model->envInfo && isOneOf(model->envRole, {VN_ENV_ROOT_CHAIN, VN_ENV_SKEL,
                                                                      VN_ENV_ROOT_GLOBAL, VN_ENV_ROOT_LOCAL});
    return model->dependMark || vn_modelIsSkeletonPart(model) || movesSkin;
}

static bool isHiddenAndUnused(const VN_UpdNode *node)
{
    if (node->chapter != VN_cid.id[VN_CHAP_MODELS] || !node->object ||
        isOneOf(node->relation, {10, 12, 20010}))
        return false;

    __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), node->chapter, node->element);
    const __VN_GrafNode *found = elem && elem->grafNode
                                     ? elem->grafNode
                                     : VN_findGlData(vn_currentGrafList(), node->object, VN_GRAF_ANY);
    return found && found->display == VN_SHOW_HIDDEN &&
           !worksHidden(static_cast<__VN_Model *>(node->object)) &&
           !VN_elemdictIsElemUsed(elem, node->relation == 207);
}

// These look at their inputs themselves.
static bool judgesItsInputs(int relation)
{
    return isOneOf(relation, {102, 103, 111, 114, 115, 116, 117, 118, 126, 1111, 1116, 2111, 2116, 20010});
}

int VN_checkActiveTime(VN_UpdNode *node, float time, float *localTime)
{
    *localTime = time;
    if (VN_dopeSh.zoneShown && !VN_dopeIsElemActive(node->chapter, node->element))
        return 0;
    if ((VN_updateSelection && !isSelected(node)) || isHiddenAndUnused(node) || !node->active)
        return 0;
    if (judgesItsInputs(node->relation))
        return 1;

    int inactive = 0;
    for (int i = 0; i < node->nbInputs; ++i) {
        const VN_UpdElem &input = node->inputs[i];
        inactive += !input.active;
        if (input.activation && VN_fcurveIntegerValue(input.activation, time, 0, 1) < 1) {
            float switchTime;
            VN_activationFcvCheckTime(input.activation, time, &switchTime, 1);
            *localTime = std::min(*localTime, switchTime);
        }
    }

    return inactive == 0 ||
           (inactive < node->nbInputs && inactive < VN_reldictNbRelForDeactCount(&VN_RD, node->relation));
}

int VN_activationFcvCheckTime(fcurve *fcv, float time, float *switchTime, int)
{
    *switchTime = time;
    if (!fcv || fcv->nbKeys <= 0)
        return 0;

    const VN_Fcvkey *first = fcv->keys, *end = first + fcv->nbKeys;
    const VN_Fcvkey *key = end - 1;
    if (time <= first->time) {
        key = first;
    } else if (time < key->time) {
        key = std::upper_bound(first, end, time, [](float t, const VN_Fcvkey &k) { return t < k.time; }) - 1;
        while (key->value < 1.0f && key != first && key[-1].value == key->value)
            --key;
    }

    *switchTime = key->time;
    return key->value > 0.0001f;
}

// --- what is to be done

namespace
{
struct Handler {
    int first, last; // relations
    void (*run)(VN_UpdNode *node, float time, VN_UpdPostInfo *post);
};
} // namespace

template <void (*Update)(VN_UpdNode *, float)>
static void at(VN_UpdNode *node, float time, VN_UpdPostInfo *)
{
    Update(node, time);
}

template <void (*Update)(VN_UpdNode *, VN_UpdPostInfo *)>
static void leaving(VN_UpdNode *node, float, VN_UpdPostInfo *post)
{
    Update(node, post);
}

// Render settings are no element's object.
template <void (*Update)(VN_UpdNode *, float)>
static void onRenderSettings(VN_UpdNode *node, float time, VN_UpdPostInfo *)
{
    VN_UpdNode settings = *node;
    settings.object = &VN_defaultControl;
    Update(&settings, time);
}

static void expression(VN_UpdNode *node, float time, VN_UpdPostInfo *)
{
    const vn_OwnSubtreeOnly each;
    VN_animExpressionEvaluate(node, time);
}

static bool isSelectedItself(const VN_UpdNode *node)
{
    return isOneOf(VN_stateGlData(vn_currentGrafList(), node->object), {VN_SELECTED_NODE, VN_SELECTED_HEAD});
}

static void pictureList(VN_UpdNode *node, float time, VN_UpdPostInfo *)
{
    auto *texture = static_cast<__VN_LclMap *>(node->object);
    if (texture && texture->anim == 2 && !vn_texture2DPictureListUpdate(texture, VN_secToFrame(time)))
        texture->glUpdate |= 5;
}

static void constraint(VN_UpdNode *node, float time, VN_UpdPostInfo *)
{
    vn_animModelConstraintUpdate(node, time, -1);
}

static void symmetry(VN_UpdNode *node, float time, VN_UpdPostInfo *)
{
    vn_animModelSymConstrUpdate(node, time, -1);
}

static void plane(VN_UpdNode *node, float time, VN_UpdPostInfo *)
{
    vn_animModelPlaneConstrUpdate(node, time, -1, nullptr);
}

// A pivot only acts on what the user moves or records.
static void pivot(VN_UpdNode *node, float time, VN_UpdPostInfo *post)
{
    if ((VN_glbAnim.plotMode || VN_glbAnim.constraintUpdating) && isSelectedItself(node))
        plane(node, time, post);
}

static void ikGoal(VN_UpdNode *node, float time, VN_UpdPostInfo *)
{
    vn_animIkGoalUpdate(node, time);
    vn_animAlgorithmUpdate(node, time);
}

// An up vector turns the camera while its matrix is computed.
static void cameraRoll(VN_UpdNode *node, float, VN_UpdPostInfo *)
{
    float matrix[4][4];
    if (node->object)
        VN_camMat(static_cast<VN_Camera *>(node->object), matrix);
}

static void shape(VN_UpdNode *node, float time, VN_UpdPostInfo *)
{
    if (VN_glbAnim.plotMode != 4 || !isSelectedItself(node))
        animShapeUpdate(node, time);
}

static void quickStretch(VN_UpdNode *node, float, VN_UpdPostInfo *post)
{
    if (VN_glbAnim.plotMode == 5 && isSelectedItself(node))
        return;
    if (!VN_glbAnim.simulating)
        VN_updnKineStateUpdate(node);
    *post = VN_UPDPOST_QUICK_STRETCH;
}

static void clusterCentre(VN_UpdNode *node, float time, VN_UpdPostInfo *post)
{
    VN_animMdlClusterCnsUpdate(node, 1, 0, post, time);
}

static void clusterCentreMatrix(VN_UpdNode *, float, VN_UpdPostInfo *post)
{
    *post = VN_UPDPOST_CLUSTER_CENTRE;
}

// In rising order
static constexpr Handler paramHandlers[] = {
    {-400, -400, pictureList},
    {10, 10, at<vn_animModelParamUpdate>},
    {11, 11, at<vn_animAlgorithmUpdate>},
    {12, 16, at<vn_animModelParamUpdate>},
    {50, 53, at<vn_animModelParamUpdate>},
    {301, 312, at<vn_animMatParamUpdate>},
    {411, 426, at<vn_animTex2dParamUpdate>},
    {511, 532, at<vn_animTex3dParamUpdate>},
    {614, 615, at<vn_animWaveParamUpdate>},
    {1100, 1100, at<vn_animCamParamUpdate>},
    {1131, 1144, at<vn_animCamParamUpdate>},
    {2100, 2100, at<vn_animLigParamUpdate>},
    {2130, 2136, at<vn_animLigParamUpdate>},
    {2201, 2202, at<vn_animLigParamUpdate>},
    {3000, 3003, onRenderSettings<vn_animFadeUpdate>},
    {3030, 3035, onRenderSettings<vn_animFogUpdate>},
    {20000, 20000, at<VN_cusUpdateEffect>},
    {20010, 20010, expression},
};

static constexpr Handler transfoHandlers[] = {
    {-101, -100, at<VN_animTransfoUpdate>},
    {100, 100, at<vn_animScalingUpdate>},
    {101, 101, at<vn_animRotationUpdate>},
    {102, 103, constraint},
    {111, 111, constraint},
    {112, 112, at<vn_animPathUpdate>},
    {113, 113, at<vn_animTranslationUpdate>},
    {114, 116, constraint},
    {117, 117, plane},
    {118, 118, pivot},
    {119, 119, at<vn_anim3PtsConstrUpdate>},
    {120, 120, ikGoal},
    {124, 125, constraint},
    {126, 126, at<vn_animClusterCenterConstrUpdate>},
    {127, 127, at<vn_anim2PtsConstrUpdate>},
    {128, 129, constraint},
    {150, 150, symmetry},
    {160, 160, at<vn_animExplPathUpdate>},
    {206, 206, at<vn_animEnvelopeUpdate>},
    {238, 238, constraint},
    {610, 610, at<vn_animScalingUpdate>},
    {611, 611, at<vn_animRotationUpdate>},
    {612, 612, at<vn_animPathUpdate>},
    {613, 613, at<vn_animTranslationUpdate>},
    {800, 800, at<vn_animDynamicsUpdate>},
    {806, 806, constraint},
    {1111, 1111, at<vn_animCamConstrUpdate>},
    {1112, 1112, at<vn_animPathUpdate>},
    {1113, 1113, at<vn_animCamVecUpdate>},
    {1114, 1114, at<vn_animPathUpdate>},
    {1115, 1115, at<vn_animCamVecUpdate>},
    {1116, 1116, at<vn_animCamConstrUpdate>},
    {1117, 1117, cameraRoll},
    {1130, 1130, at<vn_animCamParamUpdate>},
    {2111, 2111, at<vn_animLigConstrUpdate>},
    {2112, 2112, at<vn_animPathUpdate>},
    {2113, 2113, at<vn_animLigVecUpdate>},
    {2114, 2114, at<vn_animPathUpdate>},
    {2115, 2115, at<vn_animLigVecUpdate>},
    {2116, 2116, at<vn_animLigConstrUpdate>},
    {2120, 2120, at<vn_animSunUpdate>},
    {2131, 2136, at<vn_animLigParamUpdate>},
    {20000, 20000, at<VN_cusUpdateEffect>},
    {20010, 20010, expression},
};

static constexpr Handler geomHandlers[] = {
    {-200, -200, leaving<vn_animPostGeomUpdate>},
    {200, 200, shape},
    {207, 207, at<vn_animEnvelopeUpdate>},
    {210, 210, leaving<vn_animLatticeUpdate>},
    {211, 211, at<vn_animLatticeParamUpdate>},
    {215, 215, leaving<vn_animLatticeUpdate>},
    {216, 216, at<vn_animLatticeParamUpdate>},
    {220, 221, vn_animSplFittingUpdate},
    {230, 231, vn_animPtchFittingUpdate},
    {239, 239, quickStretch},
    {241, 242, at<vn_animMetaballUpdate>},
    {245, 245, at<VN_animBooleanUpdate>},
    {246, 246, clusterCentre},
    {247, 247, clusterCentreMatrix},
    {250, 250, at<VN_extrusionUpdate>},
    {251, 251, at<VN_revolutionUpdate>},
    {252, 252, at<VN_skinningUpdate>},
    {253, 253, at<VN_fourSidedUpdate>},
    {255, 255, at<VN_zipUpdate>},
    {256, 256, at<VN_extractionUpdate>},
    {257, 257, at<VN_trimUpdate>},
    {260, 260, at<VN_inverseUpdate>},
    {600, 601, leaving<vn_animWaveDeformUpdate>},
    {700, 700, at<vn_animClusterUpdate>},
    {20000, 20000, at<VN_cusUpdateEffect>},
    {20010, 20010, expression},
};

static constexpr Handler otherHandlers[] = {{20010, 20010, expression}};

template <size_t N>
static const Handler *find(const Handler (&handlers)[N], int relation)
{
    const Handler *found = std::partition_point(std::begin(handlers), std::end(handlers),
                                                [=](const Handler &h) { return h.last < relation; });
    return found != std::end(handlers) && found->first <= relation ? found : nullptr;
}

// Relations of rendering never become nodes, and those of the group CUSTOM only tie objects together.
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
        return nullptr;
    }
}

void vn_updNodeUpdate(VN_UpdNode *node, float time, VN_UpdPostInfo *post)
{
    float localTime;
    if (!VN_checkActiveTime(node, time, &localTime)) {
        if (node->relation == VN_UPD_MODEL_MATRICES)
            vn_animFollowFather(node);
        return;
    }

    VN_UpdPostInfo nobodyAsks = VN_UPDPOST_NONE;
    if (const Handler *handler = handlerOf(node))
        handler->run(node, localTime, post ? post : &nobodyAsks);
}
