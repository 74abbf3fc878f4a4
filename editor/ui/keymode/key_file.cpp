// The commands that save and load the user's keys.

#include "editor/ui/keymode/keys.h"

#include <errno.h>
#include <stdlib.h>
#include <string.h>

#include "core/database/listnode.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/told.h"
#include "editor/database/scenefile.h"
#include "editor/database/setupfile.h"

static const char *const keySuffixes[] = {"sks"};

static void tellFailure(const std::string &path)
{
    vn_printMessage(VN_SEVERITY_ERROR, "user Keys Setup file %s: %s\n", path.c_str(), strerror(errno));
}

static int write(const std::string &path)
{
    if (VN_userPrefFileSavePath(path.c_str(), vn_quickKeyCount())) {
        vn_statusSaved(path.c_str());
        return 1;
    }
    tellFailure(path);
    return 0;
}

int vn_userKeysKeep()
{
    return write(std::string(VN_homedir) + "/" + VN_userPrefKeysRsrc);
}

int vn_userKeysSave()
{
    char *name = nullptr, *directory = nullptr, *suffix = nullptr;
    int level = 3; // any directory
    const int chosen = VN_dbSaveFile(-1, 1, keySuffixes, &level, 1, 2, &name, &directory, &suffix);
    std::string path;
    if (chosen && name && directory && suffix)
        path = std::string(directory) + "/" + name + "." + suffix;
    free(name);
    free(directory);
    free(suffix);

    return path.empty() ? 0 : write(path);
}

int vn_userKeysLoad()
{
    char *name = nullptr, *directory = nullptr, *suffix = nullptr;
    const int chosen = VN_dbGetFiles(-1, 1, keySuffixes, 0, 0, 3, 11, &name, &directory, &suffix);
    free(name);
    free(directory);
    free(suffix);
    if (!chosen)
        return 0;

    const std::string path = VN_dBWorkFnameExt;
    vn_quickKeysClear();
    VN_initSupraKeys();
    if (VN_userPrefFileLoadPath(path.c_str()))
        return 1;
    if (errno != ENOENT) // who never changed a key has none
        tellFailure(path);
    VN_defaultSupraKeys();
    return 0;
}

int VN_userSetupFileLoadSave(int operation)
{
    switch (operation) {
    case 0:
        return vn_userKeysLoad();
    case 1:
        return vn_userKeysSave();
    case 2:
        vn_learnDirectKey();
        break;
    }
    return 1;
}
