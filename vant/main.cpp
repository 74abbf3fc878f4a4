#include <stdio.h>

#include "core/system/emergency.h"
#include "core/system/process.h"
#include "core/ui/canvas.h"
#include "vant/application.h"

static constexpr char help[] =
    "vant RESOURCES [-d DATABASE] [-l SCENE]\n"
    "\n"
    "Edits a scene. RESOURCES is the directory with the screens, dialogs and menus. Needs a "
    "display.\n";

int main(int count, char **arguments)
{
    VN_replicateCommandLine(count, arguments);
    Options options;
    if (const char *fault = readOptions(count - 1, arguments + 1, &options)) {
        fprintf(stderr, "vant: %s\n\n%s", fault, help);
        return 2;
    }
    if (!startCore(options) || !openScreen(options.resources))
        return 1;

    VN_setupEmergencySave(1);
    VN_signalInit(0);
    loadScene(options);
    const bool quit = runModules();
    if (quit)
        VN_serverClean();
    VN_serverExit(quit ? 0 : 1);
}
