// Markers in the present coordinates: axes at a centre, a null object, a box.

#include "core/model/graflist/colour.h"
#include "core/system/vector.h"
#include "draw/colours.h"
#include "draw/icons.h"
#include "draw/planes.h"
#include "draw/scene_parts.h"
#include "platform/gl/gl.h"

// Draws coloured axes with arrow heads, the corner of a cube, a cross and a box as lines under the
// present matrix. Pointers to members let one loop in drawAxes serve all three axes: onAxes sets
// one coordinate along the axis and one beside it. Drawing axes changes the present colour and
// doesn't restore it, so callers that need the old colour must save it.
static VN_Vector onAxes(float VN_Vector::*axis, float along, float VN_Vector::*side, float aside)
{
    VN_Vector point = {0, 0, 0};
    point.*axis = along;
    point.*side = aside;
    return point;
}

static void drawPolyline(std::initializer_list<VN_Vector> points)
{
    gl::bgnline();
    for (const VN_Vector &point : points)
        gl::v3f(&point.x);
    gl::endline();
}

static void drawAxes(float length)
{
    constexpr float barb = 0.1f;
    const struct {
        int32_t colour;
        float VN_Vector::*axis, VN_Vector::*side, VN_Vector::*otherSide;
    } axes[] = {{VN_select2WM, &VN_Vector::x, &VN_Vector::y, &VN_Vector::z},
                {VN_select3WM, &VN_Vector::y, &VN_Vector::x, &VN_Vector::z},
                {VN_select1WM, &VN_Vector::z, &VN_Vector::y, &VN_Vector::x}};
    for (const auto &[colour, axis, side, otherSide] : axes) {
        const VN_Vector tip = onAxes(axis, length, side, /*aside=*/0);
        VN_winColour(colour);
        drawPolyline({VN_origin, tip});
        // Two strokes through the tip, in planes at right angles. For length 1 the barbs start at
        // 0.9 along the axis and 0.1 to either side.
        for (float VN_Vector::*each : {side, otherSide})
            drawPolyline(
                {onAxes(axis, length - barb, each, barb), tip, onAxes(axis, length - barb, each, -barb)});
    }
}

void VN_drawCenter()
{
    drawAxes(1);
}

// Has the corner of a cube, to differ from the centre of the whole model
void VN_drawPolyCenter()
{
    constexpr float s = 0.25f;
    drawAxes(0.75f);
    VN_winColour(VN_select4WM);
    drawPolyline({{s, 0, 0}, {s, s, 0}, {0, s, 0}, {0, s, s}, {0, 0, s}, {s, 0, s}, {s, 0, 0}});
}

void VN_drawNullObj(int withCentre)
{
    vn_drawUnitCross();
    if (!withCentre)
        return;

    // Must be made before the axes are drawn and lives until the function returns.
    const vn_KeepPlanes kept;
    VN_drawCenter();
}

void VN_drawBox(const VN_Vector *min, const VN_Vector *max)
{
    const VN_Vector &a = *min, &b = *max;
    // Two closed faces give eight edges, and the loops below add the four along X, so none is
    // drawn twice.
    for (const float x : {a.x, b.x})
        drawPolyline({{x, a.y, a.z}, {x, a.y, b.z}, {x, b.y, b.z}, {x, b.y, a.z}, {x, a.y, a.z}});
    for (const float y : {a.y, b.y})
        for (const float z : {a.z, b.z})
            drawPolyline({{a.x, y, z}, {b.x, y, z}});
}
