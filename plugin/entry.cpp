#include <dlfcn.h>

#include <string>

#include "platform/hostkit/message.h"
#include "plugin/lumacast.h"

class DK_ToolGUI;

// The functions that hosts look up by name

extern "C" DK_Tool *createTOOLInstance(DevKit &kit)
{
    return new Lumacast(kit);
}

extern "C" const char *getClassID()
{
    return "Lumacast";
}

// The panel is in a separate library next to this one, so that hosts without a display don't need the window toolkit.
// Returns null if it can't be loaded.
extern "C" DK_ToolGUI *createGUIInstance(Lumacast *tool)
{
    Dl_info thisLibrary;
    dladdr(reinterpret_cast<void *>(getClassID), &thisLibrary);
    const std::string path = thisLibrary.dli_fname;
    const std::string panel = path.substr(0, path.rfind('/') + 1) + "lumacast_panel.so";

    void *library = dlopen(panel.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library) {
        DK_ErrorMsg("The panel can't be loaded", dlerror()).show();
        return nullptr;
    }
    return reinterpret_cast<DK_ToolGUI *(*)(Lumacast *)>(dlsym(library, "createPanel"))(tool);
}
