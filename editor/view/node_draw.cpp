// Draws one node of a graph list in a wire view. The caller has set the view, the planes and the line style.

#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/settings.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/deform/wave.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/hardware.h"
#include "draw/colours.h"
#include "draw/overlay.h"
#include "draw/scene_parts.h"
#include "editor/fcurve_editor.h"
#include "editor/schematic.h"
#include "editor/view/draw_list.h"
#include "editor/view/pick.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// Draws a single node according to its type and the kind of view. vn_drawGrafnode sets the colour,
// deals with schematic and spreadsheet views, and passes models and f-curves on to helpers. Models
// take their colour and selection from a separate state node, while curves, cameras and lights use
// the node itself. In picking mode models leave out their relation lines. Drawing isn't free of
// side effects: a hidden f-curve loses its selection.
static void setNodeColour(const __VN_GrafNode &node)
{
    VN_winColour(node.keyColour ? VN_color11 + VN_select2WM : node.colour);
}

// ---- Models

// A metaball system is drawn either as its surface or as its balls. Selected balls are always drawn.
static bool isShownByItsSystem(const __VN_Model *model, const __VN_GrafNode &node)
{
    // Without a definition the system can't be asked, so the model is drawn like any other.
    if (!model->definition)
        return false;
    // The system itself is left out while its surface is off, since its balls are drawn then.
    if (model->type == VN_MODELTYPE_META_SYSTEM)
        return !static_cast<const VN_MetaSystem *>(model->definition)->shown;
    if (model->type != VN_MODELTYPE_METABALL || node.selected)
        return false;

    const __VN_Model *parentSystem =
        VN_metaballGetParentSystem(static_cast<VN_Metaball *>(model->definition));
    // A ball without a parent system is drawn.
    return parentSystem && parentSystem->definition &&
           static_cast<const VN_MetaSystem *>(parentSystem->definition)->shown;
}

static void drawModelNode(__VN_Grafport *view, __VN_GrafNode *node, const __VN_GrafNode &state,
                          bool withOverlay)
{
    __VN_Model *model = vn_modelOf(node);
    if (isShownByItsSystem(model, state))
        return;

    if (!VN_pickingMode) { // relation lines to other models can't be picked
        vn_drawRelations(state, model);
        // Set again so that the model's lines don't depend on the colour that vn_drawRelations
        // leaves behind.
        setNodeColour(state);
    } else {
        vn_drawIcon(model);
    }
    vn_drawInPlace(model, [](__VN_Model *shown) { vn_modelDrawLines(shown, /*surfaces=*/true); });
    if (!withOverlay)
        return;

    vn_drawOverlay(state, model);
    // Textures are shown only for selected models that no lattice deforms.
    if (VN_shwTxt && state.selected && !VN_isLatticeDeformed(model))
        vn_textureFunc(view, node);
}

// ---- All kinds of nodes

static void drawFcurveNode(__VN_Grafport *view, __VN_GrafNode *node, bool withOverlay)
{
    fcurve *curve = vn_curveOf(node);
    if (curve->shown) {
        if (withOverlay)
            VN_fcurveFunc(view, curve, node->selected);
        return VN_fcurveDraw(curve, view);
    }

    // A hidden curve can't stay selected.
    VN_GrafList *list = vn_viewGrafList(view);
    // Has to be tested before the selection is cleared below. With multiple selection lastSelected
    // is kept.
    if (node->selected && list && !list->multiSelect)
        list->lastSelected = nullptr;
    node->selected = VN_SELECTED_NOT;
}

// stateNode may differ from node: it gives the colour, and for models also the selection.
// withOverlay matters only for models and f-curves.
void vn_drawGrafnode(__VN_Grafport *view, __VN_GrafNode *node, __VN_GrafNode *stateNode, int withOverlay)
{
    setNodeColour(*stateNode);
    if (view->camera->viewType == VN_VIEW_SCHEMATIC) {
        gl::font(VN_appf);
        vn_schematicDraw(node, view->camera);
        // Puts the usual font back, so that text drawn later isn't affected.
        return gl::font(VN_irisf);
    }
    if (view->camera->viewType == VN_VIEW_SPREADSHEET)
        return;

    switch (node->type) {
    case VN_GRAF_SCANNER:
        // Replaces the node's own colour, which was set above.
        VN_winColour(VN_select2WM);
        return VN_scannerDraw(view);
    case VN_GRAF_FCURVE:
        return drawFcurveNode(view, node, withOverlay);
    case VN_GRAF_MODEL:
    case VN_GRAF_SUBMODEL:
        return drawModelNode(view, node, *stateNode, withOverlay);
    case VN_GRAF_WAVE:
        return vn_drawWave(vn_waveOf(node));
    case VN_GRAF_CAMERA:
    case VN_GRAF_CAMERA_INTEREST: {
        VN_Camera *camera = vn_cameraOf(node);
        // Only the camera node is skipped; its interest is still drawn in the camera's own view.
        if (node->type == VN_GRAF_CAMERA && camera == vn_drawingcam)
            return; // a camera isn't drawn in its own view
        return vn_drawCamera(camera, *node);
    }
    default:
        // Nodes of any other kind are passed over without an error. The last argument tells the
        // interest of a spot from the light itself.
        if (vn_kindOfNode(node->type) == VN_CHAP_LIGHTS)
            vn_drawLight(vn_lightOf(node), node, node->type == VN_GRAF_SPOT_INTEREST);
    }
}
