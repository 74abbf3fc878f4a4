/*
 * Fills a chapter folder with files and checks which of them become elements, under what names and
 * in what order. The fixture lists into the models chapter and turns the result into one string,
 * so a single comparison covers selection, order and the shared mark. Later tests count files and
 * subfolders and list folders that belong to no database.
 */
#include "core/system/text.h"
#include "tests/database/database_folder.h"

namespace
{

class Listing : public DatabaseFolder
{
  protected:
    VN_DbInfo *db = nullptr;

    void SetUp() override
    {
        DatabaseFolder::SetUp();
        db = makeDatabase("db");
        enter(db, "MODELS");
        // Besides two plain models there is an icon, a file that is named like the suffix, one in
        // SHARE and one in a hidden folder. Only the models and the one in SHARE may appear as
        // hrc.
        for (const char *file :
             {"b.2-0.hrc", "a.1-0.hrc", "a.icn", "hrc", "SHARE/c.1-0.hrc", ".trash/d.1-0.hrc"})
            write(std::string("db/MODELS/") + file);
    }

    static std::string names(const VN_ElemList &list)
    {
        std::string text;
        for (int i = 0; i < list.nbElems; ++i)
            text += std::string(list.elems[i]->listNode->subdir) + list.elems[i]->listNode->fullName +
                    (list.elems[i]->shared ? "(shared) " : " ");
        return text;
    }
    std::string list(const char *suffix, bool parse, bool recurse)
    {
        VN_dbChapterListElements(db, dict, suffix, chapters::models, parse, recurse);
        return names(*chapter(VN_CHAP_MODELS));
    }
};

TEST_F(Listing, TakesTheFilesOfAChapter)
{
    // Files of subfolders come first, then the others by name, although b was written before a.
    EXPECT_EQ("SHARE/c.1-0(shared) a.1-0 b.2-0 ", list("hrc", true, true));
    EXPECT_EQ("a.1-0 b.2-0 ", list("hrc", true, false));
    EXPECT_EQ(7, chapter(VN_CHAP_MODELS)->elems[0]->listNode->size);
    // Without parsing, the suffix stays in the name.
    EXPECT_EQ("a.1-0.hrc b.2-0.hrc ", list("hrc", false, false));
    EXPECT_STREQ("2", chapter(VN_CHAP_MODELS)->elems[1]->listNode->vers);

    list("all", /*parse=*/true, /*recurse=*/false);
    EXPECT_STREQ("icn", chapter(VN_CHAP_MODELS)->elems[1]->extension) << "Chapter.rsrc is no element";
}

// A link to a folder above would lead to an endless walk.
TEST_F(Listing, EndsInALoopOfLinks)
{
    // The target is relative to SHARE, so the link leads back to MODELS, which contains SHARE
    // again.
    std::filesystem::create_directory_symlink("..", folder / "db/MODELS/SHARE/up");
    EXPECT_EQ("SHARE/c.1-0(shared) a.1-0 b.2-0 ", list("hrc", true, true));
}

TEST_F(Listing, CountsFilesAndFolders)
{
    VN_DbChap *models = &db->chaps[VN_dbInfoGetChapterIndex(db, "MODELS")];
    EXPECT_EQ(4, VN_dbChapterGetNbFiles(db, models)); // a, b, SHARE and the file in it

    std::filesystem::create_directories(folder / "db/MODELS/SHARE/inner");
    VN_ElemList *list = chapter(VN_CHAP_MODELS);
    // 1 also takes the folders within folders, here SHARE and SHARE/inner. 0 stays on one level.
    ASSERT_EQ(2, VN_dbChapterGetSubDirs(db, list, 1));
    EXPECT_STREQ("SHARE/inner/", list->subDirs[1]);
    EXPECT_EQ(1, VN_dbChapterGetSubDirs(db, list, 0));
    // The search now starts in SHARE, but the paths still begin at the chapter.
    VN_strSet(&list->outsideDir, "SHARE/");
    ASSERT_EQ(1, VN_dbChapterGetSubDirs(db, list, 0));
    EXPECT_STREQ("SHARE/inner/", list->subDirs[0]);
}

TEST_F(Listing, ShowsFoldersOutsideTheDatabases)
{
    VN_ElemList *list = chapter(VN_CHAP_OUTSIDE_DB_FILES);
    VN_dbDirectoryListElements(path("db/MODELS/").c_str(), list, "hrc", VN_FILES_WITH_SUFFIX);
    EXPECT_EQ("SHARE a.1-0.hrc b.2-0.hrc ", names(*list));

    write("bin/tool");
    write("bin/tool.cus");
    write("bin/text");
    // bin/text gets no right to be executed, so it must be missing from both lists. The second
    // list also leaves out tool.cus.
    for (const char *program : {"bin/tool", "bin/tool.cus"})
        std::filesystem::permissions(folder / program, std::filesystem::perms::owner_all);
    VN_dbDirectoryListElements(path("bin/").c_str(), list, /*suffix=*/nullptr, VN_FILES_EXECUTABLE);
    EXPECT_EQ("tool tool.cus ", names(*list));
    VN_dbDirectoryListElements(path("bin/").c_str(), list, /*suffix=*/nullptr, VN_FILES_PROGRAMS);
    EXPECT_EQ("tool ", names(*list));
}

} // namespace
