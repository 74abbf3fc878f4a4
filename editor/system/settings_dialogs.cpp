// The dialogs for the user's settings. Their default values are in the definitions of the dialogs.

#include "editor/system/settings_dialogs.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <string>
#include <time.h>

#include "core/anim/fcurve.h"
#include "core/database/autosave.h"
#include "core/database/dbdir.h"
#include "core/database/settings.h"
#include "core/dialog/dialog.h"
#include "core/system/errors.h"
#include "core/system/hardware.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "dialogs/animation_preferences.h"
#include "dialogs/auto_save.h"
#include "dialogs/mouse_preferences.h"
#include "editor/system/hardware.h"
#include "editor/system/mouse_settings.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/status.h"

// ---- Mouse ----

static const auto mouseFields = [] {
    using enum dialogs::mouse_preferences::Item;
    // Items with VN_CHOICE that share a variable form one choice, and the last number is the value
    // that the item stands for. Startup and the dialog use the same table, so both cover the same
    // items.
    return std::to_array<vn_RecordField>(
        {{THRESHOLD, &vn_mouse.threshold},
         {MULTIPLIER, &vn_mouse.factor},
         {LEAVE_POINTER, &vn_mouse.dialogJump, VN_CHOICE, VN_POINTER_STAYS},
         {TO_DEFAULT_BUTTON, &vn_mouse.dialogJump, VN_CHOICE, VN_POINTER_TO_BUTTON},
         {TO_DIALOG_CENTRE, &vn_mouse.dialogJump, VN_CHOICE, VN_POINTER_TO_CENTRE},
         {BELL, &vn_mouse.bell},
         {ARROW, &vn_mouse.largeArrow, VN_CHOICE, 0},
         {LARGE_ARROW, &vn_mouse.largeArrow, VN_CHOICE, 1}});
}();

void vn_mouseInit()
{
    // Must run before vn_useMouseSettings below, which replaces the speed that is kept here.
    VN_mouseWarpGet(&VN_oldmouse1, &VN_oldmouse2);
    __VN_Dialog *dialog = VN_dialogGet(dialogs::mouse_preferences::DIALOG);
    if (!dialog)
        return;
    vn_recordStore(dialog, mouseFields);
    // Must follow vn_recordStore, which fills in the values tested here. Both have to be 1: a
    // threshold of 1 with a factor of 2 stays as it is.
    if (vn_mouse.threshold == 1 && vn_mouse.factor == 1 && VN_screenRes == VN_SCREEN_LARGE)
        vn_mouse.threshold = vn_mouse.factor = 3; // distances are longer on a large screen
    vn_useMouseSettings(/*speedToo=*/true);
}

void vn_dialogMouseWarp()
{
    if (!vn_runRecordDialog(dialogs::mouse_preferences::DIALOG, mouseFields))
        return;
    vn_useMouseSettings(/*speedToo=*/true);
    // vn_useMouseSettings handles speed and bell but not largeArrow, so the cursor is set
    // separately.
    VN_cursorChange(VN_CURSOR_NORMAL);
}

// ---- Automatic save ----

using enum dialogs::auto_save::Item;
// Parallel arrays: periods[i] lasts minutesOf[i] minutes. OTHER has no minutes and must stay last,
// as showAutosave uses the index just past minutesOf to find it.
static constexpr int periods[] = {EVERY_5, EVERY_15, EVERY_30, EVERY_60, OTHER},
                     minutesOf[] = {5, 15, 30, 60};
// Also keeps the period in seconds within an int: 32767 * 60 is 1966020.
static constexpr int MOST_MINUTES = 32767;

// Returns the index of the chosen period; 0 if none is chosen.
static int chosenPeriod(__VN_Dialog *dialog)
{
    // With no item on, the result 0 means EVERY_5, so callers always get a valid index.
    const auto on = std::find_if(std::begin(periods), std::end(periods),
                                 [=](int item) { return vn_itemIsOn(dialog, item); });
    return on == std::end(periods) ? 0 : int(on - std::begin(periods));
}

void vn_autosaveInit()
{
    __VN_Dialog *dialog = VN_dialogGet(dialogs::auto_save::DIALOG);
    if (!dialog)
        return;
    VN_backupActive = vn_itemIsOn(dialog, ACTIVE);
    // The field holds minutes, the variable seconds: 15 becomes 900, and 0 is raised to one
    // minute, so 60.
    VN_autosaveperiode = std::clamp(VN_getTexedLong(dialog, MINUTES), 1, MOST_MINUTES) * 60;
    VN_autosavetime = time(nullptr);
}

static void greyAutosave(__VN_Dialog *dialog)
{
    // The minutes can be edited only if automatic saving is on and OTHER is chosen. PLACE stays
    // grey in every state, as it just shows a path.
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
    // 900 seconds are 15 minutes, found at index 1, which selects EVERY_15. 1200 seconds are 20
    // minutes, which isn't found: the index is then 4, which selects OTHER, and the field gets 20.
    const auto usual = std::find(std::begin(minutesOf), std::end(minutesOf), minutes);
    vn_chooseRadio(dialog, periods, periods[usual - std::begin(minutesOf)]);
    if (usual == std::end(minutesOf))
        VN_setTexed(dialog, MINUTES, std::to_string(minutes).c_str());
    VN_setStateItem(dialog, ACTIVE, VN_backupActive);
    greyAutosave(dialog);
}

static void switchAutosave(__VN_Dialog *dialog)
{
    // Switching off is always possible, but switching on needs a backup database. Otherwise the
    // item stays off and the user is told why.
    if (vn_itemIsOn(dialog, ACTIVE) || VN_dbDirGetBackupDatabase(&VN_dbdir))
        vn_flipItem(dialog, ACTIVE);
    else
        VN_dialogRequest("A Database named BACKUP must be provided...", "Use the Database Manager to create",
                         "or access a BACKUP database", "Ok");
}

// Returns false if the period is invalid.
static bool applyAutosave(__VN_Dialog *dialog)
{
    // When switched off, the period is neither checked nor changed, so an invalid number in the
    // field doesn't keep the dialog open.
    if (!vn_itemIsOn(dialog, ACTIVE)) {
        VN_backupActive = 0;
        VN_statusDisplayMessage("AutoSave disabled.", VN_SEVERITY_MESSAGE);
        return true;
    }
    const int period = chosenPeriod(dialog);
    // OTHER must be tested first, as its index lies past the end of minutesOf.
    const int minutes = periods[period] == OTHER ? VN_getTexedLong(dialog, MINUTES) : minutesOf[period];
    // Rejects what vn_autosaveInit would clamp, before any setting has changed, so the user can
    // correct the number.
    if (minutes < 1 || minutes > MOST_MINUTES) {
        vn_printMessage(VN_SEVERITY_MESSAGE, "AutoSave : Invalid time period of %d.", minutes);
        return false;
    }
    VN_backupActive = 1;
    VN_autosaveperiode = minutes * 60;
    VN_autosavetime = time(nullptr);
    vn_printMessage(VN_SEVERITY_MESSAGE, "AutoSave set to %d seconds.", VN_autosaveperiode);
    return true;
}

void VN_dialogAutoSave()
{
    __VN_Dialog *dialog = VN_dialogOpen(dialogs::auto_save::DIALOG);
    if (!dialog)
        return;
    showAutosave(dialog);
    VN_dialogDraw(dialog);
    // Ends once OK arrives and either the dialog was escaped or the settings were accepted.
    // vn_dialogEscaped is tested first so that an escaped dialog applies nothing. With ACTIVE on
    // and 0 minutes under OTHER, applyAutosave returns false and the loop waits for the next
    // event.
    for (int item = 0; item != OK || !(vn_dialogEscaped || applyAutosave(dialog));) {
        item = VN_dialogGetEvent(dialog);
        if (std::count(std::begin(periods), std::end(periods), item))
            vn_chooseRadio(dialog, periods, item);
        else if (item == ACTIVE)
            switchAutosave(dialog);
        // Runs after each event, as a change of ACTIVE or of the period changes which items are
        // grey.
        greyAutosave(dialog);
    }
    VN_dialogClose(dialog);
}

// ---- Animation ----

void VN_dialogAnimationPref()
{
    using enum dialogs::animation_preferences::Item;
    VN_AnimSettings &settings = VN_glbAnim;
    const vn_RecordField fields[] = {{CONFIRM, &settings.confirmKeyEdit, VN_CHOICE, 1},
                                     {NO_CONFIRMATION, &settings.confirmKeyEdit, VN_CHOICE, 0},
                                     {NO_HIGHLIGHT, &settings.highlightKey, VN_CHOICE, 0},
                                     {HIGHLIGHT, &settings.highlightKey, VN_CHOICE, 1},
                                     {TOLERANCE, &settings.keyTolerance},
                                     {CONSTANT, &settings.fcvInterp, VN_CHOICE, VN_INTERP_CONSTANT},
                                     {LINEAR, &settings.fcvInterp, VN_CHOICE, VN_INTERP_LINEAR},
                                     {SPLINE, &settings.fcvInterp, VN_CHOICE, VN_INTERP_SPLINE},
                                     {SLOPE_ZERO, &settings.fcvInterp, VN_CHOICE, VN_INTERP_FLAT},
                                     {PLATEAU, &settings.fcvInterp, VN_CHOICE, VN_INTERP_PLATEAU}};
    // If the dialog is accepted, a negative tolerance such as -0.5 becomes 0.
    if (vn_runRecordDialog(DIALOG, fields))
        settings.keyTolerance = std::max(settings.keyTolerance, 0.0f);
}
