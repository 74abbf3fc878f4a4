// Runs through the frames of the scene, or of the scene viewer

#include "editor/anim/playback.h"

#include <algorithm>
#include <climits>
#include <math.h>
#include <stdio.h>

#include "core/anim/dopesheet.h"
#include "core/anim/dopesheet_rows.h"
#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "editor/dopesheet/keys.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/status.h"
#include "editor/view/fastplay.h"
#include "editor/view/refresh.h"
#include "editor/view/scene_viewer.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

// VN_displayKeyF is 1 during a jump to a key, and VN_reversePlayF is set after a single run
// backwards. VN_playbackRun() resets both at its end.
int32_t VN_displayKeyF = 0, VN_reversePlayF = 0;

// Any other value is treated as the scene viewer.
static constexpr int SCENE = 0, OFF = -1; // values of VN_playBoxMode

// Kinds that aren't listed count as backwards, so a new forward kind must be added here.
static bool isForward(VN_Playback kind)
{
    return kind == VN_PLAY_FORWARD || kind == VN_PLAY_FORWARD_LOOP || kind == VN_PLAY_STEP_FORWARD ||
           kind == VN_PLAY_NEXT_KEY || kind == VN_PLAY_NEXT_KEY_ROUND;
}

// In the viewer, vn_showFrameInstead replaces the usual update if it is set, and the frame slider
// is drawn separately.
static void evaluate(int frame)
{
    if (VN_playBoxMode == SCENE)
        return VN_sceneFrameRefreshLoop(frame);
    vn_showFrameInstead ? vn_showFrameInstead(frame) : VN_viewerUpdateScene(frame);
    VN_fsliderDraw(frame);
}

// Updates only the displays of keys, without evaluating the scene.
static void showKeys(int frame)
{
    if (VN_playBoxMode == SCENE && VN_glbAnim.highlightKey) {
        // Keys are looked up by time in seconds: frame 48 at 24 frames per second is 2.
        vn_markKeyedNodes(float(frame) / VN_frameRate);
        VN_refreshSystem(/*view=*/nullptr, /*list=*/nullptr, VN_REFRESH_CLEAR);
    }
}

static void updateDialogs()
{
    if (VN_playBoxMode == SCENE && VN_dialogActive)
        VN_dialogUpdateFcv();
}

// ---- Playing

namespace
{

// Moves a fractional position between low and high. advance() shows the frame nearest to it and
// then adds the step. The position isn't rounded itself, so adaptive steps of less than a frame
// add up instead of getting lost.
class Player
{
  public:
    // back: plays backwards, and `to` is the lower frame
    Player(int from, int to, bool back) : position(from), low(std::min(from, to)), high(std::max(from, to))
    {
        // step has a sign and can change with each frame; forward keeps just the direction, for
        // adaptive steps and for a step of 0.
        step = (back ? -1.0 : 1.0) * VN_frameStep;
        forward = back ? -1 : 1;
        shown = VN_frameCurrent;
        frameMark = rateMark = due = irix::now();
    }

    void playOnce()
    {
        while (isInside() && !interrupted)
            advance();
    }

    // Plays until interrupted. Otherwise each run begins again at the first position, or turns
    // around if toAndFro is set.
    void playOn(bool toAndFro)
    {
        const double start = position;
        while (!interrupted) {
            while (isInside() && !interrupted)
                advance();
            if (interrupted)
                return;
            if (toAndFro) {
                // Don't show the last frame twice.
                position -= 2 * step;
                step = -step;
                forward = -forward;
                // With frames 1 to 5 and a step of 1, the run ends at 6, goes back to 4 and
                // continues downwards. If there is only frame 1, it would go from 2 to 0 and stay
                // outside the range, so the position is clamped to 1.
                position = std::clamp(position, low, high);
            } else {
                position = start;
            }
            // Without possible input nobody could stop the endless run, so it ends by itself.
            interrupted = VN_mouseInterrupt() || !gl::inputPossible();
        }
    }

  private:
    bool isInside() const { return position >= low && position <= high; }

    // Returns the seconds since the mark and restarts it. There are two marks because the step is
    // measured at each pass, but the rate only when another frame is shown.
    static double takeElapsed(double &mark)
    {
        const double now = irix::now(), passed = now - mark;
        mark = now;
        return passed;
    }

    // Steps by the number of frames that went by in real time, so that slow scenes keep their speed.
    void adaptStep(double seconds)
    {
        // 0.1 seconds at 24 frames per second give a step of 2.4 frames. The lower bound keeps the
        // step from becoming 0 when the clock hasn't moved, as advance() would then go on by a
        // whole frame.
        if (VN_stepAdaptive)
            step = std::max(seconds * VN_frameRate, 1e-6) * forward;
    }

    // Waits until the next frame is due. Adaptive steps follow the clock anyway.
    void waitForFrame()
    {
        if (VN_stepAdaptive)
            return;
        // A step of 2 at 24 frames per second makes the next frame due 1/12 second later, so
        // larger steps don't speed up the playback.
        due += (step != 0 ? fabs(step) : 1) / VN_frameRate;
        due = std::max(due, irix::now()); // lost time isn't made up for
        // Sleeps in short slices so that a mouse click is noticed while waiting.
        while (!interrupted && irix::now() < due) {
            irix::pause(0.001);
            interrupted = VN_mouseInterrupt();
        }
    }

    void showRate(bool skipped)
    {
        const double seconds = takeElapsed(rateMark);
        char rate[40], each[40];
        // The asterisk marks that frames were skipped since the last one shown.
        if (seconds > 0)
            snprintf(rate, sizeof rate, "Frame rate:%c%6.2f", skipped ? '*' : ' ', 1 / seconds);
        else
            snprintf(rate, sizeof rate, "Frame rate: MAX");
        snprintf(each, sizeof each, "Seconds per frame: %6.2f", seconds);
        VN_statusDisplayPrompt(rate, each);
    }

    void advance()
    {
        const int frame = int(lround(position));
        VN_frameCurrent = frame;
        // Small adaptive steps can round to the frame that is on display already; drawing it again
        // would only cost time. hasShown is needed because shown starts as the current frame,
        // which this player hasn't drawn yet.
        if (frame == shown && hasShown) {
            adaptStep(takeElapsed(frameMark));
            irix::pause(0.001);
            interrupted = VN_mouseInterrupt();
        } else {
            // At either end of the range the distance comes from starting again, not from skipped
            // frames, so the ends aren't marked.
            showRate(abs(frame - shown) > 1 && hasShown && frame != int(low) && frame != int(high));
            shown = frame;
            hasShown = true;
            // A pause of 0 shows the frame once, and each further unit holds it for another
            // period.
            for (int i = 0; i <= VN_framePause && !interrupted; ++i) {
                evaluate(frame);
                updateDialogs();
                adaptStep(takeElapsed(frameMark));
                interrupted = VN_mouseInterrupt();
                waitForFrame();
            }
        }
        // With a step of 0, playback would never end.
        position += step != 0 ? step : forward;
    }

    double position, low, high, step;
    int forward, shown;
    bool hasShown = false, interrupted = false;
    double frameMark, rateMark;
    double due; // when the next frame can be shown
};

} // namespace

// ---- Keys

static bool zoneIsShown()
{
    // The zone of the dope sheet applies to the scene, not to the viewer.
    return VN_playBoxMode == SCENE && VN_dopeSh.zoneShown;
}

// State that the searches share. Each searched curve or element may replace best by a nearer key.
// examined tells whether there was anything to search, which is a different question from whether
// a key was found.
struct KeySearch {
    bool next, wrap; // next: seeks a later key, not an earlier one
    int low, high;
    int best; // the nearest key so far; at first beyond all frames
    bool examined = false, found = false;
};

static void searchNodes(KeySearch &search, const VN_GrafList *list)
{
    for (__VN_GrafNode *node : vn_nodes(list)) {
        if (node->selected == VN_SELECTED_NOT)
            continue;
        search.examined = true;
        int chapter, index;
        // Nodes of curves are searched directly, others through the animation of their element.
        // The |= operator calls the search even if a key was found before, as || would not, so
        // best is the nearest key of all selected nodes.
        if (node->type == VN_GRAF_FCURVE)
            search.found |= vn_fcvNextBestKey(vn_curveOf(node), search.next, search.wrap, search.low,
                                              search.high, &search.best) != 0;
        else if (__VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapter, &index))
            search.found |= VN_edNextKeyElemAnim(vn_currentDict(), elem, chapter, index, search.next,
                                                 search.wrap, /*dope=*/0, &search.best) != 0;
    }
}

// Searches all curves of the scene, as nothing is selected in the scene viewer.
static void searchScene(KeySearch &search, VN_ElemDict *scene)
{
    search.examined = true;
    const VN_ElemList &curves = scene->chapters[chapters::animation];
    for (__VN_Elem *elem : vn_liveElements(curves))
        if (elem->hierLevel > 0)
            search.found |= vn_fcvNextBestKey(vn_curveOf(elem), search.next, search.wrap, search.low,
                                              search.high, &search.best) != 0;
}

static bool hasSelection(const VN_GrafList *list)
{
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (node->selected != VN_SELECTED_NOT)
            return true;
    return false;
}

// Returns 0 if there was nothing to search, which jump() reports as an error. A search that finds
// no key still returns 1 and leaves the current frame as it is.
int VN_nextKeyDisplay(int next, int wrap, int refresh)
{
    if (VN_playBoxMode == OFF)
        return 1;
    VN_ElemDict *const viewed = VN_playBoxMode == SCENE ? nullptr : VN_viewerGetScene();
    if (VN_playBoxMode != SCENE && !viewed)
        return 0;

    // best starts beyond all frames on the side that is searched, so that the first key found is
    // nearer.
    KeySearch search = {next != 0, wrap != 0, VN_frameStart, VN_frameEnd, next ? INT_MAX : INT_MIN + 2};
    {
        // The search may move VN_frameCurrent, but only within this block; afterwards the former
        // frame is back.
        const TemporaryValue formerFrame(VN_frameCurrent);
        if (zoneIsShown()) {
            search.low = VN_dopeSh.startFrame;
            // endFrame is the first frame after the zone.
            search.high = VN_dopeSh.endFrame - 1;
            // A frame outside the zone is moved to just beside it. With a zone of 10 to 20 and
            // frame 50, the search backwards begins at 21 and can still find a key at 20, which it
            // would miss if it began there.
            VN_frameCurrent = std::clamp(VN_frameCurrent, search.low - 1, search.high + 1);
        }
        if (viewed) {
            searchScene(search, viewed);
        } else if (VN_windowCamActive(VN_VIEW_FCURVES) && hasSelection(VN_scngl)) {
            VN_displayStatus("Browsing through selected fcurves");
            searchNodes(search, VN_scngl);
        } else {
            VN_displayStatus("Browsing through selected objects fcurves");
            searchNodes(search, vn_currentGrafList());
        }
    }
    // The range is checked again because VN_edNextKeyElemAnim() isn't given low and high and can
    // return a key outside.
    if (search.found && search.best >= search.low && search.best <= search.high) {
        VN_frameCurrent = search.best;
        refresh && !viewed ? VN_sceneFrameUpdate(search.best) : showKeys(search.best);
    }
    updateDialogs();
    return search.examined;
}

// ---- Runs

static void step(VN_Playback kind, int from, int to, bool evaluates)
{
    if (VN_frameStep == 0)
        VN_statusDisplayMessage("The frame step is set to 0...", VN_SEVERITY_WARNING);
    const int frame = VN_frameCurrent + (kind == VN_PLAY_STEP_FORWARD ? VN_frameStep : -VN_frameStep);
    // Going past one end leads to the other end exactly, without carrying over the rest: with
    // frames 1 to 10, a step of 3 from 9 gives 1, and from 2 backwards 10.
    VN_frameCurrent = frame > to ? from : frame < from ? to : frame;
    evaluates ? evaluate(VN_frameCurrent) : showKeys(VN_frameCurrent);
    updateDialogs();
}

static void jump(VN_Playback kind, bool evaluates)
{
    VN_displayKeyF = 1;
    const bool round = kind == VN_PLAY_NEXT_KEY_ROUND || kind == VN_PLAY_PREVIOUS_KEY_ROUND;
    if (!VN_nextKeyDisplay(isForward(kind), round, evaluates))
        VN_displayStatusError("No valid item currently selected.");
}

static void play(VN_Playback kind, int from, int to, bool toAndFro)
{
    VN_statusDisplayMouse("Interrupt preview", "Interrupt preview", "Interrupt preview");
    const bool forward = isForward(kind);
    // The player is given its start first, so backward playback passes the upper end of the range
    // before the lower one.
    Player player(forward ? from : to, forward ? to : from, !forward);
    if (kind == VN_PLAY_FORWARD || kind == VN_PLAY_BACK)
        player.playOnce();
    else
        player.playOn(toAndFro);
    VN_reversePlayF = kind == VN_PLAY_BACK;
}

// Lets the click that started the playback end before anything is shown.
static void waitForRelease()
{
    while (vn_buttonHeld())
        irix::pause(0.001);
}

// Both may be null. vn_onPlayback is told about continuous playing only, not about steps and
// jumps.
void (*vn_onPlayback)(bool begins);
void (*vn_showFrameInstead)(int frame);

void VN_playbackRun(VN_Playback kind, int rightButton, int middleButton)
{
    if (VN_playBoxMode == OFF || !hasMainWindow() || !gl::inputPossible())
        return;

    const bool steps = kind == VN_PLAY_STEP_FORWARD || kind == VN_PLAY_STEP_BACK;
    // Relies on the kinds that jump to keys being the last ones of VN_Playback.
    const bool jumps = kind >= VN_PLAY_NEXT_KEY;
    // The right button has two meanings: steps and jumps then only update the displays of keys,
    // while playback runs to and fro.
    const bool evaluates = !rightButton || !(steps || jumps);
    const bool isTold = vn_onPlayback && !steps && !jumps;
    if (isTold)
        vn_onPlayback(/*begins=*/true);
    int from = VN_frameStart, to = VN_frameEnd;
    // The zone narrows the range if it has at least two frames: 10 to 12 means frames 10 and 11.
    if (zoneIsShown() && VN_dopeSh.endFrame - VN_dopeSh.startFrame >= 2) {
        from = std::max(from, VN_dopeSh.startFrame);
        to = std::min(to, VN_dopeSh.endFrame - 1);
    }
    // With the middle button, playback begins at the current frame. For frames 1 to 100 and frame
    // 40, that leaves 40 to 100 forwards and 1 to 40 backwards.
    if (middleButton)
        isForward(kind) ? from = std::max(from, VN_frameCurrent) : to = std::min(to, VN_frameCurrent);

    {
        const TemporaryValue playing(VN_playBackRun, VN_playBoxMode == SCENE);
        VN_playBoxMode == SCENE ? VN_fastPlayClearAllView() : waitForRelease();
        if (steps)
            step(kind, from, to, evaluates);
        else if (jumps)
            jump(kind, evaluates);
        else
            play(kind, from, to, rightButton);
    }
    // A search in the zone can end outside the range of the scene. The inner max() is needed
    // because std::clamp() requires that the upper bound isn't below the lower one.
    VN_frameCurrent = std::clamp(VN_frameCurrent, VN_frameStart, std::max(VN_frameStart, VN_frameEnd));
    // After playing or jumping, the final frame is brought up to date once more. A single step has
    // evaluated its frame already.
    if (!steps && evaluates) {
        if (VN_playBoxMode == SCENE)
            VN_sceneRefreshSelection();
        else
            evaluate(VN_frameCurrent);
    } else if (steps && evaluates && VN_playBoxMode == SCENE && VN_fastPlayBackActive) {
        VN_sceneFrameUpdate(VN_frameCurrent); // the views only showed recorded frames
    }
    VN_reversePlayF = VN_displayKeyF = 0;
    VN_statusDisplayMouse("", "", "");
    if (isTold)
        vn_onPlayback(/*begins=*/false);
}
