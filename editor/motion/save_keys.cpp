// Saves the current state of the selected objects as keys. The menu and its entry say which parameters are meant.

#include <math.h>

#include <algorithm>
#include <vector>

#include "core/anim/attribute_value/curve_target.h"
#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve/menu_curves.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/anim/savekey/keying.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/deform/cluster.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/wave.h"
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

// ---- One parameter

static int relationOf(int fcvType)
{
    int relation, rule, component;
    VN_fcvGetRelInfo(fcvType, &relation, &rule, &component);
    return relation;
}

// Gives the value that a key of this type would store now. Types without a curve target, or whose
// record isn't found, give 0.
static float valueNow(const __VN_GrafNode &node, int fcvType)
{
    const int relation = relationOf(fcvType);
    if (__VN_Model *model = vn_modelOf(&node)) {
        if (relation == VN_ATTR_MODEL_SCALING || relation == VN_ATTR_MODEL_ROTATION ||
            relation == VN_ATTR_MODEL_TRANSLATION) {
            const VN_Vector position = vn_placementForKeys(model, relation);
            // The curve types of x, y and z follow each other, so the distance from the first type
            // of the relation is the axis: 0 is x, 1 is y and 2 is z.
            const int axis = fcvType - VN_relGetFcvType(relation);
            return axis == 0 ? position.x : axis == 1 ? position.y : position.z;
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
    const float value = record ? vn_valueForCurve(*target, record) : 0.0f;
    // The sign of an area's scaling is dropped, so a scaling of -2 is saved as 2.
    return relation == VN_ATTR_AREA_SCALING ? fabsf(value) : value;
}

static bool isCamera(VN_GrafType type)
{
    return vn_kindOfNode(type) == VN_CHAP_CAMERAS;
}

static void saveKey(const __VN_GrafNode &node, int fcvType, bool link)
{
    // The function for waves takes no value, so none is looked up for them.
    const float value = node.type == VN_GRAF_WAVE ? 0.0f : valueNow(node, fcvType);
    // The last branch takes every other node for a light. This relies on saveSelected, which
    // passes on only nodes of the kind that belongs to the curve type.
    if (vn_graftypeIsModel(node.type))
        VN_savekeyModel(vn_modelOf(&node), fcvType, value, link);
    else if (isCamera(node.type))
        VN_savekeySingleCam(vn_cameraOf(&node), fcvType, value, link);
    else if (node.type == VN_GRAF_WAVE)
        VN_saveKeySingleWaveFcv(vn_waveOf(&node), fcvType);
    else
        VN_savekeyLit(vn_lightOf(&node), fcvType, value, link);
}

// ---- Several parameters, and special ones. False: the object doesn't have them

// The first entries of the menu. A further one saves the visibility.
enum MenuEntry : int { ALL, SCALING, ROTATION, TRANSLATION };

// Saves the keys for a menu entry, for the whole branch if its head is selected, otherwise for the
// node alone.
static bool saveNodeOrBranch(__VN_GrafNode *node, int entry)
{
    __VN_Model *model = vn_modelOf(node);
    if (node->selected == VN_SELECTED_HEAD) {
        // The order must match MenuEntry, since the entry is the index: 2 calls
        // vn_savekeyBranchRotate. Entry 4 is beyond TRANSLATION and saves the visibility instead.
        static constexpr void (*branch[])(__VN_Model *) = {vn_savekeyBranchAll, vn_savekeyBranchScale,
                                                           vn_savekeyBranchRotate, vn_savekeyBranchTranslate};
        entry <= TRANSLATION ? branch[entry](model) : vn_savekeyBranchHidden(model, node);
        return true;
    }
    switch (entry) {
    case ALL:
        VN_savekeyObjectAll(model);
        break;
    case SCALING:
        vn_keyPlacement(model, VN_ATTR_MODEL_SCALING);
        break;
    case ROTATION:
        vn_keyPlacement(model, VN_ATTR_MODEL_ROTATION);
        break;
    case TRANSLATION:
        vn_keyPosition(model);
        break;
    default:
        saveKey(*node, VN_FCV_NODE_VISIBLE, /*link=*/false);
    }
    return true;
}

// Uses the functions that save an object as a whole, so the list of curve types plays no part
// here.
static bool saveWhole(__VN_GrafNode *node)
{
    if (vn_graftypeIsModel(node->type))
        VN_savekeyObjectAll(vn_modelOf(node));
    else if (isCamera(node->type))
        VN_savekeyCamera(vn_cameraOf(node), node);
    else if (node->type == VN_GRAF_WAVE)
        saveKeyWaveAll(vn_waveOf(node));
    else
        vn_savekeyLight(vn_lightOf(node), node);
    return true;
}

static bool saveLattice(__VN_GrafNode *node, bool branch)
{
    __VN_Model *model = vn_modelOf(node);
    // Returning false leads to the message about missing lattices, unless another selected model
    // could be saved.
    if (!(branch ? model->nbBranchLat : model->nbNodeLat))
        return false;
    // The history has to be stored before the key changes the lattice.
    vn_modelSaveHistoryDeformers(node);
    vn_latticeAddKey(model, branch);
    return true;
}

static bool saveCluster(__VN_GrafNode *node)
{
    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_WITH_CLUSTERS);
    // Only -1 counts as a failure. vn_clusterAddKey also gives -2 for a replaced key and -3 when
    // cancelled, and neither leads to the error message.
    return vn_clusterAddKey(vn_modelOf(node)) != -1;
}

// Relies on the order of the curve types: all those from the position's x to the interest's z
// belong to the place of a light.
static bool isPlaceOfLight(int fcvType)
{
    return fcvType == VN_FCV_LIGHT_PATH || fcvType == VN_FCV_LIGHT_INTEREST_PATH ||
           (fcvType >= VN_FCV_LIGHT_POSITION_X && fcvType <= VN_FCV_LIGHT_INTEREST_Z);
}

// The first type decides about the special cases, so `types` must not be empty. The lattice,
// cluster and wave path cases ignore any further types.
static bool saveCurves(__VN_GrafNode *node, const std::vector<int> &types, bool link)
{
    if (node->type == VN_GRAF_SUN && isPlaceOfLight(types[0])) {
        // The position of a sun depends on time and location.
        if (vn_askSunPosition(vn_lightOf(node), /*canChangeLocation=*/true))
            saveKey(*node, VN_FCV_SUN_TIME, /*link=*/false);
        // Also true if the user cancels, since the sun is a valid object and no error should
        // appear.
        return true;
    }
    switch (types[0]) {
    case VN_FCV_NODE_LATTICE_KEYS:
    case VN_FCV_BRANCH_LATTICE_KEYS:
        return saveLattice(node, types[0] == VN_FCV_BRANCH_LATTICE_KEYS);
    case VN_FCV_CLUSTER_INTERPOLATION:
        return saveCluster(node);
    case VN_FCV_WAVE_PATH:
        VN_saveKeyWaveTranslate(vn_waveOf(node), VN_SPLINETYPE_CARDINAL, /*link=*/0);
        return true;
    }
    for (const int type : types)
        saveKey(*node, type, link);
    return true;
}

// ---- The commands

static void showKeys()
{
    vn_markKeyedNodes(VN_frameToSec(VN_frameCurrent));
}

namespace
{
struct Objects {
    VN_ChapKind kind;
    const char *none; // message if none is selected
};
} // namespace

// Tells which kind of object a curve type belongs to. Types of no camera, light or wave count as
// types of models, where the relation only changes the message.
static Objects objectsWith(int fcvType)
{
    const int chapter = VN_fcvGetChapidFromType(fcvType);
    if (chapter == chapters::cameras)
        return {VN_CHAP_CAMERAS, "A camera must be selected."};
    if (chapter == chapters::lights)
        return {VN_CHAP_LIGHTS, "A light must be selected."};
    if (chapter == chapters::waves)
        return {VN_CHAP_WAVES, "A wave must be selected."};
    switch (relationOf(fcvType)) {
    case VN_REL_NODE_CURVE_FITTING:
    case VN_REL_BRANCH_CURVE_FITTING:
        return {VN_CHAP_MODELS, "No model with a curve deformation is selected."};
    case VN_REL_NODE_SURFACE_FITTING:
    case VN_REL_BRANCH_SURFACE_FITTING:
        return {VN_CHAP_MODELS, "No model selected or model doesn't have patch fitting."};
    default:
        return {VN_CHAP_MODELS, "A model must be selected."};
    }
}

// Types that have nothing to do with fitting are allowed for all models.
static bool hasFitting(const __VN_Model *model, int fcvType)
{
    switch (relationOf(fcvType)) {
    case VN_REL_NODE_CURVE_FITTING:
        return model->nodeSplFit;
    case VN_REL_BRANCH_CURVE_FITTING:
        return model->branchSplFit;
    case VN_REL_NODE_SURFACE_FITTING:
        return model->nodePtchFit;
    case VN_REL_BRANCH_SURFACE_FITTING:
        return model->branchPtchFit;
    default:
        return true;
    }
}

// Needed only if models were found but none was saved. Of the functions passed to saveSelected,
// just those for lattices and clusters return false, so the last text is the one for clusters.
static const char *faultOfModels(int fcvType)
{
    return fcvType == VN_FCV_NODE_LATTICE_KEYS     ? "Model doesn't have node lattices."
           : fcvType == VN_FCV_BRANCH_LATTICE_KEYS ? "Model doesn't have branch lattices."
                                                   : "Cannot add cluster key";
}

// Calls `save` for all selected objects that can have curves of this type.
template <class Save>
static void saveSelected(int fcvType, Save save)
{
    const Objects objects = objectsWith(fcvType);
    // `isThere` separates two errors: nothing suitable was selected, or suitable objects couldn't
    // be keyed.
    bool isThere = false, isSaved = false, leavesSons = false;
    const void *lastSaved = nullptr;

    const int opened = VN_historyOpenCluster();
    const vn_WithUsersValues users(vn_currentDict()); // expressions still add to the values of keys
    for (__VN_GrafNode *node : vn_selectedNodes()) {
        if (vn_kindOfNode(node->type) != objects.kind || !node->data || node->data == lastSaved)
            continue; // a camera and its interest can both be selected
        // Skipped before `isThere` is set, so a selection without any fitting gets the message
        // that asks for one.
        if (vn_graftypeIsModel(node->type) && !hasFitting(vn_modelOf(node), fcvType))
            continue;
        lastSaved = node->data;
        isThere = true;
        // Concerns models selected as a single node, not as the head of a branch. Their held
        // children are released before the keys are saved, and the user is told afterwards.
        leavesSons |=
            node->selected == VN_SELECTED_NODE && vn_modelOf(node) && vn_forgetHeldSons(vn_modelOf(node));
        // `save` is called for each remaining object, even after one has succeeded. One success is
        // enough to avoid the error.
        isSaved |= save(node);
    }
    if (opened)
        VN_historyCloseCluster();

    if (isSaved && leavesSons)
        VN_displayStatusMessage("The children stayed in place, but have no keys.");
    if (isSaved)
        showKeys();
    else
        VN_displayStatusError(isThere ? faultOfModels(fcvType) : objects.none);
}

static void saveOfEntry(const VN_Event &event, bool link)
{
    // The first entry of these menus, "All", saves more than the curves of the other entries.
    constexpr int menusOfWholeObjects[] = {720, 721, 722, 810};
    const bool isWhole = event.code == 0 && std::ranges::count(menusOfWholeObjects, event.value);
    // `value` is the menu and `code` the entry in it. The first type of the list also decides
    // which kind of object is looked for.
    const std::vector<int> types = vn_curvesOfEntry(event.value, event.code);
    saveSelected(types[0], [&](__VN_GrafNode *node) {
        return isWhole ? saveWhole(node) : saveCurves(node, types, link);
    });
}

void vn_saveKeys(VN_Event *event)
{
    saveOfEntry(*event, /*link=*/false);
}

void vn_saveLinkedKeys(VN_Event *event)
{
    saveOfEntry(*event, /*link=*/true);
}

void vn_saveNodeOrBranchKeys(VN_Event *event)
{
    // The scaling type only makes saveSelected look for models. What is saved depends on the entry
    // in `event->code`.
    saveSelected(VN_FCV_MODEL_SCALING_X,
                 [=](__VN_GrafNode *node) { return saveNodeOrBranch(node, event->code); });
}
