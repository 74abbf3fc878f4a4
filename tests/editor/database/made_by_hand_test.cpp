/*
 * Makes a cube through its dialog, bevels it, undoes and redoes the bevel, then saves, clears and
 * reloads the scene. The vertex count tells the states apart, and the bevelled one must come back
 * from the database.
 */
#include "core/geometry/mesh.h"
#include "core/model/history.h"
#include "dialogs/cube.h"
#include "dialogs/rounding.h"
#include "editor/geometry/model_command.h"
#include "editor/geometry/primitive_dialogs.h"
#include "tests/database/saved_scene.h"
#include "tests/editor/database/scripted_dialogs.h"

using namespace dialogs;

// Everything that a user makes with the menus must be saved, also after undo and redo.
class MadeByHand : public SavedScene
{
};

TEST_F(MadeByHand, ABevelledCubeIsSavedAndLoaded)
{
    // Looks the model up anew at each call, because the load puts another one in its place.
    const auto vertices = [&] { return static_cast<VN_Mesh *>(models.at(0)->definition)->nbVertices; };
    VN_historySetActive(1);
    {
        DatabaseUser person;
        // The input must be queued before the command that opens the dialog.
        person.dialogs = {{DialogUser::typedThen(cube::SIZE, "2", cube::OK)}};
        VN_dialogGetCube();
        takeModels();
        ASSERT_EQ(models.size(), 1u);
        person.dialogs = {{DialogUser::typedThen(rounding::AMOUNT, "0.3", rounding::OK)}};
        vn_bevelPerform();
        // Three faces meet at each of the 8 corners and the bevel separates them: 8 * 3 = 24.
        EXPECT_EQ(vertices(), 24);
        VN_historyUndoRedo(0);
        EXPECT_EQ(vertices(), 8);
        VN_historyUndoRedo(1);
        EXPECT_EQ(vertices(), 24);
        nameScene("hand");
        EXPECT_EQ(save(db), 1);
    }
    VN_historyDispose();
    VN_historySetActive(0);
    clearScene();
    EXPECT_EQ(load(db, "hand.1-0"), 1);
    ASSERT_EQ(models.size(), 1u);
    EXPECT_EQ(vertices(), 24);
    EXPECT_STREQ(models[0]->name, "cube1");
}
