// What the selected objects are now becomes keys. Which of their parameters, tell the menu and its entry.

#include <math.h>

#include <vector>

#include "core/anim/attribute_value/curve_target.h"
#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/anim/savekey/keying.h"
#include "core/database/chapters.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/deform/cluster.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/wave.h"
#include "core/editor_calls.h"
#include "core/geometry/spline.h"
#include "core/matter/light.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"
#include "editor/anim/key_view.h"
#include "editor/matter/light.h"
#include "editor/matter/pick_command.h"
#include "editor/model/transform.h"
#include "editor/motion/commands.h"

// ---- The menus

namespace
{
struct Keys {
    int menu, entry, first, last = first; // types of the f-curves
    int link = 0;                         // of paths: the key is tied to its point
};
} // namespace

static std::vector<Keys> allKeys()
{
    std::vector<Keys> keys = {
        {720, 3, VN_FCV_MODEL_PATH},
        {720, 4, VN_FCV_MODEL_PATH, VN_FCV_MODEL_PATH, 1},
        {720, 6, VN_FCV_SHAPE_INTERPOLATION},
        {720, 13, VN_FCV_NODE_VISIBLE},
        {720, 14, VN_FCV_BRANCH_VISIBLE},
        {720, 16, VN_FCV_BRANCH_MATTE},
        {720, 17, VN_FCV_NODE_MATTE},

        {721, 3, VN_FCV_CAMERA_ROLL},
        {721, 4, VN_FCV_FIELD_OF_VIEW},
        {721, 5, VN_FCV_CAMERA_NEAR},
        {721, 6, VN_FCV_CAMERA_FAR},
        {721, 7, VN_FCV_FOCAL_LENGTH, VN_FCV_FOCUS_DISTANCE},
        {721, 8, VN_FCV_NEAR_FOCUS, VN_FCV_CONFUSION_CIRCLE},
        {721, 9, VN_FCV_CAMERA_VISIBLE},

        {722, 3, VN_FCV_SPOT_CONE},
        {722, 4, VN_FCV_SPOT_SPREAD},
        {722, 5, VN_FCV_LIGHT_COLOUR_RED, VN_FCV_LIGHT_COLOUR_BLUE},
        {722, 6, VN_FCV_LIGHT_START},
        {722, 7, VN_FCV_LIGHT_END},
        {722, 8, VN_FCV_LIGHT_UMBRA},
        {722, 9, VN_FCV_LIGHT_VISIBLE},
        {722, 10, VN_FCV_AREA_ROTATION_X, VN_FCV_AREA_ROTATION_Z},
        {722, 11, VN_FCV_AREA_SCALING_X, VN_FCV_AREA_SCALING_Z},
    };

    // All, X, Y, Z
    for (const auto &[menu, x] :
         {std::pair(725, VN_FCV_MODEL_SCALING_X), std::pair(726, VN_FCV_MODEL_ROTATION_X),
          std::pair(727, VN_FCV_MODEL_TRANSLATION_X), std::pair(752, VN_FCV_WAVE_SCALING_X),
          std::pair(753, VN_FCV_WAVE_ROTATION_X), std::pair(773, VN_FCV_WAVE_TRANSLATION_X)}) {
        keys.push_back({menu, 0, x, x + 2});
        for (int axis = 0; axis < 3; ++axis)
            keys.push_back({menu, axis + 1, x + axis});
    }

    // Path, linked path; X, Y and Z, X, Y, Z
    constexpr int places[][3] = {{777, VN_FCV_CAMERA_PATH, VN_FCV_CAMERA_POSITION_X},
                                 {776, VN_FCV_INTEREST_PATH, VN_FCV_CAMERA_INTEREST_X},
                                 {805, VN_FCV_LIGHT_PATH, VN_FCV_LIGHT_POSITION_X},
                                 {806, VN_FCV_LIGHT_INTEREST_PATH, VN_FCV_LIGHT_INTEREST_X}};
    for (const auto &[menu, path, x] : places) {
        keys.push_back({menu, 0, path});
        keys.push_back({menu, 1, path, path, 1});
        keys.push_back({menu, 2, x, x + 2});
        for (int axis = 0; axis < 3; ++axis)
            keys.push_back({menu, axis + 3, x + axis});
    }

    // All, scaling, rotation, translation; along a curve there is but one angle
    constexpr int fittings[][3] = {{797, VN_FCV_NODE_CURVE_FITTING_SCALING_X, 1},
                                   {796, VN_FCV_BRANCH_CURVE_FITTING_SCALING_X, 1},
                                   {767, VN_FCV_NODE_SURFACE_FITTING_SCALING_X, 3},
                                   {766, VN_FCV_BRANCH_SURFACE_FITTING_SCALING_X, 3}};
    for (const auto &[menu, first, angles] : fittings) {
        const int translation = first + 3 + angles;
        keys.push_back({menu, 0, first, translation + 2});
        keys.push_back({menu, 1, first, first + 2});
        keys.push_back({menu, 2, first + 3, translation - 1});
        keys.push_back({menu, 3, translation, translation + 2});
    }
    return keys;
}

static const Keys *findKeys(int menu, int entry)
{
    static const std::vector<Keys> keys = allKeys();
    for (const Keys &each : keys)
        if (each.menu == menu && each.entry == entry)
            return &each;
    return nullptr;
}

// ---- One parameter

static int relationOf(int fcvType)
{
    int relation, rule, component;
    VN_fcvGetRelInfo(fcvType, &relation, &rule, &component);
    return relation;
}

static float valueNow(const __VN_GrafNode &node, int fcvType)
{
    const int relation = relationOf(fcvType);
    if (__VN_Model *model = vn_grafnodeModel(&node)) {
        if (relation == VN_ATTR_MODEL_SCALING || relation == VN_ATTR_MODEL_ROTATION ||
            relation == VN_ATTR_MODEL_TRANSLATION) {
            const VN_Vector place = vn_placementInKeys(model, relation);
            const int axis = fcvType - VN_relGetFcvType(relation);
            return axis == 0 ? place.x : axis == 1 ? place.y : place.z;
        }
    }
    switch (fcvType) {
    case VN_FCV_NODE_VISIBLE:
    case VN_FCV_BRANCH_VISIBLE:
    case VN_FCV_CAMERA_VISIBLE:
    case VN_FCV_LIGHT_VISIBLE:
        return vn_keyOfVisibility(&node);
    default:
        break;
    }
    const vn_CurveTarget *target = vn_curveTarget(relation, fcvType);
    const void *record = target ? target->table->recordOf(node.data) : nullptr;
    const float value = record ? vn_curveValue(*target, record) : 0.0f;
    return relation == VN_ATTR_AREA_SCALING ? fabsf(value) : value;
}

static bool isCamera(VN_GrafType type)
{
    return vn_kindOfNode(type) == VN_CHAP_CAMERAS;
}

static void saveKey(const __VN_GrafNode &node, int fcvType, int link)
{
    const float value = node.type == VN_GRAF_WAVE ? 0.0f : valueNow(node, fcvType);
    if (vn_graftypeIsModel(node.type))
        VN_savekeyModel(static_cast<__VN_Model *>(node.data), fcvType, value, link);
    else if (isCamera(node.type))
        VN_savekeySingleCam(static_cast<VN_Camera *>(node.data), fcvType, value, link);
    else if (node.type == VN_GRAF_WAVE)
        VN_saveKeySingleWaveFcv(static_cast<wave_list_struct *>(node.data), fcvType);
    else
        VN_savekeyLit(static_cast<light *>(node.data), fcvType, value, link);
}

// ---- What is more than that. False: the object has no such thing

static bool saveNodeOrBranch(__VN_GrafNode *node, int entry)
{
    auto *model = static_cast<__VN_Model *>(node->data);
    if (node->selected == VN_SELECTED_HEAD) {
        static constexpr void (*branch[])(__VN_Model *) = {vn_savekeyBranchAll, vn_savekeyBranchScale,
                                                           vn_savekeyBranchRotate, vn_savekeyBranchTranslate};
        entry < 4 ? branch[entry](model) : vn_savekeyBranchHidden(model, node);
        return true;
    }
    switch (entry) {
    case 0:
        VN_savekeyObjectAll(model);
        break;
    case 1:
        vn_keyPlacement(model, VN_ATTR_MODEL_SCALING);
        break;
    case 2:
        vn_keyPlacement(model, VN_ATTR_MODEL_ROTATION);
        break;
    case 3:
        saveKey(*node, VN_FCV_MODEL_PATH, 0);
        break;
    default:
        saveKey(*node, VN_FCV_NODE_VISIBLE, 0);
    }
    return true;
}

static bool saveModel(__VN_GrafNode *node, int entry)
{
    enum : int { ALL, NODE_LATTICE = 7, BRANCH_LATTICE = 10, CLUSTER = 15 };
    auto *model = static_cast<__VN_Model *>(node->data);
    switch (entry) {
    case ALL:
        VN_savekeyObjectAll(model);
        return true;
    case NODE_LATTICE:
    case BRANCH_LATTICE:
        if (!(entry == NODE_LATTICE ? model->nbNodeLat : model->nbBranchLat))
            return false;
        vn_modelSaveHistoryDeformers(node);
        vn_latticeAddKey(model, entry == BRANCH_LATTICE);
        return true;
    case CLUSTER:
        VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_WITH_CLUSTERS);
        return vn_clusterAddKey(model) != -1;
    default:
        return true;
    }
}

static bool saveWave(__VN_GrafNode *node, int entry)
{
    auto *wave = static_cast<wave_list_struct *>(node->data);
    if (entry == 0)
        saveKeyWaveAll(wave);
    else
        VN_saveKeyWaveTranslate(wave, VN_SPLINETYPE_CARDINAL, 0);
    return true;
}

static bool saveCamera(__VN_GrafNode *node, int)
{
    VN_savekeyCamera(static_cast<VN_Camera *>(node->data), node);
    return true;
}

static bool saveLight(__VN_GrafNode *node, int)
{
    vn_savekeyLight(static_cast<light *>(node->data), node);
    return true;
}

static bool hasFitting(const __VN_Model *model, int menu)
{
    switch (menu) {
    case 797:
        return model->nodeSplFit;
    case 796:
        return model->branchSplFit;
    case 767:
        return model->nodePtchFit;
    case 766:
        return model->branchPtchFit;
    default:
        return true;
    }
}

// Where a sun stands is a matter of time and place.
static bool saveSun(const __VN_GrafNode &node, int menu)
{
    if (node.type != VN_GRAF_SUN || (menu != 805 && menu != 806))
        return false;
    if (vn_askSunPosition(static_cast<light *>(node.data), 1))
        saveKey(node, VN_FCV_SUN_TIME, 0);
    return true;
}

// ---- The command

namespace
{
struct Objects {
    bool (*areThese)(VN_GrafType type);
    const char *none;
    std::vector<int> menus;
    bool (*save)(__VN_GrafNode *node, int entry);
};
} // namespace

static bool isLight(VN_GrafType type)
{
    return vn_kindOfNode(type) == VN_CHAP_LIGHTS;
}

static bool isWave(VN_GrafType type)
{
    return type == VN_GRAF_WAVE;
}

static const Objects *objectsOf(int menu)
{
    static const Objects all[] = {
        {vn_graftypeIsModel, "A model must be selected.", {720, 725, 726, 727}, saveModel},
        {vn_graftypeIsModel, "A model must be selected.", {739}, saveNodeOrBranch},
        {vn_graftypeIsModel, "No model with a curve deformation is selected.", {796, 797}, nullptr},
        {vn_graftypeIsModel, "No model selected or model doesn't have patch fitting.", {766, 767}, nullptr},
        {isCamera, "A camera must be selected.", {721, 776, 777}, saveCamera},
        {isLight, "A light must be selected.", {722, 805, 806}, saveLight},
        {isWave, "A wave must be selected.", {810, 752, 753, 773}, saveWave},
    };
    for (const Objects &objects : all)
        for (const int each : objects.menus)
            if (each == menu)
                return &objects;
    return nullptr;
}

static const char *faultOfModels(int entry)
{
    return entry == 7    ? "Model doesn't have node lattices."
           : entry == 10 ? "Model doesn't have branch lattices."
                         : "Cannot add cluster key";
}

static void showKeys()
{
    VN_sceneKeySetColor(VN_frameToSec(VN_frameCurrent), 1, 0);
    vn_refreshViews();
}

void vn_saveKeys(VN_Event *event)
{
    const int menu = event->value, entry = event->code;
    const Objects *objects = objectsOf(menu);
    const Keys *keys = findKeys(menu, entry);
    bool isThere = false, isSaved = false, leavesSons = false;
    const void *before = nullptr;

    const int opened = VN_historyOpenCluster();
    for (__VN_GrafNode *node : vn_selectedNodes()) {
        if (!objects->areThese(node->type) || !node->data || node->data == before)
            continue; // a camera and its interest are selected both
        if (vn_graftypeIsModel(node->type) && !hasFitting(vn_grafnodeModel(node), menu))
            continue;
        before = node->data;
        isThere = true;
        leavesSons |= node->selected == VN_SELECTED_NODE && vn_grafnodeModel(node) &&
                      vn_takeHeldSons(vn_grafnodeModel(node));
        if (saveSun(*node, menu)) {
            isSaved = true;
        } else if (keys) {
            for (int type = keys->first; type <= keys->last; ++type)
                saveKey(*node, type, keys->link);
            isSaved = true;
        } else {
            isSaved |= objects->save && objects->save(node, entry);
        }
    }
    if (opened)
        VN_historyCloseCluster();

    if (isSaved && leavesSons)
        VN_displayStatusMessage("Its children were held back, and have no keys.");
    if (isSaved)
        showKeys();
    else
        VN_displayStatusError(isThere ? faultOfModels(entry) : objects->none);
}
