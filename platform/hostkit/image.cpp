/*
 * Holds a rectangle of 32-bit pixels at its position in a frame, reads and writes it as a picture
 * file, and copies parts between images. New memory is zeroed only when clearedPixels first hands
 * it out, so access to the pixels has to go through that method.
 */
#include "platform/hostkit/image.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "core/picture/picture.h"

DK_Image::DK_Image(const DK_IRect2 &area)
{
    const size_t count = static_cast<size_t>(area.width()) * area.height();
    // For an empty area or a failed allocation `pixels` is null and `rect` stays empty.
    pixels.reset(count ? static_cast<uint32_t *>(malloc(count * sizeof(uint32_t))) : nullptr);
    if (pixels)
        rect = area;
}

// For a caller that will write every pixel: the memory counts as cleared already, so it is never
// zeroed.
DK_Image DK_Image::toFill(const DK_IRect2 &rect)
{
    DK_Image image(rect);
    image.isCleared = true;
    return image;
}

uint32_t *DK_Image::clearedPixels() const
{
    // The exchange sets the flag and returns its former value, so zeroing happens at most once.
    if (pixels && !std::exchange(isCleared, true))
        std::fill_n(pixels.get(), static_cast<size_t>(rect.width()) * rect.height(), 0);
    return pixels.get();
}

const uint32_t *DK_Image::getDataPtr() const
{
    return clearedPixels();
}

uint32_t *DK_Image::getLine(int line)
{
    if (!pixels || line < 0 || line >= rect.height())
        return nullptr;

    // Lines count from the image's own lower edge, not the frame's. Handing one out for writing
    // counts as filling.
    filled = true;
    return clearedPixels() + static_cast<size_t>(line) * rect.width();
}

// Reads the part of the frame that was rendered, which the renderer notes in the file's comment.
static DK_IVector2 positionInFrame(const char *file)
{
    FILE *stream;
    VN_Picture picture;
    float version;
    char comment[81];
    chanals *packets;
    if (!VN_pictureOpenFile(file, &stream, &picture, &version, comment, &packets))
        return {};

    VN_pictureClose(stream, packets);

    DK_IVector2 position;
    if (sscanf(comment, "SUBREGION %d %d IN", &position.x, &position.y) != 2)
        return {};
    // The limits keep the sum with a picture's size, in read, within an int.
    return {std::clamp(position.x, 0, INT16_MAX), std::clamp(position.y, 0, INT16_MAX)};
}

int DK_Image::read(const char *file)
{
    VN_PictureRGBA picture{};
    if (!VN_pictureReadRGBA(file, &picture) || !picture.pixels)
        return 0;

    const DK_IVector2 position = positionInFrame(file);
    rect = {position, {position.x + picture.width, position.y + picture.height}};
    // The image takes over the array that was read and frees its former one.
    pixels.reset(picture.pixels);
    isCleared = filled = true;

    return 1;
}

int DK_Image::write(const char *file, const char *format) const
{
    // The picture's sides are 16-bit numbers, so larger images are refused.
    if (!pixels || strcmp(format, "vantor") != 0 || std::max(rect.width(), rect.height()) > INT16_MAX)
        return 0;

    VN_PictureRGBA picture{};
    picture.width = static_cast<int16_t>(rect.width());
    picture.height = static_cast<int16_t>(rect.height());
    picture.ratio = 1;
    picture.fields = VN_FIELD_BOTH;
    picture.alpha = 1;
    picture.pixels = clearedPixels();

    return VN_pictureRGBAWrite(file, &picture, "") != 0;
}

void DK_Image::copyRect(const DK_IVector2 &position, const DK_Image &source, const DK_IRect2 &part)
{
    const uint32_t *const others = source.getDataPtr();
    uint32_t *const own = clearedPixels();
    if (!own || !others)
        return;

    // The offset from the source's coordinates to this image's.
    const int64_t dx = int64_t{position.x} - part.min.x, dy = int64_t{position.y} - part.min.y;
    const DK_IRect2 &from = source.rect;

    // The limits are in the source's coordinates, so this image's own are shifted back by the
    // offset. If x = 2 goes to x = 10, dx is 8, and an image that ends at 16 takes columns below
    // 8. The 64-bit numbers keep these differences from overflowing.
    const int64_t left = std::max<int64_t>({part.min.x, from.min.x, rect.min.x - dx});
    const int64_t right = std::min<int64_t>({part.max.x, from.max.x, rect.max.x - dx});
    const int64_t bottom = std::max<int64_t>({part.min.y, from.min.y, rect.min.y - dy});
    const int64_t top = std::min<int64_t>({part.max.y, from.max.y, rect.max.y - dy});
    if (left >= right || bottom >= top)
        return;

    for (int64_t y = bottom; y < top; y++) {
        const uint32_t *line = others + (y - from.min.y) * from.width() + (left - from.min.x);
        uint32_t *target = own + (y + dy - rect.min.y) * rect.width() + (left + dx - rect.min.x);
        memcpy(target, line, (right - left) * sizeof(uint32_t));
    }
    filled = true;
}
