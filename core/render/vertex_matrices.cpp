/*
 * Transforms render vertices into camera space and onto the picture, and their normals into unit
 * vectors in camera space. Vertices pass in batches of up to eight through a version that computes
 * them side by side. If the model is flattened or a batch would divide by 0, that batch goes
 * through the version for single vertices instead. The results are stored in the vertices
 * themselves, and the projection comes from the frame state in VN_database, which must be set up
 * before.
 */
#include "core/render/vertex_matrices.h"

#include <stddef.h>
#include <string.h>

#include <algorithm>

#include "core/geometry/render_triangle.h"
#include "core/matter/render/framestate.h"
#include "core/render/frame.h"
#include "core/render/render_matrix.h"
#include "core/render/shading/unit_vector.h"

static void placeVertex(VN_RVertex &vertex, const vn_VertexMatrices &matrices)
{
    vn_projectPoint(&vertex.position, matrices.points, &vertex.camPosition);
    VN_worldToPrsp1(&vertex.camPosition, &vertex.screen);
    // For a flattened model camNormal keeps whatever it held before.
    if (!matrices.isSolid)
        return;
    vn_projectNormal(&vertex.normal, matrices.normals, &vertex.camNormal);
    vertex.camNormal = vn_unitVector(vertex.camNormal);
}

// Does the same for up to eight vertices, with identical results. Returns false if a division by 0 occurs: placeVertex
// then warns of it
VN_EIGHT_LANES static bool placeEight(VN_RVertex *vertices, int count, const vn_VertexMatrices &matrices)
{
    constexpr size_t placedOffset = offsetof(VN_RVertex, camPosition); // `screen` and `camNormal` follow
    // The copies below move eight floats at once: position and normal must lead the vertex, and
    // the three results must lie together without gaps.
    static_assert(offsetof(VN_RVertex, normal) == sizeof(VN_Vector) &&
                  offsetof(VN_RVertex, camNormal) + sizeof(VN_Vector) == placedOffset + sizeof(VN_Floats));
    VN_Floats lanes[8];
#pragma GCC unroll 8 // else they are stored in memory
    // Spare lanes repeat the first vertex: with a count of 3, lanes 3 to 7 load vertex 0. Nothing
    // behind the array is read, and a spare lane can't cause a division by 0 that vertex 0 doesn't
    // cause itself.
    for (int i = 0; i < 8; ++i)
        memcpy(&lanes[i], static_cast<const void *>(vertices + (i < count ? i : 0)), sizeof lanes[i]);
    // Turns eight vertices into eight components: lanes[0] then holds every x. The last two lanes
    // aren't used.
    vn_transposeLanes(lanes);
    const VN_Vectors point = {lanes[0], lanes[1], lanes[2]}, normal = {lanes[3], lanes[4], lanes[5]};

    const VN_Floats w = vn_columnOf(point, matrices.points, 3),
                    normalW = vn_columnOf(normal, matrices.normals, 3);
    const VN_Vectors positions = {vn_columnOf(point, matrices.points, 0) / w,
                                  vn_columnOf(point, matrices.points, 1) / w,
                                  vn_columnOf(point, matrices.points, 2) / w};
    const auto &projection = VN_database.projMatrix;
    const VN_Floats depth = vn_columnOf(positions, projection, 3);
    // The camera looks along negative z, so smaller values are farther away.
    const VN_Ints isInFront = positions.z <= VN_database.nearZ;
    // Checked before anything is stored, so the caller can redo the whole batch. A depth of 0
    // doesn't matter behind the near plane, where the screen position is set to 0.
    if (vn_laneBits((w == 0.0f) | (normalW == 0.0f) | (isInFront & (depth == 0.0f))))
        return false;

    const VN_Vectors turned = {vn_columnOf(normal, matrices.normals, 0) / normalW,
                               vn_columnOf(normal, matrices.normals, 1) / normalW,
                               vn_columnOf(normal, matrices.normals, 2) / normalW},
                     unit = vn_unitVector(turned);
    // The order must be that of the members from camPosition on, since the rows are copied over
    // them as raw memory.
    VN_Floats results[8] = {positions.x,
                            positions.y,
                            positions.z,
                            isInFront ? vn_columnOf(positions, projection, 0) / depth : 0.0f,
                            isInFront ? vn_columnOf(positions, projection, 1) / depth : 0.0f,
                            unit.x,
                            unit.y,
                            unit.z};
    vn_transposeLanes(results);
#pragma GCC unroll 8
    for (int i = 0; i < 8; ++i)
        if (i < count)
            memcpy(reinterpret_cast<char *>(vertices + i) + placedOffset, &results[i], sizeof results[i]);
    return true;
}

void vn_placeVertices(VN_RVertex *vertices, int64_t count, const vn_VertexMatrices &matrices)
{
    for (int64_t first = 0; first < count; first += 8) {
        const int nbInBatch = int(std::min<int64_t>(8, count - first));
        // isSolid is tested first, since placeEight always converts normals. 20 vertices make
        // batches of 8, 8 and 4.
        if (!matrices.isSolid || !placeEight(vertices + first, nbInBatch, matrices))
            for (int i = 0; i < nbInBatch; ++i)
                placeVertex(vertices[first + i], matrices);
    }
}
