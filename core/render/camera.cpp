// The render camera: directions of eye rays, and the projection of points into camera space and onto the picture.

#include <math.h>
#include <stdio.h>

#include "core/geometry/render_triangle.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/messages.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/frame.h"
#include "core/render/render_matrix.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"

// ---- Set-up

namespace
{
// The projection plane at distance 1
struct Window {
    float halfWidth, halfHeight, x, y;
};
} // namespace

static Window windowOf(const VN_Camera &camera)
{
    // Sizes on the projection plane are divided by its distance, which gives the window at
    // distance 1: a width of 36 at distance 50 becomes a halfWidth of 0.36. The distance must not
    // be 0 while the plane is active.
    const float distance = camera.projPlaneDistance;
    if (camera.projPlaneActive)
        return {camera.projPlaneWidth / distance * 0.5f, camera.projPlaneHeight / distance * 0.5f,
                camera.projPlaneOffset[0] / distance, camera.projPlaneOffset[1] / distance};

    // fov is the whole vertical angle in radians, and the width follows from the picture's shape.
    // A fov of pi / 2 at 640 x 480 with ratio 1 gives halfHeight 1 and halfWidth 1.333.
    const float halfHeight = tanf(camera.fov / 2);
    const float aspect = float(VN_ren.xres) / float(VN_ren.yres) * VN_ren.ratio;
    return {halfHeight * aspect, halfHeight, 0, 0};
}

// The lines of a field lie a quarter of a sample above or below those of the whole frame.
static float fieldShift()
{
    if (!VN_ren.onfields)
        return 0;
    const auto samples = float(VN_database.moment.pixelParts);
    return VN_ren.curfield == 0 ? 0.25f * samples : -0.25f * samples;
}

// Adaptive samples lie on the corners of pixels.
static float cornerShift()
{
    return 0.5f * float(VN_database.moment.pixelParts - 1);
}

// The grid lies at z = -0.5, where the whole window measures halfWidth by halfHeight. A step is
// therefore halfWidth / columns, and the first sample is half a step inside the lower left corner.
// setProjection subtracts the shifts that are added here; both must change together, or rays and
// projected vertices would no longer agree on the place of a sample.
static void setSampleGrid(const Window &window, float columns, float rows)
{
    VN_FrameState &frame = VN_database;
    frame.gridStep[0] = window.halfWidth / columns;
    frame.gridStep[1] = window.halfHeight / rows;
    frame.gridOrigin = {(window.x - window.halfWidth + frame.gridStep[0]) * 0.5f,
                        (window.y - window.halfHeight + frame.gridStep[1]) * 0.5f, -0.5f};
    frame.gridOrigin.x += cornerShift() * frame.gridStep[0];
    frame.gridOrigin.y += (cornerShift() + fieldShift()) * frame.gridStep[1];
}

static void setProjection(const Window &window, float columns, float rows)
{
    const VN_Camera &camera = VN_database.camera;
    const float near = camera.nearPlane, far = camera.farPlane;

    float projection[4][4];
    vn_ident(projection);
    projection[0][0] = 1 / window.halfWidth;
    projection[1][1] = 1 / window.halfHeight;
    projection[2][2] = -(far + near) / (far - near);
    // w becomes -z, the distance in front of the eye, and z / w runs from -1 at the near plane to
    // 1 at the far one. With near 1 and far 3, z = -3 gives (6 - 3) / 3 = 1. The two planes must
    // differ.
    projection[2][3] = -1;
    projection[3][2] = -2 * far * near / (far - near);
    projection[3][3] = 0;
    if (camera.projPlaneActive) {
        // This is multiplied by z and later divided by -z, so it moves the picture by the same
        // amount at every depth.
        projection[2][0] = 2 * camera.projPlaneOffset[0] / camera.projPlaneWidth;
        projection[2][1] = 2 * camera.projPlaneOffset[1] / camera.projPlaneHeight;
    }

    const auto margin = float(VN_database.margin());
    float viewport[4][4];
    vn_ident(viewport);
    const vn_Moment &moment = VN_database.moment;
    const auto step = float(moment.step);
    viewport[0][0] = columns / 2 / step;
    viewport[1][1] = rows / 2 / step;
    // Sample middles land on whole numbers: with 640 columns, step 1 and no shifts or margin, the
    // window's left edge comes out at -0.5 and its right edge at 639.5. With a larger step, the
    // samples column, column + step and so on become neighbours, counted from the margin.
    viewport[3][0] = (columns / 2 - 0.5f - cornerShift() - float(moment.column)) / step + margin;
    viewport[3][1] = (rows / 2 - 0.5f - cornerShift() - fieldShift() - float(moment.row)) / step + margin;
    VN_mmul(projection, viewport, VN_database.projMatrix);
}

// Adds a transformation that is applied before those that the view matrix has already.
static void applyFirst(const float (&transformation)[4][4])
{
    VN_mmul(transformation, VN_database.viewMatrix, VN_database.viewMatrix);
}

static void rotateX(float sine, float cosine)
{
    applyFirst({{1, 0, 0, 0}, {0, cosine, sine, 0}, {0, -sine, cosine, 0}, {0, 0, 0, 1}});
}

static void rotateY(float sine, float cosine)
{
    applyFirst({{cosine, 0, -sine, 0}, {0, 1, 0, 0}, {sine, 0, cosine, 0}, {0, 0, 0, 1}});
}

static void rotateZ(float angle)
{
    const float sine = sinf(angle), cosine = cosf(angle);
    applyFirst({{cosine, sine, 0, 0}, {-sine, cosine, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}});
}

static void translate(const VN_Vector &by)
{
    applyFirst({{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {by.x, by.y, by.z, 1}});
}

// The view matrix takes the camera's interest to the negative z axis.
static void setView()
{
    const VN_Camera &camera = VN_database.camera;
    const VN_Vector sight = camera.interest - camera.position;
    const float far = length(sight), across = sqrtf(sight.x * sight.x + sight.z * sight.z);
    if (far == 0)
        vn_fatal("0 length direction vector in camera update", "", /*seconds=*/2);

    vn_ident(VN_database.viewMatrix);
    // applyFirst puts each call before the earlier ones, so a point meets them in reverse: it is
    // moved to the camera, turned about y until the sight has no x, about x until it has no y, and
    // last about the line of sight. A sight of (1, 0, 0) gives rotateY(1, 0), which takes it to
    // (0, 0, -1).
    rotateZ(-camera.rotation.z);
    rotateX(-sight.y / far, across / far);
    if (across > 0) // else the camera looks straight up or down
        rotateY(sight.x / across, -sight.z / across);
    translate(-camera.position);
    VN_invert(VN_database.viewMatrix, VN_database.invView);
}

void VN_camera()
{
    if (VN_database.camera.orientMode != 0)
        vn_fatal("yaw pitch roll camera not supported", "", /*seconds=*/2);

    const Window window = windowOf(VN_database.camera);
    const auto columns = float((VN_database.xMax + 1) * VN_ren.sampling);
    const auto rows = float((VN_database.yMax + 1) * VN_ren.sampling);
    setSampleGrid(window, columns, rows);
    setProjection(window, columns, rows);
    setView();
}

// ---- Conversions, for each vertex and each lookup in a shadow map

static void convert(const VN_Vector *in, const float m[4][4], VN_Vector *out, const char *name)
{
    // If w is 0, out keeps its old value, so it must be set beforehand where that can happen. in
    // and out may be the same vector, since all three parts are computed before they are stored.
    const float w = vn_columnOf(*in, m, 3);
    if (w == 0) {
        vn_printMessage(VN_SEVERITY_WARNING, "%s: divid by zero, transformation ignored", name);
        return;
    }
    *out = {vn_columnOf(*in, m, 0) / w, vn_columnOf(*in, m, 1) / w, vn_columnOf(*in, m, 2) / w};
}

void vn_projectPoint(const VN_Vector *in, const float matrix[4][4], VN_Vector *out)
{
    convert(in, matrix, out, "rawtoworld");
}

void vn_projectNormal(const VN_Vector *in, const float matrix[4][4], VN_Vector *out)
{
    convert(in, matrix, out, "itapply");
}

void VN_rawToWorld(const VN_Vector *in, VN_Vector *out)
{
    vn_projectPoint(in, VN_database.viewMatrix, out);
}

void VN_rawToWorldVect(const VN_Vector *in, VN_Vector *out)
{
    vn_projectNormal(in, VN_database.normalMatrix, out);
}

void vn_worldToRaw(const VN_Vector *in, VN_Vector *out)
{
    // Row 3 of the matrix, the translation, is left out: this turns directions and doesn't place
    // points.
    const float(&m)[4][4] = VN_database.invView;
    *out = {in->x * m[0][0] + in->y * m[1][0] + in->z * m[2][0],
            in->x * m[0][1] + in->y * m[1][1] + in->z * m[2][1],
            in->x * m[0][2] + in->y * m[1][2] + in->z * m[2][2]};
}

static void project(const VN_Vector *point, VN_Pspoint *out, const char *name)
{
    const float(&m)[4][4] = VN_database.projMatrix;
    // w is -z here, so a point level with the eye has no place in the picture and keeps its x and
    // y. Points behind the eye have a negative w and come out mirrored.
    const float w = vn_columnOf(*point, m, 3);
    if (w == 0) {
        vn_printMessage(VN_SEVERITY_WARNING, "%s: divid by zero, transformation ignored", name);
        *out = {point->x, point->y};
        return;
    }
    *out = {vn_columnOf(*point, m, 0) / w, vn_columnOf(*point, m, 1) / w};
}

void VN_worldToPrsp1(const VN_Vector *point, VN_Pspoint *out)
{
    *out = {0, 0};
    if (point->z <= VN_database.nearZ)
        project(point, out, "worldtoprsp1");
}

void VN_worldToPrsp2(const VN_Vector *point, VN_Pspoint *out)
{
    project(point, out, "worldtoprsp2");
}

void vn_cameraToLight(const VN_Vector *point, const float depth[4][4], const float projection[4][4],
                      VN_Vector *out)
{
    // Position and depth come from different matrices, so each is divided by its own w. If either
    // is 0, the point is handed on unchanged.
    const float depthW = vn_columnOf(*point, depth, 3), w = vn_columnOf(*point, projection, 3);
    if (depthW == 0 || w == 0) {
        vn_printMessage(VN_SEVERITY_WARNING, "cameratolight: divid by zero, transformation ignored");
        *out = *point;
        return;
    }
    *out = {vn_columnOf(*point, projection, 0) / w, vn_columnOf(*point, projection, 1) / w,
            vn_columnOf(*point, depth, 2) / depthW};
}
