/*
 * Writes the first bytes of several kinds of files to a temporary file and checks what
 * VN_dbFileReadMagic tells about them: the kind, text or binary, the version, and where the stream
 * stands afterwards, which is back at 0 for an unknown kind.
 */
#include <gtest/gtest.h>

#include <string>

#include "core/system/fileheader.h"

TEST(FileKind, IsToldByTheFirstBytes)
{
    using namespace std::string_literals;
    const struct {
        std::string bytes;
        int64_t magic;
        int isAscii;
        float version;
        long position; // of the stream after the call
    } cases[] = {
        {"\x53\x80\xF6\x34\x40\x6C\xCC\xCDrest"s, 0x5380F634, 0, 3.7f, 8},
        {"\x53\x80\xF6\x47\x40\x6C\xCC\xCD"s, -1, 0, -1, 0}, // one more than the last kind
        {"SDSC3.5\nELEMENTS ", 0x53445343, 1, 3.5f, 8},
        {"SSCN 1 2", 0x5353434E, 1, -1, 4},
        {"a text of its own", -1, 0, -1, 0},
        {"SD", -1, 0, -1, 0},
    };
    for (const auto &given : cases) {
        FILE *file = tmpfile();
        fwrite(given.bytes.data(), 1, given.bytes.size(), file);
        rewind(file);

        // No case expects 7, so an answer that isn't set shows up.
        int isAscii = 7;
        float version = 7;
        EXPECT_EQ(given.magic, VN_dbFileReadMagic(file, &isAscii, &version)) << given.bytes;
        EXPECT_EQ(given.isAscii, isAscii) << given.bytes;
        EXPECT_EQ(given.version, version) << given.bytes;
        EXPECT_EQ(given.position, ftell(file)) << given.bytes;
        fclose(file);
    }
}
