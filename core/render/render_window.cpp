// Where a render sequence shows its pictures: in the middle of the screen, when they fit.

#include "core/editor_calls.h"
#include "core/render/render_window.h"

#include <algorithm>

#include "core/matter/render/rencontrol.h"
#include "core/render/subregion.h"
#include "core/system/errors.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "platform/gl/detail.h"
#include "platform/gl/gl.h"

static bool isOpen;

void vn_tellIfReduced(const VN_RenControl &control)
{
    if (vn_shownPicture(control).isReduced())
        VN_statusDisplayMessage("Image too large for screen. It was shown smaller.", VN_SEVERITY_WARNING);
}

void VN_openRenderWindow(VN_RenControl *control)
{
    const bool isPart = control->rndsbfrm || control->prvsbfrm;
    // Comes before vn_shownPicture, which reads the size of a part from the control.
    if (isPart)
        VN_updateSubregionValues(control);
    const vn_ShownPicture shown = vn_shownPicture(*control);

    if (VN_standaloneRenderer)
        control->dispfb = 0;
    if (!control->dispfb && !control->outtofil)
        return VN_statusDisplayMessage("", VN_SEVERITY_WARNING);

    // With VN_xmaxscreen 1919 and a width of 640, the left edge is (1919 - 640) / 2 = 639.
    control->fborgx = int16_t((VN_xmaxscreen - shown.width) / 2);
    control->fborgy = int16_t((VN_ymaxscreen - shown.height) / 2);
    control->renrect = {0, int16_t(control->xres - 1), 0, int16_t(control->yres - 1)};
    control->renmode = 2;
    // A render that goes to a file alone gets its origin and rectangle too, but `isOpen` stays as
    // it was.
    if (!control->dispfb)
        return;

    VN_rgbwindow();
    const int more = isPart ? 2 : 1;
    gl::RGBcolor(100, 100, 100);
    VN_sboxfi(control->fborgx - 1, control->fborgy - 1, control->fborgx + shown.width + more,
              control->fborgy + shown.height + more);
    isOpen = true;
}

void VN_closeRenderWindow(const VN_RenControl *control)
{
    if (isOpen && control->dispfb) {
        VN_menuwindow(nullptr);
        vn_tellIfReduced(*control);
    }
    // Cleared in any case, so a second call neither restores the menu window nor repeats the
    // message.
    isOpen = false;
}

void VN_resetRenderWinOpen()
{
    isOpen = false;
}

// ---- The picture in it

vn_ShownPicture vn_shownPicture(int width, int height)
{
    const int detail = gl::detail();
    const int64_t mostWide = (VN_xmaxscreen + 1) * detail, mostHigh = (VN_ymaxscreen + 1) * detail;
    int64_t fineWidth = width, fineHeight = height;
    if (width > mostWide || height > mostHigh) {
        // A 4000 x 1000 picture on a 1920 x 1080 display: 4000 * 1080 >= 1000 * 1920, so the width
        // is the limit, and the height becomes 1000 * 1920 / 4000 = 480. The products are 64 bits
        // wide, and a very thin picture keeps at least one pixel.
        const bool isWide = width * mostHigh >= height * mostWide;
        fineWidth = isWide ? mostWide : std::max<int64_t>(width * mostHigh / height, 1);
        fineHeight = isWide ? std::max<int64_t>(height * mostWide / width, 1) : mostHigh;
    }
    // Rounds up, so that a screen pixel covered in part counts: 641 fine pixels at a detail of 2
    // make 642 / 2 = 321.
    return {int(fineWidth + detail - 1) / detail,
            int(fineHeight + detail - 1) / detail,
            int(fineWidth),
            int(fineHeight),
            width,
            height};
}

vn_ShownPicture vn_shownPicture(const VN_RenControl &control)
{
    const bool isPart = control.rndsbfrm || control.prvsbfrm;
    return isPart ? vn_shownPicture(control.sfoxres, control.sfoyres)
                  : vn_shownPicture(control.xres, control.yres);
}
