/*
 * Checks how the views of the screen are walked, how much of a view is left for its picture, which
 * part of the world it shows, and when its recorded frames are out of date. The fixture points the
 * global VN_template at its own four views and cameras, where the functions under test find them,
 * and withdraws them afterwards. The test of recording also sets the global frame range and the
 * playback switch, and its steps build on each other, so they cannot be reordered.
 */
#include <gtest/gtest.h>

#include <stdlib.h>
#include <string>

#include "core/database/playctrl.h"
#include "core/matter/camera.h"
#include "core/model/view.h"
#include "core/model/view/fastplay.h"
#include "editor/ui/canvas.h"
#include "editor/view/fastplay.h"
#include "editor/view/view.h"

// Four views, of which one is hidden and one is excluded from refreshes
class Views : public testing::Test
{
  protected:
    // View 1 is hidden but active, view 2 is visible but inactive. The kinds count up from
    // VN_VIEW_FRONT, so view 3 is the perspective one.
    Views()
    {
        for (int i = 0; i < 4; ++i) {
            views[i].visible = i != 1;
            views[i].active = i != 2;
            views[i].camera = &cameras[i];
            cameras[i].viewType = int16_t(VN_VIEW_FRONT + i);
        }
        VN_template.views = views;
        VN_template.nbViews = 4;
    }
    // The template outlives the fixture and must not keep pointers to its arrays.
    ~Views() override
    {
        VN_template.views = nullptr;
        VN_template.nbViews = 0;
    }

    // A null view begins the walk and a result of 0 ends it. The index of each view becomes a
    // digit.
    std::string walk(int (*next)(__VN_Grafport **))
    {
        std::string order;
        __VN_Grafport *view = nullptr;
        while (next(&view))
            order += std::to_string(view - views);
        return order;
    }

    __VN_Grafport views[4] = {};
    VN_Camera cameras[4] = {};
};

TEST_F(Views, AreWalkedInTheirOrder)
{
    EXPECT_EQ("0123", walk(VN_windowGetNext));
    EXPECT_EQ("023", walk(VN_windowGetNextVisible));
    EXPECT_EQ("03", walk(VN_windowGetNextActive));
    EXPECT_EQ(&views[3], VN_windowCamActive(VN_VIEW_PERSPECTIVE));
    EXPECT_EQ(nullptr, VN_windowCamActive(VN_VIEW_RIGHT));
}

TEST_F(Views, LeaveRoomForTitlesAndRulers)
{
    VN_Ruler ruler = {};
    ruler.size = 60;
    // The border takes 1 and the title side 17, so 100 to 500 becomes 101 to 499 across and 101 to
    // 483 up. A ruler of 60 starts the area at 160; one of 900 is cut off at 501, beyond the end,
    // which leaves the area empty. With an aspect of 2, the width of 398 gives a height of 199,
    // centred as 192 to 391.
    const struct {
        const char *what;
        int viewType, rulerShown, rulerSize;
        float aspect;
        VN_Irect area;
    } cases[] = {{"plain", VN_VIEW_FRONT, 0, 60, 0, {101, 499, 101, 483}},
                 {"with a ruler", VN_VIEW_FRONT, 1, 60, 0, {160, 499, 160, 483}},
                 {"rows of a dope sheet have names", VN_VIEW_DOPESHEET, 0, 60, 0, {160, 499, 160, 483}},
                 {"a schematic has no rulers", VN_VIEW_SCHEMATIC, 1, 60, 0, {101, 499, 101, 483}},
                 {"a ruler wider than the view", VN_VIEW_FRONT, 1, 900, 0, {501, 499, 501, 483}},
                 {"a picture wider than the view", VN_VIEW_PERSPECTIVE, 0, 60, 2, {101, 499, 192, 391}},
                 {"a picture higher than the view", VN_VIEW_PERSPECTIVE, 0, 60, 0.5f, {204, 395, 101, 483}}};
    __VN_Grafport &view = views[0];
    view.frame = {100, 500, 100, 500};
    view.vertRuler = view.horizRuler = &ruler;
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        view.camera->viewType = int16_t(c.viewType);
        view.camera->aspect = c.aspect;
        ruler.active = c.rulerShown;
        ruler.size = c.rulerSize;
        VN_getWindowViewport(&view);
        EXPECT_EQ(c.area.xmin, view.viewport.xmin);
        EXPECT_EQ(c.area.xmax, view.viewport.xmax);
        EXPECT_EQ(c.area.ymin, view.viewport.ymin);
        EXPECT_EQ(c.area.ymax, view.viewport.ymax);
    }
}

TEST_F(Views, TellTheWorldAtTheirEdges)
{
    VN_Camera &camera = *views[0].camera;
    camera.position = camera.interest = {10, 20, 30};
    camera.fov = 40;
    camera.aspect = 1.5f;
    constexpr float almost0 = 0x1p-126f; // callers divide by the limits, so they are never 0
    // The height is the fov of 40 and the width 40 * 1.5 = 60, centred on the camera. So the front
    // view shows x from 10 - 30 to 10 + 30. From the right, z runs from 60 down to 0, which is
    // given as almost0. The perspective view leaves the 7s untouched.
    const struct {
        int viewType;
        float left, right, bottom, top;
    } cases[] = {{VN_VIEW_FRONT, -20, 40, almost0, 40},
                 {VN_VIEW_TOP, -20, 40, 50, 10},
                 {VN_VIEW_RIGHT, 60, almost0, almost0, 40},
                 {VN_VIEW_PERSPECTIVE, 7, 7, 7, 7}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.viewType);
        camera.viewType = int16_t(c.viewType);
        VN_Vector across = {7, 7, 7}, up = {7, 7, 7};
        VN_windowLimitsHoriz(&views[0], &across);
        VN_windowLimitsVert(&views[0], &up);
        EXPECT_EQ(c.left, across.x);
        EXPECT_EQ(c.right, across.y);
        EXPECT_EQ(c.bottom, up.x);
        EXPECT_EQ(c.top, up.y);
    }
}

TEST_F(Views, RecordAgainWhatHasChanged)
{
    VN_frameStart = 10;
    VN_frameEnd = 12;
    views[0].fastPlay.on = 1;
    VN_fastPlaySet(/*on=*/1);
    VN_fastPlaySet(/*on=*/0);
    EXPECT_EQ(1, VN_fastPlayBackActive) << "a view still wants it";

    VN_FastPlay &cache = views[0].fastPlay;
    cache.frames = static_cast<vn_fastPlayFrame *>(calloc(3, sizeof(vn_fastPlayFrame)));
    cache.count = 3;
    cache.first = 10;
    cache.last = 12;
    cache.frames[2].points = static_cast<int16_t *>(malloc(8));
    EXPECT_EQ(0, VN_fastGetDirty(/*view=*/nullptr, 11, /*allFrames=*/0));
    EXPECT_EQ(1, VN_fastGetDirty(/*view=*/nullptr, 13, /*allFrames=*/0));

    VN_fastSetDirty(&views[0], 11, /*allFrames=*/0);
    EXPECT_EQ(1, VN_fastGetDirty(/*view=*/nullptr, 11, /*allFrames=*/0));
    EXPECT_EQ(0, VN_fastGetDirty(/*view=*/nullptr, 12, /*allFrames=*/0));

    // Frames that are in both the old and the new range stay recorded.
    VN_frameStart = 12;
    // 10 to 12 becomes 12 to 15: only 12 is in both, so 14 still has to be recorded.
    VN_frameEnd = 15;
    EXPECT_EQ(0, VN_fastGetDirty(/*view=*/nullptr, 12, /*allFrames=*/0));
    EXPECT_EQ(1, VN_fastGetDirty(/*view=*/nullptr, 14, /*allFrames=*/0));

    VN_fastSetDirty();
    EXPECT_EQ(1, VN_fastGetDirty(/*view=*/nullptr, 12, /*allFrames=*/0));
    VN_fastPlayDeleteAll(/*view=*/nullptr);
    EXPECT_EQ(nullptr, cache.frames);
    // The view goes first, because the switch stays on as long as a view wants it.
    views[0].fastPlay.on = 0;
    VN_fastPlaySet(/*on=*/0);
    EXPECT_EQ(0, VN_fastPlayBackActive);
}
