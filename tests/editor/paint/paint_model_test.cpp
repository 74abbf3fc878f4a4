// The 3D view of the paint tool: what is painted in it must be at the same place in a render.

#include <algorithm>

#include "core/dialog/items.h"
#include "core/geometry/primitive.h"
#include "core/model/transform.h"
#include "core/system/vector_operators.h"
#include "dialogs/texture_paint.h"
#include "editor/paint/dialog.h"
#include "editor/paint/model_view/parts.h"
#include "editor/paint/picture_view.h"
#include "editor/paint/strokes.h"
#include "editor/ui/keymode.h"
#include "platform/gl/gl_test.h"
#include "samples/shapes.h"
#include "tests/render/worked_out.h"

// Sets up a window, a paint session and its 3D view, so that tests can paint on a model and
// compare the view with a render. A test makes a model with the texture "leaf", calls open, plays
// the pointer with press and then calls a function of the tool, which finds its data through the
// globals vn_paintSession and vn_modelView. The same camera serves the render and the view,
// otherwise their pixels could not be compared. close may be called early to open another model,
// and TearDown calls it again.
class PaintedModel : public WorkedOut
{
  protected:
    // Width and height of the 3D view in pixels, which the code uses for renders as well.
    static constexpr int SIDE = 64;

    void SetUp() override
    {
        WorkedOut::SetUp();
        modelsStandAlone = true; // pictures are projected onto the points of the model itself
        gl::resetAll();
        gl::noborder();
        // The position must be asked for before winopen, as it applies to the next window. Its
        // origin, 100, is part of the offsets in press.
        gl::prefposition(100, 299, 100, 299);
        gl::winopen("dialog");
        // The file has the same pixels as the clip made by open, so a render and the tool start
        // from the same picture.
        writeColours("leaf", 16, 8, colourOf);
        VN_defaultControl.dobkcull = 0; // surfaces are painted from both sides
    }
    void TearDown() override
    {
        close();
        gl::resetAll();
        WorkedOut::TearDown();
    }

    // Returns a different colour for each pixel; rows from the top.
    static std::array<int, 3> colourOf(int x, int y) { return {16 * x + 8, 32 * y + 16, 77}; }

    // Opens a session for a model, with the clip of its only texture.
    void open(__VN_Model *model, __VN_LclMap *texture, bool isGlobal = false)
    {
        session.emplace();
        session->element = vn_elementOf(model);
        session->model = model;
        vn_PaintClip &clip = session->clips.emplace_back();
        clip.texture = texture;
        clip.isGlobal = isGlobal;
        // A global texture belongs to the model, not to a material, which is marked by -1.
        clip.material = isGlobal ? -1 : 0;
        clip.picture.width = 16;
        clip.picture.height = 8;
        // Rows of a clip start at the bottom while colourOf counts from the top. The first pixel
        // stored is therefore colourOf(0, 7) = {8, 240, 77}, packed as 0xff4df008.
        for (int y = 7; y >= 0; --y)
            for (int x = 0; x < 16; ++x)
                clip.picture.pixels.push_back(packed(colourOf(x, y)));
        session->clip = &clip;
        // The calls below get no session as an argument, so the global must be set before them.
        vn_paintSession = &*session;

        // The limits are left, right, bottom and top, both ends included: 10 to 73 and 20 to 83
        // are 64 pixels each.
        ASSERT_TRUE(vn_3Dopen({10, 9 + SIDE, 20, 19 + SIDE}));
        vn_initCamera();
        vn_3Dmodel();
        vn_paintAllTextures3D();
    }
    void close()
    {
        // The view is released while the session still exists, and the pointer is cleared before
        // the session goes. A second call finds no session and does nothing more.
        if (vn_paintSession)
            vn_3Drelease();
        vn_paintSession = nullptr;
        session.reset();
    }

    // Presses a button and moves along these pixels, counted from the lower left corner of the view.
    static void press(int button, const std::vector<std::pair<int, int>> &path)
    {
        const auto onScreen = [](std::pair<int, int> pixel) {
            // The window starts at 100, 100 on the screen and the view at 10, 20 in it. Pixel (10,
            // 10) of the view is thus (120, 130) on the screen.
            return std::pair(110 + pixel.first, 120 + pixel.second);
        };
        // The pointer is already at the start of the path before the button goes down. The path
        // must have at least one pixel.
        const auto [x, y] = onScreen(path[0]);
        gl::setvaluator(gl::MOUSEX, x, 0, 1279);
        gl::setvaluator(gl::MOUSEY, y, 0, 1023);
        std::vector<gl::Step> steps = {gl::polls(1), gl::press(button)};
        for (const auto &pixel : path) {
            const auto [toX, toY] = onScreen(pixel);
            steps.push_back(gl::pointer(toX, toY));
        }
        gl::play(steps);
        // This query uses up the poll in front of the press, so the function under test finds the
        // button down.
        gl::getbutton(button);
    }

    // Adds a mesh of two adjacent squares, which face +Z.
    __VN_Model *addPair(__VN_Material *material)
    {
        // The squares share points 1 and 4, but each has corners of its own for them, with
        // separate coordinates and colours.
        __VN_Model *pair = addSurface("pair", material,
                                      {{-2, -1, 0}, {0, -1, 0}, {2, -1, 0}, {-2, 1, 0}, {0, 1, 0}, {2, 1, 0}},
                                      {{0, 1, 4, 3}, {1, 2, 5, 4}});
        VN_Mesh &mesh = meshOf(pair);
        for (int i = 0; i < 2; ++i)
            for (int k = 0; k < 4; ++k) {
                // The left square gets u from 0 to 0.5 and the right one from 0.5 to 1, so
                // together they show the picture once.
                mesh.polygons[i].nodes[k].u = 0.5f * float(i + (k == 1 || k == 2));
                mesh.polygons[i].nodes[k].v = float(k > 1);
            }
        return pair;
    }
    static VN_Mesh &meshOf(const __VN_Model *model) { return *static_cast<VN_Mesh *>(model->data[0]); }

    void lookFrom(VN_Vector from)
    {
        // Stores the camera for the render and hands it to the view. The view must be open
        // already, since it is redrawn at once.
        camera.position = from;
        vn_modelView.camera = camera;
        vn_paintElemDraw();
    }

    static uint32_t packed(const std::array<int, 3> &colour)
    {
        // Red is in the lowest byte and alpha is 255. Values above 255 would spill into the next
        // channel.
        return uint32_t(colour[0] | colour[1] << 8 | colour[2] << 16) | 0xff000000;
    }

    // Sets the colour of the left button.
    void setColour(uint32_t colour) const
    {
        vn_Palette &palette = session->clip->colours.palette;
        palette = {};
        palette.entries.resize(2);
        // Takes the channels from the lowest byte upwards: 0xff0000ff gives 255, 0, 0, 255.
        for (int i = 0; i < 4; ++i)
            palette.entries[0].channels[size_t(i)] = uint8_t(colour >> 8 * i);
        // The second entry stays empty and serves as the background, so the other button doesn't
        // paint in the colour under test.
        palette.background = 1;
    }

    // Counts the pixels of the picture that have this colour.
    std::ptrdiff_t count(uint32_t colour) const
    {
        return std::ranges::count(session->clip->picture.pixels, colour);
    }

    // Writes the painted picture into the texture's file and renders.
    const VN_Picture &renderPainted()
    {
        const vn_PaintPicture &painted = session->clip->picture;
        writeColours("leaf", painted.width, painted.height, [&](int x, int y) {
            // Files are written from the top row down, so row 0 of the file is the last row of the
            // clip.
            const uint32_t pixel = painted.at(x, painted.height - 1 - y);
            return std::array{int(pixel & 255), int(pixel >> 8 & 255), int(pixel >> 16 & 255)};
        });
        return render();
    }

    // Replaces the small picture by a large white one.
    void growPicture(int width, int height) const
    {
        vn_PaintPicture &picture = session->clip->picture;
        picture.width = width;
        picture.height = height;
        // The number of pixels must match the new size. As the pixels are white, a stroke in
        // another colour can simply be counted.
        picture.pixels.assign(size_t(width) * size_t(height), 0xffffffff);
    }

    static int difference(uint32_t a, uint32_t b)
    {
        int most = 0;
        // Takes the largest difference in red, green or blue. The loop ends before alpha.
        for (int i = 0; i < 24; i += 8)
            most = std::max(most, std::abs(int(a >> i & 255) - int(b >> i & 255)));
        return most;
    }

    // Compares the view with a render from the same camera, pixel by pixel.
    void expectSameAsRender(const char *what)
    {
        camera.position = {3, 4, 5};
        vn_modelView.camera = camera;
        const VN_Picture &shown = render();
        vn_paintElemDraw();
        const gl::Image view = gl::image(vn_modelView.window);
        int wrong = 0, painted = 0, other = 0;
        std::string first;
        for (int y = 0; y < SIDE; ++y)
            for (int x = 0; x < SIDE; ++x) {
                // Rows of the render count from the top and those of the screen from the bottom,
                // hence the reversed y.
                const vn_PaintHit hit = vn_polygonRayDetect(110 + x, 120 + SIDE - 1 - y);
                const std::vector<int> pixel = at(shown, x, y);
                // The expected colour comes from the hit: the picture's pixel where there is a
                // texture, white where the bare material is hit, and black beside the model.
                const uint32_t rendered = packed({pixel[0], pixel[1], pixel[2]}),
                               picked = hit.texture ? session->clip->picture.at(hit.x, hit.y)
                                        : hit       ? 0xffffffff
                                                    : 0xff000000;
                painted += hit.texture != nullptr;
                // Neighbours in the picture differ by 16 in red or by 32 in green, so a mix with
                // one of them stays below the limit of 40.
                other += difference(rendered, view.at(x, SIDE - 1 - y)) > 40; // renders blend texels
                if (rendered != picked && wrong++ == 0)
                    first = std::to_string(x) + " " + std::to_string(y);
            }
        // At least a tenth of the 4096 pixels must show the picture, or a view without any hit
        // would pass. With 2000 painted pixels, 40 may be picked wrongly and 200 may look
        // otherwise.
        EXPECT_GT(painted, SIDE * SIDE / 10) << what;
        EXPECT_LE(wrong, painted / 50) << what << ", first at " << first; // at edges rounding may decide
        EXPECT_LE(other, painted / 10) << what << " looks otherwise in the view";
    }

    // Can be ended and made anew within a test. vn_paintSession points into it, so it must not be
    // reset elsewhere than in close.
    std::optional<vn_PaintSession> session;
};

TEST_F(PaintedModel, IsHitWhereARenderShowsThePixel)
{
    const struct {
        const char *what;
        VN_T2dMethod method;
        std::function<void(__VN_LclMap &)> change;
    } placements[] = {
        {"plain", VN_T2D_XY, [](__VN_LclMap &) {}},
        {"repeated", VN_T2D_XY, [](__VN_LclMap &t) { t.uRepeat = 3, t.vRepeat = 2, t.uAlternate = 1; }},
        {"cropped", VN_T2D_XY,
         [](__VN_LclMap &t) {
             t.cropOn = 1, t.cropU[0] = 2, t.cropU[1] = 9, t.cropV[0] = 1, t.cropV[1] = 4;
         }},
        {"on a part", VN_T2D_XZ,
         [](__VN_LclMap &t) { t.uScale = 0.5f, t.uOffset = 0.25f, t.vScale = -1, t.vOffset = 1; }},
        {"swapped", VN_T2D_YZ, [](__VN_LclMap &t) { t.uvSwap = 1, t.uRepeat = 3, t.vAlternate = 1; }},
        {"round", VN_T2D_CYLINDRICAL, [](__VN_LclMap &t) { t.uOffset = 0.3f; }},
        {"all round", VN_T2D_SPHERICAL, [](__VN_LclMap &) {}},
    };
    for (const auto &[what, method, change] : placements) {
        __VN_Material *material = paint(what, 1, 1, 1);
        __VN_Model *ball = addSphere("ball", material, {0.5f, 0, 0}, 2, 16);
        __VN_LclMap *texture = addColours(material, "leaf", method);
        // The placement has to be complete before the texture is wrapped and the view is opened
        // with it.
        change(*texture);
        VN_txt2dSetWrap(ball, texture);
        open(ball, texture);
        expectSameAsRender(what);
        close();
        // Hidden, so that the next render shows nothing but the next ball.
        hide(ball);
    }
}

TEST_F(PaintedModel, IsHitOnAllKindsOfSurfaces)
{
    const auto vase = [](double round, double up) {
        // The radius is 1 at the bottom, swells to 1.5 and shrinks to about 0.52 at the top, so
        // the surface never closes to a point. The height goes from -1.5 to 1.5.
        return turned(round, 1 + 0.5 * sin(5 * up), 3 * up - 1.5);
    };
    VN_Mesh *mesh = meshOver(6, 6, true, vase);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k) {
            VN_Node &corner = mesh->polygons[i].nodes[k];
            // Polygons come in rows of six, so i % 6 is the column and i / 6 the row. The last one
            // ends at u = 0.6 and v = 0.9, which keeps the coordinates inside the picture.
            corner.u = 0.1f * float(i % 6 + (k == 1 || k == 2));
            corner.v = 0.15f * float(i / 6 + (k > 1));
        }
    const struct {
        const char *what;
        VN_ModelType type;
        void *geometry;
    } surfaces[] = {{"mesh", VN_MODELTYPE_MESH, mesh},
                    {"patch", VN_MODELTYPE_PATCH, patchRound(12, 8, vase)},
                    {"NURBS", VN_MODELTYPE_NURBS_SURFACE, nurbsRound(12, 9, vase)}};
    for (const auto &[what, type, geometry] : surfaces) {
        __VN_Material *material = paint(what, 1, 1, 1);
        __VN_Model *model = newModel(what);
        VN_modelAddDefinition(model, type, geometry);
        // Unequal factors, one of them a mirroring, with a rotation and a shift: a hit is right
        // only if the whole transformation is taken into account.
        const VN_Vector scaling = {1.2f, 0.9f, -1}, rotation = {0.3f, 1, 0}, position = {0.4f, 0, -0.5f};
        VN_modelSetState(model, &scaling, &rotation, &position);
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // The material is assigned without a question about the projection, as no user is there to
        // answer.
        VN_materialAssociate(model, material, /*force=*/1, /*askProjection=*/0, /*projection=*/0);
        __VN_LclMap *texture = addColours(material, "leaf", VN_T2D_UV);
        open(model, texture);
        expectSameAsRender(what);
        close();
        hide(model);
    }
}

// The sides of a box lie exactly in the border of a flat picture, and its ends in that of a label round it.
TEST_F(PaintedModel, IsHitInTheBorderOfAPicture)
{
    const struct {
        const char *what;
        VN_T2dMethod method;
        float rotation;
    } placements[] = {{"flat", VN_T2D_XY, 0},
                      {"upright label", VN_T2D_CYLINDRICAL, 0},
                      {"label upside down", VN_T2D_CYLINDRICAL, float(M_PI)}};
    for (const auto &[what, method, rotation] : placements) {
        __VN_Material *material = paint(what, 1, 1, 1);
        __VN_Model *box = newModel(what);
        VN_modelAddDefinition(box, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {-1, -1, -1}));
        VN_graflistAddData(list, box, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_materialAssociate(box, material, /*force=*/1, /*askProjection=*/0, /*projection=*/0);
        __VN_LclMap *texture = addColours(material, "leaf", method);
        texture->rot.x = rotation;
        VN_txt2dSetWrap(box, texture);
        open(box, texture);
        expectSameAsRender(what);
        close();
        hide(box);
    }
}

// The view must show the current picture, not that of the file. If there are several textures, it shows the painted
// one.
TEST_F(PaintedModel, ShowsThePictureThatIsPainted)
{
    __VN_Material *material = paint("wall", 1, 1, 1);
    __VN_Model *wall = addSquare("wall", material, 2, 0);
    addColours(material, "leaf", VN_T2D_XY);
    // The texture added second is the painted one. Both name the same file, so only the changed
    // pixels of the clip tell them apart.
    open(wall, addColours(material, "leaf", VN_T2D_XY));
    const auto seen = [] {
        vn_paintElemDraw();
        return gl::image(vn_modelView.window).at(SIDE / 2, SIDE / 2) & 0xffffff;
    };
    camera.position = {0, 0, 5};
    vn_modelView.camera = camera;
    // Two colours are tried in turn, because the first alone would not show whether a later change
    // replaces the picture in the view.
    for (const uint32_t colour : {0x2080c0u, 0x30d010u}) {
        std::ranges::fill(session->clip->picture.pixels, 0xff000000 | colour);
        vn_paintClipTexture3D(*session->clip);
        EXPECT_EQ(colour, seen());
    }
    vn_modelView.look.texture.active = 0; // as if it were chosen in the dialog
    // The view is read without another draw, so this call has to redraw it. With the texture off,
    // the white of the material appears.
    vn_paintShadingDialog();
    EXPECT_EQ(0xffffffu, gl::image(vn_modelView.window).at(SIDE / 2, SIDE / 2) & 0xffffff);
}

TEST_F(PaintedModel, FollowsAStrokeInThePictureIfTheUserWantsIt)
{
    __VN_Material *material = paint("wall", 1, 1, 1);
    __VN_Model *wall = addSquare("wall", material, 2, 0);
    open(wall, addColours(material, "leaf", VN_T2D_XY));
    camera.position = {0, 0, 5};
    vn_modelView.camera = camera;
    for (const bool isWanted : {false, true}) {
        const auto fill = [&](uint32_t colour) { std::ranges::fill(session->clip->picture.pixels, colour); };
        fill(0xffffffff);
        vn_paintClipTexture3D(*session->clip);
        vn_paintElemDraw();
        session->updatesModel = isWanted;
        // Stays 0 if no dab is made, which matches neither expected colour.
        uint32_t seen = 0; // at the last dab
        press(gl::LEFTMOUSE, {{10, 10}, {40, 40}});
        vn_paintStroke({}, [&](int, int) {
            // Each dab reads the view before it changes the picture, so it sees what the dab
            // before has left. With updates the last one finds the new colour, without them still
            // white.
            seen = gl::image(vn_modelView.window).at(SIDE / 2, SIDE / 2) & 0xffffff;
            fill(0xff2080c0);
        });
        EXPECT_EQ(isWanted ? 0x2080c0u : 0xffffffu, seen);
    }
}

TEST_F(PaintedModel, IsOrbitedAndZoomed)
{
    __VN_Material *material = paint("wall", 1, 1, 1);
    open(addSquare("wall", material, 2, 0), addColours(material, "leaf", VN_T2D_XY));
    // A reference, which follows the camera of the view, while start is a copy of it from before
    // the drags.
    const VN_Camera &eye = vn_modelView.camera;
    const VN_Camera start = eye;
    session->heldMode = VN_KEYMODE_ORBIT;
    press(gl::MIDDLEMOUSE, {{10, 10}, {10, 60}});
    vn_paintCameraManip();
    EXPECT_NE(start.position.y, eye.position.y);
    // An orbit moves the eye round the point of interest: its height changes, the distance and the
    // angle of view do not.
    EXPECT_NEAR(length(start.position - start.interest), length(eye.position - eye.interest), 1e-3);
    EXPECT_EQ(start.fov, eye.fov);

    const VN_Vector place = eye.position;
    session->heldMode = VN_KEYMODE_ZOOM;
    press(gl::RIGHTMOUSE, {{10, 10}, {10, 60}});
    vn_paintCameraManip();
    EXPECT_EQ(place.y, eye.position.y);
    // The zoom works through the angle of view and leaves the eye where it is.
    EXPECT_NE(start.fov, eye.fov);
}

// ---- Strokes

TEST_F(PaintedModel, AStrokeIsWhereARenderShowsIt)
{
    constexpr uint32_t RED = 0xff0000ff;
    __VN_Material *material = paint("ball", 1, 1, 1);
    __VN_Model *ball = addSphere("ball", material, {}, 2, 32);
    __VN_LclMap *texture = addColours(material, "leaf", VN_T2D_SPHERICAL);
    texture->uOffset = 0.2f;
    VN_txt2dSetWrap(ball, texture);
    open(ball, texture);
    // The 16 by 8 pixels of the clip would be too coarse for a narrow stroke.
    growPicture(256, 128);
    setColour(RED);
    session->radius = 3;

    // The ends of the picture meet on the +X side, and the stroke crosses this seam.
    lookFrom({6, 1, 1});
    press(gl::LEFTMOUSE, {{18, 32}, {46, 32}});
    vn_paint3DStroke();
    const ptrdiff_t painted = count(RED);
    EXPECT_GT(painted, 100);
    // A stroke across the full width, 7 pixels high, would be 1792 pixels. Half of that, 896, is
    // the limit, which is exceeded if the seam is bridged the long way round.
    EXPECT_LT(painted, 256 * 7 / 2) << "and not across the whole picture";

    const VN_Picture &shown = renderPainted();
    const auto isRed = [&](int x, int y) {
        return at(shown, x, SIDE - 1 - y) == std::vector{255, 0, 0, 255};
    };
    for (int x = 18; x <= 46; ++x)
        EXPECT_TRUE(isRed(x, 32)) << x;
    // One point beyond each end of the stroke and one 8 pixels above and below it must keep the
    // white.
    for (const auto &[x, y] : {std::pair(12, 32), {52, 32}, {32, 40}, {32, 24}})
        EXPECT_FALSE(isRed(x, y)) << x << " " << y;

    // One undo takes back the whole stroke, on both sides of the seam.
    VN_gamesUndo(&session->clip->history);
    EXPECT_EQ(256 * 128, count(0xffffffff));
}

// ---- Flags, tags and commands for them

class PaintedPair : public PaintedModel
{
  protected:
    void SetUp() override
    {
        PaintedModel::SetUp();
        __VN_Material *material = paint("pair", 1, 1, 1);
        pair = addPair(material);
        open(pair, addColours(material, "leaf", VN_T2D_UV));
        // Looks straight at the pair, whose common side is then in the middle of the view.
        lookFrom({0, 0, 6});
    }

    // Returns "s" for selected, "h" for highlighted, and the number of tagged vertices.
    static std::string flags()
    {
        // One word for each polygon: "s1 " is selected with one tagged vertex, "0 " has no flag
        // and no tag.
        std::string text;
        for (const vn_ViewPoly &polygon : vn_viewpolys)
            text += (polygon.isSelected ? "s" : "") + std::string(polygon.isHighlighted ? "h" : "") +
                    std::to_string(std::ranges::count(polygon.vertices, true, &vn_ViewVertex::isTagged)) +
                    " ";
        return text;
    }

    // Returns the texture coordinates of the polygon's corners, as stored in the mesh.
    std::string cornersOf(int polygon) const
    {
        std::string text;
        const VN_Polygon &corners = meshOf(pair).polygons[polygon];
        for (int i = 0; i < corners.nbNodes; ++i)
            text += std::to_string(lroundf(100 * corners.nodes[i].u)) + "," +
                    std::to_string(lroundf(100 * corners.nodes[i].v)) + " ";
        return text;
    }

    // Ten pixels to either side of the common side, so each lies well inside one polygon.
    static constexpr std::pair<int, int> LEFT = {22, 32}, RIGHT = {42, 32};
    __VN_Model *pair = nullptr;
};

TEST_F(PaintedPair, PolygonsAreFlaggedWhereThePointerPasses)
{
    VN_UndoList &history = session->modelHistory;
    press(gl::LEFTMOUSE, {LEFT, RIGHT});
    vn_paint3DPolygonFlags(gl::LEFTMOUSE, VN_PAINT_SELECT);
    EXPECT_EQ("s0 s0 ", flags());
    press(gl::RIGHTMOUSE, {LEFT, {23, 33}, {24, 32}});
    // The left button selects and the right one turns the flag round. A polygon is turned once in
    // each stroke, so three pixels on the same one don't cancel each other.
    vn_paint3DPolygonFlags(gl::RIGHTMOUSE, VN_PAINT_SELECT);
    EXPECT_EQ("0 s0 ", flags()) << "turned round once, though the pointer moved on it";
    // The middle button clears the flag. This polygon isn't selected any more, so no step may be
    // stored, and the undo must take back the stroke of the right button.
    press(gl::MIDDLEMOUSE, {LEFT});
    vn_paint3DPolygonFlags(gl::MIDDLEMOUSE, VN_PAINT_SELECT);
    VN_gamesUndo(&history);
    EXPECT_EQ("s0 s0 ", flags()) << "what changed nothing is no step";

    vn_paintElemDraw();
    const gl::Image view = gl::image(vn_modelView.window);
    const auto isOutlined = [&](int x, int y) { return (view.at(x, y) & 0xffffff) == 0xff; };
    // The common side falls between columns 31 and 32, so rounding decides which of them is drawn.
    EXPECT_TRUE(isOutlined(32, 30) || isOutlined(31, 30)) << "the side of both";

    press(gl::LEFTMOUSE, {{33, 40}}); // near the upper corner of both polygons
    vn_paint3DVertexTags(gl::LEFTMOUSE);
    // The common corner is a vertex of each polygon, and a tag must reach both.
    EXPECT_EQ("s1 s1 ", flags());
    vn_paintFlagClipPolygons(gl::MIDDLEMOUSE);
    EXPECT_EQ("h1 h1 ", flags());
    // The first undo returns the flags, the second the tags.
    VN_gamesUndo(&history);
    VN_gamesUndo(&history);
    EXPECT_EQ("s0 s0 ", flags());
}

TEST_F(PaintedPair, CornersTurnAndAreCopied)
{
    session->pastesCoordinates = true;
    vn_viewpolys[0].isSelected = true;
    const std::string start = cornersOf(0), other = cornersOf(1);
    ASSERT_EQ("0,0 50,0 50,100 0,100 ", start);
    // Each corner takes the coordinates of the next one with the left button, and of the one
    // before with the middle button.
    vn_paintPolygonAttribRotate(gl::LEFTMOUSE);
    EXPECT_EQ("50,0 50,100 0,100 0,0 ", cornersOf(0));
    vn_paintPolygonAttribRotate(gl::MIDDLEMOUSE);
    EXPECT_EQ(start, cornersOf(0));
    vn_paintPolygonAttribMirror(gl::LEFTMOUSE);
    // Corners 0 and 1 exchange their coordinates, as do 2 and 3, so doing it twice changes
    // nothing.
    EXPECT_EQ("50,0 0,0 0,100 50,100 ", cornersOf(0));
    vn_paintPolygonAttribMirror(gl::LEFTMOUSE);
    EXPECT_EQ(start, cornersOf(0));

    session->dialog = VN_dialogGet(dialogs::texture_paint::DIALOG);
    session->showsModel = true;
    const auto isGrey = [this] {
        // The flags were set directly in vn_viewpolys, so what is derived from them must be built
        // again before the items are updated.
        vn_paintTaggedBuild();
        vn_paintGhostItems();
        return vn_dialogItem(session->dialog, dialogs::texture_paint::COPY)->state != 0;
    };
    EXPECT_FALSE(isGrey());
    vn_viewpolys[1].isSelected = true;
    EXPECT_TRUE(isGrey()) << "of which one?";
    vn_viewpolys[1].isSelected = false;
    session->dialog = nullptr;

    vn_paintPolygonAttribCopy();
    vn_viewpolys[0].isSelected = false;
    vn_viewpolys[1].isSelected = true;
    vn_paintPolygonAttribPaste(/*coordinates=*/true, /*colours=*/false);
    EXPECT_EQ(start, cornersOf(1));
    // Coordinates are undone in the history of the clip; colours of vertices are in that of the
    // model.
    VN_gamesUndo(&session->clip->history);
    EXPECT_EQ(other, cornersOf(1));

    // Releasing the view also drops what was copied.
    vn_3Drelease();
    EXPECT_FALSE(vn_paintPolygonAttribCanPaste(/*coordinates=*/true, /*colours=*/true))
        << "into another model, with other materials";
}

// Texture coordinates must move in the picture like the pointer.
TEST_F(PaintedPair, HandlesMoveTogether)
{
    vn_viewpolys[0].isSelected = true;
    vn_paintView = {.zoom = 4, .panX = 0, .panY = 0}; // 64 x 32 pixels on the screen
    const auto onPicture = [](std::pair<int, int> from, std::pair<int, int> to) {
        // press adds the offset of the 3D view, so it is subtracted here to get plain screen
        // positions for the picture.
        press(gl::LEFTMOUSE, {{from.first - 110, from.second - 120}, {to.first - 110, to.second - 120}});
    };
    session->centre[0] = 0;
    // At zoom 4, u = 0.5 is at x = 32, and the corners are at y = 0 and 32. The frame encloses
    // both, and the middle between them is (0.5, 0.5).
    onPicture({28, 0}, {36, 34}); // round the corners on the right
    vn_paintTagHandles();
    EXPECT_EQ(0.5f, session->centre[0]) << "they turn about their middle";
    EXPECT_EQ(0.5f, session->centre[1]);
    const auto drag = [&](vn_PaintTool tool, std::pair<int, int> from, std::pair<int, int> to) {
        session->tool = tool;
        onPicture(from, to);
        vn_paintTransformHandles();
        return cornersOf(0);
    };
    // The drag by 16 and 8 pixels is a quarter of 64 and of 32, so the two tagged corners move by
    // 0.25 in u and v.
    EXPECT_EQ("0,0 75,25 75,125 0,100 ", drag(VN_PAINT_TRANSLATE, {10, 10}, {26, 18}));
    VN_gamesUndo(&session->clip->history);
    session->centre[0] = 0.1f;
    session->centre[1] = 0;
    // The drag by 32 of 64 pixels enlarges by 1.5: 0.1 + 0.4 * 1.5 = 0.7. There is no movement
    // upwards, so v stays.
    EXPECT_EQ("0,0 70,0 70,100 0,100 ", drag(VN_PAINT_SCALE, {10, 10}, {42, 10}));
    VN_gamesUndo(&session->clip->history);
    session->centre[0] = 0;
    EXPECT_EQ("0,0 50,0 50,100 0,100 ", cornersOf(0));

    // Turned by 90 degrees in the picture, which is twice as wide as high
    EXPECT_EQ("0,0 0,100 -50,100 0,100 ", drag(VN_PAINT_ROTATE, {900, 0}, {0, 900}));
}

TEST_F(PaintedPair, VerticesTakeTheColour)
{
    constexpr uint32_t GREEN = 0xff00ff00;
    const __VN_Material &material = *pair->mtrl[0];
    const uint32_t former = meshOf(pair).polygons[0].nodes[0].color;
    // Writes one letter for each corner, four for each polygon: g for green, - for the colour from
    // before.
    const auto colours = [&] {
        std::string text;
        for (int i = 0; i < 2; ++i)
            for (int k = 0; k < 4; ++k) {
                const uint32_t colour = meshOf(pair).polygons[i].nodes[k].color;
                text += (colour & 0xffffff) == 0x00ff00 ? "g"
                        : colour == former              ? "-"
                                                        : "d"; // d: that of the material
            }
        return text;
    };
    setColour(GREEN);
    press(gl::LEFTMOUSE, {{33, 40}}); // near the upper corner of both polygons
    vn_paintVertexBrush();
    // The common point is corner 2 of the left polygon and corner 3 of the right one. The others
    // get the material's colour, since the first painting switches the material to colours of
    // vertices.
    EXPECT_EQ("ddgddddg", colours());
    EXPECT_EQ(VN_SHADING_VERTEX_COLOUR, material.shadingModel);

    session->pastesColours = vn_viewpolys[0].isSelected = true;
    vn_paintPolygonAttribRotate(gl::LEFTMOUSE);
    EXPECT_EQ("dgdddddg", colours());
    vn_paintPolygonAttribCopy();
    vn_viewpolys[1].isSelected = true;
    vn_paintPolygonAttribPaste(/*coordinates=*/false, /*colours=*/true);
    EXPECT_EQ("dgdddgdd", colours());
    for (vn_ViewPoly &polygon : vn_viewpolys)
        polygon.isSelected = false;
    // Takes back the paste and the rotation; copying is no step. The third undo then removes the
    // brush together with the changed shading.
    VN_gamesUndo(&session->modelHistory);
    VN_gamesUndo(&session->modelHistory);
    EXPECT_EQ("ddgddddg", colours());
    VN_gamesUndo(&session->modelHistory);
    EXPECT_EQ("--------", colours());
    EXPECT_EQ(VN_SHADING_CONSTANT, material.shadingModel);

    // As a preview, the colour is put on the tagged vertices.
    vn_viewpolys[0].vertices[0].isTagged = true;
    vn_paintTaggedBuild();
    // Colours the tagged vertex at once, but only for show until it is applied.
    vn_paintVertexPreviewOn();
    EXPECT_EQ("gddddddd", colours());
    session->previewsVertices = session->pastesColours = vn_viewpolys[0].isSelected = true;
    vn_paintPolygonAttribRotate(gl::LEFTMOUSE);
    EXPECT_EQ("gddddddd", colours()) << "the preview would take it back";
    session->previewsVertices = false;
    // Must come before the preview is switched off, which would otherwise restore the former
    // colour.
    vn_paintVertexPreviewApply();
    vn_paintVertexPreviewOff();
    EXPECT_EQ("gddddddd", colours()) << "kept";
    VN_gamesUndo(&session->modelHistory);
    EXPECT_EQ("--------", colours());
    EXPECT_EQ(VN_SHADING_CONSTANT, material.shadingModel);
}

// ---- A mesh without materials

TEST_F(PaintedModel, BareMeshesKeepAMaterialOnceTheyArePainted)
{
    const auto materialNameOf = [](const __VN_Model *model) {
        return model->nbMtrl > 0 ? model->mtrl[0]->name : "nothing";
    };
    for (const bool isPainted : {false, true}) {
        __VN_Material *red = paint("red", 1, 0, 0);
        __VN_Model *father = addSquare("father", red, 1, 0);
        const std::vector<VN_Vector> corners = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}};
        // The son has no material either and looks like its father, so a material that stays on
        // the bare mesh would change it, too.
        __VN_Model *bare = addSurface("bare", nullptr, corners, {{0, 1, 2}}, father),
                   *son = addSurface("son", nullptr, corners, {{0, 1, 2}}, bare);
        vn_PaintSession bareSession;
        bareSession.model = bare;
        bareSession.element = vn_elementOf(bare);
        vn_paintSession = &bareSession;
        const int before = dict->chapters[chapter(VN_CHAP_MATERIALS)].nbElems;
        // Gives the mesh a material for the time of the painting, as a copy, so that changes don't
        // reach the father.
        vn_paintTempMaterialMake();
        ASSERT_EQ(1, bare->nbMtrl);
        EXPECT_NE(red, bare->mtrl[0]) << "a copy of its father's";
        vn_3Dmodel();
        // Changing the shading counts as painting. In the other round nothing is changed, and the
        // material must go again even though the caller allows keeping it.
        if (isPainted)
            vn_paintSetShading(/*material=*/0, VN_SHADING_VERTEX_COLOUR);
        vn_paintTempMaterialEnd(/*keeps=*/true);
        vn_3Drelease();
        // The session is local to the loop, so the global must be cleared before the round ends.
        vn_paintSession = nullptr;
        EXPECT_EQ(isPainted ? 1 : 0, bare->nbMtrl);
        // Once the bare mesh keeps a changed copy, the son gets the material it showed before as
        // its own.
        EXPECT_STREQ(isPainted ? "red" : "nothing", materialNameOf(son)) << "it looks as before";
        EXPECT_LE(dict->chapters[chapter(VN_CHAP_MATERIALS)].nbElems, before + 1);
        // The kept material was made by the tool, so it is added to the materials of the test by
        // hand.
        if (bare->nbMtrl > 0)
            materials.push_back(bare->mtrl[0]);
    }
}
