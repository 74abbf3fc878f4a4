#include "core/system/hardware.h"

#include <unistd.h>

#include "core/system/event.h"

float VN_operSys = 0.0f;
int32_t VN_bitPlanes = 0, VN_olbitPlanes = 0;
int32_t VN_twoSide = 0, VN_zbuffer = 0, VN_zbufferMax = 0;
int32_t VN_screenRes = 0;
int32_t VN_xmaxscreen = 1279, VN_ymaxscreen = 1023;
int32_t VN_irisf = 1, VN_appf = 12, VN_logof = 2;

int64_t VN_getphysmem()
{
    const int64_t pages = sysconf(_SC_PHYS_PAGES);
    const int64_t size = sysconf(_SC_PAGESIZE);
    return pages > 0 && size > 0 ? pages * size : 16 << 20;
}

int32_t VN_sysid = 0;
