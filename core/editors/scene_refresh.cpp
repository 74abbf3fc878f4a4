// After a change of the scene or of the frame everything is evaluated and drawn again.

#include <math.h>

#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/editors/playbox.h"
#include "core/graphic/fastplay.h"
#include "core/system/process.h"
#include "core/ui/canvas.h"
#include "core/ui/event.h"
#include "core/view/postscript.h"
#include "core/view/view.h"
#include "platform/gl/gl.h"

// During fast playback a frame that is not reported dirty needs only its slider drawn, and the
// scene is not evaluated.
static void evaluate(float time)
{
    if (!VN_standaloneRenderer && VN_fastPlayBackActive && !VN_fastGetDirty(nullptr, VN_frameCurrent, 0))
        return VN_fsliderDraw(VN_frameCurrent);

    VN_sceneUpdate(time);
}

void VN_sceneRefresh()
{
    // Frames to seconds: frame 48 at a rate of 24 gives 2.0.
    const float time = float(VN_frameCurrent) / VN_frameRate;
    if (VN_standaloneRenderer)
        return evaluate(time);

    // Saved because callers may be drawing in another window or draw mode; both are put back at
    // the end.
    const int window = gl::winget(), planes = gl::getdrawmode();
    gl::winset(VN_sysid);
    gl::drawmode(gl::NORMALDRAW);
    evaluate(time);

    // Into both buffers; only the first one swaps them.
    VN_refreshSystem(nullptr, nullptr,
                     VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED | VN_REFRESH_DECOR |
                         VN_REFRESH_SWAP);
    VN_refreshSystem(nullptr, nullptr,
                     VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED | VN_REFRESH_DECOR);
    // Rounded, since dividing and multiplying by the rate can end just below the whole frame,
    // which truncation would turn into the one before.
    if (vn_psPrevFlag == 1)
        vn_postscriptDumpFrame(int(roundf(time * VN_frameRate)));

    gl::winset(window);
    gl::drawmode(planes);
}
