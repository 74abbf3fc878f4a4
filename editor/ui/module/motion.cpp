// The Motion module, where the user animates the scene, and the commands that it shares with other modules. Other
// entries of its menus are greyed.

#include <vector>

#include "core/anim/edited_curves.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/path.h"
#include "core/anim/plot.h"
#include "core/anim/updlist.h"
#include "core/channel/channel.h"
#include "core/database/chapters.h"
#include "core/database/settings.h"
#include "core/deform/cluster.h"
#include "core/deform/shape.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/present_frame.h"
#include "core/system/status.h"
#include "dialogs/spline_fit.h"
#include "editor/anim/animation_owner.h"
#include "editor/anim/dialogs.h"
#include "editor/anim/expression.h"
#include "editor/anim/playback.h"
#include "editor/anim/plot_commands.h"
#include "editor/database/dialogs/rows.h"
#include "editor/database/scenefile.h"
#include "editor/deform/cluster_dialogs.h"
#include "editor/deform/wave_commands.h"
#include "editor/devices/channel.h"
#include "editor/effects/custom_effect.h"
#include "editor/fcurve_editor.h"
#include "editor/fcurve_editor/edited_curve.h"
#include "editor/fcurve_editor/key_marks.h"
#include "editor/kinematics/constraint.h"
#include "editor/kinematics/particle.h"
#include "editor/motion/commands.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/play_box.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/menu/commands.h"
#include "editor/ui/module.h"
#include "editor/ui/module/client.h"
#include "editor/ui/module/fcurve_setters.h"
#include "editor/ui/module/shared_modes.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

// Ties menu entry names to functions or to click modes, and click modes to the button texts and
// the handler of their clicks. Both tables, the address of the current mode and the functions that
// mark the menus are bundled in vn_motionModule, which VN_motionClient() hands on with the event.
// An entry either runs a function at once or names a mode, whose handler then gets the clicks that
// follow. Functions that flip a setting have the menus marked again, and many that edit f-curves
// end by showing the curves.
static int32_t motionMode;
// Smaller numbers are for shared modes
enum MotionMode : int {
    // Only the first number is written out; the others follow it, so FRAME_KEYS is 61 and
    // DISSOCIATE is 73. The command table holds shared modes and these in the same column, so the
    // two ranges mustn't overlap.
    COPY_CONNECTIONS = 60,
    FRAME_KEYS,
    TAG_KEY,
    TAG_RECTANGLE,
    LOCK_KEY,
    LOCK_RECTANGLE,
    COPY_CURVES,
    COPY_EXPRESSIONS,
    PICK_PATH,
    PICK_TRAJECTORY,
    REPLACE_PATH,
    SHAPE_KEY,
    ASSOCIATE,
    DISSOCIATE
};

// For entries that must check or store something before their mode starts. Entries without such a
// need name the mode directly in the command table.
static void setMode(int mode)
{
    vn_clientSetMode(vn_motionModule, mode);
}

// ---- Files

// "Filter Tracks" is on at the start. When the user switches it on again, a dialog asks which tracks to load.
static bool filtersTracks = true;

// The chapter is a template argument because the table holds plain functions without arguments of
// their own. The filter setting is read when the dialog opens, so a later toggle affects only the
// next call.
template <VN_ChapKind Kind>
static void getTracks(VN_Event **)
{
    VN_dialogGetFromDatabase(VN_dbcid.id[Kind], filtersTracks ? VN_DBMODE_LOAD_FILTERED : VN_DBMODE_LOAD);
}

static void toggleFilter(VN_Event **)
{
    // When the filter is on, the left side is false and the dialog isn't opened: the filter simply
    // goes off. When it is off, the dialog opens and its answer becomes the setting, so an answer
    // of 0 leaves the filter off.
    filtersTracks = !filtersTracks && VN_dialogFilterTracks();
    vn_motionModule.mark();
}

// ---- The f-curve editor

static void clearCurves(VN_Event **)
{
    VN_fcvScnglClear();
}

// The setting's address is the template argument, which gives the table a separate function for
// each setting. The variable must therefore be an int32_t with static storage, not a field reached
// through a pointer.
template <int32_t *Setting>
static void toggleCurves(VN_Event **)
{
    *Setting = !*Setting;
    // The menu learns of these settings in markAll(), so a setting that is toggled here needs a
    // line there too, or its entry won't show the new state.
    vn_motionModule.mark();
    vn_refreshFcurves();
}

// Gives both ends of a curve the same extrapolation: with VN_EXTRAP_CYCLE, the part before the
// first key and the part after the last one both cycle.
template <VN_Extrapolation Kind>
static void extrapolate(VN_Event **)
{
    // The list is kept for the whole function, so that the curves that are announced as about to
    // change are exactly those that the loop changes.
    const std::vector<fcurve *> curves = vn_curvesToChange();
    // Has to come before the loop, while the curves still have their old extrapolation.
    vn_curvesWillChange(curves);
    for (fcurve *fcv : curves) {
        fcv->preExtrap = fcv->postExtrap = Kind;
        // Reported curve by curve, after both fields are written, so that whoever reacts to the
        // change finds the two ends in agreement.
        vn_fcurveSetChanged(fcv);
    }
    vn_showCurves();
}

static void freezeCycle(VN_Event **)
{
    // Without a VN_scngl list the dialog is given a null pointer instead of a first node. Its
    // result isn't asked for, so the curves are shown again whatever the user chose.
    vn_freezeCycleDialog(VN_scngl ? VN_scngl->first : nullptr);
    vn_showCurves();
}

static void convertToRaw(VN_Event **)
{
    for (fcurve *fcv : vn_curvesToChange())
        vn_convertToRawFcurve(fcv);
    vn_showCurves();
}

static void spreadAngles(VN_Event **)
{
    // Uses the conditional operator only to choose which call to make. The setting is the one that
    // the shared entry "rotate continuously" toggles, so the same menu entry has another effect
    // after that toggle.
    VN_glbManip.continuousRotation ? vn_fcvSetContinuousAngles() : vn_fcvSetLimitedAngles();
    vn_showCurves();
}

// Works with two tolerances: a fixed, very small one for the fit itself, and the one from the
// dialog for cleaning up the keys afterwards. The curves are changed inside the dialog's last
// callback.
static void fitSplines(VN_Event **)
{
    using enum dialogs::spline_fit::Item;
    // Keeps the fitted spline near the curve regardless of what the user enters; the dialog's
    // number goes only to the cleaning step.
    constexpr double CLOSE = 1e-6;
    // Takes any arguments, so the same empty function can fill both callbacks that aren't needed
    // here, even if their signatures differ.
    const auto nothingMore = [](auto...) {};
    vn_runDialog(DIALOG, nothingMore, nothingMore, [](__VN_Dialog *dialog) {
        // Read here because the callback is where the dialog is at hand, and once for all curves,
        // so that they are cleaned alike.
        const float tolerance = VN_getTexedFloat(dialog, TOLERANCE);
        // A curve is cleaned only if its fit reports success; one that couldn't be fitted keeps
        // its keys, and the loop goes on with the next.
        for (fcurve *fcv : vn_curvesToChange())
            if (vn_fitSplineToFcurve(fcv, VN_FIT_BEZIER, CLOSE))
                vn_cleanEFcurveKeys(fcv, tolerance);
    });
    vn_showCurves();
}

// The left button switches on, the middle one off, the right one toggles
template <void (*Set)(VN_Event *, int, int)>
static void markClick(VN_Event **event)
{
    // Becomes two flags, "on" and "toggle": the left button gives 1 and 0, the middle one 0 and 0,
    // the right one 0 and 1. The entries for all keys pass the same pairs, as in "tag all keys"
    // with 1, 0 and "invert key tags" with 0, 1.
    const int button = (*event)->code;
    Set(*event, button == gl::LEFTMOUSE, button == gl::RIGHTMOUSE);
    vn_showCurves();
}

// Differs from markClick() in that the setter gets the button's code itself and has to tell the
// buttons apart.
template <void (*Set)(VN_Event *, int)>
static void markRectangle(VN_Event **event)
{
    Set(*event, (*event)->code);
    vn_showCurves();
}

// ---- Curves of the selected objects

static int copyMenu, copyChoice; // the menu and entry that say what to copy from the picked object

// The menu event says what to copy, but the click that says where to copy it from comes later as
// another event. So the menu and entry are stored here before the mode starts.
static void copyCurves(VN_Event **event)
{
    copyMenu = (*event)->value;
    copyChoice = (*event)->code;
    setMode(COPY_CURVES);
}

// Keeps the entry in the menu but answers it with an error and leaves the current mode as it is.
static void refuseCamera(VN_Event **)
{
    VN_displayStatusError("Cannot copy camera fcurves");
}

// Relies on the numbers that copyCurves() stored, so COPY_CURVES must be entered through that
// function and not by naming the mode in the command table.
static void copyClick(VN_Event **event)
{
    vn_copyCurves(*event, copyMenu, copyChoice);
}

// Adds the path to what the shared reset does. The entry is told by its number in the menu: 0 and
// 3 reset the explicit path first and then the curves, while 1, for example, goes straight to
// vn_resetCurves().
static void resetModel(VN_Event **event)
{
    // These are positions in the menu, so entries that are moved or inserted there need new
    // numbers here.
    constexpr int ALL = 0, PATH = 3;
    if ((*event)->code == ALL || (*event)->code == PATH)
        vn_resetExplPathOnSelectedMdl();
    vn_resetCurves(*event);
}

// The check comes before the mode changes, so when it fails the user stays in the mode that was
// active before.
template <int Mode>
static void associate(VN_Event **)
{
    if (vn_animOpCheck())
        setMode(Mode);
}

// ---- Paths and plots

template <int Mode>
static void pickForOne(VN_Event **)
{
    // The path and trajectory modes act for one item. If the selection is refused, the mode isn't
    // entered, and the refusal is left to the function that is called here.
    if (!vn_refusesSeveral())
        setMode(Mode);
}

// Accepts plotting functions with or without an argument: plot<VN_scenePlotShapeFromAnim> has an
// empty pack and calls the function with none, while "plot rotation" passes VN_PLOT_ROTATION.
template <auto Plot, int... Kind>
static void plot(VN_Event **)
{
    // Only a plot that returns nonzero has the present frame evaluated, which brings the scene in
    // line with the new curves.
    if (Plot(Kind...))
        vn_evaluatePresentFrame();
}

// ---- Playing

static void playControl(VN_Event **)
{
    // The scene is refreshed only when the dialog returns nonzero.
    if (vn_playctrlDialogBox())
        VN_sceneRefresh();
    // Outside the condition on purpose of the order: the controls go off after the dialog closes,
    // whether or not it was accepted.
    VN_controlOff(nullptr, /*refresh=*/1);
}

static void shiftSelected(VN_Event **)
{
    // Both type arguments are VN_GRAF_ANY, so a selected item of any type is enough. Without this
    // test the dialog would open with nothing to shift.
    if (!VN_graflistTypeCount(vn_currentGrafList(), VN_GRAF_ANY, VN_GRAF_ANY, nullptr))
        return VN_displayStatusError("An item must be selected.");
    vn_sequenceDialogBox(/*wholeScene=*/0);
    VN_sceneRefresh();
}

// Needs no test of the selection, unlike shiftSelected(), because the dialog is told to work on
// the whole scene.
static void shiftAll(VN_Event **)
{
    vn_sequenceDialogBox(/*wholeScene=*/1);
    VN_sceneRefresh();
}

template <int Next>
static void goToKey(VN_Event **)
{
    // The direction is fixed when the template is instantiated, the looping is read at run time.
    // With Next at 1 and VN_actLoop set, the result is VN_PLAY_NEXT_KEY_ROUND; with Next at 0 and
    // no looping, it is VN_PLAY_PREVIOUS_KEY.
    VN_playbackRun(Next         ? VN_actLoop ? VN_PLAY_NEXT_KEY_ROUND : VN_PLAY_NEXT_KEY
                   : VN_actLoop ? VN_PLAY_PREVIOUS_KEY_ROUND
                                : VN_PLAY_PREVIOUS_KEY,
                   /*rightButton=*/0, /*middleButton=*/0);
}

// "Update selection" and "update all" are the two values of one setting, so choosing one drops the
// other. Marking the menus afterwards moves the mark between the two entries.
template <int OnlySelection>
static void update(VN_Event **)
{
    VN_updateSelection = OnlySelection;
    vn_motionModule.mark();
}

static void editExpressions(VN_Event **)
{
    // A null expression opens the dialog for the element instead of for a given expression. The
    // scene is refreshed only when the dialog returns nonzero.
    if (VN_expressDialogBox(VN_EXPRDIALOG_ELEMENT, /*expression=*/nullptr))
        VN_sceneRefresh();
}

// Serves four entries at once. They are told apart by the menu and entry numbers in the event, not
// by their names in the table, so the position in the menu matters.
static void toggleChannels(VN_Event **event)
{
    VN_channelMenuSet((*event)->value, (*event)->code);
}

// ---- Commands of the menus

static constexpr VN_ModuleCommand commands[] = {
    // Files
    {"get raw f-curve", vn_call<VN_rawfcurveRead>},
    {"save raw f-curve", vn_call<VN_rawfcurveWrite>},
    {"get structure keys", getTracks<VN_CHAP_STRUCT_KEYS>},
    {"get animation", getTracks<VN_CHAP_ANIMATION>},
    {"filter tracks", toggleFilter},
    {"set track filter", vn_call<VN_dialogFilterTracks>},
    {"save structure keys", vn_call<VN_dialogSaveStructKey>},

    // F-curve editor
    {"clear f-curve editor", clearCurves},
    {"clear editor first", toggleCurves<&VN_clearSelectedFcv>},
    {"select with branches", toggleCurves<&vn_selectsBranches>},
    {"draw slopes", toggleCurves<&vn_slopeDraw>},
    {"pick slopes", toggleCurves<&vn_slopePick>},
    {"show f-curve groups", toggleCurves<&VN_showFcvGrps>},
    {"edit keys", VN_SHARED_EDIT_KEYS},
    {"edit slopes", VN_SHARED_SLOPES},
    {"interpolate keys", VN_SHARED_INTERPOLATION},
    {"set key", VN_SHARED_SET_KEY},
    {"edit f-curve", VN_SHARED_EDIT_CURVES},
    {"edit tagged keys", VN_SHARED_EDIT_TAGGED},
    {"paste section", vn_call<vn_pasteFcurveInfoDialog>},
    {"cut and paste tagged keys", VN_SHARED_COPY_KEYS},
    {"cut and paste object keys", FRAME_KEYS},
    {"snap to frames", vn_call<VN_snapSelectedFcvs>, vn_showCurves},
    {"spread angles", spreadAngles},
    {"convert to raw", convertToRaw},
    {"fit spline", fitSplines},
    {"take snapshot", vn_call<VN_snapshotSelectedFcvs>},
    {"swap with snapshot", vn_call<VN_swapSelectedFcvsToAux>},
    {"express f-curves", vn_call<VN_expressOnFcurves>},
    {"interpolate by constants", vn_call<VN_setSelectedFcurveInterp, VN_INTERP_CONSTANT>},
    {"interpolate lines", vn_call<VN_setSelectedFcurveInterp, VN_INTERP_LINEAR>},
    {"interpolate splines", vn_call<VN_setSelectedFcurveInterp, VN_INTERP_SPLINE>},
    {"interpolate flat splines", vn_call<VN_setSelectedFcurveInterp, VN_INTERP_FLAT>},
    {"interpolate plateaus", vn_call<VN_setSelectedFcurveInterp, VN_INTERP_PLATEAU>},
    {"extrapolate constants", extrapolate<VN_EXTRAP_CONSTANT>},
    {"extrapolate lines", extrapolate<VN_EXTRAP_LINEAR>},
    {"extrapolate cycles", extrapolate<VN_EXTRAP_CYCLE>},
    {"freeze cycle", freezeCycle},
    {"tag key", TAG_KEY},
    {"tag keys in rectangle", TAG_RECTANGLE},
    {"tag all keys", vn_call<vn_fcurveSetAllKeyTags, 1, 0>, vn_showCurves},
    {"untag all keys", vn_call<vn_fcurveSetAllKeyTags, 0, 0>, vn_showCurves},
    {"invert key tags", vn_call<vn_fcurveSetAllKeyTags, 0, 1>, vn_showCurves},
    {"delete tagged keys", vn_call<vn_fcvDeleteTaggedKeys>, vn_showCurves},
    {"lock key", LOCK_KEY},
    {"lock keys in rectangle", LOCK_RECTANGLE},
    {"lock all keys", vn_call<vn_fcurveSetAllKeyLocks, 1, 0>, vn_showCurves},
    {"unlock all keys", vn_call<vn_fcurveSetAllKeyLocks, 0, 0>, vn_showCurves},
    {"invert key locks", vn_call<vn_fcurveSetAllKeyLocks, 0, 1>, vn_showCurves},

    // Curves and keys of the selected objects; the entry names the parameters
    {"save keys", vn_call<vn_saveKeys>},
    {"save linked keys", vn_call<vn_saveLinkedKeys>},
    {"save node or branch keys", vn_call<vn_saveNodeOrBranchKeys>},
    {"select curves", vn_call<vn_selectCurves>},
    {"reset curves", vn_call<vn_resetCurves>},
    {"reset model curves", resetModel},
    {"copy curves", copyCurves},
    {"copy all camera curves", refuseCamera},
    {"associate animation", associate<ASSOCIATE>},
    {"dissociate animation", associate<DISSOCIATE>},

    // Key types
    {"make keys free-form", vn_call<vn_setKeyTypes, VN_KEY_FREE>},
    {"lock keys to frames", vn_call<vn_setKeyTypes, VN_KEY_LOCKED>},
    {"tie keys to path", vn_call<vn_setKeyTypes, VN_KEY_PATH>},
    {"make keys at this frame free-form", vn_call<vn_freeKeysAtFrame>},
    {"go to next key", goToKey<1>},
    {"go to previous key", goToKey<0>},
    {"f-curve manager", vn_call<vn_dialogFcurveManager>, vn_showCurves},

    // Timing, update, playing
    {"shift selected", shiftSelected},
    {"shift all", shiftAll},
    {"update selection", update<1>},
    {"update all", update<0>},
    {"switch controls off", vn_call<VN_controlOff, nullptr, 1>},
    {"play control", playControl},

    // Paths
    {"pick path", pickForOne<PICK_PATH>},
    {"pick trajectory", pickForOne<PICK_TRAJECTORY>},
    {"replace path", REPLACE_PATH},
    {"path timing", vn_call<vn_pathTiming>},
    {"show path", vn_call<vn_showPathOfSelected, VN_SHOW_VISIBLE>},
    {"hide path", vn_call<vn_showPathOfSelected, VN_SHOW_HIDDEN>},
    {"show all paths", vn_call<vn_itemShowPathAll, VN_SHOW_VISIBLE>, VN_sceneRefresh},
    {"hide all paths", vn_call<vn_itemShowPathAll, VN_SHOW_HIDDEN>, VN_sceneRefresh},
    {"translation to path", vn_onSelected<vn_motionExplicitToPath>, VN_sceneRefresh},
    {"path to translation", vn_onSelected<vn_motionPathToExplicit>, VN_sceneRefresh},
    {"translation to trajectory", vn_call<vn_translationsToTrajectories>},

    // Shapes, clusters, lattices
    {"shapes", vn_call<vn_shapeDialog>},
    {"pick shape key", SHAPE_KEY},
    {"set cluster", vn_call<VN_dialogModelSetCluster>},
    {"clusters", vn_call<vn_clusterDialog>},
    {"save cluster key", vn_call<vn_saveClusterKey>},
    {"delete cluster animation", vn_call<vn_deleteClusterAnimation>},
    {"interpolate shapes linearly", vn_call<vn_shapeInterpolation, VN_SHAPES_LINEAR>},
    {"interpolate shapes smoothly", vn_call<vn_shapeInterpolation, VN_SHAPES_CARDINAL>},
    {"interpolate shapes by weights", vn_call<vn_shapeInterpolation, VN_SHAPES_WEIGHTED>},
    {"interpolate clusters linearly", vn_call<vn_clusterInterpolation, VN_SHAPES_LINEAR>},
    {"interpolate clusters smoothly", vn_call<vn_clusterInterpolation, VN_SHAPES_CARDINAL>},
    {"interpolate clusters by weights", vn_call<vn_clusterInterpolation, VN_SHAPES_WEIGHTED>},
    {"next cluster key", vn_call<vn_stepClusterKey, 1>},
    {"previous cluster key", vn_call<vn_stepClusterKey, 0>},
    {"delete cluster key", vn_call<vn_deleteClusterKey>},
    {"next lattice key", vn_call<vn_stepLatticeKey, 1>},
    {"previous lattice key", vn_call<vn_stepLatticeKey, 0>},
    {"delete lattice key", vn_call<vn_deleteLatticeKey>},
    {"box model by new bounds", vn_call<vn_boxWithNewBounds, 1>},
    {"unbox model", vn_call<vn_boxWithNewBounds, 0>},
    {"box all by new bounds", vn_call<vn_boxAllWithNewBounds, 1>},
    {"unbox all models", vn_call<vn_boxAllWithNewBounds, 0>},

    // Plots, constraints beside those of all modules, effects, expressions
    {"plot trajectory", plot<VN_scenePlotExplicitFcvsFromAnim, VN_PLOT_TRAJECTORY>},
    {"plot translation", plot<VN_scenePlotExplicitFcvsFromAnim, VN_PLOT_TRANSLATION>},
    {"plot rotation", plot<VN_scenePlotExplicitFcvsFromAnim, VN_PLOT_ROTATION>},
    {"plot shapes", plot<VN_scenePlotShapeFromAnim>},
    {"plot velocity and acceleration", plot<VN_scenePlotKinStateFromAnim>},
    {"show directions", vn_call<vn_toggleDirections>},
    {"limit position", vn_call<vn_limitPosition>},
    {"relax symmetry", vn_call<vn_relaxSymmetry>},
    {"symmetry setup", vn_call<VN_dialogSymmetrySetup, nullptr>},
    {"animate particles", vn_call<VN_particleAnimation>},
    {"create waves", vn_call<VN_waveCreateItem>},
    {"edit waves", vn_call<VN_waveEditItem>},
    {"freeze waves", vn_call<VN_waveFreeze>},
    {"change wave profile", vn_call<VN_waveChangeProfile>},
    {"detach waves", vn_call<VN_waveDetachItem>},
    {"attach waves to node", vn_call<VN_waveAttachItem, 0>},
    {"attach waves to branch", vn_call<VN_waveAttachItem, 1>},
    {"effect parameters", vn_call<VN_cusEditParameters>},
    {"freeze effect", vn_call<VN_cusFreeze>},
    {"detach effect", vn_call<VN_cusActivateEffect, 0>},
    {"re-attach effect", vn_call<VN_cusActivateEffect, 1>},
    {"edit expressions", editExpressions},
    {"copy expressions", COPY_EXPRESSIONS},

    // Channels
    {"channel drivers", vn_call<VN_dialogChnGlobalSetup>},
    {"channel connections", vn_call<VN_dialogChnItemSetup>},
    {"activate channels", vn_call<VN_chnActivateSelection, 1>},
    {"deactivate channels", vn_call<VN_chnActivateSelection, 0>},
    {"copy channel connections", COPY_CONNECTIONS},
    {"reset channels", vn_call<VN_dialogChnReset, 1>},
    {"load channel setup", vn_call<VN_dialogChnSetupGet, 0>},
    {"save channel setup", vn_call<VN_dialogChnSetupSave>},
    {"run channels live", vn_call<VN_chnFrameInput, VN_CHN_RUN_LIVE, 0>},
    {"reset calibration of selection", vn_call<vn_chnCalibrateReset, 1>},
    {"reset calibration of all", vn_call<vn_chnCalibrateReset, 0>},
    {"key channels", vn_call<VN_chnFrameInput, VN_CHN_RUN_KEYFRAME, 0>},
    {"record channels", vn_call<VN_chnFrameInput, VN_CHN_RUN_RECORD, 0>},
    {"record channels without views", vn_call<VN_chnFrameInput, VN_CHN_RUN_RECORD, 1>},
    {"capture channels", toggleChannels},
    {"control channels", toggleChannels},
    {"show channel frame rate", toggleChannels},
    {"show channels in view tools", toggleChannels},
    {"record take", vn_call<VN_chnFrameInput, VN_CHN_RUN_TAKE, 0>},
    {"take setup", vn_call<VN_dialogChnTakeRecordSetup>},
    {"load take", vn_call<VN_dialogChnLoadTakeData>},
};

// ---- What clicks do

static constexpr VN_ModuleMode picks(int mode, VN_ClientFunc click, const char *text, const char *what)
{
    // For modes in which the left and middle buttons do the same and the right one ends the mode,
    // so their text is given only once.
    return {mode, text, what, what, "End Mode", click, vn_noCleanup};
}

// Each mode of MotionMode has its row here, and a new one needs a row too, since this is where its
// click handler is found. The fields are the number, the text, the labels of the left, middle and
// right buttons, the handler and the function for the end. Rows whose right label is "End Mode"
// give that last function, even if it is only vn_noCleanup; the others leave it out.
static constexpr VN_ModuleMode modes[] = {
    {COPY_CONNECTIONS, "Copy Channel Connections", "Pick Object", "Pick Object", "Pick Object",
     vn_call<VN_chnCopySelection>},
    {FRAME_KEYS, nullptr, "Copy Object Keys", "Cut Object Keys", "Paste Object Keys",
     vn_call<vn_frameKeysClick>},
    {TAG_KEY, nullptr, "Tag Key", "Untag Key", "Toggle Tag Key", markClick<vn_fcurveSetKeyTags>},
    {TAG_RECTANGLE, nullptr, "Tag Rectangle", "Untag Rectangle", "Toggle Tag Rectangle",
     markRectangle<VN_fcurveRectSetKeyTags>},
    {LOCK_KEY, nullptr, "Lock Key", "Unlock Key", "Toggle Lock Key", markClick<vn_fcurveSetKeyLocks>},
    {LOCK_RECTANGLE, nullptr, "Lock Rectangle", "Unlock Rectangle", "Toggle Lock Rectangle",
     markRectangle<vn_fcurveRectSetKeyLocks>},
    {COPY_CURVES, "Copy F-curves", "Pick Item with Fcvs", "", "End Mode", copyClick, vn_noCleanup},
    picks(COPY_EXPRESSIONS, vn_call<vn_copyExpressions>, "Copy Expression", "Pick Item"),
    picks(PICK_PATH, vn_call<vn_pickPath>, "Path", "Pick Curve"),
    picks(PICK_TRAJECTORY, vn_call<vn_pickTrajectory>, "Trajectory", "Pick Curve"),
    picks(REPLACE_PATH, vn_call<vn_replacePath>, "Replace Path", "Pick Curve"),
    picks(SHAPE_KEY, vn_call<vn_shapeKeyClick>, "Shape Key", "Pick Item"),
    {ASSOCIATE, "Associate Animation", "Pick Anim (Set Subnodes)", "Pick Anim (Selected Only)", "End Mode",
     vn_call<vn_animDialAssociate, 1>, vn_noCleanup},
    {DISSOCIATE, "Disassociate Animation", "Pick Anim File", "", "End Mode", vn_call<vn_animDialAssociate, 0>,
     vn_noCleanup},
};

// ---- The module

void VN_motionRefreshMulti()
{
    vn_showSelectionButtons();
}

// Sets six entries in two groups, shapes and clusters, so that at most one in each is marked.
// Entries that don't match are unmarked explicitly, which clears what an earlier model left
// behind. With shapeInterp at 1 and no active cluster, only "interpolate shapes smoothly" is
// marked.
void VN_setInterpDot(__VN_Model *model)
{
    // The row number is compared with the stored interpolation, so the rows must stay in the order
    // 0, 1, 2 of those values. The strings must be the same as in the command table, since the
    // entries are found by name.
    static constexpr const char *commands[][2] = {
        {"interpolate shapes linearly", "interpolate clusters linearly"},
        {"interpolate shapes smoothly", "interpolate clusters smoothly"},
        {"interpolate shapes by weights", "interpolate clusters by weights"}};
    // A null model is allowed and skips the search for a cluster.
    const kluster *active = model ? VN_klusterGetActive(model) : nullptr;
    // -1 equals no row number, so a missing model, cluster or cluster animation leaves its whole
    // group unmarked.
    const int shapes = model ? model->shapeInterp : -1,
              clusters = active && active->anim ? active->anim->kind : -1;
    for (int i = 0; i < 3; ++i) {
        vn_markCommand(commands[i][0], i == shapes);
        vn_markCommand(commands[i][1], i == clusters);
    }
}

// Shows the interpolation of the selected model, in single selection only
static void markInterpolation()
{
    const VN_GrafList *list = vn_currentGrafList();
    // Stays null without a list and in multiple selection, where the last selected item wouldn't
    // speak for the others.
    const __VN_GrafNode *last = list && !list->multiSelect ? list->lastSelected : nullptr;
    VN_setInterpDot(vn_modelOf(last));
}

// Copies the present settings into the menu marks. It reads the variables afresh and keeps no
// state of its own, so it can run at any time and as often as needed.
static void markAll()
{
    vn_markCommand("filter tracks", filtersTracks);
    vn_markCommand("clear editor first", VN_clearSelectedFcv);
    vn_markCommand("select with branches", vn_selectsBranches);
    vn_markCommand("draw slopes", vn_slopeDraw);
    vn_markCommand("pick slopes", vn_slopePick);
    vn_markCommand("show f-curve groups", VN_showFcvGrps);
    // One variable drives two entries with opposite marks, so that exactly one of them is marked.
    vn_markCommand("update selection", VN_updateSelection);
    vn_markCommand("update all", !VN_updateSelection);
    markInterpolation();
    const VN_GrafList *list = vn_currentGrafList();
    // Brings VN_scngl to the selection mode of the current list, for the case that the mode was
    // changed without it. If either list is missing, nothing is done.
    if (list && VN_scngl && list->multiSelect != VN_scngl->multiSelect)
        VN_graflistSetMultiSelection(VN_scngl, list->multiSelect);
}

// The functions above use this object before its definition, which works because a header declares
// it. Its fields are filled by position. The tables are constant, so the current mode is kept
// outside and passed by address for the client code to change.
const VN_ModuleClient vn_motionModule = {
    VN_MODULE_MOTION, commands, modes, &motionMode, VN_cusMotionMenu, markAll, markInterpolation};

int VN_motionClient(VN_Event **event)
{
    return vn_clientRun(vn_motionModule, event);
}

// Gives the bare number, which may be a shared mode as well as one of MotionMode.
int VN_scnGetMode()
{
    return motionMode;
}

void VN_scnmodStatus()
{
    vn_clientShowMode(vn_motionModule);
}

FCURVE_MODE_SETTERS(mot, vn_motionModule)
