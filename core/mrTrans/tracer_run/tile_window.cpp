/*
 * Reads tile records from a pipe and draws them in a window that covers the traced part of the
 * picture. The constructor fixes that part and the first frame and field; show() then handles
 * records until the pipe ends. The end of a picture only advances the numbers. The next picture is
 * opened when its first rectangle arrives, so none opens after the last one.
 */
#include "core/mrTrans/tracer_run/tile_window.h"

#include <algorithm>
#include <string>

#include "core/mrTrans/tracer_run/pipe.h"
#include "core/mrTrans/tracer_run/run_lock.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/user.h"
#include "core/system/vector.h"

vn_TileWindow::vn_TileWindow(VN_renderExecuteParms *parameters) : parms(parameters)
{
    const VN_RenControl &control = parms->control;
    left = bottom = 0;
    width = control.xres;
    height = control.yres;
    if (control.prvsbfrm || control.rndsbfrm) {
        // The edges are rounded and the size is their difference. With xres 100 and 0.25 cut off
        // at both sides, left is 25 and width is 75 - 25 = 50.
        left = int(control.lftsfo * float(control.xres) + 0.5f);
        bottom = int(control.botsfo * float(control.yres) + 0.5f);
        width = int((1 - control.rgtsfo) * float(control.xres) + 0.5f) - left;
        height = int((1 - control.topsfo) * float(control.yres) + 0.5f) - bottom;
    }
    frame = control.rstrtfrm;
    field = control.onfields ? control.firstfld + 1 : 0;
}

void vn_TileWindow::beginPicture()
{
    const std::string title = "Frame: " + std::to_string(frame) + (field ? "." + std::to_string(field) : "");
    vn_user().openPicture(width, height, parms->frameLabel ? title.c_str() : nullptr);
    isShown = true;
    isNew = false;
}

void vn_TileWindow::nextPicture()
{
    // Fields run 5.1, 5.2, 6.1; whole frames keep field 0. An increment below 1 counts as 1.
    if (field == 1) {
        field = 2;
    } else {
        field = field ? 1 : 0;
        frame += std::max<int>(parms->control.rfrminc, 1);
    }
    isNew = true;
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
        // Checked before the size is computed from these numbers, so that it is positive and
        // bounded by the picture.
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
        // Taken after the pixels have arrived, so the mutex isn't held while waiting for the
        // tracer.
        const vn_RunLock lock(parms);
        if (isNew)
            beginPicture();
        vn_user().showPart({tile.xMin - left, tile.xMax - left, tile.yMin - bottom, tile.yMax - bottom},
                           pixels.data());
    }
    return VN_TRACER_DONE;
}
