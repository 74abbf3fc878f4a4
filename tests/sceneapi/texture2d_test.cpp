// 2D textures and the pictures that they show

#include <filesystem>
#include <fstream>

#include "core/database/elemdict.h"
#include "core/matter/texture2d.h"
#include "core/picture/picture.h"
#include "sceneapi/element.h"
#include "sceneapi/material.h"
#include "sceneapi/texture.h"
#include "sceneapi/types.h"
#include "tests/sceneapi/scenes.h"

namespace
{

// Starts each test with one texture in `other`, while `own` stays the current scene. The tests go
// through the handle `texture` and compare the results with `record`, the internal data behind the
// same texture.
class Textures : public Scenes
{
  protected:
    void SetUp() override
    {
        // Must run first, because the base class provides the scene `other` in which the texture
        // is created.
        Scenes::SetUp();
        ASSERT_EQ(0, QLN_texture2DCreate(&other, &texture)) << said();
        __VN_Elem *elem;
        ASSERT_EQ(0, QLN_elemQLN2VANT(&texture, &elem));
        record = vn_texture2DOf(elem);
    }

    // Reads the name through the interface, not from `record`. It uses EXPECT because an ASSERT
    // cannot stand in a function that returns a value. The buffer starts empty, so a refused call
    // yields an empty string and a recorded failure.
    std::string pictureName()
    {
        char name[100] = "";
        EXPECT_EQ(0, QLN_texture2DGetPicName(&other, &texture, sizeof name, name));
        return name;
    }

    QLN_Elem texture;
    __VN_LclMap *record;
};

TEST_F(Textures, HaveNamesOfTheirOwn)
{
    QLN_Elem second;
    ASSERT_EQ(0, QLN_texture2DCreate(&other, &second));
    const std::string first = QLN_elemGetName(&texture);
    // Fixes just the prefix. The rest of the name is left open, as long as two textures differ in
    // it.
    EXPECT_EQ("t2d", first.substr(0, 3));
    EXPECT_NE(first, QLN_elemGetName(&second));
    EXPECT_TRUE(isCurrent(own));
}

TEST_F(Textures, TakePicturesByNameWithoutTheSuffix)
{
    // Only a lower-case ".pic" is cut off: "maps/wood.PIC" and "maps/wood.tif" stay whole. A name
    // that is nothing but the suffix becomes empty, and that still counts as success.
    const struct {
        const char *given, *kept;
    } cases[] = {{"maps/wood.pic", "maps/wood"},
                 {"maps/wood.PIC", "maps/wood.PIC"},
                 {"maps/wood.tif", "maps/wood.tif"},
                 {".pic", ""}};
    for (const auto &c : cases) {
        EXPECT_EQ(0, QLN_texture2DSetPicName(&other, &texture, c.given));
        EXPECT_EQ(c.kept, pictureName());
    }

    // The name passed may be the texture's own string.
    ASSERT_EQ(0, QLN_texture2DSetPicName(&other, &texture, "maps/wood"));
    // Source and destination are the same memory here. A setter that released or cleared the old
    // name before copying the new one would lose it.
    EXPECT_EQ(0, QLN_texture2DSetPicName(&other, &texture, record->picName));
    EXPECT_EQ("maps/wood", pictureName());
}

TEST_F(Textures, GiveTheirPictureNameOnlyIfItFits)
{
    ASSERT_EQ(0, QLN_texture2DSetPicName(&other, &texture, "maps/wood"));
    int length = 0;
    EXPECT_EQ(0, QLN_texture2DGetPicNameLength(&other, &texture, &length));
    // The length leaves out the terminating zero: "maps/wood" has 9 characters, so a buffer for it
    // needs 10.
    EXPECT_EQ(9, length);

    // Filled beforehand to show that a refused call writes nothing, not even a shortened name. The
    // size 9 is one too small, and 10 fits exactly.
    char buffer[10] = "before";
    said().clear();
    EXPECT_EQ(VN_ERR_ERROR, QLN_texture2DGetPicName(&other, &texture, 9, buffer));
    EXPECT_STREQ("before", buffer);
    EXPECT_EQ("4 QLN_texture2DGetPicName(): Output buffer size is too small|", said());
    EXPECT_EQ(0, QLN_texture2DGetPicName(&other, &texture, 10, buffer));
    EXPECT_STREQ("maps/wood", buffer);
}

TEST_F(Textures, ShowTheWholeOfANewPicture)
{
    int width = 0, height = 0;
    ASSERT_EQ(0, VN_pictureGetDimensions("rsrc/noIcon", &width, &height));
    // Cropping is switched on with odd values first. Otherwise the checks below could pass just
    // because a new texture isn't cropped.
    record->cropOn = 1;
    record->cropU[0] = record->cropV[0] = 7;

    EXPECT_EQ(0, QLN_texture2DSetPicName(&other, &texture, "rsrc/noIcon.pic"));
    EXPECT_EQ(0, record->cropOn);
    EXPECT_EQ(0, record->cropU[0] + record->cropV[0]);
    // The upper crop limits are inclusive: a picture 64 pixels wide would give 63.
    EXPECT_EQ(width - 1, record->cropU[1]);
    EXPECT_EQ(height - 1, record->cropV[1]);
}

TEST_F(Textures, RefuseFilesThatAreNoPictures)
{
    const std::string nova = std::filesystem::temp_directory_path() / "nova.jpg";
    // The stream is a temporary that ends with this statement, so the file is written and closed
    // before the texture tries to read it.
    std::ofstream(nova) << "\xff\xd8\xff\xe0 and no more";
    ASSERT_EQ(0, QLN_texture2DSetPicName(&other, &texture, "maps/wood"));
    EXPECT_NE(0, QLN_texture2DSetPicName(&other, &texture, nova.c_str()));
    // A refused picture must leave the former name in place.
    EXPECT_STREQ("maps/wood", record->picName);
    std::filesystem::remove(nova);
}

TEST_F(Textures, ThatLookTheSameShareOnePicture)
{
    // The first of the four is the texture from SetUp(), so the loop creates three more.
    QLN_Elem textures[4] = {texture};
    __VN_LclMap *records[4] = {record};
    for (int i = 0; i < 4; ++i) {
        if (i > 0) {
            ASSERT_EQ(0, QLN_texture2DCreate(&other, &textures[i]));
        }
        ASSERT_EQ(0, QLN_texture2DSetPicName(&other, &textures[i], "rsrc/noIcon"));
        __VN_Elem *elem;
        ASSERT_EQ(0, QLN_elemQLN2VANT(&textures[i], &elem));
        records[i] = vn_texture2DOf(elem);
    }
    // Comes after the picture names are set, because setting a new picture resets the crop. The
    // second texture now looks different from the other three.
    records[1]->cropOn = 1;
    records[1]->cropU[0] = 5;

    int pictures = 0, merged = 0, memory = 0;
    ASSERT_EQ(0, QLN_sceneOptimizeTexture2D(&other, &pictures, &merged, &memory)) << said();
    // Textures 0, 2 and 3 share one picture and the cropped texture 1 keeps its own, which makes
    // two. Textures 2 and 3 gave up theirs, so two were merged.
    EXPECT_EQ(2, pictures);
    EXPECT_EQ(2, merged);
    int width, height;
    ASSERT_EQ(0, VN_pictureGetDimensions("rsrc/noIcon", &width, &height));
    // The bounds allow for more than one and at most four bytes per pixel in each of the two
    // pictures, so the exact storage format stays open.
    EXPECT_GT(memory, 2 * width * height);
    EXPECT_LE(memory, 8 * width * height);
    EXPECT_EQ(records[0]->glTexId, records[3]->glTexId);
    EXPECT_NE(records[0]->glTexId, records[1]->glTexId);

    // The setter accepts a name without a readable picture. The error appears later, when
    // optimizing needs the picture itself.
    ASSERT_EQ(0, QLN_texture2DSetPicName(&other, &textures[2], "nowhere"));
    EXPECT_EQ(QLN_ERR_PICTURE, QLN_sceneOptimizeTexture2D(&other, &pictures, &merged, &memory));
}

TEST_F(Textures, KeepSixteenBitsOfMasking)
{
    int masking = 0;
    EXPECT_EQ(0, QLN_texture2DGetMasking(&other, &texture, &masking));
    EXPECT_EQ(3, masking);
    // 65538 is 65536 + 2. The call succeeds, and the low 16 bits leave 2.
    EXPECT_EQ(0, QLN_texture2DSetMasking(&other, &texture, 65538));
    EXPECT_EQ(0, QLN_texture2DGetMasking(&other, &texture, &masking));
    EXPECT_EQ(2, masking);
}

TEST_F(Textures, AreToldFromOtherElementsIfAsked)
{
    // A handle put together by hand, which points into the chapter of cameras. The kind check must
    // refuse it by its chapter.
    const QLN_Elem camera = {other.dictIndex, other.chapIds.id[VN_CHAP_CAMERAS], 0, -1, 0};
    qln_verifyFlagSet(QLN_VERIFY_TEXTURES2D);
    EXPECT_EQ(QLN_ERR_ELEMENT_KIND, QLN_texture2DSetPicName(&other, &camera, "wood"));
    EXPECT_EQ(0, qln_texture2DVerify(&other, &texture));
    // The flags outlive the test, so each one that is set here is cleared again.
    qln_verifyFlagClear(QLN_VERIFY_TEXTURES2D);
    EXPECT_EQ("73 qln_texture2DVerify(): Element is not a 2D Texture|", said());
}

TEST_F(Textures, AreNoMaterials)
{
    // -1 has all bits set, so this switches off every check. The texture then passes as a material
    // until the flag for materials is set.
    qln_verifyFlagClear(-1);
    EXPECT_EQ(0, qln_materialVerify(&other, &texture));
    qln_verifyFlagSet(QLN_VERIFY_MATERIALS);
    EXPECT_EQ(QLN_ERR_ELEMENT_KIND, qln_materialVerify(&other, &texture));
    const QLN_Elem material = {other.dictIndex, other.chapIds.id[VN_CHAP_MATERIALS], 0, -1, 0};
    EXPECT_EQ(VN_ERR_ELEMENT, qln_materialVerify(&other, &material)); // there is none
    qln_verifyFlagClear(QLN_VERIFY_MATERIALS);
    // Two different refusals: the texture is in the wrong chapter, while the handle `material` has
    // the right chapter but no element behind it.
    EXPECT_EQ("73 Element is not a Material|13 qln_elementVerify(): Invalid element|", said());
}

} // namespace
