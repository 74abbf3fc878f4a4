// Tests a sphere against another sphere, a plane or a box.

#include <math.h>

#include "core/kinematics/dynamics/contact.h"
#include "core/system/vector_operators.h"

// Treats the moving shape as a sphere whose centre is given in the axes of the obstacle. The three
// contact tests return 1 or 0 and don't depend on each other. Each writes an offset from the
// centre to a point on the sphere's surface, towards the obstacle, and angles that are zero for
// contact from straight above. The box test first sorts the centre into a position per axis, then
// tries faces before edges and corners. The last function clips a segment to a box instead and
// shares no state with the tests.
static constexpr float HALF_TURN = float(M_PI), QUARTER_TURN = float(M_PI / 2);

int vn_dynaSphereSphereContact(VN_Vector centre, float radius, float otherRadius, VN_Vector *offset,
                               VN_Vector *angles)
{
    *offset = *angles = {};
    const float distance = length(centre);
    // Spheres that only just touch don't count, unlike in the plane and box tests. The negated
    // form also rejects a NaN distance.
    if (!(distance < radius + otherRadius))
        return 0;

    // If both centres are equal, there is no direction between them, and the sphere is pushed up.
    const VN_Vector direction = double(distance) > 0.0001 ? centre * (1 / distance) : VN_Vector{0, 1, 0};
    *offset = direction * -radius;
    *angles = {0, atan2f(direction.z, direction.x), -atan2f(direction.x, direction.y)};
    return 1;
}

// Only the height matters, as the plane has no borders. The offset and angles are written even
// when 0 is returned.
int vn_dynaSpherePlaneContact(VN_Vector centre, float radius, VN_Vector top, VN_Vector *offset,
                              VN_Vector *angles)
{
    *offset = {0, -radius, 0};
    *angles = {};
    return centre.y - radius <= top.y;
}

namespace
{
// The position of a sphere along one axis of a box
struct AxisPosition {
    float face = 0; // position of the nearer face
    int sign = 0;   // direction of that face's normal; 0: the sphere doesn't reach it
    bool within;    // the centre is between both faces
};
} // namespace

// The sign of the centre chooses the face, so the origin must lie between min and max. With faces
// at -1 and 1, a centre at 1.2 and a radius of 0.5, 1.2 - 0.5 <= 1 gives face 1 and sign 1, but
// not within.
static AxisPosition positionOn(float centre, float radius, float min, float max)
{
    AxisPosition position;
    position.within = min <= centre && centre <= max;
    if (centre > 0 && centre - radius <= max) {
        position.face = max;
        position.sign = 1;
    } else if (centre <= 0 && min <= centre + radius) {
        position.face = min;
        position.sign = -1;
    }
    return position;
}

int vn_dynaSphereBoxContact(VN_Vector centre, float radius, VN_Vector min, VN_Vector max, VN_Vector *offset,
                            VN_Vector *angles)
{
    *offset = *angles = {};
    const AxisPosition x = positionOn(centre.x, radius, min.x, max.x),
                       y = positionOn(centre.y, radius, min.y, max.y),
                       z = positionOn(centre.z, radius, min.z, max.z);

    // Contact with a face
    if (x.sign && y.within && z.within) {
        *offset = {float(-x.sign) * radius, 0, 0};
        *angles = {0, 0, float(-x.sign) * QUARTER_TURN};
        return 1;
    }
    // Reached only if the x face didn't match: a centre inside the box on all axes is given to x.
    if (y.sign && x.within && z.within) {
        *offset = {0, float(-y.sign) * radius, 0};
        *angles = {0, 0, y.sign > 0 ? 0 : HALF_TURN};
        return 1;
    }
    if (z.sign && x.within && y.within) {
        *offset = {0, 0, float(-z.sign) * radius};
        *angles = {float(z.sign) * QUARTER_TURN, 0, 0};
        return 1;
    }

    // Contact with an edge or a corner
    VN_Vector gap = centre - VN_Vector{x.face, y.face, z.face}, turn;
    // The face tests have failed, so the centre is outside on both x and y. The gap along the edge
    // is dropped because the nearest point of the edge is level with the centre.
    if (x.sign && y.sign && z.within) {
        gap.z = 0;
        turn = {0, 0, -atan2f(gap.x, gap.y)};
    } else if (y.sign && z.sign && x.within) {
        gap.x = 0;
        turn = {atan2f(gap.z, gap.y), 0, 0};
    } else if (x.sign && z.sign && y.within) {
        gap.y = 0;
        turn = {float(z.sign) * QUARTER_TURN, 0, -atan2f(gap.z, gap.x)};
    } else if (x.sign && y.sign && z.sign) {
        turn = {0, -atan2f(gap.x, gap.z), -atan2f(gap.x, gap.y)};
    } else {
        return 0;
    }
    // Reaching both faces isn't enough near an edge: with a radius of 0.5 and a centre 0.4 beyond
    // each, the distance is about 0.57, so there is no contact.
    const float distance = length(gap);
    if (distance > radius)
        return 0;
    *offset = (double(distance) > 0.0001 ? gap * (1 / distance) : gap) * -radius;
    *angles = turn;
    return 1;
}

// The Liang-Barsky algorithm
int vn_dynaClipSegmentToBox(VN_Vector start, VN_Vector end, VN_Vector min, VN_Vector max, VN_Vector *entry,
                            VN_Vector *exit, VN_Vector *normal)
{
    *entry = start;
    *exit = end;
    *normal = {};
    const VN_Vector offset = end - start;
    // The part still inside, as fractions of the segment. From -2 to 2 on an axis with faces at -1
    // and 1, it shrinks to 0.25 and 0.75.
    float first = 0, last = 1;
    for (int axis = 0; axis < 3; ++axis) {
        // Relies on x, y and z being adjacent floats.
        const float along = (&offset.x)[axis], from = (&start.x)[axis];
        const struct {
            float denominator, numerator; // of the crossing's parameter; denominator above 0: enters the box
        } planes[] = {{along, (&min.x)[axis] - from}, {-along, from - (&max.x)[axis]}};
        for (const auto &[denominator, numerator] : planes) {
            const float crossing = denominator != 0 ? numerator / denominator : 0;
            // Checking before narrowing keeps first <= last. A segment parallel to a face is
            // rejected only if it lies outside it. The entry and exit then still hold the whole
            // segment.
            if ((denominator > 0 && crossing > last) || (denominator < 0 && crossing < first) ||
                (denominator == 0 && numerator > 0))
                return VN_CLIPPED_NONE;
            if (denominator > 0)
                first = fmaxf(first, crossing);
            else if (denominator < 0)
                last = fminf(last, crossing);
        }
    }

    // Measured as a share of the segment, not as a length.
    const vn_ClippedPart part = double(last) - first < 0.08 ? VN_CLIPPED_SHORT : VN_CLIPPED_LONG;
    if (last < 1)
        *exit = start + offset * last;
    if (first > 0)
        *entry = start + offset * first;
    // A short part in the second half shrinks to its exit point.
    if (part == VN_CLIPPED_SHORT && first > 0.5f)
        *entry = *exit;
    return part;
}
