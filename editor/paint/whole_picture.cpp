// Rotates, mirrors or offsets a clip's whole picture or the selection

#include <algorithm>
#include <array>
#include <utility>

#include "core/matter/texture2d.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "editor/paint/clips.h"
#include "editor/paint/history.h"
#include "editor/paint/model_view.h"
#include "editor/paint/picture_view.h"
#include "editor/paint/tools.h"
#include "editor/ui/status.h"

namespace
{
// Another change undoes each of these, so no copy of the picture is kept.
enum WholeChange {
    TURN_LEFT, // a quarter turn counter-clockwise
    TURN_RIGHT,
    MIRROR_LEFT_RIGHT,
    MIRROR_TOP_BOTTOM,
    OFFSET_HALF // what leaves at one side comes back at the other
};
} // namespace

// ---- Pixels as colours or indexes, the lowest row first

// Works on small squares, which are read and written row by row to use the processor's cache well.
template <class Pixel>
static std::vector<Pixel> turned(const std::vector<Pixel> &pixels, int width, int height, bool isLeft)
{
    // Squares at the right and top borders can be smaller: a width of 40 is split into 16, 16 and
    // 8 columns.
    constexpr int side = 16;
    std::vector<Pixel> result(pixels.size());
    std::array<std::array<Pixel, side>, side> square;
    for (int low = 0; low < height; low += side)
        for (int left = 0; left < width; left += side) {
            const int columns = std::min(side, width - left), rows = std::min(side, height - low);
            for (int y = 0; y < rows; ++y)
                for (int x = 0; x < columns; ++x)
                    square[size_t(x)][size_t(isLeft ? rows - 1 - y : y)] =
                        pixels[size_t(low + y) * size_t(width) + size_t(left + x)];
            for (int x = 0; x < columns; ++x) {
                // The result has rows of `height` pixels. A left turn takes (x, y) to (height - 1
                // - y, x), a right turn to (y, width - 1 - x). In a picture of 3 x 2 pixels, the
                // pixel (2, 0) goes to (1, 2) or (0, 0).
                const int row = isLeft ? left + x : width - 1 - left - x,
                          start = isLeft ? height - low - rows : low;
                std::copy_n(square[size_t(x)].begin(), rows,
                            result.begin() + ptrdiff_t(row) * height + start);
            }
        }
    return result;
}

// Works in place on the area alone; `width` is the length of a whole row of the picture. From top
// to bottom, rows are swapped in pairs from the outside inwards, and the middle row of an odd
// number stays.
template <class Pixel>
static void mirror(std::vector<Pixel> *pixels, int width, const vn_PaintArea &area, bool isLeftRight)
{
    const auto row = [=](int y) { return pixels->begin() + ptrdiff_t(y) * width; };
    if (isLeftRight)
        for (int y = area.y0; y <= area.y1; ++y)
            std::reverse(row(y) + area.x0, row(y) + area.x1 + 1);
    else
        for (int low = area.y0, top = area.y1; low < top; ++low, --top)
            std::swap_ranges(row(low) + area.x0, row(low) + area.x1 + 1, row(top) + area.x0);
}

template <class Pixel>
static void offset(std::vector<Pixel> *pixels, int width, int byColumns, int byRows)
{
    // Moves whole rows first: row `byRows` becomes the lowest one, and the rows below it come back
    // at the top. The loop then does the same with the columns of each row. The width must not be
    // 0, or the loop would never end.
    std::rotate(pixels->begin(), pixels->begin() + ptrdiff_t(byRows) * width, pixels->end());
    for (auto row = pixels->begin(); row != pixels->end(); row += width)
        std::rotate(row, row + byColumns, row + width);
}

// ---- The whole picture

template <class Picture>
static void change(Picture *picture, WholeChange operation, bool isOffset)
{
    // A clip needn't have all of its pictures: `unreduced`, for one, belongs to VN_PAINT_INDEXES.
    if (picture->pixels.empty())
        return;
    const int width = picture->width, height = picture->height;
    switch (operation) {
    case TURN_LEFT:
    case TURN_RIGHT:
        picture->pixels = turned(picture->pixels, width, height, operation == TURN_LEFT);
        std::swap(picture->width, picture->height);
        // A turned pixel exchanges its width and height, so a ratio of 2 becomes 0.5. Picture
        // types without a ratio skip this.
        if constexpr (requires { picture->ratio; })
            if (picture->ratio > 0)
                picture->ratio = 1 / picture->ratio;
        break;
    case MIRROR_LEFT_RIGHT:
    case MIRROR_TOP_BOTTOM:
        mirror(&picture->pixels, width, {0, 0, width - 1, height - 1}, operation == MIRROR_LEFT_RIGHT);
        break;
    case OFFSET_HALF: // the halves of an odd size differ, so they alternate
        // A width of 5 moves by 3 the first time and by 2 the next time, together one full round.
        // An even width of 4 moves by 2 both times.
        offset(&picture->pixels, width, (width + !isOffset) / 2, (height + !isOffset) / 2);
    }
}

// The texture goes on showing the same part of the picture.
static void moveCrop(vn_PaintClip &clip, WholeChange operation)
{
    const bool mirrors = operation == MIRROR_LEFT_RIGHT || operation == MIRROR_TOP_BOTTOM;
    const int quarters = operation == TURN_LEFT           ? 1
                         : operation == MIRROR_TOP_BOTTOM ? 2 // the same as left-right and half a turn
                         : operation == TURN_RIGHT        ? 3
                                                          : 0;
    // `saved` describes a mirroring followed by quarter turns. A new mirroring comes after the
    // turns, and moving it in front of them reverses their direction: left-right after one left
    // turn gives isMirrored and 4 - 1 = 3 quarters. This must happen before the return below, as
    // clips without a cropped texture need it too.
    clip.saved.isMirrored ^= mirrors;
    clip.saved.quarters = ((mirrors ? 4 - clip.saved.quarters : clip.saved.quarters) + quarters) % 4;
    if (!clip.texture || !clip.texture->cropOn)
        return;

    int width = clip.picture.width, height = clip.picture.height;
    // Uses the size before the change, so moveCrop() has to run before the pictures are turned.
    const vn_PaintArea cropped = vn_paintCroppedArea(clip);
    const vn_PaintArea moved =
        vn_paintAreaTurned(mirrors ? vn_paintAreaMirrored(cropped, width) : cropped, width, height, quarters);
    // After an odd number of quarter turns, the picture's sides are exchanged, and the moved crop
    // counts in the new size.
    if (quarters % 2)
        std::swap(width, height);
    vn_paintCropTexture(clip.texture, moved, width, height);
}

static void changePictures(vn_PaintClip &clip, WholeChange operation)
{
    if (operation != OFFSET_HALF)
        moveCrop(clip, operation);
    // The picture, its unreduced form and the indexed picture must keep the same size and layout,
    // so all get the same operation. They also get the same isOffset, which is flipped only after
    // the last of them.
    for (vn_PaintPicture *picture : {&clip.picture, &clip.unreduced})
        change(picture, operation, clip.isOffset);
    change(&clip.colours.picture, operation, clip.isOffset);
    if (operation == OFFSET_HALF)
        clip.isOffset = !clip.isOffset;
}

// ---- Commands

static void showAll()
{
    vn_paintViewNewPicture();
    vn_paintClipTexture3D(*vn_paintSession->clip);
    vn_paintElemDraw();
}

static WholeChange opposite(WholeChange change)
{
    // Mirrorings are their own opposites, and so is the offset, with the help of the clip's
    // isOffset.
    return change == TURN_LEFT ? TURN_RIGHT : change == TURN_RIGHT ? TURN_LEFT : change;
}

static void changeWhole(WholeChange operation)
{
    vn_PaintClip &clip = *vn_paintSession->clip;
    VN_cursorChange(VN_CURSOR_BUSY);
    vn_paintStartRemember(clip.history);
    // One node serves undo and redo: each run performs the opposite of the last change and
    // remembers it. After TURN_LEFT, undo turns right, and redo turns left again. The reference to
    // the clip stays valid while the clip exists, since the session keeps its clips in a
    // std::list, which doesn't move them.
    VN_insertUndoNode(&clip.history, {sizeof operation, [&clip, lastChange = operation]() mutable {
                                          lastChange = opposite(lastChange);
                                          changePictures(clip, lastChange);
                                          vn_paintViewNewPicture();
                                      }});
    changePictures(clip, operation);
    vn_paintStopRemember(clip.history);
    showAll();
    VN_cursorChange(VN_CURSOR_NORMAL);
}

void vn_paintOffsetHalfCommand()
{
    changeWhole(OFFSET_HALF);
}

// Returns the area inside the selection's outline; the pixels below the outline don't change.
static vn_PaintArea insideOf(const vn_PaintArea &box)
{
    return box.widened(-1);
}

template <class Pixel>
static void turnPart(std::vector<Pixel> *pixels, int width, const vn_PaintArea &from, const vn_PaintArea &to,
                     bool isLeft)
{
    const auto row = [=](int y) { return pixels->begin() + ptrdiff_t(y) * width; };
    // The two areas can overlap, so the piece is copied out completely before anything is written.
    // `to` must have the size of `from` with width and height exchanged.
    std::vector<Pixel> piece;
    for (int y = from.y0; y <= from.y1; ++y)
        piece.insert(piece.end(), row(y) + from.x0, row(y) + from.x1 + 1);
    piece = turned(piece, from.width(), from.height(), isLeft);
    for (int y = to.y0; y <= to.y1; ++y)
        std::copy_n(piece.begin() + ptrdiff_t(y - to.y0) * to.width(), to.width(), row(y) + to.x0);
}

// Rotates the selection about its centre, moved away from the borders where needed.
static void turnSelection(bool isLeft)
{
    vn_PaintSession &session = *vn_paintSession;
    vn_PaintClip &clip = *session.clip;
    const vn_PaintPicture &picture = clip.picture;
    vn_PaintArea box = session.selection;
    if (box.x1 - box.x0 >= picture.height || box.y1 - box.y0 >= picture.width) {
        vn_printMessage(VN_SEVERITY_WARNING, "The rotated selection cannot fit in this image");
        return;
    }
    // With an odd number of pixels, the selection has a centre pixel to turn about.
    const auto makeEven = [](int *low, int *high) {
        // An odd difference means an even number of pixels. The box then grows by one at its low
        // side, or shrinks at the high side if it already touches the border: 3 to 8 becomes 2 to
        // 8, and 0 to 5 becomes 0 to 4.
        if ((*high - *low) % 2)
            --*(*low > 0 ? low : high);
    };
    makeEven(&box.x0, &box.x1);
    makeEven(&box.y0, &box.y1);
    // The differences of the turned box, one less than its width and height. For x 10 to 20 and y
    // 10 to 14 they are 4 and 10, so the target is x 13 to 17 and y 7 to 17, about the same centre
    // (15, 12).
    const int across = box.y1 - box.y0, up = box.x1 - box.x0;
    const int x = std::clamp((box.x0 + box.x1 - across) / 2, 0, picture.width - 1 - across),
              y = std::clamp((box.y0 + box.y1 - up) / 2, 0, picture.height - 1 - up);
    const vn_PaintArea target = {x, y, x + across, y + up};

    vn_paintStartRemember(clip.history);
    // Only the target is written, so only it is saved, and before the writing. What the target
    // doesn't cover of the former place keeps its pixels.
    vn_undoAreaSave(insideOf(target));
    // A box one pixel wide or high has nothing inside; then only the selection itself turns.
    if (!insideOf(box).isEmpty()) {
        turnPart(&clip.picture.pixels, picture.width, insideOf(box), insideOf(target), isLeft);
        if (clip.mode == VN_PAINT_INDEXES)
            turnPart(&clip.colours.picture.pixels, picture.width, insideOf(box), insideOf(target), isLeft);
        // The target overwrites pixels while the former place keeps its own, so the number of
        // pixels per colour can change. Mirroring only exchanges pixels and needs no new count.
        clip.colours.countPixels();
    }
    vn_paintStopRemember(clip.history);
    session.selection = target;
    showAll();
}

void vn_paintRotateCommand(bool counterClockwise)
{
    if (vn_paintSession->hasSelection)
        turnSelection(counterClockwise);
    else
        changeWhole(counterClockwise ? TURN_LEFT : TURN_RIGHT);
}

void vn_paintMirrorCommand(bool leftRight)
{
    if (!vn_paintSession->hasSelection)
        return changeWhole(leftRight ? MIRROR_LEFT_RIGHT : MIRROR_TOP_BOTTOM);
    vn_PaintClip &clip = *vn_paintSession->clip;
    const vn_PaintArea area = insideOf(vn_paintSession->selection);
    // Returns before an undo step is opened.
    if (area.isEmpty())
        return;
    vn_paintStartRemember(clip.history);
    vn_undoAreaSave(area);
    mirror(&clip.picture.pixels, clip.picture.width, area, leftRight);
    if (clip.mode == VN_PAINT_INDEXES)
        mirror(&clip.colours.picture.pixels, clip.picture.width, area, leftRight);
    vn_paintStopRemember(clip.history);
    showAll();
}
