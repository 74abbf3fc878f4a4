// The picture dialogs of the Tools module, with a simulated user

#include "core/database/playctrl.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "core/picture/foreign_picture.h"
#include "core/picture/picture.h"
#include "core/picture/picture_fields.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "core/system/text.h"
#include "dialogs/browser.h"
#include "dialogs/compositer.h"
#include "dialogs/contours.h"
#include "dialogs/export_targa_picture.h"
#include "dialogs/export_tiff_picture.h"
#include "dialogs/export_vertigo_picture.h"
#include "dialogs/flipbook.h"
#include "dialogs/import_picture.h"
#include "dialogs/import_raw_picture.h"
#include "dialogs/import_rgb_picture.h"
#include "dialogs/import_tiff_picture.h"
#include "dialogs/import_wavefront_picture.h"
#include "dialogs/layer.h"
#include "dialogs/picture_aspect.h"
#include "dialogs/picture_browser.h"
#include "dialogs/picture_effect.h"
#include "dialogs/picture_information.h"
#include "editor/anim/playback.h"
#include "editor/picture/flipbook.h"
#include "editor/picture/picture_dialogs.h"
#include "editor/picture/screen_picture.h"
#include "editor/ui/canvas/play_box.h"
#include "platform/gl/screen_size.h"
#include "tests/editor/database/scene_user.h"
#include "tests/picture/grey_picture.h"

using namespace dialogs;

// Tests dialogs that change, combine, convert and play pictures by running them with a simulated
// user. Small pictures are written as text, where a letter is a grey pixel and | parts the rows. A
// test queues the user's actions, one group for each stretch in which a dialog is in front, calls
// the dialog and often reads the resulting file back as text. What the dialogs displayed is kept
// in user.seen, and replies to questions come from user.answers. Some settings outlive a dialog,
// so several steps depend on those before them.
class PictureDialogs : public SceneUser
{
  protected:
    std::string path(const std::string &name) const { return folder / name; }
    void put(const std::string &name, const std::string &rows) const
    {
        GreyPicture picture(rows);
        ASSERT_TRUE(VN_pictureWrite(path(name).c_str(), &*picture, ""));
    }
    std::string rows(const std::string &name) const { return GreyPicture::rowsOf(path(name)); }
};

TEST_F(PictureDialogs, WriteChangedCopies)
{
    using enum dialogs::picture_effect::Item;
    put("shot", "abc|def");
    ASSERT_TRUE(vn_markRendered(path("shot.pic").c_str()));
    const int shot = 2; // its row
    // The first APPLY comes before a name is typed, which has to end in a message. Factors of 2
    // across and 1 down then double the columns and leave the rows.
    user.dialogs = {{{FILES, shot},
                     {APPLY},
                     user.typed(NEW_NAME, "large"),
                     {BY_FACTORS},
                     {ENLARGE},
                     user.typed(ACROSS, "2"),
                     user.typed(DOWN, "1"),
                     {APPLY},
                     {EXIT}}};
    vn_pictureEffectDialog();
    EXPECT_EQ("aabbcc|ddeeff", rows("large"));
    EXPECT_NE("", user.seen.at(2)[MESSAGE]) << "the new one has no name";
    EXPECT_EQ("", user.seen.back()[MESSAGE]) << "it has one";

    // The new picture "large" is listed before "shot", which has therefore moved down by one row.
    user.dialogs = {{{FILES, shot + 1},
                     user.typed(NEW_NAME, "turned"),
                     {NO_SCALE},
                     {QUARTER_TURN},
                     {MIRROR},
                     {APPLY},
                     {MIRROR}, // the dialog keeps its choices, also for other tests
                     {EXIT}}};
    vn_pictureEffectDialog();
    // A quarter turn and mirroring together exchange rows and columns: the first column, a and d,
    // becomes the first row.
    EXPECT_EQ("ad|be|cf", rows("turned"));
    VN_Picture turned = {};
    ASSERT_TRUE(VN_pictureRead(path("turned").c_str(), &turned));
    EXPECT_EQ(VN_PICTURE_COMPLETE, turned.renderMark) << "it is laid over others as the render is";
    VN_pictureDispose(&turned);
}

// The list is changed to another directory, which has a picture with the same name.
TEST_F(PictureDialogs, TellThatAFolderIsGone)
{
    using enum dialogs::picture_effect::Item;
    std::filesystem::create_directory(path("old"));
    // May run more than once, since removing a folder that is already gone returns false and
    // throws nothing.
    user.inViews = [this] { // a colleague deletes it while the dialog is open
        std::filesystem::remove(path("old"));
        return std::string();
    };
    const int old = 2; // its row
    // Two clicks on the row of a folder open it, and by then it no longer exists.
    user.dialogs = {{{FILES, old}, {FILES, old}, {EXIT}}};
    vn_pictureEffectDialog();
    EXPECT_EQ("Access refused", user.seen.back()[MESSAGE]);
}

TEST_F(PictureDialogs, ChangeThePictureThatWasChosen)
{
    using enum dialogs::picture_effect::Item;
    std::filesystem::create_directory(path("below"));
    put("shot", "abc");
    put("below/shot", "zzz");
    const int below = 2, shot = 3; // their rows
    // The picture is chosen before the folder is opened. The copy goes to the folder now listed,
    // but must be made of the abc chosen before, not of the zzz with the same name there.
    // FIRST_TURN undoes a quarter turn that another test may have left.
    user.dialogs = {{{FILES, shot},
                     {FILES, below},
                     {FILES, below},
                     user.typed(NEW_NAME, "made"),
                     {FIRST_TURN},
                     {MIRROR},
                     {APPLY},
                     {EXIT}}};
    vn_pictureEffectDialog();
    EXPECT_EQ("cba", rows("below/made"));
    // MIRROR is still on from the last run, so this click turns it off. The new name is kept as
    // well, so each APPLY asks before replacing the file: the first is cancelled, the second
    // writes abc.
    user.dialogs = {{{MIRROR}, {APPLY}, {APPLY}, {EXIT}}}; // the picture shown in the dialog is still chosen
    user.answers = {0, 1};                                 // "Cancel", then "Ok"
    vn_pictureEffectDialog();
    EXPECT_EQ("abc", rows("below/made"));
}

TEST_F(PictureDialogs, LayPicturesOverEachOther)
{
    using enum dialogs::compositer::Item;
    put("ground", "bbbb|bbbb|bbbb");
    put("spot", "z|z");
    // Lookup of a name before :: passes over variables, so layer::NAME still means the namespace
    // although the lambda is called layer.
    const auto layer = [&](const std::string &file, const char *position) {
        return std::deque<DialogUser::Action>{user.typed(layer::NAME, path(file)),
                                              {layer::OVERLAP},
                                              user.typed(layer::X, position),
                                              {layer::OK}};
    };
    // Some of these clicks open another dialog.
    user.dialogs = {{{BROWSE}},
                    {user.typed(browser::NAME, path("made")), {browser::OK}},
                    {{ASPECT_FITS}, user.typed(WIDTH, "4"), user.typed(HEIGHT, "3"), {DISPLAY}, {ADD}},
                    layer("ground", "0"),
                    {{ADD}},
                    layer("spot", "2"),
                    {{OK}}};
    vn_dialogComposite();
    // The spot is one column wide and two rows high. At 2 it lands in the third column and, as no
    // y was typed, on the bottom rows. The layer added later covers the earlier one.
    EXPECT_EQ("bbbb|bbzb|bbzb", rows("made"));
}

TEST_F(PictureDialogs, EachLayerHasItsOwnFields)
{
    using enum dialogs::layer::Item;
    put("ground", "bbbb|bbbb");
    GreyPicture full("cd|ef");
    full->fields = VN_FIELD_BOTH;
    ASSERT_TRUE(vn_writeFrame(path("video"), VN_FRAME_2_FIRST, &*full, ""));
    // DELETE_ALL makes sure that no other layers take part. The ground is named with and without
    // .pic, which means the same file. The last layer starts at column 3 of 4, so just its first
    // column fits.
    user.dialogs = {{{compositer::DELETE_ALL},
                     user.typed(compositer::NAME, path("woven.pic")),
                     {compositer::AS_LAYER},
                     {compositer::ADD}},
                    {user.typed(NAME, path("ground")), {OVERLAP}, {OK}},
                    {{compositer::ADD}},
                    {user.typed(NAME, path("video.1.pic")), {OVERLAP}, {FIELDS, 1}, {OK}},
                    {{compositer::ADD}},
                    {user.typed(NAME, path("ground.pic")), {OVERLAP}, user.typed(X, "3"), {OK}},
                    {{compositer::OK}}};
    vn_dialogComposite();
    EXPECT_EQ("cdbb|efbb", rows("woven"));
}

// The number typed last must be used, even if nothing was clicked after it.
TEST_F(PictureDialogs, AspectsAreTyped)
{
    using enum dialogs::compositer::Item;
    // The aspect of 2.5 stays although the compositer is cancelled in the end, and the runs below
    // count on it.
    user.dialogs = {
        {{HEIGHT_FITS}, {ASPECT_DIALOG}},
        {{picture_aspect::CUSTOM}, DialogUser::typedThen(picture_aspect::VALUE, "2.5", picture_aspect::OK)},
        {{CANCEL}}};
    vn_dialogComposite();
    EXPECT_EQ("2.50000", user.seen.back()[ASPECT]);

    user.dialogs = {{{WIDTH_FITS}, user.typed(HEIGHT, "200"), {CANCEL}}};
    vn_dialogComposite();
    // At an aspect of 2.5, 200 rows are as wide as 500 square pixels, and 500 / 0.9 = 555.6 is
    // rounded to 556.
    EXPECT_EQ("556", user.seen.back()[WIDTH]) << "of pixels whose width is 0.9 of their height";

    user.dialogs = {{{ASPECT_DIALOG}},
                    {user.typed(picture_aspect::VALUE, "7"), {picture_aspect::CANCEL}},
                    {{ASPECT_DIALOG}},
                    {{picture_aspect::CANCEL}},
                    {{CANCEL}}};
    vn_dialogComposite();
    // An entry is recorded for each action, so the last belongs to the compositer and the one
    // before it to the second aspect dialog, where a cancelled 7 could turn up again.
    EXPECT_EQ("2.50000", user.seen.back()[ASPECT]);
    EXPECT_EQ("2.5", user.seen[user.seen.size() - 2][picture_aspect::VALUE]) << "cancelled";
}

TEST_F(PictureDialogs, ConvertPicturesToOtherFormatsAndBack)
{
    put("shot", "abc|def");
    // This is global and outlives the test, so it is set back to 1 at the end.
    VN_pauseFactor = 0;
    using Actions = std::deque<DialogUser::Action>;
    const auto file = [this](const std::string &name) {
        return Actions{user.typed(browser::NAME, name), {browser::OK}};
    };
    // An empty "writing" means that no dialog with options follows the browser, a null "read" that
    // no import is tried, and an empty "file" that none is expected. Raw and RGB get the size
    // typed on import, 3 by 2. Vertigo puts a V before the name, and the suffix typed for TIFF
    // goes before the ending.
    const struct {
        const char *what;
        void (*write)();
        void (*read)();
        Actions writing, reading; // in the dialogs with the options
        std::string file;
    } cases[] = {
        {"Targa",
         vn_dialogPictureExportTarga,
         vn_dialogPictureImportTarga,
         {{export_targa_picture::OK}},
         {{import_picture::OK}},
         "shot.tga"},
        {"SGI", vn_dialogPictureExportSgi, vn_dialogPictureImportSgi, {}, {{import_picture::OK}}, "shot.sgi"},
        {"raw",
         vn_dialogPictureExportRaw,
         vn_dialogPictureImportRaw,
         {},
         {user.typed(import_raw_picture::WIDTH, "3"),
          user.typed(import_raw_picture::HEIGHT, "2"),
          {import_raw_picture::OK}},
         "shot.r"},
        {"RGB",
         [] { vn_dialogPictureExportRgb(/*alpha=*/0); },
         [] { vn_dialogPictureImportRgb(/*alpha=*/0); },
         {},
         {user.typed(import_rgb_picture::WIDTH, "3"),
          user.typed(import_rgb_picture::HEIGHT, "2"),
          {import_rgb_picture::OK}},
         "shot.rgb"},
        {"Wavefront",
         vn_dialogPictureExportWavefront,
         vn_dialogPictureImportWavefront,
         {},
         {{import_wavefront_picture::OK}},
         "shot.rla"},
        {"Vertigo", vn_dialogPictureExportVertigo, nullptr, {{export_vertigo_picture::OK}}, {}, "Vshot.pic"},
        {"TIFF",
         vn_dialogPictureExportTiff,
         nullptr,
         {user.typed(export_tiff_picture::NAME_SUFFIX, ".new"), {export_tiff_picture::OK}},
         {},
         "shot.new.tif"},
        {"cancelled", vn_dialogPictureExportTarga, nullptr, {{export_targa_picture::CANCEL}}, {}, ""}};
    for (const auto &test : cases) {
        user.dialogs = {file("shot")};
        if (!test.writing.empty())
            user.dialogs.push_back(test.writing);
        test.write();
        // In the cancelled case path("") is the folder itself, which exists, so the second half of
        // the condition is needed to get false.
        EXPECT_EQ(!test.file.empty(), std::filesystem::exists(path(test.file)) && !test.file.empty())
            << test.what;
        if (!test.read)
            continue;
        // Otherwise the rows compared below could be those of the source. A working import writes
        // this file again, and the next case needs it.
        std::filesystem::remove(path("shot.pic"));
        user.dialogs = {file(test.file), test.reading};
        test.read();
        EXPECT_EQ("abc|def", rows("shot")) << test.what;
        std::filesystem::remove(path(test.file));
    }
    VN_pauseFactor = 1;
}

// A converted picture gets the name of its source, which another picture may have.
TEST_F(PictureDialogs, AskBeforeAConvertedPictureReplacesAnother)
{
    enum Answer { CANCEL, OK };
    put("shot.1", "abc");
    VN_Picture other = {};
    ASSERT_TRUE(VN_pictureRead(path("shot.1").c_str(), &other));
    // 250 is the letter z, 25 steps of 10 after a. Just the first pixel changes, so abc and zbc
    // tell which picture the file holds.
    other.red[0] = other.green[0] = other.blue[0] = 250;
    EXPECT_EQ(1,
              VN_pictureWriteTiff(path("shot.1.tif").c_str(), &other, VN_NO_MAC_BINARY, VN_TIFF_INTERLEAVED,
                                  /*uncompressed=*/1));
    VN_pictureDispose(&other);
    // CANCEL has to come first, as OK replaces the abc that it must leave alone.
    for (const Answer answer : {CANCEL, OK}) {
        user.dialogs = {{user.typed(browser::NAME, "shot.1.tif"), {browser::OK}},
                        {{import_tiff_picture::OK}}};
        user.answers = {answer};
        vn_dialogPictureImportTiff();
        EXPECT_EQ(answer == CANCEL ? "abc" : "zbc", rows("shot.1"));
    }
}

// A bright square of 24 pixels in a picture of 48 pixels: 6 of its 12 units
TEST_F(PictureDialogs, MakeSplinesOfContours)
{
    std::string rows;
    for (int y = 0; y < 48; ++y)
        for (int x = 0; x < 48; ++x)
            rows += (x == 0 && y > 0 ? "|" : "") + std::string(x >= 24 && y < 24 ? "z" : "a");
    put("square", rows);
    user.dialogs = {{user.typed(browser::NAME, path("square")), {browser::OK}}, {{contours::OK}}};
    vn_dialogExtractContours();

    __VN_GrafNode *node = list->first;
    ASSERT_NE(nullptr, node);
    const __VN_Model *model = vn_modelOf(node);
    ASSERT_EQ(VN_MODELTYPE_SPLINE, model->type);
    // 4 pixels make a unit. The square reaches from the middle of the picture, column 24, to its
    // right edge, which is from 0 to 6 units, so its centre is at 3. The same holds upwards.
    EXPECT_NEAR(3, model->gtrs.x, 0.2);
    EXPECT_NEAR(3, model->gtrs.y, 0.2);
    EXPECT_NEAR(3, model->gmat[3][0], 0.2) << "drawn there, too";
    const auto *spline = static_cast<const VN_Spline *>(model->definition);
    EXPECT_GE(spline->nbKey, 4);
    float right = 0;
    for (int i = 0; i < spline->nbKey; ++i)
        right = std::max(right, spline->keys[i].position.x);
    // Keys are relative to the centre of the model, so half of the 6 units lies to its right.
    EXPECT_NEAR(3, right, 0.2);
    EXPECT_EQ(nullptr, node->next);
}

TEST_F(PictureDialogs, PlayAndShowSequences)
{
    for (const int frame : {1, 2, 3})
        put("walk." + std::to_string(frame), "abc|def");
    user.dialogs = {{user.typed(browser::NAME, "walk.2"), user.typed(flipbook::LAST, "3"), {flipbook::OK}}};
    vn_dialogFlipbook();
    EXPECT_TRUE(user.dialogs.empty());

    user.dialogs = {{user.typed(flipbook::LAST, "99"), {flipbook::CANCEL}}, {{flipbook::CANCEL}}};
    vn_dialogFlipbook();
    vn_dialogFlipbook();
    EXPECT_EQ("3", user.seen.back()[flipbook::LAST]) << "cancelled";

    vn_Flipbook book;
    book.name = path("walk");
    EXPECT_FALSE(vn_playFlipbook(book)) << "one frame";
    book.last = 3;
    book.zoomX = 2000;
    EXPECT_FALSE(vn_playFlipbook(book)) << "larger than the screen";

    // VN_xmaxscreen is the last column, so the screen is one pixel wider than this number and the
    // pictures are 99 pixels too wide.
    for (const int frame : {1, 2, 3})
        put("wide." + std::to_string(frame), std::string(size_t(VN_xmaxscreen) + 100, 'a'));
    book.name = path("wide");
    book.zoomX = 1;
    EXPECT_FALSE(vn_playFlipbook(book));
    // The same screen with finer pixels has room for the wide pictures. The next call of this
    // function puts the detail back for the steps below.
    gl::screensize(VN_xmaxscreen + 1, VN_ymaxscreen + 1, /*detail=*/2);
    EXPECT_TRUE(vn_playFlipbook(book)) << "there are more pixels than the screen has";
    gl::screensize(VN_xmaxscreen + 1, VN_ymaxscreen + 1, /*detail=*/1);

    user.dialogs = {
        {DialogUser::typedThen(browser::NAME, "walk.1", picture_browser::PICTURE), {picture_browser::EXIT}}};
    vn_dialogPictureBrowse();
    EXPECT_EQ("3", user.seen.back()[picture_browser::FRAME]) << "as far as the sequence goes";

    ASSERT_TRUE(std::filesystem::remove(path("walk.2.pic")));
    std::string numbers;
    // The labels are found among the recorded drawing calls. "frame " has 6 characters, and the
    // one after it is the number, which is enough for frames below 10.
    for (const std::string &call : gl::record([&] { vn_sequenceShow(path("walk.1").c_str(), 3, 0); }))
        if (const size_t place = call.find("frame "); call.starts_with("charstr") && place != call.npos)
            numbers += call.substr(place + 6, 1);
    EXPECT_EQ("13", numbers) << "the second one is missing";

    put("mixed.1", std::string(size_t(VN_xmaxscreen) + 100, 'a'));
    put("mixed.2", "abc|def");
    std::string remarks;
    // Shows frame 1 alone, then 1 and 2. The first picture is too wide both times, but the remark
    // may come just when no other one fits.
    for (const int last : {1, 2})
        for (const std::string &call : gl::record([&] { vn_sequenceShow(path("mixed.1").c_str(), last, 0); }))
            if (call.starts_with("charstr") && call.find("too large") != call.npos)
                remarks += std::to_string(last);
    EXPECT_EQ("1", remarks) << "the second one fits";

    user.dialogs = {{{picture_information::OK}}};
    VN_dialPictureInfo(path("walk.1").c_str());

    const int firstFile = 2; // its row
    std::filesystem::create_directory(path("rendered"));
    for (const int frame : {1, 2, 3, 4, 5})
        put("rendered/run." + std::to_string(frame), "abc|def");
    VN_strSet(&VN_flipbookPath, path("rendered").c_str()); // as after a render of the sequence
    user.dialogs = {{{browser::NAMES, firstFile}, {flipbook::OK}}};
    vn_dialogFlipbook();
    EXPECT_EQ("5", user.seen.back()[flipbook::LAST]) << "as far as the sequence goes";

    const double fullRate = std::stod(user.seen.back()[flipbook::RATE]);
    // Frames 1, 3 and 5 are left, so the dialog has to find a step of 2. With half as many frames,
    // half the rate keeps the speed of the motion.
    for (const char *name : {"rendered/run.2.pic", "rendered/run.4.pic"})
        ASSERT_TRUE(std::filesystem::remove(path(name)));
    user.dialogs = {{{browser::NAMES, firstFile}, {flipbook::OK}}};
    vn_dialogFlipbook();
    EXPECT_EQ("5 2", user.seen.back()[flipbook::LAST] + " " + user.seen.back()[flipbook::STEP])
        << "every other frame was rendered";
    EXPECT_EQ(fullRate / 2, std::stod(user.seen.back()[flipbook::RATE]));
}

TEST_F(PictureDialogs, FramesOfFlipbooksAreTyped)
{
    static int shown = 0;
    vn_showFrameInstead = [](int frame) { shown = frame; };
    VN_frameStart = 1;
    VN_frameEnd = 100;
    VN_eventInitPos();
    // The 7 must replace the number on display. Added to the 1 it would make 17 or 71, which are
    // both within 1 to 100 and would be shown.
    gl::play({gl::type('7'), gl::press(gl::RETKEY), gl::release(gl::RETKEY)});
    VN_handleCurrentFrame();
    vn_showFrameInstead = nullptr;
    EXPECT_EQ(7, shown) << "in place of the 1";
}
