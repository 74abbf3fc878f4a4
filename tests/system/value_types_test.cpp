/*
 * Checks how value types are laid out in files: field after field, in big-endian order and with a
 * fixed width. The records hold 1, 2, 3 and so on, so a misplaced field shows as a wrong number,
 * and a wrong width as a wrong number or count. Each record goes through its writer into stored,
 * which returns the numbers found in the file for the table of cases.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <vector>

#include "core/render/linefile.h"
#include "core/system/byteorder.h"

// Returns the numbers that a writer puts into a file, converted to host byte order without the tested code.
template <class Number, class Record, class Writer>
static std::vector<double> stored(const Record &record, Writer write)
{
    // The file has no name to clean up and vanishes when closed.
    FILE *file = tmpfile();
    EXPECT_EQ(write(&record, sizeof record, 1, file), 1u);
    // C requires repositioning between writing to a stream and reading from it.
    rewind(file);

    std::vector<double> numbers;
    unsigned char bytes[sizeof(Number)];
    // Stops at an incomplete number, so a record of 12 bytes gives three floats.
    while (fread(bytes, 1, sizeof bytes, file) == sizeof bytes) {
        // Reversing without a condition fits a little-endian host.
        std::reverse(bytes, bytes + sizeof bytes);
        Number number;
        memcpy(&number, bytes, sizeof number);
        // A double holds each float and int32_t exactly, so one table can compare them all.
        numbers.push_back(number);
    }
    fclose(file);
    return numbers;
}

// If a field changed its place or width, every stored scene would be misread.
TEST(ValueTypes, AreStoredFieldByFieldInTheirOrder)
{
    // Naming the fields guards their order as well: C++ rejects designated initialisers that don't
    // follow the declaration.
    const VN_Vector vector = {.x = 1, .y = 2, .z = 3};
    const VN_Hvector homogeneous = {.x = 1, .y = 2, .z = 3, .w = 4};
    const VN_Dvector precise = {.x = 1, .y = 2, .z = 3};
    const VN_RGB colour = {.red = 1, .green = 2, .blue = 3};
    const VN_RGBA colourAlpha = {.red = 1, .green = 2, .blue = 3, .alpha = 4};
    const VN_Fcoor2D coordinate = {.x = 1, .y = 2};
    const VN_FbndChunk floatBound = {.xmin = 1, .xmax = 2, .ymin = 3, .ymax = 4};
    const VN_IbndChunk intBound = {.xmin = 1, .xmax = 2, .ymin = 3, .ymax = 4};
    // Numbered row by row, so a transposed matrix would give 5 where 2 is expected.
    const float matrix[4][4] = {{1, 2, 3, 4}, {5, 6, 7, 8}, {9, 10, 11, 12}, {13, 14, 15, 16}};

    const struct {
        const char *type;
        size_t count;
        std::vector<double> numbers;
    } cases[] = {
        {"VN_Vector", 3, stored<float>(vector, VN_Vector_fwrite)},
        {"VN_Hvector", 4, stored<float>(homogeneous, VN_Hvector_fwrite)},
        {"VN_Dvector", 3, stored<double>(precise, VN_3doubles_fwrite)},
        {"VN_RGB", 3, stored<float>(colour, VN_RGB_fwrite)},
        {"VN_RGBA", 4, stored<float>(colourAlpha, VN_RGBA_fwrite)},
        {"VN_Fcoor2D", 2, stored<float>(coordinate, VN_Fcoor2D_fwrite)},
        {"VN_FbndChunk", 4, stored<float>(floatBound, VN_FbndChunk_fwrite)},
        {"VN_IbndChunk", 4, stored<int32_t>(intBound, VN_IbndChunk_fwrite)},
        {"matrix", 16, stored<float>(matrix, VN_Matrix_fwrite)},
    };
    for (const auto &c : cases) {
        ASSERT_EQ(c.numbers.size(), c.count) << c.type;
        for (size_t i = 0; i < c.count; ++i)
            EXPECT_EQ(c.numbers[i], i + 1.0) << c.type;
    }
}
