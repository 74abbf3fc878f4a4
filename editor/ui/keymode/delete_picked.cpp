// DELETE: deletes the clicked object, its branch or its whole tree, in one step of the undo history.

#include "editor/ui/keymode/keys.h"

#include <string>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/manipulation.h"
#include "core/system/status.h"
#include "editor/model/commands.h"
#include "editor/model/point_edit.h"
#include "editor/ui/canvas.h"
#include "editor/view/pick.h"

// A press enters at vn_supraDelete, which picks the node under the pointer and works out its name
// and whether it will stay, while the node still exists. deleteNode then chooses by the kind of
// node: a model goes through deleteModel, which may refuse, unless tags or polygons are being
// manipulated, and the other kinds that can be deleted leave the current list directly. The result
// tells vn_supraDelete whether to go on with the clean-up of animations, the check of the scene
// and the message.
static bool deleteModel(const VN_Event &press, __VN_GrafNode *node)
{
    const vn_PickedModel picked = vn_pickedModel(press, vn_modelOf(node));
    // One reason is shown at most. That of the chain replaces that of the dynamics, and the
    // relation to the father is examined only if neither of them objects.
    const char *refusal = vn_dynaDeleteRefusal(picked.root, picked.state);
    if (!VN_skeValidateCopyDelete(picked.part, picked.state))
        refusal = "A part of a chain cannot be deleted";
    else if (!refusal && vn_nullMakesSurface(picked.root->father))
        refusal = "Can't delete a part of a hierarchy in relation.";
    if (refusal) {
        VN_statusDisplayMessage(refusal, VN_SEVERITY_WARNING);
        return false;
    }

    // True for the middle and the right button; the left one deletes the node alone.
    const bool isBranch = picked.state == VN_SELECTED_HEAD;
    VN_GrafList *list = vn_currentGrafList();
    // After a right press the root is usually not the node that was clicked, so its own node is
    // looked up in the list.
    __VN_GrafNode *rootNode = VN_findGlData(list, picked.root, VN_GRAF_MODEL);
    // Has to precede the deletion, as it works on the node that the next call removes.
    vn_envelopeReleaseDeleted(rootNode, isBranch);
    VN_graflistDeleteNode(list, rootNode, isBranch);
    return true;
}

// Returns false if the object can't be deleted
static bool deleteNode(const VN_Event &press, __VN_GrafNode *node)
{
    switch (vn_kindOfNode(node->type)) {
    case VN_CHAP_MODELS:
        // The click on a model then serves only as a trigger: the selection is deleted, whichever
        // model or button was used.
        if (VN_glbManip.target == VN_MANIP_TAG || VN_glbManip.target == VN_MANIP_POL) {
            VN_mdlDeleteSelection(VN_glbManip.target, /*expected=*/VN_glbManip.target);
            return true;
        }
        return deleteModel(press, node);
    case VN_CHAP_LIGHTS:
    case VN_CHAP_WAVES:
    case VN_CHAP_NSELECTIONS:
    case VN_CHAP_MATERIALS:
    case VN_CHAP_TEXTURES2D:
    case VN_CHAP_TEXTURES3D:
    case VN_CHAP_ANIMATION:
        // The button makes no difference for these kinds: only the picked node goes.
        VN_graflistDeleteNode(vn_currentGrafList(), node, /*deleteBranch=*/0);
        return true;
    case VN_CHAP_CAMERAS:
        VN_statusDisplayMessage("The camera can't be deleted.", VN_SEVERITY_WARNING);
        return false;
    default:
        return false;
    }
}

// Returns the name of the object that the press deletes, which may be another one than `node`; "": only a part of an
// object
static std::string nameOfPicked(const VN_Event &press, __VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    // Follows the same targets as deleteNode. The empty name keeps vn_supraDelete from naming the
    // deletion and from reporting an object as deleted.
    if (model && (VN_glbManip.target == VN_MANIP_TAG || VN_glbManip.target == VN_MANIP_POL))
        return "";
    const char *name = model ? vn_pickedModel(press, model).root->name : VN_grafnodeGetName(node);
    // A std::string must not be built from null, so an object without a name gives "".
    return name ? name : "";
}

// A model that is deleted without its branch stays as long as it has parts.
static bool staysForParts(const VN_Event &press, __VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    if (!model)
        return false;
    const vn_PickedModel picked = vn_pickedModel(press, model);
    // Only a left press can give true here. A middle press on the same model with a son gives
    // VN_SELECTED_HEAD and so false.
    return picked.state == VN_SELECTED_NODE && picked.root->son;
}

void vn_supraDelete(VN_Event *press)
{
    __VN_GrafNode *node = VN_gLSelect(static_cast<__VN_Grafport *>(press->data));
    if (node) {
        // A copy of the text, since it is still needed for the message after the object has gone.
        const std::string name = nameOfPicked(*press, node);
        const bool stays = staysForParts(*press, node);
        // Kept so that a cluster is closed here only if it was opened here, also when the deletion
        // was refused.
        const int opened = VN_historyOpenCluster();
        const bool deleted = deleteNode(*press, node);
        if (deleted && !name.empty())
            vn_nameDeletion(name);
        if (opened)
            VN_historyCloseCluster();
        if (deleted) {
            VN_elemdictRemoveAllEmptyAnim(vn_currentDict(), chapters::animation);
            vn_checkScene();
            if (!name.empty())
                vn_printMessage(VN_SEVERITY_MESSAGE,
                                stays ? "%s still holds its parts. The middle mouse button deletes them, too."
                                      : "%s deleted.",
                                name.c_str());
            vn_historyTellLostFormulas();
        }
    }
}
