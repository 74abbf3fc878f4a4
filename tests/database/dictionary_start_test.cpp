/*
 * Checks how the dictionaries start up and the steps that work on a whole scene: taking picked
 * elements over from a browser, sorting outside files into chapters, dropping what a load left,
 * and copying. The start-up tests call VN_initDictionaries themselves, while the others fill the
 * fixture's dictionary, run one or more steps on it and look at what is left. Most of them compare
 * a chapter through names(), which writes it as one string, so content, order and free slots are
 * checked together.
 */
#include "core/database/relation.h"
#include "core/database/scenefile/load_steps.h"
#include "core/system/text.h"
#include "tests/database/database_folder.h"

namespace
{

TEST(StartUp, MakesASceneAndReadsTheRelations)
{
    ASSERT_EQ(1, VN_initDictionaries("rsrc", 1, 0));
    const VN_ElemDict *dict = vn_currentDict();
    EXPECT_EQ(33, dict->nbChapters);
    ASSERT_EQ(1, dict->chapters[0].nbElems);
    EXPECT_STREQ("no_name", dict->chapters[0].elems[0]->listNode->name);
    EXPECT_EQ(VN_ELEM_MADE, dict->chapters[0].elems[0]->isNew);
    EXPECT_EQ(0, chapters::scenes);
    EXPECT_EQ(33, VN_dbed.nbChapters);
    VN_elemdictDispose(&VN_dbed, /*keepSelectedNodes=*/0);
}

// A host must go on running without the tool, so a failure must not end the process.
TEST(StartUp, FailsWithoutRelationsAndEndsNothing)
{
    EXPECT_EQ(0, VN_initDictionaries("/nowhere", 1, 0));
}

class WholeScene : public DatabaseFolder
{
  protected:
    // Goes through the slots in index order and writes "- " for a free one, so a gap stays
    // visible: slot 0 free and slot 1 holding here.1-0 gives "- here.1-0 ". The list node is read
    // only when the slot isn't free.
    std::string names(VN_ChapKind kind)
    {
        std::string text;
        const VN_ElemList *list = chapter(kind);
        for (int i = 0; i < list->nbElems; ++i)
            text += list->elems[i]->deleteState == VN_ELEM_FREE
                        ? "- "
                        : std::string(list->elems[i]->listNode->fullName) + " ";
        return text;
    }
};

TEST_F(WholeScene, ReplacesTheUntouchedDefaultByThePickedOne)
{
    VN_ElemDict browser;
    VN_elemdictInit(&browser);
    VN_elemdictLoadChapters(&browser, &VN_dbcid, /*isScene=*/0);
    // Puts an element into the browser, not into the scene. The chapter index comes from VN_dbcid,
    // which was filled when the browser's chapters were loaded.
    const auto offer = [&](VN_ChapKind kind, const char *file, bool selected) {
        const int chapter = VN_dbcid.id[kind];
        VN_DbListNode *node = VN_dbScnGetListNode(file, nullptr, /*cutSuffix=*/0);
        const int index = VN_elemdictAddElem(&browser, chapter, node, nullptr, nullptr, 0, 0);
        VN_elemdictGetElem(&browser, chapter, index)->selected = selected;
    };
    // The default scene has to be there before the pick, otherwise there would be nothing to
    // replace. The expected "city.2-0 " has no "- " in it, so the default may not leave a free
    // slot behind either.
    VN_elemdictCreateDefaultDsc(dict);
    offer(VN_CHAP_SCENES, "city.2-0", true);
    offer(VN_CHAP_SCENES, "town.1-0", false);
    offer(VN_CHAP_MODELS, "car-wheel.3-0", true);

    VN_elemdictAddSelElemsFromDb(dict, &browser, 0);
    EXPECT_EQ("city.2-0 ", names(VN_CHAP_SCENES));
    EXPECT_EQ("car-wheel.3-0 ", names(VN_CHAP_MODELS));
    // A picked element is still waiting for its object. VN_elemdictRemoveAllInvalidElems later
    // goes by this state.
    EXPECT_EQ(VN_ELEM_LOADING, chapter(VN_CHAP_SCENES)->elems[0]->isNew);
    EXPECT_EQ(0, browser.chapters[0].nbElems);

    VN_elemdictCheckEmptyDescription(dict); // a scene from a file stays
    EXPECT_EQ("city.2-0 ", names(VN_CHAP_SCENES));
    VN_elemdictDispose(&browser, /*keepSelectedNodes=*/0);
}

TEST_F(WholeScene, SortsOutsideFilesBySuffix)
{
    // Must be set before the move, because a moved element gets this folder as the subdir of its
    // list node.
    VN_strSet(&chapter(VN_CHAP_OUTSIDE_DB_FILES)->outsideDir, "/pictures");
    for (const char *file : {"wall.pic", "notes.odd", "plain"}) {
        __VN_Elem *elem = addElement(VN_CHAP_OUTSIDE_DB_FILES, file);
        elem->selected = 1;
    }
    // Only .pic leads to a chapter here. The files with an unknown suffix or none are dropped, and
    // the outside chapter ends with no slots at all, not with free ones.
    VN_elemdictMoveElemsFromOutsideChapter(dict);
    EXPECT_EQ("wall.pic ", names(VN_CHAP_PICTURES));
    EXPECT_STREQ("/pictures", chapter(VN_CHAP_PICTURES)->elems[0]->listNode->subdir);
    EXPECT_EQ("", names(VN_CHAP_OUTSIDE_DB_FILES));
}

TEST_F(WholeScene, LosesWhatALoadLeftBehind)
{
    // Only its address is used, as a sign that an object was loaded.
    int object;
    addElement(VN_CHAP_SCENES, "a.1-0");
    addElement(VN_CHAP_SCENES, "b.1-0");
    addElement(VN_CHAP_MODELS, "gone.1-0")->isNew = VN_ELEM_LOADING;
    addElement(VN_CHAP_MODELS, "here.1-0", &object)->isNew = VN_ELEM_LOADING;
    addElement(VN_CHAP_MODELS, "made.1-0");
    addElement(VN_CHAP_ANIMATION, "empty.1-0");
    addElement(VN_CHAP_ANIMATION, "root.1-0");
    __VN_Elem *member = addElement(VN_CHAP_ANIMATION, "member.1-0");
    // Written by hand in place of a relation: the member lies one level below slot 1, which is
    // root.1-0. That keeps the root, while empty.1-0 in slot 0 has no member and goes.
    member->hierLevel = 1;
    member->hierRoot = 1;

    // Each step frees slots without moving the others. The first keeps only the first scene, the
    // second frees gone.1-0, which is still loading and has no object. made.1-0 has no object
    // either, but stays because it isn't loading.
    VN_elemdictRemoveAllSubScenes(dict);
    VN_elemdictRemoveAllInvalidElems(dict);
    VN_elemdictRemoveAllEmptyAnim(dict, chapters::animation);
    EXPECT_EQ("a.1-0 - ", names(VN_CHAP_SCENES));
    EXPECT_EQ("- here.1-0 made.1-0 ", names(VN_CHAP_MODELS));
    EXPECT_EQ("- root.1-0 member.1-0 ", names(VN_CHAP_ANIMATION));
}

TEST_F(WholeScene, IsCopiedWithTheSameIndexes)
{
    int object;
    addElement(VN_CHAP_MODELS, "a.1-0");
    __VN_Elem *elem = addElement(VN_CHAP_MODELS, "b.1-0", &object);
    elem->srt[8] = 5;
    elem->schemX = 3;
    elem->selected = 1;
    // Leaves a free slot 0 in front of b.1-0. The copy must keep this gap, since relations name
    // their elements by index.
    VN_elemdictSetDeleteElem(dict, chapters::models, chapter(VN_CHAP_MODELS)->elems[0], 0, -1,
                             /*keepIfShared=*/0, /*freeSlot=*/1);

    VN_ElemDict copy;
    VN_elemdictInit(&copy);
    VN_ChapIds ids;
    VN_elemdictLoadChapters(&copy, &ids, /*isScene=*/1);
    VN_elemdictCopyElements(dict, &copy);
    const VN_ElemList &models = copy.chapters[ids.id[VN_CHAP_MODELS]];
    ASSERT_EQ(2, models.nbElems);
    EXPECT_EQ(VN_ELEM_FREE, models.elems[0]->deleteState);
    // The copied element points to the same object, which isn't duplicated.
    EXPECT_EQ(&object, (void *)models.elems[1]->data);
    EXPECT_STREQ("b.1-0", models.elems[1]->listNode->fullName);
    EXPECT_EQ(5, models.elems[1]->srt[8]);
    EXPECT_EQ(3, models.elems[1]->schemX);
    VN_elemdictDispose(&copy, /*keepSelectedNodes=*/0);
}

} // namespace
