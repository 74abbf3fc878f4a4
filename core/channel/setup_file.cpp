// Channel setup files: words between blanks, each line begins with a keyword, "#" begins a comment.

#include <math.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <string_view>

#include "core/anim/expression_parse.h"
#include "core/anim/fcurve.h"
#include "core/channel/chn_take.h"
#include "core/channel/setup.h"
#include "core/system/errors.h"
#include "core/system/fileheader.h"
#include "core/system/new_file.h"
#include "core/system/plain_numbers.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/tokens.h"

// The reader finds fields by counting words, so an empty field would shift those behind it. These
// words hold its place, and readMachine turns them back into empty strings.
static constexpr char defaultFolder[] = "DEFAULT_DRIVER_LOCATION", emptyText[] = "DRIVER_EMPTY_STRING";
static constexpr float defaultFrequency = 10;
// writeDriver uses the run mode as index here, so the order must follow the values of the run mode
// enum.
static constexpr const char *runModes[] = {"SYNCED", "FREE", "FREQUENCY"};

// ---- Writing

static const char *onOff(bool on)
{
    return on ? "ON" : "OFF";
}

// A blank inside a field would split it into two words for the reader, so the text is cut there:
// "/usr/take data" gives "/usr/take". Text without a visible character gives the placeholder.
static std::string firstWord(const std::string &text)
{
    const size_t start = text.find_first_not_of(" \t\n");
    // Without a blank behind the word, find_first_of returns npos. The count is then far too
    // large, and substr shortens it to the rest of the text.
    return start == text.npos ? emptyText : text.substr(start, text.find_first_of(" \t\n", start) - start);
}

static void writeTitle(FILE *file, const std::string &title)
{
    fprintf(file, "\n#\n# %s\n#\n", title.c_str());
}

// The lines come in the order in which readDriver calls readMachine, readRunMode and
// readParameters. These take words by position, so a comment line between DRIVER and RUNMODE would
// be read as fields.
static void writeDriver(FILE *file, const _vn_ChnDrv &driver, int index)
{
    fprintf(file, "\n# DRIVER %d CONFIG INFORMATION\n", index);
    fprintf(file, "DRIVER %s %s %d\n", onOff(driver.on), driver.name.c_str(), int(driver.dofs.size()));
    fprintf(file, "REMOTE %d %s \n", driver.remote, firstWord(driver.remoteHost).c_str());
    fprintf(file, "\t%s \n",
            driver.remoteDirectory.empty() ? defaultFolder : firstWord(driver.remoteDirectory).c_str());
    fprintf(file, "RUNMODE %s ", runModes[driver.runMode]);
    if (driver.frequency == defaultFrequency)
        fputs("DEFAULT\n", file);
    else
        fprintf(file, "%.4f\n", driver.frequency);
    // The stored parameters include their own _DATA and _END words and the final line break, as
    // readParameters returns them, so they go out unchanged.
    fputs(driver.parameters.empty() ? "_DATA\n_END\n" : driver.parameters.c_str(), file);
}

// Numbers run on across the drivers: after a driver with 2 channels, the next one starts at 2. The
// DRIVER lines must come first, because readChannel drops a line whose channel doesn't exist yet.
static void writeChannels(FILE *file, const _vn_Chns &setup)
{
    int channel = 0;
    for (const _vn_ChnDrv &driver : setup.drivers)
        for (const _vn_ChnDof &dof : driver.dofs)
            fprintf(file, "CHANNEL %d %g %g %g %g %s %c NO %s\n", channel++, dof.offset, dof.scale, dof.min,
                    dof.max, onOff(dof.on), "-IO"[dof.type], dof.name.c_str());
}

// A parsed formula is turned back into text from its tree. The stored text serves connections that
// have no formula.
static std::string textOf(const channel_item_strct &connection)
{
    const VN_Expression *expression = connection.formula.get();
    return expression ? connection.formula.text(expression->root) : connection.text;
}

static void writeSettings(FILE *file, const _vn_Chns &setup)
{
    const PlainNumbers plain;
    // The reader compares this version with its limits to know which fields to expect: 3.51 brings
    // TAKE_REC and the words REMOTE and RUNMODE. Change it together with those tests. The second
    // line starts with no keyword, so read() skips it.
    fprintf(file, "CHANNELS %6.2f\nVantor Brightwork Environment\n", 3.51);
    fputs("#\n# CHANNEL SETUP INFORMATION\n#\n", file);
    fprintf(file, "FAST_INPUT %s\nCAPTURE %s\nCONTROL %s\nTAKE_REC %s %s\nFRAMERATE %s\n",
            onOff(setup.fastInput), onOff(setup.capture), onOff(setup.control),
            firstWord(setup.takeDirectory).c_str(), firstWord(setup.takeName).c_str(),
            onOff(setup.showFrameRate));
    if (setup.tracesValues)
        fputs("DRIVER_DEBUG ON\n", file);

    writeTitle(file, "DRIVER SETUP INFORMATION (" + std::to_string(setup.drivers.size()) + " drivers)");
    for (size_t i = 0; i < setup.drivers.size(); ++i)
        writeDriver(file, setup.drivers[i], int(i));
    writeTitle(file,
               "CHANNELS INFORMATION (" + std::to_string(vn_chnCountChannels(setup)) + " channels used)");
    writeChannels(file, setup);

    writeTitle(file, "CHANNEL CONNECTIONS INFORMATION");
    for (const channel_item_strct &connection : setup.items)
        fprintf(file, "ITEM %s \"%s\"\n", connection.active ? "ON" : "FALSE", textOf(connection).c_str());
    writeTitle(file, "CHANNEL CALIBRATION INFORMATION");
    // Calibration lines carry no number or name: the third line belongs to the third ITEM. Both
    // loops must therefore run through the items in the same order, and this section must follow
    // the connections.
    fputs("CALIBRATE\n", file);
    for (const channel_item_strct &connection : setup.items)
        fprintf(file, "   %s %s %g %g %g\n", onOff(connection.active), onOff(connection.calibrated),
                connection.calibration[0], connection.calibration[1], connection.calibration[2]);
    writeTitle(file, "END OF CHANNEL SETUP FILE");
}

std::string vn_chnSetupText(const _vn_Chns &setup)
{
    char *text = nullptr;
    size_t size = 0;
    if (FILE *file = open_memstream(&text, &size)) {
        writeSettings(file, setup);
        // open_memstream brings text and size up to date on a flush or close, so the stream must
        // be closed before they are used.
        fclose(file);
    }
    // If the stream couldn't be opened, text is still null and size 0, which gives an empty
    // string. Otherwise the buffer is the caller's, hence the free below.
    const std::string written(text ? text : "", size);
    free(text);
    return written;
}

bool vn_chnWriteSetup(const char *path, const _vn_Chns &setup)
{
    NewFile target(path);
    if (target.file()) {
        // readFile takes this header off before the Reader sees the content, so it must come ahead
        // of the settings.
        VN_dbfileWriteAscHeader(target.file(), 3.7f, vn_fileTag("SCHN"));
        writeSettings(target.file(), setup);
    }
    // A file that couldn't be opened and one that keep() refuses end in the same warning and the
    // same false.
    if (target.file() && target.keep())
        return true;
    vn_printMessage(VN_SEVERITY_WARNING, "Can not open channel setup file '%s' for writing.", path);
    return false;
}

// ---- Reading

namespace
{
// The number of channels matters for files up to version 2, whose DRIVER lines have none:
// "polhemus3_driver" becomes "polhemus" with 3 channels.
struct RenamedDriver {
    const char *formerName, *name;
    int channels;
};
constexpr RenamedDriver renamed[] = {
    {"mouse_driver", "mouse", 2},       {"dials_driver", "dialbox", 8},
    {"sonic_driver", "sonic", 24},      {"space_driver", "spaceball", 12},
    {"polhemus_driver", "polhemus", 6}, {"polhemus3_driver", "polhemus", 3},
    {"polhemus_6", "polhemus", 6},      {"polhemus_24", "polhemus", 24},
    {"polhemus_48", "polhemus", 48},
};

// Words at which nextKeyword stops. read() doesn't look in this table, so a new section needs a
// branch there too.
constexpr std::string_view keywords[] = {
    "ON",         "OFF",      "SYNCED",  "FREE",      "FREQUENCY", "DRIVER",      "CHANNEL",
    "ITEM",       "REMOTE",   "RUNMODE", "FREERUN",   "CAPTURE",   "CONTROL",     "FRAMERATE",
    "FAST_INPUT", "TAKE_REC", "REFRESH", "TIMESTAMP", "CALIBRATE", "DRIVER_SYNC", "DRIVER_DEBUG"};

// Goes through the content once, from front to back. Call readStart first: it sets the version by
// which the section readers decide what fields to expect. Then call read() once, since it moves
// the setup out. The words are views into the content, which must outlive the reader.
class Reader
{
  public:
    Reader(std::string_view content, const char *name) : text(content), path(name) {}

    // False: the file is no channel setup
    bool readStart()
    {
        std::string_view first = word();
        while (first == "#") {
            readRestOfLine();
            first = word();
        }
        if (first != "CHANNELS") {
            warn("File '%s' has an invalid id for a channel setup file.");
            return false;
        }
        if (!number(&version))
            warn("Channel setup file '%s' has a bad version number.");
        // A number that can't be read leaves the version at 0, so the file is refused here after
        // the warning. A zero or negative version in the file is refused too.
        return version > 0;
    }

    _vn_Chns read()
    {
        // Section readers consume their own words and leave the position behind them. After a bad
        // section the loop goes on at the next unread word; if that is no keyword, the rest of its
        // line is dropped with it.
        for (std::string_view keyword; !(keyword = word()).empty();) {
            if (keyword == "DRIVER")
                readDriver();
            else if (keyword == "CHANNEL")
                readChannel();
            else if (keyword == "ITEM")
                readConnection();
            else if (keyword == "CALIBRATE")
                readCalibration();
            else if (keyword == "TAKE_REC" && version >= 3.51f)
                readTakes();
            else if (bool *state = switchOf(keyword))
                *state = readSwitch();
            else
                readRestOfLine();
        }
        setup.capture |= !setup.control; // never both off
        // A member isn't moved by a plain return, so without std::move the whole setup would be
        // copied.
        return std::move(setup);
    }

  private:
    // ---- Words; empty at the end of the file

    std::string_view word()
    {
        // At the end both searches give npos, which min turns into the text's size. The result is
        // then empty on this and all later calls, and that ends the loops. Otherwise the position
        // stays on the blank behind the word.
        const size_t start = std::min(text.find_first_not_of(" \t\r\n", position), text.size());
        position = std::min(text.find_first_of(" \t\r\n", start), text.size());
        return text.substr(start, position - start);
    }

    // Stops before the line break. If the last word ended its line, the result is empty and the
    // next line remains untouched.
    std::string_view readRestOfLine()
    {
        const size_t start = position;
        position = std::min(text.find('\n', start), text.size());
        return text.substr(start, position - start);
    }

    // A name may contain blanks, or be missing.
    std::string_view nameInLine()
    {
        const std::string_view rest = readRestOfLine();
        const size_t start = std::min(rest.find_first_not_of(" \t\r"), rest.size());
        // " left hand\r" has start 1 and its last visible character at 9, which gives the 9
        // characters "left hand". In a line of blanks npos + 1 becomes 0 and start is the size, so
        // substr returns nothing.
        return rest.substr(start, rest.find_last_not_of(" \t\r") + 1 - start);
    }

    // The whole word must be a finite number: "12x", "inf" and an empty word fail. On failure
    // *value stays as it was, and callers count on that to keep their defaults.
    static bool toNumber(std::string digits, float *value)
    {
        std::ranges::replace(digits, ',', '.'); // former versions wrote the decimal sign of the locale
        const char *end = digits.c_str();
        const float read = vn_textToFloat(digits.c_str(), &end);
        if (digits.empty() || *end || !std::isfinite(read))
            return false;
        *value = read;
        return true;
    }
    bool number(float *value) { return toNumber(std::string(word()), value); }

    // Reads by way of float, which holds whole numbers exactly up to 16777216. The limit of a
    // million stays below that and keeps the conversion to int in range. Fractions are cut off:
    // 2.9 gives 2.
    bool number(int *value)
    {
        float read = 0;
        if (!number(&read) || std::abs(read) > 1e6f)
            return false;
        *value = int(read);
        return true;
    }

    // Skips words up to the next one that is a known keyword.
    std::string_view nextKeyword()
    {
        std::string_view result = word();
        while (!result.empty() && std::ranges::find(keywords, result) == std::end(keywords))
            result = word();
        return result;
    }
    // OFF, a different keyword and the end of the text all count as off. Unknown words before the
    // switch are passed over.
    bool readSwitch() { return nextKeyword() == "ON"; }

    // Returns the address of the flag in the setup so that read() can set it directly; null means
    // the keyword is no switch.
    bool *switchOf(std::string_view keyword)
    {
        return keyword == "CAPTURE"        ? &setup.capture
               : keyword == "CONTROL"      ? &setup.control
               : keyword == "FRAMERATE"    ? &setup.showFrameRate
               : keyword == "FAST_INPUT"   ? &setup.fastInput
               : keyword == "DRIVER_DEBUG" ? &setup.tracesValues
                                           : nullptr;
    }

    // The format must contain exactly one %s, for the path.
    void warn(const char *format) const { vn_printMessage(VN_SEVERITY_WARNING, format, path); }

    // ---- Sections

    void readTakes()
    {
        setup.takeDirectory = word();
        setup.takeName = word();
        // The folder is built from the two names just read, so they must be set before. A folder
        // that can't be opened gives -1, which max turns into take 1.
        setup.takeNumber = std::max(1, vn_chnNextTake(vn_chnTakeFolder(setup), /*first=*/1));
        // If TAKE.0007 is the highest in the folder, the next take is 8 and the last 7. With next
        // take 1 there is no last one, which -1 stands for.
        setup.lastTake = setup.takeNumber > 1 ? setup.takeNumber - 1 : -1;
    }

    bool readMachine(_vn_ChnDrv *driver)
    {
        // Files before 3.5 have no machine fields, and the driver keeps its defaults. Version 3.5
        // has the fields without the word REMOTE, which is expected from 3.51 on.
        if (version < 3.5f)
            return true;
        if (version >= 3.51f && word() != "REMOTE") {
            warn("File '%s' has an invalid remote entry in file");
            return false;
        }
        int remote;
        if (!number(&remote))
            return false;
        // A number other than these two becomes local, so that no undefined value gets into the
        // enum.
        const bool isRemote = remote == VN_CHN_OTHER_MACHINE || remote == VN_CHN_BROADCAST;
        driver->remote = isRemote ? VN_ChnRemote(remote) : VN_CHN_LOCAL;
        const std::string_view host = word(), directory = word();
        driver->remoteHost = host == emptyText ? "" : host;
        driver->remoteDirectory = directory == emptyText || directory == defaultFolder ? "" : directory;
        // The directory is the last word here. If it is empty, the text ended too early, which
        // also covers a missing host.
        return !directory.empty();
    }

    bool readRunMode(_vn_ChnDrv *driver)
    {
        if (version < 3.51f)
            return true;
        const std::string_view keyword = word();
        if (keyword != "RUNMODE" && keyword != "FREERUN") {
            warn("File '%s' has an invalid freerun entry in file");
            return false;
        }
        // After FREERUN the mode is a switch: ON means running at a frequency. OFF, and whatever
        // else is found here, gives the synced mode.
        const std::string_view mode = nextKeyword();
        driver->runMode = mode == "FREE"                        ? VN_CHN_FREE
                          : mode == "FREQUENCY" || mode == "ON" ? VN_CHN_FREQUENCY
                                                                : VN_CHN_SYNCED;
        const std::string frequency(word());
        // Must be set before the conversion, which leaves it alone if the word is no number:
        // "DEFAULT" gives 10, "24.0000" gives 24.
        driver->frequency = defaultFrequency; // for "DEFAULT"
        toNumber(frequency, &driver->frequency);
        return !frequency.empty();
    }

    // The values of the driver's dialog
    std::string readParameters()
    {
        if (version <= 2.63f)
            return "";
        // The block is optional. If the next word doesn't open one, it is handed back; otherwise
        // read() would lose a keyword such as CHANNEL.
        const size_t before = position;
        const std::string_view first = word();
        if (first != "_DATA" && first != "_ANIMATION") {
            position = before;
            return "";
        }
        // The position is just behind the opening word, so going back by its length puts that word
        // into the result as well. The result also gets a line break, because the loop stops right
        // behind _END.
        const size_t start = position - first.size();
        while (position < text.size() && word() != "_END") {
        }
        return std::string(text.substr(start, position - start)) + "\n";
    }

    void readDriver()
    {
        _vn_ChnDrv driver;
        int channels = 0;
        // The DRIVER line grew with the versions: at first just the name, above 1 the switch
        // before it, above 2 the number of channels after it.
        if (version > 1)
            driver.on = word() == "ON";
        driver.name = word();
        // The calls read the file as they are evaluated, so their order is the order of the
        // fields. The count is checked before it is used as the size of the channel list.
        if (!vn_chnIsFileName(driver.name) || (version > 2 && !number(&channels)) || channels < 0 ||
            channels > vn_mostChannels || !readMachine(&driver) || !readRunMode(&driver))
            return warn("Bad format for DRIVER token in channel setup file '%s'.");
        driver.parameters = readParameters();

        if (version <= 2)
            channels = renameAndCountChannels(&driver.name);
        driver.dofs.resize(size_t(channels));
        // Default names, which hold until a CHANNEL line brings another one.
        for (int i = 0; i < channels; ++i)
            driver.dofs[size_t(i)].name = "DOF" + std::to_string(i);
        if (!vn_chnAddDriver(setup, std::move(driver)))
            warn("Too many channels in channel setup file '%s'.");
    }

    // Replaces an old name. Returns the number of channels, which old files don't contain
    static int renameAndCountChannels(std::string *name)
    {
        for (const RenamedDriver &row : renamed)
            if (*name == row.formerName) {
                vn_printMessage(VN_SEVERITY_WARNING, "Channel driver '%s' replaced by '%s'.", row.formerName,
                                row.name);
                *name = row.name;
                return row.channels;
            }
        // A present name can stand in several rows, and the first one counts: "polhemus" gives 6,
        // not 3, 24 or 48. A name that isn't in the table gives 0 channels.
        for (const RenamedDriver &row : renamed)
            if (*name == row.name)
                return row.channels;
        return 0;
    }

    void readChannel()
    {
        int channel;
        _vn_ChnDof read;
        if (!number(&channel) || !number(&read.offset) || !number(&read.scale) || !number(&read.min) ||
            !number(&read.max))
            return warn("Bad format for channel in channel setup file '%s'.");
        read.on = word() == "ON";
        // If the limits are reversed, the upper one is raised: 5 and 2 become 5 and 5.
        read.max = std::max(read.min, read.max);

        // This is the channel that readDriver made. Its name is kept if the line has none. For a
        // number without a channel the line is still read to its end, then dropped.
        const _vn_ChnDof *former = vn_chnChannel(setup, channel);
        read.name = former ? former->name : "";
        if (version > 2.6501f) {
            const std::string_view type = word();
            word(); // always "NO"
            const std::string_view name = nameInLine();
            read.type = type == "I" ? VN_CHN_INPUT : type == "O" ? VN_CHN_OUTPUT : VN_CHN_UNUSED;
            if (!name.empty())
                read.name = name;
        }
        if (former)
            *vn_chnChannel(setup, channel) = read;
    }

    void readConnection()
    {
        channel_item_strct connection;
        if (version < 3) {
            // There are three outcomes: false leaves the text empty and leads to the error below,
            // true with an empty text drops the line silently, and true with a text adds the
            // connection.
            if (readOldConnection(&connection) && connection.text.empty())
                return;
        } else {
            connection.active = word() == "ON";
            const std::string_view rest = readRestOfLine();
            // Without a first quote, start + 1 wraps around to 0, and the second search finds
            // nothing either.
            const size_t start = rest.find('"'), end = rest.find('"', start + 1);
            if (start != rest.npos && end != rest.npos)
                connection.text = rest.substr(start + 1, end - start - 1);
        }
        if (connection.text.empty())
            return vn_printMessage(VN_SEVERITY_ERROR, "Bad connection in channel setup file '%s'.", path);
        setup.items.push_back(std::move(connection));
    }

    // Old files have the object, the number of its parameter, and the scaling of a channel; here they become a formula.
    // Returns true with an empty text if the line has no use
    bool readOldConnection(channel_item_strct *connection)
    {
        word();
        const std::string object(word());
        word();
        int fcvType, index, channel;
        float offset, scale;
        if (!number(&fcvType) || !number(&index) || !number(&channel) || !number(&offset) || !number(&scale))
            return false;
        connection->active = word() == "ON";
        const _vn_ChnDof *dof = vn_chnChannel(setup, channel);
        // An unknown channel returns false and is reported as a bad connection. A known channel
        // without a parameter type returns true, and the line is dropped.
        if (!dof || fcvType <= 0)
            return dof != nullptr;

        // Finds the driver that owns the channel. With 2 and 3 channels, channel 3 belongs to
        // driver 1, whose first channel is 2. The loop needs a first channel above this one for
        // the index behind the last driver.
        int driver = 0;
        while (vn_chnFirstChannel(setup, driver + 1) <= channel)
            ++driver;
        const std::string label =
            "CHN " + vn_chnLabel(setup, driver, channel - vn_chnFirstChannel(setup, driver), 80);
        VN_ExpArgNode arg = {};
        arg.chapter = VN_fcvGetChapidFromType(fcvType);
        arg.fcvType = fcvType;
        arg.access = {index, 0, 0};
        char kind[vn_expKindSize] = "", *parameter = VN_expGetFtypeName(&arg, nullptr);
        VN_getObjTypeFromChapid(arg.chapter, kind);
        // The parameter name may be null, which must not be added to a string. It is freed after
        // it has been copied into the text.
        const std::string driven = kind + object + "." + (parameter ? parameter : "");
        free(parameter);
        const PlainNumbers plain;
        char scaling[64], shift[64];
        snprintf(scaling, sizeof scaling, " = %.12g * ", scale);
        snprintf(shift, sizeof shift, " + %.12g", offset);
        const bool isInput = dof->type == VN_CHN_INPUT;
        // With scale 2 and offset 1, an input channel gives "parameter = 2 * channel + 1". For
        // other channels the two sides change places.
        connection->text = (isInput ? driven : label) + scaling + (isInput ? label : driven) + shift;
        return true;
    }

    // Goes by position: the lines are matched to the items read so far, in their order. A value
    // that is no number leaves the one in the item unchanged.
    void readCalibration()
    {
        for (channel_item_strct &connection : setup.items) {
            connection.active = readSwitch();
            connection.calibrated = readSwitch();
            for (float &value : connection.calibration)
                number(&value);
            readRestOfLine();
        }
    }

    const std::string_view text;
    const char *const path;
    // Index of the first unread character. It must not pass the text's size, or substr would
    // throw; word() and readRestOfLine() limit it for that reason.
    size_t position = 0;
    float version = 0;
    _vn_Chns setup;
};
} // namespace

static bool readFile(const char *path, std::string *content)
{
    FILE *file = vn_openToRead(path);
    if (!file)
        return false;
    float version;
    // The header must be taken off first, because the Reader expects comments or CHANNELS at the
    // start. Its version isn't used; the one behind CHANNELS counts.
    VN_dbfileReadAscHeader(file, &version, /*unused=*/0);
    char block[4096];
    for (size_t size; (size = fread(block, 1, sizeof block, file)) > 0;)
        content->append(block, size);
    fclose(file);
    return true;
}

// Reads error messages. Channels and their calibration stay as they are in the file.
static void describe(_vn_Chns *setup)
{
    for (size_t i = 0; i < setup->drivers.size(); ++i) {
        const _vn_ChnDrv &read = setup->drivers[i];
        // Works on a copy, so that the channels from the file survive; just the error messages are
        // taken over, and only if the number of channels agrees.
        _vn_ChnDrv known = read;
        // A driver that can't be described is switched off but stays in the list. Removing it
        // would shift the channel numbers of the drivers behind it.
        if (!vn_chnDescribe(&known))
            setup->drivers[i].on = false;
        else if (known.dofs.size() == read.dofs.size())
            setup->drivers[i].errors = known.errors;
        else
            vn_printMessage(VN_SEVERITY_WARNING, "Driver '%s' expects %d channels (%d in the scene)",
                            read.name.c_str(), int(known.dofs.size()), int(read.dofs.size()));
    }
}

bool vn_chnReadSetup(const char *path, _vn_Chns *setup, bool withDescriptions)
{
    std::string content;
    if (!readFile(path, &content)) {
        vn_printMessage(VN_SEVERITY_WARNING, "Can not open channel setup file '%s' for reading.", path);
        return false;
    }
    // The writer ends its last line with a line break, so a text without one, even an empty one,
    // counts as cut. The flag is shared, and |= keeps what an earlier file has set.
    vn_fileWasCut |= !content.ends_with('\n');
    Reader reader(content, path);
    // Up to here *setup is untouched, so a caller keeps its old setup when the result is false.
    if (!reader.readStart())
        return false;
    *setup = reader.read();
    if (withDescriptions)
        describe(setup);
    return true;
}
