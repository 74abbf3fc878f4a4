#include <gtest/gtest.h>

#include "core/database/chunks.h"
#include "core/database/elementfile.h"
#include "core/database/model_node.h"
#include "core/model/model.h"
#include "tests/database/memory_file.h"
#include "tests/database/sample_files.h"
#include "tests/database/sample_models.h"

static __VN_Model *readModel(const std::string &bytes)
{
    return readFrom(bytes, [](FILE *file) { return VN_fdmodelBinaryRead(file, nullptr, 0); });
}

static size_t firstDifference(const std::string &a, const std::string &b)
{
    return std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first - a.begin();
}

static std::string writtenAgain(const std::string &bytes, float version, bool tagged)
{
    __VN_Model *read = readModel(bytes);
    EXPECT_NE(read, nullptr);
    const std::string again = read ? modelFile(read, version, tagged) : "";
    VN_modelDispose(&read, 1);
    return again;
}

// Twice, because the groups of metaballs turn their order round each time they are read.
TEST(ModelFile, RoundTripsInEveryVersionAndForm)
{
    constexpr float versions[] = {2.5f, 2.6f,  2.64f, 2.66f, 2.695f,  2.7f, 2.9f,
                                  3.0f, 3.05f, 3.1f,  3.49f, 3.4909f, 3.5f, 3.7f};

    __VN_Model *sample = sampleHierarchy();
    for (const float version : versions)
        for (const bool tagged : {false, true}) {
            const std::string once = modelFile(sample, version, tagged);
            const std::string again = writtenAgain(writtenAgain(once, version, tagged), version, tagged);
            EXPECT_EQ(once.size(), again.size()) << version << " tagged " << tagged;
            EXPECT_EQ(firstDifference(once, again), once.size()) << version << " tagged " << tagged;
        }
    VN_modelDispose(&sample, 1);
}
