#include <string.h>

#include <thread>

#include "core/render/hiddenline.h"
#include "core/render/rencontrol.h"
#include "sceneapi/settings.h"
#include "tests/sceneapi/databases.h"

// The renderers that nobody has built yet only note what they are asked for. The built-in one is known by its picture.
namespace
{
struct Request {
    std::string renderer, directory;
    VN_ProcData scene;
    std::thread::id thread;
} request;

void note(const char *renderer)
{
    request = {renderer, VN_picturePath ? VN_picturePath : "none", *VN_procData, std::this_thread::get_id()};
}
} // namespace

void VN_sequenceRenderMental(int batch)
{
    note(batch ? "tracer" : "tracer with views");
}

void VN_sequenceHiddenLine(int allEdges)
{
    note(allEdges ? "all edges" : "edges");
}

int VN_sequenceWireFrame()
{
    note("wire");
    return 1;
}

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
        ASSERT_EQ(0, QLN_sceneSetRenCtrlYResAutoFlag(&other, 0));
        ASSERT_EQ(0, QLN_sceneSetRenCtrlYRes(&other, 8));
    }

    void TearDown() override
    {
        VN_strSet(&VN_picturePath, nullptr);
        Databases::TearDown();
    }

    // Whether the built-in renderer has just written a picture there; it is taken away.
    static bool takePicture(const std::filesystem::path &directory)
    {
        bool found = false;
        for (const auto &entry : std::filesystem::directory_iterator(directory))
            if (entry.is_regular_file())
                found |= std::filesystem::remove(entry.path());
        return found;
    }

    std::filesystem::path pictures;
};

TEST_F(SceneRender, ChoosesTheRendererByTheType)
{
    const struct {
        int type;
        const char *renderer;
        int status;
    } types[] = {{VN_RENDER_WIRE, "wire", 0},     {VN_RENDER_HIDDEN1, "all edges", 0},
                 {VN_RENDER_HIDDEN2, "edges", 0}, {VN_RENDER_BUILT_IN, "built-in", 0},
                 {VN_RENDER_TRACER, "tracer", 0}, {VN_RENDER_HARDWARE, "built-in", VN_ERR_ERROR}};
    for (const auto &c : types) {
        request = {};
        ASSERT_EQ(0, QLN_sceneSetRenCtrlRenderType(&other, c.type));
        EXPECT_EQ(c.status, QLN_sceneRender(&other)) << c.type;
        if (takePicture(pictures)) {
            EXPECT_STREQ(c.renderer, "built-in");
            EXPECT_EQ("", request.renderer);
            continue;
        }
        EXPECT_EQ(c.renderer, request.renderer);
        EXPECT_EQ(pictures, request.directory);
        EXPECT_EQ(other.dictIndex, request.scene.dictIndex);
        EXPECT_EQ(c.type != VN_RENDER_TRACER, request.thread == std::this_thread::get_id());
    }
    EXPECT_TRUE(isCurrent(own));
}

// There is no window to show them in.
TEST_F(SceneRender, WritesFilesWhateverTheSceneSays)
{
    VN_RenControl *control = qln_sceneGetRenCtrl(&other);
    control->dispfb = 1;
    control->outtofil = 0;
    EXPECT_EQ(0, QLN_sceneRender(&other));
    EXPECT_EQ(0, VN_ren.dispfb); // of the last render
    EXPECT_TRUE(takePicture(pictures));
    EXPECT_EQ(1, control->dispfb);
    EXPECT_EQ(0, control->outtofil);
}

TEST_F(SceneRender, WithoutADirectoryTheDatabaseTakesThePicturesIfItCan)
{
    VN_strSet(&VN_picturePath, "/nowhere");
    EXPECT_EQ(0, QLN_sceneRender(&other));
    EXPECT_TRUE(takePicture(folder));
    EXPECT_STREQ("/nowhere", VN_picturePath);

    const std::filesystem::path database = folder / "renders", inDatabase = database / "RENDER_PICTURES";
    std::filesystem::create_directory(database);
    VN_strSet(&VN_picturePath, nullptr);
    VN_pDbiout = VN_dbDirAddDatabase(&VN_dbdir, strdup("renders"), strdup(database.c_str()));
    EXPECT_EQ(0, QLN_sceneRender(&other));
    EXPECT_TRUE(takePicture(folder)) << "the database has no place for pictures";

    std::filesystem::create_directory(inDatabase);
    EXPECT_EQ(0, QLN_sceneRender(&other));
    EXPECT_TRUE(takePicture(inDatabase));
    EXPECT_EQ(nullptr, VN_picturePath);
}

} // namespace
