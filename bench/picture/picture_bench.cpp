/*
 * Times writing a picture file, reading it into separate planes and reading it into packed pixels,
 * for contents from uniform to random. Before a run the fixture makes four planes and writes them
 * to a file, which the reading benchmarks then load again and again and the writing one replaces.
 * After the run it turns the iterations into a rate and deletes the file. The benchmark bodies
 * therefore contain nothing but the measured loops.
 */
#include <benchmark/benchmark.h>

#include <unistd.h>

#include <cstdlib>
#include <string>
#include <vector>

#include "core/picture/picture.h"

// Reading and writing a picture of 4096 x 4096 in one thread must process 300 MB of pixels a second, whatever the
// picture shows.

static constexpr int side = 4096;

// The values travel as benchmark arguments and are cast back in SetUp.
enum Content { FLAT, RENDERED, NOISE };

// A sample of a picture like a rendered one: a third each of even ground, smooth shades and a grained surface.
static uint8_t sample(Content content, int x, int y, int channel, uint32_t random)
{
    if (content == FLAT)
        return 40;
    if (content == NOISE)
        return uint8_t(random >> 24);

    const int third = 3 * x / side;
    // The cast to 8 bits makes the shades start again from 0: at x = 2000, y = 96, channel 0 has
    // 2096 / 8 = 262, stored as 6, and channel 2 has 2096 / 10 = 209. The divisors differ, so the
    // channels aren't equal.
    return third == 0 ? 40 : third == 1 ? uint8_t((x + y) / (8 + channel)) : uint8_t(90 + (random >> 29));
}

class PictureFile : public benchmark::Fixture
{
  public:
    void SetUp(benchmark::State &state) override
    {
        // Starts anew for each run but continues from plane to plane, so noise is repeatable and
        // yet differs between channels.
        uint32_t random = 1;
        int channel = 0;
        for (std::vector<uint8_t> &plane : planes) {
            plane.resize(size_t{side} * side);
            for (int y = 0; y < side; ++y)
                for (int x = 0; x < side; ++x) {
                    random = random * 1664525 + 1013904223;
                    plane[size_t{side} * y + x] = sample(Content(state.range(0)), x, y, channel, random);
                }
            ++channel;
        }
        // Points into the planes, which must not be resized while the picture is in use.
        picture = {side,
                   side,
                   /*ratio=*/1,
                   VN_FIELD_BOTH,
                   /*renderMark=*/0,
                   planes[0].data(),
                   planes[1].data(),
                   planes[2].data(),
                   planes[3].data()};

        path = "/tmp/picture_bench_" + std::to_string(getpid()) + ".pic";
        // The reading benchmarks need this file.
        VN_pictureWrite(path.c_str(), &picture, nullptr);
    }

    void TearDown(benchmark::State &state) override
    {
        // Counts four bytes for each pixel, 67,108,864 for a picture, and not the size of the
        // file, so that the rates of different contents can be compared.
        state.SetBytesProcessed(state.iterations() * side * side * 4);
        unlink(path.c_str());
    }

    std::vector<uint8_t> planes[4];
    VN_Picture picture;
    std::string path;
};

BENCHMARK_DEFINE_F(PictureFile, Write)(benchmark::State &state)
{
    for (auto _ : state)
        if (!VN_pictureWrite(path.c_str(), &picture, nullptr))
            state.SkipWithError("not written");
}

BENCHMARK_DEFINE_F(PictureFile, Read)(benchmark::State &state)
{
    for (auto _ : state) {
        VN_Picture read;
        if (!VN_pictureRead(path.c_str(), &read))
            state.SkipWithError("not read");
        // Freeing the planes belongs to the measured time, as it does for the packed pixels below.
        VN_pictureDispose(&read);
    }
}

BENCHMARK_DEFINE_F(PictureFile, ReadPacked)(benchmark::State &state)
{
    for (auto _ : state) {
        VN_PictureRGBA read;
        if (!VN_pictureReadRGBA(path.c_str(), &read))
            state.SkipWithError("not read");
        // Packed pixels are a single block, to be released with free.
        free(read.pixels);
    }
}

// Gives the three benchmarks the same arguments, so that their results can be set side by side.
static void contents(benchmark::internal::Benchmark *benchmark)
{
    benchmark->ArgName("content")->Arg(FLAT)->Arg(RENDERED)->Arg(NOISE)->Unit(benchmark::kMillisecond);
}

BENCHMARK_REGISTER_F(PictureFile, Write)->Apply(contents);
BENCHMARK_REGISTER_F(PictureFile, Read)->Apply(contents);
BENCHMARK_REGISTER_F(PictureFile, ReadPacked)->Apply(contents);
