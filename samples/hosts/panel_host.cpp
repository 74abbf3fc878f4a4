// A host with its own application that shows the tool's panel:
//
//     panel_host /data/films teaser.1-0.dsc     a database, and the file of a scene in it

#include <X11/Shell.h>
#include <stdio.h>

#include "platform/hostkit/tool_gui.h"
#include "samples/hosts/scene_tool.h"

int main(int count, char **arguments)
{
    XtAppContext context;
    const Widget window = XtOpenApplication(&context, "PanelHost", nullptr, 0, &count, arguments, nullptr,
                                            applicationShellWidgetClass, nullptr, 0);
    if (count != 3) {
        fprintf(stderr, "panel_host DATABASE SCENE.1-0.dsc\n");
        return 2;
    }

    DevKit kit;
    SceneTool scene;
    try {
        scene = openScene(kit, arguments[1], arguments[2]);
    } catch (const std::exception &failure) {
        fprintf(stderr, "panel_host: %s\n", failure.what());
        return 1;
    }

    const auto createPanel =
        reinterpret_cast<DK_ToolGUI *(*)(DK_Tool *)>(dlsym(scene.library, "createGUIInstance"));
    const std::unique_ptr<DK_ToolGUI> panel(createPanel(scene.tool.get()));
    panel->create(window, nullptr);
    XtRealizeWidget(window);
    XtAppMainLoop(context);
}
