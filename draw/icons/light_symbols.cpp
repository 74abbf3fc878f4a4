// Icons of lights, drawn as lines in the present colour

#include <math.h>

#include "core/matter/light.h"
#include "core/system/vector_operators.h"
#include "draw/icons.h"
#include "platform/gl/gl.h"

using namespace gl;

static void line(VN_Vector from, VN_Vector to)
{
    move(from.x, from.y, from.z);
    draw(to.x, to.y, to.z);
}

// Four meridians about the Y axis, the equator and two parallels. The present matrix stays turned.
static void drawGlobe()
{
    circ(0, 0, 1);
    for (int i = 0; i < 3; ++i) {
        rot(45, 'y');
        circ(0, 0, 1);
    }

    rot(90, 'x');
    circ(0, 0, 1);
    for (float step : {-0.5f, 1.0f}) {
        translate(0, 0, step);
        circ(0, 0, 0.8660254f); // the radius of the unit sphere at half its height
    }
}

// A line from the origin towards the light. The arrow head is at the origin, since the light has only a direction.
void VN_drawInfLight(light *lig)
{
    const VN_Vector position = lig->position, tip = position * 0.2f;

    pushmatrix();
    line({0, 0, 0}, position);

    VN_Vector corners[3] = {tip, tip, tip};
    corners[0].x += position.x >= 0 ? 0.2f : -0.2f;
    corners[1].y += position.y >= 0 ? 0.2f : -0.2f;
    corners[2].z += position.z >= 0 ? 0.2f : -0.2f;
    for (const VN_Vector &corner : corners)
        line({0, 0, 0}, corner);
    for (const VN_Vector &corner : corners)
        line(corner, tip);

    translate(position.x, position.y, position.z);
    scale(0.5f, 0.5f, 0.5f);
    drawGlobe();
    popmatrix();
}

static void drawRays()
{
    for (const VN_Vector &axis : {VN_zAxis, VN_yAxis, VN_xAxis, -VN_zAxis, -VN_yAxis, -VN_xAxis})
        line(axis, axis * 1.5f);
}

void VN_drawSun(light *lig)
{
    pushmatrix();
    translate(lig->position.x, lig->position.y, lig->position.z);

    pushmatrix();
    drawRays();
    for (char axis : {'y', 'x', 'x', 'y'}) {
        rot(45, axis);
        drawRays();
    }
    popmatrix();

    drawGlobe();
    popmatrix();
}
