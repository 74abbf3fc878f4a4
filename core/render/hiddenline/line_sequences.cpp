// Frames as line files, one after the other.

#include <stdlib.h>

#include <algorithm>
#include <memory>

#include "core/anim/updlist.h"
#include "core/channel/tablet.h"
#include "core/database/playctrl.h"
#include "core/editors/playbox.h"
#include "core/model/current_scene.h"
#include "core/render/hiddenline.h"
#include "core/render/hiddenline/line_view.h"
#include "core/render/linefile.h"
#include "core/render/rencontrol.h"
#include "core/render/render_choice.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/ui/status.h"
#include "core/view/soft_pipeline.h"
#include "core/view/view.h"
#include "platform/gl/gl.h"

// All three mouse buttons at once
static bool isStopped()
{
    if (VN_standaloneRenderer)
        return false;
    if (VN_tabletActive)
        VN_tabletGetData();
    const auto isDown = [](int button) { return gl::getbutton(button) || VN_tabletButton == button; };
    return isDown(gl::RIGHTMOUSE) && isDown(gl::MIDDLEMOUSE) && isDown(gl::LEFTMOUSE);
}

// Calls render(frame, its picture's name) until it answers false or the user stops it. The scene is at the frame then,
// and afterwards where it was
template <class Render>
static void eachFrame(Render render)
{
    const VN_RenControl &control = VN_defaultControl;
    const int32_t current = VN_frameCurrent;
    bool goesOn = true;
    const int step = std::max<int>(control.rfrminc, 1);
    for (int frame = control.rstrtfrm, index = 0; goesOn && frame <= control.rendfrm && !isStopped();
         frame += step, ++index) {
        vn_printMessage(VN_SEVERITY_STATUS, "begin to render frame %d...\n", frame);
        if (control.outtofil)
            vn_runFrameScript(control, control.prescrpt, frame, index, 1);
        VN_frameCurrent = frame;
        VN_sceneFrameUpdate(frame);
        const std::unique_ptr<char, decltype(&free)> name(
            VN_buildPicFileName(control.rleprefx, frame, 0, 0, 0), free);
        goesOn = name && render(name.get());
        if (goesOn)
            vn_runFrameScript(control, control.pstscrpt, frame, index, 1);
    }

    if (VN_frameCurrent != current)
        VN_sceneFrameUpdate(current);
    VN_frameCurrent = current;
}

void VN_sequenceHiddenLine(int allEdges)
{
    const VN_RenControl &control = VN_defaultControl;
    if (!control.outtofil && !control.dispfb)
        return VN_statusDisplayMessage("Process aborted: Put the selected window in line mode.",
                                       VN_SEVERITY_WARNING);

    eachFrame([&](const char *name) {
        return VN_hiddenRefresh(control.outtofil ? name : nullptr, control.dispfb, 0, allEdges) != 0;
    });
}

// ---- Wire

static const VN_Camera *chooseCamera(__VN_Grafport **view)
{
    if (VN_standaloneRenderer)
        return VN_getRenderCamera(0);
    VN_windowViewGetHilite(view);
    if (!*view)
        *view = VN_mdlPers;
    return *view ? (*view)->camera : nullptr;
}

int VN_sequenceWireFrame()
{
    __VN_Grafport *view = nullptr;
    const VN_Camera *camera = VN_defaultControl.outtofil ? chooseCamera(&view) : nullptr;
    VN_GrafList *list = vn_currentGrafList();
    if (!camera || !list)
        return 1;

    eachFrame([&](const char *name) {
        vn_LineView look(view, *camera); // it may have moved
        if (!vn_linInit(name, &look.half))
            return true;
        vn_softginit(nullptr, nullptr, vn_linMove, vn_linDraw, nullptr);
        vn_softsetcam(look.view, &look.camera);
        vn_softfviewport(-look.half.x, look.half.x, -look.half.y, look.half.y);
        vn_softrefresh(list);
        return vn_linClose() != 0;
    });
    return 1;
}
