/*
 * Renders the second scene through the scene API and judges the outcome by the returned status and
 * by the file left on disk. The fixture reduces the job to one 8 by 8 frame of the built-in
 * renderer and sends it to a folder of its own, so a test changes just what it is about. The
 * helpers delete the files they find, so that an earlier render can't satisfy a later check.
 */
#include <string.h>

#include "core/matter/render/rencontrol.h"
#include "samples/scene_maker.h"
#include "sceneapi/settings.h"
#include "tests/sceneapi/databases.h"

namespace
{

class SceneRender : public Databases
{
  protected:
    void SetUp() override
    {
        Databases::SetUp();
        pictures = folder / "pictures";
        std::filesystem::create_directory(pictures);
        VN_strSet(&VN_picturePath, pictures.c_str());
        ASSERT_EQ(0, QLN_sceneSetRenCtrlRenderType(&other, VN_RENDER_BUILT_IN));
        ASSERT_EQ(0, QLN_sceneSetRenCtrlStartFrame(&other, 1));
        ASSERT_EQ(0, QLN_sceneSetRenCtrlEndFrame(&other, 1));
        ASSERT_EQ(0, QLN_sceneSetRenCtrlXRes(&other, 8));
        // The height has to be the 8 given below and not an automatic one, so the flag goes off
        // first.
        ASSERT_EQ(0, QLN_sceneSetRenCtrlYResAutoFlag(&other, 0));
        ASSERT_EQ(0, QLN_sceneSetRenCtrlYRes(&other, 8));
    }

    void TearDown() override
    {
        // The path is a global that outlives the fixture. Left set, it would send later renders to
        // this test's folder.
        VN_strSet(&VN_picturePath, nullptr);
        Databases::TearDown();
    }

    // Returns the suffix of the file that a renderer has just written there, or "", and removes the file.
    static std::string suffixOfNewFile(const std::filesystem::path &directory)
    {
        // Subdirectories are skipped, so `folder` can be searched although it holds "pictures".
        // With several files, the suffix of the last one visited is returned, in no defined order.
        std::string suffix;
        for (const auto &entry : std::filesystem::directory_iterator(directory))
            if (entry.is_regular_file()) {
                suffix = entry.path().extension();
                std::filesystem::remove(entry.path());
            }
        return suffix;
    }
    static bool takePicture(const std::filesystem::path &directory)
    {
        return suffixOfNewFile(directory) == ".pic";
    }

    std::filesystem::path pictures;
};

TEST_F(SceneRender, ChoosesTheRendererByTheType)
{
    const struct {
        int type;
        const char *suffix;
        int status;
    } types[] = {{VN_RENDER_WIRE, ".lin", 0},
                 {VN_RENDER_HIDDEN1, ".lin", 0},
                 {VN_RENDER_HIDDEN2, ".lin", 0},
                 {VN_RENDER_BUILT_IN, ".pic", 0},
                 {VN_RENDER_HARDWARE, ".pic", VN_ERR_ERROR},
                 {VN_RENDER_TRACER, ".mi", 0}}; // no tracer is set, so the scene text is kept
    // A tracer named in the host's environment would change what the last row leaves behind.
    unsetenv("VN_MI_TRACER");
    // The tracer's output name leads to the same folder, so one search finds the files of all
    // types.
    ASSERT_EQ(0, QLN_sceneSetRenCtrlMROutName(&other, (pictures / "scene").c_str()));
    for (const auto &c : types) {
        ASSERT_EQ(0, QLN_sceneSetRenCtrlRenderType(&other, c.type));
        // The hardware row expects both an error and a picture, so the status alone doesn't tell
        // whether a file was written.
        EXPECT_EQ(c.status, QLN_sceneRender(&other)) << c.type;
        EXPECT_EQ(c.suffix, suffixOfNewFile(pictures)) << c.type;
    }
    EXPECT_TRUE(isCurrent(own));
}

// There is no window in which the pictures could be shown.
TEST_F(SceneRender, WritesFilesWhateverTheSceneSays)
{
    VN_RenControl *control = qln_sceneGetRenCtrl(&other);
    control->dispfb = 1;
    control->outtofil = 0;
    EXPECT_EQ(0, QLN_sceneRender(&other));
    EXPECT_EQ(0, VN_ren.dispfb); // of the last render
    EXPECT_TRUE(takePicture(pictures));
    // The render overrides both switches for itself only; the scene must keep the values it was
    // given.
    EXPECT_EQ(1, control->dispfb);
    EXPECT_EQ(0, control->outtofil);
}

TEST_F(SceneRender, WithoutADirectoryTheDatabaseTakesThePicturesIfItCan)
{
    VN_strSet(&VN_picturePath, "/nowhere");
    EXPECT_EQ(0, QLN_sceneRender(&other));
    EXPECT_TRUE(takePicture(folder));
    // The detour to another directory must not replace the path that the host has set.
    EXPECT_STREQ("/nowhere", VN_picturePath);

    const std::filesystem::path database = folder / "renders", inDatabase = database / "RENDER_PICTURES";
    std::filesystem::create_directory(database);
    VN_strSet(&VN_picturePath, nullptr);
    VN_pDbiout = VN_dbDirAddDatabase(&VN_dbdir, strdup("renders"), strdup(database.c_str()));
    EXPECT_EQ(0, QLN_sceneRender(&other));
    EXPECT_TRUE(takePicture(folder)) << "the database has no place for pictures";

    // The same database is tried twice: without this subdirectory the picture went to `folder`,
    // with it the database gets the picture.
    std::filesystem::create_directory(inDatabase);
    EXPECT_EQ(0, QLN_sceneRender(&other));
    EXPECT_TRUE(takePicture(inDatabase));
    EXPECT_EQ(nullptr, VN_picturePath);
}

TEST_F(SceneRender, TellsThatPicturesAreMissing)
{
    // "no folder" is never created, so the renderers can't open their files there and have to
    // report it.
    const std::string prefix = (pictures / "no folder" / "shot").string();
    ASSERT_EQ(0, QLN_sceneSetRenCtrlRlePrefix(&other, prefix.c_str()));
    for (const int type : {VN_RENDER_WIRE, VN_RENDER_HIDDEN1, VN_RENDER_BUILT_IN}) {
        ASSERT_EQ(0, QLN_sceneSetRenCtrlRenderType(&other, type));
        EXPECT_EQ(VN_ERR_ERROR, QLN_sceneRender(&other)) << type;
    }
}

// The planes of a new camera would cut off both the ring and the site.
TEST_F(SceneRender, ProgramsShowScenesOfAnySize)
{
    ASSERT_EQ(0, QLN_sceneSetCurrent(&other));
    const std::string prefix = (pictures / "shot").string();
    ASSERT_EQ(0, QLN_sceneSetRenCtrlRlePrefix(&other, prefix.c_str()));
    __VN_Material *glow = newMaterial("glow", vector(1, 1, 1), 0);
    glow->shadingModel = VN_SHADING_CONSTANT;
    __VN_Model *card = show(
        newModel("card", VN_MODELTYPE_MESH,
                 meshOver(1, 1, false, [](double x, double y) { return vector(2 * x - 1, 2 * y - 1, 0); }),
                 {}),
        glow);
    // Each pass starts from this copy, so that what one size leaves in the camera can't help the
    // next.
    const VN_Camera usual = *VN_procData->camera;
    for (const float size : {0.01f, 1.0f, 20000.0f}) {
        const VN_Vector scaling = {size, size, size}, none = {};
        VN_modelSetState(card, &scaling, &none, &none);
        *VN_procData->camera = usual;
        // The distance grows with the card, from 0.04 to 80000, so the card fills the same part of
        // the view each time and only the clipping planes have to adapt.
        aim({0, 0, 4 * size}, {0, 0, 0});
        ASSERT_EQ(0, QLN_sceneRender(&other));
        VN_Picture picture = {};
        ASSERT_TRUE(VN_pictureRead((prefix + ".1").c_str(), &picture));
        // Index 36 is column 4 of row 4, next to the centre, where the card must be seen in full
        // red.
        EXPECT_EQ(255, picture.red[4 * 8 + 4]) << size;
        VN_pictureDispose(&picture);
    }
}

} // namespace
