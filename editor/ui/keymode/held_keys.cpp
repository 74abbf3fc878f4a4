// The keys that switch held-key modes on: the user's settings and the factory settings. modes.cpp defines what the
// modes do.

#include "editor/ui/keymode/keys.h"

#include <algorithm>
#include <array>
#include <stdio.h>
#include <string.h>

#include "editor/ui/canvas/groups.h"
#include "editor/ui/menu/commands.h"
#include "platform/gl/gl.h"

using namespace gl;

// A flag and not a counter: after two calls of VN_SupraKeyDisable, a single VN_SupraKeyEnable
// switches the modes on again.
int32_t vn_supraDisabled = 0;

namespace
{

// One row of the factory settings, which makeFactoryTable turns into a VN_HeldMode. It has room
// for two alternative key sequences, and a row may leave out the second. Rows such as MANIP1 give
// second keys without a text: those keys work, but their description is empty.
struct FactoryMode {
    const char *token;
    const char *description;
    int litGroup, side; // VN_PanelGroup: the panel group that is lit
    _VN_supraKeysequence keys;
    const char *text;
    _VN_supraKeysequence otherKeys = vn_noKeys;
    const char *otherText = "";
};

// Writes -1 into the unused places. If they were left out of the initializer they would be 0, and
// vn_sequenceLength would count them as keys.
constexpr _VN_supraKeysequence key(int first, int second = -1)
{
    return {{first, second, -1, -1}};
}

} // namespace

// In the order of VN_TSupraMode
static const FactoryMode factoryModes[] = {
    {"", "NIL MODE", -1, 0, vn_noKeys, ""},
    {"", "Color Box", -1, 0, vn_noKeys, ""},
    {"SELECT", "Toggle Rectangular Select", VN_GROUP_SELECT, 1, key(SPACEKEY), "Space"},
    {"DELETE", "Delete Object", VN_GROUP_DELETE, 0, key(BACKSPACEKEY), "BackSpace"},
    {"COPY", "Duplicate", VN_GROUP_DUPLICATE, 0, key(DKEY), "d"},
    {"ZOOM", "Zoom", -1, 0, key(ZKEY), "z"},
    {"RECTANGULAR_SELECT", "Rectangular Select", VN_GROUP_SELECT, 1, key(SPACEKEY, LEFTCTRLKEY),
     "Space + Left Ctrl"},
    {"RECTANGULAR_UNSELECT", "Rectangular Unselect", VN_GROUP_SELECT, 1, key(SPACEKEY, RIGHTCTRLKEY),
     "Space + Right Ctrl"},
    {"RECTANGULAR_ZOOM", "Rectangular Zoom", -1, 0, key(LEFTSHIFTKEY, ZKEY), "Left Shift + z"},
    {"TAG", "Rectangular Tag", VN_GROUP_TAG, 0, key(TKEY), "t"},
    {"SLOPE", "Fkey Slope", VN_GROUP_CURVE_EDIT, 0, key(SKEY), "s"},
    {"INTERPOLATION", "Fkey Interpolation", VN_GROUP_CURVE_EDIT, 0, key(IKEY), "i"},
    {"MOVE", "Move Point", VN_GROUP_POINT, 0, key(MKEY), "m"},
    {"REFRESH_SCENE", "Refresh Scene", -1, 0, key(RKEY), "r"},
    {"REFRESH_ALL", "Refresh Lumacast Windows", -1, 0, key(RKEY, LEFTSHIFTKEY), "Left Shift + r",
     key(RKEY, RIGHTSHIFTKEY), "Right Shift + r"},
    {"NEXTFRAME", "Next Frame", -1, 0, key(RIGHTARROWKEY), "Right Arrow"},
    {"PREVIOUSFRAME", "Previous Frame", -1, 0, key(LEFTARROWKEY), "Left Arrow"},
    {"FIRSTFRAME", "First Frame", -1, 0, key(UPARROWKEY), "Up Arrow"},
    {"LASTFRAME", "Last Frame", -1, 0, key(DOWNARROWKEY), "Down Arrow"},
    {"HISTORY", "Undo Mode", -1, 0, key(UKEY), "u"},
    {"ORBIT", "Orbit Mode", VN_GROUP_CAMERA, 0, key(OKEY), "o"},
    {"DOLLY", "Dolly Mode", VN_GROUP_CAMERA, 0, key(PKEY), "p"},
    {"SELECTBYNAME", "Select by Name", -1, 0, key(RETKEY), "Return"},
    {"FRAMESELECTION", "Frame Selection (Single Window)", VN_GROUP_CAMERA, 0, key(FKEY), "f"},
    {"FRAMESELECTIONALL", "Frame Selection (top-front-right)", VN_GROUP_CAMERA, 0, key(FKEY, LEFTSHIFTKEY),
     "Left Shift + f", key(FKEY, RIGHTSHIFTKEY), "Right Shift + f"},
    {"FRAME", "Frame All (Single Window)", VN_GROUP_CAMERA, 0, key(AKEY), "a"},
    {"FRAMEALL", "Frame All (top-front-right)", VN_GROUP_CAMERA, 0, key(AKEY, LEFTSHIFTKEY), "L Shift + a",
     key(AKEY, RIGHTSHIFTKEY), "R Shift + a"},
    {"MEMOCAM1", "Memo Camera 1", -1, 0, key(ONEKEY), "1"},
    {"MEMOCAM2", "Memo Camera 2", -1, 0, key(TWOKEY), "2"},
    {"MEMOCAM3", "Memo Camera 3", -1, 0, key(THREEKEY), "3"},
    {"MEMOCAM4", "Memo Camera 4", -1, 0, key(FOURKEY), "4"},
    {"ESCAPEMODE", "Ends a mode", -1, 0, key(ESCKEY), "Escape"},
    {"NEXTKEY", "Next Key", -1, 0, key(RIGHTARROWKEY), "Right Arrow"},
    {"PREVIOUSKEY", "Previous Key", -1, 0, key(LEFTARROWKEY), "Left Arrow"},
    {"POLYGON", "Polygon Selection", VN_GROUP_POLYGON, 0, key(YKEY), "y"},
    {"SCALE", "Scaling", -1, -1, key(XKEY), "x"},
    {"ROTATION", "Rotation", -1, -1, key(CKEY), "c"},
    {"TRANSLATION", "Translation", -1, -1, key(VKEY), "v"},
    {"HORIZONTAL_ZOOM", "Horizontal Zoom (FCurve+DopeSheet)", -1, -1, key(ZKEY, XKEY), "z + x"},
    {"VERTICAL_ZOOM", "Vertical Zoom (FCurve+DopeSheet)", -1, -1, key(ZKEY, SKEY), "z + s"},
    {"MODEL", "Model Module", -1, -1, key(F1KEY), "F1"},
    {"MOTION", "Motion Module", -1, -1, key(F2KEY), "F2"},
    {"ACTOR", "Actor Module", -1, -1, key(F3KEY), "F3"},
    {"MATTER", "Matter Module", -1, -1, key(F4KEY), "F4"},
    {"TOOLS", "Tools Module", -1, -1, key(F5KEY), "F5"},
    {"OBJMANIP", "Object Manipulation Mode", -1, -1, key(F8KEY), "F8"},
    {"TAGMANIP", "Tag Manipulation Mode", -1, -1, key(F9KEY), "F9"},
    {"CENTERMANIP", "Center Manipulation Mode", -1, -1, key(F10KEY), "F10"},
    {"TEXTUREMANIP", "Texture Manipulation Mode", -1, -1, key(F11KEY), "F11"},
    {"POLYGONMANIP", "Polygon Manipulation Mode", -1, -1, key(F12KEY), "F12"},
    {"MANIP1", "First Manipulation Mode", -1, -1, key(F8KEY, LEFTSHIFTKEY), "Shift+F8",
     key(F8KEY, RIGHTSHIFTKEY)},
    {"MANIP2", "Second Manipulation Mode", -1, -1, key(F9KEY, LEFTSHIFTKEY), "Shift+F9",
     key(F9KEY, RIGHTSHIFTKEY)},
    {"MANIP3", "Third Manipulation Mode", -1, -1, key(F10KEY, LEFTSHIFTKEY), "Shift+F10",
     key(F10KEY, RIGHTSHIFTKEY)},
    {"MANIP4", "Fourth Manipulation Mode", -1, -1, key(F11KEY, LEFTSHIFTKEY), "Shift+F11",
     key(F11KEY, RIGHTSHIFTKEY)},
    {"MANIP5", "Fifth Manipulation Mode", -1, -1, key(F12KEY, LEFTSHIFTKEY), "Shift+F12",
     key(F12KEY, RIGHTSHIFTKEY)},
    {"LEARNMODE", "Quick Key Learn Mode", -1, -1, key(F1KEY, LEFTSHIFTKEY), "Left Shift + F1",
     key(F1KEY, RIGHTSHIFTKEY), "Right Shift + F1"},
    {"INTERACTIVE_UPDATE", "Interactive Update Mode", -1, -1, key(NKEY), "n"},
    {"CUSTOM_LAYOUT", "Custom window layout", -1, -1, key(WKEY), "w"},
    {"RAYCASTPOLYGON", "Raycast Polygon Selection", -1, -1, key(GKEY), "g"},
    {"HIGHLIGHTPOLYGON", "Raycast Polygon Highlighting", -1, -1, key(HKEY), "h"},
    {"ZADOZOVUZU_TRIGGER", "ZadozOvuzu Trigger Key", -1, -1, key(LEFTALTKEY), "Alt", key(RIGHTALTKEY)},
};
// The row number is the mode, so a missing or surplus row would shift or break the table. This
// checks the number of rows only; their order must be kept by hand.
static_assert(std::size(factoryModes) == VN_KEYMODE_COUNT);

using ModeTable = std::array<VN_HeldMode, VN_KEYMODE_COUNT>;

static ModeTable makeFactoryTable()
{
    // The zeros make the key texts of the third and fourth sequence empty strings.
    ModeTable table = {};
    for (int mode = 0; mode < VN_KEYMODE_COUNT; ++mode) {
        const FactoryMode &made = factoryModes[mode];
        VN_HeldMode &record = table[mode];
        record.id = mode;
        // Texts longer than 39 characters are cut, and the result is always terminated.
        snprintf(record.token, sizeof record.token, "%s", made.token);
        snprintf(record.description, sizeof record.description, "%s", made.description);
        record.litGroup = made.litGroup;
        record.side = made.side;
        // Zero is not "no key" in a sequence, so all four are set to -1 before the first two get
        // the keys of the row.
        std::fill(std::begin(record.sequences), std::end(record.sequences), vn_noKeys);
        record.sequences[0] = made.keys;
        record.sequences[1] = made.otherKeys;
        snprintf(record.keyTexts[0], sizeof record.keyTexts[0], "%s", made.text);
        snprintf(record.keyTexts[1], sizeof record.keyTexts[1], "%s", made.otherText);
    }
    return table;
}

// The table is built at the first call and never changed afterwards. It can therefore be read
// before VN_initSupraKeys, and pointers into it stay valid while the program runs.
static const ModeTable &factoryTable()
{
    static const ModeTable table = makeFactoryTable();
    return table;
}

// The settings in use. Until `started` is set they hold zeros, which isBound would take for keys,
// so the code that tests held keys looks at `started` first.
static ModeTable modes;
static bool started = false;

// ---- The table ----

void VN_initSupraKeys()
{
    started = true;
    // Removes the keys and their texts and restores id, group and side. Token and description are
    // left as they are.
    for (int mode = 0; mode < VN_KEYMODE_COUNT; ++mode) {
        const VN_HeldMode &made = factoryTable()[mode];
        modes[mode].id = made.id;
        modes[mode].litGroup = made.litGroup;
        modes[mode].side = made.side;
        std::fill(std::begin(modes[mode].sequences), std::end(modes[mode].sequences), vn_noKeys);
        for (char(&text)[40] : modes[mode].keyTexts)
            *text = 0;
    }
}

void VN_defaultSupraKeys()
{
    started = true;
    // Copies whole records, so later edits through VN_getSupraKeyStruct don't reach the factory
    // settings.
    modes = factoryTable();
    // The menus show the key texts of `modes`, so this must follow the copy.
    vn_supraSetMenuShortcuts();
}

// The first sequence alone decides. A record with keys only in a later sequence counts as unbound,
// and VN_ValidateSupraKeys replaces it.
static bool isBound(const VN_HeldMode &mode)
{
    return mode.sequences[0].keys[0] != -1;
}

// The order of the keys within a sequence doesn't matter, and an empty sequence matches nothing.
static bool hasKeys(const VN_HeldMode &mode, const _VN_supraKeysequence &keys)
{
    return std::any_of(std::begin(mode.sequences), std::end(mode.sequences),
                       [&](const _VN_supraKeysequence &own) { return vn_areSameKeys(own, keys); });
}

// Whether the user has given these keys to another mode. Some modes share keys in the factory settings.
static bool isTaken(const ModeTable &ofUser, const _VN_supraKeysequence &keys)
{
    // A mode that holds the keys by its own factory settings doesn't count. Right Arrow belongs to
    // both NEXTFRAME and NEXTKEY: if the user's file has it on NEXTFRAME, NEXTKEY may still
    // receive it. If the file has it on ZOOM, it is taken.
    for (int mode = 0; mode < VN_KEYMODE_COUNT; ++mode)
        if (isBound(ofUser[mode]) && hasKeys(ofUser[mode], keys) && !hasKeys(factoryTable()[mode], keys))
            return true;
    return false;
}

int VN_ValidateSupraKeys()
{
    // Without this, the zeros of an untouched table would pass for keys, and no mode would get its
    // factory settings.
    if (!started)
        VN_initSupraKeys();
    // Conflicts are judged against the keys as they were on entry, so modes filled during the loop
    // don't affect later ones.
    const ModeTable ofUser = modes;
    int isComplete = 1;
    // The two modes before SELECT have no factory keys. Including them would make the result 0 at
    // each call.
    for (int mode = VN_KEYMODE_SELECT; mode < VN_KEYMODE_COUNT; ++mode) {
        if (isBound(ofUser[mode]))
            continue;
        // Replaces the whole record, so group, side, token and description return to the factory
        // settings, too.
        modes[mode] = factoryTable()[mode];
        // Stays 0 even if the loop below takes the factory keys away again. Such a mode remains
        // without keys and is reported again next time.
        isComplete = 0;
        // The alternatives are judged one by one. If the user has given Left Shift + r to another
        // mode, REFRESH_ALL loses only that sequence and keeps Right Shift + r in the second
        // place.
        for (int i = 0; i < VN_SEQUENCES_OF_MODE; ++i)
            if (isTaken(ofUser, modes[mode].sequences[i])) {
                // Keys and text go together, or the menus would show keys that do nothing.
                modes[mode].sequences[i] = vn_noKeys;
                *modes[mode].keyTexts[i] = 0;
            }
    }
    vn_supraSetMenuShortcuts();
    return isComplete;
}

VN_HeldMode *VN_getSupraKeyStruct()
{
    // This is the table in use, not a copy: edits act at once on the test of held keys. The menus
    // show them only after vn_supraSetMenuShortcuts.
    return started ? modes.data() : nullptr;
}

const char *VN_getSupraModeToken(int mode)
{
    // Works before the program has set up `modes`. As in the functions below, the mode isn't
    // checked and must be from 0 to 60.
    return factoryTable()[mode].token;
}

const char *VN_getSupraDescription(int mode)
{
    // Points into the table in use, so the text changes when the record is edited or replaced.
    return modes[mode].description;
}

const char *VN_getSupraKeyDescription(int mode, int sequence)
{
    return modes[mode].keyTexts[sequence];
}

int VN_getSupraKey(int mode, int sequence, int index)
{
    return modes[mode].sequences[sequence].keys[index];
}

int VN_getSupraIdKey(int mode)
{
    return modes[mode].litGroup;
}

int VN_getSupraSide(int mode)
{
    return modes[mode].side;
}

void VN_SupraKeyDisable()
{
    vn_supraDisabled = 1;
}

void VN_SupraKeyEnable()
{
    vn_supraDisabled = 0;
}

// ---- Menu entries that do the same as a mode, and show its keys ----

void vn_supraSetMenuShortcuts()
{
    static constexpr struct {
        VN_TSupraMode mode;
        const char *command;
        // Null marks a command that the key itself carries out, such as "frame all".
        const char *heldFor = nullptr; // what the mouse does while the key is held; the key itself is idle
    } entries[] = {
        {VN_KEYMODE_SELECT, "toggle selection", "click"},
        {VN_KEYMODE_DELETE, "delete selection", "click"},
        {VN_KEYMODE_COPY, "duplicate", "click"},
        {VN_KEYMODE_ZOOM, "zoom", "drag"},
        {VN_KEYMODE_RECTANGULAR_ZOOM, "zoom into rectangle", "drag"},
        {VN_KEYMODE_TAG, "tag rectangle", "drag"},
        {VN_KEYMODE_MOVE, "move point", "drag"},
        {VN_KEYMODE_HISTORY, "undo", "left"},
        {VN_KEYMODE_HISTORY, "redo", "right"},
        {VN_KEYMODE_ORBIT, "orbit", "drag"},
        {VN_KEYMODE_DOLLY, "dolly", "drag"},
        {VN_KEYMODE_FRAMESELECTION, "frame selection"},
        {VN_KEYMODE_FRAME, "frame all"},
        {VN_KEYMODE_POLYGON, "select polygons in rectangle", "drag"},
        {VN_KEYMODE_LEARNMODE, "learn quick key"},
        {VN_KEYMODE_INTERACTIVE_UPDATE, "update interactively", "drag"},
        {VN_KEYMODE_RAYCASTPOLYGON, "select polygons", "click"},
    };
    // Only the first sequence is shown; a second one works without appearing in the menu. HISTORY
    // has two entries, so undo and redo both show "u" and differ in the mouse button.
    for (const auto &shown : entries)
        vn_showCommandKeys(shown.command, modes[shown.mode].keyTexts[0], shown.heldFor);
    // Comes last, so that the texts of the quick keys are set after those of the modes.
    VN_setKbShortcuts(nullptr, 0);
}

// ---- Names of keys in the user's key file ----

static const struct {
    int device;
    // The spelling is part of the file format: after a change, existing key files would no longer
    // find the key.
    const char *name;
} keyNames[] = {
    {AKEY, "AKEY"},
    {BKEY, "BKEY"},
    {CKEY, "CKEY"},
    {DKEY, "DKEY"},
    {EKEY, "EKEY"},
    {FKEY, "FKEY"},
    {GKEY, "GKEY"},
    {HKEY, "HKEY"},
    {IKEY, "IKEY"},
    {JKEY, "JKEY"},
    {KKEY, "KKEY"},
    {LKEY, "LKEY"},
    {MKEY, "MKEY"},
    {NKEY, "NKEY"},
    {OKEY, "OKEY"},
    {PKEY, "PKEY"},
    {QKEY, "QKEY"},
    {RKEY, "RKEY"},
    {SKEY, "SKEY"},
    {TKEY, "TKEY"},
    {UKEY, "UKEY"},
    {VKEY, "VKEY"},
    {WKEY, "WKEY"},
    {XKEY, "XKEY"},
    {YKEY, "YKEY"},
    {ZKEY, "ZKEY"},
    {F1KEY, "F1KEY"},
    {F2KEY, "F2KEY"},
    {F3KEY, "F3KEY"},
    {F4KEY, "F4KEY"},
    {F5KEY, "F5KEY"},
    {F6KEY, "F6KEY"},
    {F7KEY, "F7KEY"},
    {F8KEY, "F8KEY"},
    {F9KEY, "F9KEY"},
    {F10KEY, "F10KEY"},
    {F11KEY, "F11KEY"},
    {F12KEY, "F12KEY"},
    {ONEKEY, "ONEKEY"},
    {TWOKEY, "TWOKEY"},
    {THREEKEY, "THREEKEY"},
    {FOURKEY, "FOURKEY"},
    {FIVEKEY, "FIVEKEY"},
    {SIXKEY, "SIXKEY"},
    {SEVENKEY, "SEVENKEY"},
    {EIGHTKEY, "EIGHTKEY"},
    {NINEKEY, "NINEKEY"},
    {ZEROKEY, "ZEROKEY"},
    {RETKEY, "RETKEY"},
    {ESCKEY, "ESCKEY"},
    {SPACEKEY, "SPACEKEY"},
    {BACKSPACEKEY, "BACKSPACEKEY"},
    {LEFTSHIFTKEY, "LEFTSHIFTKEY"},
    {RIGHTSHIFTKEY, "RIGHTSHIFTKEY"},
    {RIGHTALTKEY, "RIGHTALTKEY"},
    {LEFTALTKEY, "LEFTALTKEY"},
    {LEFTCTRLKEY, "LEFTCTRLKEY"},
    {RIGHTCTRLKEY, "RIGHTCTRLKEY"},
    {LEFTARROWKEY, "LEFTARROWKEY"},
    {RIGHTARROWKEY, "RIGHTARROWKEY"},
    {DOWNARROWKEY, "DOWNARROWKEY"},
    {UPARROWKEY, "UPARROWKEY"},
};

int VN_supraString2supraKey(const char *name)
{
    // The comparison is exact, so "spacekey" is unknown. Null gives -1 as well, which in a
    // sequence means an unused place.
    for (const auto &known : keyNames)
        if (name && !strcmp(known.name, name))
            return known.device;
    return -1;
}

const char *VN_supraKey2SupraString(int device)
{
    // A device without an entry gives null, so callers must test the result before they use it as
    // a text.
    for (const auto &known : keyNames)
        if (known.device == device)
            return known.name;
    return nullptr;
}

// ---- Held keys ----

int vn_sequenceLength(const _VN_supraKeysequence &keys)
{
    // The place of the first -1 is the length: Space + Left Ctrl gives 2, and four keys without a
    // -1 give 4. Anything behind the first -1 is ignored.
    return static_cast<int>(std::find(keys.keys, keys.keys + VN_KEYS_OF_SEQUENCE, -1) - keys.keys);
}

int vn_keysHeld(_VN_supraKeysequence keys)
{
    // Asks the keyboard for its present state, unlike vn_lengthIfHeld, which looks into a given
    // list. An empty sequence gives 1, so callers have to leave it out, as anySequence does.
    return std::all_of(std::begin(keys.keys), std::end(keys.keys),
                       [](int key) { return key == -1 || getbutton(key); });
}

bool vn_hasKey(const int *keys, int key)
{
    // `keys` must have four places. Looking for -1 finds an unused place and not a key.
    return std::find(keys, keys + VN_KEYS_OF_SEQUENCE, key) != keys + VN_KEYS_OF_SEQUENCE;
}

int vn_lengthIfHeld(const _VN_supraKeysequence &keys, const int held[4])
{
    const int length = vn_sequenceLength(keys);
    // Further held keys don't matter. With Space and Left Ctrl held, the keys of SELECT give 1 and
    // those of RECTANGULAR_SELECT give 2, so the length lets a caller prefer the more specific
    // mode. An empty sequence gives 0.
    return std::all_of(keys.keys, keys.keys + length, [held](int key) { return vn_hasKey(held, key); })
               ? length
               : 0;
}

bool vn_areSameKeys(const _VN_supraKeysequence &a, const _VN_supraKeysequence &b)
{
    const int length = vn_sequenceLength(a);
    // With equal lengths it is enough to find each key of `a` in `b`, so r + Left Shift equals
    // Left Shift + r. This relies on no key standing twice in a sequence. Two empty sequences are
    // not the same.
    return length > 0 && vn_sequenceLength(b) == length && vn_lengthIfHeld(a, b.keys) == length;
}

bool vn_hasCtrlOrAlt(const int *keys)
{
    // The shift keys don't count here.
    return vn_hasKey(keys, LEFTCTRLKEY) || vn_hasKey(keys, RIGHTCTRLKEY) || vn_hasKey(keys, LEFTALTKEY) ||
           vn_hasKey(keys, RIGHTALTKEY);
}

template <typename IsHeld>
static bool anySequence(VN_TSupraMode mode, IsHeld isHeld)
{
    // Before the start the table holds zeros that look like keys. The range check lets callers
    // pass a mode that is no valid index.
    if (!started || mode < 0 || mode >= VN_KEYMODE_COUNT)
        return false;
    return std::ranges::any_of(modes[mode].sequences, [&](const _VN_supraKeysequence &keys) {
        // Empty sequences are skipped before the test runs, because vn_keysHeld would call them
        // held and most modes have some.
        return keys.keys[0] != -1 && isHeld(keys);
    });
}

bool vn_isModeHeld(VN_TSupraMode mode, const int held[4])
{
    // Judges by the list the caller passes, so the answer fits the moment when that list was
    // filled, even if a key has been released since.
    return anySequence(mode, [held](const auto &keys) { return vn_lengthIfHeld(keys, held) > 0; });
}

int VN_isSupraModeValid(VN_TSupraMode mode)
{
    // Judges by the keyboard as it is now. One fully held sequence is enough, and other keys may
    // be down, too.
    return anySequence(mode, vn_keysHeld);
}

int vn_isSelectMode()
{
    return VN_isSupraModeValid(VN_KEYMODE_SELECT);
}
