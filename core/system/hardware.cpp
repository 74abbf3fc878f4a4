#include "core/system/hardware.h"
#include "core/system/errors.h"

#include <algorithm>
#include <errno.h>
#include <string.h>
#include <sys/utsname.h>
#include <unistd.h>

#include "core/system/process.h"
#include "core/system/tokens.h"
#include "core/ui/status.h"
#include "platform/gl/gl.h"

float VN_operSys = 0.0f;
int32_t VN_bitPlanes = 0, VN_olbitPlanes = 0;
int32_t VN_twoSide = 0, VN_zbuffer = 0, VN_zbufferMax = 0;
int32_t VN_screenRes = 0;
int32_t VN_xmaxscreen = 1279, VN_ymaxscreen = 1023;
int32_t VN_irisf = 1, VN_appf = 12, VN_logof = 2;

// The layer leaves out the right column and the top row.
static void boxWithBothCorners(int x1, int y1, int x2, int y2)
{
    gl::sboxfi(std::min(x1, x2), std::min(y1, y2), std::max(x1, x2) + 1, std::max(y1, y2) + 1);
}

void (*VN_sboxfi)(int x1, int y1, int x2, int y2) = boxWithBothCorners;

int vn_IsQUORX()
{
    return !VN_standaloneRenderer && gl::getgdesc(gl::GD_COMPATIBILITY) == 1;
}

static void chooseScreenClass(int height)
{
    static const struct {
        int height, screenRes, xmax, ymax, font;
    } classes[] = {{1024, 0, 1279, 1023, 1}, {768, 1, 1023, 767, 12}, {1200, 2, 1599, 1199, 1}};

    const auto *chosen = &classes[0];
    for (const auto &screen : classes)
        if (screen.height == height)
            chosen = &screen;

    VN_screenRes = chosen->screenRes;
    VN_xmaxscreen = chosen->xmax;
    VN_ymaxscreen = chosen->ymax;
    VN_irisf = chosen->font;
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

    chooseScreenClass(gl::getgdesc(gl::GD_YPMAX));
    VN_bitPlanes = gl::getgdesc(gl::GD_BITS_NORM_SNG_CMODE);
    VN_olbitPlanes = gl::getgdesc(gl::GD_BITS_OVER_SNG_CMODE);
    if (VN_olbitPlanes == 4)
        VN_olbitPlanes = 2;
    VN_twoSide = gl::getgdesc(gl::GD_LIGHTING_TWOSIDE);
    VN_zbuffer = gl::getgdesc(gl::GD_BITS_NORM_ZBUFFER);
    VN_zbufferMax = gl::getgdesc(gl::GD_ZMAX);

    VN_sboxfi = vn_IsQUORX() ? gl::sboxfi : boxWithBothCorners;
    return 1;
}

int64_t VN_getphysmem()
{
    const int64_t pages = sysconf(_SC_PHYS_PAGES);
    const int64_t size = sysconf(_SC_PAGESIZE);
    return pages > 0 && size > 0 ? pages * size : 16 << 20;
}
