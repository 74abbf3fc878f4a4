// Dialogs that record pictures on a disk recorder, or grab them from there

#include <initializer_list>
#include <optional>

#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/system/status.h"
#include "dialogs/grab_from_abekas.h"
#include "dialogs/grab_from_accom.h"
#include "dialogs/record_to_abekas.h"
#include "dialogs/record_to_accom.h"
#include "editor/devices/video_device.h"
#include "editor/devices/video_device/disk_recorder.h"
#include "editor/picture/picture_dialogs/frame_files.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/status.h"
#include "platform/gl/no_input.h"

namespace
{
// Items that only some of the dialogs have, or that have different numbers there; 0: not there
struct Kind {
    // The button for long numbers has no field, as it must directly follow shortNumbers in the
    // dialog.
    int dialog, repeat, shortNumbers, alphaKey, matte;
};
// The dialogs use the same names for their items, with numbers of their own. The lambda limits
// `using enum` to one dialog, so DIALOG and the others can't be confused.
constexpr Kind recordOnNetwork = [] {
    using enum dialogs::record_to_abekas::Item;
    return Kind{DIALOG, REPEAT, SHORT_NUMBERS, ALPHA_KEY, MATTE};
}();
constexpr Kind grabFromNetwork = [] {
    using enum dialogs::grab_from_abekas::Item;
    return Kind{DIALOG, /*repeat=*/0, SHORT_NUMBERS, /*alphaKey=*/0, /*matte=*/0};
}();
constexpr Kind recordOnVolume = [] {
    using enum dialogs::record_to_accom::Item;
    return Kind{DIALOG, REPEAT, /*shortNumbers=*/0, ALPHA_KEY, MATTE};
}();
constexpr Kind grabFromVolume = {dialogs::grab_from_accom::DIALOG, /*repeat=*/0, /*shortNumbers=*/0,
                                 /*alphaKey=*/0, /*matte=*/0};

// Fills a job from a dialog that ask() has opened and will close. Items such as NAME, FIRST and
// HOST are taken from record_to_abekas for all four dialogs, so they need the same numbers in
// each; what differs comes from `kind`.
class RecorderDialog
{
  public:
    RecorderDialog(__VN_Dialog *opened, const Kind &shown, const std::string &host)
        : dialog(opened), kind(shown)
    {
        VN_setTexed(dialog, HOST, host.c_str());
        showUsable();
    }

    std::optional<vn_RecorderJob> run()
    {
        VN_dialogDraw(dialog);
        // Ends with CANCEL or with a job that has a name. The items are read anew at each ACCEPT,
        // so the user can add a missing name and try again.
        for (int item; (item = VN_dialogGetEvent(dialog)) != CANCEL;) {
            if (item == ACCEPT) {
                const vn_RecorderJob job = read();
                if (!job.name.empty())
                    return job;
                VN_displayStatusError("Name the picture.");
            } else if (item > 0) {
                // Only numbers above 0 get here, so a 0 in `kind` can't match a clicked item.
                click(item);
            }
        }
        return {};
    }

  private:
    using enum dialogs::record_to_abekas::Item;

    // An item that the dialog doesn't have, 0, counts as off.
    bool isOn(int item) const { return item && vn_itemIsOn(dialog, item); }
    int number(int item) const { return VN_getTexedLong(dialog, item); }

    void showUsable() const
    {
        // First, last and step mean nothing for a single picture, so they can't be used then.
        for (const int item : {FIRST, LAST, STEP})
            VN_setStateGhost(dialog, item, isOn(SINGLE));
    }

    void click(int item) const
    {
        // Without these buttons, shortNumbers is 0 and longNumbers 1, which may be the number of
        // another item. That is why shortNumbers itself is tested below.
        const int shortNumbers = kind.shortNumbers, longNumbers = shortNumbers + 1;
        if (item == BROWSE) {
            // An empty answer leaves the name as it was.
            if (const std::string chosen = vn_askForPicture("default", "Filename:"); !chosen.empty())
                VN_setTexed(dialog, NAME, chosen.c_str());
        } else if (item == SINGLE || item == SEQUENCE) {
            // The button has to change first, as showUsable() reads the state of SINGLE from the
            // dialog.
            vn_chooseRadio(dialog, std::initializer_list<int>{SINGLE, SEQUENCE}, item);
            showUsable();
        } else if (shortNumbers && (item == shortNumbers || item == longNumbers)) {
            vn_chooseRadio(dialog, std::initializer_list<int>{shortNumbers, longNumbers}, item);
        } else if (item == kind.alphaKey || item == kind.matte) {
            vn_flipItem(dialog, item);
        }
    }

    vn_RecorderJob read() const
    {
        vn_RecorderJob job;
        job.name = vn_typedText(dialog, NAME);
        job.isSequence = isOn(SEQUENCE);
        // For a single picture, first, last and step keep the values that a new job has. The same
        // holds for `repeat` in dialogs without that item.
        if (job.isSequence) {
            job.name = vn_sequenceName(job.name);
            job.first = number(FIRST);
            job.last = number(LAST);
            job.step = number(STEP);
        }
        job.host = vn_typedText(dialog, HOST);
        job.location = number(PLACE);
        if (kind.repeat)
            job.repeat = number(kind.repeat);
        // The first test is needed because without these buttons, the sum would be item 1.
        job.hasLongNumbers = kind.shortNumbers && isOn(kind.shortNumbers + 1);
        job.isMatte = isOn(kind.matte);
        job.alphaKey = isOn(kind.alphaKey);
        return job;
    }

    __VN_Dialog *dialog;
    const Kind kind;
};
} // namespace

// Returns nothing if cancelled.
static std::optional<vn_RecorderJob> ask(const Kind &kind, const std::string &host)
{
    __VN_Dialog *dialog = VN_dialogOpen(kind.dialog);
    if (!dialog)
        return {};
    std::optional<vn_RecorderJob> job;
    // Caught here so that the dialog is still closed below. The caller then gets no job, as if the
    // user had cancelled.
    try {
        job = RecorderDialog(dialog, kind, host).run();
    } catch (const gl::NoInput &) { // the display was closed
    }
    VN_dialogClose(dialog);
    return job;
}

static void carryOut(const vn_RecorderJob &job, DiskRecorder &recorder, bool records)
{
    VN_cursorChange(VN_CURSOR_BUSY);
    VN_statusDisplayMouse("", "Stop", "");
    (records ? vn_recordPictures : vn_grabPictures)(job, recorder);
    VN_statusDisplayMouse("", "", "");
    VN_cursorChange(VN_CURSOR_NORMAL);
}

static void useNetwork(const Kind &kind, bool records)
{
    const std::string host = vn_recorderHost("Abekas.rsrc");
    if (host.empty())
        return;
    // The recorder is made only after the dialog, because its host and the length of its numbers
    // come from the job. It lives until carryOut() has returned.
    if (const std::optional<vn_RecorderJob> job = ask(kind, host))
        carryOut(*job, *vn_networkRecorder(*job), records);
}

static void useVolume(const Kind &kind, bool records)
{
    const std::string host = vn_recorderHost("Accom.rsrc");
    if (host.empty())
        return;
    // Opened before the dialog, unlike the recorder on the network: nothing in it depends on the
    // job, and the user needn't fill in a dialog for a device that can't be used.
    const std::unique_ptr<DiskRecorder> recorder = vn_volumeRecorder();
    if (!recorder)
        return;
    if (const std::optional<vn_RecorderJob> job = ask(kind, host))
        carryOut(*job, *recorder, records);
}

void vn_dialogRecordAbekas()
{
    useNetwork(recordOnNetwork, /*records=*/true);
}

void vn_dialogGrabAbekas()
{
    useNetwork(grabFromNetwork, /*records=*/false);
}

void vn_dialogRecordAccom()
{
    useVolume(recordOnVolume, /*records=*/true);
}

void vn_dialogGrabAccom()
{
    useVolume(grabFromVolume, /*records=*/false);
}
