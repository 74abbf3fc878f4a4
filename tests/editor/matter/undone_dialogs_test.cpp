// "Key" applies the values of a dialog at once. Undo must restore those from before the dialog, however it was closed.

#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"
#include "dialogs/camera_settings.h"
#include "dialogs/create_light.h"
#include "dialogs/layered_fog.h"
#include "dialogs/material_editor.h"
#include "dialogs/texture_file_2d.h"
#include "editor/matter/camera.h"
#include "editor/matter/editors.h"
#include "editor/matter/light.h"
#include "editor/render/atmosphere_dialogs.h"
#include "tests/database/differing.h"
#include "tests/editor/matter/selected_ring.h"

using User = DialogUser;

namespace
{
// A scene with one object for each kind of dialog: a camera, a light, and a material with a
// texture on the selected ring. Their values are compared through digests of the whole scene.
class UndoneDialogs : public SelectedRing
{
  protected:
    void SetUp() override
    {
        SelectedRing::SetUp();
        VN_procData->camera = VN_newCamera("eye", VN_CAMERA_PERSPECTIVE);
        VN_graflistAddData(list, VN_procData->camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
        lamp = VN_newLight(VN_LIGHT_POINT);
        gold = VN_materialAllocate(); // with a node, like materials made by the program
        materials.push_back(gold);
        VN_graflistAddData(list, gold, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
        VN_materialAssociate(ring, gold, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
        __VN_LclMap *texture = VN_textureAllocate();
        VN_strSet(&texture->picName, "tiles");
        VN_graflistAddData(list, texture, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
        vn_textureLink(&gold->texture2D, &gold->lastTexture2D, &gold->nbTexture2D, texture);
        VN_edModelSetLTexture2D(gold, texture);
        // Switched on last, so that building the scene can't be undone by the test.
        VN_historySetActive(1);
    }
    void TearDown() override
    {
        // The history goes first, while the objects that its steps may refer to still exist.
        VN_historyDispose();
        VN_historySetActive(0);
        // Remembered before the scene is taken down, because the camera is freed only after that.
        VN_Camera *camera = VN_procData->camera;
        SelectedRing::TearDown();
        VN_lightDispose(lamp);
        cameraFree(camera);
        disposeCamera(&camera);
    }

    // Returns the state at the next frame, where only keys and stored values count: unkeyed values on animated objects
    // are gone.
    vn_SceneDigest inNextFrame()
    {
        vn_SceneDigest digest;
        {
            // Moves to the next frame for this block only. The former frame number returns at the
            // closing brace, so the digest has to be taken inside and the second refresh made
            // outside.
            const TemporaryValue next(VN_frameCurrent, VN_frameCurrent + 1);
            VN_sceneRefresh();
            digest = vn_sceneDigest(dict);
        }
        VN_sceneRefresh(); // commands begin at the frame that is shown
        return digest;
    }

    light *lamp = nullptr;
};

// One case: which dialog to open, the field to type into, its Key button, and the actions that
// close it.
struct Dialog {
    const char *what;
    void (*open)(light *lamp);
    int field, key;
    std::deque<User::Action> ends;
};
// GoogleTest finds this function by the type of its argument and prints the words instead of the
// bytes of the struct.
void PrintTo(const Dialog &dialog, std::ostream *out)
{
    *out << dialog.what;
}

struct UndoneDialog : UndoneDialogs, testing::WithParamInterface<Dialog> {
};
} // namespace

TEST_P(UndoneDialog, GivesBackWhatItFound)
{
    const auto &[what, open, field, key, ends] = GetParam();
    const vn_SceneDigest former = inNextFrame();
    vn_historyBeginCommand(what);
    // 0.25 is keyed, and 0.5 is then typed over it without a key. Each case thus closes its dialog
    // with a value that differs from the applied one.
    user.dialogs = {{User::typed(field, "0.25"), {key}, User::typed(field, "0.5")}};
    user.dialogs[0].insert(user.dialogs[0].end(), ends.begin(), ends.end());
    user.answers = {0, 0};
    open(lamp);
    vn_historyEndCommand();
    const vn_SceneDigest changed = inNextFrame();
    // If the dialog changed nothing, the comparisons after undo would hold without showing
    // anything.
    EXPECT_NE("", differing(dict, former, changed));
    // Undo, redo, undo: one step must take back all that the dialog did, Key included, and redo
    // must bring the same result again. The second undo shows that redo left a usable step.
    for (const int redo : {0, 1, 0}) {
        ASSERT_TRUE(VN_historyUndoRedo(redo));
        EXPECT_EQ("", differing(dict, redo ? changed : former, inNextFrame())) << redo;
    }
}

namespace d = dialogs;

// The functions that open a dialog share one signature, so that the table below can point to them.
// Only the one for the light needs its argument.
static void editCamera(light *)
{
    VN_setCamera(VN_procData->camera);
}

static void editLight(light *lamp)
{
    // The dialog wants the list node, which is looked up as a point light because SetUp() makes
    // one.
    VN_editLightDialog(VN_findGlData(vn_currentGrafList(), lamp, VN_GRAF_POINT));
}

static void editFog(light *)
{
    vn_dialogFog();
}

static void editMaterial(light *)
{
    vn_materialDialog();
}

static void editTexture(light *)
{
    VN_txt2dDialog(/*scope=*/0, /*texture=*/nullptr, /*chain=*/nullptr, /*current=*/nullptr);
}

// Each row gives a title, an opener, a field, the Key button and the closing actions. Deleting a
// material closes its dialog, so one action is enough, while removing a texture leaves the dialog
// open and needs an OK after it.
INSTANTIATE_TEST_SUITE_P(
    , UndoneDialog,
    testing::Values(Dialog{"a camera, accepted", editCamera, d::camera_settings::POSITION_Y,
                           d::camera_settings::KEY, {{d::camera_settings::OK}}},
                    Dialog{"a camera, cancelled", editCamera, d::camera_settings::POSITION_Y,
                           d::camera_settings::KEY, {{d::camera_settings::CANCEL}}},
                    Dialog{"a light, accepted", editLight, d::create_light::RED, d::create_light::KEY,
                           {{d::create_light::OK}}},
                    Dialog{"fog, accepted", editFog, d::layered_fog::DENSITY, d::layered_fog::KEY,
                           {{d::layered_fog::OK}}},
                    Dialog{"a material, accepted", editMaterial, d::material_editor::EXPONENT,
                           d::material_editor::KEY, {{d::material_editor::OK}}},
                    Dialog{"a material, deleted", editMaterial, d::material_editor::EXPONENT,
                           d::material_editor::KEY, {{d::material_editor::DELETE}}},
                    Dialog{"a texture, accepted", editTexture, d::texture_file_2d::U_SCALE,
                           d::texture_file_2d::KEY, {{d::texture_file_2d::OK}}},
                    Dialog{"a texture, removed", editTexture, d::texture_file_2d::U_SCALE,
                           d::texture_file_2d::KEY, {{d::texture_file_2d::REMOVE}, {d::texture_file_2d::OK}}}));
