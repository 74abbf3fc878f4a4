#pragma once

#include <dlfcn.h>
#include <stdlib.h>

#include <filesystem>
#include <memory>
#include <stdexcept>
#include <string>

#include "platform/hostkit/tool.h"

// A tool with a loaded scene. The host must be in the same folder as lumacast.so, and export the classes of
// platform/hostkit/ to it.
struct SceneTool {
    void *library;
    std::unique_ptr<DK_Tool> tool;
};

// Loads a scene. database: a folder; scene: the name of its file in SCENES, such as teaser.1-0.dsc. Throws an exception
// if it fails.
inline SceneTool openScene(DevKit &kit, const char *database, const char *scene)
{
    const std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const std::string resources = folder / "rsrc", library = folder / "lumacast.so";
    void *loaded = dlopen(library.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!loaded)
        throw std::runtime_error(dlerror());

    const auto create = reinterpret_cast<DK_Tool *(*)(DevKit &)>(dlsym(loaded, "createTOOLInstance"));
    std::unique_ptr<DK_Tool> tool(create(kit));
    setenv("VN_DBDIR", resources.c_str(), 0);
    tool->set("_rsrcPath", resources.c_str());
    tool->init();
    tool->set("_renderMethod", "4"); // surfaces; the default is lines
    tool->set("_dbPath", database);
    tool->set("_fullScnName", scene);
    if (!tool->open())
        throw std::runtime_error(std::string("There is no scene ") + scene + " in " + database);

    return {loaded, std::move(tool)};
}
