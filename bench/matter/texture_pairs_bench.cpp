// Texture coordinates are computed anew for every model and frame. A sheet of 500,000 triangles is bent round the Y
// axis, so that a strip of triangles lies across the picture's seam.

#include <benchmark/benchmark.h>

#include <math.h>
#include <stdlib.h>

#include "core/geometry/mesh.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/model.h"

// Makes an open tube of quadrilaterals. 500 x 500 of them give the 500,000 triangles. A ring has
// as many vertices as columns, with none doubled where it closes, so the last quadrilateral of a
// ring leads back to its first vertices.
static __VN_Model *makeTube(int columns, int rows)
{
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->nbVertices = columns * (rows + 1);
    mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
    for (int i = 0; i < mesh->nbVertices; ++i) {
        // Half a column of offset keeps the vertices off the X axis: with 500 columns the first
        // lies at 0.36 degrees and the last at 359.64, and one strip spans the gap between them.
        const float angle = 6.2831853f * (float(i % columns) + 0.5f) / float(columns);
        mesh->vertices[i].position = {cosf(angle), 2 * float(i / columns) / float(rows) - 1, sinf(angle)};
    }
    mesh->nbPolygons = columns * rows;
    mesh->polygons = VN_polygonAllocate(mesh->nbPolygons);
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        // The next vertex on the same ring. With 500 columns, 498 gives 499, but 499 gives 0 and
        // not 500, which belongs to the ring above.
        const int next = i / columns * columns + (i + 1) % columns;
        VN_polygonInitialize(&mesh->polygons[i], 4, i, i + columns, next + columns, next);
    }
    VN_meshUpdate(mesh);

    __VN_Model *model = VN_modelGetNode(mesh, VN_MODELTYPE_MESH, "tube");
    model->elem = 0;
    return model;
}

static void texturePairs(benchmark::State &state, int method)
{
    __VN_Model *model = makeTube(500, 500);
    __VN_LclMap texture = VN_defaultMap;
    texture.method = int16_t(method);
    model->txt = &texture;
    model->nbTxt = 1;

    for (auto _ : state) {
        state.PauseTiming();
        // Drops the arrays of the previous iteration, since new ones are made for each.
        free(model->renVrt);
        free(model->renTri);
        VN_makeVertices(model, /*detail=*/-1);
        texture.boundKey = -1; // its support must be measured anew
        state.ResumeTiming();
        VN_textureVerts(model);
    }
    // Read after the loop, because the render triangles are made inside it.
    state.SetItemsProcessed(state.iterations() * model->nbRenTri);

    free(model->renVrt);
    free(model->renTri);
    free(model->tcoord);
    // The pointers are cleared so that disposing of the model doesn't free the arrays again. The
    // texture must be detached too, as it lies on this function's stack.
    model->renVrt = nullptr;
    model->renTri = nullptr;
    model->tcoord = nullptr;
    model->txt = nullptr;
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}
BENCHMARK_CAPTURE(texturePairs, planar, VN_T2D_XY)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(texturePairs, cylinder, VN_T2D_CYLINDRICAL)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(texturePairs, sphere, VN_T2D_SPHERICAL)->Unit(benchmark::kMillisecond)->UseRealTime();
