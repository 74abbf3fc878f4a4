#include <algorithm>
#include <cmath>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/vector_operators.h"

// Returns whether all vertices of a loop exist. In damaged files some don't.
static bool hasItsVertices(const VN_Mesh *mesh, const VN_Polygon &polygon, int first, int last)
{
    for (int i = first; i <= last; ++i)
        if (!vn_meshHasVertex(mesh, polygon.nodes[i].vertex))
            return false;
    return true;
}

static VN_Dvector position(const VN_Mesh *mesh, const VN_Polygon &polygon, int corner)
{
    return toDouble(mesh->vertices[polygon.nodes[corner].vertex].position);
}

// A contour of n corners gives n - 2 triangles, and each hole adds its corners and 2. nbNodes also counts the separator
// before each hole, so only 1 is added for it.
int VN_meshNbTriangles(VN_Mesh *mesh)
{
    int count = 0;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        count += polygon.nbNodes - 2;
        for (int k = 0; k < polygon.nbNodes; ++k)
            count += polygon.nodes[k].vertex == -1;
    }
    return count;
}

bool vn_meshHasTextureCoordinates(const VN_Mesh *mesh)
{
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            if (mesh->polygons[i].nodes[k].u != 0 || mesh->polygons[i].nodes[k].v != 0)
                return true;
    return false;
}

// ---- Centres

static VN_Vector meanOfCorners(const VN_Mesh *mesh, const VN_Polygon &polygon)
{
    VN_Vector sum = {0, 0, 0};
    int count = 0;
    for (int i = 0; i < polygon.nbNodes; ++i)
        if (vn_meshHasVertex(mesh, polygon.nodes[i].vertex)) {
            sum += mesh->vertices[polygon.nodes[i].vertex].position;
            ++count;
        }
    return count ? sum * (1.0f / float(count)) : sum;
}

int VN_meshPolygonCentroid(VN_Mesh *mesh, int number, VN_Vector *centre)
{
    *centre = {0, 0, 0};
    if (number < 0 || number >= mesh->nbPolygons)
        return 0;

    const VN_Polygon &polygon = mesh->polygons[number];
    *centre = meanOfCorners(mesh, polygon);
    if (dot(polygon.normal, polygon.normal) < 0.0001f)
        return 1;

    // Computed relative to the mean of the corners, and turned into the XY plane. Far from the origin, products of
    // coordinates would lose the polygon's size.
    float toPlane[4][4], fromPlane[4][4];
    VN_matrixZAlign(&polygon.normal, toPlane);
    VN_matrixTranspose(toPlane, fromPlane);
    const VN_Vector origin = *centre;
    const auto flattened = [&](int corner) {
        const VN_Vector p = mesh->vertices[polygon.nodes[corner].vertex].position - origin;
        VN_Vector turned;
        VN_vectorMultiplyMatrix(&p, toPlane, &turned, /*count=*/1);
        return toDouble(turned);
    };

    // Holes turn the other way, so their area is subtracted.
    double area = 0, x = 0, y = 0;
    const bool isSound = vn_eachLoop(polygon, [&](int first, int last) {
        if (!hasItsVertices(mesh, polygon, first, last))
            return false;
        VN_Dvector p = flattened(last);
        for (int i = first; i <= last; ++i) {
            const VN_Dvector q = flattened(i);
            const double crossProduct = p.x * q.y - q.x * p.y;
            area += crossProduct;
            x += crossProduct * (p.x + q.x);
            y += crossProduct * (p.y + q.y);
            p = q;
        }
        return true;
    });
    if (!isSound || area == 0)
        return 1;

    // The centroid is at the height of the mean of the corners.
    const VN_Vector offset = toFloat({x / (3 * area), y / (3 * area), 0});
    VN_Vector turned;
    VN_vectorMultiplyMatrix(&offset, fromPlane, &turned, /*count=*/1);
    *centre = origin + turned;
    return 1;
}

// Sums up the tetrahedra between the origin and the triangles of each polygon. Each tetrahedron counts by its volume
// alone, whether its triangle is a polygon or half a quadrilateral: else the centre of a mesh that has both would be
// wrong far from the origin.
void VN_meshCentroid(VN_Mesh *mesh, VN_Vector *centre)
{
    double volume = 0, largestVolume = 0; // six times the volume, and an upper bound of it
    VN_Dvector sum = {0, 0, 0};
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        vn_eachLoop(polygon, [&](int first, int last) {
            if (!hasItsVertices(mesh, polygon, first, last))
                return true;
            const VN_Dvector p = position(mesh, polygon, first);
            for (int k = first + 2; k <= last; ++k) {
                const VN_Dvector q = position(mesh, polygon, k - 1), r = position(mesh, polygon, k);
                const VN_Dvector across = cross(q - p, r - p);
                const double weight = dot(p, across);
                volume += weight;
                largestVolume += length(p) * length(across);
                sum += (p + q + r) * weight;
            }
            return true;
        });
    }

    // Open surfaces in a plane through the origin have no volume, except for the rounding of their vertices. Their sum
    // is only rounding, too, and is returned as it is: a centre near the origin. A small solid in metres has a tiny
    // volume, too, so the bound is relative. It has a maximum, or thin solids far from the origin would count as open
    // surfaces.
    constexpr double ROUNDING = 1e-6, LARGEST_BOUND = 1e-4;
    const double bound = std::min(ROUNDING * largestVolume, LARGEST_BOUND);
    *centre = toFloat(std::fabs(volume) > bound ? sum * (0.25 / volume) : sum);
}

// ---- Volume and surface

namespace
{
struct Measures {
    double volume = 0, surface = 0; // six times the volume and twice the surface
};
} // namespace

static Measures measuresOf(const VN_Mesh *mesh, const VN_Polygon &polygon)
{
    Measures measures;
    const VN_Dvector normal = toDouble(polygon.normal);
    vn_eachLoop(polygon, [&](int first, int last) {
        if (!hasItsVertices(mesh, polygon, first, last))
            return true;
        const VN_Dvector p = position(mesh, polygon, first);
        for (int i = first + 2; i <= last; ++i) {
            const VN_Dvector area = cross(position(mesh, polygon, i - 1) - p, position(mesh, polygon, i) - p);
            measures.surface += dot(area, normal) > 0 ? length(area) : -length(area);
            measures.volume += dot(area, p);
        }
        return true;
    });
    return measures;
}

static void storeMeasures(const Measures &measures, bool scale, float *volume, float *surface)
{
    *volume = float(scale ? measures.volume / 6 : measures.volume);
    *surface = float(scale ? measures.surface / 2 : measures.surface);
}

void VN_meshPolygonVolumeSurface(VN_Mesh *mesh, int polygon, int scale, float *volume, float *surface)
{
    const bool exists = polygon >= 0 && polygon < mesh->nbPolygons;
    storeMeasures(exists ? measuresOf(mesh, mesh->polygons[polygon]) : Measures{}, scale, volume, surface);
}

void VN_meshComputesVolumeSurface(VN_Mesh *mesh, float *volume, float *surface)
{
    Measures sum;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const Measures measures = measuresOf(mesh, mesh->polygons[i]);
        sum.volume += measures.volume;
        sum.surface += measures.surface;
    }
    storeMeasures(sum, /*scale=*/true, volume, surface);
}

// ---- Flatness

int VN_meshPlanar(VN_Mesh *mesh)
{
    if (!mesh)
        return 0;

    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        if (polygon.nbNodes < 2 || !vn_meshHasVertex(mesh, polygon.nodes[0].vertex))
            continue;

        // With a single-precision product here and a double one below, hardly any polygon passes that is rotated or
        // part of a round shape.
        const float base = dot(polygon.normal, mesh->vertices[polygon.nodes[0].vertex].position);
        const VN_Dvector normal = toDouble(polygon.normal);
        for (int k = 1; k < polygon.nbNodes; ++k) {
            if (!vn_meshHasVertex(mesh, polygon.nodes[k].vertex))
                continue;
            const VN_Dvector p = toDouble(mesh->vertices[polygon.nodes[k].vertex].position);
            if (std::fabs(float(dot(normal, p) - double(base))) > 0x1p-52f)
                return 0;
        }
    }
    return 1;
}
