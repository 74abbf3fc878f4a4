/*
 * Renders small scenes and compares the pixels with colours worked out from geometry alone. A test
 * adds surfaces, sets the camera and the global VN_defaultControl, calls render() and mostly hands
 * the picture to expectEverywhere, together with a function that turns a line of sight into the
 * expected colour. That function returns an empty Colour near edges, where rounding or the
 * blending of neighbours leaves the result open. Other tests count pixels or compare two pictures.
 * Models stay in the scene from one render() to the next, so loops that replace one hide the old
 * one first.
 */
#include "tests/render/worked_out.h"

#include "core/anim/fcurve_types.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/texture2d.h"
#include "core/model/instance.h"
#include "core/model/transform.h"
#include "samples/shapes.h"

// Adds to WorkedOut a chequered picture with known colours, and materials and bodies for mirrors
// and glass.
class TracedPictures : public WorkedOut
{
  protected:
    void SetUp() override
    {
        // Goes first, so that the settings below are made on top of those of the base class.
        WorkedOut::SetUp();
        // Surfaces are visible from both sides unless a test sets this to 1 again.
        VN_defaultControl.dobkcull = 0;
        writeColours("tiles", 8, 8, tile);
    }

    // Red tells the column, green the row, and blue alternates like a chessboard, so no two of the
    // 64 texels look alike. Texel (3, 2) is {90, 60, 200}. The largest value is 210, which fits
    // into a byte.
    static std::array<int, 3> tile(int x, int y) { return {30 * x, 30 * y, (x + y) % 2 * 200}; }

    // The colour at a place of the picture, counted from the left and from above; none at the edges of texels
    static Colour colourAt(double u, double v)
    {
        // Taking away the whole part repeats the picture: u = 1.3 counts as 0.3, which gives x =
        // 2.4 and thus column 2. This works for negative places too, as floor rounds down.
        const double x = 8 * (u - floor(u)), y = 8 * (v - floor(v));
        // Within 0.02 of a texel's border the neighbour may be shown as well. Exactly on a border,
        // x - floor(x) is 0, so this case is left out too.
        if (std::min({x - floor(x), ceil(x) - x, y - floor(y), ceil(y) - y}) < 0.02)
            return std::nullopt;
        const auto [red, green, blue] = tile(int(x), int(y));
        return VN_Dvector{double(red), double(green), double(blue)} * (1 / 255.0);
    }

    __VN_Material *addMirror(const char *name)
    {
        // Black, so that the mirror adds no colour of its own to what it reflects.
        __VN_Material *mirror = paint(name, 0, 0, 0);
        mirror->reflect = 1;
        return mirror;
    }

    __VN_Material *addGlass(const char *name, float index)
    {
        __VN_Material *glass = paint(name, 1, 1, 1);
        glass->transp = 1;
        glass->refraction = index;
        return glass;
    }

    // Adds a prism along X. Its outline consists of points (z, y), which turn left when seen from the right.
    void addPrism(const char *name, __VN_Material *material, double half,
                  const std::vector<std::pair<float, float>> &outline)
    {
        std::vector<VN_Vector> points;
        // The first two polygons are the ends, at +half and -half; the sides are appended behind
        // them.
        std::vector<std::vector<int>> polygons(2);
        const int count = int(outline.size());
        for (int i = 0; i < count; ++i) {
            const auto [z, y] = outline[size_t(i)];
            // Each point of the outline becomes two: number 2i on the right and 2i + 1 on the
            // left.
            points.push_back({float(half), y, z});
            points.push_back({float(-half), y, z});
            // The last point is joined to the first again, which closes the outline.
            const int next = (i + 1) % count;
            polygons.push_back({2 * i, 2 * i + 1, 2 * next + 1, 2 * next});
            polygons[0].push_back(2 * i);
            // The left end runs through the outline backwards, so that it faces outwards like the
            // right one. For three points the right end is 0, 2, 4 and the left end 5, 3, 1.
            polygons[1].push_back(2 * (count - 1 - i) + 1);
        }
        addSurface(name, material, points, polygons);
    }
};

// ---- Surfaces in one place, and long ones

// The wall has many triangles. It is seen directly and in a floor that mirrors it.
TEST_F(TracedPictures, ShowALabelInThePlaneOfItsWall)
{
    addSquare("label", paint("red", 1, 0, 0), 1.5f, 0);
    std::vector<VN_Vector> points;
    std::vector<std::vector<int>> polygons;
    // A grid of 31 by 31 points, 0.3 apart, from -4.5 to 4.5. Points in the last column or row
    // begin no square, which leaves 30 by 30 squares.
    for (int i = 0; i < 31 * 31; ++i) {
        points.push_back({float(i % 31) * 0.3f - 4.5f, float(i / 31) * 0.3f - 4.5f, 0});
        if (i % 31 < 30 && i / 31 < 30)
            polygons.push_back({i, i + 1, i + 32, i + 31});
    }
    addSurface("wall", paint("white", 1, 1, 1), points, polygons);
    addSurface("floor", addMirror("mirror"), {{-9, -2, 9}, {9, -2, 9}, {9, -2, 0}, {-9, -2, 0}},
               {{0, 1, 2, 3}});
    camera.position = {3, 1.7f, 9};
    camera.interest = {0, -1.5f, 0};
    camera.fov = 0.7f;
    expectEverywhere(render(), [&](const Sight &sight) -> Colour {
        // The result is used without a check, so the camera must stand where each line of sight
        // meets the plane of the wall.
        VN_Dvector seen = *sight.intersect({0, 0, 0}, {0, 0, 1});
        if (fabs(seen.y + 2) < 0.05)
            return std::nullopt;
        // The line of sight has met the floor at y = -2 before the wall. Folding the point up at
        // the floor gives what the mirror shows: y = -3 becomes -1.
        if (seen.y < -2)
            seen.y = -4 - seen.y;
        // The larger coordinate measures the distance from the middle in squares: up to 1.5 is the
        // label, up to 4.5 the wall. A strip along both borders is left out.
        const double away = std::max(fabs(seen.x), fabs(seen.y));
        if (fabs(away - 1.5) < 0.05 || away > 4.4)
            return std::nullopt;
        const double other = away < 1.5 ? 0 : 1;
        return VN_Dvector{1, other, other};
    });
}

// Far from the origin, positions are less exact. This matters most if the wall is seen at a small angle.
TEST_F(TracedPictures, ShowALabelOnItsWallFarFromTheOriginToo)
{
    modelsStandAlone = true;
    __VN_Model *label = addSquare("label", paint("red", 1, 0, 0), 1, 0),
               *wall = addSquare("wall", paint("white", 1, 1, 1), 6, 5);
    // front is the normal of the wall after its turn by 0.6 about Y. across is at right angles to
    // it and runs along the wall, so moving by it stays in the plane.
    const VN_Vector size = {1, 1, 1}, angles = {0, 0.6f, 0}, front = {sinf(0.6f), 0, cosf(0.6f)},
                    across = {front.z, 0, -front.x};
    const auto countLabel = [&](float far, float aside, float before) {
        // The points of the wall lie at z = 5 of its own model, those of the label at 0. Placing
        // the label 5 further along front therefore brings both into one plane. It is moved aside
        // by at most 2.6 and stays well within the wall, which reaches 6 to each side.
        const VN_Vector inside = {far + 20, 3, -far - 30}, middle = inside + 5.0f * front + aside * across;
        VN_modelSetState(label, &size, &angles, &middle);
        VN_modelSetState(wall, &size, &angles, &inside);
        // The camera is always 5 to the side. With before = 8 it looks at the wall fairly
        // directly, with 0.4 at less than 5 degrees.
        camera.position = middle + before * front + 5.0f * across;
        camera.interest = middle;
        const VN_Picture &shown = render();
        int count = 0;
        // Red without green is the label; the white wall has both.
        for (int i = 0; i < shown.width * shown.height; ++i)
            count += shown.red[i] > 200 && shown.green[i] < 50;
        return count;
    };
    for (const auto &[before, far] :
         {std::pair(8.0f, 500.0f), {8.0f, 2000.0f}, {8.0f, 5000.0f}, {0.4f, 500.0f}, {0.4f, 800.0f}}) {
        // The same view with far = 0 serves as the measure, so the expected count needs no
        // calculation of the perspective. It must be more than 50, or a tolerance of 5 percent
        // would be a matter of one or two pixels.
        const int near = countLabel(0, 0, before);
        EXPECT_GT(near, 50);
        for (const float aside : {-2.6f, -1.3f, 0.0f, 1.3f, 2.6f})
            EXPECT_NEAR(near, countLabel(far, aside, before), 0.05 * near)
                << before << " " << far << " " << aside;
    }
}

TEST_F(TracedPictures, ShowTheSameOfTwoWallsInOnePlaneFromEverywhere)
{
    addSurface("left", paint("red", 1, 0, 0), {{-3, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-3, 1, 0}},
               {{0, 1, 2, 3}});
    addSurface("right", paint("blue", 0, 0, 1), {{-1, -1, 0}, {3, -1, 0}, {3, 1, 0}, {-1, 1, 0}},
               {{0, 1, 2, 3}});
    camera.fov = 0.3f;
    // The camera moves from x = -2 to about 1 and from y = 0 to 2.3, so the rounding differs from
    // picture to picture.
    for (int i = 0; i < 24; ++i) {
        camera.position = {0.13f * float(i) - 2, 0.1f * float(i), 9};
        expectEverywhere(render(), [](const Sight &sight) -> Colour {
            const VN_Dvector seen = *sight.intersect({0, 0, 0}, {0, 0, 1});
            if (fabs(seen.x + 1) < 0.05 || fabs(seen.y) > 0.95)
                return std::nullopt;
            // Both walls cover the strip from -1 to 1. The one added later, the blue one, must win
            // there in each picture. There is no case for the background beside the walls, so the
            // narrow view has to keep it out.
            return seen.x < -1 ? VN_Dvector{1, 0, 0} : VN_Dvector{0, 0, 1};
        });
    }
}

// Two one-sided surfaces back to back, made in either order
TEST_F(TracedPictures, MirrorTheOtherSideOfACard)
{
    VN_defaultControl.dobkcull = 1;
    __VN_Material *red = paint("red", 1, 0, 0), *blue = paint("blue", 0, 0, 1);
    // The left card gets its front first, the right card its back first.
    for (const float x : {-1.5f, 1.5f})
        for (const bool isFront : {x < 0, 0 < x})
            addSurface(((isFront ? "front" : "back") + std::to_string(x)).c_str(), isFront ? red : blue,
                       {{x - 1, -1, 0}, {x + 1, -1, 0}, {x + 1, 1, 0}, {x - 1, 1, 0}},
                       {isFront ? std::vector{0, 1, 2, 3} : std::vector{3, 2, 1, 0}});
    addSquare("mirror", addMirror("mirror"), 9, -2);
    camera.position = {0, 6, 8};
    camera.interest = {0, -1, 0};
    camera.fov = 0.6f;
    // Folding x at 0 treats both cards as one. A positive edge enlarges the card and a negative
    // one shrinks it; points between the two sizes are left open.
    const auto isOnCard = [](const VN_Dvector &seen, double edge) {
        return fabs(fabs(seen.x) - 1.5) < 1 + edge && fabs(seen.y) < 1 + edge;
    };
    expectEverywhere(render(), [&](const Sight &sight) -> Colour {
        if (const VN_Dvector seen = *sight.intersect({0, 0, 0}, {0, 0, 1}); isOnCard(seen, 0.05))
            return isOnCard(seen, -0.05) ? Colour({1, 0, 0}) : std::nullopt;
        // In the mirror at z = -2, the card at z = 0 appears at z = -4. There its other side is
        // seen, which must be blue.
        return isOnCard(*sight.intersect({0, 0, -4}, {0, 0, 1}), -0.05) ? Colour({0, 0, 1}) : std::nullopt;
    });
}

// The sign has many small letters. In the second frame it is as large as the wall.
TEST_F(TracedPictures, ShowASignThatGrowsOverItsWall)
{
    modelsStandAlone = true;
    std::vector<VN_Vector> points = {{-2, -2, 0}, {2, -2, 0}, {2, 2, 0}, {-2, 2, 0}};
    std::vector<std::vector<int>> polygons = {{0, 1, 2, 3}};
    // This makes 499 letters of a thousandth in size, slightly in front of the board. They are as
    // red as the board, so the expected colour doesn't depend on them.
    for (int i = 4; i < 2000; i += 4) {
        const float x = float(i) / 2000;
        points.insert(points.end(), {{x, 0, 0.01f}, {x + 0.001f, 0, 0.01f}, {x, 0.001f, 0.01f}});
        // The last three points are those just added.
        polygons.push_back({int(points.size()) - 3, int(points.size()) - 2, int(points.size()) - 1});
    }
    __VN_Model *sign = addSurface("sign", paint("red", 1, 0, 0), points, polygons);
    // The sign reaches 2 to each side at full size: 1 in the first frame and 2, like the wall, in
    // the second. The limit frame - 0.05 below follows from this.
    animate(sign, VN_FCV_MODEL_SCALING_X, {{1 / VN_frameRate, 0.5f}, {2 / VN_frameRate, 1}});
    addSquare("wall", paint("white", 1, 1, 1), 2, 0);
    VN_defaultControl.rendfrm = 2;
    render();
    for (const int frame : {1, 2})
        expectEverywhere(
            picture(pictureName(frame)),
            [&](const Sight &sight) -> Colour {
                const VN_Dvector seen = *sight.intersect({0, 0, 0}, {0, 0, 1});
                if (fabs(seen.y) > 1.95 || fabs(seen.x) > frame - 0.05)
                    return std::nullopt;
                return VN_Dvector{1, 0, 0};
            },
            "frame " + std::to_string(frame));
}

// On the left, the sign is an instance that grows together with its board. On the right, the sign is there from the
// beginning, and the growing board covers a track.
TEST_F(TracedPictures, ShowASignOnABoardThatGrowsIn)
{
    modelsStandAlone = true;
    __VN_Material *red = paint("red", 1, 0, 0), *white = paint("white", 1, 1, 1);
    const auto square = [](float x, float half) -> std::vector<VN_Vector> {
        return {{x - half, -half, 0}, {x + half, -half, 0}, {x + half, half, 0}, {x - half, half, 0}};
    };
    // The master is hidden and shows up only through its instance, which belongs to the same group
    // as the left board and so grows with it.
    __VN_Model *master = addSurface("master", red, square(-1.5f, 1), {{0, 1, 2, 3}}),
               *group = newModel("group"), *instance = newModel("instance", group);
    hide(master);
    addSurface("left", white, square(-1.5f, 1.4f), {{0, 1, 2, 3}}, group);
    instance->role = VN_ALGO_INSTANCE;
    VN_graflistAddData(list, group, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_instSetRelation(instance, master);
    __VN_Model *right = addSurface("right", white, square(1.5f, 1.4f), {{0, 1, 2, 3}});
    addSurface("sign", red, square(1.5f, 1), {{0, 1, 2, 3}});
    addSurface("track", paint("blue", 0, 0, 1), square(1.5f, 1.4f), {{0, 1, 2, 3}});
    // The boards begin with no size at all and reach their full size in frame 2, the one that is
    // compared.
    for (__VN_Model *model : {group, right})
        for (const int type : {VN_FCV_MODEL_SCALING_X, VN_FCV_MODEL_SCALING_Y})
            animate(model, type, {{1 / VN_frameRate, 0}, {1.5f / VN_frameRate, 0.3f}, {2 / VN_frameRate, 1}});
    VN_defaultControl.rendfrm = 2;
    render();
    expectEverywhere(picture(pictureName(2)), [](const Sight &sight) -> Colour {
        const VN_Dvector seen = *sight.intersect({0, 0, 0}, {0, 0, 1});
        // Folding x brings both signs to the same place: up to 1 is the sign, up to 1.4 the board.
        // Blue is never expected, as the right board must cover the track completely.
        const double away = std::max(fabs(fabs(seen.x) - 1.5), fabs(seen.y));
        if (away > 1.35 || fabs(away - 1) < 0.05)
            return std::nullopt;
        return away < 1 ? VN_Dvector{1, 0, 0} : VN_Dvector{1, 1, 1};
    });
}

// Only rounding decides which of the two is nearer, but all pixels must agree.
TEST_F(TracedPictures, ShowOneOfTwoInstancesWhereTheyCross)
{
    __VN_Material *asphalt = paint("asphalt", 1, 1, 1);
    addColours(asphalt, "tiles", VN_T2D_XY);
    __VN_Model *group = newModel("group"), *instance = newModel("instance");
    addSurface("road", asphalt, {{-4, -1, 0}, {4, -1, 0}, {4, 1, 0}, {-4, 1, 0}}, {{0, 1, 2, 3}}, group);
    instance->role = VN_ALGO_INSTANCE;
    for (__VN_Model *root : {group, instance})
        VN_graflistAddData(list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_instSetRelation(instance, group);
    const float turn = 1.3f;
    const VN_Vector size = {1, 1, 1}, angles = {0, 0, turn}, position = {};
    // The turn is about Z, so the second road stays in the plane of the first and crosses it.
    VN_modelSetState(instance, &size, &angles, &position);
    camera.position = {3, -6, 7};
    camera.fov = 0.3f;
    const VN_Picture &shown = render();
    int others[2] = {}; // pixels that don't show the first road, or the second one
    for (int y = 0; y < shown.height; ++y)
        for (int x = 0; x < shown.width; ++x) {
            // p is the place on the first road. q is the same place turned back, which gives the
            // coordinates on the second road.
            const VN_Dvector p = *sightOf(shown, x, y).intersect({0, 0, 0}, {0, 0, 1}),
                             q = {cos(turn) * p.x + sin(turn) * p.y, cos(turn) * p.y - sin(turn) * p.x, 0};
            // Only where the two roads overlap is there something to decide.
            if (std::max(fabs(p.y), fabs(q.y)) > 0.95)
                continue;
            const auto isOther = [&](const VN_Dvector &at) {
                const Colour colour = colourAt((at.x + 4) / 8, (1 - at.y) / 2);
                // Red alone is enough, as it differs by 30 from one column of texels to the next.
                // Places at the edges of texels have no colour and are not counted.
                return colour && fabs(255 * colour->x - shown.red[y * shown.width + x]) > 3;
            };
            others[0] += isOther(p);
            others[1] += isOther(q);
        }
    // One of the roads must fit all pixels. The other has to differ in many, or the picture
    // couldn't tell which one is shown.
    EXPECT_EQ(0, std::min(others[0], others[1]));
    EXPECT_LT(100, std::max(others[0], others[1]));
}

// The fading wall can be seen through, like a pane on top of a picture.
TEST_F(TracedPictures, ShowAPosterWhileItsWallFades)
{
    __VN_Material *plaster = paint("white", 1, 1, 1);
    const int index = vn_elementOf(plaster)->index;
    // The wall is solid in the first frame and half transparent in the second. The poster must be
    // pure red in both, without a tint of white from the wall in its plane.
    fill(animate(VN_CHAP_MATERIALS, index, VN_FCV_MATERIAL_TRANSPARENCY),
         {{1 / VN_frameRate, 0}, {2 / VN_frameRate, 0.5f}});
    addSquare("poster", paint("red", 1, 0, 0), 2, 0);
    addSquare("wall", plaster, 4, 0);
    VN_defaultControl.rendfrm = 2;
    render();
    for (const int frame : {1, 2})
        expectEverywhere(
            picture(pictureName(frame)),
            [](const Sight &sight) -> Colour {
                const VN_Dvector seen = *sight.intersect({0, 0, 0}, {0, 0, 1});
                if (std::max(fabs(seen.x), fabs(seen.y)) > 1.95)
                    return std::nullopt;
                return VN_Dvector{1, 0, 0};
            },
            "frame " + std::to_string(frame));
}

// A rail, 600 long and as thick as a finger: rounding must not make rays hit its other side.
TEST_F(TracedPictures, HaveNoSpecksOnALongThinBody)
{
    Faces sides;
    // The last three numbers are half sizes: the rail is 0.04 wide, 0.24 high and 600 long.
    addBox(sides, {5.5f, 0.65f, 0}, {0.02f, 0.12f, 300});
    __VN_Model *rail = newModel("rail");
    VN_modelAddDefinition(rail, VN_MODELTYPE_MESH, meshOfFaces(sides));
    VN_graflistAddData(list, rail, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_materialAssociate(rail, addMaterial("paper"), /*force=*/1, /*askProjection=*/0, /*method=*/0);
    light *sun = addLight(VN_LIGHT_INFINITE, {-0.5f, 0.45f, 0.3f});
    camera.position = {-2.5f, 1.4f, 7};
    camera.interest = {5.5f, 0.65f, 0};
    camera.fov = 0.1f;
    const VN_Picture &lit = render();
    sun->shadowType = VN_SHADOW_TRACED;
    const VN_Picture &shadowed = render();
    // There is nothing else in the scene that could cast a shadow on the rail. A pixel that
    // changes with the shadows therefore means that a ray to the sun met the rail itself.
    int onRail = 0, specks = 0;
    for (int i = 0; i < lit.width * lit.height; ++i) {
        onRail += lit.alpha[i] == 255;
        specks += lit.red[i] != shadowed.red[i];
    }
    EXPECT_GT(onRail, 500);
    EXPECT_EQ(0, specks);
}

// ---- Mirrors

TEST_F(TracedPictures, ShowInAMirrorWhatStandsBeforeIt)
{
    addSquare("mirror", addMirror("mirror"), 4, -2);
    addSurface("flag", paint("red", 1, 0, 0), {{1, -0.5f, 3}, {2, -0.5f, 3}, {2, 1, 3}, {1, 1, 3}},
               {{0, 1, 2, 3}});
    expectEverywhere(render(), [&](const Sight &sight) -> Colour {
        // The distance to the nearest edge of the flag, positive inside and negative outside.
        const auto rim = [](const VN_Dvector &p) { return std::min({p.x - 1, 2 - p.x, p.y + 0.5, 1 - p.y}); };
        const VN_Dvector glass = *sight.intersect({0, 0, -2}, {0, 0, 1});
        // The sight continues from the glass with its z reversed, as the mirror faces along Z.
        const Sight mirrored = {glass, {sight.along.x, sight.along.y, -sight.along.z}};
        const double seen = rim(*sight.intersect({0, 0, 3}, {0, 0, 1})),
                     reflected = rim(*mirrored.intersect({0, 0, 3}, {0, 0, 1})),
                     onGlass = 4 - std::max(fabs(glass.x), fabs(glass.y));
        if (std::min({fabs(seen), fabs(reflected), fabs(onGlass)}) < 1e-3)
            return std::nullopt;
        // The flag is seen either directly or by way of the mirror, and the latter only if the
        // line of sight meets the glass.
        return VN_Dvector{seen > 0 || (onGlass > 0 && reflected > 0) ? 1.0 : 0.0, 0, 0};
    });
}

// The surroundings are a picture on an infinitely large sphere, which stands still when the camera moves.
TEST_F(TracedPictures, ShowTheirSurroundingsInAMirror)
{
    __VN_Material *material = addMirror("mirror");
    addSquare("mirror", material, 30, 0);
    __VN_LclMap *around = addColours(material, "tiles", VN_T2D_REFLECTION);
    around->refMap = 1;
    VN_updTxt2dEffects(around);
    for (const VN_Vector eye : {VN_Vector{0, 0, 10}, VN_Vector{6, 5, 3}}) {
        camera.position = eye;
        camera.fov = 1.5f;
        expectEverywhere(
            render(),
            [&](const Sight &sight) -> Colour {
                const std::optional<VN_Dvector> point = sight.intersect({0, 0, 0}, {0, 0, 1});
                if (!point || std::max(fabs(point->x), fabs(point->y)) > 29)
                    return std::nullopt;
                // Just the direction counts, not the place on the mirror: seen from an infinite
                // distance, all places are one.
                const VN_Dvector d = {sight.along.x, sight.along.y, -sight.along.z};
                // The longitude gives the column and the angle from the top the row. The direction
                // {0, 0, 1} has atan2 = pi / 2 and acos = pi / 2, which leads to u = 0.75 and v =
                // 0.5. The direction must have length 1 for acos.
                return colourAt((atan2(d.z, d.x) / M_PI + 1) / 2, acos(d.y) / M_PI);
            },
            "from " + std::to_string(eye.x));
    }
}

// The samplers follow thousands of reflections ahead, which must not use stack for each of them.
TEST_F(TracedPictures, ShowMirrorsThatFaceEachOther)
{
    __VN_Material *mirror = addMirror("mirror");
    addSquare("back", mirror, 1e5f, -5);
    addSurface("front", mirror, {{1e5f, -1e5f, 11}, {-1e5f, -1e5f, 11}, {-1e5f, 1e5f, 11}, {1e5f, 1e5f, 11}},
               {{0, 1, 2, 3}});
    VN_defaultControl.rtdepth = 32000;
    const VN_Picture &frame = render();
    // Getting here without running out of stack is what matters; no colour is worked out.
    EXPECT_EQ(255, at(frame, 32, 32)[3]);
}

// ---- Glass

// A pane shifts what is seen through it at an angle, also if it lies directly on the picture.
TEST_F(TracedPictures, ShiftWhatIsSeenThroughAPane)
{
    modelsStandAlone = true;
    __VN_Material *wall = paint("wall", 1, 1, 1);
    addColours(wall, "tiles", VN_T2D_XY);
    // The pane is 2 thick, from z = 0 to z = 2, so its back lies on the wall when the gap is 0.
    addPrism("pane", addGlass("glass", 1.5f), 5, {{2, -5}, {0, -5}, {0, 5}, {2, 5}});
    VN_defaultControl.rtdepth = 2;
    camera.fov = 0.6f;
    for (const float gap : {4.0f, 0.0f}) {
        addSquare("wall", wall, 4, -gap);
        for (const VN_Vector eye : {VN_Vector{0, 0, 10}, VN_Vector{6, 2, 8}}) {
            camera.position = eye;
            expectEverywhere(
                render(),
                [&](const Sight &sight) -> Colour {
                    // A ray has the same direction before and behind the pane. Inside, its part along the pane is
                    // divided by the index.
                    const VN_Dvector in = *sight.intersect({0, 0, 2}, {0, 0, 1}), &d = sight.along;
                    // The part along the pane is divided by 1.5, and depth is what remains for a
                    // length of 1. For d = {0.6, 0, -0.8}, x is 0.4 and depth about 0.917. The ray
                    // moves aside by 0.87 within the pane instead of 1.5 without glass.
                    const double x = d.x / 1.5, y = d.y / 1.5, depth = sqrt(1 - x * x - y * y);
                    const VN_Dvector out = in + VN_Dvector{x, y, -depth} * (2 / depth),
                                     seen = out + d * (gap / -d.z);
                    if (std::max(fabs(seen.x), fabs(seen.y)) > 3.9 || std::max(fabs(in.x), fabs(out.x)) > 4.9)
                        return std::nullopt;
                    return colourAt((seen.x + 4) / 8, (4 - seen.y) / 8);
                },
                "from " + std::to_string(eye.x) + ", gap " + std::to_string(gap));
        }
        // The last model added is the wall. It must go before the next one is put at another
        // distance.
        hide(models.back());
    }
}

// A ray that has passed the puddle must still find the road in the same plane instead of going on
// to the green earth below it. The rim of the puddle changes nothing, so no pixel is left out.
TEST_F(TracedPictures, ShowTheRoadThroughAPuddleOnIt)
{
    addSquare("earth", paint("green", 0, 1, 0), 9, -1);
    addSquare("road", paint("red", 1, 0, 0), 9, 0);
    addSquare("puddle", addGlass("water", 1.33f), 3, 0);
    expectEverywhere(render(), [](const Sight &) -> Colour { return VN_Dvector{1, 0, 0}; });
}

// The result must be the same whether the lamp lights all models or all except some others.
TEST_F(TracedPictures, CastTheShadowOfEachSheetInOnePlace)
{
    __VN_Material *red = paint("red", 1, 0, 0), *blue = paint("blue", 0, 0, 1);
    red->transp = blue->transp = 0.6f;
    addSurface("floor", addMaterial("paper"), {{-9, -3, 9}, {9, -3, 9}, {9, -3, -9}, {-9, -3, -9}},
               {{0, 1, 2, 3}});
    addSquare("large", red, 3, 0);
    addSquare("small", blue, 2, 0);
    light *lamp = addLight(VN_LIGHT_POINT, {0, 4, 8});
    lamp->shadowType = VN_SHADOW_TRACED;
    camera.position = {0, 6, -12};
    // A copy, as it is compared after the next call of render().
    const VN_Picture all = render();
    lamp->selective = 1;
    // The lamp now lights all models except chosen ones, and none is chosen here. The picture must
    // therefore stay the same.
    lamp->include = 0;
    const VN_Picture &chosen = render();
    int colours = 0, others = 0;
    for (int i = 0; i < all.width * all.height; ++i) {
        // Red and blue differ where a coloured sheet or its shadow is seen, which makes sure that
        // there is something to compare.
        colours += all.red[i] != all.blue[i];
        others += all.red[i] != chosen.red[i] || all.blue[i] != chosen.blue[i];
    }
    EXPECT_LT(100, colours);
    EXPECT_EQ(0, others);
}

// Their order is hard to find, but each sheet must be passed exactly once.
TEST_F(TracedPictures, PassThroughSheetsOfNearlyOneSizeInOnePlace)
{
    __VN_Material *film = addGlass("film", 1.33f);
    film->diffuse = film->ambient = {1, 0, 0, 0};
    film->transp = 0.5f;
    VN_defaultControl.rtdepth = 32;
    addSquare("wall", paint("green", 0, 1, 0), 9, 0);
    for (const float half : {8.0f, 8.032f, 8.064f})
        addSquare(("film" + std::to_string(half)).c_str(), film, half, 0);
    // Each of the three films lets half of the light through: 0.5 x 0.5 x 0.5 = 0.125 of the green
    // wall remains, and the films add 0.875 of red. Passing one film twice would leave 0.0625,
    // leaving one out 0.25.
    expectEverywhere(render(), [](const Sight &) -> Colour { return VN_Dvector{0.875, 0.125, 0}; });
}

// Light meets the long side of a prism at 45 degrees: dense glass reflects it down, thin glass lets it out.
TEST_F(TracedPictures, ReflectWhereLightCannotLeave)
{
    modelsStandAlone = true;
    addSquare("wall", paint("red", 1, 0, 0), 20, -9);
    addSurface("floor", paint("green", 0, 1, 0), {{-20, -5, 20}, {20, -5, 20}, {20, -5, -20}, {-20, -5, -20}},
               {{0, 1, 2, 3}});
    VN_defaultControl.rtdepth = 4;
    // Light is reflected completely beyond the angle whose sine is 1 / index: about 38.7 degrees
    // for 1.6 and 56.4 degrees for 1.2. The 45 degrees here lie between them.
    for (const auto &[index, turned] : {std::pair(1.6f, true), std::pair(1.2f, false)}) {
        // The upright side faces the camera. The long side runs from the lower back edge to the
        // upper front edge and turns the view straight down to the green floor.
        addPrism("prism", addGlass("glass", index), 1, {{1, -1}, {-1, -1}, {1, 1}});
        const std::vector<int> middle = at(render(), 32, 32);
        EXPECT_EQ(turned ? 0 : 255, middle[0]) << index;
        EXPECT_EQ(turned ? 255 : 0, middle[1]) << index;
        hide(models.back());
    }
}

// Glass splits each ray into two, which would be billions here: rays that contribute almost nothing must not be
// followed.
TEST_F(TracedPictures, DontFollowRaysThatNobodySees)
{
    __VN_Material *glass = addGlass("glass", 1.3f);
    glass->transp = 0.8f;
    glass->reflect = 0.4f;
    addSphere("ball", glass, {0, 0, 0}, 2);
    addSquare("wall", paint("red", 1, 0, 0), 20, -9);
    std::vector<uint8_t> shallow;
    // If each ray becomes two at each step, depth 10 means up to 1024 paths, but depth 32 more
    // than 4 billion.
    for (const int depth : {10, 32}) {
        VN_defaultControl.rtdepth = int16_t(depth);
        const VN_Picture &shown = render();
        const std::vector<uint8_t> reds(shown.red, shown.red + 64 * 64);
        int different = 0;
        // In the first round, shallow is still empty and nothing is compared. The second round may
        // differ by up to 2 of 255, for what the rays left out would have added.
        for (size_t i = 0; i < shallow.size(); ++i)
            different += abs(shallow[i] - reds[i]) > 2;
        EXPECT_EQ(0, different);
        shallow = reds;
    }
}

// ---- Transparent sheets in front of each other. They are even, so no pixel may count a sheet twice or leave it out.

TEST_F(TracedPictures, LayCoveringColoursOverEachOther)
{
    const VN_Dvector colours[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    const double clear[] = {0.5, 0.25, 0.6};
    VN_Dvector expected = {0, 0, 0};
    for (int i = 0; i < 3; ++i) { // the last one is in front
        const VN_Dvector &c = colours[i];
        const std::string name = "film" + std::to_string(i);
        __VN_Material *film = paint(name.c_str(), float(c.x), float(c.y), float(c.z));
        film->transp = float(clear[i]);
        addSquare(name.c_str(), film, 20, float(i));
        // Each film keeps clear[i] of what is behind it and adds its own colour for the rest. From
        // black this gives {0.5, 0, 0}, then {0.125, 0.75, 0} and at last {0.075, 0.45, 0.4}.
        expected = expected * clear[i] + c * (1 - clear[i]);
    }
    for (const int adaptive : {0, 1})
        for (const int size : {63, 64}) {
            VN_defaultControl.antalias = int16_t(adaptive);
            VN_defaultControl.xres = VN_defaultControl.yres = int16_t(size);
            expectEverywhere(
                render(), [&](const Sight &) -> Colour { return expected; },
                std::to_string(size) + " pixels, adaptive " + std::to_string(adaptive), 1);
        }
}

// Such as a drink in its glass. Two panes side by side must count as one, also where rays hit the edge between them.
TEST_F(TracedPictures, LayCoveringColoursOverEachOtherInOnePlace)
{
    __VN_Material *red = paint("red", 1, 0, 0), *blue = paint("blue", 0, 0, 1);
    red->transp = blue->transp = 0.5f;
    addSquare("wall", paint("green", 0, 1, 0), 20, -1);
    addSquare("large", blue, 9, 0);
    // Two triangles share the diagonal of a square as large as the blue one.
    addSurface("lower", red, {{-9, -9, 0}, {9, -9, 0}, {9, 9, 0}}, {{0, 1, 2}});
    addSurface("upper", red, {{-9, -9, 0}, {9, 9, 0}, {-9, 9, 0}}, {{0, 1, 2}});
    for (const int size : {63, 64}) {
        VN_defaultControl.xres = VN_defaultControl.yres = int16_t(size);
        expectEverywhere(
            render(),
            [](const Sight &) -> Colour {
                // Blue halves the green of the wall, and red in front halves both: {0.5, 0.25,
                // 0.25}. On the diagonal, red counted twice would give {0.75, 0.125, 0.125}, and
                // red left out {0, 0.5, 0.5}.
                return VN_Dvector{0.5, 0.25, 0.25};
            },
            std::to_string(size), 1);
    }
}

// ---- The air

TEST_F(TracedPictures, FadeWithTheDistance)
{
    addSurface("floor", paint("red", 1, 0, 0), {{-50, -1, 9}, {50, -1, 9}, {50, -1, -90}, {-50, -1, -90}},
               {{0, 1, 2, 3}});
    VN_Fade &fade = VN_defaultControl.fade;
    fade.fadactiv = 1;
    fade.fdstrt = 5;
    fade.fdstop = 45;
    fade.fdred = 0.2f, fade.fdgreen = 0.4f, fade.fdblue = 0.6f;
    const VN_Dvector far = {0.2, 0.4, 0.6};
    expectEverywhere(render(), [&](const Sight &sight) -> Colour {
        const std::optional<VN_Dvector> point = sight.intersect({0, -1, 0}, {0, 1, 0});
        // Beside the floor there is nothing at any distance, so the colour of the air is expected
        // undiluted.
        if (!point || point->z < -90)
            return far;
        // The fade begins at 5 and is complete at 45, hence the 40. At a distance of 25 the
        // fraction is 0.5 and the red floor becomes {0.6, 0.2, 0.3}.
        const double fraction = std::clamp((length(*point - sight.from) - 5) / 40, 0.0, 1.0);
        return VN_Dvector{1, 0, 0} * (1 - fraction) + far * fraction;
    });
}

// In the middle of a very thick layer the fog is even: it takes density x length / 10 of the colour.
TEST_F(TracedPictures, SinkIntoFog)
{
    addSurface("floor", paint("red", 1, 0, 0), {{-50, -1, 9}, {50, -1, 9}, {50, -1, -90}, {-50, -1, -90}},
               {{0, 1, 2, 3}});
    VN_Fog &fog = VN_defaultControl.fog;
    fog.fogactiv = 1;
    fog.fodens = 0.3f;
    fog.fostrt = 8;
    // The layer reaches from -100000 to 100000, so the floor and the camera are far from both of
    // its borders.
    fog.fobase = -100000;
    fog.fothick = 200000;
    fog.fored = fog.fogreen = fog.foblue = 0.5f;
    expectEverywhere(render(), [&](const Sight &sight) -> Colour {
        const std::optional<VN_Dvector> point = sight.intersect({0, -1, 0}, {0, 1, 0});
        // Unlike the fade above, the fog leaves the empty background black.
        if (!point || point->z < -90)
            return VN_Dvector{0, 0, 0};
        // The fog begins 8 from the camera. At a distance of 28 it takes 0.3 x 20 / 10 = 0.6 of
        // the colour, which gives {0.7, 0.3, 0.3} with the grey of 0.5. From about 41 on, only
        // grey is left.
        const double fraction = std::clamp(0.3 * (length(*point - sight.from) - 8) / 10, 0.0, 1.0);
        return VN_Dvector{1 - fraction / 2, fraction / 2, fraction / 2};
    });
}
