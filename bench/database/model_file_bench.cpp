#include <benchmark/benchmark.h>
#include <stdio.h>
#include <stdlib.h>

#include <vector>

#include "core/database/elementfile.h"
#include "core/geometry/mesh.h"
#include "core/model/model.h"
#include "core/system/byteorder.h"

// A model file of 10 million polygon corners against the least that any reader must do with it: have its bytes
// and turn them round, in fresh memory of the kind that polygons lie in. Written and read it should take no more than
// twice that.

static constexpr char name[] = "/tmp/lumacast_model_bench", path[] = "/tmp/lumacast_model_bench.hrc";

// A net of side x side squares.
static VN_Mesh *net(int side)
{
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->nbVertices = (side + 1) * (side + 1);
    mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position = {float(i % (side + 1)), float(i / (side + 1)), 0};

    mesh->nbPolygons = side * side;
    mesh->polygons = VN_polygonAllocate(mesh->nbPolygons);
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const int corner = i / side * (side + 1) + i % side;
        VN_polygonInitialize(&mesh->polygons[i], 4, corner, corner + 1, corner + side + 2, corner + side + 1);
    }
    VN_meshUpdate(mesh);
    return mesh;
}

static __VN_Model *model()
{
    static __VN_Model *made = [] {
        __VN_Model *fresh = VN_modelGetNode(net(1581), VN_MODELTYPE_MESH, "net");
        VN_omodelBinaryWrite(name, fresh, 0);
        return fresh;
    }();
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

static void ReadAndTurnBytes(benchmark::State &state)
{
    model();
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

static void TurnAndWriteBytes(benchmark::State &state)
{
    model();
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

static void ReadModel(benchmark::State &state)
{
    model();
    for (auto _ : state) {
        __VN_Model *read = VN_omodelBinaryRead(name, nullptr, 0);
        state.PauseTiming();
        VN_modelDispose(&read, 0);
        state.ResumeTiming();
    }
    state.SetBytesProcessed(state.iterations() * fileSize());
}

static void WriteModel(benchmark::State &state)
{
    for (auto _ : state)
        VN_omodelBinaryWrite(name, model(), 0);
    state.SetBytesProcessed(state.iterations() * fileSize());
}

BENCHMARK(ReadAndTurnBytes)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadModel)->Unit(benchmark::kMillisecond);
BENCHMARK(TurnAndWriteBytes)->Unit(benchmark::kMillisecond);
BENCHMARK(WriteModel)->Unit(benchmark::kMillisecond);
