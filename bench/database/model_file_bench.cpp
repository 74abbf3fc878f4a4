#include <benchmark/benchmark.h>
#include <stdio.h>
#include <stdlib.h>

#include <vector>

#include "core/database/elementfile.h"
#include "core/geometry/mesh.h"
#include "core/model/model.h"
#include "core/system/byteorder.h"
#include "core/system/process.h"

// Reading a model file, beside the least work of any reader: reading the bytes and swapping them, in fresh memory of
// the kind that holds polygons. The file has 10 million polygon corners, or 5 million triangles. With 8 cores, reading
// the model should take no longer than that least work.

static constexpr char name[] = "/tmp/lumacast_model_bench", path[] = "/tmp/lumacast_model_bench.hrc";

// A flat net of side x side squares, each cut into two triangles if isCut
static VN_Mesh *net(int side, bool isCut)
{
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->nbVertices = (side + 1) * (side + 1);
    mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position = {float(i % (side + 1)), float(i / (side + 1)), 0};

    mesh->nbPolygons = side * side * (isCut ? 2 : 1);
    mesh->polygons = VN_polygonAllocate(mesh->nbPolygons);
    VN_Polygon *polygon = mesh->polygons;
    for (int i = 0; i < side * side; ++i) {
        const int a = i / side * (side + 1) + i % side, b = a + 1, c = a + side + 2, d = a + side + 1;
        if (isCut) {
            VN_polygonInitialize(polygon++, 3, a, b, c);
            VN_polygonInitialize(polygon++, 3, a, c, d);
        } else {
            VN_polygonInitialize(polygon++, 4, a, b, c, d);
        }
    }
    VN_meshUpdate(mesh);
    return mesh;
}

// The model to measure and its file. Only one is kept at a time
static __VN_Model *model(const benchmark::State &state)
{
    static __VN_Model *made = nullptr;
    static int64_t cut = -1;
    if (cut != state.range(0)) {
        VN_modelDispose(&made, VN_WITHOUT_BROTHERS);
        cut = state.range(0);
        made = VN_modelGetNode(net(1581, cut), VN_MODELTYPE_MESH, "net");
        VN_omodelBinaryWrite(name, made, /*markSaved=*/0);
    }
    return made;
}

static size_t fileSize()
{
    FILE *file = fopen(path, "rb");
    fseek(file, 0, SEEK_END);
    const size_t size = ftell(file);
    fclose(file);
    return size;
}

static void ReadAndSwapBytes(benchmark::State &state)
{
    model(state);
    const size_t words = fileSize() / 4;
    for (auto _ : state) {
        void *bytes = malloc(words * 4);
        FILE *file = fopen(path, "rb");
        benchmark::DoNotOptimize(VN_byteswap_fread(bytes, 4, words, file));
        fclose(file);
        free(bytes);
    }
    state.SetBytesProcessed(state.iterations() * words * 4);
}

static void SwapAndWriteBytes(benchmark::State &state)
{
    model(state);
    const size_t words = fileSize() / 4;
    const std::vector<uint32_t> bytes(words, 1);
    for (auto _ : state) {
        FILE *file = fopen("/tmp/lumacast_model_bench.raw", "wb");
        benchmark::DoNotOptimize(VN_byteswap_fwrite(bytes.data(), 4, words, file));
        fclose(file);
    }
    remove("/tmp/lumacast_model_bench.raw");
    state.SetBytesProcessed(state.iterations() * words * 4);
}

static void readModel(benchmark::State &state, bool toRender)
{
    model(state);
    VN_standaloneRenderer = toRender;
    for (auto _ : state) {
        __VN_Model *read = VN_omodelBinaryRead(name, /*model=*/nullptr, /*mode=*/0);
        state.PauseTiming();
        VN_modelDispose(&read, VN_WITHOUT_BROTHERS);
        state.ResumeTiming();
    }
    VN_standaloneRenderer = 0;
    state.SetBytesProcessed(state.iterations() * fileSize());
}

// Reads as a renderer does: edges and fans are made only when they are needed
static void ReadModel(benchmark::State &state)
{
    readModel(state, /*toRender=*/true);
}

static void ReadModelToEdit(benchmark::State &state)
{
    readModel(state, /*toRender=*/false);
}

static void WriteModel(benchmark::State &state)
{
    __VN_Model *written = model(state);
    for (auto _ : state)
        VN_omodelBinaryWrite(name, written, /*markSaved=*/0);
    state.SetBytesProcessed(state.iterations() * fileSize());
}

static void forBoth(benchmark::internal::Benchmark *bench)
{
    bench->ArgName("triangles")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
    bench->MeasureProcessCPUTime()->UseRealTime();
}

BENCHMARK(ReadAndSwapBytes)->Apply(forBoth);
BENCHMARK(ReadModel)->Apply(forBoth);
BENCHMARK(ReadModelToEdit)->Apply(forBoth);
BENCHMARK(SwapAndWriteBytes)->Apply(forBoth);
BENCHMARK(WriteModel)->Apply(forBoth);
