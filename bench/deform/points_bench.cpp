// A mesh of a million points in one frame: what each deformer takes, beside a plain pass over the same points.

#include <benchmark/benchmark.h>
#include <string.h>

#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/deform/shape.h"
#include "core/geometry/mesh.h"
#include "core/graphic/graflist.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/system/parallel.h"
#include "core/system/thread.h"
#include "samples/shapes.h"

namespace
{
constexpr int SIDE = 1000;

// It keeps its threads, as a render does.
class Deformed
{
  public:
    Deformed()
    {
        VN_procData->dictIndex = VN_elemdictAdd();
        VN_procData->grafIndex = VN_grafListAdd();
        VN_ElemDict *dict = VN_elemDicts[VN_procData->dictIndex];
        VN_elemdictLoadChapters(dict, &VN_cid, 1);
        if (VN_RD.count == 0)
            VN_dbLoadRelationDictionary(dict, &VN_RD, "rsrc/Relations.rsrc", 1);
        model = VN_modelAllocate("sheet");
        VN_edAddModel(model, nullptr, 0);
        VN_modelAddDefinition(
            model, VN_MODELTYPE_MESH,
            meshOver(SIDE - 1, SIDE - 1, false, [](double x, double y) { return vector(x, y, 0); }));
    }

    VN_Mesh *mesh() { return static_cast<VN_Mesh *>(model->data[0]); }

    __VN_Model *model;

  private:
    const VN_KeepThreads threads;
};

Deformed &withShapes()
{
    static Deformed scene;
    while (scene.model->nbdef < 4) {
        VN_frameCurrent = 10 * scene.model->nbdef;
        VN_shapeAddKey(scene.model, 0, 0);
    }
    return scene;
}

void tell(benchmark::State &state)
{
    state.counters["points"] =
        benchmark::Counter(double(state.iterations()) * SIDE * SIDE, benchmark::Counter::kIsRate);
}
} // namespace

static void PlainPass(benchmark::State &state)
{
    VN_Mesh *mesh = withShapes().mesh();
    for (auto _ : state)
        for (int i = 0; i < mesh->nbVertices; ++i)
            mesh->vertices[i].position.z += 0.001f;
    tell(state);
}
BENCHMARK(PlainPass)->UseRealTime()->Unit(benchmark::kMillisecond);

static void Shapes(benchmark::State &state)
{
    __VN_Model *model = withShapes().model;
    model->shapeInterp = int16_t(state.range(0));
    for (auto _ : state)
        if (model->shapeInterp == VN_SHAPES_WEIGHTED)
            vn_shapesBlendByWeights(model, VN_frameToSec(14));
        else
            vn_shapesBlendAt(model, 1.25f);
    tell(state);
}
BENCHMARK(Shapes)
    ->Arg(VN_SHAPES_LINEAR)
    ->Arg(VN_SHAPES_CARDINAL)
    ->Arg(VN_SHAPES_WEIGHTED)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

static void Clusters(benchmark::State &state)
{
    static Deformed scene;
    if (!scene.model->klusters) {
        for (int i = 0; i < scene.mesh()->nbVertices; ++i)
            scene.mesh()->vertices[i].flags = i % 2;
        vn_klusterSetFromTagged(scene.model, VN_klusterAddToList(scene.model, strdup("half"), 1));
        for (int frame : {1, 11, 21}) {
            VN_frameCurrent = frame;
            vn_clusterAddKey(scene.model);
        }
    }
    for (auto _ : state)
        vn_clustersMovePoints(scene.model, VN_frameToSec(14));
    tell(state);
}
BENCHMARK(Clusters)->UseRealTime()->Unit(benchmark::kMillisecond);
