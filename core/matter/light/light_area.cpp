// The shape of an area light in the world, and its outline in the views

#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/model/graflist/colour.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"
#include "platform/gl/gl.h"

static bool followsSpot(const light *lig)
{
    return lig->type == VN_LIGHT_SPOT && lig->areaRelative;
}

// A point of the area's own plane, in the world.
static VN_Vector place(const light *lig, VN_Vector point)
{
    VN_vectorMultiplyMatrix(&point, lig->areaMatrix, &point, 1);
    if (!followsSpot(lig))
        return point + lig->position;

    float spot[4][4];
    vn_lightPlacementMatrix(lig, spot);
    VN_vectorMultiplyMatrix(&point, spot, &point, 1);
    return point;
}

void VN_setAreaRect(light *lig)
{
    const float x = lig->areaScaling.x, y = lig->areaScaling.y;
    float *to = lig->areaShape;
    for (const VN_Vector &corner : {VN_Vector{-x, -y, 0}, {-x, y, 0}, {x, y, 0}, {x, -y, 0}}) {
        const VN_Vector placed = place(lig, corner);
        *to++ = placed.x;
        *to++ = placed.y;
        *to++ = placed.z;
    }
}

void VN_setAreaDisk(light *lig)
{
    const VN_Vector axis = place(lig, {0, 0, -1}) - place(lig, {0, 0, 0});
    lig->areaShape[0] = axis.x;
    lig->areaShape[1] = axis.y;
    lig->areaShape[2] = axis.z;
}

// --- outlines

namespace
{
// Its own frame and colour, for a while.
class Outline
{
  public:
    explicit Outline(const light *lig) : colour(gl::getcolor())
    {
        if (lig->areaSelected)
            VN_winColour(VN_select2WM);
        gl::pushmatrix();
    }
    ~Outline()
    {
        gl::popmatrix();
        VN_winColour(colour);
    }
    Outline(const Outline &) = delete;
    Outline &operator=(const Outline &) = delete;

  private:
    int colour;
};
} // namespace

void vn_drawAreaRect(light *lig)
{
    VN_setAreaRect(lig);
    const Outline outline(lig);
    for (int corner = 0; corner < 4; ++corner) {
        gl::bgnline();
        gl::v3f(lig->areaShape + 3 * corner);
        gl::v3f(lig->areaShape + 3 * ((corner + 1) % 4));
        gl::endline();
    }
}

void vn_drawAreaSphere(light *lig)
{
    const Outline outline(lig);
    const float radius = lig->areaShape[0];
    gl::translate(lig->position.x, lig->position.y, lig->position.z);
    gl::circ(0, 0, radius);
    gl::rot(45, 'y');
    gl::rot(45, 'y');
    gl::circ(0, 0, radius);
    gl::rot(90, 'x');
    gl::circ(0, 0, radius);
}

void vn_drawAreaDisk(light *lig)
{
    VN_setAreaDisk(lig);
    const Outline outline(lig);
    if (followsSpot(lig)) {
        float spot[4][4];
        vn_lightPlacementMatrix(lig, spot);
        gl::multmatrix(spot);
    } else {
        gl::translate(lig->position.x, lig->position.y, lig->position.z);
    }

    VN_Vector angles = {};
    VN_matrixExtractXyzRotation(lig->areaMatrix, &angles);
    angles = angles * 57.29577951308232f;
    gl::rot(angles.z, 'z');
    gl::rot(angles.y, 'y');
    gl::rot(angles.x, 'x');
    gl::circ(0, 0, lig->areaShape[3]);
}
