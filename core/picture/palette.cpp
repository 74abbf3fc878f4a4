/*
 * Makes, edits, reads and writes colour palettes, and keeps an indexed picture consistent with its
 * palette. A change goes through remember(), which stores the former state in an undo step;
 * exchange() swaps that state with the current one, so the same step serves undo and redo.
 * countPixels() runs after each of these, because it limits pixels to existing entries and renews
 * the use counts that comparisons include.
 */
#include "core/picture/palette.h"

#include <stdio.h>

#include <algorithm>
#include <memory>
#include <utility>

#include "core/system/colour_models.h"
#include "core/system/new_file.h"
#include "core/system/plain_numbers.h"
#include "core/system/read_file.h"
#include "core/system/vector.h"

uint32_t vn_Palette::shown(int entry) const
{
    uint32_t packed = 0;
    // With 5 bits, 16 becomes (2 * 16 * 255 + 31) / 62 = 132. Alpha ends up in the highest byte.
    for (size_t i = 0; i < 4; ++i)
        packed |= uint32_t(vn_rescaled(entries[size_t(entry)].channels[i], bits, 8)) << (8 * i);
    return packed;
}

int vn_Palette::selectedCount() const
{
    return int(std::ranges::count_if(entries, &vn_PaletteEntry::isSelected));
}

vn_Palette vn_defaultPalette()
{
    vn_Palette palette;
    palette.entries.resize(256);
    const auto set = [&](int entry, float red, float green, float blue) {
        const auto level = [](float value) { return uint8_t(value * 255 + 0.5f); };
        palette.entries[size_t(entry)].channels = {level(red), level(green), level(blue), 255};
    };
    // From white at entry 0 to black at 15, which becomes the background below.
    for (int i = 0; i < 16; ++i)
        set(i, 1 - float(i) / 15, 1 - float(i) / 15, 1 - float(i) / 15);
    for (int column = 0; column < 16; ++column)
        for (int row = 1; row < 16; ++row) {
            // Four hues in each quarter of the circle: column 5 has 0.25 + 1/12 = 1/3, green.
            // Saturation grows up to row 8, then brightness falls to 2/9 in row 15.
            static constexpr float hues[] = {0, 1.0f / 12, 1.0f / 8, 1.0f / 6};
            VN_RGBA colour = {0.25f * float(column / 4) + hues[column % 4], std::min(float(row) / 8, 1.0f),
                              std::min(1 - float(row - 8) / 9, 1.0f), 1};
            VN_colorConvert(colour, VN_COLOUR_HSV, &colour, VN_COLOUR_RGB);
            set(column + 16 * row, colour.red, colour.green, colour.blue);
        }
    palette.background = 15;
    return palette;
}

// ---- Undo

bool vn_PaletteWork::remember(State former)
{
    // Must come before the comparison: if entries were removed, it changes pixels, too.
    countPixels();
    const bool isSamePicture = former.picture == picture;
    if (isSamePicture && former.palette == palette)
        return false;
    // An unchanged picture isn't stored, which keeps steps of the palette small.
    if (isSamePicture)
        former.picture.reset();
    const size_t size = former.palette.entries.size() * sizeof(vn_PaletteEntry) +
                        (former.picture ? former.picture->pixels.size() * sizeof(uint16_t) : 0);
    // Read before the state is moved into the step.
    const bool isOfPicture = former.picture.has_value();
    VN_startRemember(steps());
    VN_insertUndoNode(
        steps(),
        {int64_t(size), [this, state = std::move(former)]() mutable { exchange(state); }, isOfPicture});
    VN_stopRemember(steps());
    return true;
}

void vn_PaletteWork::exchange(State &state)
{
    std::swap(palette, state.palette);
    if (state.picture)
        std::swap(picture, *state.picture);
    else if (!picture.pixels.empty()) { // the picture may be newer than this step, so entries in use are kept
        // If the restored palette has 16 entries and the highest pixel is 20, entries 16 to 20 are
        // taken over from the palette just replaced. Otherwise countPixels() would turn those
        // pixels into 15.
        const int used = *std::ranges::max_element(picture.pixels) + 1;
        for (int i = palette.size(); i < used; ++i)
            palette.entries.push_back(state.palette.entries[size_t(i)]);
    }
    countPixels();
}

void vn_PaletteWork::forgetSteps()
{
    VN_undoDisposeList(steps());
    countPixels(); // the picture may have changed, too
}

// Pixels whose entry no longer exists get the last entry.
void vn_PaletteWork::countPixels()
{
    for (vn_PaletteEntry &entry : palette.entries)
        entry.useCount = 0;
    // If there are pixels, the palette needs at least one entry.
    for (uint16_t &pixel : picture.pixels) {
        pixel = uint16_t(std::min(int(pixel), palette.size() - 1));
        ++palette.entries[pixel].useCount;
    }
}

// ---- Files

bool vn_readPalette(const std::string &path, vn_Palette *palette)
{
    const std::unique_ptr<FILE, int (*)(FILE *)> file(vn_openToRead(path.c_str()), fclose);
    int columns, rows;
    // Dividing avoids an overflow of columns * rows: with 300 rows, 65536 / 300 allows 218
    // columns.
    if (!file || fscanf(file.get(), "%d %d%*[^\n]", &columns, &rows) < 2 || columns < 1 || rows < 1 ||
        columns > vn_maxPaletteEntries / rows)
        return false;
    // The first round only ends the line of the sizes, so four more lines are skipped, as many as
    // vn_writePalette puts there.
    for (int line = 0; line < 5; ++line) // settings of viewers, not needed here
        for (int c; (c = getc(file.get())) != '\n' && c != EOF;) {
        }

    const PlainNumbers plain;
    // Filled separately, so that *palette stays unchanged if an entry can't be read.
    vn_Palette read;
    read.entries.resize(size_t(columns * rows));
    for (vn_PaletteEntry &entry : read.entries) {
        float channels[3];
        if (fscanf(file.get(), "%f %f %f%*[^\n]", &channels[0], &channels[1], &channels[2]) < 3)
            return false;
        // Values outside 0 to 1 are clamped, and NaN becomes 0, since it isn't above 0.
        for (size_t i = 0; i < 3; ++i)
            entry.channels[i] = channels[i] > 0 ? uint8_t(std::min(channels[i], 1.0f) * 255 + 0.5f) : 0;
        entry.channels[3] = 255;
    }
    read.background = std::min(read.size() - 1, 1);
    *palette = std::move(read);
    return true;
}

bool vn_writePalette(const std::string &path, const vn_Palette &palette)
{
    NewFile target(path.c_str());
    FILE *file = target.file();
    if (!file)
        return false;
    // Looks for the smallest divisor from 10 on: 256 entries give 16 x 16. A prime number such as
    // 17 gives one column, so columns times rows is always the size.
    int columns = 10;
    while (columns < palette.size() && palette.size() % columns != 0)
        ++columns;
    if (columns >= palette.size())
        columns = 1;
    const PlainNumbers plain;
    fprintf(file, "%d %d\n1.0\n0.0 0.0\n0\n\n", columns, palette.size() / columns);
    for (int i = 0; i < palette.size(); ++i) {
        const uint32_t shown = palette.shown(i);
        // Alpha isn't written; reading sets it to 255.
        fprintf(file, "%f %f %f\n", double(shown & 255) / 255, double(shown >> 8 & 255) / 255,
                double(shown >> 16 & 255) / 255);
    }
    return target.keep();
}
