/*
 * Checks operations that run over a whole VN_GrafList: showing, ghosting and hiding, counting the
 * selected, leaving multiple selection and showing models as boxes. Nodes are set up from a string
 * with a pair of digits for each; fill() builds the list from it and states() reads it back for
 * comparison. The first digit is the display state (0 hidden, 1 ghosted, 2 visible), the second
 * the selection state (0 none, 1 single node, 2 member, 3 head).
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "core/model/graflist.h"
#include "core/model/model.h"

namespace
{

struct States : testing::Test {
    int index = VN_grafListAdd();
    VN_GrafList *list = &VN_grafLists[index];
    // Owned by the fixture. Each fill() appends here, so models[i] matches nodes[i] only after a
    // single fill().
    std::vector<__VN_Model *> models;
    std::vector<__VN_GrafNode *> nodes;

    // Fills the list with lone models. Each has two digits: its display state and its selection state.
    void fill(const std::string &states)
    {
        VN_graflistClear(list);
        nodes.clear();
        // A pair and the space after it take three characters: in "00 01 12" the pairs start at 0,
        // 3 and 6.
        for (size_t i = 0; i < states.size(); i += 3) {
            models.push_back(VN_modelAllocate("m"));
            nodes.push_back(VN_graflistAddData(list, models.back(), VN_GRAF_MODEL, VN_ADD_UNSELECTED));
            // Written straight into the node, so that a member without a head, as in 22, can be
            // set up too.
            nodes.back()->display = states[i] - '0';
            nodes.back()->selected = VN_SelectState(states[i + 1] - '0');
        }
    }
    std::string states() const
    {
        std::string text;
        for (const __VN_GrafNode *node : nodes)
            text +=
                (text.empty() ? "" : " ") + std::to_string(node->display) + std::to_string(node->selected);
        return text;
    }

    ~States() override
    {
        VN_graflistClear(list);
        for (__VN_Model *model : models)
            VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    }
};

} // namespace

TEST_F(States, ChangeForTheNodesThatAnOperationMeans)
{
    // Each row gives the states after one operation on the same start. Ghosting the unselected,
    // for example, turns the visible 20 into 10 and leaves the hidden 00, while hiding the
    // unselected turns both 10 and 20 into 00 and spares 12 and 23.
    const struct {
        void (*operation)(VN_GrafList *);
        const char *name, *after;
    } operations[] = {
        {graflistAllVisible, "all visible", "20 21 22 20 23 20"},
        {VN_graflistUnghostAll, "unghost", "00 01 22 20 23 20"},
        {VN_graflistToggleGhostSelection, "toggle ghosts", "00 01 22 10 13 20"},
        {VN_graflistGhostUnselected, "ghost unselected", "00 01 12 10 23 10"},
        {VN_graflistGhostHidden, "ghost hidden", "10 11 12 10 23 20"},
        {VN_unhideGlAll, "unhide", "20 21 12 10 23 20"},
        {VN_hideGlUnselected, "hide unselected", "00 01 12 00 23 00"},
        {VN_hideGlGhosted, "hide ghosted", "00 00 02 00 20 20"}, // also unselects everything
        {[](VN_GrafList *l) { VN_toggleHideGlSelected(l, /*keepSelection=*/1); }, "toggle",
         "00 21 02 10 03 20"},
        {[](VN_GrafList *l) { VN_toggleHideGlSelected(l, /*keepSelection=*/0); }, "toggle and unselect",
         "00 21 02 10 00 20"},
    };
    for (const auto &entry : operations) {
        fill("00 01 12 10 23 20");
        entry.operation(list);
        EXPECT_EQ(states(), entry.after) << entry.name;
        // Nothing is compared here: the operation just has to return when there is no list.
        entry.operation(nullptr);
    }
}

TEST_F(States, SelectedNodesAreCounted)
{
    fill("20 21 22 03 20");
    __VN_GrafNode *node = nullptr;
    // Heads and single nodes count, members do not: 21 and 03 make 2. node gets the first of them
    // met in the list.
    EXPECT_EQ(VN_graflistCountSelected(list, &node), 2);
    EXPECT_EQ(node, nodes[3]); // new nodes are put in front
    // This count takes the member 22 as well, hence 3, and node gets the last one met instead of
    // the first.
    EXPECT_EQ(VN_graflistTypeCount(list, VN_GRAF_ANY, VN_GRAF_ANY, &node), 3);
    EXPECT_EQ(node, nodes[1]);
    EXPECT_EQ(VN_graflistTypeCount(list, VN_GRAF_CAMERA, VN_GRAF_MODEL, nullptr), 3);
    // VN_GRAF_ANY in second place does not widen the first type. Without a match node is set to
    // nullptr.
    EXPECT_EQ(VN_graflistTypeCount(list, VN_GRAF_CAMERA, VN_GRAF_ANY, &node), 0);
    EXPECT_EQ(node, nullptr);
    EXPECT_FALSE(VN_grafNodeIsSelected(nullptr));

    // Two hierarchies, one with a selected member
    __VN_Model *root = VN_modelAllocate("root");
    VN_modelCreateParentship(root, VN_modelAllocate("son"));
    models.push_back(root);
    // The returned node is root's, and the next one is its son's. With the three lone nodes
    // selected above, this hierarchy makes 4.
    VN_graflistAddData(list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED)->next->selected = VN_SELECTED_NODE;
    EXPECT_EQ(VN_graflistCountSelHierarchies(list), 4);
}

TEST_F(States, SingleSelectionKeepsALoneNode)
{
    list->multiSelect = 1;
    fill("20 21 20");
    VN_graflistSetMultiSelection(list, /*on=*/0);
    EXPECT_EQ(states(), "20 21 20");
    EXPECT_EQ(list->lastSelected, nodes[1]);

    list->multiSelect = 1;
    fill("21 21 20");
    VN_graflistSetMultiSelection(list, /*on=*/0);
    EXPECT_EQ(states(), "20 20 20");
    EXPECT_EQ(list->lastSelected, nullptr);
}

TEST_F(States, ModelsAreBoxedOnceOrByTurns)
{
    fill("20 21 22");
    models[1]->bboxDisp = 1;
    // Each selected model flips its own flag: models[1] goes from 1 to 0 and models[2], a member,
    // from 0 to 1.
    VN_toggleBoundGlSelected(list);
    EXPECT_EQ(models[0]->bboxDisp, 0);
    EXPECT_EQ(models[1]->bboxDisp, 0);
    EXPECT_EQ(models[2]->bboxDisp, 1);

    models[2]->changed = 0;
    VN_boundGlAll(list);
    EXPECT_EQ(models[0]->bboxDisp, 1);
    EXPECT_EQ(models[2]->changed, 0u); // it was shown as a box already
    VN_unboundGlAll(list);
    for (const __VN_Model *model : models)
        EXPECT_EQ(model->bboxDisp, 0);
}
