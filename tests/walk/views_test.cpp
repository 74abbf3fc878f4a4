// The views show all that the samples contain, with all marks for editing. Their pictures are compared with the accepted
// ones. To see them, set LUMACAST_PICTURES to a folder for the pictures

#include <filesystem>
#include <gtest/gtest.h>
#include <sstream>
#include <stdlib.h>

#include "core/database/shown_parts.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "core/picture/png.h"
#include "core/system/status.h"
#include "editor/ui/message_field.h"
#include "editor/view/display_modes.h"
#include "editor/view/framing.h"
#include "editor/view/gadgets.h"
#include "editor/view/layout.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl_test.h"
#include "tests/accepted.h"
#include "tests/walk/program.h"

namespace
{

class Views : public testing::TestWithParam<std::string>
{
  protected:
    static void SetUpTestSuite() { compareWithAccepted(); }

    static void look(const char *at, std::ostream &text)
    {
        vn_statusNoteInput();
        VN_displayStatus("");
        vn_refreshAll();
        vn_refreshNow();
        const gl::Image screen = gl::displayed();
        text << at << " " << std::hex << gl::checksum(screen) << "\n";
        if (const char *folder = getenv("LUMACAST_PICTURES"))
            writePng((std::string(folder) + "/" + GetParam() + " " + at + ".png").c_str(), screen.width,
                     screen.height, screen.pixels.data());
    }
};

} // namespace

TEST_P(Views, ShowAllOfASample)
{
    ASSERT_TRUE(walkedProgram().isReady);
    addToAccepted(toldByChild([](std::ostream &text) {
        if (loadSample(GetParam()).scene.empty())
            text << "no scene\n";
        vn_unselectAll();
        VN_graflistSetMultiSelection(vn_currentGrafList(), 1);
        VN_autozoom();
        look("lines", text);
        for (int part = 0; part < VN_SHOWN_PARTS; ++part)
            vn_showPart(VN_ShownPart(part), 1);
        look("marks of unselected objects", text);
        for (__VN_GrafNode *node : vn_nodes(vn_currentGrafList()))
            VN_selectGrafnode(vn_currentGrafList(), node, VN_SELECT_NODE);
        look("marks of selected objects", text);
        for (const VN_ShownPart part : {VN_SHOWN_POINTS, VN_SHOWN_LINES, VN_SHOWN_NORMALS, VN_SHOWN_TAGS})
            vn_showPart(part, 0);
        VN_dispModeToggle(VN_mdlPers, VN_DISPLAY_SHADE);
        look("surfaces", text);
        VN_dispModeToggle(VN_mdlPers, VN_DISPLAY_WIRE);
        for (const auto &[slot, name] : {std::pair(VN_SLOT_SCHEMATIC, "schematic"),
                                         {VN_SLOT_DOPESHEET, "dope sheet"},
                                         {VN_SLOT_SPREADSHEET, "spreadsheet"}}) {
            vn_windowPrepareKind(VN_mdlPers, slot);
            vn_windowCameraMenuSet(VN_mdlPers, slot);
            vn_windowDrawAllInBoth();
            look(name, text);
        }
    }));
}

INSTANTIATE_TEST_SUITE_P(All, Views,
                         testing::Values("bent_models", "carved_models", "custom_effects", "fairground",
                                         "sailing_boat", "shape_shifters", "skinned_limbs", "walking_figure",
                                         "workshop", "wrecking_ball"),
                         [](const auto &sample) { return sample.param; });
