// The visible part of a texture's picture, changed in dialogs

#include "core/matter/texture2d.h"
#include "core/picture/crop_view.h"
#include "dialogs/crop_picture.h"
#include "dialogs/save.h"
#include "dialogs/texture_file_2d.h"
#include "editor/picture/crop_view.h"
#include "tests/editor/paint/paint_user.h"
#include "tests/picture/grey_picture.h"

using enum dialogs::crop_picture::Item;

// Runs the dialog that crops a texture's picture with a simulated user and checks the crop it
// leaves in the texture. A picture has to be written and given to the view first; cropBy then
// queues actions, opens the dialog and turns the texture's crop into text. View and texture last
// for one test, so a crop accepted by one call is where the next begins. The last test draws the
// view directly, without the dialog.
class CropDialogs : public PaintUser
{
  protected:
    void SetUp() override
    {
        PaintUser::SetUp();
        editor = VN_dialogGet(dialogs::texture_file_2d::DIALOG);
        ASSERT_NE(nullptr, editor);
        view = vn_cropViewMake({0, 99, 0, 79});
    }
    void TearDown() override
    {
        vn_cropViewFree(view);
        PaintUser::TearDown();
    }

    void load(int width, int height)
    {
        std::string rows = std::string(size_t(width), 'b');
        for (int y = 1; y < height; ++y)
            rows += "|" + std::string(size_t(width), 'c');
        GreyPicture picture(rows);
        ASSERT_TRUE(VN_pictureWrite((folder / "wall").c_str(), &*picture, ""));
        ASSERT_EQ(1, vn_cropViewNewPicture(view, (folder / "wall").c_str(), /*force=*/1));
    }

    // Returns columns, and rows from the top: "10-47 1-26", or "whole".
    std::string cropBy(std::deque<DialogUser::Action> actions)
    {
        user.dialogs = {std::move(actions)};
        vn_cropDialog(view, editor, &texture);
        EXPECT_TRUE(user.dialogs.empty());
        const auto range = [](const int16_t *ends) {
            return std::to_string(ends[0]) + "-" + std::to_string(ends[1]);
        };
        return texture.cropOn ? range(texture.cropU) + " " + range(texture.cropV) : "whole";
    }

    __VN_Dialog *editor;
    VN_CropView *view;
    __VN_LclMap texture = {};
};

TEST_F(CropDialogs, ChangeTheTextureOnlyWhenAccepted)
{
    load(48, 32);
    // The dialog counts rows from the bottom and the texture from the top: of 32 rows, 30 becomes
    // 31 - 30 = 1 and 5 becomes 31 - 5 = 26.
    EXPECT_EQ("10-47 1-26",
              cropBy({user.typed(X_MIN, "10"), user.typed(Y_MIN, "30"), user.typed(Y_MAX, "5"), {OK}}));
    EXPECT_EQ("10-47 1-26", cropBy({user.typed(X_MIN, "20"), {CANCEL}}));
    // Cancelling must put back the crop of the view, too, not just leave the texture alone.
    EXPECT_EQ(10, view->crop.xmin);
    EXPECT_EQ("46-47 1-26", cropBy({user.typed(X_MIN, "99"), {CROPPED}, {OK}})) << "two pixels at least";
    // RESET selects the part in sight, so after WHOLE it selects everything and the texture needs
    // no crop.
    EXPECT_EQ("whole", cropBy({{WHOLE}, {RESET}, {OK}}));
    EXPECT_EQ(99, view->screenRect.xmax) << "as it was";
}

TEST_F(CropDialogs, SaveWhatIsLeft)
{
    load(48, 32);
    const std::filesystem::path saved = folder / "db/PICTURES/Cropped_picture.pic";
    for (const bool isPossible : {true, false}) {
        if (!isPossible)
            std::filesystem::create_directory(saved); // so no file can have this name
        // The save dialog opens in between, so the crop dialog's actions are split into those
        // before and after it.
        user.dialogs = {{user.typed(X_MIN, "10"), {SAVE}}, {{dialogs::save::SAVE}}, {{CANCEL}}};
        vn_cropDialog(view, editor, &texture);
        EXPECT_EQ(isPossible, std::filesystem::is_regular_file(saved));
        if (isPossible) {
            // The first | ends the first row, so its index is the number of columns: 48 - 10 = 38.
            EXPECT_EQ(38u, GreyPicture::rowsOf(saved).find('|')) << "columns";
        }
        // Takes away the file in the first pass, which makes room for the folder, and the empty
        // folder in the second.
        std::filesystem::remove(saved);
    }
}

// The part shown at the beginning is selected.
TEST_F(CropDialogs, LookAtTheMiddleOfLargePictures)
{
    load(1400, 1200);
    const std::string seen = cropBy({{RESET}, {OK}});
    int left, right, top, bottom;
    ASSERT_EQ(4, sscanf(seen.c_str(), "%d-%d %d-%d", &left, &right, &top, &bottom)) << seen;
    // The ends of a centred range add up to those of the picture, 0 + 1399. Rounding may change
    // this by one.
    EXPECT_NEAR(1399, left + right, 1);
    EXPECT_NEAR(1199, top + bottom, 1);
    EXPECT_LT(300, right - left);
    EXPECT_LT(right - left, 1000);

    // Half the height leads from the middle of the selection to its upper border, where the drag
    // has to begin.
    const int upper = (bottom - top) / 2;
    cropBy({{RESET}, {.item = VIEW, .byY = upper - 30, .above = upper}, {OK}});
    EXPECT_EQ(std::pair(top + 30, bottom), std::pair(int(texture.cropV[0]), int(texture.cropV[1])))
        << "its upper border alone was dragged";

    // The accepted text says where the user sees something else.
    cropBy({user.dragged(HORIZONTAL, 40, 0),
            user.dragged(VERTICAL, 0, -30),
            {RESET},
            user.dragged(NAVIGATOR, 12, -7),
            {RESET},
            {CANCEL}});
}

// When the whole picture is shown, a pixel of the view stands for many of the picture. Only borders that were moved may
// be rounded.
TEST_F(CropDialogs, TheBoxIsDragged)
{
    load(1400, 1200);
    // Rows 100 to 1099 have the same numbers from the top, as 1199 - 1099 = 100. At actual size
    // the drag counts pixel for pixel: 20 to the right gives 320-1119, 10 upwards gives 90-1089.
    EXPECT_EQ("320-1119 90-1089", cropBy({user.typed(X_MIN, "300"),
                                          user.typed(X_MAX, "1099"),
                                          user.typed(Y_MIN, "100"),
                                          user.typed(Y_MAX, "1099"),
                                          {WHOLE},
                                          {ACTUAL},
                                          user.dragged(VIEW, 20, 10),
                                          {OK}}));
    cropBy({user.typed(X_MIN, "303"), user.typed(X_MAX, "1096"), {WHOLE}, user.dragged(VIEW, 20, 0), {OK}});
    EXPECT_LT(320, texture.cropU[0]);
    // Both side borders must move by the same amount, so the typed distance of 793 stays exact.
    EXPECT_EQ(1096 - 303, texture.cropU[1] - texture.cropU[0]);
    EXPECT_EQ(90, texture.cropV[0]);
}

// Mirrored where its scaling is below 0, and turned if it exchanges u and v
TEST_F(CropDialogs, ShowThePictureAsTheTextureDoes)
{
    GreyPicture picture("bdf|hjl");
    ASSERT_TRUE(VN_pictureWrite((folder / "wall").c_str(), &*picture, ""));
    ASSERT_EQ(1, vn_cropViewNewPicture(view, (folder / "wall").c_str(), /*force=*/1));
    const auto shown = [&](int columns, int rows) {
        vn_cropViewDraw(view, /*handles=*/0);
        const VN_PictureRGBA &pixels = *view->current;
        std::string text;
        // Pixel rows are counted from the bottom, but the text begins with the top one.
        for (int row = rows - 1; row >= 0; --row) {
            for (int column = 0; column < columns; ++column) {
                // Samples the middle of each cell: with 3 columns and a width of 90, x is 15, 45
                // and 75.
                const int x = (2 * column + 1) * pixels.width / (2 * columns),
                          y = (2 * row + 1) * pixels.height / (2 * rows);
                // The low byte is enough for a grey pixel, and 10 levels make a letter: 30 gives
                // d.
                text += char('a' + (pixels.pixels[y * pixels.width + x] & 255) / 10);
            }
            text += row > 0 ? "|" : "";
        }
        return text;
    };
    for (const bool isTurned : {false, true})
        for (const auto &[u, v] : {std::pair(1.5f, 0.5f), {-0.5f, 2.0f}, {2.0f, -0.5f}, {-1.0f, -1.0f}}) {
            vn_cropViewTranspose(view, isTurned);
            vn_cropViewChangeScale(view, u, v);
            const int columns = isTurned ? 2 : 3, rows = isTurned ? 3 : 2;
            vn_cropViewViewMode(view, VN_CROPVIEW_CROPPED, nullptr);
            std::string line = shown(columns, rows);
            vn_cropViewViewMode(view, VN_CROPVIEW_TILED, nullptr);
            line += ", tiled " + shown(2 * columns, 2 * rows);
            addToAccepted(std::string(isTurned ? "turned " : "") + (u < 0 ? "-u " : "u ") +
                          (v < 0 ? "-v: " : "v: ") + line + "\n");
        }
}
