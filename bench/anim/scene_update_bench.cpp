#include <memory>
#include <string>
#include <vector>

#include "bench/bench_scene.h"

namespace
{
// Models in hierarchies of equal depth, each with curves for its rotation about Z and its translation along X.
class AnimatedScene
{
  public:
    AnimatedScene(int count, int depth)
    {
        std::vector<__VN_Model *> models;
        for (int i = 0; i < count; ++i) {
            models.push_back(VN_modelAllocate(("m" + std::to_string(i)).c_str()));
            if (i % depth > 0)
                VN_modelCreateParentship(models[i - 1], models[i]);
            else
                roots.push_back(models[i]);
        }
        for (__VN_Model *root : roots)
            VN_graflistAddData(scene->list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        for (__VN_Model *model : models)
            for (const VN_FcurveType type : {VN_FCV_MODEL_ROTATION_Z, VN_FCV_MODEL_TRANSLATION_X})
                scene->animate(model, type, {{0, 0}, {10, 10}, {50, 50}});
    }

    ~AnimatedScene()
    {
        scene.reset();
        for (__VN_Model *root : roots)
            VN_modelDispose(&root, VN_WITHOUT_BROTHERS);
    }

    std::unique_ptr<BenchScene> scene = std::make_unique<BenchScene>();

  private:
    std::vector<__VN_Model *> roots;
};
} // namespace

// The time must not depend on the depth.
static void BM_Frame(benchmark::State &state)
{
    AnimatedScene(int(state.range(0)), int(state.range(1))).scene->timeFrames(state, state.range(0));
}
BENCHMARK(BM_Frame)
    ->Args({20000, 1})
    ->Args({20000, 10})
    ->Args({20000, 1000})
    ->Args({100000, 1})
    ->Args({100000, 10})
    ->Unit(benchmark::kMillisecond);

// Sorts the update list anew, as after a change of a relation
static void BM_Sort(benchmark::State &state)
{
    const AnimatedScene models(int(state.range(0)), int(state.range(1)));
    VN_ElemDict *dict = models.scene->dict;
    for (auto _ : state) {
        VN_elemdictUpdListSetDirty(dict);
        VN_sceneUpdateTopolist();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_Sort)->Args({20000, 1})->Args({20000, 1000})->Unit(benchmark::kMillisecond);

// Updates single models, as motion blur does. The time must depend on the inputs of the model, not on the size of the
// scene.
static void BM_OneModel(benchmark::State &state)
{
    const AnimatedScene models(int(state.range(0)), int(state.range(1)));
    VN_ElemDict *dict = models.scene->dict;
    VN_sceneUpdateItems(/*time=*/0); // sorts the update list
    const VN_ElemList &elems = dict->chapters[chapters::models];
    int next = 0;
    for (auto _ : state)
        VN_modelUpdate(vn_modelOf(elems.elems[next++ % elems.nbElems]), 0.5f, nullptr);
}
BENCHMARK(BM_OneModel)
    ->Args({1000, 10})
    ->Args({20000, 10})
    ->Args({100000, 10})
    ->Unit(benchmark::kMicrosecond);
