#include <fstream>
#include <sched.h>
#include <signal.h>
#include <sys/resource.h>

#include <set>

#include "core/anim/expression.h"
#include "core/anim/expression_parse.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/shown_moment.h"
#include "core/deform/envelope.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/classic_scaling.h"
#include "core/matter/render/messages.h"
#include "core/matter/texture2d_types.h"
#include "core/model/instance.h"
#include "core/model/named_selection.h"
#include "core/model/transform.h"
#include "core/picture/file_icon.h"
#include "core/render/driver.h"
#include "core/render/sequence.h"
#include "core/system/manipulation.h"
#include "core/system/scaling_method.h"
#include "tests/render/rendered_scene.h"

class RenderedFrame : public RenderedScene
{
  protected:
    // Adds a floor, a ball and a mirror, lit by a lamp that casts shadows.
    void fillScene()
    {
        __VN_Material *floor = addMaterial("floor"), *ball = addMaterial("ball"),
                      *mirror = addMaterial("mirror");
        ball->diffuse = {0.9f, 0.2f, 0.1f, 0};
        mirror->reflect = 0.8f;
        addSurface("floor", floor, {{-20, -1, 20}, {20, -1, 20}, {20, -1, -20}, {-20, -1, -20}},
                   {{0, 1, 2, 3}});
        addSphere("ball", ball, {-1, 0, 0}, 1, 24);
        addSphere("mirror", mirror, {1.2f, 0, -1}, 1, 24);
        addLight(VN_LIGHT_POINT, {5, 8, 6})->shadowType = VN_SHADOW_TRACED;
    }

    // Adds a moving square above the others.
    void addMovingSquare()
    {
        __VN_Model *moving = addSquare("moving", paint("red", 1, 0, 0), 0.3f, 0);
        animate(moving, VN_FCV_MODEL_TRANSLATION_Y, {{0, 3.5f}});
        animate(moving, VN_FCV_MODEL_TRANSLATION_X,
                {{0, -3}, {1 / VN_frameRate, -3}, {2 / VN_frameRate, -2}});
    }

    // Ways of sampling for which a picture rendered in parts must equal the whole
    struct Way {
        const char *what;
        int sampling, adaptive, focus;
    };
    static constexpr Way ways[] = {{"one", 1, 0, 0},
                                   {"filtered", 3, 0, 0},
                                   {"adaptive", 1, 1, 0},
                                   {"filtered blur", 2, 0, 2},
                                   {"adaptive blur", 1, 1, 2}};

    void focusOn(float near, float far, float blurred, float largest)
    {
        camera.dofType = 2;
        camera.nearFocus = near, camera.farFocus = far, camera.outOfFocus = blurred;
        camera.maxCoc = largest;
    }

    // Turns the camera a little to the right. Its name must be removed at the end.
    void panCamera()
    {
        VN_graflistAddData(list, &camera, VN_GRAF_CAMERA, 0);
        int index = -1;
        ASSERT_NE(nullptr, VN_edGetElemFromCamera(&camera, &index));
        for (const int type : {VN_FCV_CAMERA_POSITION_X, VN_FCV_CAMERA_INTEREST_X})
            fill(animate(VN_CHAP_CAMERAS, index, VN_FcurveType(type)),
                 {{0, 0}, {1 / VN_frameRate, 0}, {2 / VN_frameRate, 0.1f}});
    }

    void sampleBy(const Way &way)
    {
        VN_defaultControl.sampling = int16_t(way.sampling);
        VN_defaultControl.antalias = int16_t(way.adaptive);
        focusOn(8, 10, 14, 6);
        camera.dofType = way.focus;
    }

    std::string bytes(const std::string &name) const
    {
        std::ifstream stream(path(name), std::ios::binary);
        return {std::istreambuf_iterator<char>(stream), {}};
    }

    // Cuts a picture after this many lines, as an interrupted render leaves it.
    void leaveUnfinished(const char *name, int lines)
    {
        VN_Picture whole = {};
        ASSERT_EQ(1, VN_pictureRead(path(name).c_str(), &whole));
        std::string cut = bytes(name).substr(0, 112);
        cut[103] = 0x4E;
        std::ofstream(path(name), std::ios::binary) << cut;
        FILE *file = fopen(path(name).c_str(), "ab");
        for (int y = 0; y < lines; ++y) {
            const int64_t row = int64_t{y} * whole.width;
            VN_channelWrite(file, whole.width, whole.red + row, whole.green + row, whole.blue + row,
                            whole.alpha + row);
        }
        fwrite("\x05torn", 1, 5, file); // the line being written
        fclose(file);
        VN_pictureDispose(&whole);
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
        CPU_SET(sched_getcpu(), &one);
        sched_setaffinity(0, sizeof one, &one);
        VN_sequenceRender();
        sched_setaffinity(0, sizeof all, &all);
        EXPECT_EQ(onAll, bytes("shot.1.pic")) << "adaptive " << adaptive;
    }
}

TEST_F(RenderedFrame, GoesOnWhereItWasStopped)
{
    fillScene();
    addMovingSquare();
    VN_defaultControl.finframe = 1;
    for (const Way &way : ways)
        for (const int isMotionBlurred : {0, 1}) {
            sampleBy(way);
            VN_defaultControl.motnblur = int16_t(isMotionBlurred);
            std::filesystem::remove(path("shot.1.pic"));
            VN_sequenceRender();
            const std::string whole = bytes("shot.1.pic");
            for (const int lines : {0, 5, 20, 64}) { // the fifth line crosses the moving square
                leaveUnfinished("shot.1.pic", lines);
                VN_sequenceRender();
                EXPECT_EQ(whole, bytes("shot.1.pic"))
                    << lines << " lines, " << way.what << " " << isMotionBlurred;
            }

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
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    VN_sequenceRender();
    setrlimit(RLIMIT_FSIZE, &usual);
    signal(SIGXFSZ, handler);

    EXPECT_EQ(stopped, bytes("shot.1.pic"));
    EXPECT_FALSE(std::filesystem::exists(path("shot.1.unfinish")));
}

// Over the thousands of samples from top to bottom of a large picture, rounding errors add up.
TEST_F(RenderedFrame, LeavesNoCracksInTallSurfaces)
{
    VN_RenControl &control = VN_defaultControl;
    control.xres = 3840;
    control.yres = 2160;
    control.sampling = 3;
    control.rndsbfrm = 1;
    control.lftsfo = 0.95f, control.rgtsfo = 0.04f;
    std::vector<VN_Vector> points;
    std::vector<std::vector<int>> strips;
    for (int i = 0; i < 12; ++i) {
        const float x = 6.6f + 0.016f * float(i);
        points.insert(points.end(), {{x, -5, 0}, {x + 0.013f, 5, 0}});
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
    for (const Way &way : ways) {
        sampleBy(way);
        control.rndsbfrm = 0;
        const VN_Picture &whole = render();
        control.rndsbfrm = 1;
        control.lftsfo = 0.25f, control.rgtsfo = 0.125f;
        control.botsfo = 0.5f, control.topsfo = 0.25f;
        const VN_Picture &part = render();
        ASSERT_EQ(40, part.width);
        ASSERT_EQ(16, part.height);
        for (int y = 0; y < part.height; ++y)
            for (int x = 0; x < part.width; ++x)
                ASSERT_EQ(at(whole, x + 16, y + 16), at(part, x, y)) << x << " " << y << ", " << way.what;
    }
    EXPECT_EQ(0.25f, control.lftsfo) << "the scene's settings stay";
}

TEST_F(RenderedFrame, ComesInFields)
{
    addSquare("sheet", paint("red", 1, 0, 0), 1, 0);
    VN_defaultControl.onfields = 1;
    VN_defaultControl.firstfld = 1;
    VN_sequenceRender();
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
    const VN_Picture &whole = render();
    VN_defaultControl.onfields = 1;
    VN_sequenceRender();
    int different = 0;
    for (const int field : {0, 1}) {
        const VN_Picture &lines = picture(path("shot.1." + std::to_string(field + 1)));
        ASSERT_EQ(32, lines.height);
        for (int y = 0; y < 32; ++y)
            for (int x = 0; x < 64; ++x)
                different += at(whole, x, 2 * y + field) != at(lines, x, y);
    }
    EXPECT_LT(different, 5) << "but for rounding";
}

TEST_F(RenderedFrame, FormulasGoOnInTheSecondField)
{
    __VN_Model *square = addSquare("square", paint("red", 1, 0, 0), 0.5f, 0);
    const std::string text = std::string(square->name) + ".etrnx = 4 * Fc - 4";
    VN_Expression *formula = nullptr;
    VN_genCusExprParsingTree(text.c_str(), nullptr, 0, &formula, 1, nullptr);
    ASSERT_TRUE(formula && VN_edElementSetExpression(formula, nullptr, -1));
    VN_defaultControl.onfields = 1;
    VN_sequenceRender();
    const int way = int(2 * 64 / (20 * tan(M_PI / 8)));
    EXPECT_EQ(255, at(picture(path("shot.1.1")), 32, 16)[0]);
    EXPECT_EQ(255, at(picture(path("shot.1.2")), 32 + way, 16)[0]);
    VN_edRemoveElemExpressions(dict, elemOf(square), chapter(VN_CHAP_MODELS), elemOf(square)->index);
}

TEST_F(RenderedFrame, ShowsWhatReachesBehindTheEye)
{
    // A floor that begins far behind the camera, and a square beyond the far plane
    addSurface("floor", paint("green", 0, 1, 0), {{-50, -1, 50}, {50, -1, 50}, {50, -1, -50}, {-50, -1, -50}},
               {{0, 1, 2, 3}});
    addSquare("far", paint("red", 1, 0, 0), 10000, -1000);
    camera.farPlane = 500;
    const VN_Picture &frame = render();
    EXPECT_EQ(std::vector<int>({0, 255, 0, 255}), at(frame, 32, 63));
    EXPECT_EQ(std::vector<int>({0, 255, 0, 255}), at(frame, 1, 63));
    EXPECT_EQ(std::vector<int>({0, 0, 0, 0}), at(frame, 32, 5));

    VN_defaultControl.rndsbfrm = 1;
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
            const int at = y * (side + 1) + x;
            if (x < side && y < side)
                polygons.push_back({at, at + 1, at + side + 2, at + side + 1});
        }
    addSurface("cloth", paint("red", 1, 0, 0), points, polygons);
    camera.position = {0, 0, 0.02f};
    camera.nearPlane = 0.001f;
    EXPECT_EQ(255, at(render(), 32, 32)[0]);
}

TEST_F(RenderedFrame, SurvivesBrokenScenes)
{
    EXPECT_EQ(std::vector<int>({0, 0, 0, 0}), at(render(), 32, 32)) << "nothing to see";

    __VN_Model *flat = addSquare("flat", paint("red", 1, 0, 0), 1, 0);
    flat->scal = {1, 0, 1};
    VN_modelUpdateSonState(nullptr, flat, 0);
    addSurface("holes", paint("green", 0, 1, 0),
               {{0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {NAN, 1, 1}, {INFINITY, 0, 1}},
               {{0, 1, 2}, {0, 2, 3}, {0, 1, 4}});
    addSphere("around the eye", paint("blue", 0, 0, 1), camera.position, 1);
    VN_defaultControl.dobkcull = 0;
    EXPECT_EQ(255, at(render(), 10, 60)[2]) << "seen from inside";

    camera.interest = camera.position;
    VN_sequenceRender();
    VN_Picture given = {};
    EXPECT_EQ(1, VN_pictureRead(pictureName().c_str(), &given));
    EXPECT_EQ(0x4E, given.pad) << "a camera that looks nowhere gives the picture up";
    VN_pictureDispose(&given);
}

TEST_F(RenderedFrame, SharesFramesWithOtherRenders)
{
    addSquare("sheet", paint("red", 1, 0, 0), 1, 0);
    VN_RenControl &control = VN_defaultControl;
    control.jump = 1;
    control.rendfrm = 4;
    std::ofstream(path("shot.2.pic")) << "theirs";
    std::ofstream(path("shot.3.pic.sema")) << "they begin";
    VN_sequenceRender();
    EXPECT_EQ("theirs", bytes("shot.2.pic"));
    EXPECT_FALSE(std::filesystem::exists(path("shot.3.pic")));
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
    ASSERT_EQ(64u * 64 * 4, depths.size());
    const auto depth = [&](int x, int y) {
        uint32_t bits = 0;
        for (int i = 0; i < 4; ++i)
            bits = bits << 8 | uint8_t(depths[size_t(4 * (y * 64 + x) + i)]);
        return std::bit_cast<float>(bits);
    };
    EXPECT_NEAR(-10, depth(32, 32), 0.001);
    EXPECT_EQ(-100000, depth(2, 2));

    VN_RenControl &control = VN_defaultControl;
    control.rndsbfrm = 1;
    control.lftsfo = 0.25f, control.rgtsfo = 0.125f;
    control.botsfo = 0.5f, control.topsfo = 0.25f;
    render();
    std::string ofPart;
    for (size_t y = 16; y < 32; ++y)
        ofPart += depths.substr(4 * (y * 64 + 16), 4 * 40);
    EXPECT_EQ(ofPart, bytes("shot.1.Zpic")) << "pixel by pixel, as the picture";
    control.rndsbfrm = 0;

    camera.interest = {0, 0, 20};
    render();
    EXPECT_EQ(depths.size(), bytes("shot.1.Zpic").size()) << "also where nothing is seen";
    EXPECT_NE(depths, bytes("shot.1.Zpic"));
}

TEST_F(RenderedFrame, TellsWhichPixelsShowTaggedModels)
{
    __VN_Model *left = addSurface("left", paint("red", 1, 0, 0),
                                  {{-2, -1, 0}, {0, -1, 0}, {0, 1, 0}, {-2, 1, 0}}, {{0, 1, 2, 3}}),
               *wide = addSurface("wide", paint("green", 0, 1, 0),
                                  {{-3, 0, -1}, {3, 0, -1}, {3, 2, -1}, {-3, 2, -1}}, {{0, 1, 2, 3}});
    std::vector<VN_NamedSelection *> selections;
    const auto tag = [&](const char *name, std::initializer_list<__VN_Model *> tagged) {
        VN_graflistUnselectAll(list);
        for (__VN_Model *model : tagged)
            VN_findGlData(list, model, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
        __VN_GrafNode *node = vn_nselectionCreate(strdup(name), VN_NSEL_USERTAG);
        vn_nselectionSetContent(node, {true, false, false}, 1);
        selections.push_back(static_cast<VN_NamedSelection *>(node->data));
    };
    tag("one", {left});
    tag("two", {left, wide});
    VN_defaultControl.dotabs = 1;
    const VN_Picture &shown = render();
    EXPECT_EQ(left->tags, 0) << "the tables are made for the frame";

    // The header is followed by words that contain 14 pixels each or a long run.
    std::string file = bytes("shot.1.tag");
    size_t place = file.find("STAG") + 16;
    const auto readRow = [&] {
        std::vector<int> row;
        while (row.size() < 64) {
            const int word = uint8_t(file[place]) << 8 | uint8_t(file[place + 1]);
            place += 2;
            if (word & 0x8000)
                row.insert(row.end(), size_t(word & 0x3fff), word >> 14 & 1);
            for (int i = 13; i >= 0 && !(word & 0x8000); --i)
                row.push_back(word >> i & 1);
        }
        return row;
    };
    for (int y = 0; y < 64; ++y) {
        const std::vector<int> first = readRow(), other = readRow();
        for (int x = 0; x < 64; ++x) {
            const std::vector<int> pixel = at(shown, x, y);
            ASSERT_EQ(pixel[0] > 0, first[size_t(x)]) << x << " " << y;
            ASSERT_EQ(pixel[0] + pixel[1] > 0, other[size_t(x)]) << x << " " << y;
        }
    }
    EXPECT_EQ(file.size(), place);

    addMovingSquare(); // then pixels beside the part are sampled, too
    VN_defaultControl.motnblur = VN_defaultControl.rndsbfrm = 1;
    VN_defaultControl.lftsfo = VN_defaultControl.rgtsfo = 0.25f;
    render();
    file = bytes("shot.1.tag");
    place = file.find("STAG") + 16;
    while (place < file.size()) {
        const std::vector<int> row = readRow();
        for (size_t x = 0; x < 64; ++x)
            ASSERT_TRUE(!row[x] || (x >= 16 && x < 48)) << x << " lies beside the part";
    }
    VN_defaultControl.motnblur = VN_defaultControl.rndsbfrm = 0;

    camera.interest = {0, 0, 20};
    render();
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
    VN_strSet(&control.rleprefx, path("a shot; rm x").c_str());
    VN_strSet(&control.prescrpt, "before");
    VN_strSet(&control.pstscrpt, "after");
    control.rstrtfrm = 3;
    control.rendfrm = 6;
    control.rfrminc = 2;
    control.timestat = control.treestat = control.memstat = 1;
    VN_sequenceRender();
    setenv("PATH", search.c_str(), 1);

    const std::string shot = path("a shot; rm x");
    std::string expected;
    for (const char *numbers : {" 3 0 1", " 5 1 1"})
        expected += "before " + shot + numbers + "\nafter " + shot + numbers + " there\n";
    EXPECT_EQ(expected, bytes("log"));

    const std::string told = bytes("a shot; rm x.stats");
    for (const char *line : {"frame 3, after update: real ", "frame 5, after render: real ",
                             "\ntree statisics\n", " triangles:  ", "\nTotal   "})
        EXPECT_NE(std::string::npos, told.find(line)) << line;
    EXPECT_EQ(told.find("\nTotal "), told.rfind("\nTotal ")) << "memory only once";
}

// Scripts without a first line that names a shell are run by csh, which may not be installed.
TEST_F(RenderedFrame, RunsScriptsByTheirFirstLine)
{
    addSquare("sheet", paint("red", 1, 0, 0), 100, 0);
    const std::string script = path("a script");
    std::ofstream(script) << "#!/bin/sh\necho \"$@\" >>" << path("log");
    std::filesystem::permissions(script, std::filesystem::perms::owner_all);
    std::filesystem::copy_file(script, path("script"));

    VN_RenControl &control = VN_defaultControl;
    VN_strSet(&control.rleprefx, path("shot").c_str());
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
    const VN_Incrust before = VN_incrust;
    VN_incrust.enabled = 1;
    VN_incrust.text = nullptr;
    VN_incrust.corner = 0;
    for (int row = 0; row < 13; ++row)
        VN_incrust.font['N' * 13 + row] = row == 12 ? 0x8000 : 0; // its upper left pixel
    const VN_Picture &frame = render();
    EXPECT_STREQ("NO SUN!", VN_incrust.text);
    free(VN_incrust.text);
    VN_incrust = before;
    EXPECT_EQ(std::vector<int>({255, 255, 255, 255}), at(frame, 0, 0));
    EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 1, 0));
    EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 0, 1));
}

TEST_F(RenderedFrame, ShowsInstancesInTheirOwnPlaces)
{
    addSquare("master", paint("red", 1, 0, 0), 0.5f, 0);
    __VN_Model *instance = newModel("instance");
    instance->role = VN_ALGO_INSTANCE;
    instance->trans = {2, 0, 0};
    VN_modelUpdateSonState(nullptr, instance, 0);
    VN_graflistAddData(list, instance, VN_GRAF_MODEL, 0);
    VN_instSetRelation(instance, models[0]);
    for (const int time : {1, 2}) { // the second render meets the results of the first
        const VN_Picture &frame = render();
        EXPECT_EQ(255, at(frame, 32, 32)[0]) << time;
        EXPECT_EQ(255, at(frame, 32 + 15, 32)[0]) << time;
        EXPECT_EQ(0, at(frame, 32 + 9, 32)[0]) << time;
    }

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
    mirror->scal = {-1, 0.5f, 1};
    instance->role = VN_ALGO_INSTANCE;
    VN_graflistAddData(list, flat, VN_GRAF_MODEL, 0);
    VN_graflistAddData(list, mirror, VN_GRAF_MODEL, 0);
    VN_instSetRelation(instance, master);
    animate(stretched, VN_FCV_MODEL_SCALING_X, {{1 / VN_frameRate, 1}, {3 / VN_frameRate, 1.5f}});
    VN_defaultControl.dobkcull = 0;
    VN_defaultControl.rstrtfrm = VN_defaultControl.rendfrm = 2;
    const auto former = std::exchange(VN_glbManip.scalingMethod, VN_SCALING_CLASSICAL);
    for (__VN_Model *root : {flat, mirror})
        VN_modelUpdateSonState(nullptr, root, 1);
    VN_sequenceRender();
    VN_glbManip.scalingMethod = former;

    const VN_Picture &frame = picture(pictureName(2));
    int seen = 0, others = 0;
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 32; ++x) {
            seen += at(frame, x, y)[0] > 0;
            others += at(frame, x, y)[0] != at(frame, 63 - x, y)[0];
        }
    EXPECT_LT(40, seen);
    EXPECT_GE(4, others) << "edges of " << seen;
}

// What is hidden below a visible master is missing in the instance, too. If the master itself is hidden, so is all
// below it, but the instance stays complete.
TEST_F(RenderedFrame, ShowsInstancesInEachFrameByWhatIsHiddenThen)
{
    const std::vector<int> red = {255, 0, 0, 255}, green = {0, 255, 0, 255}, none = {0, 0, 0, 0};
    const auto squareAt = [](float y) {
        return std::vector<VN_Vector>{{-0.5f, y, 0}, {0.5f, y, 0}, {0.5f, y + 1, 0}, {-0.5f, y + 1, 0}};
    };
    __VN_Model *master = newModel("master"), *instance = newModel("instance");
    __VN_Model *foot = addSurface("foot", paint("red", 1, 0, 0), squareAt(-0.5f), {{0, 1, 2, 3}}, master);
    __VN_Model *head = addSurface("head", paint("green", 0, 1, 0), squareAt(1), {{0, 1, 2, 3}}, master);
    instance->role = VN_ALGO_INSTANCE;
    instance->trans = {3, 0, 0};
    VN_modelUpdateSonState(nullptr, instance, 0);
    for (__VN_Model *root : {master, instance})
        VN_graflistAddData(list, root, VN_GRAF_MODEL, 0);
    VN_instSetRelation(instance, master);

    const struct {
        int master, foot, head;
        std::vector<int> ofInstance; // colour of the instance's head
    } frames[] = {{1, 1, 1, green}, {1, 1, 0, none}, {0, 0, 0, green}, {0, 1, 0, green}, {1, 1, 0, none}};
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
        VN_graflistAddData(list, root, VN_GRAF_MODEL, 0);
    }
    VN_instSetRelation(first, master);
    VN_instSetRelation(second, first);
    const VN_Picture &frame = render();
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
    const auto place = [this](__VN_Model *model) {
        model->trans = {2, 1, -1};
        model->vrot = {0.3f, 1, 0};
        model->scal = {1.2f, 0.8f, 1};
        VN_modelUpdateSonState(nullptr, model, 0);
    };
    __VN_Model *copy = addSphere("copy", material, {0, 0, 0}, 1);
    place(copy);
    const VN_Picture &withCopy = render();

    for (__VN_GrafNode *node = list->first; node; node = node->next)
        if (node->data == copy)
            node->display = VN_SHOW_HIDDEN;
    __VN_Model *instance = newModel("instance");
    instance->role = VN_ALGO_INSTANCE;
    VN_graflistAddData(list, instance, VN_GRAF_MODEL, 0);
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
    VN_graflistAddData(list, father, VN_GRAF_MODEL, 0);
    VN_materialAssociate(father, red, 1, 0, 0);
    __VN_Model *son = addSurface("son", nullptr, {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}}, {{0, 1, 2}}, father);
    VN_graflistAddData(list, son, VN_GRAF_SUBMODEL, 0);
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
        VN_graflistAddData(list, father, VN_GRAF_MODEL, 0);
    VN_materialAssociate(green, paint("green", 0, 1, 0), 1, 0, 0);
    VN_materialAssociate(red, paint("red", 1, 0, 0), 1, 0, 0);
    instance->role = VN_ALGO_INSTANCE;
    instance->trans = {2, 0, 0};
    VN_modelUpdateSonState(green, instance, 0);
    VN_instSetRelation(instance, master);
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

TEST_F(RenderedFrame, BlursWhatMovesWhileTheShutterIsOpen)
{
    __VN_Material *red = paint("red", 1, 0, 0);
    __VN_Model *moving = addSquare("moving", red, 0.5f, 0);
    __VN_Model *still =
        addSurface("still", red, {{-1, -3, 0}, {1, -3, 0}, {1, -2, 0}, {-1, -2, 0}}, {{0, 1, 2, 3}});
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -2}, {1 / VN_frameRate, -2}, {2 / VN_frameRate, 2}});
    VN_defaultControl.motnblur = 1;
    VN_defaultControl.rwminmov = 2;
    const VN_Picture &frame = render();
    const int start = at(frame, 17, 32)[3], middle = at(frame, 32, 32)[3];
    EXPECT_LT(0, middle);
    EXPECT_GT(255, middle);
    EXPECT_LT(0, start);
    EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 32, 51)) << "others keep the material as it is";
    EXPECT_EQ(0, still->blurred);
    EXPECT_EQ(1, moving->blurred);
}

// Something covered during the whole exposure must not be seen; something covered for half of it shows by half.
TEST_F(RenderedFrame, BlurHidesWhatLiesBehindTheMiddle)
{
    __VN_Model *moving = addSquare("moving", paint("red", 1, 0, 0), 2, 0);
    addSquare("wall", paint("blue", 0, 0, 1), 10, -1);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -1}, {1 / VN_frameRate, -1}, {2 / VN_frameRate, 1}});
    VN_defaultControl.motnblur = 1;
    for (const float least : {0.3f, 1.0f, 5.0f}) {
        VN_defaultControl.rwminmov = least;
        const VN_Picture &frame = render();
        EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 32, 32)) << least;
        const int begin = 32 - int(2 * 64 / (20 * tan(M_PI / 8))); // covered by the square for half of the time
        EXPECT_NEAR(128, at(frame, begin, 32)[2], 40) << least;
    }
}

// A bone moves one end of the skin. The other end rests and must stay opaque, as must the instance of the skin above
// it.
TEST_F(RenderedFrame, BlursSkinsWhereTheirSkeletonMovesThem)
{
    __VN_Model *pelvis = newModel("pelvis"), *bone = newModel("bone", pelvis);
    __VN_Model *skin = addSurface("skin", paint("red", 1, 0, 0),
                                  {{-2.5f, -0.5f, 0},
                                   {-1.5f, -0.5f, 0},
                                   {-1.5f, 0.5f, 0},
                                   {-2.5f, 0.5f, 0},
                                   {-1, -3, 0},
                                   {1, -3, 0},
                                   {1, -2, 0},
                                   {-1, -2, 0}},
                                  {{0, 1, 2, 3}, {4, 5, 6, 7}}, pelvis);
    VN_graflistAddData(list, pelvis, VN_GRAF_MODEL, 0);
    skin->envRole = VN_ENV_LOCAL;
    VN_envelopSkelAssign(skin, pelvis, 2, VN_ASSMTHD_NEAREST);
    for (int point = 4; point < 8; ++point)
        VN_envelopVertWeightUpdate(skin, pelvis, bone, point, 0, VN_WEIGHT_SET, nullptr);
    animate(bone, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {1 / VN_frameRate, 0}, {2 / VN_frameRate, 4}});
    __VN_Model *instance = newModel("instance");
    instance->role = VN_ALGO_INSTANCE;
    instance->trans = {0, 4, 0};
    VN_modelUpdateSonState(skin, instance, 0);
    VN_graflistAddData(list, instance, VN_GRAF_MODEL, 0);
    VN_instSetRelation(instance, skin);

    VN_defaultControl.motnblur = 1;
    VN_defaultControl.rwminmov = 2;
    const VN_Picture &frame = render();
    for (const int above : {0, 31}) {
        EXPECT_NEAR(255 / 4, at(frame, 32, 32 - above)[3], 255 / 16) << "there for a quarter of the time";
        EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 32, 51 - above));
    }
}

// The surface is computed anew for each moment. Where it moves only a little and overlaps itself, it must stay opaque.
TEST_F(RenderedFrame, BlursMetaballsAndStaysSolidWhereTheyOverlap)
{
    __VN_Model *system = newModel("drops");
    VN_MetaSystem *surface = VN_metaSystemAllocate();
    surface->owner = system;
    surface->fineStep = 0.1f;
    VN_modelAddDefinition(system, VN_MODELTYPE_META_SYSTEM, surface);
    const struct {
        const char *name;
        float x, y, way;
    } cases[] = {{"falling", -1.5f, 2, -4}, {"resting", 1.5f, 2, 0}, {"sagging", 1.5f, -2, -0.4f}};
    for (const auto &[name, x, y, way] : cases) {
        __VN_Model *ball = newModel(name, system);
        VN_modelAddDefinition(ball, VN_MODELTYPE_METABALL, VN_metaballAllocate(ball));
        ball->trans = {x, y, 0};
        VN_modelUpdateSonState(system, ball, 0);
    }
    VN_graflistAddData(list, system, VN_GRAF_MODEL, 0);
    __VN_Model *ball = system->son;
    for (const auto &[name, x, y, way] : cases) {
        animate(ball, VN_FCV_MODEL_TRANSLATION_Y,
                {{0, y}, {1 / VN_frameRate, y}, {2 / VN_frameRate, y + way}});
        ball = ball->brother;
    }
    VN_materialAssociate(system, paint("red", 1, 0, 0), 1, 0, 0);
    VN_defaultControl.motnblur = 1;
    VN_defaultControl.rwminmov = 1;

    const VN_Picture &frame = render();
    EXPECT_NEAR(255 / 4, at(frame, 20, 32)[3], 255 / 10) << "there for a quarter of the time";
    EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 43, 16));
    EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 43, 49));
}

// Deformers build a model's geometry anew whenever the scene is evaluated, even if they are switched off.
TEST_F(RenderedFrame, KeepsDeformedModelsWhileOthersAreBlurred)
{
    __VN_Material *red = paint("red", 1, 0, 0);
    __VN_Model *moving = addSquare("moving", red, 0.5f, 0);
    __VN_Model *still =
        addSurface("still", red, {{-1, -3, 0}, {1, -3, 0}, {1, -2, 0}, {-1, -2, 0}}, {{0, 1, 2, 3}});
    const VN_LatInterp straight = VN_LATINTERP_LINEAR;
    VN_modelAddILattice(
        still, 0, 0, VN_latticeInitialize(2, 2, 2, straight, straight, straight, {-1, -3, -1}, {1, -2, 1}));
    VN_edAddLattice(still, 0);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -2}, {1 / VN_frameRate, -2}, {2 / VN_frameRate, 2}});
    VN_defaultControl.motnblur = 1;
    VN_defaultControl.rwminmov = 2;
    for (const int active : {1, 0}) {
        still->nodeLat[0]->active = int16_t(active);
        EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(render(), 32, 51)) << active;
    }
}

TEST_F(RenderedFrame, BlursInstancesThatAreCarried)
{
    __VN_Model *cart = newModel("cart"), *instance = newModel("instance", cart);
    instance->role = VN_ALGO_INSTANCE;
    VN_graflistAddData(list, cart, VN_GRAF_MODEL, 0);
    VN_instSetRelation(instance, addSquare("master", paint("red", 1, 0, 0), 0.5f, -100000));
    animate(cart, VN_FCV_MODEL_TRANSLATION_X, {{0, -2}, {1 / VN_frameRate, -2}, {2 / VN_frameRate, 2}});
    animate(cart, VN_FCV_MODEL_TRANSLATION_Z, {{0, 100000}});
    VN_defaultControl.motnblur = 1;
    VN_defaultControl.rwminmov = 2;
    const int middle = at(render(), 32, 32)[3];
    EXPECT_LT(0, middle);
    EXPECT_GT(255, middle);
}

// The square moves by 4 to the right. Each pixel must show it for as long as it was there, without steps, copies or
// patterns, for each value of the least movement.
TEST_F(RenderedFrame, DrawsAMovingEdgeOut)
{
    __VN_Model *moving = addSquare("moving", paint("red", 1, 0, 0), 0.5f, 0);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -2}, {1 / VN_frameRate, -2}, {2 / VN_frameRate, 2}});
    VN_defaultControl.motnblur = 1;
    for (const int sampling : {1, 2, 3}) {
        VN_defaultControl.sampling = int16_t(sampling);
        for (const float least : {0.0f, 1.0f, 5.0f}) { // 0 can come from a setup file
            VN_defaultControl.rwminmov = least;
            const VN_Picture &frame = render();
            const double pixel = 20 * tan(M_PI / 8) / 64, shift = 0.5 - 0.5 / sampling; // of the filter
            for (int x = 0; x < 64; ++x) {
                const double place = (x + shift - 31.5) * pixel;
                const double from = std::max(place - 0.5, -2.0), to = std::min(place + 0.5, 2.0);
                for (const int y : {32, 33})
                    EXPECT_NEAR(255 * std::max(to - from, 0.0) / 4, at(frame, x, y)[0], 15)
                        << x << " " << y << " " << sampling << " " << least;
            }
        }
    }
}

// A small object crosses most of the picture during the exposure: its streak must have no gaps.
TEST_F(RenderedFrame, DrawsAFastStreakWhole)
{
    __VN_Model *moving = addSquare("moving", paint("red", 1, 0, 0), 0.2f, 0);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -3}, {1 / VN_frameRate, -3}, {2 / VN_frameRate, 3}});
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = 1;
    control.xres = control.yres = 512;
    const double pixel = 20 * tan(M_PI / 8) / 512;
    for (const int sampling : {1, 2, 3})
        for (const float least : {1.0f, 5.0f}) {
            control.sampling = int16_t(sampling);
            control.rwminmov = least;
            const VN_Picture &frame = render();
            for (int x = int(256 - 2.7 / pixel); x < 256 + 2.7 / pixel; x += 8) {
                int sum = 0;
                for (int i = 0; i < 64; ++i)
                    sum += at(frame, x + i % 8, 252 + i / 8)[3];
                EXPECT_NEAR(255 * 0.4 / 6, sum / 64.0, 6) << x << " " << sampling << " " << least;
            }
        }
}

// Also if the first moments that are sampled meet only a few distant points of its way
TEST_F(RenderedFrame, DrawsTheStreakOfSomethingTinyWhole)
{
    __VN_Model *moving = addSquare("moving", paint("red", 1, 0, 0), 0.05f, 0);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -4}, {1 / VN_frameRate, -4}, {2 / VN_frameRate, 4}});
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = 1;
    control.xres = control.yres = 1024;
    for (const Way &way : ways) {
        sampleBy(way);
        const VN_Picture &frame = render();
        for (int x = 32; x < 992; x += 32) {
            int sum = 0;
            for (int i = 0; i < 32; ++i)
                sum += at(frame, x + i, 511)[3] + at(frame, x + i, 512)[3];
            EXPECT_LT(0, sum) << x << " " << way.what;
        }
    }
}

// A blade that turns several times during the exposure becomes an even disc, without spokes, also while the camera
// moves.
TEST_F(RenderedFrame, BlursWhatTurnsOften)
{
    __VN_Model *blade =
        addSurface("blade", paint("red", 1, 0, 0),
                   {{-3, -0.25f, 0}, {3, -0.25f, 0}, {3, 0.25f, 0}, {-3, 0.25f, 0}}, {{0, 1, 2, 3}});
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = 1;
    control.xres = control.yres = 160;
    const double pixel = 20 * tan(M_PI / 8) / 160;
    fcurve *turn = animate(blade, VN_FCV_MODEL_ROTATION_Z);
    for (const bool isPanning : {false, true}) {
        if (isPanning)
            panCamera();
        for (const float turns : {1.0f, 2.0f, 4.0f, 6.0f, 6.08f}) {
            turn->nbKeys = 0;
            fill(turn, {{0, 0}, {1 / VN_frameRate, 0}, {2 / VN_frameRate, 360 * turns}});
            for (const int sampling : {1, 2, 3}) {
                control.sampling = int16_t(sampling);
                const VN_Picture &frame = render();
                for (int angle = 0; angle < 360; angle += 5) {
                    const int x = int(80 + 1.5 / pixel * cos(angle * M_PI / 180)),
                              y = int(80 + 1.5 / pixel * sin(angle * M_PI / 180));
                    int sum = 0;
                    for (int i = 0; i < 64; ++i)
                        sum += at(frame, x - 4 + i % 8, y - 4 + i / 8)[3];
                    EXPECT_NEAR(255 * 0.5 / (M_PI * 1.5), sum / 64.0, 14)
                        << turns << " " << sampling << " " << angle << " " << isPanning;
                }
            }
        }
    }
    VN_strSet(&camera.name, nullptr);
}

// It crosses the picture in a fifth of the exposure, at different moments.
TEST_F(RenderedFrame, BlursWhatIsSeenForAMoment)
{
    __VN_Model *passing = addSquare("passing", paint("red", 1, 0, 0), 4, 0);
    fcurve *curve = animate(passing, VN_FCV_MODEL_TRANSLATION_X);
    VN_defaultControl.motnblur = 1;
    for (const float middle : {0.13f, 0.22f, 0.37f, 0.5f, 0.63f, 0.8f}) {
        const float way = 4.5f * 16.28f, start = -middle * way;
        curve->nbKeys = 0;
        fill(curve, {{0, start}, {1 / VN_frameRate, start}, {2 / VN_frameRate, start + way}});
        const VN_Picture &frame = render();
        for (int x = 0; x < 64; ++x)
            EXPECT_NEAR(255 * 8 / way, at(frame, x, 32)[3], 16) << x << " " << middle;
    }
}

// Out of focus, too, the streak must be even and not consist of copies.
TEST_F(RenderedFrame, DrawsOutWhatIsOutOfFocus)
{
    addSquare("wall", paint("white", 1, 1, 1), 10, -0.01f);
    __VN_Model *moving = addSquare("moving", paint("black", 0, 0, 0), 0.1f, 0);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -3}, {1 / VN_frameRate, -3}, {2 / VN_frameRate, 3}});
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = 1;
    control.xres = control.yres = 512;
    const double pixel = 20 * tan(M_PI / 8) / 512;
    for (const Way &way : ways) {
        sampleBy(way);
        focusOn(2, 4, 10, 20);
        const VN_Picture &frame = render();
        for (int x = int(256 - 2.7 / pixel); x < 256 + 2.7 / pixel; x += 8) {
            int sum = 0;
            for (int i = 0; i < 64; ++i)
                sum += 255 - at(frame, x + i % 8, 252 + i / 8)[0];
            EXPECT_NEAR(255 * 0.2 / 6, sum / 64.0, 5) << x << " " << way.what;
        }
    }
}

// No outline may be left where the object was when the shutter opened.
TEST_F(RenderedFrame, LeavesNoOutlineWhereSomethingUnsharpWas)
{
    addSquare("wall", paint("white", 1, 1, 1), 20, -0.01f);
    __VN_Model *moving = addSquare("moving", paint("black", 0, 0, 0), 1.5f, 0);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -1}, {1 / VN_frameRate, -1}, {2 / VN_frameRate, 7}});
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = 1;
    control.xres = control.yres = 200;
    for (const Way &way : ways)
        for (const float largest : {5.0f, 8.0f, 16.0f}) {
            sampleBy(way);
            focusOn(12, 14, 20, largest);
            const VN_Picture &frame = render();
            for (int x = 2; x < 100; ++x) // every other pixel is sampled at the same moment
                EXPECT_GE(at(frame, x - 2, 100)[0] + 4, at(frame, x, 100)[0])
                    << x << " " << largest << " " << way.what;
        }
}

// A faint streak in front of an edge that is out of focus must change that edge only slightly.
TEST_F(RenderedFrame, KeepsEdgesBehindFaintStreaks)
{
    addSquare("wall", paint("white", 1, 1, 1), 20, -0.02f);
    addSurface("post", paint("grey", 0.5f, 0.5f, 0.5f),
               {{0.02f, -9, -0.01f}, {9, -9, -0.01f}, {9, 9, -0.01f}, {0.02f, 9, -0.01f}}, {{0, 1, 2, 3}});
    __VN_Model *moving = addSquare("moving", paint("between", 0.75f, 0.75f, 0.75f), 0.2f, 0);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -5}, {1 / VN_frameRate, -5}, {2 / VN_frameRate, 5}});
    VN_RenControl &control = VN_defaultControl;
    control.xres = control.yres = 200;
    for (const Way &way : ways)
        for (const float largest : {5.0f, 10.0f}) {
            sampleBy(way);
            focusOn(2, 4, 10, largest);
            control.motnblur = 0;
            const VN_Picture still = render();
            control.motnblur = 1;
            const VN_Picture &frame = render();
            for (int x = 90; x < 110; ++x)
                EXPECT_NEAR(at(still, x, 100)[0], at(frame, x, 100)[0], 6)
                    << x << " " << largest << " " << way.what;
        }
}

// While something else moves fast, rows are sampled at different moments. The edge must still be smooth.
TEST_F(RenderedFrame, KeepsSlowEdgesOutOfFocusSmooth)
{
    addSquare("wall", paint("white", 1, 1, 1), 20, -0.02f);
    __VN_Model *slow = addSquare("slow", paint("black", 0, 0, 0), 2, 0),
               *fast = addSquare("fast", paint("grey", 0.5f, 0.5f, 0.5f), 0.2f, 0.01f);
    animate(slow, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {1 / VN_frameRate, 0}, {2 / VN_frameRate, 0.6f}});
    animate(fast, VN_FCV_MODEL_TRANSLATION_X, {{0, -4}, {1 / VN_frameRate, -4}, {2 / VN_frameRate, 4}});
    animate(fast, VN_FCV_MODEL_TRANSLATION_Y, {{0, 3}});
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = 1;
    control.xres = control.yres = 200;
    sampleBy(ways[2]);
    focusOn(2, 4, 30, 12);
    const VN_Picture &frame = render();
    for (int x = 40; x < 180; ++x)
        for (int y = 90; y < 110; ++y)
            EXPECT_NEAR(at(frame, x, y)[0], at(frame, x, y + 1)[0], 10) << x << " " << y;
}

// While the camera moves slowly, its blur is narrower than the gaps between the samples of one moment.
TEST_F(RenderedFrame, KeepsTheFocusWhileSomethingFastPasses)
{
    addSquare("wall", paint("white", 1, 1, 1), 20, -0.02f);
    addSquare("square", paint("black", 0, 0, 0), 2, 0);
    __VN_Model *fast = addSquare("fast", paint("grey", 0.5f, 0.5f, 0.5f), 0.2f, 0.01f);
    animate(fast, VN_FCV_MODEL_TRANSLATION_Y, {{0, 3}});
    fcurve *way = animate(fast, VN_FCV_MODEL_TRANSLATION_X);
    panCamera();
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = 1;
    control.xres = control.yres = 200;
    for (const Way &sampled : ways)
        for (const float largest : {12.0f, 20.0f}) {
            sampleBy(sampled);
            focusOn(2, 4, 30, largest);
            VN_Picture frames[2];
            for (const int speed : {0, 1}) {
                way->nbKeys = 0;
                fill(way, {{0, -4}, {1 / VN_frameRate, -4}, {2 / VN_frameRate, float(8 * speed - 4)}});
                frames[speed] = render();
            }
            for (int y = 140; y < 160; ++y)
                EXPECT_NEAR(at(frames[0], 100, y)[0], at(frames[1], 100, y)[0], 12)
                    << y << " " << largest << " " << sampled.what;
        }
    VN_strSet(&camera.name, nullptr);
}

// Lines that are thinner than the distance between the samples of one moment must not leave a pattern when out of
// focus.
TEST_F(RenderedFrame, BlursFineLinesEvenlyWhileSomethingFastPasses)
{
    addSquare("wall", paint("white", 1, 1, 1), 20, -0.02f);
    for (int i = -6; i < 6; ++i) {
        const float low = 0.207f * float(i), high = low + 0.04f; // every fifth pixel
        addSurface("line", paint("black", 0, 0, 0), {{-9, low, 0}, {9, low, 0}, {9, high, 0}, {-9, high, 0}},
                   {{0, 1, 2, 3}});
    }
    __VN_Model *fast = addSquare("fast", paint("grey", 0.5f, 0.5f, 0.5f), 0.2f, 0.01f);
    animate(fast, VN_FCV_MODEL_TRANSLATION_Y, {{0, 3}});
    animate(fast, VN_FCV_MODEL_TRANSLATION_X, {{0, -4}, {1 / VN_frameRate, -4}, {2 / VN_frameRate, 4}});
    panCamera(); // along the lines
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = 1;
    control.xres = control.yres = 200;
    for (const Way &way : ways) {
        sampleBy(way);
        focusOn(2, 4, 12, 16);
        const VN_Picture &frame = render();
        for (int y = 80; y < 120; ++y)
            EXPECT_NEAR(at(frame, 100, y)[0], at(frame, 100, y + 1)[0], 10) << y << " " << way.what;
    }
    VN_strSet(&camera.name, nullptr);
}

// While something fast passes, soft edges must spread over any ground with their depth, in a part of the picture as in
// the whole.
TEST_F(RenderedFrame, SpreadsSoftEdgesWhileSomethingFastPasses)
{
    addSquare("square", paint("green", 0, 1, 0), 1.5f, 0);
    __VN_Model *fast = addSquare("fast", paint("grey", 0.5f, 0.5f, 0.5f), 0.2f, 0.01f);
    animate(fast, VN_FCV_MODEL_TRANSLATION_Y, {{0, 3}});
    animate(fast, VN_FCV_MODEL_TRANSLATION_X, {{0, -4}, {1 / VN_frameRate, -4}, {2 / VN_frameRate, 4}});
    panCamera();
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = control.zinfo = 1;
    control.xres = control.yres = 200;
    control.lftsfo = 0.2f, control.rgtsfo = 0.3f, control.botsfo = 0.2f, control.topsfo = 0.1f;
    control.fade.fdstrt = 500, control.fade.fdstop = 1000;
    control.fade.fdalpha = 1;
    for (const Way &way : ways) {
        SCOPED_TRACE(way.what);
        sampleBy(way);
        focusOn(2, 4, 30, 8);
        control.fade.fadactiv = 0;
        const VN_Picture whole = render();
        const std::string depths = bytes("shot.1.Zpic"), none("\xC7\xC3\x50\x00", 4); // -100000
        int withoutDepth = 0;
        for (int i = 0; i < 200 * 200; ++i)
            withoutDepth += whole.alpha[i] > 0 && depths.compare(size_t(4 * i), 4, none) == 0;
        EXPECT_EQ(0, withoutDepth);

        control.rndsbfrm = 1;
        const VN_Picture part = render();
        control.rndsbfrm = 0;
        int different = 0;
        for (int y = 0; y < part.height; ++y)
            for (int x = 0; x < part.width; ++x)
                different += at(whole, x + 40, y + 20) != at(part, x, y);
        EXPECT_EQ(0, different);

        control.fade.fadactiv = 1;
        VN_Picture grounds[2];
        for (const int i : {0, 1}) { // the first is exact in 8 bits
            control.fade.fdred = control.fade.fdgreen = control.fade.fdblue = i ? 0.202f : 0.2f;
            grounds[i] = render();
        }
        for (int y = 130; y < 145; ++y)
            EXPECT_NEAR(at(grounds[0], 100, y)[1], at(grounds[1], 100, y)[1], 3) << y;
    }
    VN_strSet(&camera.name, nullptr);
}

TEST_F(RenderedFrame, BlursAFocusThatIsPulled)
{
    addSquare("wall", paint("black", 0, 0, 0), 20, -0.01f);
    addSquare("point", paint("white", 1, 1, 1), 0.5f, 0);
    VN_graflistAddData(list, &camera, VN_GRAF_CAMERA, 0);
    int index = -1;
    ASSERT_NE(nullptr, VN_edGetElemFromCamera(&camera, &index));
    VN_defaultControl.xres = VN_defaultControl.yres = 128;
    camera.dofType = 2;
    camera.outOfFocus = 20;
    fill(animate(VN_CHAP_CAMERAS, index, VN_FCV_NEAR_FOCUS),
         {{0, 1}, {1 / VN_frameRate, 1}, {2 / VN_frameRate, 9.5f}});
    fill(animate(VN_CHAP_CAMERAS, index, VN_FCV_FAR_FOCUS),
         {{0, 2}, {1 / VN_frameRate, 2}, {2 / VN_frameRate, 12}});
    VN_defaultControl.sampling = 3;
    for (const float largest : {8.0f, 20.0f}) { // the smaller one is narrower than the gaps between samples
        camera.maxCoc = largest;
        VN_defaultControl.motnblur = 0;
        const int blurred = at(render(), 55, 64)[0];
        VN_defaultControl.motnblur = 1;
        const int between = at(render(), 55, 64)[0];
        EXPECT_GT(blurred - 20, between) << largest;
        EXPECT_LT(20, between) << largest;
    }
    VN_strSet(&camera.name, nullptr);
}

// The message must not be repeated for each moment of the exposure.
TEST_F(RenderedFrame, TellsOnceThatItLimitsTheLargestBlur)
{
    addMovingSquare();
    camera.dofType = 2;
    camera.maxCoc = 20;
    VN_defaultControl.motnblur = 1;
    testing::internal::CaptureStderr();
    render();
    const std::string told = testing::internal::GetCapturedStderr();
    const size_t first = told.find("limited to a fifth");
    EXPECT_NE(std::string::npos, first) << told;
    EXPECT_EQ(first, told.rfind("limited to a fifth")) << told;
}

// With a least movement larger than the picture, nothing is blurred, not even light.
TEST_F(RenderedFrame, StaysSharpBelowTheLeastMovement)
{
    addSquare("wall", addMaterial("white"), 10, 0);
    light *lamp = addLight(VN_LIGHT_POINT, {0, 0, 20});
    int index = -1;
    ASSERT_NE(nullptr, VN_edGetElemFromLight(lamp, &index));
    fill(animate(VN_CHAP_LIGHTS, index, VN_FCV_LIGHT_COLOUR_RED),
         {{0, 0}, {1 / VN_frameRate, 0}, {2 / VN_frameRate, 1}});
    const int dark = at(render(), 32, 32)[0];
    VN_defaultControl.motnblur = 1;
    EXPECT_LT(dark + 20, at(render(), 32, 32)[0]);
    VN_defaultControl.rwminmov = 1000;
    EXPECT_EQ(dark, at(render(), 32, 32)[0]);
}

// A fast object outside the picture could cast a shadow into it. Slow objects must then be blurred in every frame, or
// they would tremble.
TEST_F(RenderedFrame, MovesWhatIsSlowEvenlyWhileOthersAreFast)
{
    __VN_Model *slow = addSquare("slow", paint("red", 1, 0, 0), 2, 0);
    animate(addSquare("fast", paint("blue", 0, 0, 1), 1, 0), VN_FCV_MODEL_TRANSLATION_X,
            {{0, 50}, {1, 50 + 2 * VN_frameRate}});
    const double pixel = 20 * tan(M_PI / 8) / 64;
    animate(slow, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {1, float(0.9 * pixel * VN_frameRate)}});
    VN_RenControl &control = VN_defaultControl;
    control.sampling = 3;
    control.motnblur = 1;
    double before = 0;
    for (int frame = 1; frame <= 10; ++frame) {
        control.rstrtfrm = control.rendfrm = int16_t(frame);
        VN_sequenceRender();
        const VN_Picture &shown = picture(pictureName(frame));
        double edge = 0;
        for (int x = 32; x < 64; ++x)
            edge += at(shown, x, 32)[3] / 255.0;
        if (frame > 1) {
            EXPECT_NEAR(0.9, edge - before, 0.1) << frame;
        }
        before = edge;
    }
}

// Everything that stands still must look exactly as without motion blur, including shadows and mirrors, for each way of
// sampling and in fields. A part of the picture whose border cuts the moving object must look as in the whole picture.
TEST_F(RenderedFrame, BlurLeavesTheRestAlone)
{
    fillScene();
    addMovingSquare();
    VN_RenControl &control = VN_defaultControl;
    const auto renderAs = [&](int blur, int part) {
        control.motnblur = int16_t(blur);
        control.rndsbfrm = int16_t(part);
        VN_sequenceRender();
        return picture(control.onfields ? path("shot.1.1") : pictureName());
    };
    const int left = 17; // blocks that get more samples end here
    control.lftsfo = left / 64.0f, control.rgtsfo = 0.125f, control.botsfo = 0.5f, control.topsfo = 0;
    for (const Way &way : ways)
        for (const int fields : {0, 1}) {
            sampleBy(way);
            control.onfields = int16_t(fields);
            const VN_Picture sharp = renderAs(0, 0), whole = renderAs(1, 0), part = renderAs(1, 1);
            int different = 0;
            for (int y = whole.height / 4; y < whole.height; ++y)
                for (int x = 0; x < 64; ++x)
                    different += at(sharp, x, y) != at(whole, x, y);
            EXPECT_LE(different, 4) << way.what << " " << fields; // a spot of the mirror shows what moves
            for (int y = 0; y < part.height; ++y)
                for (int x = 0; x < part.width; ++x)
                    ASSERT_EQ(at(whole, x + left, y), at(part, x, y))
                        << x << " " << y << " " << way.what << " " << fields;
        }
}

// At whatever moment the user stops the render, the scene must return to its own time.
TEST_F(RenderedFrame, BlurLeavesTheSceneWhereItStood)
{
    __VN_Model *moving = addSquare("moving", paint("red", 1, 0, 0), 0.5f, 0);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -2}, {1 / VN_frameRate, -2}, {2 / VN_frameRate, 2}});
    VN_defaultControl.motnblur = 1;
    static float end;
    VN_pictureProgress = [](float part) {
        if (part >= end)
            throw vn_RenderStopped();
    };
    for (const float part : {0.0f, 0.2f, 0.7f, 2.0f}) {
        end = part;
        EXPECT_EQ(part > 1, VN_sequenceRender()) << part;
        EXPECT_EQ(-2, moving->trans.x) << part;
        EXPECT_EQ(0, VN_framePart) << part;
    }
    VN_pictureProgress = nullptr;
}

// One half of a turning ball moves farther than the least movement, the other half less. There must be no gap between
// them.
TEST_F(RenderedFrame, LeavesNoCracksInWhatTurns)
{
    __VN_Model *ball = addSphere("ball", paint("red", 1, 0, 0), {0, 0, 0}, 3, 24);
    animate(ball, VN_FCV_MODEL_ROTATION_Y, {{0, 0}, {1 / VN_frameRate, 0}, {2 / VN_frameRate, 15}});
    VN_defaultControl.motnblur = 1;
    const VN_Picture &frame = render();
    for (int y = 17; y < 47; ++y)
        for (int x = 17; x < 47; ++x)
            ASSERT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, x, y)) << x << " " << y;
}

// A changing colour is shown as its mean, whether or not something moves elsewhere. Otherwise films would flicker.
TEST_F(RenderedFrame, BlursChangingColours)
{
    __VN_Material *blue = paint("blue", 0, 0, 1);
    addSquare("wall", blue, 10, 0);
    __VN_Model *other = addSquare("other", paint("red", 1, 0, 0), 0.3f, 1);
    writePicture("bricks", 8, 8); // the blue of this picture is 100
    __VN_LclMap *bricks = addTexture(blue, "bricks");
    VN_RenControl &control = VN_defaultControl;
    control.fog.fogactiv = 1;
    control.fog.fobase = -20, control.fog.fothick = 40;
    control.fog.fostrt = 1;

    int material = -1, texture = -1;
    ASSERT_NE(nullptr, VN_edGetElemFromMaterial(blue, &material));
    ASSERT_NE(nullptr, VN_edGetElemFromTexture2D(bricks, &texture));
    const struct {
        const char *what;
        VN_ChapKind kind;
        int index, type, channel;
    } cases[] = {{"material", VN_CHAP_MATERIALS, material, VN_FCV_MATERIAL_DIFFUSE_GREEN, 1},
                 {"texture", VN_CHAP_TEXTURES2D, texture, VN_FCV_TEXTURE2D_BLENDING, 2},
                 {"fog", VN_CHAP_SCENES, 0, VN_FCV_FOG_COLOUR_RED, 0}};
    int frame = 0;
    for (const auto &[what, kind, index, type, channel] : cases) { // one after the other
        frame += 3;
        fill(animate(kind, index, type), {{float(frame) / VN_frameRate, 0},
                                          {float(frame + 1) / VN_frameRate, 1},
                                          {float(frame + 2) / VN_frameRate, 0}});
    }

    const auto colourAt = [&](int number, int channel) {
        control.rstrtfrm = control.rendfrm = int16_t(number);
        VN_sequenceRender();
        return at(picture(pictureName(number)), 10, 10)[size_t(channel)];
    };
    for (const bool hasOther : {false, true}) {
        if (hasOther)
            animate(other, VN_FCV_MODEL_TRANSLATION_X, {{0, -2}, {20 / VN_frameRate, 18}});
        frame = 0;
        for (const auto &[what, kind, index, type, channel] : cases) {
            frame += 3;
            control.motnblur = 0;
            const int before = colourAt(frame, channel), after = colourAt(frame + 1, channel);
            EXPECT_LT(40, abs(after - before)) << what;
            control.motnblur = 1;
            EXPECT_NEAR((before + after) / 2, colourAt(frame, channel), 5) << what << " " << hasOther;
        }
    }
}

// A model or a lamp is switched on during the exposure, with and without something that moves elsewhere.
TEST_F(RenderedFrame, BlursWhatAppearsWhileTheShutterIsOpen)
{
    __VN_Model *wall = addSquare("wall", addMaterial("white"), 2, 0),
               *other = addSquare("other", paint("red", 1, 0, 0), 0.3f, 1);
    int lamp = -1;
    ASSERT_NE(nullptr, VN_edGetElemFromLight(addLight(VN_LIGHT_POINT, {0, 0, 9}), &lamp));
    animate(wall, VN_FCV_NODE_VISIBLE, {{1 / VN_frameRate, 0}, {2 / VN_frameRate, 1}});
    fill(animate(VN_CHAP_LIGHTS, lamp, VN_FCV_LIGHT_VISIBLE),
         {{1 / VN_frameRate, 1}, {11 / VN_frameRate, 0}, {12 / VN_frameRate, 1}});
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = 1;
    control.rwshtspd = 2;
    for (const bool hasOther : {false, true}) {
        if (hasOther)
            animate(other, VN_FCV_MODEL_TRANSLATION_X, {{0, -3}, {20 / VN_frameRate, 3}});
        for (const int frame : {1, 11}) {
            control.rstrtfrm = control.rendfrm = int16_t(frame);
            VN_sequenceRender();
            EXPECT_NEAR(128, at(picture(pictureName(frame)), 32, 20)[0], 30) << frame << " " << hasOther;
        }
    }
}

TEST_F(RenderedFrame, BlursTheEdgeOfALightThatWidens)
{
    addSquare("wall", addMaterial("white"), 6, 0);
    light *lamp = addLight(VN_LIGHT_SPOT, {0, 0, 20});
    lamp->spread = 0;
    int index = -1;
    ASSERT_NE(nullptr, VN_edGetElemFromLight(lamp, &index));
    fill(animate(VN_CHAP_LIGHTS, index, VN_FCV_SPOT_CONE),
         {{0, 5}, {1 / VN_frameRate, 5}, {2 / VN_frameRate, 25}});
    const int dark = at(render(), 48, 32)[0], lit = at(render(), 32, 32)[0];
    ASSERT_LT(dark + 60, lit);
    VN_defaultControl.motnblur = 1;
    const int between = at(render(), 48, 32)[0];
    EXPECT_LT(dark + 20, between);
    EXPECT_GT(lit - 20, between);
}

// An object passes the lamp behind the camera, so that only its shadow is visible.
TEST_F(RenderedFrame, BlursShadowsOfWhatIsNotInThePicture)
{
    __VN_Material *white = addMaterial("white");
    addSquare("wall", white, 6, 0);
    __VN_Model *moving = addSquare("moving", white, 0.3f, 15);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X,
            {{0, -0.4f}, {1 / VN_frameRate, -0.4f}, {2 / VN_frameRate, 0.4f}});
    light *lamp = addLight(VN_LIGHT_SPOT, {0, 0, 20});
    lamp->cone = 1;
    lamp->umbra = 0;
    for (const int type : {VN_SHADOW_TRACED, VN_SHADOW_MAP}) {
        lamp->shadowType = int16_t(type);
        VN_defaultControl.motnblur = 0;
        const int dark = at(render(), 15, 32)[0], lit = at(render(), 45, 32)[0];
        ASSERT_LT(dark + 60, lit) << type;
        VN_defaultControl.motnblur = 1;
        const VN_Picture &frame = render();
        for (const int x : {15, 45}) {
            EXPECT_LT(dark + 20, at(frame, x, 32)[0]) << x << " " << type;
            EXPECT_GT(lit - 20, at(frame, x, 32)[0]) << x << " " << type;
        }
    }
}

// The corners of the mirror itself move by only a tenth of a pixel.
TEST_F(RenderedFrame, BlursWhatATurningMirrorShows)
{
    __VN_Material *silver = paint("silver", 0, 0, 0);
    silver->reflect = 1;
    __VN_Model *mirror = addSquare("mirror", silver, 2, 0);
    addSquare("far", paint("red", 1, 0, 0), 10, 100); // behind the camera
    VN_defaultControl.dobkcull = 0;
    animate(mirror, VN_FCV_MODEL_ROTATION_Y, {{0, 0}, {1 / VN_frameRate, 0}, {2 / VN_frameRate, 1.5f}});
    for (const bool blur : {false, true}) {
        VN_defaultControl.motnblur = int16_t(blur);
        const VN_Picture &frame = render();
        EXPECT_EQ(255, at(frame, 32, 32)[0]);
        int between = 0;
        for (int x = 0; x < 64; ++x)
            between += at(frame, x, 32)[0] > 20 && at(frame, x, 32)[0] < 235;
        EXPECT_EQ(blur, between > 3);
    }
}

// What moves along with the camera must stay sharp and opaque; what stands still is blurred.
TEST_F(RenderedFrame, BlursWhatTheCameraPasses)
{
    __VN_Model *carried = addSquare("carried", paint("red", 1, 0, 0), 0.5f, 0);
    addSurface("still", paint("blue", 0, 0, 1), {{-0.5f, 2, 0}, {0.5f, 2, 0}, {0.5f, 3, 0}, {-0.5f, 3, 0}},
               {{0, 1, 2, 3}});
    const std::vector<std::pair<float, float>> way = {{0, -1}, {1 / VN_frameRate, -1}, {2 / VN_frameRate, 1}};
    animate(carried, VN_FCV_MODEL_TRANSLATION_X, way);
    VN_graflistAddData(list, &camera, VN_GRAF_CAMERA, 0);
    int index = -1;
    ASSERT_NE(nullptr, VN_edGetElemFromCamera(&camera, &index));
    for (const int type : {VN_FCV_CAMERA_POSITION_X, VN_FCV_CAMERA_INTEREST_X})
        fill(animate(VN_CHAP_CAMERAS, index, type), way);
    for (const Way &way : ways) {
        if (way.focus)
            continue;
        sampleBy(way);
        VN_defaultControl.motnblur = 0;
        const VN_Picture sharp = render();
        VN_defaultControl.motnblur = 1;
        const VN_Picture &frame = render();
        for (int x = 0; x < 64; ++x) {
            const int alpha = at(sharp, x, 32)[3], isEdge = alpha % 255 != 0; // thirds are rounded there
            EXPECT_NEAR(alpha, at(frame, x, 32)[3], isEdge) << x << " " << way.what;
            EXPECT_NEAR(alpha, at(frame, x, 32)[0], isEdge) << x << " " << way.what;
        }
        EXPECT_EQ(255, at(sharp, 39, 12)[2]);
        EXPECT_NEAR(128, at(frame, 32, 12)[2], 12) << "there for half of the time, " << way.what;
    }
    VN_strSet(&camera.name, nullptr);
}

// A point on a wall: out of focus it becomes a round spot that fades outwards, in focus it stays a point.
TEST_F(RenderedFrame, SpreadsPointsThatAreOutOfFocus)
{
    VN_defaultControl.xres = VN_defaultControl.yres = 63;
    addSquare("wall", paint("black", 0, 0, 0), 20, -0.01f);
    addSquare("point", paint("white", 1, 1, 1), 0.07f, 0);
    camera.dofType = 2;
    camera.maxCoc = 10;
    const auto rowAt = [this](float near, float far, float blurred) {
        camera.nearFocus = near;
        camera.farFocus = far;
        camera.outOfFocus = blurred;
        const VN_Picture &shown = render();
        std::vector<int> row;
        for (int x = 31; x < 40; ++x) {
            for (const auto &[column, line] :
                 {std::pair(62 - x, 31), std::pair(31, x), std::pair(31, 62 - x)})
                EXPECT_EQ(at(shown, x, 31), at(shown, column, line)) << x;
            row.push_back(at(shown, x, 31)[0]);
        }
        return row;
    };

    EXPECT_EQ(std::vector<int>({255, 0, 0, 0, 0, 0, 0, 0, 0}), rowAt(8, 12, 20)) << "sharp";
    for (const auto &[near, far, blurred, what] :
         {std::tuple(12.0f, 14.0f, 20.0f, "before the focus"), std::tuple(2.0f, 5.0f, 10.0f, "behind it")}) {
        const std::vector<int> row = rowAt(near, far, blurred);
        EXPECT_GT(row[1], 0) << what;
        for (size_t i = 1; i < row.size(); ++i)
            EXPECT_LE(row[i], row[i - 1]) << what << " at " << i;
        EXPECT_EQ(0, row[6]) << what << ": half of 10 pixels to each side";
    }
}

TEST_F(RenderedFrame, FadesIntoAClearGroundWithoutARim)
{
    addSquare("square", paint("black", 0, 0, 0), 1, 0);
    VN_Fade &fade = VN_defaultControl.fade;
    fade.fadactiv = 1;
    fade.fdred = fade.fdtransp = 1;
    for (const Way &way : ways) {
        sampleBy(way);
        const VN_Picture &shown = render();
        EXPECT_EQ(0, *std::max_element(shown.red, shown.red + shown.width * shown.height)) << way.what;
    }
}

// The blur must not depend on how fine the samples are. In a picture of twice the size, a blur of twice as many pixels
// looks the same.
TEST_F(RenderedFrame, BlursWhatIsInFrontByItsDistanceAlone)
{
    addSquare("wall", paint("white", 1, 1, 1), 20, 0);
    addSurface("front", paint("black", 0, 0, 0), {{-9, -9, 1}, {0, -9, 1}, {0, 9, 1}, {-9, 9, 1}},
               {{0, 1, 2, 3}});
    for (const int size : {128, 256})
        for (const Way &way : ways) {
            VN_defaultControl.xres = VN_defaultControl.yres = int16_t(size);
            sampleBy(way);
            focusOn(10, 11, 20, float(size) / 6.4f);
            const VN_Picture &shown = render();
            float width = 0; // of the soft edge
            for (int x = 0; x < size; ++x) {
                const float part = float(at(shown, x, size / 2)[0]) / 255;
                width += 4 * part * (1 - part) / float(size);
            }
            EXPECT_NEAR(0.034f, width, 0.002f) << way.what << " " << size;
        }
}

// Moving the focus beyond the wall must not change what is in front of it.
TEST_F(RenderedFrame, KeepsEdgesInFrontSoftWhereverTheWallBehindLies)
{
    addSquare("wall", paint("white", 1, 1, 1), 20, 0);
    addSurface("front", paint("black", 0, 0, 0), {{-9, -9, 5}, {0, -9, 5}, {0, 9, 5}, {-9, 9, 5}},
               {{0, 1, 2, 3}});
    camera.dofType = 2;
    camera.maxCoc = 12;
    camera.farFocus = 11, camera.outOfFocus = 20;
    for (const int sampling : {1, 2}) {
        VN_defaultControl.sampling = int16_t(sampling);
        camera.nearFocus = 9.9f; // the wall is sharp
        const VN_Picture behind = render();
        EXPECT_LT(20, at(behind, 29, 32)[0]) << "soft";
        camera.nearFocus = 10.1f; // the wall is hardly blurred
        const VN_Picture &before = render();
        for (int x = 0; x < 64; ++x)
            EXPECT_NEAR(at(behind, x, 32)[0], at(before, x, 32)[0], 2) << x << " " << sampling;
    }
}

// In front of an empty ground, surfaces in focus have sharp edges. Out of focus, they fade evenly, and thin ones have
// no outline either.
TEST_F(RenderedFrame, FadesIntoNothingAsFarAsItIsOutOfFocus)
{
    __VN_Material *white = paint("white", 1, 1, 1);
    addSurface("wall", white, {{-3, 1, 0}, {3, 1, 0}, {3, 9, 0}, {-3, 9, 0}}, {{0, 1, 2, 3}});
    addSurface("post", white, {{-0.2f, -9, 0}, {0.2f, -9, 0}, {0.2f, -1, 0}, {-0.2f, -1, 0}}, {{0, 1, 2, 3}});
    VN_defaultControl.xres = VN_defaultControl.yres = 200; // 24 per unit
    for (const Way &way : ways)
        for (const auto &[line, edge] : {std::pair(50, 172), std::pair(150, 104)}) {
            SCOPED_TRACE(std::string(way.what) + " " + std::to_string(line));
            sampleBy(way);
            focusOn(8, 12, 20, 16);
            const VN_Picture &sharp = render();
            EXPECT_EQ(255, at(sharp, edge - 2, line)[3]);
            EXPECT_EQ(0, at(sharp, edge + 2, line)[3]);

            for (const auto &[near, far, blurred] : {std::tuple(14, 16, 20), std::tuple(2, 5, 10)}) {
                focusOn(float(near), float(far), float(blurred), 16);
                const VN_Picture &shown = render();
                for (int x = 101; x < 200; ++x) {
                    const int step = at(shown, x - 1, line)[3] - at(shown, x, line)[3];
                    EXPECT_TRUE(step >= 0 && step < 36) << x << " " << near << ": " << step;
                }
            }
        }
}

// In front of an empty ground, a surface that reaches from the blur into the focus must end softly, too.
TEST_F(RenderedFrame, LeavesNoRimAroundWhatSlantsTowardsTheFocus)
{
    addSurface("slope", paint("white", 1, 1, 1), {{-3, -9, 6}, {0, -9, 2}, {0, 9, 2}, {-3, 9, 6}},
               {{0, 1, 2, 3}});
    focusOn(8.8f, 12, 20, 16);
    for (const int sampling : {2, 3}) {
        VN_defaultControl.sampling = int16_t(sampling);
        EXPECT_GT(180, at(render(), 31, 32)[3]) << sampling;
    }
}
