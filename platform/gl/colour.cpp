/*
 * Sets and reads the current colours, write masks, colour maps and blending state. Colours and
 * masks are kept in pairs, slot 0 for colour indices and slot 1 for RGB, where red is the lowest
 * byte, followed by green, blue and alpha. The colour calls meet in setColour(), which changes the
 * shape being made if that is of the same kind, and the window otherwise. Calls on the colour maps
 * act at once, even while an object is being made.
 */
#include <algorithm>

#include "platform/gl/call.h"
#include "platform/gl/raster.h"

// Colours, write masks, colour maps, and blending with the pixels of the window.
namespace gl
{

// The index and the RGB colour are stored separately, so that either can be set before the window is configured.
static void setColour(uint32_t colour, bool rgb)
{
    Thread &own = thread();
    // Within a shape of the same kind the colour goes to shape.next, and no window lock is taken.
    // A colour of the other kind goes to the window instead.
    if (own.shape.kind != NONE && own.shape.rgb == rgb) {
        own.shape.next.colour = colour;
        own.shape.next.lit = false;
        return;
    }
    const LockedWindow window;
    if (!window)
        return;
    window->current().colour[rgb] = colour;
    // Lighting ends only if this colour is of the kind the window draws in; an RGB colour set in
    // index mode leaves it on.
    window->next.lit = window->next.lit && window->rgbDrawn() != rgb;
}

static uint32_t byte(float value)
{
    // Clamps before cutting off the fraction: 300 gives 255, -5 gives 0, and 0.5 * 255 = 127.5
    // gives 127.
    return static_cast<uint32_t>(std::clamp(value, 0.0f, 255.0f));
}

// Red 255, green 128 and blue 0 give 0xff0080ff, as alpha is full unless given.
static uint32_t word(float red, float green, float blue, float alpha = 255)
{
    return byte(red) | byte(green) << 8 | byte(blue) << 16 | byte(alpha) << 24;
}

static void split(uint32_t colour, short *red, short *green, short *blue)
{
    *red = colour & 0xff;
    *green = colour >> 8 & 0xff;
    *blue = colour >> 16 & 0xff;
}

void color(int index)
{
    if (!recorded<color>(__func__, index))
        setColour(static_cast<uint32_t>(index), /*rgb=*/false);
}

int getcolor()
{
    logCall(__func__);
    const LockedWindow window;
    return window ? static_cast<int>(window->current().colour[0]) : 0;
}

void RGBcolor(short red, short green, short blue)
{
    if (!recorded<RGBcolor>(__func__, red, green, blue))
        setColour(word(red, green, blue), /*rgb=*/true);
}

void gRGBcolor(short *red, short *green, short *blue)
{
    logCall(__func__);
    const LockedWindow window;
    split(window ? window->current().colour[1] : 0, red, green, blue);
}

void cpack(uint32_t colour)
{
    if (!recorded<cpack>(__func__, colour))
        setColour(colour, /*rgb=*/true);
}

void c3s(const short *c)
{
    // The numbers are copied into the stored call, as the caller's array may have changed or gone
    // by the time it runs.
    if (!recorded<c3s>(__func__, values<3>(c)))
        setColour(word(c[0], c[1], c[2]), /*rgb=*/true);
}

void c4s(const short *c)
{
    if (!recorded<c4s>(__func__, values<4>(c)))
        setColour(word(c[0], c[1], c[2], c[3]), /*rgb=*/true);
}

void c3f(const float *c)
{
    if (!recorded<c3f>(__func__, values<3>(c)))
        setColour(word(c[0] * 255, c[1] * 255, c[2] * 255), /*rgb=*/true);
}

void c4f(const float *c)
{
    if (!recorded<c4f>(__func__, values<4>(c)))
        setColour(word(c[0] * 255, c[1] * 255, c[2] * 255, c[3] * 255), /*rgb=*/true);
}

// ---- Masks ----

static void setMask(uint32_t mask, bool rgb)
{
    if (const RestyledWindow window; window)
        window->current().mask[rgb] = mask;
}

void writemask(int mask)
{
    if (!recorded<writemask>(__func__, mask))
        setMask(static_cast<uint32_t>(mask), /*rgb=*/false);
}

int getwritemask()
{
    logCall(__func__);
    const LockedWindow window;
    return window ? static_cast<int>(window->current().mask[0]) : 0;
}

void RGBwritemask(short red, short green, short blue)
{
    if (!recorded<RGBwritemask>(__func__, red, green, blue))
        setMask(word(red, green, blue), /*rgb=*/true);
}

void gRGBmask(short *red, short *green, short *blue)
{
    logCall(__func__);
    const LockedWindow window;
    split(window ? window->current().mask[1] : 0, red, green, blue);
}

void wmpack(uint32_t mask)
{
    if (!recorded<wmpack>(__func__, mask))
        setMask(mask, /*rgb=*/true);
}

// ---- Colour maps ----

static uint32_t *mapEntry(const LockedWindow &window, int index)
{
    // Without a window the normal planes' map is used, so it can be set up beforehand. The pointer
    // returned leads into shared storage, so the caller must keep its lock while using it.
    const PlaneKind kind = window ? window->drawn : NORMAL;
    if (index < 0 || static_cast<uint32_t>(index) > INDEX_BITS[kind]) {
        wrongUse("a colour index outside the planes");
        return nullptr;
    }
    return screen().colourMap(kind) + index;
}

void mapcolor(int index, short red, short green, short blue)
{
    logCall(__func__, index, red, green, blue);
    const LockedWindow window;
    if (uint32_t *entry = mapEntry(window, index)) {
        *entry = word(red, green, blue);
        // Pixels hold indices, so a new entry can alter the look of any of them without a drawing
        // call.
        screen().noteAllChanged();
    }
}

void getmcolor(int index, short *red, short *green, short *blue)
{
    logCall(__func__, index);
    const LockedWindow window;
    const uint32_t *entry = mapEntry(window, index);
    split(entry ? *entry : 0, red, green, blue);
}

// ---- Combining ----

void logicop(int operation)
{
    if (recorded<logicop>(__func__, operation))
        return;
    if (operation < 0 || operation > 15)
        return wrongUse("unknown logic operation");
    if (const RestyledWindow window; window)
        window->logic = operation;
}

void blendfunction(int source, int destination)
{
    if (recorded<blendfunction>(__func__, source, destination))
        return;
    // Both are checked before either is stored, so a bad one leaves the old pair in place.
    for (int function : {source, destination})
        if (function != BF_ZERO && function != BF_ONE && function != BF_SA && function != BF_MSA &&
            function != BF_C && function != BF_MC)
            return wrongUse("unknown blend function");
    const RestyledWindow window;
    if (!window)
        return;
    window->blendSource = source;
    window->blendDestination = destination;
}

void blendcolor(float red, float green, float blue, float alpha)
{
    if (recorded<blendcolor>(__func__, red, green, blue, alpha))
        return;
    if (const RestyledWindow window; window)
        window->blendColour = word(red * 255, green * 255, blue * 255, alpha * 255);
}

} // namespace gl
