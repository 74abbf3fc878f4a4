#pragma once

#include <stdint.h>

#include <functional>
#include <string>

struct VN_Picture;

// Shared by all formats: files are read into memory as a whole, and decoded and encoded there.

// Reads the bytes of a file in order. After the end, all numbers are 0.
class ByteReader
{
  public:
    ByteReader(const void *bytes, size_t size)
        : first(static_cast<const uint8_t *>(bytes)), next(first), last(first + size)
    {
    }

    bool ended = false; // a read went beyond the end

    size_t size() const { return last - first; }
    size_t position() const { return next - first; }
    size_t left() const { return last - next; }
    void moveTo(size_t position)
    {
        ended |= position > size();
        next = position > size() ? last : first + position;
    }
    void skip(size_t count) { nextBytes(count); }

    // Returns the next `count` bytes. If there are fewer, returns null and moves to the end.
    const uint8_t *nextBytes(size_t count)
    {
        if (count > left()) {
            ended = true;
            next = last;
            return nullptr;
        }
        next += count;
        return next - count;
    }
    size_t copy(uint8_t *to, size_t count); // returns the number of bytes copied

    uint8_t byte() { return uint8_t(bigEndian(1)); }
    uint16_t big16() { return uint16_t(bigEndian(2)); }
    uint32_t big32() { return bigEndian(4); }
    uint16_t little16()
    {
        const uint16_t value = big16();
        return uint16_t(value << 8 | value >> 8);
    }

  private:
    uint32_t bigEndian(size_t count)
    {
        const uint8_t *bytes = nextBytes(count);
        uint32_t value = 0;
        for (size_t i = 0; bytes && i < count; ++i)
            value = value << 8 | bytes[i];
        return value;
    }

    const uint8_t *first, *next, *last;
};

// Collects the bytes of a file to be written.
struct ByteWriter {
    std::string bytes;

    size_t size() const { return bytes.size(); }
    void byte(int value) { bytes += char(value); }
    void big16(int value) { bytes += {char(value >> 8), char(value)}; }
    void big32(uint32_t value)
    {
        big16(int(value >> 16));
        big16(int(value & 0xFFFF));
    }
    void little16(int value) { bytes += {char(value), char(value >> 8)}; }
    void append(const void *from, size_t count) { bytes.append(static_cast<const char *>(from), count); }
    void zeros(size_t count) { bytes.append(count, 0); }
    void text(const char *text, size_t field); // cut to the field, with at least one 0 at the end
    void patch16(size_t position, int value);
    void patch32(size_t position, uint32_t value);
};

// Decodes a whole file. False: the file has another format or can't be used; readForeign shows a message.
using PictureDecoder = std::function<bool(ByteReader &in, VN_Picture *picture)>;
using PictureEncoder = std::function<bool(ByteWriter &out, const VN_Picture &picture)>;

// How to treat a truncated file: fill the missing pixels with 0, or refuse it
enum CutFile { FILL_CUT_FILE, REFUSE_CUT_FILE };

// Returns 1: done, 0: failed, -1: no such file. `suffix` includes the dot. Frees the planes on failure.
int readForeign(const char *name, const char *suffix, VN_Picture *picture, const PictureDecoder &decode,
                CutFile cut = FILL_CUT_FILE);

// Refuses pictures without size or colours. `suffixes`: as in VN_ForeignPicture.
int writeForeign(const char *name, const char *suffixes, const VN_Picture *picture,
                 const PictureEncoder &encode);

// Reads a whole file. False: the file can't be opened; shows a message if `report` is set.
bool readBytes(const char *name, const char *suffix, bool report, std::string *bytes);
int writeBytes(const char *path, const std::string &bytes);

// Sets the size, ratio 1 and full frame, and allocates planes of 0. False: out of memory, or the size is above 268
// million pixels or 32767 per side, with a message; there are no planes then.
bool makePlanes(VN_Picture *picture, int64_t width, int64_t height, bool alpha);

// Shows a message with the name of a file in place of "%s". Returns 0.
int tellAbout(const char *format, const char *name);

// Run-length encoding of a row of bytes. Packets begin with a signed byte c: from 0 on, the next byte is repeated c + 1
// times; below 0, -c bytes follow. Runs have at least 3 bytes, at the end of a row at least `shortestLast`.
void packRuns(ByteWriter &out, const uint8_t *row, int width, int shortestLast);
void unpackRuns(ByteReader &in, uint8_t *row, int width); // a packet never continues in the next row

// Puts the header of a Macintosh file before the bytes. `type` has 4 letters.
void wrapMacBinary(ByteWriter &file, const char *name, const char *type);
