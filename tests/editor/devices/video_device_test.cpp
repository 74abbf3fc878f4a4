// Film and disk recorders, used by a simulated user. The tests simulate the devices, which answer like real ones.

#include "draw/gl_definitions.h"
#include "editor/devices/video_device.h"

#include <fstream>
#include <linux/videodev2.h>
#include <math.h>
#include <optional>
#include <scsi/sg.h>
#include <string.h>

#include "core/matter/texture2d.h"
#include "core/model/graflist/gprops.h"
#include "core/system/status.h"
#include "dialogs/film_recorder.h"
#include "dialogs/record_to_abekas.h"
#include "editor/devices/video_device/disk_recorder.h"
#include "editor/devices/video_device/film_job.h"
#include "editor/ui/status.h"
#include "platform/irix/clock.h"
#include "platform/irix/video.h"
#include "tests/editor/database/scene_user.h"
#include "tests/editor/devices/device_calls.h"
#include "tests/heard.h"
#include "tests/picture/grey_picture.h"

using enum dialogs::film_recorder::Item;

// Gives the tests below a folder to work in, a way to read messages, and a clock that doesn't
// wait. SetUp and TearDown mirror each other: what is changed process-wide (working directory,
// message handler, clock, renderer flag) is put back in reverse, before the base class takes its
// own part down. Derived fixtures therefore call this SetUp first and this TearDown last.
class VideoDevices : public SceneUser
{
  protected:
    void SetUp() override
    {
        SceneUser::SetUp();
        // Tests name pictures without a folder, such as "still", so the test folder has to be the
        // working directory while they run.
        former = std::filesystem::current_path();
        std::filesystem::current_path(folder);
        said().clear();
        heard.emplace([](const vn_Message &message) { said() = message.text; });
        // The first function tells the time and the second one sleeps by adding to it, so code
        // that waits for a busy device goes on at once. The clock returned here is the one that
        // TearDown puts back.
        clock = irix::setClock({[] { return passed; }, [](double seconds) { passed += seconds; }});
    }
    void TearDown() override
    {
        irix::setClock(clock);
        heard.reset();
        // Some tests set this global flag to get messages without a display. Left at 1, it would
        // change the tests that follow.
        VN_standaloneRenderer = 0;
        std::filesystem::current_path(former);
        SceneUser::TearDown();
    }

    // Optional, so that listening begins in SetUp and ends in TearDown rather than with the life
    // of the fixture.
    std::optional<Heard> heard;

    // Returns the last message, as shown without a display.
    static std::string &said()
    {
        // Static because the handler set in SetUp captures nothing. The text outlives a test,
        // which is why SetUp clears it.
        static std::string text;
        return text;
    }

    std::string path(const std::string &name) const { return folder / name; }
    std::string writeFile(const std::string &name, const std::string &text) const
    {
        // The stream is a temporary that closes at the end of this statement, so the file is
        // complete when its path is returned. An existing file is replaced.
        std::ofstream(path(name), std::ios::binary) << text;
        return path(name);
    }
    static std::string bytesOf(const std::string &file)
    {
        // A missing file gives an empty string, which the rcp test uses to show that the command
        // never ran.
        std::ifstream stream(file, std::ios::binary);
        return {std::istreambuf_iterator<char>(stream), {}};
    }
    // Letters stand for brightness in steps of 10, from a = 0 to z = 250, and "|" starts a new
    // row. A failed ASSERT leaves just this helper, not the test that called it.
    void writePicture(const std::string &name, const std::string &rows, const std::string &alpha = "") const
    {
        GreyPicture picture(rows, alpha);
        ASSERT_TRUE(VN_pictureWrite(path(name).c_str(), &*picture, ""));
    }

    // Returns the brightness in the middle of a frame, or -1 if the picture is missing.
    int brightness(const std::string &name) const
    {
        VN_Picture picture = {};
        if (!VN_pictureRead(path(name).c_str(), &picture))
            return -1;
        // Column 300 of row 242, in rows of 720 pixels. The picture must be at least that large,
        // as a recorder's frame is. Red is enough because the pictures are grey.
        const int middle = picture.red[720 * 242 + 300];
        VN_pictureDispose(&picture);
        return middle;
    }

    std::filesystem::path former;
    irix::Clock clock = {};
    // Static as the clock's functions capture nothing. It isn't reset between tests, so time only
    // moves forward.
    static inline double passed = 0;
};

// ---- Film

// SCSI commands, by their first byte, and the status that answers them
enum : uint8_t {
    SET_UP = 0x04,
    IDENTIFY = 0x12,
    RECEIVE_SETTINGS = 0x1C,
    READ_CAPACITY = 0x25,
    WRITE = 0x2A
};
// The values are SCSI's own: 2 is "check condition", where the sense data holds the reason, and 8
// is "busy", where the command may be sent again.
enum : uint8_t { DONE, REFUSED = 2, BUSY = 8 };

// Stores what it receives: "block ..." for settings, "write FLAG ..." for colours and film movement, as hexadecimal
// bytes
class FilmRecorders : public VideoDevices
{
  protected:
    void SetUp() override
    {
        VideoDevices::SetUp();
        device.path = writeFile("bus", "");
        // Requests other than SG_IO fail. For SG_IO, the false from answer() becomes 0: the call
        // itself succeeds even if the device refuses the command, and the refusal stands in the
        // status alone.
        device.control = [this](unsigned long request, void *data) {
            return request == SG_IO ? answer(static_cast<sg_io_hdr_t *>(data)) : -1;
        };
        setenv("VN_SOLSCSI", device.path.c_str(), 1);
    }
    void TearDown() override
    {
        unsetenv("VN_SOLSCSI");
        VideoDevices::TearDown();
    }

    // Plays the device for one command. The order of the branches matters: a reset is reported
    // before anything else, then comes the question for the capacity, then being busy, and a
    // command that meets one of these isn't recorded in "received".
    bool answer(sg_io_hdr_t *request)
    {
        const std::vector<uint8_t> command(request->cmdp, request->cmdp + request->cmd_len);
        auto *data = static_cast<uint8_t *>(request->dxferp);
        const size_t size = request->dxfer_len;
        request->status = DONE;
        if (isReset && command[0] != IDENTIFY) { // this command is always answered
            isReset = false;
            request->status = REFUSED;
            // Sense data in the fixed format, with key 6, "unit attention": the device was reset.
            // It is reported once, so the same command gets its real answer when repeated.
            request->sbp[0] = 0x70;
            request->sbp[2] = 6;
        } else if (command[0] == READ_CAPACITY && !isDisk) {
            // A film recorder has no capacity to tell. With isDisk the command succeeds instead,
            // and this is the one difference between the two kinds of device here.
            request->status = REFUSED;
        } else if (busyFor > 0) {
            --busyFor;
            request->status = BUSY;
        } else if (command[0] == SET_UP || command[0] == WRITE) {
            // The command announces its data length, high byte first, in three bytes for settings
            // and four for a write. For settings, 00 06 02 would mean 1538 bytes. It must equal
            // the length handed to the driver.
            const bool isBlock = command[0] == SET_UP;
            const size_t announced =
                isBlock ? size_t(command[2] << 16 | command[3] << 8 | command[4])
                        : size_t(command[5] << 24 | command[6] << 16 | command[7] << 8 | command[8]);
            EXPECT_EQ(size, announced);
            received.push_back(isBlock ? "block" : "write " + std::to_string(command[9]));
            // The first 40 bytes are enough to compare: they hold the 33 bytes of a place block in
            // full and keep long tables short.
            for (size_t i = 0; i < std::min<size_t>(size, 40); ++i) {
                // Room for a space, two digits and the closing zero.
                char byte[4];
                snprintf(byte, sizeof byte, " %02x", data[i]);
                received.back() += byte;
            }
            // The refused command has been recorded already, so it counts. With refuses at 0
            // nothing is refused, since the list has at least one entry here.
            request->status = received.size() == refuses ? REFUSED : DONE;
        } else if (command[0] == RECEIVE_SETTINGS) {
            memset(data, 0xFF, size); // nonsense
            // Reports three bytes as not transferred, as a device does that sends less than it was
            // asked for.
            request->resid = isShort ? 3 : 0;
        }
        return false;
    }

    DeviceCalls device;
    std::vector<std::string> received;
    bool isDisk = false, isShort = false, isReset = false;
    int busyFor = 0;
    size_t refuses = 0; // the number of the refused command, from 1
};

// The settings that place a picture of 2 x 2 pixels. After the first eight bytes come left, width,
// top and height, four bytes each with the high byte first: ff ff fc 00 is -1024, and ff ff fc d0
// is -816.
static const std::string place2x2 =
    "block 10 01 00 00 08 00 20 01 ff ff fc 00 00 00 00 02 ff ff fc d0 00 00 00 02 "
    "30 01 40 03 01 02 03 50 00";

TEST_F(FilmRecorders, ExposeASequence)
{
    writePicture("shot.1", "ab|cd");
    writePicture("shot.2", "zz|zz");
    user.dialogs = {{user.typed(NAME, path("shot.1.pic")),
                     user.typed(LAST, "2"),
                     user.typed(COPIES, "2"),
                     user.typed(GAMMA, "2"),
                     {RECORD}}};
    vn_dialogSolitaire();
    // 0, 10, 20, 30 and 250, squared
    const std::string dark = " 00 00 00 02 04", light = " 00 f5 f5 f5 f5";
    // Table and calibration are sent once per job; then each copy of each picture needs its place
    // and three colours, of which the last has the flag 0. With gamma 2, a value of 20 becomes 20
    // * 20 / 255, about 1.6 and so 02, while 250 becomes 245, which is f5.
    std::vector<std::string> expected = {"block 70 00", "block 60 00"};
    for (const std::string &picture : {dark, dark, light, light})
        expected.insert(expected.end(),
                        {place2x2, "write 1" + picture, "write 1" + picture, "write 0" + picture});
    EXPECT_EQ(expected, received);
    EXPECT_STREQ("Done.", VN_currentMsg);

    received.clear();
    // The dialog still has the name and gamma from before. Going from 2 to 1 with a step of 1 is
    // refused and leaves the dialog open, so the step can be corrected and RECORD pressed again.
    user.dialogs = {{user.typed(COPIES, "1"),
                     user.typed(FIRST, "2"),
                     user.typed(LAST, "1"),
                     {RECORD},
                     user.typed(STEP, "-1"),
                     {SLOW},
                     {RECORD}}};
    vn_dialogSolitaire();
    // Two settings, then four commands for each of two pictures. Had the first RECORD exposed
    // anything, there would be more.
    ASSERT_EQ(10u, received.size());
    EXPECT_EQ("write 1" + light, received[3]);
    EXPECT_EQ("write 0" + dark, received[9]);
}

TEST_F(FilmRecorders, TakeTheUsersSettings)
{
    const std::string table(1536, '\x21');
    writeFile("own.lut", table);
    writePicture("still", "a");
    // Range, step and copies are typed even where they look like defaults, because the dialog
    // keeps what earlier tests have entered.
    user.dialogs = {{user.typed(NAME, "still"),
                     user.typed(FIRST, "1"),
                     user.typed(LAST, "1"),
                     user.typed(STEP, "1"),
                     user.typed(COPIES, "1"),
                     {OWN_TABLE},
                     user.typed(TABLE_FILE, path("own.lut")),
                     {WITH_SETS},
                     user.typed(FIRST_SET, "7"),
                     {RECORD}}};
    vn_dialogSolitaire();
    // Own table, calibration with set number, place, and three colours.
    ASSERT_EQ(6u, received.size()) << VN_currentMsg;
    EXPECT_TRUE(received[0].starts_with("block 70 02 21 21"));
    EXPECT_EQ("block 60 02 00 00 00 07 00 00 00 00 00 00 00 00 00 00 00 00", received[1]);

    // With a table that is too short, nothing may be sent.
    received.clear();
    writeFile("own.lut", "short");
    user.dialogs = {{{RECORD}}};
    vn_dialogSolitaire();
    EXPECT_TRUE(received.empty());
}

TEST_F(FilmRecorders, MoveTheFilmInsteadOfExposingIt)
{
    // The first two items undo choices that another test may have left in the dialog. Zero frames
    // are refused, so the dialog is still open for the second number.
    user.dialogs = {{{DEFAULT_TABLE},
                     {WITHOUT_SETS},
                     {CALIBRATED},
                     {ADVANCE},
                     user.typed(FRAMES, "0"),
                     {RECORD},
                     user.typed(FRAMES, "5"),
                     {RECORD}}};
    vn_dialogSolitaire();
    // A single write moves the film: 05 stands for advancing and the final 05 for the five frames.
    // Nothing is placed or exposed, and the refused attempt has left no trace.
    EXPECT_EQ((std::vector<std::string>{"block 70 00", "write 0 10 05 00 05"}), received);
    received.clear();
    user.dialogs = {{{REWIND}, user.typed(FRAMES, "3"), {RECORD}}};
    vn_dialogSolitaire();
    // Rewinding differs from advancing by 06 in place of 05.
    EXPECT_EQ("write 0 10 06 00 03", received.back());
    user.dialogs = {{{REWIND}, {CALIBRATED}, {CANCEL}}}; // restores the setting
    vn_dialogSolitaire();
}

TEST_F(FilmRecorders, RefusalsEndTheJob)
{
    VN_standaloneRenderer = 1;
    writePicture("still", "ab|cd");
    vn_FilmJob job;
    job.name = "still";
    static constexpr const char *reasons[] = {"Can't select table 0",
                                              "Failed to calibrate the film recorder.",
                                              "Operation abort for the picture still.pic."};
    // This job sends six commands: table, calibration, place and three colours. Each is refused
    // once, and the count shows that nothing follows the refused one. Refusals 3 to 6 all concern
    // the picture, so they share the third reason.
    for (refuses = 1; refuses <= 6; ++refuses) {
        received.clear();
        EXPECT_FALSE(vn_filmExpose(job));
        EXPECT_EQ(refuses, received.size());
        EXPECT_EQ(reasons[std::min<size_t>(refuses, 3) - 1], said());
    }

    refuses = 0;
    // Two commands are answered with "busy" before the device obliges. The 99 below outlast the
    // patience of the job, which must then give up rather than wait forever.
    busyFor = 2;
    EXPECT_TRUE(vn_filmExpose(job)) << "busy, but not for long";
    busyFor = 99;
    EXPECT_FALSE(vn_filmExpose(job));
    busyFor = 0;

    received.clear();
    isDisk = true; // a disk would take the first command as an order to format itself
    // After a reset the first question for the capacity is refused for that reason alone. Taken
    // for the answer of a film recorder, this refusal would send the settings to a disk.
    for (const bool wasReset : {false, true}) {
        isReset = wasReset;
        EXPECT_FALSE(vn_filmExpose(job));
        EXPECT_TRUE(received.empty());
    }
    setenv("VN_SOLSCSI", "/no/such/device", 1);
    EXPECT_FALSE(vn_filmExpose(job));
}

TEST_F(FilmRecorders, ShowTheirSettingsEvenIfTheseMakeNoSense)
{
    FilmRecorder recorder;
    ASSERT_TRUE(recorder.open(device.path.c_str()));
    const std::string settings = recorder.settings();
    // The answer is filled with FF, and two such bytes make 65535.
    EXPECT_NE(std::string::npos, settings.find("Frame        : 65535\n")) << settings;
    EXPECT_NE(std::string::npos, settings.find("Data type    : Unknown\n"));
    // An answer that is cut short gives no settings at all, rather than some read from bytes that
    // never came.
    isShort = true;
    EXPECT_EQ("", recorder.settings());
}

TEST_F(FilmRecorders, PicturesLieWhereTheyAreWanted)
{
    writePicture("wide", "abcd|abcd");
    // Builds a job by applying the changes from left to right to one with default values.
    const auto job = [](auto... changes) {
        vn_FilmJob made;
        made.name = "wide";
        (changes(made), ...);
        return made;
    };
    const auto place = [](int x, int y) { return [=](vn_FilmJob &to) { to.x = x, to.y = y; }; };
    const auto centred = [](vn_FilmJob &to) { to.isCentred = true; };
    const auto doubled = [](vn_FilmJob &to) { to.isDoubled = true; };
    const auto zoomed = [](vn_FilmJob &to) { to.zoom = 300; };
    const auto tooLarge = [](vn_FilmJob &to) { to.zoom = 600; };
    const auto fitted = [](vn_FilmJob &to) { to.isFitted = true; };
    // The lower edge normally lies at -818, so top is -818 plus the height: -816 for 2 rows, -218
    // for 600. Centred, the picture of 4 x 2 pixels starts from -2 and 1, and the 10 moves it to
    // -12 and 11. The frame is 2048 wide, so 2046 + 4 and 4 * 600 pixels don't fit.
    const struct {
        vn_FilmJob job;
        std::vector<int> area; // left, width, top, height; empty: refused
    } rows[] = {
        {job(), {-1024, 4, -816, 2}},
        {job(place(100, 50)), {-924, 4, -766, 2}},
        {job(centred, place(10, 10)), {-12, 4, 11, 2}},
        {job(doubled), {-1024, 8, -814, 4}},
        {job(zoomed), {-1024, 1200, -218, 600}},
        {job(fitted, place(2000, 2000)), {-1024, 2048, 512, 1024}}, // the position is ignored
        {job(place(2046, 0)), {}},
        {job(tooLarge), {}},
    };
    for (const auto &row : rows) {
        received.clear();
        const bool done = vn_filmExpose(row.job);
        EXPECT_EQ(!row.area.empty(), done) << VN_currentMsg;
        // The place is the third command, after table and calibration, so it can be read only if
        // the job got that far.
        if (!done || received.size() < 3)
            continue;
        unsigned area[4], numbers[16];
        const char *bytes = received[2].c_str() + strlen("block 10 01 00 00 08 00 20 01");
        int used = 0;
        for (unsigned &byte : numbers) {
            // %n tells how many characters were read, including the space in front, which leads to
            // the next byte.
            sscanf(bytes, "%x%n", &byte, &used);
            bytes += used;
        }
        for (int i = 0; i < 4; ++i)
            area[i] = numbers[4 * i] << 24 | numbers[4 * i + 1] << 16 | numbers[4 * i + 2] << 8 |
                      numbers[4 * i + 3];
        // The numbers were put together unsigned; as int, fffffc00 becomes -1024 again.
        EXPECT_EQ(row.area, std::vector<int>(area, area + 4));
    }
}

TEST(FilmJob, TellsWhatCantBeDone)
{
    // Each row changes one valid default job, and an empty fault means that it can be done. Limits
    // are tested on both sides: 2048 is the last x allowed, and 1024 either way if centred. The
    // size of the picture isn't known here, so an x of 2048 passes although no picture would fit
    // there.
    const struct {
        void (*change)(vn_FilmJob &job);
        const char *fault;
    } rows[] = {
        {[](vn_FilmJob &) {}, ""},
        {[](vn_FilmJob &job) { job.resolution = 3; }, "The film recorder doesn't support the resolution 3."},
        {[](vn_FilmJob &job) { job.copies = 0; }, "Number of copies must be greater than or equal 1."},
        {[](vn_FilmJob &job) { job.first = 10; }, "With a reverse sequence, the step must be less than 0."},
        {[](vn_FilmJob &job) { job.first = 10, job.step = -1; }, ""},
        {[](vn_FilmJob &job) { job.x = 2048; }, ""},
        {[](vn_FilmJob &job) { job.x = 2049; }, "X translation (2049) is out of range."},
        {[](vn_FilmJob &job) { job.x = -1; }, "Translation parameters are out of range."},
        {[](vn_FilmJob &job) { job.isCentred = true, job.y = -1024; }, ""},
        {[](vn_FilmJob &job) { job.isCentred = true, job.y = 1025; },
         "Y translation (1025) is out of range."},
        {[](vn_FilmJob &job) { job.blur = 0.2f; }, "Blur factor must be greater than 0.2"},
        {[](vn_FilmJob &job) { job.zoom = 0; }, "Zoom factor must be greater than 0."},
        {[](vn_FilmJob &job) { job.zoom = 1.5f, job.isDoubled = true; },
         "Replication can't co-exist with zoom option."},
        {[](vn_FilmJob &job) { job.gamma = NAN; }, "Gamma must be greater than 0."},
    };
    // A fresh job for each row keeps one change from hiding another. NAN is among them because it
    // compares false with everything, so testing for gamma <= 0 would let it through.
    for (const auto &row : rows) {
        vn_FilmJob job;
        row.change(job);
        EXPECT_EQ(row.fault, vn_filmFault(job));
    }
}

// ---- A disk recorder on the network

class NetworkRecorders : public VideoDevices
{
  protected:
    void SetUp() override
    {
        VideoDevices::SetUp();
        // The first line is a comment and must be skipped; the recorder's name is "deck".
        writeFile("Abekas.rsrc", "# HOSTNAME old\nHOSTNAME deck\n");
        std::filesystem::create_directory(path("deck"));
        // Stands in for the real rcp, with the folder "deck" as the recorder's disk. It notes the
        // number of its arguments, then copies towards the recorder if the second one starts with
        // "deck:", otherwise back from it. "exec" ends the script with the result of cp, so a
        // failed copy is a failed rcp.
        writeFile("rcp", "#!/bin/sh\n"
                         "echo \"$#\" >> " +
                             path("count") +
                             "\n"
                             "case $2 in deck:*) exec cp \"$1\" " +
                             path("deck") +
                             "/\"${2#deck:}\";; esac\n"
                             "exec cp " +
                             path("deck") + "/\"${1#deck:}\" \"$2\"\n");
        std::filesystem::permissions(path("rcp"), std::filesystem::perms::owner_all);
        search = getenv("PATH");
        // The test folder comes first so that this rcp is found before an installed one. The rest
        // of the path stays, as the script needs cp.
        setenv("PATH", (folder.string() + ":" + search).c_str(), 1);
    }
    void TearDown() override
    {
        setenv("PATH", search.c_str(), 1);
        VideoDevices::TearDown();
    }
    std::string frames() const
    {
        // A set sorts the names, since a directory is listed in no particular order.
        std::set<std::string> names;
        for (const auto &entry : std::filesystem::directory_iterator(path("deck")))
            names.insert(entry.path().stem());
        std::string text;
        for (const std::string &name : names)
            text += name + " ";
        return text;
    }

    std::string search;
};

TEST_F(NetworkRecorders, KeepASequenceAndGiveItBack)
{
    using enum dialogs::record_to_abekas::Item; // the other dialog has the same items
    // shot.3 is left out on purpose. shot.2 is the bright one, by which the pictures are told
    // apart later.
    for (const char *name : {"shot.1", "shot.2", "shot.4"})
        writePicture(name, std::string(720, name[5] == '2' ? 'z' : 'n'), std::string(720, 'a'));
    user.dialogs = {{user.typed(NAME, path("shot.1")),
                     {SEQUENCE},
                     user.typed(LAST, "4"),
                     user.typed(REPEAT, "2"),
                     user.typed(PLACE, "100"),
                     {ACCEPT}}};
    vn_dialogRecordAbekas();
    // Each picture takes two places from 100 on: shot.1 has 100 and 101, shot.2 has 102 and 103.
    // The missing shot.3 leaves 104 and 105 free, so that shot.4 keeps 106 and 107.
    EXPECT_EQ("0100 0101 0102 0103 0106 0107 ", frames()) << "without the third one, which isn't there";
    // Six frames were copied, each by a call with exactly two arguments.
    EXPECT_EQ("2\n2\n2\n2\n2\n2\n", bytesOf(path("count")));

    user.dialogs = {{user.typed(NAME, path("back")),
                     {SEQUENCE},
                     user.typed(FIRST, "1"),
                     user.typed(LAST, "5"),
                     user.typed(STEP, "2"),
                     user.typed(PLACE, "101"),
                     {ACCEPT}}};
    vn_dialogGrabAbekas();
    // The pictures come from 101, 103 and 105. The first holds shot.1, the second shot.2, and
    // nothing was recorded at the third.
    EXPECT_NEAR(130, brightness("back.1"), 1);
    EXPECT_NEAR(250, brightness("back.3"), 1);
    EXPECT_EQ(-1, brightness("back.5")) << "never the frame before in place of a missing one";

    user.dialogs = {
        {user.typed(NAME, "shot.2"), {SINGLE}, {LONG_NUMBERS}, {MATTE}, user.typed(PLACE, "7"), {ACCEPT}}};
    vn_dialogRecordAbekas();
    // Long numbers have eight digits and sort before the frames from above, as "00" comes before
    // "01".
    EXPECT_TRUE(frames().starts_with("00000007 00000008 ")) << frames();
}

TEST_F(NetworkRecorders, FailuresAreReportedAndHostNamesAreNotTakenForOptions)
{
    writePicture("shot", "ab");
    vn_RecorderJob job;
    job.name = "shot";
    VN_standaloneRenderer = 1;
    // A name that starts with a dash would be read as an option, and the others would be split,
    // run by a shell or taken for a path. They must be refused before rcp is called, so its count
    // file doesn't even exist.
    for (const char *host : {"-oProxyCommand=touch it", "a b", "/tmp/x", "", "$(touch it)"}) {
        job.host = host;
        EXPECT_FALSE(vn_recordPictures(job, *vn_networkRecorder(job))) << host;
    }
    EXPECT_EQ("", bytesOf(path("count")));
    EXPECT_EQ("This can't be the name of a host", said());

    job.host = "deck";
    // The copy itself succeeds here, but the frame is too short. The existing picture may be
    // replaced only after the frame has been checked.
    writeFile("deck/0001.yuv", "no whole frame");
    EXPECT_FALSE(vn_grabPictures(job, *vn_networkRecorder(job)));
    EXPECT_EQ("a", GreyPicture::rowsOf("shot").substr(0, 1)) << "what was there stays";
    // Without the folder, cp fails inside the script, and the job has to pass this on.
    std::filesystem::remove_all(path("deck"));
    EXPECT_FALSE(vn_recordPictures(job, *vn_networkRecorder(job)));

    job.isSequence = true;
    job.step = 0;
    EXPECT_FALSE(vn_recordPictures(job, *vn_networkRecorder(job)));
    writeFile("Abekas.rsrc", "# HOSTNAME deck\n");
    vn_dialogRecordAbekas(); // opens no dialog, as it would be useless
    EXPECT_EQ("Resource file Abekas.rsrc names no recorder: HOSTNAME and its name.", said());
}

// ---- A disk recorder that is attached as a disk

class VolumeRecorders : public VideoDevices
{
  protected:
    // A frame has 720 x 486 pixels of two bytes, 699840 bytes, which takes 1367 blocks of 512. The
    // window through which frames are read and written lies behind the space of 960 frames.
    static constexpr int64_t frameSize = 1367 * 512, window = 960 * frameSize;

    void SetUp() override
    {
        VideoDevices::SetUp();
        device.path = writeFile("volume", "");
        writeFile("scsidev", "scsi 1\n" + device.path + "\n");
        writeFile("tvstd", "lines\n525 NTSC\n");
        // Offset 0 takes commands, blocks of 512 bytes with a text that ends at the first zero.
        // Data written to the window belongs to the frame chosen by the last "goto"; other
        // commands leave that choice as it is.
        device.write = [this](const void *data, size_t size, int64_t offset) {
            const std::string bytes(static_cast<const char *>(data), size);
            if (offset == 0) {
                EXPECT_EQ(512u, size);
                commands.push_back(bytes.c_str());
                sscanf(bytes.c_str(), "goto %d", &currentFrame);
            } else {
                EXPECT_EQ(window, offset);
                EXPECT_EQ(frameSize, int64_t(size));
                frames[currentFrame] = bytes;
            }
            // A full disk still takes commands, but accepts just 5 bytes of a frame. Such a short
            // write has to count as a failure.
            return isFull && offset ? 5 : ssize_t(size);
        };
        device.read = [this](void *data, size_t size, int64_t offset) {
            // The status lies four frames behind the start of the window. Reads anywhere else are
            // an error.
            const bool isStatus = offset == window + 4 * frameSize;
            EXPECT_TRUE(isStatus || offset == window);
            const std::string &bytes = isStatus ? status : frames[currentFrame];
            // Spaces fill what the stored text or frame doesn't cover, so a frame that was never
            // written reads as spaces.
            memset(data, 0x20, size);
            memcpy(data, bytes.data(), std::min(size, bytes.size()));
            return ssize_t(size);
        };
    }

    DeviceCalls device;
    std::vector<std::string> commands;
    std::string status = "Last Frame #12 of disk";
    std::map<int, std::string> frames;
    int currentFrame = -1;
    bool isFull = false;
};

TEST_F(VolumeRecorders, KeepASequenceAndGiveItBack)
{
    writePicture("shot.1", std::string(720, 'n'));
    writePicture("shot.2", std::string(720, 'z'));
    vn_RecorderJob job;
    job.name = "shot";
    job.isSequence = true;
    job.last = 2;
    job.location = 9;
    job.repeat = 2;
    const auto recorder = vn_volumeRecorder(folder);
    ASSERT_TRUE(recorder) << VN_currentMsg;
    EXPECT_TRUE(commands.empty()) << "nothing is written before the user has said so";
    EXPECT_TRUE(vn_recordPictures(job, *recorder)) << VN_currentMsg;
    // "length" asks for the status first. Then each place gets its own "goto", also for the
    // repeated frames: 9 and 10 for shot.1, 11 and 12 for shot.2.
    EXPECT_EQ((std::vector<std::string>{"length", "goto 9", "goto 10", "goto 11", "goto 12"}), commands);
    // The length is given because the bytes contain zeros, at which the string would otherwise
    // end.
    EXPECT_EQ(std::string("\x7F\0\x7F\0", 4), frames[9].substr(0, 4)) << "beside the picture";

    job.name = "back";
    job.location = 10;
    EXPECT_TRUE(vn_grabPictures(job, *recorder)) << VN_currentMsg;
    EXPECT_NEAR(130, brightness("back.1"), 1);
    EXPECT_NEAR(250, brightness("back.2"), 1);
    job.location = 9;
    EXPECT_FALSE(vn_grabPictures(job, *recorder)) << "nobody has said that they may be replaced";
    EXPECT_NEAR(130, brightness("back.1"), 1);

    job.location = 12;
    EXPECT_FALSE(vn_grabPictures(job, *recorder)) << "12 is the last one";
    isFull = true;
    job.name = "shot";
    job.location = 1;
    EXPECT_FALSE(vn_recordPictures(job, *recorder));

    isFull = false;
    frames.clear();
    // The key is in the queue before the job starts, so the job must notice it before the first
    // frame and take it out of the queue.
    gl::qdevice(gl::ESCKEY);
    gl::qenter(gl::ESCKEY, 1);
    EXPECT_FALSE(vn_recordPictures(job, *recorder));
    EXPECT_TRUE(frames.empty()) << "the user has stopped it";
    EXPECT_FALSE(gl::qtest()) << "the key would also close the dialog";
}

TEST_F(VolumeRecorders, RefuseWhatTheyCantKeep)
{
    std::string rows;
    // 487 rows, one more than a frame has.
    for (int i = 0; i < 487; ++i)
        rows += i ? "|a" : "a";
    writePicture("high", rows);
    vn_RecorderJob job;
    job.name = "high";
    // Text without a number, filling its whole block, so a search for the end mustn't run past
    // what was read.
    status = std::string(512, 'x'); // without an end
    EXPECT_FALSE(vn_recordPictures(job, *vn_volumeRecorder(folder)));
    EXPECT_TRUE(frames.empty());

    writePicture("low", "a");
    job.name = "low";
    // The status still tells no last frame, so the limit is the space in front of the window: 960
    // is the last place, and 961 would lie beyond it.
    for (const int location : {960, 961}) {
        job.location = location;
        EXPECT_EQ(location == 960, vn_recordPictures(job, *vn_volumeRecorder(folder)));
    }

    job.name = "none";
    writeFile("tvstd", "lines\n819\n");
    EXPECT_EQ(nullptr, vn_volumeRecorder(folder));
    // The number of lines is valid again, so that the device, which can't be opened, is the reason
    // for this failure.
    writeFile("tvstd", "lines\n625\n");
    writeFile("scsidev", "\n/no/such/device\n");
    EXPECT_EQ(nullptr, vn_volumeRecorder(folder));
}

// ---- Live video

class VideoBoards : public VideoDevices
{
  protected:
    // Buffers of 4096 bytes start at multiples of the usual page size, as mapping them requires.
    static constexpr unsigned width = 4, height = 2, bufferSize = 4096; // its buffers follow each other

    void SetUp() override
    {
        VideoDevices::SetUp();
        // This file is the memory of the board, with room for four buffers. film() writes into it
        // what the input then finds in its buffers.
        device.path = writeFile("board", std::string(4 * bufferSize, '\0'));
        device.control = [this](unsigned long request, void *data) { return answer(request, data); };
    }

    int answer(unsigned long request, void *data)
    {
        auto *buffer = static_cast<v4l2_buffer *>(data);
        switch (request) {
        case VIDIOC_G_FMT:
        case VIDIOC_S_FMT:
            // The board names its own format whatever it is asked for, as V4L2 drivers may. The
            // caller has to look at the answer, not at its request.
            static_cast<v4l2_format *>(data)->fmt.pix = {
                width, height, pixelFormat, V4L2_FIELD_NONE, lineBytes, lineBytes * height, 0, 0, 0, {},
                0,     0};
            return 0;
        case VIDIOC_QUERYBUF:
            buffer->length = bufferSize;
            buffer->m.offset = buffer->index * bufferSize;
            return 0;
        case VIDIOC_QBUF:
            // Buffers go round: queued ones wait here, film() fills the one at the front, and
            // VIDIOC_DQBUF hands it out until it is queued again.
            waiting.push_back(buffer->index);
            return 0;
        case VIDIOC_DQBUF:
            if (filled.empty())
                break;
            *buffer = {};
            buffer->type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
            buffer->memory = V4L2_MEMORY_MMAP;
            buffer->index = filled.front();
            buffer->bytesused = lineBytes * height;
            filled.pop_front();
            return 0;
        case VIDIOC_REQBUFS:
        case VIDIOC_STREAMON:
            return 0;
        default:
            break;
        }
        // Reached if no picture is ready. EAGAIN means "try later", while ENODEV means that the
        // board is gone and must be opened anew.
        errno = isGone ? ENODEV : EAGAIN;
        return -1;
    }

    // Sets the next picture: the upper row has one brightness, the lower one another.
    void film(uint8_t above, uint8_t below)
    {
        // Opened for reading as well, because writing alone would empty the file and with it the
        // other buffers.
        std::fstream file(device.path, std::ios::in | std::ios::out | std::ios::binary);
        file.seekp(waiting.front() * bufferSize);
        for (const uint8_t luma : {above, below}) {
            std::string row;
            for (unsigned x = 0; x < width; ++x)
                row += {char(luma), char(128)};
            // Four pixels take 8 bytes, with 128 as neutral colour. The rest up to lineBytes is
            // padding, which shows whether the reader goes by the line length or by the width.
            row.resize(lineBytes);
            file << row;
        }
        // Needs a waiting buffer, so an input must have been opened before film() is called.
        filled.push_back(waiting.front());
        waiting.pop_front();
    }

    DeviceCalls device;
    unsigned pixelFormat = V4L2_PIX_FMT_YUYV, lineBytes = 12;
    std::deque<unsigned> waiting, filled;
    bool isGone = false;
};

TEST_F(VideoBoards, GiveTheirNewestPicture)
{
    irix::VideoInput input;
    ASSERT_TRUE(input.open(device.path.c_str()));
    std::vector<uint32_t> pixels;
    EXPECT_FALSE(input.take(&pixels)) << "none yet";
    // Two pictures per round, of which the newer one with the white row must win. Three rounds
    // fill six buffers where there are four, so this works only if skipped ones are given back
    // too.
    for (int i = 0; i < 3; ++i) {
        film(16, 16);
        film(235, 16);
        EXPECT_TRUE(input.take(&pixels));
        // In video, 16 is black and 235 is white; they have to be stretched to 0 and 255.
        const uint32_t white = 0xFFFFFFFF, black = 0xFF000000;
        EXPECT_EQ((std::vector{white, white, white, white, black, black, black, black}), pixels);
        EXPECT_EQ(4u, waiting.size()) << "all buffers are the board's again";
    }

    pixelFormat = V4L2_PIX_FMT_MJPEG;
    EXPECT_FALSE(input.open(device.path.c_str()));
    pixelFormat = V4L2_PIX_FMT_YUYV;
    lineBytes = 5000; // more than its buffers hold
    // Opening again queues the buffers anew, so the old entries would count twice.
    waiting.clear();
    ASSERT_TRUE(input.open(device.path.c_str()));
    // Two lines of 5000 bytes claim 10000 in a buffer of 4096. Such a picture must be refused, not
    // read beyond the buffer.
    film(16, 16);
    EXPECT_FALSE(input.take(&pixels));
}

// The board must be used as long as a texture needs it.
TEST_F(VideoBoards, ShowTheirPictureInViews)
{
    setenv("VN_VIDEO", device.path.c_str(), 1);
    VN_GraphicProps props = {};
    props.texture.active = 1;
    __VN_LclMap texture = VN_defaultMap;
    const int index = add(VN_CHAP_TEXTURES2D, "screen", &texture);
    vn_siriusRefresh(dict, &props);
    EXPECT_TRUE(waiting.empty()) << "no texture is marked for it";

    // Marks the texture for live video. The change reaches the dictionary without another add().
    texture.glFlagB = 1;
    vn_siriusRefresh(dict, &props);
    EXPECT_EQ(4u, waiting.size());
    EXPECT_EQ(0, props.texture.video) << "there is no picture yet";
    film(235, 235);
    // The second refresh finds no new picture and has to keep the one it has.
    for (int i = 0; i < 2; ++i) {
        vn_siriusRefresh(dict, &props);
        EXPECT_EQ(1, props.texture.video);
    }
    EXPECT_TRUE(vn_elemIsSirius(dict, index));

    // The board is unplugged and comes back.
    isGone = true;
    vn_siriusRefresh(dict, &props);
    EXPECT_EQ(0, props.texture.video);
    isGone = false;
    // Forgets the buffers of the lost connection; the refresh below opens the board again and
    // queues them before film() needs one.
    waiting.clear();
    vn_siriusRefresh(dict, &props);
    film(235, 235);
    vn_siriusRefresh(dict, &props);
    EXPECT_EQ(1, props.texture.video);

    texture.glFlagB = 0;
    vn_siriusRefresh(dict, &props);
    EXPECT_EQ(0, props.texture.video);
    unsetenv("VN_VIDEO");
}

// The first row of a video picture is the top one.
TEST_F(VideoBoards, StandUprightInViews)
{
    float matrix[4][4];
    vn_siriusSetMatrix();
    gl::mmode(gl::MTEXTURE);
    gl::getmatrix(matrix);
    gl::mmode(gl::MVIEWING);
    // Together these map y to 1 - y, so 0 becomes 1 and 0.25 becomes 0.75: the picture is turned
    // over within its own range.
    EXPECT_EQ(-1, matrix[1][1]);
    EXPECT_EQ(1, matrix[3][1]);
    vn_siriusResetMatrix(/*texture=*/1);
}
