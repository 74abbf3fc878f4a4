/*
 * Renders pictures by drawing an editor view at picture size and reading its window back.
 * VN_renderSgi chooses the view and creates a PictureView, whose constructor saves and changes the
 * state of the view, its camera and some global controls. While that object lives, the view is
 * redrawn for each frame and writePicture copies its pixels into a file. The destructor then puts
 * the state back, so drawing and reading have to happen within the lifetime of the PictureView.
 */
#include <algorithm>
#include <vector>

#include "core/database/playctrl.h"
#include "core/matter/camera.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist/gprops.h"
#include "core/model/view.h"
#include "core/picture/picture.h"
#include "core/render/view_sequence.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "draw/interface_colours.h"
#include "editor/render/view_render.h"
#include "editor/view/display_modes.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

namespace
{
// Gives the view the size and shape of the picture and the requested display type, until this object is destroyed.
class PictureView
{
  public:
    // The initialisers copy the state before the body changes it. The two aspect values are read
    // later, in the body, but still ahead of adaptShape, which overwrites them.
    PictureView(__VN_Grafport *view, VN_DisplayType display, const VN_GraphicProps &props)
        : view(view), former(view->displayType), formerOther(view->altDisplayType),
          formerPlayBack(VN_playBackRun), formerFog(VN_defaultControl.fog), formerLook(*view->gprops),
          formerFrame(view->frame), formerZoomed(view->zoomed)
    {
        // Wire display is the step between two display types. The look, shape and size are changed
        // while the view is in it, so the switch to the requested type below already finds the new
        // values.
        VN_dispModeToggle(view, VN_DISPLAY_WIRE);
        *view->gprops = props;
        if (!props.icons) // the dialog for shaded views makes the black background opaque
            view->gprops->clearColor.alpha = 0;
        formerAspect = view->camera->aspect;
        formerScale = view->camera->aspectScale;
        adaptShape();

        // Views show the depth fading of renders as fog.
        const VN_Fade &fade = VN_defaultControl.fade;
        // Without active fading the fog keeps the user's own settings. The destructor restores the
        // whole fog structure in both cases.
        if (fade.fadactiv) {
            VN_Fog &fog = VN_defaultControl.fog;
            fog.fogactiv = 1;
            fog.fostrt = fade.fdstrt;
            fog.fostop = fade.fdstop;
            fog.fored = fade.fdred;
            fog.fogreen = fade.fdgreen;
            fog.foblue = fade.fdblue;
        }
        VN_playBackRun = 1;
        // Limits are inclusive. A picture of 720 x 576 gives the viewport {0, 719, 0, 575}, and a
        // frame from -1 to 720 that lies one pixel outside it, with the title above.
        const int right = VN_defaultControl.xres - 1, top = VN_defaultControl.yres - 1;
        view->viewport = {0, right, 0, top};
        // A background picture is fitted into the frame
        view->frame = {-1, right + 1, -1, top + VN_titleHeight};
        view->zoomed = 0;
        // If the switch fails or the view has no window, isReady stays false and the caller draws
        // nothing. The destructor still undoes the changes made so far.
        isReady = VN_dispModeToggle(view, display) && view->glWindow != -1;
        if (isReady && (display == VN_DISPLAY_DEPTH || display == VN_DISPLAY_GHOST))
            VN_displaySetHardAliasing(view, VN_defaultControl.antalias == VN_ANTIALIAS_HARDWARE);
    }
    ~PictureView()
    {
        // Mirrors the constructor: back to wire first, then the saved values, and the former
        // display type only once they are in place.
        VN_dispModeToggle(view, VN_DISPLAY_WIRE);
        *view->gprops = formerLook;
        view->camera->aspect = formerAspect;
        view->camera->aspectScale = formerScale;
        VN_defaultControl.fog = formerFog;
        VN_playBackRun = formerPlayBack;
        view->frame = formerFrame;
        view->zoomed = formerZoomed;
        // No copy of the viewport was kept, so it is fetched again here, after the frame and the
        // zoom state have their former values.
        VN_getWindowViewport(view);
        VN_dispModeToggle(view, former);
        // Assigned after the last switch of the display type, so that nothing the switches leave
        // in this field survives.
        view->altDisplayType = formerOther;
        VN_redrawEverything(/*restoreColourMap=*/1);
    }
    PictureView(const PictureView &) = delete;

    bool isReady = false;

  private:
    // A perspective camera gets the aspect of the picture. Other cameras use the view's size, so only the shape of the
    // pixels has to be corrected.
    void adaptShape() const
    {
        const VN_RenControl &control = VN_defaultControl;
        // A ratio of zero or less counts as square pixels. With 720 x 576 and a ratio of 1.0667, a
        // perspective camera gets 1.25 * 1.0667, about 1.333. The height is raised to at least 1
        // to avoid a division by zero.
        const float pixel = control.ratio > 0 ? control.ratio : 1;
        if (view->camera->viewType == VN_VIEW_PERSPECTIVE)
            view->camera->aspect = float(control.xres) / float(std::max<int>(control.yres, 1)) * pixel;
        else
            view->camera->aspectScale *= pixel;
    }

    __VN_Grafport *const view;
    // Not const like the others, because the constructor's body assigns them.
    float formerAspect, formerScale;
    const VN_DisplayType former, formerOther;
    const int formerPlayBack;
    const VN_Fog formerFog;
    const VN_GraphicProps formerLook;
    const VN_Irect formerFrame;
    const int formerZoomed;
};
} // namespace

// Writes the content of the view. If the view is smaller than the picture, as with a background picture, the rest is
// transparent. In shaded views the background is transparent, too.
static bool writePicture(const char *name, const __VN_Grafport &view)
{
    const gl::Image seen = gl::image(view.glWindow);
    // All bits set means opaque. Only shaded views replace these values, with what is read from
    // the window below.
    std::vector<uint32_t> drawn(seen.pixels.size(), ~0u);
    if (view.displayType == VN_DISPLAY_SHADE) {
        // lrectread reads from the current window, so the view's window is made current for it.
        // The read source and the former window are set back afterwards.
        const int window = gl::winget();
        gl::winset(view.glWindow);
        gl::readsource(gl::READ_FRONT);
        gl::lrectread(0, 0, seen.width - 1, seen.height - 1, drawn.data());
        gl::readsource(gl::READ_DRAWN);
        gl::winset(window);
    }

    const int width = VN_defaultControl.xres, height = VN_defaultControl.yres;
    // The vector starts with zeros, so pixels that the view does not cover stay black and
    // transparent.
    std::vector<uint32_t> pixels(size_t(width) * size_t(height));
    for (int y = 0; y < std::min(height, seen.height); ++y)
        for (int x = 0; x < std::min(width, seen.width); ++x) {
            // The two images can differ in width, so each needs its own index. With a view 3 wide
            // and a picture 4 wide, the pixel x = 2, y = 1 moves from index 5 to index 6. Whatever
            // exceeds the picture is cut off.
            const size_t from = size_t(y) * size_t(seen.width) + size_t(x);
            // The low 24 bits, the colour, come from the image of the window, and the top 8 bits,
            // the alpha, from the drawn buffer.
            pixels[size_t(y) * size_t(width) + size_t(x)] =
                (seen.pixels[from] & 0xffffff) | (drawn[from] & 0xff000000);
        }
    VN_PictureRGBA picture = {int16_t(width), int16_t(height), VN_defaultControl.ratio,
                              VN_FIELD_BOTH,  /*alpha=*/1,     pixels.data()};
    return VN_pictureRGBAWrite(name, &picture, "Drawn as the views show it.");
}

void VN_renderSgi(VN_DisplayType display, VN_GraphicProps *props)
{
    if (VN_standaloneRenderer || VN_sysid <= 0 || !props || display == VN_DISPLAY_WIRE)
        return;
    __VN_Grafport *view = nullptr;
    VN_windowViewGetHilite(&view);
    if (!view)
        view = VN_mdlPers;
    if (!view || !view->gprops)
        return;

    // Remembered before PictureView is created and set again after the inner block, because the
    // destructor at the end of that block also works on the view.
    const int window = gl::winget();
    {
        const PictureView picture(view, display, *props);
        if (picture.isReady)
            vn_eachDrawnFrame(VN_DRAWN_PICTURES, [&](const char *name) {
                VN_refreshSystem(view, /*list=*/nullptr,
                                 VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED | VN_REFRESH_SWAP);
                // Without output to a file the frames are still drawn on the screen.
                if (VN_defaultControl.outtofil)
                    writePicture(name, *view);
                return true;
            });
    }
    gl::winset(window);
}
