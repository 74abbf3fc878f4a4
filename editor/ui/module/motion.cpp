// The Motion module, where the scene is animated, with the commands that the modules share. What else its menus offer is
// grey.

#include <vector>

#include "core/anim/edited_curves.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/path.h"
#include "core/anim/plot.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/scene_refresh.h"
#include "core/channel/channel.h"
#include "core/database/chapters.h"
#include "core/database/relation_types.h"
#include "core/database/settings.h"
#include "core/deform/cluster.h"
#include "core/editor_calls.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/status.h"
#include "editor/anim/element_anim.h"
#include "editor/anim/expression.h"
#include "editor/anim/plot.h"
#include "editor/anim_dialog.h"
#include "editor/database/scenefile.h"
#include "editor/deform/cluster.h"
#include "editor/deform/wave.h"
#include "editor/devices/channel.h"
#include "editor/devices/menus.h"
#include "editor/effects/custom_effect.h"
#include "editor/fcurve_editor.h"
#include "editor/fcurve_editor/edited_curve.h"
#include "editor/fcurve_editor/key_marks.h"
#include "editor/geometry/model_command.h"
#include "editor/kinematics/constraint.h"
#include "editor/kinematics/particle.h"
#include "editor/matter/light.h"
#include "editor/motion.h"
#include "editor/motion/commands.h"
#include "editor/playbox.h"
#include "editor/ui/canvas.h"
#include "editor/ui/module.h"
#include "editor/ui/module/client.h"
#include "editor/ui/module/fcurve_setters.h"
#include "editor/ui/module/shared_modes.h"
#include "editor/view/settings/dialog.h"
#include "platform/gl/gl.h"

static int32_t motionMode;
extern const VN_ModuleClient motion;

// Clear of the shared ones
enum MotionMode : int {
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
    CONSTRAIN,
    TWO_POINTS,
    THREE_POINTS,
    RELAX,
    ASSOCIATE,
    DISSOCIATE
};

static void setMode(int mode)
{
    vn_clientSetMode(motion, mode);
}

// ---- Files

static void latestScene(VN_Event **)
{
    VN_dialogGetFromDatabase(VN_dbcid.id[VN_CHAP_SCENES], 12);
}

// Its "Filter Tracks" is on at the start; who switches it on again is shown which.
static bool filtersTracks = true;

template <VN_ChapKind Kind>
static void getTracks(VN_Event **)
{
    constexpr int LOAD = 1, LOAD_FILTERED = 14;
    VN_dialogGetFromDatabase(VN_dbcid.id[Kind], filtersTracks ? LOAD_FILTERED : LOAD);
}

static void mark(int group, int menu, int entry, int on)
{
    VN_menuStateSet(VN_MODULE_MOTION, group, menu, entry, 0, on);
}

static void markFilter()
{
    constexpr int GET = 110, MENU = 9913, FILTER = 2;
    mark(GET, MENU, FILTER, filtersTracks);
}

static void toggleFilter(VN_Event **)
{
    filtersTracks = !filtersTracks && VN_dialogFilterTracks();
    markFilter();
}

// ---- The f-curve editor

enum : int { CURVES = 700, CURVE_DISPLAY = 737, CLEAR_FIRST = 16, WITH_BRANCHES };

static void clearCurves(VN_Event **)
{
    VN_fcvScnglClear();
    VN_refreshFcurve(1);
    VN_refreshFcurve(0);
}

template <int32_t *Setting>
static void toggleCurves(VN_Event **event)
{
    *Setting = !*Setting;
    mark(CURVES, (*event)->value, (*event)->code, *Setting);
    VN_refreshFcurve(1);
    VN_refreshFcurve(0);
}

static void toggleGroups(VN_Event **event)
{
    toggleCurves<&VN_showFcvGrps>(event);
    VN_fcvScrollBuild();
}

static void extrapolate(VN_Event **event)
{
    const std::vector<fcurve *> curves = vn_curvesToChange();
    vn_saveCurves(curves);
    for (fcurve *fcv : curves) {
        fcv->preExtrap = fcv->postExtrap = int16_t((*event)->code);
        vn_fcurveSetChanged(fcv);
    }
    vn_showCurves();
}

static void freezeCycle(VN_Event **)
{
    vn_freezeCycleDialog(VN_scngl ? VN_scngl->first : nullptr);
    vn_showCurves();
}

static void interpolate(VN_Event **event)
{
    VN_setSelectedFcurveInterp((*event)->code);
}

static void convertToRaw(VN_Event **)
{
    vn_eachSelectedCurve([](fcurve *fcv) { vn_convertToRawFcurve(fcv); });
    vn_showCurves();
}

static void spreadAngles(VN_Event **)
{
    VN_glbManip.continuousRotation ? vn_fcvSetContinuousAngles() : vn_fcvSetLimitedAngles();
    vn_showCurves();
}

static void fitSplines(VN_Event **)
{
    enum : int { SPLINE_FIT = 7400, TOLERANCE = 4 };
    constexpr double CLOSE = 1e-6;
    const auto nothingMore = [](auto...) {};
    vn_runDialog(SPLINE_FIT, nothingMore, nothingMore, [](__VN_Dialog *dialog) {
        const float tolerance = VN_getTexedFloat(dialog, TOLERANCE);
        vn_eachSelectedCurve([tolerance](fcurve *fcv) {
            if (vn_fitSplineToFcurve(fcv, VN_FIT_BEZIER, CLOSE))
                vn_cleanEFcurveKeys(fcv, tolerance);
        });
    });
    vn_showCurves();
}

// By the button: on, off, the other way round
template <void (*Set)(VN_Event *, int, int)>
static void markClick(VN_Event **event)
{
    const int button = (*event)->code;
    Set(*event, button == gl::LEFTMOUSE, button == gl::RIGHTMOUSE);
    vn_showCurves();
}

template <void (*Set)(VN_Event *, int)>
static void markRectangle(VN_Event **event)
{
    Set(*event, (*event)->code);
    vn_showCurves();
}

// ---- Curves of the selected objects

static int copyMenu, copyChoice; // what is copied from the object that is picked

static void copyCurves(VN_Event **event)
{
    constexpr int CAMERA = 744, ALL = 0;
    if ((*event)->value == CAMERA && (*event)->code == ALL)
        return VN_displayStatusError("Cannot copy camera fcurves");
    copyMenu = (*event)->value;
    copyChoice = (*event)->code;
    setMode(COPY_CURVES);
}

static void copyClick(VN_Event **event)
{
    vn_copyCurves(*event, copyMenu, copyChoice);
}

static void resetModel(VN_Event **event)
{
    constexpr int ALL = 0, PATH = 3;
    if ((*event)->code == ALL || (*event)->code == PATH)
        vn_resetExplPathOnSelectedMdl();
    vn_resetCurves(*event);
}

template <int Mode>
static void associate(VN_Event **)
{
    if (vn_animOpCheck())
        setMode(Mode);
}

// ---- Constraints

static int constraintRelation;

static void constraintMenu(VN_Event **event)
{
    constexpr int RELAX_ENTRY = 16;
    if (!VN_constraintMenu(*event, &constraintRelation))
        return;
    const int mode = (*event)->code == RELAX_ENTRY                         ? RELAX
                     : constraintRelation == VN_REL_TWO_POINT_CONSTRAINT   ? TWO_POINTS
                     : constraintRelation == VN_REL_THREE_POINT_CONSTRAINT ? THREE_POINTS
                                                                           : CONSTRAIN;
    setMode(mode);
    if (mode == CONSTRAIN)
        vn_tellConstrained();
}

static void constraintClick(VN_Event **event)
{
    VN_motionSelectConstraint(*event, constraintRelation);
}

template <void (*Pick)(VN_Event *, int)>
static void severalClick(VN_Event **event)
{
    Pick(*event, constraintRelation);
    vn_endMode();
}

// ---- Paths and plots

template <int Mode>
static void pickForOne(VN_Event **)
{
    if (!vn_severalSelected())
        setMode(Mode);
}

template <auto Plot, int... Kind>
static void plot(VN_Event **)
{
    if (Plot(Kind...))
        VN_sceneRefresh();
}

// ---- Playing

static void playControl(VN_Event **)
{
    if (vn_playctrlDialogBox())
        VN_sceneRefresh();
    VN_controlOff(nullptr, 1);
}

static void shiftSelected(VN_Event **)
{
    if (!VN_graflistTypeCount(vn_currentGrafList(), VN_GRAF_ANY, VN_GRAF_ANY, nullptr))
        return VN_displayStatusError("An item must be selected.");
    vn_sequenceDialogBox(0);
    VN_sceneRefresh();
}

static void shiftAll(VN_Event **)
{
    vn_sequenceDialogBox(1);
    VN_sceneRefresh();
}

template <int Next>
static void toKey(VN_Event **)
{
    VN_playbackRun(Next         ? VN_actLoop ? VN_PLAY_NEXT_KEY_ROUND : VN_PLAY_NEXT_KEY
                   : VN_actLoop ? VN_PLAY_PREVIOUS_KEY_ROUND
                                : VN_PLAY_PREVIOUS_KEY,
                   0, 0);
}

static void markUpdate()
{
    mark(736, 736, 0, VN_updateSelection);
    mark(736, 736, 1, !VN_updateSelection);
}

template <int OnlySelection>
static void update(VN_Event **)
{
    VN_updateSelection = OnlySelection;
    markUpdate();
}

static void editExpressions(VN_Event **)
{
    if (VN_expressDialogBox(VN_ExprDialogMode(0), nullptr))
        VN_sceneRefresh();
}

// ---- What the menus do

static constexpr VN_ModuleCommand motionCommands[] = {
    // Get has an entry for animations before these.
    vn_command<VN_dialogGetFromDatabase, -1, 5>(10, 3),
    vn_command<VN_dialogGetFromDatabase, -1, 9>(10, 4),
    vn_command<VN_dialogGetText>(10, 6),
    {10, 8, latestScene},
    vn_command<VN_rawfcurveRead>(10, 9),
    vn_command<VN_rawfcurveWrite>(25, 3),
    {9913, 0, getTracks<VN_CHAP_STRUCT_KEYS>},
    {9913, 1, getTracks<VN_CHAP_ANIMATION>},
    {9913, 2, toggleFilter},
    vn_command<VN_dialogFilterTracks>(9913, 3),
    vn_command<VN_dialogSaveStructKey>(25, 4),

    // Lights
    vn_command<VN_createLightDialog>(130, 0),
    vn_command<VN_editLightDialog, nullptr>(130, 1),
    vn_modeCommand(130, 2, VN_SHARED_LIGHT_ADD),
    vn_modeCommand(130, 3, VN_SHARED_LIGHT_REMOVE),

    // F-curve editor
    {700, 0, clearCurves},
    {700, CLEAR_FIRST, toggleCurves<&VN_clearSelectedFcv>},
    {700, WITH_BRANCHES, toggleCurves<&vn_selectsBranches>},
    {737, 0, toggleCurves<&vn_slopeDraw>},
    {737, 1, toggleCurves<&vn_slopePick>},
    {737, 2, toggleGroups},
    vn_modeCommand(705, 0, VN_SHARED_EDIT_KEYS),
    vn_modeCommand(705, 1, VN_SHARED_SLOPES),
    vn_modeCommand(705, 2, VN_SHARED_INTERPOLATION),
    vn_modeCommand(705, 5, VN_SHARED_SET_KEY),
    vn_modeCommand(705, 6, VN_SHARED_EDIT_CURVES),
    vn_modeCommand(705, 7, VN_SHARED_EDIT_TAGGED),
    vn_command<vn_pasteFcurveInfoDialog>(705, 10),
    vn_modeCommand(705, 11, VN_SHARED_COPY_KEYS),
    vn_modeCommand(705, 12, FRAME_KEYS),
    vn_command<VN_snapSelectedFcvs>(705, 13, vn_showCurves),
    {705, 14, spreadAngles},
    {705, 15, convertToRaw},
    {705, 16, fitSplines},
    vn_command<VN_snapshotSelectedFcvs>(705, 17),
    vn_command<VN_swapSelectedFcvsToAux>(705, 18),
    vn_command<VN_expressOnFcurves>(705, 19),
    {706, VN_ENTRY_ANY, interpolate},
    {707, 0, extrapolate},
    {707, 1, extrapolate},
    {707, 2, extrapolate},
    {707, 3, freezeCycle},
    vn_modeCommand(712, 0, TAG_KEY),
    vn_modeCommand(712, 1, TAG_RECTANGLE),
    vn_command<vn_fcurveSetAllKeyTags, 1, 0>(712, 2, vn_showCurves),
    vn_command<vn_fcurveSetAllKeyTags, 0, 0>(712, 3, vn_showCurves),
    vn_command<vn_fcurveSetAllKeyTags, 0, 1>(712, 4, vn_showCurves),
    vn_command<vn_fcvDeleteTaggedKeys>(712, 5, vn_showCurves),
    vn_modeCommand(714, 0, LOCK_KEY),
    vn_modeCommand(714, 1, LOCK_RECTANGLE),
    vn_command<vn_fcurveSetAllKeyLocks, 1, 0>(714, 2, vn_showCurves),
    vn_command<vn_fcurveSetAllKeyLocks, 0, 0>(714, 3, vn_showCurves),
    vn_command<vn_fcurveSetAllKeyLocks, 0, 1>(714, 4, vn_showCurves),

    // Copy animation
    {742, 11, associate<ASSOCIATE>},
    {742, 12, associate<DISSOCIATE>},

    // Key types
    vn_command<vn_setKeyTypes>(778, 0),
    vn_command<vn_setKeyTypes>(778, 1),
    vn_command<vn_setKeyTypes>(778, 2),
    {778, 3, toKey<1>},
    {778, 4, toKey<0>},
    vn_command<vn_setKeyTypes>(778, 5),
    vn_command<vn_dialogFcurveManager>(778, 6, vn_showCurves),

    // Timing, update, playing
    {735, 0, shiftSelected},
    {735, 1, shiftAll},
    {736, 0, update<1>},
    {736, 1, update<0>},
    vn_command<VN_controlOff, nullptr, 1>(715, VN_ENTRY_BUTTON),
    {718, VN_ENTRY_BUTTON, playControl},

    // Paths
    {708, 0, pickForOne<PICK_PATH>},
    {708, 1, pickForOne<PICK_TRAJECTORY>},
    vn_modeCommand(708, 2, REPLACE_PATH),
    vn_command<vn_pathTiming>(708, 3),
    vn_command<vn_showPathOfSelected, VN_SHOW_VISIBLE>(708, 4),
    vn_command<vn_showPathOfSelected, VN_SHOW_HIDDEN>(708, 5),
    vn_command<vn_itemShowPathAll, VN_SHOW_VISIBLE>(708, 6, VN_sceneRefresh),
    vn_command<vn_itemShowPathAll, VN_SHOW_HIDDEN>(708, 7, VN_sceneRefresh),
    vn_command<vn_motionExplicitToPath>(708, 8, VN_sceneRefresh),
    vn_command<vn_motionPathToExplicit>(708, 9, VN_sceneRefresh),
    vn_command<vn_translationsToTrajectories>(708, 10),

    // Shapes, clusters, lattices
    vn_command<vn_shapeDialog>(741, 0),
    vn_modeCommand(741, 1, SHAPE_KEY),
    vn_command<VN_dialogModelSetCluster>(741, 3),
    vn_command<vn_clusterDialog>(741, 4),
    vn_command<vn_saveClusterKey>(741, 5),
    vn_command<vn_deleteClusterAnimation>(741, 8),
    vn_command<vn_shapeInterpolation>(826, VN_ENTRY_ANY),
    vn_command<vn_clusterInterpolation>(824, VN_ENTRY_ANY),
    vn_command<vn_clusterKeys>(823, VN_ENTRY_ANY),
    vn_command<vn_latticeKeys>(804, VN_ENTRY_ANY),
    vn_command<vn_boxesWithNewBounds>(740, VN_ENTRY_ANY),

    // Plots, constraints, effects, expressions
    {666, 0, plot<VN_scenePlotExplicitFcvsFromAnim, VN_PLOT_TRAJECTORY>},
    {666, 1, plot<VN_scenePlotExplicitFcvsFromAnim, VN_PLOT_TRANSLATION>},
    {666, 2, plot<VN_scenePlotExplicitFcvsFromAnim, VN_PLOT_ROTATION>},
    {666, 3, plot<VN_scenePlotShapeFromAnim>},
    {666, 4, plot<VN_scenePlotKinStateFromAnim>},
    {723, VN_ENTRY_ANY, constraintMenu},
    vn_command<VN_particleAnimation>(2049, 1),
    vn_command<VN_waveCreateItem>(2059, 0),
    vn_command<VN_waveEditItem>(2059, 1),
    vn_command<VN_waveFreeze>(2059, 3),
    vn_command<VN_waveChangeProfile>(2059, 4),
    vn_command<VN_waveDetachItem>(2059, 5),
    vn_command<VN_waveAttachItem, 0>(2069, 0),
    vn_command<VN_waveAttachItem, 1>(2069, 1),
    vn_command<VN_cusEditParameters>(2099, 0),
    vn_command<VN_cusFreeze>(2099, 1),
    vn_command<VN_cusActivateEffect, 0>(2099, 2),
    vn_command<VN_cusActivateEffect, 1>(2099, 3),
    {750, 0, editExpressions},
    vn_modeCommand(750, 1, COPY_EXPRESSIONS),

    // Channels
    vn_command<VN_dialogChnGlobalSetup>(6510, 0),
    vn_command<VN_dialogChnItemSetup>(6510, 1),
    vn_command<VN_chnActivateSelection, 1>(6510, 5),
    vn_command<VN_chnActivateSelection, 0>(6510, 6),
    vn_modeCommand(6510, 7, COPY_CONNECTIONS),
    vn_command<VN_dialogChnReset, 1>(6510, 8),
    vn_command<VN_dialogChnSetupGet, 0>(6510, 9),
    vn_command<VN_dialogChnSetupSave>(6510, 10),
    vn_command<VN_chnFrameInput, VN_CHN_RUN_LIVE, 0>(6511, 0),
    vn_command<vn_chnCalibrateReset, 1>(6511, 1),
    vn_command<vn_chnCalibrateReset, 0>(6511, 2),
    vn_command<VN_chnFrameInput, VN_CHN_RUN_KEYFRAME, 0>(6512, 0),
    vn_command<VN_chnFrameInput, VN_CHN_RUN_RECORD, 0>(6512, 1),
    vn_command<VN_chnFrameInput, VN_CHN_RUN_RECORD, 1>(6512, 2),
    vn_command<VN_channelMenuSet, 6512, 3>(6512, 3),
    vn_command<VN_channelMenuSet, 6512, 4>(6512, 4),
    vn_command<VN_channelMenuSet, 6512, 5>(6512, 5),
    vn_command<VN_channelMenuSet, 6512, 6>(6512, 6),
    vn_command<VN_chnFrameInput, VN_CHN_RUN_TAKE, 0>(6519, 0),
    vn_command<VN_dialogChnTakeRecordSetup>(6519, 1),
    vn_command<VN_dialogChnLoadTakeData>(6519, 2),
    vn_command<VN_channelMenuSet, 6519, 3>(6519, 3),
    vn_command<VN_channelMenuSet, 6519, 4>(6519, 4),
    vn_command<VN_channelMenuSet, 6519, 5>(6519, 5),
};

// Menus of one command, in which each entry names other parameters
static std::vector<VN_ModuleCommand> allCommands()
{
    std::vector<VN_ModuleCommand> all(std::begin(motionCommands), std::end(motionCommands));
    const auto add = [&all](std::initializer_list<int> menus, VN_ClientFunc run) {
        for (const int menu : menus)
            all.push_back({menu, VN_ENTRY_ANY, run});
    };
    add({720, 721, 722, 725, 726, 727, 739, 752, 753, 766, 767, 773, 776, 777, 796, 797, 805, 806, 810},
        vn_callCommand<vn_saveKeys>);
    add({427, 701, 702, 703, 704, 728, 751, 760, 761, 771, 772, 775, 782, 783, 784, 785,
         786, 787, 790, 791, 794, 795, 799, 802, 803, 809, 815, 820, 840, 850, 860},
        vn_callCommand<vn_selectCurves>);
    add({731}, resetModel);
    add({429, 715, 716, 717, 729, 732, 733, 738, 754,  758,  762,  763,  779,  780,  781,
         792, 793, 811, 813, 822, 842, 852, 862, 1795, 1796, 1797, 1798, 1799, 1800, 1830},
        vn_callCommand<vn_resetCurves>);
    add({428, 743, 744, 745, 746, 747, 748, 749, 755, 756, 757, 759, 764, 765, 768,
         769, 770, 774, 788, 789, 798, 800, 801, 812, 814, 821, 841, 851, 861},
        copyCurves);
    return all;
}

// ---- What clicks do

static constexpr VN_ModuleMode picks(int mode, VN_ClientFunc click, const char *text, const char *what)
{
    return {mode, -1, text, what, what, "End Mode", click, vn_justEnd};
}

static constexpr VN_ModuleMode motionModes[] = {
    vn_mode<VN_chnCopySelection>(COPY_CONNECTIONS, -1, "Copy Channel Connections", "Pick Object",
                                 "Pick Object", "Pick Object"),
    vn_mode<vn_frameKeysClick>(FRAME_KEYS, -1, nullptr, "Copy Object Keys", "Cut Object Keys",
                               "Paste Object Keys"),
    {TAG_KEY, -1, nullptr, "Tag Key", "Untag Key", "Toggle Tag Key", markClick<vn_fcurveSetKeyTags>},
    {TAG_RECTANGLE, -1, nullptr, "Tag Rectangle", "Untag Rectangle", "Toggle Tag Rectangle",
     markRectangle<VN_fcurveRectSetKeyTags>},
    {LOCK_KEY, -1, nullptr, "Lock Key", "Unlock Key", "Toggle Lock Key", markClick<vn_fcurveSetKeyLocks>},
    {LOCK_RECTANGLE, -1, nullptr, "Lock Rectangle", "Unlock Rectangle", "Toggle Lock Rectangle",
     markRectangle<vn_fcurveRectSetKeyLocks>},
    {COPY_CURVES, -1, "Copy F-curves", "Pick Item with Fcvs", "", "End Mode", copyClick, vn_justEnd},
    picks(COPY_EXPRESSIONS, vn_callCommand<vn_copyExpressions>, "Copy Expression", "Pick Item"),
    picks(PICK_PATH, vn_callCommand<vn_pickPath>, "Path", "Pick Curve"),
    picks(PICK_TRAJECTORY, vn_callCommand<vn_pickTrajectory>, "Trajectory", "Pick Curve"),
    picks(REPLACE_PATH, vn_callCommand<vn_replacePath>, "Replace Path", "Pick Curve"),
    picks(SHAPE_KEY, vn_callCommand<vn_shapeKeyClick>, "Shape Key", "Pick Item"),
    picks(CONSTRAIN, constraintClick, "Constraint", "Pick Reference"),
    {TWO_POINTS, -1, "Please pick TWO models.", "Pick Reference", "Re-Select", "End Mode",
     severalClick<VN_motionSelect2PntsConstr>, vn_justEnd},
    {THREE_POINTS, -1, "Please pick THREE models. First model defines X-axis.", "Pick Reference", "Re-Select",
     "End Mode", severalClick<VN_motionSelect3PntsConstr>, vn_justEnd},
    vn_mode<VN_relaxConstraintByMouse>(RELAX, -1, "Relax Constraint", "Pick Item", "Relax All", "End Mode",
                                       vn_justEnd),
    vn_mode<vn_animDialAssociate, 1>(ASSOCIATE, -1, "Associate Animation", "Pick Anim (Set Subnodes)",
                                     "Pick Anim (Selected Only)", "End Mode", vn_justEnd),
    vn_mode<vn_animDialAssociate, 0>(DISSOCIATE, -1, "Disassociate Animation", "Pick Anim File", "",
                                     "End Mode", vn_justEnd),
};

// ---- The module

void VN_motionRefreshMulti()
{
    vn_showSelectionButtons();
}

void VN_setInterpDot(__VN_Model *model)
{
    constexpr int GROUP = 741, SHAPES = 826, CLUSTERS = 824;
    const kluster *active = model ? VN_klusterGetActive(model) : nullptr;
    const int shapes = model ? model->shapeInterp : -1,
              clusters = active && active->anim ? active->anim->kind : -1;
    for (int i = 0; i < 3; ++i) {
        mark(GROUP, SHAPES, i, i == shapes);
        mark(GROUP, CLUSTERS, i, i == clusters);
    }
}

// Of the one model that is selected
static void markInterpolation()
{
    const VN_GrafList *list = vn_currentGrafList();
    const __VN_GrafNode *last = list && !list->multiSelect ? list->lastSelected : nullptr;
    VN_setInterpDot(last ? vn_grafnodeModel(last) : nullptr);
}

static void markAll()
{
    markFilter();
    mark(CURVES, CURVES, CLEAR_FIRST, VN_clearSelectedFcv);
    mark(CURVES, CURVES, WITH_BRANCHES, vn_selectsBranches);
    mark(CURVES, CURVE_DISPLAY, 0, vn_slopeDraw);
    mark(CURVES, CURVE_DISPLAY, 1, vn_slopePick);
    mark(CURVES, CURVE_DISPLAY, 2, VN_showFcvGrps);
    VN_motionDirectionFlagSet(VN_shwDircns);
    markInterpolation();
    markUpdate();
    const VN_GrafList *list = vn_currentGrafList();
    if (list && VN_scngl && list->multiSelect != VN_scngl->multiSelect)
        VN_graflistSetMultiSelection(VN_scngl, list->multiSelect);
}

static const std::vector<VN_ModuleCommand> commands = allCommands();
const VN_ModuleClient motion = {VN_MODULE_MOTION, commands, motionModes,      &motionMode,
                                VN_cusMotionMenu, markAll,  markInterpolation};

int VN_motionClient(VN_Event **event)
{
    return vn_clientRun(motion, event);
}

int VN_scnGetMode()
{
    return motionMode;
}

void VN_scnmodStatus()
{
    vn_clientShowMode(motion);
}

FCURVE_MODE_SETTERS(mot, motion)
