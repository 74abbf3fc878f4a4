/*
 * Gives a test its own folder as the process-wide working directory and an empty setup to make
 * databases in. SetUp saves the former directory before replacing it, and TearDown drops the
 * registered databases and restores it. The file helpers take names relative to that folder.
 */
#pragma once

#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <iterator>

#include "core/database/dbdir.h"
#include "core/system/process.h"
#include "core/system/text.h"
#include "sceneapi/database.h"
#include "tests/folder.h"
#include "tests/sceneapi/scenes.h"

// Scenes, and a folder for databases that is removed after the test. It is the working directory of the scene API.
class Databases : public Scenes
{
  protected:
    void SetUp() override
    {
        formerDirectory = VN_cwd;
        VN_strSet(&VN_cwd, folder.c_str());
        unsetenv("VN_DBDIR");
        Scenes::SetUp();
    }

    void TearDown() override
    {
        Scenes::TearDown();
        // Entry 0 is taken again and again because the list shrinks with each deletion. The files
        // stay on disk here.
        while (VN_dbdir.count > 0)
            VN_dbDatabaseDelete(&VN_dbdir, VN_dbdir.dbs[0], /*deleteFiles=*/0, /*onlyIfEmpty=*/0,
                                /*writeList=*/0, nullptr);
        VN_pDbiin = VN_pDbiout = nullptr;
        VN_strSet(&VN_cwd, formerDirectory.c_str());
    }

    // Returns the handle that the scene API takes. Tests subtract 1 from it to index VN_dbdir.dbs.
    int makeDatabase(const char *name) const
    {
        int dbase = 0;
        EXPECT_EQ(0, QLN_databaseNew(folder.c_str(), name, /*writeList=*/0, &dbase));
        return dbase;
    }

    std::string path(const std::string &name) const { return folder / name; }
    bool exists(const std::string &name) const { return std::filesystem::exists(folder / name); }
    void write(const std::string &name, const std::string &text = "content") const
    {
        // An ofstream creates no folders and would fail silently without them.
        std::filesystem::create_directories((folder / name).parent_path());
        std::ofstream(folder / name) << text;
    }

    std::string read(const std::string &name) const
    {
        // A missing file gives an empty string, not an error.
        std::ifstream file(folder / name);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    const OwnFolder folder;

  private:
    std::string formerDirectory;
};
