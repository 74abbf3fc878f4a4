/*
 * Starts the Quillon library, copies, saves and reads the tool's settings, and changes single ones
 * by name. The library's state and the resource path are static, so the tools of a process share
 * them. Reading frees the textures and the scene before it takes new settings and loads the scene
 * for them; copying does so only if the scenes differ. Changes of the stretch run between
 * suspendStretch and applyStretch, because the frame range holds stretched numbers.
 */
#include "plugin/lumacast.h"

#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include "core/system/status.h"
#include "platform/hostkit/message.h"
#include "platform/irix/plain_floats.h"
#include "plugin/setting_use.h"
#include "plugin/settings_text.h"

std::string Lumacast::_rsrcPath = "/usr/vantor/rsrc";
int Lumacast::_quillonInitialized = 0;

Lumacast::Lumacast(DevKit &kit) : DK_Tool(kit)
{
    const irix::PlainFloats plain;
    setVantCamera();
    _lastGlobalScale = getGlobalScale();

    const char *chosen = getenv("TMPDIR");
    _mrOutFile = (chosen ? chosen : "/var/tmp") + ("/." + std::to_string(getuid())) + "deleteme.mi";
}

Lumacast::~Lumacast()
{
    const irix::PlainFloats plain;
    _textures.CleanupTextures();
    SceneDestroy();
}

void Lumacast::init()
{
    const irix::PlainFloats plain;
    if (!getenv("VN_DBDIR")) {
        fprintf(stderr, "Warning: VN_DBDIR not set. Have you sourced your .vantor?\n");
        return;
    }

    // Stays 0 after a failure, so the next call tries again; after a success the library isn't
    // started twice.
    if (!_quillonInitialized)
        _quillonInitialized = QuillonInit();
    if (!_quillonInitialized)
        fprintf(stderr, "Error: Quillon could not be initialized.\n");
}

static bool exists(const std::string &path)
{
    return access(path.c_str(), F_OK) == 0;
}

int Lumacast::QuillonInit()
{
    if (const char *host = getenv("PELLOR3DIR"))
        _rsrcPath = std::string(host) + "/res/qlnRsrc";

    if (!exists(_rsrcPath)) {
        const std::string text =
            "Path not found: " + _rsrcPath + ". Looking for VN_LOCATION environment variable...\n";
        DK_WarningMsg(text.c_str(), nullptr).show();

        const char *location = getenv("VN_LOCATION");
        if (!location) {
            DK_ErrorMsg("VN_LOCATION path not set. No way to determine PELLOR_QLN_RSRC", nullptr).show();
            return 0;
        }

        const std::string path = std::string(location) + "/3D/rsrc";
        if (!exists(path)) {
            DK_ErrorMsg("No way to determine PELLOR_QLN_RSRC", nullptr).show();
            return 0;
        }
        // Replaced only once the directory is known to exist, so a failure keeps the path that was
        // looked for first.
        _rsrcPath = path;
    }

    VN_tellsProgress = 0; // the host shows the progress
    // The library returns 0 for success, this function 1.
    return QLN_InitInternal(_rsrcPath.c_str(), /*loadDatabases=*/1, "SDKv1.70.2") == 0;
}

// A loaded scene belongs to one tool, so the copy loads its own.
void Lumacast::copy(const DK_Tool *source)
{
    const irix::PlainFloats plain;
    const Lumacast &other = *static_cast<const Lumacast *>(source);
    if (this == &other)
        return;

    // Compared before anything is copied over the former names. If the names match but only one
    // tool has its scene loaded, the scenes count as different: this tool's is freed, and loaded
    // again only if the other has one.
    const bool sameScene =
        _dbPath == other._dbPath && _fullScnName == other._fullScnName && _sceneLoaded == other._sceneLoaded;
    if (!sameScene) {
        _textures.CleanupTextures();
        SceneDestroy();
    } else if (!_textures.HasInputsOf(other._textures)) {
        _textures.DeleteAllLegs();
    }

    // Assigns only the base class with the settings. Members outside it are copied one by one
    // below, so a new one that a copy needs must be added there.
    static_cast<LumacastSettings &>(*this) = other;
    _textures.copyGuts(other._textures);
    wantedPart = other.wantedPart;
    _previewMode = other._previewMode;
    _sceneSettings = other._sceneSettings;
    _pivotIsChosen = other._pivotIsChosen;
    _fullStart = other._fullStart;
    _fullEnd = other._fullEnd;

    if (!sameScene && other._sceneLoaded)
        loadScene();
    else if (_sceneLoaded)
        _textures.CreateMissingLegs();
}

void Lumacast::getFrameRange(int &start, int &end) const
{
    if (!_renderOptionsInitialized)
        return DK_Tool::getFrameRange(start, end);

    start = _frameStart;
    end = _frameEnd;
}

void Lumacast::write(FILE *project)
{
    const irix::PlainFloats plain;
    writeLine(project, "_rsrcPath", _rsrcPath);
    writeTexts(project, *this);
    _textures.Write(project);
    writeNumbers(project, *this);
}

void Lumacast::read(FILE *project)
{
    const irix::PlainFloats plain;
    _textures.CleanupTextures();
    SceneDestroy();

    // The order must match write(): path, texts, textures, numbers.
    readLine(project, _rsrcPath);
    readTexts(project, *this);
    _textures.Read(project);
    readNumbers(project, *this);
    _sceneSettings.reset();
    _pivotIsChosen = false;
    requestPart();
    loadScene();
}

int Lumacast::set(const char *setting, const char *value)
{
    const irix::PlainFloats plain;
    if (strcmp(setting, "_rsrcPath") == 0) {
        _rsrcPath = value;
        return 1;
    }
    if (strcmp(setting, "input") == 0)
        return _textures.AddInput(value);

    // Taken before the stretch is suspended, so that a refused value brings back the stretch as it
    // was.
    const LumacastSettings former = *this;
    const bool isOfStretch = strncmp(setting, "_animStretch", 12) == 0;
    if (isOfStretch)
        suspendStretch(); // with the settings that were used to stretch it
    const int known = changeSetting(*this, setting, value);
    if (isOfStretch) {
        // Written with a negation so that a scale that is not a number is refused too, besides
        // zero and negative ones.
        if (!known || !(_animStretchScale > 0)) {
            static_cast<LumacastSettings &>(*this) = former;
            updateDuration();
            return 0;
        }
        _pivotIsChosen |= strcmp(setting, "_animStretchPivot") == 0;
        // A pivot that wasn't set by name follows the start if both were equal before: with both
        // at 1, a new start of 10 moves the pivot to 10.
        if (!_pivotIsChosen && former._animStretchPivot == former._animStretchStart)
            _animStretchPivot = _animStretchStart;
        applyStretch();
    }
    if (strcmp(setting, "_subregionActive") == 0 || strncmp(setting, "_sfo", 4) == 0)
        requestPart();
    return known;
}

LumacastSettings Lumacast::chosenSettings() const
{
    const LumacastSettings none;
    LumacastSettings settings = *this;
    // These get fixed values so that a new output path, host size or scale makes no difference in
    // the text that chosen() builds.
    settings._outputFilePath = settings._rlePrefix = "";
    settings._xres = settings._yres = settings._pellorXres = settings._pellorYres = 0;
    settings._aspectRatio = settings._lastGlobalScale = 0;
    settings._filterValue = std::max(_filterValue, 2); // a render changes 1 to 2

    // After a render, the settings contain the part that the host has asked for, so the user's choice is restored.
    settings._subregionActive = wantedPart != Part();
    settings._sfoLeft = wantedPart.left;
    settings._sfoRight = wantedPart.right;
    settings._sfoBottom = wantedPart.bottom;
    settings._sfoTop = wantedPart.top;

    return settings;
}

std::string Lumacast::chosen()
{
    const irix::PlainFloats plain;
    char *text = nullptr;
    size_t length = 0;
    FILE *memory = open_memstream(&text, &length);
    if (!memory)
        return "";
    const LumacastSettings settings = chosenSettings();
    writeTexts(memory, settings);
    _textures.Write(memory);
    writeNumbers(memory, settings);
    // The stream's text and length are only up to date after a flush or close, so this comes
    // before they are read. The buffer is then the caller's to free.
    fclose(memory);
    const std::string result(text, length);
    free(text);
    return result;
}

std::string Lumacast::whyUseless(const char *setting) const
{
    const irix::PlainFloats plain;
    return whySettingIsUseless(*this, setting);
}
