/*
 * Base for tests that draw curves and look at the pixels. The camera stands above the middle (100,
 * 100) and its picture is 200 units high, as many as the viewport has pixels, so tests can use the
 * same numbers for places in the scene and in the window. Tests draw through show, which sets the
 * projection first, and then ask isDrawnAt.
 */
#pragma once

#include "core/matter/camera.h"
#include "core/model/view.h"
#include "draw/view_projection.h"
#include "samples/write_picture.h"
#include "tests/gl/screen.h"

// A front view in which one unit is one pixel: x and y go from 0 to 200
class ViewOfCurves : public Screen
{
  protected:
    void SetUp() override
    {
        Screen::SetUp();
        window = open(0, 0, 200, 200);
        gl::RGBmode();
        gl::gconfig();
        gl::cpack(WHITE);

        camera.viewType = VN_VIEW_FRONT;
        camera.position = {100, 100, 500};
        camera.interest = {100, 100, 0};
        camera.nearPlane = 1;
        camera.farPlane = 1000;
        camera.fov = 200;
        camera.aspectScale = 1;
        view.camera = &camera;
        view.viewport = {0, 199, 0, 199};
    }

    static void pointAt(float x, float y)
    {
        gl::setvaluator(gl::MOUSEX, int(x), 0, 1279);
        gl::setvaluator(gl::MOUSEY, int(y), 0, 1023);
    }

    template <class Draw>
    void show(Draw draw)
    {
        VN_setProjectionMatrix(&view);
        draw();
        // Pictures are written only on request, one for each test, named after it.
        if (const char *folder = getenv("LUMACAST_PICTURES")) {
            const auto *test = testing::UnitTest::GetInstance()->current_test_info();
            writePicture(window, (std::string(folder) + "/" + test->name() + ".png").c_str());
        }
    }

    // True if something is drawn at this place or right beside it.
    static bool isDrawnAt(double x, double y)
    {
        // Looks at 3 x 3 pixels, since rounding can move a line by one. The mask leaves out the
        // top byte; black counts as empty.
        for (int i = -1; i <= 1; ++i)
            for (int j = -1; j <= 1; ++j)
                if (value(int(x) + i, int(y) + j) & 0xffffff)
                    return true;
        return false;
    }

    VN_Camera camera = {};
    __VN_Grafport view = {};
    int window = 0;
};
