/*
 * Checks the hierarchy of models: linking, walking, searching, cutting, renaming and disposing.
 * Models are joined by their father, son and brother pointers, where son is the first son and
 * brother the next in the row. Tree builds one fixed hierarchy, and below() writes the names met
 * on a depth-first walk, so one string shows both structure and order. The last tests also put the
 * tree in a list, which is emptied before the models are disposed of.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/thread.h"

namespace
{

// A tree of models named "a", "ab", "abc": each name is its father's and a letter.
//   a -- ab -- abc
//    \     \-- abd
//     \- ae -- aef
struct Tree : testing::Test {
    // Holds the models without a father; the destructor reaches all others through them. It must
    // be declared before the models, because members are initialized in this order and add()
    // already writes to it.
    std::vector<__VN_Model *> roots;

    __VN_Model *add(const char *name, __VN_Model *father = nullptr)
    {
        __VN_Model *model = VN_modelAllocate(name);
        if (father)
            EXPECT_EQ(VN_modelCreateParentship(father, model), 1);
        else
            roots.push_back(model);
        return model;
    }

    __VN_Model *a = add("a");
    __VN_Model *ab = add("ab", a), *abc = add("abc", ab), *abd = add("abd", ab);
    __VN_Model *ae = add("ae", a), *aef = add("aef", ae);

    ~Tree() override
    {
        // VN_modelDispose sets the pointer it gets to null, here just the loop's copy.
        for (__VN_Model *root : roots)
            VN_modelDispose(&root, VN_WITHOUT_BROTHERS);
    }

    static std::string below(__VN_Model *root)
    {
        std::string names;
        // nullptr asks for the first son. The walk leaves out root itself and its brothers.
        for (__VN_Model *son = VN_modelNextSon(root, nullptr); son; son = VN_modelNextSon(root, son))
            names += son->name + std::string(" ");
        return names;
    }
};

} // namespace

TEST(Model, StartsAsItsOwnRootWithItsDefaults)
{
    const int before = vn_modelCounter;
    __VN_Model *named = VN_modelAllocate("wheel"), *plain = VN_modelAllocate(nullptr);

    EXPECT_STREQ(named->name, "wheel");
    // Both calls raise the counter, the named one too, so plain gets before + 2. The number is cut
    // to 16 bits without a sign, so obj0 follows obj65535.
    EXPECT_EQ(plain->name, "obj" + std::to_string(uint16_t(before + 2)));
    EXPECT_EQ(plain->latdep, plain);
    EXPECT_EQ(plain->elem, -1);
    EXPECT_EQ(plain->changed, uint32_t(VN_CHANGED_AT_START));
    EXPECT_EQ(plain->changedHw, uint32_t(VN_CHANGED_AT_START));
    EXPECT_EQ(plain->renderFlags, VN_SEEN_BY_ALL);
    EXPECT_EQ(plain->matte, 1.0f);
    EXPECT_EQ(plain->gmat[3][3], 1.0f);
    EXPECT_EQ(plain->gscl.y, 1.0f);

    VN_modelDispose(&named, VN_WITHOUT_BROTHERS);
    VN_modelDispose(&plain, VN_WITHOUT_BROTHERS);
    EXPECT_EQ(named, nullptr);
}

TEST(Model, NumbersBeyondSixteenBitsLeaveNoSignInNames)
{
    const int before = vn_modelCounter;
    // The next number, 32768, is the first that would turn negative in 16 bits with a sign.
    vn_modelCounter = 32767;
    __VN_Model *model = VN_modelAllocate(nullptr);

    EXPECT_STREQ(model->name, "obj32768"); // a "-" would end a prefix

    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    vn_modelCounter = before;
}

TEST_F(Tree, IsWalkedDepthFirst)
{
    __VN_Model *next = add("g");
    a->brother = next; // roots of a scene may be chained

    EXPECT_EQ(below(a), "ab abc abd ae aef ");
    EXPECT_EQ(below(ab), "abc abd ");
    EXPECT_EQ(below(aef), "");
    EXPECT_EQ(VN_modelNbSubModels(a), 5);
    // abd has neither son nor brother, so the walk climbs to ab and takes its brother ae. From aef
    // it climbs up to a and goes on to the next root, g, which VN_modelNextSon does not do.
    EXPECT_EQ(VN_modelNextNode(abd), ae);
    EXPECT_EQ(VN_modelNextNode(aef), next);
    EXPECT_EQ(VN_modelNextNode(next), nullptr);
    EXPECT_EQ(VN_modelNodeFindByName(a, "g"), next);
    EXPECT_EQ(VN_modelNodeFindByName(ab, "a"), nullptr);
    EXPECT_EQ(VN_modelNodeFindByName(ab, "ab"), ab);

    a->brother = nullptr;
}

TEST_F(Tree, RefusesCirclesAndSecondFathers)
{
    // The father comes first in the call. The first two would close a circle; the third fails
    // since abc already has ab as its father.
    EXPECT_EQ(VN_modelCreateParentship(aef, a), 0);
    EXPECT_EQ(VN_modelCreateParentship(a, a), 0);
    EXPECT_EQ(VN_modelCreateParentship(ae, abc), 0);
    EXPECT_EQ(VN_modelHierarchyFault(a), nullptr);
    EXPECT_EQ(below(a), "ab abc abd ae aef ");
}

TEST_F(Tree, FindsTheNearestCommonAncestor)
{
    __VN_Model *other = add("g");
    const struct {
        // A model counts as its own ancestor, so ab and abd meet in ab. Models of different trees
        // have no common one.
        __VN_Model *first, *second, *ancestor;
    } cases[] = {{abc, abd, ab},  {abc, aef, a},         {ab, abd, ab},          {aef, a, a},
                 {abc, abc, abc}, {abc, other, nullptr}, {abc, nullptr, nullptr}};

    for (const auto &given : cases)
        EXPECT_EQ(VN_modelCommonAncestor(given.first, given.second), given.ancestor);
    EXPECT_TRUE(VN_modelIsFather(a, aef));
    EXPECT_TRUE(VN_modelIsFather(aef, aef));
    EXPECT_FALSE(VN_modelIsFather(aef, a));
    // Equal pointers are enough for aef above, but not when both are null.
    EXPECT_FALSE(VN_modelIsFather(nullptr, nullptr));
}

TEST_F(Tree, LosesAndFindsItsLastSonAgain)
{
    // The last son is cached for appending; the cache must be updated when that son is cut.
    VN_modelCutFather(ae);
    EXPECT_EQ(ae->father, nullptr);
    add("ag", a);
    EXPECT_EQ(below(a), "ab abc abd ag ");

    // With ae gone, the brother of ab is ag, so the last son is lost once more, this time by
    // disposal.
    VN_modelDispose(&a->son->brother, VN_WITHOUT_BROTHERS);
    add("ah", a);
    EXPECT_EQ(below(a), "ab abc abd ah ");

    // A chain of sons that was linked by hand
    __VN_Model *last = VN_modelAllocate("ai");
    last->father = a;
    // ah gets ai as its brother without the cache being told. Appending aj must go on from the
    // cached son to the real end of the row, or ai would be lost.
    a->son->brother->brother = last;
    add("aj", a);
    EXPECT_EQ(below(a), "ab abc abd ah ai aj ");
    EXPECT_EQ(VN_modelHierarchyFault(a), nullptr);

    EXPECT_EQ(VN_modelCreateParentship(a, ae), 1);
    EXPECT_EQ(below(a), "ab abc abd ah ai aj ae aef ");
}

TEST_F(Tree, DisposesOfABranchOrOfTheLaterBrothersToo)
{
    __VN_Model *gone = ab;
    VN_modelDispose(&gone, VN_WITHOUT_BROTHERS);
    EXPECT_EQ(gone, nullptr);
    EXPECT_EQ(below(a), "ae aef ");

    add("ag", a);
    gone = ae;
    // ae and ag are the only sons left by now, so a ends up without any.
    VN_modelDispose(&gone, VN_WITH_BROTHERS);
    EXPECT_EQ(a->son, nullptr);
}

TEST_F(Tree, RenamingWithTheOwnNameOnlyMarks)
{
    a->changed = 0;
    a->changedHw = 0;
    // The new name is the model's own string, so it must not be given up before it has been read.
    VN_modelChangeName(a, a->name);
    EXPECT_STREQ(a->name, "a");
    EXPECT_EQ(a->changed, uint32_t(VN_CHANGED_NAME));
    EXPECT_EQ(a->changedHw, uint32_t(VN_CHANGED_NAME));

    VN_modelChangeName(a, "axle");
    EXPECT_STREQ(a->name, "axle");
}

TEST(Hierarchy, MayBeAsWideAndAsDeepAsItLikes)
{
    __VN_Model *wide = VN_modelAllocate("wide"), *deep = VN_modelAllocate("deep");
    // A function that called itself for each brother or son would nest 100000 or 10000 calls deep
    // on these two models and could run out of stack.
    for (int i = 0; i < 100000; ++i)
        VN_modelCreateParentship(wide, VN_modelAllocate("leaf"));
    __VN_Model *bottom = deep;
    for (int i = 0; i < 10000; ++i) {
        __VN_Model *son = VN_modelAllocate("link");
        son->father = bottom; // by hand: linking by function checks for circles up to the root each time
        bottom->son = son;
        bottom = son;
    }

    EXPECT_EQ(VN_modelNbSubModels(wide), 100000);
    EXPECT_EQ(VN_modelRoot(bottom), deep);
    VN_modelDispose(&wide, VN_WITH_BROTHERS);
    VN_modelDispose(&deep, VN_WITH_BROTHERS);
}

TEST_F(Tree, KeepsItsPlaceWhenCut)
{
    VN_GrafList *list = &VN_grafLists[VN_grafListAdd()];
    const int current = VN_procData->grafIndex;
    // VN_modelCut gets a node but no list, so the new list is made the current one.
    VN_procData->grafIndex = VN_nbGrafLists - 1;
    VN_graflistAddData(list, a, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    const VN_Vector there = {1, 2, 3};
    VN_modelSetTranslation(a, &there, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    // Translations add up along the branch: ab comes to (2, 4, 6) in the scene, and so does abc,
    // which has none of its own.
    VN_modelSetTranslation(ab, &there, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);

    char reason[256] = "";
    // A joint must be refused: the call returns 0, fills reason and leaves the father as he was.
    abc->type = VN_MODELTYPE_JOINT;
    EXPECT_EQ(VN_modelCut(VN_findGlData(list, abc, VN_GRAF_MODEL), reason), 0);
    EXPECT_STREQ(reason, "A part of a chain cannot be cut");
    EXPECT_EQ(abc->father, ab);
    abc->type = VN_MODELTYPE_NULL;

    a->changed = ae->changed = 0; // as after saving
    EXPECT_EQ(VN_modelCut(VN_findGlData(list, ab, VN_GRAF_MODEL), reason), 1);
    // Without a father, ab is no longer disposed of together with a.
    roots.push_back(ab);
    EXPECT_EQ(ab->father, nullptr);
    EXPECT_EQ(below(a), "ae aef ");
    EXPECT_EQ(abc->gtrs.y, 4);
    // The translation was relative to a and now has to hold the whole position: 1 + 1 = 2.
    EXPECT_EQ(ab->trans.x, 2);
    EXPECT_TRUE(ae->changed & VN_CHANGED_HIERARCHY); // the hierarchy must be saved again

    VN_graflistClear(list);
    VN_procData->grafIndex = current;
}

TEST_F(Tree, NamesTheNearestAncestorThatIsNotSelected)
{
    VN_GrafList *list = &VN_grafLists[VN_grafListAdd()];
    const int current = VN_procData->grafIndex;
    VN_procData->grafIndex = VN_nbGrafLists - 1;
    VN_graflistAddData(list, a, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_GrafNode *top = VN_findGlData(list, a, VN_GRAF_MODEL),
                  *middle = VN_findGlData(list, ab, VN_GRAF_MODEL);
    __VN_GrafNode *node = VN_findGlData(list, abc, VN_GRAF_MODEL), *ancestor = nullptr;

    middle->selected = VN_SELECTED_NODE;
    // The search climbs from abc, passes the selected ab and stops at a. Once a is selected too,
    // none is left and the result is 0.
    EXPECT_EQ(VN_modelUnselectedParent(node, &ancestor), 1);
    EXPECT_EQ(ancestor, top);
    top->selected = VN_SELECTED_NODE;
    EXPECT_EQ(VN_modelUnselectedParent(node, &ancestor), 0);

    VN_graflistClear(list);
    VN_procData->grafIndex = current;
}
