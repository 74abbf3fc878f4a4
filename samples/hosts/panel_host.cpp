// A host with an application of its own that shows the tool's panel:
//
//     panel_host /data/films teaser.1-0.dsc     a database, and the file of a scene in it
//
// It keeps the classes of platform/hostkit visible, and lies in the folder of lumacast.so.

#include <X11/Shell.h>
#include <dlfcn.h>
#include <stdio.h>
#include <stdlib.h>

#include <filesystem>
#include <memory>

#include "platform/hostkit/tool.h"
#include "platform/hostkit/tool_gui.h"

int main(int count, char **arguments)
{
    XtAppContext context;
    const Widget window = XtOpenApplication(&context, "PanelHost", nullptr, 0, &count, arguments, nullptr,
                                            applicationShellWidgetClass, nullptr, 0);
    if (count != 3) {
        fprintf(stderr, "panel_host DATABASE SCENE.1-0.dsc\n");
        return 2;
    }

    const std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const std::string resources = folder / "rsrc", library = folder / "lumacast.so";
    void *loaded = dlopen(library.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!loaded) {
        fprintf(stderr, "%s\n", dlerror());
        return 1;
    }
    const auto createTool = reinterpret_cast<DK_Tool *(*)(DevKit &)>(dlsym(loaded, "createTOOLInstance"));
    const auto createPanel = reinterpret_cast<DK_ToolGUI *(*)(DK_Tool *)>(dlsym(loaded, "createGUIInstance"));

    DevKit kit;
    const std::unique_ptr<DK_Tool> tool(createTool(kit));
    setenv("VN_DBDIR", resources.c_str(), 0);
    tool->set("_rsrcPath", resources.c_str());
    tool->init();
    tool->set("_renderMethod", "4"); // surfaces, by the built-in renderer
    tool->set("_dbPath", arguments[1]);
    tool->set("_fullScnName", arguments[2]);
    if (!tool->open())
        return 1;

    const std::unique_ptr<DK_ToolGUI> panel(createPanel(tool.get()));
    panel->create(window, nullptr);
    XtRealizeWidget(window);
    XtAppMainLoop(context);
}
