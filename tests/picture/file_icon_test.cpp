/*
 * Checks the small icons that are stored inside picture files and other files: their size and
 * pixels, how they are replaced, and when none is written or found. writePicture makes pictures
 * whose colours tell the position of each pixel, so an icon's pixels show which ones they were
 * taken from. Icons from VN_fileIconRead go through drop, those in RGBA form through
 * VN_pictureDisposeRGBA.
 */
#include "core/picture/file_icon.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <string.h>

#include "tests/folder.h"

class FileIcon : public FolderTest
{
  protected:
    // Writes a picture whose pixel (x, y), from the top left, has red x, green y and blue 50.
    std::string writePicture(int width, int height)
    {
        std::vector<uint8_t> planes[3];
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                planes[0].push_back(uint8_t(x));
                planes[1].push_back(uint8_t(y));
                planes[2].push_back(50);
            }
        // The planes are lent by the vectors, so this picture must not be disposed of.
        VN_Picture picture = {int16_t(width),   int16_t(height),  1,      VN_FIELD_BOTH, 0, planes[0].data(),
                              planes[1].data(), planes[2].data(), nullptr};
        EXPECT_EQ(1, VN_pictureWrite(path("shot.pic").c_str(), &picture, /*comment=*/nullptr));
        return path("shot.pic");
    }

    // VN_pictureDispose frees the planes but not the struct, which VN_fileIconRead allocates as
    // well.
    static void drop(VN_Picture *picture)
    {
        VN_pictureDispose(picture);
        free(picture);
    }
};

TEST_F(FileIcon, IsAPictureMadeSmaller)
{
    struct Case {
        int width, height, iconWidth, iconHeight;
    };
    // The longer side shrinks to 75 and the other one in proportion, cut off: 150 x 75 / 300 =
    // 37.5 gives 37. Smaller pictures keep their size. In the last case 5 x 75 / 1000 gives a
    // height of 0, so there are no pixels to compare.
    for (const Case &c : {Case{60, 40, 60, 40},
                          {300, 150, 75, 37},
                          {150, 300, 37, 75},
                          {100, 100, 75, 75},
                          {1000, 5, 75, 0}}) {
        const std::string file = writePicture(c.width, c.height);
        const auto before = std::filesystem::file_size(file);
        EXPECT_EQ(1, VN_addIconToPic(file.c_str()));
        VN_Picture *icon = VN_fileIconRead(file.c_str());
        ASSERT_NE(nullptr, icon);
        EXPECT_EQ(c.iconWidth, icon->width);
        EXPECT_EQ(c.iconHeight, icon->height);
        for (int y = 0; y < icon->height; ++y)
            for (int x = 0; x < icon->width; ++x) {
                const int at = y * icon->width + x;
                // Red is the column the pixel came from. The divisor is one more than the icon's
                // width, so even an icon of full size skips a little: for 60 columns, x = 59 gives
                // 60 x 59 / 61 = 58. Columns above 255 wrap, as they did when the picture was
                // written.
                ASSERT_EQ(uint8_t(c.width * x / (c.iconWidth + 1)), icon->red[at]) << x << " of " << c.width;
                ASSERT_EQ(uint8_t(c.height * y / (c.iconHeight + 1)), icon->green[at]) << y;
                ASSERT_EQ(50, icon->blue[at]);
            }
        drop(icon);

        // A second icon replaces the first one and leaves the picture unchanged.
        const auto with = std::filesystem::file_size(file);
        EXPECT_LT(before, with);
        EXPECT_EQ(1, VN_addIconToPic(file.c_str()));
        EXPECT_EQ(with, std::filesystem::file_size(file));
        int width = 0;
        // Here 0 means success, unlike the calls above.
        EXPECT_EQ(0, VN_pictureGetDimensions(file.c_str(), &width, nullptr));
        EXPECT_EQ(c.width, width);
    }
}

TEST_F(FileIcon, ComesWithTheFirstLookAtAPicture)
{
    const std::string name = writePicture(150, 100);
    // The picture has no icon yet. This call makes one and also stores it in the file, as
    // VN_fileIconExists shows below.
    VN_PictureRGBA *icon = VN_dbFileIconGet(name.c_str());
    ASSERT_NE(nullptr, icon);
    EXPECT_EQ(75, icon->width);
    EXPECT_EQ(50, icon->height);
    // Red and green are 0 there and blue is 50, or 0x32, in the third byte from the right.
    EXPECT_EQ(0x00320000u, icon->pixels[49 * 75]) << "the upper left pixel is in the last row";
    VN_pictureDisposeRGBA(&icon);

    FILE *file = fopen(name.c_str(), "rb");
    EXPECT_LT(0, VN_fileIconExists(file));
    fclose(file);
}

TEST_F(FileIcon, AShorterOneTakesThePlaceOfALongerOne)
{
    const std::string file = write("notes.txt", "text");
    // Enough for two rows of the widest icon, 20 x 2 = 40 bytes.
    std::vector<uint8_t> plane;
    for (int i = 0; i < 40; ++i)
        plane.push_back(uint8_t(i * i));
    for (int width = 20; width > 0; --width) { // six bytes less each time
        VN_Picture icon = {int16_t(width), 2,      1, VN_FIELD_BOTH, 0, plane.data(), plane.data(),
                           plane.data(),   nullptr};
        ASSERT_EQ(1, VN_fileIconWrite(file.c_str(), &icon));
        VN_Picture *read = VN_fileIconRead(file.c_str());
        ASSERT_NE(nullptr, read) << width;
        EXPECT_EQ(width, read->width);
        EXPECT_EQ(0, memcmp(plane.data(), read->blue, 2 * size_t(width)));
        // An icon written without alpha comes back with an alpha plane of zeros.
        EXPECT_EQ(2 * width, std::count(read->alpha, read->alpha + 2 * width, 0));
        drop(read);
    }
}

// The missing rows may still be written where the icon would go.
TEST_F(FileIcon, IsNotWrittenIntoAPictureThatIsNotWhole)
{
    const std::string file = writePicture(200, 200);
    std::filesystem::resize_file(file, std::filesystem::file_size(file) / 2);
    const auto size = std::filesystem::file_size(file);
    VN_PictureRGBA *icon = VN_getVantIcon(file.c_str());
    ASSERT_NE(nullptr, icon) << "what there is can be seen";
    VN_pictureDisposeRGBA(&icon);
    // An added icon would have made the file longer.
    EXPECT_EQ(size, std::filesystem::file_size(file));
}

TEST_F(FileIcon, DamagedOnesAreNone)
{
    // The last one ends like a file with an icon, but the number before ICON is far larger than
    // the file's 17 bytes.
    for (const std::string &content : {std::string("short"), std::string("nothing of that kind"),
                                       std::string("far away \x7f\xff\xff\xffICON", 17)}) {
        EXPECT_EQ(nullptr, VN_fileIconRead(write("notes.txt", content).c_str())) << content;
    }
    EXPECT_EQ(0, VN_addIconToPic(path("none.pic").c_str()));
    EXPECT_EQ(nullptr, VN_dbFileIconGet(path("none.hrc").c_str()));
}
