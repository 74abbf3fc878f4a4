#include "core/render/sampling/frame_buffer.h"

#include <stdint.h>
#include <stdio.h>

#include <vector>

#include "core/editor_calls.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/render_window.h"
#include "core/system/hardware.h"
#include "platform/gl/gl.h"

void VN_fbWrite(int line)
{
    const VN_FrameState &frame = VN_database;
    const int width = vn_renderedArea().width;
    std::vector<uint32_t> pixels(size_t(width), 0);
    for (int i = 0; i < width; ++i)
        pixels[size_t(i)] = frame.outR[i] | frame.outG[i] << 8 | frame.outB[i] << 16 | 0xFF000000u;

    int originX = 0, originY = 0;
    gl::getorigin(&originX, &originY);
    const int row = VN_ren.onfields ? 2 * line : line;
    const int x = VN_ren.fborgx - originX, y = VN_ren.fborgy - originY;
    const vn_ShownPicture shown = vn_shownPicture(VN_ren);
    vn_showPart(shown, x, y, {0, row, width, 1}, pixels.data());

    // Black lines run ahead of what is done.
    const int shownRow = int(int64_t(row) * shown.height / shown.fullHeight);
    if (shownRow > 2) {
        gl::cpack(0);
        gl::rectf(float(x), float(y + shownRow - 2), float(x + shown.width - 1), float(y + shownRow - 1));
    }
}

static void showLabel(const char *text, int y)
{
    gl::font(VN_irisf);
    int width = 0, height = 0;
    gl::getsize(&width, &height);
    const int length = gl::strwidth(text), x = (width - length) / 2, base = y + 30;
    gl::RGBcolor(100, 100, 100);
    gl::rectf(float(x - 2), float(base - 5), float(x + length + 3), float(base + 15));
    gl::RGBcolor(0, 0, 0);
    gl::cmov2i(x, base);
    gl::charstr(text);
}

void VN_showframe(int frame, int y)
{
    char text[32];
    snprintf(text, sizeof text, "frame %d", frame);
    showLabel(text, y);
}

void VN_showfield(int frame, int field, int y)
{
    char text[32];
    snprintf(text, sizeof text, "frame %d.%1d", frame, field);
    showLabel(text, y);
}
