/*
 * Checks which file a 2D texture's picture name leads to: the name of a single frame, the search
 * through folders and databases, and the name that stays when nothing is found. The fixture points
 * two global folders into the test's own folder and keeps one texture, which a test reuses from
 * call to call. A search registers that texture as an element, runs with stderr captured and
 * leaves its return value and messages in the fixture, so both must be read before the next search
 * replaces them.
 */
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"

#include <unistd.h>

#include "core/system/process.h"
#include "core/system/text.h"
#include "tests/database/database_folder.h"

namespace
{

class TexturePicture : public DatabaseFolder
{
  protected:
    void SetUp() override
    {
        DatabaseFolder::SetUp();
        // The old pointers are kept before they are overwritten, since TearDown has to put them
        // back for tests that follow in the same process.
        formerTextures = VN_texturePath;
        formerResources = VN_resdir;
        VN_texturePath = stringCopy(path("textures").c_str());
        VN_resdir = stringCopy(path("resources").c_str());
        texture = VN_textureAllocate();
    }

    void TearDown() override
    {
        VN_txt2dDispose(/*model=*/nullptr, &texture);
        // These are the copies made in SetUp. Once they are freed, the globals must get their
        // former values back, or they would go on pointing to freed memory.
        free(VN_texturePath);
        free(VN_resdir);
        VN_texturePath = formerTextures;
        VN_resdir = formerResources;
        DatabaseFolder::TearDown();
    }

    std::string fileName(int anim, const std::string &picture, int frame)
    {
        texture->anim = int16_t(anim);
        VN_strSet(&texture->picName, picture.c_str());
        VN_setFileName(texture, frame);
        // A null file name becomes an empty string, because a std::string must not be built from a
        // null pointer.
        return texture->fileName ? texture->fileName : "";
    }

    // The picture's name after the search, without the test's folder.
    std::string find(const std::string &picture, int anim = VN_T2D_STILL, int copyMode = 0,
                     VN_DbInfo *db = nullptr)
    {
        texture->anim = int16_t(anim);
        VN_strSet(&texture->picName, picture.c_str());
        __VN_Elem *elem = addElement(VN_CHAP_TEXTURES2D, "texture.txt", texture);
        testing::internal::CaptureStderr();
        found = VN_texture2DVerifyPicturePath(&VN_dbdir, db, dict, elem, /*recursing=*/0, copyMode);
        messages = testing::internal::GetCapturedStderr();
        // The element lets go of the texture, which stays with the fixture: the next search uses
        // it again and TearDown disposes of it.
        elem->data = nullptr;

        // A result inside the test's folder loses that folder's path, while a name that was not
        // found, such as "mine", comes back as it is.
        const std::string name = texture->picName, root = path("");
        return name.starts_with(root) ? name.substr(root.size()) : name;
    }

    __VN_LclMap *texture = nullptr;
    int found = 0;
    std::string messages;

  private:
    char *formerTextures = nullptr, *formerResources = nullptr;
};

TEST_F(TexturePicture, FileOfAFrame)
{
    write("script", "one\n  two.pic  \r\n\nfour.v2.pic");
    const std::string script = path("script"), standIn = path("resources/noIcon");
    // A numbered picture has the part after its last dot replaced by the frame, or gets one added:
    // "wall.1" and "wall" both give "wall.7" for frame 7. Dots before the last slash don't count,
    // so "/proj.v2/wall" keeps its folder.
    const struct {
        int anim;
        std::string picture;
        int frame;
        std::string expected;
    } cases[] = {
        {VN_T2D_STILL, "wall.1", 7, "wall.1"},      {VN_T2D_NUMBERED, "wall.1", 7, "wall.7"},
        {VN_T2D_NUMBERED, "wall", 7, "wall.7"},     {VN_T2D_NUMBERED, "/proj.v2/wall", 7, "/proj.v2/wall.7"},
        {VN_T2D_NUMBERED, "./wall", 7, "./wall.7"}, {VN_T2D_SCRIPT, script, 2, "two"},
        {VN_T2D_SCRIPT, script, 4, "four.v2"},      {VN_T2D_SCRIPT, script, 3, standIn}, // the line is empty
        {VN_T2D_SCRIPT, script, 5, standIn},        {VN_T2D_SCRIPT, script, 0, standIn},
        {VN_T2D_SCRIPT, path("missing"), 1, ""},
    };
    testing::internal::CaptureStderr();
    for (const auto &test : cases)
        EXPECT_EQ(test.expected, fileName(test.anim, test.picture, test.frame))
            << test.picture << " " << test.frame;
    EXPECT_NE(std::string::npos,
              testing::internal::GetCapturedStderr().find("Cannot find frame 5 in script '" + script +
                                                          "'. Using default picture."));
}

TEST_F(TexturePicture, OfADamagedTextureIsToldByTheTexturesName)
{
    VN_strSet(&texture->name, "wood");
    EXPECT_EQ("", find(""));
    EXPECT_NE(messages.npos, messages.find("The texture wood is damaged: it names no picture")) << messages;

    // One capture spans both calls, so the loop below can look for the two messages in the same
    // text.
    testing::internal::CaptureStderr();
    EXPECT_EQ("", fileName(7, "wall", 1));
    texture->method = 99;
    VN_txt2dSetWrap(nullptr, texture);
    messages = testing::internal::GetCapturedStderr();
    for (const char *told : {"wood is damaged: its kind of animation", "wood is damaged: its mapping"})
        EXPECT_NE(messages.npos, messages.find(told)) << messages;
}

TEST_F(TexturePicture, OnlyOneEndingIsStripped)
{
    // Blanks and the line end go first, otherwise ".pic" would not be at the end: " a.pic.pic\n"
    // becomes "a.pic.pic" and then "a.pic". Where nothing would be left, the result is null and
    // not an empty string.
    char twice[] = " a.pic.pic\n", other[] = "photo.PIC", blank[] = " \t ", bare[] = ".pic";
    EXPECT_STREQ("a.pic", VN_stripPicExtension(twice));
    EXPECT_STREQ("photo.PIC", VN_stripPicExtension(other));
    EXPECT_EQ(nullptr, VN_stripPicExtension(blank));
    EXPECT_EQ(nullptr, VN_stripPicExtension(bare));
}

TEST_F(TexturePicture, IsLookedForWhereItMayHaveGone)
{
    VN_DbInfo *master = makeDatabase("master"), *own = makeDatabase("own");
    // This flag makes the first database a master, which is searched whichever database is
    // current. The other one is searched when it is passed as the current one.
    master->system = 1;
    for (const char *file :
         {"textures/stone.pic", "master/PICTURES/tiles.1-0.pic", "master/PICTURES/floor/wood.pic",
          "own/PICTURES/mine.pic", "textures/wall.5.pic"})
        write(file);

    EXPECT_EQ("textures/stone", find("stone"));
    EXPECT_EQ("textures/stone", find("stone.rgb")) << "the ending was another one";
    // The lost folder is dropped and "tiles" is looked up by its name. The stored file is
    // "tiles.1-0.pic", so a numbered suffix in the database does not prevent the match.
    EXPECT_EQ("master/PICTURES/tiles.1-0", find("/lost/tiles"));
    EXPECT_NE(messages.npos, messages.find("The picture tiles is taken from the database master"));
    EXPECT_EQ("master/PICTURES/floor/wood", find("wood"));
    EXPECT_EQ("own/PICTURES/mine", find("mine", VN_T2D_STILL, /*copyMode=*/0, own));
    EXPECT_EQ(1, found);
    EXPECT_EQ("mine", find("mine")) << "neither a master database nor the current one";
    EXPECT_EQ(0, found);
    // A database that isn't valid drops out of the search, so the picture found above is now lost.
    master->valid = 0;
    EXPECT_EQ("tiles", find("tiles"));
}

TEST_F(TexturePicture, ALostOneKeepsItsName)
{
    // Set beforehand to show that a failed search leaves the crop settings alone.
    texture->cropOn = 1;
    for (const char *name : {"lost", "lost.v2", "/nowhere/lost.1.2"})
        for (const int copyMode : {1, 0}) {
            EXPECT_EQ(name, find(name, VN_T2D_STILL, copyMode));
            EXPECT_EQ(0, found);
            // A lost picture is reported when copyMode is 0, and passed over in silence when it is
            // 1.
            EXPECT_EQ(copyMode == 0, messages.find("The picture " + std::string(name)) != messages.npos);
        }
    EXPECT_EQ(1, texture->cropOn);
    EXPECT_EQ("lost.1", find("lost.1", VN_T2D_NUMBERED));
    EXPECT_EQ("lost", find("lost", VN_T2D_NUMBERED));

    // This name stands for no picture at all, so its absence is not worth a message.
    EXPECT_EQ("NO_NAME", find("NO_NAME"));
    EXPECT_EQ("", messages);
    EXPECT_EQ("resources/noIcon", find("/their/rsrc/noIcon")) << "another installation's";
}

// A folder of databases was copied. The scenes in the copy still refer to the pictures of the original.
TEST_F(TexturePicture, TheOwnDatabaseComesFirst)
{
    // Two databases hold the same pictures, while "photos" is a plain folder that merely looks
    // like one.
    makeDatabase("first");
    VN_DbInfo *own = makeDatabase("own");
    for (const char *file :
         {"first/PICTURES/tiles.pic", "own/PICTURES/tiles.pic", "first/PICTURES/only.pic",
          "first/PICTURES/a/walk.3.pic", "own/PICTURES/a/walk.1.pic", "photos/PICTURES/tiles.pic"})
        write(file);

    // A path changes when the own database has the same picture, even if the recorded database is
    // gone. For a numbered picture one frame is enough: "walk.3" moves to the own database
    // although just "walk.1" is there, and keeps its number.
    const struct {
        const char *recorded, *shown;
        int anim;
    } cases[] = {{"first/PICTURES/tiles", "own/PICTURES/tiles", VN_T2D_STILL},
                 {"gone/PICTURES/tiles", "own/PICTURES/tiles", VN_T2D_STILL},
                 {"first/PICTURES/only", "first/PICTURES/only", VN_T2D_STILL},
                 {"first/PICTURES/a/walk.3", "own/PICTURES/a/walk.3", VN_T2D_NUMBERED},
                 {"photos/PICTURES/tiles", "photos/PICTURES/tiles", VN_T2D_STILL}}; // in no database
    for (const auto &given : cases) {
        texture->anim = int16_t(given.anim);
        VN_strSet(&texture->picName, path(given.recorded).c_str());
        vn_texture2DUseOwnDatabase(own, dict, texture);
        EXPECT_EQ(path(given.shown), texture->picName);
    }
}

// A stored scene contains the paths of its pictures, by which they are found if the texture's own path is wrong.
TEST_F(TexturePicture, TheSceneRemembersThePath)
{
    write("elsewhere/brick.pic");
    __VN_Elem *picture = addElement(VN_CHAP_PICTURES, "brick");
    // The element is found by the bare name "brick", and its subdir holds the full path that
    // replaces "/gone/brick".
    VN_strSet(&picture->listNode->subdir, path("elsewhere/brick").c_str());
    EXPECT_EQ("elsewhere/brick", find("/gone/brick"));
    EXPECT_EQ(1, found);
}

} // namespace
