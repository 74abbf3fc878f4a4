/*
 * Checks how binary files are turned into text by other programs that are found through PATH.
 * Shell scripts take the place of these programs and write down the arguments they were given, so
 * the test can read exactly what arrived. Their folder is put in front of PATH, and the former
 * value is set again at the end.
 */
#include <gtest/gtest.h>
#include <stdlib.h>
#include <string.h>

#include <filesystem>
#include <fstream>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "tests/folder.h"

namespace fs = std::filesystem;

// Makes a program that writes its first and third argument to the file named by the second.
static void install(const fs::path &program, const char *suffix)
{
    // The suffix stands behind the quoted name, so hrcConvert writes to its second argument with
    // .hrc added.
    std::ofstream(program) << "#!/bin/sh\nprintf '%s|' \"$1\" \"$3\" > \"$2\"" << suffix << "\n";
    fs::permissions(program, fs::perms::owner_all);
}

TEST(TextConversion, LeavesBinaryFilesToTheirPrograms)
{
    const OwnFolder folder;
    install(folder / "hrcConvert", ".hrc");
    install(folder / "bin2ascii", "");
    const std::string before = getenv("PATH");
    setenv("PATH", (folder.string() + ":" + before).c_str(), 1);
    VN_ElemDict dict;
    VN_elemdictInit(&dict);
    VN_elemdictLoadChapters(&dict, &VN_cid, /*isScene=*/1);

    char path[1024], converted[1024], temporary[1024];
    const char *converter;
    // The space and the $( ) must arrive unchanged. If a shell split the first path, its argument
    // would be /db/my only.
    const struct {
        VN_ChapKind kind;
        const char *file, *program, *arguments;
    } cases[] = {{VN_CHAP_MODELS, "/db/my car.1-0.hrc", "hrcConvert", "/db/my car.1-0|-a|"},
                 {VN_CHAP_MATERIALS, "/db/$(red).mtr", "bin2ascii", "/db/$(red).mtr|-k|"}};
    for (const auto &[kind, file, program, arguments] : cases) {
        // Filled in each round, since the call overwrites path with the name of the converted
        // file.
        strcpy(path, file);
        ASSERT_EQ(1, VN_dbMFileBinary2Ascii(VN_cid.id[kind], path, converted, temporary, &converter));
        EXPECT_STREQ(program, converter);
        EXPECT_STREQ(converted, path);
        EXPECT_EQ(std::string(temporary) + (kind == VN_CHAP_MODELS ? ".hrc" : ""), converted);
        std::string said;
        std::getline(std::ifstream(converted), said);
        EXPECT_EQ(arguments, said);
        fs::remove(converted);
    }

    strcpy(path, "/db/shot.dsc");
    EXPECT_EQ(0, VN_dbMFileBinary2Ascii(chapters::scenes, path, converted, nullptr, nullptr));
    EXPECT_STREQ("/db/shot.dsc", path);

    fs::remove(folder / "bin2ascii");
    // Without its program the call still returns 1, but leaves no file.
    ASSERT_EQ(1, VN_dbMFileBinary2Ascii(chapters::lights, path, converted, nullptr, nullptr));
    EXPECT_FALSE(fs::exists(converted)) << "nothing is there to be shown";

    VN_elemdictDispose(&dict, /*keepSelectedNodes=*/0);
    setenv("PATH", before.c_str(), 1);
}
