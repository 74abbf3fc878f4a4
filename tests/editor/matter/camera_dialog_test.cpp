/*
 * Checks the depth of field of a lens, then works the camera and picture format dialogs with
 * scripted input. Each inner list of user.dialogs serves one opening of a dialog, in order, and
 * user.seen holds the texts that each one showed. The fixture makes a camera of its own the
 * current one, and the tests look at its fields, or at the shared VN_defaultControl and format
 * table, after the dialog has ended with OK or CANCEL.
 */
#include <gtest/gtest.h>
#include <math.h>

#include <fstream>

#include "core/database/dbdir.h"
#include "core/matter/camera.h"
#include "core/matter/camera/lens.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/udf.h"
#include "core/model/graflist.h"
#include "core/system/temporary_value.h"
#include "core/system/thread.h"
#include "dialogs/camera_settings.h"
#include "dialogs/picture_format.h"
#include "editor/matter/camera.h"
#include "tests/anim/animated_scene.h"
#include "tests/editor/dialog_user.h"
#include "tests/folder.h"

using enum dialogs::camera_settings::Item;

using User = DialogUser;

TEST(Lens, ShowsSharplyRoundItsDistance)
{
    const vn_LensFocus usual = vn_lensFocus(50, 5.6f, 20);
    EXPECT_NEAR(usual.near, 14.887, 5e-4);
    EXPECT_NEAR(usual.far, 30.729, 2e-3);
    EXPECT_GT(usual.outOfFocus, usual.far);
    // At 20, the limits 14.887 and 30.729 both lie about 0.017 from 1 / 20 when taken as
    // reciprocals. 1 / 100 is smaller than 0.017, so nothing is left for a far limit and far takes
    // its largest value, 32000.
    const vn_LensFocus distant = vn_lensFocus(50, 5.6f, 100);
    EXPECT_EQ(distant.far, 32000) << "all behind is sharp";
    EXPECT_GE(distant.outOfFocus, distant.far);
    // Focal length and distance are zero as well, so only a finite result is asked for, not a
    // particular one.
    for (const float stop : {0.f, -1.f}) // invalid input
        EXPECT_TRUE(isfinite(vn_lensFocus(0, stop, 0).outOfFocus));
}

class CameraDialogTest : public AnimatedScene
{
  protected:
    PresentUser user;
    VN_Camera *camera = nullptr, *formerCamera = nullptr;

    void SetUp() override
    {
        AnimatedScene::SetUp();
        camera = VN_newCamera("eye", VN_CAMERA_PERSPECTIVE);
        formerCamera = std::exchange(VN_procData->camera, camera);
    }
    void TearDown() override
    {
        // The former camera returns and the list is emptied before the camera is freed, as
        // VN_procData and the nodes made by VN_showCamera point to it.
        VN_procData->camera = formerCamera;
        VN_graflistClear(list);
        cameraFree(camera);
        disposeCamera(&camera);
        AnimatedScene::TearDown();
    }
};

TEST_F(CameraDialogTest, EachControlCounts)
{
    user.dialogs = {User::eachControl(DIALOG, OK), {{CANCEL}}};
    VN_setCamera(camera);
    VN_setCamera(camera); // shows what was accepted
}

TEST_F(CameraDialogTest, WhatNobodyTypedStaysExact)
{
    // The text of a field can hold fewer digits than the float. A field that the script doesn't
    // type into must therefore keep its value and not be read back from its text.
    camera->position = {1.23456f, 2, 3};
    // A negative distance means no limit, which the dialog shows as "infinite".
    camera->farFocus = -1;
    camera->dofType = 5;
    camera->nearPlane = 0.0001f; // shown as 0.000
    user.dialogs = {{User::typed(NEAR_PLANE, "0.0004"),
                     User::typed(POSITION_Y, "7"),
                     User::typed(FIELD_OF_VIEW, "90"),
                     {AUTOMATIC_FIELD},
                     {OK}}};
    VN_setCamera(camera);
    EXPECT_EQ(user.seen[0][FAR_FOCUS], "infinite");
    EXPECT_EQ(user.seen[0][OUT_OF_FOCUS], "infinite");
    EXPECT_EQ(camera->position.x, 1.23456f);
    EXPECT_EQ(camera->nearPlane, 0.0004f);
    EXPECT_EQ(camera->position.y, 7);
    // The angle is typed in degrees and kept in radians, so 90 becomes half of pi.
    EXPECT_NEAR(camera->fov, 1.5707963f, 1e-5f);
    EXPECT_EQ(camera->autoFov, 1);
    EXPECT_LT(camera->farFocus, 0);
    EXPECT_EQ(camera->dofType, VN_DOF_NONE);

    // CANCEL has to drop the typed height as well as the effect of the two buttons: y stays at the
    // 7 accepted before, and farFocus at exactly -1.
    user.dialogs = {{User::typed(POSITION_Y, "9"), {DOF_EXPLICIT}, {FROM_LENS}, {CANCEL}}};
    VN_setCamera(camera);
    EXPECT_EQ(camera->position.y, 7) << "cancelled";
    EXPECT_EQ(camera->farFocus, -1);
}

TEST_F(CameraDialogTest, BothDialogsTellTheSameAspect)
{
    camera->pictureFormat = 0;
    // The assertion also advances the index, and it ends the test if no format before
    // VN_FORMAT_CUSTOM_SIZE has this name.
    while (VN_fmtName[camera->pictureFormat] != std::string("HDTV"))
        ASSERT_LT(++camera->pictureFormat, VN_FORMAT_CUSTOM_SIZE);
    user.dialogs = {{{CANCEL}}, {{int(dialogs::picture_format::CANCEL)}}};
    VN_setCamera(camera);
    VN_pictureFormatDialog();
    EXPECT_EQ(user.seen[0][ASPECT], "1.778");
    EXPECT_EQ(user.seen[1][int(dialogs::picture_format::ASPECT)], "1.778");
}

TEST_F(CameraDialogTest, LensShadersAreEditedAsCopies)
{
    VN_MentalRay &tracer = VN_defaultControl.tracer;
    const auto names = [&] {
        std::string result;
        for (int i = 0; i < tracer.mrnlnshd; ++i)
            result += std::string(i ? " " : "") + VN_udfGetName(tracer.mrlenshd[i]);
        return result;
    };
    // These are the item numbers in the template below: 1 is the OK button, 2 the field that
    // _SYMBOLS ties to width.
    enum { ACCEPT = 1, LENS_WIDTH };
    const OwnFolder folder;
    std::ofstream(folder / "lens.len") << "_DIALOG_TEMPLATE\n1, \"Lens\", 2, 0, 0, 0, 0, 300, 200\n"
                                          "1, 2, \"OK\", 10, 10, 90, 30, 0\n"
                                          "2, 5, \"4\", 10, 40, 90, 60, 1, MIN, MAX, 0\n"
                                          "_SYMBOLS\nwidth 2\n_END\n"
                                          "_SHADER_DECLARE\ndeclare lens\nscalar width\n_END\n"
                                          "_SHADER_LINKS\nCODE lens.c\n_END\n";
    // The root points into the string of folder, which is declared earlier and so is destroyed
    // later than this value.
    const TemporaryValue shaders(VN_cusShaderDbRoot, const_cast<char *>(folder.c_str()));
    for (const char *name : {"fish", "star", "fog"}) {
        __VN_UDF *instance = VN_udfAllocate();
        ASSERT_TRUE(
            VN_udfInitialize(instance, name, (folder / "lens.len").c_str(), chapter(VN_CHAP_CAMERA_SHADERS)));
        VN_udflistAdd(&tracer.mrlenshd, &tracer.mrnlnshd, instance);
    }
    // CANCEL comes first because it must leave the list as it was for the second pass; OK changes
    // it for good.
    for (const int end : {CANCEL, OK}) {
        // EDIT leads to the shader's own dialog, so the scripts alternate between the two dialogs
        // within one VN_setCamera. Moving entry 2 up turns "fish star fog" into "fish fog star",
        // deleting entry 0 leaves "fog star", and renaming the new entry 0 gives "mist star".
        user.dialogs = {{{SHADERS, 2}, {MOVE_UP}, {ACTIVATE}, {EDIT}},
                        {User::typed(LENS_WIDTH, "7"), {ACCEPT}},
                        {{EDIT}},
                        {{ACCEPT}}, // shows what was typed before
                        {{SHADERS, 0}, {DELETE}, {SHADERS, 0}, User::typed(NAME, "mist"), {SET_NAME}, {end}}};
        VN_setCamera(camera);
        EXPECT_EQ(names(), end == CANCEL ? "fish star fog" : "mist star");
    }
    while (tracer.mrnlnshd) {
        // The pointer is fetched before its entry leaves the list, since the instance is disposed
        // only after that.
        __VN_UDF *last = tracer.mrlenshd[tracer.mrnlnshd - 1];
        VN_udflistDelete(&tracer.mrlenshd, &tracer.mrnlnshd, tracer.mrnlnshd - 1);
        VN_udfDispose(last);
    }
    VN_udfDisposeAll();
}

TEST_F(CameraDialogTest, AFormatOfOnesOwnCountsForAllCameras)
{
    using enum dialogs::picture_format::Item;
    // The table of aspects is shared by all cameras, so the entry is put back at the end for later
    // tests.
    const float former = VN_fmtAspect[VN_FORMAT_CUSTOM_SIZE];
    VN_defaultControl.resautoy = 1;
    VN_defaultControl.xres = 320;
    VN_defaultControl.ratio = 1;
    user.dialogs = {{User::typed(WIDTH, "16"), User::typed(HEIGHT, "9"), {CUSTOM_SIZE}, {OK}}};
    VN_pictureFormatDialog();
    EXPECT_EQ(camera->pictureFormat, VN_FORMAT_CUSTOM_SIZE);
    EXPECT_NEAR(VN_fmtAspect[VN_FORMAT_CUSTOM_SIZE], 16. / 9, 1e-6);
    // The height follows from the width: 320 / (16 / 9) = 180.
    EXPECT_EQ(VN_defaultControl.yres, 180);
    user.dialogs = {{{NTSC}, {CANCEL}}};
    VN_pictureFormatDialog();
    EXPECT_EQ(camera->pictureFormat, VN_FORMAT_CUSTOM_SIZE);
    // Only the width is typed again. Over a height of 9 it makes an aspect of 1000, and 320 / 1000
    // would be less than one line.
    user.dialogs = {{User::typed(WIDTH, "9000"), {OK}}};
    VN_pictureFormatDialog();
    EXPECT_EQ(VN_defaultControl.yres, 1) << "a picture has some line";
    VN_fmtAspect[VN_FORMAT_CUSTOM_SIZE] = former;
}

TEST_F(CameraDialogTest, CameraAndInterestAreShownTogether)
{
    VN_showCamera();
    // Both nodes carry the same camera pointer, so only the type tells them apart.
    __VN_GrafNode *eye = VN_findGlData(list, camera, VN_GRAF_CAMERA),
                  *interest = VN_findGlData(list, camera, VN_GRAF_CAMERA_INTEREST);
    ASSERT_TRUE(eye && interest && eye != interest);
    EXPECT_EQ(eye->display, VN_SHOW_VISIBLE);
    VN_hideCamera();
    EXPECT_EQ(eye->display, VN_SHOW_HIDDEN);
    EXPECT_EQ(interest->display, VN_SHOW_HIDDEN);
    // Both nodes are hidden at this point, and the interest still has to become selected.
    VN_selectInterest();
    EXPECT_TRUE(VN_grafNodeIsSelected(interest));
}
