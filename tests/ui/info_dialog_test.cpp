/*
 * Plays scripted users against the dialog that shows and edits a model, which each test first puts
 * into the list of the current scene. A PresentUser answers the dialogs in order and keeps the
 * texts they showed, so that the tests can check both what was displayed and what was left in the
 * model.
 */
#include "core/editors/info_dialog.h"

#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/model/history.h"
#include "tests/database/current_scene.h"
#include "tests/dialog_user.h"

namespace
{

struct InfoDialog : CurrentScene {
    void SetUp() override
    {
        CurrentScene::SetUp();
        // Process-wide, so TearDown sets it to 1 again for other tests.
        VN_uniqueNameFlag = 0;
    }
    void TearDown() override
    {
        VN_uniqueNameFlag = 1;
        VN_historyDispose();
        CurrentScene::TearDown();
    }
    __VN_GrafNode *show(__VN_Model *model)
    {
        VN_graflistAddData(list, model, VN_GRAF_MODEL, 0);
        return VN_findGlData(list, model, VN_GRAF_MODEL);
    }
};

TEST_F(InfoDialog, RenamesOnlyToAFreeName)
{
    enum { OK = 1, CANCEL, PARENT = 4, CHILD = 6, CHANGES, NAME = 16, KIND = 18 };
    __VN_Model *model = newModel("first");
    newModel("below", model);
    __VN_GrafNode *node = show(model);
    model->changed = VN_CHANGED_AT_START;

    PresentUser user;
    // The name "below" is taken by the child, so OK doesn't end the first dialog and CANCEL has to
    // follow.
    user.dialogs = {{{OK, -1, "below", NAME}, {CANCEL}}, {{OK, -1, "free", NAME}}};
    VN_dialogGrafNodeInfo(node);
    EXPECT_STREQ(model->name, "first");
    ASSERT_GE(user.seen.size(), 2u);
    EXPECT_EQ(user.seen[0][PARENT], "nil");
    EXPECT_EQ(user.seen[0][CHILD], "below");
    EXPECT_EQ(user.seen[0][CHANGES], "SRTGH    ");
    EXPECT_EQ(user.seen[0][KIND], "Standard");
    EXPECT_NE(user.seen.back()[NAME], "below") << "a name that would do is offered";
    VN_dialogGrafNodeInfo(node);
    EXPECT_STREQ(model->name, "free");
}

TEST_F(InfoDialog, ChangesNormalsAndMatteOfAMeshUnlessCancelled)
{
    enum { OK = 1, CANCEL, VOLUME = 18, CLOSED = 20, AVERAGED = 34, ANGLE, MATTE = 40, HOLD_OUT };
    __VN_Model *model = newModel("cube");
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {-1, -1, -1}));
    __VN_GrafNode *node = show(model);
    auto *mesh = static_cast<VN_Mesh *>(model->data[0]);
    mesh->flags = 0x2 | 0x4;

    PresentUser user;
    user.dialogs = {{{AVERAGED}, {HOLD_OUT}, {CANCEL}},
                    {{AVERAGED}, {HOLD_OUT, -1, "0.25", MATTE}, {OK, -1, "100", ANGLE}}};
    VN_dialogGrafNodeInfo(node);
    EXPECT_EQ(mesh->flags & 0xe, 0x6);
    EXPECT_EQ(model->matteMode, 0);
    EXPECT_EQ(user.seen[0][CLOSED], "Yes");
    // The edges run from -1 to 1, so the volume is 2 * 2 * 2 = 8, whatever its sign.
    EXPECT_FLOAT_EQ(std::abs(std::stof(user.seen[0][VOLUME])), 8);

    VN_dialogGrafNodeInfo(node);
    mesh = static_cast<VN_Mesh *>(model->data[0]);
    // From 0x6, accepting drops 0x2, sets 0x8 and keeps 0x4, which gives 0xc.
    EXPECT_EQ(mesh->flags & 0xe, 0xc);
    EXPECT_FLOAT_EQ(mesh->creaseAngle, 100);
    // An averaged corner normal has three equal parts, so the square of one is 1/3; a flat face
    // would give 0 or 1.
    EXPECT_NEAR(mesh->polygons[0].nodes[0].normal.x * mesh->polygons[0].nodes[0].normal.x, 1 / 3.0, 1e-3)
        << "its edges are round now";
    EXPECT_EQ(model->matteMode, 1);
    EXPECT_FLOAT_EQ(model->matte, 0.25f);
}

} // namespace
