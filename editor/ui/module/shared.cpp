// Commands and modes that the modules share for working on the scene.

#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/scene_info.h"
#include "core/database/scenefile.h"
#include "core/database/settings.h"
#include "core/database/shown_parts.h"
#include "core/deform/deform_order.h"
#include "core/deform/metaball.h"
#include "core/matter/camera.h"
#include "core/matter/camera/shown_camera.h"
#include "core/model/delete_all.h"
#include "core/model/graflist/former_selection.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/event.h"
#include "core/system/long_work.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "editor/anim/dialogs.h"
#include "editor/database/dialogs.h"
#include "editor/database/dialogs/rows.h"
#include "editor/database/scenefile.h"
#include "editor/database/setupfile.h"
#include "editor/fcurve_editor.h"
#include "editor/geometry/model_command.h"
#include "editor/geometry/primitive_dialogs.h"
#include "editor/info_dialog.h"
#include "editor/kinematics/constraint.h"
#include "editor/kinematics/constraint/limit_dialogs.h"
#include "editor/matter/camera.h"
#include "editor/matter/light.h"
#include "editor/model/commands.h"
#include "editor/model/duplicate.h"
#include "editor/model/history_dialog.h"
#include "editor/model/instance_edit.h"
#include "editor/model/named_selection_dialogs.h"
#include "editor/model/point_edit.h"
#include "editor/model/transform.h"
#include "editor/model/transform/panel_numbers.h"
#include "editor/spreadsheet.h"
#include "editor/system/settings_dialogs.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/keymode.h"
#include "editor/ui/module.h"
#include "editor/ui/module/client.h"
#include "editor/ui/module/shared_modes.h"
#include "editor/view/framing.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// Provides the menu commands and click modes that modules have in common, as two constant tables
// that are passed out as spans. An entry runs a function, often wrapped by vn_call, or names a
// mode whose handler gets the clicks that follow; some entries add a second function to run
// afterwards. Entries that hide or unhide models go through changeHidden(), which notes the hidden
// models before the command and then lets evaluateShown() bring those that have reappeared up to
// the present frame. That step remembers between calls in which frame a model was hidden.
void vn_showSelectionButtons()
{
    const VN_GrafList *list = vn_currentGrafList();
    // Without a current list, the button for single selection is the one that is lit.
    const bool multiple = list && list->multiSelect;
    VN_buttonOff(multiple ? VN_GROUP_SINGLE : VN_GROUP_MULTIPLE);
    VN_buttonKeepHilite(multiple ? VN_GROUP_MULTIPLE : VN_GROUP_SINGLE);
}

// Returns the nodes in list order and skips those that have no model. It is called before and
// after a command, and the difference between the two results tells which models the command hid.
static std::vector<__VN_GrafNode *> hiddenModels()
{
    std::vector<__VN_GrafNode *> hidden;
    for (__VN_GrafNode *node : vn_nodes(vn_currentGrafList()))
        if (vn_modelOf(node) && node->display == VN_SHOW_HIDDEN)
            hidden.push_back(node);
    return hidden;
}

// Hidden models aren't evaluated, so they would be shown in the pose of the frame in which they were hidden. Only their
// own curves are evaluated, and only if the frame is another one, since the user may have given models a pose that
// isn't saved as keys yet.
static void evaluateShown(const std::vector<__VN_GrafNode *> &hiddenBefore)
{
    // The frames in which commands have hidden models. Models that were hidden when the scene was loaded have none
    static std::unordered_map<const __VN_GrafNode *, int> hideFrames;
    // The first list has each model that the command made visible, the second only those whose
    // pose belongs to another frame. So the second is a part of the first.
    std::vector<__VN_GrafNode *> shown, outdated;
    for (__VN_GrafNode *node : hiddenBefore)
        if (node->display != VN_SHOW_HIDDEN) {
            // Added before the frame is looked at, because the readjustment at the end is also
            // needed for models that were hidden in this very frame.
            shown.push_back(node);
            // A model without a recorded frame counts as outdated, since nothing is known about
            // its pose. One that was hidden in frame 10 and reappears in frame 10 keeps its pose;
            // if it reappears in frame 25, it is evaluated.
            if (const auto hidden = hideFrames.find(node);
                hidden == hideFrames.end() || hidden->second != VN_frameCurrent)
                outdated.push_back(node);
        }
    // Lets the next loop tell models that this command has just hidden from those that were hidden
    // already.
    const std::unordered_set<const __VN_GrafNode *> wereHidden(hiddenBefore.begin(), hiddenBefore.end());
    // Built anew on each call from the models that are hidden now, so entries of models that were
    // shown or have left the list disappear by themselves.
    std::unordered_map<const __VN_GrafNode *, int> newHideFrames;
    // There are three cases. A newly hidden model gets the present frame. One that was hidden
    // before keeps its old frame: if it was hidden in frame 10 and another command runs in frame
    // 30, it stays at 10. One that was hidden before without a recorded frame stays unrecorded, so
    // it will be evaluated when it is shown.
    for (const __VN_GrafNode *node : hiddenModels())
        if (!wereHidden.contains(node))
            newHideFrames[node] = VN_frameCurrent;
        else if (const auto hidden = hideFrames.find(node); hidden != hideFrames.end())
            newHideFrames.insert(*hidden);
    // Comes only after both loops, because they still look up frames in the old map.
    hideFrames.swap(newHideFrames);

    // When the frame hasn't changed for any of the models, the selection and the poses aren't
    // touched at all.
    if (!outdated.empty()) {
        // Has to be created before the loop below clears the flags, since it is what the selection
        // is restored from.
        const vn_FormerSelection selection;
        // The update below is limited to selected nodes, so the user's selection must be cleared
        // first; otherwise those nodes would be evaluated too and could lose a pose that isn't
        // saved as keys.
        for (__VN_GrafNode *node : vn_nodes(vn_currentGrafList()))
            node->selected = VN_SELECTED_NOT;
        // Runs parallel to the outdated list: the entry at i is the display that the command gave
        // to node i.
        std::vector<int32_t> displays;
        for (__VN_GrafNode *node : outdated) {
            node->selected = VN_SELECTED_NODE;
            // Taken before the evaluation, because animation keys may change the display.
            displays.push_back(node->display);
        }
        {
            // The user may have chosen "update all", so the setting is forced to 1 for this block
            // only. The block is closed straight after the update to keep the change that short.
            const TemporaryValue onlySelected(VN_updateSelection, 1);
            // Evaluates the present frame, converted to seconds, for the outdated nodes.
            VN_sceneUpdateItems(VN_frameToSec(VN_frameCurrent), /*unused=*/0);
        }
        // Puts the saved display back and compares it with what the evaluation left there. If the
        // command showed a node and its keys hid it again, the exchange returns the hidden state,
        // which differs from the saved one, so the node is shown again and the metaball code is
        // told. If the two are equal, nothing more happens.
        for (size_t i = 0; i < outdated.size(); ++i) // keys may hide them again in this frame
            if (std::exchange(outdated[i]->display, displays[i]) != displays[i])
                vn_metaHiddenOrShown(vn_modelOf(outdated[i]));
        // Ends the borrowed use of the selection flags; up to here they mark the outdated nodes
        // and not what the user selected.
        selection.restore();
    }
    // Goes through all models that reappeared, not just the outdated ones: even within one frame,
    // a skeleton or lattice may have been moved while its model was hidden. A model qualifies if
    // it is a skin, depends on another model through latdep, or has a deformer or held clusters,
    // but models with a custom effect switched on are left out.
    for (const __VN_GrafNode *node : shown)
        if (__VN_Model *model = vn_modelOf(node); (vn_modelIsSkin(model) || model->latdep != model ||
                                                   vn_modelHasDeformer(model) || vn_hasHeldClusters(model)) &&
                                                  !vn_cusEffectOn(model))
            VN_modelReadjustDefinition(model); // the skeleton, or what deforms the model, has moved
}

// Wraps a command that may hide or show models; any entry that does so should use this in place of
// a bare vn_call. The nodes are used again after the command, so a command that deletes nodes
// mustn't be wrapped.
template <auto Function, auto... Arguments>
static void changeHidden(VN_Event **event)
{
    // Must be taken before the command runs, as afterwards there is no telling which models were
    // hidden.
    const std::vector<__VN_GrafNode *> hidden = hiddenModels();
    vn_call<Function, Arguments...>(event);
    evaluateShown(hidden);
}

// Follows undo and redo, which may change values that a spreadsheet shows. The null view stands
// for no view in particular.
static void refreshSheets()
{
    VN_sprdRefreshSprdView(/*view=*/nullptr);
}

// Takes no event, because it is used as the second function of an entry and runs after the command
// has changed the selection.
static void selectionChanged()
{
    VN_superModeOff(/*refresh=*/1);
    vn_showSelectionButtons();
}

// ---- Clicks ----

void VN_ptsSelect(VN_Event *event, VN_SelectOper oper)
{
    // The row gives both the mode of selection and, by its position, the number for VN_type. A
    // middle click is row 1, so it sets VN_type to 2 and picks a whole branch. Reordering the rows
    // would change these numbers.
    constexpr struct {
        int button;
        VN_SelectMode mode;
    } picks[] = {
        {gl::LEFTMOUSE, VN_ONLY_NODE}, {gl::MIDDLEMOUSE, VN_WHOLE_BRANCH}, {gl::RIGHTMOUSE, VN_WHOLE_TREE}};
    // A code that is none of the three buttons matches no row, so the event is ignored and VN_type
    // keeps its value.
    for (int i = 0; i < 3; ++i)
        if (event->code == picks[i].button) {
            // Set before the selection runs, so that code called from there finds the number that
            // belongs to this click.
            VN_type = i + 1;
            // The event must carry the view in which the click happened; the cast doesn't check
            // that.
            VN_autoGlSelect(static_cast<__VN_Grafport *>(event->data), picks[i].mode, oper);
        }
}

// The buttons are drawn again after the click because they are lit according to the state of the
// current list.
template <VN_SelectOper Oper>
static void selectClick(VN_Event **event)
{
    VN_ptsSelect(*event, Oper);
    vn_showSelectionButtons();
}

// Ties the operation to the handler at compile time, so the three selection modes differ only in
// their labels and in this argument, and the row needs no field for the operation.
template <VN_SelectOper Oper>
static constexpr VN_ModuleMode selectMode(int mode, const char *text, const char *left, const char *middle,
                                          const char *right)
{
    return {mode, text, left, middle, right, selectClick<Oper>};
}

static void distanceClick(VN_Event **event)
{
    // A result of 0 from the measurement ends the mode; otherwise it stays active for the next
    // click.
    if (!VN_distanceInfo(event))
        vn_endMode();
}

// Given to the distance mode as its end function, so the selection is drawn again when the mode is
// over.
static void clearDistance()
{
    vn_refreshSelected();
}

// The fields are the number, the text, the labels of the left, middle and right buttons, the
// handler and the end function; the parent mode names its fields because it skips some to reach
// the button group. Rows whose right label is "End Mode" give an end function, and the others
// leave it out. The three picking modes for constraints share one handler and differ only in what
// they tell the user.
static constexpr VN_ModuleMode modes[] = {
    {VN_SHARED_RECT_ZOOM, "Rectangular Zoom", "Rect Zoom IN", "Rect Zoom IN", "Rect Zoom OUT",
     vn_call<VN_mdlrectzoom>},
    {VN_SHARED_ZOOM, "Zoom Camera", "Drag Camera", "Zoom IN", "Zoom OUT", vn_call<VN_doCam>},
    selectMode<VN_SELECT_TOGGLE>(VN_SHARED_TOGGLE, "Toggle Selection", "Toggle Node", "Toggle Branch",
                                 "Toggle Tree"),
    selectMode<VN_SELECT_ON>(VN_SHARED_SELECT, "Select", "Select Node", "Select Branch", "Select Tree"),
    selectMode<VN_SELECT_OFF>(VN_SHARED_UNSELECT, "Unselect", "Unselect Node", "Unselect Branch",
                              "Unselect Tree"),
    {.mode = VN_SHARED_PARENT,
     .text = "Parent",
     .left = "Pick Child",
     .middle = "Pick Parent",
     .right = "End Mode",
     .click = vn_call<VN_doFather>,
     .end = vn_noCleanup,
     .button = VN_GROUP_PARENT},
    {VN_SHARED_DISTANCE, "Distance Between Two Points; Use shift to pick centre.", "Pick Vertex",
     "Pick Position", "End Mode", distanceClick, clearDistance, /*whenFollowed=*/nullptr,
     /*whenEscaped=*/nullptr, "Pick Centre"},
    {VN_SHARED_ORBIT, "Orbit Camera", "All", "Longitude", "Latitude", vn_call<VN_tumbling>},
    {VN_SHARED_TRACK, "Track Camera", "All", "Vertical", "Horizontal", vn_call<VN_tracking>},
    {VN_SHARED_DOLLY, "Dolly Camera", "Slow", "Medium", "Fast", vn_call<VN_dolly>},
    {VN_SHARED_ROLL, "Roll Camera", "Slow", "Medium", "Fast", vn_call<VN_cameraRoll>},
    {VN_SHARED_LIGHT_ADD, "", "Select Light", "Select Light", "End Mode",
     vn_call<VN_selLightHandler, VN_SELECTIVE_ADD>, vn_noCleanup},
    {VN_SHARED_LIGHT_REMOVE, "", "Select Light", "Select Light", "End Mode",
     vn_call<VN_selLightHandler, VN_SELECTIVE_REMOVE>, vn_noCleanup},

    {VN_SHARED_CONSTRAIN, "Constraint", "Pick Reference", "Pick Reference", "End Mode",
     vn_call<vn_constraintClick>, vn_noCleanup},
    {VN_SHARED_TWO_POINTS, "Please pick TWO models.", "Pick Reference", "Re-Select", "End Mode",
     vn_call<vn_constraintClick>, vn_noCleanup},
    {VN_SHARED_THREE_POINTS, "Please pick THREE models. First model defines X-axis.", "Pick Reference",
     "Re-Select", "End Mode", vn_call<vn_constraintClick>, vn_noCleanup},
    {VN_SHARED_RELAX, "Relax Constraint", "Pick Item", "Relax All", "End Mode",
     vn_call<VN_relaxConstraintByMouse>, vn_noCleanup},

    {VN_SHARED_COPY_KEYS, nullptr, "Copy Tagged Keys", "Cut Tagged Keys", "Paste Tagged Keys",
     vn_call<VN_fcurveCopyCutPasteTag>},
    {VN_SHARED_EDIT_KEYS, nullptr, "Move Key", "Insert Key", "Remove Key", vn_call<VN_fcurveMoveKey>},
    {VN_SHARED_SLOPES, nullptr, "Unify Key Slope", "Break Key Slope", "Release Key Slope",
     vn_call<VN_fcurveSlopeManagement, VN_KEY_AT_POINTER>},
    {VN_SHARED_INTERPOLATION, nullptr, "Spline", "Linear", "Constant",
     vn_call<VN_fcurveInterpPoint, VN_KEY_AT_POINTER>},
    {VN_SHARED_SET_KEY, nullptr, "Set Key", "Set Slope 0", "End Mode", vn_call<VN_editFcurvePoint>,
     vn_noCleanup},
    {VN_SHARED_EDIT_CURVES, nullptr, "Translate Fcurve", "ScaleX Fcurve", "ScaleY Fcurve",
     vn_call<VN_fcurveTransScl>},
    {VN_SHARED_EDIT_TAGGED, nullptr, "Translate Tag Key Points", "ScaleX Tag Key Points",
     "ScaleY Tag Key Points", vn_call<VN_fcurveTransSclTag>},
};
// Lets other files read the table without knowing its length. The table has static storage, so the
// span stays valid for the whole run.
const std::span<const VN_ModuleMode> vn_sharedModes = modes;

// ---- Menus ----

static void setMultiNode(VN_Event **)
{
    // Flips the setting on each call, whatever its name suggests.
    VN_glbManip.multiNode = !VN_glbManip.multiNode;
}

// Both the chapter and the mode of the dialog are fixed per entry. "Latest scene" and "get scene"
// differ only in the mode, while entries that aren't tied to a chapter call the dialog directly
// with -1.
template <VN_ChapKind Kind, int Mode>
static void loadElement(VN_Event **)
{
    VN_dialogGetFromDatabase(VN_dbcid.id[Kind], Mode);
}

// Saves one kind of element without the whole scene; "save scene" calls the same dialog with 1 and
// no chapter. The chapter number comes from VN_cid here but from VN_dbcid when loading, so the two
// tables mustn't be mixed up.
template <VN_ChapKind Kind>
static void saveElements(VN_Event **)
{
    VN_dialogSaveInDatabase(/*wholeScene=*/0, VN_cid.id[Kind]);
}

// One function for both directions: "next precision" passes 0 and "previous precision" passes 1.
static void replacePrecision(int down)
{
    // The other precision has to be read from a database, so nothing is replaced if none can be
    // provided for the current dictionary.
    if (vn_dbProvideDatabase(vn_currentDict(), &VN_pDbiin))
        VN_edReplacePrecision(down);
}

static void clearHistory()
{
    VN_historyDispose();
    // Shown even if the history was empty already, since the statement holds in that case too.
    VN_displayStatusMessage("Nothing is left to undo.");
}

// Updates geometry that is made from points or depends on them
static void updateFollowers()
{
    VN_updateGeometryRelation();
}

static void deleteSelection(VN_Event **)
{
    // The target of manipulation decides what "delete" means: with tags or polygons as the target,
    // parts of the models are deleted; with any other target, the selected items themselves.
    const int target = VN_glbManip.target;
    if (target == VN_MANIP_TAG || target == VN_MANIP_POL)
        VN_mdlDeleteSelection(target, target); // points and polygons
    else
        VN_deleteSelection(/*noQuestions=*/0);
    if (VN_rgbActive)
        VN_rgbRefresh();
}

// With 0 the views are fitted to the selection, with 1 to everything. The list is passed in both
// cases, and only the last argument makes the difference.
template <int All>
static void frameViews(VN_Event **)
{
    // Shown first, so that the user can read it while the zoom is being worked out.
    vn_statusWork("Zoom display, please wait...");
    VN_autozoom(vn_currentGrafList(), /*view=*/nullptr, /*schematic=*/0, All);
}

// Asks for the present state each time instead of keeping its own flag, so it stays right if the
// camera is shown or hidden by other means.
static void toggleCamera(VN_Event **)
{
    if (vn_cameraIsShown())
        VN_hideCamera();
    else
        VN_showCamera();
}

static void editCamera(VN_Event **)
{
    VN_setCamera(VN_procData->camera);
}

// Takes a pointer to a member, so it fits only int32_t fields of VN_Manipulation. Settings that
// are variables of their own, such as VN_rightHand, are passed to vn_togglePreference through
// vn_call instead.
template <int32_t VN_Manipulation::*Setting>
static void toggle(VN_Event **)
{
    vn_togglePreference(&(VN_glbManip.*Setting));
}

// An entry is a name with either a mode number or a function, and a function may be followed by
// another that runs after it. "Select one" and "select several" pass the redrawing of the buttons
// as an argument instead, so it runs only if the selection mode really changes. Entries that work
// on the selection use vn_onSelected in place of vn_call. The entries are known by their names, so
// renaming one means changing the name wherever it is used.
static constexpr VN_ModuleCommand commands[] = {
    // Select
    {"toggle selection", VN_SHARED_TOGGLE},
    {"select", VN_SHARED_SELECT},
    {"unselect", VN_SHARED_UNSELECT},
    {"select all", vn_call<VN_allSelect>, selectionChanged},
    {"clear selection", vn_call<VN_clearSelection>, selectionChanged},
    {"invert selection", vn_call<VN_toggleSelect>, selectionChanged},
    {"named selection", vn_call<VN_dialogSetNamedSelection>},
    {"multi node", setMultiNode},
    {"select one", vn_call<VN_setSingleSelection, vn_showSelectionButtons>},
    {"select several", vn_call<VN_setMultiSelection, vn_showSelectionButtons>},

    // Get
    {"get scene", loadElement<VN_CHAP_SCENES, VN_DBMODE_LOAD>},
    {"get element", vn_call<VN_dialogGetFromDatabase, -1, VN_DBMODE_LOAD>},
    {"database manager", vn_call<VN_dialogGetFromDatabase, -1, VN_DBMODE_MANAGER>},
    {"exchange", vn_call<VN_dialogGetFromDatabase, -1, VN_DBMODE_EXCHANGE>},
    {"create text", vn_call<VN_dialogGetText>},
    {"latest scene", loadElement<VN_CHAP_SCENES, VN_DBMODE_LOAD_LATEST>},
    {"create circle", vn_call<VN_dialogGetCircle>},
    {"create arc", vn_call<VN_dialogGetArc>},
    {"create spiral", vn_call<VN_dialogGetSpiral>},
    {"create square", vn_call<VN_dialogGetSquare>},
    {"create cube", vn_call<VN_dialogGetCube>},
    {"create sphere", vn_call<VN_dialogGetSphere>},
    {"create cylinder", vn_call<VN_dialogGetCylinder>},
    {"create cone", vn_call<VN_dialogGetCone>},
    {"create torus", vn_call<VN_dialogGetTorus>},
    {"create tetrahedron", vn_call<VN_dialogGetTetrahedron>},
    {"create octahedron", vn_call<VN_dialogGetOctahedron>},
    {"create icosahedron", vn_call<VN_dialogGetIcosahedron>},
    {"create dodecahedron", vn_call<VN_dialogGetDodecahedron>},
    {"create grid", vn_call<VN_dialogGetRectGrid>},
    {"create null", vn_call<VN_dialogGetNull>},
    {"next precision", vn_onSelected<replacePrecision, 0>},
    {"previous precision", vn_onSelected<replacePrecision, 1>},

    // Save
    {"save scene", vn_call<VN_dialogSaveInDatabase, 1, -1>},
    {"save models", saveElements<VN_CHAP_MODELS>},
    {"save animation", saveElements<VN_CHAP_ANIMATION>},
    {"save cameras", saveElements<VN_CHAP_CAMERAS>},
    {"save clusters", saveElements<VN_CHAP_CLUSTERS>},
    {"save lattices", saveElements<VN_CHAP_LATTICES>},
    {"save lights", saveElements<VN_CHAP_LIGHTS>},
    {"save materials", saveElements<VN_CHAP_MATERIALS>},
    {"save shapes", saveElements<VN_CHAP_SHAPES>},
    {"save 2D textures", saveElements<VN_CHAP_TEXTURES2D>},
    {"save 3D textures", saveElements<VN_CHAP_TEXTURES3D>},
    {"save waves", saveElements<VN_CHAP_WAVES>},

    // Duplicate, delete, undo
    {"duplicate", vn_call<vn_duplicate>},
    {"duplicate repeatedly", vn_call<vn_duplicateRepeatedly, 0>},
    {"duplicate from animation", vn_call<vn_duplicateFromAnimation, 0>},
    {"instantiate", vn_call<vn_duplicateSelection, 0, 1>},
    {"instantiate repeatedly", vn_call<vn_duplicateRepeatedly, 1>},
    {"instantiate from animation", vn_call<vn_duplicateFromAnimation, 1>},
    {"expand instances", vn_call<VN_expandInstance, 0>},
    {"expand all instances", vn_call<VN_expandInstance, 1>},
    {"swap master", vn_call<VN_swapMaster>},
    {"duplication options", vn_call<vn_dialogDuplicationOptions>},
    {"delete selection", vn_onSelected<deleteSelection>},
    {"delete all", vn_call<VN_deleteAll>},
    {"undo", vn_call<vn_historyUndoCommand>, refreshSheets},
    {"redo", vn_call<vn_historyRedoCommand>, refreshSheets},
    {"clear history", vn_call<clearHistory>},
    {"history setup", vn_call<VN_historySetup>},

    // Camera
    {"frame selection", frameViews<0>},
    {"frame all", frameViews<1>},
    {"zoom into rectangle", VN_SHARED_RECT_ZOOM},
    {"zoom", VN_SHARED_ZOOM},
    {"orbit", VN_SHARED_ORBIT},
    {"track", VN_SHARED_TRACK},
    {"dolly", VN_SHARED_DOLLY},
    {"roll", VN_SHARED_ROLL},
    {"show camera", toggleCamera},
    {"select camera", vn_call<VN_selectCamera>},
    {"select interest", vn_call<VN_selectInterest>},
    {"camera settings", editCamera},
    {"picture format", vn_call<VN_pictureFormatDialog>},
    {"reset camera", vn_call<VN_cameraReset>},
    {"move camera to origin", vn_call<VN_camAndScnToOrigin>},
    {"face polygon", vn_call<vn_arbitraryView>},

    // Information
    {"selection info", vn_onSelected<VN_dialogSelectionInfo>, updateFollowers},
    {"scene info", vn_call<VN_dialogDescrInfo, nullptr>},
    {"element info", vn_call<VN_dialogInfoElemInDatabase>},
    {"2D texture info", vn_call<VN_textureInfoDialogBox>},
    {"point info", vn_call<VN_infoPoints>},
    {"f-curve buffer info", vn_call<VN_rawFcurveInfoDialogBox>},
    {"measure distance", VN_SHARED_DISTANCE},
    {"intersection info", vn_call<VN_intersectionInfo, 0>},
    {"held keys", vn_call<VN_supraDialog>},
    {"quick keys", vn_call<VN_QuickDialog>},
    {"f-curve info", vn_call<VN_selFcvInfo>},
    {"properties", vn_call<VN_dialPropDoModal>},

    // Show
    {"show points", vn_call<vn_toggleShown, VN_SHOWN_POINTS>},
    {"show lines", vn_call<vn_toggleShown, VN_SHOWN_LINES>},
    {"show centres", vn_call<vn_toggleShown, VN_SHOWN_CENTRES>},
    {"show nulls", vn_call<vn_toggleShown, VN_SHOWN_NULLS>},
    {"show normals", vn_call<vn_toggleShown, VN_SHOWN_NORMALS>},
    {"show tags", vn_call<vn_toggleShown, VN_SHOWN_TAGS>},
    {"show links", vn_call<vn_toggleShown, VN_SHOWN_LINKS>},
    {"show cones", vn_call<vn_toggleShown, VN_SHOWN_CONES>},
    {"show lattices", vn_call<vn_toggleShown, VN_SHOWN_LATTICES>},
    {"show polygons", vn_call<vn_toggleShown, VN_SHOWN_POLYGONS>},
    {"show edges", vn_call<vn_toggleShown, VN_SHOWN_EDGES>},
    {"show surfaces", vn_call<vn_toggleShown, VN_SHOWN_SURFACES>},
    {"show skeletons", vn_call<vn_toggleShown, VN_SHOWN_SKELETONS>},
    {"show control icons", vn_call<vn_toggleShown, VN_SHOWN_CONTROLS>},
    {"show modified areas", vn_call<vn_toggleShown, VN_SHOWN_MODIFIED_AREAS>},
    {"show unselected points", vn_call<vn_toggleShown, VN_SHOWN_UNSELECTED_POINTS>},
    {"show unselected lines", vn_call<vn_toggleShown, VN_SHOWN_UNSELECTED_LINES>},
    {"show unselected tags", vn_call<vn_toggleShown, VN_SHOWN_UNSELECTED_TAGS>},
    {"show unselected cones", vn_call<vn_toggleShown, VN_SHOWN_UNSELECTED_CONES>},
    {"toggle boxes", vn_call<VN_toggleBoundGlSelected>},
    {"box all", vn_call<VN_boundGlAll>},
    {"unbox all", vn_call<VN_unboundGlAll>},
    {"toggle hidden", changeHidden<VN_toggleHideGlSelected, 0>},
    {"toggle hidden but selected", changeHidden<VN_toggleHideGlSelected, 1>},
    {"hide unselected", changeHidden<VN_hideGlUnselected>},
    {"unhide all", changeHidden<VN_unhideGlAll>},
    {"hide ghosted", changeHidden<VN_hideGlGhosted>},
    {"toggle ghosts", vn_call<VN_graflistToggleGhostSelection>},
    {"ghost unselected", vn_call<VN_graflistGhostUnselected>},
    {"unghost all", vn_call<VN_graflistUnghostAll>},
    {"ghost hidden", changeHidden<VN_graflistGhostHidden>},

    // Preferences
    {"compensate in hierarchies", vn_call<vn_togglePreference, &VN_hrchCpst>},
    {"transform hierarchies", toggle<&VN_Manipulation::hierarchyManip>},
    {"rotate continuously", toggle<&VN_Manipulation::continuousRotation>},
    {"update interactively", toggle<&VN_Manipulation::interactiveUpdate>},
    {"scale classically", toggle<&VN_Manipulation::scalingMethod>},
    {"keep modelling relations", toggle<&VN_Manipulation::modellingRelation>},
    {"make surfaces right-handed", vn_call<vn_togglePreference, &VN_rightHand>},
    {"show busy cursor", vn_call<vn_togglePreference, &VN_busyCursor>},
    {"zoom on cursor", vn_call<vn_togglePreference, &VN_zoomONCursor>},
    {"increments", vn_call<VN_dialogIncrementPref>},
    {"mouse settings", vn_call<vn_dialogMouseWarp>},
    {"interface colours", vn_call<vn_dialogBackgroundColor>},
    {"animation settings", vn_call<vn_editAnimationPreferences>},
    {"auto-save settings", vn_call<VN_dialogAutoSave>},
    {"load setup", vn_call<vn_loadSetup>},
    {"save setup", vn_call<VN_setupFileSave>},
    {"load user keys", vn_call<VN_userSetupFileLoadSave, VN_KEYFILE_LOAD>},
    {"save user keys", vn_call<VN_userSetupFileLoadSave, VN_KEYFILE_SAVE>},
    {"learn quick key", vn_call<VN_userSetupFileLoadSave, VN_KEYFILE_LEARN>},

    // Constraints, in Motion and Actor
    {"constrain position", vn_call<vn_constrainBy, VN_REL_POSITION_CONSTRAINT>},
    {"constrain orientation", vn_call<vn_constrainBy, VN_REL_ORIENTATION_CONSTRAINT>},
    {"constrain direction", vn_call<vn_constrainBy, VN_REL_DIRECTION_CONSTRAINT>},
    {"constrain scaling", vn_call<vn_constrainBy, VN_REL_SCALING_CONSTRAINT>},
    {"bind to plane", vn_call<vn_constrainBy, VN_REL_BOUND_PLANE>},
    {"constrain to tangent", vn_call<vn_constrainBy, VN_REL_TANGENT_CONSTRAINT>},
    {"constrain to normal", vn_call<vn_constrainBy, VN_REL_NORMAL_CONSTRAINT>},
    {"constrain to cluster", vn_call<vn_constrainBy, VN_REL_CLUSTER_CONSTRAINT>},
    {"constrain cluster centre", vn_call<vn_constrainBy, VN_REL_CLUSTER_CENTRE>},
    {"constrain cluster centre with matrix", vn_call<vn_constrainBy, VN_REL_CLUSTER_CENTRE_MATRIX>},
    {"constrain to two points", vn_call<vn_constrainBy, VN_REL_TWO_POINT_CONSTRAINT>},
    {"constrain to three points", vn_call<vn_constrainBy, VN_REL_THREE_POINT_CONSTRAINT>},
    {"constrain up vector", vn_call<vn_constrainBy, VN_REL_UP_VECTOR_CONSTRAINT>},
    {"constrain to pivot plane", vn_call<vn_constrainBy, VN_REL_PIVOT_PLANE>},
    {"constrain by symmetry", vn_call<vn_constrainBy, VN_REL_SYMMETRY_CONSTRAINT>},
    {"limit rotation", vn_call<vn_rotationLimitDialog>},
    {"relax constraints", vn_call<vn_relaxConstraints>},

    // Lights
    {"create light", vn_call<VN_createLightDialog>},
    {"edit light", vn_call<VN_editLightDialog, nullptr>},
    {"add to selective light", VN_SHARED_LIGHT_ADD},
    {"remove from selective light", VN_SHARED_LIGHT_REMOVE},

    // Buttons
    {"parent", VN_SHARED_PARENT},
    {"cut from parent", vn_call<VN_cutSelected>},
};
// Passed out in the same way as the modes. The table must stay a static array, because the span
// only points to it.
const std::span<const VN_ModuleCommand> vn_sharedCommands = commands;
