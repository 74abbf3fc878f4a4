#include "core/database/setupfile.h"

#include <errno.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <initializer_list>
#include <sstream>
#include <string>
#include <utility>

#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/saved_state.h"
#include "core/database/scenefile.h"
#include "core/database/setupfile/setup_sections.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/active_module.h"
#include "core/system/caught_files.h"
#include "core/system/errors.h"
#include "core/system/fileheader.h"
#include "core/system/new_file.h"
#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/tokens.h"

static const int setupTag = 0x53534554; // "SSET"

// ---- Sections ----

static void skipWord(FILE *file)
{
    vn_inToken(file);
}

static void writeNothing(FILE *) {}
static void doNothing() {}

constinit vn_ScreenSetup vn_screenSetup = {skipWord,     writeNothing, skipWord,
                                           writeNothing, doNothing,    doNothing};

// Ignores modules that don't exist, since the editor would have no panels and menus.
static void readActiveModule(FILE *file)
{
    int32_t module = VN_active;
    if (vn_inSvalue(file, &module)) {
        // These versions had one more module.
        if (vn_fileVersion > 2.64f && vn_fileVersion < 2.99907f && module >= VN_MODULE_TOOLS)
            --module;
        if (module >= VN_MODULE_MODEL && module <= VN_MODULE_TOOLS)
            VN_active = module;
    }
    vn_inToken(file);
}

static void readRenderSettings(FILE *file)
{
    if (vn_renderAsciiRead(file, &VN_defaultControl))
        vn_inToken(file);
}

namespace
{
// Which programs read a section. Words of skipped sections are passed over one by one. Programs without an editor also
// read sections that are MOSTLY_EDITOR, but like those of EDITOR_ONLY they save them as they were.
enum Use { ALL, EDITOR_ONLY, MOSTLY_EDITOR };

struct Section {
    const char *word;
    void (*read)(FILE *file);
    Use use = ALL;
};
} // namespace

static const Section sections[] = {
    {"SHOW_FLAG", vn_showFlagsRead, MOSTLY_EDITOR},
    {"PREFERENCE", vn_preferencesRead},
    {"PREFERENCE_MOUSE", [](FILE *file) { vn_screenSetup.readPointer(file); }, EDITOR_ONLY},
    {"PREFERENCE_AUTO_SAVE", vn_autosaveRead, EDITOR_ONLY},
    {"PREFERENCE_INCREMENTATION", vn_incrementsRead, EDITOR_ONLY},
    {"SCHEMATIC", vn_schematicRead},
    {"DUPLICATE_SETUP", vn_duplicationRead, EDITOR_ONLY},
    {"PREFERENCE_PICT_FMT", vn_pictureFormatRead},
    {"SHADE_SETUP_GLB", vn_shadeSetupRead},
    {"ACTIVE_MODULE", readActiveModule, MOSTLY_EDITOR},
    {"WINDOW_LAYOUT", [](FILE *file) { vn_screenSetup.readView(file); }, EDITOR_ONLY},
    {"RENDERING_TYPE", readRenderSettings},
    {"GLOBAL_SWITCHES", [](FILE *file) { vn_globalSwitchesRead(file, &VN_defaultControl); }},
    {"PREVIEW", [](FILE *file) { vn_previewRead(file, &VN_defaultControl); }},
};

static const Section *findSection(const char *word)
{
    for (const Section &section : sections)
        if (!strcmp(word, section.word))
            return &section;
    return nullptr;
}

bool vn_isSetupSection(const char *word)
{
    return findSection(word) || !strcmp(word, "EOF");
}

// Returns the text of some sections. Section names only count at the start of a line; elsewhere they are values
template <class Wanted>
static std::string selectSections(const std::string &setup, Wanted isWanted)
{
    std::string selected;
    bool isSelected = false;
    std::istringstream lines(setup);
    for (std::string line; std::getline(lines, line);) {
        std::string name;
        std::istringstream(line) >> name;
        if (vn_isSetupSection(name.c_str())) {
            const Section *section = findSection(name.c_str());
            isSelected = section && isWanted(*section);
        }
        if (isSelected)
            selected += "\n" + line;
    }
    return selected;
}

// Returns the editor's sections in the rest of the file, and moves back so that the rest can still be read
static std::string editorSections(FILE *file)
{
    const long start = ftell(file);
    std::string rest;
    char block[4096];
    while (const size_t size = start < 0 ? 0 : fread(block, 1, sizeof block, file))
        rest.append(block, size);
    if (start >= 0)
        fseek(file, start, SEEK_SET);
    return selectSections(rest, [](const Section &section) { return section.use != ALL; });
}

void VN_asceneLoadSetup(FILE *file, float version)
{
    vn_fileVersion = version;
    if (VN_standaloneRenderer && !VN_pipedFiles && vn_currentDict())
        vn_savedState(vn_currentDict()).editorSetup = editorSections(file);

    vn_inToken(file);
    while (*vn_token && !vn_isToken("EOF")) {
        const Section *section = findSection(vn_token);
        if (section && !(section->use == EDITOR_ONLY && VN_standaloneRenderer))
            section->read(file);
        else
            vn_inToken(file);
    }
    vn_fileWasCut |= !vn_isToken("EOF");

    if (!VN_pipedFiles)
        VN_statusDisplayMessage(" ", VN_SEVERITY_STATUS);
}

// ---- By path ----

bool vn_loadAsciiFile(const char *path, const char *kind, void (*read)(FILE *file, float version))
{
    VN_showActivity();
    FILE *file = VN_pipedFiles ? VN_pipe : vn_openToRead(path);
    int problem = file ? 0 : errno;

    if (file) {
        float version = -1.0f;
        VN_dbfileReadAscHeader(file, &version);
        errno = 0;
        read(file, version);
        if (ferror(file))
            problem = errno ? errno : EIO;
        if (!VN_pipedFiles)
            fclose(file);
    }

    if (problem && problem != EINVAL && !VN_pipedFiles) // EINVAL: the user was told already
        vn_printMessage(VN_SEVERITY_ERROR, "%s file %s : (%s)", kind, path, strerror(problem));
    errno = problem;
    return file && !problem;
}

int VN_setupFileLoadPath(const char *path)
{
    return vn_loadAsciiFile(path, "Setup", VN_asceneLoadSetup);
}

static void writeSetup(FILE *file)
{
    // After a crash the whole setup is saved, even though there is no screen any more.
    const bool withScreen = !VN_standaloneRenderer || VN_emergencySaving();

    // Programs without an editor copy its sections to the same places, so that an unchanged setup gives the same file.
    const auto writeOfEditor = [=](void (*write)(FILE * file), std::initializer_list<std::string> words) {
        if (withScreen)
            return write(file);
        if (!vn_currentDict())
            return;
        const std::string text =
            selectSections(vn_savedState(vn_currentDict()).editorSetup, [&](const Section &section) {
                return std::ranges::find(words, section.word) != words.end();
            });
        fputs(text.c_str(), file);
    };

    VN_dbfileWriteAscHeader(file, VN_versionOutput, setupTag);
    writeOfEditor(vn_showFlagsWrite, {"SHOW_FLAG"});
    vn_preferencesWrite(file);
    writeOfEditor(vn_autosaveWrite, {"PREFERENCE_AUTO_SAVE"});
    writeOfEditor(vn_screenSetup.writePointer, {"PREFERENCE_MOUSE"});
    writeOfEditor(vn_incrementsWrite, {"PREFERENCE_INCREMENTATION"});
    writeOfEditor(vn_duplicationWrite, {"DUPLICATE_SETUP"});
    vn_schematicWrite(file);
    vn_pictureFormatWrite(file);
    vn_shadeSetupWrite(file);
    writeOfEditor(vn_screenSetup.writeViews, {"ACTIVE_MODULE", "WINDOW_LAYOUT"});
    vn_renderAsciiWrite(file, &VN_defaultControl);
    vn_previewWrite(file, &VN_defaultControl);
    vn_writeKeyword(file, "EOF");
}

int VN_setupFileSavePath(const char *path)
{
    if (VN_pipedFiles) {
        if (VN_pipe)
            writeSetup(VN_pipe);
        return VN_pipe != nullptr;
    }

    NewFile target(path);
    if (!target.file())
        return 0;
    writeSetup(target.file());
    return target.keep();
}

// ---- The setup of the open scene ----

static vn_RenderedFrames chosenFrames()
{
    return {VN_defaultControl.rstrtfrm, VN_defaultControl.rendfrm};
}

// The choice to render the whole film is written with the film's present length, by which a load recognises it.
static std::string currentSetup()
{
    vn_RenderedFrames frames = chosenFrames();
    if (vn_currentDict() && frames == vn_savedState(vn_currentDict()).wholeFilm)
        frames = {VN_frameStart, VN_frameEnd};
    const auto limited = [](int frame) { return int16_t(std::clamp<int>(frame, INT16_MIN, INT16_MAX)); };
    const TemporaryValue first(VN_defaultControl.rstrtfrm, limited(frames.first)),
        last(VN_defaultControl.rendfrm, limited(frames.last));
    CaughtFiles written;
    VN_setupFileSavePath("");
    return written.bytes;
}

bool vn_sceneSetupLoad(const char *path)
{
    const bool wasCut = std::exchange(vn_fileWasCut, false); // about another file
    const bool isLoaded = VN_setupFileLoadPath(path);
    const bool isOfEditor = !VN_standaloneRenderer && !VN_pipedFiles && vn_currentDict();
    vn_SavedState *state = isOfEditor ? &vn_savedState(vn_currentDict()) : nullptr;
    if (state &&
        state->setupHere.empty() && // otherwise the scene is open already, and a second one is added to it
        (!isLoaded || vn_fileWasCut || !vn_readFile(path, &state->setupFile)))
        state->setupFile.clear();
    vn_fileWasCut |= wasCut;
    return isLoaded;
}

void vn_sceneSetupLoaded()
{
    vn_SavedState &state = vn_savedState(vn_currentDict());
    const vn_RenderedFrames scene = {VN_frameStart, VN_frameEnd};
    state.wholeFilm = chosenFrames() == scene ? scene : vn_RenderedFrames();
    state.setupHere = currentSetup();
}

bool vn_sceneSetupSave(const char *path)
{
    if (VN_standaloneRenderer || VN_pipedFiles || !vn_currentDict())
        return VN_setupFileSavePath(path);

    vn_SavedState &state = vn_savedState(vn_currentDict());
    std::string current = currentSetup();
    const std::string &text =
        !state.setupFile.empty() && current == state.setupHere ? state.setupFile : current;
    NewFile target(path);
    if (!target.file() || fwrite(text.data(), 1, text.size(), target.file()) != text.size() || !target.keep())
        return false;
    state.setupFile = text;
    state.setupHere = std::move(current);
    return true;
}
