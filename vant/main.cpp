#include <stdio.h>
#include <stdlib.h>

#include "core/system/emergency.h"
#include "core/system/process.h"
#include "core/ui/canvas.h"
#include "core/ui/dialog.h"
#include "core/view/view.h"
#include "vant/application.h"

static constexpr char help[] =
    "vant RESOURCES [-d DATABASE] [-l SCENE]\n"
    "\n"
    "Edits a scene. RESOURCES is the directory with the screens, dialogs and menus. Needs a "
    "display.\n";

static void tellOfLastCrash()
{
    char *copy = VN_lastCrashLog(0);
    if (!copy)
        return;
    VN_redrawEverything(0);
    VN_systemNotice("The last session ended early.", "Its scene was saved in the database", copy);
    free(copy);
    VN_lastCrashLog(1);
}

int main(int count, char **arguments)
{
    VN_replicateCommandLine(count, arguments);
    Options options;
    if (const char *fault = readOptions(count - 1, arguments + 1, &options)) {
        fprintf(stderr, "vant: %s\n\n%s", fault, help);
        return 2;
    }
    const char *display = getenv("DISPLAY");
    if (!display || !*display) {
        fprintf(stderr, "vant: There is no display: DISPLAY isn't set.\n");
        return 1;
    }
    if (!startCore(options) || !openScreen(options.resources))
        return 1;

    VN_setupEmergencySave(1);
    VN_signalInit(0);
    loadScene(options);
    tellOfLastCrash();
    const bool quit = runModules();
    if (quit)
        VN_serverClean();
    VN_serverExit(quit ? 0 : 1);
}
