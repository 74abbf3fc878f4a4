/*
 * Renders a cube through the perspective view into numbered picture files and examines the pixels
 * that are read back. The fixture adds the four views to a current scene and sets up
 * VN_defaultControl with a small picture and two frames; tests adjust these settings, call
 * VN_renderSgi and load the results with read(). The tests cover the drawn area, proportions,
 * transparency, interruption and background pictures, and some also check that the view or camera
 * is as it was before rendering. The view, the control and the scene are shared global state, so
 * TearDown undoes the setup in a fixed order.
 */
#include <filesystem>

#include "core/geometry/primitive.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist/gprops.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/picture/picture.h"
#include "editor/render/view_render.h"
#include "editor/system/hardware.h"
#include "editor/view/draw_over.h"
#include "tests/database/current_scene.h"
#include "tests/editor/view/screen_layout.h"

namespace
{
struct ViewSequence : CurrentScene {
    void SetUp() override
    {
        CurrentScene::SetUp();
        views.emplace();
        VN_checkHardware();
        for (int i = 0; i < 4; ++i)
            VN_template.views[i].grafList = VN_procData->grafIndex;
        // Points into the global canvas, which is why the views must exist by now and why TearDown
        // clears it before they go.
        VN_mdlPers = &VN_template.views[3];

        __VN_Model *box = VN_modelAllocate("box");
        VN_modelAddDefinition(box, VN_MODELTYPE_MESH, VN_meshCube({-1, -1, -1}, {1, 1, 1}));
        VN_graflistAddData(list, box, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        models.push_back(box);

        // Saved before the first change, so that TearDown can restore all fields at once. The
        // values below ask for frames 2 and 3 at 64 x 48 pixels, 3072 in all.
        control = VN_defaultControl;
        VN_defaultControl.rleprefx = name.data();
        VN_defaultControl.xres = 64;
        VN_defaultControl.yres = 48;
        VN_defaultControl.rstrtfrm = 2;
        VN_defaultControl.rendfrm = 3;
        VN_defaultControl.rfrminc = 1;
        VN_defaultControl.outtofil = 1;
        VN_GpropsInit(&props);
        props.headLight = 1;
    }
    void TearDown() override
    {
        VN_defaultControl = control;
        VN_mdlPers = nullptr;
        // The destructor refreshes the screen once more, and the views take their grafList from
        // the scene, so the scene must be torn down after them.
        views.reset();
        CurrentScene::TearDown();
    }

    // Returns the picture of one frame. The structure starts zeroed, so callers test pixels before
    // using it, and they release the pixels with free(). The name is given without ".pic".
    VN_PictureRGBA read(int frame) const
    {
        VN_PictureRGBA picture = {};
        VN_pictureReadRGBA((name + "." + std::to_string(frame)).c_str(), &picture);
        return picture;
    }

    std::string name = testing::TempDir() + "drawn";
    std::optional<FourViews> views;
    VN_RenControl control;
    VN_GraphicProps props = {};
};
} // namespace

TEST_F(ViewSequence, WritesFramesAsTheViewShowsThem)
{
    __VN_Grafport &view = VN_template.views[3];
    // A copy, as view is a reference and would show any change made by rendering.
    const VN_Irect area = view.viewport;
    view.camera->position = {2, 3, 8};
    view.depthCue.dcNear = view.depthCue.dcFar = -1; // to be computed
    for (const VN_DisplayType display : {VN_DISPLAY_SHADE, VN_DISPLAY_DEPTH, VN_DISPLAY_GHOST}) {
        VN_renderSgi(display, &props);
        for (const int frame : {2, 3}) {
            const VN_PictureRGBA picture = read(frame);
            ASSERT_TRUE(picture.pixels) << display;
            EXPECT_EQ(64, picture.width);
            EXPECT_EQ(48, picture.height);
            // The first pixel is a corner that the cube should not reach, so its colour serves as
            // the background. Between 21 and 1999 of the 3072 pixels must differ from it:
            // something was drawn, but it did not fill the picture.
            const uint32_t ground = picture.pixels[0];
            const auto drawn = 64 * 48 - std::count(picture.pixels, picture.pixels + 64 * 48, ground);
            EXPECT_GT(drawn, 20) << display;
            EXPECT_LT(drawn, 2000) << display;
            free(picture.pixels);
        }
        // The view was in wire display before, so neither the display type nor the size used for
        // rendering may stay behind.
        EXPECT_EQ(VN_DISPLAY_WIRE, view.displayType);
        EXPECT_EQ(area.xmax, view.viewport.xmax);
    }
}

// Proportions must be right for any shape of the picture and any aspect of the camera.
TEST_F(ViewSequence, KeepsTheShapeOfThings)
{
    VN_Camera &camera = *VN_template.views[3].camera;
    VN_DepthCue &cue = VN_template.views[3].depthCue;
    cue.dcNear = cue.dcFar = -1; // to be computed
    // Looking straight along the z axis, the camera sees the cube as a centred square, whose width
    // and height can be compared directly.
    camera.position = {0, 0, 16};
    camera.interest = {0, 0, 0};
    camera.aspect = 1.18f;
    VN_defaultControl.rendfrm = 2;
    for (const VN_DisplayType display : {VN_DISPLAY_SHADE, VN_DISPLAY_DEPTH, VN_DISPLAY_GHOST})
        for (const auto &[width, height, ratio] :
             {std::tuple(240, 100, 1.0f), {100, 240, 1.0f}, {200, 100, 0.5f}}) {
            SCOPED_TRACE(testing::Message() << display << ": " << width << " x " << height);
            VN_defaultControl.xres = int16_t(width);
            VN_defaultControl.yres = int16_t(height);
            VN_defaultControl.ratio = ratio;
            VN_renderSgi(display, &props);
            const VN_PictureRGBA picture = read(2);
            ASSERT_TRUE(picture.pixels);
            // The box starts inside out. If nothing is drawn, high - low is 0 - height, and the
            // check for more than 10 fails.
            int left = width, right = 0, low = height, high = 0;
            for (int i = 0; i < width * height; ++i)
                if ((picture.pixels[i] ^ picture.pixels[0]) & 0xffffff) {
                    // The index runs row by row, so the remainder is the column and the quotient
                    // the row. The mask above leaves out the top byte, so a difference in alpha
                    // alone does not count.
                    left = std::min(left, i % width);
                    right = std::max(right, i % width);
                    low = std::min(low, i / width);
                    high = std::max(high, i / width);
                }
            free(picture.pixels);
            EXPECT_GT(high - low, 10);
            // The ratio scales widths to heights: at 0.5, a square 20 rows high should cover about
            // 40 columns, and 40 * 0.5 = 20. The tolerance of 2 allows for rounding at the edges.
            EXPECT_NEAR(float(right - left) * ratio, high - low, 2);
        }
    // The aspect may be adapted to the picture while rendering, but the camera must keep its own
    // value exactly.
    EXPECT_EQ(camera.aspect, 1.18f);
}

// Also after the dialog for shaded views, which makes the background black
TEST_F(ViewSequence, LeavesTheBackgroundOfSurfacesTransparent)
{
    VN_defaultControl.rendfrm = 2;
    // Black with full alpha, so a background that simply took over this colour would have 255 in
    // the top byte instead of 0.
    props.clearColor = {0, 0, 0, 1};
    VN_renderSgi(VN_DISPLAY_SHADE, &props);
    const VN_PictureRGBA picture = read(2);
    ASSERT_TRUE(picture.pixels);
    EXPECT_EQ(0u, picture.pixels[0] >> 24);
    free(picture.pixels);
}

TEST_F(ViewSequence, IsStoppedBetweenTwoFrames)
{
    // Frames 2 to 60 make 59 pictures, so an early stop shows in the absence of the last one.
    VN_defaultControl.rendfrm = 60;
    const std::string last = name + ".60.pic";
    for (const int key : {int(gl::ESCKEY), int(gl::MIDDLEMOUSE)}) {
        gl::qdevice(key);
        gl::play({gl::polls(3), gl::press(key), gl::release(key)});
        VN_renderSgi(VN_DISPLAY_SHADE, &props);
        EXPECT_FALSE(std::filesystem::exists(last)) << key;
        // The press and release must both have been taken from the queue, or they would act as
        // ordinary input later.
        EXPECT_EQ(gl::qtest(), 0) << "it means nothing else";
    }
    // Without a key the same sequence runs to its end. This shows that the missing file above was
    // due to the key, and that an earlier stop has no lasting effect.
    VN_renderSgi(VN_DISPLAY_SHADE, &props);
    EXPECT_TRUE(std::filesystem::exists(last));
}

// The background of each frame must be the picture with the frame's number.
TEST_F(ViewSequence, WritesPicturesBehindTheScene)
{
    __VN_Grafport &view = VN_template.views[3];
    view.camera->position = {2, 3, 8};
    view.camera->pictureFit = 0;
    const std::string behind = testing::TempDir() + "ground";
    // Three even greys, 40, 80 and 120. Picture 1 is never the right background for frames 2 and
    // 3, so numbering that started from 1 would be noticed.
    for (const int frame : {1, 2, 3}) {
        std::vector<uint8_t> plane(64 * 48, uint8_t(40 * frame));
        VN_Picture picture = {64, 48, 1, VN_FIELD_BOTH, 0, plane.data(), plane.data(), plane.data(), nullptr};
        ASSERT_EQ(1, VN_pictureWrite((behind + "." + std::to_string(frame) + ".pic").c_str(), &picture,
                                     /*comment=*/nullptr));
    }
    // The name has neither number nor extension; with dovSequence set, the picture is chosen by
    // frame.
    view.rotoSettings.dovName = strdup(behind.c_str());
    view.rotoSettings.dovSequence = 1;

    for (const VN_DisplayType display : {VN_DISPLAY_ROTO_W, VN_DISPLAY_ROTO_SH}) {
        // Removes the results of the previous display type, which could otherwise be read in place
        // of pictures that were not written.
        for (const int frame : {2, 3})
            remove((name + "." + std::to_string(frame) + ".pic").c_str());
        VN_renderSgi(display, &props);
        for (const int frame : {2, 3}) {
            SCOPED_TRACE(testing::Message() << display << ", frame " << frame);
            const VN_PictureRGBA picture = read(frame);
            ASSERT_TRUE(picture.pixels);
            // Repeats the grey in all three colour bytes: frame 2 gives 80, or 0x505050, and frame
            // 3 gives 120, or 0x787878.
            const uint32_t ground = 0x10101u * uint32_t(40 * frame);
            const auto uncovered =
                std::count_if(picture.pixels, picture.pixels + 64 * 48,
                              [ground](uint32_t pixel) { return (pixel & 0xffffff) == ground; });
            // More than 1000 pixels must show exactly this background, and at least 21 must be
            // covered by the cube.
            EXPECT_GT(uncovered, 1000);
            EXPECT_LT(uncovered, 64 * 48 - 20);
            free(picture.pixels);
        }
    }
    // The name was allocated by strdup above. The view outlives the test and is refreshed in
    // TearDown, so its rotoscopy is initialised again instead of keeping a pointer to freed
    // memory.
    free(view.rotoSettings.dovName);
    vn_dropDrawOverSlots(&view);
    VN_initRotoscopy(&view);
}

// A background photograph that is larger than the view must be rendered in full size.
TEST_F(ViewSequence, KeepsTheSizeOfThePictureBehind)
{
    __VN_Grafport &view = VN_template.views[3];
    const VN_Irect frame = view.frame;
    // Larger in both directions than the 300 x 200 pixels of the view, so a picture limited to the
    // view's size could not fill it.
    const int width = 720, height = 500;
    VN_defaultControl.xres = width;
    VN_defaultControl.yres = height;
    VN_defaultControl.rendfrm = 2;
    const std::string behind = testing::TempDir() + "photograph";
    std::vector<uint8_t> plane(width * height, 90);
    VN_Picture photograph = {width,        height,       1,      VN_FIELD_BOTH, 0, plane.data(),
                             plane.data(), plane.data(), nullptr};
    ASSERT_EQ(1, VN_pictureWrite((behind + ".pic").c_str(), &photograph, /*comment=*/nullptr));
    // Here dovSequence is not set, and the file has no frame number in its name.
    view.rotoSettings.dovName = strdup(behind.c_str());

    for (const VN_DisplayType display : {VN_DISPLAY_ROTO_W, VN_DISPLAY_ROTO_SH}) {
        remove((name + ".2.pic").c_str());
        VN_renderSgi(display, &props);
        const VN_PictureRGBA picture = read(2);
        ASSERT_TRUE(picture.pixels) << display;
        // The four corners are the pixels 0, 719, 359280 and 359999. The grey 90 is 0x5a, so
        // finding it in all of them shows that the photograph reaches every edge.
        for (const int corner : {0, width - 1, width * (height - 1), width * height - 1})
            EXPECT_EQ(0x5a5a5au, picture.pixels[corner] & 0xffffff) << display << ", pixel " << corner;
        free(picture.pixels);
    }
    // Rendering at 720 x 500 must not leave the view on the screen with another width.
    EXPECT_EQ(frame.xmax, view.frame.xmax);
    free(view.rotoSettings.dovName);
    vn_dropDrawOverSlots(&view);
    VN_initRotoscopy(&view);
}
