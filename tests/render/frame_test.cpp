/*
 * Renders small scenes to files, usually of 64 by 64 pixels, and checks single pixels, whole
 * pictures or the bytes of the files. A test fills the scene that SampledScene provides, sets
 * VN_defaultControl, and then calls render() for a picture in memory, or VN_sequenceRender() to
 * look at the files it leaves. Unless a test moves it, the camera stands 10 units from the origin
 * with a field of view of 45 degrees, so a unit at z = 0 covers about 7.7 pixels, from which the
 * pixel positions in the tests follow. State outside the scene, such as PATH or the scaling
 * method, is put back by the test that changes it.
 */
#include <fstream>
#include <sched.h>
#include <signal.h>
#include <sys/resource.h>

#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/shown_moment.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/classic_scaling.h"
#include "core/matter/texture2d_types.h"
#include "core/model/instance.h"
#include "core/model/named_selection.h"
#include "core/model/transform.h"
#include "core/picture/file_icon.h"
#include "core/render/sequence.h"
#include "core/system/manipulation.h"
#include "core/system/scaling_method.h"
#include "tests/formula.h"
#include "tests/render/sampled_scene.h"

class RenderedFrame : public SampledScene
{
  protected:
    // Cuts a picture after this many lines, as an interrupted render leaves it.
    void leaveUnfinished(const char *name, int lines)
    {
        // The picture is read whole before its file is overwritten, as the kept lines are encoded
        // anew from it.
        VN_Picture fullPicture = {};
        ASSERT_EQ(1, VN_pictureRead(path(name).c_str(), &fullPicture));
        // The first 112 bytes are the header, in which byte 103 tells the state of the picture.
        std::string cut = bytes(name).substr(0, 112);
        cut[103] = VN_PICTURE_UNFINISHED;
        // The stream is a temporary and closes at the end of this statement, so the header is on
        // file before the lines are appended.
        std::ofstream(path(name), std::ios::binary) << cut;
        FILE *file = fopen(path(name).c_str(), "ab");
        for (int y = 0; y < lines; ++y) {
            const int64_t row = int64_t{y} * fullPicture.width;
            VN_channelWrite(file, fullPicture.width, fullPicture.red + row, fullPicture.green + row,
                            fullPicture.blue + row, fullPicture.alpha + row);
        }
        // A line that breaks off after 5 bytes has to be thrown away, not taken for a finished
        // one.
        fwrite("\x05torn", 1, 5, file); // the line being written
        fclose(file);
        VN_pictureDispose(&fullPicture);
    }
};

TEST_F(RenderedFrame, ShowsSurfacesWhereTheCameraSeesThem)
{
    addSquare("sheet", paint("red", 1, 0, 0), 1, 0);
    const VN_Picture &frame = render();
    EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 32, 32));
    EXPECT_EQ(std::vector<int>({0, 0, 0, 0}), at(frame, 2, 2));

    // The square is 2 units wide at a distance of 10, where the picture shows 2 x 10 x tan(pi / 8).
    int width = 0;
    for (int x = 0; x < frame.width; ++x)
        width += at(frame, x, 32)[0] == 255;
    // The picture shows 8.28 units, so the 2 units of the square take 15.45 of the 64 pixels, and
    // a count of 15 or 16 passes.
    EXPECT_NEAR(64 / (10 * tan(M_PI / 8)), width, 1);
}

TEST_F(RenderedFrame, HasAnIconInTheFirstPicture)
{
    fillScene();
    VN_defaultControl.xres = 200;
    VN_defaultControl.rendfrm = 2;
    VN_sequenceRender();
    VN_Picture *icon = VN_fileIconRead(path("shot.1.pic").c_str());
    ASSERT_NE(nullptr, icon);
    EXPECT_EQ(75, icon->width);
    // This frees what the icon holds. The icon itself was allocated as well and needs its own
    // free.
    VN_pictureDispose(icon);
    free(icon);
    EXPECT_EQ(nullptr, VN_fileIconRead(path("shot.2.pic").c_str()));

    const std::string rendered = bytes("shot.1.pic");
    VN_addIconToPic(path("shot.1.pic").c_str());
    EXPECT_EQ(rendered, bytes("shot.1.pic")) << "it is the one that the finished file would get";
}

TEST_F(RenderedFrame, IsTheSameOnOneCoreAndOnAll)
{
    fillScene();
    VN_defaultControl.sampling = 2;
    for (const int adaptive : {0, 1}) {
        VN_defaultControl.antalias = int16_t(adaptive);
        VN_sequenceRender();
        const std::string onAll = bytes("shot.1.pic");

        cpu_set_t all, one;
        ASSERT_EQ(0, sched_getaffinity(0, sizeof all, &all));
        CPU_ZERO(&one);
        // The core on which the test is running is sure to be allowed. Threads inherit the
        // restriction from the one that starts them, so those that the render starts share this
        // core.
        CPU_SET(sched_getcpu(), &one);
        sched_setaffinity(0, sizeof one, &one);
        VN_sequenceRender();
        // The former cores come back before the check, so that neither the next round nor later
        // tests are held to one.
        sched_setaffinity(0, sizeof all, &all);
        EXPECT_EQ(onAll, bytes("shot.1.pic")) << "adaptive " << adaptive;
    }
}

TEST_F(RenderedFrame, GoesOnWhereItWasStopped)
{
    fillScene();
    addMovingSquare();
    // Lets a render take up a picture that is marked as unfinished, instead of starting again or
    // leaving it.
    VN_defaultControl.finframe = 1;
    for (const SamplingMode &mode : modes)
        for (const int isMotionBlurred : {0, 1}) {
            sampleBy(mode);
            VN_defaultControl.motnblur = int16_t(isMotionBlurred);
            // A complete picture from the round before would be kept, so it has to go before one
            // can be made with the new settings.
            std::filesystem::remove(path("shot.1.pic"));
            VN_sequenceRender();
            const std::string content = bytes("shot.1.pic");
            // 0 leaves a header and the torn line, while 64 has every line but still bears the
            // unfinished mark.
            for (const int lines : {0, 5, 20, 64}) { // the fifth line crosses the moving square
                leaveUnfinished("shot.1.pic", lines);
                VN_sequenceRender();
                EXPECT_EQ(content, bytes("shot.1.pic"))
                    << lines << " lines, " << mode.what << " " << isMotionBlurred;
            }

            // A second render would give the same content, so only the time of writing can show
            // that the file was left alone.
            const auto written = std::filesystem::last_write_time(path("shot.1.pic"));
            VN_sequenceRender();
            EXPECT_EQ(written, std::filesystem::last_write_time(path("shot.1.pic")))
                << "a complete picture stays";
        }
}

TEST_F(RenderedFrame, KeepsItsLinesWhenTheDiskIsFull)
{
    fillScene();
    VN_defaultControl.finframe = 1;
    VN_sequenceRender();
    leaveUnfinished("shot.1.pic", 40);
    const std::string stopped = bytes("shot.1.pic");

    // Simulates a full disk: files can't get longer than half of the lines.
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit small = {stopped.size() / 2, usual.rlim_max};
    // Writing past the limit raises SIGXFSZ, which would end the process. When the signal is
    // ignored, the write fails with an error instead, as it does on a full disk.
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    VN_sequenceRender();
    // The limit holds for every file that the process writes, so it is lifted before anything else
    // happens.
    setrlimit(RLIMIT_FSIZE, &usual);
    signal(SIGXFSZ, handler);

    EXPECT_EQ(stopped, bytes("shot.1.pic"));
    // The new file that could not be completed is gone, and the old one with its 40 lines is still
    // there to go on from.
    EXPECT_FALSE(std::filesystem::exists(path("shot.1.unfinish")));
}

// Over the thousands of samples from top to bottom of a large picture, rounding errors add up.
TEST_F(RenderedFrame, LeavesNoCracksInTallSurfaces)
{
    VN_RenControl &control = VN_defaultControl;
    control.xres = 3840;
    control.yres = 2160;
    control.sampling = 3;
    // Only 1 percent of the width is rendered, about 38 columns, but at full height: 2160 x 3 =
    // 6480 rows of samples.
    control.rndsbfrm = 1;
    control.lftsfo = 0.95f, control.rgtsfo = 0.04f;
    std::vector<VN_Vector> points;
    std::vector<std::vector<int>> strips;
    for (int i = 0; i < 12; ++i) {
        // At this distance the picture is 14.73 units wide, so the part runs from x = 6.63 to
        // 6.77. The wall reaches beyond both sides over the whole visible height, so a pixel that
        // isn't fully red shows a gap between strips.
        const float x = 6.6f + 0.016f * float(i);
        points.insert(points.end(), {{x, -5, 0}, {x + 0.013f, 5, 0}});
        // Neighbours share the two points between them: the first strip has points 0, 2, 3 and 1,
        // the second 2, 4, 5 and 3.
        if (i > 0)
            strips.push_back({2 * i - 2, 2 * i, 2 * i + 1, 2 * i - 1});
    }
    addSurface("wall", paint("red", 1, 0, 0), points, strips);
    const VN_Picture &frame = render();
    int cracks = 0;
    for (int i = 0; i < frame.width * frame.height; ++i)
        cracks += frame.red[i] < 255;
    EXPECT_EQ(0, cracks);
}

TEST_F(RenderedFrame, ShowsThePartOfASubRegionAsItIsInTheWhole)
{
    fillScene();
    VN_RenControl &control = VN_defaultControl;
    for (const SamplingMode &mode : modes) {
        sampleBy(mode);
        control.rndsbfrm = 0;
        const VN_Picture &fullPicture = render();
        control.rndsbfrm = 1;
        // The four values are the shares cut off at the sides. 64 x (1 - 0.25 - 0.125) = 40
        // columns and 64 x (1 - 0.5 - 0.25) = 16 rows are left, and the part begins 16 columns
        // from the left and 16 rows from the top.
        control.lftsfo = 0.25f, control.rgtsfo = 0.125f;
        control.botsfo = 0.5f, control.topsfo = 0.25f;
        const VN_Picture &part = render();
        ASSERT_EQ(40, part.width);
        ASSERT_EQ(16, part.height);
        for (int y = 0; y < part.height; ++y)
            for (int x = 0; x < part.width; ++x)
                ASSERT_EQ(at(fullPicture, x + 16, y + 16), at(part, x, y))
                    << x << " " << y << ", " << mode.what;
    }
    EXPECT_EQ(0.25f, control.lftsfo) << "the scene's settings stay";
}

TEST_F(RenderedFrame, ComesInFields)
{
    addSquare("sheet", paint("red", 1, 0, 0), 1, 0);
    VN_defaultControl.onfields = 1;
    VN_defaultControl.firstfld = 1;
    VN_sequenceRender();
    // The two fields go to files of their own, with half of the 64 lines in each. With firstfld at
    // 1, the first file is marked 2 and the second 1.
    const VN_Picture &even = picture(path("shot.1.1")), &odd = picture(path("shot.1.2"));
    EXPECT_EQ(32, even.height);
    EXPECT_EQ(2, even.fields);
    EXPECT_EQ(1, odd.fields);
    EXPECT_EQ(255, at(odd, 32, 16)[0]);
}

// Each field must equal every other line of the whole picture.
TEST_F(RenderedFrame, IsMadeUpOfItsFields)
{
    fillScene();
    const VN_Picture &fullPicture = render();
    VN_defaultControl.onfields = 1;
    VN_sequenceRender();
    int different = 0;
    for (const int field : {0, 1}) {
        const VN_Picture &lines = picture(path("shot.1." + std::to_string(field + 1)));
        ASSERT_EQ(32, lines.height);
        for (int y = 0; y < 32; ++y)
            for (int x = 0; x < 64; ++x)
                different += at(fullPicture, x, 2 * y + field) != at(lines, x, y);
    }
    // Up to 4 of the 4096 pixels may differ.
    EXPECT_LT(different, 5) << "but for rounding";
}

TEST_F(RenderedFrame, FormulasColourTheFog)
{
    addSquare("square", paint("blue", 0, 0, 1), 1, 0);
    VN_Fog &fog = VN_defaultControl.fog;
    fog.fogactiv = 1;
    fog.fobase = -20, fog.fothick = 40;
    fog.fostrt = 1;
    fog.fored = 1;
    // Red set by hand gives the colour to reach. Then the setting goes back to 0, so that only the
    // formula can bring it about.
    const std::vector<int> red = at(render(), 32, 32);
    EXPECT_GT(red[0], 20);

    fog.fored = 0;
    // The formula refers to a scene by its name, so one has to exist first.
    const int stage = add(VN_CHAP_SCENES, "stage", nullptr);
    addFormula("SCENE stage.fored = 1");
    EXPECT_EQ(red, at(render(), 32, 32));
    VN_edRemoveElemExpressions(dict, elem(VN_CHAP_SCENES, stage), chapter(VN_CHAP_SCENES), stage);
}

TEST_F(RenderedFrame, FormulasGoOnInTheSecondField)
{
    modelsStandAlone = true;
    __VN_Model *square = addSquare("square", paint("red", 1, 0, 0), 0.5f, 0);
    // At frame 1 the square is at 0. The second field comes half a frame later, where Fc is 1.5
    // and the shift 4 x 1.5 - 4 = 2 units, which makes 15 pixels.
    addFormula(std::string(square->name) + ".etrnx = 4 * Fc - 4");
    VN_defaultControl.onfields = 1;
    VN_sequenceRender();
    const int distance = int(2 * 64 / (20 * tan(M_PI / 8)));
    EXPECT_EQ(255, at(picture(path("shot.1.1")), 32, 16)[0]);
    EXPECT_EQ(255, at(picture(path("shot.1.2")), 32 + distance, 16)[0]);
    VN_edRemoveElemExpressions(dict, vn_elementOf(square), chapter(VN_CHAP_MODELS),
                               vn_elementOf(square)->index);
}

TEST_F(RenderedFrame, ShowsWhatReachesBehindTheEye)
{
    // A floor that begins far behind the camera, and a square beyond the far plane
    addSurface("floor", paint("green", 0, 1, 0), {{-50, -1, 50}, {50, -1, 50}, {50, -1, -50}, {-50, -1, -50}},
               {{0, 1, 2, 3}});
    // From more than 1000 units away, this square would still fill the picture, but the far plane
    // is set to 500, so the upper half has to stay empty.
    addSquare("far", paint("red", 1, 0, 0), 10000, -1000);
    camera.farPlane = 500;
    const VN_Picture &frame = render();
    EXPECT_EQ(std::vector<int>({0, 255, 0, 255}), at(frame, 32, 63));
    EXPECT_EQ(std::vector<int>({0, 255, 0, 255}), at(frame, 1, 63));
    EXPECT_EQ(std::vector<int>({0, 0, 0, 0}), at(frame, 32, 5));

    VN_defaultControl.rndsbfrm = 1;
    // The part starts at column 32, so its column 5 is column 37 of the whole.
    VN_defaultControl.lftsfo = 0.5f;
    VN_defaultControl.rgtsfo = VN_defaultControl.botsfo = VN_defaultControl.topsfo = 0;
    EXPECT_EQ(std::vector<int>({0, 255, 0, 255}), at(render(), 5, 63)) << "also in a part";
}

TEST_F(RenderedFrame, KeepsSmallAndDenseSurfaces)
{
    std::vector<VN_Vector> points;
    std::vector<std::vector<int>> polygons;
    constexpr int side = 200;
    for (int y = 0; y <= side; ++y)
        for (int x = 0; x <= side; ++x) {
            points.push_back({0.01f * (float(x) / side - 0.5f), 0.01f * (float(y) / side - 0.5f), 0});
            // Index of the polygon's first corner. A row has 201 points, so the point above it is
            // 201 further on.
            const int at = y * (side + 1) + x;
            if (x < side && y < side)
                polygons.push_back({at, at + 1, at + side + 2, at + side + 1});
        }
    addSurface("cloth", paint("red", 1, 0, 0), points, polygons);
    // From 0.02 units away, the cloth is about 39 pixels high, which makes some 5 polygons to a
    // pixel in each direction. The near plane has to be closer than that, or the cloth would be
    // cut away.
    camera.position = {0, 0, 0.02f};
    camera.nearPlane = 0.001f;
    EXPECT_EQ(255, at(render(), 32, 32)[0]);
}

TEST_F(RenderedFrame, SurvivesBrokenScenes)
{
    EXPECT_EQ(std::vector<int>({0, 0, 0, 0}), at(render(), 32, 32)) << "nothing to see";

    __VN_Model *flat = addSquare("flat", paint("red", 1, 0, 0), 1, 0);
    // A scale of 0 in y gives a matrix that has no inverse.
    flat->scal = {1, 0, 1};
    VN_modelUpdateSonState(nullptr, flat, VN_MODEL_ALONE);
    // The first triangle is sound. The second has a corner that is not a number, the third one
    // that is infinite.
    addSurface("holes", paint("green", 0, 1, 0),
               {{0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {NAN, 1, 1}, {INFINITY, 0, 1}},
               {{0, 1, 2}, {0, 2, 3}, {0, 1, 4}});
    addSphere("around the eye", paint("blue", 0, 0, 1), camera.position, 1);
    // The sphere turns its back to an eye inside it, so culling would make it vanish.
    VN_defaultControl.dobkcull = 0;
    EXPECT_EQ(255, at(render(), 10, 60)[2]) << "seen from inside";

    // Without a distance between the two there is no line of sight from which to set up the
    // camera's axes.
    camera.interest = camera.position;
    VN_sequenceRender();
    VN_Picture given = {};
    EXPECT_EQ(1, VN_pictureRead(pictureName().c_str(), &given));
    EXPECT_EQ(VN_PICTURE_UNFINISHED, given.renderMark) << "a camera that looks nowhere gives the picture up";
    VN_pictureDispose(&given);
}

TEST_F(RenderedFrame, SharesFramesWithOtherRenders)
{
    addSquare("sheet", paint("red", 1, 0, 0), 1, 0);
    VN_RenControl &control = VN_defaultControl;
    // With jump set, frames that another render has taken are passed over. Frame 2 already has a
    // picture, whatever is in it, and frame 3 has only the .sema file of a render that has begun.
    control.jump = 1;
    control.rendfrm = 4;
    std::ofstream(path("shot.2.pic")) << "theirs";
    std::ofstream(path("shot.3.pic.sema")) << "they begin";
    VN_sequenceRender();
    EXPECT_EQ("theirs", bytes("shot.2.pic"));
    EXPECT_FALSE(std::filesystem::exists(path("shot.3.pic")));
    // The render's own marker for frame 1 must be gone once the picture is done.
    EXPECT_FALSE(std::filesystem::exists(path("shot.1.pic.sema")));
    picture(pictureName(1));
    picture(pictureName(4));
}

TEST_F(RenderedFrame, PutsDepthsBesideThePicture)
{
    addSquare("sheet", paint("red", 1, 0, 0), 1, 0);
    VN_defaultControl.zinfo = 1;
    render();
    const std::string depths = bytes("shot.1.Zpic");
    // There is no header: the file is one float of 4 bytes for each pixel, with the highest byte
    // first.
    ASSERT_EQ(64u * 64 * 4, depths.size());
    const auto depth = [&](int x, int y) {
        uint32_t bits = 0;
        for (int i = 0; i < 4; ++i)
            bits = bits << 8 | uint8_t(depths[size_t(4 * (y * 64 + x) + i)]);
        return std::bit_cast<float>(bits);
    };
    // The camera looks down its -z axis, so the sheet 10 units away has a depth of -10. Where
    // nothing was hit, the depth is -100000.
    EXPECT_NEAR(-10, depth(32, 32), 0.001);
    EXPECT_EQ(-100000, depth(2, 2));

    VN_RenControl &control = VN_defaultControl;
    control.rndsbfrm = 1;
    control.lftsfo = 0.25f, control.rgtsfo = 0.125f;
    control.botsfo = 0.5f, control.topsfo = 0.25f;
    render();
    std::string ofPart;
    // The part covers the rows 16 to 31 and 40 columns from column 16 on, with 4 bytes for each
    // pixel.
    for (size_t y = 16; y < 32; ++y)
        ofPart += depths.substr(4 * (y * 64 + 16), 4 * 40);
    EXPECT_EQ(ofPart, bytes("shot.1.Zpic")) << "pixel by pixel, as the picture";
    control.rndsbfrm = 0;

    // The eye is at z = 10 and now looks the other way, with the sheet behind it.
    camera.interest = {0, 0, 20};
    render();
    EXPECT_EQ(depths.size(), bytes("shot.1.Zpic").size()) << "also where nothing is seen";
    EXPECT_NE(depths, bytes("shot.1.Zpic"));
}

TEST_F(RenderedFrame, TellsWhichPixelsShowTaggedModels)
{
    // The red square stands 1 unit in front of the wide green one and hides a part of it, so the
    // colour of a pixel tells which model it shows.
    __VN_Model *left = addSurface("left", paint("red", 1, 0, 0),
                                  {{-2, -1, 0}, {0, -1, 0}, {0, 1, 0}, {-2, 1, 0}}, {{0, 1, 2, 3}}),
               *wide = addSurface("wide", paint("green", 0, 1, 0),
                                  {{-3, 0, -1}, {3, 0, -1}, {3, 2, -1}, {-3, 2, -1}}, {{0, 1, 2, 3}});
    std::vector<VN_NamedSelection *> selections;
    const auto tag = [&](const char *name, std::initializer_list<__VN_Model *> tagged) {
        // The named selection is made from what is selected in the list at that moment, so the
        // list is emptied first. Otherwise the second tag would start with the choice of the
        // first.
        VN_graflistUnselectAll(list);
        for (__VN_Model *model : tagged)
            VN_findGlData(list, model, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
        __VN_GrafNode *node = vn_nselectionCreate(strdup(name), VN_NSEL_USERTAG);
        vn_nselectionSetContent(node, {true, false, false}, /*isNew=*/1);
        selections.push_back(vn_selectionOf(node));
    };
    tag("one", {left});
    tag("two", {left, wide});
    VN_defaultControl.dotabs = 1;
    const VN_Picture &shown = render();
    EXPECT_EQ(left->tags, 0) << "the tables are made for the frame";

    // The header is followed by words that contain 14 pixels each or a long run.
    std::string file = bytes("shot.1.tag");
    size_t offset = file.find("STAG") + 16;
    // A word with its top bit set is a run: bit 14 is the value and the lower 14 bits are the
    // length, so 0xC040 stands for 64 tagged pixels. Otherwise the lower 14 bits are pixels, the
    // highest bit first. Five such words make 70 pixels, of which the last 6 lie beyond the row
    // and are ignored.
    const auto readRow = [&] {
        std::vector<int> row;
        while (row.size() < 64) {
            const int word = uint8_t(file[offset]) << 8 | uint8_t(file[offset + 1]);
            offset += 2;
            if (word & 0x8000)
                row.insert(row.end(), size_t(word & 0x3fff), word >> 14 & 1);
            for (int i = 13; i >= 0 && !(word & 0x8000); --i)
                row.push_back(word >> i & 1);
        }
        return row;
    };
    for (int y = 0; y < 64; ++y) {
        // A line of the picture has one row for each tag, in the order in which the tags were
        // made. The first belongs to the red model alone, so it must agree with red, the second to
        // both, so it must agree with red or green.
        const std::vector<int> first = readRow(), other = readRow();
        for (int x = 0; x < 64; ++x) {
            const std::vector<int> pixel = at(shown, x, y);
            ASSERT_EQ(pixel[0] > 0, first[size_t(x)]) << x << " " << y;
            ASSERT_EQ(pixel[0] + pixel[1] > 0, other[size_t(x)]) << x << " " << y;
        }
    }
    EXPECT_EQ(file.size(), offset);

    addMovingSquare(); // then pixels beside the part are sampled, too
    VN_defaultControl.motnblur = VN_defaultControl.rndsbfrm = 1;
    VN_defaultControl.lftsfo = VN_defaultControl.rgtsfo = 0.25f;
    render();
    file = bytes("shot.1.tag");
    offset = file.find("STAG") + 16;
    while (offset < file.size()) {
        // The part has the columns 16 to 47, yet a row still counts all 64 pixels, with zeros on
        // both sides.
        const std::vector<int> row = readRow();
        for (size_t x = 0; x < 64; ++x)
            ASSERT_TRUE(!row[x] || (x >= 16 && x < 48)) << x << " lies beside the part";
    }
    VN_defaultControl.motnblur = VN_defaultControl.rndsbfrm = 0;

    camera.interest = {0, 0, 20};
    render();
    // An empty row is a single run of 2 bytes. 64 lines with 2 tags make 256 bytes after the 104
    // before them.
    EXPECT_EQ(104u + 64 * 2 * 2, bytes("shot.1.tag").size()) << "a frame that shows nothing has its rows too";
    for (VN_NamedSelection *selection : selections)
        vn_nselectionDispose(selection);
}

TEST_F(RenderedFrame, RunsScriptsAroundEachPictureAndWritesStatistics)
{
    fillScene();
    std::ofstream(path("csh")) << "#!/bin/sh\necho \"$@\" $(test -s \"$2.$3.pic\" && echo there) >>"
                               << path("log");
    std::filesystem::permissions(path("csh"), std::filesystem::perms::owner_all);
    const std::string search = getenv("PATH");
    setenv("PATH", (folder + ":" + search).c_str(), 1);

    VN_RenControl &control = VN_defaultControl;
    // The space and the semicolon must reach the script inside one argument, not be read as shell
    // syntax.
    VN_strSet(&control.rleprefx, path("a shot; rm x").c_str());
    VN_strSet(&control.prescrpt, "before");
    VN_strSet(&control.pstscrpt, "after");
    control.rstrtfrm = 3;
    control.rendfrm = 6;
    // Steps of 2 from 3 to 6 give the frames 3 and 5. After the prefix, the scripts get the frame
    // and then its place in the sequence, 0 or 1.
    control.rfrminc = 2;
    control.timestat = control.treestat = control.memstat = 1;
    VN_sequenceRender();
    setenv("PATH", search.c_str(), 1);

    const std::string shot = path("a shot; rm x");
    std::string expected;
    // The line of the first script ends with the numbers, as its frame has no picture yet.
    for (const char *numbers : {" 3 0 1", " 5 1 1"})
        expected += "before " + shot + numbers + "\nafter " + shot + numbers + " there\n";
    EXPECT_EQ(expected, bytes("log"));

    const std::string told = bytes("a shot; rm x.stats");
    for (const char *line : {"frame 3, after update: real ", "frame 5, after render: real ",
                             "\ntree statisics\n", " triangles:  ", "\nTotal   "})
        EXPECT_NE(std::string::npos, told.find(line)) << line;
    // The first and the last place found are the same only if the line occurs once, although two
    // frames were rendered.
    EXPECT_EQ(told.find("\nTotal "), told.rfind("\nTotal ")) << "memory only once";
}

// Scripts without a first line that names a shell are run by csh, which may not be installed.
TEST_F(RenderedFrame, RunsScriptsByTheirFirstLine)
{
    addSquare("sheet", paint("red", 1, 0, 0), 100, 0);
    const std::string script = path("a script");
    std::ofstream(script) << "#!/bin/sh\necho \"$@\" >>" << path("log");
    std::filesystem::permissions(script, std::filesystem::perms::owner_all);
    // The permissions were set first, because the copy takes them over. Its name has no space, so
    // that options can follow it.
    std::filesystem::copy_file(script, path("script"));

    VN_RenControl &control = VN_defaultControl;
    VN_strSet(&control.rleprefx, path("shot").c_str());
    // The space in this file's own name must not split it. The options of the other script have to
    // come before the prefix and the numbers.
    VN_strSet(&control.prescrpt, script.c_str());
    VN_strSet(&control.pstscrpt, (path("script") + " -v all").c_str());
    control.rstrtfrm = control.rendfrm = 1;
    VN_sequenceRender();
    const std::string expected = path("shot") + " 1 0 1\n-v all " + path("shot") + " 1 0 1\n";
    EXPECT_EQ(expected, bytes("log"));

    control.outtofil = 0;
    VN_sequenceRender();
    EXPECT_EQ(expected, bytes("log")) << "scripts work on pictures, and there are no new ones";
}

TEST_F(RenderedFrame, HasTheDateBurntIn)
{
    addSquare("sheet", paint("red", 1, 0, 0), 100, 0);
    // VN_incrust is global, so its settings are saved here and put back after the render.
    const VN_Incrust before = VN_incrust;
    VN_incrust.enabled = 1;
    VN_incrust.text = nullptr;
    VN_incrust.corner = 0;
    // A character has 13 rows with the lowest first, and 0x8000 is the leftmost pixel of a row.
    // With a single pixel lit in the N, pixel (0, 0) must turn white while its neighbours stay
    // red.
    for (int row = 0; row < 13; ++row)
        VN_incrust.font['N' * 13 + row] = row == 12 ? 0x8000 : 0; // its upper left pixel
    const VN_Picture &frame = render();
    // As no text was given, the render has put in its own, which begins with the N prepared above.
    // It is allocated, so it is freed before the old settings return.
    EXPECT_STREQ("NO SUN!", VN_incrust.text);
    free(VN_incrust.text);
    VN_incrust = before;
    EXPECT_EQ(std::vector<int>({255, 255, 255, 255}), at(frame, 0, 0));
    EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 1, 0));
    EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 0, 1));
}

TEST_F(RenderedFrame, ShowsInstancesInTheirOwnPlaces)
{
    modelsStandAlone = true;
    addSquare("master", paint("red", 1, 0, 0), 0.5f, 0);
    __VN_Model *instance = newModel("instance");
    instance->role = VN_ALGO_INSTANCE;
    instance->trans = {2, 0, 0};
    VN_modelUpdateSonState(nullptr, instance, VN_MODEL_ALONE);
    VN_graflistAddData(list, instance, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_instSetRelation(instance, models[0]);
    for (const int time : {1, 2}) { // the second render meets the results of the first
        const VN_Picture &frame = render();
        // 2 units make 15 pixels. Each square reaches about 4 pixels to either side of its centre,
        // so column 41 lies in the gap between them.
        EXPECT_EQ(255, at(frame, 32, 32)[0]) << time;
        EXPECT_EQ(255, at(frame, 32 + 15, 32)[0]) << time;
        EXPECT_EQ(0, at(frame, 32 + 9, 32)[0]) << time;
    }

    // Doubled, the squares reach 1 unit to either side and meet at x = 1, near column 40, so
    // column 41 is covered now. Only the master's mesh is changed; the instance has to follow.
    const float twice[4][4] = {{2}, {0, 2}, {0, 0, 1}, {0, 0, 0, 1}};
    VN_meshTransform(static_cast<VN_Mesh *>(models[0]->data[0]), twice, VN_identite);
    EXPECT_EQ(255, at(render(), 32 + 9, 32)[0]) << "larger";
}

// The groups above master and instance are flattened, one of them is mirrored, too. The bar must keep its place while
// the model above it is stretched.
TEST_F(RenderedFrame, ShowsInstancesAsTheyStandWithClassicalScaling)
{
    __VN_Model *flat = newModel("flat"), *master = newModel("master", flat),
               *stretched = newModel("stretched", master), *mirror = newModel("mirror"),
               *instance = newModel("instance", mirror);
    __VN_Model *bar =
        addSurface("bar", paint("white", 1, 1, 1), {{1, -0.5f, 0}, {3, -0.5f, 0}, {3, 0.5f, 0}, {1, 0.5f, 0}},
                   {{0, 1, 2, 3}}, stretched);
    const VN_CompInfoItem shear[] = {{1, {}, {}}, {3, {2, 0, 0}, {}}};
    vn_classicSetShearKeys(bar, shear, 2);
    bar->flags |= VN_MARK_COMPENSATED;
    master->vrot = instance->vrot = {0, 0, 0.7f};
    flat->scal = {1, 0.5f, 1};
    // The minus in x mirrors the instance, while the half height agrees with the group above the
    // master. So the left half of the picture must equal the right half turned over.
    mirror->scal = {-1, 0.5f, 1};
    instance->role = VN_ALGO_INSTANCE;
    VN_graflistAddData(list, flat, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_graflistAddData(list, mirror, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_instSetRelation(instance, master);
    animate(stretched, VN_FCV_MODEL_SCALING_X, {{1 / VN_frameRate, 1}, {3 / VN_frameRate, 1.5f}});
    VN_defaultControl.dobkcull = 0;
    VN_defaultControl.rstrtfrm = VN_defaultControl.rendfrm = 2;
    // The scaling method is global and goes back right after the render. Both trees have to be
    // updated under the new method, as their matrices depend on it.
    const auto former = std::exchange(VN_glbManip.scalingMethod, VN_SCALING_CLASSICAL);
    for (__VN_Model *root : {flat, mirror})
        VN_modelUpdateSonState(nullptr, root, VN_WITH_SUBTREE);
    VN_sequenceRender();
    VN_glbManip.scalingMethod = former;

    const VN_Picture &frame = picture(pictureName(2));
    int seen = 0, others = 0;
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 32; ++x) {
            seen += at(frame, x, y)[0] > 0;
            others += at(frame, x, y)[0] != at(frame, 63 - x, y)[0];
        }
    // Guards against an empty picture, which would be symmetrical too.
    EXPECT_LT(40, seen);
    EXPECT_GE(4, others) << "edges of " << seen;
}

// What is hidden below a visible master is missing in the instance, too. If the master itself is hidden, so is all
// below it, but the instance stays complete.
TEST_F(RenderedFrame, ShowsInstancesInEachFrameByWhatIsHiddenThen)
{
    const std::vector<int> red = {255, 0, 0, 255}, green = {0, 255, 0, 255}, none = {0, 0, 0, 0};
    // The foot covers the heights -0.5 to 0.5 and the head 1 to 2, so row 20 lies in the middle of
    // the head. The instance stands 3 units to the right, which is 23 pixels and leads to column
    // 55.
    const auto squareAt = [](float y) {
        return std::vector<VN_Vector>{{-0.5f, y, 0}, {0.5f, y, 0}, {0.5f, y + 1, 0}, {-0.5f, y + 1, 0}};
    };
    __VN_Model *master = newModel("master"), *instance = newModel("instance");
    __VN_Model *foot = addSurface("foot", paint("red", 1, 0, 0), squareAt(-0.5f), {{0, 1, 2, 3}}, master);
    __VN_Model *head = addSurface("head", paint("green", 0, 1, 0), squareAt(1), {{0, 1, 2, 3}}, master);
    instance->role = VN_ALGO_INSTANCE;
    instance->trans = {3, 0, 0};
    VN_modelUpdateSonState(nullptr, instance, VN_MODEL_ALONE);
    for (__VN_Model *root : {master, instance})
        VN_graflistAddData(list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_instSetRelation(instance, master);

    // In frame 2 only the head is hidden, so the instance loses it too. In frames 3 and 4 the
    // master is hidden, and then the instance shows its head although the head itself is set to 0.
    const struct {
        int master, foot, head;
        std::vector<int> ofInstance; // colour of the instance's head
    } frames[] = {{1, 1, 1, green}, {1, 1, 0, none}, {0, 0, 0, green}, {0, 1, 0, green}, {1, 1, 0, none}};
    // i counts master, foot and head, the first three members of the struct, which have to keep
    // this order.
    for (int i = 0; i < 3; ++i) {
        std::vector<std::pair<float, float>> keys;
        for (int frame = 0; frame < 5; ++frame)
            keys.emplace_back(VN_frameToSec(frame + 1), float((&frames[frame].master)[i]));
        animate(i == 0 ? master : i == 1 ? foot : head, VN_FCV_NODE_VISIBLE, keys);
    }

    VN_defaultControl.rendfrm = 5;
    VN_sequenceRender();
    for (int i = 0; i < 5; ++i) {
        SCOPED_TRACE(i + 1);
        const VN_Picture &frame = picture(pictureName(i + 1));
        EXPECT_EQ(frames[i].foot ? red : none, at(frame, 32, 32));
        EXPECT_EQ(frames[i].head ? green : none, at(frame, 32, 20));
        EXPECT_EQ(red, at(frame, 55, 32));
        EXPECT_EQ(frames[i].ofInstance, at(frame, 55, 20));
    }
}

// The second instance shows the first one and all that belongs to it.
TEST_F(RenderedFrame, ShowsInstancesOfInstances)
{
    __VN_Model *master = newModel("master"), *first = newModel("first"), *second = newModel("second");
    const std::vector<VN_Vector> square = {
        {-0.5f, -0.5f, 0}, {0.5f, -0.5f, 0}, {0.5f, 0.5f, 0}, {-0.5f, 0.5f, 0}};
    addSurface("red", paint("red", 1, 0, 0), square, {{0, 1, 2, 3}}, master);
    __VN_Model *green = addSurface("green", paint("green", 0, 1, 0), square, {{0, 1, 2, 3}}, first);
    green->trans = {0, 2, 0};
    first->trans = {3, 0, 0};
    second->trans = {-3, 0, 0};
    for (__VN_Model *root : {master, first, second}) {
        root->role = root == master ? VN_ALGO_NONE : VN_ALGO_INSTANCE;
        vn_modelUpdateBranch(nullptr, root);
        VN_graflistAddData(list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    }
    VN_instSetRelation(first, master);
    // The second instance refers to the first, not to the master. It has to reach the red square
    // in two steps and take along the green one, which is a child of the first.
    VN_instSetRelation(second, first);
    const VN_Picture &frame = render();
    // 3 units to the left is column 9, and 2 units up is row 17.
    EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 9, 32));
    EXPECT_EQ(std::vector<int>({0, 255, 0, 255}), at(frame, 9, 17));
}

// A ball with everything that can be attached to it, beside an instance of it or beside a second ball. Both pictures
// must be equal.
TEST_F(RenderedFrame, ShowsInstancesLikeCopies)
{
    writePicture("tiles", 8, 8);
    __VN_Material *material = addMaterial("look");
    addTexture(material, "tiles")->method = VN_T2D_SPHERICAL;
    addSphere("master", material, {0, 0, 0}, 1);
    addLight(VN_LIGHT_POINT, {5, 8, 6})->shadowType = VN_SHADOW_TRACED;
    // Shifting, turning and uneven scaling together would show a matrix that is put together in
    // the wrong order.
    const auto place = [this](__VN_Model *model) {
        model->trans = {2, 1, -1};
        model->vrot = {0.3f, 1, 0};
        model->scal = {1.2f, 0.8f, 1};
        VN_modelUpdateSonState(nullptr, model, VN_MODEL_ALONE);
    };
    __VN_Model *copy = addSphere("copy", material, {0, 0, 0}, 1);
    place(copy);
    const VN_Picture &withCopy = render();

    // The copy is only hidden, not removed, so the rest of the scene stays as it was for the first
    // picture.
    for (__VN_GrafNode *node = list->first; node; node = node->next)
        if (node->data == copy)
            node->display = VN_SHOW_HIDDEN;
    __VN_Model *instance = newModel("instance");
    instance->role = VN_ALGO_INSTANCE;
    VN_graflistAddData(list, instance, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_instSetRelation(instance, models[0]);
    place(instance);
    const VN_Picture &withInstance = render();
    int different = 0;
    for (int i = 0; i < 64 * 64; ++i)
        different += at(withCopy, i % 64, i / 64) != at(withInstance, i % 64, i / 64);
    EXPECT_EQ(0, different);
}

TEST_F(RenderedFrame, LendsMaterialsToModelsWithout)
{
    __VN_Material *red = paint("red", 1, 0, 0);
    __VN_Model *father = newModel("father");
    VN_graflistAddData(list, father, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_materialAssociate(father, red);
    __VN_Model *son = addSurface("son", nullptr, {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}}, {{0, 1, 2}}, father);
    VN_graflistAddData(list, son, VN_GRAF_SUBMODEL, VN_ADD_UNSELECTED);
    // The triangle lies below the diagonal of the picture's middle, so pixel (34, 34) is inside
    // it, while the centre lies on its edge.
    EXPECT_EQ(255, at(render(), 34, 34)[0]);
    EXPECT_EQ(0, son->nbMtrl) << "only for the render";
}

TEST_F(RenderedFrame, GivesInstancesTheLooksOfTheirMaster)
{
    // The master gets its colour from its father. The father of the instance is green and has a texture.
    __VN_Model *green = newModel("green"), *instance = newModel("instance", green), *red = newModel("red");
    __VN_Model *master =
        addSurface("master", nullptr, {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}}, {{0, 1, 2}}, red);
    for (__VN_Model *father : {green, red})
        VN_graflistAddData(list, father, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_materialAssociate(green, paint("green", 0, 1, 0));
    VN_materialAssociate(red, paint("red", 1, 0, 0));
    instance->role = VN_ALGO_INSTANCE;
    instance->trans = {2, 0, 0};
    // The father is passed here, as the instance stands below green and its place depends on it.
    VN_modelUpdateSonState(green, instance, VN_MODEL_ALONE);
    VN_instSetRelation(instance, master);
    // If the instance took its father's material, it would be green, and with its father's texture
    // it would show the print. Pure red in both places means that only the looks of the master
    // count.
    writePicture("print", 8, 8);
    __VN_LclMap *print = newTexture("print");
    print->ambient = 0;
    VN_updTxt2dEffects(print);
    vn_textureLink(&green->txt, &green->gTxt, &green->nbTxt, print);

    const VN_Picture &frame = render();
    EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 34, 34));
    EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 34 + 15, 34));
    EXPECT_EQ(0, master->nbMtrl + instance->nbMtrl) << "only for the render";
    green->txt = green->gTxt = nullptr;
}
