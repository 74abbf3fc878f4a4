/*
 * Turns a picture in memory into a file: a header, then the rows from the top down. Ordinary files
 * get run-length rows, with the colours interleaved in one packet and alpha in a second one, while
 * standard output gets raw planes. writePicture joins both halves: writeHeader announces the
 * packets, then writeScanlines asks a callback for each row and VN_channelWrite encodes it. Header
 * and rows must agree on the packets, so both depend on the same test for stdout and on the same
 * planes.
 */
#include <errno.h>
#include <string.h>

#include <algorithm>
#include <string>
#include <vector>

#include "core/picture/picture.h"
#include "core/system/binary_file.h"
#include "core/system/errors.h"
#include "core/system/fileheader.h"
#include "core/system/new_file.h"
#include "core/system/status.h"
#include "core/system/text.h"

// --- one row of one packet

namespace
{
// Collects chunks, since single ones are too short for fast writing.
class ChunkWriter
{
  public:
    explicit ChunkWriter(FILE *stream) : file(stream) {}

    // Adds a chunk of `length` pixels, of which `pixels` are stored: one for a run, else all.
    template <int count>
    void put(int length, bool isRun, const uint8_t *const *channels, int start, int pixels)
    {
        // Room is made beforehand for the longest chunk, so the copying below needs no bounds
        // checks.
        if (used > sizeof bytes - maxChunkSize)
            flush();

        uint8_t *to = bytes + used;
        // The first byte is 0 to 127 for 1 to 128 literal pixels, 129 to 254 for a run of 2 to
        // 127, and 128 for a longer run, whose length follows with the high byte first. Five
        // literal pixels give 4, a run of five gives 132, and a run of 300 gives 128, 1, 44. A run
        // of one pixel would collide with the 128.
        if (!isRun) {
            *to++ = uint8_t(length - 1);
        } else if (length < 128) {
            *to++ = uint8_t(length + 127);
        } else {
            *to++ = 128;
            *to++ = uint8_t(length >> 8);
            *to++ = uint8_t(length);
        }
        for (int i = start; i < start + pixels; ++i)
            for (int k = 0; k < count; ++k)
                *to++ = channels[k][i];
        used = to - bytes;
    }

    // A failure stays in isGood and prevents further writes, but `used` is still reset so that put
    // can go on filling the buffer. It is therefore enough to check the last flush.
    bool flush()
    {
        isGood = isGood && fwrite(bytes, 1, used, file) == used;
        used = 0;
        return isGood;
    }

  private:
    static constexpr size_t maxChunkSize = 3 + 128 * 4; // largest size of a chunk in bytes
    FILE *file;
    size_t used = 0;
    bool isGood = true;
    uint8_t bytes[16384];
};

// Reads pixel + 1, so the caller must make sure that the row extends that far.
template <int count>
bool sameAsNext(const uint8_t *const *channels, int pixel)
{
    for (int k = 0; k < count; ++k)
        if (channels[k][pixel] != channels[k][pixel + 1])
            return false;

    return true;
}

// Two or more equal neighbours always form a run; other pixels form literal chunks of up to 128.
template <int count>
bool writeMixed(FILE *file, int width, const uint8_t *const *channels)
{
    // With a new writer for each row, no chunk crosses the end of a row; readMixed rejects chunks
    // that do.
    ChunkWriter out(file);
    for (int start = 0, length; start < width; start += length) {
        length = 1;
        if (start + 1 < width && sameAsNext<count>(channels, start)) {
            // Two bytes can't hold a greater length than UINT16_MAX. The rest of a longer run
            // begins another chunk.
            while (length < UINT16_MAX && start + length < width &&
                   sameAsNext<count>(channels, start + length - 1))
                ++length;
            out.put<count>(length, /*isRun=*/true, channels, start, /*pixels=*/1);
            continue;
        }

        // A chunk includes its 128th pixel even if the next one is equal.
        while (length < 128 && start + length < width &&
               (length == 127 || start + length + 1 == width || !sameAsNext<count>(channels, start + length)))
            ++length;
        // For pixels A B C C, B joins A because it differs from its successor, but the first C
        // doesn't join: a literal chunk of two is written, and the next pass finds a run of two.
        out.put<count>(length, /*isRun=*/false, channels, start, length);
    }

    return out.flush();
}
} // namespace

// Returns 0 without writing if `count` is outside 1 to 4 or if one of the first `count` channels
// is null. Later pointers are ignored.
int VN_channelWriteMixed(FILE *file, int width, int count, const uint8_t *c0, const uint8_t *c1,
                         const uint8_t *c2, const uint8_t *c3)
{
    // Each channel count has its own instance, so that the inner loops over channels have a length
    // known at compile time.
    constexpr bool (*byCount[])(FILE *, int, const uint8_t *const *) = {writeMixed<1>, writeMixed<2>,
                                                                        writeMixed<3>, writeMixed<4>};
    const uint8_t *const channels[] = {c0, c1, c2, c3};
    if (count < 1 || count > 4 || std::count(channels, channels + count, nullptr))
        return 0;

    return byCount[count - 1](file, width, channels);
}

int VN_channelWrite(FILE *file, int width, const uint8_t *red, const uint8_t *green, const uint8_t *blue,
                    const uint8_t *alpha)
{
    // The order of the planes must match the order of the raw packets in writeHeader.
    if (file == stdout) {
        for (const uint8_t *channel : {red, green, blue, alpha})
            if (channel && fwrite(channel, 1, width, file) != size_t(width))
                return 0;
        return 1;
    }

    // Closes gaps, since VN_channelWriteMixed refuses a null among the channels it uses: red and
    // blue without green become two adjacent channels.
    const uint8_t *colours[4] = {};
    int count = 0;
    for (const uint8_t *channel : {red, green, blue})
        if (channel)
            colours[count++] = channel;
    if (count &&
        !VN_channelWriteMixed(file, width, count, colours[0], colours[1], colours[2], /*c3=*/nullptr))
        return 0;

    return !alpha ||
           VN_channelWriteMixed(file, width, 1, alpha, /*c1=*/nullptr, /*c2=*/nullptr, /*c3=*/nullptr);
}

// --- whole pictures

// Writes everything before the scanlines. On standard output, each channel gets an uncompressed packet, which is easy
// to decode for a program at the other end of a pipe.
static bool writeHeader(FILE *file, const VN_Picture &picture, const char *comment)
{
    VN_FileChunk head = {VN_PICTURE_MAGIC, 3.7f, {}};
    strncpy(head.comment, comment ? comment : "No comment...", sizeof head.comment);
    VN_FileChunk_fwrite(&head, sizeof head, 1, file);

    BinaryWriter out{file};
    out.write<uint32_t>(VN_PICTURE_ID);
    const VN_PictChunk size = {uint16_t(picture.width), uint16_t(picture.height), picture.ratio,
                               uint16_t(picture.fields), 0};
    VN_PictChunk_fwrite(&size, sizeof size, 1, file);

    // Four single bytes need no padding, so the array can go to the file as it is.
    struct Packet {
        uint8_t chained, bits, type, mask;
    };
    std::vector<Packet> packets;
    if (file == stdout) {
        const uint8_t *const planes[] = {picture.red, picture.green, picture.blue, picture.alpha};
        // The shift relies on the mask bits of red, green, blue and alpha being adjacent, from
        // high to low.
        for (int k = 0; k < 4; ++k)
            if (planes[k])
                packets.push_back({1, 8, VN_PACKET_RAW, uint8_t(VN_PACKET_RED >> k)});
    } else {
        // Colours are announced even if planes are missing, because writeScanlines substitutes
        // zeros for them.
        packets.push_back({1, 8, VN_PACKET_MIXED, VN_PACKET_COLOURS});
        if (picture.alpha)
            packets.push_back({1, 8, VN_PACKET_MIXED, VN_PACKET_ALPHA});
    }
    if (packets.empty())
        return false;
    // A 1 announces another packet, so the last one needs 0.
    packets.back().chained = 0;
    fwrite(packets.data(), sizeof(Packet), packets.size(), file);

    // The error flag of a stream stays set, so one test at the end covers the unchecked writes
    // above.
    return !ferror(file);
}

// `rowAt` returns the planes from a row on; rows count from the top.
template <class RowAt>
static bool writeScanlines(FILE *file, const VN_Picture &picture, RowAt rowAt)
{
    // The packet in a file always has all three colours.
    static const uint8_t absent[INT16_MAX] = {};
    // On standard output a missing plane stays null and is skipped, as the header has no packet
    // for it.
    const uint8_t *const missing = file == stdout ? nullptr : absent;

    for (int y = 0; y < picture.height; ++y) {
        const VN_Picture row = rowAt(y);
        if (!VN_channelWrite(file, picture.width, row.red ? row.red : missing,
                             row.green ? row.green : missing, row.blue ? row.blue : missing, row.alpha))
            return false;
    }

    return true;
}

// `picture` supplies the size and decides which packets the header has, while `rowAt` supplies the
// data. Both must agree on whether there is alpha, or the rows won't fit the header.
template <class RowAt>
static bool writePicture(const char *name, const VN_Picture &picture, const char *comment, RowAt rowAt)
{
    if (picture.width < 1 || picture.height < 1) {
        vn_printMessage(VN_SEVERITY_ERROR, "Picture %s has invalid size %d x %d\n", name, picture.width,
                        picture.height);
        return false;
    }

    bool isWhole;
    std::string path = name;
    if (name[0] == '-') {
        isWhole = writeHeader(stdout, picture, comment) && writeScanlines(stdout, picture, rowAt) &&
                  fflush(stdout) == 0;
    } else {
        char *full = strAddSuffix(name, "pic");
        path = full;
        free(full);
        NewFile target(path.c_str());
        if (!target.file()) {
            vn_printMessage(VN_SEVERITY_ERROR, "%s: %s", path.c_str(), strerror(errno));
            return false;
        }
        // keep stands last in the chain, so it is reached only after the header and all rows have
        // been written.
        isWhole = writeHeader(target.file(), picture, comment) &&
                  writeScanlines(target.file(), picture, rowAt) && target.keep();
    }
    if (!isWhole)
        vn_tellUnfinished(path.c_str());

    return isWhole;
}

// Reports errno, so call it before another library call can change the value.
void vn_tellUnfinished(const char *name)
{
    vn_printMessage(VN_SEVERITY_ERROR, "Cannot finish writing %s: %s\n", VN_shortName(name), strerror(errno));
}

int VN_pictureWrite(const char *name, VN_Picture *picture, const char *comment)
{
    return writePicture(name, *picture, comment, [picture](int y) { return VN_pictureFromRow(*picture, y); });
}

bool vn_markRendered(const char *path)
{
    // This mode changes bytes in place: it neither creates a file nor truncates an existing one.
    FILE *file = fopen(path, "rb+");
    if (!file)
        return false;

    // The 4 is the size of the VN_PICTURE_ID word between the two structures.
    constexpr long offset = sizeof(VN_FileChunk) + 4 + offsetof(VN_PictChunk, pad);
    const uint8_t mark[] = {0, VN_PICTURE_COMPLETE};
    const bool isSet = fseek(file, offset, SEEK_SET) == 0 && fwrite(mark, 1, 2, file) == 2;
    // fclose comes first so that the file is closed even after a failure. Its result counts too,
    // since buffered bytes may reach the file only then.
    return fclose(file) == 0 && isSet;
}

// Splits one row at a time into four planes that are reused, so the planes from one call of the
// callback are valid until the next call.
int VN_pictureRGBAWrite(const char *name, VN_PictureRGBA *picture, const char *comment)
{
    if (!picture || !picture->pixels)
        return 0;

    const int width = picture->width, height = picture->height;
    // The maximum keeps a negative width from turning into a huge size; writePicture rejects such
    // a width afterwards.
    std::vector<uint8_t> bytes(size_t(4) * std::max(width, 0));
    uint8_t *red = bytes.data(), *green = red + width, *blue = green + width, *alpha = blue + width;
    const VN_Picture row = {
        picture->width, picture->height, picture->ratio, VN_FIELD_BOTH, 0, red, green, blue, alpha};

    return writePicture(name, row, comment, [=](int y) {
        // Pixels begin with the bottom row, but y counts from the top: with a height of 3, y = 0
        // reads row 2.
        const uint32_t *pixels = picture->pixels + int64_t(height - 1 - y) * width;
        for (int x = 0; x < width; ++x) {
            red[x] = uint8_t(pixels[x]);
            green[x] = uint8_t(pixels[x] >> 8);
            blue[x] = uint8_t(pixels[x] >> 16);
            alpha[x] = uint8_t(pixels[x] >> 24);
        }
        return row;
    });
}

int VN_fdpictureWriteHeader(FILE *file, VN_Picture *picture, const char *comment)
{
    return writeHeader(file, *picture, comment);
}

// Returns the open stream, positioned after the header, for the caller to add the rows and close
// it. Null if opening or writing fails.
FILE *VN_pictureWriteHeader(const char *name, VN_Picture *picture, const char *comment)
{
    FILE *file =
        VN_vantOpen(name, ".pic", "wb", /*directory=*/nullptr, /*baseName=*/nullptr, VN_REPORT_FAILURE);
    if (!file || writeHeader(file, *picture, comment))
        return file;

    vn_tellUnfinished(name);
    VN_pictureClose(file, /*list=*/nullptr);

    return nullptr;
}

// After a failure the stream has been passed to VN_pictureClose, so the caller must not use it
// again. After success it is flushed and still open.
int VN_fdpictureWrite(FILE *file, VN_Picture *picture, const char *comment)
{
    const auto rowAt = [picture](int y) { return VN_pictureFromRow(*picture, y); };
    if (writeHeader(file, *picture, comment) && writeScanlines(file, *picture, rowAt) && fflush(file) == 0)
        return 1;

    VN_pictureClose(file, /*list=*/nullptr);

    return 0;
}
