/*
 * Checks how views are stepped through and how the frame cache for fast playback tracks what is
 * out of date. Both tests work on a fixture that plugs four local views into the global template.
 * The playback test is one sequence: its later expectations build on the frame range, cache and
 * dirty marks left by earlier steps.
 */
#include <gtest/gtest.h>

#include <stdlib.h>
#include <string>

#include "core/database/playctrl.h"
#include "core/graphic/fastplay.h"
#include "core/matter/camera.h"
#include "core/ui/canvas.h"
#include "core/view/view.h"

// Four views: one is hidden, one doesn't take part in refreshes.
class Views : public testing::Test
{
  protected:
    Views()
    {
        // View 1 is hidden, view 2 is inactive, and camera types 2000 to 2003 let a lookup by type
        // identify its view.
        for (int i = 0; i < 4; ++i) {
            views[i].visible = i != 1;
            views[i].active = i != 2;
            views[i].camera = &cameras[i];
            cameras[i].viewType = int16_t(2000 + i);
        }
        VN_template.views = views;
        VN_template.nbViews = 4;
    }
    ~Views() override
    {
        // The template outlives the fixture, so it must not keep pointing at these arrays.
        VN_template.views = nullptr;
        VN_template.nbViews = 0;
    }

    // A null view starts the walk and a zero result ends it; the pointer difference gives the
    // view's index, so "023" means view 1 was skipped.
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
    // The hidden view 1 drops out here too, although its active flag is set.
    EXPECT_EQ("03", walk(VN_windowGetNextActive));
    EXPECT_EQ(&views[3], VN_windowCamActive(2003));
    EXPECT_EQ(nullptr, VN_windowCamActive(2002));
}

TEST_F(Views, RecordAgainWhatHasChanged)
{
    VN_frameStart = 10;
    VN_frameEnd = 12;
    views[0].fastPlay.on = 1;
    VN_fastPlaySet(1);
    VN_fastPlaySet(0);
    EXPECT_EQ(1, VN_fastPlayBackActive) << "a view still wants it";

    VN_FastPlay &cache = views[0].fastPlay;
    // Three slots cover frames 10 to 12, so slot 2 is frame 12. Zeroed slots count as clean, while
    // frame 13 is outside and counts as dirty.
    cache.frames = static_cast<vn_fastPlayFrame *>(calloc(3, sizeof(vn_fastPlayFrame)));
    cache.count = 3;
    cache.first = 10;
    cache.last = 12;
    cache.frames[2].points = static_cast<int16_t *>(malloc(8));
    EXPECT_EQ(0, VN_fastGetDirty(nullptr, 11, 0));
    EXPECT_EQ(1, VN_fastGetDirty(nullptr, 13, 0));

    VN_fastSetDirty(&views[0], 11, 0);
    EXPECT_EQ(1, VN_fastGetDirty(nullptr, 11, 0));
    EXPECT_EQ(0, VN_fastGetDirty(nullptr, 12, 0));

    // Another range keeps the frames that it shares with the old one.
    VN_frameStart = 12;
    VN_frameEnd = 15;
    EXPECT_EQ(0, VN_fastGetDirty(nullptr, 12, 0));
    EXPECT_EQ(1, VN_fastGetDirty(nullptr, 14, 0));

    VN_fastSetDirty(nullptr, -1, 1);
    EXPECT_EQ(1, VN_fastGetDirty(nullptr, 12, 0));
    VN_fastPlayDeleteAll(nullptr);
    EXPECT_EQ(nullptr, cache.frames);
    views[0].fastPlay.on = 0;
    VN_fastPlaySet(0);
    EXPECT_EQ(0, VN_fastPlayBackActive);
}
