/*
 * Asks vn_frameFile for paths whose frame number may be stored with four digits. The padded name
 * is given if just that file exists; otherwise the path comes back as asked, even if there is no
 * such file.
 */
#include "core/system/frame_file.h"

#include <fstream>

#include "tests/folder.h"

class FrameFiles : public FolderTest
{
};

TEST_F(FrameFiles, HaveTheirNumberWithFourDigitsOrWithout)
{
    for (const char *name : {"walk.0007.pic", "walk.8.pic", "walk.0008.pic", "v1.2", "v1.0002"})
        std::ofstream(path(name)) << name;
    const struct {
        const char *asked, *expected;
    } cases[] = {
        {"walk.7.pic", "walk.0007.pic"},    {"walk.8.pic", "walk.8.pic"}, // exists under this name, too
        {"walk.9.pic", "walk.9.pic"},       {"walk.7.Zpic", "walk.7.Zpic"},
        {"walk.0007.pic", "walk.0007.pic"}, {"v1.2", "v1.2"},
        {"walk.x7.pic", "walk.x7.pic"},     {"walk", "walk"},
    };
    for (const auto &[asked, expected] : cases)
        EXPECT_EQ(path(expected), vn_frameFile(path(asked)));
}
