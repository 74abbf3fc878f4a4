#pragma once

#include <stdint.h>

#include <functional>
#include <string>

struct VN_Picture;

// What all formats share: files are taken into memory as a whole, and decoded and encoded there.

// Bytes of a file, from the first to the last. Past the end all numbers are 0.
class ByteReader
{
  public:
    ByteReader(const void *bytes, size_t size)
        : first(static_cast<const uint8_t *>(bytes)), next(first), last(first + size)
    {
    }

    bool ended = false; // more was asked for than there is

    size_t size() const { return last - first; }
    size_t position() const { return next - first; }
    size_t left() const { return last - next; }
    void moveTo(size_t position)
    {
        ended |= position > size();
        next = position > size() ? last : first + position;
    }
    void skip(size_t count) { take(count); }

    // The next `count` bytes, or null and the end.
    const uint8_t *take(size_t count)
    {
        if (count > left()) {
            ended = true;
            next = last;
            return nullptr;
        }
        next += count;
        return next - count;
    }
    size_t copy(uint8_t *to, size_t count); // returns how many there were

    uint8_t byte() { return uint8_t(big(1)); }
    uint16_t big16() { return uint16_t(big(2)); }
    uint32_t big32() { return big(4); }
    uint16_t little16()
    {
        const uint16_t value = big16();
        return uint16_t(value << 8 | value >> 8);
    }

  private:
    uint32_t big(size_t count)
    {
        const uint8_t *bytes = take(count);
        uint32_t value = 0;
        for (size_t i = 0; bytes && i < count; ++i)
            value = value << 8 | bytes[i];
        return value;
    }

    const uint8_t *first, *next, *last;
};

// The bytes of a file to be written.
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
    void text(const char *text, size_t field); // cut, always with its 0, and filled up with 0
    void patch16(size_t at, int value);
    void patch32(size_t at, uint32_t value);
};

// False: that is no such file, or it can't be used; all has been told, but for a name that isn't this format's.
using PictureDecoder = std::function<bool(ByteReader &in, VN_Picture *picture)>;
using PictureEncoder = std::function<bool(ByteWriter &out, const VN_Picture &picture)>;

// What becomes of a file that ends too early
enum CutFile { FILL_CUT_FILE, REFUSE_CUT_FILE };

// 1 done, 0 failed, -1 there is no such file. `suffix` has its dot. Planes of a failed picture are freed.
int readForeign(const char *name, const char *suffix, VN_Picture *picture, const PictureDecoder &decode,
                CutFile cut = FILL_CUT_FILE);

// Pictures without size or colours are refused. `suffixes`: as in VN_ForeignPicture.
int writeForeign(const char *name, const char *suffixes, const VN_Picture *picture,
                 const PictureEncoder &encode);

// All bytes up to the end. False: it can't be opened, which is told if `report`.
bool readBytes(const char *name, const char *suffix, bool report, std::string *bytes);
int writeBytes(const char *path, const std::string &bytes);

// Sets size, ratio 1 and full frame, and makes planes of 0. False and no planes: the size is more than 268 million
// pixels or 32767 a side, which is told, or no memory.
bool makePlanes(VN_Picture *picture, int64_t width, int64_t height, bool alpha);

// A message about a file with its name at "%s". Returns 0.
int tellAbout(const char *format, const char *name);

// Rows of bytes in packets: c from 0 on, then one byte to be repeated c + 1 times; below 0, then -c bytes as they are.
// A run in the middle has 3 bytes or more, one at the end `shortestLast`.
void packRuns(ByteWriter &out, const uint8_t *row, int width, int shortestLast);
void unpackRuns(ByteReader &in, uint8_t *row, int width); // packets end with the row

// In front of the bytes of a Macintosh's file. `type` has 4 letters.
void wrapMacBinary(ByteWriter &file, const char *name, const char *type);
