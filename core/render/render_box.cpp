// The rectangle on the screen where hardware renders show their frames.

#include "core/matter/render/rencontrol.h"
#include "core/render/render_window.h"
#include "core/system/hardware.h"
#include "platform/gl/gl.h"

void vn_getRndBox(VN_Irect *box)
{
    const int width = VN_defaultControl.xres, height = VN_defaultControl.yres;
    // Centres the box; a render larger than the screen can give negative origins.
    const int left = (VN_xmaxscreen - width) / 2, bottom = (VN_ymaxscreen - height) / 2;
    VN_ren.fborgx = int16_t(left);
    VN_ren.fborgy = int16_t(bottom);
    *box = {left, left + width, bottom, bottom + height};
}

void vn_drawRndBox(const VN_Irect *box)
{
    gl::cpack(0x646464);
    // The border lies just outside: a box from 100 to 300 holds pixels 100 to 299, and is framed
    // at 99 and 300.
    gl::sboxi(box->xmin - 1, box->ymin - 1, box->xmax, box->ymax);
}
