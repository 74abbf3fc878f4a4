// Pixels that can't have changed since the last frame are kept. Whatever changes, the picture must equal one that is
// rendered anew, bit by bit.

#include <chrono>
#include <functional>
#include <thread>

#include "core/matter/render/rendertri.h"
#include "core/model/transform.h"
#include "tests/render/worked_out.h"

namespace
{

// Each test lets frames build on kept pixels, changes the scene, renders once more and calls
// expectAsAnew, which drops what was kept and renders the same scene again. SetUp builds the scene
// they share: a textured ground, two spheres and a lamp with traced shadows.
class StillPicture : public WorkedOut
{
  protected:
    void SetUp() override
    {
        WorkedOut::SetUp();
        VN_defaultControl.xres = 120;
        VN_defaultControl.yres = 90;
        VN_defaultControl.antalias = VN_ANTIALIAS_ADAPTIVE;
        camera.aspect = 4 / 3.0f;
        camera.position = {0, 6, 14};
        camera.interest = {0, 1, 0};

        ground = addSurface("ground", lit("ground", {0.7f, 0.6f, 0.5f, 0}),
                            {{-8, 0, 8}, {8, 0, 8}, {8, 0, -8}, {-8, 0, -8}}, {{0, 1, 2, 3}});
        paintTiles(1);
        addColours(ground->mtrl[0], "tiles", VN_T2D_XZ)->cropOn = 0;
        ball = addSphere("ball", lit("ball", {0.9f, 0.2f, 0.1f, 0}), {0, 0, 0}, 0.7f);
        move(ball, {-2.5f, 1.5f, 2});
        // Shadows fall on a round surface
        bump = addSphere("bump", lit("bump", {0.2f, 0.5f, 0.9f, 0}), {3, 0, 1}, 1, 8);
        lamp = addLight(VN_LIGHT_POINT, {-6, 9, 5});
        lamp->shadowType = VN_SHADOW_TRACED;
    }

    void paintTiles(int kind) const
    {
        // The file keeps its name and its 8 by 8 texels, and only blue depends on kind: 100 for 1,
        // 200 for 2. A second call thus changes nothing in the scene itself, only what the file
        // holds.
        writeColours("tiles", 8, 8, [kind](int x, int y) {
            return std::array<int, 3>{30 * x, 30 * y, 100 * kind};
        });
    }

    __VN_Material *lit(const char *name, const VN_RGBA &colour)
    {
        __VN_Material *material = addMaterial(name);
        material->diffuse = colour;
        return material;
    }

    static void move(__VN_Model *model, const VN_Vector &position)
    {
        VN_modelSetTranslation(model, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    }

    void renderFrames(int count)
    {
        for (int i = 0; i < count; ++i)
            VN_sequenceRender();
    }

    // Returns the part of the picture that was sampled in the last frame.
    static double sampledPart()
    {
        const VN_FrameState &frame = VN_database;
        const int columns = std::max(frame.colMax - frame.colMin + 1, 0),
                  lines = std::max(frame.lineMax - frame.lineMin + 1, 0);
        return double(columns) * lines / ((frame.xMax + 1) * (frame.yMax + 1));
    }

    void expectAsAnew(const std::string &what)
    {
        // This picture must be fetched before render() makes the next one. Without the reset, that
        // render could keep pixels as well and repeat the very mistake the comparison is to find.
        const VN_Picture &goneOn = picture(pictureName());
        vn_keptForNextFrame.reset();
        const VN_Picture &anew = render();
        const size_t size = size_t(anew.width) * size_t(anew.height);
        for (uint8_t *const VN_Picture::*channel :
             {&VN_Picture::red, &VN_Picture::green, &VN_Picture::blue, &VN_Picture::alpha})
            EXPECT_TRUE(std::equal(anew.*channel, anew.*channel + size, goneOn.*channel)) << what;
    }

    __VN_Model *ground = nullptr, *ball = nullptr, *bump = nullptr;
    light *lamp = nullptr;
};

// The cases build on each other: each starts from the scene that the one before has left, so their
// order matters. The ball can come back only because it left, and be sharp again only after the
// blur.
TEST_F(StillPicture, IsTheSameWhateverChanges)
{
    const struct {
        const char *what;
        // With 0, not a single pixel may be sampled. With 1, the limit allows the whole picture,
        // and what counts is the comparison.
        double maxPart; // of the picture that is sampled
        std::function<void()> change;
    } changes[] = {
        {"nothing", 0, [] {}},
        {"a ball moves, and its shadow", 0.6,
         [&] {
             move(ball, {-2, 1.6f, 2});
         }},
        {"its shadow comes to lie on a round surface", 0.8,
         [&] {
             move(ball, {1.2f, 2.5f, 2});
         }},
        {"it leaves the picture", 0.8,
         [&] {
             move(ball, {1.2f, 40, 2});
         }},
        {"it comes back", 0.8,
         [&] {
             move(ball, {-2.5f, 1.5f, 2});
         }},
        {"a colour", 0.5, [&] { bump->mtrl[0]->diffuse.red = 0.9f; }},
        {"a picture, which keeps its name", 1, [&] { paintTiles(2); }},
        {"a mirror sees the ball", 1,
         [&] {
             ground->mtrl[0]->reflect = 0.8f;
             renderFrames(3);
             move(ball, {-2.4f, 1.5f, 2});
         }},
        {"it shows through", 1,
         [&] {
             ground->mtrl[0]->reflect = 0;
             bump->mtrl[0]->transp = 0.5f;
             renderFrames(3);
             move(ball, {2.5f, 1, -3});
         }},
        {"a blur around the ball", 1, [&] { ball->mtrl[0]->staticBlur = 1; }},
        {"the ball is sharp again", 1, [&] { ball->mtrl[0]->staticBlur = 0; }},
        {"the light", 1, [&] { lamp->position.x += 1; }},
        {"the camera", 1, [&] { camera.position.x += 1; }},
        {"something is hidden", 1, [&] { hide(ball); }},
    };
    // While the ground's picture file is very new, its time can't prove that it is unchanged, and it may be sampled
    // again.
    std::this_thread::sleep_for(std::chrono::seconds(2));
    for (const auto &[what, maxPart, change] : changes) {
        // expectAsAnew has dropped what was kept in the previous case, so some frames without a
        // change come first.
        renderFrames(3);
        change();
        VN_sequenceRender();
#ifndef LUMACAST_CHECKS // with checks, all is sampled and compared
        // This reads the state of the last frame, so it has to come before expectAsAnew, which
        // renders another one.
        EXPECT_LE(sampledPart(), maxPart) << what;
#endif
        expectAsAnew(what);
    }
}

// Behind the ball is nothing, so only its former place tells that there is something to clear.
TEST_F(StillPicture, IsClearedWhereAModelHasLeft)
{
    hide(ground);
    camera.position = {0, 0, 14};
    camera.interest = {0, 0, 0};
    for (const float x : {-1.0f, 1.0f})
        for (const float y : {-1.0f, 1.0f}) {
            move(bump, {3 * x, 3 * y, 0});
            // The ball, of radius 0.7, moves by 1 along both axes. That is 1.41 in all, more than
            // its width of 1.4, so in space its old and its new place don't overlap. The signs of
            // x and y try this in each quarter of the picture.
            move(ball, {-2.5f * x, -2.5f * y, 0});
            renderFrames(3);
            move(ball, {-1.5f * x, -1.5f * y, 0});
            VN_sequenceRender();
            expectAsAnew("to " + std::to_string(x) + " " + std::to_string(y));
        }
}

// Light from below a bevelled side reaches it, too, and passes beside the side's points.
TEST_F(StillPicture, KeepsNoShadowOnABevelledSide)
{
    hide(ground);
    hide(bump);
    // The top is 12 wide at y = 0, and the sides slope out to 14 at y = -1. The left side's normal
    // (-1, 1, 0) times the lamp's position gives 9 - 0.61, so it faces the lamp although that lies
    // below the top.
    addSurface(
        "side", lit("side", {0.7f, 0.6f, 0.5f, 0}),
        {{-6, 0, 6}, {6, 0, 6}, {6, 0, -6}, {-6, 0, -6}, {-7, -1, 7}, {7, -1, 7}, {7, -1, -7}, {-7, -1, -7}},
        {{0, 1, 2, 3}, {4, 5, 1, 0}, {5, 6, 2, 1}, {6, 7, 3, 2}, {7, 4, 0, 3}});
    lamp->type = VN_LIGHT_INFINITE;
    lamp->position = {-9, -0.61f, 2.42f};
    camera.position = {2.29f, 2.02f, 13.18f};
    move(ball, {-6.46f, 1.68f, 7.11f});
    renderFrames(3);
    move(ball, {-2.36f, 0.73f, -5.82f});
    VN_sequenceRender();
    expectAsAnew("a ball has left");
}

} // namespace
