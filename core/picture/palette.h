#pragma once

#include <array>
#include <optional>
#include <stdint.h>
#include <string>
#include <vector>

#include "core/picture/undo_list.h"

// Pictures of few colours: a palette, and pixels that are numbers of its entries.

using vn_Channels = std::array<uint8_t, 4>; // red, green, blue, alpha: 0 to vn_Palette::top()

struct vn_PaletteEntry {
    vn_Channels channels = {};
    bool isLocked = false, isSelected = false;
    bool isHeld = false; // in the first group of a swap, while the user selects the second group
    int useCount = 0;    // number of pixels that use it
    bool operator==(const vn_PaletteEntry &) const = default;
};

struct vn_Palette {
    int bits = 8; // per channel, 1 to 8
    std::vector<vn_PaletteEntry> entries;
    int foreground = 0, background = 0;
    bool operator==(const vn_Palette &) const = default;

    int size() const { return int(entries.size()); }
    int top() const { return (1 << bits) - 1; }
    uint32_t shown(int entry) const; // colour in 8 bits per channel, red lowest
    int selectedCount() const;
};
constexpr int vn_maxPaletteEntries = 65536;

// Converts a channel value to another number of bits, rounded
constexpr int vn_rescaled(int value, int fromBits, int toBits)
{
    const int from = (1 << fromBits) - 1, to = (1 << toBits) - 1;
    return (2 * value * to + from) / (2 * from);
}

vn_Palette vn_defaultPalette(); // 256 entries: greys, then a column for each hue, from pale to dark

struct vn_IndexedPicture {
    int width = 0, height = 0;
    std::vector<uint16_t> pixels; // the lowest row first
    bool operator==(const vn_IndexedPicture &) const = default;
};

// A palette that the user edits, the picture that uses it, if there is one, and the undo steps of both
class vn_PaletteWork
{
  public:
    vn_Palette palette;
    vn_IndexedPicture picture;
    VN_UndoList *sharedUndoSteps = nullptr; // records undo steps in this list instead of its own

    vn_PaletteWork() = default;
    vn_PaletteWork(const vn_PaletteWork &) = delete; // undo steps refer to this object

    // Calls work() and records its changes for undo; false: nothing changed
    template <class Work>
    bool edit(Work work)
    {
        State former = {palette, picture};
        work();
        return remember(std::move(former));
    }
    // Records a change of the palette that is made already, such as a drag. The picture must be unchanged
    bool remember(const vn_Palette &former) { return remember({former, picture}); }

    VN_UndoList *steps() { return sharedUndoSteps ? sharedUndoSteps : &ownSteps; }
    void forgetSteps();
    void countPixels(); // counts the pixels of each entry again, after other code changed the picture

  private:
    struct State {
        vn_Palette palette;
        std::optional<vn_IndexedPicture> picture; // empty if the picture didn't change
    };
    bool remember(State former);
    void exchange(State &state);

    VN_UndoList ownSteps;
};

// ---- Palette files: text, with a line for each entry

bool vn_readPalette(const std::string &path, vn_Palette *palette);
bool vn_writePalette(const std::string &path, const vn_Palette &palette);
