// Drags lines, ellipses and rectangles as a rubber band, and paints them when the button is released. Selects
// rectangles, too.

#include <math.h>
#include <stdlib.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "core/system/event.h"
#include "editor/paint/dialog.h"
#include "editor/paint/history.h"
#include "editor/paint/picture_view.h"
#include "editor/paint/tools.h"
#include "editor/ui/dialog/event.h"
#include "platform/gl/gl.h"

// ---- Dragging

static bool ctrlHeld()
{
    return gl::getbutton(gl::LEFTCTRLKEY) || gl::getbutton(gl::RIGHTCTRLKEY);
}

// Clamps a place to the picture, which must have at least one pixel: std::clamp needs a lower
// bound that isn't above the upper one.
static std::pair<int, int> inside(int x, int y)
{
    const vn_PaintPicture &picture = vn_paintSession->clip->picture;
    return {std::clamp(x, 0, picture.width - 1), std::clamp(y, 0, picture.height - 1)};
}

static std::pair<int, int> placeOfPointer()
{
    const auto [x, y] = vn_paintSnapPointer();
    return inside(x, y);
}

static std::pair<int, int> placeOfSquare(int startX, int startY)
{
    const auto [x, y] = placeOfPointer();
    if (!vn_shiftHeld())
        return {x, y};
    const vn_PaintPicture &picture = vn_paintSession->clip->picture;
    // The longer of the two distances gives the side, cut to the room between the start and the
    // border on the pointer's side. In a picture of 100 x 50 pixels, from (90, 10) to (99, 40):
    // the distances are 9 and 30, the rooms 9 and 39, so the side is 9 and the corner (99, 19).
    const int roomX = x < startX ? startX : picture.width - 1 - startX,
              roomY = y < startY ? startY : picture.height - 1 - startY;
    const int side = std::min({std::max(abs(x - startX), abs(y - startY)), roomX, roomY});
    return {startX + (x < startX ? -side : side), startY + (y < startY ? -side : side)};
}

// Returns the last position of the pointer. show(x, y) draws the rubber band to there; a second call removes it.
template <class Place, class Show>
static std::pair<int, int> drag(int startX, int startY, Place positionNow, Show show)
{
    std::pair<int, int> end = {startX, startY};
    // From here to the last call, the band to `end` is on the screen. It must be removed before
    // `end` changes, so show() has to draw the same pixels whenever it gets the same position.
    show(end.first, end.second);
    do {
        vn_paintShowToolHelp(/*isForced=*/false); // the help changes with the modifier keys
        const std::pair<int, int> position = positionNow();
        if (position != end) {
            show(end.first, end.second);
            end = position;
            show(end.first, end.second);
        }
    } while (vn_stillHeld());
    show(end.first, end.second);
    return end;
}

// Paints in one undo step, if anything changes.
template <class Paint>
static void paintStep(const vn_PaintArea &area, Paint paint)
{
    const vn_PaintSession &session = *vn_paintSession;
    VN_UndoList &history = session.clip->history;
    vn_paintStartRemember(history);
    paint();
    vn_paintStopRemember(history);
    // The brush can reach beyond the shape's own line by its radius.
    vn_paintViewRedrawRect(area.widened(session.radius));
    vn_paintShowToolHelp(/*isForced=*/false);
}

// ---- Lines

void vn_paintLineTool()
{
    const auto [startX, startY] = placeOfPointer();
    const int x0 = startX, y0 = startY;
    const auto positionNow = [=] {
        const auto [x, y] = placeOfPointer();
        if (!vn_shiftHeld())
            return std::pair(x, y);
        // With Shift, the line follows the longer distance: from (10, 10) with the pointer at (30,
        // 15), it ends at (30, 10). Equal distances give a vertical line.
        const bool isFlat = abs(y - y0) < abs(x - x0);
        return isFlat ? std::pair(x, y0) : std::pair(x0, y);
    };
    // The band walks the same pixels as the final line. As the first one is included, a click
    // without a drag still paints a dab.
    const auto [x1, y1] = drag(x0, y0, positionNow, [=](int x, int y) {
        vn_paintLineWalk(x0, y0, x, y, /*withFirst=*/true, vn_paintRubberPixel);
    });
    const int endX = x1, endY = y1;
    paintStep(vn_PaintArea{x0, y0, endX, endY}.ordered(),
              [=] { vn_paintLineWalk(x0, y0, endX, endY, /*withFirst=*/true, vn_paintPenDab); });
}

// ---- Ellipses

// Visits the points of a quarter ellipse, relative to its centre: by columns and by rows, so that steep parts have no
// gaps.
template <class Visit>
static void forEllipse(int rx, int ry, Visit visit)
{
    const auto reach = [](int distance, int along, int across) {
        // With a radius of 0 the fraction stays 0, which avoids a division by zero and turns the
        // ellipse into a straight line. Adding 0.5 rounds to the nearest pixel: for rx = 4 and ry
        // = 2, column 3 gives 1.32, so row 1.
        const double fraction = along > 0 ? double(distance) / along : 0;
        return int(across * sqrt(1 - fraction * fraction) + 0.5);
    };
    for (int x = 0; x <= rx; ++x)
        visit(x, reach(x, rx, ry));
    for (int y = 0; y <= ry; ++y)
        visit(reach(y, ry, rx), y);
}

void vn_paintOutlineEllipse(int cx, int cy, int rx, int ry)
{
    forEllipse(rx, ry, [=](int x, int y) {
        vn_paintPenDab(cx + x, cy + y);
        vn_paintPenDab(cx - x, cy + y);
        vn_paintPenDab(cx + x, cy - y);
        vn_paintPenDab(cx - x, cy - y);
    });
}

static void fillArea(const vn_PaintArea &area)
{
    // vn_paintPlotPixel() takes only pixels of the allowed area, so the parts of a shape outside
    // the selection or the picture are cut off here. If nothing is left, the loops don't run.
    const vn_PaintArea allowed = area.within(vn_paintAllowedArea());
    for (int y = allowed.y0; y <= allowed.y1; ++y)
        for (int x = allowed.x0; x <= allowed.x1; ++x)
            vn_paintPlotPixel(x, y, /*coverage=*/1);
}

void vn_paintFillEllipse(int cx, int cy, int rx, int ry)
{
    if (rx < 0 || ry < 0)
        return;
    std::vector<int> reach(size_t(ry) + 1, 0); // half the width for each distance from the centre's row
    // Several columns can end in the same row, and the widest one counts. For rx = 4 and ry = 2,
    // the reaches are 4, 3 and 2 from the centre's row outwards, so the rows are 5, 7, 9, 7 and 5
    // pixels wide.
    forEllipse(rx, ry, [&](int x, int y) { reach[size_t(y)] = std::max(reach[size_t(y)], x); });
    for (int y = -ry; y <= ry; ++y) {
        const int side = reach[size_t(abs(y))];
        fillArea({cx - side, cy + y, cx + side, cy + y});
    }
}

// Draws a diagonal cross at the centre of the pixel.
static void drawCentre(int x, int y)
{
    constexpr int half = 15;
    const auto [left, low] = vn_paintToScreen(x, y);
    const int middle = vn_paintView.zoom / 2;
    vn_paintDrawMode(VN_PAINT_DRAW_INVERTED);
    for (int i = -half; i <= half; ++i) {
        const float px = float(left + middle + i), up = float(low + middle + i),
                    down = float(low + middle - i);
        gl::rectf(px, up, px, up);
        // Both diagonals meet at 0. Inverting that pixel twice would leave it unchanged, a hole in
        // the cross.
        if (i != 0)
            gl::rectf(px, down, px, down);
    }
    vn_paintDrawMode(VN_PAINT_DRAW_PICTURE);
}

void vn_paintEllipseTool()
{
    const auto [startX, startY] = placeOfPointer();
    const int cx = startX, cy = startY;
    const vn_PaintArea pictureArea = vn_paintSession->clip->picture.area();
    const auto boxTo = [=](int x, int y) {
        int rx = abs(x - cx), ry = abs(y - cy);
        // A circle takes the longer distance and isn't limited to the picture: around (10, 10)
        // with the pointer at (14, 40), both radii are 30.
        if (vn_shiftHeld())
            rx = ry = std::max(rx, ry);
        return vn_PaintArea{cx - rx, cy - ry, cx + rx, cy + ry};
    };
    drawCentre(cx, cy);
    // Includes the effect of Shift, which can change while the pointer rests.
    const auto positionNow = [&] {
        const auto [x, y] = placeOfPointer();
        const vn_PaintArea box = boxTo(x, y);
        return std::pair(box.x1 - cx, box.y1 - cy);
    };
    // What is dragged here is the pair of radii, not a place, so it starts at 0, 0. The band is a
    // box, cut to the picture.
    const auto [rx, ry] = drag(/*startX=*/0, /*startY=*/0, positionNow, [=](int halfWidth, int halfHeight) {
        vn_paintRubberBox(
            vn_PaintArea{cx - halfWidth, cy - halfHeight, cx + halfWidth, cy + halfHeight}.within(
                pictureArea));
    });
    // Inverts the same pixels again, which removes the cross before anything is painted.
    drawCentre(cx, cy);
    const int width = rx, height = ry;
    // Ctrl is read only now, after the release of the button: it chooses between outline and
    // filled ellipse.
    paintStep({cx - width, cy - height, cx + width, cy + height},
              [=] { (ctrlHeld() ? vn_paintOutlineEllipse : vn_paintFillEllipse)(cx, cy, width, height); });
}

// ---- Rectangles

static vn_PaintArea dragBox()
{
    const auto [startX, startY] = placeOfPointer();
    const int x0 = startX, y0 = startY;
    const auto [x1, y1] = drag(
        x0, y0, [=] { return placeOfSquare(x0, y0); },
        [=](int x, int y) {
            vn_paintRubberBox(vn_PaintArea{x0, y0, x, y}.ordered());
        });
    return vn_PaintArea{x0, y0, x1, y1}.ordered();
}

void vn_paintOutlineRectangle(const vn_PaintArea &box)
{
    const int side = vn_paintSession->radius; // added on both sides of the line
    // The strips are side + 1 pixels thick and lie inside the box. With a radius of 4 they are 5
    // thick, so a box 10 pixels wide has no gap between them and is filled as a whole; at 11, one
    // column stays free.
    if (box.width() <= 2 * side + 2 || box.height() <= 2 * side + 2)
        return fillArea(box);
    fillArea({box.x0, box.y0, box.x1, box.y0 + side});
    fillArea({box.x0, box.y1 - side, box.x1, box.y1});
    // The upright strips leave out the rows of the other two, so no pixel is visited twice.
    fillArea({box.x0, box.y0 + side + 1, box.x0 + side, box.y1 - side - 1});
    fillArea({box.x1 - side, box.y0 + side + 1, box.x1, box.y1 - side - 1});
}

void vn_paintRectangleTool()
{
    const vn_PaintArea box = dragBox();
    paintStep(box, [&] { (ctrlHeld() ? vn_paintOutlineRectangle : fillArea)(box); });
}

// A click without a drag removes the selection.
void vn_paintSelectRectangle()
{
    vn_PaintSession &session = *vn_paintSession;
    // This call needs the former selection, so it comes before the fields change; the call at the
    // end works with the new one.
    vn_paintSelectionBox();
    session.hasSelection = false;
    session.selection = dragBox();
    // One pixel counts as a click. A box of 1 x 2 pixels is already a selection.
    session.hasSelection = session.selection.width() > 1 || session.selection.height() > 1;
    vn_paintSelectionBox();
}
