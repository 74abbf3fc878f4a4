#include <memory>

#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/matter/texture2d.h"
#include "core/model/graflist.h"
#include "tests/database/database_folder.h"
#include "tests/editor/database/scripted_dialogs.h"

namespace
{

class ScenePictures : public DatabaseFolder
{
  protected:
    DatabaseUser user;
    VN_DbInfo *db = nullptr;
    std::vector<std::unique_ptr<__VN_LclMap>> textures;
    std::vector<std::unique_ptr<glb_map>> maps;

    void SetUp() override
    {
        DatabaseFolder::SetUp();
        db = makeDatabase("db");
        VN_grafListCreate();
        pictures() = nullptr;
    }
    void TearDown() override
    {
        VN_elemlistDispose(chapter(VN_CHAP_PICTURES), 0);
        pictures() = nullptr;
        for (const auto &texture : textures) {
            free(texture->picName);
            free(texture->fileName);
        }
        for (const auto &map : maps)
            free(map->name);
        DatabaseFolder::TearDown();
    }

    static glb_map *&pictures() { return VN_grafLists[VN_procData->grafIndex].mapList; }

    __VN_LclMap *addTexture(const std::string &picture, int sequence = 0)
    {
        __VN_LclMap *texture = textures.emplace_back(new __VN_LclMap()).get();
        texture->picName = strdup(path(picture).c_str());
        texture->anim = sequence;
        addElement(VN_CHAP_TEXTURES2D, "texture.1-0", texture)->isNew = 0;

        glb_map *map = maps.emplace_back(new glb_map()).get();
        map->name = strdup(texture->picName);
        map->next = pictures();
        pictures() = map;
        return texture;
    }
    int copy() { return VN_dbCopyScenePictures(dict, db); }
};

TEST_F(ScenePictures, AreCopiedAndShownFromTheDatabase)
{
    write("outside/wall.pic", "wall");
    write("outside/car.1.pic");
    write("outside/car.2.pic");
    write("outside/car.old.pic");
    write("db/PICTURES/inside.pic");
    __VN_LclMap *wall = addTexture("outside/wall"), *car = addTexture("outside/car.1", 1),
                *inside = addTexture("db/PICTURES/inside"), *missing = addTexture("outside/missing");
    addTexture("outside/noIcon");

    user.answers = {0};
    EXPECT_EQ(1, copy());
    EXPECT_EQ("There are 5 pict. in this scene, 3 of which are", user.asked[0].substr(0, 47));
    EXPECT_EQ(path("db/PICTURES/wall"), wall->picName);
    EXPECT_EQ(path("db/PICTURES/wall.pic"), wall->fileName);
    EXPECT_EQ("wall", read("db/PICTURES/wall.pic"));
    EXPECT_EQ(path("db/PICTURES/car.1"), car->picName);
    EXPECT_TRUE(exists("db/PICTURES/car.2.pic"));
    EXPECT_FALSE(exists("db/PICTURES/car.old.pic"));
    EXPECT_EQ(path("db/PICTURES/inside"), inside->picName);
    EXPECT_EQ(path("outside/missing"), missing->picName); // not to a file that isn't there
    EXPECT_EQ(2, chapter(VN_CHAP_TEXTURES2D)->elems[0]->isNew);
    EXPECT_EQ(0, chapter(VN_CHAP_TEXTURES2D)->elems[2]->isNew);
}

TEST_F(ScenePictures, OfOneNameDoNotReplaceEachOther)
{
    write("a/wall.pic", "a");
    write("b/wall.pic", "b");
    __VN_LclMap *a = addTexture("a/wall"), *b = addTexture("b/wall");
    user.answers = {1}; // "Copy All"
    EXPECT_EQ(1, copy());
    EXPECT_NE(std::string(a->picName), b->picName);
    EXPECT_EQ("a", read(std::filesystem::relative(a->fileName, folder)));
    EXPECT_EQ("b", read(std::filesystem::relative(b->fileName, folder)));
}

TEST_F(ScenePictures, StayWhenTheUserSaysSo)
{
    write("outside/wall.pic", "new");
    write("db/PICTURES/wall.pic", "old");
    __VN_LclMap *wall = addTexture("outside/wall");
    const struct {
        std::deque<int> answers;
        int result;
    } cases[] = {{{2}, 1}, {{3}, 0}, {{0, 1}, 1}, {{0, 2}, 0}, {{}, 1}};
    for (const auto &given : cases) {
        user.answers = given.answers;
        EXPECT_EQ(given.result, copy());
        EXPECT_EQ("old", read("db/PICTURES/wall.pic"));
        EXPECT_EQ(path("outside/wall"), wall->picName);
    }
    user.answers = {0, 0};
    EXPECT_EQ(1, copy());
    EXPECT_EQ("new", read("db/PICTURES/wall.pic"));
}

} // namespace
