// Dialogs in which the user chooses setup files to load or save

#include <errno.h>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <unistd.h>

#include <memory>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/setupfile.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/new_file.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "editor/database/chosen_file.h"
#include "editor/database/setupfile.h"
#include "editor/ui/message_field.h"
#include "editor/view/layout.h"

// The order matters: the views are reset before the file is read and restored from what it
// contained. Returns false as soon as reading fails, so callers can still report errno.
static bool loadAndShow(const char *path)
{
    VN_windowResetAll();
    if (!VN_setupFileLoadPath(path))
        return false;
    VN_windowRestoreAll();
    return true;
}

// Shared by loading and saving, so saved setups show up when one is loaded.
static const char *const setupSuffixes[] = {"sts"};

int VN_setupFileLoad()
{
    const std::optional<vn_ChosenFile> chosen =
        vn_chooseFile(chapters::vantSetups, setupSuffixes, VN_DBLEVEL_ELEMENTS, VN_DBMODE_LOAD);
    // Cancelling gives 0 without a message, unlike a failed load.
    if (!chosen)
        return 0;

    if (loadAndShow(chosen->file.c_str()))
        return 1;
    vn_printMessage(VN_SEVERITY_ERROR, "Setup file %s: %s\n", chosen->file.c_str(), strerror(errno));
    return 0;
}

int VN_setupFileSave()
{
    const std::optional<vn_ChosenFile> chosen =
        vn_chooseFilePlace(chapters::vantSetups, setupSuffixes, VN_DBLEVEL_ELEMENTS, /*staysThere=*/true);
    if (!chosen)
        return 0;
    if (VN_setupFileSavePath(chosen->file.c_str())) {
        vn_statusSaved(chosen->file.c_str());
        return 1;
    }
    vn_printMessage(VN_SEVERITY_ERROR, "Setup file %s: %s\n", chosen->file.c_str(), strerror(errno));
    return 0;
}

int VN_setupLoadFromServer(const char *directory, const char *name)
{
    char *path = VN_findFile(directory, name);
    // VN_findFile() has already told the user about a missing file; a null path skips loading, and
    // free() accepts it.
    const int loaded = path && loadAndShow(path);
    free(path);
    return loaded;
}

// The caller must free the result. For "a.sts" with VN_cwd "/work" and directory "/setups", the
// result is "/work/a.sts" if that exists, else "/setups/a.sts".
char *VN_findFile(const char *directory, const char *name)
{
    const bool isAbsolute = name[0] == '/';
    if (access(name, F_OK) == 0)
        return strdup(isAbsolute ? name : (std::string(VN_cwd ? VN_cwd : ".") + "/" + name).c_str());
    // An absolute name is complete, so the folder isn't tried.
    if (isAbsolute) {
        vn_printMessage(VN_SEVERITY_ERROR, "Setup file %s: (%s)\n", name, strerror(errno));
        return nullptr;
    }

    const std::string path = std::string(directory ? directory : ".") + "/" + name;
    if (access(path.c_str(), F_OK) == 0)
        return strdup(path.c_str());
    vn_printMessage(VN_SEVERITY_ERROR, "file %s :(%s)\n", path.c_str(), strerror(errno));
    return nullptr;
}

// Highlights keys if the setup says so.
static void showKeys()
{
    // Frame 45 at 30 frames per second gives 1.5 seconds; the cast keeps the fraction.
    vn_markKeyedNodes(float(VN_frameCurrent) / VN_frameRate);
}

void vn_loadSetup()
{
    // After a cancel or a failed load the highlighting stays as it was.
    if (VN_setupFileLoad())
        showKeys();
}
