/*
 * Asks the system and the graphics library what the machine offers and keeps the answers in shared
 * variables. VN_checkHardware fills them all and calls vn_readScreenSize for those that depend on
 * the screen's size. vn_screenGrowth only calculates from these variables, so the size must have
 * been read before.
 */
#include "editor/system/hardware.h"

#include <errno.h>
#include <string.h>
#include <sys/utsname.h>

#include "core/system/errors.h"
#include "core/system/hardware.h"
#include "core/system/status.h"
#include "core/system/tokens.h"
#include "platform/gl/gl.h"
#include "platform/gl/screen_size.h"

// The screen sizes for which the font sizes were designed. On screens below the small size, the views become smaller.
static constexpr struct {
    int width, height;
} normalScreen = {1280, 1024}, smallScreen = {1024, 768}, largeScreen = {1600, 1200};

// Large screens are measured against the normal size, too: 1920 by 1200 gives 640 and 176. The
// result is negative on screens below the small size.
vn_ScreenGrowth vn_screenGrowth()
{
    const auto &drawn = VN_screenRes == VN_SCREEN_SMALL ? smallScreen : normalScreen;
    return {VN_xmaxscreen + 1 - drawn.width, VN_ymaxscreen + 1 - drawn.height};
}

bool vn_readScreenSize()
{
    const int width = gl::getgdesc(gl::GD_XPMAX), height = gl::getgdesc(gl::GD_YPMAX), former = VN_screenRes;
    // Both sides must be large enough: 1920 by 1080 is too low for the large class and counts as
    // normal.
    const auto holds = [=](const auto &size) { return width >= size.width && height >= size.height; };
    VN_screenRes = holds(largeScreen)    ? VN_SCREEN_LARGE
                   : holds(normalScreen) ? VN_SCREEN_NORMAL
                                         : VN_SCREEN_SMALL;
    VN_xmaxscreen = width - 1;
    VN_ymaxscreen = height - 1;
    VN_irisf = VN_screenRes == VN_SCREEN_SMALL ? gl::SMALL_FONT : gl::INTERFACE_FONT;
    return VN_screenRes != former;
}

int VN_checkHardware()
{
    utsname system;
    if (uname(&system) == 0) {
        VN_operSys = vn_textToFloat(system.release);
    } else {
        vn_printMessage(VN_SEVERITY_ERROR, "uname call error (%s)", strerror(errno));
        VN_operSys = 0.0f;
    }

    vn_readScreenSize();
    VN_bitPlanes = gl::getgdesc(gl::GD_BITS_NORM_SNG_CMODE);
    VN_olbitPlanes = gl::getgdesc(gl::GD_BITS_OVER_SNG_CMODE);
    if (VN_olbitPlanes == 4)
        VN_olbitPlanes = 2;
    VN_twoSide = gl::getgdesc(gl::GD_LIGHTING_TWOSIDE);
    VN_zbuffer = gl::getgdesc(gl::GD_BITS_NORM_ZBUFFER);
    VN_zbufferMax = gl::getgdesc(gl::GD_ZMAX);
    return 1;
}
