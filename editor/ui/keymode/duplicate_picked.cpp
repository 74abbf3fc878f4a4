// COPY: duplicates the clicked object.

#include "editor/ui/keymode/keys.h"

#include "core/database/chapters.h"
#include "core/database/settings.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/model_types.h"
#include "core/model/scene_valid.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "editor/model/duplicate.h"
#include "editor/model/duplicate/copy_in_scene.h"
#include "editor/view/pick.h"

// A press enters at vn_supraDuplicate, which picks the node under the pointer and chooses by its
// kind: models go to duplicateModel or, while tags or polygons are being manipulated, to the copy
// of the selection; lights, materials, 3D textures and waves go to duplicateObject. 2D textures
// and animation only get a message. A refused model ends the command before the selection or the
// scene has changed, and thus without the final check of the scene.
static constexpr int POLYGONS = 1; // for vn_duplicateSelection: copies polygons, not whole objects

static void refuse(const char *reason)
{
    VN_statusDisplayMessage(reason, VN_SEVERITY_WARNING);
}

// In single selection, only the copy will be selected.
static void clearSingleSelection()
{
    const VN_GrafList *list = vn_currentGrafList();
    // With multiple selection the sources stay selected beside their copies.
    if (list && !list->multiSelect)
        vn_unselectAll();
}

static bool duplicateModel(const VN_Event &press, __VN_GrafNode *node)
{
    const vn_PickedModel picked = vn_pickedModel(press, vn_modelOf(node));
    if (!VN_skeValidateCopyDelete(picked.part, picked.state)) {
        refuse("A part of a chain cannot be duplicated");
        return false;
    }
    if (const char *refusal = vn_dynaCopyRefusal(picked.root, picked.state)) {
        refuse(refusal);
        return false;
    }

    // Comes after both refusals, so that a refused copy leaves the user's selection as it was.
    clearSingleSelection();
    // If copies are to go below the source's parent, a left or middle press gives true. A right
    // press gives false, because it copies from the root of the tree.
    const bool toParent = VN_glbDuplic.connectionTo == VN_COPIES_BELOW_SOURCES_PARENT && !picked.isTree;
    vn_CopiedTogether together;
    vn_copyModel({.node = node, .model = picked.root, .state = picked.state, .isSelected = true},
                 {.hasParents = toParent}, together);
    VN_dynamicChainsUpdate();
    // The warning concerns the source, whose node is looked up from picked.root, as a right press
    // may have led to another model than the clicked one.
    vn_warnOfIncompleteCopies(VN_findGlData(vn_currentGrafList(), picked.root, VN_GRAF_MODEL), picked.state);
    return true;
}

static void duplicateObject(const __VN_GrafNode *node)
{
    clearSingleSelection();
    vn_copyObject(node);
}

void vn_supraDuplicate(VN_Event *press)
{
    __VN_GrafNode *node = VN_gLSelect(static_cast<__VN_Grafport *>(press->data));
    if (!node)
        return;

    switch (vn_kindOfNode(node->type)) {
    case VN_CHAP_MODELS:
        // The selection is copied, whichever model or button was used for the click.
        if (VN_glbManip.target == VN_MANIP_TAG || VN_glbManip.target == VN_MANIP_POL)
            vn_duplicateSelection(POLYGONS);
        else if (!duplicateModel(*press, node))
            return;
        break;
    case VN_CHAP_LIGHTS:
    case VN_CHAP_MATERIALS:
    case VN_CHAP_TEXTURES3D:
    case VN_CHAP_WAVES:
        duplicateObject(node);
        break;
    case VN_CHAP_TEXTURES2D:
        VN_statusDisplayMessage("2D Textures cannot be duplicated..", VN_SEVERITY_MESSAGE);
        break;
    case VN_CHAP_ANIMATION:
        VN_statusDisplayMessage("Animation cannot be duplicated..", VN_SEVERITY_MESSAGE);
        break;
    // Other kinds, cameras among them, are passed over without a message.
    default:
        break;
    }
    vn_checkScene();
}
