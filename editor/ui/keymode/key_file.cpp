// Saves and loads the user's key file.

#include "editor/database/chosen_file.h"
#include "editor/ui/keymode/keys.h"

#include <errno.h>
#include <string.h>

#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "editor/database/setupfile.h"
#include "editor/ui/message_field.h"

// Saves the user's keys to a file and loads them again, at a place the user chooses or, for
// saving, also in the home directory. Both ways of saving go through write, which reports the
// outcome. Loading clears the present keys first and falls back to the default held keys if the
// file can't be read.
static const char *const keySuffixes[] = {"sks"};

static void tellFailure(const std::string &path)
{
    // Reads errno, so it must be called before anything else can change it.
    vn_printMessage(VN_SEVERITY_ERROR, "user Keys Setup file %s: %s\n", path.c_str(), strerror(errno));
}

static bool write(const std::string &path)
{
    if (VN_userPrefFileSavePath(path.c_str(), vn_quickKeyCount())) {
        vn_statusSaved(path.c_str());
        return true;
    }
    tellFailure(path);
    return false;
}

bool vn_userKeysSaveAtHome()
{
    return write(std::string(VN_homedir) + "/" + VN_userPrefKeysRsrc);
}

int vn_userKeysSave()
{
    const std::optional<vn_ChosenFile> chosen =
        vn_chooseFilePlace(/*chapter=*/-1, keySuffixes, VN_DBLEVEL_FILES, /*staysThere=*/true);
    return chosen ? write(chosen->file) : 0;
}

int vn_userKeysLoad()
{
    const std::optional<vn_ChosenFile> chosen = vn_chooseFile(/*chapter=*/-1, keySuffixes, VN_DBLEVEL_FILES);
    if (!chosen)
        return 0;

    // Done only once a file is chosen, so cancelling keeps the present keys.
    vn_quickKeysClear();
    VN_initSupraKeys();
    if (VN_userPrefFileLoadPath(chosen->file.c_str()))
        return 1;
    if (errno != ENOENT) // users who have never changed a key have no key file
        tellFailure(chosen->file);
    VN_defaultSupraKeys();
    return 0;
}

int VN_userSetupFileLoadSave(int operation)
{
    switch (operation) {
    case VN_KEYFILE_LOAD:
        return vn_userKeysLoad();
    case VN_KEYFILE_SAVE:
        return vn_userKeysSave();
    case VN_KEYFILE_LEARN:
        vn_learnDirectKey();
        break;
    }
    // Learning and unknown operations count as success.
    return 1;
}
