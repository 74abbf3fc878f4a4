/*
 * Feeds damaged element files to the readers and checks that they come back. A table pairs each
 * kind of file with a function that makes an undamaged sample and one that reads it and frees the
 * result. The last three tests walk this table and cut the samples, overwrite four bytes or change
 * random bytes; they expect nothing of the results, so a crash, a hang or a sanitizer report is
 * what makes them fail. The tests before them build one particular damage each and compare the
 * exact result.
 */
#include <gtest/gtest.h>

#include <math.h>

#include <array>
#include <random>
#include <vector>

#include "core/anim/fcurve.h"
#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/model_node.h"
#include "core/database/hieranim.h"
#include "core/deform/cluster.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/geometry/nurbs.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/picture/picture.h"
#include "core/system/alloc.h"
#include "core/system/read_file.h"
#include "tests/database/memory_file.h"
#include "tests/database/sample_appearance.h"
#include "tests/database/sample_files.h"
#include "tests/database/sample_models.h"

// Element files come from anywhere. Whatever they contain, a reader must end and return what it could read. The
// sanitizers find accesses outside its memory.

struct DamagedFile {
    const char *name;
    // Makes the bytes of an undamaged file. The tests call it once for each kind and damage copies
    // of the result.
    std::string (*content)();
    // Reads the file and frees whatever came of it, which may be nothing or only a part.
    void (*read)(FILE *file);
};

static void readModel(FILE *file)
{
    // A file can hold a whole hierarchy, so the sons are freed with the root.
    if (__VN_Model *model = VN_fdmodelBinaryRead(file, nullptr, 0))
        vn_hierarchyDispose(&model);
}

static void readShapes(FILE *file)
{
    // Shapes are read into an existing model. Each read gets a fresh one, so that no damage
    // carries over to the next.
    __VN_Model *model = sampleShapeModel();
    // The reader takes a name and no FILE, so it has to run inside piped(), which is given the
    // file.
    piped(file, [&] { VN_shapeBinaryRead("shape", model); });
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

static void readClusterKeys(FILE *file)
{
    __VN_Model *model = sampleShapeModel();
    piped(file, [&] { VN_clusterAnimBinaryRead("cluster", model); });
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

static void readLattices(FILE *file)
{
    // Starts at 0, so that the loop below frees nothing if the reader gives up before it sets the
    // count.
    int count = 0;
    VN_Lattice **lattices = nullptr;
    piped(file, [&] { lattices = VN_latticeReadBinaryFile("lattice", &count); });
    for (int i = 0; i < count; ++i)
        VN_latticeDispose(&lattices[i]);
    free(lattices);
}

static void readCurve(FILE *file)
{
    // The reader hands the curve back through this pointer, and the dispose call runs whether or
    // not there is one, so it must start as null.
    fcurve *curve = nullptr;
    VN_fcurveBinaryRead(file, &curve, nullptr);
    VN_fcurveDispose(&curve);
}

static void readHierarchyAnimation(FILE *file)
{
    VN_HierAnim anim;
    // The result is ignored and the struct is disposed of in every case, so the reader must leave
    // it in a state that can be freed even if the file ends early.
    vn_hieranimBinaryRead(nullptr, &anim, file);
    VN_hieranimDispose(&anim);
}

static void readMaterial(FILE *file)
{
    piped(file, [] {
        if (__VN_Material *material = VN_materialReadBinaryFile("material"))
            disposeMaterial(material);
    });
}

static void readTexture2d(FILE *file)
{
    piped(file, [] {
        if (__VN_LclMap *texture = VN_textureReadBinaryFile("texture"))
            VN_txt2dDispose(nullptr, &texture);
    });
}

static void readTexture3d(FILE *file)
{
    piped(file, [] { VN_txt3dFree(nullptr, VN_texture3DReadBinaryFile("texture")); });
}

static void readCamera(FILE *file)
{
    piped(file, [] { disposeCamera(VN_cameraReadBinaryFile("camera")); });
}

static void readLight(FILE *file)
{
    piped(file, [] { VN_lightDispose(VN_lightReadBinaryFile("light")); });
}

static std::string samplePicture()
{
    uint8_t red[60], other[60] = {};
    // Each row of 20 pixels starts with 9 changing values, 20 to 28 in the second row, and ends
    // with 11 equal ones. The writer thus gets both repeated and changing data.
    for (int i = 0; i < 60; ++i)
        red[i] = uint8_t(i % 20 < 9 ? i : 7);
    // 20 pixels by 3 rows, hence the 60 bytes of each channel.
    VN_Picture picture = {20, 3, 1, 3, 0, red, other, other, red};
    return bytesOf([&](FILE *file) { VN_fdpictureWrite(file, &picture, nullptr); });
}

// Reads line by line into rows of exactly the picture's width, so that the sanitizers find writes beyond them.
static void readPicture(FILE *file)
{
    VN_Picture picture;
    float version;
    char comment[81];
    chanals *packets;
    // Nothing below may run without a readable header, since this call sets the width that sizes
    // the rows and the packets that the line reader needs.
    if (!VN_fdpictureOpenFile(file, &picture, &version, comment, &packets))
        return;

    std::vector<uint8_t> rows[4];
    for (std::vector<uint8_t> &row : rows)
        row.resize(picture.width);
    // One row for each channel is enough, because the loop doesn't move these pointers: a line is
    // written over the one before, and a damaged height can't enlarge the buffers.
    picture.red = rows[0].data();
    picture.green = rows[1].data();
    picture.blue = rows[2].data();
    picture.alpha = rows[3].data();
    // Ends at the first line that can't be read, so a file that claims more rows than it has stops
    // when its bytes run out.
    for (int row = 0; row < picture.height && VN_scanlineRead(file, packets, &picture); ++row)
        ;
    // Gets null because the file still belongs to the caller; just the packets are released here.
    VN_pictureClose(/*file=*/nullptr, packets);
}

// A line here puts a reader through all three tests at the end. Models and lights have several
// lines, since the content of their files depends on the version, the tags or the type of light. A
// sample must be longer than 20 bytes.
static const DamagedFile kinds[] = {
    {"picture", samplePicture, readPicture},
    {"model", [] { return sampleModelFile(3.7f, /*tagged=*/false); }, readModel},
    {"model with codes", [] { return sampleModelFile(3.7f, /*tagged=*/true); }, readModel},
    {"model of 2.5", [] { return sampleModelFile(2.5f, /*tagged=*/false); }, readModel},
    {"shape", sampleShapeFile, readShapes},
    {"cluster keys", sampleClusterFile, readClusterKeys},
    {"lattice", sampleLatticeFile, readLattices},
    {"material", sampleMaterialFile, readMaterial},
    {"2D texture", sampleTexture2dFile, readTexture2d},
    {"3D texture", sampleTexture3dFile, readTexture3d},
    {"camera", sampleCameraFile, readCamera},
    {"spot light", [] { return sampleLightFile(VN_LIGHT_SPOT); }, readLight},
    {"sun", [] { return sampleLightFile(VN_LIGHT_SUN); }, readLight},
    {"function curve", sampleCurveRecord, readCurve},
    {"hierarchy animation", sampleHierarchyBlock, readHierarchyAnimation},
};

static void readBytes(const DamagedFile &kind, const std::string &bytes)
{
    readFrom(bytes, [&](FILE *file) {
        // readFrom() passes on what its callback returns, and the readers of the table return
        // nothing, hence the 0 below.
        kind.read(file);
        return 0;
    });
}

// ---- Faults that such files have revealed

template <class Geometry>
static __VN_Model *addBelow(__VN_Model *father, const char *name, VN_ModelType type, Geometry *geometry)
{
    __VN_Model *model = VN_modelGetNode(geometry, type, name);
    // The model got its geometry in the call above, but the way back from the geometry to its
    // model must be set by hand.
    geometry->owner = model;
    if (father)
        VN_modelCreateParentship(father, model);
    return model;
}

// A ball that was freed with one metaball system must not be listed by another.
TEST(DamagedFiles, ABallBelongsToTheSystemNextAboveIt)
{
    // The ball hangs below the inner system, which hangs below the outer one. Both systems get a
    // group that asks for "ball" by name, so the name alone can't decide.
    VN_MetaSystem *systems[] = {VN_metaSystemAllocate(), VN_metaSystemAllocate()};
    __VN_Model *outer = addBelow(nullptr, "outer", VN_MODELTYPE_META_SYSTEM, systems[0]);
    __VN_Model *inner = addBelow(outer, "inner", VN_MODELTYPE_META_SYSTEM, systems[1]);
    VN_Metaball *ball = VN_metaballAllocate(nullptr);
    addBelow(inner, "ball", VN_MODELTYPE_METABALL, ball);

    metaGroup *groups[2];
    // The inner system goes first, so the ball already has its rightful group when the outer
    // system asks for it. The outer one must then drop its member instead of listing the ball as
    // well.
    for (const int i : {1, 0}) {
        VN_metaSystemAddGroup(systems[i], "group", &groups[i]);
        // The member has a name and no ball yet; resolving the names must fill in the pointer or
        // remove the member.
        groups[i]->members = static_cast<metaMember *>(VN_calloc(1, sizeof(metaMember)));
        groups[i]->members->modelName = strdup("ball");
        VN_metaSystemResolveGroupName(systems[i]);
    }
    EXPECT_EQ(groups[0]->members, nullptr);
    ASSERT_NE(groups[1]->members, nullptr);
    EXPECT_EQ(groups[1]->members->ball, ball);
    EXPECT_EQ(ball->group, groups[1]);
    VN_modelDispose(&outer, VN_WITHOUT_BROTHERS);
}

TEST(DamagedFiles, ClustersForgetPointsThatTheModelLacks)
{
    __VN_Model *model = VN_modelGetNode(sampleMesh(), VN_MODELTYPE_MESH, "box");
    const auto fill = [](kluster *cluster) {
        cluster->nbPoints = 4;
        cluster->indexes = static_cast<int32_t *>(VN_calloc(4, sizeof(int32_t)));
        // The box has no points -1 and 8, so the reader must keep 3 and 7.
        std::copy_n(std::array{-1, 3, 8, 7}.begin(), 4, cluster->indexes);
        return cluster;
    };
    fill(VN_klusterAddToList(model, strdup("some"), /*makesElement=*/0));
    // This cluster now holds -1, 7, 8, 3, so the reader must also sort it, while the one for the
    // user data below keeps 3 before 7.
    std::swap(model->klusters->indexes[1], model->klusters->indexes[3]); // clusters have sorted points
    model->vrtUserKl = fill(VN_klusterAllocate());
    model->vrtUserData = static_cast<__VN_UserNode **>(VN_calloc(4, sizeof(__VN_UserNode *)));
    // The data runs parallel to the indexes of vrtUserKl: tag "1" goes with point 3 and tag "3"
    // with point 7. When a point is dropped, its data must be dropped from the same place.
    for (int i = 0; i < 4; ++i)
        model->vrtUserData[i] = vn_newUserNode(std::to_string(i).c_str(), 0);

    __VN_Model *read = readFrom(modelFile(model, 3.7f, /*tagged=*/false),
                                [](FILE *file) { return VN_fdmodelBinaryRead(file, nullptr, 0); });
    ASSERT_NE(read, nullptr);
    for (const kluster *cluster : {read->klusters, read->vrtUserKl}) {
        ASSERT_EQ(cluster->nbPoints, 2);
        EXPECT_EQ(cluster->indexes[0], 3);
        EXPECT_EQ(cluster->indexes[1], 7);
    }
    EXPECT_STREQ(read->vrtUserData[1]->tag, "3"); // the data still belongs to point 7
    vn_hierarchyDispose(&read);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

// The knots can't be used, and new ones can't be computed from points that far away.
TEST(DamagedFiles, NurbsWithPointsTooFarAwayAreLeftOut)
{
    constexpr int32_t byDistances = VN_KNOTS_OPEN_UNIFORM;
    // Knots that are all equal span no interval, so the reader has to look for others.
    const auto damage = [](VN_NurbsDir &dir) { std::fill_n(dir.knots, dir.noKnots, 0.0); };
    // The square of 1e300 is beyond the largest double, about 1.8e308, so a distance to such a
    // point becomes infinite. Both signs are tried, since a check against an upper limit alone
    // would miss the second.
    for (const double far : {1e300, -1e300}) {
        VN_NurbsSrf *srf = sampleSurface();
        __VN_NurbsCrv *curve = sampleCurve();
        srf->uniformity = curve->uniformity = byDistances;
        damage(srf->uDir);
        damage(curve->dir);
        srf->points[7].x = curve->points[2].y = far;
        const std::string bytes = bytesOf([&](FILE *file) {
            RecordWriter out{{file, VN_versionOutput}, true};
            vn_nurbsCrvBinaryWrite(out, curve);
            vn_nurbsSrfBinaryWrite(out, srf);
        });
        VN_nurbsCrvDispose(&curve);
        VN_nurbsSrfDispose(&srf);

        // The flag is global and an earlier read may have set it, so it is cleared before the read
        // that must raise it.
        vn_fileWasCut = false;
        readFrom(bytes, [&](FILE *file) {
            RecordReader in{{file, VN_versionOutput}};
            // Reads in the order of writing. A rejected curve must still be read to its end, or
            // the surface would start at the wrong byte.
            curve = vn_nurbsCrvBinaryRead(in);
            srf = vn_nurbsSrfBinaryRead(in); // begins after the curve
            return 0;
        });
        EXPECT_EQ(0, curve->dir.noPoints) << far;
        EXPECT_EQ(0, srf->noPoints) << far;
        // The points go, but other fields must still arrive, which also shows that the reader kept
        // its place.
        EXPECT_EQ(4, srf->uNoStep) << far;
        EXPECT_TRUE(vn_fileWasCut) << "the user hears of it";
        VN_nurbsCrvDispose(&curve);
        VN_nurbsSrfDispose(&srf);
    }
}

// ---- All kinds

TEST(DamagedFiles, CutAtEveryLength)
{
    for (const DamagedFile &kind : kinds) {
        SCOPED_TRACE(kind.name);
        const std::string content = kind.content();
        // Catches a sample that could not be made, with which the loop below would test next to
        // nothing.
        ASSERT_GT(content.size(), 20u);
        // Starts with the empty file and stops one byte short of the whole one.
        for (size_t length = 0; length < content.size(); ++length)
            readBytes(kind, content.substr(0, length));
    }
}

TEST(DamagedFiles, WithANumberBelowZeroAtEveryPlace)
{
    for (const DamagedFile &kind : kinds) {
        SCOPED_TRACE(kind.name);
        const std::string content = kind.content();
        // Moves on by one byte, not four, so that every field is hit wherever it starts. Four
        // bytes of 0xFF are -1 as an integer in either byte order, and not a number as a float.
        // Samples below 92 bytes are passed over, as 88 + 4 must fit.
        for (size_t offset = 88; offset + 4 <= content.size(); ++offset) // the header has tests of its own
            readBytes(kind, std::string(content).replace(offset, 4, 4, '\xFF'));
    }
}

// LUMACAST_DAMAGE_ROUNDS=1000000 runs more rounds.
TEST(DamagedFiles, WithBytesChangedAtRandom)
{
    const char *wanted = getenv("LUMACAST_DAMAGE_ROUNDS");
    // The rounds are counted for each kind. Text that isn't a number gives 0, and thus no rounds.
    const int rounds = wanted ? atoi(wanted) : 2000;

    for (const DamagedFile &kind : kinds) {
        const std::string content = kind.content();
        for (int round = 0; round < rounds; ++round) {
            // The round is the seed, so kind and round are enough to repeat a failure.
            std::mt19937 random(round);
            std::string bytes = content;
            // Changes one to four bytes. The first offset allowed is 88, or for a short sample the
            // remainder: with 60 bytes it is 88 % 60 = 28, so the offset lies between 28 and 59
            // and stays inside.
            for (int changes = 1 + random() % 4; changes > 0; --changes) {
                // The header has tests of its own. Extreme values find most faults.
                const size_t offset = 88 % content.size() + random() % (content.size() - 88 % content.size());
                // The last entry is drawn anew for each change, even if another one is picked.
                const char extremes[] = {0, 1, '\x7F', '\x80', '\xFF', char(random())};
                bytes[offset] = extremes[random() % sizeof(extremes)];
            }
            // Prints before the read, so that the last line names the case if the reader crashes
            // or hangs.
            if (getenv("LUMACAST_DAMAGE_TRACE"))
                fprintf(stderr, "%s %d\n", kind.name, round);
            readBytes(kind, bytes);
        }
    }
}
