// Reads the picture of a 2D texture. The centres of texels have half-integer coordinates: the first one covers 0 to 1.

#include "core/render/sample.h"

#include <math.h>
#include <stdint.h>
#include <string.h>

#include <algorithm>

#include "core/matter/texture2d.h"
#include "core/matter/texture_effects.h"
#include "core/render/shading/texture_maps.h"

// Columns or rows of a picture, which may be repeated. If every other repeat is mirrored, these are the odd ones for
// columns, and the even ones for rows.
struct Repeat {
    int size;
    bool isMirrored;
    int backwardsIn; // mirrored repeats: 1 odd, 0 even
    int end;         // end of all repeats; 0: they close round the model and have no end

    int texel(int index) const
    {
        int inside = index % size;
        const int tile = (index - inside) / size - (inside < 0);
        inside += inside < 0 ? size : 0;
        return isMirrored && (tile & 1) == backwardsIn ? size - 1 - inside : inside;
    }

    // The texels at a position and at the next two. In a plain repeat they are adjacent in memory, thanks to the border
    // of the texels. At the ends of the picture the last texel is repeated, so that the opposite end isn't mixed in
    struct Three {
        int texels[3];
    };
    Three threeFrom(int index) const
    {
        int next = index + 1, last = index + 2;
        if (end > 0 && (index < 0 || last >= end)) {
            index = std::clamp(index, 0, end - 1);
            next = std::clamp(next, 0, end - 1);
            last = std::clamp(last, 0, end - 1);
        }
        const int first = texel(index);
        return isMirrored ? Three{{first, texel(next), texel(last)}}
                          : Three{{first, first + next - index, first + last - index}};
    }
};

// Rounds down; NaN and numbers that are too large give 0
static int toInteger(float value)
{
    return fabsf(value) < 1e9f ? int(floorf(value)) : 0;
}

namespace
{
// A position in the picture, in texels
struct TexelPosition {
    float x, y;
};
} // namespace

// Converts texture coordinates into a position. Where the projection closes, it counts from the fraction of the offset,
// since the texture continues across the seam.
static TexelPosition positionOf(float u, float v, const __VN_LclMap &texture)
{
    const float along = (u - (texture.uWrap ? texture.uOffsetFrac : texture.uOffset)) * texture.uFactor;
    const float down = (v - (texture.vWrap ? texture.vOffsetFrac : texture.vOffset)) * texture.vFactor;
    const float x = texture.uFlip ? -along : along, y = texture.vFlip ? -down : down;
    return texture.uvSwap ? TexelPosition{y, x} : TexelPosition{x, y};
}

namespace
{
struct Picture {
    const uint8_t *texels;
    int64_t rowBytes;
    Repeat columns, rows;

    explicit Picture(const __VN_LclMap &texture)
        : texels(texture.mapEntry->texels),
          rowBytes((int64_t(texture.mapEntry->width) + 3) * 5), columns{texture.mapEntry->width,
                                                                        texture.uAlternate != 0,
                                                                        /*backwardsIn=*/1, /*end=*/0},
          rows{texture.mapEntry->height, texture.vAlternate != 0, /*backwardsIn=*/0, /*end=*/0}
    {
        const int acrossEnd = texture.uWrap && fabsf(texture.uScale) == 1 ? 0 : texture.uRepeat,
                  upEnd = texture.vWrap && fabsf(texture.vScale) == 1 ? 0 : texture.vRepeat;
        columns.end = columns.size * (texture.uvSwap ? upEnd : acrossEnd);
        rows.end = rows.size * (texture.uvSwap ? acrossEnd : upEnd);
    }

    const uint8_t *at(int column, int row) const { return texels + row * rowBytes + column * 5; }
};

using Float4 = float __attribute__((vector_size(16)));

// Stored as a vector, so that all channels are computed at once.
struct Texel {
    Float4 rgba;
    float intensity;

    VN_RGBAI colour() const { return {rgba[0], rgba[1], rgba[2], rgba[3], intensity}; }
};
} // namespace

static Texel read(const uint8_t *texel)
{
    using Bytes = uint8_t __attribute__((vector_size(16)));
    using Shorts = uint16_t __attribute__((vector_size(16)));
    using Ints = int32_t __attribute__((vector_size(16)));
    int32_t rgba;
    memcpy(&rgba, texel, sizeof rgba);
    const Bytes bytes = (Bytes)Ints{rgba}, noBytes = {};
    const Shorts shorts = (Shorts)__builtin_shufflevector(bytes, noBytes, 0, 16, 1, 17, 2, 18, 3, 19, 4, 20,
                                                          5, 21, 6, 22, 7, 23),
                 noShorts = {};
    const Ints ints = (Ints)__builtin_shufflevector(shorts, noShorts, 0, 8, 1, 9, 2, 10, 3, 11);
    return {__builtin_convertvector(ints, Float4), float(texel[4])};
}

// The difference of neighbours gives the slope of a bump.
static void setHeight(VN_RGBAI *neighbour, const Texel &texel)
{
    neighbour->a = texel.rgba[3];
    neighbour->i = texel.intensity;
}

static Texel blend(const Texel &a, float shareOfB, const Texel &b)
{
    const float rest = 1 - shareOfB;
    return {rest * a.rgba + shareOfB * b.rgba, rest * a.intensity + shareOfB * b.intensity};
}

namespace
{
// The visible part of a texel, if that depends on its alpha: colours are weighted by it when texels are mixed.
// Transparent texels are mostly black, and would leave dark lines around cut-out shapes
struct Presence {
    float withoutAlpha = 1, perStep = 0;

    explicit Presence(const __VN_LclMap &texture)
    {
        constexpr float step = 1 / 255.0f, least = 1e-5f; // keeps the colours if all texels are transparent
        if (texture.masking == VN_MASK_ALPHA) {
            perStep = step;
            withoutAlpha = least;
        } else if (texture.effectChannel == VN_MASK_ALPHA && texture.effectOn[VN_EFFECT_TRANSPARENCY]) {
            // With a negative amount, alpha makes the surface opaque.
            const float amount = std::clamp(texture.transparency, -1.0f, 1.0f);
            perStep = -amount * step;
            withoutAlpha = 1 + least + std::min(amount, 0.0f);
        }
    }
    bool isEven() const { return perStep == 0; }
    float of(const Texel &texel) const { return withoutAlpha + perStep * texel.rgba[3]; }
};
} // namespace

static Texel dim(Texel texel, float factor)
{
    texel.rgba *= Float4{factor, factor, factor, 1};
    return texel;
}

// Interpolates between the four texels around a position
static void lookUpBetween(const Picture &picture, TexelPosition position, const Presence &presence,
                          VN_RGBAI *colour, bool neighbours, VN_RGBAI *uNext, VN_RGBAI *vNext)
{
    const int left = toInteger(position.x - 0.5f), low = toInteger(position.y - 0.5f);
    const float toRight = position.x - 0.5f - float(left), toHigh = position.y - 0.5f - float(low);
    const Repeat::Three columns = picture.columns.threeFrom(left), rows = picture.rows.threeFrom(low);
    const auto texel = [&](int column, int row) {
        const Texel plain = read(picture.at(columns.texels[column], rows.texels[row]));
        return presence.isEven() ? plain : dim(plain, presence.of(plain));
    };
    const auto line = [&](int column, int row) {
        return blend(texel(column, row), toRight, texel(column + 1, row));
    };

    const Texel middle = line(0, 1), mixed = blend(line(0, 0), toHigh, middle);
    *colour = (presence.isEven() ? mixed : dim(mixed, 1 / presence.of(mixed))).colour();
    if (neighbours) {
        setHeight(uNext, blend(line(1, 0), toHigh, line(1, 1)));
        setHeight(vNext, blend(middle, toHigh, line(0, 2)));
    }
}

void vn_BlookUp(float u, float v, __VN_LclMap *texture, int bilinear, VN_RGBAI *colour, int neighbours,
                VN_RGBAI *uNext, VN_RGBAI *vNext)
{
    if (!texture->mapEntry || !texture->mapEntry->texels) {
        *colour = {};
        if (neighbours)
            *uNext = *vNext = {};
        return;
    }

    const Picture picture(*texture);
    const TexelPosition position = positionOf(u, v, *texture);
    if (bilinear)
        return lookUpBetween(picture, position, Presence(*texture), colour, neighbours, uNext, vNext);

    const Repeat::Three columns = picture.columns.threeFrom(toInteger(position.x)),
                        rows = picture.rows.threeFrom(toInteger(position.y));
    *colour = read(picture.at(columns.texels[0], rows.texels[0])).colour();
    if (neighbours) {
        setHeight(uNext, read(picture.at(columns.texels[1], rows.texels[0])));
        setHeight(vNext, read(picture.at(columns.texels[0], rows.texels[1])));
    }
}

bool vn_texelAt(const __VN_LclMap &texture, __VN_Tcoord pair, int width, int height, int *column, int *row)
{
    if (width < 1 || height < 1)
        return false;

    glb_map picture = {};
    picture.width = width;
    picture.height = height;
    __VN_LclMap placed = texture;
    placed.mapEntry = &picture;
    vn_setTextureWindow(&placed);
    if (!vn_findTexel(placed, pair.u, pair.v))
        return false;

    const Picture texels(placed);
    const TexelPosition position = positionOf(pair.u, pair.v, placed);
    *column = texels.columns.threeFrom(toInteger(position.x)).texels[0];
    *row = texels.rows.threeFrom(toInteger(position.y)).texels[0];
    return true;
}
