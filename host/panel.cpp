// The windows are in a separate library, so that rendering alone doesn't need the window toolkit.

#include "host/panel.h"

#include <dlfcn.h>

#include <filesystem>

#include "host/places.h"

template <class Function>
static Function lookUp(const std::string &path, const char *name)
{
    void *library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library)
        throw Failure(std::string("The panel can't be opened: ") + dlerror() + ".");
    const auto function = reinterpret_cast<Function>(dlsym(library, name));
    if (!function)
        throw Failure(path + " has no panel.");

    return function;
}

void openPanel(DK_Tool &tool, DevKit &kit, const PanelWork &work)
{
    const std::string toolPath = findTool();

    // The tool starts the 3D application by its name, so the folder with both programs is added to PATH.
    const char *path = getenv("PATH");
    const std::string toolFolder = std::filesystem::path(toolPath).parent_path();
    setenv("PATH", (path ? toolFolder + ":" + path : toolFolder).c_str(), /*overwrite=*/1);

    const auto createPanel = lookUp<DK_ToolGUI *(*)(DK_Tool *)>(toolPath, "createGUIInstance");
    const std::filesystem::path windows =
        std::filesystem::path(toolPath).replace_filename("lumahost_windows.so");
    lookUp<decltype(&showWindows)>(windows, "showWindows")(tool, kit, createPanel, work);
}
