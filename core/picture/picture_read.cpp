/*
 * Decodes the rows of a picture, into separate planes or into packed words with one byte for each
 * channel. The packets of a row follow each other in the file without an index, so rows and
 * packets must be read strictly in order. VN_scanlineRead walks the packet list for one row and
 * leaves the decoding to vn_channelReadRaw or vn_channelReadMixed. VN_pictureRead keeps the
 * planes, while VN_pictureReadRGBAScale packs them into words. In readRows and readPacked, a row
 * that can't be decoded ends the loop, and the rows before it are kept.
 */
#include <string.h>

#include <algorithm>
#include <bit>

#include "core/picture/picture.h"
#include "core/picture/picture_words.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// --- one row of one packet

// The channels of a pixel lie side by side in the file; this copies them to separate planes.
template <int count>
static void spread(const uint8_t *pixels, int n, uint8_t **channels)
{
    // A null channel is skipped, but its bytes still count in the stride. With three channels,
    // green of pixel 2 is byte 2 * 3 + 1 = 7.
    for (int k = 0; k < count; ++k)
        if (uint8_t *to = channels[k])
            for (int i = 0; i < n; ++i)
                to[i] = pixels[i * count + k];
}

static void spread(const uint8_t *pixels, int n, int count, uint8_t **channels)
{
    // One instance for each number of channels gives the inner loop a constant stride. `count`
    // must be 1 to 4, as it is the index into this table.
    constexpr void (*byCount[])(const uint8_t *, int, uint8_t **) = {spread<1>, spread<2>, spread<3>,
                                                                     spread<4>};
    byCount[count - 1](pixels, n, channels);
}

// Changes the caller's array of pointers, so the next chunk continues where this one ended.
static void advance(int n, int count, uint8_t **channels)
{
    for (int k = 0; k < count; ++k)
        if (channels[k])
            channels[k] += n;
}

int vn_channelReadRaw(FILE *file, int width, int count, uint8_t **channels)
{
    // A row of 2500 pixels is read in parts of 1024, 1024 and 452, so the buffer doesn't depend on
    // the width.
    constexpr int maxPixels = 1024; // pixels at a time
    uint8_t pixels[maxPixels * 4];

    for (int left = width; left > 0;) {
        const int n = std::min(left, maxPixels);
        // The unlocked calls don't lock the stream, so no other thread may use it during the read.
        if (fread_unlocked(pixels, count, n, file) != size_t(n))
            return 0;
        spread(pixels, n, count, channels);
        advance(n, count, channels);
        left -= n;
    }

    return 1;
}

// Each chunk begins with a code. 0 to 127: code + 1 different pixels follow. 129 to 255: one pixel follows, which is
// repeated code - 127 times. 128: the same, with the number of repetitions in the next two bytes.
int vn_channelReadMixed(FILE *file, int width, int count, uint8_t **channels)
{
    // Only different pixels fill the buffer, at most 128 of them with four channels; a run stores
    // a single pixel, however long it is.
    uint8_t pixels[128 * 4];

    for (int left = width; left > 0;) {
        const int code = getc_unlocked(file);
        if (code == EOF)
            return 0;
        const bool isRun = code >= 128;
        // Code 2 means three different pixels, and code 130 means one pixel three times.
        int n = isRun ? code - 127 : code + 1;
        if (code == 128) {
            const int high = getc_unlocked(file), low = getc_unlocked(file);
            // Testing the second byte is enough: if the stream ended at the first, the second
            // fails as well.
            if (low == EOF)
                return 0;
            // The high byte comes first: 1 and 44 give 256 + 44 = 300 repetitions.
            n = high << 8 | low;
        }
        // A chunk can't continue into the next row. Without this check, a long run would write
        // beyond the end of the planes.
        if (n > left) {
            fseek(file, 0, SEEK_END); // the rest of a damaged file can't be decoded
            return 0;
        }

        const int stored = isRun ? 1 : n;
        if (fread_unlocked(pixels, count, stored, file) != size_t(stored))
            return 0;
        // In a run each plane gets a single value, so it can be filled without going through the
        // pixels.
        if (!isRun)
            spread(pixels, n, count, channels);
        else
            for (int k = 0; k < count; ++k)
                if (channels[k])
                    memset(channels[k], pixels[k], n);
        advance(n, count, channels);
        left -= n;
    }

    return 1;
}

int VN_channelRead1mixed(FILE *file, int width, uint8_t *channel)
{
    // `channel` is a copy of the caller's pointer, so moving it along the row has no effect
    // outside.
    return vn_channelReadMixed(file, width, 1, &channel);
}

int VN_channelRead3mixed(FILE *file, int width, uint8_t *red, uint8_t *green, uint8_t *blue)
{
    uint8_t *channels[] = {red, green, blue};
    return vn_channelReadMixed(file, width, 3, channels);
}

// --- scanlines

int VN_scanlineRead(FILE *file, chanals *list, VN_Picture *picture)
{
    for (; list; list = list->next) {
        // The pointers are copied anew for each packet, because decoding moves them; those in
        // `picture` keep pointing to the start of the row.
        uint8_t *const planes[] = {picture->red, picture->green, picture->blue, picture->alpha};
        uint8_t *channels[4];
        int count = 0;
        // The channels are packed without gaps: a packet with red and blue gives channels[0] =
        // red, channels[1] = blue and a count of 2.
        for (int k = 0; k < 4; ++k)
            if (list->mask & VN_PACKET_RED >> k)
                channels[count++] = planes[k];

        const bool hasBuffers = list->nbDest != 0;
        const int encoding = list->type & 15;
        if (encoding != VN_PACKET_RAW && encoding != VN_PACKET_MIXED)
            return 0; // the length of this packet is unknown, so the next one can't be found
        const auto read = encoding == VN_PACKET_RAW ? vn_channelReadRaw : vn_channelReadMixed;
        // If the packet has buffers of its own, the pointers in list->dest are the ones that move,
        // and after the row they point behind it.
        if (!read(file, picture->width, count, hasBuffers ? list->dest : channels))
            return 0;
    }

    return 1;
}

// --- whole pictures

void VN_pictureDispose(VN_Picture *picture)
{
    if (!picture)
        return;

    // The pointers are set to null, so a second call does no harm. The picture itself is not
    // freed.
    for (uint8_t **plane : {&picture->red, &picture->green, &picture->blue, &picture->alpha}) {
        free(*plane);
        *plane = nullptr;
    }
}

// Allocates planes of `rows` rows for the channels in a packet's mask.
static bool allocatePlanes(VN_Picture *picture, int mask, int rows)
{
    // The planes must be null on entry, since their old pointers are overwritten.
    // VN_pictureOpenFile provides for this by clearing the picture.
    uint8_t **const planes[] = {&picture->red, &picture->green, &picture->blue, &picture->alpha};
    for (int k = 0; k < 4; ++k)
        if (mask & VN_PACKET_RED >> k) {
            *planes[k] = static_cast<uint8_t *>(VN_calloc(size_t(picture->width), rows));
            if (!*planes[k]) {
                // Also frees the planes that were already allocated, so the caller gets all of
                // them or none.
                VN_pictureDispose(picture);
                return false;
            }
        }

    return true;
}

static int channelsOf(const chanals *list)
{
    int mask = 0;
    for (; list; list = list->next)
        mask |= list->mask;

    return mask;
}

static void readRows(FILE *file, chanals *list, const VN_Picture &picture)
{
    // Stops at the first row that fails, because the start of the next one is then unknown.
    for (int row = 0; row < picture.height; ++row) {
        VN_Picture part = VN_pictureFromRow(picture, row);
        if (!VN_scanlineRead(file, list, &part))
            return;
    }
}

// Returns 1 once the header is valid and there is memory for the planes, even if the file ends
// early. On success the caller must free the planes with VN_pictureDispose.
int VN_pictureRead(const char *name, VN_Picture *picture)
{
    FILE *file;
    float version;
    char comment[81];
    chanals *list;
    if (!VN_pictureOpenFile(name, &file, picture, &version, comment, &list))
        return 0;

    const bool hasRoom = allocatePlanes(picture, channelsOf(list), picture->height);
    if (hasRoom)
        readRows(file, list, *picture);
    VN_pictureClose(file, list);

    return hasRoom;
}

// --- packed pictures

using Bytes = uint8_t __attribute__((vector_size(16)));
using Pairs = uint16_t __attribute__((vector_size(16)));

// Interleaves the first eight bytes of both: a0 b0 a1 b1 and so on. highPairs does the same with
// the last eight.
static Pairs lowPairs(const Bytes &a, const Bytes &b)
{
    return (Pairs)__builtin_shufflevector(a, b, 0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23);
}

static Pairs highPairs(const Bytes &a, const Bytes &b)
{
    return (Pairs)__builtin_shufflevector(a, b, 8, 24, 9, 25, 10, 26, 11, 27, 12, 28, 13, 29, 14, 30, 15, 31);
}

// Combines the two halves of eight pixels into words
static void joinPairs(const Pairs &low, const Pairs &high, uint32_t *words)
{
    const Pairs joined[] = {__builtin_shufflevector(low, high, 0, 8, 1, 9, 2, 10, 3, 11),
                            __builtin_shufflevector(low, high, 4, 12, 5, 13, 6, 14, 7, 15)};
    memcpy(words, joined, sizeof joined);
}

// Red goes to the lowest byte and alpha to the highest: red 1, green 2 and blue 3 without alpha
// give 0xFF030201. Red, green and blue must not be null.
void VN_packRow(int width, const uint8_t *const (&channels)[4], uint32_t *pixels)
{
    static_assert(std::endian::native == std::endian::little, "red is the first byte of a word");
    const auto [red, green, blue, alpha] = channels;
    constexpr int lanes = sizeof(Bytes);
    int x = 0;
    // Takes 16 pixels at a time and leaves the rest to the loop below: with a width of 20, the
    // last four are packed one by one.
    for (; x + lanes <= width; x += lanes) {
        Bytes r, g, b, a = Bytes{} + 255;
        // memcpy, because a row can begin at an address that isn't a multiple of 16.
        memcpy(&r, red + x, sizeof r);
        memcpy(&g, green + x, sizeof g);
        memcpy(&b, blue + x, sizeof b);
        if (alpha)
            memcpy(&a, alpha + x, sizeof a);
        joinPairs(lowPairs(r, g), lowPairs(b, a), pixels + x);
        joinPairs(highPairs(r, g), highPairs(b, a), pixels + x + lanes / 2);
    }
    for (; x < width; ++x)
        pixels[x] = red[x] | green[x] << 8 | blue[x] << 16 | (alpha ? uint32_t{alpha[x]} : 0xFFu) << 24;
}

static bool canBeScaled(const VN_Picture &picture)
{
    // The same rounding and limits as in VN_scalePictureX, which therefore can't refuse the size
    // later. A ratio of 0 gives 0.5 and so no scaling.
    const float width = picture.width * picture.ratio + 0.5f; // if this is NaN, the comparisons below fail
    return picture.ratio != 1 && width >= 1 && width < INT16_MAX + 1;
}

// `planes` have one row; if the picture is to be scaled, they have all rows. Null: out of memory.
static uint32_t *readPacked(FILE *file, chanals *list, VN_Picture *planes, bool isScaled)
{
    if (isScaled) {
        // If memory for scaling runs out, the planes keep their old width, and the picture is
        // packed unscaled.
        readRows(file, list, *planes);
        VN_scalePictureX(planes, planes->ratio);
    }

    // The size must be taken after scaling, which changes planes->width.
    const int64_t width = planes->width, height = planes->height;
    uint32_t *pixels = static_cast<uint32_t *>(VN_calloc(width * height, sizeof(uint32_t)));
    for (int row = 0; pixels && row < height; ++row) {
        // Without scaling, each row overwrites the one before it in the same planes, so it must be
        // packed before the next is read.
        if (!isScaled && !VN_scanlineRead(file, list, planes))
            break;
        const VN_Picture own = isScaled ? VN_pictureFromRow(*planes, row) : *planes;
        VN_packRow(own.width, {own.red, own.green, own.blue, own.alpha}, pixels + (height - 1 - row) * width);
    }

    return pixels;
}

int VN_pictureReadRGBAScale(const char *name, VN_PictureRGBA *picture, int scale)
{
    FILE *file;
    VN_Picture planes;
    float version;
    char comment[81];
    chanals *list;
    if (!VN_pictureOpenFile(name, &file, &planes, &version, comment, &list))
        return 0;

    // Only scaling needs memory for all planes in addition to the result.
    const bool isScaled = scale && canBeScaled(planes);
    const int64_t width = planes.width, height = planes.height;
    // Four bytes per pixel for the result and one row of four planes; scaling adds four whole
    // planes. 100 x 50 pixels need 204 * 100 = 20400 bytes, or 40400 with scaling.
    const int64_t bytes = (height * 4 + 4) * width + (isScaled ? width * height * 4 : 0);
    // Must be found before VN_pictureClose frees the list, as the result needs it for its alpha
    // flag.
    const int channels = channelsOf(list);

    uint32_t *pixels = nullptr;
    if (!VN_swapSpaceAvailable(bytes))
        VN_statusDisplayMessage("image too big, memory insufficient", VN_SEVERITY_ERROR);
    else if (!isScaled && vn_hasUsualPackets(file, list))
        pixels = vn_readPackedPixels(file, list->next != nullptr, planes.width, planes.height);
    else if (allocatePlanes(&planes, channels | VN_PACKET_COLOURS, isScaled ? planes.height : 1))
        pixels = readPacked(file, list, &planes, isScaled);
    VN_pictureDispose(&planes);
    VN_pictureClose(file, list);
    if (!pixels)
        return 0;

    *picture = {planes.width, planes.height, planes.ratio, planes.fields, (channels & VN_PACKET_ALPHA) != 0,
                pixels};

    return 1;
}

int VN_pictureReadRGBA(const char *name, VN_PictureRGBA *picture)
{
    return VN_pictureReadRGBAScale(name, picture, /*scale=*/0);
}
