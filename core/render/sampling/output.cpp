#include "core/render/sampling/output.h"

#include <string.h>

#include <algorithm>

#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/picture/dither.h"
#include "core/render/sampling/frame_buffer.h"
#include "core/render/sampling/incrustation.h"
#include "core/render/sampling/picture_effects.h"
#include "core/render/sampling/picture_writer.h"
#include "core/system/binary_file.h"
#include "core/system/errors.h"
#include "core/system/status.h"

static uint8_t byteOf(float part)
{
    return uint8_t(std::min(part > 0 ? part * 255 : 0, 255.0f)); // 0 also where there is no number
}

static void convert(const VN_RGBAZO *row, int start, int count)
{
    // Copies: a byte that is written could be one of the frame's own pointers, and all would be read again for each pixel.
    const VN_FrameState &frame = VN_database;
    uint8_t *const r = frame.outR, *const g = frame.outG, *const b = frame.outB, *const a = frame.outA;
    float *const depths = frame.depthRow;
    const int width = frame.xMax + 1;
    for (int i = 0; i < count; ++i) {
        const VN_RGBAZO &sample = row[start + i];
        r[i] = byteOf(sample.r);
        g[i] = byteOf(sample.g);
        b[i] = byteOf(sample.b);
        a[i] = byteOf(sample.a);
    }
    for (int x = 0; x < width; ++x)
        depths[x] = row[x].z;
}

// What rounding leaves over goes to the next line too, so that the whole row is needed.
static void dither(const VN_RGBAZO *row, int start, int count)
{
    const VN_FrameState &frame = VN_database;
    VN_fsDitherScan(row, frame.outR, frame.outG, frame.outB, frame.outA, frame.depthRow);
    for (uint8_t *channel : {frame.outR, frame.outG, frame.outB, frame.outA})
        memmove(channel, channel + start, size_t(count));
}

static void deliver(int fbOffset, int count, FILE *depths)
{
    VN_FrameState &frame = VN_database;
    if (VN_incrust.enabled)
        vn_incrustration(count);
    if (vn_gathersPicture())
        vn_gatherLine(count);
    else if (VN_ren.outtofil)
        VN_rleWrite(frame.line, count, frame.outR, frame.outG, frame.outB, frame.outA);
    if (VN_ren.zinfo && depths) {
        BinaryWriter out{depths};
        out.write(frame.depthRow, size_t(VN_ren.xres));
    }
    if (VN_ren.dispfb)
        VN_fbWrite(frame.line - fbOffset);
    if (VN_ren.dispoff && frame.line % std::max(VN_reportFrequency, 1) == 0)
        vn_printMessage(VN_SEVERITY_STATUS, "frame %d: line %d done\r", VN_ren.rcurfrm, frame.line);
    --frame.line;
}

void VN_Output(VN_RGBAZO *row, int start, int fbOffset, int count, FILE *depths)
{
    start = std::clamp(start, 0, VN_database.xMax);
    count = std::clamp(count, 0, VN_database.xMax + 1 - start);
    if (VN_ren.dither)
        dither(row, start, count);
    else
        convert(row, start, count);
    deliver(fbOffset, count, depths);
}

void vn_outputBackground(int start, int fbOffset, int count, FILE *depths)
{
    const VN_FrameState &frame = VN_database;
    count = std::clamp(count, 0, frame.xMax + 1 - std::clamp(start, 0, frame.xMax));
    uint8_t *const channels[] = {frame.outR, frame.outG, frame.outB, frame.outA};
    for (int k = 0; k < 4; ++k)
        memset(channels[k], VN_ren.bgcolor[k], size_t(count));
    std::fill_n(frame.depthRow, frame.xMax + 1, vn_noDistance);
    deliver(fbOffset, count, depths);
}
