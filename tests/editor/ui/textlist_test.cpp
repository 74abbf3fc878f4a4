/*
 * Covers the lists of files that dialogs show: reading a directory, reducing it to one suffix,
 * moving to another folder and joining a path. The tests work on real temporary folders with links
 * and permissions. Lists are released by the caller, while chosen entries are handed over as heap
 * copies.
 */
#include "core/system/textlist.h"
#include "editor/ui/file_lists.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <stdlib.h>
#include <string.h>
#include <string>

#include "core/system/process.h"
#include "tests/folder.h"

namespace fs = std::filesystem;

// Writes a list as one line, with a slash behind entries of nonzero kind, which are the folders.
static std::string namesOf(const VN_Textlist *list)
{
    std::string names;
    for (int i = 0; i < list->count; ++i)
        names += std::string(i ? " " : "") + list->entries[i].text + (list->entries[i].kind ? "/" : "");
    return names;
}

TEST(TextList, OfADirectoryTheFoldersAndTheFilesOfOneKindAreShown)
{
    VN_standaloneRenderer = 1;
    const OwnFolder root;
    const char *folder = root.c_str();
    for (const char *name : {"a.pic", ".pic", "b.PIC", "Z.pic", "c.txt"})
        std::ofstream(root / name);
    fs::create_directory(root / "pics.pic");
    fs::create_directory(root / "old");
    fs::create_directory_symlink(root / "old", root / "link");
    fs::create_symlink(root / "nowhere", root / "lost");

    VN_Textlist *all = VN_directoryGet(folder);
    // Behind the two dot entries, names are in byte order, so Z comes before a. A link counts as
    // what it leads to, and one that leads nowhere as a file.
    EXPECT_EQ("./ ../ .pic Z.pic a.pic b.PIC c.txt link/ lost old/ pics.pic/", namesOf(all));
    // Makes a second list, so both are disposed of below. Folders stay, files need the suffix in
    // the same case, and it is cut off. A file named just .pic would have no name left and is
    // dropped.
    VN_Textlist *pictures = VN_suffixMatch(all, ".pic");
    EXPECT_EQ("./ ../ Z a link/ old/ pics/", namesOf(pictures));
    VN_removeDirItem(pictures);
    EXPECT_EQ("Z a", namesOf(pictures));
    EXPECT_EQ(nullptr, pictures->entries[2].text);
    VN_textListDispose(&pictures);
    VN_textListDispose(&all);

    // The string in `folder` outlives the directory, so reading it must now fail, leave the list
    // null and name the path on stderr.
    fs::remove_all(root);
    testing::internal::CaptureStderr();
    VN_Textlist *shown = nullptr;
    EXPECT_EQ(0, VN_directoryFillScroll(nullptr, 1, folder, "", 0, &shown));
    EXPECT_EQ(nullptr, shown);
    EXPECT_NE(std::string::npos, testing::internal::GetCapturedStderr().find(folder));
    VN_standaloneRenderer = 0;
}

// As in a dialog when a row of the list is double-clicked
TEST(TextList, ChoosingAFolderShowsItAndChoosingAFileChangesNothing)
{
    const OwnFolder root;
    fs::create_directory(root / "in");
    std::ofstream(root / "in/a.pic");
    std::ofstream(root / "run");
    // Permission to execute is also what folders have, and must not make this file pass for one.
    fs::permissions(root / "run", fs::perms::owner_all);

    char *directory = strdup(root.c_str());
    VN_Textlist *list = nullptr;
    ASSERT_EQ(1, VN_directoryFillScroll(nullptr, 1, root.c_str(), "", 0, &list));
    // 0 means that nothing was opened. The list still holds `run`, which the suffix would have
    // excluded.
    EXPECT_EQ(0, VN_directoryChangeScroll(nullptr, 1, &directory, strdup("run"), ".pic", 0, &list));
    EXPECT_EQ("./ ../ in/ run", namesOf(list));
    EXPECT_EQ(1, VN_directoryChangeScroll(nullptr, 1, &directory, strdup("in"), ".pic", 0, &list));
    EXPECT_EQ("./ ../ a", namesOf(list));
    EXPECT_EQ(root / "in", directory);
    VN_textListDispose(&list);
    free(directory);
}

TEST(TextList, AChosenEntryLeadsIntoOrOutOfItsDirectory)
{
    const struct {
        const char *directory, *entry;
        std::string path;
    } cases[] = {{"/usr/people", "..", "/usr"},
                 {"/usr", "..", "/"},
                 {"/", "..", "/"},
                 {"/usr/people/", "..", "/usr"},
                 {"/tmp/", "x", "/tmp/x"},
                 {"/tmp", "x", "/tmp/x"},
                 {"/tmp", ".", "/tmp"},
                 {"/", "tmp", "/tmp"},
                 {".", "..", fs::current_path().parent_path()}};
    for (const auto &test : cases) {
        char *path = VN_pathNameNew(strdup(test.directory), strdup(test.entry));
        EXPECT_EQ(test.path, path) << test.directory << " " << test.entry;
        free(path);
    }
}
