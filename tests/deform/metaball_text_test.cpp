// Metaballs in text files

#include <gtest/gtest.h>

#include <fstream>

#include "core/deform/metaball.h"
#include "core/deform/metaball_engine.h"
#include "tests/database/current_scene.h"

// The stream is a temporary that is destroyed at the end of its statement. The file is therefore
// closed, with all of its text, before the caller gets the path.
static std::string write(const std::string &name, const std::string &text)
{
    const std::string path = testing::TempDir() + name;
    std::ofstream(path) << text;
    return path;
}

TEST(MetaballText, ReadsWhatItHasWritten)
{
    VCReInit();
    // The translation is in the last row. 1 / 3.0 has no exact decimal form, so the matrix is
    // compared with a tolerance after reading.
    const double transform[4][4] = {{0, 2, 0, 0}, {-1, 0, 0, 0}, {0, 0, 3, 0}, {4, 5, 1 / 3.0, 1}};
    const double weight = 1 / 0.3, exponents[3] = {3, 4, 5}, colour[3] = {0.1, 0.2, 0.3};
    int ids[4], type, groups[4];
    for (int i = 0; i < 4; ++i) {
        VCCreatePrim(/*type=*/0, transform, &ids[i]);
        VCInfoPrim(ids[i], &type, &groups[i]);
    }
    VCSetPrimParam(ids[3], VC_WEIGHT, &weight);
    VCSetPrimParam(ids[3], VC_EXPONENTS, exponents);
    VCSetPrimParam(ids[3], VC_COLOUR, colour);
    VCAddToGroup(ids[3], groups[1]);
    VCUnBlendGroups(groups[2], groups[1]);
    VCDeletePrim(ids[0]); // the file has numbers of its own, not these ids

    const std::string path = testing::TempDir() + "metaballs.txt";
    ASSERT_EQ(VCWriteFile(path.c_str()), VC_DONE);
    VCReInit();
    ASSERT_EQ(VCReadFile(path.c_str()), VC_DONE);

    int count, first, last;
    const int32_t *list;
    VCListPrims(&count, &list);
    ASSERT_EQ(count, 3);
    double read[4][4], number, three[3];
    // Three balls are left and are numbered from 0 in the file. What was ids[3] is read as 2,
    // ids[1] as 0 and ids[2] as 1.
    VCGetPrimParam(2, VC_TRANSFORM, read);
    for (int i = 0; i < 16; ++i)
        EXPECT_NEAR(read[i / 4][i % 4], transform[i / 4][i % 4], 1e-6);
    VCGetPrimParam(2, VC_WEIGHT, &number);
    // An exact comparison: 1 / 0.3 must be written with enough digits to give the same double
    // again.
    EXPECT_EQ(number, weight);
    VCGetPrimParam(2, VC_EXPONENTS, three);
    EXPECT_EQ(three[2], 5);
    VCGetPrimParam(2, VC_COLOUR, three);
    EXPECT_EQ(three[0], 0.1);
    VCInfoPrim(0, &type, &first);
    VCInfoPrim(2, &type, &last);
    EXPECT_EQ(first, last);
    VCInfoPrim(1, &type, &last);
    // The link was made from the group of ball 1 to that of ball 0. It is asked for the other way
    // round here, so it must hold in both directions.
    EXPECT_EQ(VCUnBlendGroups(first, last), VC_UNBLENDED_ALREADY);
    VCReInit();
}

TEST(MetaballText, ReadsOlderFilesAndRefusesDamagedOnes)
{
    const std::string blob = "blob_0 2\n1 1 1\n9 9 9\n1 2 3\n1 1 1\n0 0 90 # degrees\n2 2 2\n";
    const std::string blobs = "# two balls\nbegin_blob\n" + blob + blob + "end_blob\n";
    // The first four files have two whole blobs and differ in what follows. The fifth promises a
    // billion groups and ends there. The last is cut after 20 characters, just behind "9 9 9".
    const struct {
        const char *guards;
        std::string text;
        int status;
    } cases[] = {
        {"an unblended pair of blobs", blobs + "begin_edge 1\n0 1\n", VC_DONE},
        {"an unblended pair of groups", blobs + "begin_group 2 1 0 1 1 begin_edge 1 g0 G1", VC_DONE},
        {"a blob that isn't there", blobs + "begin_group 1  2 0 7", VC_NO_PRIMITIVE},
        {"a group that isn't there", blobs + "begin_edge 1 G0 G1", VC_NO_GROUP},
        {"the end within the groups", blobs + "begin_group 1000000000", VC_BAD_FILE},
        {"the end within a blob", "begin_blob " + blob.substr(0, 20), VC_BAD_FILE},
    };
    for (const auto &file : cases) {
        SCOPED_TRACE(file.guards);
        VCReInit();
        EXPECT_EQ(VCReadFile(write("older.txt", file.text).c_str()), file.status);
        double transform[4][4];
        // A refused file may or may not leave a ball behind. If ball 0 exists, its matrix must be
        // right.
        if (VCGetPrimParam(0, VC_TRANSFORM, transform) == VC_DONE) {
            EXPECT_NEAR(transform[0][1], 1, 1e-6); // the x axis was turned to y
            EXPECT_EQ(transform[3][2], 3);
        }
    }
    EXPECT_EQ(VCReadFile("/nowhere/metaballs.txt"), VC_BAD_FILE);
    VCReInit();
}

using MetaballImport = CurrentScene;

TEST_F(MetaballImport, MakesASystemOfTheBalls)
{
    std::string text;
    for (int i = 0; i < 10; ++i)
        text += "header\n";
    text += "{\nid\nmove = 1 2 3\nscale = 2 2 2\nturn = 0 0 90\nweight = 3.5\n-\n}\n";
    // The second block has no closing brace and no scale. The ball must still be made, with a
    // scale of 1.
    text += "{\nid\nmove = 7 0 0\n";
    const std::string path = write("balls.med", text);
    // The reader gets the path without its four characters ".med".
    VN_readRuzaVaze(path.substr(0, path.size() - 4).c_str());

    VN_MetaSystem *system = VN_getActiveMetaSystem(/*create=*/0);
    ASSERT_TRUE(system);
    models.push_back(system->owner);
    // The sons are in the reverse order of the file: the ball at x = 7 was read last and comes
    // first.
    const __VN_Model *second = system->owner->son, *first = second->brother;
    EXPECT_EQ(second->trans.x, 7);
    EXPECT_EQ(second->scal.x, 1);
    EXPECT_EQ(first->trans.z, 3);
    EXPECT_EQ(first->scal.y, 2);
    EXPECT_FLOAT_EQ(first->vrot.z, 1.5707963f);
    EXPECT_EQ(static_cast<VN_Metaball *>(first->definition)->weight, 3.5);
    EXPECT_EQ(first->brother, nullptr);
}
