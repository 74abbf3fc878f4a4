/*
 * Checks what surrounds the scene in a view: the grid, the safe areas of a picture and the rulers.
 * The tests alter the camera, grid or frame of a view, draw, and then read pixels back or examine
 * the recorded graphics calls. Points of the world are found on the screen through the camera's
 * screen matrix, so the viewport has to be computed and the view set once before projecting.
 * Altered settings are put back by hand for the tests that follow.
 */
#include <algorithm>
#include <cmath>

#include "core/model/graflist/colour.h"
#include "core/system/hardware.h"
#include "draw/interface_colours.h"
#include "draw/view_projection.h"
#include "editor/view/refresh.h"
#include "editor/view/rulers.h"
#include "editor/view/view.h"
#include "tests/editor/view/screen_layout.h"

struct Decorations : ScreenLayout {
    // A pixel of the main window is a set of bit planes, which callers separate with the write
    // masks of the grid and the objects.
    static int pixelAt(int x, int y)
    {
        uint32_t pixel = 0;
        gl::winset(VN_sysid);
        gl::lrectread(x, y, x, y, &pixel);
        return int(pixel);
    }
    // Returns how many segments the grid is drawn with.
    static int linesOf(__VN_Grafport &view)
    {
        // Counts the calls that begin a line, so lines hidden behind others are included.
        int count = 0;
        VN_setGrafport(&view);
        for (const std::string &call : gl::record([&] { vn_drawGrid(&view); }))
            count += call == "bgnline()";
        VN_unsetGrafport();
        return count;
    }
};

// The grid can be cleared and drawn again without touching what is drawn of the scene, which is in planes of its own.
TEST_F(Decorations, LieBehindTheScene)
{
    __VN_Grafport &front = view(0);
    VN_getWindowViewport(&front);
    VN_setGrafport(&front); // sets the screen matrix
    VN_unsetGrafport();
    // This point is on the grid line where x is 3 but between two horizontal lines, which would
    // add pixels to the count below.
    const VN_Vector three = {3, 0.5f, 0};
    int x, y;
    ASSERT_EQ(1, VN_pointProjection(&three, front.camera->screenMatrix, &x, &y));

    gl::winset(VN_sysid);
    gl::color(VN_color3 + VN_select2WM);
    gl::sboxfi(x - 5, y - 5, x + 5, y + 5);
    VN_drawGrid(&front, /*bothBuffers=*/0);
    int lines = 0;
    for (int i = -2; i <= 2; ++i)
        for (int j = -2; j <= 2; ++j) {
            EXPECT_EQ(VN_color3 + VN_select2WM, pixelAt(x + i, y + j) & VN_objectWM);
            lines += (pixelAt(x + i, y + j) & VN_gridWM) != 0;
        }
    EXPECT_GT(lines, 0) << "where x is 3";
    // A line one pixel wide covers 5 of the 25 pixels; 10 would be two full columns.
    EXPECT_LT(lines, 10);
}

// The camera control turns a view around its point of interest. The grid must turn with it.
TEST_F(Decorations, StayInATurnedView)
{
    __VN_Grafport &front = view(0);
    const VN_Camera former = *front.camera;
    const float angle = 14, distance = former.position.z - former.interest.z;
    front.ctrlCam->angle = angle;
    // Moves the camera on a circle around its point of interest, so the distance stays the same.
    // At 14 degrees it is 0.24 of the distance to the side and 0.97 in front.
    front.camera->position.x += distance * std::sin(angle * float(M_PI) / 180);
    front.camera->position.z = former.interest.z + distance * std::cos(angle * float(M_PI) / 180);
    VN_getWindowViewport(&front);
    VN_setGrafport(&front);
    VN_unsetGrafport();
    const VN_Vector onAxis = {0, 0.5f, 0};
    int x, y;
    ASSERT_EQ(1, VN_pointProjection(&onAxis, front.camera->screenMatrix, &x, &y));

    VN_drawGrid(&front, /*bothBuffers=*/0);
    // The axis has to be found in each of nine rows. One pixel to either side allows for rounding.
    for (int row = y - 4; row <= y + 4; ++row)
        EXPECT_TRUE((pixelAt(x - 1, row) | pixelAt(x, row) | pixelAt(x + 1, row)) & VN_gridWM) << row - y;
    *front.camera = former;
    front.ctrlCam->angle = 0;
    VN_drawGrid(&front, /*bothBuffers=*/0);
}

TEST_F(Decorations, HaveOnlyAsManyLinesAsCanBeToldApart)
{
    const struct {
        const char *what;
        int view;
        // A height of 0 keeps the camera's own field of view, and -1 lines means that the count is
        // worked out below. A spacing of 0.01 in 10 units would need 1,000 lines in one direction
        // alone, so it is treated like an unusable one: two lines remain.
        float spacing, height;
        int lines;
    } cases[] = {{"perspective: twenty to each side", 3, 1, 0, 41 + 41 + 2},
                 {"a line for each unit", 0, 1, 10, -1},
                 {"too dense", 0, 0.01f, 10, 2},
                 {"no spacing", 0, 0, 10, 2},
                 {"a damaged file", 0, -1, 10, 2},
                 {"not a number", 0, NAN, 10, 2}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        __VN_Grafport &shown = view(c.view);
        const VN_GridDef grid = *shown.grid;
        const float fov = shown.camera->fov;
        for (float &spacing : shown.grid->spacing)
            spacing = c.spacing;
        if (c.height > 0)
            shown.camera->fov = c.height;
        const int lines = linesOf(shown);
        // In this view fov is the visible height in units. One line for each unit makes about
        // height lines in one direction and height * aspect in the other; the tolerance allows for
        // lines right at the edges.
        if (c.lines >= 0)
            EXPECT_EQ(c.lines, lines);
        else
            EXPECT_NEAR(c.height * (1 + shown.camera->aspect) + 4, float(lines), 1.5f);
        *shown.grid = grid;
        shown.camera->fov = fov;
    }
}

TEST_F(Decorations, KeepTitlesWhereTelevisionsShowThem)
{
    setenv("VN_SAFETITLE", "60", 1);
    setenv("VN_SAFEACTION", "900", 1); // not a valid value
    __VN_Grafport &picture = view(3);
    // The area has 200 x 100 pixels. 60 percent for titles are 120 x 60, and as 900 is refused,
    // the area for action is 90 percent, 180 x 90.
    picture.viewport = {1000, 1199, 500, 599};
    std::string boxes;
    for (const std::string &call : gl::record([&] { vn_drawField(&picture); }))
        if (call.starts_with("sboxi"))
            boxes += call + " ";
    EXPECT_EQ("sboxi(1003, 501, 1196, 597) sboxi(1040, 520, 1159, 579) sboxi(1010, 505, 1189, 594) ", boxes);
    unsetenv("VN_SAFETITLE");
    unsetenv("VN_SAFEACTION");
    VN_getWindowViewport(&picture);
}

TEST_F(Decorations, MeasureTheWorldWithRulers)
{
    __VN_Grafport &front = view(0);
    VN_rulerSetActive(front.horizRuler, /*active=*/1);
    EXPECT_EQ(front.frame.ymin + 30, front.viewport.ymin);
    // The view now shows x from 0 to 37, so labels 7 units apart run from 0 to 35.
    front.camera->fov = 37 / front.camera->aspect;
    front.camera->position.x = front.camera->interest.x = 18.5f;
    std::string labels;
    int left = 0;
    const std::vector<std::string> calls = gl::record([&] { VN_rulerDraw(front.horizRuler); });
    gl::font(VN_appf); // that of the labels
    for (const std::string &call : calls) {
        // For other calls sscanf leaves `left` alone, so at a label it still holds the position
        // set last.
        sscanf(call.c_str(), "cmov2i(%d", &left);
        if (!call.starts_with("charstr"))
            continue;
        // Removes the name of the call and its brackets but keeps the quotes, which separate the
        // labels in the result. For measuring, the quotes have to go as well.
        labels += call.substr(8, call.size() - 9);
        const int width = gl::strwidth(call.substr(9, call.size() - 11).c_str());
        EXPECT_TRUE(left > front.frame.xmin && left + width <= front.frame.xmax) << call << " at " << left;
    }
    EXPECT_EQ("\"0.0\"\"7.0\"\"14.0\"\"21.0\"\"28.0\"\"35.0\"", labels);

    const VN_Irect frame = front.frame;
    // A frame of 41 pixels is too low, so the ruler must leave out its labels.
    front.frame.ymax = front.frame.ymin + 40;
    const std::vector<std::string> withoutRoom = gl::record([&] { VN_rulerDraw(front.horizRuler); });
    EXPECT_TRUE(std::ranges::none_of(withoutRoom,
                                     [](const std::string &call) { return call.starts_with("charstr"); }));
    front.frame = frame;
    front.camera->position.x = front.camera->interest.x = 0;
    front.camera->fov = 20;
    VN_rulerSetActive(front.horizRuler, /*active=*/0);
}
