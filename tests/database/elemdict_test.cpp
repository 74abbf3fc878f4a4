/*
 * Checks which slot a new element gets, how elements are found by object or by name, and how
 * dictionaries keep their indexes. The search tests first let a search succeed and then write
 * fields directly, without telling the dictionary, so that a result remembered from before would
 * show up as a wrong answer. The last test works on the global table of dictionaries instead of
 * the fixture's own.
 */
#include "core/database/elemdict/elemname.h"
#include "core/system/thread.h"
#include "scene_fixture.h"

using Elements = SceneTest;

TEST_F(Elements, TheLowestFreeSlotIsUsedAgain)
{
    for (const char *name : {"a", "b", "c", "d", "e"})
        addModel(name);
    VN_ElemList *models = &dict.chapters[chapter(VN_CHAP_MODELS)];

    // Slot 3 becomes free first, yet slot 1 must be filled first.
    free(VN_CHAP_MODELS, 3);
    free(VN_CHAP_MODELS, 1);
    EXPECT_EQ(VN_elemdictGetElem(&dict, chapter(VN_CHAP_MODELS), 1), nullptr);
    EXPECT_EQ(VN_elemlistAddElem(models, nullptr, nullptr, nullptr, 0, -1, 1, 0), 5)
        << "not when reuse is off";

    // Slots 1 and 3 are filled before the list grows. Index 5 went to the element added without
    // reuse, so the third one gets 6.
    EXPECT_EQ(addModel("f"), 1);
    EXPECT_EQ(addModel("g"), 3);
    EXPECT_EQ(addModel("h"), 6);
    // A slot that is used again must show nothing of its former element: it has its own index,
    // counts as made and is its own root.
    EXPECT_EQ(model(1)->index, 1);
    EXPECT_EQ(model(1)->isNew, VN_ELEM_MADE);
    EXPECT_EQ(model(1)->hierRoot, 1);
}

// Loaders, undo and the lattice commands write the object pointer of an element directly. The search must still find
// it.
TEST_F(Elements, AnObjectIsFoundWhoeverWroteIt)
{
    int objects[4];
    const int chap = chapter(VN_CHAP_MODELS);
    for (int i = 0; i < 3; ++i)
        addModel("m", &objects[i]);
    EXPECT_EQ(VN_elemdictFindElemByData(&dict, chap, &objects[1]), 1);
    EXPECT_EQ(VN_elemdictFindElemByData(&dict, chap, &objects[3]), -1);

    model(2)->data = &objects[3];
    EXPECT_EQ(VN_elemdictFindElemByData(&dict, chap, &objects[3]), 2);
    EXPECT_EQ(VN_elemdictFindElemByData(&dict, chap, &objects[2]), -1);

    // The chapter holds the same pointers as before, only in other slots, so it isn't enough to
    // notice that a pointer came or went.
    std::swap(model(0)->data, model(1)->data);
    EXPECT_EQ(VN_elemdictFindElemByData(&dict, chap, &objects[0]), 1);
    EXPECT_EQ(VN_elemdictFindElemByData(&dict, chap, &objects[1]), 0);

    // Since the swap, element 1 holds objects[0] too. The lower index wins while both are live.
    model(2)->data = &objects[0];
    EXPECT_EQ(VN_elemdictFindElemByData(&dict, chap, &objects[0]), 1) << "the first of two";
    model(1)->deleteState = VN_ELEM_DELETED;
    EXPECT_EQ(VN_elemdictFindElemByData(&dict, chap, &objects[0]), 2) << "live ones only";
    EXPECT_EQ(VN_elemdictFindElemByDelData(&dict, chap, &objects[0]), 1) << "deleted ones too";
}

// When there were too many changes since the last search, the whole chapter is searched again.
TEST_F(Elements, NoChangeIsMissedHoweverManyThereWere)
{
    int first, second;
    addModel("m", &first);
    ASSERT_EQ(VN_elemdictFindElemByData(&dict, chapter(VN_CHAP_MODELS), &first), 0);

    // This change comes before the 40000 writes in another chapter, so it is the oldest one and
    // the first that a limited record of changes would lose.
    model(0)->data = &second;
    const int other = add(VN_CHAP_WAVES, "w");
    for (int i = 0; i < 40000; ++i)
        elem(VN_CHAP_WAVES, other)->data = &first;

    EXPECT_EQ(VN_elemdictFindElemByData(&dict, chapter(VN_CHAP_MODELS), &second), 0);
}

TEST_F(Elements, NamesAreFoundAfterEachChange)
{
    const int chap = chapter(VN_CHAP_MODELS);
    addModel("wheel");
    add(VN_CHAP_MODELS, "wheel", nullptr, "car");
    auto byPrefix = [&](const char *prefix) {
        return VN_elemdictFindElemByPrjName(&dict, chap, nullptr, prefix, "wheel", nullptr, -1,
                                            /*loadedOnly=*/0);
    };

    EXPECT_EQ(byPrefix(nullptr), 0);
    EXPECT_EQ(byPrefix("car"), 1);
    EXPECT_EQ(byPrefix("bus"), -1);
    // Only the name counts here, so the element with the prefix car is found as well.
    EXPECT_EQ(VN_elemdictFindElemByNameOnly(&dict, chap, model(0), "wheel", -1, 0), 1)
        << "the first is skipped";
    EXPECT_EQ(VN_elemdictFindElemByFullName(&dict, chap, nullptr, "car-wheel.1-0", 0), 1);
    EXPECT_EQ(VN_elemdictFindElemByFullName(&dict, chap, nullptr, "car-wheel.1-0", 1), -1)
        << "none is loaded";

    // The node owns its name, which is released with the global free, as the fixture's free
    // empties a slot. The full name is stored separately and has to be formatted again after the
    // change.
    VN_DbListNode *node = model(1)->listNode;
    ::free(node->name);
    node->name = strdup("tyre");
    node->fullName = VN_dbFormatFullName(node);
    EXPECT_EQ(byPrefix("car"), -1);
    EXPECT_EQ(VN_elemdictFindElemByFullName(&dict, chap, nullptr, "car-tyre.1-0", 0), 1);

    VN_dbListNodeFree(node);
    // The suffix .hrc is cut off, so the full name is bus-wheel.2-0.
    model(1)->listNode = VN_dbScnGetListNode("bus-wheel.2-0.hrc", nullptr, /*cutSuffix=*/1);
    EXPECT_EQ(byPrefix("bus"), 1);
    EXPECT_EQ(VN_elemdictFindElemByFullName(&dict, chap, nullptr, "bus-wheel.2-0", 0), 1);
}

TEST(Dictionaries, KeepTheirIndexWhenOneIsRemoved)
{
    const int current = VN_procData->dictIndex;
    // Adds dictionaries until the thread's index surely exists. The refusal below then comes from
    // its use, not from a missing entry.
    while (VN_elemdictAdd() < current)
        ;
    EXPECT_EQ(VN_elemdictRemove(current), 0) << "the thread works on it";

    const int first = VN_elemdictAdd(), second = VN_elemdictAdd();
    const int live = VN_elemdictGetNb();
    // The pointer is kept to show that removing a neighbour neither moves nor replaces this
    // dictionary.
    VN_ElemDict *kept = VN_elemDicts[second];

    EXPECT_EQ(VN_elemdictRemove(first), 1);
    EXPECT_EQ(VN_elemdictRemove(first), 1) << "removed already";
    // This index is one past the end. Unlike a second removal, it is refused.
    EXPECT_EQ(VN_elemdictRemove(VN_nbElemDicts), 0);
    EXPECT_EQ(VN_elemdictGetNb(), live - 1);
    EXPECT_FALSE(VN_elemdictExists(first));
    EXPECT_EQ(VN_elemdictAdd(), second + 1) << "indexes are never used again";
    EXPECT_EQ(VN_elemDicts[second], kept);
}
