/*
 * Feeds tablet packets through a pseudo terminal and checks the button and position entries they
 * leave in the GL event queue. The test holds one end of the line, and begin() writes a
 * Tablet.rsrc whose PORT names the other end, which VN_tabletInit then opens. After that, send()
 * plays the tablet: it writes raw bytes, has VN_tabletGetData decode them and returns the queue as
 * text. Each test runs in a temporary working directory of its own, because Tablet.rsrc is looked
 * up there.
 */
#include "editor/devices/tablet.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <array>
#include <filesystem>
#include <fstream>

#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "core/system/temporary_value.h"
#include "editor/ui/event.h"
#include "platform/gl/gl_test.h"

// A tablet at the other end of a terminal line
class TabletTest : public testing::Test
{
  protected:
    void SetUp() override
    {
        gl::resetAll();
        gl::winopen("main");
        for (const int device : {gl::LEFTMOUSE, gl::MIDDLEMOUSE, gl::RIGHTMOUSE})
            gl::qdevice(device);
        VN_xmaxscreen = 1279;
        VN_ymaxscreen = 1023;
        // Without O_NONBLOCK, reading the commands sent to the tablet would hang if none came. The
        // other end can be opened by name only after grantpt() and unlockpt().
        tablet = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK);
        ASSERT_EQ(0, grantpt(tablet));
        ASSERT_EQ(0, unlockpt(tablet));
        former = std::filesystem::current_path();
        std::string name = std::filesystem::temp_directory_path() / "tabletXXXXXX";
        std::filesystem::current_path(mkdtemp(name.data()));
    }
    void TearDown() override
    {
        // The order matters: the folder can be removed only when it is empty and, to be portable,
        // no longer the current one.
        VN_tabletClose();
        close(tablet);
        std::filesystem::remove("Tablet.rsrc");
        const std::filesystem::path folder = std::filesystem::current_path();
        std::filesystem::current_path(former);
        std::filesystem::remove(folder);
        gl::resetAll();
    }

    bool begin(const std::string &settings) const
    {
        // The temporary stream closes the file at the end of this statement, so the settings are
        // complete before they are read.
        std::ofstream("Tablet.rsrc") << "# test\nPORT " << ptsname(tablet) << "\n" << settings;
        return VN_tabletInit();
    }

    // Sends bytes as the tablet and returns the resulting entries of the event queue: "103 1|270 x|271 y|".
    std::string send(std::vector<uint8_t> bytes) const
    {
        EXPECT_EQ(ssize_t(bytes.size()), write(tablet, bytes.data(), bytes.size()));
        int arrived = 0;
        // Decoding too early could find just a part of the bytes, so this waits until the line
        // holds at least as many as were written.
        while (ioctl(VN_tabletActive, FIONREAD, &arrived) == 0 && arrived < int(bytes.size()))
            usleep(500); // the line needs some time
        VN_tabletGetData();
        std::string entries;
        // Reading an empty queue would block, hence the test before each read. Entries about the
        // window are left out.
        while (gl::qtest()) {
            short value;
            const int device = gl::qread(&value);
            if (device != gl::INPUTCHANGE && device != gl::REDRAW)
                entries += std::to_string(device) + " " + std::to_string(value) + "|";
        }
        return entries;
    }

    int tablet = -1;
    std::filesystem::path former;
};

TEST_F(TabletTest, ThePenPressesWhereItIs)
{
    ASSERT_EQ(1, begin("NAME WACOMIV\nMODEL SD-420\nMODE WACOMII\n"));
    char commands[80] = "";
    EXPECT_GT(read(tablet, commands, sizeof commands - 1), 0);
    EXPECT_EQ(0, std::string(commands).find("PH0"));

    // x and y are 15240, below the lower edge of the screen. The last byte is the pressure of the pen.
    const std::vector<uint8_t> light = {0x90, 0x77, 0x08, 0x00, 0x77, 0x08, 9},
                               firm = {0x90, 0x77, 0x08, 0x00, 0x77, 0x08, 10};
    EXPECT_EQ("", send(light));
    EXPECT_EQ("103 1|270 1279|271 1023|", send(firm));
    EXPECT_EQ(gl::LEFTMOUSE, VN_tabletButton);
    EXPECT_EQ("", send({0x90, 0x77, 0x08, 0x00})) << "a packet that lost its end";
    // The packet before stopped after 4 of its 7 bytes. Two more don't complete it, and 0x90, with
    // its top bit set, starts a new one, whose light pressure of 9 releases the button.
    EXPECT_EQ("103 0|270 1279|271 1023|", send({0x01, 0x02, 0x90, 0x77, 0x08, 0x00, 0x77, 0x08, 9}));
    EXPECT_EQ(0, VN_tabletButton);
}

TEST_F(TabletTest, OthersHaveButtons)
{
    // One pixel takes 11904 / 1024 = 11.625 counts in both directions. Thus 0x7d, or 125 counts,
    // is pixel 10 and 0x41, or 65 counts, is pixel 5, with fractions dropped.
    ASSERT_EQ(1, begin("NAME HITACHI\nMODEL HDG-1217\nMODE HITACHI\nRESOLUTION 7\n"));
    // The height of the tablet, 297.6 / 0.025 = 11904 counts, covers that of the screen. The tablet is wider than the
    // screen.
    EXPECT_EQ("102 1|270 10|271 5|", send({0x84, 0x00, 0x7d, 0x00, 0x00, 0x41}));
    EXPECT_EQ("103 1|270 10|271 5|", send({0x88, 0x00, 0x7d, 0x00, 0x00, 0x41}));
    // The six bytes of one packet arrive in three calls, so the decoder must keep the unfinished
    // part between them and report nothing before the last byte.
    EXPECT_EQ("", send({0x80, 0x00}));
    EXPECT_EQ("", send({0x7d, 0x00, 0x00}));
    EXPECT_EQ("103 0|270 10|271 5|", send({0x41})) << "it came in pieces";
}

TEST_F(TabletTest, TheMouseTakesOverAgain)
{
    const auto buttons = [] { return std::array{VN_buttonLeft, VN_buttonMiddle, VN_buttonRight}; };
    VN_deviceUse = 1;
    deviceTablet();
    EXPECT_EQ((std::array<int, 3>{gl::BPAD1, gl::BPAD0, gl::BPAD3}), buttons());
    vn_deviceMouse();
    EXPECT_EQ((std::array<int, 3>{gl::LEFTMOUSE, gl::MIDDLEMOUSE, gl::RIGHTMOUSE}), buttons());
}

TEST_F(TabletTest, ItsSettingsMayLieInTheResourceDirectory)
{
    std::string resources = std::filesystem::current_path();
    // VN_resdir is given a pointer into this string, so the string is declared first and outlives
    // it.
    const TemporaryValue inResources(VN_resdir, resources.data());
    std::filesystem::create_directory("elsewhere");
    ASSERT_EQ(1, begin("NAME HITACHI\nMODEL HDG-1217\nMODE HITACHI\n"));
    VN_tabletClose();
    std::filesystem::current_path("elsewhere");
    EXPECT_EQ(1, VN_tabletInit());
    // The test returns to the first folder because TearDown removes the current one.
    std::filesystem::current_path(resources);
    std::filesystem::remove("elsewhere");
}

TEST_F(TabletTest, OneThatCannotBeUsedIsLeft)
{
    // This has to come first, as begin() creates the file.
    EXPECT_EQ(0, VN_tabletInit()) << "there is no file";
    EXPECT_EQ(0, begin("NAME WACOM\nMODEL XY-99\n"));
    EXPECT_EQ(0, begin("NAME HITACHI\nMODEL HDG-1217\nPORT /dev/nothing\n"));
    EXPECT_EQ(0, VN_tabletActive);
}
