/*
 * Writes models to files, reads them back and compares, mostly by writing the result again and
 * looking for the first byte that differs. Several tests compare two ways of reading the same
 * bytes: by many threads or one, with links made at once or later, from memory or from disk.
 * Random damage comes from generators with fixed seeds, so each run sees the same damage.
 * VN_standaloneRenderer, VN_objectPath and the input chosen by ElementInput::nextComesFrom outlast
 * a single call, so the tests put them back.
 */
#include <gtest/gtest.h>
#include <string.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <random>
#include <thread>

#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/element_stream.h"
#include "core/database/elementfile/files_ahead.h"
#include "core/database/elementfile/link_meshes.h"
#include "core/database/elementfile/model_node.h"
#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_topology.h"
#include "core/geometry/spline.h"
#include "core/kinematics/dynamics.h"
#include "core/model/model.h"
#include "core/system/process.h"
#include "core/system/read_file.h"
#include "tests/database/memory_file.h"
#include "tests/database/sample_files.h"
#include "tests/database/sample_models.h"
#include "tests/folder.h"

// Makes a new hierarchy, which the caller disposes of, or returns null if the bytes can't be read.
// The stream has a descriptor, so large meshes may be read by several threads.
static __VN_Model *readModel(const std::string &bytes)
{
    return readFrom(bytes, [](FILE *file) { return VN_fdmodelBinaryRead(file, nullptr, 0); });
}

// Counts the equal bytes at the start and stops at the end of the shorter string: "abc" and "abcd"
// give 3. The result alone doesn't show that one has more bytes, hence the separate comparisons of
// sizes.
static size_t firstDifference(const std::string &a, const std::string &b)
{
    return std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first - a.begin();
}

// If the bytes can't be read, this records a failure and returns an empty string, so the caller
// can go on to the next version.
static std::string writtenAgain(const std::string &bytes, float version, bool tagged)
{
    __VN_Model *read = readModel(bytes);
    EXPECT_NE(read, nullptr);
    const std::string again = read ? modelFile(read, version, tagged) : "";
    vn_hierarchyDispose(&read);
    return again;
}

// Written and read twice, since each reading reverses the order of the metaball groups.
TEST(ModelFile, RoundTripsInEveryVersionAndForm)
{
    constexpr float versions[] = {2.5f, 2.6f,  2.64f, 2.66f, 2.695f,  2.7f, 2.9f,
                                  3.0f, 3.05f, 3.1f,  3.49f, 3.4909f, 3.5f, 3.7f};

    __VN_Model *sample = sampleHierarchy();
    for (const float version : versions)
        for (const bool tagged : {false, true}) {
            // With equal sizes, a first difference at once.size() means that all bytes agree. The
            // 14 versions in two forms make 28 such comparisons.
            const std::string once = modelFile(sample, version, tagged);
            const std::string again = writtenAgain(writtenAgain(once, version, tagged), version, tagged);
            EXPECT_EQ(once.size(), again.size()) << version << " tagged " << tagged;
            EXPECT_EQ(firstDifference(once, again), once.size()) << version << " tagged " << tagged;
        }
    vn_hierarchyDispose(&sample);
}

// Each child and each sibling is a nested record, and a scene may have tens of thousands of either.
TEST(ModelFile, HierarchiesMayBeWideAndDeep)
{
    constexpr int count = 50000;
    for (const bool deep : {false, true}) {
        __VN_Model *top = VN_modelAllocate("top"), *last = top;
        for (int i = 0; i < count; ++i) {
            // The first model is the son of top in both forms. Later ones become the son of the
            // one before if deep, else its brother, which gives 50000 levels or 50000 siblings.
            __VN_Model *model = VN_modelAllocate("m");
            (deep || last == top ? last->son : last->brother) = model;
            model->father = deep ? last : top;
            last = model;
        }
        const std::string bytes = modelFile(top, 3.7f, /*tagged=*/false);
        VN_modelDispose(&top, VN_WITHOUT_BROTHERS);

        __VN_Model *read = readModel(bytes);
        ASSERT_NE(read, nullptr);
        EXPECT_EQ(VN_modelNbSubModels(read), count);
        vn_hierarchyDispose(&read);
    }
}

static __VN_Model *find(__VN_Model *top, const char *name)
{
    // Null as the previous model asks for the first son of top; after that each step goes on from
    // the model just seen, through the whole hierarchy below top.
    for (__VN_Model *model = top; model; model = VN_modelNextSon(top, model == top ? nullptr : model))
        if (strcmp(model->name, name) == 0)
            return model;
    return nullptr;
}

TEST(ModelFile, AnUpdateAddsShapesAndLeavesTheRest)
{
    __VN_Model *sample = sampleHierarchy();
    // The file is written before curve gets its new name and place, so it holds the old ones. The
    // update must add the curve's geometry as a second shape and not bring the old values back.
    const std::string bytes = modelFile(sample, 3.7f, /*tagged=*/false);
    __VN_Model *curve = find(sample, "curve"), *ball = find(sample, "left");
    VN_modelChangeName(curve, "mine");
    curve->trans = {7, 8, 9};

    EXPECT_EQ(readFrom(bytes, [&](FILE *file) { return VN_fdmodelBinaryRead(file, sample, 1); }), sample);
    EXPECT_EQ(curve->nbdef, 2);
    EXPECT_STREQ(curve->name, "mine");
    EXPECT_EQ(curve->trans.z, 9.0f);
    EXPECT_EQ(ball->nbdef, 1);

    // A hierarchy of another structure can't be updated from the file.
    __VN_Model *other = VN_modelAllocate("other");
    // A refused update returns null but doesn't dispose of the model passed in, which still
    // belongs to the test.
    EXPECT_EQ(readFrom(bytes, [&](FILE *file) { return VN_fdmodelBinaryRead(file, other, 1); }), nullptr);
    VN_modelDispose(&other, VN_WITHOUT_BROTHERS);
    vn_hierarchyDispose(&sample);
}

static std::string tagsOf(const __VN_Model *model)
{
    std::string tags;
    for (const __VN_UserNode *node = model->userData; node; node = node->next)
        tags += std::string(node->tag) + " ";
    return tags;
}

// Until version 3.5, tags had four letters. The tags of this program then got an underscore, those of custom effects
// didn't.
TEST(ModelFile, UserDataKeepTheirTagsOrGetTodaysForm)
{
    // Each tag is followed by a space, as tagsOf joins them. Version 3.0 loses the long tag, 3.495
    // keeps it but still turns note into _note, and 3.7 gives back all four unchanged.
    const struct {
        float version;
        const char *tags;
    } cases[] = {
        {3.0f, "_note CUSB _abcd "},
        {3.495f, "_note CUSB _abcd _a longer tag "},
        {3.7f, "note CUSB _abcd _a longer tag "},
    };

    __VN_Model *model = VN_modelAllocate("m");
    __VN_UserNode **end = &model->userData;
    for (const char *tag : {"note", "CUSB", "_abcd", "_a longer tag"}) {
        *end = vn_newUserNode(tag, 1);
        end = &(*end)->next;
    }
    for (const auto &given : cases) {
        __VN_Model *read = readModel(modelFile(model, given.version, /*tagged=*/false));
        EXPECT_EQ(tagsOf(read), given.tags) << given.version;
        vn_hierarchyDispose(&read);
    }
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

// ---- Files on disk

// A net of side x side squares. From the square `firstCut` on, one in `cutOneIn` is cut into two triangles; 0: none
static __VN_Model *largeNet(int cutOneIn, int side = 80, int firstCut = 0)
{
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->nbVertices = (side + 1) * (side + 1);
    mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position = {float(i % (side + 1)), float(i / (side + 1)), float(i % 7)};
    // Room for the largest case, where each square becomes two triangles. The count nbPolygons
    // grows as polygons are filled in: 80 x 80 squares with one cut in 3 give 6400 + 2134 = 8534.
    mesh->polygons = VN_polygonAllocate(2 * side * side);
    for (int i = 0; i < side * side; ++i) {
        // The corners in order round the square. With side 80, square 81 is the second in the
        // second row and gets a = 82, b = 83, c = 164 and d = 163.
        const int a = i / side * (side + 1) + i % side, b = a + 1, c = a + side + 2, d = a + side + 1;
        if (cutOneIn && i % cutOneIn == 0 && i >= firstCut) {
            VN_polygonInitialize(&mesh->polygons[mesh->nbPolygons++], 3, a, b, c);
            VN_polygonInitialize(&mesh->polygons[mesh->nbPolygons++], 3, a, c, d);
        } else {
            VN_polygonInitialize(&mesh->polygons[mesh->nbPolygons++], 4, a, b, c, d);
        }
    }
    VN_meshUpdate(mesh);
    // Edges are numbered from 1. Every fifth is marked as hard, so that the file also has flags
    // that don't follow from the polygons.
    for (int e = 1; e <= mesh->nbEdges; e += 5)
        vn_meshEdge(mesh, e).flags |= VN_EDGE_HARD_BY_HAND;
    return VN_modelGetNode(mesh, VN_MODELTYPE_MESH, "net");
}

// A large mesh is read on all cores if the stream has a descriptor, else by one thread. Both must give the same, also
// for damaged files.
TEST(ModelFile, LargeMeshesAreTheSameReadAtOnceAndInTurn)
{
    const auto expectSame = [](std::string bytes, const std::string &what) {
        __VN_Model *atOnce = readModel(bytes);
        // A stream from fmemopen has no descriptor, which forces the reading by one thread. It
        // needs a writable pointer, hence the string passed by value.
        FILE *stream = fmemopen(bytes.data(), bytes.size(), "rb");
        __VN_Model *inTurn = VN_fdmodelBinaryRead(stream, nullptr, 0);
        fclose(stream);
        ASSERT_EQ(inTurn == nullptr, atOnce == nullptr) << what;
        if (!atOnce)
            return;
        VN_modelChangeName(atOnce, inTurn->name); // a model without a name got a number
        const std::string a = modelFile(atOnce, 3.7f, /*tagged=*/false),
                          b = modelFile(inTurn, 3.7f, /*tagged=*/false);
        EXPECT_EQ(b.size(), a.size()) << what;
        EXPECT_EQ(b.size(), firstDifference(b, a)) << what;
        vn_hierarchyDispose(&atOnce);
        vn_hierarchyDispose(&inTurn);
    };

    for (const int cutOneIn : {0, 1, 3}) {
        __VN_Model *net = largeNet(cutOneIn);
        const std::string content = modelFile(net, 3.7f, /*tagged=*/false);
        VN_modelDispose(&net, VN_WITHOUT_BROTHERS);
        const std::string what = "one cut in " + std::to_string(cutOneIn);
        expectSame(content, what);
        EXPECT_EQ(content, writtenAgain(content, 3.7f, false));

        std::mt19937 random(7);
        for (int i = 0; i < 12; ++i) {
            expectSame(content.substr(0, 1 + random() % content.size()), what + ", cut short");
            std::string damaged = content;
            // Flips a single bit, from byte 700 on. The start of the file stays intact, and the
            // file must be longer than that, as those of the nets are.
            damaged[700 + random() % (damaged.size() - 700)] ^= char(1 << random() % 8);
            expectSame(damaged, what + ", damaged");
        }
    }
}

// With two bytes too many before a son's name, the models after it seem to be siblings of the top model.
TEST(ModelFile, ADamagedOneHasOneTop)
{
    __VN_Model *top = VN_modelAllocate("top"), *last = VN_modelAllocate("last");
    VN_modelCreateParentship(top, VN_modelAllocate("first"));
    VN_modelCreateParentship(top, last);
    const std::string content = modelFile(top, 3.7f, /*tagged=*/false);
    VN_modelDispose(&top, VN_WITHOUT_BROTHERS);

    int nbRead = 0;
    for (const char *name : {"first", "last"})
        for (size_t before = 0; before < 8; ++before) {
            std::string damaged = content;
            // Puts two zero bytes at each of eight places, from directly before the name to seven
            // bytes ahead of it.
            damaged.insert(content.find(name) - before, 2, '\0');
            __VN_Model *read = readModel(damaged);
            // Refusing the file is fine as well. The count of those that were read makes sure the
            // checks below ran at least once.
            if (!read)
                continue;
            ++nbRead;
            EXPECT_EQ(nullptr, read->brother) << name << before;
            for (const __VN_Model *son = read->son; son; son = son->brother)
                EXPECT_EQ(read, son->father) << name << before;
            vn_hierarchyDispose(&read);
        }
    EXPECT_GT(nbRead, 0);
}

// While the first polygons all have the same number of corners, threads read ahead on that assumption. Another thread
// may already have found polygons with other numbers.
TEST(ModelFile, ALargeMeshIsWholeEachTime)
{
    constexpr int side = 92, cut = 100;
    // Of 8464 squares the last 100 are cut, so 8364 polygons with four corners come before the
    // first triangle and the mesh has 8564 polygons.
    __VN_Model *net = largeNet(/*cutOneIn=*/1, side, side * side - cut);
    const std::string content = modelFile(net, 3.7f, /*tagged=*/false);
    VN_modelDispose(&net, VN_WITHOUT_BROTHERS);
    // Whether the threads get in each other's way depends on their timing, so one reading would
    // prove little.
    for (int i = 0; i < 300; ++i) {
        __VN_Model *read = readModel(content);
        ASSERT_TRUE(read);
        ASSERT_EQ(side * side + cut, static_cast<VN_Mesh *>(read->definition)->nbPolygons) << i;
        vn_hierarchyDispose(&read);
    }
}

// The borders of a mesh follow from its polygons, and are also marked in its edges. Wrong marks must not matter.
TEST(ModelFile, BordersFollowThePolygonsWhateverTheirMarksSay)
{
    for (const bool isRenderer : {false, true}) {
        __VN_Model *net = largeNet(/*cutOneIn=*/1, 100);
        auto *mesh = static_cast<VN_Mesh *>(net->definition);
        for (int edge = 1; edge <= mesh->nbEdges; edge += 7)
            vn_meshEdge(mesh, edge).flags ^= VN_EDGE_BORDER;
        const std::string bytes = modelFile(net, 3.7f, /*tagged=*/false);
        VN_modelDispose(&net, VN_WITHOUT_BROTHERS);

        // Set for this one reading only, since the flag is global and would change how later tests
        // read.
        VN_standaloneRenderer = isRenderer;
        __VN_Model *read = readModel(bytes);
        VN_standaloneRenderer = 0;
        mesh = static_cast<VN_Mesh *>(read->definition);
        // After reading as a renderer the mesh may still lack its edges, so they are made before
        // the mesh is checked.
        vn_meshNeedLinks(mesh);
        EXPECT_TRUE(VN_validMesh(mesh, 1));
        vn_hierarchyDispose(&read);
    }
}

// After edits, edges have other numbers than in a new mesh. Programs refer to edges by number, and some commands use
// their order.
TEST(ModelFile, EditedMeshesKeepTheNumbersOfTheirEdges)
{
    const struct {
        const char *what;
        std::function<void(VN_Mesh *)> edit;
    } cases[] = {
        {"a vertex on an edge",
         [](VN_Mesh *mesh) {
             VN_addVertexToMesh(mesh, {2.5f, 2, 3}, 40);
         }},
        {"an edge across a polygon",
         [](VN_Mesh *mesh) { vn_addEdgeToMesh(mesh, 0, mesh->polygons[0].nodes[2].vertex); }},
        {"a vertex less", [](VN_Mesh *mesh) { vn_removeVertexFromMesh(mesh, 10); }},
        {"an edge less", [](VN_Mesh *mesh) { vn_removeEdgeFromMesh(mesh, 30); }},
        {"a polygon less",
         [](VN_Mesh *mesh) {
             mesh->polygons[3].flags |= VN_POLYGON_SELECTED;
             VN_meshDeletePolygonSelected(mesh, /*byTag=*/0);
         }},
    };
    for (const int side : {6, 130}) // small meshes are read by other code
        for (const auto &[what, edit] : cases) {
            __VN_Model *net = largeNet(/*cutOneIn=*/0, side);
            auto *mesh = static_cast<VN_Mesh *>(net->definition);
            edit(mesh);
            ASSERT_TRUE(VN_validMesh(mesh, 1)) << what;
            const std::string bytes = modelFile(net, 3.7f, /*tagged=*/false);
            VN_modelDispose(&net, VN_WITHOUT_BROTHERS);

            __VN_Model *read = readModel(bytes);
            ASSERT_TRUE(read) << what;
            EXPECT_TRUE(VN_validMesh(static_cast<VN_Mesh *>(read->definition), 1)) << what;
            // The numbers are checked through the file: the mesh that was read must give the same
            // bytes when written again.
            EXPECT_EQ(bytes.size(), firstDifference(bytes, modelFile(read, 3.7f, false)))
                << what << ", " << side;
            vn_hierarchyDispose(&read);
        }
}

// A renderer makes the edges and fans of a large mesh when they are first needed, on any thread. They must be the same
// as those made at once, also for damaged files.
TEST(ModelFile, RenderersLinkLargeMeshesLater)
{
    __VN_Model *net = largeNet(/*cutOneIn=*/1, 100);
    const std::string content = modelFile(net, 3.7f, /*tagged=*/false);
    VN_modelDispose(&net, VN_WITHOUT_BROTHERS);

    std::mt19937 random(9);
    for (int i = 0; i < 8; ++i) {
        std::string bytes = content;
        if (i > 0)
            bytes[700 + random() % (bytes.size() - 700)] ^= char(1 << random() % 8);

        __VN_Model *linked = readModel(bytes);
        VN_standaloneRenderer = 1;
        __VN_Model *waiting = readModel(bytes);
        VN_standaloneRenderer = 0;
        ASSERT_EQ(linked == nullptr, waiting == nullptr) << i;
        if (!linked)
            continue;

        auto *mesh = static_cast<VN_Mesh *>(waiting->definition);
        if (i == 0) {
            EXPECT_FALSE(mesh->edges);
            // Taken before the links exist: making them must not count as a change of the mesh.
            const uint64_t state = vn_meshState(mesh);
            std::vector<std::jthread> threads;
            for (int k = 0; k < 4; ++k)
                threads.emplace_back([=] {
                    // The four threads may ask at the same time. Each must find the links complete
                    // when its own call returns: 10000 squares cut in two give 20000 triangles,
                    // and the last edge belongs to the last one, with index 19999.
                    vn_meshNeedLinks(mesh);
                    EXPECT_EQ(20000, mesh->nbPolygons);
                    EXPECT_EQ(20000, vn_meshEdge(mesh, mesh->nbEdges).polygon1 + 1);
                });
            // Destroying a jthread joins it, so no thread still works on the mesh when its state
            // is compared.
            threads.clear();
            EXPECT_EQ(state, vn_meshState(mesh));
            EXPECT_TRUE(VN_validMesh(mesh, 1));
        }
        VN_modelChangeName(waiting, linked->name);
        // For the damaged files the test hasn't asked for the links, so writing has to work on a
        // mesh as the renderer's reading left it.
        EXPECT_EQ(modelFile(linked, 3.7f, false), modelFile(waiting, 3.7f, false)) << i;
        vn_hierarchyDispose(&linked);
        vn_hierarchyDispose(&waiting);
    }
}

// Many small files are read into memory together, and their meshes are linked when all are read. The result must be the
// same as for single files, also for damaged ones.
TEST(ModelFile, SmallFilesAreTheSameReadFromMemory)
{
    std::vector<std::string> files = {sampleModelFile(3.7f, /*tagged=*/false),
                                      sampleModelFile(3.7f, /*tagged=*/true),
                                      sampleModelFile(2.6f, /*tagged=*/false)};
    for (const int cutOneIn : {0, 1, 3}) {
        __VN_Model *net = largeNet(cutOneIn);
        static_cast<VN_Mesh *>(net->definition)->polygons[7].material = 3; // the model has no such material
        files.push_back(modelFile(net, 3.7f, /*tagged=*/false));
        VN_modelDispose(&net, VN_WITHOUT_BROTHERS);
    }
    std::mt19937 random(3);
    for (int i = 0; i < 60; ++i) {
        // The six files take turns, and as six is even, files 0, 2 and 4 are those cut short and
        // 1, 3 and 5 those with a flipped bit, ten times each. Together with the intact ones this
        // makes 66 files.
        std::string damaged = files[size_t(i % 6)];
        if (i % 2)
            damaged[700 + random() % (damaged.size() - 700)] ^= char(1 << random() % 8);
        else
            damaged.resize(1 + random() % damaged.size());
        files.push_back(damaged);
    }

    const OwnFolder directory;
    std::vector<std::string> names, paths;
    for (size_t i = 0; i < files.size(); ++i) {
        names.push_back(directory / std::to_string(i));
        paths.push_back(names.back() + ".hrc");
        std::ofstream(paths.back(), std::ios::binary) << files[i];
    }
    FilesAhead ahead;
    ASSERT_EQ(files.size(), ahead.fetch(paths));

    struct Read {
        __VN_Model *model;
        bool wasCut;
    };
    const auto read = [&](size_t i) {
        // The flag is global, so it is cleared first; otherwise a mark left by an earlier file
        // would be blamed on this one.
        vn_fileWasCut = false;
        __VN_Model *model = VN_omodelBinaryRead(names[i].c_str(), nullptr, 0);
        return Read{model, vn_fileWasCut};
    };
    std::vector<Read> together;
    {
        // Lives until the end of this block, so the meshes have their links before the models are
        // compared below.
        const vn_LinkMeshesTogether linksTogether;
        for (size_t i = 0; i < files.size(); ++i) {
            ASSERT_EQ(files[i].size() < 1 << 20, ahead.file(i) != nullptr)
                << i; // larger files aren't read ahead
            ElementInput::nextComesFrom(ahead.file(i));
            together.push_back(read(i));
        }
        // From here on files come from disk again, so the readings below don't depend on what was
        // fetched.
        ElementInput::nextComesFrom(nullptr);
    }
    for (size_t i = 0; i < files.size(); ++i) {
        Read alone = read(i);
        EXPECT_EQ(alone.wasCut, together[i].wasCut) << i;
        ASSERT_EQ(alone.model == nullptr, together[i].model == nullptr) << i;
        if (!alone.model)
            continue;
        for (__VN_Model *one = alone.model, *other = together[i].model; one && other;
             one = VN_modelNextSon(alone.model, one == alone.model ? nullptr : one),
                        other =
                            VN_modelNextSon(together[i].model, other == together[i].model ? nullptr : other))
            if (strncmp(one->name, "obj", 3) == 0 && strncmp(other->name, "obj", 3) == 0)
                VN_modelChangeName(other, one->name); // models whose names were lost have numbers
        const std::string a = modelFile(alone.model, 3.7f, /*tagged=*/false),
                          b = modelFile(together[i].model, 3.7f, /*tagged=*/false);
        EXPECT_EQ(a.size(), b.size()) << i;
        EXPECT_EQ(a.size(), firstDifference(a, b)) << i;
        vn_hierarchyDispose(&alone.model);
        vn_hierarchyDispose(&together[i].model);
    }
}

TEST(FilesAhead, TakeAsManyAsThereIsRoomFor)
{
    const OwnFolder directory;
    std::vector<std::string> paths;
    for (int i = 0; i < 80; ++i) {
        paths.push_back(directory / std::to_string(i));
        // File 3 is empty, 4 is never written, 5 has 3 MiB, and the others have 900000 bytes plus
        // their index, filled with a character of their own. Size and content thus tell which file
        // was fetched.
        const size_t size = i == 3 ? 0 : i == 5 ? 3 << 20 : 900000 + size_t(i);
        if (i != 4)
            std::ofstream(paths.back()) << std::string(size, char('0' + i));
    }

    FilesAhead ahead;
    size_t begin = 0;
    for (int times = 0; begin < paths.size(); ++times) {
        ASSERT_LT(times, 5);
        // Gets the paths not yet done and returns how many from the front it has dealt with,
        // including those without a file to give. The next round starts behind them, and five
        // rounds must do for all 80.
        const size_t count = ahead.fetch({paths.begin() + long(begin), paths.end()});
        ASSERT_GT(count, 0u);
        for (size_t i = begin; i < begin + count; ++i) {
            // Indices count from the start of the last fetch, not of the whole list.
            const FilesAhead::File *file = ahead.file(i - begin);
            ASSERT_EQ(i < 3 || i > 5, file != nullptr) << i; // these three are empty, missing and too large
            if (!file)
                continue;
            EXPECT_EQ(paths[i], file->path);
            ASSERT_EQ(900000 + i, file->size);
            EXPECT_EQ(char('0' + i), char(file->bytes[0]));
            EXPECT_EQ(char('0' + i), char(file->bytes[file->size - 1]));
        }
        EXPECT_EQ(nullptr, ahead.file(count));
        begin += count;
    }
}

TEST(ModelFile, SavingNamesTheModelAndClearsItsMarks)
{
    const OwnFolder directory;
    std::string path = directory;
    // Points into path, which must outlive its use; the pointer is cleared before the string goes.
    // The saved name loses this folder, so the model is called car-1 and not by its whole path.
    VN_objectPath = path.data();
    __VN_Model *model = VN_modelGetNode(sampleSpline(), VN_MODELTYPE_SPLINE, "old");
    model->changed = 0x3e;

    // If the file can't be written, the model doesn't change.
    EXPECT_EQ(VN_omodelBinaryWrite((directory / "missing/car").c_str(), model, 1), 0);
    EXPECT_STREQ(model->name, "old");
    EXPECT_EQ(model->changed, 0x3eu);

    EXPECT_EQ(VN_omodelBinaryWrite((directory / "car-1").c_str(), model, 1), 1);
    EXPECT_STREQ(model->name, "car-1");
    EXPECT_EQ(model->changed, 0u);

    // The geometry of a model with shapes stays marked as changed until its shape file is written.
    VN_modelAddDefinition(model, model->type, sampleSpline());
    model->changed = 0x3e;
    // Of the marks 0x3e, which are bits 1 to 5, only bit 4 (0x10) may be left after this save.
    EXPECT_EQ(VN_omodelBinaryWrite((directory / "car-2").c_str(), model, 1), 1);
    EXPECT_EQ(model->changed, 0x10u);

    __VN_Model *read = VN_omodelBinaryRead((directory / "car-1").c_str(), nullptr, 0);
    ASSERT_NE(read, nullptr);
    EXPECT_STREQ(read->name, "car-1");
    EXPECT_EQ(VN_omodelBinaryRead((directory / "nothing").c_str(), nullptr, 0), nullptr);

    VN_objectPath = nullptr;
    vn_hierarchyDispose(&read);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

TEST(ModelFile, NamesLoseTheObjectPathOnly)
{
    // The path goes together with the slash behind it. /db/MOD also begins the name but ends
    // inside a folder's name, so nothing is removed, and neither is with a null path.
    const struct {
        const char *path, *name;
    } cases[] = {{"/db/MODELS", "car"}, {"/db/MOD", "/db/MODELS/car"}, {nullptr, "/db/MODELS/car"}};
    for (const auto &given : cases) {
        char *name = vn_filenameCleanup("/db/MODELS/car", given.path);
        EXPECT_STREQ(name, given.name);
        free(name);
    }
}

TEST(ModelFile, WhatDoesNotFitIsRefusedAndTheOldFileStays)
{
    const OwnFolder directory;
    const std::string name = directory / "wire";
    __VN_Model *model = VN_modelGetNode(sampleSpline(), VN_MODELTYPE_SPLINE, "wire");
    ASSERT_EQ(VN_omodelBinaryWrite(name.c_str(), model, 0), 1);

    auto *spline = static_cast<VN_Spline *>(model->data[0]);
    // Swaps the keys for an array with more of them than the file can hold. The array really has
    // that length, so the count is true for whatever the writer reads before it gives up.
    free(spline->keys);
    spline->keys = VN_splineKeyAllocate(40000);
    spline->nbKey = 40000;
    EXPECT_EQ(VN_omodelBinaryWrite(name.c_str(), model, 0), 0);

    __VN_Model *read = VN_omodelBinaryRead(name.c_str(), nullptr, 0);
    ASSERT_NE(read, nullptr);
    // The four keys are those of the first save, so the failed one has neither emptied nor
    // replaced the file.
    EXPECT_EQ(static_cast<VN_Spline *>(read->data[0])->nbKey, 4);
    vn_hierarchyDispose(&read);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}
