// Channel runs: devices change the scene step by step until the user ends the run. The mouse buttons in the views
// control it:
//
//                    left                   middle          right
//     key frames     -                      sets keys       ends
//     takes          begins, ends a take    sets keys       ends
//     recording      counts down, records   records         ends
//       under way    pauses                 pauses          ends
//       refinable    -                      refines, ends   ends
//     live           -                      pauses          ends
//
// H pauses each run except during a recording. H or the middle button continues it. Escape also ends a run, but
// discards all changes. As everywhere, a click with a held key is a click of another tool: if the user selects other
// objects, these are recorded from then on.
//
// A recording can be refined if a device has stored what it measured between the steps: the keys are then made from
// that.

#include <errno.h>
#include <string.h>
#include <sys/stat.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "core/anim/always_evaluated.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/channel/chn_take.h"
#include "core/channel/driver_run.h"
#include "core/channel/setup.h"
#include "core/database/playctrl.h"
#include "core/dialog/dialog.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/former_selection.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "dialogs/blind_recording.h"
#include "editor/anim/playback.h"
#include "editor/devices/channel.h"
#include "editor/devices/live_connections.h"
#include "editor/devices/tablet.h"
#include "editor/ui/canvas.h"
#include "editor/ui/dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "editor/ui/module.h"
#include "editor/ui/status.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

// Used by refine() to thin out samples: one that follows the last refined key by less than this is
// skipped.
static constexpr float finest = 1.0f / 120;  // shortest time between refined keys, in seconds
static constexpr double stepTime = 1.0 / 60; // seconds; views can't show faster changes

namespace
{
// Switches to single selection during a live run, where devices move everything at once and clicks select single
// objects. Restores the former selection afterwards.
class SingleSelection
{
  public:
    // The members are initialised before this body runs, so the former selection and the mode are
    // stored before the switch can change them.
    SingleSelection()
    {
        if (isChanged)
            VN_setSingleSelection(VN_motionRefreshMulti);
    }
    ~SingleSelection()
    {
        // If multiple selection is on again by now, it was switched on during the run, and that
        // newer choice stays.
        const VN_GrafList *list = vn_currentGrafList();
        if (!isChanged || list->multiSelect)
            return;
        VN_setMultiSelection(VN_motionRefreshMulti);
        before.restore();
        VN_refreshAllControls();
        vn_refreshFcurves();
    }
    SingleSelection(const SingleSelection &) = delete;

  private:
    const vn_FormerSelection before;
    const bool isChanged = vn_currentGrafList() && vn_currentGrafList()->multiSelect;
};

class ChannelRun
{
  public:
    ChannelRun(_vn_Chns &channels, VN_ChannelOperations operation, bool withoutViews)
        : setup(channels), kind(operation), blind(withoutViews), connections(channels), drivers(channels)
    {
    }

    // If start() fails, finish() is skipped too, since there is nothing to stop, save or keep.
    void run()
    {
        if (!start())
            return;
        showState();
        // Lives until after finish(), so playback can't call back into a run that is gone.
        const Playback playback(this);
        while (!hasEnded) {
            const double begun = irix::now();
            step();
            handleEvent();
            gl::gflush();
            // Sleeps for the rest of the step. If the work took 10 ms, about 6.7 ms of the 16.7 ms
            // remain; a slower step is followed by the next at once. A run that has just ended
            // doesn't wait.
            if (const double remaining = begun + stepTime - irix::now(); remaining > 0 && !hasEnded)
                irix::pause(remaining);
        }
        finish();
    }

    bool endedInTake() const { return hasLastTake; }

  private:
    // During playback, the scene moves without the devices. Afterwards the run continues at its former frame.
    class Playback
    {
      public:
        explicit Playback(ChannelRun *current)
        {
            // The callback captures nothing and finds the run and its frame in static members.
            // Therefore two runs must not exist at the same time.
            run = current;
            vn_onPlayback = [](bool begins) {
                if (begins) {
                    frame = VN_frameCurrent;
                    run->connections.pause();
                } else {
                    // The frame is put back before the connections return to the scene.
                    VN_frameCurrent = frame;
                    run->connections.resume();
                }
            };
        }
        ~Playback() { vn_onPlayback = nullptr; }
        Playback(const Playback &) = delete;

      private:
        static inline ChannelRun *run;
        static inline int frame;
    };

    // ---- Start and end

    bool start()
    {
        // Checked first, so that a missing folder is reported before any connection or device is
        // started.
        if (kind == VN_CHN_RUN_TAKE && !makeTakeFolder())
            return false;
        if (!connections.start())
            return false;
        vn_statusWork("Starting drivers, please wait...");
        if (!startDrivers())
            return false;
        if (kind == VN_CHN_RUN_LIVE && !VN_standaloneRenderer)
            selection.emplace();
        drivers.post(kind == VN_CHN_RUN_LIVE     ? VN_CHN_OP_LIVE
                     : kind == VN_CHN_RUN_RECORD ? VN_CHN_OP_STOP
                                                 : VN_CHN_OP_KEYFRAME);
        // Without a user there is no button press to wait for, so the recording begins at once.
        if (VN_standaloneRenderer)
            startRecording();
        return true;
    }

    // Also called after a change of selection, when other drivers may be needed than at the start.
    bool startDrivers()
    {
        const std::vector<int> needed = connections.drivers();
        for (const int index : needed)
            vn_chnReadErrors(&setup.drivers[size_t(index)]);
        return drivers.start(needed);
    }

    void finish()
    {
        // Comes first, because the pass under way must be ended and listed in `recorded` before
        // the lines below use it.
        if (isRecording)
            stopRecording();
        if (!recorded.empty())
            VN_frameCurrent = VN_secToFrame(recorded.front().first); // so that the user can play it
        // A take that is still open is saved here. If this succeeds, the caller opens the dialog
        // for loading it; takes that the user ended earlier don't cause this.
        if (take)
            setup.loadsLastTake = hasLastTake = endTake();
        // Without this call, the destructor of the connections restores the former values, which
        // is how Escape discards the changes.
        if (keeps)
            connections.keep();
        // One message is left at the end: a lost device comes before silent channels, and the
        // status line is cleared if there is neither.
        if (!drivers.lost().empty())
            vn_printMessage(VN_SEVERITY_WARNING, "Channel run is over (%s died)", drivers.lost().c_str());
        else if (!keeps || !warnOfSilence())
            VN_displayStatus("");
        VN_statusDisplayMouse("", "", "");
    }

    // Returns true if it has warned, so that callers don't overwrite the warning with their own
    // status.
    bool warnOfSilence() const
    {
        const std::string silent = connections.silentChannels();
        if (!silent.empty())
            vn_printMessage(VN_SEVERITY_WARNING, "Nothing came from %s: its objects are unchanged.",
                            silent.c_str());
        return !silent.empty();
    }

    // Just sets flags. The current step still completes, then the loop in run() stops and finish()
    // acts on `keeps`.
    void end(bool keeping)
    {
        hasEnded = true;
        keeps = keeping;
    }

    // ---- Steps

    void step()
    {
        if (isPaused)
            return;
        // The rest of the step still runs after a failure, so the last values are evaluated and
        // recorded before the run ends.
        if (!drivers.exchange())
            end(/*keeping=*/true); // keep what the drivers have sent
        // startRecording() sets both times equal, which marks the first step. This must be tested
        // before the next lines move the time on.
        const bool isFirst = isRecording && time == recordedFrom;
        // The time follows the clock and not the number of steps, so slow steps give fewer samples
        // but don't stretch the motion. A recording from 2.0 s is at 2.5 s after half a second,
        // and never goes past the last frame.
        if (isRecording)
            time = std::min(recordedFrom + float(irix::now() - recordingSince), lastTime());
        connections.evaluate(time);
        // Begins the pass after the evaluation, so that the values taken for its start come from
        // the channels. The start is the exact beginning of the recording, not the slightly later
        // time of this step.
        if (isFirst)
            connections.beginPass(recordedFrom);
        if (isRecording)
            connections.record(time, recordedFrom);
        if (take)
            addToTake();
        // At the last frame the pass ends by itself. The time then returns to the start of the
        // pass, so the user can record it again.
        if (isRecording && time >= lastTime()) {
            stopRecording();
            // Without a user, one pass is the whole run: it is refined if possible and then kept.
            if (VN_standaloneRenderer) {
                refine();
                end(/*keeping=*/true);
            }
        }
        // A blind recording doesn't draw, which leaves the time of the step to the devices.
        // Between recordings the views are drawn as usual.
        if (!VN_standaloneRenderer && !(blind && isRecording))
            redraw();
    }

    static float lastTime() { return VN_frameToSec(VN_frameEnd); }

    void redraw()
    {
        VN_refreshSystem(/*view=*/nullptr, /*list=*/nullptr,
                         VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED | VN_REFRESH_SWAP);
        vn_refreshNow();
        const double now = irix::now(), passed = now - std::exchange(lastDrawn, now);
        if (!setup.showFrameRate)
            return;
        char rate[40], length[40] = "";
        // With 0.02 s since the last drawing this shows 50.00. If no time has passed, the other
        // format is used, which has no conversion and ignores the number.
        snprintf(rate, sizeof rate, passed > 0 ? "Frame rate: %6.2f" : "Frame rate: MAX", 1 / passed);
        if (isRecording || take)
            snprintf(length, sizeof length, "   Record time: %5.1f secs", now - recordingSince);
        VN_statusDisplayPrompt(rate, length);
    }

    // ---- Recording

    void startRecording()
    {
        if (time >= lastTime() && connections.drivesObjects()) {
            vn_printMessage(VN_SEVERITY_WARNING, "The current frame is the last: nothing is recorded.");
            // Nobody could press a button to end this run, so it ends here.
            if (VN_standaloneRenderer)
                end(/*keeping=*/false);
            return;
        }
        countdown.reset();
        if (connections.isIdle())
            return;
        isRecording = true;
        // Asks whether the values between the steps can be kept for the channels that the
        // connections read. The answer decides later whether the right button offers refining or
        // ends the run directly.
        isRefinable = drivers.keepWholeFormulas(connections.inputs());
        // These two belong together: step() adds the clock time since `recordingSince` to
        // `recordedFrom`.
        recordedFrom = time;
        recordingSince = irix::now();
        drivers.startTimer(time);
        drivers.post(VN_CHN_OP_RUN);
        // No notice in the standalone renderer. If the dialog can't be opened, the pointer stays
        // null and the recording goes on without it.
        if (blind && !VN_standaloneRenderer && (notice = VN_dialogOpen(dialogs::blind_recording::DIALOG)))
            VN_dialDraw(notice, VN_DIALOG_REDRAW);
        showState();
    }

    // Ends a pass. The next one starts at its end, or again at its start if the last frame was reached.
    void stopRecording()
    {
        isRecording = false;
        // Must come before `time` is changed below, since the pass ends at the current time. The
        // flag lets parameters without new values keep their former keys if a device was lost.
        connections.endPass(time, !drivers.lost().empty());
        drivers.stopTimer();
        drivers.post(VN_CHN_OP_STOP);
        // The position in this list is also the number of the pass in the kept values, so one
        // entry is added for each ended pass.
        recorded.push_back({recordedFrom, time});
        // If the last frame is at 10 s, a pass from 4 s that is stopped at 7 s is continued from 7
        // s. One that reached 10 s begins again at 4 s.
        time = time < lastTime() ? time : recordedFrom;
        if (notice)
            VN_dialogClose(std::exchange(notice, nullptr));
        showState();
    }

    // Counts down from 3, one number every two seconds, and then starts the recording.
    void updateCountdown()
    {
        // Elapsed whole pairs of seconds are subtracted from 3: after 5 s, int(2.5) is 2 and the
        // number is 1. The count goes 3, 2, 1, 0, and the recording starts after 8 s.
        const int number = 3 - int((irix::now() - *countdown) / 2);
        if (number < 0)
            return startRecording();
        // This runs in each step, but the message and the bell come just when the number changes.
        // The initial -1 differs from 3, so the first number is announced too.
        if (std::exchange(counted, number) != number) {
            vn_printMessage(VN_SEVERITY_STATUS, "Channel I/O Countdown -- %d", number);
            gl::ringbell();
        }
    }

    void setKeys()
    {
        connections.recordMoment(time);
        // The warning about silent channels takes precedence over the confirmation.
        if (!warnOfSilence())
            VN_displayStatus("Keys are set");
    }

    // ---- Refining

    void refine()
    {
        if (!isRefinable)
            return;
        VN_displayStatus("Refining - Press <Esc> to abort");
        VN_statusDisplayMouse("", "", "");
        const TemporaryValue frame(VN_frameCurrent);
        const std::vector<KeptChannel> kept = drivers.collectKeptValues();
        bool isWhole = true;
        // Stops at the first pass that the user aborts. endRefining() then drops the refined
        // passes, including completed ones, and the recorded ones remain.
        for (size_t i = 0; i < recorded.size() && isWhole; ++i)
            isWhole = refine(kept, i);
        connections.endRefining(recorded.size(), isWhole);
    }

    bool refine(const std::vector<KeptChannel> &kept, size_t pass)
    {
        const auto [from, to] = recorded[pass];
        // Clears what the run left behind, so that just the channels with samples in this pass
        // count as new.
        for (_vn_ChnDrv &driver : setup.drivers)
            for (_vn_ChnDof &dof : driver.dofs)
                dof.fresh = false;

        std::vector<std::pair<_vn_ChnDof *, ChannelTrack>> tracks;
        std::vector<float> times;
        for (const KeptChannel &channel : kept) {
            std::vector<ChannelSample> samples;
            // A channel may have fewer passes than were recorded, hence the test of the pass
            // number. Samples outside the recorded span are left out, as they would give keys
            // beyond the pass.
            for (size_t i = 0; pass < channel.passes.size() && i < channel.passes[pass].size(); ++i)
                if (const ChannelSample &each = channel.passes[pass][i];
                    each.time >= from && each.time <= to) {
                    samples.push_back(each);
                    // The times of all channels go into one list, so a moment measured by one
                    // device also becomes a candidate for a key of the others.
                    times.push_back(each.time);
                }
            if (samples.empty())
                continue;
            // Marked as fresh for the whole pass, because the loop below gives this channel a
            // value at each time it evaluates.
            channel.dof->fresh = true;
            channel.dof->silent = false;
            tracks.emplace_back(channel.dof, ChannelTrack(std::move(samples)));
        }

        std::ranges::sort(times);
        if (!times.empty())
            times.push_back(to); // the end also gets a key if the device stopped sending
        // Thins out the sorted times. From 1.000 s, samples at 1.000, 1.004 and 1.009 s give keys
        // at the first and the last: after 1.000 the next may come at about 1.0083. The end of the
        // pass is exempt, however close it is.
        float next = from;
        for (const float each : times) {
            if (each < next && each != to)
                continue;
            if (vn_wasPressed(gl::ESCKEY))
                return false;
            // The formulas read the channels' values from here, so these must be set before the
            // evaluation, and the evaluation must come before the values are recorded.
            for (auto &[dof, track] : tracks)
                dof->value = track.valueAt(each);
            connections.evaluate(each);
            connections.refine(each);
            next = each + finest;
        }
        // Called even if there were no samples, so that the number of refined passes matches the
        // number of recorded ones, which endRefining() relies on.
        connections.endPass();
        return true;
    }

    // ---- Takes

    bool makeTakeFolder() const
    {
        const std::string folder = vn_chnTakeFolder(setup);
        // A folder that already exists is as good as a new one.
        if (mkdir(folder.c_str(), 0777) == 0 || errno == EEXIST)
            return true;
        vn_printMessage(VN_SEVERITY_ERROR, "Can't create directory '%s': %s", folder.c_str(),
                        strerror(errno));
        return false;
    }

    void beginTake()
    {
        const std::string folder = vn_chnTakeFolder(setup);
        // Takes the higher of the setup's number and the next one for the folder: with 3 and 5,
        // the take gets number 5.
        setup.takeNumber = std::max(setup.takeNumber, vn_chnNextTake(folder, /*first=*/1));
        takePath = folder + "/" + vn_chnTakeName(setup.takeNumber);
        // Unlike the folder of all takes, this one must be new. On failure `take` stays empty and
        // the run continues without a take.
        if (mkdir(takePath.c_str(), 0777) != 0) {
            vn_printMessage(VN_SEVERITY_ERROR, "Can't create directory '%s': %s", takePath.c_str(),
                            strerror(errno));
            return;
        }
        // One entry per driver in the order of the setup. addToTake() and endTake() go by the same
        // indexes.
        take.emplace(setup.drivers.size());
        for (size_t i = 0; i < setup.drivers.size(); ++i) {
            (*take)[i].sceneName = vn_chnSceneName();
            (*take)[i].driverName = setup.drivers[i].name;
            (*take)[i].numDofs = int(setup.drivers[i].dofs.size());
            (*take)[i].fileType = vn_chnSaveFileType;
        }
        // For a take this just serves the display of the record time; the scene time stands still
        // meanwhile.
        recordingSince = irix::now();
        drivers.startTimer(time);
        drivers.post(VN_CHN_OP_TAKE_START);
        showState();
    }

    // Adds a row for each channel with a new value: its own time, its index in the driver, the
    // running number of the row and the value. The number is the count of rows before the
    // addition, so the first row gets 0.
    void addToTake()
    {
        for (size_t i = 0; i < setup.drivers.size(); ++i)
            for (size_t j = 0; j < setup.drivers[i].dofs.size(); ++j)
                if (const _vn_ChnDof &dof = setup.drivers[i].dofs[j]; dof.fresh)
                    (*take)[i].rows.push_back({dof.time, int(j), int((*take)[i].rows.size()), dof.value});
    }

    bool endTake()
    {
        drivers.stopTimer();
        drivers.post(VN_CHN_OP_TAKE_END);
        bool written = true;
        // Stops at the first file that can't be written. A driver that sent nothing gets no file,
        // which doesn't count as a failure.
        for (size_t i = 0; i < take->size() && written; ++i) {
            VN_ChnTakeData &driver = (*take)[i];
            driver.takeFile = vn_chnTakeFile(driver.driverName, int(i));
            written = driver.rows.empty() || vn_chnWriteTake(takePath + "/" + driver.takeFile, driver);
        }
        if (written)
            vn_printMessage(VN_SEVERITY_MESSAGE, "Saved take to %s", takePath.c_str());
        else
            vn_printMessage(VN_SEVERITY_ERROR, "Can't save take to %s: %s", takePath.c_str(),
                            strerror(errno));
        // After take 7 was saved, lastTake is 7 and the next number is 8. If saving failed, both
        // stay as they were.
        setup.lastTake = written ? setup.takeNumber++ : setup.lastTake;
        take.reset();
        showState();
        return written;
    }

    // ---- User input

    void showState() const
    {
        if (VN_standaloneRenderer)
            return;
        if (connections.isIdle())
            return VN_statusDisplayMouse("", "", "End");
        // Comes before the other states, since press() gives the buttons their refining meaning as
        // soon as this is set.
        if (offersRefining) {
            VN_displayStatus("Channel I/O Refine");
            return VN_statusDisplayMouse("", "Refine", "End");
        }
        const std::string directions = std::string(setup.capture ? "In" : "") +
                                       (setup.capture && setup.control ? "/" : "") +
                                       (setup.control ? "Out" : "");
        // A recording run that isn't recording is shown as paused, although its devices still move
        // the scene.
        const bool waits = isPaused || (kind == VN_CHN_RUN_RECORD && !isRecording);
        vn_printMessage(VN_SEVERITY_STATUS, "Channel %s %s", directions.c_str(),
                        isRecording ? "Recording"
                        : take      ? "Recording a take"
                        : waits     ? "Paused"
                                    : "Running");
        if (isRecording)
            VN_statusDisplayMouse("Pause", "Pause", isRefinable ? "Stop" : "End");
        else if (isPaused || kind == VN_CHN_RUN_LIVE)
            VN_statusDisplayMouse("", isPaused ? "Run" : "Pause", "End");
        else if (kind == VN_CHN_RUN_RECORD)
            VN_statusDisplayMouse("Record (countdown)", "Record", isRefinable ? "Stop" : "End");
        else
            VN_statusDisplayMouse(kind != VN_CHN_RUN_TAKE ? ""
                                  : take                  ? "End Take"
                                                          : "Start Take",
                                  "Keyframe", take ? "End + Load" : "End");
    }

    void togglePause()
    {
        isPaused = !isPaused;
        showState();
    }

    // The order of the tests decides what a button means: countdown, pause, offered refining and
    // then the usual commands. Each of the first three hides the ones after it.
    void press(int button)
    {
        // During the countdown any button just cancels it, even the right one, which would
        // otherwise end the run.
        if (countdown) {
            countdown.reset();
            return showState();
        }
        const bool isLeft = button == VN_buttonLeft, isRight = button == VN_buttonRight;
        if (isPaused && isLeft)
            return;
        // The middle button continues a paused run. The right one falls through, so a paused run
        // can be ended directly.
        if (isPaused && !isRight)
            return togglePause();
        // Second stage of ending a refinable run: the middle button refines first, the right one
        // keeps the keys as recorded.
        if (offersRefining) {
            if (isLeft)
                return;
            if (!isRight)
                refine();
            return end(/*keeping=*/true);
        }
        // Nothing to refine, so the run ends now. A recording under way is stopped by finish().
        if (isRight && !isRefinable)
            return end(/*keeping=*/true);
        // During a recording, left and middle just stop it. Without this, the same press would go
        // on to start a countdown or another recording.
        if (isRecording)
            stopRecording();
        else if (!isRight)
            runCommand(isLeft);
        if (isRight) {
            offersRefining = true;
            // A run that was paused must not stay so, or the middle button would continue it
            // instead of refining.
            isPaused = false;
            showState();
        }
    }

    void runCommand(bool isLeft)
    {
        if (kind == VN_CHN_RUN_RECORD && isLeft) {
            countdown = irix::now();
            // Forgets the number of an earlier countdown, so that this one announces its first
            // number.
            counted = -1;
        } else if (kind == VN_CHN_RUN_RECORD) {
            startRecording();
        } else if (kind == VN_CHN_RUN_LIVE && !isLeft) {
            togglePause();
        } else if (kind == VN_CHN_RUN_TAKE && isLeft) {
            // The cast gives both branches the type void, as endTake() returns a result that isn't
            // needed here.
            take ? void(endTake()) : beginTake();
        } else if (!isLeft) {
            // Reached with the middle button in keyframe and take runs. The left button does
            // nothing in keyframe and live runs.
            setKeys();
        }
    }

    bool mayUseTools() const
    {
        // A live run always allows the tools; the others depend on the setting for the view tools.
        // Neither a recording nor the offer to refine may be disturbed.
        return !isRecording && !offersRefining && (setup.viewTools || kind == VN_CHN_RUN_LIVE);
    }

    void select(VN_Event *event)
    {
        if (event->type == VN_EVENT_VIEW)
            VN_checkSupra(event, VN_KEYS_SELECT);
        else
            VN_fastKey(event);
        // A live run isn't restarted by a selection. The others drive what is selected, so the
        // connections are set up anew and the drivers they need are started.
        if (kind != VN_CHN_RUN_LIVE && connections.followSelection())
            startDrivers();
        showState();
    }

    // A click with a held key belongs to the tool of that key.
    void handleEvent(VN_Event event)
    {
        switch (event.type) {
        case VN_EVENT_VIEW:
            // No key is held, so the click controls the run and its code is the button.
            if (VN_supraMode == VN_KEYMODE_NIL)
                press(event.code);
            else if (mayUseTools() &&
                     (VN_supraMode == VN_KEYMODE_SELECT || VN_supraMode == VN_KEYMODE_RECTANGULAR_SELECT ||
                      VN_supraMode == VN_KEYMODE_RECTANGULAR_UNSELECT))
                select(&event);
            else if (mayUseTools())
                VN_checkSupra(&event, VN_KEYS_CAMERA | VN_KEYS_EDIT);
            break;
        case VN_EVENT_FASTKEY:
            // If tools aren't allowed, selecting by name is ignored: the last branch excludes it,
            // so it can't get through as an ordinary key. During a recording, Escape is the one
            // key handled here.
            if (event.code == VN_KEYMODE_SELECTBYNAME && mayUseTools())
                select(&event);
            else if (event.code == VN_KEYMODE_ESCAPEMODE)
                end(/*keeping=*/false);
            else if (!isRecording && event.code != VN_KEYMODE_SELECTBYNAME)
                VN_fastKey(&event);
            break;
        default:
            break;
        }
    }

    // During a recording, a press counts wherever the mouse is, so that no menu or slider can stop the recording.
    bool handlePress()
    {
        // Looks at the head of the queue without removing it. Other events stay there for the
        // usual handling.
        const int device = gl::qtest();
        if (device != VN_buttonLeft && device != VN_buttonMiddle && device != VN_buttonRight)
            return false;
        short isDown, value;
        gl::qread(&isDown);
        // The mouse position may follow the button in the queue as separate x and y entries. They
        // are read off here so that they aren't taken for events of their own.
        for (const int valuator : {VN_coordx, VN_coordy})
            if (gl::qtest() == valuator)
                gl::qread(&value);
        // The release is removed from the queue as well but has no effect, otherwise one click
        // would count twice.
        if (isDown)
            press(device);
        return true;
    }

    void handleEvent()
    {
        if (hasEnded || VN_standaloneRenderer || (isRecording && handlePress()))
            return;
        // The key is taken from the queue on press and release, but just the press toggles. During
        // a countdown it does nothing.
        if (!isRecording && !offersRefining && gl::qtest() == gl::HKEY) {
            short isDown;
            gl::qread(&isDown);
            if (isDown && !countdown)
                togglePause();
            return;
        }
        if (countdown)
            updateCountdown();
        VN_tabletGetData();
        // Remembered to notice below whether handling the input moved the scene to another frame.
        const int frame = VN_frameCurrent;
        if (gl::qtest()) {
            const VN_TSupraMode held = VN_supraMode;
            VN_Event *event = vn_getNextEvent(/*allowQuickKeys=*/0);
            if (!vn_eventFilter(event))
                handleEvent(*event);
            if (held != VN_KEYMODE_NIL && VN_supraMode == VN_KEYMODE_NIL)
                showState(); // while the key was held, the status line showed its mouse buttons
        } else if (!gl::inputPossible())
            end(/*keeping=*/true);
        // If the user went to another frame, the run continues there. During a recording the clock
        // sets the time instead.
        if (VN_frameCurrent != frame && !isRecording)
            time = VN_frameToSec(VN_frameCurrent);
    }

    _vn_Chns &setup;
    const VN_ChannelOperations kind;
    const bool blind;
    LiveConnections connections;
    DriverRun drivers; // destroyed before the connections

    // Set in live runs with a user. Declared after the drivers and connections, so the former
    // selection is restored before these are destroyed.
    std::optional<SingleSelection> selection;

    // The run begins at the frame that is current when it is created.
    float time = VN_frameToSec(VN_frameCurrent); // in the scene, in seconds
    bool isPaused = false, isRecording = false, hasEnded = false, keeps = false;
    bool isRefinable = false, offersRefining = false;
    float recordedFrom = 0;
    std::vector<std::pair<float, float>> recorded; // start and end of each pass, in seconds
    double recordingSince = 0, lastDrawn = 0;
    std::optional<double> countdown; // time at which it started
    int counted = -1;
    std::optional<std::vector<VN_ChnTakeData>> take; // data of each driver while a take is recorded
    std::string takePath;
    bool hasLastTake = false; // a take was being recorded when the run ended
    // Open during a blind recording, otherwise null.
    __VN_Dialog *notice = nullptr;
};
} // namespace

void VN_chnFrameInput(VN_ChannelOperations kind, int blind)
{
    VN_chnInitialisation();
    VN_chnUpdateItems(/*newOnly=*/0);
    const int frame = VN_frameCurrent;
    bool endedInTake = false;
    {
        // The inner block destroys the run before the scene is updated below, so the connections
        // have already left the scene and restored what wasn't kept.
        ChannelRun run(*vn_vantChn, kind, blind);
        run.run();
        endedInTake = run.endedInTake();
    }
    // The standalone renderer gets its former frame back. Otherwise the frame stays where finish()
    // put it, at the start of the first recorded pass.
    if (VN_standaloneRenderer)
        VN_frameCurrent = frame;
    const vn_AlwaysEvaluated evaluated;
    VN_sceneUpdate(VN_frameToSec(VN_frameCurrent));
    // Opened last, when the devices are released and the scene is up to date.
    if (endedInTake)
        VN_dialogChnLoadTakeData();
}
