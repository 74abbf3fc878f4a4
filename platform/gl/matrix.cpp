/*
 * Changes the matrices, viewport and clip box that later drawing in the current window reads.
 * Calls that change state first hand themselves to recorded<>() and do nothing more if it returns
 * true; the queries log themselves and answer at once. Modelling calls multiply onto the top of
 * the stack, while projections replace a matrix that window->viewing chooses. Without a window the
 * changes are dropped, and the queries give 0 or the identity.
 */
#include "platform/gl/matrix.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/gl/call.h"

// The matrix stack, projections and viewports.
namespace gl
{

void mmode(int mode)
{
    if (recorded<mmode>(__func__, mode))
        return;
    const LockedWindow window;
    if (!window)
        return;
    if (mode != MSINGLE && mode != MVIEWING && mode != MTEXTURE)
        return wrongUse("unknown matrix mode");

    // Programs multiply the view onto the stack without loading a matrix first, so the top has to be the identity.
    if (mode == MVIEWING && !window->viewing)
        window->stack.back() = IDENTITY;
    // MTEXTURE leaves `viewing` as it is, so that going from MVIEWING to MTEXTURE and back doesn't
    // reset the top of the stack a second time.
    if (mode != MTEXTURE)
        window->viewing = mode == MVIEWING;
    window->matrixMode = mode;
}

int getmmode()
{
    logCall(__func__);
    const LockedWindow window;
    return window ? window->matrixMode : 0;
}

void pushmatrix()
{
    if (recorded<pushmatrix>(__func__))
        return;
    const LockedWindow window;
    if (!window)
        return;
    if (window->stack.size() >= 100000)
        return wrongUse("matrices are pushed and never popped");
    window->stack.push_back(window->stack.back());
}

void popmatrix()
{
    if (recorded<popmatrix>(__func__))
        return;
    const LockedWindow window;
    if (!window)
        return;
    // The last matrix stays, because back() is read without a check for an empty stack.
    if (window->stack.size() == 1)
        return wrongUse("popmatrix without a pushmatrix");
    window->stack.pop_back();
}

static Matrix matrixOf(const float matrix[4][4])
{
    Matrix copy;
    // The size comes from the copy: the parameter is a pointer despite its brackets, and its own
    // size would be that of a pointer.
    std::memcpy(copy.m, matrix, sizeof copy.m);
    return copy;
}

void loadmatrix(const float matrix[4][4])
{
    if (recorded<loadmatrix>(__func__, MatrixValues{matrixOf(matrix)}))
        return;
    if (const LockedWindow window; window)
        window->top() = matrixOf(matrix);
}

void getmatrix(float matrix[4][4])
{
    logCall(__func__);
    const LockedWindow window;
    const Matrix top = window ? window->top() : IDENTITY;
    std::memcpy(matrix, top.m, sizeof top.m);
}

// Points are row vectors, so the new matrix goes in front and acts on them before what is already
// there. After translate(1, 0, 0) and scale(2, 2, 2), a point at x = 3 is scaled to 6 and then
// moved to 7.
static void premultiply(const Matrix &matrix)
{
    if (const LockedWindow window; window)
        window->top() = matrix * window->top();
}

void multmatrix(const float matrix[4][4])
{
    if (!recorded<multmatrix>(__func__, MatrixValues{matrixOf(matrix)}))
        premultiply(matrixOf(matrix));
}

void translate(float x, float y, float z)
{
    if (!recorded<translate>(__func__, x, y, z))
        premultiply(translation(x, y, z));
}

void scale(float x, float y, float z)
{
    if (recorded<scale>(__func__, x, y, z))
        return;
    Matrix m = IDENTITY;
    m.m[0][0] = x;
    m.m[1][1] = y;
    m.m[2][2] = z;
    premultiply(m);
}

static constexpr double DEGREE = 3.14159265358979323846 / 180;

void rot(float degrees, char axis)
{
    if (recorded<rot>(__func__, degrees, axis))
        return;
    const double c = std::cos(degrees * DEGREE), s = std::sin(degrees * DEGREE);
    // The axes follow in a cycle, y to z, z to x and x to y, so that a positive angle turns the
    // same way round about each of them.
    if (axis == 'x' || axis == 'X')
        premultiply(turn(1, 2, c, s));
    else if (axis == 'y' || axis == 'Y')
        premultiply(turn(2, 0, c, s));
    else if (axis == 'z' || axis == 'Z')
        premultiply(turn(0, 1, c, s));
    else
        wrongUse("rotation about an unknown axis");
}

void lookat(float ex, float ey, float ez, float ax, float ay, float az, int twist)
{
    // The twist is in tenths of a degree: 900 becomes 900 * DEGREE / 10, a quarter turn in
    // radians.
    if (!recorded<lookat>(__func__, ex, ey, ez, ax, ay, az, twist))
        premultiply(viewing(ex, ey, ez, ax, ay, az, twist * DEGREE / 10));
}

// ---- Projections ----

static void setProjection(const Matrix &matrix)
{
    // While viewing, the projection has a matrix of its own beside the stack. Otherwise it takes
    // the place of the stack's top, and what was there is lost.
    if (const LockedWindow window; window)
        (window->viewing ? window->projection : window->stack.back()) = matrix;
}

// Maps low..high to -1..1 along an axis. If the extent is 0, the whole matrix becomes the identity.
static bool fitAxis(Matrix &m, int axis, float low, float high, float sign)
{
    const float extent = high - low;
    // Written as a negation so that NaN is refused too, as when both ends are infinite.
    if (!(std::fabs(extent) > 0)) {
        wrongUse("a projection without extent");
        m = IDENTITY;
        return false;
    }
    // For 0..200 the factor is 0.01 and the offset -1, so that 0 goes to -1, 100 to 0 and 200 to
    // 1.
    m.m[axis][axis] = sign * 2 / extent;
    m.m[3][axis] = -(high + low) / extent;
    return true;
}

void ortho2(float left, float right, float bottom, float top)
{
    if (recorded<ortho2>(__func__, left, right, bottom, top))
        return;
    Matrix m = IDENTITY;
    // The same depth terms as ortho() gets from zNear = -1 and zFar = 1.
    m.m[2][2] = -1;
    // The second axis is fitted only after the first succeeded; otherwise it would write into the
    // identity that stands for a wrong use.
    if (fitAxis(m, /*axis=*/0, left, right, /*sign=*/1))
        fitAxis(m, /*axis=*/1, bottom, top, /*sign=*/1);
    setProjection(m);
}

void ortho(float left, float right, float bottom, float top, float zNear, float zFar)
{
    if (recorded<ortho>(__func__, left, right, bottom, top, zNear, zFar))
        return;
    Matrix m = IDENTITY;
    if (fitAxis(m, /*axis=*/0, left, right, /*sign=*/1) && fitAxis(m, /*axis=*/1, bottom, top, /*sign=*/1))
        fitAxis(m, /*axis=*/2, zNear, zFar, /*sign=*/-1);
    setProjection(m);
}

static Matrix checkedFrustum(float left, float right, float bottom, float top, float zNear, float zFar)
{
    if (left != right && bottom != top && zNear != zFar)
        return frustum(left, right, bottom, top, zNear, zFar);
    wrongUse("a projection without extent");
    return IDENTITY;
}

void window(float left, float right, float bottom, float top, float zNear, float zFar)
{
    if (!recorded<window>(__func__, left, right, bottom, top, zNear, zFar))
        setProjection(checkedFrustum(left, right, bottom, top, zNear, zFar));
}

void perspective(int fovy, float aspect, float zNear, float zFar)
{
    if (recorded<perspective>(__func__, fovy, aspect, zNear, zFar))
        return;
    // The angle is in tenths of a degree, and half of it counts: 900 gives 45 degrees and a slope
    // of 1.
    const double slope = std::tan(fovy * DEGREE / 20);
    Matrix m = checkedFrustum(-1, 1, -1, 1, zNear, zFar);
    if (!(slope > 0 && aspect > 0)) {
        wrongUse("a projection without extent");
        m = IDENTITY;
    } else if (m.m[3][3] == 0) { // not the identity, which checkedFrustum() returns after a wrong use
        // Only the depth terms of the frustum are wanted; its scales of x and y are replaced. A
        // slope of 1 and an aspect of 2 give 1 for y and 0.5 for x.
        m.m[1][1] = static_cast<float>(1 / slope);
        m.m[0][0] = static_cast<float>(1 / slope / aspect);
    }
    setProjection(m);
}

// ---- Viewports ----

static Box boxOf(int left, int right, int bottom, int top)
{
    // Keeps the corners within what a short holds, as storeBox() narrows them, and keeps widths
    // far from overflow.
    static constexpr int LIMIT = 30000;
    const auto limited = [](int v) { return std::clamp(v, -LIMIT, LIMIT); };
    return {limited(left), limited(right), limited(bottom), limited(top)};
}

// Sets the clip box as well, so a scrmask() has to come after the viewport() it is meant to
// narrow.
void viewport(int left, int right, int bottom, int top)
{
    if (recorded<viewport>(__func__, left, right, bottom, top))
        return;
    // RestyledWindow also marks what was prepared for drawing as stale.
    if (const RestyledWindow window; window)
        window->viewport = window->clip = boxOf(left, right, bottom, top);
}

static void storeBox(const Box &box, short *left, short *right, short *bottom, short *top)
{
    *left = static_cast<short>(box.left);
    *right = static_cast<short>(box.right);
    *bottom = static_cast<short>(box.bottom);
    *top = static_cast<short>(box.top);
}

void getviewport(short *left, short *right, short *bottom, short *top)
{
    logCall(__func__);
    const LockedWindow window;
    storeBox(window ? window->viewport : Box{0, 0, 0, 0}, left, right, bottom, top);
}

void pushviewport()
{
    if (recorded<pushviewport>(__func__))
        return;
    const LockedWindow window;
    if (!window)
        return;
    if (window->viewports.size() >= 100000)
        return wrongUse("viewports are pushed and never popped");
    // Both boxes are saved, because a viewport() in between overwrites the clip box too.
    window->viewports.emplace_back(window->viewport, window->clip);
}

void popviewport()
{
    if (recorded<popviewport>(__func__))
        return;
    const RestyledWindow window;
    if (!window)
        return;
    if (window->viewports.empty())
        return wrongUse("popviewport without a pushviewport");
    std::tie(window->viewport, window->clip) = window->viewports.back();
    window->viewports.pop_back();
}

void scrmask(int left, int right, int bottom, int top)
{
    if (recorded<scrmask>(__func__, left, right, bottom, top))
        return;
    if (const RestyledWindow window; window)
        window->clip = boxOf(left, right, bottom, top);
}

void getscrmask(short *left, short *right, short *bottom, short *top)
{
    logCall(__func__);
    const LockedWindow window;
    storeBox(window ? window->clip : Box{0, 0, 0, 0}, left, right, bottom, top);
}

} // namespace gl
