// Whole runs with the stand-in for the external ray tracer, and with programs that misbehave

#include <chrono>
#include <set>

#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/database/dbdir.h"
#include "core/database/sceneelem.h"
#include "core/matter/shader.h"
#include "core/matter/udf.h"
#include "core/system/temporary_value.h"
#include "tests/formula.h"
#include "tests/mrTrans/tracer_scene.h"
#include "tests/render/rendered_scene.h"

namespace
{

TEST_F(TracerRun, FramesBecomePictures)
{
    // Steps of 2 from frame 1 to frame 3 leave out frame 2, which the last check confirms.
    VN_defaultControl.rendfrm = 3;
    VN_defaultControl.rfrminc = 2;
    EXPECT_NE(std::string::npos, run().find("Frame 3: 1 objects, 1 polygons"));
    for (const int frame : {1, 3}) {
        VN_Picture shot = {};
        ASSERT_EQ(1, VN_pictureRead((pictureName(frame) + ".pic").c_str(), &shot));
        ASSERT_EQ(64, shot.width);
        // The square covers the middle of the picture but not its corner, where even alpha has to
        // be 0.
        EXPECT_EQ((std::vector<int>{255, 0, 0, 255}), at(shot, 32, 32));
        EXPECT_EQ((std::vector<int>{0, 0, 0, 0}), at(shot, 2, 2));
        VN_pictureDispose(&shot);
    }
    EXPECT_FALSE(exists("shot.2.pic"));
}

TEST_F(TracerRun, WithoutATracerTheSceneIsWritten)
{
    // SetUp() has named a tracer. Without the variable the text goes to the file whose name
    // SetUp() gave, "scene".
    unsetenv("VN_MI_TRACER");
    EXPECT_NE(std::string::npos, run().find("the render goes into a file"));
    EXPECT_TRUE(exists("scene.mi"));
}

// When several machines share a sequence, each waits for its picture before it takes the next frame. Some tracers read
// the next frame before they draw this one, and some never write a picture: the run must end with them, too.
TEST_F(TracerRun, SharedSequencesComeToAnEnd)
{
    VN_defaultControl.rendfrm = 2;
    VN_defaultControl.jump = 1;
    run();
    EXPECT_TRUE(exists("shot.1.pic") && exists("shot.2.pic"));
    EXPECT_FALSE(exists("shot.1.pic.sema") || exists("shot.2.pic.sema"));

    // With the first picture still there, the second frame is the one left to draw. The script
    // reads the whole scene and then lists the folder, so the messages show whether the .sema file
    // exists while the tracer is at work. No picture appears, yet the file has to be gone after
    // the run.
    std::filesystem::remove(path("shot.2.pic"));
    setScript("cat > /dev/null; ls " + folder + " >&2");
    EXPECT_NE(std::string::npos, run().find("shot.2.pic.sema")) << "nobody else takes it meanwhile";
    EXPECT_FALSE(exists("shot.2.pic.sema"));
}

TEST_F(TracerRun, TellsOfShadersWhoseLibraryIsNotHere)
{
    __VN_UDF *instance = VN_udfAllocate();
    VN_udfSetName(instance, "glow");
    instance->chapterId = chapter(VN_CHAP_MATERIAL_SHADERS);
    VN_CustomShader *shader = VN_shaderAllocate();
    VN_shaderInitialize(shader, "glow.mat", "glazes", vn_shdChapInfoFromChapId(instance->chapterId));
    // The capture starts before the shader is attached, as the message may come at any step from
    // here on. It has to end before run(), which starts a capture of its own; two cannot overlap.
    testing::internal::CaptureStderr();
    vn_udfSetShader(instance, shader);
    VN_edAddUDF(materials.back(), chapter(VN_CHAP_MATERIALS), instance);
    materials.back()->materialShader = instance;

    VN_udfSetActive(instance, /*active=*/1);
    std::string told = testing::internal::GetCapturedStderr();
    for (int i = 0; i < 2; ++i)
        told += run();
    EXPECT_NE(told.npos, told.find("The shader glow.mat is left out")) << told;
    // The first and the last occurrence are the same, so the name was told exactly once during the
    // setup and two runs together.
    EXPECT_EQ(told.find("glow.mat"), told.rfind("glow.mat")) << told;
}

// A shader description may name no sources to build, as the ray tracer may have the code already.
TEST_F(TracerRun, ShadersInUseTakePart)
{
    VN_DbInfo *library =
        VN_dbDirAddDatabase(&VN_dbdir, stringCopy("glazes"), stringCopy(path("glazes").c_str()));
    library->type = VN_DB_SHADER_LIBRARY;
    std::filesystem::create_directory(path("glazes"));
    __VN_Material *red = materials.back();
    // Writes a shader description into the library, makes an active instance of it and adds that
    // to the owner's chapter. The caller still has to store the returned instance in the owner's
    // field. `links` is appended to the file as it is.
    const auto wear = [&](void *owner, VN_ChapKind ofOwner, const char *name, VN_ChapKind kind,
                          const std::string &links) {
        const std::string file = std::string(name) + "." + VN_getCustomSuffix(chapter(kind));
        // The stream is a temporary that closes at the end of this statement, so the file is
        // complete before the shader is initialized from its name.
        std::ofstream(path("glazes/" + file))
            << "SDAT 1.0\n_FILETYPE\nDEFAULT ON\n_END\n_SHADER_DECLARE\ndeclare " << name
            << "\nscalar strength\n_END\n"
            << links;
        __VN_UDF *instance = VN_udfAllocate();
        VN_udfSetName(instance, name);
        instance->chapterId = chapter(kind);
        VN_CustomShader *shader = VN_shaderAllocate();
        VN_shaderInitialize(shader, file.c_str(), "glazes", vn_shdChapInfoFromChapId(chapter(kind)));
        vn_udfSetShader(instance, shader);
        VN_udfSetActive(instance, /*active=*/1);
        VN_edAddUDF(owner, chapter(ofOwner), instance);
        return instance;
    };
    red->materialShader = wear(red, VN_CHAP_MATERIALS, "glow", VN_CHAP_MATERIAL_SHADERS, "");
    __VN_LclMap *picture = addTexture(red, "tiles");
    VN_edModelSetLTexture2D(red, picture);
    picture->shader = wear(picture, VN_CHAP_TEXTURES2D, "stripes", VN_CHAP_TEXTURE2D_SHADERS, "");
    // The links of this one shader have to reach the tracer's command line. The two CFLAGS lines
    // end up behind a single -c_flags, in their order.
    red->volumeShader = wear(red, VN_CHAP_MATERIALS, "mist", VN_CHAP_VOLUME_SHADERS,
                             "_SHADER_LINKS\nCFLAGS -DGLOW=1\nCFLAGS -O\nLDFLAGS -lglow\nCCOMP gcc\n_END\n");

    // The script reports its arguments through the messages and keeps the scene in a file, which
    // the next run overwrites. That is why written() has to be called again after each run.
    setScript("echo \"words: $*\" >&2; cat > " + path("text"));
    EXPECT_NE(std::string::npos,
              run().find("words: -core on -c_compiler gcc -c_flags -DGLOW=1 -O -ld_flags -lglow"));
    const auto written = [&] {
        std::stringstream read;
        read << std::ifstream(path("text")).rdbuf();
        return read.str();
    };
    std::string text = written();
    for (const char *part : {"declare \"glow\"", "material \"red\" \"glow\" (", "declare \"stripes\""})
        EXPECT_NE(std::string::npos, text.find(part)) << part << text;
    // Without 2D textures the declaration of the texture's shader has to vanish, while that of the
    // material's shader stays.
    VN_defaultControl.do2dtxt = 0;
    run();
    text = written();
    EXPECT_NE(std::string::npos, text.find("declare \"glow\"")) << text;
    EXPECT_EQ(std::string::npos, text.find("declare \"stripes\"")) << "no textures are rendered" << text;
    setTracer(built("flat_tracer"));
    run();
    EXPECT_TRUE(exists("shot.1.pic"));

    // The scene must let go of the instances before they are disposed of, as TearDown() still
    // works with the material and the texture.
    red->materialShader = red->volumeShader = picture->shader = nullptr;
    VN_udfDisposeAll();
    // The library was added last, so it is the last entry. Its files stay on disk.
    VN_dbDatabaseDelete(&VN_dbdir, VN_dbdir.dbs[VN_dbdir.count - 1], /*deleteFiles=*/0, /*onlyIfEmpty=*/0,
                        /*writeList=*/0, nullptr);
}

TEST_F(TracerRun, LeavesTheCameraAndTheSettingsAsTheyWere)
{
    camera.dofType = VN_DOF_EXPLICIT;
    run();                                                        // the camera gets the size of the picture
    const TemporaryValue onlyPart(VN_defaultControl.prvsbfrm, 1); // in previews
    camera.maxCoc = 200;                                          // pixels, more than the tracer takes
    // The copies are taken after the first run and after the changes above, so they hold exactly
    // what the second run finds.
    const VN_Camera formerCamera = camera;
    const VN_RenControl former = VN_defaultControl;
    EXPECT_NE(std::string::npos, run().find("Max COC exceeds limit"));
    EXPECT_EQ(200, camera.maxCoc);
    // Comparing bytes covers pointers as well: a string replaced by a copy with the same text
    // would count as a change.
    EXPECT_EQ(0, memcmp(&formerCamera, &camera, sizeof camera));
    EXPECT_EQ(0, memcmp(&former, &VN_defaultControl, sizeof former));
}

TEST_F(TracerRun, TheSceneStandsAtThePresentFrame)
{
    __VN_Model *runner = addSquare("runner", /*material=*/nullptr, 1, 0);
    // The curve reaches 100 at frame 100, so x equals the frame number. The run draws frames 5 and
    // 6, and an x of 3 afterwards shows that the model was moved back, not just the frame counter.
    animate(runner, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {100 / VN_frameRate, 100}});
    VN_defaultControl.rstrtfrm = 5;
    VN_defaultControl.rendfrm = 6;
    VN_frameCurrent = 3;
    run();
    EXPECT_EQ(3, VN_frameCurrent);
    EXPECT_NEAR(3, runner->trans.x, 1e-3);
    // The present frame is global and would otherwise carry over into later tests.
    VN_frameCurrent = 1;
}

// Both renderers show the second field half a frame later. A formula moves the model in between.
TEST_F(TracerRun, FieldsAreThoseOfTheOtherRenderer)
{
    __VN_Model *runner = addSquare("runner", paint("green", 0, 1, 0), 0.5f, 1);
    // At frame 1 the model stands at x = 0, and half a frame later at 4 * 1.5 - 4 = 2.
    addFormula(std::string(runner->name) + ".etrnx = 4 * Fc - 4");
    VN_defaultControl.onfields = 1;

    // Returns the columns with a green pixel, which tell where the model stands in a field.
    const auto greenColumns = [&](const char *field) {
        VN_Picture shot = {};
        EXPECT_EQ(1, VN_pictureRead(path(field).c_str(), &shot)) << field;
        std::set<int> columns;
        for (int i = 0; i < shot.width * shot.height; ++i)
            if (shot.green[i] > 128)
                columns.insert(i % shot.width);
        VN_pictureDispose(&shot);
        return columns;
    };
    run();
    // These have to be read before the other renderer runs, as it writes to the same file names.
    const std::set<int> first = greenColumns("shot.1.1"), second = greenColumns("shot.1.2");
    VN_sequenceRender();
    EXPECT_EQ(greenColumns("shot.1.1"), first);
    EXPECT_EQ(greenColumns("shot.1.2"), second);
    // Two equal fields would make the comparisons above pass without showing that anything moved.
    EXPECT_NE(first, second);
    VN_edRemoveElemExpressions(dict, vn_elementOf(runner), chapter(VN_CHAP_MODELS),
                               vn_elementOf(runner)->index);
}

// After a failed run the host must go on and report why there is no picture.
TEST_F(TracerRun, BadTracersAreTold)
{
    // The scene text is longer than the buffer of a pipe.
    addSphere("ball", /*material=*/nullptr, {0, 0, -3}, 1, 200);
    // `told` is a part of the expected message. An empty one is found in any output, so "reads no
    // more" is judged by the time alone. That script uses exec, so the sleeping program takes the
    // place of the shell and no child is left behind it.
    const struct {
        const char *what, *script, *told;
    } cases[] = {
        {"ends at once", "exit 3", "failed with status 3"},
        {"ends after the scene", "cat > /dev/null; echo no licence; exit 1", "no licence"},
        {"crashes", "head -c 1000 > /dev/null; kill -SEGV $$", "crashed"},
        {"reads no more", "exec sleep 10000 < /dev/null", ""},
        {"leaves the picture out", "cat > /dev/null", "shot.1.pic"},
        {"floods", "cat > /dev/null; head -c 8000000 /dev/zero | tr '\\0' '\\n'", "prints too much"},
    };
    for (const auto &[what, script, told] : cases) {
        setScript(script);
        const auto start = std::chrono::steady_clock::now();
        EXPECT_NE(std::string::npos, run().find(told)) << what;
        // The limit is below the 10000 seconds of the sleeping script, so a host that waits for it
        // to end fails here.
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(6000))
            << what; // generous, for busy machines
    }

    // These two fail before any tracer starts: a path without a file, and a command that is blank
    // though the variable is set.
    setTracer(path("missing"));
    EXPECT_NE(std::string::npos, run().find("not a valid executable"));
    setTracer(" ");
    EXPECT_NE(std::string::npos, run().find("Invalid 'VN_MI_TRACER'"));
}

} // namespace
