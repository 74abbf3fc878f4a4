/*
 * Checks how f-curves are read from text and written back. Each text goes into a temporary file
 * that is read word by word; the current word stays in the global vn_token, where the tests see
 * how far the reader went. The fixture owns one file and one curve at a time and keeps what was
 * printed to stderr. The file version is global too and decides which word ends a key, so it must
 * be set before reading.
 */
#include <gtest/gtest.h>
#include <stdlib.h>
#include <string>

#include "core/anim/fcurve.h"
#include "core/database/ascii_values.h"
#include "core/system/tokens.h"

namespace
{

struct CurveText : testing::Test {
    // Runs after TearDown, so the file is already closed when the curve goes. The version is
    // global and must not reach other tests.
    ~CurveText() override
    {
        dispose();
        vn_fileVersion = 0;
    }

    // The tests count on a null pointer afterwards: a later read that gives no curve is recognised
    // by that.
    void dispose()
    {
        if (curve)
            VN_fcurveDispose(&curve);
    }

    // The fixture keeps the file and closes it at the next call or in TearDown, so callers must
    // not close it.
    FILE *open(const std::string &text)
    {
        if (file)
            fclose(file);
        file = tmpfile();
        fwrite(text.data(), 1, text.size(), file);
        // A stream needs repositioning between writing and reading, and the reader has to begin at
        // the first word.
        rewind(file);
        return file;
    }

    // Reads a curve as the value of a field. True: read, with the next word as the current one
    bool read(const std::string &text, float version = 3.7f)
    {
        vn_fileVersion = version;
        testing::internal::CaptureStderr();
        // The fixture itself is passed as the owner, which the first test finds again in the
        // curve.
        const int result = vn_valueAsciiRead(open(text), nullptr, &curve, this, /*readFirst=*/1);
        said = testing::internal::GetCapturedStderr();
        return result;
    }

    void TearDown() override
    {
        if (file)
            fclose(file);
    }

    FILE *file = nullptr;
    fcurve *curve = nullptr;
    std::string said;
};

TEST_F(CurveText, ACurveStandsInPlaceOfAValue)
{
    ASSERT_TRUE(
        read("CURVE_TYPE x POST_EXTRAPOLATION 2 INTERPOLATION LINEAR KEYS 2 TIME 0 VALUE 1 FLAG 3 "
             "SPLINE_INDEX 4 "
             "KEYTYPE KEYFRAME TIME 1 VALUE 2 LEFT_SLOPE 0.5 INTERPOLATION SPLINE KEYTYPE RAWDATA NEXT"));
    EXPECT_STREQ("NEXT", vn_token);
    ASSERT_TRUE(curve && curve->nbKeys == 2);
    // The curve's interpolation is only a default: the second key names SPLINE and keeps it,
    // although the curve is LINEAR.
    EXPECT_TRUE(curve->owner == this && curve->postExtrap == VN_EXTRAP_CYCLE &&
                curve->interp == VN_INTERP_LINEAR);

    const VN_Fcvkey *keys = curve->keys;
    EXPECT_TRUE(keys[0].slopeFlags == 3 && keys[0].pathPoint == 4 && keys[0].keyType == VN_KEY_LOCKED &&
                keys[0].owner == curve);
    EXPECT_TRUE(keys[1].time == 1 && keys[1].leftSlope == 0.5f && keys[1].interp == VN_INTERP_SPLINE &&
                keys[1].keyType == VN_KEY_RAW);
}

TEST_F(CurveText, KeysOfOldFilesEndWithTheirFlag)
{
    // In version 2.0 a key ends with FLAG, so the SPLINE_INDEX after it no longer belongs to the
    // key and stays as the current word. In version 3.7 it is a field of the key, as the test
    // above shows.
    ASSERT_TRUE(read("CURVE_TYPE x KEYS 2 TIME 0 FLAG 0 TIME 1 FLAG 1 SPLINE_INDEX", 2.0f));
    EXPECT_STREQ("SPLINE_INDEX", vn_token);
    ASSERT_TRUE(curve && curve->nbKeys == 2);
    EXPECT_EQ(1, curve->keys[1].slopeFlags);
}

TEST_F(CurveText, ADamagedCurveHasTheKeysThatAreThere)
{
    // The number after KEYS is only a claim. The reader keeps the keys it really finds, and a lone
    // TIME at the end still counts as one. A negative number gives a curve without keys, not a
    // missing curve.
    const struct {
        const char *text;
        int keys; // -1: no curve
        const char *next;
        const char *said;
    } cases[] = {
        {"CURVE_TYPE x KEYS 2000000000 TIME 1 VALUE 2 KEYTYPE KEYFRAME NEXT", 1, "NEXT", "found"},
        {"CURVE_TYPE x KEYS 3 TIME 1 VALUE 2 KEYTYPE KEYFRAME TIME", 2, "", "found"},
        {"CURVE_TYPE x KEYS -5 NEXT", 0, "NEXT", ""},
        {"CURVE_TYPE x INTERPOLATION CUBIC FLAGS 1 NEXT", -1, "NEXT", "unknown interp vn_chrToken 'CUBIC'"},
        {"CURVE_TYPE x FLAGS", -1, "", ""},
    };
    for (const auto &test : cases) {
        dispose();
        read(test.text);
        EXPECT_EQ(test.keys, curve ? curve->nbKeys : -1) << test.text;
        EXPECT_STREQ(test.next, vn_token) << test.text;
        // An empty text is found in any output, so rows with "" demand nothing about the message.
        EXPECT_NE(std::string::npos, said.find(test.said)) << test.text << ": " << said;
    }
}

TEST_F(CurveText, ThreeCurvesFillTheirSlotsAndNoOthers)
{
    // The fixture knows only the first curve, so the second one is disposed of here at the end.
    // The third slot must stay null, as the next word starts no curve.
    fcurve *second = nullptr, *third = nullptr;
    const std::string one = "CURVE_TYPE x KEYS 1 TIME 1 VALUE 2 KEYTYPE KEYFRAME ";
    vn_fileVersion = 3.7f;
    EXPECT_EQ(1, vn_value3AsciiRead(open(one + one + "FADE_END 9"), nullptr, nullptr, nullptr, &curve,
                                    &second, &third));
    EXPECT_TRUE(curve && second && !third);
    EXPECT_STREQ("FADE_END", vn_token);
    VN_fcurveDispose(&second);
}

TEST_F(CurveText, ARawCurveComesBack)
{
    ASSERT_TRUE(
        read("CURVE_TYPE x INTERPOLATION LINEAR KEYS 2 TIME 0.04 VALUE -1e-7 RIGHT_SLOPE 3 KEYTYPE KEYFRAME "
             "TIME 1 VALUE 1234.567 LEFT_SLOPE 0.5 KEYTYPE KEYFRAME NEXT"));
    char *text = nullptr;
    size_t size = 0;
    // Text and size are valid only once the stream is closed, and the buffer must then be freed by
    // the caller.
    FILE *memory = open_memstream(&text, &size);
    EXPECT_EQ(1, vn_rawfcurveWriteKeys(memory, curve));
    fclose(memory);
    const std::string raw(text, size);
    free(text);
    // The first line holds the number of keys and the interpolation; each key follows with time,
    // value, left slope and right slope.
    EXPECT_EQ("2     1 \n0.04     -1e-07     0     3 \n1     1234.567     0.5     0 ", raw);

    dispose();
    EXPECT_EQ(1, vn_rawfcurveAsciiRead(open(raw), &curve, this));
    ASSERT_EQ(2, curve->nbKeys);
    EXPECT_TRUE(curve->keys[0].rightSlope == 3 && curve->keys[1].value == 1234.567f &&
                curve->keys[1].interp == VN_INTERP_LINEAR);

    dispose();
    EXPECT_EQ(1, vn_rawfcurveAsciiRead(open("2000000000 1\n1 2 3 4\n"), &curve, this));
    EXPECT_EQ(1, curve->nbKeys);
    dispose();
    // A missing key isn't a failure: the call still returns 1 and leaves an empty curve.
    EXPECT_EQ(1, vn_rawfcurveAsciiRead(open("0 1"), &curve, this));
    EXPECT_EQ(0, curve->nbKeys);
}

} // namespace
