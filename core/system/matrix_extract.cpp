#include "core/system/matrix.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/system/manipulation.h"
#include "core/system/vector.h"
#include "core/system/vector_operators.h"

using std::numbers::pi;

namespace
{
// Accepts sines slightly beyond 1, which rounding can leave in a matrix.
double arcSine(double sine)
{
    return std::asin(std::clamp(sine, -1.0, 1.0));
}

// The angle for a sine and a cosine that have a common positive factor. That factor is the cosine of the middle angle.
// Dividing by it first would lose the angle where it is near 0. The result for a half turn is positive, also for -0.
double angleOf(double sine, double cosine)
{
    return sine == 0.0 && cosine < 0.0 ? pi : std::atan2(sine, cosine);
}

// Adds whole turns until the angle lies between from and from + 2 pi.
double wrappedFrom(double angle, double from)
{
    return angle - std::floor((angle - from) / (2.0 * pi)) * 2.0 * pi;
}

// Adds whole turns until the angle is as near as possible to another one. Of two half turns it takes the positive one.
double wrappedNear(double angle, double other)
{
    return angle - std::ceil((angle - other - pi) / (2.0 * pi)) * 2.0 * pi;
}

// The other angle from -pi to pi that has the same sine
double otherArc(double angle)
{
    return angle >= 0.0 ? pi - angle : -pi - angle;
}

// The distance between two angles, from 0 to pi
double angleDistance(double a, double b)
{
    const double d = std::fabs(wrappedFrom(a, 0.0) - wrappedFrom(b, 0.0));
    return std::min(d, 2.0 * pi - d);
}

double xzDistance(VN_Dvector a, VN_Dvector b)
{
    return angleDistance(a.x, b.x) + angleDistance(a.z, b.z);
}

double angleDistance(VN_Dvector a, VN_Dvector b)
{
    return xzDistance(a, b) + angleDistance(a.y, b.y);
}

// Every rotation has two triples of angles. This gives the one with this Y angle.
VN_Dvector anglesForY(const float m[4][4], double y)
{
    const double sign = std::cos(y) < 0.0 ? -1.0 : 1.0;
    return {angleOf(sign * m[1][2], sign * m[2][2]), y, angleOf(sign * m[0][1], sign * m[0][0])};
}

// With Y at a quarter turn, X and Z turn about the same axis, and the matrix only determines their sum or difference.
// The change since the former angles is divided evenly between both.
VN_Dvector lockedAngles(const float m[4][4], double y, VN_Dvector former)
{
    const double sign = y > 0.0 ? 1.0 : -1.0;
    const double matrixAngle = angleOf(sign * m[1][0], m[1][1]);
    const double change = (matrixAngle - (former.x - sign * former.z)) / 2.0;
    const double x = former.x + change;
    const double z = former.z - sign * change;

    const double otherY = otherArc(y);
    const VN_Dvector one = {wrappedFrom(x, 0.0), y, wrappedFrom(z, 0.0)};
    const VN_Dvector two = {wrappedFrom(x + pi, 0.0), otherY, wrappedFrom(z + pi, 0.0)};

    VN_Dvector best = xzDistance(former, one) < xzDistance(former, two) ? one : two;
    best.y = angleDistance(former.y, y) < angleDistance(former.y, otherY) ? y : otherY;
    return best;
}
} // namespace

void VN_matrixExtractXyzRotation(const float m[4][4], VN_Vector *angles)
{
    const VN_Dvector given = toDouble(*angles);
    const VN_Dvector former = {wrappedFrom(given.x, -pi), wrappedFrom(given.y, -pi),
                               wrappedFrom(given.z, -pi)};
    const double y = arcSine(-m[0][2]);

    VN_Dvector solution;
    if (std::fabs(std::cos(y)) > 0.00001) {
        const VN_Dvector one = anglesForY(m, y);
        const VN_Dvector two = anglesForY(m, otherArc(y));
        solution = angleDistance(former, one) < angleDistance(former, two) ? one : two;
    } else {
        solution = lockedAngles(m, y, former);
    }

    // The angles of animated rotations may go beyond a whole turn.
    if (VN_glbManip.continuousRotation)
        solution = {wrappedNear(solution.x, given.x), wrappedNear(solution.y, given.y),
                    wrappedNear(solution.z, given.z)};
    *angles = toFloat(solution + VN_Dvector{0.0, 0.0, 0.0}); // turns -0 into 0, since users read these values
}

void VN_matrixExtractYawPitchRoll(const float m[4][4], VN_Vector *out)
{
    const double pitch = arcSine(-m[2][1]);
    if (std::cos(pitch) > 0.0001)
        *out = toFloat({pitch, angleOf(m[2][0], m[2][2]), angleOf(m[0][1], m[1][1])});
    else
        *out = toFloat({pitch, 0.0, angleOf(-m[1][0], m[0][0])});
}

void VN_matrixExtractScaling(const float m[4][4], VN_Vector *scaling)
{
    const auto rowLength = [m](int i) { return length(VN_Vector{m[i][0], m[i][1], m[i][2]}); };
    *scaling = {rowLength(0), rowLength(1), rowLength(2)};
}

void VN_matrixExtractTransformations(const float m[4][4], VN_Vector *scaling, VN_Vector *angles,
                                     VN_Vector *translation)
{
    float rotation[4][4];
    VN_matrixExtractTransformations2(m, scaling, rotation, translation);
    VN_matrixExtractXyzRotation(rotation, angles);
}

void VN_matrixExtractTransformations2(const float m[4][4], VN_Vector *scaling, float rotation[4][4],
                                      VN_Vector *translation)
{
    VN_matrixExtractScaling(m, scaling);
    *translation = {m[3][0], m[3][1], m[3][2]};

    const float lengths[3] = {scaling->x, scaling->y, scaling->z};
    float unscaled[4][4];
    VN_matrixCopy(VN_identite, unscaled);
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            unscaled[i][j] = m[i][j] / lengths[i];

    // A mirrored object isn't a rotated one. Inverting all three axes makes it one.
    if (VN_matrixDeterminant3(unscaled) < 0.0f) {
        *scaling = {-scaling->x, -scaling->y, -scaling->z};
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j)
                unscaled[i][j] = -unscaled[i][j];
    }
    VN_matrixCopy(unscaled, rotation);
}
