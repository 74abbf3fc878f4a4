/*
 * Feeds short texts through temporary files to the readers of words, keywords, quoted strings,
 * numbers and zero-ended strings. The readers share the position in the file, so a call goes on
 * where the one before it stopped. Words arrive in VN_dbInToken, which the next read overwrites,
 * so a test must look at it or copy it first.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "core/system/tokens.h"

namespace
{
struct Text {
    FILE *file = tmpfile();

    explicit Text(const std::string &text)
    {
        fwrite(text.data(), 1, text.size(), file);
        rewind(file);
    }
    ~Text() { fclose(file); }
};

TEST(FileTokens, WordsEndAtBlanksAndAtTheStopCharacter)
{
    // A blank is swallowed, but the stop character begins the next word: "a;b c" gives "a", ";b"
    // and "c". A carriage return vanishes before a newline and stays in the word elsewhere. A byte
    // 0xff within the text must not be taken for the end of the file.
    const struct {
        const char *text;
        std::vector<std::string> words; // all but the last one end before the file does
    } cases[] = {
        {"  name;\n", {"name", ";", ""}},
        {"a;b c", {"a", ";b", "c"}},
        {"KEY\r\nnext", {"KEY", "next"}},
        {"A\rB x", {"A\rB", "x"}},
        {"end\xff", {"end"}},
        {"", {""}},
        {"Ha\xff;\xff b", {"Ha\xff", ";\xff", "b"}},
    };
    for (const auto &expected : cases) {
        Text text(expected.text);
        std::vector<std::string> words;
        int more;
        do {
            // The last word comes together with the result 0, so it must be stored before the loop
            // ends.
            more = VN_fileTokenRead(text.file);
            words.push_back(VN_dbInToken);
        } while (more);
        EXPECT_EQ(words, expected.words) << expected.text;
    }
}

TEST(FileTokens, LongWordsAreCutAndPassedOver)
{
    Text text(std::string(5000, 'x') + " next ");
    EXPECT_EQ(VN_fileTokenRead(text.file), 1);
    EXPECT_EQ(VN_dbInToken, std::string(1023, 'x'));
    EXPECT_EQ(VN_fileTokenRead(text.file), 1);
    EXPECT_STREQ(VN_dbInToken, "next");
}

TEST(FileTokens, ReachesAKeywordAcrossItsStopCharacter)
{
    Text text("offset 1; scale= 2 ");
    // With '=' as the stop character, "scale=" falls into "scale" and "=", so that the keyword can
    // match.
    EXPECT_EQ(VN_fileTokenReach(text.file, "=", '='), 1);
    EXPECT_EQ(VN_fileTokenRead(text.file), 1);
    EXPECT_STREQ(VN_dbInToken, "2");
    EXPECT_EQ(VN_fileTokenReach(text.file, "missing", ';'), 0);
}

TEST(FileTokens, ValuesAreFoundBetweenAnything)
{
    Text text("name = \"two\nlines\"; x=1.5, y=-2e1 (.25) - .. \"cut");
    char *name;
    VN_agetString(text.file, &name);
    EXPECT_STREQ(name, "two\nlines");
    free(name);

    float value = 0;
    std::vector<float> values;
    // The fourth read meets signs and dots without digits. It returns 1 and leaves the value
    // alone, so 0.25 is stored twice.
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(VN_floatRead(text.file, &value), 1);
        values.push_back(value);
    }
    EXPECT_EQ(values, (std::vector<float>{1.5f, -20, 0.25f, 0.25f})) << "a sign alone is no number";

    VN_agetString(text.file, &name);
    EXPECT_STREQ(name, "cut");
    free(name);
    EXPECT_EQ(VN_floatRead(text.file, &value), 0);
}

TEST(BinaryStrings, EndAtTheirZeroByte)
{
    Text text("");
    EXPECT_EQ(VN_stringBinaryWrite(text.file, "skin"), 1);
    // The result is 0, yet an empty string is written, which the second read below finds.
    EXPECT_EQ(VN_stringBinaryWrite(text.file, nullptr), 0);
    EXPECT_EQ(VN_stringBinaryWrite(text.file, std::string(300, 'x').c_str()), 1);
    fputs("cut", text.file);
    rewind(text.file);
    for (const std::string &expected :
         {std::string("skin"), std::string(), std::string(255, 'x'), std::string("cut")}) {
        char *read = VN_stringBinaryRead(text.file);
        EXPECT_EQ(read, expected);
        free(read);
    }
}
} // namespace
