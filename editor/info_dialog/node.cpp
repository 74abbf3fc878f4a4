// Opens the information page that suits an object, and contains the page of models without geometry.

#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/dialog/dialog.h"
#include "core/geometry/spline.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/chain_types.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/light.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "dialogs/node_information.h"
#include "editor/anim/dialogs.h"
#include "editor/database/scenefile.h"
#include "editor/deform/wave_commands.h"
#include "editor/info_dialog.h"
#include "editor/info_dialog/page.h"
#include "editor/matter/camera.h"
#include "editor/matter/editors.h"
#include "editor/matter/light.h"
#include "editor/model/named_selection_dialogs.h"

// Gives the text for the page's kind item. A chain root is recognised first, then a joint, and
// only then does the role decide, so a joint is named as such whatever its role is.
static const char *kindOf(__VN_Model *model)
{
    const bool isRoot = model->type == VN_MODELTYPE_NULL &&
                        (model->role == VN_ALGO_CHAIN || model->role == VN_ALGO_DYN_CHAIN);
    // A root stands for itself, while other models look up the root of the chain they belong to.
    // The result may be null, for example for a plain null model, which the next line allows for.
    const __VN_Model *root = isRoot ? model : VN_skeChainRoot(model);
    // Whether a chain is 3D is stored in the root's inverse kinematics, not in its joints or leaf.
    // If there is no root or it has no such data, the chain counts as 2D.
    const bool isSpatial = root && root->invKin && root->invKin->chainType == VN_CHAIN_SPATIAL;
    if (isRoot)
        return isSpatial ? "3D chain root" : "2D chain root";
    if (model->type == VN_MODELTYPE_JOINT)
        return isSpatial ? "3D joint" : "2D joint";

    switch (model->role) {
    case VN_ALGO_EFFECTOR:
    case VN_ALGO_DYN_EFFECTOR:
        return isSpatial ? "3D chain leaf" : "2D chain leaf";
    case VN_ALGO_GRAVITY:
    case VN_ALGO_DEF_GRAVITY:
        return "Gravity";
    case VN_ALGO_FORCE:
        return "Force";
    case VN_ALGO_WIND:
        return "Wind";
    case VN_ALGO_FAN:
        return "Fan";
    case VN_ALGO_NAIL:
        return "Nail";
    case VN_ALGO_CUS_ICON:
        return "Custom";
    case VN_ALGO_INSTANCE:
        return "Instance";
    case VN_ALGO_LIN_CONTROL:
        return "Velocity Control";
    case VN_ALGO_ANG_CONTROL:
        return "Rot. Velocity Control";
    default:
        return "Standard";
    }
}

void vn_dialogNodeInfo(__VN_GrafNode *node)
{
    using enum dialogs::node_information::Item;
    static constexpr vn_InfoItems items = vn_infoItems<dialogs::node_information::Item>();
    // With -1 there is no number for the model alone, so the page shows "-" unless the node is
    // selected as a branch.
    vn_InfoPage page(items, node, /*triangles=*/-1);
    if (!page.dialog)
        return;
    // This has to come before the loop, because the first call of next() draws the page.
    VN_setItemTitle(page.dialog, KIND, kindOf(page.model));
    // The body is empty because this page has no clicks of its own to handle. The loop must still
    // run until next() returns 0, as that is what renames the model and closes the dialog.
    while (page.next()) {
    }
}

static void showModelInfo(__VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    // These two types are sent off before the switch, since there a model without a definition is
    // reported as unknown.
    if (model->type == VN_MODELTYPE_NULL || model->type == VN_MODELTYPE_JOINT)
        return vn_dialogNodeInfo(node);

    // Wrappers have no page, and so stand for models that lack their geometry.
    switch (model->definition ? model->type : VN_MODELTYPE_WRAPPER) {
    case VN_MODELTYPE_MESH:
        return vn_dialogMeshInfo(node);
    case VN_MODELTYPE_PATCH:
        return vn_dialogPatchInfo(node);
    case VN_MODELTYPE_FACE:
        return vn_dialogFaceInfo(node);
    case VN_MODELTYPE_SPLINE:
        // The definition is read here to tell the splines apart. That can't meet a null pointer,
        // because a model without a definition has already become a wrapper in the switch.
        return static_cast<VN_Spline *>(model->definition)->type == VN_SPLINETYPE_BEZIER
                   ? VN_dialogBezierInfo(node, /*point=*/0)
                   : vn_dialogSplineInfo(node);
    case VN_MODELTYPE_METABALL:
        return vn_dialogMetaballInfo(model);
    case VN_MODELTYPE_META_SYSTEM:
        return VN_dialogMetaballSettings(static_cast<VN_MetaSystem *>(model->definition));
    case VN_MODELTYPE_NURBS_CURVE:
        return vn_dialogNurbsCrvInfo(node);
    case VN_MODELTYPE_NURBS_SURFACE:
        return vn_dialogNurbsSrfInfo(node);
    default:
        VN_statusDisplayMessage("Unknown type: NO INFO available", VN_SEVERITY_STATUS);
    }
}

void VN_dialogGrafNodeInfo(__VN_GrafNode *node)
{
    if (!node)
        return;

    // Scenes and function curves are matched by their exact node type. The remaining nodes are
    // grouped by chapter below, where one case can cover several node types.
    if (node->type == VN_GRAF_SCENE)
        return VN_dialogDescrInfo(node);
    if (node->type == VN_GRAF_FCURVE)
        return VN_dialogFcvInfo(vn_curveOf(node));

    switch (vn_kindOfNode(node->type)) {
    case VN_CHAP_MODELS:
        return showModelInfo(node);
    case VN_CHAP_CAMERAS:
        // The node isn't passed on: the dialog gets the camera of VN_procData, whichever camera
        // node was given.
        return VN_setCamera(VN_procData->camera);
    case VN_CHAP_LIGHTS:
        // A sun belongs to the lights but has a dialog for its position instead of the general
        // light editor.
        if (node->type == VN_GRAF_SUN)
            return VN_displaySunPositionDialog(vn_lightOf(node), /*canChangeLocation=*/1);
        return VN_editLightDialog(node);
    case VN_CHAP_WAVES:
        return VN_waveEditItem();
    case VN_CHAP_NSELECTIONS:
        return VN_dialogNamedSelections(node);
    case VN_CHAP_MATERIALS:
        VN_smallmaterialEditor(node);
        return;
    case VN_CHAP_TEXTURES2D:
        VN_smallt2dEditor(node);
        return;
    case VN_CHAP_TEXTURES3D:
        VN_smallt3dEditor(node);
        return;
    // Nodes of other chapters have no page, and the request ends without a message.
    default:
        return;
    }
}

void VN_dialogSelectionInfo()
{
    const VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return;
    // A page describes one object, so multiple selection is refused with a notice rather than
    // showing the last selected object alone.
    if (list->multiSelect)
        VN_systemNotice("To have information on object", "You must be in single selection mode", "");
    else
        VN_dialogGrafNodeInfo(list->lastSelected);
}
