/*
 * Checks the headers that element files begin with and the table of field codes. Headers are
 * written to memory, read again by VN_dbfileReadBinHeader or VN_dbfileReadAscHeader, and compared.
 * A reader that refuses a header must leave the bytes for the next one to try, so the position of
 * the stream matters, too. The table tests pass good and damaged bytes to vn_prototypeBinaryRead,
 * and the last test skips single fields by their codes.
 */
#include "core/system/fileheader.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "core/database/elementfile/records.h"
#include "tests/database/memory_file.h"

static std::string header(uint32_t magic, float version, const char *comment = nullptr)
{
    return bytesOf([&](FILE *file) { vn_newheaderBinaryWrite(file, int(magic), version, comment); });
}

TEST(FileHeader, IsReadBackOrLeavesTheStreamWhereItBegan)
{
    const struct {
        uint32_t magic;
        bool accepted;
    } cases[] = {
        {0x5380F633, false}, {0x5380F634, true}, {0x5380F63C, true}, {0x5380F646, true}, {0x5380F647, false}};

    for (const auto &given : cases) {
        // The element is the second one in a stream: after a refusal the reader must not go back to the first.
        const std::string bytes = "before" + header(given.magic, 3.5f, "hello");
        readFrom(bytes, [&](FILE *file) {
            fseek(file, 6, SEEK_SET);
            float version;
            char comment[80];
            const int magic = VN_dbfileReadBinHeader(file, &version, comment);
            EXPECT_EQ(magic, given.accepted ? int(given.magic) : -1);
            EXPECT_EQ(version, given.accepted ? 3.5f : -1.0f);
            // An accepted header ends at 94: 6 bytes of "before", 4 of the number, 4 of the
            // version and 80 of the comment. A refused one leaves the stream at 6.
            EXPECT_EQ(ftell(file), given.accepted ? 94 : 6) << std::hex << given.magic;
            if (given.accepted) {
                EXPECT_STREQ(comment, "hello");
            }
            return 0;
        });
    }
}

TEST(FileHeader, RefusedOnAPipeIsReadAgain)
{
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    const std::string text =
        "EXPRESSION and much more that is longer than a header would be, so that all of it went "
        "into the header that was tried first";
    // The text is longer than the 88 bytes of a binary header, and short enough to fit into the
    // pipe before anyone reads. The writing end is closed next, so that fread meets an end.
    ASSERT_EQ(write(ends[1], text.data(), text.size()), ssize_t(text.size()));
    close(ends[1]);

    FILE *file = fdopen(ends[0], "rb");
    float version;
    EXPECT_EQ(VN_dbfileReadBinHeader(file, &version, nullptr), -1);
    EXPECT_EQ(VN_dbfileReadAscHeader(file, &version, 0), -1);
    char again[200] = {};
    EXPECT_EQ(fread(again, 1, sizeof(again), file), text.size());
    EXPECT_EQ(text, again);
    fclose(file);
}

TEST(FileHeader, CommentFillsItsFieldWithoutAnEnd)
{
    // substr(8) skips the number and the version. Of the 100 letters 80 are kept, with no 0 behind
    // them.
    EXPECT_EQ(header(0x5380F634, 3.7f, std::string(100, 'x').c_str()).substr(8), std::string(80, 'x'));
    EXPECT_EQ(header(0x5380F634, 3.7f).substr(8), "No comment..." + std::string(67, '\0'));
}

TEST(FileHeader, TextFilesHaveTheirTagAndVersion)
{
    const int setup = 0x53534554;
    EXPECT_EQ(bytesOf([&](FILE *file) { EXPECT_EQ(VN_dbfileWriteAscHeader(file, 3.7f, setup), 4); }),
              "SSET3.7\n");

    // A missing version gives -1 but the tag still counts, while a tag that this reader doesn't
    // take gives -1 for both.
    const struct {
        const char *text;
        int tag;
        float version;
    } cases[] = {
        {"SSET3.7\n", setup, 3.7f}, {"SDSC 2.65\n", 0x53445343, 2.65f}, {"SDSC\n", 0x53445343, -1.0f},
        {"SSCN3.7\n", -1, -1.0f},   {"SEXP3.7\n", -1, -1.0f},           {"SD", -1, -1.0f},
    };
    for (const auto &given : cases) {
        float version;
        const int tag =
            readFrom(given.text, [&](FILE *file) { return VN_dbfileReadAscHeader(file, &version, 0); });
        EXPECT_EQ(tag, given.tag) << given.text;
        EXPECT_EQ(version, given.version) << given.text;
    }
}

static int asked;

TEST(FileHeader, NewerVersionsAskTheHook)
{
    VN_sceneversioncheckInstall([] { return ++asked; });
    for (const float version : {3.7f, 3.7001f, 3.8f})
        readFrom(header(0x5380F640, version), [](FILE *file) {
            float readVersion;
            return VN_dbfileReadBinHeader(file, &readVersion, nullptr);
        });
    EXPECT_EQ(asked, 1);
    // The hook is global, so it is removed at the end. Without a hook VN_sceneversioncheckExec
    // gives 0.
    VN_sceneversioncheckInstall(nullptr);
    EXPECT_EQ(VN_sceneversioncheckExec(), 0);
}

TEST(FileHeader, OldShaderRecordsAreKnownByVersion)
{
    // A single limit wouldn't do: 2.68 is current although 2.67906 and 2.69 around it are old.
    for (const float old : {2.5f, 2.67906f, 2.69f, 2.99f, 2.999019f})
        EXPECT_EQ(vn_dbfileIsOldUdfVersion(old), 1) << old;
    for (const float current : {2.68f, 3.0f, 3.7f})
        EXPECT_EQ(vn_dbfileIsOldUdfVersion(current), 0) << current;
}

// ---- The table of field codes

TEST(FieldTable, OfTodayIsReadBack)
{
    const std::string bytes = bytesOf([](FILE *file) { VN_prototypeBinaryWrite(file); });
    EXPECT_EQ(bytes.size(), 694u);

    vn_Prototypes *table = vn_prototypeAllocate();
    EXPECT_EQ(readFrom(bytes.substr(4), [&](FILE *file) { return vn_prototypeBinaryRead(file, table); }), 1);
    int lists = 0;
    for (const uint16_t *codes : table->codes)
        lists += codes != nullptr;
    EXPECT_EQ(lists, 26);
    EXPECT_EQ(table->codes[RECORD_CORNER][3], 0x0405);

    vn_prototypeDispose(&table);
    EXPECT_EQ(table, nullptr);
    // The first call has set table to null, and a second one must accept that.
    vn_prototypeDispose(&table);
}

TEST(FieldTable, DamagedListsAlwaysEnd)
{
    using namespace std::string_literals;
    // Numbers of 16 bits, the high byte first: the list 5, its count of codes, then the codes. A 0
    // in place of the next list ends the table.
    const struct {
        std::string bytes;
        int whole;
    } cases[] = {
        {"\0\5\0\2\0\1\0\2\0\0"s, 1}, // two codes and no closing 0
        {"\0\5\0\0\0\0"s, 1},         // no codes at all
        {"\0\5\377\376\0\1\0\0"s, 0}, // a negative count
        {"\0\5\0\7\0\1"s, 0},         // cut short
    };
    for (const auto &given : cases) {
        vn_Prototypes *table = vn_prototypeAllocate();
        EXPECT_EQ(readFrom(given.bytes, [&](FILE *file) { return vn_prototypeBinaryRead(file, table); }),
                  given.whole);
        int codes = 0;
        // The loop stops at a 0, which the reader has to put behind the codes even where the bytes
        // have none.
        for (const uint16_t *code = table->codes[5]; code && *code; ++code)
            ++codes;
        EXPECT_LE(codes, 2);
        vn_prototypeDispose(&table);
    }
}

TEST(FieldTable, UnknownFieldsArePassedOverByTheirSize)
{
    std::string bytes(4000, 'x');
    bytes.replace(0, 4, std::string("\0\0\13\270", 4)); // the number 3000
    const struct {
        int code, known;
        long passed;
    } cases[] = {{0x0405, 1, 4}, {0xFF30, 1, 3004}, {0xFFFF, 1, 3004}, {0x0031, 0, 0}};
    // 0x0405 has a fixed size of 4 bytes. 0xFF30 and 0xFFFF begin with their length, so 4 + 3000
    // bytes are passed. 0x0031 is unknown, and the stream stays at 0.
    for (const auto &given : cases)
        readFrom(bytes, [&](FILE *file) {
            EXPECT_EQ(vn_fileSkipField(file, given.code), given.known);
            EXPECT_EQ(ftell(file), given.passed) << std::hex << given.code;
            return 0;
        });
}
