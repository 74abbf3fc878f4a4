/*
 * Shows and edits the five colours of a solid texture and the positions of the inner three,
 * writing straight into the texture. Drawing and mouse handling both take their coordinates from
 * sizes() and layOut(), so a change there moves the picture and the sensitive places together. A
 * click either changes the choice, copies or exchanges colours, or starts a drag that lasts until
 * the button is released. The caller redraws, during a drag through the function that it passes
 * in.
 */
#include "editor/matter/editors/colour_ramp.h"

#include <stdlib.h>

#include <algorithm>
#include <utility>

#include "core/dialog/items.h"
#include "core/matter/texture3d.h"
#include "core/system/hardware.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"

static constexpr int GAP = 4, LAST = 4; // LAST: index of the last colour

// Keeps plain pointers, so the dialog and the texture must outlive the ramp.
vn_ColourRamp::vn_ColourRamp(__VN_Dialog *shown, int item, __VN_Texture3D *edited)
    : dialog(shown), area(item), texture(edited)
{
}

// Points into the texture, so writing through it changes the texture at once. After a click
// another colour may be chosen, so ask again rather than keep the pointer.
VN_RGBA *vn_ColourRamp::chosen() const
{
    return &texture->colors[choice];
}

// ---- Layout

vn_ColourRamp::Sizes vn_ColourRamp::sizes()
{
    return VN_screenRes == VN_SCREEN_SMALL ? Sizes{31, 10, 192, 10, 3} : Sizes{41, 15, 240, 15, 4};
}

// From the top: alpha, colours and arrows; at the bottom, a square and a strip for each colour
vn_ColourRamp::Layout vn_ColourRamp::layOut() const
{
    const VN_Scroll *item = vn_dialogItem(dialog, area);
    const auto &[square, strip, width, arrow, halfArrow] = sizes();
    Layout layout;
    // The area includes both its edges, hence the + 1. From 100 to 359 it is 260 pixels wide; with
    // a ramp of 240, left becomes 100 + 20 / 2 = 110.
    layout.left = item->x1 + (item->x2 - item->x1 - width + 1) / 2;
    // The upper rows are placed from the top down. With y2 = 200 and the larger sizes, alpha
    // starts at 181, the colours at 136 and the arrows at 121. The lower rows are placed from y1
    // upwards.
    layout.alphaLow = item->y2 - GAP - strip;
    layout.colourLow = layout.alphaLow - GAP - square;
    layout.arrowLow = layout.colourLow - arrow;
    layout.stripLow = item->y1 + 2 * GAP;
    layout.squareLow = layout.stripLow + strip + GAP;
    return layout;
}

float vn_ColourRamp::positionOf(int entry) const
{
    // The ends are fixed at 0 and 1; only the inner three are stored. The rest of the code relies
    // on ascending order, which move() maintains.
    const float positions[] = {0, texture->fct1, texture->fct2, texture->fct3, 1};
    return positions[entry];
}

int vn_ColourRamp::columnOf(int entry) const
{
    // Rounded to the nearest column: with width 240, position 0.25 gives 59.75 and so column 60.
    return int(positionOf(entry) * float(sizes().width - 1) + 0.5f);
}

int vn_ColourRamp::squareLeft(int entry) const
{
    // The squares are spread evenly, whatever the positions are. Multiplying before dividing puts
    // the last one exactly at the right end: 0, 49, 99, 149, 199 for the larger sizes.
    return layOut().left + entry * (sizes().width - sizes().square) / LAST;
}

VN_RGBA vn_ColourRamp::colourAt(float position) const
{
    // Finds the first colour at or after the position and mixes it with the one before. With
    // positions 0, 0.25, 0.5, 0.75 and 1, the place 0.3 lies between colours 1 and 2 at fraction
    // 0.2. If both are at the same place there is no room to divide by, and the later colour is
    // taken.
    int after = 1;
    while (after < LAST && position > positionOf(after))
        ++after;
    const float from = positionOf(after - 1), room = positionOf(after) - from;
    const float fraction = room > 0 ? std::clamp((position - from) / room, 0.0f, 1.0f) : 1;
    const VN_RGBA &a = texture->colors[after - 1], &b = texture->colors[after];
    const auto mix = [fraction](float one, float other) { return one + fraction * (other - one); };
    return {mix(a.red, b.red), mix(a.green, b.green), mix(a.blue, b.blue), mix(a.alpha, b.alpha)};
}

// ---- Drawing

static void fill(const VN_RGBA &colour, int x1, int y1, int x2, int y2)
{
    // Reads three floats from this address, so red, green and blue must follow each other in
    // VN_RGBA.
    gl::c3f(&colour.red);
    VN_sboxfi(x1, y1, x2, y2);
}

static VN_RGBA grey(float level)
{
    return {level, level, level, 0};
}

static void line(int x1, int y1, int x2, int y2)
{
    const int from[] = {x1, y1}, to[] = {x2, y2};
    gl::bgnline();
    gl::v2i(from);
    gl::v2i(to);
    gl::endline();
}

void vn_ColourRamp::draw() const
{
    const VN_Scroll *item = vn_dialogItem(dialog, area);
    if (!vn_isOpen(dialog))
        return;
    const vn_DialogDrawing drawing(item);
    const auto &[square, strip, width, arrow, halfArrow] = sizes();
    const Layout layout = layOut();
    vn_dialogFill(VN_dialogLight, item->x1 + 1, item->y1 + 1, item->x2 - 1, item->y2 - 1);
    for (int column = 0; column < width; ++column) {
        // Divided by width - 1, so that the last column shows position 1 exactly.
        const VN_RGBA colour = colourAt(float(column) / float(width - 1));
        const int x = layout.left + column;
        fill(colour, x, layout.colourLow, x, layout.colourLow + square - 1);
        fill(grey(colour.alpha), x, layout.alphaLow, x, layout.alphaLow + strip - 1);
    }

    for (int i = 0; i <= LAST; ++i) {
        const int x = layout.left + columnOf(i), left = squareLeft(i), right = left + square - 1,
                  middle = (left + right) / 2, top = layout.squareLow + square;
        fill(texture->colors[i], left, layout.squareLow, right, top - 1);
        fill(grey(texture->colors[i].alpha), left, layout.stripLow, right, layout.stripLow + strip - 1);

        // The frames come after the fills, which would otherwise cover them.
        vn_dialogColour(VN_dialogDark);
        gl::sboxi(left, layout.squareLow, right, top - 1);
        gl::sboxi(left, layout.stripLow, right, layout.stripLow + strip - 1);
        if (i == choice)
            gl::sboxi(left - GAP, layout.stripLow - GAP, right + GAP, top - 1 + GAP);
        // Three lines lead from the square up to the place of its colour on the ramp: straight up,
        // slanting across, and up again.
        line(middle, top, middle, top + 2 * GAP);
        line(middle, top + 2 * GAP, x, layout.arrowLow - GAP);
        line(x, layout.arrowLow - GAP, x, layout.arrowLow);
        // The end colours can't be moved, so they get a line but no arrow.
        if (i > 0 && i < LAST)
            vn_dialogTriangle(x - halfArrow, layout.arrowLow, x + halfArrow, layout.arrowLow, x,
                              layout.colourLow - 1);
    }
}

// ---- Input

void vn_ColourRamp::move(int entry, float position)
{
    position = std::clamp(position, 0.0f, 1.0f);
    float *const positions[] = {&texture->fct1, &texture->fct2, &texture->fct3};
    // Entries on the way are pushed along, which keeps the order. With 0.25, 0.5 and 0.75, moving
    // entry 1 to 0.6 gives 0.6, 0.6 and 0.75.
    for (int i = 1; i < LAST; ++i) {
        float &own = *positions[i - 1];
        own = i < entry ? std::min(own, position) : i > entry ? std::max(own, position) : position;
    }
}

// Returns the inner arrow at this place, or 0. If several are at the same place, returns one that can be moved.
int vn_ColourRamp::arrowAt(int x) const
{
    for (int i = 1; i < LAST; ++i) {
        // The lowest of several arrows at one place can be moved left on its own, except at the
        // left end, where only the highest can be moved away alone. So with all three at column 0
        // this returns 3, and with all at the right end 1.
        const bool isBelowAll = i < LAST - 1 && columnOf(i + 1) == columnOf(i) && columnOf(i) == 0;
        if (!isBelowAll && abs(x - layOut().left - columnOf(i)) <= sizes().halfArrow)
            return i;
    }
    return 0;
}

void vn_ColourRamp::drag(int entry, int x, const std::function<void()> &moved)
{
    // The distance between the mouse and the arrow is kept during the drag, so the arrow doesn't
    // jump when it is gripped beside its tip.
    const int grip = x - columnOf(entry);
    while (vn_buttonHeld()) {
        // Waits for the next screen refresh, so the loop runs at most once per frame.
        gl::gsync();
        int newX = x, y = 0;
        VN_getMouse(&newX, &y);
        if (newX == x)
            continue;
        x = newX;
        move(entry, float(x - grip) / float(sizes().width - 1));
        moved();
    }
}

void vn_ColourRamp::copyOrExchange(int x, int y, bool exchanges)
{
    const auto &[square, strip, width, arrow, halfArrow] = sizes();
    const Layout layout = layOut();
    const auto isIn = [y](int low, int height) { return y >= low && y < low + height; };
    VN_RGBA &own = *chosen();
    const int column = x - layout.left;
    if (column >= 0 && column < width) {
        // The ramp has mixed colours that are stored nowhere, so there is nothing to exchange with
        // and both buttons copy. The colour part leaves alpha alone, and the alpha part changes
        // nothing else.
        const VN_RGBA colour = colourAt(float(column) / float(width - 1));
        if (isIn(layout.colourLow, square))
            own = {colour.red, colour.green, colour.blue, own.alpha};
        else if (isIn(layout.alphaLow, strip))
            own.alpha = colour.alpha;
    }
    for (int i = 0; i <= LAST; ++i) {
        VN_RGBA &other = texture->colors[i];
        if (x < squareLeft(i) || x >= squareLeft(i) + square || i == choice)
            continue;
        // A square stands for the whole colour including its alpha, the strip below it for alpha
        // alone.
        if (isIn(layout.squareLow, square))
            exchanges ? std::swap(own, other) : void(own = other);
        else if (isIn(layout.stripLow, strip))
            exchanges ? std::swap(own.alpha, other.alpha) : void(own.alpha = other.alpha);
    }
}

void vn_ColourRamp::click(int x, int y, int button, const std::function<void()> &moved)
{
    if (button == VN_buttonMiddle || button == VN_buttonRight)
        return copyOrExchange(x, y, button == VN_buttonRight);
    // Everything from the lower edge of the arrows upwards counts as a grip, including the ramp
    // above them. A press there never changes the choice.
    if (y >= layOut().arrowLow) {
        if (const int entry = arrowAt(x))
            drag(entry, x, moved);
        return;
    }
    // Only x is tested, so the strip below a square and the space above it choose the colour as
    // well.
    for (int i = 0; i <= LAST; ++i)
        if (x >= squareLeft(i) && x < squareLeft(i) + sizes().square)
            choice = i;
}
