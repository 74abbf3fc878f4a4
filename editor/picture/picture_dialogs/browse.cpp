// Browses pictures and sequences, and shows information from their files

#include <initializer_list>
#include <string>

#include "core/database/playctrl.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "dialogs/picture_browser.h"
#include "editor/picture/picture_dialogs.h"
#include "editor/picture/picture_dialogs/frame_files.h"
#include "editor/picture/screen_picture.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/file_view.h"
#include "editor/ui/icon.h"
#include "platform/gl/no_input.h"

using enum dialogs::picture_browser::Item;
// One radio group: vn_chooseRadio() gets the whole list, so that choosing one action turns off the
// others.
static constexpr std::initializer_list<int> actions = {PICTURE, SEQUENCE, PICTURE_BY_RATIO, SEQUENCE_BY_RATIO,
                                                       INFORMATION};

static void show(__VN_Dialog *dialog, vn_FileView &files)
{
    const std::string path = files.path();
    if (path.empty())
        return VN_displayStatusError("Please choose a file");
    const int last = VN_getTexedLong(dialog, FRAME);
    if (vn_itemIsOn(dialog, INFORMATION))
        return VN_dialPictureInfo(path.c_str());

    const bool byRatio = vn_itemIsOn(dialog, PICTURE_BY_RATIO) || vn_itemIsOn(dialog, SEQUENCE_BY_RATIO);
    const bool isSequence = vn_itemIsOn(dialog, SEQUENCE) || vn_itemIsOn(dialog, SEQUENCE_BY_RATIO);
    // The frame number and the radio buttons are read above, while the dialog is still open.
    VN_dialogClosedTmp();
    // Without a last frame above 0, a sequence is shown as a single picture.
    if (isSequence && last > 0)
        vn_sequenceShow(path.c_str(), last, byRatio);
    else
        vn_fileShow(path.c_str(), byRatio);
    VN_dialogOpenTmp();
    files.showAgain();
}

static void browse(__VN_Dialog *dialog)
{
    vn_FileView files(dialog, ".pic", vn_currentDirectory().c_str());
    std::string named;
    int shownFrame = VN_getTexedLong(dialog, FRAME);
    // shownFrame changes along with the field, so that a number set here isn't taken for a typed
    // one at the next event.
    const auto updateFrame = [&] { // the user can also type the name
        if (files.path() == named)
            return;
        named = files.path();
        shownFrame = vn_lastFrame(named);
        VN_setTexed(dialog, FRAME, std::to_string(shownFrame).c_str());
    };
    updateFrame();
    files.show();
    for (;;) {
        VN_Event *event = VN_dialogHandleEvent(dialog);
        const bool isClick = event->type == VN_EVENT_DIALOG_ITEM || event->type == VN_EVENT_DIALOG_DOUBLE;
        const int item = isClick ? event->code : 0;
        if (item == EXIT)
            return;
        if (item >= PICTURE && item <= INFORMATION)
            vn_chooseRadio(dialog, actions, item);
        // Compared before files.handle() and updateFrame(): a newly chosen name replaces the
        // number in the field, and one typed just before would be lost.
        if (const int typed = VN_getTexedLong(dialog, FRAME); typed != shownFrame)
            vn_sequenceIconFrame = shownFrame = typed;
        const vn_FileView::Answer answer = files.handle(event);
        updateFrame();
        // SHOW on a selected folder opens the folder instead. A file that was already CHOSEN is
        // shown without that attempt.
        if (answer == vn_FileView::CHOSEN || (item == SHOW && !files.openSelectedFolder()))
            show(dialog, files);
    }
}

void vn_dialogPictureBrowse()
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    dialog->rgb = 1;
    VN_setTexed(dialog, FRAME, std::to_string(VN_frameCurrent).c_str());
    try {
        browse(dialog);
    } catch (const gl::NoInput &) { // no further input can come
    }
    // Reached after EXIT and after NoInput alike, so that a typed frame doesn't outlast the
    // dialog.
    vn_sequenceIconFrame = -1;
    VN_dialogClose(dialog);
}
