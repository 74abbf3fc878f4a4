// Pen, spray and luminance: round dabs along the path of the pointer

#include <math.h>
#include <stdlib.h>

#include <algorithm>
#include <string>
#include <utility>

#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/system/check.h"
#include "dialogs/texture_paint.h"
#include "editor/paint/history.h"
#include "editor/paint/model_view.h"
#include "editor/paint/picture_view.h"
#include "editor/paint/strokes.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

using enum dialogs::texture_paint::Item;

// ---- One pixel

vn_PaintArea vn_paintAllowedArea()
{
    const vn_PaintSession &session = *vn_paintSession;
    const vn_PaintArea pictureArea = session.clip->picture.area();
    // A selection is cut to the picture, because the dabs turn allowed coordinates straight into
    // pixel indexes.
    return session.hasSelection ? session.selection.within(pictureArea) : pictureArea;
}

// Callers blend all four channels and leave it to this method which of them reach the picture.
// With VN_PAINT_ALPHA that is the top byte alone.
uint32_t vn_paintReplaceChannels(uint32_t pixel, uint32_t painted)
{
    constexpr uint32_t alpha = 0xff000000;
    return vn_paintSession->clip->mode == VN_PAINT_ALPHA ? (pixel & ~alpha) | (painted & alpha)
                                                         : vn_paintFilterColorPick(pixel, painted);
}

static void plotIndex(vn_PaintClip &clip, size_t pixelIndex)
{
    vn_Palette &palette = clip.colours.palette;
    uint16_t &index = clip.colours.picture.pixels[pixelIndex];
    // index refers to the pixel's own entry, so the old colour must lose its count before the
    // assignment and the new one gain it afterwards. Painting with the same entry leaves the count
    // as it was.
    --palette.entries[index].useCount;
    index = uint16_t(vn_paintSession->colourEntry);
    ++palette.entries[index].useCount;
    clip.picture.pixels[pixelIndex] = palette.shown(index);
}

// Blends the colour with what the pixel was before the stroke, so that overlapping dabs never add up to more than one
// full dab. The pixel already contains a part of the colour and now gets the rest.
void vn_paintPlotPixel(int x, int y, float coverage)
{
    vn_PaintSession &session = *vn_paintSession;
    vn_PaintClip &clip = *session.clip;
    VN_CHECK(vn_paintAllowedArea().holds(x, y));
    vn_undoAreaSave({x, y, x, y});
    const size_t pixelIndex = size_t(y) * size_t(clip.picture.width) + size_t(x);
    uint8_t &covered = session.covered[pixelIndex];
    // Besides saving work, this keeps before under 1, as ofAlpha divides by 1 - before.
    if (covered == 255)
        return;
    if (clip.mode == VN_PAINT_INDEXES) {
        covered = 255;
        return plotIndex(clip, pixelIndex);
    }

    const float alpha = float(session.colour[3]) / 255, before = float(covered) / 255,
                after = std::min(before + coverage, 1.0f);
    covered = uint8_t(255 * after);
    // The share of the remaining old colour to replace now. With alpha 0.5, going from before 0.5
    // to after 1 gives ofColour 0.5 / 0.75 = 0.67, so kept is 0.67. The first half had left 0.75
    // of the old colour, and 0.75 * 0.67 = 0.5 is what one full dab would leave.
    const float ofColour = (after - before) / (1 - alpha * before), ofAlpha = (after - before) / (1 - before);
    uint32_t &pixel = clip.picture.pixels[pixelIndex];
    uint32_t painted = 0;
    for (int i = 0; i < 4; ++i) {
        const float kept = i < 3 ? 1 - ofColour * alpha : 1 - ofAlpha, given = i < 3 ? ofColour : ofAlpha;
        const float value = kept * float(pixel >> 8 * i & 255) + given * float(session.colour[size_t(i)]);
        // A value of 256 or more would spill into the bits of the next channel.
        painted |= uint32_t(std::min(value + 0.5f, 255.0f)) << 8 * i;
    }
    pixel = vn_paintReplaceChannels(pixel, painted);
}

// Visits one pixel for each step along the longer axis; error decides when the shorter axis moves
// too. From (0, 0) to (4, 2) it visits (1, 0), (2, 1), (3, 1) and (4, 2). Equal ends give no visit
// except the first. Without withFirst, joined lines don't visit the joint twice.
void vn_paintLineWalk(int x0, int y0, int x1, int y1, bool withFirst,
                      const std::function<void(int, int)> &visit)
{
    const int dx = abs(x1 - x0), dy = abs(y1 - y0), stepX = x1 < x0 ? -1 : 1, stepY = y1 < y0 ? -1 : 1;
    const int major = std::max(dx, dy), minor = std::min(dx, dy);
    if (withFirst)
        visit(x0, y0);
    int error = 2 * minor - major;
    for (int i = 0; i < major; ++i) {
        const bool isStep = error > 0;
        error += 2 * (isStep ? minor - major : minor);
        x0 += dx >= dy || isStep ? stepX : 0;
        y0 += dx < dy || isStep ? stepY : 0;
        visit(x0, y0);
    }
}

// ---- Dabs

static int penReach()
{
    const int radius = vn_paintSession->radius;
    // A squared distance, like all reaches here. Radius 2 gives 5, which leaves out the corners at
    // 8.
    return radius * radius + radius / 2;
}

// Each pixel gets the highest coverage of any dab of the stroke, so the edge of a stroke is as soft as that of one dab.
// hole: the square of a distance; pixels nearer to the centre are skipped, as the dab before has painted them.
static bool penDab(int x, int y, int hole)
{
    const vn_PaintClip &clip = *vn_paintSession->clip;
    const int radius = vn_paintSession->radius, reach = penReach(),
              full = std::max((radius - 1) * (radius - 1) - radius, 0);
    // Feathering fades from full to reach: radius 4 gives 5 and 18, so a pixel at squared distance
    // 13 gets 5 / 13 = 0.38. At radius 1, reach and the neighbours' distance are both 1, so they
    // would get no colour at all. Indexes can't be mixed and stay hard.
    const bool isSoft = vn_paintSession->isFeathered && radius > 1 && clip.mode != VN_PAINT_INDEXES;
    return vn_paintEachInReach(x, y, reach, [&](int column, int row, int distance) {
        if (distance < hole)
            return;
        const float coverage = isSoft && distance > full ? float(reach - distance) / float(reach - full) : 1;
        const uint8_t covered =
            vn_paintSession->covered[size_t(row) * size_t(clip.picture.width) + size_t(column)];
        // vn_paintPlotPixel adds to what is covered, so it gets just the difference. With 0.4
        // covered and a coverage of 0.6 it gets 0.2 and ends at 0.6, not at 1.
        if (int(255 * coverage) > covered)
            vn_paintPlotPixel(column, row, coverage - float(covered) / 255);
    });
}

bool vn_paintPenDab(int x, int y)
{
    return penDab(x, y, /*hole=*/0);
}

static bool penRingDab(int x, int y)
{
    const int radius = vn_paintSession->radius;
    // Needs a dab one step away to have filled the hole. At radius 10 the hole has radius 7; after
    // a diagonal step its pixels were less than 8.42 from the former centre, squared 70.9, and
    // penDab covers fully up to 71. Small brushes have no hole.
    return penDab(x, y, radius > 3 ? (radius - 3) * (radius - 3) : 0);
}

// The colour builds up while the button is held.
bool vn_paintSprayDab(int x, int y)
{
    const auto reach = float(penReach());
    return vn_paintEachInReach(x, y, penReach(), [&](int pixelX, int pixelY, int distance) {
        const float apart = float(distance);
        // Coverage falls from 0.2 in the centre to 0.25 / (reach + 1) at the edge, where the + 1
        // keeps it above zero. Overlapping dabs add up, so the centre is full after about five.
        // Radius 0 has reach 0 and must not divide by it.
        vn_paintPlotPixel(pixelX, pixelY,
                          (1 - apart / (reach + 1)) * (0.2f + (reach > 0 ? apart / reach * 0.05f : 0)));
    });
}

static struct {
    bool darkens = false;
    bool isOnce = false; // changes each pixel once a stroke, all by the same amount
} luminance;

void vn_paintLuminanceWeights(bool darkens)
{
    // Shift is read here, once, so letting go of it during the stroke changes nothing. Call this
    // before the first dab.
    luminance = {darkens, vn_shiftHeld()};
}

bool vn_paintLuminanceDab(int x, int y)
{
    vn_PaintClip &clip = *vn_paintSession->clip;
    if (clip.mode == VN_PAINT_INDEXES)
        return false;
    const int radius = vn_paintSession->radius, reach = radius * radius;
    const float strength = float(vn_paintSession->colour[3]) / 255 / 16;
    return vn_paintEachInReach(x, y, reach, [&](int pixelX, int pixelY, int distance) {
        vn_undoAreaSave({pixelX, pixelY, pixelX, pixelY});
        const size_t pixelIndex = size_t(pixelY) * size_t(clip.picture.width) + size_t(pixelX);
        if (luminance.isOnce && vn_paintSession->covered[pixelIndex])
            return;
        vn_paintSession->covered[pixelIndex] = 1;
        const int from = luminance.isOnce ? radius / 2 : distance;
        // An opaque colour gives strength 1/16. At radius 4, the centre has weight 0.9375, which
        // turns 200 into 187 or 213, and squared distance 16 has weight 1, which changes nothing.
        // With isOnce, from is the same for all pixels.
        const float weight = 1 - (reach ? float(reach - from) / float(reach) : 1) * strength;
        uint32_t &pixel = clip.picture.pixels[pixelIndex];
        uint32_t changed = 0;
        for (int i = 0; i < 32; i += 8) {
            const auto value = float(pixel >> i & 255);
            changed |= uint32_t(std::min(luminance.darkens ? value * weight : value / weight, 255.0f)) << i;
        }
        pixel = vn_paintReplaceChannels(pixel, changed);
    });
}

// ---- Strokes

static void showPass(const vn_PaintArea &area)
{
    vn_paintViewRedrawRect(area);
    if (vn_paintSession->updatesModel) {
        // The texture must have the new pixels before the model is drawn with it.
        vn_paintClipTexture3D(*vn_paintSession->clip);
        vn_paintElemDraw();
    }
}

void vn_paintStroke(const vn_StrokeKind &kind, const std::function<void(int, int)> &dab)
{
    VN_UndoList &history = vn_paintSession->clip->history;
    const int radius = vn_paintSession->radius;
    vn_paintStartRemember(history);
    auto [x, y] = vn_paintSnapPointer();
    // The first dab comes before the loop, so a short click paints too.
    dab(x, y);
    showPass(vn_PaintArea{x, y, x, y}.widened(radius));
    while (!kind.isOnce && vn_stillHeld()) {
        if (kind.pause > 0)
            irix::pause(kind.pause);
        const auto [nextX, nextY] = vn_paintSnapPointer();
        const bool isMoved = nextX != x || nextY != y;
        if (!isMoved && !kind.goesOn)
            continue;
        if (isMoved)
            vn_paintLineWalk(x, y, nextX, nextY, /*withFirst=*/false,
                             [&, step = 0](int atX, int atY) mutable {
                                 // step starts anew with each walk, and the end always gets a dab.
                                 // Spacing 4 over 10 pixels gives dabs at 4, 8 and 10.
                                 if (++step % kind.spacing == 0 || (atX == nextX && atY == nextY))
                                     dab(atX, atY);
                             });
        else
            dab(nextX, nextY);
        showPass(vn_PaintArea{x, y, nextX, nextY}.ordered().widened(radius));
        x = nextX;
        y = nextY;
    }
    vn_paintStopRemember(history);
}

void vn_paintPenStroke()
{
    if (vn_paintSession->tool == VN_PAINT_LUMINANCE) {
        vn_paintLuminanceWeights(/*darkens=*/!vn_buttonHeld(VN_buttonLeft));
        return vn_paintStroke({}, vn_paintLuminanceDab);
    }
    // The lambda keeps isFirst for the whole stroke: the first dab must fill the centre that the
    // rings after it leave out.
    vn_paintStroke({}, [isFirst = true](int x, int y) mutable {
        std::exchange(isFirst, false) ? vn_paintPenDab(x, y) : penRingDab(x, y);
    });
}

void vn_paintSprayStroke()
{
    // Radius 0 still needs spacing 1, as vn_paintStroke divides by it.
    vn_paintStroke({.spacing = std::max(vn_paintSession->radius, 1), .goesOn = true, .pause = 0.03},
                   vn_paintSprayDab);
}

// ---- The size of the brush

void vn_paintReadBrushSize()
{
    __VN_Dialog *dialog = vn_paintSession->dialog;
    const int typed = VN_getTexedLong(dialog, BRUSH), size = std::clamp(typed, 1, 31);
    // Size 1 is radius 0, a single pixel, and size 31 is radius 30.
    vn_paintSession->radius = size - 1;
    if (size != typed)
        VN_setTexed(dialog, BRUSH, std::to_string(size).c_str());
}

void vn_paintBrushPreview()
{
    if (!vn_paintSession || !vn_paintSession->dialog)
        return;
    __VN_Dialog *dialog = vn_paintSession->dialog;
    vn_paintReadBrushSize();
    const VN_Scroll *item = vn_dialogItem(dialog, BRUSH_PREVIEW);
    if (!item || !vn_isOpen(dialog))
        return;
    const vn_DialogDrawing drawing(dialog);
    gl::cpack(0x808080);
    gl::rectf(float(item->x1 + 1), float(item->y1 + 1), float(item->x2 - 1), float(item->y2 - 1));
    gl::cpack(0);
    gl::circf(float(item->x1 + item->x2) / 2, float(item->y1 + item->y2) / 2,
              float(vn_paintSession->radius + 1));
}
