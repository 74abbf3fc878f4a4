/*
 * Renders small scenes whose surfaces carry pictures, marble or vertex colours, and checks the
 * pixels. Many tests give expectEverywhere a function that follows a pixel's line of sight to the
 * surface by plain geometry and returns the colour due there, or nullopt where rounding could tip
 * the result. Others read single pixels or compare whole renders with each other. The picture
 * "tiles" is written before each test from the same function that later yields the expected
 * colours, so file and expectation can't drift apart.
 */
#include "tests/render/worked_out.h"

#include <string.h>
#include <time.h>

#include <chrono>
#include <fstream>
#include <random>
#include <thread>

#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/matter/texture3d.h"
#include "core/model/history.h"
#include "core/model/transform.h"
#include "samples/shapes.h"

class TexturedPictures : public WorkedOut
{
  protected:
    void SetUp() override
    {
        WorkedOut::SetUp();
        writeColours("tiles", 8, 8, tile);
    }

    // Red tells the column, green the row, and blue alternates like a chessboard, so each of the
    // 64 texels has its own colour and a wrong place shows up as a wrong colour. Texel (3, 2) is
    // {90, 60, 200}.
    static std::array<int, 3> tile(int x, int y) { return {30 * x, 30 * y, (x + y) % 2 * 200}; }

    static VN_Dvector colourOf(int x, int y)
    {
        // Files hold bytes, but expected colours go from 0 to 1: the 90 of column 3 becomes 0.353.
        const auto [red, green, blue] = tile(x, y);
        return VN_Dvector{double(red), double(green), double(blue)} * (1 / 255.0);
    }
};

// What a render computes in a texture must not count as a change by the user.
TEST_F(TexturedPictures, LeaveNothingToUndo)
{
    __VN_Material *material = paint("white", 1, 1, 1);
    addSurface("floor", material, {{-4, -1, 4}, {4, -1, 4}, {4, -1, -12}, {-4, -1, -12}}, {{0, 1, 2, 3}});
    __VN_LclMap *texture = addColours(material, "tiles", VN_T2D_SPHERICAL);
    memset(texture->txtsup, 0, sizeof texture->txtsup); // as in a new copy
    VN_historySetActive(1);
    VN_historyDispose(); // left by other tests
    // Runs a command between the begin and the end of a history step and returns how many steps
    // there are to undo afterwards.
    const auto stepsOf = [](const auto &command) {
        EXPECT_TRUE(vn_historyBeginCommand("command"));
        command();
        vn_historyEndCommand();
        return vn_historySteps();
    };
    EXPECT_EQ(0, stepsOf([&] { render(); }));
    // This proves that the history does record. Otherwise, the 0 for the render above would mean
    // nothing.
    EXPECT_EQ(1, stepsOf([&] { texture->uRepeat = 3; }));
    VN_historyDispose();
    // The history is shared by the whole program, so it is emptied and switched off again for the
    // tests that follow.
    VN_historySetActive(0);
}

TEST_F(TexturedPictures, AreKeptForTheNextRenderUnlessTheirFilesChange)
{
    __VN_Material *material = paint("white", 1, 1, 1);
    addSurface("floor", material, {{-4, -1, 4}, {4, -1, 4}, {4, -1, -12}, {-4, -1, -12}}, {{0, 1, 2, 3}});
    const __VN_LclMap *texture = addColours(material, "tiles", VN_T2D_XZ);
    camera.position = {1, 4, 10};
    camera.interest = {0, -1, -2};
    const auto colour = [&] { return at(render(), 32, 32); };
    const auto plain = [](int red, int blue) {
        return [=](int, int) { return std::array<int, 3>{red, 0, blue}; };
    };
    // The other content is prepared now, so that it only has to be copied into place later.
    writeColours("blue", 8, 8, plain(0, 200));
    const time_t before = time(nullptr);
    writeColours("tiles", 8, 8, plain(200, 0));
    const std::vector<int> red = colour();
    // Whole seconds are compared: if the clock read 100 before the file was written, 101 is still
    // quick and 102 is slow. On a slow machine, the file may already be old enough for its texels
    // to be kept, so their absence can't be demanded.
    const bool isSlow = time(nullptr) > before + 1; // the machine
    EXPECT_TRUE(isSlow || !texture->mapEntry->texels) << "another change could fall into the same moment";

    // After this pause, the file's time is old enough to vouch for its content. The next render
    // may then keep the texels, which the check below demands.
    std::this_thread::sleep_for(std::chrono::milliseconds(2100));
    EXPECT_EQ(red, colour());
    EXPECT_TRUE(texture->mapEntry->texels);

    // The file gets another content of the same size.
    std::ofstream(path("tiles.pic"), std::ios::binary)
        << std::ifstream(path("blue.pic"), std::ios::binary).rdbuf();
    // As both files are equally large, the size can't reveal the change. Only the direction in
    // which red and blue move is checked, not their values.
    const std::vector<int> blue = colour();
    EXPECT_LT(blue[0], red[0]);
    EXPECT_GT(blue[2], red[2]);
}

TEST_F(TexturedPictures, HaveNoTexturesInShadowsEitherOnceTheyAreSwitchedOff)
{
    addSquare("wall", addMaterial("plaster"), 4, -2);
    __VN_Material *glass = paint("glass", 1, 0.3f, 0.3f);
    glass->transp = 0.5f;
    // The pane stands between the lamp and the wall and lets half of the light through, so its
    // colours also appear in the shadow on the wall.
    addSquare("pane", glass, 1, 0);
    addLight(VN_LIGHT_POINT, {3, 3, 8})->shadowType = VN_SHADOW_TRACED;
    const auto rows = [this] {
        const VN_Picture &shown = render();
        // The channel is copied, so that a later render can't alter a result that is still to be
        // compared.
        return std::vector(shown.red, shown.red + shown.width * shown.height);
    };
    const auto plain = rows();

    addColours(glass, "tiles", VN_T2D_XY);
    // The texture must make a difference first. Otherwise, the equality once it is switched off
    // would prove nothing.
    EXPECT_FALSE(rows() == plain);
    VN_defaultControl.do2dtxt = 0;
    EXPECT_TRUE(rows() == plain);

    __VN_Texture3D *marble = VN_texture3DAllocate();
    VN_updTxt3dTurb(marble);
    add(VN_CHAP_TEXTURES3D, "marble", marble);
    glass->texture3D = marble;
    // Textures from pictures are still switched off here, so the difference can only come from the
    // marble.
    EXPECT_FALSE(rows() == plain);
    VN_defaultControl.do3dtxt = 0;
    EXPECT_TRUE(rows() == plain);
    // The material must let go of the marble before it is freed, or it would keep a pointer to
    // freed memory.
    glass->texture3D = nullptr;
    VN_txt3dFree(nullptr, marble);
}

// Seen from the front, a box with a texture projected from above shows only the border of the picture. Rounding must
// not leave the sides bare if the box stands beside its origin.
TEST_F(TexturedPictures, CoverTheSidesThatLieInTheirBorder)
{
    // The picture is blue throughout and the material below it red, so any red in a pixel betrays
    // a place that the picture doesn't cover.
    writeColours("blue", 8, 8, [](int, int) { return std::array<int, 3>{0, 0, 200}; });
    // The seed is fixed, so a failure can be repeated with the same boxes.
    std::mt19937 random(5);
    const auto upTo = [&](float limit) { return std::uniform_real_distribution<float>(0, limit)(random); };
    for (int i = 0; i < 100; ++i) {
        // The mesh itself lies at a random distance from its origin, which brings varied rounding
        // into the projection. The model's translation takes this distance back again.
        const VN_Vector low = {upTo(9), upTo(9), upTo(9)}, size = {0.6f, 0.6f, 0.5f + upTo(1)};
        __VN_Material *material = paint("red", 1, 0, 0);
        addColours(material, "blue", VN_T2D_XZ);
        __VN_Model *box = newModel("box");
        VN_modelAddDefinition(box, VN_MODELTYPE_MESH, VN_meshCube(low + size, low));
        VN_graflistAddData(list, box, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_materialAssociate(box, material);
        // Subtracting low puts the box's lower corner on a grid of 10 by 10 places, 0.8 apart,
        // which leaves gaps of 0.2 between boxes 0.6 wide. Box 37 has column 7 and row 3, so its
        // corner comes to (1.6, -1.6, -1).
        const VN_Vector one = {1, 1, 1}, none = {},
                        position = VN_Vector{0.8f * float(i % 10 - 5), 0.8f * float(i / 10 - 5), -1} - low;
        VN_modelSetState(box, &one, &none, &position);
    }
    const VN_Picture &frame = render();
    int bare = 0;
    for (int i = 0; i < 64 * 64; ++i)
        bare += at(frame, i % 64, i / 64)[0] > 0;
    EXPECT_EQ(0, bare);
    // An empty picture would have no red either, so this makes sure that a box is seen.
    EXPECT_GT(at(frame, 34, 34)[2], 0);
}

// A label round a can ends at its top and bottom, which show its upper and its lower edge. Here, they face the camera.
TEST_F(TexturedPictures, EndAtTheTopAndBottomOfACan)
{
    // Only the first row is green and only the last one blue. A face that shows any other row
    // would be black.
    writeColours("label", 8, 8, [](int, int y) {
        return std::array<int, 3>{0, y == 0 ? 255 : 0, y == 7 ? 255 : 0};
    });
    std::mt19937 random(5);
    const auto upTo = [&](float limit) { return std::uniform_real_distribution<float>(0, limit)(random); };
    for (int i = 0; i < 100; ++i) {
        const VN_Vector low = {upTo(9), upTo(9), upTo(9)}, size = {0.8f, 0.8f, 0.5f + upTo(1)};
        __VN_Material *material = paint("red", 1, 0, 0);
        // The label's axis is turned towards the camera for odd i and the other way for even i, so
        // that both ends of the label are seen.
        addColours(material, "label", VN_T2D_CYLINDRICAL)->rot.x = float(i % 2 ? -M_PI / 2 : M_PI / 2);
        __VN_Model *can = newModel("can");
        VN_modelAddDefinition(can, VN_MODELTYPE_MESH, VN_meshCube(low + size, low));
        VN_graflistAddData(list, can, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_materialAssociate(can, material);
        // With -size.z, each front lies at z = 0 however deep the box is. That is the plane with
        // which the lines of sight are intersected below.
        const VN_Vector one = {1, 1, 1}, none = {},
                        position = VN_Vector{float(i % 10 - 5), float(i / 10 - 5), -size.z} - low;
        VN_modelSetState(can, &one, &none, &position);
    }
    expectEverywhere(render(), [](const Sight &sight) -> Colour {
        const VN_Dvector at = *sight.intersect({0, 0, 0}, {0, 0, 1});
        const double x = at.x - floor(at.x), y = at.y - floor(at.y);
        // Each can covers 0 to 0.8 of its unit square. Only its inner part is checked, without the
        // rims, the gaps and what lies beyond the 10 by 10 cans.
        if (std::min(x, y) < 0.05 || std::max(x, y) > 0.75 || std::max(fabs(at.x), fabs(at.y)) > 5)
            return std::nullopt;
        // floor(at.x) + 5 is the can's column, i % 10, which is odd exactly when i is. At x = 1.3
        // this gives 6, an even can, which shows the blue end.
        return int(floor(at.x) + 5) % 2 ? VN_Dvector{0, 1, 0} : VN_Dvector{0, 0, 1};
    });
}

// ---- A picture on the floor, in perspective

struct Placement {
    const char *what;
    // The change to the texture and the formula in texel describe the same placement twice, once
    // for the renderer and once for the test, so they have to be altered together.
    std::function<void(__VN_LclMap &texture)> change;
    // Returns the place in the picture, in texels, for a point of the floor. Both values go from 0 to 1, from the left
    // and from behind.
    std::function<VN_Dvector(double u, double v)> texel;
};

TEST_F(TexturedPictures, LieOnAFloor)
{
    modelsStandAlone = true;
    const Placement placements[] = {
        {"plain", [](__VN_LclMap &) {},
         [](double u, double v) {
             return VN_Dvector{8 * u, 8 * v, 0};
         }},
        {"repeated", [](__VN_LclMap &t) { t.uRepeat = 3, t.vRepeat = 2; },
         [](double u, double v) {
             // Three repeats spread 24 texels over the width, and fmod finds the place within one
             // of them: u = 0.5 gives 12, which is texel 4 of the second repeat.
             return VN_Dvector{fmod(24 * u, 8), fmod(16 * v, 8), 0};
         }},
        {"flipped", [](__VN_LclMap &t) { t.uScale = -1, t.uOffset = 1; },
         [](double u, double v) {
             return VN_Dvector{8 * (1 - u), 8 * v, 0};
         }},
        {"to be read from above", [](__VN_LclMap &t) { t.vScale = -1, t.vOffset = 1; },
         [](double u, double v) {
             return VN_Dvector{8 * u, 8 * (1 - v), 0};
         }},
        {"cropped",
         [](__VN_LclMap &t) { t.cropOn = 1, t.cropU[0] = 2, t.cropU[1] = 5, t.cropV[0] = 1, t.cropV[1] = 7; },
         [](double u, double v) {
             // The crop limits are inclusive: columns 2 to 5 are four texels and rows 1 to 7 are
             // seven. The middle, u = 0.5, falls on 4.
             return VN_Dvector{2 + 4 * u, 1 + 7 * v, 0};
         }},
        {"swapped", [](__VN_LclMap &t) { t.uvSwap = 1; },
         [](double u, double v) {
             return VN_Dvector{8 * v, 8 * u, 0};
         }},
        {"on a part", [](__VN_LclMap &t) { t.uScale = 0.5f, t.uOffset = 0.25f; },
         [](double u, double v) {
             // The picture covers half of the width, from 0.25 to 0.75, so u = 0.5 gives 16 * 0.25
             // = 4. A negative place says that there is no picture at this point.
             return u > 0.25 && u < 0.75 ? VN_Dvector{16 * (u - 0.25), 8 * v, 0} : VN_Dvector{-1, -1, 0};
         }},
    };
    for (const bool filtered : {false, true})
        for (const Placement &placement : placements) {
            // The name includes filtered, as in "plain0" and "plain1", so that no two materials
            // share one.
            __VN_Material *material = paint((placement.what + std::to_string(filtered)).c_str(), 1, 1, 1);
            __VN_Model *ground = addSurface(
                "floor", material, {{-4, -1, 4}, {4, -1, 4}, {4, -1, -12}, {-4, -1, -12}}, {{0, 1, 2, 3}});
            __VN_LclMap *texture = addColours(material, "tiles", VN_T2D_XZ);
            texture->interpolate = filtered;
            placement.change(*texture);

            camera.position = {1, 4, 10};
            camera.interest = {0, -1, -2};
            expectEverywhere(
                render(),
                [&](const Sight &sight) -> Colour {
                    const std::optional<VN_Dvector> point = sight.intersect({0, -1, 0}, {0, 1, 0});
                    if (!point)
                        return VN_Dvector{0, 0, 0};
                    // The floor reaches from x = -4 to 4 and from z = 4, nearest to the camera,
                    // where v is 0, to z = -12, where v is 1. The point (2, -1, 0) has u = 0.75
                    // and v = 0.25.
                    const double u = (point->x + 4) / 8, v = (4 - point->z) / 16, rim = 0.01;
                    // The largest of these four values is how far the point lies outside the
                    // floor. Beyond the rim it must be black; within 0.01 on either side of the
                    // edge, a pixel may fall either way and isn't checked.
                    if (std::min({u, v, 1 - u, 1 - v}) < rim)
                        return std::max({-u, -v, u - 1, v - 1}) > rim ? Colour({0, 0, 0}) : std::nullopt;

                    const VN_Dvector position = placement.texel(u, v);
                    // Where the picture doesn't reach, the white of the material remains.
                    if (position.x < 0)
                        return VN_Dvector{1, 1, 1};
                    const auto fractionOf = [](double value) { return value - floor(value); };
                    if (!filtered) {
                        const double x = fractionOf(position.x), y = fractionOf(position.y);
                        // This close to the border of two texels, rounding decides which of them
                        // is shown.
                        if (std::min({x, y, 1 - x, 1 - y}) < 0.01)
                            return std::nullopt;
                        return colourOf(int(position.x), int(position.y));
                    }

                    // Between the centres of four texels. At the edges of the picture, these come from the opposite
                    // side.
                    const double x = position.x - 0.5, y = position.y - 0.5;
                    // A texel's colour belongs to its centre, half a texel after its beginning.
                    // Position 3.7 becomes 3.2, so column 3 counts for 80 % and column 4 for 20 %.
                    const int left = int(floor(x)), low = int(floor(y));
                    // Each blend needs the texels left and left + 1, low and low + 1. Both must
                    // lie within the picture, or within columns 2 to 5 and rows from 1 if it is
                    // cropped.
                    if (left < 0 || low < 0 || left > 6 || low > 6 ||
                        (placement.what == std::string("cropped") && (left < 2 || left > 4 || low < 1)))
                        return std::nullopt;
                    return (colourOf(left, low) * (1 - fractionOf(x)) +
                            colourOf(left + 1, low) * fractionOf(x)) *
                               (1 - fractionOf(y)) +
                           (colourOf(left, low + 1) * (1 - fractionOf(x)) +
                            colourOf(left + 1, low + 1) * fractionOf(x)) *
                               fractionOf(y);
                },
                placement.what + std::string(filtered ? ", filtered" : ""));
            // All floors lie in the same place, so this one must go before the next is rendered.
            hide(ground);
        }
}

// The camera sees the line where the ends of the picture meet.
TEST_F(TexturedPictures, CloseRoundAColumn)
{
    modelsStandAlone = true;
    std::vector<VN_Vector> points;
    std::vector<std::vector<int>> polygons;
    // The expected colours are computed for a true cylinder. With 180 sides, the flat faces lie at
    // most 0.0003 inside its radius of 2, too little to matter.
    constexpr int sides = 180;
    for (int i = 0; i < sides; ++i) {
        const double round = 2 * M_PI * i / sides;
        for (const float y : {-3.0f, 3.0f})
            points.push_back({float(2 * cos(round)), y, float(-2 * sin(round))});
        // Point 2 * i is the lower and 2 * i + 1 the upper end of an edge. The last side returns
        // to the first edge: for i = 179, the polygon is {358, 0, 1, 359}.
        const int next = (i + 1) % sides;
        polygons.push_back({2 * i, 2 * next, 2 * next + 1, 2 * i + 1});
    }
    __VN_Material *material = paint("column", 1, 1, 1);
    addSurface("column", material, points, polygons);
    __VN_LclMap *texture = addColours(material, "tiles", VN_T2D_CYLINDRICAL);
    for (const bool shifted : {false, true}) { // the part shown crosses the seam
        texture->uOffset = shifted ? 0.3f : 0;
        camera.position = {10, 0, 1};
        expectEverywhere(
            render(),
            [&](const Sight &sight) -> Colour {
                // A point at distance t along the sight is on the cylinder if a * t * t + 2 * b *
                // t + c = 0. As b is only half of the linear factor, the usual 4 and 2 drop out of
                // the solution.
                const double a = sight.along.x * sight.along.x + sight.along.z * sight.along.z,
                             b = sight.from.x * sight.along.x + sight.from.z * sight.along.z,
                             c = sight.from.x * sight.from.x + sight.from.z * sight.from.z - 4,
                             root = b * b - a * c;
                // A negative root means that the sight misses the column. Small positive ones
                // graze it, where a tiny error moves the point far round.
                if (root < 0.1)
                    return std::nullopt;
                // The smaller solution is the side that faces the camera.
                const VN_Dvector point = sight.at((-b - sqrt(root)) / a);
                if (fabs(point.y) > 2.95)
                    return std::nullopt;

                // Columns run from the +X side over the back (-Z) and around.
                const double turn = atan2(-point.z, point.x) / (2 * M_PI), u = turn - texture->uOffset;
                // atan2 gives turns from -0.5 to 0.5, and u - floor(u) brings them into 0 to 1.
                // Unshifted, a turn of -0.1 becomes 0.9 and falls into column 7. Rows count from
                // the top, so y = 1.5 is at 2.
                const double x = 8 * (u - floor(u)), y = 8 * (3 - point.y) / 6;
                if (std::min({x - floor(x), ceil(x) - x, y - floor(y), ceil(y) - y}) < 0.02)
                    return std::nullopt;
                return colourOf(int(x), int(y));
            },
            shifted ? "shifted" : "plain");
    }
}

// The meshes have texture coordinates. On the tube, the camera sees the seam, with the beginning of the picture to the
// right of it.
TEST_F(TexturedPictures, CoverTheMeshesOfPrograms)
{
    const struct {
        const char *what;
        bool isRound;
        // Gives the surface's position for texture coordinates from 0 to 1.
        std::function<VN_Vector(double u, double v)> at;
        int left, right, far; // first and last pixel column; rows from the middle
    } cases[] = {
        {"board", false, [](double u, double v) { return vector(4 * u - 2, 4 * v - 2, 0); }, 18, 45, 13},
        {"tube", true, [](double u, double v) { return turned(u - 0.25, 2, 4 * v - 2); }, 37, 27, 16}};
    for (const auto &[what, isRound, positionAt, left, right, far] : cases) {
        __VN_Material *material = paint(what, 1, 1, 1);
        addColours(material, "tiles", VN_T2D_UV);
        __VN_Model *model = newModel(what);
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, meshOver(24, 3, isRound, positionAt));
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_materialAssociate(model, material);
        const VN_Picture &frame = render();
        for (const int row : {0, 7})
            for (const int column : {0, 7}) {
                // The four corner texels are looked up where they must appear. For the board, row
                // 0 is expected at 31 - 13 = 18 and row 7 at 32 + 13 = 45. On the tube, the first
                // column lies at 37, to the right of the last at 27.
                const auto [red, green, blue] = tile(column, row);
                EXPECT_EQ((std::vector<int>{red, green, blue, 255}),
                          at(frame, column ? right : left, row ? 32 + far : 31 - far))
                    << what << column << row;
            }
        hide(model);
    }
}

// ---- Patterns in space

// Two blocks of the same marble: the stripes must stay fixed to each block, wherever it stands.
TEST_F(TexturedPictures, FillModelsWithStripes)
{
    modelsStandAlone = true;
    __VN_Material *material = paint("marble", 0, 0, 0);
    __VN_Texture3D *marble = VN_texture3DAllocate();
    // Without turbulence, the stripes are regular and a simple sine can predict them.
    marble->turbulence = 0;
    marble->frequency = 0.5f;
    marble->ambient = 0;
    VN_updTxt3dTurb(marble);
    add(VN_CHAP_TEXTURES3D, "marble", marble);
    material->texture3D = marble;
    const VN_Dvector positions[] = {{-1.7, 0, 0}, {1.9, 0.3, -1}};
    for (const VN_Dvector &position : positions) {
        __VN_Model *block = addSquare("block", material, 1.5f, 0);
        block->trans = toFloat(position);
        VN_modelUpdateSonState(nullptr, block, VN_MODEL_ALONE);
    }
    expectEverywhere(render(), [&](const Sight &sight) -> Colour {
        for (const VN_Dvector &position : positions) {
            // The place is taken relative to the block, so the same formula must hold for both
            // blocks although they stand apart.
            const VN_Dvector point = *sight.intersect(position, {0, 0, 1}) - position;
            if (const double rim = std::max(fabs(point.x), fabs(point.y)) - 1.5; fabs(rim) < 0.02)
                return std::nullopt;
            else if (rim > 0)
                continue;
            // The stripes repeat after 2 units, as the frequency is 0.5. The grey is 1 at x =
            // -0.5, 0.5 in the middle and 0 at x = 0.5.
            const double grey = 0.5 - 0.5 * sin(M_PI * point.x);
            return VN_Dvector{grey, grey, grey};
        }
        return VN_Dvector{0, 0, 0};
    });
    material->texture3D = nullptr;
    VN_txt3dFree(nullptr, marble);
}

// ---- Colours of vertices

TEST_F(TexturedPictures, BlendColoursOfVertices)
{
    __VN_Material *material = paint("colours", 0, 0, 0);
    material->shadingModel = VN_SHADING_VERTEX_COLOUR;
    __VN_Model *model = addSurface("triangle", material, {{-4, -3, 0}, {4, -3, 0}, {0, 5, -3}}, {{0, 1, 2}});
    auto *mesh = static_cast<VN_Mesh *>(model->data[0]);
    // Red is in the lowest byte: the three nodes get 0xFF, 0xFF00 and 0xFF0000.
    for (int i = 0; i < 3; ++i)
        mesh->polygons[0].nodes[i].color = 0xFFu << 8 * i; // red, green, blue
    expectEverywhere(render(), [&](const Sight &sight) -> Colour {
        // The triangle leans backwards, so its plane comes from two of its edges, which start at
        // the first point.
        const VN_Dvector point =
            *sight.intersect({0, 5, -3}, cross(VN_Dvector{8, 0, 0}, VN_Dvector{4, 8, -3}));
        // These are the shares of the three corners, and they add up to 1. At x = 0, y = 1, top is
        // 0.5 and left and right are 0.25 each. Outside the triangle, at least one is negative.
        const double top = (point.y + 3) / 8, right = (point.x - 4 * top + 4) / 8, left = 1 - top - right;
        const double inside = std::min({left, right, top});
        if (fabs(inside) < 0.01)
            return std::nullopt;
        return inside > 0 ? VN_Dvector{left, right, top} : VN_Dvector{0, 0, 0};
    });
}
