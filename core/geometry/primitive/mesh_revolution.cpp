/*
 * Builds spheres, cones, cylinders and tori by turning a profile around Y. The first three list
 * their profile from bottom to top without its points on the axis, and revolve() adds these as two
 * shared poles, closing the ends with triangles. The torus has a closed profile and no poles, so
 * it calls turnProfile() directly and makes only quads. Vertices are stored profile by profile,
 * and polygon numbers rely on that order.
 */
#include <cmath>
#include <numbers>
#include <vector>

#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/geometry/primitive/primitive_mesh.h"
#include "core/system/matrix.h"

// Meshes made by revolving a profile in the XY plane around the Y axis.

using Profile = std::vector<VN_Vector>;

// Each copy is rotated from the one before, so that the rounding is always the same.
static void turnProfile(Profile profile, int steps, VN_Vertex *vertex)
{
    float turn[4][4];
    VN_matrixYRotation(float(2 * std::numbers::pi / steps), turn);
    for (int j = 0; j < steps; ++j) {
        for (const VN_Vector &point : profile)
            (vertex++)->position = point;
        VN_vectorMultiplyMatrix(profile.data(), turn, profile.data(), int(profile.size()));
    }
}

// The profile runs upwards. Vertex 0 is the bottom pole on the axis, vertex 1 the top pole.
static VN_Mesh *revolve(const Profile &profile, float bottom, float top, int steps)
{
    const int points = int(profile.size());
    VN_Mesh *mesh = vn_primitiveAllocate(int64_t(points) * steps + 2, int64_t(points + 1) * steps);
    if (!mesh)
        return nullptr;

    mesh->vertices[0].position = {0, bottom, 0};
    mesh->vertices[1].position = {0, top, 0};
    turnProfile(profile, steps, mesh->vertices + 2);

    VN_Polygon *polygon = mesh->polygons;
    for (int j = 0; j < steps; ++j) {
        // The remainder joins the last copy to the first, so the seam has no duplicate vertices.
        // With 3 points and 4 steps, copies start at 2, 5, 8 and 11, and the one after 11 is 2
        // again.
        const int here = 2 + j * points, next = 2 + (j + 1) % steps * points;
        VN_polygonInitialize(polygon++, /*nbNodes=*/3, next, here, 0);
        for (int i = 0; i < points - 1; ++i)
            VN_polygonInitialize(polygon++, /*nbNodes=*/4, here + i, next + i, next + i + 1, here + i + 1);
        VN_polygonInitialize(polygon++, /*nbNodes=*/3, here + points - 1, next + points - 1, 1);
    }
    VN_meshUpdate(mesh);

    return mesh;
}

VN_Mesh *VN_meshSphere(float radius, int latitude, int longitude)
{
    if (latitude < 2 || longitude < 3 || !vn_primitiveFits(latitude, longitude))
        return nullptr;

    Profile profile;
    const float step = float(std::numbers::pi / latitude);
    float angle = step;
    // The angle is measured from the bottom pole. 4 bands give points at 45, 90 and 135 degrees;
    // the poles at 0 and 180 are left to revolve().
    for (int i = 1; i < latitude; ++i, angle += step)
        profile.push_back(
            {float(radius * std::sin(double(angle))), float(-radius * std::cos(double(angle))), 0});

    VN_Mesh *mesh = revolve(profile, -radius, radius, longitude);
    if (mesh)
        mesh->flags &= uint16_t(~VN_MESH_CREASED);
    return mesh;
}

// Adds points at equal distances
static void addLine(Profile &profile, VN_Vector start, float stepX, float stepY, int points)
{
    for (int i = 0; i < points; ++i) {
        start.x += stepX;
        start.y += stepY;
        profile.push_back(start);
    }
}

VN_Mesh *VN_meshCone(float height, float radius, int longitude, int base, int latitude)
{
    if (longitude < 3 || base < 1 || latitude < 1 || !vn_primitiveFits(int64_t(base) + latitude, longitude))
        return nullptr;

    Profile profile;
    const float bottom = float(-height / 3.0);
    addLine(profile, {0, bottom, 0}, radius / float(base), /*stepY=*/0, base);
    // One point fewer than the side has steps, because the apex is the top pole. A height of 3
    // puts the base at -1 and the apex at 2; base = 2 and latitude = 3 give 4 points and 5 bands.
    addLine(profile, {radius, bottom, 0}, -radius / float(latitude), height / float(latitude), latitude - 1);
    return revolve(profile, bottom, -2 * bottom, longitude);
}

VN_Mesh *VN_meshCylinder(float height, float radius, int longitude, int base, int latitude)
{
    // Widening before the sum keeps large step counts from overflowing int. The sum is the number
    // of bands: both bases and the side.
    if (longitude < 3 || base < 1 || latitude < 1 ||
        !vn_primitiveFits(2 * int64_t(base) + latitude, longitude))
        return nullptr;

    Profile profile;
    const float top = height / 2, inwards = radius / float(base);
    addLine(profile, {0, -top, 0}, inwards, /*stepY=*/0, base);
    addLine(profile, {radius, -top, 0}, /*stepX=*/0, height / float(latitude), latitude);
    // The top centre is the pole, hence base - 1. With base = 2 and latitude = 3 the profile has 2
    // + 3 + 1 = 6 points.
    addLine(profile, {radius, top, 0}, -inwards, /*stepY=*/0, base - 1);
    return revolve(profile, -top, top, longitude);
}

VN_Mesh *VN_meshTorus(float section, float ring, int sectionSteps, int ringSteps)
{
    if (sectionSteps < 3 || ringSteps < 3 || !vn_primitiveFits(sectionSteps, ringSteps))
        return nullptr;
    const int64_t count = int64_t(sectionSteps) * ringSteps;
    VN_Mesh *mesh = vn_primitiveAllocate(count, count);
    if (!mesh)
        return nullptr;

    Profile profile;
    const float step = float(2 * std::numbers::pi / sectionSteps);
    float angle = 0;
    for (int i = 0; i < sectionSteps; ++i, angle += step)
        profile.push_back(
            {float(ring + section * std::cos(double(angle))), float(section * std::sin(double(angle))), 0});
    turnProfile(profile, ringSteps, mesh->vertices);

    VN_Polygon *polygon = mesh->polygons;
    for (int j = 0; j < ringSteps; ++j) {
        const int here = j * sectionSteps, next = (j + 1) % ringSteps * sectionSteps;
        for (int i = 0; i < sectionSteps; ++i) {
            // The section closes on itself as the ring does. With 3 section steps and 4 ring
            // steps, the last quad joins 11, 2, 0 and 9.
            const int above = (i + 1) % sectionSteps;
            VN_polygonInitialize(polygon++, /*nbNodes=*/4, here + i, next + i, next + above, here + above);
        }
    }
    VN_meshUpdate(mesh);

    return mesh;
}
