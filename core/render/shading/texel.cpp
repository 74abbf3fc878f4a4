// Reads the picture of a 2D texture. Texels stand at half numbers: the first one reaches from 0 to 1.

#include "core/render/sample.h"

#include <math.h>
#include <stdint.h>

#include "core/matter/texture2d.h"
#include "core/render/shading/texture_maps.h"

// One direction of a picture that repeats without end. With every other repeat mirrored, columns run backwards in the
// odd repeats, but rows in the even ones.
struct Repeat {
    int size;
    bool isMirrored;
    int backwardsIn; // odd or even repeats: 1, 0

    int texel(int place) const
    {
        int inside = place % size;
        const int tile = (place - inside) / size - (inside < 0);
        inside += inside < 0 ? size : 0;
        return isMirrored && (tile & 1) == backwardsIn ? size - 1 - inside : inside;
    }

    // A place and the two behind it. The border of the texels continues a plain repeat
    struct Three {
        int at[3];
    };
    Three from(int place) const
    {
        const int first = texel(place);
        return isMirrored ? Three{{first, texel(place + 1), texel(place + 2)}}
                          : Three{{first, first + 1, first + 2}};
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
          columns{texture.mapEntry->width, texture.uAlternate != 0, 1}, rows{texture.mapEntry->height,
                                                                             texture.vAlternate != 0, 0}
    {
    }

    const uint8_t *at(int column, int row) const { return texels + row * rowBytes + column * 5; }
};

static VN_RGBAI colourOf(const uint8_t *texel)
{
    return {float(texel[0]), float(texel[1]), float(texel[2]), float(texel[3]), float(texel[4])};
}

// How much a neighbour differs tells the shading how a bump slopes.
static void setHeight(VN_RGBAI *neighbour, const VN_RGBAI &colour)
{
    neighbour->a = colour.a;
    neighbour->i = colour.i;
}

static VN_RGBAI blend(const VN_RGBAI &a, float shareOfB, const VN_RGBAI &b)
{
    const float rest = 1 - shareOfB;
    return {rest * a.r + shareOfB * b.r, rest * a.g + shareOfB * b.g, rest * a.b + shareOfB * b.b,
            rest * a.a + shareOfB * b.a, rest * a.i + shareOfB * b.i};
}

// Between the four texels around a place
static void lookUpBetween(const Picture &picture, Place place, VN_RGBAI *colour, int neighbours,
                          VN_RGBAI *uNext, VN_RGBAI *vNext)
{
    const int left = whole(place.x - 0.5f), low = whole(place.y - 0.5f);
    const float toRight = place.x - 0.5f - float(left), toHigh = place.y - 0.5f - float(low);
    const Repeat::Three columns = picture.columns.from(left), rows = picture.rows.from(low);
    const auto line = [&](int column, int row) {
        return blend(colourOf(picture.at(columns.at[column], rows.at[row])), toRight,
                     colourOf(picture.at(columns.at[column + 1], rows.at[row])));
    };

    const VN_RGBAI middle = line(0, 1);
    *colour = blend(line(0, 0), toHigh, middle);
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
        return lookUpBetween(picture, place, colour, neighbours, uNext, vNext);

    const Repeat::Three columns = picture.columns.from(whole(place.x)),
                        rows = picture.rows.from(whole(place.y));
    *colour = colourOf(picture.at(columns.at[0], rows.at[0]));
    if (neighbours) {
        setHeight(uNext, colourOf(picture.at(columns.at[1], rows.at[0])));
        setHeight(vNext, colourOf(picture.at(columns.at[0], rows.at[1])));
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
