// Particles: their settings in files, their positions and paths, and the flying models

#include <cmath>
#include <fstream>
#include <sstream>

#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/deform/shape.h"
#include "core/geometry/mesh.h"
#include "core/kinematics/particle/particle_data.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "core/system/matrix.h"
#include "core/system/text.h"
#include "core/system/vector_operators.h"
#include "editor/kinematics/particle.h"
#include "tests/database/saved_scene.h"
#include "tests/near.h"

namespace
{

// Each inner list holds the vertex indices of one polygon; -1 ends the outer contour and begins a
// hole. The caller owns the mesh until it disposes of it or gives it to a model.
VN_Mesh *meshOf(const std::vector<VN_Vector> &points, const std::vector<std::vector<int>> &polygons)
{
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->vertices = VN_vertexAllocate(int(points.size()));
    mesh->nbVertices = int(points.size());
    for (size_t i = 0; i < points.size(); ++i)
        mesh->vertices[i].position = points[i];
    mesh->polygons = VN_polygonAllocate(int(polygons.size()));
    mesh->nbPolygons = int(polygons.size());
    for (size_t i = 0; i < polygons.size(); ++i) {
        mesh->polygons[i].nbNodes = int(polygons[i].size());
        mesh->polygons[i].nodes = VN_polygonNodeAllocate(int(polygons[i].size()));
        for (size_t k = 0; k < polygons[i].size(); ++k)
            mesh->polygons[i].nodes[k].vertex = polygons[i][k];
    }
    VN_meshUpdate(mesh);
    return mesh;
}

// Returns a square with x and y from 0 to 1.
VN_Mesh *square()
{
    return meshOf({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2, 3}});
}

} // namespace

// ---- Settings

class ParticleSetup : public testing::Test
{
  protected:
    void SetUp() override { VN_initParticle(); }
    void TearDown() override { free(setup.Name); }

    // Reads settings from a text and gathers the last word of each line on stderr: a message that
    // ends in "many" adds "many ". The text is taken by value because fmemopen() wants a buffer
    // that isn't const.
    void read(std::string text)
    {
        FILE *file = fmemopen(text.data(), text.size(), "r");
        testing::internal::CaptureStderr();
        vn_particleSetupRead(file, &setup);
        complaints.clear();
        std::istringstream said(testing::internal::GetCapturedStderr());
        for (std::string line; std::getline(said, line);)
            complaints += line.substr(line.rfind(' ') + 1) + " ";
        fclose(file);
    }

    std::string written()
    {
        char *text = nullptr;
        size_t size;
        FILE *file = open_memstream(&text, &size);
        vn_particleSetupWrite(file, &setup);
        // The stream brings text and size up to date when it is closed, so they are read only
        // after this.
        fclose(file);
        const std::string result(text, size);
        ::free(text);
        return result;
    }

    VN_ParticleStatus setup{};
    std::string complaints; // unknown words
};

TEST_F(ParticleSetup, FileSaysAllAndIsReadBack)
{
    setup = vn_particleStatus;
    setup.Name = strdup("flock");
    const std::string text = written();
    EXPECT_EQ("SFLK3.7\nParticle\n  Name flock\n  Number 10\n  Shapes 2\n", text.substr(0, 53));
    EXPECT_NE(std::string::npos, text.find("\n  Up 0.000000 1.000000 0.000000\n  Start 1\n"));
    EXPECT_NE(std::string::npos, text.find("\n  JitterShape 0   0.050000  0.050000  0.050000\nEnd\n"));

    setup.Gravity = -2.5f;
    setup.SourceSeed = -4;
    setup.JitterTrans = 1;
    setup.JitterTransAmp = {1, 2, 3};
    const std::string changed = written();
    const VN_ParticleStatus before = setup;
    // Cleared so that the values after reading can only come from the text; the old name stays
    // reachable through the copy, which frees it at the end.
    setup = {};
    read(changed);
    EXPECT_EQ("", complaints);
    EXPECT_EQ(changed, written());
    EXPECT_EQ(-4, setup.SourceSeed);
    EXPECT_TRUE(near({1, 2, 3}, setup.JitterTransAmp));
    ::free(before.Name);
}

TEST_F(ParticleSetup, DamagedFileChangesOnlyWhatItSays)
{
    // Each case starts from 10 and "birds", so these mean that nothing was read for them. An
    // unknown word is skipped and its value reported by itself, hence "Speed 4 ", and reading
    // stops at End, so the 6 after it is ignored. An End on the line of the name is reported and
    // does not stop the reading, as the 5 after it shows.
    const struct {
        const char *text;
        int number;
        const char *name, *complaints;
    } cases[] = {
        {"Number 5", 10, "birds", ""},                                      // never begins
        {"Particle Stop 9 Number 5 Number 6", 6, "birds", ""},              // no end; the last one counts
        {"Particle Speed 4 Number 5 End Number 6", 5, "birds", "Speed 4 "}, // unknown
        {"Particle Number many Number", 10, "birds", "many "},              // no number
        {"Particle Number 99999999999 End", 10, "birds", "99999999999 "},   // too large
        {"Particle\n Name the End\n Number 5\nEnd", 5, "the", "End "},      // a name is one word
        {"Particle\n Name  \n Number 5\nEnd", 5, "birds", ""},              // the name can be missing
        {"Particle\n Gravity nan Up 1 inf 2 Number 5", 5, "birds", "nan inf 2 "}, // invalid numbers
    };
    for (const auto &[text, number, name, expected] : cases) {
        setup.Number = 10;
        free(setup.Name);
        setup.Name = strdup("birds");
        read(text);
        EXPECT_EQ(number, setup.Number) << text;
        EXPECT_STREQ(name, setup.Name) << text;
        EXPECT_EQ(expected, complaints) << text;
    }

    read("Particle\n Name " + std::string(100000, 'x') + "\n Number 7\n End");
    EXPECT_EQ(7, setup.Number);

    // A name must not be able to end the file early.
    free(setup.Name);
    // Written as it is, this name would put End on a line of its own, before the number. Number is
    // 0 when reading begins, so 3 shows that the text after the name was reached.
    setup.Name = strdup("a\nEnd");
    setup.Number = 3;
    const std::string text = written();
    setup.Number = 0;
    read(text);
    EXPECT_EQ(3, setup.Number);
}

TEST_F(ParticleSetup, ProgramKeepsOneInAFile)
{
    const std::string path = testing::TempDir() + "particles.flk";
    const int32_t stop = vn_particleStatus.Stop;
    VN_particleSetupReset();
    vn_particleStatus.Stop = 77;
    ASSERT_EQ(1, VN_particleSetupSave(path.c_str()));
    EXPECT_EQ(0, VN_particleSetupSave("/nowhere/particles.flk"));
    // Changed after saving, so that 77 can come only from the file. Trying a missing file first
    // must not change what VN_particleSetupDefault() reports.
    vn_particleStatus.Stop = 5;
    VN_particleSetupGet("/nowhere/particles.flk");
    EXPECT_EQ(1, VN_particleSetupDefault());
    VN_particleSetupGet(path.c_str());
    EXPECT_EQ(0, VN_particleSetupDefault()) << "a scene has to keep it now";
    EXPECT_EQ(77, vn_particleStatus.Stop);
    vn_particleStatus.Stop = stop;
    VN_particleSetupReset();
    remove(path.c_str());
}

// ---- Tables

TEST(ParticleData, PlacesLieOnTheSurfaceByItsArea)
{
    // One triangle is three times as large as the other.
    VN_Mesh *mesh = meshOf({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {-3, 0, 0}}, {{0, 1, 2}, {0, 2, 3}});
    // The areas are 0.5 and 1.5, and only the larger triangle has negative x. Mode 0 chooses by
    // area, so 1.5 / 2 = 0.75 of the points lie there; mode 1 chooses each triangle equally often,
    // which gives 0.5.
    vn_ParticleTable triangles, points, again;
    ASSERT_EQ(1, vn_particleMeshToTri(mesh, &triangles));
    points.width = again.width = 3;
    points.count = again.count = 4000;
    ASSERT_EQ(1, vn_particleDataAllocate(&points));
    ASSERT_EQ(1, vn_particleDataAllocate(&again));

    for (const auto &[mode, fraction] : {std::pair(0, 0.75), std::pair(1, 0.5)}) {
        vn_particleTriSample(&triangles, mode, 17, &points);
        int larger = 0;
        for (int i = 0; i < points.count; ++i) {
            const VN_Vector p = *points.points(i);
            larger += p.x < 0;
            // The upper edges are y = 1 + x / 3 on the left and y = 1 - x on the right: x = -1.5
            // allows y up to 0.5, x = 0.25 up to 0.75.
            ASSERT_TRUE(p.y >= 0 && p.y <= 1 + (p.x < 0 ? p.x / 3 : -p.x) + 1e-5f) << p.x << " " << p.y;
        }
        // With 4000 points the standard deviation of the share is below 0.008, so 0.03 leaves room
        // for chance but still tells the modes apart.
        EXPECT_NEAR(fraction, double(larger) / points.count, 0.03);
    }

    // The points still hold the last pass of the loop, which used mode 1 and seed 17; the same
    // input must give the same 4000 * 3 numbers.
    vn_particleTriSample(&triangles, /*mode=*/1, 17, &again);
    EXPECT_TRUE(std::equal(points.data, points.data + 12000, again.data));

    // If all areas are 0, all points are on the first triangle.
    std::fill_n(triangles.data, 18, 2.0f);
    vn_particleTriSample(&triangles, /*mode=*/0, 17, &points);
    EXPECT_TRUE(near({2, 2, 2}, *points.points(7)));
    VN_meshDispose(&mesh);
}

TEST(ParticleData, TooLargeTablesAreRefused)
{
    // 2^24 values for each of 2^20 rows are 2^44 in total, which wraps to 0 in 32 bits; the size
    // must be refused nonetheless.
    VN_ParticleData data{16 << 20, 1 << 20, nullptr};
    EXPECT_EQ(-1, vn_particleDataAllocate(&data));
    EXPECT_EQ(nullptr, data.data);

    VN_Mesh *mesh = square();
    EXPECT_EQ(nullptr, vn_particleDuplicateMesh(2000000000, mesh));
    VN_meshDispose(&mesh);
}

TEST(ParticleData, CopiesOfAMeshAreApart)
{
    // A square with a hole
    VN_Mesh *mesh = meshOf({{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}, {1, 1, 0}, {1, 2, 0}, {2, 1, 0}},
                           {{0, 1, 2, 3, -1, 4, 5, 6}});
    VN_Mesh *copies = vn_particleDuplicateMesh(3, mesh);
    ASSERT_EQ(21, copies->nbVertices);
    ASSERT_EQ(3, copies->nbPolygons);
    EXPECT_EQ(1, VN_validMesh(copies, /*verbose=*/0));
    // The third copy starts at vertex 2 * 7 = 14, so its node 3 is 17. The -1 before the hole is a
    // separator and must not be shifted, or it would become vertex 13 of the copy before.
    EXPECT_EQ(14 + 3, copies->polygons[2].nodes[3].vertex);
    EXPECT_EQ(-1, copies->polygons[2].nodes[4].vertex);
    VN_meshDispose(&copies);
    VN_meshDispose(&mesh);
}

// ---- Paths

class ParticlePath : public testing::Test
{
  protected:
    void SetUp() override
    {
        // Frames 1 to 25 at 24 a second last exactly 1 second, and 3 shapes put the samples at 0,
        // 0.5 and 1. Up is 2 long, yet the heights expected below are those for a unit vector.
        VN_frameRate = 24;
        setup.Up = {0, 2, 0};
        setup.Gravity = 9.8f;
        setup.Start = 1;
        setup.Stop = 25;
        setup.Shapes = 3;
    }
    void TearDown() override { VN_frameRate = rate; }

    int fly(VN_Vector from, VN_Vector to)
    {
        // Tables of one row that point at the parameters and do not own them. The path of an
        // earlier call is freed, as a test may fly several times.
        VN_ParticleData start{3, 1, &from.x}, end{3, 1, &to.x};
        vn_particleDataFree(&path);
        return vn_particleComputePaths(&setup, &start, &end, &path);
    }

    VN_ParticleStatus setup{};
    vn_ParticleTable path;
    const float rate = VN_frameRate;
};

TEST_F(ParticlePath, GravityBendsItButItArrives)
{
    ASSERT_EQ(1, fly({0, 0, 0}, {10, 0, 0}));
    EXPECT_TRUE(near({0, 0, 0}, path.points(0)[0]));
    // Halfway, gravity lifts the path above the straight line by g * t * (T - t) / 2 = 9.8 * 0.5 *
    // 0.5 / 2 = 1.225; at both ends this is 0.
    EXPECT_TRUE(near({5, 1.225f, 0}, path.points(0)[1]));
    EXPECT_TRUE(near({10, 0, 0}, path.points(0)[2]));

    ASSERT_EQ(1, fly({0, 0, 0}, {0, 4, 0}));
    EXPECT_TRUE(near({0, 3.225f, 0}, path.points(0)[1])) << "straight up";

    setup.Gravity = 0;
    ASSERT_EQ(1, fly({0, 0, 0}, {10, 4, 2}));
    EXPECT_TRUE(near({5, 2, 1}, path.points(0)[1]));
}

TEST_F(ParticlePath, RefusesWhatHasNoTimeOrDirection)
{
    testing::internal::CaptureStderr();
    setup.Stop = 1;
    EXPECT_EQ(-1, fly({0, 0, 0}, {1, 0, 0}));
    setup.Stop = 25;
    setup.Shapes = 2000000000;
    EXPECT_EQ(-1, fly({0, 0, 0}, {1, 0, 0}));
    setup.Shapes = 3;
    // 0 has no direction, the square of 1e30 is beyond a float, and NAN makes each ordering
    // comparison false, so a plain test for a small length would let it pass.
    for (const float up : {0.0f, 1e30f, NAN}) {
        setup.Up = {0, up, 0};
        EXPECT_EQ(-1, fly({0, 0, 0}, {1, 0, 0})) << up;
    }
    testing::internal::GetCapturedStderr();
}

TEST_F(ParticlePath, FramesGoAlongIt)
{
    ASSERT_EQ(1, fly({0, 0, 0}, {10, 0, 0}));
    vn_ParticleTable upright, carried;
    ASSERT_EQ(1, vn_particlePath2Xfm(&path, &upright, &setup.Up));
    // The matrix of the middle sample in rows, with the position in the last column. The first
    // three columns are the axes: X points up, Y along the flight, and Z is X cross Y, here {0, 0,
    // -1}.
    const float expected[16] = {0, 1, 0, 5, 1, 0, 0, 1.225f, 0, 0, -1, 0, 0, 0, 0, 1};
    for (int i = 0; i < 16; ++i)
        EXPECT_NEAR(expected[i], upright.data[16 + i], 1e-4f) << i;

    // Without an up vector the frame is carried along the path, so only relations are checked: X
    // keeps its direction, here z, and stays at right angles to Y.
    ASSERT_EQ(1, vn_particlePath2Xfm(&path, &carried, nullptr));
    for (int sample = 0; sample < 3; ++sample) {
        const float *m = carried.data + 16 * sample;
        EXPECT_NEAR(1, m[8], 1e-4f) << "X stays, as the path is in one plane";
        EXPECT_NEAR(0, m[0] * m[1] + m[4] * m[5] + m[8] * m[9], 1e-5f);
    }
    // Element 5 is the y part of the axis along the path. From the first to the second sample the
    // path rises 1.225 over 5, which is 0.24 of its length and so above 0.2.
    EXPECT_LT(0.2f, carried.data[5]) << "up at the start";
    EXPECT_GT(-0.2f, carried.data[32 + 5]) << "down at the end";
}

// ---- Flying models

class Particles : public SavedScene
{
  protected:
    void SetUp() override
    {
        SavedScene::SetUp();
        setup = vn_particleStatus;
        setup.Name = const_cast<char *>("sparks");
        setup.Up = {0, 1, 0};
        setup.Start = 0;
        setup.Stop = 10;
        setup.Shapes = 4;
        setup.Number = 5;
        setup.SourceModel = showMesh("source", square(), {0, 0, 0});
        setup.DestModel = showMesh("target", square(), {20, 0, 0});
        setup.ParticleModel = showMesh("spark", square(), {0, 0, 3});
        VN_frameCurrent = 7;
    }
    void TearDown() override
    {
        VN_frameCurrent = frame;
        // Materials are taken off the models below each root before the base class tears the scene
        // down. Each pass removes the last one, so the loop relies on nbMtrl getting smaller.
        for (__VN_Model *root : models)
            for (__VN_Model *model = root->son; model; model = VN_modelNextSon(root, model))
                while (model->nbMtrl > 0)
                    VN_materialDisassociate(model, model->mtrl[model->nbMtrl - 1], /*relax=*/1,
                                            /*askReset=*/0);
        SavedScene::TearDown();
    }

    __VN_Model *showMesh(const char *name, VN_Mesh *mesh, VN_Vector position)
    {
        __VN_Model *model = newModel(name);
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh);
        VN_modelSetTranslation(model, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        return model;
    }

    // Makes a flock, which is freed with the scene.
    __VN_Model *create(int repetition)
    {
        __VN_Model *flock = vn_particleCreateAnimation(&setup, repetition);
        if (flock)
            models.push_back(flock);
        return flock;
    }

    static void at(int when) { VN_sceneUpdateItems(VN_frameToSec(when)); }

    VN_ParticleStatus setup{};
    const int frame = VN_frameCurrent;
};

TEST_F(Particles, FlyAsOneMesh)
{
    setup.CreateMotionPaths = 0;
    // Repetitions count from 1, so the second starts at (2 - 1) * 20 and ends 10 frames later.
    setup.Offset = 20;
    setup.SourceVert = setup.DestVert = 1;
    animate(setup.SourceModel, VN_FCV_MODEL_TRANSLATION_Y, 6); // by 6 in a second
    __VN_Model *flock = create(2);
    ASSERT_TRUE(flock);
    EXPECT_EQ(7, VN_frameCurrent);

    const fcurve *shapes =
        VN_edFindFcv(VN_edGetElemFromShape(flock, nullptr), VN_RELGR_PARAM, VN_ATTR_SHAPE_INTERPOLATION);
    ASSERT_EQ(4, shapes->nbKeys);
    // Four keys over 10 frames are 3.33 apart, so 23.33 and 26.67 round to 23 and 27.
    const int expected[] = {20, 23, 27, 30};
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(expected[i], lround(shapes->keys[i].time * VN_frameRate));

    // Particle 2 must start at vertex 2 of the source, wherever the source is.
    const auto *mesh = static_cast<const VN_Mesh *>(flock->definition);
    // With a particle at each of the 4 vertices of the source instead of the 5 asked for, and 4
    // vertices in each spark, the flock has 16.
    ASSERT_EQ(16, mesh->nbVertices);
    at(20);
    // Vertex 8 is the first one of particle 2, as each takes 4. The source has risen by 6 * 20 /
    // 30 = 4 by then.
    const VN_Vector start = mesh->vertices[8].position;
    EXPECT_TRUE(near({1, 1 + 4, 0}, start)) << "where the source is at that time";
    at(30);
    // The target does not move, so the particle loses these 4 again on its way to {21, 1, 0}.
    EXPECT_TRUE(near(start + VN_Vector{20, -4, 0}, mesh->vertices[8].position));
    for (const int frame : {21, 25, 28}) { // it isn't slower at either end
        at(frame);
        EXPECT_NEAR(start.x + 20 * float(frame - 20) / 10, mesh->vertices[8].position.x, 0.5f) << frame;
    }
}

TEST_F(Particles, FlyAsModelsWithLooksOfTheirOwn)
{
    __VN_Material *red = VN_materialAllocate();
    VN_graflistAddData(list, red, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
    red->userData = static_cast<__VN_UserNode *>(VN_calloc(1, sizeof(__VN_UserNode)));
    VN_strSet(&red->userData->tag, "an effect's own");
    VN_materialAssociate(setup.ParticleModel, red);
    setup.CreateMotionPaths = setup.MaterialInterp = 1;
    setup.JitterRotate = 1;
    __VN_Model *flock = create(1);
    ASSERT_TRUE(flock);

    int count = 0;
    for (__VN_Model *spark = flock->son; spark; spark = spark->brother) {
        if (spark->type != VN_MODELTYPE_MESH)
            continue; // the path of a particle
        ++count;
        ASSERT_EQ(1, spark->nbMtrl);
        EXPECT_NE(red, spark->mtrl[0]);
        ASSERT_TRUE(spark->mtrl[0]->userData);
        EXPECT_STREQ("an effect's own", spark->mtrl[0]->userData->tag);
        at(0);
        const VN_Vector start = {spark->gmat[3][0], spark->gmat[3][1], spark->gmat[3][2]};
        at(3);
        // This key lies at 3.33 and is rounded to frame 3, but it holds the place of a full third
        // of the way: 6.67, not 6. Starts and ends are spread over squares 1 wide, so the whole
        // way is 20 ± 1 and a third of it varies by 0.33.
        EXPECT_NEAR(20 / 3.0f, spark->gmat[3][0] - start.x, 0.4f) << "the second of four keys";
        at(10);
        const VN_Vector end = {spark->gmat[3][0], spark->gmat[3][1], spark->gmat[3][2]};
        EXPECT_NEAR(20, end.x - start.x, 1.1f);
        EXPECT_LT(0, VN_matrixDeterminant3(spark->gmat));
    }
    EXPECT_EQ(5, count);
}

TEST_F(Particles, EachKindOfJitterDoesWhatItsNameSays)
{
    setup.CreateMotionPaths = 0;
    setup.SourceVert = setup.DestVert = 1;
    // The amplitudes are set throughout, but each acts only while its flag is 1; the first run
    // below is the one to compare with.
    setup.JitterShapeAmp = setup.JitterTransAmp = {0.2f, 0.3f, 0.4f};
    setup.JitterScaleAmp = setup.JitterRotateAmp = {0.3f, 0.3f, 0.3f};
    auto *spark = static_cast<VN_Mesh *>(setup.ParticleModel->data[0]);
    spark->vertices[2].position.z = 0.7f; // not flat
    VN_meshComputesPolygonNormal(spark, VN_MESH_ALL);
    VN_meshComputeHardEdge(spark, VN_MESH_ALL);
    VN_meshComputesVertexNormal(spark, VN_MESH_ALL);
    VN_modelTouchGeometry(setup.ParticleModel);
    const auto corners = [&] {
        const __VN_Model *flock = create(1);
        at(0);
        const auto *mesh = static_cast<const VN_Mesh *>(flock->definition);
        std::vector<VN_Vector> result;
        for (int i = 0; i < mesh->nbVertices; ++i)
            result.push_back(mesh->vertices[i].position);
        return result;
    };
    const std::vector<VN_Vector> still = corners();
    // Names what happened to the four corners of one spark. size(i) is the growth of the distance
    // from corner 0 to corner i; it must not be asked for 0, where both lengths are 0.
    const auto changeOf = [&](const VN_Vector *moved, const VN_Vector *before) {
        const auto size = [&](int i) { return length(moved[i] - moved[0]) / length(before[i] - before[0]); };
        bool isBent = true;
        for (int i = 0; i < 4; ++i)
            isBent &= length(moved[i] - before[i]) > 1e-4f;
        // Bending moves all corners and stretches the distances unequally; the other kinds keep
        // the shape, so they are told apart only after this.
        if (isBent && std::fabs(size(1) - size(2)) + std::fabs(size(2) - size(3)) > 1e-4f)
            return std::string("bent");
        // The old edge at its new length. If the moved edge differs from it, it has turned.
        const VN_Vector side = (before[1] - before[0]) * size(1);
        // The words are joined, so a kind with two effects gives, say, "movedturned" and fails.
        // Scaling by 1.2 gives 1.2 for each size and leaves corner 0 and the direction alone,
        // hence just "scaled".
        return std::string(length(moved[0] - before[0]) > 1e-4f ? "moved" : "") +
               (length(moved[1] - moved[0] - side) > 1e-4f ? "turned" : "") +
               (std::fabs(size(1) - 1) > 1e-4f && std::fabs(size(1) - size(2)) < 1e-4f ? "scaled" : "");
    };
    const std::pair<int32_t VN_ParticleStatus::*, const char *> kinds[] = {
        {&VN_ParticleStatus::JitterShape, "bent"},
        {&VN_ParticleStatus::JitterScale, "scaled"},
        {&VN_ParticleStatus::JitterRotate, "turned"},
        {&VN_ParticleStatus::JitterTrans, "moved"}};
    for (const auto &[kind, change] : kinds) {
        setup.*kind = 1;
        const std::vector<VN_Vector> moved = corners(), again = corners();
        setup.*kind = 0;
        for (size_t i = 0; i < still.size(); ++i)
            EXPECT_EQ(0, length(moved[i] - again[i])) << "each run draws the same numbers";
        for (size_t i = 0; i < still.size(); i += 4)
            EXPECT_EQ(change, changeOf(&moved[i], &still[i])) << i;
    }
}

// Changes of the particle model during the flight must show on its copies.
TEST_F(Particles, ChangeAsTheirModelDoes)
{
    __VN_Material *glass = VN_materialAllocate();
    VN_graflistAddData(list, glass, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
    VN_materialAssociate(setup.ParticleModel, glass);
    __VN_Elem *elem = vn_elementOf(glass);
    fcurve *curve = VN_fcurveAllocate(VN_FCV_MATERIAL_TRANSPARENCY, glass);
    VN_fcurveAddKey(curve, VN_fkeyFrameCreate(0, 0, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
    VN_fcurveAddKey(curve, VN_fkeyFrameCreate(10, 1, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
    VN_edFcvAdd(curve, elem, chapter(VN_CHAP_MATERIALS), elem->index);

    auto *shape = static_cast<VN_Mesh *>(setup.ParticleModel->data[0]);
    // A key is set at the current frame. Corner 2 goes from y = 1 to y = 11, so its edge to corner
    // 1 is 1 + frame long at both keys.
    for (const int key : {0, 10}) {
        VN_frameCurrent = key;
        shape->vertices[2].position = {1, 1.0f + float(key), 0};
        VN_shapeAddKey(setup.ParticleModel, VN_REPLACE_KEY, VN_KEY_FROM_SHAPE);
    }
    VN_frameCurrent = 7;

    setup.MaterialInterp = 1;
    for (const int models : {0, 1}) {
        setup.CreateMotionPaths = models;
        const __VN_Model *flock = create(1);
        ASSERT_TRUE(flock);
        // As models, the sparks are sons of the flock; as one mesh, the flock itself holds their
        // geometry and material.
        const __VN_Model *spark = models ? flock->son : flock;
        const auto *mesh = static_cast<const VN_Mesh *>(spark->definition);
        for (const int frame : {0, 10}) {
            at(frame);
            EXPECT_NEAR(frame / 10.0f, spark->mtrl[0]->transp, 0.01f) << models;
            EXPECT_NEAR(1 + frame, length(mesh->vertices[2].position - mesh->vertices[1].position), 0.01f)
                << models;
        }
    }
}

// The particles must still start at their source.
TEST_F(Particles, MoveInThemselvesAsTheirModelDoes)
{
    setup.SourceVert = setup.DestVert = 1;
    fcurve *rise = animate(setup.ParticleModel, VN_FCV_MODEL_TRANSLATION_Y, 0);
    // The speed of 0 gives a level curve; with its second key at 8 it rises by 8 in a second.
    rise->keys[1].value = 8;
    for (const int models : {0, 1}) {
        SCOPED_TRACE(models);
        setup.CreateMotionPaths = models;
        const __VN_Model *flock = create(1);
        ASSERT_TRUE(flock);
        const __VN_Model *spark = models ? flock->son : flock;
        const auto first = [&](int frame) {
            at(frame);
            VN_Vector position;
            // In world space, so that both kinds of flocks compare: the vertices of a separate
            // spark are local to its matrix.
            VN_vectorMultiplyMatrix(&static_cast<const VN_Mesh *>(spark->definition)->vertices[0].position,
                                    spark->gmat, &position, /*count=*/1);
            return position;
        };
        const VN_Vector start = first(0), end = first(10);
        const auto *source = static_cast<const VN_Mesh *>(setup.SourceModel->definition);
        EXPECT_LT(length(start - source->vertices[0].position), 1.5f) << "the size of one";
        EXPECT_NEAR(20, length(VN_Vector{end.x - start.x, 0, end.z - start.z}), 8.1f);
        EXPECT_NEAR(8 * 10 / VN_frameRate, length(end - start - VN_Vector{20, 0, 0}), 0.05f);
    }
}

TEST_F(Particles, FollowTheirDestination)
{
    setup.CreateMotionPaths = 0;
    setup.TrackDest = setup.SourceVert = setup.DestVert = 1;
    animate(setup.DestModel, VN_FCV_MODEL_TRANSLATION_Y, 60); // by 60 in a second
    __VN_Model *flock = create(1);
    ASSERT_TRUE(flock);
    at(10);
    const auto *mesh = static_cast<const VN_Mesh *>(flock->definition);
    // The end must be where the target is on arrival: 60 * 10 / 30 = 20 above its first place.
    const float height = 60 * 10 / VN_frameRate;
    EXPECT_TRUE(near({20, height, 0}, mesh->vertices[0].position, 0.01f));
}

TEST_F(Particles, NothingIsMadeWhereNoneCanStart)
{
    testing::internal::CaptureStderr();
    const int before = list->byData.size();
    const struct {
        const char *what;
        void (*spoil)(VN_ParticleStatus &);
    } cases[] = {
        {"a source without polygons",
         [](VN_ParticleStatus &s) {
             auto *mesh = static_cast<VN_Mesh *>(s.SourceModel->definition);
             mesh->nbPolygons = 0;
         }},
        {"no particle", [](VN_ParticleStatus &s) { s.Number = 0; }},
        {"more than memory holds", [](VN_ParticleStatus &s) { s.Number = 2000000000; }},
        {"frames beyond counting", [](VN_ParticleStatus &s) { s.Start = -2000000000, s.Stop = 2000000000; }},
        {"one key", [](VN_ParticleStatus &s) { s.Shapes = 1; }},
        {"nothing to copy", [](VN_ParticleStatus &s) { s.ParticleModel = nullptr; }},
    };
    for (const auto &[what, spoil] : cases) {
        VN_ParticleStatus kept = setup;
        auto *mesh = static_cast<VN_Mesh *>(setup.SourceModel->definition);
        // The copy of the settings holds just the pointer to the mesh, so its polygon count must
        // be kept and put back separately.
        const int polygons = mesh->nbPolygons;
        spoil(setup);
        EXPECT_EQ(nullptr, vn_particleCreateAnimation(&setup, /*repetition=*/1)) << what;
        EXPECT_EQ(7, VN_frameCurrent) << what;
        mesh->nbPolygons = polygons;
        setup = kept;
    }
    EXPECT_EQ(before, int(list->byData.size()));
    testing::internal::GetCapturedStderr();
}

// Each flock starts 20 frames after the one before. After its flight it is hidden for 5 frames and starts again.
TEST_F(Particles, RepetitionsShowWhileTheyFly)
{
    setup.Repetition = 3;
    setup.Offset = 20;
    setup.Hide = 5;
    setup.Extrapolation = 0;
    setup.SourceVert = setup.DestVert = 1;
    for (const int asModels : {0, 1}) {
        setup.CreateMotionPaths = asModels;
        __VN_Model *root = vn_particleMakeAll(&setup);
        ASSERT_TRUE(root);
        models.push_back(root);
        EXPECT_EQ(4, setup.Number);
        EXPECT_EQ(7, VN_frameCurrent);

        const __VN_Model *last = root->son->brother->brother;
        EXPECT_EQ(nullptr, last->brother);
        __VN_Model *particle = asModels ? last->son : const_cast<__VN_Model *>(last);
        const fcurve *visible = VN_edFindFcv(vn_elementOf(particle), VN_RELGR_PARAM, VN_ATTR_NODE_VISIBLE);
        ASSERT_TRUE(visible);
        std::string keys;
        for (int i = 0; i < visible->nbKeys; ++i)
            keys +=
                std::to_string(VN_fkeyFrame(&visible->keys[i])) + (visible->keys[i].value > 0 ? "+ " : "- ");
        // Shown from 40 to 50, hidden from 51 to 55. The cycle lasts 10 + 5 = 15 frames and then
        // starts again.
        EXPECT_EQ("40+ 50+ 51- 55- ", keys);
        EXPECT_EQ(VN_EXTRAP_CYCLE, visible->postExtrap);

        // The movement of a particle must repeat with the same period.
        const fcurve *motion = asModels
                                   ? VN_edFindRangeFcv(vn_elementOf(particle), VN_RELGR_TRANSFO, 0, 14999)
                                   : VN_edFindFcv(VN_edGetElemFromShape(particle, nullptr), VN_RELGR_PARAM,
                                                  VN_ATTR_SHAPE_INTERPOLATION);
        ASSERT_TRUE(motion);
        EXPECT_EQ(VN_EXTRAP_CYCLE, motion->postExtrap);
        EXPECT_EQ(40, VN_fkeyFrame(&motion->keys[0]));
        // The last key must be at 55, not at 50 where the flight ends, or movement and visibility
        // would drift apart by 5 frames in each cycle.
        EXPECT_EQ(55, VN_fkeyFrame(&motion->keys[motion->nbKeys - 1]));
    }
}
