// 20,000 models in hierarchies 1, 10 and 1,000 deep: what a change costs for each model that it affects. No time may
// grow with the square of the scene.

#include <benchmark/benchmark.h>

#include <vector>

#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform.h"

namespace
{

constexpr int MODELS = 20000;

// The roots own the hierarchies. The list of all models has each father before its sons, which
// PlaceEveryModelByItself needs, since a son is placed relative to its father.
struct Scene {
    std::vector<__VN_Model *> roots, models;

    explicit Scene(int depth)
    {
        for (int i = 0; i < MODELS; ++i) {
            __VN_Model *model = VN_modelAllocate("part");
            model->trans = {0.1f, 0.2f, 0.3f};
            model->vrot = {0.01f, 0.02f, 0.03f};
            // With depth 10, models 0, 10, 20 and so on are roots and each other model hangs below
            // the one made before it, which gives 2000 chains of ten. With depth 1 all models are
            // roots.
            if (i % depth == 0)
                roots.push_back(model);
            else
                VN_modelCreateParentship(models.back(), model);
            models.push_back(model);
        }
    }
    ~Scene()
    {
        // Only roots are disposed of. Their sons go with them, and must not be disposed of through
        // the other list.
        for (__VN_Model *root : roots)
            VN_modelDispose(&root, VN_WITHOUT_BROTHERS);
    }
};

} // namespace

static void PropagateWholeScene(benchmark::State &state)
{
    // One call for a root updates its whole branch, so depth 1 means 20,000 calls and depth 1000
    // only 20.
    Scene scene(int(state.range(0)));
    for (auto _ : state)
        for (__VN_Model *root : scene.roots)
            VN_modelUpdateSonState(nullptr, root, VN_WITH_SUBTREE);
    state.SetItemsProcessed(state.iterations() * MODELS);
}
BENCHMARK(PropagateWholeScene)->Arg(1)->Arg(10)->Arg(1000)->Unit(benchmark::kMillisecond);

// A frame in which every model moves: each gets its own transformation, fathers first.
static void PlaceEveryModelByItself(benchmark::State &state)
{
    Scene scene(int(state.range(0)));
    for (auto _ : state)
        for (__VN_Model *model : scene.models)
            VN_modelUpdateSonState(model->father, model, VN_MODEL_ALONE);
    state.SetItemsProcessed(state.iterations() * MODELS);
}
BENCHMARK(PlaceEveryModelByItself)->Arg(1)->Arg(10)->Arg(1000)->Unit(benchmark::kMillisecond);

static void LinkAndDisposeOfBrothers(benchmark::State &state)
{
    const int count = int(state.range(0));
    for (auto _ : state) {
        __VN_Model *father = VN_modelAllocate("father");
        // All sons hang directly below one father. If linking had to walk past the earlier
        // brothers, the time for one son would grow from 1000 to 100,000 of them.
        for (int i = 0; i < count; ++i)
            VN_modelCreateParentship(father, VN_modelAllocate("son"));
        VN_modelDispose(&father, VN_WITHOUT_BROTHERS);
    }
    state.SetItemsProcessed(state.iterations() * count);
}
BENCHMARK(LinkAndDisposeOfBrothers)->Arg(1000)->Arg(100000)->Unit(benchmark::kMillisecond);

static void AddAHierarchyAndFindItsNodes(benchmark::State &state)
{
    Scene scene(int(state.range(0)));
    // Points into the global array of lists, so no further list should be added while it is in
    // use.
    VN_GrafList *list = &VN_grafLists[VN_grafListAdd()];
    for (auto _ : state) {
        for (__VN_Model *root : scene.roots)
            VN_graflistAddData(list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // Only roots were added, yet a node is looked up for each model below them too.
        for (__VN_Model *model : scene.models)
            benchmark::DoNotOptimize(VN_findGlData(list, model, VN_GRAF_MODEL));
        // Removes the nodes but leaves the models, which the next iteration adds again.
        VN_graflistClear(list);
    }
    state.SetItemsProcessed(state.iterations() * MODELS);
}
BENCHMARK(AddAHierarchyAndFindItsNodes)->Arg(10)->Arg(1000)->Arg(20000)->Unit(benchmark::kMillisecond);
