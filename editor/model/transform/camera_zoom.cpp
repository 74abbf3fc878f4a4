// The middle button zooms in, the right one zooms out, the left one pans the view. While any is held, the user can
// change to another button or another view.

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "core/database/settings.h"
#include "core/matter/camera.h"
#include "core/model/model_types.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/temporary_value.h"
#include "core/system/vector_operators.h"
#include "draw/over_picture.h"
#include "editor/model/transform.h"
#include "editor/model/transform/camera_drag.h"
#include "editor/model/transform/step.h"
#include "editor/ui/canvas.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "editor/view/draw_over.h"
#include "editor/view/gadgets.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

// A click zooms by one step. A held button doubles or halves the size each second, at any drawing speed. SMALLEST and
// WIDEST limit the size; wider angles would show a whole scene as a dot.
static constexpr float STEP = 1.05f, SMALLEST = 0.05f, WIDEST = 2.1f;
static constexpr double LONGEST_PASS = 0.2; // in seconds; longer passes count as this long

static bool hasAxesOfItsOwn(const VN_Camera &camera)
{
    return camera.viewType == VN_VIEW_FCURVES || camera.viewType == VN_VIEW_DOPESHEET;
}

// ---- Zoom ----

// Returns the point below the pointer, or the interest if there is none.
static VN_Vector underPointer(__VN_Grafport *view)
{
    VN_Vector point = view->camera->interest;
    const int x = gl::getvaluator(VN_coordx), y = gl::getvaluator(VN_coordy);
    return VN_screenToWorld(view, x, y, &point) == 0 ? point : view->camera->interest;
}

// Returns the factor by which the size changes, within its limits. A size beyond a limit already doesn't change.
static float stepOf(float size, bool in, float step, float largest)
{
    const float next =
        in ? std::max(size / step, std::min(size, SMALLEST)) : std::min(size * step, std::max(size, largest));
    return size > 0 ? next / size : 1;
}

static void zoomView(CameraDrag &drag, bool in, float step)
{
    VN_Camera *camera = drag.camera;
    const bool isPerspective = camera->mode != VN_CAMERA_ORTHOGRAPHIC;
    const bool upOnly = hasAxesOfItsOwn(*camera) && VN_isSupraModeValid(VN_KEYMODE_VERTICAL_ZOOM);
    const bool acrossOnly =
        hasAxesOfItsOwn(*camera) && !upOnly && VN_isSupraModeValid(VN_KEYMODE_HORIZONTAL_ZOOM);
    const float factor = stepOf(camera->fov * (acrossOnly ? camera->aspect : 1), in, step,
                                /*largest=*/isPerspective ? WIDEST : 1e9f);
    if (factor == 1)
        return;

    const VN_Vector fixed = VN_zoomONCursor ? underPointer(drag.view) : camera->interest;
    const float former = camera->fov;
    if (!acrossOnly)
        camera->fov *= factor;
    if (upOnly || acrossOnly) {
        const float stretch = upOnly ? 1 / factor : factor;
        camera->aspectScale *= stretch;
        camera->aspect *= stretch;
    }
    float shownFactor = factor; // factor in the plane of the interest
    if (isPerspective) {
        shownFactor = std::tan(camera->fov / 2) / std::tan(former / 2);
        if (camera->projPlaneHeight > 0)
            camera->projPlaneDistance = camera->projPlaneHeight / 2 / std::tan(camera->fov / 2);
    }

    VN_Vector offset = (fixed - camera->interest) * (1 - shownFactor);
    if (upOnly)
        offset.x = 0;
    if (acrossOnly)
        offset.y = 0;
    drag.shift(offset);
}

static float heightOfPicture(const __VN_Grafport &view)
{
    const VN_PictureBuf &pictures = view.rotoSettings.dovFull;
    const bool loaded = pictures.slots && pictures.current >= 0 && pictures.current < pictures.count;
    return loaded ? float(pictures.slots[pictures.current].picture.height) : 0;
}

// Zooms the picture that the camera makes, not the scene.
static void zoomPicture(CameraDrag &drag, bool in, float step)
{
    __VN_Grafport *view = drag.view;
    VN_Camera *camera = drag.camera;
    if (vn_isOverPicture(*view)) {
        camera->zoom = std::clamp(camera->zoom + (in ? 1 : -1), 1.0f, 255.0f);
        VN_dovPictureOffset(view);
        const float height = heightOfPicture(*view);
        if (camera->mode == VN_CAMERA_ORTHOGRAPHIC && height > 0) {
            float wholeAngle = camera->fov;
            VN_dovGetDefaultFovCam(view, &wholeAngle);
            camera->fov =
                wholeAngle * float(view->viewport.ymax - view->viewport.ymin) / height / camera->zoom;
        }
    } else {
        camera->zoom = std::clamp(in ? camera->zoom * step : camera->zoom / step, 1.0f, 10000.0f);
    }
    drag.show({});
}

static void zoom(CameraDrag &drag, bool in)
{
    const bool ofPicture = drag.camera->pictureFit &&
                           (drag.camera->mode != VN_CAMERA_ORTHOGRAPHIC || vn_isOverPicture(*drag.view));
    // Over a picture, the zoom factor is a whole number. Such large steps need a minimum time.
    const bool inWholeSteps = ofPicture && vn_isOverPicture(*drag.view);
    const auto isHeld = [in] {
        gl::gsync();
        const HeldButtons held = vn_heldButtons();
        return in ? held.middle : held.right;
    };

    float step = STEP;
    for (bool goesOn = true; goesOn;) {
        const double start = irix::now();
        ofPicture ? zoomPicture(drag, in, step) : zoomView(drag, in, step);
        goesOn = isHeld();
        while (goesOn && inWholeSteps && irix::now() - start < LONGEST_PASS / 2)
            goesOn = isHeld();
        step = std::exp2(float(std::min(irix::now() - start, LONGEST_PASS)));
    }
}

// ---- Drag ----

// Pans the picture that the camera makes, by pixels.
static void dragPicture(const __VN_Grafport &view, VN_Camera *camera, int across, int up)
{
    const VN_Irect &viewport = view.viewport,
                   &picture = vn_isOverPicture(view) ? view.viewportCopy : viewport;
    const float scale =
        (vn_isOverPicture(view) && !view.zoomed ? view.rotoSettings.dovScale : 1) * 2 / camera->zoom;
    camera->pan[0] += scale * float(across) / float(std::max(picture.xmax - picture.xmin, 1));
    camera->pan[1] += scale * float(up) / float(std::max(picture.ymax - picture.ymin, 1));
}

static void dragView(CameraDrag &drag)
{
    __VN_Grafport *view = drag.view;
    VN_Camera *camera = drag.camera;
    VN_RotoSettings &roto = view->rotoSettings;
    GridSnap snap(view, VN_INPUT_DRAG);
    int across = 0, up = 0; // since the start of the drag

    VN_initTransform(view);
    if (camera->viewType == VN_VIEW_DOPESHEET) {
        // VN_initTransform sets no steps for a dope sheet, which has no 3D space.
        const float pixel = camera->fov / float(std::max(view->viewport.ymax - view->viewport.ymin, 1));
        vn_transform.stepX = {pixel * camera->aspectScale, 0, 0};
        vn_transform.stepY = {0, pixel, 0};
    }
    if (hasAxesOfItsOwn(*camera)) {
        if (VN_isSupraModeValid(VN_KEYMODE_VERTICAL_ZOOM))
            vn_transform.stepX = {};
        else if (VN_isSupraModeValid(VN_KEYMODE_HORIZONTAL_ZOOM))
            vn_transform.stepY = {};
    }

    for (HeldButtons held = vn_heldButtons(); held.left; held = vn_heldButtons()) {
        const int x = vn_transform.lastX, y = vn_transform.lastY;
        const VN_Vector offset = vn_dragStep(DRAG_FREELY);
        const int right = vn_transform.lastX - x, above = vn_transform.lastY - y;
        if (right == 0 && above == 0) {
            gl::gsync();
            continue;
        }
        across += right;
        up += above;
        if (camera->pictureFit) {
            roto.dovOffsetX += right;
            roto.dovOffsetY += above;
        }
        if (camera->mode != VN_CAMERA_ORTHOGRAPHIC) {
            dragPicture(*view, camera, right, above);
            drag.show({});
        } else {
            drag.shift(-snap(offset));
        }
    }

    if (camera->pictureFit) {
        roto.dovPanX += float(across) / camera->zoom;
        roto.dovPanY += float(up) / camera->zoom;
    } else if (vn_isOverPicture(*view)) {
        roto.dovPanX = roto.dovPanY = 0;
        VN_doSaveCamPos(view);
    }
}

static bool isDraggedFlat(const __VN_Grafport &view)
{
    const VN_Camera &camera = *view.camera;
    return !(view.ctrlCam && view.ctrlCam->angle != 0) && camera.viewType != VN_VIEW_ORTHOGRAPHIC &&
           (camera.mode == VN_CAMERA_ORTHOGRAPHIC || camera.pictureFit);
}

// ---- The command ----

static __VN_Grafport *viewUnderPointer()
{
    VN_Event event = {};
    VN_viewGrafportSelect(VN_activeCanvas, &event, gl::getvaluator(VN_coordx), gl::getvaluator(VN_coordy));
    auto *view = event.type == VN_EVENT_VIEW ? static_cast<__VN_Grafport *>(event.data) : nullptr;
    return view && view->camera && view->camera->viewType != VN_VIEW_SPREADSHEET ? view : nullptr;
}

void VN_doCam(VN_Event *event)
{
    auto *view = event ? static_cast<__VN_Grafport *>(event->data) : nullptr;
    if (!view || !view->camera)
        return;

    const TemporaryValue mode(VN_supraMode);
    if (VN_supraMode != VN_KEYMODE_RECTANGULAR_ZOOM)
        VN_supraMode = VN_KEYMODE_ZOOM;
    const bool once = VN_isSupraModeValid(VN_KEYMODE_ZOOM); // the held key starts the next pass itself
    std::optional<CameraDrag> drag(std::in_place, view);
    int button = event->code;
    for (;;) {
        if (button != gl::LEFTMOUSE) {
            zoom(*drag, button == gl::MIDDLEMOUSE);
        } else if (isDraggedFlat(*drag->view)) {
            dragView(*drag);
        } else {
            VN_Event inView = *event;
            inView.data = drag->view;
            VN_tracking(&inView);
        }

        const HeldButtons held = vn_heldButtons();
        if (once || !held.any())
            break;
        button = held.left ? gl::LEFTMOUSE : held.middle ? gl::MIDDLEMOUSE : gl::RIGHTMOUSE;
        if (__VN_Grafport *newView = viewUnderPointer(); newView && newView != drag->view)
            drag.emplace(newView);
    }
}
