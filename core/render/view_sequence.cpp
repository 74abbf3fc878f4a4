/*
 * Steps through the frames of VN_defaultControl, evaluates the scene at each one and hands it to a
 * drawing callback. One flag carries the outcome: refused memory, a missing name, a callback that
 * returns false or a stop by the user clears it, which ends the loop and skips the closing steps.
 * The current frame is a global that changes along the way and is put back at the end in either
 * case.
 */
#include "core/render/view_sequence.h"

#include <algorithm>
#include <memory>
#include <stdlib.h>
#include <utility>

#include "core/anim/always_evaluated.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/shown_moment.h"
#include "core/matter/render/messages.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/render/render_choice.h"
#include "core/system/errors.h"
#include "core/system/memory_refusals.h"
#include "core/system/status.h"
#include "core/system/user.h"

bool vn_userStopsSequence()
{
    const bool isStopped = VN_abortion() != 0;
    if (isStopped)
        vn_printMessage(VN_SEVERITY_STATUS, "Stopped at frame %d.", VN_frameCurrent);
    return isStopped;
}

bool vn_eachDrawnFrame(vn_DrawnFrames kind, const std::function<bool(const char *name)> &draw)
{
    const vn_AlwaysEvaluated evaluated;
    const VN_RenControl &control = VN_defaultControl;
    const int32_t current = VN_frameCurrent;
    bool goesOn = true;
    // An increment of 0 or less would never reach the last frame. Frames 1 to 10 with an increment
    // of 4 give 1, 5 and 9, with index 0, 1 and 2.
    const int step = std::max<int>(control.rfrminc, 1);
    int frame = control.rstrtfrm;
    for (int index = 0; goesOn && frame <= control.rendfrm; frame += step, ++index) {
        vn_printMessage(VN_SEVERITY_STATUS, "begin to render frame %d...\n", frame);
        if (control.outtofil)
            vn_runFrameScript(control, control.prescrpt, frame, index, /*pass=*/1);
        VN_frameCurrent = frame;
        // Refusals are only counted, not thrown, so comparing the count before and after the
        // update shows whether one happened during it.
        const int64_t refusals = vn_memoryRefusals();
        VN_sceneUpdate(vn_shownTime(frame));
        if (vn_memoryRefusals() != refusals) { // some data of this frame are missing
            VN_displayStatusError("The render was given up: it needs more memory than there is");
            goesOn = false;
            break;
        }
        // The name is released with `free` at the end of each pass, so `draw` must not keep the
        // pointer.
        const std::unique_ptr<char, decltype(&free)> name(
            VN_buildPicFileName(control.rleprefx, frame, VN_NAME_OF_FRAME, /*field=*/0, VN_WITHOUT_SUFFIX),
            free);
        goesOn = name && draw(name.get());
        if (goesOn && (control.outtofil || kind == VN_DRAWN_LINES))
            vn_runFrameScript(control, control.pstscrpt, frame, index, /*pass=*/1);
        // Asked after the last frame, too: a stop there also makes the result false.
        if (vn_userStopsSequence())
            goesOn = false;
    }
    if (goesOn && !control.outtofil)
        vn_user().closePicture(/*waits=*/true);
    else if (goesOn)
        vn_tellWritten(control);

    // The scene is updated again only if the loop left another frame current.
    if (std::exchange(VN_frameCurrent, current) != current)
        VN_sceneFrameUpdate(current);
    return goesOn;
}
