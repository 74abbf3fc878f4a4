// The views show all that the samples contain, with all marks for editing. Their pictures are compared with the
// accepted ones. To see them, set LUMACAST_PICTURES to a folder for the pictures

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <set>
#include <sstream>
#include <stdlib.h>

#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/scenefile.h"
#include "core/database/shown_parts.h"
#include "core/geometry/digest.h"
#include "core/model/current_scene.h"
#include "core/model/delete_all.h"
#include "core/model/graflist.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "editor/ui/message_field.h"
#include "editor/view/display_modes.h"
#include "editor/view/framing.h"
#include "editor/view/gadgets.h"
#include "editor/view/layout.h"
#include "editor/view/postscript.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl_test.h"
#include "tests/accepted.h"
#include "tests/editor/transcript.h"
#include "tests/walk/program.h"

namespace
{

// Both kinds of tests share this fixture. Those declared with TEST_P get a sample's name from
// GetParam(); the one declared with TEST_F has no parameter and must not call it.
class Views : public testing::Test, public testing::WithParamInterface<std::string>
{
  protected:
    static void SetUpTestSuite() { compareWithAccepted(); }

    // Adds a line with the name of the step and the checksum of the screen, and keeps the picture
    // under the names of the test and the step, as in "ShowAllOfASample/fairground lines". Each
    // step of a test therefore needs a name of its own.
    static void tellScreen(const char *at, std::ostream &text)
    {
        // The status line is emptied and the views are redrawn before the checksum is taken, as it
        // covers whatever is displayed at that moment.
        vn_statusNoteInput();
        VN_displayStatus("");
        vn_refreshContents();
        vn_refreshNow();
        text << at << " " << std::hex << gl::checksum(gl::displayed()) << "\n";
        keepScreen(std::string(testing::UnitTest::GetInstance()->current_test_info()->name()) + " " + at);
    }
};

} // namespace

TEST_P(Views, ShowAllOfASample)
{
    ASSERT_TRUE(walkedProgram().isReady);
    addToAccepted(toldByChild([](std::ostream &text) {
        // A sample without a scene is told in the text and doesn't end the test, so the comparison
        // shows it.
        if (loadSample(GetParam()).scene.empty())
            text << "no scene\n";
        // Nothing may be selected for the first two pictures. Multiple selection is for the loop
        // further down, where each selected node has to join those before it instead of replacing
        // them.
        vn_unselectAll();
        VN_graflistSetMultiSelection(vn_currentGrafList(), /*on=*/1);
        VN_autozoom();
        tellScreen("lines", text);
        for (int part = 0; part < VN_SHOWN_PARTS; ++part)
            vn_setPartShown(VN_ShownPart(part), 1);
        tellScreen("marks of unselected objects", text);
        for (__VN_GrafNode *node : vn_nodes(vn_currentGrafList()))
            VN_selectGrafnode(vn_currentGrafList(), node, VN_ONLY_NODE);
        tellScreen("marks of selected objects", text);
        // These parts would be drawn over the shaded surfaces. The other parts stay shown.
        for (const VN_ShownPart part : {VN_SHOWN_POINTS, VN_SHOWN_LINES, VN_SHOWN_NORMALS, VN_SHOWN_TAGS})
            vn_setPartShown(part, 0);
        VN_dispModeToggle(VN_mdlPers, VN_DISPLAY_SHADE);
        tellScreen("surfaces", text);
        VN_dispModeToggle(VN_mdlPers, VN_DISPLAY_WIRE);
        const std::string page = walkedProgram().home / "page.ps";
        if (!VN_postscriptRefresh(VN_mdlPers, page.c_str()))
            text << "no print\n";
        // Lines with "%%" are structuring comments of PostScript, which may differ from run to run
        // without a change in the drawing, so they are left out. If the file can't be read, the
        // digest of no data is told.
        std::ifstream print(page);
        vn_Digest digest;
        for (std::string line; std::getline(print, line);)
            if (!line.starts_with("%%"))
                digest.add(line.data(), line.size());
        text << "print " << std::hex << digest.value() << "\n";
        for (const auto &[slot, name] : {std::pair(VN_SLOT_SCHEMATIC, "schematic"),
                                         {VN_SLOT_DOPESHEET, "dope sheet"},
                                         {VN_SLOT_SPREADSHEET, "spreadsheet"}}) {
            // The same view is turned into each kind and never back, so these pictures have to
            // come last.
            vn_windowPrepareKind(VN_mdlPers, slot);
            vn_windowCameraMenuSet(VN_mdlPers, slot);
            vn_windowDrawAllInBoth();
            tellScreen(name, text);
        }
    }));
}

TEST_F(Views, ShowAllThatTheRendererCanDo)
{
    ASSERT_TRUE(walkedProgram().isReady);
    addToAccepted(toldByChild([](std::ostream &text) {
        // The sample is loaded for its folder. Its own scene is deleted before the first picture.
        const std::filesystem::path folder = loadSample("render_gallery").folder;
        // A directory is listed in no particular order. The set sorts the names, so the text has
        // the same order everywhere.
        std::set<std::string> scenes;
        for (const auto &file : std::filesystem::directory_iterator(folder / "SCENES"))
            if (file.path().extension() == ".dsc")
                scenes.insert(file.path().stem());
        for (const std::string &scene : scenes) {
            VN_standaloneRenderer = 1; // no questions are asked
            VN_deleteAll();
            VN_standaloneRenderer = 0;
            // A failed scene still gets its picture, and the others follow.
            if (!VN_dbLoadScene(vn_currentDict(), VN_pDbiin, scene.c_str()))
                text << scene << " isn't loaded\n";
            VN_dispModeToggle(VN_mdlPers, VN_DISPLAY_SHADE);
            tellScreen(scene.c_str(), text);
            VN_dispModeToggle(VN_mdlPers, VN_DISPLAY_WIRE);
        }
    }));
}

// The last argument names each test after its sample instead of its index. Such names may hold
// just letters, digits and underscores, so the samples' names must too.
INSTANTIATE_TEST_SUITE_P(All, Views,
                         testing::Values("bent_models", "carved_models", "custom_effects", "fairground",
                                         "sailing_boat", "shape_shifters", "skinned_limbs", "walking_figure",
                                         "workshop", "wrecking_ball"),
                         [](const auto &sample) { return sample.param; });
