/*
 * Turns requests for tables, calibration, film transport and pictures into SCSI commands, whose
 * numbers go out with the highest byte first. What is sent passes through setUp() or write(),
 * which put the length of the data into the command; ask() is the way back and reads a page of
 * settings. They share one device, so open() has to succeed before the other calls. For a picture,
 * beginPicture() describes raster and area, then sendColour() follows once for each colour, with
 * isLast set at the end.
 */
#include "editor/devices/video_device/film_recorder.h"

#include <errno.h>
#include <stdio.h>
#include <string.h>

#include <array>

#include "core/system/errors.h"
#include "core/system/status.h"

// ---- Bytes

static void append(std::vector<uint8_t> *bytes, int64_t value, int count)
{
    // The first shift reaches the highest of the wanted bytes and the last is 0, so 1536 in 3
    // bytes becomes 00 06 00. Negative numbers go out in two's complement: -1 in 4 bytes is FF FF
    // FF FF.
    for (int shift = 8 * (count - 1); shift >= 0; shift -= 8)
        bytes->push_back(uint8_t(value >> shift));
}

// The reverse of append(). The caller has to keep the place within the bytes, as subspan() doesn't
// check it.
static int numberAt(std::span<const uint8_t> bytes, size_t from, size_t count)
{
    uint32_t value = 0;
    // The bytes 01 2C give 1 * 256 + 44 = 300.
    for (const uint8_t byte : bytes.subspan(from, count))
        value = value << 8 | byte;
    return int(value);
}

// ---- Commands

// The first byte of a command
enum : uint8_t { SET_UP = 0x04, RECEIVE_SETTINGS = 0x1C, CHOOSE_SETTINGS = 0x1D, WRITE = 0x2A };

// Kinds of settings
enum : uint8_t { PAGE_GENERAL = 0x10, PAGE_CALIBRATION = 0x60, PAGE_TABLE = 0x70 };

bool FilmRecorder::open(const char *path)
{
    vn_printMessage(VN_SEVERITY_STATUS, "Open the SCSI bus...");
    if (!device.open(path)) {
        vn_printMessage(VN_SEVERITY_ERROR, "Can't open %s: %s", path, strerror(errno));
        return false;
    }
    // Tested before this class sends a command, because 0x2A writes on disks too and would
    // overwrite their data.
    if (device.keepsData()) {
        vn_printMessage(VN_SEVERITY_ERROR, "%s is a disk or a tape, not the film recorder", path);
        return false;
    }
    return true;
}

bool FilmRecorder::setUp(const std::vector<uint8_t> &block)
{
    // Six bytes, with the length of the block in the middle: the two bytes of calibrate() are
    // announced by 04 00 00 00 02 00.
    std::vector<uint8_t> command = {SET_UP, 0};
    append(&command, int64_t(block.size()), 3);
    command.push_back(0);
    return device.send(command, block);
}

bool FilmRecorder::write(std::span<const uint8_t> data, bool moreFollows)
{
    // Ten bytes, with the length in four of them and the flag at the end: 300 bytes with more to
    // follow give 2A 00 00 00 00 00 00 01 2C 01.
    std::vector<uint8_t> command = {WRITE, 0, 0, 0, 0};
    append(&command, int64_t(data.size()), 4);
    command.push_back(moreFollows);
    return device.send(command, data);
}

bool FilmRecorder::selectTable(int table)
{
    // The default table is chosen by a form without a number. The others need their number in two
    // bytes, so TABLE_EK100 becomes 70 01 00 40.
    if (table == TABLE_DEFAULT)
        return setUp({PAGE_TABLE, 0});
    std::vector<uint8_t> block = {PAGE_TABLE, 1};
    append(&block, table, 2);
    return setUp(block);
}

bool FilmRecorder::sendTable(std::span<const uint8_t> table)
{
    std::vector<uint8_t> block = {PAGE_TABLE, 2};
    block.insert(block.end(), table.begin(), table.end());
    // The size is compared first, so a table of another size is refused before anything is sent.
    return table.size() == tableSize && setUp(block);
}

bool FilmRecorder::sendCalibration(std::span<const int> sets)
{
    std::vector<uint8_t> block = {PAGE_CALIBRATION, 2};
    // A set takes four bytes, of which the cast leaves only the last one in use: 3 becomes 00 00
    // 00 03.
    for (const int set : sets)
        append(&block, uint8_t(set), 4);
    return setUp(block);
}

bool FilmRecorder::calibrate()
{
    return setUp({PAGE_CALIBRATION, 0});
}

bool FilmRecorder::moveFilm(int frames)
{
    constexpr uint8_t FORWARD = 5, BACK = 6;
    // The direction is a code of its own, so the count goes out without a sign: -3 frames give 10
    // 06 00 03.
    std::vector<uint8_t> block = {0x10, frames < 0 ? BACK : FORWARD};
    append(&block, abs(frames), 2);
    return write(block, /*moreFollows=*/false);
}

bool FilmRecorder::beginPicture(int raster, const Area &area)
{
    std::vector<uint8_t> block = {0x10, 1};
    append(&block, raster, 4);
    block.insert(block.end(), {0x20, 1});
    // The recorder gets width before top, which isn't the order of the fields in Area.
    for (const int value : {area.left, area.width, area.top, area.height})
        append(&block, value, 4);
    block.insert(block.end(), {0x30, 1, 0x40, 3, 1, 2, 3, 0x50, 0}); // 8-bit colours, one after the other
    return setUp(block);
}

bool FilmRecorder::sendColour(std::span<const uint8_t> bytes, bool isLast)
{
    // The flag is turned round: a colour that isn't the last announces that more follows.
    return write(bytes, !isLast);
}

// ---- Settings of the recorder

bool FilmRecorder::ask(uint8_t page, std::span<uint8_t> answer)
{
    const auto command = [](uint8_t code, size_t size) {
        return std::array<uint8_t, 6>{code, 0, 0, uint8_t(size >> 8), uint8_t(size), 0};
    };
    // The page is chosen first, and its settings are fetched only if that succeeded. For the 70
    // bytes of the general page, the second command is 1C 00 00 00 46 00.
    return device.send(command(CHOOSE_SETTINGS, /*size=*/1), std::array<uint8_t, 1>{page}) &&
           device.receive(command(RECEIVE_SETTINGS, answer.size()), answer);
}

static std::string line(const char *name, int value, const char *unit = "")
{
    char text[80];
    snprintf(text, sizeof text, "\t%-13s: %d%s\n", name, value, unit);
    return text;
}

std::string FilmRecorder::settings()
{
    std::array<uint8_t, 16> sets;
    std::array<uint8_t, 70> general;
    // Both pages are read before any text is made, so the result is either complete or empty.
    if (!ask(PAGE_CALIBRATION, sets) || !ask(PAGE_GENERAL, general))
        return "";

    static constexpr const char *colours[] = {"red calset", "green calset", "blue calset", "clear calset"};
    std::string text = "   -- Calsets --\n\n";
    for (size_t i = 0; i < 4; ++i)
        text += line(colours[i], numberAt(sets, 4 * i, 4));

    static constexpr const char *types[] = {"Reserved", "8 bit color pixels", "12 bit color pixels",
                                            "8 bit color run length", "12 bit color run length"};
    // Places of the numbers in the general page: "Scan Time" is in bytes 30 to 33. An entry has to
    // end within the 70 bytes of `general`.
    static constexpr struct {
        const char *name;
        uint8_t offset, bytes;
        const char *unit = "";
    } values[] = {{"Frame", 0, 2},
                  {"Resolution", 2, 4},
                  {"Down", 6, 4},
                  {"Top", 10, 4},
                  {"Across", 14, 4},
                  {"Left", 18, 4},
                  {"Comp table", 24, 2},
                  {"Delay", 26, 1, " millisec"},
                  {"Buffer size", 27, 1, " kBytes"},
                  {"Prefill size", 28, 1, " kBytes"},
                  {"Last Button", 29, 1},
                  {"Scan Time", 30, 4, " millisec"},
                  {"Replication", 34, 4},
                  {"Memory on buffer", 54, 4},
                  {"Memory ring buffer", 58, 4, " Bytes"},
                  {"Amount to prefill", 62, 4},
                  {"Amount of prefill", 66, 2}};
    text += "\n   -- General --\n\n";
    for (const auto &value : values)
        text += line(value.name, numberAt(general, value.offset, value.bytes), value.unit);
    // Bytes 22 and 23 are codes and not amounts, so they are shown as words. A type of 5 or more
    // has no name in the list and becomes "Unknown".
    const size_t type = general[22];
    text += std::string("\tData type    : ") + (type < std::size(types) ? types[type] : "Unknown") + "\n";
    text += std::string("\tOrientation  : ") + (general[23] ? "Reserved" : "Normal") + "\n";
    return text;
}
