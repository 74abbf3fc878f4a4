// Drags the clipboard over the picture with a preview, and pastes it where the button is released

#include <math.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "editor/paint/clips.h"
#include "editor/paint/history.h"
#include "editor/paint/picture_view.h"
#include "editor/paint/tools.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"

// ---- Colour indexes

// Converts the clipboard's indexes to the clip's palette. An entry keeps its number if the colours match; otherwise
// another entry with the colour is used, or one is added at the end.
static std::vector<uint16_t> indexesFor(vn_Palette *palette)
{
    const vn_PaintSession &session = *vn_paintSession;
    const vn_Palette &source = session.clipboardPalette;
    constexpr int unknown = -1;
    std::vector<int> numbers(size_t(source.size()), unknown);
    const auto numberOf = [&](int entry) {
        const uint32_t colour = source.shown(entry);
        if (entry < palette->size() && palette->shown(entry) == colour)
            return entry;
        for (int i = 0; i < palette->size(); ++i)
            if (palette->shown(i) == colour)
                return i;
        if (palette->size() >= vn_maxPaletteEntries)
            return 0;
        vn_PaletteEntry added;
        for (size_t i = 0; i < 4; ++i)
            added.channels[i] =
                uint8_t(vn_rescaled(source.entries[size_t(entry)].channels[i], source.bits, palette->bits));
        palette->entries.push_back(added);
        return palette->size() - 1;
    };
    std::vector<uint16_t> pixels;
    pixels.reserve(session.clipboardIndexes.pixels.size());
    for (const uint16_t entry : session.clipboardIndexes.pixels) {
        int &number = numbers[std::min(size_t(entry), numbers.size() - 1)];
        if (number == unknown)
            number = numberOf(/*entry=*/int(&number - numbers.data()));
        pixels.push_back(uint16_t(number));
    }
    return pixels;
}

// Reduces the clipboard to the clip's palette if the clip has colour indexes. Returns false if the user stops the
// reduction.
static bool makeIndexes(const vn_PaintClip &clip)
{
    vn_PaintSession &session = *vn_paintSession;
    if (clip.mode != VN_PAINT_INDEXES || !session.clipboardIndexes.pixels.empty())
        return true;
    session.clipboardPalette = clip.colours.palette;
    return vn_paintReduce(session.clipboard, session.clipboardPalette, vn_paintDitherChoice(),
                          &session.clipboardIndexes);
}

// ---- Blending

// Left button: pastes with the clipboard's own alpha; middle button: with the alpha of the drawing colour; right
// button: pastes below the picture.
static uint32_t blended(uint32_t picture, uint32_t pasted, int button)
{
    const bool isBelow = button == VN_buttonRight;
    const uint32_t weight = isBelow                     ? picture >> 24
                            : button == VN_buttonMiddle ? vn_paintSession->colour[3]
                                                        : pasted >> 24;
    const uint32_t upper = isBelow ? picture : pasted, lower = isBelow ? pasted : picture;
    uint32_t pixel = 0;
    for (int shift = 0; shift < 32; shift += 8)
        pixel |= ((upper >> shift & 255) * weight + (lower >> shift & 255) * (255 - weight)) / 255 << shift;
    return vn_paintReplaceChannels(picture, pixel);
}

// Blends the clipboard into the picture, with its lower left corner at this pixel. indexes: the clipboard's colour
// indexes, or empty.
static void blend(int x0, int y0, int button, const std::vector<uint16_t> &indexes)
{
    const vn_PaintPicture &source = vn_paintSession->clipboard;
    vn_PaintClip &clip = *vn_paintSession->clip;
    const vn_PaintArea area =
        vn_PaintArea{x0, y0, x0 + source.width - 1, y0 + source.height - 1}.within(vn_paintAllowedArea());
    for (int y = area.y0; y <= area.y1; ++y)
        for (int x = area.x0; x <= area.x1; ++x) {
            uint32_t &pixel = clip.picture.at(x, y);
            if (indexes.empty()) {
                pixel = blended(pixel, source.at(x - x0, y - y0), button);
                continue;
            }
            const uint16_t entry = indexes[size_t(y - y0) * size_t(source.width) + size_t(x - x0)];
            clip.colours.picture.pixels[size_t(y) * size_t(clip.picture.width) + size_t(x)] = entry;
            pixel = clip.colours.palette.shown(entry);
        }
}

// ---- The tool

namespace
{
// A saved piece of the current picture
struct Piece {
    vn_PaintArea area;
    vn_PaintPicture picture;
    vn_IndexedPicture indexes;

    explicit Piece(const vn_PaintArea &taken)
        : area(taken.within(vn_paintSession->clip->picture.area())),
          picture(area.isEmpty() ? vn_PaintPicture() : vn_paintPictureExtract(area)),
          indexes(area.isEmpty() ? vn_IndexedPicture() : vn_paintIndexExtract(area))
    {
    }
    void putBack() const
    {
        vn_PaintClip &clip = *vn_paintSession->clip;
        for (int y = 0; y < picture.height; ++y) {
            const int64_t to = int64_t(area.y0 + y) * clip.picture.width + area.x0,
                          from = int64_t(y) * picture.width;
            std::copy_n(picture.pixels.begin() + from, picture.width, clip.picture.pixels.begin() + to);
            if (!indexes.pixels.empty())
                std::copy_n(indexes.pixels.begin() + from, picture.width,
                            clip.colours.picture.pixels.begin() + to);
        }
    }
};
} // namespace

// Returns the area for the clipboard: with its upper left corner at the pointer. If it snaps to the grid, the corner at
// the grid's origin is used instead.
static vn_PaintArea areaOfClipboard()
{
    const vn_PaintSession &session = *vn_paintSession;
    const vn_PaintGrid &grid = session.grid;
    const int width = session.clipboard.width, height = session.clipboard.height;
    auto [x, y] = vn_paintPixelAtPointer();
    if (vn_paintSnaps()) {
        const auto nearest = [](int coordinate, int spacing, int offset) {
            return int(lround(double(coordinate - offset) / spacing)) * spacing + offset;
        };
        const bool isFromRight =
                       grid.origin == vn_PaintGrid::BOTTOM_RIGHT || grid.origin == vn_PaintGrid::TOP_RIGHT,
                   isFromTop =
                       grid.origin == vn_PaintGrid::TOP_LEFT || grid.origin == vn_PaintGrid::TOP_RIGHT;
        x = nearest(x, grid.columns, grid.xOffset) - (isFromRight ? width - 1 : 0);
        y = nearest(y, grid.rows, grid.yOffset) - (isFromTop ? height - 1 : 0);
    } else {
        y -= height;
    }
    return {x, y, x + width - 1, y + height - 1};
}

static void pasteIntoView(int button)
{
    vn_PaintClip &clip = *vn_paintSession->clip;
    vn_Palette palette = clip.colours.palette;
    const std::vector<uint16_t> indexes =
        clip.mode == VN_PAINT_INDEXES ? indexesFor(&palette) : std::vector<uint16_t>();
    const vn_Palette former = std::exchange(clip.colours.palette, palette);

    vn_PaintArea area = areaOfClipboard();
    Piece below(area);
    const auto show = [&] {
        blend(area.x0, area.y0, button, indexes);
        vn_paintViewRedrawRect(area);
        vn_paintRubberBox(area);
    };
    const auto remove = [&] {
        vn_paintRubberBox(area);
        below.putBack();
        vn_paintViewRedrawRect(area);
    };
    show();
    while (vn_stillHeld(button)) {
        const vn_PaintArea newArea = areaOfClipboard();
        if (newArea == area)
            continue;
        remove();
        area = newArea;
        below = Piece(area);
        show();
    }
    remove();

    clip.colours.palette = former;
    vn_paintStartRemember(clip.history);
    if (palette == former)
        vn_undoAreaSave(area);
    else
        vn_undoClipChangeSave();
    clip.colours.palette = palette;
    blend(area.x0, area.y0, button, indexes);
    clip.colours.countPixels();
    vn_paintStopRemember(clip.history);
    vn_paintViewRedrawRect(area);
    if (palette != former)
        vn_paintNotifyForegroundChanged(/*isDragged=*/false);
}

// Replaces the whole picture by the clipboard. This is what the tool does while the dialog shows the list of clips.
static void replacePicture()
{
    const vn_PaintSession &session = *vn_paintSession;
    vn_PaintClip &clip = *session.clip;
    vn_paintStartRemember(clip.history);
    vn_undoClipChangeSave();
    if (clip.mode == VN_PAINT_INDEXES) {
        const std::vector<uint16_t> indexes = indexesFor(&clip.colours.palette);
        clip.colours.picture = {session.clipboard.width, session.clipboard.height, indexes};
        clip.unreduced = session.clipboard;
        clip.colours.countPixels();
    }
    const vn_PaintArea cropped = vn_paintCroppedArea(clip);
    const int width = clip.picture.width, height = clip.picture.height;
    clip.picture = session.clipboard;
    if (clip.mode == VN_PAINT_INDEXES)
        for (size_t i = 0; i < clip.picture.pixels.size(); ++i)
            clip.picture.pixels[i] = clip.colours.palette.shown(clip.colours.picture.pixels[i]);
    vn_paintClipCrop(clip,
                     vn_paintAreaScaled(cropped, width, height, clip.picture.width, clip.picture.height));
    vn_paintStopRemember(clip.history);
    vn_paintClipActivate(&clip);
}

void vn_paintPasteTool(int button)
{
    const vn_PaintSession &session = *vn_paintSession;
    if (!session.clipboard || session.clip->isDummy || !makeIndexes(*session.clip))
        return;
    session.showsPicture ? pasteIntoView(button) : replacePicture();
}
