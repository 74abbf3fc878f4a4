/*
 * Edits a palette together with the indexed picture that uses it. Commands first collect the
 * entries they may change, leaving out locked ones where the lock matters, and then make the
 * change within work.edit(), whose result they return. Moving, adding and removing entries goes
 * through a list of slots, which rearrange() applies to the entries, the pixels and the two
 * drawing colours at once. The parameter `follows` decides whether pixels are renumbered to keep
 * their colours, or keep their numbers and show whatever colour is there now. Swapping needs
 * entries marked by vn_paletteHold() before.
 */
#include "editor/palette/palette_commands.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "core/system/colour_models.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/vector.h"

// The result is constant, so that a command can report its reason and fail in one statement.
static bool refuse(const char *reason)
{
    VN_displayStatusError(reason);
    return false;
}

// Takes the selected entries or, without a selection, all or none of them, as needsSelection says.
// The result is in ascending order, which remove() needs for its binary search.
static std::vector<int> changeable(const vn_Palette &palette, bool needsSelection)
{
    const bool hasSelection = palette.selectedCount() > 0;
    std::vector<int> result;
    bool isLeftOut = false;
    for (int i = 0; i < palette.size(); ++i) {
        const vn_PaletteEntry &entry = palette.entries[size_t(i)];
        if (hasSelection ? !entry.isSelected : needsSelection)
            continue;
        // Only entries that were asked for get here, so a locked entry outside the selection
        // causes no message.
        if (entry.isLocked)
            isLeftOut = true;
        else
            result.push_back(i);
    }
    // If locks leave nothing to change, that is an error; if they leave out only a part, a
    // warning. An empty result without locked entries gives no message.
    if (result.empty() && isLeftOut)
        refuse(hasSelection ? "All selected palette entries are locked."
                            : "All palette entries are locked. No changes done.");
    else if (isLeftOut)
        VN_statusDisplayMessage("Locked palette entries are left unchanged.", VN_SEVERITY_WARNING);
    return result;
}

std::vector<int> vn_changeableEntries(const vn_Palette &palette)
{
    return changeable(palette, /*needsSelection=*/false);
}

std::vector<int> vn_changeableSelection(const vn_Palette &palette)
{
    return changeable(palette, /*needsSelection=*/true);
}

// ---- Moving entries

// What an entry becomes: the former entry with this number or, at -1, the new one given here
struct Slot {
    int from;
    vn_PaletteEntry entry = {};
};

// Gives the palette the entries of `slots`. Pixels of removed entries use the entry before them.
static void rearrange(vn_PaletteWork &work, const std::vector<Slot> &slots, bool follows)
{
    vn_Palette &palette = work.palette;
    // From former to new numbers; -1 marks an entry that is removed.
    std::vector<int> newIndexes(palette.entries.size(), -1);
    std::vector<vn_PaletteEntry> entries;
    for (const Slot &slot : slots) {
        if (slot.from >= 0)
            newIndexes[size_t(slot.from)] = int(entries.size());
        entries.push_back(slot.from >= 0 ? palette.entries[size_t(slot.from)] : slot.entry);
    }
    // Goes upwards, so that a run of removed entries takes over the number of the last one kept
    // before it. If 1 and 2 of five entries are removed, the new numbers are 0, 0, 0, 1, 2. A
    // removed first entry becomes 0.
    for (size_t i = 0; i < newIndexes.size(); ++i)
        if (newIndexes[i] < 0)
            newIndexes[i] = i > 0 ? newIndexes[i - 1] : 0;
    if (follows)
        for (uint16_t &pixel : work.picture.pixels)
            pixel = uint16_t(newIndexes[pixel]);

    palette.entries = std::move(entries);
    // The drawing colours move with their entries, whether or not the pixels follow; permute()
    // puts them back where that isn't wanted.
    palette.foreground = newIndexes[size_t(palette.foreground)];
    palette.background = newIndexes[size_t(palette.background)];
    // Removal can bring both onto one entry. The background then moves to the next one, or to the
    // one before if the foreground is the last.
    if (palette.foreground == palette.background && palette.size() > 1)
        palette.background += palette.foreground + 1 < palette.size() ? 1 : -1;
}

static std::vector<Slot> slotsOf(const vn_Palette &palette)
{
    std::vector<Slot> slots;
    for (int i = 0; i < palette.size(); ++i)
        slots.push_back({i});
    return slots;
}

static bool remove(vn_PaletteWork &work, const std::vector<int> &removed, bool follows)
{
    return work.edit([&] {
        std::vector<Slot> slots = slotsOf(work.palette);
        std::erase_if(slots,
                      [&](const Slot &slot) { return std::ranges::binary_search(removed, slot.from); });
        rearrange(work, slots, follows);
    });
}

// Moves the entry at from[i] to place to[i].
static bool permute(vn_PaletteWork &work, const std::vector<int> &from, const std::vector<int> &to,
                    bool follows)
{
    return work.edit([&] {
        std::vector<Slot> slots = slotsOf(work.palette);
        // `from` and `to` must hold the same numbers, each once; otherwise an entry would be lost
        // or doubled. Entries that aren't mentioned keep their places.
        for (size_t i = 0; i < from.size(); ++i)
            slots[size_t(to[i])].from = from[i];
        const int foreground = work.palette.foreground, background = work.palette.background;
        rearrange(work, slots, follows);
        if (!follows) { // the colours to draw with stay at their places
            work.palette.foreground = foreground;
            work.palette.background = background;
        }
    });
}

// ---- The clipboard

bool vn_paletteCopy(const vn_Palette &palette, vn_Palette *clipboard)
{
    if (palette.selectedCount() == 0)
        return false;
    *clipboard = {palette.bits, {}};
    // Locked entries are copied too, since copying doesn't change them. Only the channels are
    // taken, not the lock or the selection.
    for (const vn_PaletteEntry &entry : palette.entries)
        if (entry.isSelected)
            clipboard->entries.push_back({entry.channels});
    return true;
}

bool vn_paletteCut(vn_PaletteWork &work, vn_Palette *clipboard, bool follows)
{
    const std::vector<int> removed = vn_changeableSelection(work.palette);
    if (removed.empty())
        return false;
    // At least two entries must stay: of 10, up to 8 can be cut. This is checked before the
    // clipboard is overwritten, so a refused cut keeps its former content.
    if (int(removed.size()) > work.palette.size() - 2)
        return refuse("A palette needs at least 2 entries.");
    *clipboard = {work.palette.bits, {}};
    for (const int entry : removed)
        clipboard->entries.push_back({work.palette.entries[size_t(entry)].channels});
    return remove(work, removed, follows);
}

bool vn_palettePaste(vn_PaletteWork &work, const vn_Palette &source, bool isBefore, bool follows)
{
    vn_Palette &palette = work.palette;
    std::vector<vn_PaletteEntry> pasted = source.entries;
    for (vn_PaletteEntry &entry : pasted)
        for (uint8_t &channel : entry.channels)
            channel = uint8_t(vn_rescaled(channel, source.bits, palette.bits));

    // With a selection, the colours replace those of the selected entries in order, and what is
    // left over on either side is ignored: 3 colours on 5 entries change the first 3. No entry is
    // added, so no pixel needs a new number.
    if (palette.selectedCount() > 0) {
        const std::vector<int> targets = vn_changeableSelection(palette);
        return work.edit([&] {
            for (size_t i = 0; i < std::min(targets.size(), pasted.size()); ++i)
                palette.entries[size_t(targets[i])].channels = pasted[i].channels;
        });
    }
    if (palette.size() + source.size() > vn_maxPaletteEntries)
        return refuse("Maximal size of a palette is 65536.");
    return work.edit([&] {
        std::vector<Slot> slots = slotsOf(palette), added;
        for (vn_PaletteEntry &entry : pasted) {
            // Nothing else is selected in this branch, so afterwards the selection is exactly what
            // was pasted.
            entry.isSelected = true;
            added.push_back({-1, entry});
        }
        // With the foreground at 5, the new entries start at 5 if isBefore is set, else at 6.
        slots.insert(slots.begin() + palette.foreground + !isBefore, added.begin(), added.end());
        rearrange(work, slots, follows);
    });
}

// ---- Sorting and swapping entries

bool vn_paletteToggleLocks(vn_PaletteWork &work)
{
    return work.edit([&] {
        // Flips the lock of selected entries and leaves the others as they are.
        for (vn_PaletteEntry &entry : work.palette.entries)
            entry.isLocked ^= entry.isSelected;
    });
}

bool vn_paletteReverse(vn_PaletteWork &work, bool follows)
{
    const std::vector<int> from = vn_changeableEntries(work.palette);
    // Locked entries stay in place and the others are reversed around them: with 1 locked among
    // four entries, 0 and 3 change places, and 2 stays.
    return permute(work, from, {from.rbegin(), from.rend()}, follows);
}

static vn_Channels keyOf(const vn_Palette &palette, int entry, vn_PaletteOrder order)
{
    const vn_Channels &channels = palette.entries[size_t(entry)].channels;
    if (order == VN_BY_RGB)
        return {channels[0], channels[1], channels[2], 0};
    const auto top = float(palette.top());
    VN_RGBA colour = {float(channels[0]) / top, float(channels[1]) / top, float(channels[2]) / top, 1};
    VN_colorConvert(colour, VN_COLOUR_RGB, &colour, order == VN_BY_HLS ? VN_COLOUR_HLS : VN_COLOUR_HSV);
    // Rounds back to the levels of the palette, so that colours with almost the same values have
    // equal keys. The stable sort then keeps their former order.
    const auto level = [=](float value) { return uint8_t(value * top + 0.5f); };
    return {level(colour.red), level(colour.green), level(colour.blue), 0};
}

bool vn_paletteSort(vn_PaletteWork &work, vn_PaletteOrder order, bool follows)
{
    const std::vector<int> indexes = vn_changeableEntries(work.palette);
    std::vector<int> sorted = indexes;
    std::ranges::stable_sort(sorted, {}, [&](int entry) { return keyOf(work.palette, entry, order); });
    // The sorted entries are spread over the same places in ascending order: if 2, 5 and 7 sort as
    // 7, 2, 5, entry 7 goes to place 2, entry 2 to 5 and entry 5 to 7.
    return permute(work, sorted, indexes, follows);
}

bool vn_paletteHold(vn_Palette &palette)
{
    const std::vector<int> held = vn_changeableSelection(palette);
    for (const int entry : held)
        palette.entries[size_t(entry)].isHeld = true;
    // Clears the whole selection, also of locked entries that aren't held, so that the partners
    // for vn_paletteSwap() can be selected next.
    for (vn_PaletteEntry &entry : palette.entries)
        entry.isSelected = false;
    return !held.empty();
}

void vn_paletteRelease(vn_Palette &palette)
{
    // Selects exactly the held entries again and ends the holding.
    for (vn_PaletteEntry &entry : palette.entries)
        entry.isSelected = std::exchange(entry.isHeld, false);
}

bool vn_paletteSwap(vn_PaletteWork &work, bool follows)
{
    std::vector<int> held, selected;
    // Clears every held mark on the way, also of entries that find no partner below. An entry both
    // held and selected counts as held.
    for (int i = 0; i < work.palette.size(); ++i)
        if (vn_PaletteEntry &entry = work.palette.entries[size_t(i)]; std::exchange(entry.isHeld, false))
            held.push_back(i);
        else if (entry.isSelected && !entry.isLocked)
            selected.push_back(i);
    // Pairs are formed in ascending order, and surplus entries of the longer list stay. With 1 and
    // 2 held and 5 and 6 selected, `from` becomes 1, 2, 5, 6 and `to` 5, 6, 1, 2.
    const size_t count = std::min(held.size(), selected.size());
    held.resize(count);
    selected.resize(count);
    std::vector<int> from = held, to = selected;
    from.insert(from.end(), selected.begin(), selected.end());
    to.insert(to.end(), held.begin(), held.end());
    return permute(work, from, to, follows);
}

// ---- Colours of entries

bool vn_paletteGradate(vn_PaletteWork &work, const vn_Channels &first, const vn_Channels &last)
{
    const std::vector<int> indexes = vn_changeableEntries(work.palette);
    return work.edit([&] {
        for (size_t i = 0; i < indexes.size(); ++i) {
            // The first and last entry get exactly the given colours, and a single entry gets the
            // middle. Five entries from 0 to 100 get 0, 25, 50, 75 and 100.
            const float fraction = indexes.size() > 1 ? float(i) / float(indexes.size() - 1) : 0.5f;
            for (size_t c = 0; c < 4; ++c)
                work.palette.entries[size_t(indexes[i])].channels[c] =
                    uint8_t(float(first[c]) + fraction * float(last[c] - first[c]) + 0.5f);
        }
    });
}

bool vn_paletteMerge(vn_PaletteWork &work)
{
    const vn_Palette &palette = work.palette;
    const bool hasSelection = palette.selectedCount() > 0;
    std::vector<int> indexes(palette.entries.size());
    std::iota(indexes.begin(), indexes.end(), 0);
    std::vector<int> order;
    for (const int index : indexes)
        if (!hasSelection || palette.entries[size_t(index)].isSelected)
            order.push_back(index);
    const auto channels = [&](int entry) { return palette.entries[size_t(entry)].channels; };
    // Brings equal colours together, with the lowest number first, as the sort is stable.
    std::ranges::stable_sort(order, {}, channels);
    // Each duplicate takes over the number already found for the one before it, so a whole group
    // ends at its lowest entry: if 3, 7 and 9 are equal, pixels of 7 and 9 change to 3. The
    // entries themselves stay, which is why locks don't matter here.
    for (size_t i = 1; i < order.size(); ++i)
        if (channels(order[i]) == channels(order[i - 1]))
            indexes[size_t(order[i])] = indexes[size_t(order[i - 1])];
    return work.edit([&] {
        for (uint16_t &pixel : work.picture.pixels)
            pixel = uint16_t(indexes[pixel]);
    });
}

bool vn_paletteRemoveUnused(vn_PaletteWork &work)
{
    std::vector<int> removed = vn_changeableEntries(work.palette);
    std::erase_if(removed, [&](int entry) { return work.palette.entries[size_t(entry)].useCount > 0; });
    // Leaves at least two entries: if all 4 of a palette are unused, only the first two are
    // removed. The inner limit keeps a smaller palette from giving a negative count.
    removed.resize(std::min(removed.size(), size_t(std::max(work.palette.size() - 2, 0))));
    // Without pixels nothing is removed, as no use could be told. The pixels follow, so the
    // picture looks the same.
    return !removed.empty() && !work.picture.pixels.empty() && remove(work, removed, /*follows=*/true);
}

bool vn_paletteResize(vn_PaletteWork &work, int size)
{
    if (size < 2)
        return refuse("A palette needs at least 2 entries.");
    if (size > vn_maxPaletteEntries)
        return refuse("Maximal size of a palette is 65536.");
    return work.edit([&] {
        std::vector<Slot> slots = slotsOf(work.palette);
        // When the palette grows, only the new entries are selected afterwards.
        if (size > work.palette.size())
            for (vn_PaletteEntry &entry : work.palette.entries)
                entry.isSelected = false;
        const vn_PaletteEntry added = {
            .channels = {0, 0, 0, uint8_t(work.palette.top())}, .isLocked = false, .isSelected = true};
        // Cuts entries off at the end, locked ones too, or adds opaque black ones. When going from
        // 16 to 8, a foreground at 12 moves to 7, the last one kept.
        slots.resize(size_t(size), {-1, added});
        rearrange(work, slots, /*follows=*/false);
    });
}
