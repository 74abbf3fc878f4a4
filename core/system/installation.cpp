/*
 * Finds folders through VN_LOCATION or the place of the loaded library, and opens that library's
 * symbols to modules loaded later.
 */
#include "core/system/installation.h"

#include <dlfcn.h>
#include <stdlib.h>

static std::string libraryFile()
{
    Dl_info library;
    return dladdr(reinterpret_cast<void *>(&vn_installedFolders), &library) ? library.dli_fname : "";
}

std::string vn_installedFolders(const char *below)
{
    if (const char *location = getenv("VN_LOCATION"))
        return std::string(location) + below;

    const std::string library = libraryFile();
    return library.substr(0, library.rfind('/')) + below + ":/usr/vantor" + below;
}

void vn_showLibraryToModules()
{
    // RTLD_NOLOAD loads nothing; it only makes the present library global.
    dlopen(libraryFile().c_str(), RTLD_LAZY | RTLD_GLOBAL | RTLD_NOLOAD);
}
