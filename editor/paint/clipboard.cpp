// The clipboard holds a piece of a picture, with its colour indexes if the picture has them.

#include <algorithm>
#include <utility>

#include "core/dialog/items.h"
#include "dialogs/texture_paint.h"
#include "draw/interface_colours.h"
#include "editor/paint/clips.h"
#include "editor/paint/history.h"
#include "editor/paint/tools.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"

using enum dialogs::texture_paint::Item;

// Returns the piece of a picture between two opposite corners. Parts outside the picture are left out.
template <class Picture>
static Picture extract(const Picture &picture, const vn_PaintArea &corners)
{
    // Both corners belong to the area, so the last valid ones are width - 1 and height - 1. In a
    // picture of 4 by 4, corners (2, 1) and (5, 3) give columns 2 to 3 and rows 1 to 3, a piece of
    // 2 by 3.
    const vn_PaintArea area =
        corners.ordered().within({0, 0, int(picture.width) - 1, int(picture.height) - 1});
    Picture piece;
    // Compiled only for picture types that have a ratio, which lets one template serve both the
    // RGBA and the indexed pictures. It comes before the early return, so an empty piece has the
    // ratio too.
    if constexpr (requires { piece.ratio; })
        piece.ratio = picture.ratio;
    if (area.isEmpty() || picture.pixels.empty())
        return piece;
    piece.width = area.width();
    piece.height = area.height();
    piece.pixels.reserve(size_t(area.width()) * size_t(area.height()));
    for (int y = area.y0; y <= area.y1; ++y) {
        // The 64-bit product keeps the offset of a row from overflowing int in a very large
        // picture.
        const auto row = picture.pixels.begin() + int64_t(y) * picture.width;
        piece.pixels.insert(piece.pixels.end(), row + area.x0, row + area.x1 + 1);
    }
    return piece;
}

vn_PaintPicture vn_paintPiece(const vn_PaintPicture &picture, const vn_PaintArea &corners)
{
    return extract(picture, corners);
}

vn_PaintPicture vn_paintPictureExtract(const vn_PaintArea &area)
{
    return extract(vn_paintSession->clip->picture, area);
}

vn_IndexedPicture vn_paintIndexExtract(const vn_PaintArea &area)
{
    return extract(vn_paintSession->clip->colours.picture, area);
}

void vn_paintClipboardCopy(const vn_PaintArea &area)
{
    vn_PaintSession &session = *vn_paintSession;
    session.clipboard = vn_paintPictureExtract(area);
    // Cleared in every mode: vn_paintClipFromClipboard takes non-empty indexes as the sign of an
    // indexed piece, and old ones would not belong to the new pixels. The old palette may stay, as
    // it is read only together with indexes.
    session.clipboardIndexes = {};
    if (session.clip->mode == VN_PAINT_INDEXES) {
        session.clipboardIndexes = vn_paintIndexExtract(area);
        session.clipboardPalette = session.clip->colours.palette;
    }
}

// ---- Commands

// Fills the area with the background colour, as one undo step.
static void clear(vn_PaintClip &clip, const vn_PaintArea &area)
{
    vn_PaintSession &session = *vn_paintSession;
    // vn_paintCurColSet below overwrites both values, so they are kept here and put back after the
    // fill. Otherwise the user would go on painting with the background colour.
    const auto colour = session.colour;
    const int entry = session.colourEntry;
    vn_paintStartRemember(clip.history);
    vn_undoAreaSave(area);
    vn_paintCurColSet(VN_buttonMiddle);
    for (int y = area.y0; y <= area.y1; ++y)
        for (int x = area.x0; x <= area.x1; ++x)
            vn_paintPlotPixel(x, y, /*coverage=*/1);
    vn_paintStopRemember(clip.history);
    session.colour = colour;
    session.colourEntry = entry;
}

void vn_paintClipCopy(bool cuts)
{
    const vn_PaintSession &session = *vn_paintSession;
    const vn_PaintArea area = vn_paintAllowedArea();
    // Copying has to come before clearing, or the clipboard would receive the background colour.
    // Both use the same area, so exactly what was copied is cleared.
    vn_paintClipboardCopy(area);
    if (cuts)
        clear(*session.clip, area);
}

// ---- The preview of the clipboard

vn_PaintArea vn_paintPreviewArea(const vn_PaintPicture &picture, int width, int height)
{
    // The longer side of the picture fills the preview and the other side shrinks in proportion.
    // For a picture of 200 by 100 and a size of 99 by 99, h is 49 and y is 25, which gives {0, 25,
    // 99, 74}.
    int w = width, h = height;
    if (picture.width > picture.height)
        h = int(double(picture.height) * w / picture.width);
    else if (picture.height > picture.width)
        w = int(double(picture.width) * h / picture.height);
    const int x = std::max((width - w) / 2, 0), y = std::max((height - h) / 2, 0);
    return {x, y, x + w, y + h};
}

void vn_paintClipboardPreviewDraw()
{
    const vn_PaintSession &session = *vn_paintSession;
    const VN_Scroll *item = vn_dialogItem(session.dialog, CLIPBOARD);
    if (!item)
        return;
    const int x0 = item->x1 + 1, y0 = item->y1 + 1, x1 = item->x2 - 1, y1 = item->y2 - 1;
    vn_dialogFill(VN_dialogLight, x0, y0, x1, y1);
    const vn_PaintPicture &picture = session.clipboard;
    if (!picture)
        return;

    // Passes the distance between the corners, not the number of pixels: the result includes both
    // its corners, so a width of 99 covers 100 pixels.
    const vn_PaintArea area = vn_paintPreviewArea(picture, x1 - x0, y1 - y0);
    const bool showsAlpha = session.clip->mode == VN_PAINT_ALPHA;
    std::vector<uint32_t> pixels;
    pixels.reserve(size_t(area.width()) * size_t(area.height()));
    for (int y = 0; y < area.height(); ++y)
        for (int x = 0; x < area.width(); ++x) {
            // Takes one source pixel for each preview pixel, without filtering. As x stays below
            // the area's width, the column stays inside the picture: with 200 columns shown in
            // 100, x = 99 reads column 198.
            const uint32_t pixel =
                picture.at(x * picture.width / area.width(), y * picture.height / area.height());
            // Repeats the alpha in red, green and blue, so it appears as a grey: 0x80 becomes
            // 0x808080.
            pixels.push_back(showsAlpha ? (pixel >> 24) * 0x010101 : pixel);
        }
    // The item's coordinates count from the same origin as the dialog's own, whereas drawing
    // counts from the dialog's corner, hence the subtraction.
    const int left = x0 - session.dialog->x1 + area.x0, low = y0 - session.dialog->y1 + area.y0;
    gl::rectzoom(1, 1);
    gl::lrectwrite(left, low, left + area.width() - 1, low + area.height() - 1, pixels.data());
}
