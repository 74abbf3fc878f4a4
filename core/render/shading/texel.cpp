// Reads the picture of a 2D texture. Texels stand at half numbers: the first one reaches from 0 to 1.

#include "core/render/sample.h"

#include <math.h>
#include <stdint.h>
#include <string.h>

#include <algorithm>

#include "core/matter/texture2d.h"
#include "core/matter/texture_effects.h"
#include "core/render/shading/texture_maps.h"

// One direction of a picture, which may repeat. With every other repeat mirrored, columns run backwards in the odd repeats,
// but rows in the even ones.
struct Repeat {
    int size;
    bool isMirrored;
    int backwardsIn; // odd or even repeats: 1, 0
    int end;         // of all repeats; 0: they close round the model, and have none

    int texel(int place) const
    {
        int inside = place % size;
        const int tile = (place - inside) / size - (inside < 0);
        inside += inside < 0 ? size : 0;
        return isMirrored && (tile & 1) == backwardsIn ? size - 1 - inside : inside;
    }

    // A place and the two behind it. The border of the texels continues a plain repeat, and beyond the ends there is more of
    // the texel there: the other end isn't mixed in
    struct Three {
        int at[3];
    };
    Three from(int place) const
    {
        int next = place + 1, last = place + 2;
        if (end > 0 && (place < 0 || last >= end)) {
            place = std::clamp(place, 0, end - 1);
            next = std::clamp(next, 0, end - 1);
            last = std::clamp(last, 0, end - 1);
        }
        const int first = texel(place);
        return isMirrored ? Three{{first, texel(next), texel(last)}}
                          : Three{{first, first + next - place, first + last - place}};
    }
};

// Whole numbers below, and no surprises from what isn't a number
static int whole(float value)
{
    return fabsf(value) < 1e9f ? int(floorf(value)) : 0;
}

namespace
{
// A place in the picture, counted in texels
struct Place {
    float x, y;
};
} // namespace

// Where the projection closes, places count from the fraction of the offset, as textures run over the seam there.
static Place placeOf(float u, float v, const __VN_LclMap &texture)
{
    const float along = (u - (texture.uWrap ? texture.uOffsetFrac : texture.uOffset)) * texture.uFactor;
    const float down = (v - (texture.vWrap ? texture.vOffsetFrac : texture.vOffset)) * texture.vFactor;
    const float x = texture.uFlip ? -along : along, y = texture.vFlip ? -down : down;
    return texture.uvSwap ? Place{y, x} : Place{x, y};
}

struct Picture {
    const uint8_t *texels;
    int64_t rowBytes;
    Repeat columns, rows;

    explicit Picture(const __VN_LclMap &texture)
        : texels(texture.mapEntry->texels), rowBytes((int64_t(texture.mapEntry->width) + 3) * 5),
          columns{texture.mapEntry->width, texture.uAlternate != 0, 1, 0}, rows{texture.mapEntry->height,
                                                                                texture.vAlternate != 0, 0, 0}
    {
        const int acrossEnd = texture.uWrap && fabsf(texture.uScale) == 1 ? 0 : texture.uRepeat,
                  upEnd = texture.vWrap && fabsf(texture.vScale) == 1 ? 0 : texture.vRepeat;
        columns.end = columns.size * (texture.uvSwap ? upEnd : acrossEnd);
        rows.end = rows.size * (texture.uvSwap ? acrossEnd : upEnd);
    }

    const uint8_t *at(int column, int row) const { return texels + row * rowBytes + column * 5; }
};

namespace
{
using Four = float __attribute__((vector_size(16)));

// Its parts go through the same steps at once.
struct Texel {
    Four rgba;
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
    return {__builtin_convertvector(ints, Four), float(texel[4])};
}

// How much a neighbour differs tells the shading how a bump slopes.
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
// How much is seen of a texel, if its alpha tells that: colours count by it where texels are mixed. What is clear is mostly
// black, which would line the borders of what was cut out
struct Presence {
    float withoutAlpha = 1, perStep = 0;

    explicit Presence(const __VN_LclMap &texture)
    {
        constexpr float step = 1 / 255.0f, least = 1e-5f; // texels that are all clear keep their colours
        if (texture.masking == 1) {
            perStep = step;
            withoutAlpha = least;
        } else if (texture.effectChannel == 1 && texture.effectOn[VN_EFFECT_TRANSPARENCY]) {
            const float amount = std::clamp(texture.transparency, -1.0f, 1.0f); // below 0 alpha covers
            perStep = -amount * step;
            withoutAlpha = 1 + least + std::min(amount, 0.0f);
        }
    }
    bool isEven() const { return perStep == 0; }
    float of(const Texel &texel) const { return withoutAlpha + perStep * texel.rgba[3]; }
};
} // namespace

static Texel dim(Texel texel, float part)
{
    texel.rgba *= Four{part, part, part, 1};
    return texel;
}

// Between the four texels around a place
static void lookUpBetween(const Picture &picture, Place place, const Presence &presence, VN_RGBAI *colour,
                          int neighbours, VN_RGBAI *uNext, VN_RGBAI *vNext)
{
    const int left = whole(place.x - 0.5f), low = whole(place.y - 0.5f);
    const float toRight = place.x - 0.5f - float(left), toHigh = place.y - 0.5f - float(low);
    const Repeat::Three columns = picture.columns.from(left), rows = picture.rows.from(low);
    const auto texel = [&](int column, int row) {
        const Texel plain = read(picture.at(columns.at[column], rows.at[row]));
        return presence.isEven() ? plain : dim(plain, presence.of(plain));
    };
    const auto line = [&](int column, int row) {
        return blend(texel(column, row), toRight, texel(column + 1, row));
    };

    const Texel middle = line(0, 1), all = blend(line(0, 0), toHigh, middle);
    *colour = (presence.isEven() ? all : dim(all, 1 / presence.of(all))).colour();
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
    const Place place = placeOf(u, v, *texture);
    if (bilinear)
        return lookUpBetween(picture, place, Presence(*texture), colour, neighbours, uNext, vNext);

    const Repeat::Three columns = picture.columns.from(whole(place.x)),
                        rows = picture.rows.from(whole(place.y));
    *colour = read(picture.at(columns.at[0], rows.at[0])).colour();
    if (neighbours) {
        setHeight(uNext, read(picture.at(columns.at[1], rows.at[0])));
        setHeight(vNext, read(picture.at(columns.at[0], rows.at[1])));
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
    const Place place = placeOf(pair.u, pair.v, placed);
    *column = texels.columns.texel(whole(place.x));
    *row = texels.rows.texel(whole(place.y));
    return true;
}
