#include "core/render/sampling/frame_buffer.h"

#include <stdint.h>

#include <vector>

#include "core/editor_calls.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"

void VN_fbWrite(int line)
{
    const VN_FrameState &frame = VN_database;
    std::vector<uint32_t> pixels(size_t(vn_renderedArea().width));
    for (size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = frame.outR[i] | frame.outG[i] << 8 | frame.outB[i] << 16 | 0xFF000000u;
    vn_showRow(VN_ren.onfields ? 2 * line : line, pixels);
}
