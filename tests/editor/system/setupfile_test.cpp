/*
 * Checks that setup files restore every kind of setting they hold and are written again byte for
 * byte. The fixture connects four views, their cameras and the scene's camera to its own members,
 * so a load writes where the tests can look. Most tests go round in a circle: change settings,
 * save() to a text, forgetAll(), load() the text, then compare fields or a second save. Others
 * load short handwritten texts to check single keys, words of older files or damaged input. Render
 * control, manipulation and many other settings are globals, so they must be reset between loads.
 */
#include <algorithm>
#include <cmath>
#include <fstream>
#include <functional>
#include <gtest/gtest.h>
#include <iterator>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <vector>

#include "core/database/autosave.h"
#include "core/database/elemdict.h"
#include "core/database/scenefile.h"
#include "core/database/settings.h"
#include "core/database/setupfile.h"
#include "core/database/shown_parts.h"
#include "core/database/spreadsheet.h"
#include "core/dialog/menu.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/udf.h"
#include "core/model/active_module.h"
#include "core/model/graflist/gprops.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "core/system/long_work.h"
#include "core/system/process.h"
#include "core/system/scaling_method.h"
#include "core/system/thread.h"
#include "draw/view_projection.h"
#include "editor/system/mouse_settings.h"
#include "editor/ui/canvas.h"
#include "editor/ui/keymode.h"
#include "editor/view/layout.h"

namespace
{

// Everything that one view only points to. The nine slots have a camera each but share the grid,
// the camera control and the graphic properties, so a change to these through one slot is seen in
// all.
struct TestView {
    VN_Camera cameras[9] = {};
    VN_VantWindow slots[9] = {};
    // The first index is the slot of the camera, the second the number of the memo.
    VN_Memocam memos[9][4] = {};
    VN_GridDef grid = {};
    VN_Ctrlcam control = {};
    VN_GraphicProps props = {};
    __VN_Menu cameraMenu = {};
};

// Holds a complete editor layout in its members. The globals point into it while a test runs, so
// TearDown() must undo these connections before the members are gone.
struct SetupFile : testing::Test {
    void SetUp() override
    {
        // The index is the number of the slot: 0 is the front view, 4 the orthographic one and 8
        // the spreadsheet. Many numbers in the tests below rely on this order.
        const int16_t viewTypes[9] = {VN_VIEW_FRONT,       VN_VIEW_TOP,          VN_VIEW_RIGHT,
                                      VN_VIEW_PERSPECTIVE, VN_VIEW_ORTHOGRAPHIC, VN_VIEW_FCURVES,
                                      VN_VIEW_SCHEMATIC,   VN_VIEW_DOPESHEET,    VN_VIEW_SPREADSHEET};
        VN_template.views = views;
        VN_template.nbViews = 4;
        for (int i = 0; i < 4; ++i) {
            TestView &test = parts[i];
            for (int slot = 0; slot < 9; ++slot) {
                test.cameras[slot].viewType = viewTypes[slot];
                test.slots[slot].camera = &test.cameras[slot];
                test.slots[slot].memoCams = test.memos[slot];
                test.slots[slot].grid = &test.grid;
                test.slots[slot].ctrlCam = &test.control;
                test.slots[slot].gprops = &test.props;
            }
            test.cameraMenu.count = 11;
            // The positions run against the array, so L0_FRONT in a file means views[3], L0_TOP
            // views[2] and L0_RIGHT views[1].
            views[i].position = 1003 - i;
            // At the start, view i shows slot i, thus views[3] the perspective one.
            views[i].camera = &test.cameras[i];
            views[i].slots = test.slots;
            views[i].grid = &test.grid;
            views[i].ctrlCam = &test.control;
            views[i].gprops = &test.props;
            views[i].cameraMenu = &test.cameraMenu;
        }

        sceneCamera.viewType = VN_VIEW_PERSPECTIVE;
        oldCamera = VN_procData->camera;
        VN_procData->camera = &sceneCamera;
        forgetAll();
    }

    void TearDown() override
    {
        forgetAll();
        VN_procData->camera = oldCamera;
        // The views are members of this fixture, so the template must not keep a pointer to them.
        VN_template.views = nullptr;
        VN_template.nbViews = 0;
        // A slot that a view has left can still hold a name of its own, so all nine are looked
        // through besides the view itself.
        for (__VN_Grafport &view : views) {
            free(view.rotoSettings.dovName);
            for (int slot = 0; slot < 9; ++slot)
                if (view.slots[slot].camera != view.camera) // otherwise the view frees it
                    free(view.slots[slot].rotoSettings.dovName);
        }
    }

    // Sets the start values and forgets all that files can set.
    void forgetAll()
    {
        // The texts come from strdup() or the loader and belong to the render control. Clearing
        // the structure below makes the pointers null, and as free() accepts null, this can be
        // called any number of times in a row.
        for (char **text : {&control.rleprefx, &control.prescrpt, &control.pstscrpt, &control.tracer.mroutnam,
                            &control.tracer.mrlnkstr})
            free(*text);
        // This frees the arrays of pointers, not the shaders that they point to.
        free(control.tracer.mroutshd);
        free(control.tracer.mrlenshd);
        control = {};
        VN_udfDisposeAll();
        VN_manipulationInit();
        VN_animationInfoInit();
        VN_duplicationInfoInit(/*full=*/1);
        VN_schematicInfoInit();
        memset(VN_glbIncrem, 0, sizeof VN_glbIncrem);
        VN_autosaveperiode = 60;
        VN_active = VN_MODULE_MODEL;
    }

    // Reads the text as the body of a file of the given version and returns what was said on
    // stderr. Only one capture of stderr can be active at a time, so a test must end its own
    // before it calls this.
    std::string load(const std::string &text, float version = 3.7f)
    {
        FILE *file = tmpfile();
        fwrite(text.data(), 1, text.size(), file);
        rewind(file);
        testing::internal::CaptureStderr();
        VN_asceneLoadSetup(file, version);
        fclose(file);
        return testing::internal::GetCapturedStderr();
    }

    // Writes all settings to test.sts in the temporary directory and returns the text. Each call
    // replaces the file of the one before, which the test of the round trip loads by its path.
    std::string save()
    {
        const std::string path = testing::TempDir() + "test.sts";
        EXPECT_EQ(1, VN_setupFileSavePath(path.c_str()));
        std::ifstream file(path);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    // Gives each setting that the file contains another value.
    void changeAll()
    {
        control.output = VN_RENDER_TRACER;
        control.rstrtfrm = 3;
        control.rndsbfrm = 1;
        control.lftsfo = 0.123f;
        control.sfoyres = 77;
        // The texts must be allocated, as forgetAll() frees them. This one has a blank and double
        // quotes inside, neither of which may end it in the file.
        control.rleprefx = strdup("/home/a b/\"best\" picture");
        // The percent sign would show if the text were used as a format when it is written.
        control.pstscrpt = strdup("mail -s 100%d me");
        control.resautoy = 1;
        control.ratio = 1.0667f;
        control.sampling = 4;
        control.fade.fdred = 0.25f;
        // So small that a fixed number of six decimals or fewer would lose digits or the whole
        // value.
        control.fog.foblue = 1e-6f;
        control.noiseamt = 2.5f;
        control.doshadow = 1;
        control.prv.do2dtxt = 1;
        control.prv.xres = 320;
        control.tracer.mrface = 1;
        control.tracer.mrtransm[2] = 0.75f;
        // The empty line in the middle is not kept: after a load the two other lines follow each
        // other.
        control.tracer.mrlnkstr = strdup("first line\n\nthe \"third\"");

        // Format 14 is CUSTOM_SIZE, for which the width and the height below have a meaning.
        sceneCamera.pictureFormat = 14;
        sceneCamera.customWidth = 16;
        sceneCamera.customHeight = 9;

        VN_glbManip.rotateMode = VN_MANIP_GBL;
        VN_glbAnim.fcvInterp = 1;
        VN_glbIncrem[1][2] = 0.125f;
        VN_glbDuplic.keepsJoined = 0;
        VN_glbSchem.prefixOption = 1;
        VN_autosaveperiode = 600;
        VN_active = VN_MODULE_MATTER;

        constexpr int RIGHT = 2;
        const int slots[] = {VN_SLOT_SCHEMATIC, VN_SLOT_SPREADSHEET, VN_SLOT_FCURVES, RIGHT};
        for (int i = 0; i < 4; ++i) {
            // The camera must be chosen first, because the assignments below go through
            // views[i].camera into the chosen slot.
            VN_setCurrentCam(&views[i], slots[i]);
            views[i].camera->position = {1.5f * i, 2, 3};
            views[i].camera->schematicFlags = 5;
            // One view alone is zoomed, so a value that lands in the wrong view is noticed.
            views[i].zoomed = i == 1;
            views[i].sizeMode = VN_SIZE_TALL;
            views[i].displayType = views[i].altDisplayType = VN_DISPLAY_DEPTH;
            views[i].rotoSettings.dovName = strdup("back ground");
            views[i].rotoSettings.dovStep = i + 1;
            // 8388607 has seven digits. With only six of them in the file, it would come back as
            // another number.
            views[i].depthCue.dcNear = 0x7fffff;
            parts[i].grid.snapStep[2] = 0.5f;
            parts[i].grid.snap[1] = 1;
            parts[i].control.shown = 1;
            parts[i].props.optimize = 2;
            // The memos in use are scattered over slots and numbers, with unused ones between
            // them, so that each has to find its own place again.
            parts[i].memos[3][2].used = 1;
            parts[i].memos[3][2].far = 100;
            parts[i].memos[7][0].used = 1;
        }
    }

    // Another name for the global render control, which is what loads and saves work on.
    VN_RenControl &control = VN_defaultControl;
    __VN_Grafport views[4] = {};
    TestView parts[4];
    VN_Camera sceneCamera = {};
    VN_Camera *oldCamera = nullptr;
};

// Comparing two saves covers each setting that is written, also those without a check of their
// own. A setting that is written but not read back would differ in the second text.
TEST_F(SetupFile, WhatWasWrittenIsReadAndWrittenAgainByteForByte)
{
    changeAll();
    const std::string first = save();
    EXPECT_EQ("SSET3.7\n", first.substr(0, 8));
    // The blank behind the last word belongs to the format.
    EXPECT_EQ("\nEOF ", first.substr(first.size() - 5));

    // The file is loaded into a system without any of these settings.
    forgetAll();
    sceneCamera = {};
    // forgetAll() doesn't touch the views, so their part is cleared here.
    for (int i = 0; i < 4; ++i) {
        free(views[i].rotoSettings.dovName);
        views[i].rotoSettings = {};
        views[i].depthCue = {};
        views[i].zoomed = 0;
        // None of the views had slot 1 during the save, so the file itself must bring back the
        // choice of the camera.
        views[i].camera = &parts[i].cameras[1];
        parts[i].grid = {};
        parts[i].props = {};
        memset(parts[i].memos, 0, sizeof parts[i].memos);
        // Only the position is cleared. The view types must stay, as they make each slot what it
        // is.
        for (VN_Camera &camera : parts[i].cameras)
            camera.position = {0, 0, 0};
    }
    ASSERT_EQ(1, VN_setupFileLoadPath((testing::TempDir() + "test.sts").c_str()));

    EXPECT_STREQ("/home/a b/\"best\" picture", control.rleprefx);
    EXPECT_STREQ("first line\nthe \"third\"", control.tracer.mrlnkstr);
    EXPECT_EQ(0x7fffff, views[3].depthCue.dcNear);
    EXPECT_EQ(first, save());
}

// What the user transforms is shown meanwhile, also after a load. Only his own choice stays.
TEST_F(SetupFile, CentresAreShownForNowOrByChoice)
{
    vn_setPartShown(VN_SHOWN_CENTRES, 0);
    // Sets what the user transforms and lets the display follow, as if he had changed the mode.
    const auto choose = [](int target) {
        VN_glbManip.target = target;
        vn_showTarget();
    };
    // The pass without a choice must come first, because the switch of the second pass stays on
    // until the end of the test. In both passes the centres are visible while they are
    // transformed, but only in the second one after the change to objects.
    for (const bool isChosen : {false, true}) {
        choose(VN_MANIP_CTR);
        // The centres are visible for now at this point. The switch must turn that into a choice
        // and not hide them.
        if (isChosen)
            vn_toggleShown(VN_SHOWN_CENTRES);
        EXPECT_EQ(isChosen, vn_isSwitchedOn("show centres"));
        // Saved while centres are transformed, so loading this brings that mode back and shows
        // them again without a choice of the user.
        const std::string saved = save();
        choose(VN_MANIP_OBJ);
        EXPECT_EQ(isChosen, vn_isShown(VN_SHOWN_CENTRES));
        // The line with the version is cut off, since load() passes the version separately.
        load(saved.substr(saved.find('\n')));
        EXPECT_TRUE(vn_isShown(VN_SHOWN_CENTRES));
        choose(VN_MANIP_OBJ);
        EXPECT_EQ(isChosen, vn_isShown(VN_SHOWN_CENTRES));
    }
    vn_setPartShown(VN_SHOWN_CENTRES, 0);
}

// Checks that the fields contain first, first + 1 and so on. Floats have an additional half in the file, which the
// second save checks.
template <class... Fields>
void expectCounted(int first, Fields... fields)
{
    // The half is dropped by floor(): 1001.5 in the file counts as 1001, so whole and broken
    // fields can stand in one list. The order of the arguments must be that of the numbers in the
    // file.
    for (const double field : {static_cast<double>(fields)...})
        EXPECT_EQ(first++, std::floor(field));
}

// The file was written by hand, with a different number for each field, so that misspelled keys and exchanged fields
// are noticed.
TEST_F(SetupFile, AStoredFileGivesEveryFieldItsOwnValueAndIsWrittenTheSame)
{
    // A relative path, so the test must run in the directory that contains 'tests'.
    const char *const path = "tests/editor/system/every_key.sts";
    // forgetAll() doesn't reset every global that the stored file changes, such as the shown
    // parts. This save is loaded at the end to bring them back.
    const std::string before = save();
    VN_SprdSetup spreadsheet = {};
    // The settings of the spreadsheet have to be present before the load, as the checks below read
    // them from here.
    spreadsheet.name = "lights";
    views[2].sprdSetup = &spreadsheet;
    // Switches can't hold a running number. They start with the opposite of the value in the file,
    // so each must be changed by the load.
    VN_GPROPS.tiling = 1;
    VN_GPROPS.blending = VN_shwCZone = VN_backupActive = 0;
    VN_shwDircns = 1;
    ASSERT_EQ(1, VN_setupFileLoadPath(path));

    expectCounted(101, VN_shwPnt, VN_shwLin, VN_shwCnt, VN_shwNul, VN_shwNrm, VN_shwTag, VN_shwLnk, VN_shwCon,
                  VN_shwLat, VN_shwPol, VN_shwEdg, VN_shwSrf, VN_shwSke, VN_shwCtl, VN_shwAer, VN_shwPntUns,
                  VN_shwLinUns, VN_shwTagUns);

    const VN_Manipulation &manip = VN_glbManip;
    const VN_AnimSettings &anim = VN_glbAnim;
    int together = 0, keepVersions = 0;
    VN_elemdictGetSaveOptions(&together, &keepVersions);
    expectCounted(201, VN_busyCursor);
    expectCounted(203, manip.scaleMode);
    expectCounted(205, VN_hrchCpst, manip.rotateMode, manip.translateMode, manip.target, manip.multiNode,
                  manip.hierarchyManip, manip.continuousRotation, manip.modellingRelation,
                  anim.wholeFramesOnly, anim.highlightKey, anim.confirmKeyEdit, VN_rightHand, VN_zoomONCursor,
                  together, keepVersions, anim.fcvInterp, anim.dopeSnapKeys, manip.autoClusterCtr);
    EXPECT_TRUE(manip.scalingMethod == VN_SCALING_CLASSICAL && anim.ikCnsType == VN_IKCNS_UP_VECTOR &&
                !VN_shwDircns && VN_shwCZone);
    // The file holds 7, which becomes 420: the period is kept as 60 times the number in the file.
    EXPECT_TRUE(VN_backupActive && VN_autosaveperiode == 7 * 60 && VN_active == VN_MODULE_MATTER);
    expectCounted(231, vn_mouse.threshold, vn_mouse.factor);
    EXPECT_TRUE(vn_mouse.dialogJump == VN_POINTER_TO_CENTRE && vn_mouse.bell);
    // The table has rows of four, so the seventh number, 257, belongs to VN_glbIncrem[1][2].
    for (int i = 0; i < 12; ++i)
        expectCounted(251 + i, VN_glbIncrem[i / 4][i % 4]);

    const VN_DuplicSettings &duplic = VN_glbDuplic;
    expectCounted(301, duplic.materialDup, duplic.materialShr, duplic.materialAnim, duplic.txt2dLclDup,
                  duplic.txt2dLclShr, duplic.txt2dLclAnim, duplic.txt3dLclDup, duplic.txt3dLclShr,
                  duplic.txt3dLclAnim, duplic.txt2dGlbDup, duplic.txt2dGlbShr, duplic.txt2dGlbAnim,
                  duplic.txt3dGlbDup, duplic.txt3dGlbShr, duplic.txt3dGlbAnim, duplic.latticeDup,
                  duplic.latticeAnim, duplic.klusterDup, duplic.klusterAnim, duplic.userDataDup,
                  duplic.transfoAnim, duplic.shapeAnim, duplic.deformAnim, duplic.connectionTo,
                  duplic.createNull, duplic.copyDeformed, duplic.keepsJoined);

    const VN_SchemSettings &schem = VN_glbSchem;
    expectCounted(341, schem.growsRight, schem.wrapsRows, schem.sortType, schem.relDisplay,
                  schem.useDefColours, schem.autoScroll, schem.parallelLinks, schem.update,
                  schem.prefixOption, schem.autoClean, schem.recoverEmpties);

    expectCounted(361, sceneCamera.customAspect, sceneCamera.customWidth, sceneCamera.customHeight);
    // The aspect follows from the custom width and height, not from the custom aspect, which is
    // 361.5 in the file.
    EXPECT_FLOAT_EQ(362.5f / 363.5f, sceneCamera.aspect);
    EXPECT_TRUE(VN_GPROPS.blending && !VN_GPROPS.tiling);
    expectCounted(371, VN_GPROPS.patch_lod, VN_GPROPS.glbTextures, VN_GPROPS.lclTextures,
                  VN_GPROPS.lclOverGlobal, VN_GPROPS.lclCurrentOnly);
    expectCounted(381, spreadsheet.refreshScene, spreadsheet.updateMode);

    for (int i = 0; i < 4; ++i) {
        const __VN_Grafport &view = views[i];
        const VN_Camera &camera = *view.camera;
        const VN_GridDef &grid = *view.grid;
        const VN_RotoSettings &roto = view.rotoSettings;
        const VN_DepthCue &cue = view.depthCue;
        SCOPED_TRACE(i);

        // The four views show curves, the dopesheet, the spreadsheet and the schematic, in the
        // order of the array.
        const int slots[] = {5, 7, 8, 6}, sizes[] = {0, 1, 2, 0};
        EXPECT_EQ(&parts[i].cameras[slots[i]], &camera);
        EXPECT_TRUE(view.sizeMode == sizes[i] && view.gprops->optimize == sizes[i]);
        EXPECT_EQ("picture " + std::to_string(i + 1), roto.dovName);
        // Each view has its own thousand: the first begins at 1001, the last at 4001. A value in
        // the wrong view is thus as visible as one in the wrong field.
        expectCounted(1000 * (i + 1) + 1, camera.position.x, camera.position.y, camera.position.z,
                      camera.interest.x, camera.interest.y, camera.interest.z, camera.fov, camera.aspect,
                      camera.nearPlane, camera.farPlane, view.displayType, grid.snapStep[0], grid.snapStep[1],
                      grid.snapStep[2], grid.spacing[0], grid.spacing[1], grid.spacing[2], grid.magnet,
                      grid.magnetType, view.ctrlCam->step, roto.dovFirst, roto.dovLast, roto.dovStep,
                      roto.dovStart, cue.dcAntialias, cue.dcNear, cue.dcFar, cue.dcRed, cue.dcGreen,
                      cue.dcBlue, cue.dcReference, view.gprops->highlightWidth);

        // Switch n must be on in the views named by the bits of n.
        int n = 0;
        // There are 15 switches and four views, so every switch has a different pattern and none
        // is off everywhere. Switch 5, showField, is binary 101 and must be on in views[0] and
        // views[2] only.
        for (const int on : {view.zoomed, grid.showGrid, grid.showAxis, grid.showRulers, grid.showField,
                             grid.snap[0], grid.snap[1], grid.snap[2], view.fastPlay.on, view.ctrlCam->shown,
                             roto.dovSequence, view.gprops->texture.active, view.gprops->texture.selected,
                             view.gprops->icons, view.gprops->antialias}) {
            ++n;
            EXPECT_EQ(n >> i & 1, on) << "switch " << n;
        }
    }
    EXPECT_EQ(2, views[3].camera->schematicFlags);
    for (int i = 0; i < 4; ++i) {
        const VN_Memocam &memo = parts[0].memos[0][i];
        // The second memo is not active, yet its numbers are in the file and must be read like the
        // others.
        EXPECT_EQ(i != 1, memo.used);
        // The memos begin at 2101, 2201, 2301 and 2401.
        expectCounted(2101 + 100 * i, memo.position.x, memo.position.y, memo.position.z, memo.interest.x,
                      memo.interest.y, memo.interest.z, memo.roll, memo.fov, memo.angle, memo.near, memo.far);
    }

    EXPECT_EQ(VN_RENDER_TRACER, control.output);
    EXPECT_STREQ("output file", control.rleprefx);
    EXPECT_STREQ("pre rendering", control.prescrpt);
    EXPECT_STREQ("post rendering", control.pstscrpt);
    EXPECT_TRUE(control.rndsbfrm && control.resautoy && control.antalias);
    const VN_Fade &fade = control.fade;
    const VN_Fog &fog = control.fog;
    // The list mixes fields of the render control with those of its fade, fog and preview, because
    // the numbers follow the file.
    expectCounted(501, control.rstrtfrm, control.rendfrm, control.rfrminc, control.lftsfo, control.rgtsfo,
                  control.topsfo, control.botsfo, control.sfoxres, control.sfoyres, control.xres,
                  control.yres, control.ratio, control.rtdepth, control.tpleaf, control.maxtd,
                  control.sampling, control.maxlevel, control.divthres, fade.fdstrt, fade.fdstop, fade.fdred,
                  fade.fdgreen, fade.fdblue, fade.fdtransp, fog.fostrt, fog.fostop, fog.fored, fog.fogreen,
                  fog.foblue, fog.fodens, fog.fobase, fog.fothick, control.ambiencr, control.ambiencg,
                  control.ambiencb, control.motnblur, control.rwshtspd, control.rwminmov, control.firstfld,
                  control.dither, control.noise, control.noiseamt, control.prv.xres, control.prv.yres);

    const VN_MentalRay &tracer = control.tracer;
    EXPECT_EQ(1, tracer.mrface);
    EXPECT_STREQ("mr_filename", tracer.mroutnam);
    EXPECT_STREQ("link one\nlink two", tracer.mrlnkstr);
    expectCounted(601, tracer.mrmaxsmp, tracer.mrminsmp, tracer.mrthread, tracer.mrnice, tracer.mrlinwid,
                  tracer.mrcontdp, tracer.mrtrcdpr, tracer.mrtrcdpt, tracer.mrshddep, tracer.mrameth,
                  tracer.mrprimrc, tracer.mrsecrc, tracer.mrbspsiz, tracer.mrbspdep, tracer.mrmlimrc,
                  tracer.mrgamma, tracer.mrshtspd, tracer.mrfiltt, tracer.mrfiltw, tracer.mrfilth,
                  tracer.mrdither, tracer.mrsubtop, tracer.mrcontrr, tracer.mrcontrg, tracer.mrcontrb,
                  tracer.mrrefrr, tracer.mrrefri, tracer.mrtransm[0], tracer.mrtransm[1], tracer.mrtransm[2]);
    // The counts give the number of places, not of shaders: two places for output and three for
    // lenses. Shaders are looked for in the second output place and in the first and third lens
    // place.
    ASSERT_TRUE(tracer.mratmshd && tracer.mrnotshd == 2 && tracer.mrnlnshd == 3);
    // The four shaders cover all combinations of 'active' and 'internal', so the two flags can't
    // be exchanged unnoticed.
    const struct {
        const __VN_UDF *shader;
        const char *name;
        int active, internal;
    } shaders[] = {{tracer.mratmshd, "haze", 1, 0},
                   {tracer.mroutshd[1], "glow", 0, 1},
                   {tracer.mrlenshd[0], "flare", 0, 0},
                   {tracer.mrlenshd[2], "fish eye", 1, 1}};
    for (const auto &expected : shaders) {
        // An empty place would be a null pointer, so it has to end the test before the name is
        // read.
        ASSERT_TRUE(expected.shader) << expected.name;
        EXPECT_STREQ(expected.name, expected.shader->name);
        EXPECT_TRUE(expected.shader->active == expected.active &&
                    expected.shader->internal == expected.internal);
    }

    std::ifstream file(path);
    const std::string stored{std::istreambuf_iterator<char>(file), {}}, saved = save();
    // Finds the first byte that differs, so that a failure prints 60 characters from there instead
    // of both files. The position is never beyond the end of the shorter text, which substr()
    // needs.
    const size_t same =
        std::mismatch(stored.begin(), stored.end(), saved.begin(), saved.end()).first - stored.begin();
    EXPECT_TRUE(stored == saved) << stored.substr(same, 60) << "\nbecame\n" << saved.substr(same, 60);

    // The settings of the spreadsheet are a local variable, so the view must let go of them before
    // the test ends.
    views[2].sprdSetup = nullptr;
    load(before);
}

// Each switch of a render is turned on alone.
TEST_F(SetupFile, ASwitchOfARenderTurnsNoOtherOne)
{
    VN_MentalRay &tracer = control.tracer;
    // A switch is given by the text that turns it on and the field that must follow.
    const struct {
        const char *text;
        int16_t *field;
    } switches[] = {
        {"DRAW_SUBR_ON_RENDER YES", &control.rnddwsub},
        {"FRAME_BUFFER ACTIVE", &control.dispfb},
        {"TIME_STATISTICS YES", &control.timestat},
        {"Z_CHANNEL YES", &control.zinfo},
        {"MEMORY_STATISTICS YES", &control.memstat},
        {"TAG_FILE YES", &control.dotabs},
        {"TREE_STATISTICS YES", &control.treestat},
        {"BACK_CULLING ACTIVE", &control.dobkcull},
        {"LINE_STATISTICS YES", &control.dispoff},
        {"FADE ACTIVE", &control.fade.fadactiv},
        {"FOG ACTIVE", &control.fog.fogactiv},
        {"ON_FIELD YES", &control.onfields},
        {"MR_VERBOSE ACTIVE", &tracer.mrverbos},
        {"MR_CONTOUR ACTIVE", &tracer.mrcont},
        {"MR_NORMAL ACTIVE", &tracer.mrnormal},
        {"MR_ZPIC ACTIVE", &tracer.mrzpic},
        {"MR_TRACER ACTIVE", &tracer.mrtrace},
        {"MR_SHADOW ACTIVE", &tracer.mrshadow},
        {"MR_DESATURATE ACTIVE", &tracer.mrdesat},
        {"MR_ADAPTIVE ACTIVE", &tracer.mradapt},
        {"MR_FILE_OUTPUT ACTIVE", &tracer.mroutfil},
        {"MR_FILE_OUTPUT_PER_FRAME ACTIVE", &tracer.mroutfrm},
        {"MR_ANTIALIAS ACTIVE", &tracer.mrantali},
        {"MR_MOTION_BLUR ACTIVE", &tracer.mrmotblr},
        {"GLOBAL_SWITCHES GLG_MATERIAL YES", &control.dotxt},
        {"GLOBAL_SWITCHES GLG_2D_TXT YES", &control.do2dtxt},
        {"GLOBAL_SWITCHES GLG_3D_TXT YES", &control.do3dtxt},
        {"GLOBAL_SWITCHES GLG_REFLECT YES", &control.doreflct},
        {"GLOBAL_SWITCHES GLG_REFRACT YES", &control.dorefrct},
        {"GLOBAL_SWITCHES GLG_SHADOW YES", &control.doshadow},
        {"PREVIEW 1 1 PRW_GLOBALS PRW_MATERIAL YES", &control.prv.dotxt},
        {"PREVIEW 1 1 PRW_GLOBALS PRW_2D_TXT YES", &control.prv.do2dtxt},
        {"PREVIEW 1 1 PRW_GLOBALS PRW_3D_TXT YES", &control.prv.do3dtxt},
        {"PREVIEW 1 1 PRW_GLOBALS PRW_REFLECT YES", &control.prv.doreflct},
        {"PREVIEW 1 1 PRW_GLOBALS PRW_REFRACT YES", &control.prv.dorefrct},
        {"PREVIEW 1 1 PRW_GLOBALS PRW_SHADOW YES", &control.prv.doshadow},
    };
    for (const auto &one : switches) {
        // The switch of the former round must be off again, since each field is checked for
        // exactly 0 or 1.
        forgetAll();
        // These keys belong to the section that RENDERING_TYPE opens. GHOST is a type that turns
        // on none of the switches by itself, unlike SUBREGION.
        load(std::string("RENDERING_TYPE GHOST ") + one.text);
        for (const auto &other : switches)
            EXPECT_EQ(&other == &one, *other.field) << other.text << " after " << one.text;
    }
}

// RENDERING_FRAME stands where the word of the type is expected. It must be read as the next key,
// together with its numbers, instead of being swallowed as an unknown type.
TEST_F(SetupFile, ARenderTypeWithoutAWordLeavesTheRest)
{
    load("RENDERING_TYPE RENDERING_FRAME 3 7 1 RESOLUTION 40 30");
    EXPECT_EQ(3, control.rstrtfrm);
    EXPECT_EQ(40, control.xres);
    // No word belongs to this value, so the save has to fall back to RENDERING_LINE.
    control.output = 77;
    EXPECT_NE(std::string::npos, save().find("RENDERING_TYPE RENDERING_LINE"));
}

// The words of a key are listed by the value that they mean.
TEST_F(SetupFile, EveryWordMeansItsValueAndIsWrittenForIt)
{
    // The words for views need an open window section. L0_FRONT leads to views[3], which the cases
    // below look at.
    const std::string view = "WINDOW_LAYOUT WINDOW_TYPE L0_FRONT ";
    // The position of a word in 'words' is the value it must give, and a null pointer marks a
    // value without a word. 'before' opens the section that the key belongs to, and 'behind'
    // completes the entry.
    const struct {
        std::string before;
        const char *key;
        std::vector<const char *> words;
        std::function<int()> value;
        const char *behind = "";
    } cases[] = {
        {"",
         "RENDERING_TYPE",
         {"WIRE_FRAME", "HIDDEN_LINE", "HIDDEN_LINE_FCT", "DEPTHCUE", "RENDERING_LINE", "HARDWARE_LINE",
          "GHOST", "ROTO_WIRE", "ROTO_SHADE", "MENTAL_RAY"},
         [this] { return control.output; }},
        {"RENDERING_TYPE GHOST PICTURE ",
         "FORMAT_TYPE",
         {"35MM_137", "35MM_166", "35MM_185", "70MM_PANAVISION", "70MM_IMAX", "70MM_OMNIMAX", "NTSC", "PAL",
          "HDTV", "SLIDE_35MM", "6CM_X_6CM", "6CM_X_9CM", "4IN_X_5IN", "CUSTOM_ASPECT", "CUSTOM_SIZE"},
         [this] { return sceneCamera.pictureFormat; }},
        {"RENDERING_TYPE GHOST ",
         "MR_FACE",
         {nullptr, "MR_FRONT", "MR_BACK", "MR_BOTH"},
         [this] { return control.tracer.mrface; }},
        {"RENDERING_TYPE GHOST ", "ANTIALIAS", {"FIXED", "ADAPTIVE"}, [this] { return control.antalias; }},
        {view,
         "CAMERA_TYPE",
         {"FRONT", "TOP", "RIGHT", "PERSPECTIVE", nullptr, "FCURVE", "SCHEMATIC", "DOPESHEET", "SPREADSHEET"},
         [this] { return static_cast<int>(views[3].camera - parts[3].cameras); }},
        {view + "CAMERA_TYPE SCHEMATIC ",
         "SCHEMATIC_MODES",
         {"PLAIN", "LIGHT", "MODEL", nullptr, "MOTION", nullptr, nullptr, nullptr, "MATTER"},
         [this] { return views[3].camera->schematicFlags; },
         " PLAIN"},
        {view + "MEMO_CAMERA ",
         "",
         {"MC_FRONT", "MC_TOP", "MC_RIGHT", "MC_PERS", nullptr, "MC_FCURVE", "MC_SCHEM", "MC_DOPE"},
         [this] {
             int slot = 0;
             // Gives the first slot whose memo 0 is in use, or 8 if there is none, which is no
             // value of a tested word.
             while (slot < 8 && !parts[3].memos[slot][0].used)
                 ++slot;
             return slot;
         },
         " 4 0 ACTIVE"},
    };
    for (const auto &test : cases) {
        // The value is compared before it is decremented, so the unsigned counter ends with 0 in
        // the body and doesn't wrap around. As 0 comes after other values, a word for 0 that is
        // ignored is noticed, too.
        for (size_t value = test.words.size(); value-- > 0;) { // the start value comes last
            if (!test.words[value])
                continue;
            // Memos of former rounds would stay in use, and the search for the first one would
            // find them.
            memset(parts[3].memos, 0, sizeof parts[3].memos);
            const std::string text = std::string(test.key) + " " + test.words[value];
            load(test.before + text + test.behind);
            EXPECT_EQ(static_cast<int>(value), test.value()) << text;
            // The blank belongs to the search: without it, HIDDEN_LINE would also be found in
            // HIDDEN_LINE_FCT.
            EXPECT_NE(std::string::npos, save().find(text + " ")) << text;
        }
    }
}

// Older versions don't know the orthographic camera. They must skip it and read the rest.
TEST_F(SetupFile, AnOrthographicViewComesBackWhereItIsKnown)
{
    constexpr int FRONT = 0, ORTHOGRAPHIC = 4; // slots of cameras
    VN_setCurrentCam(&views[3], ORTHOGRAPHIC);
    views[3].camera->position.x = 7;
    views[3].displayType = VN_DISPLAY_DEPTH;
    parts[3].grid.magnet = 2;
    // A memo of a known camera stands beside one of the orthographic camera, to show that skipping
    // the one keeps the other.
    for (const int camera : {FRONT, ORTHOGRAPHIC}) {
        parts[3].memos[camera][1] = {};
        parts[3].memos[camera][1].used = 1;
        parts[3].memos[camera][1].roll = camera == FRONT ? 3 : 5;
    }
    const std::string text = save();
    // Renaming the word makes it unknown to this reader, which then is in the position of an older
    // version. The new word doesn't contain the old one, so the loop comes to an end.
    std::string unknown = text;
    for (size_t place; (place = unknown.find("ORTHO")) != std::string::npos;)
        unknown.replace(place, 5, "LATER");

    for (const bool isKnown : {true, false}) {
        // Each value that the text contains is set to something else first. The view starts with
        // the front camera, which it must keep if the saved one is unknown.
        VN_setCurrentCam(&views[3], FRONT);
        views[3].displayType = VN_DISPLAY_WIRE;
        parts[3].cameras[ORTHOGRAPHIC].position.x = 0;
        parts[3].grid.magnet = 0;
        memset(parts[3].memos, 0, sizeof parts[3].memos);
        load(isKnown ? text : unknown);
        EXPECT_EQ(&parts[3].cameras[isKnown ? ORTHOGRAPHIC : FRONT], views[3].camera);
        EXPECT_EQ(isKnown ? 7.0f : 0.0f, views[3].camera->position.x);
        // The display type and the grid belong to the same view and have to be read in both cases,
        // though its camera may be unknown.
        EXPECT_EQ(VN_DISPLAY_DEPTH, views[3].displayType);
        EXPECT_EQ(2, parts[3].grid.magnet);
        EXPECT_EQ(3.0f, parts[3].memos[FRONT][1].roll);
        EXPECT_EQ(isKnown ? 5.0f : 0.0f, parts[3].memos[ORTHOGRAPHIC][1].roll);
        // With the unknown word the view has another camera and one memo less, so only the known
        // text can be written again unchanged.
        if (isKnown) {
            EXPECT_EQ(text, save());
        }
    }
}

// Curve views must show the same range of time again, though the shape of the view is only known when it is drawn.
TEST_F(SetupFile, AViewOfCurvesKeepsItsStretch)
{
    // The aspect of 20 is the stretch of the curves as a whole. It has to survive although the
    // loaded view has no size yet.
    VN_setCurrentCam(&views[3], VN_SLOT_FCURVES);
    views[3].camera->fov = 2;
    views[3].camera->aspect = 20;
    views[3].camera->farPlane = 1;
    const std::string text = save();
    *views[3].camera = {};
    views[3].camera->viewType = VN_VIEW_FCURVES;
    // Start values that differ from the saved ones, so the expected numbers can't be left over.
    views[3].camera->aspect = views[3].camera->aspectScale = 1;
    load(text);
    // The bounds are inclusive, so the view is 400 by 100 pixels and has the shape 4. To show the
    // aspect of 20 again, the scale has to become 20 / 4 = 5.
    views[3].viewport = {0, 399, 0, 99};
    VN_setProjectionMatrix(&views[3]);
    EXPECT_FLOAT_EQ(20, views[3].camera->aspect);
    EXPECT_FLOAT_EQ(5, views[3].camera->aspectScale);
}

// Texts stand between apostrophes, so one that contains an apostrophe can't be written. Its key is
// left out with a message, and all other keys must still be saved.
TEST_F(SetupFile, ATextWithAQuoteCostsOnlyItsOwnKey)
{
    changeAll();
    free(control.prescrpt);
    // If this text were written as it is, the quote would end early and RESOLUTION 1 1 would be
    // read as a key, which the check of xres would show.
    control.prescrpt = strdup("echo 'RESOLUTION 1 1'");
    control.xres = 720;
    testing::internal::CaptureStderr();
    const std::string text = save();
    // Taking the captured text also ends the capture, which must happen before load() starts its
    // own.
    EXPECT_NE(std::string::npos, testing::internal::GetCapturedStderr().find("PRE_RENDERING"));

    forgetAll();
    load(text);
    EXPECT_EQ(nullptr, control.prescrpt);
    EXPECT_STREQ("mail -s 100%d me", control.pstscrpt);
    EXPECT_EQ(720, control.xres);
}

// Shaders of a scene must get the same places again, even if the file lists them in another order.
TEST_F(SetupFile, ShadersComeBackToTheirPlaces)
{
    // UDF_ORDER counts from 1: 'late' with 3 goes to index 2, while 'early' has no order and gets
    // the first free place, index 0. There is one place for output shaders, so 'nowhere' with the
    // order 2 finds none and is reported, but 'glow' behind it is still read.
    const std::string said = load(
        "RENDERING_TYPE MENTAL_RAY MR_ATMOS_SHADER UDF_NAME 'thin fog' UDF_ACTIVE ACTIVE MR_OUTPUT_NUM 1 "
        "MR_LENS_NUM 3 MR_LENS_SHADER UDF_NAME 'late' UDF_ORDER 3 MR_LENS_SHADER UDF_NAME 'early' "
        "UDF_INTERNAL INTERNAL "
        "MR_RENDER_SHADER UDF_NAME 'nowhere' UDF_ORDER 2 MR_RENDER_SHADER UDF_NAME 'glow' UDF_ORDER 1 "
        "MR_GAMMA 2");
    EXPECT_NE(std::string::npos, said.find("no place for the shader 'nowhere'"));

    const VN_MentalRay &tracer = control.tracer;
    // The last key of the text, so the refused shader has not disturbed what follows.
    EXPECT_EQ(2.0f, tracer.mrgamma);
    ASSERT_TRUE(tracer.mratmshd && tracer.mrnotshd == 1 && tracer.mrnlnshd == 3);
    // The places must be filled before the shaders in them are looked at. Index 1 of the lens
    // shaders stays empty, as no shader has the order 2.
    ASSERT_TRUE(tracer.mroutshd[0] && tracer.mrlenshd[0] && tracer.mrlenshd[2]);
    EXPECT_TRUE(tracer.mratmshd->active && tracer.mrlenshd[0]->internal && !tracer.mrlenshd[1]);
    EXPECT_STREQ("glow", tracer.mroutshd[0]->name);

    // Also after a second save, which writes the order again
    const std::string first = save();
    forgetAll();
    load(first);
    ASSERT_TRUE(tracer.mrnlnshd == 3 && tracer.mrlenshd[2]);
    EXPECT_STREQ("late", tracer.mrlenshd[2]->name);
    EXPECT_EQ(first, save());
}

// The file is truncated, or invalid words are inserted. The result is undefined, but reading must stay within bounds.
TEST_F(SetupFile, ADamagedFileIsNoDanger)
{
    changeAll();
    const std::string content = save();
    // The cuts fall at any place, also inside words, numbers and quoted texts.
    for (size_t length = 0; length < content.size(); length += 41)
        load(content.substr(0, length));

    // Counts that no memory could hold, numbers below the valid range, an apostrophe without a
    // partner, a very long word, a large memo number and a zero byte. The last one needs the
    // constructor with a length, because a literal would end at the zero.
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
    // The intruder is put behind the word at this place, and then the text goes on from the place
    // itself, so the rest of that word comes twice. If no blank follows, npos + 1 is 0 and the
    // text begins with the intruder.
    for (size_t place = 0; place < content.size(); place += 211)
        for (const std::string &intruder : intruders)
            said += load(content.substr(0, content.find(' ', place) + 1) + intruder + content.substr(place));
    // Of the results only this is certain: some of the damage was reported. Otherwise it is enough
    // that the loads come back.
    EXPECT_NE(std::string::npos, said.find("error"));
}

TEST_F(SetupFile, APathThatCannotBeReadOrWrittenIsAFailure)
{
    testing::internal::CaptureStderr();
    EXPECT_EQ(0, VN_setupFileLoadPath("/nowhere/test.sts"));
    // A directory may be opened for reading, but reading from it fails. That must not pass for an
    // empty file.
    EXPECT_EQ(0, VN_setupFileLoadPath(testing::TempDir().c_str()));
    EXPECT_EQ(0, VN_setupFileSavePath("/nowhere/test.sts"));
    // This device can be opened, but each write to it fails for lack of space. With buffered
    // output that may show only when the buffer is flushed, so the save has to notice it then.
    EXPECT_EQ(0, VN_setupFileSavePath("/dev/full"));
    EXPECT_NE(std::string::npos,
              testing::internal::GetCapturedStderr().find("Setup file /nowhere/test.sts : (No such file"));
}

// Rules of single keys: the text of a file, and what must hold after reading it
TEST_F(SetupFile, KeysAreReadByTheirRules)
{
    // 'holds' is checked after the load, and 'said' must occur in the messages. Its default, an
    // empty text, is found in any message, so such cases don't check what was said. The version
    // matters for ACTIVE_MODULE: 4 stays 4 in files of 2.62 and 2.64, but means the matter module
    // in 2.8.
    const struct {
        const char *text;
        std::function<bool()> holds;
        const char *said = "";
        float version = 3.7f;
    } cases[] = {
        {"ACTIVE_MODULE 4", [] { return VN_active == 4; }, "", 2.62f},
        {"ACTIVE_MODULE 4", [] { return VN_active == VN_MODULE_MATTER; }, "", 2.8f},
        {"ACTIVE_MODULE 4", [] { return VN_active == 4; }, "", 2.64f},
        {"ACTIVE_MODULE 2 ACTIVE_MODULE 99 ACTIVE_MODULE -1", [] { return VN_active == 2; }},
        {"PREFERENCE PREF_ROTATION 3 PREF_TRANSLATION 3 SCHEMATIC SCHEM_SORT_TYPE 2",
         [] {
             // The value 3 means different things for the two keys: an additive mode for the
             // rotation, but input by dragging for the translation.
             return VN_glbManip.rotateMode == VN_MANIP_ADD && VN_glbManip.inputKind == VN_INPUT_DRAG &&
                    VN_glbSchem.sortType == 2;
         }},
        {"PREFERENCE PREF_TRANSLATION 1",
         [] { return VN_glbManip.translateMode == VN_MANIP_GBL && VN_glbManip.inputKind == VN_INPUT_MOUSE; }},
        {"PREFERENCE PREF_MODE 3", [] { return VN_glbManip.inputKind == VN_INPUT_TYPED; }},
        {"PREFERENCE_MOUSE DIAL_MOUSE_WARP 1 DIAL_MOUSE_DISP 2 DIAL_MOUSE_BELL 1 DIAL_MOUSE_POS 2",
         [] {
             // The distance and the factor are also checked through the function that returns
             // them, not just in the fields.
             float threshold = 0, factor = 0;
             VN_mouseWarpGet(&threshold, &factor);
             return vn_mouse.dialogJump == VN_POINTER_TO_CENTRE && threshold == 1 && factor == 2;
         }},
        {"PREFERENCE_AUTO_SAVE AUTO_SAVE_ACTIVE maybe AUTO_SAVE_PERIOD 40000",
         [] { return !VN_backupActive && VN_autosaveperiode == 60; }, "AutoSave : invalid token"},
        {"PREFERENCE_AUTO_SAVE AUTO_SAVE_ACTIVE ACTIVE AUTO_SAVE_PERIOD 5 unknown ACTIVE_MODULE 2",
         [] { return VN_backupActive && VN_autosaveperiode == 300 && VN_active == 2; }},
        {"GLOBAL_SWITCHES GLG_SHADOW maybe GLG_REFLECT YES",
         [this] { return control.doshadow == 0 && control.doreflct == 1; }, "error, token 'maybe'"},
        {"PREVIEW 64 48 ACTIVE_MODULE 2", [this] { return control.prv.yres == 48 && VN_active == 2; }},
        {"RENDERING_TYPE SUBREGION FILTER 3 ANTIALIAS FIXED 4 2 0.05",
         [this] {
             // SUBREGION is no type of its own: it chooses the built-in renderer and turns on two
             // switches. The 4 behind FIXED is the sampling, and the numbers after it must not be
             // taken for keys.
             return control.output == VN_RENDER_BUILT_IN && control.rndsbfrm && control.rnddwsub &&
                    control.sampling == 4;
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
             // Each MR_LINK_STRING adds a line to the text instead of replacing it.
             return !strcmp(control.tracer.mroutnam, "out.mi") && !strcmp(control.tracer.mrlnkstr, "a\nb");
         }},
        {"ZOOM YES WINDOW_LAYOUT ZOOM YES WINDOW_TYPE L0_TOP ZOOM YES WINDOW_TYPE L1_TOP ZOOM NO",
         [this] { return views[2].zoomed && !views[0].zoomed && !views[1].zoomed && !views[3].zoomed; }},
        {"WINDOW_LAYOUT WINDOW_LAYOUT WINDOW_TYPE L0_RIGHT DO_SEQUENCE YES 1 2 0 4",
         [this] { return views[1].rotoSettings.dovStep == 1 && views[1].rotoSettings.dovStart == 4; }},
        {"WINDOW_LAYOUT WINDOW_TYPE L0_FRONT CAMERA_TYPE SCHEMATIC SCHEMATIC_MODES LIGHT MATTER PLAIN ZOOM "
         "YES",
         [this] { return views[3].camera->schematicFlags == 9 && views[3].zoomed; }},
        {"SHADE_SETUP_GLB BLENDING NONE REPEAT GRID", [] { return !VN_GPROPS.blending && VN_GPROPS.tiling; }},
        {"RENDERING_TYPE GHOST PICTURE FORMAT_TYPE CUSTOM_ASPECT ASPECT 2.35 PIXEL_RATIO 2",
         [this] { return sceneCamera.aspect == 2.35f && control.ratio == 2; }},
        {"RENDERING_TYPE GHOST MR_ATMOS_SHADER UDF_INTERNAL INTERNAL UDF_INTERNAL NON_INTERNAL UDF_ACTIVE "
         "ACTIVE UDF_ACTIVE INACTIVE",
         [this] { return !control.tracer.mratmshd->internal && !control.tracer.mratmshd->active; }},
        // Words of older files
        {"WINDOW_LAYOUT WINDOW_TYPE L0_FRONT CAMERA_TYPE SCHEMATIC_PLAIN",
         [this] {
             // One old word chooses both the camera and its flags. The words checked below give
             // the flags 2, 4 and 8, as the separate words MODEL, MOTION and MATTER do now.
             return views[3].camera == &parts[3].cameras[VN_SLOT_SCHEMATIC] &&
                    !views[3].camera->schematicFlags;
         }},
        {"WINDOW_LAYOUT WINDOW_TYPE L0_FRONT CAMERA_TYPE SCHEMATIC_MODEL",
         [this] { return views[3].camera->schematicFlags == 2; }},
        {"WINDOW_LAYOUT WINDOW_TYPE L0_FRONT CAMERA_TYPE SCHEMATIC_MOTION",
         [this] { return views[3].camera->schematicFlags == 4; }},
        {"WINDOW_LAYOUT WINDOW_TYPE L0_FRONT CAMERA_TYPE SCHEMATIC_MATTER",
         [this] { return views[3].camera->schematicFlags == 8; }},
        {"WINDOW_LAYOUT WINDOW_TYPE L0_FRONT PICTURE 'sky' PICTURE_FRAME 1 2 3 4 5 6",
         [this] {
             // The six numbers are, in this order, the sequence switch, the first and last
             // picture, the shown one, the step and the start.
             const VN_RotoSettings &roto = views[3].rotoSettings;
             return !strcmp(roto.dovName, "sky") && roto.dovSequence == 1 && roto.dovFirst == 2 &&
                    roto.dovLast == 3 && roto.dovShown == 4 && roto.dovStep == 5 && roto.dovStart == 6;
         }},
        {"WINDOW_LAYOUT WINDOW_TYPE L0_FRONT DEPTH_CUE 1.6 3.2 4 5 6 7",
         [this] {
             // The distances are rounded and not cut off: 1.6 becomes 2 and 3.2 becomes 3.
             const VN_DepthCue &cue = views[3].depthCue;
             return cue.dcNear == 2 && cue.dcFar == 3 && cue.dcAntialias == 4 && cue.dcRed == 5 &&
                    cue.dcGreen == 6 && cue.dcBlue == 7;
         }},
        {"WINDOW_LAYOUT WINDOW_TYPE L0_FRONT MINIMUM_VIEW 2 3 4 MAXIMUM_VIEW 4 7 10",
         [this] { return views[3].camera->interest.y == 5; }},
        // Memo cameras of older files, without clip distances
        {"WINDOW_LAYOUT WINDOW_TYPE L0_FRONT MEMO_CAMERA MC_TOP 2 0 ACTIVE MC_CAM_POSITION 1 2 3 "
         "MC_CAM_INTEREST 4 5 6 "
         "MC_CAM_ROLL 7 MC_CAM_FOV 8 MC_CAM_ANGLE 9 1 ACTIVE MC_CAM_POSITION 1 2 3 MC_CAM_INTEREST 4 5 6 "
         "MC_CAM_ROLL 7 "
         "MC_CAM_FOV 8 MC_CAM_ANGLE 10 MAGNET_TYPE 1",
         [this] {
             // After an angle without clip distances comes the number of the next memo or another
             // key. The second memo and MAGNET_TYPE prove that neither was taken for a distance.
             return parts[3].memos[1][1].used && parts[3].memos[1][1].angle == 10 && parts[3].grid.magnetType;
         }},
    };

    for (const auto &test : cases) {
        // This doesn't reset the views, so what a case sets there stays for the later ones. The
        // case that expects views[3] not to be zoomed has to stand before the one that zooms it.
        forgetAll();
        const std::string said = load(test.text, test.version);
        EXPECT_TRUE(test.holds()) << test.text;
        EXPECT_NE(std::string::npos, said.find(test.said)) << test.text << ": " << said;
    }
}

// A renderer without a screen has no use for windows or duplication, but a file that passes
// through it must not lose them. The test therefore loads the file as such a renderer, saves it
// there and loads the result as the editor.
TEST_F(SetupFile, WithoutAScreenItsSectionsArePassedOver)
{
    const int former = VN_procData->dictIndex;
    VN_procData->dictIndex = VN_elemdictAdd(); // the scene keeps the settings meanwhile
    changeAll();
    const std::string content = save();
    // The file zooms views[1], so a 1 after the first load would show that the window section was
    // read.
    for (__VN_Grafport &view : views)
        view.zoomed = 0;
    forgetAll();

    VN_standaloneRenderer = 1;
    load(content);
    // The file has 0 for keepsJoined and forgetAll() has set 1, so the duplication section was
    // passed over, too.
    EXPECT_TRUE(views[1].zoomed == 0 && VN_glbDuplic.keepsJoined == 1);
    // Sections that have nothing to do with the screen are read as usual.
    EXPECT_TRUE(control.output == VN_RENDER_TRACER && VN_glbManip.rotateMode == VN_MANIP_GBL);

    // A save must still contain them for the editor.
    const std::string saved = save();
    VN_standaloneRenderer = 0;
    load(saved);
    EXPECT_EQ(1, views[1].zoomed);

    // The dictionary made above is still the current one here, because dictIndex is put back last.
    // Later tests then work with the former dictionary again.
    VN_ElemDict *dict = vn_currentDict();
    VN_elemdictDispose(dict, /*keepSelectedNodes=*/0);
    dict->live = 0;
    VN_procData->dictIndex = former;
}

} // namespace
