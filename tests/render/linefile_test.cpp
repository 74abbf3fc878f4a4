/*
 * Tests the files that hold line drawings: what is written and read back, the bytes on disk, the
 * messages for damaged or unwritable files, and the conversion to pixel and vector pictures. The
 * tests write small drawings into a folder and compare the results with values worked out by hand.
 * Conversion to pixels calls the converter's entry point inside the test process, with the
 * arguments of a command line.
 */
#include <math.h>

#include "core/picture/picture.h"
#include "tests/render/line_drawings.h"

class LineFiles : public LineDrawings
{
  protected:
    // The pointers in words refer to the strings in arguments, which is a copy that lives until
    // the call has returned.
    std::string convert(std::vector<std::string> arguments) const
    {
        std::vector<const char *> words = {"lintopic"};
        for (const std::string &argument : arguments)
            words.push_back(argument.c_str());
        return lintopic(int(words.size()), words.data()) == 0 ? "done" : "refused";
    }
};

TEST_F(LineFiles, HoldPolylinesWithoutRepeatedPoints)
{
    // Segments holds the number of lines in each polyline, one less than its points. In "a point
    // twice", four points with one repetition leave three, hence 2.
    const struct {
        const char *what;
        std::vector<Polyline> drawn;
        std::vector<uint8_t> segments;
    } cases[] = {
        {"nothing", {}, {}},
        {"a pen that only moves", {{{0, 0}}, {{1, 0}}}, {}},
        {"a point twice", {{{0, 0}, {1, 0}, {1, 0}, {1, 1}}}, {2}},
        {"less than what counts, far out", {{{1000, 0}, {1000.005f, 0}, {1001, 0}}}, {1}},
        {"one that goes on where the last ended", {{{0, 0}, {1, 0}}, {{1, 0}, {1, 1}}}, {2}},
        {"one that doesn't", {{{0, 0}, {1, 0}}, {{0, 0}, {1, 1}}}, {1, 1}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        draw("shot.7", c.drawn);
        vn_LineDrawing lines;
        ASSERT_TRUE(vn_linRead(path("shot.7").c_str(), &lines));
        EXPECT_EQ(c.segments, lines.segments);
        // Around the data there are 113 bytes: 88 for the first header, 24 for the second and a
        // final zero. Each polyline adds a count of one byte, each point two floats, so two
        // separate lines take 113 + 2 + 32 = 147.
        EXPECT_EQ(std::filesystem::file_size(path("shot.7.lin")),
                  113 + c.segments.size() + 8 * lines.points.size());
    }

    Polyline spiral;
    for (int i = 0; i <= 300; ++i)
        spiral.push_back({float(i), float(i % 2)});
    draw("long", {spiral});
    vn_LineDrawing lines;
    ASSERT_TRUE(vn_linRead(path("long").c_str(), &lines));
    // A count is a single byte, so the 300 lines are split into 255 and 45. The point at the split
    // is stored twice, as the end of the first part at 255 and the start of the second at 256.
    EXPECT_EQ(std::vector<uint8_t>({255, 45}), lines.segments);
    EXPECT_EQ(lines.points[255].x, lines.points[256].x);
}

TEST_F(LineFiles, AreBigEndian)
{
    draw("shot", {{{0, 0}, {1, -2}}}, {1, 0.5f, 0});
    const std::string bytes = content("shot.lin");
    EXPECT_EQ(std::string("\x53\x80\xf6\x34\x40\x6c\xcc\xcd", 8), bytes.substr(0, 8));
    // From 88 on: the tag, the format, the bounds as -1, 1, -0.5, 0.5, a polyline of 1 line with
    // its two points, and the zero that ends the list. The length is given because a string made
    // from the literal alone would end at the first zero.
    EXPECT_EQ(std::string("LINE\x20\x20\0\0\xbf\x80\0\0\x3f\x80\0\0\xbf\0\0\0\x3f\0\0\0"
                          "\1\0\0\0\0\0\0\0\0\x3f\x80\0\0\xc0\0\0\0\0",
                          42),
              bytes.substr(88));
}

TEST_F(LineFiles, RefuseWhatIsNoneAndReadWhatIsThere)
{
    draw("whole", {{{0, 0}, {1, 0}}, {{0, 1}, {1, 1}}});
    const std::string original = content("whole.lin");
    const auto with = [&](size_t offset, char byte) {
        std::string changed = original;
        changed[offset] = byte;
        return changed;
    };
    // The whole file has 147 bytes, and its polylines start at 112 with 17 bytes each. Cut at 140,
    // it keeps the first and 11 bytes of the second, which must be dropped. An empty message marks
    // the case that can be read.
    const struct {
        const char *what;
        std::string bytes;
        const char *message;
    } cases[] = {
        {"another magic number", with(0, 1), "The file magic number is wrong!"},
        {"a picture", with(88, 'P'), "This is not a LINE file!"},
        {"doubles", with(92, 64), "Only 32 bit wide data"},
        {"colours", with(93, 0x21), "Only the float data type"},
        {"the first header alone", original.substr(0, 88), "File odd.lin has a bad header!"},
        {"no bounds", original.substr(0, 100), "File odd.lin has a bad header!"},
        {"a polyline and a half", original.substr(0, 140), ""},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        write("odd.lin", c.bytes);
        told.clear();
        vn_LineDrawing lines;
        EXPECT_EQ(*c.message == 0, vn_linRead(path("odd").c_str(), &lines));
        EXPECT_EQ(0u, told.find(c.message)) << told;
        EXPECT_EQ(*c.message ? 0 : 1, lines.nbSegments());
    }
}

TEST_F(LineFiles, TellWhenTheyAreNotWhole)
{
    const VN_Vector half = {1, 1, 1};
    // Writing to /dev/full fails for lack of space, though opening it works. The few bytes stay in
    // the buffer until the file is closed, so the error shows only there.
    std::filesystem::create_symlink("/dev/full", path("full.lin"));
    ASSERT_EQ(1, vn_linInit(path("full").c_str(), &half));
    EXPECT_EQ(0, vn_linClose());
    EXPECT_NE(std::string::npos, told.find("Cannot finish writing full.lin: No space left on device"))
        << told;
    EXPECT_EQ(0, vn_linInit("/nowhere/shot", &half));
}

// ---- Pictures

TEST_F(LineFiles, BecomePictures)
{
    // A cross from border to border, and a line through the middle whose ends are far outside the picture
    draw("cross",
         {{{-1, 0}, {1, 0}}, {{0, 1}, {0, -1}}, {{-1e9f, -1e9f}, {1e9f, 1e9f}}, {{0, 0}, {INFINITY, 1}}});
    const std::vector<std::string> white = {"-b", "0", "0", "0", "0", "-f", "1", "1", "1", "1"};
    for (const bool isSmooth : {false, true}) {
        SCOPED_TRACE(isSmooth);
        std::vector<std::string> arguments = {path("cross"), path("cross"), "21"};
        arguments.insert(arguments.end(), white.begin(), white.end());
        if (isSmooth)
            arguments.push_back("-a");
        ASSERT_EQ("done", convert(arguments));
        VN_Picture picture = {};
        ASSERT_EQ(1, VN_pictureRead(path("cross").c_str(), &picture));
        ASSERT_EQ(std::pair(21, 21), std::pair(int(picture.width), int(picture.height)));
        for (int y = 0; y < 21; ++y)
            for (int x = 0; x < 21; ++x) {
                // Row 0 is the top, so the rising line lies where x + y is 20, for example at
                // column 13 of row 7.
                const int value = picture.red[21 * y + x], distance = std::abs(20 - y - x);
                EXPECT_EQ(value, picture.alpha[21 * y + x]);
                const bool isCross = (y == 10 && x < 20) || (x == 10 && y < 20);
                const bool isSlanted = distance == 0 || (distance == 1 && isSmooth);
                if (x == 20 || y == 20)
                    continue; // where lines end
                // Full lines must reach 254. The smooth slanted line spreads over its neighbours,
                // so there it is enough that something is drawn. Elsewhere the pixel must be
                // exactly 0, so the line to infinity may leave no trace beside the others.
                const int least = isCross || (distance == 0 && !isSmooth) ? 254 : isSlanted ? 1 : 0;
                EXPECT_TRUE(value >= least && (least > 0 || value == 0)) << x << " " << y << ": " << value;
            }
        VN_pictureDispose(&picture);
    }
}

// A smooth line must be a pixel wide in every direction.
TEST_F(LineFiles, SmoothLinesAreEquallyStrongInAllDirections)
{
    for (const float slope : {0.0f, 0.1f, 0.37f, 0.8f, 1.0f, -0.6f}) {
        SCOPED_TRACE(slope);
        draw("line", {{{-0.8f, -0.8f * slope}, {0.8f, 0.8f * slope}}});
        ASSERT_EQ("done", convert({path("line"), path("line"), "201", "-a", "-b", "0", "0", "0", "0", "-f",
                                   "1", "1", "1", "1"}));
        VN_Picture picture = {};
        ASSERT_EQ(1, VN_pictureRead(path("line").c_str(), &picture));
        double sum = 0;
        for (int i = 0; i < 201 * 201; ++i)
            sum += picture.red[i] / 255.0;
        // The sum is the area of the line in pixels. It spans 1.6 of the 2 units, about 161 of 201
        // columns, and its length grows with the slope: 161 at slope 0, about 228 at slope 1.
        EXPECT_NEAR(161 * sqrt(1 + slope * slope), sum, 2);
        VN_pictureDispose(&picture);
    }
}

TEST_F(LineFiles, PicturesAreNumberedAsAsked)
{
    for (const int frame : {1, 2, 3, 10, 12, 14})
        draw("in." + std::to_string(frame), {{{0, 0}, {1, 0}}});
    // Repeated frames are numbered on from 1, so three drawings shown twice give six pictures,
    // while a plain sequence keeps the numbers of its drawings. After -A a colour has three values
    // instead of four, so -A must come before -b.
    const struct {
        std::vector<std::string> arguments;
        std::vector<std::string> pictures; // none: refused
    } cases[] = {
        {{"in.1", "out", "15"}, {"out.pic"}},
        {{"in.1", "out", "14"}, {}},
        {{"in.1", "out", "40000"}, {}},
        {{"in.1", "out", "20", "-r", "3"}, {"out.1.pic", "out.2.pic", "out.3.pic"}},
        {{"in", "out", "20", "-s", "1", "3", "1", "-r", "2"},
         {"out.1.pic", "out.2.pic", "out.3.pic", "out.4.pic", "out.5.pic", "out.6.pic"}},
        {{"in", "out", "20", "-s", "10", "14", "2"}, {"out.10.pic", "out.12.pic", "out.14.pic"}},
        {{"in", "out", "20", "-s", "1", "3", "0"}, {}},
        {{"in.1", "out", "20", "-R", "1"}, {}},
        {{"in.1", "out", "20", "-x"}, {}},
        {{"in.1", "out", "20", "more"}, {}},
        {{"in.1", "out", "20", "-A", "-b", "1", "1", "1"}, {"out.pic"}},
        {{"in.1", "out", "20", "-b", "1", "1", "1", "-A"}, {}},
        {{"missing", "out", "20"}, {}},
    };
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(folder);
    for (const auto &c : cases) {
        SCOPED_TRACE(testing::PrintToString(c.arguments));
        EXPECT_EQ(c.pictures.empty() ? "refused" : "done", convert(c.arguments));
        std::vector<std::string> actual;
        for (const auto &entry : std::filesystem::directory_iterator(folder))
            if (entry.path().extension() == ".pic") {
                actual.push_back(entry.path().filename());
                std::filesystem::remove(entry.path());
            }
        std::sort(actual.begin(), actual.end());
        EXPECT_EQ(c.pictures, actual);
    }
    std::filesystem::current_path(before);
}

// ---- Vector pictures

TEST_F(LineFiles, BecomeVectorPictures)
{
    const auto word = [](const std::string &bytes, size_t at) {
        return int16_t(uint8_t(bytes[at]) << 8 | uint8_t(bytes[at + 1]));
    };
    draw("empty", {}, {4, 3, 0});
    draw("lines", {{{4, 3}, {-4, -3}, {0, 0}}}, {4, 3, 0});

    ASSERT_EQ(1, VN_linWritePict(path("lines").c_str(), path("lines").c_str(), 640, 0));
    const std::string plain = content("lines.pict");
    ASSERT_EQ(582u, plain.size());
    // The picture follows 512 other bytes, and its coordinates are written vertical first. With
    // bounds of 4 by 3, a width of 640 gives a height of 480, so the middle becomes 240 320. The
    // 0x21 line names only its end, as it goes on from the last one.
    const int16_t expected[] = {582, 0,   0,    480, 640, 0x11, 0x2FF, 0xC00, -1,  -1,  0,   0,
                                0,   0,   640,  0,   480, 0,    0,     0,     1,   10,  0,   0,
                                480, 640, 0x20, 480, 640, 0,    0,     0x21,  240, 320, 0xFF};
    for (size_t i = 0; i < std::size(expected); ++i)
        EXPECT_EQ(expected[i], word(plain, 512 + 2 * i)) << i;

    ASSERT_EQ(1, VN_linWritePict(path("empty").c_str(), path("house.pict").c_str(), 640, 128));
    const std::string withHeader = content("house.pict");
    // Without its two lines the picture is 16 bytes shorter, 566 instead of 582. With the header
    // of 128 bytes that makes 694, and the file is filled up to 768, the next multiple of 128.
    EXPECT_EQ(768u, withHeader.size());
    EXPECT_EQ(std::string("\0\12house.pict", 12), withHeader.substr(0, 12));
    EXPECT_EQ("PICTVANT\4", withHeader.substr(65, 9));
    EXPECT_EQ(566, word(withHeader, 85));
    EXPECT_EQ(694, word(withHeader, 128 + 512));

    draw("flat", {}, {1, 0, 0});
    EXPECT_EQ(0, VN_linWritePict(path("flat").c_str(), path("flat").c_str(), 640, 0));
    EXPECT_EQ(0, VN_linWritePict(path("lines").c_str(), path("wide").c_str(), 40000, 0));
    EXPECT_EQ(0, VN_linWritePict(path("lines").c_str(), "/nowhere/lines", 640, 0));
}
