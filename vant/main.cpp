#include <stdio.h>
#include <stdlib.h>
#include <unistd.h>

#include <new>

#include "core/database/dbdir.h"
#include "core/model/unsaved.h"
#include "core/system/question.h"
#include "editor/system/emergency.h"
#include "editor/ui/module.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"
#include "platform/gl/screen_size.h"
#include "vant/application.h"

static constexpr char help[] =
    "vant RESOURCES [-d DATABASE] [-l SCENE] [-geometry WIDTHxHEIGHT+X+Y]\n"
    "\n"
    "Edits a scene. RESOURCES is the directory with the screens, dialogs and menus. Needs a "
    "display, and fills it unless a geometry is given.\n";

// The scene that was saved when the last session ended early, if the user wants it
static bool loadRescued()
{
    char *copy = VN_lastCrashLog(0);
    if (!copy)
        return false;
    const std::string place = copy;
    free(copy);
    Options rescued = {"", place, ""};
    if (!findLatestScene(&rescued)) {
        VN_lastCrashLog(1);
        return false;
    }

    enum { YES, NO }; // or nobody is there to answer
    const int answer = VN_dialogRequest2("The last session ended early. Its scene was saved in",
                                         place.c_str(), "Load it?", "Yes", "No");
    VN_DbInfo *const target = VN_pDbiout;
    const bool isLoaded = answer == YES && loadScene(rescued);
    forgetDatabase(rescued); // it lies among temporary files: nothing else should be saved there
    VN_pDbiin = VN_pDbiout = target;
    if (isLoaded)
        vn_noteUnsavedWork();
    if (isLoaded || answer == NO) // else the next start asks again
        VN_lastCrashLog(1);
    return isLoaded;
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
    if (!startCore(options))
        return 1;
    if (const std::string fault = whatIsMissing(options); !fault.empty()) {
        fprintf(stderr, "vant: %s\n", fault.c_str());
        return 1;
    }
    gl::filldisplay(options.geometry.empty() ? nullptr : options.geometry.c_str());
    if (!openScreen(options.resources))
        return 1;
    gl::gflush();
    if (!gl::inputPossible()) {
        fprintf(stderr, "vant: The display %s can't be opened.\n", display);
        return 1;
    }

    VN_redrawEverything(0); // questions may come before the first module draws
    VN_setupEmergencySave(1);
    VN_signalInit(0);
    vn_noteAllSaved(); // nothing is there yet
    bool quit = false;
    try {
        try {
            if (!loadRescued())
                loadScene(options);
        } catch (const std::bad_alloc &) { // a part of a scene is worth no session, nor a copy
            fprintf(stderr, "vant: The scene needs more memory than there is.\n");
            _exit(1);
        }
        quit = runModules();
    } catch (const gl::NoInput &) { // the display went away; the scene is kept below
    }
    if (quit)
        VN_serverClean();
    VN_serverExit(quit ? 0 : 1);
}
