#pragma once

#include <array>
#include <optional>
#include <stdint.h>
#include <string>
#include <vector>

#include "core/picture/undo_list.h"

// Pictures of few colours: a palette, and pixels that are numbers of its entries.

using vn_Channels = std::array<uint8_t, 4>; // red, green, blue, alpha: 0 to the top of the palette

struct vn_PaletteEntry {
    vn_Channels channels = {};
    bool isLocked = false, isSelected = false;
    bool isHeld = false; // of the first group of a swap, while the user selects the second one
    int useCount = 0;    // pixels
    bool operator==(const vn_PaletteEntry &) const = default;
};

struct vn_Palette {
    int bits = 8; // of a channel, 1 to 8
    std::vector<vn_PaletteEntry> entries;
    int foreground = 0, background = 0;
    bool operator==(const vn_Palette &) const = default;

    int size() const { return int(entries.size()); }
    int top() const { return (1 << bits) - 1; }
    uint32_t shown(int entry) const; // in 8 bits, red lowest
    int selectedCount() const;
};
constexpr int vn_mostPaletteEntries = 65536;

// Of a channel, rounded
constexpr int vn_rescaled(int value, int fromBits, int toBits)
{
    const int from = (1 << fromBits) - 1, to = (1 << toBits) - 1;
    return (2 * value * to + from) / (2 * from);
}

vn_Palette vn_defaultPalette(); // 256: greys, then hues in columns, from pale to dark

struct vn_IndexedPicture {
    int width = 0, height = 0;
    std::vector<uint16_t> pixels; // the lowest row first
    bool operator==(const vn_IndexedPicture &) const = default;
};

// A palette that is edited, with the picture that uses it, if there is one, and what can be undone
class vn_PaletteWork
{
  public:
    vn_Palette palette;
    vn_IndexedPicture picture;
    VN_UndoList *sharedSteps = nullptr; // where its steps go in place of a list of its own

    vn_PaletteWork() = default;
    vn_PaletteWork(const vn_PaletteWork &) = delete; // its steps come back into it

    // Gives work() and remembers what it changed; true: something
    template <class Work>
    bool edit(Work work)
    {
        State former = {palette, picture};
        work();
        return remember(std::move(former));
    }
    // For changes that were seen while they were made; a picture that stays as it was needs no copy
    bool remember(const vn_Palette &former) { return remember({former, picture}); }

    VN_UndoList *steps() { return sharedSteps ? sharedSteps : &ownSteps; }
    void forgetSteps();
    void count(); // the pixels of each entry, after others changed the picture

  private:
    struct State {
        vn_Palette palette;
        std::optional<vn_IndexedPicture> picture; // none: it didn't change
    };
    bool remember(State former);
    void exchange(State &state);

    VN_UndoList ownSteps;
};

// ---- Files of palettes alone: text, a line for each entry

bool vn_readPalette(const std::string &path, vn_Palette *palette);
bool vn_writePalette(const std::string &path, const vn_Palette &palette);
