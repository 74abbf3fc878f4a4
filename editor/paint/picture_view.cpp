/*
 * Converts between screen positions and picture pixels, draws the enlarged picture, and handles
 * zooming, panning and the pointer. The conversions share vn_paintView and the view's area, so the
 * picture, the overlays and the pointer agree on where a pixel lies. Whatever changes zoom or pan
 * must redraw the picture and then the overlays, as the places of both depend on them. Reading the
 * pixel at the pointer also updates the position fields, and snapping builds on that reading.
 */
#include "editor/paint/picture_view.h"

#include <math.h>

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "dialogs/texture_paint.h"
#include "editor/paint/clips.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"

using enum dialogs::texture_paint::Item;

vn_PaintView vn_paintView;

static constexpr int mostZoom = 32;
static constexpr uint32_t outsideColour = 0x808080; // colour outside the picture

// Rounds down where plain division rounds towards zero: -1 by 8 gives -1, not 0. Without this, the
// pixels on both sides of the view's edge would get the same number. b must be positive.
static int floorDivided(int a, int b)
{
    return a / b - (a % b < 0);
}

// ---- Coordinates

VN_Irect vn_paintViewArea()
{
    // The view lies one screen pixel inside the item on each side. Without a session or item, the
    // maximum is below the minimum, which makes the width and height 0.
    const VN_Scroll *item = vn_paintSession ? vn_dialogItem(vn_paintSession->dialog, PICTURE) : nullptr;
    return item ? VN_Irect{item->x1 + 1, item->x2 - 1, item->y1 + 1, item->y2 - 1} : VN_Irect{0, -1, 0, -1};
}

// With the view starting at 100, zoom 8 and panX 3, screen position 117 is floor(17 / 8) + 3 =
// pixel 5. Position 99, just outside the view, still gives a sensible pixel 2.
std::pair<int, int> vn_paintToPicture(int x, int y)
{
    const VN_Irect area = vn_paintViewArea();
    const vn_PaintView &view = vn_paintView;
    return {floorDivided(x - area.xmin, view.zoom) + view.panX,
            floorDivided(y - area.ymin, view.zoom) + view.panY};
}

std::pair<int, int> vn_paintToScreen(int x, int y)
{
    const VN_Irect area = vn_paintViewArea();
    const vn_PaintView &view = vn_paintView;
    return {area.xmin + (x - view.panX) * view.zoom, area.ymin + (y - view.panY) * view.zoom};
}

// ---- Drawing

static bool isShown()
{
    return vn_paintSession && vn_paintSession->clip && vn_paintSession->showsPicture &&
           vn_isOpen(vn_paintSession->dialog);
}

static uint32_t shownPixel(uint32_t pixel)
{
    // Alpha is shown as grey by copying it to the three colour channels: 0x80 becomes 0x808080.
    return vn_paintSession->clip->mode == VN_PAINT_ALPHA ? (pixel >> 24) * 0x010101 : pixel;
}

// Draws the part of the picture that is visible in the view.
static void drawPixels(const vn_PaintArea &area)
{
    const vn_PaintPicture &picture = vn_paintSession->clip->picture;
    const VN_Irect view = vn_paintViewArea();
    const auto [right, top] = vn_paintToPicture(view.xmax, view.ymax);
    // Pixels at the right and top edges count as seen even if only a part of them fits.
    const vn_PaintArea seen =
        area.within(picture.area()).within({vn_paintView.panX, vn_paintView.panY, right, top});
    if (seen.isEmpty())
        return;

    // The visible pixels are gathered without gaps, row by row from the bottom, because lrectwrite
    // takes one continuous block.
    std::vector<uint32_t> pixels;
    pixels.reserve(size_t(seen.width()) * size_t(seen.height()));
    for (int y = seen.y0; y <= seen.y1; ++y)
        for (int x = seen.x0; x <= seen.x1; ++x)
            pixels.push_back(shownPixel(picture.at(x, y)));

    int originX, originY;
    gl::getorigin(&originX, &originY);
    const auto [left, low] = vn_paintToScreen(seen.x0, seen.y0);
    gl::pushviewport();
    // Cuts off the enlarged pixels that reach beyond the view's edge.
    gl::scrmask(view.xmin - originX, view.xmax - originX, view.ymin - originY, view.ymax - originY);
    gl::rectzoom(float(vn_paintView.zoom), float(vn_paintView.zoom));
    // The rectangle is given in picture pixels; rectzoom enlarges it from its lower left corner.
    gl::lrectwrite(left - originX, low - originY, left - originX + seen.width() - 1,
                   low - originY + seen.height() - 1, pixels.data());
    // Otherwise later pixel blocks would be enlarged as well.
    gl::rectzoom(1, 1);
    gl::popviewport();
}

void vn_paintViewRedraw()
{
    if (!isShown())
        return;
    const vn_DialogDrawing drawing(vn_paintSession->dialog);
    const VN_Irect view = vn_paintViewArea();
    gl::cpack(outsideColour);
    gl::rectf(float(view.xmin), float(view.ymin), float(view.xmax), float(view.ymax));
    drawPixels(vn_paintSession->clip->picture.area());
}

// Leaves the surroundings of the picture as they are, since the area is cut to the picture. The
// overlays stay too, being in planes of their own.
void vn_paintViewRedrawRect(const vn_PaintArea &area)
{
    if (!isShown() || area.isEmpty())
        return;
    const vn_DialogDrawing drawing(vn_paintSession->dialog);
    drawPixels(area);
}

// ---- Zoom

static void redrawAll()
{
    vn_paintViewRedraw();
    vn_paintOverlaysRedraw();
}

void vn_paintViewFit()
{
    if (!vn_paintSession || !vn_paintSession->clip)
        return;
    const vn_PaintPicture &picture = vn_paintSession->clip->picture;
    const VN_Irect view = vn_paintViewArea();
    const float width = float(view.xmax - view.xmin + 1), height = float(view.ymax - view.ymin + 1);
    // The smaller ratio decides, and an empty picture counts as one pixel to avoid dividing by
    // zero. A view of 500 by 400 and a picture of 64 by 64 give 6.25, thus zoom 6.
    const float fitting =
        std::min(width / float(std::max(picture.width, 1)), height / float(std::max(picture.height, 1)));
    const int zoom = std::clamp(int(fitting), 1, mostZoom);
    // A negative result leaves a margin: 64 pixels in a room of 500 at zoom 6 give (63 - 83.3) /
    // 2, thus -10. A picture too large for zoom 1 gets a positive pan and shows its middle.
    const auto centred = [zoom](int size, float room) {
        return int((float(size - 1) - room / float(zoom)) / 2);
    };
    vn_paintView = {zoom, centred(picture.width, width), centred(picture.height, height)};
    redrawAll();
}

void vn_paintViewNewPicture()
{
    vn_PaintSession &session = *vn_paintSession;
    const vn_PaintArea pictureArea = session.clip->picture.area();
    // The selection survives only if it lies wholly inside the new picture. This comes before the
    // calls below, which can draw the selection box.
    session.hasSelection = session.hasSelection && session.selection.within(pictureArea) == session.selection;
    vn_paintGridFit();
    vn_paintViewFit();
}

void vn_paintZoomAt(int zoom, int x, int y)
{
    zoom = std::clamp(zoom, 1, mostZoom);
    const VN_Irect area = vn_paintViewArea();
    // The pan makes up for the pixels lost between the edge and the pointer: 40 screen pixels are
    // 10 picture pixels at zoom 4 but 5 at zoom 8, so it grows by 5.
    const auto moved = [zoom](int from) {
        return floorDivided(from, vn_paintView.zoom) - floorDivided(from, zoom);
    };
    vn_paintView.panX += moved(x - area.xmin);
    vn_paintView.panY += moved(y - area.ymin);
    // Set last, because moved still needs the old zoom for both directions.
    vn_paintView.zoom = zoom;
    redrawAll();
}

// The left button moves the picture, the middle one enlarges it, the right one reduces it.
void vn_paintZoomTool(int button)
{
    const int startX = gl::getvaluator(VN_coordx), startY = gl::getvaluator(VN_coordy);
    const vn_PaintView start = vn_paintView;
    do {
        const int x = gl::getvaluator(VN_coordx), y = gl::getvaluator(VN_coordy);
        if (button != VN_buttonLeft) {
            // The pointer is read again at each step, so zooming follows it while the button is
            // held.
            vn_paintZoomAt(vn_paintView.zoom + (button == VN_buttonMiddle ? 1 : -1), x, y);
            vn_waitToRepeat();
        } else {
            // Measured from the start of the drag, so that rounding doesn't add up. At zoom 8, a
            // pointer 20 to the right lowers the pan by 2, and the picture follows it.
            const int panX = start.panX - (x - startX) / start.zoom,
                      panY = start.panY - (y - startY) / start.zoom;
            const bool isMoved = panX != vn_paintView.panX || panY != vn_paintView.panY;
            vn_paintView.panX = panX;
            vn_paintView.panY = panY;
            if (isMoved)
                redrawAll();
        }
        vn_paintShowPosition();
    } while (vn_stillHeld(button));
}

// ---- The pointer

static std::pair<int, int> pixelBelow()
{
    return vn_paintToPicture(gl::getvaluator(VN_coordx), gl::getvaluator(VN_coordy));
}

std::pair<int, int> vn_paintPixelAtPointer()
{
    vn_paintShowPosition();
    return pixelBelow();
}

bool vn_paintSnaps()
{
    // The comparison inverts the setting while the N key is down.
    return vn_paintSession && vn_paintSession->grid.snaps != (gl::getbutton(gl::NKEY) != 0);
}

// Returns the nearest line of the grid.
static int snapped(int coordinate, int spacing, int origin, int size)
{
    // Finds the last line inside the picture. For size 10, spacing 4 and origin 2 it is first 9 -
    // 1 + 2 = 10, which is outside, then 6; so coordinate 9, which rounds to 10, ends at 6.
    int last = size - 1 - (size - 1) % spacing + origin;
    if (last > size - 1)
        last -= spacing;
    return std::clamp(floorDivided(coordinate - origin + spacing / 2, spacing) * spacing + origin, origin,
                      std::max(last, origin));
}

std::pair<int, int> vn_paintSnapPointer()
{
    const auto [x, y] = vn_paintPixelAtPointer();
    if (!vn_paintSnaps() || !vn_paintSession->clip)
        return {x, y};
    const vn_PaintGrid &grid = vn_paintSession->grid;
    const vn_PaintPicture &picture = vn_paintSession->clip->picture;
    return {snapped(x, grid.columns, grid.xOffset, picture.width),
            snapped(y, grid.rows, grid.yOffset, picture.height)};
}

// ---- The fields with the pointer's position

static void showField(int label, int field, bool applies, const char *format, double value)
{
    __VN_Dialog *dialog = vn_paintSession->dialog;
    char text[32] = "";
    // If the value doesn't apply, the text stays empty and clears the field.
    if (applies)
        snprintf(text, sizeof text, format, value);
    VN_setItemTitleGhost(dialog, field, text, 0);
    if (VN_getStateGhost(dialog, label) != (applies ? VN_STATE_ACTIVE : VN_STATE_GHOSTED))
        VN_setStateGhost(dialog, label, !applies);
}

void vn_paintShowPosition()
{
    if (!vn_paintSession || !vn_isOpen(vn_paintSession->dialog) || !vn_paintSession->clip)
        return;
    const vn_PaintSession &session = *vn_paintSession;
    const vn_PaintClip &clip = *session.clip;
    // Must not use vn_paintPixelAtPointer, which calls this function and would recurse without
    // end.
    const auto [x, y] = pixelBelow();
    const VN_Irect view = vn_paintViewArea();
    const int screenX = gl::getvaluator(VN_coordx), screenY = gl::getvaluator(VN_coordy);
    const bool isInView =
        screenX >= view.xmin && screenX <= view.xmax && screenY >= view.ymin && screenY <= view.ymax;
    // The view is tested as well, because a pointer outside it can still map to a pixel of the
    // picture that is panned out of sight.
    const bool isIn = session.showsPicture && !clip.isDummy && isInView && clip.picture.area().holds(x, y) &&
                      (!session.hasSelection || session.selection.holds(x, y));
    showField(XY_LABELS, XY, isIn, "%.0f", x);
    showField(XY_LABELS + 1, XY + 1, isIn, "%.0f", y);

    const bool hasUV = isIn && clip.texture && clip.texture->method == VN_T2D_UV;
    // Texture coordinates count from the cropped area: if it starts at 32 and is 64 wide, x = 48
    // shows 0.250. The one-pixel area only keeps the divisors from being 0.
    const vn_PaintArea shown = hasUV ? vn_paintCroppedArea(clip) : vn_PaintArea{0, 0, 0, 0};
    showField(UV_LABELS, UV, hasUV, "%0.3f", double(x - shown.x0) / shown.width());
    showField(UV_LABELS + 1, UV + 1, hasUV, "%0.3f", double(y - shown.y0) / shown.height());
}
