/*
 * Tests writing and reading the setup file, a text of key words and values for render settings,
 * preferences and the state of the views. The fixture hangs four views of its own into the global
 * screen layout and resets the global settings before and after each test. Tests load a string or
 * save to a temporary file, then look at the globals or at the messages on stderr. The broadest
 * check changes the settings, saves, forgets, loads and saves again, and wants both texts equal.
 */
#include <fstream>
#include <functional>
#include <gtest/gtest.h>
#include <iterator>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <vector>

#include "core/graphic/gprops.h"
#include "core/matter/camera.h"
#include "core/matter/udf.h"
#include "core/render/rencontrol.h"
#include "core/system/log.h"
#include "core/system/process.h"
#include "core/system/settings.h"
#include "core/system/setupfile.h"
#include "core/system/thread.h"
#include "core/ui/canvas.h"
#include "core/ui/menu.h"
#include "core/view/view.h"

// The views of these tests have cameras of their own; the rest of the screen layout is the real one.
void VN_setCurrentCam(__VN_Grafport *view, int slot)
{
    view->camera = view->slots[slot].camera;
}

namespace
{

// Holds what a view of the layout only points to. SetUp links the parts, so they must stay where
// they are during a test.
struct TestView {
    VN_Camera cameras[9] = {};
    VN_VantWindow slots[9] = {};
    VN_Memocam memos[9][4] = {};
    VN_GridDef grid = {};
    VN_Ctrlcam control = {};
    VN_GraphicProps props = {};
    __VN_Menu cameraMenu = {};
};

// gtest makes a new fixture for each test, so the views start empty, but the settings are globals
// and need forgetAll.
struct SetupFile : testing::Test {
    void SetUp() override
    {
        const int16_t viewTypes[9] = {2000, 2001, 2002, 2003, 2009, 2004, 2007, 2008, 2010};
        VN_template.views = views;
        VN_template.nbViews = 4;
        for (int i = 0; i < 4; ++i) {
            TestView &test = parts[i];
            for (int slot = 0; slot < 9; ++slot) {
                test.cameras[slot].viewType = viewTypes[slot];
                test.slots[slot].camera = &test.cameras[slot];
                test.slots[slot].memoCams = test.memos[slot];
            }
            test.cameraMenu.count = 11;
            // Positions run against the index, from 1003 for views[0] down to 1000 for views[3].
            // That is why the texts below reach views[3] by L0_FRONT and views[1] by L0_RIGHT.
            views[i].position = 1003 - i;
            views[i].camera = &test.cameras[i];
            views[i].slots = test.slots;
            views[i].grid = &test.grid;
            views[i].ctrlCam = &test.control;
            views[i].gprops = &test.props;
            views[i].cameraMenu = &test.cameraMenu;
        }

        sceneCamera.viewType = 2003;
        oldCamera = VN_procData->camera;
        VN_procData->camera = &sceneCamera;
        forgetAll();
    }

    void TearDown() override
    {
        forgetAll();
        VN_procData->camera = oldCamera;
        // The views are members of the fixture, so the global layout must not point to them after
        // the test.
        VN_template.views = nullptr;
        VN_template.nbViews = 0;
        for (__VN_Grafport &view : views)
            free(view.rotoSettings.dovName);
    }

    // Start values, and nothing of what a file sets.
    void forgetAll()
    {
        // control refers to a global that outlives the fixture. Its texts must be freed before the
        // assignment below clears the pointers.
        for (char **text : {&control.rleprefx, &control.prescrpt, &control.pstscrpt, &control.tracer.mroutnam,
                            &control.tracer.mrlnkstr})
            free(*text);
        free(control.tracer.mroutshd);
        free(control.tracer.mrlenshd);
        control = {};
        VN_udfDisposeAll();
        VN_manipulationInit();
        VN_animationInfoInit();
        VN_duplicationInfoInit(1);
        VN_schematicInfoInit();
        memset(VN_glbIncrem, 0, sizeof VN_glbIncrem);
        // Single-key cases rely on this start value: a period of 40000 in the file is refused and
        // leaves 60, while 5 is raised to 300.
        VN_autosaveperiode = 60;
        VN_active = 0;
    }

    // Returns what the loader printed to stderr. The version is an argument, so short texts need
    // no SSET line.
    std::string load(const std::string &text, float version = 3.7f)
    {
        FILE *file = tmpfile();
        // Written by its length and not as a C string, because one of the damaged texts contains a
        // zero byte.
        fwrite(text.data(), 1, text.size(), file);
        rewind(file);
        // gtest allows one capture of stderr at a time, so a test must end its own before it calls
        // load.
        testing::internal::CaptureStderr();
        VN_asceneLoadSetup(file, version);
        fclose(file);
        return testing::internal::GetCapturedStderr();
    }

    std::string save()
    {
        const std::string path = testing::TempDir() + "test.sts";
        EXPECT_EQ(1, VN_setupFileSavePath(path.c_str()));
        std::ifstream file(path);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    // Another value in every setting that the file holds.
    void changeAll()
    {
        control.output = VN_RENDER_TRACER;
        control.rstrtfrm = 3;
        control.rndsbfrm = 1;
        control.lftsfo = 0.123f;
        control.sfoyres = 77;
        // The texts carry what is hard to write and read back: spaces, double quotes, a percent
        // sign that a format would take up, and line breaks.
        control.rleprefx = strdup("/home/a b/\"best\" picture");
        control.pstscrpt = strdup("mail -s 100%d me");
        control.resautoy = 1;
        control.ratio = 1.0667f;
        control.sampling = 4;
        control.fade.fdred = 0.25f;
        control.fog.foblue = 1e-6f;
        control.noiseamt = 2.5f;
        control.doshadow = 1;
        control.prv.do2dtxt = 1;
        control.prv.xres = 320;
        control.tracer.mrface = 1;
        control.tracer.mrtransm[2] = 0.75f;
        control.tracer.mrlnkstr = strdup("first line\n\nthe \"third\"");

        sceneCamera.pictureFormat = 14;
        sceneCamera.customWidth = 16;
        sceneCamera.customHeight = 9;

        VN_glbManip.rotateMode = 1;
        VN_glbAnim.fcvInterp = 1;
        VN_glbIncrem[1][2] = 0.125f;
        VN_glbDuplic.polyMerge = 0;
        VN_glbSchem.prefixOption = 1;
        VN_autosaveperiode = 600;
        VN_active = 3;

        const int slots[] = {6, 8, 5, 2};
        for (int i = 0; i < 4; ++i) {
            // The camera is chosen first because the lines below write through views[i].camera.
            VN_setCurrentCam(&views[i], slots[i]);
            views[i].camera->position = {1.5f * i, 2, 3};
            views[i].camera->schematicFlags = 5;
            views[i].zoomed = i == 1;
            views[i].sizeMode = VN_SIZE_TALL;
            views[i].displayType = views[i].altDisplayType = VN_DISPLAY_DEPTH;
            views[i].rotoSettings.dovName = strdup("back ground");
            views[i].rotoSettings.dovStep = i + 1;
            views[i].depthCue.dcNear = 0x7fffff;
            parts[i].grid.snapStep[2] = 0.5f;
            parts[i].grid.snap[1] = 1;
            parts[i].control.shown = 1;
            parts[i].props.optimize = 2;
            parts[i].memos[3][2].used = 1;
            parts[i].memos[3][2].far = 100;
            parts[i].memos[7][0].used = 1;
        }
    }

    VN_RenControl &control = VN_defaultControl;
    __VN_Grafport views[4] = {};
    TestView parts[4];
    VN_Camera sceneCamera = {};
    VN_Camera *oldCamera = nullptr;
};

TEST_F(SetupFile, WhatWasWrittenIsReadAndWrittenAgainByteForByte)
{
    changeAll();
    const std::string first = save();
    EXPECT_EQ("SSET3.7\n", first.substr(0, 8));
    EXPECT_EQ("\nEOF ", first.substr(first.size() - 5));

    // Into a system that knows nothing of it
    forgetAll();
    sceneCamera = {};
    // forgetAll does not touch the views, so their state is cleared by hand. All of them now show
    // slot 1, and the file has to bring back slots 6, 8, 5 and 2.
    for (int i = 0; i < 4; ++i) {
        free(views[i].rotoSettings.dovName);
        views[i].rotoSettings = {};
        views[i].depthCue = {};
        views[i].zoomed = 0;
        views[i].camera = &parts[i].cameras[1];
        parts[i].grid = {};
        parts[i].props = {};
        memset(parts[i].memos, 0, sizeof parts[i].memos);
        for (VN_Camera &camera : parts[i].cameras)
            camera.position = {0, 0, 0};
    }
    ASSERT_EQ(1, VN_setupFileLoadPath((testing::TempDir() + "test.sts").c_str()));

    EXPECT_STREQ("/home/a b/\"best\" picture", control.rleprefx);
    // The empty line set in changeAll does not survive the round trip; the other two lines are
    // joined directly.
    EXPECT_STREQ("first line\nthe \"third\"", control.tracer.mrlnkstr);
    EXPECT_EQ(0x7fffff, views[3].depthCue.dcNear);
    EXPECT_EQ(first, save());
}

TEST_F(SetupFile, AViewKeepsItsSettingsWhenItsCameraHasNoWord)
{
    VN_setCurrentCam(&views[3], 4);
    views[3].camera->position.x = 7;
    parts[3].grid.magnet = 2;
    const std::string text = save();

    // The view shows another camera while the file is read. The saved x of 7 must not end up in
    // that camera, while the grid, which belongs to the view, must come back.
    VN_setCurrentCam(&views[3], 0);
    parts[3].grid.magnet = 0;
    load(text);
    EXPECT_EQ(2, parts[3].grid.magnet);
    EXPECT_EQ(0.0f, views[3].camera->position.x);
}

TEST_F(SetupFile, ATextWithAQuoteCostsOnlyItsOwnKey)
{
    changeAll();
    free(control.prescrpt);
    // Texts in the file stand between single quotes, so this one cannot be written and is reported
    // by its key. If it got into the file, RESOLUTION 1 1 could be read as a key of its own and
    // replace the 720 below.
    control.prescrpt = strdup("echo 'RESOLUTION 1 1'");
    control.xres = 720;
    testing::internal::CaptureStderr();
    const std::string text = save();
    EXPECT_NE(std::string::npos, testing::internal::GetCapturedStderr().find("PRE_RENDERING"));

    forgetAll();
    load(text);
    EXPECT_EQ(nullptr, control.prescrpt);
    EXPECT_STREQ("mail -s 100%d me", control.pstscrpt);
    EXPECT_EQ(720, control.xres);
}

// Cut, or with a word in another's place: what is read then is anybody's guess, but it is read within bounds.
TEST_F(SetupFile, ShadersComeBackToTheirPlaces)
{
    // UDF_ORDER counts from 1, and a shader without it goes to the first place. So 'late' gets
    // index 2 of the three lens places, 'early' index 0, and index 1 stays empty. With one output
    // place, order 2 is refused with a message and 'glow' takes index 0. MR_GAMMA at the end shows
    // that reading goes on after the refusal.
    const std::string said = load(
        "RENDERING_TYPE MENTAL_RAY MR_ATMOS_SHADER UDF_NAME 'thin fog' UDF_ACTIVE ACTIVE MR_OUTPUT_NUM 1 "
        "MR_LENS_NUM 3 MR_LENS_SHADER UDF_NAME 'late' UDF_ORDER 3 MR_LENS_SHADER UDF_NAME 'early' "
        "UDF_INTERNAL INTERNAL "
        "MR_RENDER_SHADER UDF_NAME 'nowhere' UDF_ORDER 2 MR_RENDER_SHADER UDF_NAME 'glow' UDF_ORDER 1 "
        "MR_GAMMA 2");
    EXPECT_NE(std::string::npos, said.find("no place for the shader 'nowhere'"));

    const VN_MentalRay &tracer = control.tracer;
    EXPECT_EQ(2.0f, tracer.mrgamma);
    ASSERT_TRUE(tracer.mratmshd && tracer.mrnotshd == 1 && tracer.mrnlnshd == 3);
    ASSERT_TRUE(tracer.mroutshd[0] && tracer.mrlenshd[0] && tracer.mrlenshd[2]);
    EXPECT_TRUE(tracer.mratmshd->active && tracer.mrlenshd[0]->internal && !tracer.mrlenshd[1]);
    EXPECT_STREQ("glow", tracer.mroutshd[0]->name);

    // The second time, too: the order is written again.
    const std::string first = save();
    forgetAll();
    load(first);
    // The empty place in the middle must survive saving; if the shaders moved up, 'late' would
    // come back at index 1.
    ASSERT_TRUE(tracer.mrnlnshd == 3 && tracer.mrlenshd[2]);
    EXPECT_STREQ("late", tracer.mrlenshd[2]->name);
    EXPECT_EQ(first, save());
}

TEST_F(SetupFile, ADamagedFileIsNoDanger)
{
    changeAll();
    const std::string whole = save();
    // Cuts the text at every 41st byte, mostly within a word or section. Only the return of the
    // loader counts here.
    for (size_t length = 0; length < whole.size(); length += 41)
        load(whole.substr(0, length));

    // Huge counts, numbers outside their range, a lone quote that shifts where later texts begin
    // and end, a word of 3000 letters and a zero byte.
    const std::string intruders[] = {"KEYS 2000000000 ",
                                     "MR_OUTPUT_NUM 2000000000 ",
                                     "MR_LENS_SHADER UDF_ORDER -3 ",
                                     "PREFERENCE_PICT_FMT -7 1 1 1 ",
                                     "' ",
                                     std::string(3000, 'x') + " ",
                                     "MEMO_CAMERA MC_TOP 32767 ",
                                     "CURVE_TYPE x KEYS 2000000000 TIME 1 ",
                                     std::string(1, '\0')};
    std::string said;
    // The text runs to the end of the word at this place, then comes the intruder, then the text
    // from the same place again, so part of a word is repeated. The file ends in a space, so the
    // search finds one from every start.
    for (size_t at = 0; at < whole.size(); at += 211)
        for (const std::string &intruder : intruders)
            said += load(whole.substr(0, whole.find(' ', at) + 1) + intruder + whole.substr(at));
    EXPECT_NE(std::string::npos, said.find("error"));
}

TEST_F(SetupFile, APathThatCannotBeReadOrWrittenIsAFailure)
{
    testing::internal::CaptureStderr();
    EXPECT_EQ(0, VN_setupFileLoadPath("/nowhere/test.sts"));
    // On Linux a directory can be opened for reading, and the error comes only with the first
    // read.
    EXPECT_EQ(0, VN_setupFileLoadPath(testing::TempDir().c_str()));
    EXPECT_EQ(0, VN_setupFileSavePath("/nowhere/test.sts"));
    // This device opens normally but refuses the data with a full disk. With buffered output that
    // may show only on flushing or closing, so those results count too.
    EXPECT_EQ(0, VN_setupFileSavePath("/dev/full"));
    EXPECT_NE(std::string::npos,
              testing::internal::GetCapturedStderr().find("Setup file /nowhere/test.sts : (No such file"));
}

// Rules of single keys: what a file says, and what must hold then.
TEST_F(SetupFile, KeysAreReadByTheirRules)
{
    const struct {
        const char *text;
        std::function<bool()> holds;
        const char *said = "";
        // The version changes the meaning of a number: ACTIVE_MODULE 4 is read as 5 in version
        // 2.62, as 4 in 2.64 and as 3 in 2.8.
        float version = 3.7f;
    } cases[] = {
        {"ACTIVE_MODULE 4", [] { return VN_active == 5; }, "", 2.62f},
        {"ACTIVE_MODULE 4", [] { return VN_active == 3; }, "", 2.8f},
        {"ACTIVE_MODULE 4", [] { return VN_active == 4; }, "", 2.64f},
        {"PREFERENCE PREF_ROTATION 3 PREF_TRANSLATION 3 SCHEMATIC SCHEM_SORT_TYPE 2",
         [] {
             return VN_glbManip.rotateMode == 2 && VN_glbManip.inputKind == 4 && VN_glbSchem.sortType == 2;
         }},
        {"PREFERENCE PREF_TRANSLATION 1",
         [] { return VN_glbManip.translateMode == 1 && VN_glbManip.inputKind == 2; }},
        {"PREFERENCE_AUTO_SAVE AUTO_SAVE_ACTIVE maybe AUTO_SAVE_PERIOD 40000",
         [] { return !VN_backupActive && VN_autosaveperiode == 60; }, "AutoSave : invalid token"},
        {"PREFERENCE_AUTO_SAVE AUTO_SAVE_ACTIVE ACTIVE AUTO_SAVE_PERIOD 5 unknown ACTIVE_MODULE 2",
         [] { return VN_backupActive && VN_autosaveperiode == 300 && VN_active == 2; }},
        {"GLOBAL_SWITCHES GLG_SHADOW maybe GLG_REFLECT YES",
         [this] { return control.doshadow == 0 && control.doreflct == 1; }, "error, token 'maybe'"},
        {"PREVIEW 64 48 ACTIVE_MODULE 2", [this] { return control.prv.yres == 48 && VN_active == 2; }},
        {"RENDERING_TYPE SUBREGION FILTER 3 ANTIALIAS FIXED 4 2 0.05",
         [this] {
             return control.output == 4 && control.rndsbfrm && control.rnddwsub && control.sampling == 4;
         }},
        {"RENDERING_TYPE GHOST PICTURE PIXEL_RATIO 2 DITHERING 1 2 3 ACTIVE_MODULE 2",
         [this] { return control.resautoy && control.ratio == 2 && control.noise == 2 && VN_active == 2; }},
        {"RENDERING_TYPE GHOST PICTURE GLOBAL_SWITCHES GLG_2D_TXT YES",
         [this] { return control.do2dtxt == 1; }},
        {"RENDERING_TYPE GHOST PICTURE FORMAT_TYPE CUSTOM_SIZE WIDTH 4 HEIGHT 2 HEIGHT 0 PIXEL_RATIO 2",
         [this] { return sceneCamera.aspect == 2 && VN_fmtAspect[14] == 2 && control.ratio == 2; }},
        {"PREFERENCE_PICT_FMT 13 2.35 1 1", [this] { return sceneCamera.aspect == 2.35f; }},
        {"RENDERING_TYPE GHOST FADE_START CURVE_TYPE x KEYS 1 TIME 1 VALUE 2 KEYTYPE KEYFRAME FADE_END 9",
         [this] { return control.fade.fdstrt == 0 && control.fade.fdstop == 9; }},
        {"RENDERING_TYPE GHOST MR_FILENAME '' MR_LINK_STRING 'a' MR_LINK_STRING 'b'",
         [this] {
             // Each further MR_LINK_STRING adds a line, so 'a' and 'b' become one text with a line
             // break between them.
             return !strcmp(control.tracer.mroutnam, "out.mi") && !strcmp(control.tracer.mrlnkstr, "a\nb");
         }},
        {"ZOOM YES WINDOW_LAYOUT ZOOM YES WINDOW_TYPE L0_TOP ZOOM YES WINDOW_TYPE L1_TOP ZOOM NO",
         [this] { return views[2].zoomed && !views[0].zoomed && !views[1].zoomed && !views[3].zoomed; }},
        {"WINDOW_LAYOUT WINDOW_LAYOUT WINDOW_TYPE L0_RIGHT DO_SEQUENCE YES 1 2 0 4",
         [this] { return views[1].rotoSettings.dovStep == 1 && views[1].rotoSettings.dovStart == 4; }},
        {"WINDOW_LAYOUT WINDOW_TYPE L0_FRONT CAMERA_TYPE SCHEMATIC SCHEMATIC_MODES LIGHT MATTER PLAIN ZOOM "
         "YES",
         [this] { return views[3].camera->schematicFlags == 9 && views[3].zoomed; }},
        // Memo cameras of older files have no clip distances
        {"WINDOW_LAYOUT WINDOW_TYPE L0_FRONT MEMO_CAMERA MC_TOP 2 0 ACTIVE MC_CAM_POSITION 1 2 3 "
         "MC_CAM_INTEREST 4 5 6 "
         "MC_CAM_ROLL 7 MC_CAM_FOV 8 MC_CAM_ANGLE 9 1 ACTIVE MC_CAM_POSITION 1 2 3 MC_CAM_INTEREST 4 5 6 "
         "MC_CAM_ROLL 7 "
         "MC_CAM_FOV 8 MC_CAM_ANGLE 10 MAGNET_TYPE 1",
         [this] {
             // MC_TOP stands for slot 1 and is followed by the count 2; each memo camera then
             // begins with its index. The second ends after its angle, and MAGNET_TYPE must still
             // be read as the next key.
             return parts[3].memos[1][1].used && parts[3].memos[1][1].angle == 10 && parts[3].grid.magnetType;
         }},
    };

    for (const auto &test : cases) {
        // This does not reset the views and their cameras, so what one case sets there can remain
        // for later ones. The case that expects views[3] unzoomed comes before the one that zooms
        // it.
        forgetAll();
        const std::string said = load(test.text, test.version);
        EXPECT_TRUE(test.holds()) << test.text;
        EXPECT_NE(std::string::npos, said.find(test.said)) << test.text << ": " << said;
    }
}

TEST_F(SetupFile, WithoutAScreenItsSectionsArePassedOver)
{
    changeAll();
    const std::string whole = save();
    // changeAll zoomed views[1] and the file says so. forgetAll leaves the zoom alone, so it is
    // cleared here to show whether loading sets it again.
    for (__VN_Grafport &view : views)
        view.zoomed = 0;
    forgetAll();

    VN_standaloneRenderer = 1;
    load(whole);
    // The file holds 0 for polyMerge, so the 1 from forgetAll shows that this section was passed
    // over as well. Render settings and manipulation preferences are still read.
    EXPECT_TRUE(views[1].zoomed == 0 && VN_glbDuplic.polyMerge == 1);
    EXPECT_TRUE(control.output == VN_RENDER_TRACER && VN_glbManip.rotateMode == 1);

    // Saving must happen before the flag is cleared, since the writer leaves out the same
    // sections.
    const std::string small = save();
    EXPECT_EQ(std::string::npos, small.find("WINDOW_LAYOUT"));
    EXPECT_EQ(std::string::npos, small.find("SHOW_FLAG"));
    VN_standaloneRenderer = 0;
}

} // namespace
