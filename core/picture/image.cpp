/*
 * Implements the parts that images in memory and image files share. Pixel access in other sample
 * types is converted to 8 bits and ends in the two 8-bit functions that each subclass in memory
 * supplies. Tiles are cut at the border of the image whose method is called, then copied either
 * pixel by pixel, which converts between kinds of images, or as whole rows between images of the
 * same kind. Files move complete images by calling the row functions of their format in the order
 * in which the rows are stored.
 */
#include "core/picture/image.h"

#include <stdlib.h>
#include <string.h>

#include <algorithm>

#include "core/system/alloc.h"
#include "core/system/text.h"

// Accepts every value, so a format that can't store some of them has to override the setter.
static bool store(int32_t *field, int n)
{
    *field = n;
    return true;
}

// Changes only the number. The buffer of an image in memory is resized by setSize, which calls
// this afterwards.
int VN_Image::setWidth(int n)
{
    return store(&width, n);
}

int VN_Image::setHeight(int n)
{
    return store(&height, n);
}

int VN_Image::setSamplesPerPixel(int n)
{
    return store(&samplesPerPixel, n);
}

int VN_Image::setBitsPerSample(int n)
{
    return store(&bitsPerSample, n);
}

// Kept in bits, so 2 bytes are stored as 16. It writes the field itself and doesn't go through
// setBitsPerSample.
int VN_Image::setBytesPerSample(int n)
{
    return store(&bitsPerSample, 8 * n);
}

int VN_Image::setPhotoMetric(int n)
{
    return store(&photoMetric, n);
}

// --- in memory: all types of samples are converted to 8 bits

void *VN_ImageMem::getBuffer()
{
    return buffer;
}

// Reads all four channels into local bytes, then converts only those that the caller asked for.
// Null pointers therefore never reach the 8-bit function from here.
template <class Sample>
static void getSamples(VN_ImageMem *image, int x, int y, Sample *const (&to)[4], Sample (*convert)(uint8_t))
{
    uint8_t bytes[4];
    image->getPixel(x, y, bytes, bytes + 1, bytes + 2, bytes + 3);
    for (int k = 0; k < 4; ++k)
        if (to[k])
            *to[k] = convert(bytes[k]);
}

void VN_ImageMem::getPixel(int x, int y, uint16_t *r, uint16_t *g, uint16_t *b, uint16_t *a)
{
    // A factor of 257 repeats the byte in both halves, so 255 becomes 65535 and the full range is
    // used.
    getSamples<uint16_t>(this, x, y, {r, g, b, a}, [](uint8_t v) { return uint16_t(v * 257); });
}

void VN_ImageMem::setPixel(int x, int y, uint16_t r, uint16_t g, uint16_t b, uint16_t a)
{
    // Undoes the factor of 257 exactly: 257 * v >> 8 is v again. The casts select the 8-bit
    // overload.
    setPixel(x, y, uint8_t(r >> 8), uint8_t(g >> 8), uint8_t(b >> 8), uint8_t(a >> 8));
}

void VN_ImageMem::getPixel(int x, int y, float *r, float *g, float *b, float *a)
{
    getSamples<float>(this, x, y, {r, g, b, a}, [](uint8_t v) { return v / 255.0f; });
}

void VN_ImageMem::setPixel(int x, int y, float r, float g, float b, float a)
{
    const auto byte = [](double value) {
        // Rounds down, so 0.5 gives 127. Values above 1 become 255; negative ones and NaN fail the
        // comparison and become 0.
        return value > 0 ? uint8_t(std::min(value * 255, 255.0)) : uint8_t(0);
    };
    setPixel(x, y, byte(r), byte(g), byte(b), byte(a));
}

void VN_ImageMem::getPixel(int x, int y, uint8_t *r, uint8_t *g, uint8_t *b, uint8_t *a, int sampleSize)
{
    // The argument only carries the type, which selects the overload through the pointer casts.
    // Null pointers stay null, and with any other sampleSize the targets aren't touched.
    const auto getAs = [&]<class Sample>(Sample) {
        getPixel(x, y, reinterpret_cast<Sample *>(r), reinterpret_cast<Sample *>(g),
                 reinterpret_cast<Sample *>(b), reinterpret_cast<Sample *>(a));
    };
    if (sampleSize == 1)
        getAs(uint8_t{});
    else if (sampleSize == 2)
        getAs(uint16_t{});
    else if (sampleSize == 4)
        getAs(float{});
}

void VN_ImageMem::setPixel(int x, int y, uint8_t *r, uint8_t *g, uint8_t *b, uint8_t *a, int sampleSize)
{
    // Here the argument gives both the type and its value for opaque: 255, 65535 or 1.
    const auto setAs = [&]<class Sample>(Sample opaque) {
        const auto value = [](uint8_t *from, Sample other) {
            return from ? *reinterpret_cast<Sample *>(from) : other;
        };
        setPixel(x, y, value(r, 0), value(g, 0), value(b, 0), value(a, opaque));
    };
    if (sampleSize == 1)
        setAs(uint8_t{255});
    else if (sampleSize == 2)
        setAs(uint16_t{65535});
    else if (sampleSize == 4)
        setAs(1.0f);
}

void VN_ImageMem::getPixel(int x, int y, float *grey)
{
    float r, g, b;
    // Alpha isn't needed, so its pointer is null. The weights below add up to 1, which keeps white
    // at 1.
    getPixel(x, y, &r, &g, &b, static_cast<float *>(nullptr));
    *grey = float(0.3 * r + 0.59 * g + 0.11 * b);
}

void VN_ImageMem::setPixel(int x, int y, float grey)
{
    setPixel(x, y, grey, grey, grey, 1.0f);
}

int VN_ImageMem::getCPixel(int, int)
{
    return 0;
}

void VN_ImageMem::setCPixel(int, int, int) {}
// Leaves the targets unset, so callers that may have an image without a map should give them a
// value first.
void VN_ImageMem::getColorIndexValue(int, uint8_t *, uint8_t *, uint8_t *) {}
void VN_ImageMem::setColorIndexValue(int, uint8_t, uint8_t, uint8_t) {}
void VN_ImageMem::copyColorMap(int, int, int, VN_ImageMem *) {}
void VN_ImageMem::generateColorIndex(VN_ImageMem *) {}
void VN_ImageMem::setIndexMaxValue(int) {}

// With 0, copyColorMap of a mapped image finds no room in this one and copies nothing.
int VN_ImageMem::getIndexMaxValue()
{
    return 0;
}

// --- tiles

// Cuts the tile at the width and height of the image. Returns false if something was cut.
static bool clipTile(const VN_Image &image, int x, int y, int *w, int *h)
{
    // With a width of 100, x = 90 and w = 20, w becomes 10 and the result is false. A tile that
    // starts beyond the border gets a size of zero or less, which the copy functions take as
    // nothing to do. Only the right and bottom are cut, so x and y must not be negative.
    const int wanted[] = {*w, *h};
    *w = int(std::min<int64_t>(*w, int64_t{image.width} - x));
    *h = int(std::min<int64_t>(*h, int64_t{image.height} - y));

    return *w == wanted[0] && *h == wanted[1];
}

// Sample selects the overloads of getPixel and setPixel, and so the precision of the copy.
template <class Sample>
static void copyPixels(VN_ImageMem *from, int fromX, int fromY, VN_ImageMem *to, int toX, int toY, int w,
                       int h)
{
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x) {
            Sample r, g, b, a;
            from->getPixel(fromX + x, fromY + y, &r, &g, &b, &a);
            to->setPixel(toX + x, toY + y, r, g, b, a);
        }
}

// Pixel must have the size of one pixel in both buffers, whose rows follow each other without
// gaps.
template <class Pixel>
static void copyRows(VN_ImageMem *from, int fromX, int fromY, VN_ImageMem *to, int toX, int toY, int w, int h)
{
    const Pixel *source = static_cast<Pixel *>(from->buffer) + int64_t{fromY} * from->width + fromX;
    Pixel *target = static_cast<Pixel *>(to->buffer) + int64_t{toY} * to->width + toX;
    // A negative w would turn into a huge size for memmove, so it is excluded here. memmove also
    // allows a row to be shifted within itself.
    for (int y = 0; y < h && w > 0; ++y)
        memmove(target + int64_t{y} * to->width, source + int64_t{y} * from->width, w * sizeof(Pixel));
}

using Copy = void(VN_ImageMem *from, int fromX, int fromY, VN_ImageMem *to, int toX, int toY, int w, int h);

// Only `image` sets the limits: the cut tile must fit into `to` at (dx, dy).
static bool readBy(Copy *copy, VN_ImageMem *image, int x, int y, int w, int h, VN_ImageMem *to, int dx,
                   int dy)
{
    const bool isWhole = clipTile(*image, x, y, &w, &h);
    copy(image, x, y, to, dx, dy, w, h);
    return isWhole;
}

// The same with the directions exchanged, so the limits are now those of the target.
static bool writeBy(Copy *copy, VN_ImageMem *image, int x, int y, int w, int h, VN_ImageMem *from, int sx,
                    int sy)
{
    const bool isWhole = clipTile(*image, x, y, &w, &h);
    copy(from, sx, sy, image, x, y, w, h);
    return isWhole;
}

// Goes through float, so that subclasses with their own float functions can keep more than 8 bits.
int VN_ImageMem::readTile(int x, int y, int w, int h, VN_ImageMem *to, int dx, int dy)
{
    return readBy(copyPixels<float>, this, x, y, w, h, to, dx, dy);
}

int VN_ImageMem::writeTile(int x, int y, int w, int h, VN_ImageMem *from, int sx, int sy)
{
    return writeBy(copyPixels<float>, this, x, y, w, h, from, sx, sy);
}

// The samples are bytes already, so the way through float is avoided.
int VN_ImageABGR::readTile(int x, int y, int w, int h, VN_ImageMem *to, int dx, int dy)
{
    return readBy(copyPixels<uint8_t>, this, x, y, w, h, to, dx, dy);
}

int VN_ImageABGR::writeTile(int x, int y, int w, int h, VN_ImageMem *from, int sx, int sy)
{
    return writeBy(copyPixels<uint8_t>, this, x, y, w, h, from, sx, sy);
}

// Chosen by the declared type of `to`. Through a pointer to VN_ImageMem the same image is copied
// pixel by pixel, with the same colours.
int VN_ImageABGR::readTile(int x, int y, int w, int h, VN_ImageABGR *to, int dx, int dy)
{
    return readBy(copyRows<uint32_t>, this, x, y, w, h, to, dx, dy);
}

int VN_ImageABGR::writeTile(int x, int y, int w, int h, VN_ImageABGR *from, int sx, int sy)
{
    return writeBy(copyRows<uint32_t>, this, x, y, w, h, from, sx, sy);
}

int VN_ImageCMAP::readTile(int x, int y, int w, int h, VN_ImageMem *to, int dx, int dy)
{
    return readBy(copyPixels<uint8_t>, this, x, y, w, h, to, dx, dy);
}

// The colours stay right only if both maps agree on the indexes used; copyColorMap can transfer
// the entries.
int VN_ImageCMAP::readTile(int x, int y, int w, int h, VN_ImageCMAP *to, int dx, int dy)
{
    return readBy(copyRows<uint16_t>, this, x, y, w, h, to, dx, dy);
}

int VN_ImageCMAP::writeTile(int x, int y, int w, int h, VN_ImageCMAP *from, int sx, int sy)
{
    return writeBy(copyRows<uint16_t>, this, x, y, w, h, from, sx, sy);
}

// --- buffers

// If memory runs out, the size doesn't change, so that no pixels beyond the buffer are accessed.
static bool resizeBuffer(VN_ImageMem *image, int width, int height, size_t pixelSize)
{
    if (width <= 0 || height <= 0) {
        free(image->buffer);
        image->buffer = nullptr;
    } else {
        // Multiplied as size_t, since the product of two large int values could overflow.
        const size_t pixels = size_t(width) * height;
        // Rows aren't moved when the width changes, so old pixels don't keep their places and the
        // image has to be filled again.
        void *resized =
            image->buffer ? VN_realloc(image->buffer, pixels * pixelSize) : VN_calloc(pixels, pixelSize);
        if (!resized)
            return false;
        image->buffer = resized;
    }
    // The size is set last, when the buffer already has room for it.
    image->setWidth(width);

    return image->setHeight(height);
}

VN_ImageABGR::VN_ImageABGR(int columns, int rows)
{
    samplesPerPixel = 4;
    photoMetric = VN_PHOTO_ABGR;
    // A constructor can't return the failure: if memory runs out, width and height stay 0 and the
    // buffer stays null.
    resizeBuffer(this, columns, rows, /*pixelSize=*/4);
}

VN_ImageABGR::~VN_ImageABGR()
{
    free(buffer);
}

int VN_ImageABGR::setSize(int columns, int rows)
{
    return resizeBuffer(this, columns, rows, /*pixelSize=*/4);
}

void VN_ImageABGR::getPixel(int x, int y, uint8_t *r, uint8_t *g, uint8_t *b, uint8_t *a)
{
    const uint8_t *pixel = static_cast<uint8_t *>(buffer) + 4 * (int64_t{y} * width + x);
    // Listed in the order of the bytes in memory, so that k fits both arrays.
    uint8_t *const to[] = {a, b, g, r};
    for (int k = 0; k < 4; ++k)
        if (to[k])
            *to[k] = pixel[k];
}

void VN_ImageABGR::setPixel(int x, int y, uint8_t r, uint8_t g, uint8_t b, uint8_t a)
{
    uint8_t *pixel = static_cast<uint8_t *>(buffer) + 4 * (int64_t{y} * width + x);
    // Single bytes keep this order on any processor, which writing one 32-bit number wouldn't.
    pixel[0] = a;
    pixel[1] = b;
    pixel[2] = g;
    pixel[3] = r;
}

int VN_ImageCMAP::setSize(int columns, int rows)
{
    return resizeBuffer(this, columns, rows, /*pixelSize=*/2);
}

// --- files

VN_ImageFile::~VN_ImageFile()
{
    // Both fields may only hold null or memory that free accepts.
    free(description);
    free(fileName);
}

int VN_ImageFile::setPlanarConfig(int n)
{
    return store(&planarConfig, n);
}

int VN_ImageFile::setCompression(int n)
{
    return store(&compression, n);
}

void VN_ImageFile::setNumberOfImages(int n)
{
    numberOfImages = n;
}

int VN_ImageFile::setCurrentImage(int n)
{
    return n <= numberOfImages && store(&currentImage, n);
}

void VN_ImageFile::getColorIndexValue(int, uint8_t *, uint8_t *, uint8_t *) {}
void VN_ImageFile::setColorIndexValue(int, uint8_t, uint8_t, uint8_t) {}
void VN_ImageFile::setIndexMaxValue(int) {}

int VN_ImageFile::getUsedColors()
{
    return 0;
}

int VN_ImageFile::getIndexMaxValue()
{
    return 0;
}

// The call through `move` is virtual and reaches the format's own readRow or writeRow. It stops at
// the first row that fails; rows before it have already been transferred.
static bool moveRows(VN_ImageFile *file, VN_ImageMem *image, int (VN_ImageFile::*move)(VN_ImageMem *, int))
{
    // The same row number is used for file and image, and nothing is scaled or cut, so the header
    // must be known before the image is created.
    if (image->width != file->width || image->height != file->height)
        return false;

    const int last = file->height - 1;
    // With three rows and rowOrder 0, the rows 2, 1, 0 are requested, so the file is still passed
    // through from start to end.
    for (int i = 0; i <= last && (file->rowOrder == 0 || file->rowOrder == 1); ++i)
        if (!(file->*move)(image, file->rowOrder ? i : last - i))
            return false;

    return true;
}

int VN_ImageFile::readImage(VN_ImageMem *image)
{
    return moveRows(this, image, &VN_ImageFile::readRow);
}

int VN_ImageFile::writeImage(VN_ImageMem *image)
{
    return moveRows(this, image, &VN_ImageFile::writeRow);
}

void VN_ImageFile::setDescription(const char *text)
{
    VN_strSet(&description, text);
}

void VN_ImageFile::setFileName(const char *text)
{
    VN_strSet(&fileName, text);
}
