// Saving and loading the description of a scene. The time for one element must not grow with the scene, and a load
// should take no more than twenty times what it takes to read the same file word by word.

#include <benchmark/benchmark.h>

#include <stdlib.h>
#include <string.h>

#include <filesystem>
#include <string>

#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scenefile.h"
#include "core/system/tokens.h"

namespace
{

// Models in a tree, each with ten relations.
struct Scene {
    VN_ElemDict dict;
    VN_DbInfo *db;
    std::string folder;

    explicit Scene(int count)
    {
        VN_elemdictInit(&dict);
        VN_elemdictLoadChapters(&dict, &VN_cid, /*isScene=*/1);
        if (VN_RD.count == 0)
            VN_dbLoadRelationDictionary(&dict, &VN_RD, "rsrc/Relations.rsrc", /*report=*/1);

        std::string name = std::filesystem::temp_directory_path() / "benchXXXXXX";
        folder = mkdtemp(name.data());
        db = VN_dbDirAddDatabase(&VN_dbdir, strdup("bench"), strdup(folder.c_str()));
        std::filesystem::create_directory(folder + "/SCENES");

        add(VN_CHAP_SCENES, "town.1-0");
        for (int i = 0; i < count; ++i) {
            add(VN_CHAP_MODELS, "town-model" + std::to_string(i) + ".1-0");
            VN_elemdictAddRelation(&dict, &VN_RD, i, i / 10, VN_REL_PARENT_LINK);
            for (int step = 1; step < 10; ++step)
                VN_elemdictAddUnCompleteRelation(
                    &dict, &VN_RD, chapters::models, chapters::models, i, i / (step + 1),
                    step % 2 ? VN_REL_ORIENTATION_CONSTRAINT : VN_REL_POSITION_CONSTRAINT);
        }
    }

    ~Scene()
    {
        VN_elemdictDispose(&dict, /*keepSelectedNodes=*/0);
        VN_dbDatabaseDelete(&VN_dbdir, db, /*deleteFiles=*/0, /*onlyIfEmpty=*/0, /*writeList=*/0,
                            /*listDir=*/nullptr);
        std::filesystem::remove_all(folder);
    }

    void add(VN_ChapKind kind, const std::string &name)
    {
        VN_elemdictAddElem(&dict, VN_cid.id[kind],
                           VN_dbScnGetListNode(name.c_str(), /*extra=*/nullptr, /*cutSuffix=*/0),
                           /*data=*/nullptr,
                           /*grafNode=*/nullptr, /*sceneId=*/0, /*dscId=*/0);
    }

    bool save()
    {
        return VN_dbWriteDescriptionFile(db, &dict, &VN_RD, dict.chapters[chapters::scenes].elems[0],
                                         /*unused=*/0, /*selectedOnly=*/0);
    }
};

} // namespace

static void SaveDescription(benchmark::State &state)
{
    Scene scene(int(state.range(0)));
    for (auto _ : state)
        if (!scene.save())
            state.SkipWithError("not written");
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

static void LoadDescription(benchmark::State &state)
{
    // Loads into memory that the process has used before. Fresh memory has costs that depend on the machine; on a
    // virtual machine they can exceed those of the load.
    Scene scene(int(state.range(0)));
    scene.save();
    VN_elemdictDispose(&scene.dict, /*keepSelectedNodes=*/0);
    for (auto _ : state) {
        VN_ElemDict loaded = {};
        VN_elemdictInit(&loaded);
        VN_ChapIds ids;
        VN_elemdictLoadChapters(&loaded, &ids, /*isScene=*/1);
        VN_elemdictAddElem(&loaded, chapters::scenes,
                           VN_dbScnGetListNode("town.1-0", /*extra=*/nullptr, /*cutSuffix=*/0),
                           /*data=*/nullptr, /*grafNode=*/nullptr, /*sceneId=*/0, /*dscId=*/0);
        if (!VN_elemdictExpandDscFile(scene.db, &loaded, &VN_RD, /*scene=*/0,
                                      loaded.chapters[chapters::scenes].elems[0], /*depth=*/0))
            state.SkipWithError("not read");
        state.PauseTiming();
        VN_elemdictDispose(&loaded, /*keepSelectedNodes=*/0);
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

static void ReadItsWords(benchmark::State &state)
{
    Scene scene(int(state.range(0)));
    scene.save();
    for (auto _ : state) {
        FILE *file = fopen((scene.folder + "/SCENES/town.1-0.dsc").c_str(), "rb");
        while (VN_fileTokenRead(file))
            ;
        fclose(file);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

BENCHMARK(SaveDescription)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(LoadDescription)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadItsWords)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
