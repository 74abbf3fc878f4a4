/*
 * Gives each test a new folder in the temporary directory and deletes it with all its files
 * afterwards, so tests can't find each other's files. path, write and bytesOf work with files by
 * name.
 */
#pragma once

#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

// A test with a folder for its files.
class FolderTest : public testing::Test
{
  protected:
    FolderTest() { folder = mkdtemp(folder.data()); }
    ~FolderTest() override { std::filesystem::remove_all(folder); }

    std::string path(const std::string &name) const { return folder + "/" + name; }

    std::string write(const std::string &name, const std::string &bytes) const
    {
        // The stream is a temporary, so the file is closed and complete before its path is
        // returned.
        std::ofstream(path(name), std::ios::binary) << bytes;
        return path(name);
    }

    static std::string bytesOf(const std::string &file)
    {
        std::ifstream stream(file, std::ios::binary);
        return {std::istreambuf_iterator<char>(stream), {}};
    }

    std::string folder = std::filesystem::temp_directory_path() / "picture_test_XXXXXX";
};
