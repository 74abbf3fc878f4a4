/*
 * Does the work that the formats have in common: reading a file into a string, writing one out,
 * allocating planes and packing rows. readForeign loads the file, runs a decoder over a ByteReader
 * and judges the result by the decoder's answer and the `ended` flag. writeForeign goes the other
 * way: it checks the picture, lets an encoder fill a ByteWriter and only then opens the target, so
 * a failed encoder doesn't touch an existing file. packRuns and unpackRuns handle one row per
 * call.
 */
#include "core/picture/foreign_picture/bytes.h"
#include "core/picture/foreign_picture.h"

#include <errno.h>
#include <stdio.h>
#include <string.h>
#include <strings.h>
#include <sys/stat.h>

#include <algorithm>

#include "core/picture/picture.h"
#include "core/picture/picture_fields.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/new_file.h"
#include "core/system/plain_numbers.h"
#include "core/system/status.h"
#include "core/system/text.h"

size_t ByteReader::copy(uint8_t *to, size_t count)
{
    // Unlike nextBytes, this delivers what is left: with 60 bytes left of 100 wanted, it copies
    // 60, sets `ended` and doesn't touch the other 40 in the target.
    const size_t available = std::min(count, left());
    ended |= available < count;
    std::copy_n(next, available, to);
    next += available;

    return available;
}

void ByteWriter::text(const char *text, size_t field)
{
    // `field` must be at least 1, as field - 1 would wrap around at 0. In a field of 8, a text of
    // 10 letters is cut to 7.
    const size_t length = strnlen(text, field - 1);
    append(text, length);
    zeros(field - length);
}

void ByteWriter::patch16(size_t position, int value)
{
    // Overwrites bytes that were appended before, high byte first; the size doesn't change, so
    // both positions must already exist.
    bytes[position] = char(value >> 8);
    bytes[position + 1] = char(value);
}

void ByteWriter::patch32(size_t position, uint32_t value)
{
    patch16(position, int(value >> 16));
    patch16(position + 2, int(value & 0xFFFF));
}

int tellAbout(const char *format, const char *name)
{
    vn_printMessage(VN_SEVERITY_ERROR, format, VN_shortName(name));
    return 0;
}

// --- files

bool readBytes(const char *name, const char *suffix, bool report, std::string *bytes)
{
    FILE *file = VN_vantOpen(name, suffix, "rb", /*directory=*/nullptr, /*baseName=*/nullptr, report);
    if (!file)
        return false;

    struct stat about;
    const bool isRegular = fstat(fileno(file), &about) == 0 && S_ISREG(about.st_mode);
    // The extra byte makes the first fread of a regular file come back short, which ends the loop
    // without a second read. Pipes and the like have no size to go by and are read in blocks of 64
    // KB.
    size_t step = isRegular ? size_t(about.st_size) + 1 : 1 << 16, nbRead;
    bytes->clear();
    do {
        const size_t formerSize = bytes->size();
        bytes->resize(formerSize + step);
        nbRead = fread(bytes->data() + formerSize, 1, step, file);
        // Cuts off the part that fread didn't fill.
        bytes->resize(formerSize + nbRead);
    } while (nbRead == step && (step = std::max<size_t>(step, 1 << 16)));
    VN_pictureClose(file, /*list=*/nullptr);

    return true;
}

int writeBytes(const char *path, const std::string &bytes)
{
    if (path[0] == '-') {
        const bool isWhole =
            fwrite(bytes.data(), 1, bytes.size(), stdout) == bytes.size() && fflush(stdout) == 0;
        if (!isWhole)
            vn_tellUnfinished(path);
        return isWhole;
    }

    NewFile target(path);
    if (!target.file()) {
        // errno must still be the one from opening the file, so no other call may come in between.
        vn_printMessage(VN_SEVERITY_ERROR, "%s: %s", path, strerror(errno));
        return 0;
    }
    // keep() is called only after all bytes were written; otherwise the new file isn't kept.
    if (fwrite(bytes.data(), 1, bytes.size(), target.file()) == bytes.size() && target.keep())
        return 1;

    vn_tellUnfinished(path);
    return 0;
}

int readForeign(const char *name, const char *suffix, VN_Picture *picture, const PictureDecoder &decode,
                CutFile cut)
{
    *picture = {};
    std::string bytes;
    if (!readBytes(name, suffix, /*report=*/true, &bytes))
        return -1;

    ByteReader in(bytes.data(), bytes.size());
    int isRead = decode(in, picture);
    // The decoder found the format valid but ran out of bytes. By default this is only a warning,
    // and the picture counts as read.
    if (isRead && in.ended) {
        vn_printMessage(cut == FILL_CUT_FILE ? VN_SEVERITY_WARNING : VN_SEVERITY_ERROR,
                        "Unexpected end of file in input file %s\n", VN_shortName(name));
        isRead = cut == FILL_CUT_FILE;
    } else if (!isRead) {
        tellAbout("Cannot read input file %s\n", name);
    }
    if (!isRead)
        VN_pictureDispose(picture);

    return isRead;
}

static bool hasSuffix(const std::string &name, const char *suffixes)
{
    const PlainNumbers letters; // in a Turkish locale, "TIF" wouldn't match "tif"
    const size_t dot = name.rfind('.');
    if (dot == std::string::npos)
        return false;

    const size_t length = name.size() - dot - 1;
    // strchr stops at the blank before the next suffix, and the line below steps over it. For
    // "a.RGB" and "sgi rgb", "sgi" fails and "rgb" matches.
    for (const char *suffix = suffixes; suffix; suffix = strchr(suffix, ' ')) {
        suffix += *suffix == ' ';
        // The lengths must agree first, or "tif" would match the beginning of "tiff".
        if (strcspn(suffix, " ") == length && strncasecmp(suffix, name.c_str() + dot + 1, length) == 0)
            return true;
    }

    return false;
}

std::string vn_withSuffix(const std::string &name, const char *suffixes)
{
    return hasSuffix(name, suffixes) ? name : name + "." + std::string(suffixes, strcspn(suffixes, " "));
}

int writeForeign(const char *name, const char *suffixes, const VN_Picture *picture,
                 const PictureEncoder &encode)
{
    if (picture->width < 1 || picture->height < 1 || !picture->red || !picture->green || !picture->blue)
        return tellAbout("The picture for %s has no size or no colours\n", name);

    const std::string path = name[0] == '-' ? name : vn_withSuffix(name, suffixes);
    ByteWriter out;
    if (!encode(out, *picture))
        return tellAbout("Cannot write to output file %s\n", name);

    return writeBytes(path.c_str(), out.bytes);
}

bool makePlanes(VN_Picture *picture, int64_t width, int64_t height, bool alpha)
{
    *picture = {};
    constexpr int64_t maxPixels = 1 << 28; // keeps damaged files from using up the memory
    // The sides are checked first, so the product can't overflow. 16384 x 16384 is just allowed;
    // 32767 x 32767 isn't, though each side is.
    if (width < 1 || width > INT16_MAX || height < 1 || height > INT16_MAX || width * height > maxPixels) {
        vn_printMessage(VN_SEVERITY_ERROR, "A picture can't have %ld x %ld pixels\n", long(width),
                        long(height));
        return false;
    }

    picture->width = int16_t(width);
    picture->height = int16_t(height);
    picture->ratio = 1;
    picture->fields = VN_FIELD_BOTH;
    for (uint8_t **plane : {&picture->red, &picture->green, &picture->blue, &picture->alpha})
        if (plane != &picture->alpha || alpha) {
            *plane = static_cast<uint8_t *>(VN_calloc(width, height));
            if (!*plane) {
                // Frees the planes that were allocated before this one.
                VN_pictureDispose(picture);
                return false;
            }
        }

    return true;
}

// --- packets

// The number of equal bytes from `start` on, at most `maxLength`
static int runAt(const uint8_t *row, int start, int width, int maxLength)
{
    int length = 1;
    while (length < maxLength && start + length < width && row[start + length] == row[start])
        ++length;

    return length;
}

void packRuns(ByteWriter &out, const uint8_t *row, int width, int shortestLast)
{
    // Tells whether a run is worth a packet at this place. Looking at 3 bytes is enough to decide;
    // the full length is measured later.
    const auto runBegins = [=](int first) {
        const int length = runAt(row, first, width, 3);
        return length == 3 || (first + length == width && length >= shortestLast);
    };
    for (int start = 0, length; start < width; start += length) {
        if (runBegins(start)) {
            length = runAt(row, start, width, 128);
            out.byte(length - 1);
            out.byte(row[start]);
            continue;
        }
        length = 1;
        // Collects single bytes up to the next run. With shortestLast 2, the row 5 5 5 7 8 becomes
        // 2 5, then -2 7 8. From 126 bytes on, the packet is filled up to 128 even if a run begins
        // there.
        while (length < 128 && start + length < width && (length > 125 || !runBegins(start + length)))
            ++length;
        out.byte(-length);
        out.append(row + start, length);
    }
}

void unpackRuns(ByteReader &in, uint8_t *row, int width)
{
    while (width > 0 && !in.ended) {
        const int code = int8_t(in.byte());
        // byte() returns 0 to 255; the cast restores the sign. Each code stands for at least one
        // pixel, so `width` shrinks with every packet.
        const int n = std::min(code >= 0 ? code + 1 : -code, width);
        if (code >= 0) {
            const uint8_t value = in.byte();
            if (!in.ended)
                memset(row, value, n);
        } else {
            in.copy(row, n);
            // Skips the bytes of a packet that don't fit into the row: with 5 pixels to go, code
            // -8 copies 5 and skips 3. The limit keeps surplus bytes from marking the file as cut.
            in.skip(std::min<size_t>(-code - n, in.left()));
        }
        row += n;
        width -= n;
    }
}

void wrapMacBinary(ByteWriter &file, const char *name, const char *type)
{
    const char *const base = VN_shortName(name);
    // With two bytes before it, a name of 63 bytes ends exactly at position 65, where the type
    // begins.
    const int length = int(strnlen(base, 63));
    ByteWriter header;
    header.byte(0);
    header.byte(length);
    header.append(base, length);
    header.zeros(65 - header.size());
    header.append(type, 4);
    header.append("VANT\4", 5);
    header.zeros(83 - header.size());
    // This is the size of the data alone, so it must be taken before the header is inserted.
    header.big32(uint32_t(file.size()));
    header.zeros(128 - header.size());

    file.bytes.insert(0, header.bytes);
    // Pads the whole file to a multiple of 128: 1000 bytes of data and the header make 1128, so 24
    // zeros follow. The outer remainder avoids 128 extra zeros if the size already fits.
    file.zeros((128 - file.size() % 128) % 128);
}
