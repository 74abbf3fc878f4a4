/*
 * Checks how relations become trees of models, and how sorting and selecting use these trees. A
 * test adds elements, joins them with setParent() and, where roots and levels are needed, lets
 * VN_elemdictUpdateHierInfo work them out before it sorts. A sort writes slot indexes into the
 * order of the chapter and leaves the elements where they are. The order must stay a permutation
 * of the slots, even when relations form a ring or names can't be ranked.
 */
#include "scene_fixture.h"

#include <algorithm>
#include <numeric>
#include <vector>

#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/list_settings.h"
#include "core/database/relation_types.h"
#include "core/database/scenefile/load_steps.h"

class Hierarchies : public SceneTest
{
  protected:
    void SetUp() override
    {
        SceneTest::SetUp();
        // The rules are set up first, because each relation is added with this table at hand.
        addRule(VN_REL_PARENT_LINK, 1, 1);
        addRule(VN_REL_MODEL_MATERIAL, chapter(VN_CHAP_MODELS), chapter(VN_CHAP_MATERIALS), VN_RELGR_RENDER,
                VN_RELGR_PARAM, 10, 32767);
        models = &dict.chapters[chapter(VN_CHAP_MODELS)];
    }

    // Only adds the relation. Root and level of the child are worked out by update().
    void setParent(int child, int parent)
    {
        VN_elemdictAddRelation(&dict, &rules, child, parent, VN_REL_PARENT_LINK, 1, 0);
    }
    void update()
    {
        VN_elemdictUpdateHierInfo(&dict, chapter(VN_CHAP_MODELS), VN_RELGR_TRANSFO, VN_REL_PARENT_LINK);
    }

    // A copy of the present order. nbElems counts free slots too, so these appear in it as well.
    std::vector<int> order() { return {models->order, models->order + models->nbElems}; }

    VN_ElemList *models;
};

using Order = std::vector<int>;

TEST_F(Hierarchies, GiveEachElementItsRootAndLevel)
{
    // The wheel is made before the car, its root, so the result can't depend on parents having
    // lower indexes. The handle hangs below the door and the door below the car, which gives level
    // 2 and root 1. An element without relations is its own root at level 0.
    for (const char *name : {"wheel", "car", "door", "handle", "alone"})
        addModel(name);
    setParent(0, 1);
    setParent(2, 1);
    setParent(3, 2);
    update();

    Order roots, levels;
    for (int i = 0; i < 5; ++i) {
        roots.push_back(model(i)->hierRoot);
        levels.push_back(model(i)->hierLevel);
    }
    EXPECT_EQ(roots, (Order{1, 1, 1, 1, 4}));
    EXPECT_EQ(levels, (Order{1, 0, 1, 2, 0}));
}

// Relations come from files, which may contain a cycle.
TEST_F(Hierarchies, ARingEndsTheWalk)
{
    for (const char *name : {"root", "a", "b"})
        addModel(name);
    addRule(VN_REL_IK_GOAL, 2, 32767);
    // Element 1 hangs below both 0 and 2, and 2 hangs below 1. The way down from 0 meets 1, then
    // 2, then 1 again and must stop there, leaving 1 at level 1.
    for (const auto &[child, parent] : {std::pair{1, 0}, {2, 1}, {1, 2}})
        VN_elemdictAddRelation(&dict, &rules, child, parent, VN_REL_IK_GOAL, 1, 0);

    VN_elemdictUpdateHierInfo(&dict, chapter(VN_CHAP_MODELS), VN_RELGR_TRANSFO, VN_REL_IK_GOAL);
    EXPECT_EQ(model(1)->hierLevel, 1);
    EXPECT_EQ(model(2)->hierRoot, 0);
}

// Each element must be in the sorted order exactly once.
TEST_F(Hierarchies, ARingIsSortedWithEachElementOnce)
{
    for (const char *name : {"a", "b", "c"})
        addModel(name);
    // Here a and b hang below each other, so neither is a root. A sort that only goes down from
    // roots would lose both.
    setParent(0, 1);
    setParent(1, 0);
    VN_elemdictUpdateHierInfo(&dict, chapter(VN_CHAP_MODELS), VN_RELGR_TRANSFO, VN_REL_PARENT_LINK);
    VN_elemdictSortHierElements(&dict, chapter(VN_CHAP_MODELS));

    VN_elemlistSortChapterElements(models, chapter(VN_CHAP_MODELS), VN_ELM_NAME, /*ascending=*/1,
                                   /*hierarchical=*/1);
    EXPECT_EQ(order(), (Order{0, 1, 2}));
}

TEST_F(Hierarchies, AreListedTreeByTree)
{
    for (const char *name : {"root", "member", "gone", "other"})
        addModel(name);
    setParent(1, 0);
    free(VN_CHAP_MODELS, 2);
    update();
    VN_elemdictSortAnimElements(models);

    // In hierOrder a member comes before its root, and hierCounts goes by the places of that
    // order: place 1 holds element 0, which has one member. The free slot 2 keeps a place of its
    // own.
    EXPECT_EQ(Order(models->hierOrder, models->hierOrder + 4), (Order{1, 0, 2, 3}));
    EXPECT_EQ(Order(models->hierCounts, models->hierCounts + 4), (Order{0, 1, 0, 0}));

    // Sorted by name, each root is followed by its members. Free slots come last in either direction.
    VN_elemlistSortChapterElements(models, chapter(VN_CHAP_MODELS), VN_ELM_NAME, /*ascending=*/1,
                                   /*hierarchical=*/1);
    EXPECT_EQ(order(), (Order{3, 0, 1, 2}));
    VN_elemlistSortChapterElements(models, chapter(VN_CHAP_MODELS), VN_ELM_NAME, /*ascending=*/0,
                                   /*hierarchical=*/1);
    // Turning the direction swaps the trees, "root" now before "other", but a member still follows
    // its root.
    EXPECT_EQ(order(), (Order{0, 1, 3, 2}));

    // A new element comes last until the next sort.
    const int late = VN_elemlistAddElem(models, nullptr, nullptr, nullptr, 0, -1, 1, 0);
    EXPECT_EQ(order().back(), late);
    VN_elemlistSortChapterElements(models, chapter(VN_CHAP_MODELS), VN_ELM_NAME, /*ascending=*/1,
                                   /*hierarchical=*/1);
    EXPECT_EQ(order().size(), 5u);
}

TEST_F(Hierarchies, EqualNamesSortByStateAndVersion)
{
    for (const char *file : {"a.2-0", "a.1-0", "a.1-0", "A.1-0", "_.1-0"})
        VN_elemdictAddElem(&dict, chapter(VN_CHAP_MODELS),
                           VN_dbScnGetListNode(file, nullptr, /*cutSuffix=*/0), nullptr, nullptr, 0, -1);
    // Elements 0, 1 and 2 are all called "a". The deleted one goes behind the live ones although
    // its version is lower than that of element 0, so the state counts before the version. Live
    // ones go by version, 1 before 2.
    model(1)->deleteState = VN_ELEM_DELETED;
    VN_elemlistSortChapterElements(models, chapter(VN_CHAP_MODELS), VN_ELM_NAME, /*ascending=*/1,
                                   /*hierarchical=*/0);
    EXPECT_EQ(order(), (Order{4, 3, 2, 0, 1}));
}

// The comparison of names isn't transitive: "_" comes before "0", "0" before "G", and "G" before "_".
TEST_F(Hierarchies, ACircularOrderOfNamesIsSortedAllTheSame)
{
    for (int i = 0; i < 3000; ++i)
        addModel(i % 3 == 0 ? "a_" : i % 3 == 1 ? "a0" : "aG");
    VN_elemlistSortChapterElements(models, chapter(VN_CHAP_MODELS), VN_ELM_NAME, /*ascending=*/1,
                                   /*hierarchical=*/0);

    // No order of these names can be the right one, so the test only asks that each index is still
    // there exactly once.
    Order indexes(3000), sorted = order();
    std::iota(indexes.begin(), indexes.end(), 0);
    std::sort(sorted.begin(), sorted.end());
    EXPECT_EQ(sorted, indexes);
}

TEST_F(Hierarchies, PictureSequencesSortByNumber)
{
    VN_ElemList *pictures = &dict.chapters[chapter(VN_CHAP_PICTURES)];
    for (const char *file : {"sky.10", "sky.9", "bird.11"}) {
        const int index =
            VN_elemdictAddElem(&dict, chapter(VN_CHAP_PICTURES),
                               VN_dbScnGetListNode(file, nullptr, /*cutSuffix=*/0), nullptr, nullptr, 0, -1);
        EXPECT_STREQ(pictures->elems[index]->listNode->fullName, file);
    }
    // Compared as text, sky.10 would come before sky.9. The numbers are compared as numbers, which
    // gives bird.11, sky.9, sky.10.
    VN_elemlistSortChapterElements(pictures, chapter(VN_CHAP_PICTURES), VN_ELM_FULL_NAME, /*ascending=*/1,
                                   /*hierarchical=*/0);
    EXPECT_EQ(Order(pictures->order, pictures->order + 3), (Order{2, 1, 0}));
}

TEST_F(Hierarchies, AreSelectedWithAllTheyNeed)
{
    for (const char *name : {"car", "wheel", "other"})
        addModel(name);
    for (const char *name : {"paint", "rubber", "unused"})
        add(VN_CHAP_MATERIALS, name);
    setParent(1, 0);
    // Models and materials have indexes of their own: the car needs material 0 and the wheel
    // material 1.
    VN_elemdictAddRelation(&dict, &rules, 0, 0, VN_REL_MODEL_MATERIAL, 1, 0);
    VN_elemdictAddRelation(&dict, &rules, 1, 1, VN_REL_MODEL_MATERIAL, 1, 0);

    const int chap = chapter(VN_CHAP_MODELS);
    // Selecting the car must reach the wheel and then the wheel's material. No update() comes
    // before it, so the caller needn't have worked out the hierarchy.
    EXPECT_EQ(VN_elemdictRecursiveSelect(&dict, chap, "car.1-0", 0, 0, nullptr), 1);
    EXPECT_EQ(model(0)->selected + model(1)->selected, 2);
    EXPECT_EQ(model(2)->selected, 0);
    EXPECT_EQ(elem(VN_CHAP_MATERIALS, 0)->selected, 1);
    EXPECT_EQ(elem(VN_CHAP_MATERIALS, 1)->selected, 1) << "the material of a member";
    EXPECT_EQ(elem(VN_CHAP_MATERIALS, 2)->selected, 0);

    // An unknown name selects nothing, and the former selection is cleared all the same.
    EXPECT_EQ(VN_elemdictRecursiveSelect(&dict, chap, "nothing.1-0", 0, 0, nullptr), 0);
    EXPECT_EQ(model(0)->selected, 0);
}

// What a member needs is selected, whether the member or its root was made first.
TEST_F(Hierarchies, AMemberBeforeItsRootIsSelectedWithWhatItNeeds)
{
    // The wheel has the lower index, so a single pass over the slots would come to it before the
    // car has caused it to be selected, and would miss the rubber.
    addModel("wheel");
    addModel("car");
    add(VN_CHAP_MATERIALS, "rubber");
    setParent(0, 1);
    VN_elemdictAddRelation(&dict, &rules, 0, 0, VN_REL_MODEL_MATERIAL, 1, 0);

    VN_elemdictRecursiveSelect(&dict, chapter(VN_CHAP_MODELS), "car.1-0", /*pass=*/0, /*nbChapters=*/0,
                               /*chapters=*/nullptr);
    EXPECT_EQ(elem(VN_CHAP_MATERIALS, 0)->selected, 1);
}
