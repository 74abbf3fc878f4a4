/*
 * Checks how elements of a database are matched against the scene files that list them. Two small
 * scenes are written, one in SCENES and one in its old folder, and elements are looked up by name
 * or by their marks. A marked element loses its workFlag once a scene turns out to use it, so a
 * mark that survives means that no use was found. The calls return the number of scenes found and
 * collect them in a list.
 */
#include "core/database/dbdir/scene_uses.h"

#include "tests/database/database_folder.h"

namespace
{

class SceneReferences : public DatabaseFolder
{
  protected:
    VN_DbInfo *db = nullptr;
    VN_ElemList scenes;

    void SetUp() override
    {
        DatabaseFolder::SetUp();
        db = makeDatabase("db");
        VN_elemlistInit(&scenes);
        write("db/SCENES/a.1-0.dsc",
              "SDSC3.7\nELEMENTS \n CHAPTER LIGHTS NBELEM 1 \n sun.1-0 ; \n EndOfCHAPTER \n\n"
              " CHAPTER MODELS NBELEM 2 \n car-wheel.3-0 ROOT ; \n car-big-tyre.1-0 ; \n"
              " EndOfCHAPTER \nEndOfELEMENTS \n");
        write("db/SCENES/old/b.1-0.dsc",
              "SDSC3.7\nELEMENTS \n CHAPTER CAMERAS NBELEM 0 \n EndOfCHAPTER \n"
              " CHAPTER MODELS NBELEM 1 \n road.1-0 ; \n EndOfCHAPTER \nEndOfELEMENTS \n");
    }
    void TearDown() override
    {
        VN_elemlistDispose(&scenes, /*keepSelectedNodes=*/0);
        DatabaseFolder::TearDown();
    }
    __VN_Elem *mark(const char *name)
    {
        __VN_Elem *elem = addElement(VN_CHAP_MODELS, name);
        elem->selected = elem->workFlag = 1;
        return elem;
    }
};

TEST_F(SceneReferences, AreFoundExactlyOrWithoutVersion)
{
    VN_ElemList *models = chapter(VN_CHAP_MODELS);
    EXPECT_EQ(0, VN_dbfileCheckElement(db, models, &scenes, "car-wheel.1-0", 1, 0));
    EXPECT_EQ(1, VN_dbfileCheckElement(db, models, &scenes, "car-wheel.1-0", 0, 0));
    ASSERT_EQ(2, scenes.nbElems);
    // The list holds two entries of different levels, and either order is accepted. The one at
    // level 0 stands for the scene file.
    const int user = scenes.elems[0]->hierLevel == 0 ? 0 : 1;
    EXPECT_STREQ("a.1-0.dsc", scenes.elems[user]->listNode->fullName);
    EXPECT_STREQ("car-wheel.3-0", scenes.elems[user]->listNode->listedName);
    EXPECT_EQ(1, scenes.elems[1 - user]->hierLevel);
    EXPECT_EQ(0, VN_dbfileCheckElement(db, models, &scenes, "sun.1-0", 1, 0)); // the sun is a light, no model
    EXPECT_STREQ("MODELS", db->curChap);
    EXPECT_EQ(0, VN_dbfileCheckElement(db, models, &scenes, "car-door.1-0", 0, 0))
        << "only the prefix is the same";
    // Here the part after the dash matches but the prefix doesn't, so both must agree.
    EXPECT_EQ(0, VN_dbfileCheckElement(db, models, &scenes, "bar-wheel.1-0", 0, 0));
}

TEST_F(SceneReferences, TakeTheMarksOfUsedElements)
{
    __VN_Elem *wheel = mark("car-wheel.3-0"), *free = mark("car-wheel.2-0"), *deleted = mark("road.1-0");
    deleted->deleteState = VN_ELEM_DELETED;
    // The result is 1, from a.1-0 with car-wheel.3-0. Version 2-0 is listed nowhere, so versions
    // count here, and road.1-0 is skipped as deleted although old/b.1-0 lists it.
    EXPECT_EQ(1, VN_dbfileCheckElements(db, chapter(VN_CHAP_MODELS), &scenes, 0));
    EXPECT_EQ(0, wheel->workFlag);
    EXPECT_EQ(1, free->workFlag);
    EXPECT_EQ(1, deleted->workFlag);

    // All scenes that use an element are reported, not only the first.
    std::filesystem::copy(folder / "db/SCENES/a.1-0.dsc", folder / "db/SCENES/a.2-0.dsc");
    // The mark has to be set again, since the first check cleared it and unmarked elements aren't
    // looked for.
    wheel->workFlag = 1;
    EXPECT_EQ(2, VN_dbfileCheckElements(db, chapter(VN_CHAP_MODELS), &scenes, 0));

    // A scene of another user that can't be read may need any element.
    std::filesystem::create_symlink("/nowhere", folder / "db/SCENES/z.1-0.dsc");
    // This file promises five models but breaks off after the first. With it and the dangling link
    // in place, even car-wheel.2-0, which no scene lists, loses its mark.
    write("db/SCENES/c.1-0.dsc", "SDSC3.7\nELEMENTS \n CHAPTER MODELS NBELEM 5 \n x.1-0 ; ");
    VN_dbfileCheckElements(db, chapter(VN_CHAP_MODELS), &scenes, /*progress=*/0);
    EXPECT_EQ(0, free->workFlag);
}

TEST_F(SceneReferences, OfTheOwnSceneDoNotCount)
{
    __VN_Elem *wheel = mark("car-wheel.3-0"), *road = mark("road.1-0");
    // This makes a.1-0 the scene of the dictionary, so its use of the wheel doesn't count. The
    // road still does, through old/b.1-0, which gives the result 1.
    addElement(VN_CHAP_SCENES, "a.1-0");
    EXPECT_EQ(1, VN_dbfileCheckDictElements(db, dict, &scenes, 0));
    EXPECT_EQ(1, wheel->workFlag);
    EXPECT_EQ(0, road->workFlag);

    // A copy in an archive folder is another scene. But the same scene may be visible through a link.
    std::filesystem::create_directory_symlink(".", folder / "db/SCENES/link");
    // The link makes a.1-0.dsc visible as link/a.1-0.dsc too. Both paths lead to one file, so the
    // wheel keeps its mark.
    VN_dbfileCheckDictElements(db, dict, &scenes, /*progress=*/0);
    EXPECT_EQ(1, wheel->workFlag);
    std::filesystem::copy(folder / "db/SCENES/a.1-0.dsc", folder / "db/SCENES/old");
    VN_dbfileCheckDictElements(db, dict, &scenes, /*progress=*/0);
    EXPECT_EQ(0, wheel->workFlag);
}

} // namespace
