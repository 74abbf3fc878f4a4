// Renders the frames of a scene with the built-in renderer.

#include "core/render/sequence.h"

#include <new>

#include "core/matter/render/framestate.h"
#include "core/matter/render/messages.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/instance.h"
#include "core/render/driver.h"
#include "core/render/render_scene.h"
#include "core/render/sampling/frame_buffer.h"
#include "core/render/subregion.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/user.h"

static void prepare(VN_RenControl *control)
{
    if (control->rndsbfrm || control->prvsbfrm)
        VN_updateSubregionValues(control);
    // This must come before the next test, so that a standalone render without a file gets the
    // warning too.
    if (VN_standaloneRenderer)
        control->dispfb = 0;
    if (!control->dispfb && !control->outtofil)
        return VN_statusDisplayMessage("", VN_SEVERITY_WARNING);

    control->renrect = {0, int16_t(control->xres - 1), 0, int16_t(control->yres - 1)};
    control->renmode = VN_RENDERS_SEQUENCE;
    if (control->dispfb)
        vn_fbBegin(nullptr);
}

// Running out of memory ends here as an incomplete render, so the caller still closes the picture
// and shows its messages.
static bool renderScene(const VN_Camera *camera)
{
    try {
        const vn_RenderScene scene(vn_isShown);
        return VN_image(camera, scene);
    } catch (const std::bad_alloc &) {
        VN_displayStatusError("The render was given up: it needs more memory than there is");
        return false;
    }
}

int VN_sequenceRender()
{
    VN_previewSelectionCall = 0;
    const VN_Camera *camera = VN_getRenderCamera(/*verbose=*/0);
    if (!camera) {
        VN_displayStatusError("There is no camera to render with");
        return 0;
    }

    // Rendering works on a copy, so what prepare changes does not reach the user's settings. The
    // camera is looked up before, and VN_ren stays as it was if there is none.
    VN_ren = VN_defaultControl;
    VN_ren.prvsbfrm = 0;
    VN_setRegisterInstMatArraysBool(1);
    prepare(&VN_ren);

    const bool isWhole = renderScene(camera);
    if (VN_ren.dispfb)
        vn_user().closePicture(!VN_ren.outtofil && !VN_renMessage[0]);
    // A message left by the render goes before the report of written files, so the user sees one
    // or the other.
    if (VN_renMessage[0])
        VN_statusDisplayMessage(VN_renMessage, VN_SEVERITY_ERROR);
    else if (VN_ren.outtofil)
        vn_tellWritten(VN_ren, /*withWarnings=*/true);
    return isWhole;
}
