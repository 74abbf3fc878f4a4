// Reading the files of a scene's elements. The time for one element must not grow with the scene.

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
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/load_steps.h"
#include "core/geometry/mesh.h"
#include "core/model/model.h"
#include "core/system/byteorder.h"
#include "core/system/process.h"

namespace
{

// A strip of triangles; null for 0
VN_Mesh *strip(int triangles)
{
    // With null the caller adds no mesh, so the model's file holds no geometry.
    if (triangles == 0)
        return nullptr;
    VN_Mesh *mesh = VN_meshAllocate();
    // The first triangle takes three vertices and each further one adds a single vertex.
    mesh->nbVertices = triangles + 2;
    mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
    // Vertices alternate between the two edges of the strip: (0,0), (0,1), (1,0), (1,1) and so on.
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position = {float(i / 2), float(i % 2), 0};
    mesh->nbPolygons = triangles;
    mesh->polygons = VN_polygonAllocate(triangles);
    // Odd triangles swap their last two corners so that they all wind the same way: triangle 0 is
    // 0, 1, 2 and triangle 1 is 1, 3, 2.
    for (int i = 0; i < triangles; ++i)
        VN_polygonInitialize(&mesh->polygons[i], 3, i, i + 1 + i % 2, i + 2 - i % 2);
    // Comes after the vertices and polygons have been filled in.
    VN_meshUpdate(mesh);
    return mesh;
}

// Models that have been entered by a description but not yet read, and their files: one for each model, or one for a
// hierarchy that holds them all.
struct Scene {
    VN_ElemDict dict;
    VN_DbInfo db = {};
    std::string folder;

    // Builds each model, writes it to a file and disposes of it, leaving only an element without
    // data. That is the state from which VN_elemdictReadElements starts.
    Scene(int count, bool hierarchy, int triangles = 0)
    {
        VN_standaloneRenderer = 1;
        VN_elemdictInit(&dict);
        VN_elemdictLoadChapters(&dict, &VN_cid, /*isScene=*/1);
        if (VN_RD.count == 0)
            VN_dbLoadRelationDictionary(&dict, &VN_RD, "rsrc/Relations.rsrc", /*report=*/1);

        std::string name = std::filesystem::temp_directory_path() / "benchXXXXXX";
        // mkdtemp changes the string in place and returns it, so folder gets the final name.
        folder = mkdtemp(name.data());
        std::filesystem::create_directory(folder + "/MODELS");
        VN_dbInfoInit(&db);
        db.path = strdup(folder.c_str());

        __VN_Model *top = nullptr;
        for (int i = 0; i < count; ++i) {
            __VN_Model *model = VN_modelAllocate(("m" + std::to_string(i)).c_str());
            if (VN_Mesh *mesh = strip(triangles))
                VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh);
            // The node carries the name under which the file is written, such as m5.1-0, so that
            // the element and its file match.
            VN_DbListNode *node = VN_dbScnGetListNode((model->name + std::string(".1-0")).c_str(),
                                                      /*extra=*/nullptr, /*cutSuffix=*/0);
            VN_elemdictAddElem(&dict, chapters::models, node, /*data=*/nullptr, /*grafNode=*/nullptr,
                               /*sceneId=*/0, /*dscId=*/0);
            // All later models become direct children of the first, so the hierarchy is wide and
            // only two levels deep. The dictionary gets the same link as the models themselves,
            // from element i to element 0.
            if (hierarchy && top) {
                VN_modelCreateParentship(top, model);
                VN_elemdictAddRelation(&dict, &VN_RD, i, /*dest=*/0, VN_REL_PARENT_LINK);
            } else {
                top = model;
            }
            // Separate models are written at once, so only one is in memory at a time. A hierarchy
            // has to wait until its last child is attached.
            if (!hierarchy)
                writeAndDispose(model);
        }
        if (hierarchy)
            writeAndDispose(top);
        // Needs the parent links, so it runs after all of them have been entered.
        VN_elemdictUpdateHierInfo(&dict, chapters::models, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK);
    }

    ~Scene()
    {
        free(db.path);
        free(db.curChap);
        free(db.curChapPath);
        VN_elemdictDispose(&dict, /*keepSelectedNodes=*/0);
        std::filesystem::remove_all(folder);
    }

    // The path has no extension; the file that ReadAndSwapFiles opens ends in .hrc. Disposing of
    // the top model of a hierarchy takes its children along.
    void writeAndDispose(__VN_Model *model)
    {
        VN_elemdictWriteModel((folder + "/MODELS/" + model->name + ".1-0").c_str(), model);
        VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    }

    // Deletes the models that were read, so that the elements are again as the description left them.
    void forgetObjects()
    {
        VN_ElemList &list = dict.chapters[chapters::models];
        std::vector<__VN_Model *> roots;
        for (int i = 0; i < list.nbElems; ++i) {
            // Null before the first read, when there is nothing to delete and the loop just sets
            // the state again.
            __VN_Model *model = vn_modelOf(list.elems[i]);
            if (model && !model->father)
                roots.push_back(model);
            // The pointer is cleared for children as well as roots, since disposing of a root
            // below frees them too.
            list.elems[i]->data = nullptr;
            list.elems[i]->isNew = VN_ELEM_LOADING;
        }
        // Runs only after the loop above has looked at each model's father, which might already be
        // freed otherwise.
        for (__VN_Model *model : roots)
            VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    }
};

} // namespace

static void readScene(benchmark::State &state, bool hierarchy, int triangles = 0)
{
    Scene scene(int(state.range(0)), hierarchy, triangles);
    for (auto _ : state) {
        state.PauseTiming();
        // Without this, the second pass would find the elements already read and would have
        // nothing to load. Deleting the models isn't timed.
        scene.forgetObjects();
        state.ResumeTiming();
        VN_elemdictReadElements(&scene.dict, &scene.db);
    }
    const VN_ElemList &list = scene.dict.chapters[chapters::models];
    // Looks only at the last element, and only after the loop, so that the check costs no measured
    // time.
    if (!list.elems[list.nbElems - 1]->data)
        state.SkipWithError("not read");
    // The models of the last pass are still there. The destructor of Scene disposes of the
    // dictionary but not of them, so they are deleted here.
    scene.forgetObjects();
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

// Arguments: the number of models, and the triangles of each
static void ReadModelFiles(benchmark::State &state)
{
    readScene(state, /*hierarchy=*/false, int(state.range(1)));
}

// The least work of any reader: reads each file into fresh memory and swaps its bytes
static void ReadAndSwapFiles(benchmark::State &state)
{
    Scene scene(int(state.range(0)), /*hierarchy=*/false, int(state.range(1)));
    for (auto _ : state) {
        // Keeps each block until the end of the pass. If they were freed one by one, malloc could
        // hand out the same memory again and the reads wouldn't go to fresh memory.
        std::vector<void *> blocks;
        for (int i = 0; i < state.range(0); ++i) {
            const std::string path = scene.folder + "/MODELS/m" + std::to_string(i) + ".1-0.hrc";
            // The file is handled as words of 4 bytes, the unit in which the bytes are swapped.
            const size_t words = std::filesystem::file_size(path) / 4;
            FILE *file = fopen(path.c_str(), "rb");
            blocks.push_back(malloc(words * 4));
            benchmark::DoNotOptimize(VN_byteswap_fread(blocks.back(), 4, words, file));
            fclose(file);
        }
        // Freeing the blocks isn't measured.
        state.PauseTiming();
        for (void *block : blocks)
            free(block);
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

static void manyFiles(benchmark::internal::Benchmark *bench)
{
    // Four combinations: 1000 or 10000 models, each without a mesh or with 500 triangles.
    bench->ArgNames({"models", "triangles"})->ArgsProduct({{1000, 10000}, {0, 500}});
    // The CPU time covers all threads of the process, and the rates are based on elapsed time, so
    // work done on other threads is counted properly.
    bench->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
}
BENCHMARK(ReadModelFiles)->Apply(manyFiles);
BENCHMARK(ReadAndSwapFiles)->Apply(manyFiles);

static void ReadOneHierarchy(benchmark::State &state)
{
    // Leaves the triangles at 0, so this measures the models and their links without geometry.
    readScene(state, /*hierarchy=*/true);
}
BENCHMARK(ReadOneHierarchy)->Arg(1000)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);

static void RenameDuplicates(benchmark::State &state)
{
    // The files are never read here; only the elements and their names are used.
    Scene scene(int(state.range(0)), /*hierarchy=*/true);
    VN_ElemList &list = scene.dict.chapters[chapters::models];
    for (auto _ : state) {
        state.PauseTiming();
        // Each pass starts from the extreme case in which all models share one name. The names are
        // set again while the timer is paused, so that it doesn't depend on what the previous
        // check left behind.
        for (int i = 0; i < list.nbElems; ++i)
            vn_dbListNodeSetName(list.elems[i]->listNode, "same");
        state.ResumeTiming();
        VN_dbCheckDuplicateNames(&scene.dict);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(RenameDuplicates)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
