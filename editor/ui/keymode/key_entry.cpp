// The dialog for choosing a key combination: it has a button for each key, and up to four can be on.

#include "editor/ui/keymode/keys.h"

#include <algorithm>
#include <iterator>
#include <stdlib.h>
#include <string.h>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/system/event.h"
#include "dialogs/key_entry.h"
#include "editor/ui/dialog.h"
#include "platform/gl/devices.h"
#include "platform/gl/no_input.h"

using namespace gl;

namespace
{
using enum dialogs::key_entry::Item;

// Lets the user put together a key combination by clicking buttons or typing, and returns it with
// its text. vn_getKeyDialog opens the dialog, builds a KeyEntry, runs its event loop and reads the
// result before closing, because text() takes the labels from the dialog's buttons. The shared
// state is pressedItems, the buttons that are on; toggle changes it and brings the buttons, the
// ghosting and the displayed text into line. After each change by the user, showConflict compares
// the combination with the quick keys and the modes.
class KeyEntry
{
  public:
    KeyEntry(__VN_Dialog *dialog, const std::string &title, bool isForQuickKey,
             const _VN_supraKeysequence &keys);
    int run();

    _VN_supraKeysequence keys() const;
    std::string text() const;

  private:
    void toggle(int item);
    void showConflict();
    bool isOn(int item) const
    {
        return std::find(pressedItems.begin(), pressedItems.end(), item) != pressedItems.end();
    }

    __VN_Dialog *dialog;
    std::string title;
    bool forQuickKey;
    std::vector<int> pressedItems; // items, in ascending order
};

} // namespace

// The keys of the buttons, from item FIRST_KEY on. Arrows, Escape, Return and Backspace are reserved for the program.
static constexpr int buttonKeys[] = {
    LEFTCTRLKEY, LEFTALTKEY, LEFTSHIFTKEY, AKEY,         BKEY,        CKEY,          DKEY,    EKEY,
    FKEY,        GKEY,       HKEY,         IKEY,         JKEY,        KKEY,          LKEY,    MKEY,
    NKEY,        OKEY,       PKEY,         QKEY,         RKEY,        SKEY,          TKEY,    UKEY,
    VKEY,        WKEY,       XKEY,         YKEY,         ZKEY,        ONEKEY,        TWOKEY,  THREEKEY,
    FOURKEY,     FIVEKEY,    SIXKEY,       SEVENKEY,     EIGHTKEY,    NINEKEY,       ZEROKEY, F1KEY,
    F2KEY,       F3KEY,      F4KEY,        F5KEY,        F6KEY,       F7KEY,         F8KEY,   F9KEY,
    F10KEY,      F11KEY,     F12KEY,       RIGHTCTRLKEY, RIGHTALTKEY, RIGHTSHIFTKEY, SPACEKEY};
// The table has 55 keys, so with LAST_KEY at 59 the first item is 5: item 5 is the left Ctrl key
// and item 59 the space bar.
static constexpr int LAST_KEY = FIRST_KEY + static_cast<int>(std::size(buttonKeys)) - 1;
// Stops the build if the table grows or shrinks, as its entries must match the dialog's buttons
// one to one.
static_assert(LAST_KEY == 59);

// Returns -1 for a key without a button, such as the -1 that fills the unused places of a
// sequence.
static int itemOfKey(int key)
{
    const auto *match = std::find(std::begin(buttonKeys), std::end(buttonKeys), key);
    return match != std::end(buttonKeys) ? FIRST_KEY + static_cast<int>(match - buttonKeys) : -1;
}

static bool isAlt(int item)
{
    return item == itemOfKey(LEFTALTKEY) || item == itemOfKey(RIGHTALTKEY);
}

// Relies on F1KEY to F12KEY standing together in buttonKeys, where they are items 44 to 55. A key
// put between them would count as a function key.
static bool isFunctionKey(int item)
{
    return item >= itemOfKey(F1KEY) && item <= itemOfKey(F12KEY);
}

// ---- Conflicts with other keys ----

static const char *quickKeyWith(const _VN_supraKeysequence &keys)
{
    // Searches from the end, so if several quick keys share the keys, the one with the highest
    // index is named.
    for (int key = vn_quickKeyCount() - 1; key >= 0; --key)
        if (vn_areSameKeys(vn_quickKey(key)->keys, keys))
            return vn_quickKey(key)->description;
    return nullptr;
}

static const char *modeWith(const _VN_supraKeysequence &keys)
{
    const VN_HeldMode *modes = VN_getSupraKeyStruct();
    // The test of modes sits in the loop condition, so without a table the loop is skipped and the
    // result is null.
    for (int mode = VN_KEYMODE_COLORBOX; modes && mode < VN_KEYMODE_COUNT; ++mode)
        for (const _VN_supraKeysequence &sequence : modes[mode].sequences)
            if (vn_areSameKeys(sequence, keys))
                return modes[mode].description;
    return nullptr;
}

void KeyEntry::showConflict()
{
    const _VN_supraKeysequence chosen = keys();
    std::string line;
    if (!pressedItems.empty()) {
        // A quick key is reported before a mode with the same keys. A mode whose description
        // equals the title is the one being edited, so meeting its own keys gives no warning.
        if (const char *quickKey = quickKeyWith(chosen))
            line = std::string(forQuickKey ? "WARNING: Added to : " : "WARNING: Covered by : ") + quickKey;
        else if (const char *mode = modeWith(chosen); mode && title != mode)
            line = std::string("WARNING: Conflicts with : ") + mode;
    }
    // Set even when the line is empty, which removes the warning for the previous combination.
    VN_setItemTitle(dialog, WARNING, line.c_str());
}

// ---- Choosing ----

_VN_supraKeysequence KeyEntry::keys() const
{
    // Places that aren't filled keep -1: A and B give {AKEY, BKEY, -1, -1}.
    _VN_supraKeysequence chosen = vn_noKeys;
    for (size_t i = 0; i < pressedItems.size(); ++i)
        chosen.keys[i] = buttonKeys[pressedItems[i] - FIRST_KEY];
    return chosen;
}

std::string KeyEntry::text() const
{
    std::string labels;
    for (const int item : pressedItems) {
        // The caller owns the label and frees it. A null label adds an empty text, and free
        // accepts null.
        char *label = nullptr;
        VN_getItemTitle(dialog, item, &label);
        labels += (labels.empty() ? "" : " + ") + std::string(label ? label : "");
        free(label);
    }
    return labels;
}

// The desktop uses Alt with function keys, so they can't be combined.
void KeyEntry::toggle(int item)
{
    if (isOn(item)) {
        std::erase(pressedItems, item);
    } else if (pressedItems.size() < VN_KEYS_OF_SEQUENCE) {
        pressedItems.push_back(item);
        // Sorting makes the keys and the text independent of the order of pressing: B then A also
        // gives "A + B", if the buttons are labelled so.
        std::sort(pressedItems.begin(), pressedItems.end());
    }
    // Taken from pressedItems rather than flipped, because a fifth key is refused above and its
    // button has to go off again.
    VN_setStateItem(dialog, item, isOn(item));

    const bool hasAlt = std::any_of(pressedItems.begin(), pressedItems.end(), isAlt);
    const bool hasFunctionKey = std::any_of(pressedItems.begin(), pressedItems.end(), isFunctionKey);
    for (int other = FIRST_KEY; other <= LAST_KEY; ++other) {
        // With an Alt key on, F1 to F12 are ghosted; with F5 on, both Alt buttons are. As run
        // ignores ghosted items, the user can't bring the two kinds together.
        const bool ghosted = isAlt(other) ? hasFunctionKey : isFunctionKey(other) && hasAlt;
        if (ghosted != (VN_getStateGhost(dialog, other) == VN_STATE_GHOSTED))
            VN_setStateGhost(dialog, other, ghosted);
    }
    for (const int button : {OK, OK_AND_SAVE})
        VN_setStateGhost(dialog, button, pressedItems.empty());
    VN_setItemTitle(dialog, CHOSEN_KEYS, ("To: " + text()).c_str());
}

KeyEntry::KeyEntry(__VN_Dialog *dialog, const std::string &title, bool isForQuickKey,
                   const _VN_supraKeysequence &keys)
    : dialog(dialog), title(title), forQuickKey(isForQuickKey)
{
    VN_setItemTitle(dialog, TITLE, title.c_str());
    VN_setItemTitle(dialog, CHOSEN_KEYS, "To:");
    // Stays empty until the user changes something, since the constructor doesn't call
    // showConflict.
    VN_setItemTitle(dialog, WARNING, "");
    for (int item = FIRST_KEY; item <= LAST_KEY; ++item) {
        VN_setStateItem(dialog, item, 0);
        VN_setStateGhost(dialog, item, 0);
    }
    // Needed here because toggle, which otherwise sets these two, isn't called when the given
    // sequence is empty.
    for (const int button : {OK, OK_AND_SAVE})
        VN_setStateGhost(dialog, button, 1);
    // The -1 fillers have no item and are skipped. Without the isOn test, a key listed twice would
    // be switched off again by its second toggle.
    for (const int key : keys.keys)
        if (const int item = itemOfKey(key); item != -1 && !isOn(item))
            toggle(item);
}

int KeyEntry::run()
{
    VN_dialogDraw(dialog);
    while (const VN_Event *event = VN_dialogHandleEvent(dialog)) {
        int item = event->code;
        if (event->type == VN_EVENT_DIALOG_NONE)
            item = item == -1 ? itemOfKey(event->value) : -1; // a typed key; presses of a button are ignored
        else if (item == OK || item == CANCEL || item == OK_AND_SAVE)
            return item;
        // Rejects the -1 from above and items that aren't key buttons. A typed key is held to the
        // same ghosting as a click.
        if (item < FIRST_KEY || item > LAST_KEY || VN_getStateGhost(dialog, item) == VN_STATE_GHOSTED)
            continue;
        toggle(item);
        showConflict();
    }
    // Reached when the events end without a button; it counts as cancelling.
    return CANCEL;
}

// Writes *keys and *text whichever button ended the dialog, so callers must check for CANCEL
// before using them. If the dialog can't be opened, both stay untouched.
int vn_getKeyDialog(const std::string &title, _VN_supraKeysequence *keys, std::string *text, bool forQuickKey)
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return 0;

    KeyEntry entry(dialog, title, forQuickKey, *keys);
    const int item = entry.run();
    *keys = entry.keys();
    *text = entry.text();
    VN_dialogClose(dialog);
    return item;
}
