/*
 * Feeds records to the binary readers and checks the objects that come out. For old formats,
 * Fields collects the bytes and readRecord hands them to a reader together with a file version,
 * which can decide how a field is converted. The general tests mostly let the present writers
 * produce the bytes, then check their size, read them back, or damage the object before it is
 * written. Most records are lists of fields, each led by a 16-bit code, and code 0 ends a record,
 * also a nested one.
 */
#include <gtest/gtest.h>
#include <string.h>

#include "core/anim/fcurve.h"
#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/deform/envelope.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/model.h"
#include "tests/database/memory_file.h"
#include "tests/database/sample_models.h"

// Records that only old files contain, built field by field, each with its code.

struct Fields {
    std::string bytes;

    // T is named at each call because it sets the width in the file: add<int16_t>({4}) appends two
    // bytes, add<int32_t>({4}) four. Returning the object lets a record be written as one chain.
    template <class T>
    Fields &add(std::initializer_list<T> values)
    {
        bytes += bytesOf([&](FILE *file) {
            BinaryWriter out{file};
            for (const T value : values)
                out.write<T>(value);
        });
        return *this;
    }
    Fields &code(uint16_t code) { return add<uint16_t>({code}); }
};

// The version belongs to the reader and isn't among the bytes, so the same fields can be read as
// an old or as a newer file.
template <class Read>
static auto readRecord(const Fields &fields, float version, Read read)
{
    return readFrom(fields.bytes, [&](FILE *file) {
        RecordReader in{{file, version}};
        return read(in);
    });
}

TEST(OldRecords, BezierCurvesHadTheirHandlesAmongTheKeys)
{
    Fields fields;
    fields.code(1).add<int16_t>({VN_SPLINETYPE_BEZIER}).code(2).add<int16_t>({4});
    // The four points are key, outgoing handle, incoming handle, key, which makes two keys. The
    // last key has no outgoing handle in the file, so it gets 5 + (5 - 4) = 6.
    for (const float x : {0.0f, 1.0f, 4.0f, 5.0f})
        fields.add<float>({x, 0, 0});
    fields.code(0);

    VN_Spline *spline = readRecord(fields, 2.5f, vn_splineBinaryRead);
    ASSERT_EQ(spline->nbKey, 2);
    EXPECT_EQ(spline->keys[0].outHandle.x, 1.0f);
    EXPECT_EQ(spline->keys[1].inHandle.x, 4.0f);
    EXPECT_EQ(spline->keys[1].position.x, 5.0f);
    EXPECT_EQ(spline->keys[1].outHandle.x, 6.0f); // the handle is mirrored
    VN_splineDispose(&spline);
}

// The edges of the file have their ends in either order, and one of them isn't in the mesh.
TEST(OldRecords, MeshesHadShortNumbers)
{
    VN_Mesh *mesh = sampleMesh();
    Fields fields;
    // The crease angle is in degrees in the file, while the mesh keeps its cosine: 90 becomes 0.
    fields.code(1).add<int16_t>({1}).code(2).add<float>({90}).code(3).add<int16_t>(
        {int16_t(mesh->nbVertices)});
    for (int i = 0; i < mesh->nbVertices; ++i) {
        const VN_Vector &v = mesh->vertices[i].position;
        fields.code(1).add<float>({v.x, v.y, v.z}).code(0);
    }
    fields.code(4).add<int16_t>({int16_t(mesh->nbPolygons)});
    // Every corner is a nested record with its own closing 0, and the last 0 of the loop closes
    // the polygon.
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        fields.code(2).add<int16_t>({4});
        for (int corner = 0; corner < 4; ++corner)
            fields.code(1).add<int16_t>({int16_t(mesh->polygons[i].nodes[corner].vertex)}).code(0);
        fields.code(3).add<int16_t>({2}).code(0);
    }
    // The count includes the extra edge that is added after the loop.
    fields.code(5).add<int16_t>({int16_t(mesh->nbEdges + 1)});
    // Edges count from 1 and are written from last to first, with the ends of the even ones
    // swapped. The reader can therefore match them only by their vertices, not by place or
    // direction.
    for (int e = mesh->nbEdges; e > 0; --e) {
        const VN_Edge &edge = mesh->edges[0][e];
        const int16_t first = int16_t(e % 2 ? edge.vertex1 : edge.vertex2);
        const int16_t second = int16_t(e % 2 ? edge.vertex2 : edge.vertex1);
        // The flags carry the number of the edge, so edge 3 has 0x103 and can be recognized after
        // reading. Code 2 has no value behind it.
        fields.code(1)
            .add<int16_t>({first, second})
            .code(3)
            .add<uint16_t>({uint16_t(0x100 + e)})
            .code(2)
            .code(0);
    }
    // The mesh has no vertex 7000, so this edge must be dropped without changing the count. The
    // first 0 closes the edge and the second the mesh.
    fields.code(1).add<int16_t>({0, 7000}).code(0).code(0);

    VN_Mesh *read = readRecord(fields, 2.5f, vn_meshBinaryRead);
    ASSERT_EQ(read->nbVertices, mesh->nbVertices);
    ASSERT_EQ(read->nbPolygons, mesh->nbPolygons);
    ASSERT_EQ(read->nbEdges, mesh->nbEdges);
    EXPECT_NE(read->flags & 0x2, 0);
    EXPECT_NEAR(read->creaseCos, 0, 1e-6);
    EXPECT_EQ(read->polygons[4].material, 2);
    EXPECT_EQ(read->polygons[0].normal.z, -1.0f); // computed, since the file has no normals
    // The mask keeps the mark 0x100 and the low four bits of the edge number, and ignores flags
    // that the reader may set itself.
    for (int e = 1; e <= read->nbEdges; ++e)
        EXPECT_EQ(read->edges[0][e].flags & 0x10F, 0x100 + (e & 0xF)) << e;
    VN_meshDispose(&read);
    VN_meshDispose(&mesh);
}

// The flags for normals that are still to be computed may have another meaning in files of other programs.
TEST(OldRecords, NormalsOfMeshesThatWereReadDontWait)
{
    VN_Mesh *mesh = sampleMesh();
    mesh->flags |= VN_MESH_POSTPONES_NORMALS | VN_MESH_POLYGONS_WAIT | VN_MESH_CORNERS_WAIT;
    const Fields fields = {bytesOf([&](FILE *file) {
        RecordWriter out{{file, VN_versionOutput}, true};
        vn_meshBinaryWrite(out, mesh);
    })};
    VN_Mesh *read = readRecord(fields, VN_versionOutput, vn_meshBinaryRead);
    // The normal is cleared so that only a real computation can bring back -1. Had the flags
    // survived reading, the work would be put off and z would stay 0.
    read->polygons[0].normal = {};
    VN_meshComputesPolygonNormal(read, VN_MESH_ALL);
    EXPECT_EQ(read->polygons[0].normal.z, -1.0f);
    VN_meshDispose(&read);
    VN_meshDispose(&mesh);
}

TEST(OldRecords, SimulatedModelsComeBackKinematic)
{
    // A stored 2 is read as role 1 and a stored 12 as role 0. The middle row, with 2 and a joint,
    // is the one that must end without chnVars.
    const struct {
        int16_t stored, joint;
        int role;
        bool chain;
    } cases[] = {{2, 0, 1, true}, {2, 7, 1, false}, {12, 1, 0, true}};

    for (const auto &given : cases) {
        Fields fields;
        // This is a whole chunk with its header, so the version is in the bytes instead of being
        // passed to a reader.
        fields.add<uint32_t>({0x5380F634}).add<float>({2.5f});
        fields.bytes += std::string(80, '\0') + "HRCH";
        fields.code(13).add<int16_t>({given.stored, given.joint});
        // The three numbers follow only if the joint isn't 0. A reader that took too many or too
        // few would miss the next code, and matte would not be 0.125.
        if (given.joint)
            fields.add<float>({1, 2, 3});
        fields.code(0x041A).add<float>({0.125f}).code(0); // the reader must continue right after the chunk

        __VN_Model *model =
            readFrom(fields.bytes, [](FILE *file) { return VN_fdmodelBinaryRead(file, nullptr, 0); });
        ASSERT_NE(model, nullptr);
        EXPECT_EQ(model->role, given.role);
        EXPECT_EQ(model->chnVars != nullptr, given.chain);
        EXPECT_EQ(model->jntInfo ? model->jntInfo->friction[2] : 0, given.joint ? 3 : 0);
        EXPECT_EQ(model->matte, 0.125f);
        VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    }
}

// The conversion of old envelopes looks for the matrices in the first user data of the joint.
TEST(OldRecords, EnvelopesHadAMatrixForEachVertex)
{
    Fields fields;
    fields.code(10).add<int32_t>({2});
    // Each number tells its vertex and place: element i of the matrix of vertex v is 100 * v + i.
    for (int32_t vertex = 0; vertex < 2; ++vertex) {
        fields.code(1).add<int32_t>({vertex}).code(5);
        for (int i = 0; i < 16; ++i)
            fields.add<float>({float(100 * vertex + i)});
        fields.code(0);
    }
    fields.code(23).add<float>({1, 2, 3}).code(0);

    // The joint must hang below the chain before the record is read, because the reader is given
    // only the joint but has to store the rotation at rest with the root.
    __VN_Model *root = VN_modelAllocate("root"), *joint = VN_modelAllocate("joint");
    root->role = VN_ALGO_CHAIN;
    VN_modelCreateParentship(root, joint);
    joint->envInfo =
        readRecord(fields, 2.5f, [&](RecordReader &in) { return vn_envelopBinaryRead(in, joint); });

    ASSERT_NE(joint->envInfo->lists, nullptr);
    EXPECT_EQ(joint->envInfo->lists->verts->next->vertex, 1);
    ASSERT_NE(joint->userData, nullptr);
    EXPECT_EQ(joint->userData->tag, nullptr);
    auto **table = static_cast<float(**)[4][4]>(joint->userData->data);
    // Vertex 1, row 3, column 2 is 100 + 3 * 4 + 2 = 114.
    EXPECT_EQ(table[0][1][3][2], 114.0f);
    ASSERT_NE(root->envRest, nullptr);
    EXPECT_EQ(root->envRest->rotation.y, 2.0f);
    VN_modelDispose(&root, VN_WITHOUT_BROTHERS);
}

TEST(OldRecords, KeysHadAnotherMarkForPropagation)
{
    // The same bytes are read twice. Below version 3 the mark 0x13 turns into 0x20, and in 3.7 it
    // stays.
    for (const float version : {2.6f, 3.7f}) {
        Fields fields;
        fields.code(7).add<int16_t>({0x13}).code(0);
        VN_Fcvkey key = {};
        readRecord(fields, version, [&](RecordReader &in) { return vn_fkeyBinaryRead(in, &key); });
        EXPECT_EQ(key.keyType, version < 3 ? 0x20 : 0x13);
    }
}

// Valid knots are kept, since new ones would change the shape of the curve.
TEST(OldRecords, KnotsStayWhereTheyFitThePoints)
{
    // Five points keep seven knots here. The third row has nine, and dropping the first and the
    // last gives the same seven. In the second row the range misses the outer knots by a rounding
    // error and must come back as exactly 0 and 3.
    const struct {
        std::vector<double> knots;
        double start, end;
        std::vector<double> kept;
    } cases[] = {
        {{0, 0, 0, 2, 3, 3, 3}, 0, 3, {0, 0, 0, 2, 3, 3, 3}},
        {{0, 0, 0, 2, 3, 3, 3}, -1e-12, 3 + 1e-12, {0, 0, 0, 2, 3, 3, 3}},
        {{0, 0, 0, 0, 2, 3, 3, 3, 3}, 0, 3, {0, 0, 0, 2, 3, 3, 3}}, // with outer knots that have no influence
    };
    for (const auto &given : cases) {
        Fields fields;
        fields.code(1).add<int32_t>({4}).code(2).add<int32_t>({5});
        // A point takes four doubles and a 32-bit number, 36 bytes in all.
        for (int i = 0; i < 5; ++i)
            fields.add<double>({double(i), double(i * i), 0, 1}).add<uint32_t>({0});
        fields.code(4).add<int32_t>({2, int32_t(given.knots.size())});
        for (const double knot : given.knots)
            fields.add<double>({knot});
        fields.code(5).add<double>({given.start, given.end}).code(0);

        __VN_NurbsCrv *curve = readRecord(fields, 3.7f, vn_nurbsCrvBinaryRead);
        EXPECT_EQ(std::vector<double>(curve->dir.knots, curve->dir.knots + curve->dir.noKnots), given.kept);
        EXPECT_EQ(curve->dir.start, 0);
        EXPECT_EQ(curve->dir.end, 3);
        VN_nurbsCrvDispose(&curve);
    }
}

// ---- Records in general

TEST(Records, FunctionCurvesComeBack)
{
    fcurve *curve = VN_fcurveAllocate(105, nullptr);
    curve->keys = static_cast<VN_Fcvkey *>(VN_calloc(16, sizeof(VN_Fcvkey)));
    curve->nbKeys = 9;
    for (int i = 0; i < 9; ++i) {
        // Initializing comes first, since it could overwrite the values that are set below.
        VN_fkeyInitialize(&curve->keys[i]);
        curve->keys[i].time = float(i);
        curve->keys[i].leftSlope = 2;
        curve->keys[i].rightSlope = 3;
    }
    curve->keys[4].keyType = VN_KEY_PATH;
    curve->keys[4].pathPoint = 5;
    curve->keys[5].spare = 6;

    for (const float version : {2.6f, 3.7f}) {
        const std::string bytes = bytesOf([&](FILE *file) { VN_fcurveBinaryWrite(file, curve, version); });
        fcurve *read = nullptr;
        // The address of the variable is also passed as the owner, which the check of read->owner
        // relies on.
        readFrom(bytes, [&](FILE *file) { return VN_fcurveBinaryRead(file, &read, &read); });
        ASSERT_EQ(read->nbKeys, 9);
        EXPECT_EQ(read->owner, &read);
        EXPECT_EQ(read->keys[8].owner, read);
        EXPECT_EQ(read->keys[4].pathPoint, 5);
        EXPECT_EQ(read->keys[3].pathPoint, -1);
        EXPECT_EQ(read->keys[5].spare, 6);
        // Writing the curve again must give the same bytes, which also covers stored fields
        // without a check of their own.
        EXPECT_EQ(bytesOf([&](FILE *file) { VN_fcurveBinaryWrite(file, read, version); }), bytes);
        VN_fcurveDispose(&read);
    }
    VN_fcurveDispose(&curve);
}

// Readers of other programs rely on the places of the fields.
TEST(Records, LayoutsAreThoseOfTheFiles)
{
    const auto sizeOf = [](auto write) {
        return bytesOf([&](FILE *file) {
                   RecordWriter out{{file, VN_versionOutput}};
                   write(out);
               })
            .size();
    };

    __VN_NurbsCrv *curve = sampleCurve(4);
    // Four points of 36 bytes and six knots of 8 bytes follow the fixed part: 46 + 144 + 48 = 238.
    EXPECT_EQ(sizeOf([&](RecordWriter &out) { vn_nurbsCrvBinaryWrite(out, curve); }), 46u + 4 * 36 + 6 * 8);
    VN_nurbsCrvDispose(&curve);

    VN_Spline *spline = sampleSpline();
    EXPECT_EQ(sizeOf([&](RecordWriter &out) { vn_splineBinaryWrite(out, spline); }),
              strlen(spline->name) + 1 + 2 + 2 + 4 * 42 + 2 + 4 + 2 + 2);
    VN_splineDispose(&spline);

    __VN_EnvSkelJnt *joint = VN_envelopInfoAllocate();
    EXPECT_EQ(sizeOf([&](RecordWriter &out) { vn_envelopBinaryWrite(out, joint); }), 12u * 4 + 2 + 2 + 2);
    VN_envelopInfoDispose(&joint);

    using namespace std::string_literals;
    // The suffix s makes strings that keep their zero bytes; a plain literal would end at the
    // first one.
    EXPECT_EQ(bytesOf([](FILE *file) { VN_staticvalBinaryWrite(file, nullptr); }), "\0\0"s);
    // Form 1 takes two bytes and each float four, with the high byte first: 1 is 3F 80 00 00 and 2
    // is 40 00 00 00, 14 bytes in all.
    EXPECT_EQ(bytesOf([](FILE *file) {
                  BinaryWriter out{file};
                  vn_value3BinaryWrite(out, 1, 2, 0);
              }),
              "\0\1\x3F\x80\0\0\x40\0\0\0\0\0\0\0"s);
}

// Whatever a damaged file contains, the knots must fit the points afterwards, or be missing.
TEST(Records, DamagedKnotsAreBuiltAnew)
{
    // Each fault spoils one property of a curve with six points before it is written. The record
    // stays well formed, and only its content contradicts itself.
    const std::vector<void (*)(VN_NurbsDir &)> faults = {
        [](VN_NurbsDir &dir) { dir.order = -3; },      [](VN_NurbsDir &dir) { dir.order = 7; },
        [](VN_NurbsDir &dir) { dir.noKnots = 5; },     [](VN_NurbsDir &dir) { dir.knots[4] = -1; },
        [](VN_NurbsDir &dir) { dir.end = dir.start; },
    };
    for (size_t i = 0; i < faults.size(); ++i) {
        __VN_NurbsCrv *curve = sampleCurve(6);
        faults[i](curve->dir);
        const std::string bytes = bytesOf([&](FILE *file) {
            RecordWriter out{{file, VN_versionOutput}};
            out.tagged = true;
            vn_nurbsCrvBinaryWrite(out, curve);
        });
        VN_nurbsCrvDispose(&curve);

        curve = readFrom(bytes, [](FILE *file) {
            RecordReader in{{file, VN_versionOutput}};
            return vn_nurbsCrvBinaryRead(in);
        });
        EXPECT_EQ(curve->dir.noPoints, 6);
        // Either result is accepted, new knots that fit or none at all, but the six points have to
        // survive.
        EXPECT_TRUE(vn_nurbsDirValid(&curve->dir) || curve->dir.noKnots == 0) << i;
        VN_nurbsCrvDispose(&curve);
    }
}

TEST(Records, ValuesOfOtherFormsArePassedOver)
{
    // Only form 1 gives a value, and the file then stands at 2 + 4 = 6. For the others the high
    // byte tells how much to pass over: none for 2, so the end is 2, and two bytes for 0x0208, so
    // it is 4. The call still returns 1 and the value stays as it was.
    const struct {
        uint16_t form;
        long end;
        float value;
    } cases[] = {{1, 6, 2.5f}, {2, 2, -1}, {0x0208, 4, -1}};
    for (const auto &given : cases) {
        Fields fields;
        fields.code(given.form).add<float>({2.5f, 0});
        readFrom(fields.bytes, [&](FILE *file) {
            BinaryReader in{file};
            float value = -1;
            EXPECT_EQ(vn_valueBinaryRead(in, &value), 1);
            EXPECT_EQ(value, given.value);
            EXPECT_EQ(ftell(file), given.end) << given.form;
            return 0;
        });
    }
}

TEST(Records, AChainOfTwoJointsIsPlanar)
{
    // Type 30 becomes 20 only with exactly two joints. A count far beyond reason is read as 0
    // joints and leaves the type alone. The bytes end after the three floats, so the count comes
    // from the head of the chunk.
    const struct {
        int32_t stored, joints, type, count;
    } cases[] = {{30, 2, 20, 2}, {30, 3, 30, 3}, {40, 3, 40, 3}, {30, 0, 30, 0}, {30, 2000000000, 30, 0}};
    for (const auto &given : cases) {
        Fields fields;
        fields.add<int32_t>({given.stored, given.joints}).add<float>({0, 0, 0.5f});
        VN_InvKin *record = readFrom(fields.bytes, VN_invKinReadBinaryChunk);
        EXPECT_EQ(record->chainType, given.type);
        EXPECT_EQ(record->prot.z, 0.5f);
        EXPECT_EQ(record->nbJoints, given.count);
        VN_invKinDispose(&record);
    }
}
