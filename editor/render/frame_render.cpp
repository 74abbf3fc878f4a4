// Renders one frame directly to the screen, for the previews of the editors

#include <algorithm>

#include "core/anim/dopesheet.h"
#include "core/database/playctrl.h"
#include "core/dialog/dialog.h"
#include "core/matter/camera.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/messages.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist.h"
#include "core/model/instance.h"
#include "core/render/driver.h"
#include "core/render/frame.h"
#include "core/render/render_scene.h"
#include "core/render/subregion.h"
#include "core/system/errors.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/thread.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/render/frame_render.h"
#include "editor/render/render_window.h"
#include "editor/render/rgb_window.h"
#include "editor/render/subregion_tool.h"
#include "platform/gl/gl.h"

// Replaces the render settings by those for previews.
static void usePreviewSettings(bool inDialog)
{
    // Works on VN_ren, which must have just been copied from VN_defaultControl. The user's own
    // settings stay as they are.
    VN_RenControl &control = VN_ren;
    const VN_RenSwitches &preview = control.prv;
    control.dotxt = preview.dotxt;
    // dotxt rules the switches that follow it: with dotxt 0 and doshadow 1 in the preview
    // settings, the shadows are off too. Motion blur doesn't depend on it.
    control.do2dtxt = preview.dotxt ? preview.do2dtxt : int16_t(0);
    control.do3dtxt = preview.dotxt ? preview.do3dtxt : int16_t(0);
    control.doreflct = preview.dotxt ? preview.doreflct : int16_t(0);
    control.dorefrct = preview.dotxt ? preview.dorefrct : int16_t(0);
    control.doshadow = preview.dotxt ? preview.doshadow : int16_t(0);
    control.domotblr = preview.domotblr;
    control.xres = preview.xres;
    control.yres = preview.yres;
    control.zinfo = 0;

    const VN_Camera *camera = VN_procData->camera;
    if (inDialog) { // the largest panel
        // Each side is limited by itself, so 640 x 400 becomes 500 x 400. The height isn't derived
        // from the camera here.
        control.xres = std::min<int16_t>(control.xres, 500);
        control.yres = std::min<int16_t>(control.yres, 424);
    } else if (VN_defaultControl.resautoy && camera && camera->aspect > 0) {
        // Derives the height from the width: 640 at an aspect of 1.25 and a ratio of 1 gives 512.
        // The clamp comes before the cast, as an extreme aspect could otherwise give 0 rows or a
        // number that doesn't fit into int16_t.
        control.yres =
            int16_t(std::clamp(float(control.xres) / camera->aspect * control.ratio + 0.5f, 1.0f, 32767.0f));
    }
}

static void renderOneFrame(int width, int height)
{
    // Renders nothing yet. It prepares VN_ren for a single picture in the middle of the screen
    // that goes to the display and into no file.
    VN_RenControl &control = VN_ren;
    const auto centred = [](int last, int size) {
        // With 1279 as the last column and a width of 500, 780 * 0.5 + 0.5 is cut to 390, and the
        // result is 389. A picture larger than the screen would give a negative place and starts
        // at 0 instead.
        return int16_t(std::max(int(float(last + 1 - size) * 0.5f + 0.5f) - 1, 0));
    };
    control.fborgx = centred(VN_xmaxscreen, width);
    control.fborgy = centred(VN_ymaxscreen, height);
    // Both ends belong to the area, so 640 columns run from 0 to 639.
    control.renrect = {0, int16_t(control.xres - 1), 0, int16_t(control.yres - 1)};
    control.outtofil = 0;
    control.dispfb = 1;
    control.rfrminc = 1;
    control.antalias = VN_ANTIALIAS_FIXED;
    control.sampling = 1;
    control.renmode = VN_RENDERS_FRAME;
    control.output = VN_RENDER_BUILT_IN;
    control.onfields = 0;
    // Start and end are the same frame, so just the current one is rendered.
    control.rstrtfrm = control.rendfrm = int16_t(VN_frameCurrent);
}

static void drawPanel(int width, int height)
{
    // Relies on the origin that renderOneFrame has put into VN_ren. The margin is 5 pixels on
    // three sides and 29 below, where the title goes.
    const int left = VN_ren.fborgx - 5, low = VN_ren.fborgy - 29, right = VN_ren.fborgx + width + 5,
              high = VN_ren.fborgy + height + 5;
    gl::RGBcolor(VN_rgbDialLightR, VN_rgbDialLightG, VN_rgbDialLightB);
    VN_sboxfi(left, low, right, high);
    gl::RGBcolor(VN_rgbDialDarkR, VN_rgbDialDarkG, VN_rgbDialDarkB);
    gl::sboxi(left, low, right, high);
    // Lies one pixel outside the picture, so the picture doesn't paint over it.
    gl::sboxi(VN_ren.fborgx - 1, VN_ren.fborgy - 1, VN_ren.fborgx + width, VN_ren.fborgy + height);

    static const char title[] = "Preview";
    gl::font(VN_irisf);
    gl::cmov2i(VN_ren.fborgx + (width - gl::strwidth(title)) / 2,
               VN_ren.fborgy - gl::getheight() - gl::getdescender());
    gl::charstr(title);
}

static int isShownAndSelected(const __VN_GrafNode *node)
{
    return vn_isShown(node) && node->selected != VN_SELECTED_NOT;
}

static void renderInto(__VN_Dialog *dialog, int allVisible)
{
    // Needed twice: VN_doSubregion runs between the two calls, and the render must start from the
    // settings as they are after it, again with the preview switches on top.
    const auto copySettings = [=] {
        VN_ren = VN_defaultControl;
        usePreviewSettings(dialog != nullptr);
    };
    copySettings();
    if (VN_ren.prvsbfrm && VN_ren.prvdwsub) {
        // Zero ends the preview before anything has been drawn or any scene built.
        if (!VN_doSubregion(VN_ren.xres, VN_ren.yres))
            return;
        copySettings();
    }
    if (VN_ren.prvsbfrm)
        VN_updateSubregionValues(&VN_ren);
    // Comes after the settings are final, since the size on the display depends on them.
    const vn_ShownPicture shown = vn_sizeOnDisplay(VN_ren);

    // The function passed here picks the nodes: all that are shown, or just those that are
    // selected as well.
    vn_RenderScene scene(allVisible ? vn_isShown : isShownAndSelected);
    // An empty scene still has to be handed back through VN_renExit. No window is open at this
    // point, so there is none to close.
    if (scene.nbShown == 0) {
        VN_renExit(scene.models, /*freeCoords=*/0);
        return VN_statusDisplayMessage("A model must be selected.", VN_SEVERITY_STATUS);
    }

    // Must come before the panel or the picture area is drawn, because it sets the origin in
    // VN_ren.
    renderOneFrame(shown.width, shown.height);
    if (dialog) {
        drawPanel(shown.width, shown.height);
    } else {
        // Without a dialog the picture gets a window of its own, which VN_menuwindow closes below.
        // A dialog keeps its window, and the panel is drawn into it.
        VN_rgbwindow();
        vn_drawPictureArea(VN_ren, 100, 100, 100);
    }
    VN_image(VN_procData->camera, scene);
    // A finished picture stays until the user clicks. If there is an error message, the wait is
    // skipped so that the user sees it at once.
    if (!VN_renMessage[0])
        vn_waitForClick();
    if (!dialog)
        VN_menuwindow(nullptr);
    // The messages follow once the window is closed. The error comes last, so the note about the
    // size doesn't replace it.
    vn_tellIfReduced(shown);
    if (VN_renMessage[0])
        VN_statusDisplayMessage(VN_renMessage, VN_SEVERITY_ERROR);
}

void vn_frameRender(int allVisible, __VN_Dialog *dialog)
{
    if (VN_standaloneRenderer || !VN_procData->camera)
        return;

    vn_dopeCatchUp();
    // While this object lives, the switch is 0 in VN_defaultControl, and the copies made in
    // renderInto take that along. Whether a preview is limited to a region depends on prvsbfrm
    // alone.
    const TemporaryValue wholeFrame(VN_defaultControl.rndsbfrm, 0);
    VN_setRegisterInstMatArraysBool(1);
    renderInto(dialog, allVisible);
}
