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

// What VN_lastCrashLog does with the file that notes the last crash
enum { FIND, FORGET };

// Returns the database of a scene that was saved after a crash, or "".
static std::string rescuedPlace()
{
    char *const noted = VN_lastCrashLog(FIND);
    const std::string folder = noted ? noted : "";
    free(noted);
    return folder;
}

// Offers scenes that were saved after a crash, until the user accepts one: several sessions can have ended at the
// same time. Returns whether one was loaded.
static bool loadRescued()
{
    for (std::string folder; folder = rescuedPlace(), !folder.empty();) {
        Options rescued = {"", folder, ""};
        if (!findLatestScene(&rescued)) {
            VN_lastCrashLog(FORGET);
            continue;
        }

        enum { YES, NO }; // other values: there was no answer
        const std::string scene = rescued.scene.substr(0, rescued.scene.find_last_of('.'));
        const int answer =
            VN_dialogRequest2(("A session ended early. Its scene " + scene + " was saved in").c_str(),
                              folder.c_str(), "Load it?", "Yes", "No");
        VN_DbInfo *const target = VN_pDbiout;
        const bool isLoaded = answer == YES && loadScene(rescued);
        forgetDatabase(rescued); // it is temporary, so nothing else should be saved there
        VN_pDbiin = VN_pDbiout = target;
        if (isLoaded)
            vn_noteUnsavedWork();
        if (isLoaded || answer == NO) // otherwise the next start asks again
            VN_lastCrashLog(FORGET);
        if (answer != NO)
            return isLoaded;
    }
    return false;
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

    VN_redrawEverything(/*restoreColourMap=*/0); // questions can come before the first module draws
    VN_setupEmergencySave(1);
    VN_signalInit(VN_SIGNALS_SAVE);
    vn_noteAllSaved(); // the scene is still empty
    bool quit = false;
    try {
        try {
            if (loadRescued())
                options.scene.clear(); // only the database of the options is used then
            loadScene(options);
        } catch (const std::bad_alloc &) { // an incomplete scene is useless, and must not be rescued
            fprintf(stderr, "vant: The scene needs more memory than there is.\n");
            _exit(1);
        }
        quit = runModules();
    } catch (const gl::NoInput &) { // the display is lost; VN_serverExit saves the scene
    }
    if (quit)
        VN_serverClean();
    VN_serverExit(quit ? 0 : 1);
}
