/*
 * Tests which name an element gets when it is saved into a database that already has files, when
 * the user is asked, and which elements a save without materials and textures leaves out. The
 * first half puts files into a real folder, lets the search choose a name and then looks at the
 * element's list node, the answer and the recorded questions. The second half needs no files: it
 * builds relations between elements and asks for each element whether the save would drop it.
 */
#include <sys/stat.h>

#include <string>
#include <vector>

#include "core/anim/fcurve.h"
#include "core/database/dbdir/file_versions.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/scenefile.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/system/process.h"
#include "core/system/text.h"
#include "scripted_dialogs.h"
#include "tests/database/database_folder.h"
#include "tests/database/scene_fixture.h"

namespace
{

// A database that keeps two versions of each model, and a new element car-wheel
class SaveNames : public DatabaseFolder
{
  protected:
    void SetUp() override
    {
        DatabaseFolder::SetUp();
        // These options are global, so they are set here rather than taken over from an earlier
        // test.
        VN_elemdictSetSaveOptions(/*noMatTxt=*/0, /*keepOldVersions=*/0);
        db = makeDatabase("db");
        enter(db, "MODELS");
        VN_dbChapterSetNbVersions(db, "MODELS", 2);
        wheel = addElement(VN_CHAP_MODELS, "car-wheel.1-0");
    }

    void writeVersions(std::initializer_list<int> majors)
    {
        // The files only have to exist: the version is chosen by their names.
        for (const int major : majors)
            write("db/MODELS/car-wheel." + std::to_string(major) + "-0.hrc");
    }

    // Chooses a name for the element without writing its file. The list of old versions is emptied
    // first so that it tells about this call alone, whereas ask lives on between calls, as it does
    // during the save of a whole scene.
    VN_SaveAnswer find(__VN_Elem *elem)
    {
        old.clear();
        return VN_dbFindSaveName(dict, chapter(VN_CHAP_MODELS), chapters::models, elem, db, &ask,
                                 /*renameHierarchy=*/0, /*files=*/nullptr, &old);
    }

    DatabaseUser user;
    VN_DbInfo *db = nullptr;
    __VN_Elem *wheel = nullptr;
    // Nonzero as long as the user may be asked. The answers that count for all elements set it to
    // 0.
    int ask = 1;
    std::vector<std::string> old;
};

TEST_F(SaveNames, OfNewElementsAreAskedFor)
{
    // The new element is called 1-0, which is taken, and so is 2-0. The next free version is 3.
    writeVersions({1, 2});
    user.answers = {1}; // Save
    EXPECT_EQ(VN_SAVE_ELEMENT, find(wheel));
    EXPECT_EQ("New MODELS car-wheel.1-0|exists in database...|Change Name or Save New Version?",
              user.asked.at(0));
    EXPECT_STREQ("car-wheel.3-0", wheel->listNode->fullName);

    user.answers = {3}; // Cancel All
    EXPECT_EQ(VN_SAVE_CANCEL, find(wheel));
    // Saving version 3 would make version 1 superfluous, as two are kept, but a cancelled save
    // reports nothing.
    EXPECT_TRUE(old.empty());
    EXPECT_EQ(1, ask);

    user.answers = {2}; // Save All
    EXPECT_EQ(VN_SAVE_ELEMENT, find(wheel));
    EXPECT_EQ(0, ask);
    EXPECT_EQ(VN_SAVE_ELEMENT, find(wheel));
    // Four searches but three questions: after Save All the last one takes its answer without
    // asking.
    EXPECT_EQ(3u, user.asked.size());
}

// Settings and formulas are named after the scene, whose name was already asked for.
TEST_F(SaveNames, OfWhatIsNamedAfterTheSceneAreNotAskedFor)
{
    for (const auto &[kind, file] : {std::pair(VN_CHAP_EXPRESSIONS, "EXPRESSIONS/town.1-0.exp"),
                                     {VN_CHAP_SETUP_VANT, "SETUP_VANT/town.1-0.sts"}}) {
        // The file makes the name clash, which for a new model would lead to a question.
        write("db/" + std::string(file));
        enter(db, chapter(kind)->name);
        __VN_Elem *elem = addElement(kind, "town.1-0");
        EXPECT_EQ(VN_SAVE_ELEMENT,
                  VN_dbFindSaveName(dict, chapter(kind), VN_cid.id[kind], elem, db, &ask, 0, nullptr, &old));
        EXPECT_TRUE(user.asked.empty()) << file;
    }
}

TEST_F(SaveNames, OfLoadedElementsGoOnWithTheNextVersion)
{
    // Versions are compared as numbers, not as text: 9 is followed by 10, and the gap from 2 to 8
    // isn't filled.
    writeVersions({1, 9});
    wheel->isNew = VN_ELEM_SETTLED;
    EXPECT_EQ(VN_SAVE_ELEMENT, find(wheel));
    EXPECT_STREQ("car-wheel.10-0", wheel->listNode->fullName);
    EXPECT_TRUE(user.asked.empty());

    __VN_Elem *unknown = addElement(VN_CHAP_MODELS, "door.4-0");
    EXPECT_EQ(VN_SAVE_ELEMENT, find(unknown));
    // The version comes from the files and not from the element's own name. There is no file of a
    // door, so 4 becomes 1.
    EXPECT_STREQ("door.1-0", unknown->listNode->fullName);
}

// Without a user to ask, an element gets a new version, which loses nothing.
TEST_F(SaveNames, NeedNoAnswer)
{
    // No answers are queued here, so the search has to choose by itself: 1 is taken, which gives
    // 2.
    writeVersions({1});
    EXPECT_EQ(VN_SAVE_ELEMENT, find(wheel));
    EXPECT_STREQ("car-wheel.2-0", wheel->listNode->fullName);
}

TEST_F(SaveNames, TellWhichVersionsBecomeSuperfluousAndRemoveNone)
{
    // The save will add version 4. With two versions kept, 3 and 4 stay while 1 and 2 become
    // superfluous.
    writeVersions({1, 2, 3});
    wheel->isNew = VN_ELEM_SETTLED;
    find(wheel);
    ASSERT_EQ(2u, old.size());
    EXPECT_TRUE(old[0].ends_with("car-wheel.1-0.hrc"));
    // The search only lists the files. Removing them is left to the caller.
    EXPECT_TRUE(exists("db/MODELS/car-wheel.1-0.hrc"));

    // With this option the same files give an empty list, whatever number of versions the chapter
    // keeps.
    VN_elemdictSetSaveOptions(/*noMatTxt=*/0, /*keepOldVersions=*/1);
    find(wheel);
    EXPECT_TRUE(old.empty());
}

// Names of elements in scene files must not be able to lead to other folders.
TEST_F(SaveNames, AreNeverPaths)
{
    // The name must be cleaned up both in the editor and in the standalone renderer, which is a
    // global switch and therefore reset after the loop.
    for (const int standalone : {0, 1}) {
        __VN_Elem *elem = addElement(VN_CHAP_MODELS, "../../outside.1-0");
        VN_standaloneRenderer = standalone;
        find(elem);
        EXPECT_FALSE(strchr(elem->listNode->fullName, '/')) << elem->listNode->fullName;
    }
    VN_standaloneRenderer = 0;
}

// A shared element is overwritten under its own name, as a new version would not reach the others
// that use it. The former content goes to a .bak file beside it.
TEST_F(SaveNames, OfSharedElementsStay)
{
    write("db/MODELS/SHARE/car-wheel.1-0.hrc", "shared");
    wheel->shared = 1;
    VN_strSet(&wheel->listNode->subdir, "SHARE/");
    EXPECT_EQ(VN_SAVE_ELEMENT, find(wheel));
    EXPECT_STREQ("car-wheel.1-0", wheel->listNode->fullName);
    EXPECT_EQ("shared", read("db/MODELS/SHARE/car-wheel.1-0.bak"));

    // A file that can't be written leads to a question, even for a shared element. Answer 0 skips
    // this element, and answer 1 also skips the later ones by setting ask to 0.
    chmod(path("db/MODELS/SHARE/car-wheel.1-0.hrc").c_str(), 0444);
    user.answers = {0, 1};
    EXPECT_EQ(VN_SAVE_SKIP, find(wheel));
    // Only the first 33 characters are compared: the three dots that stand for the start of the
    // path, and the rest of the file name.
    EXPECT_EQ("...MODELS/SHARE/car-wheel.1-0.hrc", user.asked.at(0).substr(0, 33));
    EXPECT_EQ(VN_SAVE_SKIP_ALL, find(wheel));
    EXPECT_EQ(0, ask);
}

TEST_F(SaveNames, OfDescriptionsCancelTheSave)
{
    write("db/SCENES/town.1-0.dsc", "SDSC3.7 ELEMENTS EndOfELEMENTS ");
    __VN_Elem *scene = addElement(VN_CHAP_SCENES, "town.1-0");
    // The first call gets 3 and cancels the whole save, which is the result 0. The second gets 1
    // and moves on to version 2.
    user.answers = {3, 1};
    EXPECT_EQ(0, VN_dbCheckWriteDescriptionFile(db, dict, nullptr, scene, 0, &ask));
    EXPECT_EQ(1, VN_dbCheckWriteDescriptionFile(db, dict, nullptr, scene, 0, &ask));
    EXPECT_STREQ("town.2-0", scene->listNode->fullName);
    // Both answers are used up by now. With 1 as the fifth argument the name stays as it is.
    EXPECT_EQ(1, VN_dbCheckWriteDescriptionFile(db, dict, nullptr, scene, 1, &ask));
    EXPECT_STREQ("town.2-0", scene->listNode->fullName);
}

// ---- Saves without materials and textures

class RestrictedSave : public SceneTest
{
  protected:
    void SetUp() override
    {
        SceneTest::SetUp();
        VN_elemdictSetSaveOptions(/*noMatTxt=*/1, /*keepOldVersions=*/0);
    }

    void TearDown() override
    {
        // The options outlive the test, so later tests would also save without materials if they
        // weren't reset.
        VN_elemdictSetSaveOptions(/*noMatTxt=*/0, /*keepOldVersions=*/0);
        SceneTest::TearDown();
    }

    void relate(VN_ChapKind from, int source, VN_ChapKind to, int dest, int id, int group = VN_RELGR_RENDER)
    {
        // A relation needs a rule for its id. It is added at the first use only, so that several
        // relations can share it.
        if (VN_reldictGetRelNbRules(&rules, id) == 0)
            addRule(id, chapter(from), chapter(to), group, VN_RELGR_PARAM, 1, 32767);
        VN_elemdictAddSerialRelation(&dict, &rules, chapter(from), chapter(to), group, VN_RELGR_PARAM, source,
                                     dest, id, 1, 1, 0, nullptr, 1, 0);
    }

    void animate(VN_ChapKind kind, int index)
    {
        // The id of the animation relation depends on the chapter of the animated element.
        relate(kind, index, VN_CHAP_ANIMATION, add(VN_CHAP_ANIMATION, "curve"),
               VN_relGetAnimFRelFromChapter(chapter(kind)), VN_RELGR_PARAM);
    }

    bool leftOut(VN_ChapKind kind, int index)
    {
        return vn_elemCheckRestrictedSave(&dict, chapter(kind), elem(kind, index), /*deep=*/1);
    }
};

TEST_F(RestrictedSave, KeepsMaterialsOfModelsWithAnAnimatedOne)
{
    addModel("model");
    addModel("beside");
    for (const char *name : {"still", "moving", "other", "spare"})
        add(VN_CHAP_MATERIALS, name);
    // The model "beside" gets "other", while "model" gets both "still" and "moving". "spare"
    // belongs to no model.
    relate(VN_CHAP_MODELS, 1, VN_CHAP_MATERIALS, 2, VN_REL_MODEL_MATERIAL);
    relate(VN_CHAP_MODELS, 0, VN_CHAP_MATERIALS, 0, VN_REL_MODEL_MATERIAL);
    relate(VN_CHAP_MODELS, 0, VN_CHAP_MATERIALS, 1, VN_REL_MODEL_MATERIAL);
    animate(VN_CHAP_MATERIALS, 1);
    // "still" has no animation, but it shares its model with "moving", and the materials of a
    // model are kept or left out together.
    EXPECT_FALSE(leftOut(VN_CHAP_MATERIALS, 0));
    EXPECT_FALSE(leftOut(VN_CHAP_MATERIALS, 1));
    EXPECT_TRUE(leftOut(VN_CHAP_MATERIALS, 2));
    EXPECT_FALSE(leftOut(VN_CHAP_MATERIALS, 3)) << "no model brings it back";
    EXPECT_FALSE(leftOut(VN_CHAP_MODELS, 0));

    VN_elemdictSetSaveOptions(/*noMatTxt=*/0, /*keepOldVersions=*/0);
    EXPECT_FALSE(leftOut(VN_CHAP_MATERIALS, 2));
}

TEST_F(RestrictedSave, KeepsTexturesWithTheirMaterialAndBackwards)
{
    __VN_LclMap picture = {};
    __VN_Material material = {};
    // The material also points to its picture directly, in addition to the relation below.
    material.texture2D = &picture;
    addModel("model");
    add(VN_CHAP_MATERIALS, "material", &material);
    add(VN_CHAP_TEXTURES2D, "picture", &picture);
    add(VN_CHAP_TEXTURES3D, "solid");
    relate(VN_CHAP_MODELS, 0, VN_CHAP_MATERIALS, 0, VN_REL_MODEL_MATERIAL);
    relate(VN_CHAP_MATERIALS, 0, VN_CHAP_TEXTURES2D, 0, VN_REL_LOCAL_TEXTURE2D);
    relate(VN_CHAP_MATERIALS, 0, VN_CHAP_TEXTURES3D, 0, VN_REL_LOCAL_TEXTURE3D);
    EXPECT_TRUE(leftOut(VN_CHAP_MATERIALS, 0));
    EXPECT_TRUE(leftOut(VN_CHAP_TEXTURES2D, 0));
    EXPECT_TRUE(leftOut(VN_CHAP_TEXTURES3D, 0));

    // One animated texture keeps the whole group: the solid texture itself, then its material, and
    // through the material the picture as well.
    animate(VN_CHAP_TEXTURES3D, 0);
    EXPECT_FALSE(leftOut(VN_CHAP_TEXTURES3D, 0));
    EXPECT_FALSE(leftOut(VN_CHAP_MATERIALS, 0));
    EXPECT_FALSE(leftOut(VN_CHAP_TEXTURES2D, 0)); // it is needed by its material
    // Without the deep check only the picture itself counts, and that isn't animated.
    EXPECT_TRUE(
        vn_elemCheckRestrictedSave(&dict, chapter(VN_CHAP_TEXTURES2D), elem(VN_CHAP_TEXTURES2D, 0), 0));
}

} // namespace
