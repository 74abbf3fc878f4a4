// Makes a database of scenes for tests of the renderer and the scene API.
//
//     sample_scene DATABASE [TRIANGLES]
//
//     sample      a still life under a turning mobile: 48 frames
//     close_up    the same objects, seen by another camera
//     landscape   only with a number: hills with that many triangles, in models of 20,000
//
// If a scene exists, a new version is saved.

#include <math.h>
#include <string.h>

#include <vector>

#include "core/matter/texture3d.h"
#include "samples/scene_maker.h"

static VN_Vector tiles(double x, double y)
{
    const bool light = (int(x * 2) + int(y * 2)) % 2;
    const double joint = std::min(std::min(fmod(2 * x, 1), fmod(2 * y, 1)), 0.03) / 0.03;
    return (light ? vector(0.85, 0.82, 0.74) : vector(0.36, 0.27, 0.22)) * float(0.4 + 0.6 * joint);
}

static VN_Vector beachBall(double x, double y)
{
    if (y < 0.06 || y > 0.94)
        return vector(0.95, 0.95, 0.9);
    const VN_Vector stripes[] = {vector(0.9, 0.16, 0.12), vector(0.96, 0.95, 0.9), vector(0.1, 0.35, 0.75),
                                 vector(0.98, 0.78, 0.1)};
    // There are eight stripes, so each colour comes twice: x = 0.6 gives int(4.8) % 4 = 0, the
    // first colour again. The last stripe has colour 3 and the first has colour 0, so equal
    // colours don't meet at the seam.
    return stripes[int(x * 8) % 4];
}

// ---- Materials and objects

static void addMarble(__VN_Material *material, VN_Vector dark, VN_Vector light)
{
    __VN_Texture3D *texture = VN_texture3DAllocate();
    VN_strSet(&texture->name, "marble");
    texture->frequency = 1.5f;
    texture->turbulence = 2;
    texture->nbIter = 5;
    for (int i = 0; i < 5; ++i) {
        // The five colours are evenly spaced, at 0, 0.25, 0.5, 0.75 and 1 of the way from dark to
        // light. The divisor must be a float: i / 4 would stay 0 until the last colour.
        const VN_Vector c = dark + (light - dark) * (i / 4.0f);
        texture->colors[i] = {c.x, c.y, c.z, 0};
    }
    VN_updTxt3dTurb(texture);
    VN_graflistAddData(vn_currentGrafList(), texture, VN_GRAF_TEXTURE3D, VN_ADD_UNSELECTED);
    vn_texture3Dlassociate(material, texture);
}

// ---- The still life

static void addRoom(const fs::path &pictures)
{
    __VN_Material *material = newMaterial("tiles", vector(1, 1, 1), 0.2f, 0.1f);
    addPicture(material, writePicture(pictures / "tiles", 256, tiles), VN_T2D_XZ, 14);
    // For x and y from 0 to 1 the floor spans x from -20 to 20, and z from 33 in front to -7 at
    // the back, which is where the wall stands.
    VN_Mesh *mesh = meshOver(1, 1, /*round=*/false,
                             [](double x, double y) { return vector(40 * x - 20, 0, 33 - 40 * y); });
    show(newModel("floor", VN_MODELTYPE_MESH, mesh, {}), material);

    mesh =
        meshOver(1, 1, /*round=*/false, [](double x, double y) { return vector(40 * x - 20, 14 * y, -7); });
    show(newModel("wall", VN_MODELTYPE_MESH, mesh, {}), newMaterial("plaster", vector(0.33, 0.45, 0.52), 0));
}

static void addVessels()
{
    // The foot is a case of its own: at up = 0 the sine would give a radius of about 1.04 instead
    // of 0.4. Above it the radius swings between 0.4 and 1.1.
    const auto vase = [](double round, double up) {
        return turned(round, up == 0 ? 0.4 : 0.75 + 0.35 * sin(1 + 5 * up), 3.2 * up);
    };
    show(newModel("vase", VN_MODELTYPE_NURBS_SURFACE, nurbsRound(12, 9, vase), vector(-2.6, 0, -1.2)),
         newMaterial("glaze", vector(0.1, 0.3, 0.55), 1, 0.35f));

    const auto bowl = [](double round, double up) {
        // Clamped because sqrt of a negative value isn't a number, and a value above 1 would lift
        // and widen the rim beyond its radius of 1.6 and height of 1.15.
        const double open = std::clamp(up, 0.0, 1.0);
        return turned(round, 0.35 + 1.25 * sqrt(open), 0.05 + 1.1 * open * open);
    };
    show(newModel("bowl", VN_MODELTYPE_PATCH, patchRound(12, 8, bowl), vector(2.5, 0, 0.3)),
         newMaterial("copper", vector(0.8, 0.42, 0.25), 0.9f, 0.15f));

    std::vector<VN_Vector> wire;
    // 25 points, 8 for each unit of round, climb from height 0 to 2.4 while the radius shrinks
    // from 0.5 to 0.26.
    for (int i = 0; i <= 24; ++i)
        wire.push_back(turned(i / 8.0, 0.5 - 0.01 * i, 0.1 * i));
    show(newModel("wire", VN_MODELTYPE_SPLINE, splineThrough(wire), vector(-4, 0, 1)));
}

static void addBalls(const fs::path &pictures)
{
    __VN_Material *marble = newMaterial("marble", vector(1, 1, 1), 0.7f);
    addMarble(marble, vector(0.25, 0.3, 0.28), vector(0.95, 0.95, 0.9));
    // Each ball's height equals its radius, here 0.7, so that it rests on the floor at y = 0.
    // Change both together.
    const auto small = [](double round, double up) { return onSphere(round, up, 0.7); };
    show(
        newModel("marble", VN_MODELTYPE_MESH, meshOver(48, 24, /*round=*/true, small), vector(0.4, 0.7, 2.2)),
        marble);

    __VN_Material *glass = newMaterial("glass", vector(0.1, 0.12, 0.12), 1, 0.15f);
    glass->transp = 0.85f;
    glass->refraction = 1.3f;
    const auto drop = [](double round, double up) { return onSphere(round, up, 0.45); };
    show(
        newModel("glass", VN_MODELTYPE_MESH, meshOver(48, 24, /*round=*/true, drop), vector(-1.5, 0.45, 2.6)),
        glass);

    __VN_Material *rubber = newMaterial("rubber", vector(1, 1, 1), 0.4f);
    addPicture(rubber, writePicture(pictures / "ball", 256, beachBall), VN_T2D_SPHERICAL, 1);
    const auto large = [](double round, double up) { return onSphere(round, up, 1); };
    __VN_Model *ball = show(
        newModel("ball", VN_MODELTYPE_MESH, meshOver(48, 24, /*round=*/true, large), vector(-0.4, 1, -0.6)),
        rubber);

    // The ball jumps twice, and touches the floor at both ends and in the middle.
    std::vector<Key> jumps;
    // Keys at frames 1, 5, 9 up to 49 follow a curve with straight pieces, as the interpolation is
    // linear. Both landings, at 25 and 49, must be among the keys, or the ball would turn round
    // above the floor.
    for (int frame = 1; frame <= 49; frame += 4) {
        // The remainder restarts the jump after 24 frames. Frame 13 gives 0.5 and a height of 1 +
        // 8 * 0.25 = 3; frames 1, 25 and 49 give 0 and a height of 1, the ball's radius.
        const float fraction = float((frame - 1) % 24) / 24;
        jumps.push_back({frame, 1 + 8 * fraction * (1 - fraction)});
    }
    animate(ball, VN_FCV_MODEL_TRANSLATION_Y, VN_INTERP_LINEAR, jumps);
    animate(ball, VN_FCV_MODEL_ROTATION_Y, VN_INTERP_LINEAR, {{1, 0}, {49, 90}});
}

// ---- The mobile: turning bars, each with a figure at one end and the next bar at the other

static VN_Mesh *barWithStrings(double half, double above, bool last)
{
    Faces faces;
    // The bar must be the first box: the loop below turns all faces made so far by 45 degrees
    // about the x axis, and the strings added later have to stay upright.
    addBox(faces, {}, vector(half, 0.05, 0.05));
    // The bar stands on an edge: a flat underside would be thinner than a pixel and break into dashes.
    for (std::vector<VN_Vector> &face : faces)
        for (VN_Vector &corner : face)
            corner = vector(corner.x, (corner.y - corner.z) * M_SQRT1_2, (corner.y + corner.z) * M_SQRT1_2);
    // The box is centred at half its height, so this string runs from the bar's axis up to
    // `above`.
    addBox(faces, vector(0, above / 2, 0), vector(0.012, above / 2, 0.012));
    // The left end of each bar holds a figure. The right end gets a string just on the last bar,
    // since elsewhere the next bar hangs there and brings its own upper string.
    for (const int end : {-1, 1})
        if (end < 0 || last)
            addBox(faces, vector(end * half, -0.3, 0), vector(0.012, 0.3, 0.012));
    return meshOfFaces(faces);
}

static void addMobile()
{
    __VN_Material *wood = newMaterial("wood", vector(0.55, 0.36, 0.2), 0.2f);
    const VN_Vector colours[] = {vector(0.9, 0.2, 0.15), vector(0.95, 0.7, 0.1), vector(0.2, 0.6, 0.35),
                                 vector(0.2, 0.35, 0.8)};

    const double halves[] = {2.4, 1.8, 1.2};
    std::vector<__VN_Model *> bars, figures;
    for (int i = 0; i < 3; ++i) {
        VN_Mesh *mesh = barWithStrings(halves[i], i ? 0.7 : 4, i == 2);
        // A lower bar sits at the right end of its father and 0.7 below it, which is exactly the
        // length of its upper string. If one number changes, the other must too, or the string
        // ends in the air.
        const VN_Vector position = i ? vector(halves[i - 1], -0.7, 0) : vector(0, 6.4, 0);
        const std::string name = "bar" + std::to_string(i + 1);
        // The argument bars.back() is evaluated before the new bar is pushed, so it is the bar
        // above.
        bars.push_back(
            newModel(name.c_str(), VN_MODELTYPE_MESH, mesh, position, {}, i ? bars.back() : nullptr));
    }
    for (int i = 0; i < 4; ++i) {
        const int bar = std::min(i, 2); // the last bar carries two figures
        // Figures 1 to 3 hang at the left ends of bars 1 to 3. Figure 4 (i = 3) also gets bar
        // index 2, but with x = 1.2 instead of -1.2.
        const VN_Vector position = vector(i == 3 ? halves[bar] : -halves[bar], -1, 0);
        const std::string name = "figure" + std::to_string(i + 1);
        figures.push_back(newModel(name.c_str(), VN_MODELTYPE_MESH, octahedron(0.35, 0.5), position, {},
                                   bars[size_t(bar)]));
    }

    // Only the top bar is shown, as the other bars and the figures hang below it in the hierarchy.
    // They still need their materials, which the loops below give them.
    show(bars.front(), wood);
    for (size_t i = 0; i < figures.size(); ++i) {
        const std::string name = "paint" + std::to_string(i + 1);
        VN_materialAssociate(figures[i], newMaterial(name.c_str(), colours[i], 0.5f));
        animate(figures[i], VN_FCV_MODEL_ROTATION_Y, VN_INTERP_LINEAR,
                {{1, 0}, {49, i % 2 ? 360.0f : -360.0f}});
    }
    for (size_t i = 0; i < bars.size(); ++i) {
        if (i > 0)
            VN_materialAssociate(bars[i], wood);
        // Full turns end at frame 49, one past the last frame, so frame 48 leads back to frame 1
        // without a jump: 7.5 degrees a frame. Neighbouring bars turn in opposite directions.
        animate(bars[i], VN_FCV_MODEL_ROTATION_Y, VN_INTERP_LINEAR, {{1, 0}, {49, i % 2 ? -360.0f : 360.0f}});
    }
}

// ---- The landscape

static VN_Vector hill(double x, double z)
{
    // The factors add up to 4, so heights stay between -4 and 4. The result depends on the place
    // alone, which lets fields made separately meet at their edges.
    const double height =
        3 * sin(0.11 * x) * cos(0.07 * z) + 0.8 * sin(0.43 * x + 0.2 * z) + 0.2 * sin(1.7 * z);
    return vector(x, height, -z);
}

// Makes rows of 200 triangles; the last row can be shorter.
static VN_Mesh *newField(int triangles, double left, double front)
{
    constexpr int across = 100;
    // Rounded up, so that a started row has its vertices: 250 triangles need (250 + 199) / 200 = 2
    // rows.
    const int rows = (triangles + 2 * across - 1) / (2 * across);
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->nbVertices = (across + 1) * (rows + 1);
    mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position = hill(left + 0.1 * (i % (across + 1)), front + 0.1 * (i / (across + 1)));

    mesh->nbPolygons = triangles;
    mesh->polygons = VN_polygonAllocate(triangles);
    for (int i = 0; i < triangles; ++i) {
        // Two triangles share a square. For i = 205 the square is 102, in row 1 and column 2, so
        // corner is 101 + 2 = 103 and above is 204; the odd triangle is then 103, 205, 204, and
        // its partner 103, 104, 205.
        const int corner = i / 2 / across * (across + 1) + i / 2 % across, above = corner + across + 1;
        VN_polygonInitialize(&mesh->polygons[i], 3, corner, i % 2 ? above + 1 : corner + 1,
                             i % 2 ? above : above + 1);
    }
    VN_meshUpdate(mesh);
    return mesh;
}

static void addLandscape(int64_t triangles)
{
    constexpr int64_t most = 20000;
    // Must equal the 100 squares of newField times their width of 0.1, or fields would overlap or
    // leave gaps.
    constexpr double side = 10; // of a full field
    const int64_t fields = (triangles + most - 1) / most;
    // The fields form a grid that is about square: 50,000 triangles make 3 fields in 2 columns,
    // with 20,000, 20,000 and 10,000 triangles.
    const auto columns = int64_t(ceil(sqrt(double(fields))));

    __VN_Material *grass = newMaterial("grass", vector(0.35, 0.5, 0.2), 0.1f);
    for (int64_t i = 0; i < fields; ++i) {
        const auto count = int(std::min(most, triangles - i * most));
        const double left = side * double(i % columns - columns / 2), front = side * double(i / columns);
        show(newModel(("field" + std::to_string(i + 1)).c_str(), VN_MODELTYPE_MESH,
                      newField(count, left, front), {}),
             grass);
    }
}

// ---- Scenes

static void addLights()
{
    addLight("lamp", VN_LIGHT_POINT, vector(-6, 7, 7), vector(0.4, 0.37, 0.33), /*shadow=*/false);
    addLight("sky", VN_LIGHT_INFINITE, vector(0.3, 0.8, 0.5), vector(0.2, 0.23, 0.3), /*shadow=*/false);
    light *spot = addLight("spot", VN_LIGHT_SPOT, vector(6, 11, 6), vector(0.9, 0.82, 0.7), /*shadow=*/true);
    spot->interest = vector(-0.5, 1.5, -1);
    spot->cone = float(M_PI / 2.8);
    spot->spread = float(M_PI / 8);
}

static void makeStillLife(int database, const fs::path &folder)
{
    const QLN_Scene scene = newScene();
    // Comes before the objects, because addBalls and addMobile make keys that depend on the frame
    // rate.
    setFrames(48);
    setSize(960, 540);
    addRoom(folder / "PICTURES");
    addVessels();
    addBalls(folder / "PICTURES");
    addMobile();
    addLights();

    aim(vector(2, 5, 14), vector(0, 3, 0));
    save(database, scene, "sample");
    // Only the camera changes between the two saves, so both scenes hold the same objects and
    // animation.
    aim(vector(-4, 2.2, 6), vector(0, 1, 0));
    save(database, scene, "close_up");
}

static void makeLandscape(int database, int64_t triangles)
{
    const QLN_Scene scene = newScene();
    addLandscape(triangles);
    addLight("sun", VN_LIGHT_INFINITE, vector(0.6, 0.5, 0.3), vector(1, 0.95, 0.85), /*shadow=*/false);
    setFrames(1);
    setSize(960, 540);
    aim(vector(0, 14, 18), vector(0, 0, -12));
    save(database, scene, "landscape");
}

int main(int count, char **arguments)
{
    char *end = nullptr;
    const int64_t triangles = count == 3 ? strtoll(arguments[2], &end, 10) : 0;
    // When there is no second argument, triangles is 0 and the null `end` isn't read. A text such
    // as 12x stops at the x and doesn't count as a number.
    const bool isNumber = triangles > 0 && *end == 0;
    // makeScenes accepts a single argument, so a valid number is hidden from it by passing 2.
    // Otherwise the true count goes on and is checked there.
    return makeScenes(isNumber ? 2 : count, arguments,
                      "sample_scene DATABASE [TRIANGLES]\n"
                      "Makes a database with the scenes sample and close_up, and with a number landscape.",
                      [&](int database, const fs::path &folder) {
                          makeStillLife(database, folder);
                          if (isNumber)
                              makeLandscape(database, triangles);
                      });
}
