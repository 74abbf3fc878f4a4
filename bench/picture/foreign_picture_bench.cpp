// Rendered pictures of 4096 x 4096 in the formats of other programs. The aim for reading and writing is half the speed
// at which the bytes of the file are read, or the speed of the format's library.

#include <benchmark/benchmark.h>

#include <string.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "core/picture/foreign_picture.h"
#include "core/picture/picture.h"

namespace
{
constexpr int side = 4096;

// A picture like a rendered one: a third each of even ground, smooth shades and a grained surface
const VN_Picture &frame()
{
    // Static, because the picture only points to the planes. The first call fills them, and a set
    // red pointer tells later calls that this is done.
    static std::vector<uint8_t> planes[3];
    static VN_Picture picture = {};
    if (!picture.red) {
        uint32_t random = 1;
        for (int channel = 0; channel < 3; ++channel)
            for (int y = 0; y < side; ++y)
                for (int x = 0; x < side; ++x) {
                    // Unsigned arithmetic wraps round, and the seed is fixed, so each run gets the
                    // same picture. The grain uses the three highest bits, which vary best in such
                    // a generator, and lies between 90 and 97.
                    random = random * 1664525 + 1013904223;
                    // Columns 0 to 1365 give 0, columns 1366 to 2730 give 1, and the rest 2.
                    const int third = 3 * x / side;
                    planes[channel].push_back(third == 0   ? 40
                                              : third == 1 ? uint8_t((x + y) / (8 + channel))
                                                           : uint8_t(90 + (random >> 29)));
                }
        // The pointers are taken only now that the planes are complete, since a growing vector
        // moves its data. There is no fourth plane.
        picture = {side,
                   side,
                   /*ratio=*/1,
                   VN_FIELD_BOTH,
                   /*renderMark=*/0,
                   planes[0].data(),
                   planes[1].data(),
                   planes[2].data(),
                   nullptr};
    }

    return picture;
}

// A picture file in the given format that exists as long as this object, so that a benchmark finds
// it ready and leaves nothing behind.
struct File {
    // The suffixes are separated by blanks, and the first one is taken: of "tif tiff" the first
    // three characters. The process number keeps simultaneous runs apart.
    explicit File(const VN_ForeignPicture &format)
        : path("/tmp/foreign_bench_" + std::to_string(getpid()) + "." +
               std::string(format.suffixes, strcspn(format.suffixes, " ")))
    {
        // Copies the description alone; the planes are still those of frame().
        VN_Picture picture = frame();
        format.write(path.c_str(), &picture);
    }
    ~File() { unlink(path.c_str()); }
    const std::string path;
};

// The yardstick for the other two: the plain cost of getting the file's bytes into memory.
void readBytes(benchmark::State &state, const VN_ForeignPicture &format)
{
    const File file(format);
    std::string bytes;
    for (auto _ : state) {
        // Gives the memory back, so that each iteration pays for fresh memory, as a reader does
        // that allocates its picture.
        bytes.clear();
        bytes.shrink_to_fit();
        bytes.resize(std::filesystem::file_size(file.path));
        std::ifstream(file.path, std::ios::binary).read(bytes.data(), std::streamsize(bytes.size()));
    }
    state.SetBytesProcessed(state.iterations() * int64_t(bytes.size()));
}

void read(benchmark::State &state, const VN_ForeignPicture &format)
{
    const File file(format);
    for (auto _ : state) {
        VN_Picture picture;
        if (!format.read(file.path.c_str(), &picture))
            state.SkipWithError("not read");
        VN_pictureDispose(&picture);
    }
    // Counts bytes of the file and not of the pixels, so that the rate can be compared with that
    // of the plain reading.
    state.SetBytesProcessed(state.iterations() * int64_t(std::filesystem::file_size(file.path)));
}

void write(benchmark::State &state, const VN_ForeignPicture &format)
{
    // Has written the file once already, so the loop measures replacing an existing file.
    const File file(format);
    VN_Picture picture = frame();
    for (auto _ : state)
        if (!format.write(file.path.c_str(), &picture))
            state.SkipWithError("not written");
    state.SetBytesProcessed(state.iterations() * int64_t(std::filesystem::file_size(file.path)));
}

// Runs before main, since the formats are known only by asking for them one after the other until
// null comes back. The benchmarks must be registered by then, and the value itself has no other
// use.
const bool registered = [] {
    const VN_ForeignPicture *format;
    for (int i = 0; (format = VN_foreignPicture(i)); ++i) {
        const struct {
            const char *name;
            void (*run)(benchmark::State &, const VN_ForeignPicture &);
        } kinds[] = {{"Bytes/", readBytes}, {"Read/", read}, {"Write/", write}};
        for (const auto &[kind, run] : kinds)
            benchmark::RegisterBenchmark((std::string(kind) + format->name).c_str(), run, *format)
                ->Unit(benchmark::kMillisecond);
    }
    return true;
}();
} // namespace
