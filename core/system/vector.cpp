/*
 * Computes angles, distances, intersections and B-spline points, and solves linear systems. The
 * functions share no changing state: results come back as return values, through `out`, or in the
 * caller's matrix. The angle functions divide by preciseLength, and the tests in the plane rest on
 * orientation2D, which ignores Z. Several functions return 0 when the input is too degenerate for
 * a result, judged by fixed tolerances.
 */
#include "core/system/vector.h"

#include <algorithm>
#include <cmath>

#include "core/system/vector_operators.h"

const VN_Vector VN_xAxis = {1.0f, 0.0f, 0.0f};
const VN_Vector VN_yAxis = {0.0f, 1.0f, 0.0f};
const VN_Vector VN_zAxis = {0.0f, 0.0f, 1.0f};
const VN_Vector VN_origin = {0.0f, 0.0f, 0.0f};

// Don't change this tolerance: stored scenes depend on what these functions call straight, flat or parallel. It is a
// double, so that floats near it fall on the same side as ever.
static constexpr double tolerance = 0.0001;

static double preciseLength(VN_Vector v)
{
    // The dot product is still a float; only the root is taken in double.
    return std::sqrt(static_cast<double>(dot(v, v)));
}

float VN_vectorAngle(const VN_Vector *a, const VN_Vector *b)
{
    // Divides by one length after the other and rounds to float in between. A single division by
    // the product could change the last bits.
    float cosine = static_cast<float>(dot(*a, *b) / preciseLength(*a));
    cosine = static_cast<float>(cosine / preciseLength(*b));

    // Rounding can give a cosine slightly beyond 1, which has no arc cosine.
    return static_cast<float>(std::acos(static_cast<double>(std::clamp(cosine, -1.0f, 1.0f))));
}

float VN_vectorCosAngle(const VN_Vector *a, const VN_Vector *b)
{
    const double lengths = preciseLength(*a) * preciseLength(*b);
    // The product is tested, not each length: 0.001 and 0.05 give 0.00005, which counts as no
    // direction.
    if (lengths < tolerance)
        return 1.0f;

    return static_cast<float>(dot(*a, *b) / lengths);
}

float VN_vectorDistance(const VN_Vector *a, const VN_Vector *b)
{
    return length(*b - *a);
}

void VN_vectorNormalize(VN_Vector *v)
{
    const float l = length(*v);
    if (l > tolerance)
        *v *= 1.0f / l;
}

int VN_vectorOrthogonize(const VN_Vector *a, const VN_Vector *b, VN_Vector *out)
{
    const VN_Vector normal = cross(*a, *b);
    if (std::fabs(normal.x) + std::fabs(normal.y) + std::fabs(normal.z) < tolerance)
        return 0;

    // This is b without its part along a, but scaled by |a| squared; the projection below removes
    // the scale. With a = (2, 0, 0) and b = (3, 4, 0), normal is (0, 0, 8), perpendicular is (0,
    // 16, 0), the factor is 64 / 256, and out becomes (0, 4, 0).
    const VN_Vector perpendicular = cross(normal, *a);
    *out = perpendicular * (dot(*b, perpendicular) / dot(perpendicular, perpendicular));
    return 1;
}

float VN_pointsAngle(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c)
{
    const VN_Vector toA = *a - *b;
    const VN_Vector toC = *c - *b;
    return VN_vectorAngle(&toA, &toC);
}

float VN_pointsCosAngle(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c)
{
    // Both vectors point along the path a, b, c, so going straight on gives 1 and turning back
    // gives -1.
    const VN_Vector arriving = *b - *a;
    const VN_Vector leaving = *c - *b;
    return VN_vectorCosAngle(&arriving, &leaving);
}

// In XY. 1: counter-clockwise, -1: clockwise, 0: twice the area is below the tolerance.
static int orientation2D(const VN_Vector *p, const VN_Vector *q, const VN_Vector *r)
{
    const float twiceArea = (r->x - q->x) * (p->y - q->y) - (r->y - q->y) * (p->x - q->x);
    return (twiceArea > tolerance) - (twiceArea < -tolerance);
}

float VN_pointsAngleSigned(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c)
{
    const float angle = VN_pointsAngle(a, b, c);
    // c, a, b has the same orientation as a, b, c. A straight angle has orientation 0 and stays
    // positive.
    return orientation2D(c, a, b) < 0 ? -angle : angle;
}

int VN_pointsColinear(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c)
{
    const VN_Dvector corner = toDouble(*b);
    const VN_Dvector area = cross(toDouble(*a) - corner, toDouble(*c) - corner);
    // The square of twice the area is compared, so the limit for twice the area itself is 0.0001.
    return dot(area, area) < 1e-8;
}

int VN_pointsColinearDelta(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c)
{
    const VN_Vector area = cross(*b - *a, *c - *a);
    // As a limit for twice the area, this is about 0.22.
    return dot(area, area) < 0.05;
}

int VN_pointBetween(const VN_Vector *p, const VN_Vector *a, const VN_Vector *b)
{
    if (orientation2D(p, a, b) != 0)
        return 0;

    const float width = b->x - a->x;
    const float height = b->y - a->y;
    float fraction;
    // Height is preferred, and width serves only for nearly horizontal segments, so the divisor is
    // never near 0. The tolerance on the fraction below grows with the segment: at a height of 100
    // it is 0.01 units.
    if (std::fabs(height) > tolerance)
        fraction = (p->y - a->y) / height;
    else if (std::fabs(width) > tolerance)
        fraction = (p->x - a->x) / width;
    else
        return 0;

    // A point between two consecutive segments belongs to only one of them.
    return fraction > -tolerance && fraction < 1.0 - tolerance;
}

int VN_pointInEdge(VN_Vector p, VN_Vector a, VN_Vector b)
{
    const float edge = length(a - b);
    // Equal distances may differ by rounding, so p at one end still passes. Whether p is on the
    // line isn't tested.
    const auto within = [edge](float distance) {
        return distance < edge || std::fabs(distance - edge) < tolerance;
    };
    return within(length(p - a)) && within(length(p - b));
}

int VN_pointInsideTriangle(const VN_Vector *p, const VN_Vector *a, const VN_Vector *b, const VN_Vector *c)
{
    const int orientation = orientation2D(a, b, c);
    if (orientation == 0)
        return 0;

    // Inside, p sees all three sides turn the same way as the triangle itself, whether that is
    // clockwise or not.
    const int sides[3] = {orientation2D(p, a, b), orientation2D(p, b, c), orientation2D(p, c, a)};
    int nbInside = 0; // number of sides that have the point on their inner side, not on their line
    for (int side : sides) {
        if (side == -orientation)
            return 0;
        nbInside += side == orientation;
    }

    // With two, the point is on the third side; with one, it is at a corner.
    return nbInside == 3 ? 2 * orientation : nbInside == 2 ? orientation : 0;
}

int VN_triangleNormal(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c, VN_Vector *out)
{
    const VN_Vector normal = cross(*b - *a, *c - *a);
    const float l = length(normal);
    // Written as a negation so that a NaN length fails, too.
    if (!(l > 0.00001)) {
        *out = VN_origin;
        return 0;
    }

    *out = normal * (1.0f / l);
    return 1;
}

float VN_areaTriangle3D(VN_Vector a, VN_Vector b, VN_Vector c)
{
    // The sum equals cross(b - a, c - a), wherever the origin is. For (0, 0, 0), (1, 0, 0), (0, 1,
    // 0) it is (0, 0, 1), and the result is 1.
    return length(cross(a, b) + cross(b, c) + cross(c, a));
}

float VN_pointToPlaneDist(VN_Vector p, VN_Vector a, VN_Vector b, VN_Vector c)
{
    VN_Vector normal;
    VN_triangleNormal(&a, &b, &c, &normal);
    // The triangle must have an area, since its normal is the divisor.
    return std::fabs(dot(normal, p) - dot(normal, a)) / length(normal);
}

VN_Vector VN_linePlaneIntersection(const VN_Line *line, const VN_Plane *plane)
{
    // t counts in lengths of line->direction, and the length of the plane's normal cancels out.
    const float t = dot(plane->point - line->point, plane->normal) / dot(line->direction, plane->normal);
    return line->point + line->direction * t;
}

int VN_lineLineIntersection(const VN_Line *a, const VN_Line *b, VN_Vector *out)
{
    // Copies, since out may be the point of a or b and is written before the last read.
    const VN_Vector from = a->point;
    const VN_Vector along = a->direction;
    const VN_Line other = *b;
    out->x = from.x;

    const float area = along.y * other.direction.z - along.z * other.direction.y;
    if (std::fabs(area) < tolerance)
        return 0;

    // t runs along b. If a starts at y 0, z 0 along Y, and b at y 3, z -2 along Z, then area is 1,
    // t is 2, and the lines meet at y 3, z 0.
    const float t = (along.z * (other.point.y - from.y) - along.y * (other.point.z - from.z)) / area;
    out->y = other.point.y + t * other.direction.y;
    out->z = other.point.z + t * other.direction.z;
    return 1;
}

void VN_bsplineInterpolate(VN_Vector *out, float t, const VN_Vector *p0, const VN_Vector *p1,
                           const VN_Vector *p2, const VN_Vector *p3)
{
    const float t2 = t * t;
    const float t3 = t2 * t;
    // The four weights add up to 6 for every t; at t = 0 they are 1, 4, 1 and 0.
    const VN_Vector sum = *p0 * (1.0f - 3.0f * t + 3.0f * t2 - t3) + *p1 * (4.0f - 6.0f * t2 + 3.0f * t3) +
                          *p2 * (1.0f + 3.0f * t + 3.0f * t2 - 3.0f * t3) + *p3 * t3;

    // Don't use the exact 1/6: curves that were fitted and stored with this factor must stay as they are.
    *out = toFloat(toDouble(sum) * 0.1666667);
}

void VN_bsplineTangentInterpolate(VN_Vector *out, float t, const VN_Vector *p0, const VN_Vector *p1,
                                  const VN_Vector *p2, const VN_Vector *p3)
{
    // These weights include the division by 6 and add up to 0. At t = 0 the result is half of p2 -
    // p0.
    const float t2 = t * t;
    *out = *p0 * (t - t2 * 0.5f - 0.5f) + *p1 * (1.5f * t2 - 2.0f * t) + *p2 * (0.5f + t - 1.5f * t2) +
           *p3 * (t2 * 0.5f);
}

float VN_myfmod(float value, float step)
{
    const float quotient = value / step;
    // floor, unlike fmod, takes negative values upwards: -1 with step 4 gives (-0.25 + 1) * 4 = 3.
    return (quotient - std::floor(quotient)) * step;
}

int VN_resolveLinearSystem(float *m, int rows, int cols, int variables)
{
    const auto row = [m, cols](int i) { return m + static_cast<ptrdiff_t>(i) * cols; };

    // Gauss-Jordan elimination: column k is cleared above and below the pivot, so no back
    // substitution is needed. [2 1 | 5], [1 3 | 10] becomes [1 0.5 | 2.5], [0 2.5 | 7.5], and then
    // the solutions 1 and 3.
    for (int k = 0; k < variables; ++k) {
        // Takes the first usable pivot, not the largest: the order of the steps changes the result.
        int pivot = k;
        while (pivot < rows && std::fabs(row(pivot)[k]) < tolerance)
            ++pivot;
        if (pivot >= rows)
            return 0;
        if (pivot != k)
            std::swap_ranges(row(k), row(k) + cols, row(pivot));

        float *const pivotRow = row(k);
        if (std::fabs(pivotRow[k] - 1.0f) > tolerance) {
            const float factor = 1.0f / pivotRow[k];
            for (int j = 0; j < cols; ++j)
                pivotRow[j] *= factor;
        }

        for (int i = 0; i < rows; ++i) {
            float *const other = row(i);
            // The pivot row must be left out, or it would cancel itself. Entries within the
            // tolerance stay, so A ends only close to the identity.
            if (i == k || !(std::fabs(other[k]) > tolerance))
                continue;
            const float factor = -other[k];
            for (int j = 0; j < cols; ++j)
                other[j] += pivotRow[j] * factor;
        }
    }
    return 1;
}

void VN_dumpLinearSystem(const float *m, int rows, int cols, int bar)
{
    for (int i = 0; i < rows; ++i) {
        printf("%d)  ", i);
        for (int j = 0; j < cols; ++j) {
            // A bar outside of 0 to cols - 1 prints no separator.
            if (j == bar)
                printf(" |");
            printf(" %4.2f", *m++);
        }
        printf("\n\n");
    }
    printf("\n");
}

int VN_add(int a, int b, int)
{
    return a + b;
}
int VN_sub(int a, int b, int)
{
    return a - b;
}
void VN_start3() {}
void VN_end3() {}
