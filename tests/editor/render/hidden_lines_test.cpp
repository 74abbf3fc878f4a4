/*
 * Compares line drawings, from which hidden lines are removed, with shaded pictures of the same
 * scene, and checks the lengths, joints, frames, stops and display of such drawings. The fixture's
 * helpers give neighbouring polygons different colours, so that an edge between them shows as a
 * jump in colour. draw() writes a drawing to a file and reads it back, and expectAsShaded() turns
 * that file into a picture and compares edges in both directions. HiddenLinesOf runs this
 * comparison on a table of scenes, each built by one of its methods. Control settings, the user
 * and the views are global, so tests set them before they draw.
 */
#include <math.h>

#include <map>

#include "core/anim/expression.h"
#include "core/anim/updlist.h"
#include "core/deform/metaball.h"
#include "core/kinematics/algo_type.h"
#include "core/model/instance.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/render/hiddenline.h"
#include "core/render/hiddenline/line_scene.h"
#include "core/render/linefile.h"
#include "core/system/user.h"
#include "editor/render/hidden_lines.h"
#include "editor/ui/canvas.h"
#include "editor/ui/event.h"
#include "platform/gl/gl_test.h"
#include "tests/formula.h"
#include "tests/render/rendered_scene.h"

class HiddenLines : public RenderedScene
{
  protected:
    void SetUp() override
    {
        RenderedScene::SetUp();
        modelsStandAlone = true; // a parent's scaling doesn't decide which edges are smooth
        // The size is a ratio of 1.5, which the expected lengths below rely on. expectNear() also
        // takes the width and height from here to index its pixels.
        VN_defaultControl.xres = 240;
        VN_defaultControl.yres = 160;
    }

    // The file stays on disk after the call, and expectAsShaded() converts that file rather than
    // the returned drawing. Each call replaces the drawing of the call before.
    vn_LineDrawing draw(bool allEdges = false)
    {
        vn_LineDrawing lines;
        EXPECT_EQ(1, VN_hiddenRefresh(path("lines").c_str(), /*display=*/0, /*wait=*/0, allEdges));
        EXPECT_TRUE(vn_linRead(path("lines").c_str(), &lines));
        return lines;
    }

    // Returns the total length in units of half the picture's width.
    static double totalLength(const vn_LineDrawing &lines)
    {
        double sum = 0;
        // Counting from 1 pairs each point with the one before it, so a polyline of a single point
        // adds nothing.
        lines.eachPolyline([&](const VN_Fcoor2D *points, int count) {
            for (int i = 1; i < count; ++i)
                sum += hypot(double(points[i].x - points[i - 1].x), double(points[i].y - points[i - 1].y));
        });
        return sum;
    }

    // The channels repeat after 7, 5 and 3 colours, so a combination comes back only after 105 of
    // them. The first colour, for example, is 2/8, 2/6, 2/4. The counter also keeps the names
    // unique within a test.
    __VN_Material *newColour()
    {
        const int i = ++nbColours;
        return paint(("colour" + std::to_string(i)).c_str(), float(i % 7 + 1) / 8, float(i % 5 + 1) / 6,
                     float(i % 3 + 1) / 4);
    }

    // Gives each polygon a colour of its own.
    void paintEach(__VN_Model *model)
    {
        auto *mesh = static_cast<VN_Mesh *>(model->data[0]);
        // Polygon i refers to the material that was associated i-th, so the model must come here
        // without one. The callers therefore pass no colour to addSurface().
        for (int i = 0; i < mesh->nbPolygons; ++i) {
            VN_materialAssociate(model, newColour(), /*force=*/1, /*askProjection=*/0, /*projection=*/0);
            mesh->polygons[i].material = int16_t(i);
        }
        // The polygons were changed directly, so the mesh has to be told before anything is drawn
        // from it.
        vn_meshChanged(mesh);
    }

    // The bits of a corner's index choose its signs: bit 0 for x, bit 1 for y, bit 2 for z. Corner
    // 5 is thus at +x, -y, +z. Seen from outside, the points of each face run counterclockwise; a
    // negative factor in size mirrors the box and turns that round. The points lie around the
    // origin, so that the box rotates about its own centre before it moves to its place.
    __VN_Model *addBox(const char *name, VN_Vector centre, VN_Vector half, VN_Vector angles,
                       VN_Vector size = {1, 1, 1})
    {
        std::vector<VN_Vector> points;
        for (int i = 0; i < 8; ++i)
            points.push_back({i & 1 ? half.x : -half.x, i & 2 ? half.y : -half.y, i & 4 ? half.z : -half.z});
        __VN_Model *model =
            addSurface(name, nullptr, points,
                       {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}});
        paintEach(model);
        VN_modelSetState(model, &size, &angles, &centre);
        return model;
    }

    // Returns the pixels whose colour differs from that to the left or above.
    static std::vector<bool> colourEdges(const VN_Picture &shown)
    {
        std::vector<bool> result(size_t(shown.width) * size_t(shown.height));
        const auto differ = [&](int a, int b) {
            return shown.red[a] != shown.red[b] || shown.green[a] != shown.green[b] ||
                   shown.blue[a] != shown.blue[b] || shown.alpha[a] != shown.alpha[b];
        };
        // The first row and column have no neighbour above or to the left. They stay false, and
        // expectNear() skips them.
        for (int y = 1; y < shown.height; ++y)
            for (int x = 1; x < shown.width; ++x) {
                const int pixel = y * shown.width + x;
                // The mark lies on the right or lower side of a boundary, so it can be a pixel
                // away from the line there. The reach in expectNear() allows for that.
                result[size_t(pixel)] = differ(pixel, pixel - 1) || differ(pixel, pixel - shown.width);
            }
        return result;
    }

    static std::vector<bool> drawn(const VN_Picture &lines)
    {
        std::vector<bool> result;
        // The lines are white on black, so one channel is enough to tell them from the background.
        for (int i = 0; i < lines.width * lines.height; ++i)
            result.push_back(lines.red[i] != 0);
        return result;
    }

    // Checks that each of some pixels has one of the others within two pixels of it.
    void expectNear(const std::vector<bool> &some, const std::vector<bool> &others, const char *what) const
    {
        // Both vectors must have this size. The margin of reach + 1 keeps the search inside the
        // picture and away from row and column 0, which colourEdges() never marks.
        const int width = VN_defaultControl.xres, height = VN_defaultControl.yres, reach = 2;
        int alone = 0, count = 0;
        for (int y = reach + 1; y < height - reach - 1; ++y)
            for (int x = reach + 1; x < width - reach - 1; ++x) {
                if (!some[size_t(y * width + x)])
                    continue;
                ++count;
                bool isNear = false;
                for (int v = y - reach; v <= y + reach; ++v)
                    for (int u = x - reach; u <= x + reach; ++u)
                        isNear |= others[size_t(v * width + u)];
                // Only the first three lonely pixels are reported one by one, as a missing line
                // would give hundreds of messages. The count goes on for the check below.
                if (!isNear && ++alone <= 3)
                    ADD_FAILURE() << what << " at " << x << ", " << y;
            }
        EXPECT_EQ(0, alone) << what;
        // Without a minimum, an empty picture would pass, since it has no pixel that could be
        // alone.
        EXPECT_GT(count, 100) << what;
    }

    void expectAsShaded()
    {
        // The picture is rendered before the drawing is made, and both use the same scene and
        // settings. Its width and ratio are passed on, so that the pixels of the two pictures
        // correspond.
        const VN_Picture &shaded = render();
        draw();
        const std::string input = path("lines"), output = path("lines.pic"),
                          width = std::to_string(shaded.width),
                          ratio = std::to_string(double(shaded.height) / shaded.width);
        // White lines (-f) on a black, transparent background (-b)
        const char *arguments[] = {"",   input.c_str(), output.c_str(), width.c_str(), "-b", "0", "0",
                                   "0",  "0",           "-f",           "1",           "1",  "1", "1",
                                   "-p", ratio.c_str()};
        ASSERT_EQ(0, lintopic(std::size(arguments), arguments));
        VN_Picture lines = {};
        ASSERT_EQ(1, VN_pictureRead(output.c_str(), &lines));
        // Each direction finds what the other can't: the first a missing line, the second a
        // superfluous one.
        expectNear(colourEdges(shaded), drawn(lines), "an edge without a line");
        expectNear(drawn(lines), colourEdges(shaded), "a line without an edge");
        VN_pictureDispose(&lines);
    }

    int nbColours = 0;
};

// For objects in front of each other and for objects that intersect
TEST_F(HiddenLines, AreWhereShadedPicturesHaveEdges)
{
    // The fixed seed gives the same sequence of numbers in each run, so a failure can be repeated.
    uint32_t seed = 5;
    const auto random = [&seed](float low, float high) {
        // Unsigned arithmetic wraps around here, as it should. The upper 24 bits fit into a float
        // exactly and become a fraction from 0 to below 1.
        seed = seed * 1664525 + 1013904223;
        return low + (high - low) * float(seed >> 8) / float(1 << 24);
    };
    // The bodies accumulate, so the scene is checked with one body, then with two, up to nine.
    // Numbers 2, 5 and 8 are spheres, each made with a larger last argument: 16, 28 and 40. Boxes
    // with odd numbers are mirrored in x, which reverses the order of their points.
    for (int i = 0; i < 9; ++i) {
        const std::string name = "body" + std::to_string(i);
        const VN_Vector position = {random(-3, 3), random(-2, 2), random(-3, 3)};
        if (i % 3 == 2)
            addSphere(name.c_str(), newColour(), position, random(0.5f, 2), 8 + 4 * i);
        else
            addBox(name.c_str(), position, {random(0.3f, 2), random(0.3f, 1), random(0.3f, 1)},
                   {random(0, 3), random(0, 3), random(0, 3)}, {i % 2 ? -1.0f : 1.0f, 1, 1});
        SCOPED_TRACE(i);
        expectAsShaded();
    }
}

// Pictures leave out the last point of each polyline.
TEST_F(HiddenLines, HaveNoGapsWhereTheyMeet)
{
    addSphere("ball", newColour(), {-1.5f, 0, 0}, 1, 40);
    addBox("box", {1.5f, 0, 0}, {0.8f, 0.7f, 0.6f}, {0.4f, 0.6f, 0.1f});
    for (const bool allEdges : {false, true}) {
        std::map<std::pair<long, long>, std::pair<int, int>> points; // how often they are drawn, and left out
        draw(allEdges).eachPolyline([&](const VN_Fcoor2D *polyline, int count) {
            for (int i = 0; i < count; ++i) {
                // Positions are rounded to 1e-4, so that ends which differ only by rounding count
                // as one place.
                auto &[drawn, leftOut] = points[{lround(polyline[i].x * 1e4), lround(polyline[i].y * 1e4)}];
                ++(i < count - 1 ? drawn : leftOut);
            }
        });
        // A gap is a place where two or more polylines end and none draws the point. Two that end
        // in one corner give 0 and 2, which is a gap; a closed polyline gives 1 and 1, as its
        // first point is drawn. A single free end, 0 and 1, is allowed.
        int gaps = 0;
        for (const auto &[position, times] : points)
            gaps += times.first == 0 && times.second > 1;
        EXPECT_EQ(0, gaps) << allEdges;
        EXPECT_GT(points.size(), 30u);
    }
}

// The floor is larger than the picture, so it adds no lines of its own. Its polygons meet below the box.
TEST_F(HiddenLines, AreDrawnOnceWhereABoxStandsOnAFloor)
{
    // The box is measured alone first. Its underside is at y = 0.5 - 0.5 = 0, in the plane of the
    // floor, and the edge shared by the floor's polygons runs along x = 2, under its centre.
    // Neither may add a line or draw one twice, so the length must stay the same.
    camera.position = {0, 6, 8};
    addBox("box", {2, 0.5f, 0}, {0.5f, 0.5f, 0.5f}, {0, 0.4f, 0});
    const double boxLength = totalLength(draw());
    addSurface("floor", nullptr,
               {{-40, 0, 7}, {2, 0, 7}, {40, 0, 7}, {40, 0, -40}, {2, 0, -40}, {-40, 0, -40}},
               {{0, 1, 4, 5}, {1, 2, 3, 4}});
    EXPECT_NEAR(boxLength, totalLength(draw()), 1e-4);
}

TEST_F(HiddenLines, KindsOfDrawingsShowTheirEdges)
{
    // The front consists of two polygons in one plane.
    addSurface("box", nullptr,
               {{-1, -1, 1},
                {0, -1, 1},
                {1, -1, 1},
                {-1, 1, 1},
                {0, 1, 1},
                {1, 1, 1},
                {-1, -1, -1},
                {1, -1, -1},
                {-1, 1, -1},
                {1, 1, -1}},
               {{0, 1, 4, 3},
                {1, 2, 5, 4},
                {6, 8, 9, 7},
                {0, 3, 8, 6},
                {2, 7, 9, 5},
                {0, 6, 7, 2, 1},
                {3, 4, 5, 9, 8}});
    // The front is at z = 1, at a distance of 9 from the eye, where half the height of the picture
    // spans 9 * tan(pi / 8), about 3.73. An edge of length 2 is then 0.536 half heights or 0.358
    // half widths long.
    const double side = 2 / (9 * tan(M_PI / 8)) * 2 / 3; // the picture is 1.5 times as wide as high
    // The front hides the other faces, so its outline of four sides remains. With all edges, the
    // border between its two coplanar polygons adds a fifth side.
    EXPECT_NEAR(4 * side, totalLength(draw()), 1e-4);
    EXPECT_NEAR(5 * side, totalLength(draw(/*allEdges=*/true)), 1e-4);

    VN_sequenceWireFrame();
    vn_LineDrawing wire;
    ASSERT_TRUE(vn_linRead(pictureName().c_str(), &wire));
    // The seven polygons have 5 * 4 + 2 * 5 = 30 sides, and each edge belongs to two of them. That
    // makes 15 segments if shared edges are drawn once.
    EXPECT_EQ(15, wire.nbSegments());
}

TEST_F(HiddenLines, OutlinesOfMetaballsLieOnTheirRender)
{
    __VN_Model *system = newModel("drops"), *ball = newModel("ball", system);
    VN_MetaSystem *surface = VN_metaSystemAllocate();
    surface->owner = system;
    // The two steps differ, so that the number of vertices tells which of the surfaces the scene
    // has taken.
    surface->step = 0.5f;
    surface->fineStep = 0.1f;
    VN_modelAddDefinition(system, VN_MODELTYPE_META_SYSTEM, surface);
    VN_modelAddDefinition(ball, VN_MODELTYPE_METABALL, VN_metaballAllocate(ball));
    for (const bool allEdges : {false, true}) {
        vn_LineScene lines(VN_identite, /*twoSided=*/false, allEdges);
        // The scene takes its points first. The surface is then asked for in the fineness expected
        // for this kind of drawing, and the numbers of points must agree.
        lines.add(system);
        VN_metaSysGetSurface(surface, /*normals=*/1, /*fine=*/!allEdges);
        EXPECT_EQ(size_t(surface->nbVertices), lines.points.size()) << allEdges;
    }
}

// Each frame must show the scene at its own time, also if only one frame is rendered or automatic evaluation is off.
// Formulas can refer to the first frame.
TEST_F(HiddenLines, FramesAreThoseOfTheWholeScene)
{
    __VN_Model *model = addSquare("tile", nullptr, 1, 0);
    addFormula(names(VN_CHAP_MODELS) + ".etrnx = 0.5 * ( Fc - Fs )");

    // Only frame 4 is drawn, but Fs must still be 1: the formula then moves the tile by 0.5 * (4 -
    // 1) = 1.5. If Fs followed the first frame drawn, the tile would stay in the centre.
    VN_defaultControl.rstrtfrm = VN_defaultControl.rendfrm = 4;
    vn_enableEvaluation(0);
    for (const bool isWire : {true, false}) {
        isWire ? VN_sequenceWireFrame() : VN_sequenceHiddenLine(/*allEdges=*/0);
        vn_LineDrawing lines;
        ASSERT_TRUE(vn_linRead(pictureName(4).c_str(), &lines));
        // The sum of the outermost x over their difference is the offset in half widths of the
        // tile, whatever the scale of the picture. From 0.5 to 2.5, for example, it is 3 / 2 =
        // 1.5.
        const auto [left, right] =
            std::minmax_element(lines.points.begin(), lines.points.end(),
                                [](const VN_Fcoor2D &a, const VN_Fcoor2D &b) { return a.x < b.x; });
        EXPECT_NEAR(1.5, (left->x + right->x) / (right->x - left->x), 1e-3)
            << "1.5 to the right, with a half width of 1";
        // Drawing frame 4 must not leave the scene there.
        EXPECT_EQ(1, VN_frameCurrent);
    }
    // Evaluation was switched off by a global call, so it has to be switched on again for the
    // tests that follow.
    vn_enableEvaluation(1);
    VN_edRemoveElemExpressions(dict, vn_elementOf(model), chapter(VN_CHAP_MODELS),
                               vn_elementOf(model)->index);
}

// The user presses Escape once, while the frame is drawn or after it.
TEST_F(HiddenLines, TellWhereTheyWereStopped)
{
    struct Impatient : vn_User {
        int patience;
        std::string told;
        // True for a single call: the first if patience is 0, the second if it is 1. After that
        // the number is negative, so the key counts as pressed only once.
        bool wantsToStop(std::initializer_list<int>) override { return patience-- == 0; }
        void tell(const vn_Message &message) override { told = message.text; }
    } user;
    addSquare("tile", nullptr, 1, 0);
    VN_defaultControl.rstrtfrm = 3;
    VN_defaultControl.rendfrm = 4;
    vn_User *const former = vn_setUser(&user);
    for (const int patience : {0, 1}) {
        user.patience = patience;
        // Both moments must stop the sequence at frame 3, before frame 4 is drawn, and make it
        // return 0.
        EXPECT_EQ(0, VN_sequenceHiddenLine(/*allEdges=*/0)) << patience;
        EXPECT_EQ("Stopped at frame 3.", user.told) << patience;
    }
    // The user is a local variable, so the former one must be back before the test returns. The
    // checks above are EXPECTs, which don't leave the test early.
    vn_setUser(former);
}

// The lines are drawn in the highlighted view, or in the perspective one, exactly over its wireframe.
TEST_F(HiddenLines, ComeToTheScreen)
{
    addSquare("square", nullptr, 1, 0);
    unsetenv("DISPLAY");
    gl::resetAll();
    VN_standaloneRenderer = 0;
    const int window = gl::winopen("views");
    // In this library a change to double buffering takes effect with gconfig().
    gl::doublebuffer();
    gl::gconfig();
    EXPECT_EQ(0, VN_hiddenRefresh(nullptr, /*display=*/1, /*wait=*/0, /*allEdges=*/0)) << "there is no view";

    __VN_Grafport view = {};
    view.camera = &camera;
    view.visible = view.active = 1;
    // Left, right, bottom and top: the view is 200 pixels wide and high with its centre at 200,
    // 150. The row read below goes through that centre.
    view.viewport = {100, 299, 50, 249};
    camera.viewType = VN_VIEW_PERSPECTIVE;
    VN_template.views = &view;
    VN_template.nbViews = 1;
    EXPECT_EQ(1, VN_hiddenRefresh(nullptr, /*display=*/1, /*wait=*/0, /*allEdges=*/0));
    uint32_t row[400];
    gl::winset(window);
    // Reading the front buffer shows that the drawing has really become visible and isn't waiting
    // for a swap.
    gl::readsource(gl::READ_FRONT);
    gl::lrectread(0, 150, 399, 150, row);
    std::vector<int> lines;
    // The pixel in the middle of the square serves as the background. Only the square's left and
    // right side cross this row.
    for (int x = 100; x < 300; ++x)
        if (row[x] != row[200])
            lines.push_back(x);
    // Half the view is 100 pixels, and the square is at a distance of 10 with a half width of 1.
    // That gives 100 / 4.14, or 24 pixels, so the lines are expected near 176 and 224.
    const int half = int(100 / (10 * tan(M_PI / 8)));
    ASSERT_EQ(2u, lines.size());
    EXPECT_NEAR(200 - half, lines[0], 1);
    EXPECT_NEAR(200 + half, lines[1], 1);

    // A click that is over before the state of the button is checked
    VN_initEvent();
    // If the wait ends with the click, most of the 1000 polls are left over. A wait that misses
    // the click would use them up.
    gl::play({gl::polls(20), gl::post(gl::LEFTMOUSE, 1), gl::post(gl::LEFTMOUSE, 0), gl::polls(1000)});
    EXPECT_EQ(1, VN_hiddenRefresh(path("lines").c_str(), /*display=*/0, /*wait=*/1, /*allEdges=*/0));
    EXPECT_GT(gl::stepsLeft(), 0u);

    // The view is a local variable, so the template must not keep its address.
    VN_template.views = nullptr;
    VN_template.nbViews = 0;
    gl::resetAll();
}

// Declared early because OddScene holds a pointer to one of its methods, while the class itself
// takes OddScene as its parameter.
class HiddenLinesOf;
struct OddScene {
    const char *name;
    void (HiddenLinesOf::*make)();
};

class HiddenLinesOf : public HiddenLines, public testing::WithParamInterface<OddScene>
{
  public:
    // Adds a smooth ball, half of which is inside a wall.
    void ballInWall()
    {
        addSphere("ball", paint("red", 1, 0, 0), {0.3f, 0.2f, 0}, 1.5f);
        // The front of the wall is at z = -0.5 + 0.5 = 0, the plane through the centre of the
        // ball.
        addBox("wall", {0, 0, -0.5f}, {3, 2, 0.5f}, {});
    }
    void floorBehindTheEye()
    {
        // The floor reaches to z = 40, far behind the eye, so its edges have to be cut before they
        // are projected. Its top is at y = -1.5, where the crate stands.
        addBox("floor", {0, -2, 0}, {40, 0.5f, 40}, {});
        addBox("crate", {0, -0.5f, 0}, {1, 1, 1}, {0, 0.5f, 0});
    }
    // Adds two polygons in one plane, each with points of its own.
    void looseFloorBehindTheEye()
    {
        const float y = -2, half = 40;
        // Points 1 and 4 coincide, and so do 2 and 7. With one colour on both sides, the picture
        // shows no edge there, so the border must not be drawn although the polygons share no
        // points.
        addSurface("floor", paint("red", 1, 0, 0),
                   {{-half, y, half},
                    {0, y, half},
                    {0, y, -half},
                    {-half, y, -half},
                    {0, y, half},
                    {half, y, half},
                    {half, y, -half},
                    {0, y, -half}},
                   {{0, 1, 2, 3}, {4, 5, 6, 7}});
    }
    // The widest rings of the balls lie in the plane of the floor, that of the right one only nearly.
    void ballsInFloor()
    {
        // The top of the floor is at y = -3.5 + 0.5 = -3, the height of the left ball's centre.
        // The right ball is 0.00001 higher, where rounding could decide on which side its ring
        // lies.
        addBox("floor", {0, -3.5f, 0}, {6, 0.5f, 4}, {});
        addSphere("left", paint("red", 1, 0, 0), {-2, -3, 0}, 1.5f);
        addSphere("right", paint("green", 0, 1, 0), {2, -2.99999f, 0}, 1.5f);
    }
    // Adds a tube and its borders, with polygons of width 0 between the others.
    void doubledPoints()
    {
        constexpr int columns = 24, rows = 4;
        std::vector<VN_Vector> points;
        std::vector<std::vector<int>> polygons;
        for (int i = 0; i < columns; ++i)
            for (int k = 0; k < rows; ++k) {
                // The integer division gives two neighbouring columns the same angle: columns 0
                // and 1 are at 0 degrees, 2 and 3 at 30. Likewise, k / 2 puts rows 0 and 1 at y =
                // -1 and rows 2 and 3 at y = 1. Only polygons from an odd column and row 1
                // therefore have an area.
                const double turn = 2 * M_PI * (i / 2) / (columns / 2);
                points.push_back({float(1.5 * cos(turn)), k / 2 * 2 - 1.0f, float(-1.5 * sin(turn))});
                // The last column is joined to the first: for i = 23 and k = 0, here is 92 and
                // next is 0.
                const int here = i * rows + k, next = (i + 1) % columns * rows + k;
                if (k + 1 < rows)
                    polygons.push_back({here, next, next + 1, here + 1});
            }
        addSurface("tube", paint("red", 1, 0, 0), points, polygons);
    }
    // Adds a drum whose rim consists of two rows of points in the same places, so that its shading is sharp there.
    void doubledRim()
    {
        constexpr int columns = 24;
        std::vector<VN_Vector> points;
        // Polygon 0 is set aside for the lid, which collects one point from each column and gets
        // the second material below.
        std::vector<std::vector<int>> polygons(1);
        for (int i = 0; i < columns; ++i) {
            const double turn = 2 * M_PI * i / columns;
            const auto x = float(1.5 * cos(turn)), z = float(-1.5 * sin(turn));
            points.insert(points.end(), {{x, -1, z}, {x, 1, z}, {x, 1, z}});
            // Row 0 makes the side of the drum. Row 1 joins the two points at the rim by a polygon
            // of height 0, so the lid and the side are connected without sharing points.
            for (const int row : {0, 1}) {
                const int here = 3 * i + row, next = 3 * ((i + 1) % columns) + row;
                polygons.push_back({here, next, next + 1, here + 1});
            }
            polygons[0].push_back(3 * i + 2);
        }
        __VN_Model *model = addSurface("drum", newColour(), points, polygons);
        VN_materialAssociate(model, newColour(), /*force=*/1, /*askProjection=*/0, /*projection=*/0);
        auto *mesh = static_cast<VN_Mesh *>(model->data[0]);
        mesh->polygons[0].material = 1;
        vn_meshChanged(mesh);
        const VN_Vector size = {1, 1, 1}, angles = {0.6f, 0, 0}, centre = {};
        VN_modelSetState(model, &size, &angles, &centre);
    }
    // The right side of the sign is seen edge-on.
    void edgeOn()
    {
        // The eye is at x = 0.6, in the plane of the sign's right side. The back of the sign
        // touches the front of the wall at z = -0.1.
        camera.position = {0.6f, 1.5f, 8};
        camera.interest = {0, 0.3f, 0};
        addBox("wall", {0, 0, -0.6f}, {3, 1.5f, 0.5f}, {});
        addBox("sign", {}, {0.6f, 0.4f, 0.1f}, {});
    }
    void farPlane()
    {
        // The box reaches from about z = 6 to z = -6, so the far plane cuts it, and its lines must
        // end where the shaded box does.
        camera.farPlane = 10;
        addBox("long", {0, -1, 0}, {1, 0.5f, 6}, {0, 0.2f, 0});
    }
    void instance()
    {
        __VN_Model *master = addBox("master", {-2, 0, 0}, {1, 0.6f, 0.7f}, {0.4f, 0.5f, 0});
        __VN_Model *other = newModel("instance");
        other->role = VN_ALGO_INSTANCE;
        other->trans = {1.5f, 0.3f, 1};
        // The translation was written directly into the model, so its state is updated afterwards.
        // The model has no surface of its own and shows that of the master.
        VN_modelUpdateSonState(/*father=*/nullptr, other, VN_MODEL_ALONE);
        VN_graflistAddData(list, other, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_instSetRelation(other, master);
    }
    void widePixels()
    {
        VN_defaultControl.ratio = 1.6f;
        addBox("die", {0.4f, 0, 0}, {1.4f, 1.4f, 1.4f}, {0.5f, 0.6f, 0});
    }
    // Adds faces that don't share their points. All but two have coinciding points, and a wedge is missing.
    void looseFaces()
    {
        std::vector<VN_Vector> points;
        std::vector<std::vector<int>> polygons;
        // Eleven of twelve wedges of 30 degrees, so the one from 330 to 360 degrees stays open.
        // Each wedge adds seven points: three for its triangle in the lid and four for its side.
        for (int i = 0; i < 11; ++i) {
            const auto at = [](int step, float z) {
                const double turn = 2 * M_PI * step / 12;
                return VN_Vector{float(1.5 * cos(turn)), float(1.5 * sin(turn)), z};
            };
            const int first = int(points.size());
            points.insert(
                points.end(),
                {{0, 0, 1}, at(i, 1), at(i + 1, 1), at(i, 1), at(i, -1), at(i + 1, -1), at(i + 1, 1)});
            polygons.push_back({first, first + 1, first + 2});
            polygons.push_back({first + 3, first + 4, first + 5, first + 6});
        }
        __VN_Model *model = addSurface("drum", nullptr, points, polygons);
        paintEach(model);
        auto *mesh = static_cast<VN_Mesh *>(model->data[0]);
        // Lid triangles have even numbers and sides odd ones, as they were added in turns.
        for (int i = 0; i < mesh->nbPolygons; i += 2)
            mesh->polygons[i].material = 0; // the lid has a single colour
        const VN_Vector size = {1, 1, 1}, angles = {0.5f, 0.6f, 0}, centre = {};
        VN_modelSetState(model, &size, &angles, &centre);
    }
    void twoSides()
    {
        // Without culling, polygons seen from behind appear in the picture and need lines too. The
        // shelf slopes through the wall from z = 2 to z = -2, and the order of its points turns
        // its normal downwards.
        VN_defaultControl.dobkcull = 0;
        // The roof is seen from below.
        paintEach(addSurface("wall and roof", nullptr,
                             {{-2, -1, 0}, {2, -1, 1}, {2, 1, 1}, {-2, 1, 0}, {0, 1.2f, -4}},
                             {{0, 1, 2, 3}, {3, 2, 4}}));
        paintEach(addSurface("shelf", nullptr, {{-1, 0, 2}, {1, 0, 2}, {1, 0.5f, -2}, {-1, 0.5f, -2}},
                             {{3, 2, 1, 0}}));
    }
};

TEST_P(HiddenLinesOf, AreWhereTheShadedPictureHasEdges)
{
    (this->*GetParam().make)();
    expectAsShaded();
}

// The names become part of the test names, for which GoogleTest accepts only letters and digits,
// and each only once.
INSTANTIATE_TEST_SUITE_P(OddScenes, HiddenLinesOf,
                         testing::Values(OddScene{"BallInWall", &HiddenLinesOf::ballInWall},
                                         OddScene{"FloorBehindTheEye", &HiddenLinesOf::floorBehindTheEye},
                                         OddScene{"LooseFloorBehindTheEye",
                                                  &HiddenLinesOf::looseFloorBehindTheEye},
                                         OddScene{"BallsInFloor", &HiddenLinesOf::ballsInFloor},
                                         OddScene{"DoubledPoints", &HiddenLinesOf::doubledPoints},
                                         OddScene{"DoubledRim", &HiddenLinesOf::doubledRim},
                                         OddScene{"EdgeOn", &HiddenLinesOf::edgeOn},
                                         OddScene{"FarPlane", &HiddenLinesOf::farPlane},
                                         OddScene{"Instance", &HiddenLinesOf::instance},
                                         OddScene{"WidePixels", &HiddenLinesOf::widePixels},
                                         OddScene{"LooseFaces", &HiddenLinesOf::looseFaces},
                                         OddScene{"TwoSides", &HiddenLinesOf::twoSides}),
                         [](const auto &info) { return std::string(info.param.name); });
