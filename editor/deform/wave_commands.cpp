// Commands on waves, and the dialog of their settings

#include <stdlib.h>
#include <string.h>

#include <string>

#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/wave.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/errors.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/vector.h"
#include "dialogs/wave.h"
#include "editor/database/dialogs/rows.h"
#include "editor/deform/wave_commands.h"
#include "editor/deform/wave_pick.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"

// ---- The dialog

namespace
{
using enum dialogs::wave::Item;

// Lets the user edit the settings of one wave without touching it before OK. The constructor reads
// the wave into the items of the dialog, and clicks change only the fields below, while typed
// numbers stay in their text items. accept() alone writes to the wave, after its checks, so a
// cancelled dialog leaves every setting as it was.
class WaveDialog
{
  public:
    // Needs an element with a list node, as the name and prefix are read from there at once;
    // askSettings() checks this before it makes the object.
    WaveDialog(__VN_Dialog *dialog, wave_list_struct *wave, __VN_Elem *elem, bool isNew);
    bool run(); // false: cancelled

  private:
    // The position in this table is the value stored in the wave: 0 for MOVES_UP, 1 for MOVES_ON,
    // 2 for MOVES_OUT. Reordering it would change the meaning of existing waves.
    static constexpr int displacements[] = {MOVES_UP, MOVES_ON, MOVES_OUT};

    void showDisplacement();
    void handle(int item);
    bool rename();
    bool accept();

    __VN_Dialog *dialog;
    wave_list_struct *wave;
    __VN_Elem *elem;
    // Covers the three items TYPE to TYPE + 2, which must stay consecutive in the dialog.
    vn_Choice type = {TYPE, 3};
    int displacement, repeats, periodic;
};
} // namespace

// Any extrapolation other than VN_WAVEGRAPH_ENDS counts as repeating, and any nonzero periodic
// becomes 1, so that the toggles in handle() work with 0 and 1 only.
WaveDialog::WaveDialog(__VN_Dialog *dialog, wave_list_struct *wave, __VN_Elem *element, bool isNew)
    : dialog(dialog), wave(wave), elem(element), displacement(wave->displacement),
      repeats(wave->amplitude.extrapolation != VN_WAVEGRAPH_ENDS), periodic(wave->periodic != 0)
{
    const VN_DbListNode &names = *elem->listNode;
    VN_setTexed(dialog, NAME, names.name ? names.name : "");
    VN_setTexed(dialog, PREFIX, names.prefix ? names.prefix : "");
    vn_showNumber(dialog, VELOCITY, wave->velocity, /*decimals=*/4);
    vn_showNumber(dialog, ACCELERATION, wave->acceleration, /*decimals=*/4);
    vn_showNumber(dialog, START, wave->frame_start, /*decimals=*/0);
    vn_showNumber(dialog, END, wave->frame_end, /*decimals=*/0);
    vn_showNumber(dialog, FALLOFF_START, wave->falloff_start, /*decimals=*/4);
    vn_showNumber(dialog, FALLOFF_END, wave->falloff_end, /*decimals=*/4);

    type.chosen = wave->type;
    type.show(dialog);
    for (int i = 0; i < type.count; ++i) // the type can't change later, as the icon is made for it
        VN_setStateGhost(dialog, TYPE + i, !isNew);
    VN_setStateItem(dialog, REPEATS, repeats);
    VN_setStateItem(dialog, PERIODIC, periodic);
    showDisplacement();
}

// Makes the three items act as radio buttons by setting them all on each call. With displacement
// 1, MOVES_ON is on and the other two are off.
void WaveDialog::showDisplacement()
{
    for (int i = 0; i < 3; ++i)
        VN_setStateItem(dialog, displacements[i], i == displacement);
}

// Offers the item to each group of controls in turn; a group that doesn't own it does nothing.
// Text items need no case, since accept() reads them at the end.
void WaveDialog::handle(int item)
{
    type.handleClick(dialog, item);
    for (int i = 0; i < 3; ++i)
        if (item == displacements[i]) {
            displacement = i;
            showDisplacement();
        }
    if (item == REPEATS)
        VN_setStateItem(dialog, REPEATS, repeats = !repeats);
    if (item == PERIODIC)
        VN_setStateItem(dialog, PERIODIC, periodic = !periodic);
}

// Returns false if the name is taken. The dialog then proposes another one.
bool WaveDialog::rename()
{
    const std::string prefix = vn_typedText(dialog, PREFIX);
    // The call gets the address of the name and may put another string there, so it needs a heap
    // copy. Whichever string is there afterwards is shown if the name was refused, and freed
    // below.
    char *name = strdup(vn_typedText(dialog, NAME).c_str());
    const int isFree =
        VN_edElementChangeName(elem, chapters::waves, prefix.empty() ? nullptr : prefix.c_str(), &name);
    if (!isFree)
        VN_setTexed(dialog, NAME, name);
    free(name);
    return isFree;
}

// Checks the range before the name, since a successful rename() already changes the element and
// must not happen for settings that are then refused.
bool WaveDialog::accept()
{
    const int start = VN_getTexedLong(dialog, START), end = VN_getTexedLong(dialog, END);
    // Equal frames are refused too: 10 to 10 fails, 10 to 11 passes. VN_waveEditItem() later
    // divides by the length of the range.
    if (end <= start) {
        VN_displayStatusError("A wave must end after its start.");
        return false;
    }
    if (!rename())
        return false;

    // Nothing can fail from here on, so the wave gets either all the new settings or none.
    wave->type = type.chosen;
    wave->displacement = displacement;
    wave->amplitude.extrapolation = repeats ? VN_WAVEGRAPH_REPEATS : VN_WAVEGRAPH_ENDS;
    wave->periodic = periodic;
    wave->velocity = VN_getTexedFloat(dialog, VELOCITY);
    wave->acceleration = VN_getTexedFloat(dialog, ACCELERATION);
    wave->frame_start = start;
    wave->frame_end = end;
    wave->falloff_start = VN_getTexedFloat(dialog, FALLOFF_START);
    wave->falloff_end = VN_getTexedFloat(dialog, FALLOFF_END);
    return true;
}

// Loops until CANCEL, or until an OK that accept() agrees to. A refused OK leaves the dialog open,
// so that the user can correct the range or take the proposed name.
bool WaveDialog::run()
{
    VN_dialogDraw(dialog);
    for (;;) {
        const int item = VN_dialogGetEvent(dialog);
        if (item == CANCEL || (item == OK && accept()))
            return item == OK;
        handle(item);
    }
}

// Returns false both when the user cancels and when the dialog can't be opened, so callers must
// treat false as "nothing was changed".
static bool askSettings(wave_list_struct *wave, bool isNew)
{
    __VN_Elem *elem = vn_elementOf(wave);
    __VN_Dialog *dialog = elem && elem->listNode ? VN_dialogOpen(DIALOG) : nullptr;
    if (!dialog)
        return false;
    const bool isAccepted = WaveDialog(dialog, wave, elem, isNew).run();
    VN_dialogClose(dialog);
    return isAccepted;
}

// ---- New waves, and new settings

// Returns the selected spline. Null: there is none, and the user was told.
static __VN_Model *selectedProfile()
{
    // Only the first selected model counts; a spline further back in the selection is not found.
    const auto nodes = vn_selectedModels(VN_WALK_ALL);
    __VN_Model *model = nodes.empty() ? nullptr : vn_modelOf(nodes.front());
    if (model && model->type == VN_MODELTYPE_SPLINE)
        return model;
    VN_displayStatusError(model && model->type == VN_MODELTYPE_NURBS_CURVE
                              ? "You cannot create a wave with a NURBS curve."
                              : "A curve must be selected.");
    return nullptr;
}

// Tells the user about a missing wave itself, so callers just return on null.
static wave_list_struct *selectedWave()
{
    wave_list_struct *wave = vn_waveFindFromSelection();
    if (!wave)
        VN_displayStatusError("A wave must be selected.");
    return wave;
}

// History is kept for the graph node of the wave, which is looked up here. Call this before the
// first change, or the former state is lost.
static void saveHistory(wave_list_struct *wave)
{
    vn_waveSaveHistory(VN_findGlData(vn_currentGrafList(), wave, VN_GRAF_WAVE));
}

static void showChange(const wave_list_struct *wave)
{
    vn_waveTouch(wave);
}

// Builds the wave in steps that can each fail: graph, wave, settings, icon. The wave joins the
// scene only after the last of them, so a failure has just the wave to dispose of and no scene to
// repair.
void VN_waveCreateItem()
{
    __VN_Model *profile = selectedProfile();
    if (!profile)
        return;
    VN_WaveGraph graph = {};
    if (!vn_waveAmpCreate(&graph, profile))
        return VN_displayStatusError("The curve is not a valid graph.");
    wave_list_struct *wave = vn_waveAllocate();
    if (!wave) {
        // The wave doesn't hold the points yet, so they must be freed here. After the assignment
        // below, disposing of the wave is enough.
        free(graph.points);
        return VN_displayStatusError("Unable to allocate item.");
    }

    wave->amplitude = graph;
    if (!askSettings(wave, /*isNew=*/true))
        return VN_waveDispose(&wave);
    // Comes after the dialog, because the icon depends on the type that the user chose there.
    vn_waveInitHorizProf(wave);
    if (!vn_waveCreateIconMdl(wave)) {
        VN_waveDispose(&wave);
        return VN_displayStatusError("Cannot create model for wave.");
    }
    vn_waveFitIcon(wave);
    VN_waveInitDecay(wave);
    VN_waveInitSpread(wave);
    // Clears the selection first, so that the new wave ends up as the only selected object and the
    // next wave command finds it.
    vn_unselectAll();
    VN_graflistAddData(vn_currentGrafList(), wave, VN_GRAF_WAVE, VN_ADD_SELECTED);
    vn_checkScene();
}

void VN_waveEditItem()
{
    wave_list_struct *wave = selectedWave();
    if (!wave)
        return;
    saveHistory(wave);
    // The dialog overwrites these fields, so the former values are kept to tell what changed and
    // by how much the curves must be scaled.
    const int wasPeriodic = wave->periodic, start = wave->frame_start, end = wave->frame_end;
    if (!askSettings(wave, /*isNew=*/false))
        return;

    // Scale the curves of the wave to its new range of frames.
    const float shift = VN_frameToSec(wave->frame_start) - VN_frameToSec(start);
    for (const int type : {VN_FCV_WAVE_DECAY, VN_FCV_WAVE_SPREAD}) {
        fcurve *fcv = VN_getWaveFcurvePointer(wave, type);
        // A wave may lack either curve; the other one is still adapted.
        if (!fcv)
            continue;
        if (wasPeriodic != wave->periodic)
            fcv->preExtrap = fcv->postExtrap = wave->periodic ? VN_EXTRAP_CYCLE : VN_EXTRAP_CONSTANT;
        // Stretches the curve about its former start, then moves it to the new one. From frames
        // 10-30 to 20-60 the factor is 40 / 20 = 2: a key at frame 20 goes to 30, then by the
        // shift of 10 frames to 40, still the middle. The test of the former range avoids a
        // division by zero.
        if (end > start && (end != wave->frame_end || start != wave->frame_start)) {
            VN_fcurveScaleOrigin(fcv, float(wave->frame_end - wave->frame_start) / float(end - start),
                                 VN_frameToSec(start));
            VN_fcurveOffset(fcv, shift);
        }
    }
    showChange(wave);
}

void VN_waveChangeProfile()
{
    __VN_Model *profile = selectedProfile();
    if (!profile)
        return;
    VN_statusDisplayMessage("Select Wave.", VN_SEVERITY_MODE);
    wave_list_struct *wave = vn_waveGetWave();
    if (!wave)
        return VN_displayStatusError("A wave must be selected.");

    // Measures the graph that the wave has at the time of the call, so it gives the former size
    // before vn_waveAmpCreate() and the new one after it. A flat graph counts as 1, which keeps
    // the ratios below finite. Z takes the range of X.
    const auto extent = [wave] {
        const VN_WaveGraph &graph = wave->amplitude;
        const auto range = [](float low, float high) { return high > low ? high - low : 1.0f; };
        return VN_Vector{range(graph.minX, graph.maxX), range(graph.minY, graph.maxY),
                         range(graph.minX, graph.maxX)};
    };
    const VN_Vector formerExtent = extent();
    saveHistory(wave);
    if (!vn_waveAmpCreate(&wave->amplitude, profile))
        return VN_displayStatusError("The curve is not a valid graph.");
    const VN_Vector newExtent = extent();
    // Scales the icon by new size over former size. If X grows from a range of 2 to 6 and Y stays
    // flat, the factors are 3, 1 and 3.
    vn_waveResizeIcon(
        wave, {newExtent.x / formerExtent.x, newExtent.y / formerExtent.y, newExtent.z / formerExtent.z});
    showChange(wave);
    VN_displayStatus("Profile changed.");
}

// ---- The model that the wave deforms

void VN_waveAttachItem(int branch)
{
    wave_list_struct *wave = selectedWave();
    if (!wave)
        return;
    // A wave holds a single model, so the user must detach the former one first.
    if (wave->model)
        return VN_displayStatusError("Sorry, only one object per wave allowed.");

    VN_statusDisplayMessage(branch ? "Pick Branch Object." : "Pick Node Object.", VN_SEVERITY_MODE);
    __VN_Model *model = vn_waveGetMdl();
    if (!model)
        return VN_displayStatusError("No Object Chosen.");
    if (model->type == VN_MODELTYPE_META_SYSTEM || model->type == VN_MODELTYPE_METABALL)
        return displayStatusWarning("You can't attach a wave on Meta-Clay");
    // A face alone is refused. With branch set the user is only warned and the attachment goes on,
    // since the descendants of the face are included.
    if (model->type == VN_MODELTYPE_FACE) {
        if (!branch)
            return displayStatusWarning("Wave has no effect on face.");
        displayStatusWarning("Wave has no effect on face.");
    }

    VN_waveAddMdl(wave, model, branch, /*fromFile=*/0);
    // The cycle can be detected only once the wave is attached, so the attachment is made first
    // and taken back if the check fails.
    if (VN_elemdictCheckCycle(&VN_RD, vn_currentDict())) {
        VN_dialogRequest("attaching this wave would cause a cycle.", "Wave not attached.", "", "Ok");
        VN_waveDetachMdl(wave, model, /*update=*/1);
        return;
    }
    vn_checkScene();
    VN_displayStatus("Wave attached.");
}

void VN_waveDetachItem()
{
    wave_list_struct *wave = selectedWave();
    if (!wave)
        return;
    if (!wave->model)
        return VN_displayStatusError("Wave is not attached to any model.");
    VN_waveDetachMdl(wave, wave->model, /*update=*/1);
    vn_checkScene();
    VN_sceneRefresh();
    VN_displayStatus("Wave detached.");
}

// Success shows in wave->model, which is null after the wave was frozen. That is why it is tested
// both before and after the call.
void VN_waveFreeze()
{
    wave_list_struct *wave = selectedWave();
    if (!wave)
        return;
    if (!wave->model)
        return VN_displayStatusError("Wave is not attached to any model.");
    if (wave->isBranch)
        return VN_displayStatusError("Sorry, freezing branch waves not yet implemented.");
    vn_waveFreezeWave(wave);
    if (wave->model)
        return; // the wave can't be frozen, and the user was told
    vn_checkScene();
    VN_sceneRefresh();
    VN_displayStatus("Wave's effect frozen.");
}
