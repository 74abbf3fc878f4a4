// The shader ball, with a stand-in for the library that renders it

#include "editor/render/shader_preview.h"

#include <chrono>
#include <fstream>
#include <thread>

#include "core/database/dbdir.h"
#include "core/dialog/dialog.h"
#include "core/dialog/value_dialog.h"
#include "core/matter/shader.h"
#include "core/matter/udf.h"
#include "core/system/process.h"
#include "core/system/temporary_value.h"
#include "editor/effects/custom_dialog.h"
#include "editor/effects/custom_dialog/parts.h"
#include "editor/render/shader_preview/preview_scene.h"
#include "editor/ui/status.h"
#include "platform/gl/gl_test.h"
#include "platform/irix/clock.h"
#include "tests/accepted.h"
#include "tests/built.h"
#include "tests/editor/dialog_user.h"
#include "tests/matter/sample_shader.h"
#include "tests/mrTrans/written_text.h"
#include "tests/render/rendered_scene.h"

namespace
{

TEST(PreviewSettings, AreTakenWholeOrNotAtAll)
{
    // A null fault marks a text that must be accepted. The long text also has comments, line
    // breaks inside a section, numbers without a leading zero, and POS1 2, which is read as POS
    // with 1 and 2, while the digit in SIZE_SQUARE1 belongs to the word.
    const struct {
        const char *what, *text, *fault;
    } cases[] = {
        {"nothing", "", nullptr},
        {"all blocks",
         "# a ball\nSPHERE ZPOS -10 MATERIAL DIFFUSE 1 0 0.5 SHINY 9 SIZE 4\n"
         "PLANE CHECKER SIZE_SQUARE1 .5 DIFFUSE 0 1 0\nCUTPLANE DIST 7 LIGHT SHADOW OFF\nWINDOW POS1 2 SIZE "
         "200.9 150 # 7",
         nullptr},
        {"small letters", "SPHERE SIZE 7\nsphere", "Unrecognized token <sphere> at line 2"},
        {"a number for a switch", "LIGHT SHADOW 1", "syntax error at line 1"},
        {"a missing number", "SPHERE SIZE\n", "syntax error"},
        {"another section's setting", "WINDOW SHINY 3", "syntax error"},
    };
    for (const auto &[what, text, fault] : cases) {
        vn_PreviewScene scene;
        __VN_Material ball = {};
        std::vector<std::string> faults;
        EXPECT_EQ(!fault, vn_readPreviewSettings(text, &scene, &ball, &faults)) << what;
        if (fault) {
            ASSERT_FALSE(faults.empty()) << what;
            // The message has to begin with the expected text, and may go on behind it.
            EXPECT_EQ(0u, faults[0].find(fault)) << faults[0];
            // The default size. The case with small letters has a valid SIZE 7 before its fault,
            // and even that must not be taken over.
            EXPECT_EQ(3.2f, scene.ballSize) << what;
        } else if (*text) {
            EXPECT_TRUE(faults.empty()) << faults[0];
            EXPECT_EQ(-10, scene.ballZ);
            EXPECT_EQ(4, scene.ballSize) << "the section goes on behind the block";
            EXPECT_EQ(0.5f, ball.diffuse.blue);
            EXPECT_EQ(1, scene.checker.diffuse.y) << "of the block that it stands in";
            EXPECT_EQ(0.6f, scene.plain.diffuse.y);
            EXPECT_EQ(vn_PreviewScene::AT_DISTANCE, scene.cut);
            EXPECT_EQ(7, scene.cutDistance);
            EXPECT_FALSE(scene.lampCastsShadows);
            // 200.9 is cut to whole pixels, not rounded.
            EXPECT_EQ(200, scene.xres);
            EXPECT_EQ(1, scene.windowX);
        }
    }
}

// Gives each test a shader instance, made from a description that it writes into the scene's
// folder, and the path of a preview library in the environment. A test passes the instance to
// VN_shdbInitialize, and VN_shdbCtrlParmsChanged then starts the rendering.
class ShaderBall : public RenderedScene
{
  protected:
    void SetUp() override
    {
        RenderedScene::SetUp();
        unsetenv("DISPLAY");
        gl::resetAll();
        // Before any preview starts, since the library is found through this variable.
        setenv("VN_MI_PREVIEW", built("flatPreview.so").c_str(), 1);
        // The _SHADER_PREVIEWER section holds the settings that PreviewSettings reads as plain
        // text: a green ball in a window of 64 x 64, on which middleColour relies.
        std::ofstream(path("gloss.mat"))
            << sampleDescription({"depth"})
            << "_FILETYPE\nDEFAULT ON\n_END\n_SHADER_PREVIEWER\nSPHERE MATERIAL DIFFUSE 0 1 0\n"
               "WINDOW SIZE 64 64\n_END\n";
        // An allocated copy, which TearDown frees.
        VN_cusShaderDbRoot = stringCopy(folder.c_str());
        instance = VN_udfAllocate();
        ASSERT_EQ(1, VN_udfInitialize(instance, "gloss", path("gloss.mat").c_str(),
                                      chapter(VN_CHAP_MATERIAL_SHADERS)));
    }

    void TearDown() override
    {
        // The previewer works with the instance, so it must stop before the instances are disposed
        // of. Tests that have already stopped it do no harm, because a second call is allowed.
        VN_shdbTerminate();
        VN_udfDisposeAll();
        free(VN_cusShaderDbRoot);
        VN_cusShaderDbRoot = nullptr;
        unsetenv("VN_MI_PREVIEW");
        gl::resetAll();
        RenderedScene::TearDown();
    }

    // Waits until the last block is drawn, and returns the colour in the middle.
    static uint32_t middleColour()
    {
        uint32_t colour = 0;
        // Green is in the second byte, and the wait ends when it is nearly full. After 10000
        // rounds of 10 ms, about 100 seconds, it gives up and returns the last colour read.
        for (int i = 0; i < 10000 && (colour & 0xff00) < 0xf000; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
            // The picture is drawn within this call and not by the renderer itself, so the wait
            // has to keep calling it.
            if (VN_shdbUINeedRefresh())
                colour = gl::image(1).at(32, 32);
        }
        return colour;
    }

    __VN_UDF *instance = nullptr;
};

TEST_F(ShaderBall, IsRenderedWhenParametersChange)
{
    VN_CustomDialog *dialog = VN_shaderGetDialog(instance->shader);
    VN_shdbInitialize(dialog, instance);
    EXPECT_EQ(0, VN_shdbUIActive());
    VN_shdbCtrlParmsChanged(instance);
    EXPECT_EQ(1, VN_shdbUIActive());
    // The mask leaves red and blue, which must both be 0.
    EXPECT_EQ(0u, middleColour() & 0xff00ff) << "the description wants a green ball";
    // Stopped directly after a new start, while the ball may still be in work.
    VN_shdbCtrlParmsChanged(instance);
    VN_shdbTerminate();
    EXPECT_EQ(0, VN_shdbUIActive());
    // Nothing is active any more, and the call must bear that.
    VN_shdbTerminate();
}

TEST_F(ShaderBall, LeavesNoMessageBehind)
{
    // Both globals get their former values back at the end of the test: here the window counts as
    // the editor's main window, and the program as the editor.
    const TemporaryValue window(VN_sysid, gl::winopen("main"));
    const TemporaryValue editor(VN_standaloneRenderer, 0);
    VN_shdbInitialize(VN_shaderGetDialog(instance->shader), instance);
    VN_shdbCtrlParmsChanged(instance);
    EXPECT_STREQ("Connecting to previewer.", VN_currentMsg);
    VN_shdbTerminate();
    EXPECT_STREQ("", VN_currentMsg);
}

TEST_F(ShaderBall, ClosesWithTheDialogOfItsShader)
{
    // A shader with a dialog of its own. AUTOREFRESH names item 4, the Refresh switch, and depth
    // names the number field, item 3.
    std::ofstream(path("dull.mat"))
        << "_DIALOG_TEMPLATE\n1, \"Dull\", 4, 0, 0, 0, 0, 300, 200\n"
           "1, 2, \"OK\", 10, 10, 90, 30, 0\n2, 2, \"Cancel\", 100, 10, 190, 30, 0\n"
           "3, 5, \"0\", 10, 40, 90, 60, 1, MIN, MAX, 0\n"
           "4, 3, \"Refresh\", 100, 40, 190, 60, 0\n"
           "_SYMBOLS\ndepth 3\nAUTOREFRESH 4\n_END\n"
           "_SHADER_DECLARE\ndeclare dull\nscalar depth\n_END\n"
           "_SHADER_LINKS\nCODE dull.c\n_END\n";
    __VN_UDF *dull = VN_udfAllocate();
    ASSERT_EQ(1, VN_udfInitialize(dull, "dull", path("dull.mat").c_str(), chapter(VN_CHAP_MATERIAL_SHADERS)));
    PresentUser user;
    // The user only switches Refresh on, which starts the preview. No OK follows, so the dialog
    // has to be closed in another way.
    user.dialogs = {{{4}}};
    static int shown;
    shown = 0;
    // The dialog sleeps between its looks at the queue. Each sleep notes whether the preview is
    // active, then enters a press and a release of Escape, which closes the dialog. The lambdas
    // can't capture, hence the static counter.
    const irix::Clock former = irix::setClock({[] { return 0.0; }, [](double) { // while the ball is rendered
                                                   shown += VN_shdbUIActive();
                                                   for (const int value : {1, 0})
                                                       gl::qenter(gl::ESCKEY, short(value));
                                               }});
    vn_cusDialogHandle(VN_shaderGetDialog(dull->shader), /*edit=*/1, dull, /*description=*/nullptr);
    irix::setClock(former);
    // Without this, a preview that was never opened would pass as one that was closed.
    EXPECT_GT(shown, 0);
    EXPECT_TRUE(user.dialogs.empty());
    EXPECT_EQ(0, VN_shdbUIActive());
    transcriptScreen(); // its window is gone
}

TEST_F(ShaderBall, OnlyTheFirstTextHasTheWholeScene)
{
    // Collects what vn_writePreview writes. Each take() returns the text since the one before, so
    // the two frames can be compared.
    WrittenText written;
    VN_materialInitialize(&VN_customPreviewArgs.material);
    snprintf(VN_customPreviewArgs.material.name, sizeof VN_customPreviewArgs.material.name, "ball");
    vn_PreviewDictionary dictionary(instance);
    vn_PreviewScene scene;
    // The plane must be switched on for its line to appear in the first text.
    scene.hasPlane = scene.countsFrames = true;
    vn_writePreview(&dictionary, instance, scene, /*imageEnd=*/5, /*frame=*/1);
    const std::string text = written.take();
    vn_writePreview(&dictionary, instance, scene, /*imageEnd=*/5, /*frame=*/2);
    const std::string change = written.take();

    // Declarations, the output and the objects belong to the first frame. The renderer keeps them,
    // so the second text has to leave them out.
    for (const char *part :
         {"declare \"sample\" (", "output pipeline 5\n", "material \"_mtl_1\" \"default_material\"",
          "sphere -12.000000 3.200000 \"ball\"\nplane -20.000000 \"_mtl_1\"\n"}) {
        EXPECT_NE(std::string::npos, text.find(part)) << part;
        EXPECT_EQ(std::string::npos, change.find(part)) << part;
    }
    // The shader's parameters are what changes between two frames, so they are written again.
    EXPECT_NE(std::string::npos, change.find("material \"ball\" \"sample\" ("));
    EXPECT_NE(std::string::npos, change.find("\"depth\"\t0.000000"));
    // Frame 2 comes with its time in seconds, 2 / 30 = 0.066667.
    EXPECT_TRUE(change.ends_with("render 2 0.066667 end render\n")) << change;
}

// All numbers differ, so that none can take the place of another.
TEST_F(ShaderBall, SettingsReachTheRayTracer)
{
    WrittenText written;
    VN_materialInitialize(&VN_customPreviewArgs.material);
    vn_PreviewDictionary dictionary(instance);
    // Three texts are needed because some settings exclude each other: the cut is given by ZPOS,
    // by NORMAL with DIST or by POINT, and the plane is either plain or a checker.
    for (const char *settings :
         {"SPHERE ZPOS 11 SIZE 12 CUTPLANE ZPOS 13\n"
          "PLANE ZPOS 14 SIZE 15 16 MATERIAL TRANSP 17 REFLECT 18 SHINY 19 AMBIENT 20 21 22 DIFFUSE 23 24 25 "
          "SPECULAR 26 27 28\n"
          "LIGHT POS 29 30 31 COLOR 32 33 34 SHADOW OFF\n"
          "WINDOW SIZE 35 36 RENDER MIN_SAMPLES 37 MAX_SAMPLES 38 VERBOSE ON",
          "CUTPLANE NORMAL 11 12 13 DIST 14 RENDER FRAMECOUNTER ON\n"
          "PLANE CHECKER SQUARE1 15 16 17 SQUARE2 18 19 20 LINE 21 22 23 SIZE_SQUARE1 24 SIZE_SQUARE2 25 "
          "DIFFUSE 26 27 28",
          "CUTPLANE POINT 11 12 13 SPHERE MATERIAL TRANSP 14 REFLECT 15 SHINY 16 AMBIENT 17 18 19 DIFFUSE 20 "
          "21 22 "
          "SPECULAR 23 24 25"}) {
        // A new scene for each text, so that no number of the one before is left in it.
        vn_PreviewScene scene;
        std::vector<std::string> faults;
        ASSERT_TRUE(vn_readPreviewSettings(settings, &scene, &VN_customPreviewArgs.material, &faults));
        vn_writePreview(&dictionary, instance, scene, /*imageEnd=*/5, /*frame=*/1);
        const std::string text = written.take();
        // Keeps the first line and all from the frame on, without the declarations between them.
        // If the frame were missing, substr would throw and the test would fail.
        addToAccepted(text.substr(0, text.find('\n') + 1) + text.substr(text.find("frame 1\n")));
    }
}

TEST_F(ShaderBall, WhatCantBeShownIsTold)
{
    const struct {
        VN_ChapKind kind;
        const char *library, *told;
    } cases[] = {{VN_CHAP_LIGHT_SHADERS, nullptr, "Cannot preview light shader"},
                 {VN_CHAP_TEXTURE2D_SHADERS, nullptr, "Bad texture"},
                 {VN_CHAP_MATERIAL_SHADERS, "/missing.so", "Invalid path"}};
    VN_CustomDialog *dialog = VN_shaderGetDialog(instance->shader);
    for (const auto &[kind, library, told] : cases) {
        // The same shader is filed under another chapter, since the kind is judged by the chapter.
        instance->chapterId = chapter(kind);
        // The path stays set for all later rounds, so the case with the missing library has to be
        // the last.
        if (library)
            setenv("VN_MI_PREVIEW", library, 1);
        testing::internal::CaptureStderr();
        VN_shdbInitialize(dialog, instance);
        VN_shdbCtrlParmsChanged(instance);
        EXPECT_NE(std::string::npos, testing::internal::GetCapturedStderr().find(told));
        EXPECT_EQ(0, VN_shdbUIActive());
    }
}

// A missing picture would stop the renderer.
TEST_F(ShaderBall, IsRenderedWhenItsPicturesAreThere)
{
    // The _BROWSER line ties button 2 to field 1, and the symbol BROWSER.pic gives the kind of
    // file. Together they mark the text in the field as the name of a picture.
    std::ofstream(path("slide.mat")) << "_DIALOG_TEMPLATE\n1, \"Slide\", 2, 0, 0, 0, 0, 300, 200\n"
                                        "1, 5, \"\", 0, 0, 80, 20, 0, 0, MAX, 0\n"
                                        "2, 2, \"Browse...\", 90, 0, 170, 20, 0\n"
                                        "_SYMBOLS\nimage 1\nBROWSER.pic 2\n_END\n_BROWSER\n2 1\n_END\n"
                                        "_SHADER_DECLARE\ndeclare slide\nstring image\n_END\n"
                                        "_SHADER_LINKS\nCODE slide.c\n_END\n";
    // Its content is no picture at all: the check is only whether the file exists.
    std::ofstream(path("wall.pic")) << "a picture";
    __VN_UDF *slide = VN_udfAllocate();
    ASSERT_EQ(1,
              VN_udfInitialize(slide, "slide", path("slide.mat").c_str(), chapter(VN_CHAP_MATERIAL_SHADERS)));
    VN_CustomDialog *dialog = VN_shaderGetDialog(slide->shader);
    // An empty field asks for no picture and doesn't prevent the preview. Names are typed without
    // the extension, so wall has to be found as wall.pic.
    for (const auto &[picture, isThere] : {std::pair{"", true}, {"door", false}, {"wall", true}}) {
        vn_cusBeginPreview(dialog, slide);
        VN_setTexed(dialog->dialog, 1, *picture ? path(picture).c_str() : "");
        VN_customShaderballRefresh();
        EXPECT_EQ(isThere, VN_shdbUIActive()) << picture;
        // Closes the preview, so that an active one can't be mistaken for the result of the next
        // case.
        vn_cusEndPreview();
    }
}

} // namespace
