// What the modules share that work on the scene.

#include "core/database/chapters.h"
#include "core/database/scenefile.h"
#include "core/database/settings.h"
#include "core/editor_calls.h"
#include "core/matter/camera.h"
#include "core/model/history.h"
#include "core/model/model_types.h"
#include "core/model/module.h"
#include "core/model/view.h"
#include "core/system/status.h"
#include "core/system/told.h"
#include "editor/anim_dialog.h"
#include "editor/database/scenefile.h"
#include "editor/db_dialog.h"
#include "editor/fcurve_editor.h"
#include "editor/geometry/model_command.h"
#include "editor/geometry/primitive.h"
#include "editor/info_dialog.h"
#include "editor/matter/camera.h"
#include "editor/matter/light.h"
#include "editor/model/duplicate.h"
#include "editor/model/history.h"
#include "editor/model/module.h"
#include "editor/model/named_selection.h"
#include "editor/model/point_edit.h"
#include "editor/model/transform.h"
#include "editor/settings_dialog.h"
#include "editor/system/settings.h"
#include "editor/ui/canvas.h"
#include "editor/ui/keymode.h"
#include "editor/ui/menu.h"
#include "editor/ui/module.h"
#include "editor/ui/module/client.h"
#include "editor/ui/module/shared_modes.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

void vn_showSelectionButtons()
{
    const VN_GrafList *list = vn_currentGrafList();
    const bool multiple = list && list->multiSelect;
    VN_buttonOff(multiple ? 10 : 20);
    VN_buttonKeepHilite(multiple ? 20 : 10);
}

static void refresh()
{
    VN_refreshAll(1);
}

static void refreshSelected()
{
    VN_refreshSelectedBothBuffers(1);
}

static void selectionChanged()
{
    VN_superModeOff(1);
    refresh();
    vn_showSelectionButtons();
}

// ---- Clicks ----

void VN_ptsSelect(VN_Event *event, VN_SelectOper oper)
{
    constexpr struct {
        int button;
        VN_SelectMode mode;
    } picks[] = {{gl::LEFTMOUSE, VN_SELECT_NODE},
                 {gl::MIDDLEMOUSE, VN_SELECT_BRANCH},
                 {gl::RIGHTMOUSE, VN_SELECT_TREE}};
    for (int i = 0; i < 3; ++i)
        if (event->code == picks[i].button) {
            VN_type = i + 1;
            VN_autoGlSelect(static_cast<__VN_Grafport *>(event->data), picks[i].mode, oper);
        }
    VN_refreshCounter();
}

template <VN_SelectOper Oper>
static void selectClick(VN_Event **event)
{
    VN_ptsSelect(*event, Oper);
    vn_showSelectionButtons();
    refresh();
}

template <VN_SelectOper Oper>
static constexpr VN_ModuleMode selectMode(int mode, const char *text, const char *left, const char *middle,
                                          const char *right)
{
    return {mode, 4, text, left, middle, right, selectClick<Oper>};
}

static void distanceClick(VN_Event **event)
{
    if (!VN_distanceInfo(event))
        vn_endMode();
}

static void clearDistance()
{
    VN_refreshSelected(1);
}

static constexpr VN_ModuleMode modes[] = {
    vn_mode<VN_mdlrectzoom>(VN_SHARED_RECT_ZOOM, -1, "Rectangular Zoom", "Rect Zoom IN", "Rect Zoom IN",
                            "Rect Zoom OUT"),
    vn_mode<VN_doCam>(VN_SHARED_ZOOM, -1, "Zoom Camera", "Drag Camera", "Zoom IN", "Zoom OUT"),
    selectMode<VN_SELECT_TOGGLE>(VN_SHARED_TOGGLE, "Toggle Selection", "Toggle Node", "Toggle Branch",
                                 "Toggle Tree"),
    selectMode<VN_SELECT_ON>(VN_SHARED_SELECT, "Select", "Select Node", "Select Branch", "Select Tree"),
    selectMode<VN_SELECT_OFF>(VN_SHARED_UNSELECT, "Unselect", "Unselect Node", "Unselect Branch",
                              "Unselect Tree"),
    vn_mode<VN_doFather>(VN_SHARED_PARENT, 520, "Parent", "Pick Child", "Pick Parent", "End Mode",
                         vn_justEnd),
    {VN_SHARED_DISTANCE, 230, "Distance Between Two Points; Use shift to pick centre.", "Pick Vertex",
     "Pick Position", "End Mode", distanceClick, clearDistance, nullptr, nullptr, "Pick Centre"},
    vn_mode<VN_tumbling>(VN_SHARED_ORBIT, -1, "Orbit Camera", "All", "Longitude", "Latitude"),
    vn_mode<VN_tracking>(VN_SHARED_TRACK, -1, "Track Camera", "All", "Vertical", "Horizontal"),
    vn_mode<VN_dolly>(VN_SHARED_DOLLY, -1, "Dolly Camera", "Slow", "Medium", "Fast"),
    vn_mode<VN_cameraRoll>(VN_SHARED_ROLL, -1, "Roll Camera", "Slow", "Medium", "Fast"),
    vn_mode<VN_selLightHandler, 1>(VN_SHARED_LIGHT_ADD, -1, "", "Select Light", "Select Light", "End Mode",
                                   vn_justEnd),
    vn_mode<VN_selLightHandler, 2>(VN_SHARED_LIGHT_REMOVE, -1, "", "Select Light", "Select Light", "End Mode",
                                   vn_justEnd),

    vn_mode<VN_fcurveCopyCutPasteTag>(VN_SHARED_COPY_KEYS, -1, nullptr, "Copy Tagged Keys", "Cut Tagged Keys",
                                      "Paste Tagged Keys"),
    vn_mode<VN_fcurveMoveKey>(VN_SHARED_EDIT_KEYS, -1, nullptr, "Move Key", "Insert Key", "Remove Key"),
    vn_mode<VN_fcurveSlopeManagement, -1>(VN_SHARED_SLOPES, -1, nullptr, "Unify Key Slope", "Break Key Slope",
                                          "Release Key Slope"),
    vn_mode<VN_fcurveInterpPoint, -1>(VN_SHARED_INTERPOLATION, -1, nullptr, "Spline", "Linear", "Constant"),
    vn_mode<VN_editFcurvePoint>(VN_SHARED_SET_KEY, -1, nullptr, "Set Key", "Set Slope 0", "End Mode",
                                vn_justEnd),
    vn_mode<VN_fcurveTransScl>(VN_SHARED_EDIT_CURVES, -1, nullptr, "Translate Fcurve", "ScaleX Fcurve",
                               "ScaleY Fcurve"),
    vn_mode<VN_fcurveTransSclTag>(VN_SHARED_EDIT_TAGGED, -1, nullptr, "Translate Tag Key Points",
                                  "ScaleX Tag Key Points", "ScaleY Tag Key Points"),
};
const std::span<const VN_ModuleMode> vn_sharedModes = modes;

// ---- Menus ----

static void setMultiNode(VN_Event **)
{
    VN_glbManip.multiNode = !VN_glbManip.multiNode;
    VN_setModuleFlag(4, 4, 7, VN_glbManip.multiNode);
}

template <VN_ChapKind Kind, int Mode>
static void getOf(VN_Event **)
{
    VN_dialogGetFromDatabase(VN_dbcid.id[Kind], Mode);
}

template <VN_ChapKind Kind>
static void saveOf(VN_Event **)
{
    VN_dialogSaveInDatabase(0, VN_cid.id[Kind]);
}

template <VN_ChapKind Kind>
static constexpr VN_ModuleCommand saveCommand(int menu, int entry)
{
    return {menu, entry, saveOf<Kind>};
}

static void clearHistory()
{
    VN_historyDispose();
    VN_displayStatusMessage("Nothing is left to undo.");
}

static void deleteSelection(VN_Event **)
{
    const int target = VN_glbManip.target;
    if (target == VN_MANIP_TAG || target == VN_MANIP_POL)
        VN_mdlDeleteSelection(target, target); // points and polygons
    else
        VN_deleteSelection(0);
    if (VN_rgbActive)
        VN_rgbRefresh();
}

template <int All>
static void frame(VN_Event **)
{
    vn_statusWork("Zoom display, please wait...");
    VN_autozoom(vn_currentGrafList(), nullptr, 0, All, 1);
}

static void toggleCamera(VN_Event **)
{
    constexpr int group = 220, menu = 125, entry = 8;
    const int show = !VN_menuStateGet(VN_active, group, menu, entry, 0);
    for (int module = 0; module < VN_MODULE_COUNT; ++module)
        VN_menuStateSet(module, group, menu, entry, 0, show);
    if (show)
        VN_showCamera();
    else
        VN_hideCamera();
}

static void editCamera(VN_Event **)
{
    VN_setCamera(VN_procData->camera);
}

static void keyFile(VN_Event **event)
{
    VN_userSetupFileLoadSave((*event)->code);
}

static constexpr VN_ModuleCommand commands[] = {
    // Select
    vn_modeCommand(4, 0, VN_SHARED_TOGGLE),
    vn_modeCommand(4, 1, VN_SHARED_SELECT),
    vn_modeCommand(4, 2, VN_SHARED_UNSELECT),
    vn_command<VN_allSelect>(4, 3, selectionChanged),
    vn_command<VN_clearSelection>(4, 4, selectionChanged),
    vn_command<VN_toggleSelect>(4, 5, selectionChanged),
    vn_command<VN_dialogSetNamedSelection>(4, 6),
    {4, 7, setMultiNode},
    vn_command<VN_setSingleSelection, vn_showSelectionButtons>(10, VN_ENTRY_BUTTON),
    vn_command<VN_setMultiSelection, vn_showSelectionButtons>(20, VN_ENTRY_BUTTON),

    // Get
    {10, 0, getOf<VN_CHAP_SCENES, 1>},
    vn_command<VN_dialogGetFromDatabase, -1, 1>(10, 1),
    vn_command<VN_dialogGetFromDatabase, -1, 5>(10, 2),
    vn_command<VN_dialogGetFromDatabase, -1, 9>(10, 3),
    vn_command<VN_dialogGetText>(10, 5),
    {10, 7, getOf<VN_CHAP_SCENES, 12>},
    vn_command<VN_dialogGetCircle>(20, 0),
    vn_command<VN_dialogGetArc>(20, 1),
    vn_command<VN_dialogGetSpiral>(20, 2),
    vn_command<VN_dialogGetSquare>(20, 3),
    vn_command<VN_dialogGetCube>(20, 4),
    vn_command<VN_dialogGetSphere>(20, 5),
    vn_command<VN_dialogGetCylinder>(20, 6),
    vn_command<VN_dialogGetCone>(20, 7),
    vn_command<VN_dialogGetTorus>(20, 8),
    vn_command<VN_dialogGetTetrahedron>(20, 9),
    vn_command<VN_dialogGetOctahedron>(20, 10),
    vn_command<VN_dialogGetIcosahedron>(20, 11),
    vn_command<VN_dialogGetDodecahedron>(20, 12),
    vn_command<VN_dialogGetRectGrid>(20, 13),
    vn_command<VN_dialogGetNull>(20, 14),
    vn_command<VN_edReplacePrecision, 0>(159, 0),
    vn_command<VN_edReplacePrecision, 1>(159, 1),

    // Save
    vn_command<VN_dialogSaveInDatabase, 1, -1>(25, 0),
    saveCommand<VN_CHAP_MODELS>(25, 1),
    saveCommand<VN_CHAP_ANIMATION>(26, 0),
    saveCommand<VN_CHAP_CAMERAS>(26, 1),
    saveCommand<VN_CHAP_CLUSTERS>(26, 2),
    saveCommand<VN_CHAP_LATTICES>(26, 3),
    saveCommand<VN_CHAP_LIGHTS>(26, 4),
    saveCommand<VN_CHAP_MATERIALS>(26, 5),
    saveCommand<VN_CHAP_SHAPES>(26, 6),
    saveCommand<VN_CHAP_TEXTURES2D>(26, 7),
    saveCommand<VN_CHAP_TEXTURES3D>(26, 8),
    saveCommand<VN_CHAP_WAVES>(26, 9),

    // Duplicate, delete, undo
    vn_command<VN_menuDuplicate>(30, VN_ENTRY_ANY),
    {40, 0, deleteSelection},
    vn_command<VN_deleteAll>(40, 1),
    vn_command<vn_historyUndoCommand>(1002, 0),
    vn_command<vn_historyRedoCommand>(1002, 1),
    vn_command<clearHistory>(1002, 2),
    vn_command<VN_historySetup>(1002, 3),

    // Camera
    {125, 0, frame<0>},
    {125, 1, frame<1>},
    vn_modeCommand(125, 2, VN_SHARED_RECT_ZOOM),
    vn_modeCommand(125, 3, VN_SHARED_ZOOM),
    vn_modeCommand(125, 4, VN_SHARED_ORBIT),
    vn_modeCommand(125, 5, VN_SHARED_TRACK),
    vn_modeCommand(125, 6, VN_SHARED_DOLLY),
    vn_modeCommand(125, 7, VN_SHARED_ROLL),
    {125, 8, toggleCamera},
    vn_command<VN_selectCamera>(125, 9),
    vn_command<VN_selectInterest>(125, 10),
    {125, 11, editCamera},
    vn_command<VN_pictureFormatDialog>(125, 12),
    vn_command<VN_cameraReset>(125, 13),
    vn_command<VN_camAndScnToOrigin>(125, 14),
    vn_command<vn_arbitraryView>(125, 15),

    // Information
    vn_command<VN_dialogSelectionInfo>(140, 0),
    vn_command<VN_dialogDescrInfo, nullptr>(140, 1),
    vn_command<VN_dialogInfoElemInDatabase>(140, 2),
    vn_command<VN_textureInfoDialogBox>(140, 3),
    vn_command<VN_infoPoints>(140, 4),
    vn_command<VN_rawFcurveInfoDialogBox>(140, 5),
    vn_modeCommand(140, 6, VN_SHARED_DISTANCE),
    vn_command<VN_intersectionInfo, 0>(140, 7),
    vn_command<VN_supraDialog>(140, 8),
    vn_command<VN_QuickDialog>(140, 9),
    vn_command<VN_selFcvInfo>(140, 10),
    vn_command<VN_dialPropDoModal>(140, 11),

    // Show
    vn_command<VN_menuShow>(150, VN_ENTRY_ANY),
    vn_command<VN_toggleBoundGlSelected>(154, 0, refreshSelected),
    vn_command<VN_boundGlAll>(154, 1, refresh),
    vn_command<VN_unboundGlAll>(154, 2, refresh),
    vn_command<VN_toggleHideGlSelected, 0>(156, 0, refresh),
    vn_command<VN_toggleHideGlSelected, 1>(156, 1, refresh),
    vn_command<VN_hideGlUnselected>(156, 2, refresh),
    vn_command<VN_unhideGlAll>(156, 3, refresh),
    vn_command<VN_hideGlGhosted>(156, 4, refresh),
    vn_command<VN_graflistToggleGhostSelection>(158, 0, refreshSelected),
    vn_command<VN_graflistGhostUnselected>(158, 1, refresh),
    vn_command<VN_graflistUnghostAll>(158, 2, refresh),
    vn_command<VN_graflistGhostHidden>(158, 3, refresh),

    // Preferences
    vn_command<VN_menuPreference>(160, VN_ENTRY_ANY),
    vn_command<VN_menuSetUp>(215, VN_ENTRY_ANY),
    {216, 0, keyFile},
    {216, 1, keyFile},
    {216, 2, keyFile},

    // Lights
    vn_command<VN_createLightDialog>(600, 0),
    vn_command<VN_editLightDialog, nullptr>(600, 1),
    vn_modeCommand(600, 2, VN_SHARED_LIGHT_ADD),
    vn_modeCommand(600, 3, VN_SHARED_LIGHT_REMOVE),

    // Buttons
    vn_modeCommand(520, VN_ENTRY_BUTTON, VN_SHARED_PARENT),
    vn_command<VN_cutSelected>(530, VN_ENTRY_BUTTON),
};
const std::span<const VN_ModuleCommand> vn_sharedCommands = commands;
