// The dialogs of the Tools module about pictures, as a person uses them

#include "core/database/playctrl.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "core/picture/foreign_picture.h"
#include "core/picture/picture.h"
#include "core/picture/picture_fields.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "core/system/text.h"
#include "editor/anim/playback.h"
#include "editor/picture/flipbook.h"
#include "editor/picture/picture_dialogs.h"
#include "editor/ui/canvas/play_box.h"
#include "platform/gl/screen_size.h"
#include "tests/editor/database/scene_user.h"
#include "tests/picture/grey_picture.h"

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
    put("shot", "abc|def");
    const int file = 3, shot = 2, to = 8, mirror = 27, quarter = 24, asLarge = 17, byFactors = 19,
              enlarge = 35, apply = 29, end = 30;
    const int across = 15, down = 16;
    user.dialogs = {{{file, shot},
                     user.typed(to, "large"),
                     {byFactors},
                     {enlarge},
                     user.typed(across, "2"),
                     user.typed(down, "1"),
                     {apply},
                     {end}}};
    vn_pictureEffectDialog();
    EXPECT_EQ("aabbcc|ddeeff", rows("large"));

    user.dialogs = {
        {{file, shot + 1}, user.typed(to, "turned"), {asLarge}, {quarter}, {mirror}, {apply}, {end}}};
    vn_pictureEffectDialog();
    EXPECT_EQ("ad|be|cf", rows("turned"));
}

// The list goes on to another directory, which has a picture of the same name.
TEST_F(PictureDialogs, ChangeThePictureThatWasChosen)
{
    std::filesystem::create_directory(path("below"));
    put("shot", "abc");
    put("below/shot", "zzz");
    const int file = 3, below = 2, shot = 3, to = 8, apply = 29, end = 30, mirror = 27, noTurn = 23;
    user.dialogs = {
        {{file, shot}, {file, below}, {file, below}, user.typed(to, "made"), {noTurn}, {apply}, {end}}};
    vn_pictureEffectDialog();
    EXPECT_EQ("cba", rows("below/made"));
    user.dialogs = {{{mirror}, {apply}, {apply}, {end}}}; // what the dialog shows is still chosen
    user.answers = {0, 1};                                // "Cancel", then "Ok"
    vn_pictureEffectDialog();
    EXPECT_EQ("abc", rows("below/made"));
}

TEST_F(PictureDialogs, LayPicturesOverEachOther)
{
    put("ground", "bbbb|bbbb|bbbb");
    put("spot", "z|z");
    const int name = 5, width = 20, height = 22, add = 25, sizeFromBoth = 39, display = 42;
    const int layerName = 4, overlap = 12, x = 20;
    const auto layer = [&](const std::string &file, const char *place) {
        return std::deque<DialogUser::Action>{
            user.typed(layerName, path(file)), {overlap}, user.typed(x, place), {1}};
    };
    // Each click in the dialog opens another one on the way.
    user.dialogs = {{user.typed(name, path("made")),
                     {sizeFromBoth},
                     user.typed(width, "4"),
                     user.typed(height, "3"),
                     {display},
                     {add}},
                    layer("ground", "0"),
                    {{add}},
                    layer("spot", "2"),
                    {{1}}};
    vn_dialogComposite();
    EXPECT_EQ("bbbb|bbzb|bbzb", rows("made"));
}

TEST_F(PictureDialogs, EachLayerHasItsOwnFields)
{
    put("ground", "bbbb|bbbb");
    GreyPicture full("cd|ef");
    full->fields = VN_FIELD_BOTH;
    ASSERT_TRUE(vn_writeFrame(path("video"), VN_FRAME_2_FIRST, &*full, ""));
    const int name = 5, asLayer = 38, add = 25, deleteAll = 44, layerName = 4, overlap = 12, fields = 28;
    user.dialogs = {{{deleteAll}, user.typed(name, path("woven.pic")), {asLayer}, {add}},
                    {user.typed(layerName, path("ground")), {overlap}, {1}},
                    {{add}},
                    {user.typed(layerName, path("video.1.pic")), {overlap}, {fields, 1}, {1}},
                    {{add}},
                    {user.typed(layerName, path("ground.pic")), {overlap}, user.typed(20, "3"), {1}},
                    {{1}}};
    vn_dialogComposite();
    EXPECT_EQ("cdbb|efbb", rows("woven"));
}

// What was typed last counts, though nothing was clicked after it.
TEST_F(PictureDialogs, AspectsAreTyped)
{
    const int aspectDialog = 33, aspect = 34, heightFits = 36, cancel = 2, custom = 17, value = 19,
              cancelAspect = 26, accept = 27;
    user.dialogs = {{{heightFits}, {aspectDialog}}, {{custom}, {accept, -1, "2.5", value}}, {{cancel}}};
    vn_dialogComposite();
    EXPECT_EQ("2.50000", user.seen.back()[aspect]);

    user.dialogs = {{{aspectDialog}},
                    {user.typed(value, "7"), {cancelAspect}},
                    {{aspectDialog}},
                    {{cancelAspect}},
                    {{cancel}}};
    vn_dialogComposite();
    EXPECT_EQ("2.50000", user.seen.back()[aspect]);
    EXPECT_EQ("2.5", user.seen[user.seen.size() - 2][value]) << "cancelled";
}

TEST_F(PictureDialogs, ConvertPicturesToOtherFormatsAndBack)
{
    put("shot", "abc|def");
    VN_pauseFactor = 0;
    const int ok = 1, cancel = 2, name = 4, width = 5, height = 6, suffix = 8;
    using Actions = std::deque<DialogUser::Action>;
    const Actions chosen = {user.typed(name, "shot"), {ok}};
    const struct {
        const char *what;
        void (*write)();
        void (*read)();
        Actions writing, reading; // in the dialogs with the options
        std::string file;
    } cases[] = {
        {"Targa", vn_dialogPictureExportTarga, vn_dialogPictureImportTarga, {{ok}}, {{ok}}, "shot.tga"},
        {"SGI", vn_dialogPictureExportSgi, vn_dialogPictureImportSgi, {}, {{ok}}, "shot.sgi"},
        {"raw",
         vn_dialogPictureExportRaw,
         vn_dialogPictureImportRaw,
         {},
         {user.typed(width, "3"), user.typed(height, "2"), {ok}},
         "shot.r"},
        {"Vertigo", vn_dialogPictureExportVertigo, nullptr, {{ok}}, {}, "Vshot.pic"},
        {"TIFF", vn_dialogPictureExportTiff, nullptr, {user.typed(suffix, ".new"), {ok}}, {}, "shot.new.tif"},
        {"cancelled", vn_dialogPictureExportTarga, nullptr, {{cancel}}, {}, ""}};
    for (const auto &test : cases) {
        user.dialogs = {chosen};
        if (!test.writing.empty())
            user.dialogs.push_back(test.writing);
        test.write();
        EXPECT_EQ(!test.file.empty(), std::filesystem::exists(path(test.file)) && !test.file.empty())
            << test.what;
        if (!test.read)
            continue;
        std::filesystem::remove(path("shot.pic"));
        user.dialogs = {chosen, test.reading};
        test.read();
        EXPECT_EQ("abc|def", rows("shot")) << test.what;
        std::filesystem::remove(path(test.file));
    }
    VN_pauseFactor = 1;
}

// A converted picture takes the name of its source, which may be that of another picture.
TEST_F(PictureDialogs, AskBeforeAConvertedPictureReplacesAnother)
{
    enum Answer { CANCEL, OK };
    put("shot.1", "abc");
    VN_Picture other = {};
    ASSERT_TRUE(VN_pictureRead(path("shot.1").c_str(), &other));
    other.red[0] = other.green[0] = other.blue[0] = 250;
    EXPECT_EQ(1, VN_pictureWriteTiff(path("shot.1.tif").c_str(), &other, 0, 1, 1));
    VN_pictureDispose(&other);
    for (const Answer answer : {CANCEL, OK}) {
        user.dialogs = {{user.typed(4, "shot.1.tif"), {1}}, {{1}}};
        user.answers = {answer};
        vn_dialogPictureImportTiff();
        EXPECT_EQ(answer == CANCEL ? "abc" : "zbc", rows("shot.1"));
    }
}

// A bright square of 24 pixels in a picture of 48: 6 of its 12 units
TEST_F(PictureDialogs, MakeSplinesOfContours)
{
    std::string rows;
    for (int y = 0; y < 48; ++y)
        for (int x = 0; x < 48; ++x)
            rows += (x == 0 && y > 0 ? "|" : "") + std::string(x >= 24 && y < 24 ? "z" : "a");
    put("square", rows);
    user.dialogs = {{user.typed(4, path("square")), {1}}, {{1}}};
    vn_dialogExtractContours();

    __VN_GrafNode *node = list->first;
    ASSERT_NE(nullptr, node);
    const __VN_Model *model = vn_grafnodeModel(node);
    ASSERT_EQ(VN_MODELTYPE_SPLINE, model->type);
    EXPECT_NEAR(3, model->gtrs.x, 0.2);
    EXPECT_NEAR(3, model->gtrs.y, 0.2);
    EXPECT_NEAR(3, model->gmat[3][0], 0.2) << "drawn there, too";
    const auto *spline = static_cast<const VN_Spline *>(model->definition);
    EXPECT_GE(spline->nbKey, 4);
    float right = 0;
    for (int i = 0; i < spline->nbKey; ++i)
        right = std::max(right, spline->keys[i].position.x);
    EXPECT_NEAR(3, right, 0.2);
    EXPECT_EQ(nullptr, node->next);
}

TEST_F(PictureDialogs, PlayAndShowSequences)
{
    for (const int frame : {1, 2, 3})
        put("walk." + std::to_string(frame), "abc|def");
    const int name = 4, last = 13, frameField = 16;
    user.dialogs = {{user.typed(name, "walk.2"), user.typed(last, "3"), {1}}};
    vn_dialogFlipbook();
    EXPECT_TRUE(user.dialogs.empty());

    user.dialogs = {{user.typed(last, "99"), {2}}, {{2}}};
    vn_dialogFlipbook();
    vn_dialogFlipbook();
    EXPECT_EQ("3", user.seen.back()[last]) << "cancelled";

    vn_Flipbook book;
    book.name = path("walk");
    EXPECT_FALSE(vn_playFlipbook(book)) << "one frame";
    book.last = 3;
    book.zoomX = 2000;
    EXPECT_FALSE(vn_playFlipbook(book)) << "larger than the screen";

    for (const int frame : {1, 2, 3})
        put("wide." + std::to_string(frame), std::string(size_t(VN_xmaxscreen) + 100, 'a'));
    book.name = path("wide");
    book.zoomX = 1;
    EXPECT_FALSE(vn_playFlipbook(book));
    gl::screensize(VN_xmaxscreen + 1, VN_ymaxscreen + 1, 2);
    EXPECT_TRUE(vn_playFlipbook(book)) << "there are more pixels than the screen has";
    gl::screensize(VN_xmaxscreen + 1, VN_ymaxscreen + 1, 1);

    user.dialogs = {{{10, -1, "walk.1", name}, {1}}};
    vn_dialogPictureBrowse();
    EXPECT_EQ("3", user.seen.back()[frameField]) << "as far as the sequence goes";

    const int files = 6, firstFile = 2;
    std::filesystem::create_directory(path("rendered"));
    for (const int frame : {1, 2, 3, 4, 5})
        put("rendered/run." + std::to_string(frame), "abc|def");
    VN_strSet(&VN_flipbookPath, path("rendered").c_str()); // as a render of the sequence does
    user.dialogs = {{{files, firstFile}, {1}}};
    vn_dialogFlipbook();
    EXPECT_EQ("5", user.seen.back()[last]) << "as far as the sequence goes";

    const int step = 15, rate = 17;
    const double fullRate = std::stod(user.seen.back()[rate]);
    for (const char *name : {"rendered/run.2.pic", "rendered/run.4.pic"})
        ASSERT_TRUE(std::filesystem::remove(path(name)));
    user.dialogs = {{{files, firstFile}, {1}}};
    vn_dialogFlipbook();
    EXPECT_EQ("5 2", user.seen.back()[last] + " " + user.seen.back()[step]) << "every other frame was rendered";
    EXPECT_EQ(fullRate / 2, std::stod(user.seen.back()[rate]));
}

TEST_F(PictureDialogs, FramesOfFlipbooksAreTyped)
{
    static int shown = 0;
    vn_playedInstead = [](int frame) { shown = frame; };
    VN_frameStart = 1;
    VN_frameEnd = 100;
    VN_eventInitPos();
    gl::play({gl::type('7'), gl::press(gl::RETKEY), gl::release(gl::RETKEY)});
    VN_handleCurrentFrame();
    vn_playedInstead = nullptr;
    EXPECT_EQ(7, shown) << "in place of the 1";
}
