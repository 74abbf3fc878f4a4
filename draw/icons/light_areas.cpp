// The outlines of area lights

#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/model/graflist/colour.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"
#include "draw/colours.h"
#include "draw/icons.h"
#include "platform/gl/gl.h"

// Draws an area light's outline: four edges for a rectangle, three circles for a sphere, one
// circle for a disk. vn_drawLightArea chooses by areaType and restores matrix and colour
// afterwards, so the drawers may move the matrix freely. The meaning of areaShape depends on the
// type: corners of three floats each, or a radius at index 0 for a sphere and at index 3 for a
// disk.
static void drawRectangle(light *source)
{
    VN_setAreaRect(source);
    for (int corner = 0; corner < 4; ++corner) {
        gl::bgnline();
        gl::v3f(source->areaShape + 3 * corner);
        gl::v3f(source->areaShape + 3 * ((corner + 1) % 4));
        gl::endline();
    }
}

static void drawSphere(const light *source)
{
    const float radius = source->areaShape[0];
    gl::translate(source->position.x, source->position.y, source->position.z);
    gl::circ(0, 0, radius);
    // Both turns together make 90 degrees, so the three circles lie at right angles to each other.
    gl::rot(45, 'y');
    gl::rot(45, 'y');
    gl::circ(0, 0, radius);
    gl::rot(90, 'x');
    gl::circ(0, 0, radius);
}

static void drawDisk(light *source)
{
    VN_setAreaDisk(source);
    if (vn_areaFollowsSpot(source)) {
        float spot[4][4];
        vn_lightPlacementMatrix(source, spot);
        gl::multmatrix(spot);
    } else {
        gl::translate(source->position.x, source->position.y, source->position.z);
    }

    VN_Vector angles = {};
    VN_matrixExtractXyzRotation(source->areaMatrix, &angles);
    constexpr float degreesPerRadian = 57.29577951308232f;
    // gl::rot takes degrees: 1.5708 radians become 90.
    angles = angles * degreesPerRadian;
    // The last call acts first on the circle, so it turns about X, then Y, then Z.
    gl::rot(angles.z, 'z');
    gl::rot(angles.y, 'y');
    gl::rot(angles.x, 'x');
    gl::circ(0, 0, source->areaShape[3]);
}

void vn_drawLightArea(light *source)
{
    if (!source->area || source->areaType == VN_AREA_NOT_CHOSEN)
        return;

    const int colour = gl::getcolor();
    if (source->areaSelected)
        VN_winColour(VN_select2WM);
    gl::pushmatrix();
    switch (source->areaType) {
    case VN_AREA_RECTANGLE:
        drawRectangle(source);
        break;
    case VN_AREA_SPHERE:
        drawSphere(source);
        break;
    case VN_AREA_DISK:
        drawDisk(source);
        break;
    }
    gl::popmatrix();
    VN_winColour(colour);
}
