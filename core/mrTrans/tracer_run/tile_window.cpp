#include "core/mrTrans/tracer_run/tile_window.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "core/editor_calls.h"
#include "core/mrTrans/tracer_run/pipe.h"
#include "core/mrTrans/tracer_run/run_lock.h"
#include "core/render/render_window.h"
#include "core/system/errors.h"
#include "core/system/hardware.h"
#include "core/system/status.h"
#include "platform/gl/gl.h"

static constexpr short grey[3] = {100, 100, 100};

vn_TileWindow::vn_TileWindow(VN_renderExecuteParms *run) : parms(run)
{
    const VN_RenControl &control = parms->control;
    left = bottom = 0;
    int width = control.xres, height = control.yres;
    if (control.prvsbfrm || control.rndsbfrm) {
        left = int(control.lftsfo * float(control.xres) + 0.5f);
        bottom = int(control.botsfo * float(control.yres) + 0.5f);
        width = int((1 - control.rgtsfo) * float(control.xres) + 0.5f) - left;
        height = int((1 - control.topsfo) * float(control.yres) + 0.5f) - bottom;
    }
    picture = vn_shownPicture(width, height);
    x = (VN_xmaxscreen - picture.width) / 2;
    y = (VN_ymaxscreen - picture.height) / 2;
    frame = control.rstrtfrm;
    field = control.onfields ? control.firstfld + 1 : 0;
}

void vn_TileWindow::open()
{
    window = VN_rgbwindow();
    gl::RGBcolor(grey[0], grey[1], grey[2]);
    gl::sboxi(x - 1, y - 1, x + picture.width + 2, y + picture.height + 2);
    gl::gflush();
}

// A third of its brightness is left of the picture before, in some of its rows.
void vn_TileWindow::dim()
{
    const int width = picture.width;
    std::vector<uint32_t> row(size_t(std::max(width, 0)));
    for (int line = y; line < y + picture.height; line += picture.height / 200 + 1) {
        if (gl::lrectread(x, line, x + width - 1, line, row.data()) != width)
            return;
        for (uint32_t &pixel : row)
            pixel = (pixel & 0xff) / 3 | ((pixel >> 8 & 0xff) / 3) << 8 | ((pixel >> 16 & 0xff) / 3) << 16 |
                    ((pixel >> 24) / 3) << 24;
        gl::lrectwrite(x, line, x + width - 1, line, row.data());
    }
}

void vn_TileWindow::drawLabel() const
{
    std::string text = "Frame: " + std::to_string(frame);
    if (field)
        text += "." + std::to_string(field);

    gl::font(VN_irisf);
    const int textWidth = gl::strwidth(text.c_str());
    const int textX = VN_xmaxscreen / 2 - textWidth / 2, textY = y + picture.height;
    gl::RGBcolor(grey[0], grey[1], grey[2]);
    VN_sboxfi(textX - 2, textY + 25, textX + textWidth + 3, textY + 45);
    gl::RGBcolor(0, 0, 0);
    gl::cmov2i(textX, textY + 30);
    gl::charstr(text.c_str());
}

void vn_TileWindow::beginPicture()
{
    if (window < 0)
        open();
    else if (parms->dimFrames)
        dim();
    if (parms->frameLabel)
        drawLabel();
    isNew = false;
}

void vn_TileWindow::nextPicture()
{
    if (field == 1) {
        field = 2;
    } else {
        field = field ? 1 : 0;
        frame += std::max<int>(parms->control.rfrminc, 1);
    }
    isNew = true;
}

void vn_TileWindow::draw(const vn_TileRecord &tile, const std::vector<uint32_t> &pixels) const
{
    vn_showPart(picture, x, y,
                {tile.xMin - left, tile.yMin - bottom, tile.xMax - tile.xMin + 1, tile.yMax - tile.yMin + 1},
                pixels.data());
    gl::gflush();
}

VN_TracerStatus vn_TileWindow::show(PipeReader *tiles)
{
    const int xres = parms->control.xres, yres = parms->control.yres;
    std::vector<uint32_t> pixels;
    vn_TileRecord tile;
    while (tiles->readAll(&tile, sizeof tile)) {
        if (tile.type == vn_TileRecord::END_OF_PICTURE)
            nextPicture();
        if (tile.type == vn_TileRecord::END_OF_PICTURE || tile.type == vn_TileRecord::UNUSED_3 ||
            tile.type == vn_TileRecord::UNUSED_5)
            continue;
        const bool isInside = tile.xMin >= 0 && tile.xMin <= tile.xMax && tile.xMax < xres &&
                              tile.yMin >= 0 && tile.yMin <= tile.yMax && tile.yMax < yres;
        if (tile.type != vn_TileRecord::RECTANGLE || !isInside) {
            const vn_RunLock lock(parms);
            vn_printMessage(VN_SEVERITY_ERROR, "Lost sync with raytracer: [%d] [%d %d %d %d]", tile.type,
                            tile.xMin, tile.xMax, tile.yMin, tile.yMax);
            return VN_TRACER_LOST;
        }

        pixels.resize(size_t(tile.xMax - tile.xMin + 1) * size_t(tile.yMax - tile.yMin + 1));
        if (!tiles->readAll(pixels.data(), pixels.size() * sizeof pixels[0]))
            break;
        const vn_RunLock lock(parms);
        gl::winset(window);
        if (isNew)
            beginPicture();
        draw(tile, pixels);
    }
    return VN_TRACER_DONE;
}

void vn_TileWindow::waitForUser()
{
    static const char text[] = "Done. Press middle mouse button.";
    gl::winset(window);
    const bool isDouble = gl::getdisplaymode() > 1;
    if (isDouble) {
        gl::pushviewport();
        gl::viewport(0, VN_xmaxscreen, 0, VN_ymaxscreen);
    }
    gl::frontbuffer(1);
    const auto draw = [](short red, short green, short blue) {
        gl::RGBcolor(red, green, blue);
        gl::cmov2i(VN_xmaxscreen / 2 - gl::strwidth(text) / 2, VN_screenRes == 1 ? 60 : 80);
        gl::charstr(text);
        gl::gflush();
    };
    draw(255, 0, 0);
    while (gl::inputPossible() && !VN_abortion())
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    draw(0, 0, 1);
    gl::frontbuffer(0);
    if (isDouble)
        gl::popviewport();
}
