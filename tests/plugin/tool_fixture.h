/*
 * Runs a Lumacast against a DevKit: the fixture prepares the surroundings before the tool and
 * takes them down after it, while two helpers catch in a temporary file what the tool writes.
 */
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "platform/hostkit/message.h"
#include "plugin/lumacast.h"
#include "tests/folder.h"

using File = std::unique_ptr<FILE, int (*)(FILE *)>;

inline File fileWith(const std::string &text)
{
    File file(tmpfile(), fclose);
    fputs(text.c_str(), file.get());
    rewind(file.get());
    return file;
}

inline std::string written(Lumacast &tool)
{
    const File file = fileWith("");
    tool.write(file.get());
    // The position after writing is the length of the text, so it must be read before the rewind.
    std::string text(ftell(file.get()), 0);
    rewind(file.get());
    EXPECT_EQ(fread(text.data(), 1, text.size(), file.get()), text.size());
    return text;
}

// A host with its own folder for temporary files. Stores the texts of message boxes.
class ToolTest : public FolderTest
{
  protected:
    ToolTest()
    {
        former = getenv("TMPDIR");
        setenv("TMPDIR", folder.c_str(), 1);
        DK_MessageBase::recorder = &messages;
        tool = std::make_unique<Lumacast>(kit);
    }

    ~ToolTest() override
    {
        // The tool goes first, so that messages from its destructor still reach the recorder.
        tool.reset();
        DK_MessageBase::recorder = nullptr;
        setenv("TMPDIR", former.c_str(), 1);
    }

    std::string former;
    std::vector<std::string> messages;
    DevKit kit;
    std::unique_ptr<Lumacast> tool;
};
