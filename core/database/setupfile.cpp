#include "core/database/setupfile.h"

#include <errno.h>
#include <string.h>
#include <unistd.h>

#include "core/database/scenefile.h"
#include "core/database/setupfile/setup_sections.h"
#include "core/editor_calls.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/active_module.h"
#include "core/system/errors.h"
#include "core/system/fileheader.h"
#include "core/system/new_file.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/tokens.h"

static const int setupTag = 0x53534554; // "SSET"

static void showCursor(int shape)
{
    if (!VN_standaloneRenderer)
        VN_cursorChange(shape);
}

// ---- Sections ----

// One that doesn't exist would leave the editor without panels and menus.
static void readActiveModule(FILE *file)
{
    int32_t module = VN_active;
    if (vn_inSvalue(file, &module)) {
        // These versions had one module more.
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

// Without a screen the sections about it are not read: their words are passed over one by one.
static const struct Section {
    const char *word;
    void (*read)(FILE *file);
    bool aboutScreen = false;
} sections[] = {
    {"SHOW_FLAG", vn_showFlagsRead},
    {"PREFERENCE", vn_preferencesRead},
    {"PREFERENCE_MOUSE", vn_mouseSettingsRead, true},
    {"PREFERENCE_AUTO_SAVE", vn_autosaveRead, true},
    {"PREFERENCE_INCREMENTATION", vn_incrementsRead, true},
    {"SCHEMATIC", vn_schematicRead},
    {"DUPLICATE_SETUP", vn_duplicationRead, true},
    {"PREFERENCE_PICT_FMT", vn_pictureFormatRead},
    {"SHADE_SETUP_GLB", vn_shadeSetupRead},
    {"ACTIVE_MODULE", readActiveModule},
    {"WINDOW_LAYOUT", vn_windowLayoutRead, true},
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

void VN_asceneLoadSetup(FILE *file, float version)
{
    vn_fileVersion = version;

    vn_inToken(file);
    while (*vn_chrToken && !vn_isToken("EOF")) {
        const Section *section = findSection(vn_chrToken);
        if (section && !(section->aboutScreen && VN_standaloneRenderer))
            section->read(file);
        else
            vn_inToken(file);
    }

    if (!VN_pipedFiles)
        VN_statusDisplayMessage(" ", VN_SEVERITY_STATUS);
}

// ---- By path ----

int vn_loadAsciiFile(const char *path, const char *kind, void (*read)(FILE *file, float version))
{
    showCursor(VN_CURSOR_BUSY);
    FILE *file = VN_pipedFiles ? VN_pipe : fopen(path, "r");
    int problem = file ? 0 : errno;

    if (file) {
        float version = -1.0f;
        VN_dbfileReadAscHeader(file, &version, 1);
        errno = 0;
        read(file, version);
        if (ferror(file))
            problem = errno ? errno : EIO;
        if (!VN_pipedFiles)
            fclose(file);
    }

    if (problem && !VN_pipedFiles)
        vn_printMessage(VN_SEVERITY_ERROR, "%s file %s : (%s)", kind, path, strerror(problem));
    showCursor(VN_CURSOR_NORMAL);
    errno = problem;
    return file && !problem;
}

int VN_setupFileLoadPath(const char *path)
{
    return vn_loadAsciiFile(path, "Setup", VN_asceneLoadSetup);
}

static void writeSetup(FILE *file)
{
    // After a crash the whole setup is saved, though the screen is gone.
    const bool withScreen = !VN_standaloneRenderer || VN_emergencySaving();

    VN_dbfileWriteAscHeader(file, VN_versionOutput, setupTag);
    if (withScreen)
        vn_showFlagsWrite(file);
    vn_preferencesWrite(file);
    if (withScreen) {
        vn_autosaveWrite(file);
        vn_mouseSettingsWrite(file);
        vn_incrementsWrite(file);
        vn_duplicationWrite(file);
    }
    vn_schematicWrite(file);
    vn_pictureFormatWrite(file);
    vn_shadeSetupWrite(file);
    if (withScreen)
        vn_windowLayoutWrite(file);
    vn_renderAsciiWrite(file, &VN_defaultControl);
    vn_previewWrite(file, &VN_defaultControl);
    vn_outKeyword(file, "EOF");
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
