// The colour that the tools draw with, and how the user picks it

#include <algorithm>
#include <utility>

#include "core/dialog/items.h"
#include "core/matter/material.h"
#include "core/model/graflist/display_record.h"
#include "core/model/model.h"
#include "core/system/check.h"
#include "dialogs/texture_paint.h"
#include "editor/paint/model_view.h"
#include "editor/paint/picture_view.h"
#include "editor/paint/tools.h"
#include "editor/palette/palette_editor.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"

using enum dialogs::texture_paint::Item;

bool vn_paintCurColSet(int button)
{
    // Other buttons have no palette entry: they leave the drawing colour as it was and return
    // false.
    if (button != VN_buttonLeft && button != VN_buttonMiddle)
        return false;
    vn_PaintSession &session = *vn_paintSession;
    const vn_Palette &palette = session.clip->colours.palette;
    session.colourEntry = button == VN_buttonLeft ? palette.foreground : palette.background;
    const uint32_t shown = palette.shown(session.colourEntry), alpha = shown >> 24;
    for (int i = 0; i < 3; ++i)
        session.colour[size_t(i)] = uint8_t(((shown >> 8 * i & 255) * alpha + 127) / 255);
    session.colour[3] = uint8_t(alpha);
    return true;
}

// Updates the pixels from their colour indexes and the palette.
static void updatePixels(vn_PaintClip &clip)
{
    // The loop below writes one pixel for each index, so a smaller picture would be overrun. The
    // unreduced picture isn't read here, but must keep the same size.
    VN_CHECK(clip.colours.picture.pixels.size() == clip.picture.pixels.size() &&
             clip.unreduced.pixels.size() == clip.picture.pixels.size());
    const vn_Palette &palette = clip.colours.palette;
    // Works out each entry's colour once instead of once per pixel. Every index in the picture
    // must be below the palette's size, as the lookup doesn't check it.
    std::vector<uint32_t> shown;
    for (int i = 0; i < palette.size(); ++i)
        shown.push_back(palette.shown(i));
    std::ranges::transform(clip.colours.picture.pixels, clip.picture.pixels.begin(),
                           [&](uint16_t index) { return shown[index]; });
}

void vn_paintNotifyForegroundChanged(bool isDragged)
{
    vn_PaintSession &session = *vn_paintSession;
    vn_PaintClip &clip = *session.clip;
    // The drawing colour is a copy derived from the palette, so it must be refreshed whenever the
    // entry changes, in every mode.
    vn_paintCurColSet(VN_buttonLeft);
    if (clip.mode == VN_PAINT_INDEXES) {
        updatePixels(clip);
        vn_paintViewRedraw();
    }
    // During a drag the slower update of the texture and the model is left out, unless the session
    // asks for it. A final call with isDragged false has to follow, as the destructor of Picking
    // makes, or the model would keep the old colours.
    if (isDragged && !session.updatesModel)
        return;
    if (clip.mode == VN_PAINT_INDEXES)
        vn_paintClipTexture3D(clip);
    if (session.previewsVertices)
        vn_paintVertexPreviewColour();
    else if (clip.mode == VN_PAINT_INDEXES)
        vn_paintElemDraw();
}

// ---- Picking

uint32_t vn_paintFilterColorPick(uint32_t current, uint32_t picked)
{
    // Takes the enabled channels from the picked colour and the others from the current one. With
    // channels 0 and 2 enabled the mask is 0x00FF00FF, so current 0x80402010 and picked 0xFF112233
    // give 0x80112033.
    uint32_t mask = 0;
    for (int i = 0; i < 4; ++i)
        if (vn_paintSession->channels[size_t(i)])
            mask |= uint32_t{255} << 8 * i;
    return (current & ~mask) | (picked & mask);
}

namespace
{
// Sets the palette's foreground with the left button or its background with the middle one, as one undo step.
class Picking
{
  public:
    explicit Picking(int button)
        : palette(vn_paintSession->clip->colours.palette), former(palette),
          entry(palette.entries[size_t(button == VN_buttonLeft ? palette.foreground : palette.background)])
    {
    }
    ~Picking()
    {
        // Runs when the button is released and hands over the palette from before the pick, so a
        // whole drag becomes one step. The clip is looked up again here and must still be the one
        // that picking began with.
        if (vn_paintSession->clip->colours.remember(former))
            vn_paintNotifyForegroundChanged(/*isDragged=*/false);
    }
    // A copy would run the destructor a second time and remember the same change twice.
    Picking(const Picking &) = delete;

    bool isLocked() const { return entry.isLocked; }

    void setColour(uint32_t colour)
    {
        // The entry's position is found from its address, which works because the reference points
        // into the palette's own entries. Merging with the shown colour keeps the disabled
        // channels.
        const uint32_t merged =
            vn_paintFilterColorPick(palette.shown(int(&entry - palette.entries.data())), colour);
        for (int i = 0; i < 4; ++i)
            entry.channels[size_t(i)] =
                uint8_t(vn_rescaled(int(merged >> 8 * i & 255), /*fromBits=*/8, palette.bits));
        vn_PaletteEditor::redrawColours();
        vn_paintNotifyForegroundChanged(/*isDragged=*/true);
    }

  private:
    // Members are initialised in this order: the palette has to come first, as the other two are
    // made from it. The entries must not be reallocated during picking, since entry refers to one
    // of them.
    vn_Palette &palette;
    const vn_Palette former;
    vn_PaletteEntry &entry;
};

class PointerPosition
{
  public:
    bool hasMoved() // since the last call
    {
        const std::pair current = {int(gl::getvaluator(VN_coordx)), int(gl::getvaluator(VN_coordy))};
        // Stores the new position and compares the old one with it. The start at (-1, -1) makes
        // the first call report a move, so a click without any motion still picks.
        return std::exchange(position, current) != current;
    }
    std::pair<int, int> position = {-1, -1};
};
} // namespace

// With colour indexes, picking selects an entry and doesn't change its colour.
static void pickEntry(int button)
{
    const vn_PaintClip &clip = *vn_paintSession->clip;
    vn_Palette &palette = vn_paintSession->clip->colours.palette;
    int &picked = button == VN_buttonLeft ? palette.foreground : palette.background,
        &other = button == VN_buttonLeft ? palette.background : palette.foreground;
    do {
        const auto [x, y] = vn_paintPixelAtPointer();
        // In a do loop, continue goes to the condition, so the button is still checked while the
        // pointer is outside the picture.
        if (!clip.picture.area().holds(x, y))
            continue;
        const int entry = clip.colours.picture.pixels[size_t(y) * size_t(clip.picture.width) + size_t(x)];
        if (entry == picked)
            continue;
        // Swaps the two when the picked entry is already the other one, so they stay different.
        // With foreground 3 and background 7, picking 7 with the left button gives foreground 7
        // and background 3.
        if (other == entry)
            other = picked;
        picked = entry;
        vn_PaletteEditor::redrawColours();
    } while (vn_stillHeld(button));
    // Uses the left button whichever one was held, because a swap can change the foreground during
    // a pick with the middle button too.
    vn_paintCurColSet(VN_buttonLeft);
}

// Picks colours for as long as the button is held. lookup(x, y, &colour) returns whether there is a colour below the
// pointer.
template <class Lookup>
static void pickWhileHeld(int button, Lookup lookup)
{
    // Lives until the function returns, so its destructor closes the pick after the loop.
    Picking picking(button);
    if (picking.isLocked())
        return;
    PointerPosition pointer;
    do {
        uint32_t colour = 0;
        // Looks up a colour only after a move, which spares the lookup and the redrawing while the
        // pointer rests.
        if (pointer.hasMoved() && lookup(pointer.position.first, pointer.position.second, &colour))
            picking.setColour(colour);
    } while (vn_stillHeld(button));
}

void vn_paintPickColor2D(int button)
{
    const vn_PaintClip &clip = *vn_paintSession->clip;
    if (clip.mode == VN_PAINT_INDEXES)
        return pickEntry(button);
    // Ignores the screen position it is given, as the pixel below the pointer is found in the
    // picture's own coordinates.
    pickWhileHeld(button, [&](int, int, uint32_t *colour) {
        const auto [x, y] = vn_paintPixelAtPointer();
        if (!clip.picture.area().holds(x, y))
            return false;
        *colour = clip.picture.at(x, y);
        return true;
    });
}

void vn_paintPickColor3D(int button)
{
    const VN_Scroll *view = vn_dialogItem(vn_paintSession->dialog, MODEL);
    if (button == VN_buttonRight || !view)
        return;
    pickWhileHeld(button, [=](int x, int y, uint32_t *colour) {
        // The bounds are tested first, so nothing is read from the display outside the model's
        // view. The colour is the one on the screen, not one from the texture.
        return x >= view->x1 && x <= view->x2 && y >= view->y1 && y <= view->y2 &&
               gl::readdisplay(x, y, x, y, colour);
    });
}

// If the polygon's material shows vertex colours, picks that of the nearest vertex, otherwise the material's colour.
void vn_paintPickVertexColor(int button)
{
    const __VN_Model *model = vn_paintSession->model;
    if (button == VN_buttonRight || vn_viewpolys.empty())
        return;
    pickWhileHeld(button, [=](int x, int y, uint32_t *colour) {
        const vn_PaintHit hit = vn_polygonRayDetect(x, y);
        if (!hit.polygon || !hit.vertex)
            return false;
        // Drops the vertex's alpha, since the alpha of the current drawing colour is put in its
        // place below. This colour also stands if there is no model or the material's number is
        // out of range.
        uint32_t shown = hit.vertex->colour & 0xffffff;
        const int material = hit.polygon->material;
        if (model && material >= 0 && material < model->nbMtrl &&
            model->mtrl[material]->shadingModel != VN_SHADING_VERTEX_COLOUR) {
            const VN_RGBA &diffuse = model->mtrl[material]->diffuse;
            // Clamping comes before the conversion, as a float outside the integer's range has no
            // defined result. The fraction is cut off: 0.5 gives 127.
            const auto level = [](float value) { return uint32_t(std::clamp(value, 0.0f, 1.0f) * 255); };
            shown = level(diffuse.red) | level(diffuse.green) << 8 | level(diffuse.blue) << 16;
        }
        *colour = shown | uint32_t(vn_paintSession->colour[3]) << 24;
        return true;
    });
}
