// Paths of databases as users write them.

#include "core/database/listnode.h"
#include "core/system/latin.h"

#include <algorithm>
#include <pwd.h>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <string_view>
#include <vector>

static const size_t bufferSize = 1024; // size of the callers' buffers for paths

const char *VN_dbfilenameRemovePath(const char *path)
{
    if (!path || !*path)
        return ".";

    const char *slash = strrchr(path, '/');
    if (!slash)
        return path;
    if (slash[1])
        return slash + 1;

    // Returns a copy, since the last component is followed by slashes in the path.
    static char component[bufferSize];
    std::string_view rest = path;
    while (rest.size() > 1 && rest.back() == '/')
        rest.remove_suffix(1);
    if (rest.size() > 1)
        rest.remove_prefix(rest.rfind('/') + 1);
    component[rest.copy(component, bufferSize - 1)] = 0;

    return component;
}

const char *VN_dbfileGetNameFromPath(const char *path, const char *fallback)
{
    return path && strchr(path, '/') ? VN_dbfilenameRemovePath(path) : fallback;
}

// True: the path had a variable. Variables within values aren't expanded.
static bool expandVariables(std::string &path)
{
    bool isReplaced = false;

    size_t dollar = 0;
    while ((dollar = path.find('$', dollar)) != path.npos) {
        const size_t end = std::min(path.find('/', dollar), path.size());
        const char *value = getenv(path.substr(dollar + 1, end - dollar - 1).c_str());
        if (value) {
            path.replace(dollar, end - dollar, value);
            dollar += strlen(value);
            isReplaced = true;
        } else {
            ++dollar;
        }
    }

    return isReplaced;
}

static bool expandHome(std::string &path)
{
    if (path.empty() || path[0] != '~')
        return false;

    const size_t end = std::min(path.find('/'), path.size());
    const char *home = nullptr;
    if (end == 1) {
        home = getenv("HOME");
    } else if (const passwd *user = getpwnam(path.substr(1, end - 1).c_str())) {
        home = user->pw_dir;
    }
    if (!home)
        return false;

    // If the path is only "~user/", the slash is dropped.
    if (end > 1 && end + 1 == path.size())
        path.pop_back();
    path.replace(0, end, home);
    return true;
}

// Removes each ".." and the directory before it. A ".." at the start stays, and so do names such as "a..b": a wrong
// path could delete another directory.
static void simplify(std::string &path)
{
    std::vector<std::string_view> kept;
    bool isSimplified = false;

    const std::string_view text = path;
    for (size_t start = 0; start <= text.size();) {
        const size_t end = std::min(text.find('/', start), text.size());
        const std::string_view component = text.substr(start, end - start);
        if (component == ".." && !kept.empty() && kept.back() != "..") {
            kept.pop_back();
            isSimplified = true;
        } else if (!component.empty() && component != ".") {
            kept.push_back(component);
        }
        start = end + 1;
    }
    if (!isSimplified)
        return;

    const bool isAbsolute = text[0] == '/';
    std::string result;
    for (const std::string_view component : kept) {
        if (isAbsolute || !result.empty())
            result += '/';
        result += component;
    }
    if (result.empty())
        result = isAbsolute ? "/" : ".";

    path = result;
}

static void copyOut(char *out, const std::string &path)
{
    out[path.copy(out, bufferSize - 1)] = 0;
}

int VN_dbPathExpandEnvVars(const char *path, char *out)
{
    std::string expanded = path ? path : "";
    const bool isReplaced = expandVariables(expanded);
    copyOut(out, expanded);

    return isReplaced;
}

int VN_dbPathExpandUserString(const char *path, char *out)
{
    std::string expanded = path ? path : "";
    if (!expandHome(expanded))
        return 0;

    copyOut(out, expanded);
    return 1;
}

void VN_dbPathSimplify(char *path)
{
    if (!path)
        return;

    // The result is never longer than the path.
    std::string simple = path;
    simplify(simple);
    memcpy(path, simple.c_str(), simple.size() + 1);
}

void VN_dbPathExpandShortCuts(const char *path, char *out)
{
    std::string expanded = path ? path : "";
    expandVariables(expanded);
    expandHome(expanded);
    simplify(expanded);
    copyOut(out, VN_diskPath(expanded));
}
