/*
 * Checks the structure of a VN_GrafList: how models and cameras are wrapped in nodes, how nodes
 * are found, renamed, unlinked and given new data, and how the table VN_grafLists hands out
 * numbers. A hierarchy becomes a run of nodes with the father before his sons. List gives each
 * test a list of its own; when the test ends, VN_graflistFault looks through it before it is
 * emptied and the models are disposed of.
 */
#include "core/model/graflist.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <vector>

#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/matter/camera.h"
#include "core/model/model.h"
#include "core/model/named_selection.h"
#include "core/system/thread.h"

namespace
{

struct List : testing::Test {
    int index = VN_grafListAdd();
    VN_GrafList *list = &VN_grafLists[index];
    std::vector<__VN_Model *> models;

    List()
    {
        list->multiSelect = 1;
        // Lets models keep their names as given, since the tests compare them.
        VN_uniqueNameFlag = 0;
    }
    ~List() override
    {
        VN_uniqueNameFlag = 1;
        // Has to run before the list is cleared, so that it sees what the test left behind.
        EXPECT_STREQ(VN_graflistFault(list), nullptr);
        VN_graflistClear(list);
        for (__VN_Model *model : models)
            VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    }

    // root -- left -- leaf
    //     \-- right
    __VN_Model *hierarchy()
    {
        __VN_Model *root = VN_modelAllocate("root"), *left = VN_modelAllocate("left");
        VN_modelCreateParentship(root, left);
        VN_modelCreateParentship(left, VN_modelAllocate("leaf"));
        VN_modelCreateParentship(root, VN_modelAllocate("right"));
        // Only the root is noted, since disposing of it disposes of the models below as well.
        models.push_back(root);
        return root;
    }
};

} // namespace

TEST_F(List, WrapsAHierarchyInItsOwnOrder)
{
    __VN_Model *root = hierarchy(), *alone = VN_modelAllocate("alone");
    models.push_back(alone);
    __VN_GrafNode *first = VN_graflistAddData(list, root, VN_GRAF_MODEL, VN_ADD_SELECTED);
    __VN_GrafNode *last = VN_graflistAddData(list, alone, VN_GRAF_MODEL, VN_ADD_UNSELECTED);

    const struct {
        const char *name;
        VN_GrafType type;
        // Counts all models below, not just the sons: root has left, leaf and right, so 3.
        int below;
        VN_SelectState selected;
    } expected[] = {{"alone", VN_GRAF_MODEL, 0, VN_SELECTED_NOT},
                    {"root", VN_GRAF_MODEL, 3, VN_SELECTED_HEAD},
                    {"left", VN_GRAF_SUBMODEL, 1, VN_SELECTED_MEMBER},
                    {"leaf", VN_GRAF_SUBMODEL, 0, VN_SELECTED_MEMBER},
                    {"right", VN_GRAF_SUBMODEL, 0, VN_SELECTED_MEMBER}};
    EXPECT_EQ(list->first, last); // new objects are put in front
    // nullptr asks for the first node. Each call moves node on, and false after the fifth tells
    // that the list has ended.
    __VN_GrafNode *node = nullptr;
    for (const auto &entry : expected) {
        ASSERT_TRUE(VN_nextGrafnode(list, &node));
        EXPECT_STREQ(VN_grafnodeGetName(node), entry.name);
        EXPECT_EQ(node->type, entry.type) << entry.name;
        EXPECT_EQ(node->nbSub, entry.below) << entry.name;
        EXPECT_EQ(node->selected, entry.selected) << entry.name;
        EXPECT_EQ(node->display, VN_SHOW_VISIBLE);
    }
    EXPECT_FALSE(VN_nextGrafnode(list, &node));

    // The node of leaf has the type VN_GRAF_SUBMODEL, yet a search for VN_GRAF_MODEL finds it.
    // Further down, root is found as a submodel in the same way.
    __VN_GrafNode *leaf = VN_findGlData(list, root->son->son, VN_GRAF_MODEL);
    EXPECT_EQ(vn_graflistFindParent(leaf), VN_findGlData(list, root->son, VN_GRAF_ANY));
    EXPECT_EQ(VN_graflistFindRoot(leaf), first);
    EXPECT_EQ(vn_graflistFindParent(first), nullptr);
}

TEST_F(List, FindsTheFirstNodeOfAnObject)
{
    VN_Camera camera = {};
    char name[] = "eye";
    camera.name = name;
    __VN_Model *root = hierarchy();
    VN_graflistAddData(list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // A camera gets two nodes with the same data: the one for its interest comes first and is
    // returned, the camera's own follows.
    __VN_GrafNode *interest = VN_graflistAddData(list, &camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);

    EXPECT_EQ(interest->type, VN_GRAF_CAMERA_INTEREST);
    EXPECT_EQ(VN_findGlData(list, &camera, VN_GRAF_ANY), interest);
    EXPECT_EQ(VN_findGlData(list, &camera, VN_GRAF_CAMERA), interest->next);
    EXPECT_EQ(VN_findGlData(list, &camera, VN_GRAF_MODEL), nullptr);
    EXPECT_EQ(VN_findGlData(list, root, VN_GRAF_SUBMODEL)->data, root);
    EXPECT_EQ(VN_findGlData(list, nullptr, VN_GRAF_MODEL), nullptr);
    EXPECT_EQ(VN_findGlData(nullptr, root, VN_GRAF_ANY), nullptr);

    // Cameras can be renamed, their interests can't. The string passed is freed in both cases.
    camera.name = strdup("eye");
    VN_grafnodeChangeName(interest, strdup("point"));
    EXPECT_STREQ(VN_grafnodeGetName(interest), "eye");
    // Both nodes take their name from the one camera, so renaming it through its own node shows in
    // the interest too.
    VN_grafnodeChangeName(interest->next, strdup("lens"));
    EXPECT_STREQ(VN_grafnodeGetName(interest), "lens");
    free(camera.name);
}

TEST_F(List, ForgetsWhatLeavesIt)
{
    __VN_Model *a = VN_modelAllocate("a"), *b = VN_modelAllocate("b"), *c = VN_modelAllocate("c");
    models = {a, b, c};
    // Added from the last to the first, as each goes in front: the list runs a, b, c.
    __VN_GrafNode *nodeC = VN_graflistAddData(list, c, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_GrafNode *nodeB = VN_graflistAddData(list, b, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_GrafNode *nodeA = VN_graflistAddData(list, a, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    list->lastSelected = nodeB;

    // This only unlinks the node and clears lastSelected if it pointed there. The node stays
    // allocated, and the caller frees it.
    VN_graflistRemoveGrafnode(list, nodeB);
    EXPECT_EQ(nodeA->next, nodeC);
    EXPECT_EQ(nodeC->prev, nodeA);
    EXPECT_EQ(nodeB->next, nodeC); // a loop over the list can still go on from here
    EXPECT_EQ(list->lastSelected, nullptr);
    EXPECT_EQ(VN_findGlData(list, b, VN_GRAF_ANY), nullptr);

    // nodeB still points to nodeC, so unlinking it again by its links alone could overwrite
    // nodeC->prev.
    VN_graflistRemoveGrafnode(list, nodeB); // already unlinked: no effect
    EXPECT_EQ(nodeC->prev, nodeA);
    free(nodeB);

    VN_graflistRemoveGrafnode(list, nodeA);
    EXPECT_EQ(list->first, nodeC);
    free(nodeA);
}

TEST_F(List, FollowsANodeToItsNewData)
{
    VN_NamedSelection before = {}, after = {};
    __VN_GrafNode *node = VN_graflistAddData(list, &before, VN_GRAF_SELECTION, VN_ADD_UNSELECTED);
    // Nodes are looked up by the address of their data: the new address must now lead to the node
    // and the old one to nothing.
    VN_grafnodeSetData(list, node, &after);
    EXPECT_EQ(VN_findGlData(list, &after, VN_GRAF_ANY), node);
    EXPECT_EQ(VN_findGlData(list, &before, VN_GRAF_ANY), nullptr);
}

TEST_F(List, LeavesNoElementWithAFreedNode)
{
    const int number = VN_elemdictAdd();
    VN_ElemDict *dict = VN_elemDicts[number];
    const int chapter = VN_elemdictAddList(dict, "MODELS");
    __VN_Model *model = hierarchy();
    __VN_GrafNode *node = VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    const int element =
        VN_elemdictAddElem(dict, chapter, VN_dbListNodeAllocate(), model, node, /*sceneId=*/0, /*dscId=*/0);

    // The element outlives the node. Its grafNode must become null, while its data stays, since
    // clearing the list does not dispose of the model.
    VN_graflistClear(list);
    EXPECT_EQ(VN_elemdictGetElem(dict, chapter, element)->grafNode, nullptr);
    EXPECT_EQ(VN_elemdictGetElem(dict, chapter, element)->data, model);
}

TEST(ListTable, KeepsListsInPlaceAndNeverReusesANumber)
{
    const int first = VN_grafListAdd();
    VN_GrafList *address = &VN_grafLists[first];
    for (int i = 0; i < 100; ++i)
        VN_grafListAdd();
    EXPECT_EQ(&VN_grafLists[first], address); // views and scenes keep this pointer

    ASSERT_NE(VN_procData, nullptr);
    const int current = VN_procData->grafIndex;
    // The current list can't be removed, so the result is 0 until grafIndex names another one.
    // Removing a number twice gives 1 both times; numbers outside the table, such as -1 or
    // VN_nbGrafLists, give 0.
    VN_procData->grafIndex = first;
    EXPECT_EQ(VN_grafListRemove(first), 0);
    VN_procData->grafIndex = first + 1;
    EXPECT_EQ(VN_grafListRemove(first), 1);
    EXPECT_EQ(VN_grafListRemove(first), 1);
    EXPECT_EQ(VN_grafListRemove(VN_nbGrafLists), 0);
    EXPECT_EQ(VN_grafListRemove(-1), 0);
    VN_procData->grafIndex = current;

    EXPECT_FALSE(VN_grafListExists(first));
    EXPECT_TRUE(VN_grafListExists(first + 1));
    // The last number given above was first + 100. The new one lies beyond it although first has
    // become free, so an old number does not come to mean a new list.
    EXPECT_GT(VN_grafListAdd(), first + 100);
}
