// Draws over the picture view in separate overlay planes, so that the picture needn't be redrawn.

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/system/vector.h"
#include "dialogs/texture_paint.h"
#include "editor/paint/clips.h"
#include "editor/paint/model_view.h"
#include "editor/paint/picture_view.h"
#include "editor/ui/dialog/draw.h"
#include "platform/gl/gl.h"

using enum dialogs::texture_paint::Item;

// One plane for each kind of drawing, so that they don't affect each other. Nothing else uses these colours.
static constexpr int invertedPlane = 0x40, overlayPlane = 0x80;

// INVERT flips the bits it touches, so drawing the same shape again removes it. REPLACE writes the
// colour whatever was there before.
static constexpr int REPLACE = 3, INVERT = 6; // for gl::logicop

// Holds the requested mode even if no dialog was open to draw in; only inDialog tells whether
// drawing is possible.
static vn_PaintDrawing currentMode = VN_PAINT_DRAW_PICTURE;
static std::optional<vn_DialogDrawing> inDialog; // set while an overlay is drawn

// The area is in screen coordinates, but the mask counts from the window's origin: with the origin
// at 480, a view that starts at 500 gets a mask that starts at 20.
static void clipTo(const VN_Irect &area)
{
    int x, y;
    gl::getorigin(&x, &y);
    gl::scrmask(area.xmin - x, area.xmax - x, area.ymin - y, area.ymax - y);
}

// Leaves the former mode before it enters the new one, so a direct change from inverted to overlay
// works too. Asking for the current mode again does nothing.
void vn_paintDrawMode(vn_PaintDrawing mode)
{
    if (mode == std::exchange(currentMode, mode))
        return;
    if (inDialog) {
        // The settings are undone while the dialog is still being drawn in, so inDialog is
        // released last.
        gl::logicop(REPLACE);
        gl::writemask(0xff);
        gl::popviewport();
        inDialog.reset();
    }
    if (mode == VN_PAINT_DRAW_PICTURE || !vn_paintSession || !vn_isOpen(vn_paintSession->dialog))
        return;

    inDialog.emplace(vn_paintSession->dialog);
    gl::drawmode(gl::OVERDRAW);
    // A pixel with both bits set (0x40 | 0x80 = 0xc0) gets the same red, so shapes of the two
    // planes look alike where they cross.
    for (const int plane : {invertedPlane, overlayPlane, invertedPlane | overlayPlane})
        gl::mapcolor(plane, 255, 32, 32);
    const int plane = mode == VN_PAINT_DRAW_INVERTED ? invertedPlane : overlayPlane;
    // Keeps inverting and clearing in one plane from changing the other.
    gl::writemask(plane);
    gl::color(plane);
    gl::logicop(mode == VN_PAINT_DRAW_INVERTED ? INVERT : REPLACE);
    gl::pushviewport();
    clipTo(vn_paintViewArea());
}

namespace
{
// While it lives, shapes are drawn inverted. False if no dialog is open, so that nothing can be drawn.
class DrawInverted
{
  public:
    // Two of these can't be nested: the inner one would find the mode already set, and its
    // destructor would end it for the outer one as well.
    DrawInverted() { vn_paintDrawMode(VN_PAINT_DRAW_INVERTED); }
    ~DrawInverted() { vn_paintDrawMode(VN_PAINT_DRAW_PICTURE); }
    DrawInverted(const DrawInverted &) = delete;
    explicit operator bool() const { return inDialog.has_value(); }
};
} // namespace

void vn_paintClearPlanes(vn_PaintDrawing mode)
{
    if (mode == VN_PAINT_DRAW_PICTURE)
        return;
    vn_paintDrawMode(mode);
    if (inDialog) {
        // With INVERT, colour 0 would flip nothing and the shapes would stay.
        gl::logicop(REPLACE);
        gl::color(0);
        gl::clear();
    }
    // Needed without a dialog as well: if the mode stayed set, the next request for it would count
    // as a repeat and draw nothing, even with a dialog open by then.
    vn_paintDrawMode(VN_PAINT_DRAW_PICTURE);
}

// ---- Shapes, drawn inverted. A pixel that is drawn twice disappears, so their parts may not overlap

static void fill(int x0, int y0, int x1, int y1)
{
    // Both corners are included. Reversed corners stand for an empty part, which vn_paintRubberBox
    // relies on for small boxes.
    if (x0 <= x1 && y0 <= y1)
        gl::rectf(float(x0), float(y0), float(x1), float(y1));
}

// Draws the bottom and top strips at full width and fits the sides between them, so that no pixel
// is inverted twice. For an area of one pixel at zoom 8, the bottom strip covers everything and
// the other three come out empty.
void vn_paintRubberBox(const vn_PaintArea &area)
{
    const DrawInverted drawing;
    if (!drawing)
        return;
    const int zoom = vn_paintView.zoom;
    const auto [left, bottom] = vn_paintToScreen(std::min(area.x0, area.x1), std::min(area.y0, area.y1));
    // The corner of the next pixel, less 1, is the last screen pixel of the box. At zoom 4, pixels
    // 2 to 4 start at 8 and end at 20 - 1 = 19.
    const auto [endX, endY] =
        vn_paintToScreen(std::max(area.x0, area.x1) + 1, std::max(area.y0, area.y1) + 1);
    const int right = endX - 1, top = endY - 1;
    fill(left, bottom, right, bottom + zoom - 1);
    fill(left, std::max(top - zoom + 1, bottom + zoom), right, top);
    fill(left, bottom + zoom, left + zoom - 1, top - zoom);
    fill(std::max(right - zoom + 1, left + zoom), bottom + zoom, right, top - zoom);
}

// The same call removes the mark again, provided that zoom and pan haven't changed in between.
void vn_paintRubberPixel(int x, int y)
{
    const DrawInverted drawing;
    const auto [left, bottom] = vn_paintToScreen(x, y);
    if (drawing)
        fill(left, bottom, left + vn_paintView.zoom - 1, bottom + vn_paintView.zoom - 1);
}

void vn_paintSelectionBox()
{
    if (vn_paintSession && vn_paintSession->hasSelection)
        vn_paintRubberBox(vn_paintSession->selection);
}

// ---- The grid

static void fitSpacing(int *spacing, int *origin, int size, bool isFromEnd, bool isFree)
{
    *spacing = std::clamp(*spacing, 1, std::max(size - 1, 1));
    // Counting from the end puts a line on the last pixel: for size 10 and spacing 4, the origin
    // is 9 % 4 = 1 and the lines are at 1, 5 and 9.
    if (!isFree)
        *origin = isFromEnd ? std::max(size - 1, 0) % *spacing : 0;
    else if (*origin < 0 || *origin >= *spacing)
        *origin = *spacing - 1;
}

void vn_paintGridFit()
{
    if (!vn_paintSession || !vn_paintSession->clip)
        return;
    vn_PaintGrid &grid = vn_paintSession->grid;
    const vn_PaintPicture &picture = vn_paintSession->clip->picture;
    const bool isFree = grid.origin == vn_PaintGrid::OFFSETS;
    fitSpacing(&grid.columns, &grid.xOffset, picture.width,
               grid.origin == vn_PaintGrid::BOTTOM_RIGHT || grid.origin == vn_PaintGrid::TOP_RIGHT, isFree);
    fitSpacing(&grid.rows, &grid.yOffset, picture.height,
               grid.origin == vn_PaintGrid::TOP_LEFT || grid.origin == vn_PaintGrid::TOP_RIGHT, isFree);
    // The old lines can't be inverted away once the spacing has changed, so the planes are cleared
    // and drawn anew.
    if (grid.isShown)
        vn_paintOverlaysRedraw();
}

// Dotted lines through the centres of pixels
static void drawGrid()
{
    if (!vn_paintSession || !vn_paintSession->clip || !vn_paintSession->showsPicture)
        return;
    const DrawInverted drawing;
    if (!drawing)
        return;
    const vn_PaintGrid &grid = vn_paintSession->grid;
    const vn_PaintPicture &picture = vn_paintSession->clip->picture;
    const int middle = vn_paintView.zoom / 2;
    const auto [left, bottom] = vn_paintToScreen(0, 0);
    const auto [right, top] = vn_paintToScreen(picture.width, picture.height);
    const auto line = [](int x0, int y0, int x1, int y1) {
        gl::move2i(x0, y0);
        gl::draw2i(x1, y1);
    };
    gl::setlinestyle(2);
    // The spacing must be at least 1, as vn_paintGridFit ensures; with 0 the loop wouldn't end.
    for (int x = grid.xOffset; x < picture.width; x += grid.columns) {
        const int coordinate = vn_paintToScreen(x, 0).first + middle;
        line(coordinate, bottom, coordinate, top - 1);
    }
    for (int y = grid.yOffset; y < picture.height; y += grid.rows) {
        const int coordinate = vn_paintToScreen(0, y).second + middle;
        line(left, coordinate, right - 1, coordinate);
    }
    gl::setlinestyle(0);
}

static void showGrid(bool isShown)
{
    // Drawing toggles the lines, so it may happen only if the setting really changes; otherwise
    // showing a visible grid would erase it.
    if (!vn_paintSession || std::exchange(vn_paintSession->grid.isShown, isShown) == isShown)
        return;
    drawGrid();
    VN_setStateItem(vn_paintSession->dialog, SHOW_GRID, isShown);
}

void vn_paintGridShow()
{
    showGrid(true);
}

void vn_paintGridHide()
{
    showGrid(false);
}

// ---- All overlays

void vn_paintOverlaysRedraw()
{
    // Inverted shapes appear only on empty planes, so both are cleared first. This also removes
    // leftovers when the picture isn't shown.
    vn_paintClearPlanes(VN_PAINT_DRAW_INVERTED);
    vn_paintClearPlanes(VN_PAINT_DRAW_OVERLAY);
    if (!vn_paintSession || !vn_paintSession->showsPicture)
        return;
    if (vn_paintSession->showsHandles)
        vn_paintUVOutlinesDraw();
    vn_paintSelectionBox();
    if (vn_paintSession->isCropping)
        vn_paintCropBoxDraw();
    if (vn_paintSession->grid.isShown)
        drawGrid();
}
