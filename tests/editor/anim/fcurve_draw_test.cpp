/*
 * Draws curves into the pixels of a small view and counts the colours found around given frames
 * and values. Other tests follow a curve through being added to the scanner list, edited and
 * cleared, and watch its node, its snapshot in aux and its keys. The list and the drawing options
 * are shared global state, so what a test selects or switches decides what the next call does.
 */
#include <gtest/gtest.h>

#include "core/anim/edited_curves.h"
#include "core/model/model_types.h"
#include "editor/fcurve_editor.h"
#include "editor/view/framing.h"
#include "editor/view/view.h"
#include "tests/editor/anim/curve_view.h"

// The ball of the sample scene, which jumps twice
TEST_F(CurveView, ShowsASelectedCurveWithItsKeysAndItsFormerShape)
{
    // Gives 13 keys, at frames 1, 5 and so on up to 49. Frame 13 has fraction 0.5 and so value 3,
    // frame 25 starts the second arc at value 1, and frame 17 has 1 + 16/9.
    for (int frame = 1; frame <= 49; frame += 4) {
        const float fraction = float((frame - 1) % 24) / 24;
        key(frame, 1 + 8 * fraction * (1 - fraction), VN_INTERP_LINEAR);
    }
    VN_fcvScnglAdd(curve, "ball", /*select=*/1);
    // These changes must follow the adding, which keeps the former shape. Index 3 is frame 13,
    // raised from 3 to 4.5; index 6 is frame 25.
    curve->keys[3].value += 1.5f;
    curve->keys[3].tag = 1;
    curve->keys[6].keyType = VN_KEY_LOCKED;
    draw("fcurve");

    EXPECT_GT(count(13, 4.5f, VN_select2WM), 50) << "the tagged key is large";
    EXPECT_GT(count(25, 1, VN_select5WM), 10) << "the locked one small";
    EXPECT_LT(count(25, 1, VN_select5WM), 26);
    EXPECT_GT(count(15, (4.5f + 1 + 16 / 9.0f) / 2, VN_select7WM), 5) << "the line between two keys";
    EXPECT_EQ(count(13, 3, VN_select7WM), 0) << "the former shape isn't selected";
    int former = 0;
    // At 8 pixels a frame and 80 a unit this is the top of the former arc, near frame 13 and value
    // 3. The edited curve stays above 3.6 here, so it can't be what is counted.
    for (int x = 90; x < 120; ++x)
        for (int y = 225; y < 245; ++y)
            former += int(pixels[size_t(y * 400 + x)]) != VN_windowViewport;
    EXPECT_GT(former, 5);
}

TEST_F(CurveView, HandlesStandAtCurvedSegmentsOnly)
{
    key(10, 2, VN_INTERP_LINEAR);
    key(25, 2, VN_INTERP_SPLINE);
    key(40, 2, VN_INTERP_LINEAR);
    VN_fcvScnglAdd(curve, "", /*select=*/1);
    // A segment takes the interpolation of the key it starts from. The one from 25 to 40 is a
    // spline, so it has handles at 30 and 35, while 20 belongs to the linear segment before it.
    const struct {
        float frame;
        bool hasHandle;
    } ends[] = {{5, false}, {15, false}, {20, false}, {30, true}, {35, true}, {45, false}};
    for (const int on : {1, 0}) {
        vn_slopeDraw = on;
        draw();
        for (const auto &end : ends)
            EXPECT_EQ(count(end.frame, 2, VN_select1WM) > 10, on && end.hasHandle) << end.frame;
    }
    vn_slopeDraw = 1;
}

// When the editor opens, it frames the curves before the view is drawn in its new shape.
TEST_F(CurveView, FramingFitsInAViewOfNewShape)
{
    key(10, 1, VN_INTERP_LINEAR);
    key(40, 3, VN_INTERP_LINEAR);
    VN_fcvScnglAdd(curve, "", /*select=*/1);
    draw();
    view.frame = {0, 399, 0, 99};
    VN_getWindowViewport(&view);
    float framesShown[2];
    for (float &shown : framesShown) {
        // The first round zooms while the view was last drawn in its old shape, the second after a
        // drawing in the new one. Both must show the same width.
        VN_autozoom(VN_scngl, &view);
        draw();
        shown = camera.fov * camera.aspect;
    }
    EXPECT_NEAR(framesShown[0], framesShown[1], 0.1f);
}

TEST_F(CurveView, TheEditorHoldsACurveOnceAndItsSnapshotWhileItDiffers)
{
    key(1, 2, VN_INTERP_LINEAR);
    for (int i = 0; i < 2; ++i)
        VN_fcvScnglAdd(curve, "abcdefghij", /*select=*/1);
    EXPECT_EQ(std::string(curve->name).substr(0, 9), "abcdefgh.");
    EXPECT_EQ(VN_scngl->byData.count(curve), 1u);
    EXPECT_EQ(vn_getSelectedFcurvePointer(), curve);
    EXPECT_EQ(VN_findGlData(VN_scngl, curve, VN_GRAF_FCURVE)->colour, VN_fcurveColor2 + VN_select7WM);

    // The value now differs from the snapshot's 2, so clearing the list must keep aux. Once the
    // value is 2 again, the next clearing drops it.
    curve->keys[0].value = 3;
    VN_fcvScnglClear();
    EXPECT_NE(curve->aux, nullptr);
    VN_fcvScnglAdd(curve, "box", /*select=*/0);
    curve->keys[0].value = 2;
    VN_fcvScnglClear();
    EXPECT_EQ(curve->aux, nullptr);
    ASSERT_NE(VN_scngl->first, nullptr);
    EXPECT_EQ(VN_scngl->first->type, VN_GRAF_SCANNER);
    EXPECT_EQ(VN_scngl->first->next, nullptr);
}

TEST_F(CurveView, LockedKeysGoOnlyWhenTheUserAgrees)
{
    for (const int frame : {1, 10, 20, 30})
        key(frame, 0, VN_INTERP_LINEAR);
    for (const int tagged : {1, 2, 3})
        curve->keys[tagged].tag = 1;
    curve->keys[2].keyType = VN_KEY_LOCKED;
    VN_fcvScnglAdd(curve, "box", /*select=*/0);
    vn_fcvDeleteTaggedKeys();
    EXPECT_EQ(curve->nbKeys, 4) << "nothing is selected";

    VN_selectGrafnode(VN_scngl, VN_findGlData(VN_scngl, curve, VN_GRAF_FCURVE), VN_ONLY_NODE);
    vn_fcvDeleteTaggedKeys(); // without a dialog, the locked key is kept
    ASSERT_EQ(curve->nbKeys, 2);
    EXPECT_EQ(VN_fkeyFrame(&curve->keys[0]), 1);
    EXPECT_EQ(VN_fkeyFrame(&curve->keys[1]), 20);
}
