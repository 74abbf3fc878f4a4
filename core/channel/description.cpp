// Reads the channels of a driver from its description file, or from the program itself if it has a dialog.

#include <stdlib.h>
#include <unistd.h>

#include <algorithm>
#include <memory>

#include "core/channel/setup.h"
#include "core/dialog/dialog.h"
#include "core/dialog/value_dialog.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_effect/effect_run.h"
#include "core/system/errors.h"
#include "core/system/installation.h"
#include "core/system/plain_numbers.h"
#include "core/system/read_file.h"
#include "core/system/status.h"

// ---- The folders

static bool isReadable(const std::string &path)
{
    return !path.empty() && access(path.c_str(), R_OK) == 0;
}

static std::vector<std::string> installedFolders()
{
    // The order is the order of the search: the folders from the environment, then the installed
    // ones, then the fixed one.
    const char *chosen = getenv("VN_CHNLDRIVER");
    const std::string searchPath = (chosen ? std::string(chosen) + ":" : "") +
                                   vn_installedFolders("/3D/channels") + ":/usr/vantor/chnlDriver/bin";
    std::vector<std::string> folders;
    // Each round takes the piece up to the next colon, or up to the end. For "a:b" that is 0 to 1,
    // then 2 to 3. Empty pieces and unreadable folders are dropped.
    for (size_t start = 0, end; start < searchPath.size(); start = end + 1) {
        end = std::min(searchPath.find(':', start), searchPath.size());
        if (std::string folder = searchPath.substr(start, end - start); isReadable(folder))
            folders.push_back(std::move(folder));
    }
    // The list must never be empty, because vn_chnFolder and vn_chnProgram take its first element
    // unasked.
    if (folders.empty())
        folders.emplace_back(".");
    return folders;
}

static std::vector<std::string> &folders()
{
    // Built at the first call, so later changes of the environment have no effect. The list is
    // never destroyed, which keeps it usable while the program exits.
    static std::vector<std::string> &result = *new std::vector<std::string>(installedFolders());
    return result;
}

const std::string &vn_chnFolder()
{
    return folders().front();
}

void vn_chnSetFolder(const std::string &chosen)
{
    const std::string folder = chosen; // a copy, since `chosen` may be an element of folders()
    // Removed first, so that a folder which is chosen again moves to the front instead of being
    // listed twice.
    std::erase(folders(), folder);
    folders().insert(folders().begin(), folder);
}

// The driver's own folder comes first, then the first listed folder that has the program. If none
// has it, the result is still a path, in the front folder, so callers must test whether the file
// exists.
std::string vn_chnProgram(const _vn_ChnDrv &driver)
{
    const auto pathIn = [&](const std::string &folder) { return folder + "/" + driver.name; };
    const auto hasProgram = [&](const std::string &folder) {
        return access(pathIn(folder).c_str(), F_OK) == 0;
    };
    if (!driver.folder.empty() && hasProgram(driver.folder))
        return pathIn(driver.folder);
    const auto match = std::ranges::find_if(folders(), hasProgram);
    return pathIn(match == folders().end() ? folders().front() : *match);
}

// The name gets appended to a folder, so a slash or ".." in its place would lead out of that
// folder.
bool vn_chnIsFileName(const std::string &name)
{
    return !name.empty() && name != "." && name != ".." && name.find('/') == name.npos;
}

// ---- Descriptions

static std::string readRestOfLine(FILE *file)
{
    // Keeps at most 256 characters but reads on through the line break, so that the next keyword
    // is looked for on a fresh line.
    std::string rest;
    for (int c; (c = getc(file)) != EOF && c != '\n';)
        if (rest.size() < 256)
            rest += char(c);
    return rest;
}

namespace
{
// "CHANNEL_DRIVER 1.0", then one line for each property:
//
//     DOF_NUM 2
//     DOF_NAME 0 x
//     DOF_TYPE 0 I ON
//     ERROR_NUM 1
//     ERROR 0 "The device is off"
//     _END
class Description
{
  public:
    Description(_vn_ChnDrv *described, FILE *text, bool quotedTexts)
        : driver(*described), file(text), isQuoted(quotedTexts)
    {
        // The driver is filled in place, so channels and errors from an earlier description must
        // go first.
        driver.dofs.clear();
        driver.errors.clear();
    }

    void read()
    {
        char word[80];
        // Ends at "_END", at the end of the file, or at the first line that can't be read. What
        // was read before that stays, and the gaps are filled below: a second channel without a
        // name becomes "DOF1".
        while (fscanf(file, "%79s", word) == 1 && std::string(word) != "_END" && readLine(word)) {
        }
        for (size_t i = 0; i < driver.dofs.size(); ++i)
            if (driver.dofs[i].name.empty())
                driver.dofs[i].name = "DOF" + std::to_string(i);
        for (size_t i = 0; i < driver.errors.size(); ++i)
            if (driver.errors[i].empty())
                driver.errors[i] = "error number " + std::to_string(i);
    }

  private:
    // False: the rest can't be read
    bool readLine(const std::string &keyword)
    {
        // The counts must come before the lines that they are for: they create the entries, and a
        // name, type or error for an entry that doesn't exist yet is ignored.
        if (keyword == "DOF_NUM")
            return readCount(&driver.dofs);
        if (keyword == "ERROR_NUM")
            return readCount(&driver.errors);
        if (keyword == "DOF_NAME")
            return readName();
        if (keyword == "DOF_TYPE")
            return readType();
        if (keyword == "ERROR")
            return readError();
        readRestOfLine(file); // a comment, or a keyword of another version
        return true;
    }

    template <class Item>
    bool readCount(std::vector<Item> *items)
    {
        int count;
        // A count outside 1 to vn_mostChannels ends the reading, before any memory is taken for
        // it. The limit holds for errors as well as channels.
        if (fscanf(file, "%d", &count) != 1 || count <= 0 || count > vn_mostChannels)
            return false;
        // A repeated count starts again with blank entries, and what was read into the former ones
        // is lost.
        items->assign(size_t(count), Item());
        return true;
    }

    template <class Item>
    static Item *itemAt(std::vector<Item> &items, int index)
    {
        // Null for an index outside the list. The callers then skip the line and go on, since its
        // form was right.
        return index >= 0 && index < int(items.size()) ? &items[size_t(index)] : nullptr;
    }

    bool readName()
    {
        int index;
        char name[80];
        if (fscanf(file, "%d %79s", &index, name) != 2)
            return false;
        if (_vn_ChnDof *dof = itemAt(driver.dofs, index))
            dof->name = name;
        return true;
    }

    bool readType()
    {
        int index;
        char type, on[4];
        // The blank before %c skips the space after the index, which would otherwise be read as
        // the type. Three characters and the end mark just fit into `on`.
        if (fscanf(file, "%d %c %3s", &index, &type, on) != 3 || (type != 'I' && type != 'O') ||
            (std::string(on) != "ON" && std::string(on) != "OFF"))
            return false;
        if (_vn_ChnDof *dof = itemAt(driver.dofs, index)) {
            dof->type = type == 'I' ? VN_CHN_INPUT : VN_CHN_OUTPUT;
            // The word is "ON" or "OFF" by now, so its second letter decides.
            dof->on = on[1] == 'N';
        }
        return true;
    }

    bool readError()
    {
        int index;
        if (fscanf(file, "%d", &index) != 1)
            return false;
        std::string text = readRestOfLine(file);
        if (isQuoted) {
            // For the rest of line ' "off"' the quotes are at 1 and 5, so 5 - 1 - 1 = 3 characters
            // are taken. If the closing quote is missing, the length becomes huge and substr takes
            // all up to the end. Without any quote the text is empty, and read() puts in the
            // default.
            const size_t start = text.find('"');
            text = start == text.npos ? "" : text.substr(start + 1, text.find('"', start + 1) - start - 1);
        } else if (!text.empty()) {
            // Only the blank between the index and the text goes.
            text.erase(0, 1);
        }
        if (std::string *error = itemAt(driver.errors, index))
            *error = text;
        return true;
    }

    _vn_ChnDrv &driver;
    FILE *const file;
    const bool isQuoted;
};

// unique_ptr doesn't call this for null, so a file that couldn't be opened is never closed.
struct Closing {
    void operator()(FILE *file) const { fclose(file); }
};
} // namespace

void vn_chnReadDescription(_vn_ChnDrv *driver, FILE *file, bool quoted)
{
    Description(driver, file, quoted).read();
}

// Always false, so that callers can report and fail in one statement. The format must have exactly
// one %s, for the path.
static bool refuse(const char *format, const std::string &path)
{
    vn_printMessage(VN_SEVERITY_ERROR, format, path.c_str());
    return false;
}

static bool readVersion(FILE *file)
{
    const PlainNumbers plain;
    float version;
    // Only the presence of a number is tested; its value makes no difference.
    return fscanf(file, "%f", &version) == 1;
}

static bool readFile(_vn_ChnDrv *driver, const std::string &path)
{
    const std::unique_ptr<FILE, Closing> file(vn_openToRead(path.c_str()));
    if (!file)
        return refuse("Channel driver configuration file:\n%s\nis not readable", path);

    char word[80] = "";
    // Comment lines may stand before the identifier. An empty file leaves the word empty, and a
    // file of comments leaves a "#" word, so both fail the test that follows.
    while (fscanf(file.get(), "%79s", word) == 1 && word[0] == '#')
        readRestOfLine(file.get());
    if (std::string(word) != "CHANNEL_DRIVER")
        return refuse("Channel driver configuration file:\n%s\nhas an invalid ID", path);
    if (!readVersion(file.get()))
        return refuse("Channel driver configuration file:\n%s\nhas a bad version number", path);
    vn_chnReadDescription(driver, file.get(), /*quoted=*/true);
    return true;
}

custom_effect_list_struct *vn_chnDialogEffect(const _vn_ChnDrv &driver)
{
    // Null means that the driver has no usable dialog. Registering a file may fail, which is why
    // the effect is searched for again afterwards instead of being taken for granted.
    if (custom_effect_list_struct *effect = VN_cusFindEffect(&VN_cusChns, driver.name.c_str()))
        return effect;
    // Only the installed folders were searched for dialogs at the start.
    const std::string path = vn_chnProgram(driver) + ".cus";
    if (!vn_chnIsFileName(driver.name) || access(path.c_str(), R_OK) != 0)
        return nullptr;
    vn_cusRegisterFile(&VN_cusChns, path.c_str());
    return VN_cusFindEffect(&VN_cusChns, driver.name.c_str());
}

bool vn_chnDescribe(_vn_ChnDrv *driver)
{
    if (!vn_chnIsFileName(driver->name))
        return refuse("\"%s\" is no name of a channel driver", driver->name);
    const std::string path = vn_chnProgram(*driver);
    if (access(path.c_str(), F_OK) != 0)
        return refuse("Channel driver:\n%s\ndoes not exist", path);
    if (access(path.c_str(), X_OK) != 0)
        return refuse("Channel driver:\n%s\nis not executable", path);
    // Remembered so that later searches by vn_chnProgram try this folder first. The path always
    // has a slash, because vn_chnProgram puts one before the name.
    driver->folder = path.substr(0, path.rfind('/'));

    // A program with a dialog is run to describe itself, and a negative result means that it
    // failed. The .drv file is read only for programs without a dialog.
    if (custom_effect_list_struct *effect = vn_chnDialogEffect(*driver))
        return vn_cusBeginRun(&VN_cusChns, effect, {.driver = driver})->runAlone({}) >= 0 ||
               refuse("Driver executable:\n%s\nhas failed sending its data", path);
    // The file is there, but vn_chnDialogEffect got no effect from it, so the driver isn't treated
    // as one without a dialog.
    if (access((path + ".cus").c_str(), F_OK) == 0)
        return refuse("Custom dialogue:\n%s.cus\nis in a wrong format", path);
    if (access((path + ".drv").c_str(), F_OK) != 0)
        return refuse("%s is not a valid channel driver: it has no description", path);
    return readFile(driver, path + ".drv");
}

void vn_chnReadErrors(_vn_ChnDrv *driver)
{
    const std::string path = vn_chnProgram(*driver) + ".drv";
    // Read into a separate driver, since reading clears the channels, and those of the scene must
    // survive. Just the errors are taken over; a different number of channels only gives a
    // warning.
    _vn_ChnDrv known;
    // The access test comes first so that a missing description passes silently, where readFile
    // would print an error.
    if (!vn_chnIsFileName(driver->name) || access(path.c_str(), R_OK) != 0 || !readFile(&known, path))
        return;
    driver->errors = known.errors;
    if (known.dofs.size() != driver->dofs.size())
        vn_printMessage(VN_SEVERITY_WARNING, "Driver '%s' expects %d channels (%d in the scene)",
                        driver->name.c_str(), int(known.dofs.size()), int(driver->dofs.size()));
}

// ---- Programs with a dialog. It belongs to the installed effect, and shows the values of one driver at a time

static constexpr int SWITCH = 3; // item that switches the driver on, in dialogs that have it

static bool hasSwitch(const custom_effect_list_struct *effect)
{
    const __VN_Dialog *dialog = effect ? effect->dialog.dialog : nullptr;
    // Items are numbered from 1, so a dialog with exactly SWITCH items still has this one. Its
    // type is tested too, since other dialogs may use that place for something else.
    return dialog && dialog->nitems >= SWITCH && dialog->item(SWITCH).type == VN_ITEM_CHECKBOX;
}

void VN_chnDrvDialogUpd(_vn_ChnDrv *driver)
{
    custom_effect_list_struct *effect = driver ? vn_chnDialogEffect(*driver) : nullptr;
    if (!effect)
        return;
    // Fills the shared dialog from this driver. It has to happen before the dialog is shown for
    // another driver, or VN_chnDrvCusOK would store the former driver's values in the new one.
    VN_cusParseDataString(&effect->dialog, driver->parameters.c_str(), /*constants=*/0);
    if (hasSwitch(effect))
        VN_setStateItem(effect->dialog.dialog, SWITCH, driver->on);
}

void VN_chnDrvCusOK(_vn_ChnDrv *driver)
{
    custom_effect_list_struct *effect = driver ? vn_chnDialogEffect(*driver) : nullptr;
    if (!effect)
        return;
    if (hasSwitch(effect)) {
        int on = 0;
        VN_getStateItem(effect->dialog.dialog, SWITCH, &on);
        driver->on = on;
    }
    // The encoded text is on the heap and is freed after the copy. Null leaves the driver with
    // empty parameters.
    char *values = VN_cusEncodeDataString(&effect->dialog, /*time=*/0, /*extra=*/nullptr);
    driver->parameters = values ? values : "";
    free(values);
}

// A driver that is run from a menu replaces the driver of the same name, or is added.
static void putIntoSetup(_vn_ChnDrv driver)
{
    // Comes first because vn_vantChn is used below without a test.
    VN_chnInitialisation();
    // The description holds no dialog values, so the parameters and the switch are fetched into
    // this copy before it enters the setup.
    VN_chnDrvCusOK(&driver);
    std::vector<_vn_ChnDrv> &drivers = vn_vantChn->drivers;
    // An index equal to the size means that no driver has this name, which selects adding over
    // replacing.
    size_t index = 0;
    while (index < drivers.size() && drivers[index].name != driver.name)
        ++index;
    if (!(index < drivers.size() ? vn_chnReplaceDriver(*vn_vantChn, int(index), driver)
                                 : vn_chnAddDriver(*vn_vantChn, driver)))
        vn_printMessage(VN_SEVERITY_ERROR, "Driver not added since it exceeds the %d channel limit",
                        vn_mostChannels);
}

void VN_chnDrvCusRead(custom_effect_list_struct *effect, FILE *file, _vn_ChnDrv *driver)
{
    _vn_ChnDrv added;
    // A given driver is filled in place, and the setup isn't touched. Without one, the description
    // goes into a new driver, which enters the setup only if it has at least one channel.
    _vn_ChnDrv &described = driver ? *driver : added;
    if (effect && effect->name)
        described.name = effect->name;
    vn_chnReadDescription(&described, file, /*quoted=*/false);
    if (!driver && !described.dofs.empty())
        putIntoSetup(added);
}
