// Writing a scene as text for the external ray tracer, and for comparison only writing the same bytes. The argument is
// the number of triangles in thousands.

#include "bench/bench_scene.h"

#include <math.h>
#include <stdio.h>
#include <unistd.h>

#include <filesystem>
#include <string>

#include "core/geometry/mesh.h"
#include "core/matter/camera.h"
#include "core/mrTrans/tracer_run.h"
#include "core/render/render_dictionary.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/text.h"

namespace
{

// Both benchmarks write to this one path, and each iteration replaces the file of the one before.
const std::string target = (std::filesystem::temp_directory_path() / "scene_text_bench.mi").string();

// Makes a square of side x side cells with two triangles each. Side 70 gives 71 x 71 = 5041
// vertices and 9800 triangles. Heights repeat from 0 to 6 along the vertex numbers, so the ground
// is uneven.
VN_Mesh *hills(int side)
{
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->nbVertices = (side + 1) * (side + 1);
    mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position = {float(i % (side + 1)), float(i % 7), float(i / (side + 1))};
    mesh->nbPolygons = 2 * side * side;
    mesh->polygons = VN_polygonAllocate(mesh->nbPolygons);
    for (int i = 0; i < side * side; ++i) {
        // The corner of a cell and the one in the next row. Rows have one vertex more than cells:
        // with side 70, cell 71 has a = 72 and b = 143. Its triangles share the edge from a to b +
        // 1.
        const int a = i / side * (side + 1) + i % side, b = a + side + 1;
        VN_polygonInitialize(&mesh->polygons[2 * i], 3, a, b, b + 1);
        VN_polygonInitialize(&mesh->polygons[2 * i + 1], 3, a, b + 1, a + 1);
    }
    VN_meshUpdate(mesh);
    return mesh;
}

} // namespace

static void sceneText(benchmark::State &state)
{
    BenchScene scene;
    if (!scene.ready)
        return state.SkipWithError("run it where the resources lie");
    VN_standaloneRenderer = 1;
    VN_tellsProgress = 0;
    // Solves 2 x side x side = 1000 x argument for the side. The argument 10 gives side 70 and
    // 9800 triangles, 1000 gives side 707 and 999,698.
    __VN_Model *model =
        VN_modelGetNode(hills(int(sqrt(double(state.range(0)) * 500))), VN_MODELTYPE_MESH, "hills");
    VN_graflistAddData(scene.list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);

    // The parameters take the address of a pointer to the camera, so both variables must outlive
    // the loop.
    VN_Camera camera = {}, *cameras = &camera;
    VN_resetCamera(&camera, VN_CAMERA_PERSPECTIVE);
    VN_ElemDict render;
    // Made after the model has been added to the scene. The returned material is kept because
    // deleting the dictionary asks for it.
    __VN_Elem *material = VN_createRenderDictionary(scene.dict, &render, /*expand=*/1, /*addDefault=*/1);
    VN_renderExecuteParms parms = {};
    parms.renderDict = &render;
    parms.sceneDict = scene.dict;
    VN_renControlInit(&parms.control);
    VN_mentalRayInit(&parms.control.tracer);
    VN_strSet(&parms.control.tracer.mroutnam, target.c_str());
    // First and last frame are the same, so one frame is written.
    parms.control.rstrtfrm = parms.control.rendfrm = 1;
    parms.modelChoice = parms.batch = 1;
    parms.cameras = &cameras;
    parms.sceneOutput = parms.mutex = -1;
    parms.mode = VN_TRACER_SCENE_FILE;
    for (auto _ : state)
        sequence_mental(&parms);
    // Each iteration writes the same scene, so the size of the last file stands for all of them.
    state.SetBytesProcessed(state.iterations() * int64_t(std::filesystem::file_size(target)));

    VN_renControlFreeTexts(&parms.control);
    // The flag must agree with the expansion asked for on creation. The render dictionary goes
    // before the model whose scene it was made from.
    VN_deleteRenderDictionary(scene.dict, &render, material, /*expanded=*/1);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}
BENCHMARK(sceneText)->Arg(10)->Arg(1000)->Unit(benchmark::kMillisecond)->UseRealTime();

static void sameBytes(benchmark::State &state)
{
    // Reckons with 160 bytes for a triangle, thus 1.6 MB for the argument 10 and 160 MB for 1000.
    const std::string bytes(size_t(state.range(0)) * 160000, 'x');
    for (auto _ : state) {
        // Mode w empties the file each time; e closes it in programs that this process starts.
        FILE *file = fopen(target.c_str(), "we");
        fwrite(bytes.data(), 1, bytes.size(), file);
        fclose(file);
    }
    state.SetBytesProcessed(state.iterations() * int64_t(bytes.size()));
    unlink(target.c_str());
}
BENCHMARK(sameBytes)->Arg(10)->Arg(1000)->Unit(benchmark::kMillisecond)->UseRealTime();
