/*
 * Opens a window on the simulated screen before each test and replaces the process-wide clock, so
 * that a pause only adds its seconds to passed. A derived fixture has to call this SetUp before
 * its own steps and this TearDown after them.
 */
#pragma once

#include <gtest/gtest.h>

#include "draw/graphic_start.h"
#include "draw/interface_colours.h"
#include "editor/system/hardware.h"
#include "editor/ui/canvas.h"
#include "editor/ui/event.h"
#include "platform/gl/gl_test.h"
#include "platform/irix/clock.h"
#include "tests/built.h"
#include "tests/editor/transcript.h"

// The main window as the application opens it, with simulated input by gl::play. Pauses take no time.
class MainWindow : public testing::Test
{
  protected:
    void SetUp() override
    {
        unsetenv("DISPLAY");
        gl::resetAll();
        passed = 0;
        clock = irix::setClock({[] { return passed; }, [](double seconds) { passed += seconds; }});
        VN_checkHardware();
        gl::noborder();
        gl::prefposition(0, 1279, 0, 1023);
        VN_sysid = gl::winopen("main");
        VN_graphicInit();
        VN_canvasReadColor(built("rsrc/Colours.rsrc").c_str(), /*verbose=*/1);
        VN_initEvent();
    }
    void TearDown() override
    {
        // Comes before the reset, while the window is still there to record.
        transcriptScreen();
        gl::play({});
        while (VN_getEvent()) {
        }
        VN_sysid = 0;
        gl::resetAll();
        irix::setClock(clock);
    }

    // Static because the clock's lambdas capture nothing.
    static inline double passed = 0; // seconds

  private:
    irix::Clock clock;
};
