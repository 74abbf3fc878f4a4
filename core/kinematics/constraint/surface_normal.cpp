// The normal of a mesh under a model: that of the polygon over which it hangs.

#include <cmath>

#include "core/geometry/mesh.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/constraint/surroundings.h"
#include "core/system/errors.h"
#include "core/system/vector_operators.h"
#include "core/ui/status.h"

static constexpr float AS_NEAR = 0.0001f; // distances that differ by less are equal
static constexpr float BEHIND = 0.01f;    // from here on the model looks at the back

// Of the polygons around a vertex that lies there. False: none does.
static bool normalAtVertex(const VN_Mesh *mesh, VN_Vector point, VN_Vector *normal)
{
    int found = -1;
    for (int i = 0; i < mesh->nbVertices && found < 0; ++i)
        if (length(mesh->vertices[i].position - point) < AS_NEAR)
            found = i;
    if (found < 0)
        return false;

    VN_Vector sum = VN_origin;
    int count = 0;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        for (int k = 0; k < polygon.nbNodes; ++k)
            if (polygon.nodes[k].vertex == found) {
                sum += polygon.normal;
                ++count;
                break;
            }
    }
    *normal = count > 1 ? sum * (1.0f / count) : sum;
    return true;
}

// The polygon's loops, seen along the axis to which its plane is squarest: visit(from, to), in two coordinates
template <class Visit>
static void eachSide(const VN_Mesh *mesh, const VN_Polygon &polygon, int across, int up, Visit visit)
{
    auto at = [&](int node) { return &mesh->vertices[polygon.nodes[node].vertex].position.x; };
    for (int first = 0, i = 0; i < polygon.nbNodes; ++i) {
        if (polygon.nodes[i].vertex < 0) {
            first = i + 1;
            continue;
        }
        const bool last = i + 1 == polygon.nbNodes || polygon.nodes[i + 1].vertex < 0;
        const float *from = at(i), *to = at(last ? first : i + 1);
        visit(from[across], from[up], to[across], to[up]);
    }
}

// Whether the point is over or under the polygon: a ray in its plane crosses the sides an odd number of times. Where two
// polygons meet, one of them has the point.
static bool coversPoint(const VN_Mesh *mesh, const VN_Polygon &polygon, VN_Vector point)
{
    const float n[] = {std::fabs(polygon.normal.x), std::fabs(polygon.normal.y), std::fabs(polygon.normal.z)};
    const int dropped = n[0] > n[1] ? (n[0] > n[2] ? 0 : 2) : (n[1] > n[2] ? 1 : 2);
    const int across = (dropped + 1) % 3, up = (dropped + 2) % 3;

    const float x = (&point.x)[across], y = (&point.x)[up];
    bool inside = false;
    eachSide(mesh, polygon, across, up, [&](float x1, float y1, float x2, float y2) {
        if ((y1 > y) != (y2 > y) && x < x1 + double(y - y1) * (x2 - x1) / (y2 - y1))
            inside = !inside;
    });
    return inside;
}

static float meanDistance(const VN_Mesh *mesh, const VN_Polygon &polygon, VN_Vector point)
{
    float sum = 0.0f;
    int count = 0;
    for (int i = 0; i < polygon.nbNodes; ++i)
        if (polygon.nodes[i].vertex >= 0) {
            sum += length(mesh->vertices[polygon.nodes[i].vertex].position - point);
            ++count;
        }
    return sum / count;
}

// The nearest polygon over which the point is; of those in planes equally near, the one whose corners are
static bool normalAcross(const VN_Mesh *mesh, VN_Vector point, VN_Vector *normal)
{
    float nearest = INFINITY, nearestMean = INFINITY;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        if (polygon.nbNodes < 3)
            continue;
        const VN_Vector corner = mesh->vertices[polygon.nodes[0].vertex].position;
        const float height = dot(polygon.normal, point - corner), distance = std::fabs(height);
        const bool isFlat = polygon.normal.x == 0.0f && polygon.normal.y == 0.0f && polygon.normal.z == 0.0f;
        if (isFlat || distance > nearest + AS_NEAR ||
            !coversPoint(mesh, polygon, point - polygon.normal * height))
            continue;

        const float mean = meanDistance(mesh, polygon, point);
        if (distance < nearest - AS_NEAR || mean < nearestMean) {
            nearest = distance;
            nearestMean = mean;
            *normal = height < -BEHIND ? -polygon.normal : polygon.normal;
        }
    }
    return nearest < INFINITY;
}

int vn_norConstrComputeNormalVec(__VN_Model *model, __VN_Model *surface, VN_Vector *normal)
{
    if (surface->type == VN_MODELTYPE_PATCH)
        VN_statusDisplayMessage("Surface is a patch, not done yet!", VN_SEVERITY_WARNING);
    const auto *mesh =
        surface->type == VN_MODELTYPE_MESH ? static_cast<const VN_Mesh *>(surface->definition) : nullptr;

    float inverse[4][4];
    VN_Vector point, found = VN_origin;
    if (!mesh || !vn_placeSeenFrom(surface, model, inverse, &point) ||
        (!normalAtVertex(mesh, point, &found) && !normalAcross(mesh, point, &found)))
        return 0;

    // Stretched surfaces carry their normals by the inverse.
    float carry[4][4];
    VN_matrixTranspose(inverse, carry);
    const VN_Vector turned = vn_alongRows(found, carry);
    const float size = length(turned);
    *normal = size > 0.0f ? turned * (length(found) / size) : VN_origin;
    return 1;
}
