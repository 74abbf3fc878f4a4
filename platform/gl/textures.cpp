/*
 * Stores textures, texture environments, fog and depth offsets in the window. texdef2d and tevdef
 * act at once, while the other calls may instead be recorded into an open object and run later.
 * Binding stores only a number and doesn't check that it is defined, so definitions and bindings
 * may come in either order.
 */
#include <algorithm>

#include "platform/gl/call.h"
#include "platform/gl/raster.h"

// Textures, texture environments, and fog.
namespace gl
{

static std::vector<uint32_t> toWords(int components, size_t count, const void *pixels)
{
    std::vector<uint32_t> out(count);
    if (components == 4) {
        std::copy_n(static_cast<const uint32_t *>(pixels), count, out.begin());
        return out;
    }
    const uint8_t *byte = static_cast<const uint8_t *>(pixels); // in the order blue, green, red
    for (uint32_t &word : out) {
        // Bytes 1, 2, 3 become 0xff010203; the alpha of 255 makes the texel opaque.
        word = 0xff000000 | uint32_t{byte[0]} << 16 | uint32_t{byte[1]} << 8 | byte[2];
        byte += 3;
    }
    return out;
}

void texdef2d(int number, int components, int width, int height, const void *pixels, int unused,
              const float *properties)
{
    logCall(__func__, number, components, width, height);
    (void)unused;
    const RestyledWindow window;
    if (!window)
        return;
    if (number == 0 || (components != 3 && components != 4) || width < 0 || height < 0 || width > 32768 ||
        height > 32768)
        return wrongUse("a texture that is not understood");

    auto texture = std::make_shared<Texture>();
    texture->width = width;
    texture->height = height;
    // Pairs of a name and a value, ended by a name of 0. Unknown names are skipped with their
    // value; of repeated ones, the last wins.
    for (const float *p = properties; p && *p != 0; p += 2) {
        const int name = static_cast<int>(p[0]), value = static_cast<int>(p[1]);
        // Both filters share one flag, so the later of the two decides.
        if (name == TX_MINFILTER || name == TX_MAGFILTER)
            texture->bilinear = value == TX_BILINEAR;
        if (name == TX_WRAP || name == TX_WRAP_S)
            texture->wrap[0] = value;
        if (name == TX_WRAP || name == TX_WRAP_T)
            texture->wrap[1] = value;
        if (name == TX_END_S || name == TX_END_T)
            texture->end[name == TX_END_T] = p[1];
    }
    if (pixels)
        texture->pixels = toWords(components, static_cast<size_t>(width) * height, pixels);
    window->textures[number] = texture;
}

void texbind(int unused, int number)
{
    if (recorded<texbind>(__func__, unused, number))
        return;
    if (const RestyledWindow window; window)
        window->texture = number;
}

void texperiod(float s, float t)
{
    if (recorded<texperiod>(__func__, s, t))
        return;
    if (const RestyledWindow window; window) {
        // The triangle filler repeats coordinates after this period: with 4, s = 9 becomes 1. A
        // period of 0 or less leaves them unchanged.
        window->texturePeriod[0] = s;
        window->texturePeriod[1] = t;
    }
}

void tevdef(int number, int unused, const float *properties)
{
    logCall(__func__, number, unused, properties ? properties[0] : 0);
    if (const RestyledWindow window; window)
        window->decals[number] = properties && static_cast<int>(properties[0]) == TV_DECAL;
}

void tevbind(int unused, int number)
{
    if (recorded<tevbind>(__func__, unused, number))
        return;
    if (const RestyledWindow window; window)
        window->environment = number;
}

void texgen(int coordinate, int mode, const float *properties)
{
    if (recorded<texgen>(__func__, coordinate, mode, values<1>(properties)))
        return;
    const LockedWindow window;
    if (!window)
        return;
    if (coordinate < 0 || coordinate > 1)
        return wrongUse("an unknown texture coordinate is generated");
    // Choosing the sphere map doesn't start it: TEXGEN_ON must follow, and works only for a
    // coordinate that was chosen before. Other modes switch it off.
    if (mode == TEXGEN_SPHERE_MAP)
        window->sphereChosen[coordinate] = true;
    else
        window->sphere[coordinate] = mode == TEXGEN_ON && window->sphereChosen[coordinate];
}

void fogvertex(int mode, const float *properties)
{
    // Only FOG_DEFINE comes with five values; reading as many in other modes could run past the
    // caller's array.
    const Values<5, float> given = mode == FOG_DEFINE ? values<5>(properties) : Values<5, float>{};
    if (mode == FOG_DEFINE ? recorded<fogvertex>(__func__, mode, given)
                           : recorded<fogvertex>(__func__, mode, values<1>(properties)))
        return;
    const RestyledWindow window;
    if (!window)
        return;
    if (mode != FOG_DEFINE) {
        window->fog = mode == FOG_ON;
        return;
    }
    window->fogStart = given.value[0];
    window->fogEnd = given.value[1];
    window->fogColour = 0xff000000;
    // The first component lands in the lowest byte: 1, 0.5, 0 gives 0xff007fff.
    for (int i = 0; i < 3; i++)
        window->fogColour |= static_cast<uint32_t>(std::clamp(given.value[2 + i] * 255, 0.0f, 255.0f))
                             << i * 8;
}

void displacepolygon(float offset)
{
    if (recorded<displacepolygon>(__func__, offset))
        return;
    if (const RestyledWindow window; window)
        window->displace = offset;
}

void sinkpolygon(float steps)
{
    if (recorded<sinkpolygon>(__func__, steps))
        return;
    if (const RestyledWindow window; window) {
        window->sink = steps;
        // The triangle filler compares depths directly within one surface, but allows a tolerance
        // between surfaces. The new number makes polygons after this call a separate surface.
        window->surface++;
    }
}

} // namespace gl
