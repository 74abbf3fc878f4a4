/*
 * Turns a view's camera into the drawing layer's projection and viewing transforms. The projection
 * is set first, from a window on the near plane for perspective or from the fov as a height
 * otherwise, and the viewing transform follows. On the way the camera's aspect may be overwritten
 * to match the area drawn, so calls here can change the camera too.
 */
#include <algorithm>
#include <cmath>

#include "core/matter/camera.h"
#include "core/view/view.h"
#include "platform/gl/gl.h"

// What the camera of a view sees, as the drawing layer's matrices.

// A picture behind the scene that is larger than the view area: the view is cut out of it.
static bool showsPartOfPicture(const __VN_Grafport &view)
{
    // With pictureFit, VN_computePersProj makes the cut by zoom and pan instead.
    return view.zoomed && view.rotoSettings.dovFit == 2 && !view.camera->pictureFit;
}

static void followShape(VN_Camera *camera, const VN_Irect &area)
{
    // Bounds are inclusive: 0 to 639 is 640 wide.
    const float width = float(area.xmax - area.xmin + 1), height = float(area.ymax - area.ymin + 1);
    if (height != 0)
        camera->aspect = std::fabs(width / height) * camera->aspectScale;
}

static float pictureRatio(const VN_PictureBuf &pictures)
{
    const bool loaded = pictures.slots && pictures.current >= 0 && pictures.current < pictures.count;
    const float ratio = loaded ? pictures.slots[pictures.current].picture.ratio : 0;
    return ratio > 0 ? ratio : 1;
}

static VN_Frect around(float x, float y, float width, float height)
{
    return {x - width / 2, x + width / 2, y - height / 2, y + height / 2};
}

void VN_computePersProj(__VN_Grafport *view, VN_Frect *window)
{
    VN_Camera *camera = view->camera;
    // The rectangle lies at projPlaneDistance and is scaled back to the near plane: width 5 at
    // distance 10 becomes 0.5 for a near plane of 1. It replaces fov, aspect, zoom and pan.
    if (camera->projPlaneActive) {
        const float distance = camera->projPlaneDistance;
        const float scale = camera->nearPlane / (distance != 0 ? distance : 1);
        *window = around(scale * camera->projPlaneOffset[0], scale * camera->projPlaneOffset[1],
                         scale * camera->projPlaneWidth, scale * camera->projPlaneHeight);
        return;
    }

    // Must precede the window sizes below, which read the aspect it stores.
    if (showsPartOfPicture(*view))
        followShape(camera, view->viewportCopy);
    const bool overPicture =
        view->displayType == VN_DISPLAY_ROTO_W || view->displayType == VN_DISPLAY_ROTO_SH;
    const float high = float(std::tan(double(camera->fov) / 2)) * camera->nearPlane;
    const float wide = high * camera->aspect * (overPicture ? pictureRatio(view->rotoSettings.dovFull) : 1);
    if (!camera->pictureFit) {
        *window = around(0, 0, 2 * wide, 2 * high);
        return;
    }

    float width = 2 * wide / camera->zoom, height = 2 * high / camera->zoom;
    if (overPicture) {
        // The window grows as the viewport exceeds the picture's area: spans of 800 and 400 double
        // the width, before dovScale.
        const VN_Irect &whole = view->viewport, &picture = view->viewportCopy;
        const float scale = view->zoomed ? 1 : view->rotoSettings.dovScale;
        width *= scale * float(whole.xmax - whole.xmin) / float(std::max(picture.xmax - picture.xmin, 1));
        height *= scale * float(whole.ymax - whole.ymin) / float(std::max(picture.ymax - picture.ymin, 1));
    }
    *window = around(-camera->pan[0] * wide, -camera->pan[1] * high, width, height);
}

void VN_setProjectionMatrix(__VN_Grafport *view)
{
    VN_Camera *camera = view->camera;
    if (camera->viewType == VN_VIEW_PERSPECTIVE) {
        VN_Frect r;
        VN_computePersProj(view, &r);
        gl::window(r.left, r.right, r.bottom, r.top, camera->nearPlane, camera->farPlane);
    } else {
        followShape(camera, showsPartOfPicture(*view) ? view->viewportCopy : view->viewport);
        // Here fov is a height in scene units, not an angle: 10 gives -5 to 5.
        const float high = camera->fov / 2, wide = high * camera->aspect;
        gl::ortho(-wide, wide, -high, high, camera->nearPlane, camera->farPlane);
    }

    const VN_Vector &from = camera->position, &to = camera->interest;
    const double roll = double(camera->rotation.z) * 180 / 3.14159265358979323846;
    if (std::fabs(from.x - to.x) >= 0.0001f || std::fabs(from.z - to.z) >= 0.0001f)
        return gl::lookat(from.x, from.y, from.z, to.x, to.y, to.z, int(10 * roll));

    // Straight down or up, where a direction can't tell how the camera is turned
    gl::rot(float(-roll), 'z');
    // Points meet these transforms in reverse order: translate, tilt, roll. Equal heights also
    // take the upward case.
    gl::rot(from.y > to.y ? 90.0f : -90.0f, 'x');
    gl::translate(-from.x, -from.y, -from.z);
}
