/*
 * Runs the copying of a scene's pictures into a database on real files in a test folder. A typical
 * test writes pictures, registers textures that name them, queues the answers to the dialogs, and
 * then calls copy(). Afterwards it compares the names held by the textures, the contents of the
 * PICTURES folder and the questions that were asked. Answers must be queued before copy(), because
 * the dialogs come up while it runs. A texture and its entry in the scene's picture list are
 * separate objects, so addTexture() makes both.
 */
#include <memory>
#include <set>

#include "core/database/dbdir/picture_copies.h"
#include "core/database/scenefile.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/graflist.h"
#include "core/system/text.h"
#include "tests/database/database_folder.h"
#include "tests/editor/database/scripted_dialogs.h"

namespace
{

// The vectors own the textures and list entries; the dictionary and the scene's picture list only
// point to them. The strings inside are C strings that the copying may exchange, so TearDown()
// frees whatever they point to by then.
class ScenePictures : public DatabaseFolder
{
  protected:
    DatabaseUser user;
    VN_DbInfo *db = nullptr;
    std::vector<std::unique_ptr<__VN_LclMap>> textures;
    std::vector<std::unique_ptr<glb_map>> maps;

    void SetUp() override
    {
        DatabaseFolder::SetUp();
        db = makeDatabase("db");
        VN_grafListCreate();
        // The picture list starts out empty, so that a test sees only the entries made by
        // addTexture().
        pictures() = nullptr;
    }
    void TearDown() override
    {
        VN_elemlistDispose(chapter(VN_CHAP_PICTURES), /*keepSelectedNodes=*/0);
        // The entries belong to the vector and their names are freed below, so the list must let
        // go of them first.
        pictures() = nullptr;
        for (const auto &texture : textures) {
            free(texture->picName);
            // Stays null for a texture that was never given a file name, which free() accepts.
            free(texture->fileName);
        }
        for (const auto &map : maps)
            free(map->name);
        DatabaseFolder::TearDown();
    }

    // Returns the head of the list by reference, so that tests can empty the list and addTexture()
    // can put entries in front.
    static glb_map *&pictures() { return VN_grafLists[VN_procData->grafIndex].mapList; }

    // shown: in a sequence, the frame at the scene's current time
    __VN_LclMap *addTexture(const std::string &picture, int sequence = 0, const std::string &shown = "")
    {
        __VN_LclMap *texture = textures.emplace_back(new __VN_LclMap()).get();
        // Pictures are named without their ending: "outside/wall" stands for the file
        // outside/wall.pic. Lists are named with theirs, as in "outside/shots.txt".
        texture->picName = strdup(path(picture).c_str());
        texture->anim = sequence;
        __VN_Elem *elem = addElement(VN_CHAP_TEXTURES2D, "texture.1-0", texture);
        // Clears the marks of a new element, so that a mark found after copy() was set by the
        // copying.
        elem->isNew = elem->dirty = 0;

        glb_map *map = maps.emplace_back(new glb_map()).get();
        map->name = strdup(path(shown.empty() ? picture : shown).c_str());
        // New entries go to the front, so pictures() is the entry of the texture added last.
        map->next = pictures();
        pictures() = map;
        return texture;
    }
    bool copy() { return VN_dbCopyScenePictures(dict, db, /*selectedOnly=*/0); }

    // Gives the names of the files that begin with the given text, separated by blanks. The set
    // sorts them, as a directory is read in no particular order. The dot matters in the start:
    // "walk." doesn't find walk_2.1.pic, but "walk" does.
    std::string framesOf(const std::string &chapter, const std::string &start) const
    {
        std::set<std::string> names;
        for (const auto &entry : std::filesystem::directory_iterator(path(chapter)))
            if (const std::string name = entry.path().filename(); name.starts_with(start))
                names.insert(name);
        std::string text;
        for (const std::string &name : names)
            text += (text.empty() ? "" : " ") + name;
        return text;
    }
};

TEST_F(ScenePictures, AreCopiedAndShownFromTheDatabase)
{
    write("outside/wall.pic", "wall");
    write("outside/car.1.pic");
    write("outside/car.2.pic");
    // Begins like a frame of the sequence but has no number, so it must stay behind.
    write("outside/car.old.pic");
    write("db/PICTURES/inside.pic");
    __VN_LclMap *wall = addTexture("outside/wall"), *car = addTexture("outside/car.1", 1),
                *inside = addTexture("db/PICTURES/inside"), *missing = addTexture("outside/missing");
    addTexture("outside/noIcon");

    user.answers = {0};
    EXPECT_TRUE(copy());
    // Compares 47 characters, the length of the expected text, so the rest of the question is left
    // open.
    EXPECT_EQ("There are 5 pict. in this scene, 3 of which are", user.asked[0].substr(0, 47));
    EXPECT_EQ(path("db/PICTURES/wall"), wall->picName);
    EXPECT_EQ(path("db/PICTURES/wall.pic"), wall->fileName);
    EXPECT_EQ("wall", read("db/PICTURES/wall.pic"));
    EXPECT_EQ(path("db/PICTURES/car.1"), car->picName);
    // No texture names this frame. It comes along because the texture of car.1 is a sequence.
    EXPECT_TRUE(exists("db/PICTURES/car.2.pic"));
    EXPECT_FALSE(exists("db/PICTURES/car.old.pic"));
    EXPECT_EQ(path("db/PICTURES/inside"), inside->picName);
    EXPECT_EQ(path("outside/missing"), missing->picName); // not replaced by a missing file
    EXPECT_NE(0, chapter(VN_CHAP_TEXTURES2D)->elems[0]->dirty);
    EXPECT_EQ(VN_ELEM_SETTLED, chapter(VN_CHAP_TEXTURES2D)->elems[0]->isNew)
        << "the user would be asked for another name";
    // Elements are in the order of the addTexture() calls, so this is the picture that was already
    // inside. Its texture keeps its name and has nothing new to save.
    EXPECT_EQ(0, chapter(VN_CHAP_TEXTURES2D)->elems[2]->dirty);
}

TEST_F(ScenePictures, OfOneNameDoNotReplaceEachOther)
{
    write("a/wall.pic", "a");
    write("b/wall.pic", "b");
    __VN_LclMap *a = addTexture("a/wall"), *b = addTexture("b/wall");
    user.answers = {1}; // "Copy All"
    EXPECT_TRUE(copy());
    EXPECT_NE(std::string(a->picName), b->picName);
    // Which of the two keeps the plain name is left open, so the file is found through the
    // texture. read() takes paths relative to the test folder.
    EXPECT_EQ("a", read(std::filesystem::relative(a->fileName, folder)));
    EXPECT_EQ("b", read(std::filesystem::relative(b->fileName, folder)));
}

// Pictures in the database may be used by other scenes, and by other textures of this one.
TEST_F(ScenePictures, LeaveOthersOfTheirNameAlone)
{
    write("db/PICTURES/ball.pic", "ball");
    // File names are in UTF-8, while the texture below names the same picture with the single byte
    // \xe4. The clash is only found if the name is converted before the lookup.
    write("db/PICTURES/W\u00e4nde.pic", "other");
    // The sequence outside has only the frames 1 and 2. Copied as walk.1 and walk.2, it would gain
    // this one as a third, so it needs another name although no file would be overwritten.
    write("db/PICTURES/walk.3.pic", "other");
    write("db/PICTURES/same.pic", "same");
    write("outside/ball.pic", "floor");
    write("outside/W\u00e4nde.pic", "walls");
    write("outside/walk.1.pic", "one");
    write("outside/walk.2.pic", "two");
    write("outside/same.pic", "same");
    __VN_LclMap *ball = addTexture("db/PICTURES/ball"), *floor = addTexture("outside/ball"),
                *walls = addTexture("outside/W\xe4nde"),
                *walk = addTexture("outside/walk.1", 1, "outside/walk.2"), *same = addTexture("outside/same");

    user.answers = {1}; // "Copy All"
    EXPECT_TRUE(copy());
    // A picture of the same name gets "_2" if its content differs. The one with equal content
    // shares the file that is there. For the sequence, the name is that of frame 1 and the file
    // that of frame 2, which shows that both were renamed alike.
    const struct {
        __VN_LclMap *texture;
        const char *picture, *file, *content;
    } cases[] = {{ball, "ball", "ball.pic", "ball"},
                 {floor, "ball_2", "ball_2.pic", "floor"},
                 {walls, "W\xe4nde_2", "W\u00e4nde_2.pic", "walls"},
                 {walk, "walk_2.1", "walk_2.2.pic", "two"},
                 {same, "same", "same.pic", "same"}};
    for (const auto &given : cases) {
        EXPECT_EQ(path("db/PICTURES/") + given.picture, given.texture->picName);
        EXPECT_EQ(given.content, read(std::string("db/PICTURES/") + given.file)) << given.file;
    }
    EXPECT_EQ("other", read("db/PICTURES/W\u00e4nde.pic"));
    EXPECT_EQ("other", read("db/PICTURES/walk.3.pic"));
    EXPECT_FALSE(exists("db/PICTURES/walk.1.pic"));
}

// The copied list must name the copied pictures, as another computer may not have the original ones.
TEST_F(ScenePictures, OfAListComeAlongWithOneThatNamesThem)
{
    write("db/PICTURES/one.pic", "other");
    write("db/PICTURES/shots.txt", "other\n");
    write("outside/one.pic", "1");
    write("outside/two.pic", "2");
    const std::string missing = path("outside/missing"), inside = path("db/PICTURES/one");
    // The lines are a picture with its ending, an empty line, one without its ending, one without
    // a file, one already in the database, and the first picture again under its shorter name.
    write("outside/shots.txt", path("outside/one.pic") + "\n\n" + path("outside/two") + "\n" + missing +
                                   "\n" + inside + "\n" + path("outside/one") + "\n");
    __VN_LclMap *texture = addTexture("outside/shots.txt", VN_T2D_SCRIPT, "outside/two");

    user.answers = {1}; // "Copy All"
    EXPECT_TRUE(copy());
    EXPECT_EQ(path("db/PICTURES/shots_2.txt"), texture->picName);
    // Line by line: one.pic becomes one_2, as the database has another "one"; the empty line
    // stays; two keeps its name; the missing and the inside picture are left as they were; the
    // last line gets the same copy as the first.
    EXPECT_EQ(inside + "_2\n\n" + path("db/PICTURES/two") + "\n" + missing + "\n" + inside + "\n" + inside +
                  "_2\n",
              read("db/PICTURES/shots_2.txt"));
    EXPECT_EQ("1", read("db/PICTURES/one_2.pic"));
    EXPECT_EQ("other", read("db/PICTURES/one.pic"));
    EXPECT_EQ("2", read("db/PICTURES/two.pic"));
    EXPECT_NE(0, chapter(VN_CHAP_TEXTURES2D)->elems[0]->dirty);

    // Once all pictures are there, no question is asked.
    pictures() = nullptr;
    EXPECT_TRUE(copy());
    // The questions of both calls add up here, so 1 means that the second call asked nothing.
    EXPECT_EQ(1u, user.asked.size());
}

// A scene from somewhere else could name any private file of the user as its picture list.
TEST_F(ScenePictures, NeverBringAPrivateTextAlong)
{
    using std::filesystem::perms;
    const auto isPrivate = [this](const std::string &file) {
        return (std::filesystem::status(path(file)).permissions() &
                (perms::group_read | perms::others_read)) == perms::none;
    };
    write("home/key", "-----BEGIN KEY-----\nabc\n");
    // The first line names no picture, so it stands for text that must not get into the copy.
    write("home/shots.txt", "secret\n" + path("home/one") + "\n");
    write("home/one.pic", "1");
    for (const char *file : {"home/key", "home/shots.txt", "home/one.pic"})
        std::filesystem::permissions(path(file), perms::owner_read | perms::owner_write);
    __VN_LclMap *key = addTexture("home/key", VN_T2D_SCRIPT, "outside/noIcon");
    EXPECT_TRUE(copy());
    // No line of the key file names a picture, so it isn't offered for copying at all.
    EXPECT_EQ(0u, user.asked.size());

    __VN_LclMap *list = addTexture("home/shots.txt", VN_T2D_SCRIPT, "outside/noIcon");
    write("db/PICTURES/one.pic", "other");
    user.answers = {1}; // "Copy All"
    EXPECT_TRUE(copy());
    EXPECT_EQ(path("home/key"), key->picName);
    EXPECT_FALSE(exists("db/PICTURES/key"));
    EXPECT_EQ(path("db/PICTURES/shots.txt"), list->picName);
    // The line that names no picture is emptied but not removed, so the picture after it stays on
    // the second line.
    EXPECT_EQ("\n" + path("db/PICTURES/one_2") + "\n", read("db/PICTURES/shots.txt"));
    EXPECT_TRUE(isPrivate("db/PICTURES/shots.txt"));
    EXPECT_TRUE(isPrivate("db/PICTURES/one_2.pic"));

    // Replacing a public file with a private one must not make it public.
    __VN_LclMap *one = addTexture("home/one");
    user.answers = {0, 0}; // "Copy", "Yes"
    EXPECT_TRUE(copy());
    EXPECT_EQ(path("db/PICTURES/one"), one->picName);
    // This file was the public "other" until now, so the permissions must come from the new
    // picture and not from the replaced one.
    EXPECT_TRUE(isPrivate("db/PICTURES/one.pic"));
}

// Textures find the frames of a sequence by their names, so a copied picture must not look like another frame.
TEST_F(ScenePictures, JoinNoSequenceOfOthers)
{
    for (const char *frame : {"1", "2", "3"}) {
        write(std::string("db/PICTURES/walk.") + frame + ".pic", frame);
        write(std::string("again/walk.") + frame + ".pic", frame);
        write(std::string("list/run.") + frame + ".pic", frame);
    }
    // The first three frames equal those in the database, but this one would lengthen the sequence
    // there. So all four are copied under a new name.
    write("again/walk.4.pic", "4");
    write("single/walk.5.pic", "5");
    write("list/walk.6.pic", "6");
    write("list/shots.txt",
          path("list/run.1") + "\n" + path("list/walk.6") + "\n" + path("list/run.3") + "\n");
    __VN_LclMap *again = addTexture("again/walk.1", VN_T2D_NUMBERED), *single = addTexture("single/walk.5"),
                *list = addTexture("list/shots.txt", VN_T2D_SCRIPT, "list/run.1");

    user.answers = {1}; // "Copy All"
    EXPECT_TRUE(copy());
    // Single pictures get the "_2" after their number, as in walk.5_2, and so no longer end like a
    // frame of "walk". A sequence gets it before the number, as in walk_2.1, and so stays a
    // sequence.
    EXPECT_EQ("walk.1.pic walk.2.pic walk.3.pic walk.5_2.pic walk.6_2.pic",
              framesOf("db/PICTURES/", "walk."));
    EXPECT_EQ(path("db/PICTURES/walk_2.1"), again->picName);
    EXPECT_EQ("walk_2.1.pic walk_2.2.pic walk_2.3.pic walk_2.4.pic", framesOf("db/PICTURES/", "walk_2."));
    EXPECT_EQ("5", read(std::filesystem::relative(single->fileName, folder)));
    EXPECT_EQ(path("db/PICTURES/run.1") + "\n" + path("db/PICTURES/walk.6_2") + "\n" +
                  path("db/PICTURES/run.3") + "\n",
              read(std::filesystem::relative(list->picName, folder)));
    EXPECT_EQ("6", read("db/PICTURES/walk.6_2.pic"));
}

TEST_F(ScenePictures, OfALongListStayOnceTheyHaveCome)
{
    std::string names;
    for (int frame = 0; frame < 1000; ++frame) {
        const std::string picture = "film/walk." + std::to_string(frame);
        write(picture + ".pic", "x");
        names += path(picture) + "\n";
    }
    write("film/shots.txt", names);

    // Each call uses a new PictureCopies, so the second one can't remember the first and must tell
    // from the files alone that nothing is left to do.
    const std::string list = PictureCopies(path("db/PICTURES/")).copyList(path("film/shots.txt"));
    EXPECT_EQ(path("db/PICTURES/shots.txt"), list);
    EXPECT_EQ(list, PictureCopies(path("db/PICTURES/")).copyList(list)) << "they stay where they are";
    // The last frame keeps its plain name, although 999 frames of the same list were there before
    // it. Frames of one list must not count as strangers to each other.
    EXPECT_TRUE(exists("db/PICTURES/walk.999.pic"));
}

// The command-line host writes frame numbers with four digits.
TEST_F(ScenePictures, OfAListInTheDatabaseComeAsFramesToo)
{
    write("db/PICTURES/inside.pic");
    write("outside/board.0007.pic", "7");
    // The list is in the database already, but its picture isn't. The list is not changed in
    // place; the texture gets a new one, shots_2.txt.
    write("db/PICTURES/shots.txt", path("outside/board.7") + "\n");
    const __VN_LclMap *texture = addTexture("db/PICTURES/shots.txt", VN_T2D_SCRIPT, "db/PICTURES/inside");
    user.answers = {1}; // "Copy All"
    EXPECT_TRUE(copy());
    EXPECT_EQ(path("db/PICTURES/shots_2.txt"), texture->picName);
    EXPECT_EQ(path("db/PICTURES/board.7") + "\n", read("db/PICTURES/shots_2.txt"));
    // The copy is named as the list writes it, with 7 and not 0007.
    EXPECT_EQ("7", read("db/PICTURES/board.7.pic"));
}

TEST_F(ScenePictures, OfAListAreToldWhenTheyCantCome)
{
    // Makes a directory named folder.pic, so the name exists but can't be copied as a picture.
    write("outside/folder.pic/file", "no picture");
    write("outside/one.pic", "1");
    write("outside/shots.txt", path("outside/one") + "\n" + path("outside/folder") + "\n");
    addTexture("outside/shots.txt", VN_T2D_SCRIPT, "outside/one");
    user.answers = {1, 0};
    EXPECT_TRUE(copy());
    ASSERT_EQ(2u, user.asked.size());
    EXPECT_EQ("File transfer failed for 1 pictures!", user.asked[1].substr(0, 36));
    // The picture that failed keeps its old path in the copied list, and the others still come.
    EXPECT_EQ(path("db/PICTURES/one") + "\n" + path("outside/folder") + "\n", read("db/PICTURES/shots.txt"));
}

TEST_F(ScenePictures, StayWhenTheUserSaysSo)
{
    write("outside/wall.pic", "new");
    write("db/PICTURES/wall.pic", "old");
    __VN_LclMap *wall = addTexture("outside/wall");
    // A 2 to the first question leaves the pictures outside but still succeeds, while a 3 makes
    // copy() return 0, as does a 2 to the question about replacing. None of these may touch the
    // file or the texture, so the cases can share one setup.
    const struct {
        std::deque<int> answers;
        int result;
    } cases[] = {{{2}, 1}, {{3}, 0}, {{0, 2}, 0}, {{}, 1}};
    for (const auto &given : cases) {
        user.answers = given.answers;
        EXPECT_EQ(given.result, copy());
        EXPECT_EQ("old", read("db/PICTURES/wall.pic"));
        EXPECT_EQ(path("outside/wall"), wall->picName);
    }
    user.answers = {0, 0};
    EXPECT_TRUE(copy());
    EXPECT_EQ("new", read("db/PICTURES/wall.pic"));

    // The answer "No" only holds for the other picture.
    write("db/PICTURES/wall.pic", "old");
    // The copying above made both names point into the database. They are set back, or there would
    // be nothing left to copy.
    VN_strSet(&wall->picName, path("outside/wall").c_str());
    VN_strSet(&pictures()->name, wall->picName);
    // The second answer refuses to replace the old picture, but doesn't cancel: the new one is
    // copied beside it as wall_2.
    user.answers = {0, 1};
    EXPECT_TRUE(copy());
    EXPECT_EQ("old", read("db/PICTURES/wall.pic"));
    EXPECT_EQ(path("db/PICTURES/wall_2"), wall->picName);
}

// The frame named by the texture may be the one that is missing in the database.
TEST_F(ScenePictures, OfASequenceReplaceAllOfItsName)
{
    write("outside/walk.1.pic", "new");
    write("outside/walk.2.pic", "new");
    write("db/PICTURES/walk.2.pic", "old");
    const __VN_LclMap *walk = addTexture("outside/walk.1", VN_T2D_NUMBERED);
    // The second question must come although walk.1 is free in the database, since walk.2 isn't.
    user.answers = {0, 0}; // "Copy", "Yes"
    EXPECT_TRUE(copy());
    EXPECT_EQ(path("db/PICTURES/walk.1"), walk->picName);
    EXPECT_EQ("new", read("db/PICTURES/walk.2.pic"));
    EXPECT_EQ("walk.1.pic walk.2.pic", framesOf("db/PICTURES", "walk"));
}

// One texture plays the sequence, the other one shows a single frame of it. The scene lists both frames.
TEST_F(ScenePictures, OfASequenceMayAlsoStandStill)
{
    for (const char *frame : {"1", "2", "3"})
        write(std::string("outside/walk.") + frame + ".pic", frame);
    for (const int answer : {0, 1}) { // "Copy", "Copy All"
        pictures() = nullptr;
        const __VN_LclMap *playing = addTexture("outside/walk.1", VN_T2D_NUMBERED, "outside/walk.3"),
                          *still = addTexture("outside/walk.2");
        // There is only one answer, as the single frame belongs to the sequence copied with it and
        // so needs neither another question nor another name. In the second round, the copies of
        // the first are already there.
        user.answers = {answer};
        EXPECT_TRUE(copy());
        EXPECT_EQ(path("db/PICTURES/walk.1"), playing->picName);
        EXPECT_EQ(path("db/PICTURES/walk.2"), still->picName);
    }
}

// A colleague replaces the picture after the question was shown, so the answer doesn't hold for the new one.
TEST_F(ScenePictures, ReplaceOnlyWhatTheUserWasAskedAbout)
{
    write("outside/wall.pic", "new");
    write("db/PICTURES/wall.pic", "old");
    __VN_LclMap *wall = addTexture("outside/wall");
    int questions = 0;
    gl::simulateUser(gl::Person{[] { return true; },
                                [&]() -> std::vector<gl::Step> {
                                    // Changes the file while the second question is open, after
                                    // the program has seen the old content and before the answer
                                    // arrives.
                                    if (++questions == 2)
                                        write("db/PICTURES/wall.pic", "a colleague's");
                                    // "Copy", "Yes"
                                    const VN_Scroll &first = vn_dialogsShown().back()->items[0];
                                    return {gl::pointer(first.x1 + 5, first.y1 + 5), gl::press(gl::LEFTMOUSE),
                                            gl::release(gl::LEFTMOUSE)};
                                }});
    EXPECT_TRUE(copy());
    EXPECT_EQ(2, questions);
    EXPECT_EQ("a colleague's", read("db/PICTURES/wall.pic"));
    // The "Yes" is not applied to the colleague's picture. The copy takes a free name instead,
    // without a third question.
    EXPECT_EQ("new", read("db/PICTURES/wall_2.pic"));
    EXPECT_EQ(path("db/PICTURES/wall_2"), wall->picName);
}

} // namespace
