/*
 * Checks how pictures are loaded and looked up, without rendering an image. A test writes a
 * picture file, attaches it to a material, calls VN_materials and then VN_textures to load it, and
 * reads the texels either straight from mapEntry or through vn_BlookUp. In the written pictures,
 * red is ten times the column and green ten times the row, so a colour tells where it was read.
 * After a change to repeats or effects, the texture has to be prepared again before the next
 * lookup.
 */
#include "core/render/shading/texture_maps.h"

#include "core/matter/texture_effects.h"
#include "core/render/frame.h"
#include "core/render/sample.h"
#include "tests/render/render_scene.h"

class RenderTextures : public RenderScene
{
  protected:
    __VN_LclMap *shownTexture(const char *name)
    {
        __VN_Material *material = addMaterial("look");
        return addTexture(material, name);
    }

    static VN_RGBAI at(__VN_LclMap *texture, float u, float v, bool bilinear = false)
    {
        VN_RGBAI colour;
        vn_BlookUp(u, v, texture, bilinear, &colour);
        return colour;
    }
};

TEST_F(RenderTextures, ReadEachPictureOnceForARender)
{
    writePicture("brick", 4, 2);
    __VN_LclMap *first = shownTexture("brick"), *second = shownTexture("brick");
    // The count starts at 0 here, so the 35 texels expected below stand for a single reading,
    // though two textures show the picture.
    VN_stats = {};
    VN_materials();
    VN_textures(/*load=*/1);
    ASSERT_NE(nullptr, first->mapEntry);
    EXPECT_EQ(first->mapEntry, second->mapEntry);
    // Three columns and three rows are stored beyond the 4 by 2 texels of the picture, as a
    // border.
    EXPECT_EQ(7 * 5, VN_stats.texels);

    const uint8_t *texels = first->mapEntry->texels;
    // Without its file, the picture can't be read again, so the texels can only be those that were
    // kept.
    std::filesystem::remove(path("brick.pic"));
    VN_materials();
    VN_textures(/*load=*/1);
    EXPECT_EQ(texels, first->mapEntry->texels) << "the next frame must not read it again";

    // A texel has five bytes: red, green, blue, alpha and intensity, the mean of the least and the
    // greatest colour, here (10 + 100) / 2 = 55. A stored row is 7 texels long.
    const uint8_t *corner = texels + 5 * 3 + 5 * 7 * 1; // column 3, row 1
    EXPECT_EQ(std::vector<int>({30, 10, 100, 173, 55}), std::vector<int>(corner, corner + 5));
    // texels points to column 0, row 0, inside the border. One texel and one row before it lies
    // the place (-1, -1), which must equal (3, 1).
    EXPECT_EQ(0, memcmp(corner, texels - 5 - 5 * 7, 5)) << "the border shows the opposite corner";

    vn_cleanUpTexture();
    EXPECT_EQ(nullptr, first->mapEntry->texels);
}

TEST_F(RenderTextures, ShowTheirCropWindowAndAStandInWhenThePictureIsMissing)
{
    writePicture("brick", 8, 8, true);
    __VN_LclMap *cropped = shownTexture("brick"), *missing = shownTexture("gone");
    cropped->cropOn = 1;
    // Both limits belong to the window: columns 2 to 4 make a width of 3, rows 5 and 6 a height of
    // 2. The first texel is then column 2, row 5.
    cropped->cropU[0] = 2, cropped->cropU[1] = 4;
    cropped->cropV[0] = 5, cropped->cropV[1] = 6;
    VN_materials();
    VN_textures(/*load=*/1);
    EXPECT_EQ(3, cropped->mapEntry->width);
    EXPECT_EQ(2, cropped->mapEntry->height);
    EXPECT_EQ(std::vector<int>({20, 50, 100, 200, 60}),
              std::vector<int>(cropped->mapEntry->texels, cropped->mapEntry->texels + 5));
    EXPECT_NE(nullptr, missing->mapEntry->texels);
}

TEST_F(RenderTextures, ShowWhatADamagedFileStillHolds)
{
    // Large enough to be read in several parts
    writePicture("wall", 4096, 1500);
    // Half of the 1500 rows remain, about 750. Row 700 must be whole, while those from 760 on must
    // be zero in all five bytes.
    std::filesystem::resize_file(path("wall.pic"), std::filesystem::file_size(path("wall.pic")) / 2);
    __VN_LclMap *texture = shownTexture("wall");
    VN_materials();
    VN_textures(/*load=*/1);
    const uint8_t *texels = texture->mapEntry->texels;
    const auto texel = [&](int x, int y) {
        // A stored row has 4096 + 3 texels because of the border.
        const uint8_t *at = texels + 5 * (int64_t{4099} * y + x);
        return std::vector<int>(at, at + 5);
    };
    EXPECT_EQ(std::vector<int>({70, 10 * 700 % 256, 100, 173, 85}), texel(7, 700));
    for (const int y : {760, 1023, 1024, 1499})
        EXPECT_EQ(std::vector<int>(5, 0), texel(7, y)) << y;
}

TEST_F(RenderTextures, RepeatFlipMirrorAndSwap)
{
    struct Case {
        const char *what;
        float uScale, uOffset;
        int repeat, alternate, swap;
        float u, v;
        int column, row;
    };
    // In the third case, 0.51 * 2 = 1.02 is just within the second repeat, which runs backwards,
    // so 0.98 * 4 = 3.92 falls into column 3. In the fifth, (0.6 - 0.5) / 0.5 = 0.2 of the picture
    // is still column 0.
    const Case cases[] = {
        {"plain", 1, 0, 1, 0, 0, 0.3f, 0.6f, 1, 1},
        {"the window's second repeat begins anew", 1, 0, 2, 0, 0, 0.5f, 0, 0, 0},
        {"every other repeat runs backwards", 1, 0, 2, 1, 0, 0.51f, 0, 3, 0},
        {"turned round", -1, 1, 1, 0, 0, 0.1f, 0, 3, 0},
        {"part of the surface", 0.5f, 0.5f, 1, 0, 0, 0.6f, 0, 0, 0},
        {"u runs down the picture", 1, 0, 1, 0, 1, 0.6f, 0.3f, 1, 1},
    };
    writePicture("brick", 4, 2);
    __VN_LclMap *texture = shownTexture("brick");
    for (const Case &c : cases) {
        // One texture serves all cases, so each field is set every time and nothing is left over
        // from the case before.
        texture->uScale = c.uScale;
        texture->uOffset = c.uOffset;
        texture->uRepeat = int16_t(c.repeat);
        texture->uAlternate = int16_t(c.alternate);
        texture->uvSwap = int16_t(c.swap);
        VN_materials();
        VN_textures(/*load=*/1);
        const VN_RGBAI colour = at(texture, c.u, c.v);
        EXPECT_EQ(10 * c.column, colour.r) << c.what;
        EXPECT_EQ(10 * c.row, colour.g) << c.what;
    }
}

TEST_F(RenderTextures, BlendBetweenTheMiddlesOfTexels)
{
    writePicture("brick", 4, 2);
    __VN_LclMap *texture = shownTexture("brick");
    VN_materials();
    VN_textures(/*load=*/1);
    EXPECT_FLOAT_EQ(10, at(texture, 1.5f / 4, 0.25f, true).r) << "the middle of a texel is its colour";
    // This is the border between columns 1 and 2, so it shows the mean of 10 and 20. The height
    // 0.25 is the middle of row 0, which keeps row 1 out.
    EXPECT_FLOAT_EQ(15, at(texture, 2.0f / 4, 0.25f, true).r);
    EXPECT_FLOAT_EQ(0, at(texture, 0, 0.25f, true).r) << "it ends there";
    EXPECT_FLOAT_EQ(30, at(texture, 1, 0.25f, true).r);
    EXPECT_FLOAT_EQ(30, at(texture, 1, 0.25f, false).r);
    texture->uWrap = 1;
    EXPECT_FLOAT_EQ(15, at(texture, 0, 0.25f, true).r) << "the picture's sides meet";
    // The place is a quarter of a texel before the beginning, nearer to the middle of column 3
    // than to that of column 0: 0.75 * 30 + 0.25 * 0 = 22.5.
    EXPECT_FLOAT_EQ(22.5f, at(texture, -0.25f / 4, 0.25f, true).r) << "also before its beginning";

    texture->uWrap = 0;
    texture->uRepeat = 3;
    vn_setTextureWindow(texture);
    EXPECT_FLOAT_EQ(15, at(texture, 1.0f / 3, 0.25f, true).r) << "where it repeats, too";
    // Only the inner borders blend. The outer ends keep the colour of their own texel, as uWrap is
    // off.
    EXPECT_FLOAT_EQ(0, at(texture, 0, 0.25f, true).r);
    EXPECT_FLOAT_EQ(30, at(texture, 1, 0.25f, true).r);
    texture->uRepeat = 1;
    vn_setTextureWindow(texture);

    VN_RGBAI colour, right, down;
    // The neighbours are the texels one column to the right and one row down: (10, 10, 100) has
    // the intensity 55.
    vn_BlookUp(1.5f / 4, 0.25f, texture, /*bilinear=*/1, &colour, /*neighbours=*/1, &right, &down);
    EXPECT_FLOAT_EQ(50, colour.i) << "half of the least and the most";
    EXPECT_FLOAT_EQ(173, right.a);
    EXPECT_FLOAT_EQ(55, down.i);
}

// Transparent pixels are often black. That must not give cut-out shapes a dark outline.
TEST_F(RenderTextures, CountColoursByWhatIsSeenOfThem)
{
    struct Case {
        const char *what;
        int masking, channel;
        float transparency, red; // between red 120 (opaque) and black (transparent)
    };
    const Case cases[] = {{"blended by alpha", VN_MASK_ALPHA, VN_MASK_INTENSITY, 0, 120},
                          {"cut out by alpha", VN_MASK_NONE, VN_MASK_ALPHA, -1, 120},
                          {"half clear without alpha", VN_MASK_NONE, VN_MASK_ALPHA, -0.5f, 80},
                          {"clear by alpha", VN_MASK_NONE, VN_MASK_ALPHA, 1, 0},
                          {"not by alpha", VN_MASK_NONE, VN_MASK_INTENSITY, -1, 60}};
    writePicture("brick", 4, 2);
    __VN_LclMap *texture = shownTexture("brick");
    VN_materials();
    VN_textures(/*load=*/1);
    const uint8_t row[] = {120, 0, 0, 255, 60, 0, 0, 0, 0, 0, 80, 0, 0, 0, 40};
    // These are three texels in row 0: opaque red, clear black and clear red. They replace what
    // was loaded, so the pictures must not be loaded again in the loop.
    std::copy(std::begin(row), std::end(row), texture->mapEntry->texels);
    for (const Case &c : cases) {
        texture->masking = int16_t(c.masking);
        texture->effectChannel = int16_t(c.channel);
        texture->transparency = c.transparency;
        VN_updTxt2dEffects(texture);
        // Halfway between the first two texels, each counts by how much of it is seen. With -0.5,
        // the clear one is still half visible: (120 * 1 + 0 * 0.5) / 1.5 = 80. Without alpha, it
        // is the plain mean, 60.
        EXPECT_NEAR(c.red, at(texture, 1.0f / 4, 0.25f, true).r, 0.01) << c.what;
        // Here, both texels have alpha 0 and so the same weight. Even if that weight is 0, the
        // plain mean of 0 and 80 must come out.
        EXPECT_NEAR(40, at(texture, 2.0f / 4, 0.25f, true).r, 0.01) << "all clear, " << c.what;
    }
}
