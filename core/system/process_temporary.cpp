/*
 * Looks for a directory that can be read and written at the first call, and returns the same text
 * from then on.
 */
#include <initializer_list>
#include <unistd.h>

#include "core/system/process.h"

static const char *findTemporaryDirectory()
{
    // Many systems have only the second.
    for (const char *directory : {"/usr/tmp/", "/var/tmp/"})
        if (access(directory, R_OK | W_OK) == 0)
            return directory;
    return "";
}

const char *VN_temporaryDirectory()
{
    static const char *const directory = findTemporaryDirectory();
    return directory;
}
