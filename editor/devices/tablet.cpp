/*
 * Turns the bytes a graphics tablet sends over a serial port into screen positions and button
 * events in the GL queue. VN_tabletInit reads the settings, works out the active area, opens the
 * port and lets the tablet move the cursor. From then on, each VN_tabletGetData reads what has
 * arrived, decodes the whole packets and keeps an unfinished one for the next call. Both packet
 * formats end in report, which scales the position and queues changes of the button. All of this
 * shares one static Tablet, and VN_tabletClose gives the cursor back to the mouse.
 */
#include "editor/devices/tablet.h"

#include <errno.h>
#include <fcntl.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "core/system/errors.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/tokens.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"

// Also the file descriptor of the open port; 0 means that no tablet is in use.
int32_t VN_tabletActive = 0;
// The button held according to the last packet, or 0. Changes are found by comparing with it.
int32_t VN_tabletButton = 0;

namespace
{
// The order of both enums must match the name tables in readLine, as an index there is cast to the
// enum.
enum Kind { NO_TABLET, WACOM, HITACHI, OTHER };
enum Protocol { NO_PROTOCOL, WACOM_II, WACOM_IV, HITACHI_PROTOCOL, BITPAD };

struct Tablet {
    Kind kind = NO_TABLET;
    Protocol protocol = NO_PROTOCOL;
    std::string model, port;
    int number = 0; // of the model
    int pressure = 0, buttons = 4;
    float width = 0, height = 0;         // of tablets of kind OTHER
    float resolution = 0.025f;           // length of a count
    float areaWidth = 0, areaHeight = 0; // the area, in counts
    int x = 0, y = 0;                    // last reported position
    std::vector<uint8_t> begun;          // start of a packet whose rest hasn't arrived yet
};
Tablet tablet;

// ---- Settings

template <size_t Count>
int indexOf(const char *const (&names)[Count], const char *value, int former)
{
    // Starts at 1 because the empty name at 0 would match any value. Only the beginning is
    // compared, so text after a known name is ignored; an unknown name keeps the former setting.
    for (size_t i = 1; i < Count; ++i)
        if (strncmp(value, names[i], strlen(names[i])) == 0)
            return int(i);
    return former;
}

void readLine(const char *line)
{
    static constexpr const char *kinds[] = {"", "WACOM", "HITACHI", "UNKNOWN"};
    static constexpr const char *protocols[] = {"", "WACOMII", "WACOMIV", "HITACHI", "BITPAD1"};
    char word[80], value[80];
    // The width 79 leaves room for the terminating zero in the arrays of 80. Lines without two
    // words are skipped, and words after the second are ignored.
    if (line[0] == '#' || sscanf(line, "%79s %79s", word, value) != 2)
        return;

    const std::string keyword = word;
    if (keyword == "MODEL")
        tablet.model = value;
    else if (keyword == "PORT")
        tablet.port = value;
    else if (keyword == "NAME")
        tablet.kind = Kind(indexOf(kinds, value, tablet.kind));
    else if (keyword == "MODE")
        tablet.protocol = Protocol(indexOf(protocols, value, tablet.protocol));
    else if (keyword == "PRESSURE")
        tablet.pressure = atoi(value);
    else if (keyword == "BUTTON")
        tablet.buttons = atoi(value);
    else if (keyword == "UNKNOWN_X")
        tablet.width = vn_textToFloat(value);
    else if (keyword == "UNKNOWN_Y")
        tablet.height = vn_textToFloat(value);
    else if (keyword == "RESOLUTION")
        tablet.resolution = vn_textToFloat(value);
}

// Returns false if there is no such file.
bool readSettings()
{
    FILE *file = fopen("Tablet.rsrc", "re");
    if (!file && VN_resdir)
        file = fopen((std::string(VN_resdir) + "/Tablet.rsrc").c_str(), "re");
    if (!file)
        return false;
    // Resets only once a file is open. This also drops the start of a packet left from an earlier
    // use.
    tablet = {};
    for (char line[256]; fgets(line, sizeof line, file);)
        readLine(line);
    fclose(file);
    return true;
}

// ---- The active area

struct Area {
    int model;
    float width, height;
};
// These sizes and those of the other two Wacom tables are in counts already; the Hitachi ones are
// lengths that areaOf still divides by the resolution.
constexpr Area wacomSd[] = {
    {13, 59690, 44450},  {113, 44450, 31750}, {210, 31750, 23100}, {211, 31750, 23100}, {212, 31750, 23100},
    {310, 22860, 15240}, {311, 22860, 15240}, {312, 22860, 15240}, {320, 19050, 19050}, {321, 19050, 19050},
    {322, 19050, 19050}, {420, 15240, 15240}, {421, 15240, 15240}, {422, 15240, 15240}, {510, 4572, 3020}};
constexpr Area wacomSmall[] = {{608, 8192, 6144}, {1212, 15240, 15240}}, wacomFine[] = {{608, 10240, 7680}};
constexpr Area hitachi[] = {{812, 297.6f, 221.5f}, {1217, 432.4f, 297.6f}, {2222, 560, 560},
                            {2436, 915, 610},      {3648, 1220, 915},      {4460, 1530, 1120}};

// An unlisted number gives an area of zeros, which makes measure fail.
template <size_t Count>
Area find(const Area (&areas)[Count])
{
    const Area *area = std::ranges::find(areas, tablet.number, &Area::model);
    return area == std::end(areas) ? Area{} : *area;
}

int numberFrom(size_t letter)
{
    return tablet.model.size() > letter ? atoi(tablet.model.c_str() + letter) : 0;
}

// Returns the active area in counts; empty for unknown models.
Area areaOf()
{
    // A resolution of zero or less gives an empty area, and so a refusal, instead of a division by
    // zero.
    const float counts = tablet.resolution > 0 ? 1 / tablet.resolution : 0;
    if (tablet.kind == OTHER || tablet.model.starts_with("UNKNOWN"))
        return {0, tablet.width * counts, tablet.height * counts};
    if (tablet.kind == HITACHI) {
        const Area area = find(hitachi);
        return {area.model, area.width * counts, area.height * counts};
    }
    // For "UD-0608R" the number is 608 and the character at index 7 is R, so the area is 10240 by
    // 7680; without the R it is 8192 by 6144.
    return tablet.model.starts_with("SD")                      ? find(wacomSd)
           : tablet.model.size() > 7 && tablet.model[7] == 'R' ? find(wacomFine)
                                                               : find(wacomSmall);
}

// Scales the area so that the whole screen fits into it, whatever its present size is.
float countsOfPixel()
{
    // The tighter axis decides. An area of 15240 by 15240 on a screen of 1280 by 1024 gives about
    // 11.9 and 14.9, so 11.9 counts make a pixel on both axes and the tablet's upper part lies
    // beyond the screen.
    return std::min(tablet.areaWidth / float(VN_xmaxscreen), tablet.areaHeight / float(VN_ymaxscreen));
}

// Needs the settings to be read already. The number comes first, as both the resolution and the
// area depend on it. For Hitachi tablets the protocol can override the resolution from the file.
// Returns false if either side of the area is zero.
bool measure()
{
    const size_t letters = tablet.kind == HITACHI ? 4 : 3; // the number follows these letters of the name
    tablet.number = numberFrom(letters);
    if (tablet.kind == HITACHI && tablet.protocol == HITACHI_PROTOCOL)
        tablet.resolution = 0.025f;
    else if (tablet.kind == HITACHI && tablet.protocol == BITPAD && tablet.number < 2222)
        tablet.resolution = 0.1f;
    const Area area = areaOf();
    tablet.areaWidth = area.width;
    tablet.areaHeight = area.height;
    return countsOfPixel() > 0;
}

// ---- The port

bool setUp(int port)
{
    termios settings;
    if (tcgetattr(port, &settings) != 0)
        return false;
    // Without the local flags there is no line editing or echo, so bytes can be read as they
    // arrive instead of line by line.
    settings.c_oflag = settings.c_lflag = 0;
    settings.c_cc[VMIN] = 0;
    settings.c_cc[VTIME] = 1;
    const bool isBitpad = tablet.protocol == BITPAD;
    // Bitpad sends 7 data bits with even parity and two stop bits, the others 8 bits without
    // parity. With INPCK alone, a byte that fails the parity check is read as zero.
    settings.c_iflag = IGNBRK | (isBitpad ? INPCK : IGNPAR);
    settings.c_cflag = CREAD | (isBitpad ? CS7 | CSTOPB | PARENB : CS8 | HUPCL);
    cfsetispeed(&settings, B9600);
    cfsetospeed(&settings, B9600);
    return tcsetattr(port, TCSANOW, &settings) == 0;
}

// A failure is only a warning, so the start goes on without the command.
void send(int port, const std::string &command)
{
    if (write(port, command.data(), command.size()) < 0)
        vn_printMessage(VN_SEVERITY_WARNING, "The tablet takes no commands: %s", strerror(errno));
}

// ---- Packets

int bits(const uint8_t *bytes, std::initializer_list<int> indexes, int width)
{
    // Puts the low bits of the bytes together, highest part first, and masks off marker bits.
    // Bytes 1 and 5 with width 7 give 1 * 128 + 5 = 133.
    int value = 0;
    for (const int index : indexes)
        value = value << width | (bytes[index] & ((1 << width) - 1));
    return value;
}

// Maps a packet's button code to a GL button, according to model and number of buttons. Codes
// without a meaning, such as 3 on a large tablet, give 0 like no button.
int buttonOf(int code)
{
    const bool isLarge = tablet.kind == HITACHI && tablet.number >= 2222;
    constexpr int left = gl::LEFTMOUSE, middle = gl::MIDDLEMOUSE, right = gl::RIGHTMOUSE;
    if (isLarge && tablet.buttons == 4)
        return code == 1 || code == 4 ? middle : code == 2 ? left : code == 8 ? right : 0;
    if (isLarge)
        return code == 1 ? left : code == 2 ? middle : code == 4 ? right : 0;
    return code == 1 || code == 3 ? middle : code == 2 ? left : code == 4 ? right : 0;
}

// VN_tabletGetButtonUpEvent relies on this order: the button, then exactly two entries for the
// position.
void queue(int button, int state)
{
    gl::qenter(button, state);
    gl::qenter(gl::BPADX, tablet.x);
    gl::qenter(gl::BPADY, tablet.y);
}

void report(int x, int y, int button, bool always)
{
    // Counts beyond the screen's share of the area are held at its edge.
    x = std::min(int(float(x) / countsOfPixel()), int(VN_xmaxscreen));
    y = std::min(int(float(y) / countsOfPixel()), int(VN_ymaxscreen));
    if (always || x != tablet.x || y != tablet.y) {
        gl::setvaluator(gl::BPADX, x, 0, VN_xmaxscreen);
        gl::setvaluator(gl::BPADY, y, 0, VN_ymaxscreen);
        tablet.x = x;
        tablet.y = y;
    }
    // Comes after the position is stored, as queue sends that position along. A release carries
    // the former button, since the new one is 0; a button that stays down queues nothing.
    if (const int former = std::exchange(VN_tabletButton, button); former != button)
        queue(button ? button : former, button != 0);
}

// Decodes six bytes, and a seventh with the pressure of the pen.
void decode(const uint8_t *packet)
{
    // 2 + 7 + 7 bits make 16, enough for the largest area of 59690 counts.
    const int x = (packet[0] & 3) << 14 | bits(packet, {1, 2}, 7),
              y = (packet[3] & 3) << 14 | bits(packet, {4, 5}, 7);
    // Has to return before packet[6] is read below, as only Wacom packets have a seventh byte.
    if (tablet.kind != WACOM) {
        const int code = packet[0] >> 2 & 15;
        return report(x, y, buttonOf(code), code != 0);
    }

    constexpr int firm = 10;
    // For example, 0x05 is 5 and 0x45 is 5 - 64 = -59.
    const int level = (packet[6] & 0x3f) - (packet[6] & 0x40 ? 64 : 0); // 7 bits with their sign
    const bool isPen = packet[0] & 0x10 || tablet.protocol == WACOM_IV;
    if (isPen) {
        // WACOM_IV levels are halved before the comparison, so a press there begins at level 20
        // instead of 10. Lighter contact still reports the position, but no button.
        const int value = tablet.protocol == WACOM_IV ? level / 2 : level;
        return report(x, y, value >= firm ? gl::LEFTMOUSE : 0, value != 0);
    }
    int code = packet[6] & 0x1f;
    // After the exchange, buttonOf makes code 1 the left button, 2 the middle and 3 the right.
    if (packet[0] & 0x20) // the cursor has its buttons in another order
        code = code == 1 ? 2 : code == 2 ? 1 : code == 3 ? 4 : code;
    report(x, y, buttonOf(code), code != 0);
}

// Decides both the packet length in decodeAll and the layout in decodeBitpad, which have to agree.
bool isLongBitpad()
{
    return tablet.kind == HITACHI && tablet.number >= 2222;
}

void decodeBitpad(const uint8_t *packet)
{
    // The low six bits of a coordinate come first, so the indexes run backwards: 5 in byte 1 and 3
    // in byte 2 give 3 * 64 + 5 = 197.
    const int code = packet[0] >> 2 & 15;
    if (isLongBitpad())
        report(bits(packet, {3, 2, 1}, 6), bits(packet, {6, 5, 4}, 6), buttonOf(code), code != 0);
    else
        report(bits(packet, {2, 1}, 6), bits(packet, {4, 3}, 6), buttonOf(code), code != 0);
}

// Returns how many bytes were decoded, since packets often arrive in parts on the slow line. Only the first byte of a
// packet has a certain bit set, so packets with lost bytes are recognised.
int decodeAll(const uint8_t *bytes, int count)
{
    const bool isBitpad = tablet.protocol == BITPAD;
    if (!isBitpad && tablet.kind == OTHER)
        return count;
    const int length = isBitpad ? (isLongBitpad() ? 7 : 5) : tablet.kind == WACOM ? 7 : 6;
    const auto isFirst = [=](uint8_t byte) { return (byte & (isBitpad ? 0x40 : 0x80)) != 0; };
    int consumed = 0;
    while (consumed < count) {
        // Looks for the next first byte within the length of one packet. If a packet of 7 is cut
        // short and another begins at offset 4, those 4 bytes are skipped and decoding resumes
        // there. The search starts one byte on, so each round advances.
        const uint8_t *packet = bytes + consumed, *end = std::min(packet + length, bytes + count);
        const uint8_t *next = std::find_if(packet + 1, end, isFirst);
        // Tested before the case of a partial packet, as a whole packet at the end of the buffer
        // also has next at bytes + count.
        if (isFirst(*packet) && next == packet + length)
            isBitpad ? decodeBitpad(packet) : decode(packet);
        else if (isFirst(*packet) && next == bytes + count)
            break;
        consumed = int(next - bytes);
    }
    return consumed;
}
} // namespace

static void attachPointer(int x, int y)
{
    gl::attachcursor(x, y);
    VN_coordx = x;
    VN_coordy = y;
}

// Returns 1 once the tablet moves the cursor, otherwise 0. Missing settings or no tablet named in
// them are no error and print nothing.
int VN_tabletInit()
{
    if (!readSettings() || tablet.kind == NO_TABLET)
        return 0;
    const auto refuse = [](const char *why) {
        vn_printMessage(VN_SEVERITY_ERROR, "The tablet can't be used: %s", why);
        return 0;
    };
    if (!measure())
        return refuse("its model isn't known");
    // O_NOCTTY keeps the port from becoming the controlling terminal, and O_NONBLOCK keeps reads
    // from holding up the program when nothing has arrived.
    const int port = open(tablet.port.c_str(), O_RDWR | O_NONBLOCK | O_NOCTTY | O_CLOEXEC);
    if (port < 0)
        return refuse(strerror(errno));
    if (!setUp(port)) {
        // Saved because close can change errno.
        const int reason = errno;
        close(port);
        return refuse(strerror(reason));
    }
    // Sent only after setUp, so that the commands go out at the right speed and format.
    if (tablet.kind == WACOM)
        for (const std::string &command : {"PH" + std::to_string(tablet.pressure) + "\n",
                                           std::string("OC0\n"), std::string("IN001\nIT06\nSR\n")})
            send(port, command);
    VN_tabletActive = port;
    attachPointer(gl::BPADX, gl::BPADY);
    return 1;
}

// May be called again without effect, as the descriptor is cleared while closing.
void VN_tabletClose()
{
    if (!VN_tabletActive)
        return;
    close(std::exchange(VN_tabletActive, 0));
    VN_tabletButton = 0;
    attachPointer(gl::MOUSEX, gl::MOUSEY);
}

void VN_tabletGetData()
{
    uint8_t bytes[128];
    const size_t begun = tablet.begun.size();
    // The kept bytes go in front of the new ones, so a split packet is whole again. They are fewer
    // than one packet, at most 6, so most of the buffer stays free.
    std::ranges::copy(tablet.begun, bytes);
    const ssize_t received = VN_tabletActive ? read(VN_tabletActive, bytes + begun, sizeof bytes - begun) : 0;
    // Also covers a read that finds no data; the kept bytes then wait for the next call.
    if (received <= 0)
        return;
    const int count = int(begun) + int(received);
    tablet.begun.assign(bytes + decodeAll(bytes, count), bytes + count);
}

// In the queue, the entry of a button is followed by two with the position.
void VN_tabletGetButtonUpEvent()
{
    // Fetches first, so that a release that has just arrived is in the queue. The test of the
    // queue comes before reading, as qread would wait on an empty one.
    VN_tabletGetData();
    if (!VN_tabletActive || !gl::qtest())
        return;
    short value;
    const int device = gl::qread(&value);
    // Works because GL numbers the right, middle and left button consecutively, in this order.
    const bool isButton = device >= gl::RIGHTMOUSE && device <= gl::LEFTMOUSE;
    if (isButton && !VN_tabletButton) {
        gl::qread(&value);
        gl::qread(&value);
    }
}
