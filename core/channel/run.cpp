// Channel runs: the devices move the scene step by step, until the user ends it. The mouse buttons in the views steer:
//
//                    left                   middle          right
//     key frames     -                      sets keys       ends
//     takes          begins, ends a take    sets keys       ends
//     recording      counts down, records   records         ends
//       under way    stops                  stops           ends
//     live           -                      pauses          ends
//
// Escape ends it too, and nothing has changed then.

#include <errno.h>
#include <string.h>
#include <sys/stat.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/channel/chn_take.h"
#include "core/channel/driver_run.h"
#include "core/channel/live_connections.h"
#include "core/channel/setup.h"
#include "core/channel/tablet.h"
#include "core/database/playctrl.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/ui/canvas.h"
#include "core/ui/dialog.h"
#include "core/ui/event.h"
#include "core/ui/keymode.h"
#include "core/ui/status.h"
#include "core/view/view.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

// Drives a channel run as one blocking loop: each pass exchanges data with the drivers, evaluates
// the connections at the scene time, records or adds to a take, redraws, and then handles at most
// one event. VN_chnFrameInput() readies the global setup, and ChannelRun works on it until
// hasEnded is set. The user's clicks change the state (isRecording, isPaused, countdown, take),
// and the next step acts on it. finish() runs only if start() succeeded.
static constexpr double stepTime = 1.0 / 60; // seconds; no device tells more that a view could show

namespace
{
class ChannelRun
{
  public:
    ChannelRun(_vn_Chns &channels, VN_ChannelOperations operation, bool withoutViews)
        : setup(channels), kind(operation), blind(withoutViews), connections(channels), drivers(channels)
    {
    }

    // A step is paced, not caught up: after 10 ms of work the loop sleeps the remaining 6.7 ms,
    // after 20 ms it goes on at once. Recording doesn't suffer from slow steps, since its time
    // comes from the clock and not from a count of steps.
    void run()
    {
        if (!start())
            return;
        showState();
        while (!hasEnded) {
            const double begun = irix::now();
            step();
            obey();
            if (const double left = begun + stepTime - irix::now(); left > 0 && !hasEnded)
                irix::pause(left);
        }
        finish();
    }

  private:
    // ---- Start and end

    bool start()
    {
        // Comes first, so that a folder that can't be made ends the run before any driver is
        // started.
        if (kind == VN_CHN_RUN_TAKE && !makeTakeFolder())
            return false;
        if (!connections.start())
            return false;
        VN_displayStatus("Please wait - starting drivers...");
        const std::vector<int> needed = connections.drivers();
        for (const int place : needed)
            vn_chnReadErrors(&setup.drivers[size_t(place)]);
        if (!drivers.start(needed))
            return false;
        // A recording run begins stopped, since startRecording() posts VN_CHN_OP_RUN later. A take
        // run begins like one for key frames, until beginTake() posts its own operation.
        drivers.post(kind == VN_CHN_RUN_LIVE     ? VN_CHN_OP_LIVE
                     : kind == VN_CHN_RUN_RECORD ? VN_CHN_OP_STOP
                                                 : VN_CHN_OP_KEYFRAME);
        // obey() does nothing in the standalone renderer, so no click could start the pass. If
        // startRecording() refuses, hasEnded is already set and the loop makes no step.
        if (VN_standaloneRenderer)
            startRecording();
        return true;
    }

    void finish()
    {
        // The pass is closed before keep(), so connections.endPass() has been called by then. The
        // same order holds when the run ends in the middle of a pass.
        if (isRecording)
            stopRecording();
        if (take)
            endTake();
        if (keeps)
            connections.keep();
        if (!drivers.lost().empty())
            vn_printMessage(VN_SEVERITY_WARNING, "Channel run is over (%s died)", drivers.lost().c_str());
        else
            VN_displayStatus("");
        VN_statusDisplayMouse("", "", "");
    }

    // Only notes the wish to end: the loop checks hasEnded after the current step, so the caller's
    // remaining work is still done. `keeping` decides whether finish() calls connections.keep().
    void end(bool keeping)
    {
        hasEnded = true;
        keeps = keeping;
    }

    // ---- Steps

    void step()
    {
        // A pause stops the exchange, evaluation and redrawing, but obey() still runs, so the user
        // can go on or end the run.
        if (isPaused)
            return;
        if (!drivers.exchange())
            end(true); // what they gave stays
        // Clamped so that the last step falls exactly on the end. With recordedFrom 2.0 and 1.5 s
        // gone, time is 3.5; if the scene ends at 3.0 it is 3.0, and the test after record()
        // closes the pass.
        if (isRecording)
            time = std::min(recordedFrom + float(irix::now() - recordingSince), lastTime());
        connections.evaluate(time);
        if (isRecording)
            connections.record(time, recordedFrom);
        if (take)
            addToTake();
        // Tested after record(), so the values at the last frame are still recorded. With a user,
        // the run stays open for another pass; the renderer ends.
        if (isRecording && time >= lastTime()) {
            stopRecording();
            if (VN_standaloneRenderer)
                end(true);
        }
        if (!VN_standaloneRenderer && !(blind && isRecording))
            redraw();
    }

    static float lastTime() { return VN_frameToSec(VN_frameEnd); }

    void redraw()
    {
        VN_fsliderDraw(VN_frameCurrent);
        VN_refreshSystem(nullptr, nullptr,
                         VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED | VN_REFRESH_SWAP);
        // `passed` spans two redraws, not two steps: 1/60 s between them shows 60.00. If the clock
        // hasn't moved, the text without a number is used, and the extra argument is ignored.
        const double now = irix::now(), passed = now - std::exchange(lastDrawn, now);
        if (!setup.showFrameRate)
            return;
        char rate[40], length[40] = "";
        snprintf(rate, sizeof rate, passed > 0 ? "Frame rate: %6.2f" : "Frame rate: MAX", 1 / passed);
        // One start time serves both, because a pass and a take never overlap: takes begin only in
        // runs of their own kind.
        if (isRecording || take)
            snprintf(length, sizeof length, "   Record time: %5.1f secs", now - recordingSince);
        VN_statusDisplayPrompt(rate, length);
    }

    // ---- Recording

    void startRecording()
    {
        // From the last frame a pass would end with its first step, as step() clamps the time
        // there. The renderer has no user to choose another frame, so its run ends and keeps
        // nothing.
        if (time >= lastTime() && connections.drivesObjects()) {
            vn_printMessage(VN_SEVERITY_WARNING,
                            "The current frame is the last one: nothing can be recorded");
            if (VN_standaloneRenderer)
                end(false);
            return;
        }
        // Without this, count() would start the pass again at the next step, and press() would
        // take a click for cancelling the countdown instead of stopping the pass.
        countdown.reset();
        isRecording = true;
        recordedFrom = time;
        recordingSince = irix::now();
        // Started together with recordingSince and at the same scene time, so that the times of
        // the drivers' values and the time in step() have a common origin.
        drivers.startTimer(time);
        drivers.post(VN_CHN_OP_RUN);
        // Stays open until stopRecording() closes it, since step() doesn't redraw the views during
        // a blind pass. If it can't be opened, the pass goes on without it.
        if (blind && !VN_standaloneRenderer && (notice = VN_dialogOpen(6515)))
            VN_dialDraw(notice, 0);
        showState();
    }

    // The next pass begins where this one did.
    void stopRecording()
    {
        isRecording = false;
        connections.endPass();
        drivers.stopTimer();
        drivers.post(VN_CHN_OP_STOP);
        time = recordedFrom;
        if (notice)
            VN_dialogClose(std::exchange(notice, nullptr));
        showState();
    }

    // 3 at once, then a number less every two seconds. After 0 it begins
    void count()
    {
        // Just before 8 s this is 3 - int(3.99) = 0, and at 8 s it is -1. So recording begins
        // eight seconds after the click.
        const int left = 3 - int((irix::now() - *countdown) / 2);
        if (left < 0)
            return startRecording();
        // count() runs at every step, but a number is shown and rung only when it changes. press()
        // sets `counted` to -1, which no shown number equals, so the 3 appears too.
        if (std::exchange(counted, left) != left) {
            vn_printMessage(VN_SEVERITY_STATUS, "Channel I/O Countdown -- %d", left);
            gl::ringbell();
        }
    }

    void setKeys()
    {
        connections.setKeys(time);
        VN_displayStatus("Keys are set");
    }

    // ---- Takes

    bool makeTakeFolder() const
    {
        const std::string folder = vn_chnTakeFolder(setup);
        // A folder left by an earlier run is used again.
        if (mkdir(folder.c_str(), 0777) == 0 || errno == EEXIST)
            return true;
        vn_printMessage(VN_SEVERITY_ERROR, "Can't create directory '%s': %s", folder.c_str(),
                        strerror(errno));
        return false;
    }

    void beginTake()
    {
        // Entry i belongs to driver i of the setup. addToTake() and endTake() rely on this, so the
        // list of drivers must not change during a take.
        take.emplace(setup.drivers.size());
        for (size_t i = 0; i < setup.drivers.size(); ++i) {
            (*take)[i].driverName = setup.drivers[i].name;
            (*take)[i].numDofs = int(setup.drivers[i].dofs.size());
            (*take)[i].fileType = vn_chnSaveFileType;
        }
        recordingSince = irix::now();
        drivers.startTimer(time);
        drivers.post(VN_CHN_OP_TAKE_START);
        showState();
    }

    void addToTake()
    {
        // Only channels marked fresh give a row. The third value in it is the row's own number
        // within the driver's data, counted before the row is added: 0 for the first, 2 for the
        // third.
        for (size_t i = 0; i < setup.drivers.size(); ++i)
            for (size_t j = 0; j < setup.drivers[i].dofs.size(); ++j)
                if (const _vn_ChnDof &dof = setup.drivers[i].dofs[j]; dof.fresh)
                    (*take)[i].rows.push_back({dof.time, int(j), int((*take)[i].rows.size()), dof.value});
    }

    void endTake()
    {
        drivers.stopTimer();
        drivers.post(VN_CHN_OP_TAKE_END);
        const std::string folder = vn_chnTakeFolder(setup);
        // The number never goes down: with takeNumber 7, a free take 3 leaves it at 7, and a free
        // take 9 raises it to 9.
        setup.takeNumber = std::max(setup.takeNumber, vn_chnFreeTake(folder, 1));
        const std::string path = folder + "/" + vn_chnTakeName(setup.takeNumber);
        // Fails if the folder exists, so the files of an earlier take are never overwritten.
        bool written = mkdir(path.c_str(), 0777) == 0;
        for (size_t i = 0; i < take->size() && written; ++i) {
            VN_ChnTakeData &driver = (*take)[i];
            driver.takeFile = vn_chnTakeFile(driver.driverName, int(i));
            // A driver without rows counts as written but gets no file. The first failure ends the
            // loop.
            written = driver.rows.empty() || vn_chnWriteTake(path + "/" + driver.takeFile, driver);
        }
        if (written)
            vn_printMessage(VN_SEVERITY_MESSAGE, "Saved take to %s", path.c_str());
        else
            vn_printMessage(VN_SEVERITY_ERROR, "Can't save take to %s: %s", path.c_str(), strerror(errno));
        // After saving take 7, lastTake is 7 and takeNumber 8. After a failure lastTake stays, and
        // the number isn't used up.
        setup.lastTake = written ? setup.takeNumber++ : setup.lastTake;
        take.reset();
        showState();
    }

    // ---- The user

    void showState() const
    {
        if (VN_standaloneRenderer)
            return;
        const std::string what = std::string(setup.capture ? "In" : "") +
                                 (setup.capture && setup.control ? "/" : "") + (setup.control ? "Out" : "");
        // A recording run shows "Paused" between its passes, though isPaused is set only in live
        // runs.
        const bool waits = isPaused || (kind == VN_CHN_RUN_RECORD && !isRecording);
        vn_printMessage(VN_SEVERITY_STATUS, "Channel %s %s", what.c_str(),
                        isRecording ? "Recording"
                        : take      ? "Recording a take"
                        : waits     ? "Paused"
                                    : "Running");
        // These labels describe what press() does in the same state, so change the two together.
        if (isRecording)
            VN_statusDisplayMouse("Stop", "Stop", "End");
        else if (kind == VN_CHN_RUN_RECORD)
            VN_statusDisplayMouse("Record (countdown)", "Record", "End");
        else if (kind == VN_CHN_RUN_LIVE)
            VN_statusDisplayMouse("", isPaused ? "Run" : "Pause", "End");
        else
            VN_statusDisplayMouse(kind != VN_CHN_RUN_TAKE ? ""
                                  : take                  ? "End Take"
                                                          : "Start Take",
                                  "Keyframe", "End");
    }

    void pause()
    {
        isPaused = !isPaused;
        showState();
    }

    void press(int button)
    {
        // During the countdown any button, even the right one, only cancels it. showState() then
        // replaces the number in the status line.
        if (countdown) {
            countdown.reset();
            return showState();
        }
        if (button == VN_buttonRight)
            return end(true);
        // Comes before the tests of the kind, so left and middle both stop a pass instead of
        // starting another.
        if (isRecording)
            return stopRecording();

        const bool isLeft = button == VN_buttonLeft;
        if (kind == VN_CHN_RUN_RECORD && isLeft) {
            countdown = irix::now();
            counted = -1;
        } else if (kind == VN_CHN_RUN_RECORD) {
            startRecording();
        } else if (kind == VN_CHN_RUN_LIVE && !isLeft) {
            pause();
        } else if (kind == VN_CHN_RUN_TAKE && isLeft) {
            take ? endTake() : beginTake();
        } else if (!isLeft) {
            // Reached by the middle button in runs for key frames and takes, also while a take is
            // under way. The left button does nothing in key frame and live runs.
            setKeys();
        }
    }

    bool mayUseTools() const { return !isRecording && (setup.viewTools || kind == VN_CHN_RUN_LIVE); }

    // A held key makes a click one of its own tool.
    void obey(VN_Event event)
    {
        switch (event.type) {
        case VN_EVENT_VIEW:
            if (VN_supraMode == VN_KEYMODE_NIL)
                press(event.code);
            else if (mayUseTools())
                VN_checkSupra(&event, VN_KEYS_CAMERA | VN_KEYS_EDIT);
            break;
        // A key for which VN_fastKey() returns 0 ends the run without keeping its results.
        case VN_EVENT_FASTKEY:
            if (!VN_fastKey(&event))
                end(false);
            break;
        default:
            break;
        }
    }

    void obey()
    {
        if (hasEnded || VN_standaloneRenderer)
            return;
        if (countdown)
            count();
        VN_tabletGetData();
        // Remembered to see whether the event below changes the current frame. If so, the scene
        // time follows it, except during a pass, where step() sets the time from the clock.
        const int frame = VN_frameCurrent;
        // Takes one event per step, so that a flood of input can't hold up the exchange with the
        // drivers. If no input can come any more, the run ends and keeps its results.
        if (gl::qtest()) {
            VN_Event *event = vn_getNextEvent(0);
            if (!vn_eventFilter(event))
                obey(*event);
        } else if (!gl::inputPossible())
            end(true);
        if (VN_frameCurrent != frame && !isRecording)
            time = VN_frameToSec(VN_frameCurrent);
    }

    _vn_Chns &setup;
    const VN_ChannelOperations kind;
    const bool blind;
    LiveConnections connections;
    DriverRun drivers; // goes before the connections

    float time = VN_frameToSec(VN_frameCurrent); // of the scene
    bool isPaused = false, isRecording = false, hasEnded = false, keeps = false;
    float recordedFrom = 0;
    double recordingSince = 0, lastDrawn = 0;
    std::optional<double> countdown; // since when
    int counted = -1;
    std::optional<std::vector<VN_ChnTakeData>> take; // under way, by drivers
    __VN_Dialog *notice = nullptr;
};
} // namespace

// Formulas that are still text are parsed before the run starts. The ChannelRun is a temporary, so
// its drivers are ended before the scene is updated. The renderer gets its former frame back;
// otherwise a frame that the user chose during the run stays.
void VN_chnFrameInput(VN_ChannelOperations kind, int blind)
{
    VN_chnInitialisation();
    VN_chnUpdateItems(0);
    const int frame = VN_frameCurrent;
    ChannelRun(*vn_vantChn, kind, blind).run();
    if (VN_standaloneRenderer)
        VN_frameCurrent = frame;
    VN_sceneUpdate(VN_frameToSec(VN_frameCurrent));
    VN_refreshAll(1);
}
