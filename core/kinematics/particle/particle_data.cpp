/*
 * Turns meshes into tables of points or triangles, draws random places and jitter, moves points
 * through matrices, and multiplies a mesh into many copies. Output tables are resized by the
 * functions that fill them from meshes or matrices, which reuse memory of the right size, so a
 * table must be initialised before its first use. Random numbers come from the one global drand48
 * sequence: sampling seeds it itself, whereas the jitter functions continue it, so their caller
 * must seed it and the order of calls affects the result.
 */
#include "core/kinematics/particle/particle_data.h"

#include <limits.h>
#include <stdlib.h>

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "core/geometry/mesh.h"
#include "core/system/alloc.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"

// --- tables

void vn_particleDataInitialize(VN_ParticleData *data)
{
    *data = {};
}

// Returns 1 with new memory, 0 for an empty table and -1 if memory is lacking or the table is too
// large. It doesn't free former data, and after 0 the pointer is unchanged.
int vn_particleDataAllocate(VN_ParticleData *data)
{
    // Limits the memory, since the settings come from scene files.
    constexpr int64_t mostNumbers = int64_t(1) << 28;

    if (data->width < 1 || data->count < 1)
        return 0;

    // Both factors are positive here, and 64 bits hold any product of theirs. The limit of 1 << 28
    // floats is 1 GiB.
    const int64_t numbers = int64_t(data->width) * data->count;
    data->data =
        numbers <= mostNumbers ? static_cast<float *>(VN_malloc(size_t(numbers) * sizeof(float))) : nullptr;
    return data->data ? 1 : -1;
}

// Resets width and count too, so they must be set again before allocating. A second call does
// nothing, since free accepts null.
void vn_particleDataFree(VN_ParticleData *data)
{
    free(data->data);
    vn_particleDataInitialize(data);
}

// Keeps the memory if the table has this size already.
static bool resize(VN_ParticleData *data, int width, int count)
{
    // An empty table has no memory, so a null pointer counts as fitting there.
    if (data->width == width && data->count == count && (data->data || count < 1))
        return true;

    vn_particleDataFree(data);
    data->width = width;
    data->count = count;
    return vn_particleDataAllocate(data) >= 0;
}

// Relies on VN_Vector being exactly three consecutive floats.
static VN_Vector *pointsOf(VN_ParticleData *data)
{
    return reinterpret_cast<VN_Vector *>(data->data);
}

// --- from meshes

int vn_particleMeshToPoint(const VN_Mesh *mesh, VN_ParticleData *points)
{
    // A mesh without vertices isn't a failure: it gives an empty table and 1.
    if (!resize(points, /*width=*/3, mesh->nbVertices))
        return -1;

    for (int i = 0; i < mesh->nbVertices; ++i)
        pointsOf(points)[i] = mesh->vertices[i].position;
    return 1;
}

static int countTriangles(const VN_Mesh *mesh)
{
    return int(std::count_if(mesh->polygons, mesh->polygons + mesh->nbPolygons,
                             [](const VN_Polygon &polygon) { return polygon.nbNodes == 3; }));
}

int vn_particleMeshToTri(VN_Mesh *mesh, VN_ParticleData *triangles)
{
    const auto dispose = [](VN_Mesh *copy) { VN_meshDispose(&copy); };
    std::unique_ptr<VN_Mesh, decltype(dispose)> triangulated(nullptr, dispose);
    // A mesh of triangles is read directly. Otherwise a copy is triangulated, so the caller's mesh
    // keeps its polygons; the smart pointer disposes of the copy on each return.
    if (countTriangles(mesh) != mesh->nbPolygons) {
        triangulated.reset(VN_meshCopy(mesh));
        if (!triangulated)
            return -1;
        VN_meshTriangulate(triangulated.get());
        mesh = triangulated.get();
    }

    // Counts again after triangulation, with the same condition as the loop below, so the corners
    // written fill exactly the rows allocated.
    if (!resize(triangles, /*width=*/9, countTriangles(mesh)))
        return -1;
    VN_Vector *corner = pointsOf(triangles);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; mesh->polygons[i].nbNodes == 3 && k < 3; ++k)
            *corner++ = mesh->vertices[mesh->polygons[i].nodes[k].vertex].position;
    return 1;
}

static bool copyPolygon(const VN_Polygon &from, int firstVertex, VN_Polygon &to)
{
    to.nodes = VN_polygonNodeAllocate(from.nbNodes);
    if (from.nbNodes > 0 && !to.nodes)
        return false;

    to.normal = from.normal;
    to.nbNodes = from.nbNodes;
    to.material = from.material;
    to.flags = from.flags;
    for (int i = 0; i < from.nbNodes; ++i) {
        to.nodes[i] = from.nodes[i];
        // Edge numbers belong to the source mesh and would be wrong in the copy.
        to.nodes[i].edge = 0;
        // In a copy that begins at vertex 16, vertex 3 becomes 19.
        if (from.nodes[i].vertex >= 0) // negative values separate holes from the outline
            to.nodes[i].vertex += firstVertex;
    }
    return true;
}

VN_Mesh *vn_particleDuplicateMesh(int copies, const VN_Mesh *mesh)
{
    // 64 bits, so that the limit below is tested on the true product and not on an overflowed one.
    const int64_t nbVertices = int64_t(copies) * mesh->nbVertices,
                  nbPolygons = int64_t(copies) * mesh->nbPolygons;
    VN_Mesh *result =
        copies > 0 && std::max(nbVertices, nbPolygons) < INT_MAX / 2 ? VN_meshAllocate() : nullptr;
    if (!result)
        return nullptr;

    result->creaseAngle = mesh->creaseAngle;
    result->creaseCos = mesh->creaseCos;
    // The copies get new positions, so normals kept from the source wouldn't fit them.
    result->flags = uint16_t(mesh->flags & ~VN_MESH_KEEPS_NORMALS);
    result->vertices = VN_vertexAllocate(int(nbVertices));
    result->polygons = VN_polygonAllocate(int(nbPolygons));
    bool isComplete = (result->vertices || nbVertices == 0) && (result->polygons || nbPolygons == 0);
    for (int copy = 0; isComplete && copy < copies; ++copy) {
        // nbVertices also serves as the write position; its value before this copy is the offset
        // for the copy's polygons.
        const int firstVertex = result->nbVertices;
        for (int i = 0; i < mesh->nbVertices; ++i) {
            VN_Vertex &vertex = result->vertices[result->nbVertices++];
            vertex.position = mesh->vertices[i].position;
            vertex.flags = mesh->vertices[i].flags;
        }
        for (int i = 0; isComplete && i < mesh->nbPolygons; ++i)
            isComplete = copyPolygon(mesh->polygons[i], firstVertex, result->polygons[result->nbPolygons++]);
    }

    if (!isComplete)
        VN_meshDispose(&result);
    else
        VN_meshUpdate(result);
    return result;
}

// --- random places

static float draw()
{
    // drand48 stays below 1, but rounding to float can give exactly 1.
    return float(drand48());
}

// The cumulative weight up to each triangle; the last one is 1
static std::vector<float> cumulativeWeights(const VN_ParticleData *triangles, int mode)
{
    std::vector<float> weights(size_t(triangles->count));
    if (mode != 0) {
        // Equal steps: 4 triangles give 0.25, 0.5, 0.75 and 1.
        const auto fraction = float(1.0 / triangles->count);
        for (size_t i = 0; i < weights.size(); ++i)
            weights[i] = float(i + 1) * fraction;
        return weights;
    }

    const auto *corner = reinterpret_cast<const VN_Vector *>(triangles->data);
    float sum = 0;
    for (float &weight : weights) {
        // Half the length of the cross product is the area. Triangles with areas 1 and 3 end up
        // with the weights 0.25 and 1, so the second is drawn three times as often.
        weight = float(length(cross(corner[1] - corner[0], corner[2] - corner[0])) * 0.5);
        sum += weight;
        corner += 3;
    }

    float total = 0;
    for (float &weight : weights)
        weight = total += weight / sum;
    return weights;
}

void vn_particleTriSample(const VN_ParticleData *triangles, int mode, uint32_t seed, VN_ParticleData *points)
{
    VN_CHECK(triangles->count > 0);

    // Three numbers are drawn per point, so the same seed with a larger count keeps the earlier
    // points.
    srand48(long(seed));
    const std::vector<float> weights = cumulativeWeights(triangles, mode);
    for (int i = 0; i < points->count; ++i) {
        // If all triangles have area 0, the weights are NaN, and the search returns the first triangle.
        const auto entry = std::lower_bound(weights.begin(), weights.end(), draw());
        // Rounding can leave the last weight slightly below 1, and a draw above it would find no
        // entry; the last triangle is used then.
        const auto triangle = std::min(entry - weights.begin(), std::ptrdiff_t(weights.size()) - 1);
        const auto *corner = reinterpret_cast<const VN_Vector *>(triangles->data) + 3 * triangle;

        float a = draw(), b = draw();
        // Example: 0.7 and 0.6 become 0.3 and 0.4, which leaves 0.3 for c. Without this the third
        // weight would be negative and the point outside the triangle.
        if (double(a) + double(b) > 1) { // the point is in the other half of the parallelogram
            a = float(1.0 - a);
            b = float(1.0 - b);
        }
        const auto c = float(1.0 - a - b);
        pointsOf(points)[i] = a * corner[0] + b * corner[1] + c * corner[2];
    }
}

// Draws once per row, so a point moves along the direction of the amplitude: 0.5 with amplitudes
// of 0.05 adds 0.025 to each coordinate. The amplitude needs as many floats as a row.
void vn_particleDataJitter(VN_ParticleData *data, const float *amplitude)
{
    float *value = data->data;
    for (int row = 0; row < data->count; ++row) {
        const float drawn = draw();
        for (int k = 0; k < data->width; ++k)
            *value++ += drawn * amplitude[k];
    }
}

void vn_particleJitterScaleMatrix(const VN_Vector &amplitude, float out[4][4])
{
    // A single draw for the three axes keeps the proportions if the amplitudes are equal; with
    // 0.05 the factors lie between 1 and 1.05.
    const float drawn = draw();
    VN_matrixCopy(VN_identite, out);
    out[0][0] += drawn * amplitude.x;
    out[1][1] += drawn * amplitude.y;
    out[2][2] += drawn * amplitude.z;
}

// Draws separately for each axis, unlike the scale, and writes to the last column, where these
// matrices have their translation.
void vn_particleJitterTranslateMatrix(const VN_Vector &amplitude, float out[4][4])
{
    VN_matrixCopy(VN_identite, out);
    out[0][3] = draw() * amplitude.x;
    out[1][3] = draw() * amplitude.y;
    out[2][3] = draw() * amplitude.z;
}

// Turns in the plane of two axes, by a random part of a whole turn times the amplitude
static void turnRandomly(float amplitude, int first, int second, float matrix[4][4])
{
    // 6.283 is about two pi, a whole turn in radians. An amplitude of 0.05 thus turns by up to
    // 0.314, or 18 degrees.
    const auto angle = float(6.283 * draw() * amplitude);
    const auto c = float(cos(double(angle))), s = float(sin(double(angle)));

    float plane[4][4];
    VN_matrixCopy(VN_identite, plane);
    plane[first][first] = plane[second][second] = c;
    plane[first][second] = -s;
    plane[second][first] = s;
    VN_matrixMultiply(matrix, plane, matrix);
}

void vn_particleJitterRotateMatrix(const VN_Vector &amplitude, float out[4][4])
{
    VN_matrixCopy(VN_identite, out);
    // Rotations about different axes can't be swapped without changing the result, and the order
    // also decides which axis gets which random number.
    turnRandomly(amplitude.z, /*first=*/0, /*second=*/1, out);
    turnRandomly(amplitude.y, /*first=*/0, /*second=*/2, out);
    turnRandomly(amplitude.x, /*first=*/1, /*second=*/2, out);
}

// --- points through a matrix

int vn_particleDataSingleTransform(const float matrix[4][4], const VN_ParticleData *in, VN_ParticleData *out)
{
    // A row may hold several points, such as the three corners of a triangle in width 9, but no
    // partial ones. If `in` and `out` are the same table, resize leaves it alone.
    if (in->width % 3 != 0 || !resize(out, in->width, in->count))
        return -1;

    float rows[4][4];
    VN_matrixTranspose(matrix, rows);
    const int64_t points = int64_t(in->width) / 3 * in->count;
    VN_vectorMultiplyMatrix(reinterpret_cast<const VN_Vector *>(in->data), rows, pointsOf(out), int(points));
    return 1;
}
