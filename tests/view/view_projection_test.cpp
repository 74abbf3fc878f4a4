/*
 * Runs one table of camera changes through two pipelines and compares the projection matrices they
 * produce. Each case starts from the same perspective camera, lets its callback alter a few
 * fields, then hangs the camera on a view. VN_setProjectionMatrix leaves its result in the GL
 * state, where getmatrix picks it up, while the software side keeps its own matrix that is read
 * back separately.
 */
#include <functional>

#include "core/matter/camera.h"
#include "core/view/soft_pipeline.h"
#include "core/view/view.h"
#include "tests/gl/screen.h"

struct ViewProjection : Screen {
};

// The two pipelines differ in depth alone.
TEST_F(ViewProjection, ShowsWhatTheSoftwarePipelineShows)
{
    const struct {
        const char *what;
        std::function<void(VN_Camera &)> change;
    } cases[] = {
        {"level", [](VN_Camera &) {}},
        {"rolled", [](VN_Camera &camera) { camera.rotation.z = 0.5f; }},
        {"from above",
         [](VN_Camera &camera) {
             camera.position = {1, 9, -2}, camera.rotation.z = 0.25f;
         }},
        {"from below",
         [](VN_Camera &camera) {
             camera.position = {1, -9, -2};
         }},
        {"orthographic", [](VN_Camera &camera) { camera.viewType = VN_VIEW_ORTHOGRAPHIC, camera.fov = 7; }},
        {"zoomed in beside the middle",
         [](VN_Camera &camera) {
             camera.pictureFit = 1;
             camera.zoom = 3;
             camera.pan[0] = 0.2f;
             camera.pan[1] = -0.1f;
         }},
        {"through a window of its own", [](VN_Camera &camera) {
             camera.projPlaneActive = 1;
             camera.projPlaneDistance = 2;
             camera.projPlaneWidth = 1.5f;
             camera.projPlaneHeight = 1;
             camera.projPlaneOffset[0] = 0.3f;
         }}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        VN_Camera camera = {};
        camera.viewType = VN_VIEW_PERSPECTIVE;
        camera.position = {4, 3, 8};
        camera.interest = {1, 0, -2};
        camera.fov = 0.8f;
        camera.nearPlane = 0.5f;
        camera.farPlane = 100;
        camera.zoom = camera.aspectScale = 1;
        camera.aspect = 2;
        // Runs after the defaults and before either pipeline reads the camera, so a case states
        // only what differs; "level" changes nothing.
        c.change(camera);
        __VN_Grafport view = {};
        view.camera = &camera;
        // The bounds are inclusive: 200 by 100 pixels, which agrees with the aspect of 2.
        view.viewport = {0, 199, 0, 99};

        VN_setProjectionMatrix(&view);
        float ours[4][4], soft[4][4];
        gl::getmatrix(ours);
        vn_softsetcam(&view, &camera);
        vn_softgetmatrix(soft);
        // Column 2 gives the depth when points are row vectors, so only x, y and w are compared.
        for (int row = 0; row < 4; ++row)
            for (const int column : {0, 1, 3})
                EXPECT_NEAR(ours[row][column], soft[row][column], 0.02) << row << " " << column;
    }
}
