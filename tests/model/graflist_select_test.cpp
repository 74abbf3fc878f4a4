/*
 * Checks which nodes of a VN_GrafList are selected after a node, a branch or a whole tree is
 * selected, unselected or toggled. Selection builds a small list, runs short step strings against
 * it and compares the states as one string of digits, in the order l, r, a, b, c. There 0 is
 * unselected, 1 a node selected alone, 3 the head of a selected branch and 2 a member below it.
 * Commands without a list parameter work on the list that VN_procData->grafIndex names, so the
 * tests of Selection that use them set this shared index and put it back.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include "core/database/settings.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/thread.h"
#include "tests/database/current_scene.h"
#include "tests/kinematics/chain_fixture.h"

// A list with a lone model "l" and a root "r", which has the sons "a" and "c"; "b" is the son of "a".
struct Selection : testing::Test {
    VN_GrafList *list = &VN_grafLists[VN_grafListAdd()];
    __VN_Model *lone = VN_modelAllocate("l"), *root = VN_modelAllocate("r");

    Selection()
    {
        // The sons are linked before root goes into the list, since adding a model also adds nodes
        // for the models below it. New objects go in front, so the list runs l, r, a, b, c.
        __VN_Model *a = VN_modelAllocate("a");
        VN_modelCreateParentship(root, a);
        VN_modelCreateParentship(a, VN_modelAllocate("b"));
        VN_modelCreateParentship(root, VN_modelAllocate("c"));
        VN_graflistAddData(list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_graflistAddData(list, lone, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    }
    ~Selection() override
    {
        // The nodes point to the models, so the list is emptied while these still exist. Disposing
        // of root takes a, b and c along.
        VN_graflistClear(list);
        VN_modelDispose(&lone, VN_WITHOUT_BROTHERS);
        VN_modelDispose(&root, VN_WITHOUT_BROTHERS);
    }

    __VN_GrafNode *node(char name)
    {
        __VN_GrafNode *result = list->first;
        while (result && !(vn_modelOf(result) && vn_modelOf(result)->name[0] == name))
            result = result->next;
        return result;
    }
    std::string selected()
    {
        std::string text;
        // Works only while all five models are in the list, as node() returns nullptr for a letter
        // it can't find.
        for (const char name : {'l', 'r', 'a', 'b', 'c'})
            text += std::to_string(node(name)->selected);
        return text;
    }
};

TEST_F(Selection, OfAllLeavesOutWhatNobodySees)
{
    // The fixture has just added its list, so it is the last one in the table.
    const int32_t former = std::exchange(VN_procData->grafIndex, int32_t(VN_grafLists.size()) - 1);
    node('b')->display = VN_SHOW_HIDDEN;
    VN_allSelect();
    EXPECT_EQ(selected(), "31101"); // some are hidden: each node is toggled alone
    VN_toggleSelect();
    EXPECT_EQ(selected(), "00000");
    // With nothing selected, toggling turns on the visible nodes one by one: l now gets 1 instead
    // of the 3 it had as a branch, and the hidden b stays 0.
    VN_toggleSelect();
    EXPECT_EQ(selected(), "11101");
    VN_procData->grafIndex = former;
}

TEST_F(Selection, ReachesAsFarAsItsModeSays)
{
    // Steps: a model's letter, then n (node), b (branch), t (tree) or - (unselect)
    const struct {
        // With multi at 0 a new selection replaces the former one. With each at 1 a branch
        // selection marks its nodes singly with 1, not as a head and its members.
        int multi, each;
        // For example, rb gives 03222, and a- then takes out a with its member b, which leaves
        // 03002. With each set, rb gives 01111 and a- removes a alone: 01011.
        const char *steps, *selected;
        // This is the picked node or, for t, the root of its tree (r for bt). It is null with
        // multi on and after an unselect.
        char last; // the last selected; 0: none
    } cases[] = {
        {0, 0, "ln", "10000", 'l'},
        {0, 0, "lnrn", "01000", 'r'},
        {0, 0, "lnab", "00320", 'a'},
        {0, 0, "lnbt", "03222", 'r'},
        {0, 0, "bnab", "00320", 'a'},
        {0, 0, "rblb", "30000", 'l'},
        {0, 0,
         "rb"
         "a-",
         "03002", 0},
        {1, 0, "lnab", "10320", 0},
        {1, 0, "lnrbr-", "10000", 0},
        {1, 1, "rb", "01111", 0},
        {1, 1, "rba-", "01011", 0},
    };
    for (const auto &c : cases) {
        VN_graflistUnselectAll(list);
        list->multiSelect = c.multi;
        VN_glbManip.multiNode = c.each;
        // Steps are pairs of characters; a string of odd length would make step jump over the
        // closing zero.
        for (const char *step = c.steps; *step; step += 2)
            if (step[1] == '-')
                VN_unselectGrafnode(list, node(*step));
            else
                VN_selectGrafnode(list, node(*step),
                                  step[1] == 'n'   ? VN_ONLY_NODE
                                  : step[1] == 'b' ? VN_WHOLE_BRANCH
                                                   : VN_WHOLE_TREE);
        // multiNode is global and would change how later tests select branches.
        VN_glbManip.multiNode = 0;
        EXPECT_EQ(selected(), c.selected) << c.steps;
        EXPECT_EQ(list->lastSelected, c.last ? node(c.last) : nullptr) << c.steps;
    }
}

TEST_F(Selection, OfAJointTakesItsWholeChain)
{
    const Chain chain({1, 1}, /*spatial=*/false);
    VN_graflistAddData(list, chain.root(), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // Neither part is the root, yet selecting the branch of either must make the root the head and
    // joint(0) a member. lastSelected still holds the part that was picked, not the head.
    for (__VN_Model *part : {chain.joint(1), chain.effector()}) {
        VN_graflistSelectData(list, part, VN_WHOLE_BRANCH);
        EXPECT_EQ(VN_stateGlData(list, chain.root()), VN_SELECTED_HEAD);
        EXPECT_EQ(VN_stateGlData(list, chain.joint(0)), VN_SELECTED_MEMBER);
        EXPECT_EQ(list->lastSelected->data, part);

        // This must clear the chain's head and members together; a count of 1 shows that none of
        // them stayed selected.
        VN_selectGrafnode(list, node('l'), VN_ONLY_NODE);
        EXPECT_EQ(VN_graflistTypeCount(list, VN_GRAF_ANY, VN_GRAF_ANY, nullptr), 1);
    }
    // chain is a local and goes before the fixture's destructor runs, so that destructor would
    // come too late to remove its nodes.
    VN_graflistClear(list); // while the chain still exists
    VN_graflistAddData(list, lone, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
}

// With multi off, a toggle in another mode changes the selection instead of clearing it: an gives
// 00100, ab then 00320, and only a second ab gives 00000.
TEST_F(Selection, TogglesWhatWasPicked)
{
    // Steps: a model's letter, then n (node), b (branch) or t (tree)
    const struct {
        int multi, each;
        // With multi on, toggling a part of a branch splits it: rb gives 03222, then bn takes b
        // out and leaves the others selected singly, 01101.
        const char *steps, *selected;
    } cases[] = {
        {0, 0, "an", "00100"},     {0, 0, "anan", "00000"}, {0, 0, "anab", "00320"},
        {0, 0, "anabab", "00000"}, {0, 0, "ct", "03222"},   {0, 0, "rbbb", "00030"}, // replaces the branch
        {0, 0, "rban", "00100"},   {0, 0, "rbrn", "01000"}, {1, 0, "rbbn", "01101"},
        {1, 0, "rbab", "01001"},   {1, 0, "lnct", "13222"}, {1, 1, "rbrb", "00000"},
    };
    for (const auto &c : cases) {
        VN_graflistUnselectAll(list);
        list->multiSelect = c.multi;
        VN_glbManip.multiNode = c.each;
        for (const char *step = c.steps; *step; step += 2)
            VN_toggleGrafnode(list, node(*step),
                              step[1] == 'n'   ? VN_ONLY_NODE
                              : step[1] == 'b' ? VN_WHOLE_BRANCH
                                               : VN_WHOLE_TREE);
        VN_glbManip.multiNode = 0;
        EXPECT_EQ(selected(), c.selected) << c.steps;
    }
}

// A point light has no tree: the nodes before it in the list must stay unselected.
TEST_F(Selection, OfAnAreaLightLeavesOthersAlone)
{
    light *source = VN_lightAllocate(VN_LIGHT_POINT);
    source->area = 1;
    __VN_GrafNode *lamp = VN_graflistAddData(list, source, VN_GRAF_POINT, VN_ADD_UNSELECTED);
    for (const VN_SelectMode mode : {VN_ONLY_NODE, VN_WHOLE_BRANCH, VN_WHOLE_TREE}) {
        VN_graflistUnselectAll(list);
        VN_toggleGrafnode(list, lamp, mode);
        EXPECT_TRUE(VN_grafNodeIsSelected(lamp)) << mode;
        EXPECT_EQ("00000", selected()) << mode;
    }
    // The light is disposed of next, so its node has to leave the list first.
    VN_graflistClear(list);
    VN_lightDispose(source);
}

TEST_F(Selection, CommandsTakeTheWholeScene)
{
    const int before = VN_procData->grafIndex;
    VN_procData->grafIndex = int(std::find_if(VN_grafLists.begin(), VN_grafLists.end(),
                                              [&](const VN_GrafList &each) { return &each == list; }) -
                                 VN_grafLists.begin());
    auto *material = VN_graflistAddData(list, &VN_defaultMaterial, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
    VN_selectGrafnode(list, node('l'), VN_ONLY_NODE);
    VN_toggleSelect();
    EXPECT_EQ(selected(), "01111");
    // l was off and is now taken as a branch (3), while r, a, b and c were already selected singly
    // and keep their 1.
    VN_allSelect();
    EXPECT_EQ(selected(), "31111");
    EXPECT_EQ(material->selected, VN_SELECTED_NOT); // materials aren't shown in views
    VN_clearSelection();
    EXPECT_EQ(selected(), "00000");

    // With a single selected node left, the next selection replaces it again.
    VN_selectGrafnode(list, node('a'), VN_ONLY_NODE);
    VN_graflistCheckMulti();
    EXPECT_EQ(list->multiSelect, 0);
    EXPECT_EQ(list->lastSelected, node('a'));
    EXPECT_EQ(VN_selectedString("Select Object"), std::string("Select Object"));
    VN_procData->grafIndex = before;
}

struct StatusText : CurrentScene {
};

// Each call reports what was selected since the call before: a single selection by name, with [Br]
// for a branch, but ring and disk together leave just the mode.
TEST_F(StatusText, NamesWhatWasSelectedSinceTheLastOne)
{
    const auto select = [&](const char *name, VN_SelectMode mode) {
        VN_selectGrafnode(list, VN_graflistAddData(list, newModel(name), VN_GRAF_MODEL, VN_ADD_UNSELECTED),
                          mode);
    };
    select("ball", VN_ONLY_NODE);
    EXPECT_STREQ(VN_selectedString("Select Object"), "Select Object: ball1");
    select("cube", VN_WHOLE_BRANCH);
    EXPECT_STREQ(VN_selectedString(nullptr), ": cube1[Br]");

    VN_graflistSetMultiSelection(list, /*on=*/1);
    select("cone", VN_ONLY_NODE);
    EXPECT_STREQ(VN_selectedString(nullptr), " Multi: cone1");
    select("ring", VN_ONLY_NODE);
    select("disk", VN_ONLY_NODE);
    EXPECT_STREQ(VN_selectedString(nullptr), " Multi");

    // The node is freed before its name was reported, so the text must do without it.
    select("gone", VN_ONLY_NODE);
    VN_graflistClear(list);
    EXPECT_STREQ(VN_selectedString(nullptr), " Multi");
}
