// Loads and clears the tool's scene.

#include <unistd.h>

#include <thread>
#include <utility>

#include "core/database/scene_files.h"
#include "core/system/latin.h"
#include "core/system/process.h"
#include "platform/irix/plain_floats.h"
#include "plugin/lumacast.h"
#include "sceneapi/database.h"
#include "sceneapi/settings.h"

// Loads scenes from a project into the tool, exchanges them and decides which settings outlive the
// exchange. Opening, choosing and resetting go through replaceScene: exchangeScene loads the new
// scene beside the former one, and only after success are the textures set up and the render
// options read. If loading fails, the former scene and settings come back. takeSceneSettings keeps
// a copy of the settings it has read, with which hasSceneSettings later finds changes. loadScene
// is the shorter way, which leaves the render options alone.
int Lumacast::SceneInit()
{
    if (!_quillonInitialized)
        return 0;

    // Cleared before the checks, so each return below leaves the tool without a loaded scene.
    // exchangeScene puts the former value back.
    _sceneLoaded = 0;
    if (_dbPath.empty() || _fullScnName.empty())
        return 0;

    if (access((_dbPath + "/SCENES/" + _fullScnName).c_str(), F_OK) != 0)
        return 0;
    if (QLN_databaseLoad(_dbPath.c_str(), &_database) != 0)
        return 0;

    // The load takes the path without ".dsc": "shots/room.3.dsc" is loaded as "shots/room.3" and
    // named "room.3". Without a slash, npos + 1 is 0 and the whole text is the name.
    std::string file = _fullScnName;
    if (const size_t suffix = file.rfind('.');
        suffix != std::string::npos && file.compare(suffix, 4, ".dsc") == 0)
        file.erase(suffix);
    _scnName = file.substr(file.rfind('/') + 1); // without the folder of the scene

    if (QLN_sceneCreate(&_scene) != 0)
        return 0;

    // The steps run in this order and stop at the first failure; SceneDestroy then removes the
    // scene just created.
    _sceneLoaded = QLN_sceneLoad(&_database, file.c_str(), &_scene) == 0 &&
                   QLN_sceneSetName(&_scene, _scnName.c_str()) == 0 && QLN_sceneSetCurrent(&_scene) == 0;
    if (_sceneLoaded)
        loads++;
    else
        SceneDestroy();
    return _sceneLoaded;
}

// Returns 1 only if a scene was really destroyed. A negative dictIndex means that there is none.
int Lumacast::SceneDestroy()
{
    _sceneLoaded = 0;
    if (!_quillonInitialized || _scene.dictIndex < 0)
        return 0;

    QLN_sceneReset(); // the current scene can't be destroyed
    return QLN_sceneDestroy(&_scene) == 0;
}

// Loads a scene and destroys the previous one. Returns 0 if it can't be loaded; nothing has changed then.
int Lumacast::exchangeScene(const std::string &database, const std::string &file)
{
    const LumacastSettings formerSettings = *this;
    const int formerDatabase = _database, wasLoaded = _sceneLoaded;
    // The former handle is set aside, so a failed SceneInit destroys the new scene and not this
    // one. The -1 marks _scene as empty in case nothing gets created.
    QLN_Scene former = std::exchange(_scene, {-1, -1, -1, {}});

    _dbPath = database;
    _fullScnName = file;
    if (SceneInit()) {
        _textures.ForgetScene();
        // Possible only now: SceneInit has made the new scene current, and a current scene can't
        // be destroyed.
        if (former.dictIndex >= 0)
            QLN_sceneDestroy(&former);
        return 1;
    }

    static_cast<LumacastSettings &>(*this) = formerSettings;
    _database = formerDatabase;
    _scene = former;
    _sceneLoaded = wasLoaded;
    // The failed attempt may have reset the current scene, so the former one is made current
    // again.
    if (_sceneLoaded)
        QLN_sceneSetCurrent(&_scene);
    return 0;
}

// Returns 0 in two cases: the scene couldn't be loaded and the former one stays, or the new scene
// is in place but its render options couldn't be read.
int Lumacast::replaceScene(const std::string &database, const std::string &file, bool keepsInputs)
{
    if (!exchangeScene(database, file))
        return 0;

    if (!keepsInputs) {
        _textures.CleanupTextures();
        deleteAllLegs(); // legs from a project whose scene wasn't found
    }
    _textures.init(this);
    setDirtyFlag();

    return takeSceneSettings();
}

int Lumacast::open()
{
    const irix::PlainFloats plain;
    return replaceScene(_dbPath, _fullScnName, /*keepsInputs=*/false);
}

// Both files are reduced to their scene first, so another version of the same scene counts as the
// same.
bool Lumacast::isSameScene(const std::string &database, const std::string &file) const
{
    return _renderOptionsInitialized && database == _dbPath &&
           VN_sceneOfFile(file) == VN_sceneOfFile(_fullScnName);
}

// Tells whether changing the scene would drop connected pictures or changed settings. For the same
// scene the answer is no, because chooseScene keeps both.
bool Lumacast::losesWork(const std::string &database, const std::string &file) const
{
    if (!_renderOptionsInitialized || isSameScene(database, file))
        return false;
    bool hasPictures = false;
    for (unsigned leg = 0; leg < numLegs(); leg++)
        hasPictures |= isConnected(leg) != 0;
    return hasPictures || !hasSceneSettings();
}

int Lumacast::chooseScene(const std::string &database, const std::string &file)
{
    // These three must be taken before replaceScene, which overwrites the names, the settings and
    // the wanted part.
    const bool isSame = isSameScene(database, file);
    const LumacastSettings former = *this;
    const Part part = wantedPart;
    const int done = replaceScene(database, file, isSame);
    if (done && isSame) {
        keepSettings(former);
        wantedPart = part;
    } else if (done && former._renderOptionsInitialized && _cameraType == SIZE_TYPED) {
        setVantCamera(); // the typed size was for the previous scene
    }
    // Adds 1 only when a different scene was loaded.
    begins += done && !isSame;
    return done;
}

// Restores the former settings, except those that the loaded version of the scene determines. Its animation is
// stretched as before.
void Lumacast::keepSettings(const LumacastSettings &former)
{
    // Copied before the next line overwrites the values just loaded.
    const LumacastSettings loaded = *this;
    static_cast<LumacastSettings &>(*this) = former;
    _scnName = loaded._scnName;
    _fullScnName = loaded._fullScnName;
    // If "room.3" was loaded before and the name is still "room3", loading "room.4" changes it to
    // "room4".
    if (_outputFileName == former.ownOutputName()) // otherwise the user has chosen the name
        _outputFileName = loaded._outputFileName;
    _rlePrefix = _outputFilePath + "/" + _outputFileName;
    for (const auto number :
         {&LumacastSettings::_frameStart, &LumacastSettings::_frameEnd, &LumacastSettings::_frameStep,
          &LumacastSettings::_vantXres, &LumacastSettings::_vantYres, &LumacastSettings::_animStretchStart,
          &LumacastSettings::_animStretchPivot})
        this->*number = loaded.*number;

    if (!isStretched())
        return;
    // The loaded animation isn't stretched yet, so the whole recorded stretch is applied to it in
    // one step, with the record starting again from 0 and 1. The former offset and scale return
    // afterwards.
    _animStretchOffset = std::exchange(_animStretchRecordOffset, 0);
    _animStretchScale = std::exchange(_animStretchRecordScale, 1.0f);
    StretchAnimation();
    _animStretchOffset = former._animStretchOffset;
    _animStretchScale = former._animStretchScale;
}

int Lumacast::resetSettings()
{
    // If the file is gone and no other version is found, the name stays as it is and the load
    // fails, which changes nothing.
    std::string file = _fullScnName;
    if (access((_dbPath + "/SCENES/" + file).c_str(), F_OK) != 0) {
        const std::string scene = VN_utf8FromLatin(VN_sceneOfFile(file));
        if (const std::string latest = VN_findSceneFile(_dbPath, scene); !latest.empty())
            file = latest; // saving a scene removes old versions
    }
    const int done = replaceScene(_dbPath, file, /*keepsInputs=*/true);
    if (done && _cameraType == SIZE_TYPED)
        setVantCamera();
    return done;
}

// The scene's own sub-region is ignored: it was drawn for other renders.
int Lumacast::takeSceneSettings()
{
    // The order matters: reading the options sets the sub-region flag, which is then cleared, and
    // the copy for hasSceneSettings comes last so that it has the cleared flag.
    const int done = InitializeRenderOptions();
    _subregionActive = 0;
    requestPart();
    _sceneSettings = chosenSettings();
    return done;
}

bool Lumacast::hasSceneSettings() const
{
    if (!_sceneSettings)
        return false;
    // Fields copied from the present settings can't differ, so changing the render method or the
    // custom size doesn't count as a change. A typed size is compared as SIZE_OF_SCENE.
    LumacastSettings after = *_sceneSettings;
    after._cameraType = _cameraType == SIZE_TYPED ? SIZE_OF_SCENE : _cameraType;
    for (const auto field : {&LumacastSettings::_renderMethod, &LumacastSettings::_repeatLastFrame,
                             &LumacastSettings::_customXres, &LumacastSettings::_customYres})
        after.*field = this->*field;
    return after == chosenSettings();
}

void Lumacast::requestPart()
{
    wantedPart = _subregionActive ? Part{_sfoLeft, _sfoRight, _sfoBottom, _sfoTop} : Part();
}

int Lumacast::loadScene()
{
    _sceneLoaded = SceneInit();
    if (!_sceneLoaded)
        return 0;

    _textures.init(this);
    // With a stretched animation, the full range is read again from the scene just loaded.
    if (isStretched()) {
        QLN_sceneGetPlayCtrlStartFrame(&_scene, &_fullStart);
        QLN_sceneGetPlayCtrlEndFrame(&_scene, &_fullEnd);
    }

    return 1;
}

void Lumacast::launchVant3d()
{
    std::vector<std::string> command = {"vant", _rsrcPath};
    // The project and the scene are passed only if the project's path has a slash.
    if (_dbPath.find('/') != std::string::npos)
        command.insert(command.end(), {"-d", _dbPath, "-l", _scnName});

    // A separate thread waits for the program to end.
    std::thread([command] {
        // The thread outlives this method, so it has its own copy of the command. The pointers
        // refer to that copy and end with a null pointer, as usual for argument lists.
        std::vector<const char *> arguments;
        for (const std::string &argument : command)
            arguments.push_back(argument.c_str());
        arguments.push_back(nullptr);
        VN_runProgram(arguments.data());
    }).detach();
}
