// Dialogs that ask for frames: play control, ranges of keys, paths and plotting

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/anim/expression/expression_functions.h"
#include "core/anim/fcurve.h"
#include "core/anim/path/path_item.h"
#include "core/anim/plot.h"
#include "core/anim/plot_run.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/deform/wave.h"
#include "core/dialog/dialog.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "dialogs/explicit_path_timing.h"
#include "dialogs/path_timing.h"
#include "dialogs/play_control.h"
#include "dialogs/plot_confirmation.h"
#include "dialogs/sequence_offset_and_scale.h"
#include "editor/anim/dialogs.h"
#include "editor/fcurve_editor.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/canvas/play_box.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"

// ---- What can't be moved in time with the keys

// Returns whether the expression depends on the time. inSeconds: ignores expressions that read the frame.
static bool isDrivenByTime(const expr_node *tree, bool inSeconds)
{
    // Ends the recursion: a missing branch depends on nothing.
    if (!tree)
        return false;
    const VN_ExpNopNode *leaf = tree->leaf;
    if (leaf && (leaf->kind == VN_EXPNOP_TIME || (leaf->kind == VN_EXPNOP_FRAME_CURRENT && !inSeconds)))
        return true;
    // A call counts if its function reads the frame itself or if any argument depends on the time.
    // The arguments are searched with the same inSeconds.
    if (leaf && leaf->kind == VN_EXPNOP_CALL) {
        const VN_ExpFctNode &call = *leaf->data.call;
        const auto isTimed = [=](const expr_node *argument) { return isDrivenByTime(argument, inSeconds); };
        return (vn_expFunctions[call.function].dependsOnFrame && !inSeconds) ||
               std::any_of(call.args, call.args + call.nbArgs, isTimed);
    }
    return isDrivenByTime(tree->left, inSeconds) || isDrivenByTime(tree->right, inSeconds);
}

static bool isDrivenByTime(const VN_Expression &expression, bool inSeconds)
{
    // Variables have trees of their own, which the root doesn't contain, so they are searched
    // separately.
    bool any = isDrivenByTime(expression.root, inSeconds);
    for (int i = 0; i < expression.nbVars; ++i)
        any |= isDrivenByTime(expression.vars[i].tree, inSeconds);
    return any;
}

static bool isFilm(const __VN_Elem *texture)
{
    return vn_texture2DOf(texture)->anim != VN_T2D_STILL;
}

static bool isAnyDrivenByTime(bool inSeconds)
{
    // Elements without data are skipped, since both tests read the data without checking it.
    const auto any = [](VN_ChapKind chapter, auto isDriven) {
        for (const __VN_Elem *elem : vn_liveElements(vn_chapterOfKind(vn_currentDict(), chapter)))
            if (elem->data && isDriven(elem))
                return true;
        return false;
    };
    // Films advance by frames, so they matter only when the question isn't limited to seconds.
    return (!inSeconds && any(VN_CHAP_TEXTURES2D, isFilm)) ||
           any(VN_CHAP_EXPRESSIONS, [=](const __VN_Elem *formula) {
               return isDrivenByTime(*vn_expressionOf(formula), inSeconds);
           });
}

// Answers the same question as isAnyDrivenByTime(false), but only for selected film textures and
// for expressions linked to selected elements.
static bool isSelectionDrivenByTime()
{
    for (const __VN_Elem *elem : vn_elemsOfSelection()) {
        const __VN_GrafNode *node = elem->grafNode;
        if (node && node->type == VN_GRAF_TEXTURE2D && isFilm(elem))
            return true;
        for (const VN_ARelation &relation : vn_relations(elem->forward)) {
            // relation.elem is an index within a chapter, so the chapter has to be right before it
            // is looked up among the expressions.
            if (relation.id != VN_REL_EXPRESSION_LINK || relation.chapter != chapters::expressions)
                continue;
            const __VN_Elem *formula =
                vn_elemdictLiveElem(vn_currentDict(), chapters::expressions, relation.elem);
            if (formula && formula->data && isDrivenByTime(*vn_expressionOf(formula), /*inSeconds=*/false))
                return true;
        }
    }
    return false;
}

// ---- Play control

static int32_t keepsFrames = 0; // when the rate changes, keys stay at their frames

static constexpr float DEFAULT_RATE = 30;

static bool isRate(float rate)
{
    // The rate is a divisor throughout, so zero is excluded. The comparisons also fail for NaN.
    return rate > 0 && rate < 1e6f;
}

// A trajectory has a point for each frame.
static bool hasTrajectories()
{
    for (__VN_Elem *elem : vn_liveElements(vn_currentDict()->chapters[chapters::models]))
        if (vn_explicitPathRelation(elem))
            return true;
    return false;
}

// Keeps keys and waves at their frames or at their seconds, as the user has chosen.
static void adaptToNewRate(float formerRate)
{
    // Curves store seconds, so keeping a frame means scaling its time. From 30 to 24 frames per
    // second the factor is 1.25: a key at 2 seconds, frame 60, moves to 2.5 seconds, which is
    // frame 60 again. VN_frameRate must already hold the new rate.
    const float factor = formerRate / VN_frameRate;
    for (const __VN_Elem *elem : vn_liveElements(vn_currentDict()->chapters[chapters::waves])) {
        wave_list_struct *wave = vn_waveOf(elem);
        if (!wave)
            continue;
        // Saved before the wave is changed, so that the history gets its former state.
        vn_waveSaveHistory(VN_findGlData(vn_currentGrafList(), wave, VN_GRAF_WAVE));
        if (keepsFrames)
            vn_waveSlowDown(wave, factor);
        else
            vn_waveFollowRate(wave, formerRate);
    }
    // Keys that keep their seconds need no change, but they land on other frames: 2 seconds is
    // frame 60 at a rate of 30 and frame 120 at 60. They can thus end up behind the end of the
    // film, which is reported before trajectories are.
    if (!keepsFrames) {
        if (const int last = vn_filmFrames().last; last > VN_frameEnd)
            vn_printMessage(VN_SEVERITY_MESSAGE, "The film ends at frame %d, its keys at %d.", VN_frameEnd,
                            last);
        else if (hasTrajectories())
            VN_displayStatusMessage("Trajectories keep their frames.");
        return;
    }
    vn_dictFcurvesScale(vn_currentDict(), factor);
    // Only curves and waves were scaled. Expressions that read the frame follow by themselves,
    // those that read seconds don't.
    if (isAnyDrivenByTime(/*inSeconds=*/true))
        VN_displayStatusMessage("Expressions of time keep their seconds.");
}

int vn_playctrlDialogBox()
{
    using enum dialogs::play_control::Item;
    // The dialog works on copies, so cancelling leaves the settings alone.
    int32_t current = VN_frameCurrent, start = VN_frameStart, end = VN_frameEnd, step = VN_frameStep,
            pause = VN_framePause, evaluates = vn_evaluationIsEnabled(), keeps = keepsFrames;
    float rate = VN_frameRate;
    const vn_RecordField fields[] = {{START, &start},        {END, &end},        {STEP, &step},
                                     {CURRENT, &current},    {PAUSE, &pause},    {RATE, &rate},
                                     {EVALUATE, &evaluates}, {KEEP_KEYS, &keeps}};
    if (!vn_runRecordDialog(DIALOG, fields))
        return 0;

    // More frames than any scene has, but small enough that sums don't overflow.
    constexpr int MOST_FRAMES = 1 << 24;
    // Each limit relies on the one before: the end can't precede the new start, and the current
    // frame must lie between both. Typing start 50, end 10 and current 20 gives 50 for all three.
    VN_frameStart = std::clamp(start, -MOST_FRAMES, MOST_FRAMES);
    VN_frameEnd = std::clamp(end, VN_frameStart, MOST_FRAMES);
    VN_frameCurrent = std::clamp(current, VN_frameStart, VN_frameEnd);
    VN_frameStep = std::clamp(step, 0, MOST_FRAMES);
    VN_framePause = std::clamp(pause, 0, MOST_FRAMES);
    // A step of 0 stands for adaptive stepping.
    VN_stepAdaptive = VN_frameStep == 0;
    vn_enableEvaluation(evaluates);

    const float former = VN_frameRate;
    // The new rate and the choice about keys must both be stored before adaptToNewRate, which
    // reads them.
    VN_frameRate = isRate(rate) ? rate : DEFAULT_RATE;
    keepsFrames = keeps;
    if (VN_frameRate != former)
        adaptToNewRate(former);
    VN_playboxUpdate();
    return 1;
}

// ---- All keys of a range

void vn_sequenceDialogBox(int wholeScene)
{
    using enum dialogs::sequence_offset_and_scale::Item;
    __VN_Dialog *dialog = VN_dialogGet(DIALOG);
    if (!dialog)
        return;
    // last is never before first, as clamp needs an ordered range. The pivot left in the dialog is
    // kept if it fits: with frames 1 to 100, a former 150 becomes 100.
    int32_t first = VN_frameStart, last = std::max(first, vn_filmFrames().last),
            pivot = std::clamp(VN_getTexedLong(dialog, PIVOT), first, last);
    const vn_RecordField fields[] = {{FIRST, &first}, {PIVOT, &pivot}, {LAST, &last}};
    // After the message the dialog opens again with the numbers just typed. Only valid frames or
    // cancelling end the loop.
    while (true) {
        if (!vn_runRecordDialog(DIALOG, fields))
            return;
        if (first <= pivot && pivot <= last)
            break;
        VN_dialogRequest("The middle frame must lie", "between the two others.", "", "Ok");
    }

    // Offset and scale aren't among the record fields, so they are read from the dialog once it is
    // accepted. The offset is typed in frames: 15 at a rate of 30 is half a second.
    const float offset = VN_getTexedFloat(dialog, OFFSET) / VN_frameRate;
    const float scale = VN_getTexedFloat(dialog, SCALE);
    // A scale of 0 would put all keys at one time, so it counts as 1. The result is false if
    // trajectories couldn't follow.
    const bool pathsStay =
        !vn_sequenceOffsetAndScale(wholeScene, first, pivot, last, offset, scale == 0 ? 1 : scale);
    const bool othersStay = wholeScene ? isAnyDrivenByTime(/*inSeconds=*/false) : isSelectionDrivenByTime();
    if (pathsStay || othersStay)
        VN_displayStatusMessage(!othersStay ? "Stretched trajectories keep their frames."
                                : pathsStay ? "Unchanged: trajectories, films and expressions of time."
                                            : "Films and expressions of time keep their frames.");
}

// ---- On a path

int vn_pathTimeDialogBox(int *start, int *end, int *newTiming, int noTiming)
{
    using enum dialogs::path_timing::Item;
    // A path without timing starts with the box switched on, and show ghosts it, so the user can't
    // switch it off. The caller's values are written only after the dialog is accepted.
    int32_t from = *start, to = *end, isNew = noTiming != 0;
    const vn_RecordField fields[] = {{START, &from}, {END, &to}, {NEW, &isNew}};
    const auto show = [&](__VN_Dialog *dialog) {
        vn_recordShow(dialog, fields);
        VN_setStateGhost(dialog, NEW, noTiming);
    };
    const auto click = [&](__VN_Dialog *dialog, int item) { vn_recordClick(dialog, fields, item); };
    if (!vn_runDialog(DIALOG, show, click, [&](__VN_Dialog *dialog) { vn_recordStore(dialog, fields); }))
        return 0;
    *start = from;
    *end = to;
    *newTiming = isNew;
    return 1;
}

int vn_setExplicitPathTiming(int *frame)
{
    using enum dialogs::explicit_path_timing::Item;
    const vn_RecordField fields[] = {{FRAME, frame}};
    return vn_runRecordDialog(DIALOG, fields);
}

// ---- Plotting

static const char *nameOf(int kind)
{
    switch (kind) {
    case VN_PLOT_TRAJECTORY:
        return "Trajectory";
    case VN_PLOT_TRANSLATION:
        return "Expl. Trans.";
    case VN_PLOT_ROTATION:
        return "Rotation";
    case VN_PLOT_VELOCITY:
        return "Vel. & Acc.";
    default:
        return "";
    }
}

int vn_dialogPlotConfirm(int *start, int *end, int kind)
{
    using enum dialogs::plot_confirmation::Item;
    __VN_Dialog *dialog = VN_dialogGet(DIALOG);
    // Without a dialog the plot goes ahead with the range that the caller passed.
    if (!dialog)
        return 1;
    VN_setTitle(dialog, ("Plot (" + std::string(nameOf(kind)) + ") Confirmation").c_str());

    int32_t from = *start, to = *end;
    const vn_RecordField fields[] = {{START, &from}, {END, &to}};
    if (!vn_runRecordDialog(DIALOG, fields))
        return 0;
    // The user may type the frames in either order. In a film from 1 to 100, typing 120 and -5
    // gives -5 to 120, then both warnings, and finally 1 to 100.
    if (to < from)
        std::swap(from, to);
    if (from < VN_frameStart)
        displayStatusWarning("Plot started at first frame");
    if (to > VN_frameEnd)
        displayStatusWarning("Plot ended at last frame");
    *start = std::clamp(from, VN_frameStart, VN_frameEnd);
    *end = std::clamp(to, VN_frameStart, VN_frameEnd);
    return 1;
}
