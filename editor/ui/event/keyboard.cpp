/*
 * Turns key presses and releases into held-key modes, quick keys, choices by letter and input for
 * dialogs. vn_keyDown first works out which keys were held when the press came, then lets the
 * longer match of quick key and mode win, and tries letters with Alt or Ctrl last; vn_keyUp ends
 * the mode. Key combinations are passed around as four devices in the order of modeKeys, filled up
 * with -1. Auto-repeat is off while modes are in use and comes back while a dialog takes text.
 * Results are left in VN_activeEvent, which the callers share.
 */
#include "editor/ui/event/keyboard.h"

#include <algorithm>
#include <ctype.h>
#include <set>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/dialog/menu.h"
#include "core/system/event.h"
#include "core/system/log.h"
#include "core/system/process.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "editor/ui/message_field.h"
#include "platform/gl/gl.h"
#include "platform/gl/input.h"
#include "platform/gl/text_keys.h"
#include "platform/gl/waiting.h"
#include "platform/gl/wheel.h"

using namespace gl;

// The keys of held-key modes. Key combinations are stored in this order, in memory and in the users' key files.
static constexpr int modeKeys[] = {
    SPACEKEY,   ZKEY,         DKEY,          BACKSPACEKEY, SKEY,         IKEY,          TKEY,
    MKEY,       LEFTSHIFTKEY, RIGHTSHIFTKEY, RKEY,         UKEY,         OKEY,          PKEY,
    AKEY,       FKEY,         RETKEY,        ESCKEY,       LEFTARROWKEY, RIGHTARROWKEY, DOWNARROWKEY,
    UPARROWKEY, RIGHTALTKEY,  LEFTALTKEY,    F1KEY,        F1KEY + 1,    F1KEY + 2,     F1KEY + 3,
    F1KEY + 4,  F1KEY + 5,    XKEY,          CKEY,         VKEY,         ONEKEY,        TWOKEY,
    THREEKEY,   FOURKEY,      FIVEKEY,       SIXKEY,       SEVENKEY,     EIGHTKEY,      NINEKEY,
    ZEROKEY,    LEFTCTRLKEY,  RIGHTCTRLKEY,  YKEY,         GKEY,         BKEY,          EKEY,
    HKEY,       JKEY,         KKEY,          LKEY,         NKEY,         QKEY,          WKEY,
    F8KEY,      F9KEY,        F10KEY,        F11KEY,       F12KEY,       F7KEY,
};

// Additional keys for dialogs: text keys and the mouse wheel
static constexpr int textKeys[] = {
    PAD0,           PAD1,
    PAD2,           PAD3,
    PAD4,           PAD5,
    PAD6,           PAD7,
    PAD8,           PAD9,
    TABKEY,         DELKEY,
    PERIODKEY,      SEMICOLONKEY,
    CAPSLOCKKEY,    MINUSKEY,
    EQUALKEY,       VIRGULEKEY,
    PADENTER,       ACCENTGRAVEKEY,
    LEFTBRACKETKEY, RIGHTBRACKETKEY,
    BACKSLASHKEY,   COMMAKEY,
    QUOTEKEY,       PADVIRGULEKEY,
    PADASTERKEY,    PADPLUSKEY,
    PADMINUS,       PADPERIOD,
    HOMEKEY,        ENDKEY,
    WHEELUP,        WHEELDOWN,
};

// findHeldKeys gets from the present state of the keys to an earlier one by undoing queue entries,
// so each key of a mode has to be queued here.
void vn_qdeviceSupraMode()
{
    for (int key : modeKeys)
        qdevice(key);
}

void VN_unqdeviceSupraMode()
{
    for (int key : modeKeys)
        unqdevice(key);
}

// Dialogs want auto-repeat for typing. No key of textKeys is also in modeKeys, so
// VN_unqueueKeyboard can remove them without disturbing the held-key modes.
void VN_queueKeyboard()
{
    vn_restoreRepeat();
    for (int key : textKeys)
        qdevice(key);
}

void VN_unqueueKeyboard()
{
    vn_disableRepeat();
    for (int key : textKeys)
        unqdevice(key);
}

// Finds the keys that were held when the next entry of the queue came: if the program was busy, many entries may wait.
// The keys of a combination go down, and up, one after the other, so further keys that follow at once in the same
// direction count too. `direction`: 1 down, 0 up.
static void findHeldKeys(int keys[4], int pressed, int direction)
{
    std::set<int> held; // the present state; the entries are undone below
    for (int key : modeKeys)
        if (getbutton(key))
            held.insert(key);

    const std::vector<QueueEntry> entries = waiting();
    const auto isAnotherKey = [direction](const QueueEntry &entry) {
        return entry.value == direction && std::ranges::find(modeKeys, entry.device) != std::end(modeKeys);
    };
    // Entries before `first` belong to the same combination and stay in effect; those from `first`
    // on are undone, the newest first. Example: Z was pressed, X down, Z up and X up are waiting,
    // and nothing is held now. X down is kept, undoing X up and Z up puts both keys back, and the
    // result is Z, X, -1, -1.
    const auto first = std::ranges::find_if_not(entries, isAnotherKey);
    for (auto entry = entries.end(); entry != first;) {
        --entry;
        if (entry->value)
            held.erase(entry->device);
        else
            held.insert(entry->device);
    }

    held.insert(pressed); // even if it was released at once
    int count = 0;
    // Going through modeKeys gives the fixed order and also drops other devices that the undoing
    // put into the set. Of more than four held keys, the first four in this order count.
    for (int key : modeKeys)
        if (count < 4 && held.contains(key))
            keys[count++] = key;
    while (count < 4)
        keys[count++] = -1;
}

void vn_getKeySequence(int keys[4])
{
    // No key is being pressed here, and -1 is never copied since it isn't in modeKeys. With
    // direction 0, releases that follow at once count as done already.
    findHeldKeys(keys, /*pressed=*/-1, /*direction=*/0);
}

bool vn_heldModeWaits()
{
    const std::vector<QueueEntry> entries = waiting();
    if (entries.empty() || !entries[0].value ||
        std::ranges::find(modeKeys, entries[0].device) == std::end(modeKeys))
        return false;
    int keys[4];
    // The waiting press is itself the first entry that findHeldKeys keeps, so it isn't undone.
    // Nothing is taken from the queue here.
    findHeldKeys(keys, entries[0].device, /*direction=*/1);
    return vn_heldModeOfKeys(entries[0].device, keys) != VN_KEYMODE_NIL;
}

// ---- Auto-repeat, which would enter and leave modes again and again

static short userRepeat[2];
static bool userRepeatKnown = false;

void vn_disableRepeat()
{
    // The user's setting is read before it is overwritten, and not again once it is known: a later
    // call would store the zeros set below as the user's choice.
    if (!userRepeatKnown)
        userRepeatKnown =
            qcontrol(QC_GETKEYWARP, /*inCount=*/0, /*in=*/nullptr, /*outCount=*/2, userRepeat) >= 0;
    const short off[2] = {0, 0};
    qcontrol(QC_SETKEYWARP, /*inCount=*/2, off, /*outCount=*/0, /*out=*/nullptr);
}

void vn_restoreRepeat()
{
    if (userRepeatKnown)
        qcontrol(QC_SETKEYWARP, /*inCount=*/2, userRepeat, /*outCount=*/0, /*out=*/nullptr);
}

void vn_resetKeyboard()
{
    vn_restoreRepeat();
}

// ---- Characters

void VN_keyboardToCar(int key, int shift, int caps, char *character)
{
    const Key *keyRecord = keyOfDevice(key);
    // Caps lock affects letters alone: with it, the key 1 still gives 1, while shift gives its
    // shifted character. Shift and caps lock together don't cancel each other. Unknown and
    // unprintable keys become a question mark.
    const bool upper = shift || (caps && keyRecord && isalpha(keyRecord->plain));
    *character = !keyRecord || !isprint(keyRecord->plain) ? '?'
                 : upper                                  ? keyRecord->shifted
                                                          : keyRecord->plain;
}

int vn_keyboardChar(int device, int character)
{
    VN_activeEvent->type = VN_EVENT_NONE;
    const int window = winget();
    if (!VN_dialogActive || window == VN_sysid)
        return 1;

    __VN_Dialog *dialog = vn_fndDialogActive(window);
    // Items are numbered from 1 but `active` counts from 0. Without a default button, active 2
    // therefore gives code 3.
    if (dialog && vn_dialogHandleKeyDown(dialog, device, character, VN_activeDialEvent))
        VN_activeDialEvent->code = dialog->defaultItem > 0 ? dialog->defaultItem : dialog->active + 1;
    return 1;
}

// ---- Quick keys with the same keys

static int pendingQuickKey = -1, currentQuickKey = -1;

int VN_getCurrentSwiftKey()
{
    return currentQuickKey;
}

bool vn_quickKeyWaits()
{
    return pendingQuickKey >= 0;
}

void vn_quickKeyForget()
{
    pendingQuickKey = -1;
}

// Call this only while vn_quickKeyWaits is true, since the pending row supplies the keys. The
// search goes on behind that row: after row 4 it may find row 9, and the next call starts at 10.
// When nothing more is found, both indices become -1 and the event stays empty.
void vn_quickKeyNext()
{
    int keys[4], count;
    for (int index = 0; index < 4; ++index)
        keys[index] = VN_getQuickKeySequence(pendingQuickKey, index);
    const int next = vn_findDirectKey(/*pressed=*/0, keys, &count, pendingQuickKey + 1);
    *VN_activeEvent = {};
    if (next > pendingQuickKey)
        VN_handleDirectKey(next);
    pendingQuickKey = currentQuickKey = next > pendingQuickKey ? next : -1;
}

// ---- Keys

static VN_mnemonicsTypes mnemonicType = VN_MNEMONIC_NONE;

void vn_setMnemonicMode(int type)
{
    mnemonicType = VN_mnemonicsTypes(type);
}

static void hideColourBox()
{
    if (VN_canvasMask & COLOUR_BOX_SHOWN)
        vn_colorBoxHide();
}

// The keys of a combination never go down at exactly the same moment.
static void waitForOtherKeys()
{
    // Without this pause, findHeldKeys could run before the other keys have reached the queue, and
    // would take a combination for a single key.
    VN_pause(0.03f);
}

static bool chooseByLetter(int device)
{
    VN_Group *group = nullptr;
    VN_Control *control = nullptr;
    int part = 0;
    // A letter that matches nothing still counts as handled. A group may be found without a
    // control, hence the -1 in the log.
    if (!vn_groupMnemonicFindIt(VN_activeCanvas, device, mnemonicType, &group, &control, &part) || !group)
        return true;
    VN_log(VN_LOGTYPE_USER, "[%d,%d] Mnemonic", group->id, control ? control->id : -1);
    return vn_controlChoose(group, control, part, device);
}

int vn_keyDown(int device)
{
    // Escape takes effect on release, in vn_keyUp, so the press starts no mode and no quick key.
    if (device == ESCKEY) {
        vn_statusNoteInput();
        return 0;
    }
    waitForOtherKeys();

    int keys[4], modeLength = 0, quickLength = 0;
    findHeldKeys(keys, device, /*direction=*/1);
    const VN_TSupraMode mode = vn_findCurrentMode(device, keys, &modeLength);
    currentQuickKey = vn_findDirectKey(device, keys, &quickLength, /*first=*/0);
    // Auto-repeat of a held key: messages of clicks stay
    const bool isRepeated = mode && mode == VN_supraMode;
    if (!isRepeated)
        vn_statusNoteInput();
    // The old mode has to end before a quick key runs or another mode begins. Auto-repeat finds
    // the same mode and leaves it alone.
    if (mode != VN_supraMode)
        vn_leaveSupraMode(VN_supraMode);

    // The match with more keys wins, and a tie goes to the quick key: two keys against a mode of
    // one run the quick key, one against two enters the mode.
    if (currentQuickKey >= 0 && quickLength >= modeLength) {
        pendingQuickKey = currentQuickKey;
        VN_handleDirectKey(currentQuickKey);
        return 1;
    }
    // Otherwise vn_quickKeyNext would go on with the rows of an earlier combination.
    pendingQuickKey = -1;
    if (mode) {
        VN_supraMode = mode;
        vn_enterSupraMode(mode, isRepeated);
        return 1;
    }

    // Alt is asked first, so it wins if Ctrl is held too.
    mnemonicType = getbutton(LEFTALTKEY) || getbutton(RIGHTALTKEY)     ? VN_MNEMONIC_ALT
                   : getbutton(LEFTCTRLKEY) || getbutton(RIGHTCTRLKEY) ? VN_MNEMONIC_CTRL
                                                                       : VN_MNEMONIC_NONE;
    hideColourBox();
    return mnemonicType ? chooseByLetter(device) : 1;
}

int vn_keyUp(int device)
{
    hideColourBox();
    if (device == LEFTALTKEY || device == RIGHTALTKEY || device == LEFTCTRLKEY || device == RIGHTCTRLKEY)
        mnemonicType = VN_MNEMONIC_NONE;
    waitForOtherKeys();
    vn_deactivateSupraMode(VN_supraMode);
    if (device == ESCKEY) {
        VN_activeEvent->type = VN_EVENT_FASTKEY;
        VN_activeEvent->code = VN_KEYMODE_ESCAPEMODE;
        VN_activeEvent->x = getvaluator(MOUSEX);
    }
    return 1;
}
