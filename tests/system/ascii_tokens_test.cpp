/*
 * Checks how words, numbers and quoted texts are read from text files and written to them. Text
 * turns a string into a stream for the readers, and written() collects what a writer prints, so
 * that a test can also read back its own output. The readers advance one shared stream and leave
 * results in globals such as vn_token, vn_svalue and vn_fvalue, so the order of the calls in a
 * test matters.
 */
#include <gtest/gtest.h>
#include <stdlib.h>
#include <string>

#include "core/database/ascii_values.h"
#include "core/system/tokens.h"
#include "tests/comma_locale.h"

namespace
{

// Owns its temporary file until the end of the scope. The conversion to FILE * lets a test hand it
// directly to the readers.
struct Text {
    explicit Text(const std::string &content) : file(tmpfile())
    {
        fwrite(content.data(), 1, content.size(), file);
        // Writing leaves the position at the end, where a reader would find nothing.
        rewind(file);
    }
    ~Text() { fclose(file); }
    operator FILE *() const { return file; }
    FILE *file;
};

template <typename Write>
std::string written(Write write)
{
    char *text = nullptr;
    size_t size = 0;
    FILE *file = open_memstream(&text, &size);
    write(file);
    // The stream sets text and size when it is flushed or closed, so both are valid only from here
    // on. The buffer then belongs to the caller.
    fclose(file);
    std::string result(text, size);
    free(text);
    return result;
}

std::string quoted(FILE *file)
{
    // The caller owns the text and frees it. Null comes back for an empty text as well as at the
    // end of the file, and "(null)" makes it comparable.
    char *text = vn_stringAsciiRead(file);
    std::string result = text ? text : "(null)";
    free(text);
    return result;
}

TEST(AsciiTokens, WordsEndAtBlanksTabsAndNewlinesOnly)
{
    // A carriage return isn't a separator and stays in the word, as in "two\r".
    Text file("  \n\tKEY two\r\nlast");
    for (const char *expected : {"KEY", "two\r", "last"}) {
        EXPECT_EQ(1, vn_inToken(file));
        EXPECT_STREQ(expected, vn_token);
    }
    EXPECT_EQ(0, vn_inToken(file));
    EXPECT_STREQ("", vn_token);
}

TEST(AsciiTokens, ALongWordIsCutAndTheNextOneIsWhole)
{
    // Of the 5000 characters 239 are kept. The other 4761 must be skipped, or the next call would
    // return more of them in place of NEXT.
    Text file(std::string(5000, 'x') + " NEXT");
    testing::internal::CaptureStderr();
    EXPECT_EQ(1, vn_inToken(file));
    const std::string said = testing::internal::GetCapturedStderr();

    EXPECT_EQ(std::string(239, 'x'), vn_token);
    EXPECT_NE(std::string::npos, said.find("longer than 239"));
    EXPECT_EQ(1, vn_inToken(file));
    EXPECT_STREQ("NEXT", vn_token);
}

TEST(AsciiTokens, NumbersKeepTheirWidthAndTheEndOfTheFileChangesNothing)
{
    // Each call uses up a whole word: "12abc" gives 12, and its "abc" isn't left for the next
    // call. A word without digits gives 0. As a short, 70000 becomes 70000 - 65536 = 4464, and
    // "3,5" ends at the comma and gives 3.
    Text file("12abc abc 70000 -1.5e1 70000 3,5");
    int32_t number = -1;
    float value = -1.0f;
    EXPECT_TRUE(vn_inIvalue(file, &number) && number == 12);
    EXPECT_TRUE(vn_inIvalue(file, &number) && number == 0);
    EXPECT_TRUE(vn_inSvalue(file, &number) && number == 4464);
    EXPECT_TRUE(vn_inFvalue(file, &value) && value == -15.0f);
    EXPECT_TRUE(vn_inSvalueNa(file) && vn_svalue == 4464);
    EXPECT_TRUE(vn_inFvalueNa(file) && vn_fvalue == 3.0f);

    EXPECT_FALSE(vn_inIvalue(file, &number));
    EXPECT_FALSE(vn_inFvalue(file, &value));
    EXPECT_EQ(4464, number);
    EXPECT_EQ(-15.0f, value);
}

TEST(AsciiTokens, TextsKeepTheirBlanksAndLoseOnlyWhatIsTooLong)
{
    const std::string longest(237, 'y');
    // The fourth text has 240 characters: 237 are kept, and the rest is skipped up to the closing
    // quote. A text without a closing quote ends with the file.
    Text file("'' 'a b' '" + longest + "' '" + longest + "zzz' 'two\nlines' 'no end");
    testing::internal::CaptureStderr();
    for (const std::string &expected :
         {std::string("(null)"), std::string("a b"), longest, longest, std::string("two\nlines"),
          std::string("no end"), std::string("(null)")})
        EXPECT_EQ(expected, quoted(file));
    EXPECT_NE(std::string::npos, testing::internal::GetCapturedStderr().find("longer than 237"));
}

TEST(AsciiTokens, AHostsLocaleChangesNoNumber)
{
    const CommaLocale comma;
    if (!comma.isMade)
        GTEST_SKIP() << "this machine can't make a locale";

    const std::string text = written([](FILE *file) {
        for (float value : {0.1f, 1234567.8f, 1e-9f, -2.0f})
            vn_writeFloat(file, value);
    });
    EXPECT_EQ("0.1 1234567.8 1e-09 -2 ", text);
    EXPECT_EQ(2.5f, vn_textToFloat("2.5"));
}

TEST(AsciiTokens, LinesAreIndentedByTheirLevel)
{
    // The argument is added to the current level, which never falls below zero. So -100 gives a
    // known start whatever ran before, and two steps of 1 give six blanks.
    VN_setIndent(-100);
    VN_setIndent(1);
    VN_setIndent(1);
    EXPECT_STREQ("\n      ", VN_indentString);
    const VN_Vector vector = {1.0f, 2.5f, -3.0f};
    // The vector stands one level deeper than its keyword, with nine blanks instead of six.
    EXPECT_EQ("\n      KEY \n         1 2.5 -3 ", written([&](FILE *file) {
                  vn_writeKeyword(file, "KEY");
                  VN_vectorAsciiWrite(file, &vector);
              }));
    VN_setIndent(-5);
    EXPECT_STREQ("\n", VN_indentString);
}

TEST(AsciiTokens, ATextThatCouldNotBeReadBackIsLeftOut)
{
    testing::internal::CaptureStderr();
    const std::string text = written([](FILE *file) {
        // Texts are written between single quotes, so one that contains such a quote would end too
        // early. 238 characters are one more than the reader keeps. Double quotes do no harm.
        EXPECT_FALSE(vn_writeText(file, "POST_RENDERING", "echo 'EOF'"));
        EXPECT_FALSE(vn_writeText(file, "OUTPUT_FILE", std::string(238, 'a').c_str()));
        EXPECT_TRUE(vn_writeText(file, "OUTPUT_FILE", "a \"b\" c"));
    });
    EXPECT_EQ("\nOUTPUT_FILE 'a \"b\" c' ", text);
    EXPECT_NE(std::string::npos, testing::internal::GetCapturedStderr().find("POST_RENDERING"));
}

TEST(AsciiTokens, PositionsAreFixedOrConstrained)
{
    const VN_Vector fixed = {1.0f, 2.0f, 3.0f};
    int constraint = 0;
    Text file(written([&](FILE *out) {
        // The first call has a vector and writes a fixed position. The second has a constraint
        // instead and writes the keyword, the type 4 and a name, which is NO_NAME because none is
        // given.
        vn_positionAsciiWrite(out, &fixed, nullptr, nullptr, nullptr, {}, nullptr, nullptr, nullptr);
        vn_positionAsciiWrite(out, nullptr, nullptr, nullptr, &constraint, static_cast<VN_GrafType>(4),
                              nullptr, nullptr, nullptr);
        fputs("NEXT", out);
    }));

    VN_Vector read = {};
    EXPECT_EQ(1,
              vn_newpositionAsciiRead(file, &read, nullptr, nullptr, nullptr, {}, nullptr, nullptr, nullptr));
    EXPECT_EQ(3.0f, read.z);
    // The word after a position is read, too; here it is the first word of the next position.
    EXPECT_STREQ("CONSTRAINT", vn_token);
    EXPECT_EQ(1, vn_inSvalueNa(file));
    EXPECT_EQ(4, vn_svalue);
    EXPECT_EQ("NO_NAME", quoted(file));
}

TEST(AsciiValues, TheWordBehindAValueIsCurrent)
{
    Text file("2.5 7 1 2 3 LAST 4");
    float value = 0.0f;
    ASSERT_EQ(1, vn_inToken(file));
    EXPECT_EQ(1, vn_valueAsciiRead(file, &value, nullptr, nullptr, 0));
    EXPECT_EQ(2.5f, value);
    EXPECT_STREQ("7", vn_token);

    // vn_valueAsciiRead used the current word, 2.5, as its value. vn_value3AsciiRead instead
    // passes over the current word, 7, and takes the three behind it. The 2 is read and dropped,
    // as its pointer is null.
    float a = 0.0f, c = 0.0f;
    EXPECT_EQ(1, vn_value3AsciiRead(file, &a, nullptr, &c, nullptr, nullptr, nullptr, nullptr));
    EXPECT_TRUE(a == 1.0f && c == 3.0f);
    EXPECT_STREQ("LAST", vn_token);
}

} // namespace
