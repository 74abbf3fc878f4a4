// The palette that opens for each colour button, with a simulated user

#include "core/system/colour_models.h"
#include "dialogs/colour_palette.h"
#include "editor/palette/palette_dialog.h"
#include "tests/editor/database/scene_user.h"

using enum dialogs::colour_palette::Item;

class PaletteDialog : public SceneUser
{
  protected:
    // Returns red, green and blue in percent.
    std::string chosen(std::deque<DialogUser::Action> actions,
                       const VN_RGBA &colour = {0.2f, 0.4f, 0.6f, 0.5f}, int model = VN_COLOUR_RGB)
    {
        user.dialogs = {std::move(actions)};
        const VN_RGBA result = VN_dialogPalettes(colour, model);
        EXPECT_TRUE(user.dialogs.empty());
        EXPECT_EQ(colour.alpha, result.alpha);
        const auto percent = [](float value) { return std::to_string(int(value * 100 + 0.5f)); };
        return percent(result.red) + " " + percent(result.green) + " " + percent(result.blue);
    }
};

TEST_F(PaletteDialog, GivesTheForegroundWhenAccepted)
{
    EXPECT_EQ("20 40 60", chosen({{GRID}, {CANCEL}}));
    EXPECT_EQ("20 40 60", chosen({{TO_FOREGROUND}, {OK}}));
    EXPECT_EQ("20 40 60", chosen({{OK}}, {0, 0, 0, 1})) << "the palette stays";
    EXPECT_EQ("58 67 60", chosen({{OK}}, {0, 0, 0, 1}, VN_COLOUR_HSV));
}

TEST_F(PaletteDialog, ColoursAlsoComeFromAGrid)
{
    EXPECT_EQ("0 100 100", chosen({{COLOURS_KIND, 1}, {COLOURS}, {OK}}));
}

TEST_F(PaletteDialog, ChangesAreUndone)
{
    // Types a value and clicks on another field.
    const auto red = [](const std::string &level) {
        return DialogUser::typedThen(CHANNELS, level, SECOND_CHANNEL);
    };
    EXPECT_EQ("100", chosen({red("255"), {OK}}).substr(0, 3));
    EXPECT_EQ("100", chosen({red("128"), {UNDO}, {OK}}).substr(0, 3));
    EXPECT_EQ("50", chosen({red("128"), {UNDO}, {REDO}, {OK}}).substr(0, 2));
    EXPECT_EQ("50 50 50", chosen({{RAMP}, {OK}})) << "between black and white";

    // While the button is held, a new key follows the pointer.
    const auto withKey = [&](int byX) {
        return chosen({{TO_FOREGROUND}, {RAMP_KEYS, -1, "", 0, gl::MIDDLEMOUSE, byX}, {RAMP}, {OK}});
    };
    EXPECT_EQ("20 40 60", withKey(0));
    EXPECT_LT(std::stoi(withKey(40)), 20) << "between black and the key";
}

// Gradations and swaps wait for a second entry. Meanwhile, other commands are grey.
TEST_F(PaletteDialog, CommandsTakeASecondEntry)
{
    const auto shortcut = [](int key) {
        return DialogUser::Action{.item = SELECTED, .held = key, .withControl = true};
    };
    chosen({{GRADATE}, {.item = GRID, .above = 30}, {OK}});
    chosen({{.item = GRID, .isAdded = true}, {SWAP}, {.item = GRID, .above = 30}, {OK}});
    chosen({shortcut(gl::AKEY), shortcut(gl::CKEY), shortcut(gl::XKEY), shortcut(gl::VKEY), {OK}});
}
