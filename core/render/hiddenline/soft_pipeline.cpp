/*
 * Multiplies line ends by the top of a matrix stack, clips each line while its points still carry
 * their w, and only then divides by w and scales to the viewport for the caller's pen functions.
 * Moves and draws share one unclipped pen position, so a line cut at the border keeps its true
 * direction. The projection functions overwrite the top matrix, so they come before the
 * transformations that multiply into it. This state is static, so two drawings can't overlap.
 */
#include "core/render/hiddenline/soft_pipeline.h"

#include <cmath>
#include <cstdint>
#include <cstring>
#include <vector>

#include "core/matter/camera.h"
#include "core/model/view.h"
#include "platform/gl/matrix.h"

using gl::Matrix;
using gl::Point;

// Never empty, which each use of back() relies on: vn_softginit resets it to one matrix, and
// VN_softpopmatrix leaves the last one.
static std::vector<Matrix> stack{gl::IDENTITY};
static Point current; // position of the pen, transformed but not clipped
static float viewportCentreX, viewportCentreY, viewportHalfWidth, viewportHalfHeight;

static struct {
    VN_SoftFunc clear, exit;
    VN_SoftPenFunc move, draw;
} output;

// The viewport and the pen position stay as the last drawing left them, so a new drawing sets its
// viewport and begins with a move. If start fails, the output functions remain set.
int vn_softginit(VN_SoftStartFunc start, VN_SoftFunc clear, VN_SoftPenFunc move, VN_SoftPenFunc draw,
                 VN_SoftFunc exit)
{
    output = {clear, exit, move, draw};
    stack.assign(1, gl::IDENTITY);
    return start ? start() : 1;
}

void vn_softgexit()
{
    if (output.exit)
        output.exit();
}

void softclear()
{
    if (output.clear)
        output.clear();
}

void vn_softfviewport(float left, float right, float bottom, float top)
{
    viewportCentreX = (left + right) / 2;
    viewportCentreY = (bottom + top) / 2;
    viewportHalfWidth = (right - left) / 2;
    viewportHalfHeight = (top - bottom) / 2;
}

void vn_softviewport(int left, int right, int bottom, int top)
{
    viewportCentreX = static_cast<float>(left + right) / 2;
    viewportCentreY = static_cast<float>(bottom + top) / 2;
    viewportHalfWidth = static_cast<float>(right - left) / 2;
    viewportHalfHeight = static_cast<float>(top - bottom) / 2;
}

// ---- The matrix ----

void VN_softpushmatrix()
{
    const Matrix top = stack.back();
    stack.push_back(top);
}

void VN_softpopmatrix()
{
    if (stack.size() > 1)
        stack.pop_back();
}

void VN_softmultmatrix(const float matrix[4][4])
{
    Matrix first;
    std::memcpy(first.m, matrix, sizeof first.m);
    stack.back() = first * stack.back();
}

void vn_softtranslate(float x, float y, float z)
{
    auto &m = stack.back().m;
    for (int j = 0; j < 4; j++)
        m[3][j] += x * m[0][j] + y * m[1][j] + z * m[2][j];
}

// Rotates row a of the matrix towards row b.
static void turnRows(int a, int b, float c, float s)
{
    auto &m = stack.back().m;
    for (int j = 0; j < 4; j++) {
        // Both new values need both old ones, so these are read before either is overwritten.
        const float first = m[a][j], second = m[b][j];
        m[a][j] = c * first + s * second;
        m[b][j] = -s * first + c * second;
    }
}

void vn_softrotate(float angle, char axis)
{
    const float c = static_cast<float>(std::cos(double(angle))),
                s = static_cast<float>(std::sin(double(angle)));
    // The pairs of rows go round in a circle, 1-2, 2-0, 0-1, so that a positive angle has the same
    // sense around each axis. Rows 0, 2 for y would turn the other way.
    if (axis == 'x')
        turnRows(1, 2, c, s);
    else if (axis == 'y')
        turnRows(2, 0, c, s);
    else if (axis == 'z')
        turnRows(0, 1, c, s);
}

// If both points coincide, or one is right above the other, there is no direction, and the rotation is left out.
void vn_softlookat(float ex, float ey, float ez, float rx, float ry, float rz, float twist)
{
    // The calls stand in the reverse order of their effect: a point is moved by the negated eye
    // position, turned around y, then x, and twisted last. The camera then looks along -z. For an
    // eye at (5, 0, 0) and the origin as target, the y turn has c = 0 and s = -1, which takes the
    // origin from (-5, 0, 0) to (0, 0, -5).
    vn_softrotate(-twist, 'z');

    const float dx = rx - ex, dy = ry - ey, dz = rz - ez;
    const float level = std::sqrt(dx * dx + dz * dz), distance = std::sqrt(dx * dx + dy * dy + dz * dz);
    if (distance > 0)
        turnRows(1, 2, level / distance, (ey - ry) / distance);
    if (level > 0)
        turnRows(2, 0, (ez - rz) / level, dx / level);
    vn_softtranslate(-ex, -ey, -ez);
}

void vn_softgetmatrix(float matrix[4][4])
{
    std::memcpy(matrix, stack.back().m, sizeof stack.back().m);
}

void vn_softxfpt(float point[4])
{
    const Point moved = Point{point[0], point[1], point[2], point[3]} * stack.back();
    point[0] = moved.x;
    point[1] = moved.y;
    point[2] = moved.z;
    point[3] = moved.w;
}

// ---- Cameras ----

void vn_softortho(float left, float right, float bottom, float top, float zNear, float zFar)
{
    Matrix &m = stack.back() = gl::IDENTITY;
    m.m[0][0] = 2 / (right - left);
    m.m[3][0] = -(right + left) / (right - left);
    m.m[1][1] = 2 / (top - bottom);
    m.m[3][1] = -(top + bottom) / (top - bottom);
    m.m[2][2] = 2 / (zFar - zNear);
    m.m[3][2] = (zFar + zNear) / (zFar - zNear);
}

void softwindow(float left, float right, float bottom, float top, float zNear, float zFar)
{
    stack.back() = gl::frustum(left, right, bottom, top, zNear, zFar);
}

static float ratio(float whole, float part)
{
    return part != 0 ? whole / part : 1;
}

// Computes how much smaller than the view the picture behind the scene is, and its zoom.
static void fitPicture(const __VN_Grafport &view, const VN_Camera &camera, float &zoom, float &fx, float &fy)
{
    if (view.displayType != VN_DISPLAY_ROTO_W && view.displayType != VN_DISPLAY_ROTO_SH)
        return;

    const VN_RotoSettings &roto = view.rotoSettings;
    if (!view.zoomed && camera.pictureFit)
        zoom = ratio(zoom, roto.dovScale);
    if (roto.dovFit != VN_PICTURE_EXCEEDS_ALL_VIEWS || camera.pictureFit) {
        const VN_Irect &viewport = view.viewport, &picture = view.viewportCopy;
        // A viewport 800 wide with a picture 400 wide gives fx = 2, which halves the horizontal
        // scale in vn_softperspective.
        fx = ratio(static_cast<float>(viewport.xmax - viewport.xmin),
                   static_cast<float>(picture.xmax - picture.xmin));
        fy = ratio(static_cast<float>(viewport.ymax - viewport.ymin),
                   static_cast<float>(picture.ymax - picture.ymin));
    }

    const VN_PictureBuf &full = roto.dovFull;
    const bool loaded = full.slots && full.current >= 0 && full.current < full.count;
    if (loaded && full.slots[full.current].picture.ratio > 0)
        fx *= full.slots[full.current].picture.ratio;
}

void vn_softperspective(__VN_Grafport *view, VN_Camera *camera)
{
    float zoom = camera->zoom, fx = 1, fy = 1;
    if (view)
        fitPicture(*view, *camera, zoom, fx, fy);

    Matrix &m = stack.back() = gl::IDENTITY;
    // With a projection plane, fov, zoom, pan and the picture fit have no effect. The width and
    // height must not be 0.
    if (camera->projPlaneActive) {
        const float width = camera->projPlaneWidth, height = camera->projPlaneHeight;
        m.m[0][0] = 2 * camera->projPlaneDistance / width;
        m.m[1][1] = 2 * camera->projPlaneDistance / height;
        m.m[2][0] = 2 * camera->projPlaneOffset[0] / width;
        m.m[2][1] = 2 * camera->projPlaneOffset[1] / height;
    } else {
        const float slope = static_cast<float>(std::tan(double(camera->fov) / 2));
        m.m[0][0] = zoom / (slope * camera->aspect * fx);
        m.m[1][1] = zoom / (slope * fy);
        // x gets this entry times z, and w is -z, so the division by w leaves the same shift, pan
        // * zoom / fx, at every depth.
        m.m[2][0] = -camera->pan[0] * zoom / fx;
        m.m[2][1] = -camera->pan[1] * zoom / fy;
    }

    const float depth = 1 / (camera->farPlane - camera->nearPlane);
    // With near 1 and far 3, this is 2 and the next entry 3. A point at z = -1 gets z = 1 and w =
    // 1, one at z = -3 gets z = -3 and w = 3, so the division gives 1 and -1.
    m.m[2][2] = (camera->farPlane + camera->nearPlane) * depth;
    m.m[3][2] = 2 * camera->farPlane * camera->nearPlane * depth;
    m.m[2][3] = -1;
    m.m[3][3] = 0;
}

void vn_softsetcam(__VN_Grafport *view, VN_Camera *camera)
{
    if (camera->viewType == VN_VIEW_PERSPECTIVE) {
        vn_softperspective(view, camera);
    } else {
        // Without perspective, fov is the height of the view in scene units, not an angle.
        const float half = camera->fov / 2, wide = half * camera->aspect;
        vn_softortho(-wide, wide, -half, half, camera->nearPlane, camera->farPlane);
    }

    const VN_Vector &position = camera->position, &interest = camera->interest;
    const float roll = camera->rotation.z;
    const bool upright =
        std::fabs(position.x - interest.x) < 0.0001f && std::fabs(position.z - interest.z) < 0.0001f;
    if (!camera->orientMode && !upright)
        return vn_softlookat(position.x, position.y, position.z, interest.x, interest.y, interest.z, roll);

    // The camera is given by angles, or it looks straight up or down, where its direction doesn't determine the
    // rotation.
    vn_softrotate(-roll, 'z');
    if (camera->orientMode) {
        vn_softrotate(-camera->rotation.y, 'x');
        vn_softrotate(-camera->rotation.x, 'y');
    } else {
        vn_softrotate(position.y > interest.y ? 1.5707963268f : -1.5707963268f, 'x');
    }
    vn_softtranslate(-position.x, -position.y, -position.z);
}

// ---- Lines ----

// The planes of the view that a point is beyond; a point without a position is beyond none
enum Outside : int { RIGHT = 1, LEFT = 2, ABOVE = 4, BELOW = 8, NEAR = 16, FAR = 32, NOWHERE = 64 };
static constexpr int VERTICAL = ABOVE | BELOW, DEPTH = NEAR | FAR;

static int outcode(const Point &p)
{
    // NaN fails each comparison below, so without this test such a point would get code 0 and
    // count as inside.
    if (!std::isfinite(p.x + p.y + p.z + p.w))
        return NOWHERE;
    return (p.z < -p.w ? FAR : 0) | (p.z > p.w ? NEAR : 0) | (p.y < -p.w ? BELOW : 0) |
           (p.y > p.w ? ABOVE : 0) | (p.x < -p.w ? LEFT : 0) | (p.x > p.w ? RIGHT : 0);
}

static void emit(VN_SoftPenFunc pen, const Point &p)
{
    if (pen)
        pen(p.x / p.w * viewportHalfWidth + viewportCentreX,
            p.y / p.w * viewportHalfHeight + viewportCentreY);
}

// Moves p towards q onto the first plane that it is beyond. Its w is set to the exact value, not interpolated, so that
// the next test finds p on the plane.
static int clip(Point &p, const Point &q, int code)
{
    // Depth goes first. In a perspective view a point behind the eye has a negative w, and the cut
    // at a near plane in front of the eye makes it positive before the sides are dealt with.
    float Point::*const axis = code & DEPTH ? &Point::z : code & VERTICAL ? &Point::y : &Point::x;
    const bool isLowPlane =
        code & FAR || (!(code & DEPTH) && (code & BELOW || (!(code & VERTICAL) && code & LEFT)));
    const float coordinate = p.*axis, along = q.*axis - coordinate, widening = q.w - p.w;
    // Solves for the place where the coordinate equals -w or w, since both change linearly along
    // the line. From x = 3 to x = 0 with w = 1 at both ends, t = (1 - 3) / (-3 - 0) = 2/3, which
    // puts x at 1.
    const float t =
        isLowPlane ? (-p.w - coordinate) / (along + widening) : (p.w - coordinate) / (along - widening);

    p.x += (q.x - p.x) * t;
    p.y += (q.y - p.y) * t;
    p.z += (q.z - p.z) * t;
    p.w = isLowPlane ? -(p.*axis) : p.*axis;
    return outcode(p);
}

static void moveTo(const Point &p, int code)
{
    current = p;
    if (!code)
        emit(output.move, p);
}

static void drawTo(const Point &p, int code)
{
    Point a = current, b = p;
    // Set before the returns below, so that a line outside the view still moves the start of the
    // next one.
    current = p;

    const int start = outcode(a);
    int codeA = start, codeB = code;
    // Two ends and six planes need at most 12 cuts; more of them mean that a number is NaN.
    for (int cuts = 0; codeA | codeB; cuts++) {
        // If both ends are beyond the same plane, nothing of the line can be seen. Testing this
        // again after each cut also finds lines that pass outside a corner of the view.
        if (codeA & codeB || (codeA | codeB) & NOWHERE || cuts > 12)
            return;
        if (codeA)
            codeA = clip(a, b, codeA);
        else
            codeB = clip(b, a, codeB);
    }

    // A cut start is not where the last output left the pen, so the pen moves there first. A start
    // inside adds no move, which keeps connected lines in one stroke.
    if (start)
        emit(output.move, a);
    emit(output.draw, b);
}

void VN_softmove(float x, float y, float z)
{
    const Point p = Point{x, y, z, 1} * stack.back();
    moveTo(p, outcode(p));
}

void VN_softdraw(float x, float y, float z)
{
    const Point p = Point{x, y, z, 1} * stack.back();
    drawTo(p, outcode(p));
}

struct PlacedPoint {
    Point position;
    int code;
};
static std::vector<PlacedPoint> points; // kept between calls, since scenes have thousands of meshes

void vn_softpoints(const VN_Vector *from, int count, size_t stride)
{
    // The results belong to the matrix of this call, and later changes of the stack don't affect
    // them. The count must not be negative; after 0, vn_softline ignores each line.
    points.resize(static_cast<size_t>(count));
    const char *bytes = reinterpret_cast<const char *>(from);
    for (PlacedPoint &point : points) {
        const VN_Vector &v = *reinterpret_cast<const VN_Vector *>(bytes);
        point.position = Point{v.x, v.y, v.z, 1} * stack.back();
        point.code = outcode(point.position);
        bytes += stride;
    }
}

void vn_softline(int from, int to)
{
    // Negative indexes become large numbers.
    const size_t a = static_cast<size_t>(from), b = static_cast<size_t>(to);
    if (a >= points.size() || b >= points.size())
        return;
    // Each line begins with its own move, so lines can come in any order. A VN_softdraw after this
    // continues from the second point.
    moveTo(points[a].position, points[a].code);
    drawTo(points[b].position, points[b].code);
}
