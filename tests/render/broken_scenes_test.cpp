/*
 * Builds one ordinary scene, damages one thing in it, and expects each renderer still to deliver a
 * full result. A table holds one small function per kind of damage; the parameterised test fills
 * the scene, applies its entry, renders it with both antialiasing settings and then draws it as
 * wire frame and as hidden lines. The scene has to be filled first, since the damages work on the
 * objects it leaves in the fixture. Some damages change the global render control instead of the
 * scene. A last test compares the state of the process before and after a render, one that
 * succeeds and one that fails.
 */
#include <locale.h>
#include <signal.h>
#include <unistd.h>

#include <fstream>

#include "core/matter/texture3d.h"
#include "core/model/transform.h"
#include "core/render/hiddenline.h"
#include "core/render/linefile.h"
#include "core/render/sequence.h"
#include "tests/render/worked_out.h"

extern char **environ;

// Whatever a scene contains, a render must end with a complete picture.
class BrokenScenes : public WorkedOut
{
  public:
    // Adds a textured, half transparent, reflecting ball over a floor, lit by a lamp and a spot. Each test then breaks
    // one of these.
    void fill()
    {
        // The picture goes to disk as tiles.pic, which three of the damages later remove or cut
        // short.
        writePicture("tiles", 8, 8);
        look = addMaterial("look");
        look->reflect = 0.3f;
        look->transp = 0.4f;
        look->refraction = 1.3f;
        texture = addTexture(look, "tiles");
        texture->method = VN_T2D_SPHERICAL;
        texture->roughness = 1;
        VN_updTxt2dEffects(texture);
        ball = addSphere("ball", look, {0, 0, 0}, 1, 12);
        // The corners run counterclockwise seen from above: the edges (18, 0, 0) and (18, 0, -18)
        // have the cross product (0, 324, 0), so the normal points up to the ball.
        addSurface("floor", addMaterial("floor"), {{-9, -1, 9}, {9, -1, 9}, {9, -1, -9}, {-9, -1, -9}},
                   {{0, 1, 2, 3}});
        lamp = addLight(VN_LIGHT_POINT, {5, 8, 6});
        // The two lights use different kinds of shadow, so that one render passes through both.
        lamp->shadowType = VN_SHADOW_TRACED;
        spot = addLight(VN_LIGHT_SPOT, {-5, 8, 6});
        spot->shadowType = VN_SHADOW_FILTERED_MAP;
        VN_defaultControl.rtdepth = 3;
    }

    // Needs at least three points, as the only face uses the indices 0, 1 and 2. It takes the
    // glass material, so the broken shape is also reflecting and textured.
    void addOdd(std::vector<VN_Vector> points) { addSurface("odd", look, points, {{0, 1, 2}}); }

    // Moves a point of the glass ball, so that the normals around it change, too.
    void movePoint(VN_Vector position)
    {
        // The cast is unchecked: the ball must be a mesh with more than 40 vertices.
        static_cast<VN_Mesh *>(ball->definition)->vertices[40].position = position;
        VN_meshUpdate(static_cast<VN_Mesh *>(ball->definition));
    }

    using WorkedOut::camera;
    using WorkedOut::hide;
    using WorkedOut::path;
    // These pointers have no value until fill() has run.
    __VN_Material *look;
    __VN_LclMap *texture;
    __VN_Model *ball;
    light *lamp, *spot;
};

struct Damage {
    const char *what;
    // A plain function pointer, so the lambdas in the table can capture nothing and reach the
    // scene through the argument alone.
    void (*make)(BrokenScenes &scene);
};

// Kept apart from BrokenScenes, so that a test without a table entry can use the same scene.
class DamagedScenes : public BrokenScenes, public testing::WithParamInterface<Damage>
{
};

TEST_P(DamagedScenes, GiveAPicture)
{
    fill();
    GetParam().make(*this);
    // Read after the damage, because OnePixel and OneLine change the resolution that the picture
    // must have.
    const int width = VN_defaultControl.xres, height = VN_defaultControl.yres;
    for (const int adaptive : {0, 1}) {
        VN_defaultControl.antalias = int16_t(adaptive);
        VN_defaultControl.sampling = 2;
        const VN_Picture &shown = render(); // also checks that the picture is complete
        EXPECT_EQ(width, shown.width);
        EXPECT_EQ(height, shown.height);
    }

    for (const bool isWire : {true, false}) {
        isWire ? VN_sequenceWireFrame() : VN_sequenceHiddenLine(1);
        vn_LineDrawing lines;
        // Both rounds use the same file name, so a drawing has to be read before the next one is
        // made.
        ASSERT_TRUE(vn_linRead(pictureName().c_str(), &lines));
        // Coordinates run from -1 to 1, with a little room for rounding. A NaN fails here too,
        // since it compares false with every limit.
        for (const VN_Fcoor2D &point : lines.points)
            ASSERT_TRUE(fabsf(point.x) <= 1.001f && fabsf(point.y) <= 1.001f) << point.x << ", " << point.y;
    }
}

// Fits a float, but its square, 1e60, overflows to infinity, so lengths and cross products break
// while the coordinates themselves are finite.
static constexpr float huge = 1e30f;

// The last argument turns each entry's text into the test's name, so the texts must be unique and
// free of spaces.
INSTANTIATE_TEST_SUITE_P(
    Table, DamagedScenes,
    testing::Values(
        Damage{"OnePixel", [](BrokenScenes &) { VN_defaultControl.xres = VN_defaultControl.yres = 1; }},
        Damage{"OneLine", [](BrokenScenes &) { VN_defaultControl.yres = 1; }},
        Damage{"NoLights", [](BrokenScenes &s) { s.hide(s.lamp), s.hide(s.spot); }},
        Damage{"EyeWithinABall",
               [](BrokenScenes &s) {
                   s.camera.position = {0.1f, 0, 0};
               }},
        Damage{"EyeOnTheFloor",
               [](BrokenScenes &s) {
                   // Eye and interest both have the floor's height, y = -1, so the floor is seen
                   // exactly edge on.
                   s.camera.position = {3, -1, 3}, s.camera.interest = {0, -1, 0};
               }},
        Damage{"EyeNowhere", [](BrokenScenes &s) { s.camera.position.x = NAN; }},
        Damage{"EyeFarAway", [](BrokenScenes &s) { s.camera.position.z = huge; }},
        Damage{"NoAngle", [](BrokenScenes &s) { s.camera.fov = 0; }},
        Damage{"PlanesThatMeet", [](BrokenScenes &s) { s.camera.nearPlane = s.camera.farPlane = 0; }},
        Damage{"PictureMissing", [](BrokenScenes &s) { std::filesystem::remove(s.path("tiles.pic")); }},
        Damage{"PictureTorn",
               [](BrokenScenes &s) { std::filesystem::resize_file(s.path("tiles.pic"), 130); }},
        Damage{"PictureEmpty", [](BrokenScenes &s) { std::filesystem::resize_file(s.path("tiles.pic"), 0); }},
        Damage{"TextureWithoutSize",
               [](BrokenScenes &s) { s.texture->uScale = s.texture->vScale = 0, s.texture->uRepeat = 0; }},
        Damage{"TextureNowhere", [](BrokenScenes &s) { s.texture->uOffset = NAN, s.texture->vScale = huge; }},
        Damage{"PointNowhere",
               [](BrokenScenes &s) {
                   s.addOdd({{0, 0, 2}, {1, 0, 2}, {NAN, INFINITY, 2}});
               }},
        Damage{"GlassPointNowhere", [](BrokenScenes &s) { s.movePoint({0, NAN, 0}); }},
        Damage{"GlassPointInfinite", [](BrokenScenes &s) { s.movePoint({INFINITY, 0, 0}); }},
        Damage{"GlassPointAtTheEndOfNumbers", [](BrokenScenes &s) { s.movePoint({0, 3e38f, 1}); }},
        Damage{"SurfaceAtTheEndOfNumbers",
               [](BrokenScenes &s) {
                   // The edges are harmless, (0, 1, 0) and (0, 0, 1), but adding up the three x
                   // values gives 9e38, beyond the largest float of about 3.4e38.
                   s.addOdd({{3e38f, 0, 0}, {3e38f, 1, 0}, {3e38f, 0, 1}});
               }},
        Damage{"OnePointThrice",
               [](BrokenScenes &s) {
                   s.addOdd({{1, 1, 2}, {1, 1, 2}, {1, 1, 2}});
               }},
        Damage{"PointsOnALine",
               [](BrokenScenes &s) {
                   // The edges (1, 1, 0) and (2, 2, 0) are parallel, so their cross product is
                   // zero and there is no normal.
                   s.addOdd({{0, 0, 2}, {1, 1, 2}, {2, 2, 2}});
               }},
        Damage{"HugeTriangle",
               [](BrokenScenes &s) {
                   // All finite, but neighbouring floats near 1e8 are 8 apart, so little precision
                   // is left for the visible part.
                   s.addOdd({{-1e8f, -1e8f, -50}, {1e8f, -1e8f, -50}, {0, 1e9f, -60}});
               }},
        Damage{"EndlessTriangle",
               [](BrokenScenes &s) {
                   s.addOdd({{-huge, -huge, -50}, {huge, -huge, -50}, {0, huge, -huge}});
               }},
        Damage{"PressedFlat",
               [](BrokenScenes &s) {
                   // One zero factor makes the determinant 0, so the transform has no inverse.
                   s.ball->scal = {1, 0, 1}, VN_modelUpdateSonState(nullptr, s.ball, VN_MODEL_ALONE);
               }},
        Damage{"GoneToAPoint",
               [](BrokenScenes &s) {
                   s.ball->scal = {0, 0, 0}, VN_modelUpdateSonState(nullptr, s.ball, VN_MODEL_ALONE);
               }},
        Damage{"ModelNowhere",
               [](BrokenScenes &s) { s.ball->trans.x = NAN, VN_modelUpdateSonState(nullptr, s.ball, VN_MODEL_ALONE); }},
        Damage{"MaterialWithoutNumbers",
               [](BrokenScenes &s) {
                   s.look->diffuse = {NAN, INFINITY, -huge, 0};
                   s.look->exponent = s.look->reflect = s.look->transp = s.look->refraction = NAN;
               }},
        Damage{"GlassWithoutIndex", [](BrokenScenes &s) { s.look->refraction = 0; }},
        Damage{"LightNowhere", [](BrokenScenes &s) { s.lamp->position.y = s.spot->interest.x = NAN; }},
        Damage{"SpotThatLooksNowhere", [](BrokenScenes &s) { s.spot->interest = s.spot->position; }},
        Damage{"SpotWithoutMap",
               [](BrokenScenes &s) { s.spot->mapResolution = s.spot->filterStep = s.spot->filterSize = 0; }},
        Damage{"SpotAllRound", [](BrokenScenes &s) { s.spot->cone = 7, s.spot->spread = -1; }},
        Damage{"FogWithoutNumbers",
               [](BrokenScenes &) {
                   VN_Fog &fog = VN_defaultControl.fog;
                   fog.fogactiv = 1;
                   fog.fodens = fog.fobase = fog.fostrt = NAN;
               }},
        Damage{"FadeWithoutNumbers",
               [](BrokenScenes &) {
                   VN_Fade &fade = VN_defaultControl.fade;
                   fade.fadactiv = 1;
                   fade.fdstrt = fade.fdstop = fade.fdred = fade.fdtransp = NAN;
               }},
        Damage{"FocusWithoutNumbers",
               [](BrokenScenes &s) {
                   s.camera.dofType = VN_DOF_EXPLICIT;
                   s.camera.nearFocus = s.camera.outOfFocus = s.camera.maxCoc = NAN;
               }},
        Damage{"LensWithoutNumbers",
               [](BrokenScenes &s) {
                   s.camera.dofType = VN_DOF_LENS;
                   // The aperture of a lens is its focal length divided by the f-number, here 0 /
                   // 0.
                   s.camera.fStop = s.camera.focalLength = s.camera.focusDistance = 0;
               }}),
    [](const auto &info) { return info.param.what; });

// ---- The process that renders

struct Surroundings {
    std::string folder = std::filesystem::current_path(), language = setlocale(LC_ALL, nullptr), environment;
    // The mask can only be read by setting it, so the constructor must put it back at once;
    // otherwise a second snapshot would find 0.
    mode_t mask = umask(0);
    std::vector<std::pair<void (*)(int), int>> handlers;

    Surroundings()
    {
        umask(mask);
        for (char **entry = environ; *entry; ++entry)
            environment += std::string(*entry) + "\n";
        // With a null action, sigaction only asks. The zeroed struct makes a failed query give the
        // same entry each time.
        for (int i = 1; i < 32; ++i) {
            struct sigaction action = {};
            sigaction(i, nullptr, &action);
            handlers.push_back({action.sa_handler, action.sa_flags});
        }
    }
    // Compares every member, so a new one is checked without further code.
    bool operator==(const Surroundings &) const = default;
};

TEST_F(BrokenScenes, LeaveTheProcessAsItWas)
{
    fill();
    // A handler and a locale other than the defaults, so that a render resetting them to the
    // defaults, instead of to what it found, is noticed.
    signal(SIGINT, [](int) {});
    setlocale(LC_ALL, "C.UTF-8");
    const Surroundings before;
    render();
    EXPECT_TRUE(before == Surroundings());
    camera.interest = camera.position; // this render fails
    // Called directly, because render() would demand a complete picture.
    VN_sequenceRender();
    EXPECT_TRUE(before == Surroundings());
    // Later tests may share this process. The checks above are EXPECTs, which go on after a
    // failure, so this is still reached.
    setlocale(LC_ALL, "C");
    signal(SIGINT, SIG_DFL);
}
