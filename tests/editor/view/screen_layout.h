/*
 * Puts a screen of four views into the program's global state for the length of a test and takes
 * it out again. LayoutText produces a layout as text, FourViews::read saves such text to a
 * temporary file and passes it to the program's reader, and the FourViews constructor keeps the
 * result of its first read for later tests. The destructor compares the screen before it puts the
 * earlier canvas back. The ScreenLayout fixture ties this lifetime to SetUp and TearDown. As the
 * state is global, two FourViews should not be alive at once.
 */
#pragma once

#include <fstream>
#include <gtest/gtest.h>
#include <optional>
#include <string>

#include "core/matter/camera.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "draw/graphic_start.h"
#include "editor/system/hardware.h"
#include "editor/ui/canvas.h"
#include "editor/ui/message_field.h"
#include "editor/view/display_modes.h"
#include "editor/view/layout.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl_test.h"
#include "tests/built.h"
#include "tests/editor/transcript.h"

// The text of a layout: 2 x 2 views of 300 x 200 pixels, the lower left corner at (100, 100)
struct LayoutText {
    // Both counts go into the header as they stand. nbKinds is not derived from kinds, so a test
    // that changes one must decide about the other.
    int nbViews = 4, nbKinds = 9, firstPosition = 1000;
    std::string kinds = "2010 2008 2007 2004 2009 2003 2002 2001 2000"; // in any order

    std::string write() const
    {
        std::string text = "# A layout\nTitle\n" + std::to_string(nbViews) + " views\n" +
                           std::to_string(nbKinds) + " kinds\n";
        for (int i = 0; i < nbViews; ++i) {
            // Views fill a column from the bottom up before the next column starts: view 1 is at
            // (100, 300), view 2 at (400, 100) and view 3 at (400, 300). Four menus per view give
            // the ids 1 to 16 without a gap.
            const int x = i / 2 * 300 + 100, y = i % 2 * 200 + 100, menu = 4 * i;
            text += "View " + std::to_string(i) + "\n" + std::to_string(firstPosition + i) + " 1 0 1\n" +
                    std::to_string(x) + " " + std::to_string(y) + " " + std::to_string(x + 299) + " " +
                    std::to_string(y + 199) + "\n";
            text += menuText(menu + 1, {"FRONT", "TOP", "RIGHT", "PERSP", "ORTHO", "FCURVE", "SCHEM", "DOPE",
                                        "SHEET", "Inactive"});
            text += menuText(menu + 2, {"WIRE", "SHADE", "ROTO-W", "ROTO-SH", "DEPTH", "GHOST", "MATTE"});
            text += menuText(menu + 3, {"Light", "Model", "Motion", "Matter"});
            text += menuText(menu + 4, {"First"}) + "\n";
        }
        // A number takes four digits and a space, hence the step of five: the starts 0, 5, ... 40
        // give nine kinds. Numbers of another length would be cut wrongly.
        for (size_t start = 0; start < kinds.size(); start += 5)
            text += kindText(std::stoi(kinds.substr(start, 4)));
        return text;
    }

  private:
    static std::string menuText(int id, std::initializer_list<const char *> entries)
    {
        std::string text = std::to_string(id) + "\n1\n" + std::to_string(entries.size()) + "\n";
        for (const char *entry : entries)
            text += "3\n" + std::string(entry) + "\n";
        return text;
    }
    static std::string kindText(int kind)
    {
        const bool perspective = kind == VN_VIEW_PERSPECTIVE;
        const std::string number = std::to_string(kind);
        // The number is also the camera's z position, so kind 2003 is at 0 0 2003 and the cameras
        // read from different entries can be told apart.
        return "name Camera" + number + " kind " + number + " layout 1 angles 0 mode " +
               (perspective ? "1 fov 0.8 aspect 1.2 near 0.1" : "0 fov 20 aspect 1 near -9000") +
               " far 9000 position 0 0 " + number + " interest 0 0 0 yaw 0 pitch 0 roll 0\n" +
               "show grid 1 axis 1 rulers 0 field 1 snap 0 snap 0 snap 0 steps 1 1 1 spacing 1 2 3 magnet 0 "
               "type 0\n" +
               "horizontal type 1 shown 0 size 30 ticks 5\nvertical type 2 shown 0 size 60 ticks 10\n";
    }
};

// The screen with its four views: front, top, right and perspective. Each test starts with the views as they were read.
struct FourViews {
    static int read(const std::string &text)
    {
        const std::string path = testing::TempDir() + "views.rsrc";
        // The unnamed stream is closed at the end of this statement, so the text is complete on
        // disk before it is read.
        std::ofstream(path) << text;
        return VN_windowReadInit(path.c_str());
    }

    // The canvas is saved in the initializer, before anything below can change it.
    FourViews() : former(VN_template)
    {
        unsetenv("DISPLAY");
        gl::resetAll();
        gl::prefposition(0, 1279, 0, 1023);
        gl::noborder();
        VN_checkHardware();
        VN_sysid = gl::winopen("main");
        gl::doublebuffer();
        gl::gconfig();
        VN_graphicInit();
        VN_canvasReadColor(built("rsrc/Colours.rsrc").c_str(), 1);

        // The views exist until the process ends, as in the program.
        static const VN_Canvas layout = (read(LayoutText().write()), VN_template);
        // The static above is filled once per process, by reading and then copying VN_template.
        // Later tests get that copy without reading again.
        VN_template = layout;
        // The outer bounds of all four views: 100 + 2 * 300 - 1 = 699 and 100 + 2 * 200 - 1 = 499.
        vn_layoutFrame = {100, 699, 100, 499};
        for (int i = 0; i < 4; ++i) {
            VN_template.views[i].prevSlot = VN_SLOT_SCHEMATIC;
            VN_template.views[i].displayType = VN_DISPLAY_WIRE;
            for (int slot = 0; slot < NB_VIEW_KINDS; ++slot) {
                // Assigning the canvas brings back the camera pointers but not what they point to,
                // so a camera moved by an earlier test has to be reset slot by slot.
                VN_cameraTransfer(&vn_camDefaults[slot], VN_template.views[i].slots[slot].camera);
                vn_windowNoteHeight(&VN_template.views[i], slot);
            }
        }
    }
    ~FourViews()
    {
        if (VN_sysid > 0) // else the test had a user, who has closed the window
            compareScreen();
        // Works on VN_template.views, so it has to run before the former canvas is assigned.
        for (int i = 0; i < 4; ++i) {
            VN_dispModeToggle(&VN_template.views[i], VN_DISPLAY_WIRE);
            VN_setCurrentCam(&VN_template.views[i], i);
        }
        VN_windowResetAll();
        VN_template = former;
        VN_sysid = 0;
        gl::resetAll();
    }
    // A copy would run the destructor a second time, and so compare the screen and replace the
    // global canvas twice.
    FourViews(const FourViews &) = delete;

    // Compares what the user sees when the program waits. Messages are compared as texts, since they may contain names
    // of temporary folders.
    static void compareScreen()
    {
        // The transcript is taken last, after both refreshes, so that it shows the finished screen
        // and not one with changes still pending.
        vn_statusNoteInput();
        VN_displayStatus("");
        vn_refreshChanged();
        vn_refreshNow();
        transcriptScreen();
    }

  private:
    VN_Canvas former;
};

class ScreenLayout : public testing::Test
{
  protected:
    // The optional lets the views be built here and destroyed in TearDown, rather than with the
    // fixture object. Their destructor does the comparison of the screen.
    void SetUp() override { views.emplace(); }
    void TearDown() override { views.reset(); }

    static int read(const std::string &text) { return FourViews::read(text); }
    // Refers to the global canvas itself, so changes through it are seen by the program. The index
    // must be 0 to 3 and is not checked.
    static __VN_Grafport &view(int i) { return VN_template.views[i]; }

    // Lists the indices of the visible views in ascending order: "0123" if all are shown, "3" if
    // just the last one is, and an empty text if none is.
    static std::string visible()
    {
        std::string text;
        for (int i = 0; i < 4; ++i)
            if (view(i).visible)
                text += std::to_string(i);
        return text;
    }

  private:
    std::optional<FourViews> views;
};
