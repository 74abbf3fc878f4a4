// A scene is built link by link, shown as instances and emptied again: the time for one model must not depend on the
// number of models.

#include <benchmark/benchmark.h>

#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/reldict.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/material.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "core/system/thread.h"

namespace
{

// The current scene of the benchmark, with the relation dictionary loaded.
struct Scene {
    VN_GrafList *list;

    // Adds a dictionary and a list and makes them current through the indices in VN_procData,
    // which the loading below relies on to find the dictionary.
    Scene()
    {
        VN_procData->dictIndex = VN_elemdictAdd();
        VN_procData->grafIndex = VN_grafListAdd();
        VN_ElemDict *dict = VN_elemDicts[VN_procData->dictIndex];
        VN_elemdictLoadChapters(dict, &VN_cid, /*isScene=*/1);
        // A static local is initialized once in a process, so the relations are loaded for the
        // first scene and not again for each iteration.
        static const int loaded =
            VN_dbLoadRelationDictionary(dict, &VN_RD, "rsrc/Relations.rsrc", /*report=*/1);
        benchmark::DoNotOptimize(loaded);
        list = &VN_grafLists[VN_procData->grafIndex];
        // A global switch, on while a scene exists. The destructor turns it off.
        VN_historyActive = 1;
    }
    ~Scene()
    {
        // After DeleteAScene the list has been emptied before, so this also runs on an empty list.
        vn_graflistDeleteAll(list);
        VN_graflistClear(list);
        VN_historyActive = 0;
    }

    // Returns the node instead of the model, since parenting in the scene works on nodes.
    __VN_GrafNode *add() const
    {
        return VN_graflistAddData(list, VN_modelAllocate("part"), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    }
};

} // namespace

static void ParentOneByOne(benchmark::State &state)
{
    const int count = int(state.range(0)), depth = int(state.range(1));
    for (auto _ : state) {
        state.PauseTiming();
        // On the heap, so that construction and destruction can both happen while the clock stands
        // still.
        auto *scene = new Scene;
        state.ResumeTiming();
        __VN_GrafNode *root = scene->add(), *father = root;
        for (int i = 1; i < count; ++i) {
            __VN_GrafNode *node = scene->add();
            VN_modelCreateParent(father, node, VN_KEEP_SELECTION);
            // With depth 1 the father is always the root, and all nodes become its sons. With
            // depth 10, nodes 1 to 10 form a chain below the root, and node 11 starts the next
            // chain there.
            father = i % depth == 0 ? root : node;
        }
        state.PauseTiming();
        delete scene;
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * count);
}
BENCHMARK(ParentOneByOne)->ArgsProduct({{1000, 20000}, {1, 10}})->Unit(benchmark::kMillisecond);

// All models share one material: each deleted model must be removed from a long list of users.
static void DeleteAScene(benchmark::State &state)
{
    const int count = int(state.range(0)), inEach = int(state.range(1));
    for (auto _ : state) {
        state.PauseTiming();
        auto *scene = new Scene;
        __VN_Material *material = VN_materialAllocate();
        VN_graflistAddData(scene->list, material, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
        // Makes count / inEach hierarchies: 20,000 models with 1000 in each give 20 roots. The
        // count must be a multiple of inEach, or more models are made than are reported as items.
        for (int i = 0; i < count; i += inEach) {
            __VN_Model *root = VN_modelAllocate("part");
            // All parts become direct sons of the root, so the hierarchy is wide and not deep.
            // With one model in each, the loop doesn't run.
            for (int j = 1; j < inEach; ++j)
                VN_modelCreateParentship(root, VN_modelAllocate("part"));
            VN_graflistAddData(scene->list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
            // The walk starts at the root itself, so it gets the material like its sons.
            for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model))
                VN_materialAssociate(model, material);
        }
        state.ResumeTiming();
        vn_graflistDeleteAll(scene->list);
        state.PauseTiming();
        delete scene;
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * count);
}
BENCHMARK(DeleteAScene)
    ->ArgsProduct({{1000, 20000}, {1, 1000}})
    ->Args({20000, 20000})
    ->Unit(benchmark::kMillisecond);

// Expands many instances of a master that consists of 100 models.
static void ExpandInstances(benchmark::State &state)
{
    const int instances = int(state.range(0));
    const Scene scene;
    // The master counts as one of its 100 models, hence only 99 parts are added to it.
    __VN_Model *master = VN_modelAllocate("master"), *root = VN_modelAllocate("root");
    for (int i = 1; i < 100; ++i)
        VN_modelCreateParentship(master, VN_modelAllocate("part"));
    for (int i = 0; i < instances; ++i)
        VN_modelCreateParentship(root, VN_modelAllocate("instance"));
    VN_graflistAddData(scene.list, master, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_graflistAddData(scene.list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // The sons of the root were made as plain models. Here each is marked as an instance and then
    // related to the one master.
    for (__VN_Model *instance = root->son; instance; instance = instance->brother) {
        instance->role = VN_ALGO_INSTANCE;
        VN_instSetRelation(instance, master);
    }

    for (auto _ : state) {
        __VN_Model *expansion =
            VN_modelExpandAllWithoutGeometry(root, /*father=*/nullptr, /*show=*/1, /*expand=*/1);
        // Disposal is part of the measured time. The expansion is a hierarchy apart from the root,
        // which stays as it is for the next iteration.
        VN_instanceDispose(&expansion, VN_WITHOUT_BROTHERS);
    }
    // 1000 instances of 100 models count as 100,000 items in an iteration.
    state.SetItemsProcessed(state.iterations() * instances * 100);
}
BENCHMARK(ExpandInstances)->Arg(10)->Arg(1000)->Unit(benchmark::kMillisecond);
