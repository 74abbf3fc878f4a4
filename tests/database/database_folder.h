/*
 * Gives each test a folder of its own, a dictionary that is current for the thread, and an empty
 * database list in the global VN_dbdir. TearDown empties the list before it disposes of the
 * dictionary. The helpers take names relative to the folder, so tests can lay out files, make
 * databases there and compare what was written.
 */
#pragma once

#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/system/thread.h"
#include "tests/folder.h"

// A temporary folder, an empty list of databases, and a current dictionary with all chapters.
class DatabaseFolder : public testing::Test
{
  protected:
    const OwnFolder folder;
    VN_ElemDict *dict = nullptr;

    void SetUp() override
    {
        VN_procData->dictIndex = VN_elemdictAdd();
        dict = VN_elemDicts[VN_procData->dictIndex];
        VN_elemdictLoadChapters(dict, &VN_cid, /*isScene=*/1);
        VN_dbDatabaseDirPrepare(&VN_dbdir);
        // A value from the tester's environment would make the program look for the list outside
        // the test's folder.
        unsetenv("VN_DBDIR");
    }

    void TearDown() override
    {
        forgetDatabases();
        VN_elemdictDispose(dict, /*keepSelectedNodes=*/0);
    }

    static void forgetDatabases()
    {
        // Takes the first entry until none is left. The files stay, so a test can forget the list
        // and read it again.
        while (VN_dbdir.count > 0)
            VN_dbDatabaseDelete(&VN_dbdir, VN_dbdir.dbs[0], /*deleteFiles=*/0, /*onlyIfEmpty=*/0,
                                /*writeList=*/0, nullptr);
        // Deleting the entries leaves their array, which must be freed before the list is prepared
        // anew.
        free(VN_dbdir.dbs);
        VN_dbDatabaseDirPrepare(&VN_dbdir);
    }

    std::string path(const std::string &name) const { return folder / name; }
    bool exists(const std::string &name) const { return std::filesystem::exists(folder / name); }

    void write(const std::string &name, const std::string &text = "content") const
    {
        // Makes the folders in between, so a name such as "db/MODELS/x" needs no preparation.
        std::filesystem::create_directories((folder / name).parent_path());
        std::ofstream(folder / name) << text;
    }

    std::string read(const std::string &name) const
    {
        // A missing file also gives "", so use exists() where the difference matters.
        std::ifstream file(folder / name);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    VN_DbInfo *makeDatabase(const std::string &name)
    {
        VN_DbInfo *db = nullptr;
        // The name may contain folders, as in "team/db". The last argument leaves the list file
        // unwritten.
        EXPECT_EQ(VN_DBM_DATABASE_CREATED, VN_dbCreateDatabase(dict, &VN_dbdir, &db, &VN_cid, name.c_str(),
                                                               path(name).c_str(), folder.c_str(), 0));
        return db;
    }

    static void enter(VN_DbInfo *db, const char *chapter)
    {
        VN_dbSetChapter(db, chapter);
        // The path depends on the chapter and must be built again after each change.
        VN_dbfilepathBuild(db);
    }

    __VN_Elem *addElement(VN_ChapKind kind, const char *fileName, void *object = nullptr)
    {
        const int chapter = VN_cid.id[kind];
        VN_DbListNode *node = VN_dbScnGetListNode(fileName, nullptr, /*cutSuffix=*/0);
        const int index = VN_elemdictAddElem(dict, chapter, node, object, nullptr, 0, -1);
        return VN_elemdictGetElem(dict, chapter, index);
    }

    VN_ElemList *chapter(VN_ChapKind kind) { return &dict->chapters[VN_cid.id[kind]]; }
};
