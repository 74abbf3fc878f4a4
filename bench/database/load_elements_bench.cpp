// The elements of a scene read their files. The time for one element must not grow with the scene.

#include <benchmark/benchmark.h>

#include <stdlib.h>
#include <string.h>

#include <filesystem>
#include <string>
#include <vector>

#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scenefile.h"
#include "core/model/model.h"
#include "core/system/process.h"

namespace
{

// Models that a description has just entered, and their files: one for each, or one for a hierarchy of all.
struct Scene {
    VN_ElemDict dict;
    VN_DbInfo db = {};
    std::string folder;

    Scene(int count, bool hierarchy)
    {
        VN_standaloneRenderer = 1;
        VN_elemdictInit(&dict);
        VN_elemdictLoadChapters(&dict, &VN_cid, 1);
        if (VN_RD.count == 0)
            VN_dbLoadRelationDictionary(&dict, &VN_RD, "rsrc/Relations.rsrc", 1);

        std::string name = std::filesystem::temp_directory_path() / "benchXXXXXX";
        folder = mkdtemp(name.data());
        std::filesystem::create_directory(folder + "/MODELS");
        VN_dbInfoInit(&db);
        db.path = strdup(folder.c_str());

        __VN_Model *top = nullptr;
        for (int i = 0; i < count; ++i) {
            __VN_Model *model = VN_modelAllocate(("m" + std::to_string(i)).c_str());
            VN_DbListNode *node =
                VN_dbScnGetListNode((model->name + std::string(".1-0")).c_str(), nullptr, 0);
            VN_elemdictAddElem(&dict, VN_cid.id[VN_CHAP_MODELS], node, nullptr, nullptr, 0, 0);
            if (hierarchy && top) {
                VN_modelCreateParentship(top, model);
                VN_elemdictAddRelation(&dict, &VN_RD, i, 0, VN_REL_PARENT_LINK, 1, 0);
            } else {
                top = model;
            }
            if (!hierarchy)
                writeAndDispose(model);
        }
        if (hierarchy)
            writeAndDispose(top);
        VN_elemdictUpdateHierInfo(&dict, VN_cid.id[VN_CHAP_MODELS], VN_RELGR_TRANSFO, VN_REL_PARENT_LINK);
    }

    ~Scene()
    {
        free(db.path);
        free(db.curChap);
        free(db.curChapPath);
        VN_elemdictDispose(&dict, 0);
        std::filesystem::remove_all(folder);
    }

    void writeAndDispose(__VN_Model *model)
    {
        VN_elemdictWriteModel((folder + "/MODELS/" + model->name + ".1-0").c_str(), model);
        VN_modelDispose(&model, 0);
    }

    // As the description left them.
    void forgetObjects()
    {
        VN_ElemList &list = dict.chapters[VN_cid.id[VN_CHAP_MODELS]];
        std::vector<__VN_Model *> roots;
        for (int i = 0; i < list.nbElems; ++i) {
            auto *model = static_cast<__VN_Model *>(list.elems[i]->data);
            if (model && !model->father)
                roots.push_back(model);
            list.elems[i]->data = nullptr;
            list.elems[i]->isNew = 1;
        }
        for (__VN_Model *model : roots)
            VN_modelDispose(&model, 0);
    }
};

} // namespace

static void readScene(benchmark::State &state, bool hierarchy)
{
    Scene scene(int(state.range(0)), hierarchy);
    for (auto _ : state) {
        state.PauseTiming();
        scene.forgetObjects();
        state.ResumeTiming();
        VN_elemdictReadElements(&scene.dict, &scene.db);
    }
    const VN_ElemList &list = scene.dict.chapters[VN_cid.id[VN_CHAP_MODELS]];
    if (!list.elems[list.nbElems - 1]->data)
        state.SkipWithError("not read");
    scene.forgetObjects();
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

static void ReadModelFiles(benchmark::State &state)
{
    readScene(state, false);
}
BENCHMARK(ReadModelFiles)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

static void ReadOneHierarchy(benchmark::State &state)
{
    readScene(state, true);
}
BENCHMARK(ReadOneHierarchy)->Arg(1000)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);

static void RenameDuplicates(benchmark::State &state)
{
    Scene scene(int(state.range(0)), true);
    VN_ElemList &list = scene.dict.chapters[VN_cid.id[VN_CHAP_MODELS]];
    for (auto _ : state) {
        state.PauseTiming();
        for (int i = 0; i < list.nbElems; ++i)
            vn_dbListNodeSetName(list.elems[i]->listNode, "same");
        state.ResumeTiming();
        VN_dbCheckDuplicateNames(&scene.dict);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(RenameDuplicates)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
