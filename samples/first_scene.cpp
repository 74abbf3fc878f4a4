// A ball on the floor in front of a board with a picture, and a moving camera: a start for your own scene.
//
//     cp samples/first_scene.cpp samples/my_scene.cpp
//     cmake --build build/release --target my_scene
//     build/release/my_scene DATABASE

#include "samples/scene_maker.h"

// Red, green and blue, from 0 to 1
static const VN_Vector ballColour = vector(0.85, 0.2, 0.1);
static const VN_Vector floorColour = vector(0.6, 0.65, 0.7);

// Writes the picture for the board to the database. To use another one:
//
//     build/release/lumahost --convert my.png DATABASE/PICTURES/board.pic
static std::string boardPicture(const fs::path &database)
{
    const fs::path picture = database / "PICTURES" / "board";
    const auto colours = [](double x, double y) {
        return vector(0.2 + 0.7 * x, 0.3 + 0.4 * y, 0.6 - 0.4 * x);
    };
    return fs::exists(picture.string() + ".pic") ? picture.string() : writePicture(picture, 256, colours);
}

static void makeScene(int database, const fs::path &folder)
{
    const QLN_Scene scene = newScene();
    setFrames(48);
    setSize(960, 540);

    const auto floor = [](double x, double y) { return vector(100 * x - 50, 0, 50 - 100 * y); };
    show(newModel("floor", VN_MODELTYPE_MESH, meshOver(1, 1, /*round=*/false, floor), {}),
         newMaterial("stone", floorColour, 0.1f, 0.15f));

    const auto sphere = [](double round, double up) { return onSphere(round, up, 1); };
    show(newModel("ball", VN_MODELTYPE_MESH, meshOver(64, 32, /*round=*/true, sphere), vector(0, 1, 0)),
         newMaterial("paint", ballColour, 0.9f, 0.1f));

    const auto board = [](double x, double y) { return vector(4.8 * x - 2.4, 2.7 * y, 0); };
    __VN_Material *card = newMaterial("card", vector(1, 1, 1), 0);
    addPicture(card, boardPicture(folder), VN_T2D_XY);
    show(newModel("board", VN_MODELTYPE_MESH, meshOver(1, 1, /*round=*/false, board), vector(0, 0, -2.5)),
         card);

    addLight("lamp", VN_LIGHT_POINT, vector(-5, 8, 6), vector(0.9, 0.85, 0.8), /*shadow=*/true);
    addLight("sky", VN_LIGHT_INFINITE, vector(0.3, 0.8, 0.5), vector(0.25, 0.28, 0.35), /*shadow=*/false);
    moveCamera({{1, vector(-6, 4, 6), vector(0, 0.8, 0)},
                {24, vector(0, 5, 8), vector(0, 0.8, 0)},
                {48, vector(6, 4, 4), vector(0, 0.8, 0)}});

    save(database, scene, "first");
}

int main(int count, char **arguments)
{
    return makeScenes(count, arguments, "first_scene DATABASE\nMakes a database with the scene first.",
                      makeScene);
}
