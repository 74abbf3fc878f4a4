/*
 * Renders lit scenes and checks the pixels in two ways: against a colour worked out for the ray
 * through each pixel, where a missing colour leaves the pixel out, or against another render that
 * must look the same. For the second way, tests hold the pictures of several renders at once, so a
 * later render must leave earlier pictures alone. Within a test, the scene stays in place from
 * case to case; what a case adds is hidden before the next, as it would otherwise still light,
 * cover or shade something.
 */
#include "tests/render/worked_out.h"

#include <array>
#include <numeric>

#include "core/deform/lattice.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/transform.h"

class LitPictures : public WorkedOut
{
  protected:
    // White without ambience makes a pixel's brightness simply the cosine between normal and
    // light, which the expected colours below rely on.
    __VN_Material *addWhite(const char *name)
    {
        __VN_Material *white = addMaterial(name);
        white->shadingModel = VN_SHADING_LAMBERT;
        white->diffuse = {1, 1, 1, 0};
        white->ambient = {};
        return white;
    }

    // Adds a bump texture, which bends the normals of a surface but leaves its colours unchanged.
    void addBumps(__VN_Material *material, const char *picture, VN_T2dMethod method)
    {
        __VN_LclMap *texture = addColours(material, picture, method);
        // With no diffuse effect the picture can't tint the surface. The roughness of 3 returns in
        // the expected normals below, as lean = 3 * 16 / 255.
        texture->diffuse = 0;
        texture->roughness = 3;
        VN_updTxt2dEffects(texture);
    }
};

// ---- Balls

TEST_F(LitPictures, ShowABallUnderALamp)
{
    __VN_Material *material = addMaterial("ball");
    material->ambient = {0.5f, 0.2f, 0.1f, 0};
    material->diffuse = {0.6f, 0.4f, 0.2f, 0};
    material->specular = {0.3f, 0.3f, 0.4f, 0};
    material->exponent = 12;
    addSphere("ball", material, {0, 0, 0}, 3, 240);
    const light *lamp = addLight(VN_LIGHT_POINT, {-6, 8, 9});

    for (const int model : {VN_SHADING_LAMBERT, VN_SHADING_PHONG, VN_SHADING_BLINN}) {
        material->shadingModel = int16_t(model);
        const VN_Picture &shown = render();
        expectEverywhere(
            shown,
            [&](const Sight &sight) -> Colour {
                // The ray comes closest to the ball's centre after the distance middle, and miss
                // is the square of its distance there. It enters the ball of radius 3 at middle -
                // sqrt(9 - miss).
                const double middle = -dot(sight.from, sight.along),
                             miss = dot(sight.from, sight.from) - middle * middle;
                // The squared radius is 9. Beyond 9.2 the background must be black; from 8.8 to
                // 9.2 the polygons' outline decides, so these pixels are left out.
                if (miss > 8.8)
                    return miss > 9.2 ? Colour({0, 0, 0}) : std::nullopt;

                const VN_Dvector point = sight.at(middle - sqrt(9 - miss)), normal = unit(point),
                                 towards = unit(toDouble(lamp->position) - point),
                                 half = unit(towards - sight.along);
                const double lit = dot(normal, towards), facing = -dot(normal, sight.along),
                             mirrored = dot(normal, half);
                double shine = 0;
                if (lit > 0 && model != VN_SHADING_LAMBERT)
                    shine = pow(mirrored, 12);
                if (model == VN_SHADING_BLINN) {
                    // Blinn's model weakens the highlight where the surface's tiny facets hide
                    // each other from the eye or the lamp: the factor is the least of 1 and the
                    // two openings, divided by how far the surface faces the eye.
                    const double open = 2 * mirrored / -dot(sight.along, half);
                    shine *= std::min({1.0, open * facing, open * lit}) / facing;
                }
                const double ambience = 0.3, diffuse = std::max(lit, 0.0);
                return VN_Dvector{0.5 * ambience + 0.6 * diffuse + 0.3 * shine,
                                  0.2 * ambience + 0.4 * diffuse + 0.3 * shine,
                                  0.1 * ambience + 0.2 * diffuse + 0.4 * shine};
            },
            "model " + std::to_string(model));
    }
}

// The type tells what geometry points to, and both go together to VN_modelAddDefinition. Each call
// of ballsOfAllKinds builds new balls, so a test can attach them to its own models.
struct Ball {
    const char *what;
    VN_ModelType type;
    void *geometry;
};
static std::array<Ball, 3> ballsOfAllKinds(float radius)
{
    return {{{"mesh", VN_MODELTYPE_MESH, VN_meshSphere(radius, 24, 48)},
             {"patch", VN_MODELTYPE_PATCH,
              VN_patchSphere(radius, 8, 8, VN_SPLINETYPE_CARDINAL, VN_SPLINETYPE_CARDINAL)},
             {"NURBS", VN_MODELTYPE_NURBS_SURFACE, VN_nurbsSphere(radius, 8, 8, 4, 4)}}};
}

// A lamp inside a closed ball must not light anything outside, not even through the edges between its triangles.
TEST_F(LitPictures, LetNoLightOutOfAClosedBall)
{
    addSquare("floor", addWhite("white"), 30, -4);
    light *lamp = addLight(VN_LIGHT_POINT, {0.1f, 0.2f, 1});
    lamp->shadowType = VN_SHADOW_TRACED;
    // Umbra is the share of light left in a shadow; with 0 the floor in shadow is black and a leak
    // stands out.
    lamp->umbra = 0;
    VN_defaultControl.xres = 640;
    VN_defaultControl.yres = 360;
    camera.aspect = 16.0f / 9;
    const auto nbLit = [this] {
        const VN_Picture &shown = render();
        return std::count_if(shown.red, shown.red + 640 * 360, [](uint8_t red) { return red > 4; });
    };
    // First without a ball, to prove that the lamp does light the floor.
    EXPECT_LT(10000, nbLit());
    for (const auto &[what, type, geometry] : ballsOfAllKinds(1)) {
        __VN_Model *ball = newModel(what);
        VN_modelAddDefinition(ball, type, geometry);
        // This puts the ball's centre about 0.22 from the lamp, which is thus well inside the
        // radius of 1.
        ball->trans = {0, 0, 1};
        VN_modelUpdateSonState(nullptr, ball, VN_WITH_SUBTREE);
        __VN_GrafNode *node = VN_graflistAddData(list, ball, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // The ball itself is black, so a bright pixel can only be floor that light has reached.
        VN_materialAssociate(ball, paint("black", 0, 0, 0));
        EXPECT_EQ(0, nbLit()) << what;
        node->display = VN_SHOW_HIDDEN;
    }
}

// The image of a ball in a mirror must be lit from outside, too, not show its dark inside.
TEST_F(LitPictures, ShowMirroredSurfacesFromOutside)
{
    addLight(VN_LIGHT_POINT, {-6, 8, 9});
    for (const auto &[what, type, geometry] : ballsOfAllKinds(3)) {
        __VN_Model *father = newModel("father"), *ball = newModel(what, father);
        VN_modelAddDefinition(ball, type, geometry);
        VN_graflistAddData(list, father, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_materialAssociate(ball, addWhite("white"));
        // A ball mirrored about its centre has the same shape, so the sum over the picture must
        // stay nearly equal. It would drop if the reversed polygons were taken for the inside. As
        // the scale is set directly, the branch and then the definition are brought up to date
        // before rendering.
        const auto brightness = [&](float side) {
            ball->scal.x = side;
            vn_modelUpdateBranch(nullptr, father);
            VN_modelReadjustDefinition(ball);
            const VN_Picture &shown = render();
            return std::accumulate(shown.red, shown.red + shown.width * shown.height, 0.0);
        };
        const double plain = brightness(1);
        EXPECT_GT(plain, 1e4) << what;
        EXPECT_NEAR(plain, brightness(-1), 0.01 * plain) << what;
        EXPECT_NEAR(plain, brightness(1), 0.001 * plain) << what << ", and back";

        // The lattice isn't deformed and encloses the ball, from -4 to 4 around a radius of 3, so
        // the picture must not change. It hangs on the father, and the check below makes sure that
        // it reaches the son.
        vn_modelPutIntoLattice(father, true,
                               VN_latticeInitialize(2, 2, 2, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR,
                                                    VN_LATINTERP_LINEAR, {-4, -4, -4}, {4, 4, 4}));
        ASSERT_EQ(father, ball->latdep);
        for (const float side : {-1.0f, 1.0f})
            EXPECT_NEAR(plain, brightness(side), 0.01 * plain) << what << " in a lattice, " << side;
        VN_findGlData(list, ball, VN_GRAF_MODEL)->display = VN_SHOW_HIDDEN;
    }
}

// A ball of few polygons looks the same when mirrored, and each polygon has a single brightness.
TEST_F(LitPictures, ShowMirroredFacesAsWhole)
{
    modelsStandAlone = true;
    // The lamp stands at x = 0, in the plane of the mirroring, so a face and its mirror image get
    // the same light.
    addLight(VN_LIGHT_POINT, {0, 8, 9});
    __VN_Material *white = addWhite("white");
    white->shadingModel = VN_SHADING_FACE_DIFFUSE;
    __VN_Model *ball = addSphere("ball", white, {0, 0, 0}, 3, 8);
    const auto shades = [&](float side) {
        ball->scal.x = side;
        vn_modelUpdateBranch(nullptr, ball);
        const VN_Picture &shown = render();
        // A face of one brightness adds at most one red value, however many pixels it has. A face
        // shaded unevenly would add more, and the order in the picture doesn't matter.
        return std::set<int>(shown.red, shown.red + shown.width * shown.height);
    };
    const std::set<int> plain = shades(1);
    EXPECT_LT(5, plain.size());
    EXPECT_EQ(plain, shades(-1));
}

// Though the triangles are large and flat, the border of the dark side must be round, also if the ball is twisted, so
// that some of its edges are hollow. A bulb that its lamp doesn't light is in the way of all rays, but changes nothing.
TEST_F(LitPictures, DontLetARoundSurfaceShadeItself)
{
    __VN_Model *ball = addSphere("ball", addWhite("white"), {0, 0, 0}, 3, 24);
    light *lamp = addLight(VN_LIGHT_POINT, {-6, 8, 2});
    lamp->umbra = 0;
    // The first round leaves the ball as it is, the second turns each point about the y axis by
    // 0.3 for each unit of height, so by 0.9 at the top.
    for (const float twist : {0.0f, 0.3f}) {
        auto *mesh = static_cast<VN_Mesh *>(ball->definition);
        for (int i = 0; i < mesh->nbVertices; ++i) {
            VN_Vector &point = mesh->vertices[i].position;
            const float angle = twist * point.y;
            point = {point.x * cosf(angle) - point.z * sinf(angle), point.y,
                     point.x * sinf(angle) + point.z * cosf(angle)};
        }
        // The vertices were moved directly, so the normals must be worked out anew and the model
        // told of the change before it is rendered.
        VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
        VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
        VN_modelTouchGeometry(ball);
        lamp->shadowType = VN_SHADOW_NONE;
        const VN_Picture &plain = render();
        lamp->shadowType = VN_SHADOW_TRACED;
        // The bulb surrounds the lamp, so each ray towards the lamp meets it. As it is listed
        // while include is 0, the lamp leaves it out, and it must not throw a shadow either.
        __VN_Model *bulb = addSphere("bulb", addWhite("frosted"), lamp->position, 0.3f);
        lamp->selective = 1;
        lamp->include = 0;
        vn_lightSetListed(lamp, bulb, true);
        const VN_Picture &fromBulb = render();
        lamp->selective = 0;
        hide(bulb);
        const VN_Picture &traced = render();
        for (const VN_Picture *shown : {&traced, &fromBulb}) {
            int different = 0;
            for (int i = 0; i < 64 * 64; ++i)
                different += abs(plain.red[i] - shown->red[i]) > 1;
            EXPECT_EQ(0, different) << twist << (shown == &traced ? "" : " in a bulb");
        }
    }
}

// The sides of a twisted tube are folded inwards, so that each one stands before its neighbour, also in high light.
TEST_F(LitPictures, DontLetATwistedTubeShadeItself)
{
    constexpr int around = 8, rows = 5;
    std::vector<VN_Vector> points;
    std::vector<std::vector<int>> sides;
    for (int i = 0; i < around * (rows + 1); ++i) {
        // The last point of a ring is followed by the first of the same ring: for i = 7, next is 0
        // and not 8. Each ring is turned by 0.4 against the one below, which folds the sides.
        const int row = i / around, next = row * around + (i + 1) % around;
        const double angle = 2 * M_PI * i / around + 0.4 * row;
        points.push_back(toFloat(VN_Dvector{2.5 * cos(angle), 1.2 * row - 3, -2.5 * sin(angle)}));
        if (row < rows)
            sides.push_back({i, next, next + around, i + around});
    }
    addSurface("tube", addWhite("white"), points, sides);
    light *lamp = addLight(VN_LIGHT_INFINITE, {-0.5f, 0.3f, 1});
    lamp->umbra = 0;
    const VN_Picture &plain = render();
    lamp->shadowType = VN_SHADOW_TRACED;
    const VN_Picture &traced = render();
    for (int i = 0; i < 64 * 64; ++i)
        ASSERT_NEAR(plain.red[i], traced.red[i], 1) << i;
}

// A large side between bevels has the normals of a round surface, but shadows fall on the flat one. It doesn't matter
// whether what throws them is a model of its own.
TEST_F(LitPictures, ShowTheShadowOfASheetOnABevelledSide)
{
    std::vector<VN_Vector> points = {{-3, -3, 0},  {3, -3, 0},  {3, 3, 0},  {-3, 3, 0},
                                     {-4, -4, -1}, {4, -4, -1}, {4, 4, -1}, {-4, 4, -1}};
    std::vector<std::vector<int>> faces = {
        {0, 1, 2, 3}, {4, 5, 1, 0}, {5, 6, 2, 1}, {6, 7, 3, 2}, {7, 4, 0, 3}};
    __VN_Material *white = addWhite("white");
    __VN_Model *const models[] = {addSurface("side", white, points, faces),
                                  addSquare("sheet", white, 0.6f, 0.4f)};
    light *lamp = addLight(VN_LIGHT_INFINITE, {4, 0, 1});
    lamp->umbra = 0;
    const auto expectShadow = [&](const char *whose) {
        lamp->shadowType = VN_SHADOW_NONE;
        const VN_Picture &plain = render();
        lamp->shadowType = VN_SHADOW_TRACED;
        const VN_Picture &traced = render();
        int shaded = 0, wrong = 0;
        for (int i = 0; i < 64 * 64; ++i) {
            const VN_Dvector point = *sightOf(traced, i % 64, i / 64).intersect({0, 0, 0}, {0, 0, 1});
            // The sheet hangs 0.4 before the side and the light comes from (4, 0, 1), so the
            // shadow moves by -0.4 * 4 = -1.6 in x. Inside is positive within its half width of
            // 0.6.
            const double inside = 0.6 - std::max(fabs(point.x + 1.6), fabs(point.y));
            if (fabs(inside) < 0.05 || fabs(point.x) < 0.7)
                continue;
            shaded += inside > 0;
            wrong += traced.red[i] != (inside > 0 ? 0 : plain.red[i]);
        }
        EXPECT_LT(50, shaded) << whose;
        EXPECT_EQ(0, wrong) << whose;
    };
    expectShadow("another model's");
    // The same sheet is now made part of the side's model, so the two former models must not show
    // as well. Its corners become points 8 to 11, after the side's eight.
    for (const __VN_Model *model : models)
        hide(model);
    points.insert(points.end(),
                  {{-0.6f, -0.6f, 0.4f}, {0.6f, -0.6f, 0.4f}, {0.6f, 0.6f, 0.4f}, {-0.6f, 0.6f, 0.4f}});
    faces.push_back({8, 9, 10, 11});
    addSurface("both", white, points, faces);
    expectShadow("a part's");

    // In low light, what stands there has a long shadow, which doesn't vanish at once when the light sinks further.
    lamp->position = {1, 0, 0.001f};
    const VN_Picture &bare = render();
    addSphere("ball", paint("red", 1, 0, 0), {2, 0, 0.5f}, 0.5f);
    const VN_Picture &above = render();
    // For an infinite light the position is a direction, here almost along the side. Changing the
    // sign of z moves the lamp from just above the side's plane to just below it.
    lamp->position.z = -0.001f;
    const VN_Picture &below = render();
    int darker = 0;
    for (int i = 0; i < 64 * 64; ++i) {
        darker += above.red[i] < bare.red[i] - 9;
        ASSERT_NEAR(above.red[i], below.red[i], 1) << i;
    }
    // Without a visible shadow, the comparison above would prove nothing.
    EXPECT_LT(9, darker);

    lamp->selective = 1;
    lamp->include = 0; // lights all but the chosen models, and none is chosen
    const VN_Picture &chosen = render();
    EXPECT_EQ(0, memcmp(below.red, chosen.red, 64 * 64));
}

// A large ball that is scaled down by its model must look like a small one.
TEST_F(LitPictures, ShowTheSameBallWhateverShrinksIt)
{
    modelsStandAlone = true;
    __VN_Material *white = addWhite("white");
    addLight(VN_LIGHT_POINT, {-6, 8, 9});
    __VN_Model *plain = addSphere("plain", white, {0, 0, 0}, 3);
    const VN_Vector turn = {0.4f, 1.2f, 0.3f};
    VN_modelSetRotation(plain, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    const VN_Picture &expected = render();
    hide(plain);

    for (const float size : {0.0001f, 0.00001f}) {
        // At a size of 0.0001 the radius is 30000 before scaling and 3 after it. The very
        // different lengths in the model's own space must not upset the shading.
        __VN_Model *ball = addSphere("ball", white, {0, 0, 0}, 3 / size);
        const VN_Vector scaling = {size, size, size};
        VN_modelSetScaling(ball, &scaling, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        VN_modelSetRotation(ball, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        const VN_Picture &shown = render();
        int different = 0;
        for (int i = 0; i < 64 * 64; ++i)
            different += abs(expected.red[i] - shown.red[i]) > 1;
        EXPECT_EQ(0, different) << size;
        hide(ball);
    }
}

// ---- The edge of a shadow

struct ShadowCase {
    const char *what;
    VN_LightType light;
    // A place for point and spot lights, the direction towards the light for infinite and sun.
    VN_Vector position;
    VN_ShadowType shadow;
    double unsure; // width of the unreliable zone at the edge, measured on the sheet
};

// A sheet in front of a wall
TEST_F(LitPictures, DarkenWhatASheetHidesFromTheLight)
{
    addSquare("wall", addWhite("wall"), 20, -4);
    addSquare("sheet", addWhite("sheet"), 1, 0);
    const ShadowCase cases[] = {
        {"point", VN_LIGHT_POINT, {5, 2, 7}, VN_SHADOW_TRACED, 1e-3},
        {"spot", VN_LIGHT_SPOT, {5, 2, 7}, VN_SHADOW_TRACED, 1e-3},
        {"infinite", VN_LIGHT_INFINITE, {1, 0.4f, 1}, VN_SHADOW_TRACED, 1e-3},
        {"sun", VN_LIGHT_SUN, {1, 0.4f, 1}, VN_SHADOW_TRACED, 1e-3},
        {"map", VN_LIGHT_SPOT, {5, 2, 7}, VN_SHADOW_MAP, 0.06},
        {"filtered map", VN_LIGHT_SPOT, {5, 2, 7}, VN_SHADOW_FILTERED_MAP, 0.3},
        // Here the diagonal between the two triangles of the sheet lies on the diagonal of the shadow map.
        {"map from straight ahead", VN_LIGHT_SPOT, {0, 0, 7}, VN_SHADOW_MAP, 0.06},
    };
    camera.position = {-6, 3, 6};
    for (const ShadowCase &c : cases) {
        light *source = addLight(c.light, c.position);
        source->shadowType = int16_t(c.shadow);
        source->umbra = 0.25f;
        // The cone is the full opening angle: half of it is 0.6, and the expected colours stop at
        // 0.59 to keep clear of its edge.
        source->cone = 1.2f;
        expectEverywhere(
            render(),
            [&](const Sight &sight) -> Colour {
                const std::optional<VN_Dvector> sheet = sight.intersect({0, 0, 0}, {0, 0, 1}),
                                                point = sight.intersect({0, 0, -4}, {0, 0, 1});
                // Skipped are rays past the wall or near its border, and those that the sheet
                // blocks before they reach the wall. A ray that meets the wall has crossed the
                // sheet's plane on its way, so sheet has a value here.
                if (!point || length(*point) > 19 || std::max(fabs(sheet->x), fabs(sheet->y)) < 1.1)
                    return std::nullopt;

                const VN_Dvector position = toDouble(c.position);
                const bool isFar = c.light == VN_LIGHT_INFINITE || c.light == VN_LIGHT_SUN;
                const VN_Dvector towards = unit(isFar ? position : position - *point);
                if (c.light == VN_LIGHT_SPOT &&
                    dot(towards, unit(position)) < cos(0.59)) // the spot's interest is the origin
                    return std::nullopt;
                // From the wall at z = -4 the way to the light crosses the sheet's plane z = 0
                // where z has grown by 4. For the direction (1, 0.4, 1) that is 4 to the right and
                // 1.6 up.
                const VN_Dvector through = *point + towards * (4 / towards.z);
                const double inside = 1 - std::max(fabs(through.x), fabs(through.y));
                if (fabs(inside) < c.unsure)
                    return std::nullopt;
                // The wall faces along z, so towards.z is the cosine; in the shadow the umbra of
                // 0.25 remains.
                const double lit = towards.z * (inside > 0 ? 0.25 : 1);
                return VN_Dvector{lit, lit, lit};
            },
            c.what);
        hide(source);
    }
}

// ---- Light through textures

struct Slide {
    const char *what;
    std::function<void(__VN_Material *material, __VN_Model *sheet)> cover;
    std::function<VN_Dvector(const VN_Dvector &point)> colour; // of the sheet at that point
};

// A sheet that is as transparent as its texture is bright must project the texture's colours onto a wall, like a slide.
TEST_F(LitPictures, ShineThroughTexturesAsClearAsTheyAreLight)
{
    modelsStandAlone = true;
    addSquare("wall", addWhite("wall"), 20, -4);
    const auto pane = [](int x, int y) { return std::array{80 * x, 255 - 60 * y, (x + y) % 2 * 255}; };
    writeColours("window", 4, 4, pane);
    // The picture covers the sheet from -2 to 2 with one pane for each unit, and row 0 is at the
    // top. The point (0.5, 1.5) falls on column 2 of row 0 and gets red 160, green 255, blue 0.
    const auto paneAt = [&](const VN_Dvector &point) {
        const auto [red, green, blue] = pane(int(point.x + 2), int(2 - point.y));
        return VN_Dvector{double(red), double(green), double(blue)} * (1 / 255.0);
    };
    const auto letLightThrough = [](__VN_LclMap *texture) {
        texture->transparency = 1;
        VN_updTxt2dEffects(texture);
    };

    __VN_Texture3D *marble = VN_texture3DAllocate();
    // Without turbulence the stripes are exactly the sine that the table expects; the frequency of
    // 0.5 gives one period for 2 units.
    marble->turbulence = 0;
    marble->frequency = 0.5f;
    marble->transparency = 1;
    marble->effectMapping = 2; // by intensity
    VN_updTxt3dTurb(marble);
    add(VN_CHAP_TEXTURES3D, "marble", marble);

    const Slide slides[] = {
        {"a material's picture",
         [&](__VN_Material *material, __VN_Model *) {
             letLightThrough(addColours(material, "window", VN_T2D_XY));
         },
         paneAt},
        {"a model's picture",
         [&](__VN_Material *, __VN_Model *sheet) {
             __VN_LclMap *texture = newTexture("window");
             vn_textureLink(&sheet->txt, &sheet->gTxt, &sheet->nbTxt, texture);
             texture->method = VN_T2D_XY;
             texture->interpolate = 0;
             letLightThrough(texture);
         },
         paneAt},
        {"marble", [&](__VN_Material *material, __VN_Model *) { material->texture3D = marble; },
         [](const VN_Dvector &point) {
             const double grey = 0.5 - 0.5 * sin(M_PI * point.x);
             return VN_Dvector{grey, grey, grey};
         }},
    };

    const VN_Vector lamp = {5, 2, 7};
    light *source = addLight(VN_LIGHT_POINT, lamp);
    source->shadowType = VN_SHADOW_TRACED;
    source->umbra = 0.25f;
    camera.position = {-6, 3, 6};
    for (const Slide &slide : slides) {
        __VN_Material *glass = addWhite(slide.what);
        __VN_Model *sheet = addSquare("sheet", glass, 2, 0);
        slide.cover(glass, sheet);
        expectEverywhere(
            render(),
            [&](const Sight &sight) -> Colour {
                const std::optional<VN_Dvector> before = sight.intersect({0, 0, 0}, {0, 0, 1}),
                                                point = sight.intersect({0, 0, -4}, {0, 0, 1});
                if (!point || length(*point) > 19 || std::max(fabs(before->x), fabs(before->y)) < 2.1)
                    return std::nullopt;

                const VN_Dvector towards = unit(toDouble(lamp) - *point),
                                 through = *point + towards * (4 / towards.z);
                const double toBorder =
                    std::min(fabs(through.x - round(through.x)), fabs(through.y - round(through.y)));
                // At whole numbers lie the borders of the panes and of the sheet, where rounding
                // decides the colour.
                if (toBorder < 0.01)
                    return std::nullopt;
                if (std::max(fabs(through.x), fabs(through.y)) > 2)
                    return VN_Dvector{towards.z, towards.z, towards.z};

                // At half transparency, light takes the colour of the sheet; with higher transparency it gets whiter.
                const VN_Dvector own = slide.colour(through);
                // Clear is the mean of the weakest and the strongest component. For (0.6, 1, 0) it
                // is 0.5, so white is 0, coloured is 1, and the wall gets a quarter plus three
                // quarters of that colour. Full white gives clear 1 and lets the light through
                // whole; black leaves the umbra of 0.25.
                const double clear = (std::min({own.x, own.y, own.z}) + std::max({own.x, own.y, own.z})) / 2,
                             white = std::max(2 * clear - 1, 0.0),
                             coloured = std::min(2 * clear, 1.0) - white;
                return (VN_Dvector{1, 1, 1} * (0.25 + 0.75 * white) + own * (0.75 * coloured)) * towards.z;
            },
            slide.what);
        hide(sheet);
        // The textures are taken off again; the marble in particular is freed after the loop, when
        // the glass must no longer refer to it.
        glass->texture3D = nullptr;
        sheet->txt = sheet->gTxt = nullptr;
        sheet->nbTxt = 0;
    }
    VN_txt3dFree(nullptr, marble);
}

// ---- Bumps

// The height rises evenly to the right: the normal must lean the same way everywhere, from each camera position, and
// also when wall and lamp are turned together.
TEST_F(LitPictures, BendTheNormalWhereAPictureRises)
{
    modelsStandAlone = true;
    __VN_Material *material = addWhite("rough");
    __VN_Model *wall = addSquare("wall", material, 6, 0);
    writeColours("ramp", 16, 16, [](int x, int) { return std::array{16 * x, 16 * x, 16 * x}; });
    addBumps(material, "ramp", VN_T2D_XY);
    light *lamp = addLight(VN_LIGHT_INFINITE, {});

    // Neighbouring columns of the ramp differ by 16 of 255, and the roughness of 3 multiplies
    // this. The lean is about 0.19 and is mixed with the rest of the upright normal.
    const double lean = 3 * 16 / 255.0;
    const VN_Dvector bent = unit({lean, 0, 1 - lean});
    for (const float turn : {0.0f, 0.5f})
        for (const VN_Vector eye : {VN_Vector{0, 0, 10}, VN_Vector{7, 3, 7}, VN_Vector{-5, -2, 9}}) {
            wall->vrot.y = turn;
            VN_modelUpdateSonState(nullptr, wall, VN_MODEL_ALONE);
            const VN_Dvector right = {cos(turn), 0, -sin(turn)}, ahead = {sin(turn), 0, cos(turn)};
            // The lamp stands halfway between the wall's own right and its normal, so each of the
            // two counts with sqrt(0.5) in the brightness: about 0.85, against 0.71 for a flat
            // wall.
            lamp->position = toFloat(right + ahead);
            camera.position = eye;
            expectEverywhere(
                render(),
                [&](const Sight &sight) -> Colour {
                    const std::optional<VN_Dvector> point = sight.intersect({0, 0, 0}, ahead);
                    if (!point || fabs(dot(*point, right)) > 5 ||
                        fabs(point->y) > 5) // the picture repeats from here on
                        return std::nullopt;
                    const double lit = (bent.x + bent.z) * sqrt(0.5);
                    return VN_Dvector{lit, lit, lit};
                },
                "turned " + std::to_string(turn) + ", seen from " + std::to_string(eye.x));
        }
}

// With texture coordinates, too, the relief of a mirrored wall must be the mirrored relief.
TEST_F(LitPictures, MirrorBumpsWithTheirModel)
{
    modelsStandAlone = true;
    __VN_Material *material = addWhite("rough");
    __VN_Model *wall = addSquare("wall", material, 3, 0);
    auto *mesh = static_cast<VN_Mesh *>(wall->definition);
    for (int i = 0; i < mesh->polygons[0].nbNodes; ++i) {
        VN_Node &corner = mesh->polygons[0].nodes[i];
        corner.u = mesh->vertices[corner.vertex].position.x > 0 ? 0.95f : 0.05f;
        corner.v = mesh->vertices[corner.vertex].position.y > 0 ? 0.95f : 0.05f;
    }
    // A frame of a sequence, named as the command-line host does
    writeColours("ramp.0002", 16, 16, [](int x, int) { return std::array{16 * x, 16 * x, 16 * x}; });
    addBumps(material, "ramp.2", VN_T2D_UV);
    light *lamp = addLight(VN_LIGHT_INFINITE, {});
    const auto middle = [&](float side) {
        // The lamp is mirrored along with the wall, so the relief must show the same brightness
        // either way.
        lamp->position = {side, 0, 1};
        wall->scal.x = side;
        vn_modelUpdateBranch(nullptr, wall);
        return at(render(), 32, 32)[0];
    };
    const int plain = middle(1);
    // A flat wall at 45 degrees to the light would give 0.71 * 255, about 180.
    EXPECT_LT(190, plain) << "it leans towards the lamp";
    EXPECT_EQ(plain, middle(-1));
}

// The relief on a ball must be as smooth as the ball itself.
TEST_F(LitPictures, BendTheNormalAllRoundABall)
{
    modelsStandAlone = true;
    writeColours("across", 16, 16, [](int x, int) { return std::array{16 * x, 16 * x, 16 * x}; });
    writeColours("down", 16, 16, [](int, int y) { return std::array{16 * y, 16 * y, 16 * y}; });
    const VN_Dvector towards = unit({0.2, 0.5, 1});
    addLight(VN_LIGHT_INFINITE, toFloat(towards));
    for (const VN_T2dMethod method : {VN_T2D_CYLINDRICAL, VN_T2D_SPHERICAL})
        for (const char *picture : {"across", "down"}) {
            __VN_Material *material = addWhite("rough");
            addBumps(material, picture, method);
            const __VN_Model *ball = addSphere("ball", material, {0, 0, 0}, 3, 120);
            expectEverywhere(
                render(),
                [&](const Sight &sight) -> Colour {
                    const double middle = -dot(sight.from, sight.along),
                                 miss = dot(sight.from, sight.from) - middle * middle;
                    if (miss > 8)
                        return std::nullopt;
                    const VN_Dvector n = unit(sight.at(middle - sqrt(9 - miss)));
                    // The directions in which the pictures run across the ball. At the front,
                    // where n is (0, 0, 1), right is (1, 0, 0) and down is (0, -1, 0).
                    const VN_Dvector right = unit({n.z, 0, -n.x}), down = cross(n, right) * -1;
                    if (fabs(n.y) > 0.8 || right.x < 0.5) // near the poles and the picture's seam
                        return std::nullopt;
                    const double lean = 3 * 16 / 255.0;
                    // The first letter tells the pictures apart: "across" rises to the right,
                    // "down" towards the bottom.
                    const VN_Dvector bent = unit(n * (1 - lean) + (picture[0] == 'a' ? right : down) * lean);
                    const double lit = std::max(dot(bent, towards), 0.0);
                    return VN_Dvector{lit, lit, lit};
                },
                std::string(picture) + " " + std::to_string(method));
            hide(ball);
        }
}
