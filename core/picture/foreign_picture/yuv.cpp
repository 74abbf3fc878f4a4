/*
 * Converts pictures with separate colour planes to raw video frames and back, and stores such
 * frames in files without a header. The writer first fills a whole frame with background, then the
 * conversion overwrites the part that the picture covers. The reader must settle the number of
 * lines first, because the conversion takes its height from the picture and reads that many lines
 * from the frame.
 */
#include <stdlib.h>
#include <string.h>

#include <algorithm>

#include "core/picture/foreign_picture/bytes.h"
#include "core/picture/picture.h"

// Digital video frames: 720 pixels per line. Two pixels share their chroma and are stored as bytes Cb, Y, Cr, Y.

constexpr int frameWidth = 720, lineBytes = frameWidth * 2, linesOf525 = 486, linesOf625 = 576;

static int linesOf(int standard)
{
    return standard == 525 ? linesOf525 : standard == 625 ? linesOf625 : 0;
}

// Decides where neither a picture's height nor a file's size tells the standard. Only the exact
// text PAL selects 576 lines; an unset variable gives 486.
static int usualLines()
{
    const char *recorder = getenv("ABEKAS");
    return recorder && strcmp(recorder, "PAL") == 0 ? linesOf625 : linesOf525;
}

// The caller provides a filled frame, since everything outside the picture is left as it is. With
// a standard other than 525 or 625 nothing is centred vertically, and the frame needs a line for
// every row.
int VN_pictureVantToYuv(VN_Picture *picture, uint8_t *frame, int standard, int alphaKey)
{
    if (!picture->red || !picture->green || !picture->blue)
        return 0;

    // The margin must be even, or Cb would land in the place of Cr: a width of 698 gives 11,
    // rounded down to 10.
    const int width = std::min<int>(picture->width, frameWidth), left = (frameWidth - width) / 2 & ~1;
    const int lines = linesOf(standard),
              height = lines ? std::min<int>(picture->height, lines) : picture->height;
    frame += int64_t{lines ? (lines - height) / 2 : 0} * lineBytes + left * 2;

    // The fraction that is cut off a value, in 1/65536, is added to the next one, so that smooth colours show no steps.
    // Chroma also includes the pixel before the pair.
    int luma = 0, cb = 0, cr = 0;
    int cbBefore = 0, crBefore = 0;
    for (int y = 0; y < height; ++y, frame += lineBytes) {
        const VN_Picture row = VN_pictureFromRow(*picture, y);
        uint8_t *to = frame;
        for (int x = 0; x + 1 < width; x += 2, to += 4) {
            // The mask also suits negative sums, because >> rounds down: -1 splits into -1 and a
            // rest of 65535.
            cb = (cb & 0xFFFF) + cbBefore;
            cr = (cr & 0xFFFF) + crBefore;
            for (int i = 0; i < 2; ++i) {
                const int r = row.red[x + i], g = row.green[x + i], b = row.blue[x + i];
                // The factors add up to 56284, so white gives 255 * 56284 >> 16 = 219, and 235
                // with the offset.
                luma = 16829 * r + 33039 * g + 6416 * b + (luma & 0xFFFF);
                // Without the offset, transparent black becomes 0, which differs from the 16 of
                // opaque black.
                const bool isKeyColour = alphaKey && row.alpha && row.alpha[x + i] == 0;
                to[1 + 2 * i] = uint8_t((luma >> 16) + (isKeyColour ? 0 : 16));
                if (i == 0) {
                    cb += -4853 * r - 9530 * g + 14383 * b;
                    cr += 14386 * r - 12046 * g - 2340 * b;
                } else {
                    // The second pixel counts a quarter here and another quarter in the next pair;
                    // the first pixel of a pair counts half.
                    cb += cbBefore = -2426 * r - 4765 * g + 7191 * b;
                    cr += crBefore = 7193 * r - 6023 * g - 1170 * b;
                }
            }
            to[0] = uint8_t((cb >> 16) + 128);
            to[2] = uint8_t((cr >> 16) + 128);
        }
    }

    return 1;
}

// value: a byte times 65536, like the factors of both conversions
static uint8_t toByte(int value)
{
    return uint8_t(std::clamp(value, 0, 0xFFFFFF) >> 16);
}

int VN_pictureYuvToVant(VN_Picture *picture, const uint8_t *frame)
{
    const int height = picture->height;
    if (!makePlanes(picture, frameWidth, height, /*alpha=*/false))
        return 0;

    picture->ratio = float(height / 540.0);
    const int64_t pixels = int64_t{frameWidth} * height;
    for (int64_t i = 0; i < pixels; ++i) {
        // Pixel 5 belongs to the pair at byte 8 and has its luma at byte 11.
        const uint8_t *pair = frame + i / 2 * 4;
        const int luma = std::max(pair[1 + i % 2 * 2] - 16, 0) * 76310;
        const int cb = pair[0] - 128, cr = pair[2] - 128;
        picture->red[i] = toByte(luma + 104635 * cr);
        picture->green[i] = toByte(luma - 25690 * cb - 53294 * cr);
        picture->blue[i] = toByte(luma + 132278 * cb);
    }

    return 1;
}

int VN_pictureWriteYuv(const char *name, VN_Picture *picture, int alphaKey)
{
    return writeForeign(name, "yuv", picture, [=](ByteWriter &out, const VN_Picture &from) {
        const bool isFrame = from.height == linesOf525 || from.height == linesOf625;
        const int lines = isFrame ? from.height : usualLines();
        // The explicit length is needed because the text contains zero bytes. The buffer must
        // reach its full size here, as the conversion writes into it directly.
        for (int pair = 0; pair < lines * frameWidth / 2; ++pair)
            out.append("\x7F\0\x7F\0", 4);
        VN_Picture copy = from;
        return VN_pictureVantToYuv(&copy, reinterpret_cast<uint8_t *>(out.bytes.data()),
                                   lines == linesOf625 ? 625 : 525, alphaKey) != 0;
    });
}

int VN_pictureReadYuv(const char *name, VN_Picture *picture)
{
    return readForeign(name, ".yuv", picture, [](ByteReader &in, VN_Picture *to) {
               // The size of a complete frame gives its standard.
               const size_t lines = in.size() / lineBytes;
               const bool isFrame =
                   in.size() % lineBytes == 0 && (lines == linesOf525 || lines == linesOf625);
               to->height = int16_t(isFrame ? int(lines) : usualLines());

               std::string frame(size_t(to->height) * lineBytes, 0);
               in.copy(reinterpret_cast<uint8_t *>(frame.data()), frame.size());
               return VN_pictureYuvToVant(to, reinterpret_cast<const uint8_t *>(frame.data())) != 0;
           }) == 1;
}
