/*
 * Converts rendered samples into the bytes of a picture line, and passes such lines on to the
 * outputs. vn_finishLine stores a line, with or without dithering. VN_Output later copies a
 * stretch of it into the row buffers of VN_database, from which the text, file, depth and display
 * steps work. Each call of VN_Output handles the line in `frame.line` and then steps down by one,
 * so lines are delivered from the top to the bottom.
 */
#include "core/render/sampling/output.h"

#include <stddef.h>
#include <string.h>

#include <algorithm>
#include <bit>
#include <vector>

#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/picture/dither.h"
#include "core/render/sampling/frame_buffer.h"
#include "core/render/sampling/incrustation.h"
#include "core/render/sampling/picture_effects.h"
#include "core/render/sampling/picture_writer.h"
#include "core/render/shading/shading.h"
#include "core/render/still_picture.h"
#include "core/system/binary_file.h"
#include "core/system/check.h"
#include "core/system/errors.h"
#include "core/system/status.h"

using Float4 = float __attribute__((vector_size(16)));
using FourWords = uint32_t __attribute__((vector_size(16)));

// Converts red, green, blue and alpha into integers from 0 to 255, without rounding
static FourWords wordsOf(const VN_RGBAZO &sample)
{
    Float4 parts;
    memcpy(&parts, &sample.r, sizeof parts);
    const Float4 scaled = parts * 255;
    // NaN also becomes 0
    const Float4 bytes = parts > 0 ? (scaled < 255 ? scaled : Float4{255, 255, 255, 255}) : Float4{};
    using Numbers = int32_t __attribute__((vector_size(16)));
    // The conversion cuts off the fraction: 0.5 becomes 127.5 and then 127. The limits are applied
    // first because a float beyond the range of int32_t has no defined result.
    return (FourWords) __builtin_convertvector(bytes, Numbers);
}

static void convert(const VN_RGBAZO *samples, int count, const vn_PictureLine &line, int column)
{
    // The first condition lets wordsOf load four adjacent floats beginning at `r`; the second
    // makes the lowest byte of a word the first one in memory.
    static_assert(offsetof(VN_RGBAZO, a) == 3 * sizeof(float) && std::endian::native == std::endian::little);
    int i = 0;
    for (; i + 4 <= count; i += 4) {
        const VN_RGBAZO *sample = samples + i;
        // Turns four samples into four words, one per channel: word 0 holds the reds, with that of
        // sample 0 in the lowest byte, and so on. Each word can then be stored as four adjacent
        // pixels.
        const FourWords joined = wordsOf(sample[0]) | wordsOf(sample[1]) << 8 | wordsOf(sample[2]) << 16 |
                                 wordsOf(sample[3]) << 24;
        for (int k = 0; k < 4; ++k) {
            const uint32_t bytes = joined[k];
            memcpy(line.colours[k] + column + i, &bytes, sizeof bytes);
        }
    }
    // The last one to three samples, since a whole word would write past the stretch.
    for (; i < count; ++i)
        for (int k = 0; k < 4; ++k)
            line.colours[k][column + i] = uint8_t(wordsOf(samples[i])[k]);
    for (i = 0; line.depths && i < count; ++i)
        line.depths[column + i] = samples[i].z;
}

// Dithering passes rounding errors on to the next line, so it needs the whole row.
static void dither(const VN_RGBAZO *samples, int count, const vn_PictureLine &line, int column)
{
    // Columns outside the stretch are filled with the background. `column + count` must not exceed
    // `xMax + 1`.
    std::vector<VN_RGBAZO> row(size_t(VN_database.xMax) + 1, vn_background());
    std::copy_n(samples, count, row.begin() + column);
    const auto [r, g, b, a] = line.colours;
    VN_fsDitherScan(row.data(), r, g, b, a, line.depths);
}

static bool isAsKept(int line, int column, const VN_RGBAZO *samples, int count)
{
    std::vector<uint8_t> bytes(size_t(count) * 4);
    uint8_t *const r = bytes.data();
    // The buffer holds the four channels one after the other, `count` bytes each; without a place
    // for depths, convert leaves them out.
    const vn_PictureLine sampled = {{r, r + count, r + 2 * count, r + 3 * count}, nullptr};
    convert(samples, count, sampled, /*column=*/0);
    return vn_isAsKept(line, column, sampled, count);
}

void vn_finishLine(int line, int column, const VN_RGBAZO *samples, int count)
{
    VN_CHECK(isAsKept(line, column, samples, count));
    const vn_PictureLine own = vn_beginLine(line);
    if (VN_ren.dither)
        dither(samples, count, own, column);
    else
        convert(samples, count, own, column);
}

static void deliver(int fbOffset, int count, FILE *depths)
{
    VN_FrameState &frame = VN_database;
    // Comes first, so that the gathered, written and shown rows all contain the text.
    if (VN_incrust.enabled)
        vn_drawTextIntoRow(count);
    // A gathered line isn't written to the file here, even if `outtofil` is set.
    if (vn_gathersPicture())
        vn_gatherLine(count);
    else if (VN_ren.outtofil)
        VN_rleWrite(frame.line, count, frame.outR, frame.outG, frame.outB, frame.outA);
    if (VN_ren.zinfo && depths) {
        BinaryWriter out{depths};
        out.write(frame.depthRow, size_t(count));
    }
    if (VN_ren.dispfb)
        VN_fbWrite(frame.line - fbOffset);
    // The lower limit of 1 avoids a division by zero if the frequency is 0.
    if (VN_ren.dispoff && frame.line % std::max(VN_reportFrequency, 1) == 0)
        vn_printMessage(VN_SEVERITY_STATUS, "frame %d: line %d done\r", VN_ren.rcurfrm, frame.line);
    // Must stay last, since the steps above use the number of the current line.
    --frame.line;
}

void VN_Output(int start, int fbOffset, int count, FILE *depths)
{
    const VN_FrameState &frame = VN_database;
    start = std::clamp(start, 0, frame.xMax);
    // Depends on the limited `start`: with xMax 99, start 90 and count 20, ten samples remain.
    count = std::clamp(count, 0, frame.xMax + 1 - start);

    // Copied, since the text that is drawn into a line must not be kept for the next frame.
    const vn_PictureLine own = vn_pictureLine(frame.line);
    uint8_t *const channels[] = {frame.outR, frame.outG, frame.outB, frame.outA};
    for (int k = 0; k < 4; ++k)
        memcpy(channels[k], own.colours[k] + start, size_t(count));
    if (own.depths)
        std::copy_n(own.depths + start, count, frame.depthRow);
    deliver(fbOffset, count, depths);
}
