#include <strings.h>

#include <algorithm>
#include <string>
#include <vector>

#include "core/picture/foreign_picture.h"
#include "core/picture/foreign_picture/bytes.h"
#include "core/picture/picture.h"

// SGI image files: a header of 512 bytes, then all rows of a channel, from the bottom up, then the next channel. Packed
// files first have a table with the offsets of all rows and one with their lengths. A packet begins with a byte whose
// lower 7 bits are a count; 0 ends the row. If the highest bit is set, that many values follow, else one value to
// repeat. With two bytes per sample, the first byte of a packet becomes two bytes, too.

constexpr int magic = 474, headerSize = 512;

namespace
{
// Some programs write little-endian files.
struct SgiReader {
    ByteReader &in;
    bool isSwapped;

    int half() { return isSwapped ? in.little16() : in.big16(); }
    uint32_t word()
    {
        const uint32_t value = in.big32();
        return isSwapped ? __builtin_bswap32(value) : value;
    }

    // Only the upper byte of a 16-bit sample is used, since pictures have 8 bits.
    uint8_t sample(int width)
    {
        if (width == 1)
            return in.byte();
        return uint8_t(half() >> 8);
    }
};
} // namespace

static void unpackRow(SgiReader from, size_t length, int sampleWidth, uint8_t *row, int width)
{
    const size_t end = from.in.position() + std::min(length, from.in.left());
    for (int x = 0; x < width && from.in.position() < end;) {
        const int code = sampleWidth == 1 ? from.in.byte() : from.half();
        const int count = std::min(code & 127, width - x);
        if ((code & 127) == 0)
            return;
        if (code & 128)
            for (int i = 0; i < count; ++i)
                row[x + i] = from.sample(sampleWidth);
        else
            std::fill_n(row + x, count, from.sample(sampleWidth));
        x += count;
    }
}

static bool decode(ByteReader &in, VN_Picture *picture)
{
    SgiReader from{in, /*isSwapped=*/false};
    const int first = from.half();
    from.isSwapped = first == ((magic & 255) << 8 | magic >> 8);
    if (!from.isSwapped && first != magic)
        return false;

    const bool isPacked = in.byte() == 1;
    const int sampleWidth = in.byte();
    const int dimension = from.half(), width = from.half();
    int height = from.half(), channels = from.half();
    if (dimension < 3)
        channels = 1;
    if (dimension < 2)
        height = 1;
    in.moveTo(headerSize);
    const size_t rows = size_t(height) * channels;
    if (in.ended || (sampleWidth != 1 && sampleWidth != 2) || channels < 1 ||
        (isPacked && in.left() / 8 < rows))
        return false;
    if (!makePlanes(picture, width, height, channels == 2 || channels == 4))
        return false;

    std::vector<uint32_t> starts(isPacked ? rows : 0), lengths(starts);
    for (std::vector<uint32_t> *table : {&starts, &lengths})
        for (uint32_t &value : *table)
            value = from.word();

    uint8_t *const colours[] = {picture->red, picture->green, picture->blue, picture->alpha};
    uint8_t *const greys[] = {picture->red, picture->alpha};
    uint8_t *const *const planes = channels < 3 ? greys : colours;
    const int nbUsed = channels > 4 ? 3 : channels; // of five or more channels, the fourth may be anything
    for (int channel = 0; channel < nbUsed; ++channel)
        for (int y = 0; y < height && !in.ended; ++y) {
            uint8_t *const row = planes[channel] + int64_t{height - 1 - y} * width;
            const size_t index = size_t(channel) * height + y;
            if (isPacked) {
                in.moveTo(starts[index]);
                unpackRow(from, lengths[index], sampleWidth, row, width);
            } else if (sampleWidth == 1) {
                in.copy(row, width);
            } else {
                for (int x = 0; x < width && !in.ended; ++x)
                    row[x] = from.sample(sampleWidth);
            }
            if (channels < 3 && channel == 0)
                for (uint8_t *plane : {picture->green, picture->blue})
                    std::copy_n(row, width, plane + (row - picture->red));
        }

    return true;
}

static void packRow(ByteWriter &out, const uint8_t *row, int width)
{
    const auto threeAlike = [=](int start) {
        return start + 2 < width && row[start] == row[start + 1] && row[start] == row[start + 2];
    };
    for (int start = 0, length; start < width; start += length) {
        length = 1;
        if (threeAlike(start)) {
            while (length < 127 && start + length < width && row[start + length] == row[start])
                ++length;
            out.byte(length);
            out.byte(row[start]);
            continue;
        }
        while (length < 127 && start + length < width && !threeAlike(start + length))
            ++length;
        out.byte(128 | length);
        out.append(row + start, length);
    }
    out.byte(0);
}

static bool encode(ByteWriter &out, const VN_Picture &picture)
{
    const int channels = picture.alpha ? 4 : 3;
    for (int value : {magic, 0x0101, 3, int{picture.width}, int{picture.height}, channels})
        out.big16(value);
    out.big32(0); // smallest and largest sample value
    out.big32(255);
    out.zeros(4);
    out.text("no name", 80);
    out.zeros(headerSize - out.size());

    const size_t rows = size_t(channels) * picture.height, starts = out.size(), lengths = starts + 4 * rows;
    out.zeros(8 * rows);
    const uint8_t *const planes[] = {picture.red, picture.green, picture.blue, picture.alpha};
    for (size_t i = 0; i < rows; ++i) {
        const size_t start = out.size();
        const int64_t y = picture.height - 1 - int64_t(i % picture.height);
        packRow(out, planes[i / picture.height] + y * picture.width, picture.width);
        out.patch32(starts + 4 * i, uint32_t(start));
        out.patch32(lengths + 4 * i, uint32_t(out.size() - start));
    }

    return out.size() <= UINT32_MAX;
}

// SGI files may also have the suffix .rgb.
static const char *suffixOf(const char *name)
{
    const std::string text = name;
    return text.size() > 4 && strcasecmp(text.c_str() + text.size() - 4, ".rgb") == 0 ? nullptr : ".sgi";
}

int VN_pictureReadSgi(const char *name, VN_Picture *picture)
{
    return readForeign(name, suffixOf(name), picture, decode) == 1;
}

int VN_pictureWriteSgi(const char *name, VN_Picture *picture)
{
    return writeForeign(name, "sgi rgb", picture, encode);
}
