/*
 * OwnFolder makes a new, uniquely named folder and is itself the path to it, while FolderTest
 * gives each test such a folder and writes and reads whole files there, byte for byte.
 */
#pragma once

#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

// A temporary folder for the files of a test, removed with the object
class OwnFolder : public std::filesystem::path
{
  public:
    OwnFolder() : path(made()) {}
    OwnFolder(const OwnFolder &) = delete;
    ~OwnFolder()
    {
        // With an error code, a failed removal does not throw out of the destructor.
        std::error_code error;
        std::filesystem::remove_all(*this, error);
    }

  private:
    static path made()
    {
        std::string name = std::filesystem::temp_directory_path() / "test_XXXXXX";
        EXPECT_TRUE(mkdtemp(name.data()));
        return name;
    }
};

class FolderTest : public testing::Test
{
  protected:
    std::string path(const std::string &name) const { return folder + "/" + name; }

    std::string write(const std::string &name, const std::string &bytes) const
    {
        std::ofstream(path(name), std::ios::binary) << bytes;
        return path(name);
    }

    static std::string bytesOf(const std::string &file)
    {
        std::ifstream stream(file, std::ios::binary);
        return {std::istreambuf_iterator<char>(stream), {}};
    }

  private:
    const OwnFolder own;

  protected:
    // Must stay declared after own, from which it is initialised.
    const std::string folder = own;
};
