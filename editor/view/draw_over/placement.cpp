// Places the picture in its view, and makes the camera follow when the picture is zoomed and moved.

#include <algorithm>
#include <cmath>

#include "core/matter/camera.h"
#include "core/matter/camera/picture_format.h"
#include "core/model/view.h"
#include "core/system/thread.h"
#include "core/system/vector_operators.h"
#include "draw/interface_colours.h"
#include "draw/over_picture.h"
#include "draw/view_projection.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/view/draw_over.h"
#include "editor/view/layout.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

namespace
{
// Works out where the picture and its viewport lie in a view, and turns zooming and panning on the
// picture into matching camera values. VN_dovPictSetPos chooses the reduction from the picture's
// header, and VN_dovSetViewport centres and clips the viewport with the resulting size. VN_dovCrop
// changes the zoom and two pans, the camera's and the picture's; VN_dovPictureOffset derives the
// picture's offset from them, and VN_dovSetCamOrtho an orthographic camera. The cameras put aside
// by VN_doSaveCamPos are the starting point for the latter and for VN_dovViewReset.
struct Size {
    int width, height;
};
} // namespace

// Measures the current slot, whether or not its pixels are loaded. Without slots, and for empty
// sizes, it returns at least 1, because callers divide by the height.
static Size sizeOf(const VN_PictureBuf &buffer)
{
    if (!buffer.slots || buffer.current < 0 || buffer.current >= buffer.count)
        return {1, 1};
    const VN_PictureRGBA &picture = buffer.slots[buffer.current].picture;
    return {std::max<int>(picture.width, 1), std::max<int>(picture.height, 1)};
}

// Leaves out a border of one pixel and, at the top, the title.
static VN_Irect insideOf(const VN_Irect &frame)
{
    return {frame.xmin + 1, frame.xmax - 1, frame.ymin + 1, frame.ymax - VN_titleHeight};
}

// Both edges belong to the area: 0 to 9 is 10 pixels wide.
static Size sizeOfArea(const VN_Irect &area)
{
    return {area.xmax - area.xmin + 1, area.ymax - area.ymin + 1};
}

// ---- The picture ----

int VN_dovPictSetPos(__VN_Grafport *view)
{
    VN_Picture header;
    if (!VN_dovPictValid(view, &header))
        return 0;

    // The view's border may hide the outermost pixels of a picture, so that it needn't be reduced for a pixel or two.
    constexpr int border = 2;
    VN_RotoSettings &settings = view->rotoSettings;
    // A zoomed view is measured by its saved frame, so that the reduction suits that frame and not
    // the enlarged one.
    Size room = sizeOfArea(insideOf(view->zoomed ? VN_template.zoomSaved : view->frame));
    const Size most = sizeOfArea(insideOf(VN_template.viewArea));
    room = {room.width + border, room.height + border};
    settings.dovFit = VN_PICTURE_FITS;
    settings.dovScale = 1;
    if (header.width > room.width || header.height > room.height) {
        // Rounding up gives a whole divisor with which both sides fit. An inside of 640 x 480
        // counts as 642 x 482; a picture of 1280 x 960 gives 1.994 and 1.992, so `parts` is 2, the
        // scale 0.5 and the reduced size 640 x 480.
        const float parts = std::ceil(
            std::max(float(header.width) / float(room.width), float(header.height) / float(room.height)));
        settings.dovFit = header.width > most.width || header.height > most.height
                              ? VN_PICTURE_EXCEEDS_ALL_VIEWS
                              : VN_PICTURE_EXCEEDS_VIEW;
        settings.dovScale = 1 / parts;
        // VN_dovPictValid has made the slots and noted the full size here. The reduced size must
        // replace it, as VN_dovSetViewport measures this slot.
        VN_PictureRGBA &reduced = settings.dovReduced.slots[settings.dovReduced.current].picture;
        reduced.width = int16_t(float(header.width) / parts);
        reduced.height = int16_t(float(header.height) / parts);
    }
    // While the camera is zoomed, the offset and pan belong to the user's zoom and are kept.
    if (!view->camera->pictureFit)
        VN_dovOffsetReset(view);
    return 1;
}

void VN_dovOffsetReset(__VN_Grafport *view)
{
    VN_RotoSettings &settings = view->rotoSettings;
    settings.dovOffsetX = settings.dovOffsetY = 0;
    settings.dovPanX = settings.dovPanY = 0;
    if (!view->zoomed)
        return;
    const Size picture = sizeOf(settings.dovFull), room = sizeOfArea(insideOf(view->frame));
    // Only a picture larger than the room gets an offset: 1200 pixels in a room of 1000 start at
    // -100, which shows the middle. A smaller one starts at 0, since its viewport is already
    // centred.
    settings.dovOffsetX = std::min((room.width - picture.width) / 2, 0);
    settings.dovOffsetY = std::min((room.height - picture.height) / 2, 0);
}

// Computes the offset so that zooming keeps the picture's middle in place.
void VN_dovPictureOffset(__VN_Grafport *view)
{
    VN_RotoSettings &settings = view->rotoSettings;
    const VN_Camera &camera = *view->camera;
    const bool isFullSize = camera.pictureFit || view->zoomed;
    const Size picture = sizeOf(isFullSize ? settings.dovFull : settings.dovReduced);
    const VN_Irect &area = view->viewport, &frame = view->viewportCopy;
    const float zoom = camera.pictureFit ? camera.zoom : 1;

    int x = 0, y = 0;
    // The zoomed viewport fills the inside of the frame, so a picture that fits starts where its
    // unzoomed rectangle lies within it.
    if (camera.pictureFit && settings.dovFit == VN_PICTURE_FITS) {
        x = frame.xmin - area.xmin;
        y = frame.ymin - area.ymin;
    } else if (isFullSize) {
        // A picture that was reduced to fit is now shown at full size, so the unzoomed rectangle
        // doesn't apply and the picture is centred by its own size.
        const Size room = sizeOfArea(area);
        x = (room.width - picture.width) / 2;
        y = (room.height - picture.height) / 2;
    }
    // The picture grows from its lower left corner, so half of the growth is taken off. With width
    // 400, zoom 3 and no pan the offset is x - 400: the picture covers -400 to 799 from x, and its
    // middle stays near 200. The pan is in picture pixels and grows with the zoom.
    settings.dovOffsetX = x + int(settings.dovPanX * zoom - float(picture.width) * (zoom - 1) / 2);
    settings.dovOffsetY = y + int(settings.dovPanY * zoom - float(picture.height) * (zoom - 1) / 2);
}

// ---- The view around it ----

void vn_doRestoreFormat(__VN_Grafport *view)
{
    vn_restoreFormat(view->camera);
}

void VN_dovSetViewport(__VN_Grafport *view)
{
    VN_Camera *camera = view->camera;
    const VN_RotoSettings &settings = view->rotoSettings;
    const Size picture = sizeOf(settings.dovFit && !view->zoomed ? settings.dovReduced : settings.dovFull);
    const VN_Irect inside = insideOf(view->frame);
    const Size room = sizeOfArea(inside);
    const int left = inside.xmin + (room.width - picture.width) / 2,
              bottom = inside.ymin + (room.height - picture.height) / 2;
    // This rectangle stays unclipped and may reach beyond the frame. VN_dovCrop and
    // VN_dovSetCamOrtho rely on it for the picture's whole extent.
    view->viewportCopy = {left, left + picture.width - 1, bottom, bottom + picture.height - 1};

    // A zoomed picture may use the whole inside of the frame; otherwise the viewport is just the
    // picture. The reference makes the clipping below act on view->viewport itself.
    VN_Irect &area = view->viewport = camera->pictureFit ? inside : view->viewportCopy;
    area = {std::max(area.xmin, inside.xmin), std::min(area.xmax, inside.xmax),
            std::max(area.ymin, inside.ymin), std::min(area.ymax, inside.ymax)};
    camera->aspect = float(picture.width) / float(picture.height) * camera->aspectScale;
    if (camera->viewType == VN_VIEW_PERSPECTIVE && VN_procData && camera == VN_procData->camera &&
        !camera->pictureFit)
        vn_overrideFormat(camera, float(picture.width), float(picture.height)); // until vn_doRestoreFormat()
}

// Moves the view's own window onto its viewport and clears it to black. The position must be set
// before reshapeviewport(), which adopts the window's new size.
static void placeWindow(__VN_Grafport *view)
{
    if (view->glWindow == -1)
        return;
    const int window = gl::winget();
    const VN_Irect &area = view->viewport;
    gl::winset(view->glWindow);
    gl::winposition(area.xmin, area.xmax, area.ymin, area.ymax);
    gl::reshapeviewport();
    gl::cpack(0);
    gl::clear();
    gl::winset(window);
}

// ---- Zoom and pan ----

static struct SavedCameras {
    VN_Camera cameras[4]; // front, top, right, perspective
    bool isKept[4];
} savedCameras[2]; // the cameras without and with zoom

// The difference serves as an index into the saved cameras, so the four view types must have
// consecutive values in the order of that array. Other types give -1 and are neither saved nor
// restored.
static int kindOf(const VN_Camera &camera)
{
    return camera.viewType >= VN_VIEW_FRONT && camera.viewType <= VN_VIEW_PERSPECTIVE
               ? camera.viewType - VN_VIEW_FRONT
               : -1;
}

void VN_doSaveCamPos(__VN_Grafport *view)
{
    const int kind = kindOf(*view->camera);
    if (kind < 0)
        return;
    SavedCameras &saved = savedCameras[view->camera->pictureFit != 0];
    VN_cameraTransfer(view->camera, &saved.cameras[kind]);
    saved.isKept[kind] = true;
}

static void restoreCamera(__VN_Grafport *view)
{
    const int kind = kindOf(*view->camera);
    // The camera's present pictureFit selects the set, so it has to be right before this call.
    SavedCameras &saved = savedCameras[view->camera->pictureFit != 0];
    if (kind >= 0 && saved.isKept[kind])
        VN_cameraTransfer(&saved.cameras[kind], view->camera);
}

// Leaves *fov as it is for a perspective view or if no camera was saved, so the caller must give
// it a value beforehand.
void VN_dovGetDefaultFovCam(__VN_Grafport *view, float *fov)
{
    const int kind = kindOf(*view->camera);
    if (kind >= 0 && view->camera->viewType != VN_VIEW_PERSPECTIVE && savedCameras[0].isKept[kind])
        *fov = savedCameras[0].cameras[kind].fov;
}

void vn_dovCamReset(VN_Camera *camera)
{
    camera->pictureFit = 0;
    camera->pan[0] = camera->pan[1] = 0;
    camera->zoom = 1;
}

void VN_dovViewReset(__VN_Grafport *view)
{
    // This must precede restoreCamera: it clears pictureFit, and so the camera saved without zoom
    // is the one that comes back.
    vn_dovCamReset(view->camera);
    VN_dovOffsetReset(view);
    if (view->camera->viewType != VN_VIEW_PERSPECTIVE)
        restoreCamera(view);
    VN_getWindowViewport(view);
    if (vn_isOverPicture(*view)) {
        VN_dovSetViewport(view);
        placeWindow(view);
    }
    // Drawn once before and once after the swap, so that both buffers of the main window show the
    // view.
    VN_windowDraw(view);
    {
        const InMainWindow current;
        gl::swapbuffers();
    }
    VN_windowDraw(view);
    --view->rotoSettings.dovShown; // forces a new drawing
}

// Maps the middle of the rectangle to 0 and its edges to -1 and 1: in a range of 0 to 200, 150
// becomes 0.5. The rectangle must have a width and a height.
void vn_viewportToNormalized2D(float x, float y, VN_Frect rect, float *nx, float *ny)
{
    *nx = (x - (rect.left + rect.right) / 2) / ((rect.right - rect.left) / 2);
    *ny = (y - (rect.bottom + rect.top) / 2) / ((rect.top - rect.bottom) / 2);
}

// Zooms until the rectangle fills the view. The right button zooms out by the same factor.
void VN_dovCrop(__VN_Grafport *view, int x1, int x2, int y1, int y2, int button)
{
    constexpr float greatestZoom = 255;
    VN_Camera *camera = view->camera;
    VN_RotoSettings &settings = view->rotoSettings;
    const Size room = sizeOfArea(insideOf(view->frame));
    // Whole-number division, and the larger factor wins: a rectangle of 150 x 80 in a room of 600
    // x 400 gives 4 and 5, so the factor is 5. Expects x1 <= x2 and y1 <= y2.
    const int factor = std::max(room.width / (x2 - x1 + 1), room.height / (y2 - y1 + 1));
    const bool zoomsOut = button == gl::RIGHTMOUSE;
    if (factor < 1 || (zoomsOut ? camera->zoom == 1 : factor == 1))
        return;

    // The distance from the middle of the picture to the middle of the rectangle, in pixels of the picture
    const VN_Irect &frame = view->viewportCopy;
    const float width = float(frame.xmax - frame.xmin + 1), height = float(frame.ymax - frame.ymin + 1);
    const float scale = (camera->pictureFit ? camera->zoom : 1) * (zoomsOut ? -1 : 1);
    // With the frame at 0 to 399 and the rectangle at 100 to 199, x is (399 - 299) / 2 = 50: the
    // picture has to move 50 pixels to the right. Zooming out has a negative scale and so moves it
    // the other way.
    const float x = (float(frame.xmin + frame.xmax) - float(x1 + x2)) / 2 / scale,
                y = (float(frame.ymin + frame.ymax) - float(y1 + y2)) / 2 / scale;
    const bool wasZoomed = camera->pictureFit;
    // Before the first zoom the distance is in pixels of the picture as shown, later in pixels of
    // the full one. The camera's pan needs the former and the picture's pan the latter: at a
    // reduction of 0.5, a first distance of 50 adds 100 to dovPanX.
    const float reduction = view->zoomed ? 1 : settings.dovScale, onFrame = wasZoomed ? reduction : 1,
                onPicture = wasZoomed ? 1 : 1 / reduction;
    // The camera's pan counts half widths of the frame: 50 pixels of 400 add 0.25.
    camera->pan[0] += 2 * x * onFrame / width;
    camera->pan[1] += 2 * y * onFrame / height;
    settings.dovPanX += x * onPicture;
    settings.dovPanY += y * onPicture;

    camera->pictureFit = 1;
    // The zoom stays a whole number: 5 zoomed out by 2 becomes 2, not 2.5.
    camera->zoom = zoomsOut ? std::max(std::trunc(camera->zoom / float(factor)), 1.0f)
                            : std::min(camera->zoom * float(factor), greatestZoom);
    if (!vn_isOverPicture(*view))
        return;
    // The first zoom widens the viewport from the picture to the inside of the frame, so the
    // window must follow. Later zooms keep it.
    if (!wasZoomed) {
        VN_dovSetViewport(view);
        placeWindow(view);
    }
    VN_dovPictureOffset(view);
}

void VN_dovSetCamOrtho(__VN_Grafport *view, int, int)
{
    VN_Camera *camera = view->camera;
    const int kind = kindOf(*camera);
    if (kind < 0 || camera->viewType == VN_VIEW_PERSPECTIVE || !savedCameras[0].isKept[kind])
        return;
    if (camera->zoom == 1)
        return VN_dovViewReset(view);

    // Starts from the camera saved without zoom and not from the present one, so repeated calls
    // don't add up their shifts.
    const VN_Camera &before = savedCameras[0].cameras[kind];
    const VN_Irect &area = view->viewport, &frame = view->viewportCopy;
    const float frameHeight = float(std::max(frame.ymax - frame.ymin, 1)),
                aspect = float(frame.xmax - frame.xmin) / frameHeight;
    // The viewport may be taller than the frame that the saved fov covers. With fov 10, heights of
    // 600 and 400 and zoom 3, the result is 10 * 1.5 / 3 = 5.
    camera->fov = before.fov * float(area.ymax - area.ymin) / frameHeight / camera->zoom;
    const float across = camera->pan[0] * before.fov * aspect / 2, up = camera->pan[1] * before.fov / 2;
    // The camera moves against the picture's pan, along the two axes that lie in the plane of the
    // view. Position and interest get the same shift, which keeps the viewing direction.
    const VN_Vector shift = camera->viewType == VN_VIEW_FRONT ? VN_Vector{-across, -up, 0}
                            : camera->viewType == VN_VIEW_TOP ? VN_Vector{-across, 0, up}
                                                              : VN_Vector{0, -up, across};
    camera->position = before.position + shift;
    camera->interest = before.interest + shift;
}
