// The colour reduction, with a simulated user

#include "dialogs/browser.h"
#include "dialogs/colour_reduction.h"
#include "dialogs/palette_parameters.h"
#include "editor/palette/reduction_dialog.h"
#include "tests/editor/database/scene_user.h"
#include "tests/picture/grey_picture.h"

using namespace dialogs;
using enum dialogs::colour_reduction::Item;

// Drives the dialog by scripts: each list in user.dialogs is for one dialog, in the order they
// open. After a browser or the parameters close, the next list continues in the main dialog.
class ReductionDialog : public SceneUser
{
  protected:
    void writePicture(const std::string &name, const std::string &rows) const
    {
        GreyPicture picture(rows);
        // The name is given without its ending. The file is then found as "leaf.pic".
        ASSERT_TRUE(VN_pictureWrite((folder / name).c_str(), &*picture, ""));
    }
    std::string rows(const std::string &name) const { return GreyPicture::rowsOf(folder / name); }
    static std::deque<DialogUser::Action> browse(const std::string &name)
    {
        return {DialogUser::typedThen(browser::NAME, name, browser::OK)}; // types a name and confirms
    }

    // Positions in the menu of operations, passed as the value of an action.
    enum Operation { APPLY_DITHERED = 2, APPLY, MAKE_PALETTE };
};

TEST_F(ReductionDialog, GivesPicturesFewColours)
{
    writePicture("leaf", "abyz|abyz");
    user.dialogs = {{{LOAD}},
                    browse("leaf.pic"),
                    {{OPERATIONS, MAKE_PALETTE}},
                    {user.typed(palette_parameters::COLOURS, "1"), {palette_parameters::OK}}, // too few
                    {user.typed(palette_parameters::COLOURS, "2"), {palette_parameters::OK}},
                    {{OPERATIONS, APPLY}, {SAVE}},
                    browse("few.pic"),
                    {{CLOSE}}};
    // The parameters have two lists, because the dialog opens again after the refused value 1.
    EXPECT_EQ(1, VN_colReductDialog());
    EXPECT_TRUE(user.dialogs.empty());
    // With two colours, the neighbours 0 and 10 become one and 240 and 250 the other.
    EXPECT_EQ("aayy|aayy", rows("few"));
}

TEST_F(ReductionDialog, GoesThroughSequences)
{
    writePicture("leaf.1", "abyz");
    writePicture("leaf.0002", "bbxx"); // named as by the command-line host
    const auto reduce = [this](std::deque<int> answers) {
        // The last frame is 3, but only 1 and 2 exist. So there is always a question about one
        // unreadable file first, which takes the first answer.
        user.dialogs = {{{LOAD}},
                        browse("leaf.1.pic"),
                        {{SEQUENCE}, user.typed(LAST_FRAME, "3"), {OPERATIONS, APPLY}},
                        browse("few.v2.pic"),
                        {user.typed(palette_parameters::COLOURS, "2"), {palette_parameters::OK}},
                        {{CLOSE}}};
        user.answers = std::move(answers);
        VN_colReductDialog();
        // Answers that are left over would mean that fewer questions came than expected.
        EXPECT_TRUE(user.answers.empty());
        return user.asked.back();
    };
    enum { YES, NO, ALL };
    EXPECT_EQ("Sequence reduction finished.|Reduced: 2, To do: 3, Skipped: 1, Errors: 0.|", reduce({YES}));
    // Only the last ending is removed from "few.v2.pic", so ".v2" remains part of the name before
    // the frame number.
    EXPECT_EQ("aayy", rows("few.v2.1"));
    // This frame has just two colours and keeps them, so it isn't forced into those of frame 1.
    EXPECT_EQ("bbxx", rows("few.v2.2"));

    writePicture("few.v2.1", "mmmm");
    writePicture("few.v2.2", "nnnn");
    EXPECT_EQ("There are 1 unreadable file(s) in the sequence.|They will be skipped.|Do you still want to "
              "proceed ?",
              reduce({NO}));
    // Proceed, keep frame 1, replace frame 2.
    reduce({YES, NO, YES});
    EXPECT_EQ("mmmm", rows("few.v2.1")) << "pictures that are there are replaced only when the user wants it";
    EXPECT_EQ("bbxx", rows("few.v2.2"));
    // One answer covers both frames, so no second question follows.
    reduce({YES, ALL});
    EXPECT_EQ("aayy", rows("few.v2.1"));
}

TEST_F(ReductionDialog, KeepsEditsOfThePaletteWithAnotherPicture)
{
    writePicture("leaf", "abyz");
    writePicture("stone", "mmnnoo");
    // The size is changed and a result is made for the first picture. Then the second picture is
    // loaded, and the undo must still reach the change of the palette.
    user.dialogs = {{{LOAD}},
                    browse("leaf.pic"),
                    {user.typed(SIZE, "16"), {OPERATIONS, APPLY}, {LOAD}},
                    browse("stone.pic"),
                    {{UNDO}, {CLOSE}}};
    VN_colReductDialog();
    EXPECT_TRUE(user.dialogs.empty());
    const auto &last = user.seen.back();
    // The view before the undo, in which the 16 entries have outlasted the loading.
    const auto &afterLoad = *(user.seen.end() - 2);
    EXPECT_EQ("Palette (16 entries, 8 bits)", afterLoad.at(PALETTE_TITLE));
    // After the undo the palette is titled as at the very beginning.
    EXPECT_EQ(user.seen.front().at(PALETTE_TITLE), last.at(PALETTE_TITLE));
    EXPECT_EQ("Resulting Picture", last.at(RESULT_TITLE)) << "that of the first one doesn't come back";
}
