#pragma once

#include <deque>
#include <gtest/gtest.h>
#include <string>
#include <vector>

#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "draw/graphic_start.h"
#include "editor/system/hardware.h"
#include "editor/ui/canvas.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "platform/gl/gl_test.h"
#include "tests/built.h"
#include "tests/editor/transcript.h"

// The main window with the colours of dialogs, and dialogs that are defined by text
struct DialogScreen : testing::Test {
    void SetUp() override
    {
        unsetenv("DISPLAY");
        gl::resetAll();
        VN_checkHardware();
        gl::noborder();
        gl::prefposition(0, VN_xmaxscreen, 0, VN_ymaxscreen);
        VN_sysid = gl::winopen("main");
        VN_graphicInit();
        VN_canvasReadColor(built("rsrc/Colours.rsrc").c_str(), /*verbose=*/1);
        gl::play({gl::pointer(1, 1)}); // as if a user were there
    }
    void TearDown() override
    {
        transcriptScreen();
        vn_dialogCloseId(0); // all
        for (__VN_Dialog &dialog : dialogs)
            VN_dialogDispose(&dialog);
        VN_sysid = 0;
        VN_rgbActive = VN_rgbmode = 0;
        gl::resetAll();
    }

    // Defines a dialog in the middle of the screen. Items are written as "2,"Ok",10,10,90,34,0", without their number.
    __VN_Dialog *define(const std::vector<std::string> &items, int width = 400, int height = 200)
    {
        const int number = 100 + int(dialogs.size());
        std::string text = std::to_string(number) + ",\"Title\"," + std::to_string(items.size()) +
                           ",0,0,0,0," + std::to_string(width) + "," + std::to_string(height) + "\n";
        for (size_t i = 0; i < items.size(); ++i)
            text += std::to_string(i + 1) + "," + items[i] + "\n";
        FILE *file = fmemopen(text.data(), text.size(), "r");
        __VN_Dialog *dialog = &dialogs.emplace_back();
        vn_dialogRead(file, dialog);
        fclose(file);
        return dialog;
    }

    // Returns the pixels in the middle of the screen, where dialogs open, as the user sees them when the program waits.
    enum { LEFT = 400, LOW = 380, WIDTH = 480, HEIGHT = 260 };
    static std::vector<uint32_t> seen()
    {
        vn_dialogsShowChanges();
        std::vector<uint32_t> pixels(WIDTH * HEIGHT);
        gl::readdisplay(LEFT, LOW, LEFT + WIDTH - 1, LOW + HEIGHT - 1, pixels.data());
        return pixels;
    }

    std::deque<__VN_Dialog> dialogs;
};
