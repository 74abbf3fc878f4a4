/*
 * Renders the current scene into a string of bytes, compares two such strings and writes them as
 * image files. Rendering runs through global state: takeSettings fills VN_ren, and a callback in
 * VN_pictureLine collects the lines while VN_image runs. A string holds three bytes per pixel, row
 * by row, and an empty one stands for a failed render, which the comparison counts as wholly
 * different.
 */
#include "tests/walk/picture.h"

#include <stdlib.h>
#include <unistd.h>

#include <utility>
#include <vector>

#include "core/database/playctrl.h"
#include "core/matter/camera.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/instance.h"
#include "core/picture/png.h"
#include "core/render/driver.h"
#include "core/render/render_scene.h"
#include "core/system/process.h"

static constexpr int width = 480, height = 320;

// Switches off all that makes the render slow or blurs it.
static void takeSettings()
{
    VN_ren = VN_defaultControl;
    VN_ren.renmode = 0; // renders the scene as it stands
    VN_ren.xres = width;
    VN_ren.yres = height;
    VN_ren.renrect = {0, width - 1, 0, height - 1};
    VN_ren.ratio = 1;
    VN_ren.rstrtfrm = VN_ren.rendfrm = int16_t(VN_frameCurrent);
    VN_ren.antalias = VN_ANTIALIAS_FIXED;
    VN_ren.sampling = 1;
    VN_ren.dispfb = 0;
    VN_ren.outtofil = 1; // each line is caught when it is written
    for (int16_t *unwanted : {&VN_ren.onfields, &VN_ren.prvsbfrm, &VN_ren.rndsbfrm, &VN_ren.doshadow,
                              &VN_ren.doreflct, &VN_ren.dorefrct, &VN_ren.fade.fadactiv, &VN_ren.fog.fogactiv,
                              &VN_ren.finframe, &VN_ren.jump, &VN_ren.dotabs})
        *unwanted = 0;
}

std::string renderedScene()
{
    VN_Camera camera = {};
    VN_resetCamera(&camera, VN_CAMERA_PERSPECTIVE);
    camera.viewType = VN_VIEW_PERSPECTIVE;
    camera.position = {12, 9, 60};
    camera.interest = {-1, 0.5f, 0};
    camera.aspect = float(width) / height;
    camera.fov = 0.45f;

    std::string pixels(size_t(3 * width * height), 0);
    VN_pictureLine = [&](int line, int count, const uint8_t *const(&channels)[4]) {
        for (int x = 0; x < count && count == width; ++x)
            for (int i = 0; i < 3; ++i)
                pixels[size_t((line * width + x) * 3 + i)] = char(channels[i][x]);
        return true;
    };
    takeSettings();
    VN_setRegisterInstMatArraysBool(1);
    const int former = std::exchange(VN_standaloneRenderer, 1); // no questions and no display
    if (const vn_RenderScene scene(vn_isShown); !VN_image(&camera, scene))
        pixels.clear();
    VN_standaloneRenderer = former;
    VN_pictureLine = nullptr;
    return pixels;
}

int differingPixels(const std::string &a, const std::string &b)
{
    if (a.size() != b.size() || a.empty())
        return width * height;
    const auto differs = [&](int x, int y) {
        const size_t at = size_t(3 * (y * width + x));
        // One channel is enough: 100 against 112 still passes as equal, 100 against 113 doesn't.
        for (size_t i = at; i < at + 3; ++i)
            if (abs(int(uint8_t(a[i])) - int(uint8_t(b[i]))) > 12)
                return true;
        return false;
    };
    int count = 0;
    // The border is left out so that the 3 by 3 block around each pixel stays inside the picture.
    for (int y = 1; y < height - 1; ++y)
        for (int x = 1; x < width - 1; ++x) {
            if (!differs(x, y))
                continue;
            int around = 0;
            for (int i = 0; i < 9; ++i)
                around += differs(x + i % 3 - 1, y + i / 3 - 1);
            // The block includes the pixel itself. A straight line one pixel wide fills 3 of 9 and
            // is ignored, while the straight edge of a solid area fills 6 and counts.
            count += around >= 6;
        }
    return count;
}

void keepPictures(const std::string &folder, const std::string &before, const std::string &after)
{
    for (const auto &[name, picture] : {std::pair("before", before), std::pair("after", after)}) {
        std::vector<uint32_t> pixels;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width && picture.size() == size_t(3 * width * height); ++x) {
                const auto *colour = reinterpret_cast<const uint8_t *>(&picture[size_t(3 * (y * width + x))]);
                // Red goes into the lowest byte and alpha is 255: red 1, green 2, blue 3 gives
                // 0xff030201.
                pixels.push_back(colour[0] | uint32_t(colour[1]) << 8 | uint32_t(colour[2]) << 16 |
                                 0xff000000u);
            }
        // A picture of the wrong size, such as an empty one, has added no pixels and gets no file.
        if (!pixels.empty())
            writePng((folder + "/" + std::to_string(getpid()) + "." + name + ".png").c_str(), width, height,
                     pixels.data());
    }
}
