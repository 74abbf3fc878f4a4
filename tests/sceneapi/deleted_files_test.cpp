// Deletes scenes and elements from a database: what other scenes use must stay.

#include "core/database/chapters.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/model/model.h"
#include "core/system/textlist.h"
#include "sceneapi/element.h"
#include "tests/sceneapi/databases.h"

namespace
{

// The scenes share the file of the car, because saving under a second name writes only the ball
// anew. A deletion of the second scene can thus be checked for both outcomes: the ball is free to
// go, and the car is still needed.
class DeletedFiles : public Databases
{
  protected:
    // Makes two scenes with a car; the second one has a ball as well.
    void SetUp() override
    {
        Databases::SetUp();
        shots = makeDatabase("shots");
        add(other, VN_modelAllocate("car"));
        ASSERT_EQ(0, QLN_sceneSetName(&other, "first"));
        ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
        add(other, VN_modelAllocate("ball"));
        ASSERT_EQ(0, QLN_sceneSaveAs(&shots, &other, "second")) << said();
        // Later tests check that files are gone or still there, which would mean little if they
        // had never been written.
        ASSERT_TRUE(exists("shots/MODELS/first-car.1-0.hrc"));
        ASSERT_TRUE(exists(ball));
        // Drops the messages of the setup, as a test compares the collected text as a whole.
        said().clear();
    }

    const std::string ball = "shots/MODELS/second-ball.1-0.hrc", car = "shots/MODELS/first-car.1-0.hrc";
    int shots;
};

TEST_F(DeletedFiles, OfASceneStayWhileAnotherOneNeedsThem)
{
    // An arbitrary mark in the global state. Deleting a scene has to read descriptions, and that
    // must not change the settings of the scene being worked on.
    VN_frameEnd = 77;
    EXPECT_EQ(0, QLN_sceneDelete(&shots, "second.1-0", /*sceneOnly=*/0)) << said();
    EXPECT_FALSE(exists("shots/SCENES/second.1-0.dsc"));
    EXPECT_FALSE(exists(ball));
    // The first scene refers to the car, while the ball was used by the deleted scene alone.
    EXPECT_TRUE(exists(car));
    EXPECT_TRUE(exists("shots/SCENES/first.1-0.dsc"));
    EXPECT_EQ(77, VN_frameEnd);
    EXPECT_EQ(0, VN_dbtStandalone);
}

TEST_F(DeletedFiles, OfAScenesLatestVersionUnlessItIsNamed)
{
    // The first two names have no version and must pick the latest, 2-0. The third one names it.
    for (const char *name : {"second", "second.dsc", "second.2-0.dsc"}) {
        // Every turn deletes version 2-0, so it is made again as a copy of 1-0.
        write("shots/SCENES/second.2-0.dsc", read("shots/SCENES/second.1-0.dsc"));
        EXPECT_EQ(0, QLN_sceneDelete(&shots, name, /*sceneOnly=*/0)) << name << ": " << said();
        EXPECT_FALSE(exists("shots/SCENES/second.2-0.dsc")) << name;
        EXPECT_TRUE(exists("shots/SCENES/second.1-0.dsc")) << name;
    }
    EXPECT_EQ(VN_ERR_DELETE_SCENE, QLN_sceneDelete(&shots, "third", /*sceneOnly=*/0));
}

// A description can include other scenes. Those are scenes of their own and must stay.
TEST_F(DeletedFiles, OfIncludedScenesStay)
{
    const std::string scene = "shots/SCENES/second.1-0.dsc", text = read(scene), elements = "ELEMENTS";
    // Replaces the description up to and including its first ELEMENTS by a header whose SCENES
    // chapter lists the first scene. The remaining text, with the chapters of the second scene,
    // follows unchanged.
    write(scene, "SDSC3.7 ELEMENTS CHAPTER SCENES NBELEM 1 first.1-0 ; EndOfCHAPTER\n" +
                     text.substr(text.find(elements) + elements.size()));
    EXPECT_EQ(0, QLN_sceneDelete(&shots, "second.1-0", /*sceneOnly=*/0)) << said();
    EXPECT_FALSE(exists(scene));
    EXPECT_FALSE(exists(ball));
    EXPECT_TRUE(exists(car));
    EXPECT_TRUE(exists("shots/SCENES/first.1-0.dsc"));
}

TEST_F(DeletedFiles, OnlyTheDescriptionIfSoWished)
{
    EXPECT_EQ(0, QLN_sceneDelete(&shots, "second.1-0", /*sceneOnly=*/1)) << said();
    EXPECT_FALSE(exists("shots/SCENES/second.1-0.dsc"));
    EXPECT_TRUE(exists(ball));
    // The description is already gone, so a second attempt must fail. Its message is the only one,
    // as the first deletion has to be silent.
    EXPECT_EQ(VN_ERR_DELETE_SCENE, QLN_sceneDelete(&shots, "second.1-0", /*sceneOnly=*/1));
    EXPECT_EQ("47 QLN_sceneDelete() Cannot delete scene second.1-0|", said());
}

TEST_F(DeletedFiles, LockedScenesStay)
{
    ASSERT_EQ(0, QLN_dbElemSetLock(shots, "SCENES", "second.1-0", /*lock=*/1));
    // The refusal covers the whole scene: neither the description nor the ball may be gone
    // afterwards.
    EXPECT_EQ(VN_ERR_DELETE_SCENE, QLN_sceneDelete(&shots, "second.1-0", /*sceneOnly=*/0));
    EXPECT_TRUE(exists("shots/SCENES/second.1-0.dsc"));
    EXPECT_TRUE(exists(ball));
}

// If a locked scene is selected together with another one, its files must stay, too.
TEST_F(DeletedFiles, LockedScenesStayWhenOthersGo)
{
    ASSERT_EQ(0, QLN_dbElemSetLock(shots, "SCENES", "first.1-0", /*lock=*/1));
    const TemporaryValue askNothing(VN_dbtStandalone, 1);
    VN_ChapIds ids;
    VN_ElemDict from;
    VN_elemdictInit(&from);
    VN_elemdictLoadChapters(&from, &ids, /*isScene=*/0);
    VN_DbInfo *db = VN_dbdir.dbs[shots - 1];
    // The chapter has to be set before the path is built, as VN_dbfilepathBuild takes nothing but
    // the database.
    VN_dbSetChapter(db, "SCENES");
    VN_dbfilepathBuild(db);

    VN_ElemList *list = &from.chapters[chapters::scenes];
    ASSERT_EQ(1,
              VN_dbMBuildElemDictFromName("second.1-0", db, &from, list, chapters::scenes, /*trySuffix=*/1));
    // The first scene is added by hand as a read-only node (mode 0444), so that the list holds a
    // deletable scene and a locked one.
    VN_DbListNode *locked = VN_dbScnGetListNode("first.1-0", /*extra=*/nullptr, /*cutSuffix=*/1);
    locked->mode = 0444;
    VN_elemlistAddElem(list, locked, /*data=*/nullptr, /*grafNode=*/nullptr, /*sceneId=*/0, /*dscId=*/-1,
                       /*makeGroups=*/1, /*reuseSlot=*/0);
    // Both entries are selected. Their values, 0 and 1, match the order in which the scenes were
    // put into the list.
    __VN_Textnode entries[3] = {};
    entries[0].selected = entries[1].selected = 1;
    entries[1].value = 1;
    VN_Textlist picked = {};
    picked.count = 2;
    picked.entries = entries;

    // There is no destination database or list, as the files are deleted and not transferred.
    VN_dbMSceneFilesMoveDel(db, nullptr, &from, nullptr, list, nullptr, &picked, /*copy=*/0, /*del=*/1,
                            /*pics=*/0, /*scn=*/0, /*remote=*/0, /*ask=*/0, /*force=*/0, /*rename=*/0,
                            nullptr);
    VN_elemdictDispose(&from, /*keepSelectedNodes=*/0);
    EXPECT_FALSE(exists("shots/SCENES/second.1-0.dsc"));
    EXPECT_TRUE(exists("shots/SCENES/first.1-0.dsc"));
    // The locked scene stays and still needs the car, even though it was part of the selection.
    EXPECT_TRUE(exists(car));
}

TEST_F(DeletedFiles, ElementsInUseStay)
{
    EXPECT_EQ(VN_ERR_DELETE_ELEMENT, QLN_elementDelete(&shots, "second-ball.1-0.hrc"));
    EXPECT_TRUE(exists(ball));
    // Removes just the description. The ball then has no user left, and the same deletion that
    // failed before goes through.
    ASSERT_EQ(0, QLN_sceneDelete(&shots, "second.1-0", /*sceneOnly=*/1)) << said();
    EXPECT_EQ(0, QLN_elementDelete(&shots, "second-ball.1-0.hrc")) << said();
    EXPECT_FALSE(exists(ball));
    EXPECT_EQ(VN_ERR_READ_ELEMENT, QLN_elementDelete(&shots, "ball"));
}

// Shells and other programs pass names in UTF-8, scenes store them in Latin-1.
TEST_F(DeletedFiles, ElementsInUseStayHoweverTheirNameIsWritten)
{
    // The letter ä is two bytes in UTF-8 (C3 A4) and one in Latin-1 (E4). The file on disk has the
    // UTF-8 name.
    const std::string utf8 = "V\xC3\xA4se", latin = "V\xE4se",
                      file = "shots/MODELS/third-" + utf8 + ".1-0.hrc";
    add(other, VN_modelAllocate("vase"));
    QLN_Elem vase;
    ASSERT_NE(nullptr, QLN_elemGet(other.dictIndex, chapters::models, "vase", &vase));
    ASSERT_EQ(0, QLN_elementSetName(&other, &vase, utf8.c_str())) << said();
    ASSERT_EQ(0, QLN_sceneSaveAs(&shots, &other, "third")) << said();
    ASSERT_TRUE(exists(file));
    const std::string scene = "shots/SCENES/third.1-0.dsc", description = read(scene);
    const size_t position = description.find("third-" + latin + ".1-0");
    ASSERT_NE(position, description.npos);

    std::string byOthers = description;
    // Skips the six characters of "third-" and swaps the Latin-1 name for the UTF-8 one, as if
    // another program had written the scene.
    byOthers.replace(position + 6, latin.size(), utf8);
    // Tries both spellings in the description with both spellings in the call. The vase is in use
    // in all four cases, so the deletion must be refused.
    for (const std::string &text : {description, byOthers})
        for (const std::string &name : {utf8, latin}) {
            write(scene, text);
            EXPECT_EQ(VN_ERR_DELETE_ELEMENT,
                      QLN_elementDelete(&shots, ("third-" + name + ".1-0.hrc").c_str()));
            EXPECT_TRUE(exists(file));
        }
    ASSERT_EQ(0, QLN_sceneDelete(&shots, "third", /*sceneOnly=*/1)) << said();
    EXPECT_EQ(0, QLN_elementDelete(&shots, ("third-" + utf8 + ".1-0.hrc").c_str())) << said();
    EXPECT_FALSE(exists(file));
}

// Copies and moves a scene as the database manager does. The copy must be complete, and the original stays or goes.
// Pictures always stay, as other scenes may use them.
TEST_F(DeletedFiles, ScenesMoveToAnotherDatabase)
{
    // Two numbered pictures of one sequence, and two files whose names merely begin alike.
    for (const char *picture : {"walk.1", "walk.2", "walk.old", "walker"})
        write(std::string("shots/PICTURES/") + picture + ".pic");
    const std::string scene = "shots/SCENES/second.1-0.dsc", text = read(scene), end = "EndOfCHAPTER";
    // Finds the place right behind the end of the MODELS chapter, where a PICTURES chapter is
    // inserted that names only walk.2.
    const size_t position = text.find(end, text.find("CHAPTER MODELS")) + end.size();
    write(scene, text.substr(0, position) + "\nCHAPTER PICTURES NBELEM 1 \n" + path("shots/PICTURES/walk.2") +
                     " ; \n" + end + text.substr(position));

    const int props = makeDatabase("props");
    const TemporaryValue askNothing(VN_dbtStandalone, 1);
    // The copy has to come first, since the move takes the original away.
    for (const int copy : {1, 0}) {
        VN_ChapIds ids;
        VN_ElemDict from, to;
        for (VN_ElemDict *dict : {&from, &to}) {
            VN_elemdictInit(dict);
            VN_elemdictLoadChapters(dict, &ids, /*isScene=*/0);
        }
        VN_DbInfo *src = VN_dbdir.dbs[shots - 1], *dst = VN_dbdir.dbs[props - 1];
        VN_dbSetChapter(src, "SCENES");
        VN_dbfilepathBuild(src);
        ASSERT_EQ(1, VN_dbMBuildElemDictFromName("second.1-0", src, &from, &from.chapters[chapters::scenes],
                                                 chapters::scenes, /*trySuffix=*/1));
        VN_Textlist *picked = VN_dbMBuildTextlistFromName("second.1-0");
        EXPECT_EQ(VN_DBM_SCENE_TRANSFERRED,
                  VN_dbMSceneFilesMoveDel(src, dst, &from, &to, &from.chapters[chapters::scenes],
                                          &to.chapters[chapters::scenes], picked, copy, /*del=*/0, /*pics=*/1,
                                          /*scn=*/0, /*remote=*/0, /*ask=*/0, /*force=*/0,
                                          /*rename=*/0, copy ? "copied" : "moved"));
        VN_textListDispose(&picked);
        VN_elemdictDispose(&from, /*keepSelectedNodes=*/0);
        VN_elemdictDispose(&to, /*keepSelectedNodes=*/0);

        // After the copy the original description and the ball are still there. After the move
        // both are gone, while the car stays for the first scene.
        EXPECT_EQ(copy != 0, exists("shots/SCENES/second.1-0.dsc"));
        // The setup file must follow the scene to its new name and must not turn up under the old
        // one.
        EXPECT_TRUE(exists(copy ? "props/SETUP_VANT/copied.1-0.sts" : "props/SETUP_VANT/moved.1-0.sts"));
        EXPECT_FALSE(exists("props/SETUP_VANT/second.1-0.sts"));
        EXPECT_EQ(copy != 0, exists(ball));
        EXPECT_TRUE(exists(car));
        for (const char *picture : {"walk.1", "walk.2", "walk.old", "walker"}) {
            EXPECT_TRUE(exists(std::string("shots/PICTURES/") + picture + ".pic")) << picture;
            // Index 5 is the character behind "walk.". So walk.1 and walk.2 are expected in the
            // other database, though the scene names only one of them, while walk.old fails on its
            // 'o' and walker on the missing dot.
            EXPECT_EQ(std::string(picture).starts_with("walk.") && picture[5] != 'o',
                      exists(std::string("props/PICTURES/") + picture + ".pic"))
                << picture;
        }

        QLN_Scene loaded;
        ASSERT_EQ(0, QLN_sceneCreate(&loaded));
        EXPECT_EQ(0, QLN_sceneLoad(&props, copy ? "copied" : "moved", &loaded)) << said();
        int nb = 0;
        QLN_sceneGetNbModels(&loaded, &nb);
        // The car and the ball must both load from the new database, also after the move.
        EXPECT_EQ(2, nb);
        QLN_sceneDestroy(&loaded);
    }
}

} // namespace
