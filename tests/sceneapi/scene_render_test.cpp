#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <unistd.h>

#include <thread>

#include "core/database/dbdir.h"
#include "core/render/hiddenline.h"
#include "core/render/rencontrol.h"
#include "core/system/process.h"
#include "core/system/text.h"
#include "sceneapi/database.h"
#include "sceneapi/settings.h"
#include "tests/sceneapi/scenes.h"

// The renderers of this program: they only note what they are asked for.
namespace
{
struct Request {
    std::string renderer, directory;
    VN_ProcData scene;
    int toWindow, toFile;
    std::thread::id thread;
} request;

void note(const char *renderer)
{
    request = {renderer,
               VN_picturePath ? VN_picturePath : "none",
               *VN_procData,
               VN_defaultControl.dispfb,
               VN_defaultControl.outtofil,
               std::this_thread::get_id()};
}
} // namespace

void VN_sequenceRender()
{
    note("built-in");
}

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

class SceneRender : public Scenes
{
  protected:
    void SetUp() override
    {
        Scenes::SetUp();
        ASSERT_EQ(0, QLN_sceneSetRenCtrlRenderType(&other, VN_RENDER_BUILT_IN));
        request = {};
        VN_strSet(&VN_picturePath, "/tmp");
    }

    void TearDown() override
    {
        VN_strSet(&VN_picturePath, nullptr);
        Scenes::TearDown();
    }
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
        ASSERT_EQ(0, QLN_sceneSetRenCtrlRenderType(&other, c.type));
        EXPECT_EQ(c.status, QLN_sceneRender(&other)) << c.type;
        EXPECT_EQ(c.renderer, request.renderer);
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
    EXPECT_EQ(0, request.toWindow);
    EXPECT_EQ(1, request.toFile);
    EXPECT_EQ(1, control->dispfb);
    EXPECT_EQ(0, control->outtofil);
}

TEST_F(SceneRender, ADirectoryThatExistsIsUsed)
{
    EXPECT_EQ(0, QLN_sceneRender(&other));
    EXPECT_EQ("/tmp", request.directory);
    EXPECT_STREQ("/tmp", VN_picturePath);
}

TEST_F(SceneRender, ElseTheDatabaseTakesThePicturesIfItCan)
{
    VN_DbInfo *before = VN_pDbiout;
    VN_pDbiout = nullptr;
    VN_strSet(&VN_picturePath, "/nowhere");
    EXPECT_EQ(0, QLN_sceneRender(&other));
    EXPECT_EQ(VN_cwd, request.directory);
    EXPECT_STREQ("/nowhere", VN_picturePath);

    char folder[] = "/tmp/lumacastXXXXXX";
    ASSERT_TRUE(mkdtemp(folder));
    const std::string pictures = std::string(folder) + "/RENDER_PICTURES/";
    VN_strSet(&VN_picturePath, nullptr);
    VN_pDbiout = VN_dbDirAddDatabase(&VN_dbdir, strdup("renders"), strdup(folder));
    EXPECT_EQ(0, QLN_sceneRender(&other));
    EXPECT_EQ(VN_cwd, request.directory) << "it has no place for pictures";

    ASSERT_EQ(0, mkdir(pictures.c_str(), 0700));
    EXPECT_EQ(0, QLN_sceneRender(&other));
    EXPECT_EQ(pictures, request.directory);
    EXPECT_EQ(nullptr, VN_picturePath);

    VN_dbDatabaseDelete(&VN_dbdir, VN_pDbiout, 0, 0, 0, nullptr);
    VN_pDbiout = before;
    rmdir(pictures.c_str());
    rmdir(folder);
}

} // namespace
