/*
 * Shows a picture in a rectangle of the window, in one of several modes, and lets the user drag a
 * crop box over it. Changes of crop, size or orientation just drop the prepared pictures that no
 * longer fit; the next vn_cropViewDraw() makes the one that the mode needs, centres it and draws
 * the box above it in the pop-up planes. A drag moves the box first and derives the crop from it,
 * while vn_bindCrop() goes from typed numbers to crop, box and texture. The view counts rows from
 * the bottom, the texture from the top.
 */
#include "core/picture/crop_view.h"
#include "editor/picture/crop_view.h"

#include <stdlib.h>

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/picture/picture.h"
#include "core/system/alloc.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "dialogs/crop_picture.h"
#include "dialogs/texture_file_2d.h"
#include "draw/interface_colours.h"
#include "editor/matter/editors/ball.h"
#include "editor/ui/event.h"
#include "editor/ui/status.h"
#include "platform/gl/gl.h"

// Bounds of the picture that was loaded last, by whichever view.
VN_Irect vn_imageDim = {};
// Colour index of the box, shared by all views. The crop dialog changes it while open and sets it
// again when it closes.
int32_t vn_cropColor = 1;

// ---- Rectangles

static int widthOf(const VN_Irect &rect)
{
    // Both ends belong to the rectangle, so 0 to 0 is one pixel wide and a rectangle of zeros
    // isn't empty.
    return rect.xmax - rect.xmin + 1;
}

static int heightOf(const VN_Irect &rect)
{
    return rect.ymax - rect.ymin + 1;
}

static bool areEqual(const VN_Irect &a, const VN_Irect &b)
{
    return a.xmin == b.xmin && a.xmax == b.xmax && a.ymin == b.ymin && a.ymax == b.ymax;
}

static VN_Irect boundsOf(const VN_PictureRGBA &picture)
{
    return {0, picture.width - 1, 0, picture.height - 1};
}

// Orders the range and limits it to the picture. It has at least two pixels.
static void fitRange(int32_t *low, int32_t *high, int last)
{
    *low = std::clamp(*low, 0, last);
    *high = std::clamp(*high, 0, last);
    if (*low > *high)
        std::swap(*low, *high);
    // Widens a single pixel upwards, or downwards at the end: with last = 99, 50 to 50 becomes 50
    // to 51, and 99 to 99 becomes 98 to 99. If the picture has just one pixel here, the range
    // stays 0 to 0.
    if (*low == *high)
        *high < last ? ++*high : *low = std::max(*low - 1, 0);
}

static VN_Irect fitted(VN_Irect crop, const VN_PictureRGBA &picture)
{
    fitRange(&crop.xmin, &crop.xmax, picture.width - 1);
    fitRange(&crop.ymin, &crop.ymax, picture.height - 1);
    return crop;
}

// Converts between rows counted from the top and rows counted from the bottom.
static VN_Irect turnedOver(const VN_Irect &crop, int height)
{
    // The upper bound gives the new lower one, so the order is kept: in 100 rows, 10 to 29 becomes
    // 70 to 89. Applied twice, it returns the same rectangle.
    return {crop.xmin, crop.xmax, height - 1 - crop.ymax, height - 1 - crop.ymin};
}

// ---- Making and placing views

static void dispose(VN_CropView *view, VN_PictureRGBA **picture)
{
    // `current` and `lastDrawn` point to prepared pictures without owning them. They must be reset
    // here, or they would point to freed memory, and a new picture at the same address would pass
    // for the one already drawn.
    if (view->current == *picture)
        view->current = nullptr;
    if (view->lastDrawn == *picture)
        view->lastDrawn = nullptr;
    VN_pictureDisposeRGBA(picture);
}

// For changes of the crop, mirroring or exchange of axes. The fitted picture and the part at
// actual size show uncropped pixels and stay valid.
static void dropCropped(VN_CropView *view)
{
    dispose(view, &view->cropped);
    dispose(view, &view->tiled);
}

VN_CropView *vn_cropViewMake(VN_Irect screen)
{
    auto *view = static_cast<VN_CropView *>(VN_calloc(1, sizeof(VN_CropView)));
    if (!view)
        return nullptr;
    view->screenRect = screen;
    view->viewWidth = widthOf(screen);
    view->viewHeight = heightOf(screen);
    // Just the sign of a scale counts; a negative one mirrors the cropped picture.
    view->scaleX = view->scaleY = 1;
    return view;
}

static void forgetPicture(VN_CropView *view)
{
    dispose(view, &view->fitted);
    dropCropped(view);
    dispose(view, &view->actual);
    VN_pictureDisposeRGBA(&view->picture);
    // Leaves null behind, so that a second call doesn't free the name again.
    free(std::exchange(view->name, nullptr));
}

void vn_cropViewFree(VN_CropView *view)
{
    if (!view)
        return;
    forgetPicture(view);
    free(view);
}

int vn_cropViewNewPicture(VN_CropView *view, const char *name, int force)
{
    // The same name keeps the picture and the user's crop, unless the caller forces the file to be
    // read again.
    if (!force && view->picture && vn_textsEqual(view->name, name))
        return 1;
    vn_cropViewBoxOff(view);
    forgetPicture(view);
    auto *picture = static_cast<VN_PictureRGBA *>(VN_calloc(1, sizeof(VN_PictureRGBA)));
    if (!picture)
        return 0;

    VN_cursorChange(VN_CURSOR_BUSY);
    const std::string standIn = std::string(VN_resdir ? VN_resdir : "") + "/noIcon";
    const bool isThere = name && VN_pictureReadRGBA(name, picture);
    const bool isShown = isThere || VN_pictureReadRGBA(standIn.c_str(), picture);
    VN_cursorChange(VN_CURSOR_NORMAL);
    if (!isShown) {
        free(picture);
        return 0;
    }
    view->name = stringCopy(name);
    view->picture = picture;
    // A new picture starts uncropped.
    view->crop = vn_imageDim = boundsOf(*picture);
    return isThere ? 1 : 2;
}

// ---- The shown picture

// Returns the largest size that fits into the view with the same proportions.
static std::pair<int, int> fitInto(const VN_CropView &view, int width, int height)
{
    const float scaleX = float(view.viewWidth) / float(width),
                scaleY = float(view.viewHeight) / float(height);
    // The smaller scale makes both sides fit: 600 x 100 in a view of 300 x 200 gives 0.5 and 300 x
    // 50. Small pictures are enlarged. A side that would round to 0 gets one pixel, as with 1000 x
    // 1 in 100 x 100.
    const float scale = std::min(scaleX, scaleY);
    return {std::max(int(float(width) * scale), 1), std::max(int(float(height) * scale), 1)};
}

// Exchanges rows and columns, for textures with u and v exchanged.
static VN_PictureRGBA *transposed(VN_PictureRGBA *picture)
{
    const int width = picture->width, height = picture->height;
    // Takes over `picture` and disposes of it even if there is no memory for the result. Rows
    // count from the bottom, hence the reversed indices: the upper left pixel stays in its corner.
    // In a picture of 3 x 2, x = 0, y = 1 goes to column 0 of row 2, the top row of the new 2 x 3.
    VN_PictureRGBA *made = VN_PictureRGBAAllocate(height, width);
    for (int y = 0; made && y < height; ++y)
        for (int x = 0; x < width; ++x)
            made->pixels[int64_t(width - 1 - x) * height + height - 1 - y] =
                picture->pixels[int64_t(y) * width + x];
    VN_pictureDisposeRGBA(&picture);
    return made;
}

static VN_PictureRGBA *resized(VN_PictureRGBA *picture, int width, int height)
{
    // Takes over `picture` as well, and passes null through, so that calls can be chained without
    // checks.
    VN_PictureRGBA *made = picture ? VN_resizePic(picture, width, height) : nullptr;
    VN_pictureDisposeRGBA(&picture);
    return made;
}

static VN_PictureRGBA *makeCropped(const VN_CropView &view, bool isTile)
{
    const auto [width, height] = fitInto(view, widthOf(view.crop), heightOf(view.crop));
    // A tile is made without mirroring and exchange, because makeTiled() applies both to the
    // finished pattern.
    const bool turns = view.transpose && !isTile;
    const int across = !isTile && view.scaleX < 0 ? -width : width,
              up = !isTile && view.scaleY < 0 ? -height : height;
    // If the axes are exchanged, the sizes are swapped beforehand: for a result of 300 x 200 the
    // crop is resized to 200 x 300 and then transposed.
    VN_PictureRGBA *made =
        resized(VN_cropPic(view.picture, view.crop), turns ? up : across, turns ? across : up);
    return made && turns ? transposed(made) : made;
}

static VN_PictureRGBA *makeTiled(const VN_CropView &view)
{
    VN_PictureRGBA *made = makeCropped(view, /*isTile=*/true);
    if (made && made->width > 1 && made->height > 1)
        VN_generateTiledPic(&made, 2, 2, view.tileMode);
    // The order matters: exchange and mirroring come after the tiles are joined, so that the seams
    // change along with the tiles.
    if (made && view.transpose)
        made = transposed(made);
    if (made && (view.scaleX < 0 || view.scaleY < 0))
        made = resized(made, view.scaleX < 0 ? -made->width : made->width,
                       view.scaleY < 0 ? -made->height : made->height);
    return made;
}

// Converts a pixel of the picture to a position in the view.
static int shownPixel(int pixel, int size, int shownSize, int start)
{
    // Maps the first pixel to the first and the last to the last. With 1001 pixels shown on 251
    // from 10 on, pixel 400 is at 10 + 250 * 400 / 1000 = 110. A single pixel has no distance to
    // divide by and is at the start.
    return start + (size > 1 ? (shownSize - 1) * pixel / (size - 1) : 0);
}

// Needs the displayRect of a prepared picture, since the box is relative to the view and not to
// the window.
static void placeBox(VN_CropView *view)
{
    const VN_Irect &shown = view->displayRect, &crop = view->crop;
    if (view->viewMode == VN_CROPVIEW_ACTUAL) {
        // At actual size the box is merely shifted: if the visible part starts at 50 and is shown
        // from 0 on, a crop from 100 on has its box at 50. A crop that starts at 20 has it at -30,
        // outside the view.
        const int x = shown.xmin - view->seen.xmin, y = shown.ymin - view->seen.ymin;
        view->box = {crop.xmin + x, crop.xmax + x, crop.ymin + y, crop.ymax + y};
        return;
    }
    const int width = view->picture->width, height = view->picture->height;
    view->box = {shownPixel(crop.xmin, width, widthOf(shown), shown.xmin),
                 shownPixel(crop.xmax, width, widthOf(shown), shown.xmin),
                 shownPixel(crop.ymin, height, heightOf(shown), shown.ymin),
                 shownPixel(crop.ymax, height, heightOf(shown), shown.ymin)};
}

static int pixelBelow(int coordinate, int size, int shownSize, int start)
{
    // The reverse of shownPixel(), but coarser: in its example position 110 gives pixel 400 and
    // 111 gives 404, so the pixels between can't be reached by dragging. cropByBox() makes up for
    // this where it can.
    return shownSize > 1 ? (size - 1) * (coordinate - start) / (shownSize - 1) : 0;
}

// Returns the pixels of the picture below the box.
static VN_Irect pixelsBelow(const VN_CropView &view)
{
    const VN_Irect &shown = view.displayRect, &box = view.box;
    if (view.viewMode == VN_CROPVIEW_ACTUAL) {
        const int x = view.seen.xmin - shown.xmin, y = view.seen.ymin - shown.ymin;
        return {box.xmin + x, box.xmax + x, box.ymin + y, box.ymax + y};
    }
    const int width = view.picture->width, height = view.picture->height;
    return {pixelBelow(box.xmin, width, widthOf(shown), shown.xmin),
            pixelBelow(box.xmax, width, widthOf(shown), shown.xmin),
            pixelBelow(box.ymin, height, heightOf(shown), shown.ymin),
            pixelBelow(box.ymax, height, heightOf(shown), shown.ymin)};
}

// Returns the bounds of the whole picture in the view's coordinates; it can be larger than the view.
static VN_Irect limitOf(const VN_CropView &view)
{
    const VN_Irect &shown = view.displayRect;
    if (view.viewMode != VN_CROPVIEW_ACTUAL)
        return shown;
    // With the visible part starting at 50, a picture of 800 pixels reaches from -50 to 749, so a
    // drag can take an edge beyond the view.
    const int x = shown.xmin - view.seen.xmin, y = shown.ymin - view.seen.ymin;
    return {x, x + view.picture->width - 1, y, y + view.picture->height - 1};
}

static bool showsCropped(const VN_CropView &view)
{
    return view.viewMode == VN_CROPVIEW_CROPPED || view.viewMode == VN_CROPVIEW_TEXTURE;
}

static bool showsBox(const VN_CropView &view)
{
    // In these modes pixels outside the crop are visible, so there is something for the box to
    // divide.
    return view.viewMode == VN_CROPVIEW_WHOLE || view.viewMode == VN_CROPVIEW_ACTUAL;
}

static void prepare(VN_CropView *view)
{
    // A reference to the view's own pointer: a picture made below is stored there and reused until
    // a change disposes of it.
    VN_PictureRGBA *&shown = showsCropped(*view)                    ? view->cropped
                             : view->viewMode == VN_CROPVIEW_TILED  ? view->tiled
                             : view->viewMode == VN_CROPVIEW_ACTUAL ? view->actual
                                                                    : view->fitted;
    if (!shown) {
        VN_cursorChange(VN_CURSOR_BUSY);
        const auto [width, height] = fitInto(*view, view->picture->width, view->picture->height);
        // The actual size cuts out `seen`, so vn_cropShowPart() must have set it before.
        shown = showsCropped(*view)                    ? makeCropped(*view, /*isTile=*/false)
                : view->viewMode == VN_CROPVIEW_TILED  ? makeTiled(*view)
                : view->viewMode == VN_CROPVIEW_ACTUAL ? VN_cropPic(view->picture, view->seen)
                                                       : VN_resizePic(view->picture, width, height);
        // The new picture can be smaller than the last one; this makes vn_cropViewDraw() clear the
        // area around it.
        view->lastDrawn = nullptr;
        VN_cursorChange(VN_CURSOR_NORMAL);
    }
    view->current = shown;
    if (!shown)
        return;
    // Centres the picture: 300 x 50 in a view of 300 x 200 lies at x = 0, y = 75. The box depends
    // on this rectangle and is placed after it.
    const int x = (view->viewWidth - shown->width) / 2, y = (view->viewHeight - shown->height) / 2;
    view->displayRect = {x, x + shown->width - 1, y, y + shown->height - 1};
    if (showsBox(*view))
        placeBox(view);
}

// ---- Changes

void vn_cropMoveTo(VN_CropView *view, VN_Irect screen)
{
    // Has to erase the box before the view changes its place, or it would remain on the screen. A
    // view without a width hasn't been placed yet.
    if (view->viewWidth > 0)
        vn_cropViewBoxOff(view);
    // These were made for the former size. The picture itself and its crop stay.
    for (VN_PictureRGBA **picture : {&view->fitted, &view->actual, &view->cropped, &view->tiled})
        dispose(view, picture);
    view->screenRect = screen;
    view->viewWidth = widthOf(screen);
    view->viewHeight = heightOf(screen);
}

void vn_cropShowPart(VN_CropView *view, VN_Irect part)
{
    // The same part again, as when scrolling against the end of the picture, keeps what was cut
    // out.
    if (!areEqual(view->seen, part))
        dispose(view, &view->actual);
    view->seen = part;
}

void vn_cropViewResetCrop(VN_CropView *view)
{
    if (!view->picture)
        return;
    // The box can be erased just as long as view->box has its old position, so this comes before
    // placeBox().
    vn_cropViewBoxOff(view);
    view->crop = boundsOf(*view->picture);
    dropCropped(view);
    placeBox(view);
}

void vn_cropViewChangeScale(VN_CropView *view, float sx, float sy)
{
    view->scaleX = sx < 0 ? -1 : 1;
    view->scaleY = sy < 0 ? -1 : 1;
    dropCropped(view);
}

void vn_cropViewTranspose(VN_CropView *view, int on)
{
    // Compares with the former value, so that setting the same one again doesn't cost a new
    // picture.
    if (std::exchange(view->transpose, on) != on)
        dropCropped(view);
}

void vn_cropViewTileMode(VN_CropView *view, int mode)
{
    if (std::exchange(view->tileMode, VN_CropTileMode(mode)) != mode)
        dispose(view, &view->tiled);
}

void vn_cropViewViewMode(VN_CropView *view, int mode, __VN_LclMap *texture)
{
    // The prepared pictures stay, so a return to a former mode is quick. The view doesn't own the
    // texture; it must exist while the view is drawn as a ball.
    view->viewMode = VN_CropViewMode(mode);
    view->texture = texture;
}

// ---- Drawing

namespace
{
// Draws in the pop-up planes over the view, so that the picture needn't be redrawn.
class OverView
{
  public:
    explicit OverView(const VN_CropView &view)
    {
        const VN_Irect &area = view.screenRect;
        // Before pushmatrix(), so that the matrix saved here is the one that ortho2() replaces.
        gl::mmode(gl::MSINGLE);
        gl::pushviewport();
        gl::pushmatrix();
        gl::drawmode(gl::PUPDRAW);
        gl::viewport(area.xmin, area.xmax, area.ymin, area.ymax);
        // The half pixel puts whole coordinates on the centres of pixels, so lines fall on exact
        // pixels from 0 to the width - 1.
        gl::ortho2(-0.5f, float(view.viewWidth) - 0.5f, -0.5f, float(view.viewHeight) - 0.5f);
    }
    ~OverView()
    {
        // Undoes the constructor's steps in reverse. The matrix has to be popped in the mode in
        // which it was pushed, so that mode is restored last.
        gl::drawmode(planes);
        gl::popmatrix();
        gl::popviewport();
        gl::mmode(matrixMode);
    }
    OverView(const OverView &) = delete;

  private:
    // Read before the constructor's body changes both modes.
    const int planes = gl::getdrawmode(), matrixMode = gl::getmmode();
};
} // namespace

static void drawLine(std::initializer_list<std::pair<int, int>> points)
{
    gl::bgnline();
    for (const auto &[x, y] : points) {
        const int32_t point[2] = {x, y};
        gl::v2i(point);
    }
    gl::endline();
}

static void drawBox(const VN_CropView &view, int colour, bool hasHandles)
{
    constexpr int length = 10, gap = 2;
    const OverView planes(view);
    // While an edge is dragged past the opposite one, the box is reversed; the handles still have
    // to point inwards.
    const auto [x0, x1] = std::minmax({view.box.xmin, view.box.xmax});
    const auto [y0, y1] = std::minmax({view.box.ymin, view.box.ymax});
    gl::color(colour);
    gl::sboxi(x0, y0, x1, y1);
    if (!hasHandles)
        return;
    const int x = (x0 + x1) / 2, y = (y0 + y1) / 2, half = length / 2;
    drawLine({{x - half, y}, {x + half, y}});
    drawLine({{x, y - half}, {x, y + half}});
    // Marks the middle of the left and right edges and draws an angle in each corner. In a box
    // from 0 to 100 the lower left angle runs from (2, 12) over (2, 2) to (12, 2).
    for (const auto &[side, inward] : {std::pair(x0 + gap, 1), {x1 - gap, -1}}) {
        drawLine({{side, y - half}, {side, y + half}});
        for (const auto &[end, up] : {std::pair(y0 + gap, 1), {y1 - gap, -1}})
            drawLine({{side, end + up * length}, {side, end}, {side + inward * length, end}});
    }
    for (const int side : {y0 + gap, y1 - gap})
        drawLine({{x - half, side}, {x + half, side}});
}

void vn_cropViewBoxOff(VN_CropView *view)
{
    // Draws the same lines in the clear colour, so it has to be called before the box changes.
    // Handles are included in case they were drawn; without them this does no harm.
    drawBox(*view, VN_dialogClear, /*hasHandles=*/true);
}

static void clear(const VN_CropView &view)
{
    // lrectwrite() expects red in the lowest byte, then green and blue.
    const uint32_t light =
        uint32_t(VN_rgbDialLightR) | uint32_t(VN_rgbDialLightG) << 8 | uint32_t(VN_rgbDialLightB) << 16;
    const VN_Irect &area = view.screenRect;
    const std::vector<uint32_t> pixels(size_t(view.viewWidth) * size_t(view.viewHeight), light);
    gl::lrectwrite(area.xmin, area.ymin, area.xmax, area.ymax, pixels.data());
}

static void drawBall(const VN_CropView &view, const VN_PictureRGBA &shown)
{
    // The ball's picture is square and takes the shorter side of the view, from its lower left
    // corner on.
    const int size = std::min(view.viewWidth, view.viewHeight);
    const vn_BallPicture ball =
        vn_ballOfTexture(view.material ? *view.material : VN_defaultMaterial, *view.texture, shown.width,
                         shown.height, shown.pixels, size);
    const int x = view.screenRect.xmin, y = view.screenRect.ymin;
    gl::lrectwrite(x, y, x + size - 1, y + size - 1, ball.data());
}

void vn_cropViewDraw(VN_CropView *view, int handles)
{
    if (!view->picture)
        return;
    drawBox(*view, VN_dialogClear, handles); // the new box can be elsewhere
    prepare(view);
    const VN_PictureRGBA *shown = view->current;
    if (!shown)
        return;
    if (view->viewMode == VN_CROPVIEW_TEXTURE) {
        // The ball has covered the area, so the next flat picture must clear it first, even if it
        // was drawn before.
        view->lastDrawn = nullptr;
        return drawBall(*view, *shown);
    }
    // Clears just if another picture was drawn last; repeated drawing of the same one doesn't
    // flicker.
    if (std::exchange(view->lastDrawn, view->current) != shown)
        clear(*view);
    const int x = view->screenRect.xmin + view->displayRect.xmin,
              y = view->screenRect.ymin + view->displayRect.ymin;
    gl::lrectwrite(x, y, x + shown->width - 1, y + shown->height - 1, shown->pixels);
    if (showsBox(*view))
        drawBox(*view, vn_cropColor, handles);
}

// ---- Events

// Items of the texture editor and of the crop dialog: minimum and maximum of x, then of y. Rows count from the bottom.
static constexpr int fields[2][4] = {
    {dialogs::texture_file_2d::CROP_U_MIN, dialogs::texture_file_2d::CROP_U_MAX,
     dialogs::texture_file_2d::CROP_V_MIN, dialogs::texture_file_2d::CROP_V_MAX},
    {dialogs::crop_picture::X_MIN, dialogs::crop_picture::X_MAX, dialogs::crop_picture::Y_MIN,
     dialogs::crop_picture::Y_MAX}};

void vn_cropShowNumbers(const VN_CropView &view, __VN_Dialog *dialog, bool isCropDialog)
{
    // In the order of `fields`.
    const int32_t values[] = {view.crop.xmin, view.crop.xmax, view.crop.ymin, view.crop.ymax};
    for (int i = 0; i < 4; ++i)
        VN_setTexed(dialog, fields[isCropDialog][i], std::to_string(values[i]).c_str());
}

namespace
{

// Drags an edge, a corner or the whole box until the button is released.
class CropDrag
{
  public:
    CropDrag(VN_CropView *cropped, __VN_Dialog *shown, bool inCropDialog)
        : view(cropped), dialog(shown), isCropDialog(inCropDialog)
    {
        // The pointer is reported in screen coordinates; the window's origin is needed to convert
        // them.
        gl::getorigin(&originX, &originY);
    }

    void run()
    {
        const auto [x, y] = pointer();
        VN_Irect &box = view->box;
        const bool isBesideX = isNear(x, box.xmin) || isNear(x, box.xmax);
        const bool isBesideY = isNear(y, box.ymin) || isNear(y, box.ymax);
        const bool isInX = x > box.xmin && x < box.xmax;
        const bool isInY = y > box.ymin && y < box.ymax;
        // An edge is caught within 9 pixels, between its ends or close to them. With a box from
        // 100 to 200 and 50 to 150, (104, 100) takes the left edge, (104, 52) the lower left
        // corner and (150, 100) the whole box, while (104, 170) takes nothing. If both edges are
        // near, the left one wins, and the upper one below.
        int32_t *edgeX =
            isBesideX && (isInY || isBesideY) ? isNear(x, box.xmin) ? &box.xmin : &box.xmax : nullptr;
        int32_t *edgeY =
            isBesideY && (isInX || isBesideX) ? isNear(y, box.ymax) ? &box.ymax : &box.ymin : nullptr;
        if (edgeX || edgeY)
            dragEdges(edgeX, edgeY);
        else if (isInX && isInY)
            dragEdges(/*edgeX=*/nullptr, /*edgeY=*/nullptr);
    }

    bool moveWhole()
    {
        const auto [x, y] = pointer();
        const VN_Irect &box = view->box;
        const bool isOn = x > box.xmin && x < box.xmax && y > box.ymin && y < box.ymax;
        // Drawn without handles, as the navigator's box is. The result tells whether the press was
        // on the box, even if it then didn't move.
        if (isOn)
            dragEdges(/*edgeX=*/nullptr, /*edgeY=*/nullptr, /*hasHandles=*/false);
        return isOn;
    }

  private:
    static bool isNear(int a, int b) { return abs(a - b) < 10; }

    std::pair<int, int> pointer() const
    {
        return {gl::getvaluator(gl::MOUSEX) - originX - view->screenRect.xmin,
                gl::getvaluator(gl::MOUSEY) - originY - view->screenRect.ymin};
    }

    // Drags these edges of the box. If both are null, moves the whole box.
    void dragEdges(int32_t *edgeX, int32_t *edgeY, bool hasHandles = true)
    {
        const bool moves = !edgeX && !edgeY;
        // Taken once at the start. cropByBox() compares with these at every step, so its rounding
        // doesn't accumulate.
        const VN_Irect limit = limitOf(*view), formerBox = view->box, formerCrop = view->crop;
        auto last = pointer();
        while (vn_buttonHeld()) {
            // Waits for the next frame, which limits the loop to one step per frame.
            gl::gsync();
            const auto position = pointer();
            const int dx = position.first - last.first, dy = position.second - last.second;
            if (dx == 0 && dy == 0)
                continue;
            last = position;
            // Erases the box at its old position, before the lines below change it.
            drawBox(*view, VN_dialogClear, hasHandles);
            VN_Irect &box = view->box;
            if (moves) {
                move(&box.xmin, &box.xmax, dx, limit.xmin, limit.xmax);
                move(&box.ymin, &box.ymax, dy, limit.ymin, limit.ymax);
            }
            // The pointer leads into view->box, so this moves the box itself. The edge may pass
            // the opposite one, and isn't swapped during the drag because the pointer would then
            // belong to the wrong side.
            if (edgeX)
                *edgeX = std::clamp(*edgeX + dx, limit.xmin, limit.xmax);
            if (edgeY)
                *edgeY = std::clamp(*edgeY + dy, limit.ymin, limit.ymax);
            cropByBox(formerBox, formerCrop, moves);
            drawBox(*view, vn_cropColor, hasHandles);
            if (dialog)
                vn_cropShowNumbers(*view, dialog, isCropDialog);
        }
        // Now that no edge is held, a reversed box can be put in order. The crop has been ordered
        // at every step by fitted().
        if (view->box.xmin > view->box.xmax)
            std::swap(view->box.xmin, view->box.xmax);
        if (view->box.ymin > view->box.ymax)
            std::swap(view->box.ymin, view->box.ymax);
    }

    // A pixel of the view can cover many pixels of the picture, so edges that the user didn't move keep their exact
    // value.
    void cropByBox(const VN_Irect &formerBox, const VN_Irect &formerCrop, bool keepsSize)
    {
        // Pointers to members let the same steps serve both axes.
        static constexpr std::pair<int32_t VN_Irect::*, int32_t VN_Irect::*> axes[] = {
            {&VN_Irect::xmin, &VN_Irect::xmax}, {&VN_Irect::ymin, &VN_Irect::ymax}};
        const VN_Irect &box = view->box, bounds = boundsOf(*view->picture);
        VN_Irect crop = pixelsBelow(*view);
        for (const auto &[low, high] : axes) {
            if (keepsSize) {
                const int size = formerCrop.*high - formerCrop.*low;
                // At the far end, the position follows from the last pixel instead of the box.
                // With 1001 pixels shown on 251, a crop from 3 to 402 has its box from 0 to 100.
                // Pushed to 150 to 250, it would read as 600 to 999 and miss the last pixel; this
                // makes it 601 to 1000.
                crop.*low = std::min(crop.*high == bounds.*high ? INT32_MAX : crop.*low, bounds.*high - size);
                crop.*high = crop.*low + size;
            }
            // In the same scale, 401 is shown at 100, which reads back as 400. An edge that is
            // where it was when the drag began therefore gets its former value.
            if (box.*low == formerBox.*low)
                crop.*low = formerCrop.*low;
            if (box.*high == formerBox.*high)
                crop.*high = formerCrop.*high;
        }
        view->crop = fitted(crop, *view->picture);
    }

    static void move(int32_t *low, int32_t *high, int distance, int first, int last)
    {
        // Limits the distance and not the ends, so the size stays: 20 to 60 within 0 to 99 can
        // move by -20 to 39. The comparisons with 0 keep the limits in order if the range already
        // reaches beyond them.
        distance = std::clamp(distance, std::min(first - *low, 0), std::max(last - *high, 0));
        *low += distance;
        *high += distance;
    }

    VN_CropView *view;
    __VN_Dialog *dialog;
    const bool isCropDialog;
    int originX = 0, originY = 0;
};
} // namespace

bool vn_cropMoveBox(VN_CropView *view)
{
    // Without a dialog, no numbers are shown during the drag.
    return CropDrag(view, /*shown=*/nullptr, /*inCropDialog=*/false).moveWhole();
}

int vn_cropViewEventHandler(VN_CropView *view, VN_Irect *crop, __VN_Dialog *dialog, int inCropDialog)
{
    if (!view->picture)
        return 0;
    CropDrag(view, dialog, inCropDialog).run();
    // Both show the former crop. They are made again when a mode needs them.
    dropCropped(view);
    *crop = turnedOver(view->crop, view->picture->height);
    return 1;
}

void vn_bindCrop(VN_CropView *view, __VN_LclMap *texture, __VN_Dialog *dialog, int redraw, int inCropDialog)
{
    if (!view->picture)
        return;
    const bool isCropDialog = inCropDialog != 0;
    const auto typed = [&](int i) { return VN_getTexedLong(dialog, fields[isCropDialog][i]); };
    // The numbers in the dialog decide, not view->crop, so code that changes the crop has to show
    // its numbers before it calls this.
    const VN_Irect crop = fitted({typed(0), typed(1), typed(2), typed(3)}, *view->picture);
    // Unchanged numbers, the usual case after most items, keep the prepared pictures and the box.
    if (!areEqual(crop, view->crop)) {
        if (redraw)
            vn_cropViewBoxOff(view);
        view->crop = crop;
        dropCropped(view);
        placeBox(view);
        if (redraw && showsBox(*view))
            drawBox(*view, vn_cropColor, /*hasHandles=*/true);
    }
    // Shows what the limits made of the input: 900 typed for a picture 800 pixels wide becomes
    // 799.
    vn_cropShowNumbers(*view, dialog, isCropDialog);

    // The texture counts rows from the top, so its lowest v belongs to the upper edge of the crop.
    const VN_Irect fromTop = turnedOver(crop, view->picture->height);
    texture->cropU[0] = int16_t(fromTop.xmin);
    texture->cropU[1] = int16_t(fromTop.xmax);
    texture->cropV[0] = int16_t(fromTop.ymin);
    texture->cropV[1] = int16_t(fromTop.ymax);
    // A crop of the whole picture counts as none, though its bounds are stored all the same.
    texture->cropOn = !areEqual(crop, boundsOf(*view->picture));
}
