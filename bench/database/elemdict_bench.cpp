// The time for one element must not grow with the scene: compare 10,000 with 100,000 elements.

#include <benchmark/benchmark.h>
#include <memory>
#include <string.h>
#include <string>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"

static const int noLimit = 32767;

namespace
{
// Models under one root, each with nine further relations.
struct Scene {
    VN_ElemDict dict;
    VN_RelDict rules;
    // One byte for each model, of which only the address matters: it serves as the model's data
    // and as the key for finding it. The vector is never resized, so the addresses stay valid.
    std::vector<char> objects;
    int models;

    explicit Scene(int count) : objects(count + 1)
    {
        VN_elemdictInit(&dict);
        VN_elemdictLoadChapters(&dict, &VN_cid, /*isScene=*/1);
        VN_reldictInit(&rules);
        models = chapters::models;
        char name[] = "type";
        // The rules are made up here instead of being read from a resource file. Their ids must
        // cover 301 to 309, which relate() uses. Only the parent link has a limit of 1.
        for (int id = 1; id <= 400; ++id)
            VN_reldictAddRelation(&rules, name, id, models, models, id % 6, id % 6, id,
                                  id == VN_REL_PARENT_LINK ? 1 : noLimit, /*dope=*/0, /*noNode=*/0,
                                  /*transfoFirst=*/0, /*copy=*/1, /*cus=*/nullptr, /*render=*/0);
    }

    ~Scene()
    {
        VN_elemdictDispose(&dict, /*keepSelectedNodes=*/0);
        VN_reldictDispose(&rules);
    }

    // Models must be added in the order 0, 1, 2 and so on, because relate() uses the same number
    // as element index.
    void addModel(int i)
    {
        VN_DbListNode *node = VN_dbListNodeAllocate();
        node->name = strdup(VN_elemdictGetNewName(&dict, models, "model"));
        // The full name is formed from the node, so the name has to be set first.
        node->fullName = VN_dbFormatFullName(node);
        VN_elemdictAddElem(&dict, models, node, &objects[i], /*grafNode=*/nullptr, /*sceneId=*/0, i);
    }

    void relate(int i)
    {
        VN_elemdictAddRelation(&dict, &rules, i, /*dest=*/0, VN_REL_PARENT_LINK);
        // Spreads the targets over earlier models: model 100 is related to 50, 33, 25 and so on
        // down to 10. For small i several steps lead to model 0, but each has its own relation id,
        // so no relation is entered twice.
        for (int step = 1; step < 10; ++step)
            VN_elemdictAddRelation(&dict, &rules, i, i / (step + 1), 300 + step);
    }
};
} // namespace

// Each new model gets a name of its own and is looked up by its object before and after.
static void BM_AddModels(benchmark::State &state)
{
    for (auto _ : state) {
        Scene scene(state.range(0));
        for (int i = 0; i < state.range(0); ++i) {
            // This lookup comes before the object is entered and so measures a miss; the one after
            // addModel() measures a hit.
            int sum = VN_elemdictFindElemByData(&scene.dict, scene.models, &scene.objects[i]);
            scene.addModel(i);
            sum += VN_elemdictFindElemByData(&scene.dict, scene.models, &scene.objects[i]);
            benchmark::DoNotOptimize(sum);
        }
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_AddModels)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);

// Ten relations for each element: a million with 100,000.
static void BM_RelateModels(benchmark::State &state)
{
    for (auto _ : state) {
        state.PauseTiming();
        // Held by a pointer so that the scene can be destroyed while the timer is paused; a local
        // object would be destroyed after it resumes.
        auto scene = std::make_unique<Scene>(state.range(0));
        for (int i = 0; i < state.range(0); ++i)
            scene->addModel(i);
        state.ResumeTiming();

        // Starts at 1, since model 0 is the root and would otherwise become its own parent.
        for (int i = 1; i < state.range(0); ++i)
            scene->relate(i);

        state.PauseTiming();
        scene.reset();
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0) * 10);
}
BENCHMARK(BM_RelateModels)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);

static void BM_FindByName(benchmark::State &state)
{
    Scene scene(state.range(0));
    for (int i = 0; i < state.range(0); ++i)
        scene.addModel(i);

    int i = 0;
    for (auto _ : state) {
        // 7919 shares no factor with 10,000 or 100,000, so each model is looked up once before any
        // comes up again, and successive lookups lie far apart.
        i = (i + 7919) % state.range(0);
        // Counts on the generated names being numbered from 1: index 7919 is looked up as
        // model7920.
        const std::string name = "model" + std::to_string(i + 1);
        benchmark::DoNotOptimize(
            VN_elemdictFindElemByPrjName(&scene.dict, scene.models, /*skip=*/nullptr, /*prefix=*/nullptr,
                                         name.c_str(), /*unused=*/nullptr, /*root=*/-1, /*loadedOnly=*/0));
    }
}
BENCHMARK(BM_FindByName)->Arg(10000)->Arg(100000);
