// Effects work on scenes of their own while the user edits. The user's undo steps must be kept, and the effects must
// not add any.

#include <set>
#include <vector>

#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "sceneapi/scene.h"
#include "tests/sceneapi/scenes.h"

namespace
{

// Compares scenes by the names of their models. As the names form a set, their order in the scene
// doesn't matter, but models must have different names to be told apart.
struct UndoBesideScenes : Scenes {
    using Names = std::set<std::string>;

    void SetUp() override
    {
        Scenes::SetUp();
        QLN_sceneClear(&own); // removes objects left by other tests
        VN_historySetActive(1);
    }
    void TearDown() override
    {
        // History ends before the scene is emptied and before the base class takes the scenes
        // down, in the reverse order of SetUp().
        VN_historyDispose();
        VN_historySetActive(0);
        QLN_sceneClear(&own);
        Scenes::TearDown();
    }

    // The model belongs to no scene yet. The caller has to add it to one.
    static __VN_Model *cube(const char *name)
    {
        __VN_Model *model = VN_modelAllocate(name);
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {-1, -1, -1}));
        return model;
    }
    static void remove(const QLN_Scene &scene, __VN_Model *model)
    {
        // The list is looked up inside qln_inScene(), because vn_currentGrafList() depends on the
        // scene that is current at that moment.
        qln_inScene(&scene, [=] {
            VN_GrafList *list = vn_currentGrafList();
            VN_graflistDeleteNode(list, VN_findGlData(list, model, VN_GRAF_MODEL), /*deleteBranch=*/1);
            return 0;
        });
    }
    static Names modelsOf(const QLN_Scene &scene)
    {
        Names names;
        // Reads the list through the scene's own index, so no scene has to be made current. Nodes
        // without a model are skipped.
        for (__VN_GrafNode *node = VN_grafLists[scene.grafIndex].first; node; node = node->next)
            if (vn_modelOf(node))
                names.insert(VN_grafnodeGetName(node));
        return names;
    }

    // Does what effects do: makes objects, deletes some, clears the scene and destroys it.
    void workElsewhere(int round)
    {
        QLN_Scene scratch;
        ASSERT_EQ(0, QLN_sceneCreate(&scratch));
        __VN_Model *draft = cube("draft");
        add(scratch, draft);
        add(scratch, cube("kept"));
        remove(scratch, draft);
        EXPECT_EQ(modelsOf(scratch), Names{"kept"});
        // Odd rounds destroy an empty scene, even rounds one that still contains "kept".
        if (round % 2) {
            EXPECT_EQ(0, QLN_sceneClear(&scratch));
        }
        EXPECT_EQ(0, QLN_sceneDestroy(&scratch));
    }
};

} // namespace

TEST_F(UndoBesideScenes, KeepsTheUsersSteps)
{
    // states[0] is the scene before the first command, and states[i + 1] the scene after command
    // i.
    std::vector<Names> states = {modelsOf(own)};
    __VN_Model *made[4];
    // Even commands add a cube and a ball, odd ones delete the cube of the command before:
    // commands 4 and 5 both use made[2].
    for (int i = 0; i < 8; ++i) {
        // Effects can run within a command or between two commands.
        vn_historyBeginCommand(i % 2 ? "Delete" : "Get, Cube");
        if (i % 2) {
            remove(own, made[i / 2]);
        } else {
            add(own, made[i / 2] = cube(("cube" + std::to_string(i)).c_str()));
            add(own, cube(("ball" + std::to_string(i)).c_str()));
        }
        if (i < 4)
            workElsewhere(i);
        vn_historyEndCommand();
        workElsewhere(i);
        states.push_back(modelsOf(own));
    }
    EXPECT_EQ(states.back(), (Names{"ball0", "ball2", "ball4", "ball6"}));
    // Eight commands give eight steps, although some add two models and scratch scenes were
    // changed during and between them.
    ASSERT_EQ(vn_historySteps(), 8);

    // Undoes everything, redoes everything and undoes it again, with work on a scratch scene
    // before each step.
    for (const int redo : {0, 1, 0}) {
        for (int i = 0; i < 8; ++i) {
            workElsewhere(i);
            ASSERT_TRUE(VN_historyUndoRedo(redo));
            EXPECT_STREQ(vn_sceneFault(), nullptr);
            // The first undo leads to states[7] and the eighth to states[0]. The first redo leads
            // to states[1].
            EXPECT_EQ(modelsOf(own), states[size_t(redo ? i + 1 : 7 - i)]);
        }
        // A ninth step in the same direction must report that nothing is left.
        EXPECT_FALSE(VN_historyUndoRedo(redo));
    }
}

// Other scenes have nothing to undo. Destroying a scene removes its undo steps.
TEST_F(UndoBesideScenes, EndsWithItsScene)
{
    // The step is recorded while `other` is current, so it belongs to that scene.
    ASSERT_EQ(0, QLN_sceneSetCurrent(&other));
    vn_historyBeginCommand("Get, Cube");
    add(other, cube("cube"));
    vn_historyEndCommand();
    EXPECT_EQ(vn_historySteps(), 1);

    ASSERT_EQ(0, QLN_sceneSetCurrent(&own));
    // One step exists, but not for the scene that is now current. The undo must fail and leave the
    // cube in `other`.
    EXPECT_FALSE(VN_historyUndoRedo(VN_UNDO));
    EXPECT_EQ(modelsOf(other), Names{"cube"});
    EXPECT_EQ(0, QLN_sceneDestroy(&other));
    EXPECT_EQ(vn_historySteps(), 0);
    // Removing the steps of a destroyed scene must leave the history usable for the remaining one.
    vn_historyBeginCommand("Get, Cube");
    add(own, cube("cube"));
    vn_historyEndCommand();
    EXPECT_TRUE(VN_historyUndoRedo(VN_UNDO));
    EXPECT_EQ(modelsOf(own), Names{});
}
