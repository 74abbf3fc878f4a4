/*
 * Converts Wavefront pictures to and from the planes of a VN_Picture. decode takes two windows
 * from the header, the whole image and the stored part, and finds each row through the offset
 * table. encode writes the header, leaves room for the table and fills in each offset as its row
 * begins. Windows count rows from the bottom while the planes start at the top, so both directions
 * convert the row number. The two layouts share this code and differ only in the suffix and one
 * header text.
 */
#include <pwd.h>
#include <stdio.h>
#include <string.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>

#include "core/picture/foreign_picture.h"
#include "core/picture/foreign_picture/bytes.h"
#include "core/picture/picture.h"
#include "core/system/plain_numbers.h"

// Wavefront pictures in two layouts, which differ at the end of the header. A table has the offset of each row of the
// stored window, from the bottom up. In a row, each channel has its length and then its packets.

constexpr int headerSize = 740;

namespace
{
struct Window {
    int left, right, bottom, top; // inclusive; rows count from the bottom

    int width() const { return right - left + 1; }
    int height() const { return top - bottom + 1; }
    // Also checks that the sides are in order, so that both windows are at least 1 wide and 1
    // high.
    bool holds(const Window &inner) const
    {
        return left <= inner.left && inner.left <= inner.right && inner.right <= right &&
               bottom <= inner.bottom && inner.bottom <= inner.top && inner.top <= top;
    }
};
} // namespace

static Window readWindow(ByteReader &in)
{
    Window window;
    // Sign-extended, so a window may begin at a negative coordinate.
    for (int *side : {&window.left, &window.right, &window.bottom, &window.top})
        *side = int16_t(in.big16());

    return window;
}

// Packets of 16-bit words. Only the lower byte of each value is used.
static void unpackWords(ByteReader &in, uint8_t *row, int width)
{
    while (width > 0 && !in.ended) {
        const int code = int16_t(in.big16());
        // A code of 4 repeats the next word over 4 + 1 = 5 pixels; -3 is followed by 3 words, one
        // per pixel. The limit to `width` keeps an overlong packet inside the row; decode then
        // moves on by the stored length, whatever was left unread.
        const int n = std::min(code >= 0 ? code + 1 : -code, width);
        if (code >= 0)
            memset(row, in.big16(), n);
        else
            for (int i = 0; i < n; ++i)
                row[i] = uint8_t(in.big16());
        row += n;
        width -= n;
    }
}

static bool decode(ByteReader &in, VN_Picture *picture, bool windowOnly)
{
    const Window image = readWindow(in), active = readWindow(in);
    in.skip(2);
    const bool hasWords = in.big16() != 0;
    in.skip(2);
    const bool hasAlpha = in.big16() != 0;
    in.moveTo(headerSize);
    // The table takes 4 bytes per row and must fit into the rest of the file, which is tested
    // before the planes are made.
    if (in.ended || !image.holds(active) || in.left() / 4 < size_t(active.height()))
        return false;

    const Window &shown = windowOnly ? active : image;
    if (!makePlanes(picture, shown.width(), shown.height(), hasAlpha))
        return false;

    const auto unpack = hasWords ? unpackWords : unpackRuns;
    for (int y = 0; y < active.height(); ++y) {
        in.moveTo(headerSize + size_t(4) * y);
        in.moveTo(in.big32());
        // Entry 0 is the bottom row of the stored window. With shown.top 485 and active.bottom 10,
        // it goes to row 485 - 10 = 475 of the planes.
        const VN_Picture row = VN_pictureFromRow(*picture, shown.top - active.bottom - y);
        for (uint8_t *plane : {row.red, row.green, row.blue, row.alpha})
            if (plane) {
                // The length counts words if hasWords is set, hence the factor 2. It is read
                // before `start` is taken, as declarators are evaluated in order, so start +
                // length is where the next channel begins.
                const size_t length = size_t(in.big16()) * (hasWords ? 2 : 1), start = in.position();
                unpack(in, plane + active.left - shown.left, active.width());
                in.moveTo(start + length);
            }
    }

    return true;
}

// The part that isn't black, with a margin of 10 pixels; the whole picture if it is all black.
static Window contentOf(const VN_Picture &picture)
{
    const int width = picture.width, height = picture.height;
    // Starts inside out, so the first pixel that isn't black sets all four sides; `right` stays at
    // -1 if there is none.
    Window content = {width, -1, height, 0};
    for (int y = 0; y < height; ++y) {
        const VN_Picture row = VN_pictureFromRow(picture, y);
        for (int x = 0; x < width; ++x)
            if (row.red[x] | row.green[x] | row.blue[x]) {
                content.left = std::min(content.left, x);
                content.right = std::max(content.right, x);
                content.bottom = std::min(content.bottom, height - y); // a row too high, for compatibility
                content.top = std::max(content.top, height - y);
            }
    }
    if (content.right < 0)
        return {0, width - 1, 0, height - 1};

    constexpr int margin = 10;
    // In a picture 200 wide with only x = 5 lit, left and right become 0 and 15. The limits also
    // bring `top` back into the picture, since the top row was counted as `height`.
    return {std::max(content.left - margin, 0), std::min(content.right + margin, width - 1),
            std::max(content.bottom - margin, 0), std::min(content.top + margin, height - 1)};
}

static void writeHeader(ByteWriter &out, const VN_Picture &picture, const Window &active, const char *name,
                        int layout)
{
    const PlainNumbers plain;
    for (int value : {0, picture.width - 1, 0, picture.height - 1, active.left, active.right, active.bottom,
                      active.top, 1, 0, 3, picture.alpha ? 1 : 0, 0, 0})
        out.big16(value);
    out.text("2.2", 16);
    for (const char *chromaticity :
         {" 0.6700  0.3300", " 0.2100  0.7100", " 0.1400  0.0800", " 0.3100  0.3160"})
        out.text(chromaticity, 24);
    out.zeros(4);
    out.text(name, 128);
    out.text("Image converted from a Vantor format picture.", 128);
    out.text("Vantor v3.0", 64);
    out.text("Iris Workstation", 32);
    const passwd *user = getpwuid(getuid());
    out.text(user ? user->pw_name : "", 32);

    char text[32];
    const time_t now = time(nullptr);
    tm date;
    localtime_r(&now, &date);
    strftime(text, sizeof text, "%B ", &date);
    const size_t month = strlen(text);
    snprintf(text + month, sizeof text - month, "%d, %d", date.tm_mday, date.tm_year + 1900);
    out.text(text, 20);
    out.text("user defined", 24);
    snprintf(text, sizeof text, "%3.2f", picture.ratio);
    // The field takes 8 bytes with or without the ratio, so the next one has the same place in
    // both layouts.
    out.text(layout == VN_WAVEFRONT_RLB ? text : "", 8);
    out.text("rgb", 32);
    out.zeros(headerSize - out.size());
}

static bool encode(ByteWriter &out, const VN_Picture &picture, const char *name, bool crop, int layout)
{
    const Window active = crop ? contentOf(picture) : Window{0, picture.width - 1, 0, picture.height - 1};
    writeHeader(out, picture, active, name, layout);

    out.zeros(size_t(4) * active.height());
    for (int y = 0; y < active.height(); ++y) {
        out.patch32(headerSize + size_t(4) * y, uint32_t(out.size()));
        const VN_Picture row = VN_pictureFromRow(picture, picture.height - 1 - active.bottom - y);
        for (const uint8_t *plane : {row.red, row.green, row.blue, row.alpha})
            if (plane) {
                const size_t start = out.size();
                // Room for the length, which is known only after packing. It doesn't include these
                // 2 bytes, so they are taken off below.
                out.zeros(2);
                packRuns(out, plane + active.left, active.width(), /*shortestLast=*/2);
                out.patch16(start, int(out.size() - start - 2));
            }
    }

    return out.size() <= UINT32_MAX;
}

static const char *suffixOf(int layout)
{
    return layout == VN_WAVEFRONT_RLA ? ".rla" : layout == VN_WAVEFRONT_RLB ? ".rlb" : nullptr;
}

int VN_pictureReadWavefront(const char *name, VN_Picture *picture, int window, int layout)
{
    const char *suffix = suffixOf(layout);
    if (!suffix)
        return 0;

    return readForeign(name, suffix, picture,
                       [=](ByteReader &in, VN_Picture *to) { return decode(in, to, window); });
}

int VN_pictureWriteWavefront(const char *name, VN_Picture *picture, int crop, int layout)
{
    const char *suffix = suffixOf(layout);
    if (!suffix)
        return 0;

    return writeForeign(name, suffix + 1, picture, [=](ByteWriter &out, const VN_Picture &from) {
        return encode(out, from, name, crop, layout);
    });
}
