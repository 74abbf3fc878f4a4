/*
 * Checks that values, arrays and whole files come back as written, also when the data is cut short
 * or the writing isn't finished. BinaryWriter and BinaryReader work on a stream that Stream owns
 * and closes, so a test can rewind it between them. NewFile holds its output back from the target
 * until keep() succeeds, and with an UnlessTaken claim keep() gives way to a file that has
 * appeared under the name.
 */
#include <gtest/gtest.h>

#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <limits>
#include <numeric>

#include "core/system/binary_file.h"
#include "core/system/new_file.h"

namespace
{
struct Stream {
    FILE *file = tmpfile();
    ~Stream() { fclose(file); }
};

TEST(BinaryFile, ValuesComeBackAsTheyWereWritten)
{
    const float matrix[4][4] = {{1, 2, 3, 4}, {5, 6, 7, 8}};
    Stream stream;
    BinaryWriter out{stream.file};
    out.write<int16_t>(-2);
    out.write<uint8_t>(200);
    out.write<double>(0.1);
    out.write<float>(-1.5f);
    out.write<int64_t>(std::numeric_limits<int64_t>::min());
    out.write<float[4][4]>(matrix);
    EXPECT_TRUE(out.isComplete());
    // The values follow each other without padding, 87 bytes in all, so they must be read in the
    // same order and with the same types.
    EXPECT_EQ(ftell(stream.file), 2 + 1 + 8 + 4 + 8 + 64);

    rewind(stream.file);
    BinaryReader in{stream.file};
    EXPECT_EQ(in.next<int16_t>(), -2);
    EXPECT_EQ(in.next<uint8_t>(), 200);
    EXPECT_EQ(in.next<double>(), 0.1);
    EXPECT_EQ(in.next<float>(), -1.5f);
    EXPECT_EQ(in.next<int64_t>(), std::numeric_limits<int64_t>::min());
    float read[4][4];
    EXPECT_TRUE(in.read(&read));
    EXPECT_EQ(memcmp(matrix, read, sizeof matrix), 0);
    EXPECT_FALSE(in.ended);
}

// A truncated file must end every loop that waits for a closing code, and must leave default values as they are.
TEST(BinaryFile, BeyondTheEndCodesAreZeroAndValuesStay)
{
    Stream stream;
    // One byte is only half of a uint16_t. The reader must return 0 and not a number made from the
    // half, 127.
    fputs("\x7f", stream.file);
    rewind(stream.file);

    BinaryReader in{stream.file};
    VN_Vector value = {1, 2, 3};
    EXPECT_EQ(in.next<uint16_t>(), 0);
    EXPECT_TRUE(in.ended);
    EXPECT_FALSE(in.read(&value));
    EXPECT_EQ(value.x, 1);
}

TEST(BinaryFile, ArraysHoldWhatTheFileHoldsWhateverItsCountSays)
{
    std::vector<int32_t> written(150000);
    std::iota(written.begin(), written.end(), 0);
    Stream stream;
    BinaryWriter{stream.file}.write(written.data(), written.size());

    // Counts equal to, below and far above the real one are tried, then zero and a negative one.
    // The largest count could never be allocated, so the reader can't rely on the stated number
    // for its memory.
    for (int64_t stated : {150000l, 70000l, std::numeric_limits<int64_t>::max(), 0l, -5l}) {
        const std::vector<int32_t> expected(written.begin(),
                                            written.begin() + std::clamp(stated, 0l, 150000l));

        rewind(stream.file);
        EXPECT_EQ(BinaryReader{stream.file}.array<int32_t>(stated), expected);

        rewind(stream.file);
        int64_t got;
        // The block is released with free(), and got receives the number of elements really read,
        // which may be less than stated.
        int32_t *block = BinaryReader{stream.file}.block<int32_t>(stated, &got);
        EXPECT_EQ(std::vector<int32_t>(block, block + got), expected);
        free(block);
    }
}

TEST(NewFile, ReplacesTheOlderFileOnlyWhenWhole)
{
    namespace fs = std::filesystem;
    // The process number keeps runs at the same time out of each other's folders.
    const fs::path folder = fs::temp_directory_path() / ("lumacast_new_file" + std::to_string(getpid()));
    fs::create_directory(folder);
    const fs::path path = folder / "scene", link = folder / "link";
    std::ofstream(path) << "older";
    // These permissions are set so that the check below can tell whether the new file takes them
    // over from the old one.
    chmod(path.c_str(), 0640);
    fs::create_symlink(path, link);
    const auto content = [&] {
        std::string text;
        std::ifstream file(path);
        std::getline(file, text);
        return text;
    };

    {
        // This one goes out of scope without keep(), so its output is discarded and the older file
        // stays.
        NewFile dropped(path.c_str());
        fputs("half", dropped.file());
    }
    EXPECT_EQ(content(), "older");

    // Opened through the link, the new content must reach the file behind it, and the link must
    // remain a link.
    NewFile kept(link.c_str());
    fputs("newer", kept.file());
    EXPECT_EQ(content(), "older");
    EXPECT_TRUE(kept.keep());
    EXPECT_EQ(content(), "newer");
    EXPECT_TRUE(fs::is_symlink(link));
    EXPECT_EQ(fs::status(path).permissions(), fs::perms(0640));

    // Once a file with the claimed name exists, the name belongs to another process, even while this file is being
    // written.
    const fs::path next = folder / "next";
    // In the first round the other file exists before ours is opened, so file() is null. In the
    // second ours opens, and the other appears during the writing. Both times keep() fails and the
    // six bytes of "theirs" remain.
    for (const bool late : {false, true}) {
        const UnlessTaken claim(next);
        if (!late)
            std::ofstream(next) << "theirs";
        NewFile ours(next.c_str());
        EXPECT_EQ(late, ours.file() != nullptr);
        if (late)
            std::ofstream(next) << "theirs";
        EXPECT_FALSE(ours.keep());
        EXPECT_TRUE(claim.taken());
        EXPECT_EQ(6u, fs::file_size(next));
        fs::remove(next);
    }

    // On a full disk the failure shows only when the last bytes are written.
    NewFile full("/dev/full");
    fputs("lost", full.file());
    EXPECT_FALSE(full.keep());

    // The two entries are scene and link, since next was removed in each round.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 2); // no temporary files are left
    fs::remove_all(folder);
}
} // namespace
