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

// The palette editor: a group of items inside a dialog, its host. Each host has its own items for it, and some lack a
// few.

enum vn_PalettePart {
    VN_PAL_GRID = 1, // the entries, 16 in a row
    VN_PAL_SCROLL,
    VN_PAL_COLOURS, // a wheel or a grid of colours to pick from
    VN_PAL_COLOURS_KIND,
    VN_PAL_RAMP, // gradations between colours that the user sets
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
    VN_PAL_LABELS,      // four items
    VN_PAL_FIELDS = 20, // four fields with the colour of the foreground
    VN_PAL_FOREGROUND = 24,
    VN_PAL_BACKGROUND,
    VN_PAL_USE, // number of pixels with the foreground, background and selection
    VN_PAL_SIZE = 33,
    VN_PAL_IN_CLIPBOARD,
    VN_PAL_SELECTED,
    VN_PAL_LIGHTNESS, // of the colour wheel
    VN_PAL_RAMP_KEYS,
    VN_PAL_LIGHTNESS_ARROWS = 41,
    VN_PAL_LIGHTNESS_SLIDER,
    VN_PAL_ARROWS, // of the colour fields
    VN_PAL_SLIDERS = 47,
    VN_PAL_FRACTIONS = 52,
    VN_PAL_PARTS
};
using vn_PaletteItems = std::array<uint8_t, VN_PAL_PARTS>; // item for each part; 0: the host has none

// The items of a part with several items follow each other.
struct vn_PartItems {
    vn_PalettePart part;
    int first, count = 1;
};

// Returns the items of the host for each part. Item: the item names of the host, most of which are the same in all
// hosts.
template <class Item>
constexpr vn_PaletteItems vn_paletteItems(std::initializer_list<vn_PartItems> others)
{
    vn_PaletteItems items = {};
    const auto place = [&](std::initializer_list<vn_PartItems> group) {
        for (const auto &[part, first, count] : group)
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

    // Handles the host's dialog until a click on one of the items in `ends`, which it returns. showState: sets the
    // host's own items before the dialog is drawn. clicked: handles clicks on these.
    int run(std::initializer_list<int> ends, const std::function<void()> &showState,
            const std::function<void(const VN_Event &)> &clicked);

    void edit(vn_PaletteWork &other) { work = &other; } // edits another palette from now on
    static void redrawColours(); // redraws the open editor after its palette was changed elsewhere

    void draw(); // draws over the items of the dialog; call it from the dialog's changeHook
    void show(); // sets all items to the state of the palette, without drawing

    void pick(int entry, bool isForeground); // picks a colour to draw with

    // While the undo key is held, a press of the left button undoes one step, and one of the right button redoes it.
    void undoWhileHeld(const std::function<void(bool isRedo)> &step);

    // While the button is held, picks the foreground from the colours, starting at their centre and following the
    // pointer's motion.
    void pickFast(int device);

    bool isAsking() const { return mode != NONE; } // a swap or gradation waits for a second choice

    // Set by the host: apply the palette to the host's picture, and reduce its colours. Return false if there is no
    // picture or the user stops it.
    std::function<bool(bool dithers)> applyToPicture;
    std::function<bool()> reducePicture;
    std::function<void()> pictureChanged = [] {}; // called while a colour is dragged
    std::function<void()> beforeWait = [] {};     // called before each wait for an event

  private:
    enum Mode { NONE, SWAPPING, GRADATING };
    static constexpr int columns = 16, shownRows = 6; // of the grid of entries
    static constexpr int colourGrid = 1;              // entry of the menu VN_PAL_COLOURS_KIND
    struct Box {
        int x1, y1, x2, y2;
    };

    bool handle(const VN_Event &event); // false: the event isn't for the editor
    bool pressKey(const VN_Event &event);
    void followLockKey();   // while L is held, the status line explains what clicks do
    void followScrollBar(); // redraws the entries if the scroll bar was moved
    int item(int part) const { return items[size_t(part)]; }
    bool isOn(int part) const;
    Box boxOf(int part) const; // without the frame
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
    void markPlace(int x, int y) const; // draws a cross, which the next redraw removes
    void redraw();

    // ---- The colour of the foreground
    void showFields();
    void showModel();
    void readFields();
    void commit(); // makes a whole drag one undo step
    void setForeground(const VN_RGBA &colour, bool withAlpha);
    VN_RGBA colourOf(int entry) const;
    bool hasColourAt(int part, int x, int y) const; // false in the corners around the wheel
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
    static vn_Palette &clipboard(); // shared by all palette dialogs

    __VN_Dialog *const dialog;
    const vn_PaletteItems items;
    vn_PaletteWork *work;
    vn_TextRows rows;
    Mode mode = NONE;
    int formerForeground = 0, formerBackground = 0; // while the user picks colours for a gradation
    std::optional<vn_Palette> beforeDrag;
    int colourModel = 0;
    bool isFilling = false, tellsOfLocks = false;
    int shownRow = 0;                // first visible row
    std::map<int, VN_RGBA> rampKeys; // by their column in pixels
    static vn_PaletteEditor *active;
};
