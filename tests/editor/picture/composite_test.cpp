/*
 * Checks how pictures are laid over each other, by files as well as directly on pixels. Nearly
 * every test writes small pictures into its own folder, describes the work in a job of layers,
 * runs it and reads the written result back as letters. The job is shared by the steps of a test,
 * so settings stay until they are changed. The last test takes rendered frames instead and
 * compares the results of both orders of the layers.
 */
#include "editor/picture/composite.h"

#include <limits.h>
#include <string.h>

#include <filesystem>
#include <memory>

#include "core/picture/picture.h"
#include "core/system/binary_file.h"
#include "tests/accepted.h"
#include "tests/built.h"
#include "tests/folder.h"
#include "tests/picture/grey_picture.h"

class Composite : public FolderTest
{
  protected:
    // The result is 4 x 2 pixels unless a test changes that. The background has level 10, so
    // places without a layer read as "b".
    Composite()
    {
        job.name = path("made");
        job.width = 4;
        job.height = 2;
        job.background[0] = 10;
    }

    // Writes a picture and returns a layer for it that simply replaces what is below. Without
    // alpha text the picture has no alpha channel.
    vn_Layer put(const std::string &name, const std::string &rows, const std::string &alpha = "",
                 const char *comment = "") const
    {
        GreyPicture picture(rows, alpha);
        EXPECT_TRUE(VN_pictureWrite(path(name).c_str(), &*picture, comment));
        vn_Layer layer;
        layer.name = path(name);
        layer.mode = VN_LAYER_COPY;
        return layer;
    }

    // The depths lie beside the picture in a file of the same name with another ending. There must
    // be one for each pixel.
    void putDepths(const std::string &name, std::vector<float> depths) const
    {
        FILE *file = fopen(path(name + ".Zpic").c_str(), "wb");
        BinaryWriter{file}.write(depths.data(), depths.size());
        fclose(file);
    }

    std::string made(const std::string &name = "made") const { return GreyPicture::rowsOf(path(name)); }

    vn_Composite job;
};

// The lower left corner of a layer is at the given place. Parts outside the picture are left out.
TEST_F(Composite, LaysEachLayerWhereItBelongs)
{
    vn_Layer layer = put("layer", "cd|ef");
    // At (1, 1) only the lower row "ef" is still inside, and at (-1, -1) only the "d" of the upper
    // right corner. The extreme values make sure that adding the size of the layer to its place
    // doesn't wrap around into the picture.
    const struct {
        int x, y;
        const char *expected;
    } cases[] = {{0, 0, "cdbb|efbb"}, {1, 1, "befb|bbbb"}, {-1, -1, "bbbb|dbbb"},
                 {3, 0, "bbbc|bbbe"}, {9, 9, "bbbb|bbbb"}, {INT_MIN, INT_MAX, "bbbb|bbbb"}};
    for (const auto &[x, y, expected] : cases) {
        // With equal start and end the layer doesn't move. The first value is the factor, which a
        // plain copy doesn't need.
        layer.start = layer.end = {0, x, y};
        job.layers = {layer};
        ASSERT_TRUE(vn_compositePictures(job));
        EXPECT_EQ(expected, made()) << x << " " << y;
    }
    // The comment gives the lower left corner and the size of the whole picture: the part begins
    // at column 2 of row 0 in 4 x 2 pixels.
    job.layers = {put("part", "cd|ef", "", "SUBREGION 2 0 IN 4 2")};
    ASSERT_TRUE(vn_compositePictures(job));
    EXPECT_EQ("bbcd|bbef", made()) << "a render of a part knows its place";

    // With video fields, only the lines of the field are changed.
    job.height = 4;
    for (const int16_t field : {VN_FIELD_ODD, VN_FIELD_EVEN}) {
        GreyPicture picture(field == VN_FIELD_EVEN ? "cd" : "ef");
        picture->fields = field;
        const std::string name = path(field == VN_FIELD_EVEN ? "part.1" : "part.2");
        ASSERT_TRUE(VN_pictureWrite(name.c_str(), &*picture, "SUBREGION 2 1 IN 4 2"));
    }
    // Takes two consecutive files, part.1 and part.2, as the two fields of one frame.
    job.layers[0].files = VN_FRAME_2_FIRST;
    ASSERT_TRUE(vn_compositePictures(job));
    EXPECT_EQ("bbcd|bbef|bbbb|bbbb", made());
}

TEST_F(Composite, RefusesWhatCantBeCounted)
{
    job.layers = {put("layer", "cd|ef")};
    job.isSequence = true;
    job.name = "";
    EXPECT_FALSE(vn_compositePictures(job));
    job.name = path("made");
    // The number of frames from the lowest to the highest int doesn't fit into an int itself.
    job.first = INT_MIN;
    job.last = INT_MAX;
    EXPECT_FALSE(vn_compositePictures(job));
    // A single frame, whose number is the highest possible one. Its repetition would need the
    // number after that.
    job.first = job.last;
    job.repeat = 2;
    EXPECT_FALSE(vn_compositePictures(job));
    // Refusal comes before any work, so not even the first frame has been written.
    EXPECT_EQ("nothing", made("made." + std::to_string(INT_MAX)));
}

TEST_F(Composite, MixesByAlphaAndByFactor)
{
    // One pixel is half covered by white, one fully, and one not at all. Edges must keep their rendered brightness.
    vn_Layer over = put("over", "nza|nza", "nza|nza");
    over.mode = VN_LAYER_OVER;
    vn_Layer mixed = put("mixed", "l|l");
    mixed.mode = VN_LAYER_MIX;
    // Half of level 110 and half of the background's 10 give 60, which is "g" in column 3.
    mixed.start = mixed.end = {0.5f, 3, 0};
    job.layers = {over, mixed};
    ASSERT_TRUE(vn_compositePictures(job));
    EXPECT_EQ("nzbg|nzbg", made());
}

// Colours of other programs aren't premultiplied by alpha. Those of renders are, and exceed alpha where glass shines.
TEST_F(Composite, LogosHaveNoBrightRim)
{
    // The edge has level 250 and alpha 130. Unmarked, it is multiplied first: 127 plus 5 of the
    // background is 132, or "n". Marked as rendered, it is added as it is: 250 plus 5 is 255, or
    // "z".
    for (const auto &[isRendered, expected] : {std::pair(false, "nyb"), {true, "zzb"}}) {
        GreyPicture logo("zza", "nza");
        ASSERT_TRUE(VN_pictureWrite(path("logo.pic").c_str(), &*logo, ""));
        ASSERT_TRUE(!isRendered || vn_markRendered(path("logo.pic").c_str()));
        vn_Layer layer;
        layer.name = path("logo");
        job.layers = {layer};
        ASSERT_TRUE(vn_compositePictures(job));
        // Skips the upper row and its separator. The logo is one row high and lies at the bottom.
        EXPECT_EQ(expected, made().substr(5, 3)) << isRendered;
    }
}

// The levels are those of GreyPicture: "a" is 0, "b" 10 and so on to "z", which is 250. One pixel of the layer is half
// transparent, one is missing.
TEST_F(Composite, CombinesPixelsByMode)
{
    const std::string below = "cfkz", above = "kckc", alpha = "znza";
    // In the second pixel 20 lies over 50 with alpha 130: 20 * 130 / 255 + 50 * 125 / 255 is about
    // 35, or "d". Mixing by 0.5 ignores the alpha of the layer and takes the mean, so the last
    // pixel becomes 135, or "n", although the layer is transparent there. The alpha channels are
    // combined by the mode as well, starting from 100 in the frame.
    const struct {
        vn_LayerMode mode;
        float factor;
        const char *colours, *alphas;
    } cases[] = {{VN_LAYER_COPY, 0, "kckc", "znza"},      {VN_LAYER_OVER, 0, "jdkz", "ylyk"},
                 {VN_LAYER_OVER_WIDE, 0, "jdkz", "ylyk"}, {VN_LAYER_MIX, 0.5f, "gdkn", "rlrf"},
                 {VN_LAYER_LIGHTER, 0, "kfkz", "znzk"},   {VN_LAYER_INVERSE_LIGHTER, 0, "pupz", "bpbk"},
                 {VN_LAYER_GLOW, 0.5f, "gfoz", "wnwk"},   {VN_LAYER_BRIGHTER, 0, "kfkz", "zkzk"},
                 {VN_LAYER_DIFFERENCE, 0, "idax", "pdpk"}};
    for (const auto &[mode, factor, colours, alphas] : cases) {
        GreyPicture frame(below, "kkkk"), layer(above, alpha);
        EXPECT_EQ(0, compositePicture(&*frame, &*layer, 0, 0, int16_t(mode), factor));
        EXPECT_EQ(colours, frame.rows()) << mode;
        EXPECT_EQ(alphas, GreyPicture::textOf(*frame, frame->alpha)) << mode;
    }

    GreyPicture light("l", "l"), dark("k", "k");
    compositePicture(&*light, &*dark, 0, 0, VN_LAYER_MIX, 0.1f);
    // Compares the level itself, because 108 and 109 would be the same letter.
    EXPECT_EQ(108, light->red[0]) << "just below 109, as a tenth is a little more in the factor";

    GreyPicture faded(below), other(above), wide("abcde");
    fadePicture(&*faded, &*other, 0.5f);
    // Fading by one half gives the same means as the mode that mixes by 0.5.
    EXPECT_EQ("gdkn", faded.rows());
    fadePicture(&*faded, &*wide, 0.5f);
    // Pictures of different widths can't be faded, and the first one stays as it is.
    EXPECT_EQ("gdkn", faded.rows()) << "of another size";
}

// A layer without alpha covers the others even in the mode that blends it over them. The user is told once.
TEST_F(Composite, ALayerWithoutAlphaCovers)
{
    vn_Layer layer = put("layer", "cd|ef");
    layer.mode = VN_LAYER_OVER;
    job.layers = {layer};
    // Three results from one layer would give three remarks if each of them told the user.
    job.repeat = 3;
    testing::internal::CaptureStderr();
    ASSERT_TRUE(vn_compositePictures(job));
    const std::string told = testing::internal::GetCapturedStderr(), remark = "has no alpha channel";
    EXPECT_EQ("cdbb|efbb", made("made.3"));
    EXPECT_NE(std::string::npos, told.find(remark));
    // The first and the last place where the remark occurs are the same, so it occurs once.
    EXPECT_EQ(told.find(remark), told.rfind(remark));
}

// Light beside a layer must spread into it as far as the radius.
TEST_F(Composite, LayersGlowAtBrightEdges)
{
    // The light is in column 1. The layer is black and covers everything from column 2 on, so any
    // light there has come from the glow.
    vn_Layer back = put("back", "azaaaa|azaaaa|akaaaa"),
             layer = put("layer", "aaaaaa|aaaaaa|aaaaaa", "aazzzz|aazzzz|aazzzz");
    layer.mode = VN_LAYER_GLOW;
    layer.start = layer.end = {1, 0, 0};
    job.width = 6;
    job.height = 3;
    // The radius includes the bright pixel itself: with 1 the light ends in column 1, and with 3
    // it reaches column 3.
    for (const auto &[radius, last] : {std::pair(1, 1), {2, 2}, {3, 3}}) {
        layer.radius = radius;
        job.layers = {back, layer};
        ASSERT_TRUE(vn_compositePictures(job));
        // The middle row: six letters and a separator come before it.
        const std::string row = made().substr(7, 6);
        EXPECT_EQ("az", row.substr(0, 2));
        EXPECT_EQ(last, int(row.find_last_not_of('a'))) << row;
        addToAccepted("up to " + std::to_string(radius) + " pixels: " + made() + "\n");
    }
}

TEST_F(Composite, PutsTheNearestInFront)
{
    // A frame of the command-line host
    vn_Layer first = put("first.0001", "cccc|cccc", "zzzz|zzzz"),
             second = put("second", "dddd|dddd", "zzzz|zzzz");
    first.mode = second.mode = VN_LAYER_OVER;
    // The layer asks for frame 1, while the file is numbered with four digits. It must be found
    // nevertheless.
    first.name = path("first.1");
    // The greater depth is nearer. In column 0 the first layer has -1 against -5 and wins, and in
    // column 1 it has -9 and loses.
    putDepths("first.0001", {-1, -9, -1, -9, -1, -9, -1, -9});
    putDepths("second", {-5, -5, -5, -5, -5, -5, -5, -5});
    job.hasDepths = true;
    // The order of the layers must not matter when depths decide.
    for (const auto &layers : {std::vector{first, second}, {second, first}}) {
        job.layers = layers;
        ASSERT_TRUE(vn_compositePictures(job));
        EXPECT_EQ('c', made()[0]);
        EXPECT_EQ('d', made()[1]);
    }
    EXPECT_TRUE(std::filesystem::exists(path("made.Zpic"))) << "for the next one";
}

TEST_F(Composite, MakesSequencesInWhichLayersMove)
{
    for (const int frame : {11, 12, 13, 14, 15})
        put("walk." + std::to_string(frame), std::string(1, char('c' + frame - 11)) + "|a");
    vn_Layer layer = put("walk", "a");
    // Frame 1 of the result uses walk.11, so frame 3 uses walk.13 and frame 5 uses walk.15.
    layer.first = 11;
    // The layer moves from column 0 to column 2 over the whole sequence, which puts it in column 1
    // at frame 3, halfway.
    layer.end.x = 2;
    job.layers = {layer};
    job.isSequence = true;
    job.last = 5;
    job.step = 2;
    ASSERT_TRUE(vn_compositePictures(job));
    EXPECT_EQ("cbbb|abbb", made("made.1"));
    EXPECT_EQ("bebb|babb", made("made.3"));
    EXPECT_EQ("bbgb|bbab", made("made.5"));
    // Frames between the steps aren't written.
    EXPECT_EQ("nothing", made("made.2"));

    // Frame 7 would need 11 + 6 = 17, and the files end at 15.
    job.last = 9;
    EXPECT_FALSE(vn_compositePictures(job)) << "frame 17 isn't there";
}

// The layer is shifted forwards and back, and repeated. Frames that are replaced early may be needed later.
TEST_F(Composite, ShowsASequenceAsItWasBeforeItIsReplaced)
{
    // In the first case frames 3 to 8 receive frames 1 to 6. Frame 5 needs the former frame 3,
    // which has been replaced by then if the work simply goes upwards. In the last case each frame
    // is shown twice, so frame 1 fills 1 and 2, frame 2 fills 3 and 4, and so on up to 12.
    const struct {
        int first, last, layerFirst, repeat;
        const char *expected; // from frame 1 on
    } cases[] = {{3, 8, 1, 1, "ababcdef"}, {1, 4, 3, 1, "cdefef"}, {1, 6, 1, 2, "aabbccddeeff"}};
    for (const auto &given : cases) {
        SCOPED_TRACE(given.expected);
        vn_Layer layer;
        // The six frames are written anew for each case, because the case before has replaced some
        // of them.
        for (int i = 0; i < 6; ++i) {
            const std::string level(1, char('a' + i));
            layer = put("walk." + std::to_string(i + 1), level + "|" + level);
        }
        layer.name = path("walk");
        layer.first = given.layerFirst;
        // The result has the same name as the layer, so the job writes over its own source.
        job.name = path("walk");
        job.width = 1;
        job.isSequence = true;
        job.first = given.first;
        job.last = given.last;
        job.repeat = given.repeat;
        job.layers = {layer};
        ASSERT_TRUE(vn_compositePictures(job));
        std::string shown;
        for (size_t i = 1; i <= strlen(given.expected); ++i)
            shown += made("walk." + std::to_string(i))[0];
        EXPECT_EQ(given.expected, shown);
    }
}

// With frame numbers as written by the command-line host
TEST_F(Composite, ReplacesFramesOfFourDigits)
{
    put("shot.0001", "a|a");
    vn_Layer layer = put("shot.0002", "b|b");
    layer.name = job.name = path("shot");
    layer.first = 1;
    // Moved by one column, the layer shows in column 1. The former files are only one pixel wide,
    // so a "b" there proves that the file was replaced.
    layer.start = layer.end = {0, 1, 0};
    job.isSequence = true;
    job.last = 2;
    job.width = 2;
    job.background[0] = 'z' - 'a';
    job.layers = {layer};
    // The files that will be written keep the four digits of those that exist.
    EXPECT_EQ((std::vector{path("shot.0001.pic"), path("shot.0002.pic")}), vn_compositeFiles(job));
    ASSERT_TRUE(vn_compositePictures(job));
    EXPECT_EQ('b', made("shot.0002")[1]);
    // No second file for the same frame may appear beside the one with four digits.
    EXPECT_FALSE(std::filesystem::exists(path("shot.1.pic")));

    put("shot.1", "a|a"); // is used instead of the other one
    EXPECT_EQ((std::vector{path("shot.1.pic"), path("shot.0002.pic")}), vn_compositeFiles(job));
}

// The nearer frame must be in front, in whatever order they are laid.
TEST_F(Composite, LaysRenderedFramesOverEachOther)
{
    // Renders two frames, 1 and 25, each with a file of depths. The "#" in the output name stands
    // for the frame number.
    const std::string arguments = " --size 80x60 --frames 1-25/24 --pic --set _zChannelFlag=1 --set "
                                  "_shadow=0 --set _reflection=0 --set _refraction=0 --output " +
                                  path("#") + " ";
    // The database with the scene must exist before the host can render from it.
    ASSERT_EQ(system((built("sample_scene") + " " + path("db") + " >/dev/null").c_str()), 0);
    ASSERT_EQ(system((built("lumahost") + arguments + path("db") + " sample >/dev/null").c_str()), 0);
    constexpr size_t size = 80 * 60;
    const auto redOf = [&](const char *name) {
        VN_Picture picture = {};
        EXPECT_TRUE(VN_pictureRead(path(name).c_str(), &picture));
        EXPECT_EQ(VN_PICTURE_COMPLETE, picture.renderMark) << "can be a layer of another picture";
        // The bytes are copied before the picture is disposed of, as its channels go with it.
        const std::string red(picture.red, picture.red + size);
        VN_pictureDispose(&picture);
        return red;
    };
    const auto depthsOf = [&](const char *name) {
        const std::unique_ptr<FILE, int (*)(FILE *)> file(fopen(path(name).c_str(), "rb"), fclose);
        std::vector<float> depths(size);
        EXPECT_EQ(size, BinaryReader{file.get()}.read(depths.data(), size));
        return depths;
    };

    job.width = 80;
    job.height = 60;
    job.hasDepths = true;
    job.layers.resize(2);
    std::string reds[2];
    // The first round lays frame 25 after frame 1, the second one the other way round.
    for (const size_t first : {0, 1}) {
        job.layers[first].name = path("1");
        job.layers[1 - first].name = path("25");
        ASSERT_TRUE(vn_compositePictures(job));
        reds[first] = redOf("made");
    }
    const std::vector<float> depths[] = {depthsOf("1.Zpic"), depthsOf("25.Zpic")};
    int moved = 0, wrong = 0;
    for (size_t i = 0; i < size; ++i)
        if (depths[0][i] != depths[1][i]) { // with equal depths, the upper one is visible
            // Counts the pixels at which the depths decide. Among them, those that change with the
            // order of the layers are wrong.
            ++moved;
            wrong += reds[0][i] != reds[1][i];
        }
    // Without enough such pixels, of 4800 in all, the check for wrong ones would prove nothing.
    EXPECT_GT(moved, 200);
    EXPECT_EQ(0, wrong);
    // The result equals neither frame, so both have contributed to it.
    EXPECT_TRUE(reds[0] != redOf("1") && reds[0] != redOf("25"));
}
