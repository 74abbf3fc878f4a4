/*
 * Checks the undo history: how many steps it keeps, what makes a step, and what undo and redo
 * bring back. History fills the scene with seven models, which tests delete one by one or change
 * between vn_historyBeginCommand and vn_historyEndCommand. A deleted model is held by the history
 * until its step is dropped, which frees it. The limit of steps, the switch for the history and
 * several of the values changed here are global, so they are put back afterwards.
 */
#include "core/model/history.h"

#include "core/database/playctrl.h"
#include "core/kinematics/particle.h"
#include "core/matter/render/rencontrol.h"
#include "tests/database/current_scene.h"
#include "tests/one_command.h"

namespace
{

// Deletes the models "a" to "g" one after the other. The names of their elements show what the history still holds
// ("(a)") and what it has freed ("-").
struct History : CurrentScene {
    void SetUp() override
    {
        CurrentScene::SetUp();
        VN_uniqueNameFlag = 0;
        for (const char *name : {"a", "b", "c", "d", "e", "f", "g"})
            nodes.push_back(
                VN_graflistAddData(list, VN_modelAllocate(name), VN_GRAF_MODEL, VN_ADD_UNSELECTED));
    }
    void TearDown() override
    {
        // Frees the deleted models that the history still holds. Those left in the list are then
        // handed to models, which has to happen before CurrentScene::TearDown.
        VN_historyDispose();
        VN_historySetActive(1);
        vn_historySetLevels(50);
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            models.push_back(vn_modelOf(node));
        CurrentScene::TearDown();
        VN_uniqueNameFlag = 1;
    }
    void remove(int first, int last)
    {
        for (int i = first; i <= last; ++i)
            VN_graflistDeleteGrafnode(list, nodes[i]);
    }

    // Holds a to g at 0 to 6. A deleted object comes back from undo as a new node, so an entry may
    // not be used after its removal.
    std::vector<__VN_GrafNode *> nodes;
};

} // namespace

TEST_F(History, KeepsTheNewestSteps)
{
    vn_historySetLevels(5);
    remove(/*first=*/0, 4);
    EXPECT_EQ(names(VN_CHAP_MODELS), "(a) (b) (c) (d) (e) f g");
    // Seven steps with room for five: the two oldest are dropped, and a and b are freed with them.
    remove(5, 6);
    EXPECT_EQ(names(VN_CHAP_MODELS), "- - (c) (d) (e) (f) (g)");
    VN_historyDispose();
    EXPECT_EQ(names(VN_CHAP_MODELS), "- - - - - - -");
}

// Also if only the comparison finds what a command has changed. A command that changes nothing costs no step.
TEST_F(History, KeepsTheNewestCommands)
{
    vn_historySetLevels(5);
    const int last = VN_frameEnd;
    for (int i = 0; i < 7; ++i) {
        // Lives until the end of the loop body, so the change of VN_frameEnd falls within it and
        // each pass is a command of its own.
        const OneCommand command;
        ++VN_frameEnd;
    }
    EXPECT_EQ(vn_historySteps(), 5);
    inOneCommand([&] {
        VN_modelSaveHistoryTransform(nodes[0], VN_SONS_FOLLOW, VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
    });
    EXPECT_EQ(vn_historySteps(), 5);
    VN_frameEnd = last;
}

TEST_F(History, CountsAGroupAsOneStep)
{
    EXPECT_EQ(VN_historyOpenCluster(), 1);
    // Groups don't nest: the second open returns 0 and adds no level, so a single close ends the
    // group and a further one returns 0.
    EXPECT_EQ(VN_historyOpenCluster(), 0);
    remove(/*first=*/0, 2);
    EXPECT_EQ(VN_historyCloseCluster(), 1);
    EXPECT_EQ(VN_historyCloseCluster(), 0);
    remove(3, 6);
    EXPECT_EQ(names(VN_CHAP_MODELS), "(a) (b) (c) (d) (e) (f) (g)");
}

TEST_F(History, HoldsNothingWhileItIsOff)
{
    VN_historySetActive(0);
    // With no step to hold them, the deleted models are freed at once.
    remove(/*first=*/0, /*last=*/1);
    EXPECT_EQ(names(VN_CHAP_MODELS), "- - c d e f g");
}

// All that one command of the user does is one undo step. A command that changes nothing makes no step, so what was
// undone can still be redone.
TEST_F(History, KeepsWhatACommandDid)
{
    ASSERT_TRUE(vn_historyBeginCommand("Get, Cube"));
    // A command can't begin inside another. The outer one stays open, and what follows still
    // belongs to it.
    EXPECT_FALSE(vn_historyBeginCommand("inside"));
    VN_graflistAddData(list, VN_modelAllocate("new"), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_GrafNode *passing =
        VN_graflistAddData(list, VN_modelAllocate("passing"), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // Made and deleted within the same command, this model exists neither before nor after the
    // step. It is freed, and redo does not bring it back.
    VN_graflistDeleteGrafnode(list, passing);
    vn_historyEndCommand();
    EXPECT_EQ(names(VN_CHAP_MODELS), "a b c d e f g new -");
    EXPECT_EQ(vn_historySteps(), 1);
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(names(VN_CHAP_MODELS), "a b c d e f g (new) -");

    vn_historyBeginCommand("Info");
    VN_modelSaveHistoryTransform(nodes[0], VN_SONS_FOLLOW, VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
    vn_historyEndCommand();
    // Steps that have been undone don't count, and the only one was undone above.
    EXPECT_EQ(vn_historySteps(), 0);
    EXPECT_EQ(VN_historyUndoRedo(VN_REDO), 1);
    EXPECT_EQ(names(VN_CHAP_MODELS), "a b c d e f g new -");
}

TEST_F(History, LeavesWhatHasChangedBetweenCommands)
{
    const auto command = [] {
        vn_historyBeginCommand("Info");
        vn_historyEndCommand();
        return vn_historySteps();
    };
    EXPECT_EQ(0, command());
    vn_modelOf(nodes[0])->trans.x = 5;
    // The change of trans.x lies between two commands. The comparison must therefore start from
    // the state at vn_historyBeginCommand, not from the end of the command before.
    EXPECT_EQ(0, command());
}

TEST_F(History, KeepsTheAtmosphereThatACommandChanged)
{
    const VN_Fog before = VN_defaultControl.fog;
    vn_historyBeginCommand("Atmosphere, Fog");
    VN_defaultControl.fog.fodens = before.fodens + 0.25f;
    vn_historyEndCommand();
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    EXPECT_EQ(before.fodens, VN_defaultControl.fog.fodens);
    EXPECT_EQ(1, VN_historyUndoRedo(VN_REDO));
    EXPECT_EQ(before.fodens + 0.25f, VN_defaultControl.fog.fodens);
    VN_defaultControl.fog = before;
}

TEST_F(History, LeavesWhatWasTypedForParticles)
{
    VN_initParticle();
    const VN_ParticleStatus before = vn_particleStatus;
    vn_historyBeginCommand("Effect, Particles");
    vn_particleStatus.Number = 1234;
    ++vn_particleStatus.UseCount;
    vn_historyEndCommand();
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    // Undo takes back UseCount, yet the typed Number stays.
    EXPECT_EQ(1234, vn_particleStatus.Number);
    EXPECT_EQ(before.UseCount, vn_particleStatus.UseCount) << "the scene isn't saved with it";
    vn_particleStatus = before;
}

// Also for objects that were removed by the step and came back as new nodes
TEST_F(History, BringsBackWhatWasSelected)
{
    const auto selected = [this] {
        std::string all;
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            if (node->selected != VN_SELECTED_NOT)
                all += VN_grafnodeGetName(node);
        // A "?" shows that lastSelected is null, so the strings check this pointer along with the
        // states of the nodes.
        return all + (list->lastSelected ? "" : "?");
    };
    VN_selectGrafnode(list, nodes[0], VN_ONLY_NODE);
    vn_historyBeginCommand("Duplicate");
    VN_graflistAddData(list, VN_modelAllocate("new"), VN_GRAF_MODEL, VN_ADD_SELECTED);
    vn_historyEndCommand();
    EXPECT_EQ("new", selected());
    vn_historyBeginCommand("Delete");
    // New objects go in front, so the first node is the duplicate.
    VN_graflistDeleteGrafnode(list, list->first);
    vn_historyEndCommand();
    // Selected outside a command, d belongs to no step and appears in none of the results.
    VN_selectGrafnode(list, nodes[3], VN_ONLY_NODE);

    std::string seen;
    // 0 is undo and 1 is redo. The first undo returns to the state before the deletion (new), the
    // second to that before the duplicate (a). Redo then gives new again and, after the repeated
    // deletion, nothing selected.
    for (const int redo : {0, 0, 1, 1}) {
        ASSERT_EQ(1, VN_historyUndoRedo(redo));
        seen += selected() + " ";
    }
    EXPECT_EQ("new a new ? ", seen);
}
