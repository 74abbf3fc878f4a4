// Makes a plant that sways while its flower opens, using only the handles of the scene API, as clients do. The scene is
// saved, read again, changed, saved under another name, and rendered. The pot in the second scene shows a picture of
// the first one.
//
//     potted_plant DATABASE
//
// In an installed folder, compile it with
//
//     g++ -std=c++20 -Iinclude samples/potted_plant.cpp -o mine -L. -llumacast_core -Wl,-rpath,'$ORIGIN'
//
// The pictures are in the RENDER_PICTURES of the database.

#include <math.h>
#include <stdio.h>

#include <filesystem>
#include <stdexcept>
#include <string>
#include <vector>

#include "samples/usage.h"
#include "sceneapi/sceneapi.h"

namespace fs = std::filesystem;

// Turns an error status into an exception, so that the first failing call ends the run and main()
// reports it. With "making a mesh" and status 5, the message is "making a mesh failed with error
// 5".
static void check(int status, const char *what)
{
    if (status != 0)
        throw std::runtime_error(std::string(what) + " failed with error " + std::to_string(status));
}

// ---- Geometry: tubes made of rings

struct Ring {
    // Two rings of equal height give a flat surface between them, as in the ground.
    double radius, height;
};

using Rings = std::vector<Ring>;

// The number of points in a ring. pointsOf() and addTube() must use the same one, since corners
// are found by counting points.
static constexpr int around = 24;

// Lists the points ring by ring: point i of ring r has the number r * around + i. The faces of
// addTube() and the shapes of open() both depend on this order.
static std::vector<QLN_DVector> pointsOf(const Rings &rings)
{
    std::vector<QLN_DVector> points;
    for (const Ring &ring : rings)
        for (int i = 0; i < around; ++i) {
            // The last point is at 345 degrees, not at 360, so the first one isn't repeated. For i
            // = 6, a quarter turn, the point lies on the z axis.
            const double turn = 2 * M_PI * i / around;
            points.push_back({ring.radius * cos(turn), ring.height, ring.radius * sin(turn), 1});
        }
    return points;
}

// Joins neighbouring rings by four-sided faces. The ends get no caps; a profile that should look
// closed ends in a ring with a tiny radius. The stem with its two rings has 48 points and 24
// faces.
static QLN_Elem addTube(const QLN_Scene &scene, const char *name, const Rings &rings)
{
    std::vector<int> corners;
    // The comparison in int with ring + 1 also works for an empty list, and a single ring gives no
    // faces.
    for (int ring = 0; ring + 1 < int(rings.size()); ++ring)
        for (int i = 0; i < around; ++i) {
            // The remainder closes the ring: after point 23 comes point 0. The last face between
            // the first two rings has the corners 23, 47, 24 and 0.
            const int here = ring * around, next = (i + 1) % around;
            // The order of corners decides which way a face looks. It runs counterclockwise seen
            // from outside where the rings rise, and from above where they shrink at one height.
            corners.insert(corners.end(), {here + i, here + around + i, here + around + next, here + next});
        }
    const std::vector<QLN_DVector> points = pointsOf(rings);
    // One entry for each face, all with four corners.
    const std::vector<int> counts(corners.size() / 4, 4);

    QLN_Elem tube;
    check(QLN_meshCreate(&scene, int(points.size()), points.data(), int(counts.size()), counts.data(),
                         corners.data(), &tube),
          "making a mesh");
    check(QLN_elementSetName(&scene, &tube, name), "naming a model");
    return tube;
}

// Puts a model on top of another one, slightly turned.
static void putOn(const QLN_Scene &scene, const QLN_Elem &child, const QLN_Elem &parent, float height,
                  QLN_Vector turn)
{
    // Joined before it is placed, because height and turn are given in local coordinates and are
    // meant relative to the parent.
    check(QLN_modelSetParent(&scene, &child, &parent), "joining models");
    check(QLN_modelSetTranslation(&scene, &child, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL,
                                  {0, height, 0, 0}),
          "placing");
    check(QLN_modelSetRotation(&scene, &child, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL, turn),
          "turning");
}

// ---- The plant

static constexpr int nbPieces = 6;
// The length of the animation. At 24 frames per second it ends with frame 48, a number that also
// occurs in the file name of the picture for the pot.
static constexpr float seconds = 2;

// Animates a lattice around the whole stem, so that it bends to both sides.
static void sway(const QLN_Scene &scene, const QLN_Elem &stem)
{
    QLN_Elem lattice;
    int count, key;
    // Five divisions along the height let the stem curve; one across is enough, since each level
    // moves as a whole.
    check(QLN_modelAddLattice(&scene, &stem, /*branch=*/1, /*nx=*/1, /*ny=*/5, /*nz=*/1, &lattice),
          "adding a lattice");
    check(QLN_modelSetLatticeInterpolation(&scene, &stem, &lattice, 0, VN_LATINTERP_BSPLINE, 0), "smoothing");
    // The number of points is asked for, not calculated, and sizes the array that the next call
    // fills.
    check(QLN_modelGetNbLatticeVertices(&scene, &stem, &lattice, &count), "counting points");
    std::vector<QLN_DVector> rest(count);
    check(QLN_modelGetLatticeVertices(&scene, &stem, &lattice, count, rest.data()), "reading a lattice");

    // The five keys lie half a second apart. The sine gives 0, 1, 0, -1 and 0, so the plant leans
    // to one side, then to the other, and ends as it began.
    for (int i = 0; i <= 4; ++i) {
        // Each key starts from the resting lattice; otherwise the bends would add up.
        std::vector<QLN_DVector> bent = rest;
        for (QLN_DVector &point : bent) {
            // Points level with the first one stay where they are. The shift grows with the square
            // of the height: at full swing 0.12 at height 2 and 0.48 at height 4, which gives a
            // curve instead of a slant.
            const double up = point.y - rest[0].y;
            point.x += 0.03 * up * up * sin(M_PI / 2 * i);
        }
        check(
            QLN_modelAddLatticeKey(&scene, &stem, &lattice, seconds * float(i) / 4, count, bent.data(), &key),
            "keying a lattice");
    }
}

// Animates the flower from a bud to a bell.
static void open(const QLN_Scene &scene, const QLN_Elem &flower)
{
    // Both shapes need as many rings as the mesh of the flower, here four, so that each of the 96
    // points finds its counterpart. The first shape repeats the rings from addPlant().
    const Rings shapes[] = {{{0.08, 0}, {0.3, 0.3}, {0.28, 0.7}, {0.02, 1}},
                            {{0.08, 0}, {0.35, 0.3}, {0.6, 0.7}, {1.1, 0.9}}};
    int shape;
    for (int i = 0; i < 2; ++i) {
        const std::vector<QLN_DVector> points = pointsOf(shapes[i]);
        // The shapes are set at 0 and 2 seconds, the beginning and end of the animation.
        check(
            QLN_modelAddShape(&scene, &flower, seconds * float(i), int(points.size()), points.data(), &shape),
            "adding a shape");
    }
}

// Builds a chain of pieces that starts at the stem; each further piece carries a leaf, and the
// last one the flower. Ground and pot stay outside this chain, so they neither sway nor turn with
// the stem.
static void addPlant(const QLN_Scene &scene)
{
    addTube(scene, "ground", {{9, 0}, {0.01, 0}});
    // The profile climbs the outer wall, goes over the rim, down the inside and then inwards at
    // height 1.3, which forms the soil.
    addTube(scene, "pot", {{0.7, 0}, {1, 1.3}, {1.1, 1.3}, {1.1, 1.6}, {0.95, 1.6}, {0.9, 1.3}, {0.01, 1.3}});

    const QLN_Elem stem = addTube(scene, "stem", {{0.14, 0}, {0.12, 0.8}});
    // Stands the stem on the soil, at the height of the last ring of the pot.
    check(QLN_modelSetTranslation(&scene, &stem, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_GLOBAL,
                                  {0, 1.3f, 0, 0}),
          "placing");
    QLN_Elem top = stem;
    // Starts at 1 because the stem is the first piece; five more follow.
    for (int i = 1; i < nbPieces; ++i) {
        const QLN_Elem piece = addTube(scene, "piece", {{0.12, 0}, {0.1, 0.8}}),
                       leaf = addTube(scene, "leaf", {{0.02, 0}, {0.16, 0.5}, {0.01, 1.4}});
        // A piece is 0.8 long, so 0.78 lets the next one overlap it a little and leaves no gap at
        // the bend. The turn of 137 degrees, close to the golden angle, spreads the leaves around
        // the stem, and the 6 degrees make it crooked.
        putOn(scene, piece, top, 0.78f, {0, 137, 6, 0});
        // The leaf belongs to the piece, not to the top, and so turns along with it. Odd pieces
        // tilt it by 60 degrees, even ones by -60.
        putOn(scene, leaf, piece, 0.1f, {0, 0, i % 2 ? 60.0f : -60.0f, 0});
        top = piece;
    }
    const QLN_Elem flower = addTube(scene, "flower", {{0.08, 0}, {0.3, 0.3}, {0.28, 0.7}, {0.02, 1}});
    putOn(scene, flower, top, 0.78f, {0, 0, 20, 0});

    open(scene, flower);
    // Comes after all the joining, because the lattice is made for the stem with its whole branch.
    sway(scene, stem);
}

// ---- Camera and frames

static void setNumbers(const QLN_Scene &scene, const QLN_Elem &element, int first,
                       std::initializer_list<float> numbers)
{
    // The attribute number goes up by one with each value, so this suits attributes with
    // consecutive numbers, such as X, Y and Z of a position.
    for (const float number : numbers) {
        QLN_AttributeValue value = {QLN_TYPE_FLOAT, {}};
        value.value.f = number;
        check(QLN_elementSetAttribute(&scene, &element, first++, &value), "setting an attribute");
    }
}

static void setView(const QLN_Scene &scene)
{
    QLN_Elem camera;
    check(QLN_sceneGetCameras(&scene, 1, &camera), "finding the camera");
    setNumbers(scene, camera, VN_FCV_CAMERA_POSITION_X, {4, 6, 13});
    setNumbers(scene, camera, VN_FCV_CAMERA_INTEREST_X, {0, 3.4f, 0});
    // Follows from the width and height set below and has to change with them. The float divisor
    // matters: in integers the ratio would be 0.
    check(QLN_cameraSetAspectRatio(&scene, &camera, 400 / 480.0f), "framing the plant"); // like the pictures

    check(QLN_sceneSetPlayCtrlFrameRate(&scene, 24), "setting the frames");
    check(QLN_sceneSetPlayCtrlStartFrame(&scene, 0), "setting the frames");
    check(QLN_sceneSetPlayCtrlEndFrame(&scene, int(24 * seconds)), "setting the frames");
    check(QLN_sceneSetRenCtrlYResAutoFlag(&scene, 0), "setting the size");
    check(QLN_sceneSetRenCtrlXRes(&scene, 400), "setting the size");
    check(QLN_sceneSetRenCtrlYRes(&scene, 480), "setting the size");
}

// Adds a lamp whose colour changes from red to white.
static void addLamp(const QLN_Scene &scene)
{
    QLN_Elem lamp;
    check(QLN_lightCreate(&scene, VN_LIGHT_POINT, &lamp), "making a light");
    check(QLN_lightSetShadowType(&scene, &lamp, VN_SHADOW_TRACED), "choosing the shadows");
    setNumbers(scene, lamp, VN_FCV_LIGHT_POSITION_X, {6, 12, 10});

    // Green and blue rise together from 0.2 to 1, while red gets no curve. Times, values and
    // interpolations belong to the keys by their index.
    const float times[] = {0, seconds}, values[] = {0.2f, 1};
    const int straight[] = {VN_INTERP_LINEAR, VN_INTERP_LINEAR};
    for (const int colour : {VN_FCV_LIGHT_COLOUR_GREEN, VN_FCV_LIGHT_COLOUR_BLUE}) {
        QLN_Elem curve;
        QLN_SubElem keys[2];
        check(QLN_fcurveCreate(&scene, &lamp, colour, &curve), "animating the light");
        check(QLN_fcurveKeyCreate(&scene, &curve, 2, keys), "making keys");
        check(QLN_fcurveKeySetTime(&scene, &curve, 2, keys, times), "placing keys");
        check(QLN_fcurveKeySetValue(&scene, &curve, 2, keys, values), "setting keys");
        check(QLN_fcurveKeySetInterpolation(&scene, &curve, 2, keys, straight), "setting keys");
    }
}

// Wraps a picture around a model.
static void wrap(const QLN_Scene &scene, const QLN_Elem &model, const std::string &picture)
{
    QLN_Elem material, texture;
    check(QLN_materialCreate(&scene, &material), "making a material");
    check(QLN_modelRelationCreateMat(&scene, &model, &material), "giving the model its material");
    check(QLN_texture2DCreate(&scene, &texture), "making a texture");
    check(QLN_texture2DSetPicName(&scene, &texture, picture.c_str()), "choosing the picture");
    check(QLN_texture2DSetMapping(&scene, &texture, VN_T2D_CYLINDRICAL), "wrapping the picture");
    check(QLN_modelRelationCreateT2DGlb(&scene, &model, &texture), "giving the model its texture");
}

// ---- Listing the scene, each model below its parent

static void list(const QLN_Scene &scene, const QLN_Elem &model, int depth)
{
    char name[80];
    int nbPoints, nbChildren;
    check(QLN_elementGetName(&scene, &model, sizeof name, name), "reading a name");
    check(QLN_modelGetNbVertices(&scene, &model, &nbPoints), "counting points");
    // Prints an empty text padded to twice the depth, so a model at depth 3 is indented by six
    // spaces.
    printf("%*s%s, %d points\n", 2 * depth, "", name, nbPoints);

    check(QLN_modelGetNbChildren(&scene, &model, &nbChildren), "counting children");
    // The additional element gives data() real storage even if there are no children.
    std::vector<QLN_Elem> children(nbChildren + 1);
    check(QLN_modelGetChildren(&scene, &model, nbChildren, children.data()), "finding children");
    // Each child is printed with its own branch before the next one; a model without children ends
    // the recursion.
    for (int i = 0; i < nbChildren; ++i)
        list(scene, children[i], depth + 1);
}

// Returns the first model with this name.
static QLN_Elem find(const QLN_Scene &scene, const std::string &wanted)
{
    int count;
    check(QLN_sceneGetNbModels(&scene, &count), "counting models");
    std::vector<QLN_Elem> models(count + 1);
    check(QLN_sceneGetModels(&scene, count, models.data()), "finding models");
    for (int i = 0; i < count; ++i) {
        char name[80];
        check(QLN_elementGetName(&scene, &models[i], sizeof name, name), "reading a name");
        // Names needn't be unique: all pieces are called "piece", for instance, and the scene's
        // order decides which one is found.
        if (name == wanted)
            return models[i];
    }
    throw std::runtime_error("there is no " + wanted);
}

// ---- Rendering

static void render(const QLN_Scene &scene, const char *name, int frame)
{
    // Changes the settings in the scene itself. run() saves each scene before it renders, so these
    // values aren't in what it has saved. Start and end are equal to get a single picture.
    check(QLN_sceneSetRenCtrlRlePrefix(&scene, name), "naming the picture");
    check(QLN_sceneSetRenCtrlStartFrame(&scene, frame), "choosing the frame");
    check(QLN_sceneSetRenCtrlEndFrame(&scene, frame), "choosing the frame");
    check(QLN_sceneRender(&scene), "rendering");
}

static void run(const char *program, const fs::path &folder)
{
    // The resources are expected in the folder rsrc beside the program; canonical() follows the
    // link to the real file first.
    check(QLN_Init((fs::canonical(program).parent_path() / "rsrc").c_str(), /*loadDatabases=*/0), "starting");
    int database, former, swapped;
    // Makes the folders above the database. The database's own folder is left to
    // QLN_databaseNew(), since its existence decides between opening and making.
    fs::create_directories(folder.parent_path());
    if (fs::exists(folder))
        check(QLN_databaseLoad(folder.c_str(), &database), "opening the database");
    else
        check(QLN_databaseNew(folder.parent_path().c_str(), folder.filename().c_str(), /*writeList=*/0,
                              &database),
              "making the database");
    check(QLN_databaseSwap(/*input=*/0, &database, &former, &swapped), "choosing the database");

    QLN_Scene made, read;
    check(QLN_sceneCreate(&made), "making a scene");
    addPlant(made);
    addLamp(made);
    setView(made);
    check(QLN_sceneSetName(&made, "potted_plant"), "naming the scene");
    check(QLN_sceneSave(&database, &made), "saving the scene");
    // Must come before the pot is wrapped, as this picture becomes its texture.
    render(made, "straight", int(24 * seconds));

    check(QLN_sceneCreate(&read), "making a scene");
    check(QLN_sceneLoad(&database, "potted_plant", &read), "reading the scene");
    // Handles from the first scene don't belong to the one just read, so the stem is looked up by
    // its name.
    const QLN_Elem stem = find(read, "stem");
    list(read, stem, 0);
    // A negative turn about z leans the plant towards positive x, with everything that is joined
    // to the stem.
    check(QLN_modelAddRotation(&read, &stem, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_GLOBAL,
                               {0, 0, -35, 0}),
          "bending the stem");
    // The number 48 is the last frame, 24 * seconds; a change of either value must be repeated
    // here.
    wrap(read, find(read, "pot"), folder / "RENDER_PICTURES/straight.48.pic");
    check(QLN_sceneSaveAs(&database, &read, "bent_plant"), "saving the scene again");
    render(read, "bent", int(24 * seconds));

    check(QLN_sceneDestroy(&read), "ending");
    check(QLN_sceneDestroy(&made), "ending");
    const int frame = int(24 * seconds);
    printf("Pictures: straight.%d.pic and bent.%d.pic in %s\n", frame, frame,
           (folder / "RENDER_PICTURES").c_str());
}

int main(int count, char **arguments)
{
    const char *usage = "potted_plant DATABASE\nMakes a plant in a database, bends it and renders both.";
    if (const auto status = tellUsage(count, arguments, 1, 1, usage))
        return *status;
    try {
        // The link /proc/self/exe leads to the running program however it was called. The absolute
        // path gives even a plain name such as "plants" a parent folder, which run() needs.
        run("/proc/self/exe", fs::absolute(arguments[1]).lexically_normal());
    } catch (const std::exception &failure) {
        fprintf(stderr, "potted_plant: %s\n", failure.what());
        return 1;
    }
    return 0;
}
