// Clicks in views while keys are held. The table in modes.cpp assigns these functions to keys.

#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/colour.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "draw/interface_colours.h"
#include "editor/fcurve_editor.h"
#include "editor/fcurve_editor/key_marks.h"
#include "editor/model/commands.h"
#include "editor/model/point_edit.h"
#include "editor/ui/keymode/keys.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "platform/gl/devices.h"

// The left button selects the node, the middle one its branch, the right one its tree
static VN_SelectMode selectMode(const VN_Event &press)
{
    return press.code == gl::LEFTMOUSE     ? VN_ONLY_NODE
           : press.code == gl::MIDDLEMOUSE ? VN_WHOLE_BRANCH
                                           : VN_WHOLE_TREE;
}

// A left press gives the model itself as part and root, with VN_SELECTED_NODE. A middle press
// gives the same model with VN_SELECTED_HEAD. A right press also gives VN_SELECTED_HEAD, but
// climbs first to the root of the chain and from there to the root of the model, so part and root
// may differ only in this case.
vn_PickedModel vn_pickedModel(const VN_Event &press, __VN_Model *model)
{
    const VN_SelectMode mode = selectMode(press);
    const bool isTree = mode == VN_WHOLE_TREE;
    __VN_Model *part = isTree ? VN_skeChainRoot(model) : model;
    return {part, isTree ? VN_modelRoot(part) : part,
            mode == VN_ONLY_NODE ? VN_SELECTED_NODE : VN_SELECTED_HEAD, isTree};
}

void vn_selectPicked(VN_Event *press, VN_SelectOper oper)
{
    VN_autoGlSelect(static_cast<__VN_Grafport *>(press->data), selectMode(*press), oper);
}

// ---- Colours from the colour box ----

void vn_setNodeColour(__VN_GrafNode *node, int colour)
{
    node->colour = colour;
    // The colour is kept in two places, in the node and in its database element. A node without an
    // element gets only the first.
    if (__VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, nullptr, nullptr))
        elem->colour = colour;
}

void vn_colourPicked(VN_Event *press)
{
    auto *view = static_cast<__VN_Grafport *>(press->data);
    __VN_GrafNode *node = VN_gLSelect(view);
    if (!node)
        return;

    const int colour = VN_colorSelect + VN_color1 + VN_select7WM;
    const VN_SelectMode mode = selectMode(*press);
    // The loop below runs once more than nbSub: a head with nbSub 3 counts 3, 2, 1, 0 and colours
    // four nodes. The left button starts at 0 and colours one. The root must be found before the
    // loop, because nbSub is read from the node where the walk begins.
    if (mode == VN_WHOLE_TREE)
        node = VN_graflistFindRoot(node);
    // The nbSub nodes of a branch follow its head in the list.
    for (int remaining = mode == VN_ONLY_NODE ? 0 : node->nbSub; node && remaining >= 0;
         --remaining, node = node->next)
        vn_setNodeColour(node, colour);
}

// ---- Points, or keys of f-curves ----

static bool isInCurves(const VN_Event *press)
{
    const auto *view = static_cast<const __VN_Grafport *>(press->data);
    // A press without a view, or in a view without a camera, counts as one on points, not on
    // curves.
    return view && view->camera && view->camera->viewType == VN_VIEW_FCURVES;
}

void vn_tagRectangle(VN_Event *press)
{
    if (isInCurves(press)) {
        VN_fcurveRectSetKeyTags(press, press->code);
    } else {
        VN_tagRect(press);
    }
}

void vn_dragPicked(VN_Event *press)
{
    const VN_GrafList *list = vn_currentGrafList();
    if (isInCurves(press)) {
        VN_cdragVector(press, VN_KEY_AT_POINTER, VN_DRAG_ALONG_AXIS);
        vn_refreshDopeSheets();
    } else if (list) {
        // The object passed on is the one selected last; nothing is picked under the pointer here.
        // Without a current list the press does nothing.
        VN_dragPoint(press, list->lastSelected, /*point=*/-1);
    }
}
