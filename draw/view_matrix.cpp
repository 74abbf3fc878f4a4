// View matrices for effects: no program here calls these functions.

#include "draw/view_matrix.h"

#include <cmath>
#include <cstring>

#include "core/system/matrix.h"
#include "platform/gl/gl.h"
#include "platform/gl/matrix.h"

static constexpr float LEAST = 1e-6f;                          // smallest extent of a projection
static constexpr double TENTH = 3.14159265358979323846 / 1800; // of a degree, in radians

// Points are row vectors here: row 3 of a matrix holds the translation, and the left factor of a
// product acts first.
static void copyMatrix(const gl::Matrix &matrix, float out[4][4])
{
    std::memcpy(out, matrix.m, sizeof matrix.m);
}

void vn_matrixGlTranslate(float x, float y, float z, float out[4][4])
{
    copyMatrix(gl::translation(x, y, z), out);
}

void vn_matrixGlScale(float x, float y, float z, float out[4][4])
{
    copyMatrix({{{x, 0, 0, 0}, {0, y, 0, 0}, {0, 0, z, 0}, {0, 0, 0, 1}}}, out);
}

void vn_matrixGlRotDeg(float degrees, char axis, float out[4][4])
{
    const double angle = degrees * 0.01745329252, c = std::cos(angle), s = std::sin(angle);
    // The axes passed to gl::turn follow the cycle x, y, z. About y that is z, then x; the other
    // order would reverse the turn.
    switch (axis) {
    case 'x':
    case 'X':
        return copyMatrix(gl::turn(1, 2, c, s), out);
    case 'y':
    case 'Y':
        return copyMatrix(gl::turn(2, 0, c, s), out);
    case 'z':
    case 'Z':
        return copyMatrix(gl::turn(0, 1, c, s), out);
    default:
        copyMatrix(gl::IDENTITY, out);
    }
}

void vn_matrixGlRot(float angle, char axis, float out[4][4])
{
    vn_matrixGlRotDeg(angle / 10, axis, out);
}

// ---- Projections

void VN_matrixGlOrtho2(float left, float right, float bottom, float top, float out[4][4])
{
    // With these limits z is only negated: its scale is -2 / 2 = -1 and its offset 0.
    VN_matrixGlOrtho(left, right, bottom, top, /*zNear=*/-1, /*zFar=*/1, out);
}

void VN_matrixGlOrtho(float left, float right, float bottom, float top, float zNear, float zFar,
                      float out[4][4])
{
    gl::Matrix m = gl::IDENTITY;
    const float low[] = {left, bottom, zNear}, high[] = {right, top, zFar};
    // Maps each range to -1 .. 1. Left 0 and right 4 give the scale 0.5 and the offset -1, so 0
    // goes to -1 and 4 to 1. The z scale is negative because zNear and zFar are distances along
    // -z.
    for (int axis = 0; axis < 3; axis++) {
        const float extent = high[axis] - low[axis];
        // The negated test also catches NaN, and reversed limits fail it with a negative extent.
        // One bad axis drops the whole matrix, with the axes already filled in.
        if (!(extent >= LEAST))
            return copyMatrix(gl::IDENTITY, out);
        m.m[axis][axis] = (axis == 2 ? -2 : 2) / extent;
        m.m[3][axis] = -(high[axis] + low[axis]) / extent;
    }
    copyMatrix(m, out);
}

void vn_matrixGlWindow(float left, float right, float bottom, float top, float zNear, float zFar,
                       float out[4][4])
{
    const bool open = right - left >= LEAST && top - bottom >= LEAST && zFar - zNear >= LEAST;
    copyMatrix(open ? gl::frustum(left, right, bottom, top, zNear, zFar) : gl::IDENTITY, out);
}

void VN_matrixGlPerspective(float fovy, float aspect, float zNear, float zFar, float out[4][4])
{
    const float slope = static_cast<float>(std::tan(fovy * TENTH / 2));
    if (!(aspect >= LEAST && slope >= LEAST && zFar - zNear >= LEAST))
        return copyMatrix(gl::IDENTITY, out);

    // The unit window supplies the depth terms; only the x and y scales are replaced. With fovy
    // 900 the slope is 1 and so is the y scale; aspect 2 then makes the x scale 0.5.
    gl::Matrix m = gl::frustum(-1, 1, -1, 1, zNear, zFar);
    m.m[1][1] = 1 / slope;
    m.m[0][0] = m.m[1][1] / aspect;
    copyMatrix(m, out);
}

// ---- Viewing

// The azimuth is applied to a point first, the distance last.
void VN_matrixGlPolarview(float distance, float azimuth, float incidence, float twist, float out[4][4])
{
    // `out` and `sum` take turns as operand and result, so that no product is written over its own
    // operand. The third product ends in `sum`, hence the copy.
    float step[4][4], sum[4][4];
    vn_matrixGlRot(-azimuth, 'z', out);
    vn_matrixGlRot(-incidence, 'x', step);
    VN_matrixMultiply(out, step, sum);
    vn_matrixGlRot(-twist, 'z', step);
    VN_matrixMultiply(sum, step, out);
    vn_matrixGlTranslate(0, 0, -distance, step);
    VN_matrixMultiply(out, step, sum);
    VN_matrixCopy(sum, out);
}

void VN_matrixGlLookat(float ex, float ey, float ez, float rx, float ry, float rz, float twist,
                       float out[4][4])
{
    copyMatrix(gl::viewing(ex, ey, ez, rx, ry, rz, twist * TENTH), out);
}

// ---- Stereo

struct Bounds {
    float left, right, bottom, top;
};

// The aspect scales the opening as an angle, not its tangent, so that new pictures match those already made.
static Bounds stereoFrustum(float fovy, float aspect, float zNear, float convergence, float offset)
{
    const float high = static_cast<float>(std::tan(fovy * TENTH / 2)) * zNear;
    // With fovy 600 and aspect 1.5 the half angles are 30 degrees upward and 45 sideways, so
    // `wide` equals zNear.
    const float wide = static_cast<float>(std::tan(fovy * aspect * TENTH / 2)) * zNear;
    // By similar triangles: offset 0.1, convergence 10 and zNear 1 shift the window by 0.01. The
    // callers also move the scene by -offset, so a point straight ahead at the distance
    // `convergence` falls on the window's centre for either eye.
    const float shift = convergence < LEAST ? 0 : offset / convergence * zNear;
    return {-wide - shift, wide - shift, -high, high};
}

void VN_stereoPerspective(float fovy, float aspect, float zNear, float zFar, float convergence, float offset)
{
    const Bounds b = stereoFrustum(fovy, aspect, zNear, convergence, offset);
    gl::window(b.left, b.right, b.bottom, b.top, zNear, zFar);
    // Must follow gl::window, which replaces the matrix. The translation then acts on points
    // before the projection does, like the left factor `aside` below.
    gl::translate(-offset, 0, 0);
}

void VN_matrixStereoPerspective(float fovy, float aspect, float zNear, float zFar, float convergence,
                                float offset, float out[4][4])
{
    const Bounds b = stereoFrustum(fovy, aspect, zNear, convergence, offset);
    float projection[4][4], aside[4][4];
    vn_matrixGlWindow(b.left, b.right, b.bottom, b.top, zNear, zFar, projection);
    vn_matrixGlTranslate(-offset, 0, 0, aside);
    VN_matrixMultiply(aside, projection, out);
}

// ---- Viewports

static float normalized(float value, float low, float high)
{
    // Subtracts the middle and divides by half the range: 75 in 0 .. 100 gives (75 - 50) / 50 =
    // 0.5.
    return static_cast<float>((value - (double(low) + high) / 2) / ((double(high) - low) / 2));
}

// The inverse of normalized(): 0.5 in 0 .. 100 gives 75.
static float placed(float value, float low, float high)
{
    return static_cast<float>(value * ((double(high) - low) / 2) + (double(low) + high) / 2);
}

void VN_viewportToNormalized2D(float x, float y, const float viewport[4], float *outX, float *outY)
{
    *outX = normalized(x, viewport[0], viewport[1]);
    *outY = normalized(y, viewport[2], viewport[3]);
}

void VN_viewportToNormalized(float x, float y, float z, const float viewport[4], float zMin, float zMax,
                             VN_Vector *out)
{
    VN_viewportToNormalized2D(x, y, viewport, &out->x, &out->y);
    out->z = normalized(z, zMin, zMax);
}

void VN_normalizedToViewport2D(float inX, float inY, const float viewport[4], float *x, float *y)
{
    *x = placed(inX, viewport[0], viewport[1]);
    *y = placed(inY, viewport[2], viewport[3]);
}

void VN_normalizedToViewport(const VN_Vector *in, const float viewport[4], float zMin, float zMax, float *x,
                             float *y, float *z)
{
    VN_normalizedToViewport2D(in->x, in->y, viewport, x, y);
    *z = placed(in->z, zMin, zMax);
}
