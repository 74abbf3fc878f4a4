#include "core/system/process.h"

#include <filesystem>
#include <pwd.h>
#include <stdlib.h>
#include <string>
#include <unistd.h>

#include "core/system/user.h"

int32_t VN_standaloneRenderer = 0;
int32_t VN_interactive = 0;
int32_t VN_viewerUpdOpt = 0;
float VN_pauseFactor = 1;

char *VN_cwd = nullptr;
char *VN_resdir = nullptr;
char *VN_flipbookPath = nullptr;

// Many messages and paths use these four texts without checking them. So they are set when the library is loaded, and
// code that runs at the start may replace them.
static std::string programName = "lumacast";
static std::string texturePath = ".";
static std::string userName = "unknown";
static std::string homeDirectory = "/";

static bool readAccount()
{
    passwd record;
    passwd *account = nullptr;
    char texts[4096];
    if (getpwuid_r(geteuid(), &record, texts, sizeof texts, &account) == 0 && account) {
        userName = account->pw_name;
        homeDirectory = account->pw_dir;
    }

    const char *home = getenv("HOME");
    if (home && home[0] == '/')
        homeDirectory = home;

    // Without "/" at the end, since callers add "/" and a name.
    while (homeDirectory.size() > 1 && homeDirectory.back() == '/')
        homeDirectory.pop_back();
    return true;
}

static const bool accountRead = readAccount();

char *VN_programName = programName.data();
char *VN_texturePath = texturePath.data();
char *VN_username = userName.data();
char *VN_homedir = homeDirectory.data();

int64_t VN_diskSpaceLeft(const char *path)
{
    std::error_code failed;
    const std::filesystem::space_info space = std::filesystem::space(path ? path : "", failed);
    return failed ? -1 : int64_t(space.available / 1024);
}

static std::string findTemporaryDirectory()
{
    // The user's choice comes first. Many systems only have the last of these folders.
    const char *chosen = getenv("TMPDIR");
    for (const std::string directory : {chosen ? chosen : "", "/usr/tmp", "/var/tmp"})
        if (access(directory.c_str(), R_OK | W_OK) == 0)
            return directory.ends_with('/') ? directory : directory + "/";
    return "";
}

const char *VN_temporaryDirectory()
{
    static const std::string &directory = *new std::string(findTemporaryDirectory()); // never destroyed
    return directory.c_str();
}

void VN_pause(float seconds)
{
    if (seconds * VN_pauseFactor > 0)
        vn_user().showScene(seconds * VN_pauseFactor);
}

int32_t vn_emergencySavingNow = 0;

int VN_emergencySaving()
{
    return vn_emergencySavingNow;
}

void VN_emergencyCleanup(int) {}
