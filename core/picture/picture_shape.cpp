/*
 * Makes changed copies of pictures: cropped, resized, doubled, tiled or thinned out, and also
 * changes some in place. For packed and indexed pictures, one template does the work, and the
 * overloads of allocateLike supply the right type, size limit and properties. Functions that
 * return a picture leave the source alone and return null on failure, and the caller must free the
 * result. VN_generateTiledPic, VN_pictureRGBAIntegerScale and VN_scalePictureX instead replace
 * pixels that the caller already holds, and free the old ones.
 */
#include <math.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "core/picture/colour_picture.h"
#include "core/picture/crop_view.h"
#include "core/picture/picture.h"
#include "core/system/alloc.h"
#include "core/system/vector.h"

// Packed pictures and those in indexed colours have the same operations, as templates for both types of pixels.

VN_PictureRGBA *VN_PictureRGBAAllocate(int width, int height)
{
    // Both limits are tested because the size is stored in int16_t.
    if (std::max(width, height) > INT16_MAX || std::min(width, height) < INT16_MIN)
        return nullptr;

    VN_PictureRGBA *picture = static_cast<VN_PictureRGBA *>(VN_calloc(1, sizeof(VN_PictureRGBA)));
    if (!picture)
        return nullptr;
    *picture = {int16_t(width), int16_t(height), 1, VN_FIELD_BOTH, 0, nullptr};
    // A size of zero or less gives a picture without pixels, not a failure, so callers must check
    // `pixels` too.
    if (width <= 0 || height <= 0)
        return picture;

    picture->pixels = static_cast<uint32_t *>(VN_calloc(size_t(width) * height, sizeof(uint32_t)));
    // Disposing also sets `picture` to null, which is then returned.
    if (!picture->pixels)
        VN_pictureDisposeRGBA(&picture);

    return picture;
}

void VN_pictureDisposeRGBA(VN_PictureRGBA **picture)
{
    if (!picture || !*picture)
        return;

    free((*picture)->pixels);
    free(*picture);
    *picture = nullptr;
}

// Leaves the palette alone, because allocateLike gives a copy the same palette value as its
// source.
void VN_pictureDisposeCI(DG_Picture **picture)
{
    if (!picture || !*picture)
        return;

    free((*picture)->pixels);
    free(*picture);
    *picture = nullptr;
}

// The size is 64 bits wide so that sums and products from the callers are tested before they are
// narrowed.
static VN_PictureRGBA *allocateLike(const VN_PictureRGBA &source, int64_t width, int64_t height)
{
    if (std::max(width, height) > INT16_MAX)
        return nullptr;

    VN_PictureRGBA *made = VN_PictureRGBAAllocate(int(width), int(height));
    if (made) {
        made->ratio = source.ratio;
        made->fields = source.fields;
    }

    return made;
}

static DG_Picture *allocateLike(const DG_Picture &source, int64_t width, int64_t height)
{
    // Indexed pictures store their size unsigned, so they can have up to 65535 pixels in each
    // direction, against 32767 for packed ones.
    if (std::max(width, height) > UINT16_MAX)
        return nullptr;

    DG_Picture *made = static_cast<DG_Picture *>(VN_calloc(1, sizeof(DG_Picture)));
    if (!made)
        return nullptr;
    made->width = uint16_t(width);
    made->height = uint16_t(height);
    made->size = int32_t(width * height * sizeof(uint16_t));
    made->palette = source.palette;
    made->pixels = static_cast<uint16_t *>(VN_calloc(width * height, sizeof(uint16_t)));
    if (!made->pixels)
        VN_pictureDisposeCI(&made);

    return made;
}

// Copies a rectangle of the source, from column x and row y, to a place in the target.
template <class Picture>
static void copyRows(const Picture &source, int x, int y, int width, int height, Picture *to, int toX,
                     int toY)
{
    // Nothing is clipped here: the caller must make sure that the rectangle lies within both
    // pictures. Offsets are 64-bit, since a large picture has more pixels than fit its 16-bit
    // sides.
    for (int row = 0; row < height; ++row)
        memcpy(to->pixels + int64_t(toY + row) * to->width + toX,
               source.pixels + int64_t(y + row) * source.width + x, width * sizeof(*source.pixels));
}

// --- crop

// Clips bounds to 0 to size - 1. If they are equal, the pixel before is included, if there is one.
static void limitBounds(int *first, int *last, int size)
{
    *last = std::clamp(*last, 0, size - 1);
    *first = std::max(std::min(*first, *last - 1), 0);
}

template <class Picture>
static Picture *crop(const Picture *picture, VN_Irect rect)
{
    if (!picture || !picture->pixels)
        return nullptr;

    // In a picture 10 pixels wide, bounds of -3 and 100 become 0 and 9, while 5 and 5 become 4 and
    // 5.
    limitBounds(&rect.xmin, &rect.xmax, picture->width);
    limitBounds(&rect.ymin, &rect.ymax, picture->height);
    // Both bounds belong to the rectangle, so 3 to 7 is five pixels wide.
    const int width = rect.xmax - rect.xmin + 1, height = rect.ymax - rect.ymin + 1;

    Picture *made = allocateLike(*picture, width, height);
    if (made)
        copyRows(*picture, rect.xmin, rect.ymin, width, height, made, /*toX=*/0, /*toY=*/0);

    return made;
}

VN_PictureRGBA *VN_cropPic(VN_PictureRGBA *picture, VN_Irect rect)
{
    return crop(picture, rect);
}

DG_Picture *VN_cropPicCI(DG_Picture *picture, VN_Irect rect)
{
    return crop(picture, rect);
}

// --- resize

// The nearest source column or row for each new one.
static std::vector<int> nearest(int size, int newSize)
{
    // A single new pixel takes index 0; the loop is skipped then, as it would divide by zero.
    std::vector<int> indexes(newSize, 0);
    // The first and last pixels always map to each other: from 5 to 3 gives 0, 2 and 4. lrintf
    // normally rounds halves to even, so from 4 to 3 gives 0, 2 and 3.
    for (int i = 0; i < newSize && newSize > 1; ++i)
        indexes[i] = int(lrintf(float(size - 1) * i / float(newSize - 1)));

    return indexes;
}

// A negative size mirrors the picture in that direction, and 0 counts as 1. The pixels are picked,
// not averaged, which is the only choice for indexed colours, where a mean of two indexes would be
// an unrelated colour.
template <class Picture>
static Picture *resize(const Picture *picture, int width, int height)
{
    // The lower limit also keeps abs() away from the smallest int, whose absolute value doesn't
    // fit. Sizes that are too large are refused by allocateLike.
    if (!picture || !picture->pixels || std::min(width, height) < -INT16_MAX)
        return nullptr;

    const int newWidth = std::max(abs(width), 1), newHeight = std::max(abs(height), 1);
    Picture *made = allocateLike(*picture, newWidth, newHeight);
    if (!made)
        return nullptr;

    // To mirror, columns are reversed, but rows are counted from the other end: they round differently.
    std::vector<int> columns = nearest(picture->width, newWidth);
    if (width <= 0)
        std::reverse(columns.begin(), columns.end());
    const std::vector<int> rows = nearest(picture->height, newHeight);
    for (int y = 0; y < newHeight; ++y) {
        // From 4 to 3, `nearest` gives 0, 2, 3. Reversed columns are 3, 2, 0, but rows counted
        // from the other end are 3, 1, 0.
        const int row = height < 0 ? picture->height - 1 - rows[y] : rows[y];
        const auto *from = picture->pixels + int64_t(row) * picture->width;
        auto *to = made->pixels + int64_t(y) * newWidth;
        for (int x = 0; x < newWidth; ++x)
            to[x] = from[columns[x]];
    }

    return made;
}

VN_PictureRGBA *VN_resizePic(VN_PictureRGBA *picture, int width, int height)
{
    VN_PictureRGBA *made = resize(picture, width, height);
    if (made) {
        // Replaces the ratio and fields that allocateLike took from the source.
        made->ratio = 0;
        made->fields = VN_FIELD_NONE;
    }

    return made;
}

DG_Picture *VN_resizePicCI(DG_Picture *picture, int width, int height)
{
    return resize(picture, width, height);
}

// --- two copies

// The gap depends on the width in both directions.
template <class Picture>
static Picture *copyTwice(const Picture *picture, float fraction, bool above)
{
    if (!picture || !picture->pixels)
        return nullptr;

    const int width = picture->width, height = picture->height, side = above ? height : width;
    const float gap = rintf(width * (1 - fraction));
    // Written with a negation so that NaN is refused too.
    if (!(gap <= INT16_MAX))
        return nullptr;
    // For a width of 100 and a height of 80, a fraction of 0.9 gives a gap of 10: the second copy
    // begins at column 110, or at row 90 if `above`. A fraction of 1.25 gives -25, so the copies
    // overlap from column 75. The limit keeps the start from becoming negative.
    const int second = side + std::max(int(gap), -side);

    Picture *made = allocateLike(*picture, above ? width : second + side, above ? second + side : height);
    if (made) {
        copyRows(*picture, 0, 0, width, height, made, /*toX=*/0, /*toY=*/0);
        // Comes second, so where the copies overlap, these pixels win.
        copyRows(*picture, 0, 0, width, height, made, above ? 0 : second, above ? second : 0);
    }

    return made;
}

VN_PictureRGBA *vn_pictureTwice(const VN_PictureRGBA *picture, float fraction, bool above)
{
    return copyTwice(picture, fraction, above);
}

DG_Picture *vn_pictureTwice(const DG_Picture *picture, float fraction, bool above)
{
    return copyTwice(picture, fraction, above);
}

// --- many smaller copies

// Each tile has a kind, a VN_CropTileMode like `mode`.
void VN_generateTiledPic(VN_PictureRGBA **picture, int nx, int ny, int mode)
{
    const VN_PictureRGBA *source = picture ? *picture : nullptr;
    if (!source || !source->pixels)
        return;

    // With at most one tile per pixel, the divisions below can't give a tile of size 0.
    nx = std::clamp<int>(nx, 1, source->width);
    ny = std::clamp<int>(ny, 1, source->height);
    // The remainder is dropped: 100 pixels in three columns give tiles of 33 and a result 99 wide.
    const int width = source->width / nx, height = source->height / ny;
    VN_PictureRGBA *made = allocateLike(*source, int64_t{width} * nx, int64_t{height} * ny);
    // Goes through the kinds, not the places, so each kind is resized once and only one tile is in
    // memory at a time.
    for (int kind = 0; made && kind < 4; ++kind) {
        // Skips kinds with a mirroring that `mode` doesn't ask for.
        if (kind & ~mode)
            continue;
        VN_PictureRGBA *tile = VN_resizePic(*picture, kind & VN_CROPTILE_MIRROR_X ? -width : width,
                                            kind & VN_CROPTILE_MIRROR_Y ? -height : height);
        for (int row = 0; tile && row < ny; ++row)
            for (int column = 0; column < nx; ++column) {
                const int fromTop = ny - 1 - row;
                // Columns are mirrored if their number is odd, rows if their distance from the
                // last row is even. With three rows, rows 0 and 2 are mirrored and row 1 is not.
                if (kind == (mode & ((column % 2 ? int{VN_CROPTILE_MIRROR_X} : 0) |
                                     (fromTop % 2 ? 0 : int{VN_CROPTILE_MIRROR_Y}))))
                    copyRows(*tile, 0, 0, width, height, made, column * width, row * height);
            }
        VN_pictureDisposeRGBA(&tile);
    }
    // The source is needed until the last kind is done. It is freed even if `made` is null, so the
    // caller must expect a null picture afterwards.
    VN_pictureDisposeRGBA(picture);
    *picture = made;
}

// --- smaller pictures by leaving out pixels

void VN_pictureRGBAIntegerScale(VN_PictureRGBA *dst, VN_PictureRGBA *src, float sx, float sy)
{
    // If both factors are 1, `dst` is left as it is; nothing is copied from `src`.
    if (!dst || !src || !src->pixels || !(sx > 0 && sy > 0) || (sx == 1 && sy == 1))
        return;

    const float width = src->width * sx, height = src->height * sy;
    VN_PictureRGBA *made = width < INT16_MAX + 1 && height < INT16_MAX + 1
                               ? VN_PictureRGBAAllocate(int(width), int(height))
                               : nullptr;
    if (!made)
        return;
    // The distance between the pixels that are kept, rounded to an integer: a factor of 0.5 gives
    // 2, and 0.3 gives int(3.83) = 3. Because of the rounding, the last steps can pass the edge of
    // the source, so the indexes below are limited.
    const int64_t stepX = int64_t(1 / sx + 0.5f), stepY = int64_t(1 / sy + 0.5f);
    for (int64_t y = 0; y < made->height && made->pixels; ++y)
        for (int64_t x = 0; x < made->width; ++x)
            made->pixels[y * made->width + x] =
                src->pixels[std::min<int64_t>(y * stepY, src->height - 1) * src->width +
                            std::min<int64_t>(x * stepX, src->width - 1)];

    // Freed only after the loop, because `dst` and `src` can be the same picture.
    free(dst->pixels);
    dst->width = made->width;
    dst->height = made->height;
    // The pixels now belong to `dst`; the null left in `made` keeps them from being freed with it.
    dst->pixels = std::exchange(made->pixels, nullptr);
    VN_pictureDisposeRGBA(&made);
}

// --- planes

void VN_pictureFlipY(VN_Picture *picture)
{
    const int64_t width = picture->width, height = picture->height;
    // Swaps rows from the outside in. With an odd height, the middle row stays in place.
    for (uint8_t *plane : {picture->red, picture->green, picture->blue, picture->alpha})
        for (int64_t y = 0; plane && y < height / 2; ++y)
            std::swap_ranges(plane + y * width, plane + (y + 1) * width, plane + (height - 1 - y) * width);
}

// Each new pixel is the mean of the pixels that it covers. The row is divided into width * newWidth steps, so that both
// kinds of pixels have an integer length, and only the result is rounded.
static void scaleRow(const uint8_t *from, int width, uint8_t *to, int newWidth)
{
    // From 3 pixels to 2 there are 6 steps: old pixels are 2 long, new ones 3. The values 10, 20,
    // 30 give sums of 40 and 80, and so 13 and 27. Since both widths fit in int16_t, the positions
    // stay within an int.
    int position = 0, pixelEnd = newWidth;
    for (int x = 0; x < newWidth; ++x) {
        const int end = (x + 1) * width;
        int sum = 0;
        while (position < end) {
            const int next = std::min(pixelEnd, end);
            sum += *from * (next - position);
            position = next;
            if (next == pixelEnd) {
                ++from;
                pixelEnd += newWidth;
            }
        }
        // Adding half the divisor rounds to the nearest: (2 * 80 + 3) / 6 = 27.
        to[x] = uint8_t((2 * sum + width) / (2 * width));
    }
}

// Changes the width only. If it returns 0, the picture is unchanged, because the old planes are
// replaced only after all new ones are complete.
int VN_scalePictureX(VN_Picture *picture, float factor)
{
    const int width = picture->width;
    const float wanted = float(width) * factor + 0.5f;
    if (!(wanted >= 1 && wanted < INT16_MAX + 1))
        return 0;

    const int newWidth = int(wanted);
    uint8_t **const planes[] = {&picture->red, &picture->green, &picture->blue, &picture->alpha};
    uint8_t *made[4] = {};
    for (int k = 0; k < 4; ++k) {
        if (!*planes[k])
            continue;
        made[k] = static_cast<uint8_t *>(VN_malloc(size_t(newWidth) * size_t(picture->height)));
        if (!made[k]) {
            // Entries of missing planes are null, which free() accepts.
            std::for_each(made, made + k, free);
            return 0;
        }
        for (int64_t y = 0; y < picture->height; ++y)
            scaleRow(*planes[k] + y * width, width, made[k] + y * newWidth, newWidth);
    }
    for (int k = 0; k < 4; ++k) {
        free(*planes[k]);
        *planes[k] = made[k];
    }
    // Keeps the displayed shape: 640 pixels with ratio 1.2, scaled by 1.2, become 768 pixels with
    // ratio 1.2 * 640 / 768 = 1.
    picture->ratio *= float(width) / float(newWidth);
    picture->width = int16_t(newWidth);
    return 1;
}

// --- formats for graphics hardware

void VN_picRgbaBorder(VN_PictureRGBA *picture)
{
    const int64_t width = picture->width, height = picture->height;
    if (!picture->pixels)
        return;

    // Clears the outermost pixels on all four sides, alpha included. The loop below does the first
    // and last pixel of each row.
    std::fill_n(picture->pixels, width, 0);
    std::fill_n(picture->pixels + (height - 1) * width, width, 0);
    for (int64_t y = 0; y < height; ++y)
        picture->pixels[y * width] = picture->pixels[(y + 1) * width - 1] = 0;
}

void VN_picRgbaSwapBits(VN_PictureRGBA *picture)
{
    const int64_t count = int64_t(picture->width) * picture->height;
    // Reverses the four bytes of each word, so 0xFF030201 becomes 0x010203FF. A second call
    // restores the picture.
    for (int64_t i = 0; i < count; ++i)
        picture->pixels[i] = __builtin_bswap32(picture->pixels[i]);
}

void VN_picRgbSwapBits(VN_PictureRGBA *picture)
{
    // Here the buffer is taken as three bytes per pixel without padding, not as words: the bytes 1
    // 2 3 4 5 6 become 3 2 1 6 5 4.
    uint8_t *bytes = reinterpret_cast<uint8_t *>(picture->pixels);
    const int64_t count = int64_t(picture->width) * picture->height;
    for (int64_t i = 0; i < count; ++i)
        std::swap(bytes[3 * i], bytes[3 * i + 2]);
}
