// The Matter module: materials, textures, lights and previews.

#include "core/anim/element_anim.h"
#include "core/database/elemdict.h"
#include "core/database/settings.h"
#include "core/database/shown_parts.h"
#include "core/geometry/mesh.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/mrTrans/tracer_run.h"
#include "core/render/sequence.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "editor/effects/custom_effect.h"
#include "editor/geometry/mesh_command.h"
#include "editor/geometry/model_command.h"
#include "editor/info_dialog.h"
#include "editor/matter/associate.h"
#include "editor/matter/copy_picked.h"
#include "editor/matter/current_texture.h"
#include "editor/matter/editors.h"
#include "editor/matter/pick_command.h"
#include "editor/matter/preview_settings.h"
#include "editor/model/commands.h"
#include "editor/paint.h"
#include "editor/render/atmosphere_dialogs.h"
#include "editor/render/frame_render.h"
#include "editor/render/setup.h"
#include "editor/render/subregion_tool.h"
#include "editor/system/settings_dialogs.h"
#include "editor/ui/menu/commands.h"
#include "editor/ui/module.h"
#include "editor/ui/module/client.h"
#include "editor/ui/module/fcurve_setters.h"
#include "editor/ui/module/shared_modes.h"

// Connects the menu commands and mouse clicks of material and texture work with the functions that
// do it. A row of commands either acts at once or sets a mode, and the row of modes with that
// number gives the button texts and the function for the clicks that follow. vn_matterModule joins
// both tables with VN_mtrMod, the place of the current mode, and VN_matterClient hands events to
// vn_clientRun with it. Texture scope and display switches are globals, so code that changes them
// must also refresh the check marks in the menu.
int32_t VN_mtrMod = 0;

// ---- Clicks ----

enum MatterMode : int {
    // Counting goes on from 60, so SELECT_EDGE is 61 and SELECT_POLYGONS is 77. The rows of modes
    // stand in another order, which is why each row carries its own number.
    COPY_MATERIAL = 60, // smaller numbers are for shared modes
    SELECT_EDGE,
    SELECT_EDGES_IN_RECTANGLE,
    HIDE_EDGE,
    HIDE_EDGES_IN_RECTANGLE,
    SHOW_EDGE,
    SHOW_EDGES_IN_RECTANGLE,
    HARDEN_EDGE,
    HARDEN_EDGES_IN_RECTANGLE,
    ADD_MATERIAL,
    REMOVE_MATERIAL,
    SET_MATERIAL,
    SET_TEXTURE,
    ADD_SOLID,
    REMOVE_SOLID,
    SELECT_POLYGONS_BY_TAGS,
    SELECT_POLYGONS_IN_RECTANGLE,
    SELECT_POLYGONS
};

// One Pick function serves several modes, and only the Operation constant tells it whether to add,
// remove or make current. Being a template argument, the constant needs no variable that a click
// would have to read.
template <auto Pick, int Operation>
static constexpr VN_ModuleMode picks(int mode, const char *text, const char *what)
{
    return {mode, text, what, "", "End Mode", vn_call<Pick, Operation>, vn_noCleanup};
}

template <auto Select>
static constexpr VN_ModuleMode polygons(int mode)
{
    return {mode,           "Polygon Selection", "Select Polygon", "Unselect Polygon", "Toggle Polygon",
            vn_call<Select>};
}

// For edges, the flag selects the property that a click changes, and the function selects one edge
// or a rectangle. HIDE_EDGE and SHOW_EDGE are therefore not opposites: they work on two separate
// flags, and each has its own unset button.
static constexpr VN_ModuleMode modes[] = {
    {COPY_MATERIAL, "Copy Material", "Pick Item with Material", "", "End Mode",
     vn_call<vn_mtrCopyMaterialPick>, vn_noCleanup},
    picks<vn_materialDialAssociate, VN_PICK_ADD>(ADD_MATERIAL, "Associate Material", "Pick Material"),
    picks<vn_materialDialAssociate, VN_PICK_REMOVE>(REMOVE_MATERIAL, "Disassociate Material",
                                                    "Pick Material"),
    picks<vn_materialDialAssociate, VN_PICK_CURRENT>(SET_MATERIAL, "Set Current Material", "Pick Material"),
    picks<vn_texture2DDialAssociate, VN_PICK_CURRENT>(SET_TEXTURE, "Set Current 2D Texture",
                                                      "Pick 2D Texture"),
    picks<vn_texture3DDialAssociate, VN_PICK_ADD>(ADD_SOLID, "Associate 3D Texture", "Pick 3D Texture"),
    picks<vn_texture3DDialAssociate, VN_PICK_REMOVE>(REMOVE_SOLID, "Disassociate 3D Texture",
                                                     "Pick 3D Texture"),

    {SELECT_EDGE, "Tag Select Edge", "Select Edge", "Unselect Edge", "Toggle Edge Selection",
     vn_call<VN_mtrEdge, VN_EDGE_SELECTED>},
    {SELECT_EDGES_IN_RECTANGLE, "Rectangular Tag Select Edge", "Rect Select Edge", "Rect Unselect Edge",
     "Rect Toggle Edge Selection", vn_call<VN_mtrRectEdge, VN_EDGE_SELECTED>},
    {HIDE_EDGE, "Tag Hidden Edge", "Hidden Edge", "Unhidden Edge", "Toggle Hidden Status",
     vn_call<VN_mtrEdge, VN_EDGE_HIDDEN>},
    {HIDE_EDGES_IN_RECTANGLE, "Rectangular Tag Hidden Edge", "Rect Hidden Edge", "Rect Unhidden Edge",
     "Rect Toggle Edge Hidden", vn_call<VN_mtrRectEdge, VN_EDGE_HIDDEN>},
    {SHOW_EDGE, "Tag Visible Edge", "Visible Edge", "Unvisible Edge", "Toggle Edge Visibility",
     vn_call<VN_mtrEdge, VN_EDGE_VISIBLE>},
    {SHOW_EDGES_IN_RECTANGLE, "Rectangular Tag Visible Edge", "Rect Visible Edge", "Rect Unvisible Edge",
     "Rect Toggle Edge Visibility", vn_call<VN_mtrRectEdge, VN_EDGE_VISIBLE>},
    {HARDEN_EDGE, "Tag Discontinuity Edge", "Set Edge Discont.", "Unset Edge Discont.",
     "Toggle Edge Discontinuity", vn_call<VN_mtrEdge, VN_EDGE_HARD_BY_HAND>},
    {HARDEN_EDGES_IN_RECTANGLE, "Rectangular Tag Discontinuity Edge", "Rect Set Edge Discont.",
     "Rect Unset Edge Discont.", "Rect Toggle Edge Discont.", vn_call<VN_mtrRectEdge, VN_EDGE_HARD_BY_HAND>},

    polygons<VN_tagSelectPolygonMode>(SELECT_POLYGONS_BY_TAGS),
    polygons<VN_rectSelectPolygonMode>(SELECT_POLYGONS_IN_RECTANGLE),
    polygons<VN_polySelection>(SELECT_POLYGONS),
};

// ---- Materials, edges and polygons ----

template <int Mode, VN_GrafType A, VN_GrafType B>
static void startPicking(VN_Event **)
{
    // If the check on the two accepted types fails, the module stays in its former mode. Material
    // commands ask for a model or submodel, texture commands for a model or material.
    if (vn_materialOpCheck(A, B))
        vn_clientSetMode(vn_matterModule, Mode);
}

template <int OnlySelected>
static void mergeMaterials(VN_Event **)
{
    // With OnlySelected 0 the check is skipped, so merging all materials needs no selection.
    if (OnlySelected && !vn_materialOpCheck(VN_GRAF_MATERIAL, VN_GRAF_ANY))
        return;
    // VN_materialOptimize does the merging while the arguments of the message are evaluated, so
    // taking out the message would take out the merge too.
    vn_printMessage(VN_SEVERITY_STATUS, "%d materials merged",
                    VN_materialOptimize(vn_currentDict(), OnlySelected));
}

template <VN_ShownPart Part, int Mode>
static void showAndSetMode(VN_Event **)
{
    // The part is switched on first, so that the edges or polygons to click are visible when the
    // mode starts.
    vn_setPartShown(Part, /*on=*/1);
    vn_clientSetMode(vn_matterModule, Mode);
}

// Shows the polygons before the command, which works on edges or polygons
template <auto Function, auto... Arguments>
static void showPolygonsAndCall(VN_Event **event)
{
    vn_setPartShown(VN_SHOWN_POLYGONS, /*on=*/1);
    vn_call<Function, Arguments...>(event);
}

// ---- Textures ----

template <int Global>
static void setScope(int verbose)
{
    if (Global)
        VN_textureSetGlobal();
    else
        VN_textureSetLocal();
    // The marks get opposite values, so one of the two is on at a time. The names are those of
    // rows in commands: renaming a row means renaming it here and in mark() too.
    vn_markCommand("use global textures", Global);
    vn_markCommand("use local textures", !Global);
    VN_currentCurrentMap(VN_shwTxt, verbose);
}

template <int Global>
static void editTexture(VN_Event **)
{
    setScope<Global>(/*verbose=*/0); // the paint tool reads the scope, and can be opened from the dialog
    VN_txt2dDialog(Global);
    // Repeated after the dialog, because the call inside setScope ran before anything could be
    // changed there.
    VN_currentCurrentMap(VN_shwTxt, /*verbose=*/0);
}

template <int Global>
static void chooseScope(VN_Event **)
{
    VN_displayStatus("");
    setScope<Global>(/*verbose=*/1);
}

template <int32_t *Flag>
static void toggleShown(VN_Event **)
{
    *Flag = !*Flag;
    // The hint appears only when the flag has just been switched on while textures are hidden. The
    // flag changes in either case.
    if (*Flag && !VN_shwTxt)
        VN_displayStatusMessage("To see it, click \"TXT\" below the views.");
    vn_matterModule.mark();
}

template <auto Function>
static void stepTexture(VN_Event **)
{
    Function(VN_shwTxt);
}

// ---- Previews ----

template <int All>
static void preview(VN_Event **)
{
    // A result of zero means stop, here as in renderSettings.
    if (!VN_warningIfPlottingRequired(vn_currentDict()))
        return;
    if (vn_prevRenderer == VN_PREVIEW_RAY_TRACER) {
        const VN_RenControl &control = VN_defaultControl;
        // Both settings are tested before VN_checkHighlightedWindow, which is not called unless
        // the two are on.
        const bool isDragged = control.prvsbfrm && control.prvdwsub && VN_checkHighlightedWindow();
        // Without dragging, the preview starts directly. With it, VN_doSubregion runs first, and a
        // zero result from it cancels the preview.
        if (!isDragged || VN_doSubregion(control.prv.xres, control.prv.yres))
            VN_mentalPreview(All ? VN_PREVIEW_VISIBLE_MODELS : VN_PREVIEW_SELECTED_MODELS);
        return;
    }
    // Set on both paths, because it is a global: "preview selection" stores 1, and a later
    // "preview all" has to put 0 there before vn_frameRender runs.
    VN_previewSelectionCall = !All;
    vn_frameRender(All);
}

static void toggleSubregion(VN_Event **)
{
    // Only flips the setting. Of the two preview paths above, the ray tracer's is the one that
    // reads it, at the next preview.
    VN_defaultControl.prvsbfrm = !VN_defaultControl.prvsbfrm;
    vn_matterModule.mark();
}

static void renderSettings(VN_Event **)
{
    if (VN_warningIfPlottingRequired(vn_currentDict()))
        vn_dialogRender();
}

// Each function here must take a VN_Event **, so vn_call adapts those with other parameters and
// supplies their fixed arguments. Where vn_onSelected encloses showPolygonsAndCall, as in "colour
// materials", it runs first, and the polygons are shown only if it goes on to the inner function.
static constexpr VN_ModuleCommand commands[] = {
    {"edit materials", vn_call<vn_materialDialog>},
    {"associate material", startPicking<ADD_MATERIAL, VN_GRAF_MODEL, VN_GRAF_SUBMODEL>},
    {"dissociate material", startPicking<REMOVE_MATERIAL, VN_GRAF_MODEL, VN_GRAF_SUBMODEL>},
    {"set current material", startPicking<SET_MATERIAL, VN_GRAF_MODEL, VN_GRAF_SUBMODEL>},
    {"copy material", startPicking<COPY_MATERIAL, VN_GRAF_MODEL, VN_GRAF_SUBMODEL>},
    {"merge materials", mergeMaterials<0>},
    {"merge selected materials", mergeMaterials<1>},

    {"select edge", showAndSetMode<VN_SHOWN_EDGES, SELECT_EDGE>},
    {"select edges in rectangle", showAndSetMode<VN_SHOWN_EDGES, SELECT_EDGES_IN_RECTANGLE>},
    {"hide edge", showAndSetMode<VN_SHOWN_EDGES, HIDE_EDGE>},
    {"hide edges in rectangle", showAndSetMode<VN_SHOWN_EDGES, HIDE_EDGES_IN_RECTANGLE>},
    {"show edge", showAndSetMode<VN_SHOWN_EDGES, SHOW_EDGE>},
    {"show edges in rectangle", showAndSetMode<VN_SHOWN_EDGES, SHOW_EDGES_IN_RECTANGLE>},
    {"harden edge", showAndSetMode<VN_SHOWN_EDGES, HARDEN_EDGE>},
    {"harden edges in rectangle", showAndSetMode<VN_SHOWN_EDGES, HARDEN_EDGES_IN_RECTANGLE>},

    {"select polygons by tags", showAndSetMode<VN_SHOWN_POLYGONS, SELECT_POLYGONS_BY_TAGS>},
    {"select polygons in rectangle", showAndSetMode<VN_SHOWN_POLYGONS, SELECT_POLYGONS_IN_RECTANGLE>},
    {"select polygons", showAndSetMode<VN_SHOWN_POLYGONS, SELECT_POLYGONS>},
    {"select all polygons", showPolygonsAndCall<vn_selectPolygonAll>},
    {"unselect all polygons", showPolygonsAndCall<vn_unselectPolygonAll>},
    {"invert polygon selection", showPolygonsAndCall<vn_togglePolygonAll>},
    {"current polygon material", showPolygonsAndCall<vn_currentPolygonIndex>},
    {"previous polygon material", showPolygonsAndCall<vn_previousPolygonIndex>},
    {"next polygon material", showPolygonsAndCall<vn_nextPolygonIndex>},
    {"new polygon material", showPolygonsAndCall<vn_newPolygonIndex, /*openEditor=*/1>},
    {"give polygons current material", showPolygonsAndCall<vn_selectPolygonByIndex>},
    {"colour materials", vn_onSelected<showPolygonsAndCall<vn_materialAutomaticColour>>},
    {"assign 2D texture to polygons", vn_onSelected<showPolygonsAndCall<TARN_t2dAutoAssign>>},

    {"edit global 2D textures", editTexture<1>},
    {"edit local 2D textures", editTexture<0>},
    {"edit global 3D textures", vn_call<VN_txt3dDialog, 1, nullptr, nullptr>},
    {"edit local 3D textures", vn_call<VN_txt3dDialog, 0, nullptr, nullptr>},
    {"use global textures", chooseScope<1>},
    {"use local textures", chooseScope<0>},
    {"previous texture", stepTexture<vn_txtPreviousCurrent>},
    {"next texture", stepTexture<vn_txtNextCurrent>},
    {"show texture support", toggleShown<&VN_shwSup>},
    {"show texture projection", toggleShown<&VN_shwPrj>},
    {"align texture on polygons", vn_onSelected<vn_txtAlignOnPolygons>},
    {"set current 2D texture", startPicking<SET_TEXTURE, VN_GRAF_MODEL, VN_GRAF_MATERIAL>},
    {"associate 3D texture", startPicking<ADD_SOLID, VN_GRAF_MODEL, VN_GRAF_MATERIAL>},
    {"dissociate 3D texture", startPicking<REMOVE_SOLID, VN_GRAF_MODEL, VN_GRAF_MATERIAL>},
    {"copy textures", vn_call<vn_txtCopyFromSource>},
    {"add textures", vn_call<vn_txtAddFromSource>},
    {"global UV", vn_call<DIALOGMeshUVTxtCoord, 1>},
    {"local UV", vn_call<DIALOGMeshUVTxtCoord, 0>},
    {"paint", vn_call<VN_paint, nullptr, nullptr, nullptr, 0, 0>},

    {"depth fading", vn_call<vn_dialogFading>},
    {"ambience", vn_call<vn_dialogAmbiance>},
    {"fog", vn_call<vn_dialogFog>},

    {"preview selection", preview<0>},
    {"preview all", preview<1>},
    {"preview sub-region", toggleSubregion},
    {"preview settings", vn_call<vn_mtrPreviewSetupDialog>},
    {"render", renderSettings},
};

// ---- The module ----

static void mark()
{
    // Reads the globals afresh instead of taking a new value, so it can be called after any change
    // to them, as toggleShown and toggleSubregion do.
    vn_markCommand("preview sub-region", VN_defaultControl.prvsbfrm);
    vn_markCommand("use global textures", VN_globalTextures);
    vn_markCommand("use local textures", !VN_globalTextures);
    vn_markCommand("show texture support", VN_shwSup);
    vn_markCommand("show texture projection", VN_shwPrj);
}

// Stores the address of VN_mtrMod, so that a mode set through the module is the one VN_mtrGetMode
// returns.
const VN_ModuleClient vn_matterModule = {VN_MODULE_MATTER, commands,         modes,
                                         &VN_mtrMod,       VN_cusMatterMenu, mark};

int VN_matterClient(VN_Event **event)
{
    return vn_clientRun(vn_matterModule, event);
}

int VN_mtrGetMode()
{
    return VN_mtrMod;
}

void VN_mtrstatus()
{
    vn_clientShowMode(vn_matterModule);
}

// Expands to seven functions, such as VN_matSetEditKeyMode, which sets VN_SHARED_EDIT_KEYS in this
// module. Those shared modes have no rows in the table above.
FCURVE_MODE_SETTERS(mat, vn_matterModule)
