/*
 * Checks what a mouse click does to a hierarchy of models while a key mode is active. Each test
 * calls click, which sets the global mode, puts a model under the simulated pointer and passes the
 * event to VN_checkSupra, whose result tells whether the click was used up. The effects are then
 * read from the list, by names or by node colours, or from the messages. The mode and the canvas
 * mask are global, so TearDown clears them, and it also checks that the list is still sound.
 */
#include <optional>

#include "core/model/graflist/colour.h"
#include "core/model/history.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "draw/interface_colours.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/keymode.h"
#include "editor/ui/status.h"
#include "tests/database/current_scene.h"
#include "tests/editor/view/pointer.h"

namespace
{

// A click in a view while a key is held. The scene contains a hierarchy: a body with a leg and an arm, which has a
// hand.
struct HeldClick : CurrentScene {
    void SetUp() override
    {
        CurrentScene::SetUp();
        // The tests compare names with fixed strings, so names must stay as they are given.
        // TearDown switches this on again for other tests.
        VN_uniqueNameFlag = 0;
        body = newModel("body");
        arm = newModel("arm", body);
        newModel("hand", arm);
        newModel("leg", body);
        VN_graflistAddData(list, body, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // Tests delete models through the list, which would leave stale pointers here. TearDown
        // collects the roots that remain.
        models.clear();
        pointer.emplace();
    }

    void TearDown() override
    {
        pointer.reset();
        VN_supraMode = VN_KEYMODE_NIL;
        VN_canvasMask = 0;
        EXPECT_STREQ(VN_graflistFault(list), nullptr);
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            if (node->type == VN_GRAF_MODEL)
                models.push_back(vn_modelOf(node));
        VN_historyDispose();
        CurrentScene::TearDown();
        VN_uniqueNameFlag = 1;
    }

    bool click(VN_TSupraMode mode, int button, __VN_Model *under, int allowed = VN_KEYS_ALL)
    {
        VN_supraMode = mode;
        // Without a model there is nothing under the pointer, which makes the click a miss.
        Pointer::under = VN_findGlData(list, under, VN_GRAF_ANY);
        pointer->event.code = button;
        return VN_checkSupra(&pointer->event, allowed);
    }

    std::string names() const
    {
        std::string all;
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            all += std::string(all.empty() ? "" : " ") + VN_grafnodeGetName(node);
        return all;
    }

    __VN_Model *body, *arm;
    std::optional<Pointer> pointer;
};

TEST_F(HeldClick, DeletesTheModelItsBranchOrItsTree)
{
    // Where only the keys of the camera are allowed, the click still counts as used.
    EXPECT_TRUE(click(VN_KEYMODE_DELETE, gl::LEFTMOUSE, arm, VN_KEYS_CAMERA));
    const std::string all = names();
    VN_standaloneRenderer = 1; // makes messages single lines
    testing::internal::CaptureStderr();
    EXPECT_TRUE(click(VN_KEYMODE_DELETE, gl::LEFTMOUSE, arm));
    EXPECT_EQ(all, names()); // a model with children only loses its geometry
    EXPECT_EQ("arm still holds its parts. The middle mouse button deletes them, too.\n",
              testing::internal::GetCapturedStderr());
    testing::internal::CaptureStderr();
    EXPECT_TRUE(click(VN_KEYMODE_DELETE, gl::MIDDLEMOUSE, arm));
    EXPECT_EQ("arm deleted.\n", testing::internal::GetCapturedStderr()) << "it may lie behind something else";
    VN_standaloneRenderer = 0;
    EXPECT_EQ("body leg", names());
    // The arm has gone, so the first son of the body is the leg. The right button deletes the
    // whole tree even when it hits a part, which empties the list.
    EXPECT_TRUE(click(VN_KEYMODE_DELETE, gl::RIGHTMOUSE, body->son));
    EXPECT_EQ("", names());
}

TEST_F(HeldClick, PaintsTheModelItsBranchOrItsTree)
{
    // Clears all node colours, clicks on the arm and returns the names of the nodes that now have
    // the selected colour, each with a space behind it.
    const auto painted = [this](int button) {
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            node->colour = 0;
        click(VN_KEYMODE_COLORBOX, button, arm);
        std::string all;
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            if (node->colour == VN_colorSelect + VN_color1 + VN_select7WM)
                all += std::string(VN_grafnodeGetName(node)) + " ";
        return all;
    };
    EXPECT_EQ("", painted(gl::LEFTMOUSE)); // the colour box isn't open
    VN_canvasMask = COLOUR_BOX_SHOWN;
    EXPECT_EQ("arm ", painted(gl::LEFTMOUSE));
    EXPECT_EQ("arm hand ", painted(gl::MIDDLEMOUSE));
    // The root comes first in the list, so these five letters suffice to show that the paint went
    // up from the arm to the body.
    EXPECT_EQ(std::string("body "), painted(gl::RIGHTMOUSE).substr(0, 5));
}

TEST_F(HeldClick, ThatMissesLeavesNoNameOfTheFormerSelection)
{
    const TemporaryValue window(VN_sysid, gl::winget());
    for (const VN_TSupraMode mode :
         {VN_KEYMODE_SELECT, VN_KEYMODE_RECTANGULAR_SELECT, VN_KEYMODE_RECTANGULAR_UNSELECT}) {
        VN_displayStatus("arm");
        // The message must be there before the click, or an empty one afterwards would prove
        // nothing.
        ASSERT_STREQ("arm", VN_currentMsg);
        EXPECT_TRUE(click(mode, gl::LEFTMOUSE, /*under=*/nullptr));
        EXPECT_STREQ("", VN_currentMsg);
    }
}

TEST_F(HeldClick, InASpreadsheetIsLeftToIt)
{
    // A spreadsheet gets the clicks that select and those without a key, hence the false results.
    // Zooming is still handled here, and a deletion is used up without deleting anything.
    pointer->camera.viewType = VN_VIEW_SPREADSHEET;
    EXPECT_FALSE(click(VN_KEYMODE_SELECT, gl::LEFTMOUSE, arm));
    EXPECT_TRUE(click(VN_KEYMODE_ZOOM, gl::LEFTMOUSE, arm));
    const std::string all = names();
    EXPECT_TRUE(click(VN_KEYMODE_DELETE, gl::RIGHTMOUSE, arm));
    EXPECT_EQ(all, names());
    EXPECT_FALSE(click(VN_KEYMODE_NIL, gl::LEFTMOUSE, arm));
}

} // namespace
