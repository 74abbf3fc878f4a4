// Files into which dialogs put materials, textures and other settings, for use in other scenes

#include "core/database/settings.h"
#include "core/kinematics/particle.h"
#include "core/matter/material.h"
#include "dialogs/database_browser.h"
#include "dialogs/material_editor.h"
#include "dialogs/particles.h"
#include "dialogs/save.h"
#include "dialogs/solid_texture_3d.h"
#include "dialogs/texture_file_2d.h"
#include "editor/database/setupfile.h"
#include "editor/kinematics/particle.h"
#include "editor/matter/editors.h"
#include "tests/editor/paint/paint_user.h"

using namespace dialogs;
using User = DialogUser;

// Plays queued user actions into dialogs and checks that what one call saves to a file, a later
// call brings back. SetUp prepares the database and a selected model with a material; each test
// then fills user.dialogs before it opens a dialog, since the answers must be waiting when the
// dialog asks. TearDown resets the shared globals before the base class cleans up.
class DialogFiles : public PaintUser
{
  protected:
    void SetUp() override
    {
        PaintUser::SetUp();
        VN_elemdictInit(&VN_dbed);
        VN_elemdictLoadChapters(&VN_dbed, &VN_dbcid, /*isScene=*/0);
        // Loading must read from the database that saving writes to, or the second round wouldn't
        // find the file of the first.
        VN_pDbiin = VN_pDbiout;
        __VN_Model *model = newModel("house");
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_SELECTED);
        VN_mdlAddDefaultMaterial(model);
        VN_initParticle();
    }
    void TearDown() override
    {
        VN_pDbiin = nullptr;
        VN_elemdictDispose(&VN_dbed, /*keepSelectedNodes=*/0);
        PaintUser::TearDown();
    }
};

// The accepted text says what the dialogs show after the files were loaded.
TEST_F(DialogFiles, GiveEachDialogBackWhatItHasSaved)
{
    const struct {
        void (*edit)();
        User::Action change, name, save, load, cancel;
        // Cases that leave this out pick row 1 and confirm with OK. The particle case replaces it
        // with three picks of row 1 and no OK.
        std::deque<User::Action> choose = {{database_browser::ROWS, 1}, {database_browser::OK}};
    } cases[] = {
        {[] { vn_materialDialog(); },
         User::typed(material_editor::RED, "0.25"),
         User::typed(material_editor::NAME, "brass"),
         {material_editor::SAVE},
         {material_editor::LOAD},
         {material_editor::CANCEL}},
        {[] { VN_txt2dDialog(/*scope=*/0); },
         User::typed(texture_file_2d::PICTURE, writeSample("wood")),
         User::typed(texture_file_2d::NAME, "planks"),
         {texture_file_2d::SAVE},
         {texture_file_2d::READ},
         {texture_file_2d::CANCEL}},
        {[] { VN_txt3dDialog(/*scope=*/0, /*texture=*/nullptr, /*current=*/nullptr); },
         User::typed(solid_texture_3d::RED, "0.75"),
         User::typed(solid_texture_3d::NAME, "stone"),
         {solid_texture_3d::SAVE},
         {solid_texture_3d::LOAD},
         {solid_texture_3d::CANCEL}},
        {[] { vn_dialogParticle(&vn_particleStatus); },
         User::typed(particles::NUMBER, "99"),
         User::typed(particles::NAME, "snow"),
         {particles::SAVE},
         {particles::LOAD},
         {particles::CANCEL},
         std::deque<User::Action>(3, {database_browser::ROWS, 1})}, // starts at the list of databases
    };
    // The names bind by position, and five of them share one type, so a changed order of the
    // members would still compile but play the wrong actions.
    for (const auto &[edit, change, name, save, load, cancel, choose] : cases) {
        // One inner list answers one dialog: the editor up to its save button, then the save
        // dialog, then the editor again, which is left by cancel.
        user.dialogs = {{change, name, save}, {{save::SAVE}}, {cancel}};
        edit();
        user.dialogs = {{load}, choose, {cancel}};
        edit();
    }
}

TEST_F(DialogFiles, OfSetupsBringTheSettingsBack)
{
    const float saved = VN_glbIncrem[0][0];
    user.dialogs = {{User::typed(database_browser::NAME, "mine"), {database_browser::OK}},
                    {{database_browser::ROWS, 1}, {database_browser::OK}}};
    ASSERT_EQ(1, VN_setupFileSave());
    // Must differ from the saved value, so that only loading the file can make the last comparison
    // succeed.
    VN_glbIncrem[0][0] = 7;
    EXPECT_EQ(1, VN_setupFileLoad());
    EXPECT_FLOAT_EQ(saved, VN_glbIncrem[0][0]);
}
