// Loading and clearing the tool's scene.

#include <unistd.h>

#include <thread>

#include "core/system/process.h"
#include "plugin/lumacast.h"
#include "sceneapi/database.h"
#include "sceneapi/settings.h"

int Lumacast::SceneInit()
{
    if (!_quillonInitialized)
        return 0;

    _sceneLoaded = 0;
    if (_dbPath.empty() || _fullScnName.empty())
        return 0;

    _scnName = _fullScnName;
    if (access((_dbPath + "/SCENES/" + _scnName).c_str(), F_OK) != 0)
        return 0;
    if (QLN_databaseLoad(_dbPath.c_str(), &_database) != 0)
        return 0;

    const size_t suffix = _scnName.rfind('.');
    if (suffix != std::string::npos && _scnName.compare(suffix, 4, ".dsc") == 0)
        _scnName.erase(suffix);

    if (QLN_sceneCreate(&_scene) != 0)
        return 0;

    _sceneLoaded = QLN_sceneLoad(&_database, _scnName.c_str(), &_scene) == 0 &&
                   QLN_sceneSetName(&_scene, _scnName.c_str()) == 0 && QLN_sceneSetCurrent(&_scene) == 0;
    if (!_sceneLoaded)
        SceneDestroy();
    return _sceneLoaded;
}

int Lumacast::SceneDestroy()
{
    _sceneLoaded = 0;
    if (!_quillonInitialized || _scene.dictIndex < 0)
        return 0;

    QLN_sceneReset(); // the current scene can't go
    return QLN_sceneDestroy(&_scene) == 0;
}

int Lumacast::open()
{
    _textures.CleanupTextures();
    deleteAllLegs(); // a project whose scene wasn't found may have brought some
    SceneDestroy();
    if (!SceneInit())
        return 0;

    _textures.init(this);
    const int done = InitializeRenderOptions();
    setDirtyFlag();

    return done;
}

int Lumacast::loadScene()
{
    _sceneLoaded = SceneInit();
    if (!_sceneLoaded)
        return 0;

    _textures.init(this);
    if (isStretched()) {
        QLN_sceneGetPlayCtrlStartFrame(&_scene, &_fullStart);
        QLN_sceneGetPlayCtrlEndFrame(&_scene, &_fullEnd);
        moveKeys(_animStretchStart, _animStretchEnd, _animStretchRecordOffset, _animStretchRecordScale);
    }

    return 1;
}

void Lumacast::launchVant3d()
{
    std::vector<std::string> command = {"vant", _rsrcPath};
    if (_dbPath.find('/') != std::string::npos)
        command.insert(command.end(), {"-d", _dbPath, "-l", _scnName});

    // A thread waits for it in our place.
    std::thread([command] {
        std::vector<const char *> arguments;
        for (const std::string &argument : command)
            arguments.push_back(argument.c_str());
        arguments.push_back(nullptr);
        VN_runProgram(arguments.data());
    }).detach();
}
