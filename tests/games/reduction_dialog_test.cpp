// The colour reduction, as a person uses it

#include "core/games/colour_reduction.h"
#include "tests/database/scene_user.h"
#include "tests/picture/grey_picture.h"

class ReductionDialog : public SceneUser
{
  protected:
    void put(const std::string &name, const std::string &rows) const
    {
        GreyPicture picture(rows);
        ASSERT_TRUE(VN_pictureWrite((folder / name).c_str(), &*picture, ""));
    }
    std::string rows(const std::string &name) const { return GreyPicture::rowsOf(folder / name); }
    static std::deque<DialogUser::Action> browse(const std::string &name)
    {
        return {{1, -1, name, 4}}; // typed, then OK
    }

    // SEQUENCE follows SAVE and is 15. The operations below likewise count on from 2, so
    // MAKE_PALETTE is 4.
    enum Item { CLOSE = 1, LOAD = 4, SAVE = 14, SEQUENCE, LAST_FRAME = 24, UNDO = 34, OPERATIONS = 60 };
    enum Operation { APPLY_DITHERED = 2, APPLY, MAKE_PALETTE };
};

TEST_F(ReductionDialog, GivesPicturesFewColours)
{
    put("leaf", "abyz|abyz");
    const int colours = 4;
    // Each entry answers one dialog, in the order in which they open: the main one, the file
    // browser, the main one again, the number of colours, and so on. An entry left over would mean
    // that a dialog never came up.
    user.dialogs = {{{LOAD}},
                    browse("leaf.pic"),
                    {{OPERATIONS, MAKE_PALETTE}},
                    {user.typed(colours, "2"), {1}},
                    {{OPERATIONS, APPLY}, {SAVE}},
                    browse("few.pic"),
                    {{CLOSE}}};
    EXPECT_EQ(1, VN_colReductDialog());
    EXPECT_TRUE(user.dialogs.empty());
    // With two colours left for four greys, b joins a and z joins y.
    EXPECT_EQ("aayy|aayy", rows("few"));
}

TEST_F(ReductionDialog, GoesThroughSequences)
{
    put("leaf.1", "abyz");
    put("leaf.2", "bbxx");
    // The sequence is to run to frame 3 but only two files exist, so the message tells of 2
    // reduced out of 3, and no error. The second frame has just two greys and stays as it is.
    user.dialogs = {{{LOAD}},
                    browse("leaf.1.pic"),
                    {{SEQUENCE}, user.typed(LAST_FRAME, "3"), {OPERATIONS, APPLY}},
                    browse("few.pic"),
                    {user.typed(4, "2"), {1}},
                    {{CLOSE}}};
    VN_colReductDialog();
    EXPECT_EQ("Sequence reduction finished.|Reduced: 2, To do: 3, Errors: 0.|", user.asked.back());
    EXPECT_EQ("aayy", rows("few.1"));
    EXPECT_EQ("bbxx", rows("few.2"));
}
