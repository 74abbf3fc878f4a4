#include "core/render/sampling/picture_effects.h"

#include <algorithm>
#include <array>
#include <vector>

#include "core/opensyst/custom_effect.h"
#include "core/render/framestate.h"
#include "core/render/rencontrol.h"
#include "core/render/sample.h"
#include "core/render/sampling/frame_buffer.h"
#include "core/render/sampling/picture_area.h"
#include "core/render/sampling/picture_writer.h"

static struct {
    std::vector<uint8_t> channels[4]; // empty: no effect wants them
    std::vector<float> depths;
} gathered;

void vn_beginPicture()
{
    const vn_PictureArea area = vn_renderedArea();
    const size_t size = vn_cusWorksOnPictures() ? size_t(area.width) * size_t(area.height) : 0;
    for (std::vector<uint8_t> &channel : gathered.channels)
        channel.assign(size, 0);
    gathered.depths.assign(size, vn_noDistance);
}

bool vn_gathersPicture()
{
    return !gathered.depths.empty();
}

static std::array<uint8_t *, 4> outputRow()
{
    const VN_FrameState &frame = VN_database;
    return {frame.outR, frame.outG, frame.outB, frame.outA};
}

void vn_gatherLine(int count)
{
    const vn_PictureArea area = vn_renderedArea();
    const int row = area.high() - VN_database.line;
    if (row < 0 || row >= area.height)
        return;
    const size_t start = size_t(row) * size_t(area.width);
    count = std::min(count, area.width);
    for (size_t k = 0; k < 4; ++k)
        std::copy_n(outputRow()[k], count, &gathered.channels[k][start]);
    std::copy_n(VN_database.depthRow + area.left, count, &gathered.depths[start]);
}

void vn_finishPicture(float time)
{
    if (!vn_gathersPicture())
        return;
    const vn_PictureArea area = vn_renderedArea();
    std::vector<uint8_t>(&planes)[4] = gathered.channels;
    vn_cusWorkOnPicture({area.width, area.height, planes[0].data(), planes[1].data(), planes[2].data(),
                         planes[3].data(), gathered.depths.data()},
                        time);

    const std::array<uint8_t *, 4> row = outputRow();
    for (int y = 0; y < area.height; ++y) {
        for (size_t k = 0; k < 4; ++k)
            std::copy_n(&planes[k][size_t(y) * size_t(area.width)], area.width, row[k]);
        const int line = area.high() - y;
        if (VN_ren.outtofil)
            VN_rleWrite(line, area.width, row[0], row[1], row[2], row[3]);
        if (VN_ren.dispfb)
            VN_fbWrite(line - area.low);
    }
    gathered = {};
}
