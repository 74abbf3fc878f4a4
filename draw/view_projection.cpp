/*
 * Turns a view's camera into GL matrices and a viewport, and stores the resulting world-to-pixel
 * matrix in camera->screenMatrix, which VN_pointProjection can then apply to single points.
 * VN_setGrafport saves the present target on a stack and runs VN_setView: projection first, then
 * viewing, then viewport. vn_softSetGrafport does similar steps itself without changing the
 * window. Either call must be ended by VN_unsetGrafport, the latest first. On the way, the
 * camera's aspect and aspectScale may be rewritten to follow the shape of an area.
 */
#include <algorithm>
#include <cmath>
#include <vector>

#include "core/matter/camera.h"
#include "core/model/graflist/gprops.h"
#include "core/model/view.h"
#include "core/render/hiddenline/soft_pipeline.h"
#include "core/system/event.h"
#include "core/system/matrix.h"
#include "draw/over_picture.h"
#include "draw/planes.h"
#include "draw/scene_parts.h"
#include "draw/view_projection.h"
#include "platform/gl/gl.h"

// Sets the projection of a view's camera in the drawing layer, and makes a view the target of drawing

// Whether the picture behind the scene is larger than the view area, so that the view shows only a part of it.
static bool showsPartOfPicture(const __VN_Grafport &view)
{
    return view.zoomed && view.rotoSettings.dovFit == VN_PICTURE_EXCEEDS_ALL_VIEWS &&
           !view.camera->pictureFit;
}

static void followShape(VN_Camera *camera, const VN_Irect &area)
{
    // The limits are inclusive pixels: 0 .. 639 is 640 wide.
    const float width = float(area.xmax - area.xmin + 1), height = float(area.ymax - area.ymin + 1);
    if (height == 0 || width == 0)
        return;
    const float shape = std::fabs(width / height);
    // The first call leaves the aspect as it is: aspect 1.5 in an area of shape 1.25 gives the
    // scale 1.2. If the shape later becomes 2, the aspect becomes 2.4.
    if (camera->aspectScale == 0) // only the aspect is known, as in a camera that was just read from a file
        camera->aspectScale = camera->aspect / shape;
    camera->aspect = shape * camera->aspectScale;
}

static float pictureRatio(const VN_PictureBuf &pictures)
{
    // Without a loaded picture or a positive ratio the result is 1, which leaves the width in
    // VN_computePersProj unchanged.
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
    if (camera->projPlaneActive) {
        const float distance = camera->projPlaneDistance;
        // Scales the plane down to the near plane: a width of 4 at distance 10 becomes 0.4 at
        // nearPlane 1. Distance 0 counts as 1.
        const float scale = camera->nearPlane / (distance != 0 ? distance : 1);
        *window = around(scale * camera->projPlaneOffset[0], scale * camera->projPlaneOffset[1],
                         scale * camera->projPlaneWidth, scale * camera->projPlaneHeight);
        return;
    }

    // Must come before `wide` is computed, because it changes camera->aspect.
    if (showsPartOfPicture(*view))
        followShape(camera, view->viewportCopy);
    const bool overPicture = vn_isOverPicture(*view);
    const float high = float(std::tan(double(camera->fov) / 2)) * camera->nearPlane;
    const float wide = high * camera->aspect * (overPicture ? pictureRatio(view->rotoSettings.dovFull) : 1);
    if (!camera->pictureFit) {
        *window = around(0, 0, 2 * wide, 2 * high);
        return;
    }

    // Zoom 2 halves the window, which enlarges the scene. The pan below counts in half extents
    // from before the zoom, so zooming doesn't change the window's centre.
    float width = 2 * wide / camera->zoom, height = 2 * high / camera->zoom;
    if (overPicture) {
        // The fov applies to the picture's area, so the window grows with the ratio of viewport to
        // picture: spans of 800 and 400 double it. The max() avoids a division by zero for a
        // picture one pixel wide.
        const VN_Irect &viewport = view->viewport, &picture = view->viewportCopy;
        const float scale = view->zoomed ? 1 : view->rotoSettings.dovScale;
        width *=
            scale * float(viewport.xmax - viewport.xmin) / float(std::max(picture.xmax - picture.xmin, 1));
        height *=
            scale * float(viewport.ymax - viewport.ymin) / float(std::max(picture.ymax - picture.ymin, 1));
    }
    *window = around(-camera->pan[0] * wide, -camera->pan[1] * high, width, height);
}

static constexpr double DEGREES = 180 / 3.14159265358979323846;

static void setViewing(const VN_Camera &camera)
{
    const VN_Vector &from = camera.position, &to = camera.interest;
    const double roll = double(camera.rotation.z) * DEGREES;
    if (std::fabs(from.x - to.x) >= 0.0001f || std::fabs(from.z - to.z) >= 0.0001f)
        return gl::lookat(from.x, from.y, from.z, to.x, to.y, to.z, int(10 * roll));

    // Looking straight up or down, the direction doesn't determine the camera's roll.
    gl::rot(float(-roll), 'z');
    // The last call acts on points first: they are moved, tilted, then rolled. From above, +90
    // about x turns -y into -z, the direction of view.
    gl::rot(from.y > to.y ? 90.0f : -90.0f, 'x');
    gl::translate(-from.x, -from.y, -from.z);
}

static void setOrthographic(VN_Camera *camera, const VN_Irect &area)
{
    followShape(camera, area);
    // Here fov is the height of the view in world units, not an angle: fov 10 and aspect 1.5 show
    // 15 by 10 units.
    const float high = camera->fov / 2, wide = high * camera->aspect;
    gl::ortho(-wide, wide, -high, high, camera->nearPlane, camera->farPlane);
}

void VN_setProjectionMatrix(__VN_Grafport *view)
{
    VN_Camera *camera = view->camera;
    vn_fitSymbols(*camera);
    if (camera->viewType == VN_VIEW_PERSPECTIVE) {
        VN_Frect r;
        VN_computePersProj(view, &r);
        gl::window(r.left, r.right, r.bottom, r.top, camera->nearPlane, camera->farPlane);
    } else {
        setOrthographic(camera, showsPartOfPicture(*view) ? view->viewportCopy : view->viewport);
    }
    // Multiplies onto the projection just loaded, so it must stay after it.
    setViewing(*camera);
}

// ---- From the world to pixels

static bool inOwnWindow(const __VN_Grafport &view)
{
    return view.glWindow > 0;
}

// The matrix from the world to the normalised view. If viewing and projection have separate matrices, getmatrix
// returns only one of them.
static void getWorldToView(__VN_Grafport *view, float matrix[4][4])
{
    // In this mode one matrix holds viewing and projection together. Otherwise the software
    // pipeline computes the product anew from the view's camera.
    if (gl::getmmode() == gl::MSINGLE)
        return gl::getmatrix(matrix);

    vn_softginit();
    vn_softsetcam(view, view->camera);
    vn_softgetmatrix(matrix);
}

void vn_matrixViewport(__VN_Grafport *view, int x1, int x2, int y1, int y2)
{
    const int current = gl::winget();
    int left = 0, bottom = 0;
    if (inOwnWindow(*view)) {
        gl::winset(view->glWindow);
        gl::getorigin(&left, &bottom);
    }
    float matrix[4][4], pixels[4][4] = {};
    getWorldToView(view, matrix);
    gl::winset(current);

    // Takes -1 .. 1 to pixels: x1 = 0 and x2 = 640 give the scale 320 and the centre 320. z and w
    // pass unchanged, so the user of screenMatrix must still divide by w. The window's origin
    // makes the result relative to the screen for a view with its own window.
    pixels[0][0] = float(x2 - x1) / 2;
    pixels[1][1] = float(y2 - y1) / 2;
    pixels[2][2] = pixels[3][3] = 1;
    pixels[3][0] = float(x1 + x2) / 2 + float(left);
    pixels[3][1] = float(y1 + y2) / 2 + float(bottom);
    VN_matrixMultiply(matrix, pixels, view->camera->screenMatrix);
}

// A picture behind the scene may be larger than the view: then the view shows only a part of what the camera sees.
static VN_Irect areaInOwnWindow(const __VN_Grafport &view)
{
    const VN_Irect &area = view.viewport, &picture = view.viewportCopy;
    VN_Irect inside = {0, area.xmax - area.xmin, 0, area.ymax - area.ymin};
    if (!vn_isOverPicture(view) || view.camera->pictureFit)
        return inside;

    // Coordinates count from the view's corner. For a picture at 50 .. 550 and an area at 100 ..
    // 500 the viewport becomes -50 .. 450. Each axis is decided separately.
    if (picture.xmin < area.xmin) {
        inside.xmin = picture.xmin - area.xmin;
        inside.xmax = picture.xmax - area.xmin;
    }
    if (picture.ymin < area.ymin) {
        inside.ymin = picture.ymin - area.ymin;
        inside.ymax = picture.ymax - area.ymin;
    }
    return inside;
}

void VN_setView(__VN_Grafport *view, int x1, int x2, int y1, int y2, int setViewport)
{
    const int current = gl::winget();
    if (inOwnWindow(*view))
        gl::winset(view->glWindow);

    VN_setProjectionMatrix(view);
    if (setViewport) {
        VN_Irect area = {x1, x2, y1, y2};
        if (view->displayType != VN_DISPLAY_WIRE)
            area = areaInOwnWindow(*view);
        gl::viewport(area.xmin, area.xmax, area.ymin, area.ymax);
        // Reads the matrix back from GL, so VN_setProjectionMatrix must have run before.
        vn_matrixViewport(view, area.xmin, area.xmax, area.ymin, area.ymax);
    }

    gl::winset(current);
}

int VN_pointProjection(const VN_Vector *point, const float matrix[4][4], int *x, int *y)
{
    *x = *y = -10; // outside the screen, for points that can't be seen
    const auto column = [&](int i) {
        return point->x * matrix[0][i] + point->y * matrix[1][i] + point->z * matrix[2][i] + matrix[3][i];
    };
    const float w = column(3);
    // Rejects points in the camera's plane, where w is about 0, and depths outside near .. far;
    // the negations also reject NaN. x and y aren't tested, so a point beside the view still
    // returns 1.
    if (!(std::fabs(w) > 1e-7f) || !(std::fabs(column(2) / w) <= 1))
        return 0;

    // Clamped, so that the conversion to int can't overflow.
    const auto pixel = [](float value) { return int(std::clamp(value, -1e9f, 1e9f)); };
    *x = pixel(column(0) / w);
    *y = pixel(column(1) / w);
    return 1;
}

// ---- Views as the target of drawing

namespace
{
struct Target {
    int window, planes;
    int32_t displayType;
};
} // namespace

static std::vector<Target> formerTargets;

static void beginView(int displayType)
{
    // Must run before the window or planes change, since it records the present ones.
    formerTargets.push_back({gl::winget(), gl::getdrawmode(), VN_currentDisplayType});
    VN_currentDisplayType = displayType;
}

void VN_setGrafport(__VN_Grafport *view)
{
    beginView(view->displayType);
    gl::winset(view->displayType == VN_DISPLAY_WIRE ? VN_sysid : view->glWindow);
    if (vn_isOverPicture(*view))
        gl::drawmode(VN_overplane);

    // Pushed after the view's window is selected; VN_unsetGrafport pops them before it leaves that
    // window.
    gl::pushmatrix();
    gl::pushviewport();
    const VN_Irect &area = view->viewport;
    VN_setView(view, area.xmin, area.xmax, area.ymin, area.ymax, /*setViewport=*/1);
}

void vn_softSetGrafport(__VN_Grafport *view)
{
    beginView(VN_DISPLAY_WIRE);
    gl::pushmatrix();
    gl::pushviewport();

    VN_Camera *camera = view->camera;
    const VN_Irect &area = view->viewport;
    if (camera->mode == VN_CAMERA_ORTHOGRAPHIC) {
        setOrthographic(camera, area);
    } else {
        const float high = float(std::tan(double(camera->fov) / 2)) * camera->nearPlane;
        const float wide = high * camera->aspect;
        gl::window(-wide, wide, -high, high, camera->nearPlane, camera->farPlane);
    }
    // With orientMode the camera's own angles decide, not its interest. Points are moved first,
    // then turned by rotation.x about y, rotation.y about x and rotation.z about z.
    if (camera->orientMode) {
        gl::rot(float(-camera->rotation.z * DEGREES), 'z');
        gl::rot(float(-camera->rotation.y * DEGREES), 'x');
        gl::rot(float(-camera->rotation.x * DEGREES), 'y');
        gl::translate(-camera->position.x, -camera->position.y, -camera->position.z);
    } else {
        setViewing(*camera);
    }
    gl::viewport(area.xmin, area.xmax, area.ymin, area.ymax);
    vn_matrixViewport(view, area.xmin, area.xmax, area.ymin, area.ymax);
}

void VN_unsetGrafport()
{
    // A call without an open target returns here, before it pops a matrix that it didn't push.
    if (formerTargets.empty())
        return;

    gl::popmatrix();
    gl::popviewport();
    const Target former = formerTargets.back();
    formerTargets.pop_back();
    VN_currentDisplayType = former.displayType;
    gl::drawmode(former.planes);
    gl::winset(former.window);
}

void VN_prepareViewport(__VN_Grafport *) {}
