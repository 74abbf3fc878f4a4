/*
 * Opens the picture that the user watches and fills it row by row, packing the separate colour
 * bytes of VN_database into one 32-bit word per pixel.
 */
#include "core/render/sampling/frame_buffer.h"

#include <stdint.h>

#include <vector>

#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/system/user.h"
#include "core/system/vector.h"

void vn_fbBegin(const char *title)
{
    const VN_RenControl &control = VN_ren;
    const bool isPart = control.rndsbfrm || control.prvsbfrm;
    vn_user().openPicture(isPart ? control.sfoxres : control.xres, isPart ? control.sfoyres : control.yres,
                          title);
}

void VN_fbWrite(int line)
{
    const VN_FrameState &frame = VN_database;
    std::vector<uint32_t> pixels(size_t(vn_renderedArea().width));
    // Red is in the lowest byte and alpha is full: 1, 2, 3 becomes 0xFF030201.
    for (size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = frame.outR[i] | frame.outG[i] << 8 | frame.outB[i] << 16 | 0xFF000000u;
    const int row = VN_ren.onfields ? 2 * line : line;
    vn_user().showPart({0, int(pixels.size()) - 1, row, row}, pixels.data());
}
