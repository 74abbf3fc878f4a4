#pragma once

#include <array>
#include <functional>
#include <initializer_list>
#include <map>
#include <optional>

#include "editor/palette/palette_commands.h"
#include "editor/ui/text_rows.h"

struct __VN_Dialog;
struct VN_Event;

// The palette editor: a group of items inside a dialog, its host. Hosts have different items for it, and some lack a few.

enum vn_PalettePart {
    VN_PAL_GRID = 1, // the entries, 16 in a row
    VN_PAL_SCROLL,
    VN_PAL_COLOURS, // a wheel or a grid, to take colours from
    VN_PAL_COLOURS_KIND,
    VN_PAL_RAMP, // between colours that the user sets
    VN_PAL_EDIT,
    VN_PAL_OPERATIONS,
    VN_PAL_FOLLOW,
    VN_PAL_REVERSE,
    VN_PAL_SORT,
    VN_PAL_SWAP,
    VN_PAL_GRADATE,
    VN_PAL_LOAD,
    VN_PAL_SAVE,
    VN_PAL_MODEL,
    VN_PAL_LABELS,      // four of them
    VN_PAL_FIELDS = 20, // of the foreground's colour, four
    VN_PAL_FOREGROUND = 24,
    VN_PAL_BACKGROUND,
    VN_PAL_USE, // pixels of the foreground, background and selection
    VN_PAL_SIZE = 33,
    VN_PAL_IN_CLIPBOARD,
    VN_PAL_SELECTED,
    VN_PAL_LIGHTNESS, // of the wheel
    VN_PAL_RAMP_KEYS,
    VN_PAL_LIGHTNESS_ARROWS = 41,
    VN_PAL_LIGHTNESS_SLIDER,
    VN_PAL_ARROWS, // of the fields
    VN_PAL_SLIDERS = 47,
    VN_PAL_FRACTIONS = 52,
    VN_PAL_PARTS
};
using vn_PaletteItems = std::array<uint8_t, VN_PAL_PARTS>; // by part; 0: the host has none

// Where parts have several items, these follow each other
struct vn_PartItems {
    vn_PalettePart part;
    int first, count = 1;
};

// Item: of the host's dialog. Most parts are in all hosts, under the same names
template <class Item>
constexpr vn_PaletteItems vn_paletteItems(std::initializer_list<vn_PartItems> others)
{
    vn_PaletteItems items = {};
    const auto place = [&](std::initializer_list<vn_PartItems> some) {
        for (const auto &[part, first, count] : some)
            for (int i = 0; i < count; ++i)
                items[size_t(part + i)] = uint8_t(first + i);
    };
    place({{VN_PAL_SCROLL, Item::SCROLL},
           {VN_PAL_COLOURS, Item::COLOURS},
           {VN_PAL_COLOURS_KIND, Item::COLOURS_KIND},
           {VN_PAL_RAMP, Item::RAMP},
           {VN_PAL_EDIT, Item::EDIT},
           {VN_PAL_REVERSE, Item::REVERSE},
           {VN_PAL_SORT, Item::SORT},
           {VN_PAL_SWAP, Item::SWAP},
           {VN_PAL_GRADATE, Item::GRADATE},
           {VN_PAL_LABELS, Item::CHANNEL_LABELS, 4},
           {VN_PAL_FOREGROUND, Item::FOREGROUND},
           {VN_PAL_BACKGROUND, Item::BACKGROUND},
           {VN_PAL_IN_CLIPBOARD, Item::IN_CLIPBOARD},
           {VN_PAL_SELECTED, Item::SELECTED},
           {VN_PAL_LIGHTNESS, Item::LIGHTNESS},
           {VN_PAL_RAMP_KEYS, Item::RAMP_KEYS},
           {VN_PAL_LIGHTNESS_ARROWS, Item::LIGHTNESS_ARROWS},
           {VN_PAL_LIGHTNESS_SLIDER, Item::LIGHTNESS_SLIDER},
           {VN_PAL_ARROWS, Item::CHANNEL_ARROWS, 4},
           {VN_PAL_SLIDERS, Item::CHANNEL_SLIDERS, 4}});
    place(others);
    return items;
}

class vn_PaletteEditor
{
  public:
    vn_PaletteEditor(__VN_Dialog *host, const vn_PaletteItems &hostItems, vn_PaletteWork &edited);
    ~vn_PaletteEditor();
    vn_PaletteEditor(const vn_PaletteEditor &) = delete;

    // Works for the host until a click on one of the `ends`, which it returns. The host shows its own state before the
    // dialog is drawn, and takes the clicks that aren't the editor's
    int run(std::initializer_list<int> ends, const std::function<void()> &showState,
            const std::function<void(const VN_Event &)> &clicked);

    void edit(vn_PaletteWork &other) { work = &other; } // from now on
    static void redrawColours(); // of the editor that is open, after others changed its palette

    void draw(); // over the items of the dialog: from its changeHook
    void show(); // what the palette is now, in all items; draws nothing

    void pick(int entry, bool isForeground); // to draw with

    // While the key of the history is held, each press of a button is a step: of the left one back, of the right one forth
    void undoWhileHeld(const std::function<void(bool isRedo)> &step);

    // While a button is held anywhere, for the foreground: from the middle of the colours along the pointer's way
    void pickFast(int device);

    bool isAsking() const { return mode != NONE; } // for a second group or colours: the status line says it

    // By the host. The two work on its picture; false: it has none, or the user stopped it
    std::function<bool(bool dithers)> applies;
    std::function<bool()> reduces;
    std::function<void()> pictureChanged = [] {}; // while a colour is dragged
    std::function<void()> waits = [] {};          // before each look for what the user does next

  private:
    enum Mode { NONE, SWAPPING, GRADATING };
    static constexpr int columns = 16, shownRows = 6; // of the grid of entries
    struct Box {
        int x1, y1, x2, y2;
    };

    bool handle(const VN_Event &event); // false: the event isn't the editor's
    bool pressKey(const VN_Event &event);
    void followLockKey();   // the status line says what clicks do while it is held
    void followScrollBar(); // after events that mean nothing else
    int item(int part) const { return items[size_t(part)]; }
    bool isOn(int part) const;
    Box boxOf(int part) const; // without its frame
    int cellSize() const;
    int chosenEntry(int part) const;
    int topRow() const;

    // ---- Drawing
    void drawGrid();
    void drawEntry(int entry) const;
    void drawSwatches() const;
    void drawColours() const;
    void drawRamp() const;
    void fitRamp();
    void markPlace(int x, int y) const; // a cross, until the next redraw
    void redraw();

    // ---- The colour of the foreground
    void showFields();
    void showModel();
    void readFields();
    void commit(); // one step to undo for a whole drag
    void setForeground(const VN_RGBA &colour, bool withAlpha);
    VN_RGBA colourOf(int entry) const;
    bool hasColourAt(int part, int x, int y) const; // beside the wheel there is only the dialog
    void pickColour(int part, int device, bool isFast = false);
    void editRamp(int device);

    // ---- The entries
    void clickGrid(int device);
    int entryAt(int x, int y) const;
    int draggedEntry();

    // ---- Commands
    void command(int part);
    bool editCommand(int entry, bool follows);
    bool operation(int entry);
    void swap(bool follows);
    void gradate();
    void endMode();
    void load(bool follows);
    void save() const;
    static vn_Palette &clipboard(); // stays from one dialog to the next

    __VN_Dialog *const dialog;
    const vn_PaletteItems items;
    vn_PaletteWork *work;
    vn_TextRows rows;
    Mode mode = NONE;
    int formerForeground = 0, formerBackground = 0; // while colours are picked for a gradation
    std::optional<vn_Palette> beforeDrag;
    int colourModel = 0;
    bool isFilling = false, tellsOfLocks = false;
    int shownRow = 0;                // the first one
    std::map<int, VN_RGBA> rampKeys; // by their place
    static vn_PaletteEditor *active;
};
