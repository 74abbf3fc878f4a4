// The dialogs keep the user's settings also while they are closed: from their definitions come the values at the start.

#include "editor/settings_dialog.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <time.h>

#include "core/anim/fcurve.h"
#include "core/database/dbdir.h"
#include "core/database/settings.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/editor_calls.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/hardware.h"
#include "core/system/log.h"
#include "core/system/status.h"
#include "editor/ui/canvas.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/status.h"
#include "editor/view/settings/dialog.h"
#include "platform/gl/gl.h"

// ---- Mouse ----

enum : int { MOUSE_DIALOG = 1860, THRESHOLD = 6, FACTOR = 9, BELL = 16 };
// The position of an item in each array is the value that is stored for it: item 14 on means
// dialMousePos 1, item 19 on means cursorShape 1. Reordering the numbers changes what stored
// values mean.
static constexpr int pointerPlaces[] = {13, 14, 15}, cursors[] = {18, 19};

// The place of the first item that is on, 0 when none is
template <class Items>
static int chosen(__VN_Dialog *dialog, const Items &group)
{
    const auto on =
        std::find_if(std::begin(group), std::end(group), [=](int item) { return vn_itemIsOn(dialog, item); });
    // Callers can't tell "none" from "the first one", so a group without an item that is on counts
    // as if its first were.
    return on == std::end(group) ? 0 : int(on - std::begin(group));
}

// Serves at the start and as the last callback of vn_runDialog, so in both cases the values come
// from what the dialog holds at that moment.
static void applyMouse(__VN_Dialog *dialog)
{
    VN_mouseWarpSet(VN_getTexedFloat(dialog, THRESHOLD), VN_getTexedFloat(dialog, FACTOR));
    VN_template.dialMousePos = chosen(dialog, pointerPlaces);
    VN_template.cursorShape = chosen(dialog, cursors);
    gl::setbell(vn_itemIsOn(dialog, BELL));
}

void vn_mouseInit()
{
    // Has to come before applyMouse, which sets another warp; after that the former values could
    // no longer be read here.
    VN_mouseWarpGet(&VN_oldmouse1, &VN_oldmouse2);
    __VN_Dialog *dialog = VN_dialogGet(MOUSE_DIALOG);
    if (!dialog)
        return;
    // The 3 is written into the dialog rather than set directly, so that applyMouse below reads it
    // and the dialog also shows it later. Other values than 1 and 1 stay as they are.
    if (VN_getTexedFloat(dialog, THRESHOLD) == 1 && VN_getTexedFloat(dialog, FACTOR) == 1 &&
        VN_screenRes == 2)
        for (const int item : {THRESHOLD, FACTOR})
            VN_setTexed(dialog, item, "3"); // on a large screen the way is long
    applyMouse(dialog);
}

// The first callback sets the radio items from VN_template at each opening, so a cancelled choice
// there needs no undoing. The bell and the two speeds are noted before the dialog runs and put
// back unless it was accepted.
void vn_dialogMouseWarp()
{
    __VN_Dialog *mouse = VN_dialogGet(MOUSE_DIALOG);
    if (!mouse)
        return;

    // The dialog alone has these.
    const int bell = vn_itemIsOn(mouse, BELL);
    // Must be made before vn_runDialog, because typing changes the texts in the dialog itself.
    const vn_FormerTexts speeds(mouse, {THRESHOLD, FACTOR});
    const int accepted = vn_runDialog(
        MOUSE_DIALOG,
        [](__VN_Dialog *dialog) {
            // The clamp keeps the index inside the array: a dialMousePos of 5 selects item 15.
            // Likewise each cursorShape other than 0 selects item 19.
            vn_chooseRadio(dialog, pointerPlaces, pointerPlaces[std::clamp(VN_template.dialMousePos, 0, 2)]);
            vn_chooseRadio(dialog, cursors, cursors[VN_template.cursorShape != 0]);
        },
        [](__VN_Dialog *dialog, int item) {
            if (std::count(std::begin(pointerPlaces), std::end(pointerPlaces), item))
                vn_chooseRadio(dialog, pointerPlaces, item);
            else if (std::count(std::begin(cursors), std::end(cursors), item))
                vn_chooseRadio(dialog, cursors, item);
            else if (item == BELL)
                vn_flipItem(dialog, BELL);
        },
        applyMouse);
    // Leaves on acceptance, so that the two lines below undo the bell and the speeds only after a
    // cancel.
    if (accepted)
        return VN_cursorChange(VN_CURSOR_NORMAL);
    VN_setStateItem(mouse, BELL, bell);
    speeds.putBack();
}

// ---- Automatic save ----

enum : int {
    SAVE_DIALOG = 1970,
    OK = 1,
    PLACE = 2,
    ACTIVE = 4,
    OTHER = 9,
    MINUTES = 10,
    UNIT = 11,
    EVERY = 13
};
// The first four entries belong together by index, such as item 7 and 30 minutes. OTHER, at index
// 4, has no counterpart in minutesOf, and both showAutosave and applyAutosave rely on its being
// last.
static constexpr int periods[] = {5, 6, 7, 8, OTHER}, minutesOf[] = {5, 15, 30, 60};

void vn_autosaveInit()
{
    __VN_Dialog *dialog = VN_dialogGet(SAVE_DIALOG);
    if (!dialog)
        return;
    VN_backupActive = vn_itemIsOn(dialog, ACTIVE);
    // The text is limited before it becomes seconds: 0 gives one minute, thus 60, and the largest
    // result is 32767 * 60 = 1966020.
    VN_autosaveperiode = std::clamp(VN_getTexedLong(dialog, MINUTES), 1, 32767) * 60;
    VN_autosavetime = time(nullptr);
}

// Depends only on the items ACTIVE and OTHER, so it can be called after each event. PLACE is
// always grey because it only shows a path; MINUTES and UNIT need both items on.
static void greyAutosave(__VN_Dialog *dialog)
{
    const bool active = vn_itemIsOn(dialog, ACTIVE), other = active && vn_itemIsOn(dialog, OTHER);
    VN_setStateGhost(dialog, PLACE, 1);
    VN_setStateGhost(dialog, EVERY, !active);
    for (const int item : periods)
        VN_setStateGhost(dialog, item, !active);
    for (const int item : {MINUTES, UNIT})
        VN_setStateGhost(dialog, item, !other);
}

static void showAutosave(__VN_Dialog *dialog)
{
    const VN_DbInfo *backup = VN_dbDirGetBackupDatabase(&VN_dbdir);
    VN_setTexed(dialog, PLACE, backup ? backup->path : "need-a-BACKUP-database");
    const int minutes = VN_autosaveperiode / 60;
    const auto usual = std::find(std::begin(minutesOf), std::end(minutesOf), minutes);
    // A period that isn't in the table leaves `usual` at the end, whose distance of 4 is the index
    // of OTHER. So 1800 seconds are 30 minutes, index 2, item 7, while 45 minutes select item 9
    // and are written as text below.
    vn_chooseRadio(dialog, periods, periods[usual - std::begin(minutesOf)]);
    if (usual == std::end(minutesOf))
        VN_setTexed(dialog, MINUTES, std::to_string(minutes).c_str());
    VN_setStateItem(dialog, ACTIVE, VN_backupActive);
    greyAutosave(dialog);
}

// Switching off is always possible, but switching on needs a backup database. Without one the item
// stays off and the user is told why.
static void switchAutosave(__VN_Dialog *dialog)
{
    if (vn_itemIsOn(dialog, ACTIVE) || VN_dbDirGetBackupDatabase(&VN_dbdir))
        vn_flipItem(dialog, ACTIVE);
    else
        VN_dialogRequest("A Database named BACKUP must be provided...", "Use the Database Manager to create",
                         "or access a BACKUP database", "Ok");
}

// 0: the period can't be used
static int applyAutosave(__VN_Dialog *dialog)
{
    // When saving is off, the period is neither checked nor stored, so an unusable text can't keep
    // the dialog open.
    if (!vn_itemIsOn(dialog, ACTIVE)) {
        VN_backupActive = 0;
        VN_statusDisplayMessage("AutoSave disabled.", VN_SEVERITY_MESSAGE);
        return 1;
    }
    const int period = chosen(dialog, periods);
    // OTHER is tested first because its index 4 lies beyond the end of minutesOf.
    const int minutes = periods[period] == OTHER ? VN_getTexedLong(dialog, MINUTES) : minutesOf[period];
    // The same range as in vn_autosaveInit, but here a wrong number is refused instead of clamped.
    // Nothing has been stored yet, and the 0 keeps the dialog open for a correction.
    if (minutes < 1 || minutes > 32767) {
        vn_printMessage(VN_SEVERITY_MESSAGE, "AutoSave : Invalid time period of %d.", minutes);
        return 0;
    }
    VN_backupActive = 1;
    VN_autosaveperiode = minutes * 60;
    VN_autosavetime = time(nullptr);
    vn_printMessage(VN_SEVERITY_MESSAGE, "AutoSave set to %d seconds.", VN_autosaveperiode);
    return 1;
}

void VN_dialogAutoSave()
{
    __VN_Dialog *dialog = VN_dialogOpen(SAVE_DIALOG);
    if (!dialog)
        return;
    showAutosave(dialog);
    VN_dialogDraw(dialog);
    // Ends when OK arrives and either the dialog was escaped or applyAutosave accepts the period.
    // The order of the tests matters: applyAutosave stores values and shows messages, so it must
    // run neither for other items nor after an escape.
    for (int item = 0; item != OK || !(vn_dialogEscaped || applyAutosave(dialog));) {
        item = VN_dialogGetEvent(dialog);
        if (std::count(std::begin(periods), std::end(periods), item))
            vn_chooseRadio(dialog, periods, item);
        else if (item == ACTIVE)
            switchAutosave(dialog);
        greyAutosave(dialog);
    }
    VN_dialogClose(dialog);
}

// ---- Animation ----

void VN_dialogAnimationPref()
{
    VN_AnimSettings &settings = VN_glbAnim;
    // Rows with the same target form one choice, and the last number is what the row's item stands
    // for: item 4 means confirmKeyEdit 1, item 5 means 0. For highlightKey the order is the other
    // way round.
    const vn_RecordField fields[] = {{4, &settings.confirmKeyEdit, VN_CHOICE, 1},
                                     {5, &settings.confirmKeyEdit, VN_CHOICE, 0},
                                     {7, &settings.highlightKey, VN_CHOICE, 0},
                                     {8, &settings.highlightKey, VN_CHOICE, 1},
                                     {9, &settings.keyTolerance},
                                     {11, &settings.fcvInterp, VN_CHOICE, VN_INTERP_CONSTANT},
                                     {12, &settings.fcvInterp, VN_CHOICE, VN_INTERP_LINEAR},
                                     {13, &settings.fcvInterp, VN_CHOICE, VN_INTERP_SPLINE},
                                     {16, &settings.fcvInterp, VN_CHOICE, VN_INTERP_FLAT},
                                     {17, &settings.fcvInterp, VN_CHOICE, VN_INTERP_PLATEAU}};
    // The fields point straight into VN_glbAnim, so the tolerance is corrected after an accepted
    // dialog: -0.5 becomes 0.
    if (vn_runRecordDialog(1527, fields))
        settings.keyTolerance = std::max(settings.keyTolerance, 0.0f);
}
