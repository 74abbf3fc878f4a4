/*
 * Tests the shared list of picture entries that textures refer to through mapEntry. Textures with
 * the same picture and crop window share an entry, which counts its users and goes away with the
 * last one. The tests add textures to the scene, build the list or update one texture for a frame,
 * and compare the list as text. The list and the current frame are global, so TearDown resets
 * both.
 */
#include "core/matter/texture2d.h"

#include "core/database/playctrl.h"
#include "core/matter/texture2d_types.h"
#include "core/system/text.h"
#include "tests/database/current_scene.h"

namespace
{

class PictureMaps : public CurrentScene
{
  protected:
    void TearDown() override
    {
        // Deleting the list also resets mapEntry in the textures, so it has to happen while they
        // still exist.
        VN_globalMapListDelete();
        for (__VN_LclMap *texture : textures)
            VN_txt2dDispose(/*model=*/nullptr, &texture);
        VN_frameCurrent = 1;
        CurrentScene::TearDown();
    }

    // A cropEnd of 0 means no cropping. The texture stays owned by the fixture, and textures keeps
    // the order in which they were added.
    __VN_LclMap *addTexture(const char *picture, int cropEnd = 0)
    {
        __VN_LclMap *texture = VN_textureAllocate();
        VN_strSet(&texture->picName, picture);
        texture->cropOn = cropEnd > 0;
        texture->cropU[1] = int16_t(cropEnd);
        add(VN_CHAP_TEXTURES2D, "texture", texture);
        textures.push_back(texture);
        return texture;
    }

    // Writes each entry as its name and number of users, in the order of the list.
    static std::string entries()
    {
        std::string text;
        for (const glb_map *map = VN_getMapsList(); map; map = map->next)
            text += std::string(map->name) + " " + std::to_string(map->nbUsers) + ";";
        return text;
    }

    std::vector<__VN_LclMap *> textures;
};

TEST_F(PictureMaps, OnePictureAndCropWindowOneEntry)
{
    __VN_LclMap *first = addTexture("brick"), *second = addTexture("brick");
    __VN_LclMap *cropped = addTexture("brick", 10);
    addTexture("brick", 20);
    addTexture("brick", 10);
    VN_globalMapListBuild();
    // The newest entry comes first: one texture cropped at 20, two cropped at 10, and two without
    // cropping.
    EXPECT_EQ("brick 1;brick 2;brick 2;", entries());
    EXPECT_EQ(first->mapEntry, second->mapEntry);
    EXPECT_NE(first->mapEntry, cropped->mapEntry);

    // The other texture cropped at 10 still uses the entry, so its count only drops from 2 to 1.
    VN_global2dMapRemove(&cropped->mapEntry);
    EXPECT_EQ("brick 1;brick 1;brick 2;", entries());
    VN_global2dMapRemove(&cropped->mapEntry); // does nothing: the texture has no entry any more
    VN_global2dMapRemove(&first->mapEntry);
    VN_global2dMapRemove(&second->mapEntry);
    EXPECT_EQ("brick 1;brick 1;", entries());
}

TEST_F(PictureMaps, SequencesMoveOnWithTheFrame)
{
    addTexture("still");
    __VN_LclMap *sequence = addTexture("wall.1");
    sequence->anim = VN_T2D_NUMBERED;
    VN_frameCurrent = 11;
    VN_globalMapListBuild();
    const glb_map *still = textures[0]->mapEntry;
    VN_frameCurrent = 12;
    VN_globalMapListBuild();
    // The entry for frame 11 has no users any more and must be gone, while the still picture keeps
    // the same entry.
    EXPECT_EQ("wall.12 1;still 1;", entries());
    EXPECT_EQ(still, textures[0]->mapEntry);
    EXPECT_EQ("still wall", names(VN_CHAP_PICTURES)) << "the scene knows its picture files";
}

// An entry is kept while it is right, since its texels have been read already.
TEST_F(PictureMaps, AnEntryStaysWhileItIsTheRightOne)
{
    __VN_LclMap *texture = addTexture("wall.1");
    texture->anim = VN_T2D_NUMBERED;
    EXPECT_TRUE(vn_global2dMapUpdate(texture, 5));
    const glb_map *entry = texture->mapEntry;
    EXPECT_TRUE(vn_global2dMapUpdate(texture, 5));
    EXPECT_EQ(entry, texture->mapEntry);

    // A still texture takes its name as it stands, so the entry for frame 5 is replaced and not
    // kept beside the new one.
    texture->anim = VN_T2D_STILL;
    EXPECT_TRUE(vn_global2dMapUpdate(texture, 5));
    EXPECT_EQ("wall.1 1;", entries());
    texture->cropOn = 1;
    EXPECT_TRUE(vn_global2dMapUpdate(texture, 5));
    EXPECT_EQ(1, texture->mapEntry->crop);
    // Without a picture there is nothing to refer to: the update reports failure and the old entry
    // is removed.
    VN_strSet(&texture->picName, nullptr);
    EXPECT_FALSE(vn_global2dMapUpdate(texture, 5));
    EXPECT_EQ("", entries());
}

TEST_F(PictureMaps, TexelsAreFreedWithTheirBorder)
{
    __VN_LclMap *texture = addTexture("brick");
    VN_globalMapListBuild();
    glb_map *map = texture->mapEntry;
    map->width = 4;
    map->height = 2;
    // The block has 5 rows of 7 texels with 5 bytes each, 175 bytes. The texels start 40 bytes in,
    // after one border row and one border column, so freeing must go back to the start of the
    // block.
    auto *block = static_cast<uint8_t *>(malloc(5 * (4 + 3) * (2 + 3)));
    map->texels = block + 5 * (4 + 4);
    VN_global2dMapRemove(&texture->mapEntry);
    EXPECT_EQ("", entries());
}

// The elements of picture files stay when the list is deleted. They must not refer to freed entries, nor be added
// twice.
TEST_F(PictureMaps, AListCanBeDeletedAndBuiltAgain)
{
    __VN_LclMap *texture = addTexture("brick");
    VN_globalMapListBuild();
    VN_globalMapListDelete();
    EXPECT_EQ(nullptr, texture->mapEntry);
    EXPECT_EQ(nullptr, VN_getMapsList());

    VN_globalMapListBuild();
    EXPECT_EQ("brick", names(VN_CHAP_PICTURES));
    // The element outlived the first list, so its data must now be the new entry.
    EXPECT_EQ(texture->mapEntry, static_cast<glb_map *>(elem(VN_CHAP_PICTURES, 0)->data));
}

} // namespace
