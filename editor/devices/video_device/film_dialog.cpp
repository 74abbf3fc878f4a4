// The dialog that exposes pictures on film, or moves the film

#include <initializer_list>
#include <optional>

#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/system/status.h"
#include "dialogs/film_recorder.h"
#include "editor/devices/video_device.h"
#include "editor/devices/video_device/film_job.h"
#include "editor/picture/picture_dialogs/frame_files.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/status.h"
#include "platform/gl/gl.h"

namespace
{
using enum dialogs::film_recorder::Item;

// Runs the opened dialog and turns its items into a vn_FilmJob. The items themselves hold the
// settings; nothing is stored here between events, and read() collects them anew at each RECORD.
class FilmDialog
{
  public:
    explicit FilmDialog(__VN_Dialog *opened) : dialog(opened) {}

    // Returns nothing if cancelled. frames: if not 0, moves the film by this number instead of exposing it; below 0:
    // back
    std::optional<vn_FilmJob> run(int *frames)
    {
        // Items must be greyed according to their first state before they are drawn.
        showUsable();
        VN_dialogDraw(dialog);
        for (int item; (item = VN_dialogGetEvent(dialog)) != CANCEL;) {
            // If the job is refused, the loop goes on with the dialog open and the fault on the
            // status line. RECORD then passes through click() without effect.
            if (item == RECORD) {
                const vn_FilmJob job = read();
                if (isValid(job, frames))
                    return job;
            }
            click(item);
            showUsable();
        }
        return {};
    }

  private:
    bool isOn(int item) const { return vn_itemIsOn(dialog, item); }
    int number(int item) const { return VN_getTexedLong(dialog, item); }

    void click(int item)
    {
        // In each group one item is on at a time. An item of a group finds no case in the switch
        // below, and the other way round.
        static constexpr std::initializer_list<int> groups[] = {{RESOLUTION, RESOLUTION + 1, RESOLUTION + 2},
                                                                {WITHOUT_SETS, WITH_SETS},
                                                                {DEFAULT_TABLE, LINEAR_TABLE, OWN_TABLE},
                                                                {FAST, SLOW}};
        for (const auto &group : groups)
            for (const int each : group)
                if (each == item)
                    vn_chooseRadio(dialog, group, item);
        switch (item) {
        case BROWSE:
            // An empty name means that nothing was chosen, and the typed name stays.
            if (const std::string chosen = vn_askForPicture("default", "Filename:"); !chosen.empty())
                VN_setTexed(dialog, NAME, chosen.c_str());
            break;
        case DOUBLED:
        case CENTRED:
        case SHOWN:
        case VERBOSE:
        case CALIBRATED:
        case FITTED:
            vn_flipItem(dialog, item);
            break;
        case ADVANCE:
        // These two exclude each other but may both be off, which means exposing; so they can't be
        // a radio group. The sum less the clicked item gives the other one: if they were 30 and
        // 31, a click on 30 would give 61 - 30 = 31.
        case REWIND:
            if (vn_flipItem(dialog, item))
                VN_setStateItem(dialog, ADVANCE + REWIND - item, /*state=*/0); // the other one
            break;
        default:
            break;
        }
    }

    void showUsable() const
    {
        VN_setStateGhost(dialog, GPIB, /*ghost=*/1);
        // A fitted picture gets its place and size from the raster, so these settings have no
        // effect.
        for (const int item : {X, Y, DOUBLED, CENTRED, ZOOM, BLUR})
            VN_setStateGhost(dialog, item, isOn(FITTED));
        for (int item = FIRST_SET; item <= LAST_OF_SETS; ++item)
            VN_setStateGhost(dialog, item, !isOn(WITH_SETS));
        // Chosen sets take the place of a new calibration, so this switch has no effect with them.
        VN_setStateGhost(dialog, CALIBRATED, isOn(WITH_SETS));
        for (const int item : {TABLE_LABEL, TABLE_FILE})
            VN_setStateGhost(dialog, item, !isOn(OWN_TABLE));
    }

    vn_FilmJob read() const
    {
        vn_FilmJob job;
        job.first = number(FIRST);
        job.last = number(LAST);
        // A step of 0 counts as 1, so a job from the dialog passes the test for 0 in vn_filmFault.
        job.step = number(STEP) ? number(STEP) : 1;
        job.copies = number(COPIES);
        const std::string name = vn_typedText(dialog, NAME);
        // The same comparison decides in film_job.cpp whether a frame number is added, so both
        // must agree on what a sequence is.
        job.name = job.first != job.last ? vn_sequenceName(name) : vn_pictureName(name);

        job.resolution = isOn(RESOLUTION) ? 2 : isOn(RESOLUTION + 1) ? 4 : 8;
        job.isCentred = isOn(CENTRED);
        job.x = number(X);
        job.y = number(Y);
        job.isFitted = isOn(FITTED);
        job.zoom = VN_getTexedFloat(dialog, ZOOM);
        job.blur = VN_getTexedFloat(dialog, BLUR);
        job.isDoubled = isOn(DOUBLED);

        job.gamma = VN_getTexedFloat(dialog, GAMMA);
        // With neither of these tables on, the job keeps its default table.
        if (isOn(LINEAR_TABLE))
            job.table = FilmRecorder::TABLE_LINEAR;
        if (isOn(OWN_TABLE))
            job.tableFile = vn_typedText(dialog, TABLE_FILE);
        job.isCalibrated = isOn(CALIBRATED);
        // The four numbers stand in every third item, counted from FIRST_SET.
        if (isOn(WITH_SETS))
            job.calibration = {number(FIRST_SET), number(FIRST_SET + 3), number(FIRST_SET + 6),
                               number(FIRST_SET + 9)};
        job.isFast = isOn(FAST);
        job.isShown = isOn(SHOWN);
        job.isVerbose = isOn(VERBOSE);
        return job;
    }

    // Also sets *frames: 0 to expose, 5 to advance by 5, -5 to rewind by 5. It is written even if
    // the job is refused, but run() only returns once a job is valid.
    bool isValid(const vn_FilmJob &job, int *frames) const
    {
        // Moving the film needs no picture, so the faults of the exposure settings are ignored
        // then. The table file is still required, because the recorder is set up with it before it
        // moves.
        const bool moves = isOn(ADVANCE) || isOn(REWIND);
        std::string fault = moves ? "" : vn_filmFault(job);
        if (moves && (number(FRAMES) < 1 || number(FRAMES) > INT16_MAX))
            fault = "The film can't move by that many frames.";
        else if (!moves && job.name.empty())
            fault = "Choose a picture.";
        else if (isOn(OWN_TABLE) && job.tableFile.empty())
            fault = "Name the file of the film table.";
        *frames = !moves ? 0 : isOn(ADVANCE) ? number(FRAMES) : -number(FRAMES);
        if (!fault.empty())
            VN_displayStatusError(fault.c_str());
        return fault.empty();
    }

    // Not owned: vn_dialogSolitaire opens and closes it.
    __VN_Dialog *dialog;
};
} // namespace

void vn_dialogSolitaire()
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    std::optional<vn_FilmJob> job;
    int frames = 0;
    // If the display goes away, job stays empty and the function ends as after a cancel, but still
    // closes the dialog.
    try {
        job = FilmDialog(dialog).run(&frames);
    } catch (const gl::NoInput &) { // the display was closed
    }
    VN_dialogClose(dialog);
    if (!job)
        return;

    VN_cursorChange(VN_CURSOR_BUSY);
    VN_statusDisplayMouse("Stop", "Stop", "Stop");
    // 0 can stand for exposing because isValid demands at least one frame for a move. After a
    // failure the reason stays on the status line instead of "Done."
    if (frames ? vn_filmMove(*job, frames) : vn_filmExpose(*job))
        VN_displayStatus("Done.");
    VN_statusDisplayMouse("", "", "");
    VN_cursorChange(VN_CURSOR_NORMAL);
}
