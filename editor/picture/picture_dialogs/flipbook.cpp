/*
 * Lets the user choose a picture sequence and plays it as a flipbook once the dialog is closed.
 * The event loop in ask() fills in the last frame and the step when a file is selected, and ends
 * when the user cancels or the fields pass the check. The directory and the fitted step are
 * remembered after an accepted choice, so the next dialog continues from there.
 */
#include "editor/picture/flipbook.h"

#include "core/dialog/typed_text.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "dialogs/flipbook.h"
#include "editor/picture/picture_dialogs.h"
#include "editor/picture/picture_dialogs/frame_files.h"
#include "editor/ui/dialog.h"
#include "editor/ui/file_view.h"
#include "platform/gl/no_input.h"

using enum dialogs::flipbook::Item;

static bool isPlayable(const vn_Flipbook &book)
{
    // The first failed condition supplies the message. A range of one frame is refused, too, and
    // the negated comparison of the rate also catches NaN.
    const char *reason = book.name.empty()                  ? "Please choose a file"
                         : book.last <= book.first          ? "The last frame must come after the first one."
                         : book.step < 1                    ? "The frame step must be greater than zero!"
                         : !(book.rate > 0)                 ? "There must be more than 0 frames per second."
                         : book.zoomX < 1 || book.zoomY < 1 ? "The zooming factors must be greater than zero!"
                                                            : nullptr;
    if (reason)
        VN_displayStatusError(reason);
    return !reason;
}

static vn_Flipbook read(__VN_Dialog *dialog, const vn_FileView &files)
{
    vn_Flipbook book;
    book.name = vn_sequenceName(files.path());
    book.first = VN_getTexedLong(dialog, FIRST);
    book.last = VN_getTexedLong(dialog, LAST);
    book.step = VN_getTexedLong(dialog, STEP);
    book.rate = VN_getTexedFloat(dialog, RATE);
    book.zoomX = VN_getTexedLong(dialog, ZOOM_X);
    book.zoomY = VN_getTexedLong(dialog, ZOOM_Y);
    book.files = vn_frameFilesChosen(dialog, FILES);
    return book;
}

// Returns the directory of the last sequence that was played or rendered.
static std::string startDirectory()
{
    // Falls back to the current directory if none is stored or the stored one can't be used any
    // more.
    return VN_flipbookPath && !vn_directoryObstacle(VN_flipbookPath) ? VN_flipbookPath
                                                                     : vn_currentDirectory();
}

// If only every second frame exists, the rate is halved. A step that the user typed to skip frames isn't changed.
static void fitStep(__VN_Dialog *dialog, int *fitted, int step)
{
    // With an unchanged distance, what the user typed into STEP and RATE stays.
    if (step == *fitted)
        return;
    // Scaling by old and new distance keeps the speed of the motion: 25 frames per second at
    // distance 1 become 12.5 at distance 2, and 25 again on returning to 1.
    const float rate = VN_getTexedFloat(dialog, RATE) * float(*fitted) / float(step);
    VN_setTexed(dialog, STEP, std::to_string(step).c_str());
    vn_showNumber(dialog, RATE, double(rate), /*decimals=*/2);
    *fitted = step;
}

// Returns false if the user cancels.
static bool ask(__VN_Dialog *dialog, vn_Flipbook *book)
{
    static int fittedBefore = 1; // kept like the content of the fields
    // Works on a copy, so that cancelling leaves the remembered step in accord with the texts that
    // are put back.
    int fitted = fittedBefore;
    vn_FileView files(dialog, ".pic", startDirectory().c_str());
    // Has to be created before the loop changes any of these fields.
    const vn_FormerTexts former(dialog, {FIRST, LAST, STEP, RATE, ZOOM_X, ZOOM_Y});
    files.show();
    for (;;) {
        VN_Event *event = VN_dialogHandleEvent(dialog);
        const bool isClick = event->type == VN_EVENT_DIALOG_ITEM || event->type == VN_EVENT_DIALOG_DOUBLE;
        if (isClick && event->code == CANCEL) {
            former.putBack();
            return false;
        }
        const vn_FileView::Answer answer = files.handle(event);
        int step = 1;
        // Files outside a sequence give 0, which leaves the fields alone.
        if (const int last = answer != vn_FileView::NOTHING ? vn_lastFrame(files.path(), &step) : 0) {
            VN_setTexed(dialog, LAST, std::to_string(last).c_str());
            fitStep(dialog, &fitted, step);
        }
        // LAST and STEP are already updated at this point, so read() gets the values of the file
        // just chosen. An OK that opens a folder keeps the dialog running.
        if (answer == vn_FileView::CHOSEN || (isClick && event->code == OK && !files.openSelectedFolder())) {
            *book = read(dialog, files);
            // If the check fails, its message is shown and the loop goes on with the fields as
            // they are.
            if (isPlayable(*book)) {
                VN_strSet(&VN_flipbookPath, files.directory().c_str());
                fittedBefore = fitted;
                return true;
            }
        }
    }
}

void vn_dialogFlipbook()
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return VN_displayStatusError("Cannot open FlipBook dialog !");
    dialog->rgb = 1;
    vn_Flipbook book;
    bool isAccepted = false;
    // Without input, isAccepted stays false, and the dialog is still closed below.
    try {
        isAccepted = ask(dialog, &book);
    } catch (const gl::NoInput &) { // no further input can come
    }
    VN_dialogClose(dialog);
    if (isAccepted)
        vn_playFlipbook(book);
}
