#include "core/model/history.h"

#include "tests/database/current_scene.h"

namespace
{

// Models "a" to "g" that are deleted one after the other. Their elements tell what the history still holds: "(a)",
// and what it let go of: "-".
struct History : CurrentScene {
    void SetUp() override
    {
        CurrentScene::SetUp();
        VN_uniqueNameFlag = 0;
        for (const char *name : {"a", "b", "c", "d", "e", "f", "g"})
            nodes.push_back(VN_graflistAddData(list, VN_modelAllocate(name), VN_GRAF_MODEL, 0));
    }
    void TearDown() override
    {
        VN_historyDispose();
        VN_historySetActive(1);
        vn_historySetLevels(50);
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            models.push_back(static_cast<__VN_Model *>(node->data));
        CurrentScene::TearDown();
        VN_uniqueNameFlag = 1;
    }
    void remove(int first, int last)
    {
        for (int i = first; i <= last; ++i)
            VN_graflistDeleteGrafnode(list, nodes[i]);
    }

    std::vector<__VN_GrafNode *> nodes;
};

} // namespace

TEST_F(History, KeepsTheNewestSteps)
{
    vn_historySetLevels(5);
    remove(0, 4);
    EXPECT_EQ(names(VN_CHAP_MODELS), "(a) (b) (c) (d) (e) f g");
    remove(5, 6);
    EXPECT_EQ(names(VN_CHAP_MODELS), "- - (c) (d) (e) (f) (g)");
    VN_historyDispose();
    EXPECT_EQ(names(VN_CHAP_MODELS), "- - - - - - -");
}

TEST_F(History, CountsAGroupAsOneStep)
{
    EXPECT_EQ(VN_historyOpenCluster(), 1);
    EXPECT_EQ(VN_historyOpenCluster(), 0);
    remove(0, 2);
    EXPECT_EQ(VN_historyCloseCluster(), 1);
    EXPECT_EQ(VN_historyCloseCluster(), 0);
    remove(3, 6);
    EXPECT_EQ(names(VN_CHAP_MODELS), "(a) (b) (c) (d) (e) (f) (g)");
}

TEST_F(History, HoldsNothingWhileItIsOff)
{
    VN_historySetActive(0);
    remove(0, 1);
    EXPECT_EQ(names(VN_CHAP_MODELS), "- - c d e f g");
}
