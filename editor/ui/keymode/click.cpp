// A click in a view while a key is held does what the key says.

#include "editor/ui/keymode/keys.h"

#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/editor_calls.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/colour.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "editor/fcurve_editor.h"
#include "editor/fcurve_editor/key_marks.h"
#include "editor/geometry/mesh_command.h"
#include "editor/geometry/model_command.h"
#include "editor/model/module.h"
#include "editor/model/point_edit.h"
#include "editor/model/transform.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

static constexpr int SHOW_MENU = 150, SHOW_TAGS = 5, SHOW_POLYGONS = 9;

// Left the node, middle its branch, right the tree
static VN_SelectMode selectMode(const VN_Event &press)
{
    return press.code == gl::LEFTMOUSE     ? VN_SELECT_NODE
           : press.code == gl::MIDDLEMOUSE ? VN_SELECT_BRANCH
                                           : VN_SELECT_TREE;
}

static bool isOfType(const __VN_Grafport *view, int type)
{
    return view && view->camera && view->camera->viewType == type;
}

vn_PickedModel vn_pickedModel(const VN_Event &press, __VN_Model *model)
{
    const VN_SelectMode mode = selectMode(press);
    const bool isTree = mode == VN_SELECT_TREE;
    __VN_Model *part = isTree ? VN_skeChainRoot(model) : model;
    return {part, isTree ? VN_modelRoot(part) : part,
            mode == VN_SELECT_NODE ? VN_SELECTED_NODE : VN_SELECTED_HEAD, isTree};
}

// ---- Colours from the colour box ----

void vn_paintNode(__VN_GrafNode *node, int colour)
{
    node->colour = colour;
    if (__VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, nullptr, nullptr))
        elem->colour = colour;
}

static void paint(const VN_Event &press, __VN_Grafport *view)
{
    __VN_GrafNode *node = VN_gLSelect(view);
    if (!node)
        return;

    const bool known = view->grafList >= 0 && view->grafList < VN_nbGrafLists;
    VN_GrafList *list = known ? &VN_grafLists[view->grafList] : nullptr;
    const int colour = VN_colorSelect + VN_color1 + VN_select7WM;
    const VN_SelectMode mode = selectMode(press);
    if (mode == VN_SELECT_TREE)
        node = VN_graflistFindRoot(node);
    for (int left = mode == VN_SELECT_NODE ? 0 : node->nbSub; node && left >= 0; --left, node = node->next) {
        vn_paintNode(node, colour);
        if (!node->selected)
            VN_foolDisplay(list, 1, 0, node);
    }
}

// ---- The others ----

static bool isInCurves(const VN_Event *press)
{
    return isOfType(static_cast<const __VN_Grafport *>(press->data), VN_VIEW_FCURVES);
}

void vn_tagRectangle(VN_Event *press)
{
    if (isInCurves(press)) {
        VN_fcurveRectSetKeyTags(press, press->code);
        VN_refreshSelected(1);
    } else {
        VN_tagRect(press);
    }
}

void vn_dragPicked(VN_Event *press)
{
    const VN_GrafList *list = vn_currentGrafList();
    if (isInCurves(press)) {
        VN_cdragVector(press, -1, 0);
        VN_refreshDopeSheet(VN_REFRESH_BOTH | VN_REFRESH_SWAP);
    } else if (list) {
        VN_dragPoint(press, list->lastSelected, -1);
    }
}

// A spreadsheet has no camera to move. False: the user was told
static bool hasCamera(const __VN_Grafport *view, const char *action)
{
    if (!isOfType(view, VN_VIEW_SPREADSHEET))
        return true;
    VN_statusDisplayMessage(action, VN_SEVERITY_WARNING);
    return false;
}

int VN_checkSupra(VN_Event *event, int allowed)
{
    auto *view = static_cast<__VN_Grafport *>(event->data);
    const bool isSheet = isOfType(view, VN_VIEW_SPREADSHEET);
    const bool camera = allowed & VN_KEYS_CAMERA, edit = allowed & VN_KEYS_EDIT;

    switch (VN_supraMode) {
    case VN_KEYMODE_COLORBOX:
        if (!(VN_canvasMask & COLOUR_BOX_SHOWN))
            return 0;
        paint(*event, view);
        return 1;

    case VN_KEYMODE_SELECT:
    case VN_KEYMODE_RECTANGULAR_SELECT:
    case VN_KEYMODE_RECTANGULAR_UNSELECT:
        if (isSheet)
            return 0; // selects its own cells
        if (allowed & VN_KEYS_SELECT) {
            VN_autoGlSelect(view, selectMode(*event),
                            VN_supraMode == VN_KEYMODE_SELECT               ? VN_SELECT_TOGGLE
                            : VN_supraMode == VN_KEYMODE_RECTANGULAR_SELECT ? VN_SELECT_ON
                                                                            : VN_SELECT_OFF);
            VN_refreshAll(1);
            VN_refreshCounter();
        }
        return 1;

    case VN_KEYMODE_ZOOM:
        if (hasCamera(view, "Cannot zoom in a spreadsheet view") && camera)
            VN_doCam(event);
        return 1;
    case VN_KEYMODE_RECTANGULAR_ZOOM:
        if (hasCamera(view, "Cannot zoom in a spreadsheet view") && camera)
            VN_mdlrectzoom(event);
        return 1;
    case VN_KEYMODE_ORBIT:
        if (hasCamera(view, "Cannot orbit a spreadsheet view") && camera)
            VN_tumbling(event);
        return 1;
    case VN_KEYMODE_DOLLY:
        if (hasCamera(view, "Cannot dolly a spreadsheet view") && camera)
            VN_dolly(event);
        return 1;

    case VN_KEYMODE_DELETE:
        if (!isSheet && allowed & VN_KEYS_DELETE)
            vn_supraDelete(event);
        return 1;
    case VN_KEYMODE_COPY:
        if (!isSheet && allowed & VN_KEYS_DELETE)
            vn_supraDuplicate(event);
        return 1;

    case VN_KEYMODE_TAG:
        if (!isSheet && edit) {
            VN_setShowFlag(SHOW_MENU, SHOW_TAGS, 1); // or nobody would see them
            vn_tagRectangle(event);
        }
        return 1;
    case VN_KEYMODE_MOVE:
        if (!isSheet && edit)
            vn_dragPicked(event);
        return 1;
    case VN_KEYMODE_SLOPE:
        if (edit)
            VN_fcurveSlopeManagement(event, -1);
        return 1;
    case VN_KEYMODE_INTERPOLATION:
        if (edit)
            VN_fcurveInterpPoint(event, -1);
        return 1;
    case VN_KEYMODE_POLYGON:
        if (edit) {
            VN_setShowFlag(SHOW_MENU, SHOW_POLYGONS, 1);
            VN_rectSelectPolygonMode(event);
        }
        return 1;
    case VN_KEYMODE_RAYCASTPOLYGON:
        if (edit)
            VN_polySelection();
        return 1;

    case VN_KEYMODE_HISTORY:
        if (allowed & VN_KEYS_HISTORY && event->code != gl::MIDDLEMOUSE)
            event->code == gl::RIGHTMOUSE ? vn_historyRedoCommand() : vn_historyUndoCommand();
        return 1;
    case VN_KEYMODE_HIGHLIGHTPOLYGON:
    case VN_KEYMODE_CUSTOM_LAYOUT:
        return 1;
    default:
        return 0;
    }
}
