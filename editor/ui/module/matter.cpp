// The Matter module: materials, textures, lights and previews.

#include "core/anim/element_anim.h"
#include "core/database/elemdict.h"
#include "core/database/settings.h"
#include "core/editor_calls.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "editor/effects/custom_effect.h"
#include "editor/geometry/mesh_command.h"
#include "editor/geometry/model_command.h"
#include "editor/info_dialog.h"
#include "editor/matter/editors.h"
#include "editor/matter/material.h"
#include "editor/matter/matter.h"
#include "editor/matter/matter_command.h"
#include "editor/matter/texture2d.h"
#include "editor/matter/texture3d.h"
#include "editor/model/module.h"
#include "editor/paint.h"
#include "editor/render/rencontrol.h"
#include "editor/render/setup.h"
#include "editor/settings_dialog.h"
#include "editor/ui/module.h"
#include "editor/ui/module/client.h"
#include "editor/ui/module/fcurve_setters.h"
#include "editor/ui/module/shared_modes.h"
#include "editor/view/refresh.h"

extern const VN_ModuleClient matter;

int32_t VN_mtrMod = 0;

enum : int { TEXTURE_MENU = 888, SHOW_MENU = 150, SHOW_POLYGONS = 9, SHOW_EDGES = 10 };

static void refreshSelected()
{
    VN_refreshSelected(1);
}

// ---- Clicks ----

enum MatterMode : int {
    COPY_MATERIAL = 60, // the modules share smaller numbers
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
enum EdgeFlag : int { SELECTED = 0x1, VISIBLE = 0x2, HIDDEN = 0x4, HARD = 0x8 };

template <auto Pick, int Operation>
static constexpr VN_ModuleMode picks(int mode, int group, const char *text, const char *what)
{
    return vn_mode<Pick, Operation>(mode, group, text, what, "", "End Mode", vn_justEnd);
}

template <auto Select>
static constexpr VN_ModuleMode polygons(int mode)
{
    return vn_mode<Select>(mode, 909, "Polygon Selection", "Select Polygon", "Unselect Polygon",
                           "Toggle Polygon");
}

static constexpr VN_ModuleMode modes[] = {
    vn_mode<vn_mtrCopyMaterialPick>(COPY_MATERIAL, 905, "Copy Material", "Pick Item with Material", "",
                                    "End Mode", vn_justEnd),
    picks<vn_materialDialAssociate, 1>(ADD_MATERIAL, 905, "Associate Material", "Pick Material"),
    picks<vn_materialDialAssociate, 2>(REMOVE_MATERIAL, 905, "Disassociate Material", "Pick Material"),
    picks<vn_materialDialAssociate, 3>(SET_MATERIAL, 905, "Set Current Material", "Pick Material"),
    picks<vn_texture2DDialAssociate, 3>(SET_TEXTURE, 994, "Set Current 2D Texture", "Pick 2D Texture"),
    picks<vn_texture3DDialAssociate, 1>(ADD_SOLID, 994, "Associate 3D Texture", "Pick 3D Texture"),
    picks<vn_texture3DDialAssociate, 2>(REMOVE_SOLID, 994, "Disassociate 3D Texture", "Pick 3D Texture"),

    vn_mode<VN_mtrEdge, SELECTED>(SELECT_EDGE, 655, "Tag Select Edge", "Select Edge", "Unselect Edge",
                                  "Toggle Edge Selection"),
    vn_mode<VN_mtrRectEdge, SELECTED>(SELECT_EDGES_IN_RECTANGLE, 655, "Rectangular Tag Select Edge",
                                      "Rect Select Edge", "Rect Unselect Edge", "Rect Toggle Edge Selection"),
    vn_mode<VN_mtrEdge, HIDDEN>(HIDE_EDGE, 655, "Tag Hidden Edge", "Hidden Edge", "Unhidden Edge",
                                "Toggle Hidden Status"),
    vn_mode<VN_mtrRectEdge, HIDDEN>(HIDE_EDGES_IN_RECTANGLE, 655, "Rectangular Tag Hidden Edge",
                                    "Rect Hidden Edge", "Rect Unhidden Edge", "Rect Toggle Edge Hidden"),
    vn_mode<VN_mtrEdge, VISIBLE>(SHOW_EDGE, 655, "Tag Visible Edge", "Visible Edge", "Unvisible Edge",
                                 "Toggle Edge Visibility"),
    vn_mode<VN_mtrRectEdge, VISIBLE>(SHOW_EDGES_IN_RECTANGLE, 655, "Rectangular Tag Visible Edge",
                                     "Rect Visible Edge", "Rect Unvisible Edge",
                                     "Rect Toggle Edge Visibility"),
    vn_mode<VN_mtrEdge, HARD>(HARDEN_EDGE, 655, "Tag Discontinuity Edge", "Set Edge Discont.",
                              "Unset Edge Discont.", "Toggle Edge Discontinuity"),
    vn_mode<VN_mtrRectEdge, HARD>(HARDEN_EDGES_IN_RECTANGLE, 655, "Rectangular Tag Discontinuity Edge",
                                  "Rect Set Edge Discont.", "Rect Unset Edge Discont.",
                                  "Rect Toggle Edge Discont."),

    polygons<VN_tagSelectPolygonMode>(SELECT_POLYGONS_BY_TAGS),
    polygons<VN_rectSelectPolygonMode>(SELECT_POLYGONS_IN_RECTANGLE),
    polygons<VN_polySelection>(SELECT_POLYGONS),
};

// ---- Materials, edges and polygons ----

template <int Mode, VN_GrafType A, VN_GrafType B>
static void pickFor(VN_Event **)
{
    if (vn_materialOpCheck(A, B))
        vn_clientSetMode(matter, Mode);
}

template <int OnlySelected>
static void mergeMaterials(VN_Event **)
{
    if (OnlySelected && !vn_materialOpCheck(VN_GRAF_MATERIAL, VN_GRAF_ANY))
        return;
    const int merged = VN_materialOptimize(vn_currentDict(), OnlySelected);
    vn_printMessage(VN_SEVERITY_STATUS, "%d materials merged", merged);
    if (merged > 0) {
        VN_refreshSchematics(1);
        VN_refreshSchematics(0);
    }
}

template <int Flag, int Mode>
static void showAndSet(VN_Event **)
{
    VN_setShowFlag(SHOW_MENU, Flag, 1);
    vn_clientSetMode(matter, Mode);
}

// Once its edges or polygons are shown
template <auto Function, auto... Arguments>
static constexpr VN_ModuleCommand onPolygons(int entry)
{
    return {909, entry, [](VN_Event **event) {
                VN_setShowFlag(SHOW_MENU, SHOW_POLYGONS, 1);
                vn_callCommand<Function, Arguments...>(event);
            }};
}

// ---- Textures ----

template <int Global>
static void setScope(int verbose)
{
    if (Global)
        VN_textureSetGlobal();
    else
        VN_textureSetLocal();
    VN_setModuleFlag(TEXTURE_MENU, TEXTURE_MENU, 0, Global);
    VN_setModuleFlag(TEXTURE_MENU, TEXTURE_MENU, 1, !Global);
    VN_currentCurrentMap(VN_shwTxt, verbose);
}

template <int Global>
static void editTexture(VN_Event **)
{
    setScope<Global>(0); // the paint tool, which may open from there, asks for it
    VN_txt2dDialog(Global, nullptr, nullptr, nullptr);
    VN_currentCurrentMap(VN_shwTxt, 0);
    if (VN_shwTxt)
        VN_refreshSelected(1);
}

template <int Global>
static void chooseScope(VN_Event **)
{
    VN_displayStatus("");
    setScope<Global>(1);
    VN_refreshSelected(1);
}

template <int32_t *Flag, int Entry>
static void toggleShown(VN_Event **)
{
    *Flag = !*Flag;
    VN_setModuleFlag(TEXTURE_MENU, TEXTURE_MENU, Entry, *Flag);
    VN_refreshSelected(1);
}

template <auto Function>
static void stepTexture(VN_Event **)
{
    Function(VN_shwTxt);
    VN_refreshSelected(1);
}

// ---- Previews ----

enum : int { RAY_TRACER = 2 };

template <int All>
static void preview(VN_Event **)
{
    if (!VN_warningIfPlottingRequired(vn_currentDict()))
        return;
    if (vn_prevRenderer == RAY_TRACER) {
        VN_mentalPreview(All ? 1 : 2);
        return;
    }
    VN_previewSelectionCall = !All;
    vn_frameRender(All, nullptr);
}

static void showSubregion()
{
    VN_menuStateSet(VN_MODULE_MATTER, 930, 45, 2, 0, VN_defaultControl.prvsbfrm);
}

static void toggleSubregion(VN_Event **)
{
    VN_defaultControl.prvsbfrm = !VN_defaultControl.prvsbfrm;
    showSubregion();
}

static void renderSettings(VN_Event **)
{
    if (VN_warningIfPlottingRequired(vn_currentDict()))
        vn_dialogRender();
}

static constexpr VN_ModuleCommand commands[] = {
    vn_command<vn_materialDialog>(900, VN_ENTRY_BUTTON),
    {905, 0, pickFor<ADD_MATERIAL, VN_GRAF_MODEL, VN_GRAF_SUBMODEL>},
    {905, 1, pickFor<REMOVE_MATERIAL, VN_GRAF_MODEL, VN_GRAF_SUBMODEL>},
    {905, 2, pickFor<SET_MATERIAL, VN_GRAF_MODEL, VN_GRAF_SUBMODEL>},
    {905, 3, pickFor<COPY_MATERIAL, VN_GRAF_MODEL, VN_GRAF_SUBMODEL>},
    {905, 4, mergeMaterials<0>},
    {905, 5, mergeMaterials<1>},

    {655, 0, showAndSet<SHOW_EDGES, SELECT_EDGE>},
    {655, 1, showAndSet<SHOW_EDGES, SELECT_EDGES_IN_RECTANGLE>},
    {655, 2, showAndSet<SHOW_EDGES, HIDE_EDGE>},
    {655, 3, showAndSet<SHOW_EDGES, HIDE_EDGES_IN_RECTANGLE>},
    {655, 4, showAndSet<SHOW_EDGES, SHOW_EDGE>},
    {655, 5, showAndSet<SHOW_EDGES, SHOW_EDGES_IN_RECTANGLE>},
    {655, 6, showAndSet<SHOW_EDGES, HARDEN_EDGE>},
    {655, 7, showAndSet<SHOW_EDGES, HARDEN_EDGES_IN_RECTANGLE>},

    {909, 0, showAndSet<SHOW_POLYGONS, SELECT_POLYGONS_BY_TAGS>},
    {909, 1, showAndSet<SHOW_POLYGONS, SELECT_POLYGONS_IN_RECTANGLE>},
    {909, 2, showAndSet<SHOW_POLYGONS, SELECT_POLYGONS>},
    onPolygons<vn_selectPolygonAll>(3),
    onPolygons<vn_unselectPolygonAll>(4),
    onPolygons<vn_togglePolygonAll>(5),
    onPolygons<vn_currentPolygonIndex>(6),
    onPolygons<vn_previousPolygonIndex>(7),
    onPolygons<vn_nextPolygonIndex>(8),
    onPolygons<vn_newPolygonIndex, 1>(9),
    onPolygons<vn_selectPolygonByIndex>(10),
    onPolygons<vn_materialAutomaticColour>(11),
    onPolygons<TARN_t2dAutoAssign>(12),

    {55, 0, editTexture<1>},
    {55, 1, editTexture<0>},
    vn_command<VN_txt3dDialog, 1, nullptr, nullptr>(55, 2),
    vn_command<VN_txt3dDialog, 0, nullptr, nullptr>(55, 3),
    {888, 0, chooseScope<1>},
    {888, 1, chooseScope<0>},
    {888, 2, stepTexture<vn_txtPreviousCurrent>},
    {888, 3, stepTexture<vn_txtNextCurrent>},
    {888, 4, toggleShown<&VN_shwSup, 4>},
    {888, 5, toggleShown<&VN_shwPrj, 5>},
    vn_command<vn_txtAlignOnPolygons>(888, 6, refreshSelected),
    {994, 0, pickFor<SET_TEXTURE, VN_GRAF_MODEL, VN_GRAF_MATERIAL>},
    {994, 1, pickFor<ADD_SOLID, VN_GRAF_MODEL, VN_GRAF_MATERIAL>},
    {994, 2, pickFor<REMOVE_SOLID, VN_GRAF_MODEL, VN_GRAF_MATERIAL>},
    vn_command<vn_txtCopyFromSource>(994, 3),
    vn_command<vn_txtAddFromSource>(994, 4),
    vn_command<DIALOGMeshUVTxtCoord, 1>(994, 5),
    vn_command<DIALOGMeshUVTxtCoord, 0>(994, 6),
    vn_command<VN_paint, nullptr, nullptr, nullptr, 0, 0>(6005, VN_ENTRY_BUTTON),

    vn_command<vn_dialogFading>(610, 0),
    vn_command<vn_dialogAmbiance>(610, 1),
    vn_command<vn_dialogFog>(610, 2),

    {45, 0, preview<0>},
    {45, 1, preview<1>},
    {45, 2, toggleSubregion},
    vn_command<vn_mtrPreviewSetupDialog>(45, 3),
    {925, VN_ENTRY_BUTTON, renderSettings},
};

// ---- The module ----

static void mark()
{
    showSubregion();
    VN_setModuleFlag(TEXTURE_MENU, TEXTURE_MENU, 0, VN_globalTextures);
    VN_setModuleFlag(TEXTURE_MENU, TEXTURE_MENU, 1, !VN_globalTextures);
    VN_setModuleFlag(TEXTURE_MENU, TEXTURE_MENU, 4, VN_shwSup);
    VN_setModuleFlag(TEXTURE_MENU, TEXTURE_MENU, 5, VN_shwPrj);
}

const VN_ModuleClient matter = {VN_MODULE_MATTER, commands, modes, &VN_mtrMod, VN_cusMatterMenu, mark};

int VN_matterClient(VN_Event **event)
{
    return vn_clientRun(matter, event);
}

int VN_mtrGetMode()
{
    return VN_mtrMod;
}

void VN_mtrstatus()
{
    vn_clientShowMode(matter);
}

FCURVE_MODE_SETTERS(mat, matter)
