/*
 * Reads the picture of a 2D texture and prepares it for drawing: cropped, tiled, laid out twice if
 * it must close round a model, and brought to a size that is a power of two. Both reading
 * functions go through prepare, which first looks for a finished picture in the cache of the view
 * and otherwise runs the steps in a fixed order. The steps hand one picture on and replace it as
 * they go; a null picture means failure and ends the work. The caller receives a picture of its
 * own, separate from the one in the cache.
 */
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <bit>
#include <string>

#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture_picture.h"
#include "core/matter/texture_seam.h"
#include "core/model/graflist/gprops.h"
#include "core/picture/picture.h"
#include "core/system/alloc.h"
#include "core/system/process.h"
#include "core/system/text.h"

// --- two copies of a picture that closes without a seam

VN_PictureRGBA *VN_picEnlarge(__VN_LclMap *texture, VN_PictureRGBA *picture)
{
    return texture ? vn_pictureTwice(picture, texture->uScale, texture->uvSwap == 1) : nullptr;
}

DG_Picture *VN_picEnlargeCI(__VN_LclMap *texture, DG_Picture *picture)
{
    return texture ? vn_pictureTwice(picture, texture->uScale, /*above=*/false) : nullptr;
}

// --- size

static int largestPower(int size)
{
    // Rounds down: 300 gives 256, 256 stays, and 0 stays 0.
    return int(std::bit_floor(unsigned(size)));
}

// The largest side that graphics hardware supports well; 0: no limit.
static int sizeLimit()
{
    const char *wanted = getenv("VN_SHADE_TEXSIZE_LIMIT");
    int limit;
    if (wanted && strcmp(wanted, "OFF") == 0)
        return 0;
    // At most nine digits are read, so the number always fits an int. A text that isn't a number
    // counts as no setting and gives 256; 1000 is rounded down to 512, and 0 or less switches the
    // limit off.
    if (!wanted || sscanf(wanted, "%9d", &limit) != 1)
        return 256;

    return limit < 1 ? 0 : largestPower(limit);
}

static int hardwareSize(int size)
{
    // The environment is read once, at the first call; later changes of the variable have no
    // effect. With a limit of 256, a side of 1500 first becomes 1024 and then 256.
    static const int limit = sizeLimit();
    const int power = largestPower(size);
    return limit ? std::min(power, limit) : power;
}

// --- prepared pictures, kept with a view

static const char *pictureName(const __VN_LclMap &texture)
{
    // The picName of a script is the script itself, so the picture of the current frame is found
    // in frameName.
    return texture.anim == VN_T2D_SCRIPT ? texture.frameName : texture.picName;
}

// Compares the settings that change the pixels. The crop windows matter only if cropping is on.
// Offsets are left out, because they are applied to the coordinates and not to the picture. A new
// setting that a step of prepare uses must be added here, or a wrong picture would be taken from
// the cache.
static bool samePreparation(const __VN_LclMap &a, const __VN_LclMap &b)
{
    const bool sameCrop =
        !a.cropOn || (std::equal(a.cropU, a.cropU + 2, b.cropU) && std::equal(a.cropV, a.cropV + 2, b.cropV));
    return a.anim == b.anim && a.method == b.method && a.cropOn == b.cropOn && sameCrop &&
           a.uScale == b.uScale && a.uRepeat == b.uRepeat && a.vRepeat == b.vRepeat && a.uvSwap == b.uvSwap &&
           a.uAlternate == b.uAlternate && a.vAlternate == b.vAlternate;
}

// The entry for the same preparation, else the first free one, else null.
static VN_TxtCacheEntry *findEntry(VN_GraphicProps *props, const __VN_LclMap &texture, bool border, bool swap,
                                   bool tile, bool rgb)
{
    const char *name = pictureName(texture);
    for (int i = 0; props && i < props->txtCacheCount; ++i) {
        VN_TxtCacheEntry &entry = props->txtCache[i];
        // A null name marks a free entry. The search stops at the first one, so the used entries
        // must stand together at the front.
        if (!entry.name)
            return &entry;
        if (name && strcmp(entry.name, name) == 0 && entry.border == border && entry.swap == swap &&
            entry.tile == tile && entry.rgb == rgb && samePreparation(entry.texture, texture))
            return &entry;
    }

    return nullptr;
}

// Returns false if there is no memory; the target then has no pixels.
static bool copyPicture(const VN_PictureRGBA &source, bool rgb, VN_PictureRGBA *target)
{
    // Computed in 64 bits, since the byte count of a large picture can exceed an int.
    const int64_t bytes = int64_t(source.width) * source.height * (rgb ? 3 : 4);
    *target = source;
    // The assignment above also copied the pointer to the source's pixels; it is replaced at once,
    // so that the two pictures never share pixels.
    target->pixels = static_cast<uint32_t *>(VN_malloc(bytes));
    if (!target->pixels)
        return false;
    memcpy(target->pixels, source.pixels, bytes);

    return true;
}

static void fillEntry(VN_TxtCacheEntry *entry, const VN_PictureRGBA &picture, const __VN_LclMap &texture,
                      bool border, bool swap, bool tile, bool rgb)
{
    const char *name = pictureName(texture);
    if (!name || !copyPicture(picture, rgb, &entry->picture))
        return;

    // The name is set only after the pixels were copied. Without memory for them the entry has no
    // name and still counts as free.
    entry->name = stringCopy(name);
    entry->texture = texture;
    entry->border = border;
    entry->swap = swap;
    entry->tile = tile;
    entry->rgb = rgb;
}

// --- preparation

// Reads the texture's picture, or the stand-in if it is missing. For a script, frameName gets the stand-in's name,
// since it is read again for each frame; the user's picName stays.
static bool readOrNoIcon(__VN_LclMap *texture, VN_PictureRGBA *picture)
{
    const bool isScript = texture->anim == VN_T2D_SCRIPT;
    const char *name = isScript ? texture->frameName : texture->picName;
    if (name && VN_pictureReadRGBA(name, picture))
        return true;

    const std::string standIn = std::string(VN_resdir ? VN_resdir : "") + "/noIcon";
    const bool isRead = VN_pictureReadRGBA(standIn.c_str(), picture);
    if (isScript)
        VN_strSet(&texture->frameName, isRead ? standIn.c_str() : nullptr);
    return isRead;
}

// Replaces the old picture. Returns false if `made` is null.
static bool replace(VN_PictureRGBA **picture, VN_PictureRGBA *made)
{
    // `made` was computed from the old picture before this call, so the old one can go now. It
    // goes even if `made` is null, and the caller's pointer is then null too.
    VN_pictureDisposeRGBA(picture);
    *picture = made;

    return made != nullptr;
}

static bool cropAsSet(VN_PictureRGBA **picture, const __VN_LclMap &texture)
{
    const int16_t *u = texture.cropU, *v = texture.cropV;
    const int width = (*picture)->width, height = (*picture)->height;
    // Both ends of the window belong to it: u from 10 to 19 is 10 pixels wide. A picture that
    // already has the size of the window is left as it is.
    if (!texture.cropOn || (width == u[1] - u[0] + 1 && height == v[1] - v[0] + 1))
        return true;

    return replace(picture, VN_cropPic(*picture, {u[0], u[1], height - v[1], height - v[0]}));
}

// A picture can't show more repeats than it has pixels.
static void tileAsSet(VN_PictureRGBA **picture, const __VN_LclMap &texture)
{
    const int u = std::min(texture.uRepeat, (*picture)->width),
              v = std::min(texture.vRepeat, (*picture)->height);
    // A repeat of 0 counts as 1. The last argument combines the two alternate flags: 1 for u, 2
    // for v, 3 for both.
    if (u > 1 || v > 1)
        VN_generateTiledPic(picture, std::max(u, 1), std::max(v, 1),
                            texture.uAlternate + 2 * texture.vAlternate);
}

// Where a picture doesn't go all round, there is a gap between its two copies: it is transparent, so that it doesn't
// change the material.
static void clearGap(VN_PictureRGBA *picture, int width, int height, bool isAbove)
{
    constexpr uint32_t CLEAR = 0x00ffffff; // white, for code that ignores alpha
    // `width` and `height` are those of one copy. With copies 100 wide in a picture of 250, the
    // second begins at 150, and columns 100 to 149 are cleared. If the copies touch, the range is
    // empty.
    const int side = isAbove ? height : width, end = (isAbove ? picture->height : picture->width) - side;
    for (int y = 0; y < picture->height; ++y)
        for (int x = 0; x < picture->width; ++x)
            if (const int position = isAbove ? y : x; position >= side && position < end)
                picture->pixels[int64_t(y) * picture->width + x] = CLEAR;
}

static void layTwice(VN_PictureRGBA **picture, __VN_LclMap *texture)
{
    // Taken before the call to replace, which disposes of the single picture.
    const int width = (*picture)->width, height = (*picture)->height;
    if (replace(picture, VN_picEnlarge(texture, *picture)))
        clearGap(*picture, width, height, texture->uvSwap == 1);
}

// The picture passed in may be replaced, so the caller must go on with the returned pointer only.
VN_PictureRGBA *vn_pictureForDisplay(const __VN_LclMap *texture, VN_PictureRGBA *picture, bool tile)
{
    if (tile)
        tileAsSet(&picture, *texture);
    return picture;
}

// Packs the pixels into three bytes: blue, green, red. It works in place, since the bytes never overtake the words.
static void dropAlpha(VN_PictureRGBA *picture)
{
    uint8_t *bytes = reinterpret_cast<uint8_t *>(picture->pixels);
    const int64_t count = int64_t(picture->width) * picture->height;
    for (int64_t i = 0; i < count; ++i) {
        uint32_t pixel;
        // The whole word is read before its bytes are written, because the two overlap at the
        // start: pixel 0 is read from bytes 0 to 3 and written to 0 to 2, pixel 5 is read from 20
        // to 23 and written to 15 to 17.
        memcpy(&pixel, bytes + 4 * i, 4);
        bytes[3 * i] = uint8_t(pixel >> 16);
        bytes[3 * i + 1] = uint8_t(pixel >> 8);
        bytes[3 * i + 2] = uint8_t(pixel);
    }
}

static VN_PictureRGBA *readTexture(__VN_LclMap *texture)
{
    VN_PictureRGBA *picture = VN_PictureRGBAAllocate(0, 0);
    if (!picture)
        return nullptr;

    if (!readOrNoIcon(texture, picture))
        VN_pictureDisposeRGBA(&picture);

    return picture;
}

static VN_PictureRGBA *prepare(__VN_LclMap *texture, bool border, bool swap, bool tile, bool rgb,
                               bool isTwice, VN_GraphicProps *props)
{
    VN_TxtCacheEntry *entry = findEntry(props, *texture, border, swap, tile, rgb);
    // The cached picture is copied, so the caller may change or dispose of the result without harm
    // to the cache.
    if (entry && entry->name) {
        VN_PictureRGBA *kept = VN_PictureRGBAAllocate(0, 0);
        if (kept && !copyPicture(entry->picture, rgb, kept))
            VN_pictureDisposeRGBA(&kept);
        return kept;
    }

    VN_PictureRGBA *picture = readTexture(texture);
    if (!picture || !cropAsSet(&picture, *texture))
        return nullptr;
    // The order matters: repeats are made from the cropped picture, and the copies from the tiled
    // one. Resizing comes after both, as they change the size, and the border follows so that it
    // isn't scaled.
    picture = vn_pictureForDisplay(texture, picture, tile);
    if (picture && isTwice)
        layTwice(&picture, texture);
    if (!picture || !replace(&picture, VN_resizePic(picture, hardwareSize(picture->width),
                                                    hardwareSize(picture->height))))
        return nullptr;

    if (border)
        VN_picRgbaBorder(picture);
    if (rgb)
        dropAlpha(picture);
    // Must follow dropAlpha, since the function is chosen for three or four bytes a pixel.
    if (swap)
        (rgb ? VN_picRgbSwapBits : VN_picRgbaSwapBits)(picture);

    // A used entry has returned above, so this one is free. It is null without props or with a
    // full cache; the picture is then returned without being kept.
    if (entry)
        fillEntry(entry, *picture, *texture, border, swap, tile, rgb);

    return picture;
}

VN_PictureRGBA *VN_picReadCrop(__VN_LclMap *texture, int border, int swap, int tile, int rgb,
                               VN_GraphicProps *props)
{
    return prepare(texture, border, swap, tile, rgb, vn_textureHasSeam(*texture), props);
}

// Never lays the picture out twice, even for a texture with a seam; VN_picReadCrop does.
VN_PictureRGBA *vn_picRead(__VN_LclMap *texture, bool border, bool tile, bool rgb, VN_GraphicProps *props)
{
    return prepare(texture, border, /*swap=*/false, tile, rgb, /*isTwice=*/false, props);
}
